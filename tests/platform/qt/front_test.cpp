/*
 * Checks which window is found under the mouse and which one comes forward with the program, using
 * two dialogs at the same place. The upper one is owned by the lower, so only their stacking tells
 * them apart. The tests move the mouse, or activate, minimise and disable a window, and then ask
 * the layer again.
 */
#include "platform/front.h"

#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
namespace {

class FrontTest : public testing::Test {
 protected:
    ~FrontTest() override {
        test::HideWindowPlaces(false);
        for (const HWND window : {m_upper, m_lower}) DestroyWindow(window);
    }

    static HWND Open(HWND owner) {
        static const int id = test::AddTemplate("dialog 90030 \"Front\"\n  picture 10 200x100\n");
        const HWND window = CreateDialogParam(id, owner, nullptr);
        SetWindowPos(window, nullptr, 40, 40, 0, 0, SWP_NOSIZE);
        ShowWindow(window, SW_SHOW);
        test::Pump();
        return window;
    }

    // The order matters: the initializer of m_upper uses m_lower as its owner.
    HWND m_lower = Open(nullptr), m_upper = Open(m_lower);
};

TEST_F(FrontTest, TheWindowUnderTheMouseIsTheOneThatItSpeaksTo) {
    POINT point{100, 50};
    ClientToScreen(m_lower, &point);
    const auto found = [&] { return GetTopWindow(WindowFromPoint(point)); };
    test::Move(m_lower, {100, 50});
    EXPECT_EQ(found(), m_upper) << "which lies above";
    EXPECT_TRUE(AreWindowPlacesKnown());

    test::HideWindowPlaces(true);
    EXPECT_FALSE(AreWindowPlacesKnown());
    // With places hidden, the window that the mouse last moved over counts, even though the other
    // one covers it.
    EXPECT_EQ(found(), m_lower);
    EXPECT_EQ(WindowFromPoint(point), GetDlgItem(m_lower, 10));
    test::Move(m_upper, {100, 50});
    EXPECT_EQ(found(), m_upper);
    point.x += 5000;
    EXPECT_EQ(found(), HWND()) << "outside";
}

TEST_F(FrontTest, ComesBackWithTheWindowThatWaitsForThePerson) {
    const auto comeBack = [] {
        bool isDone = false;
        BringProgramToFront([&] { isDone = true; });
        test::Pump();
        EXPECT_TRUE(isDone);
        return GetActiveWindow();
    };
    SetActiveWindow(m_lower);
    test::Pump();
    EXPECT_EQ(GetFrontWindow(), m_lower);
    EXPECT_EQ(comeBack(), m_lower);
    ShowWindow(m_lower, SW_MINIMIZE);
    comeBack();
    EXPECT_FALSE(IsIconic(m_lower));
    EnableWindow(m_lower, false);
    // A disabled window can't take input, so the dialog that it owns is now in front.
    EXPECT_EQ(GetFrontWindow(), m_upper);
    EXPECT_EQ(comeBack(), m_upper);
}

}  // namespace
}  // namespace qm
