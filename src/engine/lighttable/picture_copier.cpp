/*
 * Copies pictures into the folder of an album on a thread of its own, one after the other. `Add`
 * queues them and starts the thread when needed; `Run` takes the next one, `Copy` transfers and
 * turns it, and `Finish` does the bookkeeping and reports the end once the queue is empty. The
 * queue and the current source are shared under `lock`. `copied` and `finished` are called on the
 * worker thread without the lock, so a receiver may ask `Sources`, but mustn't call `Stop`, which
 * would wait for its own thread.
 */
#include "engine/lighttable/picture_copier.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <unordered_set>

#include "engine/base/threads/guarded_work.h"
#include "engine/base/threads/threads.h"
#include "engine/batch/companion_files.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/lighttable/turn_picture.h"
#include "engine/source/picture_stores.h"

namespace qm {

struct PictureCopier::State {
    std::string album;
    Reports reports;

    mutable std::mutex lock;
    std::condition_variable changed;
    std::deque<PictureToCopy> waiting;
    Photographs photographs;  // of `waiting` and `current`
    std::string current;      // the source that is being copied
    std::vector<std::string> failed;
    int done = 0;
    bool isEnding = false;
    std::atomic<bool> dropsCurrent = false;
    std::thread thread;

    void Run() {
        LowerThreadPriority(1);
        for (;;) {
            PictureToCopy picture;
            PhotographFiles photograph;
            int64_t total;
            {
                std::unique_lock held(lock);
                changed.wait(held, [&] { return isEnding || !waiting.empty(); });
                if (isEnding) return;
                // Counted before the picture leaves the queue, so it is included: 2 done and 3
                // waiting make 5. Pictures added during the copy count from the next one on.
                total = done + static_cast<int64_t>(waiting.size());
                picture = std::move(waiting.front());
                waiting.pop_front();
                current = picture.source;
                photograph = photographs.Of(current);
                // Reset under the lock together with taking the picture, so that a `Stop` from
                // then on applies to this one.
                dropsCurrent = false;
            }
            Finish(Copy(picture, photograph, total));
        }
    }

    // Answers where the copy is; empty when there is none.
    std::string Copy(const PictureToCopy& picture, const PhotographFiles& photograph,
                     int64_t total) {
        constexpr int64_t kStepsOfFile = 1000;
        const auto progress = [&](int64_t copied, int64_t size) {
            // A file is worth 1000 steps. Half of the third picture of 5 gives 2500 of 5000; a
            // file of size 0 counts as complete.
            const int64_t part = size > 0 ? copied * kStepsOfFile / size : kStepsOfFile;
            // `done` can be read without the lock because only `Finish`, on this same thread,
            // changes it.
            reports.progress({album, done * kStepsOfFile + part, total * kStepsOfFile});
            return !dropsCurrent;
        };
        CopiedPicture result{album, picture.source, {}, false};
        RunGuarded("PictureCopier", [&] {
            const std::optional<std::string> folder = GetFolderOfAlbum(album);
            // `progress(0, 1)` reports the start and also skips the transfer when the picture has
            // been dropped already.
            if (folder && IsMarkedFileThere(picture.source, picture.cardFile) && progress(0, 1)) {
                result.target =
                    TransferPictureIntoFolder(picture.source, *folder, false, progress, photograph)
                        .value_or("");
            }
            if (!result.target.empty()) {
                // Frames that came along belong to the pixels as they lie, so the turn waits.
                const bool isBare = picture.turn && !HoldsPictureWork(result.target);
                result.isTurned = isBare && ApplyOrientationToFile(result.target, *picture.turn);
                // The source's thumbnail fits only a copy that wasn't turned.
                if (!result.isTurned) CopyCachedThumbnail(picture.source, result.target);
            }
        });
        // A picture that was taken back, or cut off by the end, hasn't failed.
        const bool isDropped = result.target.empty() && dropsCurrent;
        if (result.target.empty() && !isDropped) {
            const std::scoped_lock held(lock);
            failed.push_back(picture.source);
        }
        // Comes before `Finish`, so the source still counts as current while the receiver handles
        // it.
        if (!isDropped) reports.copied(result);
        return result.target;
    }

    void Finish(const std::string& target) {
        std::vector<std::string> notCopied;
        {
            const std::scoped_lock held(lock);
            photographs.Leave(current, target);
            current.clear();
            ++done;
            // More pictures keep the count going, and an ending run gives no closing report.
            if (!waiting.empty() || isEnding) return;
            done = 0;
            notCopied = std::exchange(failed, {});
        }
        // Outside the block, since a receiver that calls `IsRunning` or `Add` would otherwise lock
        // the same mutex twice.
        reports.finished(album, std::move(notCopied));
    }
};

PictureCopier::PictureCopier(std::string album, Reports reports)
    : m_state(std::make_unique<State>()) {
    m_state->album = std::move(album);
    m_state->reports = std::move(reports);
}

PictureCopier::~PictureCopier() { Stop(); }

void PictureCopier::Add(std::vector<PictureToCopy> pictures) {
    {
        const std::scoped_lock held(m_state->lock);
        // Holds the current and waiting sources, so one that is queued already, or twice in
        // `pictures`, is passed over. One that was finished earlier may be added again.
        std::unordered_set<std::string> known{m_state->current};
        for (const PictureToCopy& picture : m_state->waiting) known.insert(picture.source);
        for (PictureToCopy& picture : pictures) {
            if (!known.insert(picture.source).second) continue;
            m_state->photographs.Add(picture.source);
            m_state->waiting.push_back(std::move(picture));
        }
    }
    m_state->changed.notify_all();
    // The thread stays and waits between batches, so it is started only the first time or after a
    // `Stop`. It uses the bare state pointer, which is valid because the destructor joins it
    // first.
    if (!m_state->thread.joinable()) {
        m_state->thread = std::thread([state = m_state.get()] { state->Run(); });
    }
}

void PictureCopier::Stop() {
    {
        const std::scoped_lock held(m_state->lock);
        m_state->isEnding = true;
        m_state->dropsCurrent = true;
        m_state->waiting.clear();
        m_state->photographs = {};
    }
    m_state->changed.notify_all();
    if (m_state->thread.joinable()) m_state->thread.join();
    m_state->thread = {};
    // Needs no lock, as the thread has ended; without this reset a later `Add` would start a
    // thread that ends at once.
    m_state->isEnding = false;
}

bool PictureCopier::IsRunning() const {
    const std::scoped_lock held(m_state->lock);
    return !m_state->current.empty() || !m_state->waiting.empty();
}

std::vector<std::string> PictureCopier::Sources() const {
    const std::scoped_lock held(m_state->lock);
    std::vector<std::string> sources;
    if (!m_state->current.empty()) sources.push_back(m_state->current);
    for (const PictureToCopy& picture : m_state->waiting) sources.push_back(picture.source);
    return sources;
}

const std::string& PictureCopier::Album() const { return m_state->album; }

}  // namespace qm
