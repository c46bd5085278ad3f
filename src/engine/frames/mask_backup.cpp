#include "engine/frames/mask_backup.h"

#include <algorithm>

#include "engine/frames/selection_masks.h"

namespace qm {

MaskBackup::MaskBackup(FourCharCode type) : m_type(type), m_masks(ReadAll(type)) {}

std::vector<MaskBackup::StoredMask> MaskBackup::ReadAll(FourCharCode type) {
    const ResourceFile& store = GetMaskStore(type);
    std::vector<StoredMask> masks;
    for (int index = 1; index <= CountResources(store, type); ++index) {
        const int32_t id = GetResourceIdByIndex(store, type, index).value_or(0);
        const auto data = ViewResource(store, type, id);
        if (!data) continue;
        masks.push_back({id,
                         GetResourceNameByIndex(store, type, index).value_or(""),
                         {data->begin(), data->end()}});
    }
    return masks;
}

bool MaskBackup::Restore() const {
    const std::vector<StoredMask> now = ReadAll(m_type);
    if (now == m_masks) return true;
    ResourceFile& store = GetMaskStore(m_type);
    ResourceBatch batch(store);
    for (const StoredMask& mask : now) {
        if (std::ranges::find(m_masks, mask.id, &StoredMask::id) != m_masks.end()) continue;
        if (!RemoveResource(store, m_type, mask.id)) return false;
    }
    for (const StoredMask& mask : m_masks) {
        if (std::ranges::find(now, mask) != now.end()) continue;
        if (!AddResource(store, m_type, mask.id, mask.data, mask.name)) return false;
    }
    return batch.Commit();
}

}  // namespace qm
