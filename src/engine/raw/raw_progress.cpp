/*
 * Turns finished rows into a position on a progress bar whose steps are weighted by the time they
 * took in earlier runs. The constructor copies the weights for the kind of camera, BeginStep
 * closes the step before and opens the next, and Report places the finished rows within it and
 * asks the callback whether to go on. ForRows joins this with parallel work, and Learn finally
 * blends the measured times into the shared table. That table is guarded by a mutex, while each
 * object works on its own copy of the weights.
 */
#include "engine/raw/raw_progress.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <numeric>
#include <optional>

#include "engine/base/threads/parallel.h"
#include "engine/raw/camera_models.h"
#include "engine/settings/resource_file.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr FourCharCode kLearnedType = MakeFourCharCode("LBgP");
constexpr int32_t kLearnedId = 128;
constexpr size_t kKinds = 64;
constexpr uint16_t kUnknownWeight = 50;  // in thousandths of the whole

using LearningProgress = std::array<std::array<uint16_t, 20>, kKinds>;
// The 20 has to equal RawProgress::kSteps, since Learn binds a row of this table to an array of
// that length. 64 kinds of 20 weights with 2 bytes each make 2560.
static_assert(sizeof(LearningProgress) == 2560);

// What was learnt in this run. Pictures are decoded on several threads, but the preferences are for
// the window's thread alone: what others learn is stored when that one decodes the next time.
std::mutex gLearnedMutex;
std::optional<LearningProgress> gLearned;

LearningProgress& Learned(bool mayUseStore) {
    // Callers must hold gLearnedMutex, as the table is filled on first use and handed out by
    // reference.
    if (gLearned) return *gLearned;
    LearningProgress learned;
    for (auto& weights : learned) weights.fill(kUnknownWeight);
    if (!mayUseStore) return gLearned.emplace(learned);
    ReadResourceRecord(gPreferenceFile, kLearnedType, kLearnedId, learned);
    return gLearned.emplace(learned);
}

int KindOf(const RawDescription& raw) {
    // The bits make an index into the table: a mosaic of three colours without any special case
    // gives 16 + 8 = 24. A new bit must keep the result below kKinds.
    int kind = 0;
    if (raw.filters != 0) kind |= 16;
    if (raw.colors == 3) kind |= 8;
    if (raw.makerId == maker::kSigma) kind |= 2;
    if (raw.makerId == maker::kFujifilm) kind |= 1;
    if (raw.modelId == camera::kEos20D) kind |= 3;
    const bool skipsHighlights = raw.modelId == camera::kNikonD1 || raw.modelId == camera::kH20 ||
                                 raw.modelId == camera::kP20;
    return skipsHighlights ? kind | 32 : kind;
}

}  // namespace

RawProgress::RawProgress(const RawDescription& raw, RawProgressCallback callback, bool mayUseStore)
    : m_callback(std::move(callback)), m_mayUseStore(mayUseStore), m_kind(KindOf(raw)) {
    if (!m_callback) return;
    {
        const std::scoped_lock lock(gLearnedMutex);
        m_weights = Learned(mayUseStore)[m_kind];
    }
    m_total = std::accumulate(m_weights.begin(), m_weights.end(), 0);
    // Weights are thousandths, so a sum far from 1000 can't be used; equal ones replace them, 20
    // times 50.
    if (m_total < 900 || m_total > 1100) {
        m_weights.fill(kUnknownWeight);
        m_total = kUnknownWeight * kSteps;
    }
}

void RawProgress::FinishStep() {
    const Clock::time_point now = Clock::now();
    // Before the first step m_step is -1, and only the clock starts. Later, work done between two
    // steps counts for the earlier one.
    if (m_step >= 0 && m_step < kSteps) {
        m_measured[m_step] =
            std::chrono::duration_cast<std::chrono::microseconds>(now - m_started).count();
        m_base += m_weights[m_step];
    }
    m_started = now;
}

void RawProgress::BeginStep(int64_t total) {
    if (!m_callback) return;
    FinishStep();
    ++m_step;
    m_stepTotal = total;
    Report(0);
}

bool RawProgress::Report(int64_t done) {
    // Before the first BeginStep the total is 0, so this also keeps an m_step of -1 from serving
    // as an index. Once cancelled, the callback isn't asked again.
    if (!m_callback || m_isCancelled || m_stepTotal <= 0) return !m_isCancelled;
    const int64_t weight = m_step < kSteps ? m_weights[m_step] : 0;
    // With 200 from earlier steps and a weight of 100, 1000 of 4000 rows give 200 + 25 = 225.
    const int64_t part = std::min(done, m_stepTotal) * weight / m_stepTotal;
    const int position = std::min(m_base + static_cast<int>(part), m_total);
    // Asked each time, so that Cancel works at once also in steps that hardly move the bar.
    m_shown = std::max(m_shown, position);
    if (!m_callback(m_shown, m_total)) m_isCancelled = true;
    return !m_isCancelled;
}

void RawProgress::Learn() {
    if (!m_callback) return;
    FinishStep();
    const int64_t sum = std::accumulate(m_measured.begin(), m_measured.end(), int64_t{0});
    if (sum == 0) return;
    const std::scoped_lock lock(gLearnedMutex);
    LearningProgress& learned = Learned(m_mayUseStore);
    std::array<uint16_t, kSteps>& weights = learned[m_kind];
    // Equal starting weights say nothing about the camera, so the first measurement replaces them.
    // Later ones count for a fifth: 300 measured against 200 known gives 220.
    const bool isFirst = m_weights.back() == kUnknownWeight;
    for (size_t i = 0; i < weights.size(); ++i) {
        const int64_t measured = m_measured[i] * 1000 / sum;
        const bool wasRun = static_cast<int>(i) <= m_step;
        weights[i] = !wasRun   ? uint16_t{0}
                     : isFirst ? static_cast<uint16_t>(measured)
                               : static_cast<uint16_t>(static_cast<float>(measured) * 0.2f +
                                                       static_cast<float>(m_weights[i]) * 0.8f);
    }
    if (!m_mayUseStore) return;
    AddResource(gPreferenceFile, kLearnedType, kLearnedId, RecordBytes(learned),
                "LearningProgress");
}

bool RawProgress::ForRows(int64_t count,
                          const std::function<void(int64_t first, int64_t last)>& body) {
    BeginStep(count);
    // Without anybody who looks on there is no reason to pause.
    const int64_t band = m_callback ? std::max<int64_t>(count / 8, 64) : count;
    // 4000 rows run as 8 bands of 500, and 300 rows as four of 64 and one of 44. A stop takes
    // effect between bands, never within one.
    for (int64_t start = 0; start < count && !m_isCancelled; start += band) {
        const int64_t rows = std::min(band, count - start);
        ParallelRows(
            rows, [&](int64_t first, int64_t last) { body(start + first, start + last); }, 8);
        // A stop answered after the last band still makes the result false, although all rows are
        // done.
        Report(start + rows);
    }
    return !m_isCancelled;
}

}  // namespace qm
