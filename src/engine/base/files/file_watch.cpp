#include "engine/base/files/file_watch.h"

#include <algorithm>

namespace qm {

bool FileWatch::HaveChanged(const std::map<std::string, FileMark>& seen) {
    using std::chrono::seconds;
    if (m_look.valid())
        return m_look.wait_for(seconds(0)) == std::future_status::ready && m_look.get();
    const auto now = std::chrono::steady_clock::now();
    if (now < m_nextLook) return false;
    m_nextLook = now + seconds(1);
    m_look = std::async(std::launch::async, [seen] {
        return std::ranges::any_of(
            seen, [](const auto& file) { return GetFileMark(file.first) != file.second; });
    });
    return false;
}

}  // namespace qm
