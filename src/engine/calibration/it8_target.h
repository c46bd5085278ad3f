// Where the patches of a colour target lie, and what a device made of them. The target is a quad on
// the picture; its patches are parts of the unit square that the quad is the image of.
#pragma once

#include <vector>

#include "engine/base/geometry/double_quad.h"
#include "engine/calibration/it8_reference.h"
#include "engine/image/region_buffer.h"

namespace qm {

struct TargetLayout {
    bool isCameraTarget = false;

    int Rows() const { return isCameraTarget ? 10 : 12; }  // of colours
    int Columns() const { return isCameraTarget ? 14 : 22; }
    // Counted from 1. `inset` is left out at each side of the patch, as a part of its size.
    DoubleRect GetColourPatchCell(int row, int column, double inset = 0.25) const;
    // GS0 to GS23, of targets for scanners alone.
    DoubleRect GetGreyPatchCell(int index, double inset = 0.25) const;
};

struct MeasuredPatch {
    const It8PatchRecord* reference = nullptr;  // null: the reference lacks the patch
    Vector3 color{};                            // mean of the pixels, 0 ... 1
    Vector3 variance{};
};

struct TargetMeasurement {
    TargetLayout layout;
    It8ReferenceData reference;
    std::vector<MeasuredPatch> colours;  // row by row
    std::vector<MeasuredPatch> greys;    // GS1 to GS22

    TargetMeasurement() = default;
    TargetMeasurement(const TargetMeasurement&) = delete;
    TargetMeasurement& operator=(const TargetMeasurement&) = delete;
};

// False when the quad reaches out of the picture. It is in the units of the region.
bool MeasureIt8Target(const RegionBuffer16& picture, const DoubleQuad& quad, TargetLayout layout,
                      const It8ReferenceData& reference, TargetMeasurement& measurement);

// Whether that can be a target for scanners that lies below the quad: patches of one colour each,
// and greys that get darker. `limitsSlope` leaves out more of the darkest ones.
bool IsPlausibleTarget(const TargetMeasurement& measurement, bool limitsSlope);
// The darkest greys, which are too noisy to count.
constexpr int CountIgnoredGreys(bool limitsSlope) { return limitsSlope ? 6 : 3; }

}  // namespace qm
