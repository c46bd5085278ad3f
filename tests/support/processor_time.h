// Time that this process has spent computing. Limits on it hold on busy machines, too.
#pragma once

#include <ctime>

namespace qm::test {

inline double ProcessorSeconds() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

}  // namespace qm::test
