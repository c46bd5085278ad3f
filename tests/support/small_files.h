// No file can grow beyond a size while it lives, which fails as on a full disk.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace qm::test {

class SmallFiles {
 public:
    explicit SmallFiles(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &m_old);
        const rlimit small{bytes, m_old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~SmallFiles() {
        setrlimit(RLIMIT_FSIZE, &m_old);
        std::signal(SIGXFSZ, m_oldHandler);
    }
    SmallFiles(const SmallFiles&) = delete;
    SmallFiles& operator=(const SmallFiles&) = delete;

 private:
    // Else the system ends the program.
    void (*const m_oldHandler)(int) = std::signal(SIGXFSZ, SIG_IGN);
    rlimit m_old{};
};

}  // namespace qm::test
