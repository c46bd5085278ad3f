/*
 * Covers a TIFF directory from setting tags through writing to reading back. Expected files are
 * spelled out byte by byte where the layout matters; elsewhere a second directory reads what the
 * first wrote and the two are compared. Main, Exif and GPS entries share one list of tags, and
 * numbers inside it are little-endian whatever the byte order of the file. Further tests feed in
 * foreign or looping directories and maker notes, which must neither stop the reader nor get lost.
 */
#include "engine/formats/tiff_directory.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

std::vector<uint8_t> Bytes(std::initializer_list<int> values) {
    return std::vector<uint8_t>(values.begin(), values.end());
}

// Passes the single value as a list of one and hands back the result, which the test of the limit
// needs.
TiffResult SetShort(TiffDirectory& directory, uint16_t tag, uint16_t value) {
    return directory.SetTagShorts(tag, {&value, 1});
}

TEST(TiffDirectory, WritesTheBytesThatTheFormatAsksFor) {
    TiffDirectory directory;
    directory.SelectAllTags();
    // The tags are set out of order on purpose; the file must hold them ascending: 256, 273, 282,
    // 305.
    directory.SetTagFromInt(kTagXResolution, 300);
    directory.SetTagText(kTagSoftware, "abcd");  // 5 bytes with the NUL: value area, padded
    directory.SetTagFromInt(kTagImageWidth, 258);
    // The strip offset counts from the start of the image data; the writer adds the place of that
    // data, so 0 becomes 76.
    directory.SetTagFromInt(kTagStripOffsets, 0);

    std::vector<uint8_t> out;
    ASSERT_TRUE(directory.WriteTiff(out));
    // Header 8, directory 2 + 4 * 12 + 4: values begin at 62, the image data at 76.
    const auto expected = Bytes({
        'I',  'I',  42,   0,   8,    0,    0, 0,               //
        4,    0,                                               //
        0x00, 1,    4,    0,   1,    0,    0, 0, 2,  1, 0, 0,  // 256
        0x11, 1,    4,    0,   1,    0,    0, 0, 76, 0, 0, 0,  // 273
        0x1A, 1,    5,    0,   1,    0,    0, 0, 62, 0, 0, 0,  // 282
        0x31, 1,    2,    0,   5,    0,    0, 0, 70, 0, 0, 0,  // 305
        0,    0,    0,    0,                                   //
        0xC0, 0xC6, 0x2D, 0,   0x10, 0x27, 0, 0,               // 3000000 / 10000
        'a',  'b',  'c',  'd', 0,    0,
    });
    EXPECT_EQ(out, expected);
    // The place of the whole entry, not of its value: the third entry starts at 8 + 2 + 2 * 12 =
    // 34, and the next-directory field follows the fourth at 58.
    EXPECT_EQ(directory.GetTagPosition(kTagXResolution), 34);
    EXPECT_EQ(directory.GetTagPosition(TiffDirectory::kNextIfdField), 58);
    EXPECT_EQ(directory.GetTagPosition(kTagArtist), std::nullopt);
}

TEST(TiffDirectory, WritesOnlyWhatIsSelected) {
    TiffDirectory directory;
    // Selecting comes before the tags are set and yet covers them, so tags added later are written
    // too.
    directory.SelectAllTags();
    SetShort(directory, kTagOrientation, 6);
    directory.SetTagText(kTagSoftware, "abcd");
    EXPECT_EQ(directory.DeselectTag(kTagSoftware), kTiffDone);
    // The second call finds nothing left to deselect and says so.
    EXPECT_EQ(directory.DeselectTag(kTagSoftware), kTiffNotFound);
    std::vector<uint8_t> out;
    ASSERT_TRUE(directory.WriteTiff(out));
    TiffDirectory copy;
    ASSERT_EQ(copy.Read(MakeMemorySource(out), 0), kTiffDone);
    EXPECT_TRUE(copy.HasTag(kTagOrientation));
    EXPECT_FALSE(copy.HasTag(kTagSoftware));
}

TEST(TiffDirectory, ReadsBackWhatItWroteInBothByteOrdersAndAnyPlace) {
    for (const std::endian order : {std::endian::little, std::endian::big}) {
        TiffDirectory directory;
        directory.SelectAllTags();
        SetShort(directory, kTagOrientation, 6);
        // The bytes are given in the little-endian order of memory, here 1 / 250, in both rounds;
        // turning them for a big-endian file is the writer's task.
        directory.SetTag(33434, kTiffRational, 1, Bytes({1, 0, 0, 0, 250, 0, 0, 0}));  // Exif
        directory.SetTag(1, kTiffAscii, 2, Bytes({'N', 0}));                           // GPS
        directory.SetTag(2, kTiffRational, 3, std::vector<uint8_t>(24, 7));

        std::vector<uint8_t> out;
        ASSERT_TRUE(directory.WriteTiff(out, 0, order));
        // Five foreign bytes in front move the TIFF data, so its offsets hold only if the reader
        // counts them from the start it is given.
        out.insert(out.begin(), 5, 0xEE);
        TiffDirectory copy;
        ASSERT_EQ(copy.Read(MakeMemorySource(out), 5), kTiffDone);
        // Orientation, exposure and two GPS tags: the pointers that led to the Exif and GPS
        // directories aren't entries of their own.
        EXPECT_EQ(copy.Entries().size(), 4u);
        EXPECT_EQ(copy.GetTagNumber(kTagOrientation), 6);
        EXPECT_EQ(copy.GetTagNumber(33434), 1 / 250.0);
        // Equal bytes make numerator and denominator the same, so each of the three fractions is
        // 1; an index behind the last gives 0.
        EXPECT_EQ(copy.GetTagNumber(2, 2), 1);
        EXPECT_EQ(copy.GetTagNumber(2, 3), 0);
        ASSERT_TRUE(copy.HasTag(1));
        EXPECT_EQ(copy.FindTag(1)->data, Bytes({'N', 0}));
        EXPECT_EQ(copy.Read(MakeMemorySource(out), 5, 1), kTiffBrokenChain);
    }
}

// Libraries write further directories as type 13, and raw files have their sensor's data under the
// numbers of GPS tags.
TEST(TiffDirectory, TakesWhatFollowsForeignEntries) {
    const auto file = Bytes({
        'I',  'I',  42, 0, 8, 0, 0, 0,                 //
        3,    0,                                       //
        2,    0,    3,  0, 1, 0, 0, 0, 99,   0, 0, 0,  // 2
        0x4A, 1,    13, 0, 1, 0, 0, 0, 0xFF, 9, 0, 0,  // 330
        0x98, 0x82, 2,  0, 2, 0, 0, 0, 'c',  0, 0, 0,  // 33432
        0,    0,    0,  0,                             //
    });
    TiffDirectory directory;
    EXPECT_EQ(directory.Read(MakeMemorySource(file)), kTiffDone);
    ASSERT_EQ(directory.Entries().size(), 1U);
    EXPECT_EQ(directory.Entries().front().tag, 33432);
}

// The colour space itself only says that it isn't sRGB.
TEST(TiffDirectory, TakesWideRgbFromTheInteroperabilityDirectory) {
    // "R03" turns the colour space 65535 into 2; any other text, such as "R09", leaves it as it
    // was.
    for (const auto& [digit, space] : {std::pair{'3', 2}, {'9', 65535}}) {
        const auto file = Bytes({
            'I', 'I',  42, 0, 8, 0, 0, 0,                        //
            2,   0,                                              //
            1,   0xA0, 3,  0, 1, 0, 0, 0, 0xFF, 0xFF, 0,     0,  // 40961
            5,   0xA0, 4,  0, 1, 0, 0, 0, 38,   0,    0,     0,  // 40965
            0,   0,    0,  0,                                    //
            1,   0,                                              //
            1,   0,    2,  0, 4, 0, 0, 0, 'R',  '0',  digit, 0,  // 1
            0,   0,    0,  0,                                    //
        });
        TiffDirectory directory;
        EXPECT_EQ(directory.Read(MakeMemorySource(file)), kTiffDone);
        // The interoperability directory at 38 = 8 + 2 + 2 * 12 + 4 is used for this decision
        // only; neither its entry nor the pointer to it is kept.
        ASSERT_EQ(directory.Entries().size(), 1U);
        EXPECT_EQ(directory.GetTagNumber(kTagColorSpace), space);
    }
}

TEST(TiffDirectory, SettingRemovingAndTheLimit) {
    TiffDirectory directory;
    EXPECT_EQ(SetShort(directory, kTagOrientation, 3), kTiffDone);
    // An empty value is refused, but it also takes away the tag that was there.
    EXPECT_EQ(directory.SetTag(kTagOrientation, kTiffShort, 0, {}), kTiffBadValue);
    EXPECT_FALSE(directory.HasTag(kTagOrientation));

    // Count 0 keeps a tag of the source out of the file.
    directory.SetTag(kTagImageResources, kTiffByte, 0, Bytes({1}));
    // With a byte of data the entry stays in the list despite its count of 0, and goes only when
    // the list is pruned.
    EXPECT_TRUE(directory.HasTag(kTagImageResources));
    directory.SortAndPrune();
    EXPECT_FALSE(directory.HasTag(kTagImageResources));

    // A source full of foreign tags must not keep the writers from setting theirs.
    SetShort(directory, kTagOrientation, 1);
    for (uint16_t tag = 50000; directory.Entries().size() < TiffDirectory::kMaxEntries; ++tag)
        SetShort(directory, tag, 1);
    // At the limit even replacing a tag that exists is refused, and the old value stays.
    EXPECT_EQ(SetShort(directory, kTagOrientation, 8), kTiffFull);
    EXPECT_EQ(directory.GetTagNumber(kTagOrientation), 1);
    directory.MakeRoom();
    EXPECT_EQ(SetShort(directory, kTagOrientation, 8), kTiffDone);
    EXPECT_EQ(directory.GetTagNumber(kTagOrientation), 8);

    TiffDirectory full;
    // The counter is wider than a tag, since 16 bits could never reach 65536 and the loop wouldn't
    // end.
    for (uint32_t tag = 0; tag < 65536; ++tag) {
        if (TiffDirectory::KindOfTag(static_cast<uint16_t>(tag)) != IfdKind::kNone)
            SetShort(full, static_cast<uint16_t>(tag), 1);
    }
    full.MakeRoom();
    // Making room leaves at least 40 places free for the writers, yet the date of the picture, the
    // maker and the GPS position must survive.
    EXPECT_LE(full.Entries().size(), TiffDirectory::kMaxEntries - 40);
    EXPECT_TRUE(full.HasTag(36867) && full.HasTag(kTagMake) && full.HasTag(2));
}

TEST(TiffDirectory, KeepsValuesOfItsOwnInTheMakerNote) {
    TiffDirectory directory;
    directory.SetTag(kTagMakerNote, kTiffUndefined, 5, Bytes({'N', 'i', 'k', 'o', 'n'}));
    // A note in a foreign form has no values of this kind, so the answer is 0.
    EXPECT_EQ(directory.GetMakerNoteValue(kNoteGamma), 0);
    directory.SetMakerNoteValue(kNoteGamma, 1, 18000);
    directory.SetMakerNoteValue(kNoteDeviceFamily, 0, 63);
    // Setting a value again replaces its entry and moves it to the end, which is why gamma comes
    // last in the bytes below.
    directory.SetMakerNoteValue(kNoteGamma, 1, 22000);
    // The 1 passed with gamma marks ten-thousandths, so 22000 reads as 2.2; the 0 passed with the
    // other value leaves 63 as it is.
    EXPECT_EQ(directory.GetMakerNoteValue(kNoteGamma), 2.2);
    EXPECT_EQ(directory.GetMakerNoteValue(kNoteDeviceFamily), 63);
    // The foreign note is gone as a whole. Behind the mark stand the number of entries and then 8
    // bytes for each, with the high byte first: 0x55F0 is 22000.
    EXPECT_EQ(directory.FindTag(kTagMakerNote)->data,
              Bytes({'Z',  'R', 'B', '1', 0, 2,              //
                     0xC0, 2,   0,   1,   0, 0, 0,    63,    //
                     0xC0, 1,   1,   1,   0, 0, 0x55, 0xF0,  //
                     ' ',  ' ', ' ', ' '}));
    EXPECT_FALSE(directory.GetMakerNoteEntry(2));
}

// Its own values lie at places that count from the head, so readers would find others there.
TEST(TiffDirectory, LeavesTheNoteOfACameraWhereItStood) {
    for (const std::endian order : {std::endian::little, std::endian::big}) {
        for (const size_t size : {20, 3000}) {
            SCOPED_TRACE(size);
            TiffDirectory camera;
            camera.SelectAllTags();
            SetShort(camera, kTagOrientation, 6);
            // This long text is meant to change later, so that the space taken by other values is
            // no longer the same when the file is written again.
            camera.SetTagText(kTagMake, std::string(400, 'x'));
            camera.SetTag(kTagMakerNote, kTiffUndefined, static_cast<uint32_t>(size),
                          std::vector<uint8_t>(size, 0xC7));
            std::vector<uint8_t> out;
            ASSERT_TRUE(camera.WriteTiff(out, 0, order));
            // Looks for the first byte of the note, a value that the other tags here don't use. It
            // refers to `out`, so the same call later searches the new file.
            const auto findNote = [&] { return std::ranges::find(out, 0xC7) - out.begin(); };
            const auto place = findNote();

            TiffDirectory directory;
            ASSERT_EQ(directory.Read(MakeMemorySource(out)), kTiffDone);
            directory.SelectAllTags();
            // The maker's text shrinks by 399 bytes, while three texts of 151 bytes and the Exif
            // and GPS values come in. A writer that simply lined up its values would move the
            // note.
            directory.SetTagText(kTagMake, "x");
            for (const uint16_t tag : {kTagSoftware, kTagArtist, kTagModel})
                directory.SetTagText(tag, std::string(150, 'y'));
            directory.SetTag(33434, kTiffRational, 1, Bytes({1, 0, 0, 0, 250, 0, 0, 0}));
            directory.SetTag(2, kTiffRational, 3, std::vector<uint8_t>(24, 7));  // GPS
            out.clear();
            ASSERT_TRUE(directory.WriteTiff(out, 0, order));
            // The place is known to this directory only from reading the first file.
            EXPECT_EQ(findNote(), place);

            TiffDirectory copy;
            ASSERT_EQ(copy.Read(MakeMemorySource(out)), kTiffDone);
            // The note must be whole, and the values laid out around it must not have overwritten
            // each other.
            EXPECT_EQ(copy.FindTag(kTagMakerNote)->data, std::vector<uint8_t>(size, 0xC7));
            EXPECT_EQ(copy.GetTagNumber(33434), 1 / 250.0);
            EXPECT_EQ(copy.GetTagNumber(2, 2), 1);
            EXPECT_EQ(copy.FindTag(kTagModel)->data, directory.FindTag(kTagModel)->data);
        }
    }
}

TEST(TiffDirectory, UserCommentsHaveTheByteOrderOfTheirFile) {
    constexpr uint16_t kUserComment = 37510;
    const auto comment = [](uint8_t first, uint8_t second) {
        return Bytes({'U', 'N', 'I', 'C', 'O', 'D', 'E', 0, first, second});
    };
    TiffDirectory directory;
    directory.SelectAllTags();
    // In memory the character behind the 8 bytes of the prefix is little-endian, low byte first.
    directory.SetTag(kUserComment, kTiffUndefined, 10, comment('a', 0));
    std::vector<uint8_t> out;
    ASSERT_TRUE(directory.WriteTiff(out, 0, std::endian::big));
    // In the big-endian file the two bytes of the character are exchanged while the prefix stays
    // as it is; reading turns them back.
    EXPECT_FALSE(std::ranges::search(out, comment(0, 'a')).empty());
    TiffDirectory copy;
    ASSERT_EQ(copy.Read(MakeMemorySource(out)), kTiffDone);
    EXPECT_EQ(copy.FindTag(kUserComment)->data, comment('a', 0));
}

TEST(TiffDirectory, StopsAtDirectoriesThatPointToThemselves) {
    // The Exif pointer leads back to the main directory, and so does the next-directory field.
    const auto bytes = Bytes({'M',  'M',  0, 42, 0, 0, 0, 8,              //
                              0,    2,                                    //
                              0x01, 0x12, 0, 3,  0, 0, 0, 1, 0, 6, 0, 0,  //
                              0x87, 0x69, 0, 4,  0, 0, 0, 1, 0, 0, 0, 8,  //
                              0,    0,    0, 8});
    TiffDirectory directory;
    // The loop isn't an error for the directory asked for: its own entries are read once and the
    // way back is ignored.
    EXPECT_EQ(directory.Read(MakeMemorySource(bytes)), kTiffDone);
    EXPECT_EQ(directory.GetTagNumber(kTagOrientation), 6);
    // Following the chain further only leads round in a circle, so the reader has to give up
    // instead of running on.
    EXPECT_EQ(directory.Read(MakeMemorySource(bytes), 0, 5), kTiffBrokenChain);
}

}  // namespace
}  // namespace qm
