// The rows of a folder tree: folders with what lies in them, as far as they are open, and the
// favourite folders behind them. Here is what a person can do with the rows without a window:
// open and close, select, rename; `windows/kit/panes/folder_tree.h` shows them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

enum class FolderNodeKind { kFolder = 1, kFile = 2, kSeparator = 3, kFavorite = 4 };

// Paths are absolute and end without "/", except that of the file system itself.
struct FolderNode {
    std::string path = {};
    std::string target = {};  // of a link: where it leads
    std::string name = {};
    FolderNodeKind kind = FolderNodeKind::kFolder;
    int level = 0;
    bool isExpanded = false;

    bool IsFolder() const { return kind == FolderNodeKind::kFolder; }
    bool IsLink() const { return !target.empty(); }
    // What opening the row shows.
    const std::string& FolderPath() const { return IsLink() ? target : path; }
};

// --- Paths ----------------------------------------------------------------------------------

// An absolute path without "." and "..", doubled and closing "/". An empty one is "/".
std::string NormalizePath(std::string_view path);
// "/" for names in the file system's first folder and for itself.
std::string GetParentFolder(std::string_view path);
// The path as people know it: what lies on the desktop begins with the desktop's name.
std::string GetFolderItemLabel(const std::string& path);
// The label with at most so many bytes, "..." in place of its middle.
std::string GetShortDisplayPath(const std::string& path, size_t most);

// --- Listing --------------------------------------------------------------------------------

struct FolderListing {
    bool foldersOnly = false;
    // In a tree of folders: the level at which pictures are listed in place of folders. Between it
    // and the first level both are.
    std::optional<int> depthLimit = {};
};
// Folders and pictures by name. Links count as what they lead to.
std::vector<FolderNode> ListFolderNodes(const std::string& folder, int level,
                                        const FolderListing& listing);

// --- Rows -----------------------------------------------------------------------------------

// Rows are named by their position, counted from 0; -1 is none.
class FolderRows {
 public:
    using Lister = std::function<std::vector<FolderNode>(const std::string& folder, int level)>;
    explicit FolderRows(Lister lister) : m_lister(std::move(lister)) {}

    const std::vector<FolderNode>& All() const { return m_rows; }
    const FolderNode& operator[](int row) const { return m_rows[row]; }
    int Count() const { return static_cast<int>(m_rows.size()); }
    bool IsRow(int row) const { return row >= 0 && row < Count(); }

    // From the root anew, with everything closed and nothing selected.
    void Rebuild(const std::string& root);
    // As the folders are now. What was open and selected stays so.
    void Reload(const std::string& root);
    void Clear();
    void Expand(int row);
    void Collapse(int row);
    // With what is listed below it.
    void Remove(int row);
    // A folder has a new name: all rows that lead through it follow.
    void ChangePath(const std::string& from, const std::string& to);

    int FindPath(std::string_view path) const;  // the row's own path, not a link's target
    int ParentOf(int row) const;
    // The nearest row of the kinds from `row` on.
    int FindNextOfKind(int row, FolderNodeKind a, FolderNodeKind b, bool forward) const;

    // In rising order.
    const std::vector<int>& Selected() const { return m_selected; }
    bool IsSelected(int row) const;
    void Select(int row, bool isSelected = true);
    void SelectOnly(int row);  // -1: none
    void SelectRange(int first, int last);
    bool SelectAllFiles();  // answers whether that changed anything
    bool DeselectAll();
    int CountSelected(FolderNodeKind kind) const;

 private:
    void Insert(int place, std::vector<FolderNode> rows);
    int EndOf(int row) const;  // behind the rows below it

    Lister m_lister;
    std::vector<FolderNode> m_rows;
    std::vector<int> m_selected;
};

}  // namespace qm
