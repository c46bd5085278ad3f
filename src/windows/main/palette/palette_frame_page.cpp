/*
 * The page edits the current frame through lists, number fields, a name field and small switches.
 * OnCommand leads a message to HandleField, ChooseFromList or ChooseSwitch; these change the frame
 * or the general settings and then tell the session view. Typing takes effect with each letter,
 * and three members hold its state: m_typed is the field being typed in, m_toCorrect is a field
 * whose content was refused, and m_writing is above zero while the page itself writes. A refused
 * value stands until a timer or another action calls ApplyPendingFieldCorrection, and the Show
 * methods leave such fields alone until then. Snapshots for undoing must be taken before the frame
 * changes.
 */
#include "windows/main/palette/palette_frame_page.h"

#include <algorithm>

#include "dialogs/frame_page.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/batch/jobs/job.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_findings.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/units.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_files.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_view.h"
#include "engine/tone/motive_presets.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/frames/frame_mouse.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/file_name_edit.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/kit/presets/preset_lists.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/main_busy.h"
#include "windows/sharpen/sharpen_dialog.h"
#include "windows/tone/motive_dialog.h"

namespace qm {
using namespace dialogs::frame_page;
namespace {

// ShowNumbers fills these fields. Each one needs its case in NumberOf, because ShowNumber uses the
// result without testing it.
constexpr int kNumberFields[] = {kOriginalWidth,  kWidthScale,  kOutputWidth,
                                 kOriginalHeight, kHeightScale, kOutputHeight,
                                 kRuling,         kResolution,  kQFactor};

// The time runs from the last refused input, since setting the timer again restarts it.
constexpr unsigned kCorrectionDelay = 2000;  // ms

void FrameHasNewLook() {
    if (HasPreview()) UpdatePreview(CurrentFrame());
    TheSessionView().FrameChanged();
}

// Noise and sharpening look different in files of another size.
void FrameHasNewSize() {
    const FrameSettings& frame = CurrentFrame();
    const bool isSeen =
        frame.sharpenMode != 0 || frame.colorNoiseReduction > 0 || frame.luminanceSmoothing > 0;
    // The preview is computed anew only when one of the three effects is in use; otherwise the
    // session view alone is told.
    isSeen ? FrameHasNewLook() : TheSessionView().FrameChanged();
}

// Two filters exist with and without values for unsharp masking. Their entry keeps those that the
// frame has.
SharpenMode WithPresentVariant(SharpenMode chosen, SharpenMode present) {
    // Choosing Descreen while the frame has UsmDescreen keeps UsmDescreen, but choosing it while
    // the frame has Grain gives plain Descreen.
    const bool isVariant =
        (chosen == SharpenMode::Descreen && present == SharpenMode::UsmDescreen) ||
        (chosen == SharpenMode::Grain && present == SharpenMode::GrainUsm);
    return isVariant ? present : chosen;
}

// The slider has one place more than the source has steps, at twice the last one: 300, 600, 1200
// are followed by 2400. Without steps the list stays empty, which OnScroll takes as a reason to do
// nothing.
std::vector<int32_t> SliderSteps() {
    std::vector<int32_t> steps = gCurrentImage.resolutionSteps;
    if (!steps.empty()) steps.push_back(2 * steps.back());
    return steps;
}

// By another frame, or another entry of the job while one of these is edited.
bool IsNameInUse(const std::string& name) {
    const FrameSettings& frame = CurrentFrame();
    // The current frame is left out by its address, not by its name, so two frames with equal
    // names still count as a clash. Frames without a name of their own are skipped.
    const bool isUsed = std::ranges::any_of(gFrameList, [&](const FrameSettings& other) {
        return &other != &frame && other.hasOwnName && LoadText(other.outputName) == name;
    });
    // While an entry of a job is edited, its present name stays allowed, whatever the case of its
    // letters. Other names are also looked up among the output names in use.
    const std::optional<size_t> edited = GetEditedEntry();
    return isUsed || (edited && !EqualsIgnoringCase(name, gJob->entries[*edited].OwnName()) &&
                      IsOutputNameUsed(name));
}

}  // namespace

// --- The page -------------------------------------------------------------------------------

void FramePage::OnInitDone() {
    PalettePanel::OnInitDone();
    GuardFileNameEdit(GetDlgItem(m_window, kName));
    RefreshAll();
}

// The type and filter lists are rebuilt here because their entries depend on the frame. The
// entries for motives and settings sets come from FillLists, so a newly stored set doesn't appear
// through this method alone.
void FramePage::Refresh() {
    ShowLists();
    ShowUnits();
    ShowLocks();
    ShowNumbers();
    ShowName();
}

bool FramePage::OnCommand(int control, int notification) {
    if (MainBusyState() != MainBusy::kIdle) {
        // What was chosen isn't so.
        if (notification == CBN_SELCHANGE) Refresh();
        return true;
    }
    // The fields come first: HandleField returns false for a control that is neither the name nor
    // a number, and then the lists and switches get their turn.
    if (HandleField(control, notification)) return true;
    if (notification == CBN_SELCHANGE) return ChooseFromList(control);
    return notification == BN_CLICKED && ChooseSwitch(control);
}

// Other timers are left to the caller. The timer is stopped within the correction, so it doesn't
// fire again for the same input.
bool FramePage::OnTimer(uintptr_t id) {
    if (id != kCorrectionTimer) return false;
    ApplyPendingFieldCorrection();
    return true;
}

// A whole stay in a field is undone in one step. The flag is cleared when a field gets the focus
// and in FinishTyping.
void FramePage::TakeUndoPointOnce() {
    if (!m_hasUndoPoint) SaveFrameSnapshot();
    m_hasUndoPoint = true;
}

// --- Lists ----------------------------------------------------------------------------------

void FramePage::FillLists() {
    FillMotivePresetCombo(m_window, kMotiveList);

    constexpr int kDelete = 414, kSave = 60;
    ComboReset(m_window, kSetList);
    // The two commands must follow the names, because ChooseSettingsSet knows them by their
    // distance from the end. With three sets, entry 4 deletes and entry 5 saves.
    for (const std::string& name : ListSettingsSets(gPreferenceFile)) {
        ComboAddString(m_window, kSetList, name);
    }
    for (int text : {kDelete, kSave}) ComboAddString(m_window, kSetList, LoadString(text));
    FitComboDroppedWidth(m_window, kSetList);
}

void FramePage::ShowLists() {
    ShowImageTypes();
    ShowFilters();

    FrameSettings& frame = CurrentFrame();
    // Filters and motives are offered only for a frame that is processed and isn't line art.
    const bool isCorrected = GetImageType(frame) != ImageType::kLineArt && !IsUnprocessed(frame);
    EnableItem(m_window, kFilterList, isCorrected);
    EnableItem(m_window, kMotiveList, isCorrected);
    // Showing the lists also writes to the frame: its motive is matched anew from the present
    // settings, so that the selection tells what the frame really has.
    frame.imageType =
        MatchMotivePreset(frame, gPreferenceFile, gGeneralSettings, gOriginalKind.transparent);
    // Entries of a list count from 1 and motives from 0. ChooseMotive takes the 1 off again.
    ComboSelect(m_window, kMotiveList, frame.imageType + 1);

    const auto set = MatchSettingsSet(gPreferenceFile, frame);
    const auto name = set ? GetResourceName(gPreferenceFile, kSettingsSetType, *set) : std::nullopt;
    // Settings that aren't stored can be saved.
    if (!name || !ComboSelectByText(m_window, kSetList, *name)) {
        ComboSelect(m_window, kSetList, ComboGetCount(m_window, kSetList));
    }
}

void FramePage::ShowImageTypes() {
    const ImageType type = GetImageType(CurrentFrame());
    const std::vector<ImageType> types = GetOfferedImageTypes(gCurrentImage, type);
    // Each entry holds its type.
    ComboReset(m_window, kTypeList);
    for (ImageType offered : types) {
        // Types meant for files stay in the list but are greyed while nothing is saved to a file.
        // The bit travels in the data of the entry, and ChooseImageType refuses entries that carry
        // it.
        const bool isGreyed = IsForFilesOnly(offered) && !gGeneralSettings.saveFileToFile;
        ComboAddItem(m_window, kTypeList, GetImageTypeName(offered, gCurrentImage.isDeep),
                     static_cast<uint32_t>(offered) | (isGreyed ? kComboGreyedBit : 0));
    }
    const auto place = std::ranges::find(types, type) - types.begin();
    ComboSelect(m_window, kTypeList, static_cast<int>(place) + 1);
}

void FramePage::ShowFilters() {
    const SharpenMode mode = GetSharpenMode(CurrentFrame());
    const std::vector<SharpenMode> modes = BuildFilterModeTable(mode);
    ComboReset(m_window, kFilterList);
    for (SharpenMode offered : modes) {
        ComboAddString(m_window, kFilterList, GetSharpenModeName(offered));
    }
    // GrainUsm is looked up as Grain, the entry that stands for both. WithPresentVariant makes the
    // way back when that entry is chosen.
    const SharpenMode shown = mode == SharpenMode::GrainUsm ? SharpenMode::Grain : mode;
    const auto filter = std::ranges::find(modes, shown) - modes.begin();
    ComboSelect(m_window, kFilterList, static_cast<int>(filter) + 1);
}

bool FramePage::ChooseFromList(int control) {
    // A refused value is replaced first, so the choice below meets fields without a pending
    // correction.
    ApplyPendingFieldCorrection();
    switch (control) {
        case kTypeList:
            ChooseImageType();
            break;
        case kFilterList:
            ChooseFilter();
            break;
        case kMotiveList:
            ChooseMotive();
            break;
        case kSetList:
            ChooseSettingsSet();
            break;
        default:
            return false;
    }
    return true;
}

void FramePage::ChooseImageType() {
    const uint32_t data = ComboGetSelectedData(m_window, kTypeList);
    // A greyed entry or no entry at all changes nothing, and the list is set back to the type that
    // the frame has.
    if (data & kComboGreyedBit || data == 0) return ShowLists();
    SaveFrameSnapshot();
    DeleteDustScratchTempFiles();
    // The Q factor comes from the default settings, not from the frame.
    SetImageType(CurrentFrame(), static_cast<ImageType>(data), gDefaultFrameSettings.qFactor,
                 CurrentFrameNumbers());
    // This follows the change of type, since the tones that are selected belong to the frame as it
    // is now.
    SelectTonesOfCurrentFrame();
    // The frame may have been put upright.
    ShowChangedFrames();
}

void FramePage::ChooseFilter() {
    const FrameSettings& frame = CurrentFrame();
    // The table is built from the frame's mode just as in ShowFilters, so the number of the chosen
    // entry finds the same filter. The frame's mode must not change before this line.
    const std::vector<SharpenMode> modes = BuildFilterModeTable(GetSharpenMode(frame));
    const int chosen = ComboGetSelection(m_window, kFilterList);
    // Entries count from 1; a list without a selection is left alone.
    if (chosen < 1 || chosen > static_cast<int>(modes.size())) return;
    TakeFilter(WithPresentVariant(modes[chosen - 1], GetSharpenMode(frame)));
    // A flow guide that waits goes on once the filter has been taken.
    if (IsFlowGuideWaiting()) ResumeFlowGuide();
}

void FramePage::TakeFilter(SharpenMode mode) {
    FrameSettings& frame = CurrentFrame();
    SaveFrameSnapshot();
    DeleteDustScratchTempFiles();
    // The new mode must be in the frame before the scale is limited and the sharpening adapted, as
    // both work on that frame.
    ChooseSharpenMode(frame, mode);
    ClampFrameScale(frame, CurrentFrameNumbers());
    AdaptAutoSharpening(frame);
    FrameHasNewLook();
    // Choosing the same entry again leads back to its values.
    if (HasSharpenDialog(mode)) {
        // The dialog opens after the frame and the preview have the new mode. The notice about the
        // screen is for descreening modes without a dialog.
        RunSharpenDialog(m_window);
    } else if (IsDescreenMode(mode) && !CanShowScreen(GetScanLimits(gCurrentImage))) {
        constexpr int kNoScreen = 60554;
        RunCustomAlert(0, AlertIcon::Information, LoadString(kNoScreen), {}, AlertButtons::Ok);
    }
}

void FramePage::ChooseMotive() {
    int motive = ComboGetSelection(m_window, kMotiveList) - 1;
    // The user-defined entry opens the dialog, which returns the motive to use. The list is filled
    // again because the dialog may have changed the presets.
    if (motive == kUserDefinedMotive) {
        motive = RunMotiveDialog(m_window);
        FillMotivePresetCombo(m_window, kMotiveList);
    }
    // Without a usable motive nothing is changed, and ShowLists puts the selection back.
    if (motive < 0 || motive == kUserDefinedMotive) return ShowLists();
    SaveFrameSnapshot();
    FrameSettings& frame = CurrentFrame();
    // For a colour frame the blocks from kRedTone on are reset, for others just the first one. The
    // four values go back to zero before the levels are computed for the new motive.
    const std::span tones(frame.toneBlocks);
    for (ToneChannelBlock& block :
         frame.imageKind == kColorImageKind ? tones.subspan(kRedTone) : tones.first(1)) {
        block.contrast = block.brightness = block.highlightContrast = block.shadowContrast = 0;
    }
    frame.imageType = static_cast<uint8_t>(motive);
    // The view is told here when no levels were computed.
    if (!ComputeAutoLevels({})) TheSessionView().FrameChanged();
}

void FramePage::ChooseSettingsSet() {
    const int chosen = ComboGetSelection(m_window, kSetList);
    const int count = ComboGetCount(m_window, kSetList);
    // The last entry saves and the one before it deletes, as FillLists added them. The others are
    // names of sets and are looked up by their text.
    if (chosen == count) {
        SaveNewSettingsSet();
    } else if (chosen == count - 1) {
        RecordsInUse inUse = FindRecordsInUse(&Use::settingsSet);
        // The default set counts as in use, besides those that FindRecordsInUse reports, so the
        // dialog receives it among the protected ones.
        inUse.ids.push_back(gGeneralSettings.internalDefaultSettingRsrcId);
        RunDeleteResourcesDialog(
            m_window, {.store = gPreferenceFile, .type = kSettingsSetType, .inUse = inUse});
    } else if (const auto id = FindResourceByName(gPreferenceFile, kSettingsSetType,
                                                  ComboGetItemText(m_window, kSetList, chosen))) {
        SaveFrameSnapshot();
        // The frame keeps its own geometry; the set supplies the other settings.
        if (LoadSettingsSet(gPreferenceFile, *id, CurrentFrame(), GeometryFrom::kFrame,
                            gFrameSource)) {
            // The loaded values may not suit the present source, so the list is checked before
            // tones and frames are shown.
            ValidateFrameList(gFrameList, gFrameSource, gGeneralSettings.saveFileToFile != 0);
            SelectTonesOfCurrentFrame();
            ShowChangedFrames();
        }
        return;
    }
    // After saving or deleting, and after a name that wasn't found, the lists are filled again and
    // the selection leaves the command entry.
    RefreshAll();
}

void FramePage::SaveNewSettingsSet() {
    constexpr int kNameQuestion = 721;
    constexpr int kNotSaved = 62025;
    const auto name =
        PromptForName(m_window, ProposeSettingsSetName(gPreferenceFile), kNameQuestion);
    if (!name) return;
    // The old record has to be looked up before saving, as its number is compared afterwards.
    const auto old = FindResourceByName(gPreferenceFile, kSettingsSetType, *name);
    if (old && !ConfirmReplacing(m_window, *name)) return;
    const auto saved =
        SaveSettingsSet(gPreferenceFile, *name, CurrentFrame(), DescribeFramedPicture());
    if (!saved) {
        ShowError(TextWithWriteObstacle(kNotSaved, gPreferenceFile.Path()));
    } else if (old == gGeneralSettings.internalDefaultSettingRsrcId) {
        WritableGeneralSettings().internalDefaultSettingRsrcId = *saved;
    }
}

// --- Numbers --------------------------------------------------------------------------------

// The width on the page is what lies across on the screen, also when the picture is turned.
std::optional<FrameNumber> FramePage::NumberOf(int control) {
    // With a turned picture, the field for the width scale thus edits kScaleY. The ruling, the
    // resolution and the Q factor have no direction and aren't swapped.
    const bool isTurned = OrientationSwapsAxes();
    switch (control) {
        case kOriginalWidth:
            return isTurned ? FrameNumber::kOriginalHeight : FrameNumber::kOriginalWidth;
        case kOriginalHeight:
            return isTurned ? FrameNumber::kOriginalWidth : FrameNumber::kOriginalHeight;
        case kWidthScale:
            return isTurned ? FrameNumber::kScaleY : FrameNumber::kScaleX;
        case kHeightScale:
            return isTurned ? FrameNumber::kScaleX : FrameNumber::kScaleY;
        case kOutputWidth:
            return isTurned ? FrameNumber::kOutputHeight : FrameNumber::kOutputWidth;
        case kOutputHeight:
            return isTurned ? FrameNumber::kOutputWidth : FrameNumber::kOutputHeight;
        case kRuling:
            return FrameNumber::kScreenRuling;
        case kResolution:
            return FrameNumber::kResolution;
        case kQFactor:
            return FrameNumber::kQFactor;
        default:
            // An empty result also serves as the test whether a control is a number field, in
            // HandleField and in TakeEnter.
            return std::nullopt;
    }
}

// Shows a resolution that the frame doesn't have, such as one tried elsewhere; without an argument
// the frame's own returns. Nothing is shown while the field is being typed in or a correction is
// pending.
void FramePage::ShowOtherResolution(std::optional<int> resolution) {
    if (m_typed == kResolution || m_toCorrect != 0) return;
    // The number goes into a copy, so the frame stays untouched. The field is 16 bits wide: 40000
    // is shown as 32767 instead of wrapping to a negative number.
    FrameSettings shown = CurrentFrame();
    if (resolution) shown.inputResolution = static_cast<int16_t>(std::min(*resolution, 32767));
    ShowNumber(kResolution, shown);
}

void FramePage::ShowNumber(int control, const FrameSettings& frame) {
    const FrameNumberContext context = CurrentFrameNumbers();
    const FrameNumber number = *NumberOf(control);
    // Writing to an edit field sends EN_CHANGE before the call returns. The counter lets
    // HandleField tell this from typing; without it, the rounded text would be read back into the
    // frame.
    ++m_writing;
    SetItemTextIfChanged(m_window, control,
                         FormatDecimal(GetFrameNumber(frame, number, context),
                                       GetFrameNumberDecimals(number, context)));
    --m_writing;
}

void FramePage::ShowNumbers() {
    // Until a refused value is corrected, the others stay as they were when it was typed.
    if (m_toCorrect != 0) return;
    for (int control : kNumberFields) {
        // The field being typed in is spared, or its text would be reformatted between two
        // letters.
        if (control != m_typed) ShowNumber(control, CurrentFrame());
    }
    const FrameSettings& frame = CurrentFrame();
    const std::vector<int32_t>& steps = gCurrentImage.resolutionSteps;
    // The extra place is the doubled step that SliderSteps adds; the two must agree.
    SetTrackbarRange(m_window, kResolutionSlider, 1, static_cast<int>(steps.size()) + 1);
    SetTrackbarPos(m_window, kResolutionSlider, FindResolutionStep(steps, frame.inputResolution));

    const double megabytes = GetFrameMegabytes(frame);
    // One decimal less from 1000 megabytes on: 999.5 is shown as 999.50 and 1234.5 as 1234.5.
    SetItemTextIfChanged(m_window, kMegabytes, FormatDecimal(megabytes, megabytes < 1000 ? 2 : 1));
}

void FramePage::ShowUnits() {
    constexpr int kLengthUnits[] = {650, 651, 656, 657, 658};
    constexpr int kRulingUnits[] = {652, 653};
    constexpr int kResolutionUnits[] = {654, 655};
    const GeneralSettings& settings = gGeneralSettings;
    const auto show = [&](int item, std::span<const int> texts, size_t unit) {
        // A stored unit beyond the table takes its last text: a length unit of 7 gives 658.
        SetItemTextIfChanged(m_window, item, LoadString(texts[std::min(unit, texts.size() - 1)]));
    };
    show(kWidthUnit, kLengthUnits, settings.generalMeasureUnits);
    show(kHeightUnit, kLengthUnits, settings.generalMeasureUnits);
    show(kRulingUnit, kRulingUnits, settings.generalMeasureUnitsA);
    show(kResolutionUnit, kResolutionUnits, settings.generalMeasureUnitsI);
}

// The numbers that stay as they are when others change.
void FramePage::ShowLocks() {
    constexpr int kLinked = 227, kFree = 245, kLocked = 246, kUnlocked = 247;
    constexpr int kPixelsFree = 418, kPixelsKept = 419;
    const auto picture = [&](int item, bool isOn, int on, int off) {
        ShowSwitch(m_window, item, isOn, LoadBitmap(on), LoadBitmap(off));
    };
    const GeneralSettings& settings = gGeneralSettings;
    const bool isTurned = OrientationSwapsAxes();
    // The two settings belong to the frame's own directions, the two buttons to those on the
    // screen. Turning the picture therefore swaps them, and ChooseSwitch has to swap them in the
    // same way.
    const bool keepsWidth = isTurned ? settings.internalProplock : settings.outputWidthLock;
    const bool keepsHeight = isTurned ? settings.outputWidthLock : settings.internalProplock;
    const bool equalScales = settings.internalLock != 0;
    const bool keepsPixels = CurrentFrame().lockPixelDimension != 0;
    picture(kEqualScales, equalScales, kLinked, kFree);
    picture(kWidthLock, keepsWidth, kLocked, kUnlocked);
    picture(kHeightLock, keepsHeight, kLocked, kUnlocked);
    picture(kPixelLock, keepsPixels, kPixelsKept, kPixelsFree);

    // A scale can't be typed when its own output size is kept, or when the other one is kept and
    // both scales are equal. With the width kept and equal scales, both fields are off; with free
    // scales, the height can still be scaled.
    EnableItem(m_window, kWidthScale, !keepsWidth && !(keepsHeight && equalScales));
    EnableItem(m_window, kHeightScale, !keepsHeight && !(keepsWidth && equalScales));
    // Kept pixels block the output size only while it is measured in pixels. In a unit of length
    // it can still be typed.
    const bool isOutputFree = !keepsPixels || settings.generalMeasureUnits != kPixelUnit;
    EnableItem(m_window, kOutputWidth, isOutputFree);
    EnableItem(m_window, kOutputHeight, isOutputFree);
}

bool FramePage::HandleField(int control, int notification) {
    const bool isName = control == kName;
    if (!isName && !NumberOf(control)) return false;
    switch (notification) {
        case EN_SETFOCUS:
            // A new stay in a field starts, so its first accepted change takes a snapshot again.
            m_hasUndoPoint = false;
            // What is typed takes the place of "untitled frame".
            if (isName && !CurrentFrame().hasOwnName) {
                SelectText(GetDlgItem(m_window, kName));
            }
            return true;
        case EN_KILLFOCUS:
            // The order matters: the correction still needs to know the refused field, and
            // ShowName does nothing while m_typed names it. After that the field shows the stored
            // value in its usual form.
            ApplyPendingFieldCorrection();
            m_edit.End();
            m_typed = 0;
            isName ? ShowName() : ShowNumber(control, CurrentFrame());
            return true;
        case EN_CHANGE:
            // The page is writing by itself, and nothing was typed.
            if (m_writing != 0) return true;
            m_typed = control;
            isName ? ApplyTypedFrameName() : TakeTypedNumber(control);
            return true;
        default:
            return true;
    }
}

void FramePage::TakeTypedNumber(int control) {
    const FrameNumber number = *NumberOf(control);
    const TypedNumber typed = ReadNumberField(m_window, control);
    // An empty field is accepted for a moment without changing the frame, as the person may be
    // about to type a new number. An empty resolution is refused like an invalid number and is put
    // back after the delay.
    if (typed.isInvalid || typed.isEmpty) {
        return ShowTaken(control, !typed.isInvalid && number != FrameNumber::kResolution);
    }
    // This stands after the test of the text, so input that isn't a number leaves no undo point.
    TakeUndoPointOnce();
    FrameSettings& frame = CurrentFrame();
    // The old place is copied because the edit below may change it through the same reference. If
    // it moved, the frames are shown anew; otherwise only the size counts as new.
    const DoubleRect oldPlace = frame.frameRect;
    ShowTaken(control, m_edit.Apply(frame, [&](FrameSettings& changed) {
        return SetFrameNumber(changed, number, typed.value, CurrentFrameNumbers());
    }));
    frame.frameRect != oldPlace ? ShowChangedFrames() : FrameHasNewSize();
}

// What was refused stands there for a while as it was typed.
void FramePage::ShowTaken(int control, bool isTaken) {
    m_toCorrect = isTaken ? 0 : control;
    if (isTaken) {
        KillTimer(m_window, kCorrectionTimer);
    } else {
        SetTimer(m_window, kCorrectionTimer, kCorrectionDelay);
    }
}

// Closes the typing from outside, before a command or the slider acts. The result tells whether a
// refused value was replaced.
bool FramePage::FinishTyping() {
    m_hasUndoPoint = false;
    m_edit.End();
    m_typed = 0;
    return ApplyPendingFieldCorrection();
}

bool FramePage::ApplyPendingFieldCorrection() {
    if (m_toCorrect == 0) return false;
    // Both members are cleared before anything is shown, since ShowNumbers and ShowName leave at
    // once while a correction is pending.
    const int control = std::exchange(m_toCorrect, 0);
    KillTimer(m_window, kCorrectionTimer);
    m_typed = 0;
    if (control == kName) {
        constexpr int kNameInUse = 7035;
        // The text must be read before ShowName replaces it. Names refused for another reason,
        // such as their length, are put back without this message.
        if (IsNameInUse(GetItemText(m_window, kName))) ShowNews(LoadString(kNameInUse));
        ShowName();
    } else {
        ShowNumbers();
    }
    // Not while the person is already at work elsewhere: the next keys belong there.
    const HWND field = GetDlgItem(m_window, control);
    if (GetFocus() == field) FocusItemAndSelect(m_window, control);
    MessageBeep();
    return true;
}

bool FramePage::TakeEnter() {
    const int control = GetDlgCtrlID(GetFocus());
    // False leaves the key to others when the focus is outside the page or not in one of its
    // fields.
    if (GetParent(GetFocus()) != m_window || (control != kName && !NumberOf(control))) return false;
    FinishTyping();
    // FinishTyping rewrites the field only after a refused input, so an accepted one gets its
    // usual form here.
    control == kName ? ShowName() : ShowNumber(control, CurrentFrame());
    FocusItemAndSelect(m_window, control);
    return true;
}

// --- Name -----------------------------------------------------------------------------------

void FramePage::ShowName() {
    constexpr int kUntitled = 711;
    const GeneralSettings& settings = gGeneralSettings;
    // This comes before the early return, so the field is enabled or disabled also while a name is
    // being typed. In a batch that ignores the names of frames there is nothing to type.
    EnableItem(m_window, kName, !settings.saveFileBatch || !settings.saveFileIgnoreFrameNames);
    if (m_typed == kName || m_toCorrect == kName) return;
    const FrameSettings& frame = CurrentFrame();
    ++m_writing;
    SetItemTextIfChanged(m_window, kName,
                         frame.hasOwnName ? LoadText(frame.outputName) : LoadString(kUntitled));
    --m_writing;
}

void FramePage::ApplyTypedFrameName() {
    FrameSettings& frame = CurrentFrame();
    const std::string typed = GetItemText(m_window, kName);
    // One place is kept for the zero at the end of the stored text.
    const std::string name = CutText(typed, frame.outputName.size() - 1);
    // The old name is noted until the first accepted change and then stays fixed for this stay in
    // the field.
    if (!m_hasUndoPoint) m_oldName = frame.hasOwnName ? LoadText(frame.outputName) : "";
    // An empty name makes the frame untitled, and the old name may be typed again. Another name
    // must be free and fit for a file.
    const bool isAllowed =
        name.empty() || name == m_oldName || (!IsNameInUse(name) && IsPlainFileName(name));
    if (isAllowed) TakeUndoPointOnce();
    // The letters before the last one were free, but aren't the name that the person wanted.
    const std::string& taken = isAllowed ? name : m_oldName;
    // If the frame was "scan", "a" is free and "ab" is taken, typing "ab" first stores "a" and
    // then returns to "scan".
    frame.hasOwnName = !taken.empty();
    StoreText(frame.outputName, taken);
    // A name that had to be cut is stored in its short form, but the field still counts as
    // refused. The timer then puts the shortened name in place of the long one.
    ShowTaken(kName, isAllowed && name == typed);
}

// --- Resolution, units and locks ------------------------------------------------------------

bool FramePage::OnScroll(int control, int code) {
    const std::vector<int32_t> steps = SliderSteps();
    // Other controls, a source without steps and a busy program count as handled.
    if (control != kResolutionSlider || steps.empty() || MainBusyState() != MainBusy::kIdle) {
        return true;
    }
    const bool begins = BeginsSliding(GetDlgItem(m_window, control), code);
    // The wheel leaves the cursor in the field.
    if (begins || m_typed != 0) {
        // One slide is one step for undoing: the snapshot is taken at its start, after typing has
        // been closed, and not for the moves that follow.
        FinishTyping();
        SaveFrameSnapshot();
    }
    if (code == TB_ENDTRACK) {
        m_edit.End();
        return true;
    }
    // Positions count from 1 and the steps from 0. The limits keep the index below within the
    // list.
    const int position = std::clamp<int>(GetTrackbarPos(m_window, kResolutionSlider), 1,
                                         static_cast<int>(steps.size()));
    m_edit.Apply(CurrentFrame(), [&](FrameSettings& frame) {
        // A resolution between two steps stays while the slider isn't moved.
        if (position != FindResolutionStep(gCurrentImage.resolutionSteps, frame.inputResolution))
            SetFrameResolution(frame, steps[position - 1], CurrentFrameNumbers());
        return true;
    });
    FrameHasNewSize();
    return true;
}

void FramePage::ShowOutputResolutionMenu() {
    constexpr int kResolutions[] = {72, 85, 133, 150, 175, 300};
    constexpr int kFirstCommand = 10550, kFirstText = 2601, kOther = std::size(kResolutions);
    FrameSettings& frame = CurrentFrame();
    const auto known = std::ranges::find(kResolutions, frame.outputResolution);
    // A resolution that isn't in the table gives the position 6, which is the entry for another
    // value, so that one is checked. 150 gives position 3 with command 10553 and text 2604.
    const auto checked = known - std::begin(kResolutions);
    PopupMenu menu;
    for (int i = 0; i <= kOther; ++i)
        menu.Add(kFirstCommand + i, kFirstText + i, {.isChecked = i == checked});
    const int chosen = menu.ChooseBelow(m_window, kResolutionMenu) - kFirstCommand;
    // The entry for another value only shows that state; choosing it, like closing the menu,
    // changes nothing.
    if (chosen < 0 || chosen >= kOther) return;
    SaveFrameSnapshot();
    SetPrintResolution(frame, kResolutions[chosen], CurrentFrameNumbers());
    FrameHasNewSize();
}

bool FramePage::ChooseSwitch(int control) {
    GeneralSettings& settings = WritableGeneralSettings();
    const auto toggle = [](uint8_t& value) { value = !value; };
    const bool isTurned = OrientationSwapsAxes();
    FinishTyping();  // what stands there has another unit now
    switch (control) {
        case kWidthUnit:
        case kHeightUnit:
            settings.generalMeasureUnits = (settings.generalMeasureUnits + 1) % 5;
            // The first two units also exist for the ruling, which follows them. The other three
            // leave the ruling's unit as it was.
            if (settings.generalMeasureUnits < 2) {
                settings.generalMeasureUnitsA = settings.generalMeasureUnits;
            }
            break;
        case kRulingUnit:
            toggle(settings.generalMeasureUnitsA);
            break;
        case kResolutionUnit:
            toggle(settings.generalMeasureUnitsI);
            break;
        case kEqualScales:
            toggle(settings.internalLock);
            break;
        case kWidthLock:
        case kHeightLock:
            // The same swap as in ShowLocks: upright, the width button switches outputWidthLock;
            // in a turned picture it switches internalProplock.
            toggle((control == kWidthLock) != isTurned ? settings.outputWidthLock
                                                       : settings.internalProplock);
            break;
        case kPixelLock:
            // This lock belongs to the frame and not to the general settings, so it can be undone,
            // and the method leaves before SettingsChanged.
            SaveFrameSnapshot();
            toggle(CurrentFrame().lockPixelDimension);
            if (CurrentFrame().lockPixelDimension) {
                // When the pixels become fixed, the scale has to be brought in line with them;
                // releasing them needs no such step.
                RecomputeFrameScale(CurrentFrame(), CurrentFrameNumbers());
            }
            FrameHasNewSize();
            return true;
        case kResolutionMenu:
            // The menu saves its own snapshot and tells the view itself when something was chosen.
            ShowOutputResolutionMenu();
            return true;
        default:
            return false;
    }
    // The switches that arrive here changed general settings, so the view is told about these and
    // not about the frame.
    TheSessionView().SettingsChanged();
    return true;
}

}  // namespace qm
