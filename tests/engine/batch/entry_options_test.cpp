// An entry of a job gives the same file whatever options a person changes before the job runs. All
// options are tried, so that new ones can't be forgotten. Only what the program is still to adjust
// goes by the options for that.
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <functional>
#include <optional>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/save_frames.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/dust_settings.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/raw/develop_engine.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/develop_presets.h"
#include "engine/session/lent_session.h"
#include "engine/session/option_sets.h"
#include "engine/session/picture_choices.h"
#include "engine/session/session_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/preferences_document.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/source_list.h"
#include "support/data_home.h"
#include "support/raw_fixture.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "support/undated_file.h"

namespace qm {
namespace {

constexpr int32_t kWidth = 48, kHeight = 36;

// Gives the option another value that it may have; false for those that have one only.
bool ChangeOption(const std::string& group, const PrefNode& option, const std::string& text,
                  GeneralSettings& settings) {
    // Options that hold text count as 0 here; for them the first change is the one that matters.
    const double number = option.Number<double>().value_or(0);
    const std::function<void(PrefNode&)> changes[] = {
        [&](PrefNode& node) { node.SetText(text); },
        [&](PrefNode& node) { node.SetNumber(number + 1); },
        [&](PrefNode& node) { node.SetNumber(number - 1); },
        [&](PrefNode& node) { node.SetNumber(number * 0.8); },
    };
    for (const auto& change : changes) {
        // The document holds this single option, so reading it over a copy of the settings leaves
        // the others as they are.
        PrefDocument document;
        document.root = PrefNode("Preferences");
        addPrefChild(document.root, "Prefs_Options");
        PrefNode& options = document.root.Last();
        addPrefChild(options, group);
        addPrefChild(options.Last(), option.Name());
        change(options.Last().Last());
        GeneralSettings changed = settings;
        readPreferences(document, changed);
        RepairSettingRanges(changed);
        // The value has gone through the reader and the repair of ranges. If they dropped it or
        // set it back, nothing differs and the next change gets its turn: a switch that is at 1
        // and can't become 2 is tried with 0.
        if (std::memcmp(&changed, &settings, sizeof(changed)) == 0) continue;
        // The change stays in the caller's settings, so changes of several options add up unless
        // the caller undoes them.
        settings = changed;
        return true;
    }
    return false;
}

// Sets up a data home with three small pictures and a job that writes TIFF files. Add appends
// entries that were made under options of their own, Run processes them and returns the files, and
// VisitChanges alters the options between two runs. The hot folder functions do the same for
// pictures dropped into a folder.
class EntryOptionsTest : public testing::Test {
 protected:
    EntryOptionsTest() {
        std::filesystem::create_directory(File("out"));
        OpenPreferenceFile();
        m_job.output = {File("out/Pict"), OutputType::Tiff, {}};
        m_job.output.options.zeroPadding = 1;
        m_job.output.options.resetPerBatch = 1;
        for (const int bits : {8, 16}) {
            test::TestPicture picture(kWidth, kHeight, 3, bits);
            for (int32_t y = 0; y < kHeight; ++y) {
                for (int32_t x = 0; x < kWidth; ++x) {
                    for (int c = 0; c < 3; ++c) {
                        // The levels fit a byte: the sum in brackets reaches 3 * 47 + 35 = 176,
                        // which gives at most 30 + 176 + 10 = 216. Column 20 is 40 brighter and
                        // forms a line one pixel wide. For 16 bits the level moves to the high
                        // byte.
                        const int level = 30 + (x * (3 - c) + y * (c + 1)) % 180 +
                                          (x * 7 + y * 13) % 11 + (x == 20 ? 40 : 0);
                        picture.At(x, y, c) = static_cast<uint16_t>(level << (bits - 8));
                    }
                }
            }
            picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
            test::WriteTiff(File(std::to_string(bits) + ".tif"), picture);
        }
        test::DngFile dng;
        dng.matrix = {0.6, 0, -0.1, -0.8, 1.5, 0.3, -0.1, 0.2, 0.7};
        dng.sensor = test::SensorSamples(kWidth, kHeight);
        // The samples run from 200 to 200 + 15 * 82 + 800 = 2230, with odd columns 800 higher than
        // even ones.
        for (int32_t y = 0; y < kHeight; ++y)
            for (int32_t x = 0; x < kWidth; ++x)
                dng.sensor.At(y, x) = static_cast<uint16_t>(200 + 15 * (x + y) + x % 2 * 800);
        EXPECT_TRUE(SaveFileAtomically(File("raw.dng"), test::MakeDng(dng)));
    }
    // The body runs before the members are destroyed, so the session ends while its data home
    // still exists.
    ~EntryOptionsTest() override { test::EndSession(); }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }

    // Makes a picture the current one with a fresh frame. The order matters: the session file is
    // opened by the device name, which is asked for once the image is open. A failed ASSERT ends
    // just this function, and the calling test goes on.
    void Open(const std::string& name) {
        ASSERT_TRUE(SourceOpenImage(File(name)));
        ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
        InitSessionSettings({});
        CurrentFrame().hasOwnName = 0;
        CurrentFrame().lockPixelDimension = 0;
    }

    using Set = std::function<void(GeneralSettings&, FrameSettings&)>;
    // Makes an entry under special settings and puts the general settings back, so that nothing
    // but the entry itself can carry them to the run.
    void Add(const std::string& name, const std::string& picture, const Set& set) {
        const GeneralSettings before = gGeneralSettings;
        Open(picture);
        // The kind of original isn't among the settings restored below, so what an entry for film
        // has set is undone here.
        WritableOriginalKind().transparent = false;
        set(WritableGeneralSettings(), CurrentFrame());
        // Comes after the callback, which may have changed the colour options that the profiles
        // depend on.
        SetCurrentImageProfiles(gGeneralSettings);
        AddEntry(m_job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
        m_names.push_back(name);
        WritableGeneralSettings() = before;
    }

    // Processes all entries under the options of the moment and returns the contents of the files
    // in the order of the plan. Works on a copy of the job, so that further runs start from the
    // same entries.
    std::vector<std::string> Run() const {
        Job job = m_job;
        const auto plan = PlanJob(job, ChooseAllEntries(job));
        EXPECT_TRUE(RunJobEntries(
            job, plan, {.failed = [](const std::string& problem) { ADD_FAILURE() << problem; }}));
        std::vector<std::string> files;
        for (const PlannedFile& file : plan) {
            // The contents are read without their dates, as two runs at different times would
            // differ otherwise.
            files.push_back(test::ReadUndated(file.path));
            EXPECT_FALSE(files.back().empty());
            // Makes room for the next run, which can then write the same names again.
            std::filesystem::remove(file.path);
        }
        return files;
    }

    // Which processes as the current frame and the options say.
    HotFolderSettings MakeHotFolder() const {
        HotFolderSettings folder;
        // Existing folders are no error here, so the function may be called several times in a
        // test.
        for (const char* const name : {"in", "done"}) std::filesystem::create_directory(File(name));
        folder.inputFolder = File("in");
        folder.outputFolder = File("out");
        folder.archiveFolder = File("done");
        // The frame and the options are stored as sets in the preference file, and the folder
        // refers to them by their numbers. Later changes of the current frame thus don't alter
        // what is stored.
        folder.settingId = SaveSettingsSet(gPreferenceFile, "All", CurrentFrame()).value_or(0);
        folder.optionId = SaveOptionSet(gPreferenceFile, "All", gGeneralSettings).value_or(0);
        return folder;
    }
    // All that it makes of the pictures.
    std::string RunHotFolder(HotFolderSettings folder) const {
        std::string files;
        // The three pictures are processed twice, without and with automatic adjustment. copy_file
        // fails if the target exists, so the second round also relies on the pictures having left
        // the input folder.
        for (const bool adjusts : {false, true}) {
            for (const char* const name : {"16.tif", "8.tif", "raw.dng"}) {
                folder.applyImageAuto = adjusts;
                std::filesystem::copy_file(File(name), File(std::string("in/") + name));
                HotFolderReport report;
                ProcessHotFolderPicture(folder, name, report);
                EXPECT_TRUE(report.isWritten) << report.problem;
                // The output folder is emptied after each picture, so the order in which a
                // directory is listed doesn't mix the results of different pictures.
                for (const auto& file : std::filesystem::directory_iterator(File("out"))) {
                    files += test::ReadUndated(file.path());
                    std::filesystem::remove(file.path());
                }
            }
        }
        return files;
    }

    // Changes one option after the other, either those of automatic adjustment or all others.
    void VisitChanges(bool isAutomatic,
                      const std::function<void(const std::string& option)>& visit) const {
        // Other texts than those of colour management name folders.
        const std::string profile = File("other.icc"), folder = File("other/");
        std::filesystem::create_directory(folder);
        EXPECT_TRUE(SaveFileAtomically(profile,
                                       GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes()));
        // The options are listed by writing the settings out, so a new one is tried as soon as it
        // is written to the preferences. The list is made before the first change and keeps the
        // original values.
        PrefDocument options;
        EXPECT_EQ(writePreferences(options, gGeneralSettings), PrefResult::Done);
        for (const PrefNode& group : options.root.Children().front().Children()) {
            if ((group.Name() == "Opt_Auto") != isAutomatic) continue;
            const std::string& text = group.Name() == "Opt_CMS" ? profile : folder;
            for (const PrefNode& option : group.Children()) {
                // Nothing is set back here. A visitor that does nothing leaves all changes in
                // force together, while one that restores the settings sees a single change at a
                // time.
                if (ChangeOption(group.Name(), option, text, WritableGeneralSettings()))
                    visit(option.Name());
            }
        }
    }

    // Stands first, so that it is made before the other members and destroyed after them.
    test::DataHome m_home;
    Job m_job = MakeNewJob();
    // The name at place i belongs to entry i of the job and is used in failure messages.
    std::vector<std::string> m_names;
};

// Collects entries that use many parts of the processing, runs them once for the expected files,
// and runs them again after all options have changed. Both groups of options cost one run each;
// just when a file differs are the options tried singly to name the guilty one.
TEST_F(EntryOptionsTest, DontComeFromTheTimeOfTheRun) {
    const auto adjust = [](GeneralSettings& settings, FrameSettings&) { settings.autoWithADF = 1; };
    Add("mask", "16.tif", [](GeneralSettings& settings, FrameSettings& frame) {
        settings.generalSizeSoftMask = 0.03;
        const RECT image{0, 0, kWidth, kHeight};
        // The layer refers to the mask by its name, so both have to say the same. The region
        // covers part of the picture, and the soft edge set above depends on the options.
        EXPECT_TRUE(WriteMaskRecord(kMaskType, 128, "drawn", {Region(RECT{10, 8, 30, 20}), image}));
        frame.colorLayerCount = 1;
        StoreText(frame.colorLayers[0].maskName, "drawn");
        for (size_t i = 0; i < 36; i += 5) frame.colorLayers[0].sixColorTable[i] = 60;
        frame.scaleX = frame.scaleY = 70;
    });
    Add("print", "8.tif", [](GeneralSettings&, FrameSettings& frame) {
        frame.toneBlocks[kRedTone].contrast = 30;
        frame.toneBlocks[kRedTone].middle = 20;
    });
    Add("film", "16.tif", [](GeneralSettings&, FrameSettings& frame) {
        // Works because Add has reset the kind before it calls this.
        WritableOriginalKind().transparent = true;
        frame.toneBlocks[kRedTone].contrast = 30;
    });
    Add("adjusted print", "8.tif", adjust);
    Add("adjusted film", "8.tif", [&](GeneralSettings& settings, FrameSettings& frame) {
        WritableOriginalKind().transparent = true;
        adjust(settings, frame);
    });
    Add("frame found", "8.tif",
        [](GeneralSettings& settings, FrameSettings&) { settings.autoFrameWithADF = 1; });
    Add("adjusted camera picture", "raw.dng", adjust);
    Add("negative", "8.tif",
        [](GeneralSettings& settings, FrameSettings&) { settings.internalNegative = 1; });
    Add("adjusted negative of 16 bits", "16.tif",
        [&](GeneralSettings& settings, FrameSettings& frame) {
            settings.internalNegative = 1;
            adjust(settings, frame);
        });
    Add("grey", "8.tif", [](GeneralSettings& settings, FrameSettings& frame) {
        frame.imageKind = 0;
        settings.specialColourFilter = 2;
    });
    Add("line art", "8.tif", [](GeneralSettings&, FrameSettings& frame) {
        frame.imageKind = 1;
        frame.bitsPerChannel = 1;
    });
    Add("unprocessed", "16.tif", [](GeneralSettings& settings, FrameSettings& frame) {
        settings.generalGammaR = 1.8;
        frame.bitsPerChannel = 16;
        frame.hdrOutput = 1;
    });
    Add("dust", "8.tif", [](GeneralSettings& settings, FrameSettings& frame) {
        settings.internalDSCExpertModeOn = 1;
        frame.dustMode = 1;
        // Has to come before the values below, which it would overwrite.
        ResetFrameDustSets(frame, false);
        frame.dustSets[0].generalRemoval = 1;
        frame.dustSets[0].correctionExtension = 4;
        frame.dustSets[0].detection = 100;
        frame.dustSets[0].scratchRemoval = 1;
    });
    Add("output profile", "8.tif", [](GeneralSettings& settings, FrameSettings&) {
        settings.cmsInternalToOutput = kProfileOutput;
        // The profile must be installed first, since the option holds the name that this returns.
        StoreText(settings.cmsProfilePrinter, InstallStandardProfile(StandardSpace::kSrgb));
    });
    Open("8.tif");

    const std::vector<std::string> expected = Run();
    // Add has put the settings back each time, so these are not the special options of an entry.
    const GeneralSettings own = gGeneralSettings;
    const auto findChanged = [&](bool isAutomatic) {
        const std::vector<std::string> files = Run();
        // Undoes whatever the caller has changed, so that the next visit starts from the same
        // options again.
        WritableGeneralSettings() = own;
        std::vector<std::string> changed;
        for (size_t i = 0; i < files.size(); ++i) {
            // Entries that are still to be adjusted may follow the options of automatic
            // adjustment, but must hold against all others. The remaining entries must hold
            // against both groups.
            const bool follows = isAutomatic && m_job.entries[i].settings.extras.adjusts;
            if (!follows && files[i] != expected[i]) changed.push_back(m_names[i]);
        }
        return changed;
    };
    int options = 0;
    for (const bool isAutomatic : {false, true}) {
        // The visitor just counts, so the run below has all options of the group changed at once.
        VisitChanges(isAutomatic, [&](const std::string&) { ++options; });
        if (findChanged(isAutomatic).empty()) continue;
        ADD_FAILURE() << "Find out which of them it is:";
        VisitChanges(isAutomatic, [&](const std::string& option) {
            for (const std::string& entry : findChanged(isAutomatic))
                ADD_FAILURE() << option << ": " << entry;
        });
    }
    // Guards against a list of options that is empty or too short, with which the test would pass
    // without trying anything.
    EXPECT_GT(options, 150);
}

TEST_F(EntryOptionsTest, AreThoseOfTheSessionForEntriesOfOlderPrograms) {
    const auto brighten = [](GeneralSettings& settings, FrameSettings&) {
        settings.generalGammaR = 1.5;
    };
    Add("with options", "8.tif", brighten);
    Add("without", "8.tif", brighten);
    JobPreferences& older = m_job.entries[1].settings.preferences;
    // Makes the entry look like one that was stored without options, so the run has to use those
    // of the session, where the gamma is back at its old value.
    older.hasOptions = 0;
    older.options = {};
    Add("of the session", "8.tif", [](auto&, auto&) {});
    const std::vector<std::string> files = Run();
    // Comparing with == keeps a failure from printing whole files, as EXPECT_EQ would.
    EXPECT_FALSE(files[0] == files[1]);
    EXPECT_TRUE(files[1] == files[2]);
}

TEST_F(EntryOptionsTest, KeepTheColoursOfFilesThatAreAddedWithoutAnOpenPicture) {
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    // Nothing has been opened yet, so the colours of the entry can't come from a picture and have
    // to come from the option.
    ASSERT_TRUE(gCurrentImage.path.empty());
    JobEntry entry = MakeEntry(FrameSettings(), JobEntryKind::kDroppedFile);
    EXPECT_EQ(entry.settings.colors.inputColors, kEmbeddedInput);
}

// Saturation and the noise filters stand in the frame, which nobody has made on such a picture.
TEST_F(EntryOptionsTest, GiveAddedCameraPicturesTheWholeDefaultOfTheirCamera) {
    // The copies have not been opened before, so they have no development of their own and show
    // what the default gives.
    std::filesystem::copy_file(File("raw.dng"), File("new.dng"));
    std::filesystem::copy_file(File("raw.dng"), File("added.dng"));
    Open("raw.dng");
    CurrentFrame().pictureSaturation = 40;
    CurrentFrame().colorNoiseReduction = 60;
    gRawDevelopEngine.settings.exposure = 1.4;
    // Takes over the values just set, in the frame as well as in the development, as the default
    // for pictures of this camera.
    ASSERT_TRUE(SetCameraDevelopDefault());
    Open("new.dng");
    const std::string opened = File("opened.tif");
    // Written directly from the opened picture, this is the file that the job has to match.
    ASSERT_EQ(WriteFrame(CurrentFrame(), OutputType::Tiff, opened).problem, "");

    FrameSettings frame;
    // This frame is made from the preferences alone, with neither 40 for saturation nor 60 for
    // colour noise; the run has to fill in the default of the camera.
    InitFrameSettings(frame, FrameDefaults::kPreferences, gGeneralSettings, gFrameSource);
    // Open does the same for the frame of the expected file.
    frame.lockPixelDimension = 0;
    Open("8.tif");
    JobEntry entry = MakeEntry(frame, JobEntryKind::kDroppedFile);
    entry.path = File("added.dng");
    AddEntry(m_job, std::move(entry));
    EXPECT_TRUE(Run()[0] == test::ReadUndated(opened));
    Open("added.dng");
    gRawDevelopEngine.settings.exposure = 3;
    // The picture now has a development of its own with exposure 3, but the entry was added before
    // and has to keep 1.4.
    ASSERT_TRUE(SaveCameraDevelopRecord());
    EXPECT_TRUE(Run()[0] == test::ReadUndated(opened)) << "work of the main window doesn't count";
    Open("8.tif");
    // Once more with another picture open, so that the stored record is tested and not just the
    // current development.
    EXPECT_TRUE(Run()[0] == test::ReadUndated(opened));
}

// What a hot folder gets from its sets is all that it needs.
TEST_F(EntryOptionsTest, ChangeNothingForHotFoldersWithSets) {
    Open("16.tif");
    CurrentFrame().toneBlocks[kRedTone].contrast = 30;
    const HotFolderSettings folder = MakeHotFolder();
    // The frame with the contrast of 30 is no longer current, so the result depends on the stored
    // set.
    Open("8.tif");
    const GeneralSettings own = gGeneralSettings;
    // Processes the pictures under the options of the moment and restores them, so that the search
    // below can try one option at a time.
    const auto process = [&] {
        std::string files = RunHotFolder(folder);
        WritableGeneralSettings() = own;
        return files;
    };
    const std::string expected = process();
    for (const bool isAutomatic : {false, true}) {
        // Leaves all changes of the group in force. Options of automatic adjustment get no
        // exception here, since the folder has its own set of them.
        VisitChanges(isAutomatic, [](const std::string&) {});
        if (process() == expected) continue;
        ADD_FAILURE() << "Find out which of them it is:";
        VisitChanges(isAutomatic, [&](const std::string& option) {
            if (process() != expected) ADD_FAILURE() << option;
        });
    }
}

// The program of hot folders opens the picture that was used last.
TEST_F(EntryOptionsTest, OfTheOpenPictureDontReachHotFolders) {
    for (const bool isGrey : {false, true}) {
        Open("8.tif");
        WritableGeneralSettings().internalNegative = 1;
        if (isGrey) CurrentFrame().imageKind = 1;
        const HotFolderSettings folder = MakeHotFolder();
        // Taken before the film base and the grey weights are chosen, so these must not show in
        // the second run.
        const std::string expected = RunHotFolder(folder);
        ChooseFilmBase(FilmLevels{50, 120, 50, 120, 50, 120, 50, 120});
        WritableGreyConversionSettings().mode = kWeightedGrey;
        WritableGreyConversionSettings().weights = {1, 0, 0};
        // Stores the choices with the picture, so that opening it again below brings them back as
        // another program would find them.
        ASSERT_TRUE(KeepChoicesOfPicture(gSessionFile));
        Open("8.tif");
        // Makes sure that the choices are in force; without them the comparison would prove
        // nothing. The weights for grey come back just in the round that changed the kind of
        // image.
        ASSERT_TRUE(gChosenFilmBase);
        EXPECT_EQ(gGreyConversionSettings.mode == kWeightedGrey, isGrey);
        EXPECT_TRUE(RunHotFolder(folder) == expected) << (isGrey ? "grey" : "colours");
    }
}

// The person's own preferences stay what they were when an entry that has others was edited.
TEST_F(EntryOptionsTest, AreGoneAfterAnEntryWasEdited) {
    Open("8.tif");
    const GeneralSettings own = gGeneralSettings;
    // Changes all options except those of automatic adjustment, so the entry made next differs
    // widely from the person's own settings.
    VisitChanges(false, [](const std::string&) {});
    JobEntry entry = MakeEntry(CurrentFrame(), JobEntryKind::kFile);
    WritableGeneralSettings() = own;
    GeneralSettings edited;
    {
        LentSession loan(LentSession::kShown);
        ASSERT_EQ(loan.Open(File("8.tif")), kNoImageError);
        MakeEntryCurrent(entry);
        // Copied while the loan lasts, as the person's session returns at the end of the block.
        edited = gGeneralSettings;
    }
    // Shows that the entry's options had arrived in the lent session; otherwise the comparison
    // below would hold without any work done.
    EXPECT_NE(edited.generalGammaR, own.generalGammaR);
    PrefDocument before, after;
    writePreferences(before, own);
    writePreferences(after, RestoreEntryPreferences(own, edited));
    // Compares the written form, which covers the same options that VisitChanges goes through.
    EXPECT_EQ(after.Format(), before.Format());
}

}  // namespace
}  // namespace qm
