/*
 * Checks how a result gets its file name from the chosen path, the frame's own name, the counter
 * and the writer, and which file types a frame may be saved as. MakeOutputFileName is asked about
 * one file at a time, while MakeBatchFileNames is also tried against files in temporary folders,
 * because it avoids some names that are taken. Settings are local objects that are passed in.
 * Tests that change the open picture, the frame source, the store or the count of unnamed saves
 * put them back or close them at their end.
 */
#include "engine/batch/output_names.h"

#include <gtest/gtest.h>

#include "engine/base/files/atomic_file.h"
#include "engine/base/scoped_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "support/small_files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The bits decide which types are offered; the tests use 1, 8 and 16.
FrameSettings ColorFrame(int bits) {
    FrameSettings frame;
    frame.imageKind = kColorImageKind;
    frame.bitsPerChannel = static_cast<uint8_t>(bits);
    return frame;
}

// The flag is set even for an empty name, so a test can tell an unusable name from a missing one.
FrameSettings NamedFrame(const char* name) {
    FrameSettings frame = ColorFrame(8);
    frame.hasOwnName = 1;
    StoreText(frame.outputName, name);
    return frame;
}

TEST(OutputNames, BatchesCountFromTheirOffset) {
    GeneralSettings settings;
    settings.saveFileBatch = 1;
    settings.saveFileResetFileExtID = 0;
    settings.saveFileSaveFileExtID = 10;
    // The counter is offset plus index, 10 + 3 = 13, and part 2 adds the M of its plate. A path
    // with naming codes and a plain one give the same name.
    const OutputNameRequest plate{WriterKind::Eps, 2, 3, false, std::nullopt};
    for (const char* path : {"/out/%nWBatch Pict%Ix04-1-01.tif", "/out/Batch Pict.tif"}) {
        EXPECT_EQ(MakeOutputFileName(path, plate, ColorFrame(8), settings),
                  "/out/Batch Pict0013M.eps");
    }
    settings.saveFileResetFileExtID = 1;
    settings.generalAppendImageNoBatch = 1;
    // With the reset on, the offset of 10 no longer counts. The number comes from the last value,
    // which starts at zero, so 41 gives 0042, and neither the index 3 nor the frame's own name is
    // used.
    const OutputNameRequest numbered{WriterKind::Tiff, 0, 3, true, 41};
    EXPECT_EQ(MakeOutputFileName("/out/a", numbered, NamedFrame("own"), settings),
              "/out/a0042.tif");
}

TEST(OutputNames, ABatchHasTheSameNamesWhenItIsRunAgain) {
    const test::TempFolder folder;
    GeneralSettings settings;
    settings.saveFileBatch = 1;
    // Capitals don't make names different. "Twin" meets "twin" and becomes "Twin_1", which in turn
    // takes the name of the third frame, so that one becomes "twin_1_1".
    const FrameList frames{NamedFrame("twin"), NamedFrame("Twin"), NamedFrame("twin_1")};
    const std::vector expected{folder.File("twin.tif"), folder.File("Twin_1.tif"),
                               folder.File("twin_1_1.tif")};
    // In the second run the files of the first are there, and the names must still be the same: a
    // batch may replace its own results.
    for (int run = 0; run < 2; ++run) {
        const auto names = MakeBatchFileNames(folder.File("x"), WriterKind::Tiff, frames, settings);
        EXPECT_EQ(names, expected);
        for (const std::string& name : names) SaveFileAtomically(name, std::string("x"));
    }
}

// Copied to most memory sticks, one of them would replace the other.
TEST(OutputNames, NoResultHasTheNameOfACamerasPictureInOtherCapitals) {
    const test::TempFolder folder;
    SaveFileAtomically(folder.File("KÄTHE_0007.JPG"), std::string("a camera's"));
    GeneralSettings settings;
    settings.saveFileBatch = 1;
    // The comparison has to ignore capitals beyond ASCII as well, as in Ä and ä. In the second run
    // "Käthe_0007_1.jpg" exists with exactly the name that is wanted, so the count doesn't go on
    // to 2.
    for (int run = 0; run < 2; ++run) {
        const auto names = MakeBatchFileNames(folder.File("x"), WriterKind::Jpeg,
                                              {NamedFrame("Käthe_0007")}, settings);
        EXPECT_EQ(names, std::vector{folder.File("Käthe_0007_1.jpg")});
        SaveFileAtomically(names.front(), std::string("a result"));
    }
    // A single save takes its name from the path, not from a frame, and gives way in the same
    // manner.
    settings.saveFileBatch = 0;
    EXPECT_EQ(MakeBatchFileNames(folder.File("Käthe_0007.jpg"), WriterKind::Jpeg, {ColorFrame(8)},
                                 settings),
              std::vector{folder.File("Käthe_0007_1.jpg")});
}

// People save beside the original, under the name that is proposed.
TEST(OutputNames, AResultStandsBesideItsOriginal) {
    const test::TempFolder folder;
    // Declared after the folder, so the open picture's path is put back before the folder goes.
    const ScopedValue original(WritableCurrentImage().path, folder.File("view_7.jpg"));
    SaveFileAtomically(gCurrentImage.path, std::string("a photograph"));
    GeneralSettings settings;
    for (const int isBatch : {0, 1}) {
        settings.saveFileBatch = isBatch;
        const auto make = [&](const std::string& path, WriterKind writer) {
            return MakeBatchFileNames(path, writer, {NamedFrame("view_7")}, settings).front();
        };
        // "view_8.jpg" may be the next photograph.
        EXPECT_EQ(make(folder.File("view_7.jpg"), WriterKind::Jpeg), folder.File("view_7_1.jpg"));
        // Another extension or another folder makes it another file, so the name stays as it was
        // chosen.
        EXPECT_EQ(make(folder.File("view_7.tif"), WriterKind::Tiff), folder.File("view_7.tif"));
        EXPECT_EQ(make("/out/view_7.jpg", WriterKind::Jpeg), "/out/view_7.jpg");
    }
}

// A frame that is named like the open picture counts as unnamed when there are several. The number
// is the frame's place in the list: the third one gets 0003, although the second used no number. A
// frame that is alone keeps the picture's name.
TEST(OutputNames, ABatchNumbersAllFramesThatNobodyNamed) {
    GeneralSettings settings;
    settings.saveFileBatch = 1;
    WritableFrameSource().displayName = "strip.jpg";
    FrameList frames{ColorFrame(8), NamedFrame("harbour"), NamedFrame("strip")};
    EXPECT_EQ(
        MakeBatchFileNames("/out/boats.tif", WriterKind::Tiff, frames, settings),
        (std::vector<std::string>{"/out/boats0001.tif", "/out/harbour.tif", "/out/boats0003.tif"}));
    frames = {NamedFrame("strip")};
    EXPECT_EQ(MakeBatchFileNames("/out/boats.tif", WriterKind::Tiff, frames, settings),
              (std::vector<std::string>{"/out/strip.tif"}));
    // The frame source is shared, so its name must not reach later tests.
    WritableFrameSource() = {};
}

// Index 0 asks for the temporary file, whatever the path says. A part shows in the extension, as
// in .tm3 and .p07, and a writer without an extension of its own leaves the one in the path.
TEST(OutputNames, ExtensionsAndTemporaryFiles) {
    struct Case {
        WriterKind writer;
        int part;
        int index;
        const char* expected;
    };
    const Case cases[] = {
        {WriterKind::Tiff, 0, 0, "/out/~QMTemp.tif"}, {WriterKind::Eps, 3, 0, "/out/~QMTemp.tm3"},
        {WriterKind::Tiff, 0, 1, "/out/a.tif"},       {WriterKind::Eps, 0, 1, "/out/a.eps"},
        {WriterKind::Jpeg, 0, 1, "/out/a.jpg"},       {WriterKind::Raw, 0, 1, "/out/a.raw"},
        {WriterKind::Pdf, 0, 1, "/out/a.pdf"},        {WriterKind::Pdf, 7, 1, "/out/a.p07"},
        {WriterKind{5}, 0, 1, "/out/a.xyz"},
    };
    for (const Case& c : cases) {
        const OutputNameRequest request{c.writer, c.part, c.index, false, std::nullopt};
        EXPECT_EQ(MakeOutputFileName("/out/a.xyz", request, ColorFrame(8), {}), c.expected);
    }
}

// An own name loses the extension .jpg but keeps .psd as part of the name. One that leads to other
// folders and an empty one are passed over for the name in the path.
TEST(OutputNames, AFramesOwnNameCountsWhenItIsAFileName) {
    const std::pair<const char*, const char*> cases[] = {
        {"Scan01.jpg", "/out/Scan01.tif"},
        {"Scan01.psd", "/out/Scan01.psd.tif"},
        {"../../etc/passwd", "/out/a.tif"},
        {"", "/out/a.tif"},
    };
    const OutputNameRequest request{WriterKind::Tiff, 0, 1, false, std::nullopt};
    for (const auto& [own, expected] : cases) {
        EXPECT_EQ(MakeOutputFileName("/out/a.tif", request, NamedFrame(own), {}), expected);
    }
    GeneralSettings settings;
    // In a batch that ignores the names of frames, even a usable own name gives way to the
    // counter.
    settings.saveFileBatch = 1;
    settings.saveFileIgnoreFrameNames = 1;
    EXPECT_EQ(MakeOutputFileName("/out/a.tif", request, NamedFrame("own"), settings),
              "/out/a0001.tif");
}

TEST(OutputNames, TheStoreRemembersNamesAndPlaces) {
    const test::TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("store.prf")));
    EXPECT_EQ(ReadBatchBaseName(), "Batch Pict");
    EXPECT_TRUE(WriteBatchBaseName("%nWTrip"));
    EXPECT_EQ(ReadBatchBaseName(), "%nWTrip");

    EXPECT_EQ(ReadOutputLocation(), std::nullopt);
    EXPECT_TRUE(WriteOutputLocation("/out/a.tif"));
    EXPECT_EQ(ReadOutputLocation(), "/out/a.tif");
    // This path has 256 characters and is refused. The next one is stored, but it is no place that
    // can be used here, so reading finds none.
    EXPECT_FALSE(WriteOutputLocation("/" + std::string(255, 'a')));
    EXPECT_TRUE(WriteOutputLocation("C:\\Out\\a.tif"));
    EXPECT_EQ(ReadOutputLocation(), std::nullopt);
    {
        // Pictures can still go onto another disk.
        const test::SmallFiles home(1000);
        // The place must be remembered although files can't grow as usual while `home` exists.
        EXPECT_TRUE(WriteOutputLocation("/other/a.tif"));
        EXPECT_EQ(ReadOutputLocation(), "/other/a.tif");
    }
    EXPECT_TRUE(WriteOutputLocation("/out/a.tif"));
    EXPECT_EQ(ReadOutputLocation(), "/out/a.tif");

    const FourCharCode counterType = MakeFourCharCode("NBat");
    // Without a stored counter, the reset adds none. With one, it clears the first two bytes and
    // leaves the others alone.
    ResetBatchCounter();
    EXPECT_EQ(CountResources(gPreferenceFile, counterType), 0);
    const uint8_t old[] = {5, 1, 7, 8};
    ASSERT_TRUE(AddResource(gPreferenceFile, counterType, 1, old, ""));
    ResetBatchCounter();
    const auto data = ViewResource(gPreferenceFile, counterType, 1).value();
    EXPECT_EQ(std::vector<uint8_t>(data.begin(), data.end()), (std::vector<uint8_t>{0, 0, 7, 8}));
    gPreferenceFile.Close();
}

// Taking back more saves than were counted stops at the first number. A frame's own name goes
// before the counted one.
TEST(OutputNames, UnnamedSavesAreCounted) {
    EXPECT_EQ(GetDefaultOutputName(ColorFrame(8), {}), "Untitled-1");
    CountUnnamedSave();
    EXPECT_EQ(GetDefaultOutputName(ColorFrame(8), {}), "Untitled-2");
    TakeBackUnnamedSave();
    TakeBackUnnamedSave();
    EXPECT_EQ(GetDefaultOutputName(ColorFrame(8), {}), "Untitled-1");
    EXPECT_EQ(GetDefaultOutputName(NamedFrame("own"), {}), "own");
}

// Joins each type's number and pattern in the order offered, so one comparison covers the choice,
// the order and the patterns.
std::string OfferedTypes(const FrameSettings& frame, const GeneralSettings& settings) {
    const FrameSettings* const frames[] = {&frame};
    std::string patterns;
    for (const auto& entry : BuildOutputTypeFilter(false, std::nullopt, frame, frames, settings)) {
        patterns += std::to_string(static_cast<int>(entry.type)) + entry.pattern + " ";
    }
    return patterns;
}

// Sixteen bits leave out PDF and EPS, and one bit leaves TIFF alone. CMYK output exchanges PDF for
// a second kind of EPS.
TEST(OutputTypes, FramesAllowDifferentTypes) {
    const GeneralSettings rgb;
    GeneralSettings cmyk;
    cmyk.generalColourModelRGBModel = 0;
    GeneralSettings lab;
    lab.cmsInternalToOutput = 4;
    EXPECT_EQ(OfferedTypes(ColorFrame(16), rgb), "0*.tif 3*.jpg ");
    EXPECT_EQ(OfferedTypes(ColorFrame(8), rgb), "0*.tif 3*.jpg 5*.pdf 2*.eps ");
    EXPECT_EQ(OfferedTypes(ColorFrame(8), cmyk), "0*.tif 3*.jpg 1*.eps 2*.eps ");
    EXPECT_EQ(OfferedTypes(ColorFrame(8), lab), "0*.tif 2*.eps ");
    EXPECT_EQ(OfferedTypes(ColorFrame(1), rgb), "0*.tif ");
    FrameSettings withInfrared = ColorFrame(16);
    // The infrared channel restricts the types once the frame is also unprocessed; then TIFF
    // remains. A result of 0 means that the type is allowed, and other numbers tell different
    // reasons against it.
    withInfrared.hdrInfrared = 1;
    EXPECT_EQ(CheckOutputTypeForFrame(OutputType::Jpeg, withInfrared, rgb), 0) << "only with HDR";
    withInfrared.hdrOutput = 1;
    EXPECT_EQ(OfferedTypes(withInfrared, rgb), "0*.tif ");
    EXPECT_EQ(CheckOutputTypeForFrame(OutputType::Tiff, withInfrared, rgb), 0);
    EXPECT_EQ(CheckOutputTypeForFrame(OutputType::Jpeg, withInfrared, rgb), 62498);
    EXPECT_EQ(CheckOutputTypeForFrame(OutputType::Epsf, ColorFrame(1), rgb), 1633);
}

TEST(OutputTypes, ExtensionsMustMatchWhole) {
    EXPECT_EQ(ExtensionToOutputType(".jpeg"), OutputType::Jpeg);
    EXPECT_EQ(ExtensionToOutputType(".eps"), OutputType::Tiff);
    // The beginning of a known extension isn't enough, and an empty one gives no type.
    EXPECT_EQ(ExtensionToOutputType(".jp"), std::nullopt);
    EXPECT_EQ(ExtensionToOutputType(""), std::nullopt);
}

}  // namespace
}  // namespace qm
