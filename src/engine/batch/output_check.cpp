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
#include "engine/formats/image_reader.h"
#include "engine/frames/frame_list.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_identity.h"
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
constexpr int kOtherPhotographs = 61909;

// What image files can hold, with room for their tags.
constexpr int64_t kLargestFile = 3'990'000'000;

bool FitsOutput(FrameSettings frame) {
    if (!ChooseResolutionSteps(frame)) return false;
    const int channels = frame.imageKind == kColorImageKind ? 3 : 1;
    const int64_t bytes = int64_t{frame.outputWidth} * frame.outputHeight * channels *
                          (frame.bitsPerChannel == 16 ? 2 : 1);
    return !gGeneralSettings.saveFileToFile || bytes <= kLargestFile;
}

FrameList FramesOfBatch() {
    return gGeneralSettings.saveFileBatch ? gFrameList : FrameList{CurrentFrame()};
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

void OutputNotes::Add(const OutputNotes& other) {
    hasDeepJpegs |= other.hasDeepJpegs;
    cleansNegatives |= other.cleansNegatives;
}

// Pictures with an infrared channel are cleaned by it, whatever the settings were made on.
OutputNotes FindOutputNotes(const FrameSettings& frame, OutputType type, bool isNegative,
                            const CurrentImage* picture) {
    return {.hasDeepJpegs = type == OutputType::Jpeg && frame.bitsPerChannel > 8 &&
                            (!picture || picture->isDeep),
            .cleansNegatives = isNegative && frame.dustMode != kDustOff &&
                               !TakesInfraredAlong(frame) && (!picture || picture->hasInfrared)};
}

OutputNotes FindSessionNotes() {
    const GeneralSettings& settings = gGeneralSettings;
    const auto type = settings.saveFileToFile ? static_cast<OutputType>(settings.saveFileFileFormat)
                                              : OutputType::Tiff;
    OutputNotes notes;
    for (const FrameSettings& frame : FramesOfBatch())
        notes.Add(FindOutputNotes(frame, type, settings.internalNegative, &gCurrentImage));
    return notes;
}

ImageError CheckUnseenPicture(const std::string& path) {
    const std::unique_ptr<ImageReader> reader = OpenImageFile(path);
    const int pages = reader && reader->IsOpen() ? reader->CountPages() : 0;
    if (pages == 0 || reader->HasReadError()) return kReadInterrupted;
    return pages > 1 ? kSeveralPictures : kNoImageError;
}

bool IsOfOtherPhotograph(const std::string& file, const std::string& source) {
    // Raw files without tags note their time in another way than what is made of them.
    const auto hasDate = [](const PictureIdentity& picture) {
        return picture.taken.find(':') != std::string::npos;
    };
    const PictureIdentity old = IdentifyPicture(file), now = IdentifyPicture(source);
    return hasDate(old) && hasDate(now) && ComparePhotographs(old, now) == SamePhotograph::kNo;
}

bool MayReplacePhotographs(const std::vector<std::string>& paths) {
    return paths.empty() || Confirm(TextWithFileNames(kOtherPhotographs, paths));
}

bool CheckOutputBeforeBatch() {
    int index = 0;
    for (const FrameSettings& frame : FramesOfBatch()) {
        ++index;
        if (FitsOutput(frame)) continue;
        ChangeWithoutUndo([index] {
            MoveFrameToFront(gFrameList, index);
            TheSessionView().FrameListChanged();
        });
        ShowError(kImageTooLarge);
        return false;
    }
    return true;
}

bool MayWriteChosenFiles() {
    const std::optional<std::string> place = ReadOutputLocation();
    if (!place) return true;
    const auto type = static_cast<OutputType>(gGeneralSettings.saveFileFileFormat);
    const bool hasPlates = HasPlateFiles(type);
    std::vector<std::string> existing;
    bool replacesSource = false;
    const auto check = [&](const std::string& path) {
        if (IsMissing(path)) return;
        existing.push_back(path);
        replacesSource = replacesSource || AreSameFile(path, gCurrentImage.path);
    };
    for (const std::string& path :
         MakeBatchFileNames(*place, GetOutputTypeInfo(type).writer, FramesOfBatch(),
                            gGeneralSettings, hasPlates)) {
        if (hasPlates) std::ranges::for_each(GetPlatePaths(path), check);
        check(path);
    }
    if (replacesSource) {
        ShowWarning(kReplacesSource);
        return false;
    }
    const bool isOneFile = !gGeneralSettings.saveFileBatch && !hasPlates;
    // One question about each file.
    const auto others = std::stable_partition(
        existing.begin(), existing.end(),
        [](const std::string& path) { return !IsOfOtherPhotograph(path, gCurrentImage.path); });
    const std::vector<std::string> photographs(others, existing.end());
    existing.erase(others, existing.end());
    return (existing.empty() || AskToReplace(existing, isOneFile)) &&
           MayReplacePhotographs(photographs);
}

}  // namespace qm
