// Help opens what is installed, and nothing else is offered.
#include "engine/base/atomic_file.h"
#include "engine/support/help_catalog.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/alert_list.h"
#include "windows/main/tool_column.h"

namespace qm {
namespace {

constexpr int kQuickHelp = 1201, kIntroduction = 1232;

struct HelpButtons : MainWindowTest {
    ~HelpButtons() override { SetHelpFolder(ResourceFolder() + "/help"); }
};

TEST_F(HelpButtons, QuickHelpOpensTheGuide) {
    RunSession([](HWND window) {
        test::OpenedDocuments();
        test::Click(GetDlgItem(window, kQuickHelp));
        const std::vector<std::string> opened = test::OpenedDocuments();
        ASSERT_EQ(opened.size(), 1u);
        EXPECT_TRUE(std::filesystem::exists(opened[0])) << opened[0];
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, kIntroduction))) << "there is no movie";
    });
}

TEST_F(HelpButtons, MoviesAreOfferedWhereTheyAreInstalled) {
    const std::string folder = m_home.Folder().Path().string();
    std::filesystem::create_directory(folder + "/movies");
    const std::string movie = folder + "/movies/tour.mov";
    const std::string catalogue =
        "<PdfQtPathList>\n<DEFAULT>\n<MovieMain>\ntour.mov\n</MovieMain>\n</DEFAULT>\n"
        "</PdfQtPathList>\n";
    ASSERT_TRUE(SaveFileAtomically(folder + "/movies/Movies.xml", catalogue));
    ASSERT_TRUE(SaveFileAtomically(movie, std::string("movie")));
    SetHelpFolder(folder);
    RunSession([&](HWND window) {
        const HWND tool = GetDlgItem(window, kIntroduction);
        ASSERT_TRUE(IsWindowVisible(tool));
        test::OpenedDocuments();
        test::Click(tool);
        EXPECT_EQ(test::OpenedDocuments(), std::vector{movie});

        std::filesystem::remove(movie);
        const test::AlertList alerts;
        test::Click(tool);
        ASSERT_EQ(alerts.texts.size(), 1u);
        EXPECT_NE(alerts.texts[0].find(movie), std::string::npos) << alerts.texts[0];
        EXPECT_TRUE(test::OpenedDocuments().empty());
    });
}

}  // namespace
}  // namespace qm
