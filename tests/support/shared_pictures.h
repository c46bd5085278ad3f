// Real pictures of other people, which don't belong to the repository: they may stand in
// ../shared/data/ beside it. Tests that need them are skipped where they are absent.
#pragma once

#include <filesystem>
#include <string>

#include "platform/base/string_table.h"

namespace qm::test {

// `folder` is one of those in ../shared/data/. Ask `exists` before using it.
inline std::filesystem::path SharedPictures(const std::string& folder) {
    std::error_code error;
    const std::filesystem::path resources = std::filesystem::canonical(ResourceFolder(), error);
    return resources.parent_path().parent_path() / "shared" / "data" / folder;
}

}  // namespace qm::test
