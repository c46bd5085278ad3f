#include "windows/batch/jobs/processing_options_dialog.h"

#include "dialogs/processing_options.h"
#include "engine/base/text/filled_text.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/frame_findings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/presets/preset_lists.h"
#include "windows/tone/motive_dialog.h"

namespace qm {
using namespace dialogs::processing_options;
namespace {

class ProcessingOptionsDialog : public DialogPanelBase {
 public:
    ProcessingOptionsDialog(HWND owner, AddedKind kind)
        : DialogPanelBase(owner, kDialog),
          m_kind(kind),
          m_wantsAdjusting(kind == AddedKind::kPictures || kind == AddedKind::kEditedPictures) {}

    std::optional<ProcessingOptions> Ask() {
        if (!Run() || !m_accepted) return std::nullopt;
        return m_options;
    }

 private:
    static constexpr int kCurrentFrame = 741, kDefaults = 555, kWorkStaysBehind = 62490,
                         kAddAllFrames = 62432;  // texts

    bool OnInitDialog() override {
        ComboAddString(m_window, kSettings,
                       LoadString(m_kind == AddedKind::kFrames ? kCurrentFrame : kDefaults));
        FillComboWithStoredNames(m_window, kSettings, {.leading = 1},
                                 {.store = gPreferenceFile, .type = kSettingsSetType});
        ComboSelect(m_window, kSettings, 1);
        FillMotivePresetCombo(m_window, kMotive);
        ComboSelect(m_window, kMotive, 1);
        m_options.isNegative = gGeneralSettings.internalNegative;
        SetItemCheck(m_window, kFindsFrame, m_options.findsFrame);
        SetItemCheck(m_window, kIsNegative, m_options.isNegative);
        ChooseSettings();
        if (m_kind == AddedKind::kEditedPictures) {
            SetItemText(m_window, kNotice,
                        FillText(LoadString(kWorkStaysBehind), {LoadString(kAddAllFrames)}));
            ShowItemUnlessOffscreen(m_window, kNotice, true);
        }
        return true;
    }

    void ChooseSettings() {
        const auto id = static_cast<int32_t>(
            ComboGetItemData(m_window, kSettings, ComboGetSelection(m_window, kSettings)));
        m_options.frame = {};
        InitFrameSettings(m_options.frame, FrameDefaults::kPreferences, gGeneralSettings,
                          gFrameSource);
        // The settings are fitted to each file when it is added.
        const FrameSource source = m_kind == AddedKind::kFrames ? gFrameSource : FrameSource();
        const bool hasSet = id != 0 && LoadSettingsSet(gPreferenceFile, id, m_options.frame,
                                                       GeometryFrom::kSet, source);
        m_options.set = hasSet ? id : 0;
        // The defaults have no resolution of their own.
        if (!hasSet) SetItemCheck(m_window, kKeepsResolution, true);
        EnableItem(m_window, kKeepsResolution, hasSet);
        // It would take the place of the tones that a person has made.
        FrameSettings& frame = m_options.frame;
        UpdateFrameModifiedFlags(frame, gGeneralSettings);
        const bool hasTones = hasSet && (frame.rangesChanged || frame.curvesChanged);
        SetItemCheck(m_window, kAdjusts, m_wantsAdjusting && !hasTones);
    }

    bool OnCommand(int control, int notification) override {
        if (control == kSettings && notification == CBN_SELCHANGE) {
            ChooseSettings();
            return true;
        }
        if (control == kAdjusts) m_wantsAdjusting = IsItemChecked(m_window, kAdjusts);
        if (control != IDOK) return false;
        m_options.adjusts = IsItemChecked(m_window, kAdjusts);
        m_options.findsFrame = IsItemChecked(m_window, kFindsFrame);
        m_options.isNegative = IsItemChecked(m_window, kIsNegative);
        m_options.keepsResolution = IsItemChecked(m_window, kKeepsResolution);
        m_options.motive = static_cast<uint8_t>(ComboGetSelection(m_window, kMotive) - 1);
        m_accepted = m_done = true;
        return true;
    }

    const AddedKind m_kind;
    bool m_wantsAdjusting;  // with settings that have no tones of their own
    ProcessingOptions m_options;
    bool m_accepted = false;
};

}  // namespace

std::optional<ProcessingOptions> AskProcessingOptions(HWND owner, AddedKind kind) {
    return ProcessingOptionsDialog(owner, kind).Ask();
}

}  // namespace qm
