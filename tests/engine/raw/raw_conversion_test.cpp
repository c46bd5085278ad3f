/*
 * Converts made-up DNG files and compares the copies with what can be worked out from the scene.
 * The scene is a grey wave seen by a sensor whose red and blue are weaker than its green, so white
 * balance, black level and cropping can be checked by formula. The tests write it to a folder of
 * their own, convert it to a PSD or draw it into rows of RGB, and read the result back. Others
 * damage the file, stop the work halfway or change single tags, and then look at what is left in
 * the folder. The last group asks what kind a file is, by its name, size and content.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>

#include "engine/base/threads/parallel.h"
#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "engine/raw/parsers/raw_file_parser.h"
#include "raw_copy.h"
#include "support/raw_fixture.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

using test::DngCoding;
using test::DngFile;
using test::RawCopy;

void WriteFile(const std::string& path, const std::vector<uint8_t>& bytes) {
    // A missing file does no harm here: nothing is removed and the next statement makes it.
    std::filesystem::remove(path);  // some file systems wait for the disk when one is overwritten
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
}

// Grey things under a reddish light, as a camera with weak red sees them. The sensor has a dark
// edge around the picture, and rows of an odd length.
constexpr int32_t kBlack = 100;
DngFile MakeGreyPicture() {
    DngFile dng;
    dng.sensor = test::SensorSamples(301, 221);
    // Top, left, bottom and right: 216 rows of 292 pixels. Top and left are even, so the colour
    // pattern falls the same way on the sensor as on the picture.
    dng.area = {2, 4, 218, 296};
    dng.black = kBlack;
    // What a grey gives in red, green and blue. White balance has to divide by these: 1.25 times
    // for red and twice for blue.
    dng.neutral = {0.8, 1, 0.5};
    dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
    for (int32_t r = 0; r < dng.sensor.height; ++r) {
        for (int32_t c = 0; c < dng.sensor.width; ++c) {
            // Grey stays between 400 and 1600, so with black added no sample comes near 4095 and
            // nothing is clipped.
            const double grey = 1000 + 600 * std::sin(r / 30.0) * std::cos(c / 40.0);
            // The pattern begins at the corner of the picture.
            const double seen = dng.neutral[dng.pattern[r % 2 * 2 + c % 2]];
            dng.sensor.At(r, c) = static_cast<uint16_t>(kBlack + std::lround(grey * seen));
        }
    }
    return dng;
}

TEST(RawConversion, MakesTheSameCopyOfADngInEveryForm) {
    const test::TempFolder folder;
    DngFile dng = MakeGreyPicture();
    std::vector<uint8_t> first;
    // Five codings in two byte orders hold the same samples, so the ten copies have to be alike to
    // the byte.
    for (const bool isBigEndian : {false, true}) {
        for (const DngCoding coding :
             {DngCoding::kWords, DngCoding::kPacked12, DngCoding::kJpegStrips,
              DngCoding::kJpegTiles, DngCoding::kJpegTilesInPairs}) {
            SCOPED_TRACE(static_cast<int>(coding));
            SCOPED_TRACE(isBigEndian);
            dng.coding = coding;
            dng.isBigEndian = isBigEndian;
            WriteFile(folder.File("a.dng"), test::MakeDng(dng));
            ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd")));
            const std::vector<uint8_t> copy = *ReadWholeFile(folder.File("a.psd"));
            if (first.empty()) first = copy;
            // The comparison is made inside the check, as a failure would otherwise print the
            // bytes of two pictures.
            EXPECT_TRUE(copy == first);
        }
    }

    const RawCopy copy = test::ReadRawCopy(folder.File("a.psd"));
    // The copy is smaller than the area by a pixel on each side: 292 - 2 and 216 - 2. Its first
    // pixel is therefore row 3, column 5 of the sensor, which is where the offsets in the formula
    // below come from.
    EXPECT_EQ(copy.width, 290);
    EXPECT_EQ(copy.height, 214);
    // White of the sensor comes at 1.25 times the range: 1000 of 3995 steps are 0.3129 of it.
    for (const auto& [r, c] : {std::pair{50, 60}, {100, 200}, {0, 0}, {213, 289}}) {
        const double grey = 1000 + 600 * std::sin((r + 3) / 30.0) * std::cos((c + 5) / 40.0);
        for (int k = 0; k < 3; ++k) {
            // The three channels have to agree, since the scene is grey. A grey of 1000 comes out
            // near 1000 / 3995 * 1.25 * 65536, about 20506.
            EXPECT_NEAR(copy.At(r, c, k), grey / (4095 - kBlack) * 1.25 * 65536, 200)
                << r << " " << c;
        }
    }
    // The result names a camera's picture no longer, so it isn't converted a second time.
    EXPECT_FALSE(IsCameraRawFile(folder.File("a.psd")));
}

TEST(RawConversion, KeepsTheColorsOfTheCameraForItsProfile) {
    const test::TempFolder folder;
    DngFile dng = MakeGreyPicture();
    // A bright part, where green has to be held back.
    for (int32_t r = 0; r < 60; ++r) {
        // The block is white on the sensor in all colours, so a grey balance would lift red and
        // blue there above green.
        for (int32_t c = 0; c < 60; ++c) dng.sensor.At(r, c) = 4095;
    }
    WriteFile(folder.File("a.dng"), test::MakeDng(dng));
    RawConversionOptions options;
    options.keepsCameraColors = true;
    ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd"), options));
    const RawCopy copy = test::ReadRawCopy(folder.File("a.psd"));
    // The copy carries notes for whoever develops it: this byte is set for colours left as the
    // camera saw them, and the next two are the black level, high byte first.
    EXPECT_EQ(copy.reserved[3], 1);
    EXPECT_EQ(copy.reserved[4] << 8 | copy.reserved[5], kBlack);
    // By this part the copy is darker than others, and says so.
    const double held = copy.reserved[2] / 255.0;
    // The scale is kept in 255ths. It has to be below 1, as the bright block forces the picture
    // down, but not so low that the picture is lost.
    EXPECT_GT(held, 0.11);
    EXPECT_LT(held, 1);
    const double grey = 1000 + 600 * std::sin(103 / 30.0) * std::cos(205 / 40.0);
    for (int k = 0; k < 3; ++k) {
        // Without white balance a grey keeps the camera's tint: red is at 0.8 and blue at 0.5 of
        // green.
        const double seen = grey * dng.neutral[k];
        EXPECT_NEAR(copy.At(100, 200, k), seen / (4095 - kBlack) * 1.25 * 65536 * held, 300) << k;
    }
}

TEST(RawConversion, GivesTheSameBytesOnOneThreadAsOnMany) {
    const test::TempFolder folder;
    WriteFile(folder.File("a.dng"), test::MakeDng(MakeGreyPicture()));
    ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("many.psd")));
    // The limit holds until the end of the test, so the conversion with many threads has to come
    // first.
    const ThreadLimit limit(1);
    ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("one.psd")));
    EXPECT_TRUE(*ReadWholeFile(folder.File("many.psd")) == *ReadWholeFile(folder.File("one.psd")));
}

TEST(RawConversion, ShowsItsProgressAndCanBeStopped) {
    const test::TempFolder folder;
    WriteFile(folder.File("a.dng"), test::MakeDng(MakeGreyPicture()));
    std::vector<int> shown;
    RawConversionOptions options;
    // Returning true lets the work go on, and false stops it.
    options.progress = [&](int done, int total) {
        shown.push_back(done * 1000 / total);
        return true;
    };
    ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd"), options));
    // This has to be checked before the second run, whose numbers are added to the same list and
    // begin anew.
    EXPECT_TRUE(std::ranges::is_sorted(shown));
    // Now it knows how long each step takes.
    ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd"), options));
    EXPECT_GT(shown.back(), 950);

    // The list holds two runs, so half of it is about the number of calls in one.
    const size_t calls = shown.size() / 2;
    for (const size_t last : {size_t{0}, calls / 2, calls - 1}) {
        size_t count = 0;
        // The call after the first "last" ones gets false: 0 stops the work at once, calls / 2 in
        // the middle and calls - 1 near the end.
        options.progress = [&](int, int) { return count++ < last; };
        EXPECT_FALSE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("b.psd"), options));
        // The two files are a.dng and a.psd from before. A stopped conversion must leave neither
        // b.psd nor a file it was working on.
        EXPECT_EQ(ListFolder(folder.Path().string()).size(), 2u) << last;
    }
}

TEST(RawConversion, DrawsSmallPicturesInTheMiddle) {
    const test::TempFolder folder;
    WriteFile(folder.File("a.dng"), test::MakeDng(MakeGreyPicture()));
    // The rows are filled with a value to tell afterwards which pixels were drawn.
    std::vector<uint8_t> pixels(60 * 100 * 3, 7);
    ASSERT_TRUE(DecodeRawToRgb8(folder.File("a.dng"), InterleavedRows(pixels.data(), 60, 100, 3)));
    // 290 x 214 covers 60 x 100 as 135 x 100; half of that is beside the rows.
    const double grey =
        1000 + 600 * std::sin((50 * 2.14 + 3) / 30.0) * std::cos(((30 + 37) * 2.14 + 5) / 40.0);
    // Both sides shrink by 214 / 100 = 2.14, and (135 - 60) / 2 = 37 columns are cut off at the
    // left, so column 30 of the rows is column 67 of the small picture. Tones for the screen are
    // the square root of the light.
    const double tone = std::sqrt(grey / (4095 - kBlack) * 1.25) * 255;
    for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(pixels[(50 * 60 + 30) * 3 + k], tone, 4);

    // A target of more than half its size leaves the picture as it is.
    std::vector<uint8_t> large(400 * 300 * 3, 7);
    ASSERT_TRUE(DecodeRawToRgb8(folder.File("a.dng"), InterleavedRows(large.data(), 400, 300, 3)));
    // At its full 290 columns the picture is set in the middle of 400, so it covers columns 55 to
    // 344. The pixels just outside have to keep their old value.
    EXPECT_EQ(large[(150 * 400 + 54) * 3], 7);
    EXPECT_NE(large[(150 * 400 + 55) * 3], 7);
    EXPECT_NE(large[(150 * 400 + 344) * 3], 7);
    EXPECT_EQ(large[(150 * 400 + 345) * 3], 7);
}

TEST(RawConversion, SurvivesDamagedFiles) {
    const test::TempFolder folder;
    DngFile dng = MakeGreyPicture();
    dng.sensor.width = 40;  // only the first rows' samples, which is enough
    dng.sensor.height = 30;
    dng.area = {};
    // The seed is fixed, so the same damage is done in each run and a failure can be repeated.
    std::minstd_rand random(5);
    std::vector<uint8_t> pixels(16 * 12 * 3);
    for (const DngCoding coding :
         {DngCoding::kWords, DngCoding::kPacked12, DngCoding::kJpegStrips}) {
        dng.coding = coding;
        const std::vector<uint8_t> whole = test::MakeDng(dng);
        for (int i = 0; i < 120; ++i) {
            std::vector<uint8_t> bytes = whole;
            // The directories stand at the end: most of the damage is done there.
            for (int k = 0; k < 3; ++k) {
                const size_t place =
                    bytes.size() - 1 - (random() >> 4) % std::min<size_t>(bytes.size(), 700);
                // Three bytes among the last 700 are changed; a file smaller than that may be hit
                // anywhere.
                bytes[place] = static_cast<uint8_t>(random() >> 8);
            }
            // One file in three is cut as well, at a random length that may even be zero.
            if (i % 3 == 0) bytes.resize((random() >> 4) % bytes.size());
            WriteFile(folder.File("a.dng"), bytes);
            // The answer isn't checked, since some damage still leaves a picture that can be
            // drawn. What counts is that the call comes back.
            DecodeRawToRgb8(folder.File("a.dng"), InterleavedRows(pixels.data(), 16, 12, 3));
            if (i % 4 != 0) continue;
            const bool isDone = ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd"));
            // Removing tells whether there was a file, so this checks that a copy exists exactly
            // when the conversion said it was done. It also clears the folder for the next round.
            EXPECT_EQ(std::filesystem::remove(folder.File("a.psd")), isDone);
            ASSERT_EQ(ListFolder(folder.Path().string()).size(), 1u);
        }
    }
}

TEST(RawConversion, RefusesWhatItCannotRead) {
    const test::TempFolder folder;
    const DngFile dng = MakeGreyPicture();
    const std::vector<uint8_t> whole = test::MakeDng(dng);
    // Changes the value of one tag in a fresh copy and tries to convert it, so the changes don't
    // add up.
    const auto convert = [&](uint16_t tag, uint32_t value) {
        std::vector<uint8_t> bytes = whole;
        // The directory stands behind the 8 bytes of the header and the samples, two bytes each,
        // and begins with a count of two bytes. This holds for uncoded samples. The search goes by
        // entries of 12 bytes and relies on the tag being there.
        size_t entry = 8 + dng.sensor.samples.size() * 2 + 2;
        while (*ReadField<uint16_t>(bytes, entry) != tag) entry += 12;
        // The value is at byte 8 of an entry, behind tag, type and count.
        WriteField(std::span(bytes), entry + 8, value);
        WriteFile(folder.File("b.dng"), bytes);
        return ConvertRawFileToPsd(folder.File("b.dng"), folder.File("b.psd"));
    };
    // The width it has already: this shows that the change as such does no damage, so the refusals
    // below come from the values.
    EXPECT_TRUE(convert(256, 301));
    EXPECT_FALSE(convert(256, 60000));  // wider than the file has samples for
    EXPECT_FALSE(convert(257, 65000));
    EXPECT_FALSE(convert(259, 8));              // another compression
    EXPECT_FALSE(convert(33421, 3 | 3 << 16));  // a pattern of three by three
    EXPECT_FALSE(convert(50711, 2));            // every second row is shifted
    // Onto itself.
    WriteFile(folder.File("a.dng"), whole);
    // The source would be lost if the target were opened first, so the same path is refused and
    // the bytes are compared afterwards.
    EXPECT_FALSE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.dng")));
    EXPECT_TRUE(*ReadWholeFile(folder.File("a.dng")) == whole);
}

TEST(RawIdentification, LeavesTiffFilesToTheirReader) {
    const test::TempFolder folder;
    const std::vector<uint8_t> dng = test::MakeDng(MakeGreyPicture());
    // The bytes are the same in all four files; the ending alone makes one camera raw and the
    // others TIFF.
    for (const auto& [name, kind] : {std::pair{"a.DNG", RawFileKind::kCameraRaw},
                                     {"a.tif", RawFileKind::kTiff},
                                     {"a.TIFF", RawFileKind::kTiff},
                                     {"a", RawFileKind::kTiff}}) {
        WriteFile(folder.File(name), dng);
        EXPECT_EQ(IdentifyRawFile(folder.File(name)), kind) << name;
    }
    // Six bytes for a pixel, three channels of 16 bits, and 28 more: 372388 for this picture.
    EXPECT_EQ(GetRawConversionSize(folder.File("a.DNG")), 290 * 214 * 6 + 28);
    EXPECT_EQ(IdentifyRawFile(folder.File("missing.dng")), RawFileKind::kOther);
    EXPECT_EQ(IdentifyRawFile(folder.Path().string()), RawFileKind::kOther);
}

TEST(RawIdentification, LeavesPhotoshopFilesOfTheSizesOfCamerasToTheirReader) {
    struct Case {
        int64_t fileSize;
        uint32_t width, height;
        uint16_t bits, mode;
        bool isRaw;
    };
    const test::TempFolder folder;
    // The first two files are equally long on purpose: 3072 x 2048 pixels of two bytes and 2048 x
    // 2048 of three are both 12582912 bytes, and 68 are added. Size can't tell them apart, so the
    // header's numbers have to: grey with 16 bits is camera raw, RGB with 8 bits is a document.
    for (const Case& c :
         {Case{12582980, 3072, 2048, 16, 1, true}, Case{12582980, 2048, 2048, 8, 3, false},
          Case{62464, 100, 200, 8, 3, false}}) {
        std::vector<uint8_t> header{'8', 'B', 'P', 'S', 0, 1};
        header.resize(68);
        // A PSD header has its numbers high byte first: height at 14, width at 18, bits at 22 and
        // colour mode at 24.
        WriteField(std::span(header), 14, c.height, std::endian::big);
        WriteField(std::span(header), 18, c.width, std::endian::big);
        WriteField(std::span(header), 22, c.bits, std::endian::big);
        WriteField(std::span(header), 24, c.mode, std::endian::big);
        WriteFile(folder.File("a.psd"), header);
        // The file is made longer without writing its samples; the new part reads as zeros.
        std::filesystem::resize_file(folder.File("a.psd"), static_cast<uintmax_t>(c.fileSize));
        EXPECT_EQ(IsCameraRawFile(folder.File("a.psd")), c.isRaw) << c.width;
    }
}

// The Kodak DC20 wrote nothing but samples, and documents can be as long.
TEST(RawIdentification, GoesBySizeOnlyForFilesNamedLikeCameraRaw) {
    const test::TempFolder folder;
    for (const auto& [name, isRaw] : {std::pair{"a.KDC", true}, {"a.doc", false}, {"a", false}}) {
        // The content is one byte repeated, with no mark of a format, so there is nothing but
        // length and name to go by.
        WriteFile(folder.File(name), std::vector<uint8_t>(124928, 60));
        EXPECT_EQ(IsCameraRawFile(folder.File(name)), isRaw) << name;
    }
}

// Sony's first cameras say the white balance in a block of Minolta's.
TEST(RawIdentification, ReadsMinoltaBlocksInOtherFiles) {
    // Eight bytes stand in front, so the parser has to count from the place it is given and not
    // from the file's start.
    std::vector<uint8_t> file(8);
    // The lengths are low byte first: 20 for the whole block, which is 8 for the head of the inner
    // one and 12 for its content.
    for (const char c : std::string_view("\0MRI\x14\0\0\0\0WBG\x0C\0\0\0", 16))
        file.push_back(static_cast<uint8_t>(c));
    // Four bytes of 2, then the words 1, 2, 3 and 4 for red, green, green and blue. The
    // multipliers are kept as red, green, blue and second green, so the last two change places.
    file.insert(file.end(), {2, 2, 2, 2, 1, 0, 2, 0, 3, 0, 4, 0});
    MemoryStream stream(std::move(file));
    stream.SetByteOrder(std::endian::little);
    RawDescription raw;
    RawFileParser parser(stream, raw);
    EXPECT_TRUE(parser.ParseMinolta(8));
    EXPECT_EQ(raw.cameraMultipliers, (std::array<double, 4>{1, 2, 4, 3}));
}

TEST(RawIdentification, TellsHowTheCameraSeesColors) {
    const test::TempFolder folder;
    DngFile dng = MakeGreyPicture();
    dng.tungstenMatrix = {0.7, 0.1, -0.1, -0.5, 1.3, 0.3, -0.1, 0.2, 0.6};
    WriteFile(folder.File("a.dng"), test::MakeDng(dng));
    RawFileIdentity identity;
    ASSERT_EQ(IdentifyRawFile(folder.File("a.dng"), &identity), RawFileKind::kCameraRaw);
    ASSERT_TRUE(identity.daylightMatrix && identity.tungstenMatrix);
    EXPECT_NEAR((*identity.daylightMatrix)[0][0], dng.matrix[0], 1e-4);
    // The matrix goes row by row, so row 1, column 1 is number 4 of the nine.
    EXPECT_NEAR((*identity.tungstenMatrix)[1][1], dng.tungstenMatrix[4], 1e-4);
    // The ratios are the inverse of what a grey gives: 1 / 0.8 = 1.25 for red and 1 / 0.5 = 2 for
    // blue.
    EXPECT_NEAR(identity.raw.redRatio, 1 / dng.neutral[0], 1e-3);
    EXPECT_NEAR(identity.raw.blueRatio, 1 / dng.neutral[2], 1e-3);
    EXPECT_STREQ(identity.raw.model, "Test One");
    // The white of 12 bits is given on a scale of 14: 4095 * 4 = 16380.
    EXPECT_EQ(identity.raw.whiteLevel, 16380u);
}

}  // namespace
}  // namespace qm
