// A frame is seen at many places before and after its file is written: on the preview, in the list
// of a job, on the light table, on printed pages. All of them show the picture that is in the file,
// at any size and however the frame is turned.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <random>

#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "engine/layout/printed_picture.h"
#include "engine/lighttable/zoom_image.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/session/lent_session.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "support/delivered_picture.h"
#include "support/plain_picture.h"
#include "support/session_end.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

using test::TestPicture;

// The picture is 620 by 450 pixels; at 150 pixels per inch that is about 105 by 76 mm.
constexpr int32_t kWidth = 620, kHeight = 450, kResolution = 150;

// Few waves, so that scaling changes little, and no two parts alike.
TestPicture MakeWaves(int bits) {
    // The values stay between 0.2 and 0.8 of the range, which is 51 to 204 with 8 bits. Each
    // channel has its own wavelength and phase, so exchanged channels would show. Across the width
    // the first channel runs through 620 * 0.011 = 6.8 radians, little more than one wave.
    TestPicture picture(kWidth, kHeight, 3, bits);
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
            for (int c = 0; c < 3; ++c) {
                const double wave = std::sin(0.011 * x * (1 + 0.3 * c) + c) * std::cos(0.013 * y);
                picture.At(x, y, c) = static_cast<uint16_t>((0.5 + 0.3 * wave) * ((1 << bits) - 1));
            }
        }
    }
    // The file carries a wide color space, so a place that ignored the embedded profile would show
    // other colors than the rest.
    picture.profile = GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes();
    return picture;
}

PackedDib ReadPixels(const std::string& path) {
    const test::PlainPicture picture = test::ReadPlainPicture(path);
    PackedDib dib = CreateDib({picture.width, picture.height});
    const Rows<uint8_t> rows = GetDibRows(dib);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            // The two pictures take their coordinates in opposite order: column first for the rows
            // of a DIB, row first for the picture that was read.
            for (int plane = 0; plane < 3; ++plane) rows.At(x, y, plane) = picture.At(y, x, plane);
        }
    }
    return dib;
}

// Expects pixels in the default working space, which Open makes the internal one. The conversion
// happens in place, hence the duplicate: callers still compare the original.
PackedDib ToSrgb(const PackedDib& working) {
    PackedDib dib = DuplicateDib(working);
    const auto transform =
        CreateIcmTransform(ColorProfile(GetDefaultWorkingProfilePath()),
                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    EXPECT_TRUE(transform && ConvertColors(*transform, GetDibRows(dib)));
    return dib;
}

// In levels, on the average; the outermost pixels don't count.
double MeanDifference(const PackedDib& look, const PackedDib& file) {
    // A missing picture counts as the greatest possible difference, so it fails every limit in
    // these tests.
    if (!look) return 255;
    // The file is scaled to the size of the look and not the other way round. The pixels that a
    // person sees are thus compared as they are, whatever their number.
    PackedDib small = CreateDib({GetDibWidth(look), GetDibHeight(look)});
    StretchDibIntoDib(file, GetDibRect(file), small, GetDibRect(small));
    const Rows<uint8_t> a = GetDibRows(look), b = GetDibRows(small);
    double sum = 0, count = 0;
    // Leaves out one pixel at each edge. A look with fewer than three rows or columns has nothing
    // left to count; the result is then 0 / 0, which isn't less than any limit, and the test
    // fails.
    for (int32_t y = 1; y < a.count - 1; ++y) {
        for (int32_t x = 1; x < a.width - 1; ++x, ++count) {
            for (int plane = 0; plane < 3; ++plane)
                sum += std::abs(a.At(x, y, plane) - b.At(x, y, plane)) / 3.0;
        }
    }
    // The mean is taken per pixel, with its three planes averaged before: differences of 3, 0 and
    // 6 add 3 to the sum.
    return sum / count;
}

class SameLooksTest : public test::DeliveryTest {
 protected:
    // Settings, frame list and source are globals that outlive the fixture, so each test opens a
    // session here and ends it in the destructor.
    SameLooksTest() { OpenPreferenceFile(); }
    ~SameLooksTest() override { test::EndSession(); }

    // With one frame around all of it, and the preview.
    static FrameSettings& Open(const std::string& path, int32_t previewSide) {
        GeneralSettings& settings = WritableGeneralSettings();
        // Starts from fresh settings at each call. Otherwise a change of an earlier round, such as
        // the negative, would still be in force in the next one.
        settings = GeneralSettings();
        settings.cmsInputToInternal = kEmbeddedInput;
        settings.cmsEmbedProfile = 1;
        std::ranges::copy(kDefaultFilmBase, settings.filmBasePairs);
        // The path has to be stored before the working space is loaded from these settings.
        StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
        LoadWorkingSpaceFromProfile(settings);
        EXPECT_TRUE(SourceOpenImage(path));
        FrameSettings frame;
        // Comes after the image is opened, because the frame is set up from gFrameSource.
        InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        frame.lockPixelDimension = 0;
        // The new list replaces the earlier one, so a reference that an earlier call returned must
        // not be used any more.
        gFrameList = {frame};
        RECT shown{0, 0, kWidth, kHeight};
        FitRectInside(shown, {0, 0, previewSide, previewSide});
        SetPreviewSize({shown.right, shown.bottom});
        EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
        // Callers change the frame through this reference. The preview was made before that, so
        // they refresh it before they compare it.
        return CurrentFrame();
    }

    // Writes to the same name each time, and the light table's thumbnail is later read from that
    // very file. A frame must therefore be compared before the next one is written.
    PackedDib Write(const FrameSettings& frame) const {
        EXPECT_EQ(WriteFrame(frame, OutputType::Tiff, File("written.tif")).problem, "");
        return ReadPixels(File("written.tif"));
    }

    static PackedDib Print(const std::string& path) {
        LayoutFrame place;
        place.picturePath = path;
        place.pageRectMm = place.pictureRectMm = {10, 10, 62, 45};
        // ReadPrintedPicture decides on the size and asks the callback for rows of that size. The
        // rows belong to this variable, so it has to outlive the call.
        PackedDib printed;
        LentSession session;
        EXPECT_EQ(ReadPrintedPicture(session, place, {},
                                     [&](SIZE size) {
                                         printed = CreateDib(size);
                                         return GetDibRows(printed);
                                     }),
                  "");
        return printed;
    }
};

// One kind of correction. It gets both the general settings and the frame, since the negative is a
// matter of the former and the others change the latter.
struct Change {
    const char* name;
    void (*set)(GeneralSettings& settings, FrameSettings& frame);
};

const Change kChanges[] = {
    {"no correction", [](auto&, auto&) {}},
    {"contrast",
     [](auto&, auto& frame) {
         for (ToneChannelBlock& block : frame.toneBlocks) block.contrast = 20;
     }},
    {"hues", [](auto&, auto& frame) { frame.globalColorValues = {20, -20, 30, 0, 10, 50}; }},
    {"a part of the picture",
     [](auto&, auto& frame) {
         // The layer finds its mask by name, so a mask called "drawn" has to be stored before a
         // preview or a file is made with it.
         StoreText(frame.colorLayers[0].maskName, "drawn");
         for (size_t i = 0; i < 36; ++i) frame.colorLayers[0].sixColorTable[i] = -25;
     }},
    {"grey", [](auto&, auto& frame) { frame.imageKind = 0; }},
    {"negative", [](auto& settings, auto&) { settings.internalNegative = 1; }},
};

// Compares three looks of one frame with the file written from it: the job entry's picture taken
// from the preview, the one made without it, and the thumbnail of the finished file. Each round
// combines a correction with random geometry.
TEST_F(SameLooksTest, OfFramesOnThePreviewAndInJobs) {
    // Pictures of 50 pixels aren't sharp, and masks don't turn with those of inclined frames.
    constexpr double kLargest = 6;
    // A fixed seed gives the same frames at each run, so a failing round can be repeated.
    std::minstd_rand random(5);
    const auto part = [&](double from, double to) {
        return from + (to - from) * static_cast<double>(random() % 1000) / 1000;
    };
    for (const int bits : {8, 16}) {
        test::WriteTiff(File("picture.tif"), MakeWaves(bits), kResolution);
        // 18 rounds use each of the six changes three times per bit depth. The other cycles have
        // lengths of 4 and 5, so they meet different changes: the zoomed rounds 3, 7, 11 and 15
        // have the changes 3, 1, 5 and 3.
        for (int i = 0; i < 18; ++i) {
            const Change& change = kChanges[i % std::size(kChanges)];
            FrameSettings& frame =
                Open(File("picture.tif"), 250 + static_cast<int>(random() % 400));
            // Stored before the preview is refreshed, which then finds the mask. Only the round's
            // change decides whether a layer uses it.
            ASSERT_TRUE(
                WriteMaskRecord(kMaskType, 128, "drawn",
                                {Region(RECT{200, 100, 400, 300}), RECT{0, 0, kWidth, kHeight}}));
            change.set(WritableGeneralSettings(), frame);
            // The output has 8 bits even where the source has 16, as the looks have.
            frame.bitsPerChannel = 8;
            frame.rotation = static_cast<int16_t>(random() % 4);
            frame.mirrorH = random() % 2;
            frame.mirrorV = random() % 2;
            frame.scaleX = frame.scaleY = static_cast<float>(part(50, 100));
            frame.inputResolution = static_cast<int16_t>(part(100, 300));
            const double angle = i % 5 == 0 ? part(-0.4, 0.4) : 0;
            const DoubleRect place{part(0.8, 1.2), part(0.7, 0.9), part(1.2, 1.6), part(1, 1.3)};
            PlaceFrame(frame, place, angle);
            // On a zoomed preview parts of the frame are missing.
            if (i % 4 == 3) {
                ZoomPreviewTo({0, 0, 1.5, 1.1}, ZoomMargin::kNone);
            } else {
                RefreshPreviewFromStore();
            }
            // In the rounds 2, 6, 10 and 14 the screen shows one plate only. The entry's picture
            // has to show the whole colors nevertheless, as the file does.
            SetPreviewColors({.plates = {.rgb = static_cast<uint8_t>(i % 4 == 2 ? 1 : 7)}});
            SCOPED_TRACE(std::string(change.name) + ", " + std::to_string(bits) + " bits, " +
                         std::to_string(i));

            // Made after the last change to the frame, since it is to describe the same work that
            // is written below.
            JobEntry entry = MakeEntry(frame, JobEntryKind::kFile);
            RenderThumbnailFromPreview(entry);
            const PackedDib file = Write(frame);
            ASSERT_TRUE(entry.corrected);
            EXPECT_LT(MeanDifference(*entry.corrected, file), kLargest) << "preview";
            // Without this the picture taken from the preview could stay, and the next comparison
            // would prove nothing new.
            entry.corrected = nullptr;
            RefreshEntries({&entry}, std::chrono::hours(1));
            EXPECT_LT(MeanDifference(*entry.corrected, file), kLargest) << "made for a stored job";
            // The entry's picture is compared in the working space, as the file's pixels are, but
            // a thumbnail is meant for the screen. Color files are therefore converted to sRGB
            // first, while grey ones are compared as they are.
            const PackedDib onScreen = frame.imageKind == 0 ? DuplicateDib(file) : ToSrgb(file);
            const FileThumbnail thumbnail = GetThumbnailForFile(File("written.tif"), {60, 60});
            EXPECT_LT(MeanDifference(thumbnail.picture, onScreen), kLargest) << "light table";
        }
    }
}

// Nobody has seen them when they are dropped onto a job.
TEST_F(SameLooksTest, OfDroppedNegatives) {
    for (const int bits : {8, 16}) {
        test::WriteTiff(File("picture.tif"), MakeWaves(bits), kResolution);
        FrameSettings& frame = Open(File("picture.tif"), 300);
        frame.imageKind = kColorImageKind;
        frame.bitsPerChannel = 8;
        frame.rotation = 1;
        WritableGeneralSettings().internalNegative = 1;
        JobEntry entry = MakeEntry(frame, JobEntryKind::kDroppedFile);
        entry.path = File("picture.tif");
        // The entry knows no film base, as nobody has measured one. RefreshEntries has to find it
        // from the file.
        entry.settings.preferences.filmBase = {};
        TakeFileThumbnail(ReadFileThumbnail(entry.path, {50, 50}).picture, entry);
        RefreshEntries({&entry}, std::chrono::hours(1));
        // Measured only now, after the entry is done, and for the frame that is written as the
        // comparison. Both ways must come to nearly the same base.
        MeasureNewFilmBase(frame);
        EXPECT_LT(MeanDifference(*entry.corrected, Write(frame)), 8) << bits;
    }
}

// The small picture in the file has been developed by the camera.
TEST_F(SameLooksTest, OfCameraRawPicturesInStoredJobs) {
    const std::string path = test::SharedPictures("raw") / "S40_0117.CRW";
    if (!std::filesystem::exists(path)) GTEST_SKIP() << "without ../shared/data";
    FrameSettings& frame = Open(path, 300);
    frame.imageKind = kColorImageKind;
    frame.bitsPerChannel = 8;
    JobEntry entry = MakeEntry(frame, JobEntryKind::kFile);
    // Gives the entry the camera's own rendering first. The comparison shows that RefreshEntries
    // replaces it by one that looks like the written frame.
    TakeFileThumbnail(ReadFileThumbnail(path, {50, 50}).picture, entry);
    RefreshEntries({&entry}, std::chrono::hours(1));
    EXPECT_LT(MeanDifference(*entry.corrected, Write(frame)), 4);
}

TEST_F(SameLooksTest, OfWrittenFiles) {
    // Less than in the test with corrections, since these frames are neither turned nor placed at
    // random, and no correction is applied.
    constexpr double kLargest = 2.5;
    for (const int bits : {8, 16}) {
        test::WriteTiff(File("picture.tif"), MakeWaves(bits), kResolution);
        for (const int32_t kind : {0, kColorImageKind}) {
            for (const OutputType type : {OutputType::Tiff, OutputType::Jpeg}) {
                FrameSettings& frame = Open(File("picture.tif"), 300);
                frame.imageKind = kind;
                frame.bitsPerChannel = static_cast<uint8_t>(bits);
                const std::string path = File(type == OutputType::Tiff ? "out.tif" : "out.jpg");
                SCOPED_TRACE(path + ", " + std::to_string(bits) + " bits, kind " +
                             std::to_string(kind));
                ASSERT_EQ(WriteFrame(frame, type, path).problem, "");

                // The written file becomes the source, so from here on the preview shows the file
                // itself and not the picture it was made from.
                FrameSettings& written = Open(path, 300);
                written.imageKind = kind;
                written.bitsPerChannel = 8;
                RefreshPreviewFromStore();
                const PackedDib preview = ToSrgb(PreviewDisplay());
                // Smaller and larger than the preview's side of 300, so the comparison scales in
                // both directions.
                for (const int32_t side : {40, 100, 400}) {
                    const FileThumbnail thumbnail = GetThumbnailForFile(path, {side, side});
                    EXPECT_LT(MeanDifference(thumbnail.picture, preview), kLargest) << side;
                }
                const auto zoom = ZoomImage::Read(path, GetStandardProfile(StandardSpace::kSrgb),
                                                  [](double) { return true; });
                ASSERT_TRUE(zoom);
                EXPECT_LT(MeanDifference(zoom->CopyReduced({200, 200}), preview), kLargest);
                // Here the preview takes the part of the look, and the printed picture is scaled
                // to its size.
                EXPECT_LT(MeanDifference(preview, Print(path)), kLargest) << "printed";
            }
        }
    }
}

// People see a finished image as the preview has shown it, whatever the gamma of their options. An
// unprocessed one keeps the gamma of its scan, which may be linear.
TEST_F(SameLooksTest, OfDeepFilesWithAnyGamma) {
    test::WriteTiff(File("picture.tif"), MakeWaves(16), kResolution);
    for (const bool isUnprocessed : {false, true}) {
        SCOPED_TRACE(isUnprocessed ? "unprocessed" : "finished");
        FrameSettings& frame = Open(File("picture.tif"), 300);
        frame.imageKind = kColorImageKind;
        frame.bitsPerChannel = 16;
        frame.hdrOutput = isUnprocessed;
        // Sets one of two gammas to 1.4, the one for 48-bit output when the frame is unprocessed
        // and the general one otherwise. Open has put the other back to its default.
        GeneralSettings& settings = WritableGeneralSettings();
        (isUnprocessed ? settings.generalGamma48Bit : settings.generalGammaR) = 1.4;
        RefreshPreviewFromStore();
        // Taken from the source before the file is written, and the file isn't opened as a source
        // afterwards. So this compares what was seen before writing with what is seen after it.
        const PackedDib preview = ToSrgb(PreviewDisplay());
        const std::string path = File("out.tif");
        ASSERT_EQ(WriteFrame(frame, OutputType::Tiff, path).problem, "");
        EXPECT_LT(MeanDifference(GetThumbnailForFile(path, {400, 400}).picture, preview), 2.5);
        const auto zoom = ZoomImage::Read(path, GetStandardProfile(StandardSpace::kSrgb),
                                          [](double) { return true; });
        ASSERT_TRUE(zoom);
        EXPECT_LT(MeanDifference(zoom->CopyReduced({200, 200}), preview), 2.5);
        EXPECT_LT(MeanDifference(preview, Print(path)), 2.5) << "printed";
    }
}

}  // namespace
}  // namespace qm
