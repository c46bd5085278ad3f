// What the processor can do, for the support log. Code that gains from newer instructions is marked
// with `QM_WIDE_VECTORS` (vector_code.h) and chosen by itself.
#pragma once

namespace qm {

struct CpuFeatures {
    bool mmx = false;
    bool sse = false;
    bool sse2 = false;
    bool threeDNow = false;
};

CpuFeatures DetectCpuFeatures();

}  // namespace qm
