// What a hot folder does with one picture: the finished image, and where the original goes.
#pragma once

#include <string>

#include "engine/formats/jpeg_options.h"
#include "engine/formats/output_types.h"
#include "engine/settings/hot_folder_document.h"

namespace qm {

// Unless a picture keeps its own.
OutputType GetOutputType(const HotFolderSettings& folder);
JpegOptions GetJpegOptions(const HotFolderSettings& folder);
void SetJpegOptions(const JpegOptions& options, HotFolderSettings& folder);

enum class HotFolderResult {
    kMoved,      // finished or failed, the original has left the folder
    kStays,      // something kept the original there: it isn't to be tried again as it is
    kNoRoom,     // for the finished image: it may be tried again once the disk has more
    kNoArchive,  // for the original, so that there is no image either: the same of that disk
    kStopped,    // by a person, or the file changed: it is as if nothing had happened
    kCutOff,     // perhaps: it has failed, and the rest may still arrive
};
struct HotFolderReport {
    bool isWritten = false;  // there is a finished image
    std::string problem;     // why there is none, or why the original couldn't leave the folder
};
// Lends the session. Failures have a line in the error log. `isNew`: the file was changed a moment
// ago, and stays when it fails.
HotFolderResult ProcessHotFolderPicture(const HotFolderSettings& folder, const std::string& name,
                                        HotFolderReport& report, bool isNew = false);

}  // namespace qm
