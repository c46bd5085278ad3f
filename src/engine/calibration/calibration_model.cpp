#include "engine/calibration/calibration_model.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/base/math/numeric_helpers.h"
#include "engine/base/math/polynomial_model.h"
#include "engine/color/lab_converter.h"

namespace qm {
namespace {

constexpr int kNodes = DeviceModel::kGridNodes;
constexpr Vector3 kD50{0.96417, 1, 0.82487};
constexpr double kLargestDeltaE = 6;
constexpr size_t kCurveEntries = 256;
constexpr double kCameraGamma = 3;  // of the curves, so that dark colours get enough nodes

struct Sample {
    Vector3 color;  // what the device made of it
    Vector3 xyz;    // Y of white is 1
};

std::vector<Sample> CollectSamples(const TargetMeasurement& measurement) {
    std::vector<Sample> samples;
    for (const auto* patches : {&measurement.colours, &measurement.greys}) {
        for (const MeasuredPatch& patch : *patches) {
            if (!patch.reference) continue;
            const auto& xyz = patch.reference->xyz;
            samples.push_back({patch.color, {xyz[0] / 100, xyz[1] / 100, xyz[2] / 100}});
        }
    }
    return samples;
}

// Three polynomials from RGB to XYZ.
class ColorModel {
 public:
    static std::optional<ColorModel> Fit(const std::vector<Sample>& samples, int degree) {
        ColorModel model;
        for (size_t output = 0; output < 3; ++output) {
            SampleTable table(3);
            for (const Sample& sample : samples) table.Append(sample.color, sample.xyz[output]);
            model.m_outputs.emplace_back(1, degree, 3);
            if (!model.m_outputs.back().Fit(table)) return std::nullopt;
        }
        return model;
    }
    Vector3 Evaluate(const Vector3& color) const {
        return {m_outputs[0].Evaluate(color), m_outputs[1].Evaluate(color),
                m_outputs[2].Evaluate(color)};
    }
    // The colour that gives `xyz`, sought from a near one. The near one when there is none.
    Vector3 Invert(const Vector3& xyz, const Vector3& start) const {
        constexpr double kStep = 1e-6;
        Vector3 color = start;
        for (int step = 0; step < 3; ++step) {
            const Vector3 here = Evaluate(color);
            Matrix3x3 slopes;
            for (size_t input = 0; input < 3; ++input) {
                Vector3 beside = color;
                beside[input] += kStep;
                const Vector3 there = Evaluate(beside);
                for (size_t output = 0; output < 3; ++output)
                    slopes[output * 3 + input] = (there[output] - here[output]) / kStep;
            }
            const auto inverse = InvertMatrix3x3(slopes);
            if (!inverse) return start;
            const Vector3 change = MultiplyMatrix3x3Vector(
                *inverse, {here[0] - xyz[0], here[1] - xyz[1], here[2] - xyz[2]});
            for (size_t i = 0; i < 3; ++i) color[i] -= change[i];
        }
        return std::ranges::all_of(color, [](double value) { return std::isfinite(value); })
                   ? color
                   : start;
    }

 private:
    std::vector<PolynomialModel> m_outputs;
};

Vector3 ToLab(const Vector3& xyz) {
    return LabConverter::XyzToLab({xyz[0] / kD50[0], xyz[1], xyz[2] / kD50[2]});
}

double Distance(const Vector3& a, const Vector3& b) {
    return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

// The better model leaves its good behaviour between the patches far from all of them. There the
// simpler one takes over.
Vector3 Evaluate(const ColorModel& fine, const ColorModel& simple, const Vector3& color) {
    constexpr double kAgreement = 6;
    const Vector3 first = fine.Evaluate(color);
    const Vector3 second = simple.Evaluate(color);
    const Vector3 lab = ToLab(first);
    double share = (Distance(lab, ToLab(second)) - kAgreement) / (2 * kAgreement);
    if (!(share > 0)) return first;
    const double chroma = std::hypot(lab[1], lab[2]);
    share = std::min(share * std::clamp((chroma - 20) / 20, 0.0, 1.0), 1.0);
    Vector3 mixed;
    for (size_t i = 0; i < 3; ++i) mixed[i] = share * second[i] + (1 - share) * first[i];
    return mixed;
}

size_t NodeIndex(int red, int green, int blue) {
    return (static_cast<size_t>(red * kNodes + green) * kNodes + static_cast<size_t>(blue)) * 3;
}

// Between the nodes; the position counts in them.
Vector3 LookUp(const std::vector<double>& grid, const Vector3& position) {
    int cell[3];
    double way[3];
    for (size_t i = 0; i < 3; ++i) {
        const double place = std::clamp(position[i], 0.0, double{kNodes - 1});
        cell[i] = std::min(static_cast<int>(place), kNodes - 2);
        way[i] = place - cell[i];
    }
    Vector3 result{};
    for (int corner = 0; corner < 8; ++corner) {
        const int r = corner & 1, g = corner >> 1 & 1, b = corner >> 2;
        const double share =
            (r ? way[0] : 1 - way[0]) * (g ? way[1] : 1 - way[1]) * (b ? way[2] : 1 - way[2]);
        const double* node = &grid[NodeIndex(cell[0] + r, cell[1] + g, cell[2] + b)];
        for (size_t i = 0; i < 3; ++i) result[i] += share * node[i];
    }
    return result;
}

// Noise and stray light spoil the darkest colours: they run to black along straight ways.
void SmoothDarkCorner(std::vector<double>& grid, double gamma) {
    constexpr int kRadius = 10;
    for (int r = 0; r < kRadius; ++r) {
        for (int g = 0; g < kRadius; ++g) {
            for (int b = 0; b < kRadius; ++b) {
                const double distance = std::sqrt(r * r + g * g + b * b);
                if (distance == 0 || distance >= kRadius) continue;
                const double scale = kRadius / distance;
                const Vector3 outside = LookUp(grid, {r * scale, g * scale, b * scale});
                const double light = std::pow(distance / kRadius, gamma);
                for (size_t i = 0; i < 3; ++i) grid[NodeIndex(r, g, b) + i] = outside[i] * light;
            }
        }
    }
}

template <class Compute>
std::vector<double> BuildCalibrationGrid(const Compute& compute) {
    std::vector<double> grid;
    grid.reserve(size_t{3} * kNodes * kNodes * kNodes);
    const auto level = [](int node) { return node == kNodes - 1 ? 1.0 : node * 8 / 255.0; };
    for (int r = 0; r < kNodes; ++r) {
        for (int g = 0; g < kNodes; ++g) {
            for (int b = 0; b < kNodes; ++b) {
                const Vector3 value = compute(Vector3{level(r), level(g), level(b)});
                grid.insert(grid.end(), value.begin(), value.end());
            }
        }
    }
    return grid;
}

bool IsSound(const std::vector<double>& grid) {
    return std::ranges::all_of(grid, [](double value) { return std::isfinite(value); });
}

// The patches through curves and grid, as whoever uses the profile will see them.
double ComputeAverageDeltaE(const DeviceModel& model, const std::vector<Sample>& samples) {
    double sum = 0;
    for (const Sample& sample : samples) {
        Vector3 place;
        for (size_t i = 0; i < 3; ++i) {
            const std::vector<uint16_t>& curve = model.curves[i];
            const double position =
                std::clamp(sample.color[i], 0.0, 1.0) * static_cast<double>(curve.size() - 1);
            const auto entry = std::min(static_cast<size_t>(position), curve.size() - 2);
            const double way = position - static_cast<double>(entry);
            place[i] = ((1 - way) * curve[entry] + way * curve[entry + 1]) / 65535 * (kNodes - 1);
        }
        Vector3 lab = LookUp(model.grid, place);
        lab = model.isLab ? Vector3{lab[0] * 100, lab[1] * 128, lab[2] * 128} : ToLab(lab);
        sum += Distance(lab, ToLab(sample.xyz));
    }
    return samples.empty() ? 0 : sum / static_cast<double>(samples.size());
}

std::vector<uint16_t> MakeCurve(const std::function<double(double)>& function) {
    std::vector<uint16_t> curve(kCurveEntries);
    for (size_t i = 0; i < curve.size(); ++i) {
        const double value = function(static_cast<double>(i) / (kCurveEntries - 1));
        curve[i] = static_cast<uint16_t>(std::clamp(value, 0.0, 1.0) * 65535 + 0.5);
    }
    return curve;
}

}  // namespace

std::optional<DeviceModel> FitScannerModel(const TargetMeasurement& measurement, double gamma,
                                           bool limitsSlope) {
    if (!measurement.reference.hasXyz) return std::nullopt;
    std::vector<Sample> samples = CollectSamples(measurement);
    const auto raw = ColorModel::Fit(samples, 3);
    const auto simple = ColorModel::Fit(samples, 2);
    if (!raw || !simple) return std::nullopt;

    // Curves that bring the greys to where the model has greys.
    constexpr size_t kSolvedGreys = 17;
    std::array<LinearTable, 3> curves;
    for (size_t channel = 0; channel < 3; ++channel) {
        std::vector<double> inputs{0};
        std::vector<double> outputs{0};
        const size_t used =
            measurement.greys.size() - static_cast<size_t>(CountIgnoredGreys(limitsSlope));
        for (size_t i = used; i-- > 0;) {
            const MeasuredPatch& grey = measurement.greys[i];
            if (!grey.reference) continue;
            const auto& xyz = grey.reference->xyz;
            const Vector3 solved =
                i < kSolvedGreys
                    ? raw->Invert({xyz[0] / 100, xyz[1] / 100, xyz[2] / 100}, grey.color)
                    : grey.color;
            constexpr double kLeastStep = 0.1 / 16383;
            if (grey.color[channel] - inputs.back() <= kLeastStep) continue;
            inputs.push_back(grey.color[channel]);
            outputs.push_back(solved[channel]);
        }
        if (1 - inputs.back() > 0) {
            inputs.push_back(1);
            outputs.push_back(1);
        }
        curves[channel] = LinearTable(inputs, outputs);
    }
    const std::vector<Sample> measured = samples;
    for (Sample& sample : samples) {
        for (size_t i = 0; i < 3; ++i) sample.color[i] = curves[i].Evaluate(sample.color[i]);
    }
    const auto fine = ColorModel::Fit(samples, 3);
    if (!fine) return std::nullopt;

    DeviceModel model;
    for (size_t i = 0; i < 3; ++i)
        model.curves[i] = MakeCurve([&](double level) { return curves[i].Evaluate(level); });
    model.grid = BuildCalibrationGrid([&](const Vector3& color) {
        Vector3 xyz = Evaluate(*fine, *simple, color);
        for (double& value : xyz) value = std::clamp(value, 0.0, 2.0);
        return xyz;
    });
    SmoothDarkCorner(model.grid, gamma);
    if (!IsSound(model.grid)) return std::nullopt;
    model.deltaE = ComputeAverageDeltaE(model, measured);
    return model.deltaE < kLargestDeltaE ? std::optional(std::move(model)) : std::nullopt;
}

std::optional<DeviceModel> FitCameraModel(const TargetMeasurement& measurement, double gamma) {
    constexpr double kLeastLevel = 0.1 / 255;
    if (!measurement.reference.hasXyz) return std::nullopt;
    std::vector<Sample> samples = CollectSamples(measurement);
    std::erase_if(samples, [](const Sample& sample) {
        return std::ranges::any_of(sample.color, [](double value) { return value <= kLeastLevel; });
    });
    const auto fine = ColorModel::Fit(samples, 3);
    const auto simple = ColorModel::Fit(samples, 2);
    if (!fine || !simple) return std::nullopt;

    DeviceModel model{.isLab = true};
    for (std::vector<uint16_t>& curve : model.curves)
        curve = MakeCurve([&](double level) { return std::pow(level, gamma / kCameraGamma); });
    model.grid = BuildCalibrationGrid([&](const Vector3& node) {
        Vector3 color;
        for (size_t i = 0; i < 3; ++i) color[i] = std::pow(node[i], kCameraGamma);
        Vector3 xyz = Evaluate(*fine, *simple, color);
        // Greys stay grey.
        const double mean = (color[0] + color[1] + color[2]) / 3;
        const double share =
            mean > 0 ? std::min(1.0, 10 * Distance(color, {mean, mean, mean}) / mean) : 0;
        const double light = xyz[1];
        for (size_t i = 0; i < 3; ++i) xyz[i] = (1 - share) * light * kD50[i] + share * xyz[i];
        const Vector3 lab = ToLab(xyz);
        return Vector3{std::clamp(lab[0] / 100, 0.0, 1.0), std::clamp(lab[1] / 128, -1.0, 1.0),
                       std::clamp(lab[2] / 128, -1.0, 1.0)};
    });
    if (!IsSound(model.grid)) return std::nullopt;
    // The samples are linear, the curves begin with the levels of the picture.
    for (Sample& sample : samples) {
        for (double& value : sample.color) value = std::pow(std::max(value, 0.0), 1 / gamma);
    }
    model.deltaE = ComputeAverageDeltaE(model, samples);
    return model.deltaE < kLargestDeltaE ? std::optional(std::move(model)) : std::nullopt;
}

}  // namespace qm
