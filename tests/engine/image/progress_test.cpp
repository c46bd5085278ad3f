/*
 * Runs nested progress levels against a sink that records what it is told. The sink also answers
 * the question whether to cancel, so a test can play the person who wants to stop. Levels are
 * global state, therefore each test closes as many as it opens.
 */
#include "engine/image/progress.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

// Puts itself in place of the current sink and restores that one when destroyed, so recorders must
// end in the reverse order of their creation.
class Recorder : public ProgressSink {
 public:
    Recorder() : m_previous(InstallProgressSink(this)) {}
    ~Recorder() override { InstallProgressSink(m_previous); }
    void ShowLevel(const ProgressLevel* level, const std::string& text, uintptr_t) override {
        // A null level reports that no level is open any more.
        open = level != nullptr;
        lastText = text;
    }
    void ShowFraction(double fraction, const std::string& counter) override {
        fractions.push_back(fraction);
        lastCounter = counter;
    }
    bool PollCancel() override { return cancel; }
    void ShowStatus(const std::string&) override {}
    void ShowImage(const uint32_t*, int, int) override {}

    bool open = false;
    bool cancel = false;
    std::vector<double> fractions;
    std::string lastCounter;
    std::string lastText;

 private:
    ProgressSink* m_previous;
};

TEST(Progress, ShowsOnlyStepsOfMoreThanOnePercent) {
    Recorder sink;
    BeginProgress(false, 0);
    for (int i = 0; i <= 1000; ++i) StepProgress(i, 1000, 2, 5);
    EndProgress();
    EXPECT_FALSE(sink.open);
    EXPECT_EQ(sink.lastCounter, "#2/5");
    // 10, 21, 32, ... 1000 per mille: the change must be greater than 1000 / 100.
    EXPECT_EQ(sink.fractions.size(), 91u);
}

TEST(Progress, OtherTextsBelongToTheLevelInWork) {
    Recorder sink;
    SetProgressText("nothing is open");
    EXPECT_FALSE(sink.open);
    BeginProgress(false, 16028);
    // Kept so that the end of the inner level can be seen to bring this text back.
    const std::string outer = sink.lastText;
    BeginProgress(false, 16028);
    SetProgressText("IMG_1.NEF");
    EXPECT_EQ(sink.lastText, "IMG_1.NEF");
    EndProgress();
    EXPECT_EQ(sink.lastText, outer);
    EndProgress();
}

TEST(Progress, CancelEndsOnlyALevelThatAllowsIt) {
    Recorder sink;
    sink.cancel = true;
    BeginProgress(false, 0);
    EXPECT_FALSE(StepProgress(50, 100));
    BeginProgress(true, 0);
    EXPECT_TRUE(StepProgress(50, 100));
    EndProgress();
    EndProgress();
    sink.cancel = false;
    // Opening an outermost level must forget the earlier cancel, which the sink no longer asks
    // for.
    BeginProgress(true, 0);
    EXPECT_FALSE(IsProgressAborted()) << "a new run starts without the old wish to stop";
    EndProgress();
}

TEST(Progress, TheEleventhLevelDoesNotCloseTheTenth) {
    Recorder sink;
    // Twelve begins and eleven ends leave one level open, however deep the nesting went.
    for (int i = 0; i < 12; ++i) BeginProgress(false, 0);
    for (int i = 0; i < 11; ++i) EndProgress();
    EXPECT_TRUE(sink.open);
    EndProgress();
    EXPECT_FALSE(sink.open);
}

}  // namespace
}  // namespace qm
