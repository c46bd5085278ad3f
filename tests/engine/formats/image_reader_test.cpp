/*
 * Checks that the TIFF, JPEG and PSD readers deliver the right rows, tags, profiles and error
 * codes, for the greater part from files built in memory. The usual path leads from bytes to a
 * source and from the source to a reader, which gets its colours and output settings first and is
 * then asked by ReadImageInfo, StartRows and ReadRowChannel, in this order. ReadRowChannel counts
 * rows from 1, while the formula for the expected samples counts them from 0. JPEG pictures are
 * compared with a tolerance. Tests that depend on a path or an extension write into a temporary
 * folder instead.
 */
#include "engine/formats/image_reader.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <random>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/infrared_reader.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/jpeg_reader.h"
#include "engine/formats/psd_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/formats/tiff_reader.h"
#include "engine/settings/general_settings.h"
#include "made_files.h"
#include "picture_files.h"
#include "support/tiff_fixture.h"

namespace qm::test {
namespace {

// Takes the bytes by value, so callers can hand over a damaged copy and keep their own. The kind
// must be one of the three names, since for another one the reader stays null when its colours are
// set. Tests that need other colours call SetColors again before ReadImageInfo.
std::unique_ptr<ImageReader> OpenMade(const std::string& kind, std::vector<uint8_t> bytes) {
    const auto source = MakeMemorySource(std::move(bytes));
    std::unique_ptr<ImageReader> reader;
    if (kind == "tiff") reader = std::make_unique<TiffReader>(source);
    if (kind == "jpeg") reader = std::make_unique<JpegReader>(source, "", 0, 0);
    if (kind == "psd") reader = std::make_unique<PsdReader>(source);
    reader->SetColors(PlainColors());
    return reader;
}

// One picture with what a reader must report about it. The bits are those asked of the reader, not
// those in the file: the 12-bit JPEG stands here with 16.
struct MadeFile {
    const char* kind;
    std::vector<uint8_t> bytes;
    int channels;
    int bits;
    // Counted in steps of the delivered sample, so it grows with the bits. Formats without loss
    // keep 0.
    int tolerance = 0;
};

// Builds a new list for each call, so a test may spoil the bytes without harm to the others.
std::vector<MadeFile> AllMadeFiles() {
    std::vector<MadeFile> files = {
        {"tiff", MakeTiff({}), 3, 8},
        {"tiff", MakeTiff({.samples = 1, .bits = 16, .isBigEndian = true}), 1, 16},
        {"tiff", MakeTiff({.isLzw = true, .isBigEndian = true}), 3, 8},
        {"tiff", MakeTiff({.isTiled = true}), 3, 8},
        {"psd", MakePsd(false, 16), 3, 16},
        {"psd", MakePsd(true), 3, 8},
        {"jpeg", MakeJpeg(false), 3, 8, 8},
        {"jpeg", MakeJpeg(true), 3, 8, 8},
    };
    // Not every build of the JPEG library can do 12 bits. Such samples are delivered in the range
    // of 16 bits, hence the tolerance of 8 is stretched by 257 to 2056.
    if (HasJpeg12()) files.push_back({"jpeg", MakeJpeg(false, 12), 3, 16, 8 * 257});
    return files;
}

// The rows jump ahead and back, from 10 to 5 and from 30 to 1, and the channels run backwards. A
// reader that decodes from top to bottom must therefore be able to start again without the caller
// noticing.
TEST(ImageReader, DeliversRowsInAnyOrder) {
    int number = 0;
    for (const MadeFile& file : AllMadeFiles()) {
        SCOPED_TRACE(number++);
        const auto reader = OpenMade(file.kind, file.bytes);
        // Both settings come before ReadImageInfo, because the bits that it reports depend on
        // them.
        reader->AllowDeepSamples();
        reader->SetOutputBits(file.bits);
        ImageFileInfo info;
        ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
        ASSERT_EQ(info.info.channels, file.channels);
        ASSERT_EQ(info.info.bitsPerSample, file.bits);
        ASSERT_EQ(reader->StartRows(0), kNoImageError);
        // 257 maps 0 ... 255 exactly to 0 ... 65535, as 255 * 257 = 65535.
        const int scale = file.bits == 16 ? 257 : 1;
        for (const int32_t row : {10, 5, 20, 30, 1, 2}) {
            for (int channel = 2; channel >= 0; --channel) {
                // Grey pictures answer for every channel.
                const int stored = file.channels == 1 ? 0 : channel;
                // The buffer is sized in bytes for 100 samples. How many of them were filled is
                // told by delivered: the width less the 7 columns skipped on the left.
                std::vector<uint8_t> samples(100 * reader->SampleBytes());
                int32_t delivered = 0;
                ASSERT_EQ(reader->ReadRowChannel(row, 7, channel, samples, delivered),
                          kNoImageError);
                ASSERT_EQ(delivered, kMadeWidth - 7);
                // Index 20 behind a start at column 7 is column 27 of the picture. With 16 bits
                // the same sample starts at byte 40.
                const int value =
                    file.bits == 16 ? *ReadField<uint16_t>(samples, 2 * 20) : samples[20];
                EXPECT_NEAR(value, MadeSample(27, row - 1, stored) * scale, file.tolerance);
            }
        }
        std::vector<uint8_t> sample(2);
        int32_t delivered = 0;
        // Valid rows are 1 ... kMadeHeight and valid columns 0 ... kMadeWidth - 1. The three calls
        // go just beyond these limits: above the first row, below the last one, and to the right
        // of the last column.
        EXPECT_EQ(reader->ReadRowChannel(0, 0, 0, sample, delivered), kReadBadData);
        EXPECT_EQ(reader->ReadRowChannel(kMadeHeight + 1, 0, 0, sample, delivered), kReadBadData);
        EXPECT_EQ(reader->ReadRowChannel(1, kMadeWidth, 0, sample, delivered), kReadBadData);
    }
}

// A row ahead of the cut must arrive as if nothing had happened, and one behind it must be
// reported. ReadImageInfo and StartRows still succeed, so a caller learns of the damage only from
// the rows.
TEST(ImageReader, TellsWhereAFileWasCutOff) {
    // The list is changed in place, hence the reference without const. The kind doesn't tell
    // progressive files from others, so they are found by comparing their bytes. Kinds are turned
    // into strings because == on two char pointers would compare addresses.
    for (MadeFile& file : AllMadeFiles()) {
        // Progressive pictures lose detail everywhere, not rows; in TIFF files the directory stands
        // behind the pixels.
        if (file.kind == std::string("tiff") || file.bytes == MakeJpeg(true)) continue;
        SCOPED_TRACE(file.kind);
        file.bytes.erase(file.bytes.end() - 40, file.bytes.end());
        const auto reader = OpenMade(file.kind, file.bytes);
        reader->AllowDeepSamples();
        ASSERT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
        ASSERT_EQ(reader->StartRows(100000), kNoImageError);
        // One byte for each sample is enough: without SetOutputBits deep pictures come with 8
        // bits, too.
        std::vector<uint8_t> row(kMadeWidth);
        int32_t delivered = 0;
        const int channel = 0;
        ImageError result = reader->ReadRowChannel(1, 0, channel, row, delivered);
        EXPECT_EQ(result, kNoImageError);
        EXPECT_NEAR(row[3], MadeSample(3, 0, channel), file.tolerance);
        // The planes of PSD files stand one behind the other, and the last one isn't a colour.
        if (file.kind == std::string("psd")) continue;
        result = reader->ReadRowChannel(kMadeHeight, 0, channel, row, delivered);
        EXPECT_EQ(result, file.kind == std::string("jpeg") ? kReadDamagedPart : kReadBadData);
        // The buffer still holds samples of row 1 here, so the reader itself has to clear what it
        // can't deliver.
        EXPECT_EQ(row[3], 0);
    }
}

// Programs that copy often reserve the room first. In fine pictures the zeros there would do for
// all rows. Behind a damaged sector the library would go on with grey.
TEST(JpegReader, TellsWhereACopyWasBrokenOffOrIsDamaged) {
    constexpr int32_t kSide = 400;
    for (const bool isProgressive : {false, true}) {
        SCOPED_TRACE(isProgressive);
        std::vector<uint8_t> file;
        const auto encoder = StartJpegEncoder<uint8_t>(
            {.width = kSide, .height = kSide, .quality = 100, .progressive = isProgressive},
            [&](std::span<const uint8_t> bytes) {
                AppendBytes(file, bytes);
                return true;
            });
        // The fixed seed gives the same file in each run. Noise at quality 100 hardly shrinks, so
        // the file consists nearly wholly of picture data, and a place given as a fraction of its
        // size lies within that data.
        std::minstd_rand random(3);
        std::vector<uint8_t> row(kSide * 3);
        for (int32_t y = 0; y < kSide; ++y) {
            for (uint8_t& sample : row) sample = static_cast<uint8_t>(random() >> 8);
            ASSERT_TRUE(encoder->WriteRow(row));
        }
        ASSERT_TRUE(encoder->Finish());
        // Opens a new reader for each call, so no damage found in one file carries over to the
        // next. The buffer has room for three channels, though just the first is read.
        const auto readRow = [&](const std::vector<uint8_t>& bytes, int32_t number) {
            const auto reader = OpenMade("jpeg", bytes);
            EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
            EXPECT_EQ(reader->StartRows(0), kNoImageError);
            int32_t delivered = 0;
            return reader->ReadRowChannel(number, 0, 0, row, delivered);
        };
        // Progressive pictures lack something in all rows then.
        const ImageError lacking = isProgressive ? kReadBadData : kReadDamagedPart;
        // Files that were rescued from a card end in zeros, too.
        std::vector<uint8_t> padded = file;
        // Zeros behind a complete picture are no damage: even the last row must come without an
        // error.
        padded.resize(padded.size() + 50000);
        EXPECT_EQ(readRow(padded, kSide), kNoImageError);
        std::vector<uint8_t> broken = file;
        // Everything from about 60 percent on becomes zero, while the size stays. The division
        // rounds down to a whole block of 4096 bytes: for 300000 bytes, 180000 becomes 43 * 4096 =
        // 176128.
        std::fill(broken.begin() + ptrdiff_t(file.size() * 6 / 10 / 4096 * 4096), broken.end(),
                  uint8_t{0});
        EXPECT_EQ(readRow(broken, kSide), lacking);
        if (!isProgressive) {
            // Baseline files store their rows from top to bottom, so the middle row lies ahead of
            // the zeros, which begin at about 60 percent.
            EXPECT_EQ(readRow(broken, kSide / 2), kNoImageError);
        }
        std::vector<uint8_t> damaged = file;
        // 0xFF introduces markers in JPEG data, so a run of 512 of them can't be taken for picture
        // data. What follows is intact again, and yet the last row must be reported.
        std::fill_n(damaged.begin() + ptrdiff_t(file.size() / 2), 512, uint8_t{0xFF});
        EXPECT_EQ(readRow(damaged, kSide), lacking);
        // Data that is too short was misread from somewhere on.
        std::vector<uint8_t> shorter = file;
        shorter.erase(shorter.begin() + ptrdiff_t(file.size() / 2),
                      shorter.begin() + ptrdiff_t(file.size() / 2) + 4096);
        // The file ends properly and contains no foreign bytes; it merely has 4096 too few.
        // Therefore the result is kReadBadData for both kinds of files, not the milder
        // kReadDamagedPart.
        EXPECT_EQ(readRow(shorter, kSide), kReadBadData);
    }
}

TEST(ImageReader, BringsTheBlocksOfEachFormat) {
    // This is shorter than the header of a real ICC profile, so the comparison also shows that the
    // reader hands on the bytes as they are.
    const std::vector<uint8_t> profile(31, 7);
    const auto psd = OpenMade("psd", MakePsd(true));
    ImageFileInfo info;
    ASSERT_EQ(psd->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.info.xResolution, 150u);
    EXPECT_EQ(psd->CopyEmbeddedProfile(), profile);
    EXPECT_EQ(psd->GetImageResource(kResourceProfile)->name, "x");
    // A resource that the file lacks gives an empty result, not one with empty data.
    EXPECT_FALSE(psd->GetImageResource(kResourceIptc));

    const auto jpeg = OpenMade("jpeg", MakeJpeg(false));
    ASSERT_EQ(jpeg->ReadImageInfo(&info), kNoImageError);
    // The file gives two resolutions: 72 arrives here, while the tag read below says 200. The
    // reader must keep them apart.
    EXPECT_EQ(info.info.xResolution, 72u);
    EXPECT_EQ(jpeg->CopyEmbeddedProfile().size(), 286u);
    EXPECT_EQ(jpeg->GetImageResource(kResourceIptc)->data, std::vector<uint8_t>(11, 3));
    EXPECT_EQ(jpeg->GetTag(kTagExifIfd, 36867)->data.size(), 20u);
    EXPECT_EQ(jpeg->LoadTags().GetTagNumber(kTagXResolution), 200);

    // The gamma that our own files carry.
    const auto tiff = OpenMade("tiff", MakeTiff({}));
    ASSERT_EQ(tiff->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.gamma, 1.8);
    EXPECT_EQ(tiff->GetIfdBlock(kTagExifIfd).size(), 2u);
}

TEST(ImageReader, TakesSamplesThroughTheTablesOfItsUsers) {
    std::vector<uint8_t> inverted(256);
    // Turns 0 into 255 and 255 into 0, so a sample that went through the table can't be confused
    // with the stored one.
    for (size_t i = 0; i < 256; ++i) inverted[i] = static_cast<uint8_t>(255 - i);
    std::vector<uint8_t> row(kMadeWidth);
    int32_t delivered = 0;

    const auto reader = OpenMade("tiff", MakeTiff({}));
    reader->SetGreyFromRgb();
    ASSERT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
    ASSERT_EQ(reader->StartRows(0), kNoImageError);
    // The table is meant for channel 1 alone and is set after StartRows, so it must take effect on
    // rows still to be read. Channel 0, which now gives the grey value, must stay as it is.
    reader->SetChannelTable(inverted, 1);
    // The channels are 30 apart, so their mean is the second one.
    ASSERT_EQ(reader->ReadRowChannel(4, 0, 0, row, delivered), kNoImageError);
    EXPECT_EQ(row[9], MadeSample(9, 3, 1));
    ASSERT_EQ(reader->ReadRowChannel(4, 0, 1, row, delivered), kNoImageError);
    EXPECT_EQ(row[9], 255 - MadeSample(9, 3, 1));

    // Deep pictures come through the curve to the gamma in force, and then through the table.
    const auto deep = OpenMade("tiff", MakeTiff({.samples = 1, .bits = 16}));
    // These colours replace the plain ones from OpenMade. They differ in gamma, so the curve can't
    // be the identity.
    auto colors = std::make_shared<ReaderColors>();
    colors->gamma = 2;
    colors->deepGamma = 1;
    deep->SetColors(colors);
    deep->AllowDeepSamples();
    ASSERT_EQ(deep->ReadImageInfo(nullptr), kNoImageError);
    ASSERT_EQ(deep->StartRows(0), kNoImageError);
    EXPECT_EQ(deep->GetChannelCurve(0).bits, 16);
    ASSERT_EQ(deep->ReadRowChannel(1, 0, 0, row, delivered), kNoImageError);
    // The stored value at column 20 is 60 of 255. From gamma 1 to gamma 2 it becomes the root of
    // 60 / 255, about 0.485, which is 123.7 of 255. Without the curve it would be 60. One step is
    // left for rounding.
    EXPECT_NEAR(row[20], std::sqrt(60 / 255.0) * 255, 1);
}

TEST(ImageReader, MatchesRowsToTheWorkingProfile) {
    const TempFolder folder;
    const std::vector<uint8_t> srgb = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    ASSERT_FALSE(srgb.empty());
    // The colours name the working profile by its path, so it has to exist as a file.
    const std::string working = folder.File("wide.icc");
    ASSERT_TRUE(
        SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes()));
    const std::string path = folder.File("a.psd");
    ASSERT_TRUE(SaveFileAtomically(path, MakePsd(false, 8, srgb)));

    ReaderColors colors;
    colors.workingProfile = working;
    // Opens the file anew for each set of colours and returns the first pixel of the first row.
    // The reader gets its own copy of the colours, so later changes to them don't reach it.
    const auto read = [&](const ReaderColors& with) {
        const auto reader = OpenImageFile(path);
        reader->SetColors(std::make_shared<ReaderColors>(with));
        EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
        EXPECT_EQ(reader->StartRows(100000), kNoImageError);
        std::array<int, 3> pixel{};
        for (int channel = 0; channel < 3; ++channel) {
            uint8_t sample = 0;
            int32_t delivered = 0;
            EXPECT_EQ(reader->ReadRowChannel(1, 0, channel, {&sample, 1}, delivered),
                      kNoImageError);
            pixel[channel] = sample;
        }
        return pixel;
    };
    const std::array<int, 3> plain{MadeSample(0, 0, 0), MadeSample(0, 0, 1), MadeSample(0, 0, 2)};
    // As long as the input mode isn't set, the embedded profile has no effect.
    EXPECT_EQ(read(colors), plain);
    colors.inputMode = kEmbeddedInput;
    // The same transform by hand.
    std::array<uint8_t, 3> expected{uint8_t(plain[0]), uint8_t(plain[1]), uint8_t(plain[2])};
    // Source and target of this transform are the same three bytes: expected holds the plain pixel
    // before and the matched one after.
    const auto transform = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb),
                                              ColorProfile(working), kPerceptual);
    const Rows<uint8_t> row = InterleavedRows(expected.data(), 1, 1, 3);
    ASSERT_TRUE(transform && transform->TranslateIcmBits(Rows<const uint8_t>(row), row));
    const std::array<int, 3> matched = read(colors);
    EXPECT_EQ(matched, (std::array<int, 3>{expected[0], expected[1], expected[2]}));
    // Without this line the test would also pass if neither way changed anything.
    EXPECT_NE(matched, plain);
    // The person's own choice of a profile is the pipeline's business.
    colors.assignedPicture = path;
    // The mode still asks for the embedded profile, but a picture assigned by its path comes
    // unchanged. Otherwise its colours would be converted twice.
    EXPECT_EQ(read(colors), plain);
}

// The file names a colour space by number instead of carrying a profile, and the reader supplies
// the standard profile for it. In Exif, 1 stands for sRGB and 65535 for uncalibrated, for which
// there is nothing to supply.
TEST(ImageReader, TakesTheProfileFromTheExifColourSpace) {
    TiffDirectory tags;
    tags.SelectJpegExifTags();
    tags.SetTagFromInt(kTagColorSpace, 1);
    const auto reader = OpenMade("jpeg", MakeJpeg(false, 8, &tags));
    ASSERT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
    EXPECT_EQ(reader->CopyEmbeddedProfile(),
              GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    EXPECT_FALSE(reader->GetEmbeddedProfileName().empty());
    tags.SetTagFromInt(kTagColorSpace, 65535);
    const auto uncalibrated = OpenMade("jpeg", MakeJpeg(false, 8, &tags));
    ASSERT_EQ(uncalibrated->ReadImageInfo(nullptr), kNoImageError);
    EXPECT_TRUE(uncalibrated->CopyEmbeddedProfile().empty());
}

// A grey picture of one value, with the tags that every TIFF picture needs.
void AppendPicture(std::vector<uint8_t>& file, TiffDirectory tags, int32_t size, int32_t subfile) {
    tags.SelectAllTags();
    // The first pair spells out its type, which the braces behind it take over. The size serves as
    // width, height and number of rows, so the whole picture is a single strip.
    for (const auto& [tag, value] : {std::pair<uint16_t, int32_t>{kTagNewSubfileType, subfile},
                                     {kTagImageWidth, size},
                                     {kTagImageLength, size},
                                     {kTagBitsPerSample, 8},
                                     {kTagStripOffsets, 0},
                                     {kTagRowsPerStrip, size},
                                     {kTagStripByteCounts, size * size}})
        tags.SetTagFromInt(tag, value);
    std::vector<uint8_t> head;
    // Where the new directory starts, as an offset in the whole file.
    const auto place = static_cast<int64_t>(file.size());
    // WriteTiff puts 8 bytes of header first, which are dropped for later pictures. So it is told
    // a start 8 bytes too early: in a file of 1000 bytes it writes for 992, and what stays lands
    // at 1000, where its offsets expect it.
    tags.WriteTiff(head, place == 0 ? 0 : place - 8);
    // Only the first picture keeps the header of the file.
    file.insert(file.end(), head.begin() + (place == 0 ? 0 : 8), head.end());
    // The value of the pixels is the size of the picture, so a test can tell from one sample which
    // picture it got. Sizes must stay below 256 for this.
    file.insert(file.end(), static_cast<size_t>(size * size), static_cast<uint8_t>(size));
    // The next picture will be appended at what is now the end, so the link to it can be written
    // in advance. Later pictures get no link, which limits a chain to two.
    if (place == 0)
        WriteField(std::span(file),
                   static_cast<size_t>(*tags.GetTagPosition(TiffDirectory::kNextIfdField)),
                   static_cast<uint32_t>(file.size()));
}

TEST(TiffReader, FindsTheFullAndTheReducedPicture) {
    TiffDirectory tags;
    tags.SetTag(kTagInfraredData, kTiffUndefined, 8,
                std::vector<uint8_t>{200, 0, 0, 0, 0, 0, 0, 0});
    // The note keeps the resolution times 10000; the reader gives back 4000.
    tags.SetMakerNoteValue(kNoteSourceResolution, 1, 4000 * 10000);
    // 5 is binary 101: the first and the third flag are set, the second isn't.
    tags.SetMakerNoteValue(kNoteDeviceFlags, 0, 5);
    std::vector<uint8_t> file;
    AppendPicture(file, tags, 40, 0);
    // The small picture gets none of the scan's tags. When it is the one being read, the record
    // checked below can only come from the first directory.
    AppendPicture(file, {}, 10, 1);
    for (const bool wantReduced : {false, true}) {
        TiffReader reader(MakeMemorySource(file), "", wantReduced);
        reader.SetColors(PlainColors());
        ImageFileInfo info;
        ASSERT_EQ(reader.ReadImageInfo(&info), kNoImageError);
        const int32_t size = wantReduced ? 10 : 40;
        EXPECT_EQ(info.info.width, size);
        EXPECT_EQ(reader.IsReducedImage(), wantReduced);
        ImageError result = kNoImageError;
        // The reduced picture must give 100 samples of 10, the full one 1600 samples of 40.
        EXPECT_EQ(ReadAllSamples(reader, info.info, result)[0],
                  std::vector<uint16_t>(size * size, uint16_t(size)));
        // What the scan left behind belongs to the file, whichever picture is read.
        const StoredScanRecord& scan = reader.GetStoredScan();
        EXPECT_EQ(scan.sourceResolution, 4000);
        EXPECT_EQ(scan.flags, (std::array<bool, 3>{true, false, true}));
        reader.UseFullImage();
        EXPECT_FALSE(reader.IsReducedImage());
    }
}

TEST(TiffReader, CountsWhatIsNoPageAsNone) {
    const auto countWith = [](int32_t firstSize, int32_t secondSize, int32_t subfile = 0) {
        std::vector<uint8_t> file;
        AppendPicture(file, {}, firstSize, 0);
        AppendPicture(file, {}, secondSize, subfile);
        return TiffReader(MakeMemorySource(file)).CountPages();
    };
    // Nothing in the tags marks this second picture as reduced, so its size has to decide: behind
    // one of 200, a size of 160 is a thumbnail and 180 is a page. The same 160 counts as a page
    // where the first picture is no larger.
    EXPECT_EQ(countWith(200, 160), 1) << "a camera's thumbnail";
    EXPECT_EQ(countWith(200, 180, 1), 1) << "a reduced picture";
    EXPECT_EQ(countWith(200, 180), 2);
    EXPECT_EQ(countWith(160, 160), 2) << "two stamps";

    std::vector<uint8_t> file;
    AppendPicture(file, {}, 200, 0);
    // Bends the link of the only directory to another place and counts again. Each call overwrites
    // the link of the one before.
    const auto countLeadingTo = [&](size_t next) {
        const size_t entries = *ReadField<uint16_t>(file, 8);
        // The link stands behind the 8 bytes of the header, the 2 bytes of the count and 12 bytes
        // for each entry. With 10 entries that is offset 130.
        WriteField(std::span(file), 8 + 2 + 12 * entries, static_cast<uint32_t>(next));
        return TiffReader(MakeMemorySource(file)).CountPages();
    };
    // The directory itself starts at 8. A reader that followed the link without remembering where
    // it had been would never come to an end.
    EXPECT_EQ(countLeadingTo(8), 1) << "back to itself";
    // The last 40000 bytes are pixels, so the link points to their middle. Read as a directory,
    // two bytes of 200 would announce 51400 entries.
    EXPECT_EQ(countLeadingTo(file.size() - 20000), 1) << "into its pixels";
    // A link beyond the end counts as a page, although nothing can be read there: the file once
    // had one.
    EXPECT_EQ(countLeadingTo(file.size() + 20000), 2) << "the copy of a letter broke off";
}

// Many programs write the profile behind the pixels.
TEST(TiffReader, RefusesAFileThatWasCutOffInItsProfile) {
    TiffDirectory tags;
    // 8 bytes don't fit into the 4 of a directory entry, so the entry holds an offset to them,
    // which the test can bend.
    tags.SetTag(kTagIccProfile, kTiffUndefined, 8, std::vector<uint8_t>(8, 7));
    std::vector<uint8_t> file;
    AppendPicture(file, tags, 10, 0);
    // The start of the profile's entry as it stands in the file: tag, type and count, low byte
    // first. The offset follows directly, so the end of the match is its position.
    const std::vector<uint8_t> entry{0x73, 0x87, kTiffUndefined, 0, 8, 0, 0, 0};
    const auto position = std::ranges::search(file, entry).end() - file.begin();
    for (const uint32_t bytesLeft : {8u, 7u}) {
        // Moves the profile so close to the end that 8 or 7 bytes are left for it. With 8 it just
        // fits; with 7 the last byte is gone, and the file must be refused.
        WriteField(std::span(file), static_cast<size_t>(position),
                   static_cast<uint32_t>(file.size()) - bytesLeft);
        TiffReader reader(MakeMemorySource(file), "", false);
        EXPECT_EQ(reader.ReadImageInfo(nullptr), bytesLeft == 8 ? kNoImageError : kReadBadData);
    }
}

TEST(JpegHeader, TakesProfilesOnlyWhole) {
    const auto chunk = [](int number, int count) {
        // The length of 18 includes its own 2 bytes: 2 + 12 for the name + 2 for number and count
        // + 2 of data.
        std::vector<uint8_t> bytes{0xFF, kJpegApp2, 0, 18};
        AppendBytes(bytes,
                    std::vector<uint8_t>{'I', 'C', 'C', '_', 'P', 'R', 'O', 'F', 'I', 'L', 'E', 0});
        bytes.push_back(static_cast<uint8_t>(number));
        bytes.push_back(static_cast<uint8_t>(count));
        // The data repeats the number of the chunk, so the joined profile shows the order of its
        // parts.
        AppendBytes(bytes, std::vector<uint8_t>(2, static_cast<uint8_t>(number)));
        return bytes;
    };
    // Other data may use the same marker. It must neither end the profile nor get into it.
    const std::vector<uint8_t> other{0xFF, kJpegApp2, 0, 6, 'M', 'P', 'F', 0};
    const auto profileOf = [](const std::vector<std::vector<uint8_t>>& segments) {
        std::vector<uint8_t> file{0xFF, kJpegSoi};
        for (const auto& segment : segments) AppendBytes(file, segment);
        return ReadJpegHeader(*MakeMemorySource(file)).profile;
    };
    EXPECT_EQ(profileOf({chunk(1, 2), other, chunk(2, 2)}), (std::vector<uint8_t>{1, 1, 2, 2}));
    // The number of chunks is right here, but one came twice and the other is lacking. Counting
    // them alone would not reveal that. An incomplete profile gives none at all instead of a part.
    EXPECT_TRUE(profileOf({chunk(1, 2), chunk(1, 2)}).empty());
    EXPECT_TRUE(profileOf({chunk(1, 2)}).empty());
}

TEST(JpegReader, ChoosesTheScaleThatCoversTheTarget) {
    std::vector<uint8_t> file;
    const auto encoder = StartJpegEncoder<uint8_t>({.width = 4000, .height = 3000, .components = 1},
                                                   [&](std::span<const uint8_t> bytes) {
                                                       AppendBytes(file, bytes);
                                                       return true;
                                                   });
    const std::vector<uint8_t> row(4000);
    for (int i = 0; i < 3000; ++i) encoder->WriteRow(row);
    ASSERT_TRUE(encoder->Finish());
    const auto source = MakeMemorySource(file);
    // The decoder shrinks in eighths, and the smallest width that isn't below the target wins. For
    // 160 an eighth is enough, 500. For 600 that is too narrow, so a quarter is taken, 1000. A
    // target of 0 or beyond the full width gives the full 4000.
    for (const auto& [target, width] :
         {std::pair{160, 500}, {600, 1000}, {0, 4000}, {5000, 4000}}) {
        JpegReader reader(source, "", target, 0);
        ImageFileInfo info;
        ASSERT_EQ(reader.ReadImageInfo(&info), kNoImageError);
        EXPECT_EQ(info.info.width, width);
    }
}

// Photoshop puts a white sheet there, and the picture only into the layers.
TEST(PsdReader, RefusesFilesWithoutTheirMergedPicture) {
    for (const bool hasPicture : {true, false}) {
        std::vector<uint8_t> file = MakePsd(false);
        std::vector<uint8_t> version;
        // The fifth byte of the data tells whether the file has a merged picture; true becomes 1.
        AppendImageResource(version, kResourceVersion, {"", {0, 0, 0, 1, hasPicture, 0, 0, 0}});
        // 26 bytes of file header and the 4-byte length of an empty colour table come before it.
        constexpr size_t kSize = 30;  // of the resources, which follow it
        const auto size = *ReadField<uint32_t>(file, kSize, std::endian::big);
        // The new record goes in front of the others, so the length of the whole block has to grow
        // by its size. Otherwise the reader would look for the next block in the wrong place.
        WriteField(std::span(file), kSize, static_cast<uint32_t>(size + version.size()),
                   std::endian::big);
        file.insert(file.begin() + kSize + 4, version.begin(), version.end());
        EXPECT_EQ(OpenMade("psd", file)->ReadImageInfo(nullptr),
                  hasPicture ? kNoImageError : kReadNoMergedPicture);
    }
    std::vector<uint8_t> largeDocument = MakePsd(false);
    // Byte 5 is the low byte of the version number, which is 2 in the format for large documents.
    // Its fields have other sizes, so it is refused.
    largeDocument[5] = 2;
    EXPECT_EQ(OpenMade("psd", largeDocument)->ReadImageInfo(nullptr), kReadBadData);
}

TEST(InfraredReader, TakesAFourthSampleThatIsNoAlphaChannel) {
    const TempFolder folder;
    const std::string path = folder.File("scan.tif");
    // 0 to 2 are the values that TIFF defines for extra samples; -1 makes the fixture leave the
    // tag out.
    constexpr int kNoTag = -1, kUnspecified = 0, kAssociatedAlpha = 1, kAlpha = 2;
    for (const int bits : {8, 16}) {
        TestPicture scan(30, 20, 4, bits);
        for (size_t i = 0; i < scan.samples.size(); ++i) {
            // The product is formed before the mask is applied. With 16 bits the largest value is
            // 2399 * 25 = 59975, so nothing wraps; with 8 bits the values start again after 255.
            scan.samples[i] = static_cast<uint16_t>(i * (bits == 16 ? 25 : 1) & ((1 << bits) - 1));
        }
        for (const int meaning : {kNoTag, kUnspecified, kAssociatedAlpha, kAlpha}) {
            SCOPED_TRACE(testing::Message() << bits << " " << meaning);
            scan.extraSample = meaning;
            scan.isBigEndian = meaning == kUnspecified && bits == 16;
            WriteTiff(path, scan);
            TiffReader visible(path);
            visible.AllowDeepSamples();
            ImageFileInfo info;
            ASSERT_EQ(visible.ReadImageInfo(&info), kNoImageError);
            EXPECT_EQ(info.info.channels, 3);
            EXPECT_EQ(visible.GetStoredScan().hasInfrared, meaning == kUnspecified);

            InfraredReader infrared(path);
            infrared.SetOutputBits(16);
            const ImageError result = infrared.ReadImageInfo(&info);
            // Only a fourth sample that is declared as unspecified counts as infrared. For both
            // kinds of alpha, and without the tag, this reader finds nothing, while the visible
            // one still reports three channels.
            ASSERT_EQ(result, meaning == kUnspecified ? kNoImageError : kReadTagMissing);
            if (result != kNoImageError) continue;
            ImageError rows = kNoImageError;
            const std::vector<uint16_t> samples = ReadAllSamples(infrared, info.info, rows)[0];
            ASSERT_EQ(rows, kNoImageError);
            for (int i = 0; i < 30 * 20; ++i) {
                // The four samples of a pixel stand side by side, with infrared as the last.
                const int stored = scan.samples[4 * i + 3];
                ASSERT_EQ(samples[i], stored * (bits == 16 ? 1 : 257)) << i;
            }
        }
    }
}

TEST(OpenImageFile, GoesByTheExtension) {
    const TempFolder folder;
    // One letter is no picture in any format, so the choice can rest on nothing but the name. Case
    // doesn't matter, and only the last extension counts: a.tif.bak is no TIFF file. A file that
    // doesn't exist gives no reader either.
    for (const std::string name : {"a.TIF", "a.tif.bak", "a.jp", "a.jpeg", "a.iri"})
        std::ofstream(folder.File(name)) << "x";
    const auto open = [&](const std::string& name) { return OpenImageFile(folder.File(name)); };
    EXPECT_TRUE(dynamic_cast<TiffReader*>(open("a.TIF").get()));
    EXPECT_TRUE(dynamic_cast<JpegReader*>(open("a.jpeg").get()));
    EXPECT_TRUE(dynamic_cast<PsdReader*>(open("a.iri").get()));
    EXPECT_FALSE(open("a.tif.bak"));
    EXPECT_FALSE(open("a.jp"));
    EXPECT_FALSE(open("missing.tif"));
}

}  // namespace
}  // namespace qm::test
