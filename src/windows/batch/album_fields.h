// The albums in dialogs that save or import pictures: a list with its check box or radio button,
// and a button that makes a new one.
#pragma once

#include <optional>
#include <string>

#include "platform/window.h"

namespace qm {

// Asks for the name and makes the album, which the light table shows from then on. Nothing when the
// person cancelled or that name can't be had, which they have been told then.
std::optional<std::string> CreateNewAlbum(HWND owner);

// Fills a combo box with the albums and selects this one, else the first.
void FillAlbumCombo(HWND window, int combo, const std::string& album);

// A check box "Save to album:" with its list and button.
class AlbumFields {
 public:
    AlbumFields(int check, int list, int makeNew)
        : m_check(check), m_list(list), m_makeNew(makeNew) {}

    void Init(HWND window, bool isOn, const std::string& album);
    bool OnCommand(int control);
    bool IsOn() const { return m_isOn; }
    const std::string& Album() const { return m_album; }

 private:
    void Show();

    const int m_check, m_list, m_makeNew;
    HWND m_window;
    bool m_isOn = false;
    std::string m_album;
};

}  // namespace qm
