// What a camera and other programs noted in a picture file, as rows of a label and a value. The
// magnifier of the light table shows the most important ones, the dialog all of them.
#pragma once

#include <string>
#include <vector>

#include "platform/base/types.h"

namespace qm {

struct ExifRow {
    std::string label;
    std::string value;
    COLORREF color = 0;  // behind it; each group has its own
};
// In a fixed order. Empty for files without such notes. With `brief` only what photographers look
// for, with shorter labels.
std::vector<ExifRow> ReadExifRows(const std::string& path, bool brief);

}  // namespace qm
