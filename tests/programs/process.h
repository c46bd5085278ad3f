// A program that a test starts, with a time after which it counts as stuck.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

namespace qm::test {

// How long to wait for what other programs do. They take a second or two, on a busy machine far
// more. All of it only passes when a test fails.
constexpr std::chrono::seconds kPatience{60};
// False when it hasn't come true by then.
bool WaitFor(const std::function<bool()>& isTrue, std::chrono::milliseconds patience = kPatience);

class Process {
 public:
    // Found as a shell would. What it writes as errors goes into the file, if one is given.
    explicit Process(std::vector<std::string> arguments, const std::string& errors = {});
    ~Process();  // ends it if it still runs
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    bool IsRunning();
    void Signal(int number) const;
    // The status with which it ends; -1 after a signal, and when it is stuck.
    int Wait(std::chrono::milliseconds patience = kPatience);

 private:
    pid_t m_pid = 0;  // 0: it has ended
    int m_status = -1;
};

}  // namespace qm::test
