// Messages that name files.
#pragma once

#include <string>
#include <vector>

namespace qm {

// A text and the names of the files that it is about, each on its own line.
std::string TextWithFileNames(int textId, const std::vector<std::string>& paths);

}  // namespace qm
