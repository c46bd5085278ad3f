#include "engine/preview/display_colors.h"

#include <memory>

#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/icm_transform.h"
#include "engine/color/profile_folders.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

constexpr uint8_t kAsTheyAre = 0;  // of `cmsInternalToMonitor`

// Made once for a pair of profiles; previews are drawn many times a second.
struct DisplayTransformCache {
    ColorProfile working;
    ColorProfile monitor;
    int32_t intent = 0;
    std::shared_ptr<const IcmTransform> transform;
};

const IcmTransform* GetDisplayTransform() {
    static DisplayTransformCache cache;
    const ColorProfile working(LoadText(gGeneralSettings.cmsProfileInternal));
    const ColorProfile monitor = GetMonitorProfile();
    const int32_t intent = gGeneralSettings.cmsRenderingIntent;
    if (cache.working != working || cache.monitor != monitor || cache.intent != intent) {
        cache = {working, monitor, intent, CreateIcmTransform(working, monitor, intent)};
    }
    return cache.transform.get();
}

}  // namespace

// "Automatic" is included: hosts manage the colours of images, but the preview is drawn here.
bool HasDisplayColors() { return gGeneralSettings.cmsInternalToMonitor != kAsTheyAre; }

void ConvertToDisplayColors(const Rows<uint8_t>& rows) {
    const IcmTransform* transform = HasDisplayColors() ? GetDisplayTransform() : nullptr;
    if (!transform || !rows.data) return;
    ParallelRows(
        rows.count,
        [&](int64_t first, int64_t last) {
            const auto part =
                rows.Part(static_cast<int32_t>(first), static_cast<int32_t>(last - first));
            transform->TranslateIcmBits<uint8_t, uint8_t>(part, part);
        },
        16);
}

COLORREF ToDisplayColor(COLORREF color) {
    uint8_t samples[] = {static_cast<uint8_t>(GetRValue(color)),
                         static_cast<uint8_t>(GetGValue(color)),
                         static_cast<uint8_t>(GetBValue(color))};
    ConvertToDisplayColors(InterleavedRows(samples, 1, 1, 3));
    return RGB(samples[0], samples[1], samples[2]);
}

}  // namespace qm
