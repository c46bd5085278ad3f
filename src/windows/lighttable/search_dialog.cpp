#include "windows/lighttable/search_dialog.h"

#include <algorithm>
#include <utility>

#include "dialogs/search.h"
#include "engine/base/files/file_names.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/lighttable/folder_rows.h"
#include "engine/session/host_identity.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "platform/transfer.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/album_dialogs.h"
#include "windows/lighttable/picture_sources.h"

namespace qm {
using namespace dialogs::search;
namespace {

constexpr int kSearchText = 7114, kAbortText = 7115;

std::string OneLine(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return text;
}

}  // namespace

SearchDialog::SearchDialog(HWND owner, Drag drag, OpenPicture open)
    : DialogPanelBase(owner, kDialog), m_drag(std::move(drag)), m_open(std::move(open)) {
    RememberPlace(DialogPlace::kSearch, FirstPlace::kOwner);
}

void SearchDialog::SetFolder(const std::string& folder) {
    if (m_isSearching) return;
    m_folder = NormalizePath(folder);
    ShowState();
}

bool SearchDialog::OnInitDialog() {
    constexpr int kFirstTestText = 7100, kLastTestText = 7105;
    m_picture =
        std::make_unique<MagnifierPane>(m_window, kPicture, Tasks(), [](const std::string&) {});
    for (const int combo : {kNameTest, kCommentTest}) {
        AddStringResourcesToCombo(m_window, combo, kFirstTestText, kLastTestText);
        ComboSelect(m_window, combo, 1);
    }
    SetHelpVariant(kDialog, [](int control) {
        constexpr int kOpensNone = 20001;
        return control == kFound && IsHostLightTableLauncher() ? kOpensNone : control;
    });
    ShowState();
    FocusItemAndSelect(m_window, kName);
    return false;
}

bool SearchDialog::OnDestroy() {
    Stop();
    m_isSearching = false;  // the last report of the search is dropped
    m_picture = nullptr;
    return true;
}

bool SearchDialog::OnCommand(int control, int notification) {
    switch (control) {
        case kSearch:
            m_isSearching ? Stop() : Start();
            return true;
        case kChooseFolder:
            if (const auto folder = ChooseSearchFolder(m_window, m_folder)) {
                SetFolder(*folder);
            }
            return true;
        case kFound:
            if (notification == LBN_SELCHANGE) ShowFound();
            if (notification == LBN_DBLCLK) {
                if (const auto line = SelectedLine(m_window, kFound)) m_open(m_found[*line].path);
            }
            return true;
        case IDOK:
            m_done = true;
            return true;
        default:
            return false;
    }
}

// --- Searching ------------------------------------------------------------------------------

void SearchDialog::ShowState() {
    if (!m_window) return;
    SetItemTextIfChanged(m_window, kFolder, CompactPathForItem(m_window, kFolder, m_folder));
    SetItemString(m_window, kSearch, m_isSearching ? kAbortText : kSearchText);
    ShowItemUnlessOffscreen(m_window, kBusy, m_isSearching);
    ShowBusy(m_window, kBusy);
    EnableItem(m_window, kChooseFolder, !m_isSearching);
}

void SearchDialog::Start() {
    const auto testOf = [this](int combo) {
        return static_cast<TextTest>(std::max(ComboGetSelection(m_window, combo) - 1, 0));
    };
    const PictureQuery query{
        .nameTest = testOf(kNameTest),
        .name = GetItemText(m_window, kName),
        .commentTest = testOf(kCommentTest),
        .comment = GetItemText(m_window, kComment),
        .fold = [](std::string_view text) { return JoinAccents(FoldName(text)); }};
    m_found.clear();
    ClearLines(m_window, kFound);
    ShowFound();
    m_isSearching = true;
    ShowState();
    m_thread = std::jthread(
        [this, query, folder = m_folder, tasks = Tasks()](const std::stop_token& stop) {
            const auto show = [&](SearchResult found) {
                tasks->Post([this, found = std::move(found)] {
                    const std::string text = ExtractPathFileName(found.path) +
                                             (found.comment.empty() ? "" : "    ") +
                                             OneLine(found.comment);
                    AddLine(m_window, kFound, text);
                    m_found.push_back(found);
                });
            };
            const auto goesOn = [&](const std::string&) { return !stop.stop_requested(); };
            RunGuarded("SearchDialog",
                       [&] { SearchFolder(folder, query, {.found = show, .goesOn = goesOn}); });
            tasks->Post([this] {
                m_isSearching = false;
                ShowState();
            });
        });
}

void SearchDialog::Stop() { m_thread = {}; }

// The folders that lead to the selected picture, and the picture itself.
void SearchDialog::ShowFound() {
    const std::optional<int> selected = SelectedLine(m_window, kFound);
    ClearLines(m_window, kLocation);
    if (!selected || *selected >= static_cast<int>(m_found.size())) {
        m_picture->ShowPicture(nullptr, {});
        return;
    }
    const std::string& path = m_found[*selected].path;
    std::vector<std::string> names{ExtractPathFileName(path)};
    std::string folder = GetParentFolder(path);
    for (; folder != "/"; folder = GetParentFolder(folder)) {
        names.push_back(ExtractPathFileName(folder));
    }
    names.push_back("/");
    std::string indent;
    for (auto name = names.rbegin(); name != names.rend(); ++name, indent += "  ") {
        AddLine(m_window, kLocation, indent + *name);
    }
    PictureItem picture = FindPictureForPath(path);
    picture.ReadUpright();
    m_picture->ShowPicture(&picture, {});
}

// --- Dragging -------------------------------------------------------------------------------

bool SearchDialog::OnMouse(const MouseInput& mouse) {
    return mouse.IsLeft(MouseInput::Press) && mouse.control == GetDlgItem(m_window, kFound) &&
           !IsKeyDown(VK_SHIFT) && !IsKeyDown(VK_CONTROL) && DragSelected(mouse.point);
}

bool SearchDialog::DragSelected(POINT point) {
    constexpr int kFanned = 10;  // units between pictures
    constexpr int kDragPicture = 61902;
    const HWND list = GetDlgItem(m_window, kFound);
    const std::optional<int> hit = LineAt(m_window, kFound, point);
    if (!hit) return false;
    if (!IsLineSelected(m_window, kFound, *hit)) {
        SelectLine(m_window, kFound, *hit);
        ShowFound();
    }
    if (!DragDetect(list, GetCursorPos())) return false;
    std::vector<ListedPicture> pictures;
    for (auto n = FindNextSelectedListItem(m_window, kFound, 0); n;
         n = FindNextSelectedListItem(m_window, kFound, *n + 1)) {
        const int offset = -static_cast<int>(pictures.size()) * UnitsToPixels(m_window, kFanned);
        const std::string& path = m_found[*n].path;
        pictures.push_back(
            {.path = path, .offset = {offset, offset}, .turn = FindPictureForPath(path).GetTurn()});
    }
    m_drag(pictures, LoadBitmap(kDragPicture));
    return true;
}

}  // namespace qm
