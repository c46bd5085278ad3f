#include "engine/raw/camera_matrix.h"

#include <cmath>

#include "engine/base/math/matrix.h"
#include "engine/color/color_matrix.h"
#include "engine/color/icc_elements.h"

namespace qm {
namespace {

// Columns red, green, blue; white is that of daylight (D65).
constexpr double kRgbToXyz[3][3] = {
    {0.412453, 0.357580, 0.180423}, {0.212671, 0.715160, 0.072169}, {0.019334, 0.119193, 0.950227}};

// The least-squares inverse of `rows` rows with three numbers each; nothing when there is none.
std::optional<CameraMatrix> PseudoInverse(const XyzToCamera& in, int rows) {
    Matrix3x3 squares{};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            for (int k = 0; k < rows; ++k) squares[i * 3 + j] += in[k][i] * in[k][j];
        }
    }
    const std::optional<Matrix3x3> inverse = InvertMatrix3x3(squares);
    if (!inverse) return std::nullopt;
    CameraMatrix out{};
    for (int i = 0; i < 3; ++i) {
        for (int k = 0; k < rows; ++k) {
            double sum = 0;
            for (int j = 0; j < 3; ++j) sum += (*inverse)[i * 3 + j] * in[k][j];
            if (!std::isfinite(sum)) return std::nullopt;
            out[i][k] = static_cast<float>(sum);
        }
    }
    return out;
}

}  // namespace

Matrix3x3 RelateToWhite(const Matrix3x3& toXyz) {
    const Matrix3x3 adaptation =
        BuildAdaptationToD50(MultiplyMatrix3x3Vector(toXyz, Vector3{1, 1, 1}));
    Matrix3x3 matrix = MultiplyMatrix3x3(adaptation, toXyz);
    for (size_t i = 0; i < matrix.size(); ++i) matrix[i] /= kD50White[i / 3];
    return matrix;
}

Matrix3x3 GetRgbToXyzMatrix() {
    Matrix3x3 toXyz;
    for (size_t i = 0; i < toXyz.size(); ++i) toXyz[i] = kRgbToXyz[i / 3][i % 3];
    return RelateToWhite(toXyz);
}

void SetCameraXyzMatrix(RawDescription& raw, const XyzToCamera& xyzToCamera) {
    XyzToCamera rgbToCamera{};
    std::array<double, 4> multipliers = raw.preMultipliers;
    for (int i = 0; i < raw.colors; ++i) {
        double sum = 0;
        for (int j = 0; j < 3; ++j) {
            for (int k = 0; k < 3; ++k) rgbToCamera[i][j] += xyzToCamera[i][k] * kRgbToXyz[k][j];
            sum += rgbToCamera[i][j];
        }
        if (!std::isfinite(sum) || sum == 0) return;
        for (double& value : rgbToCamera[i]) value /= sum;  // white gives 1 in every colour
        multipliers[i] = 1 / sum;
    }
    const std::optional<CameraMatrix> matrix = PseudoInverse(rgbToCamera, raw.colors);
    if (!matrix) return;
    raw.cameraMatrix = matrix;
    raw.preMultipliers = multipliers;
}

void SetFoveonMatrix(RawDescription& raw) {
    raw.cameraMatrix = CameraMatrix{{{1.4032f, -0.2231f, -0.1016f, 0},
                                     {-0.5263f, 1.4816f, 0.0170f, 0},
                                     {-0.0112f, 0.0183f, 0.9113f, 0}}};
}

void SetDc20Matrix(RawDescription& raw, float weight) {
    constexpr double kPlain[3][4] = {{1, 0, 0, 0}, {0, 0.5, 0.5, 0}, {0, 0, 0, 1}};
    constexpr double kStrong[3][4] = {
        {2.25, 0.75, -1.75, -0.25}, {-0.25, 0.75, 0.75, -0.25}, {-0.25, -1.75, 0.75, 2.25}};
    CameraMatrix matrix{};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 4; ++j) {
            matrix[i][j] =
                static_cast<float>(weight * kStrong[i][j] + (1.0 - weight) * kPlain[i][j]);
        }
    }
    raw.cameraMatrix = matrix;
}

}  // namespace qm
