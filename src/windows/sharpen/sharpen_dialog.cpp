#include "windows/sharpen/sharpen_dialog.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "dialogs/sharpen.h"
#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/image/image_error.h"
#include "engine/preview/preview.h"
#include "engine/preview/sharpen_patch.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/units.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/sharpen/usm_presets.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "platform/base/string_table.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/preset_box.h"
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
    kFirstText = 60500,
    kUpdateText = kFirstText,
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
    kNamePresetText,
    kNoScreenFoundText,
    kPresetNameText,
    kNoScreenText = 60554,
};

constexpr FourCharCode kDialogSizeType = MakeFourCharCode("DMSU");
constexpr int32_t kDialogSizeId = 128;
constexpr int kCollapsedImage = 436;
constexpr int kExpandedImage = 437;
constexpr int kPatchCursor = 230;
constexpr unsigned kWatchInterval = 250;  // ms

// Intensity and threshold of the presets for grain.
constexpr std::array<std::array<int16_t, 2>, 3> kGrainValues{{{50, 15}, {75, 20}, {100, 25}}};

// The group of values for grain is opened by the person, and then stays open.
bool gShowsGrainValues = false;

class SharpenDialog : public ToolDialog {
 public:
    explicit SharpenDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kSharpening) {}

 private:
    // --- Opening and closing ----------------------------------------------------------------

    void InitTool() override {
        InitFrameSettings(m_defaults, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        FrameSettings& frame = CurrentFrame();
        m_limits = GetScanLimits(gCurrentImage);
        m_defaults.screenFrequency =
            static_cast<int16_t>(ClampScreenFrequency(kMagazineRuling, m_limits));
        m_pickText = GetItemText(m_window, kPickPatch);
        m_isNegative = gGeneralSettings.internalNegative != 0;
        if (IsDescreening()) {
            frame.screenFrequency = static_cast<int16_t>(FindPrintRuling(frame, m_limits));
            if (!CanShowScreen(m_limits)) SetItemString(m_window, kScreenGroup, kNoScreenText);
        }
        if (m_isNegative) {
            SetItemString(m_window, kLimitTitle, kSharpenDownToText);
            SetItemString(m_window, kSoftShadowsTitle, kHighlightsSoftText);
        }
        if (IsDescreening()) {
            SetItemString(m_window, kMonochrome, kDetectScreenText);
            SetItemString(m_window, kIntenseMoire, kIntenseMoireText);
        }
        FillLists();
        NameFields();
        RestoreSize();
        ArrangeGroups();
        m_pictures.Attach(m_window, kBefore, kAfter);
        if (const auto centre = LoadPatchCentre()) ReadPatch(*centre);
        SetTimer(m_window, kWatchTimer, kWatchInterval);
    }

    void OnToolClosed() override { SaveSize(); }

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

    // Both pictures grow with the dialog, so its width says everything.
    void SaveSize() {
        RECT client{};
        GetClientRect(m_window, &client);
        if (client.right > 0)
            AddResource(gPreferenceFile, kDialogSizeType, kDialogSizeId, RecordBytes(client), "");
    }
    void RestoreSize() {
        RECT client{};
        RECT stored{};
        RECT desktop{};
        GetClientRect(m_window, &client);
        if (!ReadResourceRecord(gPreferenceFile, kDialogSizeType, kDialogSizeId, stored) ||
            !GetDesktopRect(&desktop)) {
            return;
        }
        const int32_t widest = GetRectWidth(desktop) * 9 / 10;
        const int32_t width =
            std::clamp(stored.right, client.right, std::max(widest, client.right));
        RECT picture{};
        GetItemRect(m_window, kAfter, &picture);
        const double shape = double{1} * GetRectHeight(picture) / GetRectWidth(picture);
        ResizeItem(m_window, 0, width, client.bottom);
        GetItemRect(m_window, kAfter, &picture);
        const int32_t tallest = GetRectHeight(desktop) / 2;
        FitHeight(std::min(static_cast<int32_t>(GetRectWidth(picture) * shape), tallest));
    }

    // --- What is seen -----------------------------------------------------------------------

    bool IsDescreening() const { return IsDescreenMode(GetSharpenMode(CurrentFrame())); }
    bool IsGrain() const { return IsGrainMode(GetSharpenMode(CurrentFrame())); }

    // Values that are only seen while their group is unfolded; folding it resets them.
    bool HasFoldedValues() const {
        const FrameSettings& frame = CurrentFrame();
        return frame.usmSharpenUpTo != m_defaults.usmSharpenUpTo ||
               frame.usmLightContour != m_defaults.usmLightContour ||
               frame.usmDarkContour != m_defaults.usmDarkContour ||
               frame.usmShadowsSoft != m_defaults.usmShadowsSoft;
    }

    void ShowItems(std::initializer_list<int> items, bool show) {
        for (const int item : items) ShowItemUnlessOffscreen(m_window, item, show);
    }

    // Shows the groups and values that belong to the filter, when others are seen.
    void ArrangeGroups() {
        m_showsUsmValues |= HasFoldedValues();
        const Arrangement wanted{GetSharpenMode(CurrentFrame()), m_showsUsmValues,
                                 gShowsGrainValues};
        if (std::exchange(m_arranged, wanted) == wanted) return;
        RECT picture{};
        GetItemRect(m_window, kAfter, &picture);
        const bool isDescreening = IsDescreening();
        const bool usesUsm = !IsGrain() && GetSharpenMode(CurrentFrame()) != SharpenMode::Descreen;
        ShowItems({kScreenGroup, kScreenGuide, kScreenTitle, kScreenList, kRuling, kRulingUnit,
                   kAdaptationTitle, kAdaptation, kSensitivityTitle, kSensitivity, kRetainEdges,
                   kRetainText, kIntenseMoire, kUseUsm},
                  isDescreening);
        ShowItems({kGrainGroup, kGrainFold, kGrainPresetsTitle, kGrainPresets}, IsGrain());
        ShowItems({kGrainIntensityTitle, kGrainIntensitySlider, kGrainIntensity,
                   kGrainThresholdTitle, kGrainThresholdSlider, kGrainThreshold},
                  IsGrain() && gShowsGrainValues);
        ShowItems({kUsmGroup, kIntensityTitle, kIntensitySlider, kIntensity, kIntensityUnit,
                   kThresholdTitle, kThresholdSlider, kThreshold, kThresholdUnit, kMatrixTitle,
                   kMatrix, kAutoTitle, kAutoLevels, kPresetsTitle, kPresets, kUsmFold},
                  usesUsm);
        ShowItems(
            {kOversharpenTitle, kOversharpenSlider, kOversharpen, kOversharpenUnit, kLimitTitle,
             kLimitSlider, kLimit, kLimitUnit, kLightContourTitle, kLightContourSlider,
             kLightContour, kLightContourUnit, kDarkContourTitle, kDarkContourSlider, kDarkContour,
             kDarkContourUnit, kSoftShadowsTitle, kSoftShadows},
            usesUsm && m_showsUsmValues);
        ShowGuides();
        SetButtonImageIfChanged(m_window, kUsmFold,
                                LoadBitmap(m_showsUsmValues ? kExpandedImage : kCollapsedImage));
        SetButtonImageIfChanged(m_window, kGrainFold,
                                LoadBitmap(gShowsGrainValues ? kExpandedImage : kCollapsedImage));
        FitHeight(GetRectHeight(picture));
    }

    // Makes the window as high as the pictures need with this height.
    void FitHeight(int32_t pictureHeight) {
        // The least height of the window follows when its controls have their new places.
        for (int i = 0; i < 3; ++i) {
            RECT picture{};
            RECT client{};
            GetItemRect(m_window, kAfter, &picture);
            GetClientRect(m_window, &client);
            const int32_t missing = pictureHeight - GetRectHeight(picture);
            if (missing == 0) return;
            ResizeItem(m_window, 0, client.right, client.bottom + missing);
        }
    }

    void ShowValues() override {
        const FrameSettings& frame = CurrentFrame();
        ArrangeGroups();
        SetWindowText(m_window, GetSharpenModeName(GetSharpenMode(frame)));
        ShowTitles();
        SetItemCheck(m_window, kMonochrome,
                     IsDescreening() ? m_detectsScreen
                                     : gGeneralSettings.internalUnsharpPrevMonochrome != 0);
        SetItemCheck(m_window, kIntenseMoire, !frame.descreenSmallWindow);
        SetItemCheck(m_window, kUseUsm, GetSharpenMode(frame) == SharpenMode::UsmDescreen);
        SetItemCheck(m_window, kSoftShadows, frame.usmShadowsSoft);
        SetItemCheck(m_window, kRetainEdges, frame.retainEdges);
        SetItemCheck(m_window, kRetainText, frame.retainEdges && frame.retainText);
        for (const int item : {kAdaptation, kAdaptationTitle, kRetainText})
            EnableItem(m_window, item, frame.retainEdges);
        for (const int item : {kSensitivity, kSensitivityTitle})
            EnableItem(m_window, item, frame.retainEdges && frame.retainText);
        SetItemTextIfChanged(
            m_window, kRulingUnit,
            gGeneralSettings.generalMeasureUnitsA ? LoadString(kLinesPerCentimetreText) : "lpi");
        EnableItem(m_window, kReset, HasChangedSharpenSettings(frame, m_defaults));

        ComboSelect(m_window, kMatrix, frame.usmMatrix + 1);
        ComboSelect(m_window, kScreenList, FindScreenEntry());
        const auto grain = std::ranges::find(
            kGrainValues, std::array<int16_t, 2>{frame.grainIntensity, frame.grainThreshold});
        ComboSelect(
            m_window, kGrainPresets,
            grain == kGrainValues.end() ? 1 : static_cast<int>(grain - kGrainValues.begin()) + 2);
        ComboSelect(m_window, kAutoLevels, FindAutoEntry());
        m_presets.ShowCurrent();
    }

    void ShowTitles() {
        using enum SharpenMode;
        const auto show = [&](int before, int after) {
            SetItemString(m_window, kBeforeTitle, before);
            SetItemString(m_window, kAfterTitle, after);
        };
        const SharpenMode mode = GetSharpenMode(CurrentFrame());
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

    // --- Values -----------------------------------------------------------------------------

    double RulingUnit() const {
        return gGeneralSettings.generalMeasureUnitsA ? kUnitsPerInch[1] : 1.0;
    }

    void NameFields() {
        const auto field = [](int edit, int slider, int16_t FrameSettings::*setting) {
            return NumberField{.edit = edit,
                               .slider = slider,
                               .value = [setting] { return CurrentFrame().*setting; },
                               .setValue =
                                   [setting](double value) {
                                       CurrentFrame().*setting = static_cast<int16_t>(value);
                                   }};
        };
        const auto slider = [](int item, float FrameSettings::*setting) {
            return NumberField{.slider = item,
                               .smallest = 1,
                               .value = [setting] { return CurrentFrame().*setting; },
                               .setValue =
                                   [setting](double value) {
                                       CurrentFrame().*setting = static_cast<float>(value);
                                   }};
        };
        NumberField intensity = field(kIntensity, kIntensitySlider, &FrameSettings::usmIntensity);
        intensity.largest = 500;
        intensity.sliderScale = {{0, 50, 75, 95, 100}, {0, 100, 200, 400, 500}};
        NumberField threshold{.edit = kThreshold,
                              .slider = kThresholdSlider,
                              .largest = 10,
                              .decimals = 1,
                              .value = [] { return CurrentFrame().usmThreshold / 10.0; },
                              .setValue =
                                  [](double value) {
                                      CurrentFrame().usmThreshold =
                                          static_cast<int8_t>(std::lround(value * 10));
                                  },
                              .sliderScale = {{0, 50, 100}, {0, 2.5, 10}}};
        // Negatives are sharpened in the tones of the film, which run the other way.
        NumberField limit{.edit = kLimit,
                          .slider = kLimitSlider,
                          .value =
                              [this] {
                                  const int value = CurrentFrame().usmSharpenUpTo;
                                  return m_isNegative ? 100 - value : value;
                              },
                          .setValue =
                              [this](double value) {
                                  CurrentFrame().usmSharpenUpTo =
                                      static_cast<int16_t>(m_isNegative ? 100 - value : value);
                              }};
        NumberField ruling{
            .edit = kRuling,
            .largest = 32767,
            .value =
                [this] { return std::floor(CurrentFrame().screenFrequency / RulingUnit() + 0.5); },
            .setValue =
                [this](double value) {
                    m_detectsScreen = false;
                    SetRuling(static_cast<int>(std::lround(value * RulingUnit())));
                },
            .limits =
                [this] {
                    const double unit = RulingUnit();
                    return NumberRange{std::ceil(ClampScreenFrequency(1, m_limits) / unit),
                                       std::floor(ClampScreenFrequency(32767, m_limits) / unit)};
                }};
        SetFields({std::move(intensity), std::move(threshold), std::move(limit), std::move(ruling),
                   field(kOversharpen, kOversharpenSlider, &FrameSettings::usmOversharpen),
                   field(kLightContour, kLightContourSlider, &FrameSettings::usmLightContour),
                   field(kDarkContour, kDarkContourSlider, &FrameSettings::usmDarkContour),
                   field(kGrainIntensity, kGrainIntensitySlider, &FrameSettings::grainIntensity),
                   field(kGrainThreshold, kGrainThresholdSlider, &FrameSettings::grainThreshold),
                   slider(kAdaptation, &FrameSettings::descreenAdaptation),
                   slider(kSensitivity, &FrameSettings::descreenSensitivity)});
    }

    void SetRuling(int ruling) { SetPrintRuling(CurrentFrame(), ruling, m_limits); }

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
                            .nameQuestion = kNamePresetText,
                            .isCurrent =
                                [](std::span<const uint8_t> preset) {
                                    return HasUsmPreset(preset, CurrentFrame());
                                },
                            .apply =
                                [this](std::span<const uint8_t> preset) {
                                    Change([&] { ApplyUsmPreset(preset, CurrentFrame()); });
                                    m_showsUsmValues |= HasFoldedValues();
                                    ArrangeGroups();
                                },
                            .record = [] { return MakeUsmPreset(CurrentFrame()); }};
        m_presets.Attach(m_window, kPresets, std::move(source),
                         {.remove = kDeletePresetText, .save = kSavePresetText});
    }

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

    // --- Commands ---------------------------------------------------------------------------

    bool OnToolCommand(int control, int notification) override {
        FrameSettings& frame = CurrentFrame();
        if (notification == CBN_SELCHANGE) return ChooseFromList(control);
        switch (control) {
            case kZoomOut:
            case kZoomIn:
                m_pictures.ChangeZoom(control == kZoomIn ? 1 : -1);
                SetItemText(m_window, kZoomText, std::to_string(m_pictures.Zoom()) + "x");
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
                if (IsDescreening()) {
                    m_detectsScreen = IsItemChecked(m_window, kMonochrome);
                    if (m_detectsScreen) DetectScreen();
                } else {
                    WritableGeneralSettings().internalUnsharpPrevMonochrome =
                        IsItemChecked(m_window, kMonochrome);
                    m_pictures.Update();
                }
                return true;
            case kIntenseMoire:
                return Change([&] { frame.descreenSmallWindow = !frame.descreenSmallWindow; });
            case kRetainEdges:
                return Change([&] {
                    frame.retainEdges = !frame.retainEdges;
                    if (!frame.retainEdges) frame.retainText = 0;
                });
            case kRetainText:
                return Change([&] { frame.retainText = !frame.retainText; });
            case kSoftShadows:
                return Change([&] { frame.usmShadowsSoft = !frame.usmShadowsSoft; });
            case kUseUsm:
                return Change([&] {
                    ChooseSharpenMode(frame, GetSharpenMode(frame) == SharpenMode::UsmDescreen
                                                 ? SharpenMode::Descreen
                                                 : SharpenMode::UsmDescreen);
                });
            case kRulingUnit:
                WritableGeneralSettings().generalMeasureUnitsA =
                    !gGeneralSettings.generalMeasureUnitsA;
                Changed();
                return true;
            case kUsmFold:
                m_showsUsmValues = !m_showsUsmValues;
                if (m_showsUsmValues) {
                    ShowValues();
                    return true;
                }
                return Change([&] {
                    frame.usmSharpenUpTo = m_defaults.usmSharpenUpTo;
                    frame.usmLightContour = m_defaults.usmLightContour;
                    frame.usmDarkContour = m_defaults.usmDarkContour;
                    frame.usmShadowsSoft = m_defaults.usmShadowsSoft;
                });
            case kGrainFold:
                gShowsGrainValues = !gShowsGrainValues;
                ShowValues();
                return true;
            case kMovies:
                ShowHelpMenu(Movies(), GetCursorPos(), m_window);
                return true;
            case kScreenGuide:
                ShowHelpMenu({&kGuideTopic, 1}, GetCursorPos(), m_window);
                return true;
            default:
                return false;
        }
    }

    template <class Body>
    bool Change(const Body& change) {
        TakeUndoPoint();
        change();
        Changed();
        return true;
    }

    bool ChooseFromList(int control) {
        FrameSettings& frame = CurrentFrame();
        const int entry = ComboGetSelection(m_window, control);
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
                    const auto& values = kGrainValues[entry - 2];
                    frame.grainIntensity = values[0];
                    frame.grainThreshold = values[1];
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

    std::span<const HelpTopic> Movies() const {
        return {IsDescreening() ? &kDescreenMovie : &kUsmMovie, 1};
    }
    void ShowGuides() {
        const auto show = [&](int item, const HelpTopic& topic, bool isWanted) {
            ShowItems({item}, isWanted && HelpFileExists(topic.kind, topic.key));
        };
        show(kMovies, Movies().front(), !IsGrain());
        show(kScreenGuide, kGuideTopic, IsDescreening());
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

    void UpdateToolPreview(bool isMoving) override {
        // Another resolution for the scan comes with "Ret. edges".
        if (m_pictures.Patch() && !m_pictures.Patch().IsReadFor(CurrentFrame()))
            return ReadPatch(m_pictures.Centre());
        m_pictures.Update();
        if (!isMoving) ToolDialog::UpdateToolPreview(false);
    }

    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (!m_picksPatch || mouse.isRightButton || mouse.kind != MouseInput::Press) return false;
        m_picksPatch = false;
        m_pictures.ResetZoom();
        SetItemText(m_window, kZoomText, "1x");
        ReadPatch(PreviewPointToImage(GetPreviewGeometry(), mouse.point, true));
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

    static constexpr std::array kAutoLevelModes{
        SharpenMode::NoFilter,         SharpenMode::AutoSharpenLess2, SharpenMode::AutoSharpenLess1,
        SharpenMode::AutoSharpenLess,  SharpenMode::AutoSharpen,      SharpenMode::AutoSharpenMore,
        SharpenMode::AutoSharpenMore1, SharpenMode::AutoSharpenMore2};

    inline static const HelpTopic kUsmMovie{HelpKind::kMovie, "MovieUSM", kUsmMovieText};
    inline static const HelpTopic kDescreenMovie{HelpKind::kMovie, "MovieDescreening",
                                                 kDescreenMovieText};
    inline static const HelpTopic kGuideTopic{HelpKind::kDocument, "GuideDescreen"};

    FrameSettings m_defaults;
    ScanLimits m_limits;
    bool m_isNegative = false;
    bool m_showsUsmValues = false;
    struct Arrangement {
        SharpenMode mode = SharpenMode::NoFilter;
        bool showsUsmValues = false;
        bool showsGrainValues = false;
        bool operator==(const Arrangement&) const = default;
    } m_arranged;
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
