// The pictures that lie in a folder, and whether other programs have changed them since a view
// listed them. A network disk may not answer for a while, so a thread asks it.
#pragma once

#include <cstdint>
#include <future>
#include <optional>
#include <string>
#include <vector>

#include "engine/formats/picture_folder.h"

namespace qm {

// Folders are given without a closing "/".
struct PictureListing {
    FileMark folder;
    std::vector<ListedFile> files;
};
PictureListing ListPictures(const std::string& folder);

class FolderLook {
 public:
    // `seen`: the folder as it was listed, of its files those that matter most.
    void Begin(const std::string& folder, PictureListing seen);
    bool IsBusy() const;
    // Nothing when the folder and these files were as before.
    std::optional<PictureListing> Take();
    // The view has listed the folder anew, or shows another one: what is found doesn't count.
    void Outdate() { m_isOutdated = true; }

 private:
    std::future<std::optional<PictureListing>> m_look;
    bool m_isOutdated = false;
};

}  // namespace qm
