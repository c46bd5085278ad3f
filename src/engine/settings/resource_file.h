// The store of binary records in which settings, presets, frame lists, masks and window places
// live: one file of at most 1000 records, each addressed by type and id and carrying a name. Every
// room keeps its records through these functions; what a record holds belongs to the room that
// writes it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/bytes/four_char_code.h"

namespace qm {

class ResourceContent;

constexpr size_t kLongestResourceName = 63;  // bytes; longer names are cut

// An open store. It holds the file's records, so reading costs no disk access, and keeps the file
// locked against other writers. Every change replaces the file in one step: after a crash or with a
// full disk it is the old one or the new one. Operations on a closed store fail; none is for
// several threads at once.
class ResourceFile {
 public:
    // A store of the program's own, created when missing. False when it can't be had or another
    // process or object has it open. A damaged file gives the records that are sound, and is kept
    // beside the store as NAME.damaged before the first change replaces it.
    bool Open(const std::string& path);
    // A store from elsewhere, to look at. False for a file that isn't a store. It is never changed.
    bool OpenReadOnly(const std::string& path);
    // For a store that can't be had: begins with the records that are there now, and keeps changes
    // only as long as this object or a copy of it is open.
    void OpenCopy(const std::string& path);
    void OpenCopy(const ResourceFile& open);
    void Close() { m_store = nullptr; }
    bool IsOpen() const { return m_store != nullptr; }
    // Whether all records could be read.
    bool IsSound() const;
    // Whether changes reach the disk.
    bool IsStored() const;
    std::string Path() const;  // empty while closed

    // For the operations below; null while closed.
    const ResourceContent* Content() const;

 private:
    friend class ResourceBatch;
    std::shared_ptr<struct ResourceFileState> m_store;
};

// Makes one step out of many changes: while it lives, changes are seen by readers of the same
// object but written only by `Commit`. Without `Commit`, or when it fails, the store is again as it
// was before. A batch inside another one is written with the outer one.
class ResourceBatch {
 public:
    explicit ResourceBatch(ResourceFile& file);
    ~ResourceBatch();
    ResourceBatch(const ResourceBatch&) = delete;
    ResourceBatch& operator=(const ResourceBatch&) = delete;
    bool Commit();

    // For the operations below; null when the store was closed.
    ResourceContent* Content();

 private:
    std::shared_ptr<struct ResourceFileState> m_store;
    std::unique_ptr<ResourceContent> m_before;  // null when there is nothing to undo
};

// Positions (`index`) count from 1 among the records of one type, in the order of the directory.

int CountResources(const ResourceFile& file, FourCharCode type);
// 1 + the larger of `floor` and the largest id of the type.
int32_t NextResourceId(const ResourceFile& file, FourCharCode type);  // floor 127
int32_t NextResourceIdFrom(const ResourceFile& file, FourCharCode type, int32_t floor);
// The smallest id in [from, to) that no record of the type uses.
std::optional<int32_t> FindFreeResourceId(const ResourceFile& file, FourCharCode type, int32_t from,
                                          int32_t to);
std::optional<int32_t> FindResourceByName(const ResourceFile& file, FourCharCode type,
                                          std::string_view name);
// The name with something behind it that tells it from others, also when it is stored.
std::string ExtendResourceName(std::string_view name, std::string_view ending);
// The first record whose name begins with `prefix` and with none of the `excluded` names.
std::optional<int32_t> FindResourceByNamePrefix(const ResourceFile& file, FourCharCode type,
                                                std::string_view prefix,
                                                std::span<const std::string> excluded = {});
std::optional<int32_t> GetResourceIdByIndex(const ResourceFile& file, FourCharCode type, int index);
std::optional<std::string> GetResourceName(const ResourceFile& file, FourCharCode type, int32_t id);
std::optional<std::string> GetResourceNameByIndex(const ResourceFile& file, FourCharCode type,
                                                  int index);
// Bytes of data, without the name.
std::optional<uint32_t> GetResourceSize(const ResourceFile& file, FourCharCode type, int32_t id);
std::optional<uint32_t> GetResourceSizeByIndex(const ResourceFile& file, FourCharCode type,
                                               int index);

// The data of a record, valid until the next change of the store; nothing when there is no such
// record.
std::optional<std::span<const uint8_t>> ViewResource(const ResourceFile& file, FourCharCode type,
                                                     int32_t id);
// False, and the buffer untouched, when the record is missing or larger than the buffer. A smaller
// record fills only its own length.
bool ReadResource(const ResourceFile& file, FourCharCode type, int32_t id,
                  std::span<uint8_t> buffer);
bool ReadResourceByIndex(const ResourceFile& file, FourCharCode type, int index,
                         std::span<uint8_t> buffer);
// Only for a stored record of exactly this size.
template <class Record>
bool ReadResourceRecord(const ResourceFile& file, FourCharCode type, int32_t id, Record& record) {
    const auto data = ViewResource(file, type, id);
    return data && RecordFromBytes(*data, record);
}

// Stores a record, in place of one with the same type and id. False, and
// the store unchanged, when it is full or can't be written.
bool AddResource(ResourceFile& file, FourCharCode type, int32_t id, std::span<const uint8_t> data,
                 std::string_view name);
// Stores a record in place of the one that has its name, under the same id, since hot folders and
// preferences know presets by their ids. Answers the id; nothing, and the store unchanged, when it
// can't be stored.
std::optional<int32_t> SaveNamedResource(ResourceFile& file, FourCharCode type,
                                         std::span<const uint8_t> data, std::string_view name);
// False when there is no such record or the store can't be written.
bool RemoveResource(ResourceFile& file, FourCharCode type, int32_t id);
bool RemoveResourceByIndex(ResourceFile& file, FourCharCode type, int index);
// All records of the type with ids in [low, high]; 0 means no bound on that side.
bool RemoveResourceRange(ResourceFile& file, FourCharCode type, int32_t low, int32_t high);

// Copies every record of the type under fresh ids. Answers the number of records of the type in the
// source, or nothing when the destination couldn't take them all (it is unchanged then).
std::optional<int> CopyResourcesOfType(const ResourceFile& source, ResourceFile& destination,
                                       FourCharCode type);
// Copies under the same ids, replacing records that have them; bounds as in `RemoveResourceRange`.
bool CopyResourceIdRange(const ResourceFile& source, ResourceFile& destination, FourCharCode type,
                         int32_t low, int32_t high);

// Lists of texts, type "STR#".
std::vector<std::string> ReadStringList(const ResourceFile& file, int32_t id,
                                        std::string* name = nullptr);
bool WriteStringList(ResourceFile& file, int32_t id, std::span<const std::string> list,
                     std::string_view name);
// The destination's list becomes the union of both lists.
bool MergeStringLists(const ResourceFile& source, int32_t sourceId, ResourceFile& destination,
                      int32_t destinationId);
// The pieces of a text of the string table become the list.
bool StringListFromStringTable(ResourceFile& file, int stringId, int32_t listId);
// The n-th text, counted from 1.
std::optional<std::string> GetStringListItem(const ResourceFile& file, int32_t id, int n);

}  // namespace qm
