#include "engine/batch/naming_rows.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

using Rows = std::vector<std::string>;

TEST(NamingRows, SplitsStoredNames) {
    const struct {
        std::string name;
        Rows rows;
    } cases[] = {
        {"%nWBatch Pict%Ix04-0-1", {"Batch Pict", "{4-Digit Index}"}},
        {"Holiday", {"Holiday", "{4-Digit Index}"}},
        {"%Ix02-0-01%nW of film", {"{2-Digit Index}", " of film"}},
        // No row can stand for this counter.
        {"%nWa%Ix09-0-01", {"a", "{4-Digit Index}"}},
        // The counter takes the place of the last text when there are too many rows.
        {"%nW1%nW2%nW3%nW4%nW5%nW6%nW7%nW8%nW9",
         {"1", "2", "3", "4", "5", "6", "7", "{4-Digit Index}"}},
    };
    for (const auto& [name, rows] : cases) EXPECT_EQ(SplitNameIntoRows(name), rows) << name;
}

TEST(NamingRows, JoinsAndRepairsRows) {
    const Rows rows{"Film", "", "{3-Digit Index}", "-x"};
    EXPECT_EQ(JoinNamingRows(rows, 6), "%nWFilm%Ix03-6-01%nW-x");
    EXPECT_EQ(RepairNamingRows(rows, 6), "%nWBatch Pict%Ix03-6-01");
    EXPECT_EQ(JoinNamingRows({"", ""}, 0), "");
}

}  // namespace
}  // namespace qm
