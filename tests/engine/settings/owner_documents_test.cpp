// Documents that carry records of other rooms.
#include <gtest/gtest.h>

#include "engine/settings/current_image_document.h"
#include "engine/settings/hot_folder_document.h"
#include "engine/settings/template_document.h"

namespace qm {
namespace {

// Going through text makes a value survive formatting and parsing, not just the copy in memory.
PrefDocument Parsed(const std::string& text) {
    PrefDocument document;
    document.Parse(text);
    return document;
}

// Elements only, without blanks.
std::string Compact(const PrefDocument& document) {
    std::string text = document.Format();
    // The search for the blank line starts at "File created" because the header has earlier blank
    // lines. The line breaks left at the front go in the next step.
    text.erase(0, text.find("\r\n\r\n", text.find("File created")));
    std::erase_if(text, [](char c) { return c == '\r' || c == '\n' || c == '\t'; });
    return text;
}

TEST(CurrentImageDocument, LeavesOutWhatIsNotSet) {
    PrefDocument document;
    writeCurrentImageDocument(document, {.imagePath = "/a.jpg"});
    // The slash in the path is written as %2F. The colormatch element appears even without a
    // value, while the other unset members leave no element.
    EXPECT_EQ(
        Compact(document),
        "<CurrentImage><CurrentImage_Data><CurrentImage_VersionId>1.00</CurrentImage_VersionId>"
        "<CurrentImage_imagePath>%2Fa.jpg</CurrentImage_imagePath><CurrentImage_inputColormatch>"
        "</CurrentImage_inputColormatch></CurrentImage_Data></CurrentImage>");
    const CurrentImageRecord whole = {"/b.tif", 2, "/in.icc", "/work.icc", "12:00"};
    // The same document is written again without clearing it, so the new record has to replace the
    // old one.
    writeCurrentImageDocument(document, whole);
    CurrentImageRecord record;
    EXPECT_TRUE(readCurrentImageDocument(Parsed(document.Format()), record));
    EXPECT_EQ(record, whole);

    std::string other = document.Format();
    other.replace(other.find("1.00"), 4, "2.00");
    // Starting from an empty record shows that a refused version leaves nothing behind in it.
    record = {};
    EXPECT_FALSE(readCurrentImageDocument(Parsed(other), record));
    EXPECT_EQ(record, CurrentImageRecord());
    EXPECT_FALSE(readCurrentImageDocument(Parsed("<CurrentImage></CurrentImage>"), record));
}

TEST(HotFolderDocument, ComesBackAsItWas) {
    std::vector<HotFolderSettings> folders(2);
    folders[0] = {"first", 1,  "/in/", "/out/", "/done/", "/bad/", 128, 129, 1,  0,  2,   3,
                  1,       90, 1,      0,       1,        2,       1,   7,   80, 10, 500, 1};
    // Only the name is set here, so the defaults of all other members must come back too.
    folders[1].name = "second";
    PrefDocument document;
    writeHotFolderDocument(document, folders);
    EXPECT_EQ(readHotFolderDocument(Parsed(document.Format())), folders);
    // An empty list must also remove the two entries written before, leaving just the root.
    writeHotFolderDocument(document, {});
    EXPECT_EQ(Compact(document), "<TintcourierPreferences></TintcourierPreferences>");
}

TEST(HotFolderDocument, TrustsEntriesMoreThanTheirCount) {
    const auto names = [](const std::string& elements) {
        std::string found;
        for (const auto& folder : readHotFolderDocument(
                 Parsed("<TintcourierPreferences>" + elements + "</TintcourierPreferences>"))) {
            found += folder.name;
        }
        return found;
    };
    // The element x is unknown to the reader and must not disturb the entry.
    const auto entry = [](const std::string& name) {
        return "<HotFolder_Entry><name>" + name + "</name><x>1</x></HotFolder_Entry>";
    };
    const auto count = [](const std::string& n) {
        return "<HotFolder_count>" + n + "</HotFolder_count>";
    };
    const std::string three = entry("a") + entry("b") + entry("c");
    EXPECT_EQ(names(count("2") + three), "ab");
    EXPECT_EQ(names(count("0") + three), "");
    // A huge count must not lead to a loop or an allocation of that size; the entries present set
    // the end.
    EXPECT_EQ(names(count("2000000000") + three), "abc");
    EXPECT_EQ(names(three), "");
    // The count holds from where it stands: "a" comes before it and is lost, "b" comes after it
    // and is taken.
    EXPECT_EQ(names(entry("a") + count("2") + entry("b")), "b");
}

PageTemplate TwoElements() {
    PageTemplate page = {"Contact", 0, 1, 2100, 2970, std::vector<TemplateElement>(2)};
    // The semicolon is one of the characters written as a code, so this text also tests the
    // coding.
    page.elements[0] = {1, 2, 30.5, 40, -90, 3, "Serif; 12", {}};
    // Only the fifth border is set. If writing or reading closed the gap before it, it would come
    // back in another place.
    page.elements[0].borders[4] = {1, 2, -3, 65535, 4, 5};
    // A box without width makes the whole template unusable, so the otherwise default element
    // needs a size.
    page.elements[1].boxWidth = page.elements[1].boxHeight = 1;
    return page;
}

TEST(TemplateDocument, ComesBackAsItWas) {
    const PageTemplate page = TwoElements();
    PrefDocument document;
    writeTemplateDocument(document, page);
    EXPECT_EQ(readTemplateDocument(Parsed(document.Format())), page);

    // An older version is converted rather than refused, but the font style comes out empty.
    std::string old = document.Format();
    old.replace(old.find("2.00"), 4, "1.00");
    const auto converted = readTemplateDocument(Parsed(old));
    ASSERT_TRUE(converted);
    EXPECT_EQ(converted->elements[0].type, 1);
    EXPECT_EQ(converted->elements[0].fontStyle, "");
}

TEST(TemplateDocument, RefusesUnusableOnes) {
    // Each case changes one thing in a page that is otherwise accepted, so a refusal can only come
    // from that change.
    const auto isValid = [](auto change) {
        PageTemplate page = TwoElements();
        change(page);
        PrefDocument document;
        writeTemplateDocument(document, page);
        return readTemplateDocument(document).has_value();
    };
    // A name or a name number is enough; the next case has neither, as TwoElements sets the number
    // to 0.
    EXPECT_TRUE(isValid([](PageTemplate& page) { page.name.clear(), page.nameId = 5; }));
    EXPECT_FALSE(isValid([](PageTemplate& page) { page.name.clear(); }));
    EXPECT_FALSE(isValid([](PageTemplate& page) { page.type = 0; }));
    EXPECT_FALSE(isValid([](PageTemplate& page) { page.paperWidth = -1; }));
    EXPECT_FALSE(isValid([](PageTemplate& page) { page.elements[1].boxWidth = 0; }));
}

TEST(TemplateDocument, TakesOnlyWhatThereIsRoomFor) {
    PageTemplate page = TwoElements();
    // The filling consists of copies of a valid element, so it is the limit that is tested and not
    // a refusal.
    page.elements.resize(130, page.elements[1]);
    PrefDocument document;
    writeTemplateDocument(document, page);
    // The two elements too many are dropped and the page is still accepted.
    EXPECT_EQ(readTemplateDocument(document)->elements.size(), 128u);

    // A seventh border takes the place of the fifth; values before the number don't count.
    std::string borders;
    // Border i has size i, so a size tells which entry landed in a place: the fourth place keeps
    // 4, the fifth ends with 7.
    for (int i = 1; i <= 7; ++i) {
        borders += "<Element_frame><Element_frame_size>" + std::to_string(i) +
                   "</Element_frame_size></Element_frame>";
    }
    // A version without decimals and a name number without a name are enough for this page to be
    // read.
    const auto read = readTemplateDocument(Parsed(
        "<Template><Template_Data><Template_VersionId>2</Template_VersionId><Template_nameId>1"
        "</Template_nameId><Template_type>1</Template_type><Template_PaperWidth>1"
        "</Template_PaperWidth><Template_PaperHeight>1</Template_PaperHeight><Template_Element>"
        "<Element_angle>5</Element_angle><Element_Id>1</Element_Id><Element_box_h>1</Element_box_h>"
        "<Element_box_v>1</Element_box_v>" +
        borders + "</Template_Element></Template_Data></Template>"));
    // The lines below dereference the result, so the test must stop here if there is none.
    ASSERT_TRUE(read);
    EXPECT_EQ(read->elements[0].angle, 0);
    EXPECT_EQ(read->elements[0].borders[3].size, 4);
    EXPECT_EQ(read->elements[0].borders[4].size, 7);
}

}  // namespace
}  // namespace qm
