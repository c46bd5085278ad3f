#include "engine/batch/photographs.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/files/name_spelling.h"
#include "platform/base/files.h"

namespace qm {

std::string GetPhotographKey(const std::string& file) {
    const PathPieces pieces = SplitPath(file);
    return pieces.folder + ToUpperAscii(pieces.name);
}

bool IsFreeForAll(const PhotographFiles& photograph, const std::string& path) {
    const PathPieces pieces = SplitPath(path);
    return std::ranges::none_of(photograph.waiting, [&](const std::string& file) {
        const std::string other = pieces.folder + pieces.name + SplitPath(file).extension;
        return other != file && GetFileStatus(other) && !IsOtherSpelling(other, file);
    });
}

PhotographFiles& Photographs::Of(const std::string& file) {
    return m_photographs[GetPhotographKey(file)];
}

void Photographs::Leave(const std::string& file, const std::string& path) {
    PhotographFiles& photograph = Of(file);
    std::erase(photograph.waiting, file);
    if (!path.empty()) photograph.newName = SplitPath(path).name;
    // Another memory card may bring another photograph of this name later.
    if (photograph.waiting.empty()) m_photographs.erase(GetPhotographKey(file));
}

bool Photographs::IsKeptForOthers(const std::string& file, const std::string& name) const {
    const std::string own = GetPhotographKey(file), wanted = SplitPath(name).name;
    return std::ranges::any_of(m_photographs, [&](const auto& photograph) {
        return photograph.first != own && EqualsIgnoringCase(photograph.second.newName, wanted);
    });
}

}  // namespace qm
