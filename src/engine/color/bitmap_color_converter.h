// Colours of bitmaps that are shown on screen: those of pictures on the light table, and what a
// printer will make of them in the page layout.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"
#include "engine/image/packed_bitmap.h"
#include "engine/image/rows.h"

namespace qm {

// Turns a bitmap of 24 or 32 bits from the colours of `profile` into those of the monitor. False,
// and the bitmap as it was, when there is no way between them.
bool ConvertDibToMonitor(PackedDib& dib, const ColorProfile& profile, int32_t intent);

// Converts rows from the profile of a picture to that of a printer and back.
class BitmapColorConverter {
 public:
    void SetSourceProfile(const ColorProfile& profile);
    void SetDestinationFile(const std::string& path);
    void SetForwardIntent(int32_t intent) { m_forwardIntent = intent; }
    void SetBackwardIntent(int32_t intent) { m_backwardIntent = intent; }

    // Makes both conversions; needed after any change above. False when one can't be made.
    bool Build();
    void DeleteTransforms();
    bool IsReady() const { return m_forward && m_backward; }

    // Rows of three planes; both may be the same rows. False unless ready.
    bool ConvertRows(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;

 private:
    ColorProfile m_source;
    ColorProfile m_destination;
    int32_t m_forwardIntent = kPerceptual;
    int32_t m_backwardIntent = kRelativeColorimetric;
    std::shared_ptr<const IcmTransform> m_forward;
    std::shared_ptr<const IcmTransform> m_backward;
};

}  // namespace qm
