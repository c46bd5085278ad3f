#include "engine/color/bitmap_color_converter.h"

#include <algorithm>
#include <vector>

#include "engine/color/profile_folders.h"

namespace qm {

bool ConvertDibToMonitor(PackedDib& dib, const ColorProfile& profile, int32_t intent) {
    const auto transform = CreateIcmTransform(profile, GetMonitorProfile(), intent);
    const Rows<uint8_t> rows = GetDibRows(dib);
    return transform && rows.data != nullptr &&
           transform->TranslateIcmBits<uint8_t, uint8_t>(rows, rows);
}

void BitmapColorConverter::SetSourceProfile(const ColorProfile& profile) {
    m_source = profile;
    DeleteTransforms();
}

void BitmapColorConverter::SetDestinationFile(const std::string& path) {
    m_destination = ColorProfile(path);
    DeleteTransforms();
}

bool BitmapColorConverter::Build() {
    m_forward = CreateIcmTransform(m_source, m_destination, m_forwardIntent);
    m_backward = CreateIcmTransform(m_destination, m_source, m_backwardIntent);
    return IsReady();
}

void BitmapColorConverter::DeleteTransforms() {
    m_forward.reset();
    m_backward.reset();
}

bool BitmapColorConverter::ConvertRows(const Rows<const uint8_t>& in,
                                       const Rows<uint8_t>& out) const {
    if (!IsReady()) return false;
    const int32_t planes = m_forward->DestinationPlanes();
    std::vector<uint8_t> printed(size_t{1} * in.width * planes);
    const Rows<uint8_t> row = InterleavedRows(printed.data(), in.width, 1, planes);
    for (int32_t i = 0; i < std::min(in.count, out.count); ++i) {
        if (!m_forward->TranslateIcmBits(in.Part(i, 1), row) ||
            !m_backward->TranslateIcmBits<uint8_t, uint8_t>(row, out.Part(i, 1))) {
            return false;
        }
    }
    return true;
}

}  // namespace qm
