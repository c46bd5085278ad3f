// The window with the page: rulers, tools, the tabs of the pages, and the text that is being
// edited.
#pragma once

#include <memory>
#include <vector>

#include "engine/image/orientation.h"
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
    // Unless a person has placed it; narrower where the screen has no room for both.
    void StandBeside(HWND panel);
    // Takes over the text that is being edited.
    void EndTextEditing() { m_text->End(); }
    // Keys that do the same while the panel has the keyboard.
    bool HandleSharedKey(const KeyInput& key);

 private:
    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    void OnSized(int kind) override;
    void OnSizingEnded() override;

    bool OnKey(const KeyInput& key) override;
    bool MoveByKey(const KeyInput& key);
    void SwitchOverlays();  // grid, guides and templates

    // --- What it shows ---
    void ShowView();  // rulers, zoom and text follow the page
    void ShowPositionInfo();
    void UpdateToolIcons();

    // --- Size and zoom ---
    void FitToPage();  // the window becomes as small as the page allows
    void SizeToWorkArea();
    void ChooseZoom();

    // --- Tools ---
    POINT BesideTool(int tool) const;  // for its menu, on the screen
    void AddToPage();
    // Does nothing while no frame is selected.
    void EditSelected(const std::function<void()>& change);
    void TurnSelected(const OrientationChoice& turn);
    void MoveSelectedInStack(StackMove move, StackMove withShift);
    void EditFrameText(FrameText which, TextReceivers receivers);

    // --- Menus (page_menu.cpp) ---
    void ShowContextMenu(POINT screenPoint);
    void RunTextMenu();
    void DeleteAllPages();

    // --- Drops ---
    void AcceptDrops();
    unsigned DragOver(const Drop& drop);
    unsigned TakeDrop(const Drop& drop);

    OpenLayout& m_open;
    Events m_events;
    std::unique_ptr<PageView> m_view;
    std::unique_ptr<Ruler> m_acrossRuler;
    std::unique_ptr<Ruler> m_downRuler;
    std::unique_ptr<PageStrip> m_strip;
    std::unique_ptr<TextEditor> m_text;
    std::optional<DoublePoint> m_mouse;  // on the page
    uint32_t m_frameUnderMouse = 0;
    int m_fullPagePercent = 0;  // the zoom at which all of it is seen
};

}  // namespace qm
