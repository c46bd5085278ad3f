/*
 * Shows the groups of controls that belong to the chosen filter and adapts the height of the
 * dialog to them. Show compares the new state with the last one, switches the items, and then lets
 * FitHeight give the pictures the height that was wanted before. Attach has to come first, since
 * everything else measures or changes the window it stores. It also restores the width saved by
 * SaveSize and derives the height from the shape of the pictures.
 */
#include "windows/sharpen/filter_groups.h"

#include <algorithm>
#include <utility>

#include "dialogs/sharpen.h"
#include "engine/base/geometry/rects.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::sharpen;
namespace {

// SaveSize and RestoreSize find the record in the preference file by this type and id, so both
// must keep using the same pair.
constexpr FourCharCode kDialogSizeType = MakeFourCharCode("DMSU");
constexpr int32_t kDialogSizeId = 128;

constexpr int kScreenItems[] = {kScreenGroup, kScreenLabel,     kScreenList, kRuling,
                                kRulingUnit,  kAdaptationLabel, kAdaptation, kSensitivityLabel,
                                kSensitivity, kRetainEdges,     kRetainText, kIntenseMoire,
                                kUseUsm};
// The button that folds the values stays in this list and not in the folded one, or the person
// couldn't open them again. The same holds for the sharpening items below.
constexpr int kGrainItems[] = {kGrainGroup, kFoldGrainValues, kGrainPresetsLabel, kGrainPresets};
constexpr int kFoldedGrainItems[] = {kGrainIntensityLabel, kGrainIntensitySlider, kGrainIntensity,
                                     kGrainThresholdLabel, kGrainThresholdSlider, kGrainThreshold};
constexpr int kUsmItems[] = {kUsmGroup,      kIntensityLabel, kIntensitySlider, kIntensity,
                             kIntensityUnit, kThresholdLabel, kThresholdSlider, kThreshold,
                             kThresholdUnit, kMatrixLabel,    kMatrix,          kAutoLevelsLabel,
                             kAutoLevels,    kPresetsLabel,   kPresets,         kFoldUsmValues};
constexpr int kFoldedUsmItems[] = {
    kOversharpenLabel,  kOversharpenSlider,  kOversharpen,  kOversharpenUnit,
    kLimitLabel,        kLimitSlider,        kLimit,        kLimitUnit,
    kLightContourLabel, kLightContourSlider, kLightContour, kLightContourUnit,
    kDarkContourLabel,  kDarkContourSlider,  kDarkContour,  kDarkContourUnit,
    kSoftShadowsLabel,  kSoftShadows};

}  // namespace

void FilterGroups::Attach(HWND dialog) {
    m_window = dialog;
    RestoreSize();
}

void FilterGroups::Show(const Seen& seen) {
    if (std::exchange(m_seen, seen) == seen) return;
    // Pictures that had to give way to more values get their height back.
    const int32_t shown = PictureHeight();
    // A height other than the one left by the last call means that the dialog was resized since,
    // and becomes the new wish. If 300 was wanted but only 220 fitted, a picture still 220 high
    // keeps the wish at 300, while 250 replaces it. The initial -1 makes the first change take the
    // present height.
    if (shown != m_shownHeight) m_wantedHeight = shown;
    const bool isGrain = IsGrainMode(seen.mode);
    // Found by exclusion: every mode that is neither grain nor pure descreening shows the
    // sharpening group.
    const bool usesUsm = !isGrain && seen.mode != SharpenMode::Descreen;
    ShowItems(kScreenItems, IsDescreenMode(seen.mode));
    ShowItems(kGrainItems, isGrain);
    ShowItems(kFoldedGrainItems, isGrain && seen.grainValues);
    ShowItems(kUsmItems, usesUsm);
    ShowItems(kFoldedUsmItems, usesUsm && seen.usmValues);
    ShowItemUnlessOffscreen(m_window, kMovies, seen.movie);
    ShowItemUnlessOffscreen(m_window, kScreenGuide, seen.screenGuide);
    FitHeight(m_wantedHeight);
    m_shownHeight = PictureHeight();
    // Controls that need more room make the window higher by themselves.
    if (IsWindowVisible(m_window)) ShowAllOfWindow(m_window);
}

void FilterGroups::ShowItems(std::span<const int> items, bool show) const {
    for (const int item : items) ShowItemUnlessOffscreen(m_window, item, show);
}

void FilterGroups::SaveSize() const {
    RECT client{};
    GetClientRect(m_window, &client);
    // A client area starts at 0, so `right` is its width. A window without width, such as a
    // minimized one, must not replace the stored size.
    if (client.right > 0)
        AddResource(gPreferenceFile, kDialogSizeType, kDialogSizeId, RecordBytes(client), "");
}

void FilterGroups::RestoreSize() const {
    RECT client{};
    RECT stored{};
    RECT desktop{};
    GetClientRect(m_window, &client);
    if (!ReadResourceRecord(gPreferenceFile, kDialogSizeType, kDialogSizeId, stored) ||
        !GetDesktopRect(&desktop)) {
        return;
    }
    const int32_t widest = GetRectWidth(desktop) * 9 / 10;
    // The inner maximum keeps the upper limit from falling below the lower one, which std::clamp
    // requires. On a desktop 1920 wide the limit is 1728: with a present width of 600, a stored
    // 2000 becomes 1728 and a stored 400 becomes 600.
    const int32_t width = std::clamp(stored.right, client.right, std::max(widest, client.right));
    RECT picture{};
    GetItemRect(m_window, kAfter, &picture);
    // Must be measured before the width changes. A picture of 200 by 150 gives 0.75, so at a new
    // width of 400 it should be 300 high, unless half the desktop is less.
    const double shape = double{1} * GetRectHeight(picture) / GetRectWidth(picture);
    ResizeWindow(m_window, width, client.bottom);
    GetItemRect(m_window, kAfter, &picture);
    const int32_t tallest = GetRectHeight(desktop) / 2;
    FitHeight(std::min(static_cast<int32_t>(GetRectWidth(picture) * shape), tallest));
}

int32_t FilterGroups::PictureHeight() const {
    RECT picture{};
    GetItemRect(m_window, kAfter, &picture);
    return GetRectHeight(picture);
}

void FilterGroups::FitHeight(int32_t pictureHeight) const {
    const int32_t room = GetRectHeight(GetRoomForWindows(m_window));
    // The least height of the window follows when its controls have their new places.
    for (int i = 0; i < 3; ++i) {
        RECT client{};
        GetClientRect(m_window, &client);
        // The window changes by what the pictures lack or have too much: at 500 high, with
        // pictures of 200 where 260 are wanted, it becomes 560. A further pass corrects what the
        // controls took for themselves, and the loop ends early once nothing changes or the room
        // is used up.
        const int32_t height = std::min(client.bottom + pictureHeight - PictureHeight(), room);
        if (height == client.bottom) return;
        ResizeWindow(m_window, client.right, height);
    }
}

}  // namespace qm
