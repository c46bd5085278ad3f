#include "engine/source/picture_identity.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/base/files/folder_links.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "engine/raw/identify.h"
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

// One program may note the second, another one fractions of it, too.
bool MayBeOneTime(const std::string& a, const std::string& b) {
    return a.starts_with(b) || b.starts_with(a);
}

}  // namespace

PictureIdentity IdentifyPicture(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status || status->isFolder) return {FollowFolderLinks(path)};
    const auto [sample, formerSample] = SamplePixels(path);
    return {.path = FollowFolderLinks(path),
            .taken = ReadTimeTaken(path),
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

}  // namespace qm
