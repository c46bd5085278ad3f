// The pixels of a picture file, without any colour management.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"

namespace qm::test {

// Each plane holds width times height bytes, row after row from the top, without gaps. After a
// file that couldn't be opened, the sizes are 0 and the planes empty.
struct PlainPicture {
    int32_t width = 0;
    int32_t height = 0;
    std::array<std::vector<uint8_t>, 3> planes;

    uint8_t At(int32_t row, int32_t column, int plane) const {
        // Rows and columns count from 0. A place behind the end of the plane throws, but a column
        // that is too large lands in the next row.
        return planes[plane].at(static_cast<size_t>(row) * width + column);
    }
};

inline PlainPicture ReadPlainPicture(const std::string& path) {
    PlainPicture picture;
    const std::unique_ptr<ImageReader> reader = OpenImageFile(path);
    // EXPECT and not ASSERT, which can't stand in a function that returns a value. So the null
    // check must follow.
    EXPECT_TRUE(reader) << path;
    if (!reader) return picture;
    reader->AllowDeepSamples();  // their high bytes are read
    reader->SetColors(std::make_shared<ReaderColors>());
    ImageFileInfo file;
    EXPECT_EQ(reader->ReadImageInfo(&file), kNoImageError);
    EXPECT_EQ(reader->StartRows(0), kNoImageError);
    picture.width = file.info.width;
    picture.height = file.info.height;
    std::vector<uint8_t> line(picture.width);
    // The reader counts rows from 1.
    for (int32_t row = 1; row <= picture.height; ++row) {
        for (int k = 0; k < 3; ++k) {
            int32_t width = 0;
            EXPECT_EQ(reader->ReadRowChannel(row, 0, k, line, width), kNoImageError);
            std::vector<uint8_t>& plane = picture.planes[k];
            plane.insert(plane.end(), line.begin(), line.end());
        }
    }
    return picture;
}

}  // namespace qm::test
