// The built program as people use it: a process on a screen, worked with by mouse and keys.
#include "desktop.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "engine/lighttable/album_file.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "support/data_home.h"
#include "support/plain_picture.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::Desktop;
using test::ScreenColor;

// Colours that no window of the program has.
constexpr ScreenColor kGround{40, 200, 90}, kPatch{120, 0, 200};
constexpr int32_t kWidth = 900, kHeight = 600;
// The middle third in both directions. Its known width lets a test work out how large the picture
// is shown.
constexpr RECT kPatchPlace{300, 200, 600, 400};

// Pictures, results and the files of the screen all lie in the folder of m_home, which as a member
// outlives the locals of a test. Where a test declares the desktop before the program, the program
// is ended first, while its screen still exists.
class DesktopTest : public testing::Test {
 protected:
    void SetUp() override {
        for (const char* program : {"Xvfb", "openbox", "xdotool"}) {
            // "command" belongs to the shell, hence std::system. Skipping leaves SetUp at once,
            // and the body of the test doesn't run.
            if (std::system(("command -v " + std::string(program) + " >/dev/null").c_str()) != 0)
                GTEST_SKIP() << program << " isn't installed";
        }
    }
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }

    static void WritePicture(const std::string& path, int32_t scale = 1) {
        test::TestPicture picture(kWidth * scale, kHeight * scale, 3, 8);
        for (int32_t y = 0; y < kHeight * scale; ++y) {
            for (int32_t x = 0; x < kWidth * scale; ++x) {
                // Leads back to the unscaled picture, so the patch grows with it. At scale 10 the
                // column 2999 gives 299, which is ground, and 3000 gives 300, which is patch.
                const POINT at{x / scale, y / scale};
                const bool isPatch = IsRectInside({at.x, at.y, at.x + 1, at.y + 1}, kPatchPlace);
                const ScreenColor& color = isPatch ? kPatch : kGround;
                picture.At(x, y, 0) = static_cast<uint16_t>(color.red);
                picture.At(x, y, 1) = static_cast<uint16_t>(color.green);
                picture.At(x, y, 2) = static_cast<uint16_t>(color.blue);
            }
        }
        test::WriteTiff(path, picture);
    }
    static void ExpectColor(const test::PlainPicture& picture, int32_t x, int32_t y,
                            const ScreenColor& color, int tolerance) {
        // This picture takes the row first, unlike the one in WritePicture, which takes x first.
        EXPECT_NEAR(picture.At(y, x, 0), color.red, tolerance);
        EXPECT_NEAR(picture.At(y, x, 1), color.green, tolerance);
        EXPECT_NEAR(picture.At(y, x, 2), color.blue, tolerance);
    }

    // The light table, whose only picture hangs on the mouse.
    std::unique_ptr<test::Process> DragOnLightTable(const Desktop& desktop) const {
        std::filesystem::create_directory(File("Pictures"));  // is shown first
        WritePicture(File("Pictures/picture.tif"));
        auto program = desktop.Start({"--light-table"});
        // The bounds join all that has this colour on the whole screen, so the centre is right
        // only while one picture shows the patch.
        const POINT from = GetRectCenter(desktop.WaitForColor(kPatch));
        desktop.MoveMouse(from);
        desktop.HoldMouse(true);
        // The button is still down on return. The caller goes on with the drag, and has to release
        // it for a drop.
        desktop.MoveMouse({from.x + 20, from.y + 20});
        return program;
    }

    test::DataHome m_home;
};

TEST_F(DesktopTest, FramesAPartOfAPictureAndSavesIt) {
    WritePicture(File("picture.tif"));
    const Desktop desktop(File("screen"));
    const auto program = desktop.Start({File("picture.tif")});
    desktop.Activate("^Assign Profile$");
    desktop.Press({"Return"});

    const RECT patch = desktop.WaitForColor(kPatch);
    // A new frame, from outside of the patch to its middle.
    const double scale = GetRectWidth(patch) / double{GetRectWidth(kPatchPlace)};
    // Shown at 150 by 100, the patch has the frame start 75 to its left and 25 above it. The frame
    // ends in the middle of the patch and so measures 150 by 75, which is 300 by 150 in the file.
    const POINT from{patch.left - GetRectWidth(patch) / 2, patch.top - GetRectHeight(patch) / 4};
    const POINT to = GetRectCenter(patch);
    desktop.MoveMouse(from);
    desktop.HoldMouse(true);
    desktop.MoveMouse({from.x + 40, from.y + 30});
    desktop.MoveMouse(to);
    desktop.HoldMouse(false);

    desktop.Activate("^Quillomere v");
    desktop.Press({"Return"});  // "Process"
    desktop.Activate("^Save As$");
    // The type first: names that the dialog proposes while one types would take the keys.
    desktop.Press({"Tab", "j", "shift+Tab"});
    desktop.Type(File("result.jpg"));
    desktop.Press({"Return"});
    desktop.WaitUntil([&] { return std::filesystem::exists(File("result.jpg")); },
                      "no file is written");
    const test::PlainPicture result = test::ReadPlainPicture(File("result.jpg"));
    // The mouse moves by whole screen pixels. At a scale of 0.5 one of them is two pixels of the
    // file, which the tolerance of 3 still allows.
    EXPECT_NEAR(result.width, (to.x - from.x) / scale, 3);
    EXPECT_NEAR(result.height, (to.y - from.y) / scale, 3);
    // Where the corner of the patch lies in the result: with the numbers above at 75 / 0.5 = 150
    // and 25 / 0.5 = 50.
    const auto left = static_cast<int32_t>((patch.left - from.x) / scale);
    const auto top = static_cast<int32_t>((patch.top - from.y) / scale);
    // The samples keep 12 pixels away from the edges of the patch, where rounding and JPEG
    // compression could mix the colours. With a corner at 150, 50 they are 162, 62 in the patch,
    // 138, 62 to its left and 162, 38 above it.
    constexpr int32_t kNear = 12, kTolerance = 6;
    ExpectColor(result, left + kNear, top + kNear, kPatch, kTolerance);
    ExpectColor(result, left - kNear, top + kNear, kGround, kTolerance);
    ExpectColor(result, left + kNear, top - kNear, kGround, kTolerance);
    desktop.Activate("^Quillomere v");
    desktop.Press({"ctrl+q"});
    EXPECT_EQ(program->Wait(), 0);
}

// Only the first one has a name of its own. "lake_8" would be another photograph.
TEST_F(DesktopTest, GivesAHostAllFramesUnderThePicturesName) {
    WritePicture(File("lake_7.tif"));
    std::filesystem::create_directory(File("out"));
    // The program is another process and doesn't see the settings in the memory of this one, so
    // they must be saved before it starts.
    ASSERT_TRUE(OpenPreferenceFile());
    WritableGeneralSettings() = MakeDefaultSettings({});
    WritableGeneralSettings().saveFileBatch = 1;
    ASSERT_TRUE(SaveGeneralPreferences({}));
    test::EndSession();
    const Desktop desktop(File("screen"));
    const auto program = desktop.Start({"--receive", File("out"), File("lake_7.tif")});
    desktop.Activate("^Assign Profile$");
    desktop.Press({"Return"});
    const RECT patch = desktop.WaitForColor(kPatch);
    const int32_t third = GetRectWidth(patch) / 3;
    // Three frames side by side with gaps of 10. A patch from 300 to 450 gives 300 to 340, 350 to
    // 390 and 400 to 440, so no press lands on an earlier frame.
    for (const int32_t x : {patch.left, patch.left + third, patch.left + 2 * third}) {
        desktop.MoveMouse({x, patch.top});
        desktop.HoldMouse(true);
        desktop.MoveMouse({x + 20, patch.top + 30});
        desktop.MoveMouse({x + third - 10, patch.bottom});
        desktop.HoldMouse(false);
    }
    // One frame for each press, however long the key is down.
    desktop.Activate("^Quillomere lake_7.tif$");
    desktop.HoldKey("Delete");
    desktop.Activate("^Quillomere v");
    desktop.Press({"Return"});  // "Process"
    // Three frames less the deleted one. If the held key removed more, the folder would never have
    // two files and the wait would fail.
    desktop.WaitUntil([&] { return ListFolder(File("out")).size() == 2; }, "no two frames");
    EXPECT_TRUE(std::filesystem::exists(File("out/lake_7.tif")));
    EXPECT_TRUE(std::filesystem::exists(File("out/lake_7_1.tif")));
    program->Signal(SIGTERM);
    program->Wait();
}

// As when the person logs out.
void ExpectEndsAtOnce(test::Process& program) {
    const auto start = std::chrono::steady_clock::now();
    program.Signal(SIGTERM);
    // A program that dies of the signal gives -1, so 0 shows that it ended in an orderly way. Wait
    // alone would be patient for a minute, which is why the time is checked separately.
    EXPECT_EQ(program.Wait(), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(DesktopTest, EndsAtOnceWhileAFileIsBeingChosen) {
    WritePicture(File("picture.tif"));
    const Desktop desktop(File("screen"));
    const auto program = desktop.Start({File("picture.tif")});
    desktop.Activate("^Assign Profile$");
    desktop.Press({"Return"});
    desktop.WaitForColor(kPatch);
    desktop.Activate("^Quillomere v");
    desktop.Press({"ctrl+o"});
    // The signal has to come while the dialog is open, so its window must have the keyboard first.
    desktop.Activate("^Open image");
    ExpectEndsAtOnce(*program);
}

// Its stores would else stay taken, and the next start couldn't keep anything.
TEST_F(DesktopTest, EndsWhenTheScreenIsGone) {
    // Held by a pointer, so that the screen can go before the program does.
    auto desktop = std::make_unique<Desktop>(File("screen"));
    const auto program = desktop->Start({"--hot-folder"});
    desktop->Activate("Tintcourier");
    desktop.reset();
    // The program's own status for a lost screen: SIGTERM would give 0, and a death by signal -1.
    EXPECT_EQ(program->Wait(), 1);
}

TEST_F(DesktopTest, EndsWhenTheScreenIsGoneWhileAHostGetsAnImage) {
    // 9000 by 6000 pixels, a hundred times the usual number, so that the work takes longer than
    // the short sleep below.
    WritePicture(File("picture.tif"), 10);
    std::filesystem::create_directory(File("out"));
    auto desktop = std::make_unique<Desktop>(File("screen"));
    const auto program = desktop->Start({"--receive", File("out"), File("picture.tif")});
    desktop->Activate("^Assign Profile$");
    desktop->Press({"Return"});
    desktop->WaitForColor(kPatch);
    desktop->Activate("^Quillomere v");
    desktop->Press({"Return"});  // "Process"
    constexpr std::chrono::milliseconds kInTheMiddle{50};
    std::this_thread::sleep_for(kInTheMiddle);
    // Stopped, the program can't finish its work while the screen is taken down. SIGPIPE stays
    // pending until SIGCONT, so it meets the signal and the lost connection in the middle of the
    // work.
    program->Signal(SIGSTOP);
    desktop.reset();
    program->Signal(SIGPIPE);  // as when it paints next
    program->Signal(SIGCONT);
    EXPECT_EQ(program->Wait(), 1);
}

TEST_F(DesktopTest, EndsAtOnceWhileAPictureIsBeingDragged) {
    const Desktop desktop(File("screen"));
    const auto program = DragOnLightTable(desktop);
    const POINT away{1150, 750};
    desktop.MoveMouse(away);
    // Looks only to the right of the mouse and below it, from 1150, 750 to 1550, 950, so that a
    // patch elsewhere on the screen doesn't end the wait. The button is still down when the signal
    // comes.
    desktop.WaitForColor(kPatch, {away.x, away.y, away.x + 400, away.y + 200});
    ExpectEndsAtOnce(*program);
}

TEST_F(DesktopTest, EndsAtOnceWhileAHotFolderIsBeingChosen) {
    const Desktop desktop(File("screen"));
    const auto program = desktop.Start({"--hot-folder"});
    desktop.Activate("Tintcourier");
    // These keys follow the tab order of the window. A control added between those passed here
    // needs another Tab.
    desktop.Press({"Tab", "space"});                // "New"
    desktop.Press({"Tab", "Tab", "Tab", "space"});  // beside the first folder
    desktop.Activate("^Input folder");
    ExpectEndsAtOnce(*program);
}

TEST_F(DesktopTest, DragsAPictureIntoAnAlbumOfTheLightTable) {
    const Desktop desktop(File("screen"));
    const auto program = DragOnLightTable(desktop);
    // The picture follows the mouse: each step waits until the one before has been answered.
    const POINT album{1150, 750};  // in the lower half of the window
    for (const int32_t x : {album.x, album.x + 100}) {
        desktop.MoveMouse({x, album.y});
        desktop.WaitForColor(kPatch, {x, album.y, x + 400, album.y + 200});
    }
    desktop.HoldMouse(false);
    // Not asked from the engine of this process: its settings are those of earlier tests.
    const std::string folder = File("Pictures/Quillomere/Albums/Untitled-1/");
    desktop.WaitUntil([&] { return std::filesystem::exists(folder + "picture.tif"); },
                      "the album doesn't get the picture");
    program->Signal(SIGTERM);
    EXPECT_EQ(program->Wait(), 0);
    // Read only after the program has ended, when it can't be writing the list any more.
    EXPECT_EQ(ReadAlbumEntries(folder + "info.alb").size(), 1);
}

// In the palette an arrow would change settings.
TEST_F(DesktopTest, AfterTheLightTableKeysGoToTheMainWindow) {
    WritePicture(File("picture.tif"));
    const Desktop desktop(File("screen"));
    // The first run leaves the picture for the second, which starts without a file and is still
    // expected to show it. It must have ended before the second starts.
    const auto first = desktop.Start({File("picture.tif")});
    desktop.Activate("^Assign Profile$");
    desktop.Press({"Return"});
    desktop.WaitForColor(kPatch);
    desktop.Activate("^Quillomere v");
    desktop.Press({"ctrl+q"});
    EXPECT_EQ(first->Wait(), 0);

    const auto program = desktop.Start({});
    desktop.Activate("Work Tray");
    desktop.Press({"ctrl+w"});
    // Activate would give the window the keyboard itself and so hide the very failure that this
    // test looks for.
    desktop.WaitForKeyboard("^Quillomere picture.tif$");
    program->Signal(SIGTERM);
    EXPECT_EQ(program->Wait(), 0);
}

TEST_F(DesktopTest, ProcessesWhatArrivesInAHotFolder) {
    for (const char* const folder : {"in", "out", "archive"})
        std::filesystem::create_directory(File(folder));
    const Desktop desktop(File("screen"));
    const auto program = desktop.Start({"--hot-folder"});
    desktop.Activate("Tintcourier");
    desktop.Press({"Tab", "space"});  // "New"
    desktop.Type("Scans");
    // Two steps lead from one field to the next. After a folder's field the first of them stops at
    // the button beside it, which opens the choice of a folder.
    desktop.Press({"Tab", "Tab"});
    desktop.Type(File("in"));
    desktop.Press({"Tab", "Tab"});
    desktop.Type(File("out"));
    // Without one "Start" asks about pictures that are there already, as on a slow machine.
    desktop.Press({"Tab", "Tab"});
    desktop.Type(File("archive"));
    // Six steps undo the three pairs of Tab and reach the name again, and five more lead on to
    // "Start".
    std::vector<std::string> keys(11, "shift+Tab");  // beyond the first field to "Start"
    keys.push_back("space");
    desktop.Press(keys);
    // Written outside and then renamed into the folder, the picture appears there in one step, and
    // the program can't find it half written.
    WritePicture(File("picture.tif"));
    std::filesystem::rename(File("picture.tif"), File("in/picture.tif"));
    // The vanished file is the sign that the job is done, so the archive and the result are read
    // without a further wait.
    desktop.WaitUntil([&] { return !std::filesystem::exists(File("in/picture.tif")); },
                      "the picture stays in the hot folder");
    EXPECT_TRUE(std::filesystem::exists(File("archive/picture.tif")));
    const test::PlainPicture result = test::ReadPlainPicture(File("out/picture.tif"));
    EXPECT_EQ(result.width, kWidth);
    EXPECT_EQ(result.height, kHeight);
    // The same colours in Adobe RGB.
    ExpectColor(result, 10, 10, {117, 199, 98}, 1);
    // The middle, at 450, 300, lies in the patch, and 10, 10 above in the ground.
    ExpectColor(result, kWidth / 2, kHeight / 2, {102, 2, 195}, 1);
    program->Signal(SIGTERM);
    EXPECT_EQ(program->Wait(), 0);
}

}  // namespace
}  // namespace qm
