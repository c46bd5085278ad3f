/*
 * Prints to PDF files, to a bitmap and, if QM_TEST_PRINTER names its output, to a real queue, and
 * checks the files, settings and pixels that result. A document runs through StartDoc, StartPage
 * and drawing on a PageCanvas to EndDoc, which delivers it, or AbortDoc, which drops it. Dialogs
 * don't wait for a person: test::AnswerPrint lays down the answer before the dialog is run. Pages
 * are measured in millimetres, and rendered pages have ten pixels for each, so a tolerance of 1 is
 * a tenth of a millimetre.
 */
#include "platform/printing.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <random>
#include <thread>

#include "platform/dialog.h"
#include "platform/test.h"
#include "support/pdf_pages.h"

namespace qm {
namespace {

TEST(Printing, ReplacesAFileOnlyByAWholeDocument) {
    const test::TempFolder folder;
    const std::string path = folder.File("page.pdf");
    // The temporary stream is closed at the end of this statement, so the three bytes are in the
    // file before printing starts.
    std::ofstream(path) << "old";
    Printer printer;
    printer.PrintToPdf(path);
    ASSERT_TRUE(printer.StartDoc("Test", ""));
    ASSERT_TRUE(printer.StartPage());
    printer.AbortDoc();
    EXPECT_EQ(std::filesystem::file_size(path), 3u);
    ASSERT_TRUE(printer.StartDoc("Test", "") && printer.StartPage() && printer.StartPage());
    EXPECT_TRUE(printer.EndDoc());
    EXPECT_GT(std::filesystem::file_size(path), 3u);
    // Only page.pdf is left: neither the aborted document nor the finished one leaves a second
    // file behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
    printer.PrintToPdf("/nowhere/page.pdf");
    // The folder doesn't exist, and this must show at the start of the document, before anything
    // is drawn.
    EXPECT_FALSE(printer.StartDoc("Test", ""));
    EXPECT_NE(printer.ErrorText(), "");
}

// Who may write into a shared folder can guess the names of unfinished documents.
TEST(Printing, FollowsNoLinksThatOthersHavePrepared) {
    const test::TempFolder folder;
    const std::string diary = folder.File("diary.txt"), shared = folder.File("shared");
    std::ofstream(diary) << "Dear diary";
    std::filesystem::create_directory(shared);
    // Each link has the number of this process and a counter in its name and leads to the diary. A
    // printer that opened one of these names for writing would overwrite the diary through the
    // link; its 10 bytes show that this didn't happen.
    for (int n = 0; n < 100; ++n) {
        const std::string name = std::to_string(getpid()) + "-" + std::to_string(n);
        std::filesystem::create_symlink(diary, shared + "/.printed-" + name + ".pdf");
    }
    Printer printer;
    printer.PrintToPdf(shared + "/page.pdf");
    ASSERT_TRUE(printer.StartDoc("Test", "") && printer.StartPage());
    EXPECT_TRUE(printer.EndDoc());
    EXPECT_EQ(std::filesystem::file_size(diary), 10u);
    EXPECT_TRUE(std::filesystem::is_regular_file(shared + "/page.pdf"));
}

// As on a full disk: files of this process can't grow beyond a limit.
TEST(Printing, ADocumentThatWasCutShortReplacesNothing) {
    const test::TempFolder folder;
    const std::string path = folder.File("page.pdf");
    std::ofstream(path) << "old";
    const HBITMAP bitmap = CreateBitmap(300, 300);
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    std::mt19937 random(32);
    // Random pixels can hardly be compressed. 300 x 300 of them with three bytes each make about
    // 270,000 bytes, well above the limit of 100,000 set below.
    for (int i = 0; i < 300 * 300; ++i) pixels.rows[i] = static_cast<uint32_t>(random());
    Printer printer;
    printer.PrintToPdf(path);

    // Writing beyond the limit raises SIGXFSZ, which would end the process. When it is ignored,
    // the write fails with an error instead, as it does on a full disk.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered. The hard one stays, because a process without privileges
    // couldn't raise it again.
    const rlimit small{100'000, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isPrinted = printer.StartDoc("Test", "") && printer.StartPage() &&
                           PageCanvas(printer).DrawBitmap(bitmap, {9, 9, 90, 90}, {9, 9, 90, 90}) &&
                           printer.EndDoc();
    // The limit goes back before anything is checked, so that it can't cut off other files of this
    // process, such as a report of the tests.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    DeleteObject(bitmap);
    EXPECT_FALSE(isPrinted);
    EXPECT_EQ(std::filesystem::file_size(path), 3u);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
}

TEST(Printing, SettingsComeBack) {
    Printer printer;
    printer.SetPaperSize({297, 210});
    // Landscape isn't set anywhere: it follows from a paper that is wider than high.
    EXPECT_TRUE(printer.IsLandscape());
    EXPECT_NEAR(printer.PaperSize().x, 297, 0.2);
    printer.SetMargins({10, 11, 12, 13});
    const std::vector<uint8_t> settings = printer.SaveSettings();
    Printer other;
    EXPECT_TRUE(other.LoadSettings(settings));
    EXPECT_EQ(other.PaperSize(), printer.PaperSize());
    EXPECT_NEAR(other.Margins().bottom, 13, 0.2);
    // Settings that were cut off at any length, down to nothing at all, must be refused.
    for (size_t length = 0; length < settings.size(); ++length)
        EXPECT_FALSE(other.LoadSettings(std::span(settings).first(length))) << length;
}

TEST(Printing, PrintDialogsAnswerWhatWasPrepared) {
    Printer printer;
    PrintRange range{.pages = 5, .hasSelection = true};
    // Without a prepared answer the dialog counts as cancelled.
    EXPECT_FALSE(printer.RunPrintDialog(nullptr, &range));
    test::AnswerPrint({.pdf = "/tmp/x.pdf", .first = 2, .last = 9, .paper = {100, 150}});
    EXPECT_TRUE(printer.RunPrintDialog(nullptr, &range));
    // Pages 2 to 9 were asked for, but the document has 5, so the choice ends there.
    EXPECT_EQ(range.chosen, (std::vector{2, 3, 4, 5}));
    EXPECT_FALSE(range.onlySelection);
    EXPECT_TRUE(printer.IsValid());
    EXPECT_NEAR(printer.PaperSize().y, 150, 0.2);
}

// The dialog is run a second time, unseen, to hand over what was chosen.
TEST(Printing, ThePageSetupKeepsThePaperWhileAllWindowsWait) {
    // Counts the commands that arrive while their window is disabled. It is static because the
    // procedure below has no captures.
    static int heldBack;
    const int id = test::AddTemplate("dialog 90982 \"Window\"\n  button 1 \"OK\"\n");
    const auto open = [&] {
        return CreateDialogParam(
            id, nullptr, [](HWND window, unsigned message, uintptr_t, intptr_t) -> intptr_t {
                if (message == WM_COMMAND) heldBack += !IsWindowEnabled(window);
                return 0;
            });
    };
    const std::array windows{open(), open()};
    for (const HWND window : windows) ShowWindow(window, SW_SHOW);
    Printer printer;
    // Nobody sells the second one: its size was typed.
    for (const PagePoint paper : {PagePoint{297, 210}, PagePoint{333, 222}}) {
        heldBack = 0;
        // Posted before the dialog runs, so they are handled while it is open. A count of 2 means
        // that both windows were disabled then, also the second one, which isn't the owner. An
        // enabled window would add 0.
        for (const HWND window : windows) PostMessage(window, WM_COMMAND, IDOK);
        test::AnswerPrint({.paper = paper, .inDialog = true});
        ASSERT_TRUE(printer.RunPageSetup(windows[0]));
        EXPECT_EQ(heldBack, 2);
        EXPECT_TRUE(IsWindowEnabled(windows[0]) && IsWindowEnabled(windows[1]));
        EXPECT_NEAR(printer.PaperSize().x, paper.x, 0.2);
        EXPECT_NEAR(printer.PaperSize().y, paper.y, 0.2);
    }
    for (const HWND window : windows) DestroyWindow(window);
}

// Everything lies within a tenth of a millimetre of its place, and pictures keep each sample.
TEST(Printing, PaperShowsWhatWasDrawn) {
    const test::TempFolder folder;
    const std::string path = folder.File("page.pdf");
    const HBITMAP bitmap = CreateBitmap(40, 20);
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    // No two of the 800 samples are equal, so a picture that was scaled, smoothed, mirrored or
    // stored with loss would be noticed.
    for (int i = 0; i < 40 * 20; ++i) pixels.rows[i] = 0x102030 + i * 7;
    Printer printer;
    printer.SetPaperSize({210, 297});
    printer.PrintToPdf(path);
    ASSERT_TRUE(printer.StartDoc("Test", "") && printer.StartPage());
    PageCanvas page(printer);
    EXPECT_TRUE(page.DrawBitmap(bitmap, {100, 150, 40, 20}, {100, 150, 40, 20}));
    // The red bar covers 30 to 70 across and 45 to 55 down, with its centre at 50, 50. Turned by
    // 90 degrees about that point it covers 45 to 55 across and 30 to 70 down, which gives the
    // expected 450, 300, 550, 700 in pixels.
    page.TurnAbout(90, {50, 50});
    EXPECT_TRUE(page.FillRect({30, 45, 40, 10}, RGB(255, 0, 0)));
    // The turn lasts until it is changed, and the text must stand upright.
    page.TurnAbout(0, {});
    RichText text{{{RichAlign::kLeft, {{"Żółw", {}}}}}};
    EXPECT_TRUE(page.DrawRichText({20, 200, 60, 10}, text));
    ASSERT_TRUE(printer.EndDoc());
    DeleteObject(bitmap);

    // Drawing and ending the document are checked before this, so they are tested even where the
    // programs that read PDF files are absent.
    if (!test::HasPdfPrograms()) GTEST_SKIP() << "poppler-utils isn't installed";
    EXPECT_NE(test::RunProgram("pdfinfo " + path).find("(A4)"), std::string::npos);
    const std::vector<test::PageImage> stored = test::ReadPdfPictures(path);
    ASSERT_EQ(stored.size(), 1u);
    ASSERT_EQ(stored[0].width, 40);
    for (int i = 0; i < 40 * 20; ++i)
        ASSERT_EQ(stored[0].At(i % 40, i / 40), 0x102030U + i * 7) << i;
    const std::array<int, 4> red =
        test::FindPixels(test::RenderPdf(path).at(0), [](uint32_t color) {
            // The bounds leave room for softened edges of the bar, but not for the picture, whose
            // red part is 0x10, nor for black text or white paper.
            return (color >> 16) > 200 && (color >> 8 & 255) < 90 && (color & 255) < 90;
        });
    constexpr std::array<int, 4> kExpected = {450, 300, 550, 700};
    for (size_t i = 0; i < red.size(); ++i) EXPECT_NEAR(red[i], kExpected[i], 1) << i;
    EXPECT_NE(test::ReadPdfText(path).find("Żółw"), std::string::npos);
}

TEST(Printing, TheScreenShowsTheSamePage) {
    const HDC dc = CreateCompatibleDC();
    const HBITMAP screen = CreateBitmap(100, 100);
    SelectObject(dc, screen);
    // The page begins at pixel 10, 20, so a point at x, y millimetres lies at 10 + 2x, 20 + 2y.
    PageCanvas page(dc, {10, 20}, 2);  // two pixels for a millimetre
    page.FillRect({0, 0, 40, 40}, RGB(255, 255, 255));
    page.DrawOutline({10, 10, 10, 10}, 2, RGB(0, 0, 255));
    const auto at = [&](int x, int y) {
        return GetBitmapPixels(screen).rows[y * 100 + x] & 0xFFFFFF;
    };
    // Pixel 9 lies just left of the page and keeps the black of the bitmap; pixel 11 is on the
    // white paper.
    EXPECT_EQ(at(9, 30), 0u);
    EXPECT_EQ(at(11, 30), 0xFFFFFFu);
    // The outline runs along the edges of its rectangle, half inside and half outside. Its left
    // edge is at 10 + 2 * 10 = 30 and its right one at 50; a line of 2 mm is 4 pixels wide, so it
    // covers 28 to 31 and 48 to 51. Pixel 33 is inside and still white.
    for (const int x : {28, 31, 48, 51}) EXPECT_EQ(at(x, 50), 0x0000FFu) << x;
    EXPECT_EQ(at(33, 50), 0xFFFFFFu);
    // The bitmap is still selected into the DC, so the DC has to go first.
    DeleteDC(dc);
    DeleteObject(screen);
}

// --- On a real queue ------------------------------------------------------------------------
// tools/test_printer.sh starts one.

class RealPrinter : public testing::Test {
 protected:
    // Without the variable every test of this fixture is skipped. The name is checked because a
    // new Printer must start with the queue that the tests control.
    void SetUp() override {
        if (const char* const path = std::getenv("QM_TEST_PRINTER")) m_output = path;
        if (m_output.empty()) GTEST_SKIP() << "tools/test_printer.sh runs this";
        ASSERT_EQ(m_printer.Name(), "paper");
    }
    // Leaves the document open: the caller decides between EndDoc and AbortDoc.
    void PrintPages(int count) {
        ASSERT_TRUE(m_printer.StartDoc("Test", m_folder.Path().string() + "/"));
        for (int i = 0; i < count; ++i) {
            ASSERT_TRUE(m_printer.StartPage());
            PageCanvas(m_printer).FillRect({20, 30, 50, 40}, RGB(255, 0, 0));
        }
    }
    // Once the last job is done.
    void WaitForJobs() {
        // Looks up to 100 times with pauses of 100 ms, so for ten seconds or a little more. It
        // then gives up silently, and a missing job shows in the caller's checks of the output.
        for (int i = 0; i < 100 && !test::RunProgram("lpstat -o").empty(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }

    Printer m_printer;
    std::string m_output;
    const test::TempFolder m_folder;
};

TEST_F(RealPrinter, PagesArriveInTheirPlace) {
    struct Case {
        PagePoint paper;
        // Left, top, right and bottom in pixels of the upright sheet. The bar covers 20 to 70
        // across and 30 to 70 down. On a page that lies, the distance from its top becomes the one
        // from the left, 300 to 700, and the one across is counted from the lower end: 2970 - 700
        // = 2270 to 2970 - 200 = 2770.
        std::array<int, 4> place;
    };
    // A printer takes its paper upright, so a page that lies is turned.
    constexpr Case kCases[] = {{{210, 297}, {200, 300, 700, 700}},
                               {{297, 210}, {300, 2270, 700, 2770}}};
    for (const Case& test : kCases) {
        m_printer.SetPaperSize(test.paper);
        EXPECT_GT(m_printer.LeastMargins().left, 1);
        PrintPages(2);
        ASSERT_TRUE(m_printer.EndDoc()) << m_printer.ErrorText();
        WaitForJobs();
        const auto pages = test::RenderPdf(m_output);
        ASSERT_EQ(pages.size(), 2u);
        const auto box =
            test::FindPixels(pages[1], [](uint32_t color) { return color != 0xFFFFFF; });
        for (size_t i = 0; i < box.size(); ++i) EXPECT_NEAR(box[i], test.place[i], 1) << i;
    }
}

// The printer can't reach the lower end of its paper, which is a side of a page that lies.
TEST_F(RealPrinter, NothingOfAPageThatLiesIsLost) {
    constexpr double kEnd = 12.7;  // mm
    m_printer.SetPaperSize({210, 297});
    ASSERT_NEAR(m_printer.LeastMargins().bottom, kEnd, 0.1);
    m_printer.SetPaperSize({297, 210});
    // Both sides are held to the larger margin, so nothing is lost whichever way the page is
    // turned.
    EXPECT_GT(m_printer.Margins().left, kEnd - 0.1);
    EXPECT_GT(m_printer.Margins().right, kEnd - 0.1);
}

// Qt's dialog begins anew each time, and would give the printer what it shows at first.
TEST_F(RealPrinter, ThePrintDialogKeepsWhatWasChosenUnderProperties) {
    // Runs the dialog with the given choices and returns the settings as bytes. With no choices it
    // is merely opened and accepted, which must change nothing.
    const auto run = [&](std::vector<std::pair<std::string, std::string>> choices) {
        test::AnswerPrint({.inDialog = true, .choices = std::move(choices)});
        EXPECT_TRUE(m_printer.RunPrintDialog(nullptr));
        return m_printer.SaveSettings();
    };
    const auto usual = run({});
    const auto chosen = run({{"pagesPerSheetCombo", "4 (2x2)"}, {"pageSizeCombo", "A5"}});
    EXPECT_NE(chosen, usual);
    EXPECT_EQ(run({}), chosen);
    EXPECT_EQ(m_printer.PaperName(), "A5");

    // What the printer itself offers, such as kinds of paper. The paper opens the properties.
    const std::pair<std::string, std::string> samePaper{"pageSizeCombo", "A5"};
    const auto fine = run({samePaper, {"", "1200 dpi"}});
    EXPECT_NE(fine, chosen);
    EXPECT_EQ(run({samePaper}), fine) << "the second look changes nothing";
    // Choosing the usual resolution by hand must give the same bytes as never having touched it.
    EXPECT_EQ(run({samePaper, {"", "600 dpi"}}), chosen) << "the usual one comes back";
}

TEST_F(RealPrinter, PaperWithoutWhiteEdgesIsPrintedToItsEdge) {
    m_printer.SetPaperSize({210, 297});
    // No margins were set so far, so these are the least that the printer allows on A4.
    const PaperMargins least = m_printer.Margins();
    const auto choose = [&](const char* paper) {
        test::AnswerPrint({.inDialog = true, .choices = {{"pageSizeCombo", paper}}});
        EXPECT_TRUE(m_printer.RunPageSetup(nullptr));
        return m_printer.Margins();
    };
    EXPECT_EQ(choose("A4 (Borderless)"), PaperMargins()) << m_printer.PaperName();
    EXPECT_NEAR(choose("A4").top, least.top, 0.01);
    // Unless a person wants them white.
    m_printer.SetMargins({20, 20, 20, 20});
    // Margins that stood at the least value follow the paper, down to 0 and back. Those that were
    // set to 20 stay, even where the paper would allow less.
    EXPECT_NEAR(choose("A4 (Borderless)").top, 20, 0.01);
}

TEST_F(RealPrinter, AnotherPrinterGetsThePaperAlsoWhenItLeavesMoreWhite) {
    const std::string ppd = m_folder.File("white.ppd");
    // Makes a copy of an installed printer description in which one printable area is narrowed to
    // 72 points from the edges. 72 points are an inch, hence the 25.4 mm expected as the top
    // margin.
    test::RunProgram(
        "sed 's/^\\(.ImageableArea.*\\)\"18 36 577 806\"/\\1\"72 72 523 770\"/' "
        "/usr/share/ppd/cupsfilters/Generic-PDF_Printer-PDF.ppd >" +
        ppd);
    // The queue sends its output to /dev/null; it only has to exist to be chosen.
    test::RunProgram("lpadmin -p white -E -v file:///dev/null -P " + ppd + " 2>&1");
    m_printer.SetPaperSize({297, 210});
    test::AnswerPrint({.inDialog = true, .choices = {{"printers", "white"}}});
    EXPECT_TRUE(m_printer.RunPrintDialog(nullptr));
    EXPECT_EQ(m_printer.Name(), "white");
    EXPECT_NEAR(m_printer.PaperSize().x, 297, 0.2);
    EXPECT_NEAR(m_printer.Margins().top, 25.4, 0.2);
    test::RunProgram("lpadmin -x white");
}

TEST_F(RealPrinter, AnotherPrinterGetsThePaperButNotTheQuality) {
    test::RunProgram(
        "lpadmin -p other -E -v file:///dev/null "
        "-P /usr/share/ppd/cupsfilters/Generic-PDF_Printer-PDF.ppd 2>&1");
    const std::pair<std::string, std::string> paper{"pageSizeCombo", "A5"};
    const auto run = [](Printer& printer, test::PrintAnswer answer) {
        answer.inDialog = true;
        test::AnswerPrint(std::move(answer));
        EXPECT_TRUE(printer.RunPrintDialog(nullptr));
        return printer.SaveSettings();
    };
    Printer usual;
    // The measure for all cases below: a fresh Printer that went to the other queue and A5 and
    // never had another resolution.
    const auto expected = run(usual, {.choices = {{"printers", "other"}, paper}});
    const auto fine = run(m_printer, {.choices = {paper, {"", "1200 dpi"}}});
    // Whether the properties are opened for this printer, the one before or none.
    for (const test::PrintAnswer& answer :
         {test::PrintAnswer{.choices = {{"printers", "other"}, paper}},
          test::PrintAnswer{.choices = {paper}, .thenPrinter = "other"},
          test::PrintAnswer{.thenPrinter = "other"}}) {
        // Each round starts again from the first queue with A5 and 1200 dpi. The result must equal
        // the expected bytes, so the paper came along and the resolution didn't. The last answer
        // doesn't choose a paper at all; its A5 comes from these settings.
        ASSERT_TRUE(m_printer.LoadSettings(fine));
        EXPECT_EQ(run(m_printer, answer), expected);
        EXPECT_EQ(m_printer.Name(), "other");
        EXPECT_EQ(m_printer.PaperName(), "A5");
    }
    test::RunProgram("lpadmin -x other");
}

TEST_F(RealPrinter, KeepsItsPaperWhenAFileGetsAnother) {
    m_printer.SetPaperSize({210, 297});
    const auto settings = m_printer.SaveSettings();
    test::AnswerPrint({.inDialog = true,
                       .choices = {{"printers", "Print to File (PDF)"}, {"pageSizeCombo", "A3"}}});
    EXPECT_TRUE(m_printer.RunPrintDialog(nullptr));
    EXPECT_NEAR(m_printer.PaperSize().x, 297, 0.2);
    // While a file is the target, its A3 is in force, but what would be saved is still the state
    // of the printer. AbortDoc gives up the file, though no document was begun, and the width goes
    // from 297 back to 210.
    EXPECT_EQ(m_printer.SaveSettings(), settings);
    m_printer.AbortDoc();
    EXPECT_NEAR(m_printer.PaperSize().x, 210, 0.2);
}

TEST_F(RealPrinter, OnlyWholeDocumentsBecomeJobs) {
    // With -W all, finished jobs are listed as well, so a job that was made and quickly done would
    // be noticed, too.
    const std::string before = test::RunProgram("lpstat -W all -o");
    PrintPages(1);
    m_printer.AbortDoc();
    EXPECT_EQ(test::RunProgram("lpstat -W all -o"), before);
    EXPECT_TRUE(std::filesystem::is_empty(m_folder.Path()));
    // The queue now refuses jobs. Starting and drawing still succeed, so the refusal first shows
    // in EndDoc. The queue must accept again afterwards, because the other tests print on it.
    test::RunProgram("cupsreject paper");
    PrintPages(1);
    EXPECT_FALSE(m_printer.EndDoc());
    EXPECT_FALSE(m_printer.ErrorText().empty());
    test::RunProgram("cupsaccept paper");
}

TEST_F(RealPrinter, CopiesAreMade) {
    m_printer.SetCopies(3);
    PrintPages(1);
    ASSERT_TRUE(m_printer.EndDoc());
    WaitForJobs();
    // One page in three copies arrives as three pages in the output.
    EXPECT_EQ(test::RenderPdf(m_output).size(), 3u);
}

}  // namespace
}  // namespace qm
