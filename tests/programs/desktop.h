// A screen without a monitor, with a window manager, on which a test uses the program as a person
// does: with events of mouse and keyboard from the display server, and by looking.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"
#include "process.h"

namespace qm::test {

struct ScreenColor {
    int red = 0, green = 0, blue = 0;
};

class Desktop {
 public:
    // `folder` is for its files. What it can't start is told by a failure of the test.
    explicit Desktop(std::string folder);
    ~Desktop();  // keeps a picture of the screen when the test has failed
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    // The program, on this screen. Its messages go into the file "messages".
    std::unique_ptr<Process> Start(const std::vector<std::string>& arguments) const;

    // Waits for a window with this title (a regular expression) and gives it the keyboard.
    void Activate(const std::string& title) const;
    // "Return", "ctrl+q", one after the other.
    void Press(const std::vector<std::string>& keys) const;
    void Type(const std::string& text) const;
    void MoveMouse(POINT point) const;
    void HoldMouse(bool isDown) const;

    // The bounds of what has about this colour, inside `area` or on the whole screen.
    std::optional<RECT> Find(ScreenColor color, const RECT& area = kScreen) const;
    // Waits until it is there and stays in its place.
    RECT WaitForColor(ScreenColor color) const;

    static constexpr RECT kScreen{0, 0, 1600, 1000};

 private:
    // Runs xdotool.
    bool Do(std::vector<std::string> arguments) const;

    std::string m_folder;
    std::unique_ptr<Process> m_server;
    std::string m_display;
    std::unique_ptr<Process> m_windowManager;
};

}  // namespace qm::test
