// Camera colours of raw pictures: white balance, matrix to the working space and the fading of
// blown highlights to grey. The final image, previews and thumbnails of camera raw files use it;
// the raw development fills in the values.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/color/color_matrix.h"
#include "engine/image/rows.h"

namespace qm {

struct CameraColor {
    Matrix3x3 matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};
    double whiteLevel = 1;  // where the sensor is full, as a part of the sample range
    bool fadesHighlights = true;
    // Three tables of 65536 entries that make greys neutral at every brightness, or none.
    std::vector<std::vector<uint16_t>> neutral;

    bool operator==(const CameraColor&) const = default;
};

// 16-bit rows through tables, matrix and the fading of highlights. Both may be the same rows. False
// when the tables are incomplete or rows have fewer than three planes.
bool ApplyCameraMatrixLine16(const CameraColor& color, const Rows<const uint16_t>& in,
                             const Rows<uint16_t>& out);

// The same with another fading, which looks at green alone; a white level of 0 means none.
bool ApplyCameraMatrix16(const CameraColor& color, const Rows<const uint16_t>& in,
                         const Rows<uint16_t>& out);

// A quick finished picture for previews and thumbnails, with a gamma of 2.2 and a contrast curve.
bool DevelopRowsToBytes(const CameraColor& color, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out);

struct AverageOptions {
    uint16_t whiteLevel = 0;  // pixels from three quarters of it on are blown; 0: the whole range
    // A colour near which pixels must be in hue to count, the bright ones first: that finds the
    // neutral of a picture in two calls. With a 0 in it there is none.
    std::array<uint16_t, 3> reference{};
    std::vector<std::vector<uint16_t>> neutral;  // as in `CameraColor`
};
struct ChannelAverages {
    std::array<uint16_t, 3> means{};
    int64_t pixels = 0;  // how many were averaged; 0: `means` says nothing
};
// Averages the samples of pixels that aren't blown.
ChannelAverages MeasureChannelAverages(const Rows<const uint16_t>& rows,
                                       const AverageOptions& options = {});

}  // namespace qm
