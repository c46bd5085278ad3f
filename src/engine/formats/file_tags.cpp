#include "engine/formats/file_tags.h"

#include <array>

#include "engine/formats/jpeg_markers.h"

namespace qm {

int LoadFileTags(TiffDirectory& directory, const std::string& path, int ifdIndex) {
    return LoadFileTags(directory, OpenFileSource(path), ifdIndex);
}

int LoadFileTags(TiffDirectory& directory, std::shared_ptr<const ByteSource> source, int ifdIndex) {
    if (!source) return kTagsReadError;
    std::array<uint8_t, 4> head{};
    int result = kTagsUnknownFile;
    if (!source->ReadExactly(0, head)) {
        // No picture is as short.
    } else if (head[0] == 0xFF && head[1] == kJpegSoi) {
        const std::optional<int64_t> exif = ReadJpegHeader(*source).exif;
        result = exif ? int{directory.Read(source, *exif, ifdIndex)} : kTagsNoExif;
    } else if (head[0] == head[1] && (head[0] == 'I' || head[0] == 'M')) {
        result = directory.Read(source, 0, ifdIndex);
    }
    return source->HasFailed() ? kTagsReadError : result;
}

}  // namespace qm
