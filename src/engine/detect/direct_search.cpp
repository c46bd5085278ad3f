/*
 * Finds film frames in a grey scan by brightness, in two ways. `SearchFramesDirect` expects a
 * single frame: it measures the dark border and lays a frame of the format's size against it.
 * `SearchFrames35mm` takes a strip, cuts it into runs of columns that hold a tone, fits evenly
 * spaced gaps to each run and puts a frame between neighbouring gaps. The strip has to lie along
 * the rows, so an upright one is transposed and its corners are swapped back. Gaps are modelled in
 * millimetres and become pixels when they are placed.
 */
#include "engine/detect/direct_search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <utility>

#include "engine/image/row_views.h"

namespace qm {
namespace {

// The corners go row by row: top left, top right, bottom left, bottom right. The swap at the end
// of an upright search relies on this order.
FilmFrameQuad MakeQuad(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return {{{{left, top}, {right, top}, {left, bottom}, {right, bottom}}}};
}

// How far the dark border reaches in from the left and the right side.
struct Border {
    int32_t width = 0;
    bool endsLeft = false;  // the picture began at the left side first
};

// A column belongs to the border while the middle `span` pixels of it and of all before it are at
// most as bright as `limit`.
Border MeasureBorder(const Rows<const uint8_t>& grey, int32_t span, double limit) {
    // Of 1000 rows and a span of 600 these are rows 200 to 799. A span larger than the picture
    // takes whole columns.
    const int32_t top = std::max((grey.count - span) / 2, 0);
    const int32_t bottom = std::min((grey.count - span) / 2 + span, grey.count);
    const auto isPicture = [&](int32_t x) {
        int64_t sum = 0;
        for (int32_t y = top; y < bottom; ++y) sum += grey.At(x, y);
        // Multiplying the limit by the number of rows saves dividing each sum.
        return double(sum) > limit * (bottom - top);
    };
    // Both sides move inwards together, so the width is that of the narrower border, and the left
    // side wins a tie. A picture that is dark throughout gives half its width.
    for (int32_t i = 0; i < grey.width / 2; ++i) {
        if (isPicture(i)) return {i, true};
        if (isPicture(grey.width - 1 - i)) return {i, false};
    }
    return {grey.width / 2, false};
}

struct Margins {
    int32_t before = 0;
    int32_t behind = 0;
};
// A frame of `frame` pixels lies on the border when that ends near where it would for a frame in
// the middle.
Margins PlaceFrame(int32_t length, double frame, const Border& border, double millimetre) {
    constexpr double kNear = 4;  // mm
    const double middle = (length - frame) / 2;
    // With 10 pixels to the millimetre, a length of 1000 and a frame of 900, the middle leaves 50
    // on each side. A border of 70 is within 40 of that, so the margins are 70 and 30, the 70 on
    // the side where the picture began. A border of 95 is too far off, and the frame goes to the
    // middle. Frames longer than the picture get negative margins.
    if (std::abs(border.width - middle) >= kNear * millimetre)
        return {RoundToPixel(middle), RoundToPixel(middle)};
    const Margins margins{border.width, RoundToPixel(length - frame - border.width)};
    return border.endsLeft ? margins : Margins{margins.behind, margins.before};
}

// The mean tone (0 ... 1) of each column of a strip that lies along the rows. Columns that hold
// nothing but bare light have none.
class StripProfile {
 public:
    explicit StripProfile(const Rows<const uint8_t>& strip)
        : m_tones(strip.width), m_hasTone(m_tones.size()), m_sums(m_tones.size() + 1) {
        constexpr int kBareLight = 230;
        for (int32_t x = 0; x < strip.width; ++x) {
            int64_t sum = 0;
            int64_t count = 0;
            for (int32_t y = Top(strip); y < Bottom(strip); ++y) {
                const int tone = strip.At(x, y);
                if (tone >= kBareLight) continue;
                sum += tone;
                ++count;
            }
            const auto i = static_cast<size_t>(x);
            m_hasTone[i] = count > 0;
            // Bare light is left out of both sum and count, so a column that is partly bare has
            // the mean of its remaining pixels.
            if (count > 0) m_tones[i] = double(sum) / (double(count) * 255);
            // Running sums with a leading 0: entry i is the sum of the first i tones. `Mean` needs
            // just two of them however wide the range, which matters to `FitGaps` with its 143420
            // models for each run.
            m_sums[i + 1] = m_sums[i] + m_tones[i];
        }
    }
    // The rows that are measured: the middle 60 %, without the perforation.
    static int32_t Top(const Rows<const uint8_t>& strip) {
        // Rounded up here and down at the bottom, whose row is no longer included: 99 rows give 20
        // to 78. A strip of a single row has no measured rows and so no tones.
        return static_cast<int32_t>(std::ceil(0.2 * strip.count));
    }
    static int32_t Bottom(const Rows<const uint8_t>& strip) {
        return static_cast<int32_t>(0.8 * strip.count);
    }

    int32_t Length() const { return static_cast<int32_t>(m_tones.size()); }
    // Answers false beyond both ends, which is what stops the walk along a run at the last column.
    bool HasTone(int32_t x) const { return x >= 0 && x < Length() && m_hasTone[x]; }
    // Columns without a tone and those beyond the strip count as 0.
    double Mean(int32_t first, int32_t last) const {
        // Both ends belong to the range, and columns outside still count in the divisor: over
        // columns -1 and 0, a tone of 0.5 in column 0 gives 0.25.
        const auto sumUpTo = [&](int32_t x) { return m_sums[std::clamp(x, 0, Length())]; };
        return (sumUpTo(last + 1) - sumUpTo(first)) / (last - first + 1);
    }

 private:
    // Has to stay the first member: the constructor takes the sizes of the other two from it, and
    // members are initialised in the order of declaration.
    std::vector<double> m_tones;
    std::vector<bool> m_hasTone;
    std::vector<double> m_sums;
};

struct Span {
    int32_t first = 0;
    int32_t last = 0;
};

// Gaps of one breadth at one distance from each other, in millimetres.
struct GapModel {
    double offset = 0;  // of the gap before the first frame
    double pitch = 0;
    double breadth = 0;
    double cost = std::numeric_limits<double>::infinity();
    bool areBright = false;

    Span Place(int gap, double millimetre) const {
        // Rounds inwards, to pixels within the gap. With 10 pixels to the millimetre, a middle of
        // 38 mm and a breadth of 0.5 mm give 378 to 382. At low resolutions a narrow gap may hold
        // no pixel, and then `last` is smaller than `first`.
        const double middle = offset + gap * pitch;
        return {static_cast<int32_t>(std::ceil((middle - breadth / 2) * millimetre)),
                static_cast<int32_t>((middle + breadth / 2) * millimetre)};
    }
};

// The darkest and the brightest tone of the pictures.
struct ToneRange {
    // The range starts inside out, so that the first pixel sets both ends.
    double low = 1;
    double high = 0;
    // How much a tone differs from that of gaps, which are darker or brighter than pictures.
    double Cost(double tone, bool areBright) const { return areBright ? high - tone : tone - low; }
};

ToneRange MeasureTones(const Rows<const uint8_t>& strip, const Span& run) {
    ToneRange range;
    // Leaves out a tenth of the run at each end, so that what lies there doesn't widen the range.
    const auto first = static_cast<int32_t>(std::ceil(0.9 * run.first + 0.1 * run.last));
    const auto last = static_cast<int32_t>(0.1 * run.first + 0.9 * run.last);
    for (int32_t x = first; x <= last; ++x)
        for (int32_t y = StripProfile::Top(strip); y < StripProfile::Bottom(strip); ++y) {
            range.low = std::min(range.low, strip.At(x, y) / 255.0);
            range.high = std::max(range.high, strip.At(x, y) / 255.0);
        }
    return range;
}

// Nothing when there are no gaps between frames.
std::optional<GapModel> FitGaps(const StripProfile& profile, const Span& run, int frames,
                                const ToneRange& tones, double frameLength, double millimetre) {
    constexpr int kBreadths = 20;
    constexpr double kStep = 0.1;
    std::array<std::array<GapModel, kBreadths>, 2> best;  // for dark and for bright gaps
    for (int i = 0; i < kBreadths; ++i)
        for (int offset = 0; offset <= 100; ++offset)
            for (int pitch = 0; pitch <= 70; ++pitch) {
                // Tries breadths from 0.5 to 2.4 mm, first gaps from 0 to 10 mm behind the start
                // of the run, and pitches from the frame's length to 7 mm more, all in steps of
                // 0.1 mm.
                GapModel model{run.first / millimetre + offset * kStep, frameLength + pitch * kStep,
                               i * 1.9 / (kBreadths - 1) + 0.5};
                double sum = 0;
                int32_t count = 0;
                // Only gaps with a frame on both sides are measured; gap 0 and the one after the
                // last frame are left to the model.
                for (int gap = 1; gap < frames; ++gap) {
                    const Span place = model.Place(gap, millimetre);
                    const int32_t columns = place.last - place.first + 1;
                    // A gap that doesn't lie wholly in the run is passed over, and the model is
                    // judged by its others.
                    if (place.first < run.first || place.last > run.last || columns < 1) continue;
                    // Weighted by columns, so that `sum / count` is the mean over all gap columns
                    // together.
                    sum += profile.Mean(place.first, place.last) * columns;
                    count += columns;
                }
                if (count == 0) continue;
                for (const bool areBright : {false, true}) {
                    model.areBright = areBright;
                    model.cost = tones.Cost(sum / count, areBright);
                    // The best model is kept for each breadth and for dark and bright gaps apart,
                    // because the choice below compares breadths. Equal costs keep the earlier
                    // one, with the smaller offset.
                    GapModel& rival = best[areBright][i];
                    if (model.cost < rival.cost) rival = model;
                }
            }

    // The broadest gap that fits nearly as well as the best one.
    std::optional<GapModel> chosen;
    for (const auto& models : best) {
        const double least = std::min_element(models.begin(), models.end(), [](auto& a, auto& b) {
                                 return a.cost < b.cost;
                             })->cost;
        if (!std::isfinite(least)) continue;
        // A narrow model also fits inside a broader gap and says little about its edges. So the
        // search goes down from the broadest to the first that costs at most twice the least: with
        // a least cost of 0.02, one of 0.04 is still taken.
        size_t widest = kBreadths - 1;
        while (widest > 0 && !(models[widest].cost <= 2 * least)) --widest;
        // Between dark and bright gaps the lower cost decides, and dark ones win a tie.
        if (!chosen || models[widest].cost < chosen->cost) chosen = models[widest];
    }
    return chosen && std::isfinite(chosen->cost) ? chosen : std::nullopt;
}

// Lets a gap grow from its middle as far as the strip looks like it.
Span RegrowGap(const Span& gap, const StripProfile& profile, const ToneRange& tones,
               bool areBright) {
    const int32_t middle = (gap.first + gap.last + 1) / 2;
    Span grown{middle, middle};
    // Each side can grow by at most `last - first` columns: a gap from 100 to 110 starts at 105
    // and reaches 95 to 115 at most.
    for (int32_t i = 1; i <= gap.last - gap.first; ++i) {
        // Taken anew in each round from the mean of all that has grown so far. When that mean
        // costs nothing the limit is 0 and the gap stays as it is.
        const double limit = 2 * tones.Cost(profile.Mean(grown.first, grown.last), areBright);
        const auto fits = [&](int32_t x) {
            return tones.Cost(profile.Mean(x, x), areBright) < limit;
        };
        // A side that stopped once doesn't move again.
        const bool growsLeft = grown.first == middle - i + 1 && fits(grown.first - 1);
        const bool growsRight = grown.last == middle + i - 1 && fits(grown.last + 1);
        if (growsLeft) --grown.first;
        if (growsRight) ++grown.last;
    }
    return grown;
}

// The rows of a frame: `breadth` of them about the middle of what is brighter than the film's edge.
Span FindFrameRows(const Rows<const uint8_t>& strip, const StripProfile& profile,
                   const Span& columns, int32_t breadth, bool areGapsBright, double darkest) {
    const int32_t height = strip.count;
    std::vector<double> tones(height);
    for (int32_t y = 0; y < height; ++y) {
        int64_t sum = 0;
        int64_t count = 0;
        for (int32_t x = columns.first; x < columns.last; ++x) {
            if (!profile.HasTone(x)) continue;
            sum += strip.At(x, y);
            ++count;
        }
        if (count > 0) tones[y] = double(sum) / (double(count) * 255);
    }
    // Bright gaps say nothing about how dark the film's edge is, so the outermost rows stand for
    // it. With dark gaps the darkest column does.
    const double base = areGapsBright ? (tones.front() + tones.back()) / 2 : darkest;
    // A tenth of the way from the base to white: a base of 0.2 gives 0.28.
    const double threshold = base + (1 - base) * 0.1;
    int32_t first = 0;
    while (first < height / 2 && tones[first] <= threshold) ++first;
    int32_t last = height - 1;
    while (last >= height / 2 && tones[last] <= threshold) --last;

    // Centres the frame on the bright rows: 100 to 900 with a breadth of 600 become 200 to 800.
    first += (last - first - breadth) / 2;
    last = first + breadth;
    // First moves a frame that hangs out below upwards. Only then is the top looked at, as this
    // move may push a frame taller than the strip beyond it; such a frame ends up with all rows.
    if (last >= height) {
        first = height - breadth - 1;
        last = height - 1;
    }
    if (first < 0) {
        last = std::min(last - first, height - 1);
        first = 0;
    }
    return {first, last};
}

void SearchRun(const Rows<const uint8_t>& strip, const StripProfile& profile, const Span& run,
               double frameLength, double frameBreadth, double millimetre,
               std::vector<FilmFrameQuad>& found) {
    constexpr double kFullFrame = 36;  // mm
    // A last frame counts from three quarters of its length on: 63 mm are enough for two frames.
    // With fewer than two there is no inner gap to fit.
    const int count = static_cast<int>((run.last - run.first) / (kFullFrame * millimetre) + 0.25);
    if (count < 2) return;
    const ToneRange tones = MeasureTones(strip, run);
    const auto model = FitGaps(profile, run, count, tones, frameLength, millimetre);
    if (!model) return;

    std::vector<Span> gaps;
    for (int i = 0; i <= count; ++i) {
        const Span place = model->Place(i, millimetre);
        // The outer gaps stay where the model puts them. They may lie beyond the run, where the
        // strip has nothing to compare them with.
        gaps.push_back(i == 0 || i == count ? place
                                            : RegrowGap(place, profile, tones, model->areBright));
    }
    double darkest = 1;
    const int32_t lastMiddle = (gaps.back().first + gaps[gaps.size() - 2].last) / 2;
    // Goes from the middle of the first frame to that of the last, so the inner gaps are included
    // but the ends of the run aren't.
    for (int32_t x = (gaps[0].last + gaps[1].first) / 2; x <= lastMiddle; ++x)
        if (profile.HasTone(x)) darkest = std::min(darkest, profile.Mean(x, x));

    const int32_t length = RoundToPixel(frameLength * millimetre);
    const int32_t breadth = RoundToPixel(frameBreadth * millimetre);
    for (size_t i = 0; i + 1 < gaps.size(); ++i) {
        // Centres a frame of the nominal length between two gaps: with gaps that end at 100 and
        // begin at 500, a length of 360 starts at 120.
        const int32_t start = gaps[i].last + (gaps[i + 1].first - gaps[i].last - length + 1) / 2;
        // Cut to the run. A frame whose middle falls outside it is dropped below.
        const Span frame{std::max(start, run.first), std::min(start + length, run.last)};
        const int32_t middle = frame.first + length / 2;
        if (middle < run.first || middle > run.last || frame.first >= frame.last) continue;

        const auto first = static_cast<int32_t>(0.1 * frame.last + 0.9 * frame.first + 0.5);
        const auto last = static_cast<int32_t>(0.1 * frame.first + 0.9 * frame.last + 0.5);
        int32_t covered = 0;
        for (int32_t x = first; x < last; ++x) covered += profile.HasTone(x);
        if (covered <= 0.75 * (last - first)) continue;
        const Span rows = FindFrameRows(strip, profile, frame, breadth, model->areBright, darkest);
        found.push_back(MakeQuad(frame.first, rows.first, frame.last, rows.last));
    }
}

}  // namespace

std::vector<FilmFrameQuad> SearchFramesDirect(const Rows<const uint8_t>& grey, double dpi,
                                              FilmFormat format) {
    constexpr double kBrightest = 245;
    const double millimetre = dpi / kMillimetresPerInch;
    if (grey.width < 1 || grey.count < 1 || format.width < 1 || format.height < 1) return {};
    int64_t sum = 0;
    for (int32_t y = 0; y < grey.count; ++y)
        for (int32_t x = 0; x < grey.width; ++x) sum += grey.At(x, y);
    // The mean of the whole scan is the limit between border and picture. The cap lets columns
    // brighter than 245 count as picture even when nearly all is white.
    const double mean = std::min(double(sum) / (double(grey.width) * grey.count), kBrightest);

    const auto span = static_cast<int32_t>(
        std::min(format.height * millimetre, double(std::max(grey.width, grey.count))));
    // In the transposed view columns are the picture's rows, so `endsLeft` there means the top.
    const Border rows = MeasureBorder(Transpose(grey), span, mean);
    const Border columns = MeasureBorder(grey, span, mean);
    // The measured border is taken as equally wide on both sides.
    const double width = (grey.width - 2 * columns.width) / millimetre;
    const double height = (grey.count - 2 * rows.width) / millimetre;
    // What is larger than the format's width in both directions isn't a single frame.
    if (width > format.width && height > format.width) return {};
    // Turns the format to lie or stand as the picture does; it was passed by value, so the
    // caller's stays unchanged.
    if ((width > height) != (format.width > format.height)) std::swap(format.width, format.height);

    const Margins across = PlaceFrame(grey.width, format.width * millimetre, columns, millimetre);
    const Margins down = PlaceFrame(grey.count, format.height * millimetre, rows, millimetre);
    return {
        MakeQuad(across.before, down.before, grey.width - across.behind, grey.count - down.behind)};
}

std::vector<FilmFrameQuad> SearchFrames35mm(const Rows<const uint8_t>& grey, double dpi,
                                            const FilmFormat& format) {
    constexpr double kFewestPixels = 10;  // of a frame's length: no gap can be seen below
    // The transposed strip is wider than high, so this calls itself just once. Square pictures are
    // taken as lying.
    if (grey.count > grey.width) {
        std::vector<FilmFrameQuad> found = SearchFrames35mm(Transpose(grey), dpi, format);
        for (FilmFrameQuad& quad : found) {
            for (POINT& corner : quad.corners) std::swap(corner.x, corner.y);
            // Transposing exchanges the top right and the bottom left corner, so their places are
            // swapped to restore the order of `MakeQuad`.
            std::swap(quad.corners[1], quad.corners[2]);
        }
        return found;
    }
    const double millimetre = dpi / kMillimetresPerInch;
    const auto [breadth, length] = std::minmax(format.width, format.height);
    // This also refuses a resolution of 0, by which `SearchRun` would divide.
    if (grey.width < 1 || grey.count < 1 || length * millimetre < kFewestPixels) return {};

    const StripProfile profile(grey);
    std::vector<FilmFrameQuad> found;
    for (int32_t x = 0; x < grey.width; ++x) {
        if (!profile.HasTone(x)) continue;
        const int32_t first = x;
        while (profile.HasTone(x + 1)) ++x;
        SearchRun(grey, profile, {first, x}, length, breadth, millimetre, found);
    }
    return found;
}

}  // namespace qm
