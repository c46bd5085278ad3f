#include "windows/layout/layout_panel.h"

#include "dialogs/layout_panel.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/layout/general_page.h"
#include "windows/layout/layout_options_page.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/templates_page.h"
#include "windows/print/layout_printing.h"
#include "windows/proof/confirm_printing.h"

namespace qm {
using namespace dialogs::layout_panel;
namespace {

// Asks before a proof is printed, until the person doesn't want that any more.
bool MayPrintProof(HWND owner) {
    if (gGeneralSettings.dontWarnConfirmPrint) return true;
    bool isLast = false;
    if (!ConfirmPrinting(owner, &isLast)) return false;
    WritableGeneralSettings().dontWarnConfirmPrint = isLast;
    return true;
}

}  // namespace

LayoutPanel::LayoutPanel(HWND owner, OpenLayout& open, Events events)
    : DialogPanelBase(owner, kDialog), m_open(open), m_events(std::move(events)) {
    RememberPlace(DialogPlace::kLayoutPanel);
    m_takesUndoKey = true;
}

LayoutPanel::~LayoutPanel() = default;

bool LayoutPanel::OnInitDialog() {
    m_templates = std::make_unique<LayoutTemplatesPage>(m_window, m_open);
    m_general = std::make_unique<LayoutGeneralPage>(
        m_window, m_open,
        LayoutGeneralPage::Events{
            m_events.paperChanged, m_events.colorsChanged,
            [this](const std::string& file) { m_templates->OnTemplateChosen(file); }});
    m_options = std::make_unique<LayoutOptionsPage>(m_window, m_open, m_events.colorsChanged);
    std::vector<HWND> windows;
    for (DialogPanelBase* const page : std::initializer_list<DialogPanelBase*>{
             m_general.get(), m_templates.get(), m_options.get()}) {
        page->OpenAsPage();
        windows.push_back(page->Window());
    }
    for (const int text : {kGeneralTabText, kTemplatesTabText, kOptionsTabText})
        AddTab(m_window, kTabs, LoadString(text));
    m_tabs.Attach(m_window, kTabs, std::move(windows));
    m_tabs.Select(0);
    return true;
}

void LayoutPanel::ShowLayout() {
    if (!m_window) return;
    m_general->ShowLayout();
    m_templates->ShowLayout();
    m_options->ShowLayout();
}

std::vector<std::string> LayoutPanel::SelectedPictures() const {
    return m_general->Pictures().SelectedPictures();
}

void LayoutPanel::WarnPrinterProfile() { m_general->WarnPrinterProfile(); }

bool LayoutPanel::SelectAllPictures() { return m_general->Pictures().SelectAll(); }

void LayoutPanel::StepScale(int step) { m_general->StepScale(step); }

bool LayoutPanel::OnTabChosen(int, int) {
    m_tabs.ShowCurrent();
    return true;
}

bool LayoutPanel::OnCommand(int control, int) {
    switch (control) {
        case IDCANCEL:
        case kQuit:
            m_events.quit();
            return true;
        case kPageSetup:
            m_general->SetUpPage();
            return true;
        case kPdf:
            m_events.leaveText();
            if (!m_open.ConfirmPictures()) return true;
            PrintLayoutAsPdf(m_window, m_open.layout, m_open.prefs, m_open.printer);
            return true;
        case kPrint:
            m_events.leaveText();
            if (m_open.IsProofed() && !MayPrintProof(m_window)) return true;
            if (!m_open.ConfirmPictures()) return true;
            PrintLayoutPages(m_window, m_open.layout, m_open.prefs, m_open.printer);
            m_general->FollowPrinter();  // another one may have been chosen
            return true;
        case kUndoCommand:
            if (!m_general->GiveUpTyping()) m_open.Undo();
            return true;
        case kSelectAllCommand:
            SelectAllPictures();
            return true;
        default:
            return false;
    }
}

bool LayoutPanel::OnTimer(uintptr_t) {
    m_open.StoreIfDue();
    return false;
}

// What is being typed on the page belongs to the layout that a command here would change.
bool LayoutPanel::OnKey(const KeyInput& key) {
    if (!key.isPressed) return false;
    m_events.leaveText();
    if (key.IsPress(VK_ESCAPE)) m_general->GiveUpTyping();
    return m_events.pageKey(key);
}

bool LayoutPanel::OnMouse(const MouseInput& mouse) {
    if (mouse.IsLeftPress()) m_events.leaveText();
    return false;
}

}  // namespace qm
