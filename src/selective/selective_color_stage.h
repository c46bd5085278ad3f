// `SelectiveColorStage` runs rows of the final image and of previews through the selective colour
// layers of a frame.
#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "pipeline/rows.h"
#include "selective/correction_tables.h"
#include "selective/selective_color_layer.h"

namespace qm {

class SelectiveColorStage {
 public:
    // Finds the mask of a layer by its name, in the coordinates of the rows to come. A mask that
    // doesn't exist is one without region, and the layer acts on the whole image.
    using FindMask = std::function<LayerMask(std::string_view name)>;

    SelectiveColorStage(std::span<const SelectiveColorLayer> layers, const FindMask& findMask);

    // True when no layer changes anything.
    bool IsNeutral() const { return m_layers.empty(); }

    // Rows are independent of each other; `place` is where the first pixel lies in the image.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, const Rows<Sample>& out, PixelPlace place) const;

 private:
    std::vector<std::variant<SixColorTableRecord, RangeCorrectionRecord>> m_layers;
};

}  // namespace qm
