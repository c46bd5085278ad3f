// What the desktop does for the program: file dialogs, choice of colours, sounds, opening
// documents, monitors.
#pragma once

#include <functional>
#include <optional>

#include "platform/gdi.h"
#include "platform/window.h"

namespace qm {

// --- Files ----------------------------------------------------------------------------------

struct FileDialog {
    HWND owner;
    std::string title = {};
    std::string folder = {};
    std::string name = {};  // proposed file name
    struct Filter {
        std::string text;      // "JPEG pictures"
        std::string patterns;  // "*.jpg *.jpeg", matched without regard to case
    };
    std::vector<Filter> filters = {};
    int filter = 0;              // in and out: the chosen one
    std::string extension = {};  // added to a typed name without one
    bool save = false;
    bool asksToReplace = true;  // before the name of an existing file is taken for saving
    bool several = false;
    // Makes the picture shown beside the list for a file (at most 200 template units a side).
    std::function<HBITMAP(const std::string& path)> preview = {};

    // Places with names, such as albums. While the box is checked, the chosen one takes the place
    // of the folder.
    struct Places {
        std::string label;  // of the box
        std::vector<std::string> names;
        std::string chosen;  // in and out
        bool isOn = false;   // in and out
        std::string newLabel;
        std::function<std::string()> makeNew = {};  // answers the new name; empty: none was made
    };
    std::optional<Places> places = {};

    // A button beside the places, for the options of the chosen filter.
    struct FilterOptions {
        std::string label;
        std::string hint;
        std::function<bool(int filter)> exist = {};
        std::function<void(int filter)> show = {};
    };
    std::optional<FilterOptions> options = {};
};
std::vector<std::string> ChooseFiles(FileDialog& dialog);  // empty: cancelled
std::string ChooseFolder(HWND owner, std::string_view title, std::string_view folder);

// Moves a file or a folder with all that is in it to the trash of the desktop; of a link, the link
// alone. False, and everything as it was, where there is none.
bool MoveToTrash(const std::string& path);

// A letter and its accent as one character. Names of files from a Mac have them one by one.
std::wstring JoinAccents(const std::wstring& text);

// --- Colours --------------------------------------------------------------------------------

std::optional<COLORREF> ChooseColor(HWND owner, COLORREF initial, std::string_view title = {});

// --- Sounds and documents -------------------------------------------------------------------

void MessageBeep();
// Whether windows can be opened. Qt would end the program when it finds out itself.
bool HasDisplay();
// Hands a file or an address to the desktop as one argument; no shell sees it. Returns at once.
// False when it can't be opened; where that only turns out later, or at once, `failed` is called
// on the thread of the windows.
bool OpenDocument(std::string_view pathOrAddress, std::function<void()> failed = {});

// --- Monitors and windows -------------------------------------------------------------------

// The desktop keeps `window` above the other one from now on, as it did with its owner.
bool KeepWindowAbove(HWND window, HWND other);

struct MONITORINFO {
    RECT rcMonitor;
    RECT rcWork;  // without the desktop's panels
    bool primary = false;
    std::string name;
    std::string model;
};
std::vector<HMONITOR> Monitors();
HMONITOR MonitorFromPoint(POINT screenPoint);  // the nearest one
HMONITOR MonitorFromWindow(HWND window);
bool GetMonitorInfo(HMONITOR monitor, MONITORINFO* info);
// The ICC profile that the desktop has set for it; empty when there is none or nobody says.
std::vector<uint8_t> ReadMonitorProfile(HMONITOR monitor);

}  // namespace qm
