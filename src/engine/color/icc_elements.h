// Builds the elements of ICC profiles as bytes, ready for `IccProfile::SetElement`. The profile
// writer uses them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace qm {

// X, Y and Z of the white that profiles refer to.
constexpr std::array<double, 3> kD50White{0.96417, 1.0, 0.82487};

std::vector<uint8_t> BuildDescElement(std::string_view text);
std::vector<uint8_t> BuildTextElement(std::string_view text);
std::vector<uint8_t> BuildXyzElement(const std::array<double, 3>& xyz);
// A curve of a single gamma. A measured one that isn't above 0 becomes the usual 1.8.
std::vector<uint8_t> BuildGammaElement(double gamma);
// A curve of table entries.
std::vector<uint8_t> BuildCurveElement(std::span<const uint16_t> entries);

// A 16-bit look-up table from three channels to three. Input tables have one length, output tables
// too. The grid holds three samples for each node, the first channel varying slowest.
struct Lut16 {
    std::array<std::vector<uint16_t>, 3> inputTables;
    std::array<std::vector<uint16_t>, 3> outputTables;
    int gridPoints = 0;
    std::vector<uint16_t> grid;
};
Lut16 MakeIdentityLut16(int inputEntries, int gridPoints, int outputEntries);
std::vector<uint8_t> BuildLut16Element(const Lut16& lut);

}  // namespace qm
