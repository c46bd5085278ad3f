#include "windows/tone/expert_dialog.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "dialogs/expert.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/tone_points.h"
#include "engine/support/settings_report.h"
#include "engine/tone/tone_range.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/tone/channel_table_tool.h"
#include "windows/tone/curve_view.h"
#include "windows/tone/mark_strip.h"

namespace qm {
using namespace dialogs::expert;
namespace {

using Block = ToneChannelBlock;

// Inks are rounded here, both ways.
int RoundedInk(int level) { return static_cast<int>(std::lround((255 - level) * 100 / 255.0)); }
int LevelOrRoundedInk(int level) { return ShowsRgbChannels() ? level : RoundedInk(level); }

class ExpertDialog : public ChannelTableTool {
 public:
    explicit ExpertDialog(HWND owner) : ChannelTableTool(owner, kDialog, DialogPlace::kExpert) {}

 private:
    static constexpr int kPoints = 7;
    // Of the curves, from 0 to 100 %.
    static constexpr Row kPointRows[kPoints] = {
        {kRedPoint0, kGreenPoint0, kBluePoint0, kGreyPoint0},
        {kRedPoint12, kGreenPoint12, kBluePoint12, kGreyPoint12},
        {kRedPoint25, kGreenPoint25, kBluePoint25, kGreyPoint25},
        {kRedPoint50, kGreenPoint50, kBluePoint50, kGreyPoint50},
        {kRedPoint75, kGreenPoint75, kBluePoint75, kGreyPoint75},
        {kRedPoint87, kGreenPoint87, kBluePoint87, kGreyPoint87},
        {kRedPoint100, kGreenPoint100, kBluePoint100, kGreyPoint100}};
    struct LevelRow {
        Row fields;
        ToneLevel level;
    };
    static constexpr LevelRow kLevelRows[] = {
        {{kRedOutputShadow, kGreenOutputShadow, kBlueOutputShadow, kGreyOutputShadow},
         kOutputShadow},
        {{kRedOutputHighlight, kGreenOutputHighlight, kBlueOutputHighlight, kGreyOutputHighlight},
         kOutputHighlight},
        {{kRedInputShadow, kGreenInputShadow, kBlueInputShadow, kGreyInputShadow}, kInputShadow},
        {{kRedInputHighlight, kGreenInputHighlight, kBlueInputHighlight, kGreyInputHighlight},
         kInputHighlight}};
    struct ValueRow {
        Row fields;
        int most;
        int16_t Block::*value;
    };
    static constexpr ValueRow kValueRows[] = {
        {{kRedShadows, kGreenShadows, kBlueShadows, kGreyShadows}, 50, &Block::shadowContrast},
        {{kRedMidtones, kGreenMidtones, kBlueMidtones, kGreyMidtones}, kMostMiddle, &Block::middle},
        {{kRedHighlights, kGreenHighlights, kBlueHighlights, kGreyHighlights},
         50,
         &Block::highlightContrast}};

    // --- Values -----------------------------------------------------------------------------

    void InitTool() override {
        SetChannelItems({.scheme = kColorModel});
        m_curves = CurveView(m_window, kCurves);
        std::vector<NumberField> fields;
        for (size_t column = 0; column < kColumns.size(); ++column) {
            for (int i = 0; i < kPoints; ++i)
                fields.push_back(PointField(kPointRows[i][column], column, i));
            for (const LevelRow& row : kLevelRows)
                fields.push_back(LevelField(row.fields[column], column, row.level));
            for (const ValueRow& row : kValueRows)
                fields.push_back(ValueField(row.fields[column], column, row.most, row.value));
        }
        SetFields(std::move(fields));
        m_places = CollectControls();
        constexpr int kRoomForCurves = 600;  // units of the screen
        RECT screen;
        GetWindowRect(GetDesktopWindow(), &screen);
        if (screen.bottom - screen.top < UnitsToPixels(m_window, kRoomForCurves)) ShowCurves(false);
        FocusItemAndSelect(m_window, kRedPoint0);
    }

    // With inks the rows go from white to black.
    static NumberField PointField(int edit, size_t column, int row) {
        const auto point = [row] { return ShowsRgbChannels() ? row : kPoints - 1 - row; };
        return {
            .edit = edit,
            .largest = 255,
            .value =
                [=] {
                    const Block& block = ToneOf(column);
                    const int i = point();
                    return LevelOrRoundedInk(
                        ComputeTonePoint(i, block.outputs[i], block.inputs[i], block).value);
                },
            .setValue =
                [=](double value) {
                    Block& block = ToneOf(column);
                    const int i = point();
                    const auto level = static_cast<int>(
                        ShowsRgbChannels() ? value : std::lround((100 - int(value)) * 255 / 100.0));
                    block.outputs[i] = static_cast<uint16_t>(
                        InverseTonePoint(i, level, block.inputs[i], block).value);
                    AverageChannelTones(CurrentFrame());
                },
            .limits = ShownLevelRange};
    }
    static NumberField ValueField(int edit, size_t column, int most, int16_t Block::*value) {
        return {.edit = edit,
                .smallest = -double(most),
                .largest = double(most),
                .value = [=] { return ToneOf(column).*value; },
                .setValue =
                    [=](double typed) {
                        ToneOf(column).*value = static_cast<int16_t>(typed);
                        AverageChannelTones(CurrentFrame());
                    }};
    }

    // A level of the range, with its limits beside the other one. Typed inks are cut here.
    static NumberField LevelField(int edit, size_t column, ToneLevel level) {
        return {.edit = edit,
                .largest = 255,
                .value = [=] { return LevelOrRoundedInk(ToneOf(column).*level); },
                .setValue =
                    [=](double value) {
                        ToneOf(column).*level =
                            static_cast<int16_t>(ShowsRgbChannels() ? value : (100 - value) * 2.55);
                        AverageChannelTones(CurrentFrame());
                    },
                .limits =
                    [=] {
                        const LevelLimits levels = RangeLimits(ToneOf(column), level);
                        if (ShowsRgbChannels())
                            return NumberRange{double(levels.lowest), double(levels.highest)};
                        return NumberRange{double(RoundedInk(levels.highest)),
                                           double(RoundedInk(levels.lowest))};
                    }};
    }
    // Each level keeps its distance from the other one of its pair.
    static LevelLimits RangeLimits(const Block& block, ToneLevel level) {
        constexpr int kOutputGap = 10;
        if (level == kOutputShadow) return {0, block.maximumOutput - kOutputGap};
        if (level == kOutputHighlight) return {block.minimumOutput + kOutputGap, 255};
        return TypedLimits(block, level);
    }

    void ShowValues() override {
        ShowChannels();
        ShowColumnNames({kRedName, kGreenName, kBlueName, kGreyName});
        if (!m_showsCurves) return;
        m_curves.Draw(CurveView::Detail::kBalancedCurves);
        DrawGradientBar(m_window, kWedge, ShowsRgbChannels());
    }

    // --- Buttons and keys -------------------------------------------------------------------

    bool OnToolCommand(int control, int) override {
        if (HandleChannelCommand(control)) return true;
        if (control >= kFirstDigitCommand && control < kFirstDigitCommand + 10) {
            TypeIntoRow(control - kFirstDigitCommand);
            return true;
        }
        switch (control) {
            case kExpandButton:
                ShowCurves(!m_showsCurves);
                return true;
            case kReportButton:
                SaveReport();
                return true;
            default:
                return false;
        }
    }

    void ShowCurves(bool show) {
        m_showsCurves = show;
        m_places.Reset();
        if (!show) {
            m_places.HideRow({kCurves});
            m_places.HideRow({kWedge});
        }
        FitToPlaces(m_places);
        ShowFolded(m_window, kExpandButton, !show);
        ShowValues();
    }

    // Alt and a digit type into the fields of all channels.
    void TypeIntoRow(int digit) {
        const int focused = GetDlgCtrlID(GetFocus());
        // One step for Ctrl+Z, though each field takes its number by itself.
        TakeUndoPoint();
        m_isOneStep = true;
        TypeText(GetFocus(), std::to_string(digit));
        const std::string text = GetItemText(m_window, focused);
        for (const int field : FindTypedRow(focused))
            if (field != focused) SetItemText(m_window, field, text);
        m_isOneStep = false;
    }
    // Levels of the range are typed one by one.
    static std::span<const int> FindTypedRow(int field) {
        const auto contains = [field](const Row& row) {
            return std::ranges::find(row, field) != row.end();
        };
        for (const Row& row : kPointRows)
            if (contains(row)) return row;
        for (const ValueRow& row : kValueRows)
            if (contains(row.fields)) return row.fields;
        return {};
    }

    void SaveReport() {
        constexpr int kTitle = 1500, kFilter = 1501, kPattern = 1502, kName = 1503;
        constexpr int kNotSaved = 60921;
        FileDialog dialog{.owner = m_window,
                          .title = LoadString(kTitle),
                          .folder = GetMakerDataFolder().value_or(""),
                          .name = LoadString(kName),
                          .filters = {{LoadString(kFilter), LoadString(kPattern)}},
                          .extension = "txt",
                          .save = true};
        const std::vector<std::string> chosen = ChooseFiles(dialog);
        if (!chosen.empty() && !WriteSettingsReportFile(chosen[0]))
            ShowError(TextWithWriteObstacle(kNotSaved, chosen[0]));
    }

    CurveView m_curves;
    LayoutTable m_places;
    bool m_showsCurves = true;
};

}  // namespace

void RunExpertDialog(HWND owner) { ExpertDialog(owner).RunTool(); }

}  // namespace qm
