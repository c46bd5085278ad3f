// The pictures that the light table holds, for windows that place or work on them: the page layout
// and the jobs. Without a light table there are none.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/lighttable/picture_item.h"
#include "engine/lighttable/picture_list.h"

namespace qm {

struct LightTableSource {
    std::string name;  // "KWT Album (all files)"
    std::vector<ListedPicture> pictures;
};
// All and the selected pictures of the album and of the overview, in this order.
std::vector<LightTableSource> GetPictureSources();

// How the light table shows the file: its turn, comment and thumbnail, from the overview or its
// album. A file that nobody knows gives a picture that still waits for its thumbnail.
PictureItem FindPictureForPath(const std::string& path);

// For a picture that is opened: the turn that it was given on the light table since it was opened
// last. Nothing when there was none.
std::optional<Orientation> TakeWaitingTurn(const std::string& path);

// The folder whose content the navigator shows; empty without one.
std::string GetNavigatorRootFolder();

}  // namespace qm
