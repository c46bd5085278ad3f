#include "windows/main/main_dialog.h"

#include <memory>
#include <utility>
#include <vector>

#include "dialogs/main_window.h"
#include "engine/base/scoped_value.h"
#include "engine/base/session_value.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/color/profile_folders.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/retouching.h"
#include "engine/frames/stored_work.h"
#include "engine/frames/view_records.h"
#include "engine/preview/display_colors.h"
#include "engine/preview/preview.h"
#include "engine/proof/soft_proof.h"
#include "engine/raw/develop_engine.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/host_identity.h"
#include "engine/session/light_source.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/film/negative_dialog.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/light_table.h"
#include "windows/main/commands.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/companion/companion_commands.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/dialogs/product_info.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_commands.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_menu.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/palette/palette_tools.h"
#include "windows/main/picture_requests.h"
#include "windows/main/preview/held_views.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/preview_clicks.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/main/tool_column.h"
#include "windows/raw/picture_settings.h"
#include "windows/tone/pipette_window.h"

namespace qm {
namespace {

constexpr unsigned kOutlineInterval = 100;  // ms
constexpr int kTicksToKeeping = 50;

class MainDialog : public DialogPanelBase, private SessionView {
 public:
    MainDialog() : DialogPanelBase(nullptr, dialogs::main_window::kDialog) {}
    ~MainDialog() override { Close(); }

    // True: the frames are to be delivered.
    bool RunUntilClosed();
    void End(bool delivers) {
        if (m_isEnding) return;
        m_delivers = delivers;
        m_isEnding = true;
    }
    bool IsEnding() const { return m_isEnding; }

 private:
    void CloseAll();

    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnDestroy() override;
    bool OnKey(const KeyInput& key) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnMouseWheel(double notches, unsigned keys) override;
    bool OnSetCursor(HWND) override { return HandleMainDialogSetCursor(m_window); }
    std::optional<COLORREF> TextColor(int text) override {
        return text == kHelpLineItem ? GetHelpLineColor() : std::optional<COLORREF>();
    }
    void OnSized(int kind) override;
    void OnSizing(int edges, RECT& place) override;
    void OnSizingEnded() override;
    void OnActivated(bool isActive) override;
    void OnProgramActivated(bool isActive) override;
    void OnDesktopChanged(DesktopChange change) override;

    void SessionChanged() override { ShowFrameState(); }
    void ImageChanged() override {
        m_keptFrames.clear();
        m_keptChoices.reset();
        m_keptDevelopment.reset();
        RefreshToolIcons();
    }
    void OrientationChanged() override;
    void SettingsChanged() override {
        ShowFrameState();
        if (IsWindowVisible(m_window)) ShowOrHideNegativeDialog();
    }
    void PreviewChanged(const RECT& changed) override { DrawPreview(changed); }

    void OpenPalette();
    void ShowFrameState() {
        RefreshToolIcons();
        DrawFrameOverlay();
    }
    void FollowKeys();
    void FinishWhiteBalance();
    void KeepFrames();
    void FollowMonitor();
    void Pause(bool pause);
    void SharpenStretchedPreview();

    std::optional<PictureRequests> m_requests;
    std::optional<CompanionCommands> m_companion;
    DoubleClicks m_clicks{GetDoubleClickTime()};
    bool m_isEnding = false;  // the other windows are closed first
    bool m_delivers = false;
    bool m_waitsForSharpPreview = false;  // the window was sized while something else was running
    unsigned m_keys = 0;
    FrameList m_keptFrames;  // as the store of the current image has them
    std::optional<PictureChoices> m_keptChoices;
    std::optional<RawDevelopSettings> m_keptDevelopment;
    int m_ticksToKeeping = kTicksToKeeping;
    HMONITOR m_monitor;
    bool m_isPaused = false;
    bool m_holdsPalette = false;  // maximised, with the palette inside
    bool m_wasMaximised = false;  // then the desktop has chosen the place, and no edge is dragged
};
MainDialog* gMainDialog = nullptr;

// A tool with two halves has another text for the right one.
int FindHelpVariant(int control) {
    constexpr int kOtherTexts = 10000;
    if (const int pick = FindPickHelp()) return pick;
    const bool hasOther = control == kExtremePointsCommand && IsOnRightHalf(kExtremePointsCommand);
    return hasOther ? kOtherTexts + control : control;
}

// --- Opening and closing --------------------------------------------------------------------

bool MainDialog::RunUntilClosed() {
    if (!Open()) return false;
    // They close together, also when there is too little memory for some of them.
    struct AllWindows {
        ~AllWindows() {
            RunGuarded("MainDialog", [this] { dialog.CloseAll(); });
        }
        MainDialog& dialog;
    };
    const AllWindows windows{*this};
    m_companion.emplace(Tasks());
    OpenPalette();
    FollowMonitor();  // a question before may have made the program active already
    ShowStartOffers();
    if (!IsBasicMode()) OpenFlowGuideAtStart();
    if (std::exchange(WritableHostFlags().opensLightTable, false)) {
        WritableHostFlags().lightTableWasOpened = true;
        ShowLightTable();  // the preview is read when the person comes back from it
    } else {
        // The windows are there before the picture.
        PostCommand(m_window, kReadPreviewCommand);
    }
    // Where a host has opened the window; the program itself listens from its start on.
    if (gPreferenceFile.IsStored() && !IsHostLightTableLauncher()) m_requests.emplace();
    RunMessageLoop(m_isEnding);
    return m_delivers;
}

bool MainDialog::OnInitDialog() {
    SetPreviewWindow(m_window);
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    SetActivePreviewTool(PreviewTool::kFrames);
    ForgetMissingRetouching(gFrameList);
    ResetFrameOverlay();
    SetHelpLine("");  // a host may have had a window before
    SetMainAccelerators(CreateMainAccelerators());
    SetHelpVariant(dialogs::main_window::kDialog, FindHelpVariant);
    AcceptFrameDrops();
    WatchViewKeys(true);
    SetTimer(m_window, kOutlineTimer, kOutlineInterval);
    // Enter must not begin with the first tool.
    SetFocus(GetDlgItem(m_window, kZoomMenuCommand));
    return false;
}

void MainDialog::PlaceWindow() {
    LoadDialogPositions();
    if (IsDialogPlaceKnown(DialogPlace::kMainWindow)) {
        RestoreDialogPosition(m_window, DialogPlace::kMainWindow);
    } else {
        constexpr int kRoomForPalette = 400;  // units; its width is known when it is there
        const RECT room = GetRoomForWindows(m_window);
        GiveDialogPlace(m_window, DialogPlace::kMainWindow,
                        {room.left + UnitsToPixels(m_window, kRoomForPalette), room.top});
    }
    LayoutToolIcons();
    // A size from a larger screen is of no use.
    RECT desktop;
    const PreviewView view = CurrentPreviewView();
    if (GetDesktopRect(&desktop)) SaveScreenGeometry(gPreferenceFile, desktop, &view);
    ResizePreviewArea();
}

// How much room it leaves is only known when it is there.
void MainDialog::OpenPalette() {
    CreateControlPalette();
    ShowOrHideNegativeDialog();
    PlaceMainWindowBesidePalette();
    OpenBasicWindow();
    ShowPictureSettingsPanel();
    ResizePreviewArea();
}

void MainDialog::CloseAll() {
    m_requests.reset();
    ShutDownJobManager();
    DestroyLightTable();
    CloseFlowGuide();
    ClosePictureSettings();
    CloseBasicWindow();
    m_companion.reset();
    CloseControlPalette();
    Close();
}

bool MainDialog::OnDestroy() {
    m_isEnding = true;
    DestroyNegativeDialog();
    ClearFixedPipettes();
    OpenFixedPipetteDialog();
    WatchViewKeys(false);
    RemoveSessionWindow(this);
    SetPreviewWindow(nullptr);
    return true;
}

// --- What a person does ---------------------------------------------------------------------

// Closing a window by mistake must not end the session, so Escape isn't a command here (OnKey).
bool MainDialog::OnCommand(int control, int notification) {
    if (notification != BN_CLICKED && notification != 1) return false;
    // A double click deletes one frame, not the next one, too.
    const bool isSecond = m_clicks.IsSecond(control);
    if (control == kDeleteFrameCommand && isSecond) return true;
    RunCommand(control == IDCANCEL ? int{kQuitCommand} : control);
    return true;
}

bool MainDialog::OnKey(const KeyInput& key) {
    const bool isEnter = key.IsPress(VK_RETURN);
    if (isEnter && IsFlowGuideWaiting()) {
        ResumeFlowGuide();
        return true;
    }
    if (key.IsPress(VK_DELETE)) {
        // One frame for each press of the key, which may come up over another window.
        if (!key.isRepeated) RunCommand(kDeleteFrameCommand);
        return true;
    }
    const bool isEscape = key.IsPress(VK_ESCAPE);
    if (isEscape) PutPreviewToolDown();
    // People who close a file dialog in a hurry press Enter twice. It would open the quick start or
    // whichever tool has the focus; Space does that on purpose.
    return isEnter || isEscape;
}

bool MainDialog::OnMouse(const MouseInput& mouse) {
    if (mouse.control == GetDlgItem(m_window, kExtremePointsCommand)) {
        const bool isPress = mouse.IsLeft(MouseInput::Press);
        if (isPress && !IsKeyDown(VK_SHIFT) && !IsOnRightHalf(kExtremePointsCommand))
            HoldExtremePoint(IsOnUpperHalf(kExtremePointsCommand));
        if (mouse.IsLeft(MouseInput::Release)) EndHeldView();
        return false;
    }
    if (mouse.control != m_window) return false;
    if (mouse.isRightButton && mouse.kind == MouseInput::Release) {
        if (IsCursorOverPreview()) ShowPalettePopupMenu(m_window);
        return true;
    }
    POINT pressed = mouse.point;
    MapWindowPoints(m_window, PreviewItem(), &pressed, 1);
    if (!mouse.IsLeftPress() || !IsOnPreview(pressed) || MainBusyState() != MainBusy::kIdle)
        return false;
    HandlePreviewMouseDown(pressed);
    return true;
}

bool MainDialog::OnMouseWheel(double notches, unsigned keys) {
    if (!(keys & MK_CONTROL) || !IsCursorOverPreview() || MainBusyState() != MainBusy::kIdle)
        return false;
    notches > 0 ? ZoomInAtPoint(CursorOnPreview()) : ZoomOutToPercent();
    return true;
}

// --- What happens by itself -----------------------------------------------------------------

bool MainDialog::OnTimer(uintptr_t id) {
    if (id != kOutlineTimer || MainBusyState() != MainBusy::kIdle) return false;
    if (IsIconic(m_window)) {
        Pause(true);
        return true;
    }
    if (m_waitsForSharpPreview) SharpenStretchedPreview();
    FinishOvertakenZoom();
    AdvanceFrameAnimation();
    FollowKeys();
    FinishPreviewWork();
    FinishWhiteBalance();
    KeepFrames();
    if (IsRequestedPictureNext()) Tasks()->Post(ShowRequestedPicture);
    return true;
}

// The cursor announces what a click will do, which the keys change too.
void MainDialog::FollowKeys() {
    if (!IsCursorOverPreview()) return;
    const unsigned keys = (IsKeyDown(VK_SHIFT) ? MK_SHIFT : 0) |
                          (IsKeyDown(VK_CONTROL) ? MK_CONTROL : 0) |
                          (IsKeyDown(VK_ALT) ? MK_ALT : 0);
    if (std::exchange(m_keys, keys) != keys) HandleMainDialogSetCursor(m_window);
}

// A preset has asked for the automatic one, which the preview must be there for.
void MainDialog::FinishWhiteBalance() {
    if (!gAutoWhiteBalancePending || !HasPreview()) return;
    RunAutoWhiteBalance({});
    RefreshPictureSettings();
    RefreshPreviewFromStore();
}

// A stop of the program or the computer costs no more than the last seconds of work.
void MainDialog::KeepFrames() {
    if (--m_ticksToKeeping > 0) return;
    m_ticksToKeeping = kTicksToKeeping;
    // A new picture is adjusted when its preview is there, unless it has stored frames.
    if (IsKeyDown(VK_LBUTTON) || !HasPreview()) return;
    if (gRawDevelopEngine.settings != m_keptDevelopment && SaveCameraDevelopRecord())
        m_keptDevelopment = gRawDevelopEngine.settings;
    const PictureChoices choices = PictureChoices::Present();
    if (gFrameList == m_keptFrames && m_keptChoices == choices) return;
    // Frames turn with the preview.
    ResourceBatch batch(gSessionFile);
    if (SavePreviewOrientation() &&
        SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind)) &&
        KeepChoicesOfPicture(gSessionFile) && batch.Commit()) {
        m_keptFrames = gFrameList;
        m_keptChoices = choices;
    }
}

// Colours are shown as the monitor under the window has them.
void MainDialog::FollowMonitor() {
    const HMONITOR monitor = MonitorFromWindow(m_window);
    if (monitor == std::exchange(m_monitor, monitor)) return;
    std::vector<uint8_t> bytes = ReadMonitorProfile(monitor);
    ColorProfile profile;
    if (!bytes.empty())
        profile.SetMemory(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
    SetMonitorProfile(profile);
    if (HasDisplayColors() && HasPreview()) DrawPreview();
}

// A minimised program does nothing at all.
void MainDialog::Pause(bool pause) {
    if (std::exchange(m_isPaused, pause) == pause) return;
    PauseControlPalette(pause);
    if (pause) {
        KillTimer(m_window, kOutlineTimer);
        KillTimer(m_window, kHelpLineTimer);
    } else {
        SetTimer(m_window, kOutlineTimer, kOutlineInterval);
        SetTimer(m_window, kHelpLineTimer, kHelpLineInterval);
    }
}

void MainDialog::OnActivated(bool isActive) {
    if (!isActive) EndHeldView();
    if (!IsIconic(m_window)) Pause(false);
}

void MainDialog::OnProgramActivated(bool isActive) {
    if (isActive) {
        BringOwnWindowsToTop();
        m_monitor = {};  // it may have another profile by now
        FollowMonitor();
    }
    OnActivated(isActive);
}

void MainDialog::OnDesktopChanged(DesktopChange change) {
    if (change == DesktopChange::kColors) DrawPreview();
    if (change != DesktopChange::kScreens) return;
    for (HWND window : CollectOwnWindows()) MoveWindowOntoScreen(window);
    if (!IsZoomed(m_window) && !IsIconic(m_window)) FitWindowToScreen();
    OnSizingEnded();
}

// --- Size and place -------------------------------------------------------------------------

void MainDialog::OnSized(int kind) {
    if (kind == SIZE_MINIMIZED) return;
    m_wasMaximised |= kind == SIZE_MAXIMIZED;
    if (!IsWindowVisible(m_window)) return;
    LayoutMainWindow();
}

void MainDialog::OnSizing(int edges, RECT& place) {
    FitWindowToPreviewAspect(m_wasMaximised ? WMSZ_RIGHT + WMSZ_BOTTOM : edges, place);
}

// The picture is stretched while a person drags the frame of the window, and sharp afterwards.
void MainDialog::OnSizingEnded() {
    m_wasMaximised = IsZoomed(m_window);
    const bool isOther = m_wasMaximised != std::exchange(m_holdsPalette, m_wasMaximised);
    if (isOther) FollowMaximisedWindow(m_wasMaximised);
    // One that was hidden comes back in several steps, with the palette beside it for a moment.
    if (isOther || m_wasMaximised) LayoutMainWindow();
    SharpenStretchedPreview();
    if (!IsEditingJobEntry()) SaveMainWindowSize(CurrentPreviewView());
}

void MainDialog::SharpenStretchedPreview() {
    m_waitsForSharpPreview = MainBusyState() != MainBusy::kIdle;
    if (m_waitsForSharpPreview || IsIconic(m_window)) return;
    if (HasPreview() && IsPreviewStretched()) ReadPreview();
}

void MainDialog::OrientationChanged() {
    ResizePreviewArea();
    SharpenStretchedPreview();
}

bool MainDialog::OnWindowPosChanged(const WINDOWPOS& place) {
    FollowMonitor();
    RememberDialogPlace(DialogPlace::kMainWindow, place);
    return true;
}

}  // namespace

bool RunMainDialog() {
    if (gMainDialog) return false;
    if (IsHostHotFolderLauncher()) {
        RunHotFolders();
        return false;
    }
    // A host may open the window again, which begins without the soft proof of the last time.
    SoftProofRecord proof = TheSoftProof().Choices();
    proof.isActive = 0;
    TheSoftProof().SetChoices(proof);
    MainDialog dialog;
    const ScopedValue<MainDialog*> open(gMainDialog, &dialog);
    return dialog.RunUntilClosed();
}

bool IsMainDialogOpen() { return gMainDialog != nullptr; }
bool IsMainDialogEnding() { return gMainDialog && gMainDialog->IsEnding(); }

bool CloseMainDialog(AfterMainDialog next) {
    if (!gMainDialog || MainBusyState() != MainBusy::kIdle) return false;
    gMainDialog->End(next == AfterMainDialog::kDelivery);
    return true;
}

}  // namespace qm
