/*
 * Finds and appends records in a block of image resources. Each has a signature, a number, a name
 * with a length byte, a size and data, with big-endian numbers. Both functions must agree on the
 * padding, or everything after an odd field is misread.
 */
#include "engine/formats/image_resources.h"

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/text_cut.h"

namespace qm {

constexpr size_t kMaxNameLength = 255;

std::optional<ImageResource> FindImageResource(std::span<const uint8_t> records, int id) {
    if (id == 0) return ImageResource{{}, {records.begin(), records.end()}};
    FieldReader reader(records, std::endian::big);
    while (reader.Left() > 0) {
        reader.Skip(4);  // "8BIM"; other programs use other signatures
        const int number = reader.Read<uint16_t>();
        const size_t nameLength = reader.Read<uint8_t>();
        const std::span<const uint8_t> name = reader.ReadBytes(nameLength);
        // Length byte and name together take an even number of bytes: a name of 4 takes 5 and one
        // for padding, an empty name 2.
        if (nameLength % 2 == 0) reader.Skip(1);
        const auto size = reader.Read<uint32_t>();
        const std::span<const uint8_t> data = reader.ReadBytes(size);
        // One test covers all reads above; a record cut short ends the search.
        if (reader.Failed()) return std::nullopt;
        // The first match wins, so an appended duplicate stays hidden.
        if (number == id)
            return ImageResource{{name.begin(), name.end()}, {data.begin(), data.end()}};
        if (size % 2 != 0 && reader.Left() > 0) reader.Skip(1);
    }
    return std::nullopt;
}

void AppendImageResource(std::vector<uint8_t>& records, int id, const ImageResource& resource) {
    // The length must fit into one byte.
    const std::string name(CutText(resource.name, kMaxNameLength));
    AppendBytes(records, std::vector<uint8_t>{'8', 'B', 'I', 'M'});
    AppendField(records, static_cast<uint16_t>(id), std::endian::big);
    records.push_back(static_cast<uint8_t>(name.size()));
    records.insert(records.end(), name.begin(), name.end());
    if (name.size() % 2 == 0) records.push_back(0);
    AppendField(records, static_cast<uint32_t>(resource.data.size()), std::endian::big);
    AppendBytes(records, resource.data);
    if (resource.data.size() % 2 != 0) records.push_back(0);
}

}  // namespace qm
