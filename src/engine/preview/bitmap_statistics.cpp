#include "engine/preview/bitmap_statistics.h"

#include <algorithm>
#include <cmath>

#include "engine/color/pixel_layout.h"
#include "engine/selective/grey_conversion.h"

namespace qm {
namespace {

struct Pixel {
    uint8_t red;
    uint8_t green;
    uint8_t blue;
    int Sum() const { return red + green + blue; }
};

// Calls `visit(row, x, y)` for the pixels of each row that belong to the place.
template <class Visit>
void ForSpans(const PackedDib& dib, const FramePixels& place, const Visit& visit) {
    const Rows<const uint8_t> rows = GetDibRows(dib);
    if (!rows.data) return;
    const RECT& bounds = place.Bounds();
    const int32_t bottom = std::min(bounds.bottom, rows.count);
    for (int32_t y = std::max(bounds.top, 0); y < bottom; ++y) {
        const FramePixels::Span span = place.Row(y);
        const int32_t first = std::max(span.first, 0);
        const int32_t last = std::min(span.last, rows.width);
        if (first < last) visit(CutRow(rows, y, first, last - first), first, y);
    }
}

template <class Visit>
void ForPixels(const PackedDib& dib, const FramePixels& place, const Visit& visit) {
    ForSpans(dib, place, [&](const Rows<const uint8_t>& row, int32_t first, int32_t y) {
        for (int32_t x = 0; x < row.width; ++x) {
            visit(Pixel{row.At(x, 0, 0), row.At(x, 0, 1), row.At(x, 0, 2)}, first + x, y);
        }
    });
}

std::shared_ptr<const GreyConversion> Grey() {
    static const auto kMean =
        std::make_shared<const GreyConversion>(GreyConversionSettings{.mode = 0});
    const auto current = CurrentGreyConversion();
    return current ? current : kMean;
}

template <class Sample>
std::vector<Sample> MakeGreyRow(const GreyConversion& conversion, const Rows<const Sample>& row) {
    std::vector<Sample> grey(row.width);
    conversion.Apply(row, PlanarRows(grey.data(), row.width, 1, 1));
    return grey;
}

// The secondary colours lie between the primary ones: red, yellow, green, cyan, blue, magenta.
int FindHueSector(const Pixel& pixel) {
    const std::array<int, 3> samples{pixel.red, pixel.green, pixel.blue};
    const auto largest = std::max_element(samples.begin(), samples.end()) - samples.begin();
    const auto smallest = std::min_element(samples.begin(), samples.end()) - samples.begin();
    const bool isPrimary = 2 * pixel.Sum() < 3 * (samples[largest] + samples[smallest]);
    return static_cast<int>(isPrimary ? 2 * largest : (2 * smallest + 3) % kHueSectors);
}

}  // namespace

LevelHistograms CountDibRectHistograms(const PackedDib& dib, const FramePixels& place) {
    LevelHistograms histograms;
    auto& counts = histograms.counts;
    const auto grey = Grey();
    // Steps below the 8 bits keep the grey values from gathering on a few levels.
    constexpr int kSteps = 16;
    int step = kSteps - 1;
    std::vector<uint16_t> wide;
    ForSpans(dib, place, [&](const Rows<const uint8_t>& row, int32_t, int32_t) {
        wide.resize(size_t{3} * row.width);
        const Rows<uint16_t> wideRow = PlanarRows(wide.data(), row.width, 1, 3);
        for (int32_t x = 0; x < row.width; ++x) {
            const Pixel pixel{row.At(x, 0, 0), row.At(x, 0, 1), row.At(x, 0, 2)};
            ++counts[LevelHistograms::kRed][pixel.red];
            ++counts[LevelHistograms::kGreen][pixel.green];
            ++counts[LevelHistograms::kBlue][pixel.blue];
            ++counts[LevelHistograms::kMean][pixel.Sum() / 3];
            for (int c = 0; c < 3; ++c) {
                wideRow.At(x, 0, c) = static_cast<uint16_t>(row.At(x, 0, c) * 256 + step * kSteps);
            }
            step = (step + kSteps - 1) % kSteps;
        }
        for (const uint16_t level : MakeGreyRow<uint16_t>(*grey, wideRow)) {
            ++counts[LevelHistograms::kGrey][level / 256];
        }
    });
    return histograms;
}

HueSectorHistograms CountDibRectChromaHistograms(const PackedDib& dib, const FramePixels& place) {
    HueSectorHistograms histograms;
    ForPixels(dib, place, [&](const Pixel& pixel, int32_t, int32_t) {
        const int sum = pixel.Sum();
        const auto square = [&](int sample) { return (3 * sample - sum) * (3 * sample - sum); };
        const double chroma =
            std::sqrt(double(square(pixel.red) + square(pixel.green) + square(pixel.blue)));
        const int sector = FindHueSector(pixel);
        const auto bin = std::min(static_cast<size_t>(chroma * 256 / 768), size_t{255});
        ++histograms.counts[sector][bin];
        ++histograms.pixels[sector];
    });
    return histograms;
}

std::array<uint8_t, 3> AverageDibRectColorInRange(const PackedDib& dib, const FramePixels& place,
                                                  int low, int high, bool byGreyValue) {
    const auto grey = Grey();
    std::array<int64_t, 3> sums{};
    int64_t count = 0;
    ForSpans(dib, place, [&](const Rows<const uint8_t>& row, int32_t, int32_t) {
        std::vector<uint8_t> levels;
        if (byGreyValue) levels = MakeGreyRow(*grey, row);
        for (int32_t x = 0; x < row.width; ++x) {
            const Pixel pixel{row.At(x, 0, 0), row.At(x, 0, 1), row.At(x, 0, 2)};
            const int level = byGreyValue ? levels[x] : pixel.Sum() / 3;
            if (level < low || level > high) continue;
            sums[0] += pixel.red;
            sums[1] += pixel.green;
            sums[2] += pixel.blue;
            ++count;
        }
    });
    std::array<uint8_t, 3> means{};
    for (size_t c = 0; count > 0 && c < 3; ++c) {
        means[c] = static_cast<uint8_t>((sums[c] + count / 2) / count);
    }
    return means;
}

}  // namespace qm
