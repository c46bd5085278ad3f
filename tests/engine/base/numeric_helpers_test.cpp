/*
 * Tests the numeric tools: small matrices, linear equations, polynomial fits, interpolation in
 * tables, order statistics, a byte generator and a dither table. The inputs are small enough to
 * work out by hand, and many results are compared exactly. Wherever a problem has no unique
 * solution, the tests expect a refusal (no value, an empty list or false) and not a wrong number.
 */
#include "engine/base/math/numeric_helpers.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/math/matrix.h"
#include "engine/base/math/polynomial_model.h"
#include "engine/image/random_dither_table.h"

namespace qm {
namespace {

TEST(Matrix, InvertsAndRefusesSingularOnes) {
    // Stored row by row; the determinant is 2 * 3 - 3 = 3. Times {1, 2, 3} the rows give 2 + 3, 6
    // and 1 + 3.
    const Matrix3x3 m{2, 0, 1, 0, 3, 0, 1, 0, 1};
    const auto inverse = InvertMatrix3x3(m);
    ASSERT_TRUE(inverse);
    EXPECT_EQ(*inverse, (Matrix3x3{1, 0, -1, 0, 1.0 / 3, 0, -1, 0, 2}));
    EXPECT_EQ(MultiplyMatrix3x3Vector(m, {1, 2, 3}), (Vector3{5, 6, 4}));
    EXPECT_EQ(MultiplyMatrix3x3(m, {1, 2, 0, 0, 1, 0, 0, 0, 1}),
              (Matrix3x3{2, 4, 1, 0, 3, 0, 1, 2, 1}));
    // A row of zeros makes the determinant 0.
    EXPECT_FALSE(InvertMatrix3x3({1, 2, 3, 0, 0, 0, 4, 5, 6}));
    EXPECT_EQ(InvertMatrix2x2({1, 2, 3, 4}), (Matrix2x2{-2, 1, 1.5, -0.5}));
    EXPECT_FALSE(InvertMatrix2x2({1, 2, 2, 4}));
}

TEST(Matrix, MapsOneTriangleOntoAnother) {
    const std::array<DoublePoint, 3> from{{{1, 1}, {3, 1}, {1, 2}}};
    // Two steps in x become 4 in y, and one step in y becomes -2 in x. So {3, 2}, which is both
    // steps from the first corner, lands on {-2, 4}.
    const std::array<DoublePoint, 3> to{{{0, 0}, {0, 4}, {-2, 0}}};
    const auto map = AffineFromTriangles(from, to);
    ASSERT_TRUE(map);
    EXPECT_EQ(ApplyAffine2D(*map, {3, 2}), (DoublePoint{-2, 4}));
    // Three points on one line span no triangle, so they can't determine a map.
    EXPECT_FALSE(AffineFromTriangles({{{0, 0}, {1, 1}, {2, 2}}}, to));
}

TEST(LinearSystem, SolvesByPivoting) {
    // 2x + y = 3 and x + 3y = 5, solved by x = 0.8 and y = 1.4.
    std::vector<double> a{2, 1, 1, 3};
    std::vector<double> b{3, 5};
    const auto x = SolveLinearSystem(a, b);
    ASSERT_EQ(x.size(), 2u);
    EXPECT_NEAR(x[0], 0.8, 1e-15);
    EXPECT_NEAR(x[1], 1.4, 1e-15);
    a = {0, 1, 1, 0};  // the first pivot is 0
    b = {7, 9};
    EXPECT_EQ(SolveLinearSystem(a, b), (std::vector<double>{9, 7}));
    // The second equation is twice the first. They don't contradict each other, but there is no
    // single solution, so the result is empty.
    a = {1, 2, 2, 4};
    b = {1, 2};
    EXPECT_TRUE(SolveLinearSystem(a, b).empty());
}

TEST(PolynomialModel, OrdersTermsByDegreeAndVariable) {
    // Lower degrees come first: 1 + 3 + 6 = 10 terms. Within a degree the power of the last
    // variable rises slowest, so x1 squared comes before x0 times x2.
    const std::vector<std::vector<int>> expected{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1},
                                                 {2, 0, 0}, {1, 1, 0}, {0, 2, 0}, {1, 0, 1},
                                                 {0, 1, 1}, {0, 0, 2}};
    ASSERT_EQ(TermCountInRange(0, 2, 3), 10);
    for (int rank = 0; rank < 10; ++rank)
        EXPECT_EQ(TermExponents(3, 0, 2, rank), expected[rank]) << rank;
}

TEST(PolynomialModel, FindsTheCoefficientsOfAPlane) {
    SampleTable samples(2);
    for (double x0 : {0.0, 1.0, 4.0})
        for (double x1 : {-1.0, 2.0}) samples.Append(std::array{x0, x1}, 2 + 3 * x0 - x1);
    PolynomialModel model(0, 1, 2);
    // Before a fit there is nothing to correlate with, and the answer is 0.
    EXPECT_EQ(model.Correlate(samples), 0);
    ASSERT_TRUE(model.Fit(samples));
    ASSERT_EQ(model.Coefficients().size(), 3u);
    EXPECT_NEAR(model.Coefficients()[0], 2, 1e-9);
    EXPECT_NEAR(model.Coefficients()[1], 3, 1e-9);
    EXPECT_NEAR(model.Coefficients()[2], -1, 1e-9);
    EXPECT_NEAR(model.Correlate(samples), 1, 1e-12);
    // One sample can't tell three coefficients; the old ones stay.
    SampleTable tooFew(2);
    tooFew.Append(std::array{1.0, 1.0}, 5);
    EXPECT_FALSE(model.Fit(tooFew));
    // 2 + 3 * 2 - 1 = 7, still from the first fit.
    EXPECT_NEAR(model.Evaluate(std::array{2.0, 1.0}), 7, 1e-9);
}

TEST(LinearTable, GoesOnBeyondItsEnds) {
    // Beyond its ends the table continues the slope of the outermost piece: 10 per step on the
    // left, 0 on the right.
    const LinearTable table(std::array{0.0, 10.0, 20.0}, std::array{0.0, 100.0, 100.0});
    EXPECT_EQ(table.Evaluate(5), 50);
    EXPECT_EQ(table.Evaluate(-5), -50);
    EXPECT_EQ(table.Evaluate(10), 100);
    EXPECT_EQ(table.Evaluate(30), 100);
    // A single point has no slope; the argument comes back unchanged, not the 9 of the table.
    EXPECT_EQ(LinearTable(std::array{1.0}, std::array{9.0}).Evaluate(7), 7);
}

TEST(NumericHelpers, Statistics) {
    // For an even count the two middle values are averaged and halves go away from zero: 2.5 gives
    // 3, and -2.5 below gives -3.
    EXPECT_EQ(MedianOfInts(std::array{4, 1, 3, 2}), 3);
    EXPECT_EQ(MedianOfInts(std::array{-1, -2, -3, -4}), -3);
    EXPECT_EQ(MedianOfInts(std::array{2, 4}), 3);
    EXPECT_EQ(MedianOfInts(std::array{5}), 5);
    EXPECT_EQ(MedianOfInts({}), 0);
    EXPECT_EQ(SelectNthDouble(std::array{3.5, -1.0, 2.0}, 1), 2.0);
    // Positions count from 0, so 1 lies beyond a single value and gives 0.
    EXPECT_EQ(SelectNthDouble(std::array{3.5}, 1), 0);
    EXPECT_EQ(IntegerLog2(1), 0);
    EXPECT_EQ(IntegerLog2(1023.9), 9);
    EXPECT_EQ(IntegerLog2(1024), 10);
}

TEST(NumericHelpers, ScrambledBytesFollowTheKnownGenerator) {
    std::vector<uint8_t> bytes(10000);
    // The bytes start as zeros, so the low byte of each state of the generator shows up unchanged.
    ScrambleBytes(bytes, 1);
    // The generator's published first states are 16807 and 282475249; its 10000th is 1043618065.
    EXPECT_EQ(bytes[0], 16807 & 255);
    EXPECT_EQ(bytes[1], 282475249 & 255);
    EXPECT_EQ(bytes[9999], 1043618065 & 255);
    // The same seed a second time undoes the first, which brings the zeros back.
    ScrambleBytes(bytes, 1);
    EXPECT_EQ(bytes, std::vector<uint8_t>(10000));
}

TEST(RandomDitherTable, SpreadsTheStepsOfItsTable) {
    RandomDitherTable table(256, 6, 1);
    // A value half way between two outputs: half of its offsets give the one, half the other.
    for (size_t i = 0; i < table.Table().size(); ++i)
        table.Table()[i] = static_cast<uint8_t>((i >> 6) / 2 + (i & 63) / 32);
    const std::vector<uint8_t> in(1000, 100);
    std::vector<uint8_t> out(1000);
    table.Apply(PlanarRows(in.data(), 100, 10, 1), PlanarRows(out.data(), 100, 10, 1));
    const auto low = std::count(out.begin(), out.end(), 50);
    EXPECT_EQ(low + std::count(out.begin(), out.end(), 51), 1000);
    // With an even chance for each of 1000 values the spread is about 16, so 80 leaves five times
    // that.
    EXPECT_NEAR(static_cast<double>(low), 500, 80);
}

}  // namespace
}  // namespace qm
