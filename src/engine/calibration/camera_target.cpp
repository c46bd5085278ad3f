#include "engine/calibration/camera_target.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/polynomial_model.h"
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

    MeasuredPatch& Patch(const Place& place) {
        return m_measurement.colours[static_cast<size_t>(
            place.row * m_measurement.layout.Columns() + place.column)];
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

    bool IsUniform() const;
    std::optional<GreyScale> FindCameraGreyScale();
    bool GreysGetLighter(const GreyScale& greys);
    bool CheckIllumination(const GreyScale& greys, bool flattens, const AskToContinue& ask);
    void BalanceRawWhite(const GreyScale& greys, const CameraRawSteps& raw);
    void ScaleToBrightestPatch();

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

bool CameraTarget::IsUniform() const {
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

std::optional<GreyScale> CameraTarget::FindCameraGreyScale() {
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

bool CameraTarget::GreysGetLighter(const GreyScale& greys) {
    double light = -1;
    return std::ranges::all_of(greys.places, [&](const Place& place) {
        const double next = Patch(place).color[1];
        return next > std::exchange(light, next);
    });
}

// False when the person doesn't want to go on with uneven light.
bool CameraTarget::CheckIllumination(const GreyScale& greys, bool flattens,
                                     const AskToContinue& ask) {
    constexpr double kLeastEvenness = 0.85;
    const int rows = m_measurement.layout.Rows();
    const int columns = m_measurement.layout.Columns();
    SampleTable samples(2);
    Place first{rows, columns};
    Place last{-1, -1};
    for (Place place{0, 0}; place.row < rows; ++place.row) {
        for (place.column = 0; place.column < columns; ++place.column) {
            const MeasuredPatch& patch = Patch(place);
            if (!patch.reference || patch.color[1] == 0) continue;
            const Vector3 lab = ReferenceLab(patch);
            const double reference = ReferenceRgb(patch)[1];
            if (!(lab[0] > greys.lightFrom && lab[0] < greys.lightTo) ||
                std::abs(lab[1]) >= greys.tolerance || std::abs(lab[2]) >= greys.tolerance ||
                reference == 0)
                continue;
            const double where[2] = {double(place.column), double(place.row)};
            samples.Append(where, patch.color[1] / reference);
            first = {std::min(first.row, place.row), std::min(first.column, place.column)};
            last = {std::max(last.row, place.row), std::max(last.column, place.column)};
        }
    }
    if (samples.Count() == 0) return true;
    const auto [least, most] = std::ranges::minmax(samples.values);
    if (least / most < kLeastEvenness && !ask(kUnevenLight)) return false;

    const bool reachesAllEdges =
        first.row == 0 && first.column == 0 && last.row == rows - 1 && last.column == columns - 1;
    PolynomialModel light(0, 2, 2);
    if (!flattens || !reachesAllEdges || !light.Fit(samples)) return true;
    double mean = 0;
    for (const double value : samples.values) mean += value / static_cast<double>(samples.Count());
    for (Place place{0, 0}; mean > 0 && place.row < rows; ++place.row) {
        for (place.column = 0; place.column < columns; ++place.column) {
            const double where[2] = {double(place.column), double(place.row)};
            const double here = light.Evaluate(where);
            if (!(here > 0)) continue;
            for (double& value : Patch(place).color) value *= mean / here;
        }
    }
    return true;
}

void CameraTarget::BalanceRawWhite(const GreyScale& greys, const CameraRawSteps& raw) {
    Vector3 factors{};
    double weights = 0;
    for (const Place& place : greys.places) {
        const MeasuredPatch& patch = Patch(place);
        const Vector3 reference = ReferenceRgb(patch);
        const auto isUsable = [](const Vector3& color) {
            return std::ranges::all_of(color, [](double value) { return value != 0; });
        };
        if (!isUsable(reference) || !isUsable(patch.color)) continue;
        const double weight =
            m_measurement.reference.hasXyz ? patch.reference->xyz[1] : patch.reference->lab[0];
        for (size_t i = 0; i < 3; ++i) factors[i] += weight * reference[i] / patch.color[i];
        weights += weight;
    }
    if (weights <= 0 || !std::ranges::all_of(factors, [](double factor) { return factor > 0; }))
        return;
    const auto matrix = raw.balance(factors[0] / factors[1], factors[2] / factors[1]);
    if (!matrix) return;
    for (MeasuredPatch& patch : m_measurement.colours)
        patch.color = MultiplyMatrix3x3Vector(*matrix, patch.color);
}

void CameraTarget::ScaleToBrightestPatch() {
    double brightest = 0;
    double factor = 0;
    for (Place place{1, 0}; place.row < m_measurement.layout.Rows() - 1; ++place.row) {
        for (place.column = 1; place.column < m_measurement.layout.Columns() - 1; ++place.column) {
            const MeasuredPatch& patch = Patch(place);
            if (!patch.reference || patch.color[1] == 0) continue;
            const double reference = ReferenceRgb(patch)[1];
            if (reference <= brightest) continue;
            brightest = reference;
            factor = reference / patch.color[1];
        }
    }
    if (!(factor > 0)) return;
    for (MeasuredPatch& patch : m_measurement.colours) {
        for (double& value : patch.color) value *= factor;
    }
}

}  // namespace

CameraTargetResult PrepareCameraTarget(TargetMeasurement& measurement,
                                       const std::array<std::array<float, 3>, 3>& workingColorants,
                                       const CameraRawSteps& raw, const AskToContinue& ask) {
    CameraTarget target(measurement, workingColorants);
    if (!target.IsUniform() && !ask(kUnevenPatches)) return CameraTargetResult::kStopped;
    const auto greys = target.FindCameraGreyScale();
    if (!greys) return CameraTargetResult::kNoGreyScale;
    if (!target.GreysGetLighter(*greys) && !ask(kUnevenGreys)) return CameraTargetResult::kStopped;
    if (!target.CheckIllumination(*greys, raw.isCameraRaw, ask))
        return CameraTargetResult::kStopped;
    if (raw.isCameraRaw) {
        target.BalanceRawWhite(*greys, raw);
        target.ScaleToBrightestPatch();
    }
    return CameraTargetResult::kDone;
}

}  // namespace qm
