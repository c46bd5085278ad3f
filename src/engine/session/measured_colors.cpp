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

struct Uncorrected {
    COLORREF base = 0;   // what the corrections begin with
    COLORREF plain = 0;  // as it is shown
};
struct PipetteColors {
    ByteColor reference{};
    std::optional<Uncorrected> last;
};
std::array<PipetteColors, 4> gPipetteColors;
const SessionValue kPipetteColorsValue(gPipetteColors, WhileLent::kNew);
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
    POINT shown = FindOnPreview(pipette, preview);
    MirrorPointInBounds(shown, preview.area, preview.orientation);
    return shown;
}

std::optional<Uncorrected> MeasureUncorrected(POINT shown) {
    const int radius = gGeneralSettings.generalDensioRadius;
    const auto base = MeasurePreviewBase(shown, radius);
    const auto plain = MeasurePlainPreview(shown, radius);
    if (!base || !plain) return std::nullopt;
    return Uncorrected{*base, *plain};
}

MeasuredColor Correct(const Uncorrected& color, POINT shown) {
    COLORREF after = EvaluateFramePipeline(color.base, shown);
    // What the contrast optimisation makes of a colour depends on the picture around it.
    if (CurrentFrame().contrastOptimisationOn) {
        after = MeasurePreviewDisplay(shown, gGeneralSettings.generalDensioRadius).value_or(after);
    }
    return {ToBytes(color.plain), ToBytes(after)};
}

std::optional<Uncorrected> MeasurePipette(int index) {
    const auto shown = FindPipette(index);
    if (!shown || !HasPreview()) return std::nullopt;
    std::optional<Uncorrected>& last = gPipetteColors.at(index).last;
    if (const auto now = MeasureUncorrected(*shown)) last = now;
    return last;
}

}  // namespace

std::optional<MeasuredColor> MeasurePreview(POINT shown) {
    const auto color = MeasureUncorrected(shown);
    if (!color) return std::nullopt;
    return Correct(*color, shown);
}

std::optional<MeasuredColor> SamplePipettePoint(int index) {
    const auto color = MeasurePipette(index);
    if (!color) return std::nullopt;
    return Correct(*color, *FindPipette(index));
}

void MeasureFixedPipettes() {
    for (int i = 0; i < static_cast<int>(gPipetteColors.size()); ++i) {
        if (const auto color = SamplePipettePoint(i)) gPipetteColors[i].reference = color->after;
    }
}

const ByteColor& PipetteReference(int index) { return gPipetteColors.at(index).reference; }

int SelectedPipette() { return gSelected; }
void SelectPipette(int index) { gSelected = index; }

void TakePipetteAway(int index) {
    RemoveFixedPipette(index);
    const std::span models(WritableGeneralSettings().internalFixPipColMod);
    std::ranges::copy(models.subspan(index + 1), models.begin() + index);
    std::rotate(gPipetteColors.begin() + index, gPipetteColors.begin() + index + 1,
                gPipetteColors.end());
    gPipetteColors.back() = {};
    if (index < gSelected) --gSelected;
}

std::optional<ByteColor> GetSelectedPipetteSample() {
    const auto color = MeasurePipette(gSelected);
    if (!color) return std::nullopt;
    return ToBytes(color->base);
}

}  // namespace qm
