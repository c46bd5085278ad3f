// Messages that name files.
#pragma once

#include <string>
#include <vector>

namespace qm {

// Names or paths, each on a line of its own below what stands before it. Of many only the first.
std::string ListFiles(const std::vector<std::string>& files);
// A text and the names of the files that it is about, each on its own line. They stand before its
// last paragraph, which asks what to do.
std::string TextWithFileNames(int textId, const std::vector<std::string>& paths);

}  // namespace qm
