// Tabs. The pages are dialogs of the program that stand on them as neighbours.
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Answers the old page until the program has agreed to leave it.
int& ShownPage(const Window& window) { return *std::static_pointer_cast<int>(window.controlData); }

QRect PageRect(const QTabWidget& tabs) {
    QStyleOptionTabWidgetFrame option;
    option.initFrom(&tabs);
    option.lineWidth = tabs.style()->pixelMetric(QStyle::PM_DefaultFrameWidth, nullptr, &tabs);
    option.tabBarSize = tabs.tabBar()->sizeHint();
    option.tabBarRect = QRect(QPoint(), option.tabBarSize);
    option.shape = QTabBar::RoundedNorth;
    return tabs.style()->subElementRect(QStyle::SE_TabWidgetTabContents, &option, &tabs);
}

intptr_t TabsProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* tabs = static_cast<QTabWidget*>(window.widget);
    const QSignalBlocker quiet(tabs);
    const int position = static_cast<int>(wParam);
    const int scale = ScaleOf(tabs);
    switch (message) {
        case TCM_INSERTITEM:
            tabs->insertTab(position, new QWidget,
                            QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            ShownPage(window) = tabs->currentIndex();
            return std::min(position, tabs->count() - 1);
        case TCM_DELETEITEM:
            delete tabs->widget(position);
            ShownPage(window) = tabs->currentIndex();
            return 1;
        case TCM_DELETEALLITEMS:
            while (tabs->count() > 0) delete tabs->widget(0);
            ShownPage(window) = -1;
            return 1;
        case TCM_GETITEMCOUNT:
            return tabs->count();
        case TCM_GETCURSEL:
            return ShownPage(window);
        case TCM_SETCURSEL: {
            if (position < 0 || position >= tabs->count()) return -1;
            tabs->setCurrentIndex(position);
            return std::exchange(ShownPage(window), position);
        }
        case TCM_GETITEMRECT: {
            const QRect rect = tabs->tabBar()->tabRect(position);
            *reinterpret_cast<RECT*>(lParam) =
                ToRect({rect.topLeft() * scale, rect.size() * scale});
            return !rect.isEmpty();
        }
        case TCM_ADJUSTRECT: {
            RECT& rect = *reinterpret_cast<RECT*>(lParam);
            const QRect page = PageRect(*tabs);
            rect.left += page.left() * scale;
            rect.top += page.top() * scale;
            rect.right -= (tabs->width() - page.right() - 1) * scale;
            rect.bottom -= (tabs->height() - page.bottom() - 1) * scale;
            return 0;
        }
        default:
            return 0;
    }
}

void OnChanged(HWND handle, QTabWidget* tabs, int page) {
    Window* window = Find(handle);
    if (!window || page == ShownPage(*window)) return;
    NMHDR header;
    const bool refused = NotifyRecord(handle, header, TCN_SELCHANGING) != 0;
    if (!(window = Find(handle))) return;
    if (refused) {
        const QSignalBlocker quiet(tabs);
        tabs->setCurrentIndex(ShownPage(*window));
        return;
    }
    ShownPage(*window) = page;
    NotifyRecord(handle, header, TCN_SELCHANGE);
}

}  // namespace

QWidget* MakeTabs(Window& record, QWidget* parent) {
    record.control = TabsProc;
    record.controlData = std::make_shared<int>(-1);
    return new QTabWidget(parent);
}

void ConnectTabs(Window& window) {
    auto* tabs = static_cast<QTabWidget*>(window.widget);
    QObject::connect(tabs, &QTabWidget::currentChanged,
                     [handle = window.handle, tabs](int page) { OnChanged(handle, tabs, page); });
}

}  // namespace qm
