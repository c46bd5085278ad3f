#include "engine/sharpen/descreen_kernel.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

// A square matrix around its centre.
struct Square {
    explicit Square(int s) : side(s), values(size_t(s) * s) {}
    double& At(int row, int column) { return values[size_t(row) * side + column]; }
    double At(int row, int column) const { return values[size_t(row) * side + column]; }

    int side;
    std::vector<double> values;
};

// Adds `factor` times a smaller matrix, both centres on each other.
void AddCentred(Square& sum, const Square& other, double factor) {
    const int offset = (sum.side - other.side) / 2;
    for (int row = 0; row < other.side; ++row) {
        for (int column = 0; column < other.side; ++column) {
            sum.At(row + offset, column + offset) += factor * other.At(row, column);
        }
    }
}

Square ConvolveFull(const Square& a, const Square& b) {
    Square result(a.side + b.side - 1);
    for (int i = 0; i < a.side * a.side; ++i) {
        for (int j = 0; j < b.side * b.side; ++j) {
            result.At(i / a.side + j / b.side, i % a.side + j % b.side) +=
                a.values[i] * b.values[j];
        }
    }
    return result;
}

}  // namespace

std::vector<double> MakeWindowedKernel(double cutOff, int length, KernelWindow window) {
    if (length % 2 == 0) ++length;
    const int centre = length / 2;
    std::vector<double> kernel(length);
    for (int i = 0; i < length; ++i) {
        if (window == KernelWindow::Hann) {
            const double angle = kPi * (i - centre) * cutOff;
            const double sinc = i == centre ? 1 : std::sin(angle) / angle;
            kernel[i] = cutOff * sinc * 0.5 * (1 - std::cos(i * 2 * kPi / (length - 1)));
        } else {
            // The middle lies half a step beside the centre; the second half mirrors the first.
            const double middle = length / 2.0;
            const int from = i <= centre ? i : length - 1 - i;
            const double distance = 20 * cutOff * (from - middle) / middle;
            kernel[i] = std::exp(-0.5 * distance * distance);
        }
    }
    const double sum = std::abs(std::accumulate(kernel.begin(), kernel.end(), 0.0));
    for (double& weight : kernel) weight /= sum;
    return kernel;
}

// McClellan transformation: the cosine series of the line filter in a function of two frequencies
// that is nearly round, by the recursion of the Chebyshev polynomials.
std::vector<double> BuildKernel2D(std::span<const double> kernel) {
    const int side = int(kernel.size());
    const int centre = side / 2;
    Square round(3);
    round.values = {0.125, 0.25, 0.125, 0.25, -0.5, 0.25, 0.125, 0.25, 0.125};
    Square before(1);
    before.values = {1};
    Square current = round;
    Square sum(side);
    AddCentred(sum, before, kernel[centre]);
    for (int n = 1; n <= centre; ++n) {
        AddCentred(sum, current, 2 * kernel[centre + n]);
        Square next = ConvolveFull(round, current);
        for (double& value : next.values) value *= 2;
        AddCentred(next, before, -1);
        before = std::move(current);
        current = std::move(next);
    }
    const double total = std::accumulate(sum.values.begin(), sum.values.end(), 0.0);
    for (double& value : sum.values) value /= total;
    return sum.values;
}

}  // namespace qm
