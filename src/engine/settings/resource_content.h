// The records of one store in memory, and their layout as a file. `resource_file.h` is the door for
// everyone else; this is its engine, apart from it so that the layout can be read in one place.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/resource_file.h"
#include "platform/base/files.h"

namespace qm {

struct ResourceEntry {
    FourCharCode type = 0;
    int32_t id = 0;
    std::string name;
    std::shared_ptr<const std::vector<uint8_t>> data;  // null: the slot is free
    uint64_t order = 0;                                // rises in the order of the file
};

class ResourceContent {
 public:
    static constexpr int kSlots = 1000;
    static constexpr uint32_t kDirectorySize = 20000;

    const std::array<ResourceEntry, kSlots>& Slots() const { return m_slots; }
    // The record, or null.
    const ResourceEntry* Find(FourCharCode type, int32_t id) const;
    const ResourceEntry* FindByIndex(FourCharCode type, int index) const;

    // The record comes last in the file and into the first slot that is free without the one it
    // replaces. False, and nothing changed, when all slots are taken.
    bool Put(FourCharCode type, int32_t id, std::span<const uint8_t> data, std::string_view name);
    bool Remove(FourCharCode type, int32_t id);
    // Rises with every change.
    uint64_t Revision() const { return m_revision; }

    // The bytes of the file; nothing when they are more than its 32-bit offsets can tell.
    std::optional<std::vector<uint8_t>> Encode() const;

    // `Unreadable`: the disk doesn't give now what the file holds.
    enum class Soundness { Sound, Damaged, NotAStore, Unreadable };
    // Takes the records that are sound and lie inside the file.
    Soundness Decode(const FileHandle& file);

 private:
    std::array<ResourceEntry, kSlots> m_slots;
    uint64_t m_revision = 0;
};

}  // namespace qm
