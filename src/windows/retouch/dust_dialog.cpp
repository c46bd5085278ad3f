#include "windows/retouch/dust_dialog.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "dialogs/dust.h"
#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/mask_backup.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "platform/base/string_table.h"
#include "platform/services.h"
#include "windows/frames/mask_choice.h"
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

// Controls that stand in one row; 0: none.
struct ControlRow {
    int label;
    int slider;
    int edit;
};
constexpr ControlRow kExtensionRow{1597, 1132, 1593};
constexpr ControlRow kScratchRows[] = {
    {1604, 1135, 1608}, {1606, 1141, 1610}, {1605, 1136, 1609}, {1607, 1137, 1611}};
constexpr ControlRow kInfraredDetectionRow{1600, 1138, 1601};
constexpr ControlRow kInfraredSizeRow{1642, 1139, 1643};

constexpr int kDeletePreset = 61830;  // texts
constexpr int kSavePreset = 61831;
constexpr int kPresetName = 61832;
constexpr int kPresetQuestion = 61833;
constexpr int kSetText = 61834;
constexpr int kHintText = 61835;
constexpr int kDefectText = 61836;
constexpr int kRejectedText = 61837;

class DustDialog : public ToolDialog {
 public:
    explicit DustDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kDust) {}

 private:
    // --- The sets -----------------------------------------------------------------------------

    static FrameSettings& Frame() { return CurrentFrame(); }
    static int CountSets() { return Frame().dustSetCount; }
    static DustSettings& DustSetAt(int index) { return Frame().dustSets[index]; }
    static DustSettings& Current() { return DustSetAt(Frame().dustSetCurrent - 1); }
    static bool IsExpert() { return gGeneralSettings.internalDSCExpertModeOn != 0; }
    static DustView View() {
        return static_cast<DustView>(std::clamp(gGeneralSettings.internalDSCDisplayMode, 0, 2));
    }
    bool UsesInfrared() const { return m_usesInfrared && gCurrentImage.hasInfrared; }

    // What a set shows is what it will do.
    void RepairSets() {
        FrameSettings& frame = Frame();
        frame.dustSetCount = std::clamp<int16_t>(frame.dustSetCount, 1, kMaximumDustSets);
        frame.dustSetCurrent = std::clamp<int16_t>(frame.dustSetCurrent, 1, frame.dustSetCount);
        for (int index = 0; index < CountSets(); ++index) {
            DustSettings& set = DustSetAt(index);
            const bool isExpert = true;  // what only experts see is kept
            set = PrepareDustSetForRun(set, index + 1, isExpert, UsesInfrared());
            set.inUse = 1;
            // Scratches alone are only removed for experts: others would get a set without
            // effect.
            const bool removesScratches = IsExpert() && set.scratchRemoval;
            if (!set.generalRemoval && !removesScratches && !set.infraredRemoval) {
                set.generalRemoval = 1;
            }
        }
    }

    void ShowTabs() {
        SetNumberedTabs(m_window, kSets, CountSets(), LoadString(kSetText));
        SelectTab(m_window, kSets, Frame().dustSetCurrent - 1);
    }

    void AddSet() {
        if (CountSets() == kMaximumDustSets) return MessageBeep();
        FrameSettings& frame = Frame();
        frame.dustSetCurrent = ++frame.dustSetCount;
        Current() = {};
        SetDefaultDustSettings(Current(), frame.dustSetCurrent, UsesInfrared());
    }

    void DeleteSet() {
        if (CountSets() == 1) return MessageBeep();
        FrameSettings& frame = Frame();
        const auto first = frame.dustSets.begin() + frame.dustSetCurrent - 1;
        std::rotate(first, first + 1, frame.dustSets.begin() + frame.dustSetCount);
        frame.dustSets[--frame.dustSetCount] = {};
        frame.dustSetCurrent = std::min(frame.dustSetCurrent, frame.dustSetCount);
    }

    void MoveSet(int step) {
        FrameSettings& frame = Frame();
        const int target = frame.dustSetCurrent + step;
        if (target < 1 || target > CountSets()) return MessageBeep();
        std::swap(Current(), DustSetAt(target - 1));
        frame.dustSetCurrent = static_cast<int16_t>(target);
    }

    static DustSettings DefaultsOf(int set, bool usesInfrared) {
        DustSettings defaults;
        SetDefaultDustSettings(defaults, set, usesInfrared);
        return defaults;
    }

    void ResetSet() {
        const auto mask = Current().maskName;
        Current() = DefaultsOf(Frame().dustSetCurrent, UsesInfrared());
        Current().maskName = mask;
    }

    // General removal and removal by infrared exclude each other, and one way is always on.
    void ChooseWays(DustSettings& set, int control, bool isOn) const {
        if (control == kInfrared) {
            set.infraredRemoval = isOn;
            set.generalRemoval = !isOn;
            if (isOn) set.scratchRemoval = 0;
            return;
        }
        (control == kGeneral ? set.generalRemoval : set.scratchRemoval) = isOn;
        const bool isAnyOn = set.generalRemoval || (IsExpert() && set.scratchRemoval);
        if (!isAnyOn) set.scratchRemoval = 0;
        set.infraredRemoval = !isAnyOn && UsesInfrared();
        if (isAnyOn || set.infraredRemoval) return;
        const bool takesScratches = control == kGeneral && IsExpert();
        (takesScratches ? set.scratchRemoval : set.generalRemoval) = 1;
    }

    // --- The dialog ---------------------------------------------------------------------------

    void InitTool() override {
        m_usesInfrared =
            Frame().dustMode == kInfraredDust || Frame().dustMode == kAutomaticInfraredDust;
        RepairSets();
        m_pictures.Attach(GetDlgItem(m_window, kNavigator));
        m_masks.Attach(
            m_window, kMasks, kMaskTool,
            {.name = [] { return LoadText(Current().maskName); },
             .setName = [](const std::string& name) { StoreText(Current().maskName, name); },
             .tool = &WritableGeneralSettings().internalMaskMode,
             .beforeChange = [this] { TakeUndoPoint(); },
             .changed = [this] { Changed(); },
             .masksInUse = [] { return FindMasksInUse(); },
             .places = [this] { return MaskPlaces(); }});
        m_presets.Attach(m_window, kPresets, DescribePresets(),
                         {.remove = kDeletePreset, .save = kSavePreset});
        SetFields({Number({1599, 1133, 1595}, 1, 100, &DustSettings::detection),
                   Number({1598, 1140, 1594}, 1, 12, &DustSettings::defectSize),
                   Number({1596, 1134, 1592}, 1, 100, &DustSettings::intensity),
                   Number(kExtensionRow, 0, 4, &DustSettings::correctionExtension),
                   Number(kScratchRows[0], 1, 10, &DustSettings::scratchWidth),
                   Number(kScratchRows[1], 1, 50, &DustSettings::scratchContrast),
                   Number(kScratchRows[2], 5, 200, &DustSettings::scratchLength),
                   Number(kScratchRows[3], 0, 10, &DustSettings::scratchContinuity),
                   Number(kInfraredDetectionRow, 1, 20, &DustSettings::infraredDetection),
                   Number(kInfraredSizeRow, 1, 10, &DustSettings::infraredDefectSize)});
        m_places = LayoutTable::OfVisibleChildren(m_window);
        m_places.CollectControlRects(m_window);
        Arrange();
        SetTimer(m_window, kCursorTimer, kCursorInterval);
    }

    std::vector<MaskPlace> MaskPlaces() const {
        if (!m_pictures.HasPicture()) return {};
        return {m_pictures.PreviewPlace(), m_pictures.NavigatorPlace()};
    }

    // There is one kind of presets for pictures with an infrared channel and one for all others.
    PresetSource DescribePresets() {
        return {.type = MakeFourCharCode(UsesInfrared() ? "iPLX" : "Dscr"),
                .size = sizeof(DustSettings),
                .lowestId = 128,
                .proposedName = kPresetName,
                .nameQuestion = kPresetQuestion,
                .isCurrent =
                    [this](std::span<const uint8_t> data) {
                        DustSettings preset;
                        return RecordFromBytes(data, preset) &&
                               HaveEqualDustValues(preset, Current(), UsesInfrared());
                    },
                .apply = [this](std::span<const uint8_t> data) { ApplyPreset(data); },
                .record =
                    [] {
                        const auto bytes = RecordBytes(Current());
                        return std::vector<uint8_t>(bytes.begin(), bytes.end());
                    }};
    }

    template <class Value>
    static NumberField Number(const ControlRow& row, int smallest, int largest,
                              Value DustSettings::*value) {
        return {
            .edit = row.edit,
            .slider = row.slider,
            .smallest = double(smallest),
            .largest = double(largest),
            .value = [value] { return double(Current().*value); },
            .setValue = [value](double number) { Current().*value = static_cast<Value>(number); }};
    }

    void HideNumber(const ControlRow& number) {
        for (const int control : {number.label, number.slider, number.edit}) {
            m_places.MarkHidden(control);
        }
    }
    // One or two numbers stand in a row.
    void HideRow(const ControlRow& first, const ControlRow* second = nullptr) {
        if (second) HideNumber(*second);
        m_places.MarkHidden(first.label);
        m_places.Collapse(first.edit, first.slider);
    }

    // Shows what the person can use: scratches and a few finer values are for experts, the infrared
    // channel is for pictures that have one.
    void Arrange() {
        m_places.Reset();
        if (!UsesInfrared()) {
            HideRow(kInfraredDetectionRow, &kInfraredSizeRow);
            m_places.Collapse(kInfrared);
        } else if (!IsExpert()) {
            HideNumber(kInfraredSizeRow);
        }
        if (!IsExpert()) {
            for (const int control : {1633, 1634, 1635, 1617, 1626}) m_places.MarkHidden(control);
            m_places.Collapse(kVertical);
            HideRow(kScratchRows[2], &kScratchRows[3]);
            HideRow(kScratchRows[0], &kScratchRows[1]);
            m_places.Collapse(kScratches);
            HideRow(kExtensionRow);
        }
        m_places.Apply(m_window);
        FitWindowToChildren(m_window, kMargin * GetWindowScale(m_window), true);
    }

    void ShowValues() override {
        ShowTabs();
        const DustSettings& set = Current();
        SetItemCheck(m_window, kExpert, IsExpert());
        SetItemCheck(m_window, kUncorrectedView, View() == DustView::kUncorrected);
        SetItemCheck(m_window, kMarkedView, View() == DustView::kMarked);
        SetItemCheck(m_window, kCorrectedView, View() == DustView::kCorrected);
        SetItemCheck(m_window, kGeneral, set.generalRemoval);
        SetItemCheck(m_window, kScratches, set.scratchRemoval);
        SetItemCheck(m_window, kInfrared, set.infraredRemoval);
        SetItemCheck(m_window, kAllDefectTypes, set.defectType == kAllDefects);
        SetItemCheck(m_window, kWhiteDefectType, set.defectType == kWhiteDefects);
        SetItemCheck(m_window, kBlackDefectType, set.defectType == kBlackDefects);
        SetItemCheck(m_window, kWhiteScratches, set.whiteScratches);
        SetItemCheck(m_window, kBlackScratches, !set.whiteScratches);
        SetItemCheck(m_window, kHorizontal, !set.verticalScratches);
        SetItemCheck(m_window, kVertical, set.verticalScratches);
        for (const int control : {1595, 1133, 1594, 1140, 1592, 1134, 1593, 1132, 1618, 1619, 1620})
            EnableItem(m_window, control, set.generalRemoval);
        for (const ControlRow& row : kScratchRows) {
            EnableItem(m_window, row.slider, set.scratchRemoval);
            EnableItem(m_window, row.edit, set.scratchRemoval);
        }
        for (const int control : {1634, 1635, 1626, 1627})
            EnableItem(m_window, control, set.scratchRemoval);
        for (const int control : {1601, 1138, 1643, 1139})
            EnableItem(m_window, control, set.infraredRemoval);

        const int current = Frame().dustSetCurrent;
        EnableItem(m_window, kNewSet, CountSets() < kMaximumDustSets);
        EnableItem(m_window, kDeleteSet, CountSets() > 1);
        EnableItem(m_window, kMoveLeft, current > 1);
        EnableItem(m_window, kMoveRight, current < CountSets());
        EnableItem(m_window, kResetSet,
                   !HaveEqualDustValues(set, DefaultsOf(current, UsesInfrared()), true));
        EnableItem(m_window, kSmallPart, m_pictures.HasPicture());
        EnableItem(m_window, kSuggest,
                   m_pictures.HasPicture() && (set.generalRemoval || set.infraredRemoval));
        EnableItem(m_window, kMaskTool, m_pictures.HasPicture());
        m_masks.Show();
        m_presets.ShowCurrent();
        ShowLegend();
        if (!m_pictures.HasPicture())
            DrawHint(m_window, kNavigator, LoadString(kHintText), GetWarningColor());
    }

    void ShowLegend() {
        const HWND legend = GetDlgItem(m_window, kLegend);
        ShowWindow(legend, View() == DustView::kMarked ? SW_SHOW : SW_HIDE);
        if (View() != DustView::kMarked) return;
        RECT area;
        GetClientRect(legend, &area);
        const DrawingContext dc(legend);
        FillItemRect(legend, 0, nullptr, GetSysColor(COLOR_BTNFACE), dc);
        SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
        const int height = area.bottom / 2;
        const auto draw = [&](int row, COLORREF color, int text) {
            const int top = row * height;
            const RECT mark{2, top + height / 4, 2 + height / 2, top + height * 3 / 4};
            FillItemRect(legend, 0, &mark, color, dc);
            DrawTextTransparent(legend, LoadString(text), {height, top, area.right, top + height},
                                DT_LEFT | DT_VCENTER | DT_SINGLELINE, nullptr, dc);
        };
        draw(0, RGB(208, 0, 0), kDefectText);
        draw(1, RGB(0, 160, 0), kRejectedText);
    }

    bool OnToolCommand(int control, int notification) override {
        if (m_masks.HandleCommand(control, notification)) return true;
        if (HandleView(control) || HandleSets(control)) return true;
        switch (control) {
            case kNavigator:
                if (notification == STN_CLICKED) PressNavigator();
                return true;
            case kReadPicture:
                ReadPicture();
                return true;
            case kSuggest:
                SuggestValues();
                return true;
            case kPresets:
                if (notification == CBN_SELCHANGE) m_presets.HandleChoice();
                return true;
            default:
                return HandleChoice(control);
        }
    }

    bool HandleView(int control) {
        DustView view = View();
        switch (control) {
            case kUncorrectedView:
                view = DustView::kUncorrected;
                break;
            case kMarkedView:
                view = DustView::kMarked;
                break;
            case kCorrectedView:
                view = DustView::kCorrected;
                break;
            case kSmallPart:
                m_pictures.UseSmallPart(IsItemChecked(m_window, kSmallPart));
                Changed();
                return true;
            case kExpert:
                WritableGeneralSettings().internalDSCExpertModeOn =
                    IsItemChecked(m_window, kExpert);
                RepairSets();
                Arrange();
                Changed();
                return true;
            default:
                return false;
        }
        WritableGeneralSettings().internalDSCDisplayMode = static_cast<int32_t>(view);
        Changed();
        return true;
    }

    bool HandleSets(int control) {
        const auto change = [&](const auto& action) {
            TakeUndoPoint();
            action();
            Changed();
            return true;
        };
        switch (control) {
            case kNewSet:
                return change([&] { AddSet(); });
            case kDeleteSet:
                return change([&] { DeleteSet(); });
            case kMoveLeft:
                return change([&] { MoveSet(-1); });
            case kMoveRight:
                return change([&] { MoveSet(1); });
            case kResetSet:
                return change([&] { ResetSet(); });
            default:
                return false;
        }
    }

    // Check boxes and radio buttons.
    bool HandleChoice(int control) {
        DustSettings set = Current();
        switch (control) {
            case kGeneral:
            case kScratches:
            case kInfrared:
                ChooseWays(set, control, IsItemChecked(m_window, control));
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
                set.whiteScratches = control == kWhiteScratches;
                break;
            case kHorizontal:
            case kVertical:
                set.verticalScratches = control == kVertical;
                break;
            default:
                return false;
        }
        if (set == Current()) {
            ShowValues();
            return true;
        }
        TakeUndoPoint();
        Current() = set;
        Changed();
        return true;
    }

    bool OnTabChosen(int, int tab) override {
        Frame().dustSetCurrent = static_cast<int16_t>(std::clamp(tab + 1, 1, CountSets()));
        Changed();
        return true;
    }

    // The set keeps its mask.
    void ApplyPreset(std::span<const uint8_t> data) {
        DustSettings preset;
        if (!RecordFromBytes(data, preset)) return;
        TakeUndoPoint();
        preset.maskName = Current().maskName;
        Current() = preset;
        RepairSets();
        Changed();
    }

    bool OnMouse(const MouseInput& mouse) override { return m_masks.HandleMouse(mouse); }

    // Masks are stored while they are drawn.
    ToolState PresentState() override { return ToolState(MaskBackup(kMaskType)); }
    void BringBackState(const ToolState& state) override {
        if (!state.As<MaskBackup>()->Restore()) ReportUnsavedMask();
    }
    void SaveForCancel() override {
        ToolDialog::SaveForCancel();
        m_storedMasks.emplace(kMaskType);
    }
    void RestoreForCancel() override {
        ToolDialog::RestoreForCancel();
        if (m_storedMasks && !m_storedMasks->Restore()) ReportUnsavedMask();
    }

    // --- The pictures -------------------------------------------------------------------------

    void ReadPicture() {
        EnableItem(m_window, kReadPicture, false);
        const std::string problem = m_pictures.Read(Frame());
        EnableItem(m_window, kReadPicture, true);
        if (!problem.empty()) {
            ShowError(problem);
        }
        Changed();
    }

    void SuggestValues() {
        if (!m_pictures.HasPicture()) return;
        TakeUndoPoint();
        DustSettings& set = Current();
        if (set.infraredRemoval) {
            const InfraredStrength strength = m_pictures.Source().SuggestStrength();
            set.infraredDetection = std::clamp(strength.detection, 1, 20);
            set.infraredDefectSize = static_cast<uint16_t>(strength.defectSize);
        } else {
            m_pictures.Source().SuggestValues(m_pictures.MiddlePart(), set);
        }
        Changed();
    }

    void UpdateToolPreview(bool) override {
        if (!m_pictures.HasPicture()) return;
        if (m_showsInfrared) return m_pictures.ShowInfrared();
        // Images that are delivered as they were scanned are only cleaned by infrared.
        const bool isUnprocessed = Frame().bitsPerChannel == 16 && Frame().hdrOutput;
        std::vector<DustSettings> sets;
        for (int index = 0; index < Frame().dustSetCurrent; ++index) {
            DustSettings& set = sets.emplace_back(
                PrepareDustSetForRun(DustSetAt(index), index + 1, IsExpert(), UsesInfrared()));
            if (isUnprocessed) set.generalRemoval = set.scratchRemoval = 0;
        }
        m_pictures.Show(sets, View(), LoadText(Current().maskName));
    }

    void DrawOnMask(const MaskPlace& place) {
        TakeUndoPoint();
        m_masks.DrawPressed(false, place);
    }

    // Here a plain press chooses the part that the preview shows.
    void PressNavigator() {
        if (m_pictures.HasPicture() && m_masks.ChangesMask()) {
            DrawOnMask(m_pictures.NavigatorPlace());
        } else if (m_pictures.DragPart()) {
            UpdateToolPreview(false);
        }
    }

    bool DrawsOnMask() const { return Current().maskName[0] != 0 && !m_showsInfrared; }

    // With Shift and Ctrl the mouse looks at the infrared channel.
    void FollowInfraredKeys() {
        const bool wants = UsesInfrared() && IsKeyDown(VK_SHIFT) && IsKeyDown(VK_CONTROL) &&
                           IsPointInItem(PreviewItem(), 0, GetCursorPos());
        if (std::exchange(m_showsInfrared, wants) != wants) UpdateToolPreview(false);
    }

    // A set's mask is drawn on. Without one, the picture is shown without corrections while the
    // button is down.
    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (!m_pictures.HasPicture() || mouse.isRightButton) return false;
        if (mouse.kind == MouseInput::Press && DrawsOnMask()) {
            DrawOnMask(m_pictures.PreviewPlace());
            return true;
        }
        if (m_pictures.UsesSmallPart()) return DragSmallPart(mouse);
        if (m_showsInfrared) return mouse.kind != MouseInput::Move;
        if (mouse.kind == MouseInput::Press && View() != DustView::kUncorrected) {
            m_pictures.ShowUncorrected();
            return true;
        }
        if (mouse.kind == MouseInput::Release) UpdateToolPreview(false);
        return mouse.kind != MouseInput::Move;
    }

    bool DragSmallPart(const MouseInput& mouse) {
        PartFrame& part = m_pictures.SmallPart();
        switch (mouse.kind) {
            case MouseInput::Press:
            case MouseInput::DoubleClick:
                part.Press(mouse.point);
                return true;
            case MouseInput::Move:
                if (part.Drag(mouse.point, m_pictures.PartSize())) Changed(true);
                return true;
            case MouseInput::Release:
                part.Release();
                return true;
        }
        return false;
    }

    int PreviewCursor() override {
        if (!m_pictures.HasPicture()) return 0;
        if (DrawsOnMask()) return m_masks.Cursor();
        if (!m_pictures.UsesSmallPart()) return 0;
        return PartFrame::CursorFor(m_pictures.SmallPart().GripAt(CursorOnPreview()));
    }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kCursorTimer) return false;
        if (!std::exchange(m_hasRoom, true)) LeaveRoomForTool(m_window);
        if (m_pictures.IsOutdated()) UpdateToolPreview(false);
        FollowInfraredKeys();
        m_pictures.TrackNavigatorHover();
        m_pictures.SetMaskLook(MaskLookByKeys());
        UpdatePreviewCursor();
        return true;
    }

    // Ctrl takes the outline away; together with Alt it shows what the mask leaves out.
    DustPictures::MaskLook MaskLookByKeys() const {
        using Look = DustPictures::MaskLook;
        const bool isActive = GetActiveWindow() == m_window || IsActiveWindowOwn();
        if (!isActive || !IsKeyDown(VK_CONTROL) || IsKeyDown(VK_SHIFT)) return Look::kOutline;
        return IsKeyDown(VK_MENU) ? Look::kRestHatched : Look::kHidden;
    }

    void OnToolClosed() override {
        KillTimer(m_window, kCursorTimer);
        TakeRoomBack();
    }

    static constexpr unsigned kCursorInterval = 100;  // ms
    static constexpr int kMargin = 10;                // template units

    bool m_usesInfrared = false;
    bool m_showsInfrared = false;
    bool m_hasRoom = false;  // its place is known when it is shown
    DustPictures m_pictures;
    MaskChoice m_masks;
    std::optional<MaskBackup> m_storedMasks;
    PresetBox m_presets;
    LayoutTable m_places;
};

}  // namespace

void RunDustScratchDialog(HWND owner) { DustDialog(owner).RunTool(); }

}  // namespace qm
