/*
 * Answers questions about a preview's 16-bit samples in a single pass or two over the pixels of a
 * frame, keeping no results between calls. `DeepRows` supplies the samples, or nothing for an
 * empty or 8-bit picture, and `ForPixels` hands over those that `FramePixels` counts to the frame.
 * `FindLevels` is the core of the level measurements: `BandMask` marks bluish bands, `StandOut`
 * decides whether they are left out, and a count per level is then searched from both ends.
 * `MeasureFrameMinMax` and `MeasureFrameWhiteBlack` build on it, and histograms can be stretched
 * by the former.
 */
#include "engine/preview/preview_levels.h"

#include <algorithm>
#include <cmath>

#include "engine/base/geometry/rects.h"
#include "engine/frames/image_job.h"
#include "engine/preview/frame_pixels.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_picture.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/final_tone.h"

namespace qm {
namespace {

constexpr size_t kLevels = 65536;

std::optional<Rows<const uint16_t>> DeepRows(
    const PreviewPicture& picture = CurrentPreviewPicture()) {
    if (!picture || !picture.IsDeep()) return std::nullopt;
    return picture.rows.As<uint16_t>();
}

// Without a frame the inset has no effect: the whole area of the preview is taken.
FramePixels FindPixels(const FrameSettings* frame, int insetPercent = 0) {
    const PreviewGeometry preview = GetPreviewGeometry();
    return frame ? FramePixels(*frame, preview, insetPercent) : FramePixels(preview.area);
}

// Positions serve directly as indices into `rows`, so `place` must belong to a preview of the same
// size. `visit` gets them too, because the band mask is asked by position.
template <class Visit>
void ForPixels(const Rows<const uint16_t>& rows, const FramePixels& place, const Visit& visit) {
    const RECT& bounds = place.Bounds();
    for (int32_t y = bounds.top; y < bounds.bottom; ++y) {
        const FramePixels::Span span = place.Row(y);
        for (int32_t x = span.first; x < span.last; ++x) {
            visit(DeepColor{rows.At(x, y, 0), rows.At(x, y, 1), rows.At(x, y, 2)}, x, y);
        }
    }
}

// Marks pixels that belong to bluish bands across the picture.
class BandMask {
 public:
    // The mask covers the whole picture, so the part of a band outside the frame helps to
    // recognize it. Runs are found in both directions before any are joined, since joining changes
    // the marks.
    explicit BandMask(const Rows<const uint16_t>& rows)
        : m_width(rows.width), m_height(rows.count), m_marks(size_t{1} * m_width * m_height) {
        for (int32_t y = 0; y < m_height; ++y) {
            for (int32_t x = 0; x < m_width; ++x) {
                // Marking the neighbours as well closes gaps of up to two pixels between bluish
                // ones, so that noise doesn't break a band into short runs.
                if (rows.At(x, y, 0) < rows.At(x, y, 2)) MarkAround(x, y);
            }
        }
        const Lines lines[] = {{m_marks.data(), m_height, m_width, m_width, 1},
                               {m_marks.data(), m_width, m_height, 1, m_width}};
        std::vector<Run> runs[2];
        int32_t longest[2];
        for (int i = 0; i < 2; ++i) {
            runs[i] = FindRuns(lines[i]);
            // Each line has a run, if only an empty one, so there is a longest one as long as the
            // picture has a row and a column.
            longest[i] = std::max_element(runs[i].begin(), runs[i].end(), IsShorter)->Length();
        }
        // Bands are joined in one direction only, that of the longest run: 900 pixels along a
        // column win over 600 along a row. Equal lengths go to the rows.
        const int chosen = longest[1] > longest[0] ? 1 : 0;
        JoinRuns(lines[chosen], runs[chosen]);
    }

    bool IsMarked(int32_t x, int32_t y) const { return m_marks[size_t{1} * y * m_width + x] != 0; }

 private:
    // Rows or columns of the mask.
    struct Lines {
        uint8_t* marks;
        int32_t count;
        int32_t length;
        // For rows the line step is the width and the step 1; for columns they are swapped, so
        // that one search serves both directions.
        ptrdiff_t lineStep;
        ptrdiff_t step;
        uint8_t& At(int32_t line, int32_t i) const { return marks[line * lineStep + i * step]; }
    };
    // `last` is the position after the run; a run with equal ends is empty.
    struct Run {
        int32_t first = 0;
        int32_t last = 0;
        int32_t Length() const { return last - first; }
    };
    static bool IsShorter(const Run& a, const Run& b) { return a.Length() < b.Length(); }

    void MarkAround(int32_t x, int32_t y) {
        for (int32_t row = std::max(y - 1, 0); row <= std::min(y + 1, m_height - 1); ++row) {
            for (int32_t i = std::max(x - 1, 0); i <= std::min(x + 1, m_width - 1); ++i) {
                m_marks[size_t{1} * row * m_width + i] = 1;
            }
        }
    }

    // Finds the longest run of marks in each line, the first one when several are equally long.
    // Lines without marks keep an empty run.
    static std::vector<Run> FindRuns(const Lines& lines) {
        std::vector<Run> runs(lines.count);
        for (int32_t line = 0; line < lines.count; ++line) {
            for (int32_t i = 0; i < lines.length;) {
                Run run{i, i};
                while (run.last < lines.length && lines.At(line, run.last) != 0) ++run.last;
                if (IsShorter(runs[line], run)) runs[line] = run;
                // The pixel at `run.last` is unmarked or past the end, so the search can go on
                // behind it. This also moves it forward after an empty run.
                i = run.last + 1;
            }
        }
        return runs;
    }

    // A band that gets narrower keeps its width.
    static void JoinRuns(const Lines& lines, std::vector<Run>& runs) {
        // Each run is joined with the already widened one before it, so width is handed on from
        // line to line: 0 to 10 followed by 2 to 6 becomes 0 to 10 again. Pixels between two runs
        // that don't touch are marked too. A line without marks ends the band, and the next one
        // starts afresh.
        for (int32_t line = 1; line < lines.count; ++line) {
            Run& run = runs[line];
            const Run& before = runs[line - 1];
            if (run.Length() == 0 || before.Length() == 0) continue;
            run = {std::min(run.first, before.first), std::max(run.last, before.last)};
            for (int32_t i = run.first; i < run.last; ++i) lines.At(line, i) = 1;
        }
    }

    int32_t m_width;
    int32_t m_height;
    std::vector<uint8_t> m_marks;
};

using LevelCounts = std::array<std::vector<int64_t>, 3>;

// Gives the first level at which more than `leftOut` samples have been passed. With 3 samples at
// level 10, 4 at level 20 and 5 left out, the sums are 3 and 7, so it is 20. With nothing left out
// it is the lowest level that occurs.
uint16_t FindLow(const std::vector<int64_t>& counts, double leftOut) {
    double sum = 0;
    for (size_t level = 0; level < kLevels; ++level) {
        sum += static_cast<double>(counts[level]);
        if (sum > leftOut) return static_cast<uint16_t>(level);
    }
    return kLevels - 1;
}

// The same from the bright end. When nothing was counted this gives 0 and `FindLow` 65535, so the
// low lies above the high.
uint16_t FindHigh(const std::vector<int64_t>& counts, double leftOut) {
    double sum = 0;
    for (size_t level = kLevels; level-- > 0;) {
        sum += static_cast<double>(counts[level]);
        if (sum > leftOut) return static_cast<uint16_t>(level);
    }
    return 0;
}

// Bands are the bare light beside a film whose own base is orange. Film for black and white has no
// such base: bluish pixels lie anywhere in it and belong to the picture.
bool StandOut(const BandMask& bands, const Rows<const uint16_t>& rows, const FramePixels& place) {
    constexpr double kLeastOrange = 1.1;  // red for each blue
    int64_t marked = 0;
    int64_t others = 0;
    double red = 0;
    double blue = 0;
    ForPixels(rows, place, [&](const DeepColor& pixel, int32_t x, int32_t y) {
        if (bands.IsMarked(x, y)) {
            ++marked;
            return;
        }
        ++others;
        red += pixel[0];
        blue += pixel[2];
    });
    // Both conditions must hold: the marks are the smaller part of the frame, and the rest is
    // orange. Sums suffice, as red and blue come from the same pixels: means of 30000 and 27000
    // pass, because 1.1 times 27000 is 29700.
    return others > marked && red > kLeastOrange * blue;
}

// Needs two passes, since whether marked pixels count is only known once the whole frame has been
// looked at.
ChannelLevels FindLevels(const Rows<const uint16_t>& rows, const FramePixels& place,
                         LevelFractions leftOut) {
    const BandMask bands(rows);
    const bool leavesBandsOut = StandOut(bands, rows, place);
    LevelCounts counts;
    for (auto& channel : counts) channel.resize(kLevels);
    int64_t pixels = 0;
    ForPixels(rows, place, [&](const DeepColor& pixel, int32_t x, int32_t y) {
        if (leavesBandsOut && bands.IsMarked(x, y)) return;
        for (size_t c = 0; c < 3; ++c) ++counts[c][pixel[c]];
        ++pixels;
    });
    // The fractions are those of all samples, whatever their channel.
    const double samples = 3.0 * static_cast<double>(pixels);
    ChannelLevels levels;
    for (size_t c = 0; c < 3; ++c) {
        // The limit comes from three channels but is applied to each one: of 1000 pixels, a
        // fraction of 0.01 leaves out up to 30 of a channel's 1000 samples. Fractions must
        // therefore stay below a third, or no level exceeds the limit.
        levels.lows[c] = FindLow(counts[c], leftOut.dark * samples);
        levels.highs[c] = FindHigh(counts[c], leftOut.bright * samples);
    }
    return levels;
}

}  // namespace

bool IsWholeFrameShown(const FrameSettings& frame, const PreviewGeometry& preview) {
    return IsRectInside(ImageRectToPreviewRect(preview.Unturned(), frame.frameRect), preview.area);
}

std::optional<ChannelLevels> MeasureFrameMinMax(const FrameSettings* frame, LevelFractions leftOut,
                                                int insetPercent) {
    const auto rows = DeepRows();
    if (!rows || (frame && !IsWholeFrameShown(*frame, GetPreviewGeometry()))) return std::nullopt;
    return FindLevels(*rows, FindPixels(frame, insetPercent), leftOut);
}

// Returns black for both places when no pixel lies within the levels, as `extremes` then keeps its
// initial values.
std::optional<PreviewExtremes> FindPreviewExtremes(const FrameSettings* frame,
                                                   const ChannelLevels& levels) {
    const auto rows = DeepRows();
    const FramePixels place = FindPixels(frame);
    if (!rows || place.IsEmpty()) return std::nullopt;
    PreviewExtremes extremes;
    std::optional<double> smallest;
    std::optional<double> largest;
    ForPixels(*rows, place, [&](const DeepColor& pixel, int32_t, int32_t) {
        double sum = 0;
        for (size_t c = 0; c < 3; ++c) {
            const double range = levels.highs[c] - levels.lows[c];
            // With levels from 1000 to 3000 a sample of 2000 gives 0.5. A channel without range
            // gives -1, which drops every pixel.
            const double part = range != 0 ? (pixel[c] - levels.lows[c]) / range : -1;
            // Leaves only this pixel out; one channel outside its levels is enough.
            if (part < 0 || part > 1) return;
            sum += part;
        }
        if (!smallest || sum < *smallest) {
            smallest = sum;
            extremes.darkest = pixel;
        }
        if (!largest || sum > *largest) {
            largest = sum;
            extremes.brightest = pixel;
        }
    });
    return extremes;
}

std::optional<PreviewHistograms> BuildPreviewHistograms(const FrameSettings* frame,
                                                        const PreviewHistogramOptions& options) {
    const auto rows = DeepRows();
    if (!rows || options.bins < 1) return std::nullopt;
    std::optional<ChannelLevels> levels;
    if (options.stretches) levels = MeasureFrameMinMax(frame);
    // When the levels can't be measured, as for a frame that is shown in part, the histogram
    // covers the full range instead of failing.
    if (!levels) levels = ChannelLevels();

    // What becomes of each sample: its place between the lowest and the highest bin.
    std::array<std::vector<float>, 3> places;
    // A table for each channel spares a power for every pixel.
    for (size_t c = 0; c < 3; ++c) {
        const auto curve = [&](double level) {
            return options.gamma != 1 && options.gamma > 0
                       ? std::pow(level / 65535, 1 / options.gamma)
                       : level / 65535;
        };
        // The ends go through the same curve as the samples, so the lowest level lands at 0 and
        // the highest at 1 whatever the gamma. Without gamma, ends of 13107 and 52428 are 0.2 and
        // 0.8, and level 26214 becomes (0.4 - 0.2) / 0.6, a third.
        const double low = curve(levels->lows[c]);
        const double range = curve(levels->highs[c]) - low;
        places[c].resize(kLevels);
        for (size_t level = 0; level < kLevels; ++level) {
            double value = curve(static_cast<double>(level));
            if (range > 0) value = (value - low) / range;
            // Samples beyond the ends go into the outermost bins. Without the limits `count` would
            // write outside of the histogram.
            places[c][level] = static_cast<float>(std::clamp(value, 0.0, 1.0));
        }
    }
    PreviewHistograms result;
    for (auto* histogram : {&result.average, &result.red, &result.green, &result.blue}) {
        histogram->resize(options.bins);
    }
    const auto count = [&](std::vector<int32_t>& histogram, float value) {
        // Rounds to the nearest bin: with 256 bins a third gives 85, or 170 when reversed.
        const auto bin = static_cast<size_t>(value * static_cast<float>(options.bins - 1) + 0.5F);
        ++histogram[options.isReversed ? options.bins - 1 - bin : bin];
    };
    ForPixels(*rows, FindPixels(frame), [&](const DeepColor& pixel, int32_t, int32_t) {
        const float red = places[0][pixel[0]];
        const float green = places[1][pixel[1]];
        const float blue = places[2][pixel[2]];
        count(result.red, red);
        count(result.green, green);
        count(result.blue, blue);
        // The mean is taken after curve and stretching, so it is not the place of the mean sample.
        count(result.average, (red + green + blue) / 3);
        ++result.pixels;
    });
    return result;
}

std::optional<std::array<float, 8>> MeasureFrameWhiteBlack(const PreviewPicture& picture,
                                                           const PreviewGeometry& geometry,
                                                           const FrameSettings& frame,
                                                           double darkFraction) {
    const GeneralSettings& settings = gGeneralSettings;
    const auto rows = DeepRows(picture);
    if (!rows || !IsWholeFrameShown(frame, geometry)) return std::nullopt;
    const FramePixels place(frame, geometry, settings.autoAutoFrameInset);
    // Without pixels `FindLevels` would give lows of 65535 and highs of 0.
    if (place.IsEmpty()) return std::nullopt;
    // Nothing is left out at the bright end, so a single bright pixel sets the high.
    const ChannelLevels levels = FindLevels(*rows, place, {.dark = darkFraction});
    std::array<float, 8> film{};
    for (size_t c = 0; c < 3; ++c) {
        // The first two values are kept for the master; red starts at 2, green at 4 and blue at 6.
        film[2 * c + 2] = static_cast<float>(levels.lows[c] / 65535.0);
        film[2 * c + 3] = static_cast<float>(levels.highs[c] / 65535.0);
    }
    // With a filter the master is that channel's own pair, for 2 the values at 4 and 5, and no
    // gamma is needed.
    if (const int channel = settings.specialColourFilter; channel >= 1 && channel <= 3) {
        std::copy_n(film.begin() + 2 * channel, 2, film.begin());
        return film;
    }
    constexpr double kLowestGamma = 0.1;
    const double gamma = GetCurrentGamma(settings, DescribeTonePicture(JobSource{.isDeep = true}));
    if (gamma <= kLowestGamma) return std::nullopt;
    for (size_t i = 0; i < 2; ++i) {
        // The master is the mean of the channels as encoded with the gamma, converted back. With a
        // gamma of 2, lows of 0.04, 0.09 and 0.16 become 0.2, 0.3 and 0.4; their mean of 0.3 gives
        // 0.09.
        double encoded = 0;
        for (size_t c = 1; c <= 3; ++c) encoded += std::pow(double(film[2 * c + i]), 1 / gamma);
        film[i] = static_cast<float>(std::pow(encoded / 3, gamma));
    }
    return film;
}

std::optional<ChannelAverages> MeasurePreviewArea(const DoubleRect& area,
                                                  const AverageOptions& options) {
    const auto rows = DeepRows(UndevelopedPreviewPicture());
    if (!rows) return std::nullopt;
    FrameSettings frame;
    frame.frameRect = area;
    const FramePixels place = FindPixels(&frame);
    if (place.IsEmpty()) return std::nullopt;
    // Measures the whole rectangle around the area's pixels, not the single spans.
    return MeasureChannelAverages(CutRows(*rows, place.Bounds()), options);
}

std::optional<std::vector<ChannelAverages>> MeasurePreviewGrid(const DoubleRect& area, int columns,
                                                               int rows, double marginX,
                                                               double marginY) {
    if (columns < 1 || rows < 1 || marginX >= 1 || marginY >= 1) return std::nullopt;
    const double width = area.width / columns;
    const double height = area.height / rows;
    std::vector<ChannelAverages> cells;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            // Half of the margin is left out on each side. For cells 2 inches wide and a margin of
            // 0.2, the second column is measured from 2.2 to 3.8 inches.
            const auto cell = MeasurePreviewArea({area.x + (marginX / 2 + column) * width,
                                                  area.y + (marginY / 2 + row) * height,
                                                  (1 - marginX) * width, (1 - marginY) * height});
            // One cell that can't be measured voids the grid, so a result always has columns times
            // rows entries.
            if (!cell || cell->pixels == 0) return std::nullopt;
            cells.push_back(*cell);
        }
    }
    return cells;
}

}  // namespace qm
