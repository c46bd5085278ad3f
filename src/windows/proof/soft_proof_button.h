// The switch of the soft proof ("Prooftorch" is its trade name) in a window: a picture that says
// whether it is on, and a command that opens its settings. The control palette and the page layout
// each have one.
#pragma once

#include "platform/window.h"

namespace qm {

class ProoftorchButton {
 public:
    // With `needsPrinter` the settings open only when a proof printer and its profile are chosen.
    ProoftorchButton(HWND window, int picture, bool needsPrinter)
        : m_window(window), m_picture(picture), m_needsPrinter(needsPrinter) {
        UpdateImage();
    }

    void UpdateImage() const;
    // Opens the settings, and returns when they are closed.
    void OpenSettings() const;

 private:
    bool CanOpen() const;

    HWND m_window;
    int m_picture;  // a button with a picture
    bool m_needsPrinter;
};

}  // namespace qm
