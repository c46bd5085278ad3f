#include "engine/raw/conversion_claim.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>
#include <utility>

namespace qm {
namespace {

std::mutex gLock;
std::condition_variable gSomeoneIsDone;
std::set<std::string> gConverted;  // paths of the files in work

}  // namespace

ConversionClaim::ConversionClaim(std::string path) : m_path(std::move(path)) {
    const std::lock_guard lock(gLock);
    m_isMine = gConverted.insert(m_path).second;
}

ConversionClaim::~ConversionClaim() {
    if (!m_isMine) return;
    {
        const std::lock_guard lock(gLock);
        gConverted.erase(m_path);
    }
    gSomeoneIsDone.notify_all();
}

bool ConversionClaim::Wait(const std::function<bool()>& isStopped) {
    constexpr auto kStep = std::chrono::milliseconds(100);
    while (!m_isMine) {
        {
            std::unique_lock lock(gLock);
            m_isMine = gConverted.insert(m_path).second;
            if (!m_isMine) gSomeoneIsDone.wait_for(lock, kStep);
        }
        // Asked without the lock, since windows may work meanwhile.
        if (!m_isMine && isStopped && isStopped()) return false;
    }
    return true;
}

}  // namespace qm
