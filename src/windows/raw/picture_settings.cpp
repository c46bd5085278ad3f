#include "windows/raw/picture_settings.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "dialogs/picture_settings.h"
#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/develop_presets.h"
#include "engine/session/host_identity.h"
#include "engine/session/light_source.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/raw_development.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/histogram.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/raw/navigator_page.h"
#include "windows/raw/settings_page.h"

namespace qm {
using namespace dialogs::picture_settings;
namespace {

constexpr int kHistogram = 1448;

// Exposure and light, with the histogram of the frame.
class StandardPage : public SettingsPage {
 public:
    StandardPage(HWND owner, bool isRaw, Changed changed, std::function<void()> developed)
        : SettingsPage(owner, isRaw ? 62501 : 62505, MakeStandardRows(isRaw), std::move(changed)),
          m_isRaw(isRaw),
          m_developed(std::move(developed)) {}

    void Show() {
        SettingsPage::Show();
        if (!IsComboOpen(m_window, kLights))
            ComboSelect(m_window, kLights, gRawDevelopEngine.settings.shownLight);
        ShowHistogram();
    }

    void ShowHistogram() {
        constexpr int kModes[2][3] = {{7204, 7205, 7207}, {7204, 7206, 7208}};  // inks, levels
        HistogramDrawOptions options;
        SetButtonImageIfChanged(
            m_owner, kHistogramMode,
            LoadBitmap(kModes[ShowsRgbChannels()][static_cast<int>(options.view.mode)]));
        std::optional<LevelHistograms> counts;
        if (!gFrameList.empty()) {
            const FrameSettings& frame = gFrameList.front();
            counts = ComputePreviewHistograms(frame, MeasuredPicture::kCorrected);
            options.counts = counts ? &*counts : nullptr;
            options.isColor = frame.imageKind == kColorImageKind;
            options.channels = options.isColor ? gChannelSelection & 14 : 1;
            options.showsLevels = ShowsRgbChannels();
        }
        DrawHistogram(m_window, kHistogram, options);
    }

 private:
    static constexpr int kLights = 1324, kPipette = 1369;
    static constexpr int kFirstLight = 2350, kLastLight = 2358;  // texts

    bool OnInitDialog() override {
        SettingsPage::OnInitDialog();
        if (m_isRaw) {
            ComboReset(m_window, kLights);
            AddStringResourcesToCombo(m_window, kLights, kFirstLight, kLastLight);
        }
        return false;
    }

    bool OnCommand(int control, int notification) override {
        if (control == kLights) {
            if (notification != CBN_SELCHANGE) return false;
            ChooseLight(ComboGetSelection(m_window, kLights));
            return true;
        }
        if (control == kPipette) {
            TogglePipette();
            return true;
        }
        if (control == kHistogram) {
            SendCommand(m_owner, kHistogramMode);
            return true;
        }
        return SettingsPage::OnCommand(control, notification);
    }

    void ChooseLight(int light) {
        RawDevelopSettings& settings = gRawDevelopEngine.settings;
        if (light == kCustomLight) {
            if (IsKeyDown(VK_SHIFT)) {
                gRawDevelopEngine.SetWhiteBalanceFromMultipliers({});
            } else if (IsKeyDown(VK_MENU)) {
                ExportCameraProfiles(gCameraProfiles, ProfileFolder::kNew);
            } else if (settings.customColorTemperature > 0 && settings.customTint > 0) {
                settings.colorTemperature = settings.customColorTemperature;
                settings.tint = settings.customTint;
            }
        } else if (light == kAsShotLight) {
            ApplyAsShotWhiteBalance();
        } else if (light == kAutoLight) {
            const bool isDone = IsKeyDown(VK_MENU) ? CalibrateCamera({}) : RunAutoWhiteBalance({});
            if (!isDone) MessageBeep();
        } else {
            SelectLightSource(light);
        }
        m_developed();
    }

    void TogglePipette() {
        if (ActivePreviewTool() == PreviewTool::kRawWhiteBalance)
            return ArmPreviewPick(PreviewTool::kFrames, {});
        ArmPreviewPick(PreviewTool::kRawWhiteBalance, [](const DoubleRect& area) {
            const bool isDone =
                IsKeyDown(VK_MENU) ? CalibrateCamera(area) : RunAutoWhiteBalance(area);
            if (!isDone) MessageBeep();
            RefreshPictureSettings();
            RefreshPreviewFromStore();
        });
        SetActiveWindow(GetMainWindow());
    }

    bool m_isRaw;
    std::function<void()> m_developed;
};

class PictureSettingsPanel : public DialogPanelBase, private SessionView {
 public:
    PictureSettingsPanel(HWND owner, std::function<void()> place)
        : DialogPanelBase(owner, kDialog, false), m_place(std::move(place)) {
        m_takesUndoKey = true;
    }
    ~PictureSettingsPanel() override { Close(); }

    // Another kind of picture and another mode need another form.
    bool IsUpToDate() const {
        return m_isRaw == gCurrentImage.isRawCameraKnown &&
               m_isBasic == (gGeneralSettings.internalIsInQMSVCMode != 0);
    }
    void Refresh();
    void LockNavigator(bool isLocked);

 private:
    enum Tab { kStandardTab, kAdvancedTab, kNavigatorTab };
    enum Text { kStandardName = 2380, kAdvancedName = 2381, kNavigatorName = 62504 };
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

    void FrameChanged() override { Refresh(); }
    void FrameListChanged() override { Refresh(); }
    void ImageChanged() override {
        m_hasOtherPicture = true;
        SetTimer(m_window, kFollowTimer, kFollowDelay);
        Refresh();
    }
    void SettingsChanged() override { Refresh(); }
    void PreviewChanged(const RECT&) override;

    std::array<DialogPanelBase*, 3> Pages() const {
        return {m_standard.get(), m_advanced.get(), m_navigator.get()};
    }
    int WidthOfTabs() const;
    void FitPages();
    void ShowTab(int tab);
    bool IsNavigatorShown() const { return SelectedTab(m_window, kTabs) == kNavigatorTab; }
    void FollowZoom();
    void AttachPresets();
    void OnChanged(const SettingRow& row, SettingsPage::Change change);
    void OnDeveloped();
    void ChangeCameraDefault(bool isSet);

    const std::function<void()> m_place;
    const bool m_isRaw = gCurrentImage.isRawCameraKnown;
    const bool m_isBasic = gGeneralSettings.internalIsInQMSVCMode != 0;
    std::unique_ptr<StandardPage> m_standard;
    std::unique_ptr<SettingsPage> m_advanced;
    std::unique_ptr<NavigatorPage> m_navigator;
    PresetBox m_presets;
    bool m_hasOtherPicture = false;  // than the navigator shows
};
std::unique_ptr<PictureSettingsPanel> gPictureSettingsPanel;
int gPictureSettingsPage = 0;  // when the panel was closed last; never the navigator's

bool PictureSettingsPanel::OnInitDialog() {
    AddOwnWindow(m_window, true);  // a high page of the palette lies over it
    AddSessionWindow(this);
    const auto changed = [this](const SettingRow& row, SettingsPage::Change change) {
        OnChanged(row, change);
    };
    m_standard =
        std::make_unique<StandardPage>(m_window, m_isRaw, changed, [this] { OnDeveloped(); });
    m_advanced = std::make_unique<SettingsPage>(m_window, m_isRaw ? 62502 : 62506,
                                                MakeAdvancedRows(m_isRaw), changed);
    m_standard->OpenAsPage();
    m_advanced->OpenAsPage();
    if (!m_isBasic) AddTab(m_window, kTabs, LoadString(kStandardName));
    AddTab(m_window, kTabs, LoadString(kAdvancedName));
    if (m_isRaw) AttachPresets();
    FitPages();
    ShowTab(m_isBasic ? int{kAdvancedTab} : gPictureSettingsPage);
    Refresh();
    FollowZoom();
    return false;
}

// What the names of all pages need, also that of the navigator.
int PictureSettingsPanel::WidthOfTabs() const {
    constexpr int kRoomBesideName = 24;  // units
    const DrawingContext dc(GetDlgItem(m_window, kTabs));
    int width = 0;
    for (const int name : {int{kStandardName}, int{kAdvancedName}, int{kNavigatorName}})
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
    ResizeItem(m_window, 0, client.right + largest.cx - GetRectWidth(before),
               client.bottom + largest.cy - GetRectHeight(before));
    const RECT place = room();
    for (const DialogPanelBase* page : Pages()) {
        if (page) MoveItemToRect(page->Window(), 0, place);
    }
}

void PictureSettingsPanel::PlaceWindow() {
    RestoreDialogPosition(m_window, DialogPlace::kPictureSettings);
    if (m_place) m_place();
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
    if (tab != kNavigatorTab && !m_isBasic) gPictureSettingsPage = tab;
}

// The navigator comes when the preview is zoomed, and goes with that.
void PictureSettingsPanel::FollowZoom() {
    if (m_isBasic) return;
    const bool isOther = std::exchange(m_hasOtherPicture, false);
    if (m_navigator && !IsPreviewZoomed()) {
        const bool wasShown = IsNavigatorShown();
        m_navigator.reset();
        RemoveTab(m_window, kTabs, kNavigatorTab);
        if (wasShown) ShowTab(gPictureSettingsPage);
    } else if (m_navigator) {
        if (isOther) {
            m_navigator->Read();
        } else {
            m_navigator->ShowView();
        }
    } else if (IsPreviewZoomed() && HasPreview()) {
        m_navigator = std::make_unique<NavigatorPage>(m_window);
        m_navigator->OpenAsPage();
        RECT place;
        GetWindowRect(m_standard->Window(), &place);
        MapRectBetweenWindows(nullptr, m_window, &place);
        MoveItemToRect(m_navigator->Window(), 0, place);
        if (!m_navigator->Read()) {
            m_navigator.reset();
            return;
        }
        AddTab(m_window, kTabs, LoadString(kNavigatorName));
        ShowTab(kNavigatorTab);
    }
}

void PictureSettingsPanel::LockNavigator(bool isLocked) {
    EnableItem(m_window, kTabs, !isLocked);
    if (isLocked && IsNavigatorShown()) EnableWindow(m_window, true);
}

void PictureSettingsPanel::AttachPresets() {
    constexpr int kDelete = 7302, kSave = 7300, kSetForCamera = 7303, kResetForCamera = 7304;
    constexpr int kProposedName = 7306, kNameQuestion = 7307;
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
         .proposedName = kProposedName,
         .numberBase = kFirstDevelopPreset - 1,
         .nameQuestion = kNameQuestion,
         .isCurrent = [read](auto record) { return MatchesDevelopValues(read(record)); },
         .apply =
             [this, read](auto record) {
                 ApplyDevelopPreset(read(record), true, &CurrentFrame());
                 OnDeveloped();
                 TheSessionView().FrameChanged();
             },
         .record =
             [] {
                 const DevelopPreset preset = CaptureDevelopValues();
                 const std::span<const uint8_t> bytes = RecordBytes(preset);
                 return std::vector(bytes.begin(), bytes.end());
             }},
        {.remove = kDelete, .save = kSave}, {},
        {{kSetForCamera, [this] { ChangeCameraDefault(true); }},
         {kResetForCamera, [this] { ChangeCameraDefault(false); }}});
}

void PictureSettingsPanel::ChangeCameraDefault(bool isSet) {
    constexpr int kReplaceQuestion = 7309, kDeleteQuestion = 7310;
    constexpr int kNotSaved = 60370;
    if (HasCameraDevelopDefault() && !Confirm(isSet ? kReplaceQuestion : kDeleteQuestion)) return;
    const bool isDone = isSet ? SetCameraDevelopDefault(true) == CameraDefaultResult::kSaved
                              : !HasCameraDevelopDefault() || ResetCameraDevelopDefault();
    if (!isDone) ShowError(kNotSaved);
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
