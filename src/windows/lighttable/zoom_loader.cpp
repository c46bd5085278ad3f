#include "windows/lighttable/zoom_loader.h"

#include <exception>
#include <utility>

#include "engine/color/profile_folders.h"

namespace qm {

ZoomLoader::ZoomLoader(std::shared_ptr<WindowTasks> tasks, std::function<void()> changed)
    : m_tasks(std::move(tasks)), m_changed(std::move(changed)) {}

void ZoomLoader::Load(const std::string& path) {
    if (path == m_path) return;
    Stop();
    m_path = path;
    m_percent = 0;
    const uint64_t run = ++m_run;
    m_thread = std::jthread([this, path, run, monitor = GetMonitorProfile(),
                             tasks = m_tasks](const std::stop_token& stop) {
        int last = 0;
        const auto report = [&](double done) {
            constexpr int kStep = 5;
            const int percent = static_cast<int>(done * 100);
            if (percent >= last + kStep) {
                last = percent;
                tasks->Post([this, run, percent] {
                    if (run != m_run || m_percent < 0) return;
                    m_percent = percent;
                    m_changed();
                });
            }
            return !stop.stop_requested();
        };
        std::shared_ptr<const ZoomImage> image;
        try {
            image = ZoomImage::Read(path, monitor, report);
        } catch (const std::exception&) {
            // Damaged or too large for the memory: there is only its thumbnail.
        }
        tasks->Post([this, run, image] {
            if (run != m_run) return;
            m_percent = -1;
            m_image = image;
            m_changed();
        });
    });
}

void ZoomLoader::Stop() {
    ++m_run;
    m_percent = -1;
    m_path.clear();
    m_image = nullptr;
    m_thread = {};  // asks it to stop and waits
}

std::shared_ptr<const ZoomImage> ZoomLoader::Get(const std::string& path) const {
    return path == m_path ? m_image : nullptr;
}

}  // namespace qm
