#include "engine/source/picture_identity.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/base/file_names.h"
#include "engine/base/folder_links.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// "2026:12:27 19:05:33.25", as far as the file says.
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
    if (time.find_first_of("123456789") == std::string::npos) return {};
    return fraction.empty() ? time : time + "." + fraction;
}

// One program may note the second, another one fractions of it, too. An unknown time may be any.
bool MayBeOneTime(const std::string& a, const std::string& b) {
    return a.starts_with(b) || b.starts_with(a);
}

// A disk may appear at two places. A second name in the same folder is a picture of its own.
bool IsSamePlace(const std::string& a, const std::string& b) {
    return a == b || (ExtractPathFileName(a) == ExtractPathFileName(b) &&
                      (AreSameFile(a, b) || FollowFolderLinks(a) == b));
}

bool IsUnchanged(const PictureIdentity& recorded, const PictureIdentity& picture) {
    return recorded.size == picture.size && recorded.modified == picture.modified;
}

}  // namespace

PictureIdentity IdentifyPicture(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status) return {FollowFolderLinks(path)};
    return {FollowFolderLinks(path), ReadTimeTaken(path), status->size, status->modified, {}};
}

Likeness ComparePictures(const PictureIdentity& recorded, const PictureIdentity& picture) {
    if (!MayBeOneTime(recorded.taken, picture.taken)) return Likeness::kNone;
    const bool isSameTime = recorded.taken == picture.taken;
    if (IsSamePlace(recorded.path, picture.path))
        return isSameTime ? Likeness::kPlaceAndTime : Likeness::kPlace;
    if (!isSameTime || picture.size == 0) return Likeness::kNone;
    // Elsewhere a picture without a time is the same one only as long as nobody has changed it.
    const bool hasTime = !picture.taken.empty();
    const auto isHere = [&](const std::string& path) { return IsSamePlace(path, picture.path); };
    if ((hasTime || IsUnchanged(recorded, picture)) &&
        std::ranges::any_of(recorded.formerPaths, isHere))
        return Likeness::kFormerPlace;
    // Images that were made of a picture have its time, too, but another length.
    const bool isSameFile =
        hasTime ? recorded.size == picture.size : IsUnchanged(recorded, picture);
    return isSameFile && !IsAtItsPlace(recorded) ? Likeness::kMoved : Likeness::kNone;
}

bool IsAtItsPlace(const PictureIdentity& recorded) {
    return GetFileStatus(recorded.path) &&
           MayBeOneTime(recorded.taken, IdentifyPicture(recorded.path).taken);
}

}  // namespace qm
