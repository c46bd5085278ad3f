#include "engine/base/text/name_lists.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

template <class Item, class Test>
int FindPosition(const std::vector<Item>& list, Test test) {
    const auto found = std::find_if(list.begin(), list.end(), test);
    return found == list.end() ? 0 : static_cast<int>(found - list.begin()) + 1;
}

int FindNameInList(const std::vector<std::string>& list, std::string_view name) {
    return FindPosition(list, [&](const std::string& item) { return item == name; });
}

}  // namespace

int FindNamePrefixInList(const std::vector<std::string>& list, std::string_view text) {
    return FindPosition(list, [&](const std::string& item) { return text.starts_with(item); });
}

std::vector<std::string> MergeNameLists(const std::vector<std::string>& a,
                                        const std::vector<std::string>& b) {
    std::vector<std::string> merged;
    for (const std::vector<std::string>* list : {&a, &b}) {
        for (const std::string& name : *list) {
            if (!FindNameInList(merged, name)) merged.push_back(name);
        }
    }
    std::reverse(merged.begin(), merged.end());
    return merged;
}

std::vector<std::string> SplitStringResource(int stringId) {
    std::string rest = LoadString(stringId);
    std::vector<std::string> pieces;
    if (rest.empty()) return pieces;
    for (size_t end; (end = rest.find(';')) != std::string::npos; rest.erase(0, end + 1)) {
        pieces.push_back(rest.substr(0, end));
    }
    pieces.push_back(rest);
    return pieces;
}

int FindPathByFileName(const std::vector<NamedPath>& list, std::string_view fileName) {
    return FindPosition(list, [&](const NamedPath& item) {
        return EqualsIgnoringCase(ExtractPathFileName(item.path), fileName);
    });
}

int FindPathIndex(const std::vector<NamedPath>& list, std::string_view path) {
    return FindPosition(list, [&](const NamedPath& item) { return item.path == path; });
}

}  // namespace qm
