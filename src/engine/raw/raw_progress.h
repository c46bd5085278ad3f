// How far the decoding of a raw file is. Its steps take very different parts of the time on
// different cameras, so these parts are learnt from earlier runs and kept among the preferences.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <functional>

#include "engine/raw/raw_description.h"

namespace qm {

// Answers false to stop. Called from the thread that decodes.
using RawProgressCallback = std::function<bool(int done, int total)>;

class RawProgress {
 public:
    // Shows nothing, learns nothing and can't be stopped.
    RawProgress() = default;
    // Without a callback the steps are neither shown nor learnt. `mayUseStore`: this is the thread
    // of the preferences.
    RawProgress(const RawDescription& raw, RawProgressCallback callback, bool mayUseStore);

    // Ends the step before and begins one of `total` rows.
    void BeginStep(int64_t total);
    // False once somebody wants to stop. Looks that up in every eighth row only.
    bool CheckRow(int64_t row) { return row % 8 != 0 ? !m_isCancelled : Report(row); }
    bool Report(int64_t done);
    bool IsCancelled() const { return m_isCancelled; }

    // After a complete run: remembers what each step took.
    void Learn();

    // Runs `body` over all rows with all processors as one step; false when it was stopped. The
    // rows must not need each other's results.
    bool ForRows(int64_t count, const std::function<void(int64_t first, int64_t last)>& body);

 private:
    static constexpr int kSteps = 20;
    using Clock = std::chrono::steady_clock;

    void FinishStep();

    RawProgressCallback m_callback;
    bool m_mayUseStore = false;
    bool m_isCancelled = false;
    int m_kind = 0;  // which cameras take their time alike
    std::array<uint16_t, kSteps> m_weights{};
    std::array<int64_t, kSteps> m_measured{};  // microseconds
    int m_total = 0;
    int m_step = -1;
    int m_base = 0;  // weights of the steps before
    int64_t m_stepTotal = 0;
    int m_shown = -1;
    Clock::time_point m_started;
};

}  // namespace qm
