/*
 * Builds, on first use, two tables with the distance between a level and its place on a lighter or
 * darker curve.
 */
#include "ui/tone_delta_tables.h"

#include "tone/spline.h"

namespace qm {
namespace {

ToneDeltaTables BuildToneDeltaTables() {
    constexpr uint16_t kLow[] = {0, 6, 27, 126, 255};
    constexpr uint16_t kHigh[] = {0, 32, 83, 176, 255};
    ToneDeltaTables tables;
    BuildSplineTable(kLow, kHigh, tables.lighten);
    BuildSplineTable(kHigh, kLow, tables.darken);
    for (int i = 0; i < 256; ++i) {
        // Both distances are stored as positive numbers, hence the opposite order of the
        // subtractions. Where the curves link 27 and 83, `lighten[27]` and `darken[83]` are both
        // 56.
        tables.lighten[i] = static_cast<uint8_t>(tables.lighten[i] - i);
        tables.darken[i] = static_cast<uint8_t>(i - tables.darken[i]);
    }
    return tables;
}

}  // namespace

const ToneDeltaTables& GetToneDeltaTables() {
    static const ToneDeltaTables tables = BuildToneDeltaTables();
    return tables;
}

}  // namespace qm
