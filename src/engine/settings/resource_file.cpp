#include "engine/settings/resource_file.h"

#include <algorithm>
#include <limits>
#include <set>

#include "engine/base/error_log.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/name_lists.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/resource_content.h"
#include "platform/base/files.h"

namespace qm {

struct ResourceFileState {
    std::string path;
    FileHandle file;  // holds the lock; none when the store is only looked at
    ResourceContent content;
    int batches = 0;
    bool damaged = false;
    bool isCopy = false;

    bool Write() {
        if (isCopy) return true;
        if (!file) return false;
        if (damaged && CopyFile(path, EnsureUniqueFileName(path + ".damaged")) != MoveResult::Done)
            return false;
        const auto bytes = content.Encode();
        if (!bytes) return false;
        AtomicFile next(path);
        // Locked before it gets the name, so that nobody can slip in between.
        if (!next.Write(*bytes) || !LockFile(next.File()) || !next.Commit()) return false;
        file = next.TakeFile();
        damaged = false;
        return true;
    }
};

bool ResourceFile::Open(const std::string& path) {
    Close();
    auto store = std::make_shared<ResourceFileState>();
    store->path = path;
    store->file = OpenFileExclusively(path, FileAccess::Create);
    const std::optional<FileStatus> status = GetFileStatus(store->file);
    if (!store->file || !status) return false;
    if (status->size == 0) {
        if (!store->Write()) return false;
    } else {
        const auto soundness = store->content.Decode(store->file);
        // What can't be read now is neither missing nor damaged.
        if (soundness == ResourceContent::Soundness::Unreadable) return false;
        store->damaged = soundness != ResourceContent::Soundness::Sound;
        if (store->damaged) GetErrorLog().WriteErrorLog("RecordStore Open failed in part: " + path);
    }
    m_store = std::move(store);
    return true;
}

bool ResourceFile::OpenReadOnly(const std::string& path) {
    Close();
    auto store = std::make_shared<ResourceFileState>();
    store->path = path;
    const auto soundness = store->content.Decode(OpenFile(path, FileAccess::Read));
    if (soundness == ResourceContent::Soundness::NotAStore ||
        soundness == ResourceContent::Soundness::Unreadable)
        return false;
    store->damaged = soundness != ResourceContent::Soundness::Sound;
    m_store = std::move(store);
    return true;
}

void ResourceFile::OpenCopy(const std::string& path) {
    auto store = std::make_shared<ResourceFileState>();
    store->path = path;
    store->isCopy = true;
    store->content.Decode(OpenFile(path, FileAccess::Read));
    m_store = std::move(store);
}

void ResourceFile::OpenCopy(const ResourceFile& open) {
    auto store = std::make_shared<ResourceFileState>();
    store->path = open.Path();
    store->isCopy = true;
    if (open.m_store) store->content = open.m_store->content;
    m_store = std::move(store);
}

bool ResourceFile::IsSound() const { return m_store && !m_store->damaged; }

bool ResourceFile::IsStored() const { return m_store && m_store->file; }

std::string ResourceFile::Path() const { return m_store ? m_store->path : std::string(); }

const ResourceContent* ResourceFile::Content() const {
    return m_store ? &m_store->content : nullptr;
}

ResourceBatch::ResourceBatch(ResourceFile& file) : m_store(file.m_store) {
    if (!m_store) return;
    m_before = std::make_unique<ResourceContent>(m_store->content);
    ++m_store->batches;
}

ResourceBatch::~ResourceBatch() {
    if (!m_before) return;
    m_store->content = std::move(*m_before);
    --m_store->batches;
}

ResourceContent* ResourceBatch::Content() { return m_before ? &m_store->content : nullptr; }

bool ResourceBatch::Commit() {
    if (!m_before) return false;
    const bool changed = m_store->content.Revision() != m_before->Revision();
    if (changed && m_store->batches == 1 && !m_store->Write()) return false;
    --m_store->batches;
    m_before = nullptr;
    return true;
}

namespace {

const ResourceEntry* FindRecord(const ResourceFile& file, FourCharCode type, int32_t id) {
    return file.IsOpen() ? file.Content()->Find(type, id) : nullptr;
}

const ResourceEntry* FindRecordByIndex(const ResourceFile& file, FourCharCode type, int index) {
    return file.IsOpen() ? file.Content()->FindByIndex(type, index) : nullptr;
}

// In the order of the directory, and still good when the store changes.
std::vector<ResourceEntry> RecordsOfType(const ResourceFile& file, FourCharCode type) {
    std::vector<ResourceEntry> records;
    if (!file.IsOpen()) return records;
    for (const ResourceEntry& record : file.Content()->Slots()) {
        if (record.data && record.type == type) records.push_back(record);
    }
    return records;
}

template <class Condition>
std::optional<int32_t> FindId(const ResourceFile& file, FourCharCode type, Condition condition) {
    if (!file.IsOpen()) return std::nullopt;
    for (const ResourceEntry& record : file.Content()->Slots()) {
        if (record.data && record.type == type && condition(record)) return record.id;
    }
    return std::nullopt;
}

bool IsInRange(int32_t id, int32_t low, int32_t high) {
    return (low == 0 || id >= low) && (high == 0 || id <= high);
}

std::optional<std::string> NameOf(const ResourceEntry* record) {
    if (!record) return std::nullopt;
    return record->name;
}

std::optional<uint32_t> SizeOf(const ResourceEntry* record) {
    if (!record) return std::nullopt;
    return static_cast<uint32_t>(record->data->size());
}

bool CopyData(const ResourceEntry* record, std::span<uint8_t> buffer) {
    if (!record || record->data->size() > buffer.size()) return false;
    std::ranges::copy(*record->data, buffer.begin());
    return true;
}

constexpr int32_t kLargestReservedId = 127;
constexpr FourCharCode kStringListType = MakeFourCharCode("STR#");

}  // namespace

int CountResources(const ResourceFile& file, FourCharCode type) {
    return static_cast<int>(RecordsOfType(file, type).size());
}

int32_t NextResourceId(const ResourceFile& file, FourCharCode type) {
    return NextResourceIdFrom(file, type, kLargestReservedId);
}

int32_t NextResourceIdFrom(const ResourceFile& file, FourCharCode type, int32_t floor) {
    if (!file.IsOpen()) return floor;
    constexpr int32_t kLargest = std::numeric_limits<int32_t>::max();
    int32_t largest = floor;
    for (const ResourceEntry& record : RecordsOfType(file, type)) {
        largest = std::max(largest, record.id);
    }
    if (largest < kLargest) return largest + 1;
    return FindFreeResourceId(file, type, floor, kLargest).value_or(floor);
}

std::optional<int32_t> FindFreeResourceId(const ResourceFile& file, FourCharCode type, int32_t from,
                                          int32_t to) {
    if (!file.IsOpen()) return std::nullopt;
    std::set<int32_t> taken;
    for (const ResourceEntry& record : RecordsOfType(file, type)) taken.insert(record.id);
    int32_t id = from;
    while (id < to && taken.contains(id)) ++id;
    return id < to ? std::optional(id) : std::nullopt;
}

std::optional<int32_t> FindResourceByName(const ResourceFile& file, FourCharCode type,
                                          std::string_view name) {
    const std::string stored = CutText(name, kLongestResourceName);
    return FindId(file, type, [&](const ResourceEntry& record) { return record.name == stored; });
}

std::string ExtendResourceName(std::string_view name, std::string_view ending) {
    return CutText(name, kLongestResourceName - ending.size()).append(ending);
}

std::optional<int32_t> FindResourceByNamePrefix(const ResourceFile& file, FourCharCode type,
                                                std::string_view prefix,
                                                std::span<const std::string> excluded) {
    return FindId(file, type, [&](const ResourceEntry& record) {
        return record.name.starts_with(prefix) &&
               std::ranges::none_of(excluded, [&](const std::string& other) {
                   return record.name.starts_with(other);
               });
    });
}

std::optional<int32_t> GetResourceIdByIndex(const ResourceFile& file, FourCharCode type,
                                            int index) {
    const ResourceEntry* record = FindRecordByIndex(file, type, index);
    return record ? std::optional(record->id) : std::nullopt;
}

std::optional<std::string> GetResourceName(const ResourceFile& file, FourCharCode type,
                                           int32_t id) {
    return NameOf(FindRecord(file, type, id));
}

std::optional<std::string> GetResourceNameByIndex(const ResourceFile& file, FourCharCode type,
                                                  int index) {
    return NameOf(FindRecordByIndex(file, type, index));
}

std::optional<uint32_t> GetResourceSize(const ResourceFile& file, FourCharCode type, int32_t id) {
    return SizeOf(FindRecord(file, type, id));
}

std::optional<uint32_t> GetResourceSizeByIndex(const ResourceFile& file, FourCharCode type,
                                               int index) {
    return SizeOf(FindRecordByIndex(file, type, index));
}

std::optional<std::span<const uint8_t>> ViewResource(const ResourceFile& file, FourCharCode type,
                                                     int32_t id) {
    const ResourceEntry* record = FindRecord(file, type, id);
    if (!record) return std::nullopt;
    return *record->data;
}

bool ReadResource(const ResourceFile& file, FourCharCode type, int32_t id,
                  std::span<uint8_t> buffer) {
    return CopyData(FindRecord(file, type, id), buffer);
}

bool ReadResourceByIndex(const ResourceFile& file, FourCharCode type, int index,
                         std::span<uint8_t> buffer) {
    return CopyData(FindRecordByIndex(file, type, index), buffer);
}

bool AddResource(ResourceFile& file, FourCharCode type, int32_t id, std::span<const uint8_t> data,
                 std::string_view name) {
    ResourceBatch batch(file);
    return batch.Content() && batch.Content()->Put(type, id, data, name) && batch.Commit();
}

std::optional<int32_t> SaveNamedResource(ResourceFile& file, FourCharCode type,
                                         std::span<const uint8_t> data, std::string_view name) {
    ResourceBatch batch(file);
    std::optional<int32_t> old = FindResourceByName(file, type, name);
    // What comes with the program gets its numbers back at the next start.
    if (old && *old <= kLargestReservedId) {
        if (!RemoveResource(file, type, *old)) return std::nullopt;
        old.reset();
    }
    const int32_t id = old ? *old : NextResourceId(file, type);
    if (!AddResource(file, type, id, data, name) || !batch.Commit()) return std::nullopt;
    return id;
}

bool RemoveResource(ResourceFile& file, FourCharCode type, int32_t id) {
    ResourceBatch batch(file);
    return batch.Content() && batch.Content()->Remove(type, id) && batch.Commit();
}

bool RemoveResourceByIndex(ResourceFile& file, FourCharCode type, int index) {
    const ResourceEntry* record = FindRecordByIndex(file, type, index);
    return record && RemoveResource(file, type, record->id);
}

bool RemoveResourceRange(ResourceFile& file, FourCharCode type, int32_t low, int32_t high) {
    ResourceBatch batch(file);
    if (!batch.Content()) return false;
    for (const ResourceEntry& record : RecordsOfType(file, type)) {
        if (IsInRange(record.id, low, high)) batch.Content()->Remove(type, record.id);
    }
    return batch.Commit();
}

std::optional<int> CopyResourcesOfType(const ResourceFile& source, ResourceFile& destination,
                                       FourCharCode type) {
    ResourceBatch batch(destination);
    if (!batch.Content()) return std::nullopt;
    const std::vector<ResourceEntry> records = RecordsOfType(source, type);
    for (const ResourceEntry& record : records) {
        const int32_t id = NextResourceId(destination, type);
        if (!batch.Content()->Put(type, id, *record.data, record.name)) return std::nullopt;
    }
    if (!batch.Commit()) return std::nullopt;
    return static_cast<int>(records.size());
}

bool CopyResourceIdRange(const ResourceFile& source, ResourceFile& destination, FourCharCode type,
                         int32_t low, int32_t high) {
    ResourceBatch batch(destination);
    if (!batch.Content()) return false;
    for (const ResourceEntry& record : RecordsOfType(source, type)) {
        if (IsInRange(record.id, low, high) &&
            !batch.Content()->Put(type, record.id, *record.data, record.name)) {
            return false;
        }
    }
    return batch.Commit();
}

std::vector<std::string> ReadStringList(const ResourceFile& file, int32_t id, std::string* name) {
    const ResourceEntry* record = FindRecord(file, kStringListType, id);
    if (name) *name = record ? record->name : std::string();
    std::vector<std::string> list;
    if (!record) return list;
    FieldReader reader(*record->data);
    const int count = reader.Read<int16_t>();
    const std::span<const uint8_t> bytes = reader.ReadBytes(reader.Left());
    std::string_view rest(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (int i = 0; i < count && !rest.empty(); ++i) {
        const size_t end = std::min(rest.find('\0'), rest.size() - 1);
        list.emplace_back(rest.substr(0, rest.find('\0')));
        rest.remove_prefix(end + 1);
    }
    return list;
}

bool WriteStringList(ResourceFile& file, int32_t id, std::span<const std::string> list,
                     std::string_view name) {
    // The count is read as a signed number.
    if (list.size() > static_cast<size_t>(std::numeric_limits<int16_t>::max())) return false;
    std::vector<uint8_t> data;
    AppendField(data, static_cast<uint16_t>(list.size()));
    for (const std::string& text : list) {
        // Up to a zero byte inside it, which would end the text for the reader.
        data.insert(data.end(), text.begin(), std::ranges::find(text, '\0'));
        data.push_back(0);
    }
    return AddResource(file, kStringListType, id, data, name);
}

bool MergeStringLists(const ResourceFile& source, int32_t sourceId, ResourceFile& destination,
                      int32_t destinationId) {
    std::string sourceName;
    std::string name;
    const std::vector<std::string> texts = ReadStringList(source, sourceId, &sourceName);
    const std::vector<std::string> others = ReadStringList(destination, destinationId, &name);
    return WriteStringList(destination, destinationId, MergeNameLists(texts, others),
                           name.empty() ? sourceName : name);
}

bool StringListFromStringTable(ResourceFile& file, int stringId, int32_t listId) {
    return WriteStringList(file, listId, SplitStringResource(stringId), "");
}

std::optional<std::string> GetStringListItem(const ResourceFile& file, int32_t id, int n) {
    const std::vector<std::string> list = ReadStringList(file, id);
    if (n < 1 || n > static_cast<int>(list.size())) return std::nullopt;
    return list[n - 1];
}

}  // namespace qm
