/*
 * Keeps a colour between two limits and converts it to and from places on a zoomed view. The
 * setters change the colour or a limit, apply the limits and then move the view if the colour has
 * reached its edge. That view is a zoom level with two centres: the hue's goes round in a circle,
 * while the bar's is held in bar values, after gamma and inversion, not in lightness.
 */
#include "windows/kit/controls/color_choice.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

constexpr int kLargestZoomLevel = 4;

// A NaN would slip through Limit, because its comparisons are all false, and stay in the colour.
bool IsNumber(const RgbColor& color) {
    return std::isfinite(color.red) && std::isfinite(color.green) && std::isfinite(color.blue);
}

// Minima never lie above maxima, so `std::clamp` would do; stored values may be anything.
double Limit(double value, double low, double high) { return std::max(std::min(value, high), low); }

RgbColor Limit(const RgbColor& color, const RgbColor& low, const RgbColor& high) {
    return {Limit(color.red, low.red, high.red), Limit(color.green, low.green, high.green),
            Limit(color.blue, low.blue, high.blue)};
}

}  // namespace

// With gamma 2 a lightness of 0.25 lies at 0.5. FromBar undoes the steps in reverse: first the
// inversion, then the power.
double ColorChoice::ToBar(double lightness) const {
    const double value = std::pow(std::clamp(lightness, 0.0, 1.0), 1 / m_gamma);
    return m_isBarInverted ? 1 - value : value;
}
double ColorChoice::FromBar(double value) const {
    return std::pow(m_isBarInverted ? 1 - value : value, m_gamma);
}

void ColorChoice::SetRgb(const RgbColor& color) {
    if (!IsNumber(color)) return;
    m_color = color;
    Clamp();
    ShowColor();
}

void ColorChoice::SetMinimum(const RgbColor& color) {
    if (!IsNumber(color)) return;
    // A minimum above the maximum is cut down to it, channel by channel, so the limits can't
    // cross.
    m_minimum = Limit(color, {}, m_maximum);
    SetRgb(m_color);
}

void ColorChoice::SetMaximum(const RgbColor& color) {
    if (!IsNumber(color)) return;
    m_maximum = Limit(color, m_minimum, {1, 1, 1});
    SetRgb(m_color);
}

void ColorChoice::SetHsl(std::optional<double> hue, std::optional<double> saturation,
                         std::optional<double> lightness) {
    for (const auto& value : {hue, saturation, lightness})
        if (value && !std::isfinite(*value)) return;
    if (!hue && !saturation && !lightness) return;
    const HlsColor before = Hls();
    HlsColor color{hue.value_or(before.hue), lightness.value_or(before.lightness),
                   saturation.value_or(before.saturation)};
    // Where the limits change the colour, what wasn't asked for gives way.
    constexpr int kRounds = 10;
    // Each round ends with Clamp, so the result obeys the limits even if the rounds haven't
    // settled.
    for (int i = 0; i < kRounds; ++i) {
        if (!hue) color.hue = before.hue;
        if (!saturation) color.saturation = before.saturation;
        if (!lightness) color.lightness = before.lightness;
        m_color = HlsToRgb(color);
        Clamp();
        color = Hls();
    }
    ShowColor();
}

void ColorChoice::Clamp() { m_color = Limit(m_color, m_minimum, m_maximum); }

// Positions are clamped, so 0 or 1 also stands for a colour outside the view. Anywhere between,
// the view stays still.
void ColorChoice::ShowColor() {
    const HlsColor color = Hls();
    for (const double position : {HueToPosition(color.hue), LightnessToPosition(color.lightness)})
        if (position <= 0 || position >= 1) return CentreOn(m_color);
}

void ColorChoice::CentreOn(const RgbColor& color) {
    if (!IsNumber(color)) return;
    const HlsColor hls = RgbToHls(color);
    m_hueCentre = hls.hue;
    // Keeps the shown part within the bar: at factor 4 the centre stays between 0.125 and 0.875.
    const double half = 0.5 / ZoomFactor();
    m_barCentre = std::clamp(ToBar(hls.lightness), half, 1 - half);
}

double ColorChoice::ZoomFactor() const { return std::pow(std::sqrt(2.0), m_zoomLevel); }

void ColorChoice::SetZoom(int level) {
    if (level < 0 || level > kLargestZoomLevel) return;
    m_zoomLevel = level;
    CentreOn(m_color);
}

// Wraps round: with centre 0.1 and factor 1, position 0.2 gives -0.2, which becomes hue 0.8.
double ColorChoice::PositionToHue(double position) const {
    const double hue = (position - 0.5) / ZoomFactor() + m_hueCentre;
    return hue - std::floor(hue);
}

// Takes the shorter way round: from centre 0.9 to hue 0.1 is 0.2, not -0.8.
double ColorChoice::HueToPosition(double hue) const {
    const double distance = hue - m_hueCentre;
    return std::clamp(ZoomFactor() * (distance - std::round(distance)) + 0.5, 0.0, 1.0);
}

double ColorChoice::PositionToLightness(double position) const {
    return FromBar(std::clamp((position - 0.5) / ZoomFactor() + m_barCentre, 0.0, 1.0));
}

double ColorChoice::LightnessToPosition(double lightness) const {
    return std::clamp(ZoomFactor() * (ToBar(lightness) - m_barCentre) + 0.5, 0.0, 1.0);
}

}  // namespace qm
