#include "windows/batch/hot_folder_window.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <thread>

#include "dialogs/hot_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "support/data_home.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/hot_folder_handover.h"

namespace qm {
using namespace dialogs::hot_folders;
namespace {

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
        test::ClickItem(window, kNew);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kName)));
        SetDlgItemText(window, kName, "Scans");
        test::AnswerFile({File("in")});
        test::ClickItem(window, kChooseInputFolder);
        SetDlgItemText(window, kOutputFolder, File("missing"));

        test::ClickItem(window, kStart);
        EXPECT_NE(test::LastAlert().find("Scans"), std::string::npos);
        EXPECT_NE(test::LastAlert().find(File("missing")), std::string::npos);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kStop)));

        std::filesystem::create_directory(File("missing"));
        test::ClickItem(window, kStart);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kStop)));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kName)));
        test::ClickItem(window, kStop);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kName)));
        test::ClickItem(window, kClose);
    });
    RunHotFolderWindow(nullptr);
    const std::vector<HotFolderSettings> stored = LoadHotFolders().value();
    ASSERT_EQ(stored.size(), 1);
    EXPECT_EQ(stored[0].name, "Scans");
    EXPECT_EQ(stored[0].outputFolder, File("missing"));
    EXPECT_TRUE(stored[0].isActive);
}

// Who has worked on negatives would get all pictures of the night inverted.
TEST_F(HotFolderWindowTest, SaysThatPicturesAreProcessedAsNegatives) {
    for (const bool isNegative : {true, false}) {
        WritableGeneralSettings().internalNegative = isNegative;
        test::WhenModal([&](HWND window) {
            test::ClickItem(window, kNew);
            EXPECT_EQ(IsWindowVisible(GetDlgItem(window, kNegativeWarning)), isNegative);
            test::ClickItem(window, kClose);
        });
        RunHotFolderWindow(nullptr);
    }
}

// What the dialog of another library was told: states, files, steps.
struct OtherDialog {
    HotFolderHandover handover;
    HotFolderCallback callback = nullptr;
    std::vector<std::string> told;
    HWND window;

    HotFolderDialog Functions() {
        return {.open =
                    [this](const HotFolderHandover& begin, HotFolderCallback answer) {
                        handover = begin;
                        callback = answer;
                        window = CreateWindow({.style = WS_POPUP | WS_VISIBLE});
                        return window;
                    },
                .signal =
                    [this](const CompanionMessage& message) {
                        if (message.code == kHotFolderState || message.code == kHotFolderFile)
                            told.push_back(message.text.data());
                    },
                .showImage = [](const HotFolderImage*) {}};
    }
    // As the library's own threads do it.
    void Send(const HotFolderRequest& request) const {
        std::thread([&] { callback(&request); }).join();
        test::Pump();
    }
};

TEST_F(HotFolderWindowTest, WorksForTheDialogOfAnotherLibrary) {
    HotFolderSettings stored{.name = "Scans", .inputFolder = File("in"), .imageSizeMode = 2};
    stored.jpegQuality = 77;
    stored.jpeg2000Ratio = 5;
    ASSERT_TRUE(SaveHotFolders({stored}));
    for (const char* folder : {"in", "out"}) std::filesystem::create_directory(File(folder));

    const auto other = std::make_unique<OtherDialog>();
    test::WhenModal([&](HWND) {
        EXPECT_FALSE(IsWindowVisible(GetHotFolderWindow()));
        EXPECT_EQ(other->handover.count, 1);
        EXPECT_EQ(ReadHotFolderEntry(other->handover.entries[0]), stored);

        const auto list = std::make_unique<HotFolderList>();
        list->code = kHotFolderListRequest;
        list->count = 1;
        list->entries[0] = other->handover.entries[0];
        list->entries[0].isActive = true;
        StoreText(list->entries[0].outputFolder, File("out"));
        other->Send(*list);
        other->Send({kHotFolderStartRequest});
        EXPECT_EQ(other->told, (std::vector<std::string>{"waiting", " "}));

        list->count = 0;
        other->Send(*list);
        EXPECT_EQ(LoadHotFolders()->size(), 1u) << "the list stays while it runs";
        other->Send({kHotFolderCloseRequest});
    });
    const HotFolderDialog dialog = other->Functions();
    RunHotFolderWindow(nullptr, &dialog);
    EXPECT_EQ(LoadHotFolders()->at(0).outputFolder, File("out"));
    DestroyWindow(other->window);
}

}  // namespace
}  // namespace qm
