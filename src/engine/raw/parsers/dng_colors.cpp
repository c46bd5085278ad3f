// How the sensor sees colours, as a DNG file says for one or two lights.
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
            ifd.white[2] = 1 - ifd.white[0] - ifd.white[1];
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
    if (daylight) {
        m_raw.daylightMatrix = toCamera(*daylight);
        if (other) m_raw.tungstenMatrix = toCamera(*other);
        XyzToCamera matrix = *m_raw.daylightMatrix;
        for (int i = 0; i < colors; ++i) {
            for (int j = 0; j < 3; ++j) matrix[i][j] *= ifd.white[j];
        }
        SetCameraXyzMatrix(m_raw, matrix);
    }
    if (ifd.neutral[0] != 0) {
        for (int i = 0; i < colors; ++i) {
            m_raw.cameraMultipliers[i] = SafeRatio(1, ifd.neutral[i]);
        }
    }
    if (daylight) return;
    for (int i = 0; i < colors; ++i) {
        const double own = ifd.lights[0].calibration[i][i] * ifd.analogBalance[i];
        if (own != 0) m_raw.cameraMultipliers[i] /= own;
    }
}

}  // namespace qm
