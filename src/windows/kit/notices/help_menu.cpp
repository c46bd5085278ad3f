#include "windows/kit/notices/help_menu.h"

#include <cstdlib>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_table.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/notices/link_dialog.h"
#include "windows/kit/places/control_places.h"

namespace qm {
namespace {

// Texts
constexpr int kNotFound = 274, kExpectedPath = 62670, kMoreOnTheWeb = 62671;
constexpr int kNoReader = 521, kNoPlayer = 570, kNoBrowser = 62672;

void ShowWhereToGet(HWND owner, const HelpTopic& topic, const std::string& path) {
    const HelpLink* const link = GetHelpLinkCatalog().FindHelpLink(topic.key);
    const bool hasAddress = link && link->address.starts_with("https://");
    if (!hasAddress) {
        ShowError(FillText(LoadString(kExpectedPath), {path}));
        return;
    }
    RunLinkDialog(owner, kNotFound, {kMoreOnTheWeb, link->address});
}

void OpenHelpFile(HWND owner, const HelpTopic& topic) {
    const std::string path = GetHelpLinkCatalog().GetPath(topic.kind, topic.key);
    if (path.empty() || !GetFileStatus(path)) return ShowWhereToGet(owner, topic, path);
    const int missing = topic.kind != HelpKind::kDocument ? kNoPlayer
                        : HasFileExtension(path, "html")  ? kNoBrowser
                                                          : kNoReader;
    OpenDocument(path, [=] { ShowError(FillText(LoadString(missing), {path})); });
}

struct Entry {
    std::string text;
    HelpTopic topic;
};

// A topic may have a simple form beside the full one.
std::string SimpleKey(const std::string& key) { return key + "Simple"; }

std::vector<Entry> ListEntries(std::span<const HelpTopic> topics) {
    bool isMixed = false;
    for (const HelpTopic& topic : topics) isMixed |= topic.kind != topics.front().kind;
    std::vector<Entry> entries;
    for (const HelpTopic& topic : topics) {
        std::string text = topic.menuTextId != 0 ? LoadString(topic.menuTextId) : "";
        if (isMixed) text += topic.kind == HelpKind::kDocument ? " PDF" : " Movie";
        const std::string simple = SimpleKey(topic.key);
        if (GetHelpLinkCatalog().FindHelpLink(topic.key))
            entries.push_back({text.empty() ? " Advanced" : text, topic});
        if (GetHelpLinkCatalog().FindHelpLink(simple))
            entries.push_back({text + " Simple", {topic.kind, simple}});
    }
    return entries;
}

struct HelpButton {
    int dialog;
    int control;
    HelpTopic topic;
};

const std::vector<HelpButton>& HelpButtons() {
    static const std::vector<HelpButton> buttons = [] {
        std::vector<HelpButton> read;
        for (const std::vector<std::string>& row : ReadTextTable("help/buttons.txt", 3)) {
            const bool isGuide = row[2].starts_with("Guide");
            read.push_back({std::atoi(row[0].c_str()),
                            std::atoi(row[1].c_str()),
                            {isGuide ? HelpKind::kDocument : HelpKind::kMovie, row[2]}});
        }
        return read;
    }();
    return buttons;
}

}  // namespace

bool HelpFileExists(HelpKind kind, const std::string& key) {
    const auto isInstalled = [kind](const std::string& name) {
        const std::string path = GetHelpLinkCatalog().GetPath(kind, name);
        return !path.empty() && GetFileStatus(path).has_value();
    };
    return isInstalled(key) || isInstalled(SimpleKey(key));
}

void ShowHelpMenu(std::span<const HelpTopic> topics, POINT screenPoint, HWND owner) {
    if (topics.empty()) return;
    const std::vector<Entry> entries = ListEntries(topics);
    if (entries.empty()) return ShowWhereToGet(owner, topics.front(), "");
    size_t chosen = 0;
    if (entries.size() > 1) {
        PopupMenu menu;
        for (size_t i = 0; i < entries.size(); ++i)
            menu.Add(static_cast<int>(i) + 1, entries[i].text);
        const int command = menu.Choose(owner, screenPoint);
        if (command == 0) return;
        chosen = static_cast<size_t>(command) - 1;
    }
    OpenHelpFile(owner, entries[chosen].topic);
}

void ShowHelpButtons(int dialogId, HWND dialog) {
    for (const HelpButton& button : HelpButtons()) {
        if (button.dialog != dialogId) continue;
        const bool isOffered = HelpFileExists(button.topic.kind, button.topic.key);
        ShowItemUnlessOffscreen(dialog, button.control, isOffered);
    }
}

bool PressHelpButton(int dialogId, HWND dialog, int control) {
    for (const HelpButton& button : HelpButtons()) {
        if (button.dialog != dialogId || button.control != control) continue;
        ShowHelpMenu({&button.topic, 1}, GetCursorPos(), dialog);
        return true;
    }
    return false;
}

}  // namespace qm
