#include "windows/raw/picture_settings.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "dialogs/picture_advanced_page.h"
#include "dialogs/picture_advanced_plain_page.h"
#include "dialogs/picture_settings.h"
#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/host_identity.h"
#include "engine/session/light_source.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/histogram.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/raw/navigator_page.h"
#include "windows/raw/settings_page.h"
#include "windows/raw/standard_page.h"

namespace qm {
using namespace dialogs::picture_settings;
namespace {

class PictureSettingsPanel : public DialogPanelBase, private SessionView {
 public:
    PictureSettingsPanel(HWND owner, std::function<void()> placeIt)
        : DialogPanelBase(owner, kDialog), m_placeIt(std::move(placeIt)) {
        m_takesUndoKey = true;
    }
    ~PictureSettingsPanel() override { Close(); }

    // Another kind of picture and another mode need another form.
    bool IsUpToDate() const {
        return m_isRaw == gCurrentImage.isRawCameraKnown && m_isBasic == IsBasicMode();
    }
    void Refresh();
    void LockNavigator(bool isLocked);

 private:
    static constexpr int kStandardTab = 0, kAdvancedTab = 1, kNavigatorTab = 2;
    enum Text {
        kStandardName = 2380,
        kAdvancedName = 2381,
        kNavigatorName = 62504,
        kSavePreset = 7300,
        kDeletePreset = 7302,
        kSetForCamera = 7303,
        kResetForCamera = 7304,
        kPresetName = 7306,
        kPresetNameQuestion = 7307,
        kReplaceForCamera = 7309,
        kDeleteForCamera = 7310,
        kNotSavedForCamera = 60370,
    };
    static constexpr unsigned kFollowDelay = 50;    // ms
    static constexpr unsigned kTypingPause = 1000;  // ms until the preview follows what was typed
    static constexpr int kPageMargin = 8;           // units of templates

    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnCommand(int control, int notification) override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnDestroy() override;

    void SessionChanged() override { Refresh(); }
    void ImageChanged() override {
        m_hasOtherPicture = true;
        SetTimer(m_window, kFollowTimer, kFollowDelay);
        Refresh();
    }
    void OrientationChanged() override { ImageChanged(); }
    void PreviewChanged(const RECT&) override;

    std::array<DialogPanelBase*, 3> Pages() const {
        return {m_standard.get(), m_advanced.get(), m_navigator.get()};
    }
    int WidthOfTabs() const;
    void FitPages();
    void ShowTab(int tab);
    bool IsNavigatorShown() const { return SelectedTab(m_window, kTabs) == kNavigatorTab; }
    void FollowZoom();
    void OpenNavigator();
    void CloseNavigator();
    void AttachPresets();
    void OnChanged(const SettingRow& row, SettingsPage::Change change);
    void OnDeveloped();
    static void SetValuesForCamera();
    static void ResetValuesForCamera();

    const std::function<void()> m_placeIt;  // may be empty
    const bool m_isRaw = gCurrentImage.isRawCameraKnown;
    const bool m_isBasic = IsBasicMode();
    std::unique_ptr<StandardPage> m_standard;
    std::unique_ptr<SettingsPage> m_advanced;
    std::unique_ptr<NavigatorPage> m_navigator;
    PresetBox m_presets;
    bool m_hasOtherPicture = false;  // than the navigator shows, or a turned one
};
std::unique_ptr<PictureSettingsPanel> gPictureSettingsPanel;
int gPictureSettingsTab = 0;  // when the panel was closed last; never the navigator's

bool PictureSettingsPanel::OnInitDialog() {
    // A high page of the palette lies over it.
    AddOwnWindow(m_window, {.isBehind = true, .hasMainKeys = true});
    AddSessionWindow(this);
    const auto changed = [this](const SettingRow& row, SettingsPage::Change change) {
        OnChanged(row, change);
    };
    m_standard =
        std::make_unique<StandardPage>(m_window, m_isRaw, changed, [this] { OnDeveloped(); });
    m_advanced =
        std::make_unique<SettingsPage>(m_window,
                                       m_isRaw ? dialogs::picture_advanced_page::kDialog
                                               : dialogs::picture_advanced_plain_page::kDialog,
                                       MakeAdvancedRows(m_isRaw), changed);
    m_standard->OpenAsPage();
    m_advanced->OpenAsPage();
    if (!m_isBasic) AddTab(m_window, kTabs, LoadString(kStandardName));
    AddTab(m_window, kTabs, LoadString(kAdvancedName));
    if (m_isRaw) AttachPresets();
    FitPages();
    ShowTab(m_isBasic ? kAdvancedTab : gPictureSettingsTab);
    Refresh();
    FollowZoom();
    return false;
}

// What the names of all pages need, also that of the navigator.
int PictureSettingsPanel::WidthOfTabs() const {
    constexpr int kRoomBesideName = 24;  // units
    const DrawingContext dc(GetDlgItem(m_window, kTabs));
    int width = 0;
    for (const int name : {kStandardName, kAdvancedName, kNavigatorName})
        width += GetTextExtent(dc, LoadString(name)).cx + UnitsToPixels(m_window, kRoomBesideName);
    return width;
}

// The window becomes as large as its largest page needs it.
void PictureSettingsPanel::FitPages() {
    SIZE largest{WidthOfTabs(), 0};
    for (const DialogPanelBase* page : Pages()) {
        RECT rect;
        if (!page || !GetClientRect(page->Window(), &rect)) continue;
        largest.cx = std::max(largest.cx, rect.right);
        largest.cy = std::max(largest.cy, rect.bottom);
    }
    const int margin = UnitsToPixels(m_window, kPageMargin);
    const auto room = [&] {
        RECT place;
        GetItemRect(m_window, kTabs, &place);
        place = GetPagePlace(m_window, kTabs, place);
        return RECT{place.left + margin, place.top + margin, place.right - margin,
                    place.bottom - margin};
    };
    const RECT before = room();
    RECT client;
    GetClientRect(m_window, &client);
    ResizeWindow(m_window, client.right + largest.cx - GetRectWidth(before),
                 client.bottom + largest.cy - GetRectHeight(before));
    const RECT place = room();
    for (const DialogPanelBase* page : Pages()) {
        if (page) MoveWindowToRect(page->Window(), place);
    }
}

void PictureSettingsPanel::PlaceWindow() {
    RestoreDialogPosition(m_window, DialogPlace::kPictureSettings);
    if (m_placeIt) m_placeIt();
}

bool PictureSettingsPanel::OnWindowPosChanged(const WINDOWPOS& place) {
    // The place inside a maximised window isn't the one to remember.
    if (!IsZoomed(GetMainWindow())) RememberDialogPlace(DialogPlace::kPictureSettings, place);
    return true;
}

bool PictureSettingsPanel::OnDestroy() {
    RemoveSessionWindow(this);
    return true;
}

void PictureSettingsPanel::ShowTab(int tab) {
    if (!m_isBasic) SelectTab(m_window, kTabs, tab);
    int index = 0;
    for (const DialogPanelBase* page : Pages()) {
        if (page) ShowWindow(page->Window(), index == tab ? SW_SHOWNOACTIVATE : SW_HIDE);
        ++index;
    }
    const auto show = [this](int item, bool isShown) {
        ShowItemUnlessOffscreen(m_window, item, isShown);
    };
    show(kHistogramMode, tab == kStandardTab);
    show(kPresets, m_isRaw && tab != kNavigatorTab);
    show(kPresetsLabel, m_isRaw && tab != kNavigatorTab);
    if (tab != kNavigatorTab && !m_isBasic) gPictureSettingsTab = tab;
}

// The navigator comes when the preview is zoomed, and goes with that.
void PictureSettingsPanel::FollowZoom() {
    if (m_isBasic) return;
    const bool isOther = std::exchange(m_hasOtherPicture, false);
    if (!IsPreviewZoomed()) {
        CloseNavigator();
    } else if (!m_navigator) {
        OpenNavigator();
    } else if (isOther) {
        m_navigator->Read();
    } else {
        m_navigator->ShowView();
    }
}

void PictureSettingsPanel::OpenNavigator() {
    if (!HasPreview()) return;
    m_navigator = std::make_unique<NavigatorPage>(m_window);
    m_navigator->OpenAsPage();
    RECT place;
    GetWindowRect(m_standard->Window(), &place);
    MapRectBetweenWindows(nullptr, m_window, &place);
    MoveWindowToRect(m_navigator->Window(), place);
    if (!m_navigator->Read()) {
        m_navigator.reset();
        return;
    }
    AddTab(m_window, kTabs, LoadString(kNavigatorName));
    ShowTab(kNavigatorTab);
}

void PictureSettingsPanel::CloseNavigator() {
    if (!m_navigator) return;
    const bool wasShown = IsNavigatorShown();
    m_navigator.reset();
    RemoveTab(m_window, kTabs, kNavigatorTab);
    if (wasShown) ShowTab(gPictureSettingsTab);
}

void PictureSettingsPanel::LockNavigator(bool isLocked) {
    EnableItem(m_window, kTabs, !isLocked);
    if (isLocked && IsNavigatorShown()) EnableWindow(m_window, true);
}

void PictureSettingsPanel::AttachPresets() {
    const auto read = [](std::span<const uint8_t> record) {
        DevelopPreset preset;
        RecordFromBytes(record, preset);
        return preset;
    };
    m_presets.Attach(
        m_window, kPresets,
        {.type = kDevelopPresetType,
         .size = sizeof(DevelopPreset),
         .lowestId = kFirstDevelopPreset,
         .proposedName = kPresetName,
         .numberBase = kFirstDevelopPreset - 1,
         .nameQuestion = kPresetNameQuestion,
         .isCurrent = [read](auto record) { return MatchesDevelopValues(read(record)); },
         .apply =
             [this, read](auto record) {
                 SaveFrameSnapshot();
                 const DevelopPreset preset = read(record);
                 ApplyDevelopPreset(preset);
                 ApplyDevelopPreset(preset, CurrentFrame());
                 OnDeveloped();
                 TheSessionView().FrameChanged();
             },
         .record = [] { return MakePresetRecord(CaptureDevelopValues()); }},
        {.remove = kDeletePreset, .save = kSavePreset}, {},
        {{kSetForCamera, SetValuesForCamera}, {kResetForCamera, ResetValuesForCamera}});
}

// The present values become those with which pictures of this camera begin.
void PictureSettingsPanel::SetValuesForCamera() {
    if (HasCameraDevelopDefault() && !Confirm(kReplaceForCamera)) return;
    if (!SetCameraDevelopDefault())
        ShowError(TextWithWriteObstacle(kNotSavedForCamera, gPreferenceFile.Path()));
}

void PictureSettingsPanel::ResetValuesForCamera() {
    if (!HasCameraDevelopDefault() || !Confirm(kDeleteForCamera)) return;
    if (!ResetCameraDevelopDefault())
        ShowError(TextWithWriteObstacle(kNotSavedForCamera, gPreferenceFile.Path()));
}

// A change of the raw development concerns all frames, one of a frame only that.
void PictureSettingsPanel::OnChanged(const SettingRow& row, SettingsPage::Change change) {
    using Change = SettingsPage::Change;
    if (!row.isOfFrame) {
        if (change == Change::kTyped) SetTimer(m_window, kPreviewTimer, kTypingPause);
        if (change == Change::kDone) OnDeveloped();
        if (change != Change::kDone) Refresh();
        return;
    }
    UpdatePreview(CurrentFrame(), FrameLook::kCorrected, OtherFrames::kOverlapping);
    if (change != Change::kMoving) TheSessionView().FrameChanged();
}

void PictureSettingsPanel::OnDeveloped() {
    KillTimer(m_window, kPreviewTimer);
    Refresh();
    RefreshPreviewFromStore();
}

void PictureSettingsPanel::Refresh() {
    if (!m_window || !m_standard || !m_advanced) return;
    UpdateLightSourceSelection();
    m_standard->Show();
    m_advanced->Show();
    if (m_isRaw) m_presets.ShowCurrent();
}

void PictureSettingsPanel::PreviewChanged(const RECT&) {
    // Painted when the work is done, not for each part of it.
    SetTimer(m_window, kFollowTimer, kFollowDelay);
}

bool PictureSettingsPanel::OnTimer(uintptr_t id) {
    if (IsMainWindowResting()) return false;  // it comes again
    if (id == kPreviewTimer) {
        OnDeveloped();
        return true;
    }
    if (id != kFollowTimer) return false;
    KillTimer(m_window, kFollowTimer);
    FollowZoom();
    m_standard->ShowHistogram();
    if (m_navigator) m_navigator->ShowPicture();
    return true;
}

bool PictureSettingsPanel::OnCommand(int control, int notification) {
    switch (control) {
        case kPresets:
            if (notification != CBN_SELCHANGE) return false;
            m_presets.HandleChoice();
            return true;
        case kHistogramMode:
            SwitchHistogramMode();
            m_standard->ShowHistogram();
            return true;
        case IDCANCEL:
            return true;  // it has no close box, and Escape must not close it
        default:
            return false;
    }
}

bool PictureSettingsPanel::OnTabChosen(int, int tab) {
    ShowTab(tab);
    return true;
}

}  // namespace

void showPictureSettings(std::function<void()> place) {
    if (gPictureSettingsPanel && !gPictureSettingsPanel->IsUpToDate())
        gPictureSettingsPanel.reset();
    if (gPictureSettingsPanel) return gPictureSettingsPanel->Refresh();
    gPictureSettingsPanel =
        std::make_unique<PictureSettingsPanel>(GetMainWindow(), std::move(place));
    if (!gPictureSettingsPanel->Open()) gPictureSettingsPanel.reset();
}

void ClosePictureSettings() { gPictureSettingsPanel.reset(); }

HWND PictureSettingsWindow() {
    return gPictureSettingsPanel ? gPictureSettingsPanel->Window() : HWND();
}

void RefreshPictureSettings() {
    if (gPictureSettingsPanel) gPictureSettingsPanel->Refresh();
}

void LockNavigator(bool isLocked) {
    if (gPictureSettingsPanel) gPictureSettingsPanel->LockNavigator(isLocked);
}

}  // namespace qm
