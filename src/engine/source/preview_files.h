// The stored pictures of previews and zooms, and the work files of the dust removal, in the user's
// "Previews" folder. Who makes them is the preview; here they are found and cleared away.
#pragma once

#include "engine/settings/device_file_names.h"

namespace qm {

// How this session's files are named now.
FileNameMode CurrentFileNameMode();

bool CurrentPreviewFileExists();
// Those of the current kind of original, the large one included.
void DeletePreviewFiles();
void DeleteZoomFile();
void DeleteDustScratchTempFiles();
// Previews and zooms of every kind of original, and the work files of the dust removal.
void DeleteAllPreviewFiles();

}  // namespace qm
