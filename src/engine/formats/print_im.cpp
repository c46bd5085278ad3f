/*
 * Walks the entries of a PrintIM block and fills the requests that ask for them. The byte order is
 * settled first, because the entries are read with it, and the version then decides whether larger
 * values are looked up in the block or in the source. Values are delivered in little-endian order,
 * whichever order the block has. An entry that can't be read leaves its request open.
 */
#include "engine/formats/print_im.h"

#include <algorithm>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr size_t kVersionOffset = 8;
constexpr size_t kCountOffset = 14;
constexpr size_t kFirstEntry = 16;
constexpr size_t kEntrySize = 6;

struct ValueLayout {
    uint32_t size = 0;  // bytes; 0: the value isn't delivered
    uint32_t unit = 0;  // bytes that change places between the byte orders; 0: plain bytes
};

ValueLayout LayoutOf(int id) {
    switch (id) {
        case 1:
            return {4, 2};
        case 2:
        case 7:
        case 8:
        case 9:
        case 10:
            return {4, 4};
        case 3:
            return {72, 4};
        case 11:
            return {24, 4};
        case 12:
        case 13:
        case 272:
            return {4, 0};
        case 14:
            return {12, 0};
        default:
            return id >= 256 && id <= 263 ? ValueLayout{4, 0} : ValueLayout{};
    }
}

ImageTagRequest* FindRequest(std::span<ImageTagRequest> requests, uint16_t tag) {
    const auto found = std::find_if(requests.begin(), requests.end(), [=](const auto& request) {
        return request.group == kTagPrintIm && request.tag == tag;
    });
    // A request that already has data counts as not found, so the first value delivered for a tag
    // stays.
    return found == requests.end() || !found->value.data.empty() ? nullptr : &*found;
}

}  // namespace

void ParsePrintIm(std::span<ImageTagRequest> requests, std::span<const uint8_t> block,
                  std::endian order, const ByteSource& source, int64_t base) {
    if (block.size() < kFirstEntry) return;
    int count = *ReadField<uint16_t>(block, kCountOffset, order);
    // A count of 11 read in the wrong order is 0x0B00, or 2816. The order found here holds for the
    // entries too.
    if (count > 255) {  // some cameras write the block in the other byte order than the file
        order = order == std::endian::big ? std::endian::little : std::endian::big;
        count = *ReadField<uint16_t>(block, kCountOffset, order);
    }
    const auto* digits = reinterpret_cast<const char*>(&block[kVersionOffset]);
    const std::string_view version(digits, 4);
    // Both texts have four characters, so comparing them as text ranks digits like numbers: "0250"
    // is in the block, "0200" isn't.
    const bool isInBlock = version >= "0205";

    if (ImageTagRequest* request = FindRequest(requests, kPrintImVersion)) {
        request->value.type = kTiffAscii;
        request->value.data = {block[8], block[9], '.', block[10], block[11]};
    }
    for (int i = 0; i < count; ++i) {
        const size_t entry = kFirstEntry + kEntrySize * static_cast<size_t>(i);
        const auto id = ReadField<uint16_t>(block, entry, order);
        const auto field = ReadField<uint32_t>(block, entry + 2, order);
        if (!id || !field) return;
        const ValueLayout layout = LayoutOf(*id);
        ImageTagRequest* request = FindRequest(requests, *id);
        if (layout.size == 0 || !request) continue;

        std::vector<uint8_t> data(layout.size);
        if (layout.size == 4) {
            // Values of 4 bytes stand in the entry itself, in place of an offset.
            std::copy_n(block.begin() + entry + 2, 4, data.begin());
        } else if (*field == 0) {
            continue;
        } else if (!isInBlock) {
            if (!source.ReadExactly(base + *field, data)) continue;
        } else {
            // The first test keeps the unsigned subtraction in the second from wrapping around.
            if (*field > block.size() || block.size() - *field < data.size()) continue;
            std::copy_n(block.begin() + *field, data.size(), data.begin());
        }
        // Turned within each unit: with unit 2, the bytes 00 01 00 02 become 01 00 02 00. The
        // sizes in LayoutOf are multiples of their units, so no reversal runs past the end.
        if (order == std::endian::big && layout.unit != 0) {
            for (size_t at = 0; at < data.size(); at += layout.unit) {
                const auto start = data.begin() + at;
                std::reverse(start, start + layout.unit);
            }
        }
        if (request->value.type == 0) request->value.type = kTiffUndefined;
        request->value.data = std::move(data);
    }
}

}  // namespace qm
