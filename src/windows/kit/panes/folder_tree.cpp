// Folders, rows and the combo box. Drawing, input and changes on the disk stand in files of their
// own.
#include "windows/kit/panes/folder_tree.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/lighttable/favorite_folders.h"
#include "engine/settings/session_stores.h"
#include "platform/base/volumes.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
namespace {

constexpr int kAddRootText = 7069, kDeleteText = 7070, kAddCurrentText = 7071;
constexpr int kIndent = 10;  // of a folder in the combo box, in units

}  // namespace

FolderTreeView::FolderTreeView(const FolderTreePlace& place)
    : m_parent(place.parent),
      m_item(GetDlgItem(place.parent, place.item)),
      m_place(place),
      m_rows([this](const std::string& folder, int level) {
          // The mark is taken before the folder is read, so that a change during the reading
          // counts as new. `try_emplace` keeps the earliest mark if a folder is listed again
          // before `m_listed` is cleared.
          m_listed.try_emplace(folder, GetMarkBeforeListing(folder));
          return EnumerateChildren(folder, level);
      }) {}

FolderTreeView::~FolderTreeView() {
    HideLabelTip();
    // The entries of the combo box point to the tree.
    if (m_place.combo) ComboReset(m_parent, m_place.combo);
}

// --- Folders --------------------------------------------------------------------------------

// When another program has renamed or deleted it, the next one above shows what became of it. Above
// albums there are none.
std::string FolderTreeView::FindExistingFolder(const std::string& path) const {
    std::string folder = NormalizePath(path);
    // If only "/a" is left of "/a/b/c", the answer is "/a", or "/" in a tree of folders alone. The
    // loop ends at "/" without asking whether it exists.
    while (folder != "/" && !IsFolder(folder))
        folder = m_place.foldersOnly ? "/" : GetParentFolder(folder);
    return folder;
}

void FolderTreeView::SetRootPath(const std::string& path) {
    // Where there are no albums, folders of the system mustn't look like some.
    m_root = m_place.foldersOnly && !IsFolder(path) ? std::string() : FindExistingFolder(path);
    FillCombo();
}

void FolderTreeView::SetCurrentFolderPath(const std::string& path) {
    m_current = FindExistingFolder(path);
    FillCombo();
}

void FolderTreeView::ChooseFolderPath(const std::string& path) {
    SetCurrentFolderPath(path);
    if (m_callbacks.folderChanged) m_callbacks.folderChanged(m_current);
}

void FolderTreeView::OpenFolder(const std::string& path) {
    SetRootPath(path);
    // Passes `m_root`, not `path`, because the root may have become a folder further up.
    // `folderChanged` is called before `Rebuild`, so the rows are still the old ones at that
    // moment.
    ChooseFolderPath(m_root);
    Rebuild();
}

void FolderTreeView::Rebuild() {
    // Must be emptied before the rows are built, since listing them fills it again.
    m_listed.clear();
    m_rows.Rebuild(m_root);
    m_anchor = -1;
    m_scroll.position = 0;
    RowsChanged();
    if (m_selectsCurrent) SelectCurrentFolderNode();
}

void FolderTreeView::Reload() {
    // Row numbers can shift when folders are read anew, so the anchor is carried over as a path
    // and looked up afterwards.
    const std::string anchor = m_anchor >= 0 ? m_rows[m_anchor].path : "";
    m_listed.clear();
    m_rows.Reload(m_root);
    m_anchor = anchor.empty() ? -1 : m_rows.FindPath(anchor);
    RowsChanged();
}

bool FolderTreeView::FollowFolders() {
    // Reloading can renumber the rows, so it waits while the left button is down and a drag or
    // rubber band may be using them.
    if (!m_watch.HaveChanged(m_listed) || IsKeyDown(VK_LBUTTON)) return false;
    Reload();
    return true;
}

void FolderTreeView::RefreshFolderOf(const std::string& path) {
    const std::string folder = GetParentFolder(NormalizePath(path));
    const auto shows = [&](const FolderNode& node) {
        return node.isExpanded && node.FolderPath() == folder;
    };
    // The root has no row of its own and is compared separately. A collapsed folder shows none of
    // its content, so a change in it needs no reload.
    if (folder == m_root || std::ranges::any_of(m_rows.All(), shows)) Reload();
}

void FolderTreeView::OpenNode(int row) {
    // The path is copied because opening rebuilds the rows it comes from.
    if (!m_choosesOne) OpenFolder(std::string(m_rows[row].FolderPath()));
}

void FolderTreeView::ToggleExpand(int row) {
    if (!m_rows[row].IsFolder()) return;
    if (m_rows[row].isExpanded) {
        m_rows.Collapse(row);
    } else {
        m_rows.Expand(row);
    }
    // The rows below have moved, so the old number could now mean another row.
    m_anchor = -1;
    RowsChanged();
}

void FolderTreeView::SelectCurrentFolderNode() {
    const int row = m_rows.FindPath(m_current);
    m_rows.SelectOnly(row);
    // Puts the row at the top: row 12 with rows 20 pixels high scrolls to 240.
    if (row >= 0) ScrollTo(row * RowHeight());
    Invalidate();
}

std::vector<FolderNode> FolderTreeView::EnumerateChildren(const std::string& folder, int level) {
    // An empty path is the root of an album tree whose folder doesn't exist; it has no rows.
    if (folder.empty()) return {};
    std::vector<FolderNode> nodes =
        ListFolderNodes(folder, level, {m_place.foldersOnly, m_depthLimit});
    // Favourites follow only the root's own content, at level 0, and only in a tree that shows
    // files. The separator is left out when either side of it would be empty.
    if (level > 0 || m_place.foldersOnly) return nodes;
    const std::vector<FavoriteFolder> favorites = ListFavoriteFolders(gPreferenceFile);
    if (!favorites.empty() && !nodes.empty()) {
        nodes.push_back({.kind = FolderNodeKind::kSeparator});
    }
    for (const FavoriteFolder& favorite : favorites) {
        nodes.push_back({.path = favorite.path,
                         .name = GetShortDisplayPath(favorite.path, 255),
                         .kind = FolderNodeKind::kFavorite});
    }
    return nodes;
}

// --- Rows -----------------------------------------------------------------------------------

bool FolderTreeView::SelectByPath(const std::string& path) {
    const int row = m_rows.FindPath(path);
    if (row < 0) return false;
    m_rows.Select(row);
    Invalidate();
    return true;
}

bool FolderTreeView::SelectAllFiles() {
    const bool hasChanged = m_rows.SelectAllFiles();
    if (hasChanged) Invalidate();
    return hasChanged;
}

void FolderTreeView::DeselectAll() {
    if (m_rows.DeselectAll()) Invalidate();
}

void FolderTreeView::RemoveNodeByPath(const std::string& path) {
    const int row = m_rows.FindPath(path);
    if (row < 0) return;
    m_rows.Remove(row);
    m_anchor = -1;
    RowsChanged();
}

// --- Combo box ------------------------------------------------------------------------------
// The folders from "/" down to the root, then what can be done with favourites, then the person's
// own pictures and the disks that are plugged in, which few people find below "/", and the
// favourites.

void FolderTreeView::FillCombo() {
    if (!m_place.combo) return;
    struct Entry {
        std::string text;
        IconListEntry look;
    };
    std::vector<Entry> entries;
    const HBITMAP icon = LoadBitmap(kFolderPicture);
    // Climbs from the root of the tree and puts each folder in front: "/home/pics" gives "/",
    // "home", "pics". `m_ancestorCount` is then 3, and the indents are 0, 10 and 20 units.
    for (std::string folder = m_root;; folder = GetParentFolder(folder)) {
        const std::string name = ExtractPathFileName(folder);
        entries.insert(entries.begin(), {name.empty() ? folder : name, {icon}});
        if (folder == "/") break;
    }
    m_ancestorCount = static_cast<int>(entries.size());
    for (int i = 0; i < m_ancestorCount; ++i) {
        entries[i].look.indent = Units(i * kIndent);
    }
    const std::vector<FavoriteFolder> favorites = ListFavoriteFolders(gPreferenceFile);
    const auto add = [&](const std::string& text, uint32_t flags) {
        entries.push_back({text, {.flags = flags}});
    };
    // These four entries must stand in the order of `Command`, because `OnComboCommand` works out
    // the command from the position in the list.
    add(" ", kComboSeparator);
    add(LoadString(kAddRootText), 0);
    add(LoadString(kAddCurrentText), m_current == m_root ? kComboGreyedBit : 0);
    add(LoadString(kDeleteText), favorites.empty() ? kComboGreyedBit : 0);
    m_comboPlaces.clear();
    const auto addPlace = [&](const std::string& path, const std::string& name) {
        // This separator is `kSecondSeparator` and comes only with a first place, so the places
        // start right behind it and `m_comboPlaces` has the same order.
        if (m_comboPlaces.empty()) add(" ", kComboSeparator);
        m_comboPlaces.push_back(path);
        add(name, 0);
    };
    std::vector<std::string> places = ListRemovableVolumes();
    if (const auto pictures = GetPicturesFolder()) places.insert(places.begin(), *pictures);
    for (const std::string& place : places) {
        const std::string path = NormalizePath(place);
        addPlace(path, ExtractPathFileName(path));
    }
    for (const FavoriteFolder& favorite : favorites) addPlace(favorite.path, favorite.name);

    // The box holds pointers into `m_comboEntries`, so it is emptied before the vector is. The
    // vector is then filled completely before addresses are taken, since growing could move its
    // elements.
    ComboReset(m_parent, m_place.combo);
    m_comboEntries.clear();
    for (const Entry& entry : entries) m_comboEntries.push_back(entry.look);
    for (size_t i = 0; i < entries.size(); ++i) {
        ComboAddString(m_parent, m_place.combo, entries[i].text);
        SendDlgItemMessage(m_parent, m_place.combo, CB_SETITEMDATA, i,
                           reinterpret_cast<intptr_t>(&m_comboEntries[i]));
    }
    FitComboDroppedWidth(m_parent, m_place.combo);
    // `ComboSelect` and `ComboGetSelection` count from 1, unlike CB_SETITEMDATA above, so this
    // number selects the last ancestor, which is the root.
    ComboSelect(m_parent, m_place.combo, m_ancestorCount);
}

void FolderTreeView::OnComboSelect() {
    const int entry = ComboGetSelection(m_parent, m_place.combo);
    if (entry < 1) return;
    // Entries behind the ancestors are commands, counted from 1: with three ancestors, entry 5 is
    // command 2, `kAddRoot`.
    if (entry > m_ancestorCount) {
        OnComboCommand(entry - m_ancestorCount);
        return;
    }
    std::string folder = m_root;
    // With three ancestors, entry 1 takes two steps up from the root and entry 3 none, which opens
    // the root anew.
    for (int i = m_ancestorCount; i > entry; --i) folder = GetParentFolder(folder);
    OpenFolder(folder);
}

void FolderTreeView::OnComboCommand(int command) {
    const auto entry = static_cast<size_t>(m_ancestorCount + command - 1);
    // Shows the root again, so that the closed box doesn't go on showing the chosen command.
    ComboSelect(m_parent, m_place.combo, m_ancestorCount);
    // Grey is only a look; the entry can still be chosen and is turned away here.
    if (m_comboEntries[entry].flags & kComboGreyedBit) return;
    // `kSecondSeparator` is 5, so command 6 is place 0. The separators themselves fall through to
    // `default`.
    const int place = command - static_cast<int>(Command::kSecondSeparator) - 1;
    if (place >= 0) {
        const std::string path = m_comboPlaces[place];  // opening it fills the list anew
        OpenFolder(path);
        return;
    }
    switch (static_cast<Command>(command)) {
        case Command::kAddRoot:
            AddFavoriteFolder(gPreferenceFile, m_root);
            break;
        case Command::kAddCurrent:
            AddFavoriteFolder(gPreferenceFile, m_current);
            break;
        case Command::kDelete:
            RunDeleteResourcesDialog(m_parent, {.store = gPreferenceFile,
                                                .type = kFavoriteFolderType,
                                                .lowestId = kFirstFavoriteId});
            break;
        default:
            return;
    }
    // Favourites stand both in the box and at the end of the tree, so both are renewed.
    FillCombo();
    Reload();
}

}  // namespace qm
