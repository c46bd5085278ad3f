// A finished image with known samples, for tests of everything that delivers images. It shows the
// letter F, light on dark, over a pattern that differs in every pixel.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/image/finished_rows.h"
#include "engine/image/orientation.h"

namespace qm::test {

class FinishedPicture : public FinishedRows {
 public:
    explicit FinishedPicture(const FinalImageFormat& format)
        : m_format(format),
          m_pictures({format.width, format.height}, format.Planes() == 1 ? 1 : 3, {}) {}

    const FinalImageFormat& Format() const override { return m_format; }
    const ProgressImage& Pictures() const override { return m_pictures; }

    // For line art 1 is black.
    int Sample(int32_t x, int32_t y, int32_t plane) const {
        // Ten columns and twelve rows; the letter doesn't touch the border.
        const int32_t column = x * 10 / m_format.width;
        const int32_t row = y * 12 / m_format.height;
        const bool isInk =
            column >= 2 && row >= 1 && row <= 10 &&
            (column <= 3 || (row <= 2 && column <= 7) || (row >= 5 && row <= 6 && column <= 6));
        if (m_format.bits == 1) return isInk;
        const int low = (x * 7 + y * 13 + plane * 29) % 64;
        const int level = (isInk ? 180 : 20) + low;
        return m_format.bits == 16 ? level * 256 + (x + y) % 256 : level;
    }

    std::string Read(int32_t count, RowBlock& rows) override {
        if (m_nextRow >= failsAtRow) return "The source has failed.";
        count = std::min({count, m_format.height - m_nextRow, mostRows});
        const bool isLineArt = m_format.bits == 1;
        rows.Reset(isLineArt ? (m_format.width + 7) / 8 : m_format.width, std::max(0, count),
                   m_format.Planes(), m_format.bits == 16 ? 2 : 1);
        std::fill_n(rows.Data(), rows.Count() * rows.RowBytes(), uint8_t{0});
        for (int32_t y = 0; y < rows.Count(); ++y) {
            for (int32_t plane = 0; plane < rows.Planes(); ++plane) {
                for (int32_t x = 0; x < m_format.width; ++x) {
                    const int sample = Sample(x, m_nextRow + y, plane);
                    if (isLineArt) {
                        rows.As<uint8_t>().At(x / 8, y) |= uint8_t(sample << (7 - x % 8));
                    } else if (rows.SampleBytes() == 2) {
                        rows.As<uint16_t>().At(x, y, plane) = uint16_t(sample);
                    } else {
                        rows.As<uint8_t>().At(x, y, plane) = uint8_t(sample);
                    }
                }
            }
        }
        if (!isLineArt && rows.Count() > 0 && m_format.kind != PixelKind::Cmyk)
            m_pictures.AddRows(m_nextRow, rows);
        m_nextRow += rows.Count();
        return {};
    }

    int32_t failsAtRow = INT32_MAX;
    int32_t mostRows = INT32_MAX;  // in one reading

 private:
    FinalImageFormat m_format;
    ProgressImage m_pictures;
    int32_t m_nextRow = 0;
};

// All 16 ways in which a person can turn a picture.
inline std::vector<OrientationChoice> AllOrientations() {
    std::vector<OrientationChoice> all;
    for (int i = 0; i < 16; ++i) all.push_back({(i & 8) != 0, (i & 4) != 0, i % 4});
    return all;
}

// Which pixel of the source stands at (x, y) of the delivered picture: the picture was turned
// clockwise first, then mirrored.
inline POINT SourceOfPixel(int32_t x, int32_t y, SIZE source, const OrientationChoice& choice) {
    SIZE size = choice.rotation % 2 != 0 ? SIZE{source.cy, source.cx} : source;
    if (choice.mirrorH) x = size.cx - 1 - x;
    if (choice.mirrorV) y = size.cy - 1 - y;
    for (int turn = 0; turn < choice.rotation; ++turn) {
        const int32_t before = y;
        y = size.cx - 1 - x;
        x = before;
        std::swap(size.cx, size.cy);
    }
    return {x, y};
}

}  // namespace qm::test
