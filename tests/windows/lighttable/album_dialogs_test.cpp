/*
 * Opens the dialogs for searching, exporting, deleting and card import and plays the person in
 * front of them. A test first queues its clicks, the path the file chooser gives and the answers
 * to alerts, and only then calls the function under test, because that call doesn't return while
 * its dialog is open. What came of it is read from the returned value, the text of the last alert
 * and the files on the disk. The fixture gives the tests a data home and sets the global album
 * settings before and after each one.
 */
#include "windows/lighttable/album_dialogs.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "dialogs/card_import.h"
#include "dialogs/export_choice.h"
#include "dialogs/move_and_rename.h"
#include "dialogs/search_place.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/companion_files.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "platform/base/volumes.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/tagged_picture.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/notices/trash.h"
#include "windows/lighttable/card_import_dialog.h"
#include "windows/lighttable/delete_pictures.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// Settings are global and outlive a test, so the constructor sets what the tests start from, and
// the destructor clears the album folder and the current album again.
class AlbumDialogs : public testing::Test {
 protected:
    AlbumDialogs() {
        fs::create_directory(File("base"));
        StoreText(WritableGeneralSettings().specialAlbumFolder, File("base"));
        SetCurrentAlbumName("");
        // Without this, a stick in the machine that runs the tests could turn up in the import
        // dialog.
        test::UseRemovableVolumes({});
        EXPECT_TRUE(OpenPreferenceFile());
    }
    ~AlbumDialogs() override {
        // Closed here because m_home is destroyed only after this body, and Windows normally
        // refuses to delete a file that is still open.
        gPreferenceFile.Close();
        StoreText(WritableGeneralSettings().specialAlbumFolder, "");
        SetCurrentAlbumName("");
    }
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    // Stores the path itself as the content, so files at different paths differ. The stream is a
    // temporary, closed at the end of its statement, so the file is complete when the path is
    // returned.
    std::string Write(const std::string& path) const {
        fs::create_directories(fs::path(path).parent_path());
        std::ofstream(path) << path;
        return path;
    }
    // Ends with a slash, so that an album's name can be appended directly, and follows from the
    // folder that the constructor has put into the settings.
    std::string Albums() const { return File("base/Quillomere/Albums/"); }

 private:
    test::DataHome m_home;
};

TEST_F(AlbumDialogs, SearchInAnAlbumOrAFolder) {
    using dialogs::search_place::kInAlbum;
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    // The search starts outside the albums, so the box is off. Ticking it gives the folder of
    // "Trip", the one album there is, without a file chooser.
    test::WhenModal([](HWND dialog) {
        EXPECT_FALSE(IsItemChecked(dialog, kInAlbum));
        test::ClickItem(dialog, kInAlbum);
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(ChooseSearchFolder(nullptr, File("")), Albums() + "Trip/");
    // Now the search starts in an album, recognized even without a slash at its end. Unticking the
    // box leads to the file chooser, whose "base" comes back as "base/".
    test::WhenModal([](HWND dialog) {
        EXPECT_TRUE(IsItemChecked(dialog, kInAlbum));
        test::ClickItem(dialog, kInAlbum);
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerFile({File("base")});
    EXPECT_EQ(ChooseSearchFolder(nullptr, Albums() + "Trip"), File("base/"));
    // The folder that holds the albums is itself a valid place and comes back unchanged when
    // nothing is clicked but OK.
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    EXPECT_EQ(ChooseSearchFolder(nullptr, Albums()), Albums());
}

TEST_F(AlbumDialogs, ExportOnlyWhatWasChosen) {
    using namespace dialogs::export_choice;
    std::vector<AlbumEntry> entries(2);
    entries[0].path = Write(File("a.jpg"));
    entries[1].path = Write(File("b.jpg"));
    // Only this entry is marked and neither is selected, so the dialog can't offer kSelected
    // although the caller asks for it below.
    entries[1].mark = kMarkedByPerson;
    fs::create_directory(File("out"));
    test::WhenModal([](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kSelected)));
        test::ClickItem(dialog, kMarked);
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerFile({File("out")});
    // Goes in as the proposal and comes back as what was chosen, here kMarked. The next call
    // relies on this: it clicks only OK and so exports b.jpg alone.
    PictureChoice choice = PictureChoice::kSelected;
    EXPECT_EQ(ExportAlbum(nullptr, entries, choice), File("out/"));
    EXPECT_EQ(choice, PictureChoice::kMarked);
    EXPECT_FALSE(fs::exists(File("out/a.jpg")));
    EXPECT_TRUE(fs::exists(File("out/b.jpg")));

    // Nothing is replaced without a yes.
    std::ofstream(File("out/b.jpg")) << "older";
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    test::AnswerFile({File("out")});
    test::AnswerAlert(IDNO);
    EXPECT_FALSE(ExportAlbum(nullptr, entries, choice));
    // "older" has 5 bytes. The original holds its whole path, which is longer than the 5
    // characters of "b.jpg", so the size tells which of the two is there.
    EXPECT_EQ(fs::file_size(File("out/b.jpg")), 5);
    EXPECT_EQ(test::LastAlert().find("These files were not copied"), 0) << "nothing was";

    // What isn't there yet is copied then, too, and people hear what another file has kept out.
    test::WhenModal([](HWND dialog) {
        // With both entries chosen, a no keeps only b.jpg as it was. Because a.jpg is copied, the
        // folder is returned this time, where the call before gave nothing.
        test::ClickItem(dialog, kAll);
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerFile({File("out")});
    test::AnswerAlert(IDNO);
    EXPECT_EQ(ExportAlbum(nullptr, entries, choice), File("out/"));
    EXPECT_TRUE(fs::exists(File("out/a.jpg")));
    EXPECT_EQ(fs::file_size(File("out/b.jpg")), 5);
    const std::string told = test::LastAlert();
    EXPECT_EQ(told.find("These files were not copied"), 0) << told;
    EXPECT_NE(told.find("b.jpg"), std::string::npos) << told;
    EXPECT_EQ(told.find("a.jpg"), std::string::npos) << told;
}

// People retouch what they have exported, and export the album again when it has new pictures.
TEST_F(AlbumDialogs, ExportNamesTheCopiesThatHaveChangedSince) {
    std::vector<AlbumEntry> entries(3);
    for (int n = 0; n < 3; ++n) entries[n].path = Write(File(std::to_string(n) + ".jpg"));
    fs::create_directory(File("out"));
    // Sets up the answers anew for each call, as they are used up, and starts from kAll, so an
    // earlier choice has no influence.
    const auto exportAll = [&] {
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        test::AnswerFile({File("out")});
        PictureChoice choice = PictureChoice::kAll;
        ExportAlbum(nullptr, entries, choice);
    };
    exportAll();
    // The second export finds its own copies untouched and has to pass without a question.
    exportAll();
    EXPECT_EQ(test::LastAlert(), "") << "nothing has changed";
    for (const char* const name : {"out/0.jpg", "out/2.jpg"}) {
        std::ofstream(File(name)) << "retouched";
        // An hour ahead is more than the rounding of a file system's times, so the copy surely
        // counts as changed.
        fs::last_write_time(File(name), fs::file_time_type::clock::now() + std::chrono::hours(1));
    }
    std::string question;
    // The text is taken while the question is open, since a later alert about files that weren't
    // copied would replace it.
    test::AnswerAlert(IDNO, [&] { question = test::LastAlert(); });
    exportAll();
    // The names stand in the order of the entries, and 1.jpg, which nobody has touched, is not
    // between them.
    EXPECT_TRUE(question.ends_with("\n0.jpg\n2.jpg")) << question;
    // "retouched" has 9 bytes, so the no has kept the edited copy.
    EXPECT_EQ(fs::file_size(File("out/2.jpg")), 9);
}

// The camera has begun its numbers anew, and the originals of the first ones may be gone.
TEST_F(AlbumDialogs, ExportAsksBeforeItReplacesOtherPhotographs) {
    // Each picture has 60 * 40 = 2400 pixels of one level, so the files are equally large and
    // differ only in the time taken and the level.
    const auto photograph = [](const std::string& path, const std::string& taken, uint8_t level) {
        TiffDirectory tags;
        tags.SetTagText(36867, taken);
        test::WriteTaggedPicture(path, tags, 60, 40, std::vector<uint8_t>(60 * 40, level));
    };
    fs::create_directory(File("out"));
    photograph(File("out/1.tif"), "2026:12:01 08:00:00", 1);
    // Quick disks would else give both files one time, as an unchanged copy has it.
    fs::last_write_time(File("out/1.tif"),
                        fs::file_time_type::clock::now() - std::chrono::hours(1));
    photograph(File("out/2.tif"), "2026:12:20 08:00:00", 2);
    // Shares its name with out/1.tif but was taken 19 days later, so it is another photograph.
    photograph(File("1.tif"), "2026:12:20 07:00:00", 3);
    photograph(File("2.tif"), "2026:12:20 08:00:00", 4);  // the same one, edited
    const auto before = ReadWholeFile(File("out/1.tif"));
    std::vector<AlbumEntry> entries(2);
    entries[0].path = File("1.tif");
    entries[1].path = File("2.tif");
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    test::AnswerFile({File("out")});
    // A no to the first question ends it here: neither file is new in the folder, so nothing is
    // copied and nothing returned.
    test::AnswerAlert(IDNO);
    PictureChoice choice = PictureChoice::kAll;
    EXPECT_FALSE(ExportAlbum(nullptr, entries, choice));
    EXPECT_NE(test::LastAlert().find("1.tif"), std::string::npos) << "though both have one size";

    // The first yes lets 2.tif be replaced, and the second answer decides about 1.tif alone. The
    // no has to come first, because after a yes out/1.tif no longer has the bytes in before.
    for (const int answer : {IDNO, IDYES}) {
        test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
        test::AnswerFile({File("out")});
        test::AnswerAlert(IDYES);
        test::AnswerAlert(answer);
        EXPECT_EQ(ExportAlbum(nullptr, entries, choice), File("out/"));
        EXPECT_EQ(ReadWholeFile(File("out/1.tif")) == before, answer == IDNO);
        EXPECT_EQ(ReadWholeFile(File("out/2.tif")), ReadWholeFile(File("2.tif")));
    }
}

TEST_F(AlbumDialogs, ExportTellsWhichCopiesAreNotTurned) {
    std::vector<AlbumEntry> entries(3);
    for (int n = 0; n < 3; ++n)
        entries[n].path = Write(File("picture" + std::to_string(n) + ".tif"));
    // A turn that is still waiting isn't in the file, so its copy shows the picture unturned and
    // has to be named.
    entries[1].turn = WaitingTurn{{false, false, true}};
    entries[2].turn = WaitingTurn{{}};  // turned back
    fs::create_directory(File("out"));
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    test::AnswerFile({File("out")});
    test::AlertList alerts;
    PictureChoice choice = PictureChoice::kAll;
    EXPECT_EQ(ExportAlbum(nullptr, entries, choice), File("out/"));
    // One alert covers the whole export. The test stops here if there is none, as the next lines
    // read the first text.
    ASSERT_EQ(alerts.texts.size(), 1u);
    EXPECT_NE(alerts.texts[0].find("picture1"), std::string::npos) << alerts.texts[0];
    EXPECT_EQ(alerts.texts[0].find("picture2"), std::string::npos) << alerts.texts[0];
}

TEST_F(AlbumDialogs, DeletedPicturesGoToTheTrashWithAllThatBelongsToThem) {
    const std::string raw = Write(File("p/a.CRW")), kept = Write(File("p/b.jpg"));
    Write(File("p/a.thm"));
    fs::create_directory(File("trash"));
    test::UseTrash(File("trash"));
    test::AnswerAlert(IDNO);
    EXPECT_TRUE(DeletePictures(nullptr, {raw}).empty());
    // The question gives the folder and the number of pictures: a.thm goes along with a.CRW but
    // isn't counted.
    EXPECT_TRUE(test::LastAlert().ends_with("\"p\": 1")) << test::LastAlert();
    EXPECT_TRUE(fs::exists(raw));

    test::AnswerAlert(IDYES);
    // Returns the pictures that were deleted, without their companions; after a no it was empty.
    EXPECT_EQ(DeletePictures(nullptr, {raw}), std::vector{raw});
    EXPECT_TRUE(fs::exists(File("trash/a.CRW")));
    EXPECT_TRUE(fs::exists(File("trash/a.thm")));
    // Only b.jpg is left of the three files, so nothing but the picture and its companion has
    // gone.
    EXPECT_EQ(std::distance(fs::directory_iterator(File("p")), {}), 1);
}

TEST_F(AlbumDialogs, TheQuestionAboutTheOpenPictureStopsTheWholeDeletion) {
    const std::string open = Write(File("p/a.jpg")), other = Write(File("p/b.jpg"));
    // Makes the first file the open picture, which brings up a question of its own before the
    // usual one.
    WritableCurrentImage().path = open;
    fs::create_directory(File("trash"));
    test::UseTrash(File("trash"));
    std::string question;
    test::AnswerAlert(IDYES, [&] { question = test::LastAlert(); });  // and no to the second one
    EXPECT_TRUE(DeletePictures(nullptr, {open, other}).empty());
    EXPECT_TRUE(question.ends_with("\na.jpg")) << question;
    EXPECT_TRUE(fs::exists(open));
    EXPECT_TRUE(fs::exists(other));
    // The current image is global, and the fixture doesn't reset it.
    WritableCurrentImage() = {};
}

// Memory cards come and go, also while a question is open, and have files of the same names.
TEST_F(AlbumDialogs, TheAnswerAboutACardDoesNotMeanTheNextOne) {
    const std::string picture = Write(File("card/a.jpg"));
    // Puts another file at the same path while the question is open. Write stores the path, so
    // even size and content are the same on both cards.
    const auto insertOther = [&] {
        fs::rename(File("card"), File("first"));
        Write(picture);
    };
    const auto insertFirst = [&] {
        // The other card has to go first, as its folder has the name that the first one gets back.
        fs::remove_all(File("card"));
        fs::rename(File("first"), File("card"));
    };
    fs::create_directory(File("trash"));
    test::UseTrash(File("trash"));
    // The yes was meant for the first card, so nothing is deleted, and the file that now has this
    // path stays.
    test::AnswerAlert(IDYES, insertOther);
    EXPECT_TRUE(DeletePictures(nullptr, {picture}).empty());
    EXPECT_TRUE(fs::exists(picture));

    insertFirst();
    test::UseTrash("");  // so that there is a question whether to delete them for good
    test::AnswerAlert(IDYES);
    // The swap comes at the second question here, so a check made only after the first one would
    // miss it.
    test::AnswerAlert(IDYES, insertOther);
    EXPECT_TRUE(DeletePictures(nullptr, {picture}).empty());
    EXPECT_TRUE(fs::exists(picture));

    insertFirst();
    test::AnswerAlert(IDYES, insertOther);
    // Unlike DeletePictures, this returns what was not removed: the folder itself after the swap,
    // and nothing once it is gone.
    EXPECT_EQ(MoveFilesToTrash(nullptr, {File("card")}), std::vector{File("card")});
    EXPECT_TRUE(fs::exists(picture));
    test::AnswerAlert(IDYES);
    EXPECT_TRUE(MoveFilesToTrash(nullptr, {File("card")}).empty());
    EXPECT_FALSE(fs::exists(picture));
}

TEST_F(AlbumDialogs, NamesPicturesThatOnlyOtherProgramsCanRead) {
    const std::string picture = Write(File("lake.jpg")), other = Write(File("scan.tif"));
    // The third argument lists the pictures that only other programs can read; the question has to
    // name those and leave out the rest.
    EXPECT_TRUE(DeletePictures(nullptr, {picture, other}, {other}).empty());
    EXPECT_NE(test::LastAlert().find("scan.tif"), std::string::npos);
    EXPECT_EQ(test::LastAlert().find("lake.jpg"), std::string::npos);
}

TEST_F(AlbumDialogs, DeletingAnAlbumMakesAnotherOneCurrent) {
    for (const char* const name : {"Ann", "Trip", "Work"})
        ASSERT_EQ(CreateAlbum(name), AlbumNameResult::kDone);
    const std::string picture = Write(Albums() + "Trip/a.jpg");
    Write(Albums() + "Trip/diary.txt");
    SetCurrentAlbumName("Trip");
    fs::create_directory(File("trash"));
    test::UseTrash(File("trash"));
    // Taken while the picture still exists, as it is gone from this path after the deletion.
    const std::string store = GetStorePath(TakePictureStore(picture, {}, false).name);
    test::AnswerAlert(IDYES);
    EXPECT_TRUE(DeleteAlbum(nullptr, "Trip"));
    EXPECT_NE(test::LastAlert().find("\"Trip\": 2"), std::string::npos) << "the diary goes, too";
    EXPECT_TRUE(fs::exists(store)) << "it may come back from the trash";
    EXPECT_TRUE(fs::exists(File("trash/Trip/a.jpg")));
    // Of "Ann" and "Work", the album that came after the deleted one takes its place.
    EXPECT_EQ(GetCurrentAlbumName(), "Work");
    // Appended to the albums' folder, these would mean that folder itself, the one above it or
    // something deeper than an album.
    for (const char* bad : {"", "..", "a/b"}) EXPECT_FALSE(DeleteAlbum(nullptr, bad)) << bad;
}

TEST_F(AlbumDialogs, ImportsFromTheCardThatWasChosen) {
    using namespace dialogs::card_import;
    test::WhenModal([](HWND dialog) {
        // The fixture has left no card, so there is nothing to import and the button stays off.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunCardImportDialog(nullptr, false));

    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    Write(File("card/DCIM/a.jpg"));
    test::UseRemovableVolumes({File("card/")});
    test::WhenModal([&](HWND dialog) {
        // The card was given as "card/", but the dialog goes on to the DCIM folder in it.
        EXPECT_EQ(GetItemText(dialog, kCards), File("card/DCIM/"));
        EXPECT_EQ(GetItemText(dialog, kAlbums), "Trip");
        test::ClickItem(dialog, IDOK);
    });
    std::optional<ImportRequest> request = RunCardImportDialog(nullptr, false);
    ASSERT_TRUE(request);
    EXPECT_EQ(request->destination, Albums() + "Trip/");
    EXPECT_EQ(request->naming.action, FileAction::kCopy);

    test::WhenModal([&](HWND dialog) {
        // Choosing the folder option isn't enough: the button stays off until a folder has been
        // picked.
        test::ClickItem(dialog, kToFolder);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::AnswerFile({File("base")});
        test::ClickItem(dialog, kChooseFolder);
        test::ClickItem(dialog, IDOK);
    });
    request = RunCardImportDialog(nullptr, true);
    ASSERT_TRUE(request);
    EXPECT_EQ(request->destination, File("base/"));
    fs::rename(File("base"), File("renamed"));
    test::WhenModal([&](HWND dialog) {
        // The folder is kept from the last import but has been renamed since. OK then names it in
        // an alert and leaves the dialog open, so it takes a click on Cancel to end it.
        test::AlertList alerts;
        test::ClickItem(dialog, IDOK);
        ASSERT_EQ(alerts.texts.size(), 1u);
        EXPECT_TRUE(alerts.texts[0].ends_with(File("base/")));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunCardImportDialog(nullptr, true));
    // The kept destination has to exist again, or Enter would fail below for the wrong reason.
    fs::rename(File("renamed"), File("base"));

    // Who is asked for an import begins it with Enter, who types elsewhere when a card comes
    // doesn't.
    for (const bool isOffered : {false, true}) {
        test::WhenModal([](HWND dialog) { test::Key(dialog, VK_RETURN); });
        EXPECT_EQ(RunCardImportDialog(nullptr, isOffered).has_value(), !isOffered);
    }
}

// The choice to empty the card stands in the dialog for new names, which isn't seen the next time.
TEST_F(AlbumDialogs, TheButtonSaysWhetherTheCardIsEmptied) {
    using namespace dialogs::card_import;
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    Write(File("card/DCIM/a.jpg"));
    test::UseRemovableVolumes({File("card/")});
    constexpr int kKeepNames = 1, kNewNames = 2;
    test::WhenModal([&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, IDOK), "Import");
        // Choosing the entry opens the second dialog at once, so its clicks have to be queued
        // before that, while the first dialog is still open.
        test::WhenModal([](HWND naming) {
            test::ClickItem(naming, dialogs::move_and_rename::kMove);
            test::ClickItem(naming, IDOK);
        });
        test::ChooseEntry(dialog, kRenaming, kNewNames);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunCardImportDialog(nullptr, false));

    test::WhenModal([&](HWND dialog) {
        // The import was cancelled, yet the choice to move has been kept and shows on the button
        // from the start.
        EXPECT_EQ(GetItemText(dialog, IDOK), "Move");
        test::ChooseEntry(dialog, kRenaming, kKeepNames);
        EXPECT_EQ(GetItemText(dialog, IDOK), "Import");
        test::ClickItem(dialog, IDOK);
    });
    const auto request = RunCardImportDialog(nullptr, true);
    ASSERT_TRUE(request);
    // Moving belongs to the new names, so going back to the old ones makes it a copy again.
    EXPECT_EQ(request->naming.action, FileAction::kCopy);
}

// Else the pictures of one house get the name of the house before it.
TEST_F(AlbumDialogs, AnImportShowsTheNewNameThatIsKeptFromTheLastOne) {
    using namespace dialogs::card_import;
    ASSERT_EQ(CreateAlbum("High Street"), AlbumNameResult::kDone);
    Write(File("card/DCIM/a.jpg"));
    test::UseRemovableVolumes({File("card/")});
    WriteImportSettings(
        {.renames = true, .naming = MoveAndRenameSettings{"%nWLake Road ", FileAction::kCopy}});
    constexpr int kKeepNames = 1;
    test::WhenModal([&](HWND dialog) {
        // The entry carries an example built from the kept name, so an outdated "Lake Road" is
        // seen before anything is imported.
        EXPECT_EQ(ComboGetSelectedText(dialog, kRenaming),
                  "Rename files during import: Lake Road .jpg");
        test::ChooseEntry(dialog, kRenaming, kKeepNames);
        EXPECT_EQ(ComboGetSelectedText(dialog, kRenaming), "No file renaming");
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunCardImportDialog(nullptr, true));
}

}  // namespace
}  // namespace qm
