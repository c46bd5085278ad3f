// Tabs. The pages are dialogs of the program that stand on them as neighbours.
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Shows a QTabWidget as a tab control whose own pages stay empty. TabsProc answers the program's
// messages and changes Qt's units to pixels where it gives out rectangles; ConnectTabs reports a
// change of the current tab as TCN_SELCHANGE. PageRect asks the style where the page lies below a
// bar of the preferred size, so it needs neither a page nor a finished layout.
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
    // Keeps currentChanged silent during the messages, so a tab that the program selects, inserts
    // or deletes brings no TCN_SELCHANGE.
    const QSignalBlocker quiet(tabs);
    const int position = static_cast<int>(wParam);
    const int scale = ScaleOf(tabs);
    switch (message) {
        case TCM_INSERTITEM:
            tabs->insertTab(position, new QWidget,
                            QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            // Qt appends when the position is past the end: with three tabs, 99 makes the fourth
            // and the answer is 3.
            return std::min(position, tabs->count() - 1);
        case TCM_DELETEITEM:
            // QTabWidget drops the tab when its page is destroyed.
            delete tabs->widget(position);
            return 1;
        case TCM_GETITEMCOUNT:
            return tabs->count();
        case TCM_GETCURSEL:
            return tabs->currentIndex();
        case TCM_SETCURSEL:
            tabs->setCurrentIndex(position);
            return 0;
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
            // QRect's right edge is inclusive, hence the 1: width 200 and right edge 197 leave 2
            // units, which is 4 pixels at scale 2.
            rect.right -= (tabs->width() - page.right() - 1) * scale;
            rect.bottom -= (tabs->height() - page.bottom() - 1) * scale;
            return 0;
        }
        default:
            return 0;
    }
}

}  // namespace

QWidget* MakeTabs(Window& record, QWidget* parent) {
    record.control = TabsProc;
    return new QTabWidget(parent);
}

void ConnectTabs(Window& window) {
    QObject::connect(static_cast<QTabWidget*>(window.widget), &QTabWidget::currentChanged,
                     [handle = window.handle] { NotifyRecord(handle, TCN_SELCHANGE); });
}

}  // namespace qm
