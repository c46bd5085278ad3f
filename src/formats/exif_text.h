// Turns a tag of a picture into the texts that people read: its label and its value. The page
// layout and the information pane use them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "formats/image_reader.h"

namespace qm {

struct ExifTagRow {
    uint16_t group = 0;
    uint16_t tag = 0;
    uint16_t labelId = 0;  // string table
    uint32_t color = 0;    // COLORREF
};

struct ExifTagText {
    std::string label;
    std::string value;
};

// All tags that have a label, in the order in which they are shown.
const std::vector<ExifTagRow>& ExifTagRows();
ExifTagText FormatExifTagText(const ImageTagRequest& tag);

}  // namespace qm
