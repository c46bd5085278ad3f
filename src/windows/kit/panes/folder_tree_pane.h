// The pane in which a folder tree is shown: hands it the messages of the item. A window with
// several trees, such as folders and albums, shows them one at a time in the same pane.
#pragma once

#include "windows/kit/panes/folder_tree.h"
#include "windows/kit/panes/pane_control.h"

namespace qm {

class FolderTreePane : public PaneControl {
 public:
    FolderTreePane(HWND parent, int item, PaneKind kind = PaneKind::kTabStrip)
        : PaneControl(parent, item, kind, PaneBorder::kRaised) {}

    // Belongs to the caller and lies inside the pane's border (margins of 2 units). Null: none.
    void ShowTree(FolderTreeView* tree);
    bool FollowFolders() { return m_tree && m_tree->FollowFolders(); }

    void UpdateScrollBars() override;
    bool HandleScrollMessage(int code, HWND bar) override;
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;
    bool OnMouseMove(POINT point) override;
    void OnMouseLeave() override;

 protected:
    void DrawContent(HDC dc) override;
    bool OnMouseWheel(double notches, bool isSideways) override;
    bool OnKeyDown(int key) override;
    bool WantsArrows() const override { return m_tree != nullptr; }

 private:
    FolderTreeView* m_tree = nullptr;
};

}  // namespace qm
