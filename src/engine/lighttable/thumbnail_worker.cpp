#include "engine/lighttable/thumbnail_worker.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/base/error_log.h"
#include "engine/base/threads/guarded_work.h"

namespace qm {
namespace {

bool AreSame(const ThumbnailRequest& a, const ThumbnailRequest& b) {
    return a.path == b.path && a.pass == b.pass && a.side == b.side;
}

}  // namespace

struct ThumbnailWorker::State {
    ThumbnailLoader loader;
    Report report;

    std::mutex mutex;
    std::condition_variable wake;
    std::condition_variable rest;
    std::vector<ThumbnailRequest> waiting;  // the most urgent last
    std::vector<ThumbnailRequest> running;
    bool isEnding = false;
    std::vector<std::thread> threads;

    void StartThreads() {
        const unsigned count = std::clamp(std::thread::hardware_concurrency(), 1U, 8U);
        while (threads.size() < count) threads.emplace_back([this] { Work(); });
    }

    void Work() {
        constexpr int kBelowNormal = 5;
        setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), kBelowNormal);
        std::unique_lock lock(mutex);
        while (true) {
            wake.wait(lock, [this] { return isEnding || !waiting.empty(); });
            if (isEnding) return;
            ThumbnailRequest request = std::move(waiting.back());
            waiting.pop_back();
            running.push_back(request);
            lock.unlock();
            RunGuarded("ThumbnailWorker", [&] { report(request, Load(request)); });
            lock.lock();
            std::erase_if(running, [&](const auto& other) { return AreSame(other, request); });
            if (running.empty()) rest.notify_all();
        }
    }

    // A damaged picture must not end the program.
    LoadedThumbnail Load(const ThumbnailRequest& request) const {
        try {
            return LoadThumbnail(request, loader);
        } catch (const std::exception& problem) {
            GetErrorLog().WriteErrorLog("Thumbnail of " + request.path + ": " + problem.what() +
                                        " failed");
            return {.picture = nullptr, .upright = {}, .hasImage = false, .hasFailed = true};
        }
    }
};

ThumbnailWorker::ThumbnailWorker(ThumbnailLoader loader, Report report)
    : m_state(std::make_unique<State>()) {
    m_state->loader = std::move(loader);
    m_state->report = std::move(report);
}

ThumbnailWorker::~ThumbnailWorker() {
    {
        const std::lock_guard lock(m_state->mutex);
        m_state->waiting.clear();
        m_state->isEnding = true;
    }
    m_state->wake.notify_all();
    for (std::thread& thread : m_state->threads) thread.join();
}

void ThumbnailWorker::Want(std::vector<ThumbnailRequest> requests) {
    std::ranges::reverse(requests);
    const std::lock_guard lock(m_state->mutex);
    for (const ThumbnailRequest& running : m_state->running) {
        std::erase_if(requests, [&](const auto& request) { return AreSame(request, running); });
    }
    m_state->waiting = std::move(requests);
    if (m_state->waiting.empty()) return;
    m_state->StartThreads();
    m_state->wake.notify_all();
}

void ThumbnailWorker::Stop() {
    std::unique_lock lock(m_state->mutex);
    m_state->waiting.clear();
    m_state->rest.wait(lock, [this] { return m_state->running.empty(); });
}

bool ThumbnailWorker::IsBusy() const {
    const std::lock_guard lock(m_state->mutex);
    return !m_state->waiting.empty() || !m_state->running.empty();
}

}  // namespace qm
