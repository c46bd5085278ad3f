/*
 * Small matrices for points in the plane and vectors of three values. Elements are stored row by
 * row and vectors are multiplied as columns from the right. The inverses come back empty for a
 * singular matrix, and Solve2x2 and AffineFromTriangles pass that on to their callers.
 */
#include "engine/base/math/matrix.h"

namespace qm {
namespace {

Matrix2x2 MultiplyMatrix2x2(const Matrix2x2& a, const Matrix2x2& b) {
    return {a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3], a[2] * b[0] + a[3] * b[2],
            a[2] * b[1] + a[3] * b[3]};
}

DoublePoint MultiplyMatrix2x2Vector(const Matrix2x2& m, const DoublePoint& v) {
    return {m[0] * v.x + m[1] * v.y, m[2] * v.x + m[3] * v.y};
}

}  // namespace

// Positive angles turn x towards y: (1, 0) by a quarter turn about the origin lands on (0, 1),
// clockwise where y points down.
DoublePoint RotatePoint2D(const DoublePoint& point, double angle, const DoublePoint& centre) {
    const double c = std::cos(angle);
    const double s = std::sin(angle);
    const DoublePoint d = point - centre;
    return {centre.x + c * d.x - s * d.y, centre.y + s * d.x + c * d.y};
}

std::optional<Matrix2x2> InvertMatrix2x2(const Matrix2x2& m) {
    const double determinant = m[0] * m[3] - m[1] * m[2];
    // Only a determinant of exactly 0 is refused; a tiny one still gives an inverse, with large
    // elements.
    if (determinant == 0) return {};
    return Matrix2x2{m[3] / determinant, -m[1] / determinant, -m[2] / determinant,
                     m[0] / determinant};
}

std::optional<Matrix3x3> InvertMatrix3x3(const Matrix3x3& m) {
    // These are already transposed, so dividing them by the determinant gives the inverse
    // directly. That is why the expansion along the first row of `m` picks elements 0, 3 and 6.
    const Matrix3x3 cofactors{
        m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
        m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
        m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]};
    const double determinant = m[0] * cofactors[0] + m[1] * cofactors[3] + m[2] * cofactors[6];
    if (determinant == 0) return {};
    Matrix3x3 inverse;
    for (size_t i = 0; i < 9; ++i) inverse[i] = cofactors[i] / determinant;
    return inverse;
}

Matrix3x3 MultiplyMatrix3x3(const Matrix3x3& a, const Matrix3x3& b) {
    // Must start at zero because the loops add to it.
    Matrix3x3 product{};
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            for (size_t k = 0; k < 3; ++k)
                product[row * 3 + column] += a[row * 3 + k] * b[k * 3 + column];
    return product;
}

Vector3 MultiplyMatrix3x3Vector(const Matrix3x3& m, const Vector3& v) {
    Vector3 product;
    for (size_t row = 0; row < 3; ++row)
        product[row] = m[row * 3] * v[0] + m[row * 3 + 1] * v[1] + m[row * 3 + 2] * v[2];
    return product;
}

// Finds the factors x and y with column1 * x + column2 * y = right. Columns (2, 0) and (0, 4) with
// right (6, 8) give (3, 2). Empty when the columns are parallel or one is zero.
std::optional<DoublePoint> Solve2x2(const DoublePoint& column1, const DoublePoint& column2,
                                    const DoublePoint& right) {
    const auto inverse = InvertMatrix2x2({column1.x, column2.x, column1.y, column2.y});
    if (!inverse) return {};
    return MultiplyMatrix2x2Vector(*inverse, right);
}

std::optional<Affine2D> AffineFromTriangles(const std::array<DoublePoint, 3>& from,
                                            const std::array<DoublePoint, 3>& to) {
    // The edges from corner 0 don't contain the translation, so they determine the matrix alone.
    // They are parallel or zero when the corners of `from` lie on one line, and then there is no
    // result; `to` may be flat.
    const DoublePoint s1 = from[1] - from[0];
    const DoublePoint s2 = from[2] - from[0];
    const DoublePoint q1 = to[1] - to[0];
    const DoublePoint q2 = to[2] - to[0];
    const auto inverse = InvertMatrix2x2({s1.x, s2.x, s1.y, s2.y});
    if (!inverse) return {};
    Affine2D map;
    // Undoes the source edges, then applies the target edges. From (0, 0), (1, 0), (0, 1) to (5,
    // 5), (7, 5), (5, 8) the matrix is {2, 0, 0, 3} and the translation (5, 5).
    map.matrix = MultiplyMatrix2x2({q1.x, q2.x, q1.y, q2.y}, *inverse);
    map.translation = to[0] - MultiplyMatrix2x2Vector(map.matrix, from[0]);
    return map;
}

// The matrix comes before the translation; AffineFromTriangles computes its translation for this
// order.
DoublePoint ApplyAffine2D(const Affine2D& map, const DoublePoint& point) {
    return MultiplyMatrix2x2Vector(map.matrix, point) + map.translation;
}

}  // namespace qm
