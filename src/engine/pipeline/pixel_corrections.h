// `PixelCorrections` runs rows in the tones of their frame through all corrections that look at one
// pixel at a time: input colours, saturation, the global saturation of hues, selective layers. The
// final image and the preview use it. Sharpening comes in between, unless contrast is optimised.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/color/color_matrix.h"
#include "engine/image/rows.h"
#include "engine/selective/correction_tables.h"
#include "engine/selective/selective_color_stage.h"

namespace qm {

class IcmTransform;
struct DeviceCalibration;
struct ImageJob;

// Constant once made, used by many threads; rows are independent of each other.
class PixelCorrections {
 public:
    explicit PixelCorrections(const ImageJob& job);

    // False when a conversion fails.
    template <class Sample>
    bool ApplyBeforeSharpening(const Rows<Sample>& rows) const;
    // `place` is where the first pixel lies in the whole picture at output resolution; without it
    // masks don't count.
    template <class Sample>
    void ApplyAfterSharpening(const Rows<Sample>& rows, std::optional<PixelPlace> place) const;

 private:
    std::vector<uint16_t> m_gammaTable;
    std::shared_ptr<const IcmTransform> m_inputTransform;
    std::shared_ptr<const DeviceCalibration> m_calibration;
    std::optional<Matrix3x3> m_saturation;
    SixColorTableRecord m_globalColors;
    std::optional<SelectiveColorStage> m_layers;
};

}  // namespace qm
