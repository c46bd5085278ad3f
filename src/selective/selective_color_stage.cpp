/*
 * Turns the enabled layers of a frame into ready tables once, and then runs rows through them in
 * the order of the layers. Layers whose tables change nothing are dropped, so an empty list means
 * a plain copy.
 */
#include "selective/selective_color_stage.h"

#include "base/text_cut.h"
#include "color/pixel_layout.h"
#include "selective/apply_corrections.h"

namespace qm {

SelectiveColorStage::SelectiveColorStage(std::span<const SelectiveColorLayer> layers,
                                         const FindMask& findMask) {
    const auto add = [&](auto tables, const SelectiveColorLayer& layer) {
        // Checked before the mask is looked up, so that `findMask` is called only for layers that
        // stay. It isn't kept after construction.
        if (tables.IsNeutral()) return;
        const std::string maskName = LoadText(layer.maskName);
        if (!maskName.empty()) tables.mask = findMask(maskName);
        m_layers.emplace_back(std::move(tables));
    };
    for (const SelectiveColorLayer& layer : layers) {
        if (layer.enabled == 0) continue;
        if (layer.form == kSixColors) {
            add(BuildSixColorTables(layer.sixColorTable), layer);
        } else {
            add(BuildSelectiveColorTables(layer.twelveColorTable), layer);
        }
    }
}

template <class Sample>
void SelectiveColorStage::Apply(const Rows<const Sample>& in, const Rows<Sample>& out,
                                PixelPlace place) const {
    if (m_layers.empty()) CopyChannels(in, out);
    // Each layer works on what the one before it has made.
    Rows<const Sample> source = in;
    // With three layers the steps are `in` to `out`, then twice `out` to `out`. Whatever applies a
    // table must therefore cope with reading and writing the same rows.
    for (const auto& layer : m_layers) {
        if (const auto* sixColors = std::get_if<SixColorTableRecord>(&layer)) {
            ApplySixColorTable(*sixColors, source, out, place);
        } else {
            ApplyRangeTables(std::get<RangeCorrectionRecord>(layer), source, out, place);
        }
        source = out;
    }
}
template void SelectiveColorStage::Apply(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                         PixelPlace) const;
template void SelectiveColorStage::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                         PixelPlace) const;

}  // namespace qm
