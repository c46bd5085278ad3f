// The bar above the page while a text is edited: font, colour, styles and alignment of what is
// selected, and fields that are filled in from the picture.
#pragma once

#include <functional>

#include "dialogs/text_format.h"
#include "engine/layout/layout_frame.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

// The frames that get the text when the editing ends.
enum class TextReceivers {
    kNobody = 1,  // it is dropped
    kSelected,
    kThisPage,
    kAllPages,
    kEditedFrame,
};

class TextFormatBar : public DialogPanelBase {
 public:
    struct Choices {
        HWND edit;  // the text that is formatted
        bool isTextFrame = false;
        TextPosition position = TextPosition::kBottom;
        TextReceivers receivers = TextReceivers::kEditedFrame;
    };
    // `changed` runs after the position of a caption has.
    TextFormatBar(HWND owner, const Choices& choices, std::function<void()> changed)
        : DialogPanelBase(owner, dialogs::text_format::kDialog),
          m_choices(choices),
          m_changed(std::move(changed)) {}

    // Opens it inside its owner, with its top left corner there, or further left where it needs the
    // room.
    void PlaceAt(POINT corner);
    const Choices& GetChoices() const { return m_choices; }
    // After the selection has changed.
    void UpdateFormatButtons();

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    void WrapControls(int width);  // what has no room there goes on in further rows
    void ChooseFont();
    void ChooseColor();
    void InsertField();

    Choices m_choices;
    std::function<void()> m_changed;
};

}  // namespace qm
