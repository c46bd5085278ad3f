#include "engine/base/text/text_with_files.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "platform/base/string_table.h"

namespace qm {

std::string TextWithFileNames(int textId, const std::vector<std::string>& paths) {
    constexpr size_t kMostNames = 12;  // more would leave the screen
    std::string text = LoadString(textId) + "\n";
    for (size_t i = 0; i < std::min(paths.size(), kMostNames); ++i) {
        text += "\n" + ExtractPathFileName(paths[i]);
    }
    if (paths.size() > kMostNames) text += "\n... (" + std::to_string(paths.size()) + ")";
    return text;
}

}  // namespace qm
