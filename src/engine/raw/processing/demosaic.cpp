// Works out the colours that the pixels of a mosaic didn't see.
#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/raw/camera_rules.h"
#include "engine/raw/processing/raw_picture.h"

namespace qm {
namespace {

// What the weighted method is made for.
bool IsUsualMosaic(uint32_t filters) {
    return filters == kRggb || filters == kGrbg || filters == kGbrg || filters == kBggr;
}

// Positions beside the picture take what lies a whole period of the mosaic further in.
int64_t FoldPosition(int64_t position, int64_t size, int64_t period) {
    // The remainder of a negative number is negative in C++, so the period is added: -3 with a
    // period of 4 gives 1. The fold moves by whole periods, so the colour stays the same.
    if (position < 0) return (position % period + period) % period;
    // Behind the end the last period repeats: with a size of 100 and a period of 4, position 102
    // becomes 96 + 2 = 98. The size must be at least one period.
    return position < size ? position : size - period + (position - size) % period;
}

uint16_t Clamped(double value) {
    return static_cast<uint16_t>(std::clamp(static_cast<int>(value), 0, 65535));
}

// Green comes first, along the direction in which the picture changes less. The others follow from
// their difference to it, which changes slowly; neighbours across an edge count little.
//
// The lattice of Fujifilm is the same mosaic turned by 45 degrees, so only the steps to neighbours
// and the places of the colours differ.
class WeightedDemosaic {
 public:
    // In the lattice the nearest pixels lie diagonally: a step across is a row up and a column
    // right (1 - width), a step down is a row down and a column right (width + 1). Their sum is
    // then two columns, their difference two rows. `m_width` has to be declared before both steps,
    // as members are set in the order of declaration.
    WeightedDemosaic(RawPicture& picture, bool isLattice)
        : m_picture(picture),
          m_isLattice(isLattice),
          m_width(picture.image.Stride()),
          m_height(picture.raw.height + 2 * kPad),
          m_across(isLattice ? 1 - m_width : 1),
          m_down(isLattice ? m_width + 1 : m_width) {}

    // The mosaic copy lives as long as this call, so `m_mosaic` must not be used afterwards. False
    // means that there was no memory or that a pass was stopped.
    bool Run() {
        const LargeBlock mosaic(size_t{2} * m_width * m_height);
        m_mosaic = static_cast<uint16_t*>(mosaic.Data());
        if (!m_mosaic) return false;
        m_colors = m_picture.image.Pixel(-kPad, -kPad);
        // The order is fixed: SetOpposite needs the greens of SetGreen, SetBoth needs red and blue
        // at the four nearest pixels, and FillGaps needs the finished lattice. From SetGreen on,
        // no pass reads a sample that it writes for another pixel, so the rows of one pass don't
        // depend on each other.
        return ForRows(0, [this](int64_t r) { FillRow(r); }) &&
               ForRows(2, [this](int64_t r) { ForSites<&WeightedDemosaic::SetGreen>(r, false); }) &&
               ForRows(3,
                       [this](int64_t r) { ForSites<&WeightedDemosaic::SetOpposite>(r, false); }) &&
               ForRows(4, [this](int64_t r) { ForSites<&WeightedDemosaic::SetBoth>(r, true); }) &&
               (!m_isLattice || ForRows(5, [this](int64_t r) { FillGaps(r); }));
    }

 private:
    static constexpr int64_t kPad = RawImageBuffer::kPadding;

    bool ForRows(int64_t margin, const std::function<void(int64_t)>& row) {
        return m_picture.progress.ForRows(m_height - 2 * margin, [&](int64_t first, int64_t last) {
            for (int64_t r = first + margin; r < last + margin; ++r) row(r);
        });
    }

    // In positions with the padding, which is a whole number of periods. -1: no pixel of the
    // lattice.
    int ColorAt(int64_t row, int64_t column) const {
        if (!m_isLattice) return m_picture.image.ColorAt(row, column);
        // Row 0 reads none, blue, none, red; row 1 green, none, green, none; row 2 none, red,
        // none, blue. Row 3 is like row 1, then it repeats.
        if (row % 2 == column % 2) return -1;
        if (column % 2 == 0) return 1;
        return (row % 4 == 0) == ((column + 1) % 4 == 0) ? 0 : 2;
    }

    void FillRow(int64_t row) {
        const int64_t period = m_isLattice ? 4 : 2;
        const RawDescription& raw = m_picture.raw;
        const uint16_t* from =
            m_picture.image.Pixel(FoldPosition(row - kPad, raw.height, period), 0);
        const std::array<int, 4> colors = ColorsOf(row);
        const auto fill = [&](int64_t c, int64_t column) {
            const int color = colors[c & 3];
            if (color < 0) return;
            const int64_t index = row * m_width + c;
            // Inside the picture this writes the pixel's own value back to `m_colors`; in the
            // padding it gives the later passes something to read.
            m_mosaic[index] = m_colors[index * 4 + color] = from[column * 4 + color];
        };
        for (int64_t c = 0; c < kPad; ++c) fill(c, FoldPosition(c - kPad, raw.width, period));
        for (int64_t c = kPad; c < m_width - kPad; ++c) fill(c, c - kPad);
        for (int64_t c = m_width - kPad; c < m_width; ++c) {
            fill(c, FoldPosition(c - kPad, raw.width, period));
        }
    }
    // They repeat every four columns at the latest.
    std::array<int, 4> ColorsOf(int64_t row) const {
        return {ColorAt(row, 0), ColorAt(row, 1), ColorAt(row, 2), ColorAt(row, 3)};
    }

    // All sites of a row that are green, or all others. Their neighbours lie up to four columns
    // away.
    template <auto kSet>
    void ForSites(int64_t row, bool green) {
        const int64_t margin = m_isLattice ? 4 : 2;
        if (row < margin || row >= m_height - margin) return;
        const std::array<int, 4> colors = ColorsOf(row);
        int64_t column = margin;
        // Sites of one kind lie two columns apart, so the first is among these two columns or the
        // row has none. An odd row of the lattice holds just green and gaps, so a search for red
        // and blue ends here.
        while (column < margin + 2 &&
               (colors[column & 3] < 0 || (colors[column & 3] == 1) != green)) {
            ++column;
        }
        if (column == margin + 2) return;
        for (; column < m_width - margin; column += 2) {
            (this->*kSet)(row * m_width + column, colors[column & 3]);
        }
    }

    void SetGreen(int64_t i, int) {
        const uint16_t* at = &m_mosaic[i];
        const int left = at[-m_across], right = at[m_across], up = at[-m_down], down = at[m_down];
        // How far the own colour bends between the pixels two steps away. Green is taken to bend
        // likewise, so a quarter is added to the mean of the two greens: with own 120, 100 on both
        // far sides and greens of 100, the bend is 40 and green becomes 110.
        const int bendAcross = 2 * at[0] - at[-2 * m_across] - at[2 * m_across];
        const int bendDown = 2 * at[0] - at[-2 * m_down] - at[2 * m_down];
        const int across = std::abs(left - right) + std::abs(bendAcross);
        const int along = std::abs(up - down) + std::abs(bendDown);
        int green;
        if (across < along) {
            green = ((left + right) >> 1) + (bendAcross >> 2);
        } else if (across > along) {
            green = ((up + down) >> 1) + (bendDown >> 2);
        } else {
            green = ((bendAcross + bendDown) >> 3) + ((up + down + left + right) >> 2);
        }
        m_colors[i * 4 + 1] = static_cast<uint16_t>(std::clamp(green, 0, 65535));
    }

    // Blue where red was seen, and the other way round.
    void SetOpposite(int64_t i, int color) {
        const uint16_t* at = &m_mosaic[i];
        double sum = 0, weights = 0;
        for (const int64_t step : {m_across - m_down, m_across + m_down}) {
            // The 1 keeps the divisor above zero. If the opposite pixels are equal and the pixel
            // behind matches the own one, the weight is 1; if it is 99 away, the weight is 0.01.
            const int change = std::abs(at[step] - at[-step]) + 1;
            for (const int64_t n : {step, -step}) {
                const double weight = 1.0 / (std::abs(at[2 * n] - at[0]) + change);
                // `at[n]` is the red or blue that the neighbour saw, and SetGreen has worked out
                // the green beside it. Their difference is averaged, and the own green is added at
                // the end.
                sum += weight * (at[n] - m_colors[(i + n) * 4 + 1]);
                weights += weight;
            }
        }
        uint16_t* pixel = &m_colors[i * 4];
        pixel[2 - color] = Clamped(std::trunc(sum / weights) + pixel[1]);
    }

    // Red and blue where green was seen.
    void SetBoth(int64_t i, int) {
        uint16_t* pixel = &m_colors[i * 4];
        const int green = pixel[1];
        for (const int color : {0, 2}) {
            double sum = 0, weights = 0;
            // Two of the four neighbours saw red and two saw blue; SetOpposite has filled in the
            // other colour, so all four serve for both.
            for (const int64_t step : {m_across, m_down}) {
                const uint16_t* one = &m_colors[(i - step) * 4];
                const uint16_t* other = &m_colors[(i + step) * 4];
                const int change = std::abs((one[color] - other[color]) >> 1) + 1;
                for (const uint16_t* n : {one, other}) {
                    const double weight = 1.0 / (std::abs(n[1] - green) + change);
                    sum += weight * (n[color] - n[1]);
                    weights += weight;
                }
            }
            pixel[color] = Clamped(std::trunc(sum / weights) + green);
        }
    }

    // Between the pixels of the lattice.
    void FillGaps(int64_t row) {
        for (int64_t c = 5; c < m_width - 5; ++c) {
            // The four direct neighbours of a gap belong to the lattice and are finished, so gaps
            // don't depend on each other.
            if (ColorAt(row, c) >= 0) continue;
            uint16_t* pixel = &m_colors[(row * m_width + c) * 4];
            const int64_t down = m_width * 4;
            // `pixel[5]` and `pixel[-3]` are the greens to the right and left. Equal differences
            // take the pixels above and below.
            const bool isAcross =
                std::abs(pixel[5] - pixel[-3]) < std::abs(pixel[1 - down] - pixel[1 + down]);
            const int64_t step = isAcross ? 4 : down;
            for (int k = 0; k < 3; ++k) {
                pixel[k] = static_cast<uint16_t>((pixel[k - step] + pixel[k + step]) >> 1);
            }
        }
    }

    RawPicture& m_picture;
    const bool m_isLattice;
    const int64_t m_width, m_height;  // with the padding
    const int64_t m_across, m_down;   // steps to the neighbours, in pixels
    uint16_t* m_mosaic = nullptr;     // what the sensor saw
    uint16_t* m_colors = nullptr;     // four samples for each pixel
};

// What the next method compares: two pixels of the same colour near the one in question, and the
// directions in which their difference speaks of an edge.
struct GradientTerm {
    int8_t y1, x1, y2, x2;
    uint8_t shift;
    // Bit g stands for `kDirections[g]`. 136 is 8 + 128, bits 3 and 7, so the pair left and right
    // of the pixel counts for the directions right and left.
    uint8_t directions;
};
constexpr GradientTerm kGradientTerms[] = {
    {-2, -2, 0, -1, 0, 1},  {-2, -2, 0, 0, 1, 1},   {-2, -1, -1, 0, 0, 1}, {-2, -1, 0, -1, 0, 2},
    {-2, -1, 0, 0, 0, 3},   {-2, -1, 0, 1, 1, 1},   {-2, 0, 0, -1, 0, 6},  {-2, 0, 0, 0, 1, 2},
    {-2, 0, 0, 1, 0, 3},    {-2, 1, -1, 0, 0, 4},   {-2, 1, 0, -1, 1, 4},  {-2, 1, 0, 0, 0, 6},
    {-2, 1, 0, 1, 0, 2},    {-2, 2, 0, 0, 1, 4},    {-2, 2, 0, 1, 0, 4},   {-1, -2, -1, 0, 0, 128},
    {-1, -2, 0, -1, 0, 1},  {-1, -2, 1, -1, 0, 1},  {-1, -2, 1, 0, 1, 1},  {-1, -1, -1, 1, 0, 136},
    {-1, -1, 1, -2, 0, 64}, {-1, -1, 1, -1, 0, 34}, {-1, -1, 1, 0, 0, 51}, {-1, -1, 1, 1, 1, 17},
    {-1, 0, -1, 2, 0, 8},   {-1, 0, 0, -1, 0, 68},  {-1, 0, 0, 1, 0, 17},  {-1, 0, 1, -2, 1, 64},
    {-1, 0, 1, -1, 0, 102}, {-1, 0, 1, 0, 1, 34},   {-1, 0, 1, 1, 0, 51},  {-1, 0, 1, 2, 1, 16},
    {-1, 1, 1, -1, 1, 68},  {-1, 1, 1, 0, 0, 102},  {-1, 1, 1, 1, 0, 34},  {-1, 1, 1, 2, 0, 16},
    {-1, 2, 0, 1, 0, 4},    {-1, 2, 1, 0, 1, 4},    {-1, 2, 1, 1, 0, 4},   {0, -2, 0, 0, 1, 128},
    {0, -1, 0, 1, 1, 136},  {0, -1, 1, -2, 0, 64},  {0, -1, 1, 0, 0, 17},  {0, -1, 2, -2, 0, 64},
    {0, -1, 2, -1, 0, 32},  {0, -1, 2, 0, 0, 48},   {0, -1, 2, 1, 1, 16},  {0, 0, 0, 2, 1, 8},
    {0, 0, 2, -2, 1, 64},   {0, 0, 2, -1, 0, 96},   {0, 0, 2, 0, 1, 32},   {0, 0, 2, 1, 0, 48},
    {0, 0, 2, 2, 1, 16},    {0, 1, 1, 0, 0, 68},    {0, 1, 1, 2, 0, 16},   {0, 1, 2, -1, 1, 64},
    {0, 1, 2, 0, 0, 96},    {0, 1, 2, 1, 0, 32},    {0, 1, 2, 2, 0, 16},   {1, -2, 1, 0, 0, 128},
    {1, -1, 1, 1, 0, 136},  {1, 0, 1, 2, 0, 8},     {1, 0, 2, -1, 0, 64},  {1, 0, 2, 1, 0, 16},
};
// Clockwise from the upper left. The bits in `kGradientTerms` count on this order.
constexpr int8_t kDirections[8][2] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, 1},
                                      {1, 1},   {1, 0},  {1, -1}, {0, -1}};

// For each place in the mosaic, which samples to look at. Offsets count samples from the pixel's
// own first one.
struct GradientPlan {
    struct Term {
        int64_t first, second;
        int shift;
        int directions;
    };
    std::vector<Term> terms;
    std::array<int64_t, 8> neighbour;  // the pixel in each direction
    std::array<int64_t, 8> partner;    // the next sample of the own colour there; 0: further away
    int color;
};

GradientPlan PlanGradients(const RawImageBuffer& image, int row, int column) {
    // Adding 8 keeps the place in the mosaic and makes the positions positive, as the terms reach
    // back by 2.
    const auto colorAt = [&](int y, int x) { return image.ColorAt(row + y + 8, column + x + 8); };
    const int64_t width = image.Stride();
    GradientPlan plan;
    plan.color = colorAt(0, 0);
    for (const GradientTerm& term : kGradientTerms) {
        const int color = colorAt(term.y1, term.x1);
        if (colorAt(term.y2, term.x2) != color) continue;
        // If the pixels to the right and below both saw this colour, pairs two rows and two
        // columns apart are left out, otherwise pairs one row and one column apart.
        const int diagonal = colorAt(0, 1) == color && colorAt(1, 0) == color ? 2 : 1;
        if (std::abs(term.y1 - term.y2) == diagonal && std::abs(term.x1 - term.x2) == diagonal)
            continue;
        plan.terms.push_back({(term.y1 * width + term.x1) * 4 + color,
                              (term.y2 * width + term.x2) * 4 + color, term.shift,
                              term.directions});
    }
    for (size_t g = 0; g < 8; ++g) {
        const int y = kDirections[g][0], x = kDirections[g][1];
        plan.neighbour[g] = (y * width + x) * 4;
        // A pixel has 4 samples, so two steps are 8 times the offset. A real partner can't have
        // the offset 0, which leaves 0 free to mean that there is none.
        const bool hasPartner = colorAt(y, x) != plan.color && colorAt(2 * y, 2 * x) == plan.color;
        plan.partner[g] = hasPartner ? (y * width + x) * 8 + plan.color : 0;
    }
    return plan;
}

// Averages the neighbours on whose side the picture changes least.
void InterpolatePixel(const GradientPlan& plan, const uint16_t* pixel, uint16_t* out, int colors,
                      int maximum) {
    std::array<int, 8> gradients{};
    for (const GradientPlan::Term& term : plan.terms) {
        const int difference = std::abs(pixel[term.first] - pixel[term.second]) << term.shift;
        for (size_t g = 0; g < 8; ++g) {
            if (term.directions >> g & 1) gradients[g] += difference;
        }
    }
    // Flat surroundings leave early with the bilinear values, and the seen sample stays in either
    // case.
    std::copy_n(pixel, 4, out);
    const auto [least, most] = std::ranges::minmax(gradients);
    if (most == 0) return;
    // The least gradient is never above the threshold, so `count` is at least 1 and can be divided
    // by. With 10 and 100 the threshold is 60.
    const int threshold = least + (most >> 1);
    std::array<int, 4> sums{};
    int count = 0;
    for (size_t g = 0; g < 8; ++g) {
        if (gradients[g] > threshold) continue;
        ++count;
        for (int c = 0; c < colors; ++c) {
            // Where the neighbour saw another colour but the pixel behind it the own one, the own
            // colour is taken halfway between here and there. Otherwise the neighbour's sample is
            // used, which InterpolateBilinear may have filled in.
            sums[c] += c == plan.color && plan.partner[g] != 0
                           ? (pixel[c] + pixel[plan.partner[g]]) >> 1
                           : pixel[plan.neighbour[g] + c];
        }
    }
    const int own = sums[plan.color];
    for (int c = 0; c < colors; ++c) {
        if (c == plan.color) continue;
        // The mean difference to the own colour is carried over: own 200, two directions and sums
        // of 260 and 300 give 200 - 40 / 2 = 180.
        const int value = pixel[plan.color] + (sums[c] - own) / count;
        out[c] = static_cast<uint16_t>(std::clamp(value, 0, maximum));
    }
}

bool InterpolateVng(RawPicture& picture) {
    const RawDescription& raw = picture.raw;
    RawImageBuffer& image = picture.image;
    std::array<std::array<GradientPlan, 2>, 8> plans;
    for (int r = 0; r < 8; ++r) {
        for (int c = 0; c < 2; ++c) {
            plans[r][c] = PlanGradients(image, r, c);
        }
    }
    // A second picture takes the results, as the neighbours that each pixel reads must still hold
    // the bilinear values.
    RawImageBuffer result;
    if (!result.Allocate(raw.width, raw.height, raw.filters)) return false;
    const bool isDone = picture.progress.ForRows(raw.height, [&](int64_t first, int64_t last) {
        for (int64_t r = first; r < last; ++r) {
            std::ranges::copy(image.Row(r), result.Row(r).begin());
            if (r < 2 || r >= raw.height - 2) continue;
            for (int64_t c = 2; c < raw.width - 2; ++c) {
                InterpolatePixel(plans[r & 7][c & 1], image.Pixel(r, c), result.Pixel(r, c),
                                 raw.colors, raw.maximum);
            }
        }
    });
    // This also happens after a stop, so after false the picture may lack rows.
    image = std::move(result);
    return isDone;
}

}  // namespace

// Works in place: it reads the seen samples of the 3 x 3 pixels and writes just the unseen ones,
// so no result feeds another. The outermost pixels stay as they are.
bool InterpolateBilinear(RawPicture& picture) {
    const RawDescription& raw = picture.raw;
    RawImageBuffer& image = picture.image;
    return picture.progress.ForRows(raw.height - 2, [&](int64_t first, int64_t last) {
        for (int64_t r = first + 1; r < last + 1; ++r) {
            for (int64_t c = 1; c < raw.width - 1; ++c) {
                std::array<int, 4> sums{}, weights{};
                for (int y = -1; y <= 1; ++y) {
                    for (int x = -1; x <= 1; ++x) {
                        const size_t color = static_cast<size_t>(image.ColorAt(r + y, c + x));
                        // Corners count half. Around a red pixel with greens of 100, 100, 120 and
                        // 120 this gives 880 / 8 = 110.
                        const int weight = x == 0 || y == 0 ? 2 : 1;
                        sums[color] += image.Pixel(r + y, c + x)[color] * weight;
                        weights[color] += weight;
                    }
                }
                const int own = image.ColorAt(r, c);
                uint16_t* pixel = image.Pixel(r, c);
                for (int k = 0; k < raw.colors; ++k) {
                    const size_t color = static_cast<size_t>(k);
                    // A colour that none of the nine pixels saw has no weight and would divide by
                    // zero; its sample stays.
                    if (k != own && weights[color] > 0) {
                        pixel[k] = static_cast<uint16_t>(sums[color] / weights[color]);
                    }
                }
            }
        }
    });
}

bool Interpolate(RawPicture& picture) {
    const RawDescription& raw = picture.raw;
    if (raw.filters == 0) return true;
    if (raw.colors < 3) return false;
    if (raw.colors == 3 && (HasFujiLattice(raw) || IsUsualMosaic(raw.filters))) {
        return WeightedDemosaic(picture, HasFujiLattice(raw)).Run();
    }
    // InterpolateVng averages samples of neighbours in colours they didn't see, so the bilinear
    // pass must come first.
    return InterpolateBilinear(picture) && InterpolateVng(picture);
}

}  // namespace qm
