#include "windows/main/palette/palette.h"

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "dialogs/densitometer_window.h"
#include "dialogs/palette.h"
#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/product_version.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/working_space.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/view_records.h"
#include "engine/preview/preview.h"
#include "engine/selective/grey_conversion.h"
#include "engine/selective/selective_color_layers.h"
#include "engine/session/densitometer.h"
#include "engine/session/frame_findings.h"
#include "engine/session/host_identity.h"
#include "engine/session/image_types.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/device_names.h"
#include "engine/source/source_list.h"
#include "engine/tone/motive_presets.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/commands.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/companion/companion_library.h"
#include "windows/main/dialogs/flow_guide.h"
#include "windows/main/main_commands.h"
#include "windows/main/main_dialog.h"
#include "windows/main/mode_switch.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/palette_densitometer.h"
#include "windows/main/palette/palette_frame_page.h"
#include "windows/main/palette/palette_general_page.h"
#include "windows/main/palette/palette_places.h"
#include "windows/main/palette/palette_tools.h"
#include "windows/main/preview/preview_area.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/session_windows.h"
#include "windows/main/tool_column.h"

namespace qm {
using namespace dialogs::palette;
namespace {

enum Item { kDockCommand = 10300, kMenuCommand = 10301 };
constexpr int kButtonRow[] = {kOpenImageCommand, kProcessCommand, kQuitCommand, kOptionsCommand};
constexpr int kTools[] = {kExpertSettingsCommand,  kFrameZoomCommand, kGlobalColorsCommand,
                          kSelectiveColorsCommand, kGradationCommand, kHistogramCommand,
                          kAutoAdjustCommand,      kPipettesCommand};

constexpr int kPageMargin = 8;             // units of templates
constexpr unsigned kFollowInterval = 100;  // ms

// Whether the densitometer is a page of the palette, as the application's store remembers it.
struct PaletteInfo {
    uint8_t reserved0 = 1;
    uint8_t reserved1 = 1;
    uint8_t isDocked = 1;  // below the palette stands the Picture Settings panel
};
static_assert(sizeof(PaletteInfo) == 3);
constexpr FourCharCode kInfoType = MakeFourCharCode("PalI");
constexpr int32_t kInfoId = 128;

SIZE SizeOf(HWND window) {
    RECT rect;
    GetWindowRect(window, &rect);
    return {GetRectWidth(rect), GetRectHeight(rect)};
}

int PageMargin(HWND window) { return UnitsToPixels(window, kPageMargin); }

// What some buttons do depends on the state; the table has their other texts under these numbers.
int FindHelpVariant(int control) {
    constexpr int kOtherTexts = 10000, kScaledDownText = 21060;
    if (control == kFrameZoomCommand && IsPreviewZoomed()) {
        const int room = GetRectWidth(gFrameSource.preview.area);
        const int picture = GetDibWidth(PreviewDisplay());
        if (room != picture) return room > picture ? kOtherTexts + control : kScaledDownText;
        return control;
    }
    if (const int pick = FindPickHelp()) return pick;
    const bool hasOther =
        (control == kOpenImageCommand && IsPreviewZoomed()) ||
        (control == kOptionsCommand && IsKeyDown(VK_MENU)) ||
        (control == kSelectiveColorsCommand && CurrentFrame().imageKind != kColorImageKind);
    return hasOther ? kOtherTexts + control : control;
}

// Anywhere but in fields, which have a menu of their own; controls don't pass the button on.
bool AsksForMenu(const MouseInput& mouse) {
    return mouse.isRightButton && mouse.kind == MouseInput::Release &&
           GetWindowType(mouse.control) != WindowType::Edit;
}

// Holds the densitometer while it isn't docked. Closing it docks it.
class DensitometerWindow : public DialogPanelBase {
 public:
    explicit DensitometerWindow(HWND owner)
        : DialogPanelBase(owner, dialogs::densitometer_window::kDialog, false) {}
    DensitometerPage& Page() { return *m_page; }

 private:
    bool OnInitDialog() override {
        m_page = std::make_unique<DensitometerPage>(m_window);
        if (!m_page->OpenAsPage()) return false;
        const SIZE size = SizeOf(m_page->Window());
        const int margin = PageMargin(m_window);
        ResizeItem(m_window, 0, size.cx + 2 * margin, size.cy + 2 * margin);
        MoveItemToRect(m_page->Window(), 0, {margin, margin, margin + size.cx, margin + size.cy});
        ShowWindow(m_page->Window(), SW_SHOWNOACTIVATE);
        AddOwnWindow(m_window);
        return true;
    }
    void PlaceWindow() override { RestoreFreePlace(m_window, DialogPlace::kDensitometer, false); }
    bool OnWindowPosChanged(const WINDOWPOS& place) override {
        KeepPlace(DialogPlace::kDensitometer, place);
        return true;
    }
    bool OnMouse(const MouseInput& mouse) override {
        return AsksForMenu(mouse) && PostCommand(m_window, kMenuCommand);
    }
    bool OnCommand(int control, int) override {
        if (control == kMenuCommand) return m_page->ShowModelMenu();
        if (control != IDCANCEL && control != kCloseCommand) return false;
        PostCommand(GetControlPalette(), kDockCommand);
        return true;
    }
    std::unique_ptr<DensitometerPage> m_page;
};

class ControlPalette : public DialogPanelBase, private SessionView {
 public:
    ControlPalette() : DialogPanelBase(GetMainWindow(), kDialog, false) { m_takesUndoKey = true; }
    ~ControlPalette() override { Close(); }

    void ShowPage(PalettePage page);
    void ToggleDensitometer();
    void Pause(bool pause) {
        if (pause) {
            KillTimer(m_window, kFollowTimer);
        } else {
            SetTimer(m_window, kFollowTimer, kFollowInterval);
        }
    }
    FramePage* Fields() const { return m_frame.get(); }
    DensitometerPage* Densitometer() const {
        return m_floating ? &m_floating->Page() : m_docked.get();
    }
    HWND FloatingWindow() const { return m_floating ? m_floating->Window() : HWND(); }
    int ShortestHeight() const;

 private:
    void PlaceWindow() override;
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnDestroy() override;
    bool OnKey(const KeyInput& key) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnSetCursor(HWND control) override;
    void OnSizingEnded() override;

    void FrameChanged() override { Refresh(false); }
    void FrameListChanged() override { Refresh(false); }
    void ImageChanged() override { Refresh(true); }
    void OrientationChanged() override { Refresh(false); }
    void SettingsChanged() override { Refresh(true); }
    void PreviewChanged(const RECT&) override { m_hasNewColors = true; }

    std::array<PalettePanel*, 3> Pages() const {
        return {m_general.get(), m_frame.get(), m_docked.get()};
    }
    void CreateDensitometerPage();
    RECT PlaceOfPages() const;
    void FitPages();
    void FitHeight();
    void GrowAboveButtons(int change);
    void ShowChosenPage();
    void ToggleCollapse();
    void ShowModes();
    void ChooseMode();
    void Refresh(bool withLists);
    void RefreshToolButtons();
    void ShowButtonTexts();
    void ShowProcessPicture();

    std::unique_ptr<GeneralPage> m_general;
    std::unique_ptr<FramePage> m_frame;
    std::unique_ptr<DensitometerPage> m_docked;
    std::unique_ptr<DensitometerWindow> m_floating;
    PaletteInfo m_info;
    int m_collapsedBy = 0;  // pixels that the window has become lower
    bool m_hasNewColors = false;
    bool m_showsZoom = false;
    bool m_isDeleting = false;  // until the key is released
};
std::unique_ptr<ControlPalette> gPalette;

// --- Opening and closing --------------------------------------------------------------------

bool ControlPalette::OnInitDialog() {
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    SetHelpVariant(HelpTable(), FindHelpVariant);
    // The help line follows the pages too.
    KillTimer(m_window, kHelpLineTimer);

    ShowModes();
    for (int text : {2200, 2201}) AddTab(m_window, kTabs, LoadString(text));
    m_general = std::make_unique<GeneralPage>(m_window);
    m_frame = std::make_unique<FramePage>(m_window);
    if (!m_general->OpenAsPage() || !m_frame->OpenAsPage()) return false;
    FitPages();
    ReadResourceRecord(gPreferenceFile, kInfoType, kInfoId, m_info);
    CreateDensitometerPage();
    FitPages();
    ShowPage(PalettePage::kGeneral);
    Refresh(false);
    ShowWindowTitles();
    SetTimer(m_window, kFollowTimer, kFollowInterval);
    return true;
}

void ControlPalette::PlaceWindow() {
    if (IsDialogPlaceKnown(DialogPlace::kPalette))
        return RestoreDialogPosition(m_window, DialogPlace::kPalette);
    const RECT room = GetRoomForWindows(GetMainWindow());
    GiveDialogPlace(m_window, DialogPlace::kPalette, {room.left, room.top});
}

bool ControlPalette::OnWindowPosChanged(const WINDOWPOS& place) {
    KeepPlace(DialogPlace::kPalette, place);
    return true;
}

bool ControlPalette::OnDestroy() {
    AddResource(gPreferenceFile, kInfoType, kInfoId,
                {reinterpret_cast<const uint8_t*>(&m_info), sizeof(m_info)}, "Palette Info");
    RemoveSessionWindow(this);
    m_floating.reset();
    return true;
}

// --- Pages ----------------------------------------------------------------------------------

void ControlPalette::CreateDensitometerPage() {
    if (m_info.isDocked) {
        AddTab(m_window, kTabs, LoadString(2202));
        m_docked = std::make_unique<DensitometerPage>(m_window);
        m_docked->OpenAsPage();
    } else {
        m_floating = std::make_unique<DensitometerWindow>(GetMainWindow());
        m_floating->Open();
    }
}

void ControlPalette::ToggleDensitometer() {
    if (m_docked) {
        if (SelectedTab(m_window, kTabs) == 2) ShowPage(PalettePage::kFrame);
        RemoveTab(m_window, kTabs, 2);
    }
    m_docked.reset();
    m_floating.reset();
    m_info.isDocked = !m_info.isDocked;
    CreateDensitometerPage();
    FitPages();
    if (m_info.isDocked) ShowPage(PalettePage::kDensitometer);
}

RECT ControlPalette::PlaceOfPages() const {
    RECT place{};
    GetItemRect(m_window, kTabs, &place);
    place = GetPagePlace(m_window, kTabs, place);
    ShrinkRect(place, PageMargin(m_window), PageMargin(m_window));
    return place;
}

// All pages are as wide as the widest one, and the window with them; each keeps its height.
void ControlPalette::FitPages() {
    int missingWidth = 0;
    for (const PalettePanel* page : Pages()) {
        if (!page) continue;
        missingWidth =
            std::max(missingWidth, SizeOf(page->Window()).cx - GetRectWidth(PlaceOfPages()));
    }
    const SIZE size = SizeOf(m_window);
    if (missingWidth > 0) ResizeItem(m_window, 0, size.cx + missingWidth, size.cy);
    const RECT place = PlaceOfPages();
    for (const PalettePanel* page : Pages()) {
        if (!page) continue;
        const int height = SizeOf(page->Window()).cy;
        MoveItemToRect(page->Window(), 0, {place.left, place.top, place.right, place.top + height});
    }
}

// The window is as high as the shown page needs it, so that others have room below it.
void ControlPalette::FitHeight() {
    const auto chosen = static_cast<size_t>(SelectedTab(m_window, kTabs));
    const std::array<PalettePanel*, 3> pages = Pages();
    if (m_collapsedBy != 0 || chosen >= pages.size() || !pages[chosen]) return;
    const int change = SizeOf(pages[chosen]->Window()).cy - GetRectHeight(PlaceOfPages());
    if (change == 0) return;
    GrowAboveButtons(change);
    PlacePictureSettings();
}

int ControlPalette::ShortestHeight() const {
    const int height = SizeOf(m_window).cy;
    if (m_collapsedBy != 0) return height;
    return height - GetRectHeight(PlaceOfPages()) + SizeOf(m_general->Window()).cy;
}

void ControlPalette::GrowAboveButtons(int change) {
    const auto move = [&](int item, int top) {
        RECT rect;
        GetItemRect(m_window, item, &rect);
        MoveItemToRect(m_window, item,
                       {rect.left, rect.top + top, rect.right, rect.bottom + change});
    };
    if (m_collapsedBy == 0) move(kTabs, 0);
    for (const int button : kButtonRow) move(button, change);
    const SIZE size = SizeOf(m_window);
    ResizeItem(m_window, 0, size.cx, size.cy + change);
}

void ControlPalette::ShowPage(PalettePage page) {
    if (page == PalettePage::kDensitometer && m_floating) {
        m_floating->Open();
        return;
    }
    SelectTab(m_window, kTabs, static_cast<int>(page));
    ShowChosenPage();
}

void ControlPalette::ShowChosenPage() {
    const int chosen = SelectedTab(m_window, kTabs);
    const std::array<PalettePanel*, 3> pages = Pages();
    for (size_t i = 0; i < pages.size(); ++i) {
        if (!pages[i]) continue;
        const bool isShown = static_cast<int>(i) == chosen && m_collapsedBy == 0;
        if (!isShown) pages[i]->FinishTyping();
        ShowWindow(pages[i]->Window(), isShown ? SW_SHOW : SW_HIDE);
        if (isShown) pages[i]->Refresh(true);
    }
    FitHeight();
}

// Without the companion library there is but one.
void ControlPalette::ShowModes() {
    constexpr int kBasic = 337, kStandard = 338;
    for (const int text : {kBasic, kStandard}) {
        ComboAddString(m_window, kModeList, LoadString(text));
    }
    ComboSelect(m_window, kModeList, 2);
    if (IsCompanionApplicationAvailable()) return;
    const auto topOfTools = [&] {
        RECT tool{};
        GetItemRect(m_window, kFrameZoomCommand, &tool);
        return tool.top;
    };
    const int top = topOfTools();
    for (const int item : {kModeLabel, kModeList}) ShowItemUnlessOffscreen(m_window, item, false);
    const SIZE size = SizeOf(m_window);
    ResizeItem(m_window, 0, size.cx, size.cy - (top - topOfTools()));
}

void ControlPalette::ChooseMode() {
    const bool isBasic = ComboGetSelection(m_window, kModeList) == 1;
    ComboSelect(m_window, kModeList, 2);  // what it shows when the palette comes back
    if (isBasic && MainBusyState() == MainBusy::kIdle) AskForBasicMode();
}

void ControlPalette::ToggleCollapse() {
    constexpr int kCollapsed = 436, kExpanded = 437;
    const bool isCollapsing = m_collapsedBy == 0;
    if (isCollapsing) {
        RECT tabs, buttons;
        GetItemRect(m_window, kTabs, &tabs);
        GetItemRect(m_window, kOpenImageCommand, &buttons);
        m_collapsedBy = buttons.top - tabs.top;
        GrowAboveButtons(-m_collapsedBy);
    } else {
        GrowAboveButtons(m_collapsedBy);
        m_collapsedBy = 0;
    }
    ShowItemUnlessOffscreen(m_window, kTabs, !isCollapsing);
    ShowChosenPage();
    PlacePictureSettings();
    SetButtonImageIfChanged(m_window, kCollapse,
                            LoadBitmap(m_collapsedBy ? kCollapsed : kExpanded));
}

// --- Following the session ------------------------------------------------------------------

void ControlPalette::Refresh(bool withLists) {
    for (PalettePanel* page : Pages()) {
        if (page && IsWindowVisible(page->Window())) page->Refresh(withLists);
    }
    if (m_floating) m_floating->Page().Refresh(withLists);
    RefreshToolButtons();
    ShowProcessPicture();
    if (withLists) ShowWindowTitles();
}

namespace {

// Orange sparks: it removes colour casts. A green point: the colours are those of a calibration.
int GetAdjustPicture(const FrameSettings& frame) {
    constexpr int kPlain = 243, kKeepsCast = 252, kCalibrated = 253, kCalibratedKeepsCast = 254;
    const GeneralSettings& settings = gGeneralSettings;
    const bool keepsCast =
        GetImageTypeFlags(gPreferenceFile, frame.imageType, settings.autoNoColourCaseRemove != 0)
            .keepAll;
    const bool isCalibrated = settings.cmsInputToInternal == kProfileInput &&
                              IsInputTransformActive(gOriginalKind.transparent) &&
                              !settings.internalNegative;
    if (isCalibrated) return keepsCast ? kCalibratedKeepsCast : kCalibrated;
    return keepsCast ? kKeepsCast : kPlain;
}

}  // namespace

// An orange point marks the corrections that act on the frame.
void ControlPalette::RefreshToolButtons() {
    FrameSettings& frame = CurrentFrame();
    UpdateFrameModifiedFlags(frame, gGeneralSettings);
    // The frame's own mark knows only the layer that was edited last.
    const bool isSelective = frame.imageKind == kColorImageKind ? HasSelectiveCorrection(frame)
                                                                : IsGreyConversionActive();
    const struct {
        int tool;
        bool isMarked;
        int marked;
        int plain;
    } pictures[] = {{kGlobalColorsCommand, frame.globalColorChanged != 0, 248, 239},
                    {kSelectiveColorsCommand, isSelective, 251, 240},
                    {kGradationCommand, frame.curvesChanged != 0, 249, 241},
                    {kHistogramCommand, frame.rangesChanged != 0, 250, 242}};
    for (const auto& picture : pictures) {
        SetButtonImageIfChanged(m_window, picture.tool,
                                LoadBitmap(picture.isMarked ? picture.marked : picture.plain));
    }
    SetButtonImageIfChanged(m_window, kAutoAdjustCommand, LoadBitmap(GetAdjustPicture(frame)));
    const bool isLineArt = frame.bitsPerChannel == 1;
    const bool isUnprocessed = frame.bitsPerChannel == 16 && frame.hdrOutput;
    for (int tool : kTools) {
        const bool isUseful = tool == kFrameZoomCommand ||
                              (!isUnprocessed && (!isLineArt || tool == kGradationCommand));
        EnableItem(m_window, tool, isUseful);
    }
    EnableItem(m_window, kModeList, !IsEditingJobEntry());
    m_showsZoom = IsPreviewZoomed();
    ShowPressed(m_window, kFrameZoomCommand, m_showsZoom);
    ShowPressed(m_window, kPipettesCommand, ActivePreviewTool() == PreviewTool::kFixedPipette);
}

// What comes out: many frames, or an image in these colours.
void ControlPalette::ShowProcessPicture() {
    constexpr int kLineArt = 486, kBatch = 487, kGrey = 488, kSaveEntry = 489, kRgb = 327,
                  kLab = 328, kInks = 329;
    const FrameSettings& frame = CurrentFrame();
    int picture = kRgb;
    if (!frame.hdrOutput) {
        if (gGeneralSettings.cmsInternalToOutput == kLabOutput) picture = kLab;
        if (HasInkOutput(gGeneralSettings)) picture = kInks;
    }
    if (frame.imageKind != kColorImageKind) picture = frame.bitsPerChannel == 1 ? kLineArt : kGrey;
    if (gGeneralSettings.saveFileBatch) picture = kBatch;
    if (IsEditingJobEntry()) picture = kSaveEntry;
    SetButtonImageIfChanged(m_window, kProcessCommand, LoadBitmap(picture));
}

// Keys change what two of the buttons do.
void ControlPalette::ShowButtonTexts() {
    constexpr int kOptionsText = 600, kResetText = 601, kResetAllText = 401;
    constexpr int kOpenText = 26, kZoomText = 56, kPreviewText = 57;
    constexpr int kSave = 609, kProcess = 82, kCancel = 32, kQuit = 31;  // an entry of a job
    const bool alt = IsKeyDown(VK_MENU);
    const bool resetsAll = IsKeyDown(VK_SHIFT) && !IsKeyDown(VK_CONTROL);
    SetItemTextIfChanged(m_window, kOptionsCommand,
                         LoadString(alt         ? kResetText
                                    : resetsAll ? kResetAllText
                                                : kOptionsText));
    const int openText =
        IsPreviewZoomed() ? (alt ? kOpenText : kZoomText) : (alt ? kPreviewText : kOpenText);
    const bool isEditing = IsEditingJobEntry();
    SetItemTextIfChanged(m_window, kOpenImageCommand,
                         LoadString(isEditing ? kPreviewText : openText));
    SetItemTextIfChanged(m_window, kProcessCommand, LoadString(isEditing ? kSave : kProcess));
    SetItemTextIfChanged(m_window, kQuitCommand, LoadString(isEditing ? kCancel : kQuit));
}

bool ControlPalette::OnTimer(uintptr_t id) {
    if (id != kFollowTimer || MainBusyState() != MainBusy::kIdle) return false;
    GuardClonedPixels();
    if (DensitometerPage* const page = Densitometer()) {
        page->Measure(std::exchange(m_hasNewColors, false));
    }
    if (m_showsZoom != IsPreviewZoomed()) RefreshToolButtons();
    if (!IsActiveWindowOwn()) return true;
    ShowButtonTexts();
    if (GetActiveWindow() != m_window) return true;
    const std::array<PalettePanel*, 3> pages = Pages();
    const bool isOnPage = std::ranges::any_of(
        pages, [](const PalettePanel* page) { return page && page->ShowHelp(); });
    if (!isOnPage) UpdateHelpLine(m_window, HelpTable());
    return true;
}

// --- Commands -------------------------------------------------------------------------------

bool ControlPalette::OnTabChosen(int, int) {
    ShowChosenPage();
    return true;
}

bool ControlPalette::OnCommand(int control, int notification) {
    if (control == kModeList) {
        if (notification == CBN_SELCHANGE) ChooseMode();
    } else if (control == kCollapse) {
        ToggleCollapse();
    } else if (control == kDockCommand) {
        ToggleDensitometer();
    } else if (control == kMenuCommand) {
        const bool isOnReadings = m_docked && m_docked->ShowModelMenu();
        if (!isOnReadings) ShowPalettePopupMenu(m_window);
    } else {
        FlushPendingFieldCorrection();
        RunCommand(control == IDCANCEL ? int{kQuitCommand} : control);
    }
    return true;
}

bool ControlPalette::OnKey(const KeyInput& key) {
    if (!key.isPressed && key.key == VK_DELETE) m_isDeleting = false;
    if (!key.isPressed || key.keys & MK_ALT) return false;
    const bool isTyping = GetWindowType(key.control) == WindowType::Edit;
    switch (key.key) {
        case VK_ESCAPE:
            // It must not end the session, as the close box does.
            if (isTyping) m_frame->TakeEnter();
            PutPreviewToolDown();
            return true;
        case VK_RETURN:
            if (IsFlowGuideWaiting()) {
                FlushPendingFieldCorrection();
                ResumeFlowGuide();
                return true;
            }
            return isTyping && m_frame->TakeEnter();
        case VK_DELETE:
            if (isTyping) return false;
            if (!std::exchange(m_isDeleting, true)) RunCommand(kDeleteFrameCommand);
            return true;
        default:
            return false;
    }
}

bool ControlPalette::OnMouse(const MouseInput& mouse) {
    return AsksForMenu(mouse) && PostCommand(m_window, kMenuCommand);
}

// In a maximised window the preview has the room that the palette leaves.
void ControlPalette::OnSizingEnded() {
    if (IsZoomed(GetMainWindow())) LayoutMainWindow();
}

bool ControlPalette::OnSetCursor(HWND control) {
    const bool isOnPipettes = control == GetDlgItem(m_window, kPipettesCommand);
    const int cursor = isOnPipettes ? PipetteCursorUnderMouse() : 0;
    return cursor != 0 && SetCursorShape(cursor);
}

// Of the preview, when it doesn't show all of them.
std::string ShownChannelNames() {
    constexpr int kRgb = 3017, kCmyk = 3018, kCyan = 3024, kRed = 3028;
    const PreviewColors& colors = GetPreviewColors();
    const bool simulates = colors.simulatesOutput && HasOutputProfile(gGeneralSettings);
    const bool hasInks = simulates && HasInkOutput(gGeneralSettings);
    const uint8_t all = hasInks ? 15 : 7;
    const uint8_t shown = hasInks ? colors.plates.cmyk : colors.plates.rgb;
    if (shown == all) return simulates ? LoadString(hasInks ? kCmyk : kRgb) : "";
    std::string names;
    for (int channel = 0; all >> channel != 0; ++channel) {
        if (!(shown >> channel & 1)) continue;
        if (!names.empty()) names += ",";
        names += LoadString((hasInks ? kCyan : kRed) + channel);
    }
    return names;
}

}  // namespace

bool CreateControlPalette() {
    if (gPalette) return true;
    gPalette = std::make_unique<ControlPalette>();
    if (!gPalette->Open()) {
        gPalette.reset();
        return false;
    }
    return true;
}

void CloseControlPalette() { gPalette.reset(); }

void ShowControlPalette(bool isShown) {
    if (!gPalette) return;
    for (const HWND window : {GetControlPalette(), GetDensitometerWindow()}) {
        ShowWindow(window, isShown ? SW_SHOWNOACTIVATE : SW_HIDE);
    }
}

void PauseControlPalette(bool pause) {
    if (gPalette) gPalette->Pause(pause);
}

HWND GetControlPalette() { return gPalette ? gPalette->Window() : HWND(); }
HWND GetDensitometerWindow() { return gPalette ? gPalette->FloatingWindow() : HWND(); }
int GetShortestPaletteHeight() { return gPalette ? gPalette->ShortestHeight() : 0; }

void SelectPaletteTab(PalettePage page) {
    if (gPalette) gPalette->ShowPage(page);
}

void ToggleDensitometerWindow() {
    // The page that asks for it goes away with its window.
    PostCommand(GetControlPalette(), kDockCommand);
}

void UpdateDensitometer() {
    if (!gPalette) return;
    if (DensitometerPage* const page = gPalette->Densitometer()) page->Measure(true);
}

void ShowDensitometerAt(POINT shown) {
    if (!gPalette) return;
    if (DensitometerPage* const page = gPalette->Densitometer()) page->MeasureAt(shown);
}

void ShowOtherResolution(std::optional<int> resolution) {
    if (gPalette && gPalette->Fields()) gPalette->Fields()->ShowOtherResolution(resolution);
}

void ChooseFrameFilter(SharpenMode mode) {
    if (gPalette && gPalette->Fields()) gPalette->Fields()->TakeFilter(mode);
}

bool FlushPendingFieldCorrection() {
    return !gPalette || !gPalette->Fields() || !gPalette->Fields()->FinishTyping();
}

void ShowWindowTitles() {
    constexpr int kProductName = 300, kJobEditor = 1609;
    const std::string editor = IsEditingJobEntry() ? " " + LoadString(kJobEditor) : "";
    SetWindowText(GetControlPalette(), GetVersionString() + editor);
    std::string title = LoadString(kProductName);
    if (!gCurrentImage.path.empty()) title += " " + ExtractPathFileName(gCurrentImage.path);
    if (const std::string channels = ShownChannelNames(); !channels.empty()) {
        title += " (" + channels + ")";
    }
    SetWindowText(GetMainWindow(), title);
}

// --- The menu -------------------------------------------------------------------------------

namespace {

// The colours of the output; those that can't be had now are grey.
void AppendOutputSpaces(HMENU menu, int firstCommand) {
    const auto transforms = CurrentColorTransforms();
    const bool takesAll = !IsHostPicturePublisher();
    const bool hasProfile = takesAll && transforms && transforms->workingToOutput;
    uint16_t& chosen = WritableGeneralSettings().cmsInternalToOutput;
    if (chosen == kProfileOutput && !hasProfile) chosen = kRgbOutput;
    const struct {
        int space;
        int text;
        bool isOffered;
    } spaces[] = {
        {kRgbOutput, 814, true}, {kProfileOutput, 815, hasProfile}, {kLabOutput, 817, takesAll}};
    for (const auto& [space, text, isOffered] : spaces) {
        AppendMenu(menu, (chosen == space ? MF_CHECKED : MF_STRING) | (isOffered ? 0 : MF_GRAYED),
                   firstCommand + space, LoadString(text));
    }
}

}  // namespace

void ShowPalettePopupMenu(HWND window) {
    constexpr int kFirstSource = 10000, kFirstSpace = 10100;
    const POINT cursor = GetCursorPos();
    const HMENU menu = CreatePopupMenu();
    std::vector<SourceListEntry> sources;
    // An entry of a job has its own picture.
    if (!IsEditingJobEntry()) sources = gSourceList.entries;
    const std::vector<std::string> names = ListSourceNames();
    for (size_t i = 0; i < sources.size(); ++i) {
        const bool isCurrent = gSourceList.Current() == &gSourceList.entries[i];
        AppendMenu(menu, isCurrent ? MF_CHECKED : MF_STRING, kFirstSource + static_cast<int>(i),
                   names[i]);
    }
    const bool isOnProcess = IsPointInItem(GetControlPalette(), kProcessCommand, cursor);
    if (isOnProcess) {
        if (!sources.empty()) AppendMenu(menu, MF_SEPARATOR);
        AppendOutputSpaces(menu, kFirstSpace);
    }
    if (IsPointInItem(GetMainWindow(), kPreviewItem, cursor)) {
        constexpr int kMaximiseText = 1022;
        if (!sources.empty()) AppendMenu(menu, MF_SEPARATOR);
        AppendMenu(menu, MF_STRING, kMaximisePreviewCommand, LoadString(kMaximiseText));
    }
    const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD, cursor.x, cursor.y, window);
    DestroyMenu(menu);
    if (chosen == 0 || MainBusyState() != MainBusy::kIdle) return;
    FlushPendingFieldCorrection();
    if (chosen == kMaximisePreviewCommand) {
        RunCommand(chosen);
        return;
    }
    if (chosen < kFirstSpace) {
        const auto source = static_cast<size_t>(chosen - kFirstSource);
        if (gSourceList.Current() != &gSourceList.entries[source])
            SwitchMode({.entry = sources[source]});
        return;
    }
    WritableGeneralSettings().cmsInternalToOutput = static_cast<uint16_t>(chosen - kFirstSpace);
    if (chosen - kFirstSpace == kLabOutput) LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    if (HasPreview()) RefreshPreviewFromStore();
    TheSessionView().SettingsChanged();
}

}  // namespace qm
