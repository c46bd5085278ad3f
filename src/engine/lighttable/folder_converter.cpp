#include "engine/lighttable/folder_converter.h"

#include <atomic>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "engine/base/threads/guarded_work.h"
#include "engine/base/threads/threads.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/file_kinds.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/albums.h"
#include "engine/raw/conversion.h"
#include "engine/raw/conversion_claim.h"
#include "platform/base/files.h"

namespace qm {

struct FolderConverter::State {
    struct Job {
        std::string album;
        bool onlyCounts = false;
    };

    Reports reports;
    std::mutex lock;
    std::condition_variable changed;
    std::optional<Job> next;
    bool isEnding = false;
    std::atomic<bool> isInterrupted = false;
    std::thread thread;

    void Run() {
        LowerThreadPriority(19);
        for (;;) {
            Job job;
            {
                std::unique_lock held(lock);
                changed.wait(held, [&] { return isEnding || next; });
                if (isEnding) return;
                job = std::move(*next);
                next.reset();
                isInterrupted = false;
            }
            if (!RunGuarded("FolderConverter", [&] { Convert(job); }))
                reports.status({job.album, 0, 0});
        }
    }

    // Those for which there is room.
    std::vector<std::string> FindWaitingFiles(const std::string& folder) const {
        std::vector<std::string> files;
        int64_t needed = 0;
        for (const FolderEntry& entry : ListFolder(folder)) {
            if (isInterrupted) break;
            const std::string path = folder + entry.name;
            if (!IsPicture(folder, entry) || ImageFileKind(path) != FileKind::kCameraRaw) continue;
            const CacheAnswer answer = CacheSourceFile(path, CacheRequest::MakeRoom, needed);
            if (answer.result == CacheResult::Found) reports.converted(path);
            if (answer.result != CacheResult::RoomMade) continue;
            files.push_back(path);
            needed += GetRawConversionSize(path).value_or(0);
        }
        return files;
    }

    void Convert(const Job& job) {
        const std::optional<std::string> folder = GetFolderOfAlbum(job.album);
        const std::vector<std::string> files =
            folder ? FindWaitingFiles(*folder) : std::vector<std::string>();
        const int count = static_cast<int>(files.size());
        if (isInterrupted) return;
        reports.status({job.album, 0, count});
        if (job.onlyCounts || count == 0) return;
        int done = 0;
        for (const std::string& file : files) {
            if (isInterrupted) return reports.status({job.album, done, count});
            const ConversionClaim claim(file);
            if (!claim.IsMine()) continue;  // somebody opens it and can't wait for us
            const CacheAnswer place = CacheSourceFile(file, CacheRequest::MakeRoom);
            if (place.result == CacheResult::Found) continue;
            if (place.result != CacheResult::RoomMade) break;
            if (ConvertFile(file, place.path)) {
                reports.converted(file);
                reports.status({job.album, ++done, count});
            }
        }
        reports.status({job.album, 0, 0});
    }

    bool ConvertFile(const std::string& file, const std::string& copy) {
        constexpr double kSteps = 50;
        long lastStep = 0;
        reports.progress(file, 0, 1);
        const auto progress = [&](int done, int total) {
            const long step = total > 0 ? std::lround(done * kSteps / total) : 0;
            if (step != lastStep) reports.progress(file, done, total);
            lastStep = step;
            return !isInterrupted;
        };
        bool isDone = false;
        RunGuarded("FolderConverter", [&] {
            isDone = ConvertRawFileToPsd(
                file, copy,
                {.keepsCameraColors = IsConvertedWithCameraProfile(file), .progress = progress});
        });
        reports.progress(file, 0, 0);
        return isDone;
    }
};

FolderConverter::FolderConverter(Reports reports) : m_state(std::make_unique<State>()) {
    m_state->reports = std::move(reports);
}

FolderConverter::~FolderConverter() { Stop(); }

void FolderConverter::Start(const std::string& album, bool onlyCounts) {
    {
        const std::scoped_lock held(m_state->lock);
        m_state->next = State::Job{album, onlyCounts};
        m_state->isInterrupted = true;
    }
    m_state->changed.notify_all();
    if (!m_state->thread.joinable()) {
        m_state->thread = std::thread([state = m_state.get()] { state->Run(); });
    }
}

void FolderConverter::Stop() {
    {
        const std::scoped_lock held(m_state->lock);
        m_state->isEnding = true;
        m_state->isInterrupted = true;
        m_state->next.reset();
    }
    m_state->changed.notify_all();
    if (m_state->thread.joinable()) m_state->thread.join();
    m_state->thread = {};
    m_state->isEnding = false;
}

}  // namespace qm
