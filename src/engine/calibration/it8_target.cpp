#include "engine/calibration/it8_target.h"

#include <algorithm>

namespace qm {

DoubleRect TargetLayout::GetColourPatchCell(int row, int column, double inset) const {
    const double size = 1 - 2 * inset;
    if (size <= 0 || row < 1 || row > Rows() || column < 1 || column > Columns()) return {};
    if (isCameraTarget) {
        const double width = 1.0 / Columns();
        const double height = 1.0 / Rows();
        return {(column - 1 + inset) * width, (row - 1 + inset) * height, size * width,
                size * height};
    }
    // With a margin around the colours, and the greys below them.
    const double width = 1.0 / (Columns() + 2);
    const double height = 1.0 / (Rows() + 4);
    return {(column + inset) * width, (row + inset) * height, size * width, size * height};
}

DoubleRect TargetLayout::GetGreyPatchCell(int index, double inset) const {
    const double size = 1 - 2 * inset;
    if (isCameraTarget || size <= 0 || index < 0 || index > Columns() + 1) return {};
    const double width = 1.0 / (Columns() + 2);
    const double height = 1.0 / (Rows() + 4);
    return {(index + inset) * width, (Rows() + 2 + inset) * height, size * width,
            (2 - 2 * inset) * height};
}

bool MeasureIt8Target(const RegionBuffer16& picture, const DoubleQuad& quad, TargetLayout layout,
                      const It8ReferenceData& reference, TargetMeasurement& measurement) {
    const auto transform = TransformQuad(quad);
    if (!transform || !picture.IsValid() || picture.Channels() != 3) return false;
    measurement.layout = layout;
    measurement.reference = reference;
    measurement.colours.clear();
    measurement.greys.clear();
    const auto measure = [&](const DoubleRect& cell, const It8PatchRecord& record,
                             std::vector<MeasuredPatch>& patches) {
        DoubleQuad area = QuadFromRect(cell);
        MapPointsThroughQuad(*transform, area);
        // Mirrored targets have their corners in the other order.
        if (!IsPointInQuad(QuadCentroid(area), area)) ReverseQuadPoints(area);
        const auto found = picture.MeasureQuad(area);
        if (!found) return false;
        MeasuredPatch patch{.reference = record.isPresent ? &record : nullptr};
        for (size_t i = 0; i < 3; ++i) {
            patch.color[i] = found->means[i];
            patch.variance[i] = found->variances[i];
        }
        patches.push_back(patch);
        return true;
    };
    const It8ReferenceData& own = measurement.reference;
    for (int row = 1; row <= layout.Rows(); ++row) {
        for (int column = 1; column <= layout.Columns(); ++column) {
            if (!measure(layout.GetColourPatchCell(row, column), own.patches[row - 1][column - 1],
                         measurement.colours))
                return false;
        }
    }
    for (int index = 1; !layout.isCameraTarget && index <= layout.Columns(); ++index) {
        if (!measure(layout.GetGreyPatchCell(index), own.grey[index], measurement.greys))
            return false;
    }
    return true;
}

bool IsPlausibleTarget(const TargetMeasurement& measurement, bool limitsSlope) {
    constexpr double kLargestMeanVariance = 0.001;
    constexpr double kLargestVariance = 0.01;
    const size_t last =
        measurement.greys.size() - static_cast<size_t>(CountIgnoredGreys(limitsSlope));
    for (size_t i = 1; i <= last; ++i) {
        for (size_t channel = 0; channel < 3; ++channel) {
            if (measurement.greys[i].color[channel] > measurement.greys[i - 1].color[channel])
                return false;
        }
    }
    Vector3 sums{};
    Vector3 largest{};
    int count = 0;
    for (const auto* patches : {&measurement.colours, &measurement.greys}) {
        for (const MeasuredPatch& patch : *patches) {
            if (!patch.reference) continue;
            ++count;
            for (size_t i = 0; i < 3; ++i) {
                sums[i] += patch.variance[i];
                largest[i] = std::max(largest[i], patch.variance[i]);
            }
        }
    }
    return count > 0 &&
           std::ranges::all_of(sums,
                               [&](double sum) { return sum / count <= kLargestMeanVariance; }) &&
           std::ranges::all_of(largest, [](double value) { return value <= kLargestVariance; });
}

}  // namespace qm
