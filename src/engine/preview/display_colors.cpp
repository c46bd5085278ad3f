#include "engine/preview/display_colors.h"

#include <memory>

#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/icm_transform.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

constexpr uint8_t kAsTheyAre = 0;  // of `cmsInternalToMonitor`

// From one profile to the monitor, made once as long as both stay; pictures are drawn many times a
// second.
class DisplayTransform {
 public:
    void Convert(const ColorProfile& source, int32_t intent, const Rows<uint8_t>& rows) {
        const ColorProfile monitor = GetMonitorProfile();
        if (m_source != source || m_monitor != monitor || m_intent != intent) {
            m_source = source;
            m_monitor = monitor;
            m_intent = intent;
            m_transform = source == monitor ? nullptr : CreateIcmTransform(source, monitor, intent);
        }
        if (!m_transform || !rows.data) return;
        ParallelRows(
            rows.count,
            [&](int64_t first, int64_t last) {
                const auto part =
                    rows.Part(static_cast<int32_t>(first), static_cast<int32_t>(last - first));
                m_transform->TranslateIcmBits<uint8_t, uint8_t>(part, part);
            },
            16);
    }

 private:
    ColorProfile m_source;
    ColorProfile m_monitor;
    int32_t m_intent = 0;
    std::shared_ptr<const IcmTransform> m_transform;
};

}  // namespace

// "Automatic" is included: hosts manage the colours of images, but the preview is drawn here.
bool HasDisplayColors() { return gGeneralSettings.cmsInternalToMonitor != kAsTheyAre; }

void ConvertToDisplayColors(const Rows<uint8_t>& rows) {
    static DisplayTransform transform;
    if (!HasDisplayColors()) return;
    transform.Convert(ColorProfile(LoadText(gGeneralSettings.cmsProfileInternal)),
                      gGeneralSettings.cmsRenderingIntent, rows);
}

void ConvertThumbnailToDisplay(const Rows<uint8_t>& rows) {
    static DisplayTransform transform;
    transform.Convert(GetStandardProfile(StandardSpace::kSrgb), kPerceptual, rows);
}

COLORREF ToDisplayColor(COLORREF color) {
    uint8_t samples[] = {static_cast<uint8_t>(GetRValue(color)),
                         static_cast<uint8_t>(GetGValue(color)),
                         static_cast<uint8_t>(GetBValue(color))};
    ConvertToDisplayColors(InterleavedRows(samples, 1, 1, 3));
    return RGB(samples[0], samples[1], samples[2]);
}

}  // namespace qm
