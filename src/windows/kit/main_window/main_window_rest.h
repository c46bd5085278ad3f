// For windows that work with other pictures while the main window is open, such as jobs and hot
// folders (`engine/session/lent_session.h`).
#pragma once

namespace qm {

// While it lives, the main window takes no commands, draws nothing and stores nothing, since the
// session isn't the person's.
class MainWindowRest {
 public:
    MainWindowRest();
    ~MainWindowRest();
    MainWindowRest(const MainWindowRest&) = delete;
    MainWindowRest& operator=(const MainWindowRest&) = delete;
};
bool IsMainWindowResting();

// After another image has become the current one, or the former one again: shows it.
void ShowCurrentImage();

}  // namespace qm
