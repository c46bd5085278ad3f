// Colours in the host's own numbers, for the densitometer. Where the host offers no colour
// services, or doesn't answer, the program computes them itself.
#pragma once

#include <array>
#include <cstdint>

namespace qm {

using ByteColor = std::array<uint8_t, 3>;  // red, green, blue
using InkColor = std::array<uint8_t, 4>;   // cyan, magenta, yellow, black; 255 is full ink

struct LabColor {
    uint8_t lightness = 0;  // percent
    int8_t a = 0;
    int8_t b = 0;
};
// The program's own, whoever the host is.
LabColor HostRgbToLab(const ByteColor& color);

struct HslColor {
    int16_t hue = 0;         // degrees
    uint8_t saturation = 0;  // percent
    uint8_t lightness = 0;   // percent
};
HslColor HostRgbToHsl(const ByteColor& color);

struct HostInkColor {
    InkColor inks{};
    bool isOutOfGamut = false;
};
HostInkColor HostRgbToCmyk(const ByteColor& color);
ByteColor HostCmykToRgb(const InkColor& inks);

struct LchColor {
    int lightness = 0;
    int chroma = 0;
    int hue = 0;  // degrees
};
LchColor LabToLch(int lightness, int a, int b);

}  // namespace qm
