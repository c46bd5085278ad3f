#include "windows/layout/layout_window.h"

#include <atomic>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/scoped_value.h"
#include "engine/settings/session_stores.h"
#include "platform/front.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/own_windows.h"
#include "windows/layout/layout_panel.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_window.h"
#include "windows/print/printer_settings.h"

namespace qm {
namespace {

bool gIsOpen = false;
std::atomic<HWND> gPageWindow;  // for threads that end the program

// Shows pictures anew whose files have changed.
class ChangedPictures : public SessionView {
 public:
    explicit ChangedPictures(OpenLayout& open) : m_open(open) { AddSessionWindow(this); }
    ~ChangedPictures() override { RemoveSessionWindow(this); }
    ChangedPictures(const ChangedPictures&) = delete;
    ChangedPictures& operator=(const ChangedPictures&) = delete;

    void PicturesSaved(const std::vector<std::string>&) override { m_open.FollowFiles(); }

 private:
    OpenLayout& m_open;
};

}  // namespace

void OpenPageLayoutWindow(HWND owner, LayoutOffer offer) {
    if (gIsOpen) return;
    const ScopedValue opening(gIsOpen, true);
    const HeldBackWindows waiting;
    OpenLayout open(std::move(offer));
    open.templates.InstallTemplates();
    open.templates.ScanFolder();
    open.LoadLast();

    bool hasLeft = false;
    LayoutPanel* panelOfPage = nullptr;
    const auto quit = [&] { hasLeft = true; };
    PageWindow page(owner, open,
                    {.quit = quit,
                     .selectedPictures =
                         [&] {
                             return panelOfPage ? panelOfPage->SelectedPictures()
                                                : std::vector<std::string>();
                         },
                     .stepScale = [&](int step) { panelOfPage->StepScale(step); }});
    page.Open();
    AddOwnWindow(page.Window());  // beside which the panel finds its place
    LayoutPanel panel(page.Window(), open,
                      {.quit = quit,
                       .leaveText = [&] { page.EndTextEditing(); },
                       .pageKey = [&](const KeyInput& key) { return page.HandleSharedKey(key); },
                       .paperChanged = [&] { page.ShowNewPaper(); },
                       .colorsChanged = [&] { open.ShowColors(); }});
    panel.Open();
    panelOfPage = &panel;
    gPageWindow = page.Window();
    AddOwnWindow(panel.Window());
    page.StandBeside(panel.Window());
    open.changed = [&] {
        page.ShowLayout();
        panel.ShowLayout();
    };
    open.ShowColors();
    open.changed();
    SetActiveWindow(page.Window());
    open.OfferToBringFramesBack();  // the printer may be another one than the last time
    panel.WarnPrinterProfile();

    {
        const ChangedPictures changedPictures(open);
        RunMessageLoop(hasLeft);
    }
    gPageWindow = HWND();
    page.EndTextEditing();
    open.changed = [] {};
    panelOfPage = nullptr;
    if (!open.StoreNow()) ShowError(TextWithWriteObstacle(kNotSavedText, gPreferenceFile.Path()));
    SavePrinter(open.printer);
}

bool IsLayoutWindowOpen() { return gIsOpen; }

void LeavePageLayout() {
    PostCommand(gPageWindow, IDCANCEL);  // nothing happens without one
}

}  // namespace qm
