#include "engine/detect/strip_frames.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>
#include <vector>

#include "engine/detect/tone_measures.h"
#include "engine/image/row_views.h"

namespace qm {
namespace {

using Color = std::array<int, 3>;

Color PixelAt(const Rows<const uint8_t>& picture, int32_t x, int32_t y) {
    return {picture.At(x, y, 0), picture.At(x, y, 1), picture.At(x, y, 2)};
}

// Neither the holder nor the bare light.
bool IsBlackOrWhite(const Color& color) {
    const auto [darkest, brightest] = std::minmax_element(color.begin(), color.end());
    return *brightest < 10 || *darkest > 245;
}

// Sums over rectangles in the time of one. With a step of 2 only every second pixel of every second
// row counts, from the rectangle's first on.
class RectangleSums {
 public:
    template <class Value>
    RectangleSums(int32_t width, int32_t height, int32_t step, Value value)
        : m_stride(width + step), m_step(step), m_sums(size_t{1} * m_stride * (height + step)) {
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x)
                At(x, y) = value(x, y) + At(x - step, y) + At(x, y - step) - At(x - step, y - step);
    }
    int64_t Sum(int32_t x, int32_t y, const SIZE& size) const {
        const int32_t right = x + (size.cx - 1) / m_step * m_step;
        const int32_t bottom = y + (size.cy - 1) / m_step * m_step;
        return At(right, bottom) - At(x - m_step, bottom) - At(right, y - m_step) +
               At(x - m_step, y - m_step);
    }

 private:
    size_t Index(int32_t x, int32_t y) const {
        return static_cast<size_t>(ptrdiff_t{y + m_step} * m_stride + x + m_step);
    }
    int64_t& At(int32_t x, int32_t y) { return m_sums[Index(x, y)]; }
    const int64_t& At(int32_t x, int32_t y) const { return m_sums[Index(x, y)]; }

    int32_t m_stride;
    int32_t m_step;
    std::vector<int64_t> m_sums;
};

// Behind the holder and the light beside the film's end. The few grey pixels between these two are
// no film yet.
int32_t FindFilmStart(const Rows<const uint8_t>& strip) {
    constexpr int32_t kSoftEdge = 3;
    int32_t start = 0;
    for (int32_t x = 0; x < strip.width - 1 && x - start < kSoftEdge; ++x)
        if (IsBlackOrWhite(PixelAt(strip, x, strip.count / 2))) start = x + 1;
    return start;
}

// The unexposed film between two frames: the most uniform place of a strip. On negatives it is the
// brightest, and grain takes a share of the light: in tones, dense pictures have less of it.
struct FilmGap {
    int32_t x = -1;
    Color color{};
    double likeness = 0;  // squared distance of colours up to which a pixel counts as bare film
};

FilmGap FindFilmGap(const Rows<const uint8_t>& strip, int32_t first, int32_t last,
                    bool isNegative) {
    constexpr int kGapWidth = 3;
    const int32_t top = strip.count / 4;
    const int32_t rows = std::max(strip.count / 2, 1);
    struct ColumnSums {
        std::array<int64_t, 3> colors{};
        int64_t squares = 0;
    };
    std::vector<ColumnSums> columns;
    for (int32_t x = first; x < last + kGapWidth; ++x) {
        ColumnSums& sums = columns.emplace_back();
        for (int32_t y = top; y < top + rows; ++y) {
            const Color color = PixelAt(strip, x, y);
            for (size_t i = 0; i < 3; ++i) {
                sums.colors[i] += color[i];
                sums.squares += int64_t{color[i]} * color[i];
            }
        }
    }
    const double pixels = double(kGapWidth) * rows;
    FilmGap gap;
    double leastDeviation = 0;
    double leastUnevenness = 0;
    for (int32_t x = first; x <= last; ++x) {
        ColumnSums sums;
        for (int k = 0; k < kGapWidth; ++k) {
            const ColumnSums& column = columns[x - first + k];
            for (size_t i = 0; i < 3; ++i) sums.colors[i] += column.colors[i];
            sums.squares += column.squares;
        }
        auto deviation = static_cast<double>(sums.squares);
        for (const int64_t color : sums.colors) deviation -= double(color) * double(color) / pixels;
        const double unevenness =
            isNegative ? deviation / std::max(double(sums.squares), 1.0) : deviation;
        if (gap.x >= 0 && unevenness >= leastUnevenness) continue;
        leastUnevenness = unevenness;
        leastDeviation = deviation;
        gap.x = x;
        for (size_t i = 0; i < 3; ++i) gap.color[i] = static_cast<int>(sums.colors[i] / pixels);
    }
    // Measured for one pixel, so that neither grain nor resolution makes pictures look like film.
    constexpr double kLeastLikeness = 48;
    gap.likeness = std::max(kLeastLikeness, 6 * leastDeviation / pixels);
    return gap;
}

PointList QuadAt(int32_t x, int32_t y, const SIZE& size) {
    return MakeQuadFromRect({x, y, x + size.cx, y + size.cy});
}

// The place between the columns `first` and `end` where a window holds the smallest sum; nothing
// when none holds less than a pixel's worth for each of its pixels.
std::optional<POINT> FindLeast(const RectangleSums& sums, int32_t first, int32_t end,
                               int32_t height, const SIZE& window) {
    int64_t least = int64_t{window.cx} * window.cy;
    std::optional<POINT> best;
    for (int32_t x = first; x < end; ++x)
        for (int32_t y = 0; y <= height - window.cy; ++y) {
            const int64_t sum = sums.Sum(x, y, window);
            if (sum >= least) continue;
            least = sum;
            best = POINT{x, y};
        }
    return best;
}

// The colours of an area, spread over so many pixels.
Color AverageColor(const Rows<const uint8_t>& area, int64_t pixels) {
    Color mean;
    for (int plane = 0; plane < 3; ++plane) {
        int64_t sum = 0;
        for (int32_t y = 0; y < area.count; ++y)
            for (int32_t x = 0; x < area.width; ++x) sum += area.At(x, y, plane);
        mean[plane] = static_cast<int>(sum / pixels);
    }
    return mean;
}

// The most frequent tone of one colour along the edge of a mount.
int FindMountTone(const Rows<uint8_t>& mount, int plane) {
    const int32_t width = mount.width;
    const int32_t height = mount.count;
    const int32_t border = std::min({static_cast<int32_t>(0.03 * (width + height)), width, height});
    ToneHistogram histogram{};
    for (int32_t y = 0; y < border; ++y)
        for (int32_t i = 0; i < border; ++i) {
            ++histogram[mount.At(i, y, plane)];
            ++histogram[mount.At(width - 1 - i, y, plane)];
        }
    for (int32_t x = border + 1; x < width - border; ++x)
        for (int32_t i = 0; i < border; ++i) {
            ++histogram[mount.At(x, i, plane)];
            ++histogram[mount.At(x, height - 1 - i, plane)];
        }
    return static_cast<int>(std::max_element(histogram.begin(), histogram.end()) -
                            histogram.begin());
}

// Makes this tone 0, whether it is dark or bright, and spreads the others away from it.
void StretchTones(const Rows<uint8_t>& mount, int plane, int tone) {
    std::array<uint8_t, 256> stretched;
    for (int i = 0; i < 256; ++i)
        stretched[i] =
            static_cast<uint8_t>(std::clamp((i - tone) * 255 / (255 - 2 * tone), 0, 255));
    for (int32_t y = 0; y < mount.count; ++y)
        for (int32_t x = 0; x < mount.width; ++x)
            mount.At(x, y, plane) = stretched[mount.At(x, y, plane)];
}

}  // namespace

QuadList FindFramesInStrip(const Rows<const uint8_t>& strip, const SIZE& frame, bool isVertical,
                           bool isNegative) {
    if (isVertical) {
        QuadList frames =
            FindFramesInStrip(Transpose(strip), {frame.cy, frame.cx}, false, isNegative);
        for (PointList& quad : frames) {
            for (POINT& corner : quad) std::swap(corner.x, corner.y);
            std::swap(quad[1], quad[3]);
        }
        return frames;
    }

    const int32_t width = strip.width;
    const int32_t height = strip.count;
    const SIZE nominal{std::min(frame.cx, width), std::min(frame.cy, height)};
    if (nominal.cx < 1 || nominal.cy < 1) return {};
    int32_t start = FindFilmStart(strip);
    if (width - start < nominal.cx) return {};

    const int32_t lastGap = start + 2 * nominal.cx + 3 > width
                                ? width - 3
                                : start + static_cast<int32_t>(1.5 * nominal.cx) - 1;
    if (lastGap < start) return {};
    const FilmGap gap = FindFilmGap(strip, start, lastGap, isNegative);

    QuadList frames;
    if (gap.x - start < nominal.cx) {
        frames.push_back(QuadAt(start, (height - nominal.cy) / 2, {gap.x - start, nominal.cy}));
        start = gap.x;
    }

    // A pixel counts when it looks like bare film, and again when it is black or white.
    const RectangleSums emptiness(width, height, 1, [&](int32_t x, int32_t y) {
        const Color color = PixelAt(strip, x, y);
        int distance = 0;
        for (size_t i = 0; i < 3; ++i)
            distance += (color[i] - gap.color[i]) * (color[i] - gap.color[i]);
        return int{distance < gap.likeness} + int{IsBlackOrWhite(color)};
    });
    SIZE size = nominal;
    int32_t step = static_cast<int32_t>(0.3 * nominal.cx);
    while (start + step < width) {
        const bool isAtEnd = start + step + size.cx > width;
        if (isAtEnd) {
            step = width - start - size.cx;
            if (step < 5) {
                step = 5;
                size.cx = width - start - 5;
                if (size.cx < 1) break;
            }
        }
        const auto best = FindLeast(emptiness, start, start + step, height, size);
        if (!best) break;
        // Behind an unexposed picture the next one has only begun to show.
        if (!isAtEnd && best->x > start && best->x == start + step - 1) {
            start = best->x;
            continue;
        }
        start = best->x + size.cx;

        const PointList quad = QuadAt(best->x, best->y, size);
        const Rows<const uint8_t> picture = CutRows(strip, GetPolygonBounds(quad));
        if (!IsBlackOrWhite(AverageColor(picture, int64_t{nominal.cx} * nominal.cy)))
            frames.push_back(quad);
    }
    return frames;
}

PointList FindWindowInMount(const Rows<uint8_t>& mount, const SIZE& window, MountTone tone) {
    const int32_t width = mount.width;
    const int32_t height = mount.count;
    for (int plane = 0; plane < 3; ++plane) {
        const int own = FindMountTone(mount, plane);
        if (tone == MountTone::kDark ? own >= 128 : own <= 128) return {};
        StretchTones(mount, plane, own);
    }
    const RectangleSums brightness(width, height, 2, [&](int32_t x, int32_t y) {
        return mount.At(x, y, 0) + mount.At(x, y, 1) + mount.At(x, y, 2);
    });
    int64_t most = 0;
    PointList best = QuadAt(0, 0, window);
    for (const SIZE& size : {window, SIZE{window.cy, window.cx}}) {
        const int32_t marginX = (width - size.cx) / 4;
        const int32_t marginY = (height - size.cy) / 4;
        if (marginX < 0 || marginY < 0 || size.cx < 1 || size.cy < 1) continue;
        for (int32_t x = marginX; x < width - marginX - size.cx; ++x)
            for (int32_t y = marginY; y < height - marginY - size.cy; ++y) {
                const int64_t sum = brightness.Sum(x, y, size);
                if (sum <= most) continue;
                most = sum;
                best = QuadAt(x, y, size);
            }
    }
    return best;
}

}  // namespace qm
