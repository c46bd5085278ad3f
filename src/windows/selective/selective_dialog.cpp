/*
 * Edits the selective colours of the current frame: a table with a row for each colour range, in
 * up to several layers, each of which can have a mask. The table, its wheel and its step bars
 * write straight into the frame through TableRow(), while SelectiveColorLayerList keeps the layers
 * and has to save them before the frame is read as a whole. Edits take an undo point, then report
 * Changing() while they go on and Changed() once they end. Selection, scrolling and zoom belong to
 * a separate view for each form and are no part of the correction.
 */
#include "windows/selective/selective_dialog.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/selective_color.h"
#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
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
#include "engine/selective/row_choice.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/mask_choice.h"
#include "windows/kit/controls/control_sets.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/kit/presets/preset_files.h"
#include "windows/selective/color_table.h"
#include "windows/selective/held_step_bar.h"
#include "windows/selective/range_drawing.h"

namespace qm {
using namespace dialogs::selective_color;
namespace {

enum Text {
    kImportPresetsText = 411,
    kSavePresetText = 412,
    kDeletePresetText = 414,
    kPresetsNotSavedText = 60370,
};
constexpr int kLinkedPicture = 227, kUnlinkedPicture = 245;

// The rows of the table stand as columns in the window, this many at a time. Scrolling changes
// which row a column shows, so a column has to go through RowOfColumn() before it is used with the
// table.
constexpr int kColumns = RowChoice::kColumns;
constexpr auto kPatches = ControlsFrom<kColumns>(kFirstPatch);
constexpr auto kChecks = ControlsFrom<kColumns>(kFirstCheck);
// In the order of the rows of the six-colour form, since a position here is passed to RangeOfRow()
// as such a row.
constexpr int kComponents[] = {kRedComponent,  kGreenComponent,   kBlueComponent,
                               kCyanComponent, kMagentaComponent, kYellowComponent};
// The numbers of the table, column after column.
constexpr auto kFields = ControlsFrom<kColumns * kColorComponents>(kFirstField);
constexpr int FieldAt(int column, int component) {
    // Column 2 and component 1 give position 13. Dividing 13 by 6 leads back: quotient 2,
    // remainder 1, which is how a focused field finds its cell.
    return kFields[column * kColorComponents + component];
}

// The values that the wheel shows at full length, and how they are called.
struct WheelZoom {
    int scale;
    const char* name;
};
// A smaller scale magnifies: a value of 25 reaches the full length at "2x", but not at "1x", where
// that takes 50. ShowWheel() and ChangeView() rely on the order, from the weakest zoom to the
// strongest.
constexpr WheelZoom kZooms[] = {{200, "0.25x"}, {100, "0.5x"}, {50, "1x"}, {25, "2x"}, {10, "4x"}};
// A position in `kZooms`, not a factor: 2 is "1x".
constexpr int kUsualZoom = 2;
constexpr int kMiddleStrength = 50;  // of the slider, which changes nothing there

// What a person looks at in one form of the correction. Stays until the program ends.
struct FormView {
    RowChoice rows;
    int zoom = kUsualZoom;
    bool linksComponents = false;  // a drag on the wheel sets all six
};
// Each form keeps its own selection, scroll position and zoom. They lie outside the frame and
// outside `State`, so neither undoing nor cancelling brings back an earlier view.
FormView gSixColorView{RowChoice(kSixColors)}, gTwelveColorView{RowChoice(kTwelveColors)};

// Bars that change the selected colours step by step.
struct StepBar {
    int item;
    ColorStep what;
};
constexpr StepBar kBars[] = {{kHueBar, ColorStep::kHue},
                             {kSaturationBar, ColorStep::kSaturation},
                             {kLightnessBar, ColorStep::kLightness}};

class SelectiveDialog : public ToolDialog {
 public:
    explicit SelectiveDialog(HWND owner)
        : ToolDialog(owner, kDialog, DialogPlace::kSelectiveColors) {
        m_offersResetAll = true;
    }

 private:
    // --- The table --------------------------------------------------------------------------

    static FormView& View() { return HasSixColors() ? gSixColorView : gTwelveColorView; }
    static RowChoice& Rows() { return View().rows; }
    static int CurrentRange() { return RangeOfRow(TableForm(), Rows().Current()); }
    static int RangeOfColumn(int column) {
        return RangeOfRow(TableForm(), Rows().RowOfColumn(column));
    }

    std::vector<NumberField> DescribeFields() {
        constexpr double kLargest = 32767;
        std::vector<NumberField> fields;
        for (int column = 0; column < kColumns; ++column) {
            for (int component = 0; component < kColorComponents; ++component) {
                // Finds the cell at each use, because scrolling, another form or another layer
                // puts a different value under the same field.
                const auto cell = [column, component]() -> int16_t& {
                    return TableRow(Rows().RowOfColumn(column))[component];
                };
                fields.push_back({.edit = FieldAt(column, component),
                                  .smallest = -kLargest,
                                  .largest = kLargest,
                                  .value = [cell] { return cell(); },
                                  .setValue =
                                      [this, cell, column](double value) {
                                          // A typed number is rounded and then brought into range
                                          // by ToPercentage(); the wide limits of the field only
                                          // make sure that it fits the 16 bits of a cell.
                                          cell() =
                                              ToPercentage(static_cast<int>(std::lround(value)));
                                          // Typing into a column also makes its row the only
                                          // selected one, so that the wheel and the bars show what
                                          // was just edited.
                                          ChooseRow(Rows().RowOfColumn(column), false);
                                      },
                                  .emptyIsZero = true});
            }
        }
        return fields;
    }

    // --- Opening and closing ----------------------------------------------------------------

    void InitTool() override {
        // Comes before UpdateToolPreview(), so that the list exists when the tool first asks for
        // its layers.
        m_layers.emplace(CurrentFrame());
        RowChoice& rows = gTwelveColorView.rows;
        // The view may be left from an earlier run with its current row out of sight. The
        // six-colour form needs no such step, as all its rows fit.
        rows.ScrollTo(rows.Current());
        // Read before ArrangeControls() hides anything, because later arrangements start from this
        // full layout.
        m_places = LayoutTable::OfVisibleChildren(m_window);
        SetFields(DescribeFields());
        AttachMasks();
        AttachRedEyes();
        ShowStrength();
        UpdateToolPreview();
    }

    void OnToolClosed() override { SetOverlayTool(); }

    // Masks are stored while they are drawn.
    struct State {
        MaskBackup masks{kMaskType};
        MaskBackup redEyes{kRedEyeType};
        uint8_t strength = gGeneralSettings.internalAutoSatStrength;
        bool operator==(const State&) const = default;

        void Restore() const {
            if (!masks.Restore() || !redEyes.Restore()) ReportUnsavedMask();
            WritableGeneralSettings().internalAutoSatStrength = strength;
        }
    };
    void SaveForCancel() override {
        ToolDialog::SaveForCancel();
        // Creating it is the snapshot; it must happen before the first edit of a mask.
        m_saved.emplace();
    }
    void RestoreForCancel() override {
        // With the list gone, OnPreviewUpdate() can't save the edited layers over the frame that
        // is being restored.
        m_layers.reset();
        m_saved->Restore();
        ToolDialog::RestoreForCancel();
    }
    ToolState PresentState() override {
        // The list may hold layers that the frame hasn't got yet; without this the undo point
        // would miss them.
        m_layers->SaveLayers();
        return ToolState(State());
    }
    void BringBackState(const ToolState& state) override {
        state.As<State>()->Restore();
        ShowStrength();
        ForgetMissingRetouching(gFrameList);
        // The list still describes the layers from before the step back, so it is built again from
        // the restored frame; saving the old one would undo the undoing.
        m_layers.emplace(CurrentFrame());
    }
    bool CanClose(bool keepsChanges) override {
        // Layers go into the frame only if the changes are kept.
        if (keepsChanges) m_layers->SaveLayers();
        return true;
    }

    // Clears the selected rows and leaves the others, including selected ones that are scrolled
    // out of sight.
    void ResetValues() override {
        for (int row = 0; row < CountTableRows(); ++row) {
            if (Rows().IsSelected(row)) std::ranges::fill(TableRow(row), 0);
        }
    }
    void ResetAllValues() override {
        // Comes first, because the table and the mask name in the frame belong to the current
        // layer: what is cleared afterwards is that of the one layer left. Red eyes and the
        // strength of the automatic saturation stay.
        m_layers->DeleteAllButFirst();
        FrameSettings& frame = CurrentFrame();
        frame.globalColorValues = {};
        frame.maskName = {};
        std::ranges::fill(ColorTable(), 0);
        View().zoom = kUsualZoom;
    }

    // --- What is seen -----------------------------------------------------------------------

    void ShowValues() override {
        // Has to precede the rest: it attaches the presets of the new form, which ShowCurrent()
        // below compares with the table.
        if (m_shownForm != TableForm()) ShowForm();
        ShowLayers();
        ShowSelectedRows();
        ShowWheel();
        SetItemCheck(m_window, kAutoSaturation,
                     HasSixColorAdjustments(CurrentFrame().globalColorValues));
        for (const StepBar& bar : kBars) InvalidateItem(m_window, bar.item);
        // Comparing presets and listing masks is left for the final update, for which OnMouse(),
        // OnToolTimer() and OnToolScroll() end their state before they call Changed().
        if (m_drag || m_heldBar.IsHeld() || m_setsStrength) return;  // more changes follow
        m_presets.ShowCurrent();
        m_masks.Show();
        m_redEyes.Show();
        ShowRedEyeMarks();
    }

    // Another number of colours: other presets, columns that can be scrolled or not.
    void ShowForm() {
        m_shownForm = TableForm();
        CheckRadioButton(m_window, kSixForm, kTwelveForm, HasSixColors() ? kSixForm : kTwelveForm);
        // The preset type and the number of rows are fixed in the description, so the box must be
        // attached again for each form.
        m_presets.Attach(m_window, kPresets, DescribeTablePresets(ChangeAtOnce()),
                         {.remove = kDeletePresetText, .save = kSavePresetText},
                         {{kImportPresetsText, [this] { ImportPresets(); }}});
        RedrawPatches();
        ArrangeControls();
    }

    // With six colours the table can be hidden, and there is nothing to scroll.
    void ArrangeControls() {
        // The setting counts only with six colours; the table of twelve is always shown.
        const bool showsTable = !HasSixColors() || gGeneralSettings.internalShowCM6ETs;
        // Starts from the full layout, so that controls hidden for the earlier form or by folding
        // come back.
        m_places.Reset();
        if (HasSixColors()) {
            for (const int item : {kScrollLeft, kScrollRight, kMoreOnLeft, kMoreOnRight})
                m_places.MarkHidden(item);
        }
        if (!showsTable) HideTable();
        // Folding and red eyes are offered in the six-colour form alone.
        if (!HasSixColors()) {
            m_places.HideRow({kTableLabel, kFoldTable});
            m_places.HideRow({kRedEyes, kRedEyeLabel, kRedEyeTool});
        }
        ShowFolded(m_window, kFoldTable, !showsTable);
        m_places.Apply(m_window);
        FitDialogHeight(m_window);
    }
    void HideTable() {
        for (int component = kColorComponents - 1; component >= 0; --component) {
            std::vector<int> row{kComponents[component]};
            for (int column = 0; column < kColumns; ++column)
                row.push_back(FieldAt(column, component));
            // The link button shares the line of the first component and has to vanish with it.
            if (component == 0) row.push_back(kLinkComponents);
            m_places.HideRow(row);
        }
    }

    // Layers count from 1 and tabs from 0. With 3 layers and the third current, tab 2 is selected,
    // moving left is possible and moving right is not. The last remaining layer can't be deleted.
    void ShowLayers() {
        const int count = m_layers->GetCount(), current = m_layers->GetCurrentIndex();
        SetNumberedTabs(m_window, kTabs, count);
        SelectTab(m_window, kTabs, current - 1);
        EnableItem(m_window, kAddLayer, count < kMaximumColorLayers);
        EnableItem(m_window, kDeleteLayer, count > 1);
        EnableItem(m_window, kMoveLeft, current > 1);
        EnableItem(m_window, kMoveRight, current < count);
    }

    void ShowSelectedRows() {
        for (int column = 0; column < kColumns; ++column)
            SetItemCheck(m_window, kChecks[column], Rows().IsSelected(Rows().RowOfColumn(column)));
        constexpr const char* kDot = "\u25CF";
        // With part of the table scrolled away, a dot on either side tells that selected rows lie
        // there, which the bars change as well.
        const auto [isLeft, isRight] = Rows().FindHiddenSelection();
        SetItemTextIfChanged(m_window, kMoreOnLeft, isLeft ? kDot : "");
        SetItemTextIfChanged(m_window, kMoreOnRight, isRight ? kDot : "");
    }

    void ShowWheel() {
        const FormView& view = View();
        InvalidateItem(m_window, kWheel);
        SetItemTextIfChanged(m_window, kZoom, kZooms[view.zoom].name);
        // Switching off the buttons at both ends is what keeps the zoom within `kZooms`, since
        // ChangeView() steps it without a test of its own.
        EnableItem(m_window, kZoomOut, view.zoom > 0);
        EnableItem(m_window, kZoomIn, view.zoom + 1 < static_cast<int>(std::size(kZooms)));
        SetButtonImageIfChanged(
            m_window, kLinkComponents,
            LoadBitmap(view.linksComponents ? kLinkedPicture : kUnlinkedPicture));
    }

    void RedrawPatches() {
        // ShowValues() doesn't redraw the patches, so whatever moves rows to other columns has to
        // do it through here.
        for (const int patch : kPatches) InvalidateItem(m_window, patch);
    }

    // After a change of what is looked at, not of the correction.
    void ShowOtherView() {
        RedrawPatches();
        ShowControls();
    }

    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        const int control = item.CtlID;
        const auto bar = std::ranges::find(kBars, control, &StepBar::item);
        if (control == kWheel) {
            DrawColorWheel(item.hDC, item.rcItem, TableRow(Rows().Current()), CurrentRange(),
                           kZooms[View().zoom].scale);
        } else if (const auto column = FindControl(kPatches, control)) {
            DrawRangePatch(item.hDC, item.rcItem, RangeOfColumn(*column), true);
        } else if (const auto component = FindControl(kComponents, control)) {
            // Components are the same six colours in both forms, hence the fixed form here, while
            // the columns use TableForm().
            DrawRangePatch(item.hDC, item.rcItem, RangeOfRow(kSixColors, *component));
        } else if (bar != std::end(kBars)) {
            DrawStepBar(item.hDC, item.rcItem, CurrentRange(), bar->what);
        } else {
            return ToolDialog::OnDrawItem(item);
        }
        return true;
    }

    void OnPreviewUpdate(bool isMoving) override {
        // The preview is calculated from the frame, so the layers are written there first. The
        // list is missing while a cancelled edit is being restored.
        if (m_layers) m_layers->SaveLayers();
        if (!isMoving) DrawFrameOverlay();
        ToolDialog::OnPreviewUpdate(isMoving);
    }

    // --- Buttons and keys -------------------------------------------------------------------

    bool OnToolCommand(int control, int notification) override {
        // Both mask choices see a command first and tell whether it was theirs; what remains is
        // matched with layers, view, columns and single controls in turn.
        if (m_masks.HandleCommand(control, notification)) return true;
        if (m_redEyes.HandleCommand(control, notification)) return true;
        if (ChangeLayers(control) || ChangeView(control)) return true;
        if (const auto column = FindControl(kPatches, control)) {
            ShowRowPresetMenu(*column);
            return true;
        }
        if (const auto column = FindControl(kChecks, control)) {
            ClickCheck(*column);
            return true;
        }
        switch (control) {
            case kSixForm:
            case kTwelveForm:
                ChooseForm(control == kSixForm ? kSixColors : kTwelveColors);
                return true;
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            case kAutoSaturation:
                Change([&] {
                    // By now the box already shows its new state, which decides whether the values
                    // are computed or taken away.
                    ComputeAutoSaturation(CurrentFrame(), IsItemChecked(m_window, kAutoSaturation));
                });
                return true;
            case kFoldTable:
            case kTableLabel:
                // Folding is a setting of the window and no edit: it takes no undo point and
                // leaves the table as it is.
                WritableGeneralSettings().internalShowCM6ETs = !gGeneralSettings.internalShowCM6ETs;
                ArrangeControls();
                return true;
            case kRaiseValueCommand:
                StepFocusedField(1);
                return true;
            case kLowerValueCommand:
                StepFocusedField(-1);
                return true;
            default:
                return false;
        }
    }

    // Nothing here touches the correction, so there is neither an undo point nor a new preview.
    // Returning false lets OnToolCommand() go on looking.
    bool ChangeView(int control) {
        FormView& view = View();
        switch (control) {
            case kScrollLeft:
                view.rows.Scroll(-1);
                break;
            case kScrollRight:
                view.rows.Scroll(1);
                break;
            case kSelectAllCommand:
                view.rows.SelectAll();
                break;
            case kZoomOut:
                --view.zoom;
                break;
            case kZoomIn:
                ++view.zoom;
                break;
            case kLinkComponents:
                view.linksComponents = !view.linksComponents;
                break;
            default:
                return false;
        }
        ShowOtherView();
        return true;
    }

    void ChooseForm(SelectiveKind form) {
        // Each form has a table of its own in the frame, so switching converts nothing and the
        // values of the other form are still there on return. The new form is noticed by
        // ShowValues().
        if (TableForm() != form) Change([&] { CurrentFrame().selectiveKind = form; });
    }

    void StepFocusedField(int step) {
        const auto field = FindControl(kFields, GetDlgCtrlID(GetFocus()));
        if (!field) return;
        TakeUndoPoint();
        // Field 13 is column 2, component 1; the column still has to be turned into a row, since
        // the table may be scrolled.
        const int row = Rows().RowOfColumn(*field / kColorComponents);
        int16_t& value = TableRow(row)[*field % kColorComponents];
        // The sum is an int, so a step can't overflow the 16 bits of the cell before
        // ToPercentage() limits it.
        value = ToPercentage(value + step);
        Changed();
        // Selects the new number again, so that the next step or typed digit replaces it.
        FocusItemAndSelect(m_window, kFields[*field]);
    }

    // In a field too: the numbers are short, and the colours are what is selected here.
    bool OnKey(const KeyInput& key) override {
        return key.IsPress('A') && key.keys & MK_CONTROL && ChangeView(kSelectAllCommand);
    }

    // --- Which colours are changed ----------------------------------------------------------

    void ChooseRow(int row, bool adds) {
        RowChoice& rows = Rows();
        // Nothing to do if the row is already current and either stands alone or is merely to be
        // added. If several rows are selected, a plain choice of the current one goes on and drops
        // the others.
        if (row == rows.Current() && (rows.CountSelected() < 2 || adds)) return;
        if (adds) {
            rows.Add(row);
        } else {
            rows.SelectOnly(row);
        }
        ShowValues();
    }

    void OnFieldFocused(int edit) override {
        // Called for fields of the table only, as the result of the search is used without a test.
        const int row = Rows().RowOfColumn(*FindControl(kFields, edit) / kColorComponents);
        const bool isPressed = IsKeyDown(VK_LBUTTON);
        // After a click on the preview, or when the window comes back to the front, the focus moves
        // by itself: what is selected stays.
        if (row == Rows().Current() && !isPressed) return;
        // Shift and Tab go back to the field before; Shift and a click add a colour.
        ChooseRow(row, isPressed && IsKeyDown(VK_SHIFT));
    }

    // With Shift one row is added or removed and the rest stay; without it the row becomes the
    // only one. ShowValues() then sets all boxes from the selection, because a plain click also
    // has to clear those of other rows.
    void ClickCheck(int column) {
        const int row = Rows().RowOfColumn(column);
        if (IsKeyDown(VK_SHIFT)) {
            Rows().Toggle(row);
        } else {
            Rows().SelectOnly(row);
            FocusColumn(column);
        }
        ShowValues();
    }

    void FocusColumn(int column) { FocusItemAndSelect(m_window, FieldAt(column, 0)); }

    // --- The mouse on the preview -----------------------------------------------------------

    int PreviewCursor() override {
        return m_masks.ChangesMask() ? m_masks.Cursor() : kPipetteCursor;
    }

    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (!mouse.IsLeftPress()) return false;
        if (m_masks.ChangesMask()) {
            // Must come before the first stroke, because masks are stored while they are drawn and
            // the undo point keeps a backup of them.
            TakeUndoPoint();
            m_masks.DrawPressed(false);
            return false;
        }
        PickRow(mouse.point, (mouse.keys & MK_SHIFT) != 0);
        return true;
    }

    // The row of the colour that the current layer gets under the mouse.
    void PickRow(POINT point, bool adds) {
        const auto base = MeasurePreviewBase(point, 0);
        if (!base) return;
        m_layers->SaveLayers();
        FrameSettings earlier = CurrentFrame();
        // Switches off the current layer and all after it, in a copy of the frame. With layer 3
        // current, the entries from index 2 on are off and layers 1 and 2 still act.
        for (int layer = m_layers->GetCurrentIndex(); layer <= kMaximumColorLayers; ++layer) {
            earlier.colorLayers[layer - 1].enabled = 0;
        }
        const int row = RowOfHue(TableForm(), HueOf(EvaluateFrame(earlier, *base, point)));
        ChooseRow(row, adds);
        // Has to happen before ColumnOfRow() is used below, which gives no column for a row out of
        // sight.
        Rows().BringIntoView(row);
        ShowOtherView();
        FocusColumn(*Rows().ColumnOfRow(row));
    }

    // --- The mouse on the wheel and the bars ------------------------------------------------

    bool OnMouse(const MouseInput& mouse) override {
        if (m_masks.HandleMouse(mouse) || m_redEyes.HandleMouse(mouse)) return true;
        const bool isOnWheel = mouse.control == GetDlgItem(m_window, kWheel);
        // A press starts something new on the wheel or on a bar; everything after this line
        // concerns a drag on the wheel that is already going on.
        if (mouse.IsLeftPress()) return isOnWheel ? PressWheel(mouse) : PressBar(mouse);
        if (!m_drag || mouse.isRightButton || !isOnWheel) return false;
        if (mouse.kind == MouseInput::Move && mouse.keys & MK_LBUTTON) {
            // Writes the new values straight into the row of the current colour; other selected
            // rows aren't changed by the wheel.
            m_drag->MoveTo(mouse.point, TableRow(Rows().Current()));
            Changing();
        } else {
            // Ended by the release, but also by a move without the left button. Clearing the drag
            // before Changed() lets ShowValues() bring presets and masks up to date.
            m_drag.reset();
            Changed();
        }
        return false;
    }

    bool PressWheel(const MouseInput& mouse) {
        const bool isTheOtherWay = mouse.keys & MK_CONTROL;
        // Control turns the link button's meaning round: with the link on, only one component
        // moves, and with it off, all six do. The bool above makes any set bit count as true for
        // this comparison.
        m_drag = FindWheelDrag(mouse.point, View().linksComponents != isTheOtherWay);
        // A press that meets no handle changes nothing and so leaves no undo point.
        if (m_drag) TakeUndoPoint();
        return true;
    }

    std::optional<WheelDrag> FindWheelDrag(POINT point, bool changesAll) const {
        RECT place;
        GetItemClientRect(m_window, kWheel, &place);
        // Needs the same row and scale as OnDrawItem(), or handles would be caught elsewhere than
        // they are drawn.
        return WheelDrag::Begin(ColorWheel({place.right, place.bottom}), point,
                                TableRow(Rows().Current()), kZooms[View().zoom].scale, changesAll);
    }

    bool OnSetCursor(HWND control) override {
        const HWND wheel = GetDlgItem(m_window, kWheel);
        if (control != wheel) return false;
        // During a drag its own direction decides; otherwise a trial drag tells whether a press
        // here would catch a handle. It is thrown away, so whether it would move all components
        // doesn't matter.
        const auto drag = m_drag ? m_drag : FindWheelDrag(CursorInWindow(wheel), false);
        return drag && SetCursorShape(drag->PullsInwards() ? kInwardsCursor : kOutwardsCursor);
    }

    bool PressBar(const MouseInput& mouse) {
        for (const StepBar& bar : kBars) {
            if (mouse.control != GetDlgItem(m_window, bar.item)) continue;
            TakeUndoPoint();
            m_heldBar.Press(mouse.control, mouse.keys);
            // Stored before the first step, which is made at once; OnToolTimer() repeats it with
            // the same kind and width.
            m_step = bar.what;
            StepSelectedRows();
            return true;
        }
        return false;
    }

    void StepSelectedRows() {
        for (int row = 0; row < CountTableRows(); ++row) {
            if (!Rows().IsSelected(row)) continue;
            // Each selected row is changed relative to its own range, also when it is scrolled out
            // of sight.
            StepColorRow(TableRow(row), RangeOfRow(TableForm(), row), m_step, m_heldBar.Step());
        }
        Changing();
    }

    bool OnToolTimer(uintptr_t id) override {
        // Runs for every timer that arrives here, because pressing a key sends no mouse movement
        // that would change the cursor.
        UpdatePreviewCursor();  // it follows the keys
        if (id != kStepTimer || !m_heldBar.IsHeld()) return false;
        // Asking for the button at each tick ends the steps even if it was let go outside the bar.
        if (!IsKeyDown(VK_LBUTTON)) {
            m_heldBar.Release();
            Changed();
        } else if (!HasGivenUp() && m_heldBar.IsMouseOnIt()) {
            StepSelectedRows();
        }
        return true;
    }

    // --- Saturation by hue ------------------------------------------------------------------

    void ShowStrength() const {
        // The setting is an unsigned byte that holds a signed number: 226 means -30 and puts the
        // slider at 20. Values beyond the slider end at 0 or 100.
        const auto strength = static_cast<int8_t>(gGeneralSettings.internalAutoSatStrength);
        SetTrackbarPos(m_window, kAutoSaturationStrength,
                       std::clamp(strength + kMiddleStrength, 0, 2 * kMiddleStrength));
    }

    bool OnToolScroll(int control, int code) override {
        if (control != kAutoSaturationStrength) return false;
        if (BeginsSliding(GetDlgItem(m_window, control), code)) {
            TakeUndoPoint();
            // Measured once when sliding begins and reused for each move, so that every strength
            // starts from the same measurement and not from the result of the last one.
            m_measuredHues = MeasureHueSectorColorfulness(CurrentFrame());
        }
        const int strength = GetTrackbarPos(m_window, kAutoSaturationStrength) - kMiddleStrength;
        WritableGeneralSettings().internalAutoSatStrength = static_cast<uint8_t>(strength);
        std::optional<HueColorfulness> measured = m_measuredHues;
        // Cleared first, so that without a measurement the frame is left with no adjustment
        // instead of one for an older strength.
        CurrentFrame().globalColorValues = {};
        if (measured)
            CurrentFrame().globalColorValues = ComputeSixColorAdjustments(*measured, strength);
        // Set before either call, since ShowValues() reads it to know whether more moves will
        // follow.
        m_setsStrength = code != TB_ENDTRACK;
        m_setsStrength ? Changing() : Changed();
        return true;
    }

    // --- Layers -----------------------------------------------------------------------------

    bool ChangeLayers(int control) {
        switch (control) {
            case kAddLayer:
                // Taken before the attempt, because afterwards the list has already changed;
                // Changed() follows only if a layer was really added.
                TakeUndoPoint();
                if (m_layers->AddLayer()) Changed();
                return true;
            case kDeleteLayer:
                TakeUndoPoint();
                if (m_layers->DeleteCurrentLayer()) Changed();
                return true;
            case kMoveLeft:
                MoveLayer(-1);
                return true;
            case kMoveRight:
                MoveLayer(1);
                return true;
            default:
                return false;
        }
    }

    void MoveLayer(int step) {
        TakeUndoPoint();
        const int before = m_layers->GetCurrentIndex();
        const bool moved = step < 0 ? m_layers->MoveCurrentLeft() : m_layers->MoveCurrentRight();
        const RECT shown = ShownImageRect(gFrameSource.preview);
        // The shown part moved to the origin: a rectangle from (20, 10) to (320, 210) becomes 300
        // by 200.
        const RECT image{0, 0, shown.right - shown.left, shown.bottom - shown.top};
        // A new preview is calculated only if the swapped order makes a difference within the
        // picture. Otherwise it is enough to save the order and show the tabs again.
        if (moved && m_layers->SwapNeedsRefresh(before, before + step, image)) {
            Changed();
        } else {
            m_layers->SaveLayers();
            ShowValues();
        }
    }

    bool OnTabChosen(int, int tab) override {
        m_layers->SelectLayer(tab + 1);
        // Puts the chosen layer into the frame, where the table and the mask name are read; the
        // overlay after it needs the new mask name.
        m_layers->SaveLayers();
        DrawFrameOverlay();
        ShowOtherView();
        return true;
    }

    // --- Presets ----------------------------------------------------------------------------

    ChangeTable ChangeAtOnce() {
        // Runs the change within the call, as the presets require: what they pass refers to a
        // table that is gone afterwards.
        return [this](const std::function<void()>& change) { Change(change); };
    }

    void ShowRowPresetMenu(int column) {
        ChooseFromPresetMenu(m_window, kPatches[column],
                             DescribeRowPresets(Rows().RowOfColumn(column), ChangeAtOnce()),
                             {.remove = kDeletePresetText, .save = kSavePresetText});
    }

    void ImportPresets() {
        const ResourceFile file = ChoosePresetStore(m_window);
        if (file.IsOpen() && !ImportColorPresets(file, gPreferenceFile, TableForm()))
            ShowError(TextWithWriteObstacle(kPresetsNotSavedText, gPreferenceFile.Path()));
    }

    // --- Masks and red eyes -----------------------------------------------------------------

    void AttachMasks() {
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
    }

    void AttachRedEyes() {
        m_redEyes.Attach(
            m_window, kRedEyes, kRedEyeTool,
            {.type = kRedEyeType,
             .name = [] { return LoadText(CurrentFrame().redEyeName); },
             .setName = [](const std::string& name) { StoreText(CurrentFrame().redEyeName, name); },
             .tool = &WritableGeneralSettings().internalRedEyeMaskMode,
             .beforeChange = [this] { TakeUndoPoint(); },
             .changed =
                 [this] {
                     // Done before Changed(), so that the preview isn't calculated with retouching
                     // that no longer exists.
                     ForgetMissingRetouching(gFrameList);
                     Changed();
                 },
             .masksInUse = OtherRedEyes});
    }

    // Those that other layers, frames and corrections use.
    RecordsInUse OtherMasks() {
        // The frame is copied next and must hold the present layers, or a mask just chosen for
        // another layer would be missed.
        m_layers->SaveLayers();
        FrameSettings frame = CurrentFrame();
        const auto current = static_cast<size_t>(m_layers->GetCurrentIndex()) - 1;
        // The current frame is left out of the search and added by hand without the current
        // layer's mask. A mask that this layer alone uses is thus not reported, but one that it
        // shares with another layer is.
        frame.colorLayers[current].maskName = {};
        RecordsInUse masks = FindMasksInUse(kAllUses & ~kCurrentFrame);
        std::ranges::copy(ListMasksOfFrame(frame), std::back_inserter(masks.ids));
        return masks;
    }

    // Marks that other frames of the picture use, and jobs.
    static RecordsInUse OtherRedEyes() {
        RecordsInUse marks;
        // The result says whether some uses couldn't be read, which is kept beside the marks that
        // were found. A mark used several times is listed as often.
        marks.unreadable = VisitUses(kOtherFrames | kSavedJobs, [&](const Use& use) {
            const std::string name = use.frame ? LoadText(use.frame->redEyeName) : "";
            if (const auto id = FindMaskIdByName(kRedEyeType, name)) marks.ids.push_back(*id);
        });
        return marks;
    }

    // Empty until InitTool() and again while a cancelled edit is being restored.
    std::optional<SelectiveColorLayerList> m_layers;
    // The form that the controls are laid out for; a difference from TableForm() makes
    // ShowValues() call ShowForm().
    int32_t m_shownForm = 0;
    LayoutTable m_places;
    PresetBox m_presets;
    MaskChoice m_masks;
    MaskChoice m_redEyes;

    // Has a value just as long as a handle is being dragged.
    std::optional<WheelDrag> m_drag;
    HeldStepBar m_heldBar;
    ColorStep m_step = ColorStep::kHue;  // what the held bar changes
    bool m_setsStrength = false;         // the slider is being moved
    // From the start of the latest slide; it is valid for the picture as it was then.
    std::optional<HueColorfulness> m_measuredHues;

    std::optional<State> m_saved;
};

}  // namespace

void RunSelectiveColorDialog(HWND owner) { SelectiveDialog(owner).RunTool(); }

}  // namespace qm
