/*
 * Checks that SourceRows stops handing out rows when the decoder behind its reader throws halfway
 * down a picture. Reader supplies a HalfPicture, which reports rows as decoded without writing
 * samples, so the test judges the number of rows and not their contents.
 */
#include "engine/pipeline/source_rows.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/formats/image_reader.h"
#include "engine/formats/row_decoder.h"

namespace qm {
namespace {

// A picture whose second half nobody can decode.
class HalfPicture : public RowDecoder {
 public:
    HalfPicture() { m_format = {.width = 4, .height = 1 << 20, .channels = 1}; }
    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError&) override {
        // A request that reaches past row 524288 fails as a whole, even if its first rows lie
        // before it.
        if (first + rows.count > m_format.height / 2) throw std::length_error("too long");
        return rows.count;
    }
    int32_t DecodeRows(int32_t, const Rows<uint16_t>&, ImageError&) override { return 0; }
};

class Reader : public ImageReader {
 public:
    Reader() : ImageReader(nullptr, "", false) {}

 private:
    std::unique_ptr<RowDecoder> OpenRows(ImageError&) override {
        return std::make_unique<HalfPicture>();
    }
};

// The rows are read on a thread, where an exception would end the program.
TEST(SourceRows, EndWhereAReaderThrows) {
    auto reader = std::make_unique<Reader>();
    ASSERT_EQ(reader->StartRows(0), kNoImageError);
    SourceRows rows(std::move(reader), {0, 0, 4, 1 << 20}, {0});
    int32_t count = 0;
    ImageError error = kNoImageError;
    while (auto block = rows.Next(error)) {
        count += block->Count();
        // The block is moved away here, so its rows have to be counted before.
        rows.Recycle(std::move(block));
    }
    EXPECT_GT(count, 0);
    EXPECT_LE(count, 1 << 19);
}

}  // namespace
}  // namespace qm
