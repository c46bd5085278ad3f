// Camera raw files for tests and benchmarks: sensor samples in the forms that cameras and DNG files
// have, written without the program's own code.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

namespace qm::test {

// Appends bits, the highest first. `isStuffed`: a 0 follows each byte 255, as in JPEG streams.
class BitWriter {
 public:
    explicit BitWriter(std::vector<uint8_t>& bytes, bool isStuffed = false)
        : m_bytes(bytes), m_isStuffed(isStuffed) {}
    void Write(uint32_t value, int count);
    // Fills the last byte with ones.
    void Finish();

 private:
    std::vector<uint8_t>& m_bytes;
    bool m_isStuffed;
    uint64_t m_buffer = 0;
    int m_count = 0;
};

// How many bits a difference takes, and these bits: negative ones are coded as if 1 were taken off.
int DifferenceLength(int difference);
uint32_t DifferenceBits(int difference, int length);

// Codes for symbols, as JPEG streams and many cameras build them: from how many there are of each
// length, the shortest first.
struct CodeWord {
    uint32_t bits = 0;
    int length = 0;
};
std::map<int, CodeWord> BuildCodes(std::span<const uint8_t> counts,
                                   std::span<const uint8_t> symbols);

struct SensorSamples {
    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint16_t> samples;

    SensorSamples() = default;
    SensorSamples(int32_t width, int32_t height)
        : width(width), height(height), samples(static_cast<size_t>(width) * height) {}
    uint16_t& At(int32_t row, int32_t column) {
        return samples[static_cast<size_t>(row) * width + column];
    }
    uint16_t At(int32_t row, int32_t column) const {
        return samples[static_cast<size_t>(row) * width + column];
    }
};

// The beginning of a lossless JPEG stream, and its differences. `samplings` are how many samples
// each component has across (the upper half) and down in a cell.
std::vector<uint8_t> BeginLosslessJpeg(int32_t width, int32_t height, int bits,
                                       const std::vector<uint8_t>& samplings);
void WriteJpegDifference(BitWriter& writer, int difference);
// Rows of `width` x `components` samples as such a stream.
std::vector<uint8_t> EncodeLosslessJpeg(std::span<const uint16_t> samples, int32_t width,
                                        int32_t height, int components, int bits);

// In pairs: two rows of a tile stand in one row of its stream.
enum class DngCoding { kWords, kPacked12, kJpegStrips, kJpegTiles, kJpegTilesInPairs };

struct DngFile {
    DngCoding coding = DngCoding::kWords;
    bool isBigEndian = false;
    SensorSamples sensor;
    std::array<int32_t, 4> area{};  // the image: top, left, bottom, right; zeros: all of the sensor
    std::array<uint8_t, 4> pattern{0, 1, 1, 2};
    int32_t black = 0;
    int32_t white = 4095;
    std::array<double, 3> neutral{1, 1, 1};
    std::array<double, 2> lightColor{};      // x and y, in place of the neutral; zeros: none
    std::array<double, 9> matrix{};          // from XYZ to the camera, for daylight
    std::array<double, 9> tungstenMatrix{};  // zeros: none
    std::string make = "Test", model = "Test One";
    std::string privateData;  // of the maker; empty: none
};

std::vector<uint8_t> MakeDng(const DngFile& dng);

}  // namespace qm::test
