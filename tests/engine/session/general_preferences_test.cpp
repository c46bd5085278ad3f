/*
 * Drives the loading, repairing and saving of the general settings through files on disk. A
 * typical test loads into the global settings, changes them through their Writable accessors,
 * saves, then spoils or moves something on disk and loads again; the values and the collected
 * alerts show what came of it. The fixture opens both stores first, because loads and saves go
 * through the globals gPreferenceFile and gSessionFile. The last tests treat the frames of a
 * session, which are kept separately for each kind of original.
 */
#include "engine/session/general_preferences.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/session_frames.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/chosen_files.h"
#include "engine/session/session_settings.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/no_open_files.h"
#include "support/session_end.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Tool choices, the kind of original and the frame list are globals that outlive a test, hence the
// resets in TearDown. The data home is a member, so it exists before SetUp opens the stores and
// goes only after TearDown has ended the session.
class GeneralPreferences : public testing::Test {
 protected:
    void SetUp() override {
        ASSERT_TRUE(OpenPreferenceFile());
        ASSERT_TRUE(OpenSessionFile("image.jpg"));
    }
    void TearDown() override {
        test::EndSession();
        WritableToolPreferences() = {};
        WritableOriginalKind() = {};
        gFrameList.clear();
    }
    // Puts one element into the stored document and loads it.
    void LoadWith(const std::string& group, const std::string& key, const std::string& value) {
        PrefDocument document;
        // The value enters the markup as it stands, so it must hold no angle brackets or
        // ampersands. The document has this one option and nothing else, and it is saved under the
        // name DFLT, which the tests below also use to find the file.
        document.Parse("<Preferences><Prefs_Options><" + group + "><" + key + ">" + value + "</" +
                       key + "></" + group + "></Prefs_Options></Preferences>");
        ASSERT_EQ(saveNamedPrefDocument(gPreferenceFile, "DFLT", document), PrefResult::Done);
        LoadGeneralPreferences(m_context);
    }

    test::DataHome m_home;
    PreferenceContext m_context;
};

TEST_F(GeneralPreferences, BeginWithSoundDefaults) {
    LoadGeneralPreferences(m_context);
    const GeneralSettings& settings = gGeneralSettings;
    EXPECT_TRUE(std::filesystem::exists(LoadText(settings.cmsProfileInternal)));
    EXPECT_TRUE(std::filesystem::is_directory(LoadText(settings.generalScratchDisk)));
    EXPECT_TRUE(std::filesystem::is_directory(LoadText(settings.specialAlbumFolder)));
    EXPECT_EQ(settings.cmsInputToInternal, 4);
    EXPECT_EQ(settings.cmsInternalToMonitor, 1);
    EXPECT_EQ(settings.cmsEmbedProfile, 1);
    EXPECT_EQ(settings.generalGamma48Bit, 2.2);
    EXPECT_EQ(settings.internalRedEyeMaskMode, 3);
    EXPECT_EQ(settings.saveFileToFile, 0);
    // Nothing is stored in between: the second load differs only in this flag, and that alone
    // turns saveFileToFile from 0 to 1. The flag has to be set before the load, which works it
    // into the settings.
    m_context.isOwnHost = true;
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.saveFileToFile, 1);
}

TEST_F(GeneralPreferences, FindTheAlbumsOfAHomeFolderThatWasMoved) {
    const std::string pictures = m_home.Folder().File("Pictures/");
    // Returns the folder as the load left it, so that one line can compare the stored path with
    // the resulting one.
    const auto albumsOf = [&](const std::string& stored) {
        LoadWith("Opt_Special", "Special_Album_Folder", stored);
        return LoadText(gGeneralSettings.specialAlbumFolder);
    };
    // A Pictures folder below /home that isn't there is taken for the one of a former home, and
    // the present home's takes its place.
    EXPECT_EQ(albumsOf("/home/of somebody else/Pictures/"), pictures);
    // Paths outside /home stay as they are even though they can't be found, also one that ends in
    // Pictures/. The ending alone therefore must not decide.
    for (const std::string away : {"/media/disk that is away/", "/media/ann/disk/Pictures/"})
        EXPECT_EQ(albumsOf(away), away);
}

TEST_F(GeneralPreferences, RepairValuesOutOfRange) {
    // Repair has more than one way, and the table fixes which option has which. Some values go to
    // the nearest limit: a cache of 900000 becomes 500000, a gamma of 0.3 becomes 0.4. Others fall
    // back to a fixed value: an offset of 51 becomes 0, not 50, while -50 is still allowed. That
    // value needn't be the default: CMS_Input_to_Internal begins as 4, but a stored 3 gives 1.
    // Some negative numbers are kept, such as an aperture of -3, where 0 is replaced.
    const struct {
        const char* group;
        const char* key;
        const char* stored;
        // Each case reads its field only when called, after the load has filled the global
        // settings. The lambdas capture nothing, which lets them convert to plain function
        // pointers.
        double (*value)();
        double expected;
    } cases[] = {
#define CASE(group, key, stored, field, expected) \
    {group, key, stored, [] { return static_cast<double>(gGeneralSettings.field); }, expected}
        CASE("Opt_Special", "Special_Max_CacheSize", "0", specialMaxCacheSize, 1),
        CASE("Opt_Special", "Special_Max_CacheSize", "900000", specialMaxCacheSize, 500000),
        CASE("Opt_Special", "Special_Colour_Filter", "4", specialColourFilter, 0),
        CASE("Opt_Special", "Special_Prescan_Monochrome", "TRUE", specialColourFilter, 2),
        CASE("Opt_Special", "Special_FS_Preview_Type", "1", specialFSPreviewType, 2),
        CASE("Opt_Special", "Special_FS_Preview_Type", "4", specialFSPreviewType, 2),
        CASE("Opt_Special", "Special_Aperture", "0", specialAperture, 1),
        CASE("Opt_Special", "Special_Aperture", "-3", specialAperture, -3),
        CASE("Opt_Special", "Special_iPLX_IR_GammaPositive", "0", specialIPLXIRGammaPositive, 0.1),
        CASE("Opt_Special", "Special_iPLX_IR_GammaNegative", "4", specialIPLXIRGammaNegative, 3),
        CASE("Opt_Special", "Internal_findFrameInset", "90", internalFindFrameInset, 90),
        CASE("Opt_Internal", "Internal_iPLX_OffsetX", "51", internalIPLXOffsetX, 0),
        CASE("Opt_Internal", "Internal_iPLX_OffsetX", "-50", internalIPLXOffsetX, -50),
        CASE("Opt_Internal", "Internal_iPLX_OffsetY", "-51", internalIPLXOffsetY, 0),
        CASE("Opt_Internal", "Internal_RedEye_Mask_Mode", "0", internalRedEyeMaskMode, 1),
        CASE("Opt_Internal", "Internal_RedEye_Mask_Mode", "9", internalRedEyeMaskMode, 3),
        CASE("Opt_Internal", "Internal_MaxAdfScans", "0", internalMaxAdfScans, 9999),
        CASE("Opt_Internal", "Internal_MaxAdfScans", "-3", internalMaxAdfScans, -3),
        CASE("Opt_Internal", "Internal_CarrierIndex", "0", internalCarrierIndex, 1),
        CASE("Opt_General", "General_Gamma_48Bit", "0.3", generalGamma48Bit, 0.4),
        CASE("Opt_General", "General_Gamma_R", "900", generalGammaR, 3),
        CASE("Opt_General", "General_Gamma_T", "0", generalGammaT, 0.4),
        CASE("Opt_General", "General_Gamma_DC", "3.1", generalGammaDC, 3),
        CASE("Opt_General", "General_GammaForHDR", "2", generalGammaForHDR, 0),
        CASE("Opt_General", "General_Q_Factor", "0", generalQFactor, 1),
        CASE("Opt_General", "General_Q_Factor", "2.6", generalQFactor, 2.5),
        CASE("Opt_General", "General_Measure_Units", "9", generalMeasureUnits, 0),
        CASE("Opt_General", "General_Measure_Units", "4", generalMeasureUnits, 4),
        CASE("Opt_General", "General_Measure_Units_I", "2", generalMeasureUnitsI, 0),
        CASE("Opt_General", "General_Measure_Units_A", "-1", generalMeasureUnitsA, 0),
        CASE("Opt_General", "General_Size_SoftMask", "1.5", generalSizeSoftMask, 1),
        CASE("Opt_General", "General_Size_SoftMask", "-1", generalSizeSoftMask, 0),
        CASE("Opt_General", "General_Preview_Light", "0", generalPreviewLight, 2),
        CASE("Opt_General", "General_Preview_Light", "4", generalPreviewLight, 2),
        CASE("Opt_General", "General_Large_Prescan", "3", generalLargePrescan, 1),
        CASE("Opt_Auto", "Auto_MidKep_Fixed_Val", "200", autoMidKepFixedVal, 100),
        CASE("Opt_Auto", "Auto_MidKep_Fixed_Val", "0", autoMidKepFixedVal, 50),
        // Whoever has such values from an older program keeps them.
        CASE("Opt_Auto", "Auto_Threshold_White", "101", autoThresholdWhite, 101),
        CASE("Opt_Auto", "Auto_Threshold_Black_DC", "200", autoThresholdBlackDC, 200),
        CASE("Opt_Auto", "Auto_Light", "51", autoLight, 51),
        CASE("Opt_Auto", "Auto_Shadow", "51", autoShadow, 51),
        CASE("Opt_Auto", "Auto_ColourCase_Remove", "101", autoColourCaseRemove, 101),
        CASE("Opt_Auto", "Auto_AutoFrame_Inset", "81", autoAutoFrameInset, 81),
        CASE("Opt_CMS", "CMS_Input_to_Internal", "3", cmsInputToInternal, 1),
        CASE("Opt_CMS", "CMS_Input_to_Internal", "0", cmsInputToInternal, 1),
        CASE("Opt_CMS", "CMS_Internal_to_Output", "0", cmsInternalToOutput, 1),
        CASE("Opt_CMS", "CMS_Internal_to_Output", "2", cmsInternalToOutput, 1),
        CASE("Opt_CMS", "CMS_Internal_to_Monitor", "2", cmsInternalToMonitor, 0),
        CASE("Opt_CMS", "CMS_Rendering_Intent", "4", cmsRenderingIntent, 0),
        CASE("Opt_CMS", "CMS_Hueshade", "TRUE", cmsHueshade, 0),
        CASE("Opt_Internal", "Internal_Kodachrome", "TRUE", internalKodachrome, 0),
        CASE("Opt_SaveFile", "SaveFile_Batch", "TRUE", saveFileBatch, 0),
        CASE("Opt_SaveFile", "SaveFile_To_Album", "TRUE", saveFileToAlbum, 1),
#undef CASE
    };
    // Key and field need not match: Special_Prescan_Monochrome has no field of its own here, its
    // TRUE arrives as 2 in the colour filter. Some switches stored as TRUE, like
    // Internal_Kodachrome and SaveFile_Batch, must come out as 0, whereas SaveFile_To_Album stays
    // on.
    for (const auto& c : cases) {
        LoadWith(c.group, c.key, c.stored);
        EXPECT_EQ(c.value(), c.expected) << c.key << " " << c.stored;
    }
    // Of each pair the second level.
    for (const auto& [stored, target, range] :
         {std::array{0, 0, 255}, {256, 255, 255}, {200, 200, 200}, {-1, 65535, 65535}}) {
        // These go straight to the repair, without a store. The cast makes 65535 of -1, and that
        // value is kept, while 256 is brought down to 255. Only at 0 do the two fields differ: a
        // target of 0 is valid, a range of 0 becomes 255.
        GeneralSettings settings;
        settings.internalTarget[1] = settings.internalRange[1] = static_cast<uint16_t>(stored);
        RepairGeneralSettings(settings, m_context);
        EXPECT_EQ(settings.internalTarget[1], target) << stored;
        EXPECT_EQ(settings.internalRange[1], range) << stored;
    }
    // A folder or profile that doesn't exist is replaced by one that does, because later work
    // needs something it can open.
    LoadWith("Opt_General", "General_Scratch_Disk", "/no/such/folder/");
    EXPECT_TRUE(std::filesystem::is_directory(LoadText(gGeneralSettings.generalScratchDisk)));
    LoadWith("Opt_CMS", "CMS_Profile_Internal", "/no/such/profile.icc");
    EXPECT_TRUE(std::filesystem::exists(LoadText(gGeneralSettings.cmsProfileInternal)));
    // An empty path is a choice as well and must not be repaired like a wrong one.
    LoadWith("Opt_CMS", "CMS_Profile_Internal", "");
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileInternal), "") << "none was chosen";
    // The temporary stream closes at the end of this statement, so the cut-off text is on disk
    // before the load. Here the profile isn't stored as empty but can't be known at all, and the
    // load has to supply one.
    std::ofstream(makePreferenceFileName(gPreferenceFile, "DFLT")) << "<Preferences><Prefs_Opt";
    LoadGeneralPreferences(m_context);
    EXPECT_NE(LoadText(gGeneralSettings.cmsProfileInternal), "") << "nobody knows";
}

TEST_F(GeneralPreferences, KeepTheChoiceOfFilesForEachKindOfHost) {
    const FourCharCode type = MakeFourCharCode("NSFL");
    // Every byte is 1, so the results can differ only through the length of the record and the
    // kind of host.
    const uint8_t both[] = {1, 1, 1};
    AddResource(gPreferenceFile, type, 129, both, "");
    LoadGeneralPreferences(m_context);
    // Three bytes are not the expected length, and the record is passed over.
    EXPECT_EQ(gGeneralSettings.saveFileBatch, 0);
    // Type and number are the same as before, so the load now finds two bytes in place of three
    // and accepts them.
    AddResource(gPreferenceFile, type, 129, std::span(both).first(2), "");
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.saveFileBatch, 1);
    m_context.isOwnHost = true;
    LoadGeneralPreferences(m_context);
    // The record still says 1, but a program that is its own host doesn't take over the batch
    // choice from it.
    EXPECT_EQ(gGeneralSettings.saveFileBatch, 0);
}

TEST_F(GeneralPreferences, ComeBackAsTheyWereSaved) {
    LoadGeneralPreferences(m_context);
    // The values differ from the defaults on purpose: an option that the save forgot would come
    // back as its default and go unnoticed if it had never been changed. Whoever adds an option to
    // be stored should change it here too.
    WritableGeneralSettings().generalGammaR = 1.8;
    WritableGeneralSettings().saveFileBatch = 1;
    WritableGeneralSettings().internalNegative = 1;
    WritableGeneralSettings().outputWidthLock = 1;
    // So small a number shows whether writing it as text loses digits, since the comparison below
    // is one of bytes.
    WritableGeneralSettings().specialNegAutoHighlight = 0.00012f;
    StoreText(WritableGeneralSettings().specialAlbumFolder, "/albums/");
    WritableTonePointLocks()[2] = 0;
    WritableToolPreferences().colorBalanceGear = 3;
    WritableGreyConversionSettings().weights = {0.5, 0.25, 0.25};
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    const GeneralSettings saved = gGeneralSettings;

    // Without these resets the load could leave the old values in memory and the test would pass
    // with nothing read.
    WritableGeneralSettings() = {};
    WritableToolPreferences() = {};
    WritableTonePointLocks() = kAllTonePoints;
    WritableGreyConversionSettings() = {};
    LoadGeneralPreferences(m_context);
    // Compares the whole structure byte by byte, so numbers must survive their way through the
    // text exactly, not just nearly.
    EXPECT_EQ(std::memcmp(&gGeneralSettings, &saved, sizeof(saved)), 0);
    EXPECT_EQ(gTonePointLocks[2], 0);
    EXPECT_EQ(gToolPreferences.colorBalanceGear, 3);
    EXPECT_EQ(gGreyConversionSettings.weights[0], 0.5);
    // The folder name already ends in a separator, as the plain joining needs. The file holds the
    // album folder with two folders added below it, and no line end after them.
    std::ifstream path(*CreatePrefsFolder() + "QuillomerePath.txt");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(path), {}), "/albums/Quillomere/Albums/");

    // Weights have to add up to 1. The first set did, 0.5 + 0.25 + 0.25; this one gives 1.1, so
    // the load drops it and 0.59 appears, which nobody stored.
    WritableGreyConversionSettings().weights = {0.5, 0.5, 0.1};
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGreyConversionSettings.weights[1], 0.59);
}

// A second program works with copies of the stores, and must not change the options of the first.
TEST_F(GeneralPreferences, OfACopyEndWithIt) {
    LoadGeneralPreferences(m_context);
    WritableGeneralSettings().generalGammaR = 1.8;
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    // The path is noted before OpenCopy, since afterwards the same object stands for the copy and
    // no longer leads to the first store.
    const std::string store = gPreferenceFile.Path();
    gPreferenceFile.OpenCopy(gPreferenceFile);
    WritableGeneralSettings().generalGammaR = 2;
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.generalGammaR, 2);
    // Back in the first store the gamma must be 1.8 again: the 2 was saved into the copy only.
    gPreferenceFile.Open(store);
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.generalGammaR, 1.8);
}

// What was cut off is that of the factory now, and the next save would replace the rest.
TEST_F(GeneralPreferences, ThatAreDamagedAreKeptAside) {
    const std::string path = makePreferenceFileName(gPreferenceFile, "DFLT");
    const test::AlertList alerts;
    // Both a document that breaks off after its opening tags and an empty file count as damaged,
    // not as one without options.
    for (const char* text : {"<Preferences><Prefs_Options>", ""}) {
        ASSERT_TRUE(SaveFileAtomically(path, std::string(text)));
        LoadGeneralPreferences(m_context);
        LoadGeneralPreferences(m_context);
    }
    // Four loads met damage, two for each text, yet the person is told a single time.
    ASSERT_EQ(alerts.texts.size(), 1u) << "once in a run";
    EXPECT_TRUE(std::filesystem::exists(path + ".damaged"));
}

TEST_F(GeneralPreferences, StayWhenTheyCannotBeReadOnce) {
    // The alert expected when the options can't be read and no earlier values are known.
    const std::string text = LoadString(60305);
    [[maybe_unused]] const auto withTooManyFiles = [&] {
        // Lives only as long as the load beside it, so files can be opened again when the lambda
        // returns.
        const test::NoOpenFiles silence;
        LoadGeneralPreferences(m_context);
    };
    // As on a network disk that doesn't answer, nobody can say whether the file is there.
    const auto withoutFolder = [&] {
        const auto folder = std::filesystem::path(gPreferenceFile.Path()).parent_path();
        const auto aside = folder.string() + " aside";
        std::filesystem::rename(folder, aside);
        // A link to itself makes opening fail with an error other than "not found". Merely moving
        // the folder away would look like a first start, for which the defaults are right.
        std::filesystem::create_symlink(folder, folder);  // leads nowhere else
        LoadGeneralPreferences(m_context);
        // Removes the link and not what it points to. It must go before the folder is renamed
        // back, because its name would still be taken.
        std::filesystem::remove(folder);
        std::filesystem::rename(aside, folder);
    };
    const std::function<void()> ways[] = {
#ifndef __SANITIZE_ADDRESS__  // it looks at objects through a pipe, which is a file
        withTooManyFiles,
#endif
        withoutFolder};
    // The value to be kept, 1.5, differs from the 2.2 that a load without knowledge gives, so the
    // two outcomes can be told apart.
    LoadWith("Opt_General", "General_Gamma_R", "1.5");
    const std::string before = makePreferenceFileName(gPreferenceFile, "DFLT");
    for (const auto& loadUnreadable : ways) {
        test::AlertList alerts;
        // The end of each round closes the file, and the second data home is gone by then, so each
        // round opens the first store again.
        gPreferenceFile.Open(*CreatePrefsFolder() + GetAppPrefFileName());
        LoadGeneralPreferences(m_context);
        // The load before this one succeeded, so the values in memory are known to be those of
        // this store. They stay, and no alert is needed.
        loadUnreadable();
        EXPECT_EQ(gGeneralSettings.generalGammaR, 1.5);
        EXPECT_EQ(alerts.texts, std::vector<std::string>());

        // The next run can't read them at its start, and doesn't know them.
        const test::DataHome home;
        ASSERT_TRUE(OpenPreferenceFile());
        const std::string document = makePreferenceFileName(gPreferenceFile, "DFLT");
        std::filesystem::copy_file(before, document);
        loadUnreadable();
        // The second failure checks that the alert isn't repeated.
        loadUnreadable();
        EXPECT_EQ(gGeneralSettings.generalGammaR, 2.2);
        EXPECT_EQ(alerts.texts, std::vector{text});
        // Reports success, yet must not write the stand-by defaults over a document that was never
        // read. The next load proves it by finding 1.5 and not 2.2.
        EXPECT_TRUE(SaveGeneralPreferences(m_context));
        LoadGeneralPreferences(m_context);
        EXPECT_EQ(gGeneralSettings.generalGammaR, 1.5);
        // Closed while its home still exists, since that goes at the end of this round.
        gPreferenceFile.Close();
    }
}

// A disk that is away at one start must not cost the person the choice of what lies on it.
TEST_F(GeneralPreferences, KeepTheChoiceOfFilesThatAreAwayForAWhile) {
    const test::TempFolder folder;
    const std::string disk = folder.File("disk"), aside = folder.File("aside");
    const std::string working = disk + "/working.icc", output = disk + "/output.icc";
    const std::string grey = disk + "/grey.icc", scratch = disk + "/scratch/";
    std::filesystem::create_directories(scratch);
    LoadGeneralPreferences(m_context);
    // The profile supplied by the program serves twice: as a real profile to copy, and as the one
    // expected whenever the chosen profile is away.
    const std::string standard = LoadText(gGeneralSettings.cmsProfileInternal);
    for (const std::string& path : {working, grey, output})
        std::filesystem::copy_file(standard, path);
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    StoreText(WritableGeneralSettings().cmsProfileGrey, grey);
    StoreText(WritableGeneralSettings().cmsProfilePrinter, output);
    StoreText(WritableGeneralSettings().generalScratchDisk, scratch);
    WritableGeneralSettings().cmsInternalToOutput = kProfileOutput;
    ASSERT_TRUE(SaveGeneralPreferences(m_context));

    test::AlertList alerts;
    // Renaming the parent folder plays the disk that is away: the files vanish together with the
    // folder they lie in, which is what tells this case from a deletion.
    std::filesystem::rename(disk, aside);
    // Two starts with a save after each, because the danger lies in the save: it must not replace
    // the remembered paths by the substitutes now in use. The second start shows that they outlast
    // it.
    for (int start = 0; start < 2; ++start) {
        LoadGeneralPreferences(m_context);
        EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileInternal), standard);
        EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileGrey), "");
        // Output through a profile can't work without that profile, so the way of output changes
        // along with it and has to be remembered too.
        EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kRgbOutput);
        EXPECT_TRUE(std::filesystem::is_directory(LoadText(gGeneralSettings.generalScratchDisk)));
        // A real change makes sure that saving in this state still works for everything else; it
        // is looked for after the disk has returned.
        WritableGeneralSettings().generalGammaR = 1.8;
        ASSERT_TRUE(SaveGeneralPreferences(m_context));
    }
    // One alert for both starts, with the missing profiles in the order working, grey, output.
    ASSERT_EQ(alerts.texts.size(), 1u);
    EXPECT_NE(alerts.texts[0].find(working + "\n" + grey + "\n" + output), std::string::npos);

    std::filesystem::rename(aside, disk);
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.generalGammaR, 1.8);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileInternal), working);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileGrey), grey);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfilePrinter), output);
    EXPECT_EQ(LoadText(gGeneralSettings.generalScratchDisk), scratch);
    EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kProfileOutput);

    // What the person chooses meanwhile counts, and so does the factory's choice.
    std::filesystem::rename(disk, aside);
    LoadGeneralPreferences(m_context);
    // A new choice made while the disk is away wins over the remembered one. Only this option is
    // affected: the path of the output profile still comes back.
    WritableGeneralSettings().cmsInternalToOutput = kLabOutput;
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    std::filesystem::rename(aside, disk);
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(gGeneralSettings.cmsInternalToOutput, kLabOutput);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfilePrinter), output);

    std::filesystem::rename(disk, aside);
    LoadGeneralPreferences(m_context);
    // Drops what was remembered, so the return of the disk changes nothing and the standard
    // profile stays.
    ForgetChosenFiles();
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    std::filesystem::rename(aside, disk);
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileInternal), standard);

    // Deleted in a folder that is there, it doesn't come back.
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    // The folder is still there this time, so the missing file counts as deleted. The choice is
    // given up at the next load and save, and a file put back later under the same name doesn't
    // revive it.
    std::filesystem::remove(working);
    LoadGeneralPreferences(m_context);
    ASSERT_TRUE(SaveGeneralPreferences(m_context));
    std::filesystem::copy_file(standard, working);
    LoadGeneralPreferences(m_context);
    EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileInternal), standard);
}

TEST_F(GeneralPreferences, ReportWhatCouldNotBeSaved) {
    LoadGeneralPreferences(m_context);
    // With the store closed, both saves must return false.
    gPreferenceFile.Close();
    EXPECT_FALSE(SaveGeneralPreferences(m_context));
    EXPECT_FALSE(SaveSessionSettings({.transparent = true}, m_context));
    // The change of kind waits for the save: had it gone ahead, the frames on hand would count as
    // those of the other kind.
    EXPECT_FALSE(gOriginalKind.transparent);
}

TEST_F(GeneralPreferences, SessionKeepsTheFramesOfEachKindApart) {
    WritableFrameSource().preview.imageWidth = 10;
    WritableFrameSource().preview.imageHeight = 5;
    InitSessionSettings(m_context);
    ASSERT_EQ(gFrameList.size(), 1u);
    // A new session begins with one frame over the whole preview, 10 by 5.
    EXPECT_EQ(gDefaultFrameSettings.frameRect, (DoubleRect{0, 0, 10, 5}));
    CurrentFrame().frameRect = {1, 1, 2, 2};
    // Two frames, one of them altered, make this kind differ from a fresh one both in number and
    // in place.
    gFrameList.push_back(CurrentFrame());
    // The argument is the kind to change to. The frames on hand are stored under the old kind
    // first, and the new one, having none yet, starts with the default frame.
    ASSERT_TRUE(SaveSessionSettings({.transparent = true}, m_context));
    EXPECT_EQ(gFrameList.size(), 1u);
    EXPECT_EQ(CurrentFrame().frameRect, (DoubleRect{0, 0, 10, 5}));
    ASSERT_TRUE(SaveSessionSettings({}, m_context));
    EXPECT_EQ(gFrameList.size(), 2u);
    EXPECT_EQ(CurrentFrame().frameRect, (DoubleRect{1, 1, 2, 2}));
    // TearDown doesn't reset the frame source, so the tests that set it do so themselves.
    WritableFrameSource() = {};
}

TEST_F(GeneralPreferences, SessionTakesOverFramesOfOlderVersions) {
    WritableFrameSource().preview.imageWidth = 10;
    WritableFrameSource().preview.imageHeight = 5;
    // Version 6 ended before the layers of selective colour.
    std::vector<uint8_t> old(2076);
    // Offsets and size belong to the old layout and must not follow changes of FrameSettings: the
    // version lies at 0, the four doubles of the rectangle at 880 to 911.
    WriteField(std::span(old), 0, int32_t{6});
    const double rect[] = {1, 1, 2, 2};
    std::memcpy(old.data() + 880, rect, sizeof rect);
    const FourCharCode type = MakeFourCharCode("EFrA");
    // Has to be in the store before InitSessionSettings, which reads it there. The rest of the
    // record is zero.
    ASSERT_TRUE(AddResource(gSessionFile, type, 16000, old, "Frame"));
    InitSessionSettings(m_context);
    // A default frame would be {0, 0, 10, 5}, so this rectangle can only come from the old record.
    EXPECT_EQ(CurrentFrame().frameRect, (DoubleRect{1, 1, 2, 2}));
    // The record was also written back in the present size, and the conversion isn't needed again.
    EXPECT_EQ(GetResourceSize(gSessionFile, type, 16000), sizeof(FrameSettings));
    WritableFrameSource() = {};
}

}  // namespace
}  // namespace qm
