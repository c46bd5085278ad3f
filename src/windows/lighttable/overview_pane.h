// The overview shows the pictures of one folder in rows.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/formats/picture_folder.h"
#include "engine/lighttable/kept_turns.h"
#include "windows/lighttable/folder_look.h"
#include "windows/lighttable/picture_view.h"

namespace qm {

class OverviewPane : public PictureView {
 public:
    // Answers how pictures of a folder stand that their files don't say.
    using TurnReader = std::function<TurnsByPath(const std::string& folder)>;
    OverviewPane(HWND parent, int item, TurnReader readTurns);

    // Without a closing "/". An empty one stands for the desktop.
    void SetFolder(const std::string& folder);
    const std::string& GetFolder() const { return m_folder; }
    // Lists the folder anew. Pictures stay selected, and only those that have changed are read
    // again.
    void LoadFolder();
    void LoadFolderFromTop() {
        Axis(kVertical).position = 0;
        LoadFolder();
    }
    // To be called again and again: shows what other programs bring, change and take away.
    void FollowFolder();

    // Among the pictures of the folder.
    void SelectNames(const std::vector<std::string>& fileNames);

    FileOrder GetOrder() const { return m_order; }
    void SetOrder(FileOrder order);

    void Arrange() override;

 private:
    void ShowListing(PictureListing listing);

    std::string PathOf(const ListedFile& file) const;
    PictureItem MakePicture(const ListedFile& file) const;

    TurnReader m_readTurns;
    std::string m_folder;
    FileMark m_folderMark;  // when it was listed
    FileOrder m_order = FileOrder::kName;
    std::vector<ListedFile> m_files;  // in the order of the pictures
    FolderLook m_look;
};

}  // namespace qm
