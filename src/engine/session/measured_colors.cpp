#include "engine/session/measured_colors.h"

#include <algorithm>
#include <span>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/image/orientation.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/fixed_pipettes.h"

namespace qm {
namespace {

std::array<ByteColor, 4> gReferences{};
const SessionValue kReferencesValue(gReferences, WhileLent::kNew);
int gSelected = 0;
const SessionValue kSelectedValue(gSelected, WhileLent::kNew);

ByteColor ToBytes(COLORREF color) {
    return {static_cast<uint8_t>(GetRValue(color)), static_cast<uint8_t>(GetGValue(color)),
            static_cast<uint8_t>(GetBValue(color))};
}

// Where a pipette stands on the preview control; nothing for one that isn't set.
std::optional<POINT> FindPipette(int index) {
    const FixedPipettePoint& pipette = gFixedPipettes.at(static_cast<size_t>(index));
    if (!pipette.isActive) return std::nullopt;
    const PreviewGeometry& preview = gFrameSource.preview;
    POINT shown = pipette.place;
    MirrorPointInBounds(shown, preview.area, preview.orientation);
    return shown;
}

}  // namespace

std::optional<MeasuredColor> MeasurePreview(POINT shown) {
    const int radius = gGeneralSettings.generalDensioRadius;
    const auto base = MeasurePreviewBase(shown, radius);
    const auto plain = MeasurePlainPreview(shown, radius);
    if (!base || !plain) return std::nullopt;
    COLORREF after = EvaluateFramePipeline(*base, shown);
    // What the contrast optimisation makes of a colour depends on the picture around it.
    if (CurrentFrame().contrastOptimisationOn) {
        after = MeasurePreviewDisplay(shown, radius).value_or(after);
    }
    return MeasuredColor{ToBytes(*plain), ToBytes(after)};
}

std::optional<MeasuredColor> SamplePipettePoint(int index) {
    const auto shown = FindPipette(index);
    return shown ? MeasurePreview(*shown) : std::nullopt;
}

void MeasureFixedPipettes() {
    for (int i = 0; i < static_cast<int>(gReferences.size()); ++i) {
        if (const auto color = SamplePipettePoint(i)) gReferences[i] = color->after;
    }
}

const ByteColor& PipetteReference(int index) { return gReferences.at(index); }

int SelectedPipette() { return gSelected; }
void SelectPipette(int index) { gSelected = index; }

void TakePipetteAway(int index) {
    RemoveFixedPipette(index);
    const std::span models(WritableGeneralSettings().internalFixPipColMod);
    std::ranges::copy(models.subspan(index + 1), models.begin() + index);
    if (index < gSelected) --gSelected;
}

std::optional<ByteColor> GetSelectedPipetteSample() {
    const auto shown = FindPipette(gSelected);
    const auto base =
        shown ? MeasurePreviewBase(*shown, gGeneralSettings.generalDensioRadius) : std::nullopt;
    if (!base) return std::nullopt;
    return ToBytes(*base);
}

}  // namespace qm
