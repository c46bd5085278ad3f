#include "windows/tone/expert_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "dialogs/expert.h"
#include "dialogs/midkep.h"
#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/math/table_math.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/tone_points.h"
#include "engine/source/session_job.h"
#include "engine/support/settings_report.h"
#include "engine/tone/gradation_tables.h"
#include "engine/tone/tone_range.h"
#include "platform/controls.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/tone/curve_view.h"
#include "windows/tone/mark_strip.h"
#include "windows/tone/tone_tool.h"

namespace qm {
using namespace dialogs::midkep;
using namespace dialogs::expert;
namespace {

using Block = ToneChannelBlock;

constexpr size_t kColumns[] = {kRedTone, kGreenTone, kBlueTone, kMasterTone};
constexpr int kHeaders[] = {1094, 1095, 1096, 1097};
constexpr int kTonePoints = 7;

Block& BlockOf(size_t column) { return CurrentFrame().toneBlocks[kColumns[column]]; }

// Inks are rounded here, both ways.
int InkOf(int level) { return static_cast<int>(std::lround((255 - level) * 100 / 255.0)); }
int ShownLevel(int level) { return ShowsRgbChannels() ? level : InkOf(level); }

// A row of four fields, one for each channel.
struct Row {
    std::array<int, 4> fields;
    bool isCopied = false;  // by Alt and a digit, into all columns
};

class ExpertTool : public ToneTool {
 protected:
    using ToneTool::ToneTool;

    void ShowHeaders() {
        constexpr int kNames[2][4] = {{3003, 3004, 3005, 3016}, {3000, 3001, 3002, 3016}};  // texts
        ShowChannels();
        for (size_t i = 0; i < std::size(kHeaders); ++i) {
            SetItemTextIfChanged(m_window, kHeaders[i],
                                 LoadString(kNames[ShowsRgbChannels()][i]) + ":");
        }
    }

    // A level of the range, with its limits beside the other one. Typed inks are cut here.
    static NumberField LevelField(int edit, size_t column, ToneLevel level) {
        return {
            .edit = edit,
            .largest = 255,
            .value = [=] { return ShownLevel(BlockOf(column).*level); },
            .setValue =
                [=](double value) {
                    BlockOf(column).*level =
                        static_cast<int16_t>(ShowsRgbChannels() ? value : (100 - value) * 2.55);
                    AverageChannelTones(CurrentFrame());
                },
            .limits =
                [=] {
                    const LevelLimits levels = RangeLimits(BlockOf(column), level);
                    if (ShowsRgbChannels())
                        return NumberRange{double(levels.lowest), double(levels.highest)};
                    return NumberRange{double(InkOf(levels.highest)), double(InkOf(levels.lowest))};
                }};
    }
    // Each level keeps its distance from the other one of its pair.
    static LevelLimits RangeLimits(const Block& block, ToneLevel level) {
        constexpr int kOutputGap = 10;
        if (level == kOutputShadow) return {0, block.maximumOutput - kOutputGap};
        if (level == kOutputHighlight) return {block.minimumOutput + kOutputGap, 255};
        return TypedLimits(block, level);
    }
};

class ExpertDialog : public ExpertTool {
 public:
    explicit ExpertDialog(HWND owner)
        : ExpertTool(owner, dialogs::expert::kDialog, DialogPlace::kExpert) {}

 private:
    static constexpr Row kPointRows[kTonePoints] = {
        {{1056, 1049, 1042, 1035}, true}, {{1057, 1050, 1043, 1036}, true},
        {{1058, 1051, 1044, 1037}, true}, {{1059, 1052, 1045, 1038}, true},
        {{1060, 1053, 1046, 1039}, true}, {{1061, 1054, 1047, 1040}, true},
        {{1062, 1055, 1048, 1041}, true}};
    struct LevelRow {
        Row row;
        ToneLevel level;
    };
    static constexpr LevelRow kLevelRows[] = {{{{1069, 1067, 1065, 1063}}, kOutputShadow},
                                              {{{1070, 1068, 1066, 1064}}, kOutputHighlight},
                                              {{{1080, 1078, 1076, 1071}}, kInputShadow},
                                              {{{1081, 1079, 1077, 1072}}, kInputHighlight}};
    struct ValueRow {
        Row row;
        int most;
        int16_t Block::*value;
    };
    static constexpr ValueRow kValueRows[] = {
        {{{1091, 1088, 1085, 1082}, true}, 50, &Block::shadowContrast},
        {{{1092, 1089, 1086, 1083}, true}, kMostMiddle, &Block::middle},
        {{{1093, 1090, 1087, 1084}, true}, 50, &Block::highlightContrast}};

    void InitTool() override {
        SetChannelItems({.scheme = kScheme});
        m_curves = CurveView(m_window, kCurves);
        std::vector<NumberField> fields;
        for (size_t column = 0; column < std::size(kColumns); ++column) {
            for (int i = 0; i < kTonePoints; ++i)
                fields.push_back(PointField(kPointRows[i].fields[column], column, i));
            for (const LevelRow& row : kLevelRows)
                fields.push_back(LevelField(row.row.fields[column], column, row.level));
            for (const ValueRow& row : kValueRows)
                fields.push_back(ValueField(row.row.fields[column], column, row.most, row.value));
        }
        SetFields(std::move(fields));
        m_places = CollectControls();
        constexpr int kRoomForCurves = 600;  // units of the screen
        if (GetSystemMetrics(SM_CYSCREEN) < UnitsToPixels(m_window, kRoomForCurves))
            ShowCurves(false);
        FocusItemAndSelect(m_window, kPointRows[0].fields[0]);
    }

    // With inks the rows go from white to black.
    static NumberField PointField(int edit, size_t column, int row) {
        const auto point = [row] { return ShowsRgbChannels() ? row : kTonePoints - 1 - row; };
        return {
            .edit = edit,
            .largest = 255,
            .value =
                [=] {
                    const Block& block = BlockOf(column);
                    const int i = point();
                    return ShownLevel(
                        ComputeTonePoint(i, block.outputs[i], block.inputs[i], block).value);
                },
            .setValue =
                [=](double value) {
                    Block& block = BlockOf(column);
                    const int i = point();
                    const auto level = static_cast<int>(
                        ShowsRgbChannels() ? value : std::lround((100 - int(value)) * 255 / 100.0));
                    block.outputs[i] = static_cast<uint16_t>(
                        InverseTonePoint(i, level, block.inputs[i], block).value);
                    AverageChannelTones(CurrentFrame());
                },
            .limits =
                [] {
                    return NumberRange{0, ShowsRgbChannels() ? 255.0 : 100.0};
                }};
    }
    static NumberField ValueField(int edit, size_t column, int most, int16_t Block::*value) {
        return {.edit = edit,
                .smallest = -double(most),
                .largest = double(most),
                .value = [=] { return BlockOf(column).*value; },
                .setValue =
                    [=](double typed) {
                        BlockOf(column).*value = static_cast<int16_t>(typed);
                        AverageChannelTones(CurrentFrame());
                    }};
    }

    void ShowValues() override {
        ShowHeaders();
        if (!m_showsCurves) return;
        m_curves.Draw(CurveView::Detail::kBalancedCurves);
        DrawGradientBar(m_window, kWedge, ShowsRgbChannels());
    }

    void ShowCurves(bool show) {
        constexpr int kExpanded = 437, kCollapsed = 436;
        m_showsCurves = show;
        m_places.Reset();
        if (!show) {
            m_places.Collapse(kCurves);
            m_places.Collapse(kWedge);
        }
        FitToPlaces(m_places);
        SetButtonImageIfChanged(m_window, kExpand, LoadBitmap(show ? kExpanded : kCollapsed));
        ShowValues();
    }

    bool OnToolCommand(int control, int) override {
        if (HandleChannelCommand(control)) return true;
        if (control >= kFirstDigitCommand && control < kFirstDigitCommand + 10) {
            TypeIntoRow(control - kFirstDigitCommand);
            return true;
        }
        switch (control) {
            case kExpand:
                ShowCurves(!m_showsCurves);
                return true;
            case kReport:
                SaveReport();
                return true;
            default:
                return false;
        }
    }

    // Alt and a digit type into the fields of all channels.
    void TypeIntoRow(int digit) {
        const int focused = GetDlgCtrlID(GetFocus());
        const auto contains = [&](const Row& row) {
            return row.isCopied && std::ranges::find(row.fields, focused) != row.fields.end();
        };
        const auto copy = [&](const Row& row) {
            if (!contains(row)) return;
            const std::string text = GetItemText(m_window, focused);
            for (const int field : row.fields)
                if (field != focused) SetItemText(m_window, field, text);
        };
        // One step for Ctrl+Z, though each field takes its number by itself.
        TakeUndoPoint();
        m_isOneStep = true;
        TypeText(GetFocus(), std::to_string(digit));
        for (const Row& row : kPointRows) copy(row);
        for (const ValueRow& row : kValueRows) copy(row.row);
        m_isOneStep = false;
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
            ShowError(kNotSaved, static_cast<uintptr_t>(m_window.Param()));
    }

    CurveView m_curves;
    LayoutTable m_places;
    bool m_showsCurves = true;
};

class MidKepDialog : public ExpertTool {
 public:
    explicit MidKepDialog(HWND owner)
        : ExpertTool(owner, dialogs::midkep::kDialog, DialogPlace::kMidKep) {}

 private:
    static constexpr int kPoints = 4;
    static constexpr Row kSources[kPoints] = {{{1102, 1103, 1104, 1105}},
                                              {{1111, 1112, 1113, 1114}},
                                              {{1119, 1120, 1121, 1122}},
                                              {{1127, 1128, 1129, 1130}}};
    static constexpr Row kDestinations[kPoints] = {{{1106, 1107, 1108, 1109}},
                                                   {{1115, 1116, 1117, 1118}},
                                                   {{1123, 1124, 1125, 1126}},
                                                   {{1131, 1132, 1133, 1134}}};

    void InitTool() override {
        SetChannelItems({.scheme = kScheme});
        std::vector<NumberField> fields;
        for (size_t column = 0; column < std::size(kColumns); ++column) {
            for (size_t point = 0; point < kPoints; ++point) {
                fields.push_back(SourceField(kSources[point].fields[column], column, point));
                fields.push_back(
                    DestinationField(kDestinations[point].fields[column], column, point));
            }
        }
        SetFields(std::move(fields));
        HideUnusedPoints();
    }

    // The first point stays.
    void HideUnusedPoints() {
        LayoutTable places = CollectControls();
        const FrameSettings& frame = CurrentFrame();
        for (int point = kPoints - 1; point > 0; --point) {
            const auto i = static_cast<size_t>(point);
            const bool isUsed =
                HasPlace(i) && std::ranges::any_of(frame.toneBlocks, [i](const Block& block) {
                    return block.greyBalance[i] != GreyBalancePair{};
                });
            if (isUsed) continue;
            HideRow(places, kFirstLabel + 2 * point + 1, kDestinations[point]);
            HideRow(places, kFirstLabel + 2 * point, kSources[point]);
        }
        FitToPlaces(places);
    }
    static void HideRow(LayoutTable& places, int label, const Row& row) {
        for (const int field : row.fields) places.MarkHidden(field);
        places.Collapse(label);
    }

    static int LevelOfTyped(double value) {
        return static_cast<int>(ShowsRgbChannels() ? value : (100 - value) * 2.55);
    }
    static NumberRange Limits() { return {0, ShowsRgbChannels() ? 255.0 : 100.0}; }
    // Frames keep no values for points without a place on the picture.
    static bool HasPlace(size_t point) {
        return CurrentFrame().measuringPoints[point] != DoublePoint{};
    }
    static int ShownInk(int level) { return ShowsRgbChannels() ? level : LevelToInk(level); }

    static NumberField SourceField(int edit, size_t column, size_t point) {
        return {.edit = edit,
                .largest = 255,
                .value = [=] { return ShownInk(BlockOf(column).greyBalance[point].source); },
                .setValue =
                    [=](double value) {
                        BlockOf(column).greyBalance[point].source =
                            static_cast<int16_t>(LevelOfTyped(value));
                    },
                .limits = Limits,
                .hasNumber = [=] { return HasPlace(point); }};
    }
    // Stored is the level that the gradation turns into the one that is shown.
    static NumberField DestinationField(int edit, size_t column, size_t point) {
        // Without the grey balance, so that it stays the same while that is edited.
        const std::vector<uint8_t> table =
            BuildChannelGradationTable(CurrentFrame(), static_cast<int>(kColumns[column]),
                                       MakeSessionToneContext(CurrentFrame()));
        return {.edit = edit,
                .largest = 255,
                .value =
                    [=] {
                        const int stored = BlockOf(column).greyBalance[point].destination;
                        return ShownInk(table[size_t(std::clamp(stored, 0, 255))]);
                    },
                .setValue =
                    [=](double value) {
                        BlockOf(column).greyBalance[point].destination = static_cast<int16_t>(
                            std::lround(InverseLookup(table, LevelOfTyped(value))));
                    },
                .limits = Limits,
                .hasNumber = [=] { return HasPlace(point); }};
    }

    void ShowValues() override { ShowHeaders(); }
    bool OnToolCommand(int control, int) override { return HandleChannelCommand(control); }
};

}  // namespace

void RunExpertDialog(HWND owner) { ExpertDialog(owner).RunTool(); }
void RunMidKepDialog(HWND owner) { MidKepDialog(owner).RunTool(); }

}  // namespace qm
