/*
 * Builds a private X screen, runs the program on it and works it from outside. The constructor's
 * order matters: the number that the server reports becomes the DISPLAY of the window manager, of
 * the program and of xdotool. Mouse and keys go through Do and Try as short xdotool runs, while
 * Find reads the server's screen file to see the result. Waits poll until something holds, and
 * what fails ends in Require, which saves the screen and throws.
 */
#include "desktop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <regex>
#include <stdexcept>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/geometry/rects.h"
#include "platform/base/files.h"

namespace qm::test {
namespace {

// A file that can't be read gives an empty text, so a caller can look again and again before the
// file is there.
std::string ReadText(const std::string& path) {
    const auto bytes = ReadWholeFile(path);
    return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

}  // namespace

Desktop::Desktop(std::string folder) : m_folder(std::move(folder)) {
    // Makes one level only, so the parent must exist. A folder that is there already is no error.
    std::filesystem::create_directory(m_folder);
    // The server chooses a free number, and writes it when it is ready.
    m_server = std::make_unique<Process>(
        std::vector<std::string>{"Xvfb", "-displayfd", "2", "-screen", "0", "1600x1000x24",
                                 "-noreset", "-nolisten", "tcp", "-fbdir", m_folder},
        m_folder + "/server");
    // The match holds iterators into this text. Both live outside of the lambda, and the text must
    // not change until the number has been taken from it.
    std::string told;
    std::smatch number;
    const bool hasServer = WaitFor([&] {
        told = ReadText(m_folder + "/server");
        // The line break must follow the digits: of a half-written "12" the file may hold just
        // "1", which isn't taken. The first group lets messages stand on the lines before.
        return std::regex_search(told, number, std::regex("(^|\\n)([0-9]+)\\n"));
    });
    Require(hasServer, "Xvfb doesn't start: " + told);
    m_display = ":" + number.str(2);

    // openbox runs the touch command once it has started, so the existence of this file is the
    // signal. A file left from an earlier desktop in the same folder would end the wait too early.
    const std::string ready = m_folder + "/ready";
    m_windowManager =
        std::make_unique<Process>(std::vector<std::string>{"env", "DISPLAY=" + m_display, "openbox",
                                                           "--startup", "touch " + ready},
                                  m_folder + "/openbox");
    const bool hasManager = WaitFor([&] { return std::filesystem::exists(ready); });
    Require(hasManager, "openbox doesn't start: " + ReadText(m_folder + "/openbox"));
}

// Works only within a running test, because outside of one there is no current test to give its
// name to the picture.
void Desktop::Require(bool isTrue, const std::string& problem) const {
    if (isTrue) return;
    const std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
    const std::filesystem::path kept = std::filesystem::absolute(name + ".xwd");
    std::error_code error;
    // With an error code a failed copy throws nothing: it only leaves out the second line of the
    // message, and the real problem is still told. The copy goes to the working directory, apart
    // from the files of the test.
    std::filesystem::copy_file(m_folder + "/Xvfb_screen0", kept,
                               std::filesystem::copy_options::overwrite_existing, error);
    throw std::runtime_error(problem + (error ? "" : "\nThe screen shows: " + kept.string()));
}

void Desktop::WaitUntil(const std::function<bool()>& isTrue, const std::string& problem) const {
    Require(WaitFor(isTrue), problem);
}

// env wants its options before the assignments, and takes the first word after them as the
// command. It then becomes that command, so signals and the exit status of the Process are those
// of the program itself. Another start empties "messages" first.
std::unique_ptr<Process> Desktop::Start(const std::vector<std::string>& arguments) const {
    // In English, whatever the desktop of the developer has.
    std::vector<std::string> all{"env",
                                 "-u",
                                 "WAYLAND_DISPLAY",
                                 "-u",
                                 "LANGUAGE",
                                 "LC_ALL=C.UTF-8",
                                 "DISPLAY=" + m_display,
                                 "QT_QPA_PLATFORM=xcb",
                                 QM_PROGRAM};
    all.insert(all.end(), arguments.begin(), arguments.end());
    return std::make_unique<Process>(all, m_folder + "/messages");
}

// Waits until xdotool has ended, so the events of successive calls keep their order. A run that is
// killed or stuck gives -1 and counts as failed, as does a status other than 0.
bool Desktop::Try(std::vector<std::string> arguments) const {
    arguments.insert(arguments.begin(), {"env", "DISPLAY=" + m_display, "xdotool"});
    return Process(arguments, m_folder + "/xdotool").Wait() == 0;
}

void Desktop::Do(const std::vector<std::string>& arguments) const {
    Require(Try(arguments), "xdotool fails: " + ReadText(m_folder + "/xdotool"));
}

// Whether it is so for a while. Windows find their places and the keyboard in several steps.
bool WaitUntilItStays(const std::function<bool()>& isTrue) {
    constexpr int kLooks = 10;
    int looks = 0;
    return WaitFor([&] {
        // One miss begins the count anew: nine hits and a miss give 0. With the 20 ms that WaitFor
        // sleeps between looks, the state has to last for nearly 0.2 seconds.
        looks = isTrue() ? looks + 1 : 0;
        return looks == kLooks;
    });
}

bool Desktop::HasKeyboard(const std::string& title) const {
    // xdotool writes the title to its output.
    const std::string file = m_folder + "/active";
    // Process drops the standard output and keeps only the errors, so the shell sends the title
    // there.
    Process({"sh", "-c", "DISPLAY=" + m_display + " xdotool getactivewindow getwindowname >&2"},
            file)
        .Wait();
    std::string name = ReadText(file);
    // Without its line break the text is just the title, so that a pattern ending in "$" meets its
    // end.
    if (name.ends_with('\n')) name.pop_back();
    return std::regex_search(name, std::regex(title));
}

void Desktop::WaitForKeyboard(const std::string& title) const {
    Require(WaitUntilItStays([&] { return HasKeyboard(title); }), "keys don't go to " + title);
}

void Desktop::Activate(const std::string& title) const {
    const bool isActive = WaitUntilItStays([&] {
        if (HasKeyboard(title)) return true;
        // The window may not exist yet, so a failure here is expected and the next look tries
        // again. Even a success returns false: only HasKeyboard proves that the keyboard has
        // arrived, and that starts the count. The title must be a pattern that both std::regex and
        // xdotool understand.
        Try({"search", "--onlyvisible", "--name", title, "windowactivate"});
        return false;
    });
    Require(isActive, "no window with the title " + title);
}

void Desktop::Press(const std::vector<std::string>& keys) const {
    std::vector<std::string> arguments{"key", "--clearmodifiers"};
    arguments.insert(arguments.end(), keys.begin(), keys.end());
    Do(arguments);
}

void Desktop::HoldKey(const std::string& key) const {
    // One xdotool run does all three steps, so no start of another process adds to the time for
    // which the key is down.
    Do({"keydown", key, "sleep", "1.2", "keyup", key});
}

void Desktop::Type(const std::string& text) const { Do({"type", text}); }

void Desktop::MoveMouse(POINT point) const {
    Do({"mousemove", std::to_string(point.x), std::to_string(point.y)});
}

void Desktop::HoldMouse(bool isDown) const { Do({isDown ? "mousedown" : "mouseup", "1"}); }

std::optional<RECT> Desktop::Find(ScreenColor color, const RECT& area) const {
    // The server keeps its screen in a file: numbers of 32 bits with the highest byte first, a list
    // of colours, and four bytes for each pixel, blue first.
    const auto file = ReadWholeFile(m_folder + "/Xvfb_screen0");
    if (!file) return std::nullopt;
    const std::span bytes(*file);
    // The index counts numbers, not bytes: 12 means the bytes 48 to 51. A number that can't be
    // read counts as 0.
    const auto number = [&](size_t index) {
        return ReadField<uint32_t>(bytes, index * 4, std::endian::big).value_or(0);
    };
    constexpr size_t kHeaderSize = 0, kRowBytes = 12, kColors = 19, kColorSize = 12;
    // For example, a header of 160 bytes and 256 colours put the first pixel at 160 + 256 * 12 =
    // 3232. With rows of 6400 bytes the pixel at x = 10, y = 2 is then at 3232 + 12800 + 40 =
    // 16072.
    const size_t start = number(kHeaderSize) + number(kColors) * kColorSize;
    // Holds for each channel by itself: a blue of 200 accepts 152 to 248.
    constexpr int kTolerance = 48;  // screens show other colours than files hold
    const auto isClose = [](int a, int b) { return std::abs(a - b) <= kTolerance; };
    std::optional<RECT> found;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        for (int32_t x = area.left; x < area.right; ++x) {
            const size_t at = start + size_t{number(kRowBytes)} * y + size_t{4} * x;
            // A file too short for the area gives nothing at all, not the bounds of the part that
            // could be read.
            if (at + 4 > bytes.size()) return std::nullopt;
            if (isClose(bytes[at], color.blue) && isClose(bytes[at + 1], color.green) &&
                isClose(bytes[at + 2], color.red)) {
                // Right and bottom lie one beyond the last pixel: hits from x = 300 to 599 give
                // 300 and 600. The first hit is joined with an empty rectangle, which JoinRects
                // has to leave out, or the bounds would reach to 0, 0.
                found = JoinRects(found.value_or(RECT{}), {x, y, x + 1, y + 1});
            }
        }
    }
    return found;
}

RECT Desktop::WaitForColor(ScreenColor color, const RECT& area) const {
    RECT place{};
    const bool isThere = WaitUntilItStays([&] {
        // Keeps the new bounds and compares them with those of the look before. The first hit
        // therefore never counts, and a window that still moves or grows starts the count again.
        // Nothing found is the empty rectangle, which doesn't count either.
        const RECT before = std::exchange(place, Find(color, area).value_or(RECT{}));
        return place != RECT{} && place == before;
    });
    Require(isThere, "the colour doesn't appear");
    return place;
}

}  // namespace qm::test
