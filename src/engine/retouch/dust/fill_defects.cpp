#include "engine/retouch/dust/fill_defects.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/retouch/dust/defect_map.h"

namespace qm {
namespace {

constexpr int32_t kLargestReach = 3;
constexpr int32_t kLargestWindow = 2 * kLargestReach + 1;

// The part of a pixel's window that lies inside the image.
struct Window {
    Window(const Rows<uint8_t>& labels, int32_t x, int32_t y, int32_t reach)
        : left(std::max(x - reach, 0)),
          top(std::max(y - reach, 0)),
          right(std::min(x + reach, labels.width - 1)),
          bottom(std::min(y + reach, labels.count - 1)) {}
    int32_t left, top, right, bottom;
};

bool IsClean(uint8_t label) { return label != kDefectPixel; }

// The defects of each part of the image in raster order, with the number of clean pixels around
// each.
struct Defects {
    std::vector<uint32_t> pixels;  // row * width + column: fits for 65,535 pixels a side
    std::vector<uint8_t> neighbours;
};

Defects FindDefects(const Rows<uint8_t>& labels, int32_t firstRow, int32_t lastRow, int32_t reach) {
    Defects defects;
    for (int32_t y = firstRow; y < lastRow; ++y) {
        const uint8_t* const row = labels.Row(y);
        const uint8_t* const end = row + labels.width;
        for (const uint8_t* found = row;
             (found = std::find(found, end, uint8_t{kDefectPixel})) != end; ++found) {
            const auto x = static_cast<int32_t>(found - row);
            const Window window(labels, x, y, reach);
            int32_t clean = 0;
            for (int32_t row2 = window.top; row2 <= window.bottom; ++row2) {
                const uint8_t* label = labels.Row(row2);
                for (int32_t x2 = window.left; x2 <= window.right; ++x2)
                    clean += IsClean(label[x2]);
            }
            defects.pixels.push_back(static_cast<uint32_t>(y) *
                                         static_cast<uint32_t>(labels.width) +
                                     static_cast<uint32_t>(x));
            defects.neighbours.push_back(static_cast<uint8_t>(clean));
        }
    }
    return defects;
}

// All defects: those with the most clean neighbours first, equal ones in raster order.
std::vector<uint32_t> OrderDefects(const Rows<uint8_t>& labels, int32_t reach) {
    constexpr int32_t kRowsTogether = 64;
    const int32_t parts = (labels.count + kRowsTogether - 1) / kRowsTogether;
    std::vector<Defects> found(parts);
    ParallelRows(parts, [&](int64_t first, int64_t last) {
        for (auto part = static_cast<int32_t>(first); part < last; ++part) {
            const int32_t row = part * kRowsTogether;
            found[part] =
                FindDefects(labels, row, std::min(row + kRowsTogether, labels.count), reach);
        }
    });
    std::array<size_t, kLargestWindow * kLargestWindow + 1> starts{};
    for (const Defects& part : found) {
        for (const uint8_t neighbours : part.neighbours) ++starts[neighbours];
    }
    size_t sum = 0;
    for (size_t neighbours = starts.size(); neighbours-- > 0;) {
        sum += std::exchange(starts[neighbours], sum);
    }
    std::vector<uint32_t> ordered(sum);
    for (Defects& part : found) {
        for (size_t i = 0; i < part.pixels.size(); ++i) {
            ordered[starts[part.neighbours[i]]++] = part.pixels[i];
        }
        part = {};
    }
    return ordered;
}

template <class Sample>
void FillPixel(const Rows<Sample>& image, const Rows<uint8_t>& labels, int32_t x, int32_t y,
               int32_t reach) {
    const Window window(labels, x, y, reach);
    uint32_t weights = 0;
    std::array<uint32_t, 3> sums{};
    for (int32_t row = window.top; row <= window.bottom; ++row) {
        const uint8_t* label = labels.Row(row);
        for (int32_t column = window.left; column <= window.right; ++column) {
            if (!IsClean(label[column])) continue;
            const int32_t distance = std::max(std::abs(row - y), std::abs(column - x));
            const auto weight =
                static_cast<uint32_t>((reach - distance + 1) * (reach - distance + 1));
            weights += weight;
            for (int32_t plane = 0; plane < image.planes; ++plane) {
                sums[plane] += weight * image.At(column, row, plane);
            }
        }
    }
    if (weights == 0) return;
    for (int32_t plane = 0; plane < image.planes; ++plane) {
        image.At(x, y, plane) = static_cast<Sample>(sums[plane] / weights);
    }
}

}  // namespace

template <class Sample>
bool FillDefects(const Rows<Sample>& image, const Rows<uint8_t>& labels, int32_t window,
                 const PassProgress& progress) {
    constexpr size_t kPixelsTogether = 1 << 20;
    const int32_t reach = std::clamp(window / 2, 1, kLargestReach);
    const std::vector<uint32_t> defects = OrderDefects(labels, reach);
    const auto width = static_cast<uint32_t>(labels.width);
    // Each pixel may take from the one before it, so they are filled one by one.
    for (size_t i = 0; i < defects.size(); ++i) {
        if (i % kPixelsTogether == 0 &&
            !progress.Step(static_cast<int64_t>(i), static_cast<int64_t>(defects.size()))) {
            return false;
        }
        const auto x = static_cast<int32_t>(defects[i] % width);
        const auto y = static_cast<int32_t>(defects[i] / width);
        FillPixel(image, labels, x, y, reach);
        labels.Row(y)[x] = kCleanPixel;
    }
    return progress.Step(1, 1);
}

template bool FillDefects(const Rows<uint8_t>&, const Rows<uint8_t>&, int32_t, const PassProgress&);
template bool FillDefects(const Rows<uint16_t>&, const Rows<uint8_t>&, int32_t,
                          const PassProgress&);

}  // namespace qm
