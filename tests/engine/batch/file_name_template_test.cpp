/*
 * Checks names built from templates in which tokens start with a percent sign. A template is
 * parsed into tokens that can be formatted back into text. For a batch it is joined with a counter
 * and options, and for renaming a builder reads parts of the old name and keeps its counters
 * between calls, so the order of Build calls decides the numbers.
 */
#include "engine/batch/file_name_template.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(FileNameTemplate, TakesTokensApartAndPutsThemTogether) {
    // The text before the first token is dropped and "%Iq" becomes an Ignored token that formats
    // to nothing, so the text put together lacks both.
    const auto tokens = ParseFileNameTemplate("skipped%oN03%nWTrip %It%Ix04-12-05%oF%Iq%nW");
    ASSERT_EQ(tokens.size(), 7u);
    EXPECT_EQ(tokens[0], (TemplateToken{TemplateToken::OldLetters, "", 3, 0, 0}));
    EXPECT_EQ(tokens[1], (TemplateToken{TemplateToken::Text, "Trip ", 0, 0, 0}));
    EXPECT_EQ(tokens[3], (TemplateToken{TemplateToken::Index, "", 4, 12, 5}));
    EXPECT_EQ(tokens[5].kind, TemplateToken::Ignored);
    std::string text;
    for (const TemplateToken& token : tokens) text += FormatTemplateToken(token);
    EXPECT_EQ(text, "%oN03%nWTrip %It%Ix04-12-05%oF%nW");
}

TEST(FileNameTemplate, BatchNames) {
    struct Case {
        const char* name;
        int counter;
        bool padding;
        const char* expected;
    };
    // The first number of "%Ix" is the width: 7 becomes "007" at width 3, while 12345 isn't cut.
    // Without an index token the counter follows the name with four digits, and a minus sign
    // stands before them.
    const Case cases[] = {
        {"%nWHoliday%Ix03-1-01", 7, true, "Holiday007"},
        {"%nWHoliday%Ix03-1-01", 7, false, "Holiday7"},
        {"%nWHoliday%Ix03-1-01", 12345, true, "Holiday12345"},
        {"%nWHoliday", 7, true, "Holiday0007"},
        {"%nWHoliday", -3, true, "Holiday-0003"},
        {"%nWHoliday", -3, false, "Holiday-3"},
        {"Scan", 12, true, "Scan0012"},
        {"%nWA%%%nWB", 1, true, "AB0001"},
        {"%nWA%%lost%nWB", 1, true, "AB0001"},
        {"%nWA%xx%nWB", 1, true, "A0001"},  // nothing after an unknown token counts
        {"%Ix02-1-01%nW-a", 3, true, "03-a"},
        {"%", 1, true, "%0001"},
        {"", 1, true, "0001"},
    };
    for (const Case& c : cases) {
        BatchNamingOptions options;
        options.name = c.name;
        options.zeroPadding = c.padding;
        EXPECT_EQ(BuildNameFromTemplate(c.counter, options), c.expected) << c.name;
    }
}

TEST(RenameNameBuilder, CountsOnFromFileToFile) {
    // The index starts at 5 and grows by 2, hence 005 and then 007. The folder gives "Trip" with
    // or without its last slash.
    RenameNameBuilder builder("%oN03%nW_%oF%Ix03-5-02");
    EXPECT_EQ(builder.Build("IMG_0042.JPG", "/home/me/Trip/"), "IMG_Trip005.JPG");
    EXPECT_EQ(builder.Build("IMG_0043.JPG", "/home/me/Trip"), "IMG_Trip007.JPG");
}

TEST(RenameNameBuilder, TakesPiecesOfTheOldName) {
    struct Case {
        const char* text;
        const char* oldName;
        const char* expected;
    };
    const Case cases[] = {
        {"%nWx", "notes", "x."},        {"%nWx", "a.tar.gz", "x.gz"},
        {"%nWx", "name.x.y", "x.x.y"},  {"%nWx", "page.html", "x.html"},
        {"%nWx", "a.markdown", "x."},   {"%oN99", "short.tif", "short.tif"},
        {"%oN02", "äöü.tif", "äö.tif"}, {"%It%nWx", "IMG_0042_7.JPG", "0042x.JPG"},
        {"%It", "photo.tif", "0.tif"},  {"", "photo.tif", "photo.tif"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(RenameNameBuilder(c.text).Build(c.oldName, "/"), c.expected) << c.oldName;
    }
}

TEST(RenameNameBuilder, IndicesAfterTheTenthShareItsCounter) {
    std::string text;
    for (int i = 1; i <= 12; ++i) text += "%Ix01-" + std::to_string(i % 10) + "-01";
    RenameNameBuilder builder(text);
    // The first call can't show the sharing, because the last three starts 0, 1 and 2 also follow
    // each other. In the second call the first nine give 2 to 10, and the shared counter goes on
    // with 3, 4 and 5.
    EXPECT_EQ(builder.Build("a.b", "/"), "123456789012.b");
    EXPECT_EQ(builder.Build("a.b", "/"), "2345678910345.b");
}

TEST(FileNameTemplate, TypedNamesLoseWhatOtherSystemsRefuse) {
    EXPECT_EQ(RemoveRefusedCharacters("a:b*/\\?\"<>|%c d"), "abc d");
}

}  // namespace
}  // namespace qm
