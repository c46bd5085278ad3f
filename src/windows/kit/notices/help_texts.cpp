#include "windows/kit/notices/help_texts.h"

#include <fstream>
#include <map>
#include <sstream>
#include <vector>

#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kTipWidth = 200;  // units of templates

struct TooltipEntry {
    int control = 0;
    int textId = 0;
    bool isWarning = false;
};

struct HelpState {
    std::map<int, std::vector<TooltipEntry>> tables;
    std::map<int, HelpVariant> variants;
    std::map<int, std::function<std::string()>> fallbacks;
    std::function<std::optional<HelpText>()> overriding;
    bool isWarning = false;  // what the help line shows

    std::string news;
    bool isNewsInLine = false;
    // Of what the mouse was on when the news came, such as the button that was pressed for it.
    std::optional<std::string> textBelowNews;
};
HelpState gHelp;

const std::vector<TooltipEntry>& GetDialogTooltipTable(int dialogId) {
    const auto [place, isNew] = gHelp.tables.try_emplace(dialogId);
    if (!isNew) return place->second;
    std::ifstream file(ResourceFolder() + "/tooltips/" + std::to_string(dialogId) + ".txt");
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        TooltipEntry entry;
        std::string mark;
        if (!(words >> entry.control >> entry.textId)) continue;
        words >> mark;
        entry.isWarning = mark == "red";
        place->second.push_back(entry);
    }
    return place->second;
}

HWND ControlIn(HWND window, int id) {
    if (const HWND control = GetDlgItem(window, id)) return control;
    for (HWND child : ChildWindows(window)) {
        if (GetDlgCtrlID(child) == id) return child;
    }
    return nullptr;
}

// The innermost page at a point of the screen, else the window itself.
HWND DialogAt(HWND window, POINT point) {
    HWND found = window;
    for (HWND child : ChildWindows(window)) {
        if (GetWindowType(child) == WindowType::Dialog && IsWindowVisible(child) &&
            IsPointInItem(child, 0, point)) {
            found = child;
        }
    }
    return found;
}

void WriteHelpLine(const HelpText& help) {
    const bool colorChanges = help.isWarning != gHelp.isWarning;
    gHelp.isWarning = help.isWarning;
    SetItemTextIfChanged(GetMainWindow(), kHelpLineItem, help.text);
    if (colorChanges) InvalidateItem(GetMainWindow(), kHelpLineItem);
}

// The text under the mouse, or the news that it leaves in the line.
HelpText NewsOr(HelpText help) {
    if (!gHelp.isNewsInLine) return help;
    if (!gHelp.textBelowNews) gHelp.textBelowNews = help.text;
    gHelp.isNewsInLine =
        help.text.empty() || (help.text == *gHelp.textBelowNews && !help.isWarning);
    return gHelp.isNewsInLine ? HelpText{gHelp.news} : help;
}

// The first visible control at a point of the screen, or 0.
int FindChildAtPoint(HWND window, POINT point) {
    for (HWND child : ChildWindows(window)) {
        const int id = GetDlgCtrlID(child);
        if (id > 0 && IsWindowVisible(child) && IsPointInItem(child, 0, point)) return id;
    }
    return 0;
}

void AddItemTooltip(HWND window, int control) {
    if (const HWND item = GetDlgItem(window, control)) AddTool({.owner = window, .control = item});
}

}  // namespace

bool HasHelpTable(int dialogId) { return !GetDialogTooltipTable(dialogId).empty(); }

HelpText GetTooltipText(int dialogId, HWND window, int control) {
    if (gHelp.overriding) {
        if (const auto text = gHelp.overriding()) return *text;
    }
    if (const auto variant = gHelp.variants.find(dialogId); variant != gHelp.variants.end()) {
        control = variant->second(control);
    }
    for (const TooltipEntry& entry : GetDialogTooltipTable(dialogId)) {
        if (entry.control != control) continue;
        const HWND shown = ControlIn(window, control);
        if (!shown || IsWindowVisible(shown)) return {LoadString(entry.textId), entry.isWarning};
    }
    const auto fallback = gHelp.fallbacks.find(dialogId);
    return fallback != gHelp.fallbacks.end() ? HelpText{fallback->second()} : HelpText{};
}

void SetHelpFallback(int dialogId, std::function<std::string()> text) {
    gHelp.fallbacks[dialogId] = std::move(text);
}

void SetHelpVariant(int dialogId, HelpVariant variant) {
    gHelp.variants[dialogId] = std::move(variant);
}

void SetHelpOverride(std::function<std::optional<HelpText>()> text) {
    gHelp.overriding = std::move(text);
}

void AddDialogTooltips(int dialogId, HWND dialog) {
    for (const TooltipEntry& entry : GetDialogTooltipTable(dialogId))
        AddItemTooltip(dialog, entry.control);
}

void RemoveDialogTooltips(HWND dialog) { RemoveTools(dialog); }

void SupplyTooltipText(int dialogId, HWND dialog, NMHDR* request) {
    if (request->code != TTN_NEEDTEXT) return;
    auto* tip = reinterpret_cast<NMTTDISPINFO*>(request);
    // A tool is named by its own id or by its control.
    const HWND control = HWND::FromParam(request->idFrom);
    const int id = IsWindow(control) ? GetDlgCtrlID(control) : static_cast<int>(request->idFrom);
    tip->text = GetTooltipText(dialogId, dialog, id).text;
    tip->maxWidth = UnitsToPixels(dialog, kTipWidth);
}

void AddItemTooltipInRect(HWND window, int control, const RECT& rect) {
    AddTool({.owner = window, .control = GetDlgItem(window, control), .id = control, .rect = rect});
}

void RemoveItemTooltip(HWND window, int control) {
    RemoveTool(window, GetDlgItem(window, control), 0);
    RemoveTool(window, GetDlgItem(window, control), control);
}

void UpdateHelpLine(HWND dialog, int dialogId) {
    const HWND top = GetTopWindow(dialog);
    const POINT mouse = GetCursorPos();
    // The dialog and its pages each tell about their own controls.
    if (GetActiveWindow() != top || DialogAt(top, mouse) != dialog) return;
    const int control = FindChildAtPoint(dialog, mouse);
    WriteHelpLine(NewsOr(GetTooltipText(dialogId, dialog, control)));
}

COLORREF GetHelpLineColor() {
    return gHelp.isWarning ? GetWarningColor() : GetSysColor(COLOR_WINDOWTEXT);
}

void SetHelpLine(const std::string& text) {
    gHelp.news.clear();
    gHelp.isNewsInLine = false;
    WriteHelpLine({text});
}

void ShowNews(const std::string& text) {
    gHelp.news = text;
    gHelp.isNewsInLine = true;
    gHelp.textBelowNews.reset();
    WriteHelpLine({text});
}

const std::string& LatestNews() { return gHelp.news; }
bool IsNewsInHelpLine() { return gHelp.isNewsInLine; }

}  // namespace qm
