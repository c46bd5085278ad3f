/*
 * Keeps typed records in a fixed number of slots and converts them to and from the bytes of a
 * store: a directory, then the name and data of each record. The revision grows with every change
 * and gives new records their order, by which Encode lays them out. Decode uses the offsets as
 * order instead, so the sequence survives saving and loading.
 */
#include "engine/settings/resource_content.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

constexpr uint32_t kNameSize = kLongestResourceName + 1;
constexpr FourCharCode kFreeType = MakeFourCharCode("????");

// One directory entry exactly as it lies in the file. The offset counts from the start of the
// file.
struct Slot {
    uint8_t used = 0;
    uint8_t reserved[3] = {};
    FourCharCode type = kFreeType;
    int32_t id = 0;
    uint32_t offset = 0;
    uint32_t length = 0;  // name and data
};
static_assert(sizeof(Slot) == 20 &&
              sizeof(Slot) * ResourceContent::kSlots == ResourceContent::kDirectorySize);

}  // namespace

// A slot is free when its data pointer is null; a record with zero bytes of data still has a
// pointer and is found.
const ResourceEntry* ResourceContent::Find(FourCharCode type, int32_t id) const {
    for (const ResourceEntry& record : m_slots) {
        if (record.id == id && record.type == type && record.data) return &record;
    }
    return nullptr;
}

// Counts from 1 in the order of the slots, which can differ from the order in which records were
// put.
const ResourceEntry* ResourceContent::FindByIndex(FourCharCode type, int index) const {
    for (const ResourceEntry& record : m_slots) {
        if (record.data && record.type == type && --index == 0) return &record;
    }
    return nullptr;
}

// Replacing frees the old slot first, so a lack of slots can refuse only a new record. The
// replaced one moves to the end of the order.
bool ResourceContent::Put(FourCharCode type, int32_t id, std::span<const uint8_t> data,
                          std::string_view name) {
    // The data may lie in the record that goes.
    auto copy = std::make_shared<const std::vector<uint8_t>>(data.begin(), data.end());
    std::string cutName = CutText(name.substr(0, name.find('\0')), kLongestResourceName);
    Remove(type, id);
    const auto free = std::ranges::find(m_slots, nullptr, &ResourceEntry::data);
    if (free == m_slots.end()) return false;
    *free = {type, id, std::move(cutName), std::move(copy), ++m_revision};
    return true;
}

bool ResourceContent::Remove(FourCharCode type, int32_t id) {
    const ResourceEntry* record = Find(type, id);
    if (!record) return false;
    m_slots[record - m_slots.data()] = {};
    ++m_revision;
    return true;
}

std::optional<std::vector<uint8_t>> ResourceContent::Encode() const {
    std::vector<const ResourceEntry*> records;
    uint64_t size = kDirectorySize;
    for (const ResourceEntry& record : m_slots) {
        if (!record.data) continue;
        records.push_back(&record);
        size += kNameSize + record.data->size();
    }
    // Offsets in the directory have 32 bits.
    if (size > UINT32_MAX) return std::nullopt;
    std::ranges::sort(records, {}, &ResourceEntry::order);

    std::vector<uint8_t> bytes;
    bytes.reserve(size);
    std::array<Slot, kSlots> directory;
    // Holds the place of the directory, so that bytes.size() is the file offset of the next
    // record; the filled one overwrites it at the end.
    AppendBytes(bytes, RecordBytes(directory));
    for (const ResourceEntry* record : records) {
        directory[record - m_slots.data()] = {
            1,
            {},
            record->type,
            record->id,
            static_cast<uint32_t>(bytes.size()),
            kNameSize + static_cast<uint32_t>(record->data->size())};
        std::array<char, kNameSize> name;
        StoreText(name, record->name);
        AppendBytes(bytes, RecordBytes(name));
        AppendBytes(bytes, *record->data);
    }
    std::ranges::copy(RecordBytes(directory), bytes.begin());
    return bytes;
}

// An empty directory is sound. If reading a record fails, those taken before it remain.
ResourceContent::Soundness ResourceContent::Decode(const FileHandle& file) {
    *this = {};
    const std::optional<FileStatus> status = GetFileStatus(file);
    std::array<Slot, kSlots> directory;
    if (!status) return Soundness::Unreadable;
    if (status->isFolder || status->size < kDirectorySize) return Soundness::NotAStore;
    if (!ReadFileAt(file, &directory, kDirectorySize, 0)) return Soundness::Unreadable;
    // Sound records don't overlap, so that together they are never larger than the file. This keeps
    // a forged directory from filling the memory.
    int64_t left = status->size - kDirectorySize;
    int taken = 0;
    int refused = 0;
    for (int i = 0; i < kSlots; ++i) {
        const Slot& slot = directory[i];
        if (!slot.used) continue;
        // Counted as refused in advance and taken back once the record is stored, so each way out
        // of the checks is counted.
        ++refused;
        if (slot.offset < kDirectorySize || slot.length < kNameSize || slot.length > left ||
            int64_t{slot.offset} + slot.length > status->size || Find(slot.type, slot.id)) {
            continue;
        }
        std::array<char, kNameSize> name;
        std::vector<uint8_t> data(slot.length - kNameSize);
        if (!ReadFileAt(file, name.data(), kNameSize, slot.offset) ||
            !ReadFileAt(file, data.data(), data.size(), int64_t{slot.offset} + kNameSize)) {
            return Soundness::Unreadable;
        }
        // Ends a name that fills its whole field without a zero.
        name.back() = '\0';
        m_slots[i] = {slot.type, slot.id, LoadText(name),
                      std::make_shared<const std::vector<uint8_t>>(std::move(data)), slot.offset};
        // Puts later additions behind the loaded records: after offsets 70000 and 90000 a new one
        // gets 90001.
        m_revision = std::max<uint64_t>(m_revision, slot.offset);
        left -= slot.length;
        --refused;
        ++taken;
    }
    if (refused == 0) return Soundness::Sound;
    return taken > 0 ? Soundness::Damaged : Soundness::NotAStore;
}

}  // namespace qm
