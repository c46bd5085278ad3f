#include "windows/main/tool_column.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "dialogs/main_window.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_inspection.h"
#include "engine/frames/frame_list.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/source/current_image.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_menu.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/commands.h"
#include "windows/main/main_commands.h"

namespace qm {
using dialogs::main_window::kAdjustedMark;
namespace {

// Units of templates.
constexpr int kMargin = 6;
constexpr int kToolSize = 30;
constexpr int kStep = 31;
constexpr int kBesideColumn = 80;  // what the window needs above and below it, with its title bar

std::vector<int> OfferedTools() {
    std::vector<int> tools;
    for (const Command& command : GetCommands()) {
        if (command.traits & (IsBasicMode() ? kIsBasicTool : kIsTool)) tools.push_back(command.id);
    }
    tools.push_back(kAdjustedMark);
    if (!HelpFileExists(HelpKind::kMovie, GetIntroductionKey()))
        std::erase(tools, int{kIntroductionCommand});
    if (!HelpFileExists(HelpKind::kDocument, "GuideGuide"))
        std::erase(tools, int{kQuickHelpCommand});
    return tools;
}

bool AreColorsAdjusted(const FrameSettings& frame) {
    return std::ranges::any_of(frame.globalColorValues, [](int value) { return value != 0; });
}

// On a low screen the tools stand in several columns, so that the window never has to be higher.
int ToolsInColumn() {
    const HWND window = GetMainWindow();
    const auto count = static_cast<int>(OfferedTools().size());
    MONITORINFO monitor;
    if (!GetMonitorInfo(MonitorFromWindow(window), &monitor)) return count;
    const int room = GetRectHeight(monitor.rcWork) - UnitsToPixels(window, kBesideColumn);
    const int fitting = std::max(1, room / UnitsToPixels(window, kStep));
    const int columns = (count + fitting - 1) / fitting;
    return (count + columns - 1) / columns;
}

}  // namespace

int ContrastPicture() {
    const FrameSettings& frame = CurrentFrame();
    constexpr int kOff = 7199, kOn = 7200, kNotAvailable = 7233;
    if (IsUnprocessed(frame)) return kNotAvailable;
    return frame.contrastOptimisationOn ? kOn : kOff;
}

int RedEyePicture() {
    const FrameSettings& frame = CurrentFrame();
    constexpr int kNone = 7126, kNotAvailable = 7128, kCorrected = 7129;
    if (IsUnprocessed(frame)) return kNotAvailable;
    return frame.redEyeName[0] ? kCorrected : kNone;
}

int DustModePicture() {
    constexpr int kOff = 1085, kOffWithInfrared = 7212, kOn = 450;
    constexpr int kAutomatic = 7201, kByInfrared = 7144, kNotAvailable = 7234;
    const FrameSettings& frame = CurrentFrame();
    const bool hasInfrared = gCurrentImage.hasInfrared;
    if (frame.hdrInfrared || (IsUnprocessed(frame) && !hasInfrared)) return kNotAvailable;
    switch (frame.dustMode) {
        case kVisibleDust:
            return kOn;
        case kAutomaticInfraredDust:
            return kAutomatic;
        case kInfraredDust:
            return kByInfrared;
        default:
            return hasInfrared ? kOffWithInfrared : kOff;
    }
}

int DustValuesPicture() {
    constexpr int kVisible = 7071, kWithInfrared = 7213;
    return gCurrentImage.hasInfrared ? kWithInfrared : kVisible;
}

int CalibrationPicture() {
    constexpr int kNone = 1023, kCalibrated = 1024;
    const GeneralSettings& settings = gGeneralSettings;
    const auto& profile = settings.internalKodachrome ? settings.cmsProfileKodachrome
                          : gOriginalKind.transparent ? settings.cmsProfileScanT
                                                      : settings.cmsProfileScanR;
    static std::pair<std::string, FileMark> known;
    static bool isOwn = false;
    const std::string path = LoadText(profile);
    if (const std::pair now(path, GetFileMark(path)); now != known) {
        isOwn = IsOwnCalibrationProfile(path);
        known = now;
    }
    return isOwn && settings.cmsInputToInternal == kProfileInput ? kCalibrated : kNone;
}

void LayoutToolIcons() {
    const HWND window = GetMainWindow();
    const auto pixels = [window](int units) { return UnitsToPixels(window, units); };
    const int inColumn = ToolsInColumn();
    const std::vector<int> offered = OfferedTools();
    for (const Command& command : GetCommands()) {
        const bool isOffered = std::ranges::find(offered, command.id) != offered.end();
        if (command.traits & kIsTool) ShowItemUnlessOffscreen(window, command.id, isOffered);
    }
    int place = 0;
    for (const int tool : offered) {
        const int left = pixels(kMargin) + place / inColumn * pixels(kStep);
        const int top = pixels(kMargin) + place % inColumn * pixels(kStep);
        MoveItemToRect(window, tool,
                       {left, top, left + pixels(kToolSize), top + pixels(kToolSize)});
        ++place;
    }
    RefreshToolIcons();
}

int GetToolColumnRight() {
    const HWND window = GetMainWindow();
    const int columns = (static_cast<int>(OfferedTools().size()) - 1) / ToolsInColumn() + 1;
    return UnitsToPixels(window, kMargin) + columns * UnitsToPixels(window, kStep);
}

int GetToolColumnBottom() {
    const HWND window = GetMainWindow();
    return UnitsToPixels(window, kMargin) + ToolsInColumn() * UnitsToPixels(window, kStep);
}

bool GetToolsRect(RECT* rect) {
    const HWND window = GetMainWindow();
    if (!GetWindowRect(window, rect)) return false;
    rect->right = rect->left + GetToolColumnRight();
    rect->bottom = rect->top + GetToolColumnBottom();
    return true;
}

void RefreshToolIcons() {
    const HWND window = GetMainWindow();
    if (gFrameList.empty() || !GetDlgItem(window, kContrastCommand)) return;
    for (const Command& command : GetCommands()) {
        if (!(command.traits & kIsTool)) continue;
        EnableItem(window, command.id, IsCommandForPresentWork(command.id));
        if (command.picture)
            SetButtonImageIfChanged(window, command.id, LoadBitmap(command.picture()));
    }
    const FrameSettings& frame = CurrentFrame();
    ShowItemUnlessOffscreen(window, kDustValuesCommand, HasDustValues(frame) && !IsBasicMode());
    ShowItemUnlessOffscreen(window, kAdjustedMark, AreColorsAdjusted(frame));
}

bool IsOnRightHalf(int tool) {
    RECT rect;
    return GetItemWindowRect(GetMainWindow(), tool, &rect) &&
           GetCursorPos().x > (rect.left + rect.right) / 2;
}

bool IsOnUpperHalf(int tool) {
    RECT rect;
    return !GetItemWindowRect(GetMainWindow(), tool, &rect) ||
           GetCursorPos().y < (rect.top + rect.bottom) / 2;
}

}  // namespace qm
