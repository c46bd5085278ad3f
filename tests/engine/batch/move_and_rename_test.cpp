/*
 * Runs MoveAndRename on real files in a temporary folder and checks both the names it reports and
 * what then lies on disk. Files written by the fixture hold their own first relative name as
 * content, so reading a renamed file tells which one it was. The fixture writes files, hands their
 * paths with a name template and an action to MoveAndRename, and takes the bare new names from the
 * result. PreviewNewNames is held against the same expectations where no foreign file in the
 * destination interferes. Step callbacks serve to cancel a run or to disturb the disk in the
 * middle of it. The last test covers the stored form of the settings.
 */
#include "engine/batch/move_and_rename.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "support/temp_folder.h"

namespace qm::test {
namespace {

namespace fs = std::filesystem;

// GoogleTest builds a new fixture object for each test, so each has a TempFolder of its own and
// may use plain names such as 1.JPG again.
class MoveAndRenameTest : public testing::Test {
 protected:
    // Creates missing parent folders, replaces a file that exists, and returns the full path. The
    // content is the relative name: Write("a/1.JPG") stores "a/1.JPG".
    std::string Write(const std::string& name) const {
        fs::create_directories(fs::path(m_temp.File(name)).parent_path());
        std::ofstream(m_temp.File(name)) << name;
        return m_temp.File(name);
    }
    // A file that can't be opened reads as an empty string, not as an error, so comparing two
    // missing files succeeds.
    static std::string Read(const std::string& path) {
        std::ostringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }
    // The target folder is passed in every case, but with the default kLeave the files are renamed
    // where they lie; the tests then look for them in their old folder.
    MoveAndRenameResult Run(const std::vector<std::string>& files, const std::string& text,
                            FileAction action = FileAction::kLeave) const {
        return MoveAndRename(files, {text, action}, m_temp.File("target"),
                             [](const MoveAndRenameStep&) { return true; });
    }
    // New names without their folder.
    static std::vector<std::string> NamesOf(const MoveAndRenameResult& result) {
        std::vector<std::string> names;
        for (const RenamedFile& file : result.done) names.push_back(fs::path(file.to).filename());
        return names;
    }

    TempFolder m_temp;
};

using Names = std::vector<std::string>;

TEST_F(MoveAndRenameTest, CountsOnWhereANameIsTaken) {
    Write("a/0001.JPG");
    const Names files{Write("a/IMG_0001.JPG"), Write("a/IMG_0002.JPG")};
    // 0001.JPG belongs to a file outside the series, so counting goes on to 0002 and 0003 rather
    // than replacing it or adding a prefix.
    EXPECT_EQ(NamesOf(Run(files, "%Ix04-1-01")), (Names{"0002.JPG", "0003.JPG"}));
    EXPECT_EQ(Read(m_temp.File("a/0001.JPG")), "a/0001.JPG");
    EXPECT_EQ(Read(m_temp.File("a/0002.JPG")), "a/IMG_0001.JPG");

    const Names others{Write("b/1.JPG"), Write("b/2.JPG"), Write("b/3.JPG")};
    // Without a number in the template, the first picture gets the bare word and the later ones a
    // counted prefix: Trip, 0_Trip, 1_Trip.
    EXPECT_EQ(NamesOf(Run(others, "%nWTrip")), (Names{"Trip.JPG", "0_Trip.JPG", "1_Trip.JPG"}));
}

TEST_F(MoveAndRenameTest, MovesASeriesOnByOneNumberWithoutGaps) {
    // The same pictures, once listed picture by picture and once kind by kind. Both orders must
    // give the same names, so numbers can't simply be dealt out file by file.
    for (const Names& names :
         {Names{"IMG_1.CRW", "IMG_1.JPG", "IMG_2.CRW", "IMG_2.JPG", "IMG_3.JPG"},
          Names{"IMG_1.CRW", "IMG_2.CRW", "IMG_1.JPG", "IMG_2.JPG", "IMG_3.JPG"}}) {
        Names files;
        for (const std::string& name : names) files.push_back(Write(name));
        // The THM files aren't in the list that is passed; they have to follow their CRW files by
        // themselves.
        Write("IMG_1.THM");
        Write("IMG_2.THM");
        const auto expectNumbers = [&](const MoveAndRenameResult& result, int change) {
            EXPECT_EQ(result.done.size(), files.size());
            for (std::string name : {"IMG_1.THM", "IMG_2.THM", "IMG_1.CRW", "IMG_2.CRW",
                                     "IMG_1.JPG", "IMG_2.JPG", "IMG_3.JPG"}) {
                const std::string content = name;
                // Character 4 is the digit after "IMG_". With a change of 1, IMG_2.JPG must now
                // hold "IMG_1.JPG", though that name was still in use by the series when the run
                // began.
                name[4] = static_cast<char>(name[4] + change);
                EXPECT_EQ(Read(m_temp.File(name)), content) << name;
                // Clears the folder for the second order, whose files would otherwise meet the
                // results of the first.
                fs::remove(m_temp.File(name));
            }
        };
        expectNumbers(Run(files, "%oN04%Ix01-2-01"), 1);
    }
}

// An album was put into another order by hand.
TEST_F(MoveAndRenameTest, NumbersASeriesAnewWithinItsOwnNames) {
    // Expected names stand at the same place as the file they belong to. In the third case the
    // pair 2 becomes 1, 3 becomes 2 and the pair 1 becomes 3: a ring in which no name is free at
    // the start.
    struct Case {
        Names files;
        const char* start;
        Names names;
    };
    for (const auto& [order, start, names] :
         {Case{{"3.JPG", "1.JPG", "2.JPG", "4.JPG"}, "1", {"1.JPG", "2.JPG", "3.JPG", "4.JPG"}},
          Case{{"2.JPG", "1.JPG", "4.JPG", "3.JPG"}, "3", {"3.JPG", "4.JPG", "5.JPG", "6.JPG"}},
          Case{{"2.CRW", "2.JPG", "3.JPG", "1.CRW", "1.JPG"},
               "1",
               {"1.CRW", "1.JPG", "2.JPG", "3.CRW", "3.JPG"}},
          // Another picture has a number in the middle.
          Case{{"3.JPG", "1.JPG", "6.JPG"}, "4", {"4.JPG", "6.JPG", "7.JPG"}}}) {
        fs::remove_all(m_temp.File("a"));
        // A TIF file with the same number doesn't block a JPG: the case that starts at 3 still
        // expects 5.JPG.
        Write("a/5.TIF");
        // Only the case that starts at 4 gets this foreign file, so its numbers run 4, 6, 7. The 6
        // is usable because 6.JPG is itself part of the series.
        if (start[0] == '4') Write("a/5.JPG");
        Names files, contents;
        for (const std::string& name : order) {
            files.push_back(Write("a/" + name));
            if (name.ends_with("CRW")) Write("a/" + name.substr(0, 1) + ".THM");
        }
        const std::string name = std::string("%Ix01-") + start + "-01";
        EXPECT_EQ(PreviewNewNames(files, {name}), names);
        const MoveAndRenameResult result = Run(files, name);
        ASSERT_EQ(result.done.size(), files.size());
        for (const auto& [from, to] : result.done) {
            // Looks the file up by its old path, so the check doesn't depend on the order in which
            // the renames are reported.
            const size_t place = std::ranges::find(files, from) - files.begin();
            EXPECT_EQ(fs::path(to).filename(), names[place]);
            EXPECT_EQ(Read(to), "a/" + order[place]);
            if (to.ends_with("CRW")) {
                // The THM file must have gone the same way as its CRW file: in the third case
                // 1.THM ends up holding "a/2.THM".
                EXPECT_EQ(Read(to.substr(0, to.size() - 3) + "THM"),
                          "a/" + order[place].substr(0, 1) + ".THM");
            }
        }
    }
}

TEST_F(MoveAndRenameTest, TearsNoPhotographApartWhenASeriesIsStopped) {
    // Each pass lets one more step through than the last, beginning with a stop at the very first
    // callback, so the ring 3 to 1, 1 to 2, 2 to 3 is broken off at many different points.
    for (int last = 0; last < 14; ++last) {
        fs::remove_all(m_temp.File("a"));
        Names files;
        for (const char* name : {"3.CRW", "3.JPG", "1.CRW", "1.JPG", "2.CRW", "2.JPG"})
            files.push_back(Write(std::string("a/") + name));
        int steps = 0;
        MoveAndRename(files, {"%Ix01-1-01"}, "",
                      [&](const MoveAndRenameStep&) { return steps++ < last; });
        for (const std::string name : {"1", "2", "3"}) {
            // The first three characters, such as "a/3", tell the photograph. Whatever number a
            // pair has at the moment of the stop, CRW and JPG must come from the same one.
            EXPECT_EQ(Read(m_temp.File("a/" + name + ".CRW")).substr(0, 3),
                      Read(m_temp.File("a/" + name + ".JPG")).substr(0, 3))
                << last;
        }
        // Two missing files would also compare as equal above; the count shows that none of the
        // six was lost.
        EXPECT_EQ(ListFolder(m_temp.File("a")).size(), files.size()) << last;
    }
}

TEST_F(MoveAndRenameTest, LosesNothingWhenASeriesIsStoppedOrMeetsAnotherFile) {
    const Names files{Write("1.JPG"), Write("2.JPG"), Write("3.JPG")};
    int steps = 0;
    // Lets two steps pass and refuses the third.
    const auto stopInTheMiddle = [&](const MoveAndRenameStep&) { return ++steps < 3; };
    const auto stopped =
        MoveAndRename(files, {"%Ix01-2-01", FileAction::kLeave}, "", stopInTheMiddle);
    EXPECT_TRUE(stopped.wasCancelled);
    EXPECT_EQ(stopped.done.size(), 1u);
    // The last picture went first: 3.JPG had to leave for 4.JPG before 2.JPG could take its name.
    // The other two are still under their old names after the stop.
    EXPECT_EQ(Read(m_temp.File("4.JPG")), "3.JPG");
    EXPECT_EQ(Read(files[0]) + Read(files[1]), "1.JPG2.JPG");

    // What has the last name belongs to nobody in this series.
    EXPECT_EQ(Run({files[0], files[1]}, "%Ix01-3-01").done.size(), 2u);
    Names contents;
    for (const FolderEntry& entry : ListFolder(m_temp.File("")))
        contents.push_back(Read(m_temp.File(entry.name)));
    // Sorted, because only the survival of all three contents matters here, not the names they
    // ended up with.
    std::ranges::sort(contents);
    EXPECT_EQ(contents, (Names{"1.JPG", "2.JPG", "3.JPG"}));
}

// Two memory cards of one day, imported into one album.
TEST_F(MoveAndRenameTest, RawAndJpegFileKeepOneNameWhereOneOfThemIsTaken) {
    Write("target/IMG_7.JPG");
    Write("target/IMG_8.CRW");
    Write("target/0_IMG_8.JPG");
    const Names files{Write("card/IMG_7.CRW"), Write("card/IMG_7.JPG"), Write("card/IMG_8.CRW"),
                      Write("card/IMG_8.JPG"), Write("card/IMG_9.CRW")};
    // A name counts as free only if it is free for both files of a picture. IMG_7.CRW alone would
    // fit, but IMG_7.JPG is taken, so both get 0_. For IMG_8 the plain name and 0_ are each taken
    // by one kind, so both get 1_.
    const Names arrived{"0_IMG_7.CRW", "0_IMG_7.JPG", "1_IMG_8.CRW", "1_IMG_8.JPG", "IMG_9.CRW"};
    EXPECT_EQ(NamesOf(Run(files, "", FileAction::kCopy)), arrived);
    // The first run only copied, so the card is still full; removing the copies gives the move the
    // same starting point.
    for (const std::string& name : arrived) fs::remove(m_temp.File("target/" + name));
    EXPECT_EQ(NamesOf(Run(files, "", FileAction::kMove)), arrived);
}

TEST_F(MoveAndRenameTest, LongNamesStayWhole) {
    // 246 characters in all. Where a file name may have 255 bytes, as is usual, only 9 are left
    // for anything added to it while copying.
    const std::string name = std::string(240, 'n') + "_1.JPG";
    EXPECT_EQ(NamesOf(Run({Write(name)}, "", FileAction::kCopy)), Names{name});
}

TEST_F(MoveAndRenameTest, RawAndJpegFileShareTheirNumber) {
    Write("target/Anna2.JPG");
    const Names files{Write("card/IMG_7.CRW"), Write("card/IMG_7.JPG"), Write("card/IMG_8.CRW"),
                      Write("card/IMG_8.JPG"), Write("card/IMG_9.JPG")};
    const std::string name = "%nWAnna%Ix01-1-01";
    // The preview is given no destination folder, so it can't know of target/Anna2.JPG and shows
    // the plain count. The copy below passes over 2 for the raw file as well, though only the JPG
    // is taken.
    EXPECT_EQ(PreviewNewNames(files, {name, FileAction::kCopy}),
              (Names{"Anna1.CRW", "Anna1.JPG", "Anna2.CRW", "Anna2.JPG", "Anna3.JPG"}));
    EXPECT_EQ(NamesOf(Run(files, name, FileAction::kCopy)),
              (Names{"Anna1.CRW", "Anna1.JPG", "Anna3.CRW", "Anna3.JPG", "Anna4.JPG"}));
    // Here the files stay in card, where no Anna name is taken, so run and preview agree.
    EXPECT_EQ(NamesOf(Run(files, name)), PreviewNewNames(files, {name}));
}

// Sorted by kind or size, another picture's file may come between them.
TEST_F(MoveAndRenameTest, RawAndJpegFileShareTheirWord) {
    const Names files{Write("a/1.CRW"), Write("a/2.JPG"), Write("a/1.JPG")};
    // 2.JPG comes before 1.JPG but must not get Trip.JPG, which would make it the partner of
    // Trip.CRW. That name is kept for 1.JPG, further down the list.
    const Names names{"Trip.CRW", "0_Trip.JPG", "Trip.JPG"};
    EXPECT_EQ(NamesOf(Run(files, "%nWTrip", FileAction::kCopy)), names);
    EXPECT_EQ(PreviewNewNames(files, {"%nWTrip"}), names);
    Run(files, "%nWTrip");
    EXPECT_EQ(Read(m_temp.File("a/Trip.JPG")), "a/1.JPG");
}

// They are shown anew with each letter that is typed.
TEST_F(MoveAndRenameTest, ShowsTheNamesOfThousandsOfPicturesAtOnce) {
    Names files;
    // Only paths are made up here; no such files exist on disk.
    for (int i = 0; i < 3000; ++i)
        files.push_back(m_temp.File("IMG_" + std::to_string(i) + ".JPG"));
    const auto start = std::chrono::steady_clock::now();
    // Picture 0 gets the bare word and picture i the prefix i - 1, hence 2998 for the last, number
    // 2999. Trying prefixes from 0 again for each picture would add up to about 4.5 million tries.
    EXPECT_EQ(PreviewNewNames(files, {"%nWTrip"}).back(), "2998_Trip.JPG");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_F(MoveAndRenameTest, NumbersLeadNoRawFileToTheJpegFileOfAnotherPhotograph) {
    const Names first{Write("day1/IMG_1.JPG"), Write("day1/IMG_2.JPG")};
    const Names second{Write("day2/IMG_3.CRW"), Write("day2/IMG_4.CRW"), Write("day2/IMG_4.JPG")};
    EXPECT_EQ(NamesOf(Run(first, "%nWWild_%Ix02-0-01", FileAction::kMove)),
              (Names{"Wild_00.JPG", "Wild_01.JPG"}));
    // Wild_00.CRW would be free, but beside Wild_00.JPG from the first day it would look like the
    // raw file of that picture. So counting goes on at 02.
    EXPECT_EQ(NamesOf(Run(second, "%nWWild_%Ix02-0-01", FileAction::kMove)),
              (Names{"Wild_02.CRW", "Wild_03.CRW", "Wild_03.JPG"}));

    // All of them lie in one folder already.
    const Names third{Write("target/IMG_5.JPG"), Write("target/IMG_6.JPG")};
    EXPECT_EQ(NamesOf(Run(third, "%nWWild_%Ix02-2-01")), (Names{"Wild_04.JPG", "Wild_05.JPG"}));
    const std::string raw = Write("target/IMG_7.CRW");
    Write("target/IMG_7.JPG");
    // IMG_7.JPG isn't passed along, yet it is this raw file's own partner, so it doesn't make the
    // number 7 count as taken.
    EXPECT_EQ(NamesOf(Run({raw}, "%nWIMG_%Ix01-7-01")), Names{"IMG_7.CRW"}) << "its own";
}

TEST_F(MoveAndRenameTest, TakesCompanionsAlongAndReplacesNone) {
    const std::string raw = Write("x.CRW"), other = Write("y.RAW");
    Write("x.thm");
    Write("y.JPG");
    EXPECT_EQ(NamesOf(Run({raw}, "%nWnew")), Names{"new.CRW"});
    EXPECT_EQ(Read(m_temp.File("new.thm")), "x.thm");
    Write("z.JPG");
    // z.RAW itself is free, but the companion y.JPG would have to become z.JPG, which exists. The
    // prefix therefore goes to both.
    EXPECT_EQ(NamesOf(Run({other}, "%nWz")), Names{"0_z.RAW"});
    EXPECT_EQ(Read(m_temp.File("z.JPG")), "z.JPG");
    EXPECT_EQ(Read(m_temp.File("0_z.JPG")), "y.JPG");

    // The small file has the new name already.
    const std::string capitals = Write("IMG_1.CRW");
    Write("img_1.thm");
    EXPECT_EQ(NamesOf(Run({capitals}, "%nWimg_1")), Names{"img_1.CRW"});
    EXPECT_EQ(Read(m_temp.File("img_1.thm")), "img_1.thm");
}

TEST_F(MoveAndRenameTest, LeavesAPictureItsCompanionWhenTheOtherDiskIsPulledOut) {
    std::string other = "/dev/shm/qm_test_XXXXXX";  // a file system of its own on most machines
    // mkdtemp writes the final name into the string. The test needs two devices, because a plain
    // rename can't cross file systems and a move then has to copy and delete.
    if (!mkdtemp(other.data()) ||
        GetFileStatus(other)->device == GetFileStatus(m_temp.Path())->device)
        GTEST_SKIP() << "no second file system here";
    const std::string raw = Write("x.CRW"), small = Write("x.thm"), stick = other + "/stick";
    // Plays the disk being pulled out: once a step reports progress, the destination folder is
    // moved away under the running copy.
    const auto pullOut = [&](const MoveAndRenameStep& step) {
        if (step.done > 0 && GetFileStatus(stick)) fs::rename(stick, other + "/drawer");
        return true;
    };
    EXPECT_EQ(MoveAndRename({raw}, {"", FileAction::kMove}, stick, pullOut).failed, Names{raw});
    // Both originals must still be there, the small file included, even if one of them had been
    // copied before the disk went.
    EXPECT_EQ(Read(raw) + Read(small), "x.CRWx.thm");

    const auto goOn = [](const MoveAndRenameStep&) { return true; };
    EXPECT_EQ(MoveAndRename({raw}, {"", FileAction::kMove}, stick, goOn).done.size(), 1);
    EXPECT_EQ(Read(stick + "/x.CRW") + Read(stick + "/x.thm"), "x.CRWx.thm");
    EXPECT_FALSE(GetFileStatus(raw) || GetFileStatus(small));

    // What another program writes into it meanwhile isn't on the other disk.
    const std::string second = Write("y.CRW"), edited = Write("y.thm");
    const auto edit = [&](const MoveAndRenameStep& step) {
        // The check that the file exists matters: opening the stream would create it again after a
        // deletion and hide the loss.
        if (step.done > 0 && GetFileStatus(edited)) std::ofstream(edited) << "edited";
        return true;
    };
    EXPECT_EQ(MoveAndRename({second}, {"", FileAction::kMove}, stick, edit).done.size(), 1);
    // The original was changed after the run had begun, so it must stay although the move counts
    // as done; deleting it would lose the edit.
    EXPECT_EQ(Read(edited), "edited");
    fs::remove_all(other);
}

TEST_F(MoveAndRenameTest, BringsNothingIntoTheEmptyPlaceOfADiskThatIsAway) {
    const std::string picture = Write("a.JPG");
    std::filesystem::create_directory(m_temp.File("target"));
    // Declares the existing, empty folder to be the place of a disk. Moving must then fail instead
    // of filling the folder underneath.
    test::UseExpectedDisks({m_temp.File("target")});
    EXPECT_EQ(Run({picture}, "new", FileAction::kMove).failed, std::vector{picture});
    // The list is set through a free function and not held by the fixture, so it is emptied again
    // here. The EXPECT above lets the test get this far even when it fails.
    test::UseExpectedDisks({});
    EXPECT_EQ(Read(picture), "a.JPG");
}

TEST_F(MoveAndRenameTest, RefusesNamesThatLeaveTheFolderOrHideTheFile) {
    const std::string file = Write("a/pic.JPG"), plain = Write("a/README");
    // The first two templates carry a slash, which would lead into another folder. A refused file
    // is reported as failed and stays where it was.
    for (const char* bad : {"%nW../x", "%nWa/b", "%oN00"}) {
        const MoveAndRenameResult result = Run({file}, bad, FileAction::kMove);
        EXPECT_EQ(result.failed, Names{file}) << bad;
        EXPECT_TRUE(fs::exists(file));
    }
    // The old extension is kept, and a file without one gets none. b.JPG and b are different
    // names, so neither needs a prefix.
    EXPECT_EQ(PreviewNewNames({file, plain}, {"%nWb"}), (Names{"b.JPG", "b"}));
    EXPECT_EQ(PreviewNewNames({file, plain}, {"x"}), (Names{"pic.JPG", "README"}));
}

TEST_F(MoveAndRenameTest, CopiesAndMovesWithoutLimit) {
    Names files;
    for (int i = 0; i < 2100; ++i) {
        // Each number occurs in both folders, such as two/0.JPG and one/0.JPG, so the move into
        // one target meets a taken name for half of the 2100 files.
        files.push_back(Write((i % 2 ? "one/" : "two/") + std::to_string(i / 2) + ".JPG"));
    }
    const MoveAndRenameResult copied = Run({files[0], files[1]}, "%nWm", FileAction::kCopy);
    EXPECT_EQ(NamesOf(copied), (Names{"m.JPG", "0_m.JPG"}));
    EXPECT_EQ(Read(copied.done.back().to), Read(files[1]));

    const MoveAndRenameResult moved = Run(files, "", FileAction::kMove);
    EXPECT_EQ(moved.done.size(), files.size());
    // The two more are m.JPG and 0_m.JPG from the copy before.
    EXPECT_EQ(ListFolder(m_temp.File("target")).size(), files.size() + 2);
    EXPECT_FALSE(fs::exists(files.front()) || fs::exists(files.back()));
}

TEST_F(MoveAndRenameTest, MovesLinksAsLinks) {
    const std::string picture = Write("pictures/a.JPG"), link = m_temp.File("links/l.JPG");
    fs::create_directory(m_temp.File("links"));
    // The link is relative. It still resolves after the move because links and target lie side by
    // side.
    fs::create_symlink("../pictures/a.JPG", link);
    ASSERT_EQ(NamesOf(Run({link}, "%nWb", FileAction::kMove)), Names{"b.JPG"});
    EXPECT_TRUE(fs::is_symlink(m_temp.File("target/b.JPG")));
    EXPECT_EQ(Read(m_temp.File("target/b.JPG")), "pictures/a.JPG");
    EXPECT_FALSE(fs::is_symlink(link));
    EXPECT_TRUE(fs::exists(picture));
}

TEST_F(MoveAndRenameTest, StopsWhenAskedTo) {
    const Names files{Write("1.JPG"), Write("2.JPG"), Write("3.JPG")};
    const MoveAndRenameResult result =
        MoveAndRename(files, {"%nWx", FileAction::kMove}, m_temp.File("target"),
                      [](const MoveAndRenameStep& step) { return step.done < 100; });
    EXPECT_TRUE(result.wasCancelled);
    EXPECT_EQ(result.done.size(), 1);
    EXPECT_TRUE(result.failed.empty());
    EXPECT_TRUE(fs::exists(files[1]) && fs::exists(files[2]));
}

TEST(MoveAndRenameRecord, KeepsTemplateAndAction) {
    const auto record = EncodeMoveAndRename({"%nWTrip%It", FileAction::kCopy});
    EXPECT_EQ(record.size(), 1028);
    // The action is stored from byte 1024 on, behind the room for the template, and kCopy is
    // written as 2.
    EXPECT_EQ(record[1024], 2);
    const auto settings = DecodeMoveAndRename(record);
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->nameTemplate, "%nWTrip%It");
    EXPECT_EQ(settings->action, FileAction::kCopy);
    // A record even one byte short of 1028 gives no settings at all.
    EXPECT_FALSE(DecodeMoveAndRename(std::span(record).first(1027)));
}

}  // namespace
}  // namespace qm::test
