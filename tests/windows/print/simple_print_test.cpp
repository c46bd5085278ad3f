/*
 * Prints through the simple print dialog into a PDF, renders that PDF and measures the pixels that
 * aren't white. Each run first registers its scripted answers, AnswerPrint for the printer and
 * WhenModal for the dialog, because RunSimplePrint returns only when the dialog is done. Rendered
 * pages have 10 pixels a millimetre, so places in millimetres are multiplied by 10 before they are
 * compared. The saved printer of the layout is shared state, and two of the tests check that
 * simple prints leave it alone.
 */
#include "windows/print/simple_print.h"

#include "dialogs/simple_print.h"
#include "dialogs/warning.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_writer.h"
#include "support/pdf_pages.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/print/printer_settings.h"

namespace qm {
using namespace dialogs::simple_print;
namespace {

TEST(SimplePrint, PrintsAtTrueSizeFittedAndCentred) {
    if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
    // One channel at 200 keeps every pixel from being white, so the box found on the page later
    // ends exactly where the picture ends.
    test::TestPicture picture(300, 200, 3, 8);
    for (int y = 0; y < 200; ++y) {
        for (int x = 0; x < 300; ++x) picture.At(x, y, 0) = 200;
    }
    const test::PreviewWindow window(picture);
    // 300 pixels at the device resolution of 300 make 25.4 mm. If the input resolution of 100
    // decided the size, the print would be 76.2 mm wide and the unfitted cases would fail.
    CurrentFrame().inputResolution = 100;  // an inch wide, as it was scanned
    CurrentFrame().deviceResolutionX = CurrentFrame().deviceResolutionY = 300;
    const test::TempFolder folder;
    const std::string path = folder.File("print.pdf");
    struct Case {
        bool fits, isCentred;
        DoubleRect place;
    };
    // Centring refers to the paper of 210 x 297 mm, hence 105 and 148.5, while prints that aren't
    // centred begin at the corner of the printable area. 17.02 is 25.4 * 0.67, the same proportion
    // as in the fitted height.
    const DoubleRect area = PaperOf(Printer()).printable;
    const double height = area.width * 0.67;
    const Case cases[] = {
        {false, false, {area.x, area.y, 25.4, 17.02}},
        {false, true, {105 - 12.7, 148.5 - 8.5, 25.4, 17.02}},
        {true, false, {area.x, area.y, area.width, height}},
        {true, true, {area.x, 148.5 - height / 2, area.width, height}},
    };
    // The landscape setting is there to be noticed: simple prints must neither take it over nor
    // overwrite it, and the last check of the test reads it back after all four runs.
    Printer book;  // has paper of its own
    book.SetLandscape(true);
    SavePrinter(book);
    bool isFirst = true;
    for (const Case& test : cases) {
        // The notice is shown until its box is ticked.
        if (std::exchange(isFirst, false)) {
            // Registered ahead of the handler for the print dialog since the notice comes up
            // first. Only the first run may do this; in later runs no notice would appear to use
            // it up.
            test::WhenModal([](HWND notice) {
                test::ClickItem(notice, dialogs::warning::kDontShowAgain);
                test::ClickItem(notice, IDOK);
            });
        }
        test::AnswerPrint({.pdf = path, .paper = {210, 297}});
        test::WhenModal([&](HWND dialog) {
            // Every run expects the box ticked again, even after a run that cleared it, so the
            // choice isn't carried over. The clicks on kCentre likewise count on that box starting
            // empty.
            EXPECT_TRUE(IsItemChecked(dialog, kFit)) << "it is as small as a stamp";
            if (!test.fits) test::ClickItem(dialog, kFit);
            if (test.isCentred) test::ClickItem(dialog, kCentre);
            test::ClickItem(dialog, IDOK);
        });
        ASSERT_TRUE(RunSimplePrint(window.Window()));
        const auto box = test::FindPixels(test::RenderPdf(path).at(0),
                                          [](uint32_t color) { return color != 0xFFFFFF; });
        const DoubleRect& place = test.place;
        const double edges[] = {place.x, place.y, place.x + place.width, place.y + place.height};
        // The box holds left, top, right and bottom in pixels. A width of 25.4 mm is 254 pixels,
        // and 3 pixels of tolerance are 0.3 mm.
        for (size_t i = 0; i < box.size(); ++i) EXPECT_NEAR(box[i], edges[i] * 10, 3) << i;
    }
    EXPECT_TRUE(LoadPrinter().IsLandscape());
}

TEST(SimplePrint, TheNextOneBeginsWithTheChosenPaper) {
    if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
    const test::PreviewWindow window(test::TestPicture(300, 200, 3, 8));
    WritableGeneralSettings().dontWarnNoLeafrow = 1;
    const PagePoint paperOfLayout = LoadPrinter().PaperSize();
    const test::TempFolder folder;
    const std::string path = folder.File("print.pdf");
    // The first pass chooses 100 x 150 mm, the second names no paper. A page of 1500 pixels both
    // times shows that the second print began with the paper of the first. The paper of the layout
    // has to stay as it was before both.
    for (const PagePoint paper : {PagePoint{100, 150}, PagePoint{}}) {
        test::AnswerPrint({.pdf = path, .paper = paper});
        test::WhenModal([&](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(RunSimplePrint(window.Window()));
        EXPECT_NEAR(test::RenderPdf(path).at(0).height, 1500, 3);
    }
    EXPECT_EQ(LoadPrinter().PaperSize(), paperOfLayout);
}

// Photographs are often noted with 72 pixels an inch.
TEST(SimplePrint, FitsWhatIsLargerThanThePaper) {
    if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
    test::TestPicture picture(300, 200, 3, 8);
    std::ranges::fill(picture.samples, uint16_t{100});
    // At 20 pixels an inch the 300 pixels would be 381 mm wide, far more than the 210 mm of the
    // paper.
    const test::PreviewWindow window(picture, 20);
    WritableGeneralSettings().dontWarnNoLeafrow = 1;
    const test::TempFolder folder;
    const std::string path = folder.File("print.pdf");
    const DoubleRect area = PaperOf(Printer()).printable;
    for (const int turns : {0, 1}) {
        CurrentFrame().rotation = turns;
        test::AnswerPrint({.pdf = path, .paper = {210, 297}});
        test::WhenModal([&](HWND dialog) { test::ClickItem(dialog, IDOK); });
        ASSERT_TRUE(RunSimplePrint(window.Window()));
        const auto box = test::FindPixels(test::RenderPdf(path).at(0),
                                          [](uint32_t color) { return color != 0xFFFFFF; });
        // Unturned, the picture is limited by the width of the area. Turned, it is 1.5 times as
        // high as wide, and the height is the limit: even the full 297 mm would allow only 198 mm
        // of width, less than the 210 mm there are.
        const double width = turns ? area.height / 1.5 : area.width;
        EXPECT_NEAR(box[2] - box[0], width * 10, 3) << turns;
        EXPECT_NEAR(box[3] - box[1], width * (turns ? 1.5 : 1 / 1.5) * 10, 3) << turns;
    }
}

// Without a profile of their own, greys have the tones of the working space, also on the screen.
TEST(SimplePrint, GreyFramesAreAsLightAsOnTheScreen) {
    if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
    test::TestPicture picture(300, 200, 3, 8);
    std::ranges::fill(picture.samples, uint16_t{100});
    const test::PreviewWindow window(picture, 100);
    const test::TempFolder folder;
    const std::string profile = folder.File("working.icc"), path = folder.File("print.pdf");
    WorkingSpace space;
    // A gamma well away from the tones of sRGB makes a mix-up visible: 100 becomes 142 on the
    // page, while a value passed through unchanged would stay 100, far outside the tolerance of 3.
    space.gamma = 1.4f;
    ASSERT_TRUE(SaveFileAtomically(profile, BuildRgbProfile("working", space).Serialize()));
    StoreText(WritableGeneralSettings().cmsProfileInternal, profile);
    StoreText(WritableGeneralSettings().cmsProfileGrey, "");
    WritableGeneralSettings().dontWarnNoLeafrow = 1;
    CurrentFrame().imageKind = 0;
    test::AnswerPrint({.pdf = path, .paper = {210, 297}});
    test::WhenModal([&](HWND dialog) { test::ClickItem(dialog, IDOK); });
    ASSERT_TRUE(RunSimplePrint(window.Window()));
    const auto page = test::RenderPdf(path).at(0);
    const auto box = test::FindPixels(page, [](uint32_t color) { return color != 0xFFFFFF; });
    // Taken from the middle of the print, where no edge pixels blended with the white paper can
    // disturb the value. One byte is enough for a grey.
    const uint32_t middle = page.At((box[0] + box[2]) / 2, (box[1] + box[3]) / 2);
    EXPECT_NEAR(int(middle & 0xFF), 142, 3);  // (100 / 255) ^ 1.4 in sRGB
}

}  // namespace
}  // namespace qm
