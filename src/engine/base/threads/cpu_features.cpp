#include "engine/base/threads/cpu_features.h"

#ifdef __x86_64__
#include <cpuid.h>
#endif

namespace qm {

CpuFeatures DetectCpuFeatures() {
    CpuFeatures features;
#ifdef __x86_64__
    unsigned a, b, c, d;
    if (__get_cpuid(1, &a, &b, &c, &d)) {
        features.mmx = d & bit_MMX;
        features.sse = d & bit_SSE;
        features.sse2 = d & bit_SSE2;
    }
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) features.threeDNow = d & bit_3DNOW;
#endif
    return features;
}

}  // namespace qm
