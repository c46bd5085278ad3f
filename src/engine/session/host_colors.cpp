#include "engine/session/host_colors.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "engine/base/math/hls_color.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/working_lab.h"
#include "engine/session/acquire_record.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

uint8_t ToByte(int component) { return static_cast<uint8_t>(std::clamp(component, 0, 255)); }

uint8_t ToPercent(int component) {
    return static_cast<uint8_t>(std::lround(ToByte(component) * 100 / 255.0));
}

HostColorRequest MakeRequest(const ByteColor& color, HostColorSpace result) {
    HostColorRequest request;
    request.converts = 1;
    request.resultSpace = result;
    std::ranges::copy(color, request.components);
    return request;
}

bool AskHost(HostColorRequest& request) {
    AcquireRecord* const record = CurrentHostRecord();
    return record && record->colorServices && record->colorServices(record, &request) == 0;
}

// Degrees for each step of the host's hues, found out once with a colour whose hue is 180; 0 when
// the host doesn't tell.
double HostHueFactor() {
    static std::optional<double> factor;
    if (!factor) {
        HostColorRequest cyan = MakeRequest({0, 255, 255}, kHostSpaceHsl);
        if (!AskHost(cyan)) return 0;
        factor = cyan.components[0] > 0 ? 180.0 / cyan.components[0] : 0;
    }
    return *factor;
}

// Making one reads a profile, so it is kept until the working space changes.
const WorkingLab& CurrentWorkingLab() {
    static std::optional<WorkingLab> lab;
    static std::string profile;
    static WorkingSpace space;
    const std::string path = LoadText(gGeneralSettings.cmsProfileInternal);
    if (!lab || path != profile || space != GetWorkingSpace(gGeneralSettings)) {
        profile = path;
        space = GetWorkingSpace(gGeneralSettings);
        lab.emplace(gGeneralSettings);
    }
    return *lab;
}

}  // namespace

LabColor HostRgbToLab(const ByteColor& color) {
    std::array<uint8_t, 3> lab{0, 128, 128};
    CurrentWorkingLab().Convert(PlanarRows(color.data(), 1, 1, 3), PlanarRows(lab.data(), 1, 1, 3));
    return {ToPercent(lab[0]), static_cast<int8_t>(lab[1] - 128),
            static_cast<int8_t>(lab[2] - 128)};
}

HslColor HostRgbToHsl(const ByteColor& color) {
    if (const double factor = HostHueFactor(); factor > 0) {
        HostColorRequest request = MakeRequest(color, kHostSpaceHsl);
        if (AskHost(request)) {
            return {static_cast<int16_t>(std::lround(request.components[0] * factor)),
                    ToPercent(request.components[1]), ToPercent(request.components[2])};
        }
    }
    const HlsColor hls = RgbToHls({color[0] / 255.0, color[1] / 255.0, color[2] / 255.0});
    return {static_cast<int16_t>(std::lround(hls.hue * 360)),
            static_cast<uint8_t>(std::lround(hls.saturation * 100)),
            static_cast<uint8_t>(std::lround(hls.lightness * 100))};
}

HostInkColor HostRgbToCmyk(const ByteColor& color) {
    HostColorRequest request = MakeRequest(color, kHostSpaceCmyk);
    HostInkColor result;
    if (!AskHost(request)) {
        std::ranges::transform(color, result.inks.begin(), [](uint8_t value) { return ~value; });
        return result;
    }
    std::ranges::transform(request.components, result.inks.begin(),
                           [](int16_t value) { return 255 - ToByte(value); });
    result.isOutOfGamut = request.knowsGamut && !request.isInGamut;
    return result;
}

ByteColor HostCmykToRgb(const InkColor& inks) {
    HostColorRequest request;
    request.converts = 1;
    request.sourceSpace = kHostSpaceCmyk;
    std::ranges::transform(inks, request.components, [](uint8_t ink) { return 255 - ink; });
    ByteColor color;
    if (AskHost(request)) {
        std::transform(request.components, request.components + 3, color.begin(), ToByte);
    } else {
        std::transform(inks.begin(), inks.begin() + 3, color.begin(),
                       [](uint8_t ink) { return 255 - ink; });
    }
    return color;
}

LchColor LabToLch(int lightness, int a, int b) {
    const double degrees = std::atan2(b, a) * 180 / std::numbers::pi;
    return {lightness, static_cast<int>(std::hypot(a, b)),
            static_cast<int>(degrees < 0 ? degrees + 360 : degrees)};
}

}  // namespace qm
