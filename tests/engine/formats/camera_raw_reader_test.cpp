/*
 * Checks how camera raw files are read through OpenImageFile: what a quick look can answer, when a
 * decoded copy lands in the cache folder, and what becomes of that copy after a stop, a cut file,
 * a lack of room or damage. The tests up to the last write a small DNG with a brightness ramp and
 * read it back, and several count the files in the cache folder to see whether work was done or
 * saved. A Canceller takes part while it is in scope and counts how often the reader polls it. The
 * last test reads the tags of real cameras' files.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/orientation_tag.h"
#include "engine/image/packed_bitmap.h"
#include "engine/raw/conversion_claim.h"
#include "engine/raw/identify.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "made_files.h"
#include "platform/base/files.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "support/raw_fixture.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

class CameraRawReaderTest : public testing::Test {
 protected:
    // Sensor values rise from 0 in column 0 to 630 in column 63, alike in each row, so tests can
    // tell left from right by brightness alone. The default of bytes is beyond any file size, and
    // the min turns it into the whole file before the cast to a signed type. The stream is a
    // temporary that closes at the end of its statement, so the file is complete when the path is
    // returned.
    std::string WriteRaw(const std::string& name, size_t bytes = SIZE_MAX) const {
        test::DngFile dng;
        dng.sensor = test::SensorSamples(64, 48);
        for (int32_t y = 0; y < 48; ++y) {
            for (int32_t x = 0; x < 64; ++x) dng.sensor.At(y, x) = static_cast<uint16_t>(10 * x);
        }
        const std::vector<uint8_t> file = test::MakeDng(dng);
        const std::string path = m_home.Folder().File(name);
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(file.data()),
                   static_cast<std::streamsize>(std::min(bytes, file.size())));
        return path;
    }
    static size_t CachedFiles() { return ListFolder(CreateCacheFolder().value()).size(); }

    // googletest builds a new fixture object for each test, so the counts of CachedFiles don't
    // carry over from one test to the next.
    test::DataHome m_home;
};

TEST_F(CameraRawReaderTest, DecodesAFileOnceAndOnlyForWork) {
    const std::string path = WriteRaw("a.dng");
    ImageFileInfo info;
    auto reader = OpenImageFile(path);
    ASSERT_TRUE(reader && reader->IsCameraRaw() && reader->HasDeepSamples());
    ASSERT_EQ(reader->ReadImageInfo(&info, ReadDepth::kQuick), kNoImageError);
    // In both directions 2 less than the 64 by 48 samples of the sensor.
    EXPECT_EQ(info.info.width, 62);
    EXPECT_EQ(info.info.height, 46);
    EXPECT_EQ(info.info.xResolution, 300u);
    EXPECT_EQ(CachedFiles(), 0u);
    // The quick look left nothing decoded, so there are no rows until the full ReadImageInfo
    // below.
    EXPECT_NE(reader->StartRows(0), kNoImageError);

    test::Canceller person;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    EXPECT_GT(person.polls, 0);
    EXPECT_FALSE(person.isOpen);
    EXPECT_EQ(CachedFiles(), 1u);
    EXPECT_EQ(info.info.width, 62);
    EXPECT_EQ(info.info.bitsPerSample, 16);
    EXPECT_EQ(info.info.xResolution, 300u);
    ASSERT_EQ(reader->StartRows(0), kNoImageError);
    // One byte for each sample suffices although the info says 16 bits, as SetOutputBits wasn't
    // called.
    std::vector<uint8_t> row(62);
    int32_t delivered = 0;
    ASSERT_EQ(reader->ReadRowChannel(10, 0, 1, row, delivered), kNoImageError);
    // The ramp gives these columns sensor values of about 50 and 550. Only their order is
    // compared, since the conversion changes the numbers.
    EXPECT_LT(row[5], row[55]);

    // A second reader must find the copy that the first one made. If it decoded again, it would
    // poll person.
    person.polls = 0;
    ASSERT_EQ(OpenImageFile(path)->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(person.polls, 0);
}

TEST_F(CameraRawReaderTest, LeavesNoCopyOfWhatWasStoppedOrIsCut) {
    const std::string path = WriteRaw("a.dng");
    {
        const test::Canceller person(2);
        EXPECT_EQ(OpenImageFile(path)->ReadImageInfo(nullptr), kReadFailed);
    }
    EXPECT_EQ(CachedFiles(), 0u);

    // Its directories stand at the end of a DNG, so the samples of a CRW are cut.
    const std::filesystem::path whole = test::SharedPictures("raw") / "S40_0101.CRW";
    if (!std::filesystem::exists(whole)) GTEST_SKIP() << "without ../shared/data";
    const std::string cut = m_home.Folder().File("cut.dng");
    std::filesystem::copy_file(whole, cut);
    std::filesystem::resize_file(cut, 300'000);
    const auto reader = OpenImageFile(cut);
    // The cut file may be refused on opening or on reading. Either will do, as long as no copy
    // stays behind.
    if (reader) {
        EXPECT_NE(reader->ReadImageInfo(nullptr), kNoImageError);
    }
    EXPECT_EQ(CachedFiles(), 0u);
}

TEST_F(CameraRawReaderTest, SaysThatTheCacheHasNoRoom) {
    const auto reader = OpenImageFile(WriteRaw("a.dng"));
    WritableGeneralSettings().specialMaxCacheSize = 0;
    // Not an ASSERT, which would leave the test before the settings are put back. The same reader
    // must then succeed, so a failure for lack of room isn't remembered.
    EXPECT_EQ(reader->ReadImageInfo(nullptr), kReadDiskFull);
    WritableGeneralSettings() = {};
    EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
}

TEST_F(CameraRawReaderTest, MakesADamagedCopyAnew) {
    const std::string path = WriteRaw("a.dng");
    ASSERT_EQ(OpenImageFile(path)->ReadImageInfo(nullptr), kNoImageError);
    // 12 bytes are left, so the copy is still found under its name but can't be read. The first
    // read after that fails, and the next one succeeds with a new copy.
    std::filesystem::resize_file(CacheSourceFile(path, CacheRequest::LookUp).path, 12);
    EXPECT_NE(OpenImageFile(path)->ReadImageInfo(nullptr), kNoImageError);
    EXPECT_EQ(OpenImageFile(path)->ReadImageInfo(nullptr), kNoImageError);
}

TEST_F(CameraRawReaderTest, WaitsForTheConverterAndThenDoesItsWork) {
    const std::string path = WriteRaw("a.dng");
    const auto reader = OpenImageFile(path);
    // Stands for another converter at work on the same file. A pointer holds it so that the claim
    // can be given up in the middle of the test.
    auto other = std::make_unique<ConversionClaim>(path);
    {
        test::Canceller person(3);
        EXPECT_EQ(reader->ReadImageInfo(nullptr), kReadFailed);
        // The polls show that the reader was waiting for the claim and could be stopped there,
        // instead of failing at once.
        EXPECT_GE(person.polls, 3);
    }
    other.reset();  // without having made a copy
    EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
    EXPECT_EQ(CachedFiles(), 1u);
}

TEST_F(CameraRawReaderTest, DrawsSmallPicturesWithoutACopy) {
    const auto reader = OpenImageFile(WriteRaw("a.dng"));
    ASSERT_EQ(reader->ReadImageInfo(nullptr, ReadDepth::kQuick), kNoImageError);
    PackedDib dib = CreateDib({16, 12});
    ASSERT_TRUE(reader->DrawPreview(dib, PreviewMode::kBest));
    const Rows<uint8_t> rows = GetDibRows(dib);
    // Here At takes x first, unlike the At of the sensor. A target 16 wide has about 4 sensor
    // columns to a pixel, so x = 2 and x = 13 see values near 100 and 520. The sum is an int, so
    // adding 50 can't wrap around.
    EXPECT_LT(rows.At(2, 6, 1) + 50, rows.At(13, 6, 1));
    EXPECT_FALSE(reader->DrawPreview(dib, PreviewMode::kEmbeddedOnly));
    // Of another memory card, whose numbers were the same.
    ASSERT_TRUE(SaveFileAtomically(m_home.Folder().File("a.JPG"), test::MakeJpeg(false)));
    // A JPEG with the same base name beside the raw file must not pass for its embedded preview.
    EXPECT_FALSE(reader->DrawPreview(dib, PreviewMode::kEmbeddedOnly));
}

// Files as cameras wrote them, with their pixels cut out.
TEST_F(CameraRawReaderTest, AnswersTagsOfRealCameras) {
    const std::filesystem::path folder = test::SharedPictures("raw");
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << "without ../shared/data";
    const struct {
        const char* file;
        const char* make;
        int orientation;
    } kFiles[] = {
        {"headers-only/D70.nef", "NIKON CORPORATION", 0},
        {"headers-only/350D.dng", "Canon", 0},
        {"headers-only/A2.mrw", "Konica Minolta Camera, Inc.", 0},
        {"headers-only/S5Pro.raf", "FUJIFILM", 0},
        {"S40_0101.CRW", "Canon", 0},
    };
    for (const auto& file : kFiles) {
        SCOPED_TRACE(file.file);
        const auto reader = OpenImageFile(folder / file.file);
        ASSERT_TRUE(reader && reader->IsCameraRaw());
        ASSERT_EQ(reader->ReadImageInfo(nullptr, ReadDepth::kQuick), kNoImageError);
        const auto make = reader->GetTag(kTagMake);
        ASSERT_TRUE(make);
        // Built from a pointer, the string ends at the first zero byte, so the terminator and any
        // padding in the tag don't count.
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(make->data.data())), file.make);
        EXPECT_TRUE(ReadOrientationTag(*reader));
    }
}

}  // namespace
}  // namespace qm
