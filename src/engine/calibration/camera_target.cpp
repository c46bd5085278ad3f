#include "engine/calibration/camera_target.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/base/math/polynomial_model.h"
#include "engine/color/color_matrix.h"

namespace qm {
namespace {

struct Place {
    int row;
    int column;
};

struct GreyScale {
    std::vector<Place> places;  // from dark to light
    double tolerance;           // of a and b
    double lightFrom;           // lightness of the greys by which the light is judged
    double lightTo;
};

std::vector<GreyScale> KnownGreyScales() {
    GreyScale row{.tolerance = 5, .lightFrom = 72, .lightTo = 78};
    for (int column = 12; column >= 2; --column) row.places.push_back({9, column});
    GreyScale middle{.tolerance = 2, .lightFrom = 48, .lightTo = 54};
    for (int k = 0; k < 12; ++k)
        middle.places.push_back(k % 2 == 0 ? Place{5, k / 2 + 4} : Place{4, 9 - (k - 1) / 2});
    return {row, middle};
}

class CameraTarget {
 public:
    CameraTarget(TargetMeasurement& measurement, const ColorMatrix::Colorants& working)
        : m_measurement(measurement), m_matrix(working, 1, 100) {}

    MeasuredPatch& Patch(const Place& place) const {
        return m_measurement.colours[place.row * m_measurement.layout.Columns() + place.column];
    }
    // Lab of the reference, from XYZ when the file has only that.
    Vector3 ReferenceLab(const MeasuredPatch& patch) const {
        const It8PatchRecord& record = *patch.reference;
        return m_measurement.reference.hasLab ? record.lab
                                              : Convert(record.xyz, &ColorMatrix::ConvertXyzToLab);
    }
    Vector3 ReferenceRgb(const MeasuredPatch& patch) const {
        const It8PatchRecord& record = *patch.reference;
        return m_measurement.reference.hasXyz ? Convert(record.xyz, &ColorMatrix::ConvertXyzToRgb)
                                              : Convert(record.lab, &ColorMatrix::ConvertLabToRgb);
    }

    bool CheckPatchUniformity() const;
    std::optional<GreyScale> FindCameraGreyScale() const;
    bool CheckGreyScaleOrder(const GreyScale& greys) const;
    bool CheckIllumination(const GreyScale& greys, bool flattens, const AskToContinue& ask) const;
    void ScaleToBrightestPatch() const;

 private:
    using Conversion = bool (ColorMatrix::*)(const Rows<const float>&, const Rows<float>&) const;
    Vector3 Convert(const Vector3& color, Conversion conversion) const {
        float samples[3] = {static_cast<float>(color[0]), static_cast<float>(color[1]),
                            static_cast<float>(color[2])};
        const Rows<float> pixel = InterleavedRows(samples, 1, 1, 3);
        (m_matrix.*conversion)(pixel, pixel);
        return {samples[0], samples[1], samples[2]};
    }

    TargetMeasurement& m_measurement;
    ColorMatrix m_matrix;
};

bool CameraTarget::CheckPatchUniformity() const {
    constexpr double kLargestMean = 0.0001;
    constexpr double kLargest = 0.001;
    Vector3 sums{};
    for (const MeasuredPatch& patch : m_measurement.colours) {
        for (size_t i = 0; i < 3; ++i) {
            sums[i] += patch.variance[i];
            if (patch.variance[i] > kLargest) return false;
        }
    }
    const auto count = static_cast<double>(m_measurement.colours.size());
    return std::ranges::all_of(sums, [&](double sum) { return sum / count <= kLargestMean; });
}

std::optional<GreyScale> CameraTarget::FindCameraGreyScale() const {
    for (GreyScale& greys : KnownGreyScales()) {
        double lightness = -1;
        const bool isGrey = std::ranges::all_of(greys.places, [&](const Place& place) {
            const MeasuredPatch& patch = Patch(place);
            if (!patch.reference) return false;
            const Vector3 lab = ReferenceLab(patch);
            const bool isNext = lab[0] >= 0 && lab[0] > lightness;
            lightness = lab[0];
            return isNext && std::abs(lab[1]) < greys.tolerance &&
                   std::abs(lab[2]) < greys.tolerance;
        });
        if (isGrey) return greys;
    }
    return std::nullopt;
}

bool CameraTarget::CheckGreyScaleOrder(const GreyScale& greys) const {
    double light = -1;
    return std::ranges::all_of(greys.places, [&](const Place& place) {
        const double next = Patch(place).color[1];
        return next > std::exchange(light, next);
    });
}

// By the patches of one grey that are spread over the target. False when the person doesn't want to
// go on with uneven light.
bool CameraTarget::CheckIllumination(const GreyScale& greys, bool flattens,
                                     const AskToContinue& ask) const {
    constexpr double kLeastEvenness = 0.85;
    const int rows = m_measurement.layout.Rows(), columns = m_measurement.layout.Columns();
    SampleTable light(2);
    Place first{rows, columns}, last{-1, -1};
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const MeasuredPatch& patch = Patch({row, column});
            if (!patch.reference || patch.color[1] == 0) continue;
            const Vector3 lab = ReferenceLab(patch);
            const double reference = ReferenceRgb(patch)[1];
            const bool isThatGrey = lab[0] > greys.lightFrom && lab[0] < greys.lightTo &&
                                    std::abs(lab[1]) < greys.tolerance &&
                                    std::abs(lab[2]) < greys.tolerance;
            if (!isThatGrey || reference == 0) continue;
            light.Append(std::array{double(column), double(row)}, patch.color[1] / reference);
            first = {std::min(first.row, row), std::min(first.column, column)};
            last = {std::max(last.row, row), std::max(last.column, column)};
        }
    }
    if (light.Count() == 0) return true;
    const auto [least, most] = std::ranges::minmax(light.values);
    if (least / most < kLeastEvenness && !ask(kUnevenLight)) return false;

    const bool reachesAllEdges =
        first.row == 0 && first.column == 0 && last.row == rows - 1 && last.column == columns - 1;
    PolynomialModel model(0, 2, 2);
    if (!flattens || !reachesAllEdges || !model.Fit(light)) return true;
    const double mean = std::accumulate(light.values.begin(), light.values.end(), 0.0) /
                        static_cast<double>(light.Count());
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const double here = model.Evaluate(std::array{double(column), double(row)});
            if (here <= 0) continue;
            for (double& value : Patch({row, column}).color) value *= mean / here;
        }
    }
    return true;
}

// Takes the exposure out, which is another one for each picture.
void CameraTarget::ScaleToBrightestPatch() const {
    double brightest = 0, factor = 0;
    for (int row = 1; row < m_measurement.layout.Rows() - 1; ++row) {
        for (int column = 1; column < m_measurement.layout.Columns() - 1; ++column) {
            const MeasuredPatch& patch = Patch({row, column});
            if (!patch.reference || patch.color[1] <= 0) continue;
            const double reference = ReferenceRgb(patch)[1];
            if (reference <= brightest) continue;
            brightest = reference;
            factor = reference / patch.color[1];
        }
    }
    if (factor <= 0) return;
    for (MeasuredPatch& patch : m_measurement.colours) {
        for (double& value : patch.color) value *= factor;
    }
}

}  // namespace

CameraTargetResult PrepareCameraTarget(TargetMeasurement& measurement,
                                       const std::array<std::array<float, 3>, 3>& workingColorants,
                                       bool isCameraRaw, const AskToContinue& ask) {
    const CameraTarget target(measurement, workingColorants);
    if (!target.CheckPatchUniformity() && !ask(kUnevenPatches)) return CameraTargetResult::kStopped;
    const auto greys = target.FindCameraGreyScale();
    if (!greys) return CameraTargetResult::kNoGreyScale;
    if (!target.CheckGreyScaleOrder(*greys) && !ask(kUnevenGreys))
        return CameraTargetResult::kStopped;
    if (!target.CheckIllumination(*greys, isCameraRaw, ask)) return CameraTargetResult::kStopped;
    if (isCameraRaw) target.ScaleToBrightestPatch();
    return CameraTargetResult::kDone;
}

}  // namespace qm
