#include "windows/lighttable/delete_pictures.h"

#include <unistd.h>

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/companion_files.h"
#include "engine/formats/file_cache.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/source/current_image.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/notices/trash.h"

namespace qm {
namespace {

// Texts.
constexpr int kDeleteFiles = 7039, kDeleteAlbum = 7040, kDeleteOpenImage = 7047;
constexpr int kFilesInFolder = 62602, kOthersMayRead = 62823;

std::string DescribeFiles(size_t count, const std::string& folder) {
    return FillText(LoadString(kFilesInFolder),
                    {ExtractPathFileName(folder), std::to_string(count)});
}

// All that goes with the folder, but for what the program itself keeps there.
std::string DescribeFilesBelow(const std::string& folder) {
    size_t files = 0;
    WalkFolder(folder + "/", 0, [&](const std::string&, const FolderEntry& entry) {
        files += !entry.status.isFolder && entry.name != kAlbumFileName &&
                 !entry.name.starts_with(kThumbnailCacheBegin);
        return Walk::Continue;
    });
    return DescribeFiles(files, folder);
}

bool Ask(HWND owner, const std::string& text) {
    return Confirm(owner, text);
}

std::string FilesQuestion(const std::vector<std::string>& pictures) {
    constexpr size_t kMostFolders = 8;
    std::map<std::string, size_t> counts;
    for (const std::string& picture : pictures) ++counts[RemovePathFileName(picture)];
    std::string text = LoadString(kDeleteFiles) + "\n";
    for (const auto& [folder, count] : counts) text += "\n" + DescribeFiles(count, folder);
    if (counts.size() <= kMostFolders) return text;
    return LoadString(kDeleteFiles) + "\n\n" + std::to_string(pictures.size());
}

// The next one, else the one before; empty when it is the only one.
std::string FindNeighbour(const std::vector<std::string>& names, const std::string& name) {
    const auto found = std::ranges::find(names, name);
    if (found == names.end() || names.size() < 2) return "";
    return found + 1 != names.end() ? *(found + 1) : *(found - 1);
}

// What goes together with a picture, found while it is there.
struct Belongings {
    std::optional<std::string> companion;
    std::string convertedCopy;  // empty: none
};

}  // namespace

std::vector<std::string> DeletePictures(HWND owner, const std::vector<std::string>& pictures,
                                        const std::vector<std::string>& unreadable) {
    const SeenFiles seen(pictures);
    // It may have been opened by a link.
    const auto open = std::ranges::find_if(pictures, [](const std::string& path) {
        return AreSameFile(path, gCurrentImage.path);
    });
    if (open != pictures.end() && !Ask(owner, TextWithFileNames(kDeleteOpenImage, {*open})))
        return {};
    const std::string named =
        unreadable.empty() ? "" : "\n\n" + TextWithFileNames(kOthersMayRead, unreadable);
    if (pictures.empty() || !Ask(owner, FilesQuestion(pictures) + named)) return {};
    std::vector<std::string> chosen = pictures;
    std::map<std::string, Belongings> belongings;
    for (const std::string& picture : chosen) {
        belongings[picture] = {FindCompanion(picture),
                               CacheSourceFile(picture, CacheRequest::LookUp).path};
    }
    const std::vector<std::string> kept = MoveFilesToTrash(owner, chosen, seen);
    std::erase_if(chosen, [&](const std::string& picture) {
        return std::ranges::find(kept, picture) != kept.end();
    });
    std::set<std::string> companions;
    for (const std::string& picture : chosen) {
        const Belongings& own = belongings[picture];
        if (!own.convertedCopy.empty()) unlink(own.convertedCopy.c_str());
        if (own.companion && GetFileStatus(*own.companion)) companions.insert(*own.companion);
    }
    if (!companions.empty()) MoveFilesToTrash(owner, {companions.begin(), companions.end()});
    RemoveCachedThumbnails(chosen);
    return chosen;
}

bool AskToDeleteFolder(HWND owner, const std::string& folder) {
    constexpr int kDeleteFolder = 7049;
    return Ask(owner, LoadString(kDeleteFolder) + "\n\n" + DescribeFilesBelow(folder));
}

bool DeleteAlbum(HWND owner, const std::string& name) {
    const std::optional<std::string> folder = GetFolderOfAlbum(name);
    if (!folder || !GetFileStatus(*folder)) return false;
    const std::string path = RemovePathFileName(*folder);
    const std::string question = LoadString(kDeleteAlbum) + "\n\n" + DescribeFilesBelow(path);
    const std::string neighbour = FindNeighbour(GetAlbumNames(), name);
    const SeenFiles seen({path});
    if (!Ask(owner, question)) return false;
    if (!MoveFilesToTrash(owner, {path}, seen).empty()) return false;
    if (GetCurrentAlbumName() == name) {
        SetCurrentAlbumName(neighbour);
        EnsureCurrentAlbum();
    }
    return true;
}

}  // namespace qm
