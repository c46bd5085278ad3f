#include "windows/tone/gradation_dialog.h"

#include <algorithm>

#include "dialogs/gradation.h"
#include "engine/base/files/write_problem.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/curve_drag.h"
#include "engine/tone/gradation_presets.h"
#include "engine/tone/tone_range.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/kit/presets/preset_files.h"
#include "windows/tone/curve_view.h"
#include "windows/tone/tone_tool.h"

namespace qm {
using namespace dialogs::gradation;
namespace {

using Block = ToneChannelBlock;

class GradationDialog : public ToneTool {
 public:
    GradationDialog(HWND owner, bool onlyMidtones)
        : ToneTool(owner, kDialog, DialogPlace::kGradation), m_onlyMidtones(onlyMidtones) {}

 private:
    // Of the curve, from 0 to 100 %.
    static constexpr int kPointFields[] = {kPoint0,  kPoint12, kPoint25, kPoint50,
                                           kPoint75, kPoint87, kPoint100};
    static constexpr int kPoints = std::size(kPointFields);

    // --- Values -----------------------------------------------------------------------------

    void InitTool() override {
        AverageChannelTones(CurrentFrame());
        m_view = CurveView(m_window, kCurves);
        m_offersResetAll = true;
        SetChannelItems({.scheme = kColorModel,
                         .master = kAllChannels,
                         .colors = {kRedChannel, kGreenChannel, kBlueChannel}});
        AttachPresets();
        std::vector<NumberField> fields;
        for (int i = 0; i < kPoints; ++i) fields.push_back(PointField(i));
        fields.push_back(ValueField(kContrast, kContrastSlider, 50, &Block::contrast));
        fields.push_back(ValueField(kBrightness, kBrightnessSlider, 100, &Block::brightness));
        fields.push_back(ValueField(kHighlights, kHighlightsSlider, 50, &Block::highlightContrast));
        fields.push_back(ValueField(kMidtones, kMidtonesSlider, kMostMiddle, &Block::middle));
        fields.push_back(ValueField(kShadows, kShadowsSlider, 50, &Block::shadowContrast));
        SetFields(std::move(fields));
        EnableFields();
    }

    // With inks the points stand in the other order, from white to black.
    static int PointOfField(int field) { return ShowsRgbChannels() ? field : kPoints - 1 - field; }

    static NumberField PointField(int field) {
        return {
            .edit = kPointFields[field],
            .largest = 255,
            .value = [field] { return LevelOrInk(ShownTonePoints()[PointOfField(field)].value); },
            .setValue =
                [field](double value) {
                    const auto level =
                        static_cast<int>(ShowsRgbChannels() ? value : (100 - value) * 2.55 + 0.5);
                    const int point = PointOfField(field);
                    EditCurve([&](Block& master) {
                        master.outputs[point] = static_cast<uint16_t>(
                            InverseTonePoint(point, level, master.inputs[point], master).value);
                    });
                },
            .limits = ShownLevelRange};
    }

    static NumberField ValueField(int edit, int slider, int most, int16_t Block::*value) {
        return {.edit = edit,
                .slider = slider,
                .smallest = -double(most),
                .largest = double(most),
                .value = [value] { return gMasterToneRecord.*value; },
                .setValue =
                    [value](double typed) {
                        EditCurve([&](Block& master) {
                            master.*value = static_cast<int16_t>(typed);
                            if (value == &Block::middle) RecomputeTonePoints();
                        });
                    }};
    }

    bool IsLineArt() const {
        return CurrentFrame().bitsPerChannel == 1 && CurrentFrame().imageKind != kColorImageKind;
    }
    // Of line art only the brightness counts.
    void EnableFields() {
        const bool isLineArt = IsLineArt();
        const bool hasCurves = !isLineArt && !m_onlyMidtones;
        for (const int field : kPointFields) EnableItem(m_window, field, hasCurves);
        for (const int item : {kContrast, kContrastSlider, kHighlights, kHighlightsSlider, kShadows,
                               kShadowsSlider}) {
            EnableItem(m_window, item, hasCurves);
        }
        for (const int item : {kBrightness, kBrightnessSlider})
            EnableItem(m_window, item, isLineArt || !m_onlyMidtones);
        for (const int item : {kMidtones, kMidtonesSlider, kPresets})
            EnableItem(m_window, item, !isLineArt);
    }

    void ShowValues() override {
        ShowChannels();
        SetItemTextIfChanged(m_window, kMidtoneMode,
                             LetterOfMode(gMasterToneRecord.logarithmicMiddle != 0));
        m_view.Draw(CurveView::Detail::kCurvesAndPoints);
        m_presets.ShowCurrent();
    }

    void ResetValues() override {
        EditChannels([](Block& block, size_t channel) {
            const Block straight;
            block.inputs = straight.inputs;
            block.outputs = straight.outputs;
            block.contrast = block.brightness = block.middle = 0;
            block.highlightContrast = block.shadowContrast = 0;
            // What the colour balance had added is gone with the curve.
            constexpr int kBalancedPoints = 5;
            std::fill_n(CurrentFrame().globalColorOffsets.begin() +
                            static_cast<ptrdiff_t>(channel) * FrameSettings::kGlobalColorStep,
                        kBalancedPoints, int16_t{0});
        });
    }

    void ResetAllValues() override {
        if (CurrentFrame().imageKind == kColorImageKind) SelectChannels(kAllColorTones);
        ResetValues();
    }

    bool OnToolCommand(int control, int notification) override {
        if (HandleChannelCommand(control)) return true;
        switch (control) {
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            case kMidtoneMode:
                TakeUndoPoint();
                ToggleMidtoneMode();
                FitFreePoints();
                Changed();
                return true;
            default:
                return false;
        }
    }

    // --- Presets ----------------------------------------------------------------------------

    void AttachPresets() {
        constexpr int kProposedName = 704, kNameQuestion = 723, kDelete = 414, kSave = 404,
                      kImportCurve = 402, kImportPresets = 403;  // texts
        PresetSource source{.type = kGradationPresetType,
                            .size = sizeof(GradationPreset),
                            .proposedName = kProposedName,
                            .nameQuestion = kNameQuestion};
        source.isCurrent = [](std::span<const uint8_t> record) {
            const auto preset = ReadGradationPreset(record);
            const FrameSettings& frame = CurrentFrame();
            const uint8_t channels =
                frame.imageKind == kColorImageKind ? gChannelSelection & kAllColorTones : 1;
            return preset && HasGradation(frame, *preset, channels);
        };
        source.apply = [this](std::span<const uint8_t> record) {
            const auto preset = ReadGradationPreset(record);
            if (!preset) return;
            TakeUndoPoint();
            ApplyGradationPreset(*preset, CurrentFrame());
            AverageChannelTones(CurrentFrame());
            Changed();
        };
        source.record = [] { return MakePresetRecord(CurrentFrame().toneBlocks); };
        m_presets.Attach(m_window, kPresets, std::move(source), {.remove = kDelete, .save = kSave},
                         {{kImportCurve, [this] { ImportCurveFile(); }},
                          {kImportPresets, [this] { ImportPresets(); }}});
    }

    void ImportPresets() {
        constexpr int kNotSaved = 60370;
        const ResourceFile store = ChoosePresetStore(m_window);
        if (!ImportGradationPresets(store, gPreferenceFile, CurrentFrame().toneBlocks))
            ShowError(TextWithWriteObstacle(kNotSaved, gPreferenceFile.Path()));
    }

    void ImportCurveFile() {
        constexpr int kTitle = 410, kFilter = 407, kPattern = 408, kNoCurve = 60920;
        FileDialog dialog{.owner = m_window,
                          .title = LoadString(kTitle),
                          .filters = {{LoadString(kFilter), LoadString(kPattern)}}};
        const std::vector<std::string> chosen = ChooseFiles(dialog);
        if (chosen.empty()) return;
        const auto bytes = ReadWholeFile(chosen[0], int64_t{1} << 20);
        const auto curves = bytes ? ParseCurveFile(*bytes) : std::nullopt;
        if (!curves) {
            ShowError(m_window, kNoCurve);
            return;
        }
        TakeUndoPoint();
        ApplyCurveFile(*curves, CurrentFrame());
        AverageChannelTones(CurrentFrame());
        Changed();
    }

    // --- The mouse on the curve -------------------------------------------------------------

    int PointUnderMouse() const {
        if (m_onlyMidtones || IsLineArt()) return -1;
        return m_view.FindPoint(CursorInWindow(GetDlgItem(m_window, kCurves)));
    }
    static bool IsInnerPoint(int point) { return point > 0 && point < kPoints - 1; }

    bool OnSetCursor(HWND) override {
        return IsMouseOn(kCurves) && PointUnderMouse() >= 0 && SetCursorShape(kMoveCursor);
    }

    bool OnMouse(const MouseInput& mouse) override {
        if (!mouse.IsLeft(MouseInput::Press) || !IsMouseOn(kCurves)) return false;
        const int point = PointUnderMouse();
        if (point < 0) return false;
        const bool isInner = IsInnerPoint(point);
        if (isInner && IsKeyDown(VK_ALT)) {
            TogglePoint(point);
        } else if (isInner && IsKeyDown(VK_CONTROL)) {
            BendCurve(point);
        } else if (gTonePointLocks[point] != 0) {
            TakeUndoPoint();
            DragPoint(point);
        }
        return true;
    }

    // Points that nobody holds follow the others.
    static void EditCurve(const std::function<void(Block&)>& change) {
        EditMaster([&](Block& master) {
            change(master);
            RecomputeEnabledTonePoints();
        });
    }
    static void FitFreePoints() {
        EditCurve([](Block&) {});
    }

    void TogglePoint(int point) {
        TakeUndoPoint();
        WritableTonePointLocks()[point] = !gTonePointLocks[point];
        FitFreePoints();
        Changed();
    }

    // The whole curve follows the point, also where others hold it.
    void BendCurve(int point) {
        TakeUndoPoint();
        const auto active = gTonePointLocks;
        for (int i = 1; i < kPoints - 1; ++i) WritableTonePointLocks()[i] = i == point;
        DragPoint(point);
        WritableTonePointLocks() = active;
        FitFreePoints();
        Changed();
    }

    void DragPoint(int point) {
        const Block start = gMasterToneRecord;
        const int startPosition = ShownTonePoints()[point].position;
        const HWND curves = GetDlgItem(m_window, kCurves);
        const auto end = FollowDrag(curves, CursorInWindow(curves), [&](POINT place) {
            TonePoint levels = m_view.LevelsAt(place);
            if (IsKeyDown(VK_SHIFT) || IsKeyDown(VK_ALT)) levels.position = startPosition;
            EditCurve([&](Block&) { DragTonePoint(start, point, levels); });
            ChangedInDrag();
        });
        if (!end) TakeBackChange();
        Changed();
    }

    bool m_onlyMidtones;
    CurveView m_view;
    PresetBox m_presets;
};

}  // namespace

bool RunGradationDialog(HWND owner, bool onlyMidtones) {
    return GradationDialog(owner, onlyMidtones).RunTool();
}

}  // namespace qm
