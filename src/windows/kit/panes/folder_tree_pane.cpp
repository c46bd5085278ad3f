#include "windows/kit/panes/folder_tree_pane.h"

namespace qm {

void FolderTreePane::ShowTree(FolderTreeView* tree) {
    if (m_tree) {
        m_tree->HideLabelTip();
        m_tree->SetShown(false);
    }
    m_tree = tree;
    if (m_tree) m_tree->SetShown(true);
    UpdateScrollBars();
    Redraw();
}

void FolderTreePane::UpdateScrollBars() {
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

bool FolderTreePane::OnKeyDown(int key) { return m_tree && m_tree->OnKeyDown(key); }

bool FolderTreePane::OnMouseMove(POINT point) { return m_tree && m_tree->OnMouseMove(point); }

void FolderTreePane::OnMouseLeave() {
    if (m_tree) m_tree->HideLabelTip();
}

bool FolderTreePane::OnMouseWheel(double notches, bool) {
    return m_tree && m_tree->TurnWheel(notches);
}

}  // namespace qm
