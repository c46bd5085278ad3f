// Frame sets out of the preferences of another installation. Their frames name masks, films and
// motives of that one by name or number, which are others here, so these come along.
#pragma once

#include <optional>
#include <string>

#include "engine/settings/resource_file.h"

namespace qm {

// Copies every sound set of the type out of another store file, which stays as it is. Sets whose
// name is taken get their new id behind it. Answers how many, nothing when the file is no store or
// the sets couldn't be saved.
std::optional<int> ImportFrameSets(ResourceFile& store, FourCharCode type, const std::string& path);

}  // namespace qm
