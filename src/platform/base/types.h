// The plain geometry and bitmap types that windows and engine share. Rectangles leave out their
// right column and bottom row.
#pragma once

#include <cstdint>

namespace qm {

struct POINT {
    int32_t x = 0;
    int32_t y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    int32_t cx = 0;
    int32_t cy = 0;
    bool operator==(const SIZE&) const = default;
};

struct RECT {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    bool operator==(const RECT&) const = default;
};

// A colour as 0x00BBGGRR.
using COLORREF = uint32_t;

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<uint32_t>(red & 255) | static_cast<uint32_t>(green & 255) << 8 |
           static_cast<uint32_t>(blue & 255) << 16;
}
constexpr int GetRValue(COLORREF color) { return static_cast<int>(color & 255); }
constexpr int GetGValue(COLORREF color) { return static_cast<int>(color >> 8 & 255); }
constexpr int GetBValue(COLORREF color) { return static_cast<int>(color >> 16 & 255); }

constexpr uint16_t LOWORD(uintptr_t value) { return static_cast<uint16_t>(value & 0xFFFF); }
constexpr uint16_t HIWORD(uintptr_t value) { return static_cast<uint16_t>(value >> 16 & 0xFFFF); }
constexpr uintptr_t MAKELONG(int low, int high) {
    return static_cast<uintptr_t>(static_cast<uint32_t>(low & 0xFFFF) |
                                  static_cast<uint32_t>(high & 0xFFFF) << 16);
}

// Header of a packed bitmap, as it stands in front of its colour table and rows.
struct BITMAPINFOHEADER {
    uint32_t biSize = 40;
    int32_t biWidth = 0;
    int32_t biHeight = 0;  // negative: the first row in memory is the top row
    uint16_t biPlanes = 1;
    uint16_t biBitCount = 0;
    uint32_t biCompression = 0;
    uint32_t biSizeImage = 0;
    int32_t biXPelsPerMeter = 0;
    int32_t biYPelsPerMeter = 0;
    uint32_t biClrUsed = 0;
    uint32_t biClrImportant = 0;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);

}  // namespace qm
