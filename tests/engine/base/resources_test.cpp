/*
 * Writes icon groups to a file and checks its bytes, then makes sure that the parser refuses files
 * that are cut short or claim too many images. The images are bitmap headers followed by zeros,
 * which is enough for the layout.
 */
#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/icon_file.h"
#include "platform/base/files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The height is stored doubled, as icons keep the colour image and its mask in one bitmap. The
// image size at offset 20 gets a wrong 999, which the writer has to replace by 0.
std::vector<uint8_t> BitmapHeader(int width, int height, int bitCount, size_t size) {
    std::vector<uint8_t> bytes(size);
    WriteField<uint32_t>(bytes, 0, 40);
    WriteField<int32_t>(bytes, 4, width);
    WriteField<int32_t>(bytes, 8, 2 * height);
    WriteField<uint16_t>(bytes, 12, 1);
    WriteField(bytes, 14, static_cast<uint16_t>(bitCount));
    WriteField<uint32_t>(bytes, 20, 999);
    return bytes;
}

TEST(IconFile, HasTheDocumentedLayout) {
    const test::TempFolder folder;
    const IconGroup icons = {{32, 32, 1, 4, BitmapHeader(32, 32, 4, 100)},
                             {16, 16, 1, 8, BitmapHeader(16, 16, 8, 60)}};
    ASSERT_TRUE(WriteIconFile(icons, folder.File("a.ico")));
    const std::vector<uint8_t> file = ReadWholeFile(folder.File("a.ico")).value();
    const std::vector<uint8_t> start(file.begin(), file.begin() + 38);
    // The header of 6 bytes and two entries of 16 end at 38, where the first image starts. The
    // second follows at 38 + 100 = 138 and ends at 138 + 60 = 198.
    EXPECT_EQ(start,
              (std::vector<uint8_t>{0,  0,  1,  0, 2, 0,                                    //
                                    32, 32, 16, 0, 1, 0, 4, 0, 100, 0, 0, 0, 38,  0, 0, 0,  //
                                    16, 16, 0,  0, 1, 0, 8, 0, 60,  0, 0, 0, 138, 0, 0, 0}));
    EXPECT_EQ(file.size(), 198u);
    EXPECT_EQ(ReadField<uint32_t>(file, 38 + 20), 0u);
}

TEST(IconFile, DamagedFilesAreRefused) {
    const IconGroup icons = LoadIconGroup(4).value();
    const test::TempFolder folder;
    ASSERT_TRUE(WriteIconFile(icons, folder.File("a.ico")));
    std::vector<uint8_t> file = ReadWholeFile(folder.File("a.ico")).value();
    for (size_t size = 0; size < file.size(); size += 13) {
        EXPECT_FALSE(ParseIconFile(std::span(file).first(size))) << size;
    }
    file[4] = 200;  // more images than there are
    EXPECT_FALSE(ParseIconFile(file));
}

}  // namespace
}  // namespace qm
