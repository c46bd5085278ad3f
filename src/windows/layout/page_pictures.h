// The small pictures that the page view shows in its frames, in the colours of the monitor or as
// the printer will print them. They are read on other threads, those of the current page first.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "engine/base/files/file_watch.h"
#include "engine/layout/page_layout.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "platform/gdi.h"
#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

struct PictureColors {
    std::string defaultProfile;  // path, for pictures that have none
    std::string printerProfile;  // path; empty: as they are
    int intent = 0;
    // The soft proof's, whose colours the printer imitates; empty while that is off. Then the
    // intent above is the one from there to the printer.
    std::string processProfile;
    int processIntent = 0;
    bool operator==(const PictureColors&) const = default;
};

class PagePictures {
 public:
    // `arrived` runs on the thread of the window whose tasks these are.
    PagePictures(std::shared_ptr<WindowTasks> tasks, std::function<void()> arrived);
    ~PagePictures();
    PagePictures(const PagePictures&) = delete;
    PagePictures& operator=(const PagePictures&) = delete;

    // As the picture lies in its file. Null while it is read, and for one that can't be.
    HBITMAP Find(const std::string& path) const;
    bool HasFailed(const std::string& path) const;
    // Reads what the layout shows and isn't there yet.
    void Want(const PageLayout& layout);
    void SetColors(const PictureColors& colors);  // reads everything anew if they differ
    // To be asked again and again: whether any file isn't as it was when it was read, or is another
    // one by now.
    bool HaveFilesChanged();
    bool ForgetChanged();  // reads these anew at the next `Want`; answers whether there are any

 private:
    struct Entry {
        HBITMAP bitmap;
        bool hasFailed = false;
        FileMark file;
    };
    void Take(const std::string& path, const PictureColors& colors, const PackedDib* picture);
    void Clear();

    std::function<void()> m_arrived;
    std::map<std::string, Entry> m_entries;
    std::map<std::string, FileMark> m_wanted;  // as they were before they are read
    FileWatch m_watch;
    std::shared_ptr<PictureColors> m_colors = std::make_shared<PictureColors>();
    std::shared_ptr<WindowTasks> m_tasks;
    std::unique_ptr<ThumbnailWorker> m_worker;
};

}  // namespace qm
