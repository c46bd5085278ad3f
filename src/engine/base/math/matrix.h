// Small matrices and vectors of doubles, row by row: colour calibration, raw colour matrices and
// frame geometry compute with them.
#pragma once

#include <array>
#include <cmath>
#include <optional>

#include "engine/base/geometry/double_rect.h"

namespace qm {

using Matrix2x2 = std::array<double, 4>;
using Matrix3x3 = std::array<double, 9>;
using Vector3 = std::array<double, 3>;

inline DoublePoint operator+(const DoublePoint& a, const DoublePoint& b) {
    return {a.x + b.x, a.y + b.y};
}
inline DoublePoint operator-(const DoublePoint& a, const DoublePoint& b) {
    return {a.x - b.x, a.y - b.y};
}
inline DoublePoint operator*(const DoublePoint& a, double factor) {
    return {a.x * factor, a.y * factor};
}
inline double VectorLength2D(const DoublePoint& a) { return std::sqrt(a.x * a.x + a.y * a.y); }

// Turned about the centre; a positive angle (radians) turns clockwise on the screen.
DoublePoint RotatePoint2D(const DoublePoint& point, double angle, const DoublePoint& centre);

// Nothing when the determinant is 0.
std::optional<Matrix2x2> InvertMatrix2x2(const Matrix2x2& m);
std::optional<Matrix3x3> InvertMatrix3x3(const Matrix3x3& m);

Matrix3x3 MultiplyMatrix3x3(const Matrix3x3& a, const Matrix3x3& b);
Vector3 MultiplyMatrix3x3Vector(const Matrix3x3& m, const Vector3& v);

// The (x, y) with x * column1 + y * column2 = right; nothing when the columns are parallel.
std::optional<DoublePoint> Solve2x2(const DoublePoint& column1, const DoublePoint& column2,
                                    const DoublePoint& right);

struct Affine2D {
    Matrix2x2 matrix{1, 0, 0, 1};
    DoublePoint translation;
};

// The map that sends three points to three others; nothing when the first three lie on one line.
std::optional<Affine2D> AffineFromTriangles(const std::array<DoublePoint, 3>& from,
                                            const std::array<DoublePoint, 3>& to);
DoublePoint ApplyAffine2D(const Affine2D& map, const DoublePoint& point);

}  // namespace qm
