#include "engine/tone/fixed_pipettes.h"

#include <algorithm>

#include "engine/base/session_value.h"
#include "engine/image/orientation.h"

namespace qm {
namespace {

std::array<FixedPipettePoint, 4> gPipettes;

void PlacePipette(FixedPipettePoint& pipette, const PreviewGeometry& preview, POINT shown) {
    UnmirrorPointInBounds(shown, preview.area, preview.orientation);
    pipette = {true, PreviewPointToImage(preview.Unturned(), shown)};
}

}  // namespace

const std::array<FixedPipettePoint, 4>& gFixedPipettes = gPipettes;
const SessionValue kFixedPipettesValue(gPipettes, WhileLent::kNew);

int AddFixedPipette(const PreviewGeometry& preview, POINT shown) {
    const auto free = std::ranges::find(gPipettes, false, &FixedPipettePoint::isActive);
    if (free == gPipettes.end()) return -1;
    PlacePipette(*free, preview, shown);
    return static_cast<int>(free - gPipettes.begin());
}

void MoveFixedPipette(int index, const PreviewGeometry& preview, POINT shown) {
    PlacePipette(gPipettes.at(index), preview, shown);
}

void RemoveFixedPipette(int index) {
    std::rotate(gPipettes.begin() + index, gPipettes.begin() + index + 1, gPipettes.end());
    gPipettes.back() = {};
}

void ClearFixedPipettes() { gPipettes = {}; }

POINT FindOnPreview(const FixedPipettePoint& pipette, const PreviewGeometry& preview) {
    return ImagePointToPreview(preview.Unturned(), pipette.image);
}

}  // namespace qm
