// A made photograph with specks of dust on it, and how well they were removed.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <random>
#include <vector>

#include "engine/image/rows.h"

namespace qm::test {

// Each row holds its planes one after another, so a sample has the index (y * planes + plane) *
// width + x. The same arguments give the same picture, which lets a test build it twice and
// compare. With specks, width and height have to be more than 20, as their centres keep 10 pixels
// from the rim.
template <class Sample>
class DustyPicture {
 public:
    // 255 * 257 is 65535, so the 8-bit levels span the whole 16-bit range.
    static constexpr int kScale = sizeof(Sample) == 2 ? 257 : 1;

    // Soft shapes and edges; `specks` round ones of 2 to 5 pixels pass 15 % of the light. The
    // infrared channel has level 220 and noise, and lies `shift` rows lower.
    DustyPicture(int32_t width, int32_t height, int32_t planes, int specks, int32_t shift = 0)
        : m_width(width),
          m_height(height),
          m_planes(planes),
          m_isSpeck(size_t{1} * width * height) {
        std::mt19937 random(7);
        for (int i = 0; i < specks; ++i) AddSpeck(random);
        samples.resize(m_isSpeck.size() * static_cast<size_t>(planes));
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t plane = 0; plane < planes; ++plane) {
                for (int32_t x = 0; x < width; ++x) {
                    // The level stays between 110 - 70 = 40 and 110 + 70 + 18 = 198, so it fits
                    // the sample without clipping.
                    const double shape = std::sin(x * 0.021 + plane) * std::cos(y * 0.017) * 70;
                    const double edge = (x / 97 + y / 131) % 2 ? 18 : 0;
                    Image().At(x, y, plane) = static_cast<Sample>((110 + shape + edge) * kScale);
                }
            }
        }
        // Has to be copied before the specks are darkened, as Gain and ChangedPart measure against
        // it.
        m_clean = samples;
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                if (!IsSpeck(x, y)) continue;
                for (int32_t plane = 0; plane < planes; ++plane) {
                    Sample& sample = Image().At(x, y, plane);
                    sample = static_cast<Sample>(sample * 0.15);
                }
            }
        }
        std::normal_distribution<double> noise(0, 1.5);
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                // With a shift of 3 a speck in row 100 of the picture shows in row 103 of the
                // channel. The clamp repeats the rim where the shift leads outside.
                const bool isDark = IsSpeck(x, std::clamp(y - shift, 0, height - 1));
                const double level = 220 * (isDark ? 0.15 : 1) + noise(random);
                infrared.push_back(static_cast<Sample>(std::clamp(level, 0.0, 255.0) * kScale));
            }
        }
    }

    Rows<Sample> Image() { return PlanarRows(samples.data(), m_width, m_height, m_planes); }
    Rows<Sample> Infrared() { return PlanarRows(infrared.data(), m_width, m_height, 1); }
    bool IsSpeck(int32_t x, int32_t y) const {
        return m_isSpeck[static_cast<size_t>(y) * static_cast<size_t>(m_width) +
                         static_cast<size_t>(x)];
    }

    // How far the squared error on the specks has fallen since the picture was made.
    double Gain() const {
        // The dusty samples may be overwritten by now, so the first error comes from the clean
        // ones: a speck keeps 0.15 of its light and is wrong by 0.85.
        double before = 0;
        double after = 0;
        ForPixels([&](size_t i, bool isSpeck) {
            if (!isSpeck) return;
            before += std::pow(m_clean[i] * 0.85, 2);
            after += std::pow(double(m_clean[i]) - samples[i], 2);
        });
        // In decibels: a hundredth of the error gives 20. The floor of 1 avoids a division by zero
        // after a perfect repair.
        return 10 * std::log10(before / std::max(after, 1.0));
    }
    // The part of the other samples that isn't as it was.
    double ChangedPart() const {
        double changed = 0;
        double all = 0;
        ForPixels([&](size_t i, bool isSpeck) {
            all += !isSpeck;
            changed += !isSpeck && m_clean[i] != samples[i];
        });
        return changed / all;
    }

    std::vector<Sample> samples;
    std::vector<Sample> infrared;

 private:
    void AddSpeck(std::mt19937& random) {
        const double radius = (2 + static_cast<int>(random() % 4)) / 2.0;
        const auto x = static_cast<int32_t>(10 + random() % static_cast<uint32_t>(m_width - 20));
        const auto y = static_cast<int32_t>(10 + random() % static_cast<uint32_t>(m_height - 20));
        for (int32_t row = y - 3; row <= y + 3; ++row) {
            for (int32_t column = x - 3; column <= x + 3; ++column) {
                // The quarter pixel takes the centre off the grid: a radius of 1 marks the middle
                // pixel, the one to its left and the one above.
                if (std::hypot(column - x + 0.25, row - y + 0.25) <= radius) {
                    m_isSpeck[static_cast<size_t>(row) * static_cast<size_t>(m_width) +
                              static_cast<size_t>(column)] = true;
                }
            }
        }
    }

    template <class Take>
    void ForPixels(const Take& take) const {
        const auto width = static_cast<size_t>(m_width);
        const auto planes = static_cast<size_t>(m_planes);
        for (size_t i = 0; i < samples.size(); ++i) {
            // With a width of 700 and 3 planes, sample 2805 is in row 2805 / 2100 = 1 and column
            // 2805 % 700 = 5, so its mark is number 705.
            take(i, m_isSpeck[i / (width * planes) * width + i % width]);
        }
    }

    int32_t m_width;
    int32_t m_height;
    int32_t m_planes;
    std::vector<bool> m_isSpeck;
    std::vector<Sample> m_clean;
};

}  // namespace qm::test
