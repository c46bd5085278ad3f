// The two small dialogs of the light table that stand before the desktop's folder chooser: where to
// search, and which pictures of an album to export.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/lighttable/album_file.h"
#include "platform/window.h"

namespace qm {

// A folder, an album or the folder of all albums, in which people search.
// Nothing when the person cancelled.
std::optional<std::string> ChooseSearchFolder(HWND owner, const std::string& startFolder);

// Asks what to export and where to, and does it. Answers the folder, to refresh views of it;
// nothing when the person cancelled or the names don't allow it. `choice` is where the dialog
// begins and what was chosen.
std::optional<std::string> ExportAlbum(HWND owner, const std::vector<AlbumEntry>& entries,
                                       PictureChoice& choice);

}  // namespace qm
