// Presets with names, as the tools keep them in the record stores: lists of them in combo boxes,
// and the dialog that deletes them.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/frames/frame_uses.h"
#include "engine/settings/resource_file.h"
#include "platform/window.h"

namespace qm {

// The fixed entries at both ends of a combo box, which stay when it is filled anew.
struct FixedEntries {
    int leading = 0;
    int trailing = 0;
};

struct StoredNames {
    const ResourceFile& store;
    FourCharCode type = 0;
    std::optional<uint32_t> size = {};  // only records of this size
    int32_t lowestId = 0;
    int32_t splitId = 0;  // records from this id on stand behind a separator; 0: one group
    // Only names that begin with one of these, shown without it.
    std::span<const std::string> prefixes = {};
    std::span<const std::string> excluded = {};  // beginnings of names
};
// Sorted by name; the data of an entry is the id of its record.
void FillComboWithStoredNames(HWND window, int combo, FixedEntries fixed, const StoredNames& names);
// Sorted, too. A name "-" stands for a separator.
void FillComboWithNameList(HWND window, int combo, FixedEntries fixed,
                           const std::vector<std::string>& names);

struct DeletableResources {
    ResourceFile& store;
    FourCharCode type = 0;
    int32_t lowestId = 0;
    bool sorted = true;
    // How a stored name is shown; nothing hides the record.
    std::function<std::optional<std::string>(const std::string& name)> shownName = {};
    // For records that others know by number. Those in use can't be deleted.
    std::optional<RecordsInUse> inUse = {};
};
// "Delete Resources": deletes what the person selects. Does nothing while it is open already.
void RunDeleteResourcesDialog(HWND owner, const DeletableResources& resources);
// False, and the person knows why, when a record must stay.
bool MayDelete(HWND owner, const RecordsInUse& inUse, int32_t id);

}  // namespace qm
