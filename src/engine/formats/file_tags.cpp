#include "engine/formats/file_tags.h"

#include <array>

#include "engine/formats/jpeg_markers.h"

namespace qm {

int LoadFileTags(TiffDirectory& directory, const std::string& path, int ifdIndex) {
    return LoadFileTags(directory, OpenFileSource(path), ifdIndex);
}

int LoadFileTags(TiffDirectory& directory, std::shared_ptr<const ByteSource> source, int ifdIndex) {
    std::array<uint8_t, 4> head{};
    if (!source || !source->ReadExactly(0, head)) return kTagsUnknownFile;
    if (head[0] == 0xFF && head[1] == kJpegSoi) {
        const std::optional<int64_t> exif = ReadJpegHeader(*source).exif;
        return exif ? int{directory.Read(std::move(source), *exif, ifdIndex)} : kTagsNoExif;
    }
    if (head[0] == head[1] && (head[0] == 'I' || head[0] == 'M'))
        return directory.Read(std::move(source), 0, ifdIndex);
    return kTagsUnknownFile;
}

}  // namespace qm
