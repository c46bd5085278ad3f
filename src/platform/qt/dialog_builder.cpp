// Turns the tree of a dialog template into controls and Qt layouts.
#include "platform/qt/dialog_builder.h"

#include <algorithm>

#include "platform/base/string_table.h"
#include "platform/resources.h"

namespace qm {
namespace {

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

unsigned StyleOf(const TemplateItem& item) {
    struct Word {
        std::string_view kind, option;
        unsigned style;
    };
    static constexpr Word kWords[] = {
        {"text", "center", SS_CENTER},
        {"text", "right", SS_RIGHT},
        {"text", "shorten", SS_ENDELLIPSIS},
        {"", "sunken", SS_SUNKEN},  // an empty kind stands for all
        {"text", "notify", SS_NOTIFY},
        {"picture", "notify", SS_NOTIFY},
        {"check", "push", BS_PUSHLIKE},
        {"radio", "push", BS_PUSHLIKE},
        {"button", "flat", BS_FLAT},
        {"check", "flat", BS_FLAT},
        {"radio", "flat", BS_FLAT},
        {"edit", "right", ES_RIGHT},
        {"edit", "multiline", ES_MULTILINE},
        {"edit", "readonly", ES_READONLY},
        {"edit", "number", ES_NUMBER},
        {"combo", "ownerdraw", CBS_OWNERDRAWFIXED},
        {"list", "several", LBS_MULTIPLESEL},
        {"list", "ownerdraw", LBS_OWNERDRAWFIXED},
        {"slider", "vertical", TBS_VERT},
        {"slider", "number", TBS_NUMBER},
        {"scroll", "vertical", SBS_VERT},
    };
    unsigned style = WS_CHILD;
    if (!item.Option("hidden")) style |= WS_VISIBLE;
    if (item.Option("disabled")) style |= WS_DISABLED;
    for (const Word& word : kWords) {
        const bool fits = word.kind.empty() ? item.kind == "text" : word.kind == item.kind;
        if (fits && item.Option(word.option)) style |= word.style;
    }
    if (item.kind == "combo") style |= item.Option("editable") ? CBS_DROPDOWN : CBS_DROPDOWNLIST;
    return style;
}

// --- The pattern ----------------------------------------------------------------------------
// docs/dialogs.md shows it in a picture. All sizes are in units of templates.

constexpr int kMargin = 12;      // around the dialog
constexpr int kPairGap = 6;      // between a label and its field, a field and its unit
constexpr int kColumnGap = 18;   // before the next pair
constexpr int kIconGap = 2;      // between icons
constexpr int kRowGap = 6;       // between rows
constexpr int kBlockGap = 14;    // above and below groups, above the row of buttons
constexpr int kGroupMargin = 8;  // inside the frame of a group

bool IsIcon(const TemplateItem& item) { return item.Option("flat") && item.text.empty(); }

bool IsButton(const TemplateItem& item, int id) { return item.kind == "button" && item.id == id; }

bool IsLabel(const TemplateItem& item) { return item.kind == "text" && item.text.ends_with(':'); }

// What stands at the left or right end of an item.
const TemplateItem& EndOf(const TemplateItem& item, bool atRight) {
    if (item.kind != "row" || item.children.empty()) return item;
    return EndOf(atRight ? item.children.back() : item.children.front(), atRight);
}

// Labels lead to the field behind them; a field and what explains it stand together too.
int GapBetween(const TemplateItem& left, const TemplateItem& right) {
    const TemplateItem& before = EndOf(left, true);
    const TemplateItem& after = EndOf(right, false);
    if (IsIcon(before) && IsIcon(after)) return kIconGap;
    // Where no help is installed its icon is hidden, and "Reset" begins the row.
    constexpr int kHelpPicture = 60002;
    if (before.Option("image") == kHelpPicture) return 0;
    const auto isSwitch = [](const TemplateItem& item) {
        return !IsIcon(item) && (item.kind == "check" || item.kind == "radio");
    };
    const auto isBlock = [](const TemplateItem& item) {
        return item.kind == "col" || item.kind == "grid" || item.kind == "group";
    };
    const bool beginsAnew = IsLabel(after) || (isSwitch(before) && isSwitch(after)) ||
                            (isBlock(before) && isBlock(after));
    return beginsAnew && !IsLabel(before) ? kColumnGap : kPairGap;
}

// Symbols such as "+" and "..." stand on small square buttons.
bool IsSymbol(const QString& text) {
    return !text.isEmpty() && text.size() <= 3 &&
           std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetterOrNumber(); });
}

// Every dialog ends in the same way: help and "Reset" at the left, "OK" and "Cancel" at the right.
TemplateItem ArrangeButtonRow(const TemplateItem& row) {
    const auto has = [&](auto matches) { return std::ranges::any_of(row.children, matches); };
    const auto isSpace = [](const TemplateItem& item) { return item.kind == "space"; };
    const auto isOk = [](const TemplateItem& item) { return IsButton(item, IDOK); };
    if (row.kind != "row" || !has(isSpace) || !has(isOk)) return row;
    constexpr int kReset = 3;
    bool isLeft = true;
    const auto placeOf = [&](const TemplateItem& item) {
        if (isSpace(item)) {
            isLeft = false;
            return 2;
        }
        if (IsIcon(item)) return 0;
        if (isLeft || IsButton(item, kReset)) return 1;
        return IsButton(item, IDCANCEL) ? 5 : IsButton(item, IDOK) ? 4 : 3;
    };
    std::multimap<int, const TemplateItem*> places;
    for (const TemplateItem& item : row.children) places.emplace(placeOf(item), &item);
    TemplateItem arranged = row;
    arranged.children.clear();
    for (const auto& [place, item] : places) arranged.children.push_back(*item);
    return arranged;
}

// A hidden group takes no place in the grid around it. Grids ask that of widgets only; the margins
// of an empty layout would remain.
class GroupCell : public QGridLayout {
 public:
    explicit GroupCell(QGroupBox* box) : m_box(box) {}
    QWidget* widget() const override { return isEmpty() ? m_box : nullptr; }

 private:
    QGroupBox* m_box;
};

class Builder {
 public:
    Builder(HWND dialog, int templateId)
        : m_dialog(dialog), m_widget(WidgetOf(dialog)), m_templateId(templateId) {}

    void BuildRoot(const TemplateItem& root) {
        auto* layout = new QVBoxLayout(m_widget);
        m_closesUp = root.Option("closeup");
        const int margin = ToQtUnits(kMargin);
        layout->setContentsMargins(margin, margin, margin, margin);
        TemplateItem arranged = root;
        if (!arranged.children.empty()) {
            arranged.children.back() = ArrangeButtonRow(arranged.children.back());
        }
        AddChildren(layout, arranged);
        EvenOutButtons();
        if (!arranged.children.empty()) CloseUpHelp(arranged.children.back());
    }

 private:
    // Where no help is installed, "Reset" begins the row of buttons.
    void CloseUpHelp(const TemplateItem& buttonRow) {
        for (const TemplateItem& item : buttonRow.children) {
            QWidget* const icon = IsIcon(item) ? WidgetOf(GetDlgItem(m_dialog, item.id)) : nullptr;
            if (!icon) continue;
            QSizePolicy policy = icon->sizePolicy();
            policy.setRetainSizeWhenHidden(false);
            icon->setSizePolicy(policy);
        }
    }

    // "OK" beside a Japanese text would be a little lower than its neighbour.
    void EvenOutButtons() {
        int height = 0;
        const auto buttons = m_widget->findChildren<QPushButton*>(Qt::FindDirectChildrenOnly);
        const auto isPlain = [](const QPushButton* button) {
            return button->icon().isNull() && button->maximumHeight() == QWIDGETSIZE_MAX;
        };
        for (const QPushButton* button : buttons) {
            if (isPlain(button)) height = std::max(height, button->sizeHint().height());
        }
        for (QPushButton* button : buttons) {
            if (!isPlain(button)) continue;
            button->setMinimumHeight(std::max(height, button->minimumHeight()));
            if (IsSymbol(button->text())) button->setFixedWidth(button->minimumHeight());
        }
    }

    void AddChildren(QLayout* layout, const TemplateItem& parent) {
        if (auto* grid = qobject_cast<QGridLayout*>(layout)) {
            FillGrid(grid, parent);
        } else {
            FillBox(static_cast<QBoxLayout*>(layout), parent);
        }
    }

    void FillBox(QBoxLayout* box, const TemplateItem& parent) {
        const bool isRow = parent.kind == "row";
        box->setSpacing(0);
        const TemplateItem* last = nullptr;
        for (size_t i = 0; i < parent.children.size(); ++i) {
            const TemplateItem& item = parent.children[i];
            if (item.kind == "space") {
                item.count > 0 ? box->addSpacing(ToQtUnits(item.count)) : box->addStretch(1);
                continue;
            }
            if (last) {
                box->addSpacing(ToQtUnits(isRow ? GapBetween(*last, item) : GapBelow(*last, item)));
            }
            last = &item;
            const bool hasArrows =
                i + 1 < parent.children.size() && BelongsTo(parent.children[i + 1], item);
            if (hasArrows) {
                box->addLayout(MakeSpinField(item, parent.children[++i]), item.Option("grow"));
            } else if (QLayout* inner = MakeLayout(item)) {
                box->addLayout(inner, item.Option("grow"));
            } else {
                box->addWidget(MakeItem(item), item.Option("grow"), AlignmentOf(item));
            }
        }
    }

    static int GapBelow(const TemplateItem& above, const TemplateItem& below) {
        const auto endsDialog = [](const TemplateItem& item) {
            return item.kind == "row" &&
                   std::ranges::any_of(item.children, [](const TemplateItem& child) {
                       return IsButton(child, IDOK) || IsButton(child, IDCANCEL);
                   });
        };
        const bool isBlock = above.kind == "group" || below.kind == "group" || endsDialog(below);
        return isBlock ? kBlockGap : kRowGap;
    }

    // Between two columns of the grid lies one that holds the gap, since gaps differ.
    void FillGrid(QGridLayout* grid, const TemplateItem& parent) {
        grid->setHorizontalSpacing(0);
        grid->setVerticalSpacing(ToQtUnits(kRowGap));
        const int columns = std::max(1, parent.count);
        int column = 0;
        int row = 0;
        const TemplateItem* left = nullptr;
        std::map<int, int> gaps;  // by column of the layout
        for (size_t i = 0; i < parent.children.size(); ++i) {
            const TemplateItem& item = parent.children[i];
            const int span = std::clamp(item.Option("span", 1), 1, columns);
            if (column + span > columns) {
                column = 0;
                ++row;
            }
            if (column == 0) left = nullptr;
            if (item.kind != "space") {
                if (left) {
                    int& gap = gaps[2 * column - 1];
                    gap = std::max(gap, ToQtUnits(GapBetween(*left, item)));
                }
                const TemplateItem* arrows =
                    i + 1 < parent.children.size() && BelongsTo(parent.children[i + 1], item)
                        ? &parent.children[++i]
                        : nullptr;
                PlaceInGrid(grid, item, arrows, row, column, span);
                left = &item;
            }
            column += span;
        }
        for (const auto& [place, gap] : gaps) grid->setColumnMinimumWidth(place, gap);
    }

    void PlaceInGrid(QGridLayout* grid, const TemplateItem& item, const TemplateItem* arrows,
                     int row, int column, int span) {
        const int rows = std::max(1, item.Option("rowspan", 1));
        if (QLayout* inner = arrows ? MakeSpinField(item, *arrows) : MakeLayout(item)) {
            grid->addLayout(inner, row, 2 * column, rows, 2 * span - 1);
        } else {
            grid->addWidget(MakeItem(item), row, 2 * column, rows, 2 * span - 1, AlignmentOf(item));
        }
        if (!item.Option("grow")) return;
        grid->setColumnStretch(2 * column, 1);
        if (item.kind == "picture" || item.kind == "list" || item.Option("multiline")) {
            grid->setRowStretch(row, 1);
        }
    }

    static Qt::Alignment AlignmentOf(const TemplateItem& item) {
        return item.Option("top") ? Qt::AlignTop : Qt::Alignment();
    }

    static bool BelongsTo(const TemplateItem& arrows, const TemplateItem& field) {
        return arrows.kind == "updown" && field.kind == "edit" && arrows.Option("for") == field.id;
    }

    // The arrows stand inside the frame of their field.
    QLayout* MakeSpinField(const TemplateItem& field, const TemplateItem& arrows) {
        auto* edit = static_cast<QLineEdit*>(MakeControl(field));
        QWidget* const buttons = MakeControl(arrows);
        const int width = buttons->width();
        edit->setTextMargins(0, 0, width, 0);
        if (edit->minimumWidth() == edit->maximumWidth())
            edit->setFixedWidth(edit->width() + width);
        auto* cell = new QGridLayout;
        cell->setContentsMargins(0, 0, 0, 0);
        cell->addWidget(edit, 0, 0);
        cell->addWidget(buttons, 0, 0, Qt::AlignRight);
        return cell;
    }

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
        box->lower();
        QFont font = box->font();
        font.setBold(true);
        box->setFont(font);
        m_radios = nullptr;
        auto* inner = new QVBoxLayout;
        inner->setContentsMargins(MarginsOf(*box));
        AddChildren(inner, item);
        m_radios = nullptr;
        auto* cell = new GroupCell(box);
        cell->setContentsMargins(0, 0, 0, 0);
        cell->addWidget(box, 0, 0);
        cell->addLayout(inner, 0, 0);
        return cell;
    }

    static QMargins MarginsOf(const QGroupBox& box) {
        QStyleOptionGroupBox option;
        option.initFrom(&box);
        option.rect = QRect(0, 0, 400, 400);
        option.text = box.title();
        option.subControls = QStyle::SC_GroupBoxFrame | QStyle::SC_GroupBoxLabel;
        option.lineWidth = 1;
        const QRect inside = box.style()->subControlRect(QStyle::CC_GroupBox, &option,
                                                         QStyle::SC_GroupBoxContents, &box);
        const int gap = ToQtUnits(kGroupMargin);
        return {inside.left() + gap, inside.top() + gap, 399 - inside.right() + gap,
                399 - inside.bottom() + gap};
    }

    QWidget* MakeItem(const TemplateItem& item) {
        if (item.kind != "line") return MakeControl(item);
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
        SetSizes(item, widget);
        SetDetails(item, handle, widget);
        return widget;
    }

    void SetSizes(const TemplateItem& item, QWidget* widget) const {
        // In most dialogs the program's own tables close the gaps of hidden controls.
        QSizePolicy policy = widget->sizePolicy();
        policy.setRetainSizeWhenHidden(!m_closesUp);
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
        const bool isLeast = (hasText && !isIcon) || item.Option("grow");
        const QSize asked(ToQtUnits(item.width), ToQtUnits(item.height));
        if (item.width) {
            isLeast ? widget->setMinimumWidth(asked.width()) : widget->setFixedWidth(asked.width());
        }
        if (item.height) {
            isLeast ? widget->setMinimumHeight(asked.height())
                    : widget->setFixedHeight(asked.height());
        }
        // Lists and long texts propose a size that has nothing to do with the dialog.
        widget->setProperty("qmSize", asked);
    }

    void SetDetails(const TemplateItem& item, HWND handle, QWidget* widget) {
        if (auto* label = qobject_cast<QLabel*>(widget)) {
            if (item.Option("wrap")) label->setWordWrap(true);
            if (label->text().contains('&')) m_needsBuddy = label;
        } else if (m_needsBuddy && widget->focusPolicy() != Qt::NoFocus) {
            std::exchange(m_needsBuddy, nullptr)->setBuddy(widget);
        }
        // Some styles add room inside of fields, whose widths are made for their numbers.
        if (auto* edit = qobject_cast<QLineEdit*>(widget)) {
            edit->ensurePolished();
            edit->setTextMargins({});
        }
        // An icon shows its frame under the mouse; a text would look like any other without one.
        if (auto* flat = qobject_cast<QToolButton*>(widget)) flat->setAutoRaise(IsIcon(item));
        // Tabs alone show no edge of a page.
        constexpr int kHeightOfTabs = 28;
        if (auto* tabs = qobject_cast<QTabWidget*>(widget))
            tabs->setDocumentMode(item.height > 0 && item.height <= kHeightOfTabs);
        if (item.Option("bold")) {
            QFont font = widget->font();
            font.setBold(true);
            widget->setFont(font);
        }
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
        if (item.options.contains("min") || item.options.contains("max")) {
            SetRange(handle, item.Option("min"), item.Option("max", 100));
        }
        if (const int buddy = item.Option("for")) {
            SendMessage(handle, UDM_SETBUDDY,
                        static_cast<uintptr_t>(GetDlgItem(m_dialog, buddy).Param()));
        }
        if (item.kind == "radio") JoinRadio(item, static_cast<QAbstractButton*>(widget));
        if (const int rows = item.Option("rows"); rows && !item.height) {
            widget->setFixedHeight(rows * (widget->fontMetrics().height() + 2) + 4);
        }
    }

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
        if (!m_radios || item.Option("first")) m_radios = new QButtonGroup(m_widget);
        m_radios->addButton(button);
    }

    HWND m_dialog;
    QWidget* m_widget;
    int m_templateId;
    bool m_closesUp = false;
    QButtonGroup* m_radios = nullptr;
    QLabel* m_needsBuddy = nullptr;
};

}  // namespace

void BuildDialog(HWND dialog, const DialogTemplate& source) {
    Builder(dialog, source.id).BuildRoot(source.root);
}

}  // namespace qm
