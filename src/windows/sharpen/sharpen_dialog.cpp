#include "windows/sharpen/sharpen_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "dialogs/sharpen.h"
#include "engine/base/alerts.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/image/image_error.h"
#include "engine/preview/preview.h"
#include "engine/preview/sharpen_patch.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/units.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/sharpen/usm_presets.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "platform/base/string_table.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/control_sets.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/presets/preset_box.h"
#include "windows/sharpen/filter_groups.h"
#include "windows/sharpen/patch_pictures.h"

namespace qm {
using namespace dialogs::sharpen;
namespace {

enum Text {
    kFirstGrainPreset = 52,  // "<Custom>", then the presets
    kLastGrainPreset = 55,
    kFirstScreen = 70,  // likewise
    kLastScreen = 73,
    kFirstMatrix = 458,
    kLastMatrix = 460,
    kSavePresetText = 404,
    kDeletePresetText = 414,
    kUsmMovieText = 598,
    kDescreenMovieText = 671,
    kUpdateText = 60500,
    kDetectScreenText,
    kIntenseMoireText,
    kSharpenedText,
    kNotSharpenedText,
    kDescreenedText,
    kNotDescreenedText,
    kDescreenedAndSharpenedText,
    kWithoutGrainText,
    kWithGrainText,
    kSharpenDownToText,
    kHighlightsSoftText,
    kLinesPerCentimetreText,
    kPresetQuestionText,
    kNoScreenFoundText,
    kPresetNameText,
    kNoScreenText = 60554,
};

constexpr int kPatchCursor = 230;
constexpr unsigned kWatchInterval = 250;  // ms

const HelpTopic kUsmMovie{HelpKind::kMovie, "MovieUSM", kUsmMovieText};
const HelpTopic kDescreenMovie{HelpKind::kMovie, "MovieDescreening", kDescreenMovieText};
const HelpTopic kDescreenGuide{HelpKind::kDocument, "GuideDescreen"};

// In the order of their lists.
constexpr std::array kAutoLevelModes{SharpenMode::NoFilter,         SharpenMode::AutoSharpenLess2,
                                     SharpenMode::AutoSharpenLess1, SharpenMode::AutoSharpenLess,
                                     SharpenMode::AutoSharpen,      SharpenMode::AutoSharpenMore,
                                     SharpenMode::AutoSharpenMore1, SharpenMode::AutoSharpenMore2};
struct GrainPreset {
    int16_t intensity;
    int16_t threshold;
};
constexpr std::array<GrainPreset, 3> kGrainValues{{{50, 15}, {75, 20}, {100, 25}}};

// The group of values for grain is opened by the person, and then stays open.
bool gShowsGrainValues = false;

class SharpenDialog : public ToolDialog {
 public:
    explicit SharpenDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kSharpening) {}

 private:
    static SharpenMode Mode() { return GetSharpenMode(CurrentFrame()); }
    static bool IsDescreening() { return IsDescreenMode(Mode()); }
    static bool IsGrain() { return IsGrainMode(Mode()); }

    // --- Opening and closing ----------------------------------------------------------------

    void InitTool() override {
        InitFrameSettings(m_defaults, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        m_limits = GetScanLimits(gCurrentImage);
        m_defaults.screenFrequency =
            static_cast<int16_t>(ClampScreenFrequency(kMagazineRuling, m_limits));
        m_isNegative = gGeneralSettings.internalNegative != 0;
        if (IsDescreening()) {
            CurrentFrame().screenFrequency =
                static_cast<int16_t>(FindPrintRuling(CurrentFrame(), m_limits));
        }
        ShowTexts();
        FillLists();
        SetFields(DescribeFields());
        m_groups.Attach(m_window);
        m_hasMovie = !IsGrain() && HasHelp(Movie());
        m_hasScreenGuide = IsDescreening() && HasHelp(kDescreenGuide);
        ShowGroups();
        m_pictures.Attach(m_window, kBefore, kAfter);
        if (const auto centre = LoadPatchCentre()) ReadPatch(*centre);
        SetTimer(m_window, kWatchTimer, kWatchInterval);
    }

    // Some depend on the picture and on the kind of filter.
    void ShowTexts() {
        m_pickText = GetItemText(m_window, kPickPatch);
        if (m_isNegative) {
            SetItemString(m_window, kLimitLabel, kSharpenDownToText);
            SetItemString(m_window, kSoftShadowsLabel, kHighlightsSoftText);
        }
        if (!IsDescreening()) return;
        if (!CanShowScreen(m_limits)) SetItemString(m_window, kScreenGroup, kNoScreenText);
        SetItemString(m_window, kMonochrome, kDetectScreenText);
        SetItemString(m_window, kIntenseMoire, kIntenseMoireText);
    }

    void OnToolClosed() override { m_groups.SaveSize(); }

    void SaveForCancel() override {
        ToolDialog::SaveForCancel();
        m_savedMonochrome = gGeneralSettings.internalUnsharpPrevMonochrome;
        m_savedUnit = gGeneralSettings.generalMeasureUnitsA;
    }
    void RestoreForCancel() override {
        ToolDialog::RestoreForCancel();
        WritableGeneralSettings().internalUnsharpPrevMonochrome = m_savedMonochrome;
        WritableGeneralSettings().generalMeasureUnitsA = m_savedUnit;
        // Read again for the old values, it would be measured, and the frame changed by that.
        m_pictures.Forget();
    }
    void ResetValues() override {
        ResetSharpenSettings(CurrentFrame(), m_defaults);
        CurrentFrame().screenFrequency = m_defaults.screenFrequency;
        m_detectsScreen = false;
    }

    // --- What is seen -----------------------------------------------------------------------

    void ShowValues() override {
        ShowGroups();
        SetWindowText(m_window, GetSharpenModeName(Mode()));
        ShowTitles();
        SetItemCheck(m_window, kMonochrome,
                     IsDescreening() ? m_detectsScreen
                                     : gGeneralSettings.internalUnsharpPrevMonochrome != 0);
        ShowScreen();
        ShowGrainPreset();
        SetItemCheck(m_window, kSoftShadows, CurrentFrame().usmShadowsSoft);
        ComboSelect(m_window, kMatrix, CurrentFrame().usmMatrix + 1);
        ComboSelect(m_window, kAutoLevels, FindAutoEntry());
        m_presets.ShowCurrent();
        EnableItem(m_window, kReset, HasChangedSharpenSettings(CurrentFrame(), m_defaults));
    }

    void ShowScreen() {
        const FrameSettings& frame = CurrentFrame();
        const bool retainsText = frame.retainEdges && frame.retainText;
        ComboSelect(m_window, kScreenList, FindScreenEntry());
        SetItemTextIfChanged(
            m_window, kRulingUnit,
            gGeneralSettings.generalMeasureUnitsA ? LoadString(kLinesPerCentimetreText) : "lpi");
        SetItemCheck(m_window, kIntenseMoire, !frame.descreenSmallWindow);
        SetItemCheck(m_window, kUseUsm, Mode() == SharpenMode::UsmDescreen);
        SetItemCheck(m_window, kRetainEdges, frame.retainEdges);
        SetItemCheck(m_window, kRetainText, retainsText);
        EnableItems(m_window, {kAdaptation, kAdaptationLabel, kRetainText}, frame.retainEdges);
        EnableItems(m_window, {kSensitivity, kSensitivityLabel}, retainsText);
    }

    void ShowTitles() {
        using enum SharpenMode;
        const auto show = [&](int before, int after) {
            SetItemString(m_window, kBeforeTitle, before);
            SetItemString(m_window, kAfterTitle, after);
        };
        const SharpenMode mode = Mode();
        if (IsDescreenMode(mode) && !CanShowScreen(m_limits))
            return show(kNotDescreenedText,
                        mode == UsmDescreen ? kSharpenedText : kNotDescreenedText);
        switch (mode) {
            case Descreen:
                return show(kNotDescreenedText, kDescreenedText);
            case UsmDescreen:
                return show(kNotDescreenedText, kDescreenedAndSharpenedText);
            case Grain:
            case GrainUsm:
                return show(kWithGrainText, kWithoutGrainText);
            default:
                return show(kNotSharpenedText, kSharpenedText);
        }
    }

    void ShowGroups() {
        m_showsUsmValues |= HasFoldedValues();
        m_groups.Show({.mode = Mode(),
                       .usmValues = m_showsUsmValues,
                       .grainValues = gShowsGrainValues,
                       .movie = m_hasMovie,
                       .screenGuide = m_hasScreenGuide});
        ShowFolded(m_window, kFoldUsmValues, !m_showsUsmValues);
        ShowFolded(m_window, kFoldGrainValues, !gShowsGrainValues);
    }

    static bool HasHelp(const HelpTopic& topic) { return HelpFileExists(topic.kind, topic.key); }
    static const HelpTopic& Movie() { return IsDescreening() ? kDescreenMovie : kUsmMovie; }

    // Values that are only seen while their group is unfolded; folding it resets them.
    bool HasFoldedValues() const {
        const FrameSettings& frame = CurrentFrame();
        return frame.usmSharpenUpTo != m_defaults.usmSharpenUpTo ||
               frame.usmLightContour != m_defaults.usmLightContour ||
               frame.usmDarkContour != m_defaults.usmDarkContour ||
               frame.usmShadowsSoft != m_defaults.usmShadowsSoft;
    }

    void FoldUsmValues() {
        FrameSettings& frame = CurrentFrame();
        frame.usmSharpenUpTo = m_defaults.usmSharpenUpTo;
        frame.usmLightContour = m_defaults.usmLightContour;
        frame.usmDarkContour = m_defaults.usmDarkContour;
        frame.usmShadowsSoft = m_defaults.usmShadowsSoft;
        m_showsUsmValues = false;
    }

    // --- Numbers ----------------------------------------------------------------------------

    std::vector<NumberField> DescribeFields() {
        NumberField intensity = Number(kIntensity, kIntensitySlider, &FrameSettings::usmIntensity);
        intensity.largest = 500;
        intensity.sliderScale = {{0, 50, 75, 95, 100}, {0, 100, 200, 400, 500}};
        return {std::move(intensity),
                DescribeThreshold(),
                Number(kOversharpen, kOversharpenSlider, &FrameSettings::usmOversharpen),
                DescribeLimit(),
                Number(kLightContour, kLightContourSlider, &FrameSettings::usmLightContour),
                Number(kDarkContour, kDarkContourSlider, &FrameSettings::usmDarkContour),
                Number(kGrainIntensity, kGrainIntensitySlider, &FrameSettings::grainIntensity),
                Number(kGrainThreshold, kGrainThresholdSlider, &FrameSettings::grainThreshold),
                DescribeRuling(),
                Slider(kAdaptation, &FrameSettings::descreenAdaptation),
                Slider(kSensitivity, &FrameSettings::descreenSensitivity)};
    }

    static NumberField Number(int edit, int slider, int16_t FrameSettings::*setting) {
        return {
            .edit = edit,
            .slider = slider,
            .value = [setting] { return CurrentFrame().*setting; },
            .setValue =
                [setting](double value) { CurrentFrame().*setting = static_cast<int16_t>(value); }};
    }
    static NumberField Slider(int slider, float FrameSettings::*setting) {
        return {
            .slider = slider,
            .smallest = 1,
            .value = [setting] { return CurrentFrame().*setting; },
            .setValue =
                [setting](double value) { CurrentFrame().*setting = static_cast<float>(value); }};
    }

    static NumberField DescribeThreshold() {
        return {.edit = kThreshold,
                .slider = kThresholdSlider,
                .largest = 10,
                .decimals = 1,
                .value = [] { return CurrentFrame().usmThreshold / 10.0; },
                .setValue =
                    [](double value) {
                        CurrentFrame().usmThreshold = static_cast<int8_t>(std::lround(value * 10));
                    },
                .sliderScale = {{0, 50, 100}, {0, 2.5, 10}}};
    }

    // Negatives are sharpened in the tones of the film, which run the other way.
    NumberField DescribeLimit() const {
        const auto turned = [isNegative = m_isNegative](double value) {
            return isNegative ? 100 - value : value;
        };
        return {.edit = kLimit,
                .slider = kLimitSlider,
                .value = [turned] { return turned(CurrentFrame().usmSharpenUpTo); },
                .setValue =
                    [turned](double value) {
                        CurrentFrame().usmSharpenUpTo = static_cast<int16_t>(turned(value));
                    }};
    }

    // --- The screen of a print --------------------------------------------------------------

    // Stored in lines per inch, typed in lines per inch or centimetre.
    NumberField DescribeRuling() {
        return {
            .edit = kRuling,
            .largest = 32767,
            .value = [] { return std::floor(CurrentFrame().screenFrequency / RulingUnit() + 0.5); },
            .setValue =
                [this](double value) {
                    m_detectsScreen = false;
                    SetRuling(static_cast<int>(std::lround(value * RulingUnit())));
                },
            .limits =
                [this] {
                    return NumberRange{
                        std::ceil(ClampScreenFrequency(1, m_limits) / RulingUnit()),
                        std::floor(ClampScreenFrequency(32767, m_limits) / RulingUnit())};
                }};
    }
    static double RulingUnit() {
        return gGeneralSettings.generalMeasureUnitsA ? kUnitsPerInch[1] : 1.0;
    }

    void SetRuling(int ruling) { SetPrintRuling(CurrentFrame(), ruling, m_limits); }

    int FindScreenEntry() const {
        for (int entry = 2; entry <= kLastScreen - kFirstScreen + 1; ++entry) {
            if (ClampScreenFrequency(RulingOfEntry(entry), m_limits) ==
                CurrentFrame().screenFrequency)
                return entry;
        }
        return 1;
    }
    static int RulingOfEntry(int entry) {
        return ParseScreenFrequency(LoadString(kFirstScreen + entry - 1));
    }

    void DetectScreen() {
        if (!m_pictures.Patch()) return;
        if (const auto ruling = m_pictures.Patch().MeasureRuling(CurrentFrame())) {
            Change([&] { SetRuling(*ruling); });
        } else {
            m_detectsScreen = false;
            ShowValues();
            ShowError(LoadString(kNoScreenFoundText));
        }
    }

    // --- Buttons ----------------------------------------------------------------------------

    bool OnToolCommand(int control, int notification) override {
        if (notification == CBN_SELCHANGE) return ChooseFromList(control);
        if (ChangePictures(control) || ChangeScreen(control)) return true;
        switch (control) {
            case kSoftShadows:
                return Change([] { Toggle(CurrentFrame().usmShadowsSoft); });
            case kFoldUsmValues:
                if (m_showsUsmValues) return Change([&] { FoldUsmValues(); });
                m_showsUsmValues = true;
                ShowValues();
                return true;
            case kFoldGrainValues:
                gShowsGrainValues = !gShowsGrainValues;
                ShowValues();
                return true;
            case kMovies:
                ShowHelpMenu({&Movie(), 1}, GetCursorPos(), m_window);
                return true;
            default:
                return false;
        }
    }

    static void Toggle(uint8_t& setting) { setting = !setting; }

    bool ChangePictures(int control) {
        switch (control) {
            case kZoomOut:
            case kZoomIn:
                m_pictures.ChangeZoom(control == kZoomIn ? 1 : -1);
                SetItemText(m_window, kZoom, std::to_string(m_pictures.Zoom()) + "x");
                return true;
            case kPickPatch:
                if (m_pictures.Patch() && IsKeyDown(VK_SHIFT)) {
                    ReadPatch(m_pictures.Centre());
                } else {
                    m_picksPatch = !m_picksPatch;
                    UpdatePreviewCursor();
                }
                return true;
            case kMonochrome:
                // While descreening, the check box finds the ruling of the patch.
                if (IsDescreening()) {
                    m_detectsScreen = IsItemChecked(m_window, kMonochrome);
                    if (m_detectsScreen) DetectScreen();
                } else {
                    WritableGeneralSettings().internalUnsharpPrevMonochrome =
                        IsItemChecked(m_window, kMonochrome);
                    m_pictures.Update();
                }
                return true;
            default:
                return false;
        }
    }

    bool ChangeScreen(int control) {
        FrameSettings& frame = CurrentFrame();
        switch (control) {
            case kIntenseMoire:
                return Change([&] { Toggle(frame.descreenSmallWindow); });
            case kRetainEdges:
                return Change([&] {
                    Toggle(frame.retainEdges);
                    if (!frame.retainEdges) frame.retainText = 0;
                });
            case kRetainText:
                return Change([&] { Toggle(frame.retainText); });
            case kUseUsm:
                return Change([&] {
                    ChooseSharpenMode(frame, Mode() == SharpenMode::UsmDescreen
                                                 ? SharpenMode::Descreen
                                                 : SharpenMode::UsmDescreen);
                });
            case kRulingUnit:
                Toggle(WritableGeneralSettings().generalMeasureUnitsA);
                Changed();
                return true;
            case kScreenGuide:
                ShowHelpMenu({&kDescreenGuide, 1}, GetCursorPos(), m_window);
                return true;
            default:
                return false;
        }
    }

    // --- Lists ------------------------------------------------------------------------------

    void FillLists() {
        AddStringResourcesToCombo(m_window, kScreenList, kFirstScreen, kLastScreen);
        AddStringResourcesToCombo(m_window, kMatrix, kFirstMatrix, kLastMatrix);
        AddStringResourcesToCombo(m_window, kGrainPresets, kFirstGrainPreset, kLastGrainPreset);
        for (const SharpenMode level : kAutoLevelModes)
            ComboAddString(m_window, kAutoLevels, GetSharpenModeName(level));
        AttachPresets();
    }

    void AttachPresets() {
        PresetSource source{.type = kUsmPresetType,
                            .size = kUsmPresetSize,
                            .proposedName = kPresetNameText,
                            .numbersNames = false,
                            .nameQuestion = kPresetQuestionText,
                            .isCurrent =
                                [](std::span<const uint8_t> preset) {
                                    return HasUsmPreset(preset, CurrentFrame());
                                },
                            .apply =
                                [this](std::span<const uint8_t> preset) {
                                    Change([&] { ApplyUsmPreset(preset, CurrentFrame()); });
                                    m_showsUsmValues |= HasFoldedValues();
                                    ShowGroups();
                                },
                            .record = [] { return MakeUsmPreset(CurrentFrame()); }};
        m_presets.Attach(m_window, kPresets, std::move(source),
                         {.remove = kDeletePresetText, .save = kSavePresetText});
    }

    bool ChooseFromList(int control) {
        FrameSettings& frame = CurrentFrame();
        const int entry = ComboGetSelection(m_window, control);
        // The first entry of most lists stands for all other values.
        const bool isNoChoice =
            entry < 1 || (entry == 1 && control != kMatrix && control != kPresets);
        if (isNoChoice) {
            ShowValues();
            return true;
        }
        switch (control) {
            case kScreenList:
                if (const int ruling = RulingOfEntry(entry); ruling > 0) {
                    m_detectsScreen = false;
                    Change([&] { SetRuling(ruling); });
                }
                return true;
            case kMatrix:
                return Change([&] { frame.usmMatrix = static_cast<uint8_t>(entry - 1); });
            case kGrainPresets:
                return Change([&] {
                    frame.grainIntensity = kGrainValues[entry - 2].intensity;
                    frame.grainThreshold = kGrainValues[entry - 2].threshold;
                });
            case kAutoLevels:
                return Change([&] {
                    const FrameSettings level = WithAutoLevel(kAutoLevelModes[entry - 1]);
                    frame.usmIntensity = level.usmIntensity;
                    frame.usmMatrix = level.usmMatrix;
                });
            case kPresets:
                m_presets.HandleChoice();
                return true;
            default:
                return false;
        }
    }

    void ShowGrainPreset() {
        const FrameSettings& frame = CurrentFrame();
        const auto preset = std::ranges::find_if(kGrainValues, [&](const GrainPreset& values) {
            return values.intensity == frame.grainIntensity &&
                   values.threshold == frame.grainThreshold;
        });
        const int position = static_cast<int>(preset - kGrainValues.begin());
        ComboSelect(m_window, kGrainPresets, preset == kGrainValues.end() ? 1 : position + 2);
    }

    // The values that a level has at the frame's resolution.
    static FrameSettings WithAutoLevel(SharpenMode level) {
        FrameSettings frame = CurrentFrame();
        frame.sharpenMode = static_cast<uint8_t>(level);
        AdaptAutoSharpening(frame);
        return frame;
    }
    static int FindAutoEntry() {
        for (size_t i = kAutoLevelModes.size() - 1; i > 0; --i) {
            const FrameSettings level = WithAutoLevel(kAutoLevelModes[i]);
            if (level.usmIntensity == CurrentFrame().usmIntensity &&
                level.usmMatrix == CurrentFrame().usmMatrix)
                return static_cast<int>(i) + 1;
        }
        return 1;
    }

    // --- The patch --------------------------------------------------------------------------

    void ReadPatch(const DoublePoint& centre) {
        const ImageError error = m_pictures.Read(centre);
        if (error != kNoImageError) {
            ShowError(GetImageErrorText(gCurrentImage.path, error));
        } else {
            SavePatchPlace(m_pictures.Patch(), CurrentFrame());
            if (m_detectsScreen) DetectScreen();
        }
        m_pictures.Update();
    }

    void OnPreviewUpdate(bool isMoving) override {
        // Another resolution for the scan comes with "Ret. edges".
        if (m_pictures.Patch() && !m_pictures.Patch().IsReadFor(CurrentFrame()))
            return ReadPatch(m_pictures.Centre());
        m_pictures.Update();
        if (!isMoving) ToolDialog::OnPreviewUpdate(false);
    }

    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (!m_picksPatch || mouse.isRightButton || mouse.kind != MouseInput::Press) return false;
        m_picksPatch = false;
        m_pictures.ResetZoom();
        SetItemText(m_window, kZoom, "1x");
        ReadPatch(PreviewPointToImage(GetPreviewGeometry(), mouse.point));
        UpdatePreviewCursor();
        return true;
    }
    int PreviewCursor() override { return m_picksPatch ? kPatchCursor : 0; }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kWatchTimer) return false;
        const bool hasPatch{m_pictures.Patch()};
        SetItemTextIfChanged(
            m_window, kPickPatch,
            hasPatch && IsKeyDown(VK_SHIFT) ? LoadString(kUpdateText) : m_pickText);
        if (!IsKeyDown(VK_LBUTTON) && m_pictures.HaveNewSize()) {
            if (hasPatch) {
                ReadPatch(m_pictures.Centre());
            } else {
                m_pictures.Update();
            }
        }
        return true;
    }

    void OnPaint() override { m_pictures.Draw(); }
    bool OnSetCursor(HWND) override { return m_pictures.OnSetCursor(); }
    bool OnMouse(const MouseInput& mouse) override { return m_pictures.OnMouse(mouse); }

    FrameSettings m_defaults;
    ScanLimits m_limits;
    bool m_isNegative = false;
    bool m_showsUsmValues = false;
    FilterGroups m_groups;
    bool m_hasMovie = false;
    bool m_hasScreenGuide = false;
    bool m_detectsScreen = false;
    uint8_t m_savedMonochrome = 0;
    uint8_t m_savedUnit = 0;
    PresetBox m_presets;

    PatchPictures m_pictures;
    bool m_picksPatch = false;
    std::string m_pickText;
};

}  // namespace

bool HasSharpenDialog(SharpenMode mode) {
    return mode == SharpenMode::Usm || mode == SharpenMode::Descreen ||
           mode == SharpenMode::UsmDescreen || IsGrainMode(mode);
}

void RunSharpenDialog(HWND owner) { SharpenDialog(owner).RunTool(); }

}  // namespace qm
