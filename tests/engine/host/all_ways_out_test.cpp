// One frame with all corrections together leaves the program by every way: as a file of "Process",
// through a host, as an entry of a job and from a hot folder. All have the same pixels, and the
// preview shows them.
//
// What differs on purpose: hot folders take neither turns nor retouching from a set, which belong
// to its picture, develop camera raw pictures by the camera's defaults, and choose the size
// themselves. The preview shows pixels before they are turned, optimises contrast in coarser cells,
// and takes noise out with what lies around the frame, where the file has nothing.
#include <algorithm>
#include <filesystem>
#include <functional>
#include <thread>

#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/dust_settings.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/retouching.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/raw/develop_engine.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/frame_drags.h"
#include "engine/session/lent_session.h"
#include "engine/session/option_sets.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/session_view.h"
#include "support/alert_list.h"
#include "support/delivered_picture.h"
#include "support/raw_fixture.h"
#include "support/session_end.h"

namespace qm {
namespace {

using test::DeliveredPicture;
using test::TestPicture;

constexpr int32_t kWidth = 240, kHeight = 180, kResolution = 300;
// The last two numbers are width and height, so at 300 pixels per inch the frame covers columns 30
// to 209 and rows 30 to 149. ExpectPreviewShows has these pixel numbers written out and must
// change with them.
constexpr DoubleRect kPlace{0.1, 0.1, 0.6, 0.4};  // in pixels: 30, 30, 180, 120
constexpr RECT kRedEye{70, 60, 90, 80};

// `pictureBits` is the depth of the source and `bits` that of the result, so 16 and 8 test the
// reduction. `set` is a plain function pointer, so its lambdas cannot capture anything; null means
// no further settings.
struct Case {
    const char* name;
    int pictureBits;  // 0: camera raw
    uint8_t bits;
    bool isNegative;
    int32_t kind = kColorImageKind;
    // Further settings. `isShown`: the preview shows what they do.
    void (*set)(GeneralSettings& settings, FrameSettings& frame) = nullptr;
    bool isShown = true;
};

// Stands in for the user: while it lives it is the installed session view, and opening the main
// window runs `m_work` instead. `m_work` is declared before `m_before` and so is ready when the
// constructor installs the object. The destructor puts the former view back, so these objects must
// end in the reverse order of their making.
class Person : public SessionView {
 public:
    explicit Person(std::function<void()> work)
        : m_work(std::move(work)), m_before(InstallSessionView(this)) {}
    ~Person() override { InstallSessionView(m_before); }
    bool RunMainWindow() override {
        m_work();
        return true;
    }

 private:
    std::function<void()> m_work;
    SessionView* m_before;
};

TestPicture MakePicture(int bits) {
    TestPicture picture(kWidth, kHeight, 3, bits);
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
            // A reddish disc with a radius of 7 around (80, 70), the middle of kRedEye, gives the
            // red-eye correction something to work on.
            const bool isEye = std::hypot(x - kRedEye.left - 10, y - kRedEye.top - 10) < 7;
            for (int c = 0; c < 3; ++c) {
                // Each channel has its own wave, so exchanged channels would show. Levels stay
                // between 0.15 and 0.95, since the fine pattern adds at most 0.1 to 0.5 ± 0.35;
                // the picture itself has no clipped samples.
                const double wave = std::sin(0.04 * x * (c + 1)) * std::cos(0.05 * y + c);
                const double level = isEye ? std::array{0.8, 0.2, 0.2}[c]
                                           : 0.5 + 0.35 * wave + (x * 7 + y * 13) % 11 * 0.01;
                picture.At(x, y, c) = static_cast<uint16_t>(level * ((1 << bits) - 1));
            }
        }
    }
    // SetUp chooses the embedded profile as input, so the picture has to carry one.
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    return picture;
}

test::DngFile MakeRawPicture() {
    test::DngFile dng;
    dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
    dng.sensor = test::SensorSamples(kWidth, kHeight);
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
            // The values climb along the diagonal, with 400 more on odd columns so that
            // neighbouring sensor sites differ. The largest is at most 300 + 2926 + 400 + 200 =
            // 3826, far inside 16 bits.
            dng.sensor.At(y, x) =
                static_cast<uint16_t>(300 + 7 * (x + y) + x % 2 * 400 + (x * 7 + y * 13) % 11 * 20);
        }
    }
    return dng;
}

class AllWaysOutTest : public test::DeliveryTest {
 protected:
    // The tests fill global session state, which has to be ended while the fixture's own members
    // still exist.
    ~AllWaysOutTest() override { test::EndSession(); }

    // Cases share two file names, so each one overwrites the picture of an earlier case. The
    // returned path must be used before the next call.
    std::string WritePicture(const Case& test) const {
        const std::string path = File(test.pictureBits == 0 ? "picture.dng" : "picture.tif");
        if (test.pictureBits == 0) {
            EXPECT_TRUE(SaveFileAtomically(path, test::MakeDng(MakeRawPicture())));
        } else {
            test::WriteTiff(path, MakePicture(test.pictureBits), kResolution);
        }
        return path;
    }

    // What a person does in the main window.
    static void SetUp(const Case& test) {
        // This takes a Case and is not the SetUp that gtest calls. It has to run from the main
        // window, with the picture already open, because it reads the size and the camera raw flag
        // of gCurrentImage.
        GeneralSettings& settings = WritableGeneralSettings();
        settings.internalNegative = test.isNegative;
        settings.cmsInputToInternal = kEmbeddedInput;
        settings.generalSizeSoftMask = 0.05;
        // The path has to be stored before LoadWorkingSpaceFromProfile reads the settings.
        StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
        LoadWorkingSpaceFromProfile(settings);
        WritableGreyConversionSettings().mode = kTwelveColorGrey;
        for (size_t i = 0; i < 72; i += 7)
            WritableGreyConversionSettings().twelveColorTable[i] = 50;
        // Must follow the changes to the mode and the table, from which the conversion is
        // prepared.
        PrepareGreyConversion();

        FrameSettings& frame = CurrentFrame();
        frame.imageKind = test.kind;
        frame.bitsPerChannel = test.bits;
        frame.lockPixelDimension = 0;
        for (ToneChannelBlock& block : frame.toneBlocks) {
            block.contrast = 15;
            block.shadowPoint = 8;
        }
        frame.toneBlocks[kRedTone].greyBalance[0] = {120, 132};
        frame.measuringPoints[0] = {0.3, 0.3};
        frame.pictureSaturation = 10;
        frame.globalColorValues = {20, -20, 30, 0, 10, 50};
        ChooseSharpenMode(frame, SharpenMode::Usm);
        frame.usmIntensity = 120;
        // Noise reduction is on just for camera raw, the case for which ExpectPreviewShows leaves
        // out a border.
        frame.colorNoiseReduction = frame.luminanceSmoothing = gCurrentImage.isCameraRaw ? 40 : 0;

        frame.colorLayerCount = 2;
        // Copied before layer 0 gets its form, mask name and table, so layer 1 keeps the plain
        // state and differs from it in the six-colour values alone.
        frame.colorLayers[1] = frame.colorLayers[0];
        frame.colorLayers[0].form = kTwelveColors;
        StoreText(frame.colorLayers[0].maskName, "drawn");
        for (size_t i = 0; i < 72; i += 5) frame.colorLayers[0].twelveColorTable[i] = 40;
        for (size_t i = 0; i < 36; i += 5) frame.colorLayers[1].sixColorTable[i] = -25;
        const RECT image{0, 0, kWidth, kHeight};
        // The layer finds its mask by the name "drawn", so both texts must agree. The rectangle
        // lies within the frame, so the result has pixels inside and outside the mask.
        EXPECT_TRUE(
            WriteMaskRecord(kMaskType, 128, "drawn", {Region(RECT{60, 40, 170, 120}), image}));
        EXPECT_TRUE(WriteMaskRecord(kRedEyeType, 1, NameRedEyes(1), {Region(kRedEye), image}));
        StoreText(frame.redEyeName, NameRedEyes(1));
        // Units per pixel at 300 pixels per inch. The brush is thus 20 pixels wide, and the stamp
        // copies from (20, 30) to (100, 60) in pixels.
        constexpr int32_t kUnits = kCloneUnitsPerInch / kResolution;
        EXPECT_TRUE(StoreCloning(
            frame, {.frameRect = kPlace,
                    .imageRect = {0, 0, gCurrentImage.width, gCurrentImage.height},
                    .strokes = {{.brush = {.width = 20 * kUnits, .height = 20 * kUnits},
                                 .stamps = {{.target = {100 * kUnits, 60 * kUnits},
                                             .source = {20 * kUnits, 30 * kUnits}}}}}}));
        // The case comes after the common settings so that it can replace them, as Descreen does
        // with Usm. It comes before the profiles are set because a case may choose an output
        // profile.
        if (test.set) test.set(settings, frame);
        SetCurrentImageProfiles(settings);
        WriteCurrentImageXml();
    }

    static void ShowFrame() {
        const ImageInfo& info = gCurrentImage.info.info;
        // At the full size of the picture one preview pixel stands for one picture pixel, which
        // lets ExpectPreviewShows compare without scaling.
        SetPreviewSize({info.width, info.height});
        EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
        // Camera raw previews go on being worked on after ShowPreview returns; reading the display
        // before that ends would compare unfinished pixels.
        if (!gCurrentImage.isCameraRaw) return;
        while (!FinishPreviewWork()) std::this_thread::yield();
    }

    // Decodes a written file into interleaved samples, so that files can be compared with what a
    // host receives. A file that cannot be opened gives an empty picture, which ExpectSame then
    // reports as a difference in size.
    static DeliveredPicture ReadFile(const std::string& path) {
        DeliveredPicture picture;
        const auto reader = OpenImageFile(path);
        EXPECT_TRUE(reader) << path;
        if (!reader) return picture;
        // Deep samples have to be allowed before the header is read, since the output depth below
        // is chosen from HasDeepSamples.
        reader->AllowDeepSamples();
        reader->SetColors(std::make_shared<ReaderColors>());
        ImageFileInfo file;
        EXPECT_EQ(reader->ReadImageInfo(&file), kNoImageError);
        const bool isDeep = reader->HasDeepSamples();
        reader->SetOutputBits(isDeep ? 16 : 8);
        EXPECT_EQ(reader->StartRows(0), kNoImageError);
        const int planes = file.info.channels;
        picture.format = {file.info.width, file.info.height,
                          planes == 3 ? PixelKind::Rgb : PixelKind::Grey, isDeep ? 16 : 8};
        picture.samples.resize(size_t{1} * file.info.width * file.info.height * planes);
        // Two bytes per pixel hold one plane of a row at either depth.
        std::vector<uint8_t> line(size_t{2} * file.info.width);
        auto to = picture.samples.begin();
        for (int32_t y = 0; y < file.info.height; ++y) {
            for (int plane = 0; plane < planes; ++plane) {
                int32_t delivered = 0;
                // Rows are numbered from 1 here, hence y + 1. The reader hands over one plane at a
                // time, and the loop below weaves them together: plane 2 of pixel 5 in a colour
                // row goes to sample 5 * 3 + 2 = 17.
                EXPECT_EQ(reader->ReadRowChannel(y + 1, 0, plane, line, delivered), kNoImageError);
                for (int32_t x = 0; x < file.info.width; ++x) {
                    const auto at = static_cast<size_t>(x);
                    to[x * planes + plane] =
                        isDeep ? ReadField<uint16_t>(line, 2 * at).value() : line[at];
                }
            }
            to += file.info.width * planes;
        }
        return picture;
    }

    // The file is overwritten by each call, but the returned samples are a copy in memory, so
    // earlier results stay valid.
    DeliveredPicture Process(const FrameSettings& frame) const {
        const std::string path = File("process.tif");
        EXPECT_EQ(WriteFrame(frame, OutputType::Tiff, path).problem, "");
        return ReadFile(path);
    }

    // While the person has gone on to other work.
    DeliveredPicture RunAsJob() const {
        std::filesystem::create_directory(File("job"));
        Job job = MakeNewJob();
        job.output = {File("job/Pict"), OutputType::Tiff, {}};
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        // The entry goes through its stored form and back, so a setting that the encoding loses
        // would show up as different pixels.
        const auto stored = DecodeJob(EncodeJob({job.source, job.output, job.entries}), {});
        EXPECT_TRUE(stored);
        if (!stored) return {};
        job.entries = stored->entries;

        // From here on the session is spoiled on purpose, to prove that the entry carries what it
        // needs. The guard must come after MakeEntry, which reads the real session, and must end
        // with this function, because the caller goes on using the current frame.
        const LentSession otherWork;
        WritableGeneralSettings().internalNegative ^= 1;
        WritableGeneralSettings().specialColourFilter = 1;
        std::ranges::copy(kDefaultFilmBase, WritableGeneralSettings().filmBasePairs);
        WritableGreyConversionSettings() = {};
        PrepareGreyConversion();
        // Differs from the 1.3 that the test sets for known cameras, so the job has to bring its
        // own exposure.
        gRawDevelopEngine.settings.exposure = 0.7;
        CurrentFrame() = {};
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        EXPECT_TRUE(RunJobEntries(job, plan));
        EXPECT_EQ(job.entries[0].Status(), JobStatus::kDone);
        return ReadFile(plan[0].path);
    }

    DeliveredPicture RunAsHotFolder(const std::string& picture) const {
        for (const char* const name : {"in", "out"}) std::filesystem::create_directory(File(name));
        const std::string name = std::filesystem::path(picture).filename();
        // copy_file fails if the target exists. The test therefore removes the folders after each
        // case.
        std::filesystem::copy_file(picture, File("in/" + name));
        HotFolderSettings folder;
        folder.inputFolder = File("in");
        folder.outputFolder = File("out");
        folder.cropToScanFrame = 1;
        folder.applyImageAuto = gGeneralSettings.autoWithADF;
        // The set is saved from the current frame with its retouching still in it, so leaving that
        // out is up to the hot folder. A set that cannot be saved gets the number 0.
        folder.settingId = SaveSettingsSet(gPreferenceFile, "All", CurrentFrame()).value_or(0);
        folder.optionId = SaveOptionSet(gPreferenceFile, "All", gGeneralSettings).value_or(0);
        HotFolderReport report;
        ProcessHotFolderPicture(folder, name, report);
        EXPECT_TRUE(report.isWritten) << report.problem;
        // The result is called picture.tif for a camera raw source as well.
        return ReadFile(File("out/picture.tif"));
    }

    static void ExpectSame(const DeliveredPicture& picture, const DeliveredPicture& expected,
                           const char* way) {
        EXPECT_EQ(picture.format.width, expected.format.width) << way;
        EXPECT_EQ(picture.format.height, expected.format.height) << way;
        EXPECT_EQ(picture.format.bits, expected.format.bits) << way;
        // Unequal sizes end the comparison here, before the loop could read past the shorter one.
        ASSERT_EQ(picture.samples.size(), expected.samples.size()) << way;
        int largest = 0, count = 0;
        for (size_t i = 0; i < picture.samples.size(); ++i) {
            const int difference = std::abs(picture.samples[i] - expected.samples[i]);
            largest = std::max(largest, difference);
            count += difference != 0;
        }
        // The message gives the count of differing samples beside the largest difference, which
        // tells one stray pixel from a shift of the whole picture.
        EXPECT_EQ(largest, 0) << way << ": " << count << " of " << picture.samples.size();
    }

    // The frame lies on whole pixels, and each is one of the preview.
    static void ExpectPreviewShows(const DeliveredPicture& file, int slack) {
        const int32_t border =
            gCurrentImage.isCameraRaw ? 20 : 0;  // as far as the noise filter sees
        ASSERT_EQ(file.format.width, 180);
        ASSERT_EQ(file.format.height, 120);
        const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
        int largest = 0, count = 0;
        for (int32_t y = border; y < file.format.height - border; ++y) {
            for (int32_t x = border; x < file.format.width - border; ++x) {
                for (int32_t plane = 0; plane < 3; ++plane) {
                    // A grey file has a single plane, which must equal all three planes of the
                    // display.
                    const int sample = file.At(x, y, file.format.Planes() == 1 ? 0 : plane);
                    // Rounds 16 bits to the nearest of 256 levels, since 257 is 65535 / 255: 1000
                    // becomes 1128 / 257 = 4, and 65535 becomes 255.
                    const int level = file.format.bits == 16 ? (sample + 128) / 257 : sample;
                    // 30 is the frame's upper left corner on the picture in pixels, from kPlace.
                    const int difference = std::abs(shown.At(30 + x, 30 + y, plane) - level);
                    largest = std::max(largest, difference);
                    count += difference != 0;
                }
            }
        }
        EXPECT_LE(largest, slack) << "preview: " << count << " samples differ";
    }

    test::AlertList m_alerts;
};

// For each case the work of the person sets up the frame, checks preview, file, hot folder and
// job, and leaves `expected` and a second equal frame behind. The host then fetches both frames,
// which must equal `expected`. The order inside the work matters: the hot folder is compared
// before the frame is turned, scaled and given another exposure, as it would not follow these.
TEST_F(AllWaysOutTest, GiveTheSamePixels) {
    const Case cases[] = {
        {"8 bits", 8, 8, false},
        {"16 bits", 16, 16, false},
        {"16 bits to 8", 16, 8, false},
        {"negative of 8 bits", 8, 8, true},
        {"negative of 16 bits", 16, 16, true},
        {"grey", 8, 8, false, 0},
        {"grey of 16 bits", 16, 16, false, 0},
        {"camera raw", 0, 8, false},
        {"camera raw of 16 bits", 0, 16, false},
        {"grey through a filter", 16, 8, false, 0,
         [](auto& settings, auto&) { settings.specialColourFilter = 1; }},
        {"adjusted automatically", 16, 16, true, kColorImageKind,
         [](auto& settings, auto&) { settings.saveFileBatch = settings.autoWithADF = 1; }, false},
        {"colours of the output", 8, 8, false, kColorImageKind,
         [](auto& settings, auto&) {
             settings.cmsInternalToOutput = kProfileOutput;
             StoreText(settings.cmsProfilePrinter, InstallStandardProfile(StandardSpace::kSrgb));
         },
         false},
        {"without dust and the screen of a print", 8, 8, false, kColorImageKind,
         [](auto&, auto& frame) {
             frame.dustMode = 1;
             ResetFrameDustSets(frame, false);
             ChooseSharpenMode(frame, SharpenMode::Descreen);
             frame.screenFrequency = 133;
         },
         false},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        const std::string picture = WritePicture(test);
        DeliveredPicture expected;
        const auto work = [&] {
            SetUp(test);
            FrameSettings& frame = CurrentFrame();
            PlaceFrame(frame, kPlace);
            ShowFrame();
            // Without contrast optimisation the preview must match exactly; with it, up to 12
            // levels of difference are allowed for the coarser cells.
            if (test.isShown) ExpectPreviewShows(Process(frame), 0);
            frame.contrastOptimisationOn = 1;
            // The frame was changed directly, so the preview has to be told to take the new
            // values.
            RefreshPreviewFromStore();
            if (test.isShown) ExpectPreviewShows(Process(frame), 12);

            // A copy, so that the current frame keeps its retouching for the comparisons that
            // follow.
            FrameSettings plain = frame;
            ForgetRetouching(plain);
            const DeliveredPicture withoutRetouching = Process(plain);
            ExpectSame(RunAsHotFolder(picture), withoutRetouching, "hot folder");
            // Proves that retouching alters this frame at all; otherwise the comparison above
            // would pass without testing anything.
            EXPECT_NE(withoutRetouching.samples, Process(frame).samples);

            if (gCurrentImage.isRawCameraKnown) gRawDevelopEngine.settings.exposure = 1.3;
            frame.rotation = 1;
            frame.mirrorH = 1;
            frame.scaleX = frame.scaleY = 80;
            PlaceFrame(frame, kPlace, 0.06);
            RefreshPreviewFromStore();
            // Taken after the last change to the frame, since job and host are both measured
            // against it.
            expected = Process(frame);
            ExpectSame(RunAsJob(), expected, "job");
            // Both frames of a batch are the same.
            WritableGeneralSettings().saveFileBatch = 1;
            // `frame` refers to the current frame, so this copies its final state. The second pass
            // of the loop below fetches the copy.
            gFrameList.push_back(frame);
        };
        ASSERT_EQ(PrepareDelivery({picture, {}, {}}), "");
        const Person person(work);
        for (const char* const way : {"host", "host, second frame"}) {
            ReceivedImage image(*EnsureTempFolder());
            // `expected` is filled by the work, so it is empty only before the person has acted.
            // The second pass must skip Prepare and go straight to the next frame.
            if (expected.samples.empty()) image.Prepare();
            ASSERT_TRUE(image.Start());
            ExpectSame(Receive(image), expected, way);
        }
        // The message is built only when the check fails, so texts[0] is not read from an empty
        // list.
        EXPECT_TRUE(m_alerts.texts.empty()) << m_alerts.texts[0];
        for (const char* const folder : {"in", "out", "job"})
            std::filesystem::remove_all(File(folder));
    }
}

}  // namespace
}  // namespace qm
