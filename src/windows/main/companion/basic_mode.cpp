#include "windows/main/companion/basic_mode.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/product_version.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/source_list.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/companion/companion_commands.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

constexpr int kOpenText = 26, kZoomText = 56, kPreviewText = 57, kProcessText = 82;
constexpr int kInchText = 650, kCentimetreText = 651, kPositiveText = 50, kNegativeText = 51;
constexpr int kInchUnit = 0, kCentimetreUnit = 1;
constexpr double kSmallestScale = 25, kLargestScale = 400;
constexpr int kFinestResolution = 300;

constexpr struct {
    int id;
    int resolution;
    int below;  // frames with less get this one
    int text;
} kResolutions[] = {{kWebResolution, 72, 111, 2601},
                    {kPrintResolution, 150, 225, 2604},
                    {kPhotoResolution, kFinestResolution, 32768, 2606}};

// Null for filters that need a dialog of their own.
std::string GetBasicFilterName(SharpenMode mode) {
    constexpr int kDescreening = 12;
    if (mode == SharpenMode::AutoDescreenIntense) return LoadString(kDescreening);
    const bool isOffered = mode == SharpenMode::NoFilter || IsAutoSharpenMode(mode);
    return isOffered ? GetSharpenModeName(mode) : "";
}

// Pixels per inch and one scale for both sides, whatever the fields of the palette show.
FrameNumberContext BasicNumbers() {
    FrameNumberContext numbers = CurrentFrameNumbers();
    numbers.resolutionUnit = 0;
    numbers.equalScales = true;
    numbers.keepsOutputWidth = numbers.keepsOutputHeight = false;
    return numbers;
}

bool HasInches() { return HasRealInches(gFrameSource.picture); }

// The inches of photographs mean nothing. Here they are as large as a photo print of all pixels.
double InchesPerShownInch() {
    if (HasInches()) return 1;
    return double{kFinestResolution} / std::max(gFrameSource.picture.xResolution, 1);
}

double GetScale(const FrameSettings& frame) {
    const FrameNumberContext numbers = BasicNumbers();
    return (GetFrameNumber(frame, FrameNumber::kScaleX, numbers) +
            GetFrameNumber(frame, FrameNumber::kScaleY, numbers)) /
           2 * InchesPerShownInch();
}

void SetScale(FrameSettings& frame, double scale) {
    SetFrameNumber(frame, FrameNumber::kScaleX,
                   std::clamp(scale, kSmallestScale, kLargestScale) / InchesPerShownInch(),
                   BasicNumbers());
}

const auto& FindResolution(int resolution) {
    return *std::ranges::find_if(kResolutions,
                                 [&](const auto& known) { return resolution < known.below; });
}

bool CanShowSize(const FrameSettings& frame) {
    const double shownScale = std::round(GetScale(frame));  // by the slider
    return frame.inputResolution == FindResolution(frame.inputResolution).resolution &&
           frame.scaleX == frame.scaleY && shownScale >= kSmallestScale &&
           shownScale <= kLargestScale;
}

// The nearest size that the window can show.
void AdaptSize(FrameSettings& frame) {
    int resolution = FindResolution(frame.inputResolution).resolution;
    double scale = GetScale(frame);
    if (!HasInches()) {
        // Photographs keep their pixels.
        resolution = kFinestResolution;
        scale = scale * frame.inputResolution / resolution;
    }
    SetFrameResolution(frame, resolution, BasicNumbers());
    frame.scaleY = frame.scaleX;
    SetScale(frame, scale);
}

// What the window can't show must not act unseen.
void AdaptToBasicMode(FrameSettings& frame) {
    WritableGeneralSettings().saveFileBatch = 0;
    if (gGeneralSettings.generalMeasureUnits > kCentimetreUnit)
        WritableGeneralSettings().generalMeasureUnits = kInchUnit;
    frame.qFactor = 1;
    frame.lockPixelDimension = 0;
    if (!CanShowSize(frame)) AdaptSize(frame);
    if (GetBasicFilterName(GetSharpenMode(frame)).empty())
        ChooseSharpenMode(frame, SharpenMode::NoFilter);
}

void Add(CompanionChoices& choices, int id, const std::string& name) {
    CompanionChoice& choice = choices.entries[choices.count++];
    StoreText(choice.name, name);
    choice.id = id;
}

std::vector<SharpenMode> ListFilters() { return BuildFilterModeTable(SharpenMode::NoFilter); }

std::string BuildCompanionTitle() {
    const std::string picture = ExtractPathFileName(gCurrentImage.path);
    return "Quillomere" + (picture.empty() ? "" : " " + picture) + " v" + GetFileVersionText();
}

CompanionInitBlock FillCompanionInitBlock(const FrameSettings& frame) {
    CompanionInitBlock block;
    if (RECT palette; GetWindowRect(GetControlPalette(), &palette)) {
        block.left = palette.left;
        block.top = palette.top;
    }
    StoreText(block.title, BuildCompanionTitle());
    // Not as the palette has it, which shows what Alt would do while that is held.
    const int openText = IsEditingJobEntry() ? kPreviewText
                         : IsPreviewZoomed() ? kZoomText
                                             : kOpenText;
    StoreText(block.openText, LoadString(openText));
    StoreText(block.processText, LoadString(kProcessText));
    StoreText(block.quitText, GetDlgItemText(GetControlPalette(), kQuitCommand));

    const std::vector<SharpenMode> filters = ListFilters();
    block.filters.selected = kFirstFilter;
    for (size_t i = 0; i < filters.size(); ++i) {
        const std::string name = GetBasicFilterName(filters[i]);
        const int id = kFirstFilter + static_cast<int>(i);
        if (name.empty()) continue;
        Add(block.filters, id, name);
        if (filters[i] == GetSharpenMode(frame)) block.filters.selected = id;
    }
    for (const auto& known : kResolutions) Add(block.resolutions, known.id, LoadString(known.text));
    block.resolutions.selected = FindResolution(frame.inputResolution).id;
    Add(block.originals, kPositiveOriginal, LoadString(kPositiveText));
    Add(block.originals, kNegativeOriginal, LoadString(kNegativeText));
    block.originals.selected =
        gGeneralSettings.internalNegative ? kNegativeOriginal : kPositiveOriginal;

    block.scale = GetScale(frame);
    block.width = frame.unrotatedRect.width / InchesPerShownInch();
    block.height = frame.unrotatedRect.height / InchesPerShownInch();
    block.rotation = OrientationSwapsAxes();
    StoreText(block.inchText, LoadString(kInchText));
    StoreText(block.centimetreText, LoadString(kCentimetreText));
    block.unit = gGeneralSettings.generalMeasureUnits;
    return block;
}

// The keys of the main window work in this one too.
bool TakeKey(const KeyInput& key) {
    const HWND basic = GetBasicWindow();
    return key.isPressed && GetTopWindow(key.control) == basic && IsWindowEnabled(basic) &&
           PressMainKey(key);
}

class BasicSession : private SessionView {
 public:
    ~BasicSession() override {
        if (!m_window) return;
        RemoveSessionWindow(this);
        SignalCompanion({.code = kCompanionShutdown});
    }
    bool Open() {
        Adapt();
        m_window = OpenCompanionWindow(FillCompanionInitBlock(CurrentFrame()), TakeCompanionCommand,
                                       GetMainWindow());
        if (!m_window) return false;
        AddOwnWindow(m_window, {.hasMainKeys = true});
        AddSessionWindow(this);
        m_keys.emplace(InputWatch::Watcher{.key = TakeKey});
        return true;
    }
    HWND Window() const { return m_window; }
    void ShowBusyState(bool isReading, const std::string& quitText) {
        const bool wasReading = std::exchange(m_isReading, isReading);
        if (isReading && !wasReading) SignalCompanion({.code = kCompanionReadingBegins});
        CompanionMessage message{.code = kCompanionQuitText};
        StoreText(message.text, quitText);
        SignalCompanion(message);
        if (!wasReading || isReading) return;
        SignalCompanion({.code = kCompanionReadingEnds});
        SessionChanged();  // the preview may be zoomed now
    }

 private:
    void Adapt() {
        // The frame of a job keeps what it was made with.
        if (gFrameList.empty() || IsEditingJobEntry()) return;
        FrameSettings& frame = CurrentFrame();
        const FrameSettings old = frame;
        AdaptToBasicMode(frame);
        if (std::ranges::equal(RecordBytes(old), RecordBytes(frame))) return;
        if (HasPreview()) UpdatePreview(frame);
        TheSessionView().FrameChanged();
    }
    void SessionChanged() override {
        if (m_isFollowing) return;
        const ScopedValue following(m_isFollowing, true);
        Adapt();
        const CompanionInitBlock block = FillCompanionInitBlock(CurrentFrame());
        SignalCompanion({.code = kCompanionState}, &block);
    }

    HWND m_window;
    std::optional<InputWatch> m_keys;
    bool m_isFollowing = false;
    bool m_isReading = false;  // a preview
};
std::unique_ptr<BasicSession> gBasic;

template <class Change>
void ChangeFrame(const Change& change) {
    SaveFrameSnapshot();
    change(CurrentFrame());
    if (HasPreview()) UpdatePreview(CurrentFrame());
    TheSessionView().FrameChanged();
}

// The panel and the preview follow them.
void ShowOtherControls() {
    ShowPictureSettingsPanel();
    if (!IsZoomed(GetMainWindow())) return;
    FollowMaximisedWindow(true);
    LayoutMainWindow();
}

}  // namespace

void AskForBasicMode() {
    constexpr int kQuestion = 339;
    if (!IsCompanionApplicationAvailable() || IsBasicMode() || IsEditingJobEntry()) return;
    if (!gGeneralSettings.dontWarnOvrwrSetForBasic) {
        bool isLast = false;
        const Warning warning{.messageId = kQuestion, .canCancel = true};
        if (!RunWarningDialog(GetControlPalette(), warning, isLast)) return;
        WritableGeneralSettings().dontWarnOvrwrSetForBasic = isLast;
    }
    CloseFlowGuide();
    SaveFrameSnapshot();
    WritableGeneralSettings().internalIsInQMSVCMode = 1;
    OpenBasicWindow();
    ShowOtherControls();
}

void LeaveBasicMode() {
    WritableGeneralSettings().internalIsInQMSVCMode = 0;
    CloseBasicWindow();
    LayoutToolIcons();
    ShowControlPalette(true);
    ShowOtherControls();
    TheSessionView().SettingsChanged();
}

void OpenBasicWindow() {
    if (!IsBasicMode() || gBasic) return;
    gBasic = std::make_unique<BasicSession>();
    if (!gBasic->Open()) return LeaveBasicMode();
    ShowControlPalette(false);
    LayoutToolIcons();
}

void CloseBasicWindow() { gBasic.reset(); }

void SetBasicResolution(int resolution) {
    ChangeFrame([&](FrameSettings& frame) {
        SetFrameResolution(frame, resolution, BasicNumbers());
        const double most = 100.0 * kFinestResolution / resolution;  // has all pixels
        if (!HasInches() && GetScale(frame) > most) SetScale(frame, most);
    });
}

void SetBasicScale(double scale) {
    if (std::isfinite(scale)) ChangeFrame([&](FrameSettings& frame) { SetScale(frame, scale); });
}

void ChooseBasicFilter(int command) {
    const std::vector<SharpenMode> filters = ListFilters();
    const auto place = static_cast<size_t>(command - kFirstFilter);
    if (place >= filters.size() || GetBasicFilterName(filters[place]).empty()) return;
    ChangeFrame([&](FrameSettings& frame) {
        ChooseSharpenMode(frame, filters[place]);
        ClampFrameScale(frame, CurrentFrameNumbers());
        AdaptAutoSharpening(frame);
    });
}

void ChooseBasicUnit(bool isCentimetre) {
    WritableGeneralSettings().generalMeasureUnits = isCentimetre ? kCentimetreUnit : kInchUnit;
    TheSessionView().SettingsChanged();
}

HWND GetBasicWindow() { return gBasic ? gBasic->Window() : HWND(); }

HWND GetFrameControls() { return gBasic ? gBasic->Window() : GetControlPalette(); }

void ShowBasicBusyState(bool isReading, const std::string& quitText) {
    if (gBasic) gBasic->ShowBusyState(isReading, quitText);
}

}  // namespace qm
