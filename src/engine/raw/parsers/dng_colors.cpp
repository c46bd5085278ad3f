// How the sensor sees colours, as a DNG file says for one or two lights.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/raw/camera_matrix.h"
#include "engine/raw/parsers/ifd_state.h"
#include "engine/raw/parsers/raw_tags.h"

namespace qm {
namespace {

// The colour temperature of the light sources that Exif numbers; 0 for one that isn't known.
double TemperatureOfLight(int32_t source) {
    switch (source) {
        case 2:
        case 14:
            return 4200;
        case 3:
        case 17:
            return 2856;
        case 1:
        case 4:
        case 9:
        case 20:
            return 5500;
        case 10:
        case 21:
            return 6500;
        case 11:
        case 22:
            return 7500;
        case 12:
            return 6400;
        case 13:
        case 23:
            return 5000;
        case 15:
            return 3450;
        case 18:
            return 4874;
        case 19:
            return 6774;
        case 24:
            return 3200;
    }
    return 0;
}

// The same for a white, by McCamy's formula.
double TemperatureOfWhite(double x, double y) {
    const double n = (x - 0.3320) / (0.1858 - y);
    return ((449 * n + 3525) * n + 6823.3) * n + 5520.33;
}

// How much the second calibration says about a light of this temperature; the first says the rest.
double FindShare(const ColorCalibration& first, const ColorCalibration& second, double kelvin) {
    const double start = 1 / TemperatureOfLight(first.illuminant);
    const double share = (1 / kelvin - start) / (1 / TemperatureOfLight(second.illuminant) - start);
    return std::isfinite(share) ? std::clamp(share, 0.0, 1.0) : 0;  // for lights that aren't known
}

}  // namespace

void RawFileParser::ReadDngColorTag(const Entry& entry, IfdState& ifd) {
    const int colors = m_raw.colors;
    switch (entry.tag) {
        case tag::kColorMatrix1:
        case tag::kColorMatrix2: {
            XyzToCamera matrix{};
            for (int i = 0; i < colors; ++i) {
                for (double& value : matrix[i]) value = ReadSignedRational();
            }
            ifd.lights[entry.tag - tag::kColorMatrix1].matrix = matrix;
            break;
        }
        case tag::kCalibration1:
        case tag::kCalibration2:
            for (int i = 0; i < colors; ++i) {
                for (int j = 0; j < colors; ++j) {
                    ifd.lights[entry.tag - tag::kCalibration1].calibration[i][j] =
                        ReadSignedRational();
                }
            }
            break;
        case tag::kAnalogBalance:
            for (int i = 0; i < colors; ++i) ifd.analogBalance[i] = ReadRational();
            break;
        case tag::kAsShotNeutral:
            for (int i = 0; i < colors; ++i) ifd.neutral[i] = ReadRational();
            break;
        case tag::kAsShotWhite:
            ifd.white[0] = ReadRational();
            ifd.white[1] = ReadRational();
            break;
        case tag::kIlluminant1:
        case tag::kIlluminant2:
            ifd.lights[entry.tag - tag::kIlluminant1].illuminant = m_stream->ReadWord();
            break;
    }
}

// The colour tags of a DNG, which say how the sensor sees XYZ under one or two lights.
void RawFileParser::FinishColors(const IfdState& ifd) {
    const int colors = m_raw.colors;
    const auto toCamera = [&](const ColorCalibration& light) {
        XyzToCamera matrix{};
        for (int i = 0; i < colors; ++i) {
            for (int j = 0; j < 3; ++j) {
                for (int k = 0; k < colors; ++k) {
                    matrix[i][j] +=
                        light.calibration[i][k] * ifd.analogBalance[i] * (*light.matrix)[k][j];
                }
            }
        }
        return matrix;
    };
    // Of two matrices that for the light nearer to daylight counts.
    constexpr double kDaylight = 6500;
    const auto distance = [](const ColorCalibration& light) {
        const double temperature = TemperatureOfLight(light.illuminant);
        return temperature > 0 ? std::abs(1 / temperature - 1 / kDaylight) : 1.0;
    };
    const ColorCalibration* daylight = nullptr;
    const ColorCalibration* other = nullptr;
    for (const ColorCalibration& light : ifd.lights) {
        if (!light.matrix) continue;
        if (!daylight || distance(light) <= distance(*daylight)) {
            other = std::exchange(daylight, &light);
        } else {
            other = &light;
        }
    }
    std::array<double, 4> neutral = ifd.neutral;
    if (daylight) {
        m_raw.daylightMatrix = toCamera(*daylight);
        m_raw.tungstenMatrix = toCamera(other ? *other : *daylight);  // a single one is for all
        SetCameraXyzMatrix(m_raw, *m_raw.daylightMatrix);
        // Some files tell the colour of the light and not what the sensor made of it.
        const auto [x, y] = ifd.white;
        if (neutral[0] == 0 && x > 0 && y > 0) {
            const double share = other ? FindShare(*daylight, *other, TemperatureOfWhite(x, y)) : 0;
            const std::array<double, 3> white{x, y, 1 - x - y};
            for (int i = 0; i < colors; ++i) {
                for (int j = 0; j < 3; ++j) {
                    neutral[i] += white[j] * std::lerp((*m_raw.daylightMatrix)[i][j],
                                                       (*m_raw.tungstenMatrix)[i][j], share);
                }
            }
        }
    }
    if (neutral[0] != 0) {
        for (int i = 0; i < colors; ++i) m_raw.cameraMultipliers[i] = SafeRatio(1, neutral[i]);
    }
    if (daylight) return;
    for (int i = 0; i < colors; ++i) {
        const double own = ifd.lights[0].calibration[i][i] * ifd.analogBalance[i];
        if (own != 0) m_raw.cameraMultipliers[i] /= own;
    }
}

}  // namespace qm
