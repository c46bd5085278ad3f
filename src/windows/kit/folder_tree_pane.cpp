/*
 * Shows one folder tree at a time in a pane and passes scrolling, clicks, keys and drawing on to
 * it. ShowTree swaps the tree, which the pane neither creates nor deletes, so it must stay valid
 * until another one or null takes its place. With no tree the handlers report that they did
 * nothing.
 */
#include "windows/kit/folder_tree_pane.h"

namespace qm {

void FolderTreePane::ShowTree(FolderTreeView* tree) {
    if (m_tree) {
        // After the switch this pane sends the old tree no more mouse messages that could hide its
        // tip.
        m_tree->HideLabelTip();
        m_tree->SetShown(false);
    }
    m_tree = tree;
    if (m_tree) m_tree->SetShown(true);
    UpdateScrollBars(false);
    Redraw();
}

void FolderTreePane::UpdateScrollBars(bool) {
    if (m_tree) m_tree->OnSize();
}

bool FolderTreePane::HandleScrollMessage(int code, HWND bar) {
    return m_tree && m_tree->HandleScrollMessage(code, bar);
}

bool FolderTreePane::OnLButtonDown(POINT point, bool isDoubleClick) {
    return m_tree && m_tree->OnLButtonDown(point, isDoubleClick);
}

void FolderTreePane::DrawContent(HDC dc) {
    if (m_tree) m_tree->Draw(dc);
}

bool FolderTreePane::OnMessage(unsigned message, uintptr_t wParam, intptr_t lParam,
                               intptr_t& result) {
    constexpr int kNotch = 120;
    if (!m_tree) return false;
    switch (message) {
        case WM_GETDLGCODE:
            result = DLGC_WANTARROWS;
            return true;
        case WM_KEYDOWN:
            return m_tree->OnKeyDown(static_cast<int>(wParam));
        case WM_MOUSEMOVE: {
            POINT point = PointOf(lParam);
            // The message has the point in the pane's item, while the tree expects it in the
            // parent window.
            MapWindowPoints(Item(), GetParentWindow(), &point, 1);
            return m_tree->OnMouseMove(point);
        }
        case WM_MOUSELEAVE:
            m_tree->HideLabelTip();
            return false;
        case WM_MOUSEWHEEL:
            // The cast keeps the sign: a high word of 0xFF88 is -120 and gives -1.0, half a notch
            // of 60 gives 0.5.
            return m_tree->TurnWheel(static_cast<int16_t>(HIWORD(wParam)) / double(kNotch));
        default:
            return false;
    }
}

}  // namespace qm
