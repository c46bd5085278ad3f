#include "windows/batch/choose_output_file.h"

#include <algorithm>
#include <string>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/file_names.h"
#include "engine/base/system_folders.h"
#include "engine/base/text_cut.h"
#include "engine/batch/output_names.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/general_settings.h"
#include "engine/source/session_view.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/output_settings_dialog.h"
#include "windows/formats/dcs_options_dialog.h"
#include "windows/formats/jpeg_options_dialog.h"

namespace qm {
namespace {

constexpr int kWarningCaption = 500, kPathTooLong = 60330;  // texts

std::string StartFolder() {
    if (const auto place = ReadOutputLocation()) {
        const std::string folder = SplitPath(*place).folder;
        if (GetFileStatus(folder)) return folder;
    }
    return GetPicturesFolder().value_or("/");
}

// The name that was typed, with the extension of the chosen type in place of another type's.
std::string FitExtension(const std::string& path, const std::string& extension) {
    const PathPieces pieces = SplitPath(path);
    const bool isTypeName = EqualsIgnoringCase(pieces.extension, ".eps") ||
                            ExtensionToOutputType(ToLowerAscii(pieces.extension)).has_value();
    return pieces.folder + pieces.name + (isTypeName ? "" : pieces.extension) + extension;
}

std::string ChooseSingleFile(HWND owner, const std::vector<OutputTypeEntry>& types, int& type) {
    const std::string proposed = GetDefaultOutputName(CurrentFrame(), gGeneralSettings);
    FileDialog dialog{.owner = owner,
                      .folder = StartFolder(),
                      .name = proposed + types[static_cast<size_t>(type)].pattern.substr(1),
                      .filter = type,
                      .asksToReplace = false};  // `CheckOutputBeforeBatch` asks
    for (const OutputTypeEntry& entry : types) {
        dialog.filters.push_back(
            {entry.description.substr(0, entry.description.find(" (")), entry.pattern});
    }
    const std::string path = ChooseFileToSave(dialog);
    if (path.empty()) return {};
    type = std::clamp(dialog.filter, 0, static_cast<int>(types.size()) - 1);
    const OutputType chosen = types[static_cast<size_t>(type)].type;
    if (chosen == OutputType::Jpeg && !ShowJpegOptionsDialog(owner)) return {};
    if (chosen == OutputType::Dcs && !ShowDcsOptionsDialog(owner)) return {};
    return FitExtension(path, types[static_cast<size_t>(type)].pattern.substr(1));
}

std::string ChooseBatchNames(HWND owner, const std::vector<OutputTypeEntry>& types, int& type) {
    BatchNamingOptions options = GetBatchNamingOptions(gGeneralSettings);
    options.name = GetDefaultOutputName(CurrentFrame(), gGeneralSettings);
    options.filterIndex = type + 1;
    if (!RunSaveDialog(owner, types, StartFolder(), options)) return {};
    SetBatchNamingOptions(options, gGeneralSettings);
    type = options.filterIndex - 1;
    return options.name;
}

// A frame with a name of its own keeps the new one.
void RememberName(const std::string& path) {
    const std::string name = SplitPath(path).name;
    FrameSettings& frame = CurrentFrame();
    if (gGeneralSettings.saveFileBatch) {
        WriteBatchBaseName(name);
    } else if (frame.hasOwnName) {
        StoreText(frame.outputName, name);
        TheSessionView().FrameChanged();
    } else {
        CountUnnamedSave();
    }
}

}  // namespace

bool ChooseOutputFile(HWND owner, std::optional<OutputType> only) {
    std::vector<const FrameSettings*> frames{&CurrentFrame()};
    if (gGeneralSettings.saveFileBatch) {
        frames.clear();
        for (const FrameSettings& frame : gFrameList) frames.push_back(&frame);
    }
    const std::vector<OutputTypeEntry> types =
        BuildOutputTypeFilter(false, only, CurrentFrame(), frames, gGeneralSettings);
    if (types.empty()) return false;

    const auto last =
        std::ranges::find(types, static_cast<OutputType>(gGeneralSettings.saveFileFileFormat),
                          &OutputTypeEntry::type);
    int type = last == types.end() ? 0 : static_cast<int>(last - types.begin());
    const std::string path = gGeneralSettings.saveFileBatch ? ChooseBatchNames(owner, types, type)
                                                            : ChooseSingleFile(owner, types, type);
    if (path.empty()) return false;
    if (!WriteOutputLocation(path)) {
        ShowAlert(kWarningCaption, kPathTooLong);
        return false;
    }
    RememberName(path);
    gGeneralSettings.saveFileFileFormat =
        static_cast<int32_t>(types[static_cast<size_t>(type)].type);
    return true;
}

}  // namespace qm
