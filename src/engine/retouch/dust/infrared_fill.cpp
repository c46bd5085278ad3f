#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "engine/retouch/dust/infrared_repair.h"

namespace qm {
namespace {

constexpr int kNeighbours = 8;
constexpr uint8_t kWaiting = 255;  // hidden, and in the list of those that come next

bool IsToFill(uint8_t state) { return NeedsFilling(state) || state == kWaiting; }

// Calls `take(x, y)` for the neighbours inside the image.
template <class Take>
void ForNeighbours(const Rows<uint8_t>& states, int32_t x, int32_t y, const Take& take) {
    for (int32_t row = std::max(y - 1, 0); row <= std::min(y + 1, states.count - 1); ++row) {
        for (int32_t column = std::max(x - 1, 0); column <= std::min(x + 1, states.width - 1);
             ++column) {
            if (row != y || column != x) take(column, row);
        }
    }
}

// In holes, small changes are made only in part, so that their middle stays a little alive.
template <class Sample>
double ShareOfChange(double change) {
    constexpr int kFullChange = 80 * (sizeof(Sample) == 2 ? 256 : 1);
    const double size = std::floor(std::abs(change) + 1);
    return size < kFullChange ? size / kFullChange : 1;
}

template <class Sample>
void FillPixel(const Rows<Sample>& image, const Rows<uint8_t>& states, int32_t x, int32_t y,
               bool isInHole) {
    uint32_t count = 0;
    std::array<uint32_t, 3> sums{};
    ForNeighbours(states, x, y, [&](int32_t column, int32_t row) {
        const uint8_t state = states.At(column, row);
        if (IsToFill(state) || state == kOutsideArea) return;
        ++count;
        for (int32_t plane = 0; plane < image.planes; ++plane) {
            sums[plane] += image.At(column, row, plane);
        }
    });
    if (count == 0) return;
    double change = 0;
    for (int32_t plane = 0; plane < image.planes; ++plane) {
        uint32_t& sum = sums[plane];
        sum /= count;
        change += (double(sum) - image.At(x, y, plane)) / image.planes;
    }
    const double share = isInHole ? ShareOfChange<Sample>(change) : 1;
    for (int32_t plane = 0; plane < image.planes; ++plane) {
        Sample& sample = image.At(x, y, plane);
        const double filled = sums[plane];
        sample = static_cast<Sample>((filled - sample) * share + sample);
    }
}

class PixelList {
 public:
    explicit PixelList(int32_t width) : m_width(static_cast<uint32_t>(width)) {}
    void Add(int32_t x, int32_t y) {
        m_pixels.push_back(static_cast<uint32_t>(y) * m_width + static_cast<uint32_t>(x));
    }
    template <class Take>
    void ForEach(const Take& take) const {
        for (const uint32_t pixel : m_pixels) {
            take(static_cast<int32_t>(pixel % m_width), static_cast<int32_t>(pixel / m_width));
        }
    }
    size_t Size() const { return m_pixels.size(); }

 private:
    uint32_t m_width;
    std::vector<uint32_t> m_pixels;  // fits for 65,535 pixels a side
};

}  // namespace

template <class Sample>
bool FillHiddenPixels(const Rows<Sample>& image, const Rows<uint8_t>& states,
                      const PassProgress& progress) {
    // By the number of neighbours that aren't hidden; those without any wait for their ring.
    std::vector<PixelList> levels(kNeighbours + 1, PixelList(states.width));
    bool hasSources = false;
    for (int32_t y = 0; y < states.count; ++y) {
        const uint8_t* row = states.Row(y);
        for (int32_t x = 0; x < states.width; ++x) {
            if (!NeedsFilling(row[x])) {
                hasSources |= row[x] != kOutsideArea;
                continue;
            }
            size_t clean = 0;
            ForNeighbours(states, x, y, [&](int32_t column, int32_t neighbour) {
                clean += !NeedsFilling(states.At(column, neighbour));
            });
            levels[clean].Add(x, y);
        }
    }
    const size_t hiddenInHoles = levels[0].Size();
    size_t filledInHoles = 0;

    // Pixels of one level don't help each other, only the next levels.
    const auto fill = [&](const PixelList& pixels, bool isInHole) {
        pixels.ForEach([&](int32_t x, int32_t y) { FillPixel(image, states, x, y, isInHole); });
        pixels.ForEach([&](int32_t x, int32_t y) { states.At(x, y) = kCleanFilm; });
    };
    PixelList filled(states.width);
    for (size_t level = kNeighbours; level > 0; --level) {
        fill(levels[level], false);
        levels[level].ForEach([&](int32_t x, int32_t y) { filled.Add(x, y); });
        if (!progress.Step(static_cast<int64_t>(kNeighbours - level), 2 * kNeighbours))
            return false;
    }
    // What is left lies in larger holes. Each ring is next to the one before it.
    while (hasSources && filled.Size() > 0 && filledInHoles < hiddenInHoles) {
        PixelList ring(states.width);
        filled.ForEach([&](int32_t x, int32_t y) {
            ForNeighbours(states, x, y, [&](int32_t column, int32_t row) {
                uint8_t& state = states.At(column, row);
                if (!NeedsFilling(state)) return;
                state = kWaiting;
                ring.Add(column, row);
            });
        });
        fill(ring, true);
        filledInHoles += ring.Size();
        filled = std::move(ring);
        if (!progress.Step(static_cast<int64_t>(hiddenInHoles + filledInHoles),
                           static_cast<int64_t>(2 * hiddenInHoles))) {
            return false;
        }
    }
    return true;
}

template bool FillHiddenPixels(const Rows<uint8_t>&, const Rows<uint8_t>&, const PassProgress&);
template bool FillHiddenPixels(const Rows<uint16_t>&, const Rows<uint8_t>&, const PassProgress&);

}  // namespace qm
