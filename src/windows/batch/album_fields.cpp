/*
 * Lets the person make an album and keeps a check box, an album list and a button in step.
 * `AlbumFields` holds the state that the dialog reads back. `Init` has to come first; after that
 * `OnCommand` takes over changes from the controls, and `Show` writes the state to them again.
 */
#include "windows/batch/album_fields.h"

#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_cut.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

// Texts.
constexpr int kEnterName = 7034, kNameTaken = 7035;
constexpr int kBadName = 61902, kNotCreated = 62604;

}  // namespace

std::optional<std::string> CreateNewAlbum(HWND owner) {
    std::string name = ProposeAlbumName();
    for (;;) {
        const std::optional<std::string> typed = PromptForName(owner, name, kEnterName);
        if (!typed) return std::nullopt;
        // A refused name is offered again at the next prompt, so it can be corrected instead of
        // typed anew.
        name = *typed;
        switch (CreateAlbum(name)) {
            case AlbumNameResult::kDone:
                SetCurrentAlbumName(name);
                return name;
            case AlbumNameResult::kNameTaken:
                ShowWarning(kNameTaken);
                break;
            case AlbumNameResult::kBadName:
                ShowWarning(kBadName);
                break;
            // Another name wouldn't help when writing fails, so this ends the loop, with a text
            // that names the folder.
            case AlbumNameResult::kFailed:
                ShowWarning(TextWithWriteObstacle(
                    kNotCreated, CreateAlbumsFolder().value_or(
                                     LoadText(gGeneralSettings.specialAlbumFolder) + "/")));
                return std::nullopt;
        }
    }
}

void FillAlbumCombo(HWND window, int combo, const std::string& album) {
    ComboReset(window, combo);
    for (const std::string& name : GetAlbumNames()) ComboAddString(window, combo, name);
    FitComboDroppedWidth(window, combo);
    // Entries count from 1 here. An album that has disappeared gives way to the first in the list.
    if (!ComboSelectByText(window, combo, album)) ComboSelect(window, combo, 1);
}

void AlbumFields::Init(HWND window, bool isOn, const std::string& album) {
    m_window = window;
    FillAlbumCombo(window, m_list, album);
    // Read back from the list because the selection may differ from `album`. With no albums the
    // name is empty and the box starts unchecked.
    m_album = ComboGetItemText(window, m_list, ComboGetSelection(window, m_list));
    m_isOn = isOn && !m_album.empty();
    Show();
}

void AlbumFields::Show() {
    SetItemCheck(m_window, m_check, m_isOn);
    EnableItem(m_window, m_check, true);
    EnableItem(m_window, m_list, m_isOn && !m_album.empty());
    // Stays enabled without any albums, unlike the list, so that the first one can be made.
    EnableItem(m_window, m_makeNew, m_isOn);
}

bool AlbumFields::OnCommand(int control) {
    if (control == m_check) {
        m_isOn = IsItemChecked(m_window, m_check);
    } else if (control == m_list) {
        m_album = ComboGetItemText(m_window, m_list, ComboGetSelection(m_window, m_list));
    } else if (control == m_makeNew) {
        // When the person cancels, list and album stay as they were.
        if (const auto name = CreateNewAlbum(m_window)) {
            FillAlbumCombo(m_window, m_list, *name);
            m_album = *name;
        }
    } else {
        // Tells the dialog that the command belongs to another of its controls.
        return false;
    }
    Show();
    return true;
}

}  // namespace qm
