// Samples of 10, 12 or other numbers of bits that follow each other without gaps, but for some at
// the ends of rows. Some cameras store all even rows before the odd ones (two fields).
#include <cstdlib>

#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

constexpr int64_t kBlock = 2048;  // where a second field may begin
int64_t RoundUpToBlock(int64_t bytes) { return (bytes + kBlock - 1) / kBlock * kBlock; }

// The row that comes as number `i` in a file with two fields; the height is even.
int32_t FieldRow(int32_t i, int32_t height) { return i / (height / 2) + 2 * i % height; }

// Bits of `RawDescription::loadFlags`, as the next two loaders understand them.
enum LoadFlag : uint32_t {
    kSpareByte = 1,  // after every 15 (for words of 32 bits: the byte order is "II")
    kTwoFields = 2,
    kOwnFieldStart = 4,
    kPadWords = 8,
    kRefillMask = 0x18,
    kDarkColumns = 32,
};
constexpr int kSampleShift = 6;  // the flags above are a shift to the left

}  // namespace

bool LoadPacked12Raw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    BitReader<false> bits(data.Bytes(), data.Position());
    const int32_t padding = std::max(raw.rawWidth - raw.width * 3 / 2, 0);  // raw.rawWidth: bytes
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        for (int32_t c = 0; c < raw.width; ++c) {
            image.Put(r, c, bits.Read(12));
            if (raw.modelId == camera::kDmcFz8 && c % 10 == 9) bits.Skip(8);
        }
        if (r + 1 < raw.height) {
            for (int32_t i = 0; i < padding; ++i) bits.Skip(8);
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadPacked12WordRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    const bool hasFields = (raw.loadFlags & kTwoFields) != 0;
    if (hasFields && raw.height < 2) return false;
    int64_t padding = 0;
    if (int64_t{raw.rawWidth} * 2 >= int64_t{raw.width} * 3) {  // it counts bytes
        const int32_t bytes = raw.rawWidth;
        raw.rawWidth = static_cast<int32_t>(int64_t{bytes} * 2 / 3);
        padding = int64_t{bytes} * 8 - int64_t{raw.rawWidth} * 12;
    }
    data.SetOrder(raw.loadFlags & kSpareByte ? std::endian::little : std::endian::big);
    uint64_t buffer = 0;
    int64_t count = 0;
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        const int32_t r = hasFields ? FieldRow(i, raw.height) : i;
        if (r == 1 && (raw.loadFlags & kOwnFieldStart)) {
            const int64_t field = RoundUpToBlock(int64_t{3} * raw.height * raw.width / 4);
            data.Seek(raw.compression != 0 ? raw.dataOffset + field : (data.Size() - 1) / 2);
            count = 0;
        }
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            for (count -= 12; count < 0; count += 32) buffer = buffer << 32 | data.ReadLong();
            const int32_t column = c - raw.leftMargin;
            if (!image.Has(r, column)) continue;
            image.Put(r, column, buffer >> count & 0xFFF);
            if ((raw.loadFlags & kPadWords) && c % 10 == 9) count = 0;
        }
        count -= padding;
    }
    if (raw.makerId == maker::kOlympus) raw.black >>= 4;
    return true;
}

bool LoadPackedRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    const int64_t bits = raw.bits;
    if (bits < 1 || bits > 16) return false;
    const bool countsSamples = int64_t{raw.rawWidth} * 8 < bits * raw.width;
    const int64_t samples = countsSamples ? raw.rawWidth : int64_t{raw.rawWidth} * 8 / bits;
    const int64_t bytes = countsSamples ? bits * raw.rawWidth / 8 : raw.rawWidth;
    const int64_t stride = raw.loadFlags & kSpareByte ? bytes * 16 / 15 : bytes;
    const int refill = 8 + static_cast<int>(raw.loadFlags & kRefillMask);
    const int shift = static_cast<int>(std::min(raw.loadFlags >> kSampleShift, 16u));
    const int32_t half = (raw.height + 1) / 2;
    uint64_t buffer = 0;
    int64_t count = 0, dark = 0;
    data.Skip(raw.topMargin * stride);
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        const int32_t r = raw.loadFlags & kTwoFields ? i / half + i % half * 2 : i;
        if (r == 1 && (raw.loadFlags & kOwnFieldStart)) {
            data.Seek(raw.compression != 0 ? raw.dataOffset + RoundUpToBlock(stride * half)
                                           : (data.Size() - 1) / 2 & ~int64_t{3});
            count = 0;
        }
        for (int64_t k = 0; k < samples; ++k) {
            for (count -= bits; count < 0; count += refill) {
                uint64_t group = 0;  // its first byte is the lowest
                for (int b = 0; b < refill; b += 8) group |= uint64_t{data.ReadByte()} << b;
                buffer = buffer << refill | group;
            }
            const int64_t sample = buffer >> count & ((1u << bits) - 1);
            const int64_t column = (refill == 24 ? k ^ 1 : k) - raw.leftMargin;
            if (column >= 0 && column < raw.width) {
                image.Put(r, column, sample << shift);
            } else if (raw.loadFlags & kDarkColumns) {
                dark += sample;
            }
            if ((raw.loadFlags & kSpareByte) && k % 10 == 9) data.ReadByte();
        }
        count += samples * bits - bytes * 8;
    }
    if ((raw.loadFlags & kDarkColumns) && raw.width < samples) {
        raw.black = static_cast<int32_t>(dark / ((samples - raw.width) * raw.height));
    }
    return true;
}

bool LoadNikonPackedRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    const bool hasFields = raw.model.starts_with('E');
    if (hasFields && raw.height < 2) return false;
    BitReader<false> bits(data.Bytes(), data.Position());
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        const int32_t r = hasFields ? FieldRow(i, raw.height) : i;
        if (hasFields && r == 1 && std::atoi(raw.model.c_str() + 1) < 5000) {
            bits = BitReader<false>(data.Bytes(), (data.Size() - 1) / 2);
        }
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            if (raw.filters != 0) {
                image.Put(r, c - raw.leftMargin, bits.Read(12));
                if (raw.compression == 34713 && c % 10 == 9) bits.Skip(8);
            } else {
                for (int k = 0; k < 3; ++k)
                    image.PutChannel(r, c - raw.leftMargin, k, data.ReadWord());
            }
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadPacked10Raw(RawLoad& load) {
    constexpr int kSpareBytes = 28;  // after each row
    auto& [raw, image, data, progress] = load;
    BitReader<false> bits(data.Bytes(), data.Position());
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        for (int32_t c = 0; c < raw.width; ++c) image.Put(2 * i % raw.height, c, bits.Read(10));
        if (i + 1 < raw.height) {
            for (int k = 0; k < kSpareBytes; ++k) bits.Skip(8);
        }
    }
    raw.maximum = 989;
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadTwoField12Raw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    if (raw.height < 2) return false;
    const int64_t field = RoundUpToBlock(int64_t{3} * raw.height * raw.width / 4);
    BitReader<false> bits(data.Bytes(), data.Position());
    progress.BeginStep(raw.height);
    for (int32_t i = 0; i < raw.height; ++i) {
        if (!progress.CheckRow(i)) return false;
        const int32_t r = FieldRow(i, raw.height);
        if (r < 2) bits = BitReader<false>(data.Bytes(), raw.dataOffset + r * field);
        for (int32_t c = 0; c < raw.width; ++c) image.Put(r, c, bits.Read(12));
    }
    data.NoteMissing(bits.Missing());
    return true;
}

}  // namespace qm
