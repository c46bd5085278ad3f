/*
 * Decides which entries of a folder listing are pictures, and builds the counts and lists from
 * that one test. IsPicture is the base: counting and listing go by it, and IsOtherRecording only
 * takes files that it turns down. Links are judged by the file they lead to, but a ListedFile
 * keeps the name of the link, so GetListedFilePath has to resolve it again. Nothing is kept
 * between calls; the folder is listed anew each time.
 */
#include "engine/formats/picture_folder.h"

#include <algorithm>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/name_order.h"
#include "engine/formats/file_kinds.h"
#include "engine/raw/identify.h"

namespace qm {
namespace {

// What a file is sorted by: the smallest comes first.
struct SortKey {
    // Members are compared in the order of their declaration, so moving one changes the sorting.
    int64_t number = 0;
    std::wstring extension, name;
    auto operator<=>(const SortKey&) const = default;
};

SortKey MakeSortKey(const ListedFile& file, FileOrder order) {
    switch (order) {
        case FileOrder::kSize:
            // Negated because smaller keys come first: 500 bytes give -500 and stand before 200
            // bytes with -200.
            return {-file.mark.size, {}, {}};
        case FileOrder::kTime:
            return {-file.mark.modified, {}, {}};
        case FileOrder::kExtension: {
            const PathPieces pieces = SplitPath(file.name);
            return {0, MakeNameKey(pieces.extension), MakeNameKey(pieces.name)};
        }
        case FileOrder::kName:
            break;
    }
    return {0, {}, MakeNameKey(file.name)};
}

}  // namespace

bool IsPicture(const std::string& folder, const FolderEntry& entry) {
    if (!entry.status.isRegularFile || entry.name.starts_with('.')) return false;
    std::string path = folder + entry.name;
    // A link that can't be resolved leaves an empty path and is no picture. Otherwise the
    // extension of the target counts, not that of the link.
    if (entry.status.isLink) path = ResolveShellLink(path).value_or("");
    if (path.empty()) return false;
    // Some cameras write raw files without an extension.
    return SplitPath(path).extension.empty() ? IsCameraRawFile(path) : IsSupportedImageFile(path);
}

bool IsOtherRecording(const std::string& folder, const FolderEntry& entry) {
    // Whatever kinds future cameras write, they are larger than the notes that cameras keep for
    // themselves.
    constexpr int64_t kLargestNote = 256 * 1024;
    return entry.status.isRegularFile && !entry.name.starts_with('.') &&
           !IsPicture(folder, entry) &&
           (entry.status.size > kLargestNote || ImageFileKindByName(entry.name) != FileKind::kNone);
}

std::vector<std::string> ListLeftOut(const std::string& folder) {
    std::vector<std::string> found;
    for (const FolderEntry& entry : ListFolder(folder)) {
        const std::string path = folder + entry.name;
        const bool isFullFolder =
            entry.status.isFolder && !entry.name.starts_with('.') && !ListFolder(path).empty();
        if (isFullFolder || IsOtherRecording(folder, entry)) found.push_back(path);
    }
    return found;
}

int CountSupportedFiles(const std::string& folder) {
    return static_cast<int>(std::ranges::count_if(
        ListFolder(folder), [&](const FolderEntry& entry) { return IsPicture(folder, entry); }));
}

std::vector<ListedFile> ListSupportedFiles(const std::string& folder, size_t most) {
    std::vector<ListedFile> files;
    for (const FolderEntry& entry : ListFolder(folder)) {
        // The limit cuts the listing as ListFolder delivers it; only the files kept are sorted.
        if (files.size() == most) break;
        if (IsPicture(folder, entry)) files.push_back({entry.name, MarkOf(entry.status)});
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
    std::vector<std::pair<SortKey, size_t>> places;
    places.reserve(files.size());
    for (const ListedFile& file : files)
        places.emplace_back(MakeSortKey(file, order), places.size());
    // The place breaks ties, so files with equal keys keep their order. Each place occurs once, so
    // no file is moved from twice.
    std::ranges::sort(places);
    std::vector<ListedFile> sorted;
    sorted.reserve(files.size());
    for (const auto& [key, place] : places) sorted.push_back(std::move(files[place]));
    files = std::move(sorted);
}

}  // namespace qm
