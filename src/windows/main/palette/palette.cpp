#include "windows/main/palette/palette.h"

#include <memory>
#include <utility>

#include "dialogs/palette.h"
#include "engine/preview/preview.h"
#include "engine/source/session_view.h"
#include "platform/message_depth.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/commands.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_commands.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/palette_buttons.h"
#include "windows/main/palette/palette_menu.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/palette/palette_tabs.h"
#include "windows/main/palette/palette_tools.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/window_titles.h"

namespace qm {
using namespace dialogs::palette;
namespace {

constexpr int kDockCommand = 10300, kMenuCommand = 10301;
constexpr unsigned kFollowInterval = 100;  // ms

class ControlPalette : public DialogPanelBase, private SessionView {
 public:
    ControlPalette() : DialogPanelBase(GetMainWindow(), kDialog) { m_takesUndoKey = true; }
    ~ControlPalette() override { Close(); }

    PaletteTabs& Tabs() { return m_tabs; }
    void Pause(bool pause) {
        if (pause) {
            KillTimer(m_window, kFollowTimer);
        } else {
            SetTimer(m_window, kFollowTimer, kFollowInterval);
        }
    }

 private:
    void PlaceWindow() override;
    bool OnInitDialog() override;
    bool OnDestroy() override;
    bool OnCommand(int control, int notification) override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnKey(const KeyInput& key) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnSetCursor(HWND control) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    void OnSizingEnded() override;

    void SessionChanged() override { Refresh(); }
    void ImageChanged() override { RefreshAll(); }
    void SettingsChanged() override { RefreshAll(); }
    void PreviewChanged(const RECT&) override { m_hasNewColors = true; }

    void ShowModes();
    void ChooseMode();
    void Refresh();
    void RefreshAll();
    void RefreshTools();

    PaletteTabs m_tabs;
    bool m_hasNewColors = false;
    bool m_showsZoom = false;
};
std::unique_ptr<ControlPalette> gPalette;

// --- Opening and closing --------------------------------------------------------------------

void ControlPalette::PlaceWindow() {
    if (IsDialogPlaceKnown(DialogPlace::kPalette))
        return RestoreDialogPosition(m_window, DialogPlace::kPalette);
    const RECT room = GetRoomForWindows(GetMainWindow());
    GiveDialogPlace(m_window, DialogPlace::kPalette, {room.left, room.top});
}

bool ControlPalette::OnInitDialog() {
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    SetHelpVariant(HelpTable(), FindPaletteHelp);
    // The help line follows the pages too.
    KillTimer(m_window, kHelpLineTimer);

    ShowModes();
    if (!m_tabs.Open(m_window)) return false;
    Refresh();
    ShowWindowTitles();
    SetTimer(m_window, kFollowTimer, kFollowInterval);
    return true;
}

bool ControlPalette::OnDestroy() {
    RemoveSessionWindow(this);
    m_tabs.Close();
    return true;
}

// --- Basic and Standard mode ----------------------------------------------------------------

constexpr int kBasicEntry = 1, kStandardEntry = 2;

// Without the companion library there is but one.
void ControlPalette::ShowModes() {
    constexpr int kBasicText = 337, kStandardText = 338;
    for (const int text : {kBasicText, kStandardText})
        ComboAddString(m_window, kModeList, LoadString(text));
    ComboSelect(m_window, kModeList, kStandardEntry);
    if (IsCompanionApplicationAvailable()) return;
    const auto topOfTools = [&] {
        RECT tool{};
        GetItemRect(m_window, kFrameZoomCommand, &tool);
        return tool.top;
    };
    const int top = topOfTools();
    for (const int item : {kModeLabel, kModeList}) ShowItemUnlessOffscreen(m_window, item, false);
    const SIZE size = SizeOfWindow(m_window);
    ResizeWindow(m_window, size.cx, size.cy - (top - topOfTools()));
}

void ControlPalette::ChooseMode() {
    const bool isBasic = ComboGetSelection(m_window, kModeList) == kBasicEntry;
    ComboSelect(m_window, kModeList, kStandardEntry);  // for when the palette comes back
    if (isBasic && MainBusyState() == MainBusy::kIdle) AskForBasicMode();
}

// --- Following the session ------------------------------------------------------------------

void ControlPalette::Refresh() {
    m_tabs.Refresh();
    RefreshTools();
    ShowProcessPicture(m_window);
}

void ControlPalette::RefreshAll() {
    m_tabs.FillLists();
    Refresh();
    ShowWindowTitles();
}

void ControlPalette::RefreshTools() {
    ShowPaletteTools(m_window);
    m_showsZoom = IsPreviewZoomed();
    EnableItem(m_window, kModeList, !IsEditingJobEntry());
}

bool ControlPalette::OnTimer(uintptr_t id) {
    if (id != kFollowTimer || MainBusyState() != MainBusy::kIdle) return false;
    // In front of another dialog nobody would understand the question.
    if (!m_tabs.Frame()->IsTyping() && !IsInsideOtherMessage()) GuardClonedPixels();
    if (DensitometerPage* const page = m_tabs.Densitometer())
        page->Measure(std::exchange(m_hasNewColors, false));
    if (m_showsZoom != IsPreviewZoomed()) RefreshTools();
    if (!IsActiveWindowOwn()) return true;
    ShowPaletteButtonTexts(m_window);
    if (GetActiveWindow() == m_window && !m_tabs.ShowHelp()) UpdateHelpLine(m_window, HelpTable());
    return true;
}

bool ControlPalette::OnWindowPosChanged(const WINDOWPOS& place) {
    KeepPlace(DialogPlace::kPalette, place);
    return true;
}

// In a maximised window the preview has the room that the palette leaves.
void ControlPalette::OnSizingEnded() {
    if (IsZoomed(GetMainWindow())) LayoutMainWindow();
}

// --- What a person does ---------------------------------------------------------------------

bool ControlPalette::OnTabChosen(int, int) {
    m_tabs.ShowChosen();
    return true;
}

bool ControlPalette::OnCommand(int control, int notification) {
    switch (control) {
        case kModeList:
            if (notification == CBN_SELCHANGE) ChooseMode();
            return true;
        case kCollapse:
            m_tabs.ToggleCollapse();
            return true;
        case kDockCommand:
            m_tabs.ToggleDensitometer();
            return true;
        case kMenuCommand:
            if (!m_tabs.ShowModelMenu()) ShowPalettePopupMenu(m_window);
            return true;
        default:
            RunCommand(control == IDCANCEL ? int{kQuitCommand} : control);
            return true;
    }
}

bool ControlPalette::OnKey(const KeyInput& key) {
    if (!key.isPressed || key.keys & MK_ALT) return false;
    const bool isTyping = GetWindowType(key.control) == WindowType::Edit;
    switch (key.key) {
        case VK_ESCAPE:
            // It must not end the session, as the close box does.
            if (isTyping) m_tabs.Frame()->TakeEnter();
            PutPreviewToolDown();
            return true;
        case VK_RETURN:
            if (IsFlowGuideWaiting()) {
                FlushPendingFieldCorrection();
                ResumeFlowGuide();
                return true;
            }
            return isTyping && m_tabs.Frame()->TakeEnter();
        case VK_DELETE:
            if (isTyping) return false;
            if (!key.isRepeated) RunCommand(kDeleteFrameCommand);
            return true;
        default:
            return false;
    }
}

bool ControlPalette::OnMouse(const MouseInput& mouse) {
    return AsksForPaletteMenu(mouse) && PostCommand(m_window, kMenuCommand);
}

bool ControlPalette::OnSetCursor(HWND control) {
    const bool isOnPipettes = control == GetDlgItem(m_window, kPipettesCommand);
    const int cursor = isOnPipettes ? PipetteCursorUnderMouse() : 0;
    return cursor != 0 && SetCursorShape(cursor);
}

FramePage* Fields() { return gPalette ? gPalette->Tabs().Frame() : nullptr; }
DensitometerPage* Densitometer() { return gPalette ? gPalette->Tabs().Densitometer() : nullptr; }

}  // namespace

bool CreateControlPalette() {
    if (gPalette) return true;
    gPalette = std::make_unique<ControlPalette>();
    if (!gPalette->Open()) {
        gPalette.reset();
        return false;
    }
    return true;
}

void CloseControlPalette() { gPalette.reset(); }

void ShowControlPalette(bool isShown) {
    if (!gPalette) return;
    for (const HWND window : {GetControlPalette(), GetDensitometerWindow()}) {
        ShowWindow(window, isShown ? SW_SHOWNOACTIVATE : SW_HIDE);
    }
}

void PauseControlPalette(bool pause) {
    if (gPalette) gPalette->Pause(pause);
}

HWND GetControlPalette() { return gPalette ? gPalette->Window() : HWND(); }
HWND GetDensitometerWindow() { return gPalette ? gPalette->Tabs().FloatingWindow() : HWND(); }

void SelectPaletteTab(PalettePage page) {
    if (gPalette) gPalette->Tabs().Show(page);
}

void ShowPalettePages(bool areShown) {
    if (gPalette) areShown ? gPalette->Tabs().ShowChosen() : gPalette->Tabs().HidePages();
}

void ToggleDensitometerWindow() {
    // The page that asks for it goes away with its window.
    PostCommand(GetControlPalette(), kDockCommand);
}

void UpdateDensitometer() {
    if (Densitometer()) Densitometer()->Measure();
}

void ShowDensitometerAt(POINT shown) {
    if (Densitometer()) Densitometer()->MeasureAt(shown);
}

void ShowOtherResolution(std::optional<int> resolution) {
    if (Fields()) Fields()->ShowOtherResolution(resolution);
}

void ChooseFrameFilter(SharpenMode mode) {
    if (Fields()) Fields()->TakeFilter(mode);
}

bool FlushPendingFieldCorrection() { return !Fields() || !Fields()->FinishTyping(); }

}  // namespace qm
