// Tags of the files that we write: those of the source picture, with everything replaced that
// describes its pixels or its file. TIFF and JPEG writers, previews inside other files and exported
// pictures use it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/formats/image_writer.h"
#include "engine/formats/tiff_directory.h"
#include "engine/image/finished_rows.h"

namespace qm {

struct WrittenPixels {
    int32_t width = 0;
    int32_t height = 0;
    PixelKind kind = PixelKind::Rgb;
    int bits = 8;          // a sample
    int xResolution = 72;  // dots per inch; 0: none is written
    int yResolution = 72;

    int32_t Planes() const { return FinalImageFormat{.kind = kind}.Planes(); }
    int64_t RowBytes() const { return (int64_t{width} * Planes() * bits + 7) / 8; }
    int64_t Bytes() const { return RowBytes() * height; }
};

// Removes what describes the pixels of the source, and says that the picture stands upright and who
// wrote it when.
void RenewSourceTags(TiffDirectory& tags);
// Uncompressed pixels in one strip that follows the structure.
void SetTiffPixelTags(TiffDirectory& tags, const WrittenPixels& pixels);
// Width and height as Exif has them; main directories say the same in their own tags.
void SetExifSize(TiffDirectory& tags, int32_t width, int32_t height);
void SetResolutionTags(TiffDirectory& tags, int xResolution, int yResolution);
// An empty profile removes the tag.
void SetProfileTag(TiffDirectory& tags, std::span<const uint8_t> profile);

// What Exif asks for, where the source has nothing: its version, and the colour space, which
// follows the profile of the pixels.
void CompleteExifTags(TiffDirectory& tags, std::span<const uint8_t> profile);

// Our own note, in place of the camera's.
void SetMakerNote(TiffDirectory& tags, const TiffNote& note);

// The payload of the Exif segment of a JPEG file. Large tags are left out until it fits into the
// segment; empty when it doesn't.
std::vector<uint8_t> BuildExifSegment(TiffDirectory tags);

}  // namespace qm
