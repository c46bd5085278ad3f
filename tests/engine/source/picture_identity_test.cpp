#include "engine/source/picture_identity.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/base/files/atomic_file.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(PictureIdentity, GoesByPixelsWhateverOtherProgramsWriteBeforeThem) {
    const test::TempFolder folder;
    std::mt19937 random(1);
    std::vector<uint8_t> photograph(200'000);
    for (uint8_t& byte : photograph) byte = static_cast<uint8_t>(random());
    const auto identify = [&](const char* name, const std::vector<uint8_t>& bytes) {
        EXPECT_TRUE(SaveFileAtomically(folder.File(name), bytes));
        return IdentifyPicture(folder.File(name));
    };

    photograph[0] = 0xff;
    photograph[1] = 0xd8;
    const PictureIdentity jpeg = identify("a.jpg", photograph);
    std::vector<uint8_t> rated = photograph;
    rated.insert(rated.begin() + 2, 3000, uint8_t{'*'});
    EXPECT_TRUE(HaveSameContent(jpeg, identify("rated.jpg", rated)));
    std::vector<uint8_t> next = photograph;
    for (size_t i = next.size() / 2; i < next.size(); ++i) next[i] ^= 1;
    EXPECT_FALSE(HaveSameContent(jpeg, identify("next.jpg", next)));

    // Uncompressed files of one size: a page with a white end is another one all the same.
    std::vector<uint8_t> page(400'000, 255), other = page;
    std::fill_n(page.begin() + 150'000, 30'000, uint8_t{0});
    EXPECT_FALSE(HaveSameContent(identify("page.tif", page), identify("other.tif", other)));
    EXPECT_FALSE(HaveSameContent(IdentifyPicture(folder.File("gone.jpg")), {}));
}

}  // namespace
}  // namespace qm
