/*
 * Checks the tree of named elements behind the preference files: how numbers, flags and texts are
 * written, how loosely they are read back, and which limits and failures are reported. Most tests
 * build or parse a document and compare its formatted text, with the changing header cut off. The
 * last ones go through real files and through randomly damaged text.
 */
#include "engine/settings/pref_document.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "engine/settings/resource_file.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// What follows the header lines.
std::string Elements(const PrefDocument& document) {
    // The 4 skips the blank line itself. Tabs and line breaks after it stay, since these tests
    // compare the layout too.
    const std::string text = document.Format();
    return text.substr(text.find("\r\n\r\n", text.find("File created")) + 4);
}

TEST(PrefDocument, WritesOneTagInALine) {
    PrefDocument document;
    document.root = PrefNode("Preferences");
    addPrefChildNumber(document.root, "A", 2.2);
    EXPECT_EQ(Elements(document),
              "<Preferences>\r\n\t<A>\r\n\t\t2.20\r\n\t</A>\r\n</Preferences>\r\n");
    EXPECT_TRUE(document.Format().starts_with(
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n\r\n"
        "<!DOCTYPE Preferences>\r\n\r\n<!-- XML Preference file, written by Quillomere"));
}

TEST(PrefDocument, WritesValuesInTheirForms) {
    PrefDocument document;
    // A fresh root for each value keeps the repeated name "v" from being refused as taken, and
    // makes the last child the one just added.
    const auto written = [&](auto add) {
        document.root = PrefNode("R");
        add(document.root);
        return document.root.Last().Text();
    };
    const auto number = [&](auto value) {
        return written([&](PrefNode& root) { addPrefChildNumber(root, "v", value); });
    };
    const auto flag = [&](uint8_t value) {
        return written([&](PrefNode& root) { addPrefChildBool(root, "v", value); });
    };
    EXPECT_EQ(number(500000), "500000.00");
    // 0.125 is exact in binary, so this is a true tie. It goes up, where printf would normally
    // round to the even 0.12.
    EXPECT_EQ(number(0.125), "0.13");
    EXPECT_EQ(number(int8_t{-2}), "-2.00");
    EXPECT_EQ(number(4294967295u), "4294967295.00");
    // Two decimals would turn this into 0.00, so small values get more of them.
    EXPECT_EQ(number(0.00016f), "0.00016");
    EXPECT_EQ(number(0.0), "0.00");
    EXPECT_EQ(flag(1), "TRUE");
    EXPECT_EQ(flag(0), "FALSE");
    // A flag other than 0 or 1 is written as a number, which keeps its value.
    EXPECT_EQ(flag(5), "5.00");
}

TEST(PrefDocument, ReadsTextsAsNumbers) {
    // Reading stops at a second point or an unknown character, but a minus between digits only
    // turns the sign: "12-3" gives 123, then -123.
    const struct {
        const char* text;
        double number;
    } cases[] = {{"-12.5", -12.5}, {"1.2.3", 1.2}, {"12x", 12},  {"12-3", -123}, {"+.5", 0.5},
                 {"TRUE", 1},      {"true", 1},    {"FALSE", 0}, {"", 0},        {"x1", 0},
                 {"-2.00", -2},    {"1e3", 1},     {"2,5", 2}};
    for (const auto& [text, number] : cases) {
        PrefNode node("v");
        // An element that never got a text has no number, unlike one with an empty text, which
        // reads as 0.
        EXPECT_EQ(node.Number<double>(), std::nullopt);
        node.SetText(text);
        EXPECT_EQ(node.Number<double>(), number) << text;
    }
    PrefNode node("v");
    node.SetText("-2.90");
    // The fraction is cut off first, giving -2, which then wraps around to 256 - 2 = 254.
    EXPECT_EQ(node.Number<uint8_t>(), 254);
    EXPECT_EQ(node.Number<int32_t>(), -2);
    // 400 digits are beyond the range of a double, which ends near 1.8e308.
    node.SetText(std::string(400, '9'));
    EXPECT_EQ(node.Number<int32_t>(), 0);
}

TEST(PrefDocument, ReadsForgivingly) {
    const struct {
        const char* what;
        const char* text;
        const char* elements;
    } cases[] = {
        {"codes", "<R>a%2Fb%3Bc 50%25 %41 %%25 %</R>",
         "<R>\r\n\ta%2Fb%3Bc 50%25 %2541 %25%2525 %25\r\n</R>\r\n"},
        {"blanks around a value", "<R> \t two words \t\r\n</R>", "<R>\r\n\ttwo words\r\n</R>\r\n"},
        {"attribute", "<R><A x=1>5</A><B></B></R>",
         "<R>\r\n\t<A x=1>\r\n\t\t5\r\n\t</A x=1>\r\n</R>\r\n"},
        {"empty element", "<R><A/><B>1</B></R>", "<R>\r\n\t<B>\r\n\t\t1\r\n\t</B>\r\n</R>\r\n"},
        {"comments", "<!-- a > b --><R><!--><A></A></R>", "<R>\r\n\t<A>\r\n\t</A>\r\n</R>\r\n"},
        {"second text of an element", "<R>1<A></A>2</R>",
         "<R>\r\n\t1\r\n\t<A>\r\n\t</A>\r\n</R>\r\n"},
        {"text behind the root", "<R></R><S></S>", "<R>\r\n</R>\r\n"},
        {"cut", "<R><A>1</A><B", "<R>\r\n\t<A>\r\n\t\t1\r\n\t</A>\r\n</R>\r\n"},
        {"wrong order", "<R><A></R></A><B></B>", "<R>\r\n\t<A>\r\n\t</A>\r\n</R>\r\n"},
    };
    for (const auto& [what, text, elements] : cases) {
        PrefDocument document;
        document.Parse(text);
        EXPECT_EQ(Elements(document), elements) << what;
    }
}

TEST(PrefDocument, LimitsAndRefusals) {
    PrefNode parent("R");
    EXPECT_EQ(addPrefChild(parent, ""), PrefResult::NoName);
    EXPECT_EQ(addPrefChild(parent, "a"), PrefResult::Done);
    EXPECT_EQ(addPrefChild(parent, "a"), PrefResult::NameTaken);
    // Names differ by case, so "A" is not a repeat of "a".
    EXPECT_EQ(addPrefChild(parent, "A"), PrefResult::Done);
    // The two children above count towards the limit of 1280.
    while (parent.Children().size() < 1280) {
        ASSERT_EQ(addPrefChildNumber(parent, "n", 1, Repeats::kAllowed), PrefResult::Done);
    }
    EXPECT_EQ(addPrefChildNumber(parent, "n", 1, Repeats::kAllowed), PrefResult::Full);

    // Elements inside each other without end must not use up the stack.
    std::string deep;
    for (int i = 0; i < 1000000; ++i) deep += "<a>";
    PrefDocument document;
    document.Parse(deep);
    EXPECT_EQ(document.root.Name(), "a");
}

TEST(PrefDocument, SavesBesideItsStore) {
    const test::TempFolder folder;
    ResourceFile store;
    PrefDocument document;
    document.root = PrefNode("R");
    addPrefChildString(document.root, "path", "C:\\pictures/a,b {1}\n%41 \u00e4");
    // The file name is derived from the store's, so a store that isn't open gives no place to
    // save.
    EXPECT_EQ(saveNamedPrefDocument(store, "DFLT", document), PrefResult::NotWritten);
    ASSERT_TRUE(store.Open(folder.File("QMApp (x).prf")));
    EXPECT_EQ(saveNamedPrefDocument(store, "DFLT", document), PrefResult::Done);

    PrefDocument loaded;
    EXPECT_EQ(loaded.LoadFile(folder.File("QMApp (x)_DFLT.xpf")), PrefResult::Done);
    EXPECT_EQ(loaded.root.Last().Text(), "C:\\pictures/a,b {1}\n%41 \u00e4");
    EXPECT_EQ(Elements(loaded), Elements(document));

    // Save puts its own extension in place of the given one: image.txt becomes image.xml.
    EXPECT_EQ(loaded.Save(folder.File("image.txt")), PrefResult::Done);
    EXPECT_EQ(loaded.LoadFile(folder.File("image.xml")), PrefResult::Done);
    EXPECT_EQ(loaded.LoadFile(folder.File("missing.xml")), PrefResult::NotReadable);
    // The temporary stream closes at the end of the statement, so the empty file exists before it
    // is loaded.
    std::ofstream(folder.File("empty.xml"));
    EXPECT_EQ(loaded.LoadFile(folder.File("empty.xml")), PrefResult::Empty);
    // A failed load doesn't keep the elements of the document loaded before.
    EXPECT_TRUE(loaded.root.Children().empty());
    EXPECT_EQ(loaded.SaveAs(folder.File("missing/a.xml")), PrefResult::NotWritten);
}

TEST(PrefDocument, SurvivesDamage) {
    PrefDocument document;
    document.root = PrefNode("Root");
    for (const char* name : {"one", "two"}) {
        addPrefChild(document.root, name);
        addPrefChildNumber(document.root.Last(), "value", 1.5);
        addPrefChildString(document.root.Last(), "text", "a/b");
    }
    const std::string text = document.Format();
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(3);
    for (int round = 0; round < 5000; ++round) {
        std::string damaged = text.substr(0, text.size() - random() % 100);
        // Flips exactly one bit of one byte, after up to 99 bytes were cut from the end.
        damaged[random() % damaged.size()] ^= static_cast<char>(1 << random() % 8);
        // Nothing is compared: the test fails by crashing or hanging. The document is reused, so
        // each parse also has to cope with what the last one left.
        document.Parse(damaged);
        document.Format();
    }
}

}  // namespace
}  // namespace qm
