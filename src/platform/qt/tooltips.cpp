// Tooltips: which text belongs to the place under the mouse.
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Allocated once and never destroyed, so code that runs at exit can still use the list.
std::vector<Tool>& Tools() {
    static auto& tools = *new std::vector<Tool>;
    return tools;
}

// The result points into the vector and is good only until a tool is added or removed.
Tool* FindTool(HWND owner, HWND control, int id) {
    for (Tool& tool : Tools()) {
        if (tool.owner == owner && tool.control == control && tool.id == id) return &tool;
    }
    return nullptr;
}

// A tool with a text of its own answers directly. Otherwise its owner is asked with TTN_NEEDTEXT
// and may fill in the text and change the width; that runs the owner's code, which may add or
// remove tools or destroy windows.
std::string TextOf(const Tool& tool, int* maxWidth) {
    *maxWidth = tool.maxWidth;
    if (!tool.text.empty()) return tool.text;
    NMTTDISPINFO info;
    info.hdr.hwndFrom = tool.control;
    info.hdr.idFrom = tool.id ? tool.id : tool.control.Param();
    info.hdr.code = TTN_NEEDTEXT;
    info.maxWidth = tool.maxWidth;
    Deliver(tool.owner, WM_NOTIFY, static_cast<uintptr_t>(info.hdr.idFrom),
            reinterpret_cast<intptr_t>(&info));
    *maxWidth = info.maxWidth;
    return info.text;
}

// Qt breaks lines only in rich text, which a plain text must not become.
QString Broken(const std::string& text, int width) {
    // `width` is in Qt's logical pixels. At 0 or less nothing is wrapped and only the text's own
    // line breaks count.
    QString result;
    for (const QString& paragraph : ToQt(text).split('\n')) {
        QTextLayout layout(paragraph, QToolTip::font());
        layout.beginLayout();
        while (width > 0) {
            QTextLine line = layout.createLine();
            if (!line.isValid()) break;
            line.setLineWidth(width);
            result += paragraph.mid(line.textStart(), line.textLength()).trimmed() + '\n';
        }
        layout.endLayout();
        if (width <= 0 || paragraph.isEmpty()) result += paragraph + '\n';
    }
    // Each paragraph has ended with a line break, so there is one too many at the end.
    result.chop(1);
    // A plain text that Qt would take for markup is escaped and then made rich text on purpose, so
    // its angle brackets show as typed. Line breaks must become tags, as rich text treats them
    // like spaces.
    if (!Qt::mightBeRichText(result)) return result;
    return "<qt>" + result.toHtmlEscaped().replace('\n', "<br>") + "</qt>";
}

}  // namespace

// Tools tied to the window itself come first, then areas that an owner has described without a
// control. `maxWidth` is written only if a tool is found, so callers set it beforehand.
std::string FindTip(HWND window, POINT client, int* maxWidth) {
    const std::vector<Tool> tools = Tools();  // the answer may change the list
    for (const Tool& tool : tools) {
        if (tool.control != window) continue;
        const QRect rect = ToQRect(tool.rect);
        // An empty rectangle stands for the whole control.
        if (!rect.isEmpty() && !rect.contains(client.x, client.y)) continue;
        return TextOf(tool, maxWidth);
    }
    for (const Tool& tool : tools) {
        // The mouse may be over a child of the owner, while the tool's rectangle is in the owner's
        // coordinates, so the point is converted before the test.
        if (tool.control || (tool.owner != window && !IsChild(tool.owner, window))) continue;
        POINT point = client;
        MapWindowPoints(window, tool.owner, &point, 1);
        if (ToQRect(tool.rect).contains(point.x, point.y)) return TextOf(tool, maxWidth);
    }
    return {};
}

bool ShowTooltipFor(HWND window, QHelpEvent* event) {
    const QPoint screen = ToDevice(event->globalPos());
    POINT point{screen.x(), screen.y()};
    ScreenToClient(window, &point);
    int maxWidth = 0;
    const std::string text = FindTip(window, point, &maxWidth);
    // Asking for the text may have destroyed the window, so it is looked up again.
    if (text.empty() || !Find(window)) return false;
    // The width is in device pixels and Qt wants logical ones: 300 at scale 2 becomes 150.
    QToolTip::showText(event->globalPos(), Broken(text, maxWidth / GetWindowScale(window)),
                       WidgetOf(window));
    return true;
}

// Buttons without a text take their tooltip as accessible name, so that a screen reader has
// something to say.
void NameIcons(HWND dialog) {
    for (HWND child : ChildWindows(dialog)) {
        const auto* button = qobject_cast<QAbstractButton*>(WidgetOf(child));
        if (!button || !button->text().isEmpty()) continue;
        int maxWidth = 0;
        const std::string tip = FindTip(child, {0, 0}, &maxWidth);
        // The widget is fetched anew because FindTip may have run code that deleted it.
        if (QWidget* const icon = WidgetOf(child)) icon->setAccessibleName(ToQt(tip));
    }
}

void ForgetTools(HWND window) {
    std::erase_if(Tools(),
                  [&](const Tool& tool) { return tool.owner == window || tool.control == window; });
}

// Owner, control and id together identify a tool; adding the same one again replaces it instead of
// making a second.
void AddTool(const Tool& tool) {
    if (!Find(tool.owner)) return;
    if (Tool* known = FindTool(tool.owner, tool.control, tool.id)) {
        *known = tool;
    } else {
        Tools().push_back(tool);
    }
}

void RemoveTool(HWND owner, HWND control, int id) {
    if (const Tool* tool = FindTool(owner, control, id)) {
        Tools().erase(Tools().begin() + (tool - Tools().data()));
    }
}

void RemoveTools(HWND owner) {
    std::erase_if(Tools(), [&](const Tool& tool) { return tool.owner == owner; });
}

void ShowTip(HWND owner, POINT screenPoint, std::string_view text, int maxWidth) {
    if (!Find(owner)) return;
    // 86400000 ms, which fits an int. Qt would otherwise choose a time by the length of the text.
    constexpr int kUntilHidden = 24 * 3600 * 1000;  // ms
    QToolTip::showText(FromDevice({screenPoint.x, screenPoint.y}),
                       Broken(std::string(text), maxWidth / GetWindowScale(owner)), WidgetOf(owner),
                       {}, kUntilHidden);
}

void HideTip() {
    // There may be no application object yet, or no longer.
    if (qApp) QToolTip::hideText();
}

}  // namespace qm
