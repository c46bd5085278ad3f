// `FolderTreeView` shows folders as a tree in an item of a window: with the pictures in them and
// the favourite folders at the end (the navigator), or the folders alone (albums). A combo box
// beside it leads up to the folders around its root and to the favourites. The window, or a pane
// that hosts the tree, hands it the messages of the item; the item is a `picture`, so that a rubber
// band can be drawn over it. Points are in the client coordinates of the window.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/file_watch.h"
#include "engine/lighttable/dropped_files.h"
#include "engine/lighttable/folder_rows.h"
#include "engine/lighttable/picture_list.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/panes/scrolling.h"

namespace qm {

struct FolderTreePlace {
    HWND parent;
    int item = 0;
    int scrollBar = 0;
    int combo = 0;      // 0: none. An ownerdraw combo box; see `DrawIconListItem`
    RECT margins = {};  // units between the item's edges and the rows
    bool foldersOnly = false;
};

// A drag that has begun.
struct FolderDrag {
    std::vector<ListedPicture> pictures;
    HBITMAP image;  // belongs to the tree
    POINT hotSpot;  // where the cursor holds the image
    HWND window;
    bool isFolder = false;
};

// What happens around the tree. The owner fills in what it needs.
struct FolderTreeCallbacks {
    std::function<void(const std::string& folder)> folderChanged = {};
    std::function<void(const std::string& from, const std::string& to)> folderRenamed = {};
    std::function<void(const std::string& file)> fileClicked = {};
    std::function<void()> folderClicked = {};
    std::function<void()> nothingSelected = {};  // after a click beside the rows
    std::function<void(const DroppedFiles::Arrived& file, bool wasMoved)> fileArrived = {};
    // Runs the drag. Without it the list goes to whoever takes it, as a copy or a move.
    std::function<void(const FolderDrag& drag)> drag = {};
    // How many pictures fit into a template, shown behind its name. With this function names stand
    // without their extension.
    std::function<int(const std::string& file)> countTemplateEntries = {};
    // Asked before a person types another name. Who answers no says why.
    std::function<bool(const std::string& folder)> mayRename = {};
    // Whether a folder may be called so; asked beside the usual rules.
    std::function<bool(const std::string& name)> acceptsName = {};
};

// The picture of a folder, 16 units wide.
inline constexpr int kFolderPicture = 61901;

class FolderTreeView {
 public:
    explicit FolderTreeView(const FolderTreePlace& place);
    virtual ~FolderTreeView();
    FolderTreeView(const FolderTreeView&) = delete;
    FolderTreeView& operator=(const FolderTreeView&) = delete;

    void SetCallbacks(FolderTreeCallbacks callbacks) { m_callbacks = std::move(callbacks); }
    // In a tree of folders: lists pictures too, from the second level to this one.
    void SetDepthLimit(std::optional<int> level) { m_depthLimit = level; }
    // On: each click on a row chooses it alone, and nothing else selects rows or leads into a
    // folder.
    void SetChoosesOne(bool choosesOne) { m_choosesOne = choosesOne; }
    // Trees that share an item take turns, and only the shown one sets the scroll bar. The pane
    // tells.
    void SetShown(bool isShown) { m_isShown = isShown; }
    // Off: `Rebuild` leaves all rows unselected.
    void SetSelectsCurrentFolder(bool selects) { m_selectsCurrent = selects; }

    // --- Folders ---
    // The root is the folder whose content the tree shows; the current folder is the one shown
    // elsewhere, such as in a grid of pictures. Paths that lead nowhere stand for the next folder
    // above that is there; a tree of folders alone has nothing to show then.
    void SetRootPath(const std::string& path);
    const std::string& GetRootPath() const { return m_root; }
    void SetCurrentFolderPath(const std::string& path);
    void ChooseFolderPath(const std::string& path);  // the same, and tells `folderChanged`
    const std::string& GetCurrentFolderPath() const { return m_current; }
    // Shows the root's content anew, with the current folder's row at the top.
    virtual void Rebuild();
    // After files and folders have changed. What is open and selected stays so.
    void Reload();
    // To be called again and again: reloads when other programs have brought or taken away
    // anything. Answers whether it did.
    bool FollowFolders();
    // After something has changed in the folder of this path; reloads only if that is shown.
    void RefreshFolderOf(const std::string& path);
    // What a double click does: root and current folder become the row's.
    virtual void OpenNode(int row);
    void ToggleExpand(int row);
    void SelectCurrentFolderNode();

    // --- Rows ---
    const FolderRows& Rows() const { return m_rows; }
    bool SelectByPath(const std::string& path);
    bool SelectAllFiles();
    void DeselectAll();
    void RemoveNodeByPath(const std::string& path);

    // --- Changes on the disk ---
    // Asks for the new name in the row.
    void RenameNode(int row);
    // False, and row and folder as they were, when that isn't possible.
    bool RenameFolder(int row, const std::string& name);
    // Moves a folder without sub-folders to the trash, if it is the one that was seen before the
    // question about it. Answers the folder that became the current one, "" when there is no other;
    // nothing when the folder is still there.
    std::optional<std::string> RemoveFolder(const std::string& path, const SeenFiles& seen);
    // False when there is no folder at the point.
    bool DropFiles(const std::vector<std::string>& files, POINT point, bool isMove);
    // The folder that takes what is dropped here, and the part of the item to mark, which is empty
    // while its row can't be seen.
    struct DropPlace {
        std::string folder;
        RECT mark;
    };
    std::optional<DropPlace> DropTargetAt(POINT point) const;
    std::optional<std::string> GetPathAt(POINT point) const;

    // --- Messages ---
    void Draw(HDC dc);
    void Invalidate() const;
    void OnSize();
    virtual bool OnLButtonDown(POINT point, bool isDoubleClick);
    // The full text of a row that is cut off. False outside the tree.
    bool OnMouseMove(POINT point);
    void HideLabelTip();
    // VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN. Answers whether the selection or the rows have changed.
    bool OnKeyDown(int key);
    bool HandleScrollMessage(int code, HWND bar);
    bool TurnWheel(double notches);
    void OnComboSelect();
    // Also before the list opens, since disks come and go.
    void FillCombo();

 protected:
    // The rows directly in a folder.
    virtual std::vector<FolderNode> EnumerateChildren(const std::string& folder, int level);
    virtual bool IsDoubleClick(POINT /*point*/, bool isDoubleClick) const { return isDoubleClick; }
    int RowAt(POINT point) const;  // -1: none

 private:
    // Parts of a row, in the item's coordinates.
    struct Cells {
        RECT row;
        RECT glyph;
        RECT icon;
        RECT label;
        bool isTruncated = false;
    };
    enum class Command { kSeparator = 1, kAddRoot, kAddCurrent, kDelete, kSecondSeparator };

    int Units(int units) const { return UnitsToPixels(m_item, units); }
    int RowHeight() const;
    RECT GetInnerRect() const;    // in the window's coordinates
    RECT GetContentRect() const;  // in the item's
    Cells CellsOf(HDC dc, int row) const;
    Cells CellsOf(int row) const;
    std::string LabelOf(const FolderNode& node) const;
    void DrawRow(HDC dc, int row) const;
    HBITMAP MakeDragImage(const std::vector<int>& rows, POINT& hotSpot) const;

    void SelectNode(int row);
    void SelectByMouse(int row, bool shift, bool ctrl);
    bool RepeatsLastClick(POINT point) const;
    bool RubberBandSelect(POINT start, bool additive);
    bool StartDrag();
    bool MoveSelection(bool down, bool shift);
    void KeepVisible(int row);
    void ScrollTo(int position);
    void RowsChanged();

    std::string FindExistingFolder(const std::string& path) const;
    void OpenFolder(const std::string& path);
    void OnComboCommand(int command);

    HWND m_parent;
    HWND m_item;
    FolderTreePlace m_place;
    FolderTreeCallbacks m_callbacks;
    std::optional<int> m_depthLimit;
    bool m_choosesOne = false;
    bool m_isShown = false;
    bool m_selectsCurrent = true;

    std::string m_root = "/";
    std::string m_current = "/";
    FolderRows m_rows;
    std::map<std::string, FileMark> m_listed;  // folders, as they were before
    FileWatch m_watch;
    std::vector<int> m_marked;  // inside the rubber band, in rising order
    int m_anchor = -1;          // the end of the selection that Shift and the arrows move
    ScrollAxis m_scroll;
    int m_tipRow = -1;
    POINT m_lastClick{-1000, -1000};
    std::chrono::steady_clock::time_point m_lastClickTime;

    std::vector<IconListEntry> m_comboEntries;
    std::vector<std::string> m_comboPlaces;  // folders, disks and favourites, at the end of the list
    int m_ancestorCount = 0;  // the first entries of the combo box; the last one is the root
};

// Runs a drag of pictures out of any pane: a copy or a move, as the target and the keys say.
unsigned DragPictures(HWND window, const std::vector<ListedPicture>& pictures, unsigned allowed,
                      HBITMAP image, POINT hotSpot);

}  // namespace qm
