// The private folder of this session for files that nobody needs after it. Only this user can look
// into it, and it goes when the program ends.
#pragma once

#include <optional>
#include <string>

#include "platform/base/files.h"

namespace qm {

// Path with its closing "/". Made on the first call, and again when someone removed it. Nothing
// when no folder for temporary files can be written.
std::optional<std::string> EnsureTempFolder();

// Makes an empty folder in `parent` (with its closing "/") that only this user can look into, and
// removes those that killed programs have left there. It counts as in use as long as `lock` lives.
// Answers its path without a closing "/", empty when it can't be made.
std::string MakePrivateFolder(const std::string& parent, FileHandle& lock);

// Where that folder is made: a folder for large files, with its closing "/".
std::string GetDefaultTempParent();
// Files that are there already stay. A folder that can't be written doesn't count.
void SetTempParent(const std::string& folder);

}  // namespace qm
