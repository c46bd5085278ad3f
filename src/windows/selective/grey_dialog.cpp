#include "windows/selective/grey_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/grey_conversion.h"
#include "engine/base/alerts.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/number_text.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/selective/color_ranges.h"
#include "engine/selective/grey_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/selective/range_drawing.h"

namespace qm {
using namespace dialogs::grey_conversion;
namespace {

class GreyDialog : public ToolDialog {
 public:
    explicit GreyDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kGreyConversion) {}

 private:
    static constexpr int kChannels = 3;
    static constexpr unsigned kStepInterval = 70;   // ms
    static constexpr int kMargin = 10, kReach = 4;  // template units

    static GreyConversionSettings& Settings() { return WritableGreyConversionSettings(); }
    static bool UsesWeights() { return Settings().mode == kWeightedGrey; }

    // --- The dialog -------------------------------------------------------------------------

    void InitTool() override {
        if (!UsesWeights()) Settings().mode = kSixColorGrey;
        constexpr int kFactors = 330, kMatrix = 331;
        for (int text : {kFactors, kMatrix}) AddTab(m_window, kTabs, LoadString(text));
        m_places = LayoutTable::OfVisibleChildren(m_window);
        m_places.CollectControlRects(m_window);
        constexpr int kDelete = 423, kSave = 422, kName = 712, kNameQuestion = 725;
        m_presets.Attach(
            m_window, kPresets,
            {.type = kGreyPresetType,
             .size = sizeof(GreyConversionSettings),
             .lowestId = 1,
             .firstOwnId = 128,
             .proposedName = kName,
             .nameQuestion = kNameQuestion,
             .isCurrent =
                 [](std::span<const uint8_t> record) { return IsGreyPreset(record, Settings()); },
             .apply =
                 [this](std::span<const uint8_t> record) {
                     TakeUndoPoint();
                     if (ApplyGreyPreset(record, Settings())) Changed();
                 },
             .record =
                 [] {
                     const auto bytes = RecordBytes(Settings());
                     return std::vector(bytes.begin(), bytes.end());
                 }},
            {kDelete, kSave});
        UpdateToolPreview(false);
    }

    void ShowValues() override {
        if (m_shownMode != Settings().mode) ShowMode();
        for (int channel = 0; channel < kChannels; ++channel) {
            SetItemTextIfChanged(m_window, kFirstWeight + channel,
                                 Marked(channel, FormatDecimal(Settings().weights[channel], 2)));
        }
        for (int color = 0; color < kColorComponents; ++color) {
            SetItemTextIfChanged(m_window, kFirstDarkness + color,
                                 Marked(color, std::to_string(GetGreyDarkness(Settings(), color))));
        }
        InvalidateItem(m_window, kWeightBar);
        if (!IsDragging()) m_presets.ShowCurrent();
    }

    // The value that belongs to the colour picked last stands between marks.
    std::string Marked(int color, const std::string& value) const {
        return color == m_picked ? "\u25B8 " + value + " \u25C2" : value;
    }

    void ShowMode() {
        m_shownMode = Settings().mode;
        SelectTab(m_window, kTabs, UsesWeights() ? 0 : 1);
        m_places.Reset();
        if (UsesWeights()) {
            HideRow(kFirstBar, kColorComponents);
            HideRow(kFirstDarkness, kColorComponents);
        } else {
            HideRow(kWeightBar, 1);
            HideRow(kFirstWeight, kChannels);
        }
        m_places.Apply(m_window);
        FitWindowToChildren(m_window, kMargin * GetWindowScale(m_window), true);
    }

    void HideRow(int first, int count) {
        for (int item = first + 1; item < first + count; ++item) m_places.MarkHidden(item);
        m_places.Collapse(first);
    }

    bool OnTabChosen(int, int tab) override {
        TakeUndoPoint();
        m_picked = -1;
        const bool usesWeights = tab == 0;
        Settings().mode = usesWeights ? kWeightedGrey : kSixColorGrey;
        Changed();
        return true;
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

    // --- Settings and preview ---------------------------------------------------------------

    void SaveForCancel() override { m_saved = Settings(); }
    void RestoreForCancel() override { Settings() = m_saved; }

    void ResetValues() override {
        const GreyConversionSettings defaults;
        if (UsesWeights()) {
            Settings().weights = defaults.weights;
        } else {
            Settings().sixColorTable = defaults.sixColorTable;
        }
    }

    // The settings hold for all grey frames.
    void UpdateToolPreview(bool isMoving) override {
        PrepareGreyConversion();
        if (m_showsColor) return;
        if (isMoving) {
            ToolDialog::UpdateToolPreview(true);
        } else if (HasPreview()) {
            RefreshPreviewFromStore();
        }
    }

    // The current frame in its colours, to see which one becomes which grey.
    void ShowColor(bool shows) {
        m_showsColor = shows;
        if (!shows) return UpdateToolPreview(false);
        FrameSettings colored = CurrentFrame();
        colored.imageKind = kColorImageKind;
        colored.colorLayers = {};
        colored.globalColorValues = {};
        if (HasPreview()) UpdatePreview(colored);
    }

    bool CanClose(bool) override {
        if (m_showsColor) ShowColor(false);
        return true;
    }

    // --- Bars -------------------------------------------------------------------------------

    bool IsDragging() const { return m_boundary || m_pressedColor >= 0; }

    // The boundary under a point of the bar, in its pixels.
    std::optional<GreyBoundary> BoundaryAt(int x) const {
        const auto [redEnd, greenEnd] = BoundaryPlaces();
        const int reach = kReach * GetWindowScale(m_window);
        if (std::abs(x - greenEnd) <= reach) return GreyBoundary::kGreenBlue;
        if (std::abs(x - redEnd) <= reach) return GreyBoundary::kRedGreen;
        return {};
    }
    std::array<int, 2> BoundaryPlaces() const {
        const auto& weights = Settings().weights;
        const auto place = [width = BarWidth()](double share) {
            return static_cast<int>(std::lround(share * width));
        };
        return {place(weights[0]), place(weights[0] + weights[1])};
    }
    int BarWidth() const {
        RECT bar;
        GetItemClientRect(m_window, kWeightBar, &bar);
        return std::max(bar.right, 1);
    }

    bool OnMouse(const MouseInput& mouse) override {
        const bool isOnBar = mouse.control == GetDlgItem(m_window, kWeightBar);
        if (mouse.IsLeftPress() && isOnBar) {
            m_boundary = BoundaryAt(mouse.point.x);
            if (m_boundary) TakeUndoPoint();
            return true;
        }
        if (mouse.IsLeftPress()) return PressColorBar(mouse);
        if (!m_boundary || !isOnBar || mouse.isRightButton) return false;
        if (mouse.kind == MouseInput::Move && mouse.keys & MK_LBUTTON) {
            MoveGreyBoundary(Settings(), *m_boundary, double(mouse.point.x) / BarWidth());
            Changed(true);
        } else {
            m_boundary.reset();
            Changed();
        }
        return false;
    }

    bool PressColorBar(const MouseInput& mouse) {
        const int color = GetDlgCtrlID(mouse.control) - kFirstBar;
        if (GetParent(mouse.control) != m_window || color < 0 || color >= kColorComponents) {
            return false;
        }
        constexpr int kWideStep = 10;
        TakeUndoPoint();
        m_pressedColor = color;
        m_step = StepUnderMouse() * (mouse.keys & MK_SHIFT ? kWideStep : 1);
        StepColor();
        SetTimer(m_window, kStepTimer, kStepInterval);
        return true;
    }

    int StepUnderMouse() const {
        RECT bar;
        GetItemWindowRect(m_window, kFirstBar + m_pressedColor, &bar);
        return StepAt(bar, GetCursorPos());
    }

    void StepColor() {
        StepGreyDarkness(Settings(), m_pressedColor, m_step);
        Changed(true);
    }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kStepTimer || m_pressedColor < 0) return false;
        if (!IsKeyDown(VK_LBUTTON)) {
            KillTimer(m_window, kStepTimer);
            m_pressedColor = -1;
            Changed();
        } else if (!HasGivenUp() && StepUnderMouse() * m_step > 0) {
            StepColor();
        }
        return true;
    }

    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        return Draw(item) || ToolDialog::OnDrawItem(item);
    }

    bool OnSetCursor(HWND control) override {
        const HWND bar = GetDlgItem(m_window, kWeightBar);
        if (control != bar) return false;
        POINT point = GetCursorPos();
        ScreenToClient(bar, &point);
        return (m_boundary || BoundaryAt(point.x)) && SetCursorShape(IDC_SIZEWE);
    }

    bool Draw(const DRAWITEMSTRUCT& item) const {
        const int color = item.CtlID - kFirstBar;
        if (color >= 0 && color < kColorComponents) {
            DrawStepBar(item.hDC, item.rcItem, RangeOfRow(kSixColors, color),
                        ColorStep::kLightness);
            return true;
        }
        if (item.CtlID != kWeightBar) return false;
        const auto [redEnd, greenEnd] = BoundaryPlaces();
        const std::array<int, kChannels + 1> ends{0, redEnd, greenEnd, BarWidth()};
        for (size_t channel = 0; channel < kChannels; ++channel) {
            const HBRUSH brush = CreateSolidBrush(
                GetRangeColor(RangeOfRow(kSixColors, static_cast<int>(channel)), kBarStrength));
            FillRect(item.hDC,
                     {ends[channel], item.rcItem.top, ends[channel + 1], item.rcItem.bottom},
                     brush);
            DeleteObject(brush);
        }
        return true;
    }

    // --- Picking ----------------------------------------------------------------------------

    int PreviewCursor() override {
        constexpr int kPipette = 435;
        return kPipette;
    }

    // Marks the value that a colour of the picture belongs to.
    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (mouse.kind != MouseInput::Press || mouse.isRightButton) return false;
        const auto color = MeasurePreviewBase(mouse.point, 0);
        if (!color) return false;
        const int hue = HueOf(*color);
        m_picked = UsesWeights() ? (hue + 60) / 120 % kChannels : RowOfHue(kSixColors, hue);
        ShowValues();
        return true;
    }

    static constexpr double kBarStrength = 0.8;

    GreyConversionSettings m_saved;
    LayoutTable m_places;
    PresetBox m_presets;
    int32_t m_shownMode = 0;
    bool m_showsColor = false;
    int m_picked = -1;  // channel or colour
    std::optional<GreyBoundary> m_boundary;
    int m_pressedColor = -1;
    int m_step = 0;
};

// Colours are mixed only where grey isn't made from a single channel.
bool ChooseWhiteFilter(HWND owner) {
    GeneralSettings& settings = WritableGeneralSettings();
    constexpr int kQuestion = 424;
    if (settings.specialColourFilter == 0) return true;
    if (ShowAlert(kNoteTitle, kQuestion, true, static_cast<uintptr_t>(owner.Param())) !=
        kAlertYes) {
        return false;
    }
    settings.specialColourFilter = 0;
    // A preview that was read in grey has no colours to mix.
    if (std::exchange(settings.specialPrescanMonochrome, 0) != 0 && HasPreview()) ShowPreview();
    return true;
}

}  // namespace

void RunGreyConversionDialog(HWND owner) {
    if (!gToolDialogOpen && ChooseWhiteFilter(owner)) GreyDialog(owner).RunTool();
}

}  // namespace qm
