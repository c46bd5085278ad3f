#include "windows/batch/jobs/job_additions.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/output_check.h"
#include "engine/formats/file_kinds.h"
#include "engine/formats/picture_folder.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/retouching.h"
#include "engine/frames/settings_sets.h"
#include "engine/host/host_session.h"
#include "engine/image/image_error.h"
#include "engine/image/orientation_choice.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/lighttable/picture_list.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_numbers.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/session_job.h"
#include "engine/tone/image_kind.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_run_check.h"
#include "windows/batch/jobs/job_thumbnails.h"
#include "windows/batch/jobs/processing_options_dialog.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"

namespace qm {
namespace {

constexpr int kPathTooLong = 60330;  // texts

void TakeOptions(const ProcessingOptions& options, JobEntry& entry) {
    entry.Frame().imageType = options.motive;
    entry.settings.extras.adjusts = options.adjusts;
    entry.settings.extras.isNegative = options.isNegative;
    entry.settings.findsFrame = options.findsFrame;
}

// Whether the preview shows the frame with the corrections that its entry will have.
bool IsShownAsAdded(const FrameSettings& frame, const ProcessingOptions& options) {
    return options.set == 0 && frame == CurrentFrame() &&
           options.isNegative == (gGeneralSettings.internalNegative != 0);
}

void AddEntryFromCurrent(Job& job, const FrameSettings& frame, const ProcessingOptions& options) {
    FrameSettings added = frame;
    if (options.set != 0) {
        added = options.frame;
        KeepNameAndRetouching(frame, added);
        KeepPlace(frame, added);
    }
    JobEntry entry = MakeEntry(added, JobEntryKind::kFile);
    entry.Frame().bitsPerChannel = GetFinalBits(entry.Frame());
    TakeOptions(options, entry);
    RenderThumbnailFromPreview(entry);
    if (!IsShownAsAdded(frame, options)) entry.corrected = nullptr;  // made a little later
    AddEntry(job, std::move(entry));
}

// The stored record has room for no more.
bool HasStorablePath(const std::string& path) {
    if (path.size() <= kLongestJobPath) return true;
    ShowWarning(kPathTooLong);
    return false;
}

// The frame that covers a picture which nobody has opened.
FrameSettings MakeFileFrame(const CurrentImage& image, const ProcessingOptions& options) {
    FrameSettings frame = options.frame;
    const ImageInfo& info = image.info.info;
    const FrameSource source = DescribeFrameSource(image);
    if (options.set != 0)
        LoadSettingsSet(gPreferenceFile, options.set, frame, GeometryFrom::kSet, source);
    ResetFrameRect(frame, image.width, image.height);
    if (options.keepsResolution)
        TakeResolutionOf(source.picture, ReadPictureOfSettingsSet(gPreferenceFile, options.set),
                         frame);
    NameAfterPicture(frame, source);
    KeepSourcePixels(frame, source);
    const int bits = image.isDeep ? 16 : info.bitsPerSample < 8 ? 1 : 8;
    frame.bitsPerChannel = static_cast<uint8_t>(std::min<int>(frame.bitsPerChannel, bits));
    if (info.channels == 1) ChangeImageKind(frame, 0);
    return frame;
}

// Answers why the file can't be read.
ImageError AddDroppedFile(Job& job, const std::string& path, std::optional<Orientation> turn,
                          const ProcessingOptions& options) {
    CurrentImage image;
    if (!IsSupportedImageFile(path)) return kCannotOpenImageFile;
    if (!HasStorablePath(path)) return kNoImageError;  // the person was told
    if (const ImageError error = DescribeImageFile(path, image, ReadDepth::kQuick);
        error != kNoImageError) {
        return error == kReadFailed ? kCannotOpenImageFile : error;
    }
    if (const ImageError error = CheckUnseenPicture(path); error != kNoImageError) return error;
    JobEntry entry = MakeDroppedEntry(MakeFileFrame(image, options), image.path);
    SetEntryOrientation(entry, turn ? ChooseOrientation(*turn) : image.upright);
    TakeOptions(options, entry);
    AddEntry(job, std::move(entry));
    return kNoImageError;
}

// The light table may have turned pictures whose files don't say so.
class TurnsOfFolders {
 public:
    std::optional<Orientation> Of(const std::string& path) {
        const std::string folder = RemovePathFileName(path);
        const auto [known, isNew] = m_folders.try_emplace(folder);
        if (isNew) known->second = ReadKeptTurns(folder);
        const auto turn = known->second.find(path);
        return turn == known->second.end() ? std::nullopt : std::optional(turn->second.orientation);
    }

 private:
    std::map<std::string, TurnsByPath> m_folders;
};

// Those in a folder that was dropped alone, of an album as they are arranged; else folders are
// passed over. `leftOut` gets what people may believe to be added.
std::vector<ListedPicture> FindPictures(std::vector<ListedPicture> dropped,
                                        std::vector<std::string>& leftOut) {
    if (dropped.size() != 1 || !IsFolder(dropped.front().path)) {
        std::erase_if(dropped, [&](const ListedPicture& one) {
            const bool isFolder = IsFolder(one.path);
            if (isFolder) leftOut.push_back(one.path);
            return isFolder;
        });
        return dropped;
    }
    const std::string& folder = dropped.front().path;
    const std::string path = folder + (folder.ends_with('/') ? "" : "/");
    std::vector<ListedPicture> pictures;
    const auto name = GetAlbumNameOfFolder(RemovePathFileName(path));
    if (std::optional<Album> album = name ? Album::Open(*name) : std::nullopt) {
        album->SyncWithFolder();
        for (std::string& picture : album->ListArranged()) pictures.push_back({std::move(picture)});
        for (const AlbumEntry& entry : album->entries) {
            if (entry.waitsForCopy) leftOut.push_back(entry.path);
        }
        return pictures;
    }
    for (const FolderEntry& entry : ListFolder(path)) {
        if (IsPicture(path, entry)) pictures.push_back({.path = path + entry.name});
    }
    leftOut = ListLeftOut(path);
    return pictures;
}

AddedKind KindOf(const std::vector<ListedPicture>& pictures) {
    // What is done on the open picture counts once it is stored.
    if (gSessionFile.IsOpen()) SaveSession();
    std::vector<std::string> paths;
    for (const ListedPicture& picture : pictures) paths.push_back(picture.path);
    return HoldsAnyPictureWork(paths) ? AddedKind::kEditedPictures : AddedKind::kPictures;
}

bool AddDroppedFrame(HWND owner, std::span<const uint8_t> bytes, Job& job) {
    FrameSettings frame;
    if (!CanAddFrames() || !RecordFromBytes(bytes, frame) ||
        frame.version != kFrameSettingsVersion) {
        return false;
    }
    RepairStoredFrame(frame, gFrameSource);
    FrameList dropped{frame};
    ForgetMissingRetouching(dropped);  // it may come from another picture
    const auto options = AskProcessingOptions(owner, AddedKind::kDroppedFrame);
    if (!options) return false;
    // The dragged settings count, whatever set was chosen.
    ProcessingOptions own = *options;
    own.set = 0;
    AddEntryFromCurrent(job, dropped.front(), own);
    return true;
}

}  // namespace

bool CanAddFrames() {
    return IsWindowVisible(GetMainWindow()) && HasPreview() && !IsPreviewZoomed() &&
           !gCurrentImage.path.empty();
}

bool AddFramesToJob(HWND owner, Job& job, bool all) {
    if (!HasStorablePath(gCurrentImage.path)) return false;
    const auto options = AskProcessingOptions(owner, AddedKind::kFrames);
    if (!options) return false;
    for (const FrameSettings& frame : gFrameList) {
        AddEntryFromCurrent(job, frame, *options);
        if (!all) break;
    }
    return true;
}

bool CanDropOnJobList(const Drop& drop) {
    return drop.Has(kFrameFormat) || drop.Has(kPictureListFormat) || drop.Has(kFilesFormat);
}

DroppedContent TakeDropped(const Drop& drop) {
    DroppedContent dropped;
    if (drop.Has(kFrameFormat)) {
        dropped.frame = drop.data(kFrameFormat);
    } else if (drop.Has(kPictureListFormat)) {
        dropped.pictures = drop.data(kPictureListFormat);
    } else {
        dropped.files = drop.Files();
    }
    return dropped;
}

bool AddDroppedToJob(HWND owner, const DroppedContent& dropped, Job& job) {
    if (!dropped.frame.empty()) return AddDroppedFrame(owner, dropped.frame, job);
    std::vector<ListedPicture> pictures;
    if (!dropped.pictures.empty()) {
        pictures = ReadPictureList(dropped.pictures).value_or(pictures);
    }
    for (const std::string& path : dropped.files) pictures.push_back({.path = path});
    if (pictures.empty()) {
        ShowNothingDropped();
        return false;
    }
    std::vector<std::string> leftOut;
    pictures = FindPictures(std::move(pictures), leftOut);
    if (pictures.empty()) {
        ShowLeftOut(leftOut);
        return false;
    }
    const auto options = AskProcessingOptions(owner, KindOf(pictures));
    if (!options) return false;
    const size_t before = job.entries.size();
    TurnsOfFolders turns;
    std::vector<std::string> problems;
    for (const ListedPicture& picture : pictures) {
        const auto turn = picture.turn ? picture.turn : turns.Of(picture.path);
        const ImageError error = AddDroppedFile(job, picture.path, turn, *options);
        if (error != kNoImageError)
            problems.push_back(GetImageErrorReason(error) + "\n" + picture.path);
    }
    StartJobThumbnailWorker(job);
    // Among hundreds nobody would miss it.
    ShowJobFailures(problems);
    ShowLeftOut(leftOut);
    return job.entries.size() > before;
}

}  // namespace qm
