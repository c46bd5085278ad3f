/*
 * Drives the dialog for moving and renaming with files in a temporary folder and looks at both its
 * result and the disk. The handler given to WhenModal acts inside RunMoveAndRename, which returns
 * only after the dialog has closed, so handlers and answers have to be set up before that call.
 */
#include "windows/batch/move_and_rename_dialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "dialogs/move_and_rename.h"
#include "support/temp_folder.h"
#include "support/windows/dialog_input.h"

namespace qm {
using namespace dialogs::move_and_rename;
namespace {

class MoveAndRenameDialogTest : public testing::Test {
 protected:
    // The name is also the content. The temporary stream is closed at the end of its statement, so
    // the file is complete before the path is returned.
    std::string Write(const std::string& name) const {
        std::ofstream(m_temp.File(name)) << name;
        return m_temp.File(name);
    }
    test::TempFolder m_temp;
};

TEST_F(MoveAndRenameDialogTest, RenamesAsItsExampleSays) {
    const std::vector<std::string> files{Write("a.JPG"), Write("b.JPG")};
    test::WhenModal([](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kNewName), "a.JPG");
        test::ClickItem(dialog, kUsesWord);
        test::TypeInto(dialog, kWord, "Trip/ ");
        test::ClickItem(dialog, kUsesIndex);
        test::TypeInto(dialog, kStart, "7x");
        EXPECT_EQ(GetItemText(dialog, kStart), "7");
        test::TypeInto(dialog, kStep, "150");
        EXPECT_EQ(GetItemText(dialog, kStep), "99");
        test::TypeInto(dialog, kStep, "2");
        // The slash is dropped from the word but the blank stays. The index has 4 digits, starts
        // at 7 and goes up by 2, so the second file gets 0009.
        EXPECT_EQ(GetItemText(dialog, kTemplate), "%nWTrip %Ix04-7-02");
        EXPECT_EQ(GetItemText(dialog, kNewName), "Trip 0007.JPG");
        test::ClickItem(dialog, IDOK);
    });
    const MoveAndRenameResult result = RunMoveAndRename(nullptr, {.files = files});
    ASSERT_EQ(result.done.size(), 2);
    EXPECT_EQ(result.done[1].to, m_temp.File("Trip 0009.JPG"));
    EXPECT_TRUE(std::filesystem::exists(result.done[1].to));
}

TEST_F(MoveAndRenameDialogTest, MovesOnlyWithATarget) {
    const std::vector<std::string> files{Write("a.JPG")};
    const std::string target = m_temp.File("target");
    std::filesystem::create_directory(target);
    test::WhenModal([&](HWND dialog) {
        test::ClickItem(dialog, kMove);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kChooseFolder)));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::AnswerFile({target});
        test::ClickItem(dialog, kChooseFolder);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::AnswerFile({});  // changes nothing
        test::ClickItem(dialog, kChooseFolder);
        EXPECT_EQ(GetItemText(dialog, kFolder), target + "/");
        test::ClickItem(dialog, kExpert);
        test::TypeInto(dialog, kTemplate, "%nW../x");
        // A name that would lead out of the folder gives no new name. The next template has no
        // extension, yet the file keeps its .JPG.
        EXPECT_EQ(GetItemText(dialog, kNewName), "");
        test::TypeInto(dialog, kTemplate, "%nWx");
        test::ClickItem(dialog, IDOK);
    });
    ASSERT_EQ(RunMoveAndRename(nullptr, {.files = files}).done.size(), 1);
    EXPECT_TRUE(std::filesystem::exists(target + "/x.JPG"));
}

TEST_F(MoveAndRenameDialogTest, SaysWhatFailed) {
    // Never written, so the action on it has to fail.
    const std::string gone = m_temp.File("gone.JPG");
    test::WhenModal([](HWND dialog) { test::ClickItem(dialog, IDOK); });
    test::AnswerAlert(IDOK);
    const MoveAndRenameResult result =
        RunMoveAndRename(nullptr, {.files = {gone}, .settings = {"%nWx", FileAction::kLeave}});
    EXPECT_EQ(result.failed, std::vector{gone});
    EXPECT_NE(test::LastAlert().find("gone.JPG"), std::string::npos);
}

}  // namespace
}  // namespace qm
