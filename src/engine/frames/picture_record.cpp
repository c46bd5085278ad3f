#include "engine/frames/picture_record.h"

#include <algorithm>
#include <array>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/resource_content.h"

namespace qm {
namespace {

constexpr FourCharCode kPictureType = MakeFourCharCode("FPic");
constexpr FourCharCode kAnswerType = MakeFourCharCode("FPrA");
constexpr int32_t kAnswerId = 128;
constexpr int32_t kPathId = 129, kPhotographId = 130;
// Of earlier versions, which noted more.
constexpr FourCharCode kLookType = MakeFourCharCode("FLok");
constexpr int32_t kFormerPathId = 131;

struct Photograph {
    std::array<uint8_t, 8> reserved{};
    uint64_t sample = 0;
    std::array<char, 48> taken{};  // ends with NUL
};
static_assert(sizeof(Photograph) == 64);

}  // namespace

bool StorePictureIdentity(ResourceFile& store, const PictureIdentity& picture) {
    PictureIdentity before = LoadPictureIdentity(store);
    before.formerSample = picture.formerSample;
    if (before == picture) return true;
    ResourceBatch batch(store);
    const std::string name = SplitPath(picture.path).name;
    if (!RenameStoredFrames(store, SplitPath(before.path).name, name)) return false;
    Photograph photograph{.sample = picture.sample};
    StoreText(photograph.taken, picture.taken);
    RemoveResourceRange(store, kPictureType, kFormerPathId, 0);
    RemoveResourceRange(store, kLookType, 0, 0);
    const std::string& path = picture.path;
    return AddResource(store, kPictureType, kPathId,
                       {reinterpret_cast<const uint8_t*>(path.data()), path.size()}, "") &&
           AddResource(store, kPictureType, kPhotographId, RecordBytes(photograph), "") &&
           batch.Commit();
}

// Each has three numbers, then two texts that end with a zero byte. The second number tells whether
// a third one follows.
bool StoreProfileAnswers(ResourceFile& store, const std::vector<ProfileAnswer>& answers) {
    if (answers.empty()) return RemoveResource(store, kAnswerType, kAnswerId);
    std::vector<uint8_t> bytes;
    const auto appendText = [&](const std::string& text) {
        bytes.insert(bytes.end(), text.begin(), text.end());
        bytes.push_back(0);
    };
    for (const ProfileAnswer& answer : answers) {
        AppendField(bytes, answer.inputMode);
        AppendField(bytes, uint16_t{answer.ownProfile.has_value()});
        AppendField(bytes, answer.kind);
        appendText(answer.inputProfile);
        appendText(answer.profile);
        if (answer.ownProfile) appendText(*answer.ownProfile);
    }
    return AddResource(store, kAnswerType, kAnswerId, bytes, "");
}

std::vector<ProfileAnswer> LoadProfileAnswers(const ResourceFile& store) {
    std::vector<ProfileAnswer> answers;
    const auto bytes = ViewResource(store, kAnswerType, kAnswerId);
    if (!bytes) return answers;
    FieldReader reader(*bytes);
    const auto readText = [&] {
        std::string text;
        while (const char letter = reader.Read<char>()) text += letter;
        return text;
    };
    while (reader.Left() > 0) {
        ProfileAnswer answer;
        answer.inputMode = reader.Read<uint16_t>();
        const bool hasOwnProfile = reader.Read<uint16_t>() != 0;
        answer.kind = reader.Read<int32_t>();
        answer.inputProfile = readText();
        answer.profile = readText();
        if (hasOwnProfile) answer.ownProfile = readText();
        if (reader.Failed()) break;
        answers.push_back(std::move(answer));
    }
    return answers;
}

bool IsStoreOfNewPicture(const ResourceFile& store) {
    if (!store.IsOpen()) return true;
    return std::ranges::all_of(store.Content()->Slots(), [](const ResourceEntry& record) {
        return !record.data || record.type == kAnswerType || record.type == kLookType ||
               (record.type == kPictureType && record.id >= kPathId);
    });
}

PictureIdentity LoadPictureIdentity(const ResourceFile& store) {
    PictureIdentity picture;
    if (const auto path = ViewResource(store, kPictureType, kPathId))
        picture.path.assign(path->begin(), path->end());
    Photograph photograph;
    if (ReadResourceRecord(store, kPictureType, kPhotographId, photograph)) {
        picture.sample = photograph.sample;
        picture.taken = LoadText(photograph.taken);
    }
    return picture;
}

}  // namespace qm
