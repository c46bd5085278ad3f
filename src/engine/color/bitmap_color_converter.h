// Colours of bitmaps that are shown on screen: those of pictures on the light table, and what a
// printer will make of them in the page layout.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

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
    // The printer imitates another process, into whose colours the picture goes first. Then the
    // forward intent is that from there to the printer.
    void SetProofedProcess(const std::string& path, int32_t intent);
    void SetForwardIntent(int32_t intent) { m_forwardIntent = intent; }
    void SetBackwardIntent(int32_t intent) { m_backwardIntent = intent; }

    // Makes the conversions; needed after any change above. False when one can't be made.
    bool Build();
    void DeleteTransforms();
    bool IsReady() const { return !m_way.empty(); }

    // Rows of three planes; both may be the same rows. False unless ready.
    bool ConvertRows(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;

 private:
    ColorProfile m_source;
    ColorProfile m_process;
    ColorProfile m_destination;
    int32_t m_processIntent = kPerceptual;
    int32_t m_forwardIntent = kPerceptual;
    int32_t m_backwardIntent = kRelativeColorimetric;
    // From the picture to the printer and back; empty until `Build`.
    std::vector<std::shared_ptr<const IcmTransform>> m_way;
};

}  // namespace qm
