// `ProfileTransform` is a pair of profiles with the conversions between them, made on first use. An
// image keeps one for its own profile assignment.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"

namespace qm {

class ProfileTransform {
 public:
    void SetSource(const ColorProfile& profile);
    void SetDestination(const ColorProfile& profile);
    void SetIntent(int32_t intent);  // a RenderingIntent
    const ColorProfile& GetSource() const { return m_source; }
    const ColorProfile& GetDestination() const { return m_destination; }
    bool LeadsTo(const ColorProfile& destination, int32_t intent) const {
        return m_destination == destination && m_intent == intent;
    }
    bool IsValid() const { return m_source.IsValid() && m_destination.IsValid(); }

    // From source to destination and back; null when that can't be made.
    std::shared_ptr<const IcmTransform> GetForwardTransform() const;
    std::shared_ptr<const IcmTransform> GetBackwardTransform() const;

 private:
    void DeleteTransforms();

    ColorProfile m_source;
    ColorProfile m_destination;
    int32_t m_intent = kPerceptual;
    mutable std::mutex m_mutex;  // two threads may ask for the same transform first
    mutable std::shared_ptr<const IcmTransform> m_forward;
    mutable std::shared_ptr<const IcmTransform> m_backward;
};

}  // namespace qm
