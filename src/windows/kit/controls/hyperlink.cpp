#include "windows/kit/controls/hyperlink.h"

#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/services.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

// Some dark desktops keep the dark blue of light ones.
COLORREF LinkColor() { return IsDarkDesktop() ? RGB(115, 180, 255) : GetSysColor(COLOR_HOTLIGHT); }
COLORREF VisitedColor() { return IsDarkDesktop() ? RGB(215, 155, 215) : RGB(128, 0, 128); }

}  // namespace

void HyperlinkStatic::Attach(HWND dialog, int item, std::string link, std::string text) {
    m_dialog = dialog;
    m_item = item;
    m_text = text.empty() ? link : std::move(text);
    m_link = std::move(link);
    // Screen readers speak the text of the button.
    SetDlgItemText(dialog, item, m_text);
    InvalidateRect(GetDlgItem(dialog, item));
}

bool HyperlinkStatic::Open() {
    m_visited = true;
    InvalidateRect(GetDlgItem(m_dialog, m_item));
    return !m_link.empty() && OpenDocument(m_link);
}

bool HyperlinkStatic::Draw(const DRAWITEMSTRUCT& draw) const {
    if (draw.CtlID != m_item || m_item == 0) return false;
    FillRect(draw.hDC, draw.rcItem, GetSysColorBrush(COLOR_BTNFACE));
    LOGFONT look;
    GetLogFont(GetWindowFont(draw.hwndItem), &look);
    look.lfUnderline = draw.itemState & (ODS_HOTLIGHT | ODS_FOCUS);
    const HFONT font = CreateFontIndirect(look);
    const HFONT old = SelectObject(draw.hDC, font);
    SetTextColor(draw.hDC, m_visited ? VisitedColor() : LinkColor());
    SetBkMode(draw.hDC, TRANSPARENT);
    RECT place = draw.rcItem;
    DrawText(draw.hDC, m_text, &place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_PATH_ELLIPSIS);
    SelectObject(draw.hDC, old);
    DeleteObject(font);
    return true;
}

bool HyperlinkStatic::HandleCommand(int control) {
    if (control != m_item || m_item == 0) return false;
    Open();
    return true;
}

}  // namespace qm
