/*
 * Writes pictures into a temporary folder, identifies each by its path and compares the answers.
 * HaveSameContent compares by content, ComparePhotographs also by the time a picture was taken,
 * and IsNotedPlace compares paths. The same path is often written again with other bytes, so the
 * name can't be what tells two pictures apart. Noise and notes come from fixed seeds.
 */
#include "engine/source/picture_identity.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "engine/base/files/atomic_file.h"
#include "engine/source/store_choice.h"
#include "platform/base/files.h"
#include "support/shared_pictures.h"
#include "support/tagged_picture.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The seed is fixed and the standard lays down what mt19937 returns, so the bytes are the same on
// each call and platform. The samples noted in KnowsPicturesByTheSamplesOfEarlierVersions depend
// on that.
std::vector<uint8_t> MakeNoise(size_t size) {
    std::mt19937 random(1);
    std::vector<uint8_t> noise(size);
    for (uint8_t& byte : noise) byte = static_cast<uint8_t>(random());
    return noise;
}

PictureIdentity WriteAndIdentify(const std::string& path, const std::vector<uint8_t>& bytes) {
    EXPECT_TRUE(SaveFileAtomically(path, bytes));
    return IdentifyPicture(path);
}

TEST(PictureIdentity, GoesByPixelsWhateverOtherProgramsWriteBesideThem) {
    const test::TempFolder folder;
    const std::vector<uint8_t> pixels = MakeNoise(600 * 500);
    // The two bytes behind 0xE1 hold the length of the tag segment, high byte first, and count
    // themselves: for 100 they are 0 and 100, and 98 stars follow. So tags must lie between 2 and
    // 65535.
    const auto jpeg = [&](size_t tags, const std::vector<uint8_t>& scan) {
        std::vector<uint8_t> file{0xFF, 0xD8, 0xFF, 0xE1, uint8_t(tags >> 8), uint8_t(tags)};
        file.resize(file.size() + tags - 2, '*');
        file.insert(file.end(), {0xFF, 0xDA, 0, 2});
        file.insert(file.end(), scan.begin(), scan.end());
        return WriteAndIdentify(folder.File("a.jpg"), file);
    };
    const auto tiff = [&](size_t tags, const std::vector<uint8_t>& samples) {
        TiffDirectory directory;
        directory.SetTagText(kTagImageDescription, std::string(tags, '*'));
        test::WriteTaggedPicture(folder.File("a.tif"), directory, 600, 500, samples);
        return IdentifyPicture(folder.File("a.tif"));
    };
    std::vector<uint8_t> retouched = pixels;
    // Flips the lowest bit of 3000 bytes out of 300,000. Size and tags stay as they were, so
    // nothing but one percent of the pixels tells the retouched picture from the first.
    for (size_t i = 0; i < 60 * 50; ++i) retouched[100'000 + i] ^= 1;
    const auto check = [&](const auto& write) {
        const PictureIdentity before = write(100, pixels);
        EXPECT_TRUE(HaveSameContent(before, write(3000, pixels)));
        EXPECT_FALSE(HaveSameContent(before, write(100, retouched)));
    };
    check(jpeg);
    check(tiff);
    // A missing file has no content, and two identities without content don't count as the same.
    EXPECT_FALSE(HaveSameContent(IdentifyPicture(folder.File("gone.jpg")), {}));
}

// They are remembered for a while. Other programs may set the time of a file back.
TEST(PictureIdentity, IsThatOfTheFileAsItIsNow) {
    const test::TempFolder folder;
    std::vector<uint8_t> pixels = MakeNoise(600 * 500);
    const std::string edited = folder.File("edited.tif"), replaced = folder.File("replaced.tif"),
                      other = folder.File("other.tif");
    // Each file gets another second pixel, but the same size and the same old time, so neither of
    // these can tell them apart.
    for (const std::string& path : {edited, replaced, other}) {
        pixels[1]++;
        test::WriteTaggedPicture(path, {}, 600, 500, pixels);
        SetFileModifiedTime(path, 1'000'000'000);
    }
    // Files that have changed just now aren't remembered.
    std::this_thread::sleep_for(std::chrono::milliseconds(2100));
    // Linux counts the read calls of this process as syscr. The difference also holds the reading
    // of that list itself, so it isn't 0 even when the picture is remembered.
    const auto countReads = [&](const std::string& path) {
        const auto count = [] {
            std::ifstream facts("/proc/self/io");
            std::string name;
            int64_t number = 0;
            while (facts >> name >> number && name != "syscr:") {
            }
            return number;
        };
        const int64_t before = count();
        IdentifyPicture(path);
        return count() - before;
    };
    const PictureIdentity first = IdentifyPicture(edited), second = IdentifyPicture(replaced);
    EXPECT_LT(countReads(edited), 10);
    {
        // With in and out together the file isn't emptied on opening, and its size stays. The
        // block closes the stream, which writes everything, before the time is set back.
        std::fstream file(edited, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(-1000, std::ios::end);
        file << std::string(900, 'x');
    }
    SetFileModifiedTime(edited, 1'000'000'000);
    std::filesystem::rename(other, replaced);
    EXPECT_FALSE(HaveSameContent(first, IdentifyPicture(edited)));
    EXPECT_FALSE(HaveSameContent(second, IdentifyPicture(replaced)));
}

// A scanner makes clean white of the paper: only the few lines of a note tell it from the next.
TEST(PictureIdentity, TellsNotesOnWhitePaperApart) {
    constexpr int kWidth = 2480, kHeight = 3508, kLine = 60;
    const test::TempFolder folder;
    std::vector<PictureIdentity> notes;
    std::mt19937 random(2);
    for (int i = 0; i < 20; ++i) {
        std::vector<uint8_t> page(size_t{kWidth} * kHeight, 255);
        for (int line = 0; line < 3; ++line) {
            // Up to 75 letters a line, each with three strokes of 30 pixels: at most 20,250 black
            // pixels among 8,699,840. Strokes start 5 apart and waver by 0 to 2, so they don't
            // touch.
            for (int x = 300; x < 1800; x += 20) {  // letters
                const bool isGap = random() % 5 == 0;
                for (int y = 0; y < kLine / 2 && !isGap; ++y) {
                    for (int stroke = 0; stroke < 15; stroke += 5)
                        page[(400 + line * kLine + y) * kWidth + x + stroke + random() % 3] = 0;
                }
            }
        }
        test::WriteTaggedPicture(folder.File("note.tif"), {}, kWidth, kHeight, page);
        const PictureIdentity note = IdentifyPicture(folder.File("note.tif"));
        for (const PictureIdentity& other : notes) EXPECT_FALSE(HaveSameContent(other, note));
        notes.push_back(note);
    }
}

// Stores, jobs and pages keep what they have noted for years.
TEST(PictureIdentity, KnowsPicturesByTheSamplesOfEarlierVersions) {
    const test::TempFolder folder;
    std::vector<uint8_t> file = MakeNoise(200'000);
    // Just the sample is given, so content is compared without a time. Another seed or size of the
    // noise would need new numbers here.
    EXPECT_TRUE(HaveSameContent({.sample = 0xae7d1f3ecc7f6ea9},
                                WriteAndIdentify(folder.File("a.tif"), file)));
    file[0] = 0xFF;
    file[1] = 0xD8;
    const PictureIdentity jpeg{.sample = 0x11790b0c9960cea8};
    EXPECT_TRUE(HaveSameContent(jpeg, WriteAndIdentify(folder.File("a.jpg"), file)));
    // Moves all that follows by 3000 bytes, as a longer block of tags would.
    file.insert(file.begin() + 2, 3000, uint8_t{'*'});
    EXPECT_TRUE(HaveSameContent(jpeg, WriteAndIdentify(folder.File("a.jpg"), file))) << "rated";
    file.back() ^= 1;
    file[190'000] ^= 1;
    EXPECT_FALSE(HaveSameContent(jpeg, WriteAndIdentify(folder.File("a.jpg"), file)));
}

TEST(PictureIdentity, OnlyContentAndTimeSayWhichPhotographItIs) {
    const std::string morning = "2026:12:27 08:00:00", noon = "2026:12:27 12:00:00";
    const PictureIdentity recorded{.taken = morning, .sample = 1}, scan{.sample = 1};
    // An equal sample settles it, whatever the times say. Otherwise equal times mean yes, even if
    // one has fractions of a second, different ones no, and a missing one leaves it open. Two
    // empty identities stay unknown.
    const struct {
        PictureIdentity recorded, now;
        SamePhotograph expected;
    } kCases[] = {
        {recorded, {.taken = noon, .sample = 1}, SamePhotograph::kYes},  // a corrected clock
        {recorded, {.taken = morning, .sample = 2}, SamePhotograph::kYes},
        {recorded, {.taken = morning + ".25", .sample = 2}, SamePhotograph::kYes},
        {recorded, {.taken = noon, .sample = 2}, SamePhotograph::kNo},
        {recorded, {.sample = 2}, SamePhotograph::kUnknown},
        {scan, {.taken = noon, .sample = 2}, SamePhotograph::kUnknown},
        {scan, {.sample = 2}, SamePhotograph::kUnknown},
        {scan, {}, SamePhotograph::kUnknown},  // it can't be read now
        {{}, {}, SamePhotograph::kUnknown},
    };
    for (const auto& one : kCases) {
        EXPECT_EQ(ComparePhotographs(one.recorded, one.now), one.expected)
            << one.recorded.taken << ", " << one.now.taken << ", " << one.now.sample;
    }
}

// On a disk that doesn't tell capitals from small letters the old name still leads to the file, as
// a link does here.
TEST(PictureIdentity, StaysWhenOnlyCapitalsOfTheNameChange) {
    const test::TempFolder folder;
    const std::string before = folder.File("IMG_1.JPG"), after = folder.File("img_1.jpg");
    ASSERT_TRUE(SaveFileAtomically(before, std::vector<uint8_t>(5000, 7)));
    std::filesystem::create_hard_link(before, after);
    EXPECT_TRUE(IsNotedPlace(before, after));
    // This name leads to the same file as well, but differs in more than capitals, so one file
    // under two names isn't enough.
    std::filesystem::create_hard_link(before, folder.File("img_2.jpg"));
    EXPECT_FALSE(IsNotedPlace(before, folder.File("img_2.jpg")));
}

// Raw files of many cameras have no tags. On two memory cards they have the same names.
TEST(PictureIdentity, TellsRawPicturesApartByTheClockOfTheCamera) {
    const std::filesystem::path pictures = test::SharedPictures("raw");
    if (!std::filesystem::exists(pictures)) GTEST_SKIP() << "no pictures in " << pictures;
    const test::TempFolder card;
    // Both pictures get the same path in turn, as on two cards. The old file has to go first,
    // since copy_file throws if the target exists.
    const auto identify = [&](const char* name) {
        const std::string path = card.File("IMG_1.CRW");
        std::filesystem::remove(path);
        std::filesystem::copy_file(pictures / name, path);
        return IdentifyPicture(path);
    };
    const PictureIdentity one = identify("S40_0117.CRW"), other = identify("eos_d30.CRW");
    EXPECT_EQ(ComparePhotographs(one, other), SamePhotograph::kNo);
    EXPECT_EQ(ComparePhotographs(one, identify("S40_0117.CRW")), SamePhotograph::kYes);
}

}  // namespace
}  // namespace qm
