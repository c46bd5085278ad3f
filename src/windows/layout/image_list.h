// The list of pictures from which people fill pages: folders of the disk, albums, what the light
// table shows, or templates. A combo box above it chooses among them.
#pragma once

#include <functional>
#include <memory>

#include "windows/kit/dialogs/input.h"
#include "windows/kit/panes/folder_tree_pane.h"
#include "windows/layout/open_layout.h"

namespace qm {

struct ImageListItems {
    int list = 0;
    int scrollBar = 0;
    int kinds = 0;     // combo box, ownerdraw
    int upButton = 0;  // to the folder above
};

class ImageList {
 public:
    struct Events {
        std::function<void(const std::string& picture)> selected;  // empty: none, or several
        std::function<void(const std::string& templateFile)> templateChosen;
    };
    ImageList(HWND window, const ImageListItems& items, OpenLayout& open, Events events);
    ~ImageList();

    std::vector<std::string> SelectedPictures() const;
    std::vector<std::string> AllPictures() const;
    bool SelectAll();
    // Of the pictures that are selected on the page.
    void ShowSelectionOfPage();
    // To be called again and again: shows what other programs bring and take away.
    void FollowFolders() {
        if (m_pane->FollowFolders()) TellSelection();
    }

    // Each answers whether the message was the list's.
    bool HandleCommand(int control, int notification);
    bool HandleScroll(int control, int code);
    // Before the list gets it.
    bool HandleKey(const KeyInput& key);
    bool HandleMouse(const MouseInput& mouse);
    bool HandleDrawing(const DRAWITEMSTRUCT& item) const;

 private:
    struct KindEntry {
        std::string text;
        IconListEntry look = {};
        std::function<void()> choose = {};
    };
    void ShowKind();
    std::unique_ptr<FolderTreeView> MakePictureTree(const FolderTreePlace& place);
    void FillKinds();
    void AddFoldersAbove(const std::string& start);
    void SetKind(ImageListKind kind, int source = 1);
    void GoUpOneFolder();
    void ShowContextMenu(POINT screenPoint);
    void OpenSingleFile();
    void TellSelection();
    void AddSelected(bool mayTurn = false);

    HWND m_window;
    ImageListItems m_items;
    OpenLayout& m_open;
    Events m_events;
    std::unique_ptr<FolderTreePane> m_pane;
    std::unique_ptr<FolderTreeView> m_tree;
    std::vector<KindEntry> m_kinds;
};

// The templates as a tree. `chosen` gets the file's name below the templates folder; empty: none.
std::unique_ptr<FolderTreeView> MakeTemplateTree(const FolderTreePlace& place, OpenLayout& open,
                                                 std::function<void(const std::string&)> chosen);

}  // namespace qm
