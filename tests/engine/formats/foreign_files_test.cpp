// Pictures that other programs have written. Rows whose program isn't installed are left out.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/orientation_tag.h"
#include "engine/image/packed_bitmap.h"
#include "picture_files.h"
#include "platform/base/files.h"

namespace qm::test {
namespace {

// One command line and what the reader must make of its output. The row is used only if program is
// installed; file names the output that is opened afterwards. Rows that leave out tolerance must
// match the pattern exactly.
struct ForeignFile {
    const char* program;
    const char* command;
    const char* file;
    int channels;
    int bits;
    int tolerance = 0;  // JPEG changes samples a little
};

// The rows vary byte order, compression, predictor, strips, tiles and the case of the file's
// ending. The raw CMYK file has no header, so its command states the size, which must agree with
// kPatternWidth and kPatternHeight. As 61 by 47 is no multiple of the tile sizes, tiles at the
// edges are only partly filled: with tiles of 16 by 32 there are 4 across, and the last holds 13
// columns. Tiled files here keep their colors in separate planes, while files in strips have them
// interleaved.
constexpr ForeignFile kFiles[] = {
    {"convert", "convert rgb.ppm -compress none a.tif", "a.tif", 3, 8},
    {"convert", "convert grey.pgm -compress none -define tiff:endian=msb a.tif", "a.tif", 1, 8},
    {"convert", "convert rgb.ppm -compress lzw -define tiff:predictor=1 a.TIF", "a.TIF", 3, 8},
    {"convert", "convert rgb.ppm -compress lzw -define tiff:predictor=2 a.tiff", "a.tiff", 3, 8},
    {"convert", "convert rgb.ppm -alpha set -compress none a.tif", "a.tif", 3, 8},
    {"convert", "convert rgb16.ppm -compress none -define tiff:endian=msb a.tif", "a.tif", 3, 16},
    {"convert", "convert rgb16.ppm -compress none -define tiff:endian=lsb a.tif", "a.tif", 3, 16},
    {"convert",
     "convert grey16.pgm -compress lzw -define tiff:predictor=2 -define tiff:endian=msb a.tif",
     "a.tif", 1, 16},
    {"convert", "convert -size 61x47 -depth 8 cmyk:cmyk.raw -compress none a.tif", "a.tif", 4, 8},
    {"tiffcp", "convert rgb.ppm b.tif && tiffcp -c lzw:2 -r 5 -B b.tif a.tif", "a.tif", 3, 8},
    {"tiffcp", "convert rgb.ppm b.tif && tiffcp -c none -r 1 b.tif a.tif", "a.tif", 3, 8},
    {"tiffcp", "convert rgb.ppm b.tif && tiffcp -c none -p separate -t -w 16 -l 32 b.tif a.tif",
     "a.tif", 3, 8},
    {"convert",
     "convert rgb16.ppm -interlace plane -define tiff:tile-geometry=48x16"
     " -define tiff:endian=msb a.tif",
     "a.tif", 3, 16},
    {"vips", "vips tiffsave rgb.ppm a.tif --compression lzw --predictor horizontal", "a.tif", 3, 8},
    {"vips", "vips tiffsave rgb16.ppm a.tif --compression none", "a.tif", 3, 16},
    {"convert", "convert rgb.ppm -compress none a.psd", "a.psd", 3, 8},
    {"convert", "convert rgb.ppm -compress rle a.psd", "a.psd", 3, 8},
    {"convert", "convert grey.pgm -compress rle a.PSD", "a.PSD", 1, 8},
    {"convert", "convert rgb16.ppm -compress none a.psd", "a.psd", 3, 16},
    {"cjpeg", "cjpeg -quality 100 -sample 1x1 -outfile a.jpg rgb.ppm", "a.jpg", 3, 8, 4},
    {"cjpeg", "cjpeg -quality 100 -progressive -outfile a.jpeg rgb.ppm", "a.jpeg", 3, 8, 6},
    {"cjpeg", "cjpeg -quality 100 -restart 1 -outfile a.jpe rgb.ppm", "a.jpe", 3, 8, 6},
    {"cjpeg", "cjpeg -quality 100 -grayscale -outfile a.jpg grey.pgm", "a.jpg", 1, 8, 2},
    {"vips", "vips jpegsave rgb.ppm a.jpg -Q 100 --optimize-coding", "a.jpg", 3, 8, 4},
};

TEST(ForeignFiles, HaveTheRightPixelsAndSize) {
    for (const ForeignFile& file : kFiles) {
        // The tiffcp commands call convert first, so one program alone wouldn't do. A row left out
        // here doesn't mark the test as skipped.
        if (!IsInstalled(file.program) || !IsInstalled("convert")) continue;
        SCOPED_TRACE(file.command);
        const PictureFolder folder;
        ASSERT_TRUE(folder.Run(file.command));
        const auto reader = OpenImageFile(folder.File(file.file));
        ASSERT_TRUE(reader && reader->IsOpen());
        reader->SetColors(PlainColors());
        ImageFileInfo info;
        // CMYK must be refused until the caller allows it, and the same reader must then succeed.
        // No row has both 4 channels and 16 bits, so each refusal has a single cause.
        if (file.channels == 4) {
            EXPECT_EQ(reader->ReadImageInfo(&info), kReadBadColorModel);
            reader->AllowCmyk();
        }
        if (file.bits == 16) {
            EXPECT_EQ(reader->ReadImageInfo(&info), kReadBadDepth);
            reader->AllowDeepSamples();
            // Without this the rows would come with 8 bits and couldn't be compared with
            // DeepPatternSample.
            reader->SetOutputBits(16);
        }
        ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
        EXPECT_EQ(info.info.width, kPatternWidth);
        EXPECT_EQ(info.info.height, kPatternHeight);
        EXPECT_EQ(info.info.channels, file.channels);
        EXPECT_EQ(info.info.bitsPerSample, file.bits);

        ImageError result = kNoImageError;
        const auto samples = ReadAllSamples(*reader, info.info, result);
        ASSERT_EQ(result, kNoImageError);
        // Keeps only the largest difference, so a bad file gives one message and not up to 61 * 47
        // * 3 = 8601.
        int worst = 0;
        for (int channel = 0; channel < file.channels; ++channel) {
            for (int32_t y = 0; y < kPatternHeight; ++y) {
                for (int32_t x = 0; x < kPatternWidth; ++x) {
                    const int expected = file.bits == 16 ? DeepPatternSample(x, y, channel)
                                                         : PatternSample(x, y, channel);
                    // Each channel is a plane of its own, stored row by row: x = 2, y = 1 is at 1
                    // * 61 + 2 = 63.
                    const int sample = samples[channel][y * kPatternWidth + x];
                    worst = std::max(worst, std::abs(sample - expected));
                }
            }
        }
        EXPECT_LE(worst, file.tolerance);
    }
}

// Each file is sound for its writer or plainly of another format, and the reader must name the
// reason, not just fail. Two rows mirror the layouts accepted above: tiles with interleaved colors
// and strips with separate planes both end in kReadBadPlanes. The command with floating point ends
// in test -s, so its status tells whether a.tif has content, even if convert itself reported an
// error.
TEST(ForeignFiles, AreRefusedForTheRightReason) {
    struct Refused {
        const char* command;
        const char* file;
        ImageError result;
    };
    for (const Refused& file : {
             Refused{"convert grey.pgm -threshold 50% -type bilevel -depth 1 a.tif", "a.tif",
                     kReadBadDepth},
             Refused{"convert rgb.ppm -compress zip a.tif", "a.tif", kReadBadCompression},
             Refused{"convert rgb.ppm -colors 16 -type palette a.tif", "a.tif", kReadBadColorModel},
             Refused{"vips tiffsave rgb.ppm a.tif --tile --tile-width 16 --tile-height 16", "a.tif",
                     kReadBadPlanes},
             Refused{"convert rgb.ppm b.tif && tiffcp -p separate b.tif a.tif", "a.tif",
                     kReadBadPlanes},
             Refused{"convert rgb.ppm -define quantum:format=floating-point -depth 16 a.tif; test "
                     "-s a.tif",
                     "a.tif", kReadBadDepth},
             Refused{"convert rgb.ppm -define tiff:fill-order=lsb a.tif", "a.tif",
                     kReadBadCompression},
             Refused{"convert rgb.ppm -colorspace CMYK a.jpg", "a.jpg", kReadBadColorModel},
             Refused{"convert rgb.ppm -colorspace CMYK a.psd", "a.psd", kReadBadColorModel},
             Refused{"convert rgb.ppm tiff64:a.tif", "a.tif", kReadBigTiff},
             Refused{"cp rgb.ppm a.tif", "a.tif", kReadBadData},
             Refused{"cp rgb.ppm a.jpg", "a.jpg", kReadBadData},
         }) {
        // Unlike the continue of the test above, this leaves the whole test at the first row.
        if (!IsInstalled("convert") || !IsInstalled("vips")) GTEST_SKIP();
        SCOPED_TRACE(file.command);
        const PictureFolder folder;
        ASSERT_TRUE(folder.Run(file.command));
        const auto reader = OpenImageFile(folder.File(file.file));
        // Even a PPM named a.tif or a.jpg gets an open reader. The refusal has to come from
        // ReadImageInfo.
        ASSERT_TRUE(reader && reader->IsOpen());
        // Takes away the plain refusal of 16 bits, so the floating point row must fail for its
        // sample format. CMYK stays forbidden, which the two CMYK rows need.
        reader->AllowDeepSamples();
        EXPECT_EQ(reader->ReadImageInfo(nullptr), file.result);
    }
}

// Keeps all bytes, including the zero that ends ASCII tags, so expected strings must contain it. A
// missing tag reads as "none" in the failure message.
std::string Text(const std::optional<TagValue>& value) {
    return value ? std::string(value->data.begin(), value->data.end()) : "none";
}

// Writes tags, a profile and a resolution with exiftool, then reads them back from a TIFF and a
// JPEG. Later steps rewrite the same file, so their order matters: each checks what the command
// before it left.
TEST(ForeignFiles, BringTheirTagsProfileAndResolution) {
    if (!IsInstalled("convert") || !IsInstalled("exiftool")) GTEST_SKIP();
    const PictureFolder folder;
    ASSERT_TRUE(folder.Run("convert -size 60x46 xc:red thumb.jpg"));
    for (const std::string file : {"a.tif", "a.jpg"}) {
        SCOPED_TRACE(file);
        // Any bytes can stand for the profile here; more than one JPEG segment holds.
        ASSERT_TRUE(folder.Run(
            "convert rgb.ppm -density 300 -units PixelsPerInch -compress none " + file +
            " && P=$(ls /usr/share/color/icc/*.icc /usr/share/color/icc/*/*.icc | head -1)"
            " && cp \"$P\" profile.icc && exiftool -overwrite_original -Make=Maker"
            " -Orientation#=6 -ExposureTime=1/125 -GPSLatitude=48.5 -GPSLatitudeRef=N"
            " -ColorSpace#=1 '-ICC_Profile<=profile.icc' " +
            file));
        const auto reader = OpenImageFile(folder.File(file));
        reader->SetColors(PlainColors());
        ImageFileInfo info;
        ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
        EXPECT_EQ(info.info.xResolution, 300u);
        EXPECT_EQ(info.info.yResolution, 300u);
        EXPECT_EQ(reader->CopyEmbeddedProfile(), ReadWholeFile(folder.File("profile.icc")));
        // The length of 6 is needed, as a string made from the literal alone would end before the
        // zero.
        EXPECT_EQ(Text(reader->GetTag(kTagMake)), std::string("Maker\0", 6));
        // The comparison is exact: 1 and 125 are stored as whole numbers, and their quotient as
        // doubles is the same on both sides.
        EXPECT_EQ(reader->LoadTags().GetTagNumber(33434), 1 / 125.0);

        // Asks for tags of the main, Exif and GPS directories in one call, and each answer arrives
        // in the value of its request.
        ImageTagRequest requests[4];
        requests[0].group = kTagOrientation;
        requests[1] = {kTagExifIfd, 33434, {}};
        requests[2] = {kTagGpsIfd, 1, {}};
        requests[3] = {kTagExifIfd, kTagMake, {}};  // found in the main directory
        reader->GetTags(requests);
        EXPECT_EQ(ReadField<uint16_t>(requests[0].value.data, 0), 6);
        // A rational holds two 32-bit numbers, so the denominator of 1/125 starts at byte 4.
        EXPECT_EQ(ReadField<uint32_t>(requests[1].value.data, 4), 125u);
        EXPECT_EQ(Text(requests[2].value), std::string("N\0", 2));
        EXPECT_EQ(Text(requests[3].value), std::string("Maker\0", 6));

        // Converted from centimetres, and in a JPEG file beside a head that knows no resolution.
        ASSERT_TRUE(
            folder.Run("exiftool -overwrite_original -JFIF:ResolutionUnit#=0"
                       " -JFIF:XResolution=1 -IFD0:XResolution=299.999"
                       " -IFD0:YResolution=299.999 -IFD0:ResolutionUnit#=2 " +
                       file));
        // The file has changed since the first reader opened it, so a new one is needed. 299.999
        // must be rounded to 300; cutting off the fraction would give 299.
        ASSERT_EQ(OpenImageFile(folder.File(file))->ReadImageInfo(&info), kNoImageError);
        EXPECT_EQ(info.info.xResolution, 300u);

        ASSERT_TRUE(
            folder.Run("exiftool -overwrite_original -JFIF:all= -XResolution=1"
                       " -YResolution=1 -IFD0:ResolutionUnit#=1 " +
                       file));
        // Unit 1 means that the numbers are only a ratio, so the 1 must not be taken as one pixel
        // per inch. Without the JFIF head, the JPEG has only IFD0 to answer from.
        ASSERT_EQ(OpenImageFile(folder.File(file))->ReadImageInfo(&info), kNoImageError);
        EXPECT_EQ(info.info.xResolution, 72u) << "noted as unknown";

        EXPECT_TRUE(ResetFileOrientationTag(folder.File(file)));
        // exiftool reads the tag back, so an error shared by the project's own reading and writing
        // would still show. It was 6 before the reset.
        EXPECT_TRUE(folder.Run("test \"$(exiftool -s3 -n -Orientation " + file + ")\" = 1"));
    }
}

// Walks through a JPEG without a thumbnail, then with one that is large enough, then with the same
// one when it is too small for the target.
TEST(ForeignFiles, ShowTheThumbnailThatTheyCarry) {
    if (!IsInstalled("convert") || !IsInstalled("exiftool")) GTEST_SKIP();
    const PictureFolder folder;
    ASSERT_TRUE(folder.Run("convert -size 60x46 xc:red thumb.jpg && convert rgb.ppm a.jpg"));
    // Opens the file anew on each call, since exiftool rewrites it between them. Gives the color
    // in the middle of the target, or nothing if DrawPreview declined. The check inside is an
    // EXPECT because an ASSERT can't be used in a function that returns a value.
    const auto draw = [&](int32_t size, PreviewMode mode) -> std::optional<COLORREF> {
        const auto reader = OpenImageFile(folder.File("a.jpg"));
        reader->SetColors(PlainColors());
        EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
        PackedDib target = CreateDib({size, size});
        if (!reader->DrawPreview(target, mode)) return std::nullopt;
        return AverageDibColor(target, size / 2, size / 2, 0);
    };
    EXPECT_FALSE(draw(30, PreviewMode::kEmbeddedOnly));
    ASSERT_TRUE(folder.Run("exiftool -overwrite_original '-ThumbnailImage<=thumb.jpg' a.jpg"));
    const auto thumbnail = draw(30, PreviewMode::kEmbeddedOnly);
    ASSERT_TRUE(thumbnail);
    // The thumbnail is plain red, and JPEG shifts that only slightly, so the limits stay close to
    // 255, 0 and 0.
    EXPECT_GT(GetRValue(*thumbnail), 250);
    EXPECT_LT(GetGValue(*thumbnail), 5);
    EXPECT_LT(GetBValue(*thumbnail), 5);
    // Too small: the picture itself is drawn instead.
    EXPECT_FALSE(draw(61, PreviewMode::kEmbeddedOnly));
    const auto picture = draw(61, PreviewMode::kBest);
    ASSERT_TRUE(picture);
    // The middle of the 61 by 47 picture is x = 30, y = 23, and it lands in the middle of the
    // square target. The allowance of 12 covers the JPEG loss and the scaling.
    EXPECT_NEAR(GetRValue(*picture), PatternSample(30, 23, 0), 12);
    EXPECT_NEAR(GetGValue(*picture), PatternSample(30, 23, 1), 12);
    EXPECT_NEAR(GetBValue(*picture), PatternSample(30, 23, 2), 12);
}

}  // namespace
}  // namespace qm::test
