/*
 * Measures and paints owner-drawn entries of combo boxes and lists. The look of a combo entry is
 * packed into its item data as bits, while a list entry's item data points to an `IconListEntry`.
 * Both draw functions work from left to right on a shrinking rectangle `rest`: first the
 * highlight, then a picture, icon or mark that moves the left edge, then the text or line, and
 * last the focus frame. Text and colours come from shared helpers, so the two kinds differ only in
 * what stands before the text.
 */
#include "windows/kit/controls/icon_items.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

constexpr int kSmallPictures[] = {7045, 7047, 7072};
constexpr int kMarkWidth = 10;
constexpr int kLineSpacing = 4;
constexpr int kIconSize = 16;
constexpr int kBoldWeight = 700;

TEXTMETRIC MetricsOf(HDC dc) {
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    return metrics;
}

// Measuring comes without a device context to draw on, so the stock font is measured in a
// temporary one.
int TextLineHeight() {
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, GetStockFont());
    const int height = MetricsOf(dc).tmHeight;
    DeleteDC(dc);
    return height + UnitsToPixels(nullptr, kLineSpacing);
}

// Draws with a variant of the font that is in use, while it lives.
class FontVariant {
 public:
    // The control's own font is selected in any case; a second font is created only for italic or
    // bold entries.
    FontVariant(HDC dc, HWND control, uint32_t flags) : m_dc(dc) {
        const HFONT own = GetWindowFont(control);
        m_old = SelectObject(dc, own);
        if (!(flags & (kItemItalic | kItemBold))) return;
        LOGFONT font;
        GetLogFont(own, &font);
        font.lfItalic = flags & kItemItalic;
        if (flags & kItemBold) font.lfWeight = kBoldWeight;
        m_variant = CreateFontIndirect(font);
        SelectObject(dc, m_variant);
    }
    ~FontVariant() {
        // The old font goes back first, because a font must not be deleted while it is selected
        // into a device context.
        SelectObject(m_dc, m_old);
        if (m_variant) DeleteObject(m_variant);
    }
    FontVariant(const FontVariant&) = delete;
    FontVariant& operator=(const FontVariant&) = delete;

 private:
    HDC m_dc;
    HFONT m_old;
    HFONT m_variant;
};

// The order decides: a greyed entry stays grey even when it is selected, which fits
// `DrawBackground`, as that gives it no highlight.
int TextColor(const DRAWITEMSTRUCT& draw, uint32_t flags) {
    if (draw.itemState & ODS_DISABLED || flags & kComboGreyedBit) return COLOR_GRAYTEXT;
    if (draw.itemState & ODS_SELECTED) return COLOR_HIGHLIGHTTEXT;
    return draw.itemState & ODS_COMBOBOXEDIT ? COLOR_BTNTEXT : COLOR_WINDOWTEXT;
}

// The same drawing code serves both kinds of control, so the control type chooses the message.
std::string EntryText(const DRAWITEMSTRUCT& draw) {
    std::string text;
    const unsigned message = draw.CtlType == ODT_COMBOBOX ? CB_GETLBTEXT : LB_GETTEXT;
    SendMessage(draw.hwndItem, message, static_cast<uintptr_t>(draw.itemID), &text);
    return text;
}

// The text, or a line in its place, in what is left of the item.
void DrawEntry(const DRAWITEMSTRUCT& draw, RECT rest, uint32_t flags) {
    const FontVariant font(draw.hDC, draw.hwndItem, flags);
    // Bold and italic entries are never lines.
    if (flags & kItemLine && !(flags & (kItemItalic | kItemBold))) {
        // The line is one pixel high: an item from 10 to 30 gets it from 20 to 21.
        const int middle = (rest.top + rest.bottom) / 2;
        FillRect(draw.hDC, {rest.left, middle, rest.right, middle + 1},
                 SolidBrush(GetSysColor(COLOR_GRAYTEXT)));
        return;
    }
    SetTextColor(draw.hDC, GetSysColor(TextColor(draw, flags)));
    SetBkMode(draw.hDC, TRANSPARENT);
    DrawText(draw.hDC, EntryText(draw), &rest,
             DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

void DrawBackground(const DRAWITEMSTRUCT& draw, uint32_t flags) {
    const bool isSelected = draw.itemState & ODS_SELECTED && !(flags & kComboGreyedBit);
    if (isSelected) FillRect(draw.hDC, draw.rcItem, GetSysColorBrush(COLOR_HIGHLIGHT));
}

// A separator gets no focus frame; its grey bit already keeps the highlight away.
void DrawFocus(const DRAWITEMSTRUCT& draw, uint32_t flags) {
    if (draw.itemState & ODS_FOCUS && !(flags & kItemLine)) DrawFocusRect(draw.hDC, draw.rcItem);
}

// The picture is centred on the item's height only; of the centred rectangle just top and bottom
// are used, and `left` comes from the caller.
void DrawPicture(const DRAWITEMSTRUCT& draw, HBITMAP picture, int left) {
    const SIZE size = GetBitmapSize(picture);
    RECT place{0, 0, size.cx, size.cy};
    CenterRectOn(place, draw.rcItem);
    AlphaBlend(draw.hDC, {left, place.top, left + size.cx, place.bottom}, picture);
}

}  // namespace

// The list keeps only the pointer, so `look` must stay alive and in place as long as the line can
// be drawn.
void SetLineLook(HWND window, int list, int line, const IconListEntry* look) {
    SendDlgItemMessage(window, list, LB_SETITEMDATA, static_cast<uintptr_t>(line), look);
}

void SetEntryLook(HWND window, int combo, int entry, const IconListEntry* look) {
    SendDlgItemMessage(window, combo, CB_SETITEMDATA, static_cast<uintptr_t>(entry), look);
}

bool MeasureIconComboItem(MEASUREITEMSTRUCT* measure) {
    measure->itemHeight = TextLineHeight();
    return true;
}

bool DrawIconComboItem(const DRAWITEMSTRUCT& draw) {
    // A number below 0 means that there is no entry, so there is nothing to draw.
    if (draw.itemID < 0) return true;
    const auto flags = static_cast<uint32_t>(draw.itemData);
    // The division comes first and drops the remainder: an average width of 7 gives 2 pixels, one
    // of 8 gives 4.
    const int margin = MetricsOf(draw.hDC).tmAveCharWidth / 4 * 2;
    DrawBackground(draw, flags);
    RECT rest = draw.rcItem;
    // The closed field looks like that of all other lists.
    const bool isClosed = draw.itemState & ODS_COMBOBOXEDIT;
    if (!isClosed) rest.left += margin;
    if (flags & kItemPicture) {
        // Numbers past the table take its last picture: with three pictures, 5 in bits 4-11
        // becomes index 2.
        const uint32_t which = std::min<uint32_t>(flags >> 4 & 0xFF, std::size(kSmallPictures) - 1);
        const HBITMAP picture = LoadBitmap(kSmallPictures[which]);
        DrawPicture(draw, picture, rest.left);
        rest.left += GetBitmapSize(picture).cx + margin;
    }
    // In the open list a blank mark takes the same room as a "*", so that the texts line up. The
    // closed field shows one entry alone, so there a blank takes no room.
    const bool hasMark = (flags & 0xF) == 1;
    if (flags & kItemMark && (hasMark || !isClosed)) {
        if (hasMark) {
            SetTextColor(draw.hDC, GetSysColor(TextColor(draw, flags)));
            SetBkMode(draw.hDC, TRANSPARENT);
            RECT mark = rest;
            DrawText(draw.hDC, "*", &mark, DT_SINGLELINE | DT_VCENTER);
        }
        rest.left += UnitsToPixels(draw.hwndItem, kMarkWidth);
    }
    DrawEntry(draw, rest, flags);
    DrawFocus(draw, flags);
    return true;
}

bool MeasureIconListItem(MEASUREITEMSTRUCT* measure) {
    // A line must hold the icon as well as the text, so the taller one counts.
    measure->itemHeight = std::max(TextLineHeight(), UnitsToPixels(nullptr, kIconSize));
    return true;
}

bool DrawIconListItem(const DRAWITEMSTRUCT& draw) {
    const auto* entry = reinterpret_cast<const IconListEntry*>(draw.itemData);
    // A line whose look was never set has a null pointer here and stays unpainted.
    if (draw.itemID < 0 || !entry) return true;
    const int margin = MetricsOf(draw.hDC).tmAveCharWidth / 4 * 2;
    DrawBackground(draw, entry->flags);
    RECT rest = draw.rcItem;
    const bool isClosedField = draw.itemState & ODS_COMBOBOXEDIT;
    // With an indent of 20 and a margin of 4, an entry starts 24 pixels in; in a closed field it
    // starts at 4, as the indent has a meaning only among other lines.
    rest.left += (isClosedField ? 0 : entry->indent) + margin;
    if (entry->icon) {
        DrawPicture(draw, entry->icon, rest.left);
        // The step is the nominal icon size, not the real width of this icon, so texts after icons
        // of different widths still line up.
        rest.left += UnitsToPixels(draw.hwndItem, kIconSize) + margin;
    }
    DrawEntry(draw, rest, entry->flags);
    DrawFocus(draw, entry->flags);
    return true;
}

}  // namespace qm
