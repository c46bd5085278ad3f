/*
 * Lays a rich edit control over the page while a text is edited, and writes the result into the
 * layout when that ends. Begin opens the control and the format bar, Place and OnNotify keep the
 * control in step with scrolling, zoom and typing, and End hands the text to the frames. Until
 * then the layout keeps its old text: PlaceOfText measures a copy of the frame that has the typed
 * one. Whether a text is being edited depends on m_frame alone, which is 0 when there is none.
 */
#include "windows/layout/text_editor.h"

#include <algorithm>

#include "dialogs/page_window.h"
#include "engine/base/geometry/rects.h"
#include "engine/layout/frame_texts.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/rich_text.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/print/page_drawing.h"

namespace qm {
using namespace dialogs::page_window;
namespace {

constexpr double kMmPerPoint = kMmPerInch / 72;
constexpr double kLeastHeight = 6;  // mm, of an empty text

// Besides the edited frame.
bool IsReceiver(const LayoutFrame& frame, TextReceivers receivers, int shownPage) {
    if (!frame.IsPicture()) return false;
    return receivers == TextReceivers::kAllPages ||
           (receivers == TextReceivers::kThisPage && frame.page == shownPage) ||
           (receivers == TextReceivers::kSelected && frame.isSelected);
}

}  // namespace

// Drops a text that is still being edited, as only End hands it over.
TextEditor::~TextEditor() { DestroyWindow(m_edit); }

double TextEditor::PixelsPerPoint() const { return m_view.GetScale().pixelsPerMm * kMmPerPoint; }

TextPlace TextEditor::PlaceOfText() const {
    // The frame must still be in the layout; Place ends the editing once it is gone. While Begin
    // sets things up there is no bar yet, and the stored position counts.
    LayoutFrame frame = *m_open.layout.FindFrame(m_frame);
    FrameTextBlock& block = TextBlockOf(frame, m_which);
    block.text = GetRichText(m_edit);
    if (m_bar) block.position = m_bar->GetChoices().position;
    // A text at the side of a picture would have no width before anything is typed.
    TextPlace place = PlaceText(frame, m_which, m_open.paper, MeasureTextMm);
    if (!frame.isTextFrame) {
        // A picture 20 mm wide gives its text at least 20 mm, one of 90 mm at least 30. Text
        // frames keep the size that PlaceText found.
        place.rect.width = std::max(place.rect.width, std::min(UprightRect(frame).width, 30.0));
        place.rect.height = std::max(place.rect.height, kLeastHeight);
    }
    return place;
}

void TextEditor::Begin(uint32_t number, FrameText which, TextReceivers receivers) {
    // Ends an earlier text before the frame is looked up, since End can change the layout and a
    // pointer taken before it might no longer hold.
    End();
    const LayoutFrame* const frame = m_open.layout.FindFrame(number);
    if (!frame || frame->IsSlot()) return;
    const FrameTextBlock& block = TextBlockOf(*frame, which);
    m_frame = number;
    m_which = which;
    m_receivers = receivers;
    // Each picture gets its own values again.
    m_original = receivers == TextReceivers::kEditedFrame
                     ? block.text
                     : RestorePlaceholders(block.text, block.plainText, frame->picturePath,
                                           frame->displayPath);
    m_edit = CreateWindow({.type = WindowType::RichEdit,
                           .parent = m_window,
                           .id = kItem,
                           .style = WS_CHILD | WS_TABSTOP});
    m_shownZoom = PixelsPerPoint();
    SetRichText(m_edit, m_original, m_shownZoom, PlaceOfText().rect.width / kMmPerPoint);
    m_bar = std::make_unique<TextFormatBar>(
        m_window, TextFormatBar::Choices{m_edit, frame->isTextFrame, block.position, receivers},
        [this] { MoveToText(); });
    m_view.SetEditedText(number, which);
    ShowPlace();
    MoveToText();
    // Shown only now: OnNotify ignores an invisible control, so messages from filling it above do
    // not move anything.
    ShowWindow(m_edit, SW_SHOW);
    RECT strip{};
    GetItemRect(m_window, kPageStrip, &strip);
    ShowPageTabs(false);
    m_bar->PlaceAt({strip.left, 0});
    SetFocus(m_edit);
    SelectText(m_edit);
}

// The bar stands in their place.
void TextEditor::ShowPageTabs(bool isShown) {
    for (const int item : {kPageStrip, kAddPage, kDeletePage}) {
        ShowItemUnlessOffscreen(m_window, item, isShown);
    }
}

void TextEditor::ShowPlace() { m_view.ShowPart(m_view.GetScale().ToPixels(PlaceOfText().rect)); }

void TextEditor::MoveToText() {
    const TextPlace place = PlaceOfText();
    RECT rect = m_view.GetScale().ToPixels(place.rect);
    MapRectBetweenWindows(m_view.Item(), m_window, &rect);
    ClipRect(rect, m_view.GetInnerRect());
    m_isScrolledAway = IsRectEmpty(rect);
    // Parked outside of the window instead of hidden, because OnNotify passes over an invisible
    // control and typing has to bring the text back into view.
    if (m_isScrolledAway) {
        MoveWindow(m_edit, -1, -1, 1, 1);
        return;
    }
    MoveWindow(m_edit, rect.left, rect.top, GetRectWidth(rect), GetRectHeight(rect));
    BringWindowToTop(m_edit);
}

void TextEditor::Place() {
    if (!IsOpen()) return;
    if (!m_open.layout.FindFrame(m_frame)) return End();  // its frame is gone
    // The text is set for one zoom, so a new zoom means filling the control again. The selection
    // is read before that and restored after it, so the user can go on typing at the same place.
    if (const double zoom = PixelsPerPoint(); zoom != m_shownZoom) {
        m_shownZoom = zoom;
        const RichSelection selection = GetRichSelection(m_edit);
        SetRichText(m_edit, GetRichText(m_edit), zoom, PlaceOfText().rect.width / kMmPerPoint);
        SelectText(m_edit, selection.start, selection.end);
    }
    MoveToText();
}

void TextEditor::OnNotify(int code) {
    if (!IsOpen() || !IsWindowVisible(m_edit)) return;
    // Typing can change the size of the text, so the control is moved before the caret is looked
    // for.
    if (code == EN_CHANGE) MoveToText();
    if (code == EN_SELCHANGE && m_bar) m_bar->UpdateFormatButtons();
    if (code == EN_CHANGE || code == EN_SELCHANGE) KeepCaretVisible();
}

void TextEditor::KeepCaretVisible() {
    // Only MoveToText sets the flag, so the second test counts on Place being called when
    // ShowPlace scrolls the view.
    if (m_isScrolledAway) ShowPlace();
    if (m_isScrolledAway) return;  // it stands outside of the paper
    RECT caret = GetRichCaret(m_edit);
    MapRectBetweenWindows(m_edit, m_view.Item(), &caret);
    m_view.ShowPart(caret);
}

void TextEditor::End() {
    if (!IsOpen()) return;
    // Zero from here on, so a call that comes back while the bar and the control are taken down
    // finds nothing open. Text and choices are read before both are gone.
    const uint32_t number = std::exchange(m_frame, 0);
    RichText text = GetRichText(m_edit);
    const TextFormatBar::Choices choices = m_bar->GetChoices();
    m_bar = nullptr;
    ShowPageTabs(true);
    DestroyWindow(std::exchange(m_edit, HWND()));
    m_view.SetEditedText(0, m_which);
    if (CutRichText(text)) MessageBeep();

    const LayoutFrame* const edited = m_open.layout.FindFrame(number);
    // If the frame is gone there is nothing to compare, and only a new choice of receivers still
    // leads to an edit.
    const bool isOther = edited && (text != m_original ||
                                    choices.position != TextBlockOf(*edited, m_which).position);
    const bool hasOtherReceivers = choices.receivers != m_receivers;
    if (hasOtherReceivers) m_open.prefs.imageTextChoice = static_cast<int>(choices.receivers);
    // Without a change no Edit is made. A new choice of receivers is enough for one: going from
    // the edited frame to the whole page hands even an untouched text to the pictures there. With
    // kNobody the typed text is dropped.
    if (choices.receivers == TextReceivers::kNobody || (!hasOtherReceivers && !isOther)) {
        return m_open.changed();
    }
    m_open.Edit([&] {
        for (LayoutFrame& frame : m_open.layout.frames) {
            if (frame.layerNumber != number &&
                !IsReceiver(frame, choices.receivers, m_open.layout.currentPage))
                continue;
            TextBlockOf(frame, m_which).position = choices.position;
            TakeText(frame, text);
        }
    });
}

// Each frame gets the fields of its own picture.
void TextEditor::TakeText(LayoutFrame& frame, const RichText& text) const {
    FrameTextBlock& block = TextBlockOf(frame, m_which);
    // Taken before the placeholders are filled in, as Begin needs it to bring them back. Filling
    // them in can make the text longer, hence the second cut below.
    block.plainText = PlainText(text);
    block.text = ExpandPlaceholders(text, frame.picturePath, frame.displayPath);
    if (CutRichText(block.text)) MessageBeep();
}

}  // namespace qm
