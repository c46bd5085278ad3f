#include "engine/base/files/module_resources.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/text/number_text.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr size_t kNameSize = 256;

std::string TypeFolder(std::string_view type) {
    return ResourceFolder() + "/data/" + std::string(type) + "/";
}

// Numbers of all resources of a type, in rising order.
std::vector<int> ListModuleResources(std::string_view type) {
    std::vector<int> ids;
    for (const FolderEntry& entry : ListFolder(TypeFolder(type))) {
        const PathPieces pieces = SplitPath(entry.name);
        const std::optional<int64_t> id = ParseInteger(pieces.name);
        if (id && pieces.extension == ".bin") ids.push_back(static_cast<int>(*id));
    }
    std::sort(ids.begin(), ids.end());
    return ids;
}

std::optional<std::vector<uint8_t>> LoadModuleResource(std::string_view type, int id) {
    return ReadWholeFile(TypeFolder(type) + std::to_string(id) + ".bin");
}

std::optional<NamedResource> LoadNamedResource(std::string_view type, int id) {
    const std::optional<std::vector<uint8_t>> bytes = LoadModuleResource(type, id);
    return bytes ? ParseNamedResource(*bytes) : std::nullopt;
}

}  // namespace

std::optional<NamedResource> ParseNamedResource(const std::vector<uint8_t>& bytes) {
    if (bytes.size() < kNameSize) return std::nullopt;
    const auto data = bytes.begin() + kNameSize;
    const auto end = std::find(bytes.begin(), data, 0);
    if (end == data) return std::nullopt;
    return NamedResource{std::string(bytes.begin(), end), std::vector<uint8_t>(data, bytes.end())};
}

std::optional<int> FindModuleResourceByName(std::string_view type, std::string_view name) {
    for (const int id : ListModuleResources(type)) {
        const std::optional<NamedResource> resource = LoadNamedResource(type, id);
        if (resource && resource->name == name) return id;
    }
    return std::nullopt;
}

}  // namespace qm
