// The four points of the preview whose colours a person keeps in view. The preview's mouse handling
// places them; the densitometer and the pipette window read them.
#pragma once

#include <array>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

struct FixedPipettePoint {
    bool isActive = false;
    DoublePoint image;  // in image units
    bool operator==(const FixedPipettePoint&) const = default;
};
extern const std::array<FixedPipettePoint, 4>& gFixedPipettes;

// Into the first free slot, which it answers; -1 when there is none. `shown` is a pixel of the
// preview as it is shown.
int AddFixedPipette(const PreviewGeometry& preview, POINT shown);
void MoveFixedPipette(int index, const PreviewGeometry& preview, POINT shown);
// Those behind it move up.
void RemoveFixedPipette(int index);
void ClearFixedPipettes();
// Its pixel of the unturned preview, outside of that where a zoomed one shows another part.
POINT FindOnPreview(const FixedPipettePoint& pipette, const PreviewGeometry& preview);

}  // namespace qm
