// Lets one thread ask others to come to an end: set once, looked at by all.
#pragma once

#include <atomic>

namespace qm {

class LockedFlag {
 public:
    void Set() { m_set = true; }
    bool Get() const { return m_set; }

 private:
    std::atomic<bool> m_set = false;
};

}  // namespace qm
