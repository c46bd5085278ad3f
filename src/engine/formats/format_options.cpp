/*
 * Copies the options of JPEG and DCS files to and from the byte fields of jobs, and loads both
 * from the preferences.
 */
#include "engine/formats/format_options.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

void FormatOptions::Encode(OutputType type, std::span<uint8_t> field) const {
    // The field must have room for the whole record; the copy doesn't check it.
    if (type == OutputType::Jpeg) std::ranges::copy(RecordBytes(jpeg), field.begin());
    if (type == OutputType::Dcs) std::ranges::copy(RecordBytes(dcs), field.begin());
}

void FormatOptions::Decode(OutputType type, std::span<const uint8_t> field) {
    const auto read = [&](auto& options) {
        // Read into a copy, so a damaged record or another version leaves the present options
        // alone.
        auto stored = options;
        const bool isSound = RecordFromBytes(field.first(sizeof(stored)), stored) &&
                             stored.version == options.version;
        if (isSound) options = stored;
    };
    if (type == OutputType::Jpeg) read(jpeg);
    if (type == OutputType::Dcs) read(dcs);
    // Stored qualities of 0 or 250 become 1 or 100.
    jpeg.quality = std::clamp<int16_t>(jpeg.quality, 1, 100);
}

FormatOptions LoadFormatOptions(const ResourceFile& preferences) {
    return {.jpeg = LoadJpegOptions(preferences),
            .dcs = LoadOutputOptions<DcsOptions>(preferences)};
}

}  // namespace qm
