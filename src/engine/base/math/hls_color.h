// Hue, lightness and saturation of a colour, as colour pickers and the drawn colour control show
// them. All values run from 0 to 1.
#pragma once

namespace qm {

struct HlsColor {
    double hue = 0;
    double lightness = 0;
    double saturation = 0;
};

struct RgbColor {
    double red = 0;
    double green = 0;
    double blue = 0;
};

// Greys have no hue and get `hueOfGreys`. When that isn't 0, it also lets pure red keep the hue 1,
// which is 0 otherwise.
HlsColor RgbToHls(const RgbColor& color, double hueOfGreys = 0);
RgbColor HlsToRgb(const HlsColor& color);

}  // namespace qm
