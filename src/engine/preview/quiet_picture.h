// `QuietPicture` takes the noise out of the pixels of a camera raw preview. That is slow, so it
// happens on a thread of its own while the preview already shows the picture as it is.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

#include "engine/preview/preview_picture.h"

namespace qm {

struct FrameSettings;

// At once, for parts of a picture in the size in which the file is filtered.
void TakeNoiseOut(PreviewPicture& picture, const FrameSettings& frame);

class QuietPicture {
 public:
    QuietPicture() = default;
    ~QuietPicture() { Stop(); }
    QuietPicture(const QuietPicture&) = delete;
    QuietPicture& operator=(const QuietPicture&) = delete;

    // Sees to it that the noise reduction of this frame is there or on its way.
    void Prepare(const PreviewPicture& picture, const FrameSettings& frame);
    // True once after the work was done: now `Find` answers another picture.
    bool TakeResult();
    // What to show the frame with: `picture` until its quiet form is ready. When only the size of
    // the file changes, the quiet form of the size before stays until then.
    const PreviewPicture& Find(const PreviewPicture& picture, const FrameSettings& frame) const;

    // For another picture, or none. Waits for a few rows at most.
    void Stop();

 private:
    struct Work {
        int color = 0;
        int luminance = 0;
        double scale = 0;  // pixels of the preview for each one of the file
        bool operator==(const Work&) const = default;
    };
    static Work FindWork(const PreviewPicture& picture, const FrameSettings& frame);
    void StopThread();

    Work m_wanted;  // what the thread works at, or was done last
    PreviewPicture m_next;
    Work m_done;  // what `m_result` is
    PreviewPicture m_result;
    std::atomic<bool> m_isCancelled = false;
    std::atomic<bool> m_isDone = false;
    std::thread m_thread;
};

}  // namespace qm
