#include "engine/base/text/text_table.h"

#include <fstream>

#include "platform/base/string_table.h"

namespace qm {

std::vector<std::string> SplitText(std::string_view text, char separator) {
    std::vector<std::string> parts;
    size_t start = 0;
    for (size_t end; (end = text.find(separator, start)) != text.npos; start = end + 1) {
        parts.emplace_back(text.substr(start, end - start));
    }
    parts.emplace_back(text.substr(start));
    return parts;
}

std::vector<std::vector<std::string>> ReadTextTable(const std::string& name, size_t cells) {
    std::vector<std::vector<std::string>> rows;
    std::ifstream file(ResourceFolder() + "/" + name);
    for (std::string line; std::getline(file, line);) {
        if (line.empty() || line[0] == '#') continue;
        std::vector<std::string> row = SplitText(line, '\t');
        if (row.size() >= cells) rows.push_back(std::move(row));
    }
    return rows;
}

}  // namespace qm
