#include "platform/services.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/transfer.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr const char* kOwnFormat = "application/x-qm-scanparameters";

TransferData SomeData() {
    TransferFormat own{kOwnFormat, std::vector<uint8_t>(5536)};
    own.bytes[0] = 1;
    own.bytes[5535] = 255;
    return {own, TextTransfer("Grüße 写真"), FilesTransfer({"/a b/ü.tif", "/c#%41.jpg"})};
}

TEST(Transfer, TheClipboardKeepsEveryFormatByteForByte) {
    const TransferData data = SomeData();
    SetClipboard(data);
    for (const TransferFormat& format : data) {
        EXPECT_TRUE(IsClipboardFormatAvailable(format.name));
        EXPECT_EQ(GetClipboard(format.name), format.bytes) << format.name;
    }
    EXPECT_EQ(GetClipboard("application/x-nothing"), std::nullopt);
}

TEST(Transfer, DropsReachTheirTargetAndFilesComeAsAMessage) {
    test::AddTemplate("dialog 90040 \"Drop\"\n  list 5 100x50\n  picture 6 20x20");
    const HWND dialog = CreateDialogParam(90040, nullptr, nullptr);
    Drop seen;
    std::vector<uint8_t> bytes;
    RegisterDragDrop(
        GetDlgItem(dialog, 5),
        {.over =
             [](const Drop& drop) { return drop.Has(kOwnFormat) ? unsigned(DROPEFFECT_MOVE) : 0U; },
         .drop =
             [&](const Drop& drop) {
                 seen = drop;
                 bytes = drop.data(kOwnFormat);
                 return unsigned(DROPEFFECT_MOVE);
             }});
    const TransferData data = SomeData();
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {7, 8}, data, MK_CONTROL),
              unsigned(DROPEFFECT_MOVE));
    EXPECT_EQ(seen.point, (POINT{7, 8}));
    EXPECT_EQ(seen.keys, unsigned(MK_CONTROL));
    EXPECT_EQ(bytes, data[0].bytes);
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {7, 8}, {TextTransfer("x")}), 0U);

    static std::vector<std::string> files;
    DragAcceptFiles(GetDlgItem(dialog, 6), true);
    SubclassWindow(GetDlgItem(dialog, 6),
                   [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
                       if (message == WM_DROPFILES)
                           files = reinterpret_cast<const FileDrop*>(lParam)->files;
                       return DefWindowProc(window, message, wParam, lParam);
                   });
    test::DropOn(GetDlgItem(dialog, 6), {}, data);
    EXPECT_EQ(files, (std::vector<std::string>{"/a b/ü.tif", "/c#%41.jpg"}));
    DestroyWindow(dialog);
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {}, data), 0U);
}

TEST(Services, DocumentsAreOpenedOnlyWhenTheyExist) {
    test::OpenedDocuments();
    const test::TempFolder folder;
    const std::string file = folder.File("a; rm -rf x.html");
    EXPECT_FALSE(OpenDocument(file));
    std::ofstream(file) << "x";
    EXPECT_TRUE(OpenDocument(file));
    EXPECT_TRUE(OpenDocument("https://example.org/help?a=1&b=2"));
    EXPECT_EQ(test::OpenedDocuments(),
              (std::vector<std::string>{file, "https://example.org/help?a=1&b=2"}));
    EXPECT_FALSE(PlaySoundFile("/nowhere/ready.wav"));
}

TEST(Services, PrintsToPdfAndLeavesNoHalfFile) {
    const test::TempFolder folder;
    const std::string path = folder.File("page.pdf");
    Printer printer;
    printer.PrintToPdf(path);
    printer.SetResolution(300);
    printer.SetPaperSize({2970, 2100});
    EXPECT_TRUE(printer.IsLandscape());
    EXPECT_EQ(printer.PaperSize(), (SIZE{2970, 2100}));
    const RECT paper = printer.PaperRect();
    // 297 mm at 300 dots per inch are 3507.9 dots.
    EXPECT_NEAR(paper.right - paper.left, 3508, 2);
    EXPECT_LE(paper.left, 0);

    const BITMAPINFOHEADER header{.biWidth = 1, .biHeight = 1, .biBitCount = 24};
    const uint8_t pixel[4] = {10, 20, 30, 0};
    const auto print = [&] {
        return printer.StartDoc("Test") && printer.StartPage() &&
               printer.DrawRows({0, 0, 300, 300}, header, pixel) &&
               printer.DrawText({0, 300, 900, 400}, "Text", {.lfHeight = -40}, 0, 0) &&
               printer.EndPage() && printer.StartPage() && printer.EndPage();
    };
    EXPECT_TRUE(print());
    EXPECT_TRUE(printer.EndDoc());
    std::ifstream stream(path);
    std::string start(4, ' ');
    stream.read(start.data(), 4);
    EXPECT_EQ(start, "%PDF");

    EXPECT_TRUE(print());
    printer.AbortDoc();
    EXPECT_FALSE(std::filesystem::exists(path));

    const std::vector<uint8_t> settings = printer.SaveSettings();
    Printer other;
    EXPECT_TRUE(other.LoadSettings(settings));
    EXPECT_EQ(other.PaperSize(), printer.PaperSize());
    EXPECT_EQ(other.Resolution(), 300);
    for (size_t length = 0; length < settings.size(); ++length) {
        EXPECT_FALSE(other.LoadSettings(std::span(settings).first(length))) << length;
    }
    Printer nowhere;
    nowhere.PrintToPdf("/nowhere/page.pdf");
    EXPECT_FALSE(nowhere.StartDoc("x"));
}

TEST(Services, EveryPointHasAMonitor) {
    MONITORINFO info;
    ASSERT_TRUE(GetMonitorInfo(MonitorFromPoint({-5000, 90000}), &info));
    EXPECT_TRUE(info.primary);
    EXPECT_EQ(info.rcMonitor.right, GetSystemMetrics(SM_CXSCREEN));
    EXPECT_FALSE(GetMonitorInfo(nullptr, &info));
}

TEST(Services, MessageBoxesAnswerCarefullyInTests) {
    EXPECT_EQ(MessageBox(nullptr, "Replace?", "", MB_YESNO), IDNO);
    test::AnswerAlert(IDYES);
    EXPECT_EQ(MessageBox(nullptr, "Delete?", "", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(test::LastAlert(), "Delete?");
}

}  // namespace
}  // namespace qm
