#include "engine/lighttable/folder_rows.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <set>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/name_order.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/picture_folder.h"

namespace qm {
namespace {

std::string Join(const std::string& folder, const std::string& name) {
    return (folder.ends_with('/') ? folder : folder + "/") + name;
}

// The rest of a path behind a folder on its way, with its "/".
std::string_view RestBehind(std::string_view path, std::string_view folder) {
    return path.substr(folder == "/" ? 0 : folder.size());
}

// What was open and selected in a folder, and in the open ones below it. Rows are found again by
// their way through the tree: a path may stand in it several times, through links.
struct OpenFolder {
    std::map<std::string, OpenFolder> open;
    std::set<std::pair<std::string, FolderNodeKind>> selected;
};

OpenFolder RememberOpen(const FolderRows& rows) {
    OpenFolder root;
    std::vector<OpenFolder*> way{&root};
    for (int row = 0; row < rows.Count(); ++row) {
        const FolderNode& node = rows[row];
        way.resize(std::min(way.size(), static_cast<size_t>(node.level) + 1));
        if (rows.IsSelected(row)) way.back()->selected.insert({node.path, node.kind});
        if (node.isExpanded) way.push_back(&way.back()->open[node.path]);
    }
    return root;
}

}  // namespace

// --- Paths ----------------------------------------------------------------------------------

std::string NormalizePath(std::string_view path) {
    std::string whole = std::filesystem::path("/" + std::string(path)).lexically_normal().string();
    while (whole.size() > 1 && whole.ends_with('/')) whole.pop_back();
    while (whole.starts_with("//")) whole.erase(0, 1);
    return whole;
}

std::string GetParentFolder(std::string_view path) {
    const size_t end = path.rfind('/');
    return end == std::string_view::npos || end == 0 ? "/" : std::string(path.substr(0, end));
}

std::string GetFolderItemLabel(const std::string& path) {
    if (const std::optional<std::string> found = GetDesktopFolder()) {
        const std::string desktop = NormalizePath(*found);
        if (desktop != "/" && IsPathInside(path, desktop)) {
            return ExtractPathFileName(desktop) + std::string(RestBehind(path, desktop));
        }
    }
    const std::optional<FileStatus> status = GetFileStatus(path);
    const std::string name = ExtractPathFileName(path);
    return name.empty() || (status && status->isFolder) ? path : name;
}

std::string GetShortDisplayPath(const std::string& path, size_t most) {
    constexpr std::string_view kGap = "...";
    const std::string label = GetFolderItemLabel(path);
    if (label.size() <= most) return label;
    if (most < kGap.size() + 2) return {};
    const size_t start = (most - kGap.size()) / 2;
    size_t end = label.size() - (most - kGap.size() - start);
    while (end < label.size() && (label[end] & 0xC0) == 0x80) ++end;  // inside a character
    return CutText(label, start) + std::string(kGap) + label.substr(end);
}

// --- Listing --------------------------------------------------------------------------------

std::vector<FolderNode> ListFolderNodes(const std::string& folder, int level,
                                        const FolderListing& listing) {
    const int limit = listing.depthLimit.value_or(0);
    const bool isLimited = listing.foldersOnly && listing.depthLimit;
    const bool takesFolders = !isLimited || level == 0 || level < limit;
    const bool takesFiles = !listing.foldersOnly || (isLimited && level > 0 && level <= limit);
    const std::string start = Join(folder, "");
    std::vector<FolderNode> nodes;
    for (FolderEntry& entry : ListFolder(start)) {
        if (entry.name.starts_with('.')) continue;
        const bool isFolder = entry.status.isFolder;
        if (isFolder ? !takesFolders : !takesFiles || !IsPicture(start, entry)) continue;
        FolderNode node;
        node.path = start + entry.name;
        node.name = std::move(entry.name);
        node.kind = isFolder ? FolderNodeKind::kFolder : FolderNodeKind::kFile;
        node.level = level;
        if (entry.status.isLink) node.target = ResolveShellLink(node.path).value_or(node.path);
        nodes.push_back(std::move(node));
    }
    std::ranges::stable_sort(nodes, [](const FolderNode& a, const FolderNode& b) {
        return CompareNames(a.name, b.name) < 0;
    });
    return nodes;
}

// --- Rows -----------------------------------------------------------------------------------

void FolderRows::Rebuild(const std::string& root) {
    Clear();
    m_rows = m_lister(root, 0);
}

void FolderRows::Reload(const std::string& root) {
    const OpenFolder open = RememberOpen(*this);
    Clear();
    const auto list = [this](auto& self, const std::string& folder, int level,
                             const OpenFolder& before) -> void {
        for (FolderNode& node : m_lister(folder, level)) {
            const auto below = node.IsFolder() ? before.open.find(node.path) : before.open.end();
            node.isExpanded = below != before.open.end();
            if (before.selected.contains({node.path, node.kind})) m_selected.push_back(Count());
            const std::string path = node.FolderPath();
            m_rows.push_back(std::move(node));
            if (below != before.open.end()) self(self, path, level + 1, below->second);
        }
    };
    list(list, root, 0, open);
}

void FolderRows::Clear() {
    m_rows.clear();
    m_selected.clear();
}

void FolderRows::Expand(int row) {
    FolderNode& node = m_rows[row];
    if (!node.IsFolder() || node.isExpanded) return;
    node.isExpanded = true;
    Insert(row + 1, m_lister(node.FolderPath(), node.level + 1));
}

void FolderRows::Collapse(int row) {
    const int first = row + 1, count = EndOf(row) - first;
    m_rows[row].isExpanded = false;
    m_rows.erase(m_rows.begin() + first, m_rows.begin() + first + count);
    std::erase_if(m_selected,
                  [&](int selected) { return selected >= first && selected < first + count; });
    for (int& selected : m_selected) {
        if (selected >= first) selected -= count;
    }
}

void FolderRows::Remove(int row) {
    Collapse(row);
    m_rows.erase(m_rows.begin() + row);
    std::erase(m_selected, row);
    for (int& selected : m_selected) {
        if (selected > row) --selected;
    }
}

void FolderRows::Insert(int place, std::vector<FolderNode> rows) {
    m_rows.insert(m_rows.begin() + place, std::make_move_iterator(rows.begin()),
                  std::make_move_iterator(rows.end()));
    for (int& selected : m_selected) {
        if (selected >= place) selected += static_cast<int>(rows.size());
    }
}

int FolderRows::EndOf(int row) const {
    int end = row + 1;
    while (end < Count() && (*this)[end].level > (*this)[row].level) ++end;
    return end;
}

void FolderRows::ChangePath(const std::string& from, const std::string& to) {
    for (FolderNode& node : m_rows) {
        for (std::string* path : {&node.path, &node.target}) {
            if (path->empty() || !IsPathInside(*path, from)) continue;
            *path = to + std::string(RestBehind(*path, from));
            if (path == &node.path && *path == to) node.name = ExtractPathFileName(to);
        }
    }
}

int FolderRows::FindPath(std::string_view path) const {
    const auto found = std::ranges::find(m_rows, path, &FolderNode::path);
    return found == m_rows.end() ? -1 : static_cast<int>(found - m_rows.begin());
}

int FolderRows::ParentOf(int row) const {
    const int level = (*this)[row].level;
    while (row >= 0 && (*this)[row].level >= level) --row;
    return row;
}

int FolderRows::FindNextOfKind(int row, FolderNodeKind a, FolderNodeKind b, bool forward) const {
    for (; IsRow(row); row += forward ? 1 : -1) {
        if ((*this)[row].kind == a || (*this)[row].kind == b) return row;
    }
    return -1;
}

bool FolderRows::IsSelected(int row) const { return std::ranges::binary_search(m_selected, row); }

void FolderRows::Select(int row, bool isSelected) {
    const auto place = std::ranges::lower_bound(m_selected, row);
    const bool wasSelected = place != m_selected.end() && *place == row;
    if (wasSelected == isSelected) return;
    if (isSelected) {
        m_selected.insert(place, row);
    } else {
        m_selected.erase(place);
    }
}

void FolderRows::SelectOnly(int row) {
    m_selected.clear();
    if (IsRow(row)) m_selected.push_back(row);
}

void FolderRows::SelectRange(int first, int last) {
    m_selected.clear();
    for (int row = std::min(first, last); row <= std::max(first, last); ++row) {
        m_selected.push_back(row);
    }
}

bool FolderRows::SelectAllFiles() {
    const size_t before = m_selected.size();
    std::vector<int> selected;
    for (int row = 0; row < Count(); ++row) {
        if ((*this)[row].kind == FolderNodeKind::kFile || IsSelected(row)) selected.push_back(row);
    }
    m_selected = std::move(selected);
    return m_selected.size() != before;
}

bool FolderRows::DeselectAll() {
    const bool hadAny = !m_selected.empty();
    m_selected.clear();
    return hadAny;
}

int FolderRows::CountSelected(FolderNodeKind kind) const {
    return static_cast<int>(
        std::ranges::count_if(m_selected, [&](int row) { return (*this)[row].kind == kind; }));
}

}  // namespace qm
