/*
 * Chooses output files as a person would and checks which path, type and names come of it. Answers
 * for file dialogs, alerts and modal dialogs are prepared first, because ChooseOutputFile()
 * returns only when its dialogs are closed; the results are then read from the stored output
 * location, the settings and the current frame. Single files go through the file dialog, batches
 * and jobs through a dialog that composes names from parts. The settings, the frame list and the
 * preference file are shared globals, which the fixture sets up anew for its tests.
 */
#include "windows/batch/choose_output_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "dialogs/jpeg_options.h"
#include "dialogs/output_settings.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/output_names.h"
#include "engine/formats/jpeg_options.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/lighttable/albums.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "platform/base/volumes.h"
#include "platform/test_desktop.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/file_dialogs.h"
#include "windows/batch/jobs/job_output_choice.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {
using namespace dialogs::output_settings;
namespace {

// Selects all and deletes it before typing. A character that the field refuses therefore leaves it
// empty rather than with its old text, which the test with "/" relies on.
void RetypePart(HWND dialog, int part, const char* text) {
    const HWND field = GetDlgItem(dialog, part);
    test::Key(field, 'A', MK_CONTROL);
    test::Key(field, VK_DELETE);
    test::Type(field, text);
}

// Starts from cleared settings and a single colour frame of 8 bits, with the preference file open
// in a data home of its own. The frame list and the file are global, so the destructor empties the
// one and closes the other.
class ChooseOutputFileTest : public testing::Test {
 protected:
    ChooseOutputFileTest() {
        WritableGeneralSettings() = {};
        WritableGeneralSettings().saveFileToFile = 1;
        FrameSettings frame;
        frame.bitsPerChannel = 8;
        frame.imageKind = kColorImageKind;
        gFrameList = {frame};
        EXPECT_TRUE(OpenPreferenceFile());
    }
    ~ChooseOutputFileTest() override {
        gPreferenceFile.Close();
        gFrameList.clear();
    }
    std::string Path(const std::string& name) const {
        return (m_home.Folder().Path() / name).string();
    }

 private:
    test::DataHome m_home;
};

// A known extension gives way to that of the type, as "scan.JPG" becomes "scan.tif". The ".2" of
// "film 1.2" is no extension and stays. Refused characters are dropped, and a name of which
// nothing is left becomes "_".
TEST_F(ChooseOutputFileTest, GivesSingleFilesTheExtensionOfTheirType) {
    const struct {
        const char* typed;
        const char* kept;
    } cases[] = {{"scan", "scan.tif"},
                 {"scan.tiff", "scan.tif"},
                 {"scan.JPG", "scan.tif"},
                 {"film 1.2", "film 1.2.tif"},
                 {"Opa: 60. \"Fest\"?", "Opa 60. Fest.tif"},
                 {"100 %", "100 %.tif"},
                 {"12:30", "12:30.tif"},  // is there, and will be replaced
                 {"?", "_.tif"}};
    // This file must exist before the loop. A colon is dropped from a new name, as in "Opa: 60.",
    // but kept when the name typed is that of a file in the folder.
    ASSERT_TRUE(SaveFileAtomically(Path("12:30.tif"), "old"));
    test::AlertList alerts;
    alerts.answer = 2;  // Replace
    for (const auto& [typed, kept] : cases) {
        test::AnswerFile({Path(typed)});
        ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
        EXPECT_EQ(ReadOutputLocation(), Path(kept));
    }
}

// Called without a type, ChooseOutputFile() starts from the one in the settings and stores there
// what the extension says. With "film 1.2" nothing names a type, so JPEG stays and ".jpg" is
// added.
TEST_F(ChooseOutputFileTest, ATypedExtensionChoosesItsType) {
    using enum OutputType;
    WritableGeneralSettings().generalColourModelRGBModel = 1;
    const struct {
        OutputType before;
        const char* typed;
        const char* kept;
        OutputType type;
    } cases[] = {{Jpeg, "master.tif", "master.tif", Tiff},
                 {Tiff, "copy.JPEG", "copy.jpg", Jpeg},
                 {Tiff, "page.eps", "page.eps", Epsf},
                 {Jpeg, "film 1.2", "film 1.2.jpg", Jpeg}};
    for (const auto& [before, typed, kept, type] : cases) {
        WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(before);
        test::AnswerFile({Path(typed)});
        ASSERT_TRUE(ChooseOutputFile(nullptr));
        EXPECT_EQ(ReadOutputLocation(), Path(kept));
        EXPECT_EQ(gGeneralSettings.saveFileFileFormat, static_cast<int32_t>(type));
    }
}

TEST_F(ChooseOutputFileTest, ComesBackAsItWasWhenThePersonDoesNotWantToReplaceAFile) {
    // Show() of the base class adds the text first, so the size is 1 during the first alert and 2
    // during the second.
    struct Answers : test::AlertList {
        int Show(const AlertRequest& request) override {
            AlertList::Show(request);
            return texts.size() == 1 ? 1 : 2;  // Cancel, then Replace
        }
    } answers;
    ASSERT_TRUE(SaveFileAtomically(Path("mill.jpg"), "another picture"));
    // The name ends up with two line ends, one here and one in the loop. The first confirms the
    // dialog and leads to the alert; after Cancel the dialog is back with the same name, and the
    // second confirms it again.
    const std::string typed = Path("mill.jpg") + "\n";
    for (const uint8_t hasOwnName : {0, 1}) {
        // Answers counts from the texts, so each round has to begin with none, or its first alert
        // would already be answered with Replace.
        answers.texts.clear();
        CurrentFrame().hasOwnName = hasOwnName;
        test::TypeIntoFileDialog((typed + "\n").c_str());
        EXPECT_TRUE(ChooseOutputFile(nullptr, OutputType::Jpeg));
        EXPECT_EQ(answers.texts.size(), 2);
        EXPECT_EQ(ReadOutputLocation(), Path("mill.jpg"));
    }
}

// A single file needs a type that suits the current frame, which has 8 bits. A batch writes the
// other frame as well, and its 1 bit per channel rules JPEG out.
TEST_F(ChooseOutputFileTest, OffersASingleFileTheTypesOfItsFrame) {
    FrameSettings lineArt;
    lineArt.bitsPerChannel = 1;
    gFrameList.push_back(lineArt);
    test::AnswerFile({Path("scan")});
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    EXPECT_TRUE(ChooseOutputFile(nullptr, OutputType::Jpeg));
    EXPECT_EQ(ReadOutputLocation(), Path("scan.jpg"));
    WritableGeneralSettings().saveFileBatch = 1;
    EXPECT_FALSE(ChooseOutputFile(nullptr, OutputType::Jpeg)) << "the other frame is line art";
}

// Settings of a 16-bit scan were given to an ordinary picture.
TEST_F(ChooseOutputFileTest, OffersTheTypesOfTheBitsThatThePictureHas) {
    // The 16 bits of the frame alone don't rule out EPSF. It is refused only once the picture
    // itself is deep too.
    CurrentFrame().bitsPerChannel = 16;
    test::AnswerFile({Path("scan")});
    EXPECT_TRUE(ChooseOutputFile(nullptr, OutputType::Epsf));
    const ScopedValue deep(WritableCurrentImage().isDeep, true);
    EXPECT_FALSE(ChooseOutputFile(nullptr, OutputType::Epsf));
}

// Frames hold 47 bytes of their names.
TEST_F(ChooseOutputFileTest, LongNamesBecomeWholeFiles) {
    // Twenty characters of three bytes each in UTF-8 make 60 bytes, more than a frame holds. A
    // name cut to 47 bytes would keep 15 whole characters, or 45 bytes, and the file would lose
    // its end.
    const std::string typed = "京都旅行二〇二四年十一月の紅葉写真その一";
    // Works out the names from the location and settings at the time of the call, so it can be
    // asked again after each change.
    const auto written = [] {
        return MakeBatchFileNames(ReadOutputLocation().value(), WriterKind::Tiff, gFrameList,
                                  gGeneralSettings);
    };
    CurrentFrame().hasOwnName = 1;
    test::AnswerFile({Path(typed + ".tif")});
    ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
    EXPECT_EQ(written(), std::vector{Path(typed + ".tif")});
    EXPECT_EQ(GetDefaultOutputName(CurrentFrame(), gGeneralSettings), typed);

    // These are 62 bytes, again too many for the frame. Here the full name has to come from the
    // picture, in the proposal as well as in a batch.
    const std::string picture = "a picture with a name that is much longer than most others are";
    WritableFrameSource().displayName = picture + ".jpg";
    NameAfterPicture(CurrentFrame(), gFrameSource);
    EXPECT_EQ(GetDefaultOutputName(CurrentFrame(), gGeneralSettings), picture);
    WritableGeneralSettings().saveFileBatch = 1;
    EXPECT_EQ(written(), std::vector{Path(picture + ".tif")});
    // The frame source is global and the fixture doesn't reset it, so the long name would reach
    // later tests.
    WritableFrameSource() = {};
}

TEST_F(ChooseOutputFileTest, ShowsTheNewNameOfTheFrame) {
    // Copies the name at the moment of the report. It is right only if the frame has its new name
    // before the view is told.
    struct View : SessionView {
        void FrameChanged() override { name = LoadText(CurrentFrame().outputName); }
        std::string name;
    } view;
    SessionView* const before = InstallSessionView(&view);
    CurrentFrame().hasOwnName = 1;
    test::AnswerFile({Path("Harbour.tif")});
    EXPECT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
    EXPECT_EQ(view.name, "Harbour");
    // The view is a local of this test, so the old one must be back before it goes.
    InstallSessionView(before);
}

// The intensity is 0 in the first snapshot and 70 in the second. After the file is named, one swap
// must lead back to 0; a further snapshot taken by the naming would make it stop at 70. This holds
// whether the person settles on another name or gives up.
TEST_F(ChooseOutputFileTest, UndoReachesTheCorrectionBeforeTheFileWasNamed) {
    CurrentFrame().hasOwnName = 1;
    ASSERT_TRUE(SaveFileAtomically(Path("mill.tif"), "another picture"));
    test::AlertList alerts;  // which keeps that one
    for (const char* const last : {"harbour.tif", ""}) {
        SaveFrameSnapshot();
        CurrentFrame().usmIntensity = 70;
        SaveFrameSnapshot();  // a click
        // Two answers wait for one call: "mill.tif" exists and the alert keeps it, so the file
        // dialog comes again and takes the second. An empty list cancels it.
        test::AnswerFile({Path("mill.tif")});
        test::AnswerFile(*last ? std::vector{Path(last)} : std::vector<std::string>());
        EXPECT_EQ(ChooseOutputFile(nullptr, OutputType::Tiff), *last != 0);
        EXPECT_TRUE(SwapFrameSnapshot());
        EXPECT_EQ(CurrentFrame().usmIntensity, 0) << last;
    }
    // One alert for each round: "mill.tif" is asked about, "harbour.tif" and Cancel are not.
    EXPECT_EQ(alerts.texts.size(), 2u);
}

// The palette lets nobody type a name that a batch ignores.
TEST_F(ChooseOutputFileTest, TellsWindowsWhetherABatchTakesTheNamesOfFrames) {
    struct View : SessionView {
        void SettingsChanged() override { ignores = gGeneralSettings.saveFileIgnoreFrameNames; }
        // Neither 0 nor 1, so a report that never came can't pass for a right one.
        int ignores = -1;
    } view;
    SessionView* const before = InstallSessionView(&view);
    WritableGeneralSettings().saveFileBatch = 1;
    // The cleared settings begin with 0. Each round clicks the box once, which turns it on and
    // then off again.
    for (const int ignores : {1, 0}) {
        test::WhenModal([](HWND dialog) {
            test::ClickItem(dialog, kIgnoresNames);
            test::ClickItem(dialog, IDOK);
        });
        EXPECT_TRUE(ChooseOutputFile(nullptr));
        EXPECT_EQ(view.ignores, ignores);
    }
    InstallSessionView(before);
}

// Each session counts from 1, and proposed to replace the pictures of the day before.
TEST_F(ChooseOutputFileTest, ProposesNoNameThatAnotherUnnamedPictureHas) {
    // Asks anew at each call, since the proposal depends on the files that are in the chosen
    // folder.
    const auto proposed = [] { return GetDefaultOutputName(CurrentFrame(), gGeneralSettings); };
    test::AnswerFile({Path("scan")});
    ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));  // chooses the folder
    const std::string taken = proposed();
    ASSERT_TRUE(SaveFileAtomically(Path(taken + ".tif"), "yesterday's"));
    test::AnswerFile({});
    // Even a call that ends with Cancel must leave a proposal that differs from the name now
    // taken.
    EXPECT_FALSE(ChooseOutputFile(nullptr, OutputType::Tiff));
    EXPECT_NE(proposed(), taken);
}

// The folder in which the disk was mounted is still there, and takes no files.
TEST_F(ChooseOutputFileTest, BeginsElsewhereWhileTheDiskIsAway) {
    const auto proposed = [] { return GetDefaultOutputName(CurrentFrame(), gGeneralSettings); };
    std::filesystem::create_directory(Path("disk"));
    test::AnswerFile({Path("disk/scan")});
    ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
    const std::string taken = proposed();
    // The proposed name is taken in the pictures folder but not on the disk. The proposal thus
    // shows where the dialog begins: it stays the same while that is the disk, and changes when
    // the pictures folder has to serve instead.
    ASSERT_TRUE(SaveFileAtomically(GetPicturesFolder().value() + taken + ".tif", "a picture"));
    for (const bool isAway : {false, true}) {
        // The path is only a plain folder. Once it is expected to be a disk, it counts as one that
        // isn't mounted.
        if (isAway) test::UseExpectedDisks({Path("disk")});
        EXPECT_FALSE(ChooseOutputFile(nullptr, OutputType::Tiff));
        EXPECT_EQ(proposed() == taken, !isAway);
    }
    test::UseExpectedDisks({});
}

// The fixture begins without an output location, and Cancel must not store one.
TEST_F(ChooseOutputFileTest, ChangesNothingWhenCancelled) {
    test::AnswerFile({});
    EXPECT_FALSE(ChooseOutputFile(nullptr));
    EXPECT_FALSE(ReadOutputLocation());
}

TEST_F(ChooseOutputFileTest, ComposesTheNamesOfABatch) {
    WritableGeneralSettings().saveFileBatch = 1;
    test::WhenModal([&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kNamePart1), "Batch Pict");
        EXPECT_EQ(GetItemText(dialog, kNamePart2), "{4-Digit Index}");
        EXPECT_EQ(GetItemText(dialog, kExample), "Batch Pict0001.tif");
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(dialog, kNamePart3)));

        RetypePart(dialog, kNamePart1, "Film");
        // The new row comes right after the first and pushes the index down to the third. The
        // parts are then "Film", "-" and the index.
        test::ClickItem(dialog, kAddPart1);
        RetypePart(dialog, kNamePart2, "-");
        test::ClickItem(dialog, kRestartsIndex);
        SetItemText(dialog, kStartIndex, "12");
        EXPECT_EQ(GetItemText(dialog, kExample), "Film-0012.tif");

        // Joining an empty name gives the test's folder with a slash at its end, which chooses the
        // folder itself.
        test::AnswerFile({Path("")});
        test::ClickItem(dialog, kChooseFolder);
        test::ClickItem(dialog, IDOK);
    });
    ASSERT_TRUE(ChooseOutputFile(nullptr));
    const auto place = ReadOutputLocation();
    ASSERT_TRUE(place);
    // The index counts files from 1 and the numbers begin at 12: file 1 gets 12 + 1 - 1 = 12, file
    // 2 gets 13, both filled up to four digits.
    EXPECT_EQ(MakeOutputFileName(*place, {.index = 1}, CurrentFrame(), gGeneralSettings),
              Path("Film-0012.tif"));
    EXPECT_EQ(MakeOutputFileName(*place, {.index = 2}, CurrentFrame(), gGeneralSettings),
              Path("Film-0013.tif"));
}

// A name of the frame's own goes before the composed one. With the box that ignores such names
// ticked, the example falls back on the parts and index 1.
TEST_F(ChooseOutputFileTest, ShowsTheNameThatTheFirstFrameWillGet) {
    WritableGeneralSettings().saveFileBatch = 1;
    CurrentFrame().hasOwnName = 1;
    StoreText(CurrentFrame().outputName, "Harbour");
    test::WhenModal([](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kExample), "Harbour.tif");
        test::ClickItem(dialog, kIgnoresNames);
        EXPECT_EQ(GetItemText(dialog, kExample), "Batch Pict0001.tif");
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(ChooseOutputFile(nullptr));
}

TEST_F(ChooseOutputFileTest, ShowsTheNameThatAJobsFirstEntryWillGet) {
    Job job;
    job.output.path = Path("Pict");
    // Opens the dialog, compares the example and cancels, so the job goes into the next comparison
    // as it was.
    const auto expectExample = [&](const std::string& name) {
        test::WhenModal([&](HWND dialog) {
            EXPECT_EQ(GetItemText(dialog, kExample), name);
            test::ClickItem(dialog, IDCANCEL);
        });
        EXPECT_FALSE(ChooseJobOutput(nullptr, job));
    };
    expectExample("Pict1.tif");
    job.entries.resize(2);
    job.entries[0].Frame().hasOwnName = 1;
    StoreText(job.entries[0].Frame().outputName, "Harbour");
    expectExample("Harbour.tif");
    // The entry's own path is now the very file that its name would give. The "_1" keeps the
    // output apart from it.
    job.entries[0].path = Path("Harbour.tif");
    expectExample("Harbour_1.tif");
}

TEST_F(ChooseOutputFileTest, AJobWritesAllOfItsFilesInAnotherType) {
    // Positions in the combo box, which count from 1; they aren't values of OutputType.
    constexpr int kTiff = 1, kJpeg = 2;
    Job job;
    job.output.path = Path("Pict");
    job.entries.resize(2);
    const auto choose = [&](int type) {
        // Set back to done before each choice, so that the status afterwards comes from this
        // choice alone. Another type makes a finished entry wait again, because its file has to be
        // written anew; the same type leaves it done.
        job.entries[0].settings.status = JobStatus::kDone;
        test::WhenModal([type](HWND dialog) {
            test::ChooseEntry(dialog, kType, type);
            test::ClickItem(dialog, IDOK);
        });
        EXPECT_TRUE(ChooseJobOutput(nullptr, job));
        return job.entries[0].Status();
    };
    EXPECT_EQ(choose(kTiff), JobStatus::kDone) << "nothing has changed";
    EXPECT_EQ(choose(kJpeg), JobStatus::kWaiting);
    EXPECT_EQ(job.output.type, OutputType::Jpeg);
}

TEST_F(ChooseOutputFileTest, KeepsOneToEightRowsAndUsableNames) {
    WritableGeneralSettings().saveFileBatch = 1;
    test::WhenModal([&](HWND dialog) {
        // Two rows are there at first, so this leaves one, and the last can't be removed.
        test::ClickItem(dialog, kRemovePart2);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kRemovePart1)));
        // From one row, seven clicks reach the limit of eight. The last two meet a disabled button
        // and must change nothing.
        for (int i = 0; i < 9; ++i) test::ClickItem(dialog, kAddPart1);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(dialog, kNamePart8)));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kAddPart1)));
        // Eight rows less seven leave one, whose text is then refused. Without a usable part, OK
        // must bring back the standard name: "Batch Pict" and four digits, so index 3 gives "Batch
        // Pict0003".
        for (int i = 0; i < 7; ++i) test::ClickItem(dialog, kRemovePart1);
        RetypePart(dialog, kNamePart1, "/");  // no name has it
        EXPECT_EQ(GetItemText(dialog, kNamePart1), "");
        test::AnswerFile({Path("")});
        test::ClickItem(dialog, kChooseFolder);
        test::ClickItem(dialog, IDOK);
    });
    ASSERT_TRUE(ChooseOutputFile(nullptr));
    EXPECT_EQ(
        MakeOutputFileName(*ReadOutputLocation(), {.index = 3}, CurrentFrame(), gGeneralSettings),
        Path("Batch Pict0003.tif"));
}

TEST_F(ChooseOutputFileTest, SavesIntoTheChosenAlbum) {
    // With two albums, the right folder is found only by the stored name and not by taking the
    // first.
    ASSERT_EQ(CreateAlbum("Other"), AlbumNameResult::kDone);
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const std::string album = *GetFolderOfAlbum("Trip");

    // What the person chose in the file dialog the last time.
    std::vector<uint8_t> choice(321);
    // The first byte says that the box for albums is on, and the name follows from the second. The
    // bytes after it stay 0 and end the name.
    choice[0] = 1;
    std::ranges::copy(std::string("Trip"), choice.begin() + 1);
    AddResource(gPreferenceFile, MakeFourCharCode("SAtS"), 128, choice, "SaveToAlbumSettings");
    test::AnswerFile({Path("scan")});
    ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
    // The folder in the dialog's answer is passed over in favour of the album; only "scan" is
    // taken from it.
    EXPECT_EQ(ReadOutputLocation(), album + "scan.tif");

    WritableGeneralSettings().saveFileBatch = 1;
    test::WhenModal([&](HWND dialog) {
        EXPECT_TRUE(IsItemChecked(dialog, kSaveToAlbum)) << "the last place was an album";
        EXPECT_EQ(GetItemText(dialog, kAlbums), "Trip");
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kChooseFolder)));
        test::ClickItem(dialog, kSaveToAlbum);
        test::ClickItem(dialog, IDOK);
    });
    ASSERT_TRUE(ChooseOutputFile(nullptr));
    // The album's path ends with a slash and parent_path() gives none. Without the added one, the
    // two would differ even for the same folder.
    EXPECT_NE(std::filesystem::path(*ReadOutputLocation()).parent_path().string() + "/", album);

    // A typed folder is meant, although the box was left on the last time.
    WritableGeneralSettings().saveFileBatch = 0;
    test::TypeIntoFileDialog((Path("mill") + "\n").c_str());
    ASSERT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
    EXPECT_EQ(ReadOutputLocation(), Path("mill.tif"));
}

// The next picture mustn't go to another album.
TEST_F(ChooseOutputFileTest, FollowsItsAlbum) {
    std::vector<uint8_t> choice(321);
    choice[0] = 1;
    std::ranges::copy(std::string("Trip"), choice.begin() + 1);
    AddResource(gPreferenceFile, MakeFourCharCode("SAtS"), 128, choice, "SaveToAlbumSettings");
    ASSERT_EQ(CreateAlbum("Other"), AlbumNameResult::kDone);
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    // No album is called "Wedding" yet. This only asks for the path that its folder would have, as
    // the target of the renaming below.
    const std::string before = *GetFolderOfAlbum("Trip"), now = *GetFolderOfAlbum("Wedding");
    const auto save = [&] {
        test::AnswerFile({Path("scan")});
        EXPECT_TRUE(ChooseOutputFile(nullptr, OutputType::Tiff));
        return ReadOutputLocation();
    };
    EXPECT_EQ(save(), before + "scan.tif");
    std::filesystem::rename(before, now);
    // Renaming on the disk tells the program nothing. This call has to correct both the stored
    // location and the album for the next file, which the two checks after it look at separately.
    FollowRenamedFiles({{RemovePathFileName(before), RemovePathFileName(now)}});
    EXPECT_EQ(ReadOutputLocation(), now + "scan.tif");
    EXPECT_EQ(save(), now + "scan.tif");
    // remove() takes only an empty folder. That works because choosing a file writes none.
    std::filesystem::remove(now);
    EXPECT_EQ(save(), Path("scan.tif")) << "the person chose this folder";
}

TEST_F(ChooseOutputFileTest, CancelLeavesTheQualityOfJpegFiles) {
    constexpr int kJpeg = 2;
    WritableGeneralSettings().saveFileBatch = 1;
    const JpegOptions before = LoadJpegOptions(gPreferenceFile);
    // Cancel comes first, while the stored options are still those in "before". After OK they
    // differ, and a later Cancel could not be compared with them.
    for (const int end : {IDCANCEL, IDOK}) {
        test::WhenModal([end](HWND dialog) {
            test::ChooseEntry(dialog, kType, kJpeg);
            // The handler for the options must be set before the button is clicked, as the click
            // opens that dialog and returns only when it is closed. Its OK is provisional: the
            // quality is stored only if the outer dialog ends with OK too.
            test::WhenModal([](HWND options) {
                SetTrackbarPos(options, dialogs::jpeg_options::kQuality, 1);
                test::ClickItem(options, IDOK);
            });
            test::ClickItem(dialog, kTypeOptions);
            test::ClickItem(dialog, end);
        });
        EXPECT_EQ(ChooseOutputFile(nullptr), end == IDOK);
        EXPECT_EQ(LoadJpegOptions(gPreferenceFile) == before, end == IDCANCEL);
    }
}

TEST_F(ChooseOutputFileTest, ABatchFindsItsFolderAgain) {
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const std::string folder = Path("prints");
    std::filesystem::create_directory(folder);
    WritableGeneralSettings().saveFileBatch = 1;
    // Clicks one control, confirms and returns the folder without a slash at its end, the form
    // that "folder" has.
    const auto chooseAndClick = [](int control) {
        test::WhenModal([control](HWND dialog) {
            test::ClickItem(dialog, control);
            test::ClickItem(dialog, IDOK);
        });
        EXPECT_TRUE(ChooseOutputFile(nullptr));
        return std::filesystem::path(*ReadOutputLocation()).parent_path().string();
    };
    test::AnswerFile({folder});
    EXPECT_EQ(chooseAndClick(kChooseFolder), folder);
    // The first click on the box goes to the album. The second turns it off, and the folder chosen
    // before must come back without being chosen again.
    EXPECT_NE(chooseAndClick(kSaveToAlbum), folder);
    EXPECT_EQ(chooseAndClick(kSaveToAlbum), folder);

    std::filesystem::remove(folder);
    test::AlertList alerts;
    // This box has nothing to do with folders; the click just gives the dialog something to do.
    // The missing folder is replaced with an alert that names it, and the next call is quiet
    // because the new place is stored by then.
    EXPECT_NE(chooseAndClick(kPadsIndex), folder);
    ASSERT_EQ(alerts.texts.size(), 1u);
    EXPECT_NE(alerts.texts[0].find(folder), std::string::npos) << "pictures go elsewhere unnoticed";
    chooseAndClick(kPadsIndex);
    EXPECT_EQ(alerts.texts.size(), 1u);
}

TEST(FileDialogs, ShowSizesInKilobytesAndMegabytes) {
    // 119,808 is exactly 117 * 1024. One byte below 1024 * 1024 still counts in kilobytes and is
    // rounded up to 1024K, so the bytes decide the unit and not the rounded number. 2,621,440 /
    // 1,048,576 gives 2.5.
    EXPECT_EQ(FormatFileSize(119'808), "117K");
    EXPECT_EQ(FormatFileSize(1'048'575), "1024K");
    EXPECT_EQ(FormatFileSize(1'048'576), "1.0M");
    EXPECT_EQ(FormatFileSize(2'621'440), "2.5M");
}

}  // namespace
}  // namespace qm
