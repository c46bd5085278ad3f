// Small numeric tools that several rooms share: piecewise-linear tables, order statistics, and the
// byte scrambler of stored calibration data.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qm {

// Straight lines through given points. Beyond both ends the outer lines go on.
class LinearTable {
 public:
    LinearTable() = default;
    // `xs` rise; as many `ys` as `xs`.
    LinearTable(std::span<const double> xs, std::span<const double> ys);
    // With fewer than two points the answer is x itself.
    double Evaluate(double x) const;

 private:
    std::vector<double> m_xs;
    std::vector<double> m_ys;
};

// The mean of both middle values of an even number, rounded half away from zero. 0 for none.
int MedianOfInts(std::span<const int> values);
// The k-th smallest, counted from 0; 0 when there is none.
double SelectNthDouble(std::span<const double> values, size_t k);

// Floor of the base-2 logarithm of a value of at least 1; 0 below.
int IntegerLog2(double value);

// Hides bytes from a casual look (no encryption). Applied twice with one seed it restores them.
void ScrambleBytes(std::span<uint8_t> bytes, int32_t seed);

}  // namespace qm
