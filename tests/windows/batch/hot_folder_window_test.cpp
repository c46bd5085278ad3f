/*
 * Runs the hot folder window with handlers that click its controls while RunHotFolderWindow()
 * waits, then checks what was stored. The handlers end by closing the window, as the call wouldn't
 * return otherwise. Folder lists pass through SaveHotFolders() and LoadHotFolders(), which also
 * let a test act as another run of the program. The server's timer is fired by hand instead of
 * being waited for. In the last test a dialog from outside takes the window's place and talks to
 * it through a callback.
 */
#include "windows/batch/hot_folder_window.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "dialogs/hot_folders.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_server.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/hot_folder_handover.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
using namespace dialogs::hot_folders;
namespace {

// Gives each test a data home of its own with the preference file open in it. File() makes paths
// in that folder but creates nothing there.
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
        // The folder doesn't exist yet, so the first start must fail. The alert has to name both
        // the entry and the folder, since a list may hold several.
        SetDlgItemText(window, kOutputFolder, File("missing"));

        test::ClickItem(window, kStart);
        EXPECT_NE(test::LastAlert().find("Scans"), std::string::npos);
        EXPECT_NE(test::LastAlert().find(File("missing")), std::string::npos);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kStop)));

        std::filesystem::create_directory(File("missing"));
        test::ClickItem(window, kStart);
        // An enabled Stop button is the sign that the server runs. The name field is locked for
        // just that time.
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
    // Stop ends the run but doesn't switch the entry off.
    EXPECT_TRUE(stored[0].isActive);
}

// It is open all day, and another run of the program may change the list meanwhile.
TEST_F(HotFolderWindowTest, TakesBackNoChangesOfAnotherWindow) {
    ASSERT_TRUE(SaveHotFolders({{.name = "Scans"}}));
    test::WhenModal([](HWND window) {
        // Saves a second entry behind the window's back, which still knows only "Scans". Closing
        // it without a change must not write its older list over this one.
        SaveHotFolders({{.name = "Scans"}, {.name = "Slides"}});
        test::ClickItem(window, kClose);
    });
    RunHotFolderWindow(nullptr);
    EXPECT_EQ(LoadHotFolders().value().size(), 2);
}

TEST_F(HotFolderWindowTest, AsksBeforeItDeletesOriginalsThatLieThereAlready) {
    for (const char* folder : {"in", "out", "archive"})
        std::filesystem::create_directory(File(folder));
    std::ofstream(File("in/lake.tif"));
    std::ofstream(File("in/notes.txt"));
    // Tries to start and reports whether it worked. A run is stopped again at once, so that the
    // next try begins from rest with the fields unlocked.
    const auto isStarted = [](HWND window) {
        test::ClickItem(window, kStart);
        const bool isRunning = IsWindowEnabled(GetDlgItem(window, kStop));
        if (isRunning) test::ClickItem(window, kStop);
        return isRunning;
    };
    constexpr int kYes = 1, kNo = 2;
    test::AlertList alerts;
    alerts.answer = kNo;
    test::WhenModal([&](HWND window) {
        test::ClickItem(window, kNew);
        SetDlgItemText(window, kInputFolder, File("in"));
        SetDlgItemText(window, kOutputFolder, File("out"));
        EXPECT_FALSE(isStarted(window));
        ASSERT_EQ(alerts.texts.size(), 1u);
        // The folder holds two files but the question speaks of 1, because "notes.txt" is no
        // picture.
        EXPECT_NE(alerts.texts[0].find(File("in") + "\": 1"), std::string::npos) << alerts.texts[0];
        alerts.answer = kYes;
        EXPECT_TRUE(isStarted(window));
        // From here an alert would be answered with No and prevent the start. That it starts shows
        // that nothing is asked once originals go to an archive.
        alerts.answer = kNo;
        SetDlgItemText(window, kArchiveFolder, File("archive"));
        EXPECT_TRUE(isStarted(window));
        test::ClickItem(window, kDelete);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(window, kStart))) << "nobody has said yes";
        alerts.answer = kYes;
        test::ClickItem(window, kDelete);
        // The only entry is gone, so there is nothing left to start.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, kStart)));
        test::ClickItem(window, kClose);
    });
    RunHotFolderWindow(nullptr);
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

// They run all day, and people go on improving their settings in the program beside them.
TEST_F(HotFolderWindowTest, WorksWithSettingsAsTheProgramBesideItHasSavedThem) {
    const ScopedValue<bool> isLauncher(WritableHostFlags().isHotFolderLauncher, true);
    gPreferenceFile.OpenCopy(gPreferenceFile);  // leaves the store to that program
    // Plays the program beside the window: it writes straight into the store's file. The name
    // "Shop" is the same each time, so the second call replaces the set and the list stays at one.
    const auto save = [](SharpenMode mode) {
        ResourceFile store;
        ASSERT_TRUE(store.Open(gPreferenceFile.Path()));
        FrameSettings frame;
        InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, {});
        ChooseSharpenMode(frame, mode);
        ASSERT_TRUE(SaveSettingsSet(store, "Shop", frame));
    };
    const auto expect = [](const char* description) {
        const std::vector<StoredSetInfo> sets = ListFrameSetInfos();
        ASSERT_EQ(sets.size(), 1u);
        EXPECT_EQ(sets[0].description, description);
    };
    for (const char* folder : {"in", "out", "archive"})
        std::filesystem::create_directory(File(folder));
    // The archive folder is there so that Start has no question to ask about originals.
    ASSERT_TRUE(SaveHotFolders({{.name = "Scans",
                                 .isActive = 1,
                                 .inputFolder = File("in"),
                                 .outputFolder = File("out"),
                                 .archiveFolder = File("archive")}}));
    test::WhenModal([&](HWND window) {
        save(SharpenMode::Usm);
        // Starting must read the sets afresh, and so must each turn of the timer, which the change
        // to "RUMB" shows.
        test::ClickItem(window, kStart);
        expect("USM");
        save(SharpenMode::Grain);
        test::FireTimer(window, kServerTimer);
        expect("RUMB");
        // Films have stores of their own.
        for (const uint16_t level : {1000, 2000}) {
            // Takes the standard film and changes one value of a curve. The first round adds a
            // film; the second changes it under the same number, so a profile kept from the first
            // reading would be found out.
            FilmProfile film = *LoadFilmProfile(kStandardFilm, "CvFz");
            film.curves[0][4].output[1] = level;
            ResourceFile store;
            ASSERT_TRUE(store.Open(PathOfColvaneFolder() + "Others"));
            const int32_t id = kFirstOwnFilm + 1;
            ASSERT_TRUE(AddResource(store, kFilmProfileType, id, FilmProfileRecord(film), "Shop"));
            test::FireTimer(window, kServerTimer);
            const auto known = LoadFilmProfile(id, "CvFz");
            ASSERT_TRUE(known);
            EXPECT_EQ(*known, film);
        }
        // Nothing is taken from a store that can't be read now.
        const std::string path = gPreferenceFile.Path();
        // First the store is missing, then it is there but unreadable. In both cases the sets read
        // last must stay.
        std::filesystem::rename(path, File("aside"));
        test::FireTimer(window, kServerTimer);
        // The stream is a temporary and closes at the end of this line, so the text is in the file
        // when the timer fires.
        std::ofstream(path) << "half a store";
        test::FireTimer(window, kServerTimer);
        expect("RUMB");
        test::ClickItem(window, kClose);
    });
    RunHotFolderWindow(nullptr);
}

// What the dialog of another library was told: states, files, steps.
struct OtherDialog {
    HotFolderHandover handover;
    HotFolderCallback callback = nullptr;
    std::vector<std::string> told;
    HWND window;

    // The functions keep a pointer to this object, so it has to outlive the run of the window.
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
        // join() keeps the request alive until the callback has returned. Pump() then handles what
        // that left for the window's own thread, so the effects can be checked right after Send().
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
        // The window still exists and does the work, but stays hidden while the other dialog is
        // shown.
        EXPECT_FALSE(IsWindowVisible(GetHotFolderWindow()));
        EXPECT_EQ(other->handover.count, 1);
        EXPECT_EQ(ReadHotFolderEntry(other->handover.entries[0]), stored);

        const auto list = std::make_unique<HotFolderList>();
        list->code = kHotFolderListRequest;
        list->count = 1;
        list->entries[0] = other->handover.entries[0];
        list->entries[0].isActive = true;
        StoreText(list->entries[0].outputFolder, File("out"));
        // The list goes by reference as its base, a request, so nothing of it is cut off; its code
        // tells the receiver that entries follow.
        other->Send(*list);
        other->Send({kHotFolderStartRequest});
        EXPECT_EQ(other->told, (std::vector<std::string>{"waiting", " "}));

        // An empty list would delete the entry. It is ignored during a run, when the window's own
        // fields are locked too.
        list->count = 0;
        other->Send(*list);
        EXPECT_EQ(LoadHotFolders()->size(), 1u) << "the list stays while it runs";
        other->Send({kHotFolderCloseRequest});
    });
    const HotFolderDialog dialog = other->Functions();
    RunHotFolderWindow(nullptr, &dialog);
    EXPECT_EQ(LoadHotFolders()->at(0).outputFolder, File("out"));
    // The window was created by open() in this test, so it is destroyed here.
    DestroyWindow(other->window);
}

}  // namespace
}  // namespace qm
