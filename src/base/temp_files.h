// The private folder of this session for files that nobody needs after it. Only this user can look
// into it, and it goes when the program ends.
#pragma once

#include <optional>
#include <string>

namespace qm {

// Path with its closing "/". Made on the first call, and again when someone removed it. Nothing
// when no folder for temporary files can be written.
std::optional<std::string> SessionTempFolder();

// Where that folder is made: a folder for large files, with its closing "/".
std::string GetDefaultTempParent();
// Files that are there already stay. A folder that can't be written doesn't count.
void SetTempParent(const std::string& folder);

// A path in that folder that no other call was given; no file is there yet.
std::optional<std::string> MakeTempFilePath(const std::string& extension = {});

}  // namespace qm
