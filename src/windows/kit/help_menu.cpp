/*
 * Turns help topics into menu entries, lets the person choose one and opens its file. ShowHelpMenu
 * gets the entries from ListEntries and hands the chosen one to OpenHelpFile. Where there is no
 * file to open, ShowLinkDialog takes over with a web address from the catalogue or, failing that,
 * an alert.
 */
#include "windows/kit/help_menu.h"

#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/filled_text.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/dialog_window.h"

namespace qm {
namespace {

// Texts
constexpr int kError = 100, kNotFound = 274, kExpectedPath = 62670, kMoreOnTheWeb = 62671;
constexpr int kNoReader = 521, kNoPlayer = 570;

void ShowLinkDialog(HWND owner, const HelpTopic& topic, const std::string& path) {
    const HelpLink* const link = GetHelpLinkCatalog().FindHelpLink(topic.key);
    // An entry with an empty address or one of another scheme counts as having none, and the
    // person sees the expected path instead.
    const bool hasAddress = link && link->address.starts_with("https://");
    if (!hasAddress) {
        ShowAlertWithText(kError, FillText(LoadString(kExpectedPath), {path}));
        return;
    }
    LinkDialog(owner).Show(kNotFound, {kMoreOnTheWeb, link->address}, {});
}

void OpenHelpFile(HWND owner, const HelpTopic& topic) {
    const std::string path = GetHelpLinkCatalog().GetPath(topic.kind, topic.key);
    // A missing file leads to the link; a file that is there but can't be opened leads to the
    // alert below, about the reader or the player.
    if (path.empty() || !GetFileStatus(path)) return ShowLinkDialog(owner, topic, path);
    if (OpenDocument(path)) return;
    const int text = topic.kind == HelpKind::kDocument ? kNoReader : kNoPlayer;
    ShowAlertWithText(kError, FillText(LoadString(text), {path}));
}

struct Entry {
    std::string text;
    HelpTopic topic;
};

// A topic may have a simple form beside the full one.
std::vector<Entry> ListEntries(std::span<const HelpTopic> topics) {
    bool isMixed = false;
    // One topic of another kind than the first is enough for all entries to name their kind.
    for (const HelpTopic& topic : topics) isMixed |= topic.kind != topics.front().kind;
    std::vector<Entry> entries;
    for (const HelpTopic& topic : topics) {
        std::string text = topic.menuTextId != 0 ? LoadString(topic.menuTextId) : "";
        // The kind comes before the variant: in a mixed list the menu text "Gradation" becomes
        // "Gradation PDF" and "Gradation PDF Simple".
        if (isMixed) text += topic.kind == HelpKind::kDocument ? " PDF" : " Movie";
        // The entry keeps its own copy of the topic with the key of the variant, so OpenHelpFile
        // later finds the right file without knowing about variants.
        const auto add = [&](const std::string& entry, const std::string& key) {
            entries.push_back({entry, topic});
            entries.back().topic.key = key;
        };
        // These are listed without asking the catalogue, so an unknown one is only noticed when it
        // is opened.
        if (!topic.hasVariants) {
            add(text, topic.key);
            continue;
        }
        const std::string simple = topic.key + "Simple";
        // A topic with variants gives two entries, one or none, depending on which keys the
        // catalogue has.
        if (GetHelpLinkCatalog().FindHelpLink(topic.key))
            add(text.empty() ? " Advanced" : text, topic.key);
        if (GetHelpLinkCatalog().FindHelpLink(simple)) add(text + " Simple", simple);
    }
    return entries;
}

}  // namespace

bool HelpFileExists(HelpKind kind, std::string_view key) {
    const std::string path = GetHelpLinkCatalog().GetPath(kind, key);
    return !path.empty() && GetFileStatus(path).has_value();
}

void ShowHelpMenu(std::span<const HelpTopic> topics, POINT screenPoint, HWND owner) {
    // Must come before the call of front() below, which needs at least one topic.
    if (topics.empty()) return;
    const std::vector<Entry> entries = ListEntries(topics);
    if (entries.empty()) return ShowLinkDialog(owner, topics.front(), "");
    size_t chosen = 0;
    if (entries.size() > 1) {
        const HMENU menu = CreatePopupMenu();
        // Commands start at 1 because TrackPopupMenu returns 0 when the menu is closed without a
        // choice. The second entry has command 2 and becomes index 1 again below.
        for (size_t i = 0; i < entries.size(); ++i)
            AppendMenu(menu, MF_STRING, static_cast<int>(i) + 1, entries[i].text);
        const int command =
            TrackPopupMenu(menu, TPM_RETURNCMD, screenPoint.x, screenPoint.y, owner);
        DestroyMenu(menu);
        if (command == 0) return;
        chosen = static_cast<size_t>(command) - 1;
    }
    OpenHelpFile(owner, entries[chosen].topic);
}

// Looks for the file of the topic's own key; a simple form alone doesn't show the button.
void ShowGuideButton(HWND window, int button, const HelpTopic& topic) {
    ShowWindow(GetDlgItem(window, button),
               HelpFileExists(topic.kind, topic.key) ? SW_SHOW : SW_HIDE);
}

}  // namespace qm
