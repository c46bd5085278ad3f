#include "engine/lighttable/album_file.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/absent_pictures.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/cell_places.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/resource_file.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr FourCharCode kEntriesType = MakeFourCharCode("LTLT");
// Sources of waiting pictures whose paths don't fit into their entries: position, length, path.
constexpr FourCharCode kLongPathsType = MakeFourCharCode("LTLP");
// Waiting pictures on memory cards: size and time of the file, length of its path, path.
constexpr FourCharCode kCardFilesType = MakeFourCharCode("LTSM");
// What `TakeUncertain` answers, until a person has been asked.
constexpr FourCharCode kUncertainType = MakeFourCharCode("LTAQ");

constexpr size_t kEntrySize = 820;
constexpr size_t kTextSize = 256;
constexpr size_t kPictureRectAt = 0, kCellRectAt = 16, kHasImageAt = 32, kPathAt = 33;
constexpr size_t kDisplayNameAt = 289, kMarkAt = 548, kCommentAt = 552, kSelectedAt = 808;
constexpr size_t kSwapAxesAt = 809, kMirrorXAt = 810, kMirrorYAt = 811, kWaitsAt = 812;
constexpr size_t kTurnStateAt = 813, kProcessedAt = 816;

void WriteRect(std::span<uint8_t> entry, size_t at, const RECT& rect) {
    for (const int32_t side : {rect.left, rect.top, rect.right, rect.bottom}) {
        WriteField(entry, at, side);
        at += sizeof side;
    }
}

void WriteText(std::span<uint8_t> entry, size_t at, const std::string& text) {
    const std::string cut = CutText(text, kTextSize - 1);
    std::ranges::copy(cut, entry.begin() + at);
}

std::string ReadText(std::span<const uint8_t> entry, size_t at) {
    return LoadText({reinterpret_cast<const char*>(entry.data()) + at, kTextSize});
}

void WriteTurn(std::span<uint8_t> entry, const std::optional<WaitingTurn>& turn) {
    if (!turn) return;
    entry[kSwapAxesAt] = turn->orientation.swapAxes;
    entry[kMirrorXAt] = turn->orientation.mirrorX;
    entry[kMirrorYAt] = turn->orientation.mirrorY;
    entry[kTurnStateAt] = turn->state;
}

std::optional<WaitingTurn> ReadTurn(std::span<const uint8_t> entry) {
    const Orientation orientation{entry[kMirrorXAt] != 0, entry[kMirrorYAt] != 0,
                                  entry[kSwapAxesAt] != 0};
    const uint8_t state = entry[kTurnStateAt];  // 0 in files of earlier versions
    if (state == WaitingTurn::kWaits || state == WaitingTurn::kHasArrived)
        return WaitingTurn{orientation, static_cast<WaitingTurn::State>(state)};
    if (orientation.IsIdentity()) return {};
    return WaitingTurn{orientation, WaitingTurn::kNoted};
}

bool LiesIn(const std::string& path, const std::string& folder) {
    return SplitPath(path).folder == folder;
}

// An album that was moved or copied still has its old paths.
bool FollowFolder(AlbumEntry& entry, const std::string& folder) {
    if (entry.waitsForCopy || LiesIn(entry.path, folder)) return false;
    entry.path = folder + ExtractPathFileName(entry.path);
    return true;
}

std::vector<uint8_t> EncodeLongPaths(std::span<const AlbumEntry> entries) {
    std::vector<uint8_t> block;
    for (size_t i = 0; i < entries.size(); ++i) {
        const std::string& path = entries[i].path;
        if (!entries[i].waitsForCopy || path.size() < kTextSize) continue;
        AppendField(block, static_cast<uint32_t>(i));
        AppendField(block, static_cast<uint32_t>(path.size()));
        block.insert(block.end(), path.begin(), path.end());
    }
    return block;
}

void DecodeLongPaths(std::span<const uint8_t> block, std::vector<AlbumEntry>& entries) {
    for (FieldReader reader(block); reader.Left() > 0;) {
        const auto index = reader.Read<uint32_t>();
        const auto length = reader.Read<uint32_t>();
        const std::span<const uint8_t> path = reader.ReadBytes(length);
        if (reader.Failed()) return;
        if (index >= entries.size() || !entries[index].waitsForCopy || path.empty()) continue;
        const std::string text(path.begin(), path.end());
        if (text.starts_with('/') && text.find('\0') == std::string::npos) {
            entries[index].path = text;
        }
    }
}

std::vector<uint8_t> EncodeCardFiles(std::span<const AlbumEntry> entries) {
    std::vector<uint8_t> block;
    for (const AlbumEntry& entry : entries) {
        if (!entry.waitsForCopy || !entry.cardFile) continue;
        AppendField(block, entry.cardFile->size);
        AppendField(block, entry.cardFile->modified);
        AppendField(block, static_cast<uint32_t>(entry.path.size()));
        block.insert(block.end(), entry.path.begin(), entry.path.end());
    }
    return block;
}

void DecodeCardFiles(std::span<const uint8_t> block, std::vector<AlbumEntry>& entries) {
    std::map<std::string, FileMark> files;
    for (FieldReader reader(block); reader.Left() > 0;) {
        const auto size = reader.Read<int64_t>();
        const auto modified = reader.Read<int64_t>();
        const std::span<const uint8_t> path = reader.ReadBytes(reader.Read<uint32_t>());
        if (reader.Failed()) break;
        files[{path.begin(), path.end()}] = {size, modified};
    }
    for (AlbumEntry& entry : entries) {
        const auto found = files.find(entry.path);
        if (entry.waitsForCopy && found != files.end()) entry.cardFile = found->second;
    }
}

std::vector<AlbumEntry> ReadEntries(const ResourceFile& file, const std::string& folder) {
    const auto data = ViewResource(file, kEntriesType, kAlbumRecordId);
    if (!data) return {};
    std::vector<AlbumEntry> entries = DecodeAlbumEntries(*data, folder);
    for (AlbumEntry& entry : entries) FollowFolder(entry, folder);
    if (const auto paths = ViewResource(file, kLongPathsType, kAlbumRecordId)) {
        DecodeLongPaths(*paths, entries);
    }
    if (const auto files = ViewResource(file, kCardFilesType, kAlbumRecordId)) {
        DecodeCardFiles(*files, entries);
    }
    return entries;
}

std::vector<AlbumEntry> ReadUncertain(const ResourceFile& file, const std::string& folder) {
    const auto data = ViewResource(file, kUncertainType, kAlbumRecordId);
    std::vector<AlbumEntry> entries;
    if (data) entries = DecodeAlbumEntries(*data, folder);
    for (AlbumEntry& entry : entries) FollowFolder(entry, folder);
    return entries;
}

// Nobody asks about pictures that are gone or have got texts.
void EraseSettled(std::vector<AlbumEntry>& uncertain, const std::vector<AlbumEntry>& entries) {
    std::erase_if(uncertain, [&](const AlbumEntry& before) {
        const auto now = std::ranges::find(entries, before.path, &AlbumEntry::path);
        return now == entries.end() || !now->comment.empty() || !now->displayName.empty() ||
               now->mark != 0;
    });
}

bool WriteRecord(ResourceFile& file, FourCharCode type, const std::vector<uint8_t>& data) {
    if (!data.empty()) return AddResource(file, type, kAlbumRecordId, data, "");
    return !ViewResource(file, type, kAlbumRecordId) || RemoveResource(file, type, kAlbumRecordId);
}

// In place of the ones `before`.
bool WriteEntries(ResourceFile& file, const std::vector<AlbumEntry>& before,
                  const std::vector<AlbumEntry>& entries, std::vector<AlbumEntry> uncertain,
                  const std::string& folder, const std::map<std::string, FileMark>& seen) {
    for (AlbumEntry& entry : ReadUncertain(file, folder)) {
        if (std::ranges::find(uncertain, entry.path, &AlbumEntry::path) == uncertain.end())
            uncertain.push_back(std::move(entry));
    }
    EraseSettled(uncertain, entries);
    AbsentPictures absent;
    absent.Read(file, folder);
    absent.Follow(before, entries, seen);
    ResourceBatch batch(file);
    for (const auto& [type, data] : absent.Encode(folder)) {
        if (!WriteRecord(file, type, data)) return false;
    }
    return WriteRecord(file, kEntriesType, EncodeAlbumEntries(entries, folder)) &&
           WriteRecord(file, kLongPathsType, EncodeLongPaths(entries)) &&
           WriteRecord(file, kCardFilesType, EncodeCardFiles(entries)) &&
           WriteRecord(file, kUncertainType, EncodeAlbumEntries(uncertain, folder)) &&
           batch.Commit();
}

// --- Joining the changes of two runs --------------------------------------------------------

// An album may list a file several times while its copies wait.
using EntryKey = std::pair<std::string, int>;
std::map<EntryKey, const AlbumEntry*> KeyEntries(const std::vector<AlbumEntry>& entries) {
    std::map<EntryKey, const AlbumEntry*> keyed;
    std::map<std::string_view, int> counts;
    for (const AlbumEntry& entry : entries) keyed[{entry.path, counts[entry.path]++}] = &entry;
    return keyed;
}

const AlbumEntry* FindKey(const std::map<EntryKey, const AlbumEntry*>& entries,
                          const EntryKey& key) {
    const auto found = entries.find(key);
    return found == entries.end() ? nullptr : found->second;
}

// What we have changed since `before` is ours, all else theirs.
AlbumEntry JoinEntry(const AlbumEntry& before, const AlbumEntry& ours, const AlbumEntry& theirs) {
    AlbumEntry joined = theirs;
    const auto take = [&](auto... members) {
        ((ours.*members == before.*members ? void() : void(joined.*members = ours.*members)), ...);
    };
    take(&AlbumEntry::pictureRect, &AlbumEntry::cellRect, &AlbumEntry::hasImage,
         &AlbumEntry::waitsForCopy, &AlbumEntry::cardFile, &AlbumEntry::displayName,
         &AlbumEntry::comment, &AlbumEntry::mark, &AlbumEntry::isSelected, &AlbumEntry::isProcessed,
         &AlbumEntry::turn);
    return joined;
}

std::vector<AlbumEntry> JoinEntries(const std::vector<AlbumEntry>& before,
                                    const std::vector<AlbumEntry>& ours,
                                    const std::vector<AlbumEntry>& theirs) {
    const auto keyedBefore = KeyEntries(before), keyedTheirs = KeyEntries(theirs);
    const auto keyedOurs = KeyEntries(ours);
    const auto isChanged = [](const AlbumEntry* old, const AlbumEntry& now) {
        return !old || !(*old == now);
    };
    std::vector<AlbumEntry> joined;
    std::map<std::string_view, int> counts;
    for (const AlbumEntry& entry : ours) {
        const EntryKey key{entry.path, counts[entry.path]++};
        const AlbumEntry* old = FindKey(keyedBefore, key);
        if (const AlbumEntry* other = FindKey(keyedTheirs, key)) {
            AlbumEntry fresh;
            fresh.path = entry.path;
            joined.push_back(JoinEntry(old ? *old : fresh, entry, *other));
        } else if ((isChanged(old, entry) || !entry.waitsForCopy) && !IsMissing(entry.path)) {
            // The album shows each picture in its folder, whatever the file has lost.
            joined.push_back(entry);
        }
    }
    counts.clear();
    for (const AlbumEntry& entry : theirs) {
        const EntryKey key{entry.path, counts[entry.path]++};
        if (FindKey(keyedOurs, key)) continue;
        if (isChanged(FindKey(keyedBefore, key), entry) && !IsMissing(entry.path)) {
            joined.push_back(entry);
        }
    }
    return joined;
}

}  // namespace

bool OpenSharedStore(ResourceFile& file, const std::string& path) {
    constexpr int kAttempts = 100;
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
        if (file.Open(path)) return true;
        if (!OpenFile(path, FileAccess::ReadWrite)) return false;  // nobody can write it
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

// --- Records --------------------------------------------------------------------------------

RECT ReadAlbumRect(std::span<const uint8_t> entry, size_t at) {
    constexpr int32_t kFarthest = 10'000'000, kLargest = 4096;
    const auto side = [&](size_t n) { return ReadField<int32_t>(entry, at + n * 4).value_or(0); };
    RECT rect;
    rect.left = std::clamp(side(0), 0, kFarthest);
    rect.top = std::clamp(side(1), 0, kFarthest);
    rect.right = std::clamp(side(2), rect.left, rect.left + kLargest);
    rect.bottom = std::clamp(side(3), rect.top, rect.top + kLargest);
    return rect;
}

std::vector<uint8_t> EncodeAlbumEntries(std::span<const AlbumEntry> entries,
                                        const std::string& folder) {
    std::vector<uint8_t> bytes(entries.size() * kEntrySize);
    std::span<uint8_t> left = bytes;
    for (const AlbumEntry& entry : entries) {
        const std::span<uint8_t> out = left.first(kEntrySize);
        left = left.subspan(kEntrySize);
        WriteRect(out, kPictureRectAt, entry.pictureRect);
        WriteRect(out, kCellRectAt, entry.cellRect);
        out[kHasImageAt] = entry.hasImage;
        const bool isWhole = entry.path.size() < kTextSize;
        if (isWhole || entry.waitsForCopy || LiesIn(entry.path, folder)) {
            WriteText(out, kPathAt, isWhole ? entry.path : ExtractPathFileName(entry.path));
        }
        WriteText(out, kDisplayNameAt, entry.displayName);
        WriteField(out, kMarkAt, entry.mark);
        WriteText(out, kCommentAt, entry.comment);
        out[kSelectedAt] = entry.isSelected;
        WriteTurn(out, entry.turn);
        out[kWaitsAt] = entry.waitsForCopy;
        WriteField(out, kProcessedAt, int32_t{entry.isProcessed});
    }
    return bytes;
}

std::vector<AlbumEntry> DecodeAlbumEntries(std::span<const uint8_t> bytes,
                                           const std::string& folder) {
    if (bytes.size() % kEntrySize != 0) return {};
    std::vector<AlbumEntry> entries;
    entries.reserve(bytes.size() / kEntrySize);
    for (; !bytes.empty(); bytes = bytes.subspan(kEntrySize)) {
        const std::span<const uint8_t> in = bytes.first(kEntrySize);
        AlbumEntry entry;
        entry.pictureRect = ReadAlbumRect(in, kPictureRectAt);
        entry.cellRect = ReadAlbumRect(in, kCellRectAt);
        entry.hasImage = in[kHasImageAt] != 0;
        entry.path = ReadText(in, kPathAt);
        if (!entry.path.starts_with('/')) {
            // Of a damaged entry nothing may lead out of the album.
            if (!IsPlainFileName(entry.path)) entry.path.clear();
            if (!entry.path.empty()) entry.path = folder + entry.path;
        }
        entry.displayName = ReadText(in, kDisplayNameAt);
        entry.mark = std::clamp(ReadField<int32_t>(in, kMarkAt).value_or(0), 0, kMarkedByPerson);
        entry.comment = ReadText(in, kCommentAt);
        entry.isSelected = in[kSelectedAt] != 0;
        entry.turn = ReadTurn(in);
        entry.waitsForCopy = in[kWaitsAt] != 0;
        entry.isProcessed = ReadField<int32_t>(in, kProcessedAt).value_or(0) == 1;
        entries.push_back(std::move(entry));
    }
    return entries;
}

bool IsChosen(const AlbumEntry& entry, PictureChoice choice) {
    switch (choice) {
        case PictureChoice::kMarked:
            return entry.mark == kMarkedByPerson;
        case PictureChoice::kProcessed:
            return entry.isProcessed;
        case PictureChoice::kSelected:
            return entry.isSelected;
        case PictureChoice::kAll:
            break;
    }
    return true;
}

// --- Pictures of a view ---------------------------------------------------------------------

namespace {

RECT ScaleRect(const RECT& rect, double factor) {
    const auto scaled = [factor](int32_t value) {
        return static_cast<int32_t>(std::lround(value * factor));
    };
    return {scaled(rect.left), scaled(rect.top), scaled(rect.right), scaled(rect.bottom)};
}

}  // namespace

AlbumEntry MakeAlbumEntry(const PictureItem& item, double scale) {
    AlbumEntry entry;
    entry.pictureRect = ScaleRect(item.pictureRect, 1 / scale);
    entry.cellRect = ScaleRect(item.cellRect, 1 / scale);
    entry.hasImage = item.HasImage();
    entry.path = item.path;
    entry.waitsForCopy = item.waitsForCopy;
    if (item.waitsForCopy) entry.cardFile = item.cardFile;
    entry.displayName = item.displayPath;
    entry.comment = item.comment;
    entry.mark = item.mark;
    entry.isSelected = item.IsSelected();
    entry.isProcessed = item.isProcessed;
    entry.turn = item.GetWaitingTurn();
    return entry;
}

PictureItem MakePictureItem(const AlbumEntry& entry, const CellLook& look) {
    PictureItem item;
    item.path = entry.path;
    item.waitsForCopy = entry.waitsForCopy;
    item.cardFile = entry.cardFile;
    item.displayPath = entry.displayName;
    item.comment = entry.comment;
    item.mark = entry.mark;
    item.isProcessed = entry.isProcessed;
    item.SetWaitingTurn(entry.turn);
    item.SetSelectable(true);
    item.SetSelected(entry.isSelected);

    const int side = look.Pixels(ThumbnailSizeOfClass(look.sizeClass));
    const RECT picture = ScaleRect(entry.pictureRect, look.scale);
    const int32_t width = picture.right - picture.left, height = picture.bottom - picture.top;
    const double fit = side / std::max({double(width), double(height), 1.0});
    const RECT cell = SquareCellAround({0, 0, side, side}, look);
    const RECT place = ScaleRect(entry.cellRect, look.scale);
    const int32_t left = place.left - cell.left, top = place.top - cell.top;
    item.cellRect = {place.left, place.top, left + cell.right, top + cell.bottom};
    const int32_t newWidth = width > 0 ? static_cast<int32_t>(width * fit) : side;
    const int32_t newHeight = height > 0 ? static_cast<int32_t>(height * fit) : side;
    const int32_t x = left + (side - newWidth) / 2, y = top + (side - newHeight) / 2;
    item.pictureRect = {x, y, x + newWidth, y + newHeight};
    return item;
}

// --- Albums ---------------------------------------------------------------------------------

std::optional<Album> Album::Open(const std::string& name) {
    const std::optional<std::string> folder = GetFolderOfAlbum(name);
    const std::optional<FileStatus> status =
        folder ? GetFileStatus(*folder) : std::optional<FileStatus>();
    if (!status || !status->isFolder) return std::nullopt;
    Album album;
    album.m_name = name;
    album.m_folder = *folder;
    ResourceFile file;
    if (file.OpenReadOnly(*folder + std::string(kAlbumFileName))) {
        album.m_stored = ReadEntries(file, *folder);
        album.entries = album.m_stored;
        album.m_uncertain = ReadUncertain(file, *folder);
    }
    return album;
}

bool Album::SyncWithFolder() {
    bool isChanged = false;
    for (AlbumEntry& entry : entries) {
        if (HasArrived(entry)) entry.path = m_folder + ExtractPathFileName(entry.path);
        // Of a source with a very long path only the name may be left.
        if (entry.waitsForCopy && LiesIn(entry.path, m_folder)) {
            entry.waitsForCopy = false;
            entry.cardFile.reset();
            isChanged = true;
        }
        isChanged |= FollowFolder(entry, m_folder);
    }
    // Before those go whose files have only got other names.
    isChanged |= AddNewPictures();
    std::set<std::string> listed;
    const size_t gone = std::erase_if(entries, [&](const AlbumEntry& entry) {
        if (entry.waitsForCopy) return false;
        const std::optional<FileStatus> status = GetFileStatus(entry.path);
        const bool isPicture = status ? !status->isFolder : !IsMissing(entry.path);
        return !isPicture || !listed.insert(entry.path).second;
    });
    return isChanged || gone != 0;
}

// Turned ones are copied again: nobody knows whether the copy was turned before the stop.
bool Album::HasArrived(const AlbumEntry& entry) {
    if (!entry.waitsForCopy || entry.turn) return false;
    const std::string copy = m_folder + ExtractPathFileName(entry.path);
    const FileMark made = GetFileMark(copy);  // first: the sources may lie on a slow disk
    return made != FileMark() && !Find(copy) &&
           made == entry.cardFile.value_or(GetFileMark(entry.path));
}

bool Album::AddNewPictures() {
    std::vector<FolderEntry> files = ListFolder(m_folder);
    std::erase_if(files, [&](const FolderEntry& file) { return !IsPicture(m_folder, file); });
    AbsentPictures absent;
    if (ResourceFile file; file.OpenReadOnly(m_folder + std::string(kAlbumFileName)))
        absent.Read(file, m_folder);
    bool isChanged = FollowRenamed(absent, files);
    std::set<std::string> listed;
    for (const AlbumEntry& entry : entries) listed.insert(entry.path);
    for (const FolderEntry& file : files) {
        AlbumEntry entry;
        entry.path = m_folder + file.name;
        if (listed.contains(entry.path)) continue;
        isChanged = true;
        entry.cellRect = absent.FindName(entry.path).cellRect;
        const auto [old, isSame] = absent.Find(entry.path, MarkOf(file.status));
        if (isSame == SamePhotograph::kYes) entry = *old;
        entry.path = m_folder + file.name;
        if (isSame == SamePhotograph::kUnknown) m_uncertain.push_back(*old);
        // Another picture may lie there now, and mustn't be covered.
        const bool isTaken = std::ranges::any_of(entries, [&](const AlbumEntry& other) {
            return DoRectsMeet(other.cellRect, entry.cellRect);
        });
        if (isTaken) entry.cellRect = entry.pictureRect = {};
        entries.push_back(std::move(entry));
    }
    return isChanged;
}

bool Album::FollowRenamed(const AbsentPictures& names, const std::vector<FolderEntry>& files) {
    std::map<std::string, FileMark> now;
    for (const FolderEntry& file : files) now[m_folder + file.name] = MarkOf(file.status);
    const std::map<std::string, FileMark> before = std::exchange(m_seen, now);
    struct Fitting {
        std::vector<std::string> from, to;
    };
    std::map<std::pair<int64_t, int64_t>, Fitting> byMark;
    std::set<std::string> rewritten;  // `Save` has to note them
    for (const AlbumEntry& entry : entries) {
        if (entry.waitsForCopy) continue;
        const auto seen = before.find(entry.path);
        const FileMark mark = seen != before.end() ? seen->second : names.FindName(entry.path).file;
        const auto file = now.find(entry.path);
        if (file != now.end() && file->second == mark) {
            now.erase(file);
        } else {
            if (file != now.end()) rewritten.insert(entry.path);
            byMark[{mark.size, mark.modified}].from.push_back(entry.path);
        }
    }
    for (const auto& [path, mark] : now) byMark[{mark.size, mark.modified}].to.push_back(path);
    std::map<std::string, std::string> newNames;
    std::set<std::string> taken;
    for (const auto& [mark, fitting] : byMark) {
        if (fitting.from.size() != 1 || fitting.to.size() != 1) continue;
        newNames[fitting.from[0]] = fitting.to[0];
        taken.insert(fitting.to[0]);
    }
    if (newNames.empty() && rewritten.empty()) return false;
    std::vector<AlbumEntry> replaced;
    for (AlbumEntry& entry : std::exchange(entries, {})) {
        const auto name = newNames.find(entry.path);
        // Its name may have a retouched picture now, of which it was the original.
        const auto isRetouched = [&] {
            const auto file = m_seen.find(entry.path);
            return file != m_seen.end() &&
                   names.Find(entry.path, file->second).isSame != SamePhotograph::kYes;
        };
        const bool isReplaced = taken.contains(entry.path);
        // Cameras repeat names, but note the time: another photograph comes to the album as new.
        const bool isOther = rewritten.contains(entry.path) &&
                             names.CompareWithNoted(entry.path) == SamePhotograph::kNo;
        const bool stays = !isReplaced && !isOther && (name == newNames.end() || isRetouched());
        if (stays) entries.push_back(entry);
        if (name == newNames.end()) {
            if (isReplaced) replaced.push_back(std::move(entry));
            continue;
        }
        if (stays) entry.cellRect = entry.pictureRect = {};
        entry.path = name->second;
        entries.push_back(std::move(entry));
    }
    // Programs save a retouched picture beside the old one first, and then give it that one's name.
    for (AlbumEntry& before : replaced) {
        AlbumEntry& entry = *Find(before.path);
        if (!HasMoreThanAPlace(before) || HasMoreThanAPlace(entry)) continue;
        const SamePhotograph isSame = names.CompareWithNoted(before.path);
        if (isSame == SamePhotograph::kYes) entry = std::move(before);
        if (isSame == SamePhotograph::kUnknown) m_uncertain.push_back(std::move(before));
    }
    return true;
}

std::vector<AlbumEntry> Album::TakeUncertain() {
    std::vector<AlbumEntry> uncertain = std::exchange(m_uncertain, {});
    EraseSettled(uncertain, entries);
    return uncertain;
}

void Album::ForgetUncertain() const {
    ResourceFile file;
    if (OpenSharedStore(file, m_folder + std::string(kAlbumFileName)))
        RemoveResource(file, kUncertainType, kAlbumRecordId);
}

bool Album::Save() {
    const std::string path = m_folder + std::string(kAlbumFileName);
    const std::optional<FileStatus> status = GetFileStatus(path);
    // An album from elsewhere may have a link here, to any file of the person.
    const bool isLink = status && status->isLink;
    if (isLink) m_stored.clear();  // all entries are new to the file that takes its place
    ResourceFile file;
    if ((isLink && unlink(path.c_str()) != 0) || !OpenSharedStore(file, path)) {
        GetErrorLog().WriteErrorLog("Album Save failed: " + m_folder);
        return false;
    }
    const std::vector<AlbumEntry> theirs = ReadEntries(file, m_folder);
    std::vector<AlbumEntry> joined = entries;
    if (theirs != m_stored) {
        joined = JoinEntries(m_stored, entries, theirs);
        // The other run has followed renamed pictures.
        for (const FolderEntry& other : ListFolder(m_folder))
            m_seen[m_folder + other.name] = MarkOf(other.status);
    }
    if (!WriteEntries(file, theirs, joined, m_uncertain, m_folder, m_seen)) {
        GetErrorLog().WriteErrorLog("Album Save failed: " + m_folder);
        return false;
    }
    entries = std::move(joined);
    m_stored = ReadEntries(file, m_folder);
    return true;
}

void Album::ChangeName(const std::string& name) {
    const std::optional<std::string> folder = GetFolderOfAlbum(name);
    if (!folder) return;
    for (std::vector<AlbumEntry>* const list : {&entries, &m_stored}) {
        for (AlbumEntry& entry : *list) {
            if (LiesIn(entry.path, m_folder))
                entry.path = *folder + ExtractPathFileName(entry.path);
        }
    }
    for (const auto& [path, file] : std::exchange(m_seen, {}))
        m_seen[*folder + ExtractPathFileName(path)] = file;
    m_name = name;
    m_folder = *folder;
}

AlbumEntry* Album::Find(const std::string& path) {
    const auto found = std::ranges::find(entries, path, &AlbumEntry::path);
    return found == entries.end() ? nullptr : &*found;
}

void AddSavedPicturesToAlbums(const std::vector<std::string>& paths) {
    std::map<std::string, std::vector<std::string>> pathsByAlbum;
    for (const std::string& path : paths) {
        if (const auto name = GetAlbumNameOfFolder(RemovePathFileName(path))) {
            pathsByAlbum[*name].push_back(path);
        }
    }
    for (const auto& [name, saved] : pathsByAlbum) {
        std::optional<Album> album = Album::Open(name);
        if (!album) continue;
        album->SyncWithFolder();
        for (AlbumEntry& entry : album->entries) entry.isSelected = false;
        for (const std::string& path : saved) {
            if (AlbumEntry* entry = album->Find(path)) {
                entry->isProcessed = entry->isSelected = true;
            }
        }
        album->Save();
    }
}

std::vector<std::string> Album::ListArranged() const {
    std::vector<RECT> cells;
    for (const AlbumEntry& entry : entries) cells.push_back(entry.cellRect);
    std::vector<size_t> order = ReadingOrder(cells);
    std::stable_partition(order.begin(), order.end(),
                          [&](size_t n) { return !IsRectEmpty(cells[n]); });
    std::vector<std::string> pictures;
    for (const size_t n : order) {
        if (!entries[n].waitsForCopy) pictures.push_back(entries[n].path);
    }
    return pictures;
}

std::vector<AlbumEntry> ReadAlbumEntries(const std::string& path) {
    ResourceFile file;
    if (!file.OpenReadOnly(path)) return {};
    return ReadEntries(file, SplitPath(path).folder);
}

// --- Comments -------------------------------------------------------------------------------

namespace {

// A search asks for one picture after the other of the same folder.
struct AlbumComments {
    std::string path;
    FileMark file;
    std::map<std::string, std::string> comments;
};
std::mutex gCommentsLock;
AlbumComments gComments;

}  // namespace

std::string GetImageCaption(const std::string& path) {
    const std::string album = SplitPath(path).folder + std::string(kAlbumFileName);
    const std::optional<FileStatus> status = GetFileStatus(album);
    if (!status || !status->isRegularFile) return {};
    const FileMark file{status->size, status->modified, status->inode};
    const std::scoped_lock lock(gCommentsLock);
    if (gComments.path != album || gComments.file != file) {
        std::vector<AlbumEntry> entries = ReadAlbumEntries(album);
        // It may have none, or can't be read now. Then it is asked again.
        gComments = {album, entries.empty() ? FileMark() : file, {}};
        for (AlbumEntry& entry : entries) {
            gComments.comments.try_emplace(std::move(entry.path), std::move(entry.comment));
        }
    }
    const auto found = gComments.comments.find(path);
    return found == gComments.comments.end() ? std::string() : found->second;
}

}  // namespace qm
