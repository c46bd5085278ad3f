#include "engine/frames/picture_record.h"

#include <algorithm>
#include <array>

#include "engine/base/text_cut.h"
#include "engine/settings/store_content.h"

namespace qm {
namespace {

constexpr FourCharCode kPictureType = MakeFourCharCode("FPic");
constexpr int32_t kPathId = 129, kPhotographId = 130, kFormerPathId = 131;

struct Photograph {
    int64_t size = 0;
    uint64_t sample = 0;
    std::array<char, 48> taken{};  // ends with NUL
};
static_assert(sizeof(Photograph) == 64);

std::string ReadPath(const ResourceFile& store, int32_t id) {
    const auto path = ViewResource(store, kPictureType, id);
    return path ? std::string(path->begin(), path->end()) : std::string();
}

bool StorePath(ResourceFile& store, int32_t id, const std::string& path) {
    return AddResource(store, kPictureType, id,
                       {reinterpret_cast<const uint8_t*>(path.data()), path.size()}, "");
}

}  // namespace

bool StorePictureIdentity(ResourceFile& store, const PictureIdentity& picture) {
    if (LoadPictureIdentity(store) == picture) return true;
    StoreBatch batch(store);
    Photograph photograph{picture.size, picture.sample};
    StoreText(photograph.taken, picture.taken);
    RemoveResourceRange(store, kPictureType, kFormerPathId, 0);
    int32_t id = kFormerPathId;
    for (const std::string& path : picture.formerPaths) {
        if (!StorePath(store, id++, path)) return false;
    }
    return StorePath(store, kPathId, picture.path) &&
           AddResource(store, kPictureType, kPhotographId, RecordBytes(photograph), "") &&
           batch.Commit();
}

bool IsStoreOfNewPicture(const ResourceFile& store) {
    if (!store.IsOpen()) return true;
    return std::ranges::all_of(store.Content()->Slots(), [](const StoredRecord& record) {
        return !record.data || (record.type == kPictureType && record.id >= kPathId);
    });
}

PictureIdentity LoadPictureIdentity(const ResourceFile& store) {
    PictureIdentity picture{ReadPath(store, kPathId)};
    Photograph photograph;
    if (ReadResourceRecord(store, kPictureType, kPhotographId, photograph)) {
        picture.size = photograph.size;
        picture.sample = photograph.sample;
        picture.taken = LoadText(photograph.taken);
    }
    for (int32_t id = kFormerPathId; ViewResource(store, kPictureType, id); ++id) {
        picture.formerPaths.push_back(ReadPath(store, id));
    }
    return picture;
}

}  // namespace qm
