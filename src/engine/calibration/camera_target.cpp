#include "engine/calibration/camera_target.h"

#include <algorithm>
#include <cmath>
#include <utility>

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
    CameraTarget(const TargetMeasurement& measurement, const ColorMatrix::Colorants& working)
        : m_measurement(measurement), m_matrix(working, 1, 100) {}

    const MeasuredPatch& Patch(const Place& place) const {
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
    bool IsEvenlyLit(const GreyScale& greys) const;

 private:
    using Conversion = bool (ColorMatrix::*)(const Rows<const float>&, const Rows<float>&) const;
    Vector3 Convert(const Vector3& color, Conversion conversion) const {
        float samples[3] = {static_cast<float>(color[0]), static_cast<float>(color[1]),
                            static_cast<float>(color[2])};
        const Rows<float> pixel = InterleavedRows(samples, 1, 1, 3);
        (m_matrix.*conversion)(pixel, pixel);
        return {samples[0], samples[1], samples[2]};
    }

    const TargetMeasurement& m_measurement;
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

// By the patches of one grey that are spread over the target.
bool CameraTarget::IsEvenlyLit(const GreyScale& greys) const {
    constexpr double kLeastEvenness = 0.85;
    std::vector<double> light;
    for (const MeasuredPatch& patch : m_measurement.colours) {
        if (!patch.reference || patch.color[1] == 0) continue;
        const Vector3 lab = ReferenceLab(patch);
        const double reference = ReferenceRgb(patch)[1];
        const bool isThatGrey = lab[0] > greys.lightFrom && lab[0] < greys.lightTo &&
                                std::abs(lab[1]) < greys.tolerance &&
                                std::abs(lab[2]) < greys.tolerance;
        if (isThatGrey && reference != 0) light.push_back(patch.color[1] / reference);
    }
    if (light.empty()) return true;
    const auto [least, most] = std::ranges::minmax(light);
    return least / most >= kLeastEvenness;
}

}  // namespace

CameraTargetResult CheckCameraTarget(const TargetMeasurement& measurement,
                                     const std::array<std::array<float, 3>, 3>& workingColorants,
                                     const AskToContinue& ask) {
    const CameraTarget target(measurement, workingColorants);
    if (!target.CheckPatchUniformity() && !ask(kUnevenPatches)) return CameraTargetResult::kStopped;
    const auto greys = target.FindCameraGreyScale();
    if (!greys) return CameraTargetResult::kNoGreyScale;
    if (!target.CheckGreyScaleOrder(*greys) && !ask(kUnevenGreys))
        return CameraTargetResult::kStopped;
    if (!target.IsEvenlyLit(*greys) && !ask(kUnevenLight)) return CameraTargetResult::kStopped;
    return CameraTargetResult::kDone;
}

}  // namespace qm
