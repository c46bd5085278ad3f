// Opens every dialog of the program in every language and looks at it.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <regex>
#include <set>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"

namespace qm {
namespace {

class AllDialogs : public testing::Test {
 protected:
    void TearDown() override { SetLanguage("en"); }
};

TEST_F(AllDialogs, TheirFilesAreInOrder) {
    EXPECT_EQ(test::FindTemplateFaults(), std::vector<std::string>());
}

// What a panel and a title bar leave of the smallest screens that the program is made for: 1366 x
// 768, and 1920 x 1080 where the desktop enlarges everything to 150 %.
SIZE RoomForDialogs() {
    constexpr int kBars = 70;
    const int bars = UnitsToPixels(nullptr, kBars);
    const int scale = GetWindowScale(nullptr);
    if (UnitsToPixels(nullptr, 100) == 100 * scale) return {1366 * scale, 768 * scale - bars};
    return {1920, 1080 - bars};
}

TEST_F(AllDialogs, CanBeReadInEveryLanguageAndFitTheScreen) {
    const SIZE room = RoomForDialogs();
    for (const std::string& language : Languages()) {
        SetLanguage(language);
        for (int id : DialogTemplates()) {
            const HWND dialog = CreateDialogParam(id, nullptr, nullptr);
            ASSERT_TRUE(dialog) << id;
            for (const std::string& fault : test::FindDialogFaults(dialog)) {
                ADD_FAILURE() << "dialog " << id << " in " << language << ", control " << fault;
            }
            RECT size;
            GetClientRect(dialog, &size);
            EXPECT_TRUE(size.right <= room.cx && size.bottom <= room.cy)
                << "dialog " << id << " in " << language
                << " is too large for the screen: " << size.right << " x " << size.bottom;
            DestroyWindow(dialog);
        }
    }
}

// "OK, Cancel" and "Yes, No, Cancel": who has learned one dialog presses the right button in all.
TEST_F(AllDialogs, CancelAtTheEndOfTheirButtons) {
    for (int id : DialogTemplates()) {
        const HWND dialog = CreateDialogParam(id, nullptr, nullptr);
        const auto placeOf = [](HWND control) {
            RECT rect;
            GetWindowRect(control, &rect);
            return rect;
        };
        for (const HWND cancel : ChildWindows(dialog)) {
            if (GetWindowText(cancel) != "Cancel") continue;
            const RECT place = placeOf(cancel);
            for (const HWND other : ChildWindows(dialog)) {
                const bool isBehind = GetWindowType(other) == WindowType::PushButton &&
                                      placeOf(other).top == place.top &&
                                      placeOf(other).left > place.left;
                EXPECT_FALSE(isBehind) << "dialog " << id << ": " << GetWindowText(other);
            }
        }
        DestroyWindow(dialog);
    }
}

// What keys in a dialog lead to.
std::vector<int> gCommands;
intptr_t RecordCommands(HWND, unsigned message, uintptr_t wParam, intptr_t) {
    if (message == WM_COMMAND && HIWORD(wParam) == BN_CLICKED) gCommands.push_back(LOWORD(wParam));
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

TEST_F(AllDialogs, EnterPressesTheirDefaultButtonAndEscapeCancels) {
    // Pages with several buttons, and windows that stay open: Enter in a field must not print a
    // page, nor begin to work on a folder.
    constexpr std::array kWithoutDefault{341, 572, 61921, 61922, 1592, 1615, 1616};
    for (int id : DialogTemplates()) {
        if (std::ranges::count(kWithoutDefault, id)) continue;
        const HWND dialog = CreateDialogParam(id, nullptr, RecordCommands);
        ShowWindow(dialog, SW_SHOW);
        const std::vector<HWND> controls = ChildWindows(dialog);
        const auto isButton = [](HWND control) {
            return GetWindowType(control) == WindowType::PushButton && IsWindowVisible(control) &&
                   !(GetWindowLongPtr(control, GWL_STYLE) & BS_FLAT);
        };
        // Pages answer with the buttons of the window around them. A lone button may be one that
        // nobody should press by chance, such as that of a running operation.
        if (std::count_if(controls.begin(), controls.end(), isButton) > 1) {
            const auto field = std::find_if(controls.begin(), controls.end(), [&](HWND control) {
                return IsWindowVisible(control) &&
                       GetWindowType(control) != WindowType::PushButton &&
                       !(GetWindowLongPtr(control, GWL_STYLE) & ES_MULTILINE);
            });
            const HWND from = field == controls.end() ? dialog : *field;
            gCommands.clear();
            test::Key(from, VK_RETURN);
            const HWND pressed = gCommands.empty() ? HWND() : GetDlgItem(dialog, gCommands[0]);
            EXPECT_TRUE(isButton(pressed)) << "dialog " << id << ": Enter presses no button";
            gCommands.clear();
            test::Key(from, VK_ESCAPE);
            EXPECT_EQ(gCommands, std::vector<int>{IDCANCEL}) << "dialog " << id;
        }
        DestroyWindow(dialog);
    }
}

// The "%s" and the like of a text, for which the program puts in values one after the other.
std::vector<std::string> PlacesIn(const std::string& text) {
    static const std::regex kPlace("%[0-9$.]*[a-zA-Z]");
    return {std::sregex_token_iterator(text.begin(), text.end(), kPlace),
            std::sregex_token_iterator()};
}

TEST_F(AllDialogs, TranslatedTextsTakeTheSameValues) {
    for (const std::string& key : StringKeys("en")) {
        const int id = std::atoi(key.c_str());
        if (id == 0 || key.find('.') != std::string::npos) continue;
        SetLanguage("en");
        const std::vector<std::string> places = PlacesIn(LoadString(id));
        for (const std::string& language : Languages()) {
            SetLanguage(language);
            EXPECT_EQ(PlacesIn(LoadString(id)), places) << language << ": " << id;
        }
    }
}

TEST_F(AllDialogs, TranslationsBelongToExistingControls) {
    for (const std::string& language : Languages()) {
        std::set<std::string> seen;
        for (const std::string& key : StringKeys(language)) {
            EXPECT_TRUE(seen.insert(key).second) << language << ": " << key << " stands twice";
            const size_t dot = key.find('.');
            if (dot == std::string::npos || key[0] == '=') continue;
            const HWND dialog = CreateDialogParam(std::atoi(key.c_str()), nullptr, nullptr);
            const int control = std::atoi(key.c_str() + dot + 1);
            EXPECT_TRUE(control == 0 ? IsWindow(dialog) : IsWindow(GetDlgItem(dialog, control)))
                << language << ": " << key << " belongs to nothing";
            DestroyWindow(dialog);
        }
    }
}

}  // namespace
}  // namespace qm
