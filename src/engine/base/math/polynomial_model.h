// Least-squares fits: linear systems and polynomials in several variables. Colour calibration and
// the automatic measurements fit their models to tables of samples with it.
#pragma once

#include <span>
#include <vector>

namespace qm {

// Solves a * x = b for a square matrix given row by row. Both arguments are overwritten. Empty when
// the system is singular.
std::vector<double> SolveLinearSystem(std::vector<double>& a, std::vector<double>& b);

// Sample values with the inputs they belong to.
struct SampleTable {
    explicit SampleTable(int inputCount) : width(inputCount) {}
    void Append(std::span<const double> sampleInputs, double value);
    size_t Count() const { return values.size(); }
    std::span<const double> Inputs(size_t sample) const {
        return std::span(inputs).subspan(sample * static_cast<size_t>(width),
                                         static_cast<size_t>(width));
    }

    int width;
    std::vector<double> values;
    std::vector<double> inputs;
};

int TermCountInRange(int lowest, int highest, int variables);
// Exponents of term number `rank`. Terms rise by total degree; among equal degrees the exponent of
// the last variable rises slowest: 1, x0, x1, x0^2, x0 x1, x1^2.
std::vector<int> TermExponents(int variables, int lowest, int highest, int rank);

// The sum of all monomials whose total degree lies between two limits, each with a coefficient.
class PolynomialModel {
 public:
    PolynomialModel(int lowestDegree, int highestDegree, int variables);

    double Evaluate(std::span<const double> inputs) const;
    // False, and the model as it was, when the samples don't determine the coefficients.
    bool Fit(const SampleTable& samples);
    // Pearson's correlation of the sample values with the model's answers; 0 before a fit.
    double Correlate(const SampleTable& samples) const;
    const std::vector<double>& Coefficients() const { return m_coefficients; }

 private:
    int m_variables;
    std::vector<std::vector<int>> m_exponents;
    std::vector<double> m_coefficients;
    bool m_fitted = false;
};

}  // namespace qm
