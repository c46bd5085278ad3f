#include "engine/frames/picture_record.h"

#include <array>

#include "engine/base/text_cut.h"

namespace qm {
namespace {

constexpr int32_t kPathId = 129, kPhotographId = 130, kFormerPathId = 131;

struct Photograph {
    int64_t size = 0;
    int64_t modified = 0;
    std::array<char, 48> taken{};  // ends with NUL
};
static_assert(sizeof(Photograph) == 64);

std::string ReadPath(const ResourceFile& store, int32_t id) {
    const auto path = ViewResource(store, kPictureRecordType, id);
    return path ? std::string(path->begin(), path->end()) : std::string();
}

bool StorePath(ResourceFile& store, int32_t id, const std::string& path) {
    return AddResource(store, kPictureRecordType, id,
                       {reinterpret_cast<const uint8_t*>(path.data()), path.size()}, "");
}

}  // namespace

bool StorePictureIdentity(ResourceFile& store, const PictureIdentity& picture) {
    if (LoadPictureIdentity(store) == picture) return true;
    StoreBatch batch(store);
    Photograph photograph{picture.size, picture.modified};
    StoreText(photograph.taken, picture.taken);
    RemoveResourceRange(store, kPictureRecordType, kFormerPathId, 0);
    int32_t id = kFormerPathId;
    for (const std::string& path : picture.formerPaths) {
        if (!StorePath(store, id++, path)) return false;
    }
    return StorePath(store, kPathId, picture.path) &&
           AddResource(store, kPictureRecordType, kPhotographId, RecordBytes(photograph), "") &&
           batch.Commit();
}

PictureIdentity LoadPictureIdentity(const ResourceFile& store) {
    PictureIdentity picture{ReadPath(store, kPathId)};
    Photograph photograph;
    if (ReadResourceRecord(store, kPictureRecordType, kPhotographId, photograph)) {
        picture.size = photograph.size;
        picture.modified = photograph.modified;
        picture.taken = LoadText(photograph.taken);
    }
    for (int32_t id = kFormerPathId; ViewResource(store, kPictureRecordType, id); ++id) {
        picture.formerPaths.push_back(ReadPath(store, id));
    }
    return picture;
}

}  // namespace qm
