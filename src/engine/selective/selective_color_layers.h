// The stack of selective colour layers of a frame, as the selective colour dialog edits it. One
// layer is the current one: its contents lie in the frame's working fields (form, mask name and the
// two tables), which the pages of the dialog change, until another layer takes its place.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/selective_color_layer.h"
#include "platform/base/types.h"

namespace qm {

// Layers are counted from 1. Operations that can't be done answer false and change nothing.
class SelectiveColorLayerList {
 public:
    // Reads the layers of the frame and puts the current one into its working fields. The frame
    // must outlive the list.
    explicit SelectiveColorLayerList(FrameSettings& frame);

    int GetCount() const { return static_cast<int>(m_layers.size()); }
    int GetCurrentIndex() const { return m_current; }

    bool SelectLayer(int index);
    bool AddLayer();
    // The layer after it takes its place.
    bool DeleteCurrentLayer();
    bool DeleteAllButFirst();
    bool MoveCurrentLeft() { return MoveCurrent(-1); }
    bool MoveCurrentRight() { return MoveCurrent(1); }

    // Whether exchanging two layers can change the picture. Masks are compared on `imageRect`, a
    // rectangle for the whole image.
    bool SwapNeedsRefresh(int a, int b, const RECT& imageRect) const;

    // Writes all layers back to the frame, the current one with what its working fields hold.
    void SaveLayers();

 private:
    bool MoveCurrent(int step);
    void PackCurrent();
    void UnpackCurrent();
    void StoreLayers();

    FrameSettings& m_frame;
    std::vector<SelectiveColorLayer> m_layers;
    int m_current = 1;
};

// Whether the table that the layer uses changes nothing; on or off and its mask don't count.
bool IsLayerNeutral(const SelectiveColorLayer& layer);

// Whether the frame has any selective correction: layers or the global saturation of six hues.
bool HasSelectiveCorrection(const FrameSettings& frame);

}  // namespace qm
