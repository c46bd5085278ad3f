#include "programs/quillomere/delivery_order.h"

#include <stdlib.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <system_error>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/output_check.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/host/frame_batch.h"
#include "engine/host/host_session.h"
#include "engine/session/chosen_files.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/preferences_document.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// In memory where there is such a place: what lies in it is small, and every change of a store
// would wait for a disk.
class PrivateFolder {
 public:
    PrivateFolder() {
        const char* const ownMemory = getenv("XDG_RUNTIME_DIR");
        for (const char* parent : {ownMemory, "/dev/shm"}) {
            if (!parent || !*parent) continue;
            m_path = MakePrivateFolder(std::string(parent) + "/", m_lock);
            if (!m_path.empty()) return;
        }
        m_path = EnsureTempFolder().value_or("");
    }
    ~PrivateFolder() {
        // It stops at the first file that can't be deleted at the moment.
        for (int attempt = 0; attempt < 2 && !m_path.empty(); ++attempt) {
            std::error_code error;
            std::filesystem::remove_all(m_path, error);
            if (!error) break;
        }
    }
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;

    const std::string& Path() const { return m_path; }

 private:
    std::string m_path;
    FileHandle m_lock;
};

bool UsePrivateFolders() {
    static std::optional<PrivateFolder> folder;
    folder.emplace();
    for (const char* variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"}) {
        setenv(variable, folder->Path().c_str(), 1);
    }
    return !folder->Path().empty();
}

FrameSettings MakeWholeFrame() {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.imageKind = gCurrentImage.info.info.channels >= 3 ? kColorImageKind : 0;
    frame.bitsPerChannel = gCurrentImage.isDeep ? 16 : 8;
    SetFrameOrientation(frame, gCurrentImage.upright);
    return frame;
}

std::string ReadFrame(const std::string& path, FrameSettings& frame) {
    const auto bytes = ReadWholeFile(path, 1 << 20);
    if (!bytes) return path + ": can't be read";
    if (!RecordFromBytes(*bytes, frame) || frame.version != kFrameSettingsVersion)
        return path + ": holds no settings of a frame";
    return {};
}

std::string TakePreferences(const std::string& path) {
    PrefDocument document;
    if (document.LoadFile(path) != PrefResult::Done) return path + ": can't be read";
    PrefDocument example;
    writePreferences(example, gGeneralSettings);
    if (document.root.Name() != example.root.Name()) return path + ": holds no preferences";
    readPreferences(document, WritableGeneralSettings());
    const GeneralSettings asked = gGeneralSettings;
    if (!SaveGeneralPreferences({})) return "the preferences can't be stored";
    // What can't be had is replaced when preferences are loaded, and here nobody would see it.
    const NoAlerts quiet;
    LoadGeneralPreferences({});
    const std::string missing = ListMissingProfiles(asked, gGeneralSettings);
    const int colors = std::max<int>(asked.cmsInternalToOutput, kRgbOutput);
    if (gGeneralSettings.cmsInternalToOutput != colors || !missing.empty())
        return path + ": the colours that it asks for aren't available\n" + missing;
    return {};
}

}  // namespace

std::string PrepareDelivery(const DeliveryOrder& order) {
    BorrowFilmStores(PathOfColvaneFolder());
    if (!UsePrivateFolders() || !OpenPreferenceFile()) return "no folder for temporary files";
    LoadGeneralPreferences({});
    if (!order.preferencesFile.empty()) {
        if (std::string problem = TakePreferences(order.preferencesFile); !problem.empty())
            return problem;
    }
    CurrentImage image;
    ImageError result = DescribeImageFile(order.picture, image);
    if (result == kNoImageError) result = CheckUnseenPicture(order.picture);
    if (result != kNoImageError) return order.picture + ": " + GetImageErrorReason(result);
    // Without a working space that somebody wants, its colours are left as they are. Camera raw
    // pictures are developed into those of the working space.
    if (order.preferencesFile.empty() && !image.profile.embedded.IsValid() &&
        !image.raw.keepsCameraColors) {
        StoreText(WritableGeneralSettings().cmsProfileInternal, "");
        if (!SaveGeneralPreferences({})) return "the preferences can't be stored";
    }
    WritableOriginalKind().transparent = gGeneralSettings.internalNegative != 0;  // it is film
    if (!SourceOpenImage(order.picture) || !OpenSessionFile(GetCurrentDeviceName()))
        return order.picture + ": can't be opened";
    AssignProfileUnasked();
    WriteCurrentImageXml();  // where the session looks for it

    FrameSettings frame = MakeWholeFrame();
    if (!order.settingsFile.empty()) {
        if (std::string problem = ReadFrame(order.settingsFile, frame); !problem.empty())
            return problem;
    }
    if (gGeneralSettings.internalNegative && frame.filmProfileId != 0 &&
        !LoadFilmProfile(frame.filmProfileId, FilmFamilyText(frame.filmFamilyCode))) {
        return order.settingsFile + ": its film profile is missing";
    }
    const bool isStored = SaveImageSourceChoice() &&
                          SaveTransparencyFlag(gSessionFile, gOriginalKind.transparent) &&
                          SaveFrameList({frame}, gSessionFile, GetFrameListType(gOriginalKind)) &&
                          StoreNextBatchFrame(1);
    gSessionFile.Close();
    gPreferenceFile.Close();
    return isStored ? std::string() : "the settings can't be stored";
}

}  // namespace qm
