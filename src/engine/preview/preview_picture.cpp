/*
 * Reads the shown part of the current image from its file, scaled to the preview's size, and
 * reworks such pictures in memory. `ReadPreviewPicture` describes the task as an image job, opens
 * the file at about the size that is needed, fits the area to what the reader delivers and gathers
 * the scaled rows block by block. Scaling, filtering and packing then work on the rows alone,
 * without the file.
 */
#include "engine/preview/preview_picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/base/threads/vector_code.h"
#include "engine/formats/image_reader.h"
#include "engine/pipeline/scaled_rows.h"
#include "engine/pipeline/strip_resampler.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"

namespace qm {
namespace {

constexpr int32_t kRowsTogether = 64;

// How long the picture must be along its longer side for the job.
int32_t FindNeededSide(const ImageJob& job) {
    // The larger scale of the two directions counts, so neither has too few pixels. For 600 x 400
    // pixels from an area of 3000 x 2000 in an image of 6000 x 4000 it is 0.2, and the side 1200.
    const ImageInfo& info = job.source.info.info;
    const RECT& area = job.source.area;
    const double scale = std::max(double(job.outputWidth) / (area.right - area.left),
                                  double(job.outputHeight) / (area.bottom - area.top));
    const double side = std::max(info.width, info.height) * scale;
    // The limit keeps the conversion to 32 bits from overflowing.
    return static_cast<int32_t>(std::ceil(std::min(side, 1e9)));
}

// The same area of a picture that is read at another size.
RECT ScaleArea(const RECT& area, SIZE from, SIZE to) {
    const auto place = [](int32_t start, int32_t end, int32_t full, int32_t side, int32_t& first,
                          int32_t& last) {
        const double scale = double(side) / full;
        // The limits leave at least one pixel inside the picture. At a quarter of the size, 100 to
        // 101 rounds to 25 for both ends, and the end is moved to 26.
        first = std::clamp(static_cast<int32_t>(start * scale + 0.5), 0, side - 1);
        last = std::clamp(static_cast<int32_t>(end * scale + 0.5), first + 1, side);
    };
    RECT result;
    place(area.left, area.right, from.cx, to.cx, result.left, result.right);
    place(area.top, area.bottom, from.cy, to.cy, result.top, result.bottom);
    return result;
}

// Whether the file still holds the picture that was opened. Decoders reduce by halves, rounding up.
bool IsPictureOf(const ImageInfo& opened, const ImageInfo& read) {
    // One divisor must fit both sides. A width of 4001 may come as 4001, 2001, 1001 or 501.
    for (int divisor = 1; divisor <= 8; divisor *= 2) {
        if (read.width == (opened.width + divisor - 1) / divisor &&
            read.height == (opened.height + divisor - 1) / divisor) {
            return true;
        }
    }
    return false;
}

ImageJob MakePreviewJob(const DoubleRect& area, SIZE size) {
    FrameSettings frame;
    frame.frameRect = area;
    frame.imageKind = kColorImageKind;
    frame.bitsPerChannel = gCurrentImage.isDeep ? 16 : 8;
    return MakeImageJob(frame, ImagePurpose::Preview, size);
}

template <class Sample>
void ScaleRows(const RowBlock& from, RowBlock& to) {
    StripResampler<Sample> resampler(
        {from.Planes(), from.Width(), from.Count(), to.Width(), to.Count(), true, 0});
    resampler.AddRows(from.As<Sample>());
    resampler.TakeRows(to.As<Sample>());
}

// Red 0x12, green 0x34 and blue 0x56 make 0x00123456, stored as 56 34 12 00; the fourth byte is
// always 0. `to` must not overlap the sources.
QM_WIDE_VECTORS void PackRow(const uint8_t* red, const uint8_t* green, const uint8_t* blue,
                             uint8_t* __restrict to, int32_t count) {
    for (int32_t x = 0; x < count; ++x) {
        const uint32_t pixel = blue[x] | uint32_t{green[x]} << 8 | uint32_t{red[x]} << 16;
        std::memcpy(to + 4 * x, &pixel, 4);
    }
}

}  // namespace

ImageError ReadPreviewPicture(const DoubleRect& area, SIZE size, PreviewPicture& picture,
                              const PreviewRowsRead& rowsRead) {
    if (size.cx < 1 || size.cy < 1) return kImageFileError;
    const ImageJob job = MakePreviewJob(area, size);
    JobPicture source = OpenJobPicture(job, true, FindNeededSide(job));
    if (!source.reader) return source.error;
    RECT sourceArea = job.source.area;
    // The job's area is in pixels of the opened image. Without the reduced image the reader may
    // deliver another size, and the area has to follow it.
    if (!job.source.useReducedImage) {
        const ImageInfo& opened = job.source.info.info;
        if (!IsPictureOf(opened, source.info)) return kImageFileError;
        sourceArea = ScaleArea(sourceArea, {opened.width, opened.height},
                               {source.info.width, source.info.height});
    }

    // The picture is changed only from here on; after earlier errors it keeps what it had.
    picture.area = area;
    // The sample size must be asked before the reader is moved into `rows`.
    picture.rows.Reset(size.cx, size.cy, 3, source.reader->SampleBytes());
    // Bytes of 0xFF are white at 8 and at 16 bits, so rows that are never reached show white.
    std::memset(picture.rows.Data(), 0xFF, picture.rows.RowBytes() * size.cy);
    ScaledRows rows(job, std::move(source.reader), sourceArea, {0, 1, 2});
    RowBlock block;
    int32_t rowsTogether = kRowsTogether;
    for (int32_t row = 0; row < size.cy;) {
        const ImageError error = rows.Read(rowsTogether, block);
        // A block fails as a whole, though its upper rows may be good. It is tried again row by
        // row, and damage in a single row then ends the reading.
        if (error == kReadDamagedPart && rowsTogether > 1) {
            rowsTogether = 1;  // all that lie above the damage
            continue;
        }
        if (error != kNoImageError) return error;
        std::memcpy(picture.rows.Data() + row * block.RowBytes(), block.Data(),
                    block.RowBytes() * block.Count());
        row += block.Count();
        // Rows are stored before they are reported, so the callback may show them at once.
        if (rowsRead && !rowsRead(row - block.Count(), row)) return kImageCancelled;
    }
    return kNoImageError;
}

PreviewPicture ScalePreviewPicture(PreviewPicture picture, SIZE size) {
    // The picture is taken by value, so one that already fits is handed back without scaling.
    if (picture.Width() == size.cx && picture.Height() == size.cy) return picture;
    PreviewPicture scaled;
    scaled.area = picture.area;
    scaled.rows.Reset(size.cx, size.cy, 3, picture.rows.SampleBytes());
    if (picture.IsDeep()) {
        ScaleRows<uint16_t>(picture.rows, scaled.rows);
    } else {
        ScaleRows<uint8_t>(picture.rows, scaled.rows);
    }
    return scaled;
}

void FilterPreviewPicture(PreviewPicture& picture, int filter) {
    // Other numbers fall to the nearest filter, 0 to red.
    const int source = std::clamp(filter, 1, 3) - 1;
    const auto copy = [source](const auto& rows) {
        for (int32_t y = 0; y < rows.count; ++y) {
            for (int plane = 0; plane < 3; ++plane) {
                // The chosen plane stays as it is and overwrites the other two, so the picture is
                // grey but still has three planes.
                if (plane == source) continue;
                std::copy_n(rows.Row(y, source), rows.width, rows.Row(y, plane));
            }
        }
    };
    if (picture.IsDeep()) {
        copy(picture.rows.As<uint16_t>());
    } else {
        copy(picture.rows.As<uint8_t>());
    }
}

void PackPreviewRows(const Rows<const uint8_t>& rows, const Rows<uint8_t>& pixels) {
    // With a step of 0 all three colours read the single plane, which makes grey pixels.
    const ptrdiff_t planeStep = rows.planes > 1 ? rows.planeStep : 0;
    for (int32_t y = 0; y < rows.count; ++y) {
        const uint8_t* const red = rows.Row(y);
        // Blue is the first byte of a pixel in memory.
        PackRow(red, red + planeStep, red + 2 * planeStep, pixels.Row(y) - 2, rows.width);
    }
}

}  // namespace qm
