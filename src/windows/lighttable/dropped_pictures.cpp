#include "windows/lighttable/dropped_pictures.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/album_file.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

// Follows links as `ResolveShellLink` does. Thousands of files of one folder are told apart
// quickly.
class LinkFollower {
 public:
    std::string Follow(const std::string& path, const FileStatus& status) {
        if (status.isLink) return ResolveShellLink(path).value_or(path);
        const std::string folder = SplitPath(path).folder;
        const auto [known, isNew] = m_folders.try_emplace(folder);
        if (isNew) known->second = ResolveShellLink(folder).value_or(RemovePathFileName(path));
        return (known->second == "/" ? "" : known->second) + path.substr(folder.size() - 1);
    }

 private:
    std::map<std::string, std::string> m_folders;
};

}  // namespace

DroppedPictures ListDropped(const std::vector<ListedPicture>& dropped) {
    DroppedPictures found;
    LinkFollower links;
    const auto add = [&](const ListedPicture& picture, const std::string& folder,
                         const FolderEntry& file) {
        if (!IsPicture(folder, file)) return false;
        DroppedPicture& added = found.taken.emplace_back();
        added.listed = picture;
        added.file = links.Follow(picture.path, file.status);
        added.comment = GetImageCaption(picture.path);
        if (IsOnRemovableVolume(added.file)) added.cardFile = MarkOf(file.status);
        return true;
    };
    std::map<std::string, int> fromCards;  // pictures of each folder
    for (const ListedPicture& item : dropped) {
        const std::optional<FileStatus> status = GetFileStatus(item.path);
        if (!status) continue;
        if (!status->isFolder) {
            const std::string folder = SplitPath(item.path).folder;
            if (!add(item, folder, {ExtractPathFileName(item.path), *status})) {
                found.leftOut.push_back(item.path);
            } else if (found.taken.back().cardFile) {
                ++fromCards[folder];
            }
            continue;
        }
        const std::string folder = item.path + "/";
        for (const FolderEntry& file : ListFolder(folder))
            add({.path = folder + file.name}, folder, file);
        std::ranges::move(ListLeftOut(folder), std::back_inserter(found.leftOut));
    }
    // Who takes all pictures of a card may empty it, and the light table shows no films.
    for (const auto& [folder, count] : fromCards) {
        if (count < CountSupportedFiles(folder)) continue;
        for (const FolderEntry& file : ListFolder(folder)) {
            if (IsOtherRecording(folder, file)) found.leftOut.push_back(folder + file.name);
        }
    }
    return found;
}

}  // namespace qm
