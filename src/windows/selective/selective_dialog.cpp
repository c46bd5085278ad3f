#include "windows/selective/selective_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/selective_color.h"
#include "engine/base/alerts.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/mask_backup.h"
#include "engine/frames/retouching.h"
#include "engine/frames/selection_masks.h"
#include "engine/preview/preview.h"
#include "engine/selective/color_presets.h"
#include "engine/selective/color_ranges.h"
#include "engine/selective/color_wheel.h"
#include "engine/selective/hue_saturation.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/mask_choice.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/kit/presets/preset_files.h"
#include "windows/selective/range_drawing.h"

namespace qm {
using namespace dialogs::selective_color;
namespace {

constexpr int kColumns = 6;  // rows of the table that are shown at a time, side by side

// The values that the wheel shows at full length, and how they are called.
struct WheelZoom {
    int scale;
    const char* name;
};
constexpr WheelZoom kZooms[] = {{200, "0.25x"}, {100, "0.5x"}, {50, "1x"}, {25, "2x"}, {10, "4x"}};
constexpr int kUsualZoom = 2;

// What a person works on in one form of the correction. Stays until the program ends.
struct ColorChoice {
    std::array<bool, kColorRanges> isSelected{true};
    int current = 0;  // row of the table
    int first = 0;    // the row in the first column
    int zoom = kUsualZoom;
    bool changesAll = false;  // a drag on the wheel sets all six components

    int CountSelected() const { return static_cast<int>(std::ranges::count(isSelected, true)); }
    void SelectOnly(int row) {
        isSelected = {};
        isSelected[row] = true;
        current = row;
    }
};
ColorChoice gSixColorChoice, gTwelveColorChoice;

class SelectiveDialog : public ToolDialog {
 public:
    explicit SelectiveDialog(HWND owner)
        : ToolDialog(owner, kDialog, DialogPlace::kSelectiveColors) {
        m_offersResetAll = true;
    }

 private:
    static constexpr unsigned kStepInterval = 70;  // ms

    struct StepBar {
        int item;
        ColorStep what;
    };
    static constexpr StepBar kBars[] = {
        {1198, ColorStep::kHue}, {1197, ColorStep::kSaturation}, {1196, ColorStep::kLightness}};

    // --- The table --------------------------------------------------------------------------

    int32_t Form() const { return CurrentFrame().selectiveKind; }
    int CountRows() const { return CountColorRows(Form()); }
    ColorChoice& Choice() const {
        return Form() == kSixColors ? gSixColorChoice : gTwelveColorChoice;
    }
    std::span<int16_t> Table() const {
        FrameSettings& frame = CurrentFrame();
        if (Form() == kSixColors) return frame.sixColorTable;
        return frame.twelveColorTable;
    }
    ColorRow Row(int row) const { return Table().subspan(row * kColorComponents).first<6>(); }
    int RowOfColumn(int column) const { return (Choice().first + column) % CountRows(); }
    // -1 for a row that isn't shown.
    int ColumnOfRow(int row) const {
        const int column = (row - Choice().first + CountRows()) % CountRows();
        return column < kColumns ? column : -1;
    }
    int CurrentRange() const { return RangeOfRow(Form(), Choice().current); }

    std::vector<NumberField> MakeFields() {
        constexpr double kLargest = 32767;
        std::vector<NumberField> fields;
        for (int column = 0; column < kColumns; ++column) {
            for (int component = 0; component < kColorComponents; ++component) {
                const auto cell = [this, column, component]() -> int16_t& {
                    return Row(RowOfColumn(column))[component];
                };
                fields.push_back({.edit = kFirstField + column * kColorComponents + component,
                                  .smallest = -kLargest,
                                  .largest = kLargest,
                                  .value = [cell] { return cell(); },
                                  .setValue =
                                      [this, cell, column](double value) {
                                          cell() =
                                              ToPercentage(static_cast<int>(std::lround(value)));
                                          ChooseRow(RowOfColumn(column), false);
                                      },
                                  .emptyIsZero = true});
            }
        }
        return fields;
    }

    // --- The dialog -------------------------------------------------------------------------

    void InitTool() override {
        m_layers.emplace(CurrentFrame());
        gTwelveColorChoice.first = gTwelveColorChoice.current;  // so that it is in view
        m_places = LayoutTable::OfVisibleChildren(m_window);
        m_places.CollectControlRects(m_window);
        SetFields(MakeFields());
        m_masks.Attach(
            m_window, kMasks, kMaskTool,
            {.name = [] { return LoadText(CurrentFrame().maskName); },
             .setName = [](const std::string& name) { StoreText(CurrentFrame().maskName, name); },
             .tool = &WritableGeneralSettings().internalMaskMode,
             .beforeChange = [this] { TakeUndoPoint(); },
             .changed =
                 [this] {
                     DrawFrameOverlay();
                     Changed();
                 },
             .masksInUse = [this] { return OtherMasks(); }});
        m_redEyes.Attach(
            m_window, kRedEyes, kRedEyeTool,
            {.type = kRedEyeType,
             .name = [] { return LoadText(CurrentFrame().redEyeName); },
             .setName = [](const std::string& name) { StoreText(CurrentFrame().redEyeName, name); },
             .tool = &WritableGeneralSettings().internalRedEyeMaskMode,
             .beforeChange = [this] { TakeUndoPoint(); },
             .changed =
                 [this] {
                     ForgetMissingRetouching(gFrameList);
                     Changed();
                 },
             .masksInUse = OtherRedEyes});
        ShowStrength();
        UpdateToolPreview(false);
    }

    void OnToolClosed() override { SetOverlayTool(); }

    void ShowValues() override {
        if (m_shownForm != Form()) ShowForm();
        ShowLayers();
        const ColorChoice& choice = Choice();
        for (int column = 0; column < kColumns; ++column) {
            SetItemCheck(m_window, kFirstCheck + column, choice.isSelected[RowOfColumn(column)]);
        }
        ShowHiddenSelectionIndicators();
        SetItemTextIfChanged(m_window, kZoomName, kZooms[choice.zoom].name);
        EnableItem(m_window, kLessZoom, choice.zoom > 0);
        EnableItem(m_window, kMoreZoom, choice.zoom + 1 < static_cast<int>(std::size(kZooms)));
        constexpr int kLinked = 227, kFree = 245;
        SetButtonImageIfChanged(m_window, kChangeAll,
                                LoadBitmap(choice.changesAll ? kLinked : kFree));
        SetItemCheck(m_window, kSaturation,
                     HasSixColorAdjustments(CurrentFrame().globalColorValues));
        InvalidateItem(m_window, kWheel);
        for (const StepBar& bar : kBars) InvalidateItem(m_window, bar.item);
        if (m_drag || m_pressedBar || m_setsStrength) return;  // more changes follow
        m_presets.ShowCurrent();
        m_masks.Show();
        m_redEyes.Show();
        ShowRedEyeMarks();
    }

    // Another number of colours: other presets, columns that can be scrolled or not.
    void ShowForm() {
        m_shownForm = Form();
        const bool isSix = Form() == kSixColors;
        CheckRadioButton(m_window, kSixForm, kTwelveForm, isSix ? kSixForm : kTwelveForm);
        constexpr int kImport = 411, kDelete = 414, kSave = 412, kName = 705, kNameQuestion = 720;
        m_presets.Attach(
            m_window, kPresets,
            {.type = TablePresetType(Form()),
             .size = static_cast<uint32_t>(MakeTablePreset(Table()).size()),
             .proposedName = kName,
             .nameQuestion = kNameQuestion,
             .isCurrent =
                 [this](std::span<const uint8_t> record) {
                     const auto table = ReadColorPreset(record, Form());
                     return table && std::ranges::equal(*table, Table());
                 },
             .apply =
                 [this](std::span<const uint8_t> record) { ApplyPreset(record, 0, CountRows()); },
             .record = [this] { return MakeTablePreset(Table()); }},
            {kDelete, kSave}, {{kImport, [this] { ImportPresets(); }}});
        for (int column = 0; column < kColumns; ++column) {
            InvalidateItem(m_window, kFirstPatch + column);
        }
        ArrangeControls();
    }

    // With six colours the table can be hidden, and there is nothing to scroll.
    void ArrangeControls() {
        const bool isSix = Form() == kSixColors;
        const bool showsTable = !isSix || gGeneralSettings.internalShowCM6ETs;
        m_places.Reset();
        for (int item : {kScrollLeft, kScrollRight, kMoreLeft, kMoreRight}) {
            if (isSix) m_places.MarkHidden(item);
        }
        if (!showsTable) {
            // Each row of the table closes up behind the one before.
            for (int component = kColorComponents - 1; component >= 0; --component) {
                for (int column = 0; column < kColumns; ++column) {
                    m_places.MarkHidden(kFirstField + column * kColorComponents + component);
                }
                if (component == 0) m_places.MarkHidden(kChangeAll);
                m_places.Collapse(kFirstComponent + component);
            }
        }
        if (!isSix) {
            m_places.Collapse(kShowTable, kTableName);
            m_places.MarkHidden(kRedEyeLabel);
            m_places.MarkHidden(kRedEyeTool);
            m_places.Collapse(kRedEyes);
        }
        constexpr int kCollapsed = 436, kExpanded = 437;
        SetButtonImageIfChanged(m_window, kShowTable,
                                LoadBitmap(showsTable ? kExpanded : kCollapsed));
        m_places.Apply(m_window);
        FitWindowToChildren(m_window, kMargin * GetWindowScale(m_window), true);
    }

    bool OnToolCommand(int control, int notification) override {
        if (m_masks.HandleCommand(control, notification)) return true;
        if (m_redEyes.HandleCommand(control, notification)) return true;
        if (control >= kFirstPatch && control < kFirstPatch + kColumns) {
            ShowRowPresetMenu(control);
            return true;
        }
        if (control >= kFirstCheck && control < kFirstCheck + kColumns) {
            ClickCheck(control - kFirstCheck);
            return true;
        }
        ColorChoice& choice = Choice();
        switch (control) {
            case kAddLayer:
                return ChangeLayers([&] { return m_layers->AddLayer(); });
            case kDeleteLayer:
                return ChangeLayers([&] { return m_layers->DeleteCurrentLayer(); });
            case kMoveLeft:
                return MoveLayer(-1);
            case kMoveRight:
                return MoveLayer(1);
            case kSixForm:
            case kTwelveForm:
                ChooseForm(control == kSixForm ? kSixColors : kTwelveColors);
                return true;
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            case kSaturation:
                TakeUndoPoint();
                ComputeAutoSaturation(CurrentFrame(), IsItemChecked(m_window, kSaturation));
                Changed();
                return true;
            case kScrollLeft:
                choice.first = RowOfColumn(CountRows() - 1);
                break;
            case kScrollRight:
                choice.first = RowOfColumn(1);
                break;
            case kLessZoom:
                --choice.zoom;
                break;
            case kMoreZoom:
                ++choice.zoom;
                break;
            case kChangeAll:
                choice.changesAll = !choice.changesAll;
                break;
            case kShowTable:
            case kTableName:
                WritableGeneralSettings().internalShowCM6ETs = !gGeneralSettings.internalShowCM6ETs;
                ArrangeControls();
                return true;
            case kSelectAllCommand:
                std::ranges::fill_n(choice.isSelected.begin(), CountRows(), true);
                break;
            case kRaiseValueCommand:
            case kLowerValueCommand:
                StepFocusedField(control == kRaiseValueCommand ? 1 : -1);
                return true;
            default:
                return false;
        }
        ShowAll();
        return true;
    }

    // After a change of what is looked at, not of the correction.
    void ShowAll() {
        for (int column = 0; column < kColumns; ++column) {
            InvalidateItem(m_window, kFirstPatch + column);
        }
        ShowControls();
    }

    // --- Rows -------------------------------------------------------------------------------

    void ChooseRow(int row, bool adds) {
        ColorChoice& choice = Choice();
        if (row == choice.current && (choice.CountSelected() < 2 || adds)) return;
        if (adds) {
            choice.isSelected[row] = true;
            choice.current = row;
        } else {
            choice.SelectOnly(row);
        }
        ShowValues();
    }

    void OnFieldFocused(int edit) override {
        const int row = RowOfColumn((edit - kFirstField) / kColorComponents);
        const bool isPressed = IsKeyDown(VK_LBUTTON);
        // After a click on the preview, or when the window comes back to the front, the focus moves
        // by itself: what is selected stays.
        if (row == Choice().current && !isPressed) return;
        // Shift and Tab go back to the field before; Shift and a click add a colour.
        ChooseRow(row, isPressed && IsKeyDown(VK_SHIFT));
    }

    void FocusRow(int row) {
        FocusItemAndSelect(m_window, kFirstField + ColumnOfRow(row) * kColorComponents);
    }

    // With Shift a click adds or takes away one; the last one stays.
    void ClickCheck(int column) {
        ColorChoice& choice = Choice();
        const int row = RowOfColumn(column);
        if (!IsKeyDown(VK_SHIFT)) {
            choice.SelectOnly(row);
            FocusRow(row);
        } else {
            bool& isSelected = choice.isSelected[row];
            isSelected = !isSelected || choice.CountSelected() == 1;
            if (choice.CountSelected() == 1) {
                choice.current = static_cast<int>(std::ranges::find(choice.isSelected, true) -
                                                  choice.isSelected.begin());
            }
        }
        ShowValues();
    }

    // Dots beside the columns tell of selected rows that aren't shown, on the nearer side.
    void ShowHiddenSelectionIndicators() {
        bool isLeft = false, isRight = false;
        for (int row = 0; row < CountRows(); ++row) {
            if (!Choice().isSelected[row] || ColumnOfRow(row) >= 0) continue;
            const int distance = (row - Choice().first + CountRows()) % CountRows();
            (distance < kColumns + 3 ? isRight : isLeft) = true;
        }
        constexpr const char* kDot = "\u25CF";
        SetItemTextIfChanged(m_window, kMoreLeft, isLeft ? kDot : "");
        SetItemTextIfChanged(m_window, kMoreRight, isRight ? kDot : "");
    }

    void StepFocusedField(int step) {
        const int cell = GetDlgCtrlID(GetFocus()) - kFirstField;
        if (cell < 0 || cell >= kColumns * kColorComponents) return;
        TakeUndoPoint();
        int16_t& value = Row(RowOfColumn(cell / kColorComponents))[cell % kColorComponents];
        value = ToPercentage(value + step);
        Changed();
        FocusItemAndSelect(m_window, kFirstField + cell);
    }

    // The row of the colour that the current layer gets under the mouse.
    void PickRow(POINT point, bool adds) {
        const auto base = MeasurePreviewBase(point, 0);
        if (!base) return;
        m_layers->SaveLayers();
        FrameSettings earlier = CurrentFrame();
        for (int layer = m_layers->GetCurrentIndex(); layer <= kMaximumColorLayers; ++layer) {
            earlier.colorLayers[layer - 1].enabled = 0;
        }
        const int row = RowOfHue(Form(), HueOf(EvaluateFrame(earlier, *base, point)));
        ChooseRow(row, adds);
        if (ColumnOfRow(row) < 0) Choice().first = (row - 2 + CountRows()) % CountRows();
        ShowAll();
        FocusRow(row);
    }

    // --- Presets ----------------------------------------------------------------------------

    void ApplyPreset(std::span<const uint8_t> record, int first, int count) {
        const auto table = ReadColorPreset(record, Form());
        if (!table) return;
        TakeUndoPoint();
        const auto begin = static_cast<size_t>(first * kColorComponents);
        std::ranges::copy(std::span(*table).subspan(begin, count * kColorComponents),
                          Table().begin() + begin);
        Changed();
    }

    void ShowRowPresetMenu(int button) {
        const int row = RowOfColumn(button - kFirstPatch);
        constexpr int kSixColorNames = 416, kRangeNames = 360;
        constexpr int kDelete = 414, kSave = 412, kNameQuestion = 720;
        const PresetSource source{
            .type = RowPresetType(Form(), row),
            .size = static_cast<uint32_t>(MakeTablePreset(Table()).size()),
            .firstOwnId = kFirstOwnPreset,
            .proposedName = (Form() == kSixColors ? kSixColorNames : kRangeNames) + row,
            .numbersNames = false,
            .nameQuestion = kNameQuestion,
            .isCurrent =
                [this, row](std::span<const uint8_t> record) {
                    const auto table = ReadColorPreset(record, Form());
                    return table &&
                           std::ranges::equal(
                               std::span(*table).subspan(
                                   static_cast<size_t>(row * kColorComponents), kColorComponents),
                               Row(row));
                },
            .apply = [this, row](std::span<const uint8_t> record) { ApplyPreset(record, row, 1); },
            .record = [this, row] { return MakeRowPreset(Table(), row); }};
        ChooseFromPresetMenu(m_window, button, source, {kDelete, kSave});
    }

    void ImportPresets() {
        const ResourceFile file = ChoosePresetStore(m_window);
        if (file.IsOpen() && !ImportColorPresets(file, gPreferenceFile, Form())) {
            constexpr int kNotSaved = 60370;
            ShowError(kNotSaved);
        }
    }

    // --- Layers and masks -------------------------------------------------------------------

    void ShowLayers() {
        const int count = m_layers->GetCount(), current = m_layers->GetCurrentIndex();
        SetNumberedTabs(m_window, kTabs, count);
        SelectTab(m_window, kTabs, current - 1);
        EnableItem(m_window, kAddLayer, count < kMaximumColorLayers);
        EnableItem(m_window, kDeleteLayer, count > 1);
        EnableItem(m_window, kMoveLeft, current > 1);
        EnableItem(m_window, kMoveRight, current < count);
    }

    bool OnTabChosen(int, int tab) override {
        m_layers->SelectLayer(tab + 1);
        m_layers->SaveLayers();
        DrawFrameOverlay();
        ShowAll();
        return true;
    }

    bool ChangeLayers(const std::function<bool()>& change) {
        TakeUndoPoint();
        if (change()) Changed();
        return true;
    }

    bool MoveLayer(int step) {
        TakeUndoPoint();
        const int before = m_layers->GetCurrentIndex();
        const bool moved = step < 0 ? m_layers->MoveCurrentLeft() : m_layers->MoveCurrentRight();
        const RECT shown = ShownImageRect(gFrameSource.preview);
        const RECT image{0, 0, shown.right - shown.left, shown.bottom - shown.top};
        if (moved && m_layers->SwapNeedsRefresh(before, before + step, image)) {
            Changed();
        } else {
            m_layers->SaveLayers();
            ShowValues();
        }
        return true;
    }

    void ChooseForm(SelectiveKind form) {
        if (Form() == form) return;
        TakeUndoPoint();
        CurrentFrame().selectiveKind = form;
        Changed();
    }

    // Those that other layers, frames and corrections use.
    RecordsInUse OtherMasks() {
        m_layers->SaveLayers();
        FrameSettings frame = CurrentFrame();
        const auto current = static_cast<size_t>(m_layers->GetCurrentIndex()) - 1;
        frame.colorLayers[current].maskName = {};
        RecordsInUse masks = FindMasksInUse(kAllUses & ~kCurrentFrame);
        std::ranges::copy(ListMasksOfFrame(frame), std::back_inserter(masks.ids));
        return masks;
    }

    // Marks that other frames of the picture use, and jobs.
    static RecordsInUse OtherRedEyes() {
        RecordsInUse marks;
        marks.unreadable = VisitUses(kOtherFrames | kSavedJobs, [&](const Use& use) {
            const std::string name = use.frame ? LoadText(use.frame->redEyeName) : "";
            if (const auto id = FindMaskIdByName(kRedEyeType, name)) marks.ids.push_back(*id);
        });
        return marks;
    }

    // --- The settings -----------------------------------------------------------------------

    void UpdateToolPreview(bool isMoving) override {
        if (m_layers) m_layers->SaveLayers();
        if (!isMoving) DrawFrameOverlay();
        ToolDialog::UpdateToolPreview(isMoving);
    }

    void ResetValues() override {
        for (int row = 0; row < CountRows(); ++row) {
            if (Choice().isSelected[row]) std::ranges::fill(Row(row), 0);
        }
    }
    void ResetAllValues() override {
        m_layers->DeleteAllButFirst();
        FrameSettings& frame = CurrentFrame();
        frame.globalColorValues = {};
        frame.maskName = {};
        std::ranges::fill(Table(), 0);
        Choice().zoom = kUsualZoom;
    }

    void SaveForCancel() override {
        ToolDialog::SaveForCancel();
        m_savedMasks.emplace(kMaskType);
        m_savedRedEyes.emplace(kRedEyeType);
        m_savedStrength = gGeneralSettings.internalAutoSatStrength;
    }
    void RestoreForCancel() override {
        m_layers.reset();
        if (!m_savedMasks->Restore() || !m_savedRedEyes->Restore()) ReportUnsavedMask();
        WritableGeneralSettings().internalAutoSatStrength = m_savedStrength;
        ToolDialog::RestoreForCancel();
    }
    bool CanClose(bool keepsChanges) override {
        if (keepsChanges) m_layers->SaveLayers();
        return true;
    }

    struct State {
        MaskBackup masks{kMaskType};
        MaskBackup redEyes{kRedEyeType};
        uint8_t strength = gGeneralSettings.internalAutoSatStrength;
        bool operator==(const State&) const = default;
    };
    ToolState PresentState() override {
        m_layers->SaveLayers();
        return ToolState(State());
    }
    void BringBackState(const ToolState& state) override {
        const State& kept = *state.As<State>();
        if (!kept.masks.Restore() || !kept.redEyes.Restore()) ReportUnsavedMask();
        WritableGeneralSettings().internalAutoSatStrength = kept.strength;
        ShowStrength();
        ForgetMissingRetouching(gFrameList);
        m_layers.emplace(CurrentFrame());
    }

    // --- Saturation by hue ------------------------------------------------------------------

    void ShowStrength() const {
        const auto strength = static_cast<int8_t>(gGeneralSettings.internalAutoSatStrength);
        SetTrackbarPos(m_window, kStrength,
                       std::clamp(strength + kMiddleStrength, 0, 2 * kMiddleStrength));
    }

    bool OnToolScroll(int control, int code) override {
        if (control != kStrength) return false;
        if (!std::exchange(m_setsStrength, true)) {
            TakeUndoPoint();
            m_measuredHues = MeasureHueSectorColorfulness(CurrentFrame());
        }
        const int strength = GetTrackbarPos(m_window, kStrength) - kMiddleStrength;
        WritableGeneralSettings().internalAutoSatStrength = static_cast<uint8_t>(strength);
        std::optional<HueColorfulness> measured = m_measuredHues;
        CurrentFrame().globalColorValues = {};
        if (measured)
            CurrentFrame().globalColorValues = ComputeSixColorAdjustments(*measured, strength);
        const bool isMoving = code != TB_ENDTRACK;
        m_setsStrength = isMoving;
        Changed(isMoving);
        return true;
    }

    // --- Wheel and bars ---------------------------------------------------------------------

    // In a field too: the numbers are short, and the colours are what is selected here.
    bool OnKey(const KeyInput& key) override {
        return key.IsPress('A') && key.keys & MK_CONTROL && OnToolCommand(kSelectAllCommand, 0);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (m_masks.HandleMouse(mouse) || m_redEyes.HandleMouse(mouse)) return true;
        if (mouse.IsLeftPress()) return BeginDrag(mouse.control, mouse.point, mouse.keys);
        if (!m_drag || mouse.isRightButton || mouse.control != GetDlgItem(m_window, kWheel))
            return false;
        if (mouse.kind == MouseInput::Move && mouse.keys & MK_LBUTTON) {
            m_drag->MoveTo(mouse.point, Row(Choice().current));
            Changed(true);
        } else {
            m_drag.reset();
            Changed();
        }
        return false;
    }

    bool BeginDrag(HWND pressed, POINT point, unsigned keys) {
        if (pressed == GetDlgItem(m_window, kWheel)) {
            m_drag = FindWheelDrag(point, Choice().changesAll != ((keys & MK_CONTROL) != 0));
            if (m_drag) TakeUndoPoint();
            return true;
        }
        for (const StepBar& bar : kBars) {
            if (pressed != GetDlgItem(m_window, bar.item)) continue;
            TakeUndoPoint();
            constexpr int kWideStep = 10;
            m_pressedBar = &bar;
            m_step = StepUnderMouse(bar) * (keys & MK_SHIFT ? kWideStep : 1);
            ApplyRockerStep();
            SetTimer(m_window, kStepTimer, kStepInterval);
            return true;
        }
        return false;
    }

    std::optional<WheelDrag> FindWheelDrag(POINT point, bool changesAll) const {
        RECT place;
        GetItemClientRect(m_window, kWheel, &place);
        return WheelDrag::Begin(ColorWheel({place.right, place.bottom}), point,
                                Row(Choice().current), kZooms[Choice().zoom].scale, changesAll);
    }

    int StepUnderMouse(const StepBar& bar) const {
        RECT place;
        GetItemWindowRect(m_window, bar.item, &place);
        return StepAt(place, GetCursorPos());
    }

    void ApplyRockerStep() {
        for (int row = 0; row < CountRows(); ++row) {
            if (!Choice().isSelected[row]) continue;
            StepColorRow(Row(row), RangeOfRow(Form(), row), m_pressedBar->what, m_step);
        }
        Changed(true);
    }

    bool OnToolTimer(uintptr_t id) override {
        UpdatePreviewCursor();  // it follows the keys
        if (id != kStepTimer || !m_pressedBar) return false;
        if (!IsKeyDown(VK_LBUTTON)) {
            KillTimer(m_window, kStepTimer);
            m_pressedBar = nullptr;
            Changed();
        } else if (!HasGivenUp() && StepUnderMouse(*m_pressedBar) * m_step > 0) {
            ApplyRockerStep();
        }
        return true;
    }

    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        return Draw(item) || ToolDialog::OnDrawItem(item);
    }

    bool OnSetCursor(HWND control) override {
        const HWND wheel = GetDlgItem(m_window, kWheel);
        if (control != wheel) return false;
        POINT point = GetCursorPos();
        ScreenToClient(wheel, &point);
        constexpr int kOutwards = 261, kInwards = 262;
        const auto drag = m_drag ? m_drag : FindWheelDrag(point, false);
        return drag && SetCursorShape(drag->PullsInwards() ? kInwards : kOutwards);
    }

    bool Draw(const DRAWITEMSTRUCT& item) const {
        const int id = item.CtlID;
        if (id == kWheel) {
            DrawColorWheel(item.hDC, item.rcItem, Row(Choice().current), CurrentRange(),
                           kZooms[Choice().zoom].scale);
        } else if (id >= kFirstPatch && id < kFirstPatch + kColumns) {
            DrawRangePatch(item.hDC, item.rcItem, RangeOfRow(Form(), RowOfColumn(id - kFirstPatch)),
                           true);
        } else if (id >= kFirstComponent && id < kFirstComponent + kColorComponents) {
            DrawRangePatch(item.hDC, item.rcItem, RangeOfRow(kSixColors, id - kFirstComponent));
        } else {
            const auto bar = std::ranges::find(kBars, id, &StepBar::item);
            if (bar == std::end(kBars)) return false;
            DrawStepBar(item.hDC, item.rcItem, CurrentRange(), bar->what);
        }
        return true;
    }

    // --- The mouse on the preview -----------------------------------------------------------

    int PreviewCursor() override {
        constexpr int kPipette = 435;
        return m_masks.ChangesMask() ? m_masks.Cursor() : kPipette;
    }

    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (mouse.kind == MouseInput::Move || mouse.kind == MouseInput::Release ||
            mouse.isRightButton) {
            return false;
        }
        if (m_masks.ChangesMask()) {
            TakeUndoPoint();
            m_masks.DrawPressed(false);
            return false;
        }
        PickRow(mouse.point, (mouse.keys & MK_SHIFT) != 0);
        return true;
    }

    static constexpr int kMargin = 10;  // template units
    static constexpr int kMiddleStrength = 50;

    std::optional<SelectiveColorLayerList> m_layers;
    LayoutTable m_places;
    MaskChoice m_masks;
    MaskChoice m_redEyes;
    PresetBox m_presets;
    int32_t m_shownForm = 0;
    std::optional<WheelDrag> m_drag;
    const StepBar* m_pressedBar = nullptr;
    int m_step = 0;
    bool m_setsStrength = false;  // the slider is being moved
    std::optional<HueColorfulness> m_measuredHues;

    std::optional<MaskBackup> m_savedMasks;
    std::optional<MaskBackup> m_savedRedEyes;
    uint8_t m_savedStrength = 0;
};

}  // namespace

void RunSelectiveColorDialog(HWND owner) { SelectiveDialog(owner).RunTool(); }

}  // namespace qm
