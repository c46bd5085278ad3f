#include "engine/base/wide_registers.h"

#include <atomic>

namespace qm {
namespace {

std::atomic<int> gPortableWishes = 0;

bool AskProcessor() {
#ifdef QM_WIDE_REGISTERS
    return __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
           __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512vl") &&
           __builtin_cpu_supports("avx512vbmi") && __builtin_cpu_supports("avx512vbmi2") &&
           __builtin_cpu_supports("fma");
#else
    return false;
#endif
}

}  // namespace

bool HasWideRegisters() {
    static const bool kHasThem = AskProcessor();
    return kHasThem && gPortableWishes.load(std::memory_order_relaxed) == 0;
}

PortableFormsOnly::PortableFormsOnly() { ++gPortableWishes; }
PortableFormsOnly::~PortableFormsOnly() { --gPortableWishes; }

}  // namespace qm
