#include "engine/formats/picture_folder.h"

#include <algorithm>
#include <utility>

#include "engine/base/file_names.h"
#include "engine/base/name_order.h"
#include "engine/base/system_folders.h"
#include "engine/formats/file_kinds.h"
#include "engine/raw/identify.h"

namespace qm {
namespace {

bool ComesFirst(const ListedFile& a, const ListedFile& b, FileOrder order) {
    switch (order) {
        case FileOrder::kSize:
            return a.size > b.size;
        case FileOrder::kTime:
            return a.modified > b.modified;
        case FileOrder::kExtension: {
            const PathPieces first = SplitPath(a.name), second = SplitPath(b.name);
            const int extension = CompareNames(first.extension, second.extension);
            return extension != 0 ? extension < 0 : CompareNames(first.name, second.name) < 0;
        }
        case FileOrder::kName:
            break;
    }
    return CompareNames(a.name, b.name) < 0;
}

}  // namespace

bool IsPicture(const std::string& folder, const FolderEntry& entry) {
    if (!entry.status.isRegularFile || entry.name.starts_with('.')) return false;
    std::string path = folder + entry.name;
    if (entry.status.isLink) path = ResolveShellLink(path).value_or("");
    if (path.empty()) return false;
    // Some cameras write raw files without an extension.
    return SplitPath(path).extension.empty() ? IsCameraRawFile(path) : IsSupportedImageFile(path);
}

int CountSupportedFiles(const std::string& folder) {
    return static_cast<int>(std::ranges::count_if(
        ListFolder(folder), [&](const FolderEntry& entry) { return IsPicture(folder, entry); }));
}

std::vector<ListedFile> ListSupportedFiles(const std::string& folder, size_t most) {
    std::vector<ListedFile> files;
    for (const FolderEntry& entry : ListFolder(folder)) {
        if (files.size() == most) break;
        if (IsPicture(folder, entry)) {
            files.push_back({entry.name, entry.status.modified, entry.status.size});
        }
    }
    SortFileList(files, FileOrder::kName);
    return files;
}

std::string GetListedFilePath(const std::string& folder, const ListedFile& file) {
    const std::string path = folder + file.name;
    const auto status = GetFileStatus(path);
    return status && status->isLink ? ResolveShellLink(path).value_or(path) : path;
}

void SortFileList(std::vector<ListedFile>& files, FileOrder order) {
    std::ranges::stable_sort(files, [order](const ListedFile& a, const ListedFile& b) {
        return ComesFirst(a, b, order);
    });
}

}  // namespace qm
