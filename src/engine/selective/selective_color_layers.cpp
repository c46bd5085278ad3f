/*
 * Edits a private copy of a frame's colour layers while the current layer is worked on in the
 * frame's own fields. Packing moves those fields into the copy and unpacking moves a layer out to
 * them, so each operation that leaves a layer which is to survive packs it first. The frame's
 * layer array, count and current index change only when the layers are saved. Two free functions
 * tell whether a layer or a whole frame corrects anything.
 */
#include "engine/selective/selective_color_layers.h"

#include <algorithm>
#include <utility>

#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "engine/selective/hue_saturation.h"

namespace qm {
namespace {

SelectiveColorLayer MakeDefaultLayer() {
    SelectiveColorLayer layer;
    layer.enabled = 1;
    layer.form = kSixColors;
    return layer;
}

// A frame that never had layers starts with one.
std::vector<SelectiveColorLayer> GetLayers(const FrameSettings& frame) {
    if (frame.colorLayerCount < 1) return {MakeDefaultLayer()};
    // The stored count is cut to the size limit, so a larger number in the record can't lead past
    // the array.
    const int count = std::min<int>(frame.colorLayerCount, kMaximumColorLayers);
    return {frame.colorLayers.begin(), frame.colorLayers.begin() + count};
}

}  // namespace

SelectiveColorLayerList::SelectiveColorLayerList(FrameSettings& frame)
    : m_frame(frame), m_layers(GetLayers(frame)) {
    // The stored index is forced into the range from 1 to the count, because packing and unpacking
    // use it without a check.
    m_current = std::clamp<int>(frame.colorLayerCurrent, 1, GetCount());
    UnpackCurrent();
}

bool SelectiveColorLayerList::SelectLayer(int index) {
    if (index < 1 || index > GetCount()) return false;
    PackCurrent();
    m_current = index;
    UnpackCurrent();
    return true;
}

bool SelectiveColorLayerList::AddLayer() {
    if (GetCount() == kMaximumColorLayers) return false;
    m_layers.push_back(MakeDefaultLayer());
    // Selecting the new layer first packs the old current one, whose latest values are still only
    // in the frame.
    return SelectLayer(GetCount());
}

bool SelectiveColorLayerList::DeleteCurrentLayer() {
    if (GetCount() < 2) return false;
    // No packing here: the working fields hold the layer that goes. If it was the last, the index
    // steps back to the new last one.
    m_layers.erase(m_layers.begin() + m_current - 1);
    m_current = std::min(m_current, GetCount());
    UnpackCurrent();
    return true;
}

bool SelectiveColorLayerList::DeleteAllButFirst() {
    if (GetCount() < 2) return false;
    // Only when the first layer is the current one are its newest values in the working fields;
    // otherwise the list already has them.
    if (m_current == 1) PackCurrent();
    m_layers.resize(1);
    m_current = 1;
    UnpackCurrent();
    return true;
}

bool SelectiveColorLayerList::MoveCurrent(int step) {
    const int target = m_current + step;
    if (target < 1 || target > GetCount()) return false;
    PackCurrent();
    // The working fields already hold the moved layer, so changing the index is enough and nothing
    // is unpacked.
    std::swap(m_layers[m_current - 1], m_layers[target - 1]);
    m_current = target;
    return true;
}

// Works on the list's copies, so the current layer counts as it was last packed. The order can
// matter only if both layers correct something and their masks may overlap; a mask that can't be
// had counts as overlapping.
bool SelectiveColorLayerList::SwapNeedsRefresh(int a, int b, const RECT& imageRect) const {
    const SelectiveColorLayer& first = m_layers[a - 1];
    const SelectiveColorLayer& second = m_layers[b - 1];
    if (IsLayerNeutral(first) || IsLayerNeutral(second)) return false;
    const auto firstMask = LoadMaskForImage(kMaskType, LoadText(first.maskName), imageRect);
    const auto secondMask = LoadMaskForImage(kMaskType, LoadText(second.maskName), imageRect);
    return !firstMask || !secondMask || firstMask->Intersects(secondMask->Bounds());
}

void SelectiveColorLayerList::SaveLayers() {
    PackCurrent();
    StoreLayers();
}

void SelectiveColorLayerList::StoreLayers() {
    m_frame.colorLayerCount = static_cast<int16_t>(GetCount());
    m_frame.colorLayerCurrent = static_cast<int16_t>(m_current);
    std::ranges::copy(m_layers, m_frame.colorLayers.begin());
}

void SelectiveColorLayerList::PackCurrent() {
    SelectiveColorLayer& layer = m_layers[m_current - 1];
    layer.enabled = 1;
    layer.form = m_frame.selectiveKind;
    StoreText(layer.maskName, LoadText(m_frame.maskName));
    layer.sixColorTable = m_frame.sixColorTable;
    layer.twelveColorTable = m_frame.twelveColorTable;
}

void SelectiveColorLayerList::UnpackCurrent() {
    const SelectiveColorLayer& layer = m_layers[m_current - 1];
    m_frame.selectiveKind = layer.form;
    // The name has more room in a layer than in a frame.
    StoreText(m_frame.maskName, LoadText(layer.maskName));
    m_frame.sixColorTable = layer.sixColorTable;
    m_frame.twelveColorTable = layer.twelveColorTable;
}

bool IsLayerNeutral(const SelectiveColorLayer& layer) {
    const auto isZero = [](int16_t value) { return value == 0; };
    return layer.form == kSixColors ? std::ranges::all_of(layer.sixColorTable, isZero)
                                    : std::ranges::all_of(layer.twelveColorTable, isZero);
}

bool HasSelectiveCorrection(const FrameSettings& frame) {
    return HasSixColorAdjustments(frame.globalColorValues) ||
           !std::ranges::all_of(GetLayers(frame), IsLayerNeutral);
}

}  // namespace qm
