// Tables of facts that stand in text files below resources/: a line for each row, cells divided by
// tabs; lines that begin with "#" are comments.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace qm {

std::vector<std::string> SplitText(std::string_view text, char separator);
// `name` is a path below resources/. Rows with less than so many cells are left out.
std::vector<std::vector<std::string>> ReadTextTable(const std::string& name, size_t cells = 1);

}  // namespace qm
