#include "engine/batch/hot_folder_picture.h"

#include <unistd.h>

#include <algorithm>
#include <exception>
#include <map>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/output_check.h"
#include "engine/batch/save_frames.h"
#include "engine/formats/jpeg_rows.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/preview/film_base.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/host_identity.h"
#include "engine/session/lent_session.h"
#include "engine/session/option_sets.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_job.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr int kProfileMissing = 60109, kTypeNotAvailable = 60301, kSetIsGone = 62404;  // texts
constexpr size_t kLongestName = 255;  // bytes, with the extension, as file systems have it

enum SizeMode { kOriginalSizeAndResolution = 0, kOriginalSize = 1, kOriginalResolution = 2 };

std::string InFolder(const std::string& folder, const std::string& name) {
    return folder + (folder.ends_with('/') ? "" : "/") + name;
}

OutputType ChooseType(const HotFolderSettings& folder, const std::string& name) {
    if (folder.preferOriginalAsOutputFormat) {
        const auto type = ExtensionToOutputType(SplitPath(name).extension);
        if (type == OutputType::Tiff || type == OutputType::Jpeg) return *type;
    }
    return GetOutputType(folder);
}

// A free name with the extension that the result will have.
std::string FindOutputPath(const HotFolderSettings& folder, const std::string& name,
                           OutputType type) {
    const std::string extension(GetOutputTypeInfo(type).extensions.front());
    const std::string base = CutText(SplitPath(name).name, kLongestName - extension.size());
    return MakeNamesakeFileName(InFolder(folder.outputFolder, base + extension), CheckPathExists);
}

// The set's frame as far as it lies on the picture, else the whole of it.
void PlaceOnPicture(const HotFolderSettings& folder, const FrameSettings& set,
                    FrameSettings& frame) {
    const double width = gCurrentImage.width, height = gCurrentImage.height;
    ResetFrameRect(frame, width, height);
    if (!folder.cropToScanFrame || folder.settingId == 0) return;
    const DoubleRect& wanted = set.frameRect;
    const double left = std::clamp(wanted.x, 0.0, width);
    const double top = std::clamp(wanted.y, 0.0, height);
    const DoubleRect area{left, top, std::clamp(wanted.x + wanted.width, left, width) - left,
                          std::clamp(wanted.y + wanted.height, top, height) - top};
    if (area.width > 0 && area.height > 0)
        frame.frameRect = frame.unrotatedRect = frame.rotationBaseRect = area;
}

// Inches of photographs mean nothing. A set's resolution reduces them as it did its own picture,
// and never enlarges them.
float ScaleOfOriginalSize(const FramedPicture& picture, const FramedPicture& madeOn,
                          int resolution) {
    if (HasRealInches(picture)) return 100;
    const bool isOfPhotograph = madeOn != FramedPicture{} && !HasRealInches(madeOn);
    const int own = isOfPhotograph ? madeOn.xResolution : picture.xResolution;
    return 100.0f * static_cast<float>(picture.xResolution) /
           static_cast<float>(std::max(own, resolution));
}

void ChooseSize(const HotFolderSettings& folder, FrameSettings& frame) {
    const int mode = folder.imageSizeMode;
    const FramedPicture picture = DescribeFramedPicture();
    const FramedPicture madeOn = ReadPictureOfSettingsSet(gPreferenceFile, folder.settingId);
    if (mode != kOriginalSize) TakeResolutionOf(picture, madeOn, frame);
    if (mode != kOriginalResolution || frame.lockPixelDimension) frame.scaleX = frame.scaleY = 100;
    if (mode == kOriginalSize)
        frame.scaleX = frame.scaleY = ScaleOfOriginalSize(picture, madeOn, frame.inputResolution);
    frame.lockPixelDimension = 0;
    frame.outputResolution = frame.inputResolution;
    frame.qFactor = 1;
}

// Answers why it can't, else nothing.
std::string ApplySets(const HotFolderSettings& folder, FrameSettings& frame) {
    if (folder.optionId != 0) {
        if (const auto kind = GetKindOfOptionSet(gPreferenceFile, folder.optionId))
            WritableOriginalKind() = *kind;
        std::string missing;
        const auto options = LoadOptionSet(gPreferenceFile, folder.optionId, gGeneralSettings,
                                           HostPreferenceContext(), &missing);
        if (!options) return LoadString(kSetIsGone);
        // Nobody would see that the results have other colours.
        if (!missing.empty()) return LoadString(kProfileMissing) + "\n" + missing;
        WritableGeneralSettings() = *options;
    }
    AssignProfileUnasked();
    FrameSettings set = frame;
    if (folder.settingId != 0 &&
        !LoadSettingsSet(gPreferenceFile, folder.settingId, set, GeometryFrom::kSet, gFrameSource))
        return LoadString(kSetIsGone);
    frame = set;
    PlaceOnPicture(folder, set, frame);
    return {};
}

FormatOptions MakeFormatOptions(const HotFolderSettings& folder) {
    FormatOptions options;
    const JpegOptions jpeg = GetJpegOptions(folder);
    const bool isSound =
        jpeg.version == JpegOptions().version && jpeg.quality >= 1 && jpeg.quality <= 100;
    if (isSound) options.jpeg = jpeg;
    return options;
}

// Also tells why it failed. `output` becomes the path of the finished image.
WriteResult WritePicture(const HotFolderSettings& folder, const std::string& name,
                         std::string& output) {
    const auto fail = [](const std::string& reason) {
        return WriteResult{WriteResult::kFailed, reason};
    };
    LentSession loan;
    const std::string path = InFolder(folder.inputFolder, name);
    OutputType type = ChooseType(folder, name);
    // Around all steps, so that a wish to stop that ended one of them is still known at the end.
    const ProgressScope progress(GetOutputTypeInfo(type).batchText);
    if (!GetOutputTypeInfo(type).IsWritten()) return fail(LoadString(kTypeNotAvailable));
    if (const ImageError error = loan.Open(path, true); error != kNoImageError)
        return fail(GetImageErrorReason(error));
    if (const ImageError error = CheckUnseenPicture(path); error != kNoImageError)
        return fail(GetImageErrorReason(error));
    // As the camera noted it, whatever a person has done with a picture of this name.
    const OrientationChoice upright = gCurrentImage.upright;
    SetPreviewOrientation(upright);
    UpdateFrameSource();

    FrameSettings& frame = CurrentFrame();
    if (const std::string problem = ApplySets(folder, frame); !problem.empty())
        return fail(problem);
    SetFrameOrientation(frame, upright);
    ChooseSize(folder, frame);
    WritableGeneralSettings().saveFileBatch = 0;  // the adjustment below is the only one
    // The levels of a negative follow from its film base.
    if (!MeasureNewFilmBase(frame) || (folder.applyImageAuto && !ApplyAutoAdjustToImage(frame)))
        return fail(GetImageErrorReason(kReadBadData));

    frame.bitsPerChannel = GetFinalBits(frame);
    if (CheckOutputTypeForFrame(type, frame, gGeneralSettings) != 0) type = OutputType::Tiff;
    output = FindOutputPath(folder, name, type);
    return WriteFrame(frame, type, output, 1, 1, MakeFormatOptions(folder), true);
}

// Originals that couldn't leave their folder, since the archive was full for instance. When the hot
// folder is started again, they only have to leave.
struct FinishedOriginal {
    HotFolderSettings folder;
    FileMark file;
    std::string output;
};
std::map<std::string, FinishedOriginal> gFinished;  // by path

bool IsFinished(HotFolderSettings folder, const std::string& path) {
    const auto found = gFinished.find(path);
    if (found == gFinished.end()) return false;
    const FinishedOriginal& original = found->second;
    // A person may have chosen an archive with more room.
    folder.archiveFolder = original.folder.archiveFolder;
    folder.errorFolder = original.folder.errorFolder;
    return folder == original.folder && GetFileMark(path) == original.file &&
           GetFileStatus(original.output);
}

// Names of cameras repeat, so a file that lies there keeps its own.
bool MoveInto(const std::string& folder, const std::string& path) {
    return TransferPictureIntoFolder(path, folder, true).has_value();
}

bool DeleteWithCompanion(const std::string& path) {
    const std::optional<std::string> companion = FindCompanion(path);
    if (unlink(path.c_str()) != 0) return false;
    if (companion) unlink(companion->c_str());
    return true;
}

void LogFailure(const char* step, const std::string& path, const std::string& reason) {
    GetErrorLog().WriteErrorLog(std::string("HotFolder ") + step + " failed: " + path +
                                (reason.empty() ? "" : ": " + reason));
}

}  // namespace

OutputType GetOutputType(const HotFolderSettings& folder) {
    constexpr int kJpeg = 1, kJpeg2000 = 2;  // as the document has them
    if (folder.outputFormat == kJpeg2000) return OutputType::Jpeg2000;
    return folder.outputFormat == kJpeg ? OutputType::Jpeg : OutputType::Tiff;
}

JpegOptions GetJpegOptions(const HotFolderSettings& folder) {
    return {.version = static_cast<int16_t>(folder.jpegVersion),
            .quality = static_cast<int16_t>(folder.jpegQuality),
            .isBaseline = folder.jpegBaseline,
            .isOptimized = folder.jpegOptimizeCoding,
            .isProgressive = folder.jpegProgressive};
}

void SetJpegOptions(const JpegOptions& options, HotFolderSettings& folder) {
    folder.jpegVersion = static_cast<uint16_t>(options.version);
    folder.jpegQuality = static_cast<uint16_t>(options.quality);
    folder.jpegBaseline = options.isBaseline;
    folder.jpegOptimizeCoding = options.isOptimized;
    folder.jpegProgressive = options.isProgressive;
}

HotFolderResult ProcessHotFolderPicture(const HotFolderSettings& folder, const std::string& name,
                                        HotFolderReport& report, bool isNew) {
    const std::string path = InFolder(folder.inputFolder, name);
    const FileMark before = GetFileMark(path);
    if (before == FileMark()) return HotFolderResult::kStopped;  // somebody has taken it away
    // An original that can't leave would get one more result at each start of the program. On one
    // disk it only gets another name, for which there is room.
    report.problem = AreOnOneDisk(folder.inputFolder, folder.archiveFolder)
                         ? std::string()
                         : DescribeWriteObstacle(folder.archiveFolder, before.size);
    if (!report.problem.empty()) {
        LogFailure("MoveOriginal", path, report.problem);
        return HotFolderResult::kNoArchive;
    }
    WriteResult result{WriteResult::kWritten, {}};
    std::string output;
    const bool wasFinished = IsFinished(folder, path);
    try {
        const NoAlerts quiet;
        if (!wasFinished) result = WritePicture(folder, name, output);
    } catch (const std::exception& error) {  // no memory; it would be tried again for ever
        result = {WriteResult::kFailed, TextOfException(error)};
    }
    const bool isWritten = report.isWritten = result.outcome == WriteResult::kWritten;
    report.problem = result.problem;
    // A step that a person has stopped may say no more than that it failed. Neither is it the
    // picture's fault when the disk of its result was taken away.
    const bool isStopped = result.outcome == WriteResult::kStopped || IsProgressAborted() ||
                           !IsFolder(folder.outputFolder) || IsDiskAway(folder.outputFolder);
    if (!isWritten && isStopped) return HotFolderResult::kStopped;
    if (!isWritten && isNew && !result.isDiskFull) return HotFolderResult::kCutOff;
    if (!isWritten) LogFailure("WritePicture", path, result.problem);
    // Somebody has written to it meanwhile: this is a new picture.
    if (GetFileMark(path) != before) return HotFolderResult::kStopped;

    if (!isWritten && result.isDiskFull) return HotFolderResult::kNoRoom;
    // Whoever finds an original in the archive takes it for one that has its result.
    if (!isWritten && folder.errorFolder.empty()) return HotFolderResult::kStays;
    const std::string& target = isWritten ? folder.archiveFolder : folder.errorFolder;
    const bool isDamaged = target.empty() && IsDamagedJpeg(path);
    const bool isGone =
        !isDamaged && (target.empty() ? DeleteWithCompanion(path) : MoveInto(target, path));
    if (!isGone) {
        const std::string obstacle =
            isDamaged
                ? GetImageErrorReason(kReadBadData)
                : DescribeCopyObstacle({path}, target.empty() ? folder.inputFolder : target, true);
        if (isWritten) report.problem = obstacle;
        LogFailure("MoveOriginal", path, obstacle);
    }
    if (isGone) gFinished.erase(path);
    if (!isGone && isWritten && !wasFinished) gFinished[path] = {folder, before, output};
    return isGone ? HotFolderResult::kMoved : HotFolderResult::kStays;
}

}  // namespace qm
