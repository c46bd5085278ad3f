#include "engine/source/picture_identity.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "engine/base/files/folder_links.h"
#include "engine/base/files/seen_files.h"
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

PictureIdentity ReadIdentity(const std::string& path) {
    const auto [sample, formerSample] = SamplePixels(path);
    return {.taken = ReadTimeTaken(path), .sample = sample, .formerSample = formerSample};
}

// It takes a hundred reads to tell which picture a file is, and many rooms ask while one is opened.
// On a slow disk people wait for each.
class RecentIdentities {
 public:
    // `file` is as it was found just now.
    PictureIdentity Get(const std::string& path, const FileStatus& file) {
        // What is written within the same step of a disk's clock leaves the file its time.
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        const int64_t age =
            std::chrono::nanoseconds(now).count() - std::max(file.modified, file.changed);
        const bool tellsChanges = age > kRoughTime;
        if (const auto known = Find(path, file); known && tellsChanges) return *known;
        PictureIdentity identity = ReadIdentity(path);
        const std::scoped_lock lock(m_lock);
        if (tellsChanges && identity.sample != 0) m_known[path] = {file, identity};
        return identity;
    }

 private:
    struct Known {
        FileStatus file;
        PictureIdentity identity;
    };
    std::optional<PictureIdentity> Find(const std::string& path, const FileStatus& file) {
        // Memory sticks and some network disks don't note it when a program changes a file and sets
        // its time back. So nothing is remembered until a person comes back from another program.
        constexpr std::chrono::seconds kMemory{10};
        const std::scoped_lock lock(m_lock);
        const auto now = std::chrono::steady_clock::now();
        if (now - m_since > kMemory) {
            m_known.clear();
            m_since = now;
        }
        const auto known = m_known.find(path);
        if (known == m_known.end() || known->second.file != file) return std::nullopt;
        return known->second.identity;
    }

    std::mutex m_lock;
    std::chrono::steady_clock::time_point m_since;   // the first of them was read then or later
    std::unordered_map<std::string, Known> m_known;  // by path
};

// One program may note the second, another one fractions of it, too.
bool MayBeOneTime(const std::string& a, const std::string& b) {
    return a.starts_with(b) || b.starts_with(a);
}

}  // namespace

PictureIdentity IdentifyPicture(const std::string& path) {
    static RecentIdentities recent;
    // Network disks tell the present state of a file once it is opened.
    const std::optional<FileStatus> status = GetFileStatus(OpenFile(path, FileAccess::Read));
    PictureIdentity identity;
    if (status && !status->isFolder) identity = recent.Get(path, *status);
    identity.path = FollowFolderLinks(path);
    return identity;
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
