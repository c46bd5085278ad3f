// Marks a function whose loops gain from wide vector instructions: it is compiled for newer
// processors as well, and the fitting form is chosen when the program starts. Results are the same
// in all, since none contracts a multiplication with an addition. Vector types (`vector_size`) have
// 32 bytes at most here: where a processor has no wider ones, the compiler takes those apart number
// by number.
#pragma once

#include <cstddef>

// The choice of the form runs before sanitizers are set up, and would crash in them. clang has no
// such forms of templates.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)
#define QM_WIDE_VECTORS __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define QM_WIDE_VECTORS
#endif

namespace qm {

// Takes the numbers of `vector` that `places` names, in their order.
template <class Vector, class Places>
[[gnu::always_inline]] inline void PickNumbers(const Vector& vector, const Places& places,
                                               Vector& picked) {
#ifdef __clang__
    constexpr size_t kCount = sizeof(vector) / sizeof(vector[0]);
    for (size_t i = 0; i < kCount; ++i) picked[i] = vector[static_cast<size_t>(places[i]) % kCount];
#else
    picked = __builtin_shuffle(vector, places);
#endif
}

}  // namespace qm
