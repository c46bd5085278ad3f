/*
 * Checks the reading and writing of RTF in both directions: hand-written RTF must parse to the
 * expected paragraphs and runs, and what WriteRtf makes of them must parse to the same again.
 * Texts alone are compared through PlainOf. The last test feeds cut and altered input, where the
 * parser only has to come back, plus extreme nesting and numbers for which the text must survive.
 */
#include "platform/base/rich_text.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qm {
namespace {

// The words for refused input keep it apart from RTF that is valid but holds no text.
std::string PlainOf(std::string_view rtf) {
    const auto text = ParseRtf(rtf);
    return text ? PlainText(*text) : "no RTF";
}

TEST(RichText, ReadsFormatsFontsAndColours) {
    const auto text = ParseRtf(
        "{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0\\froman\\fcharset0 Times New Roman;}{\\f1\\fswiss "
        "Arial;}}{\\colortbl ;\\red255\\green0\\blue10;}{\\*\\generator Anything;}\\viewkind4\r\n"
        "\\pard\\qc\\f1\\fs20 Plain {\\b bold \\cf1 red} again\\par\\pard\\f0\\fs30 End\\par}");
    ASSERT_TRUE(text);
    // RTF counts font sizes in half points, so \fs20 is 10 points and \fs30 is 15.
    const RichFormat plain{.face = "Arial", .points = 10};
    RichFormat bold = plain, red = plain;
    bold.bold = red.bold = true;
    red.color = RGB(255, 0, 10);
    const RichText expected{{
        {RichAlign::kCenter, {{"Plain ", plain}, {"bold ", bold}, {"red", red}, {" again", plain}}},
        {RichAlign::kLeft, {{"End", {.face = "Times New Roman", .points = 15}}}},
    }};
    EXPECT_EQ(*text, expected);
    EXPECT_EQ(ParseRtf(WriteRtf(expected)), expected);
}

TEST(RichText, AnEmptyParagraphKeepsItsFormat) {
    const auto text = ParseRtf(
        "{\\rtf1{\\fonttbl{\\f0 Times;}{\\f1 Arial;}}\\uc1\\pard\\f0\\fs30 \\f1\\fs20\\par}");
    ASSERT_TRUE(text);
    // Two formats are set before the paragraph ends without text; the later one, Arial at 10
    // points, stays with the empty run.
    const RichText expected{{{RichAlign::kLeft, {{"", {.face = "Arial", .points = 10}}}}}};
    EXPECT_EQ(*text, expected);
    EXPECT_EQ(ParseRtf(WriteRtf(expected)), expected);
}

TEST(RichText, ReadsCharactersInAllTheirForms) {
    const std::pair<const char*, const char*> cases[] = {
        {"{\\rtf1 a\\{b\\}\\\\c}", "a{b}\\c"},
        {"{\\rtf1 \\'fc\\'80\\'A9}", "ü€©"},
        {"{\\rtf1 \\u8364?x}", "€x"},
        {"{\\rtf1\\uc2 \\u-4096??x}", "\xEF\x80\x80x"},
        {"{\\rtf1 \\u-10179?\\u-8704?}", "\xF0\x9F\x98\x80"},
        {"{\\rtf1 写真.tif}", "写真.tif"},
        {"{\\rtf1 \xFC}", "ü"},
        {"{\\rtf1 one\\line two\\par\ntwo\\tab x}", "one\ntwo\ntwo\tx"},
        {"{\\rtf1{\\pict 0102}{\\info{\\title T}}x}y", "x"},
        {"{\\rtf1 cut {\\b off", "cut off"},
        {"{\\rtf1 cut\\", "cut"},
        {"", "no RTF"},
        {"plain", "no RTF"},
    };
    for (const auto& [rtf, plain] : cases) EXPECT_EQ(PlainOf(rtf), plain) << rtf;
}

TEST(RichText, WritesWhatItReads) {
    // Holds what could be mistaken for markup: braces, a backslash, and a text "-5" that would
    // become the parameter of a control word written directly before it.
    const RichText text{{
        {RichAlign::kJustify, {{"Ärger {\\} 写真 😀\tx\ny", {.underline = true}}}},
        {RichAlign::kRight, {{"", {}}}},
        {RichAlign::kLeft, {{"-5", {.face = "DejaVu Sans", .points = 7.5, .italic = true}}}},
    }};
    const std::string rtf = WriteRtf(text);
    // Characters beyond ASCII have to be written as escapes.
    EXPECT_TRUE(std::all_of(rtf.begin(), rtf.end(), [](char c) { return c > 0; }));
    EXPECT_EQ(ParseRtf(rtf), text);
}

TEST(RichText, SurvivesDamage) {
    const std::string good = WriteRtf({{{RichAlign::kLeft, {{"Text é", {.color = 5}}}}}});
    for (size_t i = 0; i < good.size(); ++i) {
        ParseRtf(std::string_view(good).substr(0, i));
        for (char c : {'{', '}', '\\', '9', '\xFF'}) {
            std::string damaged = good;
            damaged[i] = c;
            ParseRtf(damaged);
        }
    }
    // Depth must not be limited by the call stack: x lies within 100000 open groups, and y after
    // them still counts.
    EXPECT_EQ(PlainOf("{\\rtf1" + std::string(100000, '{') + "x" + std::string(100000, '}') + "y}"),
              "xy");
    EXPECT_EQ(PlainOf("{\\rtf1\\fs99999999999999999999 x}"), "x");
}

}  // namespace
}  // namespace qm
