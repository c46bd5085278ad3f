// Looks at a dialog as a careful person would, and says what is wrong with it.
#include <set>

#include "platform/qt/layer.h"

namespace qm::test {
namespace {

// Gives the id and, when there is one, at most 40 bytes of the text in quotes, such as `12
// "Cancel"`; a control without text is just `12`.
std::string NameOf(const Window& window) {
    const std::string text = GetWindowText(window.handle).substr(0, 40);
    return std::to_string(window.id) + (text.empty() ? "" : " \"" + text + "\"");
}

// A page stands on its tabs, arrows in their field, a picture may carry a text.
bool MayOverlap(const Window& a, const Window& b) {
    const auto isGround = [](const Window& window) {
        return window.type == WindowType::GroupBox || window.type == WindowType::Tabs ||
               window.type == WindowType::Picture || window.type == WindowType::Pane ||
               window.type == WindowType::UpDown || window.dialog;
    };
    // One such partner is enough, so two overlapping group boxes aren't reported either.
    return isGround(a) || isGround(b);
}

// Empty when all of the control's own text can be read.
std::string TextFault(const Window& window) {
    QWidget* const widget = window.widget;
    if (const auto* label = qobject_cast<QLabel*>(widget)) {
        // An ellipsis already tells the reader that text is missing, so a shortened label can't
        // fail.
        if (label->text().isEmpty() || window.style & SS_ENDELLIPSIS) return {};
        // With a buddy the label hides the `&` of its shortcut, so "&Name" has to be measured as
        // "Name".
        const int flags = (label->wordWrap() ? Qt::TextWordWrap : 0) |
                          (label->buddy() ? Qt::TextShowMnemonic : 0);
        // The width is the real one, so wrapped text breaks where it does on screen; the huge
        // height lets the measured text grow past the label instead of being limited by it.
        const QRect room(0, 0, label->contentsRect().width(), 1 << 20);
        const QRect needed = label->fontMetrics().boundingRect(room, flags, label->text());
        const QSize size = label->contentsRect().size();
        // Slanted letters may reach a pixel beyond their width.
        if (needed.width() > size.width() + 1) return "its text is too wide";
        if (needed.height() > size.height() + 1) return "its text is too high";
        return {};
    }
    const bool hasText = qobject_cast<QAbstractButton*>(widget) || qobject_cast<QGroupBox*>(widget);
    if (!hasText || window.type == WindowType::OwnerDrawButton) return {};
    const auto* const button = qobject_cast<QAbstractButton*>(widget);
    if (button && button->text().isEmpty()) return {};
    // Symbols need none of the room that the style keeps beside a text.
    if (button && button->maximumWidth() == button->minimumHeight()) {
        // Two pixels on each side stay free: a symbol 17 wide fails in a button of 20, as 17 + 4
        // is 21.
        const int needed = button->fontMetrics().horizontalAdvance(button->text());
        return needed + 4 > button->width() ? "its symbol is too wide" : "";
    }
    return widget->minimumSizeHint().width() > widget->width() ? "its text is too wide" : "";
}

// Of a set of radio buttons Tab reaches one, and arrow keys the others.
bool IsForKeys(const Window& window) {
    switch (window.type) {
        case WindowType::PushButton:
        case WindowType::CheckBox:
        case WindowType::Edit:
        case WindowType::ComboBox:
        case WindowType::ListBox:
        case WindowType::TrackBar:
            return true;
        default:
            return false;
    }
}

}  // namespace

// Works in two passes over the direct children of the dialog: the first checks the ids and gathers
// what isn't hidden, the second checks each gathered control alone and against those after it. An
// empty result means that nothing was found.
std::vector<std::string> FindDialogFaults(HWND dialog) {
    std::vector<std::string> faults;
    const Window* const root = Find(dialog);
    if (!root) return {"the dialog doesn't exist"};
    PlaceOf(*root);
    std::vector<const Window*> controls;
    std::set<int> ids;
    // The children of a QObject include layouts and button groups, which aren't widgets and have
    // no place to check.
    for (QObject* child : root->widget->children()) {
        const Window* window = child->isWidgetType() ? FindByWidget(child) : nullptr;
        if (!window || window->topLevel) continue;
        // Hidden controls count here too, since a lookup by id doesn't depend on what is shown.
        // Ids of zero or less may repeat.
        if (window->id > 0 && !ids.insert(window->id).second) {
            faults.push_back(NameOf(*window) + ": its id is used twice");
        }
        // isHidden() looks at the control's own state, so the check also works while the dialog
        // itself isn't on screen yet.
        if (!window->widget->isHidden()) controls.push_back(window);
    }
    const QRect inside = root->widget->rect();
    for (size_t i = 0; i < controls.size(); ++i) {
        const Window& control = *controls[i];
        const QRect place = control.widget->geometry();
        if (place.isEmpty()) faults.push_back(NameOf(control) + ": it has no size");
        if (!inside.contains(place)) faults.push_back(NameOf(control) + ": it leaves the dialog");
        if (const std::string fault = TextFault(control); !fault.empty()) {
            faults.push_back(NameOf(control) + ": " + fault);
        }
        // Disabled controls can't take the focus anyway. A policy of Qt::StrongFocus includes the
        // Tab bit, Qt::ClickFocus doesn't.
        if (IsForKeys(control) && control.widget->isEnabled() &&
            !(control.widget->focusPolicy() & Qt::TabFocus)) {
            faults.push_back(NameOf(control) + ": Tab doesn't reach it");
        }
        // Starting behind `i` reports each pair once. Controls that merely touch don't intersect.
        for (size_t j = i + 1; j < controls.size(); ++j) {
            if (MayOverlap(control, *controls[j])) continue;
            if (place.intersects(controls[j]->widget->geometry())) {
                faults.push_back(NameOf(control) + ": it overlaps " + NameOf(*controls[j]));
            }
        }
    }
    return faults;
}

}  // namespace qm::test
