// `PackedDib` is the bitmap in which previews, thumbnails, frame renderings and dialog pictures
// travel between rooms: a standard 40-byte header followed by the rows, in one block. Everything
// here works without a window; drawing lives in `windows/kit/`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "engine/image/orientation.h"
#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

// The top row comes first. Rows are padded to 4 bytes; pixels are blue, green, red, and 0 in the
// fourth byte of 32 bits. Rectangles are cut to the bitmap. An empty `PackedDib` stands for "no
// bitmap"; all operations accept it and do nothing.
class PackedDib {
 public:
    PackedDib() = default;
    explicit operator bool() const { return m_block != nullptr; }

    const BITMAPINFOHEADER& Header() const {
        return *reinterpret_cast<const BITMAPINFOHEADER*>(m_block.get());
    }
    // The whole block: header and pixels.
    const uint8_t* Block() const { return m_block.get(); }

 private:
    friend PackedDib CreateDib(SIZE size, int bitsPerPixel);
    friend uint8_t* GetDibBits(const PackedDib& dib);
    std::unique_ptr<uint8_t[]> m_block;
};

// Empty for a depth other than 8, 24 or 32, for a size below 1 and when memory runs out. The pixels
// are not set.
PackedDib CreateDib(SIZE size, int bitsPerPixel = 32);
PackedDib DuplicateDib(const PackedDib& dib);

int32_t GetDibWidth(const PackedDib& dib);
int32_t GetDibHeight(const PackedDib& dib);
RECT GetDibRect(const PackedDib& dib);
ptrdiff_t GetDibRowBytes(const PackedDib& dib);
uint8_t* GetDibBits(const PackedDib& dib);  // first row in memory
// The pixels as rows of red, green, blue; for 24 and 32 bits.
Rows<uint8_t> GetDibRows(const PackedDib& dib);

void FillDib(PackedDib& dib, COLORREF color);
// Runs from one colour to the other along each row; the last column stops a step short.
void FillDibGradient(PackedDib& dib, COLORREF from, COLORREF to);
// These two copy between bitmaps of the same size and depth only.
void CopyDibPixels(const PackedDib& source, PackedDib& destination);
void CopyDibRect(const PackedDib& source, PackedDib& destination, RECT rect);
void InvertDibRect(PackedDib& dib, RECT rect);
void InvertDib(PackedDib& dib);

// How the preview shows what lies outside the current frame; the values of the general settings.
enum class PreviewLight : int16_t { kDark = 1, kOff = 2, kLight = 3 };
void ShadeDibRect(PackedDib& dib, RECT rect, PreviewLight light);
void ShadeDib(PackedDib& dib, PreviewLight light);

// Average of the pixels up to `radius` around (x, y); 0 when there are none.
COLORREF AverageDibColor(const PackedDib& dib, int32_t x, int32_t y, int32_t radius);

// A new pixel is the average of the area that it covers, or the pixel at its centre.
enum class Scaling { kAverage, kNearest };
// Scales a rectangle of one bitmap into a rectangle of another. Parts of either rectangle outside
// its bitmap are left out without changing the scale.
void StretchBitmap(const PackedDib& source, const RECT& sourceRect, PackedDib& destination,
                   const RECT& destinationRect, Scaling scaling);
void StretchDibIntoDib(const PackedDib& source, const RECT& sourceRect, PackedDib& destination,
                       const RECT& destinationRect);

// A part of the bitmap mirrored and turned, with 24 bits. `InverseOrientation` brings the result
// back.
PackedDib OrientDib(const PackedDib& dib, const RECT& part, Orientation orientation);

// `count` pixels of red, green, blue to pixels of blue, green, red, 0.
void ConvertRgbToDibPixels(const uint8_t* source, uint8_t* destination, int64_t count);
// Prepares 32-bit pixels for blending: the colour `key` becomes transparent, all others get `alpha`
// and colours multiplied by it.
void PrepareAlphaBits(PackedDib& dib, uint8_t alpha, uint32_t key);

}  // namespace qm
