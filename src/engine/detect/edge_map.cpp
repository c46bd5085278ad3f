/*
 * Marks the pixels where grey tones change most steeply: it smooths the picture, measures
 * steepness and direction, thins the result to ridges and then chooses between strong and weak
 * ridges. Smoothed tones stay whole numbers, `kWeightSum` times too large, and the thresholds
 * carry the same factor, so the sums needn't be divided back. Steepness is held for three rows at
 * a time inside the thinning pass instead of for the whole picture. Each pass reads the finished
 * result of the one before and writes its own rows, so bands of rows can run in parallel.
 */
#include "engine/detect/edge_map.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

// A Gaussian with a sigma of half a pixel, in whole numbers: sums of it are exact, so that equal
// edges stay equal in every build.
constexpr int kCentre = 61440;
constexpr int kDirect = 8315;
constexpr int kDiagonal = 1125;
constexpr int kSecond = 21;  // two pixels away along a row or column
constexpr int kKnight = 3;
constexpr int kWeights[5][5] = {{0, kKnight, kSecond, kKnight, 0},
                                {kKnight, kDiagonal, kDirect, kDiagonal, kKnight},
                                {kSecond, kDirect, kCentre, kDirect, kSecond},
                                {kKnight, kDiagonal, kDirect, kDiagonal, kKnight},
                                {0, kKnight, kSecond, kKnight, 0}};
// Comes to 99308. A white pixel smooths to 255 times that, 25323540, which fits an int32_t;
// squares of the Sobel sums don't and need 64 bits.
constexpr int64_t kWeightSum = kCentre + 4 * (kDirect + kDiagonal + kSecond) + 8 * kKnight;

constexpr int64_t Square(int64_t value) { return value * value; }
// Steepness of the grey tones (Sobel, in grey levels) above which a pixel is an edge, and above
// which it is one beside a pixel that is.
constexpr int64_t kStrong = Square(20 * kWeightSum);
// Squared, so that no root is needed for each pixel. A straight upright step of 6 grey levels
// gives a Sobel value of about 21.4 and is strong, one of 4 levels gives 14.3 and is weak, one of
// 3 gives 10.7 and is dropped.
constexpr int64_t kWeak = Square(12 * kWeightSum);

// `kWeightSum` times the smoothed picture. The outer two pixels stay 0.
std::vector<int32_t> SmoothImageGaussian(const Rows<const uint8_t>& grey) {
    std::vector<int32_t> smooth(size_t{1} * grey.width * grey.count);
    ParallelRows(
        grey.count - 4,
        [&](int64_t first, int64_t last) {
            for (int64_t y = first + 2; y < last + 2; ++y) {
                int32_t* out = smooth.data() + y * grey.width;
                for (int dy = -2; dy <= 2; ++dy)
                    for (int dx = -2; dx <= 2; ++dx) {
                        const int weight = kWeights[dy + 2][dx + 2];
                        if (weight == 0) continue;
                        // Starts at the neighbour of column 2, so that the offset for `x` reaches
                        // the pixel `dx` columns and `dy` rows away from it.
                        const uint8_t* in = &grey.At(dx + 2, static_cast<int32_t>(y + dy));
                        for (int32_t x = 2; x < grey.width - 2; ++x)
                            out[x] += weight * in[(x - 2) * grey.pixelStep];
                    }
            }
        },
        32);
    return smooth;
}

// The row and column from a pixel to the next one across an edge.
enum Direction : uint8_t { kAcross, kFalling, kDown, kRising };

Direction ClassifyGradient(int64_t dx, int64_t dy) {
    constexpr double kTangent = 0.41421356237309503;  // of an eighth of half a turn
    // Less than a hundredth of a grey level across counts as none, which also keeps zero out of
    // the division.
    if (std::abs(dx) * 100 < kWeightSum) return kDown;
    const double steepness = double(std::abs(dy)) / double(std::abs(dx));
    if (steepness < kTangent) return kAcross;
    if (steepness >= 1 / kTangent) return kDown;
    // Rows count downwards, so equal signs mean that the tones change towards the lower right or
    // upper left: 500000 for both gives a steepness of 1 and `kFalling`.
    return (dx > 0) == (dy > 0) ? kFalling : kRising;
}

struct GradientRow {
    std::vector<int64_t> squares;  // of the steepness
    std::vector<Direction> directions;
};

}  // namespace

EdgeMap ComputeEdgeMap(const Rows<const uint8_t>& grey) {
    const int32_t width = grey.width;
    const int32_t height = grey.count;
    EdgeMap map{width, height, std::vector<uint8_t>(size_t{1} * width * height)};
    // `height - 7` rows are examined, a single one at a height of 8. Smaller pictures get a map of
    // their full size without a mark.
    if (width < 8 || height < 8) return map;
    const std::vector<int32_t> smooth = SmoothImageGaussian(grey);

    const auto measure = [&](int64_t y, GradientRow& row) {
        row.squares.assign(width, 0);
        row.directions.resize(width);
        // Rows this near the border lack smoothed neighbours and keep a steepness of 0. Their
        // directions may be left from another row, but below `kWeak` they aren't read.
        if (y < 3 || y >= height - 3) return;
        const int32_t* above = smooth.data() + (y - 1) * width;
        const int32_t* here = above + width;
        const int32_t* below = here + width;
        for (int32_t x = 3; x < width - 3; ++x) {
            const int64_t dx = int64_t{above[x + 1]} - above[x - 1] +
                               2 * (int64_t{here[x + 1]} - here[x - 1]) + below[x + 1] -
                               below[x - 1];
            const int64_t dy = int64_t{below[x - 1]} - above[x - 1] +
                               2 * (int64_t{below[x]} - above[x]) + below[x + 1] - above[x + 1];
            row.squares[x] = dx * dx + dy * dy;
            row.directions[x] = ClassifyGradient(dx, dy);
        }
    };

    // Only the steepest pixels across an edge remain, as strong or weak ones.
    constexpr uint8_t kStrongMark = 2;
    constexpr uint8_t kWeakMark = 1;
    std::vector<uint8_t> ridges(map.marks.size());
    ParallelRows(
        height - 7,
        [&](int64_t first, int64_t last) {
            std::array<GradientRow, 3> rows;
            // Each band measures its own first two rows and so needs nothing from the band before
            // it.
            measure(first + 2, rows[0]);
            measure(first + 3, rows[1]);
            for (int64_t y = first + 3; y < last + 3; ++y) {
                measure(y + 1, rows[2]);
                const int64_t* above = rows[0].squares.data();
                const int64_t* here = rows[1].squares.data();
                const int64_t* below = rows[2].squares.data();
                for (int32_t x = 3; x < width - 4; ++x) {
                    const int64_t steepness = here[x];
                    if (steepness < kWeak) continue;
                    int64_t before = 0;
                    int64_t behind = 0;
                    switch (rows[1].directions[x]) {
                        case kAcross:
                            before = here[x - 1];
                            behind = here[x + 1];
                            break;
                        case kFalling:
                            before = above[x - 1];
                            behind = below[x + 1];
                            break;
                        case kDown:
                            before = above[x];
                            behind = below[x];
                            break;
                        case kRising:
                            before = above[x + 1];
                            behind = below[x - 1];
                            break;
                    }
                    // Equal neighbours don't push each other out: a sharp step between two columns
                    // is equally steep in both, and both stay.
                    if (steepness >= before && steepness >= behind)
                        ridges[y * width + x] = steepness > kStrong ? kStrongMark : kWeakMark;
                }
                // The row below becomes the current one, and the oldest buffer is filled anew in
                // the next turn.
                std::rotate(rows.begin(), rows.begin() + 1, rows.end());
            }
        },
        32);

    ParallelRows(
        height - 7,
        [&](int64_t first, int64_t last) {
            for (int64_t y = first + 3; y < last + 3; ++y)
                for (int32_t x = 3; x < width - 4; ++x) {
                    const uint8_t* ridge = ridges.data() + y * width + x;
                    uint8_t strongest = *ridge;
                    if (strongest == 0) continue;
                    for (int dy = -1; dy <= 1; ++dy)
                        for (int dx = -1; dx <= 1; ++dx)
                            strongest = std::max(strongest, ridge[dy * width + dx]);
                    // A weak ridge needs a strong one among its eight neighbours. Marks go to
                    // `map` and not into `ridges`, so a weak pixel that stays doesn't carry the
                    // next weak one along, and the order of the rows makes no difference.
                    if (strongest == kStrongMark) map.marks[y * width + x] = EdgeMap::kEdge;
                }
        },
        32);
    return map;
}

}  // namespace qm
