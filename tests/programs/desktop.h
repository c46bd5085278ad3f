// A screen without a monitor, with a window manager, on which a test uses the program as a person
// does: with events of mouse and keyboard from the display server, and by looking. What fails or
// doesn't come throws an exception, which ends the test and keeps a picture of the screen.
#pragma once

#include <functional>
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
    // `folder` is for its files.
    explicit Desktop(std::string folder);
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    // The program, on this screen. Its messages go into the file "messages".
    std::unique_ptr<Process> Start(const std::vector<std::string>& arguments) const;

    // Waits for a window with this title (a regular expression) and gives it the keyboard.
    void Activate(const std::string& title) const;
    // The same for one that gets it by itself.
    void WaitForKeyboard(const std::string& title) const;
    // "Return", "ctrl+q", one after the other.
    void Press(const std::vector<std::string>& keys) const;
    void HoldKey(const std::string& key) const;  // until it has repeated itself many times
    void Type(const std::string& text) const;
    void MoveMouse(POINT point) const;
    void HoldMouse(bool isDown) const;

    // For what can't be seen. `problem` tells that it hasn't come true.
    void WaitUntil(const std::function<bool()>& isTrue, const std::string& problem) const;
    // The bounds of what has about this colour, once it is there and stays in its place.
    RECT WaitForColor(ScreenColor color, const RECT& area = {0, 0, 1600, 1000}) const;

 private:
    std::optional<RECT> Find(ScreenColor color, const RECT& area) const;
    void Require(bool isTrue, const std::string& problem) const;
    bool HasKeyboard(const std::string& title) const;
    // Runs xdotool.
    void Do(const std::vector<std::string>& arguments) const;
    bool Try(std::vector<std::string> arguments) const;

    std::string m_folder;
    std::unique_ptr<Process> m_server;
    std::string m_display;
    std::unique_ptr<Process> m_windowManager;
};

}  // namespace qm::test
