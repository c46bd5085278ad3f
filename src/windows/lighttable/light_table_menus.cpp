// The menus of the light table.
#include "engine/formats/picture_folder.h"
#include "windows/kit/popup_menu.h"
#include "windows/lighttable/light_table_items.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

constexpr int kOverviewSizes = 10501;  // commands, one for each size
constexpr int kMagnifierModes = 10511;
constexpr int kOverviewOrders = 10511;

// As `FileOrder`.
constexpr int kOrderTexts[] = {7110, 7111, 7112, 7120};
constexpr int kOverviewOrderTexts[] = {7022, 7023, 7024, 7060};

}  // namespace

void LightTableWindow::ChooseThumbnailSize() {
    constexpr int kSizes = 4, kFirstOverviewText = 7009;
    constexpr int kModeTexts[] = {7021, 7029, 7030, 7031};
    PopupMenu menu;
    for (int size = 0; size < kSizes; ++size) {
        menu.Add(kOverviewSizes + size, kFirstOverviewText + size,
                 {.isChecked = m_overview->Layout().sizeClass == size + 1});
    }
    menu.AddLine();
    int command = kMagnifierModes;
    for (const int text : kModeTexts) {
        const auto mode =
            static_cast<MagnifierMode>(command - kMagnifierModes + int(MagnifierMode::kHalf));
        menu.Add(command++, text, {.isChecked = m_magnifier->GetMode() == mode});
    }
    const int chosen = menu.ChooseBelow(m_window, kThumbnailSizeTool);
    if (chosen >= kMagnifierModes) {
        m_magnifier->SetMode(
            static_cast<MagnifierMode>(chosen - kMagnifierModes + int(MagnifierMode::kHalf)));
    } else if (chosen >= kOverviewSizes) {
        m_overview->SetSizeClass(chosen - kOverviewSizes + 1);
    }
}

void LightTableWindow::ChooseSorting() {
    PopupMenu menu;
    int command = kOverviewOrders;
    for (const int text : kOverviewOrderTexts) {
        const auto order = static_cast<FileOrder>(command - kOverviewOrders);
        menu.Add(command++, text, {.isChecked = m_overview->GetOrder() == order});
    }
    const int chosen = menu.ChooseBelow(m_window, kSortTool);
    if (chosen) m_overview->SetOrder(static_cast<FileOrder>(chosen - kOverviewOrders));
}

void LightTableWindow::ShowOverviewMenu(POINT screenPoint) {
    enum Command { kSelectAll = 10521, kFirstOrder = 10527, kRefresh = 10532 };
    constexpr int kSelectAllText = 7153, kRefreshText = 7123;
    const bool hasPictures = m_overview->Count() > 0;
    PopupMenu menu;
    int command = kFirstOrder;
    for (const int text : kOrderTexts) {
        const auto order = static_cast<FileOrder>(command - kFirstOrder);
        menu.Add(command++, text,
                 {.isEnabled = hasPictures, .isChecked = m_overview->GetOrder() == order});
    }
    menu.AddLine();
    menu.Add(kSelectAll, kSelectAllText, {.isEnabled = hasPictures});
    menu.AddLine();
    menu.Add(kRefresh, kRefreshText, {.isEnabled = hasPictures});
    switch (const int chosen = menu.Choose(m_window, screenPoint)) {
        case 0:
            break;
        case kSelectAll:
            m_overview->SelectAll();
            break;
        case kRefresh:
            m_overview->ForgetThumbnails();
            break;
        default:
            m_overview->SetOrder(static_cast<FileOrder>(chosen - kFirstOrder));
    }
}

}  // namespace qm
