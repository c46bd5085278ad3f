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

void BitmapColorConverter::SetProofedProcess(const std::string& path, int32_t intent) {
    m_process = ColorProfile(path);
    m_processIntent = intent;
    DeleteTransforms();
}

bool BitmapColorConverter::Build() {
    m_way.clear();
    if (m_process.IsValid()) {
        m_way.push_back(CreateIcmTransform(m_source, m_process, m_processIntent));
        m_way.push_back(CreateIcmTransform(m_process, m_destination, m_forwardIntent));
    } else {
        m_way.push_back(CreateIcmTransform(m_source, m_destination, m_forwardIntent));
    }
    m_way.push_back(CreateIcmTransform(m_destination, m_source, m_backwardIntent));
    if (std::ranges::count(m_way, nullptr) > 0) m_way.clear();
    return IsReady();
}

void BitmapColorConverter::DeleteTransforms() { m_way.clear(); }

bool BitmapColorConverter::ConvertRows(const Rows<const uint8_t>& in,
                                       const Rows<uint8_t>& out) const {
    if (!IsReady()) return false;
    constexpr size_t kMostPlanes = 4;
    std::vector<uint8_t> samples(2 * kMostPlanes * static_cast<size_t>(in.width));
    for (int32_t i = 0; i < std::min(in.count, out.count); ++i) {
        Rows<const uint8_t> from = in.Part(i, 1);
        for (size_t step = 0; step < m_way.size(); ++step) {
            // Two rows in turn, since a step may have more planes than the one before.
            uint8_t* const half = samples.data() + step % 2 * (samples.size() / 2);
            const Rows<uint8_t> to =
                step + 1 == m_way.size()
                    ? out.Part(i, 1)
                    : InterleavedRows(half, in.width, 1, m_way[step]->DestinationPlanes());
            if (!m_way[step]->TranslateIcmBits<uint8_t, uint8_t>(from, to)) return false;
            from = to;
        }
    }
    return true;
}

}  // namespace qm
