#include "engine/batch/output_check.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/output_names.h"
#include "engine/frames/frame_list.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_view.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kReplacesSource = 148;
constexpr int kReplacesFile = 187;
constexpr int kReplacesSeveral = 188;
constexpr int kImageTooLarge = 248;

// What image files can hold, with room for their tags.
constexpr int64_t kLargestFile = 3'990'000'000;

bool FitsOutput(FrameSettings frame) {
    if (!ChooseResolutionSteps(frame)) return false;
    const int channels = frame.imageKind == kColorImageKind ? 3 : 1;
    const int64_t bytes = int64_t{frame.outputWidth} * frame.outputHeight * channels *
                          (frame.bitsPerChannel == 16 ? 2 : 1);
    return !gGeneralSettings.saveFileToFile || bytes <= kLargestFile;
}

bool AskToReplace(const std::vector<std::string>& paths, bool isOneFile) {
    const std::string text =
        isOneFile ? FillText(LoadString(kReplacesFile), {ExtractPathFileName(paths.front())})
                  : TextWithFileNames(kReplacesSeveral, paths);
    constexpr int kReplace = 2;
    return RunCustomAlert(0, AlertIcon::Question, text, "", AlertButtons::CancelReplace) ==
           kReplace;
}

}  // namespace

bool CheckOutputBeforeBatch() {
    const std::optional<std::string> place =
        gGeneralSettings.saveFileToFile ? ReadOutputLocation() : std::nullopt;
    const auto type = static_cast<OutputType>(gGeneralSettings.saveFileFileFormat);
    const bool hasPlates = HasPlateFiles(type);
    const FrameList frames =
        gGeneralSettings.saveFileBatch ? gFrameList : FrameList{CurrentFrame()};
    int index = 0;
    for (const FrameSettings& frame : frames) {
        ++index;
        if (FitsOutput(frame)) continue;
        ChangeWithoutUndo([index] {
            MoveFrameToFront(gFrameList, index);
            TheSessionView().FrameListChanged();
        });
        ShowError(kImageTooLarge);
        return false;
    }
    if (!place) return true;

    std::vector<std::string> existing;
    bool replacesSource = false;
    const auto check = [&](const std::string& path) {
        if (IsMissing(path)) return;
        existing.push_back(path);
        replacesSource = replacesSource || AreSameFile(path, gCurrentImage.path);
    };
    for (const std::string& path : MakeBatchFileNames(*place, GetOutputTypeInfo(type).writer,
                                                      frames, gGeneralSettings, hasPlates)) {
        if (hasPlates) std::ranges::for_each(GetPlatePaths(path), check);
        check(path);
    }
    if (replacesSource) {
        ShowWarning(kReplacesSource);
        return false;
    }
    const bool isOneFile = !gGeneralSettings.saveFileBatch && !hasPlates;
    return existing.empty() || AskToReplace(existing, isOneFile);
}

}  // namespace qm
