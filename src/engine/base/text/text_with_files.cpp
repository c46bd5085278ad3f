#include "engine/base/text/text_with_files.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {

std::string ListFiles(const std::vector<std::string>& files) {
    constexpr size_t kMostFiles = 12;  // more would leave the screen
    std::string text;
    for (size_t i = 0; i < std::min(files.size(), kMostFiles); ++i) text += "\n" + files[i];
    if (files.size() > kMostFiles) text += "\n... (" + std::to_string(files.size()) + ")";
    return text;
}

std::string TextWithFileNames(int textId, const std::vector<std::string>& paths) {
    std::vector<std::string> names;
    for (const std::string& path : paths) names.push_back(ExtractPathFileName(path));
    std::string text = LoadString(textId);
    const size_t question = std::min(text.rfind("\n\n"), text.size());
    return text.insert(question, "\n" + ListFiles(names));
}

}  // namespace qm
