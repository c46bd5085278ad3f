#include "windows/lighttable/dropped_pictures.h"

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

std::vector<DroppedPicture> ListDropped(const std::vector<ListedPicture>& dropped) {
    std::vector<DroppedPicture> pictures;
    LinkFollower links;
    const auto add = [&](const ListedPicture& picture, const std::string& folder,
                         const FolderEntry& file) {
        if (!IsPicture(folder, file)) return;
        DroppedPicture& added = pictures.emplace_back();
        added.listed = picture;
        added.file = links.Follow(picture.path, file.status);
        added.comment = GetImageCaption(picture.path);
        if (IsOnRemovableVolume(added.file)) added.cardFile = MarkOf(file.status);
    };
    for (const ListedPicture& item : dropped) {
        const std::optional<FileStatus> status = GetFileStatus(item.path);
        if (!status) continue;
        if (!status->isFolder) {
            add(item, SplitPath(item.path).folder, {ExtractPathFileName(item.path), *status});
            continue;
        }
        const std::string folder = item.path + "/";
        for (const FolderEntry& file : ListFolder(folder))
            add({.path = folder + file.name}, folder, file);
    }
    return pictures;
}

}  // namespace qm
