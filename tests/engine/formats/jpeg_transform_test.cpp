/*
 * Checks that JPEG pictures can be turned and mirrored without being compressed anew, both as
 * bytes in memory through RotateJpegDataLossless and as files through RotateJpegLossless. Most
 * tests take the same path: MakePicture draws samples, Encode makes a JPEG of them, a test may add
 * segments or damage bytes, and the result is decoded or compared byte by byte. The two functions
 * differ where a side doesn't fit the blocks: the one for bytes cuts the rest off, the one for
 * files refuses and leaves the file as it was. The file tests work in a temporary folder of their
 * own, so they share no state.
 */
#include "engine/formats/jpeg_transform.h"

#include <gtest/gtest.h>
#include <sys/xattr.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <random>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/formats/image_resources.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/jpeg_reader.h"
#include "made_files.h"
#include "picture_files.h"
#include "platform/base/files.h"
#include "support/failing_reads.h"

namespace qm::test {
namespace {

struct Picture {
    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint8_t> samples;  // interleaved
    // The first of the three samples of a pixel. The position must lie inside the picture, as
    // nothing checks it. With a width of 70, At(2, 1) points to sample (70 + 2) * 3 = 216, and
    // At(0, y) is the start of a whole row.
    const uint8_t* At(int32_t x, int32_t y) const { return &samples[size_t(y * width + x) * 3]; }
};

// Compresses a picture in memory, with at most one extra segment; an empty span means none. The
// quality is 100 so that the losses stay small beside the differences the tests look for.
std::vector<uint8_t> Encode(const Picture& picture, std::span<const uint8_t> segment = {},
                            uint8_t marker = kJpegApp1) {
    std::vector<uint8_t> file;
    const auto encoder = StartJpegEncoder<uint8_t>(
        {.width = picture.width, .height = picture.height, .quality = 100},
        [&](std::span<const uint8_t> bytes) {
            AppendBytes(file, bytes);
            return true;
        });
    // The segment has to come before the first row, because it belongs ahead of the compressed
    // data.
    if (!segment.empty()) encoder->WriteMarker(marker, segment);
    for (int32_t y = 0; y < picture.height; ++y)
        encoder->WriteRow({picture.At(0, y), size_t(picture.width) * 3});
    EXPECT_TRUE(encoder->Finish());
    return file;
}

// Gives an empty picture of 0 x 0 if the file can't be opened, so a caller that checks the size
// fails there instead of reading samples that don't exist. A row that fails to decode is reported
// but still appended, which keeps the samples in step with the height.
Picture Decode(const std::vector<uint8_t>& file) {
    ImageError result = kNoImageError;
    const auto decoder = OpenJpegDecoder<uint8_t>(MakeMemorySource(file), 0, {}, result);
    if (!decoder) return {};
    Picture picture{decoder->Width(), decoder->Height(), {}};
    std::vector<uint8_t> row(size_t(picture.width) * 3);
    while (decoder->NextRow() < picture.height) {
        EXPECT_EQ(decoder->ReadRow(row), kNoImageError);
        AppendBytes(picture.samples, row);
    }
    return picture;
}

// A ramp with a dark corner: no two orientations look the same.
Picture MakePicture(int32_t width, int32_t height) {
    Picture picture{width, height, {}};
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            const bool isCorner = x < 16 && y < 8;
            // Red grows to the right, green downwards, and blue falls in both directions. Up to 85
            // columns and rows nothing exceeds 255; in larger pictures the cast wraps around, for
            // instance 86 * 3 = 258 becomes 2.
            for (const int value : {x * 3, y * 3, 200 - x - y})
                picture.samples.push_back(static_cast<uint8_t>(isCorner ? value / 4 : value));
        }
    }
    return picture;
}

TEST(JpegTransform, MovesEachPixelToItsPlace) {
    // Both sides leave a part of a group of blocks, which can't be mirrored.
    const Picture source = MakePicture(70, 52);
    // The reference is the decoded file and not the drawn samples, so what the first compression
    // lost doesn't count as an error of the transform.
    const Picture start = Decode(Encode(source));
    const std::vector<uint8_t> file = Encode(source);
    struct Case {
        JpegTransform transform;
        int32_t width;
        int32_t height;
        // Where the pixel (x, y) of a picture of w x h comes from.
        std::pair<int32_t, int32_t> (*from)(int32_t x, int32_t y, int32_t w, int32_t h);
    };
    using P = std::pair<int32_t, int32_t>;
    // The sizes are those of the result. A group of blocks covers 16 x 16 pixels here, so 70
    // columns are 4 groups and 6 columns, and 52 rows are 3 groups and 4 rows. Only a side that
    // gets mirrored loses its rest: 70 becomes 64 and 52 becomes 48. A plain transpose mirrors
    // nothing and keeps both.
    const Case cases[] = {
        {JpegTransform::kNone, 70, 52,
         [](int x, int y, int, int) {
             return P{x, y};
         }},
        {JpegTransform::kMirrorHorizontally, 64, 52,
         [](int x, int y, int w, int) {
             return P{w - 1 - x, y};
         }},
        {JpegTransform::kMirrorVertically, 70, 48,
         [](int x, int y, int, int h) {
             return P{x, h - 1 - y};
         }},
        {JpegTransform::kTranspose, 52, 70,
         [](int x, int y, int, int) {
             return P{y, x};
         }},
        {JpegTransform::kTransverse, 48, 64,
         [](int x, int y, int w, int h) {
             // Both sides are mirrored as well as swapped. In the result of 48 x 64, the pixel (0,
             // 0) comes from (63, 47), the last one of the part that is kept.
             return P{h - 1 - y, w - 1 - x};
         }},
        {JpegTransform::kRotate90, 48, 70,
         [](int x, int y, int w, int) {
             // Width and height are the result's, so w - 1 - x runs over the rows of the source.
             // In the result of 48 x 70, the pixel (0, 0) comes from (0, 47), the lower left one
             // of the rows that are kept.
             return P{y, w - 1 - x};
         }},
        {JpegTransform::kRotate180, 64, 48,
         [](int x, int y, int w, int h) {
             return P{w - 1 - x, h - 1 - y};
         }},
        {JpegTransform::kRotate270, 52, 64,
         [](int x, int y, int, int h) {
             return P{h - 1 - y, x};
         }},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(static_cast<int>(row.transform));
        const auto turned = RotateJpegDataLossless(file, row.transform);
        ASSERT_TRUE(turned);
        const Picture result = Decode(*turned);
        ASSERT_EQ(result.width, row.width);
        ASSERT_EQ(result.height, row.height);
        int worst = 0;
        for (int32_t y = 0; y < result.height; ++y) {
            for (int32_t x = 0; x < result.width; ++x) {
                const auto [fromX, fromY] = row.from(x, y, result.width, result.height);
                for (int i = 0; i < 3; ++i)
                    worst =
                        std::max(worst, std::abs(result.At(x, y)[i] - start.At(fromX, fromY)[i]));
            }
        }
        // Colours are stored at half the resolution and smoothed when they are read.
        EXPECT_LE(worst, 40);
    }
    // Data that ends after 500 bytes must give no result at all, not a picture with a part
    // missing.
    EXPECT_FALSE(RotateJpegDataLossless(std::span(file).first(500), JpegTransform::kRotate90));
}

TEST(JpegTransform, TurnsFilesWithTheirTagsAndThumbnail) {
    const Picture thumbnail = MakePicture(48, 32);
    const std::vector<uint8_t> stream = Encode(thumbnail);
    TiffDirectory tags;
    tags.SelectAllTags();
    std::vector<uint8_t> orientation;
    AppendField(orientation, uint32_t{6});
    tags.SetTag(kTagOrientation, kTiffLong, 1, orientation);  // as some programs write it
    tags.SetTagFromInt(kTagXResolution, 300);
    for (const uint16_t tag : {kTagImageWidth, kTagPixelXDimension}) tags.SetTagFromInt(tag, 80);
    for (const uint16_t tag : {kTagImageLength, kTagPixelYDimension}) tags.SetTagFromInt(tag, 48);
    std::vector<uint8_t> exif{'E', 'x', 'i', 'f', 0, 0};
    // Offsets in a TIFF structure count from its own head, which stands behind the 6 bytes of
    // "Exif" and two zeros. So 6 is taken off a position in the vector to get an offset, and added
    // to an offset to get a position.
    tags.WriteTiff(exif);
    // A second directory, for the thumbnail.
    const auto second = static_cast<uint32_t>(exif.size() - 6);
    WriteField(std::span(exif), static_cast<size_t>(*tags.GetTagPosition(65534)) + 6, second);
    AppendField(exif, uint16_t{4});
    // Each entry takes 12 bytes: tag, type, a count of one, and the value itself. Short values are
    // written as 32 bits too, which works because the low bytes come first.
    const auto entry = [&](uint16_t tag, uint16_t type, uint32_t value) {
        AppendField(exif, tag);
        AppendField(exif, type);
        AppendField(exif, uint32_t{1});
        AppendField(exif, value);
    };
    entry(kTagCompression, kTiffShort, kTiffOldJpeg);
    entry(kTagOrientation, kTiffShort, 6);
    // The thumbnail follows its directory directly: 2 bytes for the number of entries, 4 entries
    // of 12 bytes and 4 bytes for the link to a next directory, 54 in all. An entry more or less
    // would need another offset.
    entry(kTagJpegOffset, kTiffLong, second + 2 + 4 * 12 + 4);
    entry(kTagJpegLength, kTiffLong, static_cast<uint32_t>(stream.size()));
    AppendField(exif, uint32_t{0});
    AppendBytes(exif, stream);

    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    std::vector<uint8_t> file = Encode(MakePicture(80, 48), exif);
    constexpr int kJfifSize = 18;  // cameras write none
    // Cuts out the segment behind the 2 bytes of the file's start marker, so that the Exif segment
    // comes first.
    file.erase(file.begin() + 2, file.begin() + 2 + kJfifSize);
    ASSERT_TRUE(SaveFileAtomically(path, file));
    constexpr int64_t kTime = 1'500'000'000'000'000'000;
    ASSERT_TRUE(SetFileModifiedTime(path, kTime));
    ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
    // The file has been written anew, so its time would be that of the test if it weren't set
    // back.
    EXPECT_EQ(GetFileStatus(path)->modified, kTime);

    JpegReader reader(path);
    reader.SetColors(PlainColors());
    ImageFileInfo info;
    ASSERT_EQ(reader.ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.info.width, 48);
    EXPECT_EQ(info.info.height, 80);
    EXPECT_EQ(info.info.xResolution, 300);
    // The pixels now lie upright. If the 6 stayed, programs that follow the tag would turn the
    // picture a second time.
    EXPECT_EQ(reader.LoadTags().GetTagNumber(kTagOrientation), 1);
    for (const uint16_t tag : {kTagImageWidth, kTagPixelXDimension})
        EXPECT_EQ(reader.LoadTags().GetTagNumber(tag), 48) << tag;
    for (const uint16_t tag : {kTagImageLength, kTagPixelYDimension})
        EXPECT_EQ(reader.LoadTags().GetTagNumber(tag), 80) << tag;
    TiffDirectory small;
    // The last argument picks the second directory, the one of the thumbnail, which has an
    // orientation of its own.
    ASSERT_EQ(small.Read(OpenFileSource(path), *ReadJpegHeader(*OpenFileSource(path)).exif, 1),
              kTiffDone);
    EXPECT_EQ(small.GetTagNumber(kTagOrientation), 1);
    const auto offset = static_cast<int64_t>(small.GetTagNumber(kTagJpegOffset));
    // The offset counts from the TIFF head, so the position of that head in the file is added. The
    // thumbnail of 48 x 32 must have been turned along with the picture.
    const JpegHeader turned =
        ReadJpegHeader(*OpenFileSource(path), *ReadJpegHeader(*OpenFileSource(path)).exif + offset);
    EXPECT_EQ(turned.width, 32);
    EXPECT_EQ(turned.height, 48);

    ASSERT_TRUE(SaveFileAtomically(path, "no picture"));
    EXPECT_FALSE(RotateJpegLossless(path, JpegTransform::kRotate90));
    // The 10 bytes of "no picture" are still there, and the folder holds one file, so the failed
    // attempt left no temporary file behind.
    EXPECT_EQ(GetFileStatus(path)->size, 10);
    EXPECT_EQ(ListFolder(folder.Path()).size(), 1u);
}

TEST(JpegTransform, TellsProgramsThatReadXmpToo) {
    const TempFolder folder;
    // The length is given because the head ends with a zero byte that belongs to it; without the
    // 29 the string would stop before that byte.
    const std::string path = folder.File("a.jpg"), head("http://ns.adobe.com/xap/1.0/\0", 29);
    // The orientation may be an attribute or an element, or be absent. The other attribute with an
    // 8 must survive, so a replacement that looks only at the digit would fail. One digit takes
    // the place of another, and the packet keeps its length.
    for (const auto& [before, after] :
         {std::pair("<x tiff:Orientation=\"6\" a=\"8\"/>", "<x tiff:Orientation=\"1\" a=\"8\"/>"),
          {"<tiff:Orientation>8</tiff:Orientation>", "<tiff:Orientation>1</tiff:Orientation>"},
          {"<x a=\"8\"/>", "<x a=\"8\"/>"}}) {
        const std::string packet = head + before;
        ASSERT_TRUE(SaveFileAtomically(
            path, Encode(MakePicture(80, 48), std::vector<uint8_t>(packet.begin(), packet.end()))));
        ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
        const std::vector<uint8_t> turned = *ReadWholeFile(path);
        EXPECT_FALSE(std::ranges::search(turned, head + after).empty()) << before;
    }
}

// Editors and our own writer put a small picture there. Paths cut something out of the picture.
TEST(JpegTransform, LeavesNoImageResourceThatLiesInAnotherWay) {
    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    // Puts the resource in question between two harmless ones, so that removing it wrongly would
    // damage a neighbour. Returns whether the file was turned and whether the resource is still
    // there.
    const auto turn = [&](int id) {
        std::vector<uint8_t> resources(kResourcesHead.begin(), kResourcesHead.end());
        AppendImageResource(resources, kResourceIptc, {"", {1, 2, 3}});
        AppendImageResource(resources, id, {"", {4, 5, 6}});
        AppendImageResource(resources, kResourceVersion, {"", {7, 8}});
        const std::vector<uint8_t> file = Encode(MakePicture(80, 48), resources, kJpegApp13);
        EXPECT_TRUE(SaveFileAtomically(path, file));
        const bool isTurned = RotateJpegLossless(path, JpegTransform::kRotate90);
        // The answer must agree with the file: changed bytes after a success, the same bytes after
        // a refusal.
        EXPECT_EQ(isTurned, ReadWholeFile(path) != file);
        JpegReader reader(path);
        EXPECT_EQ(reader.ReadImageInfo(nullptr), kNoImageError);
        EXPECT_TRUE(reader.GetImageResource(kResourceIptc));
        EXPECT_TRUE(reader.GetImageResource(kResourceVersion));
        return std::pair(isTurned, reader.GetImageResource(id).has_value());
    };
    EXPECT_EQ(turn(kResourceThumbnail), std::pair(true, false));
    EXPECT_EQ(turn(kResourceOldThumbnail), std::pair(true, false));
    // A small picture can be dropped, but a path is the user's work and would no longer fit the
    // turned picture. So the file is refused and keeps its path.
    EXPECT_EQ(turn(kResourceFirstPath), std::pair(false, true)) << "it waits until it is opened";
}

TEST(JpegTransform, CutsNothingOffAndTouchesNoProtectedFile) {
    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    // 81 columns are 5 groups of 16 and one more, which a horizontal mirror would have to cut off.
    // 48 rows are exactly 3 groups.
    const std::vector<uint8_t> odd = Encode(MakePicture(81, 48)),
                               even = Encode(MakePicture(80, 48));
    ASSERT_TRUE(SaveFileAtomically(path, odd));
    EXPECT_FALSE(RotateJpegLossless(path, JpegTransform::kMirrorHorizontally));
    EXPECT_EQ(ReadWholeFile(path), odd);
    // Only the other side would be cut.
    EXPECT_TRUE(RotateJpegLossless(path, JpegTransform::kMirrorVertically));
    // Mirroring twice gives the first picture again. The samples are compared exactly, since
    // nothing may be lost on the way.
    EXPECT_TRUE(RotateJpegLossless(path, JpegTransform::kMirrorVertically));
    EXPECT_EQ(Decode(*ReadWholeFile(path)).samples, Decode(odd).samples);

    ASSERT_TRUE(SaveFileAtomically(path, even));
    // Replacing a file by renaming another over it needs only the right to write to the folder, so
    // the protection of the file itself has to be respected separately.
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    EXPECT_FALSE(RotateJpegLossless(path, JpegTransform::kRotate90));
    EXPECT_EQ(ReadWholeFile(path), even);
}

// A small file could keep the program busy for hours.
TEST(JpegTransform, RefusesThousandsOfScans) {
    std::vector<uint8_t> file;
    const Picture picture = MakePicture(80, 48);
    const auto encoder = StartJpegEncoder<uint8_t>(
        {.width = picture.width, .height = picture.height, .progressive = true},
        [&](std::span<const uint8_t> bytes) {
            AppendBytes(file, bytes);
            return true;
        });
    for (int32_t y = 0; y < picture.height; ++y)
        encoder->WriteRow({picture.At(0, y), size_t(picture.width) * 3});
    ASSERT_TRUE(encoder->Finish());
    // The same file with its usual scans is accepted, which shows that the refusal below is due to
    // their number.
    EXPECT_TRUE(RotateJpegDataLossless(file, JpegTransform::kRotate90));

    constexpr std::array<uint8_t, 2> kScan{0xFF, kJpegSos}, kTables{0xFF, kJpegDht};
    // The first scan reaches from its own marker to the tables of the next one. Inside compressed
    // data a byte 0xFF is followed by a zero or a restart marker, so the search for the tables
    // can't stop there by mistake.
    const auto first = std::ranges::search(file, kScan).begin();
    const auto next =
        std::ranges::search(first, file.end(), kTables.begin(), kTables.end()).begin();
    // A copy is needed, as inserting into the file makes the iterators into it invalid.
    const std::vector<uint8_t> scan(first, next);
    std::vector<uint8_t> scans;
    for (int i = 0; i < 2000; ++i) AppendBytes(scans, scan);
    file.insert(next, scans.begin(), scans.end());
    EXPECT_FALSE(RotateJpegDataLossless(file, JpegTransform::kRotate90));
}

// A sector of a disk has become unreadable, and what follows is shifted. Other programs can bring
// most of it back, unless it is written anew.
TEST(JpegTransform, LeavesADamagedPictureAsItIs) {
    constexpr size_t kSector = 512;
    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    Picture picture = MakePicture(320, 240);
    std::mt19937 random(1);  // grain: no two parts of the data are alike
    // At most 127 + 98 = 225, so the grain never wraps around. The fixed seed gives the same
    // picture in every run.
    for (uint8_t& sample : picture.samples)
        sample = static_cast<uint8_t>(sample / 2 + random() % 99);
    const std::vector<uint8_t> sound = Encode(picture);
    // Tries one damaged sector at a time, in steps of three, starting at byte 1024. More than one
    // sound sector always follows the gap, so the damage lies within the file and can't pass for a
    // missing end.
    for (size_t at = 2 * kSector; at + 2 * kSector < sound.size(); at += 3 * kSector) {
        std::vector<uint8_t> damaged = sound;
        std::fill_n(damaged.begin() + static_cast<ptrdiff_t>(at), kSector, uint8_t{0});
        ASSERT_TRUE(SaveFileAtomically(path, damaged));
        EXPECT_FALSE(RotateJpegLossless(path, JpegTransform::kRotate90)) << at;
        EXPECT_EQ(ReadWholeFile(path), damaged);
    }
}

TEST(JpegTransform, KeepsTheRatingsOfTheDesktop) {
    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    ASSERT_TRUE(SaveFileAtomically(path, Encode(MakePicture(80, 48))));
    constexpr const char* kRating = "user.baloo.rating";
    // Some file systems keep no such attributes, and then there is nothing to test. The value is
    // stored as 2 bytes without a closing zero, hence the string view of that length below.
    if (setxattr(path.c_str(), kRating, "10", 2, 0) != 0) GTEST_SKIP() << "no attributes here";
    ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
    char value[2] = {};
    EXPECT_EQ(getxattr(path.c_str(), kRating, value, sizeof value), 2);
    EXPECT_EQ(std::string_view(value, 2), "10");
}

// There is no way back, so all or nothing.
TEST(JpegTransform, LosesNothingWhenAReadFails) {
    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    const std::vector<uint8_t> original = MakeJpeg(false);
    ASSERT_TRUE(SaveFileAtomically(path, original));
    ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kTranspose));
    const std::vector<uint8_t> turned = *ReadWholeFile(path);
    // Lets the first read fail, then the second, and so on, until a run gets through before its
    // turn to fail comes. Each round starts from the original file again.
    for (int number = 0;; ++number) {
        ASSERT_TRUE(SaveFileAtomically(path, original));
        const FailingRead failure(path, number);
        const bool isTurned = RotateJpegLossless(path, JpegTransform::kTranspose);
        // A failed read may be overcome, but then the result must equal that of the undisturbed
        // run. Otherwise the original must be there unchanged.
        EXPECT_TRUE(*ReadWholeFile(path) == (isTurned ? turned : original)) << number;
        if (failure.HasHappened()) continue;
        EXPECT_TRUE(isTurned);
        // At least four different reads must have failed before, or the loop would have proved
        // little.
        EXPECT_GT(number, 3);
        break;
    }
}

// As cameras append a larger preview or a short film.
TEST(JpegTransform, KeepsWhatFollowsThePicture) {
    // An index as a big-endian TIFF structure behind "MPF" and a zero: an 8-byte head, then a
    // directory with one entry. Its value is 32 bytes long, two records of 16, and lies at 8 + 2 +
    // 12 + 4 = 26 from the head. In the vector that is 30, the value of entries.
    std::vector<uint8_t> index{'M', 'P', 'F', 0, 'M', 'M', 0, 42, 0, 0, 0, 8, 0, 1};
    const auto append = [&](auto value) { AppendField(index, value, std::endian::big); };
    append(uint16_t{0xB002});
    append(uint16_t{7});
    append(uint32_t{32});
    append(uint32_t{26});
    append(uint32_t{0});  // no further directory
    const size_t entries = index.size();
    index.resize(entries + 32);

    std::vector<uint8_t> file = Encode(MakePicture(80, 48));
    const std::vector<uint8_t> second = Encode(MakePicture(16, 16));
    // The length of a segment counts its own 2 bytes but not the marker: 62 + 2 = 64.
    const std::vector<uint8_t> head{0xFF, kJpegApp2, 0, static_cast<uint8_t>(index.size() + 2)};
    file.insert(file.begin() + 2, head.begin(), head.end());
    constexpr size_t kTiff = 2 + 4 + 4;  // behind the file's head, the segment's, and "MPF"
    file.insert(file.begin() + 6, index.begin(), index.end());
    // Taken after the index is in and before the second picture is appended, so it is both the
    // length of the first picture and the place where the second begins.
    const auto size = static_cast<uint32_t>(file.size());
    WriteField(std::span(file), 6 + entries + 4, size, std::endian::big);
    // The second record holds an offset from the TIFF head and not from the start of the file, so
    // the 10 bytes before that head are taken off.
    WriteField(std::span(file), 6 + entries + 16 + 8, uint32_t(size - kTiff), std::endian::big);
    AppendBytes(file, second);

    const TempFolder folder;
    const std::string path = folder.File("a.jpg");
    ASSERT_TRUE(SaveFileAtomically(path, file));
    ASSERT_TRUE(RotateJpegLossless(path, JpegTransform::kRotate90));
    const std::vector<uint8_t> turned = *ReadWholeFile(path);
    ASSERT_GT(turned.size(), second.size());
    const size_t start = turned.size() - second.size();
    EXPECT_TRUE(std::equal(second.begin(), second.end(), turned.begin() + ptrdiff_t(start)));
    for (const JpegSegment& segment : ListJpegSegments(*MakeMemorySource(turned))) {
        if (segment.marker != kJpegApp2) continue;
        const auto at = static_cast<size_t>(segment.position);
        // The first picture may have another length after turning, so its size in the index must
        // have been adjusted to where the second one now starts.
        EXPECT_EQ(ReadField<uint32_t>(turned, at + entries + 4, std::endian::big), start);
        // The TIFF head lies 4 bytes into the segment's data, behind "MPF" and its zero. Adding
        // its position to the stored offset must lead to the second picture.
        EXPECT_EQ(*ReadField<uint32_t>(turned, at + entries + 24, std::endian::big) + at + 4,
                  start);
        return;
    }
    FAIL() << "the index is gone";
}

}  // namespace
}  // namespace qm::test
