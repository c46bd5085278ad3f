#include "engine/tone/fixed_pipettes.h"

#include <algorithm>

#include "engine/base/session_value.h"
#include "engine/image/orientation.h"

namespace qm {
namespace {

void PlacePipette(FixedPipettePoint& pipette, const PreviewGeometry& preview, POINT shown) {
    pipette.isActive = true;
    pipette.image = PreviewPointToImage(preview, shown, true);
    UnmirrorPointInBounds(shown, preview.area, preview.orientation);
    pipette.place = shown;
}

}  // namespace

std::array<FixedPipettePoint, 4> gFixedPipettes;
const SessionValue kFixedPipettesValue(gFixedPipettes, WhileLent::kNew);

int AddFixedPipette(const PreviewGeometry& preview, POINT shown) {
    const auto free = std::ranges::find(gFixedPipettes, false, &FixedPipettePoint::isActive);
    if (free == gFixedPipettes.end()) return -1;
    PlacePipette(*free, preview, shown);
    return static_cast<int>(free - gFixedPipettes.begin());
}

void MoveFixedPipette(int index, const PreviewGeometry& preview, POINT shown) {
    PlacePipette(gFixedPipettes.at(index), preview, shown);
}

void RemoveFixedPipette(int index) {
    std::rotate(gFixedPipettes.begin() + index, gFixedPipettes.begin() + index + 1,
                gFixedPipettes.end());
    gFixedPipettes.back() = {};
}

void ClearFixedPipettes() { gFixedPipettes = {}; }

void UpdatePipettePreviewPoints(const PreviewGeometry& preview) {
    for (FixedPipettePoint& pipette : gFixedPipettes) {
        if (pipette.isActive) {
            pipette.place = ImagePointToPreview(preview, pipette.image, false);
        }
    }
}

}  // namespace qm
