// Finds pictures by their names and comments, below a folder or in an album, and lets them be
// opened and dragged from the list of what was found. It stands beside the light table.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "engine/lighttable/picture_list.h"
#include "engine/lighttable/picture_search.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/lighttable/magnifier_pane.h"

namespace qm {

class SearchDialog : public DialogPanelBase {
 public:
    using Drag = std::function<void(const std::vector<ListedPicture>& pictures, HBITMAP image)>;
    using OpenPicture = std::function<void(const std::string& path)>;
    SearchDialog(HWND owner, Drag drag, OpenPicture open);
    ~SearchDialog() override { Close(); }

    void SetFolder(const std::string& folder);

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnDestroy() override;

    void Start();
    void Stop();
    void ShowState();
    void ShowFound();
    bool DragSelected(POINT point);

    Drag m_drag;
    OpenPicture m_open;  // a picture that was found
    std::string m_folder;
    std::unique_ptr<MagnifierPane> m_picture;
    std::vector<SearchResult> m_found;  // in the order of the list
    bool m_isSearching = false;
    std::jthread m_thread;
};

}  // namespace qm
