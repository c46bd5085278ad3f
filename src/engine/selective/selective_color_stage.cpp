/*
 * Turns the enabled layers of a frame into correction tables once, then runs rows of pixels
 * through them in layer order. Layers without effect, and those whose mask isn't among the job's
 * masks, are dropped while the stage is built, so an empty list means that nothing is to be done.
 * Applying doesn't change the stage; what is shared between stages is the list of masks already
 * reported, which a lock guards.
 */
#include "engine/selective/selective_color_stage.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <set>
#include <span>

#include "engine/base/error_log.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/pixel_layout.h"
#include "engine/frames/image_job.h"
#include "engine/selective/apply_corrections.h"

namespace qm {
namespace {

// Previews come here with every move of a slider, so each mask is reported once.
void ReportMissingMask(const std::string& name) {
    static std::mutex mutex;
    static std::set<std::string> reported;
    const std::lock_guard lock(mutex);
    // Inserting tells in one step whether the name is new; a repeated name ends here.
    if (!reported.insert(name).second) return;
    GetErrorLog().WriteErrorLog("Selective colour: reading the mask \"" + name + "\" failed");
}

std::optional<LayerMask> FindMask(const ImageJob& job, const std::string& name) {
    const auto found = job.masks.find(name);
    if (found == job.masks.end()) {
        ReportMissingMask(name);
        return std::nullopt;
    }
    // The width of the soft edge is set in inches.
    const double feather =
        job.wholeInches > 0 ? job.wholeSize.cx * job.settings.generalSizeSoftMask / job.wholeInches
                            : 0;
    // The fraction is cut off. An image 3000 pixels wide that measures 10 inches, with a setting
    // of 1, gets a soft edge of 300 pixels; without a size in inches the edge is hard.
    return LayerMask{found->second, static_cast<int32_t>(feather)};
}

}  // namespace

SelectiveColorStage::SelectiveColorStage(const ImageJob& job) {
    const auto add = [&](auto tables, const SelectiveColorLayer& layer) {
        // Tested before the mask is looked up, so a layer without effect never causes a report
        // about its mask.
        if (tables.IsNeutral()) return;
        const std::string maskName = LoadText(layer.maskName);
        if (!maskName.empty()) {
            std::optional<LayerMask> mask = FindMask(job, maskName);
            // What was meant for a part must not change the whole picture.
            if (!mask) return;
            tables.mask = std::move(*mask);
        }
        m_layers.emplace_back(std::move(tables));
    };
    // The count comes from the frame record; the clamp keeps `first` within the array, and a
    // negative number means no layers.
    const int count = std::clamp<int>(job.frame.colorLayerCount, 0, kMaximumColorLayers);
    for (const SelectiveColorLayer& layer : std::span(job.frame.colorLayers).first(count)) {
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
                                std::optional<PixelPlace> place) const {
    if (m_layers.empty()) CopyChannels(in, out);
    // Each layer works on what the one before it has made.
    Rows<const Sample> source = in;
    for (const auto& layer : m_layers) {
        if (const auto* sixColors = std::get_if<SixColorTableRecord>(&layer)) {
            ApplySixColorTable(*sixColors, source, out, place);
        } else {
            ApplyRangeTables(std::get<RangeCorrectionRecord>(layer), source, out, place);
        }
        // From the second layer on, source and target are the same rows, so both kernels must be
        // able to work in place.
        source = out;
    }
}
// The template's body is in this source file, so other files can link only against the sample
// types instantiated here, 8 and 16 bits.
template void SelectiveColorStage::Apply(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                         std::optional<PixelPlace>) const;
template void SelectiveColorStage::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                         std::optional<PixelPlace>) const;

}  // namespace qm
