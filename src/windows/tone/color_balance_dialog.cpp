#include "windows/tone/color_balance_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "dialogs/color_balance.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/math/hls_color.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/tone_points.h"
#include "engine/tone/color_balance.h"
#include "engine/tone/tone_range.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"
#include "windows/tone/curve_view.h"
#include "windows/tone/tone_tool.h"

namespace qm {
using namespace dialogs::color_balance;
namespace {

// The circle on which a person chooses the colour that is added.
class HueCircle {
 public:
    HueCircle() = default;
    HueCircle(HWND window, int item) : m_window(window), m_item(item) {}
    ~HueCircle() { DeleteObject(m_picture); }
    HueCircle(const HueCircle&) = delete;
    HueCircle& operator=(HueCircle&& other) noexcept {
        std::swap(m_window, other.m_window);
        std::swap(m_item, other.m_item);
        std::swap(m_picture, other.m_picture);
        return *this;
    }

    void Draw(const BalanceAmounts& amounts) {
        if (!m_picture) Paint();
        const SIZE size = GetBitmapSize(m_picture);
        const HBITMAP shown = CreateBitmap(size.cx, size.cy);
        CopyBitmap(m_picture, shown);
        const HDC dc = CreateCompatibleDC();
        SelectObject(dc, shown);
        const DoublePoint place = PlaceOfBalance(amounts);
        const int x = size.cx / 2 + static_cast<int>(std::lround(place.x * Radius()));
        const int y = size.cy / 2 + static_cast<int>(std::lround(place.y * Radius()));
        const int unit = GetWindowScale(m_window), reach = 3 * unit;
        // Seen on light and on dark colours.
        for (int line = 0; line < 2 * unit; ++line) {
            const int edge = reach - line;
            FrameRect(dc, {x - edge, y - edge, x + edge + 1, y + edge + 1},
                      GetStockBrush(line < unit ? BLACK_BRUSH : WHITE_BRUSH));
        }
        BlitBitmapToItem(m_window, m_item, shown);
        DeleteDC(dc);
        DeleteObject(shown);
    }

    // As fractions of the radius.
    DoublePoint PlaceOf(POINT point) const {
        RECT client{};
        GetItemClientRect(m_window, m_item, &client);
        return {(point.x - client.right / 2) / Radius(), (point.y - client.bottom / 2) / Radius()};
    }

 private:
    static constexpr int kRadius = 50;  // units

    double Radius() const { return UnitsToPixels(m_window, kRadius); }

    // The full colours lie at the edge; dots outside lead to them step by step.
    void Paint() {
        RECT client{};
        GetItemClientRect(m_window, m_item, &client);
        m_picture = CreateBitmap(client.right, client.bottom);
        const BitmapPixels pixels = GetBitmapPixels(m_picture);
        const COLORREF face = GetSysColor(COLOR_BTNFACE);
        const RgbColor around{GetRValue(face) / 255.0, GetGValue(face) / 255.0,
                              GetBValue(face) / 255.0};
        constexpr double kDots = 1.17, kDotRadius = 0.08;
        for (int y = 0; y < pixels.height; ++y) {
            for (int x = 0; x < pixels.width; ++x) {
                const DoublePoint place = PlaceOf({x, y});
                const double distance = std::hypot(place.x, place.y);
                const double turns = std::atan2(place.y, place.x) / (2 * std::numbers::pi) + 1;
                const double hue = turns - std::floor(turns);
                const double nearest = std::round(hue * 6) / 6;
                const double angle = nearest * 2 * std::numbers::pi;
                const double toDot = std::hypot(place.x - kDots * std::cos(angle),
                                                place.y - kDots * std::sin(angle));
                // One pixel wide edges between colour and surroundings.
                const auto cover = [&](double inside) {
                    return std::clamp(inside * Radius() + 0.5, 0.0, 1.0);
                };
                const double circle = cover(1 - distance), dot = cover(kDotRadius - toDot);
                const RgbColor color = circle > 0 ? HlsToRgb({hue, 0.5, std::min(distance, 1.0)})
                                                  : HlsToRgb({std::fmod(nearest, 1.0), 0.5, 1});
                const double part = std::max(circle, dot);
                const auto mix = [&](double RgbColor::*sample) {
                    return static_cast<uint32_t>(
                        std::lround(255 * (part * color.*sample + (1 - part) * around.*sample)));
                };
                pixels.rows[ptrdiff_t{y} * pixels.rowStep + x] =
                    mix(&RgbColor::red) << 16 | mix(&RgbColor::green) << 8 | mix(&RgbColor::blue);
            }
        }
    }

    HWND m_window;
    int m_item = 0;
    HBITMAP m_picture;
};

BalanceReach gReach;  // as it was used last; the ranges belong to the frame

class ColorBalanceDialog : public ToneTool {
 public:
    explicit ColorBalanceDialog(HWND owner)
        : ToneTool(owner, kDialog, DialogPlace::kColorBalance) {}

 private:
    static constexpr int kSliders[] = {1169, 1170, 1171};
    static constexpr int kArrows[3][2] = {{1221, 1112}, {1223, 1222}, {1225, 1224}};
    static constexpr int kColumns[] = {1081, 1082, 1083};
    struct RangeItems {
        ToneRange range;
        int button;
        int light;
        int picture;  // of the button that is pressed; the next one is that of the other state
        int point;    // of the curve, whose value stands beside
        int values[3];
    };
    static constexpr RangeItems kRanges[] = {
        {kQuarterTones, 1077, 1084, 7027, 4, {1173, 1176, 1179}},
        {kHalfTones, 1078, 1085, 7029, 3, {1174, 1177, 1180}},
        {kThreeQuarterTones, 1079, 1086, 7031, 2, {1175, 1178, 1181}}};

    void InitTool() override {
        m_curves = CurveView(m_window, kCurves);
        m_circle = HueCircle(m_window, kCircle);
        BeginColorBalance(CurrentFrame());
        gReach.ranges = GetBalancedRanges(CurrentFrame());
        ReadAmounts();
    }
    void ReadAmounts() {
        for (int color = 0; color < 3; ++color)
            m_amounts[size_t(color)] = GetColorBalance(CurrentFrame(), color, gReach);
    }

    void ShowValues() override {
        constexpr int kLightOn = 7020, kLightOff = 7021, kAllOn = 7035, kAllOff = 7036;
        const bool rgb = ShowsRgbChannels();
        for (size_t color = 0; color < 3; ++color) {
            constexpr int kNames[2] = {3003, 3000};  // texts: C, M, Y and R, G, B
            SetItemTextIfChanged(m_window, kColumns[color],
                                 LoadString(kNames[rgb] + static_cast<int>(color)));
            SetTrackbarPos(m_window, kSliders[color], m_amounts[color] + kMostBalance);
        }
        for (const RangeItems& items : kRanges) {
            const bool isOn = gReach.ranges & items.range;
            SetButtonImageIfChanged(m_window, items.button, LoadBitmap(items.picture + !isOn));
            SetButtonImageIfChanged(m_window, items.light, LoadBitmap(isOn ? kLightOn : kLightOff));
            for (size_t color = 0; color < 3; ++color) {
                const int level =
                    CurrentFrame().toneBlocks[kRedTone + color].outputs[size_t(items.point)];
                SetItemIntIfChanged(m_window, items.values[color], rgb ? level : LevelToInk(level));
            }
        }
        SetButtonImageIfChanged(m_window, kAllRanges,
                                LoadBitmap(gReach.ranges == kAllTones ? kAllOn : kAllOff));
        DrawStrength();
        m_circle.Draw(m_amounts);
        m_curves.Draw(CurveView::Detail::kCurves);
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
        for (size_t color = 0; color < 3; ++color) {
            if (control != kSliders[color]) continue;
            if (!std::exchange(m_isSliding, true)) TakeUndoPoint();
            m_isSliding = code != TB_ENDTRACK;
            SetAmount(color, GetTrackbarPos(m_window, control) - kMostBalance);
            Changed(m_isSliding);
            return true;
        }
        return false;
    }

    bool OnToolCommand(int control, int) override {
        for (const RangeItems& items : kRanges) {
            if (control != items.button && control != items.light) continue;
            ClickRange(items.range);
            return true;
        }
        for (size_t color = 0; color < 3; ++color) {
            for (const int step : {-1, 1}) {
                if (control != kArrows[color][step > 0]) continue;
                constexpr int kStepTime = 10;  // ms
                TakeUndoPoint();
                const bool keeps = RepeatWhileHeld(kStepTime, [&] {
                    SetAmount(color, m_amounts[color] + step);
                    ChangedInDrag();
                });
                if (!keeps) TakeBackChange();
                Changed();
                return true;
            }
        }
        switch (control) {
            case kAllRanges:
                TakeUndoPoint();
                SelectRanges(kAllTones);
                return true;
            default:
                return false;
        }
    }

    void ResetValues() override {
        ResetColorBalance(CurrentFrame());
        gReach.ranges = kAllTones;
        ReadAmounts();
        AverageChannelTones(CurrentFrame());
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
        return IsMouseOn(kCircle) && IsInside(PlaceOfMouse()) && SetCursorShape(kMoveCursor);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (!mouse.IsLeft(MouseInput::Press) || (!IsMouseOn(kCircle) && !IsMouseOn(kStrength)))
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
        ScreenToClient(GetDlgItem(m_window, kCircle), &point);
        return m_circle.PlaceOf(point);
    }
    void DragOnCircle() {
        const auto choose = [this](POINT point) {
            SetAmounts(ColorBalanceFromCircle(m_circle.PlaceOf(point)));
            ChangedInDrag();
        };
        const HWND circle = GetDlgItem(m_window, kCircle);
        const POINT pressed = CursorInWindow(circle);
        choose(pressed);
        if (!FollowDrag(circle, pressed, choose)) TakeBackChange();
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
        FillItemRect(m_window, kStrength, nullptr, GetSysColor(COLOR_BTNFACE));
        for (int i = 0; i < 3; ++i) {
            const int middle = client.bottom * (2 * i + 1) / 6;
            const int width = (client.right / 2 - unit) >> i, height = client.bottom / 6 - 2 * unit;
            const RECT field{client.right / 2 - width, middle - height, client.right / 2 + width,
                             middle + height};
            const bool isChosen = i == static_cast<int>(gReach.strength);
            FillItemRect(m_window, kStrength, &field,
                         GetSysColor(isChosen ? COLOR_HIGHLIGHT : COLOR_GRAYTEXT));
        }
    }
    void DragStrength() {
        const HWND fields = GetDlgItem(m_window, kStrength);
        RECT client;
        GetClientRect(fields, &client);
        const auto choose = [&](POINT point) {
            const auto strength = static_cast<BalanceStrength>(
                std::clamp(point.y * 3 / std::max(client.bottom, 1), 0, 2));
            if (strength == gReach.strength) return;
            gReach.strength = strength;
            SetAmounts(m_amounts);
            ChangedInDrag();
        };
        const POINT pressed = CursorInWindow(fields);
        choose(pressed);
        if (!FollowDrag(fields, pressed, choose)) TakeBackChange();
    }

    static constexpr int kMoveCursor = 227;

    CurveView m_curves;
    HueCircle m_circle;
    BalanceAmounts m_amounts{};
    DoubleClicks m_clicks{GetDoubleClickTime()};
    bool m_isSliding = false;
};

}  // namespace

void RunGlobalColorDialog(HWND owner) { ColorBalanceDialog(owner).RunTool(); }

}  // namespace qm
