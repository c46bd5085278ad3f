#include "windows/batch/jobs/job_thumbnails.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/color/icm_transform.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

// What the window and the worker's threads share.
struct Arrived {
    std::mutex mutex;
    std::map<std::string, LoadedThumbnail> thumbnails;
    ColorProfile working;
};
// Threads may still report when the program ends.
std::shared_ptr<Arrived> gArrived = std::make_shared<Arrived>();
std::unique_ptr<ThumbnailWorker> gWorker;

constexpr auto kMomentForCorrections = std::chrono::milliseconds(40);

// With the colours that a preview has before all corrections: those of the file, or for deep
// pictures those of the working space.
LoadedThumbnail LoadUncorrected(Arrived& shared, const std::string& path, int side) {
    FileThumbnail file = ReadFileThumbnail(path, {side, side});
    if (file.picture && file.isDeep && file.colors.IsValid()) {
        const ColorProfile working = [&] {
            const std::lock_guard lock(shared.mutex);
            return shared.working;
        }();
        if (const auto transform = CreateIcmTransform(file.colors, working, kPerceptual))
            ConvertColors(*transform, GetDibRows(file.picture));
    }
    return MakeLoaded(std::move(file));
}

}  // namespace

void StartJobThumbnailWorker(const Job& job) {
    std::vector<ThumbnailRequest> requests;
    for (const JobEntry& entry : job.entries) {
        if (!entry.thumbnail && entry.HasFile())
            requests.push_back({.path = entry.path, .side = kJobThumbnailSide});
    }
    if (requests.empty()) return;
    {
        const std::lock_guard lock(gArrived->mutex);
        gArrived->working = ColorProfile(LoadText(gGeneralSettings.cmsProfileInternal));
    }
    if (!gWorker) {
        const auto report = [arrived = gArrived](const ThumbnailRequest& request,
                                                 LoadedThumbnail thumbnail) {
            const std::lock_guard lock(arrived->mutex);
            arrived->thumbnails[request.path] = std::move(thumbnail);
        };
        gWorker = std::make_unique<ThumbnailWorker>(
            [arrived = gArrived](const std::string& path, int side, ThumbnailPass) {
                return LoadUncorrected(*arrived, path, side);
            },
            report);
    }
    gWorker->Want(std::move(requests));
}

bool TakeJobThumbnails(Job& job, size_t first, size_t end) {
    std::map<std::string, LoadedThumbnail> arrived;
    {
        const std::lock_guard lock(gArrived->mutex);
        std::swap(arrived, gArrived->thumbnails);
    }
    bool isChanged = false;
    for (JobEntry& entry : job.entries) {
        const auto found = arrived.find(entry.path);
        if (entry.thumbnail || found == arrived.end()) continue;
        // Of a damaged file only the beginning may be readable.
        if (!found->second.hasImage || !found->second.picture) continue;
        TakeFileThumbnail(*found->second.picture, entry);
        isChanged = true;
    }
    // Saved with the job, they needn't be made again.
    if (isChanged) job.isModified = true;
    std::vector<JobEntry*> uncorrected;
    for (size_t i = first; i < std::min(end, job.entries.size()); ++i) {
        JobEntry& entry = job.entries[i];
        if (entry.thumbnail && !entry.corrected) uncorrected.push_back(&entry);
    }
    RefreshEntries(uncorrected, kMomentForCorrections);
    // Another program may have turned or cropped the picture.
    const bool isOld =
        std::ranges::any_of(uncorrected, [](auto* entry) { return !entry->thumbnail; });
    if (isOld) StartJobThumbnailWorker(job);
    return isChanged || !uncorrected.empty();
}

void StopJobThumbnailWorker() {
    if (gWorker) gWorker->Stop();
    const std::lock_guard lock(gArrived->mutex);
    gArrived->thumbnails.clear();
}

}  // namespace qm
