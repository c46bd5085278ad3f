/*
 * Lays out ICC elements as big-endian bytes. BeginElement writes the 8 bytes that open each of
 * them, the Build functions append their fields in the order in which a profile stores them, and
 * the caller gets the finished vector. No state is kept between calls. A look-up table takes two
 * steps: MakeIdentityLut16 makes a neutral one, and BuildLut16Element turns that, or one with
 * other samples, into bytes.
 */
#include "engine/color/icc_elements.h"

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/math/fixed_point.h"
#include "engine/base/math/table_math.h"
#include "engine/color/icc_profile.h"

namespace qm {
namespace {

constexpr auto kBig = std::endian::big;

std::vector<uint8_t> BeginElement(uint32_t type) {
    std::vector<uint8_t> element;
    AppendField(element, type, kBig);
    AppendField(element, uint32_t{0}, kBig);
    return element;
}

// With the closing zero byte.
void AppendText(std::vector<uint8_t>& element, std::string_view text) {
    element.insert(element.end(), text.begin(), text.end());
    element.push_back(0);
}

}  // namespace

std::vector<uint8_t> BuildDescElement(std::string_view text) {
    std::vector<uint8_t> element = BeginElement(IccSignature("desc"));
    // The count takes in the closing zero that AppendText adds: a text of 4 characters is counted
    // as 5.
    AppendField(element, static_cast<uint32_t>(text.size() + 1), kBig);
    AppendText(element, text);
    // No translations.
    element.resize(element.size() + 12);
    return element;
}

std::vector<uint8_t> BuildTextElement(std::string_view text) {
    std::vector<uint8_t> element = BeginElement(IccSignature("text"));
    AppendText(element, text);
    return element;
}

std::vector<uint8_t> BuildXyzElement(const std::array<double, 3>& xyz) {
    std::vector<uint8_t> element = BeginElement(IccSignature("XYZ "));
    for (const double value : xyz) AppendField(element, DoubleToFixed(value), kBig);
    return element;
}

std::vector<uint8_t> BuildGammaElement(double gamma) {
    constexpr uint16_t kUsualGamma = 460;  // of 256
    std::vector<uint8_t> element = BeginElement(IccSignature("curv"));
    // A count of 1 tells readers that the single entry is a gamma in 256ths and not a table. 2.2
    // gives 2.2 * 256 + 0.5 = 563.7, stored as 563. NaN fails the comparison below and so takes
    // the usual value too.
    AppendField(element, uint32_t{1}, kBig);
    AppendField(element, gamma > 0 ? static_cast<uint16_t>(gamma * 256 + 0.5) : kUsualGamma, kBig);
    return element;
}

std::vector<uint8_t> BuildCurveElement(std::span<const uint16_t> entries) {
    std::vector<uint8_t> element = BeginElement(IccSignature("curv"));
    AppendField(element, static_cast<uint32_t>(entries.size()), kBig);
    for (const uint16_t entry : entries) AppendField(element, entry, kBig);
    return element;
}

Lut16 MakeIdentityLut16(int inputEntries, int gridPoints, int outputEntries) {
    Lut16 lut;
    for (auto& table : lut.inputTables) {
        table.resize(inputEntries);
        FillLinearTable16(table, 65536);
    }
    for (auto& table : lut.outputTables) {
        table.resize(outputEntries);
        FillLinearTable16(table, 65536);
    }
    // Each node stores its own position on this ramp. The third channel runs fastest: with 3 grid
    // points, node (1, 0, 2) starts at sample ((1 * 3 + 0) * 3 + 2) * 3 = 33.
    std::vector<uint16_t> ramp(gridPoints);
    FillLinearTable16(ramp, 65536);
    lut.gridPoints = gridPoints;
    for (const uint16_t first : ramp) {
        for (const uint16_t second : ramp) {
            for (const uint16_t third : ramp) {
                lut.grid.insert(lut.grid.end(), {first, second, third});
            }
        }
    }
    return lut;
}

std::vector<uint8_t> BuildLut16Element(const Lut16& lut) {
    std::vector<uint8_t> element = BeginElement(IccSignature("mft2"));
    element.push_back(3);  // channels in and out
    element.push_back(3);
    element.push_back(static_cast<uint8_t>(lut.gridPoints));
    element.push_back(0);
    constexpr Fixed kOne = 65536;
    for (const Fixed value : {kOne, 0, 0, 0, kOne, 0, 0, 0, kOne}) {
        AppendField(element, value, kBig);
    }
    // One length stands for three tables, so the other two must be as long as the first. The
    // length of the grid isn't written at all: readers work it out as the cube of the grid points
    // times 3.
    AppendField(element, static_cast<uint16_t>(lut.inputTables[0].size()), kBig);
    AppendField(element, static_cast<uint16_t>(lut.outputTables[0].size()), kBig);
    const auto append = [&](const std::vector<uint16_t>& table) {
        for (const uint16_t value : table) AppendField(element, value, kBig);
    };
    for (const auto& table : lut.inputTables) append(table);
    append(lut.grid);
    for (const auto& table : lut.outputTables) append(table);
    return element;
}

}  // namespace qm
