// Turns the tree of a dialog template into controls and Qt layouts.
#include "platform/qt/dialog_layout.h"

#include "platform/base/string_table.h"
#include "platform/resources.h"

namespace qm {
namespace {

// Words that stand for a real control. "row", "col", "grid", "space" and "line" are dealt with
// before a lookup happens, while "group" is here because MakeGroup creates its box through
// MakeControl. The lookup uses at(), so an unknown word throws std::out_of_range.
const std::map<std::string_view, WindowType> kTypes = {
    {"text", WindowType::Static},
    {"button", WindowType::PushButton},
    {"check", WindowType::CheckBox},
    {"radio", WindowType::RadioButton},
    {"picture", WindowType::Picture},
    {"ownerdraw", WindowType::OwnerDrawButton},
    {"richedit", WindowType::RichEdit},
    {"edit", WindowType::Edit},
    {"combo", WindowType::ComboBox},
    {"list", WindowType::ListBox},
    {"slider", WindowType::TrackBar},
    {"scroll", WindowType::ScrollBar},
    {"progress", WindowType::ProgressBar},
    {"updown", WindowType::UpDown},
    {"tabs", WindowType::Tabs},
    {"group", WindowType::GroupBox},
};

// Starts from the bits common to all controls and adds those of the matching table rows. An "edit"
// with the options "right" and "number" ends up with WS_CHILD, WS_VISIBLE, ES_RIGHT and ES_NUMBER.
// An option that isn't listed for a kind adds nothing here, though other steps may still read it.
unsigned StyleOf(const TemplateItem& item) {
    struct Word {
        std::string_view kind, option;
        unsigned style;
    };
    // An empty kind stands for all.
    static constexpr Word kWords[] = {
        {"text", "center", SS_CENTER},
        {"text", "right", SS_RIGHT},
        {"text", "shorten", SS_ENDELLIPSIS},
        {"", "sunken", SS_SUNKEN},
        {"text", "notify", SS_NOTIFY},
        {"picture", "notify", SS_NOTIFY},
        {"check", "push", BS_PUSHLIKE},
        {"radio", "push", BS_PUSHLIKE},
        {"button", "flat", BS_FLAT},
        {"check", "flat", BS_FLAT},
        {"radio", "flat", BS_FLAT},
        {"check", "threestate", BS_3STATE},
        {"edit", "center", ES_CENTER},
        {"edit", "right", ES_RIGHT},
        {"edit", "multiline", ES_MULTILINE},
        {"edit", "password", ES_PASSWORD},
        {"edit", "readonly", ES_READONLY},
        {"edit", "number", ES_NUMBER},
        {"combo", "sorted", CBS_SORT},
        {"combo", "ownerdraw", CBS_OWNERDRAWFIXED},
        {"list", "sorted", LBS_SORT},
        {"list", "several", LBS_MULTIPLESEL},
        {"list", "ownerdraw", LBS_OWNERDRAWFIXED},
        {"slider", "vertical", TBS_VERT},
        {"slider", "ticks", TBS_AUTOTICKS},
        {"scroll", "vertical", SBS_VERT},
    };
    unsigned style = WS_CHILD;
    if (!item.Option("hidden")) style |= WS_VISIBLE;
    if (item.Option("disabled")) style |= WS_DISABLED;
    for (const Word& word : kWords) {
        const bool fits = word.kind.empty() ? item.kind == "text" : word.kind == item.kind;
        if (fits && item.Option(word.option)) style |= word.style;
    }
    // Not in the table because the missing option needs a style as well: a combo box is one or the
    // other.
    if (item.kind == "combo") style |= item.Option("editable") ? CBS_DROPDOWN : CBS_DROPDOWNLIST;
    return style;
}

// Walks the template depth first. AddChildren hands each item to Place, which makes a layout or a
// control and puts it into the layout around it; MakeLayout calls AddChildren again for the items
// inside. Controls are created as children of the dialog itself, however deep their layout is
// nested. The order of the items matters, because labels wait for the next control and radio
// buttons join the set that is open.
class Builder {
 public:
    Builder(HWND dialog, int templateId)
        : m_dialog(dialog), m_widget(WidgetOf(dialog)), m_templateId(templateId) {}

    // Only the children of the root are used; it always becomes a column. A widget accepts just
    // one layout, so this may run once for a dialog. The buttons come last because their common
    // height is known only when all of them exist.
    void BuildRoot(const TemplateItem& root) {
        auto* layout = new QVBoxLayout(m_widget);
        AddChildren(layout, root);
        EvenOutButtons();
    }

 private:
    // Position in the grid that is being filled.
    struct Cell {
        int column = 0;
        int row = 0;
        int columns = 0;
    };

    // "OK" beside a Japanese text would be a little lower than its neighbour.
    void EvenOutButtons() {
        int height = 0;
        const auto buttons = m_widget->findChildren<QPushButton*>(Qt::FindDirectChildrenOnly);
        // Buttons with an icon or a fixed height keep their size and don't influence the others.
        // An untouched maximum height is how a button without a fixed one is recognised.
        const auto isPlain = [](const QPushButton* button) {
            return button->icon().isNull() && button->maximumHeight() == QWIDGETSIZE_MAX;
        };
        for (const QPushButton* button : buttons) {
            if (isPlain(button)) height = std::max(height, button->sizeHint().height());
        }
        for (QPushButton* button : buttons) {
            if (isPlain(button))
                button->setMinimumHeight(std::max(height, button->minimumHeight()));
        }
    }

    void AddChildren(QLayout* layout, const TemplateItem& parent) {
        // The cell matters only when `layout` is a grid. At least one column is needed, as Place
        // clamps spans to the range from 1 to this number.
        Cell cell{0, 0, std::max(1, parent.count)};
        for (const TemplateItem& item : parent.children) Place(layout, item, cell);
    }

    void Place(QLayout* layout, const TemplateItem& item, Cell& cell) {
        auto* box = qobject_cast<QBoxLayout*>(layout);
        auto* grid = qobject_cast<QGridLayout*>(layout);
        // Makes no widget. In a row or column the count is a gap in pixels, and zero means a
        // stretch that takes up free room. In a grid the count is ignored and cells are skipped
        // instead.
        if (item.kind == "space") {
            if (box && item.count > 0) box->addSpacing(item.count);
            if (box && item.count == 0) box->addStretch(1);
            if (grid) Advance(cell, std::max(1, item.Option("span", 1)));
            return;
        }
        // A span wider than the grid is cut to the whole row, for instance 5 to 3 in a grid of
        // three columns.
        const int span = std::clamp(item.Option("span", 1), 1, cell.columns);
        const int rows = std::max(1, item.Option("rowspan", 1));
        // An item that doesn't fit into the rest of the row starts the next one. In a grid of
        // three columns, a span of 2 at column 2 moves to column 0 below and leaves the last cell
        // empty.
        if (grid && cell.column + span > cell.columns) cell = {0, cell.row + 1, cell.columns};
        // MakeLayout returns null without creating anything when the item is a control, so each
        // item is made exactly once.
        if (QLayout* inner = MakeLayout(item)) {
            if (box) box->addLayout(inner, item.Option("grow"));
            if (grid) grid->addLayout(inner, cell.row, cell.column, rows, span);
        } else if (QWidget* widget = MakeItem(item)) {
            Qt::Alignment alignment = item.Option("top") ? Qt::AlignTop : Qt::Alignment();
            if (box) box->addWidget(widget, item.Option("grow"), alignment);
            if (grid) grid->addWidget(widget, cell.row, cell.column, rows, span, alignment);
        }
        // Boxes got their stretch with the item, but a grid keeps it per column and row. Only the
        // first column of a span stretches, and a row does so only for items that gain from more
        // height.
        if (grid && item.Option("grow")) {
            grid->setColumnStretch(cell.column, 1);
            if (item.kind == "picture" || item.kind == "list" || item.Option("multiline")) {
                grid->setRowStretch(cell.row, 1);
            }
        }
        if (grid) Advance(cell, span);
    }

    // Moves to the right and begins a new row once the last column is used. It knows nothing of
    // "rowspan": a template has to skip the cells covered in the rows below with a "space".
    static void Advance(Cell& cell, int span) {
        cell.column += span;
        if (cell.column >= cell.columns) cell = {0, cell.row + 1, cell.columns};
    }

    // The new layouts have no parent yet; Place gives them one by adding them. Null tells Place
    // that the item is a control or a line.
    QLayout* MakeLayout(const TemplateItem& item) {
        QLayout* layout = nullptr;
        if (item.kind == "row") layout = new QHBoxLayout;
        if (item.kind == "col") layout = new QVBoxLayout;
        if (item.kind == "grid") layout = new QGridLayout;
        if (item.kind == "group") return MakeGroup(item);
        if (layout) AddChildren(layout, item);
        return layout;
    }

    // The box is a neighbour of its controls and shares their cell.
    QLayout* MakeGroup(const TemplateItem& item) {
        auto* box = static_cast<QGroupBox*>(MakeControl(item));
        // The controls inside are siblings of the box, not its children, so it has to lie beneath
        // them to neither cover them nor take their clicks.
        box->lower();
        // Cleared before and after the content, so that radio buttons inside never share a set
        // with those outside. A set begun before the box isn't continued behind it.
        m_radios = nullptr;
        auto* inner = new QVBoxLayout;
        // The inner layout covers the same cell as the box, and only these margins keep the
        // controls off its frame and title.
        inner->setContentsMargins(MarginsOf(*box));
        AddChildren(inner, item);
        m_radios = nullptr;
        auto* cell = new QGridLayout;
        cell->setContentsMargins(0, 0, 0, 0);
        cell->addWidget(box, 0, 0);
        cell->addLayout(inner, 0, 0);
        return cell;
    }

    // Asks the style where the content of a box of 400 by 400 would lie and turns the distances to
    // its edges into margins. The size is only a sample, since the box has no final one yet. QRect
    // counts inclusively, so the last pixel is 399: content from 9 to 390 gives 9 + 6 = 15 on the
    // left and 399 - 390 + 6 = 15 on the right.
    static QMargins MarginsOf(const QGroupBox& box) {
        QStyleOptionGroupBox option;
        option.initFrom(&box);
        option.rect = QRect(0, 0, 400, 400);
        option.text = box.title();
        option.subControls = QStyle::SC_GroupBoxFrame | QStyle::SC_GroupBoxLabel;
        option.lineWidth = 1;
        const QRect inside = box.style()->subControlRect(QStyle::CC_GroupBox, &option,
                                                         QStyle::SC_GroupBoxContents, &box);
        const int gap = 6;
        return {inside.left() + gap, inside.top() + gap, 399 - inside.right() + gap,
                399 - inside.bottom() + gap};
    }

    QWidget* MakeItem(const TemplateItem& item) {
        if (item.kind != "line") return MakeControl(item);
        // A bare frame that doesn't pass through CreateWindow, so it has no id, and of its options
        // only those read by Place have an effect.
        auto* line = new QFrame(m_widget);
        line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
        return line;
    }

    QWidget* MakeControl(const TemplateItem& item) {
        const HWND handle = CreateWindow({
            .type = kTypes.at(item.kind),
            .parent = m_dialog,
            .id = item.id,
            .text = LoadItemText(m_templateId, item.id, item.text),
            .style = StyleOf(item),
        });
        QWidget* const widget = WidgetOf(handle);
        // Sizes come before details, where "rows" may still fix the height.
        SetSizes(item, widget);
        SetDetails(item, handle, widget);
        return widget;
    }

    static void SetSizes(const TemplateItem& item, QWidget* widget) {
        // The program's own tables close the gaps of hidden controls.
        QSizePolicy policy = widget->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        if (item.Option("grow")) {
            policy.setHorizontalPolicy(QSizePolicy::Expanding);
            if (item.kind == "picture") policy.setVerticalPolicy(QSizePolicy::Expanding);
        }
        widget->setSizePolicy(policy);
        // Texts set their own width, so that no language is cut off.
        const bool hasText = item.kind == "text" || item.kind == "button" || item.kind == "check" ||
                             item.kind == "radio" || item.kind == "combo" || item.kind == "group";
        // Icons stand close together when the dialog wants it.
        const bool isIcon = item.Option("flat") && item.text.empty();
        // A least size lets the control become larger, which a growing one needs as well. A
        // "button" with text and a width of 75 may thus become 90 wide, while a "list" of 200
        // without "grow" stays at 200.
        const bool isLeast = (hasText && !isIcon) || item.Option("grow");
        if (item.width) {
            isLeast ? widget->setMinimumWidth(item.width) : widget->setFixedWidth(item.width);
        }
        if (item.height) {
            isLeast ? widget->setMinimumHeight(item.height) : widget->setFixedHeight(item.height);
        }
        // Lists and long texts propose a size that has nothing to do with the dialog.
        widget->setProperty("qmSize", QSize(item.width, item.height));
    }

    void SetDetails(const TemplateItem& item, HWND handle, QWidget* widget) {
        if (auto* label = qobject_cast<QLabel*>(widget)) {
            if (item.Option("wrap")) label->setWordWrap(true);
            // The label waits here until a control that can take the focus follows, so that its
            // shortcut leads there. Further labels without `&` don't end the wait; one with `&`
            // takes its place.
            if (label->text().contains('&')) m_needsBuddy = label;
        } else if (m_needsBuddy && widget->focusPolicy() != Qt::NoFocus) {
            std::exchange(m_needsBuddy, nullptr)->setBuddy(widget);
        }
        if (item.Option("bold")) {
            QFont font = widget->font();
            font.setBold(true);
            widget->setFont(font);
        }
        // Applied after the search for a buddy, which therefore sees the focus policy the control
        // was created with.
        if (item.Option("tab")) widget->setFocusPolicy(Qt::TabFocus);
        if (item.Option("notab")) widget->setFocusPolicy(Qt::ClickFocus);
        if (const int image = item.Option("image")) {
            SendMessage(handle, item.kind == "text" ? STM_SETIMAGE : BM_SETIMAGE, IMAGE_BITMAP,
                        LoadBitmap(image).Param());
        }
        if (item.Option("default")) SetDefaultButton(m_dialog, item.id);
        if (const int limit = item.Option("limit")) {
            SendMessage(handle, item.kind == "combo" ? CB_LIMITTEXT : EM_LIMITTEXT,
                        static_cast<uintptr_t>(limit));
        }
        // Tests for the presence of the options, not their values, because zero is a valid limit.
        // A missing "max" counts as 100.
        if (item.options.contains("min") || item.options.contains("max")) {
            SetRange(handle, item.Option("min"), item.Option("max", 100));
        }
        // The partner is looked up at once, so it has to stand earlier in the template than the
        // item that names it.
        if (const int buddy = item.Option("for")) {
            SendMessage(handle, UDM_SETBUDDY,
                        static_cast<uintptr_t>(GetDlgItem(m_dialog, buddy).Param()));
        }
        if (item.kind == "radio") JoinRadio(item, static_cast<QAbstractButton*>(widget));
        // An explicit height wins over "rows". With a font height of 16, five rows give 5 * (16 +
        // 2) + 4 = 94 pixels.
        if (const int rows = item.Option("rows"); rows && !item.height) {
            widget->setFixedHeight(rows * (widget->fontMetrics().height() + 2) + 4);
        }
    }

    // Each type takes its range in its own way: a slider needs two messages, the others one call.
    // For other types the range is ignored.
    static void SetRange(HWND handle, int min, int max) {
        switch (GetWindowType(handle)) {
            case WindowType::TrackBar:
                SendMessage(handle, TBM_SETRANGEMIN, 0, static_cast<intptr_t>(min));
                SendMessage(handle, TBM_SETRANGEMAX, 0, static_cast<intptr_t>(max));
                break;
            case WindowType::ScrollBar:
                SetScrollInfo(handle, {.fMask = SIF_RANGE, .nMin = min, .nMax = max});
                break;
            case WindowType::ProgressBar:
                SendMessage(handle, PBM_SETRANGE32, static_cast<uintptr_t>(min),
                            static_cast<intptr_t>(max));
                break;
            case WindowType::UpDown:
                SendMessage(handle, UDM_SETRANGE32, static_cast<uintptr_t>(min),
                            static_cast<intptr_t>(max));
                break;
            default:
                break;
        }
    }

    // Radio buttons belong together up to the next one marked `first`, or to the end of the box.
    void JoinRadio(const TemplateItem& item, QAbstractButton* button) {
        // The dialog owns the group, so dropping the pointer elsewhere only closes the set and
        // doesn't delete it. A QButtonGroup is exclusive by default, which lets one button of a
        // set be checked at a time.
        if (!m_radios || item.Option("first")) m_radios = new QButtonGroup(m_widget);
        m_radios->addButton(button);
    }

    HWND m_dialog;
    QWidget* m_widget;
    // Together with the id of an item it selects the text to load.
    int m_templateId;
    // The set that the next radio button joins, or null when it has to open a new one.
    QButtonGroup* m_radios = nullptr;
    // The last label with a shortcut that hasn't found its control yet, or null.
    QLabel* m_needsBuddy = nullptr;
};

}  // namespace

// The builder and its state last for this one call; the widgets and layouts it made stay with the
// dialog.
void BuildDialog(HWND dialog, const DialogTemplate& source) {
    Builder(dialog, source.id).BuildRoot(source.root);
}

}  // namespace qm
