// The control panel beside the page: the pictures that can be laid out, the printer, sizes,
// templates and further settings, on three pages.
#pragma once

#include <memory>

#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/layout/open_layout.h"

namespace qm {

class LayoutGeneralPage;
class LayoutTemplatesPage;
class LayoutOptionsPage;

class LayoutPanel : public DialogPanelBase {
 public:
    struct Events {
        std::function<void()> quit;
        std::function<void()> leaveText;               // takes over what is being edited
        std::function<bool(const KeyInput&)> pageKey;  // a key that may be for the page
        std::function<void()> paperChanged;
        std::function<void()> colorsChanged;  // of the pictures on the page
    };
    LayoutPanel(HWND owner, OpenLayout& open, Events events);
    ~LayoutPanel() override;

    // Brings everything up to date with the layout.
    void ShowLayout();
    std::vector<std::string> SelectedPictures() const;
    bool SelectAllPictures();
    void WarnPrinterProfile();  // when the chosen one has no effect
    // Ctrl with "+" or "-" on the page, in percent.
    void StepScale(int step);

 private:
    bool OnInitDialog() override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override;
    bool OnMouse(const MouseInput& mouse) override;

    OpenLayout& m_open;
    Events m_events;
    std::unique_ptr<LayoutGeneralPage> m_general;
    std::unique_ptr<LayoutTemplatesPage> m_templates;
    std::unique_ptr<LayoutOptionsPage> m_options;
    TabPages m_tabs;
};

}  // namespace qm
