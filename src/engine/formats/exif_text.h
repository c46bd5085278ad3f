// Turns a tag of a picture into the texts that people read: its label and its value. The page
// layout and the information pane of the light table use them. Which tags there are, and how each
// is written, stands in resources/exif/tags.txt.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/formats/image_reader.h"

namespace qm {

struct ExifTagRow {
    uint16_t group = 0;  // as in `ImageTagRequest`
    uint16_t tag = 0;
    uint16_t labelId = 0;    // text number; 0: the row only helps to find others
    uint16_t valueType = 0;  // to preset in the request
    uint32_t color = 0;      // COLORREF of the row in lists

    std::string format;
    std::string before;
    std::string after;
    std::vector<std::pair<std::string, int>> names;  // values that have a text of their own
};

// All tags that people get to see, in the order in which they are shown.
const std::vector<ExifTagRow>& ExifTagRows();
// The whole list as questions for `ImageReader::GetTags`, one for each row.
std::vector<ImageTagRequest> ExifTagRequests();

struct ExifTagText {
    std::string label;
    std::string value;
};
// Both texts are empty for tags that aren't in the list.
ExifTagText FormatExifTagText(const ImageTagRequest& tag);

enum class TagTextStyle { kPlain, kCharacters, kReduced, kDecimal };
// A value as it is: numbers with "," between them, fractions as "1/125" or with `decimals`. At most
// 255 characters.
std::string FormatTagValue(const TagValue& value, TagTextStyle style, int decimals = 0);

}  // namespace qm
