/*
 * Writes the samples of a finished image in one of two layouts, which Begin picks by whether the
 * request has a raw note. With a note, a head comes first, then padded 8-bit colour rows, and
 * Finish adds the small picture and writes the head once more over the first. Without a note the
 * samples keep their depth and stand plane after plane within each row. Begin has to run first,
 * since WriteRows and Finish go by the format and the choice it stores.
 */
#include "engine/formats/raw_image_writer.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/output_file.h"
#include "engine/image/oriented_rows.h"

namespace qm {
namespace {

constexpr int32_t kHeadSize = 96;

// Rounds three bytes per pixel up to a multiple of 4: a width of 5 gives 15 + 3 = 18, 18 / 4 = 4
// and so 16 bytes, while a width of 4 stays at 12.
size_t PaddedRowBytes(int32_t width) {
    return (size_t{3} * static_cast<size_t>(width) + 3) / 4 * 4;
}

// Finish writes this over the head from Begin, so both must have the same length whatever the
// values are.
std::vector<uint8_t> BuildHead(SIZE image, const RawImageNote& note, SIZE picture) {
    std::vector<uint8_t> head;
    AppendField(head, kHeadSize);
    AppendField(head, static_cast<uint16_t>(image.cx));
    AppendField(head, static_cast<uint16_t>(image.cy));
    AppendField(head, static_cast<uint32_t>(PaddedRowBytes(image.cx)));
    AppendField(head, static_cast<uint16_t>(picture.cx));
    AppendField(head, static_cast<uint16_t>(picture.cy));
    for (const double side : {note.frame.x, note.frame.y, note.frame.width, note.frame.height})
        AppendField(head, side);
    AppendField(head, note.scaleX);
    AppendField(head, note.scaleY);
    AppendField(head, note.outputResolution);
    AppendField(head, note.inputResolution);
    AppendField(head, int32_t{0});
    AppendField(head, note.qFactor);
    for (const int32_t value : note.development) AppendField(head, value);
    AppendField(head, int32_t{0});
    return head;
}

// Blue, green and red, each row filled up to a multiple of 4 bytes. Of 16-bit samples the high byte
// counts.
std::vector<uint8_t> PadRows(std::span<const uint8_t> samples, int32_t width, int32_t count,
                             int32_t planes, int sampleBytes) {
    // The vector starts out as zeros, so the filling bytes at the row ends need no step of their
    // own.
    std::vector<uint8_t> padded(PaddedRowBytes(width) * static_cast<size_t>(count));
    const auto plane = [&](int i) { return static_cast<size_t>(planes == 1 ? 0 : i); };
    // Starts at the last byte of the first sample, the high one in little-endian order. For 16-bit
    // RGB, plane 2 is then pixel[4], byte 5 of the six.
    const uint8_t* pixel = samples.data() + sampleBytes - 1;
    for (int32_t y = 0; y < count; ++y) {
        uint8_t* out = &padded[PaddedRowBytes(width) * static_cast<size_t>(y)];
        for (int32_t x = 0; x < width; ++x, pixel += planes * sampleBytes) {
            for (const int i : {2, 1, 0})
                *out++ = pixel[plane(i) * static_cast<size_t>(sampleBytes)];
        }
    }
    return padded;
}

}  // namespace

int RawImageWriter::FindObstacle(const FinalImageFormat& format,
                                 const WriteRequest& request) const {
    constexpr int kKindNotPossible = 1633;  // text
    const bool isPlain = format.bits != 1 && format.Planes() <= 3;
    return request.rawNote && !isPlain ? kKindNotPossible : kNoWriteProblem;
}

bool RawImageWriter::Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    m_format = image.Format();
    m_hasHead = request.rawNote.has_value();
    return !m_hasHead ||
           file.Write(BuildHead({m_format.width, m_format.height}, *request.rawNote, {}));
}

bool RawImageWriter::WriteRows(const PackedRows& rows, OutputFile& file) {
    const int32_t planes = m_format.Planes();
    if (m_hasHead)
        return file.Write(
            PadRows(rows.bytes, m_format.width, rows.count, planes, m_format.SampleBytes()));
    if (planes == 1) return file.Write(rows.bytes);

    std::vector<uint8_t> planar(rows.bytes.size());
    const auto split = [&]<class Sample>(const Sample* from, Sample* to) {
        // Planes alternate within each row, not over the whole image, so bands of any height join
        // up in the file.
        CopyRows(InterleavedRows(from, m_format.width, rows.count, planes),
                 PlanarRows(to, m_format.width, rows.count, planes));
    };
    if (m_format.bits == 16) {
        split(reinterpret_cast<const uint16_t*>(rows.bytes.data()),
              reinterpret_cast<uint16_t*>(planar.data()));
    } else {
        split(static_cast<const uint8_t*>(rows.bytes.data()), planar.data());
    }
    // 8-bit RGB has green before red.
    const auto width = static_cast<size_t>(m_format.width);
    for (size_t row = 0; m_format.kind == PixelKind::Rgb && m_format.bits == 8 &&
                         row < static_cast<size_t>(rows.count);
         ++row) {
        // For a width of 4, row 1 starts at 12, and bytes 12 to 15 change places with 16 to 19.
        uint8_t* red = &planar[row * width * 3];
        std::swap_ranges(red, red + width, red + width);
    }
    return file.Write(planar);
}

bool RawImageWriter::Finish(const TurnedRows& image, const WriteRequest& request,
                            OutputFile& file) {
    const ProgressImage::Picture picture = image.Shown();
    if (!m_hasHead || picture.planes == 0) return true;
    // The picture goes to the end first. Only then does the head get its size, which Begin has
    // left at 0.
    return file.Write(
               PadRows(picture.samples, picture.size.cx, picture.size.cy, picture.planes, 1)) &&
           file.WriteAt(
               0, BuildHead({m_format.width, m_format.height}, *request.rawNote, picture.size));
}

}  // namespace qm
