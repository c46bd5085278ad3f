// Which pictures are meant by what was dropped on an album.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/lighttable/picture_list.h"

namespace qm {

struct DroppedPicture {
    ListedPicture listed;
    std::string file;  // itself, where the listed one is a link
    std::string comment;
    std::optional<FileMark> cardFile;  // as in `AlbumEntry`
};

struct DroppedPictures {
    std::vector<DroppedPicture> taken;
    // What people may believe to be taken along: films, and folders within folders.
    std::vector<std::string> leftOut;
};
// The pictures themselves, and those that lie in the dropped folders. For thousands of files it
// takes a while: don't let the window wait for it.
DroppedPictures ListDropped(const std::vector<ListedPicture>& dropped);

}  // namespace qm
