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

PictureLook Mirror(const PictureLook& look, bool mirrorX, bool mirrorY) {
    PictureLook mirrored = look;
    for (int i = 0; i < kSide * kSide; ++i) {
        const int x = i % kSide, y = i / kSide;
        mirrored.grey[i] =
            look.grey[(mirrorY ? kSide - 1 - y : y) * kSide + (mirrorX ? kSide - 1 - x : x)];
    }
    return mirrored;
}

PictureLook Move(const PictureLook& look, int right, int down) {
    PictureLook moved = look;
    for (int i = 0; i < kSide * kSide; ++i) {
        const int x = std::clamp(i % kSide - right, 0, kSide - 1);
        const int y = std::clamp(i / kSide - down, 0, kSide - 1);
        moved.grey[i] = look.grey[y * kSide + x];
    }
    return moved;
}

PictureLook SwapAxes(PictureLook look) {
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < y; ++x) std::swap(look.grey[y * kSide + x], look.grey[x * kSide + y]);
    }
    return look;
}

// What lies inside of the clear edge of a film, its holder, or the glass.
struct Inside {
    int left = 0, top = 0, right = kSide, bottom = kSide;

    bool Holds(int x, int y, int width, int height) const {
        return x >= left && y >= top && x + width <= right && y + height <= bottom;
    }
};

bool IsEven(const PictureLook& look, int line, bool isRow) {
    constexpr int kSpread = 2;
    constexpr double kLeastShare = 0.85;
    std::array<int, kSide> tones;
    for (int i = 0; i < kSide; ++i)
        tones[i] = look.grey[isRow ? line * kSide + i : i * kSide + line];
    std::ranges::sort(tones);
    return std::ranges::count_if(tones, [&](int tone) {
               return std::abs(tone - tones[kSide / 2]) <= kSpread;
           }) >= kLeastShare * kSide;
}

Inside FindInside(const PictureLook& look) {
    Inside inside;
    while (inside.top < kSide && IsEven(look, inside.top, true)) ++inside.top;
    while (inside.bottom > inside.top && IsEven(look, inside.bottom - 1, true)) --inside.bottom;
    while (inside.left < kSide && IsEven(look, inside.left, false)) ++inside.left;
    while (inside.right > inside.left && IsEven(look, inside.right - 1, false)) --inside.right;
    // The next line shows some of both.
    if (inside.top > 0) ++inside.top;
    if (inside.left > 0) ++inside.left;
    if (inside.bottom < kSide) --inside.bottom;
    if (inside.right < kSide) --inside.right;
    return inside;
}

// How much lighter or darker than the ground still counts as ground: less on pale negatives.
int FindSpread(const PictureLook& look, const Inside& inside) {
    constexpr int kLargest = 6;
    constexpr double kShare = 1 / 15.0;  // of the standard deviation
    double sum = 0, squares = 0;
    int count = 0;
    for (int y = inside.top; y < inside.bottom; ++y) {
        for (int x = inside.left; x < inside.right; ++x) {
            const double grey = look.grey[y * kSide + x];
            sum += grey;
            squares += grey * grey;
            ++count;
        }
    }
    if (count == 0) return 0;
    const double variance = squares / count - sum / count * sum / count;
    return std::min(static_cast<int>(std::sqrt(std::max(variance, 0.0)) * kShare + 0.5), kLargest);
}

// Of the glass or the holder between the prints and slides: the tone that covers most, together
// with those that are at most `spread` lighter or darker.
int FindGround(const PictureLook& look, int spread) {
    std::array<int, 256> areas{};
    for (const int grey : look.grey) {
        const int last = std::min(grey + spread, 255);
        for (int tone = std::max(grey - spread, 0); tone <= last; ++tone) ++areas[tone];
    }
    return static_cast<int>(std::ranges::max_element(areas) - areas.begin());
}

using Square = std::array<double, kSquarePixels>;

Square CutSquare(const PictureLook& look, const Grain& grain, int left, int top) {
    Square square{};
    for (int i = 0; i < kSquare * grain.height; ++i) {
        for (int j = 0; j < kSquare * grain.width; ++j) {
            square[i / grain.height * kSquare + j / grain.width] +=
                look.grey[(top + i) * kSide + left + j];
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
// 1 also for empty pages. Pictures often lie in the same places, so their edges don't count, nor do
// the gaps and the perforation of film strips.
double CompareLooks(const PictureLook& before, const PictureLook& now) {
    constexpr int kFewSquares = 12;
    constexpr double kNoise = 1;
    const Grain grain = FindGrain(before);
    const int width = kSquare * grain.width, height = kSquare * grain.height;
    const Inside inside = grain.IsStrip() ? Inside() : FindInside(before);
    const Inside insideNow = grain.IsStrip() ? Inside() : FindInside(now);
    const int spread = grain.IsStrip() ? 0 : FindSpread(before, inside);
    const int ground = FindGround(before, spread), groundNow = FindGround(now, spread);
    double sum = 0;
    int count = 0;
    for (int top = 0; top + height <= kSide; top += kSquare / 2) {
        for (int left = 0; left + width <= kSide; left += kSquare / 2) {
            if (!inside.Holds(left, top, width, height) ||
                !insideNow.Holds(left, top, width, height))
                continue;
            Square a = CutSquare(before, grain, left, top);
            Square b = CutSquare(now, grain, left, top);
            if (Touches(a, ground, spread)) continue;
            if (grain.IsStrip()) {
                if (Touches(b, groundNow, spread)) continue;
                TakeLinesAway(a);
                TakeLinesAway(b);
            }
            const double contrast = TakeAverageAway(a), contrastNow = TakeAverageAway(b);
            // Somebody may have cut the picture out.
            if (contrast <= kNoise || contrastNow <= kNoise) continue;
            double common = 0;
            for (int i = 0; i < kSquarePixels; ++i) common += a[i] * b[i] / kSquarePixels;
            sum += common / (contrast * contrastNow);
            ++count;
        }
    }
    return count < kFewSquares ? 1 : std::abs(sum / count);  // negatives may have been inverted
}

// Also when the same original was scanned again and lay a few millimetres away.
bool IsAlikeInPlace(const PictureLook& before, const PictureLook& now) {
    // Tried on made scans of prints, slides, negatives, film strips and pages: of 5100 different
    // pairs nine of ten are below this, and of 7700 edited and moved ones only 29, nearly all pages
    // of text.
    constexpr double kLeastLikeness = 0.35;
    for (const int right : {0, -1, 1}) {
        for (const int down : {0, -1, 1}) {
            if (CompareLooks(before, Move(now, right, down)) >= kLeastLikeness) return true;
        }
    }
    return false;
}

// A square one keeps its sides when it is turned by a quarter.
bool IsAlike(const PictureLook& before, const PictureLook& now) {
    const bool isSquare = now.width == now.height;
    for (const bool mirrorX : {false, true}) {
        for (const bool mirrorY : {false, true}) {
            const PictureLook mirrored = Mirror(now, mirrorX, mirrorY);
            if (IsAlikeInPlace(before, mirrored) ||
                (isSquare && IsAlikeInPlace(before, SwapAxes(mirrored))))
                return true;
        }
    }
    return false;
}

bool HaveSameSides(const PictureLook& a, const PictureLook& b) {
    return a.width == b.width && a.height == b.height;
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
    return HaveSameSides(before, now) && !IsAlike(before, now);
}

bool ShowsPictureTurned(const PictureLook& before, const std::string& path) {
    if (before.IsEmpty()) return false;
    const PictureLook now = ReadPictureLook(path);
    return HaveSameSides(before, now) && !IsAlikeInPlace(before, now) && IsAlike(before, now);
}

}  // namespace qm
