/*
 * Checks which profile gets embedded in a saved picture, and how the shared set of colour
 * transforms follows the settings. The first part goes through a table of settings and contexts,
 * then loads a real profile file for embedding. The second part changes the global settings and
 * the files behind them, and calls SetupColorTransforms after each change before it looks at
 * CurrentColorTransforms. The last tests send grey bytes through a transform to RGB.
 */
#include "engine/color/embed_profile.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"
#include "support/grey_profile.h"
#include "support/no_open_files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

using enum EmbedProfileKind;

TEST(EmbedProfile, Kinds) {
    FrameSettings color;
    color.imageKind = kColorImageKind;
    color.bitsPerChannel = 8;
    // Left at its defaults, a frame isn't of the colour kind, and the cases treat it as grey.
    FrameSettings grey;
    FrameSettings unprocessed = color;
    unprocessed.bitsPerChannel = 16;
    // 16 bits together with hdrOutput make the frame count as unprocessed.
    unprocessed.hdrOutput = 1;
    const ColorProfile some("/some.icc");

    // One row of the table: input and output go into cmsInputToInternal and cmsInternalToOutput,
    // and the remaining fields into the settings' paths and the context.
    struct Case {
        const char* name;
        uint16_t input;
        uint16_t output;
        EmbedProfileKind expected;
        const FrameSettings* frame = nullptr;
        const char* paths = "";  // which are set: r reflective, t transparent, g grey, w working
        bool negative = false;
        bool transparent = false;
        bool assigned = false;
    };
    // Neighbouring rows mostly differ in one condition, which shows what decides. With a
    // reflective input profile set, for instance, 1 and 1 give kInput; a transparent original, for
    // which no profile is set, or an input value of 2 turns that into kWorking.
    const Case cases[] = {
        {"no input profile", 1, 1, kWorking, &color},
        {"input profile", 1, 1, kInput, &color, "r"},
        {"of the other kind of original", 1, 1, kWorking, &color, "r", false, true},
        {"matched into the working space", 2, 1, kWorking, &color, "r"},
        {"output profile", 1, 2, kOutput, &color, "r"},
        {"separation tables", 1, 3, kNone, &color, "r"},
        {"Lab", 1, 4, kNone, &color, "r"},
        {"proof", 1, 5, kProof, &color, "r"},
        {"grey without a profile", 1, 2, kNone, &grey, "r"},
        {"grey", 1, 5, kWorking, &grey, "g"},
        {"negative", 1, 1, kWorking, &color, "rw", true},
        {"negative without a working profile", 1, 1, kNone, &color, "r", true},
        {"assigned", 1, 1, kAssigned, &color, "r", false, false, true},
        {"unprocessed", 2, 2, kInput, &unprocessed, "r"},
        {"unprocessed, with the file's profile", 4, 2, kEmbedded, &unprocessed, "r"},
        {"unprocessed, assigned", 4, 2, kAssigned, &unprocessed, "r", false, false, true},
    };
    for (const Case& test : cases) {
        // Fresh settings for each case, so no path is carried over from the row before.
        GeneralSettings settings;
        settings.cmsInputToInternal = test.input;
        settings.cmsInternalToOutput = test.output;
        settings.internalNegative = test.negative;
        const std::string_view paths = test.paths;
        // Only the paths are set and no files are written, so the kind has to follow from the
        // settings and the context alone.
        if (paths.find('r') != paths.npos) StoreText(settings.cmsProfileScanR, "/r.icc");
        if (paths.find('g') != paths.npos) StoreText(settings.cmsProfileGrey, "/g.icc");
        if (paths.find('w') != paths.npos) StoreText(settings.cmsProfileInternal, "/w.icc");
        EmbedProfileContext context;
        context.frame = test.frame;
        context.transparentOriginal = test.transparent;
        // The file's own profile is present in every case, though just one expects kEmbedded: its
        // presence alone must not decide.
        context.embedded = some;
        context.hasAssignment = test.assigned;
        // The assigned profiles are always filled in as well, so hasAssignment is what tells the
        // cases apart.
        context.assignedSource = context.assignedDestination = some;
        EXPECT_EQ(GetEmbedProfileKind(settings, context), test.expected) << test.name;
    }
}

TEST(EmbedProfile, CameraProfilesAreEmbeddedAsInputProfiles) {
    const test::TempFolder folder;
    IccProfile camera = BuildRgbProfile("camera", {});
    // The profile is an ordinary RGB one apart from its class, which is what must change on
    // embedding.
    camera.header.deviceClass = kCameraClass;
    const std::vector<uint8_t> bytes = camera.Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder.File("a.icc"), bytes));
    GeneralSettings settings;
    settings.cmsInputToInternal = 1;
    settings.cmsInternalToOutput = 1;
    StoreText(settings.cmsProfileScanR, folder.File("a.icc"));
    const std::vector<uint8_t> embedded = LoadProfileForEmbedding(settings, {});
    // Only the class is replaced, so the length stays. Asserting it first also makes the read at
    // offset 12 valid.
    ASSERT_EQ(embedded.size(), bytes.size());
    // Bytes 12 to 15 of an ICC header hold the device class, in big-endian order.
    EXPECT_EQ(ReadField<uint32_t>(embedded, 12, std::endian::big), kInputClass);
    // A profile that can't be read gives no bytes rather than an error of its own.
    StoreText(settings.cmsProfileScanR, folder.File("missing.icc"));
    EXPECT_TRUE(LoadProfileForEmbedding(settings, {}).empty());
}

TEST(ColorTransformSet, FollowsSettingsAndFiles) {
    const test::TempFolder folder;
    const std::vector<uint8_t> display = BuildRgbProfile("display", {}).Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder.File("working.icc"), display));
    ASSERT_TRUE(SaveFileAtomically(folder.File("input.icc"), display));

    // The settings are global to the process, so the test starts from defaults and restores them
    // at its end.
    WritableGeneralSettings() = {};
    // Without any profile the setup succeeds: there is a set, but its transforms are empty.
    EXPECT_EQ(SetupColorTransforms(), kColorOk);
    ASSERT_TRUE(CurrentColorTransforms());
    EXPECT_FALSE(CurrentColorTransforms()->workingToLab);
    EXPECT_FALSE(IsInputTransformActive(false));

    // Changed paths take effect with the next SetupColorTransforms, not by themselves.
    StoreText(WritableGeneralSettings().cmsProfileInternal, folder.File("working.icc"));
    StoreText(WritableGeneralSettings().cmsProfileScanR, folder.File("input.icc"));
    EXPECT_EQ(SetupColorTransforms(), kColorOk);
    const auto first = CurrentColorTransforms();
    EXPECT_TRUE(first->workingToLab);
    EXPECT_TRUE(IsInputTransformActive(false));
    // The argument chooses the transparent original, for which no profile has been set yet.
    EXPECT_FALSE(IsInputTransformActive(true));
    EXPECT_FALSE(first->workingToOutput);
    // Profiles of any class serve as input, and their files aren't touched.
    EXPECT_EQ(ColorProfile(folder.File("input.icc")).GetProfileBytes(), display);

    EXPECT_EQ(SetupColorTransforms(), kColorOk);
    // Equality here means the very same set, so an unchanged setup must not build a new one.
    EXPECT_EQ(CurrentColorTransforms(), first) << "nothing has changed";
    // The path stays the same and only the file's time moves, which has to be enough for a new
    // set.
    SetFileModifiedTime(folder.File("input.icc"), 1);
    EXPECT_EQ(SetupColorTransforms(), kColorOk);
    EXPECT_NE(CurrentColorTransforms(), first) << "the file has";
    const auto second = CurrentColorTransforms();
    const auto other = BuildRgbProfile("another display", {}).Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder.File("input.icc"), other));
    // The new contents get the old time again, so the time alone can't reveal the change.
    SetFileModifiedTime(folder.File("input.icc"), 1);
    EXPECT_EQ(SetupColorTransforms(), kColorOk);
    EXPECT_NE(CurrentColorTransforms(), second) << "another one, which came with its time";
    if (test::NoOpenFiles::kIsPossible) {
        // Drops the set that is held. Otherwise the next setup could be answered from it without
        // opening a file, and the failure wouldn't show.
        ReleaseColorTransformSet();
        {
            // Files can't be opened while this object lives; the inner block ends that before the
            // next setup.
            const test::NoOpenFiles silence;
            EXPECT_NE(SetupColorTransforms(), kColorOk);
        }
        // The settings are the same as in the failed call, so a failure must not be remembered as
        // the final answer.
        EXPECT_EQ(SetupColorTransforms(), kColorOk);
        EXPECT_TRUE(IsInputTransformActive(false)) << "it could be read again";
    }

    // What doesn't need the missing profile goes on.
    StoreText(WritableGeneralSettings().cmsProfileScanT, folder.File("missing.icc"));
    StoreText(WritableGeneralSettings().cmsProfilePrinter, folder.File("working.icc"));
    // The second call finds nothing changed, but must report the missing profile again instead of
    // success.
    for (int call = 0; call < 2; ++call) {
        EXPECT_EQ(SetupColorTransforms(), kProfileNotOpened);
        EXPECT_TRUE(IsInputTransformActive(false));
        EXPECT_FALSE(IsInputTransformActive(true));
        EXPECT_TRUE(CurrentColorTransforms()->workingToOutput);
    }
    WritableGeneralSettings() = {};
}

TEST(ColorTransformSet, GreyBecomesThreeEqualChannels) {
    const auto transform = CreateIcmTransform(
        ColorProfile(std::make_shared<const std::vector<uint8_t>>(test::MakeGreyProfile(1.8))),
        GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(transform);
    // Both ends, a dark level and the middle of the range.
    const std::array<uint8_t, 4> grey{0, 50, 128, 255};
    std::array<uint8_t, 12> color;
    ASSERT_TRUE(TranslateGrey8ToRgb8(*transform, InterleavedRows(grey.data(), 4, 1, 1),
                                     InterleavedRows(color.data(), 4, 1, 3)));
    for (int i = 0; i < 4; ++i) {
        // Gamma 1.8 to the curve of sRGB; what lies below 8 bits adds up to one level.
        const double linear = std::pow(grey[i] / 255.0, 1.8);
        // For grey 128 the linear value is 0.289, and the sRGB curve gives about 146. Below
        // 0.0031308 that curve is a straight line, which black uses.
        const double expected =
            255 * (linear < 0.0031308 ? linear * 12.92 : 1.055 * std::pow(linear, 1 / 2.4) - 0.055);
        EXPECT_NEAR(color[3 * i], expected, 1.5);
        EXPECT_EQ(color[3 * i], color[3 * i + 1]);
        EXPECT_EQ(color[3 * i], color[3 * i + 2]);
    }
}

// Worked out by a script: what the pattern adds below the 8 bits decides about the rounding.
TEST(ColorTransformSet, GreyGetsThePatternOfItsColumns) {
    // Wraps the bytes in a profile that shares their ownership, so no file is needed.
    const auto inMemory = [](std::vector<uint8_t> bytes) {
        return ColorProfile(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
    };
    // Both sides are linear, so the level stays close to 10 and the small amounts added per column
    // become visible.
    const auto transform = CreateIcmTransform(
        inMemory(test::MakeGreyProfile(1)),
        inMemory(BuildRgbProfile("linear", {.gamma = 1}).Serialize()), kPerceptual);
    ASSERT_TRUE(transform);
    // The input is uniform, so differences in the output come from the position in the row.
    const std::vector<uint8_t> grey(12, 10);
    std::vector<uint8_t> color(3 * grey.size());
    ASSERT_TRUE(TranslateGrey8ToRgb8(*transform, PlanarRows(grey.data(), 12, 1, 1),
                                     PlanarRows(color.data(), 12, 1, 3), 20));
    // The rows are planar: the first 12 bytes are the whole first channel, and the other two are
    // cut off.
    color.resize(grey.size());
    EXPECT_EQ(color, (std::vector<uint8_t>{10, 11, 10, 11, 11, 10, 10, 11, 11, 10, 10, 10}));
}

}  // namespace
}  // namespace qm
