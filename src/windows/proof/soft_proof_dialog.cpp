#include "windows/proof/soft_proof_dialog.h"

#include <optional>

#include "dialogs/soft_proof.h"
#include "engine/base/alerts.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/preview/preview.h"
#include "engine/proof/soft_proof.h"
#include "engine/settings/general_settings.h"
#include "platform/base/string_table.h"
#include "platform/services.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
using namespace dialogs::soft_proof;
namespace {

enum Text {
    kNone = 2150,
    kPerceptualText = 2151,
    kRelativeText = 2152,
    kAbsoluteText = 2153,
    kPerceptualExplained = 2160,
    kRelativeExplained = 2161,
    kFolderTooLong = 61407,
};

constexpr unsigned kWatchInterval = 250;  // ms

// Where the dialog stood last, while the program runs.
std::optional<POINT> gPlace;

class ProoftorchSettingsDialog : public DialogPanelBase {
 public:
    ProoftorchSettingsDialog(HWND owner, bool withPrinter)
        : DialogPanelBase(owner, kDialog),
          m_withPrinter(withPrinter),
          m_before(TheSoftProof().Choices()) {}

 private:
    void PlaceWindow() override {
        if (gPlace) {
            SetWindowPos(m_window, nullptr, gPlace->x, gPlace->y, 0, 0, SWP_NOSIZE);
        } else {
            CenterWindowOnWindow(m_window, nullptr);
        }
    }
    bool OnWindowPosChanged(const WINDOWPOS& place) override {
        gPlace = POINT{place.x, place.y};
        return false;
    }

    bool OnInitDialog() override {
        for (const int combo : {kWedge, kReference}) {
            ComboAddString(m_window, combo, LoadString(kNone));
            FillComboWithNameList(m_window, combo, {.leading = 1},
                                  combo == kWedge ? ListMediaWedges() : ListReferenceProfiles());
        }
        for (const int text : {kPerceptualText, kRelativeText})
            ComboAddString(m_window, kColorMatch, LoadString(text));
        Update();
        SetTimer(m_window, kWatchTimer, kWatchInterval);
        return true;
    }

    // The conversions follow the choices, and the controls both.
    void Update() {
        SoftProofSettings& proof = TheSoftProof();
        proof.FollowWorkingSpace(gGeneralSettings);
        if (m_withPrinter) proof.UpdateProofTransforms();
        proof.DeactivateIfNotReady();
        ShowChoices();
    }

    void ShowChoices() {
        const SoftProofSettings& proof = TheSoftProof();
        const SoftProofRecord& choices = proof.Choices();
        const bool isActive = proof.IsSoftProofActive();
        SelectName(kWedge, LoadText(choices.mediaWedge));
        SelectName(kReference, LoadText(choices.referenceProfile));
        const bool isRelative = choices.referenceIntent != kPerceptual;
        ComboSelect(m_window, kColorMatch, isRelative ? 2 : 1);
        SetItemTextIfChanged(m_window, kColorMatchText,
                             LoadString(isRelative ? kRelativeExplained : kPerceptualExplained));
        EnableItem(m_window, kActive, proof.IsSoftProofReady());
        SetItemCheck(m_window, kActive, isActive);
        const bool showsPaper = choices.paperIntent == kAbsoluteColorimetric;
        SetItemCheck(m_window, kPaper, showsPaper);
        SetItemTextIfChanged(m_window, kPaperText,
                             LoadString(showsPaper ? kAbsoluteText : kRelativeText));
        EnableItem(m_window, kSavesInks, isActive);
        SetItemCheck(m_window, kSavesInks, choices.savesCmykImages != 0);
        for (const int item : {kFolder, kChooseFolder})
            EnableItem(m_window, item, isActive && choices.savesCmykImages != 0);
        std::string folder = proof.CmykSaveFolder();
        if (folder.ends_with('/')) folder.pop_back();
        SetItemTextIfChanged(m_window, kFolder, CompactPathForItem(m_window, kFolder, folder));
    }

    void SelectName(int combo, const std::string& name) {
        if (name.empty() || !ComboSelectByText(m_window, combo, name))
            ComboSelect(m_window, combo, 1);
    }
    std::string SelectedName(int combo) const {
        const int entry = ComboGetSelection(m_window, combo);
        return entry <= 1 ? std::string() : ComboGetItemText(m_window, combo, entry);
    }

    void SetChoices(const SoftProofRecord& choices) {
        SoftProofSettings& proof = TheSoftProof();
        const bool wasActive = proof.IsSoftProofActive();
        proof.SetChoices(choices);
        Update();
        if (wasActive || proof.IsSoftProofActive()) RefreshPreviewFromStore();
    }

    bool OnCommand(int control, int notification) override {
        switch (control) {
            case IDOK:
                return m_done = true;
            case IDCANCEL:
                SetChoices(m_before);
                return m_done = true;
            case kChooseFolder:
                ChooseCmykFolder();
                return true;
            case kActive:
            case kPaper:
            case kSavesInks:
                TakeSwitch(control);
                return true;
            case kWedge:
            case kReference:
            case kColorMatch:
                if (notification == CBN_SELCHANGE) TakeEntry(control);
                return true;
            default:
                return false;
        }
    }

    void TakeSwitch(int control) {
        SoftProofRecord choices = TheSoftProof().Choices();
        const bool isOn = IsItemChecked(m_window, control);
        if (control == kActive) choices.isActive = isOn;
        if (control == kPaper)
            choices.paperIntent = isOn ? kAbsoluteColorimetric : kRelativeColorimetric;
        if (control == kSavesInks) choices.savesCmykImages = isOn;
        SetChoices(choices);
    }

    void TakeEntry(int combo) {
        SoftProofRecord choices = TheSoftProof().Choices();
        if (combo == kWedge) StoreText(choices.mediaWedge, SelectedName(kWedge));
        if (combo == kReference) StoreText(choices.referenceProfile, SelectedName(kReference));
        if (combo == kColorMatch)
            choices.referenceIntent =
                ComboGetSelection(m_window, kColorMatch) == 1 ? kPerceptual : kRelativeColorimetric;
        SetChoices(choices);
    }

    void ChooseCmykFolder() {
        const std::string current = LoadText(TheSoftProof().Choices().cmykFolder);
        std::string folder = ChooseFolder(m_window, "", current);
        if (folder.empty()) return;
        if (!folder.ends_with('/')) folder += '/';
        if (folder.size() >= sizeof(SoftProofRecord::cmykFolder)) {
            ShowError(kFolderTooLong);
            return;
        }
        SoftProofRecord choices = TheSoftProof().Choices();
        StoreText(choices.cmykFolder, folder);
        SetChoices(choices);
    }

    // Profiles and wedges are files that may go at any time.
    bool OnTimer(uintptr_t id) override {
        if (id != kWatchTimer) return false;
        if (TheSoftProof().DeactivateIfNotReady()) {
            Update();
            RefreshPreviewFromStore();
        }
        return true;
    }

    const bool m_withPrinter;
    const SoftProofRecord m_before;
};

}  // namespace

void RunSoftProofDialog(HWND owner, bool withPrinter) {
    ProoftorchSettingsDialog(owner, withPrinter).Run();
}

}  // namespace qm
