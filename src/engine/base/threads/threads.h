// Small help for threads that work in the background.
#pragma once

#include <unistd.h>

namespace qm {

// The calling thread gives way to others: by 1 (a little) to 19 (it works when nobody else does).
inline void LowerThreadPriority(int steps) {
    [[maybe_unused]] const int now = nice(steps);  // on Linux it counts for one thread only
}

}  // namespace qm
