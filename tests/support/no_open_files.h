// The system opens no file while it lives, though it tells of each that it is there.
#pragma once

#include <sys/resource.h>

namespace qm::test {

class NoOpenFiles {
 public:
#ifdef __SANITIZE_ADDRESS__  // it looks at objects through a pipe, which is a file
    static constexpr bool kIsPossible = false;
#else
    static constexpr bool kIsPossible = true;
#endif

    NoOpenFiles() {
        getrlimit(RLIMIT_NOFILE, &m_old);
        const rlimit none{0, m_old.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoOpenFiles() { setrlimit(RLIMIT_NOFILE, &m_old); }
    NoOpenFiles(const NoOpenFiles&) = delete;
    NoOpenFiles& operator=(const NoOpenFiles&) = delete;

 private:
    rlimit m_old{};
};

}  // namespace qm::test
