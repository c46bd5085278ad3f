/*
 * Builds a TIFF file in memory and writes it out in one go. The directory stands before the data
 * it points to, so all places are computed from sizes first, and the bytes must then follow in
 * just that order: header, directory, bit depths, resolution, make and model, pixels, profile,
 * infrared samples and a second directory. Whoever adds a part has to change both the places and
 * the writing.
 */
#include "support/tiff_fixture.h"

#include <fstream>

namespace qm::test {

void WriteTiff(const std::string& path, const TestPicture& picture, int resolution) {
    std::string file;
    const bool isBigEndian = picture.isBigEndian;
    // Appends the lowest `bytes` bytes of a value in the file's order: 42 in two bytes is 2A 00,
    // or 00 2A when big-endian.
    const auto put = [&file, isBigEndian](uint64_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) {
            file += static_cast<char>(value >> (8 * (isBigEndian ? bytes - 1 - i : i)) & 255);
        }
    };
    constexpr int kShort = 3;
    // Twelve bytes. `value` is the value itself if it fits into four bytes, else its place in the
    // file.
    const auto entry = [&](int tag, int type, uint32_t count, uint32_t value) {
        put(tag, 2);
        put(type, 2);
        put(count, 4);
        // A single short stands in the first bytes of its field.
        put(isBigEndian && type == kShort && count == 1 ? value << 16 : value, 4);
    };
    constexpr int kLong = 4;
    constexpr int kRational = 5;
    // Has to agree with the calls of `entry` for the main directory, since all later places depend
    // on it. Make and model come as a pair, decided by the make alone.
    const uint32_t entries = 12 + (picture.orientation ? 1 : 0) + (picture.make.empty() ? 0 : 2) +
                             (picture.extraSample < 0 ? 0 : 1) + (picture.profile.empty() ? 0 : 1) +
                             (picture.infrared.empty() ? 0 : 1) + (picture.isPhotograph ? 1 : 0);
    // Header, number of entries, entries and the place of a next directory: with 12 entries 8 + 2
    // + 144 + 4 = 158.
    const uint32_t bitsPlace = 8 + 2 + entries * 12 + 4;
    const uint32_t resolutionPlace = bitsPlace + 8;
    const uint32_t makePlace = resolutionPlace + 8;
    const auto makeBytes = static_cast<uint32_t>(picture.make.size()) + 4;  // never in the entry
    const auto modelBytes = static_cast<uint32_t>(picture.model.size()) + 4;
    const uint32_t pixelPlace = makePlace + makeBytes + modelBytes;
    const auto bytes = static_cast<uint32_t>(picture.samples.size() * (picture.bits / 8));

    put(isBigEndian ? 0x4D4D : 0x4949, 2);
    put(42, 2);
    put(8, 4);
    put(entries, 2);
    // Entries must stay sorted by tag, as TIFF demands, so optional ones stand in between.
    entry(256, kLong, 1, picture.width);
    entry(257, kLong, 1, picture.height);
    if (picture.channels == 1) {
        entry(258, kShort, 1, picture.bits);
    } else {
        // Three shorts take six bytes, too many for the entry.
        entry(258, kShort, picture.channels, bitsPlace);
    }
    entry(259, kShort, 1, 1);                              // not compressed
    entry(262, kShort, 1, picture.channels == 1 ? 1 : 2);  // black is 0; RGB
    constexpr int kText = 2;
    if (!picture.make.empty()) {
        entry(271, kText, makeBytes, makePlace);
        entry(272, kText, modelBytes, makePlace + makeBytes);
    }
    entry(273, kLong, 1, pixelPlace);
    if (picture.orientation) entry(274, kShort, 1, picture.orientation);
    entry(277, kShort, 1, picture.channels);
    // All rows are in one strip, so one place and one size are enough.
    entry(278, kLong, 1, picture.height);
    entry(279, kLong, 1, bytes);
    entry(282, kRational, 1, resolutionPlace);
    entry(283, kRational, 1, resolutionPlace);
    entry(296, kShort, 1, 2);  // resolution in inches
    if (picture.extraSample >= 0) entry(338, kShort, 1, picture.extraSample);
    constexpr int kUndefined = 7;
    const auto profileBytes = static_cast<uint32_t>(picture.profile.size());
    const uint32_t infraredPlace = pixelPlace + bytes + profileBytes;
    const auto infraredBytes =
        static_cast<uint32_t>(picture.infrared.empty() ? 0 : 8 + 2 * picture.infrared.size());
    if (picture.isPhotograph) entry(34665, kLong, 1, infraredPlace + infraredBytes);
    if (!picture.profile.empty()) {
        entry(34675, kUndefined, profileBytes, pixelPlace + bytes);
    }
    if (!picture.infrared.empty()) entry(35243, kUndefined, 8, infraredPlace);
    put(0, 4);
    // Four depths whatever the number of channels, which keeps the next place fixed; the entry's
    // count tells how many apply.
    for (int i = 0; i < 4; ++i) put(picture.bits, 2);
    put(resolution, 4);
    put(1, 4);
    // Written even when empty, as four zeros each, because `pixelPlace` counts them.
    for (const std::string& text : {picture.make, picture.model})
        file += text + std::string(4, '\0');
    for (const uint16_t sample : picture.samples) put(sample, picture.bits / 8);
    file.append(picture.profile.begin(), picture.profile.end());
    // The entry leads to these 8 bytes, and they lead to the samples right behind them.
    if (!picture.infrared.empty()) put(infraredPlace + 8, 8);
    for (const uint16_t sample : picture.infrared) put(sample, 2);
    if (picture.isPhotograph) {
        put(1, 2);
        entry(33434, kRational, 1, resolutionPlace);  // some exposure time
        put(0, 4);
    }
    std::ofstream(path, std::ios::binary) << file;
}

}  // namespace qm::test
