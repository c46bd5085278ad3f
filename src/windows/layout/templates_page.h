// The page of the layout's control panel that arranges pages by templates, and makes new ones.
#pragma once

#include <memory>

#include "dialogs/layout_templates_page.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/panes/folder_tree_pane.h"
#include "windows/layout/open_layout.h"

namespace qm {

class LayoutTemplatesPage : public DialogPanelBase {
 public:
    LayoutTemplatesPage(HWND owner, OpenLayout& open)
        : DialogPanelBase(owner, dialogs::layout_templates_page::kDialog), m_open(open) {}
    ~LayoutTemplatesPage() override;

    void ShowLayout();
    // Arranges the current page by it. An empty name: none is chosen any more.
    void OnTemplateChosen(const std::string& fileName);

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;

    void ShowTemplates();
    // Lists the templates anew and chooses this one.
    void SelectTemplateFile(const std::string& fileName);
    void ApplyAgain();
    void AttachNumbers();
    void SetBorder(int mm);
    void ApplyToAllPages();
    void CreateFromPage();
    void DeleteChosen();
    void Generate();

    OpenLayout& m_open;
    std::unique_ptr<FolderTreePane> m_pane;
    std::unique_ptr<FolderTreeView> m_tree;
    NumberFields m_counts;  // what "Generate" makes
    NumberFields m_border;
    PageLayout m_typingStart;  // as it was when a border began to be typed
    SIZE m_borderAtStart;
    bool m_isTyping = false;  // a border changes the layout
    std::string m_chosen;
    int m_columns = 2;
    int m_rows = 2;
};

}  // namespace qm
