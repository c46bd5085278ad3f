// Sensors with three layers see all colours in each pixel, but mixed and noisy. A fixed sequence of
// corrections in whole numbers makes a picture of that. Most of its passes need the results of the
// pixels before, so rows can't be worked on side by side.
#include <algorithm>
#include <array>
#include <vector>

#include "engine/raw/processing/raw_picture.h"

namespace qm {
namespace {

using Triple = std::array<int, 3>;

// Values that repeat, as pairs of a value and how often it comes.
struct Run {
    int value;
    int count;
};

// Small differences are kept or weakened, large ones limited.
class Curve {
 public:
    explicit Curve(std::initializer_list<Run> runs) {
        for (const Run& run : runs)
            m_values.insert(m_values.end(), static_cast<size_t>(run.count), run.value);
    }
    // The size of the difference picks the entry, and the sign is put back afterwards. Beyond the
    // table the answer is the last value plus 1: `kSoft` has 20 entries, so 5 gives 3, -5 gives
    // -3, and 20 or more gives 8. The table must not be empty.
    int operator()(int difference) const {
        const size_t size = static_cast<size_t>(std::abs(difference));
        const int value = size < m_values.size() ? m_values[size] : m_values.back() + 1;
        return difference < 0 ? -value : value;
    }

 private:
    std::vector<int> m_values;
};

const Curve kSoft{{0, 1}, {1, 2}, {2, 1}, {3, 2}, {4, 2}, {5, 2}, {6, 3}, {7, 7}};
const Curve kDetail{{0, 1},  {1, 1},  {2, 2},  {3, 1},  {4, 1},  {5, 1},  {6, 2},
                    {7, 1},  {8, 1},  {9, 2},  {10, 1}, {11, 2}, {12, 1}, {13, 2},
                    {14, 2}, {15, 1}, {16, 2}, {17, 2}, {18, 3}, {19, 2}, {20, 3},
                    {21, 3}, {22, 3}, {23, 5}, {24, 5}, {25, 8}, {26, 14}};
// One curve for each layer. Their ends hold the corrections to at most 15, 13 and 27.
const std::array<Curve, 3> kCast{
    Curve{{0, 1},
          {1, 2},
          {2, 2},
          {3, 1},
          {4, 2},
          {5, 2},
          {6, 2},
          {7, 2},
          {8, 3},
          {9, 2},
          {10, 4},
          {11, 3},
          {12, 6},
          {13, 8},
          {14, 32}},
    Curve{{0, 1},
          {1, 2},
          {2, 1},
          {3, 2},
          {4, 2},
          {5, 1},
          {6, 2},
          {7, 3},
          {8, 2},
          {9, 3},
          {10, 3},
          {11, 5},
          {12, 9}},
    Curve{{0, 1},  {1, 2},  {2, 1},  {3, 2},  {4, 1},  {5, 1},  {6, 2},  {7, 2},   {8, 1},
          {9, 2},  {10, 1}, {11, 2}, {12, 2}, {13, 2}, {14, 2}, {15, 2}, {16, 2},  {17, 2},
          {18, 3}, {19, 3}, {20, 3}, {21, 4}, {22, 5}, {23, 5}, {24, 8}, {25, 12}, {26, 37}}};

// Calls `row` for the rows `first` up to `last` until somebody wants to stop.
template <class Row>
bool ForEachRow(RawPicture& picture, int32_t first, int32_t last, const Row& row) {
    picture.progress.BeginStep(picture.raw.height);
    // Strictly from top to bottom, which matters to passes that keep a few rows or read changed
    // ones above. After a stop the finished rows stay changed.
    for (int32_t r = first; r < last; ++r) {
        if (!picture.progress.CheckRow(r)) return false;
        row(r);
    }
    return true;
}

// The layers let through what others should have caught.
bool SeparateLayers(RawPicture& picture) {
    constexpr std::array<float, 3> kFactors{1.0321f, 1.0f, 1.1124f};
    constexpr int kMix[3][9] = {{4141, 37726, 11265, -30437, 16066, -41102, 326, -413, 362},
                                {1770, -1316, 3480, -2139, 213, -4998, -2381, 3496, -2008},
                                {-3838, -24025, -12968, 20144, -12195, 30272, -631, -2025, 822}};
    return ForEachRow(picture, 0, picture.raw.height, [&](int32_t r) {
        // Holds the samples of the pixel to the left as they were, since the image already has the
        // results there. It begins with the first pixel, whose step is therefore 0.
        Triple before;
        std::copy_n(picture.image.Pixel(r, 0), 3, before.begin());
        for (int32_t c = 0; c < picture.raw.width; ++c) {
            uint16_t* pixel = picture.image.Pixel(r, c);
            std::array<int64_t, 3> x;
            for (size_t k = 0; k < 3; ++k) {
                const int64_t step = pixel[k] - before[k];
                before[k] = pixel[k];
                // Adds about 0.8 (13107 / 16384) of the step from the left, and more for large
                // rises because the square is positive: from 1000 to 1100 the step is 100 and x
                // becomes 1179.
                x[k] = pixel[k] + (((step * step >> 14) + step) * 13107 >> 14);
            }
            std::array<int64_t, 9> powers;
            for (size_t k = 0; k < 3; ++k) {
                // The order must match the columns of `kMix`: squares at 0 to 2, then the products
                // of layers 0 and 1, 0 and 2, 1 and 2, then the cubes. Each shift by 14 takes
                // 16384 as one.
                powers[k] = x[k] * x[k] >> 14;
                powers[6 + k] = x[k] * powers[k] >> 14;
                powers[5 - k] = x[(k + 1) % 3] * x[(k + 2) % 3] >> 14;
            }
            for (size_t k = 0; k < 3; ++k) {
                int64_t sum = 0;
                for (size_t i = 0; i < 9; ++i) sum += kMix[k][i] * powers[i];
                const float value = static_cast<float>((sum >> 14) + x[k]) * kFactors[k];
                pixel[k] = static_cast<uint16_t>(std::clamp(value, 0.0f, 32000.0f));
            }
        }
    });
}

// The weights 1, 4, 6, 4, 1 add up to 16; the 8 makes the shift round.
int Smoothed(int a, int b, int c, int d, int e) { return (6 * c + 4 * (b + d) + a + e + 8) >> 4; }

bool SharpenRed(RawPicture& picture) {
    const int32_t width = picture.raw.width;
    std::array<std::vector<int>, 5> rows;
    for (std::vector<int>& row : rows) row.resize(width);
    const auto smooth = [&](int32_t r) {
        for (int32_t c = 2; c < width - 2; ++c) {
            const uint16_t* p = picture.image.Pixel(r, c);
            // A ring of five rows, smoothed along the row here and down the columns later. Row r +
            // 2 is read before the loop changes it, so the blur comes from values that aren't
            // sharpened yet.
            rows[r % 5][c] = Smoothed(p[-8], p[-4], p[0], p[4], p[8]);
        }
    };
    // The loop starts at row 2 and adds row 4 itself, so rows 0 to 3 have to be there.
    for (int32_t r = 0; r < std::min(4, picture.raw.height); ++r) smooth(r);
    return ForEachRow(picture, 2, picture.raw.height - 2, [&](int32_t r) {
        smooth(r + 2);
        int before = 0;
        for (int32_t c = 2; c < width - 2; ++c) {
            const auto at = [&](int32_t y) { return rows[(r + y) % 5][c]; };
            const int mean = Smoothed(at(-2), at(-1), at(0), at(1), at(2));
            if (c == 2) before = mean;
            uint16_t& red = picture.image.Pixel(r, c)[0];
            // A quarter of the distance from the blur is added: 1000 over a blur of 800 becomes
            // 1050. An eighth of the blur comes from the mean of the pixel before.
            red = static_cast<uint16_t>(
                std::clamp(red + ((red - ((mean * 7 + before) >> 3)) >> 2), 0, 10000));
            before = mean;
        }
    });
}

// No pixel may stand out from those around it.
bool LimitToNeighbours(RawPicture& picture) {
    const ptrdiff_t down = picture.image.Stride() * 4;
    return ForEachRow(picture, 1, picture.raw.height - 1, [&](int32_t r) {
        Triple left;
        std::copy_n(picture.image.Pixel(r, 0), 3, left.begin());
        for (int32_t c = 1; c < picture.raw.width - 1; ++c) {
            uint16_t* pixel = picture.image.Pixel(r, c);
            for (int k = 0; k < 3; ++k) {
                const uint16_t* p = pixel + k;
                // The row above has been limited already, but the pixel to the left enters with
                // its value from before, which `left` keeps. Reading it from the image would
                // change the result.
                const auto [least, most] = std::minmax(
                    {left[k], int{p[4]}, int{p[-4 - down]}, int{p[-down]}, int{p[4 - down]},
                     int{p[down - 4]}, int{p[down]}, int{p[down + 4]}});
                left[k] = pixel[k];
                pixel[k] = static_cast<uint16_t>(std::clamp<int>(pixel[k], least, most));
            }
        }
    });
}

bool SmoothByBrightness(RawPicture& picture) {
    const int32_t width = picture.raw.width;
    std::array<std::vector<Triple>, 5> rows;  // sums of five pixels beside each other
    for (std::vector<Triple>& row : rows) row.resize(width);
    const auto sum = [&](int32_t r) {
        for (int32_t c = 2; c < width - 2; ++c) {
            const uint16_t* p = picture.image.Pixel(r, c);
            for (int k = 0; k < 3; ++k) {
                rows[r % 5][c][k] = p[k - 8] + p[k - 4] + p[k] + p[k + 4] + p[k + 8];
            }
        }
    };
    for (int32_t r = 0; r < std::min(4, picture.raw.height); ++r) sum(r);
    return ForEachRow(picture, 2, picture.raw.height - 2, [&](int32_t r) {
        sum(r + 2);
        for (int32_t c = 2; c < width - 2; ++c) {
            std::array<int64_t, 3> total{};
            for (const std::vector<Triple>& row : rows) {
                for (size_t k = 0; k < 3; ++k) total[k] += row[c][k];
            }
            uint16_t* pixel = picture.image.Pixel(r, c);
            // 1500 is 25 times 60, so `total * factor >> 16` is the mean of the 25 pixels brought
            // to the brightness of this one: 200 in each layer with totals of 2500 gives 183. The
            // 60 also keeps the divisor above zero.
            const int64_t factor = ((int64_t{60} + pixel[0] + pixel[1] + pixel[2]) << 16) /
                                   (1500 + total[0] + total[1] + total[2]);
            Triple w;
            for (size_t k = 0; k < 3; ++k) {
                const int difference = static_cast<int>(total[k] * factor >> 16) - pixel[k];
                // The curve moves the sample towards its surroundings by at most 27. Then 13, or
                // 14 in the middle layer, is taken off. `kSoft` takes up to 8 more, which brings
                // small values close to zero: 5 becomes 2.
                const int g = kDetail(difference) + pixel[k] - (k == 1 ? 1 : 0) - 13;
                w[k] = g - kSoft(g);
            }
            const int mean = (w[0] + 2 * w[1] + w[2]) >> 2;
            for (size_t k = 0; k < 3; ++k) {
                pixel[k] = static_cast<uint16_t>(std::max(0, w[k] - kSoft(w[k] - mean)));
            }
        }
    });
}

bool MixColors(RawPicture& picture) {
    constexpr int kMatrix[3][3] = {
        {7576, -2933, 1279}, {-11594, 29911, -12394}, {4000, -18850, 20772}};
    return picture.progress.ForRows(picture.raw.height, [&](int64_t first, int64_t last) {
        for (int64_t r = first; r < last; ++r) {
            for (int32_t c = 0; c < picture.raw.width; ++c) {
                uint16_t* pixel = picture.image.Pixel(r, c);
                Triple out;
                for (size_t j = 0; j < 3; ++j) {
                    int64_t sum = 0;
                    for (size_t k = 0; k < 3; ++k) sum += int64_t{kMatrix[j][k]} * pixel[k];
                    // 8192 counts as one and 4096 rounds. The rows of the matrix have nearly the
                    // same sum, so grey stays grey: 1000 in each layer gives 723 in each.
                    out[j] = static_cast<int>(std::clamp<int64_t>((sum + 4096) >> 13, 0, 24000));
                }
                std::ranges::copy(out, pixel);
            }
        }
    });
}

// Large areas have casts, which a heavily blurred copy shows.
bool RemoveCast(RawPicture& picture) {
    // The work goes by blocks of 4 x 4, so up to three columns at the right and three rows at the
    // bottom stay uncorrected. A side below 4 leaves no block, and the call fails.
    const int32_t width = picture.raw.width & ~3, height = picture.raw.height & ~3;
    if (width == 0 || height == 0) return false;
    const size_t columns = static_cast<size_t>(width / 4);
    const size_t blockRows = static_cast<size_t>(height / 4);
    std::vector<Triple> blurred(columns * blockRows);
    picture.progress.BeginStep(picture.raw.height);
    // From the bottom up, as each row of blocks takes part of the one below.
    for (size_t b = blockRows; b-- > 0;) {
        if (!picture.progress.CheckRow(static_cast<int64_t>((blockRows - 1 - b) * 4))) return false;
        for (size_t j = 0; j < columns; ++j) {
            Triple& own = blurred[b * columns + j];
            for (size_t k = 0; k < 3; ++k) {
                int64_t sum = 0;
                for (size_t i = 0; i < 16; ++i) {
                    sum += picture.image.Pixel(static_cast<int64_t>(b * 4 + i / 4),
                                               static_cast<int64_t>(j * 4 + i % 4))[k];
                }
                // The lowest blocks are plain means of 16 samples. Above them, 1840 parts come
                // from the block below and 16 * 141 = 2256 from the own mean, together 4096.
                own[k] = static_cast<int>(
                    b + 1 == blockRows
                        ? sum >> 4
                        : (blurred[(b + 1) * columns + j][k] * int64_t{1840} + sum * 141) >> 12);
            }
        }
    }

    // Each step takes a little of the new value and the most of the one before.
    const auto follow = [](Triple& value, const Triple& next) {
        for (size_t k = 0; k < 3; ++k) {
            // 1485 and 6707 add up to 8192, so the new value counts for about 18 percent.
            value[k] = static_cast<int>((next[k] * int64_t{1485} + value[k] * int64_t{6707}) >> 13);
        }
    };
    std::vector<Triple> fromRight(width), downwards(width);
    return ForEachRow(picture, 0, height, [&](int32_t r) {
        if (r % 4 == 0) {
            Triple value{};
            for (size_t c = fromRight.size(); c-- > 0;) {
                follow(value, blurred[static_cast<size_t>(r / 4) * columns + c / 4]);
                fromRight[c] = value;
            }
        }
        Triple value{};
        for (size_t c = 0; c < fromRight.size(); ++c) {
            follow(value, fromRight[c]);
            if (r == 0) {
                downwards[c] = value;
            } else {
                follow(downwards[c], value);
            }
            uint16_t* pixel = picture.image.Pixel(r, static_cast<int64_t>(c));
            const Triple& around = downwards[c];
            // Brings the surroundings to the brightness of the pixel, so that the balance of the
            // layers counts. With 100 in each layer and 200, 220 and 180 around, that gives 109,
            // 119 and 98. The curves turn the differences 9, 19 and -2 into 5, 10 and -1, `common`
            // is 1, and the pixel becomes 104, 109, 98.
            const int64_t factor = ((int64_t{60} + pixel[0] + pixel[1] + pixel[2]) << 16) /
                                   (int64_t{60} + around[0] + around[1] + around[2]);
            Triple cast;
            for (size_t k = 0; k < 3; ++k) {
                cast[k] = kCast[k](static_cast<int>(around[k] * factor >> 16) - pixel[k]);
            }
            const int common = (cast[0] + cast[1] + cast[2]) >> 3;
            for (size_t k = 0; k < 3; ++k) {
                pixel[k] = static_cast<uint16_t>(std::max(0, cast[k] + pixel[k] - common));
            }
        }
    });
}

}  // namespace

bool ProcessFoveon(RawPicture& picture) {
    // Each pass works in place on the result of the one before, so their order shapes the picture.
    // The first false ends the chain and leaves the picture partly processed.
    return SeparateLayers(picture) && SharpenRed(picture) && LimitToNeighbours(picture) &&
           SmoothByBrightness(picture) && MixColors(picture) && RemoveCast(picture);
}

}  // namespace qm
