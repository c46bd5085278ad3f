// The main program of all window tests: no display, no desktop, one scale factor for the run
// (QM_TEST_SCALE, 1 when it isn't set).
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/test.h"
#include "platform/window.h"

namespace {

class FreshInput : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { qm::test::ForgetInput(); }
};

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const char* scale = std::getenv("QM_TEST_SCALE");
    qm::test::StartOffscreen(scale ? std::atoi(scale) : 1);
    testing::UnitTest::GetInstance()->listeners().Append(new FreshInput);
    const int result = RUN_ALL_TESTS();
    qm::StopWindows();
    return result;
}
