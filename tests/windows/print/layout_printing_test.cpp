/*
 * Prints small layouts of made-up pictures and looks at what reaches the paper, either in a PDF
 * that outside programs read back or in the samples that ReadPrintedPicture hands over.
 * WriteQuarters makes a picture of four known colours, and IsNear compares them with what comes
 * out. Answers for dialogs and alerts have to be laid down before the printing call, which asks
 * for them while it runs. Tests whose programs or profiles aren't installed skip themselves, and
 * the last one needs a real print queue.
 */
#include "windows/print/layout_printing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <sstream>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/simple_tiff.h"
#include "engine/layout/printed_picture.h"
#include "engine/proof/soft_proof.h"
#include "engine/session/lent_session.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/pdf_pages.h"
#include "support/small_files.h"
#include "support/tiff_fixture.h"
#include "windows/print/contact_sheet.h"
#include "windows/print/printer_settings.h"

namespace qm {
namespace {

// Written as 0xRRGGBB. ColorsReachThePaperAsTheFileMeansThem gives the same four colours to
// transicc as decimal numbers, 200 30 30 for kRed, so both places have to change together.
constexpr uint32_t kRed = 0xC81E1E, kGreen = 0x1EA01E, kBlue = 0x1E1EC8, kYellow = 0xDCC81E;

// Four colours: red, green / blue, yellow, each the half of a side.
std::string WriteQuarters(const std::string& path, int bits = 8,
                          const ColorProfile& profile = GetStandardProfile(StandardSpace::kSrgb)) {
    test::TestPicture picture(300, 200, 3, bits);
    picture.profile = profile.GetProfileBytes();
    constexpr uint32_t kColors[] = {kRed, kGreen, kBlue, kYellow};
    for (int y = 0; y < 200; ++y) {
        for (int x = 0; x < 300; ++x) {
            // Two rows of two: the pixel at 220,150 gives 150 / 100 * 2 + 220 / 150 = 3, which is
            // yellow.
            const uint32_t color = kColors[y / 100 * 2 + x / 150];
            for (int channel = 0; channel < 3; ++channel) {
                const uint32_t level = color >> (16 - 8 * channel) & 255;
                // 257 stretches 8 bits over the full 16: 255 becomes 65535 and 200 becomes 51400.
                picture.At(x, y, channel) = static_cast<uint16_t>(bits == 16 ? level * 257 : level);
            }
        }
    }
    test::WriteTiff(path, picture);
    return path;
}

// Compares channel by channel, so 0xC81E1E and 0xC21E1E are just near enough with the usual 6. The
// casts keep a negative difference from wrapping round.
bool IsNear(uint32_t color, uint32_t expected, int tolerance = 6) {
    for (const int shift : {0, 8, 16}) {
        if (std::abs(static_cast<int>(color >> shift & 255) -
                     static_cast<int>(expected >> shift & 255)) > tolerance)
            return false;
    }
    return true;
}

// The colours of the four quarters as the printer gets them.
std::vector<uint32_t> ReadPrintedQuarters(const LayoutFrame& frame, const PrintQuality& quality,
                                          std::vector<std::string>* inks = nullptr) {
    LentSession session;
    std::vector<uint8_t> samples;
    // The reader tells the size it needs, and the buffer is made to fit before rows are written
    // into it. The buffer must outlive the call, as the rows point into it.
    const auto makeRows = [&](SIZE size) {
        samples.resize(size_t{3} * size.cx * size.cy);
        return InterleavedRows(samples.data(), size.cx, size.cy, 3);
    };
    EXPECT_EQ(ReadPrintedPicture(session, frame, quality, makeRows, inks), "");
    // Keeps the indexes below within the buffer even if the picture came out smaller.
    samples.resize(size_t{3} * 300 * 200);
    std::vector<uint32_t> colors;
    // Row times 300 plus column, near the middle of each quarter: red, green, blue, yellow. This
    // holds for a print that is 300 pixels wide, which is why callers give the frame a matching
    // size.
    for (const int pixel : {50 * 300 + 70, 50 * 300 + 220, 150 * 300 + 70, 150 * 300 + 220}) {
        const uint8_t* const sample = &samples[size_t{3} * pixel];
        colors.push_back(static_cast<uint32_t>(sample[0] << 16 | sample[1] << 8 | sample[2]));
    }
    return colors;
}

class LayoutPrinting : public testing::Test {
 protected:
    void SetUp() override {
        // The test body doesn't run after a skip here, but TearDown still does.
        if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
        OpenPreferenceFile();
    }
    void TearDown() override { gPreferenceFile.Close(); }

    // Answers the question for the file name in advance and returns that name. A failed print is
    // noted but doesn't stop the test, so the file may be missing.
    std::string Print(const PageLayout& layout) {
        const std::string path = m_home.Folder().File("layout.pdf");
        Printer printer;
        printer.SetPaperSize({210, 297});
        test::AnswerFile({path});
        EXPECT_TRUE(PrintLayoutAsPdf(nullptr, layout, {}, printer));
        return path;
    }

    test::DataHome m_home;
};

TEST_F(LayoutPrinting, PicturesComeWhereAndAsTheLayoutShowsThem) {
    const std::string path = WriteQuarters(m_home.Folder().File("quarters.tif"));
    PageLayout layout;
    const auto add = [&](DoubleRect picture, DoubleRect frame, double angle, bool mirrored,
                         int page) {
        LayoutFrame item = MakePictureFrame({path, {300, 200}, 300, {}}, {});
        // The first rectangle places the whole picture, the second cuts out what is seen of it.
        // Where both are equal nothing is cut.
        item.pictureRectMm = picture;
        item.pageRectMm = frame;
        item.angle = angle;
        item.isMirroredH = mirrored;
        item.page = page;
        AppendFrame(layout, item);
    };
    layout.pageCount = 2;
    add({20, 20, 60, 40}, {20, 20, 60, 40}, 0, false, 1);
    add({110, 20, 60, 40}, {110, 20, 60, 40}, 0, true, 1);   // green stands left of red
    add({20, 100, 60, 40}, {20, 100, 20, 40}, 0, false, 1);  // its left third: red above blue
    // Turns clockwise about its middle at 140,120 and then covers 120 to 160 mm by 90 to 150 mm.
    // Blue comes to the top left, red to the top right and yellow to the bottom left.
    add({110, 100, 60, 40}, {110, 100, 60, 40}, 90, false, 1);
    add({20, 20, 60, 40}, {20, 20, 60, 40}, 180, false, 2);
    layout.frames[0].borders[0] = {1, 20, 30, 0, 0, 0};  // 2 mm wide, 3 mm away

    const auto pages = test::RenderPdf(Print(layout));
    ASSERT_EQ(pages.size(), 2u);
    // Pages count from 0 here, as in the rendered list, but from 1 in the layout. The rendered
    // page has ten pixels for a millimetre.
    struct Point {
        size_t page;
        double x, y;  // mm
        uint32_t color;
    };
    // The white point at 42,105 lies beyond the cut picture, which ends at 40 mm. The one at 17,40
    // lies in the border, and 18.5,40 in the gap between border and picture.
    const Point points[] = {
        {0, 35, 30, kRed},      {0, 65, 30, kGreen},  {0, 35, 50, kBlue},
        {0, 65, 50, kYellow},   {0, 125, 30, kGreen}, {0, 155, 30, kRed},
        {0, 125, 50, kYellow},  {0, 30, 105, kRed},   {0, 30, 135, kBlue},
        {0, 42, 105, 0xFFFFFF}, {0, 17, 40, 0},       {0, 18.5, 40, 0xFFFFFF},
        {0, 130, 100, kBlue},   {0, 150, 100, kRed},  {0, 130, 140, kYellow},
        {1, 35, 30, kYellow},   {1, 65, 50, kRed},
    };
    for (const Point& point : points) {
        const uint32_t color =
            pages[point.page].At(static_cast<int>(point.x * 10), static_cast<int>(point.y * 10));
        EXPECT_TRUE(IsNear(color, point.color))
            << point.page << ": " << point.x << ", " << point.y << " is " << std::hex << color;
    }
    // Edges lie within a tenth of a millimetre.
    const auto box = test::FindPixels(pages[1], [](uint32_t color) { return color != 0xFFFFFF; });
    // Left, top, right and bottom in pixels: the frame from 20 to 80 mm and from 20 to 60 mm.
    constexpr std::array<int, 4> kPlace = {200, 200, 800, 600};
    for (size_t i = 0; i < box.size(); ++i) EXPECT_NEAR(box[i], kPlace[i], 1) << i;
}

TEST_F(LayoutPrinting, ColorsReachThePaperAsTheFileMeansThem) {
    const std::string folder = "/usr/share/color/icc/colord/";
    if (!std::filesystem::exists(folder) || test::RunProgram("which transicc").empty())
        GTEST_SKIP() << "colord-data or liblcms2-utils isn't installed";
    // From a wide space to that of a printer, and without a printer profile.
    for (const std::string printer : {"ECI-RGBv2.icc", ""}) {
        PrintQuality quality;
        if (!printer.empty()) quality.printer.SetFile(folder + printer);
        // transicc is the independent judge: it converts the four colours from AdobeRGB1998 with
        // the perceptual intent (-t0). An empty printer name expects sRGB, which is what a print
        // without a printer profile must come to.
        std::istringstream expected(test::RunProgram(
            "printf '200 30 30\\n30 160 30\\n30 30 200\\n220 200 30\\n' | transicc -n -t0 -i " +
            folder + "AdobeRGB1998.icc -o " + folder + (printer.empty() ? "sRGB.icc" : printer)));
        std::vector<uint32_t> colors;
        // Takes three numbers at a time and ends where the output ends.
        for (double red, green, blue; expected >> red >> green >> blue;) {
            const auto level = [](double value) {
                // transicc gives fractions, and a colour outside the target space could leave the
                // range of a byte.
                return static_cast<uint32_t>(std::lround(std::clamp(value, 0.0, 255.0)));
            };
            colors.push_back(level(red) << 16 | level(green) << 8 | level(blue));
        }
        // If the program printed something else, the comparisons below would read past the end of
        // the list.
        ASSERT_EQ(colors.size(), 4u);
        for (const int bits : {8, 16}) {
            const std::string path = WriteQuarters(m_home.Folder().File("quarters.tif"), bits,
                                                   ColorProfile(folder + "AdobeRGB1998.icc"));
            LayoutFrame frame = MakePictureFrame({path, {300, 200}, 300, {}}, {});
            // 25.4 mm are one inch, so 300 pixels at 300 to the inch come through without a change
            // of size, as ReadPrintedQuarters needs.
            SetFrameRect(frame, {20, 20, 25.4, 25.4 * 2 / 3});
            const std::vector<uint32_t> printed = ReadPrintedQuarters(frame, quality);
            for (size_t i = 0; i < 4; ++i) {
                EXPECT_TRUE(IsNear(printed[i], colors[i], 2))
                    << bits << " bits, " << printer << ", " << i << ": " << std::hex << printed[i]
                    << " for " << colors[i];
            }
        }
    }
}

// Files were finished with it already, and the page shows them as they are.
TEST_F(LayoutPrinting, GammaOfTheOptionsChangesNoPrint) {
    LayoutFrame frame = MakePictureFrame({{}, {300, 200}, 300, {}}, {});
    SetFrameRect(frame, {20, 20, 25.4, 25.4 * 2 / 3});
    for (const int bits : {8, 16}) {
        // The same file is written again for 16 bits; the frame keeps its place and just gets the
        // path.
        frame.picturePath = WriteQuarters(m_home.Folder().File("quarters.tif"), bits);
        for (const double gamma : {2.2, 1.8}) {
            GeneralSettings& settings = WritableGeneralSettings();
            settings.generalGammaR = settings.generalGammaT = settings.generalGammaDC = gamma;
            const std::vector<uint32_t> printed = ReadPrintedQuarters(frame, {});
            // Without a printer profile an sRGB file must keep its own numbers, whichever gamma is
            // set.
            const uint32_t expected[] = {kRed, kGreen, kBlue, kYellow};
            for (size_t i = 0; i < 4; ++i)
                EXPECT_TRUE(IsNear(printed[i], expected[i], 2))
                    << bits << " bits, gamma " << gamma << ": " << std::hex << printed[i];
        }
    }
}

// A printer that was set to grey says nothing about the next document.
TEST_F(LayoutPrinting, DocumentsAreInColour) {
    const std::string path = WriteQuarters(m_home.Folder().File("quarters.tif"));
    PageLayout layout;
    LayoutFrame frame = MakePictureFrame({path, {300, 200}, 300, {}}, {});
    SetFrameRect(frame, {20, 20, 60, 40});
    AppendFrame(layout, frame);
    Printer printer;
    std::vector<uint8_t> settings = printer.SaveSettings();
    constexpr size_t kColorMode = 12;  // from the end: 1 for colour, then duplex and no options
    ASSERT_GE(settings.size(), kColorMode);
    // The number has four bytes with the highest first, so its value stands in the byte at offset
    // 3.
    uint8_t& mode = settings[settings.size() - kColorMode + 3];
    // Sets grey and makes sure that colour stood there. If the layout of the settings changes,
    // this stops the test before a wrong byte is judged.
    ASSERT_EQ(std::exchange(mode, 0), 1);
    ASSERT_TRUE(printer.LoadSettings(settings));
    const std::string document = m_home.Folder().File("layout.pdf");
    test::AnswerFile({document});
    ASSERT_TRUE(PrintLayoutAsPdf(nullptr, layout, {}, printer));
    const auto pages = test::RenderPdf(document);
    ASSERT_EQ(pages.size(), 1u);
    // 30 mm from the left and top, inside the red quarter of a picture that begins at 20 mm.
    EXPECT_TRUE(IsNear(pages[0].At(300, 300), kRed)) << std::hex << pages[0].At(300, 300);
}

// Cameras store them lying, with a tag.
TEST_F(LayoutPrinting, UprightPhotographsHaveUprightCaptions) {
    const std::string path = WriteQuarters(m_home.Folder().File("quarters.tif"));
    PageLayout layout;
    LayoutFrame frame =
        MakePictureFrame({path, {300, 200}, 300, {false, false, true}}, {.longSide = 6});
    Offset(frame, 40, 40);
    frame.outerText.text = MakeRichText("A caption below the photograph", {.pointSize = 8});
    AppendFrame(layout, frame);
    const auto pages = test::RenderPdf(Print(layout));
    ASSERT_EQ(pages.size(), 1u);
    // Finds the dark pixels, which belong to the caption: each of the four colours has a channel
    // of at least 160 and fails the limit of 60.
    const auto [left, top, right, bottom] = test::FindPixels(pages[0], [](uint32_t color) {
        return (color >> 16) < 60 && (color >> 8 & 255) < 60 && (color & 255) < 60;
    });
    // The photograph covers 50 to 90 mm by 30 to 90 mm.
    EXPECT_GE(left, 499);
    EXPECT_LE(right, 901);
    EXPECT_GE(top, 900);
    EXPECT_LE(bottom, 1000);
    // A line of text is much wider than high; had it turned with the photograph, it would be the
    // other way round.
    EXPECT_GT(right - left, 3 * (bottom - top)) << "it lies on its side";
}

TEST_F(LayoutPrinting, GreyPicturesAndLineArtPrint) {
    test::TestPicture grey(300, 200, 1, 8);
    // The samples run row by row, so i % 300 is the column: 90 in the left half and 180 in the
    // right.
    for (size_t i = 0; i < grey.samples.size(); ++i) grey.samples[i] = i % 300 < 150 ? 90 : 180;
    const std::string path = m_home.Folder().File("grey.tif");
    test::WriteTiff(path, grey);
    const std::string lines = m_home.Folder().File("lines.tif");
    // Half of full white is about 127, so 90 turns black and 180 turns white.
    test::RunProgram("convert " + path + " -threshold 50% -type bilevel -compress none " + lines);
    PageLayout layout;
    for (const std::string& file : {path, lines}) {
        // Without the convert program there is no line art, and the test goes on with the grey
        // picture alone.
        if (!std::filesystem::exists(file)) continue;
        LayoutFrame frame = MakePictureFrame({file, {300, 200}, 300, {}}, {});
        SetFrameRect(frame, {20, 20, 25.4, 25.4 * 2 / 3});
        AppendFrame(layout, frame);
    }
    // Reads the pictures stored in the PDF, not a rendered page, so their own pixel count can be
    // checked.
    const auto pictures = test::ReadPdfPictures(Print(layout));
    ASSERT_EQ(pictures.size(), layout.frames.size());
    EXPECT_EQ(pictures[0].width, 300);  // never enlarged
    EXPECT_TRUE(IsNear(pictures[0].At(70, 50), 0x5A5A5A, 2)) << std::hex << pictures[0].At(70, 50);
    EXPECT_TRUE(IsNear(pictures[0].At(220, 50), 0xB4B4B4, 2));
    if (pictures.size() < 2) return;
    EXPECT_EQ(pictures[1].At(70, 50), 0x000000U);
    EXPECT_EQ(pictures[1].At(220, 50), 0xFFFFFFU);
}

TEST_F(LayoutPrinting, ProofedPagesTellHowTheyWereMade) {
    constexpr char kInkProfile[] = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    if (!std::filesystem::exists(kInkProfile)) GTEST_SKIP() << "no CMYK profile is installed";
    std::filesystem::copy_file(kInkProfile, *CreateProoftorchFolder() + "Process.icc");
    SoftProofRecord choices = TheSoftProof().Choices();
    // The choices outlive this test, so they are kept here and put back further down.
    const SoftProofRecord before = choices;
    choices.isActive = choices.savesCmykImages = 1;
    StoreText(choices.referenceProfile, "Process.icc");
    StoreText(choices.cmykFolder, m_home.Folder().Path().string());
    TheSoftProof().SetChoices(choices);

    PageLayout layout;
    LayoutFrame frame = MakePictureFrame(
        {WriteQuarters(m_home.Folder().File("quarters.tif")), {300, 200}, 300, {}}, {});
    SetFrameRect(frame, {20, 20, 60, 40});
    AppendFrame(layout, frame);
    // sRGB as the profile of a printer.
    constexpr size_t kClass = 12;
    // Bytes 12 to 15 of an ICC profile name its class. "prtr" makes the sRGB profile pass for that
    // of an output device.
    std::vector<uint8_t> profile =
        ReadWholeFile(InstallStandardProfile(StandardSpace::kSrgb)).value();
    std::ranges::copy(std::string_view("prtr"), profile.begin() + kClass);
    // The print settings name a profile by its file name, so it has to lie in the colour folder.
    ASSERT_TRUE(SaveFileAtomically(GetIcmColorDirectory() + "Printer.icc", profile));
    LayoutPrefs prefs;
    prefs.printerProfile = "Printer.icc";
    const std::string path = m_home.Folder().File("proof.pdf");
    Printer printer;
    test::AnswerPrint({.pdf = path, .paper = {210, 297}});
    // Stands for the inks of an earlier print, which a new print must leave where they are.
    const std::string earlier = TheSoftProof().MakeCmykSaveFolder() + "lake CMYK.tif";
    SaveFileAtomically(earlier, "ink");
    const test::AlertList alerts;  // says where the inks are
    EXPECT_TRUE(PrintLayoutPages(nullptr, layout, prefs, printer));
    EXPECT_TRUE(std::filesystem::exists(earlier)) << "of another print";
    EXPECT_EQ(alerts.texts.size(), 1u);

    const std::string text = test::ReadPdfText(path);
    EXPECT_NE(text.find("Reference profile: Process.icc"), text.npos) << text;
    EXPECT_NE(text.find("Image: quarters.tif"), text.npos) << text;
    const ColorProfile wide = GetStandardProfile(StandardSpace::kWideRgb);
    // Same path, other profile. The second print must name the new one and not what it knew about
    // the file from before.
    WriteQuarters(frame.picturePath, 8, wide);
    test::AnswerPrint({.pdf = path, .paper = {210, 297}});
    EXPECT_TRUE(PrintLayoutPages(nullptr, layout, prefs, printer));
    EXPECT_NE(test::ReadPdfText(path).find(wide.GetDescription()), text.npos) << "of another day";
    WriteQuarters(frame.picturePath);

    // The inks of the process can't be as green as the screen.
    PrintQuality quality;
    quality.printer.SetFile(InstallStandardProfile(StandardSpace::kSrgb));
    quality.isProofed = true;
    quality.inkFolder = m_home.Folder().Path().string() + "/";
    std::vector<std::string> inks;
    // Index 1 is the green quarter; `inks` gets the paths of the separated copies.
    const uint32_t green = ReadPrintedQuarters(frame, quality, &inks)[1];
    // Pictures with a profile for grey have a proof too.
    test::TestPicture grey(300, 200, 1, 8);
    std::ranges::fill(grey.samples, uint16_t{0});
    grey.profile = ReadWholeFile("/usr/share/color/icc/ghostscript/default_gray.icc")
                       .value_or(std::vector<uint8_t>());
    frame.picturePath = m_home.Folder().File("grey.tif");
    test::WriteTiff(frame.picturePath, grey);
    std::vector<std::string> greyInks;
    // Called for greyInks alone; the colours don't matter here.
    ReadPrintedQuarters(frame, quality, &greyInks);
    // What the file says of its picture stays with the separated copy, which stands upright.
    test::TestPicture lying(300, 200, 3, 8);
    lying.make = lying.model = "Box camera";
    // Orientation 6 is the TIFF value for a picture to be turned clockwise by 90 degrees. The
    // frame's angle says the same to the print.
    lying.orientation = 6;
    frame.picturePath = m_home.Folder().File("camera.tif");
    frame.angle = 90;
    test::WriteTiff(frame.picturePath, lying);
    std::vector<std::string> cameraInks;
    ReadPrintedQuarters(frame, quality, &cameraInks);
    {
        // Files can't grow beyond this limit while the block lasts, so writing the inks fails and
        // the reader must return the message for it. The limit ends with the block, since the
        // lines below need the disk again.
        const test::SmallFiles fullDisk(1000);
        LentSession session;
        std::vector<uint8_t> pixels;
        const std::string problem = ReadPrintedPicture(session, frame, quality, [&](SIZE size) {
            pixels.resize(size_t{3} * size.cx * size.cy);
            return InterleavedRows(pixels.data(), size.cx, size.cy, 3);
        });
        EXPECT_EQ(problem, LoadString(kWriteErrorProblem));
    }
    // Put back before the first ASSERT that follows, because that could leave the test early.
    TheSoftProof().SetChoices(before);
    ASSERT_EQ(cameraInks.size(), 1u);
    TiffDirectory copiedTags;
    EXPECT_EQ(LoadFileTags(copiedTags, cameraInks[0]), kTagsDone);
    EXPECT_TRUE(copiedTags.HasTag(kTagModel));
    // The copy was turned upright: its orientation is 1, the normal one, and its width is the 200
    // rows of the original. Keeping the 6 would turn it twice.
    EXPECT_EQ(copiedTags.GetTagNumber(kTagOrientation), 1);
    EXPECT_EQ(copiedTags.GetTagNumber(kTagImageWidth), 200);
    EXPECT_EQ(greyInks.size(), 1u);
    // Two limits: the colour is still a green, within 110 in each channel, but more than 3 away in
    // at least one, so the proof has really changed it.
    EXPECT_TRUE(IsNear(green, kGreen, 110)) << std::hex << green;
    EXPECT_FALSE(IsNear(green, kGreen, 3)) << std::hex << green;
    EXPECT_EQ(inks, std::vector{m_home.Folder().File("quarters CMYK.tif")});
}

TEST_F(LayoutPrinting, AsksBeforePagesGetOtherColoursThanWereChosen) {
    PageLayout layout;
    LayoutFrame frame = MakePictureFrame(
        {WriteQuarters(m_home.Folder().File("quarters.tif")), {300, 200}, 300, {}}, {});
    SetFrameRect(frame, {20, 20, 60, 40});
    AppendFrame(layout, frame);
    const std::string path = m_home.Folder().File("page.pdf");
    // Goes through the two settings by pointers to members. Each round begins with fresh
    // preferences, so just one profile is missing at a time.
    for (std::string LayoutPrefs::*const profile :
         {&LayoutPrefs::printerProfile, &LayoutPrefs::defaultProfile}) {
        LayoutPrefs prefs;
        prefs.*profile = "Gone.icc";
        std::filesystem::remove(path);
        // The refusal comes first. The other way round, the file of the accepted print would still
        // lie there when its absence is checked. The removal above does the same between the two
        // profiles.
        for (const bool isWanted : {false, true}) {
            Printer printer;
            test::AnswerPrint({.pdf = path, .paper = {210, 297}});
            test::AlertList alerts;
            alerts.answer = isWanted ? 1 : 2;
            EXPECT_EQ(PrintLayoutPages(nullptr, layout, prefs, printer), isWanted);
            ASSERT_EQ(alerts.texts.size(), 1u);
            EXPECT_NE(alerts.texts[0].find("Gone.icc"), std::string::npos);
            EXPECT_EQ(std::filesystem::exists(path), isWanted);
        }
    }
}

TEST_F(LayoutPrinting, AsksBeforePagesAreCutByPaperOfThePrintDialog) {
    PageLayout layout;
    const std::string path = m_home.Folder().File("page.pdf");
    test::AlertList alerts;
    alerts.answer = 2;
    // Two printers, because one remembers the paper of its last print dialog even if the print was
    // refused. The last call below counts on that for `printer`.
    Printer forFile, printer;
    test::AnswerPrint({.pdf = path, .paper = {297, 210}});
    EXPECT_FALSE(PrintLayoutPages(nullptr, layout, {}, forFile));
    EXPECT_EQ(alerts.texts.size(), 1u);
    EXPECT_FALSE(std::filesystem::exists(path));
    test::AnswerPrint({.paper = {297, 210}});
    // This time no file is named, so the question must also come for a print on paper.
    EXPECT_FALSE(PrintLayoutPages(nullptr, layout, {}, printer));
    EXPECT_EQ(alerts.texts.size(), 2u);
    // By now the person has seen the pages on this paper.
    test::AnswerPrint({.pdf = path, .paper = {297, 210}});
    // The paper is the same as in the refused call, so no third alert may come.
    EXPECT_TRUE(PrintLayoutPages(nullptr, layout, {}, printer));
    EXPECT_EQ(alerts.texts.size(), 2u);
}

TEST_F(LayoutPrinting, PaperIsKeptWithoutAPrinter) {
    Printer printer = LoadPrinter();
    if (!printer.Name().empty()) GTEST_SKIP() << "there is a printer";
    EXPECT_NEAR(PaperOf(printer).printable.x, 5, 0.1);
    printer.SetLandscape(true);
    // Left, top, right and bottom. The printable part then begins at 20 and 0, and the width loses
    // 20 + 10 = 30 mm.
    printer.SetMargins({20, 0, 10, 15});
    SavePrinter(printer);
    // Loaded anew, so the numbers come from what was saved and not from the object above.
    const LayoutPaper paper = PaperOf(LoadPrinter());
    EXPECT_GT(paper.width, paper.height);
    EXPECT_NEAR(paper.printable.x, 20, 0.2);
    EXPECT_NEAR(paper.printable.y, 0, 0.2);
    EXPECT_NEAR(paper.width - paper.printable.width, 30, 0.4);
}

TEST_F(LayoutPrinting, MissingPicturesAreNamedFirst) {
    PageLayout layout;
    AppendFrame(layout, MakePictureFrame({"/nowhere/lost.jpg", {300, 200}, 300, {}}, {}));
    // With 201 lost files the alert has to shorten its list, but the first one must still be in
    // it.
    for (int i = 0; i < 200; ++i) {
        const std::string lost = "/nowhere/" + std::to_string(i) + ".jpg";
        AppendFrame(layout, MakePictureFrame({lost, {300, 200}, 300, {}}, {}));
    }
    const std::string path = m_home.Folder().File("layout.pdf");
    Printer printer;
    test::AnswerFile({path});
    test::AlertList alerts;
    alerts.answer = 2;  // no
    EXPECT_FALSE(PrintLayoutAsPdf(nullptr, layout, {}, printer));
    ASSERT_EQ(alerts.texts.size(), 1u);
    EXPECT_NE(alerts.texts[0].find("/nowhere/lost.jpg"), std::string::npos);
    EXPECT_LT(std::ranges::count(alerts.texts[0], '\n'), 20) << "the buttons leave the screen";
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(LayoutPrinting, ContactSheetsNameEachPictureOnce) {
    // One thumbnail, 40 wide and 60 high, shared by the pictures; the first one gets a flag that
    // turns it.
    auto thumbnail = std::make_shared<PackedDib>(CreateDib({40, 60}));
    FillDib(*thumbnail, RGB(200, 30, 30));
    std::vector<ContactPicture> pictures;
    for (int i = 0; i < 60; ++i)
        pictures.push_back(
            {"/album/IMG_" + std::to_string(100 + i) + ".JPG", thumbnail, {false, false, i == 0}});
    // A picture without a thumbnail must still get its name on the sheet.
    pictures[7].thumbnail = nullptr;
    const std::string path = m_home.Folder().File("sheet.pdf");
    Printer book;  // has paper of its own
    book.SetLandscape(true);
    SavePrinter(book);
    test::AnswerPrint({.pdf = path, .paper = {210, 297}});
    ASSERT_TRUE(PrintContactSheet(nullptr, pictures, SheetKind::kOverview));
    // The sheet was printed on upright paper, and the saved choice for the book must still be
    // landscape.
    EXPECT_TRUE(LoadPrinter().IsLandscape());
    const std::string text = test::ReadPdfText(path);
    for (int i = 0; i < 60; ++i) {
        const std::string name = "IMG_" + std::to_string(100 + i) + ".JPG";
        const size_t found = text.find(name);
        EXPECT_NE(found, text.npos) << name;
        // Looks again behind the first place, so a name printed twice is noticed.
        EXPECT_EQ(text.find(name, found + 1), text.npos) << name;
    }
    EXPECT_NE(text.find("Page 1/3"), text.npos);
    EXPECT_NE(text.find("/album/"), text.npos);
    // The first picture was turned: it is 20 mm wide and 30 mm high in its cell, the next one
    // isn't.
    const test::PageImage page = test::RenderPdf(path).at(0);
    // Gives the box around the red pixels between two columns in the top 60 mm. The predicate is
    // told just the colour, so it counts x and y itself, row by row, and has to count on for
    // pixels outside as well.
    const auto column = [&](int from, int to) {
        return test::FindPixels(page, [&, x = 0, y = 0](uint32_t color) mutable {
            const bool isInside = x >= from && x < to && y < 600;
            if (++x == page.width) x = 0, ++y;
            return isInside && IsNear(color, 0xC81E1E);
        });
    };
    const auto first = column(0, 450), second = column(500, 900);
    // Ten pixels are a millimetre: the turned thumbnail is 30 mm across and 20 mm down, its
    // neighbour 20 mm across.
    EXPECT_NEAR(first[2] - first[0], 300, 2);
    EXPECT_NEAR(first[3] - first[1], 200, 2);
    EXPECT_NEAR(second[2] - second[0], 200, 2);
}

// tools/test_printer.sh starts the real queue, "paper", that this needs.
TEST(RealPrinter, ComesBackAfterADayOnWhichItWasAway) {
    if (!std::getenv("QM_TEST_PRINTER")) GTEST_SKIP() << "tools/test_printer.sh runs this";
    const test::DataHome home;
    ASSERT_TRUE(OpenPreferenceFile());
    // A queue that throws its output away. Adding and removing it plays the printer that is there
    // on one day and away on another.
    test::RunProgram("lpadmin -p photo -E -v file:///dev/null");
    Printer chosen("photo");
    ASSERT_EQ(chosen.Name(), "photo");
    chosen.SetPaperSize({100, 150});
    SavePrinter(chosen);
    test::RunProgram("lpadmin -x photo");
    Printer other = LoadPrinter();
    EXPECT_EQ(other.Name(), "paper");
    // Saving the substitute without having changed it mustn't replace the choice of "photo", which
    // the next load has to find again.
    SavePrinter(other);
    test::RunProgram("lpadmin -p photo -E -v file:///dev/null");
    EXPECT_EQ(LoadPrinter().Name(), "photo");
    // Unless a person has taken the other one instead.
    test::RunProgram("lpadmin -x photo");
    // Now the settings of "paper" are changed before saving. That counts as a choice, so "photo"
    // doesn't take over when it returns.
    other.SetPaperSize({100, 150});
    SavePrinter(other);
    test::RunProgram("lpadmin -p photo -E -v file:///dev/null");
    EXPECT_EQ(LoadPrinter().Name(), "paper");
    test::RunProgram("lpadmin -x photo");
    // This test has no fixture, so it closes by itself what it opened.
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
