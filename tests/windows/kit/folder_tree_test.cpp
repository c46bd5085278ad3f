/*
 * Drives a folder tree in a real dialog over real files in a temporary folder. TreeDialog hosts
 * the tree and its pane, turns row numbers into mouse places and writes the rows as one line of
 * text, which most checks compare. FolderTreeTest makes the files and opens the preference file
 * the tree keeps its favourites in. Mouse, keys, drags, trash and removable disks are played by
 * the test namespace; such settings have to be made before the call that uses them and are shared
 * by the whole program.
 */
#include "windows/kit/panes/folder_tree.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/settings/session_stores.h"
#include "platform/base/volumes.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "platform/test_waiting.h"
#include "platform/transfer.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/temp_folder.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/panes/folder_tree_pane.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// The same numbers stand as digits in kTemplate below and have to be changed together with it.
constexpr int kTree = 1354, kBar = 1379, kCombo = 1384;
constexpr const char* kTemplate = R"(
dialog 90191 "Folders" resizable
  combo 1384 w=300 ownerdraw
  row
    picture 1354 300x244 grow
    scroll 1379 vertical h=244
)";

// Hosts one tree the way a window of the program would: it passes on the choice in the box,
// scrolling and the drawing of the box's entries. The tests otherwise talk to the tree directly
// through the public pointers, which are set from the end of the constructor until the destructor.
class TreeDialog : public DialogPanelBase {
 public:
    explicit TreeDialog(bool foldersOnly = false)
        : DialogPanelBase(nullptr, test::AddTemplate(kTemplate)), m_foldersOnly(foldersOnly) {
        // Opening leads to OnInitDialog, which creates pane and tree from m_foldersOnly. That has
        // to happen in this body, when the member is set and the override of this class can be
        // reached.
        Open();
        test::Pump();
    }
    ~TreeDialog() override {
        // The pane holds a plain pointer to the tree and has to let go of it before the tree is
        // destroyed.
        pane->ShowTree(nullptr);
        tree = nullptr;
        pane = nullptr;
    }

    // Names with a blank for each level and "*" when open, selected ones in brackets.
    std::string Show() const {
        std::string text;
        const FolderRows& rows = tree->Rows();
        for (int row = 0; row < rows.Count(); ++row) {
            // The star belongs to the name and so comes inside the brackets, as in "[a*]". A
            // separator has no name and shows as an empty piece between two bars.
            const std::string name = rows[row].name + (rows[row].isExpanded ? "*" : "");
            text += std::string(static_cast<size_t>(rows[row].level), ' ') +
                    (rows.IsSelected(row) ? "[" + name + "]" : name) + "|";
        }
        return text;
    }
    // In the middle of a row's icon, or of the sign that opens it.
    POINT Icon(int row) const {
        // The sums follow the layout: margin 2, then 5, the indent, and 8 to the middle of the
        // icon. At level 0 this is 36, behind the sign at 15. A list of folders only has no such
        // indent, and both places coincide at 15 there.
        const int indent = m_foldersOnly ? 0 : 8 * tree->Rows()[row].level + 21;
        return At(2 + 5 + indent + 8, row);
    }
    POINT Glyph(int row) const { return At(2 + 5 + 8 * tree->Rows()[row].level + 8, row); }
    // Rows are 20 high below a margin of 2, so the middle of row 3 is at 2 + 60 + 10 = 72, times
    // the scale of the window.
    POINT At(int x, int row) const { return {x * Scale(), (2 + 20 * row + 10) * Scale()}; }
    int Scale() const { return GetWindowScale(m_window); }
    HWND Item() const { return GetDlgItem(m_window, kTree); }
    // OnLButtonDown, GetPathAt and the drop methods of the tree count from the corner of the
    // dialog, while test::Click counts from that of the item.
    POINT InWindow(POINT point) const {
        MapWindowPoints(Item(), m_window, &point, 1);
        return point;
    }
    // With these keys, and without a drag: the button is up at the next look.
    void Click(POINT point, std::vector<int> keys = {}, bool twice = false) {
        POINT onScreen = point;
        ClientToScreen(Item(), &onScreen);
        // The one step holds the place and the keys but no VK_LBUTTON, so the tree sees the button
        // released and starts no drag.
        test::Script({{onScreen, std::move(keys)}});
        twice ? test::DoubleClick(Item(), point) : test::Click(Item(), point);
        test::Script({});
    }
    void DoubleClick(int row) { Click(Icon(row), {}, true); }
    void Key(int key, std::vector<int> keys = {}) {
        // The tree asks for Shift and Ctrl while it handles the key, so they are down before the
        // call and up after it, or the next key would count as pressed with them.
        test::KeysDown(std::move(keys));
        tree->OnKeyDown(key);
        test::KeysDown({});
    }

    std::unique_ptr<FolderTreePane> pane;
    std::unique_ptr<FolderTreeView> tree;

 private:
    bool OnInitDialog() override {
        pane = std::make_unique<FolderTreePane>(m_window, kTree);
        tree = std::make_unique<FolderTreeView>(FolderTreePlace{.parent = m_window,
                                                                .item = kTree,
                                                                .scrollBar = kBar,
                                                                .combo = m_foldersOnly ? 0 : kCombo,
                                                                .margins = {2, 2, 2, 2},
                                                                .foldersOnly = m_foldersOnly});
        // Until the pane shows a tree, that tree leaves the scroll bar alone.
        pane->ShowTree(tree.get());
        return true;
    }
    bool OnCommand(int control, int notification) override {
        // Returning false leaves other controls, and other notifications of the box, to the base
        // class.
        if (control != kCombo || notification != CBN_SELCHANGE) return false;
        tree->OnComboSelect();
        return true;
    }
    bool OnScroll(int control, int code) override {
        return pane->HandleScrollMessage(code, GetDlgItem(m_window, control));
    }
    bool OnMeasureItem(MEASUREITEMSTRUCT& item) override { return MeasureIconListItem(&item); }
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override { return DrawIconListItem(item); }

    bool m_foldersOnly;
};

class FolderTreeTest : public testing::Test {
 protected:
    void SetUp() override {
        ASSERT_TRUE(gPreferenceFile.Open(m_store.File("store")));
        // The names are chosen for their trouble: one folder name begins like another, one has an
        // ampersand, one is UTF-8 outside ASCII, and e.txt is no picture and must not be listed.
        for (const char* name : {"a/1.jpg", "a/2.jpg", "a&b/3.jpg", "c.jpg", "d.jpg", "e.txt",
                                 "\xE6\x97\xA5\xE6\x9C\xAC/4.jpg"}) {
            Write(name);
        }
    }
    void TearDown() override { gPreferenceFile.Close(); }
    void Write(const std::string& name) const {
        // The parent folders are made on the way, so a name such as "a/deep/5.jpg" is enough to
        // create a whole branch.
        fs::create_directories(fs::path(m_temp.File(name)).parent_path());
        std::ofstream(m_temp.File(name)) << name;
    }
    void Fill(TreeDialog& dialog) const {
        dialog.tree->SetRootPath(m_temp.Path());
        dialog.tree->SetCurrentFolderPath(m_temp.Path());
        // The two paths say what to show, and Rebuild reads it. Calling Fill again leads a dialog
        // back to the temporary folder.
        dialog.tree->Rebuild();
        test::Pump();
    }

    test::TempFolder m_store, m_temp;
};

TEST_F(FolderTreeTest, OpensAndClosesFoldersAtTheirSign) {
    TreeDialog dialog;
    Fill(dialog);
    // Folders and pictures are sorted together by name, not folders first; the name outside ASCII
    // comes last.
    ASSERT_EQ(dialog.Show(), "a|a&b|c.jpg|d.jpg|\xE6\x97\xA5\xE6\x9C\xAC|");
    test::Click(dialog.Item(), dialog.Glyph(0));
    EXPECT_EQ(dialog.Show(), "a*| 1.jpg| 2.jpg|a&b|c.jpg|d.jpg|\xE6\x97\xA5\xE6\x9C\xAC|");
    test::Click(dialog.Item(), dialog.Glyph(0));
    EXPECT_EQ(dialog.Show(), "a|a&b|c.jpg|d.jpg|\xE6\x97\xA5\xE6\x9C\xAC|");
}

TEST_F(FolderTreeTest, ShowsWhatOtherProgramsBringAndTakeAway) {
    TreeDialog dialog;
    Fill(dialog);
    dialog.tree->ToggleExpand(0);
    // News about files comes some time after the change, so FollowFolders is called again and
    // again until the rows fit or PumpUntil gives up.
    const auto comesToShow = [&](const std::string& rows) {
        return test::PumpUntil([&] {
            dialog.tree->FollowFolders();
            return dialog.Show().starts_with(rows);
        });
    };
    fs::remove(m_temp.File("a/1.jpg"));
    EXPECT_TRUE(comesToShow("a*| 2.jpg|a&b|c.jpg|")) << dialog.Show();
    // In the middle of a selection.
    dialog.Click(dialog.Icon(2));
    // Selects a&b and c.jpg, rows 2 and 3. The new b.jpg then slips in between them without being
    // selected, and c.jpg keeps its selection in row 4.
    dialog.Key(VK_DOWN, {VK_SHIFT});
    Write("b.jpg");
    EXPECT_TRUE(comesToShow("a*| 2.jpg|[a&b]|b.jpg|[c.jpg]|")) << dialog.Show();
    // Shift+Up takes c.jpg out again. It must not select b.jpg instead, though that row now lies
    // next to the end that moved.
    dialog.Key(VK_UP, {VK_SHIFT});
    EXPECT_TRUE(dialog.Show().starts_with("a*| 2.jpg|[a&b]|b.jpg|c.jpg|")) << dialog.Show();
}

TEST_F(FolderTreeTest, PlainListsCanOpenDownToALevel) {
    TreeDialog dialog(true);
    // Without a limit above the folders a plain list would have nothing to open; one level down
    // the pictures appear, though none is listed at the top.
    dialog.tree->SetDepthLimit(1);
    Fill(dialog);
    const std::string before = dialog.Show();
    EXPECT_EQ(before.find(".jpg"), std::string::npos);
    dialog.Click(dialog.Glyph(0));
    EXPECT_EQ(dialog.Show().substr(0, 17), "a*| 1.jpg| 2.jpg|");
    EXPECT_EQ(dialog.tree->GetPathAt(dialog.InWindow(dialog.Glyph(2))), m_temp.File("a/2.jpg"));
    // Five rows are left after opening a, its two pictures and the other two folders, so row 9 is
    // empty and has no path.
    EXPECT_FALSE(dialog.tree->GetPathAt(dialog.InWindow(dialog.At(10, 9))));
}

TEST_F(FolderTreeTest, SelectsWithMouseShiftAndCtrl) {
    TreeDialog dialog;
    Fill(dialog);
    std::vector<std::string> told;
    dialog.tree->SetCallbacks(
        {.folderChanged = [&](const std::string& path) { told.push_back(path); },
         .fileClicked = [&](const std::string& path) { told.push_back(path); },
         .nothingSelected = [&] { told.push_back("none"); }});
    dialog.Click(dialog.Icon(1));
    EXPECT_TRUE(dialog.Show().starts_with("a|[a&b]|c.jpg|"));
    // Shift selects from the row of the last plain click, 1, up to row 3; Ctrl below then takes
    // out just row 2.
    dialog.Click(dialog.Icon(3), {VK_SHIFT});
    EXPECT_TRUE(dialog.Show().starts_with("a|[a&b]|[c.jpg]|[d.jpg]|"));
    dialog.Click(dialog.Icon(2), {VK_CONTROL});
    EXPECT_TRUE(dialog.Show().starts_with("a|[a&b]|c.jpg|[d.jpg]|"));
    dialog.Click(dialog.Icon(3));
    EXPECT_TRUE(dialog.Show().starts_with("a|a&b|c.jpg|[d.jpg]|"));
    dialog.Click(dialog.At(290, 8));  // below the rows
    EXPECT_EQ(dialog.Show().find('['), std::string::npos);
    // Five clicks give three calls: those with Shift and Ctrl change the selection without telling
    // anyone, and the click below the rows tells that nothing is selected.
    EXPECT_EQ(told, (std::vector<std::string>{m_temp.File("a&b"), m_temp.File("d.jpg"), "none"}));
}

TEST_F(FolderTreeTest, WhatIsLitInAChoiceIsWhatWasChosen) {
    TreeDialog dialog;
    Fill(dialog);
    std::vector<std::string> told;
    dialog.tree->SetChoosesOne(true);
    dialog.tree->SetCallbacks(
        {.fileClicked = [&](const std::string& path) { told.push_back(path); },
         .folderClicked = [&] { told.push_back("folder"); },
         .nothingSelected = [&] { told.push_back("none"); }});
    dialog.Click(dialog.Icon(2));
    // The arrow must not move the light here, since no callback would tell of the new row and the
    // screen would show something that was not chosen.
    dialog.Key(VK_DOWN);
    EXPECT_TRUE(dialog.Show().starts_with("a|a&b|[c.jpg]|d.jpg|"));
    dialog.Click(dialog.Icon(3), {VK_CONTROL});
    EXPECT_TRUE(dialog.Show().starts_with("a|a&b|c.jpg|[d.jpg]|"));
    // A double click on a folder tells of it once and does not make it the root.
    dialog.DoubleClick(0);
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.Path());
    dialog.Click(dialog.At(290, 8));  // below the rows
    EXPECT_EQ(dialog.Show().find('['), std::string::npos);
    EXPECT_EQ(told, (std::vector<std::string>{m_temp.File("c.jpg"), m_temp.File("d.jpg"), "folder",
                                              "none"}));
}

TEST_F(FolderTreeTest, HiddenTreeLeavesTheScrollBarAlone) {
    TreeDialog dialog;
    Fill(dialog);
    // Shares the picture and the scroll bar with the tree of the dialog, but the pane does not
    // show it yet.
    FolderTreeView hidden({.parent = dialog.Window(), .item = kTree, .scrollBar = kBar});
    for (int i = 0; i < 30; ++i) Write("many/" + std::to_string(i) + ".jpg");
    hidden.SetRootPath(m_temp.File("many"));
    const auto length = [&] {
        SCROLLINFO info;
        GetScrollInfo(GetDlgItem(dialog.Window(), kBar), &info);
        return info.nMax;
    };
    const int shown = length();
    hidden.Rebuild();
    EXPECT_EQ(length(), shown);
    dialog.pane->ShowTree(&hidden);
    const int other = length();
    // Thirty rows of 20 need 600, far more than the 244 of the picture, so the range has to grow
    // once this tree is shown.
    EXPECT_GT(other, shown);
    dialog.tree->SetRootPath(m_temp.File("a"));
    dialog.tree->Rebuild();
    EXPECT_EQ(length(), other);
    dialog.pane->ShowTree(dialog.tree.get());
    // The root is now a with two rows, yet the length is that of the five rows before, as both fit
    // into the picture.
    EXPECT_EQ(length(), shown);
}

TEST_F(FolderTreeTest, SelectsWithARubberBand) {
    TreeDialog dialog;
    Fill(dialog);
    // The band starts at the right end of row 1, away from icon and name, where pressing the
    // button does not pick up a file, and ends in row 3.
    POINT from = dialog.At(290, 1), to = dialog.At(20, 3);
    ClientToScreen(dialog.Item(), &from);
    ClientToScreen(dialog.Item(), &to);
    // Each step is what one look at the mouse finds: pressed, still there, moved, and released.
    // OnLButtonDown follows the mouse until the release, so the selection is ready when it
    // returns.
    test::Script({{from, {VK_LBUTTON}}, {from, {VK_LBUTTON}}, {to, {VK_LBUTTON}}, {to, {}}});
    dialog.tree->OnLButtonDown(dialog.InWindow(dialog.At(290, 1)), false);
    EXPECT_TRUE(dialog.Show().starts_with("a|[a&b]|[c.jpg]|[d.jpg]|\xE6"));
}

TEST_F(FolderTreeTest, MovesWithTheArrows) {
    TreeDialog dialog;
    Fill(dialog);
    const auto starts = [&](const char* rows) { return dialog.Show().starts_with(rows); };
    // With nothing selected the first Down takes row 0.
    dialog.Key(VK_DOWN);
    EXPECT_TRUE(starts("[a]|a&b|"));
    dialog.Key(VK_RIGHT);
    dialog.Key(VK_DOWN);
    // The range starts at 1.jpg, where the last plain Down went, and its other end moves on to
    // a&b.
    dialog.Key(VK_DOWN, {VK_SHIFT});
    dialog.Key(VK_DOWN, {VK_SHIFT});
    EXPECT_TRUE(starts("a*| [1.jpg]| [2.jpg]|[a&b]|c.jpg"));
    dialog.Key(VK_UP, {VK_SHIFT});  // back
    EXPECT_TRUE(starts("a*| [1.jpg]| [2.jpg]|a&b|c.jpg"));
    // The first step drops 2.jpg, the second passes the start of the range at 1.jpg and takes in
    // the folder above it.
    dialog.Key(VK_UP, {VK_SHIFT});
    dialog.Key(VK_UP, {VK_SHIFT});
    EXPECT_TRUE(starts("[a*]| [1.jpg]| 2.jpg|"));
    dialog.Key(VK_DOWN, {VK_SHIFT});  // the upper end moves
    EXPECT_TRUE(starts("a*| [1.jpg]| 2.jpg|"));
    // Left goes from a picture to the folder around it, and once more closes that folder.
    dialog.Key(VK_LEFT);
    EXPECT_TRUE(starts("[a*]| 1.jpg|"));
    dialog.Key(VK_LEFT);
    EXPECT_TRUE(starts("[a]|a&b|"));
}

TEST_F(FolderTreeTest, KeepsTheSelectedRowInView) {
    for (int i = 0; i < 100; ++i) Write("n" + std::to_string(i) + ".jpg");
    TreeDialog dialog;
    Fill(dialog);
    dialog.Key(VK_DOWN);
    for (int i = 0; i < 50; ++i) dialog.Key(VK_DOWN);
    const int row = dialog.tree->Rows().Selected().front();
    // The first Down chose row 0, so fifty more lead to row 50.
    EXPECT_EQ(row, 50);
    SCROLLINFO info;
    GetScrollInfo(GetDlgItem(dialog.Window(), kBar), &info);
    const int top = row * 20 * dialog.Scale() - info.nPos;
    // The picture is 244 high with margins of 2, which leaves 240; a row of 20 is wholly in view
    // while its top is at most 220.
    EXPECT_TRUE(top >= 0 && top <= 220 * dialog.Scale()) << top;
    test::Pump();
    // 48 is to the right of the icon, whose middle is at 36, so this pixel belongs to the lit
    // name.
    EXPECT_EQ(test::PixelOf(dialog.Item(), {48 * dialog.Scale(), top + 5 * dialog.Scale()}),
              GetSysColor(COLOR_HIGHLIGHT));
}

TEST_F(FolderTreeTest, DoubleClickOpensAFolderAndTheBoxLeadsBack) {
    TreeDialog dialog;
    Fill(dialog);
    dialog.DoubleClick(0);
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.File("a"));
    EXPECT_EQ(dialog.tree->GetCurrentFolderPath(), m_temp.File("a"));
    EXPECT_EQ(dialog.Show(), "1.jpg|2.jpg|");
    const int root = ComboGetSelection(dialog.Window(), kCombo);
    EXPECT_EQ(ComboGetItemText(dialog.Window(), kCombo, root), "a");
    // The entries above the root are the folders around it, from "/" at entry 1 down to the parent
    // just before the root.
    ComboSelect(dialog.Window(), kCombo, root - 1);
    dialog.tree->OnComboSelect();
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.Path());
    ComboSelect(dialog.Window(), kCombo, 1);
    dialog.tree->OnComboSelect();
    EXPECT_EQ(dialog.tree->GetRootPath(), "/");
}

TEST_F(FolderTreeTest, TheBoxLeadsBackFromAFolderInside) {
    TreeDialog dialog;
    Fill(dialog);
    dialog.tree->ChooseFolderPath(m_temp.File("a"));
    // The selection of the box is still the root, and choosing it again has to lead out of the
    // folder inside.
    dialog.tree->OnComboSelect();
    EXPECT_EQ(dialog.tree->GetCurrentFolderPath(), m_temp.Path());
}

TEST_F(FolderTreeTest, TheBoxLeadsToDisksThatArePluggedInAndHomeAgain) {
    const test::DataHome home;
    TreeDialog dialog;
    Fill(dialog);
    test::UseRemovableVolumes({m_temp.File("a") + "/", m_temp.File("a&b") + "/"});
    // The box is filled anew because the disks were plugged in after the tree had been set up.
    dialog.tree->FillCombo();
    const auto choose = [&](int behindRoot, const std::string& folder) {
        const int entry = ComboGetSelection(dialog.Window(), kCombo) + behindRoot;
        EXPECT_EQ(ComboGetItemText(dialog.Window(), kCombo, entry), ExtractPathFileName(folder));
        ComboSelect(dialog.Window(), kCombo, entry);
        dialog.tree->OnComboSelect();
        EXPECT_EQ(dialog.tree->GetRootPath(), folder);
    };
    // Counted from the root's entry: the pictures folder is 6 behind it and the two disks follow
    // at 7 and 8. The count holds for the second choice too, as the box then has its selection at
    // the new root.
    constexpr int kFirstPlace = 6;
    choose(kFirstPlace + 2, m_temp.File("a&b"));
    choose(kFirstPlace, NormalizePath(GetPicturesFolder().value()));
    test::UseRemovableVolumes({});
}

TEST_F(FolderTreeTest, KeepsFavourites) {
    const auto choose = [](TreeDialog& dialog, int behindRoot) {
        ComboSelect(dialog.Window(), kCombo,
                    ComboGetSelection(dialog.Window(), kCombo) + behindRoot);
        dialog.tree->OnComboSelect();
    };
    {
        TreeDialog dialog;
        Fill(dialog);
        // The third entry behind the root adds the current folder to the favourites. For the root
        // itself it does nothing, and the five rows stay.
        choose(dialog, 3);  // the current folder is the root: grey
        EXPECT_EQ(dialog.tree->Rows().Count(), 5);
        dialog.tree->SetCurrentFolderPath(m_temp.File("a&b"));
        choose(dialog, 3);
        EXPECT_EQ(dialog.tree->Rows().Count(), 7);  // with a separator
    }
    gPreferenceFile.Close();  // the program ends and starts again
    // The first dialog is gone by now, so the favourite has to come back from the stored file.
    ASSERT_TRUE(gPreferenceFile.Open(m_store.File("store")));
    TreeDialog dialog;
    Fill(dialog);
    ASSERT_EQ(dialog.tree->Rows().Count(), 7);
    // Row 5 is the separator, and the favourite follows it.
    EXPECT_EQ(dialog.tree->Rows()[6].path, m_temp.File("a&b"));
    dialog.DoubleClick(6);
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.File("a&b"));
    EXPECT_TRUE(dialog.Show().starts_with("3.jpg||"));
    choose(dialog, 1);  // a separator changes nothing
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.File("a&b"));

    Fill(dialog);
    fs::rename(m_temp.File("a&b"), m_temp.File("renamed"));
    // The row still has the old path, which no longer exists. The tree stays with the parent and
    // reads it anew, so the folder turns up under its new name.
    dialog.DoubleClick(6);
    EXPECT_EQ(dialog.tree->GetRootPath(), m_temp.Path()) << "where its folder is still to be found";
    EXPECT_TRUE(dialog.Show().find("renamed") != std::string::npos);
}

TEST_F(FolderTreeTest, DragsPicturesWithWholePaths) {
    // The path has more than 400 characters, beyond the 260 of MAX_PATH, while each single name
    // stays within the 255 that file systems commonly allow.
    const std::string longName =
        "a/" + std::string(200, 'x') + "/" + std::string(200, 'y') + ".jpg";
    Write(longName);
    TreeDialog dialog;
    dialog.tree->SetRootPath(fs::path(m_temp.File(longName)).parent_path());
    dialog.tree->Rebuild();
    test::Pump();
    POINT from = dialog.Icon(0);
    ClientToScreen(dialog.Item(), &from);
    const POINT to{from.x + 200, from.y};
    // The mouse moves 200 to the side with the button down, which makes a drag of it; AnswerDrag
    // then decides how the drag ends.
    test::Script({{from, {VK_LBUTTON}}, {from, {VK_LBUTTON}}, {to, {VK_LBUTTON}}});
    test::AnswerDrag(DROPEFFECT_COPY);
    dialog.tree->OnLButtonDown(dialog.InWindow(dialog.Icon(0)), false);
    ASSERT_EQ(test::LastDrag().size(), 1);
    EXPECT_EQ(test::LastDrag()[0].name, kPictureListFormat);
    const auto list = ReadPictureList(test::LastDrag()[0].bytes);
    ASSERT_TRUE(list && list->size() == 1);
    EXPECT_EQ(list->front().path, m_temp.File(longName));
}

TEST_F(FolderTreeTest, TakesDroppedFilesIntoTheFolderUnderThem) {
    const test::TempFolder other;
    std::ofstream(other.File("new.jpg")) << "new";
    TreeDialog dialog;
    Fill(dialog);
    const test::AlertList alerts;
    const POINT onFolder = dialog.InWindow(dialog.Icon(1));
    ASSERT_TRUE(dialog.tree->DropTargetAt(onFolder));
    EXPECT_EQ(dialog.tree->DropTargetAt(onFolder)->folder, m_temp.File("a&b"));
    // Opening the folder lets the new picture be seen among the rows. Row 1 does not move by this,
    // so onFolder still points at it.
    dialog.tree->ToggleExpand(1);
    // One of the two files does not exist. The other is moved all the same, the result is true,
    // and a single alert names the missing one.
    EXPECT_TRUE(
        dialog.tree->DropFiles({other.File("new.jpg"), other.File("gone.jpg")}, onFolder, true));
    EXPECT_TRUE(dialog.Show().starts_with("a|a&b*| 3.jpg| new.jpg|"));
    EXPECT_FALSE(fs::exists(other.File("new.jpg")));
    ASSERT_EQ(alerts.texts.size(), 1);
    EXPECT_NE(alerts.texts[0].find("gone.jpg"), std::string::npos);
    EXPECT_FALSE(dialog.tree->DropFiles({}, {-5, -5}, true));
}

TEST_F(FolderTreeTest, RenamesFolders) {
    fs::create_directory(m_temp.File("locked"));
    Write("a/deep/5.jpg");
    struct Case {
        const char* from;
        const char* to;
        bool isDone;
    };
    // The order matters: the refused names leave a as it is, and "z z" comes last of its cases
    // because a is gone afterwards. "A&B" clashes with a&b although the case differs, c.jpg with a
    // file, and "../x" would lead out of the folder.
    const Case cases[] = {{"a", "a", true},        {"a", "a&b", false},   {"a", "A&B", false},
                          {"a", "../x", false},    {"a", "..", false},    {"a", "", false},
                          {"a", ".hidden", false}, {"a", "c.jpg", false}, {"a", "z z", true},
                          {"link", "link2", true}, {"gone", "new", false}};
    fs::create_directory_symlink(m_temp.File("a&b"), m_temp.File("link"));
    fs::create_directory(m_temp.File("gone"));
    TreeDialog dialog;
    Fill(dialog);
    // Removed after the tree was filled, so the tree may still list a folder that can no longer be
    // renamed.
    fs::remove(m_temp.File("gone"));
    dialog.tree->ToggleExpand(0);
    dialog.tree->ToggleExpand(dialog.tree->Rows().FindPath(m_temp.File("a/deep")));
    for (const Case& c : cases) {
        const test::AlertList alerts;
        // A rename sorts the rows anew, so the row is looked up for each case.
        const int row = dialog.tree->Rows().FindPath(m_temp.File(c.from));
        if (std::string(c.from) == "gone" && row < 0) continue;  // a reload has found it out
        EXPECT_EQ(dialog.tree->RenameFolder(row, c.to), c.isDone) << c.to;
        EXPECT_EQ(alerts.texts.size(), c.isDone ? 0 : 1) << c.to;
    }
    EXPECT_TRUE(fs::exists(m_temp.File("z z/deep/5.jpg")));
    // The link itself gets the new name; the folder it points to keeps its own.
    EXPECT_TRUE(fs::is_symlink(m_temp.File("link2")));
    // The renamed folder has moved to its place in the order, and both it and deep inside it are
    // still open.
    EXPECT_EQ(dialog.Show(),
              "a&b|c.jpg|d.jpg|link2|locked|z z*| 1.jpg| 2.jpg| deep*|  5.jpg|"
              "\xE6\x97\xA5\xE6\x9C\xAC|");
    const int picture = dialog.tree->Rows().FindPath(m_temp.File("z z/deep/5.jpg"));
    EXPECT_GE(picture, 0);
}

// People could rename them.
TEST_F(FolderTreeTest, NeverTakesFoldersOfTheSystemForAlbums) {
    TreeDialog dialog(true);
    // A root that does not exist gives an empty list; the tree must not fall back to a folder
    // further up here.
    dialog.tree->SetRootPath(m_temp.File("missing"));
    dialog.tree->Rebuild();
    EXPECT_EQ(dialog.Show(), "");
}

TEST_F(FolderTreeTest, DeletesFoldersIntoTheTrash) {
    Write("a/deep/5.jpg");
    fs::create_directory_symlink(m_temp.File("a&b"), m_temp.File("link"));
    const test::TempFolder trash;
    TreeDialog dialog;
    Fill(dialog);
    // The result is the folder selected next, or nothing when the folder was not removed.
    const auto remove = [&](const std::string& path) {
        return dialog.tree->RemoveFolder(path, SeenFiles({path}));
    };
    test::AlertList alerts;
    test::UseTrash(trash.Path());
    EXPECT_FALSE(remove(m_temp.File("a")));  // with a folder in it
    EXPECT_EQ(alerts.texts.size(), 1);
    EXPECT_TRUE(fs::exists(m_temp.File("a/1.jpg")));

    // A link goes into the trash as a link, and the pictures in the folder it points to stay.
    EXPECT_EQ(remove(m_temp.File("link")), m_temp.File("\xE6\x97\xA5\xE6\x9C\xAC"));
    EXPECT_TRUE(fs::is_symlink(trash.File("link")));
    EXPECT_TRUE(fs::exists(m_temp.File("a&b/3.jpg")));
    // The next folder is selected, past c.jpg and d.jpg, which are no folders.
    EXPECT_EQ(remove(m_temp.File("a&b")), m_temp.File("\xE6\x97\xA5\xE6\x9C\xAC"));
    EXPECT_TRUE(fs::exists(trash.File("a&b/3.jpg")));
    EXPECT_EQ(dialog.Show(), "a|c.jpg|d.jpg|[\xE6\x97\xA5\xE6\x9C\xAC]|");

    // Without a trash the person is asked.
    test::UseTrash("");
    // Answer 2 declines and leaves the folder with its picture; answer 1 agrees, and the folder is
    // deleted for good.
    alerts.answer = 2;
    const std::string last = m_temp.File("\xE6\x97\xA5\xE6\x9C\xAC");
    EXPECT_FALSE(remove(last));
    EXPECT_TRUE(fs::exists(last + "/4.jpg"));
    alerts.answer = 1;
    // No folder follows the last one, so the selection goes back to a.
    EXPECT_EQ(remove(last), m_temp.File("a"));
    EXPECT_FALSE(fs::exists(last));
    // One alert refused the folder with another in it, and two were the questions without a trash.
    EXPECT_EQ(alerts.texts.size(), 3);
}

}  // namespace
}  // namespace qm
