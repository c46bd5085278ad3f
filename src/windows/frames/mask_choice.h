// The list in which a person chooses the selection mask of a correction, and the button beside it.
// The first entries of the list draw, invert, move and delete masks. The button draws with a lasso,
// a polygon or a brush; held for a second, it offers these three.
//
// A dialog that has the pair forwards the messages of both to it. The list is an owner-drawn combo
// box.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "windows/frames/mask_tools.h"
#include "windows/kit/dialogs/input.h"

namespace qm {

class MaskChoice {
 public:
    struct Owner {
        FourCharCode type = kMaskType;  // red-eye areas can't be inverted
        // The mask that the correction uses; empty: none.
        std::function<std::string()> name;
        std::function<void(const std::string&)> setName;
        // Where the tool of the button is kept: a `MaskTool` in the general settings.
        uint8_t* tool = nullptr;
        // A person begins to change something: the time for an undo point.
        std::function<void()> beforeChange = {};
        // Another mask was chosen, or its area has changed: to be shown.
        std::function<void()> changed = {};
        // Masks that must stay because other corrections use them.
        std::function<RecordsInUse()> masksInUse = {};
        // Where masks are drawn. None: on the preview.
        std::function<std::vector<MaskPlace>()> places = {};
    };
    void Attach(HWND dialog, int list, int button, Owner owner);

    // Fills the list and selects the mask in use. One that no longer exists stays chosen, and the
    // correction does nothing: without a name it would change the whole picture.
    void Show();

    // Answer whether the message was meant for the list or the button.
    bool HandleCommand(int control, int notification);
    // The button acts as soon as it is pressed.
    bool HandleMouse(const MouseInput& mouse);

    // For a press on the preview: with Shift or Alt it changes the mask in use, if there is one.
    bool ChangesMask() const;
    int Cursor() const { return GetMaskToolCursor(Tool(), false); }
    // Follows the mouse, whose button is down already. `place` is where it was pressed.
    void DrawPressed(bool beginsNew, const MaskPlace& place = {});

 private:
    MaskTool Tool() const;
    // The mask that a tool may change: a copy, when others use the same one. Nothing, and the
    // person knows, when that couldn't be stored.
    std::optional<std::string> MaskToChange() const;
    // Takes over what a tool has changed. A copy that it left alone goes again.
    void FinishChange(const std::string& name, bool isChanged);
    void Invert();
    void GreyEntries(bool hasMask, bool hasStoredMasks);
    void ShowToolButton(bool isPressed);
    void ChooseEntry();
    void RunToolButton();
    // Waits until the person begins on one of the places. Null when they gave up.
    const MaskPlace* WaitForStart(const std::function<int()>& cursor);
    void Draw(bool beginsNew);
    void Move();
    void Delete();
    void Changed();

    HWND m_dialog;
    int m_list = 0;
    int m_button = 0;
    Owner m_owner;
    std::vector<int> m_entries;  // texts of the fixed entries, 0: a separator
    std::vector<MaskPlace> m_places;
    bool m_isBusy = false;
};

}  // namespace qm
