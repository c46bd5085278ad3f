// The colour that a person picks with a field of hue and saturation and a bar of lightness: its
// limits, and how places on the field and the bar stand to it. `DrawnColorControl` draws it.
#pragma once

#include <optional>

#include "engine/base/math/hls_color.h"

namespace qm {

class ColorChoice {
 public:
    // Values of the bar are lightness to the power 1 / gamma.
    explicit ColorChoice(double gamma = 1, bool isBarInverted = false)
        : m_gamma(gamma > 0 ? gamma : 1), m_isBarInverted(isBarInverted) {}

    const RgbColor& Rgb() const { return m_color; }
    HlsColor Hls() const { return RgbToHls(m_color); }
    // All keep the colour within its limits, and the view where it shows the colour. Values that
    // are no numbers change nothing.
    void SetRgb(const RgbColor& color);
    void SetMinimum(const RgbColor& color);
    void SetMaximum(const RgbColor& color);
    void SetHsl(std::optional<double> hue, std::optional<double> saturation,
                std::optional<double> lightness);

    // Shows less around the colour: hues and lightnesses are finer then.
    void ZoomIn() { SetZoom(m_zoomLevel + 1); }
    void ZoomOut() { SetZoom(m_zoomLevel - 1); }
    void CentreOn(const RgbColor& color);

    // Places run from 0 to 1.
    double PositionToHue(double position) const;
    double HueToPosition(double hue) const;
    double PositionToLightness(double position) const;
    double LightnessToPosition(double lightness) const;

 private:
    double ZoomFactor() const;
    void SetZoom(int level);
    void Clamp();
    void ShowColor();
    double ToBar(double lightness) const;
    double FromBar(double value) const;

    double m_gamma;
    bool m_isBarInverted;
    RgbColor m_color;
    RgbColor m_minimum;
    RgbColor m_maximum{1, 1, 1};
    int m_zoomLevel = 0;
    double m_hueCentre = 0;
    double m_barCentre = 0.5;
};

}  // namespace qm
