/*
 * Copies the resources of one type from a source into a store, converting them on the way if
 * asked. Each one passes the conversion, the search for an equal preset and the choice of a free
 * name before it is added. All additions belong to one batch, which is committed after the last.
 */
#include "engine/settings/preset_import.h"

#include <algorithm>
#include <string>

namespace qm {
namespace {

// Also one that an earlier import has renamed.
bool IsThere(const ResourceFile& store, FourCharCode type, const std::string& name,
             std::span<const uint8_t> data) {
    for (int index = 1; index <= CountResources(store, type); ++index) {
        const int32_t id = GetResourceIdByIndex(store, type, index).value_or(0);
        const auto stored = ViewResource(store, type, id);
        const auto storedName = GetResourceName(store, type, id);
        if (!stored || !std::ranges::equal(*stored, data)) continue;
        if (storedName == name || storedName == ExtendResourceName(name, std::to_string(id)))
            return true;
    }
    return false;
}

}  // namespace

std::optional<int> ImportPresets(const ResourceFile& source, ResourceFile& store,
                                 const PresetImport& import) {
    // Both failing returns below leave this batch without a commit, which is what keeps the store
    // unchanged.
    ResourceBatch batch(store);
    int count = 0;
    for (int index = 1; index <= CountResources(source, import.type); ++index) {
        const auto sourceId = GetResourceIdByIndex(source, import.type, index);
        const auto record = sourceId ? ViewResource(source, import.type, *sourceId) : std::nullopt;
        if (!record) continue;
        std::optional<std::vector<uint8_t>> data(std::in_place, record->begin(), record->end());
        if (import.convert) data = import.convert(*record);
        if (!data) continue;

        std::string name = GetResourceName(source, import.type, *sourceId).value_or("");
        // Taken anew in each round, so that it follows the records just added. A preset that is
        // then skipped uses up no id.
        const int32_t id = NextResourceId(store, import.type);
        if (import.skipsEqual && IsThere(store, import.type, name, *data)) continue;
        if (FindResourceByName(store, import.type, name))
            name = ExtendResourceName(name, std::to_string(id));
        if (!AddResource(store, import.type, id, *data, name)) return std::nullopt;
        ++count;
    }
    // A count of 0 is a success, too: there was nothing to take over.
    if (!batch.Commit()) return std::nullopt;
    return count;
}

}  // namespace qm
