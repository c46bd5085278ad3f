// Looking closely at a picture: the large preview and the full screen.
#include <algorithm>

#include "dialogs/light_table.h"
#include "windows/kit/controls/pick_color.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

// As stored: white, black, middle grey, and the person's own.
constexpr int kOwnBackground = 4;
constexpr COLORREF kBackgrounds[] = {RGB(255, 255, 255), RGB(0, 0, 0), RGB(127, 127, 127)};

// Its thumbnail may still be on the way.
FullScreenPicture MakeFullScreenPicture(PictureItem picture) {
    picture.ReadUpright();
    return {picture.path, picture.GetOrientation()};
}

}  // namespace

COLORREF LightTableWindow::PreviewColor() const {
    if (m_previewBackground == kOwnBackground) return m_ownBackground;
    return kBackgrounds[std::clamp(m_previewBackground, 1, 3) - 1];
}

void LightTableWindow::SetViewMode(LightTableViewMode mode) {
    m_viewMode = mode;
    ShowPictureViews();
    m_preview->SetBackground(PreviewColor());
}

void LightTableWindow::ShowPreviewModeMenu() {
    enum Command { kModes = 10561, kColors = 10571, kOwnColor = 10574, kFullScreen = 10581 };
    constexpr int kModeTexts[] = {7130, 7131, 7132}, kColorTexts[] = {7140, 7141, 7142, 7143};
    constexpr int kSizeTexts[] = {7145, 7146, 7147}, kFullScreenText = 7133, kColorText = 7134;
    const bool canFillScreen = ActiveView().FirstSelected() >= 0;
    PopupMenu menu, sizes, colors;
    int command = kModes;
    for (const int text : kModeTexts) {
        const auto mode = static_cast<LightTableViewMode>(command - kModes + 1);
        const bool isThere = mode == LightTableViewMode::kNormal ||
                             (mode == LightTableViewMode::kPreviewInOverview ? m_places.hasOverview
                                                                             : m_places.hasAlbum);
        menu.Add(command++, text, {.isEnabled = isThere, .isChecked = mode == m_viewMode});
    }
    command = kFullScreen;
    for (const int text : kSizeTexts) {
        const bool isUsual = command - kFullScreen + 1 == m_fullScreenSize;
        sizes.Add(command++, text, {.key = isUsual ? "Ctrl+Shift+F" : ""});
    }
    menu.AddMenu(sizes, kFullScreenText, canFillScreen);
    command = kColors;
    for (const int text : kColorTexts) {
        colors.Add(command, text, {.isChecked = command - kColors + 1 == m_previewBackground});
        ++command;
    }
    menu.AddMenu(colors, kColorText);
    const int chosen = menu.ChooseBelow(m_window, kPreviewModeTool);
    if (chosen >= kFullScreen) {
        ShowSelectedFullScreen(static_cast<FullScreenSize>(chosen - kFullScreen + 1));
    } else if (chosen >= kColors) {
        if (chosen == kOwnColor) {
            const std::optional<COLORREF> color = PickColor(m_window, m_ownBackground);
            if (!color) return RefreshTools();
            m_ownBackground = *color;
        }
        m_previewBackground = chosen - kColors + 1;
        m_preview->SetBackground(PreviewColor());
    } else if (chosen) {
        SetViewMode(static_cast<LightTableViewMode>(chosen - kModes + 1));
    }
    RefreshTools();
}

void LightTableWindow::ShowSelectedFullScreen(FullScreenSize size) {
    PictureView& view = ActiveView();
    const int first = view.FirstSelected();
    if (first < 0 || view[first].waitsForCopy) return;
    m_fullScreenSize = static_cast<int32_t>(size);
    const FullScreenOptions options{
        .size = size,
        .background = PreviewColor(),
        .custom = m_ownBackground,
        .step = [&](const std::string& path, bool forward) -> std::optional<FullScreenPicture> {
            const std::vector<size_t> order = view.ReadingOrder();
            const size_t count = order.size();
            const auto from =
                std::ranges::find(order, path, [&](size_t n) { return view.Pictures()[n].path; });
            if (from == order.end() || count < 2) return {};
            const size_t place = static_cast<size_t>(from - order.begin());
            return MakeFullScreenPicture(
                view.Pictures()[order[(place + (forward ? 1 : count - 1)) % count]]);
        }};
    const std::string last = ShowFullScreen(m_window, MakeFullScreenPicture(view[first]), options);
    const int n = view.FindPath(last);
    RefreshCacheFlags();
    if (n < 0) return;
    view.SelectOnly(n);
    view.ShowPicture(n);
    FollowSelection();
}

}  // namespace qm
