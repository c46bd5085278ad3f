#include "windows/settings/options_dialog.h"

#include <algorithm>
#include <array>
#include <memory>
#include <tuple>
#include <utility>

#include "dialogs/options.h"
#include "engine/base/alerts.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/options_block.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/tone_points.h"
#include "engine/image/orientation.h"
#include "engine/preview/preview.h"
#include "engine/session/chosen_files.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/lent_session.h"
#include "engine/session/session_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/profile_choice.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/settings/options_page.h"

namespace qm {
using namespace dialogs::options;
namespace {

constexpr FourCharCode kTabType = MakeFourCharCode("OTNo");
constexpr int32_t kTabId = 128;

class OptionsDialog : public DialogPanelBase, private OptionsEditor {
 public:
    explicit OptionsDialog(HWND owner) : DialogPanelBase(owner, kDialog) {
        RememberPlace(DialogPlace::kOptions);
        m_takesUndoKey = true;
    }

 private:
    enum Text {
        kGeneralTab = 2203,
        kAutoTab = 2204,
        kColorTab = 2205,
        kSpecialTab = 2206,
        kNotStored = 60400,
    };

    // --- The window -------------------------------------------------------------------------

    bool OnInitDialog() override {
        monitorChoice = gGeneralSettings.cmsInternalToMonitor;
        SaveOptionsSnapshot();
        m_pages = {MakeGeneralOptionsPage(m_window, *this), MakeAutoOptionsPage(m_window, *this),
                   MakeColorOptionsPage(m_window, *this), MakeSpecialOptionsPage(m_window, *this)};
        std::vector<HWND> windows;
        for (const auto& page : m_pages) {
            page->OpenAsPage();
            windows.push_back(page->Window());
        }
        for (const int name : {kGeneralTab, kAutoTab, kColorTab, kSpecialTab}) {
            AddTab(m_window, kTabs, LoadString(name));
        }
        m_tabs.Attach(m_window, kTabs, std::move(windows));
        int16_t tab = 0;
        ReadResourceRecord(gPreferenceFile, kTabType, kTabId, tab);
        m_tabs.Select(std::clamp<size_t>(tab, 0, m_pages.size() - 1));
        OptionsChanged();
        SetFocus(GetDlgItem(m_window, kTabs));
        return false;  // the focus stays there
    }

    bool OnTabChosen(int, int) override {
        m_tabs.ShowCurrent();
        return true;
    }

    bool OnDestroy() override {
        const auto tab = static_cast<int16_t>(m_tabs.Current());
        int16_t stored = 0;
        ReadResourceRecord(gPreferenceFile, kTabType, kTabId, stored);
        if (tab != stored) {
            ReplaceAllResources(gPreferenceFile, kTabType, kTabId, RecordBytes(tab),
                                "Active Option Tab Number");
        }
        return true;
    }

    // --- Pages ------------------------------------------------------------------------------

    void OptionsChanged() override {
        for (const auto& page : m_pages) page->ShowOptions();
        const OptionsBlock now = Edited();
        EnableItem(m_window, kApply, now != m_applied);
        EnableItem(m_window, kReset, IsChanged());
    }

    void ShowPage(const OptionsPage& page) override {
        for (size_t i = 0; i < m_pages.size(); ++i) {
            if (m_pages[i].get() == &page && i != m_tabs.Current()) m_tabs.Select(i);
        }
    }

    // The options with the choice that doesn't count yet.
    OptionsBlock Edited() const {
        OptionsBlock block = GetOptionsBlock();
        block.settings.cmsInternalToMonitor = monitorChoice;
        return block;
    }

    bool IsChanged() const {
        return GetOptionsBlock() != m_open || Edited() != m_open || CurrentFrame() != m_openFrame ||
               !m_openProfile.IsPresent();
    }

    // --- Commands ---------------------------------------------------------------------------

    bool OnCommand(int control, int) override {
        switch (control) {
            case IDOK:
                if (CheckOptions()) Accept();
                return true;
            case IDCANCEL:
                PutBack();
                return m_done = true;
            case kReset:
                PutBack();
                m_applied = m_open;
                OptionsChanged();
                return true;
            case kApply:
                if (CheckOptions()) Apply();
                OptionsChanged();
                return true;
            case kUndoCommand:
                for (const auto& page : m_pages) page->EndTyping();
                SwapOptionsSnapshot();
                takenAsShown.clear();
                monitorChoice = gGeneralSettings.cmsInternalToMonitor;
                ShowEffect();
                OptionsChanged();
                return true;
            default:
                return false;
        }
    }

    // Whether the colour profiles that the choices need are there. If not, the person is told.
    bool CheckOptions() {
        for (const auto& page : m_pages) page->CorrectNumbers();
        for (size_t i = 0; i < m_pages.size(); ++i) {
            if (m_pages[i]->CheckOptions()) continue;
            m_tabs.Select(i);
            OptionsChanged();
            return false;
        }
        return true;
    }

    void Apply() {
        WritableGeneralSettings().cmsInternalToMonitor = monitorChoice;
        TakeNewDefaults();
        m_applied = GetOptionsBlock();
        ShowEffect();
        TheSessionView().SettingsChanged();
    }

    void Accept() {
        WritableGeneralSettings().cmsInternalToMonitor = monitorChoice;
        FollowProfileRules(m_openRules);
        Apply();
        // Those of a job's entry aren't the person's.
        if (!IsSessionLent()) std::ranges::for_each(takenAsShown, ForgetChosenFiles);
        if (!SaveGeneralPreferences(HostPreferenceContext()))
            ShowError(TextWithWriteObstacle(kNotStored, gPreferenceFile.Path()));
        m_done = true;
    }

    void PutBack() {
        const bool isChanged = IsChanged();
        const bool isTurned = GetPreviewOrientation() != m_openOrientation;
        SetOptionsBlock(m_open);
        takenAsShown.clear();
        monitorChoice = m_open.settings.cmsInternalToMonitor;
        CurrentFrame() = m_openFrame;
        WritableMasterToneRecord() = m_openTone;
        if (!m_openProfile.IsPresent()) m_openProfile.BringBack();
        if (isTurned) {
            SetPreviewOrientation(m_openOrientation);
            UpdateFrameSource();
            TheSessionView().OrientationChanged();
        }
        if (!isChanged) return;
        ShowEffect();
        TheSessionView().FrameChanged();
        TheSessionView().SettingsChanged();
    }

    void ShowEffect() {
        SetTempParent(LoadText(gGeneralSettings.generalScratchDisk));
        SetupColorTransforms();
        // A grey preview begins with another picture.
        const int filter = PreviewFilter();
        if (std::exchange(m_shownFilter, filter) != filter && HasPreview()) {
            ShowPreview();
        } else {
            RefreshPreviewFromStore();
        }
    }
    static int PreviewFilter() {
        return gGeneralSettings.specialPrescanMonochrome ? gGeneralSettings.specialColourFilter : 0;
    }

    // --- Default settings of frames ---------------------------------------------------------

    void TakeNewDefaults() {
        const bool isForCurrentFrame = std::exchange(choseDefaults, false);
        if (gGeneralSettings.internalDefaultSettingRsrcId ==
            m_applied.settings.internalDefaultSettingRsrcId) {
            return;
        }
        LoadSettingsOfNewFrames();
        if (isForCurrentFrame) LoadSettingsOfCurrentFrame();
    }

    static void LoadSettingsOfNewFrames() {
        LoadDefaultFrameSettings(WritableDefaultFrameSettings());
    }

    static void LoadSettingsOfCurrentFrame() {
        FrameSettings& frame = CurrentFrame();
        const FrameSettings before = frame;
        LoadDefaultFrameSettings(frame);
        // These belong to the picture, whatever its settings are.
        KeepNameAndRetouching(before, frame);
        KeepPlace(before, frame);
        constexpr uint8_t kMasterOnly = 1, kAllColors = 14;
        SelectChannels(frame.imageKind == kColorImageKind ? kAllColors : kMasterOnly);
        AverageChannelTones(frame);
        TheSessionView().FrameChanged();
    }

    // The stored preferences stay until the person accepts the new ones.
    void LoadFactorySettings() override {
        const PreferenceContext context = HostPreferenceContext();
        GeneralSettings settings = MakeDefaultSettings(context);
        settings.saveFileBatch = gGeneralSettings.saveFileBatch;
        settings.saveFileToFile = gGeneralSettings.saveFileToFile;
        std::ranges::copy(gGeneralSettings.specialAlbumFolder, settings.specialAlbumFolder);
        RepairGeneralSettings(settings, context);
        WritableGeneralSettings() = settings;
        monitorChoice = settings.cmsInternalToMonitor;
        takenAsShown.insert(ChosenFiles::kAll);
        SetPreviewOrientation(gCurrentImage.upright);
        UpdateFrameSource();
        LoadSettingsOfNewFrames();
        SetFrameOrientation(CurrentFrame(), gCurrentImage.upright);
        LoadSettingsOfCurrentFrame();
        TheSessionView().OrientationChanged();
        ShowEffect();
    }

    std::array<std::unique_ptr<OptionsPage>, 4> m_pages;
    TabPages m_tabs;
    // As they were when the dialog was opened, and when they were applied last.
    const OptionsBlock m_open = GetOptionsBlock();
    OptionsBlock m_applied = m_open;
    const FrameSettings m_openFrame = CurrentFrame();
    const ToneChannelBlock m_openTone = gMasterToneRecord;
    const OrientationChoice m_openOrientation = GetPreviewOrientation();
    const ProfileChoice m_openProfile;
    const ProfileRules m_openRules = GetProfileRules();
    int m_shownFilter = PreviewFilter();
};

}  // namespace

void RunOptionsDialog(HWND owner) {
    static bool isOpen = false;
    if (isOpen) return;
    const ScopedValue opening(isOpen, true);
    const ToolUndo undo;  // new default settings replace all corrections of the frame
    OptionsDialog(owner).Run();
}

}  // namespace qm
