// What can be shown of a picture file without opening it for work: its small picture and its size.
// The dialogs that open files, the light table and page layouts use it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/color/color_profile.h"
#include "engine/image/orientation.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

struct FileThumbnail {
    bool isReadable = false;  // the program can open the picture
    bool isDeep = false;      // the file has more than 8 bits a sample
    PackedDib picture;        // as it lies in the file, 32 bits a pixel; empty: none
    ColorProfile colors;      // of these pixels; not valid when the file doesn't say
    Orientation upright;      // how it stands as its camera noted it
};
// As large as the upright picture fits into the size, in the colours of the file. With
// `onlyEmbedded` there is a picture only when the file has a small one that is large enough, which
// is quick to read.
FileThumbnail ReadFileThumbnail(const std::string& path, SIZE largest, bool onlyEmbedded = false);
// The same in sRGB, for screens and caches.
FileThumbnail GetThumbnailForFile(const std::string& path, SIZE largest, bool onlyEmbedded = false);

struct ImageFileSize {
    SIZE pixels;              // as if pixels were square
    int64_t bytes = 0;        // in memory
    uint32_t resolution = 0;  // pixels per inch, of the finer direction
};
// Nothing for files that can't be read.
std::optional<ImageFileSize> GetImageFileSize(const std::string& path);

}  // namespace qm
