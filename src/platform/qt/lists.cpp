// Combo boxes and list boxes, also those whose entries the program draws.
#include "platform/qt/layer.h"

namespace qm {
namespace {

const char* TextParam(intptr_t lParam) {
    return lParam ? reinterpret_cast<const char*>(lParam) : "";
}

unsigned StateOf(const QStyleOptionViewItem& option) {
    unsigned state = 0;
    if (option.state & QStyle::State_Selected) state |= ODS_SELECTED;
    if (option.state & QStyle::State_HasFocus) state |= ODS_FOCUS;
    if (!(option.state & QStyle::State_Enabled)) state |= ODS_DISABLED;
    return state;
}

int MeasureItem(HWND control, unsigned type, int item) {
    const Window* window = Find(control);
    if (!window) return 0;
    MEASUREITEMSTRUCT measure{.CtlType = type, .CtlID = window->id, .itemID = item};
    Deliver(window->parent, WM_MEASUREITEM, static_cast<uintptr_t>(window->id),
            reinterpret_cast<intptr_t>(&measure));
    return measure.itemHeight;
}

// Hands the drawing of each entry to the control's parent.
class OwnerDelegate : public QStyledItemDelegate {
 public:
    OwnerDelegate(HWND control, unsigned type, QObject* parent)
        : QStyledItemDelegate(parent), m_control(control), m_type(type) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const int scale = GetWindowScale(m_control);
        QImage image(option.rect.size() * scale, QImage::Format_RGB32);
        if (image.isNull()) return;
        image.fill(option.palette.color(QPalette::Base));
        DrawOwnerItem(m_control, &image, image.rect(), m_type, index.row(), StateOf(option),
                      index.data(Qt::UserRole).toLongLong());
        painter->drawImage(option.rect, image);
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QSize size = QStyledItemDelegate::sizeHint(option, index);
        if (m_height == 0) m_height = MeasureItem(m_control, m_type, 0);
        if (m_height > 0) size.setHeight(qCeil(double(m_height) / GetWindowScale(m_control)));
        return size;
    }

 private:
    HWND m_control;
    unsigned m_type;
    mutable int m_height = 0;  // device pixels
};

// Gives the entries of other combo boxes the look of those that the program draws. By itself Qt
// shows them as a menu, grey and with twice the space between them.
class PlainDelegate : public QStyledItemDelegate {
 public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        constexpr int kLineSpacing = 4;
        const int width = QStyledItemDelegate::sizeHint(option, index).width();
        return {width, option.fontMetrics.height() + kLineSpacing};
    }
};

class Combo : public QComboBox {
 public:
    using QComboBox::QComboBox;
    HWND handle;
    bool isOwnerDrawn = false;

    // What the mouse only passes over must not change.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
    void showPopup() override {
        Notify(handle, CBN_DROPDOWN);
        if (Find(handle)) QComboBox::showPopup();
    }
    void hidePopup() override {
        const bool wasOpen = view()->isVisible();
        QComboBox::hidePopup();
        if (wasOpen) Notify(handle, CBN_CLOSEUP);
    }

 protected:
    void paintEvent(QPaintEvent* event) override {
        if (!isOwnerDrawn) return QComboBox::paintEvent(event);
        QStylePainter painter(this);
        QStyleOptionComboBox option;
        initStyleOption(&option);
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        if (currentIndex() < 0) return;
        const QRect field =
            style()
                ->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this)
                .adjusted(1, 1, -1, -1);
        const int scale = ScaleOf(this);
        QImage image(field.size() * scale, QImage::Format_RGB32);
        if (image.isNull()) return;
        QPainter background(&image);
        background.scale(scale, scale);
        background.translate(-field.topLeft());
        style()->drawComplexControl(QStyle::CC_ComboBox, &option, &background, this);
        background.end();
        const unsigned state = ODS_COMBOBOXEDIT | (isEnabled() ? 0U : ODS_DISABLED);
        DrawOwnerItem(handle, &image, image.rect(), ODT_COMBOBOX, currentIndex(), state,
                      currentData().toLongLong());
        painter.drawImage(field, image);
    }
};

class List : public QListWidget {
 public:
    using QListWidget::QListWidget;
    using QListWidget::viewportEvent;
    QSize sizeHint() const override { return AskedSize(*this, QListWidget::sizeHint()); }
};

intptr_t ComboProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* combo = static_cast<Combo*>(window.widget);
    const int position = static_cast<int>(wParam);
    const bool exists = position >= 0 && position < combo->count();
    const auto insert = [&](int at) -> intptr_t {
        // Qt would choose the first entry by itself.
        const int chosen = combo->currentIndex();
        combo->insertItem(at, QString::fromUtf8(TextParam(lParam)), qlonglong(0));
        if (chosen < 0) combo->setCurrentIndex(-1);
        return at;
    };
    switch (message) {
        case WM_SETTEXT:
            if (combo->isEditable()) combo->setEditText(QString::fromUtf8(TextParam(lParam)));
            return combo->isEditable();
        case CB_ADDSTRING:
            return insert(combo->count());
        case CB_INSERTSTRING:
            return position > combo->count() ? CB_ERR
                                             : insert(position < 0 ? combo->count() : position);
        case CB_DELETESTRING: {
            if (!exists) return CB_ERR;
            const bool wasChosen = combo->currentIndex() == position;
            combo->removeItem(position);
            if (wasChosen) combo->setCurrentIndex(-1);
            return combo->count();
        }
        case CB_RESETCONTENT:
            combo->clear();
            return 0;
        case CB_GETCOUNT:
            return combo->count();
        case CB_GETCURSEL:
            return combo->currentIndex();
        case CB_SETCURSEL:
            combo->setCurrentIndex(exists ? position : -1);
            return exists ? position : CB_ERR;
        case CB_GETLBTEXT:
            if (!exists) return CB_ERR;
            *reinterpret_cast<std::string*>(lParam) = FromQt(combo->itemText(position));
            return combo->itemText(position).size();
        case CB_GETITEMDATA:
            return exists ? combo->itemData(position).toLongLong() : CB_ERR;
        case CB_SETITEMDATA:
            if (!exists) return CB_ERR;
            combo->setItemData(position, qlonglong(lParam));
            return 0;
        case CB_GETDROPPEDSTATE:
            return combo->view()->isVisible();
        case CB_SETDROPPEDWIDTH:
            combo->view()->setMinimumWidth(position / ScaleOf(combo));
            return position;
        case CB_LIMITTEXT:
            if (combo->lineEdit()) combo->lineEdit()->setMaxLength(wParam ? position : 32767);
            return 1;
        default:
            return combo->lineEdit() ? EditLine(combo->lineEdit(), message, wParam, lParam) : 0;
    }
}

intptr_t ListProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* list = static_cast<List*>(window.widget);
    // Only what the user does is reported.
    const QSignalBlocker quiet(list);
    const int position = static_cast<int>(wParam);
    const bool exists = position >= 0 && position < list->count();
    const auto textAt = [list](int at) { return list->item(at)->text(); };
    switch (message) {
        case LB_ADDSTRING:
            list->addItem(QString::fromUtf8(TextParam(lParam)));
            return list->count() - 1;
        case LB_DELETESTRING:
            if (!exists) return LB_ERR;
            delete list->takeItem(position);
            return list->count();
        case LB_RESETCONTENT:
            list->clear();
            return 0;
        case LB_SETSEL:
            if (lParam == -1) {
                wParam ? list->selectAll() : list->clearSelection();
            } else if (QListWidgetItem* item = list->item(static_cast<int>(lParam))) {
                item->setSelected(wParam != 0);
            } else {
                return LB_ERR;
            }
            return 0;
        case LB_SETCURSEL:
            list->setCurrentRow(exists ? position : -1);
            if (!exists) list->clearSelection();
            return exists ? position : LB_ERR;
        case LB_GETSEL:
            return exists ? list->item(position)->isSelected() : LB_ERR;
        case LB_GETTEXT:
            if (!exists) return LB_ERR;
            *reinterpret_cast<std::string*>(lParam) = FromQt(textAt(position));
            return textAt(position).size();
        case LB_GETCOUNT:
            return list->count();
        case LB_GETTOPINDEX:
            return std::max(0, list->indexAt({1, 1}).row());
        case LB_SETTOPINDEX:
            if (exists) list->scrollToItem(list->item(position), QAbstractItemView::PositionAtTop);
            return exists ? 0 : LB_ERR;
        case LB_GETSELCOUNT:
            return list->selectedItems().size();
        case LB_GETSELITEMS: {
            auto& rows = *reinterpret_cast<std::vector<int>*>(lParam);
            rows.clear();
            for (int row = 0; row < list->count(); ++row) {
                if (list->item(row)->isSelected()) rows.push_back(row);
            }
            return static_cast<intptr_t>(rows.size());
        }
        case LB_GETITEMRECT: {
            if (!exists) return LB_ERR;
            const QRect rect = list->visualItemRect(list->item(position));
            const int scale = ScaleOf(list);
            *reinterpret_cast<RECT*>(lParam) = ToRect(
                {list->viewport()->mapToParent(rect.topLeft()) * scale, rect.size() * scale});
            return 0;
        }
        case LB_SETITEMDATA:
            if (!exists) return LB_ERR;
            list->item(position)->setData(Qt::UserRole, qlonglong(lParam));
            return 0;
        default:
            return 0;
    }
}

}  // namespace

void DrawOwnerItem(HWND control, QImage* image, const QRect& rect, unsigned type, int item,
                   unsigned state, intptr_t data) {
    const Window* window = Find(control);
    if (!window) return;
    const HDC dc = OpenImageDC(image);
    SelectObject(dc, HFONT::FromParam(SendMessage(control, WM_GETFONT)));
    DRAWITEMSTRUCT draw{.CtlType = type,
                        .CtlID = window->id,
                        .itemID = item,
                        .itemState = state,
                        .hwndItem = control,
                        .hDC = dc,
                        .rcItem = ToRect(rect),
                        .itemData = data};
    Deliver(window->parent, WM_DRAWITEM, static_cast<uintptr_t>(window->id),
            reinterpret_cast<intptr_t>(&draw));
    if (type == ODT_BUTTON && state & ODS_FOCUS) DrawFocusRect(dc, draw.rcItem);
    CloseDC(dc);
}

QWidget* MakeComboBox(Window& record, QWidget* parent) {
    record.control = ComboProc;
    auto* combo = new Combo(parent);
    combo->isOwnerDrawn = record.style & CBS_OWNERDRAWFIXED;
    if ((record.style & 3) == CBS_DROPDOWN) {
        combo->setEditable(true);
        combo->setInsertPolicy(QComboBox::NoInsert);
        combo->setCompleter(nullptr);
    }
    return combo;
}

void ConnectComboBox(Window& window) {
    auto* combo = static_cast<Combo*>(window.widget);
    const HWND handle = window.handle;
    combo->handle = handle;
    if (combo->isOwnerDrawn) {
        combo->setItemDelegate(new OwnerDelegate(handle, ODT_COMBOBOX, combo));
    } else {
        combo->setItemDelegate(new PlainDelegate(combo));
    }
    QObject::connect(combo, &QComboBox::activated, [handle] { Notify(handle, CBN_SELCHANGE); });
    if (combo->lineEdit()) {
        QObject::connect(combo->lineEdit(), &QLineEdit::textEdited,
                         [handle] { Notify(handle, CBN_EDITCHANGE); });
    }
}

QWidget* MakeListBox(Window& record, QWidget* parent) {
    record.control = ListProc;
    auto* list = new List(parent);
    list->setUniformItemSizes(true);
    if (record.style & LBS_MULTIPLESEL) {
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    }
    record.viewportEvent = [list](QEvent* event) { return list->viewportEvent(event); };
    return list;
}

void ConnectListBox(Window& window) {
    auto* list = static_cast<List*>(window.widget);
    const HWND handle = window.handle;
    WatchPart(window, list->viewport());
    if (window.style & LBS_OWNERDRAWFIXED) {
        list->setItemDelegate(new OwnerDelegate(handle, ODT_LISTBOX, list));
    }
    QObject::connect(list, &QListWidget::itemSelectionChanged,
                     [handle] { Notify(handle, LBN_SELCHANGE); });
    QObject::connect(list, &QListWidget::itemDoubleClicked,
                     [handle] { Notify(handle, LBN_DBLCLK); });
}

}  // namespace qm
