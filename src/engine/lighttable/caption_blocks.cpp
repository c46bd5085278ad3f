#include "engine/lighttable/caption_blocks.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr uint8_t kDatasetMark = 0x1C;
constexpr size_t kDatasetHead = 5;
constexpr uint8_t kTextRecord = 2, kCaption = 120;
constexpr uint16_t kIptcResource = 1028;

void AppendDataset(std::vector<uint8_t>& block, const IptcDataset& dataset) {
    AppendField(block, kDatasetMark);
    AppendField(block, dataset.record);
    AppendField(block, dataset.number);
    AppendField(block, static_cast<uint16_t>(dataset.data.size()), std::endian::big);
    AppendBytes(block, dataset.data);
}

struct Resource {
    size_t start = 0;  // of the resource
    size_t data = 0;
    size_t size = 0;
    size_t end = 0;  // with its padding
    uint16_t id = 0;
};

std::optional<Resource> ReadResource(std::span<const uint8_t> block, size_t start) {
    constexpr std::string_view kSignature = "8BIM";
    FieldReader reader(block, std::endian::big);
    reader.Seek(start);
    const std::span<const uint8_t> signature = reader.ReadBytes(kSignature.size());
    if (!std::ranges::equal(signature, kSignature)) return std::nullopt;
    Resource resource;
    resource.start = start;
    resource.id = reader.Read<uint16_t>();
    const size_t nameSize = reader.Read<uint8_t>();
    reader.Skip(nameSize + (nameSize % 2 == 0));
    resource.size = reader.Read<uint32_t>();
    resource.data = reader.Position();
    reader.Skip(resource.size);
    if (reader.Failed()) return std::nullopt;
    resource.end = std::min(reader.Position() + resource.size % 2, block.size());
    return resource;
}

void AppendResourceData(std::vector<uint8_t>& block, std::span<const uint8_t> data) {
    AppendField(block, static_cast<uint32_t>(data.size()), std::endian::big);
    AppendBytes(block, data);
    if (data.size() % 2 != 0) block.push_back(0);
}

}  // namespace

IptcDataset MakeCaptionDataset(std::string_view text) {
    // Longer ones have another form, which nobody needs for a comment.
    text = text.substr(0, std::numeric_limits<int16_t>::max());
    return {kTextRecord, kCaption, {text.begin(), text.end()}};
}

std::vector<uint8_t> InsertIptcDataset(std::span<const uint8_t> block, const IptcDataset& dataset) {
    // As large as both together; what a longer text has left is zeros.
    const size_t size = block.size() + kDatasetHead + dataset.data.size();
    std::vector<uint8_t> result;
    bool isPlaced = false;
    const auto place = [&] {
        if (!std::exchange(isPlaced, true)) AppendDataset(result, dataset);
    };
    const std::pair<uint8_t, uint8_t> own{dataset.record, dataset.number};
    while (block.size() >= kDatasetHead && block[0] == kDatasetMark) {
        const std::pair<uint8_t, uint8_t> other{block[1], block[2]};
        const size_t length = kDatasetHead + *ReadField<uint16_t>(block, 3, std::endian::big);
        if (length > block.size()) break;
        if (other >= own) place();
        if (other != own) AppendBytes(result, block.first(length));
        block = block.subspan(length);
    }
    place();
    result.resize(size);
    return result;
}

std::vector<uint8_t> ReplaceIptcResource(std::span<const uint8_t> resources,
                                         const IptcDataset& dataset) {
    std::vector<uint8_t> result;
    size_t position = 0;
    while (const std::optional<Resource> resource = ReadResource(resources, position)) {
        position = resource->end;
        if (resource->id != kIptcResource) continue;
        constexpr size_t kSizeField = 4;
        AppendBytes(result, resources.first(resource->data - kSizeField));
        AppendResourceData(
            result, InsertIptcDataset(resources.subspan(resource->data, resource->size), dataset));
        AppendBytes(result, resources.subspan(resource->end));
        return result;
    }
    AppendBytes(result, resources.first(position));
    AppendBytes(result, std::span(reinterpret_cast<const uint8_t*>("8BIM"), 4));
    AppendField(result, kIptcResource, std::endian::big);
    AppendField(result, uint16_t{0});  // no name
    AppendResourceData(result, InsertIptcDataset({}, dataset));
    return result;
}

}  // namespace qm
