// Track bars, scroll bars, progress bars and up-down arrows.
#include <algorithm>

#include "platform/qt/layer.h"

namespace qm {
namespace {

// Lets Qt widgets act as Windows controls. A Make function builds the widget and, except for the
// scroll bar, sets a procedure in record.control that answers the program's messages; the Connect
// functions tie the user's actions to SendScroll or Step. SendScroll looks the handle up anew,
// takes the direction from the widget and delivers WM_HSCROLL or WM_VSCROLL to the parent, with
// the code in the low word and the position in the high word. Scroll bars are set and read through
// SetScrollInfo and GetScrollInfo, while the arrows keep their number in an UpDownState.
void SendScroll(HWND handle, int code, int position) {
    const Window* window = Find(handle);
    if (!window) return;
    const auto* slider = static_cast<QAbstractSlider*>(window->widget);
    const bool isVertical = slider && slider->orientation() == Qt::Vertical;
    Deliver(window->parent, isVertical ? WM_VSCROLL : WM_HSCROLL, MAKELONG(code, position),
            handle.Param());
}

// TB_ and SB_ codes for the same action have the same number, so track bars and scroll bars share
// this table. SliderMove ends in the default: the thumb is being dragged.
int CodeOf(int action) {
    switch (action) {
        case QAbstractSlider::SliderSingleStepSub:
            return SB_LINEUP;
        case QAbstractSlider::SliderSingleStepAdd:
            return SB_LINEDOWN;
        case QAbstractSlider::SliderPageStepSub:
            return SB_PAGEUP;
        case QAbstractSlider::SliderPageStepAdd:
            return SB_PAGEDOWN;
        case QAbstractSlider::SliderToMinimum:
            return SB_TOP;
        case QAbstractSlider::SliderToMaximum:
            return SB_BOTTOM;
        default:
            return SB_THUMBTRACK;
    }
}

intptr_t TrackProc(Window& window, unsigned message, uintptr_t, intptr_t lParam) {
    auto* slider = static_cast<QSlider*>(window.widget);
    switch (message) {
        case TBM_GETPOS:
            // During a notification Qt's value is still the old one.
            return slider->sliderPosition();
        case TBM_GETRANGEMIN:
            return slider->minimum();
        case TBM_GETRANGEMAX:
            return slider->maximum();
        case TBM_SETPOS: {
            const QSignalBlocker quiet(slider);
            slider->setValue(static_cast<int>(lParam));
            return 0;
        }
        case TBM_SETRANGEMIN:
        case TBM_SETRANGEMAX: {
            const QSignalBlocker quiet(slider);
            const int value = static_cast<int>(lParam);
            // Qt keeps the range and the value valid: with 0 to 100 and value 50, a new minimum of
            // 60 lifts the value to 60.
            message == TBM_SETRANGEMIN ? slider->setMinimum(value) : slider->setMaximum(value);
            return 0;
        }
        default:
            return 0;
    }
}

intptr_t ProgressProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* bar = static_cast<QProgressBar*>(window.widget);
    // Read before the switch, for PBM_SETPOS answers with the position from before the change.
    const int old = bar->value();
    switch (message) {
        case PBM_SETRANGE32:
            bar->setRange(static_cast<int>(wParam), static_cast<int>(lParam));
            return 0;
        case PBM_SETPOS:
            bar->setValue(static_cast<int>(wParam));
            return old;
        case PBM_GETPOS:
            return old;
        default:
            return 0;
    }
}

// Owned by window.controlData. The position is the last one set by the program or the arrows, and
// it counts while the buddy's text isn't a number.
struct UpDownState {
    int smallest = 0;
    int largest = 100;
    int position = 0;
    HWND buddy;
};

// The shared pointer made here is gone on return; the reference stays good because
// window.controlData still owns the state.
UpDownState& StateOf(const Window& window) {
    return *std::static_pointer_cast<UpDownState>(window.controlData);
}

// What was typed into the buddy counts.
int PositionOf(const UpDownState& state) {
    bool isNumber = false;
    const int typed = ToQt(GetWindowText(state.buddy)).trimmed().toInt(&isNumber);
    // With 0 to 100, a typed 250 gives 100, while 12a is no number and leaves the last position in
    // force.
    return isNumber ? std::clamp(typed, state.smallest, state.largest) : state.position;
}

void SetPosition(UpDownState& state, int position) {
    state.position = std::clamp(position, state.smallest, state.largest);
    if (state.buddy) SetWindowText(state.buddy, std::to_string(state.position));
}

void Step(HWND handle, int delta) {
    // The calls below can run code of the program that destroys this window. Sharing keeps the
    // record, and with it the state, alive to the end.
    const std::shared_ptr<Window> window = Windows().Share(handle);
    if (!window) return;
    UpDownState& state = StateOf(*window);
    // Starts from the buddy's text, so a 7 typed by hand becomes 8. The sum may lie outside the
    // range; SetPosition clamps it.
    const int position = PositionOf(state) + delta;
    NotifyRecord(handle, UDN_DELTAPOS);
    // If the window was destroyed during the notification, nothing more is set or sent.
    if (!Find(handle)) return;
    SetPosition(state, position);
    Deliver(window->parent, WM_VSCROLL, MAKELONG(SB_THUMBPOSITION, state.position), handle.Param());
}

intptr_t UpDownProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    UpDownState& state = StateOf(window);
    switch (message) {
        case UDM_SETRANGE32:
            state.smallest = static_cast<int>(wParam);
            // std::clamp needs ordered ends: 10 and 5 become 10 to 10.
            state.largest = std::max(state.smallest, static_cast<int>(lParam));
            return 0;
        case UDM_SETPOS: {
            const int old = state.position;
            SetPosition(state, static_cast<int>(lParam));
            return old;
        }
        case UDM_GETPOS:
            return PositionOf(state);
        case UDM_SETBUDDY:
            return std::exchange(state.buddy, HWND::FromParam(static_cast<intptr_t>(wParam)))
                .Param();
        default:
            return 0;
    }
}

// A slider that shows its number behind it, for those that have no field.
class NumberSlider : public QSlider {
 public:
    using QSlider::QSlider;
    QSize sizeHint() const override { return QSlider::sizeHint() + QSize(NumberRoom(), 0); }

 protected:
    // QSlider uses this option to paint and to turn a mouse position into a value. The shorter
    // rectangle keeps groove, handle and clicks together and leaves the right end to the number.
    void initStyleOption(QStyleOptionSlider* option) const override {
        QSlider::initStyleOption(option);
        option->rect.setRight(option->rect.right() - NumberRoom());
    }
    void paintEvent(QPaintEvent* event) override {
        QSlider::paintEvent(event);
        QPainter painter(this);
        style()->drawItemText(&painter, rect(), Qt::AlignRight | Qt::AlignVCenter, palette(),
                              isEnabled(), QString::number(sliderPosition()), foregroundRole());
    }

 private:
    // A number between the ends has no more characters than the longer end: for -50 to 5 the text
    // to measure is -50.
    int NumberRoom() const {
        const auto width = [&](int number) {
            return fontMetrics().horizontalAdvance(QString::number(number));
        };
        return std::max(width(minimum()), width(maximum())) + ToQtUnits(6);
    }
};

QScrollBar* BarOf(HWND handle) { return qobject_cast<QScrollBar*>(WidgetOf(handle)); }

}  // namespace

QWidget* MakeTrackBar(Window& record, QWidget* parent) {
    record.control = TrackProc;
    const bool hasNumber = record.style & TBS_NUMBER;
    const Qt::Orientation direction = record.style & TBS_VERT ? Qt::Vertical : Qt::Horizontal;
    QSlider* const slider =
        hasNumber ? new NumberSlider(direction, parent) : new QSlider(direction, parent);
    // The smallest value stands at the top.
    slider->setInvertedAppearance(record.style & TBS_VERT);
    // Keys turn round together with the look; otherwise the Down key would move the thumb up.
    slider->setInvertedControls(record.style & TBS_VERT);
    slider->setRange(0, 100);
    return slider;
}

void ConnectTrackBar(Window& window) {
    auto* slider = static_cast<QSlider*>(window.widget);
    const HWND handle = window.handle;
    QObject::connect(slider, &QSlider::actionTriggered, [handle, slider](int action) {
        const bool isDrag = slider->isSliderDown();
        SendScroll(handle, CodeOf(action), slider->sliderPosition());
        // Keys and clicks on the groove are finished at once. A drag goes on, and its TB_ENDTRACK
        // comes from sliderReleased.
        if (!isDrag) SendScroll(handle, TB_ENDTRACK, 0);
    });
    QObject::connect(slider, &QSlider::sliderReleased, [handle, slider] {
        SendScroll(handle, TB_THUMBPOSITION, slider->sliderPosition());
        SendScroll(handle, TB_ENDTRACK, 0);
    });
}

QWidget* MakeScrollBar(Window& record, QWidget* parent) {
    auto* bar = new QScrollBar(record.style & SBS_VERT ? Qt::Vertical : Qt::Horizontal, parent);
    bar->setRange(0, 100);
    return bar;
}

void ConnectScrollBar(Window& window) {
    auto* bar = static_cast<QScrollBar*>(window.widget);
    const HWND handle = window.handle;
    QObject::connect(bar, &QScrollBar::actionTriggered, [handle, bar](int action) {
        // Qt emits this signal with the slider position moved and the value still old, and takes
        // the value from the position afterwards. With value 40 and page 10, a page down makes
        // this 50; the position goes back to 40, so the bar stays there unless the program moves
        // it.
        const int wanted = bar->sliderPosition();
        // Arrows and pages only ask: the program knows how far a line or a page goes.
        if (action != QAbstractSlider::SliderMove) bar->setSliderPosition(bar->value());
        const bool isDrag = bar->isSliderDown();
        // A move without a held thumb, as by the wheel, is final and goes out as SB_THUMBPOSITION,
        // not as SB_THUMBTRACK.
        SendScroll(
            handle,
            action == QAbstractSlider::SliderMove && !isDrag ? SB_THUMBPOSITION : CodeOf(action),
            wanted);
        if (!isDrag) SendScroll(handle, SB_ENDSCROLL, 0);
    });
    QObject::connect(bar, &QScrollBar::sliderReleased, [handle, bar] {
        SendScroll(handle, SB_THUMBPOSITION, bar->sliderPosition());
        SendScroll(handle, SB_ENDSCROLL, 0);
    });
}

int SetScrollInfo(HWND handle, const SCROLLINFO& info) {
    QScrollBar* const bar = BarOf(handle);
    if (!bar) return 0;
    const QSignalBlocker quiet(bar);
    SCROLLINFO all;
    // Fields that the mask leaves out keep what the bar has now.
    GetScrollInfo(handle, &all);
    if (info.fMask & SIF_RANGE) {
        all.nMin = info.nMin;
        all.nMax = info.nMax;
    }
    if (info.fMask & SIF_PAGE) all.nPage = info.nPage;
    // Windows counts the range to the last line shown, Qt to the last place of the thumb. 0 to 99
    // with page 10 becomes 0 to 90, and GetScrollInfo adds the page again: 90 + 10 - 1 = 99.
    const int last = all.nMax - static_cast<int>(std::max(all.nPage, 1U)) + 1;
    // Qt's page is at least 1 here, so a page of 0 is noted for GetScrollInfo to give back.
    bar->setProperty("qmNoPage", all.nPage == 0);
    bar->setPageStep(static_cast<int>(std::max(all.nPage, 1U)));
    bar->setRange(all.nMin, std::max(all.nMin, last));
    // Comes after the range, because setValue clamps to the range in force: 95 becomes 90 in the
    // example above.
    if (info.fMask & SIF_POS) bar->setValue(info.nPos);
    if (info.fMask & SIF_DISABLENOSCROLL) bar->setEnabled(bar->maximum() > bar->minimum());
    return bar->value();
}

bool GetScrollInfo(HWND handle, SCROLLINFO* info) {
    const QScrollBar* bar = BarOf(handle);
    if (!bar) return false;
    info->nMin = bar->minimum();
    info->nMax = bar->maximum() + bar->pageStep() - 1;
    info->nPage = bar->property("qmNoPage").toBool() ? 0 : static_cast<unsigned>(bar->pageStep());
    info->nPos = bar->value();
    info->nTrackPos = bar->sliderPosition();
    return true;
}

QWidget* MakeProgressBar(Window& record, QWidget* parent) {
    record.control = ProgressProc;
    auto* bar = new QProgressBar(parent);
    bar->setTextVisible(false);
    bar->setRange(0, 100);
    // A new QProgressBar has a value below its minimum; this makes the first PBM_GETPOS answer 0.
    bar->setValue(0);
    return bar;
}

QWidget* MakeUpDown(Window& record, QWidget* parent) {
    record.control = UpDownProc;
    record.controlData = std::make_shared<UpDownState>();
    auto* arrows = new QWidget(parent);
    auto* layout = new QVBoxLayout(arrows);
    const int frame = 2;  // of the field around them
    layout->setContentsMargins(0, frame, frame, frame);
    layout->setSpacing(0);
    for (Qt::ArrowType arrow : {Qt::UpArrow, Qt::DownArrow}) {
        auto* button = new QToolButton(arrows);
        button->setArrowType(arrow);
        button->setAutoRaise(true);
        button->setAutoRepeat(true);
        button->setFocusPolicy(Qt::NoFocus);
        // The ignored height lets the layout split the height there is between the two buttons.
        button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
        button->setFixedWidth(ToQtUnits(16));
        layout->addWidget(button);
    }
    arrows->setFixedWidth(ToQtUnits(16) + frame);
    arrows->resize(arrows->minimumWidth(), arrows->height());
    return arrows;
}

void ConnectUpDown(Window& window) {
    const HWND handle = window.handle;
    // MakeUpDown creates the up button first and findChildren keeps that order, so the first
    // button counts up and the second down. A held button repeats clicked, and with it Step.
    int delta = 1;
    for (auto* button : window.widget->findChildren<QToolButton*>()) {
        QObject::connect(button, &QToolButton::clicked, [handle, delta] { Step(handle, delta); });
        delta = -1;
    }
}

}  // namespace qm
