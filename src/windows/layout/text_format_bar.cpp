#include "windows/layout/text_format_bar.h"

#include <algorithm>

#include "dialogs/text_format.h"
#include "engine/base/geometry/rects.h"
#include "engine/layout/frame_texts.h"
#include "platform/resources.h"
#include "platform/rich_text.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/layout_texts.h"

namespace qm {
using namespace dialogs::text_format;
namespace {

struct AlignmentButton {
    int button;
    RichAlign align;
};
constexpr AlignmentButton kAlignments[] = {{kLeft, RichAlign::kLeft},
                                           {kCentre, RichAlign::kCenter},
                                           {kRight, RichAlign::kRight},
                                           {kJustify, RichAlign::kJustify}};

// Labels of tags end with a colon.
std::string FieldLabel(const TextField& field) {
    std::string label = LoadString(field.labelId);
    while (label.ends_with(' ') || label.ends_with(':')) label.pop_back();
    return label;
}

}  // namespace

bool TextFormatBar::OnInitDialog() {
    for (const int text :
         {kApplyToNoneText, kApplyToSelectedText, kApplyToPageText, kApplyToAllText}) {
        ComboAddString(m_window, kReceivers, LoadString(text));
    }
    const bool isForMany = m_choices.receivers != TextReceivers::kEditedFrame;
    if (isForMany) ComboSelect(m_window, kReceivers, static_cast<int>(m_choices.receivers));
    for (const int item : {kReceivers, kReceiversLabel}) {
        ShowItemUnlessOffscreen(m_window, item, isForMany);
    }
    for (const int item : {kField, kBelow, kAbove}) {
        EnableItem(m_window, item, !m_choices.isTextFrame);
    }
    UpdateFormatButtons();
    return false;  // the text keeps the focus
}

void TextFormatBar::PlaceAt(POINT corner) {
    constexpr int kMargin = 8;  // units
    OpenAsPage();
    const int margin = UnitsToPixels(m_window, kMargin);
    RECT room, all;
    if (!GetClientRect(m_owner, &room)) return;
    WrapControls(room.right - margin);
    FitWindowToChildren(m_window, margin);
    if (!GetClientRect(m_window, &all)) return;
    const int left = std::clamp(room.right - all.right, 0, static_cast<int>(corner.x));
    MoveWindowToRect(m_window, {left, corner.y, left + all.right, corner.y + all.bottom});
    FillItem(m_window, 0, GetSysColor(COLOR_BTNFACE));  // over the page's ruler
    ShowWindow(m_window, SW_SHOW);
    BringWindowToTop(m_window);
}

void TextFormatBar::WrapControls(int width) {
    constexpr int kGap = 4;  // units
    constexpr int kButtons[] = {kFont, kColor,  kField, kBold,    kItalic, kUnderline,
                                kLeft, kCentre, kRight, kJustify, kBelow,  kAbove};
    RECT first, rect;
    if (!GetItemRect(m_window, kFont, &first)) return;
    int back = 0, down = 0;
    for (const int item : kButtons) {
        if (!GetItemRect(m_window, item, &rect)) continue;
        if (rect.right - back > width) {
            back = rect.left - first.left;
            down += GetRectHeight(first) + UnitsToPixels(m_window, kGap);
        }
        MoveItemToRect(m_window, item,
                       {rect.left - back, rect.top + down, rect.right - back, rect.bottom + down});
    }
    for (const int item : {kReceiversLabel, kReceivers}) {
        if (!GetItemRect(m_window, item, &rect)) continue;
        MoveItemToRect(
            m_window, item,
            {rect.left, rect.top + down, std::min<int>(rect.right, width), rect.bottom + down});
    }
}

void TextFormatBar::UpdateFormatButtons() {
    if (!m_window) return;
    const RichSelection selection = GetRichSelection(m_choices.edit);
    const auto show = [this](int item, bool isOn) { SetItemCheck(m_window, item, isOn); };
    for (const auto& [button, align] : kAlignments) show(button, selection.align == align);
    show(kBold, selection.format.bold);
    show(kItalic, selection.format.italic);
    show(kUnderline, selection.format.underline);
    if (m_choices.isTextFrame) return;
    show(kBelow, m_choices.position == TextPosition::kBottom);
    show(kAbove, m_choices.position == TextPosition::kTop);
}

bool TextFormatBar::OnCommand(int control, int notification) {
    const AlignmentButton* const alignment =
        std::ranges::find(kAlignments, control, &AlignmentButton::button);
    RichFormat format = GetRichSelection(m_choices.edit).format;
    const auto toggle = [&](bool RichFormat::*style, RichPart part) {
        format.*style = !(format.*style);
        FormatRichSelection(m_choices.edit, part, format);
    };
    switch (control) {
        case kFont:
            ChooseFont();
            break;
        case kColor:
            ChooseColor();
            break;
        case kBold:
            toggle(&RichFormat::bold, RichPart::kBold);
            break;
        case kItalic:
            toggle(&RichFormat::italic, RichPart::kItalic);
            break;
        case kUnderline:
            toggle(&RichFormat::underline, RichPart::kUnderline);
            break;
        case kBelow:
        case kAbove:
            m_choices.position = control == kBelow ? TextPosition::kBottom : TextPosition::kTop;
            m_changed();
            break;
        case kField:
            InsertField();
            break;
        case kReceivers:
            if (notification != CBN_SELCHANGE) return true;
            m_choices.receivers =
                static_cast<TextReceivers>(ComboGetSelection(m_window, kReceivers));
            break;
        default:
            if (alignment == std::end(kAlignments)) return false;
            AlignRichSelection(m_choices.edit, alignment->align);
            break;
    }
    UpdateFormatButtons();
    SetFocus(m_choices.edit);
    return true;
}

// The text shows each choice at once; what it shows stays.
void TextFormatBar::ChooseFont() {
    RichFormat shown = GetRichSelection(m_choices.edit).format;
    const auto apply = [&](const RichFormat& format) {
        const auto take = [&](bool isOther, RichPart part) {
            if (isOther) FormatRichSelection(m_choices.edit, part, format);
        };
        take(format.face != shown.face, RichPart::kFace);
        take(format.points != shown.points, RichPart::kPoints);
        take(format.bold != shown.bold, RichPart::kBold);
        take(format.italic != shown.italic, RichPart::kItalic);
        take(format.underline != shown.underline, RichPart::kUnderline);
        shown = format;
    };
    if (const auto chosen = ChooseTextFont(m_window, shown, apply)) apply(*chosen);
}

void TextFormatBar::ChooseColor() {
    RichFormat format = GetRichSelection(m_choices.edit).format;
    const auto apply = [&](COLORREF color) {
        format.color = color;
        FormatRichSelection(m_choices.edit, RichPart::kColor, format);
    };
    if (const auto color = ChooseTextColor(m_window, format.color, apply)) apply(*color);
}

void TextFormatBar::InsertField() {
    constexpr int kFirstCommand = 1;
    const std::span<const TextField> fields = TextFields();
    PopupMenu menu;
    const auto add = [&](PopupMenu& target, FieldKind kind) {
        for (size_t i = 0; i < fields.size(); ++i) {
            if (fields[i].kind == kind)
                target.Add(kFirstCommand + static_cast<int>(i), FieldLabel(fields[i]));
        }
    };
    add(menu, FieldKind::kFile);
    menu.AddLine();
    for (const auto& [kind, label] : {std::pair(FieldKind::kCamera, kCameraFieldsText),
                                      std::pair(FieldKind::kImage, kImageFieldsText),
                                      std::pair(FieldKind::kGps, kGpsFieldsText)}) {
        PopupMenu inner;
        add(inner, kind);
        menu.AddMenu(inner, label);
    }
    const int chosen = menu.Choose(m_window, GetCursorPos());
    if (chosen < kFirstCommand) return;
    ReplaceRichTextSelection(m_choices.edit, fields[chosen - kFirstCommand].token);
}

}  // namespace qm
