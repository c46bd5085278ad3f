#include "engine/layout/frame_pictures.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/image/progress.h"
#include "engine/layout/frame_texts.h"
#include "engine/layout/frames_on_page.h"
#include "engine/lighttable/albums.h"
#include "engine/source/picture_identity.h"
#include "platform/base/files.h"

namespace qm {
namespace {

bool IsNoted(const LayoutFrame& frame) {
    return frame.pixelSample != 0 || !frame.timeTaken.empty();
}

PictureIdentity IdentityOf(const LayoutFrame& frame) {
    PictureIdentity identity;
    identity.taken = frame.timeTaken;
    identity.sample = frame.pixelSample;
    return identity;
}

SamePhotograph Compare(const LayoutFrame& frame, const std::string& path) {
    return ComparePhotographs(IdentityOf(frame), IdentifyPicture(path));
}

// A file that can't be read now isn't another one.
bool MayBeOtherPicture(const LayoutFrame& frame) {
    const PictureIdentity there = IdentifyPicture(frame.picturePath);
    return there.sample != 0 && IsNoted(frame) &&
           ComparePhotographs(IdentityOf(frame), there) != SamePhotograph::kYes;
}

// Finds files by the samples of their pixels. A folder of thousands takes minutes on a slow disk.
class SampledFolders {
 public:
    // Empty when none is there, or when the person has stopped the search.
    std::string Find(const std::string& folder, uint64_t sample) {
        const auto [paths, isNew] = m_folders.try_emplace(folder);
        if (isNew) paths->second = SampleFiles(folder);
        const auto found = paths->second.find(sample);
        return found == paths->second.end() ? std::string() : found->second;
    }

 private:
    using Paths = std::map<uint64_t, std::string>;

    Paths SampleFiles(const std::string& folder) {
        constexpr int kSearchText = 62307;
        Paths paths;
        const std::vector<FolderEntry> files = ListFolder(folder);
        if (!m_progress) m_progress.emplace(kSearchText);
        int64_t done = 0;
        for (const FolderEntry& file : files) {
            if (StepProgress(done++, std::ssize(files))) break;
            const std::string path = folder + file.name;
            if (!file.status.isRegularFile) continue;
            const PictureIdentity picture = IdentifyPicture(path);
            for (const uint64_t sample : {picture.sample, picture.formerSample})
                paths.try_emplace(sample, path);
        }
        return paths;
    }

    std::map<std::string, Paths> m_folders;
    std::optional<ProgressScope> m_progress;  // one for all folders, so that one Cancel ends it
};

// People know an exported copy by the name of its picture.
const std::string& KnownPath(const LayoutFrame& frame) {
    return frame.displayPath.empty() ? frame.picturePath : frame.displayPath;
}

// Where the picture may be, also on the computer of somebody else who has the same album.
std::vector<std::string> FoldersOf(const LayoutFrame& frame) {
    const std::string& known = KnownPath(frame);
    std::vector<std::string> folders{SplitPath(frame.picturePath).folder, SplitPath(known).folder};
    const auto album = GetFolderOfAlbum(ExtractPathFileName(RemovePathFileName(known)));
    if (!album) return folders;
    folders.push_back(*album);
    if (*album != SplitPath(known).folder || IsFolder(*album)) return folders;
    // It may have another name now.
    for (const std::string& name : GetAlbumNames())
        folders.push_back(GetFolderOfAlbum(name).value_or(*album));
    return folders;
}

// Earlier versions noted neither the picture nor which part of the angle sets it upright. True when
// its texts stand otherwise now.
bool NoteUnknownPicture(LayoutFrame& frame, const PlacedPicture& file) {
    if (IsNoted(frame)) return false;
    frame.timeTaken = file.identity.taken;
    frame.pixelSample = file.identity.sample;
    const int uprightTurns = QuarterTurnsOf(file.upright);
    if (frame.uprightTurns != 0 || uprightTurns == 0 || frame.angle != 90 * uprightTurns)
        return false;
    frame.uprightTurns = uprightTurns;
    return true;
}

void FollowPicture(LayoutFrame& frame, const std::string& path) {
    const std::string known = KnownPath(frame), old = std::exchange(frame.picturePath, path);
    // A copy that was only moved keeps the name that people know.
    if (!frame.displayPath.empty() && ExtractPathFileName(old) == ExtractPathFileName(path)) return;
    frame.displayPath.clear();
    for (FrameTextBlock* const block : {&frame.outerText, &frame.innerText})
        block->text = FollowRenamedPicture(block->text, block->plainText, known, path);
}

// Of the pictures that aren't at their paths: files of their names in the folders they know.
void TakeCopies(PageLayout& layout, const std::string& documentFolder,
                bool (*isCopy)(const LayoutFrame& frame, const std::string& path)) {
    for (LayoutFrame& frame : layout.frames) {
        if (!frame.IsPicture() || !IsNoted(frame) || GetFileStatus(frame.picturePath)) continue;
        const std::string name = ExtractPathFileName(KnownPath(frame));
        std::vector<std::string> folders = FoldersOf(frame);
        folders.push_back(documentFolder);
        for (const std::string& folder : folders) {
            if (folder.empty() || !isCopy(frame, folder + name)) continue;
            FollowPicture(frame, folder + name);
            break;
        }
    }
}

}  // namespace

bool IsPictureOf(const LayoutFrame& frame, const std::string& path) {
    return Compare(frame, path) == SamePhotograph::kYes;
}

std::vector<std::string> FindOtherPictures(const PageLayout& layout) {
    std::vector<std::string> paths;
    for (const LayoutFrame& frame : layout.frames) {
        const std::string& path = frame.picturePath;
        if (frame.IsPicture() && std::ranges::find(paths, path) == paths.end() &&
            MayBeOtherPicture(frame))
            paths.push_back(path);
    }
    return paths;
}

bool FollowMovedPictures(PageLayout& layout, const RenamedPaths& renamed) {
    bool hasMoved = false;
    for (LayoutFrame& frame : layout.frames) {
        if (!frame.IsPicture()) continue;
        const std::string path = renamed.Follow(frame.picturePath);
        // Another memory card may have had its picture there.
        if (path == frame.picturePath || Compare(frame, path) == SamePhotograph::kNo) continue;
        FollowPicture(frame, path);
        hasMoved = true;
    }
    return hasMoved;
}

void FindMissingPictures(PageLayout& layout, const std::string& documentFolder) {
    // The same photograph may lie beside the document in another crop, under the former name.
    TakeCopies(layout, documentFolder, [](const LayoutFrame& frame, const std::string& path) {
        return HaveSameContent(IdentityOf(frame), IdentifyPicture(path));
    });
    SampledFolders folders;
    for (LayoutFrame& frame : layout.frames) {
        if (!frame.IsPicture() || frame.pixelSample == 0) continue;
        if (IsPictureOf(frame, frame.picturePath)) continue;
        for (const std::string& folder : FoldersOf(frame)) {
            const std::string found = folders.Find(folder, frame.pixelSample);
            if (found.empty()) continue;
            FollowPicture(frame, found);
            break;
        }
    }
    TakeCopies(layout, documentFolder, IsPictureOf);
}

bool FollowFile(PageLayout& layout, uint32_t number, const PlacedPicture& file) {
    LayoutFrame* const frame = layout.FindFrame(number);
    if (!frame) return false;
    const bool isUprightNow = NoteUnknownPicture(*frame, file);
    const bool isSame = HaveSameContent(IdentityOf(*frame), file.identity);
    const bool isEdited =
        !isSame && !frame->timeTaken.empty() && frame->timeTaken == file.identity.taken;
    if (isSame || isEdited) frame->pixelSample = file.identity.sample;
    // Editors turn the pixels of a photograph in place of its orientation tag. Half a turn doesn't
    // change its sides.
    const auto isHigh = [](SIZE pixels) { return pixels.cx < pixels.cy; };
    const int uprightTurns = QuarterTurnsOf(file.upright);
    const bool isQuarter = (frame->uprightTurns - uprightTurns) % 2 != 0;
    const bool isTurned =
        (isQuarter ? isHigh(frame->pictureSize) != isHigh(file.pixels) : isEdited) &&
        TakeUprightTurns(layout, number, uprightTurns);
    return TakePictureSize(layout, number, file.pixels) || isTurned || isUprightNow;
}

void NotePicture(LayoutFrame& frame) {
    const PictureIdentity there = IdentifyPicture(frame.picturePath);
    frame.timeTaken = there.taken;
    frame.pixelSample = there.sample;
}

}  // namespace qm
