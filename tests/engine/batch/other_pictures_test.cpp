// A correction that was made on one picture is carried to others: by settings and frame sets, with
// new pictures, inside of jobs and by hot folders. There it gives the pixels of the same correction
// made by hand.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "engine/base/files/atomic_file.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/batch/jobs/entry_groups.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/save_frames.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/settings_sets.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/image_types.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_orientation.h"
#include "support/data_home.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Pixels along the two sides of a picture of size 1. Kind::size multiplies both, and a picture
// whose pixels are stored upright has them the other way round.
constexpr int32_t kLong = 120, kShort = 80;

// A sort of picture that a correction is made on or carried to. The defaults describe a landscape
// scan with three channels, so an entry of the table names just what differs. The name becomes the
// file name, so two kinds must not share one.
struct Kind {
    const char* name;
    bool isPortrait = false;
    int channels = 3;  // 0: camera raw
    bool hasInfrared = false;
    // Counted as in TIFF: 1 is shown as it is stored, 6 has to be turned a quarter clockwise to
    // stand upright, and 8 a quarter counterclockwise.
    int orientation = 1;  // the camera was held to either side
    int resolution = 300;
    int size = 1;
    bool isPhotograph = false;
};
// Corrections are carried between kinds of the same shape. Five kinds are landscape and three are
// portrait, which gives 25 + 9 = 34 pairs, each run with each correction and each carrier.
constexpr Kind kKinds[] = {
    {.name = "scan"},
    {.name = "infrared scan", .hasInfrared = true},
    {.name = "grey scan", .channels = 1},
    {.name = "camera raw", .channels = 0},
    {.name = "camera of another resolution", .resolution = 72, .size = 2, .isPhotograph = true},
    {.name = "held to the left", .isPortrait = true, .orientation = 6, .isPhotograph = true},
    {.name = "held to the right", .isPortrait = true, .orientation = 8, .isPhotograph = true},
    {.name = "upright pixels", .isPortrait = true, .isPhotograph = true},
};

// The function may look at the open picture as well as at the frame, so it must be called after
// Open and can choose differently on two kinds.
struct Correction {
    const char* name;
    // What a person does to the frame of the open picture.
    void (*make)(FrameSettings& frame);
};
constexpr Correction kCorrections[] = {
    {"tones, sharpness and dust",
     [](FrameSettings& frame) {
         for (ToneChannelBlock& block : frame.toneBlocks) {
             block.contrast = 20;
             block.shadowPoint = 12;
         }
         ChooseSharpenMode(frame, SharpenMode::Usm);
         // The choice is told whether the open picture has an infrared channel, so a mode chosen
         // on an infrared scan may have to become another one on a picture without it.
         frame.dustMode = NextDustRemovalMode(frame, gCurrentImage.hasInfrared);
     }},
    {"unprocessed",
     [](FrameSettings& frame) {
         // An infrared scan and a plain one get different types here. Since the expected pixels
         // come from running this on the target, a carrier has to exchange the type when just one
         // of the two pictures has infrared.
         SetImageType(
             frame, gCurrentImage.hasInfrared ? ImageType::kColorHdrInfrared : ImageType::kColorHdr,
             1, CurrentFrameNumbers());
     }},
};

class OtherPicturesTest : public testing::Test {
 protected:
    // The files are written once and then opened many times. m_home is complete by now, as members
    // are built before this body runs.
    OtherPicturesTest() {
        OpenPreferenceFile();
        for (const Kind& kind : kKinds) Write(kind);
    }
    // The session ends while the folder's owner still exists, because m_home is destroyed after
    // this body.
    ~OtherPicturesTest() override { test::EndSession(); }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    std::string PathOf(const Kind& kind) const {
        return File(std::string(kind.name) + (kind.channels == 0 ? ".dng" : ".tif"));
    }
    void Write(const Kind& kind) const {
        if (kind.channels == 0) {
            test::DngFile dng;
            dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881,
                          0.2975, -0.153,  0.1719,  0.7642};
            constexpr int32_t kBorder = 1;  // no part of the picture
            // The sensor has 122 x 82 samples, so that 120 x 80 remain without the border, as many
            // as in a scan of size 1.
            dng.sensor = test::SensorSamples(kLong + 2 * kBorder, kShort + 2 * kBorder);
            // Values rise along the diagonal from 300 to 300 + 7 * (121 + 81) = 1714, so a frame
            // at a wrong place gets other pixels.
            for (int32_t y = 0; y < dng.sensor.height; ++y)
                for (int32_t x = 0; x < dng.sensor.width; ++x)
                    dng.sensor.At(y, x) = static_cast<uint16_t>(300 + 7 * (x + y));
            ASSERT_TRUE(SaveFileAtomically(PathOf(kind), test::MakeDng(dng)));
            return;
        }
        // Kinds that were held to a side are portrait too, but their pixels stay 120 x 80 and the
        // orientation tells the rest.
        const bool isUpright = kind.isPortrait && kind.orientation == 1;
        test::TestPicture picture(kind.size * (isUpright ? kShort : kLong),
                                  kind.size * (isUpright ? kLong : kShort), kind.channels, 16);
        picture.orientation = kind.orientation;
        picture.isPhotograph = kind.isPhotograph;
        for (int32_t y = 0; y < picture.height; ++y) {
            for (int32_t x = 0; x < picture.width; ++x) {
                // As 301 is 7 * 43, specks lie in rows whose number is a multiple of 7, 43 pixels
                // apart: at 0, 43 and 86 in row 0, and at 30, 73 and 116 in row 7.
                const bool isDusty = (x * 7 + y * 13) % 301 == 0;
                for (int c = 0; c < picture.channels; ++c)
                    picture.At(x, y, c) =
                        static_cast<uint16_t>(isDusty ? 2000 : 20000 + 60 * x + 50 * y + 3000 * c);
                // The channel is dark at the very pixels that are dusty. One value is added for
                // each pixel in row order, which keeps it aligned with the colours.
                if (kind.hasInfrared) picture.infrared.push_back(isDusty ? 3000 : 50000);
            }
        }
        test::WriteTiff(PathOf(kind), picture, kind.resolution);
    }

    // Frames of new pictures have the settings of `kept`, if there is one.
    void Open(const Kind& kind, const FrameSettings* kept = nullptr,
              const FramedPicture& madeOn = {}) const {
        ASSERT_TRUE(SourceOpenImage(PathOf(kind)));
        // The store is closed, removed and made anew, so that nothing that was kept with an
        // earlier picture is found for this one.
        gSessionFile.Close();
        std::filesystem::remove(File("store"));
        ASSERT_TRUE(gSessionFile.Open(File("store")));
        LoadImageOrientation();
        UpdateFrameSource();
        // The frame is brought over after UpdateFrameSource, as it has to fit the picture that was
        // just opened. Without `kept`, the session begins with its own settings.
        FrameList brought;
        if (kept) brought = BringToPicture({*kept}, madeOn, gFrameSource);
        InitSessionSettings({}, kept ? &brought.front() : nullptr);
        AssignProfileUnasked();
        WritableGeneralSettings().saveFileToFile = 1;
    }
    // Around the same part of what a person sees.
    static void Place(const Kind& kind) {
        // The picture's sides are those of its stored pixels, while the fractions below apply to
        // the upright view, so both are exchanged for a turned picture. With 120 x 80 stored
        // pixels and orientation 6, the view is 80 x 120 and `seen` is {8, 6, 40, 36}.
        const FramedPicture& picture = gFrameSource.picture;
        const bool isTurned = kind.isPortrait && kind.orientation != 1;
        const double width = isTurned ? picture.height : picture.width;
        const double height = isTurned ? picture.width : picture.height;
        const DoubleRect seen{0.1 * width, 0.05 * height, 0.5 * width, 0.3 * height};
        DoubleRect place = seen;
        // Turns the rectangle back to the stored pixels. The example becomes {6, 80 - 8 - 40 = 32,
        // 36, 40} for orientation 6 and {120 - 6 - 36 = 78, 8, 36, 40} for orientation 8.
        if (isTurned) {
            place = {kind.orientation == 6 ? seen.y : height - seen.y - seen.height,
                     kind.orientation == 6 ? width - seen.x - seen.width : seen.x, seen.height,
                     seen.width};
        }
        // Frames are measured in inches. Half the width of a scan is 60 / 300 = 0.2 inches, but
        // 120 / 72 = 1.67 inches in the picture of size 2, so carried places can't simply be
        // copied.
        const double inch = picture.xResolution;
        PlaceFrame(CurrentFrame(),
                   {place.x / inch, place.y / inch, place.width / inch, place.height / inch});
    }
    void OpenAndCorrect(const Kind& kind, const Correction& correction) const {
        Open(kind);
        Place(kind);
        correction.make(CurrentFrame());
    }
    // Goes through a real file, so the comparison covers the writer too. After a failed write it
    // returns an empty picture, not the file that an earlier call left at the same path.
    test::PlainPicture Process() const {
        const std::string path = File("result.tif");
        const WriteResult written = WriteFrame(CurrentFrame(), OutputType::Tiff, path);
        EXPECT_EQ(written.problem, "");
        return written.problem.empty() ? test::ReadPlainPicture(path) : test::PlainPicture();
    }

    test::DataHome m_home;
};

// The expected pixels come from correcting the target itself. Each carrier starts with the
// corrected source open and has to take what it needs from it before it opens the target, since
// Open replaces the shared frame list and frame source.
TEST_F(OtherPicturesTest, GetWhatAPersonWouldGiveThem) {
    struct Carrier {
        const char* name;
        // From the open picture, whose frame is corrected, to another one.
        std::function<test::PlainPicture(const Kind& to)> carry;
    };
    // Returns the number of the stored set, or 0 if it wasn't stored. It must run while the
    // corrected picture is still open.
    const auto saveSetting = [] {
        return SaveSettingsSet(gPreferenceFile, "Carried", CurrentFrame(), gFrameSource.picture)
            .value_or(0);
    };
    const Carrier carriers[] = {
        {"setting",
         [&](const Kind& to) {
             const int32_t setting = saveSetting();
             Open(to);
             Place(to);
             // The frame already has its place, so loading has to leave that as it is. The next
             // carrier places the frame after loading.
             EXPECT_TRUE(LoadSettingsSet(gPreferenceFile, setting, CurrentFrame(),
                                         GeometryFrom::kFrame, gFrameSource));
             ValidateFrameList(gFrameList, gFrameSource);
             return Process();
         }},
        {"default setting",
         [&](const Kind& to) {
             const int32_t setting = saveSetting();
             Open(to);
             WritableGeneralSettings().internalDefaultSettingRsrcId = setting;
             LoadDefaultFrameSettings(CurrentFrame());
             Place(to);
             // Taken back, or pictures that later carriers open could start with this setting.
             WritableGeneralSettings().internalDefaultSettingRsrcId = 0;
             return Process();
         }},
        {"frame set",
         [&](const Kind& to) {
             // Both are copies, because Open replaces the lists they come from. Place isn't called
             // here: the frame's place has to come out of the set, fitted to the target's size,
             // resolution and orientation.
             const FrameList frames = gFrameList;
             const FramedPicture madeOn = gFrameSource.picture;
             Open(to);
             gFrameList = AsUsedHere(frames, madeOn);
             return Process();
         }},
        {"kept for new pictures",
         [&](const Kind& to) {
             const FrameSettings frame = CurrentFrame();
             Open(to, &frame, gFrameSource.picture);
             Place(to);
             return Process();
         }},
        {"copied in a job",
         [&](const Kind& to) {
             // Records the frame of whichever picture is open, so it is called once before and
             // once after Open.
             const auto makeEntry = [] { return MakeEntry(CurrentFrame(), JobEntryKind::kFile); };
             Job job = MakeNewJob();
             std::filesystem::create_directories(File("job"));
             job.output = {File("job/Pict"), OutputType::Tiff, {}};
             const JobEntry from = makeEntry();
             Open(to);
             JobEntry& entry = AddEntry(job, makeEntry());
             EntryGroupChoice groups;
             // The target's entry was made of an uncorrected frame that nobody placed, so the
             // correction and the place both have to arrive through these groups.
             for (const EntryGroup group :
                  {EntryGroup::kImageMode, EntryGroup::kFilter, EntryGroup::kGradation,
                   EntryGroup::kDust, EntryGroup::kSizesAndPlace})
                 groups.Set(group, true);
             CopyEntryGroups(groups, from, entry);
             const auto plan = PlanJob(job, ChooseAllEntries(job));
             EXPECT_TRUE(RunJobEntries(job, plan));
             const test::PlainPicture result = test::ReadPlainPicture(plan[0].path);
             // The next combination must find the folder as empty as this one did.
             std::filesystem::remove(plan[0].path);
             return result;
         }},
        {"hot folder",
         [&](const Kind& to) {
             std::filesystem::create_directories(File("in"));
             std::filesystem::create_directories(File("out"));
             const std::string name = std::filesystem::path(PathOf(to)).filename();
             // copy_file throws if the file is already there, so this relies on the run before
             // having taken the picture out of the input folder.
             std::filesystem::copy_file(PathOf(to), File("in/" + name));
             HotFolderSettings folder;
             folder.inputFolder = File("in");
             folder.outputFolder = File("out");
             folder.cropToScanFrame = 1;
             folder.applyImageAuto = 0;
             // The source is still open here, and the test never opens the target itself. The
             // place has to come from the setting, too.
             folder.settingId = saveSetting();
             HotFolderReport report;
             ProcessHotFolderPicture(folder, name, report);
             EXPECT_EQ(report.problem, "");
             const std::string path = File("out/" + std::string(to.name) + ".tif");
             const test::PlainPicture result = test::ReadPlainPicture(path);
             std::filesystem::remove(path);
             return result;
         }},
    };
    for (const Correction& correction : kCorrections) {
        for (const Kind& to : kKinds) {
            Open(to);
            Place(to);
            const test::PlainPicture plain = Process();
            correction.make(CurrentFrame());
            const test::PlainPicture expected = Process();
            // If a correction changed nothing, a carrier that loses it would go unnoticed.
            EXPECT_NE(plain.planes, expected.planes) << to.name;
            for (const Kind& from : kKinds) {
                if (from.isPortrait != to.isPortrait) continue;
                for (const Carrier& carrier : carriers) {
                    SCOPED_TRACE(std::string(correction.name) + " from " + from.name + " to " +
                                 to.name + ": " + carrier.name);
                    // Done anew for each carrier, as the one before may have left another picture
                    // open.
                    OpenAndCorrect(from, correction);
                    const test::PlainPicture carried = carrier.carry(to);
                    EXPECT_EQ(carried.width, expected.width);
                    EXPECT_EQ(carried.height, expected.height);
                    EXPECT_TRUE(carried.planes == expected.planes);
                }
            }
        }
    }
}

}  // namespace
}  // namespace qm
