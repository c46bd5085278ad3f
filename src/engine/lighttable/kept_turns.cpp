#include "engine/lighttable/kept_turns.h"

#include <algorithm>
#include <set>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/seen_files.h"
#include "engine/formats/file_kinds.h"
#include "engine/lighttable/album_file.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/resource_file.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr FourCharCode kTurnsType = MakeFourCharCode("LTTn");
constexpr int32_t kTurnsId = 130;
constexpr int32_t kFormerTurnsId = 129;  // of earlier versions, which noted no sizes

struct KeptTurn {
    FileMark file;  // which may be another picture by now; its size may be unknown
    WaitingTurn turn;

    bool operator==(const KeptTurn&) const = default;
};
using KeptTurns = std::map<std::string, KeptTurn>;  // by path, without links to folders
using Changes = std::map<std::string, std::optional<WaitingTurn>>;

Changes gNotWritten;

std::string FolderOf(const std::string& path) { return SplitPath(path).folder; }

std::string FilePath() {
    const std::optional<std::string> folder = CreateLightTableFolder();
    return folder ? *folder + "turns.prf" : "";
}

std::vector<uint8_t> Encode(const KeptTurns& turns) {
    std::vector<uint8_t> bytes;
    for (const auto& [path, kept] : turns) {
        AppendField(bytes, kept.file.size);
        AppendField(bytes, kept.file.modified);
        const Orientation& orientation = kept.turn.orientation;
        for (const bool flag : {orientation.mirrorX, orientation.mirrorY, orientation.swapAxes})
            AppendField(bytes, static_cast<uint8_t>(flag));
        AppendField(bytes, kept.turn.state);
        AppendField(bytes, static_cast<uint32_t>(path.size()));
        bytes.insert(bytes.end(), path.begin(), path.end());
    }
    return bytes;
}

KeptTurns Decode(std::span<const uint8_t> bytes, bool hasSizes) {
    KeptTurns turns;
    for (FieldReader reader(bytes); reader.Left() > 0;) {
        KeptTurn kept;
        if (hasSizes) kept.file.size = reader.Read<int64_t>();
        kept.file.modified = reader.Read<int64_t>();
        Orientation& orientation = kept.turn.orientation;
        for (bool* const flag : {&orientation.mirrorX, &orientation.mirrorY, &orientation.swapAxes})
            *flag = reader.Read<uint8_t>() != 0;
        kept.turn.state = std::min(reader.Read<WaitingTurn::State>(), WaitingTurn::kHasArrived);
        const std::span<const uint8_t> path = reader.ReadBytes(reader.Read<uint32_t>());
        if (reader.Failed()) break;
        turns[{path.begin(), path.end()}] = kept;
    }
    return turns;
}

KeptTurns ReadTurns(const ResourceFile& file) {
    for (const int32_t id : {kTurnsId, kFormerTurnsId}) {
        if (const auto bytes = ViewResource(file, kTurnsType, id))
            return Decode(*bytes, id == kTurnsId);
    }
    return {};
}

KeptTurns ReadTurns() {
    ResourceFile file;
    return file.OpenReadOnly(FilePath()) ? ReadTurns(file) : KeptTurns();
}

bool IsOfThisFile(FileMark file, const KeptTurn& kept, int64_t tolerance = 0) {
    if (kept.file.size == 0) file.size = 0;
    return file.size == kept.file.size && MayBeSameFile(kept.file, file, tolerance);
}

// Those of the same folders whose pictures are gone or others now go, too.
void Apply(const Changes& changes, KeptTurns& turns) {
    std::set<std::string> folders;
    for (const auto& [path, turn] : changes) {
        const std::string real = FollowFolderLinks(path);
        const FileMark file = GetFileMark(real);
        folders.insert(FolderOf(real));
        if (!turn) turns.erase(real);
        if (turn && file != FileMark()) turns[real] = {file, *turn};
    }
    std::erase_if(turns, [&](const auto& kept) {
        const auto& [path, turn] = kept;
        if (!folders.contains(FolderOf(path))) return false;
        const FileMark file = GetFileMark(path);
        return file == FileMark() ? IsMissing(path) : !IsOfThisFile(file, turn);
    });
}

bool WriteTurns(const Changes& changes) {
    if (changes.empty()) return true;
    const std::string path = FilePath();
    ResourceFile file;
    // What can't be read now may have turns that change.
    if (file.OpenReadOnly(path) || IsMissing(path)) {
        const KeptTurns before = ReadTurns(file);
        KeptTurns turns = before;
        Apply(changes, turns);
        if (turns == before) return true;
    }
    if (!OpenSharedStore(file, path)) return false;
    KeptTurns turns = ReadTurns(file);  // another run may have come first
    Apply(changes, turns);
    ResourceBatch batch(file);
    RemoveResource(file, kTurnsType, kFormerTurnsId);
    return AddResource(file, kTurnsType, kTurnsId, Encode(turns), "") && batch.Commit();
}

bool WriteAlbum(const std::string& name, const Changes& changes) {
    std::optional<Album> album = Album::Open(name);
    if (!album) return false;
    album->SyncWithFolder();
    for (const auto& [path, turn] : changes) {
        if (AlbumEntry* const entry = album->Find(path)) entry->turn = turn;
    }
    return album->Save();
}

void BringTurns(const RenamedPaths& paths, bool areCopies) {
    Changes gone, arrived;
    for (const auto& [path, kept] : ReadTurns()) {
        const std::string now = paths.Follow(path);
        if (now == path) continue;
        if (!areCopies) gone[path] = {};
        if (IsOfThisFile(GetFileMark(now), kept, kRoughTime)) arrived[now] = kept.turn;
    }
    // In a series that moves on by one number, the next picture may stand there.
    FolderLinks links;
    for (const auto& [path, turn] : arrived) gone.erase(links.Follow(path));
    arrived.merge(gone);
    for (const auto& [path, turn] : arrived) KeepTurn(path, turn);
    SaveKeptTurns();
}

}  // namespace

TurnsByPath ReadKeptTurns(const std::string& folder) {
    TurnsByPath turns;
    const std::string prefix = folder.ends_with('/') ? folder : folder + "/";
    if (const auto name = GetAlbumNameOfFolder(folder)) {
        const std::optional<Album> album = Album::Open(*name);
        for (const AlbumEntry& entry : album ? album->entries : std::vector<AlbumEntry>()) {
            if (entry.turn && !entry.waitsForCopy) turns[entry.path] = *entry.turn;
        }
    } else {
        // An album of somebody else, such as on a stick. JPEG files may have been turned since.
        for (const AlbumEntry& entry : ReadAlbumEntries(prefix + std::string(kAlbumFileName))) {
            const bool isJpeg = ImageFileKindByName(entry.path) == FileKind::kJpeg;
            if (entry.turn && !entry.waitsForCopy && !isJpeg) turns[entry.path] = *entry.turn;
        }
        const std::string real = FolderOf(FollowFolderLinks(prefix + "x"));
        for (const auto& [path, kept] : ReadTurns()) {
            if (FolderOf(path) == real && IsOfThisFile(GetFileMark(path), kept))
                turns[prefix + path.substr(real.size())] = kept.turn;
        }
    }
    for (const auto& [path, turn] : gNotWritten) {
        if (FolderOf(path) != prefix) continue;
        turns.erase(path);
        if (turn) turns[path] = *turn;
    }
    return turns;
}

std::optional<WaitingTurn> FindKeptTurn(const std::string& path) {
    const TurnsByPath turns = ReadKeptTurns(RemovePathFileName(path));
    const auto found = turns.find(path);
    return found == turns.end() ? std::nullopt : std::optional(found->second);
}

void KeepTurn(const std::string& path, const std::optional<WaitingTurn>& turn) {
    gNotWritten[path] = turn;
}

void SaveKeptTurns() {
    if (gNotWritten.empty()) return;
    std::map<std::string, Changes> folders;
    for (const auto& change : gNotWritten) folders[FolderOf(change.first)].insert(change);
    Changes others;
    const auto areWritten = [](const Changes& changes) {
        for (const auto& [path, turn] : changes) gNotWritten.erase(path);
    };
    for (auto& [folder, changes] : folders) {
        const auto album = GetAlbumNameOfFolder(folder.substr(0, folder.size() - 1));
        if (!album) {
            others.merge(changes);
        } else if (WriteAlbum(*album, changes)) {
            areWritten(changes);
        }
    }
    // Those of files that don't answer go on waiting: nobody knows now which files they are for.
    std::erase_if(others, [](const auto& change) {
        const auto& [path, turn] = change;
        return turn && !GetFileStatus(path) && !IsMissing(path);
    });
    if (WriteTurns(others)) return areWritten(others);
    GetErrorLog().WriteErrorLog("SaveKeptTurns failed: " + FilePath());
}

std::optional<Orientation> TakeKeptTurn(const std::string& path) {
    PictureItem picture;
    picture.path = path;
    picture.SetWaitingTurn(FindKeptTurn(path));
    const std::optional<Orientation> turn = picture.TakeTurn();
    if (!turn) return {};
    KeepTurn(path, picture.GetWaitingTurn());
    SaveKeptTurns();
    return turn;
}

void RenameKeptTurns(const RenamedPaths& renamed) { BringTurns(renamed, false); }
void CopyKeptTurns(const RenamedPaths& copied) { BringTurns(copied, true); }

}  // namespace qm
