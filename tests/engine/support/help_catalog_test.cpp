/*
 * Checks how a help catalog turns a kind and a name into a file path, and a name into a web link.
 * Two tests write small XML lists into a temporary folder and then make a catalog over it; the
 * third asks the program's own help folder in five languages. A name without a usable file gives
 * an empty path.
 */
#include "engine/support/help_catalog.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>
#include <string>

#include "engine/base/files/atomic_file.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class HelpCatalogTest : public testing::Test {
 protected:
    HelpCatalogTest() {
        for (const char* name : {"docs", "movies"}) std::filesystem::create_directory(File(name));
    }
    std::string File(const std::string& name) const { return m_folder.File(name); }
    void Write(const std::string& name, const std::string& links) const {
        const std::string text = "<PdfQtPathList>\n" + links + "</PdfQtPathList>\n";
        EXPECT_TRUE(SaveFileAtomically(File(name), text));
    }
    test::TempFolder m_folder;
};

TEST_F(HelpCatalogTest, FindsFilesOfThisEdition) {
    // Other stands in both sections and the one under DC_KWT wins, while Guide is found in the
    // default section alone.
    Write("docs/Docs.xml",
          "<default>\n<Guide>\nguide.pdf\n<Link>\nhttps://x\n</Link>\n</Guide>\n"
          "<Other>\nother.pdf\n</Other>\n</default>\n"
          "<DC_KWT>\n<Other>\nown.pdf\n</Other>\n</DC_KWT>\n");
    // With MoviesDC_KWT.xml beside it this list is passed over, so Old finds nothing below.
    Write("movies/Movies.xml", "<DEFAULT>\n<Old>\nold.mov\n</Old>\n</DEFAULT>\n");
    Write("movies/MoviesDC_KWT.xml", "<DEFAULT>\n<Tour>\ntour.mov\n</Tour>\n</DEFAULT>\n");
    const HelpCatalog catalog(m_folder.Path().string());
    EXPECT_EQ(catalog.GetPath(HelpKind::kDocument, "Guide"), File("docs/guide.pdf"));
    EXPECT_EQ(catalog.FindHelpLink("Guide")->address, "https://x");
    EXPECT_EQ(catalog.GetPath(HelpKind::kDocument, "Other"), File("docs/own.pdf"));
    EXPECT_EQ(catalog.GetPath(HelpKind::kMovie, "Tour"), File("movies/tour.mov"));
    EXPECT_EQ(catalog.GetPath(HelpKind::kMovie, "Old"), "");
}

TEST_F(HelpCatalogTest, NeverLeadsOutOfItsFolders) {
    // From docs, a/../../../secret climbs to the parent of the temporary folder, and a/.. ends at
    // docs itself.
    Write("docs/Docs.xml",
          "<DEFAULT>\n<Up>\na/../../../secret\n</Up>\n<Root>\n/etc/passwd\n</Root>\n"
          "<Folder>\na/..\n</Folder>\n</DEFAULT>\n");
    const HelpCatalog catalog(m_folder.Path().string());
    // The entry is found, so the empty path below comes from where it leads and not from a missing
    // name.
    EXPECT_TRUE(catalog.FindHelpLink("Up"));
    EXPECT_EQ(catalog.GetPath(HelpKind::kDocument, "Up"), "");
    EXPECT_EQ(catalog.GetPath(HelpKind::kDocument, "Root"), "");
    EXPECT_EQ(catalog.GetPath(HelpKind::kDocument, "Folder"), "") << "not the folder itself";
}

TEST(HelpFiles, AreThereInEachLanguage) {
    const HelpCatalog catalog(ResourceFolder() + "/help");
    std::set<std::string> guides;
    for (const char* language : {"en", "ja", "pl", "zh_CN", "zh_TW"}) {
        // The catalog was made before this loop, so GetPath has to follow the language set at the
        // time of the call.
        SetLanguage(language);
        guides.insert(catalog.GetPath(HelpKind::kDocument, "GuideGuide"));
    }
    SetLanguage("en");
    EXPECT_EQ(guides.size(), 5u);
    for (const std::string& guide : guides) EXPECT_TRUE(GetFileStatus(guide)) << guide;
}

}  // namespace
}  // namespace qm
