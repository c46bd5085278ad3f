#include "windows/kit/dialogs/dialog_window.h"

#include "engine/base/geometry/rects.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {

int DialogWindow::RunModal() {
    m_result = 0;
    return Run() ? m_result : -1;
}

void DialogWindow::PlaceWindow() {
    if (!m_place) return CenterWindowOnWindow(m_window, m_owner), void();
    SetWindowPos(m_window, nullptr, m_place->x, m_place->y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

bool DialogWindow::OnWindowPosChanged(const WINDOWPOS& place) {
    m_place = {place.x, place.y};
    return true;
}

bool DialogWindow::OnCommand(int control, int notification) {
    const int result = OnDialogCommand(control, notification);
    if (result < 0) return control != IDCANCEL;
    m_result = result;
    return m_done = true;
}

bool DialogWindow::OnScroll(int control, int code) {
    OnDialogCommand(control, code);
    return true;
}

void DialogWindow::SetString(int item, int stringId) { SetItemString(m_window, item, stringId); }

// --- Links ----------------------------------------------------------------------------------

int LinkDialog::Show(int titleId, Link first, Link second) {
    m_titleId = titleId;
    m_links[0] = std::move(first);
    m_links[1] = std::move(second);
    return RunModal();
}

bool LinkDialog::OnInitDialog() {
    constexpr int kTitle = 1310, kLabels[] = {1309, 1314}, kItems[] = {1311, 1315};
    SetString(kTitle, m_titleId);
    for (int i = 0; i < 2; ++i) {
        if (m_links[i].labelId != 0) SetString(kLabels[i], m_links[i].labelId);
        m_hyperlinks[i].Attach(m_window, kItems[i], m_links[i].address);
    }
    // Long labels have several lines; a missing link takes no room.
    LayoutTable places{kTitle, kLabels[0], kItems[0], kLabels[1], kItems[1], IDOK};
    ResizeItem(m_window, 0, UnitsToPixels(m_window, 1000), UnitsToPixels(m_window, 1000));
    places.CollectControlRects(m_window);
    const int gap = UnitsToPixels(m_window, 8);
    const int left = places.GetRect(kTitle).left;
    const int width = UnitsToPixels(m_window, 440);
    int top = left;
    const auto place = [&](int item, int height) {
        if (height == 0) {
            places.MarkHidden(item);
            return;
        }
        places.SetRect(item, {left, top, left + width, top + height});
        top += height + gap;
    };
    place(kTitle, MeasureItemText(m_window, kTitle, GetItemText(m_window, kTitle), width).cy);
    for (int i = 0; i < 2; ++i) {
        const std::string label = GetItemText(m_window, kLabels[i]);
        place(kLabels[i],
              label.empty() ? 0 : MeasureItemText(m_window, kLabels[i], label, width).cy);
        place(kItems[i], m_links[i].address.empty() ? 0 : GetRectHeight(places.GetRect(kItems[i])));
    }
    const RECT ok = places.GetRect(IDOK);
    places.SetRect(IDOK, {left + width - GetRectWidth(ok), top + gap, left + width,
                          top + gap + GetRectHeight(ok)});
    places.Apply(m_window);
    FitWindowToChildren(m_window, left);
    return true;
}

int LinkDialog::OnDialogCommand(int control, int) {
    for (HyperlinkStatic& link : m_hyperlinks) {
        if (link.HandleCommand(control)) return 1;
    }
    return control == IDOK || control == IDCANCEL ? 1 : -1;
}

bool LinkDialog::OnDrawItem(const DRAWITEMSTRUCT& item) {
    return m_hyperlinks[0].Draw(item) || m_hyperlinks[1].Draw(item);
}

}  // namespace qm
