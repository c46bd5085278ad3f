/*
 * Checks the server that turns pictures arriving in an input folder into results in an output
 * folder and then archives, deletes or sets aside the originals. Many tests put files into the
 * folders of the fixture, make a server from its settings and drive it with Step, moving a clock
 * by hand; others pass one picture straight to ProcessHotFolderPicture, without any waiting. What
 * happened is read from the folders, the counts and the list of failures. A server is given the
 * settings when it is made, so a test changes them first. Much of this guards one rule: no
 * original is lost before its whole result exists.
 */
#include "engine/batch/hot_folder_server.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/image_error.h"
#include "engine/session/option_sets.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/tone/image_kind.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "support/failing_reads.h"
#include "support/grey_profile.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/second_page.h"
#include "support/session_end.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Sets up one active hot folder with its four directories below a temporary home. The server reads
// the time through a function that returns m_now, so waiting costs the tests no real time, and
// nothing counts as settled until a test moves the clock.
class HotFolderServerTest : public testing::Test {
 protected:
    HotFolderServerTest() {
        for (const char* const name : {"in", "out", "archive", "errors"})
            std::filesystem::create_directory(File(name));
        OpenPreferenceFile();
        m_folder.name = "Scans";
        m_folder.isActive = 1;
        m_folder.inputFolder = File("in");
        m_folder.outputFolder = File("out");
        m_folder.archiveFolder = File("archive");
        m_folder.errorFolder = File("errors");
    }
    ~HotFolderServerTest() override { test::EndSession(); }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    // A second call with the same name replaces the file, which tests use as a file still being
    // written or as a new picture of that name.
    void Arrive(const std::string& name, int width = 80, int height = 40, int resolution = 300) {
        test::TestPicture picture(width, height, 3, 8);
        std::ranges::fill(picture.samples, 120);
        test::WriteTiff(File("in/" + name), picture, resolution);
    }
    // Makes the working space sRGB and the input profile a wider space. A red of 200 that is read
    // through the input profile then comes out higher, above 210, while a picture taken for sRGB
    // keeps 200. Tests tell by this number which profile was used.
    void UseProfileOfScanner(GeneralSettings& settings) const {
        const auto save = [&](const char* name, StandardSpace space) {
            SaveFileAtomically(File(name), GetStandardProfile(space).GetProfileBytes());
            return File(name);
        };
        StoreText(settings.cmsProfileInternal, save("working.icc", StandardSpace::kSrgb));
        StoreText(settings.cmsProfileScanR, save("scanner.icc", StandardSpace::kWideRgb));
        settings.cmsInputToInternal = kProfileInput;
    }
    void ArriveRaw(const std::string& name) {
        test::DngFile dng;
        dng.sensor = test::SensorSamples(400, 300);
        std::ranges::fill(dng.sensor.samples, uint16_t{1500});
        SaveFileAtomically(File("in/" + name), test::MakeDng(dng));
    }
    // The names are compared with fixed lists, so the tests rely on the order in which ListFolder
    // gives them.
    std::vector<std::string> Names(const std::string& folder) const {
        std::vector<std::string> names;
        for (const FolderEntry& entry : ListFolder(File(folder))) names.push_back(entry.name);
        return names;
    }
    HotFolderServer MakeServer() {
        // The list holds a copy of m_folder, so later changes reach only servers made afterwards.
        // The clock is different: it is read through this fixture at each call.
        return HotFolderServer({m_folder}, [this] { return m_now; });
    }
    // Lets everything settle and works until there is nothing left.
    int RunAll(HotFolderServer& server) {
        // The first look only notes the files, and what it returns isn't counted. The minute that
        // follows is far more than the five seconds a complete file has to stay unchanged. The
        // result counts the steps that found work, including those that ended in a failure.
        server.Step();
        m_now += HotFolderServer::Time(60'000);
        int count = 0;
        while (server.Step()) ++count;
        return count;
    }

    using NameList = std::vector<std::string>;
    test::DataHome m_home;
    HotFolderServer::Time m_now{100'000};
    HotFolderSettings m_folder;
};

TEST_F(HotFolderServerTest, WaitsUntilAFileIsComplete) {
    HotFolderServer server = MakeServer();
    Arrive("a.tif");
    EXPECT_FALSE(server.Step());
    // The change at 4 seconds starts the wait again. The step 4999 milliseconds after it still
    // finds nothing to do, and the one at exactly 5000 takes the file. The width of 100 shows that
    // the second version was read.
    m_now += HotFolderServer::Time(4000);
    Arrive("a.tif", 100, 50);  // it is still being written
    EXPECT_FALSE(server.Step());
    m_now += HotFolderServer::Time(4999);
    EXPECT_FALSE(server.Step());
    m_now += HotFolderServer::Time(1);
    EXPECT_TRUE(server.Step());
    CurrentImage result;
    ASSERT_EQ(DescribeImageFile(File("out/a.tif"), result), kNoImageError);
    EXPECT_EQ(result.info.info.width, 100);
    EXPECT_EQ(Names("archive"), NameList{"a.tif"});
    EXPECT_TRUE(Names("in").empty());
}

// A network may pause for longer than a complete file has to be still.
// They could have private pictures brought into a shared folder.
TEST_F(HotFolderServerTest, FollowsNoLinksOfOtherPeople) {
    constexpr uid_t kSomebody = 1;
    if (geteuid() != 0) GTEST_SKIP() << "only root can make other people's links";
    std::filesystem::create_directory(File("private"));
    Arrive("a.tif");
    std::filesystem::rename(File("in/a.tif"), File("private/a.tif"));
    // Both links lead to the same picture, so the owner of the link is all that differs. Owner
    // here is the user who runs the test.
    for (const char* const link : {"in/own.tif", "in/foreign.tif"})
        std::filesystem::create_symlink(File("private/a.tif"), File(link));
    // Unlike chown, lchown changes the link itself and not the picture it leads to.
    ASSERT_EQ(lchown(File("in/foreign.tif").c_str(), kSomebody, kSomebody), 0);
    HotFolderServer server = MakeServer();
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(Names("out"), NameList{"own.tif"});
    EXPECT_EQ(Names("in"), NameList{"foreign.tif"});
}

TEST_F(HotFolderServerTest, LeavesAPictureTogetherWhoseCopyPauses) {
    Arrive("whole.tif", 300, 200);
    const std::vector<uint8_t> bytes = *ReadWholeFile(File("in/whole.tif"));
    std::filesystem::remove(File("in/whole.tif"));
    const std::span first = std::span(bytes).first(bytes.size() / 2);
    HotFolderServer server = MakeServer();
    // Looks three times, 9 seconds apart, and moves the clock once more at the end. Each gap is
    // longer than the five seconds for a complete file, so a file that stays is held back for
    // another reason.
    const auto pause = [&] {
        for (int i = 0; i < 3; ++i) {
            server.Step();
            m_now += HotFolderServer::Time(9000);
        }
    };
    // The file looks whole, but its program has it open.
    Arrive("open.tif");
    FileHandle writer = OpenFile(File("in/open.tif"), FileAccess::ReadWrite);
    // Half of the bytes stand for a copy that has stopped for a while. Such a file is neither
    // taken nor listed as a failure yet.
    SaveFileAtomically(File("in/cut.tif"), first);
    pause();
    EXPECT_EQ(Names("in"), (NameList{"cut.tif", "open.tif"}));
    EXPECT_TRUE(server.Failures().empty());
    writer.Close();
    SaveFileAtomically(File("in/cut.tif"), bytes);
    pause();
    EXPECT_EQ(Names("archive"), (NameList{"cut.tif", "open.tif"}));

    // Sooner or later it is what it is.
    SaveFileAtomically(File("in/cut.tif"), first);
    pause();
    EXPECT_EQ(Names("in"), NameList{"cut.tif"});
    // After another minute without a change, the half file is taken for damaged and goes to the
    // error folder.
    m_now += HotFolderServer::Time(60'000);
    pause();
    EXPECT_EQ(Names("errors"), NameList{"cut.tif"});
    EXPECT_EQ(server.Failures(), NameList{"cut.tif"});
    Arrive("kept.tif");
    writer = OpenFile(File("in/kept.tif"), FileAccess::ReadWrite);
    pause();
    EXPECT_EQ(Names("in"), NameList{"kept.tif"});
    // The handle is still open here. After ten more minutes the picture is taken all the same, so
    // a program that never closes its file can't block it for ever.
    m_now += HotFolderServer::Time(600'000);
    pause();
    EXPECT_TRUE(Names("in").empty());
}

TEST_F(HotFolderServerTest, GivesEachPictureOneResultAndKeepsOlderFiles) {
    m_folder.outputFormat = 1;
    m_folder.jpegVersion = 1;
    m_folder.jpegQuality = 80;
    m_folder.jpegBaseline = 1;
    HotFolderServer server = MakeServer();
    SaveFileAtomically(File("out/a.jpg"), std::string("an older result"));
    SaveFileAtomically(File("archive/a.tif"), std::string("an older original"));
    SaveFileAtomically(File("in/damaged.jpg"), std::string("not a picture"));
    SaveFileAtomically(File("in/notes.txt"), std::string("not for us"));
    Arrive("a.tif");
    Arrive("b.tif");
    // The count is 3 for two pictures and a damaged one; the text file isn't counted and stays.
    // Taken names get a number, so the new result is "a_1.jpg" and the new original "a_1.tif".
    EXPECT_EQ(RunAll(server), 3);
    EXPECT_EQ(server.CountWritten(), 2);
    EXPECT_EQ(server.Failures(), NameList{"damaged.jpg"});
    EXPECT_TRUE(server.LatestProblem().starts_with("damaged.jpg: General data error"));
    EXPECT_EQ(Names("out"), (NameList{"a.jpg", "a_1.jpg", "b.jpg"}));
    EXPECT_EQ(Names("archive"), (NameList{"a.tif", "a_1.tif", "b.tif"}));
    EXPECT_EQ(Names("errors"), NameList{"damaged.jpg"});
    EXPECT_EQ(Names("in"), NameList{"notes.txt"});
    // The older result still has the 15 bytes of its text, so it wasn't replaced.
    EXPECT_EQ(ReadWholeFile(File("out/a.jpg"))->size(), 15);

    Arrive("cut.tif");
    std::filesystem::resize_file(File("in/cut.tif"), 1000);
    EXPECT_EQ(RunAll(server), 1);
    const std::string problem = server.LatestProblem();
    EXPECT_EQ(problem.find("cut.tif"), 0U);
    // The first and the last place of the name are both 0, which means that it stands in the
    // message exactly once, at the beginning.
    EXPECT_EQ(problem.rfind("cut.tif"), 0U) << "named once";
}

// Shops tell their articles apart by the ends of the names.
TEST_F(HotFolderServerTest, KeepsTheEndsOfLongNames) {
    const std::string beginning(240, 'x');
    HotFolderServer server = MakeServer();
    // The names have 246 characters and differ only in the last one before the extension. If they
    // were cut at the end, both would become the same name.
    Arrive(beginning + "-1.tif");
    Arrive(beginning + "-2.tif");
    EXPECT_EQ(RunAll(server), 2);
    EXPECT_EQ(Names("out"), (NameList{beginning + "-1.tif", beginning + "-2.tif"}));
}

// "4711_3" is another view of the article.
TEST_F(HotFolderServerTest, KeepsTheNamesOfPicturesThatWereTakenAgain) {
    HotFolderServer server = MakeServer();
    // The number for a taken name is added to the whole name. Counting up the number that is
    // already there would give "4711_3", which belongs to something else.
    for (int i = 0; i < 3; ++i) {
        Arrive("4711_2.tif");
        EXPECT_EQ(RunAll(server), 1);
    }
    for (const char* const folder : {"out", "archive"})
        EXPECT_EQ(Names(folder), (NameList{"4711_2.tif", "4711_2_1.tif", "4711_2_2.tif"}));
}

TEST_F(HotFolderServerTest, NamesAFailureAlsoWhenAnotherPictureOfItsNameIsWritten) {
    HotFolderSettings other = m_folder;
    other.inputFolder = File("more");
    // Without an error folder the damaged file stays in "more", while the one in "in" is moved
    // away. Both have the same name, so the list of failures must tell them apart by more than the
    // name.
    other.errorFolder.clear();
    std::filesystem::create_directory(other.inputFolder);
    HotFolderServer server({m_folder, other}, [this] { return m_now; });
    SaveFileAtomically(File("in/a.tif"), std::string("not a picture"));
    SaveFileAtomically(File("more/a.tif"), std::string("not a picture"));
    EXPECT_EQ(RunAll(server), 2);
    EXPECT_EQ(server.Failures(), (NameList{"a.tif", "a.tif"}));
    Arrive("a.tif");
    // The new picture in "in" isn't the failed one, which lies in the error folder by now. Its
    // success must not remove either entry.
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(server.Failures(), (NameList{"a.tif", "a.tif"}));
    // The one that stayed is mended where it lies.
    Arrive("b.tif");
    // Replaces the damaged file in its place. Now the failure of that very file is settled, and
    // one of the two equal entries goes.
    std::filesystem::rename(File("in/b.tif"), File("more/a.tif"));
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(server.Failures(), NameList{"a.tif"});
    EXPECT_EQ(server.CountWritten(), 2);
}

TEST_F(HotFolderServerTest, KeepsAListThatWasCutOff) {
    // The folder is saved twice so that a whole entry can be left when a third of the file is cut
    // off.
    ASSERT_TRUE(SaveHotFolders({m_folder, m_folder}));
    const std::string path = *CreatePrefsFolder() + "TintcourierPrefs.xml";
    const auto size = std::filesystem::file_size(path);
    std::filesystem::resize_file(path, size * 2 / 3);
    EXPECT_FALSE(LoadHotFolders()->empty());
    // The cut file is kept under another name before anything is written anew, and the second load
    // shows that the rescued list is still there.
    EXPECT_EQ(std::filesystem::file_size(path + ".damaged"), size * 2 / 3);
    EXPECT_FALSE(LoadHotFolders()->empty());
}

// It would get another one at each start of the program.
TEST_F(HotFolderServerTest, WritesNoResultBeforeTheArchiveTakesTheOriginal) {
    m_folder.archiveFolder = "/proc";  // takes no files
    Arrive("a.tif");
    // Each round is a new start with the same original. If the result were written before the
    // archive is tried, each start would leave one more in the output folder.
    for (int start = 0; start < 2; ++start) {
        HotFolderServer server = MakeServer();
        EXPECT_EQ(RunAll(server), 1);
        EXPECT_EQ(server.Failures(), NameList{"a.tif"});
        EXPECT_EQ(Names("out"), NameList{});
    }
    // With an archive that takes files, the same original is finished with exactly one result. A
    // later picture of the same name gets its own, "a_1.tif".
    m_folder.archiveFolder = File("errors");
    HotFolderServer server = MakeServer();
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(Names("errors"), NameList{"a.tif"});
    EXPECT_EQ(Names("out"), NameList{"a.tif"});
    Arrive("a.tif");  // another one
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(Names("out"), (NameList{"a.tif", "a_1.tif"}));
}

TEST_F(HotFolderServerTest, LeavesAListThatCannotBeReadWhereItIs) {
    ASSERT_TRUE(SaveHotFolders({m_folder}));
    const std::string path = *CreatePrefsFolder() + "TintcourierPrefs.xml";
    std::filesystem::rename(path, File("aside"));
    // Opening a link that leads to itself fails, although something exists at the path.
    // LoadHotFolders then returns no value, which differs from an empty list: a caller could
    // otherwise save emptiness over the real one.
    std::filesystem::create_symlink(path, path);  // leads nowhere else
    EXPECT_FALSE(LoadHotFolders());
    // Renaming replaces the link itself, and the list comes back unchanged, so the failed load has
    // neither moved nor rewritten it.
    std::filesystem::rename(File("aside"), path);
    EXPECT_EQ(LoadHotFolders(), std::vector{m_folder});
}

TEST_F(HotFolderServerTest, FindsItsFoldersUnderNewNames) {
    ASSERT_TRUE(SaveHotFolders({m_folder}));
    std::filesystem::rename(File("out"), File("album"));
    // Takes pairs of old and new paths and changes the saved list. The fixture's own copy isn't
    // touched by this, so it is adapted by hand for the comparison.
    FollowRenamedFiles({{File("out"), File("album")}});
    m_folder.outputFolder = File("album");
    EXPECT_EQ(LoadHotFolders(), std::vector{m_folder});
}

// Nobody can take a picture again.
TEST_F(HotFolderServerTest, NeverDeletesAnOriginalWithoutResult) {
    // Without an archive a written original is deleted, and without an error folder a failed one
    // has to stay in the input folder.
    m_folder.archiveFolder.clear();
    m_folder.errorFolder.clear();
    HotFolderServer server = MakeServer();
    SaveFileAtomically(File("in/damaged.jpg"), std::string("not a picture"));
    Arrive("good.tif");
    EXPECT_EQ(RunAll(server), 2);
    EXPECT_EQ(Names("in"), NameList{"damaged.jpg"});
    EXPECT_FALSE(server.Step());  // not again and again
    // The full picture comes under the same name.
    Arrive("damaged.jpg");
    std::filesystem::rename(File("in/damaged.jpg"), File("in/repaired.tif"));
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_EQ(Names("out"), (NameList{"good.tif", "repaired.tif"}));

    m_folder.outputFormat = 2;  // a type that can't be written
    // The failure comes from the output type and not from the picture. Even so the original stays.
    HotFolderServer other = MakeServer();
    Arrive("c.tif");
    EXPECT_EQ(RunAll(other), 1);
    EXPECT_EQ(Names("in"), NameList{"c.tif"});
    m_folder.outputFormat = 0;
    Arrive("c.tif", 2000, 1500);
    HotFolderServer third = MakeServer();
    third.Step();
    m_now += HotFolderServer::Time(5000);
    {
        // The cancellation lives only in this block and falls into the work on a large picture. A
        // stopped picture must stay in the input folder, since no archive would hold it.
        test::Canceller canceller(2);
        third.Step();
    }
    EXPECT_EQ(Names("in"), NameList{"c.tif"});
}

// Other programs may rescue more of it.
TEST_F(HotFolderServerTest, NeverDeletesADamagedPhotograph) {
    m_folder.archiveFolder.clear();
    m_folder.outputFormat = 1;  // JPEG
    HotFolderServer server = MakeServer();
    Arrive("a.tif");
    EXPECT_EQ(RunAll(server), 1);
    std::vector<uint8_t> bytes = *ReadWholeFile(File("out/a.jpg"));
    SaveFileAtomically(File("in/sound.jpg"), bytes);
    // The bytes go in before the last two, which are the end marker of a JPEG. The picture can
    // still be decoded, so it gets a result, but it counts as damaged and its original isn't
    // deleted.
    bytes.insert(bytes.end() - 2, 100, 0x55);  // the data goes on where the picture should end
    SaveFileAtomically(File("in/damaged.jpg"), bytes);
    EXPECT_EQ(RunAll(server), 2);
    EXPECT_EQ(Names("out"), (NameList{"a.jpg", "damaged.jpg", "sound.jpg"}));
    EXPECT_EQ(Names("in"), NameList{"damaged.jpg"});
    EXPECT_EQ(server.Failures(), NameList{"damaged.jpg"});
    EXPECT_FALSE(server.Step()) << "not again and again";
    // The next server has an archive and can move the original away. It finds work once, yet
    // writes no second result for a picture that already has one.
    m_folder.archiveFolder = File("archive");
    HotFolderServer next = MakeServer();
    EXPECT_EQ(RunAll(next), 1);
    EXPECT_EQ(Names("archive"), NameList{"damaged.jpg"});
    EXPECT_EQ(Names("out"), (NameList{"a.jpg", "damaged.jpg", "sound.jpg"})) << "it has its result";
}

// What wasn't read of a file isn't what the file doesn't have.
TEST_F(HotFolderServerTest, KeepsAnOriginalThatCouldNotBeReadWhole) {
    m_folder.archiveFolder.clear();
    m_folder.errorFolder.clear();
    TiffDirectory tags;
    tags.SetTagFromInt(kTagOrientation, 6);
    tags.SetTagText(kTagArtist, "Somebody");
    // Lets one read or one opening of the original fail, first the one with number 0, then 1 and
    // so on. The loop ends with the round in which no failure happened, because by then the number
    // is past the last call.
    for (const auto call : {test::FileCall::kRead, test::FileCall::kOpen}) {
        for (int number = 0;; ++number) {
            test::WriteTaggedPicture(File("in/a.tif"), tags, 120, 60);
            HotFolderServer server = MakeServer();
            const test::FailingRead failure(File("in/a.tif"), number, call);
            const int looks = RunAll(server);
            if (call == test::FileCall::kRead) {
                EXPECT_EQ(looks, 1) << number;
            }
            // Only two outcomes are allowed. Either the original is gone and the result is whole,
            // turned from 120 to 60 pixels in width and with the artist, or the original is still
            // there and no result exists.
            if (Names("in").empty()) {
                CurrentImage result;
                ASSERT_EQ(DescribeImageFile(File("out/a.tif"), result), kNoImageError) << number;
                EXPECT_EQ(result.info.info.width, 60) << number;  // upright
                EXPECT_EQ(LoadText(result.info.artist), "Somebody") << number;
            } else {
                EXPECT_TRUE(Names("out").empty()) << number;
            }
            // One of the two files is missing in each round. Removing a file that doesn't exist is
            // no error for the filesystem library.
            std::filesystem::remove(File("out/a.tif"));
            std::filesystem::remove(File("in/a.tif"));
            if (!failure.HasHappened()) break;
        }
    }
}

// A disk may not answer for one moment, and no result may have other colours than its profile says.
TEST_F(HotFolderServerTest, KeepsAnOriginalWhoseProfilesCouldNotBeRead) {
    m_folder.archiveFolder.clear();
    m_folder.errorFolder.clear();
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileInternal, File("working.icc"));
    StoreText(settings.cmsProfileGrey, File("grey.icc"));
    settings.cmsInputToInternal = kEmbeddedInput;
    settings.cmsEmbedProfile = 1;
    const std::vector<uint8_t> wide = GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes();
    const std::vector<uint8_t> grey = test::MakeGreyProfile(2.2);
    SaveFileAtomically(File("working.icc"), wide);
    SaveFileAtomically(File("grey.icc"), grey);
    test::TestPicture photograph(20, 10, 3, 8), scan(20, 10, 1, 8);
    for (size_t i = 0; i < photograph.samples.size(); i += 3) photograph.samples[i] = 200;
    // The pictures carry other profiles than those of the results, so a conversion that was left
    // out or done with a substitute would change the level compared below.
    photograph.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    std::ranges::fill(scan.samples, 200);
    scan.profile = test::MakeGreyProfile(1.4);
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, settings, {});
    // Saved as a settings set, this frame leads to grey results, which take the grey profile in
    // place of the working space.
    ChangeImageKind(frame, 0);
    const int32_t greySet = SaveSettingsSet(gPreferenceFile, "Grey", frame).value_or(0);
    const struct {
        const char* name;
        const test::TestPicture& picture;
        int32_t set;
        int filter;  // of the grey image
    } cases[] = {{"working.icc", photograph, 0, 0},
                 {"grey.icc", scan, greySet, 0},
                 {"grey.icc", photograph, greySet, 0},
                 {"grey.icc", photograph, greySet, 1}};
    for (const auto& [name, picture, set, filter] : cases) {
        m_folder.settingId = set;
        settings.specialColourFilter = filter;
        const std::vector<uint8_t>& profile = set == 0 ? wide : grey;
        // Holds the level of the first result of a case. The round with number -1 lets nothing
        // fail and so sets the measure for the rounds with a failing call.
        std::optional<int> first;
        for (const auto call : {test::FileCall::kRead, test::FileCall::kOpen}) {
            for (int number = -1;; ++number) {  // the first time nothing fails
                SCOPED_TRACE(std::string(name) + " " + std::to_string(number));
                test::WriteTiff(File("in/a.tif"), picture);
                HotFolderServer server = MakeServer();
                const test::FailingRead failure(File(name), number, call);
                RunAll(server);
                // A failed read of the profile may delay the picture, but a result that is written
                // must have the usual level and embed exactly the expected profile.
                if (Names("in").empty()) {
                    const int level = test::ReadPlainPicture(File("out/a.tif")).At(5, 5, 0);
                    EXPECT_EQ(level, first.value_or(level));
                    first = level;
                    CurrentImage result;
                    ASSERT_EQ(DescribeImageFile(File("out/a.tif"), result), kNoImageError);
                    EXPECT_TRUE(result.profile.embedded.GetProfileBytes() == profile);
                } else {
                    EXPECT_TRUE(Names("out").empty());
                }
                std::filesystem::remove(File("out/a.tif"));
                std::filesystem::remove(File("in/a.tif"));
                if (number >= 0 && !failure.HasHappened()) break;
            }
        }
        // Without this check the case would also pass if no round had ever written a result.
        EXPECT_TRUE(first);
    }
}

// The results of a night, when the originals have gone.
TEST_F(HotFolderServerTest, WritesMastersWithTheirInfraredChannel) {
    m_folder.archiveFolder.clear();
    // The folder asks for JPEG, but the settings set asks for a master with infrared. The result
    // must be a TIFF that holds the extra channel, because the original is deleted without an
    // archive.
    m_folder.outputFormat = 1;  // JPEG
    FrameSettings master;
    InitFrameSettings(master, FrameDefaults::kPreferences, gGeneralSettings, {});
    master.bitsPerChannel = 16;
    master.hdrOutput = master.hdrInfrared = 1;
    m_folder.settingId = SaveSettingsSet(gPreferenceFile, "Masters", master).value_or(0);
    test::TestPicture scan(60, 40, 3, 16);
    std::ranges::fill(scan.samples, 20000);
    scan.infrared.assign(60 * 40, 30000);
    test::WriteTiff(File("in/scan.tif"), scan);
    HotFolderServer server = MakeServer();
    EXPECT_EQ(RunAll(server), 1);
    EXPECT_TRUE(Names("in").empty());
    ASSERT_EQ(Names("out"), NameList{"scan.tif"}) << server.LatestProblem();
    CurrentImage result;
    ASSERT_EQ(DescribeImageFile(File("out/scan.tif"), result), kNoImageError);
    EXPECT_TRUE(result.hasInfrared);
}

// Nobody sees what arrives while it runs.
TEST_F(HotFolderServerTest, KnowsWhatPeopleMayNotExpectOfIt) {
    EXPECT_EQ(FindHotFolderNotes({m_folder}), OutputNotes());
    FrameSettings deep;
    InitFrameSettings(deep, FrameDefaults::kPreferences, gGeneralSettings, {});
    deep.bitsPerChannel = 16;
    deep.dustMode = 4;  // automatic, by the infrared channel
    m_folder.settingId = SaveSettingsSet(gPreferenceFile, "Deep", deep).value_or(0);
    // Deep pictures in TIFF files lose nothing, so there is nothing to tell. The note comes only
    // when the same set meets a folder that writes JPEG.
    EXPECT_EQ(FindHotFolderNotes({m_folder}), OutputNotes());
    m_folder.outputFormat = 1;  // JPEG
    GeneralSettings options = gGeneralSettings;
    // Cleaning by infrared is noted only together with negatives, and that choice comes from the
    // option set, not from the settings set.
    options.internalNegative = 1;
    m_folder.optionId = SaveOptionSet(gPreferenceFile, "Film", options).value_or(0);
    EXPECT_EQ(FindHotFolderNotes({m_folder}),
              (OutputNotes{.hasDeepJpegs = true, .cleansNegatives = true}));
    // Masters aren't cleaned, whatever picture is open beside the hot folders.
    deep.hdrOutput = deep.hdrInfrared = 1;
    deep.savedDustMode = 4;
    m_folder.settingId = SaveSettingsSet(gPreferenceFile, "Masters", deep).value_or(0);
    // Stands for a picture that is open elsewhere in the program. The answer must depend on the
    // saved sets alone; the source is emptied again afterwards.
    WritableFrameSource().xResolution = 300;
    EXPECT_FALSE(FindHotFolderNotes({m_folder}).cleansNegatives);
    WritableFrameSource() = {};
    m_folder.isActive = 0;
    EXPECT_EQ(FindHotFolderNotes({m_folder}), OutputNotes());
}

TEST_F(HotFolderServerTest, LeavesEachOriginalOrItsWholeResultHoweverOftenItIsStopped) {
    // Without an error folder the failed originals stay in the input folder, where the end of the
    // test looks for them.
    m_folder.errorFolder.clear();
    struct Size {
        int32_t width, height;
    };
    const std::map<std::string, Size> sound{
        {"camera.crw", {400, 300}}, {"large.tif", {1500, 1000}}, {"small.tif", {80, 40}}};
    Arrive("large.tif", 1500, 1000);
    Arrive("small.tif");
    ArriveRaw("camera.crw");
    SaveFileAtomically(File("in/camera.thm"), std::string("its small picture"));
    Arrive("pages.tif");
    test::AddSecondPage(File("in/pages.tif"));
    SaveFileAtomically(File("in/damaged.jpg"), std::string("not a picture"));
    Arrive("cut.tif", 900, 600);
    // Leaves 540,000 bytes, a third of the 1,620,000 that the samples alone need.
    std::filesystem::resize_file(File("in/cut.tif"), 900 * 600);

    const auto check = [&] {
        for (const auto& [name, size] : sound) {
            // An original that is still waiting needs no result yet. Once it has left, it must be
            // in the archive and its result must be readable and large enough to hold at least one
            // byte per pixel.
            if (GetFileStatus(File("in/" + name))) continue;
            EXPECT_TRUE(GetFileStatus(File("archive/" + name))) << name;
            const std::string result = File("out/" + name.substr(0, name.rfind('.')) + ".tif");
            CurrentImage image;
            ASSERT_EQ(DescribeImageFile(result, image), kNoImageError) << name;
            // Eight pixels are allowed because a developed raw picture may be slightly narrower
            // than its sensor.
            EXPECT_NEAR(image.info.info.width, size.width, 8) << name;
            EXPECT_GT(std::filesystem::file_size(result), image.info.info.width * size.height);
        }
    };
    // Each round is a new server that is stopped one poll later than the one before, so the stops
    // fall on different moments of the work. The originals that are left carry over to the next
    // round.
    for (int polls = 1; polls <= 20; ++polls) {
        HotFolderServer server = MakeServer();
        server.Step();
        // A new server knows nothing of the earlier looks, so it needs a first step and five
        // seconds before it takes a file.
        m_now += HotFolderServer::Time(5000);
        const test::Canceller stop(polls);
        while (stop.polls < polls && server.Step()) {
        }
        check();
    }
    HotFolderServer server = MakeServer();
    RunAll(server);
    check();
    // The file with two pages is left as a failure, like the damaged ones. The small picture
    // beside the raw file isn't processed by itself but goes to the archive with it.
    EXPECT_EQ(Names("in"), (NameList{"cut.tif", "damaged.jpg", "pages.tif"}));
    EXPECT_EQ(server.Failures(), Names("in"));
    EXPECT_EQ(Names("archive"), (NameList{"camera.crw", "camera.thm", "large.tif", "small.tif"}));
    EXPECT_EQ(Names("out"), (NameList{"camera.tif", "large.tif", "small.tif"}));
}

TEST_F(HotFolderServerTest, WaitsForAnotherRunThatFillsTheSameFolder) {
    HotFolderServer server = MakeServer();
    Arrive("a.tif");
    {
        // The lock on the output folder plays the other run. The server does nothing while it is
        // held and counts no failure; the block ends the lock, and since the file has settled by
        // then, a single step is enough.
        const FileHandle other = OpenFileExclusively(File("out"), FileAccess::Read);
        ASSERT_TRUE(other);
        EXPECT_EQ(RunAll(server), 0);
    }
    EXPECT_TRUE(server.Step());
    EXPECT_EQ(Names("out"), NameList{"a.tif"});
}

TEST_F(HotFolderServerTest, WaitsWhileTheDiskOfItsResultsOrOriginalsIsAway) {
    HotFolderServer server = MakeServer();
    Arrive("a.tif");
    // The server checks the archive before it works, so a missing archive also means that no
    // result is written.
    std::filesystem::rename(File("archive"), File("unplugged"));
    EXPECT_EQ(RunAll(server), 0);
    EXPECT_EQ(server.MissingFolder(), File("archive"));
    EXPECT_EQ(Names("out"), NameList{});
    std::filesystem::rename(File("unplugged"), File("archive"));

    std::filesystem::rename(File("out"), File("unplugged"));
    EXPECT_EQ(RunAll(server), 0);
    EXPECT_EQ(server.MissingFolder(), File("out"));
    EXPECT_EQ(Names("in"), NameList{"a.tif"});

    // The system keeps an empty folder in the place of some disks.
    std::filesystem::create_directory(File("out"));
    // Marks the folder as the place of a disk that should be there. It exists and is empty, yet it
    // must count as missing, or results would land on the wrong disk.
    test::UseExpectedDisks({File("out")});
    EXPECT_EQ(RunAll(server), 0);
    EXPECT_EQ(server.MissingFolder(), File("out"));
    test::UseExpectedDisks({});
    std::filesystem::remove(File("out"));

    for (const bool leavesFolder : {true, false}) {
        std::filesystem::rename(File("unplugged"), File("out"));
        // The function is called while the picture is being processed and takes the folder away at
        // that moment, once with an empty one left in its place and once without. The step counts
        // as work, but the original stays and isn't listed as a failure, so it is tried again.
        EXPECT_TRUE(server.Step([&](const std::string&) {  // in the middle of the work
            std::filesystem::rename(File("out"), File("unplugged"));
            if (leavesFolder) std::filesystem::create_directory(File("out"));
            test::UseExpectedDisks({File("out")});
        }));
        test::UseExpectedDisks({});
        std::filesystem::remove(File("out"));
        EXPECT_EQ(Names("in"), NameList{"a.tif"});
        EXPECT_TRUE(server.Failures().empty());
    }

    std::filesystem::rename(File("unplugged"), File("out"));
    // No further waiting is needed, because the file hasn't changed since the clock was moved. The
    // same step also clears the missing folder.
    EXPECT_TRUE(server.Step());
    EXPECT_TRUE(server.MissingFolder().empty());
    EXPECT_EQ(Names("out"), NameList{"a.tif"});
    EXPECT_EQ(Names("archive"), NameList{"a.tif"});
}

TEST_F(HotFolderServerTest, TellsThatItsInputFolderIsGone) {
    HotFolderServer server = MakeServer();
    std::filesystem::rename(File("in"), File("renamed"));
    EXPECT_FALSE(server.Step());
    EXPECT_EQ(server.MissingFolder(), File("in"));
    std::filesystem::rename(File("renamed"), File("in"));
    // There is no picture to work on, so the step returns false. It still has to notice that the
    // folder is back.
    EXPECT_FALSE(server.Step());
    EXPECT_EQ(server.MissingFolder(), "");
}

TEST_F(HotFolderServerTest, KeepsOriginalsWhileADiskIsFullAndGoesOnWithWhatFits) {
    for (const char* const full : {"out", "archive"}) {
        SCOPED_TRACE(full);
        const std::string disk = File(full), filler = disk + "/filler";
        // Needs the right to mount; without it the test is skipped. Of the 9,437,184 bytes the
        // filler takes 6,000,000, which leaves 3,437,184: too few for the 3,600,000 of the large
        // picture, enough for the small one.
        if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=9m") != 0) GTEST_SKIP();
        SaveFileAtomically(filler, std::vector<uint8_t>(6'000'000));
        HotFolderServer server = MakeServer();
        Arrive("large.tif", 1200, 1000);
        Arrive("small.tif", 20, 10);
        // Both pictures are tried. The large one fails but stays in the input folder and not among
        // the errors, since nothing is wrong with the picture itself.
        EXPECT_EQ(RunAll(server), 2);
        EXPECT_EQ(server.Failures(), NameList{"large.tif"});
        EXPECT_EQ(Names("in"), NameList{"large.tif"});
        EXPECT_FALSE(GetFileStatus(File("out/large.tif")));
        EXPECT_TRUE(Names("errors").empty());

        std::filesystem::remove(filler);
        // Once there is room, the large picture is taken in the next step without having changed,
        // and its failure disappears from the list.
        EXPECT_TRUE(server.Step());
        EXPECT_TRUE(server.Failures().empty());
        for (const char* const folder : {"out", "archive"})
            EXPECT_EQ(Names(folder), (NameList{"large.tif", "small.tif"}));
        // Uncovers the directory below, so the files on the small disk vanish with it. Those in
        // the other folder are removed by name before the next round.
        umount2(disk.c_str(), MNT_DETACH);
        for (const char* const name : {"large.tif", "small.tif"}) {
            std::filesystem::remove(File(std::string("out/") + name));
            std::filesystem::remove(File(std::string("archive/") + name));
        }
    }
}

TEST_F(HotFolderServerTest, ReplacesNoFileThatHasComeWhileThePictureWasMeasured) {
    // Uses the question whether to cancel as a hook into the running work. The first call puts a
    // file at the path of the result, after the processing has begun, and the answer is always no.
    struct OtherProgram : test::Canceller {
        std::string path;
        bool PollCancel() override {
            if (!GetFileStatus(path)) SaveFileAtomically(path, std::string("its picture"));
            return false;
        }
    } other;
    other.path = File("out/a.tif");
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.contrastOptimisationOn = 1;  // depends on the whole picture
    m_folder.settingId = SaveSettingsSet(gPreferenceFile, "Shop", frame).value();
    Arrive("a.tif", 600, 1000);
    HotFolderReport report;
    ProcessHotFolderPicture(m_folder, "a.tif", report);
    // The 11 bytes are the text of the other program, so its file wasn't replaced. The picture
    // ends among the errors because its name was taken during the work.
    EXPECT_EQ(std::filesystem::file_size(other.path), 11u);
    EXPECT_EQ(Names("out"), NameList{"a.tif"});
    EXPECT_EQ(Names("errors"), NameList{"a.tif"}) << report.problem;
}

// As some on the network.
TEST_F(HotFolderServerTest, WorksWithDisksThatDoNotTellTheirRoom) {
    for (const char* const name : {"out", "archive"}) {
        const std::string disk = File(name);
        // For tmpfs a size of 0 means no limit, and the system then reports no blocks at all. A
        // free space of zero must not be taken for a full disk here.
        if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=0") != 0) GTEST_SKIP();
        HotFolderServer server = MakeServer();
        Arrive("a.tif");
        EXPECT_EQ(RunAll(server), 1);
        EXPECT_EQ(server.LatestProblem(), "");
        EXPECT_TRUE(GetFileStatus(disk + "/a.tif"));
        umount2(disk.c_str(), MNT_DETACH);
    }
}

// Other programs write other resolutions into pictures of one camera, or none.
TEST_F(HotFolderServerTest, CropsAllPicturesOfOneSizeAlike) {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.frameRect = {0.1, 0.05, 0.1, 0.05};  // 30 x 15 pixels of 300 dpi
    // Processes one picture twice as wide as high and returns the size of the result. The result
    // is removed so that the next call finds its name free.
    const auto crop = [&](std::optional<int32_t> set, int width, int resolution) {
        m_folder.settingId = set.value_or(0);
        m_folder.cropToScanFrame = 1;
        Arrive("a.tif", width, width / 2, resolution);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "a.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        const test::PlainPicture result = test::ReadPlainPicture(File("out/a.tif"));
        std::filesystem::remove(File("out/a.tif"));
        return std::pair(result.width, result.height);
    };
    // The last argument tells on which picture the frame was drawn: 80 x 40 pixels at 300 dpi.
    // With it, a picture of the same pixel size is cropped to the same pixels whatever resolution
    // it notes.
    const auto set = SaveSettingsSet(gPreferenceFile, "Shop", frame, {80, 40, 300, 300});
    for (const int resolution : {72, 300, 600})
        EXPECT_EQ(crop(set, 80, resolution), std::pair(30, 15)) << resolution;
    // 160 pixels at 600 dpi cover the same inches as 80 at 300, so the frame doubles to 60 x 30.
    // At 300 dpi the page is larger, and the frame keeps its inches.
    EXPECT_EQ(crop(set, 160, 600), std::pair(60, 30)) << "a finer scan of the same page";
    EXPECT_EQ(crop(set, 160, 300), std::pair(30, 15)) << "a larger page";
    const auto old = SaveSettingsSet(gPreferenceFile, "Of an earlier version", frame);
    // Without the extent the inches are taken as they are: at 600 dpi the frame reaches from 60 to
    // 120 pixels, but the picture ends at 80, which leaves 20. In height it is 30 to 60, cut at
    // 40.
    EXPECT_EQ(crop(old, 80, 600), std::pair(20, 10)) << "as far as it lies on the picture";
}

// Most cameras note a resolution that a scan could have.
TEST_F(HotFolderServerTest, CropsThePicturesOfAllCamerasAlike) {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.frameRect = {0.1, 0.05, 0.1, 0.05};  // 30 x 15 pixels of 300 dpi
    m_folder.cropToScanFrame = 1;
    const PictureExtent madeOn{80, 40, 300, 300};
    const int32_t unknown = *SaveSettingsSet(gPreferenceFile, "Unknown", frame, {madeOn});
    // The same extent, but this set also says that it was made on a photograph, while the other
    // leaves that open.
    const int32_t photograph = *SaveSettingsSet(gPreferenceFile, "Camera", frame, {madeOn, true});
    const auto arrive = [&](uint16_t type, uint16_t tag, std::vector<uint8_t> value) {
        TiffDirectory tags;
        for (const uint16_t side : {kTagXResolution, kTagYResolution})
            tags.SetTagFromInt(side, 180);
        for (const uint16_t text : {kTagMake, kTagModel, kTagDateTime})
            tags.SetTag(text, kTiffAscii, 2, std::vector<uint8_t>{'N', 0});
        // Text counts its bytes, whereas the eight bytes of a rational number are a single value.
        const uint32_t count = type == kTiffAscii ? static_cast<uint32_t>(value.size()) : 1;
        tags.SetTag(tag, type, count, value);
        test::WriteTaggedPicture(File("in/a"), tags, 160, 80);
    };
    const std::vector<uint8_t> exposure{1, 0, 0, 0, 250, 0, 0, 0}, date{'2', 0};
    constexpr uint16_t kTimeTaken = 36867;
    struct Case {
        const char* name;
        int32_t set;
        std::function<void()> arrive;
        std::pair<int, int> size;
    };
    // An exposure time makes a photograph, whose frame follows the pixels: 160 is twice 80, so 30
    // x 15 becomes 60 x 30. The raw file scales in the same way. The scan has only a date and
    // keeps its inches: 0.1 inch at 180 dpi gives 18 pixels. The last picture has no tags and
    // counts as a photograph because of its set.
    const Case cases[] = {
        {"camera.tif",
         unknown,
         [&] { arrive(kTiffRational, kTagExposureTime, exposure); },
         {60, 30}},
        {"raw.dng", unknown, [&] { ArriveRaw("a"); }, {149, 75}},
        {"scan.tif", unknown, [&] { arrive(kTiffAscii, kTimeTaken, date); }, {18, 9}},
        {"without_tags.tif", photograph, [&] { Arrive("a", 160, 80); }, {60, 30}},
    };
    for (const Case& one : cases) {
        one.arrive();
        std::filesystem::rename(File("in/a"), File(std::string("in/") + one.name));
        m_folder.settingId = one.set;
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, one.name, report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        const std::string result = File("out/" + SplitPath(one.name).name + ".tif");
        const test::PlainPicture picture = test::ReadPlainPicture(result);
        EXPECT_EQ(std::pair(picture.width, picture.height), one.size) << one.name;
    }
}

// Their inches mean nothing.
TEST_F(HotFolderServerTest, GivesPhotographsThePixelsThatPeopleChose) {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.lockPixelDimension = 0;
    frame.inputResolution = 288;
    frame.scaleX = frame.scaleY = 5;
    m_folder.settingId =
        SaveSettingsSet(gPreferenceFile, "Web", frame, {1800, 60, 72, 72}).value_or(0);
    constexpr int kOriginalSize = 1, kOriginalResolution = 2;
    struct Case {
        int mode;
        int resolution;  // as cameras note it
        int width;
    };
    // The first mode keeps the 1800 pixels. The second gives 360, a fifth of the width, for 72,
    // 240 and 300 dpi alike, so the resolution that a camera happens to note has no influence.
    const Case cases[] = {{kOriginalSize, 72, 1800},
                          {kOriginalResolution, 72, 360},
                          {kOriginalResolution, 240, 360},
                          {kOriginalResolution, 300, 360}};
    for (const auto& [mode, resolution, width] : cases) {
        m_folder.imageSizeMode = mode;
        Arrive("a.tif", 1800, 60, resolution);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "a.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        EXPECT_EQ(test::ReadPlainPicture(File("out/a.tif")).width, width) << resolution;
        std::filesystem::remove(File("out/a.tif"));
    }
}

// Many let a folder make small copies by a coarse resolution with the original size.
TEST_F(HotFolderServerTest, ReducesPhotographsAsThePictureOfASetting) {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    frame.lockPixelDimension = 0;
    frame.scaleX = frame.scaleY = 20;
    constexpr int kOriginalSize = 1, kOriginalResolution = 2;
    struct Case {
        int mode;
        int madeOn, chosen, noted;  // pixels per inch
        int width;
    };
    // With the original size, the chosen resolution is compared with the one the set was made on:
    // 150 of 300 halves 1800 to 900, whatever the picture notes. Equal values change nothing, and
    // 300 against 180 doesn't enlarge.
    const Case cases[] = {
        {kOriginalSize, 300, 150, 300, 900},
        {kOriginalSize, 300, 150, 180, 900},  // another camera
        {kOriginalSize, 72, 72, 300, 1800},   // nobody has chosen a resolution
        {kOriginalSize, 180, 300, 180, 1800},
        {kOriginalSize, 0, 150, 300, 900},  // sets of earlier versions don't tell
        {kOriginalResolution, 0, 300, 180, 360},
    };
    for (const auto& [mode, madeOn, chosen, noted, width] : cases) {
        m_folder.imageSizeMode = mode;
        frame.inputResolution = static_cast<int16_t>(chosen);
        FramedPicture picture;
        // For 0 the description stays empty, which is how a set without knowledge of its picture
        // looks.
        if (madeOn > 0) picture = {{1800, 60, madeOn, madeOn}, true};
        m_folder.settingId = SaveSettingsSet(gPreferenceFile, "Web", frame, picture).value_or(0);
        TiffDirectory tags;
        for (const uint16_t side : {kTagXResolution, kTagYResolution})
            tags.SetTagFromInt(side, noted);
        tags.SetTag(kTagExposureTime, kTiffRational, 1,
                    std::vector<uint8_t>{1, 0, 0, 0, 250, 0, 0, 0});
        test::WriteTaggedPicture(File("in/a.tif"), tags, 1800, 60);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "a.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        EXPECT_EQ(test::ReadPlainPicture(File("out/a.tif")).width, width) << madeOn << " " << noted;
        std::filesystem::remove(File("out/a.tif"));
    }
}

// As other programs do.
TEST_F(HotFolderServerTest, TakesPhotographsWithoutAProfileForSrgb) {
    SaveFileAtomically(File("working.icc"),
                       GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileInternal, File("working.icc"));
    settings.cmsInputToInternal = kEmbeddedInput;
    const auto process = [&](int channels, const std::vector<uint8_t>& profile) {
        test::TestPicture picture(20, 10, channels, 8);
        // With three channels this is a strong red of 200, 60, 60. With one channel the pixel at
        // 5, 2 has the index 45, which is divisible by 3, so it is 200 too.
        for (size_t i = 0; i < picture.samples.size(); ++i) picture.samples[i] = i % 3 ? 60 : 200;
        picture.profile = profile;
        test::WriteTiff(File("in/photograph.tif"), picture);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "photograph.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        const test::PlainPicture result = test::ReadPlainPicture(File("out/photograph.tif"));
        std::filesystem::remove(File("out/photograph.tif"));
        return std::array{result.At(5, 2, 0), result.At(5, 2, 1), result.At(5, 2, 2)};
    };
    const auto srgb = process(3, GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    // The same red needs a smaller number in the wider space. This proves that a conversion took
    // place; otherwise the next comparison could hold without any.
    EXPECT_LT(srgb[0], 190) << "the working space is wider";
    EXPECT_EQ(process(3, {}), srgb);
    EXPECT_EQ(process(1, {})[0], 200) << "greys stay as they are";
}

// The options may have been saved after the calibration of a scanner.
TEST_F(HotFolderServerTest, LeavesPhotographsTheirOwnProfile) {
    GeneralSettings& settings = WritableGeneralSettings();
    UseProfileOfScanner(settings);
    const auto process = [&](bool hasSet, bool asks, bool isTagged = true) {
        settings.specialCmPoliciesAskMismatch = asks;
        // The option set is saved after the question has been set, since the folder uses what was
        // saved. With the number 0 it works with the current settings.
        m_folder.optionId =
            hasSet ? SaveOptionSet(gPreferenceFile, "Scans", settings).value_or(0) : 0;
        test::TestPicture photograph(20, 10, 3, 8);
        for (size_t i = 0; i < photograph.samples.size(); i += 3) photograph.samples[i] = 200;
        photograph.isPhotograph = true;
        if (isTagged)
            photograph.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
        test::WriteTiff(File("in/photograph.tif"), photograph);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "photograph.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        const int red = test::ReadPlainPicture(File("out/photograph.tif")).At(5, 5, 0);
        std::filesystem::remove(File("out/photograph.tif"));
        return red;
    };
    // The same answers are expected from the current settings and from a saved option set. If the
    // settings ask on a mismatch, the photograph's own profile wins, and 200 stays 200; if not,
    // the scanner profile raises it above 210.
    for (const bool hasSet : {false, true}) {
        EXPECT_EQ(process(hasSet, true), 200) << hasSet;
        EXPECT_EQ(process(hasSet, true, false), 200) << "without one it counts as sRGB";
        EXPECT_GT(process(hasSet, false), 210) << "the person wants the input profile for all";
    }
}

// The main window may show a film by now.
TEST_F(HotFolderServerTest, TakesOriginalsForWhatTheOptionSetWasMadeFor) {
    GeneralSettings& settings = WritableGeneralSettings();
    UseProfileOfScanner(settings);
    settings.specialCmPoliciesAskMissing = 0;
    // Saved while the originals are prints. The loop then switches the kind of the main window,
    // and the set must still lead to the scanner profile both times.
    m_folder.optionId = SaveOptionSet(gPreferenceFile, "Prints", settings).value_or(0);
    for (const bool isFilm : {false, true}) {
        WritableOriginalKind().transparent = isFilm;
        test::TestPicture scan(20, 10, 3, 8);
        for (size_t i = 0; i < scan.samples.size(); i += 3) scan.samples[i] = 200;
        test::WriteTiff(File("in/scan.tif"), scan);
        HotFolderReport report;
        ProcessHotFolderPicture(m_folder, "scan.tif", report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        EXPECT_GT(test::ReadPlainPicture(File("out/scan.tif")).At(5, 5, 0), 210) << isFilm;
        // Processing may need another kind for a while, but it must leave the global one as it
        // was.
        EXPECT_EQ(gOriginalKind.transparent, isFilm) << "the person's";
        std::filesystem::remove(File("out/scan.tif"));
    }
    WritableOriginalKind() = {};
}

TEST_F(HotFolderServerTest, SaysWhatKeepsItFromWorking) {
    EXPECT_FALSE(FindHotFolderProblem({m_folder}));
    // Changes one member of a copy and checks it together with the unchanged folder, which has no
    // problem of its own. An answer therefore comes from that one change.
    const auto problemWith = [&](auto member, const auto& value) {
        HotFolderSettings folder = m_folder;
        folder.*member = value;
        return FindHotFolderProblem({m_folder, folder}).has_value();
    };
    using H = HotFolderSettings;
    std::filesystem::create_directory_symlink(File("in"), File("link"));
    EXPECT_TRUE(problemWith(&H::inputFolder, ""));
    EXPECT_TRUE(problemWith(&H::outputFolder, File("missing")));
    // The link leads to the input folder, so paths have to be compared by where they lead and not
    // by their text.
    EXPECT_TRUE(problemWith(&H::outputFolder, File("link")));  // results would come back
    EXPECT_TRUE(problemWith(&H::archiveFolder, File("in")));
    EXPECT_TRUE(problemWith(&H::settingId, 130));
    EXPECT_TRUE(problemWith(&H::optionId, 130));
    GeneralSettings options = gGeneralSettings;
    const auto sound = SaveOptionSet(gPreferenceFile, "Standard colours", options);
    // An option set that exists isn't enough: the profile it names has to exist as well. The two
    // sets differ only in this.
    StoreText(options.cmsProfileInternal, File("deleted.icc"));
    const auto unsound = SaveOptionSet(gPreferenceFile, "Own colours", options);
    ASSERT_TRUE(sound && unsound);
    EXPECT_FALSE(problemWith(&H::optionId, *sound));
    EXPECT_TRUE(problemWith(&H::optionId, *unsound));
    EXPECT_FALSE(problemWith(&H::archiveFolder, ""));

    // Each is sound, but the results of one would be the originals of the other for ever.
    HotFolderSettings back = m_folder;
    back.inputFolder = File("out");
    back.outputFolder = File("errors");
    EXPECT_FALSE(FindHotFolderProblem({m_folder, back}));
    // Now the circle is closed: a result in "out" is an original for the second folder, whose
    // archive leads back to "in", where the first folder would take it again. Pausing one of them
    // breaks the circle.
    back.archiveFolder = File("link");
    EXPECT_TRUE(FindHotFolderProblem({m_folder, back}));
    back.isActive = 0;
    EXPECT_FALSE(FindHotFolderProblem({m_folder, back}));

    ASSERT_TRUE(SaveHotFolders({m_folder}));
    EXPECT_EQ(LoadHotFolders(), std::vector{m_folder});
}

}  // namespace
}  // namespace qm
