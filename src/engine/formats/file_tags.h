// Reads the TIFF or Exif tags of a picture file into a directory, without opening the picture.
#pragma once

#include <string>

#include "engine/formats/tiff_directory.h"

namespace qm {

enum FileTagsResult : int {
    kTagsDone = 0,
    kTagsUnknownFile = 1,
    kTagsNoExif = 2,
    kTagsReadError = 4,  // of the disk or the connection: there may be more
    // else a TiffResult of the reading
};

int LoadFileTags(TiffDirectory& directory, const std::string& path, int ifdIndex = 0);
int LoadFileTags(TiffDirectory& directory, std::shared_ptr<const ByteSource> source,
                 int ifdIndex = 0);

}  // namespace qm
