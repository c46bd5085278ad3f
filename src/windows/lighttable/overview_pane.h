// The overview shows the pictures of one folder in rows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/formats/picture_folder.h"
#include "windows/lighttable/picture_view.h"

namespace qm {

class OverviewPane : public PictureView {
 public:
    OverviewPane(HWND parent, int item);

    // Without a closing "/". An empty one stands for the desktop.
    void SetFolder(const std::string& folder);
    const std::string& GetFolder() const { return m_folder; }
    // Lists the folder anew. Pictures stay selected, and only those that have changed are read
    // again; with `reset` the view begins at the top.
    void LoadFolder(bool reset);
    // Does so when files have come or gone since.
    void FollowFolder();

    // Of a picture in a folder that was shown before.
    std::optional<WaitingTurn> FindLeftTurn(const std::string& path) const;
    std::optional<Orientation> TakeLeftTurn(const std::string& path);

    // Among the pictures of the folder.
    void SelectNames(const std::vector<std::string>& fileNames);

    FileOrder GetOrder() const { return m_order; }
    void SetOrder(FileOrder order);

    void Arrange() override;

 private:
    PictureItem MakePicture(const ListedFile& file) const;
    void KeepTurns();
    std::optional<int64_t> GetChangeTime() const;

    std::string m_folder;
    std::optional<int64_t> m_changeTime;  // of the folder, when it was listed
    FileOrder m_order = FileOrder::kName;
    std::vector<ListedFile> m_files;  // in the order of the pictures
    struct LeftTurn {
        int64_t modified = 0;  // the file, which may be another picture by now
        WaitingTurn turn;
    };
    std::unordered_map<std::string, LeftTurn> m_leftTurns;  // by path
};

}  // namespace qm
