/*
 * Starts a program with its output dropped and its errors kept in a file, then follows it by
 * polling. IsRunning collects the ended child, stores its status and sets m_pid to 0, after which
 * signals do nothing. Wait and the destructor both rely on it.
 */
#include "process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <thread>

extern char** environ;

namespace qm::test {

bool WaitFor(const std::function<bool()>& isTrue, std::chrono::milliseconds patience) {
    constexpr std::chrono::milliseconds kInterval{20};
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!isTrue()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(kInterval);
    }
    return true;
}

Process::Process(std::vector<std::string> arguments, const std::string& errors) {
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, 1, "/dev/null", O_WRONLY, 0);
    if (!errors.empty()) {
        posix_spawn_file_actions_addopen(&actions, 2, errors.c_str(), O_WRONLY | O_CREAT | O_TRUNC,
                                         0600);
    }
    // A program that can't be started looks like one that has ended: Wait returns -1 at once.
    if (posix_spawnp(&m_pid, pointers[0], &actions, nullptr, pointers.data(), environ) != 0)
        m_pid = 0;
    posix_spawn_file_actions_destroy(&actions);
}

Process::~Process() {
    constexpr std::chrono::seconds kTimeToEnd{5};
    Signal(SIGTERM);
    Wait(kTimeToEnd);
    if (!IsRunning()) return;
    // SIGTERM had five seconds. SIGKILL can't be ignored, so the waitpid after it returns and
    // leaves no zombie.
    Signal(SIGKILL);
    waitpid(m_pid, nullptr, 0);
}

bool Process::IsRunning() {
    int status = 0;
    // Tests for 0 first, because waitpid would take 0 as any child of the process group.
    if (m_pid == 0 || waitpid(m_pid, &status, WNOHANG) == 0) return m_pid != 0;
    m_pid = 0;
    m_status = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    return false;
}

void Process::Signal(int number) const {
    // With 0, kill would signal the whole process group, the test included.
    if (m_pid != 0) kill(m_pid, number);
}

int Process::Wait(std::chrono::milliseconds patience) {
    WaitFor([this] { return !IsRunning(); }, patience);
    return m_status;
}

}  // namespace qm::test
