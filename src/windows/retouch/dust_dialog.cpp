/*
 * Edits the dust and scratch settings of the current frame and shows their effect on the preview.
 * A frame has a numbered list of sets; the controls write into the current one through CurrentSet,
 * and the preview runs the sets from the first up to it. Edits go through Change, or take an undo
 * point themselves and then report with Changed, while ShowValues brings the controls in line with
 * the data. Expert mode and infrared decide which rows are seen and how sets are repaired, so both
 * must be settled before RepairDustSets and ArrangeRows run. A timer follows the keys and the
 * cursor for the mask outline and the infrared view.
 */
#include "windows/retouch/dust_dialog.h"

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "dialogs/dust.h"
#include "engine/base/alerts.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/mask_backup.h"
#include "engine/retouch/dust/dust_edits.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "platform/base/string_table.h"
#include "platform/services.h"
#include "windows/frames/mask_choice.h"
#include "windows/kit/controls/control_sets.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/retouch/dust_pictures.h"

namespace qm {
using namespace dialogs::dust;
namespace {

// Numbers of text resources, counted on from the first, so kRejectedText is 61837. A new name in
// the middle would shift all that follow it.
enum Text {
    kDeletePresetText = 61830,
    kSavePresetText,
    kPresetNameText,
    kPresetQuestionText,
    kSetText,
    kNoPictureText,
    kDefectText,
    kRejectedText,
};

constexpr unsigned kCursorInterval = 100;  // ms

// A value that can be slid and typed, and the text before it.
struct NumberRow {
    // Zero stands for no control, which is how HideNumbers is called with a single row.
    int label = 0;
    int slider = 0;
    int edit = 0;
};
// The rows are filled in the order label, slider, edit; a swap would still compile, as all three
// are plain numbers.
constexpr NumberRow kDetectionRow{kDetectionLabel, kDetectionSlider, kDetection};
constexpr NumberRow kDefectSizeRow{kDefectSizeLabel, kDefectSizeSlider, kDefectSize};
constexpr NumberRow kIntensityRow{kIntensityLabel, kIntensitySlider, kIntensity};
constexpr NumberRow kExtensionRow{kExtensionLabel, kExtensionSlider, kExtension};
constexpr NumberRow kScratchWidthRow{kScratchWidthLabel, kScratchWidthSlider, kScratchWidth};
constexpr NumberRow kScratchContrastRow{kScratchContrastLabel, kScratchContrastSlider,
                                        kScratchContrast};
constexpr NumberRow kScratchLengthRow{kScratchLengthLabel, kScratchLengthSlider, kScratchLength};
constexpr NumberRow kScratchContinuityRow{kScratchContinuityLabel, kScratchContinuitySlider,
                                          kScratchContinuity};
constexpr NumberRow kInfraredDetectionRow{kInfraredDetectionLabel, kInfraredDetectionSlider,
                                          kInfraredDetection};
constexpr NumberRow kInfraredDefectSizeRow{kInfraredDefectSizeLabel, kInfraredDefectSizeSlider,
                                           kInfraredDefectSize};

// Holds little data of its own: the values live in the frame and in the general settings, and the
// members are helpers for pictures, masks, presets and layout, along with what Cancel needs.
class DustDialog : public ToolDialog {
 public:
    explicit DustDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kDust) {}

 private:
    // A reference into the frame, looked up at each call. Callbacks that use it therefore follow
    // the current set when another tab is chosen, and writing to it changes the frame at once.
    static DustSettings& CurrentSet() { return CurrentDustSet(CurrentFrame()); }
    static bool IsExpert() { return gGeneralSettings.internalDSCExpertModeOn != 0; }
    static DustView View() {
        // A stored number outside the three views is brought to the nearest one before the cast: 5
        // becomes 2.
        return static_cast<DustView>(std::clamp(gGeneralSettings.internalDSCDisplayMode, 0, 2));
    }
    // Needs both a frame that was in an infrared mode when the dialog opened and an image that has
    // the channel now.
    bool UsesInfrared() const { return m_usesInfrared && gCurrentImage.hasInfrared; }

    // --- Opening and closing ------------------------------------------------------------------

    void InitTool() override {
        // Comes before everything else, because the repair, the kind of presets and the rows all
        // ask UsesInfrared().
        const uint8_t mode = CurrentFrame().dustMode;
        m_usesInfrared = mode == kInfraredDust || mode == kAutomaticInfraredDust;
        RepairDustSets(CurrentFrame(), IsExpert(), UsesInfrared());
        m_pictures.Attach(GetDlgItem(m_window, kNavigator));
        AttachMasks();
        // The description is made once, here, so the kind of presets stays the same while the
        // dialog is open.
        m_presets.Attach(m_window, kPresets, DescribePresets(),
                         {.remove = kDeletePresetText, .save = kSavePresetText});
        // The numbers are the smallest and largest value that the slider and the edit field of
        // each row accept.
        SetFields({Number(kDetectionRow, 1, 100, &DustSettings::detection),
                   Number(kDefectSizeRow, 1, 12, &DustSettings::defectSize),
                   Number(kIntensityRow, 1, 100, &DustSettings::intensity),
                   Number(kExtensionRow, 0, 4, &DustSettings::correctionExtension),
                   Number(kScratchWidthRow, 1, 10, &DustSettings::scratchWidth),
                   Number(kScratchContrastRow, 1, 50, &DustSettings::scratchContrast),
                   Number(kScratchLengthRow, 5, 200, &DustSettings::scratchLength),
                   Number(kScratchContinuityRow, 0, 10, &DustSettings::scratchContinuity),
                   Number(kInfraredDetectionRow, 1, 20, &DustSettings::infraredDetection),
                   Number(kInfraredDefectSizeRow, 1, 10, &DustSettings::infraredDefectSize)});
        // The layout is recorded while the rows are all still in place. Were ArrangeRows to run
        // first, the rows it hides would be missing from the table and could not come back in
        // expert mode.
        m_places = LayoutTable::OfVisibleChildren(m_window);
        ArrangeRows();
        SetTimer(m_window, kCursorTimer, kCursorInterval);
    }

    // Ties a row to one member of whatever set is current. The member pointer is copied into the
    // lambdas, which outlive this call. A fraction is cut off on the way to a whole-number member,
    // so 3.7 is stored as 3.
    template <class Value>
    static NumberField Number(const NumberRow& row, double smallest, double largest,
                              Value DustSettings::*value) {
        return {.edit = row.edit,
                .slider = row.slider,
                .smallest = smallest,
                .largest = largest,
                .value = [value] { return double(CurrentSet().*value); },
                .setValue =
                    [value](double number) { CurrentSet().*value = static_cast<Value>(number); }};
    }

    // Masks are stored while they are drawn.
    void SaveForCancel() override {
        ToolDialog::SaveForCancel();
        // The backup is taken at this moment, since drawing changes the stored masks and not just
        // the frame.
        m_storedMasks.emplace(kMaskType);
        m_wasExpert = IsExpert();
    }
    void RestoreForCancel() override {
        // What is hidden has no effect, in other pictures either.
        WritableGeneralSettings().internalDSCExpertModeOn = m_wasExpert;
        ToolDialog::RestoreForCancel();
        // The masks come back separately from what the base class restores. If they can't be
        // written, the person is told, but the rest of Cancel stands.
        if (m_storedMasks && !m_storedMasks->Restore()) ReportUnsavedMask();
    }
    // The masks belong to each undo state. BringBackState relies on finding a MaskBackup there, so
    // the two must agree on the type.
    ToolState PresentState() override { return ToolState(MaskBackup(kMaskType)); }
    void BringBackState(const ToolState& state) override {
        if (!state.As<MaskBackup>()->Restore()) ReportUnsavedMask();
        // What is seen may differ after the step back, so the rows are laid out afresh.
        ArrangeRows();
    }

    void OnToolClosed() override {
        // Ends the ticks before the room that the first of them made for the dialog is given back.
        KillTimer(m_window, kCursorTimer);
        TakeRoomBack();
    }

    // --- What is seen -------------------------------------------------------------------------

    // Scratches and a few finer values are for experts, the infrared channel is for pictures that
    // have one.
    void ArrangeRows() {
        // Starts from the full layout each time, so rows hidden by an earlier call return when
        // they are wanted again. Nothing moves on screen until Apply.
        m_places.Reset();
        if (!UsesInfrared()) {
            HideNumbers(kInfraredDetectionRow, kInfraredDefectSizeRow);
            m_places.HideRow({kInfraredRemoval});
        } else if (!IsExpert()) {
            const auto& [label, slider, edit] = kInfraredDefectSizeRow;
            // The infrared defect size shares its row with the infrared detection, which stays.
            // Only its three controls are hidden; HideRow would take the whole row away.
            for (const int control : {label, slider, edit}) m_places.MarkHidden(control);
        }
        if (!IsExpert()) {
            m_places.HideRow({kScratchTypeLabel, kWhiteScratches, kBlackScratches,
                              kOrientationLabel, kHorizontalScratches, kVerticalScratches});
            HideNumbers(kScratchLengthRow, kScratchContinuityRow);
            HideNumbers(kScratchWidthRow, kScratchContrastRow);
            m_places.HideRow({kScratchRemoval});
            HideNumbers(kExtensionRow);
        }
        m_places.Apply(m_window);
        // Follows Apply, as the height depends on which rows are left.
        FitDialogHeight(m_window);
    }
    // One or two numbers stand in a row.
    void HideNumbers(const NumberRow& first, const NumberRow& second = {}) {
        // With one row given, the last three numbers are zero and stand for no control.
        m_places.HideRow(
            {first.slider, first.edit, first.label, second.slider, second.edit, second.label});
    }

    void ShowValues() override {
        ShowSets();
        ShowChoices();
        ShowWhatCanBeUsed();
        m_masks.Show();
        m_presets.ShowCurrent();
        ShowLegend();
        if (!m_pictures.HasPicture()) DrawHint(m_window, kNavigator, LoadString(kNoPictureText));
    }

    void ShowSets() {
        // Sets count from 1 and tabs from 0, so set 3 is shown on tab 2.
        const int count = CurrentFrame().dustSetCount, current = CurrentFrame().dustSetCurrent;
        SetNumberedTabs(m_window, kTabs, count, LoadString(kSetText));
        SelectTab(m_window, kTabs, current - 1);
        EnableItem(m_window, kAddSet, count < kMaximumDustSets);
        // The last remaining set can't be deleted, so there is a current one to edit.
        EnableItem(m_window, kDeleteSet, count > 1);
        EnableItem(m_window, kMoveLeft, current > 1);
        EnableItem(m_window, kMoveRight, current < count);
        // Offered only when the set differs from the defaults, which depend on its number and on
        // infrared.
        EnableItem(
            m_window, kResetSet,
            !HaveEqualDustValues(CurrentSet(), DefaultDustSet(current, UsesInfrared()), true));
    }

    void ShowChoices() {
        SetItemCheck(m_window, kExpert, IsExpert());
        SetItemCheck(m_window, kUncorrectedView, View() == DustView::kUncorrected);
        SetItemCheck(m_window, kMarkedView, View() == DustView::kMarked);
        SetItemCheck(m_window, kCorrectedView, View() == DustView::kCorrected);
        const DustSettings& set = CurrentSet();
        SetItemCheck(m_window, kGeneralRemoval, set.generalRemoval);
        SetItemCheck(m_window, kScratchRemoval, set.scratchRemoval);
        SetItemCheck(m_window, kInfraredRemoval, set.infraredRemoval);
        SetItemCheck(m_window, kAllDefectTypes, set.defectType == kAllDefects);
        SetItemCheck(m_window, kWhiteDefectType, set.defectType == kWhiteDefects);
        SetItemCheck(m_window, kBlackDefectType, set.defectType == kBlackDefects);
        SetItemCheck(m_window, kWhiteScratches, set.whiteScratches);
        // White and black share one flag, as do horizontal and vertical, so one button of each
        // pair is on.
        SetItemCheck(m_window, kBlackScratches, !set.whiteScratches);
        SetItemCheck(m_window, kHorizontalScratches, !set.verticalScratches);
        SetItemCheck(m_window, kVerticalScratches, set.verticalScratches);
    }

    void ShowWhatCanBeUsed() {
        // Controls of a removal that is switched off are greyed, but their values stay in the set.
        const DustSettings& set = CurrentSet();
        EnableNumbers({kDetectionRow, kDefectSizeRow, kIntensityRow, kExtensionRow},
                      set.generalRemoval);
        EnableItems(m_window, {kAllDefectTypes, kWhiteDefectType, kBlackDefectType},
                    set.generalRemoval);
        EnableNumbers(
            {kScratchWidthRow, kScratchContrastRow, kScratchLengthRow, kScratchContinuityRow},
            set.scratchRemoval);
        EnableItems(m_window,
                    {kWhiteScratches, kBlackScratches, kHorizontalScratches, kVerticalScratches},
                    set.scratchRemoval);
        EnableNumbers({kInfraredDetectionRow, kInfraredDefectSizeRow}, set.infraredRemoval);
        EnableItems(m_window, {kSmallPart, kMaskTool}, m_pictures.HasPicture());
        // Scratch removal alone isn't enough for a suggestion; general or infrared removal must be
        // on.
        EnableItem(m_window, kSuggestValues,
                   m_pictures.HasPicture() && (set.generalRemoval || set.infraredRemoval));
    }
    void EnableNumbers(std::initializer_list<NumberRow> rows, bool enable) {
        // Labels are left out and keep their look.
        for (const NumberRow& row : rows) EnableItems(m_window, {row.slider, row.edit}, enable);
    }

    // What the colours of the marks mean.
    void ShowLegend() {
        const HWND legend = GetDlgItem(m_window, kLegend);
        ShowWindow(legend, View() == DustView::kMarked ? SW_SHOW : SW_HIDE);
        // A hidden legend needs no drawing.
        if (View() != DustView::kMarked) return;
        RECT area;
        GetClientRect(legend, &area);
        const DrawingContext dc(legend);
        FillItem(legend, 0, GetSysColor(COLOR_BTNFACE), dc);
        SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
        // Two lines share the height. With 32 pixels each gets 16: the mark of the second is a
        // square from (2, 20) to (10, 28), and its text begins at 16.
        const int height = area.bottom / 2;
        const auto draw = [&](int row, COLORREF color, int text) {
            const int top = row * height;
            const RECT mark{2, top + height / 4, 2 + height / 2, top + height * 3 / 4};
            FillItemRect(legend, 0, mark, color, dc);
            DrawTextTransparent(legend, LoadString(text), {height, top, area.right, top + height},
                                DT_LEFT | DT_VCENTER | DT_SINGLELINE, dc);
        };
        draw(0, RGB(208, 0, 0), kDefectText);
        draw(1, RGB(0, 160, 0), kRejectedText);
    }

    // --- The person's choices -----------------------------------------------------------------

    bool OnToolCommand(int control, int notification) override {
        // The mask controls are asked first, then the three methods for views, the list and the
        // current set. Each returns true only for controls of its own, so the switch sees just
        // what is left.
        if (m_masks.HandleCommand(control, notification)) return true;
        if (ChangeView(control) || ChangeListOfSets(control) || ChangeCurrentSet(control))
            return true;
        switch (control) {
            case kNavigator:
                // Other notifications of the navigator count as handled too, but do nothing.
                if (notification == STN_CLICKED) PressNavigator();
                return true;
            case kReadPicture:
                ReadPicture();
                return true;
            case kSuggestValues:
                SuggestValues();
                return true;
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            default:
                return false;
        }
    }

    bool ChangeView(int control) {
        // The view is a general setting and not part of the frame, so choosing one takes no undo
        // point.
        const auto choose = [](DustView view) {
            WritableGeneralSettings().internalDSCDisplayMode = static_cast<int32_t>(view);
        };
        switch (control) {
            case kUncorrectedView:
                choose(DustView::kUncorrected);
                break;
            case kMarkedView:
                choose(DustView::kMarked);
                break;
            case kCorrectedView:
                choose(DustView::kCorrected);
                break;
            case kSmallPart:
                m_pictures.UseSmallPart(IsItemChecked(m_window, kSmallPart));
                break;
            case kExpert:
                // Unlike the views, this switch can alter the sets through the repair, so the undo
                // point has to come before it.
                TakeUndoPoint();
                WritableGeneralSettings().internalDSCExpertModeOn =
                    IsItemChecked(m_window, kExpert);
                // Runs after the setting is written, because IsExpert() reads it from there, and
                // so does ArrangeRows.
                RepairDustSets(CurrentFrame(), IsExpert(), UsesInfrared());
                ArrangeRows();
                break;
            default:
                return false;
        }
        Changed();
        return true;
    }

    bool ChangeListOfSets(int control) {
        FrameSettings& frame = CurrentFrame();
        // Wraps an edit that may be refused, for example when there is no room for another set,
        // and beeps then. The lambdas refer to local variables, so Change has to run them before
        // it returns.
        const auto change = [&](const std::function<bool()>& edit) {
            return Change([&] {
                if (!edit()) MessageBeep();
            });
        };
        switch (control) {
            case kAddSet:
                return change([&] { return AddDustSet(frame, UsesInfrared()); });
            case kDeleteSet:
                return change([&] { return DeleteDustSet(frame); });
            case kMoveLeft:
                return change([&] { return MoveDustSet(frame, -1); });
            case kMoveRight:
                return change([&] { return MoveDustSet(frame, 1); });
            case kResetSet:
                // Resetting gives no result to check, so it goes to Change directly.
                return Change([&] { ResetDustSet(frame, UsesInfrared()); });
            default:
                return false;
        }
    }

    bool OnTabChosen(int, int tab) override {
        FrameSettings& frame = CurrentFrame();
        // Tab 0 is set 1. The plus sign turns the 16-bit count into an int, as clamp wants three
        // values of one type. The count must be at least 1.
        frame.dustSetCurrent = static_cast<int16_t>(std::clamp(tab + 1, 1, +frame.dustSetCount));
        Changed();
        return true;
    }

    // The check boxes and radio buttons of the current set.
    bool ChangeCurrentSet(int control) {
        // Works on a copy, so that the frame stays untouched until it is known whether anything
        // has changed.
        DustSettings set = CurrentSet();
        const auto change = [&](DustRemoval removal) {
            // The check box has already switched when the command arrives, so its new state is
            // what the person wants. Whether it can be had is decided with regard to expert mode
            // and infrared.
            SwitchDustRemoval(set, removal, IsItemChecked(m_window, control), IsExpert(),
                              UsesInfrared());
        };
        switch (control) {
            case kGeneralRemoval:
                change(DustRemoval::kGeneral);
                break;
            case kScratchRemoval:
                change(DustRemoval::kScratches);
                break;
            case kInfraredRemoval:
                change(DustRemoval::kInfrared);
                break;
            case kAllDefectTypes:
                set.defectType = kAllDefects;
                break;
            case kWhiteDefectType:
                set.defectType = kWhiteDefects;
                break;
            case kBlackDefectType:
                set.defectType = kBlackDefects;
                break;
            case kWhiteScratches:
            case kBlackScratches:
                // Both buttons set the same flag; which of them was pressed gives the value.
                set.whiteScratches = control == kWhiteScratches;
                break;
            case kHorizontalScratches:
            case kVerticalScratches:
                set.verticalScratches = control == kVerticalScratches;
                break;
            default:
                return false;
        }
        // Nothing has changed, as when the chosen radio button is pressed again. The controls are
        // shown anew, in case a check box now differs from the set, and no edit is made.
        if (set == CurrentSet()) {
            ShowValues();
            return true;
        }
        return Change([&] { CurrentSet() = set; });
    }

    // There is one kind of presets for pictures with an infrared channel and one for all others.
    PresetSource DescribePresets() {
        // Presets are compared, applied and recorded as the bytes of one DustSettings, and the
        // type keeps the two kinds apart.
        return {.type = MakeFourCharCode(UsesInfrared() ? "iPLX" : "Dscr"),
                .size = sizeof(DustSettings),
                .lowestId = 128,
                .proposedName = kPresetNameText,
                .nameQuestion = kPresetQuestionText,
                .isCurrent =
                    [this](std::span<const uint8_t> data) {
                        DustSettings preset;
                        // Bytes that don't form a record simply count as a preset that isn't
                        // current.
                        return RecordFromBytes(data, preset) &&
                               HaveEqualDustValues(preset, CurrentSet(), UsesInfrared());
                    },
                .apply = [this](std::span<const uint8_t> data) { ApplyPreset(data); },
                .record = [] { return MakePresetRecord(CurrentSet()); }};
    }

    void ApplyPreset(std::span<const uint8_t> data) {
        DustSettings preset;
        // An unreadable preset leaves the set as it was.
        if (!RecordFromBytes(data, preset)) return;
        Change([&] {
            ReplaceDustSet(CurrentFrame(), preset);
            // A preset may have been saved in expert mode or hold values that don't go with this
            // picture, so the sets are repaired within the same change.
            RepairDustSets(CurrentFrame(), IsExpert(), UsesInfrared());
        });
    }

    // --- The mask of a set --------------------------------------------------------------------

    void AttachMasks() {
        // Connects the mask controls with the name in the current set. The name is read and
        // written through CurrentSet, so the list follows the tabs, while the drawing tool is a
        // general setting that is handed over by its address.
        m_masks.Attach(
            m_window, kMasks, kMaskTool,
            {.name = [] { return LoadText(CurrentSet().maskName); },
             .setName = [](const std::string& name) { StoreText(CurrentSet().maskName, name); },
             .tool = &WritableGeneralSettings().internalMaskMode,
             .beforeChange = [this] { TakeUndoPoint(); },
             .changed = [this] { Changed(); },
             .masksInUse = [] { return FindMasksInUse(); },
             .places = [this]() -> std::vector<MaskPlace> {
                 // Without a picture there is no place to draw. Otherwise a mask can be drawn on
                 // the preview and on the navigator alike.
                 if (!m_pictures.HasPicture()) return {};
                 return {m_pictures.PreviewPlace(), m_pictures.NavigatorPlace()};
             }});
    }

    bool OnMouse(const MouseInput& mouse) override { return m_masks.HandleMouse(mouse); }

    // On the preview, each press draws.
    bool DrawsOnMask() const { return CurrentSet().maskName[0] != 0 && !m_showsInfrared; }

    void DrawOnMask(const MaskPlace& place) {
        // The undo point must hold the mask as it was before the first mark, because drawing
        // writes to the stored mask.
        TakeUndoPoint();
        m_masks.DrawPressed(false, place);
    }

    // Ctrl takes the outline away; together with Alt it shows what the mask leaves out.
    DustPictures::MaskLook MaskLookByKeys() const {
        using Look = DustPictures::MaskLook;
        // Keys count only while the dialog or another window of the program is active, so that
        // Ctrl held in a different program changes nothing here. Shift with Ctrl is left to the
        // infrared view.
        const bool isActive = GetActiveWindow() == m_window || IsActiveWindowOwn();
        if (!isActive || !IsKeyDown(VK_CONTROL) || IsKeyDown(VK_SHIFT)) return Look::kOutline;
        return IsKeyDown(VK_ALT) ? Look::kRestHatched : Look::kHidden;
    }

    // --- The pictures -------------------------------------------------------------------------

    void ReadPicture() {
        // The button is off while the picture is read, so that it can't be pressed a second time
        // meanwhile.
        EnableItem(m_window, kReadPicture, false);
        // An empty text means success. After a failure the controls are brought up to date all the
        // same, once the error has been shown.
        const std::string problem = m_pictures.Read(CurrentFrame());
        EnableItem(m_window, kReadPicture, true);
        if (!problem.empty()) ShowError(problem);
        Changed();
    }

    void SuggestValues() {
        if (!m_pictures.HasPicture()) return;
        // The set is written to directly below and not through Change, so the undo point is taken
        // here.
        TakeUndoPoint();
        DustSettings& set = CurrentSet();
        if (set.infraredRemoval) {
            const InfraredStrength strength = m_pictures.Source().SuggestStrength();
            // The same limits as in the field for this value; a suggestion of 25 becomes 20.
            set.infraredDetection = std::clamp(strength.detection, 1, 20);
            set.infraredDefectSize = static_cast<uint16_t>(strength.defectSize);
        } else {
            // Judged by the middle part of the picture, and written straight into the set.
            m_pictures.Source().SuggestValues(m_pictures.MiddlePart(), set);
        }
        Changed();
    }

    void OnPreviewUpdate(bool) override {
        if (!m_pictures.HasPicture()) return;
        // The infrared view takes the place of the corrected picture, so no sets are run for it.
        if (m_showsInfrared) return m_pictures.ShowInfrared();
        m_pictures.Show(SetsToShow(), View(), LoadText(CurrentSet().maskName));
    }

    // The current set works on what those before it have left.
    std::vector<DustSettings> SetsToShow() const {
        const FrameSettings& frame = CurrentFrame();
        std::vector<DustSettings> sets;
        // With set 3 current, the entries 0, 1 and 2 are run in this order and later sets are left
        // out. Each is prepared as a copy, so switching removals off below doesn't touch the
        // frame.
        for (int index = 1; index <= frame.dustSetCurrent; ++index) {
            DustSettings& set = sets.emplace_back(
                PrepareDustSetForRun(frame.dustSets[index - 1], index, IsExpert(), UsesInfrared()));
            // These are only cleaned by infrared.
            if (IsUnprocessed(frame)) set.generalRemoval = set.scratchRemoval = 0;
        }
        return sets;
    }

    // Here a plain press chooses the part that the preview shows.
    void PressNavigator() {
        // A mask tool goes before moving the part. The preview is updated only if DragPart reports
        // a result.
        if (m_pictures.HasPicture() && m_masks.ChangesMask()) {
            DrawOnMask(m_pictures.NavigatorPlace());
        } else if (m_pictures.DragPart()) {
            UpdateToolPreview();
        }
    }

    // A set's mask is drawn on. Without one, the picture is shown without corrections while the
    // button is down.
    bool OnPreviewMouse(const MouseInput& mouse) override {
        // The order of the questions is the order of precedence: drawing on the mask, the small
        // part, the infrared view, and last the look at the uncorrected picture.
        if (!m_pictures.HasPicture() || mouse.isRightButton) return false;
        if (mouse.kind == MouseInput::Press && DrawsOnMask()) {
            DrawOnMask(m_pictures.PreviewPlace());
            return true;
        }
        if (m_pictures.UsesSmallPart()) return DragSmallPart(mouse);
        // Presses and releases are taken without effect here, or a press would replace the
        // infrared view.
        if (m_showsInfrared) return mouse.kind != MouseInput::Move;
        if (mouse.kind == MouseInput::Press && View() != DustView::kUncorrected) {
            m_pictures.ShowUncorrected();
            return true;
        }
        // Brings the corrections back after a press has hidden them.
        if (mouse.kind == MouseInput::Release) UpdateToolPreview();
        return mouse.kind != MouseInput::Move;
    }

    bool DragSmallPart(const MouseInput& mouse) {
        PartFrame& part = m_pictures.SmallPart();
        switch (mouse.kind) {
            case MouseInput::Press:
            // A quick second press arrives as a double click and has to take hold of the frame as
            // well.
            case MouseInput::DoubleClick:
                part.Press(mouse.point);
                return true;
            case MouseInput::Move:
                // A move is taken even when it leaves the part where it is; only a real change is
                // reported.
                if (part.Drag(mouse.point, m_pictures.PartSize())) Changing();
                return true;
            case MouseInput::Release:
                part.Release();
                return true;
        }
        return false;
    }

    int PreviewCursor() override {
        if (!m_pictures.HasPicture()) return 0;
        // Asks in the same order as OnPreviewMouse, so the cursor tells what a press would do.
        if (DrawsOnMask()) return m_masks.Cursor();
        if (!m_pictures.UsesSmallPart()) return 0;
        return PartFrame::CursorFor(m_pictures.SmallPart().GripAt(CursorOnPreview()));
    }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kCursorTimer) return false;
        // The exchange lets only the first tick make room for the dialog.
        if (!std::exchange(m_hasRoom, true)) LeaveRoomForTool(m_window);
        if (m_pictures.IsOutdated()) UpdateToolPreview();
        // Comes before the cursor is updated, because DrawsOnMask depends on whether the infrared
        // view is shown.
        FollowInfraredKeys();
        m_pictures.TrackNavigatorHover();
        m_pictures.SetMaskLook(MaskLookByKeys());
        UpdatePreviewCursor();
        return true;
    }

    // With Shift and Ctrl the mouse looks at the infrared channel.
    void FollowInfraredKeys() {
        const bool wants = UsesInfrared() && IsKeyDown(VK_SHIFT) && IsKeyDown(VK_CONTROL) &&
                           IsPointInItem(PreviewItem(), 0, GetCursorPos());
        // The new state is stored before the update, since OnPreviewUpdate reads it. The picture
        // is drawn again only when the state switches, not at each tick.
        if (std::exchange(m_showsInfrared, wants) != wants) UpdateToolPreview();
    }

    // Only the mode of the frame at opening; the other methods ask UsesInfrared(), which looks at
    // the image too.
    bool m_usesInfrared = false;
    bool m_showsInfrared = false;
    bool m_hasRoom = false;  // its place is known when it is shown
    DustPictures m_pictures;
    MaskChoice m_masks;
    // Empty until SaveForCancel has run, in which case Cancel leaves the masks alone.
    std::optional<MaskBackup> m_storedMasks;
    bool m_wasExpert = false;
    PresetBox m_presets;
    // The places of the controls with no row hidden, from which ArrangeRows starts each time.
    LayoutTable m_places;
};

}  // namespace

// The dialog is a temporary that ends with this statement, so RunTool must not return before the
// tool is closed.
void RunDustScratchDialog(HWND owner) { DustDialog(owner).RunTool(); }

}  // namespace qm
