// While it lives, nothing that is longer than a few bytes can be written, as on a full disk.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace qm::test {

class FullDisk {
 public:
    explicit FullDisk(rlim_t room = 1000) : m_handler(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &m_usual);
        const rlimit small{room, m_usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_usual);
        std::signal(SIGXFSZ, m_handler);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

 private:
    void (*m_handler)(int);
    rlimit m_usual{};
};

}  // namespace qm::test
