#include "engine/source/picture_identity.h"

#include <algorithm>
#include <array>
#include <bit>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "engine/raw/identify.h"
#include "engine/source/picture_look.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// "2026:12:27 19:05:33.25", as far as the file says. Raw files without tags have a plain number.
std::string ReadTimeTaken(const std::string& path) {
    constexpr uint16_t kTime = 36867, kFraction = 37521;
    const std::unique_ptr<ImageReader> reader = OpenImageForTags(path);
    if (!reader) return {};
    ImageTagRequest tags[] = {{kTagExifIfd, kTime, {}}, {kTagExifIfd, kFraction, {}}};
    reader->GetTags(tags);
    const auto textOf = [](const ImageTagRequest& tag) {
        const std::string text(tag.value.data.begin(), std::ranges::find(tag.value.data, 0));
        return text.substr(0, text.find_last_not_of(' ') + 1);
    };
    const std::string time = textOf(tags[0]), fraction = textOf(tags[1]);
    // Cameras whose clock was never set write zeros or blanks.
    if (time.find_first_of("123456789") == std::string::npos) {
        const RawFileIdentity* const raw = reader->GetCameraRawInfo();
        return raw && raw->taken != 0 ? std::to_string(raw->taken) : std::string();
    }
    return fraction.empty() ? time : time + "." + fraction;
}

// Of pieces of the file, since pictures of one camera may have the same length, and those of a
// series the same time. Tags stand outside of its middle. Other programs that write into a JPEG
// file move what follows, so there the pieces are counted from the end.
uint64_t SampleContent(const std::string& path, uint64_t size) {
    constexpr int kPieces = 8;
    constexpr uint64_t kLongestPiece = 4096, kJpegDistance = 4 * kLongestPiece;
    constexpr uint64_t kStart = 0xcbf29ce484222325, kFactor = 0x100000001b3;  // FNV-1a
    const FileHandle file = OpenFile(path, FileAccess::Read);
    std::array<uint8_t, 2> mark{};
    const bool isJpeg =
        ReadFileAt(file, mark.data(), mark.size(), 0) && mark[0] == 0xff && mark[1] == 0xd8;
    uint64_t distance = size / (2 * kPieces);
    uint64_t offset = size / 4;
    uint64_t sample = kStart ^ size;
    if (isJpeg) {
        // The same one for a file that has become a little longer.
        distance = std::min(std::bit_floor(distance), kJpegDistance);
        offset = size - kPieces * distance;
        sample = kStart;
    }
    std::vector<uint8_t> piece(std::min(distance, kLongestPiece));
    for (int i = 0; i < kPieces; ++i, offset += distance) {
        if (!ReadFileAt(file, piece.data(), piece.size(), static_cast<int64_t>(offset))) return 0;
        for (const uint8_t byte : piece) sample = (sample ^ byte) * kFactor;
    }
    return sample;
}

// One program may note the second, another one fractions of it, too. An unknown time may be any.
bool MayBeOneTime(const std::string& a, const std::string& b) {
    return a.starts_with(b) || b.starts_with(a);
}

// A disk may appear at two places, and may not tell capitals from small letters. A second name in
// the same folder is a picture of its own.
bool IsSamePlace(const std::string& a, const std::string& b) {
    return a == b || FollowFolderLinks(a) == b ||
           (EqualsIgnoringCase(ExtractPathFileName(a), ExtractPathFileName(b)) &&
            AreSameFile(a, b));
}

// Scans don't say when they were made, and the next ones may get the names of those that were moved
// into an archive.
bool IsNextScan(const PictureIdentity& recorded, const PictureIdentity& picture) {
    return !recorded.look.IsEmpty() && picture.sample != 0 &&
           IsSamePlace(recorded.path, picture.path) &&
           ShowsOtherPicture(recorded.look, picture.path);
}

// For a picture that isn't where it was. `path` has the same content.
Likeness CompareMoved(const PictureIdentity& recorded, const std::string& path) {
    const std::string name = ExtractPathFileName(recorded.path);
    if (name == ExtractPathFileName(path)) return Likeness::kMovedWithName;
    if (name.empty()) return Likeness::kMoved;
    // A folder with a picture and its copy may have moved. Another scan may have the name by now,
    // but one that can't be read may be the picture.
    const std::string beside = SplitPath(path).folder + name;
    if (!GetFileStatus(beside)) return Likeness::kMoved;
    const PictureIdentity there = IdentifyPicture(beside);
    const bool isThere = there.sample == 0 || HaveSameContent(recorded, there);
    return isThere ? Likeness::kNone : Likeness::kMoved;
}

}  // namespace

PictureIdentity IdentifyPicture(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status || status->isFolder) return {FollowFolderLinks(path)};
    return {FollowFolderLinks(path),
            ReadTimeTaken(path),
            status->size,
            SampleContent(path, static_cast<uint64_t>(status->size)),
            {},
            {}};
}

bool HaveSameContent(const PictureIdentity& a, const PictureIdentity& b) {
    return a.sample == b.sample && a.sample != 0;
}

// Whoever corrects the clock of a camera changes the time of its pictures.
bool MayBeOnePicture(const PictureIdentity& recorded, const PictureIdentity& picture) {
    return HaveSameContent(recorded, picture) ||
           (MayBeOneTime(recorded.taken, picture.taken) && !IsNextScan(recorded, picture));
}

Likeness ComparePictures(const PictureIdentity& recorded, const PictureIdentity& picture) {
    if (!MayBeOnePicture(recorded, picture)) return Likeness::kNone;
    const bool hasSameContent = HaveSameContent(recorded, picture);
    const bool isSure =
        hasSameContent || (!picture.taken.empty() && recorded.taken == picture.taken);
    if (IsSamePlace(recorded.path, picture.path))
        return isSure ? Likeness::kPlace : Likeness::kPlaceOnly;
    const auto isHere = [&](const std::string& path) { return IsSamePlace(path, picture.path); };
    if (isSure && std::ranges::any_of(recorded.formerPaths, isHere)) return Likeness::kFormerPlace;
    // Images that were made of a picture have its time, too, but another content.
    return hasSameContent && !IsAtItsPlace(recorded) ? CompareMoved(recorded, picture.path)
                                                     : Likeness::kNone;
}

bool IsAtItsPlace(const PictureIdentity& recorded) {
    return GetFileStatus(recorded.path) &&
           MayBeOnePicture(recorded, IdentifyPicture(recorded.path));
}

}  // namespace qm
