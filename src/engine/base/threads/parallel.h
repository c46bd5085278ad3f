// `ParallelRows` spreads work on rows over all processors. Everything that goes through a picture
// row by row uses it; the result is the same with one thread as with many, as long as each row is
// computed without the results of other rows.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace qm {

// Calls `body(first, last)` for ranges that together cover the rows 0 up to `count`, each once and
// in no certain order, and returns when all are done. An exception of `body` reaches the caller. A
// range holds at least `rowsPerTask` rows (but for the rest of a division): give more than 1 where
// a row is quick work. Few rows run at once in the calling thread. Calls may be nested.
void ParallelRows(int64_t count, const std::function<void(int64_t first, int64_t last)>& body,
                  int64_t rowsPerTask = 1);

// While it lives, `ParallelRows` uses at most `threads` threads, in the whole process. Meant for
// tests and benchmarks; of several the smallest holds.
class ThreadLimit {
 public:
    explicit ThreadLimit(int threads);
    ~ThreadLimit();
    ThreadLimit(const ThreadLimit&) = delete;
    ThreadLimit& operator=(const ThreadLimit&) = delete;

 private:
    struct Control;
    std::unique_ptr<Control> m_control;
};

}  // namespace qm
