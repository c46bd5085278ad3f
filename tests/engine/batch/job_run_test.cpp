/*
 * Drives jobs from the first entry to the written files, in a home folder of their own. A picture
 * is opened into the session, its frame becomes an entry, PlanJob gives the entries that are to be
 * written their paths, and RunJobEntries writes them and sets their statuses. Where the image
 * itself matters, the expected file comes from WriteFrame or from another run. The rest checks
 * names, moved and changed pictures, saved and unsaved jobs, and the copying of settings between
 * entries. The tests work on globals such as gJob, gCurrentImage and the general settings, so a
 * picture has to be opened before its frame is used.
 */
#include "engine/batch/jobs/job_run.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <functional>
#include <stdexcept>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_groups.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/output_names.h"
#include "engine/batch/save_frames.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/tiff_directory.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/image_error.h"
#include "engine/preview/film_base.h"
#include "engine/raw/develop_engine.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_numbers.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/image_types.h"
#include "engine/session/session_settings.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/units.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/profile_origins.h"
#include "engine/source/raw_development.h"
#include "engine/source/source_list.h"
#include "support/alert_list.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "support/failing_reads.h"
#include "support/raw_fixture.h"
#include "support/second_page.h"
#include "support/session_end.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"

namespace qm {
namespace {

// Prepares the pictures, the folder for the output and the preferences. m_home is destroyed after
// the body of the destructor has run, so the session ends while its files still exist.
class JobRunTest : public testing::Test {
 protected:
    JobRunTest() {
        std::filesystem::create_directory(File("out"));
        // The sizes and levels differ, so a file made of the wrong picture can't equal the
        // expected one.
        Write("first.tif", 200, 100, 60);
        Write("second.tif", 90, 120, 180);
        Write("third.tif", 50, 50, 100);
        SetProgressAborted(false);
        OpenPreferenceFile();
        WritableGeneralSettings().saveFileToFile = 1;
    }
    ~JobRunTest() override {
        // The job is a global and would otherwise be there when the next test begins.
        gJob.reset();
        test::EndSession();
    }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }
    // A ramp, so that tones and places can be told apart.
    void Write(const std::string& name, int width, int height, uint16_t level) {
        test::TestPicture picture(width, height, 3, 8);
        // The three channels of a pixel are equal, and the value rises by one from pixel to pixel.
        // With level 60, pixel 0 is 60, pixel 195 is 255 and pixel 196 begins again at 0.
        for (size_t i = 0; i < picture.samples.size(); ++i)
            picture.samples[i] = static_cast<uint16_t>((level + i / 3) % 256);
        test::WriteTiff(File(name), picture);
    }
    // Another photograph at each time.
    void PutOnCard(const std::string& taken, int orientation = 1, int resolution = 100,
                   SIZE size = {60, 40}) {
        TiffDirectory tags;
        // Orientation 0 leaves the tag out, as programs do that turn the pixels instead.
        if (orientation != 0) tags.SetTagFromInt(kTagOrientation, orientation);
        tags.SetTagFromInt(kTagXResolution, resolution);
        tags.SetTagText(36867, taken);
        tags.SetTagFromRatio(kTagExposureTime, 1, 250);
        // One byte for each pixel, namely the last character of the time: '1' gives 49 and '2'
        // gives 50. The file has the same name at each call, so a second call puts another
        // photograph in the place of the first.
        const std::vector<uint8_t> samples(static_cast<size_t>(size.cx * size.cy),
                                           static_cast<uint8_t>(taken.back()));
        test::WriteTaggedPicture(File("card.tif"), tags, size.cx, size.cy, samples);
    }
    // The source has to be open before the session file of its device can be. A failed ASSERT
    // leaves just this helper, and the test goes on after the call.
    void Open(const std::string& name) {
        ASSERT_TRUE(SourceOpenImage(File(name)));
        ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
        InitSessionSettings({});
        WritableGeneralSettings().saveFileToFile = 1;
        // Without a name of its own, the frame gets the base name of the job and a number.
        CurrentFrame().hasOwnName = 0;
    }
    // The job has the frame with a gradation of its own; the answer is what "Process" writes.
    std::string QueueAndProcess(Job& job, const std::string& name) {
        Open(name);
        // The tones and the scale belong to the entry. If a run took them from the session
        // instead, the file would differ from the one that is written here.
        CurrentFrame().toneBlocks[kRedTone].maximumOutput = 100;
        CurrentFrame().scaleX = CurrentFrame().scaleY = 60;
        CurrentFrame().lockPixelDimension = 0;
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        // The next call writes to the same path, so the content is read at once and returned, not
        // the path.
        const std::string path = File("processed.tif");
        EXPECT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, path).outcome,
                  WriteResult::kWritten);
        return test::ReadUndated(path);
    }
    Job MakeJob() const {
        // "out/" is the folder and "Pict" the beginning of the names, so the first file becomes
        // "Pict0001.tif".
        Job job = MakeNewJob();
        job.output = {File("out/Pict"), OutputType::Tiff, {}};
        job.output.options.zeroPadding = 1;
        return job;
    }

    // value() throws if the job can't be opened, which ends the test here. The search covers all
    // entries, and the returned job holds the paths that it has found.
    static Job OpenAndFind(const std::string& name, const AskForPicture& ask) {
        Job job = OpenJob(name).value();
        EntryChoice entries = ChooseAllEntries(job);
        EXPECT_TRUE(FindMovedPictures(job, entries, ask));
        return job;
    }

    test::DataHome m_home;
};

// Shops put the number of an article at the end.
TEST_F(JobRunTest, KeepsTheEndsOfLongNames) {
    const std::string beginning = std::string(60, 'x');
    Job job = MakeJob();
    // The last two are the same picture twice. Its second file would replace the first one and
    // gets "_1" after the end of the name, where the article's number stays readable.
    for (const char* const end : {"-1.tif", "-2.tif", "-2.tif"}) {
        Write(beginning + end, 20, 20, 60);
        FrameSettings frame;
        NameAfterPicture(frame, {.displayName = beginning + end});
        AddEntry(job, MakeDroppedEntry(frame, File(beginning + end)));
    }
    std::vector<std::string> ends;
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    // Cuts off the folder and the 60 letters, so that just the ends are compared.
    for (const PlannedFile& file : plan)
        ends.push_back(file.path.substr(File("out/").size() + beginning.size()));
    EXPECT_EQ(ends, (std::vector<std::string>{"-1.tif", "-2.tif", "-2_1.tif"}));
    // Entry 2 is planned alone, and yet it must keep clear of the name of entry 1, which isn't
    // part of this plan.
    EXPECT_EQ(PlanJob(job, {2}, Written::kAgain)[0].path, plan[2].path)
        << "it would replace the other's file";
}

TEST_F(JobRunTest, WritesWhatTheSessionWouldWriteAndLeavesItAlone) {
    Open("third.tif");
    Job job = MakeJob();
    const std::string first = QueueAndProcess(job, "first.tif");
    const std::string second = QueueAndProcess(job, "second.tif");
    ASSERT_TRUE(SaveJob(job, "Both"));
    // Adding the entries has changed the session. It is opened anew before its state is noted, so
    // that what differs later comes from the run.
    Open("third.tif");
    const FrameList frames = gFrameList;
    const auto store = ReadWholeFile(gSessionFile.Path());
    const auto preferences = ReadWholeFile(gPreferenceFile.Path());

    auto saved = OpenJob("Both");
    // The job is read back from the disk, so this also shows that saving keeps what the files
    // depend on.
    ASSERT_TRUE(saved);
    const auto plan = PlanJob(*saved, ChooseAllEntries(*saved));
    ASSERT_EQ(plan.size(), 2);
    EXPECT_TRUE(RunJobEntries(*saved, plan));
    EXPECT_TRUE(test::ReadUndated(plan[0].path) == first);
    EXPECT_TRUE(test::ReadUndated(plan[1].path) == second);
    // If both files were equal or empty, the comparisons above would prove nothing.
    EXPECT_FALSE(first.empty() || first == second);
    for (const JobEntry& entry : saved->entries) EXPECT_EQ(entry.Status(), JobStatus::kDone);
    // Two numbers have been used, so the next file would get the third.
    EXPECT_EQ(saved->output.options.counterOffset, 2);

    // The run opens other pictures in turn. Afterwards the open picture, its frames, the session
    // file and the preferences have to be as they were.
    EXPECT_EQ(gCurrentImage.path, File("third.tif"));
    EXPECT_EQ(gFrameList, frames);
    EXPECT_EQ(ReadWholeFile(gSessionFile.Path()), store);
    EXPECT_EQ(ReadWholeFile(gPreferenceFile.Path()), preferences);
    // What is done isn't done again.
    EXPECT_TRUE(PlanJob(*saved, ChooseAllEntries(*saved)).empty());
    EXPECT_EQ(PlanJob(*saved, ChooseAllEntries(*saved), Written::kAgain).size(), 2);
}

// Negatives of 8 bits have their film base in the preferences, which belong to one picture at a
// time.
TEST_F(JobRunTest, TurnsNegativesWithTheFilmBaseThatTheyWereSeenWith) {
    Open("third.tif");
    WritableGeneralSettings().internalNegative = 1;
    Job job = MakeJob();
    std::vector<std::string> seen;
    // Writes the frame as the session shows it and then queues it, so that seen[i] is the expected
    // file of entry i. Entries that are added without this function push their expected file
    // themselves.
    const auto queue = [&] {
        const std::string path = File("processed.tif");
        EXPECT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, path).outcome,
                  WriteResult::kWritten);
        seen.push_back(test::ReadUndated(path));
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    };
    Open("first.tif");
    FrameSettings& frame = CurrentFrame();
    for (const double height : {0.01, 0.02}) {  // a ramp, so these have other tones
        // At 300 pixels per inch these are 30 x 3 and 30 x 6 pixels at the corner of the ramp. The
        // film base is measured from the new place, hence the call after the rectangle is set.
        frame.frameRect = frame.unrotatedRect = {0, 0, 0.1, height};
        MeasureNewFilmBasePairs(frame);
        queue();
    }
    // Now a base that is chosen and not measured, with the frame still at its second place.
    ChooseFilmBase(FilmLevels{1, 200, 1, 210, 1, 220, 1, 230});
    queue();
    // A frame that isn't selected.
    ChooseFilmBase({});
    MeasureNewFilmBasePairs(frame);
    FrameSettings other = frame;
    // It has the place of the first frame, while the session holds the film base of the second.
    // The file must be like seen[0], so its own place has to be measured.
    other.frameRect = other.unrotatedRect = {0, 0, 0.1, 0.01};
    AddEntry(job, MakeEntry(other, JobEntryKind::kFile));
    seen.push_back(seen[0]);
    // Older programs store no film base. That of the entry before isn't the session's.
    ChooseFilmBase({});
    JobEntry older = MakeEntry(frame, JobEntryKind::kFile);
    // Without stored preferences the film is measured when the job runs, which gives the same as
    // for the second frame.
    older.settings.preferences = {};
    AddEntry(job, older);
    seen.push_back(seen[1]);
    // A dropped file has been seen by nobody, whatever was chosen for the open picture.
    ChooseFilmBase(FilmLevels{1, 200, 1, 210, 1, 220, 1, 230});
    AddEntry(job, MakeDroppedEntry(frame, File("first.tif")));
    ChooseFilmBase({});
    seen.push_back(seen[1]);

    const auto plan = PlanJob(job, ChooseAllEntries(job));
    EXPECT_TRUE(RunJobEntries(job, plan));
    // Six entries against six expected files. The order matters, because a film base that was left
    // over from one entry would show in the next.
    for (size_t i = 0; i < plan.size(); ++i)
        EXPECT_TRUE(test::ReadUndated(plan[i].path) == seen[i]) << i;
    EXPECT_FALSE(seen[0] == seen[1] || seen[1] == seen[2]);
}

TEST_F(JobRunTest, DevelopsCameraRawPicturesAsTheyWereWhenTheyWereAdded) {
    test::DngFile dng;
    dng.matrix = {0.6, 0, -0.1, -0.8, 1.5, 0.3, -0.1, 0.2, 0.7};
    dng.sensor = test::SensorSamples(80, 60);
    // A ramp with brighter odd columns: 200 at the corner, 1010 beside it and 2380 at the far end.
    for (int32_t y = 0; y < 60; ++y)
        for (int32_t x = 0; x < 80; ++x)
            dng.sensor.At(y, x) = static_cast<uint16_t>(200 + 10 * (x + y) + x % 2 * 800);
    ASSERT_TRUE(SaveFileAtomically(File("a.dng"), test::MakeDng(dng)));
    Open("third.tif");
    Open("a.dng");
    // An unknown camera would be developed in another way, and the comparisons below would then
    // test something else.
    ASSERT_TRUE(gCurrentImage.isRawCameraKnown);
    Job job = MakeJob();
    const auto queue = [&](double exposure) {
        // The exposure is a setting of the engine, of which there is one. The entry has to take it
        // along, or both files would be written with the second value.
        gRawDevelopEngine.settings.exposure = exposure;
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        EXPECT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, File("processed.tif")).outcome,
                  WriteResult::kWritten);
        return test::ReadUndated(File("processed.tif"));
    };
    const std::string dark = queue(0.5), bright = queue(2);
    EXPECT_FALSE(dark == bright);

    Open("third.tif");
    // Colours of another working space have come since.
    const std::string narrow = File("narrow.icc");
    SaveFileAtomically(narrow, GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    StoreText(WritableGeneralSettings().cmsProfileInternal, narrow);
    LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    // Arrays can't be compared with ==, so the working space is copied into a std::array before
    // the run.
    const auto space = std::to_array(gGeneralSettings.workingSpace);
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    ASSERT_EQ(plan.size(), 2);
    EXPECT_TRUE(RunJobEntries(job, plan));
    // The entries were made with another working space and need it for the same bytes. The run has
    // to put the session's back when it ends.
    EXPECT_EQ(std::to_array(gGeneralSettings.workingSpace), space);
    EXPECT_TRUE(test::ReadUndated(plan[0].path) == dark);
    EXPECT_TRUE(test::ReadUndated(plan[1].path) == bright);
}

TEST_F(JobRunTest, FindsTheLightOfEachCameraRawPictureToWhichItIsCopied) {
    // The neutral colours 0.3 and 0.9 and different blue pixels give the two pictures different
    // light, both as noted by the camera and as found automatically.
    for (const int blue : {300, 900}) {
        test::DngFile dng;
        dng.matrix = {0.6, 0, -0.1, -0.8, 1.5, 0.3, -0.1, 0.2, 0.7};
        dng.neutral = {0.6, 1, blue / 1000.0};
        dng.sensor = test::SensorSamples(80, 60);
        // One photosite in each block of four gets the value for blue, where x and y are odd. The
        // others rise slowly from 800.
        for (int32_t y = 0; y < 60; ++y)
            for (int32_t x = 0; x < 80; ++x)
                dng.sensor.At(y, x) = static_cast<uint16_t>(x % 2 && y % 2 ? blue : 800 + x + y);
        const std::string name = std::to_string(blue) + ".dng";
        ASSERT_TRUE(SaveFileAtomically(File(name), test::MakeDng(dng)));
    }
    RawDevelopSettings& settings = gRawDevelopEngine.settings;
    for (const LightSource light : {kAsShotLight, kAutoLight}) {
        const auto addPicture = [&](const std::string& name) {
            Open(name);
            // The balance is applied to the picture that has just been opened, and MakeEntry then
            // stores the result together with the kind of light.
            light == kAutoLight ? ApplyAutomaticWhiteBalance() : ApplyAsShotWhiteBalance();
            settings.shownLight = light;
            return MakeEntry(CurrentFrame(), JobEntryKind::kFile);
        };
        const JobEntry from = addPicture("300.dng");
        // The settings are a reference to the engine's, so the temperature has to be read before
        // the next picture is opened.
        const double other = settings.colorTemperature;
        JobEntry to = addPicture("900.dng");
        const double own = settings.colorTemperature;
        // Else a temperature that was wrongly copied from the first picture would pass the check
        // below.
        EXPECT_GT(std::abs(other - own), 100);
        EntryGroupChoice choice;
        choice.Set(EntryGroup::kPictureSettings, true);
        CopyEntryGroups(choice, from, to);
        MakeEntryCurrent(to);
        // The kind of light is copied, not its temperature: the entry gets the value that was
        // found for its own picture, within one kelvin.
        EXPECT_NEAR(settings.colorTemperature, own, 1) << light;
        EXPECT_EQ(settings.shownLight, light);
    }
}

TEST_F(JobRunTest, GivesEachKindOfFilmItsOwnInputProfile) {
    Open("first.tif");
    GeneralSettings& settings = WritableGeneralSettings();
    // Both profiles are set each time, and just the flag says which one counts. That shows whether
    // the entry carries the kind of film along with the profile.
    const auto choose = [&](bool isKodachrome) {
        WritableOriginalKind().transparent = true;
        StoreText(settings.cmsProfileScanT, "/film.icc");
        StoreText(settings.cmsProfileKodachrome, "/kodachrome.icc");
        settings.internalKodachrome = isKodachrome;
    };
    for (const bool isKodachrome : {false, true}) {
        choose(isKodachrome);
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
        // The session changes to the other film after the entry was made. MakeEntryCurrent has to
        // bring the entry's film back.
        choose(!isKodachrome);
        // A copy, because settings refers to the preferences themselves, which MakeEntryCurrent
        // changes.
        const GeneralSettings before = settings;
        MakeEntryCurrent(entry);
        EXPECT_EQ(GetColorProfileChoice(settings).transparent,
                  isKodachrome ? "/kodachrome.icc" : "/film.icc");
        EXPECT_EQ(settings.internalKodachrome != 0, isKodachrome);
        // What the entry has changed is taken back again, so the session has its own film
        // afterwards.
        settings = RestoreEntryPreferences(before, settings);
        EXPECT_EQ(settings.internalKodachrome != 0, !isKodachrome);
    }
}

// Nobody is asked, and the profile of a scanner would shift them.
TEST_F(JobRunTest, LeavesPhotographsTheirOwnProfileAfterACalibration) {
    const auto saveProfile = [&](const char* name, StandardSpace space) {
        SaveFileAtomically(File(name), GetStandardProfile(space).GetProfileBytes());
        return File(name);
    };
    const std::string scanner = saveProfile("scanner.icc", StandardSpace::kWideRgb);
    test::TestPicture picture(20, 10, 3, 8);
    // The picture brings its own profile along, while the settings name that of the scanner for
    // input. The kind of the entry decides which one counts.
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    test::WriteTiff(File("first.tif"), picture);
    Open("first.tif");
    GeneralSettings& settings = WritableGeneralSettings();
    StoreText(settings.cmsProfileInternal, saveProfile("working.icc", StandardSpace::kSrgb));
    StoreText(settings.cmsProfileScanR, scanner);
    settings.cmsInputToInternal = kProfileInput;
    SetCurrentImageProfiles(settings);
    // Makes an entry of the open picture and puts it to use. This leaves the entry's profile in
    // gCurrentImage, so the callers set the session's again before they make the next entry of the
    // picture.
    const auto kindIn = [&](JobEntryKind kind) {
        JobEntry entry = MakeEntry(CurrentFrame(), kind);
        MakeEntryCurrent(entry);
        return gCurrentImage.profile.kind;
    };
    EXPECT_EQ(kindIn(JobEntryKind::kDroppedFile), ImageProfileKind::kEmbedded);
    SetCurrentImageProfiles(settings);
    EXPECT_EQ(kindIn(JobEntryKind::kFile), ImageProfileKind::kFile) << "as it was seen";
    // So do finished images of the scanner.
    UseProfileForOrigin(scanner, File("first.tif"));
    EXPECT_EQ(kindIn(JobEntryKind::kDroppedFile), ImageProfileKind::kEmbedded);

    // The person wants the scanner's for all of them.
    SetCurrentImageProfiles(settings);
    JobEntry dropped = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
    EntryGroupChoice colors;
    colors.Set(EntryGroup::kInputColors, true);
    // Copying the input colours from an entry that a person has seen makes the choice a deliberate
    // one. After that the dropped entry takes the scanner's profile too.
    CopyEntryGroups(colors, MakeEntry(CurrentFrame(), JobEntryKind::kFile), dropped);
    MakeEntryCurrent(dropped);
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
}

// As other programs do. It stays so when the entry has been edited.
TEST_F(JobRunTest, TakesDroppedPhotographsWithoutAProfileForSrgb) {
    test::WriteTiff(File("first.tif"), test::TestPicture(20, 10, 3, 8));
    Open("first.tif");
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
    // The second round uses an entry made of what the first has left, as happens when a dropped
    // one is opened and stored again. It is of the kind kFile then, and the profile must still be
    // sRGB.
    for (int i = 0; i < 2; ++i) {
        MakeEntryCurrent(entry);
        EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(),
                  InstallStandardProfile(StandardSpace::kSrgb));
        entry = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    }
}

// Scans of devices that don't name themselves need it, wherever they lie.
TEST_F(JobRunTest, GivesPicturesOfOtherDevicesNoCalibration) {
    const std::string scanner = File("scanner.icc");
    SaveFileAtomically(scanner, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    // Writes first.tif anew with these tags, opens it and tells which kind of profile a dropped
    // entry of it gets. An exposure time marks it as a photograph.
    const auto kindOf = [&](const char* device, const std::string& software,
                            bool isPhotograph = false) {
        TiffDirectory tags;
        if (isPhotograph) tags.SetTagFromRatio(kTagExposureTime, 1, 250);
        tags.SetTagText(kTagModel, device);
        tags.SetTagText(kTagSoftware, software);
        test::WriteTaggedPicture(File("first.tif"), tags, 20, 10);
        Open("first.tif");
        GeneralSettings& settings = WritableGeneralSettings();
        StoreText(settings.cmsProfileInternal, scanner);
        StoreText(settings.cmsProfileScanR, scanner);
        settings.cmsInputToInternal = kProfileInput;
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
        MakeEntryCurrent(entry);
        return gCurrentImage.profile.kind;
    };
    EXPECT_EQ(kindOf("Device", ""), ImageProfileKind::kFile) << "nobody knows whose profile it is";
    EXPECT_EQ(kindOf("Camera", "", true), ImageProfileKind::kNone) << "but it is no camera's";
    // Its answer isn't needed. The call leaves a file of the "Flatbed" behind, from which
    // UseProfileForOrigin then learns to whom the profile belongs.
    kindOf("Flatbed", "");
    UseProfileForOrigin(scanner, File("first.tif"));
    EXPECT_EQ(kindOf("Flatbed", ""), ImageProfileKind::kFile);
    // From here on the owner of the profile is known. A file without a device still gets it, one
    // of another named device doesn't, and neither does a file of the same device that this
    // program has written.
    EXPECT_EQ(kindOf("", ""), ImageProfileKind::kFile);
    EXPECT_EQ(kindOf("Camera", ""), ImageProfileKind::kNone);
    EXPECT_EQ(kindOf("Flatbed", GetVersionString()), ImageProfileKind::kNone) << "finished";
}

// All of them name the scanner.
TEST_F(JobRunTest, WritesFinishedImagesThatNeedNoScannersProfile) {
    test::TestPicture scan(20, 10, 3, 16);
    scan.make = "Maker";
    scan.model = "Flatbed";
    test::WriteTiff(File("first.tif"), scan);
    Open("first.tif");
    const std::string profile = File("scanner.icc");
    // The profile now belongs to the device that first.tif names. The files written below carry on
    // that name, so the name alone can't tell finished images from scans.
    UseProfileForOrigin(profile, File("first.tif"));
    FrameSettings& frame = CurrentFrame();
    frame.bitsPerChannel = 16;
    for (const bool isUnprocessed : {false, true}) {
        // With hdrOutput the file is still like a scan and needs the profile. Without it the
        // colours have been converted, and using the profile again would shift them.
        frame.hdrOutput = isUnprocessed;
        const std::string path = File("written.tif");
        ASSERT_EQ(WriteFrame(frame, OutputType::Tiff, path).problem, "");
        EXPECT_EQ(FindProfileFit(profile, path),
                  isUnprocessed ? ProfileFit::kOwn : ProfileFit::kForeign);
    }
}

TEST_F(JobRunTest, GivesEachFileAPathOfItsOwnAndProtectsPictures) {
    Open("first.tif");
    Job job = MakeJob();
    // The entries get their pictures and names by hand, so that names can clash without pictures
    // of such names.
    const auto add = [&](const std::string& picture, const std::string& name) {
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
        entry.path = File(picture);
        entry.Frame().hasOwnName = 1;
        StoreText(entry.Frame().outputName, name);
        AddEntry(job, entry);
    };
    // The extension is replaced by that of the output, and capitals don't count as a difference.
    // So all three would be "ä.tif", and the later ones get "_1" and "_2".
    add("first.tif", "ä.jpg");
    add("second.tif", "ä.tif");
    add("third.tif", "Ä.tif");
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    EXPECT_EQ(plan[0].path, File("out/ä.tif"));
    EXPECT_EQ(plan[1].path, File("out/ä_1.tif"));
    EXPECT_EQ(plan[2].path, File("out/Ä_2.tif"));
    // The planned names clash neither with each other nor with files on the disk. A file that
    // appears after the plan was made has to be reported before the run.
    EXPECT_TRUE(FindJobProblems(job, plan).replacedFiles.empty());
    SaveFileAtomically(plan[1].path, std::string("a print"));
    EXPECT_EQ(FindJobProblems(job, plan).replacedFiles, std::vector{plan[1].path});
    std::filesystem::remove(plan[1].path);

    // Older versions have stored folders alone.
    job.output.path = File("out");
    EXPECT_EQ(PlanJob(job, {0})[0].path, File("out/ä.tif"));
    job.entries[0].Frame().hasOwnName = 0;
    EXPECT_TRUE(PlanJob(job, {0})[0].path.starts_with(File("out/")));
    job.entries[0].Frame().hasOwnName = 1;

    // The result of one entry would replace the picture of another one.
    job.output.path = File("Pict");
    // With the extension of the output this becomes "second.tif" in the home folder, which is the
    // picture of entry 1.
    StoreText(job.entries[0].Frame().outputName, "second.jpg");
    EXPECT_EQ(PlanJob(job, ChooseAllEntries(job))[0].path, File("second_1.tif"));
}

// The names of the pictures count for nothing then, also those of finished entries.
TEST_F(JobRunTest, GoesOnWithRunningNumbersWhereFramesHaveNames) {
    Job job = MakeJob();
    job.output.options.ignoreFrameNames = 1;
    job.output.options.resetPerBatch = 0;
    // Adds one picture and runs what is left. Finished entries aren't planned again, so the plan
    // holds just the new file.
    const auto addAndRun = [&](const std::string& picture) {
        FrameSettings frame;
        NameAfterPicture(frame, {.displayName = picture});
        AddEntry(job, MakeDroppedEntry(frame, File(picture)));
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        EXPECT_TRUE(RunJobEntries(job, plan));
        return plan.back().path;
    };
    const std::string names[] = {addAndRun("first.tif"), addAndRun("second.tif"),
                                 addAndRun("third.tif")};
    EXPECT_EQ(names[0], File("out/Pict0001.tif"));
    EXPECT_EQ(names[1], File("out/Pict0002.tif"));
    EXPECT_EQ(names[2], File("out/Pict0003.tif"));
    for (const OutputType type : {OutputType::Pdf, OutputType::Dcs}) {
        job.output.type = type;
        const std::string extension = type == OutputType::Pdf ? ".pdf" : ".eps";
        // Three numbers are used up, so the preview shows the fourth. The job without entries
        // begins at 1, which shows that the number belongs to the job.
        EXPECT_EQ(PreviewJobFileName(job), "Pict0004" + extension);
        Job empty = MakeJob();
        empty.output.type = type;
        EXPECT_EQ(PreviewJobFileName(empty), "Pict0001" + extension);
    }
}

// In an album nothing is ever replaced. "4711_3" is another view of the article.
TEST_F(JobRunTest, CountsOnToNoOtherPicturesNameInAnAlbum) {
    Job job = MakeJob();
    // The slash at the end makes this a folder without a base name.
    job.output.path = CreateAlbumsFolder().value() + "Shop/";
    std::filesystem::create_directory(job.output.path);
    for (const char* const name : {"4711_2.tif", "4711_3.tif"}) {
        Write(name, 20, 20, 60);
        FrameSettings frame;
        NameAfterPicture(frame, {.displayName = name});
        AddEntry(job, MakeDroppedEntry(frame, File(name)));
    }
    // The album already has a file of the first name. Counting on from "4711_2" would give
    // "4711_3", which the second entry needs, so a new number is put behind the whole name.
    std::filesystem::copy_file(File("4711_2.tif"), job.output.path + "4711_2.tif");
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    EXPECT_EQ(SplitPath(plan[0].path).name, "4711_2_1");
    EXPECT_EQ(SplitPath(plan[1].path).name, "4711_3");
}

// Each job begins with the same numbers there.
TEST_F(JobRunTest, ReplacesNothingInAnAlbumWhereNamesAreIgnored) {
    const std::string album = CreateAlbumsFolder().value() + "Shop/";
    std::filesystem::create_directory(album);
    // Both jobs begin at 1. The second one finds the file of the first and goes on to "Pict0002"
    // instead of asking whether to replace it.
    for (const char* const name : {"Pict0001", "Pict0002"}) {
        Job job = MakeJob();
        job.output.path = album + "Pict";
        job.output.options.ignoreFrameNames = job.output.options.resetPerBatch = 1;
        FrameSettings frame;
        NameAfterPicture(frame, {.displayName = "first.tif"});
        AddEntry(job, MakeDroppedEntry(frame, File("first.tif")));
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        EXPECT_EQ(SplitPath(plan[0].path).name, name);
        EXPECT_TRUE(RunJobEntries(job, plan));
    }
}

TEST_F(JobRunTest, NamesNoFileAfterThePictureThatWasSavedLast) {
    // A new job at each call, because MakeNewJob reads the stored location when it is called.
    const auto nameFirst = [&] {
        Job job = MakeNewJob();
        AddEntry(job, MakeDroppedEntry(FrameSettings(), File("second.tif")));
        return SplitPath(PlanJob(job, {0})[0].path);
    };
    WriteOutputLocation(File("out/first_bw.tif"));
    // The folder of the last saved picture is taken over, but "first_bw" isn't: the name begins
    // with the base name for batches.
    EXPECT_EQ(nameFirst().folder, File("out/"));
    EXPECT_TRUE(nameFirst().name.starts_with(ReadBatchBaseName())) << nameFirst().name;
    WriteOutputLocation(File("away/first_bw.tif"));
    EXPECT_EQ(nameFirst().folder, File("away/"));
    EXPECT_TRUE(nameFirst().name.starts_with(ReadBatchBaseName())) << nameFirst().name;
    // People may choose any name for the files of their jobs.
    SaveJobOutputSettings({.path = File("out/Holiday")});
    // A location that was stored as that of a job counts with its name, and it goes before the
    // last saved picture.
    EXPECT_TRUE(nameFirst().name.starts_with("Holiday")) << nameFirst().name;
}

TEST_F(JobRunTest, KeepsWhatFollowsAPointInTheNameOfABatch) {
    WriteBatchBaseName("%nWAnna 28.12.2026 %Ix03-0-01");
    // The last point stands before "2026 001". If this were taken for an extension, the year and
    // the number would be lost.
    EXPECT_EQ(PreviewJobFileName(MakeNewJob()), "Anna 28.12.2026 001.tif");
}

TEST_F(JobRunTest, NamesNewJobsAlsoWhereNobodyCanSeeTheOthers) {
    const std::string jobs = CreateJobsFolder().value(), home = File("");
    // Goes up from the jobs folder to the home folder. Those above stay open to everyone, and the
    // jobs folder loses the right to enter it: its names can be listed, but nothing can be learned
    // about the files.
    for (std::string folder = jobs; folder.size() >= home.size();
         folder = SplitPath(RemovePathFileName(folder)).folder)
        chmod(folder.c_str(), folder == jobs ? 0644 : 0755);
    const bool isRoot = geteuid() == 0;  // whom permissions don't bind
    ASSERT_EQ(isRoot ? seteuid(65534) : 0, 0);
    EXPECT_NE(MakeNewJob().name, "");
    // The rights of root have to come back before chmod, because another user may not change this
    // folder.
    ASSERT_EQ(isRoot ? seteuid(0) : 0, 0);
    // Else the folder couldn't be entered when the test is cleared up.
    chmod(jobs.c_str(), 0755);
}

// Few programs read JPEG files with more than 8 bits, and infrared light doesn't pass silver.
TEST_F(JobRunTest, TellsWhatPeopleMayNotExpect) {
    test::TestPicture scan(20, 20, 3, 16);
    // One infrared sample for each of the 20 x 20 pixels. With its 16 bits this file has both
    // things that the notes depend on.
    scan.infrared.resize(20 * 20, 30000);
    test::WriteTiff(File("scan.tif"), scan);
    Open("first.tif");
    for (const bool isScan : {false, true}) {
        Job job = MakeJob();
        // Both entries get the same settings, so the notes have to look at the picture: first.tif
        // has 8 bits and no infrared channel, whatever the frame asks for.
        FrameSettings frame = CurrentFrame();
        frame.bitsPerChannel = 16;  // of a setting, perhaps
        frame.dustMode = 4;         // automatic, by the infrared channel
        AddEntry(job, MakeDroppedEntry(frame, File(isScan ? "scan.tif" : "first.tif")));
        // Plans anew at each call, since the type of the file depends on settings that are changed
        // between the calls.
        const auto notes = [&] { return FindJobNotes(job, PlanJob(job, ChooseAllEntries(job))); };
        EXPECT_EQ(notes(), OutputNotes());
        job.output.type = OutputType::Jpeg;
        EXPECT_EQ(notes(), OutputNotes{.hasDeepJpegs = isScan});
        job.output.type = OutputType::Tiff;
        job.entries[0].settings.extras.isNegative = 1;
        EXPECT_EQ(notes(), OutputNotes{.cleansNegatives = isScan});
        // It goes into the file, and nothing is cleaned by it.
        job.entries[0].Frame().hdrOutput = job.entries[0].Frame().hdrInfrared = 1;
        job.output.type = OutputType::Jpeg;
        EXPECT_EQ(notes(), OutputNotes());
        // The plan takes TIFF although the job asks for JPEG. So there is no JPEG left to warn
        // about, which is why the notes are empty.
        EXPECT_EQ(PlanJob(job, {0})[0].type, OutputType::Tiff) << "no other file holds the channel";
    }
}

// Nobody has seen that a letter has more.
TEST_F(JobRunTest, MakesNoFileOfTheFirstPageAlone) {
    test::AddSecondPage(File("first.tif"));
    Open("first.tif");
    Job job = MakeJob();
    // The two entries differ in their kind alone. The dropped one must fail, because more pictures
    // would be lost without notice.
    AddEntry(job, MakeDroppedEntry(CurrentFrame(), File("first.tif")));
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    std::string problems;
    RunJobEntries(job, PlanJob(job, {0, 1}),
                  {.failed = [&](const std::string& problem) { problems += problem; }});
    EXPECT_EQ(job.entries[0].Status(), JobStatus::kFailed);
    EXPECT_NE(problems.find("several pictures"), std::string::npos) << problems;
    EXPECT_EQ(job.entries[1].Status(), JobStatus::kDone) << "a person has framed it";
}

TEST_F(JobRunTest, NamesAFolderThatIsGoneBeforeItRuns) {
    Open("first.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    // No missing folder is reported as an empty string. The plan is made again after the folder
    // has gone, as it would be just before a run.
    EXPECT_EQ(FindJobProblems(job, PlanJob(job, {0})).missingFolder, "");
    std::filesystem::remove(File("out"));
    EXPECT_EQ(FindJobProblems(job, PlanJob(job, {0})).missingFolder, File("out"));
}

// A person who gives up in the middle loses neither what was found nor an entry.
TEST_F(JobRunTest, KeepsWhatWasFoundWhenTheSearchIsStopped) {
    Open("first.tif");
    Job job = MakeJob();
    const std::vector<std::string> names{"first.tif", "second.tif", "third.tif", "fourth.tif"};
    for (const std::string& name : names) {
        AddEntry(job, MakeDroppedEntry(CurrentFrame(), File(name)));
        // Removing "fourth.tif", which was never written, does nothing and raises no error.
        std::filesystem::remove(File(name));
    }
    Write("moved.tif", 50, 50, 100);
    // Adding entries counts as a change too. Cleared here, the flag shows what the search has
    // done.
    job.isModified = false;
    EntryChoice chosen{1, 2, 3};
    // Entry 1 is dropped, entry 2 gets a new path, and the empty answer for entry 3 stops the
    // search. The dropped one moves the others up by one, so the found picture is now entry 1, and
    // just this one stays chosen.
    EXPECT_FALSE(FindMovedPictures(job, chosen, [&](const std::string& path) -> MissingPicture {
        if (path == File("second.tif")) return {MissingPicture::kDrop, {}};
        if (path == File("third.tif")) return {MissingPicture::kChange, File("moved.tif")};
        return {};
    }));
    EXPECT_TRUE(job.isModified);
    EXPECT_EQ(chosen, EntryChoice{1});
    ASSERT_EQ(job.entries.size(), 3);
    EXPECT_EQ(job.entries[0].path, File("first.tif")) << "it isn't to be written";
    EXPECT_EQ(job.entries[1].path, File("moved.tif"));
    EXPECT_EQ(job.entries[2].path, File("fourth.tif"));
}

// A scan of the same name lies in their places now, and tomorrow they may be there again.
TEST_F(JobRunTest, DeletesOnlyEntriesWithoutAnyPictureTogether) {
    Open("first.tif");
    Job job = MakeJob();
    for (const char* const name : {"first.tif", "second.tif", "third.tif"})
        AddEntry(job, MakeDroppedEntry(CurrentFrame(), File(name)));
    for (const char* const name : {"first.tif", "third.tif"}) std::filesystem::remove(File(name));
    Write("second.tif", 90, 120, 60);
    // The chosen entries are 0, 1 and 2: the first and the third have no file, and the second has
    // another one of its name.
    EntryChoice chosen = ChooseAllEntries(job);
    const auto ask = [&](const std::string& path) -> MissingPicture {
        // kDropAll for the first missing picture also settles the third, so nobody may be asked
        // about that one.
        EXPECT_NE(path, File("third.tif"));
        return {path == File("first.tif") ? MissingPicture::kDropAll : MissingPicture::kStop, {}};
    };
    // The last argument names pictures that exist and still have to be asked about. kDropAll must
    // not delete such an entry, so it gets a question of its own, and kStop leaves it in the job.
    EXPECT_FALSE(FindMovedPictures(job, chosen, ask, {File("second.tif")}));
    EXPECT_EQ(chosen, EntryChoice());
    ASSERT_EQ(job.entries.size(), 1);
    EXPECT_EQ(job.entries[0].path, File("second.tif"));
}

TEST_F(JobRunTest, KeepsTheOpenPictureThatAnEntryIsMadeFrom) {
    Open("first.tif");
    Job job = MakeJob();
    JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kOpenPicture);
    entry.Frame().hasOwnName = 1;
    StoreText(entry.Frame().outputName, "first.tif");
    AddEntry(job, entry);
    job.output.path = File("Pict");
    // The output would be "first.tif" in the home folder, and this is the open picture itself.
    EXPECT_EQ(PlanJob(job, {0})[0].path, File("first_1.tif"));
    // The same file by another way.
    std::filesystem::create_directory_symlink(m_home.Folder().Path(), File("link"));
    job.output.path = File("link/Pict");
    // "link/first.tif" looks like another path but is the same file. The check before the run has
    // to see through the link.
    EXPECT_TRUE(FindJobProblems(job, PlanJob(job, {0})).replacesSource);
}

// People go on with a picture after they have put a frame of it into a job.
TEST_F(JobRunTest, KeepsRetouchingThatOnlyAJobNeeds) {
    Open("first.tif");
    const auto addCloning = [] {
        // Each call stores a new record, and the frame refers to the newest one. The returned
        // numbers tell later which of them are left.
        EXPECT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = CurrentFrame().frameRect}));
        return CurrentFrame().cloningRecordId;
    };
    // Takes away the references of the frame and of the snapshots, and then removes what nothing
    // refers to. What stays after this is needed by a job.
    const auto forgetAll = [] {
        ForgetCloning(CurrentFrame());
        ForgetFrameSnapshots();
        RemoveUnusedFrameRecords();
    };
    Job job = MakeJob();
    const int32_t saved = addCloning();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    ASSERT_TRUE(SaveJob(job, "Saved"));
    const int32_t open = addCloning();
    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    const int32_t unused = addCloning();
    // The first record is held by the saved job, the second by the open one and the third by
    // nobody.
    forgetAll();
    EXPECT_TRUE(ViewResource(gSessionFile, kCloningType, saved));
    EXPECT_TRUE(ViewResource(gSessionFile, kCloningType, open));
    EXPECT_FALSE(ViewResource(gSessionFile, kCloningType, unused));
    gJob.reset();
    // What a job that can't be read needs, nobody knows.
    const std::string file = *CreateJobsFolder() + "Saved/Saved.qmj";
    // One byte less is enough to make the job unreadable. Nothing can be known about its records
    // then, so none may be removed, until the job is deleted.
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
    forgetAll();
    EXPECT_TRUE(ViewResource(gSessionFile, kCloningType, saved));
    DeleteJob("Saved");
    forgetAll();
    EXPECT_EQ(CountResources(gSessionFile, kCloningType), 0);
}

TEST_F(JobRunTest, GivesWhatHasFailedNoNameOfAFinishedFile) {
    Open("first.tif");
    Job job = MakeNewJob();
    job.output.path = File("film");
    for (const char* const picture : {"first.tif", "second.tif"}) {
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
        entry.path = File(picture);
        entry.Frame().hasOwnName = 0;
        AddEntry(job, entry);
    }
    // The second picture goes before the plan is made, so its entry gets a name and then fails.
    std::filesystem::remove(File("second.tif"));
    const auto first = PlanJob(job, ChooseAllEntries(job));
    EXPECT_TRUE(RunJobEntries(job, first, {}));
    // The name has to be the same whether the failed entry is planned alone or with the finished
    // one, and it must not be that of the finished file.
    for (const EntryChoice& chosen : {ChooseAllEntries(job), EntryChoice{1}}) {
        const auto second = PlanJob(job, chosen);
        ASSERT_EQ(second.size(), 1u);
        EXPECT_EQ(second[0].path, first[1].path);
    }
}

TEST_F(JobRunTest, GoesOnAfterFailuresAndStopsWhenAsked) {
    Open("first.tif");
    Job job = MakeJob();
    for (const char* const picture : {"first.tif", "second.tif", "third.tif"}) {
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
        entry.path = File(picture);
        AddEntry(job, entry);
    }
    std::filesystem::remove(File("second.tif"));
    auto plan = PlanJob(job, ChooseAllEntries(job));
    std::vector<std::string> problems;
    const auto fail = [&](const std::string& problem) { problems.push_back(problem); };
    EXPECT_TRUE(RunJobEntries(job, plan, {.failed = fail}));
    // The failure is reported once, with the path, and the third entry is still written.
    EXPECT_EQ(problems, std::vector{"The image file can't be found.\n" + File("second.tif")});
    EXPECT_EQ(job.entries[0].Status(), JobStatus::kDone);
    EXPECT_EQ(job.entries[1].Status(), JobStatus::kFailed);
    EXPECT_EQ(job.entries[2].Status(), JobStatus::kDone);
    // The failed entry has used a number as well, or its later file would take the name of the
    // third.
    EXPECT_EQ(job.output.options.counterOffset, 3);
    plan = PlanJob(job, ChooseAllEntries(job));
    ASSERT_EQ(plan.size(), 1u);
    EXPECT_EQ(plan[0].entry, 1u);

    // Failed ones at the end get their numbers when they are written later.
    std::filesystem::rename(File("third.tif"), File("away.tif"));
    // Both pictures are missing now. The counter stays at 3, because nothing was written with a
    // higher number.
    RunJobEntries(job, PlanJob(job, {1, 2}, Written::kAgain));
    EXPECT_EQ(job.output.options.counterOffset, 3);
    std::filesystem::rename(File("away.tif"), File("third.tif"));

    // Large enough that the person is asked while it is written.
    Write("first.tif", 2000, 1500, 60);
    FrameSettings& frame = job.entries[0].Frame();
    // 2000 x 1500 pixels at 300 per inch. The frame was made for the small picture and would cover
    // just a corner of the new one.
    frame.frameRect = frame.unrotatedRect = frame.rotationBaseRect = {0, 0, 2000 / 300.0, 5};
    job.entries[0].settings.preferences.picture = {};  // placed on the new one
    // The content has changed since the entry was made, and without this step the entry would fail
    // as another picture.
    TakeChangedPictures({File("first.tif")}, job);
    plan = PlanJob(job, {0, 2}, Written::kAgain);
    for (const PlannedFile& file : plan) std::filesystem::remove(file.path);
    test::Canceller canceller(2);
    EXPECT_FALSE(RunJobEntries(job, plan));
    EXPECT_EQ(job.entries[0].Status(), JobStatus::kWaiting);
    // A stopped entry leaves no half-written file behind and waits for the next run.
    EXPECT_FALSE(GetFileStatus(plan[0].path));
    EXPECT_EQ(gCurrentImage.path, File("first.tif"));
}

TEST_F(JobRunTest, ReplacesNoFileThatNobodyWasAskedAbout) {
    Open("first.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    const auto run = [&](const std::vector<PlannedFile>& plan) {
        RunJobEntries(job, plan);
        return job.entries[0].Status();
    };
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    // The file comes after the plan, so the plan doesn't know of it. The entry must fail and leave
    // the 18 bytes of the text as they are.
    ASSERT_TRUE(SaveFileAtomically(plan[0].path, "of another program"));
    EXPECT_EQ(run(plan), JobStatus::kFailed);
    EXPECT_EQ(std::filesystem::file_size(plan[0].path), 18u);
    job.output.options.counterOffset = 0;
    // With the counter at 0 the new plan gets the same name. This time the file was there when the
    // plan was made, where a person could be asked, and so it is replaced.
    EXPECT_EQ(run(PlanJob(job, ChooseAllEntries(job), Written::kAgain)), JobStatus::kDone);
    EXPECT_GT(std::filesystem::file_size(plan[0].path), 18u);
}

TEST_F(JobRunTest, LeavesAnEntryWaitingThatIsStoppedWhileItsPictureIsDecoded) {
    test::DngFile dng;
    dng.sensor = test::SensorSamples(400, 300);
    ASSERT_TRUE(SaveFileAtomically(File("a.dng"), test::MakeDng(dng)));
    Open("first.tif");
    Job job = MakeJob();
    JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kDroppedFile);
    entry.path = File("a.dng");
    AddEntry(job, entry);
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    // The run is stopped one poll later in each round until it gets to its end. So each point at
    // which it can be stopped is tried, also those while the picture is decoded.
    for (int polls = 1;; ++polls) {
        const test::Canceller stop(polls);
        if (RunJobEntries(job, plan)) break;
        ASSERT_EQ(job.entries[0].Status(), JobStatus::kWaiting) << polls;
        // Nothing has been written, so no number may be used up.
        ASSERT_EQ(job.output.options.counterOffset, 0);
    }
    EXPECT_EQ(job.entries[0].Status(), JobStatus::kDone);
}

TEST_F(JobRunTest, GoesOnWhenThereIsNoMemoryForAPicture) {
    class NoMemory : public test::Canceller {
        bool PollCancel() override {
            // Throws in the middle of the work on the first entry, as a failed allocation would.
            // The later polls let the second entry finish.
            if (++polls == 1) throw std::length_error("too large");
            return false;
        }
    };
    // A small picture could be done before the progress is polled at all.
    Write("first.tif", 2000, 1500, 60);
    Open("first.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    const NoMemory sink;
    EXPECT_TRUE(RunJobEntries(job, PlanJob(job, ChooseAllEntries(job))));
    EXPECT_EQ(job.entries[0].Status(), JobStatus::kFailed);
    EXPECT_EQ(job.entries[1].Status(), JobStatus::kDone);
    // The progress display must be closed again although an exception has ended the first entry.
    EXPECT_FALSE(sink.isOpen);
}

TEST_F(JobRunTest, FindsMovedPicturesAndKeepsNamesInsideItsFolder) {
    Open("first.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile)).path = File("second.tif");
    for (const char* const name :
         {"", ".", "..", "../Both", "a/b", "a name of more than 32 bytes here"})
        EXPECT_FALSE(SaveJob(job, name)) << name;
    ASSERT_TRUE(SaveJob(job, "Moved"));
    // The refused names have left nothing behind in the folder either.
    EXPECT_EQ(ScanJobsFolder(), std::vector<std::string>{"Moved"});

    std::filesystem::create_directory(File("new"));
    for (const char* const name : {"first.tif", "second.tif"})
        std::filesystem::rename(File(name), File(std::string("new/") + name));
    int questions = 0;
    const Job found = OpenAndFind("Moved", [&](const std::string& path) {
        ++questions;
        EXPECT_EQ(path, File("first.tif"));
        // The answer for the first picture holds for the others of its folder: "second.tif" is
        // looked for in "new/" without another question.
        return MissingPicture{MissingPicture::kChangeAll, File("new/first.tif")};
    });
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(found.entries[1].path, File("new/second.tif"));
    EXPECT_TRUE(found.isModified);
    EXPECT_TRUE(DeleteJob("Moved"));
    EXPECT_TRUE(ScanJobsFolder().empty());
}

// Its work would go to a picture that only has the same name.
TEST_F(JobRunTest, TakesNoOtherPhotographForAMissingOne) {
    PutOnCard("2026:12:28 12:00:02");
    // The photograph with the later time gets another name, and the one that the entry is made of
    // then lies at "card.tif".
    std::filesystem::rename(File("card.tif"), File("other.tif"));
    PutOnCard("2026:12:27 08:00:01");
    Open("card.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    std::filesystem::rename(File("card.tif"), File("moved.tif"));
    // Taken from the back: the wrong photograph is offered first and refused with a message, and
    // the second question gets the right one.
    std::vector<std::string> answers{File("moved.tif"), File("other.tif")};
    EntryChoice chosen{0};
    const test::AlertList alerts;
    ASSERT_TRUE(FindMovedPictures(job, chosen, [&](const std::string&) {
        const MissingPicture answer{MissingPicture::kChange, answers.back()};
        answers.pop_back();
        return answer;
    }));
    EXPECT_EQ(job.entries[0].path, File("moved.tif"));
    ASSERT_EQ(alerts.texts.size(), 1);
    EXPECT_TRUE(alerts.texts[0].ends_with("other.tif")) << alerts.texts[0];
}

TEST_F(JobRunTest, ListsTheSavedOnesAsOtherNames) {
    Job job = MakeJob();
    for (const char* const name : {"ślub", "ŚWIĘTA", "Las"}) ASSERT_TRUE(SaveJob(job, name));
    // Capitals don't count, and the letters after them decide: "l" stands before "w". By their
    // bytes "ŚWIĘTA" would come before "ślub".
    EXPECT_EQ(ScanJobsFolder(), (std::vector<std::string>{"Las", "ślub", "ŚWIĘTA"}));
}

TEST_F(JobRunTest, AsksOnceForAScanThatHasGotAnotherName) {
    Open("first.tif");
    Job job = MakeJob();
    // Three frames of one scan. The answer for the first has to hold for the others, or the person
    // would be asked three times.
    for (int i = 0; i < 3; ++i) AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    ASSERT_TRUE(SaveJob(job, "Strip"));
    std::filesystem::rename(File("first.tif"), File("Film 3.tif"));
    int questions = 0;
    const Job found = OpenAndFind("Strip", [&](const std::string&) {
        ++questions;
        return MissingPicture{MissingPicture::kChange, File("Film 3.tif")};
    });
    EXPECT_EQ(questions, 1);
    for (const JobEntry& entry : found.entries) EXPECT_EQ(entry.path, File("Film 3.tif"));
}

TEST_F(JobRunTest, KeepsAJobWithUnsavedChangesForTheRunAfterACrash) {
    Open("first.tif");
    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    KeepUnsavedJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    KeepUnsavedJob();
    // The kept copy is no job of the person's, so the list of jobs must not show it.
    EXPECT_TRUE(ScanJobsFolder().empty());

    // Just the memory is lost, and KeepUnsavedJob isn't called, since a crashed program couldn't
    // do so either.
    gJob.reset();  // as after a crash
    gJob = FindUnsavedJob();
    ASSERT_TRUE(gJob);
    EXPECT_EQ(gJob->entries.size(), 2);
    EXPECT_EQ(gJob->output, MakeJob().output);
    // A job that was found again still has to be saved by the person.
    EXPECT_TRUE(gJob->isModified);

    ASSERT_TRUE(SaveJob(*gJob, "Saved"));
    // Without unsaved changes the kept copy is removed. Else an old state would be offered after
    // the next crash.
    KeepUnsavedJob();
    EXPECT_FALSE(FindUnsavedJob());
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    KeepUnsavedJob();
    EXPECT_TRUE(FindUnsavedJob());
    gJob.reset();  // the person doesn't want the changes
    KeepUnsavedJob();
    EXPECT_FALSE(FindUnsavedJob());
}

// The disk may answer again a moment later, when the next job has unsaved changes.
TEST_F(JobRunTest, KeepsWhatACrashHasLeftAlsoWhenItCannotBeRead) {
    Open("first.tif");
    Job former = MakeJob();
    AddEntry(former, MakeEntry(CurrentFrame(), JobEntryKind::kFile)).path = File("second.tif");
    const std::string unsaved = ".unsaved";
    // Saved under the name that FindUnsavedJob looks for, as if a crash had left it.
    ASSERT_TRUE(SaveJob(former, unsaved));
    const std::string file = FindJobFile(unsaved);
    std::filesystem::rename(file, File("aside"));
    // A link to itself can't be opened, and yet the name is there. So the file is unreadable and
    // not missing, which is the difference that counts here.
    std::filesystem::create_symlink(file, file);  // leads nowhere else
    EXPECT_FALSE(FindUnsavedJob());
    std::filesystem::rename(File("aside"), file);
    gJob = MakeJob();
    for (int i = 0; i < 2; ++i) {
        AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        // The next unsaved job needs the same name. The former one has to be moved among the saved
        // jobs first, and the second round must not move anything more.
        KeepUnsavedJob();
    }
    const std::vector<std::string> saved = ScanJobsFolder();
    ASSERT_EQ(saved.size(), 1);
    EXPECT_EQ(OpenJob(saved.front())->entries.front().path, File("second.tif"));
    EXPECT_EQ(FindUnsavedJob()->entries.size(), 2);
    gJob.reset();
    KeepUnsavedJob();
    // The removal of the unsaved job must not touch the one that was rescued.
    EXPECT_EQ(ScanJobsFolder(), saved);
}

// Who starts a long job again after a crash goes on where it was.
TEST_F(JobRunTest, KeepsWhatARunHasWritten) {
    Open("first.tif");
    gJob = MakeJob();
    for (int i = 0; i < 3; ++i) AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    // The copy is made when the second entry is reported as done, while the third still waits.
    // This is the state that a crash during the third would leave.
    const auto crashAfterTwo = [&](size_t entry) {
        if (entry == 1 && gJob->entries[1].Status() == JobStatus::kDone) KeepUnsavedJob();
    };
    RunJobEntries(*gJob, PlanJob(*gJob, ChooseAllEntries(*gJob)), {.changed = crashAfterTwo});
    const auto found = FindUnsavedJob();
    ASSERT_TRUE(found);
    // Two are done, so the run after the crash has one entry to write.
    EXPECT_EQ(PlanJob(*found, ChooseAllEntries(*found)).size(), 1);
    gJob.reset();
    KeepUnsavedJob();
}

TEST_F(JobRunTest, FindsTheRetouchingOfMovedPictures) {
    Open("first.tif");
    // The frame refers to a record in the session's file. The entry needs this record when it
    // runs, or it can't be written.
    ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = CurrentFrame().frameRect}));
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    ASSERT_TRUE(SaveJob(job, "Moved"));
    Open("second.tif");
    // A copy says nothing of where it comes from; the person does.
    std::filesystem::create_directory(File("new"));
    std::filesystem::copy_file(File("first.tif"), File("new/first.tif"));
    // The copy is another file under another path, so nothing on the disk connects it with the
    // record. The answer below does.
    std::filesystem::remove(File("first.tif"));
    Job found = OpenAndFind("Moved", [&](const std::string&) {
        return MissingPicture{MissingPicture::kChange, File("new/first.tif")};
    });
    EXPECT_TRUE(RunJobEntries(found, PlanJob(found, ChooseAllEntries(found))));
    EXPECT_EQ(found.entries[0].Status(), JobStatus::kDone);
}

// The person has gone on with the scan, and its own frames don't need the retouching any more.
TEST_F(JobRunTest, KeepsTheRetouchingOfArchivedScansWhoseNamesOthersGet) {
    Open("first.tif");
    ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = CurrentFrame().frameRect}));
    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    Open("second.tif");
    std::filesystem::rename(File("first.tif"), File("archived.tif"));
    Write("first.tif", 200, 100, 90);
    EntryChoice entries{0};
    const auto ask = [&](const std::string&) {
        return MissingPicture{MissingPicture::kChange, File("archived.tif")};
    };
    // "first.tif" exists, so it wouldn't be missed. Naming it in the last argument has the person
    // asked all the same.
    ASSERT_TRUE(FindMovedPictures(*gJob, entries, ask, {File("first.tif")}));
    // Opening the new scan of the old name must not remove the record, which is still needed under
    // the name of the archived one.
    for (const char* const name : {"first.tif", "second.tif"}) Open(name);
    RunJobEntries(*gJob, PlanJob(*gJob, entries));
    EXPECT_EQ(gJob->entries[0].Status(), JobStatus::kDone);
}

// Scans don't say when they were made, so nothing but the name tells them apart.
TEST_F(JobRunTest, FollowsPicturesWhoseNamesOthersGet) {
    Write("1.tif", 200, 100, 60);
    Write("2.tif", 200, 100, 160);
    Open("1.tif");
    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    ASSERT_TRUE(SaveJob(*gJob, "Numbered"));
    std::filesystem::rename(File("2.tif"), File("3.tif"));
    std::filesystem::rename(File("1.tif"), File("2.tif"));
    std::filesystem::copy_file(File("3.tif"), File("1.tif"));
    // Both renamings count as one step. Done one after the other in the opposite order, "1.tif"
    // would become "2.tif" and then "3.tif", which is the other scan.
    FollowRenamedFiles({{File("2.tif"), File("3.tif")}, {File("1.tif"), File("2.tif")}});
    EXPECT_EQ(gJob->entries[0].path, File("2.tif"));
    // The saved job has been rewritten as well. The open one has to know this, or it would take
    // the file for a newer one of somebody else.
    EXPECT_FALSE(HasNewerFile(*gJob)) << "the program has written it itself";
    const auto saved = OpenJob("Numbered");
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->entries[0].path, File("2.tif"));

    std::filesystem::create_directory(File("year"));
    std::filesystem::rename(File("2.tif"), File("year/2.tif"));
    std::filesystem::rename(File("year"), File("2026"));
    FollowRenamedFiles({{File("2.tif"), File("year/2.tif")}});
    // A renamed folder changes the beginnings of the paths inside it.
    FollowRenamedFiles({{File("year"), File("2026")}});
    EXPECT_EQ(gJob->entries[0].path, File("2026/2.tif"));
}

// Such as an album that gets another name.
TEST_F(JobRunTest, WritesWhereItsFolderIsNow) {
    gJob = MakeJob();
    gJob->output.path = File("out/print.tif");
    // The folder is noted in three places: the open job, the saved one and the settings for new
    // jobs. Each has to follow.
    ASSERT_TRUE(SaveJob(*gJob, "Prints"));
    ASSERT_TRUE(SaveJobOutputSettings(gJob->output));
    std::filesystem::rename(File("out"), File("wall"));
    FollowRenamedFiles({{File("out"), File("wall")}});
    EXPECT_EQ(gJob->output.path, File("wall/print.tif"));
    const auto saved = OpenJob("Prints");
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->output.path, File("wall/print.tif"));
    EXPECT_EQ(LoadJobOutputSettings().path, File("wall/print.tif"));
}

// Prints get titles, and the gap of a deleted one is closed.
TEST_F(JobRunTest, KeepsFinishedFilesThatGetOtherNames) {
    using Names = std::vector<std::pair<std::string, std::string>>;
    std::string extension;
    const auto file = [&](const std::string& name) { return File("out/" + name + extension); };
    const auto rename = [&](const Names& names) {
        std::vector<RenamedFile> files;
        for (const auto& [from, to] : names) {
            // All files first get a name with ".part" and then their last one. So two files can
            // swap their names without one replacing the other.
            std::filesystem::rename(file(from), file(to) + ".part");
            files.push_back({file(from), file(to)});
        }
        for (const auto& [from, to] : names) std::filesystem::rename(file(to) + ".part", file(to));
        FollowRenamedFiles(files);
    };
    const auto expect = [](const std::vector<std::string>& files) {
        // The open job and the saved one have to agree after each step.
        for (const Job& job : {*gJob, OpenJob("Prints").value()}) {
            for (size_t i = 0; i < files.size(); ++i) {
                EXPECT_EQ(job.entries[i].file, files[i]) << i;
                // An ending "_1" in these lists stands for an entry whose finished file is gone
                // while its name belongs to another one. It gets a new name and has to be written
                // again.
                const bool isNew = files[i].ends_with("_1");
                EXPECT_EQ(job.entries[i].Status(), isNew ? JobStatus::kWaiting : JobStatus::kDone);
            }
            const auto plan = PlanJob(job, ChooseAllEntries(job));
            // A plan must not be about to replace any of the finished files.
            EXPECT_TRUE(FindJobProblems(job, plan).replacedFiles.empty());
        }
    };
    Open("first.tif");
    std::filesystem::create_directory_symlink(File("out"), File("link"));
    for (const OutputType type : {OutputType::Tiff, OutputType::Epsf}) {
        extension = type == OutputType::Tiff ? ".tif" : ".eps";
        SCOPED_TRACE(extension);
        gJob = MakeJob();
        // The job writes through the link, while the renamed files are named by the folder itself.
        // They have to be recognized as the same.
        gJob->output.path = File("link/Pict");
        gJob->output.type = type;
        for (int number = 1; number <= 4; ++number) {
            JobEntry& entry = AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
            entry.settings.status = JobStatus::kDone;
            entry.settings.fileNumber = static_cast<uint16_t>(number + 1);
            SaveFileAtomically(file("Pict000" + std::to_string(number)), std::string("a print"));
        }
        // An earlier version has saved it.
        ASSERT_TRUE(SaveJob(*gJob, "Prints"));
        // The saved job holds numbers and no names of files. The names are worked out from the
        // numbers: 2 stands for "Pict0001", and 5 for "Pict0004".
        NoteFileNames(*gJob);

        rename({{"Pict0003", "Wedding"}});
        expect({"Pict0001", "Pict0002", "Wedding", "Pict0004"});
        // The second print is deleted and the later ones move up. Entry 2 now holds "Pict0002",
        // and entry 1 mustn't take that file for its own.
        std::filesystem::remove(file("Pict0002"));
        rename({{"Wedding", "Pict0002"}, {"Pict0004", "Pict0003"}});
        expect({"Pict0001", "Pict0002_1", "Pict0002", "Pict0003"});
        // A swap: each entry follows its own file, and none is written again.
        rename({{"Pict0002", "Pict0003"}, {"Pict0003", "Pict0002"}});
        expect({"Pict0001", "Pict0002_1", "Pict0003", "Pict0002"});
        // One of another job, or that somebody has retouched.
        std::filesystem::rename(file("Pict0001"), file("Box"));
        rename({{"Box", "Pict0001"}});
        expect({"Pict0001_1", "Pict0002_1", "Pict0003", "Pict0002"});
    }
}

// Two children whose names were confused: each finished portrait must show the one that it names.
TEST_F(JobRunTest, NamesFilesAfterTheirPicturesAlsoWhenTheseSwapTheirNames) {
    const auto rename = [&](const char* from, const char* to) {
        std::filesystem::rename(File(from), File(to));
        FollowRenamedFiles({{File(from), File(to)}});
    };
    for (const char* const name : {"first", "second"}) {
        Open(std::string(name) + ".tif");
        if (!gJob) gJob = MakeJob();
        NameAfterPicture(CurrentFrame(), gFrameSource);
        AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    }
    // A third entry, of second.tif, with a name that a person has typed.
    StoreText(AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile)).Frame().outputName,
              "Typed");
    for (JobEntry& entry : gJob->entries) entry.settings.status = JobStatus::kDone;
    ASSERT_TRUE(SaveJob(*gJob, "Class"));
    // A swap needs a third name, and each step is reported by itself. The entries have to come out
    // right after all three.
    rename("first.tif", "x.tif");
    rename("second.tif", "first.tif");
    rename("x.tif", "second.tif");
    const auto saved = OpenJob("Class");
    ASSERT_TRUE(saved);
    for (const Job& job : {*gJob, *saved}) {
        EXPECT_EQ(job.entries[0].path, File("second.tif"));
        EXPECT_EQ(job.entries[0].OwnName(), "second");
        EXPECT_EQ(job.entries[1].OwnName(), "first");
        // The file "second" shows the second picture, which is now called "first", so both have to
        // be written again.
        EXPECT_EQ(job.entries[1].Status(), JobStatus::kWaiting) << "its file shows the other one";
        EXPECT_EQ(job.entries[2].OwnName(), "Typed");
        // The typed name doesn't come from the picture, so its file stays right although the
        // picture is called something else now.
        EXPECT_EQ(job.entries[2].Status(), JobStatus::kDone);
    }
}

TEST_F(JobRunTest, WritesPicturesAsTheLightTableHasTurnedThem) {
    const OrientationChoice clockwise{.rotation = 1}, mirrored{.mirrorH = true};
    // Takes a copy of the job, so its entries are still waiting or done in the original as they
    // were. The size of the plan shows that just one entry waits.
    const auto write = [](Job job) {
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        EXPECT_EQ(plan.size(), 1) << "the others are as they were written";
        EXPECT_TRUE(RunJobEntries(job, plan));
        return test::ReadUndated(plan[0].path);
    };
    Open("third.tif");
    FrameSettings& frame = CurrentFrame();
    // The middle half of the width. A frame that isn't square shows whether its place is turned
    // together with the picture.
    frame.frameRect.x += frame.frameRect.width / 4;
    frame.frameRect.width /= 2;
    frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
    Job job = MakeJob();
    SetEntryOrientation(AddEntry(job, MakeEntry(frame, JobEntryKind::kFile)), clockwise);
    // The expected file: the same frame, turned in the job and not by the light table.
    const std::string turned = write(job);

    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(frame, JobEntryKind::kFile));
    SetEntryOrientation(AddEntry(*gJob, MakeEntry(frame, JobEntryKind::kFile)), mirrored);
    AddEntry(*gJob, MakeDroppedEntry(frame, File("first.tif")));
    const std::string lying = write({.output = gJob->output, .entries = {gJob->entries[0]}});
    // Finished entries have to wait again if their file would look different now. This is so for
    // the first one; the second has an orientation from the job, and the third is of another
    // picture.
    for (JobEntry& entry : gJob->entries) entry.settings.status = JobStatus::kDone;
    ASSERT_TRUE(SaveJob(*gJob, "Wedding"));
    const Orientation now = ReduceOrientation(clockwise);
    FollowTurnedPictures({{File("third.tif"), {}, now}});
    EXPECT_FALSE(HasNewerFile(*gJob));
    const auto saved = OpenJob("Wedding");
    ASSERT_TRUE(saved);
    for (const Job& one : {*gJob, *saved}) {
        EXPECT_TRUE(write(one) == turned);
        EXPECT_EQ(GetFrameOrientationChoice(one.entries[1].Frame()), mirrored) << "in the job";
    }
    // Turned back, the entry must give the bytes from before, so nothing was lost on the way
    // there.
    FollowTurnedPictures({{File("third.tif"), now, {}}});
    EXPECT_TRUE(write(*gJob) == lying);
}

TEST_F(JobRunTest, FollowsATurnThatAnotherProgramNotesInTheFile) {
    constexpr int kClockwise = 6, kHalf = 3;
    PutOnCard("2026:12:27 08:00:01", kHalf);
    Open("card.tif");
    FrameSettings frame = CurrentFrame();
    // The entry stands as the file said, so it can follow when the file says something else.
    SetFrameOrientation(frame, gCurrentImage.upright);
    Job job = MakeJob();
    AddEntry(job, MakeEntry(frame, JobEntryKind::kFile));
    const OrientationChoice mirrored{.mirrorH = true};
    SetEntryOrientation(AddEntry(job, MakeEntry(frame, JobEntryKind::kFile)), mirrored);
    PutOnCard("2026:12:27 08:00:01", kClockwise);
    const auto plan = PlanJob(job, ChooseAllEntries(job));
    ASSERT_TRUE(RunJobEntries(job, plan));
    // 60 x 40 pixels with a quarter turn are 40 wide. With the half turn from before it would be
    // 60.
    EXPECT_EQ(GetImageFileSize(plan[0].path)->pixels.cx, 40);
    EXPECT_EQ(GetFrameOrientationChoice(job.entries[0].Frame()), OrientationChoice{.rotation = 1});
    EXPECT_EQ(GetFrameOrientationChoice(job.entries[1].Frame()), mirrored) << "in the job";
}

// Among hundreds, most were never seen in the job's window.
TEST_F(JobRunTest, WritesDroppedPhotographsAsAnotherProgramHasLeftThem) {
    constexpr int kClockwise = 6, kLower = 50;  // pixels per inch
    const std::string taken = "2026:12:27 08:00:01";
    const struct {
        const char* name;
        int tagBefore;
        // What another program does to the file between the adding and the run. The size is that
        // of the written file in pixels.
        std::function<void()> change;
        std::pair<int, int> size;
    } kChanges[] = {
        {"turned by its tag, and another resolution",
         1,
         [&] { PutOnCard(taken, kClockwise, kLower); },
         {40, 60}},
        {"cropped",
         1,
         [&] {
             PutOnCard(taken, 1, 100, {30, 40});
         },
         {30, 40}},
        {"saved anew with turned pixels",
         kClockwise,
         [&] {
             // Before, the tag turned 60 x 40 pixels into an upright picture. Now the pixels are
             // upright themselves, and turning them again would give 60 x 40.
             PutOnCard(taken, 1, 100, {40, 60});
         },
         {40, 60}},
    };
    for (const auto& change : kChanges) {
        SCOPED_TRACE(change.name);
        PutOnCard(taken, change.tagBefore);
        Open("card.tif");
        // Copied before the next picture is opened, because then both values are those of
        // first.tif.
        const FrameSettings whole = CurrentFrame();
        const OrientationChoice upright = gCurrentImage.upright;
        Open("first.tif");
        Job job = MakeJob();
        SetEntryOrientation(AddEntry(job, MakeDroppedEntry(whole, File("card.tif"))), upright);
        change.change();
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        ASSERT_TRUE(RunJobEntries(job, plan));
        ASSERT_EQ(job.entries[0].Status(), JobStatus::kDone);
        const SIZE size = GetImageFileSize(plan[0].path)->pixels;
        // Wherever the frame was placed, the whole of the changed photograph has to be written,
        // without a margin and without a part cut off.
        EXPECT_EQ(std::pair(size.cx, size.cy), change.size);
    }
}

// Whatever is left of them. Web pages want a certain size, and others all pixels.
TEST_F(JobRunTest, WritesDroppedPhotographsThatWereCroppedInTheSizeThatPeopleChose) {
    const std::string taken = "2026:12:27 08:00:01";
    for (const float scale : {50.0F, 100.0F}) {
        for (const SIZE crop : {SIZE{30, 20}, SIZE{40, 40}}) {
            PutOnCard(taken);
            Open("card.tif");
            FrameSettings frame = CurrentFrame();
            frame.lockPixelDimension = 0;
            frame.scaleX = frame.scaleY = scale;
            Open("first.tif");
            Job job = MakeJob();
            AddEntry(job, MakeDroppedEntry(frame, File("card.tif")));
            PutOnCard(taken, 1, 100, crop);
            const auto plan = PlanJob(job, ChooseAllEntries(job));
            ASSERT_TRUE(RunJobEntries(job, plan));
            // At 50 % the 60 pixels become 30, and this width is kept for both crops. At 100 % all
            // pixels are wanted, so the file has the 30 or 40 of the crop.
            EXPECT_EQ(GetImageFileSize(plan[0].path)->pixels.cx, scale < 100 ? 30 : crop.cx)
                << scale << " % of " << crop.cx << " x " << crop.cy;
        }
    }
}

// A program may have turned it wrongly.
TEST_F(JobRunTest, FollowsTheLightTableAfterAnotherProgram) {
    constexpr int kClockwise = 6;
    const std::string taken = "2026:12:27 08:00:01";
    PutOnCard(taken);
    Open("card.tif");
    gJob = MakeJob();
    AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    PutOnCard(taken, kClockwise);
    const Orientation turned = ReduceOrientation({.rotation = 1});
    // The person turns it back to where it was, or on to a half turn. Either way the light table
    // has the last word over the tag in the file.
    for (const Orientation now : {Orientation{}, ReduceOrientation({.rotation = 2})}) {
        const Job before = *gJob;
        FollowTurnedPictures({{File("card.tif"), turned, now}});
        ASSERT_TRUE(RunJobEntries(*gJob, PlanJob(*gJob, ChooseAllEntries(*gJob), Written::kAgain)));
        EXPECT_EQ(GetFrameOrientation(gJob->entries[0].Frame()), now);
        // Each round starts with the entry as it was before the light table.
        gJob = before;
    }
}

TEST_F(JobRunTest, FollowsTheLightTableAfterAProgramThatTurnsPixels) {
    constexpr int kHalf = 3, kNoTag = 0;
    const std::string taken = "2026:12:27 08:00:01";
    PutOnCard(taken, kHalf);
    Open("card.tif");
    gJob = MakeJob();
    SetEntryOrientation(AddEntry(*gJob, MakeEntry(CurrentFrame(), JobEntryKind::kFile)),
                        gCurrentImage.upright);
    PutOnCard(taken, kNoTag);
    const Orientation clockwise = ReduceOrientation({.rotation = 1});
    // The entry was upright by a half turn, and the tag for this is gone because the pixels were
    // turned. The result must be the quarter turn alone, not both added.
    FollowTurnedPictures({{File("card.tif"), {}, clockwise}});
    ASSERT_TRUE(RunJobEntries(*gJob, PlanJob(*gJob, ChooseAllEntries(*gJob))));
    EXPECT_EQ(GetFrameOrientation(gJob->entries[0].Frame()), clockwise);
}

TEST_F(JobRunTest, TakesNoPhotographForAnotherOneOfItsName) {
    PutOnCard("2026:12:27 08:00:01");
    Open("card.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    Open("first.tif");
    // An entry of the other kind for the same path; its frame comes from first.tif, and just the
    // path points to the card.
    AddEntry(job, MakeDroppedEntry(CurrentFrame(), File("card.tif")));
    ASSERT_TRUE(SaveJob(job, "Card"));
    const auto run = [&] {
        // Opened anew at each run, so the entries that failed in the first one are waiting again
        // in the second.
        auto saved = OpenJob("Card");
        EXPECT_TRUE(saved);
        RunJobEntries(*saved, PlanJob(*saved, ChooseAllEntries(*saved)));
        return std::pair(saved->entries[0].Status(), saved->entries[1].Status());
    };
    PutOnCard("2026:12:27 12:00:02");
    EXPECT_EQ(run(), std::pair(JobStatus::kFailed, JobStatus::kFailed));
    // The file is written anew with the same time. It counts as the same photograph, although it
    // isn't the same file.
    PutOnCard("2026:12:27 08:00:01");
    EXPECT_EQ(run(), std::pair(JobStatus::kDone, JobStatus::kDone));
}

// Scans don't say when they were made, so nobody can know an edited one from the next of its name.
TEST_F(JobRunTest, WritesAChangedScanOnlyForAPersonWhoWantsItAsItIsNow) {
    for (const JobEntryKind kind : {JobEntryKind::kFile, JobEntryKind::kDroppedFile}) {
        Write("first.tif", 200, 100, 60);
        Open("first.tif");
        Job job = MakeJob();
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile)).kind = kind;
        Open("second.tif");
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        ASSERT_TRUE(RunJobEntries(job, PlanJob(job, {0, 1})));
        EXPECT_EQ(FindChangedPictures(job, {0, 1}), std::vector<std::string>());
        // Gives the plan for the second run the same names as the first, so that the files can be
        // compared.
        job.output.options.counterOffset = 0;
        const std::vector<PlannedFile> plan = PlanJob(job, {0, 1}, Written::kAgain);
        const std::string finished = test::ReadUndated(plan[0].path);

        // The same name and size with other tones, which the stored time and size alone wouldn't
        // tell apart.
        Write("first.tif", 200, 100, 90);
        const std::vector<std::string> changed = FindChangedPictures(job, {0, 1});
        EXPECT_EQ(changed, std::vector{File("first.tif")});
        // The plan from before the change is used, as if the picture had been changed while the
        // person was looking at it.
        RunJobEntries(job, plan);
        EXPECT_EQ(job.entries[0].Status(), JobStatus::kFailed) << "nobody was asked";
        EXPECT_EQ(job.entries[1].Status(), JobStatus::kDone);
        // The refused entry must leave its earlier file as it was.
        EXPECT_TRUE(test::ReadUndated(plan[0].path) == finished);

        // Makes the present content the expected one for these paths. After this the entry is no
        // longer reported, and the run writes the new tones.
        TakeChangedPictures(changed, job);
        EXPECT_EQ(FindChangedPictures(job, {0, 1}), std::vector<std::string>());
        RunJobEntries(job, plan);
        EXPECT_EQ(job.entries[0].Status(), JobStatus::kDone);
        EXPECT_FALSE(test::ReadUndated(plan[0].path) == finished);
    }
}

// Who is told so deletes the entry with its frame.
TEST_F(JobRunTest, TakesNoScanForAnotherOneWhenOneReadFails) {
    Write("first.tif", 200, 100, 60);
    Open("first.tif");
    Job job = MakeJob();
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    const auto expectNotOther = [](const std::string& problem) {
        // A read error may fail the entry, but it must not be reported as a different picture.
        EXPECT_FALSE(problem.starts_with(GetImageErrorReason(kFrameOfOtherPicture)));
    };
    int number = 0;
    // Lets a later read fail in each round, 0, 7, 14 and so on, until the run needs fewer reads
    // than that and nothing fails.
    for (bool hasHappened = true; hasHappened; number += 7) {
        const test::FailingRead read(File("first.tif"), number);
        RunJobEntries(job, PlanJob(job, {0}, Written::kAgain), {.failed = expectNotOther});
        hasHappened = read.HasHappened();
    }
    // If the very first read hadn't failed, the loop would end with 7. So this shows that at least
    // one failure took place.
    EXPECT_GT(number, 10);
}

TEST_F(JobRunTest, TellsFilesThatWereMadeOfOtherPhotographs) {
    const auto makeJob = [&] {
        Open("card.tif");
        Job job = MakeJob();
        AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        return job;
    };
    PutOnCard("2026:12:27 08:00:01");
    Job job = makeJob();
    const auto plan = PlanJob(job, {0});
    EXPECT_TRUE(FindReplacedPhotographs(job, plan).empty());
    ASSERT_TRUE(RunJobEntries(job, plan));
    EXPECT_TRUE(FindReplacedPhotographs(job, plan).empty()) << "the same one again";
    PutOnCard("2026:12:28 12:00:02");
    // The file at the planned path was made of the photograph from the 27th. The new job has one
    // from the 28th, so replacing it would lose the other picture.
    EXPECT_EQ(FindReplacedPhotographs(makeJob(), plan), std::vector{plan[0].path});
}

// Settings may have been copied from a picture that allows more.
TEST_F(JobRunTest, BringsScalesIntoTheLimitsOfEachPicture) {
    Open("first.tif");
    JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    FrameSettings& frame = entry.Frame();
    frame.lockPixelDimension = 0;
    frame.scaleX = frame.scaleY = 30000;
    FrameSettings limited = frame;
    // The expected value comes from the same limits that the session uses for its open frame.
    ClampFrameScale(limited, CurrentFrameNumbers());
    // If the scale were within the limits already, the test would show nothing.
    ASSERT_LT(limited.scaleX, frame.scaleX);
    EXPECT_EQ(MakeEntryCurrent(entry), kNoImageError);
    EXPECT_EQ(CurrentFrame().scaleX, limited.scaleX);
}

// Else the file would be another one than the main window shows when the entry is opened.
TEST_F(JobRunTest, MeasuresTheFilmAnewWhereACopiedPlaceOrFilmNeedsIt) {
    Open("first.tif");
    const JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    JobEntry negative = from;
    negative.settings.extras.isNegative = 1;
    // Recognizable values that no measurement would leave behind, so that it shows which of them
    // are kept.
    negative.Frame().filmMask.fill(0.5F);
    negative.Frame().filmChannelFactors.fill(0.9F);
    negative.settings.preferences.filmBase.fill(9);
    for (const EntryGroup group : {EntryGroup::kSizesAndPlace, EntryGroup::kFilmType}) {
        EntryGroupChoice choice;
        choice.Set(group, true);
        for (const bool isByHand : {false, true}) {
            JobEntry to = negative;
            to.Frame().filmMaskByHand = to.settings.preferences.isFilmBaseChosen = isByHand;
            CopyEntryGroups(choice, from, to);
            // What a person has chosen by hand stays, and measured values are cleared. The factors
            // of the channels are measured anew in both cases.
            EXPECT_EQ(to.Frame().filmMask == negative.Frame().filmMask, isByHand);
            EXPECT_EQ(to.settings.preferences.filmBase[0], isByHand ? 9 : 0);
            EXPECT_EQ(to.Frame().filmChannelFactors, kUnmeasuredFilmFactors);
        }
    }
}

// A price list takes pictures of several cameras, upright and lying ones, some of them
// straightened.
TEST_F(JobRunTest, CopiesTheWidthThatPeopleSee) {
    Open("first.tif");
    JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    // 10 wide at 20 %, so the visible width of the output is 2. The entries below need the scale
    // that gives the same width.
    from.Frame().frameRect = from.Frame().unrotatedRect = {0, 0, 10, 6};
    from.Frame().scaleX = from.Frame().scaleY = 20;
    from.Frame().inputResolution = 300;
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kOutputWidth, true);
    JobEntry straightened = from;
    // Straightening makes the rectangle around the frame larger, while the frame itself is still
    // 10 wide. So the scale stays 20 and isn't worked out from 11.
    straightened.Frame().frameRect = {0, 0, 11, 8};
    JobEntry upright = from;
    upright.Frame().rotation = 1;
    JobEntry phone = from;
    phone.Frame().inputResolution = 75;
    for (const int unit : {0, kPixelUnit}) {
        WritableGeneralSettings().generalMeasureUnits = static_cast<uint8_t>(unit);
        const auto scaleOf = [&](JobEntry to) {
            to.Frame().scaleX = to.Frame().scaleY = 50;
            CopyEntryGroups(choice, from, to);
            EXPECT_FLOAT_EQ(to.Frame().scaleX, to.Frame().scaleY);
            return to.Frame().scaleX;
        };
        EXPECT_FLOAT_EQ(scaleOf(straightened), 20);
        // Turned upright, its short side of 6 is the width, and 2 / 6 gives 33.3 %.
        EXPECT_FLOAT_EQ(scaleOf(upright), 20 * 10 / 6.0F);
        // In pixels the source gives 10 x 300 x 20 % = 600. The phone has 750, so it needs 80 %.
        // In inches the resolution doesn't matter.
        EXPECT_FLOAT_EQ(scaleOf(phone), unit == kPixelUnit ? 80 : 20);
    }
}

// Camera and phone pictures in one job.
TEST_F(JobRunTest, CopiesThePlaceOnThePictureWhateverItsResolution) {
    test::WriteTiff(File("phone.tif"), test::TestPicture(100, 50, 3, 8), 75);
    Open("first.tif");
    JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    // 200 pixels at 300 per inch, against 100 at 75 for the other picture.
    const double whole = from.Frame().frameRect.width;
    JobEntry to = MakeDroppedEntry(CurrentFrame(), File("phone.tif"));
    to.settings.findsFrame = 1;
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kSizesAndPlace, true);
    CopyEntryGroups(choice, from, to);
    EXPECT_EQ(to.settings.findsFrame, 0) << "it would lie elsewhere when the job runs";
    EXPECT_FLOAT_EQ(whole, 200 / 300.0F);
    // The whole width stays the whole: 1.33 inches, and not the 0.67 of the source.
    EXPECT_FLOAT_EQ(to.Frame().frameRect.width, 100 / 75.0F);
    JobEntry away = MakeDroppedEntry(CurrentFrame(), File("away.tif"));
    CopyEntryGroups(choice, from, away);
    // Without its file nothing is known of its size, so the rectangle is copied as it is.
    EXPECT_EQ(away.Frame().frameRect, from.Frame().frameRect) << "on a disk that isn't there";

    choice.Set(EntryGroup::kPictureSettings, true);
    to.develop.fill(1);
    // The source is no camera raw picture. Its development settings would replace useful ones, so
    // they are left out although the group is chosen.
    const JobEntry raw = to;
    CopyEntryGroups(choice, from, to);
    EXPECT_EQ(to.develop, raw.develop) << "of a camera raw picture";
}

// Two photographs may have been taken with the camera held to either side.
TEST_F(JobRunTest, LeavesPhotographsUprightWhenSizesAndPlacesAreCopied) {
    const auto take = [&](int orientation) {
        PutOnCard("2026:12:27 08:00:01", orientation);
        Open("card.tif");
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
        SetEntryOrientation(entry, gCurrentImage.upright);
        return entry;
    };
    const JobEntry right = take(6), left = take(8);
    JobEntry turned = right;
    // This person has changed the orientation on purpose, so it is no longer the upright one of
    // the file.
    SetEntryOrientation(turned, {.mirrorH = true});
    const auto copy = [](const JobEntry& from, JobEntry to, EntryGroup group) {
        EntryGroupChoice choice;
        choice.Set(group, true);
        CopyEntryGroups(choice, from, to);
        return GetFrameOrientationChoice(to.Frame());
    };
    const OrientationChoice upright = GetFrameOrientationChoice(left.Frame());
    // An upright source leaves the other one upright in its own way. An orientation that was
    // chosen is copied, and so is any orientation if the group for it is chosen.
    EXPECT_EQ(copy(right, left, EntryGroup::kSizesAndPlace), upright);
    EXPECT_EQ(copy(turned, left, EntryGroup::kSizesAndPlace), OrientationChoice{.mirrorH = true});
    EXPECT_EQ(copy(right, left, EntryGroup::kOrientation), OrientationChoice{.rotation = 1});
}

TEST_F(JobRunTest, CopiesAPlaceToWhereItIsSeen) {
    constexpr int kShort = 40, kLong = 60;
    // A different value at almost each place of the upright scene of 40 x 60: at most 59 * 4 + 39
    // / 4 = 245, which still fits into a byte.
    const auto scene = [](int x, int y) { return static_cast<uint8_t>(y * 4 + x / 4); };
    Job job = MakeJob();
    // The camera was held to either side, or the pixels were turned afterwards.
    for (const int orientation : {6, 8, 1}) {
        // The pixels lie on their side for 6 and 8, with 60 x 40, and stand upright for 1, with 40
        // x 60.
        const int width = orientation == 1 ? kShort : kLong, height = kShort + kLong - width;
        std::vector<uint8_t> samples;
        for (int y = 0; y < height; ++y) {
            // Each pixel gets the part of the scene that is seen there once the tag is applied.
            // For 6 the first stored pixel is scene(39, 0), the upper right corner.
            for (int x = 0; x < width; ++x)
                samples.push_back(orientation == 6   ? scene(kShort - 1 - y, x)
                                  : orientation == 8 ? scene(y, kLong - 1 - x)
                                                     : scene(x, y));
        }
        TiffDirectory tags;
        tags.SetTagFromInt(kTagOrientation, orientation);
        tags.SetTagFromInt(kTagXResolution, 100);
        tags.SetTagFromRatio(kTagExposureTime, 1, 250);
        const std::string name = std::to_string(orientation) + ".tif";
        test::WriteTaggedPicture(File(name), tags, width, height, samples);
        Open(name);
        SetEntryOrientation(AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile)),
                            gCurrentImage.upright);
    }
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kSizesAndPlace, true);
    const std::vector<JobEntry> whole = job.entries;
    for (size_t from = 0; from < whole.size(); ++from) {
        // Begins again with whole frames, so that the places of the last round don't remain.
        job.entries = whole;
        PlaceFrame(job.entries[from].Frame(), {0.1, 0.05, 0.2, 0.1});
        job.entries[from].Frame().scaleX = 50;
        for (size_t to = 0; to < whole.size(); ++to)
            if (to != from) CopyEntryGroups(choice, job.entries[from], job.entries[to]);
        const auto plan = PlanJob(job, ChooseAllEntries(job), Written::kAgain);
        ASSERT_TRUE(RunJobEntries(job, plan));
        // The three files show the same scene. If the place has been copied to where it is seen,
        // they are equal to the byte.
        for (const size_t to : {1, 2})
            EXPECT_TRUE(test::ReadUndated(plan[0].path) == test::ReadUndated(plan[to].path))
                << from << " " << to;
    }

    Open("first.tif");
    // Made before the frame is placed, so this entry still covers the whole picture.
    JobEntry turned = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    PlaceFrame(CurrentFrame(), {0.1, 0.05, 0.2, 0.1});
    SetEntryOrientation(turned, {.rotation = 2});
    const JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    CopyEntryGroups(choice, from, turned);
    // A scan has no exposure time. Its place is one on the scanner, so the rectangle is copied as
    // it is, however the entry is turned.
    EXPECT_EQ(turned.Frame().frameRect, from.Frame().frameRect) << "on the scanner's glass";
}

// Their inches mean nothing, so a photograph for the web became a stamp, or too large for it.
TEST_F(JobRunTest, CopiesTheScaleOfPhotographsWithTheirResolution) {
    const auto take = [&](int resolution) {
        PutOnCard("2026:12:27 08:00:01", 1, resolution);
        Open("card.tif");
        CurrentFrame().lockPixelDimension = 0;
        return MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    };
    // Both photographs have 60 pixels in width and differ just in what they say about inches.
    JobEntry from = take(300), to = take(72);
    from.Frame().scaleX = from.Frame().scaleY = 50;
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kScale, true);
    for (const bool isResolutionCopied : {false, true}) {
        choice.Set(EntryGroup::kResolution, isResolutionCopied);
        JobEntry copy = to;
        CopyEntryGroups(choice, from, copy);
        const FrameSettings& frame = copy.Frame();
        EXPECT_EQ(frame.inputResolution, isResolutionCopied ? 300 : 72);
        // 60 pixels at 50 % are 30, whether the resolution is copied or not. The rectangle has to
        // change with the resolution, or the frame would cover another part.
        EXPECT_NEAR(frame.frameRect.width * frame.inputResolution * frame.scaleX / 100, 30, 0.01);
    }
}

// Many cameras note a resolution that a scan could have. The job remembers what the files said.
TEST_F(JobRunTest, CopiesAPlaceToTheSamePartOfAPhotograph) {
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kSizesAndPlace, true);
    Open("first.tif");
    // 0.3 inches of the 0.667 that the picture is wide, which is 45 %.
    PlaceFrame(CurrentFrame(), {0.1, 0.1, 0.3, 0.2});
    const JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    for (const bool isPhotograph : {false, true}) {
        TiffDirectory tags;
        tags.SetTagFromInt(kTagXResolution, 300);
        if (isPhotograph) tags.SetTagFromRatio(kTagExposureTime, 1, 250);
        test::WriteTaggedPicture(File("large.tif"), tags, 400, 400);
        Open("large.tif");
        JobEntry to = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
        // The size and the kind of the picture must come from the entry, because there is no file
        // left to ask.
        std::filesystem::remove(File("large.tif"));
        CopyEntryGroups(choice, from, to);
        // 400 pixels at 300 per inch are 1.333 inches, and 45 % of this is 0.6. For a scan the
        // inches are kept.
        EXPECT_FLOAT_EQ(to.Frame().frameRect.width, isPhotograph ? 0.6 : 0.3);
    }
}

// Of several cameras.
TEST_F(JobRunTest, CopiesTheWholePictureAsTheWhole) {
    Open("first.tif");
    JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    EntryGroupChoice choice;
    choice.Set(EntryGroup::kSizesAndPlace, true);
    // The same proportions, other ones, and other ones at another resolution. A frame that covers
    // its picture must cover the other one too, also where the proportions differ.
    for (const auto& [height, resolution] : {std::pair(200, 300), {300, 300}, {300, 75}}) {
        SCOPED_TRACE(std::to_string(height) + " at " + std::to_string(resolution));
        test::WriteTiff(File("other.tif"), test::TestPicture(400, height, 3, 8), resolution);
        JobEntry to = MakeDroppedEntry(CurrentFrame(), File("other.tif"));
        CopyEntryGroups(choice, from, to);
        const FrameSettings& frame = to.Frame();
        EXPECT_NEAR(frame.frameRect.width * resolution, 400, 0.01);
        EXPECT_NEAR(frame.frameRect.height * resolution, height, 0.01);
    }
}

// Grey scans among colour ones: nobody would see that a file has lost its black and white point.
TEST_F(JobRunTest, TakesTonesFromColorToGreyAndBack) {
    Open("first.tif");
    using Shadows = std::array<int16_t, 4>;
    // Kind 0 is grey and uses the first block. Colour uses the other three as well, so the place
    // of a number tells from which block it came.
    const auto addEntry = [](int32_t kind, const Shadows& shadows) {
        JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
        entry.Frame().imageKind = kind;
        for (size_t i = 0; i < shadows.size(); ++i)
            entry.Frame().toneBlocks[i].shadowPoint = shadows[i];
        return entry;
    };
    const auto copy = [](EntryGroup group, const JobEntry& from, JobEntry& to) {
        EntryGroupChoice choice;
        choice.Set(group, true);
        CopyEntryGroups(choice, from, to);
        Shadows shadows;
        std::ranges::transform(to.Frame().toneBlocks, shadows.begin(),
                               &ToneChannelBlock::shadowPoint);
        return shadows;
    };
    // The missing numbers are 0, so the grey entry has no tones of its own in the blocks for
    // colour.
    const JobEntry grey = addEntry(0, {30}), color = addEntry(kColorImageKind, {0, 41, 42, 43});

    JobEntry scan = grey;
    // A grey scan that becomes a colour one gets its 30 in the other blocks too, which held
    // nothing before.
    EXPECT_EQ(copy(EntryGroup::kImageMode, color, scan), (Shadows{30, 30, 30, 30}));
    EXPECT_TRUE(scan.Frame().rangesChanged) << "the list shows it";
    scan = color;
    // On the way to grey the first block was empty and takes the 42. The others stay, so the way
    // back to colour changes nothing.
    EXPECT_EQ(copy(EntryGroup::kImageMode, grey, scan), (Shadows{42, 41, 42, 43}));
    EXPECT_EQ(copy(EntryGroup::kImageMode, color, scan), (Shadows{42, 41, 42, 43}));
    scan = addEntry(0, {30, 1, 2, 3});
    EXPECT_EQ(copy(EntryGroup::kImageMode, color, scan), (Shadows{30, 1, 2, 3})) << "has its own";
    scan = grey;
    for (ToneChannelBlock& block : scan.Frame().toneBlocks) block.contrast = 20;  // a curve file
    // A contrast alone doesn't count as tones of their own: the shadow point is still filled in,
    // and the contrast isn't lost by it.
    EXPECT_EQ(copy(EntryGroup::kImageMode, color, scan), (Shadows{30, 30, 30, 30}));
    EXPECT_EQ(scan.Frame().toneBlocks[kBlueTone].contrast, 20);

    scan = grey;
    EXPECT_EQ(copy(EntryGroup::kGradation, color, scan), (Shadows{42, 41, 42, 43}));
    scan = color;
    // The source has tones in one block. A colour picture gets them for each channel, and its own
    // 41, 42 and 43 are replaced.
    EXPECT_EQ(copy(EntryGroup::kGradation, grey, scan), (Shadows{30, 30, 30, 30}));
}

// Frames that take the infrared channel along keep the choice for dust beside it.
TEST_F(JobRunTest, CopiedImageModesLeaveTheChoiceForDustAsItWas) {
    Open("first.tif");
    const auto makeEntry = [](ImageType type, uint8_t dustMode) {
        FrameSettings frame = CurrentFrame();
        // The choice for dust comes first, because the type with infrared puts it aside and
        // SetImageType has to find it there.
        frame.dustMode = dustMode;
        SetImageType(frame, type, 1, {});
        return MakeEntry(frame, JobEntryKind::kFile);
    };
    const auto copy = [](EntryGroup group, const JobEntry& from, JobEntry to) {
        EntryGroupChoice choice;
        choice.Set(group, true);
        CopyEntryGroups(choice, from, to);
        const bool takesInfrared = TakesInfraredAlong(to.Frame());
        // Back to a plain type, the choice that was put aside comes out again. So the second value
        // shows what the entry has kept.
        SetImageType(to.Frame(), ImageType::kColor8, 1, {});
        return std::pair(takesInfrared, int{to.Frame().dustMode});
    };
    const JobEntry master = makeEntry(ImageType::kColorHdrInfrared, 0);
    const JobEntry plain = makeEntry(ImageType::kColor8, 1);
    // The image mode decides about the infrared channel and leaves the choice for dust; the group
    // for dust does the opposite.
    EXPECT_EQ(copy(EntryGroup::kImageMode, plain, master), std::pair(false, 0));
    EXPECT_EQ(copy(EntryGroup::kImageMode, master, plain), std::pair(true, 1));
    EXPECT_EQ(copy(EntryGroup::kDust, plain, master), std::pair(true, 1));
    EXPECT_EQ(copy(EntryGroup::kDust, master, plain), std::pair(false, 0));
}

TEST_F(JobRunTest, CopiesGroupsOfSettings) {
    Open("first.tif");
    JobEntry from = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    from.Frame().toneBlocks[kBlueTone].maximumOutput = 90;
    from.Frame().toneBlocks[kBlueTone].outputs[3] = 160;
    from.Frame().frameRect = from.Frame().unrotatedRect = {0, 0, 2, 1};
    from.Frame().scaleX = 50;
    from.settings.extras.adjusts = 1;
    from.settings.preferences.options.dust = {1};
    JobEntry to = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    // Cleared, so that the check below shows that copying the gradation sets it.
    to.Frame().curvesChanged = 0;
    // Half as wide as the source. With the output width copied, the scale has to make up for this.
    to.Frame().frameRect = to.Frame().unrotatedRect = {0, 0, 1, 1};
    to.Frame().scaleX = to.Frame().scaleY = 80;

    ChooseSharpenMode(from.Frame(), SharpenMode::UsmDescreen);
    from.Frame().screenFrequency = 85;
    from.Frame().usmIntensity = 120;

    EntryGroupChoice choice;
    choice.Set(EntryGroup::kFilter, true);
    choice.Set(EntryGroup::kScale, true);
    choice.Set(EntryGroup::kDust, true);
    choice.Set(EntryGroup::kAutoAdjust, true);
    choice.Set(EntryGroup::kGradation, true);    // these exclude each other
    choice.Set(EntryGroup::kOutputWidth, true);  // likewise with the scale
    // Choosing one of two groups that exclude each other switches off the earlier one, so the
    // order of these calls matters.
    EXPECT_FALSE(choice.Has(EntryGroup::kScale));
    EXPECT_FALSE(choice.Has(EntryGroup::kAutoAdjust));
    // Set here because copied settings have to make a finished entry wait again.
    to.settings.status = JobStatus::kDone;
    to.settings.extras.adjusts = 1;
    CopyEntryGroups(choice, from, to);
    EXPECT_EQ(to.Status(), JobStatus::kWaiting) << "its file has the settings of before";
    EXPECT_EQ(to.Frame().toneBlocks[kBlueTone].maximumOutput, 90);
    EXPECT_TRUE(to.Frame().curvesChanged);  // the list shows it
    EXPECT_EQ(to.settings.extras.adjusts, 0) << "it would get other tones when the job runs";
    // Else its long scratches would stay.
    EXPECT_EQ(to.settings.preferences.options.dust[0], 1);
    // The screen is filtered out of a fine scan, as it is for the other entry.
    EXPECT_TRUE(DescreensScan(to.Frame()));
    EXPECT_EQ(to.Frame().screenFrequency, 85);
    EXPECT_EQ(to.Frame().usmIntensity, 120);
    // As many pixels from half the width; the proportions stay.
    EXPECT_FLOAT_EQ(to.Frame().scaleX, 100);
    // 2 inches at 50 % and 1 inch at 100 % give the same width. Both scales were 80, and both have
    // to rise together.
    EXPECT_FLOAT_EQ(to.Frame().scaleY, 100);
    // The dialog begins with the last choice, so the groups have to survive the way through the
    // preferences.
    ASSERT_TRUE(choice.Save(gPreferenceFile));
    EXPECT_TRUE(EntryGroupChoice::Load(gPreferenceFile).Has(EntryGroup::kGradation));
}

}  // namespace
}  // namespace qm
