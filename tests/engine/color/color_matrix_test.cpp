/*
 * Checks colour matrices on integer samples and the float conversion between RGB and Lab. The
 * integer tests compare ApplyColorMatrix with values worked out by hand, then compare its results
 * in planar and interleaved rows, which must agree exactly. The LabRows fixture holds one
 * ColorMatrix and sends single pixels through it in either direction.
 */
#include "engine/color/color_matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

namespace qm {
namespace {

// One pixel of any sample type through a matrix; the other 39 pixels of the row are copies.
template <class Sample>
std::array<int, 3> ApplyToPixel(const Matrix3x3& matrix, std::array<Sample, 3> pixel) {
    std::vector<Sample> samples;
    for (int i = 0; i < 40; ++i) samples.insert(samples.end(), pixel.begin(), pixel.end());
    const Rows<Sample> rows = InterleavedRows(samples.data(), 40, 1, 3);
    // Source and destination are the same rows, so this also covers conversion in place.
    ApplyColorMatrix<Sample>(matrix, rows, rows);
    // A pixel's place in the row must not influence its result.
    for (size_t i = 0; i < samples.size(); ++i) EXPECT_EQ(samples[i], samples[i % 3]);
    return {samples[0], samples[1], samples[2]};
}

TEST(ColorMatrix, AppliesToBytesAndWords) {
    // 200 doubled is 400, which must stop at 255 rather than wrap around.
    const Matrix3x3 twice{2, 0, 0, 0, 2, 0, 0, 0, 2};
    EXPECT_EQ(ApplyToPixel<uint8_t>(twice, {200, 100, 0}), (std::array{255, 200, 0}));
    // s = 1.5: 4 / 3 on the diagonal, -1 / 6 elsewhere.
    const Matrix3x3 more = BuildSaturationMatrix(1.5);
    // Red: 200 * 4 / 3 - (100 + 50) / 6 = 241.67, rounded to 242. Green gives 91.67 and blue
    // 16.67.
    EXPECT_EQ(ApplyToPixel<uint8_t>(more, {200, 100, 50}), (std::array{242, 92, 17}));
    // Blue would be 133.3 - 80000 / 6, far below zero, and is held at 0.
    EXPECT_EQ(ApplyToPixel<uint16_t>(more, {50000, 30000, 100}), (std::array{61650, 31650, 0}));
    // Saturation 0 leaves the mean of the three channels: 6001 / 3 = 2000.33.
    EXPECT_EQ(ApplyToPixel<uint16_t>(BuildSaturationMatrix(0), {1000, 2000, 3001}),
              (std::array{2000, 2000, 2000}));
}

// Converts random samples from planar to interleaved rows, then the planar ones in place. The
// order matters, since the second call overwrites the source of the first.
template <class Sample>
void ExpectSameInAllLayouts(const Matrix3x3& matrix, int32_t width, Sample lowest, Sample highest) {
    std::vector<Sample> samples(size_t{3} * width);
    // Seeding with the width keeps the samples of each width the same from run to run.
    std::mt19937 random(width);
    for (Sample& sample : samples) sample = static_cast<Sample>(random());
    std::vector<Sample> copy(samples.size());
    const Rows<Sample> planar = PlanarRows(samples.data(), width, 1, 3);
    const Rows<Sample> interleaved = InterleavedRows(copy.data(), width, 1, 3);
    ApplyColorMatrix<Sample>(matrix, planar, interleaved, lowest, highest);
    ApplyColorMatrix<Sample>(matrix, planar, planar, lowest, highest);
    for (int32_t x = 0; x < width; ++x) {
        for (int32_t k = 0; k < 3; ++k) {
            ASSERT_EQ(planar.At(x, 0, k), interleaved.At(x, 0, k))
                << "pixel " << x << " of " << width;
        }
    }
}

TEST(ColorMatrix, LayoutsGiveTheSameToTheLastLevel) {
    // Sums of saturation matrices often end in one half, where the last bit of a double decides.
    for (int position = -50; position <= 50; ++position) {
        // Saturation goes from 0 to 2 in steps of 0.02. The widths change along with it, 450 to
        // 550 and 1 to 101, so rows of many lengths are covered, down to a single pixel.
        const Matrix3x3 matrix = BuildSaturationMatrix((position + 50) / 50.0);
        ExpectSameInAllLayouts<uint8_t>(matrix, 500 + position, 0, 255);
        ExpectSameInAllLayouts<uint16_t>(matrix, 500 + position, 0, 65535);
        // These limits are narrower than the sample type, so clipping must follow the arguments
        // and not the type.
        ExpectSameInAllLayouts<uint8_t>(matrix, 51 + position, 16, 235);
        ExpectSameInAllLayouts<uint16_t>(matrix, 51 + position, 300, 60000);
    }
    // Huge factors and NAN have no sensible colour as their result, but the layouts must still
    // agree on it.
    const Matrix3x3 wild{1e9, -1e9, 3, -2e4, 0, 7, NAN, 1, 1e300};
    ExpectSameInAllLayouts<uint8_t>(wild, 200, 0, 255);
    ExpectSameInAllLayouts<uint16_t>(wild, 200, 0, 65535);
}

TEST(ColorMatrix, SaturationSliderRunsFromGreyToDouble) {
    // In the middle there is no matrix at all. The ends match s = (position + 50) / 50.
    EXPECT_FALSE(InitSaturationMatrixFromSlider(0));
    EXPECT_EQ(InitSaturationMatrixFromSlider(-50), BuildSaturationMatrix(0));
    EXPECT_EQ(InitSaturationMatrixFromSlider(50), BuildSaturationMatrix(2));
}

class LabRows : public testing::Test {
 protected:
    // Each triple is the X, Y, Z of one primary. Their sums, 0.9643, 1 and 0.8252, are the white
    // that Lab is measured against; 65535 is full RGB and 100 the lightness of white.
    const ColorMatrix matrix{
        {{{0.4361f, 0.2225f, 0.0139f}, {0.3851f, 0.7169f, 0.0971f}, {0.1431f, 0.0606f, 0.7142f}}},
        65535,
        100};
    // Takes the conversion as a member pointer, so one helper serves both directions. The pixel is
    // a copy, converted in place and returned.
    std::array<float, 3> Convert(bool (ColorMatrix::*conversion)(const Rows<const float>&,
                                                                 const Rows<float>&) const,
                                 std::array<float, 3> pixel) {
        const Rows<float> row = PlanarRows(pixel.data(), 1, 1, 3);
        EXPECT_TRUE((matrix.*conversion)(row, row));
        return pixel;
    }
    static void ExpectNear(std::array<float, 3> a, std::array<double, 3> b, double tolerance) {
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << i;
    }
};

TEST_F(LabRows, KnownColours) {
    ASSERT_TRUE(matrix.IsValid());
    ExpectNear(Convert(&ColorMatrix::ConvertRgbToLab, {65535, 65535, 65535}), {100, 0, 0}, 1e-3);
    ExpectNear(Convert(&ColorMatrix::ConvertRgbToLab, {0, 0, 0}), {0, 0, 0}, 1e-3);
    // t = 0.18 in each: 116 * 0.18^(1/3) - 16
    ExpectNear(Convert(&ColorMatrix::ConvertRgbToLab, {11796.3f, 11796.3f, 11796.3f}),
               {49.4961, 0, 0}, 1e-3);
    // Red alone: t = 0.4361 / 0.9643, 0.2225, 0.0139 / 0.8252.
    ExpectNear(Convert(&ColorMatrix::ConvertRgbToLab, {65535, 0, 0}), {54.2913, 80.8113, 69.9236},
               0.001);
}

TEST_F(LabRows, WaysBackReturnTheColour) {
    // The second pixel is so dark that it falls in the straight part of the Lab curve, below about
    // 0.0089 of white; the others use the cube root.
    for (const std::array<float, 3>& pixel :
         {std::array<float, 3>{60000, 200, 30000}, {5, 80, 300}, {65535, 65535, 0}}) {
        const auto lab = Convert(&ColorMatrix::ConvertRgbToLab, pixel);
        const auto back = Convert(&ColorMatrix::ConvertLabToRgb, lab);
        ExpectNear(back, {pixel[0], pixel[1], pixel[2]}, 1);
    }
}

TEST_F(LabRows, StopsWhenCancelled) {
    std::atomic<bool> cancel = true;
    // The matrix keeps the address of the flag and reads it while converting: clearing the flag
    // later lets the same object finish. The flag must therefore outlive it.
    const ColorMatrix other({{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}, 1, 1, &cancel);
    std::vector<float> samples(6, 0.5f);
    const Rows<float> rows = PlanarRows(samples.data(), 1, 2, 3);
    EXPECT_FALSE(other.ConvertRgbToLab(rows, rows));
    cancel = false;
    EXPECT_TRUE(other.ConvertRgbToLab(rows, rows));
    // Three equal primaries make a matrix without an inverse, so there would be no way back from
    // Lab.
    EXPECT_FALSE(ColorMatrix({{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}}).IsValid());
}

}  // namespace
}  // namespace qm
