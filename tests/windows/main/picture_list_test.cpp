// Going from picture to picture in the main window: nothing that a person has done gets lost on the
// way.
#include <sys/resource.h>

#include <algorithm>
#include <csignal>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/session_frames.h"
#include "engine/frames/settings_sets.h"
#include "engine/host/host_session.h"
#include "engine/preview/preview.h"
#include "engine/raw/develop_engine.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/source_list.h"
#include "main_session.h"
#include "support/alert_list.h"
#include "support/raw_fixture.h"
#include "support/tiff_fixture.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"

namespace qm {
namespace {

// Runs sessions of the main window, goes from picture to picture with OpenPicture and then looks
// at the global state behind the window: the current frame, the open picture and the list of
// recent ones. The tests change CurrentFrame() in memory and simply go on, so the switch itself
// has to store that work and to fetch what belongs to the picture it opens. Where a test runs a
// second session, that one has to find the work stored by the first. A failed ASSERT within a
// session only leaves the lambda, so code after RunSession still runs.
class PictureListTest : public MainWindowTest {
 protected:
    // Keeps the order of the list, in which the picture used last stands at the end. Entries
    // without a positive index are left out, so GetRecentImagePath is asked for positive ones
    // only.
    static std::vector<std::string> ListedPaths() {
        std::vector<std::string> paths;
        for (const SourceListEntry& entry : gSourceList.entries) {
            if (entry.index > 0) paths.push_back(GetRecentImagePath(entry.index));
        }
        return paths;
    }
    // The file is named a.jpg in whatever folder, so two calls with different folders give two
    // namesakes.
    std::string CopySampleTo(const char* folder) const {
        std::filesystem::create_directory(m_home.Folder().Path() / folder);
        return CopySample(std::string(folder) + "/a.jpg");
    }
};

TEST_F(PictureListTest, KeepsTheFramesOfPicturesUsedLately) {
    std::vector<std::string> paths;
    for (const char* name : {"a", "b", "c", "d", "e", "f", "g"}) {
        paths.push_back(CopySample(std::string(name) + ".jpg"));
    }
    RunSession([&](HWND) {
        test::AlertList alerts;
        // Six pictures fill the list. Opening the first of them again moves it to the end, so b is
        // now the one whose use is longest ago.
        for (int i = 0; i < 6; ++i) ASSERT_EQ(OpenPicture(paths[i]), SwitchResult::kSwitched);
        ASSERT_EQ(OpenPicture(paths[0]), SwitchResult::kSwitched);
        // Changed only in memory. The next OpenPicture has to store it, or line by line nothing of
        // it would be left when the picture comes back.
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        ASSERT_EQ(OpenPicture(paths[6]), SwitchResult::kSwitched);
        // The seventh picture pushes one out: b, c, d, e, f, a becomes c, d, e, f, a, g. Had the
        // second look at a not counted as a use, a would have gone instead of b.
        EXPECT_EQ(ListedPaths(),
                  (std::vector{paths[2], paths[3], paths[4], paths[5], paths[0], paths[6]}));
        ASSERT_EQ(OpenPicture(paths[0]), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        EXPECT_EQ(alerts.texts, std::vector<std::string>());
    });
}

// The work on its original comes along, whoever has made the copy, but only once.
TEST_F(PictureListTest, CopiesThatAreBegunAfreshStayFresh) {
    for (const char* const folder : {"pictures", "copies"})
        std::filesystem::create_directory(m_home.Folder().Path() / folder);
    RunSession([&](HWND) {
        const test::AlertList alerts;  // which says yes
        // One round for each way in which a copy can come about. The text also becomes the file
        // name, so the rounds don't share any pictures.
        for (const char* const copiedBy : {"another program", "the light table"}) {
            SCOPED_TRACE(copiedBy);
            const std::string name = std::string(copiedBy) + ".jpg";
            const std::string original = CopySample("pictures/" + name);
            const std::string copy = CopySample("copies/" + name);
            ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
            CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
            // CopyPictureWork is given nothing but two paths, so the frame that was just changed
            // in memory is saved first.
            ASSERT_TRUE(SaveSession());
            // Holds for "the light table.jpg" only. In the other round nobody announces the copy,
            // and OpenPicture has to find the work on the original by itself.
            if (name.starts_with("the")) CopyPictureWork(original, copy);
            ASSERT_EQ(OpenPicture(copy), SwitchResult::kSwitched);
            EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
            // Throws away the work that came along, so the copy begins afresh with a frame whose x
            // is 0.
            RunCommand(kDeleteFrameCommand);
            // Seven others are more than the six places of the list, so both the copy and its
            // original drop out of it. What comes back afterwards has to come from what was stored
            // for them.
            for (int i = 0; i < 7; ++i) {
                const std::string other = CopySample(std::to_string(i) + name);
                ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);
            }
            ASSERT_EQ(OpenPicture(copy), SwitchResult::kSwitched);
            // With 0.5 here, the work on the original would have been brought along a second time,
            // over the fresh start.
            EXPECT_EQ(CurrentFrame().frameRect.x, 0);
            // Deleting the frame of the copy must not reach the original, which still has its own.
            ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
            EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        }
    });
}

// As when a person looks at a result that has the name of its original.
TEST_F(PictureListTest, KeepsTheFramesOfNamesakesApart) {
    const std::string original = CopySampleTo("pictures"), result = CopySampleTo("results");
    // Turning makes the contents differ while the name stays the same. Otherwise the result would
    // be a plain copy, which does take over the work on its original.
    ASSERT_TRUE(RotateJpegLossless(result, JpegTransform::kRotate90));
    RunSession([&](HWND) {
        test::AlertList alerts;
        ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        ASSERT_EQ(OpenPicture(result), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0);
        EXPECT_EQ(LoadText(CurrentFrame().outputName), "a");
        // Another value than the 0.5 of the original, so that a mix-up of the two stores shows in
        // either direction.
        CurrentFrame().frameRect = {0.25, 0.5, 1, 1};
        ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        // Makes the result the open picture at the end of the session, which is the one the next
        // session has to begin with.
        ASSERT_EQ(OpenPicture(result), SwitchResult::kSwitched);
        EXPECT_EQ(alerts.texts, std::vector<std::string>());
    });
    // Nothing is opened here: the new session itself brings back the last picture together with
    // its frame.
    RunSession([&](HWND) {
        EXPECT_EQ(gCurrentImage.path, result);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.25);
    });
}

TEST_F(PictureListTest, GivesNewPicturesTheSettingsOfTheLastOneButNotItsName) {
    const std::string first = CopySample("first.jpg"), second = CopySample("second.jpg");
    RunSession([&](HWND) {
        // With this setting on, a picture without work of its own takes over the settings of the
        // one before it.
        WritableGeneralSettings().generalKeepSetting = 1;
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        CurrentFrame().rotation = 1;  // turned by itself
        CurrentFrame().toneBlocks[1].shadowPoint = 40;
        ASSERT_EQ(OpenPicture(second), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().toneBlocks[1].shadowPoint, 40);
        EXPECT_EQ(LoadText(CurrentFrame().outputName), "second");
        // The kept settings have to reach gDefaultFrameSettings as well as the current frame,
        // because further frames are made from those defaults. The output name belongs to the
        // picture's first frame and isn't handed on.
        const FrameSettings added = AddFrame(gFrameList, gDefaultFrameSettings, {0, 0, 1, 1});
        EXPECT_EQ(LoadText(added.outputName), "");
        EXPECT_EQ(added.toneBlocks[1].shadowPoint, 40);

        // Both pictures are known by now, so each must come back with its own turn, 1 and 2,
        // although settings are still being kept.
        CurrentFrame().rotation = 2;
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().rotation, 1);
        ASSERT_EQ(OpenPicture(second), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().rotation, 2);
    });
}

// Cameras note any resolution.
TEST_F(PictureListTest, GivesNewPhotographsAsManyPixelsAsTheLastOne) {
    // The sum of width and resolution names the file: 2100, 1872 and 2472, so no file overwrites
    // another. A height of a thirtieth of the width keeps the pictures small.
    const auto photograph = [&](int width, int resolution) {
        const std::string path = m_home.Folder().File(std::to_string(width + resolution) + ".tif");
        test::WriteTiff(path, test::TestPicture(width, width / 30, 3, 8), resolution);
        return path;
    };
    const std::string first = photograph(1800, 300);
    const std::string others[] = {photograph(1800, 72), photograph(2400, 72)};
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        WritableGeneralSettings().generalKeepSetting = 1;
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        CurrentFrame().lockPixelDimension = 0;
        CurrentFrame().inputResolution = 300;
        // The first picture is 1800 / 300 = 6 inches wide, so its output has 6 * 300 * 50 / 100 =
        // 900 pixels. This number is what the next pictures should share, not the scale.
        CurrentFrame().scaleX = CurrentFrame().scaleY = 50;
        for (const std::string& path : others) {
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            const FrameSettings& frame = CurrentFrame();
            // At 72 pixels an inch the others are 25 and 33.3 inches wide. With resolution and
            // scale merely copied they would come out at 25 * 300 * 50 / 100 = 3750 and at 5000
            // pixels instead of 900.
            EXPECT_NEAR(frame.frameRect.width * frame.inputResolution * frame.scaleX / 100, 900, 1);
        }
    });
}

TEST_F(PictureListTest, DevelopsNewCameraRawPicturesLikeTheLastOne) {
    std::vector<std::string> paths;
    for (const char* const name : {"first.dng", "second.dng"}) {
        test::DngFile dng;
        dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
        dng.sensor = test::SensorSamples(60, 40);
        // The samples are 1500 in the first file and 1501 in the second. As the contents differ,
        // the second isn't a copy of the first, and what it takes over comes from the kept
        // settings.
        std::ranges::fill(dng.sensor.samples, static_cast<uint16_t>(1500 + paths.size()));
        paths.push_back(m_home.Folder().File(name));
        ASSERT_TRUE(SaveFileAtomically(paths.back(), test::MakeDng(dng)));
    }
    RunSession([&](HWND) {
        WritableGeneralSettings().generalKeepSetting = 1;
        ASSERT_EQ(OpenPicture(paths[0]), SwitchResult::kSwitched);
        // Exposure is held by the develop engine and saturation by the frame, so two separate
        // places have to be carried over.
        gRawDevelopEngine.settings.exposure = 2;
        CurrentFrame().pictureSaturation = 12;
        ASSERT_EQ(OpenPicture(paths[1]), SwitchResult::kSwitched);
        EXPECT_EQ(gRawDevelopEngine.settings.exposure, 2);
        EXPECT_EQ(CurrentFrame().pictureSaturation, 12);
        // Taking over settings is part of opening the picture. If it left a snapshot, the first
        // undo would strip them off again.
        EXPECT_FALSE(SwapFrameSnapshot()) << "nothing to undo yet";
    });
}

TEST_F(PictureListTest, GivesNewScansAllTheirPixelsWhenTheLastOneHadThem) {
    const auto scan = [&](const char* name, int width, int resolution) {
        const std::string path = m_home.Folder().File(name);
        test::WriteTiff(path, test::TestPicture(width, width / 2, 3, 8), resolution);
        return path;
    };
    const std::string print = scan("print.tif", 600, 600);
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        WritableGeneralSettings().generalKeepSetting = 1;
        ASSERT_EQ(OpenPicture(print), SwitchResult::kSwitched);
        ASSERT_TRUE(CurrentFrame().lockPixelDimension);
        // The same settings are also saved as a named set, whose id the second round makes the
        // default.
        const auto set = SaveSettingsSet(gPreferenceFile, "print", CurrentFrame());
        ASSERT_TRUE(set);
        // First the settings come from the last picture, with the default id at 0. Then keeping is
        // off and they come from the saved set, so each way is tried without the other.
        for (const bool isKept : {true, false}) {
            ASSERT_EQ(OpenPicture(print), SwitchResult::kSwitched);
            WritableGeneralSettings().generalKeepSetting = isKept;
            WritableGeneralSettings().internalDefaultSettingRsrcId = isKept ? 0 : *set;
            // A new file for each round, since a picture that has been open before comes back with
            // its own frame and would take no settings over.
            const std::string slide = scan(isKept ? "1.tif" : "2.tif", 2000, 4000);
            ASSERT_EQ(OpenPicture(slide), SwitchResult::kSwitched);
            const FrameSettings& frame = CurrentFrame();
            // The slide is 2000 / 4000 = 0.5 inches wide. The 600 of the print would leave 0.5 *
            // 600 = 300 pixels, so the resolution has to follow the new picture to keep all 2000.
            EXPECT_NEAR(frame.frameRect.width * frame.inputResolution * frame.scaleX / 100, 2000, 1)
                << isKept;
        }
    });
}

// Upright and lying photographs in turn, as a camera notes them.
TEST_F(PictureListTest, TurnsNewPicturesLikeTheLastOneOnlyWhenAPersonHasTurnedThat) {
    const auto photograph = [&](const char* name, int orientation) {
        test::TestPicture picture(60, 40, 3, 8);
        picture.orientation = orientation;
        const std::string path = m_home.Folder().File(name);
        test::WriteTiff(path, picture);
        return path;
    };
    // In TIFF, 6 asks for a quarter turn and 1 for none. The scan gets 0, which lies outside the
    // range of 1 to 8 and so says nothing about how to turn it.
    const std::string upright = photograph("upright.tif", 6), lying = photograph("lying.tif", 1);
    const std::string scan = photograph("scan.tif", 0);
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        WritableGeneralSettings().generalKeepSetting = 1;
        ASSERT_EQ(OpenPicture(upright), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().rotation, 1);
        // Turned on and back by hand, which can end in other words for the same.
        SetFrameOrientation(CurrentFrame(), {.mirrorH = true, .mirrorV = true, .rotation = 3});
        // Both mirrors together make a half turn, and with three quarter turns that is 2 + 3 = 5,
        // the same as 1. So the frame still stands as its file asks, and the next picture follows
        // its own file.
        ASSERT_EQ(OpenPicture(lying), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().rotation, 0);
        EXPECT_EQ(GetPreviewOrientation().rotation, 0);
        // Now the frame differs from what its file asks for, which counts as a person's choice and
        // goes on to the next picture.
        CurrentFrame().rotation = 3;
        ASSERT_EQ(OpenPicture(scan), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().rotation, 3);
    });
}

TEST_F(PictureListTest, KeepsTheStoreOfAPictureWhoseDiskIsAwayForAWhile) {
    const std::string original = CopySampleTo("disk"), namesake = CopySampleTo("results");
    const std::filesystem::path disk = m_home.Folder().Path() / "disk";
    const std::filesystem::path away = m_home.Folder().Path() / "away";
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        // The edit has not been stored yet, and its file is gone at the moment of the switch. A
        // missing file must not be taken for a deleted picture whose work can be dropped or given
        // to the namesake.
        std::filesystem::rename(disk, away);
        ASSERT_EQ(OpenPicture(namesake), SwitchResult::kSwitched);
        // The disk is back before the session ends, so the second session finds the original at
        // its old path.
        std::filesystem::rename(away, disk);
    });
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(original), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
    });
}

TEST_F(PictureListTest, StaysWithWorkThatCantBeSaved) {
    const std::string first = CopySample("first.jpg"), second = CopySample("second.jpg");
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        test::AlertList alerts;
        rlimit old;
        getrlimit(RLIMIT_FSIZE, &old);
        // Going over the file size limit raises SIGXFSZ, which would end the test program.
        // Ignored, it leaves the write to fail with an error, so this has to come before the limit
        // is set.
        const auto before = std::signal(SIGXFSZ, SIG_IGN);
        // Only the soft limit drops to 100 bytes. The hard one stays, because without it the old
        // limit could not be set again.
        const rlimit full{100, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        // An EXPECT and not an ASSERT, as leaving here would skip the lines that put the limit and
        // the signal back.
        EXPECT_EQ(OpenPicture(second), SwitchResult::kFailed);
        setrlimit(RLIMIT_FSIZE, &old);
        std::signal(SIGXFSZ, before);
        EXPECT_EQ(alerts.texts.size(), 1u);
        EXPECT_EQ(gCurrentImage.path, first);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        // With room to write again, the same switch succeeds and stores the edit that the failed
        // one has left in memory.
        ASSERT_EQ(OpenPicture(second), SwitchResult::kSwitched);
        ASSERT_EQ(OpenPicture(first), SwitchResult::kSwitched);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
    });
}

// Only reading all of it tells that it is cut off.
TEST_F(PictureListTest, GoesBackFromAPictureThatCantBeShown) {
    const std::string broken = m_home.Folder().File("broken.tif");
    test::WriteTiff(broken, test::TestPicture(400, 300, 3, 8));
    // The pixels take 400 * 300 * 3 = 360,000 bytes, so the cut falls among them and the beginning
    // of the file stays whole.
    std::filesystem::resize_file(broken, 200'000);
    std::vector<std::string> paths;
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) {
        paths.push_back(CopySample(std::string(name) + ".jpg"));
    }
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        // Six pictures fill the list, so if the broken one took a place even for a moment, the
        // first would be pushed out.
        for (const std::string& path : paths) ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        test::AlertList alerts;
        EXPECT_EQ(OpenPicture(broken), SwitchResult::kFailed);
        EXPECT_EQ(alerts.texts.size(), 1u);
        EXPECT_EQ(gCurrentImage.path, paths[5]);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);
        // The old preview has to be there again too, not just the path and the frames.
        EXPECT_TRUE(HasPreview());
        EXPECT_EQ(ListedPaths(), paths);
    });
}

}  // namespace
}  // namespace qm
