// Reads the picture that a person looks at closely, on a thread of its own.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "engine/lighttable/zoom_image.h"
#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

class ZoomLoader {
 public:
    // `changed` is called on the window's thread while more is read and when all is there.
    ZoomLoader(std::shared_ptr<WindowTasks> tasks, std::function<void()> changed);
    ~ZoomLoader() { Stop(); }

    // In place of any other picture. Does nothing for the one that is there or on its way.
    void Load(const std::string& path);
    void Stop();
    // Null until it is ready, and for files that can't be read.
    std::shared_ptr<const ZoomImage> Get(const std::string& path) const;
    // Of the picture that is being read, 0 to 100; -1 when there is none.
    int GetPercent() const { return m_percent; }

 private:
    std::shared_ptr<WindowTasks> m_tasks;
    std::function<void()> m_changed;
    std::string m_path;
    std::shared_ptr<const ZoomImage> m_image;
    int m_percent = -1;
    uint64_t m_run = 0;  // results of earlier ones don't count
    std::jthread m_thread;
};

}  // namespace qm
