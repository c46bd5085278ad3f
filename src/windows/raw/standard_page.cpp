/*
 * Keeps the light list and the histogram in step with the picture, and turns the choice of a light
 * into a white balance. Commands arrive in OnCommand; both a chosen light and a pipette pick save
 * a snapshot of the frame before the white balance changes in gRawDevelopEngine. After a choice
 * from the list the owner is told through m_developed, while the pipette refreshes the panel and
 * the preview by itself. Show reads the engine's settings back into the list, so the page holds no
 * copy of them.
 */
#include "windows/raw/standard_page.h"

#include "dialogs/picture_settings.h"
#include "dialogs/picture_standard_page.h"
#include "dialogs/picture_standard_plain_page.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/light_source.h"
#include "engine/source/raw_development.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/histogram.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/raw/picture_settings.h"

namespace qm {
using namespace dialogs::picture_standard_page;
using dialogs::picture_settings::kHistogramMode;  // a button of the panel, below the page

StandardPage::StandardPage(HWND owner, bool isRaw, Changed changed, std::function<void()> developed)
    : SettingsPage(owner, isRaw ? kDialog : dialogs::picture_standard_plain_page::kDialog,
                   MakeStandardRows(isRaw), std::move(changed)),
      m_isRaw(isRaw),
      m_developed(std::move(developed)) {}

bool StandardPage::OnInitDialog() {
    constexpr int kFirstLightName = 2350, kLastLightName = 2358;
    SettingsPage::OnInitDialog();
    if (m_isRaw) AddStringResourcesToCombo(m_window, kLights, kFirstLightName, kLastLightName);
    return false;
}

void StandardPage::Show() {
    SettingsPage::Show();
    // An open list is left alone, or a refresh would move the selection while the person is
    // choosing.
    if (!IsComboOpen(m_window, kLights))
        ComboSelect(m_window, kLights, gRawDevelopEngine.settings.shownLight);
    ShowHistogram();
}

void StandardPage::ShowHistogram() {
    // ShowsRgbChannels() picks the row and the view mode the column: with channels shown and mode
    // 1 the button gets picture 7206.
    constexpr int kModePictures[2][3] = {{7204, 7205, 7207}, {7204, 7206, 7208}};  // inks, levels
    HistogramDrawOptions options;
    SetButtonImageIfChanged(
        m_owner, kHistogramMode,
        LoadBitmap(kModePictures[ShowsRgbChannels()][static_cast<int>(options.view.mode)]));
    // Stands outside the block because options.counts points into it until DrawHistogram has run.
    // It stays empty without a frame.
    std::optional<LevelHistograms> counts;
    if (!gFrameList.empty()) {
        const FrameSettings& frame = gFrameList.front();
        counts = ComputePreviewHistograms(frame, MeasuredPicture::kCorrected);
        options.counts = counts ? &*counts : nullptr;
        options.isColor = frame.imageKind == kColorImageKind;
        options.channels = options.isColor ? gChannelSelection & kAllColorTones : 1;
        options.showsLevels = ShowsRgbChannels();
    }
    DrawHistogram(m_window, kHistogram, options);
}

bool StandardPage::OnCommand(int control, int notification) {
    switch (control) {
        case kLights:
            if (notification != CBN_SELCHANGE) return false;
            ChooseLight(ComboGetSelection(m_window, kLights));
            return true;
        case kPipette:
            TogglePipette();
            return true;
        case kHistogram:
            SendCommand(m_owner, kHistogramMode);
            return true;
        default:
            return SettingsPage::OnCommand(control, notification);
    }
}

void StandardPage::ChooseLight(int light) {
    SaveFrameSnapshot();
    RawDevelopSettings& settings = gRawDevelopEngine.settings;
    if (light == kCustomLight) {
        // Shift is asked first and so wins over Alt. Without a key, the stored custom values are
        // taken over only if temperature and tint are both above zero; otherwise the settings stay
        // as they are.
        if (IsKeyDown(VK_SHIFT)) {
            gRawDevelopEngine.SetWhiteBalanceFromMultipliers({});
        } else if (IsKeyDown(VK_ALT)) {
            ExportCameraProfiles(gCameraProfiles, ProfileFolder::kNew);
        } else if (settings.customColorTemperature > 0 && settings.customTint > 0) {
            settings.colorTemperature = settings.customColorTemperature;
            settings.tint = settings.customTint;
        }
    } else if (light == kAsShotLight) {
        ApplyAsShotWhiteBalance();
    } else if (light == kAutoLight) {
        const bool isDone = IsKeyDown(VK_ALT) ? CalibrateCamera({}) : RunAutoWhiteBalance({});
        if (!isDone) MessageBeep();
    } else {
        SelectLightSource(light);
    }
    m_developed();
}

// A second press while the pipette is armed goes back to the tool for frames.
void StandardPage::TogglePipette() {
    if (ActivePreviewTool() == PreviewTool::kRawWhiteBalance)
        return ArmPreviewPick(PreviewTool::kFrames, {});
    // The callback captures nothing of the page, so a later pick doesn't depend on the page still
    // being there.
    ArmPreviewPick(PreviewTool::kRawWhiteBalance, [](const DoubleRect& area) {
        SaveFrameSnapshot();
        const bool isDone = IsKeyDown(VK_ALT) ? CalibrateCamera(area) : RunAutoWhiteBalance(area);
        if (!isDone) MessageBeep();
        RefreshPictureSettings();
        RefreshPreviewFromStore();
    });
    SetActiveWindow(GetMainWindow());
}

}  // namespace qm
