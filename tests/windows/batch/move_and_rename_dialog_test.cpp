#include "windows/batch/move_and_rename_dialog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "dialogs/move_and_rename.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/temp_folder.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {
using namespace dialogs::move_and_rename;
namespace {

void Click(HWND dialog, int item) { test::Click(GetDlgItem(dialog, item)); }

void Retype(HWND dialog, int item, const char* text) {
    const HWND field = GetDlgItem(dialog, item);
    test::Key(field, 'A', MK_CONTROL);
    test::Type(field, text);
}

class MoveAndRenameDialogTest : public testing::Test {
 protected:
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
        Click(dialog, kUsesWord);
        Retype(dialog, kWord, "Trip/ ");
        Click(dialog, kUsesIndex);
        Retype(dialog, kStart, "7x");
        EXPECT_EQ(GetItemText(dialog, kStart), "7");
        Retype(dialog, kStep, "150");
        EXPECT_EQ(GetItemText(dialog, kStep), "99");
        Retype(dialog, kStep, "2");
        EXPECT_EQ(GetItemText(dialog, kTemplate), "%nWTrip %Ix04-7-02");
        EXPECT_EQ(GetItemText(dialog, kNewName), "Trip 0007.JPG");
        Click(dialog, IDOK);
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
        Click(dialog, kMove);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kChooseFolder)));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::AnswerFile({target});
        Click(dialog, kChooseFolder);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        test::AnswerFile({});  // changes nothing
        Click(dialog, kChooseFolder);
        EXPECT_EQ(GetItemText(dialog, kFolder), target + "/");
        Click(dialog, kExpert);
        Retype(dialog, kTemplate, "%nW../x");
        EXPECT_EQ(GetItemText(dialog, kNewName), "");
        Retype(dialog, kTemplate, "%nWx");
        Click(dialog, IDOK);
    });
    ASSERT_EQ(RunMoveAndRename(nullptr, {.files = files}).done.size(), 1);
    EXPECT_TRUE(std::filesystem::exists(target + "/x.JPG"));
}

TEST_F(MoveAndRenameDialogTest, SaysWhatFailed) {
    const std::string gone = m_temp.File("gone.JPG");
    test::WhenModal([](HWND dialog) { Click(dialog, IDOK); });
    test::AnswerAlert(IDOK);
    const MoveAndRenameResult result =
        RunMoveAndRename(nullptr, {.files = {gone}, .settings = {"%nWx", FileAction::kLeave}});
    EXPECT_EQ(result.failed, std::vector{gone});
    EXPECT_NE(test::LastAlert().find("gone.JPG"), std::string::npos);
}

}  // namespace
}  // namespace qm
