// Formatted text as paragraphs of runs, and its stored form, RTF. The page layout keeps, measures,
// draws and edits the texts of its frames this way; platform/rich_text.h does the drawing.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace qm {

struct RichFormat {
    std::string face = "Arial";
    double points = 10;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    COLORREF color = 0;
    bool operator==(const RichFormat&) const = default;
};

struct RichRun {
    std::string text;  // UTF-8; "\n" is a line break inside the paragraph
    RichFormat format;
    bool operator==(const RichRun&) const = default;
};

enum class RichAlign { kLeft, kCenter, kRight, kJustify };

struct RichParagraph {
    RichAlign align = RichAlign::kLeft;
    std::vector<RichRun> runs;  // an empty paragraph has one run without text, for its format
    bool operator==(const RichParagraph&) const = default;
};

struct RichText {
    std::vector<RichParagraph> paragraphs;
    bool operator==(const RichText&) const = default;
};

// Nothing when the data doesn't begin like RTF. What it doesn't know is left out; a text that was
// cut off is read as far as it goes. Bytes above 127 may be UTF-8 or Windows-1252.
std::optional<RichText> ParseRtf(std::string_view rtf);
std::string WriteRtf(const RichText& text);  // plain ASCII

// Paragraphs and line breaks end with "\n", except for the last paragraph.
std::string PlainText(const RichText& text);

}  // namespace qm
