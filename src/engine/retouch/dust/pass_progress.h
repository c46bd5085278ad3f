// How far a correction of a whole image is. It runs in stages of different length, one behind the
// other, and perhaps several times; the person's wish to stop is heard between slices of rows.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace qm {

class PassProgress {
 public:
    // Gets the part that is done, 0 .. 1, in the calling thread. Answers true to stop.
    using Report = std::function<bool(double fraction)>;

    PassProgress() = default;  // reports to nobody
    // `weights` say how long the stages take. The pass is number `run` of `runCount`, from 0 on.
    PassProgress(Report report, std::vector<double> weights, int run = 0, int runCount = 1);

    void BeginStage(size_t stage) { m_stage = stage; }
    // So much of the current stage is done. False: stop.
    bool Step(int64_t done, int64_t total) const;

    // `ParallelRows` with a step after each slice of about `kPixelsTogether` pixels. False: stop.
    static constexpr int64_t kPixelsTogether = 8'000'000;
    bool ForRows(int64_t count, int64_t pixelsPerRow,
                 const std::function<void(int64_t first, int64_t last)>& body,
                 int64_t rowsPerTask = 1) const;

 private:
    Report m_report;
    std::vector<double> m_weights;
    double m_runStart = 0;
    double m_runShare = 1;
    size_t m_stage = 0;
};

}  // namespace qm
