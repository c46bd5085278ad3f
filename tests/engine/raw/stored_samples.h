// A file with sensor samples in some form, and what identification would have said about it. Tests
// of loaders encode into it and load from it.
#pragma once

#include <random>
#include <vector>

#include "engine/raw/loaders/raw_loader.h"
#include "support/raw_fixture.h"

namespace qm::test {

constexpr int32_t kWidth = 64, kHeight = 48;

// Everything that a case may change before the samples are made.
struct Stored {
    RawDescription raw;
    SensorSamples sensor;
    std::vector<uint8_t> file;

    Stored() {
        raw.width = raw.rawWidth = kWidth;
        raw.height = raw.rawHeight = kHeight;
        raw.filters = kRggb;
        raw.maximum = 4095;
    }
    // Samples of some bits, neighbours of one colour at most `step` apart.
    void MakeSamples(int bits, int step = 0) {
        sensor = SensorSamples(raw.rawWidth, raw.rawHeight);
        std::minstd_rand random(7);
        const int top = (1 << bits) - 1;
        for (int32_t r = 0; r < sensor.height; ++r) {
            for (int32_t c = 0; c < sensor.width; ++c) {
                const int noise = static_cast<int>(random() >> 8);
                sensor.At(r, c) =
                    static_cast<uint16_t>(step == 0 ? noise & top : top / 2 + noise % step);
            }
        }
    }
    void PutWord(int value) {
        file.push_back(static_cast<uint8_t>(value >> 8));
        file.push_back(static_cast<uint8_t>(value));
    }
    void PutLong(uint32_t value) {
        PutWord(static_cast<int>(value >> 16));
        PutWord(static_cast<int>(value & 0xFFFF));
    }
    // Rows in the order given, as one stream of bits.
    std::vector<uint8_t> PackRows(int bits, const std::vector<int32_t>& rows) const {
        std::vector<uint8_t> bytes;
        BitWriter writer(bytes);
        for (const int32_t r : rows) {
            for (int32_t c = 0; c < sensor.width; ++c) writer.Write(sensor.At(r, c), bits);
        }
        writer.Finish();
        return bytes;
    }
    void Append(const std::vector<uint8_t>& bytes) {
        file.insert(file.end(), bytes.begin(), bytes.end());
    }
    // As Kodak has them: pairs of words, the lowest bit of each difference first.
    void PutKodakBits(const std::vector<int>& differences, bool beginsWithWord) {
        std::vector<bool> bits;
        for (const int difference : differences) {
            const int length = DifferenceLength(difference);
            const uint32_t number = DifferenceBits(difference, length);
            for (int i = 0; i < length; ++i) bits.push_back(number >> i & 1);
        }
        size_t next = 0;
        const auto putWord = [&] {
            int value = 0;
            for (int i = 0; i < 16; ++i, ++next)
                value |= next < bits.size() && bits[next] ? 1 << i : 0;
            PutWord(value);
        };
        if (beginsWithWord) putWord();
        while (next < bits.size()) {
            putWord();
            putWord();
        }
    }
};

inline bool Load(Stored& s, RawImageBuffer& image) {
    RawProgress progress;
    return LoadRaw(s.raw, s.file, image, progress);
}

}  // namespace qm::test
