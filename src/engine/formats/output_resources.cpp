/*
 * Builds image resource records as plain bytes, which the caller puts into its file. The thumbnail
 * is compressed in memory first, because its header states the length of the JPEG data. Paths and
 * caption are copied from whatever the caller's `read` finds, and a caption from a TIFF tag fills
 * in where no record has one.
 */
#include "engine/formats/output_resources.h"

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/jpeg_codec.h"

namespace qm {

std::vector<uint8_t> BuildThumbnailResource(const ProgressImage::Picture& picture) {
    const auto [width, height] = picture.size;
    if (picture.planes == 0 || width < 1 || height < 1) return {};

    std::vector<uint8_t> stream;
    const auto encoder =
        StartJpegEncoder<uint8_t>({.width = width, .height = height, .adobeMarker = true},
                                  [&](std::span<const uint8_t> bytes) {
                                      AppendBytes(stream, bytes);
                                      return true;
                                  });
    if (!encoder) return {};
    // This resource has red and blue exchanged.
    std::vector<uint8_t> row(size_t{3} * static_cast<size_t>(width));
    const uint8_t* sample = picture.samples.data();
    for (int32_t y = 0; y < height; ++y) {
        for (size_t x = 0; x < row.size(); x += 3) {
            // Works for grey and colour alike: with 3 planes the indexes are 2, 1 and 0, with 1
            // plane all three are 0 and the grey value is repeated.
            row[x] = sample[picture.planes - 1];
            row[x + 1] = sample[picture.planes / 2];
            row[x + 2] = sample[0];
            sample += picture.planes;
        }
        if (!encoder->WriteRow(row)) return {};
    }
    if (!encoder->Finish()) return {};
    // The padding comes before the header is built, so the length stated there includes it.
    if (stream.size() % 2 != 0) stream.push_back(0);

    // Rows are counted in whole groups of 4 bytes: a width of 5 needs 15 bytes and gives (120 +
    // 31) / 32 * 4 = 16.
    const uint32_t rowBytes = (static_cast<uint32_t>(width) * 24 + 31) / 32 * 4;
    ImageResource resource;
    for (const uint32_t value :
         {uint32_t{1},  // JPEG
          static_cast<uint32_t>(width), static_cast<uint32_t>(height), rowBytes,
          rowBytes * static_cast<uint32_t>(height), static_cast<uint32_t>(stream.size())}) {
        AppendField(resource.data, value, std::endian::big);
    }
    AppendField(resource.data, uint16_t{24}, std::endian::big);  // bits of a pixel
    AppendField(resource.data, uint16_t{1}, std::endian::big);   // planes
    AppendBytes(resource.data, stream);
    std::vector<uint8_t> record;
    AppendImageResource(record, kResourceOldThumbnail, resource);
    return record;
}

std::vector<uint8_t> CollectImageResources(
    const std::function<std::optional<ImageResource>(int id)>& read) {
    std::vector<uint8_t> records;
    // Grows only when a path was found, so it never passes `id`: paths at the first and fourth
    // number get the first and second.
    int newId = kResourceFirstPath;
    for (int id = kResourceFirstPath; id <= kResourceLastPath; ++id) {
        if (const auto path = read(id)) AppendImageResource(records, newId++, *path);
    }
    if (const auto caption = read(kResourceIptc))
        AppendImageResource(records, kResourceIptc, *caption);
    return records;
}

std::vector<uint8_t> CompleteImageResources(std::vector<uint8_t> resources,
                                            const TiffDirectory& tags) {
    const TiffEntry* caption = tags.FindTag(kTagIptc);
    // A caption record that is already there wins over the tag, so there are never two.
    if (caption && !FindImageResource(resources, kResourceIptc))
        AppendImageResource(resources, kResourceIptc, {{}, caption->data});
    return resources;
}

}  // namespace qm
