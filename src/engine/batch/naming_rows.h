// The names of a batch as people compose them: a few rows, each of which is a fixed text or a
// counter with a number of digits. The dialog for output settings shows the rows; the template is
// what is stored.
#pragma once

#include <string>
#include <vector>

#include "engine/batch/file_name_template.h"

namespace qm {

constexpr int kMostNamingRows = 8;
constexpr int kMostIndexDigits = 5;

// "{4-Digit Index}": the text of a row that stands for a counter.
std::string GetIndexLabel(int digits);

// From a template or a plain name. There is always a counter.
std::vector<std::string> SplitNameIntoRows(const std::string& name);
std::string JoinNamingRows(const std::vector<std::string>& rows, int counterOffset);
// With the usual name in place of the texts, for rows that make no usable file name.
std::string RepairNamingRows(const std::vector<std::string>& rows, int counterOffset);

}  // namespace qm
