/*
 * Exercises what the program asks of the desktop: clipboard and drops, opening documents,
 * monitors, message boxes, file dialogs, number formats and the trash. Dialogs that wait for a
 * person get their answers or keys queued before they are opened, since the call doesn't return
 * until they close. Tests that touch files work in a temporary folder, and the trash is led there
 * through an environment variable. Where the system lacks a tool or a permission, the test is
 * skipped.
 */
#include "platform/services.h"

#include <gtest/gtest.h>
#include <sys/mount.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/test_desktop.h"
#include "platform/transfer.h"
#include "support/environment.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr const char* kOwnFormat = "application/x-qm-scanparameters";

// Old archives hold names that are no UTF-8.
const std::vector<std::string> kFiles{"/a b/ü.tif", "/c#%41.jpg", "/K\xFChe?.jpg",
                                      "/two\nlines.jpg"};

// The zeros between the first and last byte would cut the data short if it were handled as a C
// string, and the 255 at the end shows whether the tail arrives.
TransferData SomeData() {
    TransferFormat own{kOwnFormat, std::vector<uint8_t>(5536)};
    own.bytes[0] = 1;
    own.bytes[5535] = 255;
    return {own, TextTransfer("Grüße 写真"), FilesTransfer(kFiles)};
}

TEST(Transfer, TheClipboardKeepsEveryFormatByteForByte) {
    const TransferData data = SomeData();
    SetClipboard(data);
    for (const TransferFormat& format : data) {
        EXPECT_TRUE(IsClipboardFormatAvailable(format.name));
        EXPECT_EQ(GetClipboard(format.name), format.bytes) << format.name;
    }
    // A format that isn't there gives no value at all, which is different from empty bytes.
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
                 // The bytes are fetched while the drop is being handled, and compared after it.
                 bytes = drop.data(kOwnFormat);
                 return unsigned(DROPEFFECT_MOVE);
             }});
    const TransferData data = SomeData();
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {7, 8}, data, MK_CONTROL),
              unsigned(DROPEFFECT_MOVE));
    EXPECT_EQ(seen.point, (POINT{7, 8}));
    EXPECT_EQ(seen.keys, unsigned(MK_CONTROL));
    EXPECT_EQ(bytes, data[0].bytes);
    // The drop handler would answer DROPEFFECT_MOVE, so 0 shows that the refusal of the over
    // handler decides.
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {7, 8}, {TextTransfer("x")}), 0U);

    static std::vector<std::string> files;
    DragAcceptFiles(GetDlgItem(dialog, 6), true);
    SubclassWindow(GetDlgItem(dialog, 6),
                   [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
                       if (message == WM_DROPFILES)
                           files = reinterpret_cast<const FileDrop*>(lParam)->files;
                       return DefWindowProc(window, message, wParam, lParam);
                   });
    // The data offers three formats, but this window has only asked for files and gets them as
    // WM_DROPFILES.
    test::DropOn(GetDlgItem(dialog, 6), {}, data);
    EXPECT_EQ(files, kFiles);
    DestroyWindow(dialog);
    // With the dialog gone, a drop finds no target and is refused.
    EXPECT_EQ(test::DropOn(GetDlgItem(dialog, 5), {}, data), 0U);
}

TEST(Transfer, AFolderThatIsDroppedOnAFieldArrivesAsItsPath) {
    test::AddTemplate("dialog 90041 \"Drop\"\n  edit 5 100x12");
    const HWND dialog = CreateDialogParam(90041, nullptr, nullptr);
    SetDlgItemText(dialog, 5, "/before");
    test::DropOn(GetDlgItem(dialog, 5), {}, {FilesTransfer({"/scans/für Anna"})});
    // The path replaces the text of the field and isn't inserted into it, so nothing of "/before"
    // remains.
    EXPECT_EQ(GetDlgItemText(dialog, 5), "/scans/für Anna");
    DestroyWindow(dialog);
}

TEST(Services, DocumentsAreOpenedOnlyWhenTheyExist) {
    // Takes away what earlier tests have opened, because the check at the end wants exactly the
    // two documents of this one.
    test::OpenedDocuments();
    const test::TempFolder folder;
    // To a shell the semicolon would end the command. The name has to arrive in one piece, like
    // the & in the address below.
    const std::string file = folder.File("a; rm -rf x.html");
    EXPECT_FALSE(OpenDocument(file));
    std::ofstream(file) << "x";
    EXPECT_TRUE(OpenDocument(file));
    EXPECT_TRUE(OpenDocument("https://example.org/help?a=1&b=2"));
    EXPECT_EQ(test::OpenedDocuments(),
              (std::vector<std::string>{file, "https://example.org/help?a=1&b=2"}));
}

TEST(Services, EveryPointHasAMonitor) {
    MONITORINFO info;
    // The point lies far outside any usual screen, and still the answer is the primary monitor and
    // not null.
    ASSERT_TRUE(GetMonitorInfo(MonitorFromPoint({-5000, 90000}), &info));
    EXPECT_TRUE(info.primary);
    RECT screen;
    GetWindowRect(GetDesktopWindow(), &screen);
    EXPECT_EQ(info.rcMonitor.right, screen.right);
    EXPECT_FALSE(GetMonitorInfo(nullptr, &info));
}

TEST(Services, MessageBoxesAnswerCarefullyInTests) {
    // No answer has been prepared here, so the box gives the one that changes nothing. AnswerAlert
    // then sets the answer for the box that follows.
    EXPECT_EQ(MessageBox(nullptr, "Replace?", "", MB_YESNO), IDNO);
    test::AnswerAlert(IDYES);
    EXPECT_EQ(MessageBox(nullptr, "Delete?", "", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(test::LastAlert(), "Delete?");
}

TEST(FileDialogs, GiveWhatIsSavedItsExtensionAndAskBeforeItReplacesAFile) {
    const test::TempFolder folder;
    for (const char* name : {"album.pdf", "Anna 1.2.2026.pdf"}) std::ofstream(folder.File(name));
    struct Case {
        const char* name;
        std::vector<std::string> chosen;
    };
    // The extension is added unless the name already has it in upper or lower case. What follows
    // the last point of a date, as in "28.12.2026", is no extension. Quotation marks are dropped.
    // The last two names meet existing files only once ".pdf" has been added, so the question must
    // be asked about the completed name; an empty list means that nothing was chosen.
    const Case cases[] = {{"new", {folder.File("new.pdf")}},
                          {"new.PDF", {folder.File("new.PDF")}},
                          {"Anna 28.12.2026", {folder.File("Anna 28.12.2026.pdf")}},
                          {"The \"old\" mill", {folder.File("The old mill.pdf")}},
                          {"album", {}},
                          {"Anna 1.2.2026", {}}};
    for (const auto& [name, chosen] : cases) {
        FileDialog dialog{.owner = nullptr,
                          .folder = folder.Path(),
                          .name = name,
                          .filters = {{"PDF files", "*.pdf"}},
                          .extension = "pdf",
                          .save = true};
        // "Save", "No" to the question, "Cancel".
        test::TypeIntoFileDialog(chosen.empty() ? "\n\n\x1b" : "\n");
        EXPECT_EQ(ChooseFiles(dialog), chosen) << name;
    }
}

TEST(FileDialogs, DeleteNothing) {
    const test::TempFolder folder;
    const std::string path = folder.File("album.pdf");
    std::ofstream(path).flush();
    for (int control = 0; control < 10; ++control) {
        // The tabs move the focus one control further in each round, so that the Delete key is
        // tried on ten places of the dialog.
        FileDialog dialog{.owner = nullptr, .folder = folder.Path(), .name = "album.pdf"};
        // "Yes" to a question, and twice "Cancel".
        const std::string keys = std::string(control, '\t') + "\x7f\t\n\x1b\x1b\x1b";
        test::TypeIntoFileDialog(keys.c_str());
        ChooseFiles(dialog);
        // Stops at the first loss, since later rounds need the same file.
        ASSERT_TRUE(std::filesystem::exists(path)) << control;
    }
}

// Runs in a process of its own, see below.
TEST(Services, DISABLED_NumbersHavePoints) { EXPECT_EQ(std::strtod("1.5", nullptr), 1.5); }

TEST(Services, NumbersHavePointsWherePeopleWriteCommas) {
    const test::TempFolder folder;
    // Builds a Polish locale in the temporary folder, so the test doesn't depend on which ones are
    // installed. LOCPATH tells the C library below to look there.
    const std::string make = "localedef -i pl_PL -f UTF-8 " + folder.File("pl_PL.UTF-8");
    if (std::system((make + " >/dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << "localedef or its Polish source isn't there";
    // The link is read here because in the shell it would lead to the shell itself.
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    // A locale is taken from the environment when a program starts, hence the second process. With
    // a decimal comma strtod would stop at the point and give 1. The filter has to match a name to
    // its end, so it finds the disabled test but not this one, which would start itself again and
    // again.
    EXPECT_EQ(std::system(("LOCPATH=" + folder.Path().string() + " LC_ALL=pl_PL.UTF-8 '" + program +
                           "' --gtest_also_run_disabled_tests --gtest_filter=*NumbersHavePoints" +
                           " >/dev/null 2>&1")
                              .c_str()),
              0);
}

TEST(Trash, RefusesFilesWhoseNamesHaveNoRoomForItsNotes) {
    const test::TempFolder folder;
    const test::Variable data("XDG_DATA_HOME", folder.File("data"));
    test::UseTrashOfDesktop();
    // The trash keeps a note beside each file, named like it with ".trashinfo" added, and file
    // systems commonly allow 255 bytes. A name of 250 would need 260. One of 241 would need 251,
    // and is refused as well.
    for (const size_t length : {10, 200, 241, 250}) {
        const std::string path = folder.File(std::string(length, 'n'));
        // The second file of the same name must find a place beside the first in the trash.
        for (int namesakes = 0; namesakes < 2; ++namesakes) {
            std::ofstream(path) << "x";
            EXPECT_EQ(MoveToTrash(path), length <= 200) << length;
            EXPECT_EQ(std::filesystem::exists(path), length > 200) << length;
        }
    }
    using Files = std::filesystem::directory_iterator;
    const std::string notes = folder.File("data/Trash/info");
    // Two accepted lengths, two files each. The refused ones leave no note behind.
    EXPECT_EQ(std::distance(Files(notes), Files()), 4);
}

TEST(Trash, RefusesFilesOfADiskThatIsFull) {
    const test::TempFolder folder;
    const test::Variable data("XDG_DATA_HOME", folder.File("data"));
    test::UseTrashOfDesktop();
    const std::string disk = folder.File("disk");
    std::filesystem::create_directory(disk);
    // With room for itself, the three folders of the trash, ten files, and six notes.
    if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "nr_inodes=20") != 0)
        GTEST_SKIP() << "nothing can be mounted here";
    for (char name = '0'; name <= '9'; ++name) std::ofstream(disk + "/" + name) << name;
    int moved = 0;
    for (char name = '0'; name <= '9'; ++name) {
        // Moving a file within its disk takes no new inode, but its note does, so the trash fails
        // after some files. A file that is refused has to be where it was.
        const bool isMoved = MoveToTrash(disk + "/" + name);
        EXPECT_EQ(std::filesystem::exists(disk + "/" + name), !isMoved) << name;
        moved += isMoved;
    }
    EXPECT_GT(moved, 0);
    EXPECT_LT(moved, 10);
    // Detaches the disk even if something on it is still in use, before the temporary folder is
    // removed.
    umount2(disk.c_str(), MNT_DETACH);
}

}  // namespace
}  // namespace qm
