#include "engine/lighttable/picture_list.h"

#include <random>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/bytes/four_char_code.h"

namespace qm {
namespace {

constexpr FourCharCode kMark = MakeFourCharCode("QMpl");
constexpr uint32_t kVersion = 2;
constexpr size_t kLongestPath = 64 << 10;

// Tells lists of this process from those of others, whose numbers of pictures mean nothing here.
uint64_t ProcessToken() {
    static const uint64_t token = [] {
        std::random_device random;
        return uint64_t{random()} << 32 | random();
    }();
    return token;
}

ListedPicture ReadPicture(FieldReader& reader, bool isOwn) {
    ListedPicture picture;
    picture.offset.x = reader.Read<int32_t>();
    picture.offset.y = reader.Read<int32_t>();
    const bool isTurned = reader.Read<uint8_t>() != 0;
    const bool mirrorX = reader.Read<uint8_t>() != 0, mirrorY = reader.Read<uint8_t>() != 0;
    const bool swapAxes = reader.Read<uint8_t>() != 0;
    if (isTurned) picture.turn = {mirrorX, mirrorY, swapAxes};
    const auto item = reader.Read<uint64_t>();
    if (isOwn) picture.item = item;
    const std::span<const uint8_t> path = reader.ReadBytes(reader.Read<uint32_t>());
    picture.path.assign(path.begin(), path.end());
    return picture;
}

}  // namespace

std::vector<uint8_t> WritePictureList(std::span<const ListedPicture> pictures) {
    std::vector<uint8_t> bytes;
    AppendField(bytes, kMark);
    AppendField(bytes, kVersion);
    AppendField(bytes, ProcessToken());
    AppendField(bytes, static_cast<uint32_t>(pictures.size()));
    for (const ListedPicture& picture : pictures) {
        AppendField(bytes, picture.offset.x);
        AppendField(bytes, picture.offset.y);
        const Orientation turn = picture.turn.value_or(Orientation());
        for (const bool part :
             {picture.turn.has_value(), turn.mirrorX, turn.mirrorY, turn.swapAxes})
            AppendField(bytes, static_cast<uint8_t>(part));
        AppendField(bytes, picture.item);
        AppendField(bytes, static_cast<uint32_t>(picture.path.size()));
        AppendBytes(bytes, std::span(reinterpret_cast<const uint8_t*>(picture.path.data()),
                                     picture.path.size()));
    }
    return bytes;
}

std::optional<std::vector<ListedPicture>> ReadPictureList(std::span<const uint8_t> bytes) {
    FieldReader reader(bytes);
    if (reader.Read<uint32_t>() != kMark || reader.Read<uint32_t>() != kVersion) return {};
    const bool isOwn = reader.Read<uint64_t>() == ProcessToken();
    std::vector<ListedPicture> pictures;
    for (auto count = reader.Read<uint32_t>(); count > 0; --count) {
        ListedPicture picture = ReadPicture(reader, isOwn);
        const bool isPath = picture.path.starts_with('/') && picture.path.size() <= kLongestPath &&
                            picture.path.find('\0') == std::string::npos;
        if (reader.Failed() || !isPath) return {};
        pictures.push_back(std::move(picture));
    }
    if (reader.Failed() || reader.Left() != 0) return {};
    return pictures;
}

}  // namespace qm
