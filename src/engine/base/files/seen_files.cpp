#include "engine/base/files/seen_files.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <optional>

#include "platform/base/files.h"

namespace qm {

FileMark MarkOf(const FileStatus& status) { return {status.size, status.modified}; }

FileMark GetFileMark(const std::string& path) {
    return MarkOf(GetFileStatus(path).value_or(FileStatus()));
}

FileMark GetMarkBeforeListing(const std::string& folder) {
    const FileMark mark = GetFileMark(folder);
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const int64_t age = std::chrono::nanoseconds(now).count() - mark.modified;
    return std::abs(age) <= kRoughTime ? FileMark{.size = -1} : mark;
}

bool HasFileChanged(const std::string& path, const FileMark& before) {
    const std::optional<FileStatus> now = GetFileStatus(path);
    return now && MarkOf(*now) != before;
}

bool MayBeSameFile(const FileMark& before, const FileMark& now, int64_t tolerance) {
    // Memory cards know the time of day without its zone, so all times move with the clock.
    constexpr int64_t kQuarterOfAnHour = int64_t{900} * 1'000'000'000;
    const int64_t difference = std::abs(now.modified - before.modified);
    const int64_t rest = difference % kQuarterOfAnHour;
    // Turning a picture without loss changes the size alone.
    return difference == 0 ||
           (now.size == before.size && std::min(rest, kQuarterOfAnHour - rest) <= tolerance);
}

bool IsMarkedFileThere(const std::string& path, const std::optional<FileMark>& mark) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    return status && (!mark || MayBeSameFile(*mark, MarkOf(*status)));
}

std::vector<SeenFiles::File> SeenFiles::Look(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status) return {};
    if (!status->isFolder) return {{path, MarkOf(*status)}};
    if (status->isLink) return {{path, {}}};
    std::vector<File> files;
    WalkFolder(path + "/", 0, [&](const std::string& folder, const FolderEntry& entry) {
        if (!entry.status.isFolder) files.push_back({folder + entry.name, MarkOf(entry.status)});
        return Walk::Continue;
    });
    return files;
}

SeenFiles::SeenFiles(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) m_files[path] = Look(path);
}

bool SeenFiles::IsSame(const std::string& path) const {
    const auto seen = m_files.find(path);
    if (seen == m_files.end()) return false;
    const std::vector<File> now = Look(path);
    if (now.empty()) return seen->second.empty() && GetFileStatus(path);
    return std::ranges::any_of(
        now, [&](const File& file) { return std::ranges::count(seen->second, file) > 0; });
}

}  // namespace qm
