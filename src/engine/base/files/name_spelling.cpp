#include "engine/base/files/name_spelling.h"

#include <algorithm>

#include "engine/base/files/file_names.h"

namespace qm {

bool IsOtherSpelling(const std::string& a, const std::string& b) {
    const PathPieces pieces = SplitPath(a);
    const std::string name = ExtractPathFileName(a), other = ExtractPathFileName(b);
    const std::optional<FileStatus> first = GetFileStatus(a), second = GetFileStatus(b);
    if (a == b || !first || !second || first->inode != second->inode ||
        first->device != second->device || SplitPath(b).folder != pieces.folder) {
        return false;
    }
    return std::ranges::count_if(ListFolder(pieces.folder), [&](const FolderEntry& entry) {
               return entry.name == name || entry.name == other;
           }) < 2;
}

RenameResult ChangeSpelling(const std::string& from, const std::string& to) {
    const PathPieces pieces = SplitPath(to);
    std::string between = pieces.folder + "_" + ExtractPathFileName(to);
    while (GetFileStatus(between)) between.insert(pieces.folder.size(), "_");
    const RenameResult result = RenameWithoutReplacing(from, between);
    if (result != RenameResult::Done) return result;
    const RenameResult renamed = RenameWithoutReplacing(between, to);
    if (renamed != RenameResult::Done) RenameWithoutReplacing(between, from);
    return renamed;
}

}  // namespace qm
