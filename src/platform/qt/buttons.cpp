// Push buttons, check boxes, radio buttons, static texts and pictures.
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Greyed pictures are faded here: the style makes them brighter than the others on dark desktops.
QIcon IconOf(const QPixmap& pixmap) {
    QIcon icon(pixmap);
    if (pixmap.isNull()) return icon;
    QPixmap greyed(pixmap.size());
    // With the same ratio as the original, drawing at 0, 0 covers the copy exactly, also on scaled
    // screens.
    greyed.setDevicePixelRatio(pixmap.devicePixelRatio());
    // A new pixmap has undefined contents, which would shine through the faded picture.
    greyed.fill(Qt::transparent);
    QPainter painter(&greyed);
    painter.setOpacity(0.4);
    painter.drawPixmap(0, 0, pixmap);
    // The painter has to let go of `greyed` before the icon takes it.
    painter.end();
    // With a picture of its own for the disabled state, the icon doesn't ask the style to make
    // one.
    icon.addPixmap(greyed, QIcon::Disabled);
    return icon;
}

// Hands back the previous handle and frees neither bitmap. A widget that is neither button nor
// label only has the handle stored, for whoever paints it.
intptr_t SetImage(Window& window, intptr_t lParam) {
    const HBITMAP old = std::exchange(window.image, HBITMAP::FromParam(lParam));
    const QPixmap pixmap = PixmapOf(window.image, ScaleOf(window.widget));
    if (auto* button = qobject_cast<QAbstractButton*>(window.widget)) {
        button->setIcon(IconOf(pixmap));
        // The size is in Qt's units: 64 pixels at a ratio of 2 become 32. Without a picture the
        // last size stays.
        if (!pixmap.isNull()) button->setIconSize(pixmap.deviceIndependentSize().toSize());
    } else if (auto* label = qobject_cast<QLabel*>(window.widget)) {
        label->setPixmap(pixmap);
    }
    if (IsDrawn(window)) InvalidateRect(window.handle);
    return old.Param();
}

// Qt's own state (`setDown`) ends when the focus leaves the button.
constexpr char kPressedLook[] = "qmPressedLook";
// A button on which the property was never set yields an invalid value, which reads as false.
bool LooksPressed(const QAbstractButton* button) { return button->property(kPressedLook).toBool(); }

// The cast is unchecked, so this may only serve windows whose widget came from MakeButton.
intptr_t ButtonProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* button = static_cast<QAbstractButton*>(window.widget);
    switch (message) {
        case BM_GETCHECK:
            return button->isChecked() ? BST_CHECKED : BST_UNCHECKED;
        case BM_SETCHECK: {
            // The checked button of a group can only be released when the group lets go.
            QButtonGroup* const group = wParam ? nullptr : button->group();
            // An exclusive group ignores the release of its checked button. Exclusiveness comes
            // back right after, so the group may be left with none checked.
            if (group) group->setExclusive(false);
            button->setChecked(wParam != 0);
            if (group) group->setExclusive(true);
            return 0;
        }
        case BM_GETSTATE:
            // Pushed is either Qt's own state, while a person holds the button, or the look set by
            // BM_SETSTATE.
            return button->isDown() || LooksPressed(button) ? BST_PUSHED : 0;
        case BM_SETSTATE:
            button->setProperty(kPressedLook, wParam != 0);
            // Qt doesn't repaint for a changed dynamic property.
            button->update();
            return 0;
        case BM_GETIMAGE:
            return window.image.Param();
        case BM_SETIMAGE:
            return SetImage(window, lParam);
        default:
            return 0;
    }
}

intptr_t StaticProc(Window& window, unsigned message, uintptr_t, intptr_t lParam) {
    switch (message) {
        case STM_GETIMAGE:
            return window.image.Param();
        case STM_SETIMAGE:
            return SetImage(window, lParam);
        case WM_SETTEXT:
            window.widget->setWindowTitle(QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            return 1;
        default:
            return 0;
    }
}

// A line of text that ends in "..." where its place is too narrow. Of a path both ends matter.
class ShortenedLabel : public QLabel {
 public:
    using QLabel::QLabel;
    // QLabel would ask for the whole text's width, and a layout could then never make the label
    // narrow enough to shorten it.
    QSize minimumSizeHint() const override {
        return {fontMetrics().horizontalAdvance("..."), QLabel::minimumSizeHint().height()};
    }

 protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const QRect place = contentsRect();
        // A path is cut in the middle, so that its start and the file's name stay; other text
        // loses its end. Text that fits is left whole.
        const auto cut = text().startsWith('/') ? Qt::ElideMiddle : Qt::ElideRight;
        const QString shown = fontMetrics().elidedText(text(), cut, place.width());
        style()->drawItemText(&painter, place, static_cast<int>(alignment()), palette(),
                              isEnabled(), shown, foregroundRole());
    }
};

class FlatButton : public QToolButton {
 public:
    using QToolButton::QToolButton;

 protected:
    // Without a text the picture stands in the middle, with no room for one beside it.
    void initStyleOption(QStyleOptionToolButton* option) const override {
        // The base class fills in the option first; the changes after it would otherwise be
        // overwritten.
        QToolButton::initStyleOption(option);
        if (text().isEmpty()) option->toolButtonStyle = Qt::ToolButtonIconOnly;
        // The pressed look borrows the style's picture of a switched-on button, without checking
        // the button or sending a click.
        if (LooksPressed(this)) option->state |= QStyle::State_On;
    }
};

}  // namespace

// BS_FLAT is looked at first and wins over the type: a flat check box is a FlatButton that can be
// checked. Next, BS_PUSHLIKE turns check boxes and radio buttons into push buttons that stay down.
QWidget* MakeButton(Window& record, QWidget* parent) {
    record.control = ButtonProc;
    const bool isPush = record.style & BS_PUSHLIKE || record.type == WindowType::PushButton ||
                        record.type == WindowType::OwnerDrawButton;
    const bool isCheckable =
        record.type == WindowType::CheckBox || record.type == WindowType::RadioButton;
    if (record.style & BS_FLAT) {
        auto* button = new FlatButton(parent);
        button->setAutoRaise(true);
        // Reached with the Tab key only, so a click leaves the focus where it was.
        button->setFocusPolicy(Qt::TabFocus);
        button->setCheckable(isCheckable);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        return button;
    }
    if (isPush) {
        auto* button = new QPushButton(parent);
        // Otherwise a push button in a dialog becomes the one that Enter presses as soon as it has
        // the focus.
        button->setAutoDefault(false);
        button->setCheckable(isCheckable);
        // Makes Qt repaint when the mouse enters or leaves, which a button drawn by its owner
        // needs to show either.
        if (record.type == WindowType::OwnerDrawButton) button->setAttribute(Qt::WA_Hover);
        return button;
    }
    if (record.type == WindowType::RadioButton) return new QRadioButton(parent);
    return new QCheckBox(parent);
}

// Needs window.widget to be set already. `clicked` comes from a press but not from setChecked, so
// BM_SETCHECK sends no BN_CLICKED.
void ConnectButton(Window& window) {
    QObject::connect(static_cast<QAbstractButton*>(window.widget), &QAbstractButton::clicked,
                     [handle = window.handle] { Notify(handle, BN_CLICKED); });
}

QWidget* MakeStatic(Window& record, QWidget* parent) {
    record.control = StaticProc;
    if (record.type == WindowType::Picture) {
        auto* picture = new QWidget(parent);
        // Qt then doesn't clear the background before painting, which avoids flicker but obliges
        // the painting to cover the whole area.
        picture->setAttribute(Qt::WA_OpaquePaintEvent);
        return picture;
    }
    auto* label = record.style & SS_ENDELLIPSIS ? new ShortenedLabel(parent) : new QLabel(parent);
    // A file's name may look like markup.
    label->setTextFormat(Qt::PlainText);
    if (record.style & SS_SUNKEN) label->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    // The low two bits hold one value, not separate flags, so they are compared as a whole.
    // Whatever is neither centre nor right is aligned left.
    const unsigned side = record.style & 3;
    label->setAlignment(Qt::AlignVCenter | (side == SS_CENTER  ? Qt::AlignHCenter
                                            : side == SS_RIGHT ? Qt::AlignRight
                                                               : Qt::AlignLeft));
    return label;
}

}  // namespace qm
