#include "platform/base/volumes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>
#include <sstream>

namespace qm {
namespace {

std::mutex gLock;
std::optional<std::vector<std::string>> gPreparedVolumes;

// The system writes blanks and the like as "\040".
std::string DecodeMountPoint(const std::string& text) {
    std::string path;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 3 < text.size()) {
            path += static_cast<char>((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 +
                                      (text[i + 3] - '0'));
            i += 3;
        } else {
            path += text[i];
        }
    }
    return path;
}

}  // namespace

std::vector<std::string> ListRemovableVolumes() {
    {
        const std::scoped_lock lock(gLock);
        if (gPreparedVolumes) return *gPreparedVolumes;
    }
    std::vector<std::string> volumes;
    std::ifstream mounts("/proc/self/mounts");
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream fields(line);
        std::string device, folder;
        fields >> device >> folder;
        folder = DecodeMountPoint(folder);
        if (folder.starts_with("/media/") || folder.starts_with("/run/media/")) {
            volumes.push_back(folder + "/");
        }
    }
    std::ranges::sort(volumes);
    // One may be mounted over another.
    volumes.erase(std::unique(volumes.begin(), volumes.end()), volumes.end());
    return volumes;
}

bool IsOnRemovableVolume(const std::string& path) {
    std::error_code error;
    const std::string real = std::filesystem::weakly_canonical(path, error).string() + "/";
    return std::ranges::any_of(ListRemovableVolumes(), [&](const std::string& volume) {
        return real.starts_with(volume);
    });
}

void test::UseRemovableVolumes(std::vector<std::string> folders) {
    const std::scoped_lock lock(gLock);
    gPreparedVolumes = std::move(folders);
}

}  // namespace qm
