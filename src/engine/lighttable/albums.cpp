/*
 * Treats the plain subfolders of the albums folder as the albums and looks them up on disk at each
 * call, so no list has to be kept in step with other programs. The one shared state is the name of
 * the current album, which comes from the stored layout on first need and is afterwards changed in
 * memory only. Callers that need an album that exists go through `EnsureCurrentAlbum`, which falls
 * back on the first one by name, then on a new one.
 */
#include "engine/lighttable/albums.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/name_order.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/settings/album_folders.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kUntitled = 1601;
constexpr size_t kLongestName = 63;  // `LightTableLayout` holds no more
constexpr int kMostUntitled = 99;

// Empty stands for not known yet: the next `GetCurrentAlbumName` then reads the stored layout
// again.
std::string gCurrentAlbumName;

bool IsAlbumFolder(const std::string& name) {
    const std::optional<std::string> folder = GetFolderOfAlbum(name);
    return folder && IsFolder(*folder);
}

}  // namespace

bool IsAlbumName(std::string_view name) {
    // The size counts bytes, not letters: 32 letters of two bytes make 64 and are refused.
    return IsPlainFileName(name) && name.size() <= kLongestName && !name.starts_with('.');
}

std::vector<std::string> GetAlbumNames() {
    std::vector<std::string> names;
    const std::optional<std::string> albums = CreateAlbumsFolder();
    if (!albums) return names;
    for (const FolderEntry& entry : ListFolder(*albums)) {
        if (entry.status.isFolder && IsAlbumName(entry.name)) names.push_back(entry.name);
    }
    std::ranges::stable_sort(names,
                             [](const auto& a, const auto& b) { return CompareNames(a, b) < 0; });
    return names;
}

std::optional<std::string> GetFolderOfAlbum(const std::string& name) {
    if (!IsAlbumName(name)) return std::nullopt;
    const std::optional<std::string> albums = CreateAlbumsFolder();
    if (!albums) return std::nullopt;
    return *albums + name + "/";
}

std::string ProposeAlbumName() {
    const std::string base = LoadString(kUntitled);
    const std::string albums = CreateAlbumsFolder().value_or("");
    for (int number = 1; number < kMostUntitled; ++number) {
        std::string name = base + std::to_string(number);
        // Anything that has the name makes it taken, a plain file too, since `mkdir` would fail on
        // it.
        if (!GetFileStatus(albums + name)) return name;
    }
    // Reached when 1 to 98 are taken. This last name is returned without a look, and `CreateAlbum`
    // still refuses it if it exists.
    return base + std::to_string(kMostUntitled);
}

AlbumNameResult CreateAlbum(const std::string& name) {
    if (!IsAlbumName(name)) return AlbumNameResult::kBadName;
    const std::optional<std::string> folder = GetFolderOfAlbum(name);
    if (!folder) return AlbumNameResult::kFailed;
    // Names that differ in case only would be one folder on other systems.
    for (const std::string& other : GetAlbumNames()) {
        if (EqualsIgnoringCase(other, name)) return AlbumNameResult::kNameTaken;
    }
    if (mkdir(folder->c_str(), 0777) == 0) return AlbumNameResult::kDone;
    // The loop above sees only folders, and another run may have made this one since, so `mkdir`
    // has the last word on whether the name is free.
    return errno == EEXIST ? AlbumNameResult::kNameTaken : AlbumNameResult::kFailed;
}

const std::string& GetCurrentAlbumName() {
    if (gCurrentAlbumName.empty()) {
        if (const auto layout = ReadLightTableLayout()) gCurrentAlbumName = layout->albumName;
    }
    return gCurrentAlbumName;
}

void SetCurrentAlbumName(const std::string& name) { gCurrentAlbumName = name; }

const std::string& EnsureCurrentAlbum() {
    // The call also fills `gCurrentAlbumName`, which is why that can be returned directly.
    if (IsAlbumFolder(GetCurrentAlbumName())) return gCurrentAlbumName;
    const std::vector<std::string> albums = GetAlbumNames();
    // Cleared before a new album is tried, so that a failure leaves no name of a folder that is
    // gone.
    gCurrentAlbumName = albums.empty() ? std::string() : albums.front();
    if (albums.empty()) {
        const std::string name = ProposeAlbumName();
        if (CreateAlbum(name) == AlbumNameResult::kDone) gCurrentAlbumName = name;
    }
    return gCurrentAlbumName;
}

bool AreAlbumsGone() {
    if (!CreateAlbumsFolder()) return true;
    const auto last = ReadLightTableLayout();
    // Without a stored album name nothing counts as lost, as on a first start.
    return last && !last->albumName.empty() && GetAlbumNames().empty();
}

bool IsPathInAlbums(const std::string& path) {
    return GetAlbumNameOfFolder(RemovePathFileName(path)).has_value();
}

}  // namespace qm
