// What a frame becomes when another kind of image, a motive or stored settings are chosen for it.
#include "engine/session/image_types.h"

#include <gtest/gtest.h>

#include <span>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_findings.h"
#include "engine/session/session_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/tone/motive_presets.h"
#include "support/data_home.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

FrameNumberContext MakeContext() {
    FrameNumberContext context;
    context.lowestStep = 100;
    context.highestStep = 4800;
    context.smallestScale = 50;
    context.largestScale = 200;
    return context;
}

// The numbers fit together: 150 for output, times a quality factor of 1.5, at a scale of 100
// percent, is the input resolution of 225. The tests below rely on that.
FrameSettings MakeFrame() {
    FrameSettings frame;
    frame.version = kFrameSettingsVersion;
    frame.inputResolution = 225;
    frame.outputResolution = 150;
    frame.qFactor = 1.5;
    frame.scaleX = frame.scaleY = 100;
    frame.bitsPerChannel = 8;
    frame.imageKind = kColorImageKind;
    return frame;
}

TEST(ImageTypes, AreFoundAgain) {
    FrameSettings frame = MakeFrame();
    // One frame passes through all nine types in turn, so each must also clear whatever the one
    // before it left behind.
    for (int type = 1; type <= 9; ++type) {
        SetImageType(frame, static_cast<ImageType>(type), 1.5, MakeContext());
        EXPECT_EQ(static_cast<int>(GetImageType(frame)), type);
    }
}

TEST(ImageTypes, LineArtHasOnePixelForEachLineAndStandsUpright) {
    FrameSettings frame = MakeFrame();
    frame.sharpenMode = static_cast<uint8_t>(SharpenMode::Usm);
    frame.unrotatedRect = {1, 1, 2, 3};
    frame.fineRotation = 0.2F;
    SetImageType(frame, ImageType::kLineArt, 1.5, MakeContext());
    // With a factor of 1 the input resolution equals that of the output, 150 at 100 percent.
    EXPECT_EQ(frame.inputResolution, 150);
    EXPECT_EQ(frame.qFactor, 1);
    EXPECT_EQ(frame.sharpenMode, 0);
    EXPECT_EQ(frame.fineRotation, 0);
    // Without its rotation the frame goes back to the rectangle it had before it was turned.
    EXPECT_EQ(frame.frameRect, frame.unrotatedRect);

    SetImageType(frame, ImageType::kGrey8, 1.5, MakeContext());
    // The factor handed in counts again, 150 * 1.5, so line art leaves no lasting mark on the
    // resolution.
    EXPECT_EQ(frame.inputResolution, 225);
}

TEST(ImageTypes, ResolutionStaysInTheLimitsOfTheScales) {
    FrameSettings frame = MakeFrame();
    frame.scaleX = 50;
    frame.scaleY = 200;
    frame.inputResolution = 9600;
    SetImageType(frame, ImageType::kGrey8, 1.5, MakeContext());
    // 9600 is cut to highestStep. The output resolution follows, 4800 / 1.5 = 3200, and neither
    // the 50 nor the 200 percent shows in it.
    EXPECT_EQ(frame.inputResolution, 4800);
    EXPECT_EQ(frame.outputResolution, 3200);
    frame.inputResolution = 20;
    SetImageType(frame, ImageType::kColor8, 1.5, MakeContext());
    // 20 lies below lowestStep, which takes its place.
    EXPECT_EQ(frame.inputResolution, 100);
}

// Scans of black-and-white film begin as colour.
TEST(ImageTypes, TakeTheTonesAlong) {
    FrameSettings frame = MakeFrame();
    // Leaves the master block alone, so the 30 found there afterwards can only have come from the
    // colour channels.
    for (ToneChannelBlock& block : std::span(frame.toneBlocks).subspan(kRedTone))
        block.shadowPoint = 30;
    SetImageType(frame, ImageType::kGrey8, 1.5, MakeContext());
    EXPECT_EQ(frame.toneBlocks[kMasterTone].shadowPoint, 30);
}

TEST(ImageTypes, InfraredGivesTheDustRemovalBack) {
    FrameSettings frame = MakeFrame();
    frame.dustMode = 1;
    SetImageType(frame, ImageType::kColorHdrInfrared, 1.5, MakeContext());
    // A second infrared type in a row is the delicate step: the dust mode is already 4, and
    // remembering that one would lose the 1 that has to come back.
    SetImageType(frame, ImageType::kGreyHdrInfrared, 1.5, MakeContext());
    EXPECT_EQ(frame.dustMode, 4);
    SetImageType(frame, ImageType::kColor16, 1.5, MakeContext());
    EXPECT_EQ(frame.dustMode, 1);
    EXPECT_EQ(frame.hdrOutput, 0);
}

TEST(ImageTypes, AreOfferedByThePicture) {
    CurrentImage image;
    image.info.info.bitsPerSample = 8;
    using enum ImageType;
    EXPECT_EQ(GetOfferedImageTypes(image, kColor8), (std::vector{kColor8, kGrey8}));
    // Line art is offered here only because the frame already has that type; the same picture
    // didn't offer it before.
    EXPECT_EQ(GetOfferedImageTypes(image, kLineArt), (std::vector{kColor8, kGrey8, kLineArt}));
    // A deep picture adds the 16-bit and HDR types, but none with infrared.
    image.isDeep = true;
    EXPECT_EQ(GetOfferedImageTypes(image, kColor8),
              (std::vector{kColor8, kGrey8, kColor16, kGrey16, kColorHdr, kGreyHdr}));
    EXPECT_EQ(GetImageTypeName(kColor8, true), "48->24 Bit Colour");
    EXPECT_EQ(GetImageTypeName(kGrey8, false), "8 Bit Grayscale");
}

TEST(FrameMarks, TellWhichCorrectionsAct) {
    const GeneralSettings settings;
    FrameSettings frame = MakeFrame();
    frame.imageKind = 0;
    UpdateFrameModifiedFlags(frame, settings);
    EXPECT_EQ(frame.curvesChanged + frame.rangesChanged + frame.selectiveColorChanged +
                  frame.globalColorChanged,
              0);
    // 34 still rounds to 87 percent of black, 35 doesn't.
    frame.toneBlocks[kMasterTone].inputs[1] = 34;
    UpdateFrameModifiedFlags(frame, settings);
    EXPECT_EQ(frame.curvesChanged, 0);
    frame.toneBlocks[kMasterTone].inputs[1] = 35;
    frame.toneBlocks[kRedTone].shadowPoint = 9;  // of no meaning for a grey frame
    UpdateFrameModifiedFlags(frame, settings);
    EXPECT_EQ(frame.curvesChanged, 1);
    EXPECT_EQ(frame.rangesChanged, 0);
    // The tones are the same as before, only the kind changes. A grey frame is judged by its
    // master block and a colour frame by its channels, so the two marks change places.
    frame.imageKind = kColorImageKind;
    UpdateFrameModifiedFlags(frame, settings);
    EXPECT_EQ(frame.curvesChanged, 0);
    EXPECT_EQ(frame.rangesChanged, 1);
}

TEST(Motives, GiveWayWhenTheTonesNoLongerMatch) {
    const ResourceFile none;
    GeneralSettings settings;
    FrameSettings frame = MakeFrame();
    // Sets the motive as if it had been chosen and returns the one that the tones bear out.
    const auto find = [&](int motive) {
        frame.imageType = static_cast<uint8_t>(motive);
        return int{MatchMotivePreset(frame, none, settings, false)};
    };
    // Fresh tones fit the evening motive, so the choice stays. They don't fit the next two, which
    // give way to the standard one.
    EXPECT_EQ(find(kEveningMotive), kEveningMotive);
    EXPECT_EQ(find(kLandscapeMotive), kStandardMotive);
    EXPECT_EQ(find(kUserDefinedMotive), kStandardMotive);
    for (ToneChannelBlock& block : frame.toneBlocks) block.contrast = 15;
    // The result needn't be the standard motive: with a contrast of 15 throughout, the tones are
    // those of the landscape.
    EXPECT_EQ(find(kSnowMotive), kLandscapeMotive);
    // With automatic contrast the 15 no longer counts against the snow motive. Shadows still do,
    // as the change of one channel shows.
    settings.autoContrast = 1;
    EXPECT_EQ(find(kSnowMotive), kSnowMotive);
    frame.toneBlocks[kBlueTone].shadowPoint = 4;
    EXPECT_NE(find(kSnowMotive), kSnowMotive);
}

TEST(SettingsSets, AreFoundWhateverThePlaceAndNameOfTheFrame) {
    const test::DataHome home;
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store")));
    WritableFrameSource() = {};
    WritableFrameSource().preview.imageWidth = WritableFrameSource().preview.imageHeight = 10;
    WritableFrameSource().xResolution = 300;
    FrameSettings frame = MakeFrame();
    frame.lockPixelDimension = 1;
    PlaceFrame(frame, {0, 0, 4, 3});
    const auto first = SaveSettingsSet(store, "Warm", frame);
    ASSERT_TRUE(first);
    // The set is found by comparing contents, so the frame itself needs no note of the set it came
    // from.
    EXPECT_EQ(MatchSettingsSet(store, frame), first);
    PlaceFrame(frame, {2, 1, 3, 2}, 0.1);
    EXPECT_EQ(MatchSettingsSet(store, frame), first);
    // What was measured on the film there, and retouched, isn't part of a set either.
    frame.filmMask = {0.5F, 0.4F, 0.3F};
    frame.cloningOn = 1;
    frame.hasOwnName = 1;
    frame.outputName = {'a'};
    EXPECT_EQ(MatchSettingsSet(store, frame), first);
    // Nor is how the camera stood.
    frame.rotation = 1;
    EXPECT_EQ(MatchSettingsSet(store, frame), first);
    // With the geometry taken from the frame, loading leaves its rotation of 1 alone.
    ASSERT_TRUE(LoadSettingsSet(store, *first, frame, GeometryFrom::kFrame, gFrameSource));
    EXPECT_EQ(frame.rotation, 1);
    // The kind of image does belong to a set, so this change ends the match.
    frame.imageKind = 0;
    EXPECT_FALSE(MatchSettingsSet(store, frame));

    const auto second = SaveSettingsSet(store, "Warm", frame);
    // Saving under a name already in use replaces the set; the list doesn't grow.
    EXPECT_EQ(ListSettingsSets(store), std::vector<std::string>{"Warm"});
    EXPECT_EQ(MatchSettingsSet(store, frame), second);

    // On a picture of another resolution the set has other scales.
    WritableFrameSource().xResolution = 600;
    FrameList frames{frame};
    ASSERT_TRUE(
        LoadSettingsSet(store, *second, frames.front(), GeometryFrom::kFrame, gFrameSource));
    // The scales are brought into line with the new source before the comparison, which must not
    // take their change for a change of settings.
    ValidateFrameList(frames, gFrameSource);
    EXPECT_NE(frames.front().scaleX, frame.scaleX);
    EXPECT_EQ(MatchSettingsSet(store, frames.front()), second);
    WritableFrameSource() = {};
}

// Cameras note 72 or 300 pixels an inch, which mean nothing: a passport photograph became a stamp.
TEST(SettingsSets, GiveAsManyPixelsOnThePicturesOfAnotherCamera) {
    const test::TempFolder folder;
    // It has to be the global store, because LoadDefaultFrameSettings below is given no other.
    ResourceFile& store = gPreferenceFile;
    ASSERT_TRUE(store.Open(folder.File("store")));
    FrameSettings set = MakeFrame();
    set.scaleX = set.scaleY = 12;
    // The picture's size and resolution are stored with the set; loading needs them to convert the
    // scales.
    const auto id = SaveSettingsSet(store, "Passport", set, {6000, 4000, 72, 72});
    ASSERT_TRUE(id);
    FrameSettings frame = MakeFrame();
    const DoubleRect place = frame.frameRect;
    ASSERT_TRUE(LoadSettingsSet(store, *id, frame, GeometryFrom::kFrame,
                                {.picture = {6000, 4000, 300, 300}}));
    // 12 * 300 / 72 = 50. Either way the full width comes out at 10 inches: 6000 / 72 * 0.12 and
    // 6000 / 300 * 0.5.
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
    EXPECT_FLOAT_EQ(frame.scaleY, 50);
    EXPECT_EQ(frame.frameRect, place);
    ASSERT_TRUE(LoadSettingsSet(store, *id, frame, GeometryFrom::kFrame,
                                {.picture = {4000, 3000, 300, 300}}));
    // 4000 pixels need 50 * 6000 / 4000 = 75 percent for the same width. The heights would give
    // 66.7, so the width decides.
    EXPECT_FLOAT_EQ(frame.scaleX, 75);

    // New frames may begin with it.
    WritableFrameSource().picture = {6000, 4000, 300, 300};
    WritableGeneralSettings().internalDefaultSettingRsrcId = *id;
    LoadDefaultFrameSettings(frame);
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
    // Later tests share these globals: 0 takes the set away as the default for new frames, and the
    // store is closed before its folder goes.
    WritableGeneralSettings().internalDefaultSettingRsrcId = 0;
    WritableFrameSource() = {};
    store.Close();
}

}  // namespace
}  // namespace qm
