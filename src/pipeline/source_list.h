// The list of image sources that a person chooses from: "Open image..." and the images used last.
// Each has a store and preview files of its own, which are named after it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/pstring.h"

namespace qm {

// Also stored as it is, as the record of the source used last.
struct SourceListEntry {
    int16_t bus = 0;
    int16_t index = 0;  // place in the list
    int32_t deviceModel = 0;
    uint8_t deviceType = 0;
    PString<64> vendor;
    PString<63> product;  // an image's file name
    uint8_t reserved136[4] = {};
};
static_assert(sizeof(SourceListEntry) == 140);
static_assert(offsetof(SourceListEntry, vendor) == 9);
static_assert(offsetof(SourceListEntry, product) == 73);

struct SourceList {
    std::vector<SourceListEntry> entries;
    // The source in use, by the two numbers of its entry.
    int16_t currentBus = 0;
    int16_t currentIndex = 0;

    // Null when no entry has these numbers.
    const SourceListEntry* Current() const;
};
extern SourceList gSourceList;

}  // namespace qm
