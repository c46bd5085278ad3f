// The window with the page: rulers, tools, the tabs of the pages, and the text that is being
// edited.
#pragma once

#include <memory>
#include <vector>

#include "platform/transfer.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/layout/page_strip.h"
#include "windows/layout/page_view.h"
#include "windows/layout/ruler.h"
#include "windows/layout/text_editor.h"

namespace qm {

class PageWindow : public DialogPanelBase {
 public:
    struct Events {
        std::function<void()> quit;
        std::function<std::vector<std::string>()> selectedPictures;  // of the image list
        std::function<void(int step)> stepScale;
    };
    PageWindow(HWND owner, OpenLayout& open, Events events);
    ~PageWindow() override;

    // Brings everything up to date with the layout.
    void ShowLayout();
    void ShowFullPage();
    void ShowNewPaper();  // as large as the screen allows
    // Takes over the text that is being edited.
    void EndTextEditing() { m_text->End(); }
    // Keys that do the same while the panel has the keyboard.
    bool HandleSharedKey(const KeyInput& key);

 private:
    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override;
    void OnSized(int kind) override;
    void OnSizingEnded() override;

    // --- Places ---
    RECT RoomForPage(SIZE window) const;  // of the view, in a window of this size
    void PlaceItems();
    void SizeToWorkArea();
    void FitToPage();  // the window becomes as small as the page allows
    void ShowView();   // rulers, zoom and text follow the page

    // --- Tools ---
    void UpdateToolIcons();
    void ShowPositionInfo(std::optional<DoublePoint> mouse);
    void ChooseZoom();
    void ShowContextMenu(POINT screenPoint);  // page_menu.cpp
    void DeleteAllPages();
    void RunTextMenu();
    void AddToPage();
    void TurnSelected(int quarterTurns, bool mirrorH, bool mirrorV);
    void EditFrameText(FrameText which, TextReceivers receivers);
    template <class Change>
    void EditSelected(const Change& change);
    void SwitchOverlays();
    bool MoveByKey(const KeyInput& key);

    // --- Documents (page_menu.cpp) ---
    void RunDocumentMenu();
    std::string ChooseDocument(int title, bool saves);
    void SaveDocument(std::string path);  // empty: asks
    void ExportDocument();
    bool ExportTo(const std::string& path);  // false when there is no new document
    void LoadDocument();

    // --- Drops ---
    void AcceptDrops();
    unsigned DragOver(const Drop& drop);
    unsigned TakeDrop(const Drop& drop);

    OpenLayout& m_open;
    Events m_events;
    std::unique_ptr<PageView> m_view;
    std::unique_ptr<Ruler> m_across;
    std::unique_ptr<Ruler> m_down;
    std::unique_ptr<PageStrip> m_strip;
    std::unique_ptr<TextEditor> m_text;
    std::optional<DoublePoint> m_mouse;  // on the page
    int m_fullPagePercent = 0;
    bool m_wasShiftDown = false;
};

}  // namespace qm
