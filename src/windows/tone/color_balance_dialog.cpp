#include "windows/tone/color_balance_dialog.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dialogs/color_balance.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/tone_points.h"
#include "engine/tone/color_balance.h"
#include "engine/tone/tone_range.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"
#include "windows/tone/curve_view.h"
#include "windows/tone/hue_circle.h"
#include "windows/tone/tone_tool.h"

namespace qm {
using namespace dialogs::color_balance;
namespace {

BalanceReach gReach;  // as it was used last; the ranges belong to the frame

class ColorBalanceDialog : public ToneTool {
 public:
    explicit ColorBalanceDialog(HWND owner)
        : ToneTool(owner, kDialog, DialogPlace::kColorBalance) {}

 private:
    struct ColorItems {
        int name;
        int slider;
        int less;
        int more;
    };
    static constexpr ColorItems kColors[] = {{kRedName, kRedSlider, kLessRed, kMoreRed},
                                             {kGreenName, kGreenSlider, kLessGreen, kMoreGreen},
                                             {kBlueName, kBlueSlider, kLessBlue, kMoreBlue}};
    struct RangeItems {
        ToneRange range;
        int button;
        int light;
        int pictureOn, pictureOff;  // of the button
        size_t point;               // of the curves, whose levels stand beside
        int values[3];
    };
    static constexpr RangeItems kRanges[] = {
        {.range = kQuarterTones,
         .button = kQuarterTonesButton,
         .light = kQuarterTonesLight,
         .pictureOn = 7027,
         .pictureOff = 7028,
         .point = 4,
         .values = {kRedQuarterTones, kGreenQuarterTones, kBlueQuarterTones}},
        {.range = kHalfTones,
         .button = kHalfTonesButton,
         .light = kHalfTonesLight,
         .pictureOn = 7029,
         .pictureOff = 7030,
         .point = 3,
         .values = {kRedHalfTones, kGreenHalfTones, kBlueHalfTones}},
        {.range = kThreeQuarterTones,
         .button = kThreeQuarterTonesButton,
         .light = kThreeQuarterTonesLight,
         .pictureOn = 7031,
         .pictureOff = 7032,
         .point = 2,
         .values = {kRedThreeQuarterTones, kGreenThreeQuarterTones, kBlueThreeQuarterTones}}};

    void InitTool() override {
        m_curves = CurveView(m_window, kCurves);
        m_circle = HueCircle(m_window, kHueCircle);
        BeginColorBalance(CurrentFrame());
        gReach.ranges = GetBalancedRanges(CurrentFrame());
        ReadAmounts();
    }
    void ReadAmounts() {
        for (int color = 0; color < 3; ++color)
            m_amounts[size_t(color)] = GetColorBalance(CurrentFrame(), color, gReach);
    }

    void ShowValues() override {
        for (size_t color = 0; color < std::size(kColors); ++color) {
            SetItemTextIfChanged(m_window, kColors[color].name,
                                 ShortNameOf(static_cast<ToneBlockIndex>(kRedTone + color)));
            SetTrackbarPos(m_window, kColors[color].slider, m_amounts[color] + kMostBalance);
        }
        for (const RangeItems& items : kRanges) ShowRange(items);
        constexpr int kAllOn = 7035, kAllOff = 7036;  // pictures
        SetButtonImageIfChanged(m_window, kAllTonesButton,
                                LoadBitmap(gReach.ranges == kAllTones ? kAllOn : kAllOff));
        DrawStrength();
        m_circle.Draw(m_amounts);
        m_curves.Draw(CurveView::Detail::kCurves);
    }
    void ShowRange(const RangeItems& items) const {
        constexpr int kLightOn = 7020, kLightOff = 7021;  // pictures
        const bool isOn = gReach.ranges & items.range;
        SetButtonImageIfChanged(m_window, items.button,
                                LoadBitmap(isOn ? items.pictureOn : items.pictureOff));
        SetButtonImageIfChanged(m_window, items.light, LoadBitmap(isOn ? kLightOn : kLightOff));
        for (size_t color = 0; color < std::size(items.values); ++color) {
            const int level = CurrentFrame().toneBlocks[kRedTone + color].outputs[items.point];
            SetItemIntIfChanged(m_window, items.values[color], LevelOrInk(level));
        }
    }

    // --- Changes ----------------------------------------------------------------------------

    void SetAmount(size_t color, int amount) {
        m_amounts[color] = std::clamp(amount, -kMostBalance, kMostBalance);
        SetColorBalance(CurrentFrame(), static_cast<int>(color), m_amounts[color], gReach);
        FrameChanged();
    }
    void SetAmounts(const BalanceAmounts& amounts) {
        for (size_t color = 0; color < amounts.size(); ++color) SetAmount(color, amounts[color]);
    }

    // Ranges that join those at hand get their balance.
    void SelectRanges(uint8_t ranges) {
        const bool joins = (gReach.ranges & ranges) != 0;
        gReach.ranges = ranges;
        if (joins) {
            SetAmounts(m_amounts);
        } else {
            ShareColorBalance(CurrentFrame(), ranges);
            ReadAmounts();
            FrameChanged();
        }
        Changed();
    }
    // The frame knows its balance at any moment, as Undo and the automatic saving need it.
    static void FrameChanged() {
        EndColorBalance(CurrentFrame(), gReach.ranges);
        AverageChannelTones(CurrentFrame());
    }
    void ClickRange(ToneRange range) {
        TakeUndoPoint();
        if (m_clicks.IsSecond(range)) return SelectRanges(kAllTones);
        if (!IsKeyDown(VK_SHIFT)) return SelectRanges(range);
        // One of them stays.
        const auto ranges = static_cast<uint8_t>(gReach.ranges ^ range);
        if (ranges != 0) SelectRanges(ranges);
    }

    bool OnToolScroll(int control, int code) override {
        const auto* const items = std::ranges::find(kColors, control, &ColorItems::slider);
        if (items == std::end(kColors)) return false;
        if (BeginsSliding(GetDlgItem(m_window, control), code)) TakeUndoPoint();
        SetAmount(size_t(items - kColors), GetTrackbarPos(m_window, control) - kMostBalance);
        code != TB_ENDTRACK ? Changing() : Changed();
        return true;
    }

    bool OnToolCommand(int control, int) override {
        if (control == kAllTonesButton) {
            TakeUndoPoint();
            SelectRanges(kAllTones);
            return true;
        }
        for (const RangeItems& items : kRanges) {
            if (control != items.button && control != items.light) continue;
            ClickRange(items.range);
            return true;
        }
        return PressArrow(control);  // with a key
    }
    bool PressArrow(int control) {
        for (size_t color = 0; color < std::size(kColors); ++color) {
            const bool isLess = control == kColors[color].less;
            if (!isLess && control != kColors[color].more) continue;
            StepWhileHeld(color, isLess ? -1 : 1);
            return true;
        }
        return false;
    }
    void StepWhileHeld(size_t color, int step) {
        constexpr int kStepTime = 10, kPause = 300;  // ms
        TakeUndoPoint();
        const bool keeps = RepeatWhileHeld(
            kStepTime,
            [&] {
                SetAmount(color, m_amounts[color] + step);
                ChangedInDrag();
            },
            kPause);
        if (!keeps) TakeBackChange();
        Changed();
    }

    void ResetValues() override {
        ResetColorBalance(CurrentFrame());
        gReach.ranges = kAllTones;
        ReadAmounts();
        FrameChanged();
    }

    struct State {
        BalanceAmounts amounts;
        BalanceReach reach;
        bool operator==(const State&) const = default;
    };
    ToolState PresentState() override { return ToolState(State{m_amounts, gReach}); }
    void BringBackState(const ToolState& state) override {
        const State& kept = *state.As<State>();
        m_amounts = kept.amounts;
        gReach = kept.reach;
    }

    // --- The mouse --------------------------------------------------------------------------

    bool OnSetCursor(HWND) override {
        return IsMouseOn(kHueCircle) && IsInside(PlaceOfMouse()) && SetCursorShape(kMoveCursor);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (mouse.IsLeftPress() && PressArrow(GetDlgCtrlID(mouse.control))) return true;
        if (!mouse.IsLeft(MouseInput::Press) || (!IsMouseOn(kHueCircle) && !IsMouseOn(kStrength)))
            return false;
        TakeUndoPoint();
        if (IsMouseOn(kStrength)) {
            DragStrength();
        } else {
            IsInside(PlaceOfMouse()) ? DragOnCircle() : StepToMouse();
        }
        Changed();
        return true;
    }

    static bool IsInside(DoublePoint place) { return std::hypot(place.x, place.y) <= 1; }
    DoublePoint PlaceOfMouse() const {
        POINT point = GetCursorPos();
        ScreenToClient(GetDlgItem(m_window, kHueCircle), &point);
        return m_circle.PlaceOf(point);
    }
    void DragOnCircle() {
        Drag(kHueCircle, [this](POINT point) {
            SetAmounts(ColorBalanceFromCircle(m_circle.PlaceOf(point)));
            ChangedInDrag();
        });
    }
    void StepToMouse() {
        constexpr int kStepTime = 20;  // ms
        const bool keeps = RepeatWhileHeld(kStepTime, [this] {
            SetAmounts(NudgeColorBalance(PlaceOfMouse(), m_amounts));
            ChangedInDrag();
        });
        if (!keeps) TakeBackChange();
    }

    // Three fields below each other: the whole effect, half of it, a quarter.
    void DrawStrength() const {
        RECT client;
        if (!GetItemClientRect(m_window, kStrength, &client)) return;
        const int unit = GetWindowScale(m_window);
        FillItem(m_window, kStrength, GetSysColor(COLOR_BTNFACE));
        for (int i = 0; i < 3; ++i) {
            const int middle = client.bottom * (2 * i + 1) / 6;
            const int width = (client.right / 2 - unit) >> i, height = client.bottom / 6 - 2 * unit;
            const RECT field{client.right / 2 - width, middle - height, client.right / 2 + width,
                             middle + height};
            const bool isChosen = i == static_cast<int>(gReach.strength);
            FillItemRect(m_window, kStrength, field,
                         GetSysColor(isChosen ? COLOR_HIGHLIGHT : COLOR_GRAYTEXT));
        }
    }
    void DragStrength() {
        RECT client;
        if (!GetItemClientRect(m_window, kStrength, &client)) return;
        Drag(kStrength, [&](POINT point) {
            const auto strength = static_cast<BalanceStrength>(
                std::clamp(point.y * 3 / std::max(client.bottom, 1), 0, 2));
            if (strength == gReach.strength) return;
            gReach.strength = strength;
            SetAmounts(m_amounts);
            ChangedInDrag();
        });
    }

    // The press itself chooses already.
    void Drag(int item, const std::function<void(POINT)>& choose) {
        const HWND control = GetDlgItem(m_window, item);
        const POINT pressed = CursorInWindow(control);
        choose(pressed);
        if (!FollowDrag(control, pressed, choose)) TakeBackChange();
    }

    CurveView m_curves;
    HueCircle m_circle;
    BalanceAmounts m_amounts{};
    DoubleClicks m_clicks{GetDoubleClickTime()};
};

}  // namespace

void RunGlobalColorDialog(HWND owner) { ColorBalanceDialog(owner).RunTool(); }

}  // namespace qm
