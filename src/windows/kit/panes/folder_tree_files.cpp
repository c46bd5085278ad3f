// What a person changes on the disk in a folder tree: names, folders, dropped files.
#include <algorithm>

#include "engine/base/alerts.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/name_order.h"
#include "engine/base/text/text_with_files.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/panes/folder_tree.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

constexpr int kNameInUse = 7035;
constexpr int kNameNotPossible = 61902;
constexpr int kNotRenamed = 61903;
constexpr int kHasSubfolders = 61904;
constexpr int kNotCopied = 61906;

// A name that can't be shown came back with signs for what is missing in it.
bool IsUnreadableName(const std::string& name, const std::string& typed) {
    constexpr std::string_view kMissing = "\uFFFD";
    return typed.find(kMissing) != typed.npos && name.find(kMissing) == name.npos;
}

}  // namespace

// --- Names ----------------------------------------------------------------------------------

void FolderTreeView::RenameNode(int row) {
    constexpr int kFieldHeight = 18;
    if (!m_rows[row].IsFolder()) return;
    if (m_callbacks.mayRename && !m_callbacks.mayRename(m_rows[row].path)) return;
    RECT field = CellsOf(row).label;
    field.right = GetContentRect().right;
    field.bottom = field.top + Units(kFieldHeight);
    MapRectBetweenWindows(m_item, nullptr, &field);
    const FolderNode node = m_rows[row];
    const std::optional<std::string> name = RunInlineEditBox(m_parent, field, node.name);
    if (!name || IsUnreadableName(node.name, *name)) return;
    // The tree may have been reloaded while the person typed.
    if (!m_rows.IsRow(row) || m_rows[row].path != node.path) row = m_rows.FindPath(node.path);
    if (row >= 0) RenameFolder(row, *name);
}

bool FolderTreeView::RenameFolder(int row, const std::string& name) {
    const FolderNode node = m_rows[row];
    if (name == node.name) return true;
    const std::string parent = GetParentFolder(node.path);
    const std::string path = (parent == "/" ? "" : parent) + "/" + name;
    // Hidden names would take the folder out of the tree.
    if (!IsPlainFileName(name) || name.starts_with('.') ||
        (m_callbacks.acceptsName && !m_callbacks.acceptsName(name))) {
        ShowWarning(kNameNotPossible);
        return false;
    }
    // Names that differ in case only are different folders here, but not for people.
    const bool isTaken = std::ranges::any_of(m_rows.All(), [&](const FolderNode& other) {
        return other.path != node.path && CompareNames(other.name, name) == 0 &&
               GetParentFolder(other.path) == parent;
    });
    const MoveResult result = isTaken ? MoveResult::NameTaken : MoveFile(node.path, path);
    if (result == MoveResult::NameTaken) ShowWarning(kNameInUse);
    if (result == MoveResult::Failed) ShowNotCopied(kNotRenamed, {node.path}, parent);
    if (result != MoveResult::Done) return false;
    if (m_callbacks.folderRenamed) m_callbacks.folderRenamed(node.path, path);
    m_rows.ChangePath(node.path, path);
    SetCurrentFolderPath(node.IsLink() ? node.target : path);
    Reload();
    return true;
}

// --- Folders --------------------------------------------------------------------------------

std::optional<std::string> FolderTreeView::RemoveFolder(const std::string& path,
                                                        const SeenFiles& seen) {
    int row = m_rows.FindPath(path);
    if (row < 0 || !m_rows[row].IsFolder()) return {};
    if (!m_rows[row].IsLink() && FindFirstSubfolder(path)) {
        ShowWarning(TextWithFileNames(kHasSubfolders, {path}));
        return {};
    }
    if (!MoveFilesToTrash(m_parent, {path}, seen).empty()) return {};
    row = m_rows.FindPath(path);  // the tree may have been reloaded meanwhile
    if (row >= 0) m_rows.Remove(row);
    constexpr FolderNodeKind kFolder = FolderNodeKind::kFolder;
    const int after = m_rows.FindNextOfKind(std::max(row, 0), kFolder, kFolder, true);
    const int next = after >= 0 ? after : m_rows.FindNextOfKind(row - 1, kFolder, kFolder, false);
    std::string neighbour;
    if (next >= 0) {
        neighbour = m_rows[next].FolderPath();
        SetCurrentFolderPath(neighbour);
        m_rows.SelectOnly(next);
    }
    m_anchor = next;
    RowsChanged();
    return neighbour;
}

// --- Dropped files --------------------------------------------------------------------------

bool FolderTreeView::DropFiles(const std::vector<std::string>& files, POINT point, bool isMove) {
    const RECT inner = GetInnerRect();
    if (point.x < inner.left || point.x >= inner.right || point.y < inner.top ||
        point.y >= inner.bottom) {
        return false;
    }
    const int row = RowAt(point);
    std::string folder = m_root;
    if (row >= 0 && m_rows[row].kind != FolderNodeKind::kSeparator) {
        const FolderNode& node = m_rows[row];
        folder =
            node.kind == FolderNodeKind::kFile ? GetParentFolder(node.path) : node.FolderPath();
    }
    const DroppedFiles dropped = CopyDroppedFiles(files, folder, isMove);
    for (const DroppedFiles::Arrived& file : dropped.arrived) {
        if (m_callbacks.fileArrived) m_callbacks.fileArrived(file, isMove);
    }
    if (!dropped.arrived.empty()) Reload();
    ShowNotCopied(kNotCopied, dropped.failed, folder, isMove);
    return true;
}

}  // namespace qm
