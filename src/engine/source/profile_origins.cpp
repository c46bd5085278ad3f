#include "engine/source/profile_origins.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr FourCharCode kOriginType = MakeFourCharCode("InOr");
constexpr int32_t kOriginId = 128;

struct ProfileOrigin {
    std::string profile;  // path
    std::string origin;
    bool operator==(const ProfileOrigin&) const = default;
};

struct PictureOrigin {
    std::string text;
    bool isDevice = false;    // else it is a folder, since the file names no device
    bool isFinished = false;  // by this program, so that its colours aren't the device's any more
};

PictureOrigin DescribeOrigin(const std::string& picture) {
    ImageTagRequest tags[] = {{kTagMake, 0, {}}, {kTagModel, 0, {}}, {kTagSoftware, 0, {}}};
    const auto reader = OpenImageForTags(picture);
    if (reader) reader->GetTags(tags);
    const auto text = [](const ImageTagRequest& tag) {
        const std::string whole(tag.value.data.begin(), std::ranges::find(tag.value.data, 0));
        return whole.substr(0, whole.find_last_not_of(' ') + 1);
    };
    PictureOrigin origin{.text = text(tags[0]) + "\n" + text(tags[1]) + "\n"};
    origin.isDevice = origin.text != "\n\n";
    if (!origin.isDevice) {
        const PathPieces place = SplitPath(FollowFolderLinks(picture));
        origin.text = place.folder + "*" + ToLowerAscii(place.extension);
    }
    origin.isFinished = text(tags[2]).starts_with("Quillomere ") &&
                        reader->LoadTags().GetMakerNoteValue(kNoteHdrOutput) == 0;
    return origin;
}

// Texts that end with a zero byte, two for each origin, the latest last.
std::vector<ProfileOrigin> LoadOrigins() {
    const auto bytes = ViewResource(gPreferenceFile, kOriginType, kOriginId);
    if (!bytes) return {};
    std::vector<std::string> texts;
    for (auto start = bytes->begin(); start != bytes->end();) {
        const auto end = std::find(start, bytes->end(), uint8_t{0});
        if (end == bytes->end()) break;
        texts.emplace_back(start, end);
        start = end + 1;
    }
    std::vector<ProfileOrigin> origins;
    for (size_t i = 0; i + 1 < texts.size(); i += 2) origins.push_back({texts[i], texts[i + 1]});
    return origins;
}

}  // namespace

ProfileFit FindProfileFit(const std::string& profile, const std::string& picture) {
    const PictureOrigin origin = DescribeOrigin(picture);
    if (origin.isFinished) return ProfileFit::kForeign;
    const std::vector<ProfileOrigin> origins = LoadOrigins();
    if (std::ranges::find(origins, ProfileOrigin{profile, origin.text}) != origins.end())
        return ProfileFit::kOwn;
    return origin.isDevice && HasKnownOrigins(profile) ? ProfileFit::kForeign
                                                       : ProfileFit::kUnknown;
}

bool HasKnownOrigins(const std::string& profile) {
    return std::ranges::any_of(
        LoadOrigins(), [&](const ProfileOrigin& origin) { return origin.profile == profile; });
}

void UseProfileForOrigin(const std::string& profile, const std::string& picture) {
    constexpr size_t kMost = 1000;
    std::vector<ProfileOrigin> origins = LoadOrigins();
    const ProfileOrigin added{profile, DescribeOrigin(picture).text};
    std::erase(origins, added);
    origins.push_back(added);
    if (origins.size() > kMost) origins.erase(origins.begin());
    std::vector<uint8_t> bytes;
    for (const ProfileOrigin& origin : origins) {
        for (const std::string& text : {origin.profile, origin.origin}) {
            bytes.insert(bytes.end(), text.begin(), text.end());
            bytes.push_back(0);
        }
    }
    AddResource(gPreferenceFile, kOriginType, kOriginId, bytes, "");
}

std::vector<uint8_t> ReadProfileOrigins() {
    const auto bytes = ViewResource(gPreferenceFile, kOriginType, kOriginId);
    return bytes ? std::vector<uint8_t>(bytes->begin(), bytes->end()) : std::vector<uint8_t>();
}

void BringBackProfileOrigins(const std::vector<uint8_t>& stored) {
    if (stored == ReadProfileOrigins()) return;
    if (stored.empty()) {
        RemoveResource(gPreferenceFile, kOriginType, kOriginId);
    } else {
        AddResource(gPreferenceFile, kOriginType, kOriginId, stored, "");
    }
}

}  // namespace qm
