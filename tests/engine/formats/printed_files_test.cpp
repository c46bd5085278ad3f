// EPS, DCS and PDF files, judged by the programs that print them.
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/image_writer.h"
#include "engine/formats/output_file.h"
#include "picture_files.h"
#include "platform/base/files.h"
#include "support/data_home.h"
#include "support/decimal_commas.h"
#include "support/finished_picture.h"

namespace qm::test {
namespace {

// Two pixels for each point of 1/72 inch. Render passes the same number to Ghostscript, so the two
// must change together, or drawn pixels no longer match those of the picture.
constexpr int kResolution = 144;

// True only if the shell reports exit code 0, so a tool that can't be started counts as a failure
// like one that complains.
bool RunTool(const std::string& command) { return std::system(command.c_str()) == 0; }

// Within single quotes the shell takes blanks, parentheses and line breaks literally, which the
// odd file name in the first EPS test needs.
std::string Quoted(const std::string& path) { return "'" + path + "'"; }

// Temporary files go to the same folder as the result, so a test that counts the files there also
// notices leftovers.
WriteRequest MakeRequest(const TempFolder& folder, const std::string& name) {
    WriteRequest request;
    request.path = folder.File(name);
    request.turn.temporaryFolder = folder.Path().string();
    request.xResolution = request.yResolution = kResolution;
    return request;
}

// What Ghostscript draws at the resolution of the picture, pixel by pixel.
std::vector<uint8_t> Render(const std::string& path, const std::string& device, size_t size) {
    // The output has a fixed name of its own because Ghostscript treats a percent sign in
    // -sOutputFile as a page number pattern, and the input's name may contain one.
    const std::string out = SplitPath(path).folder + "rendered";
    // EPSCrop makes the page as large as the bounding box, so that at 144 dpi the drawing has
    // exactly the pixels of the picture. A failed run gives an empty result, which no comparison
    // with real samples accepts.
    if (!RunTool("gs -q -dSAFER -dBATCH -dNOPAUSE -dEPSCrop -dUseFastColor -r144 -sDEVICE=" +
                 device + " -sOutputFile=" + Quoted(out) + " " + Quoted(path)))
        return {};
    // Instead of parsing the head, only the last `size` bytes are kept. Output that is too short
    // is returned as it is, and the caller then sees the wrong size.
    std::vector<uint8_t> bytes = ReadWholeFile(out).value_or(std::vector<uint8_t>());
    // Behind a short head.
    return bytes.size() < size
               ? bytes
               : std::vector<uint8_t>(bytes.end() - std::ptrdiff_t(size), bytes.end());
}

// Goes row by row and pixel by pixel with the planes of a pixel side by side, the order in which
// Ghostscript's raw devices write them. One plane alone gives what a grey device should draw.
std::vector<uint8_t> Samples(const FinishedPicture& picture, int firstPlane, int planes) {
    std::vector<uint8_t> samples;
    for (int32_t y = 0; y < picture.Format().height; ++y) {
        for (int32_t x = 0; x < picture.Format().width; ++x) {
            for (int plane = firstPlane; plane < firstPlane + planes; ++plane)
                samples.push_back(static_cast<uint8_t>(picture.Sample(x, y, plane)));
        }
    }
    return samples;
}

// Two 8-bit samples differ by at most 255, so 1000 stands for different sizes and fails every
// limit used here.
int LargestDifference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    if (a.size() != b.size()) return 1000;
    int largest = 0;
    for (size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

class PrintedFiles : public testing::Test {
 protected:
    // A skip in SetUp keeps the body of the test from running, so the tests of this fixture can
    // rely on Ghostscript.
    void SetUp() override {
        if (!IsInstalled("gs")) GTEST_SKIP() << "Ghostscript isn't installed";
    }
    WriteResult Write(FinishedRows& picture, const WriteRequest& request, WriterKind kind) {
        return CreateImageWriter(kind)->Write(picture, request);
    }
    const TempFolder folder;
};

TEST_F(PrintedFiles, EpsShowsTheSamplesOfThePicture) {
    struct Case {
        PixelKind kind;
        const char* device;
    };
    // Each device has the channels of its picture, so samples can be compared without a conversion
    // of colours: one for grey, three for RGB and four for CMYK.
    for (const Case& c : {Case{PixelKind::Grey, "pgmraw"},
                          {PixelKind::Rgb, "ppmraw"},
                          {PixelKind::Cmyk, "pamcmyk32"}}) {
        FinishedPicture picture({90, 71, c.kind, 8});
        // Parentheses delimit strings in PostScript, a percent sign starts a comment and a line
        // break ends it. A writer that copied this name into the file without care would break the
        // program.
        const WriteRequest request = MakeRequest(folder, "a (b)\n%c.eps");
        ASSERT_EQ(Write(picture, request, WriterKind::Eps).problem, "");
        const std::vector<uint8_t> expected = Samples(picture, 0, picture.Format().Planes());
        EXPECT_LE(LargestDifference(Render(request.path, c.device, expected.size()), expected), 1)
            << c.device;
    }
}

// Printers of one colour get the grey version.
TEST_F(PrintedFiles, EpsOfInksHasAGreyVersion) {
    FinishedPicture picture({90, 71, PixelKind::Cmyk, 8});
    const WriteRequest request = MakeRequest(folder, "a.eps");
    ASSERT_EQ(Write(picture, request, WriterKind::Eps).problem, "");
    std::vector<uint8_t> expected;
    const std::vector<uint8_t> inks = Samples(picture, 0, 4);
    // Cyan weighs a quarter, magenta a half, yellow and black an eighth each. Black alone at 255
    // gives 255 - 31 = 224, and all four inks at 255 give 255 - 63 - 127 - 31 - 31 = 3.
    for (size_t i = 0; i < inks.size(); i += 4) {
        expected.push_back(static_cast<uint8_t>(255 - inks[i] / 4 - inks[i + 1] / 2 -
                                                inks[i + 2] / 8 - inks[i + 3] / 8));
    }
    EXPECT_LE(LargestDifference(Render(request.path, "pgmraw", expected.size()), expected), 1);
}

TEST_F(PrintedFiles, EpsOfLabHasItsColors) {
    // One colour in each row: L, a and b in 8 bits, and what sRGB has for it.
    class Patches : public FinishedPicture {
     public:
        Patches() : FinishedPicture({8, 3, PixelKind::Lab, 8}) {}
        std::string Read(int32_t count, RowBlock& rows) override {
            // L runs from 0 to 255 for 0 to 100, and a and b are shifted by 128. The first row is
            // thus about L 54, a 80, b 67, the red of sRGB; the others are a middle grey and
            // white.
            constexpr uint8_t kColors[3][3] = {{137, 208, 195}, {128, 128, 128}, {255, 128, 128}};
            // The base class still does the reading and keeps its count of rows; only the samples
            // are replaced. `y` counts within the block, so the colours fit their rows when all
            // three rows come in one call.
            const std::string problem = FinishedPicture::Read(count, rows);
            for (int32_t y = 0; y < rows.Count(); ++y) {
                for (int32_t x = 0; x < 8; ++x) {
                    for (int plane = 0; plane < 3; ++plane)
                        rows.As<uint8_t>().At(x, y, plane) = kColors[y][plane];
                }
            }
            return problem;
        }
    } picture;
    const WriteRequest request = MakeRequest(folder, "lab.eps");
    ASSERT_EQ(Write(picture, request, WriterKind::Eps).problem, "");
    const std::vector<uint8_t> drawn = Render(request.path, "ppmraw", 8 * 3 * 3);
    ASSERT_EQ(drawn.size(), 72u);
    // Colours are converted on the way from Lab to RGB, hence a tolerance of 16 instead of 1. A
    // row has 8 * 3 = 24 bytes, and its first pixel stands for all.
    constexpr int kExpected[3][3] = {{255, 0, 0}, {119, 119, 119}, {255, 255, 255}};
    for (int y = 0; y < 3; ++y) {
        for (int plane = 0; plane < 3; ++plane)
            EXPECT_NEAR(drawn[y * 24 + plane], kExpected[y][plane], 16) << y;
    }
}

// The part of a text behind a mark, up to a blank or the end of its line.
std::string WordAfter(const std::string& text, const std::string& mark) {
    // Empty if the mark is missing. If neither blank nor line end follows, the count becomes huge
    // and substr stops at the end of the text.
    const size_t start = text.find(mark);
    if (start == std::string::npos) return {};
    const size_t first = start + mark.size();
    return text.substr(first, text.find_first_of(" \r\n", first) - first);
}

TEST_F(PrintedFiles, EveryPlateOfADcsFileShowsItsInk) {
    // In the order of the planes, since the index of the ink also picks the plane to compare with.
    const std::string inks[] = {"Cyan", "Magenta", "Yellow", "Black"};
    // Without plate paths all plates lie in the main file; with them, each plate has a file of its
    // own, in the order C, M, Y, K.
    for (const bool isMultiFile : {false, true}) {
        FinishedPicture picture({90, 71, PixelKind::Cmyk, 8});
        WriteRequest request = MakeRequest(folder, "dcs.eps");
        request.isDcs = true;
        for (const char ink : {'C', 'M', 'Y', 'K'}) {
            if (isMultiFile)
                request.platePaths.push_back(folder.File(std::string("dcs") + ink + ".eps"));
        }
        ASSERT_EQ(Write(picture, request, WriterKind::Eps).problem, "");
        const std::vector<uint8_t> bytes = ReadWholeFile(request.path).value();
        const std::string text(bytes.begin(), bytes.end());
        for (int ink = 0; ink < 4; ++ink) {
            std::string plate = folder.File("plate.eps");
            // Behind this beginning stands either "Local " and a file name, or "#", the offset of
            // the plate in the main file, a blank and its size.
            const std::string line = "%%PlateFile: (" + inks[ink] + ") EPS ";
            if (isMultiFile) {
                plate = folder.File(WordAfter(text, line + "Local "));
            } else {
                // The size is the word behind the offset, so the offset becomes part of the mark:
                // for "#1200 3400" the first search gives 1200, and the search for "#1200 " gives
                // 3400. If the line is missing, stoul throws and the test fails.
                const size_t start = std::stoul(WordAfter(text, line + "#"));
                const size_t size =
                    std::stoul(WordAfter(text, line + "#" + WordAfter(text, line + "#") + " "));
                ASSERT_TRUE(SaveFileAtomically(plate, text.substr(start, size)));
            }
            // A plate is drawn in grey, where full ink is black: a sample of 255 must come out as
            // 0.
            std::vector<uint8_t> expected = Samples(picture, ink, 1);
            for (uint8_t& sample : expected) sample = static_cast<uint8_t>(255 - sample);
            EXPECT_LE(LargestDifference(Render(plate, "pgmraw", expected.size()), expected), 1)
                << inks[ink] << isMultiFile;
        }
    }
}

TEST_F(PrintedFiles, TheHeadLeadsToThePreviewAndThePostScript) {
    FinishedPicture picture({900, 700, PixelKind::Cmyk, 8});
    const WriteRequest request = MakeRequest(folder, "a.eps");
    ASSERT_EQ(Write(picture, request, WriterKind::Eps).problem, "");
    const std::vector<uint8_t> bytes = ReadWholeFile(request.path).value();
    const auto field = [&](size_t offset) { return ReadField<uint32_t>(bytes, offset).value(); };
    // The head has the start and length of the PostScript at 4 and 8, and those of the TIFF
    // preview at 20 and 24. This sum shows that the PostScript is the last part and reaches
    // exactly to the end.
    EXPECT_EQ(field(4) + field(8), bytes.size());
    const std::string text(bytes.begin() + field(4), bytes.end());
    EXPECT_TRUE(text.starts_with("%!PS-Adobe-3.0 EPSF-3.0\n"));
    // 900 pixels at 144 dpi are 450 points.
    EXPECT_EQ(WordAfter(text, "%%HiResBoundingBox: 0.0000 0.0000 "), "450.0000");

    const std::vector<uint8_t> preview(bytes.begin() + field(20),
                                       bytes.begin() + field(20) + field(24));
    // The preview is a complete TIFF file, so once cut out it can be opened like any other.
    ASSERT_TRUE(SaveFileAtomically(folder.File("preview.tif"), preview));
    const auto reader = OpenImageFile(folder.File("preview.tif"));
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    // Reduced to 512 columns; 700 * 512 / 900 leaves 398 rows.
    EXPECT_EQ(info.info.width, 512);
    EXPECT_EQ(info.info.height, 398);
}

TEST(DcsFiles, LeaveAllOldFilesWhenOnePlateFails) {
    const TempFolder folder;
    WriteRequest request = MakeRequest(folder, "a.eps");
    request.isDcs = true;
    // The folder of the third plate doesn't exist, so the writer fails after two plates that it
    // could have written.
    for (const char* name : {"aC.eps", "aM.eps", "missing/aY.eps", "aK.eps"})
        request.platePaths.push_back(folder.File(name));
    ASSERT_TRUE(SaveFileAtomically(folder.File("aC.eps"), "old"));
    FinishedPicture picture({90, 71, PixelKind::Cmyk, 8});
    const WriteResult result = CreateImageWriter(WriterKind::Eps)->Write(picture, request);
    EXPECT_EQ(result.outcome, WriteResult::kFailed);
    EXPECT_NE(result.problem, "");
    // Only the old aC.eps may remain, with its 3 bytes: no main file, no other plate and nothing
    // temporary.
    EXPECT_EQ(ListFolder(folder.Path().string()).size(), 1u);
    EXPECT_EQ(ReadWholeFile(folder.File("aC.eps"))->size(), 3u);
}

TEST(PdfFiles, HoldThePictureInItsTrueSize) {
    if (!IsInstalled("pdfimages") || !IsInstalled("qpdf"))
        GTEST_SKIP() << "poppler-utils or qpdf isn't installed";
    const DecimalCommas commas;  // of a host; the file has points
    const TempFolder folder;
    for (const PixelKind kind : {PixelKind::Grey, PixelKind::Rgb}) {
        FinishedPicture picture({901, 710, kind, 8});
        const WriteRequest request = MakeRequest(folder, "a.pdf");
        ASSERT_EQ(CreateImageWriter(WriterKind::Pdf)->Write(picture, request).problem, "");
        const std::string path = Quoted(request.path);
        // Serves twice: as the file that takes the tools' text, and as the prefix from which
        // pdfimages makes out-000.ppm.
        const std::string out = Quoted(folder.File("out"));
        EXPECT_TRUE(RunTool("qpdf --check " + path + " >" + out + " 2>&1"));
        ASSERT_TRUE(RunTool("pdfinfo " + path + " >" + out));
        const std::vector<uint8_t> text = ReadWholeFile(folder.File("out")).value();
        // At two pixels per point, 901 x 710 pixels are 450.5 x 355 points; the odd width brings
        // in a decimal sign, which must be a point whatever the locale.
        EXPECT_NE(std::string(text.begin(), text.end()).find("450.5 x 355 pts"), std::string::npos);
        ASSERT_TRUE(RunTool("pdfimages " + path + " " + out));
        std::vector<uint8_t> expected;
        for (const uint8_t sample : Samples(picture, 0, picture.Format().Planes()))
            expected.insert(expected.end(), kind == PixelKind::Grey ? 3 : 1, sample);
        // Grey pictures come out in three equal channels.
        std::vector<uint8_t> image =
            ReadWholeFile(folder.File("out-000.ppm")).value_or(std::vector<uint8_t>());
        // The file must be longer than its samples, as it has a head; without this check the line
        // below could step back beyond the start of the buffer.
        ASSERT_GT(image.size(), expected.size());
        image.erase(image.begin(), image.end() - std::ptrdiff_t(expected.size()));
        EXPECT_EQ(image, expected);
    }
}

TEST(RawImages, HaveTheirHeadAndTheirSmallPicture) {
    const TempFolder folder;
    WriteRequest request = MakeRequest(folder, "a.raw");
    request.turn.orientation = ReduceOrientation({false, false, 1});
    request.rawNote.emplace();
    FinishedPicture picture({70, 101, PixelKind::Rgb, 8});
    ASSERT_EQ(CreateImageWriter(WriterKind::Raw)->Write(picture, request).problem, "");
    const std::vector<uint8_t> bytes = ReadWholeFile(request.path).value();
    // A quarter turn makes 101 columns and 70 rows of the 70 x 101 picture. A row of 101 * 3 = 303
    // bytes is padded to 304, a multiple of 4.
    EXPECT_EQ(ReadField<uint16_t>(bytes, 4), 101);  // columns, turned
    EXPECT_EQ(ReadField<uint32_t>(bytes, 8), 304u);
    const int width = ReadField<uint16_t>(bytes, 12).value();
    const int height = ReadField<uint16_t>(bytes, 14).value();
    // Head of 96 bytes, the 70 padded rows, then the small picture, whose rows are padded to
    // multiples of 4 as well.
    EXPECT_EQ(bytes.size(), size_t(96 + 304 * 70 + (width * 3 + 3) / 4 * 4 * height));
    // The first pixel stored is the lower left corner of the unturned picture, with blue first and
    // red last.
    EXPECT_EQ(bytes[96], picture.Sample(0, 100, 2));
    EXPECT_EQ(bytes[98], picture.Sample(0, 100, 0));

    // Without the note neither head nor small picture is written, only the samples. The first row
    // holds 70 green, then 70 red, then 70 blue samples instead of whole pixels.
    request.rawNote.reset();
    request.turn.orientation = {};
    FinishedPicture plain({70, 101, PixelKind::Rgb, 8});
    ASSERT_EQ(CreateImageWriter(WriterKind::Raw)->Write(plain, request).problem, "");
    const std::vector<uint8_t> samples = ReadWholeFile(request.path).value();
    ASSERT_EQ(samples.size(), 70u * 101 * 3);
    EXPECT_EQ(samples[0], plain.Sample(0, 0, 1));
    EXPECT_EQ(samples[70], plain.Sample(0, 0, 0));
    EXPECT_EQ(samples[140], plain.Sample(0, 0, 2));
}

}  // namespace
}  // namespace qm::test
