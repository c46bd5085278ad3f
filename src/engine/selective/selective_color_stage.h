// `SelectiveColorStage` runs rows of the final image and of previews through the selective colour
// layers of a frame.
#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "engine/image/rows.h"
#include "engine/selective/correction_tables.h"

namespace qm {

struct ImageJob;

class SelectiveColorStage {
 public:
    // A layer whose mask doesn't exist acts on the whole image.
    explicit SelectiveColorStage(const ImageJob& job);

    // True when no layer changes anything.
    bool IsNeutral() const { return m_layers.empty(); }

    // Rows are independent of each other; `place` is where the first pixel lies in the whole
    // picture at output resolution; without it masks don't count.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, const Rows<Sample>& out,
               std::optional<PixelPlace> place = {}) const;

 private:
    std::vector<std::variant<SixColorTableRecord, RangeCorrectionRecord>> m_layers;
};

}  // namespace qm
