/*
 * Checks the ring of colour rows, of which six columns show at a time. Scrolling wraps round:
 * twelve rows moved back by one show rows 11, 0 and then 1 to 4, and row 5 is hidden. Row 0 is
 * selected from the start, which the tests of hidden rows and of toggling both rely on.
 */
#include "engine/selective/row_choice.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(RowChoice, ScrollsRoundTheTwelveColours) {
    RowChoice rows(kTwelveColors);
    rows.Scroll(-1);
    EXPECT_EQ(rows.RowOfColumn(0), 11);
    EXPECT_EQ(rows.RowOfColumn(1), 0);
    EXPECT_EQ(rows.ColumnOfRow(4), 5);
    EXPECT_FALSE(rows.ColumnOfRow(5));
    for (int row = 0; row < kColorRanges; ++row) {
        rows.BringIntoView(row);
        EXPECT_TRUE(rows.ColumnOfRow(row)) << row;
    }
}

TEST(RowChoice, TellsOnWhichSideSelectedRowsAreHidden) {
    RowChoice rows(kTwelveColors);
    EXPECT_FALSE(rows.FindHiddenSelection().isLeft || rows.FindHiddenSelection().isRight);
    rows.ScrollTo(1);  // the first row has just gone to the left
    EXPECT_TRUE(rows.FindHiddenSelection().isLeft);
    EXPECT_FALSE(rows.FindHiddenSelection().isRight);
    rows.ScrollTo(6);  // and comes back from the right
    EXPECT_FALSE(rows.FindHiddenSelection().isLeft);
    EXPECT_TRUE(rows.FindHiddenSelection().isRight);
}

TEST(RowChoice, KeepsOneRowSelectedWhichIsTheCurrentOne) {
    RowChoice rows(kSixColors);
    // Row 0 is the one selected row here, so toggling it has to leave it on.
    rows.Toggle(0);
    EXPECT_TRUE(rows.IsSelected(0));
    rows.Toggle(3);
    EXPECT_EQ(rows.CountSelected(), 2);
    rows.Toggle(0);
    EXPECT_FALSE(rows.IsSelected(0));
    EXPECT_EQ(rows.Current(), 3);
    rows.SelectAll();
    EXPECT_EQ(rows.CountSelected(), 6);
}

}  // namespace
}  // namespace qm
