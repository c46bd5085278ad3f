#include "engine/source/picture_look.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/formats/file_thumbnail.h"
#include "engine/image/packed_bitmap.h"

namespace qm {
namespace {

constexpr int kSide = PictureLook::kSide;
constexpr int kSquare = 4, kSquarePixels = kSquare * kSquare;

// Film strips, long or upright: so many pixels of their looks count as one, which is square in the
// file.
struct Grain {
    int width = 1, height = 1;
    bool IsStrip() const { return width > 1 || height > 1; }
};

Grain FindGrain(const PictureLook& look) {
    constexpr double kShortestStrip = 2.5;  // of three pictures, or two strips of six in one holder
    const auto count = [](double length, double width) {
        return length < kShortestStrip * width ? 1 : static_cast<int>(length / width + 0.5);
    };
    return {count(look.height, look.width), count(look.width, look.height)};
}

// Of the glass or the holder around the prints and slides: the tone that covers most, together with
// those that are at most `spread` lighter or darker.
int FindGround(const PictureLook& look, int spread) {
    std::array<int, 256> areas{};
    for (const int grey : look.grey) {
        const int last = std::min(grey + spread, 255);
        for (int tone = std::max(grey - spread, 0); tone <= last; ++tone) ++areas[tone];
    }
    return static_cast<int>(std::ranges::max_element(areas) - areas.begin());
}

using Square = std::array<double, kSquarePixels>;

Square CutSquare(const PictureLook& look, const Grain& grain, int left, int top, bool mirrorX,
                 bool mirrorY) {
    Square square{};
    for (int i = 0; i < kSquare * grain.height; ++i) {
        for (int j = 0; j < kSquare * grain.width; ++j) {
            const int x = left + j, y = top + i;
            square[i / grain.height * kSquare + j / grain.width] +=
                look.grey[(mirrorY ? kSide - 1 - y : y) * kSide + (mirrorX ? kSide - 1 - x : x)];
        }
    }
    for (double& pixel : square) pixel /= grain.width * grain.height;
    return square;
}

bool Touches(const Square& square, int ground, int spread) {
    return std::ranges::any_of(square,
                               [&](double grey) { return std::abs(grey - ground) <= spread; });
}

// What is the same along a whole row or column, as gaps and perforation are.
void TakeLinesAway(Square& square) {
    std::array<double, kSquare> rows{}, columns{};
    for (int i = 0; i < kSquarePixels; ++i) {
        rows[i / kSquare] += square[i] / kSquare;
        columns[i % kSquare] += square[i] / kSquare;
    }
    for (int i = 0; i < kSquarePixels; ++i) square[i] -= rows[i / kSquare] + columns[i % kSquare];
}

// Answers the standard deviation.
double TakeAverageAway(Square& square) {
    double sum = 0, squares = 0;
    for (const double pixel : square) sum += pixel;
    for (double& pixel : square) {
        pixel -= sum / kSquarePixels;
        squares += pixel * pixel;
    }
    return std::sqrt(squares / kSquarePixels);
}

// The correlation inside of small squares, on average; 0 for pictures that have nothing in common,
// 1 also for empty pages. Prints often lie in the same places, so their edges on the ground don't
// count, nor do the gaps and the perforation of film strips.
double CompareLooks(const PictureLook& before, const PictureLook& now, bool mirrorX, bool mirrorY) {
    constexpr int kFewSquares = 12;
    const Grain grain = FindGrain(before);
    const double noise = grain.IsStrip() ? 1 : 3;
    const int spread = grain.IsStrip() ? 0 : 6;
    const int ground = FindGround(before, spread), groundNow = FindGround(now, spread);
    double sum = 0;
    int count = 0;
    for (int top = 0; top + kSquare * grain.height <= kSide; top += kSquare / 2) {
        for (int left = 0; left + kSquare * grain.width <= kSide; left += kSquare / 2) {
            Square a = CutSquare(before, grain, left, top, false, false);
            Square b = CutSquare(now, grain, left, top, mirrorX, mirrorY);
            if (Touches(a, ground, spread)) continue;
            if (grain.IsStrip()) {
                if (Touches(b, groundNow, spread)) continue;
                TakeLinesAway(a);
                TakeLinesAway(b);
            }
            const double contrast = TakeAverageAway(a), contrastNow = TakeAverageAway(b);
            // Somebody may have cut the picture out.
            if (contrast <= noise || contrastNow <= noise) continue;
            double common = 0;
            for (int i = 0; i < kSquarePixels; ++i) common += a[i] * b[i] / kSquarePixels;
            sum += common / (contrast * contrastNow);
            ++count;
        }
    }
    return count < kFewSquares ? 1 : std::abs(sum / count);  // negatives may have been inverted
}

PictureLook SwapAxes(PictureLook look) {
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < y; ++x) std::swap(look.grey[y * kSide + x], look.grey[x * kSide + y]);
    }
    return look;
}

bool IsAlike(const PictureLook& before, const PictureLook& now) {
    // Tried on scans of prints and pages: of 750 different pairs 98 % are below this, and of 1500
    // edited ones only some pages of text that were shifted or turned by 3 degrees. Of film strips
    // at least three of four are told apart.
    constexpr double kLeastLikeness = 0.35;
    for (const bool mirrorX : {false, true}) {
        for (const bool mirrorY : {false, true}) {
            if (CompareLooks(before, now, mirrorX, mirrorY) >= kLeastLikeness) return true;
        }
    }
    return false;
}

}  // namespace

PictureLook ReadPictureLook(const std::string& path) {
    constexpr int32_t kThumbnailSide = 8 * kSide;
    const std::optional<ImageFileSize> size = GetImageFileSize(path);
    if (!size) return {};
    return MakePictureLook(ReadFileThumbnail(path, {kThumbnailSide, kThumbnailSide}).picture,
                           size->pixels);
}

PictureLook MakePictureLook(const PackedDib& thumbnail, SIZE pixels) {
    PackedDib small = CreateDib(kSide, kSide, 32, true);
    if (!thumbnail || !small) return {};
    StretchBitmap(thumbnail, GetDibRect(thumbnail), small, GetDibRect(small), false);
    PictureLook look{pixels.cx, pixels.cy, {}};
    const Rows<uint8_t> rows = GetDibRows(small);
    for (int i = 0; i < kSide * kSide; ++i) {
        const int x = i % kSide, y = i / kSide;
        look.grey[i] =
            static_cast<uint8_t>((rows.At(x, y, 0) + 2 * rows.At(x, y, 1) + rows.At(x, y, 2)) / 4);
    }
    return look;
}

bool ShowsOtherPicture(const PictureLook& before, const std::string& path) {
    if (before.IsEmpty()) return false;
    const PictureLook now = ReadPictureLook(path);
    if (now.width != before.width || now.height != before.height) return false;
    // A square one keeps its sides when it is turned by a quarter.
    const bool mayBeTurned = now.width == now.height;
    return !IsAlike(before, now) && !(mayBeTurned && IsAlike(before, SwapAxes(now)));
}

}  // namespace qm
