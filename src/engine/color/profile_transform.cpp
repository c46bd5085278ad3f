#include "engine/color/profile_transform.h"

namespace qm {

void ProfileTransform::SetSource(const ColorProfile& profile) {
    m_source = profile;
    DeleteTransforms();
}

void ProfileTransform::SetDestination(const ColorProfile& profile) {
    m_destination = profile;
    DeleteTransforms();
}

void ProfileTransform::SetIntent(int32_t intent) {
    m_intent = intent;
    DeleteTransforms();
}

std::shared_ptr<const IcmTransform> ProfileTransform::GetForwardTransform() const {
    const std::lock_guard lock(m_mutex);
    if (!m_forward) m_forward = CreateIcmTransform(m_source, m_destination, m_intent);
    return m_forward;
}

std::shared_ptr<const IcmTransform> ProfileTransform::GetBackwardTransform() const {
    const std::lock_guard lock(m_mutex);
    if (!m_backward) m_backward = CreateIcmTransform(m_destination, m_source, m_intent);
    return m_backward;
}

void ProfileTransform::DeleteTransforms() {
    m_forward.reset();
    m_backward.reset();
}

}  // namespace qm
