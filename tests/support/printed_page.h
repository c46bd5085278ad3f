// Scans of printed pages whose halftone screen is known, for tests of descreening.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "support/tiff_fixture.h"

namespace qm::test {

// Ruling divided by resolution is the number of dot cells per pixel: 150 lines at 600 make 0.25,
// so a cell is four pixels wide.
struct Screen {
    double ruling;  // lines per inch
    int resolution = 600;
};

// `tone` answers how light a place of the original is, 0 to 1. Grey is printed at 45 degrees,
// colours at 15, 75 and 45, and the scanner blurs the dots by 0.6 pixels.
inline TestPicture PrintPage(int32_t width, int32_t height, int channels, int bits,
                             const Screen& screen,
                             const std::function<double(int32_t x, int32_t y, int channel)>& tone) {
    // The part of a dot's cell that is darker than a value: so dots cover as much as they should.
    const auto spot = [](double u, double v) {
        // Repeats with each whole step of u and v, from 2 at the corners of a cell down to -2 in
        // its middle.
        return std::cos(2 * std::numbers::pi * u) + std::cos(2 * std::numbers::pi * v);
    };
    constexpr int kSide = 64;
    // Sorted samples of one cell, so the entry at a share of the list is the value that this share
    // of the cell lies below. A tone of 0.4 takes entry 1638 of 4096, and about 40 percent of the
    // places stay light.
    std::vector<double> levels;
    for (int i = 0; i < kSide * kSide; ++i)
        levels.push_back(spot(double(i % kSide) / kSide, double(i / kSide) / kSide));
    std::ranges::sort(levels);

    TestPicture picture(width, height, channels, bits);
    constexpr int kFine = 3;  // places in a pixel, a side
    constexpr int kReach = 2;
    std::array<double, 2 * kReach + 1> blur;
    double sum = 0;
    // A Gaussian: 0.72 is twice the square of 0.6. The weights are divided by their sum
    // afterwards, so an even area keeps its lightness.
    for (int i = -kReach; i <= kReach; ++i) sum += blur[i + kReach] = std::exp(-i * i / 0.72);
    for (double& weight : blur) weight /= sum;
    for (int channel = 0; channel < channels; ++channel) {
        // There are angles for three channels and no more. A single channel doesn't use the list.
        const double angle =
            (channels == 1 ? 45 : std::array{15, 75, 45}[channel]) * std::numbers::pi / 180;
        const double step = screen.ruling / screen.resolution;
        std::vector<double> ink(size_t(width) * height);
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                // A tone of 1 would point just behind the list, hence the upper bound. A tone of 0
                // gives the lowest value, which nothing lies below, so the place is black.
                const double limit = levels[std::min<size_t>(tone(x, y, channel) * levels.size(),
                                                             levels.size() - 1)];
                int light = 0;
                // Nine places in each pixel, at 1/6, 3/6 and 5/6 of its sides, so that a pixel on
                // the edge of a dot becomes grey in steps of a ninth.
                for (int i = 0; i < kFine * kFine; ++i) {
                    const double px = (x + (i % kFine + 0.5) / kFine) * step;
                    const double py = (y + (i / kFine + 0.5) / kFine) * step;
                    light += spot(px * std::cos(angle) + py * std::sin(angle),
                                  py * std::cos(angle) - px * std::sin(angle)) < limit;
                }
                ink[size_t(y) * width + x] = double(light) / (kFine * kFine);
            }
        }
        std::vector<double> wide(ink.size());
        // Blurs in one direction, and repeats the outermost pixels beyond the edges. It needs two
        // buffers, as in one it would read values that are already blurred. Across and then down
        // gives the same as a square blur.
        const auto smooth = [&](const std::vector<double>& from, std::vector<double>& to, int dx,
                                int dy) {
            for (int32_t y = 0; y < height; ++y) {
                for (int32_t x = 0; x < width; ++x) {
                    double value = 0;
                    for (int i = -kReach; i <= kReach; ++i) {
                        value += blur[i + kReach] *
                                 from[size_t(std::clamp(y + i * dy, 0, height - 1)) * width +
                                      std::clamp(x + i * dx, 0, width - 1)];
                    }
                    to[size_t(y) * width + x] = value;
                }
            }
        };
        smooth(ink, wide, 1, 0);
        smooth(wide, ink, 0, 1);
        const int range = bits == 16 ? 65535 : 255;
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                picture.At(x, y, channel) =
                    static_cast<uint16_t>(ink[size_t(y) * width + x] * range + 0.5);
            }
        }
    }
    return picture;
}

// An even area, where whatever varies comes from the screen alone.
inline TestPicture PrintTint(int32_t width, int32_t height, int channels, int bits,
                             const Screen& screen, double tone = 0.4) {
    return PrintPage(width, height, channels, bits, screen,
                     [tone](int32_t, int32_t, int) { return tone; });
}

}  // namespace qm::test
