#include "engine/source/picture_identity.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "engine/base/files/atomic_file.h"
#include "support/shared_pictures.h"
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

// On a disk that doesn't tell capitals from small letters the old name still leads to the file, as
// a link does here.
TEST(PictureIdentity, StaysWhenOnlyCapitalsOfTheNameChange) {
    const test::TempFolder folder;
    const std::string before = folder.File("IMG_1.JPG"), after = folder.File("img_1.jpg");
    ASSERT_TRUE(SaveFileAtomically(before, std::vector<uint8_t>(5000, 7)));
    const PictureIdentity recorded = IdentifyPicture(before);
    std::filesystem::create_hard_link(before, after);
    EXPECT_EQ(ComparePictures(recorded, IdentifyPicture(after)), Likeness::kPlace);
    std::filesystem::create_hard_link(before, folder.File("img_2.jpg"));
    EXPECT_EQ(ComparePictures(recorded, IdentifyPicture(folder.File("img_2.jpg"))),
              Likeness::kNone);
}

// Raw files of many cameras have no tags. On two memory cards they have the same names.
TEST(PictureIdentity, TellsRawPicturesApartByTheClockOfTheCamera) {
    const std::filesystem::path pictures = test::SharedPictures("raw");
    if (!std::filesystem::exists(pictures)) GTEST_SKIP() << "no pictures in " << pictures;
    const test::TempFolder card;
    const auto identify = [&](const char* name) {
        const std::string path = card.File("IMG_1.CRW");
        std::filesystem::remove(path);
        std::filesystem::copy_file(pictures / name, path);
        return IdentifyPicture(path);
    };
    const PictureIdentity one = identify("S40_0117.CRW"), other = identify("eos_d30.CRW");
    EXPECT_EQ(ComparePictures(one, other), Likeness::kNone);
    EXPECT_EQ(ComparePictures(one, identify("S40_0117.CRW")), Likeness::kPlace);
}

}  // namespace
}  // namespace qm
