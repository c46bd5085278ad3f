/*
 * Lets the TIFF and JPEG writers store made pictures and then examines the files: pixels, tags,
 * segments and what other programs say about them. A WriteRequest carries path, orientation, tags
 * and extras; Write pulls rows from a FinishedPicture and returns an outcome with a text for the
 * person. Failures are provoked by sources that break off, small limits, full disks and folders
 * without permission, and an old file at the target must survive them. The file also replaces
 * fsync for the whole test program, with a delay in gSyncTime that one test sets and takes back.
 * The abort flag and the expected disks are global as well, so tests that change them restore
 * them.
 */
#include "engine/formats/image_writer.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/folders.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/infrared_reader.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/output_file.h"
#include "engine/formats/simple_tiff.h"
#include "engine/formats/written_tags.h"
#include "engine/image/progress.h"
#include "picture_files.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "platform/base/volumes.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "support/finished_picture.h"
#include "support/small_files.h"

namespace {
// Atomic, because the thread that finishes a file need not be the one that sets the time. At 0 the
// other tests run without a delay.
std::atomic<int> gSyncTime = 0;  // ms
}

// In place of the system's: a disk that needs some time.
extern "C" int fsync(int file) {
    // usleep counts microseconds, so 500 ms become 500000.
    usleep(1000 * gSyncTime);
    // Goes straight to the kernel. A call to fsync would end up in this very function again.
    return static_cast<int>(syscall(SYS_fsync, file));
}

namespace qm::test {
namespace {

// Temporary files go into the same folder as the target, so a test that lists the folder also sees
// what a writer left behind. Whatever isn't set here keeps its default.
WriteRequest MakeRequest(const TempFolder& folder, const std::string& name) {
    WriteRequest request;
    request.path = folder.File(name);
    request.turn.temporaryFolder = folder.Path().string();
    request.xResolution = 300;
    request.yResolution = 300;
    return request;
}

// The pixels of a written file, without help of our readers.
std::vector<uint8_t> TiffPixels(const std::string& path) {
    // Takes offset and byte count as single numbers, so it suits files whose pixels form one
    // strip. A file that can't be opened or read gives an empty result, which then differs from
    // the expected pixels.
    TiffDirectory tags;
    const auto source = OpenFileSource(path);
    if (!source || tags.Read(source) != kTiffDone) return {};
    return source->ReadBlock(static_cast<int64_t>(tags.GetTagNumber(kTagStripOffsets)),
                             static_cast<int64_t>(tags.GetTagNumber(kTagStripByteCounts)));
}

TEST(ImageWriter, WritesTheLetterInAll16OrientationsAsTiff) {
    const TempFolder folder;
    for (const FinalImageFormat& format : {FinalImageFormat{90, 70, PixelKind::Rgb, 8},
                                           {61, 140, PixelKind::Rgb, 16},
                                           {45, 30, PixelKind::Cmyk, 8},
                                           {150, 101, PixelKind::Grey, 8},
                                           {150, 101, PixelKind::LineArt, 1}}) {
        // Works out the expected bytes pixel by pixel from the picture and the orientation, then
        // compares them with the whole strip. The writer receives the reduced orientation, the
        // expectation uses the original choice, so a mistake in the reduction would show, too.
        for (const OrientationChoice& choice : AllOrientations()) {
            SCOPED_TRACE(testing::Message()
                         << "mirrors " << choice.mirrorH << choice.mirrorV << ", turns "
                         << choice.rotation << ", bits " << format.bits);
            FinishedPicture picture(format);
            WriteRequest request = MakeRequest(folder, "a.tif");
            request.turn.orientation = ReduceOrientation(choice);
            request.turn.memoryBudget = 1 << 10;
            const auto result = CreateImageWriter(WriterKind::Tiff)->Write(picture, request);
            ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;

            // A quarter turn, left or right, exchanges the sides: 90 x 70 becomes 70 x 90. A half
            // turn doesn't.
            const bool swaps = choice.rotation % 2 != 0;
            const int32_t width = swaps ? format.height : format.width;
            const int32_t height = swaps ? format.width : format.height;
            std::vector<uint8_t> expected;
            for (int32_t y = 0; y < height; ++y) {
                int bits = 0;
                for (int32_t x = 0; x < width; ++x) {
                    // Goes backwards from the written pixel to its source. This way each target
                    // pixel is visited once, in the order of the file.
                    const POINT from = SourceOfPixel(x, y, {format.width, format.height}, choice);
                    for (int32_t plane = 0; plane < format.Planes(); ++plane) {
                        const int sample = picture.Sample(from.x, from.y, plane);
                        if (format.bits == 16) {
                            AppendField(expected, static_cast<uint16_t>(sample));
                        } else if (format.bits == 8) {
                            expected.push_back(static_cast<uint8_t>(sample));
                        } else {
                            // The leftmost pixel gets the highest bit: x = 0 goes to bit 7, x = 9
                            // to bit 6 of the second byte.
                            bits |= sample << (7 - x % 8);
                            // A byte is complete after 8 pixels or at the end of the row, since
                            // rows start on whole bytes. 150 pixels take 19 bytes; the last holds
                            // 6 pixels and two zero bits.
                            if (x % 8 != 7 && x != width - 1) continue;
                            expected.push_back(static_cast<uint8_t>(bits));
                            bits = 0;
                        }
                    }
                }
            }
            EXPECT_EQ(TiffPixels(request.path), expected);
        }
    }
}

TEST(ImageWriter, StoresTheInfraredChannelTurnedLikeThePicture) {
    const TempFolder folder;
    for (const OrientationChoice& choice : AllOrientations()) {
        FinishedPicture picture({90, 70, PixelKind::Rgb, 16});
        FinishedPicture infrared({90, 70, PixelKind::Grey, 16});
        WriteRequest request = MakeRequest(folder, "a.tif");
        request.turn.orientation = ReduceOrientation(choice);
        // The request merely points to the channel, so the channel has to live until Write
        // returns.
        request.infrared = &infrared;
        const auto result = CreateImageWriter(WriterKind::Tiff)->Write(picture, request);
        ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;

        InfraredReader reader(request.path);
        // The channel is asked for with its full 16 bits, so its samples can be compared without a
        // tolerance.
        reader.SetOutputBits(16);
        ImageFileInfo info;
        ASSERT_EQ(reader.ReadImageInfo(&info), kNoImageError);
        ASSERT_EQ(info.info.width, choice.rotation % 2 != 0 ? 70 : 90);
        ASSERT_EQ(reader.StartRows(0), kNoImageError);
        std::vector<uint16_t> row(info.info.width);
        for (int32_t y = 0; y < info.info.height; ++y) {
            int32_t delivered = 0;
            // The reader fills bytes while the row is made of 16-bit samples, hence twice as many
            // bytes as samples.
            const std::span bytes(reinterpret_cast<uint8_t*>(row.data()), 2 * row.size());
            ASSERT_EQ(reader.ReadRowChannel(y + 1, 0, 0, bytes, delivered), kNoImageError);
            for (int32_t x = 0; x < info.info.width; ++x) {
                const POINT source = SourceOfPixel(x, y, {90, 70}, choice);
                ASSERT_EQ(row[x], infrared.Sample(source.x, source.y, 0));
            }
        }
    }
    // A channel that breaks off spoils the file.
    FinishedPicture picture({90, 70, PixelKind::Rgb, 16});
    FinishedPicture infrared({90, 70, PixelKind::Grey, 16});
    // The picture itself is complete; just the last 6 of the 70 infrared rows can't be read.
    infrared.failsAtRow = 64;
    WriteRequest request = MakeRequest(folder, "b.tif");
    request.infrared = &infrared;
    EXPECT_EQ(CreateImageWriter(WriterKind::Tiff)->Write(picture, request).outcome,
              WriteResult::kFailed);
    // Nothing may stand at the target, not even a file with the picture alone.
    EXPECT_FALSE(GetFileStatus(request.path));
}

// Compares the mean difference of the samples, since JPEG doesn't keep them exactly. An ASSERT in
// here leaves this function, not the test that calls it.
template <class Sample>
void ExpectJpegSamples(const std::string& path, const FinishedPicture& picture,
                       const OrientationChoice& choice) {
    ImageError result = kNoImageError;
    const auto decoder = OpenJpegDecoder<Sample>(OpenFileSource(path), 0, {}, result);
    ASSERT_TRUE(decoder);
    const FinalImageFormat& format = picture.Format();
    const int32_t width = decoder->Width();
    ASSERT_EQ(width, choice.rotation % 2 != 0 ? format.height : format.width);
    std::vector<Sample> row(width * format.Planes());
    // Brings differences of 16-bit samples down to the scale of 8 bits, so one limit serves both.
    constexpr int kLevel = sizeof(Sample) == 2 ? 256 : 1;
    double sum = 0;
    for (int32_t y = 0; y < decoder->Height(); ++y) {
        ASSERT_EQ(decoder->ReadRow(row), kNoImageError);
        for (int32_t x = 0; x < width; ++x) {
            const POINT from = SourceOfPixel(x, y, {format.width, format.height}, choice);
            for (int32_t plane = 0; plane < format.Planes(); ++plane) {
                const int sample = row[x * format.Planes() + plane];
                sum += std::abs(sample - picture.Sample(from.x, from.y, plane));
            }
        }
    }
    // The sum is divided by the samples of a row and by the number of rows, which gives the mean
    // for one sample.
    EXPECT_LT(sum / static_cast<double>(row.size()) / decoder->Height() / kLevel,
              20);  // a mirrored letter: 40
}

TEST(ImageWriter, WritesTheLetterInAll16OrientationsAsJpeg) {
    const TempFolder folder;
    for (const FinalImageFormat& format : {FinalImageFormat{190, 140, PixelKind::Rgb, 8},
                                           {121, 180, PixelKind::Rgb, 16},
                                           {150, 101, PixelKind::Grey, 8},
                                           {150, 101, PixelKind::Grey, 16}}) {
        // 16-bit pictures go into JPEG files with 12 bits, which needs a library built for it.
        if (format.bits == 16 && !HasJpeg12()) continue;
        for (const OrientationChoice& choice : AllOrientations()) {
            SCOPED_TRACE(testing::Message()
                         << "mirrors " << choice.mirrorH << choice.mirrorV << ", turns "
                         << choice.rotation << ", bits " << format.bits);
            FinishedPicture picture(format);
            WriteRequest request = MakeRequest(folder, "a.jpg");
            request.turn.orientation = ReduceOrientation(choice);
            request.turn.memoryBudget = 1 << 10;
            request.jpeg.quality = 95;
            const auto result = CreateImageWriter(WriterKind::Jpeg)->Write(picture, request);
            ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;
            if (format.bits == 16) {
                ExpectJpegSamples<uint16_t>(request.path, picture, choice);
            } else {
                ExpectJpegSamples<uint8_t>(request.path, picture, choice);
            }
        }
    }
}

// Other programs must see the picture as we do.
TEST(ImageWriter, FilesLookTheSameInOtherPrograms) {
    if (!IsInstalled("convert") || !IsInstalled("vips") || !IsInstalled("tiffinfo") ||
        !IsInstalled("jpeginfo") || !IsInstalled("exiftool"))
        GTEST_SKIP();
    // A source with all that files have: Exif data, place, caption.
    const PictureFolder folder;
    // Orientation and resolution differ on purpose from what the written file must say: the source
    // is turned and has 2 dots per centimetre, while the result is upright with 300 per inch.
    // Copying all tags unchanged would fail below.
    ASSERT_TRUE(
        folder.Run("convert rgb.ppm source.tif && exiftool -overwrite_original"
                   " -Make=Maker -Orientation#=6 -ExposureTime=1/125 -GPSLatitude=48.5"
                   " -GPSLatitudeRef=N -Copyright=Me -IPTC:Caption-Abstract=Words"
                   " -XResolution=2 -ResolutionUnit=cm source.tif"));
    struct Row {
        FinalImageFormat format;
        WriterKind kind;
        int tolerance;  // of the mean sample, 0 ... 255
    };
    for (const Row& row : {
             Row{{133, 201, PixelKind::Rgb, 8}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::Rgb, 16}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::Grey, 8}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::Grey, 16}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::Cmyk, 8}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::LineArt, 1}, WriterKind::Tiff, 0},
             Row{{133, 201, PixelKind::Rgb, 8}, WriterKind::Jpeg, 1},
             Row{{133, 201, PixelKind::Grey, 8}, WriterKind::Jpeg, 1},
             Row{{133, 201, PixelKind::Cmyk, 8}, WriterKind::Jpeg, 1},
         }) {
        const std::string name = row.kind == WriterKind::Tiff ? "a.tif" : "a.jpg";
        SCOPED_TRACE(testing::Message()
                     << name << ", planes " << row.format.Planes() << ", bits " << row.format.bits);
        FinishedPicture picture(row.format);
        WriteRequest request = MakeRequest(folder, name);
        ASSERT_EQ(LoadFileTags(request.tags, folder.File("source.tif")), kTagsDone);
        request.sourcePath = folder.File("source.tif");
        const auto result = CreateImageWriter(row.kind)->Write(picture, request);
        ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;

        // The mean of the first channel, on a scale of 0 ... 255 for all depths. The other
        // programs work out the same number from the file.
        double expected = 0;
        for (int32_t y = 0; y < row.format.height; ++y) {
            for (int32_t x = 0; x < row.format.width; ++x) {
                const int sample = picture.Sample(x, y, 0);
                // 65535 / 257 = 255 for 16 bits. In line art a set sample is black, so 1 counts as
                // 0 and 0 as 255.
                expected += row.format.bits == 16  ? sample / 257.0
                            : row.format.bits == 1 ? 255 * !sample
                                                   : sample;
            }
        }
        expected /= row.format.width * row.format.height;
        const std::string shown = std::to_string(expected);
        // Numbers pass through text with six decimals and through the arithmetic of other
        // programs. Even an exact match needs the extra 0.01.
        const std::string tolerance = std::to_string(row.tolerance + 0.01);
        EXPECT_TRUE(folder.Run("test $(convert " + name +
                               " -channel 0 -separate -format '%[fx:abs(255*mean-" + shown + ")<" +
                               tolerance + "]' info:) = 1"))
            << shown;
        // vips gives the mean in the units of the file, so for 16 bits it has to be divided by 257
        // first.
        const std::string scale = row.format.bits == 16 ? "257" : "1";
        EXPECT_TRUE(folder.Run("vips extract_band " + name +
                               " b.v 0 && vips avg b.v | awk '{d = $1 / " + scale + " - " + shown +
                               "; exit !(d < " + tolerance + " && -d < " + tolerance + ")}'"));
        if (row.kind == WriterKind::Tiff) {
            // The exclamation mark inverts the result of the whole pipe: the line succeeds when
            // grep finds no warning.
            EXPECT_TRUE(folder.Run("! tiffinfo a.tif 2>&1 | grep Warning"));
        } else if (row.format.kind != PixelKind::Cmyk) {  // jpeginfo can't read any CMYK
            EXPECT_TRUE(folder.Run("jpeginfo -c a.jpg"));
        }
        // The tags don't depend on the kind of pixels, so one picture for each of the two formats
        // is enough.
        if (row.format.kind != PixelKind::Rgb || row.format.bits != 8) continue;
        // What it still has to say is minor, or comes from rules for cameras.
        EXPECT_TRUE(folder.Run("! exiftool -validate -warning -a " + name +
                               " | grep Warning | grep -v -e minor -e Validate -e GPSProcessing"
                               " -e PhotometricInterpretation"));
        EXPECT_TRUE(
            folder.Run("exiftool -s3 -n -Orientation -ExposureTime -GPS:GPSLatitude -IFD0:Copyright"
                       " -Caption-Abstract -IFD0:XResolution -IFD0:ResolutionUnit " +
                       name +
                       " >tags.txt && "
                       "printf '1\n0.008\n48.5\nMe\nWords\n300\n2\n' | diff - tags.txt"));
    }
}

TEST(ImageWriter, WritesLabAsOthersReadIt) {
    if (!IsInstalled("convert")) GTEST_SKIP();
    // The colour "dark orange" of the web, 255, 140, 0, in the codings of finished rows.
    class Orange : public FinishedPicture {
     public:
        using FinishedPicture::FinishedPicture;
        // The base class still counts the rows and reports problems; its samples are then
        // overwritten with the one colour.
        std::string Read(int32_t count, RowBlock& rows) override {
            std::string problem = FinishedPicture::Read(count, rows);
            for (int32_t y = 0; y < rows.Count(); ++y) {
                for (int32_t x = 0; x < rows.Width(); ++x) {
                    const double lab[] = {69.5, 36.8, 75.5};
                    for (int plane = 0; plane < 3; ++plane) {
                        const double value = lab[plane];
                        if (rows.SampleBytes() == 2) {
                            // With 16 bits, lightness 0 ... 100 is spread over 0 ... 65535, and a
                            // and b are shifted by 127 and spread over 254 steps. 69.5 becomes
                            // 45546, and an a of 36.8 becomes 42262.
                            rows.As<uint16_t>().At(x, y, plane) = static_cast<uint16_t>(
                                plane == 0 ? value * 655.35 : (value + 127) * 65535 / 254);
                        } else {
                            // With 8 bits, a and b are merely shifted by 128: 69.5, 36.8 and 75.5
                            // become 177, 164 and 203.
                            rows.As<uint8_t>().At(x, y, plane) =
                                static_cast<uint8_t>(plane == 0 ? value * 2.55 : value + 128);
                        }
                    }
                }
            }
            return problem;
        }
    };
    for (const int bits : {8, 16}) {
        const PictureFolder folder;
        Orange picture({20, 10, PixelKind::Lab, bits});
        const WriteRequest request = MakeRequest(folder, "a.tif");
        ASSERT_EQ(CreateImageWriter(WriterKind::Tiff)->Write(picture, request).outcome,
                  WriteResult::kWritten);
        // Another program converts the file back to sRGB and must find the orange again. If it
        // took a coding for another one, the colour would shift far beyond these limits.
        EXPECT_TRUE(
            folder.Run("test $(convert a.tif -colorspace sRGB -format '%[fx:"
                       "abs(255*p{5,5}.r-255)<4 && abs(255*p{5,5}.g-140)<4 && "
                       "255*p{5,5}.b<30]' info:) = 1"))
            << bits;
    }
}

// Writing fails for a reason that the person can understand, and leaves everything as it was.
class FailedWriting : public testing::Test {
 protected:
    // Puts an old file at both targets before each test. ExpectProblem later looks for these two
    // with their old content and for nothing else.
    void SetUp() override {
        for (const char* name : {"old.tif", "old.jpg"})
            ASSERT_TRUE(SaveFileAtomically(m_folder.File(name), kOld));
    }

    // Tries all kinds of files over old ones in this folder.
    void ExpectProblem(const std::string& folder, int textId) {
        for (const auto& [kind, name] :
             {std::pair{WriterKind::Tiff, "old.tif"}, std::pair{WriterKind::Jpeg, "old.jpg"}}) {
            SCOPED_TRACE(name);
            // Starts from the request of the test, which may have set a source path before.
            WriteRequest request = m_request;
            request.path = folder + "/" + name;
            request.turn.temporaryFolder = m_folder.Path().string();
            // Each writer gets a new picture, because the one before was read up to the failure.
            m_picture.emplace(FinalImageFormat{900, 700, PixelKind::Rgb, 8});
            m_picture->failsAtRow = m_failsAtRow;
            const WriteResult result = CreateImageWriter(kind)->Write(*m_picture, request);
            EXPECT_EQ(result.outcome, WriteResult::kFailed);
            // 0 stands for the source's own message, which isn't in the string table.
            const std::string text = textId == 0 ? "The source has failed." : LoadString(textId);
            EXPECT_EQ(result.problem, text + "\n" + request.path);
            // Where the folder itself doesn't exist, there is no old file to look after.
            if (!std::filesystem::exists(folder)) continue;
            const auto content = ReadWholeFile(request.path);
            // A file that can't be read gives false here, so a target that was lost fails the test
            // just like one that was changed.
            EXPECT_EQ(content && std::string(content->begin(), content->end()) == kOld, true);
            // Two entries, the old files: a temporary file that stayed behind would be the third.
            EXPECT_EQ(ListFolder(folder).size(), 2u);
        }
    }

    const std::string kOld = "an old file";
    TempFolder m_folder;
    WriteRequest m_request;
    std::optional<FinishedPicture> m_picture;
    // Beyond the last row of any picture, so by default the source doesn't fail.
    int32_t m_failsAtRow = INT32_MAX;
};

TEST_F(FailedWriting, WhenTheSourceBreaksOff) {
    // Row 300 of 700: the failure comes when part of the file may have been written already.
    m_failsAtRow = 300;
    ExpectProblem(m_folder.Path(), 0);
}

TEST_F(FailedWriting, WhenFilesMayNotGrowSoLarge) {
    // Holds as long as the object lives. The pixels alone take 900 * 700 * 3 = 1890000 bytes in
    // the TIFF file, far more than the 100000 allowed.
    const test::SmallFiles small(100'000);
    ExpectProblem(m_folder.Path(), kImageTooLargeProblem);
}

TEST_F(FailedWriting, WhenTheDiskIsFull) {
    const std::string disk = m_folder.File("disk");
    std::filesystem::create_directory(disk);
    // A small file system in memory plays the full disk. Mounting needs special rights, so the
    // test is skipped where they are lacking.
    if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=100k") != 0) GTEST_SKIP();
    // The new disk hides what was in the folder and starts empty. The old files of SetUp lie
    // outside it, so it needs its own.
    for (const char* name : {"old.tif", "old.jpg"}) SaveFileAtomically(disk + "/" + name, kOld);
    ExpectProblem(disk, kDiskFullProblem);
    // Takes the disk out of the tree at once, even if something on it were still open, so that the
    // temporary folder can be removed.
    umount2(disk.c_str(), MNT_DETACH);
}

TEST_F(FailedWriting, WhenTheFolderIsReadOnlyOrMissing) {
    // Loads both texts while the process still has its rights. ExpectProblem asks for the first of
    // them when the process runs as another user.
    for (const int id : {kNotWritableProblem, kFolderMissingProblem}) LoadString(id);
    // Without the right to write into the folder no file can be created there or put in the place
    // of an old one.
    chmod(m_folder.Path().c_str(), 0555);
    // Permissions don't bind the superuser.
    const bool isRoot = geteuid() == 0;
    // Only the effective user changes, so the process can become the superuser again afterwards.
    // Other users are bound by the permissions anyway and change nothing.
    ASSERT_EQ(isRoot ? seteuid(65534) : 0, 0);
    ExpectProblem(m_folder.Path(), kNotWritableProblem);
    // The rights come back first, then the permissions, so that the temporary folder can be
    // emptied at the end.
    ASSERT_EQ(isRoot ? seteuid(0) : 0, 0);
    chmod(m_folder.Path().c_str(), 0755);
    ExpectProblem(m_folder.File("missing"), kFolderMissingProblem);
}

TEST_F(FailedWriting, WhenItsDiskIsAway) {
    const TempFolder disk;
    // From here on the folder is taken for the place of a disk that isn't there. The folder exists
    // and could be written to, and yet writing, copying, moving and creating folders must all
    // refuse it.
    test::UseExpectedDisks({disk.Path().string()});
    WriteRequest request = m_request;
    request.path = disk.File("new.tif");
    m_picture.emplace(FinalImageFormat{900, 700, PixelKind::Rgb, 8});
    const WriteResult result = CreateImageWriter(WriterKind::Tiff)->Write(*m_picture, request);
    EXPECT_EQ(result.problem, LoadString(kDiskAwayProblem) + "\n" + request.path);
    EXPECT_EQ(CopyFile(m_folder.File("old.tif"), request.path), MoveResult::Failed);
    EXPECT_EQ(MoveFile(m_folder.File("old.tif"), request.path), MoveResult::Failed);
    EXPECT_FALSE(CreateFolderPath(disk.File("folder")));
    // Refusing isn't enough: none of the four attempts may have left anything in the folder.
    EXPECT_TRUE(ListFolder(disk.Path()).empty());
    // The list is global and would affect later tests. The copy that failed above now succeeds, so
    // it was the list that stopped it, and the failed move has left its source in place.
    test::UseExpectedDisks({});
    EXPECT_EQ(CopyFile(m_folder.File("old.tif"), request.path), MoveResult::Done);
}

TEST_F(FailedWriting, WhenTheTargetIsTheOpenPicture) {
    // By another name, as a link, it is still the same file.
    const TempFolder folder;
    m_request.sourcePath = folder.File("source.tif");
    ASSERT_TRUE(SaveFileAtomically(m_request.sourcePath, kOld));
    const TempFolder links;
    // Each writer of ExpectProblem meets another kind of link: TIFF the symbolic one, JPEG the
    // hard one. Resolving the path reveals the first, but a hard link is known only by the
    // identity of the file. The content check also shows that the source is untouched.
    std::filesystem::create_symlink(m_request.sourcePath, links.File("old.tif"));
    std::filesystem::create_hard_link(m_request.sourcePath, links.File("old.jpg"));
    ExpectProblem(links.Path(), kOpenPictureProblem);
}

TEST_F(FailedWriting, WhenThePersonStops) {
    class Stopped : public FinishedPicture {
     public:
        using FinishedPicture::FinishedPicture;
        std::string Read(int32_t count, RowBlock& rows) override {
            // Sets the flag while the writer fetches rows, so the stop arrives in the middle of
            // the work and not before it.
            SetProgressAborted(true);
            return FinishedPicture::Read(count, rows);
        }
    };
    // Exchanged axes mean that the rows of the file aren't those of the source. The writer must
    // notice the stop on that way, too.
    for (const bool turns : {false, true}) {
        Stopped picture({900, 700, PixelKind::Rgb, 8});
        WriteRequest request = MakeRequest(m_folder, "old.tif");
        request.turn.orientation.swapAxes = turns;
        const WriteResult result = CreateImageWriter(WriterKind::Tiff)->Write(picture, request);
        // The flag is global. Left set, it would stop the next round and later tests.
        SetProgressAborted(false);
        EXPECT_EQ(result.outcome, WriteResult::kStopped);
        EXPECT_EQ(ReadWholeFile(request.path)->size(), kOld.size());
        EXPECT_EQ(ListFolder(m_folder.Path()).size(), 2u);
    }
}

TEST(ImageWriter, RefusesWhatAFormatCannotHold) {
    const TempFolder folder;
    struct Refused {
        FinalImageFormat format;
        WriterKind kind;
        int textId;
    };
    // Each size is just beyond a limit: JPEG takes up to 65500 pixels a side, the TIFF side of
    // 65536 no longer fits into 16 bits, and 40000 * 40000 * 3 = 4.8 billion bytes exceed the
    // 32-bit offsets of TIFF. Line art and Lab are refused for their kind, not for their size.
    for (const Refused& row :
         {Refused{{10, 10, PixelKind::LineArt, 1}, WriterKind::Jpeg, 1631},
          Refused{{10, 10, PixelKind::Lab, 8}, WriterKind::Jpeg, 1631},
          Refused{{65501, 1, PixelKind::Grey, 8}, WriterKind::Jpeg, kImageTooLargeProblem},
          Refused{{1, 65536, PixelKind::Grey, 8}, WriterKind::Tiff, kImageTooWideProblem},
          Refused{{40000, 40000, PixelKind::Rgb, 8}, WriterKind::Tiff, kImageTooLargeProblem}}) {
        FinishedPicture picture(row.format);
        // The name has no extension: the writer is chosen by its kind, not by the path.
        const WriteRequest request = MakeRequest(folder, "a");
        const WriteResult result = CreateImageWriter(row.kind)->Write(picture, request);
        EXPECT_EQ(result.outcome, WriteResult::kFailed);
        EXPECT_EQ(result.problem, LoadString(row.textId) + "\n" + request.path);
    }
}

// Marker and size of one segment, the size without the 2 bytes of its length field. A full segment
// thus has 65533.
struct Segment {
    uint8_t marker;
    int64_t size;
};

TEST(ImageWriter, LeavesOutWhatDoesNotFitIntoJpegSegments) {
    struct Row {
        const char* what;
        size_t profile;    // bytes
        size_t resources;  // bytes of one record, with its head
        size_t makerNote;
        std::vector<Segment> expected;  // behind the library's own
    };
    // For segments whose size isn't the point of the row. No real size is negative, so it can't be
    // mistaken for one.
    constexpr int64_t kAny = -1;
    // A profile chunk has a head of 14 bytes, which leaves 65533 - 14 = 65519 for the profile. One
    // byte more needs a second chunk of 15. Chunks are numbered in one byte, so a profile that
    // needs 256 is left out as a whole. Resources also have a head of 14 bytes: 65500 give 65514,
    // which fits, while 65600 are divided over two segments.
    for (const Row& row : {
             Row{"nothing", 0, 0, 0, {{kJpegApp13, kAny}, {kJpegApp1, kAny}}},
             Row{"one chunk",
                 65519,
                 0,
                 0,
                 {{kJpegApp13, kAny}, {kJpegApp2, 65533}, {kJpegApp1, kAny}}},
             Row{"two chunks",
                 65520,
                 0,
                 0,
                 {{kJpegApp13, kAny}, {kJpegApp2, 65533}, {kJpegApp2, 15}, {kJpegApp1, kAny}}},
             Row{"too many chunks", 255 * 65519 + 1, 0, 0, {{kJpegApp13, kAny}, {kJpegApp1, kAny}}},
             Row{"no room for the thumbnail",
                 0,
                 65500,
                 0,
                 {{kJpegApp13, 65514}, {kJpegApp1, kAny}}},
             Row{"two parts of a path",
                 0,
                 65600,
                 0,
                 {{kJpegApp13, 65533}, {kJpegApp13, kAny}, {kJpegApp1, kAny}}},
             Row{"too large a maker note", 0, 0, 65500, {{kJpegApp13, kAny}, {kJpegApp1, kAny}}},
         }) {
        SCOPED_TRACE(row.what);
        const TempFolder folder;
        const DataHome home;  // for the error log
        FinishedPicture picture({400, 300, PixelKind::Rgb, 8});
        WriteRequest request = MakeRequest(folder, "a.jpg");
        request.profile.assign(row.profile, 7);
        if (row.resources > 0) {
            // The head of a record without a name takes 12 bytes: signature 4, number 2, empty
            // name 2, length 4. Subtracting them makes the whole record as long as the row says.
            const std::vector<uint8_t> path(row.resources - 12, 1);
            AppendImageResource(request.resources, kResourceFirstPath, {{}, path});
        }
        request.tags.SetTagText(kTagMake, "Maker");
        // The Make tag beside it must survive even where the note is too large for its segment.
        // The check at the end would fail if the whole Exif block were dropped.
        request.tags.SetTag(kTagMakerNote, kTiffUndefined, static_cast<uint32_t>(row.makerNote),
                            std::vector<uint8_t>(row.makerNote));
        const auto result = CreateImageWriter(WriterKind::Jpeg)->Write(picture, request);
        ASSERT_EQ(result.outcome, WriteResult::kWritten) << result.problem;

        const auto source = OpenFileSource(request.path);
        std::vector<Segment> segments;
        for (const JpegSegment& segment : ListJpegSegments(*source)) {
            // Skips the segments that the library writes itself, such as APP0, and the tables and
            // picture data. What stays keeps the order of the file, which the rows prescribe.
            const bool isOurs = segment.marker > kJpegApp0 && segment.marker <= kJpegApp13;
            if (isOurs) segments.push_back({segment.marker, segment.size});
        }
        // Stops the test on a difference, since the loop below uses the same index for both lists.
        ASSERT_EQ(segments.size(), row.expected.size());
        for (size_t i = 0; i < segments.size(); ++i) {
            const Segment& expected = row.expected[i];
            EXPECT_EQ(segments[i].marker, expected.marker);
            EXPECT_TRUE(expected.size == kAny || expected.size == segments[i].size)
                << segments[i].size;
        }
        TiffDirectory tags;
        EXPECT_EQ(LoadFileTags(tags, request.path), kTagsDone);
        EXPECT_TRUE(tags.HasTag(kTagMake));
        if (row.resources > 0) {
            const auto reader = OpenImageFile(request.path);
            EXPECT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
            const auto path = reader->GetImageResource(kResourceFirstPath);
            // A path that was divided over two segments must come back in one piece, so the reader
            // has to join them before it looks for records.
            EXPECT_EQ(path ? path->data.size() : 0, row.resources - 12);
        }
    }
}

// The source may be an unprocessed scan, and says so in a note of ours.
TEST(ImageWriter, PlainJpegFilesDontInheritTheNoteOfTheirSource) {
    const TempFolder folder;
    FinishedPicture picture({40, 30, PixelKind::Rgb, 8});
    WriteRequest request = MakeRequest(folder, "a.jpg");
    // Stands for tags that were loaded from a raw scan. The plain file holds processed pixels, so
    // this note would say something untrue about it.
    SetMakerNote(request.tags, {.isUnprocessed = true});
    ASSERT_EQ(CreateImageWriter(WriterKind::Jpeg)->Write(picture, request).outcome,
              WriteResult::kWritten);
    TiffDirectory tags;
    ASSERT_EQ(LoadFileTags(tags, request.path), kTagsDone);
    EXPECT_FALSE(tags.HasTag(kTagMakerNote));
}

TEST(ImageWriter, GivesOurReadersWhatTheyNeed) {
    const TempFolder folder;
    // Large enough for a reduced image.
    FinishedPicture picture({4000, 2600, PixelKind::Rgb, 8});
    WriteRequest request = MakeRequest(folder, "a.tif");
    // These values travel in the file and are read back below, the gamma by way of the picture's
    // info and the others from the note.
    request.note = {.gamma = 1.8, .deviceModel = 5, .sourceResolution = 1200};
    // More tags than the directory has room for, among them ones that would spoil ours.
    for (uint16_t tag = 0; request.tags.Entries().size() < TiffDirectory::kMaxEntries; ++tag) {
        // GPS tags belong to a directory of their own and are passed over.
        if (TiffDirectory::KindOfTag(tag) != IfdKind::kGps)
            request.tags.SetTagShorts(tag, std::vector<uint16_t>{77});
        // Jumps over a wide range of numbers once the basic tags are done. The condition doesn't
        // hold for numbers from 10000 on, so the jump happens once, and the loop then runs on
        // until the directory is full.
        if (tag > 300 && tag < 10000) tag = 36800;
    }
    ASSERT_EQ(CreateImageWriter(WriterKind::Tiff)->Write(picture, request).outcome,
              WriteResult::kWritten);

    const auto reader = OpenImageFile(request.path);
    reader->SetColors(PlainColors());
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    // Width and resolution must come from the picture and the request, not from the tags, which
    // were filled with 77.
    EXPECT_EQ(info.info.width, 4000);
    EXPECT_EQ(info.info.xResolution, 300u);
    EXPECT_EQ(info.gamma, 1.8);
    EXPECT_EQ(reader->LoadTags().GetMakerNoteValue(kNoteDeviceModel), 5);
    EXPECT_EQ(reader->LoadTags().GetMakerNoteValue(kNoteSourceResolution), 1200);
    // The thumbnail has red and blue exchanged.
    const auto resource = reader->GetImageResource(kResourceOldThumbnail);
    ASSERT_TRUE(resource);
    // The resource starts with a field of 4 bytes, and the width follows with the high byte first.
    EXPECT_EQ(ReadField<uint32_t>(resource->data, 4, std::endian::big),
              static_cast<uint32_t>(picture.Pictures().Shown().size.cx));

    TiffDirectory reduced;
    // The index 1 picks the second directory of the file, which holds the reduced image; subfile
    // type 1 marks it as such.
    ASSERT_EQ(LoadFileTags(reduced, request.path, 1), kTagsDone);
    EXPECT_EQ(reduced.GetTagNumber(kTagNewSubfileType), 1);
    const auto thumbnail = picture.Pictures().Thumbnail();
    EXPECT_EQ(reduced.GetTagNumber(kTagImageWidth), thumbnail.size.cx);
    // The reduced image is stored without compression, so its bytes must equal the samples of the
    // thumbnail.
    EXPECT_EQ(OpenFileSource(request.path)
                  ->ReadBlock(static_cast<int64_t>(reduced.GetTagNumber(kTagStripOffsets)),
                              static_cast<int64_t>(thumbnail.samples.size())),
              thumbnail.samples);
}

TEST(SimpleTiff, WritesGreyRgbAndCmyk) {
    const TempFolder folder;
    const std::string path = folder.File("a.tif");
    for (const int32_t planes : {1, 3, 4}) {
        std::vector<uint8_t> samples(7 * 5 * planes);
        for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<uint8_t>(i);
        // Each round replaces the file of the one before. The five bytes at the end aren't
        // examined here.
        ASSERT_TRUE(WriteSimpleTiffFile(path, InterleavedRows(samples.data(), 7, 5, planes), 150, 0,
                                        std::vector<uint8_t>{1, 2, 3, 4, 5}));
        EXPECT_EQ(TiffPixels(path), samples);
        TiffDirectory tags;
        LoadFileTags(tags, path);
        // In TIFF, 1 means grey with zero as black, 2 RGB and 5 separated inks.
        EXPECT_EQ(tags.GetTagNumber(kTagPhotometric), planes == 1 ? 1 : planes == 3 ? 2 : 5);
        EXPECT_EQ(tags.GetTagNumber(kTagXResolution), 150);
        // A vertical resolution of 0 means that there is none, so the tag must be absent instead
        // of holding 0.
        EXPECT_FALSE(tags.HasTag(kTagYResolution));
    }
}

TEST(SimpleTiff, EpsPreviewsFitIntoASquare) {
    const auto expect = [](SIZE image, double resolution, SIZE preview) {
        const SIZE size = GetEpsPreviewSize(image, resolution);
        EXPECT_EQ(size.cx, preview.cx);
        EXPECT_EQ(size.cy, preview.cy);
    };
    // The longer side is brought to 512 and the other shrinks with it, from 1000 to 256.
    expect({2000, 1000}, 100, {512, 256});
    expect({500, 300}, 72, {500, 300});
    // At a resolution of 300 the picture shrinks by 0.72 although it would fit: 500 becomes 360,
    // and 301 becomes 216.72, rounded to 217. At 72 above it kept its size.
    expect({500, 301}, 300, {360, 217});
}

TEST(JpegOptions, AreKeptWhenTheyAreSound) {
    const TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store")));
    // The store is still empty, so this is the default.
    EXPECT_EQ(LoadJpegOptions(store).quality, 90);
    JpegOptions options{.quality = 65, .isBaseline = 0, .isProgressive = 1};
    SaveJpegOptions(store, options);
    EXPECT_EQ(LoadJpegOptions(store), options);
    options.quality = 30;
    {
        // Files can't grow beyond 4 bytes as long as this object lives, so saving can't reach the
        // disk. The braces end that before the options are loaded again.
        const test::SmallFiles fullDisk(4);
        SaveJpegOptions(store, options);
    }
    EXPECT_EQ(LoadJpegOptions(store), options) << "it holds until the program ends";
    // Options of another version aren't taken over in part: loading gives the defaults for all
    // fields.
    options.version = 2;
    SaveJpegOptions(store, options);
    EXPECT_EQ(LoadJpegOptions(store), JpegOptions{});
    EXPECT_EQ(JpegSliderFromQuality(92), 8);
    EXPECT_EQ(JpegSliderFromQuality(95), 10);
    EXPECT_EQ(JpegQualityFromSlider(1), 10);
    // Position 11 gives 90, the same as the default quality, although position 10 already belongs
    // to 95.
    EXPECT_EQ(JpegQualityFromSlider(11), 90);
}

TEST(ImageWriter, LetsWindowsWorkWhileASlowDiskFinishes) {
    const TempFolder folder;
    // Writes one small picture and returns how often the program asked for input meanwhile. The
    // delay is set back to 0 before returning, since fsync is replaced for the other tests as
    // well.
    const auto countPolls = [&](int time) {
        gSyncTime = time;
        Canceller person;
        // Polling belongs to a running progress display, so writing is enclosed by BeginProgress
        // and EndProgress.
        BeginProgress(true, 0);
        FinishedPicture picture({90, 70, PixelKind::Rgb, 8});
        const auto result =
            CreateImageWriter(WriterKind::Tiff)->Write(picture, MakeRequest(folder, "a.tif"));
        EXPECT_EQ(result.outcome, WriteResult::kWritten);
        EndProgress();
        gSyncTime = 0;
        return person.polls;
    };
    // The count without a delay is the measure, as writing itself polls, too. With half a second
    // in fsync more than three further polls must come, which is impossible if the thread that
    // polls is stuck in the call.
    const int atOnce = countPolls(0);
    EXPECT_GT(countPolls(500), atOnce + 3);
}

}  // namespace
}  // namespace qm::test
