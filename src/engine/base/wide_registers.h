// A few stages have a second, quicker form that is written by hand for the 512-bit registers of
// newer x86 processors (files named `*_in_registers.cpp`). It gives the results of the portable
// form to the last bit. Such code stands within `#ifdef QM_WIDE_REGISTERS`, its functions carry
// that mark, and it is called only where `HasWideRegisters` says so.
#pragma once

// It uses vector operations that clang doesn't have.
#if defined(__x86_64__) && !defined(__clang__)
// GCC 12 warns of its own intrinsics.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#include <immintrin.h>
#pragma GCC diagnostic pop

#define QM_WIDE_REGISTERS \
    __attribute__((target("avx512f,avx512bw,avx512dq,avx512vl,avx512vbmi,avx512vbmi2,fma")))
// The same for the small parts of such code, whose values must not leave the registers.
#define QM_IN_REGISTERS [[gnu::always_inline]] QM_WIDE_REGISTERS inline
#endif

namespace qm {

bool HasWideRegisters();

// While it lives, all stages of the process take their portable forms. Meant for tests, which
// compare both forms, and for benchmarks.
class PortableFormsOnly {
 public:
    PortableFormsOnly();
    ~PortableFormsOnly();
    PortableFormsOnly(const PortableFormsOnly&) = delete;
    PortableFormsOnly& operator=(const PortableFormsOnly&) = delete;
};

}  // namespace qm
