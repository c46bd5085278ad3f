#include "windows/main/palette/palette_general_page.h"

#include <algorithm>

#include "dialogs/general_page.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/session_frames.h"
#include "engine/host/host_session.h"
#include "engine/preview/preview.h"
#include "engine/session/film_tones.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/image_types.h"
#include "engine/session/session_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_files.h"
#include "engine/source/session_view.h"
#include "engine/source/source_session.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/frames/frame_set_choice.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/main/commands.h"
#include "windows/main/main_busy.h"
#include "windows/main/preview/shown_preview.h"
#include "windows/proof/soft_proof_dialog.h"
#include "windows/tone/pipette_window.h"

namespace qm {
using namespace dialogs::general_page;
namespace {

constexpr int kReflective = 1, kTransparent = 2;  // places in the list of originals
constexpr uint32_t kKodachrome = 0, kPositive = 1, kNegative = 2;  // data of the film entries

// By the data of an entry: bit 0 batch, bit 1 file output.
constexpr uint32_t kBatchBit = 1, kFileBit = 2;

uint32_t CurrentProcessMode() {
    const bool toFile = IsOwnHostApplication() || gGeneralSettings.saveFileToFile;
    return (gGeneralSettings.saveFileBatch ? kBatchBit : 0) | (toFile ? kFileBit : 0);
}

// Unprocessed data can only be written to files.
void ForgetHdrOutput() {
    const auto forget = [](FrameSettings& frame) {
        if (!IsForFilesOnly(GetImageType(frame))) return;
        SetImageType(frame,
                     frame.imageKind == kColorImageKind ? ImageType::kColor16 : ImageType::kGrey16,
                     gDefaultFrameSettings.qFactor, CurrentFrameNumbers());
    };
    std::ranges::for_each(gFrameList, forget);
    ChangeFrameSnapshot(forget);  // Undo doesn't bring the mode back
    RefreshPreviewFromStore();
}

void UseFilm(bool isNegative, bool isKodachrome) {
    const PictureChoices before = PictureChoices::Present();
    if (isNegative == before.isNegative && isKodachrome == before.isKodachrome) return;
    SaveFrameSnapshot();
    WritableGeneralSettings().internalNegative = isNegative;
    WritableGeneralSettings().internalNegativeNikon = 0;
    SetKodachromeMode(isKodachrome);
    // Pictures of 8 bits are finished by their tones.
    const bool hasItsTones =
        isNegative == before.isNegative || gCurrentImage.isDeep || SwitchTonesOfFilm();
    ShowPictureChoices(before);
    // What was measured unasked on the negative says nothing about the positive.
    const bool adjusts = isNegative || gGeneralSettings.autoAdjustOnOpen || IsBasicMode();
    if (adjusts && !hasItsTones) PostCommand(GetMainWindow(), kAdjustToChangeCommand);
}

}  // namespace

void OpenSoftProof() {
    RunSoftProofDialog(GetMainWindow(), false);
    TheSessionView().SettingsChanged();  // the picture beside the button
}

void GeneralPage::OnInitDone() {
    PalettePanel::OnInitDone();
    constexpr int kReflectiveText = 4, kTransparentText = 5;
    for (const int text : {kReflectiveText, kTransparentText})
        ComboAddString(m_window, kOriginalList, LoadString(text));

    const auto addMode = [&](int text, uint32_t mode) {
        ComboAddItem(m_window, kProcessList, LoadString(text), mode);
    };
    constexpr int kNormal = 1, kBatch = 2, kNormalFile = 41, kBatchFile = 42;
    if (!IsOwnHostApplication()) {
        addMode(kNormal, 0);
        addMode(kBatch, kBatchBit);
    }
    addMode(kNormalFile, kFileBit);
    addMode(kBatchFile, kFileBit | kBatchBit);

    for (const int combo : {kOriginalList, kProcessList}) FitComboDroppedWidth(m_window, combo);
    m_softProof.emplace(m_window, kSoftProofPicture, false);
    RefreshAll();
}

void GeneralPage::FillLists() { FillFrameSetList(m_window); }

void GeneralPage::Refresh() {
    if (m_softProof) m_softProof->UpdateImage();
    MatchFrameSet(m_window);
    ComboSelect(m_window, kOriginalList, gOriginalKind.transparent ? kTransparent : kReflective);
    ComboSelectByItemData(m_window, kProcessList, CurrentProcessMode());
    ShowFilm();
    // An entry of a job has its kind of original, and its files are none of this window's.
    for (const int combo : {kOriginalList, kProcessList, kFrameSetList})
        EnableItem(m_window, combo, !IsEditingJobEntry());
}

// Kodachrome is there for film, once a target of it has been calibrated.
void GeneralPage::ShowFilm() {
    const GeneralSettings& settings = gGeneralSettings;
    const bool hasKodachrome = gOriginalKind.transparent && settings.cmsProfileKodachrome[0] != 0;
    if (ComboGetCount(m_window, kFilmList) != (hasKodachrome ? 3 : 2)) {
        ComboReset(m_window, kFilmList);
        constexpr int kPositiveText = 50, kNegativeText = 51;
        ComboAddItem(m_window, kFilmList, LoadString(kPositiveText), kPositive);
        ComboAddItem(m_window, kFilmList, LoadString(kNegativeText), kNegative);
        // A name, the same in all languages.
        if (hasKodachrome) ComboAddItem(m_window, kFilmList, "Kodachrome", kKodachrome);
        FitComboDroppedWidth(m_window, kFilmList);
    }
    ComboSelectByItemData(m_window, kFilmList,
                          settings.internalNegative                      ? kNegative
                          : hasKodachrome && settings.internalKodachrome ? kKodachrome
                                                                         : kPositive);
}

bool GeneralPage::OnCommand(int control, int notification) {
    if (MainBusyState() != MainBusy::kIdle) {
        // What was chosen isn't so.
        if (notification == CBN_SELCHANGE) Refresh();
        return true;
    }
    if (control == kSoftProofPicture || control == kSoftProofCommand)
        return RunCommand(kSoftProofCommand);
    if (notification != CBN_SELCHANGE) return false;
    switch (control) {
        case kOriginalList:
            ChooseOriginal();
            return true;
        case kProcessList:
            ChooseProcessMode();
            return true;
        case kFilmList:
            ChooseFilm();
            return true;
        case kFrameSetList:
            SaveFrameSnapshot();
            HandleFrameSetChoice(m_window);
            return true;
        default:
            return false;
    }
}

// Each kind of original has its own frames, and its colours are read in another way.
void GeneralPage::ChooseOriginal() {
    OriginalKind next = gOriginalKind;
    next.transparent = ComboGetSelection(m_window, kOriginalList) == kTransparent;
    next.furtherKindInUse = false;
    // The first one tells the person when there is no room on the disk.
    if (next != gOriginalKind && SaveSession() &&
        SaveSessionSettings(next, HostPreferenceContext())) {
        ClearFixedPipettes();
        OpenFixedPipetteDialog();
        if (!next.transparent) SetKodachromeMode(false);
        AssignImageProfile();
        ReadPreviewFromFile();
    }
    RefreshAll();
}

void GeneralPage::ChooseProcessMode() {
    const uint32_t mode = ComboGetSelectedData(m_window, kProcessList);
    const bool toFile = (mode & kFileBit) != 0;
    WritableGeneralSettings().saveFileBatch = (mode & kBatchBit) != 0;
    WritableGeneralSettings().saveFileToFile = toFile;
    if (!toFile) ForgetHdrOutput();
    TheSessionView().SettingsChanged();
}

void GeneralPage::ChooseFilm() {
    const uint32_t film = ComboGetSelectedData(m_window, kFilmList);
    UseFilm(film == kNegative, film == kKodachrome);
}

void SetNegativeMode(bool isNegative) {
    if (isNegative != (gGeneralSettings.internalNegative != 0)) UseFilm(isNegative, false);
}

void ShowPictureChoices(const PictureChoices& before) {
    const PictureChoices now = PictureChoices::Present();
    const bool isOtherKind = now.isNegative != before.isNegative;
    const bool isOtherFilm = now.isKodachrome != before.isKodachrome;
    if (now.orientation != before.orientation) {
        DeleteDustScratchTempFiles();
        TheSessionView().OrientationChanged();
    }
    if (isOtherFilm) SetupColorTransforms();
    isOtherKind ? ReadPreviewFromFile() : RefreshPreviewFromStore();
    if (!isOtherKind && !isOtherFilm) return;
    TheSessionView().SettingsChanged();
    if (IsEditingJobEntry()) return;
    KeepChoicesOfPicture(gSessionFile);
    // Hot folders, which a program of their own watches, take pictures for what they are here.
    SaveGeneralPreferences(HostPreferenceContext());
}

}  // namespace qm
