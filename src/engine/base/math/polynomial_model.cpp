/*
 * Fits polynomials in several variables to samples by least squares and measures how well they
 * follow them. The constructor lays down the exponents of each term in rank order, and the
 * coefficients use the same index. Fit sums the samples into the normal equations and hands them
 * to the elimination solver; only a solved system replaces the coefficients. Evaluate and
 * Correlate work from those coefficients, which are 0 until a fit succeeds.
 */
#include "engine/base/math/polynomial_model.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace qm {
namespace {

// The number of monomials of exactly this total degree.
int CountTerms(int degree, int variables) {
    if (degree < 0 || variables < 1) return 0;
    // Ways to spread `degree` over the variables: (degree + variables - 1) over (variables - 1).
    int64_t count = 1;
    // After step i the count is the binomial of degree + i over i, so the division leaves no
    // remainder: degree 2 in 3 variables gives 3 / 1 = 3, then 3 * 4 / 2 = 6.
    for (int i = 1; i < variables; ++i) count = count * (degree + i) / i;
    return static_cast<int>(count);
}

double EvaluateMonomial(std::span<const double> inputs, std::span<const int> exponents) {
    double value = 1;
    for (size_t i = 0; i < exponents.size(); ++i)
        if (exponents[i] != 0) value *= std::pow(inputs[i], exponents[i]);
    return value;
}

}  // namespace

std::vector<double> SolveLinearSystem(std::vector<double>& a, std::vector<double>& b) {
    constexpr double kSmallestPivot = 1e-10;
    const size_t n = b.size();
    if (n == 0 || a.size() != n * n) return {};
    // Gaussian elimination with the largest remaining entry of the column as pivot, which keeps
    // the row factors at 1 or below in size.
    for (size_t i = 0; i < n; ++i) {
        size_t pivot = i;
        for (size_t row = i + 1; row < n; ++row)
            if (std::abs(a[row * n + i]) > std::abs(a[pivot * n + i])) pivot = row;
        // Written as a negation so that a pivot that is not a number is refused too.
        if (!(std::abs(a[pivot * n + i]) >= kSmallestPivot)) return {};
        if (pivot != i) {
            std::swap_ranges(a.begin() + i * n, a.begin() + (i + 1) * n, a.begin() + pivot * n);
            std::swap(b[i], b[pivot]);
        }
        for (size_t row = i + 1; row < n; ++row) {
            const double h = -a[row * n + i] / a[i * n + i];
            a[row * n + i] = 0;
            for (size_t column = i + 1; column < n; ++column)
                a[row * n + column] += h * a[i * n + column];
            b[row] += h * b[i];
        }
    }
    std::vector<double> x(n);
    for (size_t row = n; row-- > 0;) {
        double sum = b[row];
        for (size_t column = row + 1; column < n; ++column) sum -= a[row * n + column] * x[column];
        x[row] = sum / a[row * n + row];
    }
    return x;
}

void SampleTable::Append(std::span<const double> sampleInputs, double value) {
    // A sample of the wrong width is dropped whole; otherwise the inputs of later samples would
    // shift against their values.
    if (sampleInputs.size() != static_cast<size_t>(width)) return;
    inputs.insert(inputs.end(), sampleInputs.begin(), sampleInputs.end());
    values.push_back(value);
}

int TermCountInRange(int lowest, int highest, int variables) {
    int count = 0;
    for (int degree = lowest; degree <= highest; ++degree) count += CountTerms(degree, variables);
    return count;
}

std::vector<int> TermExponents(int variables, int lowest, int highest, int rank) {
    std::vector<int> exponents(variables);
    int degree = lowest;
    while (degree < highest && rank >= CountTerms(degree, variables))
        rank -= CountTerms(degree++, variables);
    // CountTerms(degree, variable) is the size of the block of terms that share the current
    // exponent, and rank skips whole blocks. Two variables, degrees 0 to 2, rank 4: passing
    // degrees 0 and 1 leaves rank 1, one block of 1 is skipped, and the exponents are 1 and 1,
    // that is x0 x1.
    for (int variable = variables - 1; variable > 0; --variable) {
        int& exponent = exponents[variable];
        while (degree > 0 && rank >= CountTerms(degree, variable)) {
            rank -= CountTerms(degree--, variable);
            ++exponent;
        }
    }
    exponents[0] = degree;
    return exponents;
}

PolynomialModel::PolynomialModel(int lowestDegree, int highestDegree, int variables)
    : m_variables(variables) {
    const int count = TermCountInRange(lowestDegree, highestDegree, variables);
    for (int rank = 0; rank < count; ++rank)
        m_exponents.push_back(TermExponents(variables, lowestDegree, highestDegree, rank));
    m_coefficients.resize(m_exponents.size());
}

double PolynomialModel::Evaluate(std::span<const double> inputs) const {
    double sum = 0;
    for (size_t i = 0; i < m_exponents.size(); ++i)
        sum += m_coefficients[i] * EvaluateMonomial(inputs, m_exponents[i]);
    return sum;
}

bool PolynomialModel::Fit(const SampleTable& samples) {
    if (samples.width != m_variables) return false;
    const size_t terms = m_exponents.size();
    std::vector<double> normal(terms * terms);
    std::vector<double> right(terms);
    std::vector<double> row(terms);
    for (size_t sample = 0; sample < samples.Count(); ++sample) {
        for (size_t i = 0; i < terms; ++i)
            row[i] = EvaluateMonomial(samples.Inputs(sample), m_exponents[i]);
        for (size_t i = 0; i < terms; ++i) {
            for (size_t j = 0; j < terms; ++j) normal[i * terms + j] += row[i] * row[j];
            right[i] += samples.values[sample] * row[i];
        }
    }
    std::vector<double> solution = SolveLinearSystem(normal, right);
    // The solver has overwritten only the local sums, so returning here leaves the earlier
    // coefficients in place.
    if (solution.empty()) return false;
    m_coefficients = std::move(solution);
    m_fitted = true;
    return true;
}

double PolynomialModel::Correlate(const SampleTable& samples) const {
    if (!m_fitted || samples.width != m_variables || samples.Count() == 0) return 0;
    const auto count = static_cast<double>(samples.Count());
    std::vector<double> answers;
    double valueMean = 0;
    double answerMean = 0;
    for (size_t i = 0; i < samples.Count(); ++i) {
        answers.push_back(Evaluate(samples.Inputs(i)));
        valueMean += samples.values[i] / count;
        answerMean += answers[i] / count;
    }
    double both = 0;
    double values = 0;
    double predictions = 0;
    for (size_t i = 0; i < samples.Count(); ++i) {
        const double dv = samples.values[i] - valueMean;
        const double da = answers[i] - answerMean;
        both += dv * da;
        values += dv * dv;
        predictions += da * da;
    }
    // Constant values or constant answers have no spread to divide by.
    return values == 0 || predictions == 0 ? 0 : both / std::sqrt(values * predictions);
}

}  // namespace qm
