// Edits a text of a frame where it stands on the page. Lines break as they will be printed.
#pragma once

#include <memory>

#include "windows/layout/page_view.h"
#include "windows/layout/text_format_bar.h"

namespace qm {

class TextEditor {
 public:
    TextEditor(HWND window, PageView& view, OpenLayout& open)
        : m_window(window), m_view(view), m_open(open) {}
    ~TextEditor();

    static constexpr int kItem = 61920;  // of the window, while a text is edited

    void Begin(uint32_t frame, FrameText which, TextReceivers receivers);
    // Hands the text over. Nothing happens while none is edited.
    void End();
    bool IsOpen() const { return m_frame != 0; }
    // After the view was scrolled, zoomed or moved.
    void Place();
    void OnNotify(int code);  // EN_... of the item

 private:
    double PixelsPerPoint() const;
    // With the text as it is being edited.
    TextPlace PlaceOfText() const;
    void ShowPageTabs(bool isShown);
    void ShowPlace();  // scrolls to the text
    void MoveToText();
    void KeepCaretVisible();
    void TakeText(LayoutFrame& frame, const RichText& text) const;

    HWND m_window;
    PageView& m_view;
    OpenLayout& m_open;
    std::unique_ptr<TextFormatBar> m_bar;
    HWND m_edit;
    uint32_t m_frame = 0;
    FrameText m_which = FrameText::kOuter;
    TextReceivers m_receivers = TextReceivers::kEditedFrame;  // at the beginning
    RichText m_original;
    double m_shownZoom = 0;
    bool m_isScrolledAway = false;  // the control is hidden
};

}  // namespace qm
