#include "engine/lighttable/absent_pictures.h"

#include <algorithm>
#include <span>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/settings/resource_file.h"

namespace qm {
namespace {

// What is noted of the contents of files that are there, and of absent ones: name, size and time of
// the file, when it was taken, the sample of its pixels. Texts have their length before them.
constexpr FourCharCode kPresentType = MakeFourCharCode("LTPC"),
                       kAbsentType = MakeFourCharCode("LTAC");
// The entries of the absent ones, in the same order.
constexpr FourCharCode kEntriesType = MakeFourCharCode("LTAE");
// All file names that the album has had: name, size and time of the file, its cell.
constexpr FourCharCode kNamesType = MakeFourCharCode("LTFN");

void AppendText(std::vector<uint8_t>& block, const std::string& text) {
    AppendField(block, static_cast<uint32_t>(text.size()));
    block.insert(block.end(), text.begin(), text.end());
}

std::string ReadText(FieldReader& reader) {
    const std::span<const uint8_t> text = reader.ReadBytes(reader.Read<uint32_t>());
    return {text.begin(), text.end()};
}

}  // namespace

bool HasMoreThanAPlace(const AlbumEntry& entry) {
    return !entry.comment.empty() || !entry.displayName.empty() || entry.mark != 0 || entry.turn;
}

void AbsentPictures::Read(const ResourceFile& file, const std::string& folder) {
    const auto read = [&](FourCharCode type, const auto& take) {
        const auto data = ViewResource(file, type, kAlbumRecordId);
        if (!data) return;
        for (FieldReader reader(*data); reader.Left() > 0;) {
            const std::string name = ReadText(reader);
            Content content;
            content.file = {reader.Read<int64_t>(), reader.Read<int64_t>()};
            content.taken = ReadText(reader);
            content.sample = reader.Read<uint64_t>();
            if (reader.Failed()) return;
            take(name, std::move(content));
        }
    };
    read(kPresentType,
         [&](const std::string& name, Content content) { m_present[name] = std::move(content); });
    if (const auto names = ViewResource(file, kNamesType, kAlbumRecordId)) {
        for (FieldReader reader(*names); reader.Left() > 0;) {
            const std::string name = ReadText(reader);
            const FileMark mark{reader.Read<int64_t>(), reader.Read<int64_t>()};
            const RECT cell = ReadAlbumRect(reader.ReadBytes(4 * sizeof(int32_t)));
            if (reader.Failed()) break;
            m_names[name] = {mark, cell};
        }
    }
    const auto data = ViewResource(file, kEntriesType, kAlbumRecordId);
    if (!data) return;
    for (AlbumEntry& entry : DecodeAlbumEntries(*data, folder)) {
        const std::string name = ExtractPathFileName(entry.path);
        m_names.try_emplace(name, NotedName{{}, entry.cellRect});  // of earlier versions
        entry.path = folder + name;
        m_absent.push_back({std::move(entry), {}});
    }
    auto next = m_absent.begin();
    read(kAbsentType, [&](const std::string&, Content content) {
        if (next != m_absent.end()) (next++)->content = std::move(content);
    });
    // Earlier versions kept all.
    std::erase_if(m_absent, [](const Absent& absent) { return !HasMoreThanAPlace(absent.entry); });
}

std::map<FourCharCode, std::vector<uint8_t>> AbsentPictures::Encode(
    const std::string& folder) const {
    // Empty ones, too, which take the place of earlier ones.
    std::map<FourCharCode, std::vector<uint8_t>> records{{kPresentType, {}}, {kAbsentType, {}}};
    for (const auto& [name, noted] : m_names) {
        std::vector<uint8_t>& block = records[kNamesType];
        AppendText(block, name);
        AppendField(block, noted.file.size);
        AppendField(block, noted.file.modified);
        const RECT& cell = noted.cellRect;
        for (const int32_t side : {cell.left, cell.top, cell.right, cell.bottom})
            AppendField(block, side);
    }
    const auto append = [](std::vector<uint8_t>& block, const std::string& name,
                           const Content& content) {
        AppendText(block, name);
        AppendField(block, content.file.size);
        AppendField(block, content.file.modified);
        AppendText(block, content.taken);
        AppendField(block, content.sample);
    };
    for (const auto& [name, content] : m_present) append(records[kPresentType], name, content);
    std::vector<AlbumEntry> entries;
    for (const auto& [entry, content] : m_absent) {
        append(records[kAbsentType], ExtractPathFileName(entry.path), content);
        entries.push_back(entry);
    }
    records[kEntriesType] = EncodeAlbumEntries(entries, folder);
    return records;
}

void AbsentPictures::Follow(const std::vector<AlbumEntry>& before,
                            const std::vector<AlbumEntry>& now,
                            const std::map<std::string, FileMark>& seen) {
    std::map<std::string, std::string> comments;  // of those that are listed now
    std::map<std::string, Content> present;
    for (const AlbumEntry& entry : now) {
        comments[entry.path] = entry.comment;
        if (entry.waitsForCopy) continue;
        const std::string name = ExtractPathFileName(entry.path);
        const auto known = seen.find(entry.path);
        const FileMark file = known != seen.end() ? known->second : GetFileMark(entry.path);
        // It may be away for the moment in which another program saves it.
        const bool isThere = file != FileMark();
        if (isThere) m_names[name] = {file, entry.cellRect};
        if (!HasMoreThanAPlace(entry)) continue;
        Content& content = present[name] = m_present[name];
        // Another picture may have its name since the last look.
        if (content.file == file || !isThere || GetFileMark(entry.path) != file) continue;
        const PictureIdentity identity = IdentifyPicture(entry.path);
        content = {file, identity.taken, identity.sample};
    }
    for (const AlbumEntry& gone : before) {
        if (gone.waitsForCopy || !HasMoreThanAPlace(gone)) continue;
        const Content content = m_present[ExtractPathFileName(gone.path)];
        // Another picture may have its name, and a text of its own.
        const auto listed = comments.find(gone.path);
        const bool isThere = listed != comments.end() && (listed->second == gone.comment ||
                                                          content.file == GetFileMark(gone.path));
        if (isThere) continue;
        const auto hasContent = [&](const auto& other) {
            return content.sample != 0 && other.second.sample == content.sample;
        };
        // It may only have got another name.
        if (std::ranges::any_of(present, hasContent)) continue;
        std::erase_if(m_absent, [&](const Absent& earlier) {
            return earlier.entry.path == gone.path && earlier.content.sample == content.sample;
        });
        m_absent.push_back({gone, content});
    }
    m_present = std::move(present);
}

AbsentPictures::NotedName AbsentPictures::FindName(const std::string& path) const {
    const auto found = m_names.find(ExtractPathFileName(path));
    return found == m_names.end() ? NotedName() : found->second;
}

SamePhotograph AbsentPictures::CompareWithNoted(const std::string& path) const {
    const auto noted = m_present.find(ExtractPathFileName(path));
    if (noted == m_present.end()) return SamePhotograph::kUnknown;
    // Reading takes long, and albums of earlier versions ask for all pictures with a text.
    if (noted->second.file == GetFileMark(path)) return SamePhotograph::kYes;
    return ComparePhotographs(noted->second.Identify(path), IdentifyPicture(path));
}

AbsentPictures::Match AbsentPictures::Find(const std::string& path, const FileMark& file) const {
    Match best;
    std::optional<PictureIdentity> now;
    const bool hadThisName = FindName(path).file == file;
    for (auto absent = m_absent.rbegin(); absent != m_absent.rend(); ++absent) {
        const auto& [entry, content] = *absent;
        const bool mayBeRenamed = content.file == file && !hadThisName;
        if (entry.path != path && !mayBeRenamed) continue;
        if (!now) now = IdentifyPicture(path);
        const PictureIdentity before = content.Identify(path);
        if (entry.path != path && !HaveSameContent(before, *now)) continue;
        const SamePhotograph isSame = ComparePhotographs(before, *now);
        if (isSame == SamePhotograph::kYes) return {&entry, isSame};
        if (isSame > best.isSame) best = {&entry, isSame};
    }
    return best;
}

}  // namespace qm
