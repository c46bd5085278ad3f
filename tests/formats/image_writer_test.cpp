/*
 * Writes a generated picture through the TIFF and JPEG writers in every combination of mirrors and
 * quarter turns, then reads the file back and compares it with the source. Both tests walk the
 * pixels of the written file and ask SourceOfPixel where each came from, which gives the expected
 * sample without using the writer's own turning. TIFF files must match byte for byte; JPEG loses
 * detail, so there only the average difference is limited.
 */
#include "formats/image_writer.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "base/byte_fields.h"
#include "formats/jpeg_codec.h"
#include "formats/jpeg_markers.h"
#include "formats/picture_files.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "support/finished_picture.h"

namespace qm::test {
namespace {

WriteRequest MakeRequest(const TempFolder& folder, const std::string& name) {
    WriteRequest request;
    request.path = folder.File(name);
    request.turn.temporaryFolder = folder.Path().string();
    request.xResolution = 300;
    request.yResolution = 300;
    return request;
}

// The pixels of a written file, without help of our readers.
std::vector<uint8_t> TiffPixels(const std::string& path) {
    // Fetches a single block at the strip offset, so it relies on the pixels lying in one strip. A
    // file that can't be opened or parsed gives an empty vector, which then fails the comparison
    // with the expected bytes.
    TiffDirectory tags;
    const auto source = OpenFileSource(path);
    if (!source || tags.Read(source) != kTiffDone) return {};
    return source->ReadBlock(static_cast<int64_t>(tags.GetTagNumber(kTagStripOffsets)),
                             static_cast<int64_t>(tags.GetTagNumber(kTagStripByteCounts)));
}

TEST(ImageWriter, WritesTheLetterInAll16OrientationsAsTiff) {
    const TempFolder folder;
    // The sizes aren't square, so swapped sides show up. The line art is 150 pixels wide, or 101
    // when turned, neither a multiple of 8, so its rows end in a partly filled byte.
    for (const FinalImageFormat& format : {FinalImageFormat{90, 70, PixelKind::Rgb, 8},
                                           {61, 140, PixelKind::Rgb, 16},
                                           {45, 30, PixelKind::Cmyk, 8},
                                           {150, 101, PixelKind::Grey, 8},
                                           {150, 101, PixelKind::LineArt, 1}}) {
        for (const OrientationChoice& choice : AllOrientations()) {
            SCOPED_TRACE(testing::Message()
                         << "mirrors " << choice.mirrorH << choice.mirrorV << ", turns "
                         << choice.rotation << ", bits " << format.bits);
            FinishedPicture picture(format);
            WriteRequest request = MakeRequest(folder, "a.tif");
            // The writer gets the reduced orientation while the expected pixels come from the full
            // choice, so this also checks that the reduction keeps the meaning.
            request.turn.orientation = ReduceOrientation(choice);
            // Even the smallest picture here, the line art with 19 * 101 = 1919 bytes, exceeds
            // this budget of 1024 bytes, so turning has to manage without holding a whole picture
            // within it.
            request.turn.memoryBudget = 1 << 10;
            const auto result = CreateImageWriter(WriterKind::Tiff)->Write(picture, request);
            ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;

            // One or three quarter turns exchange the sides; none or two keep them.
            const bool swaps = choice.rotation % 2 != 0;
            const int32_t width = swaps ? format.height : format.width;
            const int32_t height = swaps ? format.width : format.height;
            std::vector<uint8_t> expected;
            for (int32_t y = 0; y < height; ++y) {
                int bits = 0;
                for (int32_t x = 0; x < width; ++x) {
                    // The size given is that of the unturned picture, while x and y count in the
                    // turned one.
                    const POINT from = SourceOfPixel(x, y, {format.width, format.height}, choice);
                    for (int32_t plane = 0; plane < format.Planes(); ++plane) {
                        const int sample = picture.Sample(from.x, from.y, plane);
                        if (format.bits == 16) {
                            AppendField(expected, static_cast<uint16_t>(sample));
                        } else if (format.bits == 8) {
                            expected.push_back(static_cast<uint8_t>(sample));
                        } else {
                            // The leftmost pixel takes the highest bit: x = 10 lands in bit 7 - 2
                            // = 5 of the second byte.
                            bits |= sample << (7 - x % 8);
                            // A byte is complete after its eighth pixel or at the end of the row.
                            // Flushing it at the row's end lets the next row begin with a fresh
                            // byte.
                            if (x % 8 != 7 && x != width - 1) continue;
                            expected.push_back(static_cast<uint8_t>(bits));
                            bits = 0;
                        }
                    }
                }
            }
            EXPECT_EQ(TiffPixels(request.path), expected);
        }
    }
}

// Compares by the mean difference over all samples, as single samples may be well off after lossy
// compression. Sample must suit the depth of the file: uint16_t for pictures of 16 bits, uint8_t
// for those of 8.
template <class Sample>
void ExpectJpegSamples(const std::string& path, const FinishedPicture& picture,
                       const OrientationChoice& choice) {
    int result = 0;
    const auto decoder = OpenJpegDecoder<Sample>(OpenFileSource(path), 0, {}, result);
    ASSERT_TRUE(decoder);
    const FinalImageFormat& format = picture.Format();
    const int32_t width = decoder->Width();
    ASSERT_EQ(width, choice.rotation % 2 != 0 ? format.height : format.width);
    std::vector<Sample> row(static_cast<size_t>(width * format.Planes()));
    // Brings differences of 16-bit samples to the scale of 8 bits, so one limit serves both: a
    // mean of 2560 counts as 10.
    constexpr int kLevel = sizeof(Sample) == 2 ? 256 : 1;
    double sum = 0;
    for (int32_t y = 0; y < decoder->Height(); ++y) {
        ASSERT_EQ(decoder->ReadRow(row), kReadDone);
        for (int32_t x = 0; x < width; ++x) {
            const POINT from = SourceOfPixel(x, y, {format.width, format.height}, choice);
            for (int32_t plane = 0; plane < format.Planes(); ++plane) {
                const int sample = row[static_cast<size_t>(x * format.Planes() + plane)];
                sum += std::abs(sample - picture.Sample(from.x, from.y, plane));
            }
        }
    }
    EXPECT_LT(sum / static_cast<double>(row.size()) / decoder->Height() / kLevel,
              20);  // a mirrored letter: 40
}

TEST(ImageWriter, WritesTheLetterInAll16OrientationsAsJpeg) {
    const TempFolder folder;
    for (const FinalImageFormat& format : {FinalImageFormat{190, 140, PixelKind::Rgb, 8},
                                           {121, 180, PixelKind::Rgb, 16},
                                           {150, 101, PixelKind::Grey, 8},
                                           {150, 101, PixelKind::Grey, 16}}) {
        // Deep pictures need a JPEG library with 12-bit support, so they are left out where it is
        // absent.
        if (format.bits == 16 && !HasJpeg12()) continue;
        for (const OrientationChoice& choice : AllOrientations()) {
            SCOPED_TRACE(testing::Message()
                         << "mirrors " << choice.mirrorH << choice.mirrorV << ", turns "
                         << choice.rotation << ", bits " << format.bits);
            FinishedPicture picture(format);
            WriteRequest request = MakeRequest(folder, "a.jpg");
            request.turn.orientation = ReduceOrientation(choice);
            request.turn.memoryBudget = 1 << 10;
            // A high quality keeps the loss from compression far below the difference that a wrong
            // orientation makes.
            request.jpeg.quality = 95;
            const auto result = CreateImageWriter(WriterKind::Jpeg)->Write(picture, request);
            ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;
            if (format.bits == 16) {
                ExpectJpegSamples<uint16_t>(request.path, picture, choice);
            } else {
                ExpectJpegSamples<uint8_t>(request.path, picture, choice);
            }
        }
    }
}

}  // namespace
}  // namespace qm::test
