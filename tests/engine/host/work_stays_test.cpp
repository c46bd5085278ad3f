// Work stays with its picture: a table of the ways in which a picture can change its name, its
// place or its disk, and the days of a person at random. QM_WORK_SECONDS makes these longer, and
// QM_WORK_SEED repeats them.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <future>
#include <optional>
#include <random>
#include <set>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/batch/companion_files.h"
#include "engine/film/film_stores.h"
#include "engine/frames/mask_drawing.h"
#include "engine/frames/stored_work.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/picture_copier.h"
#include "engine/preview/preview.h"
#include "engine/settings/resource_content.h"
#include "engine/settings/session_stores.h"
#include "engine/source/picture_stores.h"
#include "platform/base/files.h"
#include "support/alert_list.h"
#include "support/photographer.h"
#include "support/small_files.h"

namespace qm {
namespace {

namespace fs = std::filesystem;
using test::Photographer;

// Both times have 19 characters, so one can replace the other within a file without moving
// anything. Pictures without a time stand for scans.
const std::string kMorning = "2026:12:27 08:00:00", kNoon = "2026:12:27 12:00:00";

// Makes the picture under test one that was opened long ago. A failing assertion only leaves this
// function, not the test that called it.
void OpenOthers(Photographer& person, int count) {
    for (int i = 0; i < count; ++i) {
        const std::string path = "others/" + std::to_string(i) + ".tif";
        person.TakePicture(path);
        ASSERT_TRUE(person.Open(path));
    }
}

void Link(Photographer& person, const std::string& folder) {
    // A link can't be created over an existing one. Removing it leaves the folder behind it alone,
    // and when there is none yet nothing happens.
    fs::remove(person.File("link"));
    fs::create_directory_symlink(person.File(folder), person.File("link"));
}

// As programs do that correct the clock of a camera afterwards.
void ChangeTimeTaken(const std::string& file, const std::string& from, const std::string& to) {
    std::vector<uint8_t> bytes = *ReadWholeFile(file);
    // Only the first place with this time is changed.
    const auto found = std::search(bytes.begin(), bytes.end(), from.begin(), from.end());
    ASSERT_NE(found, bytes.end());
    // Overwrites in place, so the new time must not be longer than the old one.
    std::ranges::copy(to, found);
    ASSERT_TRUE(SaveFileAtomically(file, bytes));
}

// One picture with frames goes through one mishap per row. Afterwards its work has to be at the
// path that the row names, and the pictures around it must have kept theirs.
TEST(WorkStays, WhateverBecomesOfTheNameAndThePlaceOfAPicture) {
    // Each begins with two frames of "card/a.tif".
    const struct {
        // The name is for the failure message. An empty time makes the picture a scan, which can't
        // be recognized by when it was taken. The last member is where the original is found in
        // the end, not where a copy of it lies.
        const char* name;
        std::string taken;
        std::function<void(Photographer&)> change;
        std::string now;
    } kWays[] = {
        {"six others are opened", "", [](auto& person) { OpenOthers(person, 8); }, "card/a.tif"},
        {"renamed on the light table", "",
         [](auto& person) { person.MoveOnLightTable("card/a.tif", "card/b.tif"); }, "card/b.tif"},
        {"renamed there long after", "",
         [](auto& person) {
             // When the picture is renamed, eight others have been opened since, and it isn't the
             // open one any more.
             OpenOthers(person, 8);
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "card/b.tif"},
        {"its folder renamed there", "",
         [](auto& person) { person.MoveOnLightTable("card", "disk"); }, "disk/a.tif"},
        {"opened by a link and renamed there", "",
         [](auto& person) {
             // The program knows the picture by the link's path here, while the rename names the
             // real one. Both have to lead to the same work.
             Link(person, "card");
             ASSERT_TRUE(person.Open("link/a.tif"));
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "link/b.tif"},
        {"renamed there with a full disk", "",
         [](auto& person) {
             // Lives until the end of this function, so it covers the rename but neither the
             // restart nor the checks that follow.
             const test::SmallFiles disk(1000);
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "card/b.tif"},
        {"renamed there while another run has it open", "",
         [](auto& person) {
             // The restart comes first, so that the store is held open by the other file alone
             // when the rename needs it.
             person.Restart();
             ResourceFile other;
             ASSERT_TRUE(other.Open(FindPictureStore(person.File("card/a.tif"))));
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "card/b.tif"},
        {"a scan renamed by another program", "",
         [](auto& person) { person.MoveElsewhere("card/a.tif", "card/b.tif"); }, "card/b.tif"},
        {"renamed by another program", kMorning,
         [](auto& person) { person.MoveElsewhere("card/a.tif", "card/b.tif"); }, "card/b.tif"},
        {"its folder renamed twice by another program", kMorning,
         [](auto& person) {
             // The picture is opened between the two renames, so the second one starts from a
             // place that the program has already seen.
             person.MoveElsewhere("card", "disk");
             ASSERT_TRUE(person.Open("disk/a.tif"));
             person.MoveElsewhere("disk", "new");
         },
         "new/a.tif"},
        {"its disk is away for a while", "",
         [](auto& person) {
             person.MoveElsewhere("card", "drawer");
             person.Restart();
             OpenOthers(person, 8);
             // An empty folder in the place of the disk must not pass for the disk with its
             // picture deleted.
             fs::create_directory(person.File("card"));  // where it appears
             person.Restart();
             // This removes an empty folder only and throws if anything was written into it
             // meanwhile.
             fs::remove(person.File("card"));
             person.MoveElsewhere("drawer", "card");
         },
         "card/a.tif"},
        {"another card is in its place for a while", kMorning,
         [](auto& person) {
             // Path and name are the same as before, and only the content and the time taken tell
             // the two pictures apart.
             person.MoveElsewhere("card", "drawer");
             person.TakePicture("card/a.tif", kNoon);
             ASSERT_TRUE(person.Open("card/a.tif"));
             person.MakeFrame();
             // Opening gives a new picture one frame, and MakeFrame adds the second. Had it taken
             // over the work of the first card, there would be four.
             EXPECT_EQ(gFrameList.size(), 2u) << "it has its own frame, and the first one";
             person.Restart();
             person.MoveElsewhere("card", "other");
             person.MoveElsewhere("drawer", "card");
         },
         "card/a.tif"},
        {"backed up by another program, looked at there, and the card goes", "",
         [](auto& person) {
             // The file system copies the folder without the program's knowledge, so the copy has
             // to be recognized when it is opened.
             fs::copy(person.File("card"), person.File("backup"));
             ASSERT_TRUE(person.Open("backup/a.tif"));
             person.MoveElsewhere("card", "drawer");
             person.Restart();
             ASSERT_TRUE(person.Open("backup/a.tif"));
             // One frame from opening and two that were made. The backup keeps them even after the
             // original has gone and the program has been restarted.
             EXPECT_EQ(gFrameList.size(), 3u) << "people go on with their backup";
         },
         "drawer/a.tif"},
        {"a copy is opened while its disk is away", kMorning,
         [](auto& person) {
             fs::copy(person.File("card"), person.File("copy"));
             person.MoveElsewhere("card", "drawer");
             // Opening the copy while the original can't be reached looks much like a move. The
             // original must still have its work when it comes back.
             ASSERT_TRUE(person.Open("copy/a.tif"));
             person.MoveElsewhere("drawer", "card");
         },
         "card/a.tif"},
        {"a namesake has frames, too", "",
         [](auto& person) {
             // Neither of the two has a time, so the equal file names must not be taken for the
             // same picture.
             person.TakePicture("disk/a.tif");
             ASSERT_TRUE(person.Open("disk/a.tif"));
             person.MakeFrame();
         },
         "card/a.tif"},
        {"the link to its folder leads to another disk now", "",
         [](auto& person) {
             Link(person, "card");
             ASSERT_TRUE(person.Open("link/a.tif"));
             person.MoveElsewhere("card", "disk");
             // The link's path stays the same while the folder behind it has another name, so
             // neither path alone says that nothing has changed.
             Link(person, "disk");
         },
         "link/a.tif"},
        {"the clock of its camera is corrected", kMorning,
         [](auto& person) { ChangeTimeTaken(person.File("card/a.tif"), kMorning, kNoon); },
         "card/a.tif"},
        {"a copy is opened and deleted while its disk is away", kMorning,
         [](auto& person) {
             fs::copy(person.File("card"), person.File("copy"));
             person.MoveElsewhere("card", "drawer");
             ASSERT_TRUE(person.Open("copy/a.tif"));
             // Deleting the copy must not delete the work of the original, which can't be reached
             // at this moment.
             person.Delete("copy/a.tif");
             person.MoveElsewhere("drawer", "card");
         },
         "card/a.tif"},
        {"another run has a namesake open", "",
         [](auto& person) {
             person.TakePicture("disk/a.tif");
             OpenOthers(person, 8);
             person.Restart();
             // Keeps the store of the first picture open while its namesake is opened. The
             // namesake needs a store of its own and must not end up in this one or in none.
             ResourceFile other;
             ASSERT_TRUE(other.Open(FindPictureStore(person.File("card/a.tif"))));
             ASSERT_TRUE(person.Open("disk/a.tif"));
             person.MakeFrame();
         },
         "disk/a.tif"},
        {"a scan has the name of another one now", "",
         [](auto& person) {
             person.TakePicture("card/b.tif");
             ASSERT_TRUE(person.Open("card/b.tif"));
             person.MakeFrame();
             // The first scan leaves its name before the second takes it. The path "card/a.tif"
             // then holds the second scan with its single added frame, and the first one's work
             // has to be found at "card/c.tif".
             person.MoveElsewhere("card/a.tif", "card/c.tif");
             person.MoveElsewhere("card/b.tif", "card/a.tif");
         },
         "card/a.tif"},
        {"the next scan gets its name after another program has renamed their folder", "",
         [](auto& person) {
             person.TakePicture("card/b.tif");
             ASSERT_TRUE(person.Open("card/b.tif"));
             person.MakeFrame();
             person.MoveElsewhere("card", "disk");
             // The first scan has to become "disk/c.tif" before the second can take the name "a".
             // By the old paths the second would then get the first one's frames.
             person.RenameOnLightTable({"disk/a.tif"}, "%nWc");
             person.RenameOnLightTable({"disk/b.tif"}, "%nWa");
         },
         "disk/c.tif"},
        {"its copy lies beside it, and is opened first in their renamed folder", "",
         [](auto& person) {
             fs::copy(person.File("card/a.tif"), person.File("card/copy.tif"));
             person.MoveElsewhere("card", "disk");
             // Of two equal files the copy is opened first after the move and even gets a frame.
             // That must not use up the work that belongs to the other.
             ASSERT_TRUE(person.Open("disk/copy.tif"));
             person.MakeFrame();
         },
         "disk/a.tif"},
        {"its copy has frames of its own, and their folder is renamed", kMorning,
         [](auto& person) {
             fs::copy(person.File("card/a.tif"), person.File("card/copy.tif"));
             ASSERT_TRUE(person.Open("card/copy.tif"));
             person.MakeFrame();
             // Both files have equal bytes and different work. Only their names within the moved
             // folder say which is which.
             person.MoveElsewhere("card", "disk");
         },
         "disk/a.tif"},
        {"it goes to the trash of another program and comes back", kMorning,
         [](auto& person) {
             person.MoveElsewhere("card/a.tif", "trash/a 2.tif");
             person.Restart();
             // While the picture is in the trash, under another name, the program restarts and
             // opens other pictures. The work must outlast that.
             OpenOthers(person, 8);
             person.MoveElsewhere("trash/a 2.tif", "card/a.tif");
         },
         "card/a.tif"},
        {"the next one of a series is opened in their renamed folder", kMorning,
         [](auto& person) {
             // Taken in the same second as the first, as in a series, so an equal time isn't
             // enough to call it the same picture.
             person.TakePicture("card/b.tif", kMorning);
             person.MoveElsewhere("card", "disk");
             ASSERT_TRUE(person.Open("disk/b.tif"));
             EXPECT_EQ(gFrameList.size(), 1u) << "it has the frames of another picture";
         },
         "disk/a.tif"},
        {"one of its series goes to the trash, and another program closes the gap", kMorning,
         [](auto& person) {
             // Three pictures share one time, and two of them move up by a name. The order of the
             // moves below frees each name before it is taken: "a" becomes "0", and then "b"
             // becomes "a".
             for (const char* const other : {"card/0.tif", "card/b.tif"}) {
                 person.TakePicture(other, kMorning);
                 ASSERT_TRUE(person.Open(other));
                 person.MakeFrame();
             }
             person.MoveElsewhere("card/0.tif", "trash/0.tif");
             person.MoveElsewhere("card/a.tif", "card/0.tif");
             person.MoveElsewhere("card/b.tif", "card/a.tif");
         },
         "card/0.tif"},
        {"retouched by another program, and then brought back from its backup", kMorning,
         [](auto& person) {
             fs::copy(person.File("card/a.tif"), person.File("card/backup.tif"));
             ASSERT_TRUE(person.Open("card/backup.tif"));
             person.MakeFrame();
             // Writes another picture to the same path with the same time, as a retouching program
             // leaves it. The three frames have to stay, since it is still the same photograph to
             // the person.
             person.TakePicture("card/a.tif", kMorning);
             ASSERT_TRUE(person.Open("card/a.tif"));
             EXPECT_EQ(gFrameList.size(), 3u);
             // Puts the old bytes back under the name, while a backup with the same bytes and its
             // own work lies beside it.
             fs::copy_file(person.File("card/backup.tif"), person.File("card/a.tif"),
                           fs::copy_options::overwrite_existing);
         },
         "card/a.tif"},
        {"retouched by another program, and then deleted in favour of its backup", kMorning,
         [](auto& person) {
             fs::copy(person.File("card/a.tif"), person.File("card/backup.tif"));
             ASSERT_TRUE(person.Open("card/backup.tif"));
             RememberUntouchedFrame(gSessionFile, CurrentFrame());
             person.TakePicture("card/a.tif", kMorning);
             ASSERT_TRUE(person.Open("card/a.tif"));
             // Replaces the retouched file in one step, and the backup's own path is gone
             // afterwards.
             fs::rename(person.File("card/backup.tif"), person.File("card/a.tif"));
         },
         "card/a.tif"},
        {"copied into an album, and both are worked on", kMorning,
         [](auto& person) {
             person.CopyOnLightTable("card/a.tif", "album/a.tif");
             ASSERT_TRUE(person.Open("album/a.tif"));
             person.MakeFrame();
             ASSERT_TRUE(person.Open("card/a.tif"));
             // The copy began with the three frames and got a fourth. From the copying on, the two
             // go separate ways.
             EXPECT_EQ(gFrameList.size(), 3u) << "it has the new frame of its copy";
             person.MakeFrame();
         },
         "card/a.tif"},
        {"copied from one album into the next", "",
         [](auto& person) {
             person.CopyOnLightTable("card/a.tif", "album/a.tif");
             person.CopyOnLightTable("album/a.tif", "best/b.tif");
         },
         "best/b.tif"},
        {"copied to where it was before", "",
         [](auto& person) {
             person.MoveElsewhere("card/a.tif", "disk/a.tif");
             // The original has left this path, so the copy goes to where its work was known last.
             // The original must keep its work at "disk/a.tif" all the same.
             person.CopyOnLightTable("disk/a.tif", "card/a.tif");
         },
         "disk/a.tif"},
        {"copied, and another program moves the folder of both", kMorning,
         [](auto& person) {
             person.CopyOnLightTable("card/a.tif", "album/a.tif");
             ASSERT_TRUE(person.Open("album/a.tif"));
             person.MakeFrame();
             // Both folders move, so neither the picture nor its copy is at a known place. Each
             // has to find its own work, not just that of an equal file.
             person.MoveElsewhere("card", "new/card");
             person.MoveElsewhere("album", "new/album");
         },
         "new/album/a.tif"},
        {"copied from its card, whose folder is renamed when the card is away", kMorning,
         [](auto& person) {
             person.CopyOnLightTable("card/a.tif", "disk/a.tif");
             ASSERT_TRUE(person.Open("disk/a.tif"));
             person.MakeFrame();
             person.MoveElsewhere("card", "drawer");
             person.MoveElsewhere("disk", "new");
         },
         "new/a.tif"},
        {"moved by another program, and copied to a disk that is away before it is opened again",
         kMorning,
         [](auto& person) {
             // Not opened after this move, so when the copy is made the program knows only the old
             // path of the original.
             person.MoveElsewhere("card/a.tif", "disk/b.tif");
             person.CopyOnLightTable("disk/b.tif", "album/c.tif");
             ASSERT_TRUE(person.Open("album/c.tif"));
             person.MakeFrame();
             person.MoveElsewhere("album", "drawer");
         },
         "disk/b.tif"},
        {"copied by another program, worked on there, and renamed after its card was copied, too",
         kMorning,
         [](auto& person) {
             // Three equal files come about here: the one in the card's folder, the other
             // program's copy with a frame of its own, and the one in the album. The rename has to
             // take along the work of "disk/a.tif" only.
             fs::copy(person.File("card"), person.File("disk"));
             person.MoveElsewhere("card", "drawer");
             ASSERT_TRUE(person.Open("disk/a.tif"));
             person.MakeFrame();
             person.MoveElsewhere("drawer", "card");
             person.CopyOnLightTable("card/a.tif", "album/a.tif");
             person.MoveOnLightTable("disk/a.tif", "disk/b.tif");
         },
         "disk/b.tif"},
        {"a namesake is copied, and its store is one of an earlier version", "",
         [](auto& person) {
             // The restart closes the picture, so that its store can be changed from outside.
             person.Restart();
             ResourceFile store;
             ASSERT_TRUE(store.Open(FindPictureStore(person.File("card/a.tif"))));
             RemoveResourceRange(store, MakeFourCharCode("FPic"), 129, 0);  // it knows no path
             // Closed before the program looks for it again, so that it reads the store without
             // the removed resource.
             store.Close();
             person.TakePicture("disk/a.tif");
             person.CopyOnLightTable("disk/a.tif", "album/a.tif");
         },
         "card/a.tif"},
        {"its backup is copied while its disk is away, and then it is renamed", kMorning,
         [](auto& person) {
             person.Restart();
             fs::copy(person.File("card"), person.File("backup"));
             person.MoveElsewhere("card", "drawer");
             // The backup is copied without having been opened, while the next case opens it. In
             // both, the original must keep its work when it is renamed.
             person.CopyOnLightTable("backup/a.tif", "album/a.tif");
             person.MoveElsewhere("drawer", "card");
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "card/b.tif"},
        {"its backup is opened while its disk is away, and then it is renamed", kMorning,
         [](auto& person) {
             fs::copy(person.File("card"), person.File("backup"));
             person.MoveElsewhere("card", "drawer");
             ASSERT_TRUE(person.Open("backup/a.tif"));
             person.MoveElsewhere("drawer", "card");
             person.MoveOnLightTable("card/a.tif", "card/b.tif");
         },
         "card/b.tif"},
        {"renamed with its folder by another program, and a copy gets its old name", "",
         [](auto& person) {
             person.MoveElsewhere("card/a.tif", "disk/b.tif");
             // The copy gets the file name that the original had when its frames were made. That
             // name must not draw the work away from "disk/b.tif".
             person.CopyOnLightTable("disk/b.tif", "disk/a.tif");
         },
         "disk/b.tif"},
        {"a bare picture is copied to where it was before", "",
         [](auto& person) {
             // Never opened before it is copied, so it has no work to bring along. The place it
             // goes to had a picture with three frames, and it must begin with one.
             person.TakePicture("disk/a.tif");
             person.MoveElsewhere("card/a.tif", "card/b.tif");
             person.Restart();
             person.CopyOnLightTable("disk/a.tif", "card/a.tif");
             ASSERT_TRUE(person.Open("card/a.tif"));
             EXPECT_EQ(gFrameList.size(), 1u) << "it has the frames of another picture";
         },
         "card/b.tif"},
    };
    // Each way gets its own list of alerts and its own person, so no work or message of an earlier
    // row can help or disturb a later one.
    for (const auto& way : kWays) {
        SCOPED_TRACE(way.name);
        test::AlertList alerts;
        Photographer person;
        person.TakePicture("card/a.tif", way.taken);
        ASSERT_TRUE(person.Open("card/a.tif"));
        person.MakeFrame();
        person.MakeFrame();
        way.change(person);
        // After a restart the work has to come from what was stored, not from what is still in
        // memory.
        person.Restart();
        EXPECT_TRUE(person.FindsWork(way.now));
        // The row names only one path. This also checks the copies, namesakes and neighbours,
        // which could have lost their work to it.
        for (const std::string& path : person.Pictures()) EXPECT_TRUE(person.FindsWork(path));
        // The message is built only when the check fails, so the first text is read only if there
        // is one.
        EXPECT_TRUE(alerts.texts.empty()) << alerts.texts.front();
    }
}

// Scanning programs begin their numbers anew in an emptied folder, and note no time. Nor do
// programs that edit a scan, and most of them write a new file.
TEST(WorkStays, APersonSaysWhetherAScanWasEditedOrIsTheNextOfItsName) {
    for (const char* const scan : {"scans/Scan1.tif", "scans/Scan1.jpg"}) {
        SCOPED_TRACE(scan);
        Photographer person;
        // Has a folder of its own, so that the questions about the edited scan don't mix with
        // those about the row of new ones.
        const std::string edited = "edited/" + fs::path(scan).filename().string();
        person.TakePicture(edited);
        ASSERT_TRUE(person.Open(edited));
        person.MakeFrame();
        person.EditElsewhere(edited);
        ASSERT_TRUE(person.Open(edited));
        // The program asks once, and the person says that it is the same scan, so the made frame
        // is still there.
        EXPECT_EQ(gFrameList.size(), 2u);
        EXPECT_EQ(person.Questions(), 1);
        person.TakePicture(scan);
        ASSERT_TRUE(person.Open(scan));
        person.MakeFrame();
        std::vector<std::string> archived;
        for (const char* const day : {"monday/", "tuesday/", "wednesday/"}) {
            // The last scan goes to a folder for its day, and a new one takes over its path. The
            // program can't see whether that one was edited, so it asks.
            archived.push_back(day + fs::path(scan).filename().string());
            person.MoveElsewhere(scan, archived.back());
            person.TakePicture(scan);
            ASSERT_TRUE(person.Open(scan));
            EXPECT_EQ(gFrameList.size(), 1u) << "it has the frames of the last one";
            person.MakeFrame();
            person.Restart();
            // Opened again after a restart, to show that the answer was stored: the count of
            // questions below would be higher otherwise.
            ASSERT_TRUE(person.Open(scan));
        }
        // One question for the edited scan and one for each of the three new scans with a used
        // name. The very first scan had no predecessor.
        EXPECT_EQ(person.Questions(), 4) << "once for each picture";
        archived.emplace_back(scan);
        for (const std::string& path : archived) {
            EXPECT_TRUE(person.FindsWork(path));
            EXPECT_EQ(gFrameList.size(), 2u);
        }
        // Going back to the archived scans raises no more questions, although they have all left
        // the path where they were worked on.
        EXPECT_EQ(person.Questions(), 4);
    }
}

TEST(WorkStays, AWrongAnswerTakesNoFramesAway) {
    const std::string scan = "scans/Scan1.tif";
    Photographer person;
    person.TakePicture(scan);
    ASSERT_TRUE(person.Open(scan));
    person.MakeFrame();
    person.EditElsewhere(scan);
    // The scan was edited, but the person calls it a new one. It opens with a single frame, and
    // the earlier two are kept aside.
    person.AnswerWrongly(true);
    ASSERT_TRUE(person.Open(scan));
    EXPECT_EQ(gFrameList.size(), 1u);
    // A right answer at the next opening brings both frames back.
    person.AnswerWrongly(false);
    ASSERT_TRUE(person.Open(scan));
    EXPECT_EQ(gFrameList.size(), 2u);

    person.MoveElsewhere(scan, "archive/Scan1.tif");
    person.TakePicture(scan);
    // The opposite mistake: a new scan is called an edited one and takes over the two frames of
    // the last.
    person.AnswerWrongly(true);
    ASSERT_TRUE(person.Open(scan));
    EXPECT_EQ(gFrameList.size(), 2u);
    person.MakeFrame();
    // The archived scan still has two frames, although the new one has been given the same two and
    // a third.
    ASSERT_TRUE(person.Open("archive/Scan1.tif"));
    EXPECT_EQ(gFrameList.size(), 2u);
    EXPECT_TRUE(person.FindsWork(scan));
    EXPECT_EQ(gFrameList.size(), 3u);
}

TEST(WorkStays, AnOriginalThatWasSetAsideKeepsItsFrames) {
    // With a time the edited file is recognized without a question; without one the person has to
    // be asked once.
    for (const std::string& taken : {kMorning, std::string()}) {
        Photographer person;
        person.TakePicture("card/a.tif", taken);
        ASSERT_TRUE(person.Open("card/a.tif"));
        person.MakeFrame();
        // The untouched original is set aside under another name before its old path gets the
        // edited version.
        fs::copy(person.File("card/a.tif"), person.File("card/a original.tif"));
        person.EditElsewhere("card/a.tif", taken);
        ASSERT_TRUE(person.Open("card/a.tif"));
        EXPECT_EQ(gFrameList.size(), 2u);
        person.MakeFrame();
        // The original has the two frames from before the edit. The third was made for the edited
        // file and stays there.
        ASSERT_TRUE(person.Open("card/a original.tif"));
        EXPECT_EQ(gFrameList.size(), 2u);
        ASSERT_TRUE(person.Open("card/a.tif"));
        EXPECT_EQ(gFrameList.size(), 3u);
        EXPECT_EQ(person.Questions(), taken.empty() ? 1 : 0);
    }
}

// The main window says so, and shows the preview anew.
TEST(WorkStays, NobodyIsAskedAboutAScanThatWasEditedWhileItWasOpen) {
    Photographer person;
    person.TakePicture("scans/Scan1.tif");
    ASSERT_TRUE(person.Open("scans/Scan1.tif"));
    person.MakeFrame();
    person.EditElsewhere("scans/Scan1.tif");
    // The preview is made from the edited file while the picture is still open. The program
    // thereby knows that the open picture and the new bytes belong together, and the next opening
    // needs no question.
    ShowPreview({});
    ASSERT_TRUE(person.Open("scans/Scan1.tif"));
    EXPECT_EQ(gFrameList.size(), 2u);
    EXPECT_EQ(person.Questions(), 0);
}

// Albums are filled on a thread of their own while the person goes on.
TEST(WorkStays, CopiesOnOtherThreadsLeaveTheOpenStoreAlone) {
    Photographer person;
    person.TakePicture("card/a.tif");
    ASSERT_TRUE(person.Open("card/a.tif"));
    person.MakeFrame();
    // The open picture is now at another path than its store says, so copying it involves work
    // that the main thread has open.
    person.MoveElsewhere("card/a.tif", "disk/b.tif");
    // The revision shows whether the content of the open store was touched, even if it had the
    // same values afterwards.
    const uint64_t before = gSessionFile.Content()->Revision();
    const auto copy = [&] {
        return TransferPicture(person.File("disk/b.tif"), person.File("disk/c.tif"), false);
    };
    // Waiting for the result ends the other thread's work before the revision is read again.
    EXPECT_EQ(std::async(std::launch::async, copy).get(), MoveResult::Done);
    EXPECT_EQ(gSessionFile.Content()->Revision(), before);
}

TEST(WorkStays, ACopyInAnAlbumIsNotTurnedUnderItsFrames) {
    Photographer person;
    // Never opened, so it has no frames that turning could put out of place.
    person.TakePicture("card/bare.jpg");
    person.TakePicture("card/worked.jpg");
    ASSERT_TRUE(person.Open("card/worked.jpg"));
    person.MakeFrame();
    ASSERT_EQ(CreateAlbum("Best"), AlbumNameResult::kDone);
    // The promise and the list are declared before the copier, since its callbacks refer to them
    // and they have to outlive it.
    std::promise<void> end;
    std::vector<CopiedPicture> copied;
    PictureCopier copier("Best", {.copied = [&](auto one) { copied.push_back(std::move(one)); },
                                  .progress = [](const auto&) {},
                                  .finished = [&](auto, const auto&) { end.set_value(); }});
    // Mirroring both axes turns a picture by 180 degrees.
    constexpr Orientation kByHalf{.mirrorX = true, .mirrorY = true};
    copier.Add(
        {{person.File("card/worked.jpg"), kByHalf}, {person.File("card/bare.jpg"), kByHalf}});
    // The results are read only after the copier has reported its end, so nothing is added to the
    // list meanwhile.
    end.get_future().wait();
    ASSERT_EQ(copied.size(), 2u);
    // The frames were placed on the picture as it was, so the copy with work stays unturned, and
    // the bare one takes the orientation.
    EXPECT_FALSE(copied[0].isTurned);
    EXPECT_TRUE(copied[1].isTurned);
    EXPECT_TRUE(HoldsPictureWork(copied[0].target));
    EXPECT_FALSE(HoldsPictureWork(copied[1].target));
}

// --- Days at random -------------------------------------------------------------------------

// What a person does next. A step that isn't possible now does nothing.
class Days {
 public:
    // The seed settles what the steps choose, so that the same days can be lived again.
    explicit Days(unsigned seed) : m_random(seed) {}

    void TakePicture();
    void MakeFrame();
    void OpenPicture();
    void OpenByLink();
    void Restart();
    void RenamePicture();
    void RenamePictureElsewhere();
    void RenameSeries();
    void RenameFolder();
    void RenameFolderElsewhere();
    void TakeDiskAway();
    void ChangeCards();
    void DeletePicture();
    void CopyPicture();
    void DrawMask();
    void UseOldMask();
    void InvertMask();
    void MakeFilm();
    void TurnPicture();
    void SaveJob();
    void RunJob();
    void PutOnPage();
    void UseHotFolder() { EXPECT_TRUE(m_person.HotFolderWorks(Choose(2) == 0)); }
    void DeleteWhatIsUnused() { m_person.DeleteWhatIsUnused(); }

    // Looks at some pictures, or at all that can be reached.
    void Check(bool all);

 private:
    // Gives 0 to count - 1. The count must not be 0, so callers look first whether there is
    // anything to choose from.
    size_t Choose(size_t count) { return m_random() % count; }
    // One that can be reached; empty when there is none.
    std::string ChoosePicture();
    // A free one. Cards and scanning programs begin their numbers anew, so many pictures have one
    // name.
    std::string ChoosePath(bool isScan);
    bool IsAway(const std::string& path) const { return path.starts_with("drawer/"); }
    // A picture, or one in a folder. Equal files that other programs rename can't be told apart,
    // and neither can those that have one name on two cards.
    bool WasCopied(const std::string& path) const;

    // Used for the choices within steps. The test draws the steps themselves from another
    // generator.
    std::mt19937 m_random;
    Photographer m_person;
    test::AlertList m_alerts;
    // The first two are renamed in the course of the days, and their entries follow. The card is
    // the last one and keeps its name, so steps that must leave it alone choose among two.
    std::vector<std::string> m_folders{"home", "disk", "card"};
    // Holds contents instead of paths, since a copied picture stays copied under whatever name it
    // has later.
    std::set<std::optional<std::vector<uint8_t>>> m_copied;  // files
    // Counts the pictures, so that no two of those with a time have the same one.
    int m_taken = 0;
    // Makes new names for folders and for cards in the drawer, so that none is used twice.
    int m_names = 0;
};

std::string Days::ChoosePicture() {
    std::vector<std::string> pictures = m_person.Pictures();
    // What lies in the drawer is away and can't be opened, so it is never chosen.
    std::erase_if(pictures, [&](const std::string& path) { return IsAway(path); });
    return pictures.empty() ? "" : pictures[Choose(pictures.size())];
}

std::string Days::ChoosePath(bool isScan) {
    // Four numbers in two or three folders: a scan may become "home/scan2.jpg", another picture
    // "card/2.tif". There are so few names that they are soon used again, which is the point of
    // these days.
    const std::string name = (isScan ? "scan" : "") + std::to_string(Choose(4));
    const std::string path =
        m_folders[Choose(isScan ? 2 : 3)] + "/" + name + (isScan ? ".jpg" : ".tif");
    // A taken path gives an empty one, and the step that asked for it does nothing.
    return fs::exists(m_person.File(path)) ? "" : path;
}

bool Days::WasCopied(const std::string& path) const {
    return std::ranges::any_of(m_person.Pictures(), [&](const std::string& picture) {
        // Compares contents, so an equal file elsewhere in the collection counts as copied, too.
        // For a folder one such picture in it is enough.
        return IsPathInside(picture, path) &&
               m_copied.contains(ReadWholeFile(m_person.File(picture)));
    });
}

void Days::TakePicture() {
    const bool isScan = Choose(3) == 0;
    const std::string path = ChoosePath(isScan);
    if (path.empty()) return;
    // Starts at 100001, so the number keeps its six digits.
    const std::string taken = "2026:12:27 " + std::to_string(100'000 + ++m_taken);
    m_person.TakePicture(path, isScan ? "" : taken);
    // Half of the pictures are turned before they are opened for the first time, so before there
    // are frames.
    if (Choose(2) == 0) m_person.TurnOnLightTable(path);
    ASSERT_TRUE(m_person.Open(path));
    // The path may have belonged to other pictures before. A new picture has exactly one frame;
    // more would come from one of those.
    EXPECT_EQ(gFrameList.size(), 1u) << path << " has the frames of another picture";
    m_person.MakeFrame();
}

void Days::MakeFrame() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    ASSERT_TRUE(m_person.Open(path));
    // The limit keeps a picture that is chosen often from collecting ever more frames.
    if (gFrameList.size() < 5) m_person.MakeFrame();
}

void Days::OpenPicture() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    EXPECT_TRUE(m_person.Open(path));
}

void Days::OpenByLink() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    // The link leads to the topmost folder, so "home/2.tif" is opened as "link/2.tif".
    Link(m_person, path.substr(0, path.find('/')));
    EXPECT_TRUE(m_person.FindsWork("link" + path.substr(path.find('/'))));
}

void Days::Restart() { m_person.Restart(); }

void Days::RenamePicture() {
    const std::string from = ChoosePicture();
    // A scan gets a scan's name again, and so keeps its file type.
    const std::string to = ChoosePath(from.find("scan") != std::string::npos);
    // A copied picture may be renamed by the program itself, but not onto the card, where an equal
    // file could have had the same name on another one.
    if (from.empty() || to.empty() || (to.starts_with("card/") && WasCopied(from))) return;
    m_person.MoveOnLightTable(from, to);
}

void Days::RenamePictureElsewhere() {
    const std::string from = ChoosePicture();
    const std::string to = ChoosePath(from.find("scan") != std::string::npos);
    // Another program doesn't say what it renames. With equal files around, nobody could tell
    // which one has the new name, so these are left out.
    if (!from.empty() && !to.empty() && !WasCopied(from)) m_person.MoveElsewhere(from, to);
}

// Some of one folder, by numbers that others have or had.
void Days::RenameSeries() {
    const std::string first = ChoosePicture();
    if (first.empty()) return;
    // Keeps the slash at the end, so "home/" doesn't match a folder whose name merely begins with
    // "home".
    const std::string folder = first.substr(0, first.rfind('/') + 1);
    const bool isScan = first.ends_with(".jpg");
    std::vector<std::string> series{first};
    for (const std::string& path : m_person.Pictures()) {
        const bool belongs = path.starts_with(folder) && path.ends_with(isScan ? ".jpg" : ".tif");
        // The first one always belongs to the series, and each other one of the same folder and
        // type joins it by chance.
        if (belongs && path != first && Choose(2) == 0) series.push_back(path);
    }
    // Half of the series go to one of the first two folders, never to the card.
    const std::string target = Choose(2) == 0 ? m_folders[Choose(2)] : "";
    m_person.RenameOnLightTable(series, isScan ? "%nWscan%Ix01-0-01" : "%Ix01-0-01", target);
}

void Days::RenameFolder() {
    // A reference, so that the new name below also goes into the list from which later steps
    // choose.
    std::string& folder = m_folders[Choose(2)];  // a card keeps its name
    const std::string name = "folder" + std::to_string(++m_names);
    // A folder exists only once something has been put into it.
    if (!fs::exists(m_person.File(folder))) return;
    m_person.MoveOnLightTable(folder, name);
    folder = name;
}

void Days::RenameFolderElsewhere() {
    std::string& folder = m_folders[Choose(2)];
    const std::string name = "folder" + std::to_string(++m_names);
    // A single copied picture inside is enough to leave the folder alone, since equal files can't
    // be told apart after a rename from outside.
    if (!fs::exists(m_person.File(folder)) || WasCopied(folder)) return;
    m_person.MoveElsewhere(folder, name);
    folder = name;
}

void Days::TakeDiskAway() {
    const std::string disk = m_folders[1];
    if (!fs::exists(m_person.File(disk))) return;
    m_person.MoveElsewhere(disk, "drawer/disk");
    // Sometimes an empty folder stays where the disk was, as a mount point does.
    if (Choose(2) == 0) fs::create_directory(m_person.File(disk));
    m_person.Restart();
    // Goes on with other pictures while the disk is away; those in the drawer aren't chosen.
    for (int i = 0; i < 8; ++i) OpenPicture();
    // The place has to be free before the disk comes back. If no empty folder was made, this does
    // nothing.
    fs::remove(m_person.File(disk));
    m_person.MoveElsewhere("drawer/disk", disk);
}

// Puts the present card into the drawer under a new name, and then takes out any one of those
// lying there, perhaps the same one.
void Days::ChangeCards() {
    if (fs::exists(m_person.File("card")))
        m_person.MoveElsewhere("card", "drawer/card" + std::to_string(++m_names));
    std::vector<std::string> cards;
    // The listing below fails on a missing folder, and there is none before the first card is put
    // away.
    fs::create_directories(m_person.File("drawer"));
    for (const auto& entry : fs::directory_iterator(m_person.File("drawer")))
        cards.push_back("drawer/" + entry.path().filename().string());
    // One more than there are cards: with two in the drawer, 0 and 1 choose a card and 2 leaves
    // the place empty.
    const size_t chosen = Choose(cards.size() + 1);
    if (chosen < cards.size()) m_person.MoveElsewhere(cards[chosen], "card");
}

void Days::DeletePicture() {
    const std::string path = ChoosePicture();
    // The open picture is left out, so deleting always concerns one that isn't being worked on.
    if (!path.empty() && path != m_person.OpenPicture()) m_person.Delete(path);
}

void Days::CopyPicture() {
    const std::string from = ChoosePicture();
    const std::string to = ChoosePath(from.find("scan") != std::string::npos);
    if (from.empty() || to.empty() || to.starts_with("card/")) return;
    // Has to be asked before the content is noted in the next line, after which the answer would
    // always be yes.
    const bool isSecondCopy = WasCopied(from);
    m_copied.insert(ReadWholeFile(m_person.File(from)));
    // A picture that has been copied before is copied by the program only, which then knows where
    // each copy comes from. A first copy may also be made by another program.
    if (isSecondCopy || Choose(2) == 0) return m_person.CopyOnLightTable(from, to);
    m_person.CopyElsewhere(from, to);
    EXPECT_TRUE(m_person.Open(to));  // from now on it has its own work
}

void Days::DrawMask() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    ASSERT_TRUE(m_person.Open(path));
    // Squares of 1 to 30 pixels, so they fit into the area of 60 by 40, and masks differ from each
    // other.
    const auto side = static_cast<int32_t>(1 + Choose(30));
    const auto mask =
        StoreDrawnMask(kMaskType, MakeMaskNameUnique(ProposeMask().name),
                       Region(RECT{0, 0, side, side}), {0, 0, 60, 40}, {}, MaskChange::kReplace);
    ASSERT_TRUE(mask);
    // With five frames already there the mask is stored but not used, which leaves something for
    // the step that deletes what is unused.
    if (gFrameList.size() < 5) m_person.MakeFrame(*mask);
}

void Days::UseOldMask() {
    const std::string path = ChoosePicture();
    // Counts the masks in the preference file, whichever picture they were drawn for, so pictures
    // come to share masks.
    const auto masks = static_cast<size_t>(CountResources(gPreferenceFile, kMaskType));
    if (path.empty() || masks == 0) return;
    ASSERT_TRUE(m_person.Open(path));
    // Resources are counted from 1 here, hence the addition.
    const int index = static_cast<int>(Choose(masks)) + 1;
    const auto mask = GetResourceNameByIndex(gPreferenceFile, kMaskType, index);
    if (gFrameList.size() < 5) m_person.MakeFrame(*mask);
}

void Days::InvertMask() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    ASSERT_TRUE(m_person.Open(path));
    m_person.InvertMask();
}

void Days::MakeFilm() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    ASSERT_TRUE(m_person.Open(path));
    FilmProfile film = *LoadFilmProfile(kStandardFilm, "");
    // One changed point of a curve gives up to 1000 different films.
    film.curves[0][4].output[1] = static_cast<uint16_t>(Choose(1000));
    const auto id = StoreFilmProfile(GetFilmProfileStoreForFamily("CvFa"), film, "Film", {});
    ASSERT_TRUE(id);
    // Uses the film without a mask. At the limit of five frames the film is stored and stays
    // unused, as with masks.
    if (gFrameList.size() < 5) m_person.MakeFrame({}, *id);
}

void Days::TurnPicture() {
    const std::string path = ChoosePicture();
    // The picture isn't opened first, so turning also meets pictures that have frames but aren't
    // the open one.
    if (!path.empty()) m_person.TurnOnLightTable(path);
}

void Days::SaveJob() {
    const std::string path = ChoosePicture();
    if (path.empty()) return;
    ASSERT_TRUE(m_person.Open(path));
    m_person.SaveJob();
}

void Days::RunJob() {
    // Without jobs there is nothing to choose from, and the remainder by 0 would be undefined.
    if (m_person.Jobs() == 0) return;
    EXPECT_TRUE(m_person.RunsJob(Choose(m_person.Jobs())));
}

void Days::PutOnPage() {
    constexpr size_t kMost = 6;
    const std::string path = ChoosePicture();
    // At most six pictures are put on pages, as they are looked at after every step.
    if (path.empty() || m_person.PicturesOnPages() == kMost) return;
    ASSERT_TRUE(m_person.Open(path));
    m_person.PutOnPage();
}

void Days::Check(bool all) {
    for (const std::string& path : m_person.Pictures()) {
        // In between, about one picture in eight is looked at, which saves time and leaves the
        // others unopened for long stretches. With all set, nothing is skipped but what is in the
        // drawer.
        if (IsAway(path) || (!all && Choose(8) > 0)) continue;
        EXPECT_TRUE(m_person.FindsWork(path));
    }
    EXPECT_TRUE(m_person.HasItsPages());
    EXPECT_TRUE(m_alerts.texts.empty()) << m_alerts.texts.front();
}

TEST(WorkStays, WhateverAPersonDoesForDays) {
    constexpr struct {
        const char* name;
        void (Days::*run)();
    } kSteps[] = {
        {"take a picture", &Days::TakePicture},
        {"make a frame", &Days::MakeFrame},
        {"open a picture", &Days::OpenPicture},
        {"open a picture by a link", &Days::OpenByLink},
        {"restart", &Days::Restart},
        {"rename a picture", &Days::RenamePicture},
        {"rename a picture elsewhere", &Days::RenamePictureElsewhere},
        {"rename a series", &Days::RenameSeries},
        {"rename a folder", &Days::RenameFolder},
        {"rename a folder elsewhere", &Days::RenameFolderElsewhere},
        {"take the disk away and bring it back", &Days::TakeDiskAway},
        {"change cards", &Days::ChangeCards},
        {"delete a picture", &Days::DeletePicture},
        {"copy a picture", &Days::CopyPicture},
        {"draw a mask", &Days::DrawMask},
        {"use an old mask", &Days::UseOldMask},
        {"invert a mask", &Days::InvertMask},
        {"make a film", &Days::MakeFilm},
        {"turn a picture on the light table", &Days::TurnPicture},
        {"save a job", &Days::SaveJob},
        {"run a job", &Days::RunJob},
        {"put a picture on a page", &Days::PutOnPage},
        {"use a hot folder", &Days::UseHotFolder},
        {"delete unused masks and films", &Days::DeleteWhatIsUnused},
    };
    const char* const seconds = std::getenv("QM_WORK_SECONDS");
    const char* const wanted = std::getenv("QM_WORK_SEED");
    // Without the variable the end is already reached after the first days, so they run exactly
    // once.
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    unsigned seed = wanted ? static_cast<unsigned>(std::atoi(wanted)) : 1;
    do {
        constexpr int kStepsOfDays = 60;
        Days days(seed);
        // Gives the random steps something to work with. Fewer than three pictures come about when
        // a chosen path is taken already.
        for (int i = 0; i < 3; ++i) days.TakePicture();
        // Separate from the generator in Days, so the order of the steps for a seed doesn't depend
        // on how often a step chooses something.
        std::mt19937 random(seed);
        std::string done;
        // Stops at the first failure, so that the steps listed in its message lead up to it and
        // end there.
        for (int i = 0; i < kStepsOfDays && !testing::Test::HasFailure(); ++i) {
            const auto& step = kSteps[random() % std::size(kSteps)];
            done += std::string("\n") + step.name;
            // Noted before the step runs, so a failure within it shows the seed and the steps so
            // far, including this one.
            SCOPED_TRACE("seed " + std::to_string(seed) + done);
            (days.*step.run)();
            // After the last step all pictures within reach are looked at, including those that
            // the samples have missed.
            days.Check(i == kStepsOfDays - 1);
        }
        // Further days use the following seeds. The message of a failure names the one to put into
        // QM_WORK_SEED, which then comes first.
        ++seed;
    } while (!testing::Test::HasFailure() && std::chrono::steady_clock::now() < end);
}

}  // namespace
}  // namespace qm
