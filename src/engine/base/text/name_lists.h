// Lists of names and of files with a name to show, as combo boxes and menus use them: profiles,
// presets, texts of the string table. Positions count from 1, and 0 means "not there".
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace qm {

// The first name with which `text` begins.
int FindNamePrefixInList(const std::vector<std::string>& list, std::string_view text);
// Each name once; the one that appears last stands first.
std::vector<std::string> MergeNameLists(const std::vector<std::string>& a,
                                        const std::vector<std::string>& b);
// A text of the string table, taken apart at each ";". Empty pieces are names too.
std::vector<std::string> SplitStringResource(int stringId);

struct NamedPath {
    std::string displayName;
    std::string path;
};
// By the file's name, without regard to upper and lower case.
int FindPathByFileName(const std::vector<NamedPath>& list, std::string_view fileName);
int FindPathIndex(const std::vector<NamedPath>& list, std::string_view path);

}  // namespace qm
