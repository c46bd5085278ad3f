#include "pipeline/source_list.h"

#include <algorithm>

namespace qm {

SourceList gSourceList;

const SourceListEntry* SourceList::Current() const {
    const auto found = std::ranges::find_if(entries, [&](const SourceListEntry& entry) {
        return entry.bus == currentBus && entry.index == currentIndex;
    });
    return found == entries.end() ? nullptr : &*found;
}

}  // namespace qm
