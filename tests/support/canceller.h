// Takes the place of the person at the Cancel button while images are made.
#pragma once

#include <climits>
#include <string>

#include "engine/image/progress.h"

namespace qm::test {

// Presses Cancel when it was asked for so many times.
class Canceller : public ProgressSink {
 public:
    explicit Canceller(int lastPoll = INT_MAX)
        : m_lastPoll(lastPoll), m_before(InstallProgressSink(this)) {}
    ~Canceller() override { InstallProgressSink(m_before); }
    Canceller(const Canceller&) = delete;
    Canceller& operator=(const Canceller&) = delete;

    void ShowLevel(const ProgressLevel* level, const std::string&, uintptr_t) override {
        isOpen = level != nullptr;
    }
    void ShowFraction(double, const std::string&) override {}
    bool PollCancel() override { return ++polls >= m_lastPoll; }
    void ShowStatus(const std::string&) override {}
    void ShowImage(const uint32_t*, int, int) override {}

    bool isOpen = false;
    int polls = 0;

 private:
    const int m_lastPoll;
    ProgressSink* m_before;
};

}  // namespace qm::test
