// Colours of the preview before and after the corrections of the current frame, as the densitometer
// and the fixed pipettes show them.
#pragma once

#include <optional>

#include "engine/session/densitometer.h"
#include "platform/base/types.h"

namespace qm {

struct MeasuredColor {
    ByteColor before{};
    ByteColor after{};
    bool operator==(const MeasuredColor&) const = default;
};
// Around a point of the preview control, as far as the preferences say. Nothing outside the picture
// and without a preview.
std::optional<MeasuredColor> MeasurePreview(POINT shown);

// --- Fixed pipettes -------------------------------------------------------------------------

// Where a zoomed preview shows another part, the corrections of now work on what was measured last.
std::optional<MeasuredColor> SamplePipettePoint(int index);

// The colours after the corrections, kept when a tool opens, so that a person sees what it changes.
void MeasureFixedPipettes();
const ByteColor& PipetteReference(int index);

// The one whose colour curves and histograms mark.
int SelectedPipette();
void SelectPipette(int index);
// The pipettes behind it move up with their colour models; the selected one stays selected.
void TakePipetteAway(int index);
// Before the corrections; nothing when no pipette is set.
std::optional<ByteColor> GetSelectedPipetteSample();

}  // namespace qm
