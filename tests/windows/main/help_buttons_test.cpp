// Help opens what is installed, and nothing else is offered.
#include <set>

#include "dialogs/about.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_table.h"
#include "engine/support/help_catalog.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/alert_list.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/main/commands.h"
#include "windows/main/palette/palette.h"

namespace qm {
namespace {

struct HelpButtons : MainWindowTest {
    // The help folder is global, so the installed one is set again even after a failed test.
    ~HelpButtons() override { SetHelpFolder(ResourceFolder() + "/help"); }

    // A file for each of the keys, called like it.
    void Install(const std::set<std::string>& keys) {
        // Writes two folders with a catalogue each. An empty set of keys gives catalogues without
        // entries, which stand for help that isn't installed, and a second call replaces those of
        // the first.
        for (const char* kind : {"docs", "movies"}) {
            const std::string folder = m_home.Folder().File(kind) + "/";
            std::filesystem::create_directory(folder);
            std::string catalogue = "<PdfQtPathList>\n<DEFAULT>\n";
            for (const std::string& key : keys) {
                // Keys that start with "Guide" belong to the documents and all others to the
                // movies: "GuideProoftorch" is skipped in the round for movies, "MovieMain" in
                // that for documents.
                if (key.starts_with("Guide") != (kind == std::string("docs"))) continue;
                catalogue += "<" + key + ">\n" + key + ".mov\n</" + key + ">\n";
                // The content doesn't matter, as the tests look only at which path is opened. The
                // name does: its stem is the key, which is how the tests tell what a button has
                // opened.
                ASSERT_TRUE(SaveFileAtomically(folder + key + ".mov", std::string("movie")));
            }
            catalogue += "</DEFAULT>\n</PdfQtPathList>\n";
            const std::string name = kind == std::string("docs") ? "Docs.xml" : "Movies.xml";
            ASSERT_TRUE(SaveFileAtomically(folder + name, catalogue));
        }
        SetHelpFolder(m_home.Folder().Path().string());
    }
};

// Dialog, button, key.
const std::vector<std::vector<std::string>>& ButtonTable() {
    // Read once and kept for the whole run, so the reference stays valid.
    static const auto table = ReadTextTable("help/buttons.txt", 3);
    return table;
}

// Presses all help buttons of a dialog and the pages in it; answers the keys of what has opened.
std::set<std::string> PressAll(HWND window) {
    std::vector<HWND> dialogs = ChildWindows(window);
    // The buttons may sit in the window itself as well as in its pages.
    dialogs.push_back(window);
    std::set<std::string> opened;
    for (const HWND dialog : dialogs) {
        if (GetWindowType(dialog) != WindowType::Dialog) continue;
        for (const auto& row : ButtonTable()) {
            if (std::stoi(row[0]) != GetDialogId(dialog)) continue;
            const HWND button = GetDlgItem(dialog, std::stoi(row[1]));
            // Asking for the list also empties it, so this drops what was opened before the button
            // is pressed.
            test::OpenedDocuments();
            // Sends the command straight to the dialog instead of clicking, which also reaches
            // buttons on pages that aren't showing.
            SendMessage(dialog, WM_COMMAND, static_cast<uintptr_t>(std::stoi(row[1])),
                        button.Param());
            for (const std::string& path : test::OpenedDocuments()) {
                EXPECT_TRUE(std::filesystem::exists(path)) << path;
                opened.insert(std::filesystem::path(path).stem());
            }
        }
    }
    return opened;
}

TEST_F(HelpButtons, EveryDialogOpensWhatIsInstalledForIt) {
    std::set<std::string> keys;
    for (const auto& row : ButtonTable()) keys.insert(row[2]);
    // The first round has empty catalogues, and every button must be hidden; in the second each
    // must show and open exactly the document of its key.
    for (const bool isInstalled : {false, true}) {
        Install(isInstalled ? keys : std::set<std::string>());
        for (const auto& row : ButtonTable()) {
            // Opens the bare dialog by its number, without the code of the tool it belongs to, so
            // this tests what all dialogs have in common.
            DialogPanelBase dialog(nullptr, std::stoi(row[0]));
            ASSERT_TRUE(dialog.Open()) << row[0];
            const HWND button = GetDlgItem(dialog.Window(), std::stoi(row[1]));
            ASSERT_TRUE(button) << row[0] << " has no button " << row[1];
            EXPECT_EQ(IsWindowVisible(button), isInstalled) << row[0] << " " << row[1];
            if (!isInstalled) continue;
            test::OpenedDocuments();
            test::Click(button);
            const std::vector<std::string> opened = test::OpenedDocuments();
            ASSERT_EQ(opened.size(), 1u) << row[0];
            EXPECT_EQ(std::filesystem::path(opened[0]).stem(), row[2]);
        }
    }
}

TEST_F(HelpButtons, ToolsPassTheirsOn) {
    std::set<std::string> keys;
    for (const auto& row : ButtonTable()) keys.insert(row[2]);
    Install(keys);
    RunSession([](HWND) {
        // The palette is open all the time and can be pressed directly; the tools after it are
        // modal and need a handler.
        std::set<std::string> opened = PressAll(GetControlPalette());
        for (const int command :
             {kExpertSettingsCommand, kGlobalColorsCommand, kSelectiveColorsCommand,
              kGradationCommand, kHistogramCommand, kContrastCommand, kCloningCommand,
              kSoftProofCommand, kOptionsCommand}) {
            test::WhenModal([&](HWND dialog) {
                // A key that several dialogs open is kept once.
                opened.merge(PressAll(dialog));
                test::Click(GetDlgItem(dialog, IDCANCEL));
            });
            EXPECT_TRUE(RunCommand(command)) << command;
        }
        // The comparison is exact: a button that a tool doesn't pass on leaves a key missing, and
        // a wrong one adds a key.
        EXPECT_EQ(opened, (std::set<std::string>{"GuideProoftorch", "MovieColBal", "MovieColSec",
                                                 "MovieDensitometer", "MovieExpert", "MovieGeneral",
                                                 "MovieGradation", "MovieHistogram", "MovieKQRV",
                                                 "MovieOptionAuto", "MovieOptionCMS",
                                                 "MovieOptionGeneral", "MoviePixelCloning"}));
    });
}

TEST_F(HelpButtons, QuickHelpOpensTheGuideAndAboutAWindow) {
    RunSession([](HWND window) {
        test::OpenedDocuments();
        test::Click(GetDlgItem(window, kQuickHelpCommand));
        const std::vector<std::string> opened = test::OpenedDocuments();
        // Must be an ASSERT, since the next line reads the first entry.
        ASSERT_EQ(opened.size(), 1u);
        EXPECT_TRUE(std::filesystem::exists(opened[0])) << opened[0];
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, kIntroductionCommand))) << "no movie";
        // Collects alerts from here on, so the count below starts at none.
        const test::AlertList alerts;
        // From now on opening fails as if no program were there, and the person has to be told.
        test::OpenNothing();
        test::Click(GetDlgItem(window, kQuickHelpCommand));
        test::Pump();
        ASSERT_EQ(alerts.texts.size(), 1u);
        EXPECT_TRUE(alerts.texts[0].starts_with("No web browser found")) << alerts.texts[0];

        int about = 0;
        // Notes which dialog has opened and closes it; without that the click would not return.
        test::WhenModal([&about](HWND dialog) {
            about = GetDialogId(dialog);
            test::Click(GetDlgItem(dialog, IDOK));
        });
        test::Click(GetDlgItem(window, kAboutCommand));
        EXPECT_EQ(about, dialogs::about::kDialog);
    });
}

TEST_F(HelpButtons, MoviesAreOfferedWhereTheyAreInstalled) {
    Install({"MovieMain"});
    // The path that Install() has written for this key, and the one the tool must open.
    const std::string movie = m_home.Folder().File("movies/MovieMain.mov");
    RunSession([&](HWND window) {
        const HWND tool = GetDlgItem(window, kIntroductionCommand);
        ASSERT_TRUE(IsWindowVisible(tool));
        test::OpenedDocuments();
        test::Click(tool);
        EXPECT_EQ(test::OpenedDocuments(), std::vector{movie});

        const test::AlertList alerts;
        test::OpenNothing();
        test::Click(tool);
        test::Pump();
        ASSERT_EQ(alerts.texts.size(), 1u) << "nothing plays it";

        // The catalogue still lists the movie, so the tool stays but its file is gone. The second
        // alert has to name the path, which tells it from the one about a missing player.
        std::filesystem::remove(movie);
        test::Click(tool);
        ASSERT_EQ(alerts.texts.size(), 2u);
        EXPECT_NE(alerts.texts[1].find(movie), std::string::npos) << alerts.texts[1];
    });
}

}  // namespace
}  // namespace qm
