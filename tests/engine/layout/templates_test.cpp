/*
 * Checks how page templates are fitted to the paper, put onto a layout and kept in folders, and
 * how the fields in frame texts turn into values and back. The layout tests build a PageTemplate
 * or take one from a page, apply it, and then ask the layout anew for its texts and slots instead
 * of keeping the old ids. The store test works in a temporary folder. The text tests compare runs
 * as well as words, so a lost format counts like a lost letter.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/layout/frame_texts.h"
#include "engine/layout/frames_on_page.h"
#include "engine/layout/template_store.h"
#include "platform/base/string_table.h"
#include "support/tagged_picture.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(Templates, FillThePageTheyArePutOn) {
    TemplateOptions options;
    options.paper = {297, 420, {5, 5, 287, 410}};
    const PageTemplate page{"",  0,   kPaperTemplate,
                            210, 297, {{45, 10, 120, 120, 0, kPictureElement, {}, {}}}};
    const TemplateElement fitted = ArrangeTemplate(page, options).at(0);
    EXPECT_NEAR(fitted.boxX, 63.64, 0.01);
    // The height grows by 420 / 297 = 1.41414, so 120 becomes 169.697. The width's own ratio, 297
    // / 210 = 1.41429, would give 169.714 and miss the tolerance.
    EXPECT_NEAR(fitted.boxHeight, 169.70, 0.01);
    options.fitsToPaper = false;
    EXPECT_EQ(ArrangeTemplate(page, options), page.elements);

    options.paper = {};
    // The options are captured by reference, so a call uses them as they stand at that moment:
    // here the default paper, with fitsToPaper still off.
    const auto cells = [&](double width, double height) {
        return ArrangeTemplate(
            {"", 0, kPictureTemplate, 0, 0, {{0, 0, width, height, 0, kPictureElement, {}, {}}}},
            options);
    };
    ASSERT_EQ(cells(90, 130).size(), 4u);
    // Two cells of 90 with a gap of 5 take 185. With 200 usable, 15 are left over and half of that
    // goes to the left: border 5, rest 7.5, then one step of 90 + 5 to the second column.
    EXPECT_DOUBLE_EQ(cells(90, 130)[3].boxX, 5 + 7.5 + 95);
    // A cell wider than the usable 200 gives an empty list, not a cell that sticks out.
    EXPECT_TRUE(cells(201, 10).empty());
    for (const auto& [columns, rows] : {std::pair{2, 2}, {7, 3}, {33, 1}}) {
        const auto grid = MakeGridTemplate(columns, rows, options);
        ASSERT_TRUE(grid);
        EXPECT_EQ(ArrangeTemplate(*grid, options).size(), static_cast<size_t>(columns * rows));
    }
    // Too many columns give no template at all, so callers must test the result before they use
    // it.
    EXPECT_FALSE(MakeGridTemplate(99, 2, options));
    // What was generated once isn't counted anew.
    const auto four = MakeGridTemplate(2, 2, options);
    // A wider border could change how many cells fit, so it is set after the grid was made. The
    // four cells must still come out.
    options.minimumBorder = {12, 12};
    EXPECT_EQ(ArrangeTemplate(*four, options).size(), 4u);
}

TEST(Templates, TakeAndGiveTheTextThatIsSeen) {
    PageLayout layout;
    AppendFrame(layout, MakePictureFrame({"a.jpg", {3000, 2000}, 300, {}}, {}));
    LayoutFrame text;
    text.isTextFrame = true;
    text.outerText.text = MakeRichText("Summer");
    SetFrameRect(text, {10, 120, 50, 10});
    AppendFrame(layout, text);
    const TemplateOptions options;
    const PageTemplate page = CreateTemplateFromPage(layout, 1, "Wall", options.paper);
    ASSERT_EQ(page.elements.size(), 2u);
    // For a text element the words themselves travel in fontStyle.
    EXPECT_EQ(page.elements[1].fontStyle, "Summer");

    ApplyTemplateToPage(layout, 1, page, options);
    ASSERT_EQ(FramesOnPage(layout, 1, FrameKind::kTexts).size(), 1u);
    EXPECT_EQ(
        PlainText(layout.FindFrame(FramesOnPage(layout, 1, FrameKind::kTexts)[0])->outerText.text),
        "Summer");
    EXPECT_EQ(FramesOnPage(layout, 1, FrameKind::kFreeSlots).size(), 0u);
    // The slot counts as a frame of its own beside the picture in it and the text, which makes
    // three. None of them is a free slot, because the picture was taken up.
    EXPECT_EQ(FramesOnPage(layout, 1).size(), 3u);
}

// A changed setting puts the template onto the page again.
TEST(Templates, LeaveEverythingInItsPlaceWhenAppliedAgain) {
    const auto element = [](double x, double y, uint16_t type, const char* text) {
        return TemplateElement{x, y, 80, 50, 0, type, text, {}};
    };
    const PageTemplate page{
        "",
        0,
        kPaperTemplate,
        210,
        297,
        {element(10, 10, kPictureElement, ""), element(10, 70, kTextElement, "Text"),
         element(110, 10, kPictureElement, ""), element(110, 70, kTextElement, "Text")}};
    TemplateOptions options;
    PageLayout layout;
    ApplyTemplateToPage(layout, 1, page, options);
    const auto texts = [&] { return FramesOnPage(layout, 1, FrameKind::kTexts); };
    // Both lambdas search again at each call, since applying a template may replace the frames.
    const auto slots = [&] { return SlotsInReadingOrder(layout, 1, 297); };
    const uint32_t picture =
        AppendFrame(layout, MakePictureFrame({"a.jpg", {3000, 2000}, 300, {}}, {}));
    ASSERT_TRUE(ReplaceFramePicture(layout, slots().at(1), picture, {}));
    FrameTextBlock& typed = layout.FindFrame(texts().at(1))->outerText;
    EXPECT_TRUE(typed.IsEmpty()) << "what nobody has written isn't printed";
    // The inner assignment sets plainText and hands the same words on, so both forms of the text
    // agree.
    typed.text = MakeRichText(typed.plainText = "Summer");

    options.slotFitting.cropsToFill = true;
    ApplyTemplateToPage(layout, 1, page, options);
    // Picture and words were put into the second places on purpose: if they were simply dealt out
    // from the start, both would land in the first.
    EXPECT_EQ(layout.FindFrame(picture)->linkedLayer, slots().at(1));
    EXPECT_TRUE(layout.FindFrame(texts().at(0))->outerText.IsEmpty());
    EXPECT_EQ(PlainText(layout.FindFrame(texts().at(1))->outerText.text), "Summer");

    // One without texts: the words stay, and go back into the next one that has room.
    PageTemplate other = page;
    other.elements = {element(10, 10, kPictureElement, "")};
    ApplyTemplateToPage(layout, 1, other, options);
    // Of the two texts the one with words is left, and the empty one is gone.
    ASSERT_EQ(texts().size(), 1u);
    EXPECT_EQ(layout.FindFrame(picture)->linkedLayer, slots().at(0));
    ApplyTemplateToPage(layout, 1, page, options);
    ASSERT_EQ(texts().size(), 2u);
    // The words were second before, but that place was lost with the template without texts, so
    // they now fill the first text.
    EXPECT_EQ(PlainText(layout.FindFrame(texts().at(0))->outerText.text), "Summer");
}

TEST(Templates, AreKeptInTheirFolders) {
    const test::TempFolder folder;
    TemplateStore store(folder.File("Templates/"));
    store.InstallTemplates();
    // Installing twice must leave 26 entries, not two of each.
    store.InstallTemplates();
    store.ScanFolder();
    EXPECT_EQ(store.Entries().size(), 26u);
    const TemplateEntry* const size =
        store.FindByFile("Generate Photo Sizes/Portrait/10x15 cm - 4x6 inch.xml");
    ASSERT_TRUE(size);
    EXPECT_EQ(size->page.name, "10x15 cm / 4x6 inch");

    // The slashes and dots must not lead out of the folder: the path made from this name still has
    // Userdefined as its parent.
    const std::string file = UserTemplateFile("../../x");
    EXPECT_TRUE(IsUserTemplate(file));
    ASSERT_TRUE(store.WriteTemplate(size->page, file));
    EXPECT_EQ(std::filesystem::path(store.MakeTemplatePath(file)).parent_path().filename(),
              "Userdefined");
    // This link leads back to the folder above the templates. A scan that followed it would meet
    // the same files again, but the count grows by just the one written template.
    std::filesystem::create_directory_symlink(folder.Path(), folder.File("Templates/loop"));
    store.ScanFolder();
    EXPECT_EQ(store.Entries().size(), 27u);
    EXPECT_TRUE(store.DeleteTemplate(file));
    EXPECT_FALSE(store.DeleteTemplate("../other.xml"));
    EXPECT_FALSE(store.HasFile(file));

    SetLanguage("pl");
    const std::string polish = UserTemplateFile("x");
    // The language is shared by the whole process, so it has to go back before the next names are
    // made.
    SetLanguage("en");
    EXPECT_NE(polish, UserTemplateFile("x"));
    EXPECT_TRUE(IsUserTemplate(polish)) << "made before the language changed";
    EXPECT_FALSE(IsUserTemplate("Basic Layouts/x.xml"));
}

TEST(FrameTexts, FieldsBecomeTheValuesOfThePicture) {
    const test::TempFolder folder;
    // The name has letters outside ASCII and braces, which are special characters in RTF.
    const std::string path = folder.File("żółw {1}.tif");
    TiffDirectory tags;
    tags.SetTagText(kTagModel, "X-1");
    test::WriteTaggedPicture(path, tags, 30, 20);
    RichFormat bold;
    bold.bold = true;
    const auto expand = [&](std::vector<RichRun> runs, const std::string& picture) {
        return ExpandPlaceholders({{{RichAlign::kLeft, std::move(runs)}}}, picture)
            .paragraphs[0]
            .runs;
    };
    using Runs = std::vector<RichRun>;
    // Field names match in any case, a known field without a value becomes nothing, an unknown one
    // stays as typed, and a lone < starts no field.
    EXPECT_EQ(expand({{"<a<%fileName>, <%MODEL><%gpsLat><%foo>", {}}}, path),
              (Runs{{"<ażółw {1}.tif, X-1<%foo>", {}}}));
    // A part of the field was made bold.
    EXPECT_EQ(expand({{"by <%mo", {}}, {"del> >", bold}}, path),
              (Runs{{"by X-1", {}}, {" >", bold}}));
    EXPECT_EQ(expand({{"<%filePath>", {}}}, ""), (Runs{{"", {}}}));
    EXPECT_EQ(expand({{"<%currDate>", {}}}, "")[0].text.size(), 10u);
    const RichText copy =
        ExpandPlaceholders(MakeRichText("<%fileName>, <%model>"), path, "/a/b.jpg");
    // With a third argument the file name comes from there, while the model is still read from the
    // picture itself.
    EXPECT_EQ(PlainText(copy), "b.jpg, X-1");
}

TEST(FrameTexts, FieldsComeBackWhenATextIsEditedAgain) {
    const std::string path = "/a/house.tif";
    for (const std::string typed :
         {"<%fileName>", "At <%fileName>, <%filePath>", "<%gpsLat><%fileName>\n<%model>", "<%foo>",
          "house.tif <%fileName>", "Plain", ""}) {
        const RichText fields = MakeRichText(typed);
        const RichText shown = ExpandPlaceholders(fields, path);
        // Fields without a value leave no trace in the shown text, and a typed "house.tif" looks
        // just like the field's value. Both have to come back as they were typed.
        EXPECT_EQ(PlainText(RestorePlaceholders(shown, typed, path)), typed);
    }
    const auto restore = [&](const char* shown, const char* typed) {
        return PlainText(RestorePlaceholders(MakeRichText(shown), typed, path));
    };
    // The date is not today's, so the field is found by the words around it or the form of the
    // date, not by today's value.
    EXPECT_EQ(restore("On 24.12.2020: house.tif", "On <%currDate>: <%fileName>"),
              "On <%currDate>: <%fileName>");
    EXPECT_EQ(restore("Something else", "At <%fileName>"), "Something else");
}

TEST(FrameTexts, LongTextsAreCutAtACharacter) {
    RichText text{{{RichAlign::kLeft, {{"Short", {}}}}}};
    EXPECT_FALSE(CutRichText(text));
    std::string many;
    while (many.size() < 9000) many += "東";
    text.paragraphs.push_back({RichAlign::kCenter, {{many, {}}}});
    EXPECT_TRUE(CutRichText(text));
    const std::string rtf = WriteRtf(text);
    EXPECT_LE(rtf.size(), kMaxFrameText);
    // The limit holds for the RTF bytes, not for the characters, and the cut may waste fewer than
    // 20 of them.
    EXPECT_GT(rtf.size(), kMaxFrameText - 20);
    EXPECT_EQ(ParseRtf(rtf), text);
}

}  // namespace
}  // namespace qm
