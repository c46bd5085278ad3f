// From the colours of the working space to Lab, as finished images and readings of colours have
// them. Lab says what colours the levels have there, whatever gamma made them.
#pragma once

#include <memory>
#include <optional>

#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"

namespace qm {

struct GeneralSettings;

// Constant once it is made, for many threads at once.
class WorkingLab {
 public:
    explicit WorkingLab(const GeneralSettings& settings);

    // In the coding of `LabConverter`, without signs. Both may be the same rows. False when the
    // profile can't convert them.
    bool Convert(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const;
    bool Convert(const Rows<const uint16_t>& in, const Rows<uint16_t>& out) const;
    // In the coding of `IcmTransform`, which tables of colours have.
    bool ConvertForTables(const Rows<const uint8_t>& in, const Rows<uint16_t>& out) const;
    bool ConvertForTables(const Rows<const uint16_t>& in, const Rows<uint16_t>& out) const;

 private:
    std::shared_ptr<const IcmTransform> m_profile;  // where its curves aren't those of a gamma
    std::optional<LabConverter> m_converter;
};

}  // namespace qm
