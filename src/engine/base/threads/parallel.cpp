#include "engine/base/threads/parallel.h"

#include <oneapi/tbb/blocked_range.h>
#include <oneapi/tbb/global_control.h>
#include <oneapi/tbb/parallel_for.h>
#include <oneapi/tbb/task_arena.h>

#include <algorithm>

namespace qm {

void ParallelRows(int64_t count, const std::function<void(int64_t, int64_t)>& body,
                  int64_t rowsPerTask) {
    if (count <= 0) return;
    rowsPerTask = std::max<int64_t>(rowsPerTask, 1);
    using tbb::global_control;
    if (count < 2 * rowsPerTask ||
        global_control::active_value(global_control::max_allowed_parallelism) == 1) {
        body(0, count);
        return;
    }
    // TBB halves a range as long as it is longer than its grain.
    const tbb::blocked_range<int64_t> rows(0, count, static_cast<size_t>(2 * rowsPerTask - 1));
    // Isolated: a thread that waits here must not pick up a foreign task, which could need a lock
    // that the caller holds.
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(
            rows, [&](const tbb::blocked_range<int64_t>& part) { body(part.begin(), part.end()); });
    });
}

struct ThreadLimit::Control {
    tbb::global_control control;
};

ThreadLimit::ThreadLimit(int threads)
    : m_control(new Control{tbb::global_control(tbb::global_control::max_allowed_parallelism,
                                                static_cast<size_t>(std::max(threads, 1)))}) {}

ThreadLimit::~ThreadLimit() = default;

}  // namespace qm
