/*
 * Saves frames of small pictures that it makes itself and reads the files back, to check their
 * pixels, names, tags and the alerts that a person gets. The fixture opens a picture, sets up
 * three frames and chooses an output path; a test changes the shared settings or frames and calls
 * SaveImage, which reports paths, failures and whether it was stopped. CheckOutputBeforeBatch and
 * MayWriteChosenFiles are the questions that come before a save. SaveImage must hold its own
 * against files that appear or vanish after them.
 */
#include "engine/batch/save_frames.h"

#include <algorithm>
#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/text/text_with_files.h"
#include "engine/batch/output_check.h"
#include "engine/batch/output_names.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/infrared_reader.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/output_options.h"
#include "engine/frames/frame_list.h"
#include "engine/session/frame_output.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "platform/base/files.h"
#include "support/alert_list.h"
#include "support/canceller.h"
#include "support/delivered_picture.h"
#include "support/session_end.h"
#include "support/shared_pictures.h"
#include "support/tagged_picture.h"

namespace qm {
namespace {

using test::TestPicture;

// Each test starts with a batch that is saved to files, and ends the session so that its frames
// and settings don't reach the next one.
class SaveFramesTest : public test::DeliveryTest {
 protected:
    // The order matters: the picture must be written before it is opened, and the frames replace
    // those that opening it gave. At 300 pixels per inch the picture is 2 inches wide.
    SaveFramesTest() {
        OpenPreferenceFile();
        WritableGeneralSettings().saveFileToFile = 1;
        WritableGeneralSettings().saveFileBatch = 1;
        const TestPicture picture(600, 300, 3, 8);
        test::WriteTiff(File("picture.tif"), picture);
        BorrowImage(File("picture.tif"));
        gFrameList.assign(3, WholeFrame(picture));
        int width = 0;
        // The frames are 1/3, 2/3 and 1 inch wide, so their files have 100, 200 and 300 pixels in
        // a row. A test can tell by the width which frame a file holds.
        for (FrameSettings& frame : gFrameList) frame.frameRect = {0, 0, ++width / 3.0, 0.5};
        std::filesystem::create_directory(File("out"));
        WriteOutputLocation(File("out/Holiday.tif"));
    }
    ~SaveFramesTest() override { test::EndSession(); }

    // Gives a default ImageInfo if the file can't be opened, so a missing result fails the
    // comparison instead of ending the program.
    static ImageInfo Read(const std::string& path) {
        const auto reader = OpenImageFile(path);
        ImageFileInfo info;
        if (reader) reader->ReadImageInfo(&info);
        return info.info;
    }
    static int WidthOf(const std::string& path) { return Read(path).width; }

    // Collects the texts of alerts and answers them with `answer`, so a test can count the
    // questions and choose the button.
    test::AlertList m_alerts;
};

TEST_F(SaveFramesTest, WritesAllFramesOfABatch) {
    // The screen ruling of a printed result isn't the resolution of its file.
    for (FrameSettings& frame : gFrameList) frame.outputResolution = 150;
    ASSERT_TRUE(CheckOutputBeforeBatch() && MayWriteChosenFiles());
    const SaveSummary summary = SaveImage();
    EXPECT_TRUE(summary.IsComplete());
    ASSERT_EQ(summary.paths.size(), 3);
    for (int i = 0; i < 3; ++i) {
        // The resolution of 300 must survive the 150 that was set above, and the widths show that
        // paths and frames have the same order.
        const ImageInfo info = Read(summary.paths[i]);
        EXPECT_EQ(info.width, (i + 1) * 100);
        EXPECT_EQ(info.xResolution, 300);
    }
    EXPECT_TRUE(m_alerts.texts.empty());
}

// The layer names a mask that the frame doesn't have. Saving must fail with an alert while the
// layer is on, and succeed once it is off, though the name is still there.
TEST_F(SaveFramesTest, WritesNoFrameWithoutItsMasks) {
    const TestPicture picture(200, 100, 3, 8);
    test::WriteTiff(File("picture.tif"), picture);
    ASSERT_TRUE(BorrowImage(File("picture.tif")));
    gFrameList.assign(1, WholeFrame(picture));
    CurrentFrame().colorLayerCount = 1;
    CurrentFrame().colorLayers[0].enabled = 1;
    StoreText(CurrentFrame().colorLayers[0].maskName, "Sky");
    EXPECT_FALSE(SaveImage().IsComplete());
    ASSERT_EQ(m_alerts.texts.size(), 1);
    EXPECT_NE(m_alerts.texts[0].find("a mask that it needs is missing"), std::string::npos);
    CurrentFrame().colorLayers[0].enabled = 0;
    EXPECT_TRUE(SaveImage().IsComplete());
}

TEST_F(SaveFramesTest, NeedsNoMasksOfDustLevelsThatDontRun) {
    const TestPicture picture(60, 40, 3, 16);
    test::WriteTiff(File("picture.tif"), picture);
    ASSERT_TRUE(BorrowImage(File("picture.tif")));
    // Modes 1 and 5 use the mask of a dust set. Unprocessed output drops the need for it in mode
    // 1, and in the other modes the missing mask must not stop a save.
    const struct {
        uint8_t mode;
        bool isUnprocessed;
        bool needsMask;
    } cases[] = {{0, false, false}, {1, false, true},  {1, true, false}, {2, false, false},
                 {3, false, false}, {4, false, false}, {5, false, true}, {6, false, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << int(c.mode) << (c.isUnprocessed ? " unprocessed" : ""));
        gFrameList.assign(1, WholeFrame(picture));
        FrameSettings& frame = CurrentFrame();
        frame.dustMode = c.mode;
        frame.hdrOutput = c.isUnprocessed;
        frame.dustSetCount = 1;
        frame.dustSets[0].inUse = frame.dustSets[0].generalRemoval = 1;
        StoreText(frame.dustSets[0].maskName, "Sky");
        FrameOutput output(frame);
        // Start returns an empty text when the output can begin. Nothing is written, which is
        // enough to see whether the mask is asked for.
        EXPECT_EQ(output.Start().empty(), !c.needsMask);
    }
}

TEST_F(SaveFramesTest, TellsTheGammaOfUnprocessedData) {
    TestPicture deep(200, 100, 3, 16);
    std::ranges::fill(deep.samples, 20000);
    test::WriteTiff(File("deep.tif"), deep);
    // A file that doesn't tell its gamma counts as 2.2, so its samples stay as they are whatever
    // the setting says. Data of gamma 1 is either stored unchanged and marked with 1, or converted
    // and marked with 2.2.
    const struct {
        double sourceGamma;  // 0: the file doesn't tell, so it is like other pictures
        bool getsGamma;
        double gamma;
        int sample;
    } cases[] = {{0, false, 2.2, 20000},
                 {0, true, 2.2, 20000},
                 {1, false, 1, 20000},
                 {1, true, 2.2, 38210}};  // 65535 * (20000 / 65535) ^ (1 / 2.2)
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.sourceGamma << " " << c.getsGamma);
        ASSERT_TRUE(BorrowImage(File("deep.tif")));
        // Set after the picture is opened, since opening it replaces what is known of the picture.
        WritableCurrentImage().info.gamma = c.sourceGamma;
        WritableGeneralSettings().generalGammaForHDR = c.getsGamma;
        gFrameList.assign(1, WholeFrame(deep));
        CurrentFrame().bitsPerChannel = 16;
        CurrentFrame().hdrOutput = 1;
        for (const OutputType type : {OutputType::Tiff, OutputType::Jpeg}) {
            const bool isJpeg = type == OutputType::Jpeg;
            // Deep JPEG depends on the library that is there, so without it TIFF alone is checked.
            if (isJpeg && !HasJpeg12()) continue;
            WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(type);
            const SaveSummary summary = SaveImage();
            ASSERT_EQ(summary.paths.size(), 1);

            const auto reader = OpenImageFile(summary.paths[0]);
            // Deep samples must be allowed before the head is read.
            reader->AllowDeepSamples();
            reader->SetOutputBits(16);
            ImageFileInfo info;
            ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
            EXPECT_NEAR(info.gamma, c.gamma, 0.001);
            std::vector<uint8_t> row(400);
            int32_t delivered = 0;
            reader->StartRows(0);
            reader->ReadRowChannel(50, 0, 1, row, delivered);
            // Samples arrive as two bytes, the low one first. JPEG loses detail and has 12 bits,
            // where one step is already 16 of 65535, so it gets more room than TIFF.
            EXPECT_NEAR(row[0] | row[1] << 8, c.sample, isJpeg ? 100 : 2);
        }
    }
}

TEST_F(SaveFramesTest, StoresTheInfraredChannelOfUnprocessedScans) {
    TestPicture scan(200, 100, 3, 16);
    std::ranges::fill(scan.samples, 20000);
    // Each pixel has its own value, up to 3 * 19999 = 59997, so a shifted or mixed-up row can't
    // pass. The scan's bytes are stored in big-endian order, which a copy without conversion would
    // show.
    for (int i = 0; i < 200 * 100; ++i) scan.infrared.push_back(static_cast<uint16_t>(3 * i));
    scan.isBigEndian = true;
    test::WriteTiff(File("scan.tif"), scan);
    ASSERT_TRUE(BorrowImage(File("scan.tif")));
    ASSERT_TRUE(gCurrentImage.hasInfrared);
    gFrameList.assign(1, WholeFrame(scan));
    CurrentFrame().bitsPerChannel = 16;
    CurrentFrame().hdrOutput = CurrentFrame().hdrInfrared = 1;
    const SaveSummary summary = SaveImage();
    // The alert's text is looked up only if the assertion fails, so at(0) does no harm when there
    // are no alerts.
    ASSERT_EQ(summary.paths.size(), 1) << m_alerts.texts.at(0);

    InfraredReader reader(summary.paths[0]);
    reader.SetOutputBits(16);
    ASSERT_EQ(reader.ReadImageInfo(nullptr), kNoImageError);
    ASSERT_EQ(reader.StartRows(0), kNoImageError);
    std::vector<uint16_t> row(200);
    int32_t delivered = 0;
    // Rows are counted from 1 here: 51 is the row with index 50, which begins with 3 * 50 * 200 =
    // 30000. The 400 bytes hold 200 samples of two bytes.
    reader.ReadRowChannel(51, 0, 0, {reinterpret_cast<uint8_t*>(row.data()), 400}, delivered);
    for (size_t x = 0; x < row.size(); ++x) EXPECT_EQ(row[x], 3 * (50 * 200 + x));
}

// With the reset off, the second batch has to find three new names and not one of the first batch.
TEST_F(SaveFramesTest, GoesOnCountingInTheNextBatch) {
    WritableGeneralSettings().saveFileResetFileExtID = 0;
    const SaveSummary first = SaveImage();
    const SaveSummary second = SaveImage();
    ASSERT_EQ(second.paths.size(), 3);
    for (const std::string& path : second.paths)
        EXPECT_EQ(std::ranges::count(first.paths, path), 0) << path;
}

TEST_F(SaveFramesTest, GoesOnCountingAfterTheLastFileThatIsThere) {
    WritableGeneralSettings().saveFileResetFileExtID = 0;
    // Lets the frame at this index, counted from 0, fail and returns where the counter stands
    // afterwards. Counter and frame are put back, so the calls don't depend on each other.
    const auto countAfter = [](int failing) {
        WritableGeneralSettings().saveFileSaveFileExtID = 0;
        FrameSettings& frame = *std::next(gFrameList.begin(), failing);
        const FrameSettings before = frame;
        frame.scaleX = frame.scaleY = 40000;  // more pixels than an image may have
        EXPECT_EQ(SaveImage().failures, 1);
        frame = before;
        return gGeneralSettings.saveFileSaveFileExtID;
    };
    // If the middle frame fails, file 3 is there and the count goes on after 3. If the last one
    // fails, the last file is 2, and its number is used again instead of leaving a gap.
    EXPECT_EQ(countAfter(1), 3);
    EXPECT_EQ(countAfter(2), 2);
}

TEST_F(SaveFramesTest, AdjustsTheFramesOfABatch) {
    TestPicture pale(600, 300, 3, 8);
    // i / 3 is the pixel, % 600 its column and / 10 a step for ten columns, so each row rises from
    // 100 to 159. That is the range of 59 which is found without adjustment.
    for (size_t i = 0; i < pale.samples.size(); ++i) pale.samples[i] = 100 + i / 3 % 600 / 10;
    test::WriteTiff(File("pale.tif"), pale);
    ASSERT_TRUE(BorrowImage(File("pale.tif")));
    gFrameList.assign(1, WholeFrame(pale));
    const auto findRange = [&] {
        const SaveSummary summary = SaveImage();
        EXPECT_TRUE(summary.IsComplete());
        const auto reader = OpenImageFile(summary.paths.at(0));
        std::vector<uint8_t> row(600);
        int32_t delivered = 0;
        reader->ReadImageInfo(nullptr);
        reader->StartRows(0);
        reader->ReadRowChannel(150, 0, 1, row, delivered);
        const auto [low, high] = std::ranges::minmax(row);
        return high - low;
    };
    EXPECT_EQ(findRange(), 59);
    WritableGeneralSettings().autoWithADF = 1;
    EXPECT_GT(findRange(), 200);
    // The adjustment must work on a copy. Left in the frame, it would change what the person set
    // and add up with each save.
    EXPECT_EQ(gFrameList.front().toneBlocks[kRedTone].shadowPoint, 0) << "the person's frame";
}

// The third frame must still be saved: it is the second path, with a width of 300. The folder
// holds two files, so the failed frame left no part of a file behind.
TEST_F(SaveFramesTest, GoesOnAfterAFrameThatFails) {
    FrameSettings& large = *std::next(gFrameList.begin());
    large.scaleX = large.scaleY = 40000;  // more pixels than an image may have
    const SaveSummary summary = SaveImage();
    EXPECT_EQ(summary.failures, 1);
    ASSERT_EQ(summary.paths.size(), 2);
    EXPECT_EQ(WidthOf(summary.paths[1]), 300);
    EXPECT_EQ(m_alerts.texts.size(), 1);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(File("out")), {}), 2);
}

// Each round cancels at a later poll, to catch different moments of the work. A stop is no
// failure, so it is neither counted nor told.
TEST_F(SaveFramesTest, StopsInTheMiddleOfAPassWithoutAComplaint) {
    for (FrameSettings& frame : gFrameList) frame.contrastOptimisationOn = 1;
    for (const int poll : {2, 3, 4}) {
        test::Canceller person(poll);
        const SaveSummary summary = SaveImage();
        EXPECT_TRUE(summary.isStopped);
        EXPECT_EQ(summary.failures, 0);
        EXPECT_TRUE(m_alerts.texts.empty()) << m_alerts.texts[0];
    }
}

// All three frames fail for the same reason, which is told once. The second search starts behind
// the first find, to make sure that the path isn't repeated for each frame.
TEST_F(SaveFramesTest, NamesThePictureThatIsGone) {
    std::filesystem::remove(File("picture.tif"));
    EXPECT_EQ(SaveImage().failures, 3);
    ASSERT_EQ(m_alerts.texts.size(), 1);
    const size_t name = m_alerts.texts[0].find(File("picture.tif"));
    EXPECT_NE(name, std::string::npos) << m_alerts.texts[0];
    EXPECT_EQ(m_alerts.texts[0].find(File("picture.tif"), name + 1), std::string::npos);
}

// Without the folder each of the 100 frames fails. The alert has to shorten the list, yet begin
// with the first files in their order.
TEST_F(SaveFramesTest, TellsAboutManyFailuresOnOneScreen) {
    gFrameList.resize(100, gFrameList.front());
    std::filesystem::remove_all(File("out"));
    EXPECT_EQ(SaveImage().failures, 100);
    ASSERT_EQ(m_alerts.texts.size(), 1);
    const std::string& text = m_alerts.texts[0];
    EXPECT_LT(std::ranges::count(text, '\n'), 20) << text;
    EXPECT_NE(text.find(File("out/Holiday0001.tif") + "\n" + File("out/Holiday0002.tif")),
              std::string::npos)
        << text;
}

// Two have the same name, and one that the batch gives to another.
TEST_F(SaveFramesTest, NoFrameReplacesAnotherOfItsBatch) {
    // "Slide" differs from "slide" in capitals alone and gets _1. The fourth frame has no name, so
    // its number gives "Holiday0004", which the third frame already has, and it becomes
    // "Holiday0004_1".
    const char* const names[] = {"slide", "Slide", "Holiday0004"};
    gFrameList.resize(4, gFrameList.front());
    auto frame = gFrameList.begin();
    for (const char* name : names) {
        frame->hasOwnName = 1;
        StoreText((frame++)->outputName, name);
    }
    const SaveSummary summary = SaveImage();
    EXPECT_TRUE(summary.IsComplete());
    EXPECT_EQ(summary.paths,
              (std::vector{File("out/slide.tif"), File("out/Slide_1.tif"),
                           File("out/Holiday0004.tif"), File("out/Holiday0004_1.tif")}));
    // Four files in the folder prove that none was written over another, even where capitals don't
    // count.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(File("out")), {}), 4);
}

TEST_F(SaveFramesTest, NamesAPictureThatIsDamaged) {
    WritableGeneralSettings().saveFileBatch = 0;
    gFrameList.front() = WholeFrame(TestPicture(600, 300, 3, 8));
    // The picture has 600 * 300 * 3 = 540,000 bytes of samples, so the file breaks off in the
    // middle of them while its head stays readable.
    constexpr int64_t kLeft = 300'000;  // of 540,000 bytes
    std::filesystem::resize_file(File("picture.tif"), kLeft);
    // It was so already when it was opened, which looks at its head only.
    WritableCurrentImage().file.size = kLeft;
    SetFileModifiedTime(File("picture.tif"), gCurrentImage.file.modified);
    EXPECT_EQ(SaveImage().failures, 1);
    ASSERT_EQ(m_alerts.texts.size(), 1);
    EXPECT_TRUE(m_alerts.texts[0].starts_with("picture.tif\n")) << m_alerts.texts[0];
    // The rows before the break could be read, but no half result may remain.
    EXPECT_TRUE(std::filesystem::is_empty(File("out")));
}

TEST_F(SaveFramesTest, AsksBeforeItReplacesFiles) {
    WritableGeneralSettings().saveFileBatch = 0;
    // Nothing has to be asked while the file doesn't exist. The count of two alerts below belongs
    // to Cancel and Replace.
    EXPECT_TRUE(MayWriteChosenFiles());
    ASSERT_EQ(SaveImage().paths, std::vector{File("out/Holiday.tif")});
    m_alerts.answer = 1;  // Cancel
    EXPECT_FALSE(MayWriteChosenFiles());
    m_alerts.answer = 2;  // Replace
    EXPECT_TRUE(MayWriteChosenFiles());
    ASSERT_EQ(m_alerts.texts.size(), 2);
    EXPECT_NE(m_alerts.texts[0].find("\"Holiday.tif\""), std::string::npos);
}

// Cameras begin their numbers anew, and the usual answer comes fast.
TEST_F(SaveFramesTest, AsksAnotherQuestionBeforeItReplacesAnotherPhotograph) {
    WritableGeneralSettings().saveFileBatch = 0;
    // Makes a grey picture whose time tag and shade both come from `time`, so two times give two
    // different photographs and the same time gives the same one.
    const auto take = [&](const std::string& name, const std::string& time) {
        TiffDirectory tags;
        tags.SetTagText(36867, time);
        const std::vector<uint8_t> samples(600 * 300, static_cast<uint8_t>(time.back()));
        test::WriteTaggedPicture(File(name), tags, 600, 300, samples);
    };
    take("picture.tif", "2026:12:28 12:00:02");
    BorrowImage(File("picture.tif"));
    // The second button replaces in the usual question but refuses in the one about another
    // photograph. Someone who answers out of habit therefore loses nothing.
    m_alerts.answer = 2;  // Replace; No
    take("out/Holiday.tif", "2026:12:28 12:00:02");
    EXPECT_TRUE(MayWriteChosenFiles()) << "the same one again";
    EXPECT_EQ(m_alerts.texts.size(), 1);
    // The file at the chosen path now has another time than the open picture, which is what brings
    // up the other question.
    take("out/Holiday.tif", "2026:12:27 08:00:01");
    EXPECT_FALSE(MayWriteChosenFiles());
    constexpr int kOtherPhotographs = 61909;  // text
    ASSERT_EQ(m_alerts.texts.size(), 2);
    EXPECT_EQ(m_alerts.texts[1], TextWithFileNames(kOtherPhotographs, {"Holiday.tif"}));
}

TEST_F(SaveFramesTest, AsksAboutSeveralFilesWhenPlatesExist) {
    WritableGeneralSettings().saveFileBatch = 0;
    WritableGeneralSettings().saveFileFileFormat = static_cast<uint8_t>(OutputType::Dcs);
    // With separate files, a save writes plates beside the main file. At first none of them
    // exists, so there is no question.
    SaveOutputOptions(gPreferenceFile, DcsOptions{.isMultiFile = 1});
    WriteOutputLocation(File("out/Holiday.eps"));
    EXPECT_TRUE(MayWriteChosenFiles());
    // The main file is still missing, but one plate would be replaced. The question must name that
    // plate and not the path that was chosen.
    SaveFileAtomically(File("out/HolidayC.eps"), std::string("a plate"));
    m_alerts.answer = 1;  // Cancel
    EXPECT_FALSE(MayWriteChosenFiles());
    constexpr int kReplacesSeveral = 188;  // text
    EXPECT_EQ(m_alerts.texts, std::vector{TextWithFileNames(kReplacesSeveral, {"HolidayC.eps"})});
}

TEST_F(SaveFramesTest, ReplacesNoFileThatHasComeSinceTheQuestion) {
    // Plays a program that writes into the folder while the save runs. Its files come with the
    // first poll, after the names were settled and the question was answered, and it never
    // cancels.
    class OtherProgram : public test::Canceller {
     public:
        explicit OtherProgram(const std::vector<std::string>& files) : m_files(files) {}
        bool PollCancel() override {
            if (++polls == 1) {
                for (const std::string& file : m_files) SaveFileAtomically(file, "its result");
            }
            return false;
        }

     private:
        const std::vector<std::string> m_files;
    };
    // Worked out before the save, so that the intruder can take exactly the names that the first
    // two frames will get.
    const std::vector<std::string> paths =
        MakeBatchFileNames(File("out/Holiday.tif"), WriterKind::Tiff, gFrameList, gGeneralSettings);
    ASSERT_TRUE(MayWriteChosenFiles());
    const OtherProgram other({paths[0], paths[1]});
    const SaveSummary summary = SaveImage();
    // Just the third frame is saved. The other files keep their 10 bytes, the length of "its
    // result", and one alert tells about both.
    EXPECT_EQ(summary.paths, std::vector{paths[2]});
    for (int i = 0; i < 2; ++i) EXPECT_EQ(std::filesystem::file_size(paths[i]), 10) << paths[i];
    ASSERT_EQ(m_alerts.texts.size(), 1);
    EXPECT_NE(m_alerts.texts[0].find("has come into the folder"), std::string::npos);
}

// The chosen path leads through a link to the open picture, so comparing the text of the paths
// isn't enough. The answer would allow replacing, yet both the question and SaveImage itself have
// to refuse.
TEST_F(SaveFramesTest, NeverReplacesTheOpenPicture) {
    WritableGeneralSettings().saveFileBatch = 0;
    // The same file by another way.
    std::filesystem::create_directory_symlink(m_home.Folder().Path(), File("link"));
    WriteOutputLocation(File("link/picture.tif"));
    m_alerts.answer = 2;
    EXPECT_FALSE(MayWriteChosenFiles());
    const SaveSummary summary = SaveImage();
    EXPECT_EQ(summary.failures, 1);
    EXPECT_EQ(WidthOf(File("picture.tif")), 600);
}

TEST_F(SaveFramesTest, CarriesPathsAndCaptionOver) {
    ImageResource path{"Outline", {}};
    // A path record starts with a number of two bytes and goes on with three points of four bytes
    // per coordinate, down before across. Coordinates are fractions of the picture, where 1 << 24
    // is the whole side.
    AppendField(path.data, uint16_t{2}, std::endian::big);
    for (int i = 0; i < 3; ++i) {
        AppendField(path.data, 1 << 22, std::endian::big);  // a quarter down
        AppendField(path.data, 1 << 23, std::endian::big);  // in the middle
    }
    // An IPTC entry: the mark 0x1C, record 2, entry 120 for the caption, a length of two bytes,
    // and the text.
    const ImageResource caption{"", {0x1C, 2, 120, 0, 2, 'H', 'i'}};
    std::vector<uint8_t> resources;
    AppendImageResource(resources, 2007, path);
    AppendImageResource(resources, kResourceIptc, caption);
    TiffDirectory tags;
    tags.SetTagFromInt(kTagXResolution, 300);
    tags.SetTagText(kTagArtist, "Ann");
    tags.SetTag(kTagImageResources, kTiffByte, static_cast<uint32_t>(resources.size()), resources);
    test::WriteTaggedPicture(File("paths.tif"), tags, 600, 300);
    ASSERT_TRUE(BorrowImage(File("paths.tif")));

    WritableGeneralSettings().saveFileBatch = 0;
    FrameSettings& frame = CurrentFrame();
    frame = WholeFrame(TestPicture(600, 300, 1, 8));
    // The frame covers 1.5 of 2 inches, 450 of 600 pixels, and is turned by a quarter, so the
    // points have to follow both the cut and the turn.
    frame.frameRect.width = 1.5;
    frame.unrotatedRect = frame.frameRect;
    frame.rotation = 1;
    for (const OutputType type : {OutputType::Tiff, OutputType::Jpeg}) {
        WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(type);
        const SaveSummary summary = SaveImage();
        ASSERT_EQ(summary.paths.size(), 1);
        const auto reader = OpenImageFile(summary.paths[0]);
        ASSERT_EQ(reader->ReadImageInfo(nullptr), kNoImageError);
        EXPECT_EQ(reader->GetImageResource(kResourceIptc)->data, caption.data);
        // The text is stored with a closing zero, which makes four bytes.
        EXPECT_EQ(reader->GetTag(kTagArtist).value_or(TagValue{}).data.size(), 4) << "Ann";
        const auto written = reader->GetImageResource(kResourceFirstPath);
        ASSERT_TRUE(written);
        EXPECT_EQ(written->name, "Outline");
        // The point was 300 pixels across, which is 300 / 450 = 2/3 of the frame, and a quarter
        // down. A clockwise turn makes the distance across the one down, 2/3, and the distance
        // down becomes 1 - 1/4 = 3/4 across.
        EXPECT_EQ(ReadField<int32_t>(written->data, 2, std::endian::big), (1 << 24) / 3 * 2);
        EXPECT_EQ(ReadField<int32_t>(written->data, 6, std::endian::big), (1 << 24) / 4 * 3);
    }
}

TEST_F(SaveFramesTest, TakesOverTheExifTagsOfPhotoshopPictures) {
    constexpr int kSrgb = 1;
    constexpr int kOtherColors = 65535;
    TiffDirectory tags;
    tags.SetTagText(kTagMake, "Maker");
    tags.SetTagFromInt(kTagColorSpace, kSrgb);
    tags.SelectAllTags();
    tags.SelectTag(kTagColorSpace);
    ImageResource exif;
    ASSERT_TRUE(tags.WriteTiff(exif.data));
    std::vector<uint8_t> resources;
    AppendImageResource(resources, kResourceExif, exif);
    // 60 x 30 pixels in three channels of 8 bits.
    std::vector<uint8_t> file{'8', 'B', 'P', 'S', 0,  1, 0, 0, 0,  0, 0, 0, 0,
                              3,   0,   0,   0,   30, 0, 0, 0, 60, 0, 8, 0, 3};
    // An empty block of colour data, followed by the length of the resources, which have to come
    // directly after it.
    AppendField(file, uint32_t{0}, std::endian::big);
    AppendField(file, static_cast<uint32_t>(resources.size()), std::endian::big);
    AppendBytes(file, resources);
    file.resize(file.size() + 4 + 2 + 3 * 60 * 30);  // no layers, not packed, black
    ASSERT_TRUE(SaveFileAtomically(File("camera.psd"), file));
    // The small picture of the raw file that it was made of knows less.
    TiffDirectory others;
    // The neighbour has the same base name but lacks the maker. If its tags were taken instead of
    // those inside the picture, the check for kTagMake below would fail.
    others.SetTagText(kTagModel, "Model");
    test::WriteTaggedPicture(File("camera.thm"), others, 16, 12);
    ASSERT_TRUE(BorrowImage(File("camera.psd")));

    WritableGeneralSettings().saveFileBatch = 0;
    WritableGeneralSettings().cmsEmbedProfile = 0;
    WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(OutputType::Jpeg);
    CurrentFrame() = WholeFrame(TestPicture(60, 30, 3, 8));
    WritableGeneralSettings().cmsInputToInternal = kPlainInput;
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              InstallStandardProfile(StandardSpace::kSrgb));
    StoreText(WritableGeneralSettings().cmsProfilePrinter, GetDefaultWorkingProfilePath());
    // Without a profile, the mark is all that tells of the colours.
    for (const auto& [mode, space] :
         {std::pair{kRgbOutput, kSrgb}, std::pair{kProfileOutput, kOtherColors}}) {
        WritableGeneralSettings().cmsInternalToOutput = mode;
        const SaveSummary summary = SaveImage();
        ASSERT_EQ(summary.paths.size(), 1) << m_alerts.texts.at(0);
        TiffDirectory written;
        LoadFileTags(written, summary.paths[0]);
        EXPECT_TRUE(written.HasTag(kTagMake));
        EXPECT_EQ(written.GetTagNumber(kTagColorSpace), space);
    }
}

// The pair shares its base name, and the test needs both files side by side. Without the shared
// pictures it is skipped, not failed.
TEST_F(SaveFramesTest, FindsTheTagsOfRawPicturesBesideThem) {
    const std::filesystem::path pictures = test::SharedPictures("raw");
    if (!std::filesystem::exists(pictures / "S40_0119.CRW")) GTEST_SKIP() << "no raw pictures";
    for (const char* const name : {"S40_0119.CRW", "S40_0119.THM"})
        std::filesystem::copy_file(pictures / name, File(name));
    ASSERT_TRUE(BorrowImage(File("S40_0119.CRW")));
    const std::string path = File("out/camera.jpg");
    ASSERT_EQ(WriteFrame(WholeFrame(TestPicture(60, 30, 3, 8)), OutputType::Jpeg, path).problem,
              "");
    TiffDirectory written;
    LoadFileTags(written, path);
    EXPECT_TRUE(written.HasTag(kTagMake));
}

// The check has to make the frame in question the current one, so that a person sees which it is.
// The scale of 20000 identifies it, as the last frame alone has it.
TEST_F(SaveFramesTest, PointsOutAFrameThatIsTooLarge) {
    FrameSettings& last = gFrameList.back();
    last.lockPixelDimension = 0;
    last.scaleX = last.scaleY = 20000;
    EXPECT_FALSE(CheckOutputBeforeBatch());
    EXPECT_EQ(CurrentFrame().scaleX, 20000);
    EXPECT_EQ(m_alerts.texts.size(), 1);
}

// Whatever a person does to a frame, printers draw what the TIFF file shows.
TEST_F(SaveFramesTest, EpsFilesShowWhatTiffFilesShow) {
    const std::string profile = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    if (std::system("command -v gs convert >/dev/null") != 0 || !GetFileStatus(profile))
        GTEST_SKIP() << "Ghostscript, its CMYK profile or ImageMagick isn't there";
    WritableGeneralSettings().saveFileBatch = 0;
    gFrameList.resize(1);
    FrameSettings& frame = CurrentFrame();
    frame.frameRect = {0.3, 0.2, 1.1, 0.6};
    // Equals the -r144 given to Ghostscript, so that a pixel of the file falls on one pixel of the
    // drawing.
    frame.inputResolution = 144;
    struct Case {
        int32_t kind;
        int outputMode;
        const char* device;
        const char* form;
    };
    // Each output has a device and a raw form with the same channels, so that the two files can be
    // compared byte by byte.
    for (const Case& c : {Case{1, kRgbOutput, "pgmraw", "gray"},
                          {kColorImageKind, kRgbOutput, "ppmraw", "rgb"},
                          {kColorImageKind, kProfileOutput, "pamcmyk32", "cmyk"}}) {
        for (const float angle : {0.0f, 0.1f}) {
            SCOPED_TRACE(testing::Message() << c.form << " " << angle);
            frame.imageKind = c.kind;
            frame.rotation = 1;
            frame.fineRotation = angle;
            WritableGeneralSettings().cmsInternalToOutput = static_cast<uint16_t>(c.outputMode);
            StoreText(WritableGeneralSettings().cmsProfilePrinter, profile);
            StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
            for (const OutputType type : {OutputType::Tiff, OutputType::Epsf}) {
                WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(type);
                ASSERT_TRUE(SaveImage().IsComplete()) << m_alerts.texts.at(0);
            }
            const std::string tiff =
                "cd '" + File("out") + "' && convert Holiday.tif -depth 8 " + c.form + ":tiff.raw";
            const std::string eps =
                "cd '" + File("out") +
                "' && gs -q -dSAFER -dBATCH -dNOPAUSE -dEPSCrop -dUseFastColor -r144 -sDEVICE=" +
                c.device + " -sOutputFile=eps.raw Holiday.eps";
            ASSERT_EQ(std::system(tiff.c_str()), 0);
            ASSERT_EQ(std::system(eps.c_str()), 0);
            const std::vector<uint8_t> expected = ReadWholeFile(File("out/tiff.raw")).value();
            std::vector<uint8_t> drawn = ReadWholeFile(File("out/eps.raw")).value();
            // The drawing has a head that the raw pixels lack. Requiring it to be longer also
            // keeps the subtraction in the next line inside the vector.
            ASSERT_GT(drawn.size(), expected.size());
            drawn.erase(drawn.begin(), drawn.end() - ptrdiff_t(expected.size()));  // the head
            int largest = 0;
            for (size_t i = 0; i < drawn.size(); ++i)
                largest = std::max(largest, std::abs(drawn[i] - expected[i]));
            // Rounding may differ by one step between the two ways; a shift or another colour
            // conversion would give more.
            EXPECT_LE(largest, 1);
        }
    }
}

TEST_F(SaveFramesTest, SeparatesByTables) {
    const std::string profile = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    if (!GetFileStatus(profile)) GTEST_SKIP() << "no CMYK profile is installed";
    StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
    WritableGeneralSettings().cmsInternalToOutput = kProofOutput;
    WritableGeneralSettings().generalColourModelRGBModel = 0;
    WritableGeneralSettings().saveFileBatch = 0;
    // Without a table there is no image, not another one.
    EXPECT_EQ(SaveImage().failures, 1);
    // From here on the same save has a table. It must give four channels and embed the profile of
    // that table, so that the file tells what its inks mean.
    StoreText(WritableGeneralSettings().cmsPlugPlayCMYK, "default_cmyk.icc");
    ASSERT_TRUE(SaveImage().IsComplete());
    const auto reader = OpenImageFile(File("out/Holiday.tif"));
    // CMYK has to be allowed before the head is read, as the number of channels is checked from
    // it.
    reader->AllowCmyk();
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.info.channels, 4);
    EXPECT_EQ(reader->CopyEmbeddedProfile(), ColorProfile(profile).GetProfileBytes());
}

}  // namespace
}  // namespace qm
