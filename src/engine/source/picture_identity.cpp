#include "engine/source/picture_identity.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "engine/raw/identify.h"
#include "engine/source/picture_look.h"
#include "engine/source/pixel_sample.h"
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
    const auto [sample, formerSample] = SamplePixels(path);
    return {.path = FollowFolderLinks(path),
            .taken = ReadTimeTaken(path),
            .size = status->size,
            .sample = sample,
            .formerSample = formerSample};
}

bool HaveSameContent(const PictureIdentity& recorded, const PictureIdentity& now) {
    return recorded.sample != 0 &&
           (recorded.sample == now.sample || recorded.sample == now.formerSample);
}

SamePhotograph ComparePhotographs(const PictureIdentity& recorded, const PictureIdentity& now) {
    if (HaveSameContent(recorded, now)) return SamePhotograph::kYes;
    if (recorded.taken.empty() || now.taken.empty()) return SamePhotograph::kUnknown;
    return MayBeOneTime(recorded.taken, now.taken) ? SamePhotograph::kYes : SamePhotograph::kNo;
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
