/*
 * Creates bitmaps that hold a header and their pixels in one block, and fills, copies, shades,
 * averages, scales and turns them. `CreateDib` fixes the layout, and the small getters derive
 * size, row length and pixel address from the header, so the other functions rely on what it
 * wrote. Work on colours goes through `GetDibRows`, which presents the stored blue, green, red as
 * planes 0 to 2 of red, green, blue and gives no rows for 8 bits. Rectangles pass through
 * `CutToDib` before pixels are touched, and scaling first computes weights per axis and then
 * applies them row by row.
 */
#include "engine/image/packed_bitmap.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/image/oriented_rows.h"

namespace qm {
namespace {

constexpr int32_t kPixelsPerMetre = 7874;  // 200 dots per inch

// The far edges are clamped first and then bound the near ones, so the result never has a negative
// size. In a bitmap of 100 x 50, left -10, top 40, right 120, bottom 80 becomes 0, 40, 100, 50. A
// reversed or fully outside rectangle becomes empty, as does any rectangle of an empty bitmap.
RECT CutToDib(const PackedDib& dib, RECT rect) {
    const RECT bounds = GetDibRect(dib);
    rect.bottom = std::clamp(rect.bottom, 0, bounds.bottom);
    rect.top = std::clamp(rect.top, 0, rect.bottom);
    rect.right = std::clamp(rect.right, 0, bounds.right);
    rect.left = std::clamp(rect.left, 0, rect.right);
    return rect;
}

// Guards the raw memory copies: equal headers mean equal row length and block size, so one offset
// is valid in both bitmaps. Two empty bitmaps don't count as alike.
bool HaveSameForm(const PackedDib& a, const PackedDib& b) {
    if (!a || !b) return false;
    const BITMAPINFOHEADER& first = a.Header();
    const BITMAPINFOHEADER& second = b.Header();
    return first.biWidth == second.biWidth && first.biHeight == second.biHeight &&
           first.biBitCount == second.biBitCount && first.biCompression == second.biCompression &&
           first.biSizeImage == second.biSizeImage;
}

// Replaces each colour value in the rectangle by `change(value)`.
template <class Change>
void ChangeColors(const PackedDib& dib, const RECT& rect, Change change) {
    // Bitmaps of 8 bits have no colour rows and stay as they are. The fourth byte of 32-bit pixels
    // isn't a plane, so it isn't changed either.
    const Rows<uint8_t> rows = GetDibRows(dib);
    if (!rows.data) return;
    const RECT area = CutToDib(dib, rect);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        for (int32_t x = area.left; x < area.right; ++x) {
            for (int plane = 0; plane < 3; ++plane) {
                uint8_t& value = rows.At(x, y, plane);
                value = uint8_t(change(value));
            }
        }
    }
}

// Source samples that a new sample covers along one axis: `first` up to `first + count`. The first
// and the last are covered in part.
struct Cover {
    int32_t first = 0;
    int32_t count = 0;  // 0 when the new sample lies outside the source
    float firstWeight = 0;
    float lastWeight = 0;
};

// Covers of the new samples `begin` up to `end`, for a scale that maps `target` to `source`.
std::vector<Cover> CoverAxis(int32_t begin, int32_t end, int32_t targetStart, int32_t targetSize,
                             int32_t sourceStart, int32_t sourceSize, int32_t limit,
                             Scaling scaling) {
    // `begin` and `end` are already cut to the target bitmap, while `targetStart` and `targetSize`
    // describe the uncut rectangle. That keeps the scale the same however much is cut off.
    // `targetSize` must not be 0.
    std::vector<Cover> covers(std::max(end - begin, 0));
    const double scale = double(sourceSize) / targetSize;
    for (int32_t i = begin; i < end; ++i) {
        Cover& cover = covers[i - begin];
        // Example: 10 source samples onto 4 new ones give a scale of 2.5, so new sample 1 spans
        // 2.5 to 5.0. That is `first` 2 and `count` 3, with the weights 0.5, 1 and 1.
        double from = sourceStart + (i - targetStart) * scale;
        double to = sourceStart + (i - targetStart + 1) * scale;
        // Narrows the span to the one whole sample under its centre: 2.5 to 5.0 has its centre at
        // 3.75 and becomes 3 to 4, with weight 1.
        if (scaling == Scaling::kNearest) {
            const double centre = std::floor((from + to) / 2);
            from = centre;
            to = centre + 1;
        }
        // `limit` is the size of the source bitmap, not of the source rectangle. A span wholly
        // outside keeps `count` 0, and `StretchBitmap` then leaves the new sample untouched.
        from = std::max(from, 0.0);
        to = std::min(to, double(limit));
        if (from >= to) continue;
        cover.first = int32_t(from);
        // `to` is exclusive: a span that ends exactly at 5.0 has 4 as its last sample, with the
        // full weight 1.
        const int32_t last = std::max(int32_t(std::ceil(to)) - 1, cover.first);
        cover.count = last - cover.first + 1;
        cover.firstWeight = float(std::min(to, cover.first + 1.0) - from);
        cover.lastWeight = float(to - last);
    }
    return covers;
}

// The first index is tested first because a cover of one sample has its whole weight in
// `firstWeight`. When enlarging, a span of 0.25 to 0.5 lies in sample 0 alone and weighs 0.25.
float WeightAt(const Cover& cover, int32_t index) {
    if (index == 0) return cover.firstWeight;
    return index == cover.count - 1 ? cover.lastWeight : 1;
}

}  // namespace

PackedDib CreateDib(SIZE size, int bitsPerPixel) {
    PackedDib dib;
    if (size.cx < 1 || size.cy < 1) return dib;
    if (bitsPerPixel != 8 && bitsPerPixel != 24 && bitsPerPixel != 32) return dib;
    // Rounds the row up to whole groups of 32 bits: 5 pixels of 24 bits are 120 bits, which makes
    // 16 bytes with 1 byte of padding. The 64-bit arithmetic keeps large sizes from overflowing
    // before the limit is checked.
    const int64_t rowBytes = (int64_t{bitsPerPixel} * size.cx + 31) / 32 * 4;
    const int64_t bytes = rowBytes * size.cy;
    if (bytes > std::numeric_limits<uint32_t>::max()) return dib;  // the header can't hold it
    // The pixels follow the header directly; no room is set aside for a colour table, not even
    // with 8 bits. `nothrow` turns a failed allocation into an empty bitmap instead of an
    // exception.
    dib.m_block.reset(new (std::nothrow) uint8_t[sizeof(BITMAPINFOHEADER) + bytes]);
    if (!dib) return dib;
    BITMAPINFOHEADER header;
    header.biWidth = size.cx;
    // A negative height marks top-down rows in this header format. `GetDibHeight` negates it
    // again, so callers get a positive height.
    header.biHeight = -size.cy;  // the top row first
    header.biBitCount = uint16_t(bitsPerPixel);
    header.biSizeImage = uint32_t(bytes);
    header.biXPelsPerMeter = header.biYPelsPerMeter = kPixelsPerMetre;
    std::memcpy(dib.m_block.get(), &header, sizeof(header));
    return dib;
}

// If the allocation fails, `copy` is empty, `CopyDibPixels` does nothing with it, and the caller
// receives an empty bitmap.
PackedDib DuplicateDib(const PackedDib& dib) {
    if (!dib) return {};
    PackedDib copy = CreateDib({GetDibWidth(dib), GetDibHeight(dib)}, dib.Header().biBitCount);
    CopyDibPixels(dib, copy);
    return copy;
}

int32_t GetDibWidth(const PackedDib& dib) { return dib ? dib.Header().biWidth : 0; }

int32_t GetDibHeight(const PackedDib& dib) { return dib ? -dib.Header().biHeight : 0; }

RECT GetDibRect(const PackedDib& dib) { return {0, 0, GetDibWidth(dib), GetDibHeight(dib)}; }

// The division is exact, since `CreateDib` stores row length times height as the image size. The
// result includes the padding.
ptrdiff_t GetDibRowBytes(const PackedDib& dib) {
    return dib ? dib.Header().biSizeImage / GetDibHeight(dib) : 0;
}

// Gives write access even through a const bitmap. The block still belongs to the `PackedDib`, so
// the pointer is valid only as long as that block lives.
uint8_t* GetDibBits(const PackedDib& dib) {
    return dib ? dib.m_block.get() + sizeof(BITMAPINFOHEADER) : nullptr;
}

Rows<uint8_t> GetDibRows(const PackedDib& dib) {
    if (!dib || dib.Header().biBitCount < 24) return {};
    // The data pointer starts at the red byte of the first pixel, offset 2, and the plane step of
    // -1 leads from there to green at offset 1 and blue at offset 0.
    return {GetDibBits(dib) + 2,
            GetDibWidth(dib),
            GetDibHeight(dib),
            3,
            GetDibRowBytes(dib),
            dib.Header().biBitCount / 8,
            -1};
}

void FillDib(PackedDib& dib, COLORREF color) { FillDibGradient(dib, color, color); }

void FillDibGradient(PackedDib& dib, COLORREF from, COLORREF to) {
    const Rows<uint8_t> rows = GetDibRows(dib);
    if (!rows.data) return;
    const int pixelBytes = dib.Header().biBitCount / 8;
    uint8_t* firstRow = GetDibBits(dib);
    // Also clears the padding and the fourth byte of 32-bit pixels, which the loop below doesn't
    // write.
    std::memset(firstRow, 0, rows.rowStep);
    for (int plane = 0; plane < 3; ++plane) {
        // A `COLORREF` has red in its lowest byte, so plane 0 takes bits 0 to 7, plane 1 bits 8 to
        // 15 and plane 2 bits 16 to 23.
        const int start = from >> 8 * plane & 255;
        const int distance = int(to >> 8 * plane & 255) - start;
        // Columns for each level, in single precision.
        const float columns = float(rows.width) / float(distance);
        for (int32_t x = 0; x < rows.width; ++x) {
            // From 0 to 200 over 100 columns, a level lasts 0.5 columns and column 99 gets 198. A
            // falling gradient has a negative `columns` and so subtracts. Equal ends are handled
            // apart because their quotient isn't usable.
            const int value = distance == 0 ? start : start + int(float(x) / columns);
            firstRow[x * pixelBytes + 2 - plane] = uint8_t(std::clamp(value, 0, 255));
        }
    }
    // All rows are alike, so only the first is computed and the others are copied from it.
    for (int32_t y = 1; y < rows.count; ++y) {
        std::memcpy(firstRow + y * rows.rowStep, firstRow, rows.rowStep);
    }
}

void CopyDibPixels(const PackedDib& source, PackedDib& destination) {
    if (!HaveSameForm(source, destination)) return;
    std::memcpy(GetDibBits(destination), GetDibBits(source), source.Header().biSizeImage);
}

void CopyDibRect(const PackedDib& source, PackedDib& destination, RECT rect) {
    if (!HaveSameForm(source, destination)) return;
    // Cutting to the source is enough for both bitmaps, since they have the same size.
    rect = CutToDib(source, rect);
    const ptrdiff_t pixelBytes = source.Header().biBitCount / 8;
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const ptrdiff_t start = y * GetDibRowBytes(source) + rect.left * pixelBytes;
        std::memcpy(GetDibBits(destination) + start, GetDibBits(source) + start,
                    (rect.right - rect.left) * pixelBytes);
    }
}

void InvertDibRect(PackedDib& dib, RECT rect) {
    // Inverting the same rectangle a second time restores the pixels.
    ChangeColors(dib, rect, [](int value) { return 255 - value; });
}

void InvertDib(PackedDib& dib) { InvertDibRect(dib, GetDibRect(dib)); }

// Moves each value halfway to black or to white: 200 becomes 100 or 227. Other settings change
// nothing. The rounding loses information, so shading can't be undone; keep the unshaded bitmap if
// it is needed again.
void ShadeDibRect(PackedDib& dib, RECT rect, PreviewLight light) {
    if (light == PreviewLight::kDark) {
        ChangeColors(dib, rect, [](int value) { return value / 2; });
    } else if (light == PreviewLight::kLight) {
        ChangeColors(dib, rect, [](int value) { return (value + 255) / 2; });
    }
}

void ShadeDib(PackedDib& dib, PreviewLight light) { ShadeDibRect(dib, GetDibRect(dib), light); }

COLORREF AverageDibColor(const PackedDib& dib, int32_t x, int32_t y, int32_t radius) {
    const Rows<uint8_t> rows = GetDibRows(dib);
    if (!rows.data) return 0;
    // Only points beyond the right or bottom edge are pulled back to the last pixel. Around a
    // corner, the cut leaves fewer pixels: radius 1 at (0, 0) averages 4 of them, not 9.
    x = std::min(x, rows.width - 1);
    y = std::min(y, rows.count - 1);
    const RECT area = CutToDib(dib, {x - radius, y - radius, x + radius + 1, y + radius + 1});
    const int64_t pixels = int64_t{area.right - area.left} * (area.bottom - area.top);
    if (pixels < 1) return 0;
    int64_t sums[3] = {};
    for (int32_t row = area.top; row < area.bottom; ++row) {
        for (int32_t column = area.left; column < area.right; ++column) {
            for (int plane = 0; plane < 3; ++plane) sums[plane] += rows.At(column, row, plane);
        }
    }
    return RGB(int(sums[0] / pixels), int(sums[1] / pixels), int(sums[2] / pixels));
}

void StretchBitmap(const PackedDib& source, const RECT& sourceRect, PackedDib& destination,
                   const RECT& destinationRect, Scaling scaling) {
    const Rows<uint8_t> from = GetDibRows(source);
    const Rows<uint8_t> to = GetDibRows(destination);
    const int32_t width = destinationRect.right - destinationRect.left;
    const int32_t height = destinationRect.bottom - destinationRect.top;
    const int32_t sourceWidth = sourceRect.right - sourceRect.left;
    const int32_t sourceHeight = sourceRect.bottom - sourceRect.top;
    if (!from.data || !to.data || width < 1 || height < 1 || sourceWidth < 1 || sourceHeight < 1) {
        return;
    }
    // Only the destination is cut here. The source rectangle stays whole, and `CoverAxis` drops
    // what lies outside the source bitmap.
    const RECT area = CutToDib(destination, destinationRect);
    const std::vector<Cover> columns = CoverAxis(area.left, area.right, destinationRect.left, width,
                                                 sourceRect.left, sourceWidth, from.width, scaling);
    const std::vector<Cover> lines = CoverAxis(area.top, area.bottom, destinationRect.top, height,
                                               sourceRect.top, sourceHeight, from.count, scaling);
    const ptrdiff_t sourceStep = from.pixelStep;
    const bool fourBytes = to.pixelStep == 4;

    // Each call has its own `sums` and writes only its own destination rows, while the covers are
    // shared for reading. Source and destination must be different bitmaps, or rows would be read
    // after they were overwritten.
    ParallelRows(area.bottom - area.top, [&](int64_t first, int64_t last) {
        // One source row, already averaged over the rows that a new row covers.
        std::vector<float> sums(size_t(from.width) * 3);
        for (int64_t line = first; line < last; ++line) {
            const Cover& rows = lines[line];
            if (rows.count == 0) continue;
            float lineWeight = 0;
            std::fill(sums.begin(), sums.end(), 0.0F);
            for (int32_t i = 0; i < rows.count; ++i) {
                const float weight = WeightAt(rows, i);
                const uint8_t* row = from.Row(rows.first + i);
                for (int32_t x = 0; x < from.width; ++x) {
                    for (int plane = 0; plane < 3; ++plane) {
                        // The row pointer stands on red, so subtracting the plane number reaches
                        // green and blue.
                        sums[x * 3 + plane] += weight * row[x * sourceStep - plane];
                    }
                }
                lineWeight += weight;
            }
            const int32_t y = area.top + int32_t(line);
            for (int32_t x = area.left; x < area.right; ++x) {
                const Cover& cover = columns[x - area.left];
                if (cover.count == 0) continue;
                float color[3] = {};
                float total = 0;
                for (int32_t i = 0; i < cover.count; ++i) {
                    const float weight = WeightAt(cover, i);
                    for (int plane = 0; plane < 3; ++plane) {
                        color[plane] += weight * sums[(cover.first + i) * 3 + plane];
                    }
                    total += weight;
                }
                for (int plane = 0; plane < 3; ++plane) {
                    // Dividing by both weight sums normalises spans that were cut at an edge or
                    // are smaller than one sample. Values 10, 20 and 30 with the weights 0.5, 1
                    // and 1 give 55 / 2.5 = 22; the 0.5 rounds to the nearest value.
                    to.At(x, y, plane) = uint8_t(color[plane] / (total * lineWeight) + 0.5F);
                }
                // Counted from the red byte, offset 1 is the unused fourth byte of the pixel.
                if (fourBytes) to.Row(y)[x * 4 + 1] = 0;
            }
        }
    });
}

void StretchDibIntoDib(const PackedDib& source, const RECT& sourceRect, PackedDib& destination,
                       const RECT& destinationRect) {
    StretchBitmap(source, sourceRect, destination, destinationRect, Scaling::kAverage);
}

// The destination needs 4 * count bytes and must not overlap the source: it advances faster and
// would overwrite pixels not yet read.
void ConvertRgbToDibPixels(const uint8_t* source, uint8_t* destination, int64_t count) {
    for (int64_t i = 0; i < count; ++i, source += 3, destination += 4) {
        destination[0] = source[2];
        destination[1] = source[1];
        destination[2] = source[0];
        destination[3] = 0;
    }
}

void PrepareAlphaBits(PackedDib& dib, uint8_t alpha, uint32_t key) {
    if (!dib || dib.Header().biBitCount != 32) return;
    uint8_t* pixel = GetDibBits(dib);
    const uint8_t* end = pixel + dib.Header().biSizeImage;
    for (; pixel < end; pixel += 4) {
        uint32_t value;
        std::memcpy(&value, pixel, 4);
        // Compares all four bytes as they lie in memory, so a pixel matches only if its fourth
        // byte equals that of `key` too.
        const bool transparent = value == key;
        // With alpha 128, a colour value of 200 becomes 100. Each call multiplies again, so call
        // it once per drawn picture.
        for (int i = 0; i < 3; ++i) pixel[i] = transparent ? 0 : uint8_t(pixel[i] * alpha / 255);
        pixel[3] = transparent ? 0 : alpha;
    }
}

PackedDib OrientDib(const PackedDib& dib, const RECT& wanted, Orientation orientation) {
    const RECT part = CutToDib(dib, wanted);
    SIZE size{part.right - part.left, part.bottom - part.top};
    if (!dib || size.cx <= 0 || size.cy <= 0) return {};
    Rows<uint8_t> rows = GetDibRows(dib);
    // Narrows the view to the cut part without copying: first the rows, then the left edge and the
    // width. The axes are swapped only afterwards, because `rows` describes the source and `size`
    // from then on the result.
    rows = rows.Part(part.top, size.cy);
    rows.data += part.left * rows.pixelStep;
    rows.width = size.cx;
    if (orientation.swapAxes) std::swap(size.cx, size.cy);
    PackedDib turned = CreateDib(size, 24);
    if (turned) TransformImageRows<uint8_t>(rows, GetDibRows(turned), orientation);
    return turned;
}

}  // namespace qm
