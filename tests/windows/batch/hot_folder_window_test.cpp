#include "windows/batch/hot_folder_window.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/batch/hot_folder_server.h"
#include "engine/settings/session_stores.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/data_home.h"
#include "windows/kit/dialog_items.h"

namespace qm {
namespace {

enum Item { kFolders = 1700, kNew = 1701, kName = 1711, kInput = 1721, kOutput = 1724 };
enum Button { kChooseInput = 1722, kStart = 1319, kStop = 1325, kClose = 1394 };

class HotFolderWindowTest : public testing::Test {
 protected:
    HotFolderWindowTest() { OpenPreferenceFile(); }
    ~HotFolderWindowTest() override { gPreferenceFile.Close(); }
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    test::DataHome m_home;
};

TEST_F(HotFolderWindowTest, KeepsWhatAPersonSetsUpAndLocksItWhileItRuns) {
    std::filesystem::create_directory(File("in"));
    test::WhenModal([&](HWND window) {
        const auto press = [&](int item) { test::Click(GetDlgItem(window, item)); };
        press(kNew);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kName)));
        SetDlgItemText(window, kName, "Scans");
        test::AnswerFile({File("in")});
        press(kChooseInput);
        SetDlgItemText(window, kOutput, File("missing"));

        press(kStart);
        EXPECT_NE(test::LastAlert().find("Scans"), std::string::npos);
        EXPECT_NE(test::LastAlert().find(File("missing")), std::string::npos);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kStop)));

        std::filesystem::create_directory(File("missing"));
        press(kStart);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kStop)));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kName)));
        press(kStop);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kName)));
        press(kClose);
    });
    RunHotFolderWindow(nullptr);
    const std::vector<HotFolderSettings> stored = LoadHotFolders();
    ASSERT_EQ(stored.size(), 1);
    EXPECT_EQ(stored[0].name, "Scans");
    EXPECT_EQ(stored[0].outputFolder, File("missing"));
    EXPECT_TRUE(stored[0].isActive);
}

}  // namespace
}  // namespace qm
