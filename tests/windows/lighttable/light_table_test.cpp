/*
 * Drives the light table's real window with scripted mouse, key, menu, dialog and drop input, then
 * checks pixels, files and stored albums. The base fixture shows three coloured pictures from a
 * temporary home; one derived from it adds drops and looks into the album's file, and a third
 * begins while forty copies are still being made. Thumbnails and copies come from other threads,
 * so tests pump messages until a condition holds. Answers for menus, dialogs and alerts have to be
 * set before the input that opens them. A window handle ends with DestroyLightTable but outlasts
 * CloseLightTable.
 */
#include "windows/lighttable/light_table.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <span>
#include <thread>

#include "dialogs/edit_box.h"
#include "dialogs/light_table.h"
#include "dialogs/move_and_rename.h"
#include "dialogs/name.h"
#include "dialogs/search.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job.h"
#include "engine/image/packed_bitmap.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/begun_copies.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/lighttable/picture_list.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/base/volumes.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/test_waiting.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/raw_fixture.h"
#include "support/tiff_fixture.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/album_fields.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/own_windows.h"
#include "windows/lighttable/album_copies.h"
#include "windows/lighttable/dropped_pictures.h"
#include "windows/lighttable/light_table_printing.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/lighttable/picture_sources.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

namespace fs = std::filesystem;

// The window is known by its dialog id, and null means that no light table exists. The result
// holds until the next DestroyLightTable, after which it has to be looked up again.
HWND FindLightTable() {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == kDialog) return window;
    }
    return nullptr;
}

// In client coordinates, whose left and top are 0, so that half of right and bottom is the middle.
// A point on the screen needs ClientToScreen first.
POINT MiddleOf(HWND window) {
    RECT client;
    GetClientRect(window, &client);
    return {client.right / 2, client.bottom / 2};
}

// Red, green, blue, ... pictures in the folder that is open.
class LightTableTest : public testing::Test {
 protected:
    // Sets the stage for the tests: pictures and an open image come before ShowLightTable, which
    // takes its first folder from them. A test begins with the three thumbnails already drawn.
    LightTableTest() {
        OpenPreferenceFile();
        fs::create_directories(Folder() + "/more");
        // Picture n gets its own colour, so that a pixel tells which file is shown. Samples lie as
        // red, green, blue, and filling from index n in steps of 3 touches one channel: n = 1
        // fills 1, 4, 7, ... and gives green.
        for (int n = 0; n < 3; ++n) {
            test::TestPicture picture(60, 40, 3, 8);
            for (size_t i = static_cast<size_t>(n); i < picture.samples.size(); i += 3) {
                picture.samples[i] = 255;
            }
            test::WriteTiff(Folder() + "/" + std::to_string(n) + ".tif", picture);
        }
        // A picture one folder deeper, for the tests that search below the folder or drop a
        // folder. It isn't among the three that the overview shows.
        test::WriteTiff(Folder() + "/more/other.tif", test::TestPicture(60, 40, 3, 8));
        WritableCurrentImage().path = Folder() + "/0.tif";
        ShowLightTable();
        m_window = FindLightTable();
        // A COLORREF has red in its lowest byte, so 255 << 8 * n gives 0x0000FF, 0x00FF00 and
        // 0xFF0000: red, green and blue for the cells 0, 1 and 2.
        for (int n = 0; n < 3; ++n) {
            EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(n), 255U << 8 * n)) << n;
        }
    }
    // The window goes first, while the preference file is still open and the pictures are still
    // there. The members are destroyed after this body, so m_home outlasts the window too.
    ~LightTableTest() override {
        DestroyLightTable();
        WritableCurrentImage() = {};
        gPreferenceFile.Close();
    }
    // Opens the window again with another folder in the overview. A failed ASSERT leaves only this
    // function, not the test that called it.
    void ReopenAt(const std::string& folder) {
        // The window has to be gone before the layout is read, since leaving it stores a layout of
        // its own. The optional is dereferenced unchecked and relies on that stored one.
        DestroyLightTable();
        LightTableLayout layout = *ReadLightTableLayout();
        layout.overviewFolder = folder;
        ASSERT_TRUE(WriteLightTableLayout(layout));
        ShowLightTable();
        // The old handle died with the old window, and Item() would look for controls in nothing.
        m_window = FindLightTable();
        ASSERT_EQ(GetLightTableWindow()->Overview().GetFolder(), folder);
    }
    std::string Folder() const { return m_home.Folder().File("pictures"); }
    // Thumbnails come from other threads, and in the cache they lose a little of their colours.
    static bool ComesToShow(HWND item, POINT point, COLORREF color) {
        // The largest difference allowed in a channel: 251 still passes for 255, 250 doesn't. The
        // colours that the tests tell apart differ by far more.
        constexpr int kLoss = 4;
        // The pixel is read again at each try, because a thumbnail may arrive, and be painted,
        // only while messages are pumped.
        return test::PumpUntil([&] {
            const COLORREF seen = test::PixelOf(item, point);
            return std::abs(GetRValue(seen) - GetRValue(color)) <= kLoss &&
                   std::abs(GetGValue(seen) - GetGValue(color)) <= kLoss &&
                   std::abs(GetBValue(seen) - GetBValue(color)) <= kLoss;
        });
    }
    HWND Item(int id) const { return GetDlgItem(m_window, id); }
    // In the picture of the n-th cell of the overview's first row.
    POINT Cell(int n) const {
        // The sums are in unscaled units and are multiplied at the end. Cell 1 gives x = 2 + 10 +
        // 84 + 37 = 133 and y = 60, which is 266 and 120 in a window of scale 2. Neighbours are 84
        // units apart.
        const int scale = GetWindowScale(m_window);
        return {(2 + 10 + 84 * n + 37) * scale, (2 + 10 + 5 + 11 + 32) * scale};
    }
    // A click needs the message and also the state of mouse and keys that code may ask for while
    // it handles it. The script supplies that state in screen coordinates; the message takes the
    // point in those of the control.
    void Click(int item, POINT point, int keys = 0) const {
        POINT onScreen = point;
        ClientToScreen(Item(item), &onScreen);
        test::Script({{onScreen, keys ? std::vector{keys} : std::vector<int>()}});
        test::Click(Item(item), point);
        // Takes the script away again, so that later input isn't answered with this position.
        test::Script({});
    }

    // Declared before the other members, so it is destroyed after them. The paths that the tests
    // make with File() lie in its folder.
    test::DataHome m_home;
    // Collects the texts of alerts instead of showing them. Tests that expect silence check that
    // texts is empty, and those that need a certain answer set it beforehand.
    test::AlertList m_alerts;
    // Valid until DestroyLightTable. Tests that use Item() after that call FindLightTable again;
    // after CloseLightTable the same handle goes on working, as the window is only hidden.
    HWND m_window;
};

// Two cases with different rules: the usual place of the albums is missed once, a folder that a
// person chose is missed at each opening until it is back.
TEST_F(LightTableTest, SaysWhereTheAlbumsWereThatAreGone) {
    const std::string albums = *CreateAlbumsFolder();
    DestroyLightTable();
    // Renames the parent, so that the whole path which the program remembers leads nowhere.
    fs::rename(fs::path(albums).parent_path(), m_home.Folder().File("renamed"));
    m_alerts.texts.clear();
    ShowLightTable();
    ASSERT_EQ(m_alerts.texts.size(), 1u);
    EXPECT_TRUE(m_alerts.texts[0].ends_with(albums)) << m_alerts.texts[0];
    DestroyLightTable();
    ShowLightTable();
    EXPECT_EQ(m_alerts.texts.size(), 1u) << "once";

    const std::string chosen = m_home.Folder().File("gone");
    StoreText(WritableGeneralSettings().specialAlbumFolder, chosen);
    // The first alert is still in the list, so two more openings must bring the total to 2 and
    // then 3.
    for (size_t opened = 2; opened < 4; ++opened) {
        DestroyLightTable();
        ShowLightTable();
        ASSERT_EQ(m_alerts.texts.size(), opened) << "as long as it is missing";
        EXPECT_TRUE(m_alerts.texts.back().ends_with(chosen));
    }
    // The light table must not create the chosen folder by itself: an empty one in its place would
    // end the alerts and hide that the albums are elsewhere.
    EXPECT_FALSE(fs::exists(chosen));
    StoreText(WritableGeneralSettings().specialAlbumFolder, "");
}

// They are others.
TEST_F(LightTableTest, SelectsNoPicturesOfTheSameNamesInAnotherFolder) {
    Click(kOverview, Cell(1));
    ASSERT_EQ(GetLightTableWindow()->Overview().SelectedPaths().size(), 1u);
    DestroyLightTable();
    // Without the recursive option fs::copy takes the files directly in the folder and leaves out
    // "more", which is enough for three pictures of the same names.
    fs::copy(Folder(), m_home.Folder().File("others"));
    // The old folder has to vanish. The overview then can't return to it and begins at the folder
    // of the open picture instead.
    fs::rename(Folder(), m_home.Folder().File("renamed"));
    WritableCurrentImage().path = m_home.Folder().File("others/0.tif");
    ShowLightTable();
    EXPECT_EQ(GetLightTableWindow()->Overview().GetFolder(), m_home.Folder().File("others"));
    EXPECT_TRUE(GetLightTableWindow()->Overview().SelectedPaths().empty());
}

TEST_F(LightTableTest, ShowsNewPicturesOfTheFolder) {
    test::TestPicture white(60, 40, 3, 8);
    white.samples.assign(white.samples.size(), 255);
    test::WriteTiff(Folder() + "/3.tif", white);
    // Tells the window of the new file at once, so that the test doesn't depend on how soon the
    // window looks for itself.
    TheSessionView().PicturesSaved({Folder() + "/3.tif"});
    EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(3), RGB(255, 255, 255)));
}

TEST_F(LightTableTest, AMenuIsAboutThePictureUnderTheMouse) {
    constexpr int kNothing = 0, kSelectAll = 10521;
    const OverviewPane& overview = GetLightTableWindow()->Overview();
    // Right-clicks a picture and has the menu answered. An answer of 0 closes it without a
    // command, which shows what the click alone does to the selection.
    const auto openMenu = [&](int picture, int answer) {
        test::AnswerMenu(answer);
        test::Click(Item(kOverview), Cell(picture), VK_RBUTTON);
    };
    openMenu(1, kNothing);
    EXPECT_EQ(overview.SelectedPaths(), std::vector{Folder() + "/1.tif"});
    // The first click has selected picture 1 and the command then takes all three. The next click
    // falls on a selected picture, so the selection must stay at 3 rather than shrink to that one.
    openMenu(1, kSelectAll);
    openMenu(2, kNothing);
    EXPECT_EQ(overview.CountSelected(), 3);
    // A damaged one can't be selected, and what was selected before isn't meant any more.
    ASSERT_TRUE(SaveFileAtomically(Folder() + "/3.tif", "no picture"));
    TheSessionView().PicturesSaved({Folder() + "/3.tif"});
    // A damaged file leaves this list too once it has been tried. Empty therefore means that
    // nothing is left to read, not that each picture has a thumbnail.
    EXPECT_TRUE(test::PumpUntil([&] { return overview.MissingThumbnails().empty(); }));
    openMenu(3, kNothing);
    EXPECT_EQ(overview.CountSelected(), 0);
}

// Nobody calls PicturesSaved here, so the window has to find the file by watching the folder.
TEST_F(LightTableTest, SeesWhatOtherProgramsBringIntoTheFolder) {
    // Only its header is whole.
    test::DngFile dng;
    dng.sensor = test::SensorSamples(64, 48);
    std::vector<uint8_t> raw = test::MakeDng(dng);
    // Takes 64 * 48 = 3072 bytes from the end. The file is still recognised as a picture by its
    // header, but its image data stops too early.
    raw.resize(raw.size() - 64 * 48);
    ASSERT_TRUE(SaveFileAtomically(Folder() + "/3.dng", raw));
    const OverviewPane& overview = GetLightTableWindow()->Overview();
    // Both conditions are needed: before the file is noticed nothing is missing either, and the
    // count alone would pass before anyone has tried to read it.
    EXPECT_TRUE(test::PumpUntil(
        [&] { return overview.Count() == 4 && overview.MissingThumbnails().empty(); }));
    // The picture is listed although it can't be shown. It has index 3, since "3.dng" comes after
    // "2.tif".
    EXPECT_FALSE(overview[3].GetThumbnail());
}

TEST_F(LightTableTest, SeesWhatOtherProgramsWriteIntoAPicture) {
    const std::string other = m_home.Folder().File("white.tif");
    // One pixel wider than the others, which makes 61 * 40 * 3 = 7320 bytes of samples instead of
    // 7200. The file differs in size even where two writes get the same time.
    test::TestPicture white(61, 40, 3, 8);
    white.samples.assign(white.samples.size(), 255);
    test::WriteTiff(other, white);
    EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(1), RGB(0, 255, 0)));
    // Kept to prove below that the folder itself doesn't show the change, so looking at the
    // folder's time alone can't be enough.
    const auto folderTime = fs::last_write_time(Folder());
    // Writes into the existing file instead of replacing it. No name in the folder changes, and so
    // neither does the folder's time. Both streams are temporary and close at the end of this
    // statement, so the content is complete before the next line.
    std::ofstream(Folder() + "/1.tif", std::ios::binary) << std::ifstream(other).rdbuf();
    ASSERT_EQ(fs::last_write_time(Folder()), folderTime);
    EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(1), RGB(255, 255, 255)));
}

TEST_F(LightTableTest, LeavesFoldersWithoutPicturesAsTheyAre) {
    const auto namesIn = [](const std::string& folder) {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder))
            names.push_back(entry.path().filename());
        return names;
    };
    // Three pictures and "more" make four names. A fifth must be something that the light table
    // has put there, which proves that the check on the other folder could fail.
    EXPECT_GT(namesIn(Folder()).size(), 4u) << "thumbnails are kept beside pictures";
    const std::string letters = m_home.Folder().File("letters");
    fs::create_directories(letters);
    ASSERT_TRUE(SaveFileAtomically(letters + "/letter.txt", "Dear"));
    ReopenAt(letters);
    test::Pump();
    // Checked while the window is open and again after its end, since a file for thumbnails could
    // be written at either time.
    EXPECT_EQ(namesIn(letters), std::vector<std::string>{"letter.txt"});
    DestroyLightTable();  // with all its threads
    EXPECT_EQ(namesIn(letters), std::vector<std::string>{"letter.txt"});
}

TEST_F(LightTableTest, BeginsAtTheOpenPictureAfterACardWasPulledOut) {
    // Differs from Folder() by its capital letter alone: one is the usual place of pictures, the
    // other the folder of this test.
    const std::string pictures = m_home.Folder().File("Pictures");
    // Goes through four pairs of a remembered folder and an open picture. The card's folder
    // doesn't exist, and "/" does, but neither may be shown: where the open picture's folder
    // exists it wins, else the usual folder of pictures is taken.
    for (const std::string& left : {std::string("/"), m_home.Folder().File("card/DCIM")}) {
        for (const std::string& open : {Folder(), m_home.Folder().File("card/DCIM")}) {
            SCOPED_TRACE(left + ", " + open);
            // The layout may be changed only when the window is gone, as its own end would store
            // another one over it.
            DestroyLightTable();
            LightTableLayout layout = *ReadLightTableLayout();
            layout.overviewFolder = left;
            ASSERT_TRUE(WriteLightTableLayout(layout));
            WritableCurrentImage().path = open + "/0.tif";
            ShowLightTable();
            EXPECT_EQ(GetLightTableWindow()->Overview().GetFolder(),
                      open == Folder() ? Folder() : pictures);
        }
    }
}

TEST_F(LightTableTest, PicturesThatChangeStaySelected) {
    constexpr int kPreviewInAlbum = 10563;
    // The answer waits for the menu that the click on the tool opens. This puts the large preview
    // in the place of the album, so that the overview stays in sight.
    test::AnswerMenu(kPreviewInAlbum);
    test::Click(Item(kPreviewModeTool));
    Click(kOverview, Cell(1));
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(0, 255, 0)));
    test::TestPicture white(61, 40, 3, 8);
    white.samples.assign(white.samples.size(), 255);
    test::WriteTiff(Folder() + "/1.tif", white);
    TheSessionView().PicturesSaved({Folder() + "/1.tif"});
    // The path is the same and the content isn't. Outside a card this counts as the same picture,
    // so it stays selected while both its views must show the new content.
    EXPECT_EQ(GetLightTableWindow()->Overview().SelectedPaths(), std::vector{Folder() + "/1.tif"});
    EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(1), RGB(255, 255, 255)));
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(255, 255, 255)));
}

// The next memory card has other pictures with the same names, which "Delete" must not mean.
TEST_F(LightTableTest, PicturesOfAnotherCardAreNotSelected) {
    // Elsewhere a program may change all pictures of a folder.
    for (const bool isCard : {false, true}) {
        // Makes the folder count as a memory card. The second pass then does the same as the
        // first, and the different outcome is due to this line.
        if (isCard) test::UseRemovableVolumes({Folder() + "/"});
        Click(kOverview, Cell(1));
        for (const char* const name : {"/0.tif", "/1.tif", "/2.tif", "/3.tif"})
            test::WriteTiff(Folder() + name, test::TestPicture(61, 40, 3, 8));
        // Reports one file, though four were written. The window has to find out about the other
        // three when it looks through the folder.
        TheSessionView().PicturesSaved({Folder() + "/3.tif"});
        EXPECT_EQ(GetLightTableWindow()->Overview().Count(), 4);
        // One check for both passes: the selection must be empty exactly when the folder is a
        // card.
        EXPECT_EQ(GetLightTableWindow()->Overview().SelectedPaths().empty(), isCard);
    }

    Click(kOverview, Cell(2));
    // The selection would also have to survive the end of the window to come back here. On a card
    // it must not, because another card may be in the slot by then.
    ReopenAt(Folder());
    test::UseRemovableVolumes({});
    EXPECT_TRUE(GetLightTableWindow()->Overview().SelectedPaths().empty());
}

TEST_F(LightTableTest, MagnifiesThePictureUnderTheMouse) {
    // Moves the mouse without a click. Resting on a picture is enough for the magnifier and the
    // text, and the selection isn't needed.
    test::Move(Item(kOverview), Cell(1));
    RECT client;
    GetClientRect(Item(kMagnifier), &client);
    EXPECT_TRUE(
        ComesToShow(Item(kMagnifier), {client.right / 2, client.bottom / 2}, RGB(0, 255, 0)));
    EXPECT_TRUE(test::PumpUntil([&] { return !GetWindowText(Item(kPictureSizeText)).empty(); }));
    // The size is that of the samples, not of the file: 60 * 40 * 3 = 7200 bytes, divided by 1024
    // is 7.03.
    EXPECT_EQ(GetWindowText(Item(kPictureSizeText)), "60 x 40 Pixel (7.03 KB)");
    // Other files come into the folder while the mouse rests on the picture.
    TheSessionView().PicturesSaved({Folder() + "/1.tif"});
    EXPECT_EQ(GetWindowText(Item(kPictureSizeText)), "60 x 40 Pixel (7.03 KB)");
    test::TestPicture portrait(61, 40, 3, 8);
    // Orientation 6 of TIFF means a quarter turn for display. The stored 61 x 40 pixels must
    // therefore be named as 40 x 61.
    portrait.orientation = 6;
    test::WriteTiff(Folder() + "/3.tif", portrait);
    TheSessionView().PicturesSaved({Folder() + "/3.tif"});
    EXPECT_TRUE(test::PumpUntil(
        [] { return GetLightTableWindow()->Overview().MissingThumbnails().empty(); }));
    test::Move(Item(kOverview), Cell(3));
    EXPECT_TRUE(test::PumpUntil(
        [&] { return GetWindowText(Item(kPictureSizeText)).starts_with("40 x 61 Pixel"); }));
}

// --- Albums ---------------------------------------------------------------------------------

class AlbumTest : public LightTableTest {
 protected:
    // The path ends with a separator, as callers append file names directly. It follows the
    // current album, also after that was renamed or changed.
    std::string AlbumFolder() const { return *GetFolderOfAlbum(GetCurrentAlbumName()); }
    // Lists the folder on the disk and not what the window shows. Other files in it are passed
    // over, which includes JPEGs, so tests with those count entries or list the folder themselves.
    // Several tests compare the order as well.
    std::vector<std::string> AlbumFiles() const {
        std::vector<std::string> names;
        for (const FolderEntry& file : ListFolder(AlbumFolder())) {
            if (file.name.ends_with(".tif")) names.push_back(file.name);
        }
        return names;
    }
    // In the window.
    POINT InGrid(int x, int y) const {
        // Scales a point of the album pane and turns it into one of the whole window, because
        // DropOn is given the main window and the point in its coordinates.
        POINT point{x * GetWindowScale(m_window), y * GetWindowScale(m_window)};
        MapWindowPoints(Item(kAlbum), m_window, &point, 1);
        return point;
    }
    POINT InTree() const {
        POINT point = MiddleOf(Item(kFolderTree));
        MapWindowPoints(Item(kFolderTree), m_window, &point, 1);
        return point;
    }
    // The number expected is the total in the album afterwards, not that of the dropped files: a
    // drop of one and then of two needs 1 and then 3. Folders may be dropped too and bring their
    // pictures with them.
    void DropOnGrid(const std::vector<std::string>& files, size_t expected) const {
        EXPECT_EQ(test::DropOn(m_window, InGrid(300, 100), {FilesTransfer(files)}),
                  DROPEFFECT_COPY);
        // Waits for the files and for the saved album. Tests that open the album's file right
        // after a drop would else find entries that still wait.
        WaitFor(
            [&] { return AlbumFiles().size() == expected && StoredEntries(false) == expected; });
    }
    // A wait that fails is recorded, but the test goes on, so later checks may fail as a result of
    // it.
    static void WaitFor(const std::function<bool()>& isDone) {
        EXPECT_TRUE(test::PumpUntil(isDone));
    }
    // In coordinates of the tree, with rows counted from 0. Row 1 lies at x = 38 and y = 2 + 20 +
    // 10 = 32 units, on the name of the second album.
    POINT AlbumInTree(int row) const {
        const int scale = GetWindowScale(m_window);
        return {(2 + 5 + 16 + 5 + 10) * scale, (2 + 20 * row + 10) * scale};
    }
    void NameAlbum(int row, const char* name) const {
        // The tree of albums is on the tab with index 1, and the double click needs it to be in
        // front.
        test::ClickTab(m_window, kSideTabs, 1);
        const POINT label = AlbumInTree(row);
        // Has to be set before the double click, which opens the box and doesn't return until it
        // is closed.
        test::WhenModal([name](HWND box) {
            SetDlgItemText(box, dialogs::edit_box::kOneLine, name);
            test::ClickItem(box, dialogs::edit_box::kOk);
        });
        POINT onScreen = label;
        ClientToScreen(Item(kFolderTree), &onScreen);
        test::Script({{onScreen}});  // the button is up at the next look
        test::DoubleClick(Item(kFolderTree), label);
        test::Script({});
    }
    // As if the program had ended before their copies were made.
    static void LeaveWaiting(const std::vector<AlbumEntry>& entries) {
        ListWaiting(entries);
        // Two records are needed for a copy to go on: the entry in the album's file and this list,
        // which the program keeps for itself. Callers destroy the light table first, so that no
        // window holds an older state of the album.
        ChangeBegunCopies([&](BegunCopies& begun) {
            for (const AlbumEntry& entry : entries)
                begun.emplace(GetCurrentAlbumName(), entry.path);
        });
    }
    // Writes the request into the album's file alone. This is what an album from somebody else may
    // contain, and such an entry must not be copied.
    static void ListWaiting(std::vector<AlbumEntry> entries) {
        std::optional<Album> album = Album::Open(GetCurrentAlbumName());
        for (AlbumEntry& entry : entries) {
            entry.waitsForCopy = true;
            album->entries.push_back(std::move(entry));
        }
        ASSERT_TRUE(album->Save());
    }
    // Counts the entries whose state equals the argument, so false gives the pictures that have
    // been copied. The file is read anew at each call, which lets waiting tests see what the
    // window has saved.
    size_t StoredEntries(bool waiting) const {
        const std::optional<Album> album = Album::Open(GetCurrentAlbumName());
        return static_cast<size_t>(
            std::ranges::count(album->entries, waiting, &AlbumEntry::waitsForCopy));
    }
    // Puts comment and mark into one text, such as "Green\nfields/3", "/0" for a picture without
    // either, and "none" if no entry has the name. Two results in a row read like
    // "0.tif/01.tif/0", which is "0.tif/0" and "1.tif/0".
    std::string Stored(const std::string& name) const {
        std::optional<Album> album = Album::Open(GetCurrentAlbumName());
        const AlbumEntry* const entry = album->Find(AlbumFolder() + name);
        return entry ? entry->comment + "/" + std::to_string(entry->mark) : "none";
    }
};

TEST_F(AlbumTest, TakesCopiesOfDroppedPicturesAndKeepsThem) {
    // One file and one folder, whose single picture is taken as well, give two entries.
    DropOnGrid({Folder() + "/0.tif", Folder() + "/more"}, 2);
    EXPECT_EQ(AlbumFiles(), (std::vector<std::string>{"0.tif", "other.tif"}));
    EXPECT_TRUE(fs::exists(Folder() + "/0.tif"));
    // In the middle of the place where it was dropped.
    const POINT dropped{300 * GetWindowScale(m_window), 100 * GetWindowScale(m_window)};
    EXPECT_TRUE(ComesToShow(Item(kAlbum), dropped, RGB(255, 0, 0)));

    // A new window has nothing but the album's file to go by, so the picture at the same point
    // shows that place and copy were stored.
    DestroyLightTable();
    ShowLightTable();
    m_window = FindLightTable();
    EXPECT_TRUE(ComesToShow(Item(kAlbum), dropped, RGB(255, 0, 0)));
}

// Who drops pictures again, since nothing has come yet, gets no files that the album doesn't show.
TEST_F(AlbumTest, CopiesNothingTwiceBeforeItHasHeardOfTheFirstCopy) {
    // Uses the copying class without the window's own copies, so the test decides when the results
    // are delivered.
    const auto tasks = std::make_shared<WindowTasks>(Item(kAlbum));
    AlbumCopies copies(tasks, {.copied = [](const CopiedPicture&) { return true; },
                               .ended = [](const auto&, const auto&) {}});
    std::vector<PictureItem> pictures(2);
    for (size_t i = 0; i < pictures.size(); ++i) {
        pictures[i].path = Folder() + "/" + std::to_string(i) + ".tif";
        pictures[i].waitsForCopy = true;
    }
    copies.Start(GetCurrentAlbumName(), pictures);
    // Waits for the files but runs no tasks, so both copies exist while their results are still
    // undelivered. This is the state in which a second start could copy them again under other
    // names.
    WaitFor([&] { return AlbumFiles().size() == 2; });
    copies.Start(GetCurrentAlbumName(), pictures);
    // Now delivers the results until nothing is running. Had the second start made files, they
    // would be in the folder when the last task is done.
    WaitFor([&] {
        tasks->Run();
        return !copies.IsRunning();
    });
    EXPECT_EQ(AlbumFiles(), (std::vector<std::string>{"0.tif", "1.tif"}));
}

TEST_F(AlbumTest, GoesOnCopyingWhenAnotherAlbumIsShownOrTheNameChanges) {
    // Waits until both pictures are listed, which happens before they are copied. Using DropOnGrid
    // here would finish the copies first and leave nothing to go on with.
    const auto drop = [&] {
        EXPECT_EQ(test::DropOn(m_window, InGrid(300, 100),
                               {FilesTransfer({Folder() + "/0.tif", Folder() + "/1.tif"})}),
                  DROPEFFECT_COPY);
        WaitFor([] { return GetLightTableWindow()->Grid().Count() == 2; });
    };
    // Gives -1 for an album that can't be opened, which tells a missing album from one without
    // copied pictures.
    const auto countIn = [](const std::string& name) {
        const std::optional<Album> album = Album::Open(name);
        return album ? std::ranges::count(album->entries, false, &AlbumEntry::waitsForCopy) : -1;
    };
    const std::string first = GetCurrentAlbumName();
    drop();
    ASSERT_EQ(CreateAlbum("Zoo"), AlbumNameResult::kDone);
    SetCurrentAlbumName("Zoo");
    ShowLightTable();
    EXPECT_EQ(GetLightTableWindow()->Grid().Count(), 0);
    // The window shows "Zoo" by now, so the results of the first drop must reach the file of an
    // album that isn't shown.
    WaitFor([&] { return countIn(first) == 2; });

    drop();
    // Renames the album while its own copies may still be under way. They have to arrive in the
    // folder with the new name, and none may bring the old name back.
    NameAlbum(1, "Garden");
    EXPECT_EQ(GetCurrentAlbumName(), "Garden");
    WaitFor([&] { return countIn("Garden") == 2; });
    EXPECT_EQ(countIn("Zoo"), -1);
}

TEST_F(AlbumTest, FillsTheScreenWithOnePictureAfterTheOther) {
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif", Folder() + "/2.tif"}, 3);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    // Finds pictures by their order of reading, since the order in the list also tells which one
    // lies above another.
    const auto at = [&](size_t place) { return grid.Pictures()[grid.ReadingOrder()[place]]; };
    const int scale = GetWindowScale(m_window), dropped = grid.FindPath(AlbumFolder() + "0.tif");
    const RECT first = grid[dropped].pictureRect, second = at(1).pictureRect;
    // Keeps the path, not the index: the click below changes which picture is on top, and with it
    // the meaning of an index.
    const std::string third = at(2).path;
    // What is clicked lies above the others afterwards.
    Click(kAlbum, {300 * scale + second.left - first.left, 100 * scale + second.top - first.top});
    // The second picture is shown first, the right arrow goes to the third, and Escape ends the
    // view. The picture seen last is then the selected one.
    test::WhenModal([](HWND view) {
        test::Key(view, VK_RIGHT);
        test::Key(view, VK_ESCAPE);
    });
    test::Key(Item(kAlbum), 'F', MK_CONTROL | MK_SHIFT);
    EXPECT_EQ(grid.SelectedPaths(), std::vector{third});
}

TEST_F(AlbumTest, ShowsTheAlbumThatADialogMade) {
    const std::string before = AlbumFolder();
    CloseLightTable();
    // Accepts the name that the dialog suggests. The new album becomes the current one though the
    // light table is hidden meanwhile.
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    ASSERT_TRUE(CreateNewAlbum(nullptr));
    ShowLightTable();
    EXPECT_NE(AlbumFolder(), before);
    // A drop proves that the window really works on the new folder, as both the files and the
    // entries are looked for there.
    DropOnGrid({Folder() + "/0.tif"}, 1);
}

TEST_F(AlbumTest, AsksAgainWithTheNameThatCannotBeUsed) {
    using dialogs::name::kName;
    test::WhenModal([&](HWND dialog) {
        SetDlgItemText(dialog, kName, "Best 12/2026");
        // Set while the first dialog is open and before its OK, because the second dialog opens
        // from within that click.
        test::WhenModal([&](HWND again) {
            // The refused name must still be in the field, so that one character can be changed
            // instead of typing it all again.
            EXPECT_EQ(GetDlgItemText(again, kName), "Best 12/2026");
            SetDlgItemText(again, kName, "Best 12-2026");
            test::Click(GetDlgItem(again, IDOK));
        });
        test::Click(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(CreateNewAlbum(nullptr), "Best 12-2026");
    ASSERT_EQ(m_alerts.texts.size(), 1u);
    // A slash separates folders in a path, so it can't be part of the name of one. The alert has
    // to quote it.
    EXPECT_NE(m_alerts.texts.front().find("\"/\""), std::string::npos) << "it says why";
}

TEST_F(AlbumTest, MarksPicturesAndChangesTheirNamesAndComments) {
    DropOnGrid({Folder() + "/1.tif"}, 1);
    ASSERT_TRUE(ComesToShow(Item(kAlbum),
                            {300 * GetWindowScale(m_window), 100 * GetWindowScale(m_window)},
                            RGB(0, 255, 0)));
    const auto at = [&](int y) {
        return POINT{300 * GetWindowScale(m_window), y * GetWindowScale(m_window)};
    };
    // The first click on the tool begins marking and the second one below ends it. In between a
    // click on a picture marks it instead of selecting it.
    test::Click(Item(kMarkTool));
    Click(kAlbum, at(100));
    test::Click(Item(kMarkTool));
    // No comment and the mark 3. The picture is clicked once, so this is the mark that the tool
    // gives at the start.
    WaitFor([&] { return Stored("1.tif") == "/3"; });

    using namespace dialogs::edit_box;
    const auto answer = [&](int field, const char* text) {
        test::WhenModal([=](HWND box) {
            SetDlgItemText(box, field, text);
            test::Click(GetDlgItem(box, kOk));
        });
    };
    answer(kSeveralLines, "Green\nfields");
    // Two texts stand below the picture. The height 100 + 48 + 5 + 20 = 173 hits the comment, and
    // 100 + 48 + 5 + 4 = 157 the file name; they open boxes with different fields.
    Click(kAlbum, at(100 + 48 + 5 + 20));
    WaitFor([&] { return Stored("1.tif") == "Green\nfields/3"; });
    answer(kOneLine, "meadow");
    Click(kAlbum, at(100 + 48 + 5 + 4));
    // The typed name has no ending, and the file keeps its own. Comment and mark have to move to
    // the new name with it.
    WaitFor([&] { return Stored("meadow.tif") == "Green\nfields/3"; });
    EXPECT_EQ(AlbumFiles(), std::vector<std::string>{"meadow.tif"});
    // Such a name would lead out of the album's folder. It must change nothing, so the file is
    // still there under its last good name.
    answer(kOneLine, "../out");
    Click(kAlbum, at(100 + 48 + 5 + 4));
    EXPECT_EQ(AlbumFiles(), std::vector<std::string>{"meadow.tif"});

    answer(kSeveralLines, "");
    Click(kAlbum, at(100 + 48 + 5 + 20));
    answer(kOneLine, "grass");
    Click(kAlbum, at(100 + 48 + 5 + 4));
    // The mark has outlasted both changes of name.
    EXPECT_EQ(Stored("grass.tif"), "/3");
}

// Delete and the turns would hit what somebody has selected there.
TEST_F(AlbumTest, TakesCommentsFromAnotherRunButNotItsSelection) {
    constexpr int kSnap = 10520;
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 2);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    // A point near the left edge, beside the pictures. Dropped pictures come selected, and this
    // click takes the selection away before it is saved.
    Click(kAlbum, {GetWindowScale(m_window) * 8, GetWindowScale(m_window) * 40});
    ASSERT_EQ(grid.CountSelected(), 0);
    CloseLightTable();  // saves it
    ShowLightTable();
    // Plays the part of another run of the program, which saves the same album while this window
    // is open and has an older state in memory.
    std::optional<Album> other = Album::Open(GetCurrentAlbumName());
    for (AlbumEntry& entry : other->entries) {
        entry.comment = "theirs";
        entry.isSelected = true;
    }
    ASSERT_TRUE(other->Save());
    test::AnswerMenu(kSnap);
    // Snapping makes the window deal with the album again. What the other run has written must be
    // merged in, and not be overwritten by what the window remembers.
    test::Click(Item(kSortTool));
    WaitFor([&] { return grid[0].comment == "theirs"; });
    EXPECT_EQ(grid.CountSelected(), 0);
    // What the program itself saves is selected.
    const std::string saved = AlbumFolder() + "2.tif";
    fs::copy(Folder() + "/2.tif", saved);
    // The file is reported from within the album's own folder, so it is taken as a result of the
    // program and becomes the only selected picture.
    TheSessionView().PicturesSaved({saved});
    EXPECT_EQ(grid.SelectedPaths(), std::vector{saved});
}

// Pictures were moved away, or deleted.
TEST_F(AlbumTest, DoesNotLookEmptyWhereAGapWasLeft) {
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 2);
    // Moves the two pictures while no window is open and then returns where the new window has
    // scrolled to. The album must have exactly two entries, as the list of positions has two.
    const auto openWith = [&](int firstTop, int secondTop) {
        DestroyLightTable();
        std::optional<Album> album = Album::Open(GetCurrentAlbumName());
        const int tops[] = {firstTop, secondTop};
        for (size_t n = 0; n < album->entries.size(); ++n) {
            AlbumEntry& entry = album->entries[n];
            // Cell and picture are moved by the same distance, so the picture keeps its place
            // within the cell.
            const int distance = tops[n] - entry.cellRect.top;
            for (RECT* const rect : {&entry.cellRect, &entry.pictureRect}) {
                rect->top += distance;
                rect->bottom += distance;
            }
        }
        EXPECT_TRUE(album->Save());
        ShowLightTable();
        return GetLightTableWindow()->Grid().GetScrollPos(kVertical);
    };
    // With pictures at 5000 and 9000 and nothing above them, a view at the top would be empty. It
    // must begin at the first picture.
    EXPECT_NEAR(openWith(5000, 9000), 5000, 1000);
    // The view was near 5000 before. The picture at 7000 is 2000 away from there and the one at 0
    // is 5000 away, so the nearer one is shown.
    EXPECT_NEAR(openWith(0, 7000), 7000, 1000) << "near the place where the person was";
}

TEST_F(AlbumTest, BringsBackAnOrderThatWasMadeByHand) {
    constexpr int kSortByName = 10491, kSnap = 10495;
    // Two drops in this order put 2.tif before the others, so the arrangement by hand isn't that
    // of the names and sorting really changes something.
    DropOnGrid({Folder() + "/2.tif"}, 1);
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 3);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    // Takes path and cell together, as a picture in the wrong cell would go unnoticed if the cells
    // alone were compared.
    const auto places = [&] {
        std::vector<std::pair<std::string, RECT>> found;
        for (const PictureItem& picture : grid.Pictures())
            found.emplace_back(picture.path, picture.cellRect);
        return found;
    };
    const auto byHand = places();
    for (const int entry : {kSortByName, kSnap}) {
        test::AnswerMenu(entry);
        test::Click(Item(kAlbum), MiddleOf(Item(kAlbum)), VK_RBUTTON);
        const auto arranged = places();
        ASSERT_NE(arranged, byHand);
        // The same key undoes and then does again what was undone. The third press leaves the
        // order made by hand, from which the next pass starts.
        test::Key(Item(kAlbum), 'Z', MK_CONTROL);
        EXPECT_EQ(places(), byHand);
        test::Key(Item(kAlbum), 'Z', MK_CONTROL);
        EXPECT_EQ(places(), arranged);
        test::Key(Item(kAlbum), 'Z', MK_CONTROL);
    }
    // A picture that is moved by hand goes back alone.
    const RECT cell = grid[0].cellRect;
    const POINT pressed{(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2};
    // Far enough to count as a drag. The points for the script are turned into screen coordinates
    // below, while pressed stays in those of the pane.
    POINT from = pressed, to{pressed.x + 150, pressed.y + 10};
    ClientToScreen(Item(kAlbum), &from);
    ClientToScreen(Item(kAlbum), &to);
    // The pane asks for the mouse again and again during a drag. It sees the button down at the
    // start 12 times, then 20 times at the end, and then up, which ends the drag.
    std::vector<test::Input> drag(12, {from, {VK_LBUTTON}});
    drag.insert(drag.end(), 20, {to, {VK_LBUTTON}});
    drag.push_back({to});
    test::Script(std::move(drag));
    // The drag runs inside this call until the script shows the button up. The script after it
    // keeps the mouse at the end for the release.
    test::Press(Item(kAlbum), pressed);
    test::Script({{to}});
    test::Release(Item(kAlbum), pressed);
    test::Pump();
    EXPECT_NE(places(), byHand);
    test::Key(Item(kAlbum), 'Z', MK_CONTROL);
    // Compares without regard to order, because the dragged picture may now lie above the others
    // and come at another place in the list. Each pair of path and cell must still be one of the
    // old ones.
    const auto isBack = [&](const auto& place) { return std::ranges::count(byHand, place) == 1; };
    EXPECT_TRUE(std::ranges::all_of(places(), isBack));
    WaitFor([&] { return StoredEntries(false) == 3; });
}

// The data is made by hand, since the address of a file in the trash isn't a path. A drop that
// brings nothing has to say so.
TEST_F(AlbumTest, SaysThatItCannotTakeFilesFromTheTrash) {
    const std::string_view file = "trash:///lake.jpg\r\n";
    test::DropOn(m_window, InGrid(300, 100),
                 {{std::string(kFilesFormat), {file.begin(), file.end()}}});
    test::Pump();
    EXPECT_EQ(m_alerts.texts.size(), 1u);
}

TEST_F(AlbumTest, DeletesOnlyItsOwnFiles) {
    fs::create_directory(m_home.Folder().File("trash"));
    // Puts a folder of the test in the place of the trash, so that no deletion reaches the one of
    // the person who runs it.
    test::UseTrash(m_home.Folder().File("trash"));
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 2);
    test::AnswerAlert(IDYES);
    test::Key(Item(kAlbum), 'A', MK_CONTROL);
    // The album's pictures are all selected here. Delete in another control must still not reach
    // them, or a person who means a folder or a preset would lose pictures.
    for (const int list : {kFolderTree, kFolderCombo, kPresetList})
        test::Key(Item(list), VK_DELETE);
    EXPECT_EQ(AlbumFiles().size(), 2);
    test::Key(Item(kAlbum), VK_DELETE);
    // Files and entries have to go together. The originals, checked next, don't belong to the
    // album and stay.
    WaitFor([&] { return AlbumFiles().empty() && StoredEntries(false) == 0; });
    EXPECT_TRUE(fs::exists(Folder() + "/0.tif"));
    EXPECT_TRUE(fs::exists(Folder() + "/1.tif"));
}

// Else tools would work on pictures that were selected before, perhaps out of sight.
TEST_F(AlbumTest, NeverHasASelectionBesideThatOfTheOverview) {
    constexpr int kSelectAllOfOverview = 10521, kSelectAllOfAlbum = 10497, kSelectTurned = 10502;
    const OverviewPane& overview = GetLightTableWindow()->Overview();
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    const auto choose = [&](int pane, int command) {
        test::AnswerMenu(command);
        RECT inside;
        GetClientRect(Item(pane), &inside);
        // Clicks near the lower right corner, where no picture lies. The menu then opens for the
        // pane and the click itself selects nothing.
        test::Click(Item(pane), {inside.right - 30, inside.bottom - 10}, VK_RBUTTON);
    };
    const std::string filled = GetCurrentAlbumName();
    DropOnGrid({Folder() + "/0.tif"}, 1);
    EXPECT_EQ(grid.CountSelected(), 1);
    choose(kOverview, kSelectAllOfOverview);
    EXPECT_EQ(overview.CountSelected(), 3);
    EXPECT_EQ(grid.CountSelected(), 0);
    choose(kAlbum, kSelectAllOfAlbum);
    EXPECT_EQ(overview.CountSelected(), 0);
    EXPECT_EQ(grid.CountSelected(), 1);
    // Turns the album's picture, which is the selected one, so that the command for turned
    // pictures finds one later.
    test::Click(Item(kRotateTool));
    Click(kOverview, Cell(1));
    // A command that selects by a property has to follow the same rule as a click: what it selects
    // in the album ends the selection in the overview.
    choose(kAlbum, kSelectTurned);
    EXPECT_EQ(overview.CountSelected(), 0);
    EXPECT_EQ(grid.CountSelected(), 1);
    // An album remembers what was selected in it.
    CreateAlbum("Other");
    SetCurrentAlbumName("Other");
    ShowLightTable();
    EXPECT_EQ(grid.Count(), 0);
    Click(kOverview, Cell(1));
    SetCurrentAlbumName(filled);
    ShowLightTable();
    EXPECT_EQ(grid.Count(), 1);
    EXPECT_EQ(overview.CountSelected(), 1);
    // The album was left with its turned picture selected and remembers that. The overview has a
    // selection now, so the remembered one must not come back.
    EXPECT_EQ(grid.CountSelected(), 0);
}

// Rotate and Delete work on files.
TEST_F(AlbumTest, SelectsNothingOutOfSight) {
    constexpr int kPreviewInOverview = 10562, kPreviewInAlbum = 10563;
    const OverviewPane& overview = GetLightTableWindow()->Overview();
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    const auto showPreview = [&](int mode) {
        test::AnswerMenu(mode);
        test::Click(Item(kPreviewModeTool));
    };
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif", Folder() + "/2.tif"}, 3);
    EXPECT_EQ(grid.CountSelected(), 3);
    showPreview(kPreviewInAlbum);
    // The preview covers the album, and of the three selected pictures only the one in the preview
    // can be seen. The other two must lose their selection.
    ASSERT_EQ(grid.CountSelected(), 1);
    // The name begins with the picture's number, so "2.tif" gives 2 and the preview must be blue.
    const int shown = ExtractPathFileName(grid.SelectedPaths()[0])[0] - '0';
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), 255U << 8 * shown));
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    EXPECT_EQ(overview.CountSelected(), 3) << "these are seen";
    EXPECT_EQ(grid.CountSelected(), 0);

    showPreview(kPreviewInOverview);
    // Now the overview is covered, and the same rule leaves one of its three pictures selected.
    EXPECT_EQ(overview.CountSelected(), 1);
    test::Click(Item(kShowAlbumTool));
    // The whole overview is out of sight, so selecting all from the preview must not go beyond the
    // picture that it shows.
    test::Key(Item(kPreviewPane), 'A', MK_CONTROL);
    EXPECT_EQ(overview.CountSelected(), 1);
    EXPECT_EQ(grid.CountSelected(), 0);
}

TEST_F(AlbumTest, ShowsAnAlbumOrFolderThatIsChosenBehindTheLargePreview) {
    constexpr int kPreviewInOverview = 10562, kPreviewInAlbum = 10563;
    test::AnswerMenu(kPreviewInAlbum);
    test::Click(Item(kPreviewModeTool));
    EXPECT_FALSE(IsWindowVisible(Item(kAlbum)));
    DestroyLightTable();
    ShowLightTable();
    m_window = FindLightTable();
    // A plain reopening keeps the preview where it was. Only a choice of another album, which
    // follows, has to bring the album pane back.
    EXPECT_FALSE(IsWindowVisible(Item(kAlbum))) << "as it was left";
    CreateAlbum("Other");
    SetCurrentAlbumName("Other");
    ShowLightTable();
    EXPECT_TRUE(IsWindowVisible(Item(kAlbum)));

    test::AnswerMenu(kPreviewInOverview);
    test::Click(Item(kPreviewModeTool));
    EXPECT_FALSE(IsWindowVisible(Item(kOverview)));
    // A folder dropped on the tree is shown in the overview, so the overview must come out from
    // behind the preview.
    EXPECT_EQ(test::DropOn(m_window, InTree(), {FilesTransfer({Folder() + "/more"})}),
              DROPEFFECT_COPY);
    WaitFor([&] { return IsWindowVisible(Item(kOverview)); });
    EXPECT_EQ(GetLightTableWindow()->Overview().GetFolder(), Folder() + "/more");
}

// Delete would hit another picture than the marked one.
TEST_F(AlbumTest, MarkingBeginsAndEndsWithoutASelection) {
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    DropOnGrid({Folder() + "/0.tif"}, 1);
    EXPECT_EQ(grid.CountSelected(), 1);
    test::Click(Item(kMarkTool));
    // A selection left from before would be what Delete works on, while the person looks at the
    // picture that is being marked.
    EXPECT_EQ(grid.CountSelected(), 0);
    const POINT picture{300 * GetWindowScale(m_window), 100 * GetWindowScale(m_window)};
    // A menu works on the selection, so a right click selects its picture even while marking. The
    // next click marks and must take that selection away again.
    test::AnswerMenu(0);
    test::Click(Item(kAlbum), picture, VK_RBUTTON);
    EXPECT_EQ(grid.CountSelected(), 1);
    Click(kAlbum, picture);
    EXPECT_EQ(grid.CountSelected(), 0);
    test::Key(Item(kAlbum), 'A', MK_CONTROL);
    test::Click(Item(kMarkTool));
    // This click ends marking. It clears what was selected meanwhile, as the click that began it
    // did.
    EXPECT_EQ(grid.CountSelected(), 0);
}

TEST_F(AlbumTest, SelectsWhatCameFromACard) {
    constexpr int kImport = 2;
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    DropOnGrid({Folder() + "/0.tif"}, 1);
    fs::create_directories(Folder() + "/card/DCIM");
    for (const char* const name : {"/5.tif", "/6.tif"})
        fs::copy(Folder() + "/1.tif", Folder() + "/card/DCIM" + name);
    test::UseRemovableVolumes({Folder() + "/card/"});
    // Both dialog and menu get their answers first, as the click on the tool runs through them.
    // CanHide turns true when no copy is under way any more.
    const auto import = [&] {
        test::AnswerMenu(kImport);
        test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
        test::Click(Item(kCardTool));
        WaitFor([&] { return GetLightTableWindow()->CanHide(); });
    };
    import();
    EXPECT_EQ(AlbumFiles().size(), 3u);
    // The picture that was in the album before isn't selected beside them, so a command given now
    // reaches the imported ones alone.
    EXPECT_EQ(grid.SelectedPaths(),
              (std::vector{AlbumFolder() + "5.tif", AlbumFolder() + "6.tif"}));
    EXPECT_TRUE(m_alerts.texts.empty());
    // Before they empty the card, people want to know that nothing is missing.
    import();
    // The second import finds both pictures in the album already, makes no further files and says
    // where they are. Before this, no alert has come.
    EXPECT_EQ(AlbumFiles().size(), 3u);
    ASSERT_EQ(m_alerts.texts.size(), 1u);
    EXPECT_TRUE(m_alerts.texts[0].ends_with(NormalizePath(AlbumFolder()))) << m_alerts.texts[0];
    test::UseRemovableVolumes({});
}

TEST_F(AlbumTest, TheAlbumThatIsDeletedIsTheOneMarkedInTheTree) {
    constexpr int kNo = 2;
    CreateAlbum("Other");
    test::ClickTab(m_window, kSideTabs, 1);
    // Reads one column of pixels across the upper rows. The mark of a row changes their colours,
    // which shows where it is without asking the tree.
    const auto picture = [&] {
        std::vector<COLORREF> pixels;
        for (int y = 4; y < 60; ++y)
            pixels.push_back(test::PixelOf(Item(kFolderTree), {44 * GetWindowScale(m_window), y}));
        return pixels;
    };
    const auto before = picture();
    test::Key(Item(kFolderTree), VK_UP);
    // The arrow key has moved the mark away from the album that is shown, and nothing has been
    // chosen yet.
    EXPECT_NE(picture(), before);
    m_alerts.answer = kNo;
    test::Click(Item(kDeleteAlbum));
    // The button asks about the album that is shown. The mark must be back on it, or a person
    // would read one name and delete another album.
    EXPECT_EQ(picture(), before);
}

// They may be on a card that is emptied next.
TEST_F(AlbumTest, WhoSaysNoToDeletingKeepsWhatIsStillToBeCopied) {
    constexpr int kNo = 2, kYes = 1;
    fs::create_directory(m_home.Folder().File("trash"));
    test::UseTrash(m_home.Folder().File("trash"));
    DropOnGrid({Folder() + "/0.tif"}, 1);
    DestroyLightTable();
    AlbumEntry waiting;
    waiting.path = Folder() + "/card/5.tif";  // which isn't there
    // The album now has one copied picture and one whose source is missing, which stays waiting
    // for as long as the test needs it.
    LeaveWaiting({waiting});
    ShowLightTable();
    m_window = FindLightTable();
    for (const int answer : {kNo, kYes}) {
        m_alerts.answer = answer;
        test::Key(Item(kAlbum), 'A', MK_CONTROL);
        test::Key(Item(kAlbum), VK_DELETE);
        // A No keeps the file and the waiting entry, one of each. A Yes removes both, so the
        // expected number is the same for files and entries.
        const size_t left = answer == kNo ? 1 : 0;
        EXPECT_EQ(AlbumFiles().size(), left);
        EXPECT_EQ(StoredEntries(true), left);
    }
}

// Whoever sees another picture there deletes the wrong one.
TEST_F(AlbumTest, ShowsEachPictureOfASeriesUnderItsNewName) {
    // The two panes have different commands for the same two actions.
    struct Menu {
        int selectAll, moveAndRename;
    };
    constexpr Menu kOverviewMenu{10521, 10534}, kAlbumMenu{10497, 10506};
    const auto time = fs::last_write_time(Folder() + "/0.tif");  // of one burst, on a memory card
    std::vector<std::string> files;
    for (const char* name : {"/0.tif", "/1.tif", "/2.tif"}) {
        files.push_back(Folder() + name);
        // The same time for each file means that neither size nor time tells them apart. Their
        // content alone shows whether a thumbnail is under the right name.
        fs::last_write_time(files.back(), time);
    }
    TheSessionView().PicturesSaved(files);
    DropOnGrid(files, 3);
    // Checks three pictures that are numbered from first on. They must keep their colours in
    // order, whatever the numbers are by then.
    const auto expectColors = [](const PictureView& view, const std::string& folder, int first) {
        WaitFor([&] { return view.Count() >= 3 && view.MissingThumbnails().empty(); });
        for (int n = 0; n < 3; ++n) {
            const int place = view.FindPath(folder + std::to_string(first + n) + ".tif");
            ASSERT_TRUE(place >= 0 && view[place].GetThumbnail()) << first + n;
            // A bitmap stores blue, green, red, so byte 2 - n of the first pixel is the channel of
            // picture n: byte 2 is red for n = 0. Thumbnails lose a little, hence 250 and not 255.
            EXPECT_GT(GetDibBits(*view[place].GetThumbnail())[2 - n], 250) << first + n;
        }
    };
    const auto rename = [&](int item, POINT picture, Menu menu, const char* names) {
        // Renaming leaves alone what is still being copied, so the copies have to be finished
        // before the series gets its new names.
        WaitFor([] { return GetLightTableWindow()->CanHide(); });
        test::AnswerMenu(menu.selectAll);
        test::Click(Item(item), picture, VK_RBUTTON);
        test::WhenModal([names](HWND dialog) {
            test::ClickItem(dialog, dialogs::move_and_rename::kExpert);
            test::TypeInto(dialog, dialogs::move_and_rename::kTemplate, names);
            test::ClickItem(dialog, IDOK);
        });
        test::AnswerMenu(menu.moveAndRename);
        test::Click(Item(item), picture, VK_RBUTTON);
    };
    const PictureView& overview = GetLightTableWindow()->Overview();
    const PictureView& grid = GetLightTableWindow()->Grid();
    expectColors(overview, Folder() + "/", 0);
    expectColors(grid, AlbumFolder(), 0);
    // The names 0, 1, 2 become 1, 2, 3. Two of the new names belonged to other pictures of the
    // series a moment ago, which is where thumbnails can be mixed up.
    rename(kOverview, Cell(1), kOverviewMenu, "%Ix01-1-01");
    expectColors(overview, Folder() + "/", 1);
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    // Each comment holds the old file name, so it tells afterwards which picture it came from.
    for (AlbumEntry& entry : album->entries) entry.comment = ExtractPathFileName(entry.path);
    ASSERT_TRUE(album->Save());
    TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});  // looks again
    const int scale = GetWindowScale(m_window);
    const POINT inAlbum{300 * scale, 100 * scale};
    rename(kAlbum, inAlbum, kAlbumMenu, "%Ix01-1-01");
    expectColors(grid, AlbumFolder(), 1);
    // Now 1.tif has the comment "0.tif", 2.tif has "1.tif" and 3.tif has "2.tif": the texts went
    // with their pictures and didn't stay with the names.
    EXPECT_EQ(Stored("1.tif") + Stored("2.tif") + Stored("3.tif"), "0.tif/01.tif/02.tif/0");

    // Of pictures without a word the album knows the files only by their times.
    const auto place = [&](int n) {
        return grid[grid.FindPath(AlbumFolder() + std::to_string(n) + ".tif")].cellRect;
    };
    album = Album::Open(GetCurrentAlbumName());
    for (AlbumEntry& entry : album->entries) entry.comment.clear();
    ASSERT_TRUE(album->Save());
    for (int n = 1; n <= 3; ++n) {
        // The time is counted in nanoseconds. The sum of seconds still fits an int, and the 64-bit
        // factor makes the product one of 64 bits. Each file gets its own second.
        ASSERT_TRUE(SetFileModifiedTime(AlbumFolder() + std::to_string(n) + ".tif",
                                        (1'700'000'000 + n) * int64_t{1'000'000'000}));
    }
    TheSessionView().PicturesSaved({AlbumFolder() + "1.tif"});  // looks again
    const std::vector<RECT> places{place(1), place(2), place(3)};
    rename(kAlbum, inAlbum, kAlbumMenu, "%Ix01-2-01");
    expectColors(grid, AlbumFolder(), 2);
    // The names went up by one, and each picture must have kept its cell: the file that is 2.tif
    // now stands where 1.tif stood.
    EXPECT_EQ((std::vector{place(2), place(3), place(4)}), places);
}

// Whoever sees the old picture under a name deletes another one.
TEST_F(AlbumTest, SeesWhatOtherProgramsDoInItsFolder) {
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif", Folder() + "/2.tif"}, 3);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    // Returns a copy, so what is kept isn't changed by a later look. For a path that isn't found
    // the index is -1, and at() throws instead of reading beside the list.
    const auto picture = [&](const char* name) {
        return grid.Pictures().at(grid.FindPath(AlbumFolder() + name));
    };
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    for (AlbumEntry& entry : album->entries) entry.comment = ExtractPathFileName(entry.path);
    ASSERT_TRUE(album->Save());
    TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});  // looks again
    WaitFor([&] { return grid.MissingThumbnails().empty(); });
    test::Key(Item(kAlbum), 'A', MK_CONTROL);
    // The state before other programs do anything: one picture will be overwritten and the other
    // left alone.
    const PictureItem replaced = picture("0.tif"), untouched = picture("2.tif");

    // Three things happen at once: a file vanishes, one gets new content and one is new. The
    // window isn't told and must sort them out by itself.
    fs::remove(AlbumFolder() + "1.tif");
    test::TestPicture white(61, 40, 3, 8);
    white.samples.assign(white.samples.size(), 255);
    for (const char* const name : {"0.tif", "3.tif"}) test::WriteTiff(AlbumFolder() + name, white);
    const auto isWhite = [&](const char* name) {
        const int n = grid.FindPath(AlbumFolder() + name);
        const auto thumbnail = n >= 0 ? grid[n].GetThumbnail() : nullptr;
        return thumbnail && std::ranges::all_of(std::span(GetDibBits(*thumbnail), 3),
                                                [](uint8_t sample) { return sample > 250; });
    };
    // There are three files at this moment, and the fourth entry is 1.tif, which isn't dropped as
    // soon as its file is gone.
    WaitFor([&] { return isWhite("0.tif") && isWhite("3.tif") && grid.Count() == 4; });
    test::WriteTiff(AlbumFolder() + "1.tif", white);  // by a program that deletes it first
    WaitFor([&] { return isWhite("1.tif"); });
    // The file came back under its name, so the comment written before it vanished belongs to it
    // again.
    EXPECT_EQ(picture("1.tif").comment, "1.tif");
    for (const PictureItem& before : {replaced, untouched}) {
        const PictureItem now = picture(ExtractPathFileName(before.path).c_str());
        EXPECT_EQ(now.comment, ExtractPathFileName(before.path));
        EXPECT_EQ(now.cellRect, before.cellRect);
        EXPECT_TRUE(now.IsSelected());
    }
    // Compares the pointers: the picture that nobody touched keeps the very same bitmap, so it
    // wasn't loaded a second time.
    EXPECT_EQ(picture("2.tif").GetThumbnail(), untouched.GetThumbnail()) << "read again";
    WaitFor([&] { return Stored("3.tif") == "/0"; });
}

// Whoever sees it twice deletes "the double", which is the only file.
TEST_F(AlbumTest, FollowsAPictureThatAnotherProgramRenames) {
    // Files that are made at once may have one time.
    ASSERT_TRUE(SetFileModifiedTime(Folder() + "/1.tif", 1'700'000'000'000'000'000));
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif", Folder() + "/2.tif"}, 3);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    album->Find(AlbumFolder() + "1.tif")->comment = "At sea";
    ASSERT_TRUE(album->Save());
    TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});  // looks again
    // The cell before the file gets its new name. The picture must stay in it, as a new entry
    // would be given another place.
    const RECT place = grid.Pictures().at(grid.FindPath(AlbumFolder() + "1.tif")).cellRect;
    fs::rename(AlbumFolder() + "1.tif", AlbumFolder() + "sea.tif");
    // The text must move to the new name in the stored file, and the count below shows that the
    // old name has gone.
    WaitFor([&] { return Stored("sea.tif") == "At sea/0"; });
    ASSERT_EQ(grid.Count(), 3);
    EXPECT_EQ(grid.Pictures().at(grid.FindPath(AlbumFolder() + "sea.tif")).cellRect, place);

    // With another one that gets its name.
    fs::rename(AlbumFolder() + "sea.tif", AlbumFolder() + "aside.tif");
    // Now two files change places, with a third name for the moment between. Both names exist
    // before and after, so names alone would show no change, yet the comment has to go with the
    // file.
    fs::rename(AlbumFolder() + "2.tif", AlbumFolder() + "sea.tif");
    fs::rename(AlbumFolder() + "aside.tif", AlbumFolder() + "2.tif");
    WaitFor([&] { return Stored("2.tif") == "At sea/0" && Stored("sea.tif") == "/0"; });
    EXPECT_EQ(grid.Count(), 3);
}

// People drop pictures on albums in the tree, which aren't shown then.
TEST_F(AlbumTest, TextsFollowPicturesAlsoWhereOthersComeBeforeTheAlbumIsShown) {
    ASSERT_TRUE(SetFileModifiedTime(Folder() + "/1.tif", 1'700'000'000'000'000'000));
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 2);
    const std::string name = GetCurrentAlbumName();
    std::optional<Album> album = Album::Open(name);
    for (AlbumEntry& entry : album->entries) entry.comment = ExtractPathFileName(entry.path);
    ASSERT_TRUE(album->Save());
    CreateAlbum("Zoo");
    SetCurrentAlbumName("Zoo");
    ShowLightTable();

    // Exchanges the two files of an album that isn't shown, so no window sees it happen. The
    // object opened above is used further on just for its folder.
    fs::rename(album->Folder() + "0.tif", album->Folder() + "aside.tif");
    fs::rename(album->Folder() + "1.tif", album->Folder() + "0.tif");
    fs::rename(album->Folder() + "aside.tif", album->Folder() + "1.tif");
    test::ClickTab(m_window, kSideTabs, 1);
    POINT first = AlbumInTree(0);
    MapWindowPoints(Item(kFolderTree), m_window, &first, 1);
    // The drop on the first row adds a file to that album before anyone has compared its entries
    // with the files. Saving at this point must not tie the texts to the wrong names.
    test::DropOn(m_window, first, {FilesTransfer({Folder() + "/2.tif"})});
    WaitFor([&] { return fs::exists(album->Folder() + "2.tif"); });
    SetCurrentAlbumName(name);
    ShowLightTable();
    WaitFor([&] { return StoredEntries(false) == 3; });
    // The file that was 1.tif is now called 0.tif and has brought its comment along.
    EXPECT_EQ(Stored("0.tif"), "1.tif/0");
    EXPECT_EQ(Stored("1.tif"), "0.tif/0");
}

// People leave the light table, put the files in order elsewhere and quit.
TEST_F(AlbumTest, TextsFollowPicturesThatAreRenamedJustBeforeTheEnd) {
    ASSERT_TRUE(SetFileModifiedTime(Folder() + "/1.tif", 1'700'000'000'000'000'000));
    DropOnGrid({Folder() + "/0.tif", Folder() + "/1.tif"}, 2);
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    for (AlbumEntry& entry : album->entries) entry.comment = ExtractPathFileName(entry.path);
    ASSERT_TRUE(album->Save());
    DestroyLightTable();
    ShowLightTable();
    fs::rename(AlbumFolder() + "1.tif", AlbumFolder() + "2.tif");
    // The order matters: 1.tif has to leave its name before 0.tif can take it. No messages are
    // pumped after this, so the window learns of the change only while it is destroyed or opened
    // again.
    fs::rename(AlbumFolder() + "0.tif", AlbumFolder() + "1.tif");
    DestroyLightTable();
    ShowLightTable();
    m_window = FindLightTable();
    EXPECT_EQ(Stored("1.tif") + Stored("2.tif"), "0.tif/01.tif/0");

    // Or they go on with another album at once.
    fs::rename(AlbumFolder() + "2.tif", AlbumFolder() + "3.tif");
    fs::rename(AlbumFolder() + "1.tif", AlbumFolder() + "2.tif");
    CreateAlbum("Zoo");
    // Goes to the other album and straight back. The change of names has to be noticed on the way,
    // although the window stays open this time.
    for (const std::string& shown : {std::string("Zoo"), album->Name()}) {
        SetCurrentAlbumName(shown);
        ShowLightTable();
    }
    EXPECT_EQ(Stored("2.tif") + Stored("3.tif"), "0.tif/01.tif/0");
}

// The computer may be switched off instead.
TEST_F(AlbumTest, KeepsTheQuestionUntilItIsAnswered) {
    DropOnGrid({Folder() + "/0.tif"}, 1);
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    album->Find(AlbumFolder() + "0.tif")->comment = "Grandma";
    ASSERT_TRUE(album->Save());
    fs::remove(AlbumFolder() + "0.tif");
    TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});  // looks again
    test::WriteTiff(AlbumFolder() + "0.tif", test::TestPicture(60, 40, 3, 8));
    // Looks into the album's file at the moment when the question is shown. While it exists, this
    // list gets the alerts instead of the one in the fixture.
    struct : test::AlertList {
        size_t kept = 0;
        int Show(const AlertRequest& request) override {
            // Reads a fresh copy that isn't saved, so counting the texts takes nothing from the
            // file. One must be there, or it would be lost if the program ended before the answer.
            kept = Album::Open(GetCurrentAlbumName())->TakeUncertain().size();
            return AlertList::Show(request);
        }
    } alerts;
    WaitFor([&] { return !alerts.texts.empty(); });
    EXPECT_EQ(alerts.kept, 1u);
}

// A result that didn't please is deleted, and the scan is processed again.
TEST_F(AlbumTest, AsksWhetherTheTextOfAnEarlierResultIsThatOfTheNewOne) {
    DropOnGrid({Folder() + "/0.tif"}, 1);
    std::optional<Album> album = Album::Open(GetCurrentAlbumName());
    album->Find(AlbumFolder() + "0.tif")->comment = "Grandma";
    ASSERT_TRUE(album->Save());
    constexpr int kNo = 2, kYes = 1;
    // The comment is written once, before the loop. A No in the first pass leaves the new picture
    // without it but must not destroy it, because the Yes in the second pass still gets "Grandma".
    for (const int answer : {kNo, kYes}) {
        fs::remove(AlbumFolder() + "0.tif");
        TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});  // looks again
        EXPECT_EQ(Stored("0.tif"), "none");
        test::TestPicture result(60, 40, 3, 8);
        // Fills with 40 in the first pass and 20 in the second, so the two results differ from
        // each other.
        std::ranges::fill(result.samples, static_cast<uint16_t>(20 * answer));
        test::WriteTiff(AlbumFolder() + "0.tif", result);
        m_alerts.answer = answer;
        m_alerts.texts.clear();
        AddSavedPicturesToAlbums({AlbumFolder() + "0.tif"});
        // Looks twice more after the picture was added. The question must not be put again at each
        // look.
        for (int i = 0; i < 2; ++i) {
            TheSessionView().PicturesSaved({AlbumFolder() + "0.tif"});
            test::Pump();
        }
        EXPECT_EQ(m_alerts.texts.size(), 1u) << "once";
        EXPECT_EQ(Stored("0.tif"), answer == kYes ? "Grandma/0" : "/0");
    }
}

// Also out of view, where it looks only now and then.
TEST_F(AlbumTest, LooksAtAllFilesBeforeAContactSheet) {
    constexpr int kSheetOfAlbum = 10542;
    DropOnGrid({Folder() + "/0.tif"}, 1);
    DestroyLightTable();
    ShowLightTable();
    m_window = FindLightTable();
    // Taken after the window was opened again; a reference to the grid of the old window would
    // lead nowhere.
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    WaitFor([&] { return grid.MissingThumbnails().empty(); });
    bool isOutdated = false;
    // Stands in for printing and notes in what state the picture is when the sheet begins.
    // NeedsLoad is true if the file was found to have changed by then.
    SetLightTablePrinting(
        {.printContactSheet = [&](const auto&) { isOutdated = grid[0].NeedsLoad(); }});
    test::WriteTiff(AlbumFolder() + "0.tif", test::TestPicture(61, 40, 3, 8));
    test::AnswerMenu(kSheetOfAlbum);
    test::Click(Item(kPrintTool));
    // The function refers to local variables of this test, so it has to be removed before they go.
    SetLightTablePrinting({});
    EXPECT_TRUE(isOutdated);
}

TEST_F(AlbumTest, DoesNotReadAgainWhatItHasTurned) {
    // The notice about turning would else come up in the middle of the test.
    HideLosslessTurnNotice();
    fs::copy(ResourceFolder() + "/images/sample.jpg", Folder() + "/camera.jpg");
    EXPECT_EQ(test::DropOn(m_window, InGrid(300, 100), {FilesTransfer({Folder() + "/camera.jpg"})}),
              DROPEFFECT_COPY);
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    const std::string file = AlbumFolder() + "camera.jpg";
    // The file must be listed, copied and read before it is turned. A thumbnail that arrived later
    // would replace the turned one and look like a second reading.
    const auto isRead = [&] {
        const int n = grid.FindPath(file);
        return n >= 0 && GetLightTableWindow()->CanHide() && grid.MissingThumbnails().empty();
    };
    for (const char* const next : {"1.tif", "2.tif"}) {
        WaitFor(isRead);
        const auto size = fs::file_size(file);
        const auto time = fs::last_write_time(file);
        test::Click(Item(kRotateTool));
        // The turn must have changed the file, in size or in time. Without that there would be
        // nothing that could cause another reading.
        EXPECT_TRUE(fs::file_size(file) != size || fs::last_write_time(file) != time);
        const auto turned = grid[grid.FindPath(file)].GetThumbnail();
        // Another file makes the window look through the folder again. It meets the changed JPEG
        // there and has to know the change as its own.
        fs::copy(Folder() + "/" + next, AlbumFolder() + next);
        WaitFor([&] { return grid.FindPath(AlbumFolder() + next) >= 0; });
        EXPECT_EQ(grid[grid.FindPath(file)].GetThumbnail(), turned);
        EXPECT_FALSE(grid[grid.FindPath(file)].IsPending());
    }
}

// Who sees there that a picture lies on its side expects it upright in the finished files.
TEST_F(LightTableTest, TurnsThePicturesOfJobsToo) {
    const std::string folder = Folder() + "/camera";
    fs::create_directory(folder);
    gJob = MakeNewJob();
    for (const char* const name : {"/0.jpg", "/1.jpg"}) {
        fs::copy(ResourceFolder() + "/images/sample.jpg", folder + name);
        AddEntry(*gJob, MakeDroppedEntry({}, folder + name));
    }
    ReopenAt(folder);
    EXPECT_TRUE(test::PumpUntil(
        [] { return GetLightTableWindow()->Overview().MissingThumbnails().empty(); }));
    Click(kOverview, Cell(1));
    // Four clicks make a full turn and lead back to 0. The selected picture is followed in the
    // job, and the other entry keeps its rotation.
    for (const int turns : {1, 2, 3, 0}) {
        test::Click(Item(kRotateTool));
        EXPECT_EQ(gJob->entries[1].Frame().rotation, turns);
        EXPECT_EQ(gJob->entries[0].Frame().rotation, 0);
    }
    // The job is global and would still be there for the next test.
    gJob.reset();
}

// What was read before the names changed may arrive afterwards.
TEST_F(LightTableTest, ShowsNoPictureUnderTheNameThatItHadWhenItWasRead) {
    constexpr int kSelectAll = 10521, kMoveAndRename = 10534;
    const std::vector<std::string> files = {Folder() + "/0.tif", Folder() + "/1.tif",
                                            Folder() + "/2.tif"};
    test::AnswerMenu(kSelectAll);
    test::Click(Item(kOverview), Cell(1), VK_RBUTTON);
    test::WhenModal([&](HWND dialog) {
        test::ClickItem(dialog, dialogs::move_and_rename::kExpert);
        test::TypeInto(dialog, dialogs::move_and_rename::kTemplate, "%Ix01-1-01");
        // A new time makes the thumbnails outdated, so that they are read again while the dialog
        // is open.
        const auto time = fs::last_write_time(files[0]) + std::chrono::minutes(1);
        for (const std::string& file : files) fs::last_write_time(file, time);
        TheSessionView().PicturesSaved(files);
        test::Pump();
        // Sleeps without pumping messages. The results get ready but aren't delivered, and OK then
        // changes the names first. They arrive afterwards with names that belong to other
        // pictures.
        std::this_thread::sleep_for(std::chrono::milliseconds(300));  // until they are read
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerMenu(kMoveAndRename);
    test::Click(Item(kOverview), Cell(1), VK_RBUTTON);
    const PictureView& overview = GetLightTableWindow()->Overview();
    ASSERT_EQ(overview[0].path, Folder() + "/1.tif");
    EXPECT_EQ(overview.CountSelected(), 3);
    EXPECT_TRUE(test::PumpUntil([&] { return overview.MissingThumbnails().empty(); }));
    // The files are called 1, 2, 3 now and are still red, green and blue in the cells 0 to 2.
    for (int n = 0; n < 3; ++n) EXPECT_TRUE(ComesToShow(Item(kOverview), Cell(n), 255U << 8 * n));
}

// The album shows dropped pictures at once, so people may think that they are there.
class CopyingTest : public AlbumTest {
 protected:
    static constexpr size_t kFiles = 40;
    CopyingTest() {
        const std::string card = Folder() + "/card";
        fs::create_directory(card);
        std::vector<std::string> dropped;
        // Each picture has 1000 * 700 * 3 = 2.1 million bytes of samples, about 84 million for the
        // forty. That keeps the copying busy while a test acts.
        for (size_t n = 0; n < kFiles; ++n) {
            dropped.push_back(card + "/" + std::to_string(n) + ".tif");
            test::WriteTiff(dropped.back(), test::TestPicture(1000, 700, 3, 8));
        }
        ReopenAt(card);
        WaitFor([] { return GetLightTableWindow()->Overview().MissingThumbnails().empty(); });
        EXPECT_EQ(test::DropOn(m_window, InGrid(300, 100), {FilesTransfer(dropped)}),
                  DROPEFFECT_COPY);
        // Waits until the album lists them, not until they are copied. Tests derived from this
        // begin in between and must not wait for anything before they act.
        WaitFor([] { return GetLightTableWindow()->Grid().Count() == static_cast<int>(kFiles); });
    }
};

TEST_F(CopyingTest, KeepsWhatIsStillToBeCopied) {
    constexpr int kDeleteAll = 10531;
    fs::create_directory(m_home.Folder().File("trash"));
    test::UseTrash(m_home.Folder().File("trash"));
    test::AnswerAlert(IDYES);
    test::AnswerMenu(kDeleteAll);
    test::Click(Item(kDeleteTool));
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    // The pictures were deleted on the card while the album was still fetching them. Those not yet
    // copied had to stay, so in the end none is missing.
    EXPECT_EQ(AlbumFiles().size(), kFiles);
}

TEST_F(CopyingTest, LetsNoneOfThemGetAnotherPlaceOrName) {
    constexpr int kMoveAndRename = 10534;
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    test::WhenModal([](HWND dialog) {
        // Moving and renaming takes the source away just as deleting does. A file whose name
        // changes before its copy is made couldn't be found any more.
        test::ClickItem(dialog, dialogs::move_and_rename::kUsesIndex);
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerMenu(kMoveAndRename);
    test::Click(Item(kOverview), Cell(1), VK_RBUTTON);
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    EXPECT_EQ(AlbumFiles().size(), kFiles);
}

// Else Delete and the turns would also hit what has arrived since.
TEST_F(CopyingTest, SelectsNothingBesideWhatThePersonHasSelected) {
    // Dropped pictures are selected at first, and this click beside them says that the person
    // wants none. What arrives later must respect that.
    Click(kAlbum, {GetWindowScale(m_window) * 8, GetWindowScale(m_window) * 40});
    ASSERT_EQ(GetLightTableWindow()->Grid().CountSelected(), 0);
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    EXPECT_EQ(GetLightTableWindow()->Grid().CountSelected(), 0);
}

// The album may be the only place where they will be when the card has been emptied.
TEST_F(CopyingTest, ForgetsNoneOfThemWhenDeleteIsPressed) {
    test::Key(Item(kAlbum), VK_DELETE);
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    EXPECT_EQ(AlbumFiles().size(), kFiles);
}

TEST_F(CopyingTest, SaysWhatEscapeHasStopped) {
    test::Key(Item(kAlbum), VK_ESCAPE);
    // On a fast computer the copies may be finished before Escape comes. An alert is then wrong,
    // and otherwise it is required, so the two have to agree.
    const bool isComplete = AlbumFiles().size() == kFiles;
    EXPECT_EQ(m_alerts.texts.empty(), isComplete);
}

// The light table shows no films, and people who have taken all pictures empty the card.
TEST_F(AlbumTest, NamesTheFilmsOfACardThatStayBehind) {
    const std::string card = Folder() + "/card";
    fs::create_directories(card + "/more");
    for (const char* const name : {"/a.tif", "/b.tif", "/more/c.tif"})
        fs::copy(Folder() + "/0.tif", card + name);
    std::ofstream(card + "/film.mp4") << std::string(300'000, 'x');
    test::UseRemovableVolumes({card + "/"});
    // One of the two pictures at this level is not yet everything, so nothing is said about the
    // film.
    DropOnGrid({card + "/a.tif"}, 1);
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());
    const auto drop = [&](const std::vector<std::string>& files) {
        test::DropOn(m_window, InGrid(300, 100), {FilesTransfer(files)});
    };
    // Now both are dropped, which looks like taking the whole card, and the film that stays behind
    // has to be named.
    drop({card + "/b.tif", card + "/a.tif"});
    WaitFor([&] { return !m_alerts.texts.empty(); });
    ASSERT_EQ(m_alerts.texts.size(), 1);
    EXPECT_TRUE(m_alerts.texts[0].ends_with("film.mp4")) << m_alerts.texts[0];
    test::UseRemovableVolumes({});
    // A dropped folder stands for all that is in it, also where it isn't on a card. The alert then
    // names the film and the folder "more".
    drop({card});
    WaitFor([&] { return m_alerts.texts.size() > 1; });
    EXPECT_NE(m_alerts.texts.back().find("film.mp4"), std::string::npos) << m_alerts.texts.back();
    EXPECT_NE(m_alerts.texts.back().find("more"), std::string::npos);
}

// They aren't taken for those of another card then.
TEST_F(AlbumTest, GetsAllPicturesOfACardThatAreTurnedMeanwhile) {
    constexpr size_t kFiles = 40;
    const std::string card = Folder() + "/card";
    fs::create_directory(card);
    std::vector<std::string> dropped;
    // Counts down from 39 to 0, because the test is of unsigned n before it is lowered. 0.jpg is
    // dropped last, while the overview shows it first.
    for (size_t n = kFiles; n-- > 0;) {
        dropped.push_back(card + "/" + std::to_string(n) + ".jpg");
        fs::copy(ResourceFolder() + "/images/sample.jpg", dropped.back());
        // Lengthens each JPEG to two million bytes so that copying takes a while. The picture
        // itself ends earlier and can still be read and turned.
        fs::resize_file(dropped.back(), 2'000'000);
    }
    test::UseRemovableVolumes({card + "/"});
    ReopenAt(card);
    WaitFor([] { return GetLightTableWindow()->Overview().MissingThumbnails().empty(); });
    test::DropOn(m_window, InGrid(300, 100), {FilesTransfer(dropped)});
    WaitFor([] { return GetLightTableWindow()->Grid().Count() == static_cast<int>(kFiles); });
    Click(kOverview, Cell(0));  // copied last
    // Changes the file on the card after it was listed for copying. The program made this change
    // itself, so the file still has to be copied, and without an alert.
    test::Click(Item(kRotateTool));
    WaitFor([&] { return StoredEntries(false) == kFiles; });
    test::UseRemovableVolumes({});
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>());
}

TEST_F(AlbumTest, PicturesOfACardStaySelectedWhenAllAreTurned) {
    const std::string card = Folder() + "/card";
    fs::create_directory(card);
    fs::copy(ResourceFolder() + "/images/sample.jpg", card + "/0.jpg");
    test::UseRemovableVolumes({card + "/"});
    ReopenAt(card);
    WaitFor([] { return GetLightTableWindow()->Overview().MissingThumbnails().empty(); });
    Click(kOverview, Cell(0));
    // With a single picture on the card this changes all of them at once, which is what another
    // card would look like. The window has to tell its own turn from that.
    test::Click(Item(kRotateTool));
    TheSessionView().PicturesSaved({card + "/0.jpg"});  // looks again
    EXPECT_EQ(GetLightTableWindow()->Overview().SelectedPaths(), std::vector{card + "/0.jpg"});
    test::UseRemovableVolumes({});
}

TEST_F(AlbumTest, GetsAllPicturesOfACardWhateverItIsCalledMeanwhile) {
    constexpr int kImport = 2;
    constexpr size_t kFiles = 40;
    fs::create_directories(Folder() + "/card/DCIM");
    for (size_t n = 0; n < kFiles; ++n) {
        test::WriteTiff(Folder() + "/card/DCIM/" + std::to_string(n) + ".tif",
                        test::TestPicture(1000, 700, 3, 8));
    }
    std::ofstream(Folder() + "/card/DCIM/film.mov") << std::string(1'000'000, 'x');
    test::UseRemovableVolumes({Folder() + "/card/"});
    test::AnswerMenu(kImport);
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    test::Click(Item(kCardTool));
    // The first file is there and most may still be missing, which is the moment for renaming the
    // album.
    WaitFor([&] { return !AlbumFiles().empty(); });
    NameAlbum(0, "Garden");
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    test::UseRemovableVolumes({});
    // AlbumFiles follows the current name, so the forty are looked for in "Garden", also those
    // that were copied while it had its old name.
    EXPECT_EQ(AlbumFiles().size(), kFiles);
    ASSERT_FALSE(m_alerts.texts.empty());
    EXPECT_TRUE(m_alerts.texts.back().ends_with("film.mov")) << m_alerts.texts.back();
}

// The card may come back.
TEST_F(AlbumTest, LeavesPicturesOfAbsentDisksWaiting) {
    DropOnGrid({Folder() + "/0.tif"}, 1);
    DestroyLightTable();
    LeaveWaiting({{.path = Folder() + "/card/5.tif"}});
    ShowLightTable();
    WaitFor([] { return GetLightTableWindow()->CanHide(); });  // nothing is being copied
    // The source can't be read now. The entry stays as it is, without an alert, and isn't given
    // up.
    EXPECT_EQ(StoredEntries(true), 1U);
    EXPECT_TRUE(m_alerts.texts.empty());
    // Nobody sees it, so nobody selects it, who might delete it then.
    m_window = FindLightTable();
    const AlbumGrid& grid = GetLightTableWindow()->Grid();
    const RECT cell = grid[grid.FindPath(Folder() + "/card/5.tif")].cellRect;
    constexpr int kHeader = 28;
    // Cells are measured without the header, so its 28 units are added to hit the middle of this
    // one.
    const POINT middle{(cell.left + cell.right) / 2,
                       (cell.top + cell.bottom) / 2 + kHeader * GetWindowScale(m_window)};
    Click(kAlbum, middle);
    EXPECT_FALSE(grid[grid.FindPath(Folder() + "/card/5.tif")].IsSelected());
    // Begun copies are kept by the name of the album and the path. The new name has to get into
    // that list too, or the picture wouldn't be fetched below.
    NameAlbum(0, "Garden");

    fs::create_directory(Folder() + "/card");
    fs::copy(Folder() + "/1.tif", Folder() + "/card/5.tif");
    // The next opening finds the source and makes the copy that was left, so both entries count as
    // copied.
    DestroyLightTable();
    ShowLightTable();
    WaitFor([&] { return StoredEntries(false) == 2; });
    EXPECT_EQ(AlbumFiles(), (std::vector<std::string>{"0.tif", "5.tif"}));
}

// A shared album may list private pictures, and who listed them would get them.
TEST_F(AlbumTest, CopiesNothingThatOnlyItsFileAsksFor) {
    DestroyLightTable();
    // The two entries look alike in the album's file. Only the second is also in the program's own
    // list, and that decides which one is copied.
    ListWaiting({{.path = Folder() + "/0.tif"}});
    LeaveWaiting({{.path = Folder() + "/1.tif"}});
    ShowLightTable();
    WaitFor([&] { return StoredEntries(false) == 1; });
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    EXPECT_EQ(AlbumFiles(), std::vector<std::string>{"1.tif"});
    EXPECT_EQ(StoredEntries(true), 1U);
    DestroyLightTable();
    // A finished copy leaves the list, and the entry that only the file asked for was never put
    // there.
    EXPECT_EQ(ReadBegunCopies(), BegunCopies());
}

// Who sees all pictures in the album deletes them on the card.
TEST_F(AlbumTest, TakesNoPicturesOfAnotherCardThatHaveTheirNames) {
    const std::string card = Folder() + "/card", path = card + "/5.tif", first = Folder() + "/1st";
    fs::create_directory(card);
    fs::copy(Folder() + "/1.tif", path);
    test::UseRemovableVolumes({card + "/"});
    AlbumEntry waiting;
    waiting.path = path;
    // Records what identifies the file on its card. The volume has to count as removable at this
    // moment, which is why it is set before and taken back after.
    waiting.cardFile = ListDropped({{.path = path}}).taken.at(0).cardFile;
    test::UseRemovableVolumes({});
    DestroyLightTable();
    LeaveWaiting({waiting});

    fs::rename(card, first);
    fs::create_directory(card);
    // A different card at the same path: the name is equal and the picture is one pixel wider, so
    // the file isn't the recorded one.
    test::WriteTiff(path, test::TestPicture(61, 40, 3, 8));
    ShowLightTable();
    WaitFor([] { return GetLightTableWindow()->CanHide(); });
    DestroyLightTable();
    EXPECT_TRUE(AlbumFiles().empty());
    // The entry goes on waiting, so the right picture can still come when its card returns.
    EXPECT_EQ(StoredEntries(true), 1U);

    fs::remove_all(card);
    fs::rename(first, card);
    ShowLightTable();
    WaitFor([&] { return StoredEntries(false) == 1; });
    // The two files have different sizes, so this tells that the copy was made of the recorded
    // picture.
    EXPECT_EQ(fs::file_size(AlbumFolder() + "5.tif"), fs::file_size(path));
}

TEST_F(AlbumTest, NamesPicturesThatHaveChangedOnTheirCardMeanwhile) {
    const std::string card = Folder() + "/card";
    fs::create_directory(card);
    test::UseRemovableVolumes({card + "/"});
    std::vector<AlbumEntry> waiting(2);
    for (AlbumEntry& entry : waiting) {
        entry.path = card + (&entry == waiting.data() ? "/5.tif" : "/6.tif");
        fs::copy(Folder() + "/1.tif", entry.path);
        entry.cardFile = ListDropped({{.path = entry.path}}).taken.at(0).cardFile;
    }
    DestroyLightTable();
    LeaveWaiting(waiting);
    // Changes the second file after it was recorded. The first still matches, so this is the same
    // card with a changed picture, which must be named and not silently left out.
    test::WriteTiff(waiting[1].path, test::TestPicture(61, 40, 3, 8));

    ShowLightTable();
    WaitFor([this] { return !m_alerts.texts.empty(); });
    EXPECT_NE(m_alerts.texts.back().find("6.tif"), std::string::npos);
    test::UseRemovableVolumes({});
    EXPECT_EQ(AlbumFiles(), std::vector<std::string>{"5.tif"});
}

TEST_F(AlbumTest, StopsAllItsWorkersWhenTheProgramQuits) {
    constexpr size_t kFileSize = 2'000'000;
    constexpr int kFiles = 30, kPreviewInOverview = 10562, kImport = 2;
    // The files are no real pictures. For copying just their length counts, and it shows at the
    // end whether one was cut off.
    const std::vector<uint8_t> content(kFileSize, 'x');
    std::vector<std::string> dropped;
    fs::create_directories(Folder() + "/card/DCIM");
    fs::create_directories(Folder() + "/further");
    for (int n = 0; n < kFiles; ++n) {
        const std::string name = std::to_string(n) + ".jpg";
        dropped.push_back(Folder() + "/further/" + name);
        ASSERT_TRUE(SaveFileAtomically(dropped.back(), content));
        ASSERT_TRUE(SaveFileAtomically(Folder() + "/card/DCIM/c" + name, content));
    }
    test::WriteTiff(Folder() + "/0large.tif", test::TestPicture(3000, 2000, 3, 8));
    test::DngFile dng;
    dng.sensor = test::SensorSamples(1600, 1200);
    for (const char* name : {"a.dng", "b.dng"}) {
        ASSERT_TRUE(SaveFileAtomically(AlbumFolder() + name, test::MakeDng(dng)));
    }
    TheSessionView().PicturesSaved({Folder() + "/0large.tif", AlbumFolder() + "a.dng"});

    // The button that converts the album's raw files comes once they are counted.
    const int scale = GetWindowScale(m_window);
    const POINT button{(2 + 12 + 9) * scale, (2 + 5 + 1) * scale};
    // The spot, at 23 and 8 units, has the colour of the empty pane until the button is drawn
    // there.
    WaitFor([&] { return test::PixelOf(Item(kAlbum), button) != GetSysColor(COLOR_WINDOW); });
    Click(kAlbum, button);
    // Something in the cache folder shows that the conversion has begun, so there is a worker to
    // be stopped.
    WaitFor([] { return !fs::is_empty(*CreateCacheFolder()); });
    Click(kOverview, Cell(1));
    test::AnswerMenu(kPreviewInOverview);
    test::Click(Item(kPreviewModeTool));
    test::Click(Item(kSearchTool));
    const auto windows = TopLevelWindows();
    // The search dialog isn't modal and is found among the top windows by its id. Its search then
    // runs beside the rest.
    test::Click(GetDlgItem(*std::ranges::find(windows, dialogs::search::kDialog, GetDialogId),
                           dialogs::search::kSearch));
    test::UseRemovableVolumes({Folder() + "/card/"});
    test::AnswerMenu(kImport);
    test::WhenModal([](HWND dialog) { test::Click(GetDlgItem(dialog, IDOK)); });
    test::Click(Item(kCardTool));
    EXPECT_EQ(test::DropOn(m_window, InGrid(300, 100), {FilesTransfer(dropped)}), DROPEFFECT_COPY);
    const auto isJpeg = [](const FolderEntry& file) { return file.name.ends_with(".jpg"); };
    // Waits for the first copied JPEG, so the end comes in the middle of copying and not before
    // it.
    WaitFor([&] { return std::ranges::any_of(ListFolder(AlbumFolder()), isJpeg); });
    DestroyLightTable();
    test::UseRemovableVolumes({});

    for (const FolderEntry& file : ListFolder(AlbumFolder())) {
        if (!isJpeg(file)) continue;
        // A file is there in full or not at all. One that was stopped halfway must not remain
        // under its final name, where it would pass for a picture.
        EXPECT_EQ(static_cast<size_t>(file.status.size), kFileSize) << file.name;
    }
}

// --- Looking closer -------------------------------------------------------------------------

TEST_F(LightTableTest, ShowsOnePictureLargeAndAlone) {
    constexpr int kPreviewInAlbum = 10563;
    test::AnswerMenu(kPreviewInAlbum);
    test::Click(Item(kPreviewModeTool));
    Click(kOverview, Cell(2));
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(0, 0, 255)));

    // Begins with the picture that is selected, the blue one. The left arrow goes to the green
    // one, and the pixels are checked in the view before it closes.
    test::WhenModal([](HWND view) {
        EXPECT_TRUE(ComesToShow(view, MiddleOf(view), RGB(0, 0, 255)));
        test::Key(view, VK_LEFT);
        EXPECT_TRUE(ComesToShow(view, MiddleOf(view), RGB(0, 255, 0)));
        test::Key(view, VK_ESCAPE);
    });
    test::Key(Item(kOverview), 'F', MK_CONTROL | MK_SHIFT);
    // The picture that was seen last is the selected one.
    EXPECT_EQ(GetLightTableWindow()->Overview().SelectedPaths(), std::vector{Folder() + "/1.tif"});
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(0, 255, 0)));
}

TEST_F(LightTableTest, GoesOnShowingAPictureLargeThatGetsAnotherName) {
    constexpr int kPreviewInAlbum = 10563, kMoveAndRename = 10534;
    test::AnswerMenu(kPreviewInAlbum);
    test::Click(Item(kPreviewModeTool));
    Click(kOverview, Cell(2));
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(0, 0, 255)));
    // The picture in the preview gets a new name under it. The selection must follow the file, and
    // the preview must not lose what it shows.
    test::WhenModal([](HWND dialog) {
        test::ClickItem(dialog, dialogs::move_and_rename::kExpert);
        test::TypeInto(dialog, dialogs::move_and_rename::kTemplate, "%nWharbour");
        test::ClickItem(dialog, IDOK);
    });
    test::AnswerMenu(kMoveAndRename);
    test::Click(Item(kOverview), Cell(2), VK_RBUTTON);
    EXPECT_EQ(GetLightTableWindow()->Overview().SelectedPaths(),
              std::vector{Folder() + "/harbour.tif"});
    EXPECT_TRUE(ComesToShow(Item(kPreviewPane), MiddleOf(Item(kPreviewPane)), RGB(0, 0, 255)));
}

TEST_F(LightTableTest, CopiesNoPicturesBesideThemselvesByMistake) {
    const auto onScreen = [](HWND item, POINT point) {
        ClientToScreen(item, &point);
        return point;
    };
    RECT tree;
    GetClientRect(Item(kFolderTree), &tree);
    POINT below{10, tree.bottom - 10};
    const POINT target = onScreen(Item(kFolderTree), below);
    MapWindowPoints(Item(kFolderTree), m_window, &below, 1);
    // Dropping the folder on the empty lower part of the tree makes it the root. The place below
    // the tree then means the same folder that the dragged picture lies in.
    test::DropOn(m_window, below, {FilesTransfer({Folder()})});
    test::Pump();
    ASSERT_EQ(GetNavigatorRootFolder(), Folder());
    const POINT from = onScreen(Item(kOverview), Cell(0));
    const auto drag = [&](std::vector<int> keys) {
        // The state at the release is made before the mouse button is added to the keys, so it
        // holds a modifier key at most. The states before it have the button down.
        const test::Input pressed{from, {VK_LBUTTON}}, up{target, keys};
        keys.push_back(VK_LBUTTON);
        const test::Input moved{target, keys};
        test::Script({pressed, pressed, pressed, pressed, moved, moved, up});
        test::Press(Item(kOverview), Cell(0));
        test::Script({});
        test::Release(Item(kOverview), Cell(0));
        test::Pump();
        return ListFolder(Folder()).size();
    };
    const size_t before = ListFolder(Folder()).size();
    // Without a key a drop into the picture's own folder does nothing. With Ctrl a copy is clearly
    // wanted, and one more file appears.
    EXPECT_EQ(drag({}), before);
    EXPECT_EQ(drag({VK_CONTROL}), before + 1);
}

TEST_F(LightTableTest, FindsPicturesBelowTheFolder) {
    namespace search = dialogs::search;
    // As it comes from a Mac.
    std::filesystem::rename(Folder() + "/more/other.tif", Folder() + "/more/Ku\u0308he.tif");
    test::Click(Item(kSearchTool));
    const auto windows = TopLevelWindows();
    const auto dialog = std::ranges::find(windows, search::kDialog, GetDialogId);
    ASSERT_NE(dialog, windows.end());
    const HWND list = GetDlgItem(*dialog, search::kFound);
    const auto count = [&] { return CountLines(*dialog, search::kFound); };
    // The typed name has one character for the ü, and the file's name has a u followed by a
    // separate mark. The search has to treat both spellings as equal.
    SetDlgItemText(*dialog, search::kName, "Küh");
    test::Click(GetDlgItem(*dialog, search::kSearch));
    ASSERT_TRUE(test::PumpUntil([&] { return count() != 0; }));
    ASSERT_EQ(count(), 1);
    // Found pictures can be dragged to the album.
    POINT from{5, 5};
    ClientToScreen(list, &from);
    const test::Input pressed{from, {VK_LBUTTON}};
    // The button stays down at one point for four looks and is then 50 pixels away, which turns
    // the press into a drag.
    test::Script({pressed, pressed, pressed, pressed, {{from.x + 50, from.y}, {VK_LBUTTON}}});
    // The drag ends without a target. Only the data that it carried is of interest, and that is
    // read below.
    test::AnswerDrag(DROPEFFECT_NONE);
    test::Press(list, {5, 5});
    ASSERT_FALSE(test::LastDrag().empty());
    const auto dragged = ReadPictureList(test::LastDrag()[0].bytes);
    ASSERT_TRUE(dragged && dragged->size() == 1);
    EXPECT_EQ(dragged->front().path, Folder() + "/more/Ku\u0308he.tif");

    test::Script({{from}});                               // the button is up again
    WritableCurrentImage().path = dragged->front().path;  // only the main window could read it
    test::DoubleClick(list, {5, 5});
    // Opening a found picture leads to the main window, which takes the place of the light table.
    EXPECT_TRUE(test::PumpUntil([&] { return !IsWindowVisible(m_window); }));
}

// --- Windows --------------------------------------------------------------------------------

TEST_F(LightTableTest, StandsInPlaceOfTheOtherWindows) {
    CloseLightTable();
    const HWND other = CreateDialogParam(
        test::AddTemplate("dialog 90901 \"Other\"\n  text 1 \"x\"\n"), nullptr, nullptr);
    // Registers the dialog as one of the program's windows. Only those are hidden for the light
    // table and shown again when it closes.
    AddOwnWindow(other);
    ShowWindow(other, SW_SHOW);
    ToggleLightTable();
    EXPECT_TRUE(IsLightTableVisible());
    EXPECT_FALSE(IsWindowVisible(other));
    test::Key(Item(kOverview), 'W', MK_CONTROL);
    EXPECT_FALSE(IsLightTableVisible());
    EXPECT_TRUE(IsWindowVisible(other));
    DestroyWindow(other);
}

// Who finds another album after a crash takes the pictures for lost.
TEST_F(LightTableTest, StoresWhatItShowedAsSoonAsItIsLeft) {
    CloseLightTable();
    // Read while the window is only closed and not destroyed. What is stored by then would survive
    // if the program ended badly.
    const auto stored = ReadLightTableLayout();
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->overviewFolder, Folder());
    EXPECT_EQ(stored->albumName, GetCurrentAlbumName());
}

TEST_F(LightTableTest, KeysAndClicksSelect) {
    const auto isInfoAvailable = [&] { return IsWindowEnabled(Item(kPictureInfoTool)); };
    EXPECT_FALSE(isInfoAvailable());
    Click(kOverview, Cell(0));
    EXPECT_TRUE(isInfoAvailable());
    // Beside all pictures.
    Click(kOverview, {Cell(0).x, Cell(0).y + 200 * GetWindowScale(m_window)});
    EXPECT_FALSE(isInfoAvailable());
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    EXPECT_TRUE(isInfoAvailable());
}

// The list marks whichever preset the window looks like.
TEST_F(LightTableTest, NamesThePresetThatItDeletes) {
    test::ClickTab(m_window, kSideTabs, 2);
    test::WhenModal([](HWND dialog) {
        SetDlgItemText(dialog, dialogs::name::kName, "Evening");
        test::ClickItem(dialog, IDOK);
    });
    test::Click(Item(kSavePreset));
    test::Click(Item(kDeletePreset));
    ASSERT_EQ(m_alerts.texts.size(), 1U);
    // The new preset has the looks of the present window, as other presets may have too. The
    // question must name the one that was saved and marked.
    EXPECT_NE(m_alerts.texts.front().find("Evening"), std::string::npos);
}

// A folder of thousands takes a while.
TEST_F(LightTableTest, SelectsAllPicturesBeforeTheyAreRead) {
    const OverviewPane& overview = GetLightTableWindow()->Overview();
    std::vector<std::string> sound{Folder() + "/0.tif", Folder() + "/1.tif", Folder() + "/2.tif"};
    // The numbers 10 to 59 give names from 310.tif to 359.tif. They come after 2.tif and before
    // "damaged.tif", so the list is in the order of the overview.
    for (int n = 10; n < 60; ++n) {
        sound.push_back(Folder() + "/3" + std::to_string(n) + ".tif");
        test::WriteTiff(sound.back(), test::TestPicture(60, 40, 3, 8));
    }
    ASSERT_TRUE(SaveFileAtomically(Folder() + "/damaged.tif", "no picture"));
    TheSessionView().PicturesSaved(sound);
    // Comes before the fifty new files can have been read, so it also selects the damaged one.
    // That one must drop out when its reading fails, and the rest must stay.
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    EXPECT_TRUE(test::PumpUntil([&] { return overview.MissingThumbnails().empty(); }));
    EXPECT_EQ(overview.SelectedPaths(), sound);
}

// It may be a damaged one, of which something can still be saved.
TEST_F(LightTableTest, DeletesNoSelectedPictureThatNobodyHasSeen) {
    constexpr int kDeleteSelected = 10524;
    WritableCurrentImage() = {};  // an open picture can't be deleted
    fs::create_directory(m_home.Folder().File("trash"));
    test::UseTrash(m_home.Folder().File("trash"));
    std::vector<std::string> damaged;
    for (int n = 10; n < 60; ++n) {
        damaged.push_back(Folder() + "/3" + std::to_string(n) + ".tif");
        ASSERT_TRUE(SaveFileAtomically(damaged.back(), "no picture"));
    }
    TheSessionView().PicturesSaved(damaged);
    // Selects files that haven't been shown yet and deletes at once. The pictures with thumbnails
    // go, and the fifty that were never seen have to remain on the disk.
    test::Key(Item(kOverview), 'A', MK_CONTROL);
    test::AnswerMenu(kDeleteSelected);
    test::AnswerAlert(IDYES);
    test::Click(Item(kOverview), Cell(0), VK_RBUTTON);
    EXPECT_FALSE(fs::exists(Folder() + "/0.tif"));
    for (const std::string& path : damaged) EXPECT_TRUE(fs::exists(path)) << path;
}

}  // namespace
}  // namespace qm
