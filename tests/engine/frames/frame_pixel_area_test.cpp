/*
 * Each table row gives a place in inches along x, and the pixel origin and size that
 * ComputeFramePixelArea must write into the frame. The rows share one setup, and a failing one is
 * named in the message.
 */
#include "engine/frames/frame_pixel_area.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

TEST(FramePixelArea, PlacesTheFrameInsideTheLimits) {
    constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
    struct Case {
        const char* what;
        double start;
        double length;
        int bits;
        int maximum;
        int origin;
        int size;
    };
    // 300 pixels per inch at 50 percent: 150 pixels for each inch.
    const Case cases[] = {
        {"plain", 1, 2, 8, 1000, 150, 300},
        {"rounds the size, cuts the origin", 1.009, 2.005, 8, 1000, 151, 301},
        {"too large", 1, 20, 8, 1000, 0, 1000},
        {"beyond the end", 6, 2, 8, 1000, 700, 300},
        {"line art in whole bytes", 0, 5.355, 1, 1000, 0, 800},
        {"narrow line art keeps a byte", 6.66, 0.02, 1, 1000, 992, 8},
        {"line art of a narrow source", 0, 1, 1, 5, 0, 5},
        {"no number", kNan, kNan, 8, 1000, 0, 1},
        {"beyond the field", 0, 1000, 8, 100000, 0, 65535},
    };
    // In the 1-bit rows 5.355 inches make 803 pixels and end as 800, a multiple of 8. The narrow
    // row makes 3 pixels and gets 8, so its origin of 999 goes back to 992 to fit into 1000.
    for (const Case& c : cases) {
        FrameSettings frame;
        frame.inputResolution = 300;
        frame.scaleX = frame.scaleY = 50;
        frame.bitsPerChannel = static_cast<uint8_t>(c.bits);
        ComputeFramePixelArea(frame, {c.start, 0, c.length, 1}, {1, 1}, {c.maximum, 100},
                              FrameScaling::kResolutionAndScale);
        EXPECT_EQ(frame.pixelOriginX, c.origin) << c.what;
        EXPECT_EQ(frame.outputWidth, c.size) << c.what;
        // One inch in y would be 150 pixels; the limit of 100 cuts it in each row.
        EXPECT_EQ(frame.outputHeight, 100) << c.what;
    }
}

}  // namespace
}  // namespace qm
