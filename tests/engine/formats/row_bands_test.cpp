#include "engine/formats/row_bands.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace qm {
namespace {

// A row of 16-bit samples takes 20000 bytes, so a unit of 7 rows is already larger than either
// buffer size used below.
constexpr int32_t kWidth = 10000;
constexpr int32_t kHeight = 2000;

// All samples of a row have the number of the row. Rows from `m_end` on are missing.
class NumberedRows : public RowDecoder {
 public:
    explicit NumberedRows(int32_t end = kHeight) : m_end(end) {
        m_format = {.width = kWidth, .height = kHeight, .channels = 1, .bits = 16, .unitRows = 7};
    }
    int32_t DecodeRows(int32_t, const Rows<uint8_t>&, ImageError&) override { return 0; }
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) override {
        EXPECT_LE(first + rows.count, kHeight);
        // Missing rows are filled too, so the zeros expected for them later can't come from here.
        for (int32_t row = 0; row < rows.count; ++row)
            std::fill_n(rows.Row(row), rows.width, static_cast<uint16_t>(first + row));
        // Asked for 7 rows from 1232 with the end at 1234, this reports bad data and returns 2,
        // the number of good rows.
        if (first + rows.count > m_end) result = kReadBadData;
        return std::clamp(m_end - first, 0, rows.count);
    }

 private:
    int32_t m_end;
};

TEST(RowBands, ServesTheRightRowHoweverItIsAskedFor) {
    for (const int64_t bufferBytes : {0, 100000}) {
        // Each row is finished once, whichever way it comes.
        RowBands<uint16_t> bands(std::make_unique<NumberedRows>(), bufferBytes,
                                 [](const Rows<uint16_t>& rows) {
                                     // Finishing a row twice would add 20000, and skipping it
                                     // nothing; `check` tells both from the right value.
                                     for (int32_t row = 0; row < rows.count; ++row)
                                         rows.At(5, row) += 10000;
                                 });
        const auto check = [&](int32_t row) {
            ImageError result = kReadFailed;
            const Rows<const uint16_t> samples = bands.Row(row, result);
            ASSERT_EQ(result, kNoImageError);
            ASSERT_EQ(samples.At(5, 0), row + 10000);
            ASSERT_EQ(samples.At(kWidth - 1, 0), row);
        };
        for (int32_t row = 0; row < kHeight; ++row) check(row);
        // Jumping back to the start and then ahead in steps leaves the order in which the rows
        // were first read.
        for (int32_t row = 0; row < kHeight; row += 40) check(row);
        std::mt19937 random(1);
        for (int i = 0; i < 50; ++i) {
            const auto start = static_cast<int32_t>(random() % (kHeight - 200));
            for (int32_t row = start; row < start + 200; ++row) check(row);
        }
    }
}

TEST(RowBands, TellsFromWhereOnRowsAreMissing) {
    constexpr int32_t kEnd = 1234;
    RowBands<uint16_t> bands(std::make_unique<NumberedRows>(kEnd), 100000, {});
    for (int32_t row = 0; row < kHeight; ++row) {
        ImageError result = kReadFailed;
        const Rows<const uint16_t> samples = bands.Row(row, result);
        // Good rows that share a band with missing ones must still come without an error.
        ASSERT_EQ(result, row < kEnd ? kNoImageError : kReadBadData) << row;
        ASSERT_EQ(samples.At(0, 0), row < kEnd ? row : 0);
    }
}

}  // namespace
}  // namespace qm
