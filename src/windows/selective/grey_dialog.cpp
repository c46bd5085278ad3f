/*
 * Lets a person set how colours become grey, either by the shares of three channels or by the
 * darkness of six colours, one tab for each. The values live in settings shared by all grey
 * frames, so the dialog keeps its own copy for cancelling. Mouse presses on the bars take an undo
 * point, then edit the settings through Changing() while the button is held and Changed() at the
 * end. ShowValues() brings the controls in line with the settings, and rearranges them when the
 * mode differs from the one shown last. A click on the preview only marks the value that its
 * colour belongs to.
 */
#include "windows/selective/grey_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <utility>

#include "dialogs/grey_conversion.h"
#include "engine/base/alerts.h"
#include "engine/base/text/number_text.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/selective/color_ranges.h"
#include "engine/selective/grey_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/control_sets.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/selective/held_step_bar.h"
#include "windows/selective/range_drawing.h"

namespace qm {
using namespace dialogs::grey_conversion;
namespace {

enum Text {
    kWeightsTabText = 330,
    kSixColorsTabText = 331,
    kSavePresetText = 422,
    kDeletePresetText = 423,
    kAskForWhiteFilterText = 424,
    kPresetNameText = 712,
    kPresetQuestionText = 725,
};

constexpr int kChannels = 3;
// The order is that of `weights` in the settings: a position here is the channel's index there.
constexpr int kWeights[] = {kRedWeight, kGreenWeight, kBlueWeight};
// Both lists have the order of the rows of the six-colour form, because a position found here is
// used directly as a row and as the index of a darkness.
constexpr int kBars[] = {kRedBar, kGreenBar, kBlueBar, kCyanBar, kMagentaBar, kYellowBar};
constexpr int kDarkness[] = {kRedDarkness,  kGreenDarkness,   kBlueDarkness,
                             kCyanDarkness, kMagentaDarkness, kYellowDarkness};

class GreyDialog : public ToolDialog {
 public:
    explicit GreyDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kGreyConversion) {}

 private:
    static GreyConversionSettings& Settings() { return WritableGreyConversionSettings(); }
    static bool UsesWeights() { return Settings().mode == kWeightedGrey; }

    // --- Opening and closing ----------------------------------------------------------------

    void InitTool() override {
        // Other modes have no tab.
        if (!UsesWeights()) Settings().mode = kSixColorGrey;
        // The order gives the tabs their numbers: 0 is the weights and 1 the six colours, as
        // ShowMode() and OnTabChosen() expect.
        for (const int text : {kWeightsTabText, kSixColorsTabText})
            AddTab(m_window, kTabs, LoadString(text));
        // Taken while no row is hidden yet, so that ShowMode() can return to the full layout
        // before it hides the rows of the other mode.
        m_places = LayoutTable::OfVisibleChildren(m_window);
        m_presets.Attach(m_window, kPresets, DescribePresets(),
                         {.remove = kDeletePresetText, .save = kSavePresetText});
        UpdateToolPreview();
    }

    PresetSource DescribePresets() {
        return {
            .type = kGreyPresetType,
            .size = sizeof(GreyConversionSettings),
            .lowestId = 1,
            .firstOwnId = 128,
            .proposedName = kPresetNameText,
            .nameQuestion = kPresetQuestionText,
            .isCurrent =
                [](std::span<const uint8_t> record) { return IsGreyPreset(record, Settings()); },
            .apply =
                [this](std::span<const uint8_t> record) {
                    // Comes before the record is applied, so that undoing leads back to the values
                    // from before the preset.
                    TakeUndoPoint();
                    if (ApplyGreyPreset(record, Settings())) Changed();
                },
            .record = [] { return MakePresetRecord(Settings()); }};
    }

    // The whole of the settings is copied, both the weights and the six-colour table, whichever
    // tab is open.
    void SaveForCancel() override { m_saved = Settings(); }
    void RestoreForCancel() override { Settings() = m_saved; }

    // Resets just the values of the open tab; those of the other mode stay as they are.
    void ResetValues() override {
        const GreyConversionSettings defaults;
        if (UsesWeights()) {
            Settings().weights = defaults.weights;
        } else {
            Settings().sixColorTable = defaults.sixColorTable;
        }
    }

    bool CanClose(bool) override {
        // Otherwise the preview would go on showing the picture in colour after the dialog has
        // gone.
        if (m_showsColor) ShowColor(false);
        return true;
    }

    // --- What is seen -----------------------------------------------------------------------

    void ShowValues() override {
        // The layout is redone only when the mode has changed, be it by a tab, a preset or a
        // cancelled edit.
        if (m_shownMode != Settings().mode) ShowMode();
        for (int channel = 0; channel < kChannels; ++channel) {
            SetItemTextIfChanged(m_window, kWeights[channel],
                                 Marked(channel, FormatDecimal(Settings().weights[channel], 2)));
        }
        for (int color = 0; color < kColorComponents; ++color) {
            SetItemTextIfChanged(m_window, kDarkness[color],
                                 Marked(color, std::to_string(GetGreyDarkness(Settings(), color))));
        }
        InvalidateItem(m_window, kWeightBar);
        // While a boundary or a bar is held the values keep changing, so the search for a matching
        // preset waits until it is let go.
        if (!m_boundary && !m_heldBar.IsHeld()) m_presets.ShowCurrent();
    }

    // The value that belongs to the colour picked last stands between marks.
    std::string Marked(int color, const std::string& value) const {
        return color == m_picked ? "\u25B8 " + value + " \u25C2" : value;
    }

    void ShowMode() {
        m_shownMode = Settings().mode;
        SelectTab(m_window, kTabs, UsesWeights() ? 0 : 1);
        // Brings back the rows that the other mode had hidden; without it both sets would end up
        // hidden after a change of tab.
        m_places.Reset();
        if (UsesWeights()) {
            m_places.HideRow(kBars);
            m_places.HideRow(kDarkness);
        } else {
            m_places.HideRow({kWeightBar});
            m_places.HideRow(kWeights);
        }
        m_places.Apply(m_window);
        FitDialogHeight(m_window);
    }

    bool OnTabChosen(int, int tab) override {
        // The mark is a channel on one tab and a colour on the other, so an index from the old tab
        // would mark an unrelated value on the new one.
        m_picked = -1;
        return Change([&] { Settings().mode = tab == 0 ? kWeightedGrey : kSixColorGrey; });
    }

    bool OnToolCommand(int control, int notification) override {
        switch (control) {
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            case kShowColor:
                ShowColor(IsItemChecked(m_window, kShowColor));
                return true;
            default:
                return false;
        }
    }

    // The settings hold for all grey frames.
    void OnPreviewUpdate(bool isMoving) override {
        // Done even while the picture is shown in colour, where the drawing below is left out.
        PrepareGreyConversion();
        if (m_showsColor) return;
        if (isMoving) {
            ToolDialog::OnPreviewUpdate(true);
        } else if (HasPreview()) {
            RefreshPreviewFromStore();
        }
    }

    // The current frame in its colours, to see which one becomes which grey.
    void ShowColor(bool shows) {
        // Stored before any update, because OnPreviewUpdate() draws nothing while it is set.
        m_showsColor = shows;
        if (!shows) return UpdateToolPreview();
        // A copy, so that the frame itself keeps its kind, its layers and its colour values.
        FrameSettings colored = CurrentFrame();
        colored.imageKind = kColorImageKind;
        colored.colorLayers = {};
        colored.globalColorValues = {};
        if (HasPreview()) UpdatePreview(colored);
    }

    // --- The bar with the shares of the channels --------------------------------------------

    // The boundary under a point of the bar, in its pixels.
    std::optional<GreyBoundary> BoundaryAt(int x) const {
        const auto [redEnd, greenEnd] = BoundaryPlaces();
        constexpr int kReach = 4;  // units of templates
        const int reach = UnitsToPixels(m_window, kReach);
        if (std::abs(x - greenEnd) <= reach) return GreyBoundary::kGreenBlue;
        if (std::abs(x - redEnd) <= reach) return GreyBoundary::kRedGreen;
        return {};
    }
    std::array<int, 2> BoundaryPlaces() const {
        const auto& weights = Settings().weights;
        const auto place = [width = BarWidth()](double share) {
            return static_cast<int>(std::lround(share * width));
        };
        // Boundaries are running sums of the shares: weights of 0.3 and 0.59 on a bar of 200
        // pixels put them at 60 and 178. Blue fills the rest.
        return {place(weights[0]), place(weights[0] + weights[1])};
    }
    int BarWidth() const {
        RECT bar;
        GetItemClientRect(m_window, kWeightBar, &bar);
        // At least 1, because DragBoundary() divides by it.
        return std::max(bar.right, 1);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (mouse.control == GetDlgItem(m_window, kWeightBar)) return DragBoundary(mouse);
        return mouse.IsLeftPress() && PressColorBar(mouse);
    }

    bool DragBoundary(const MouseInput& mouse) {
        // A press on the bar away from both boundaries is used up too, but starts no drag and
        // takes no undo point.
        if (mouse.IsLeftPress()) {
            m_boundary = BoundaryAt(mouse.point.x);
            if (m_boundary) TakeUndoPoint();
            return true;
        }
        if (!m_boundary || mouse.isRightButton) return false;
        if (mouse.kind == MouseInput::Move && mouse.keys & MK_LBUTTON) {
            // The place becomes a share of the whole bar: pixel 50 of 200 is 0.25.
            MoveGreyBoundary(Settings(), *m_boundary, double(mouse.point.x) / BarWidth());
            Changing();
        } else {
            // Any other input ends the drag, also a move without the left button, so a missed
            // release can't leave it going. The boundary is cleared before Changed() because
            // ShowValues() skips the presets while one is held.
            m_boundary.reset();
            Changed();
        }
        return false;
    }

    bool OnSetCursor(HWND control) override {
        const HWND bar = GetDlgItem(m_window, kWeightBar);
        if (control != bar) return false;
        // A boundary that is being dragged keeps the cursor even when the mouse has run ahead of
        // it.
        return (m_boundary || BoundaryAt(CursorInWindow(bar).x)) && SetCursorShape(IDC_SIZEWE);
    }

    void DrawWeightBar(HDC dc, const RECT& place) const {
        constexpr double kStrength = 0.8;
        const auto [redEnd, greenEnd] = BoundaryPlaces();
        // Four ends make three stretches; channel 1 reaches from `redEnd` to `greenEnd`.
        const std::array<int, kChannels + 1> ends{0, redEnd, greenEnd, BarWidth()};
        for (int channel = 0; channel < kChannels; ++channel) {
            FillRect(dc, {ends[channel], place.top, ends[channel + 1], place.bottom},
                     SolidBrush(GetRangeColor(RangeOfRow(kSixColors, channel), kStrength)));
        }
    }

    // --- The bars of six colours ------------------------------------------------------------

    bool PressColorBar(const MouseInput& mouse) {
        const auto color = FindControl(kBars, GetDlgCtrlID(mouse.control));
        if (!color) return false;
        TakeUndoPoint();
        // Press() settles the direction and width of the steps, and the colour is stored next,
        // since StepColor() reads both. The first step is made at once and the others follow with
        // the timer.
        m_heldBar.Press(mouse.control, mouse.keys);
        m_heldColor = *color;
        StepColor();
        return true;
    }

    void StepColor() {
        StepGreyDarkness(Settings(), m_heldColor, m_heldBar.Step());
        Changing();
    }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kStepTimer || !m_heldBar.IsHeld()) return false;
        // The key is asked for at each tick, so letting go is noticed even when the mouse has left
        // the bar.
        if (!IsKeyDown(VK_LBUTTON)) {
            m_heldBar.Release();
            // Follows Release(), so that the bar no longer counts as held when the presets are
            // compared.
            Changed();
        } else if (!HasGivenUp() && m_heldBar.IsMouseOnIt()) {
            // Steps pause while the mouse is off the pressed half and go on when it returns.
            StepColor();
        }
        return true;
    }

    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        if (item.CtlID == kWeightBar) {
            DrawWeightBar(item.hDC, item.rcItem);
        } else if (const auto color = FindControl(kBars, item.CtlID)) {
            DrawStepBar(item.hDC, item.rcItem, RangeOfRow(kSixColors, *color),
                        ColorStep::kLightness);
        } else {
            return ToolDialog::OnDrawItem(item);
        }
        return true;
    }

    // --- Picking ----------------------------------------------------------------------------

    int PreviewCursor() override { return kPipetteCursor; }

    // Red, green and blue have a third of the circle each, with their own hue in its middle.
    static int ChannelOfHue(int hue) {
        constexpr int kThird = 360 / kChannels;
        // Half a third is added so that the ranges centre on 0, 120 and 240: hue 350 gives 410 /
        // 120 = 3, which wraps to 0 for red, and hue 100 gives 160 / 120 = 1 for green.
        return (hue + kThird / 2) / kThird % kChannels;
    }

    // Marks the value that a colour of the picture belongs to.
    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (mouse.kind != MouseInput::Press || mouse.isRightButton) return false;
        const auto color = MeasurePreviewBase(mouse.point, 0);
        if (!color) return false;
        const int hue = HueOf(*color);
        // The same member holds a channel or a row, depending on the mode. No setting changes, so
        // there is no undo point and no new preview, just new texts.
        m_picked = UsesWeights() ? ChannelOfHue(hue) : RowOfHue(kSixColors, hue);
        ShowValues();
        return true;
    }

    GreyConversionSettings m_saved;
    LayoutTable m_places;
    PresetBox m_presets;
    int32_t m_shownMode = 0;
    bool m_showsColor = false;
    int m_picked = -1;  // channel or colour
    // Has a value just as long as a boundary is being dragged.
    std::optional<GreyBoundary> m_boundary;
    HeldStepBar m_heldBar;
    int m_heldColor = 0;
};

// Colours are mixed only where grey isn't made from a single channel.
bool ChooseWhiteFilter(HWND owner) {
    GeneralSettings& settings = WritableGeneralSettings();
    // Without a special filter there is nothing to ask, and the dialog opens directly. Answering
    // anything but yes leaves the settings alone and keeps it closed.
    if (settings.specialColourFilter == 0) return true;
    if (ShowAlert(owner, kNoteTitle, kAskForWhiteFilterText, AlertButtons::YesNo) != kAlertYes)
        return false;
    settings.specialColourFilter = 0;
    // A preview that was read in grey has no colours to mix.
    if (std::exchange(settings.specialPrescanMonochrome, 0) != 0 && HasPreview()) ShowPreview();
    return true;
}

}  // namespace

void RunGreyConversionDialog(HWND owner) {
    // The open dialog is tested first, so that no question about the filter appears while another
    // tool is in use.
    if (gToolDialogOpen || !ChooseWhiteFilter(owner)) return;
    // The mixture is no part of the frame, which is stored every few seconds.
    if (GreyDialog(owner).RunTool()) SaveGeneralPreferences(HostPreferenceContext());
}

}  // namespace qm
