// Samples in whole bytes, in words, or in small groups of bytes.
#include <vector>

#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

// A negative size counts as zero, so it can't wrap into an enormous vector length when it becomes
// unsigned.
size_t Count(int64_t number) { return static_cast<size_t>(std::max<int64_t>(number, 0)); }

}  // namespace

// With a colour pattern there is one sample for each pixel. Without one (`filters` is 0) three
// whole planes follow each other, and each fills one channel.
bool LoadUnpackedRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    const int planes = raw.filters != 0 ? 1 : 3;
    std::vector<uint16_t> row(Count(raw.width));
    // From here every row starts at its first visible sample.
    data.Skip((int64_t{raw.topMargin} * raw.rawWidth + raw.leftMargin) * 2);
    progress.BeginStep(int64_t{planes} * raw.height);
    for (int plane = 0; plane < planes; ++plane) {
        for (int32_t r = 0; r < raw.height; ++r) {
            // Rows count on through the planes: row 5 of plane 1 in an image 100 high is step 105
            // of 300.
            if (!progress.CheckRow(r + int64_t{plane} * raw.height)) return false;
            data.ReadWords(row);
            // Goes over the right margin and the next row's left margin in one jump. With 100
            // stored, 90 visible and 4 on the left, a row ends at column 94, and 10 more words
            // lead to column 4 of the next.
            data.Skip((int64_t{raw.rawWidth} - raw.width) * 2);
            for (int32_t c = 0; c < raw.width; ++c) {
                if (planes == 1) {
                    image.Put(r, c, row[Count(c)]);
                } else {
                    image.PutChannel(r, c, plane, row[Count(c)]);
                }
            }
        }
    }
    return true;
}

bool LoadEightBitRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint8_t> row(Count(raw.rawWidth));
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        // Rows are stored `rawWidth` bytes long, so a wider image must not read past the buffer.
        for (int32_t c = 0; c < std::min(raw.width, raw.rawWidth); ++c)
            image.Put(r, c, row[Count(c)]);
    }
    return true;
}

// Ten bytes hold eight samples of 10 bits. Rows come as two fields, so `done` counts the rows read
// while `r` says where each belongs.
bool LoadCanon600Raw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint8_t> row(Count(raw.rawWidth * 10 / 8));
    progress.BeginStep(raw.height);
    int32_t r = 0;
    for (int32_t done = 0; done < raw.height; ++done) {
        if (!progress.CheckRow(done)) return false;
        data.Read(row);
        for (size_t i = 0; i + 10 <= row.size(); i += 10) {
            const uint8_t* b = &row[i];
            std::array<int, 8> samples;
            if (raw.modelId == camera::kPowerShot600) {
                // Each sample has its high eight bits in a byte of its own. The low two bits of
                // the first four share `b[1]`, those of the others `b[9]`. With `b[0]` 255 and
                // `b[1]` 0xC0 the first is 1020 + 3 = 1023.
                samples = {b[0] << 2 | b[1] >> 6,       b[2] << 2 | (b[1] >> 4 & 3),
                           b[3] << 2 | (b[1] >> 2 & 3), b[4] << 2 | (b[1] & 3),
                           b[5] << 2 | (b[9] & 3),      b[6] << 2 | (b[9] >> 2 & 3),
                           b[7] << 2 | (b[9] >> 4 & 3), b[8] << 2 | b[9] >> 6};
            } else {
                // Here the bits run on without gaps, high bits first, but the two bytes of each
                // word are exchanged: they are used in the order 1, 0, 3, 2, 5, 4 and so on.
                samples = {b[1] << 2 | b[0] >> 6,        (b[0] & 63) << 4 | b[3] >> 4,
                           (b[3] & 15) << 6 | b[2] >> 2, (b[2] & 3) << 8 | b[5],
                           b[4] << 2 | b[7] >> 6,        (b[7] & 63) << 4 | b[6] >> 4,
                           (b[6] & 15) << 6 | b[9] >> 2, (b[9] & 3) << 8 | b[8]};
            }
            for (size_t k = 0; k < 8; ++k)
                image.Put(r, static_cast<int64_t>(i / 10 * 8 + k), samples[k]);
        }
        // The even rows come first. With an even height one row more than there are follows them.
        r += 2;
        // A height of 5 gives the rows 0, 2, 4, 1, 3.
        if (r > raw.height) r = 1;
    }
    if (raw.rawWidth > raw.width) raw.black = 0;
    raw.maximum = 1023;
    return true;
}

// Reads the even rows, then the odd ones, twelve bytes for eight samples. The change of field
// needs an even height, as `r` must land exactly on it.
bool LoadPacked12InterlacedRaw(RawLoad& load) {
    constexpr int64_t kBlock = 2048;
    auto& [raw, image, data, progress] = load;
    std::vector<uint8_t> row(Count(raw.width * 3 / 2));
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r <= raw.height; r += 2) {
        if (r == raw.height) {
            // The second field begins at a multiple of 2048 bytes: from position 5000 it is
            // rounded up to 6144.
            const int64_t odd = (data.Position() + kBlock - 1) / kBlock * kBlock;
            data.Seek(odd + (raw.width == 1616 ? 8192 : 0));
            r = 1;
        }
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        for (size_t i = 0; i + 12 <= row.size(); i += 12) {
            const uint8_t* d = &row[i];
            // The bytes of each group of four are in reverse, so `d[3]` comes first and `d[0]` is
            // followed by `d[7]`. Bits of the neighbouring sample left above bit 11 are cut off by
            // the mask below.
            const std::array<int, 8> samples{
                d[3] << 4 | d[2] >> 4, d[2] << 8 | d[1],  d[0] << 4 | d[7] >> 4,  d[7] << 8 | d[6],
                d[5] << 4 | d[4] >> 4, d[4] << 8 | d[11], d[10] << 4 | d[9] >> 4, d[9] << 8 | d[8]};
            for (size_t k = 0; k < 8; ++k) {
                image.Put(r, static_cast<int64_t>(i / 12 * 8 + k), samples[k] & 0xFFF);
            }
        }
    }
    return true;
}

bool LoadOlympusPacked12Raw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    // Sixteen bytes hold ten samples: five groups of three bytes and a spare one.
    std::vector<uint8_t> row(Count(int64_t{raw.rawWidth} * 16 / 10));
    data.Skip(static_cast<int64_t>(row.size()) * raw.topMargin);
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        // Columns of the left margin get negative numbers, so that the first visible sample lands
        // in column 0.
        int32_t column = -raw.leftMargin;
        for (size_t i = 0; i + 3 <= row.size(); i += 3, column += 2) {
            // After five groups `i` is 15, the spare byte, and the next group starts at 16. The
            // length has to be tested again because `i` has moved.
            if (i % 16 == 15) ++i;  // a spare byte
            if (i + 3 > row.size()) break;
            image.Put(r, column, row[i] | (row[i + 1] & 15) << 8);
            image.Put(r, column + 1, row[i + 1] >> 4 | row[i + 2] << 4);
        }
    }
    // Brings the levels down to the 12 bits of the samples, 0xFFF0 to 0xFFF for instance. The
    // description itself changes, so a second run would shift them again.
    raw.maximum >>= 4;
    raw.black >>= 4;
    return true;
}

// Columns outside the image are averaged after the curve, to give a black level on the same scale
// as the samples.
bool LoadDc20Raw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    std::vector<uint8_t> row(Count(raw.rawWidth));
    int64_t dark = 0;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            const uint16_t level = raw.Curve(row[Count(c)]);
            if (image.Has(r, c - raw.leftMargin)) {
                image.Put(r, c - raw.leftMargin, level);
            } else {
                dark += level;
            }
        }
    }
    if (raw.width < raw.rawWidth) {
        raw.black = static_cast<int32_t>(dark / ((int64_t{raw.rawWidth} - raw.width) * raw.height));
    }
    // Overrules the average just taken for these models.
    if (raw.model.starts_with("DC2")) raw.black = 0;
    raw.maximum = raw.Curve(255);
    return true;
}

bool LoadDc120Raw(RawLoad& load) {
    // Each row begins at another place and goes around.
    constexpr int kRow = 848;
    constexpr std::array<int, 4> kStart{0, 636, 424, 212};
    constexpr std::array<int, 4> kStep{162, 192, 187, 92};
    auto& [raw, image, data, progress] = load;
    std::array<uint8_t, kRow> row;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        // Row 1 starts at 636 + 192 = 828, so its column 20 is byte 0 of the stored row.
        const int64_t shift = kStart[r & 3] + int64_t{r} * kStep[r & 3];
        for (int32_t c = 0; c < raw.width; ++c) image.Put(r, c, row[Count((shift + c) % kRow)]);
    }
    raw.maximum = 255;
    return true;
}

bool LoadEyelikeRaw(RawLoad& load) {
    // Samples come in pieces with something else behind each.
    auto& [raw, image, data, progress] = load;
    // The sizes of the pieces are in the file's header, so the place of the samples is kept before
    // going there.
    const int64_t start = data.Position();
    data.Seek(92);
    const int64_t used = data.ReadLong(), spare = data.ReadLong();
    // Without this, `left` would never rise above zero and every sample would jump a piece ahead.
    if (used == 0) return false;
    // With 1000 bytes used and 24 spare, pieces begin 1024 bytes apart and give 500 samples each.
    // `left` runs on over the ends of rows and planes.
    const int64_t piece = (used + spare) / 2 * 2;
    const int planes = raw.filters != 0 ? 1 : 3;
    progress.BeginStep(int64_t{planes} * raw.height);
    int64_t next = start, left = used;
    data.Seek(start);
    for (int plane = 0; plane < planes; ++plane) {
        for (int32_t r = 0; r < raw.height; ++r) {
            if (!progress.CheckRow(r + int64_t{plane} * raw.height)) return false;
            for (int32_t c = 0; c < raw.width; ++c) {
                if (left <= 0) {
                    data.Seek(next += piece);
                    left = used;
                }
                const uint16_t sample = data.ReadWord();
                left -= 2;
                if (planes == 1) {
                    image.Put(r, c, sample);
                } else {
                    image.PutChannel(r, c, plane, sample);
                }
            }
        }
    }
    return true;
}

bool LoadPhaseOneRaw(RawLoad& load) {
    // Two words at a time have some of their bits exchanged, behind a key for each.
    auto& [raw, image, data, progress] = load;
    // The mask marks the bits that stay in their word; the others change places.
    const int mask = raw.modelId == camera::kP20 ? 0x1354 : 0x5555;
    // `ParsePhaseOne` has noted where the keys are. Reading them moves the position, so the
    // samples need a seek of their own afterwards.
    data.Seek(raw.keyOffset);
    const int keyA = data.ReadWord(), keyB = data.ReadWord();
    data.Seek(raw.dataOffset + int64_t{raw.topMargin} * raw.rawWidth * 2);
    std::vector<uint16_t> row(Count(raw.rawWidth));
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.ReadWords(row);
        for (size_t i = 0; i + 1 < row.size(); i += 2) {
            const int a = row[i] ^ keyA, b = row[i + 1] ^ keyB;
            // Both words are decoded before either is written back. With mask 0x5555, `a` 0xFFFF
            // and `b` 0 become 0x5555 and 0xAAAA.
            row[i] = static_cast<uint16_t>((a & mask) | (b & ~mask));
            row[i + 1] = static_cast<uint16_t>((a & ~mask) | (b & mask));
        }
        for (int32_t c = 0; c < raw.rawWidth; ++c) image.Put(r, c - raw.leftMargin, row[Count(c)]);
    }
    return true;
}

}  // namespace qm
