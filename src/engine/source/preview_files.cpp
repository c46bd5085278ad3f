#include "engine/source/preview_files.h"

#include <unistd.h>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/folders.h"
#include "engine/settings/general_settings.h"
#include "engine/source/source_list.h"

namespace qm {
namespace {

constexpr int kFurtherKinds = 10;

void Delete(const std::string& name) {
    const std::optional<std::string> folder = CreatePreviewsFolder();
    if (folder) unlink((*folder + name).c_str());
}

}  // namespace

FileNameMode CurrentFileNameMode() {
    return {gOriginalKind, gGeneralSettings.internalNegative != 0,
            gGeneralSettings.internalNegativeNikon != 0};
}

bool CurrentPreviewFileExists() {
    const std::optional<std::string> folder = CreatePreviewsFolder();
    return folder && CheckPathExists(*folder + GetPreviewTempFileName(GetCurrentDeviceName(),
                                                                      CurrentFileNameMode()));
}

void DeletePreviewFiles() {
    Delete(GetPreviewTempFileName(GetCurrentDeviceName(), CurrentFileNameMode()));
    Delete(GetLargePreviewTempFileName(GetCurrentDeviceName(), CurrentFileNameMode()));
}

void DeleteZoomFile() {
    Delete(GetZoomTempFileName(GetCurrentDeviceName(), CurrentFileNameMode()));
}

void DeleteDustScratchTempFiles() {
    for (const bool infrared : {false, true}) {
        Delete(GetDustTempFileName(GetCurrentDeviceName(), infrared));
    }
}

void DeleteAllPreviewFiles() {
    const std::string device = GetCurrentDeviceName();
    FileNameMode mode = CurrentFileNameMode();
    const auto deleteOfMode = [&] {
        Delete(GetPreviewTempFileName(device, mode));
        Delete(GetLargePreviewTempFileName(device, mode));
        Delete(GetZoomTempFileName(device, mode));
    };
    for (const bool isNegative : {false, true}) {
        mode.isNegative = isNegative;
        for (const bool transparent : {false, true}) {
            mode.kind.transparent = transparent;
            mode.kind.furtherKindInUse = false;
            deleteOfMode();
        }
        mode.kind.furtherKindInUse = true;
        for (int number = 0; number < kFurtherKinds; ++number) {
            mode.kind.furtherKindNumber = static_cast<int16_t>(number);
            deleteOfMode();
        }
    }
    DeleteDustScratchTempFiles();
}

}  // namespace qm
