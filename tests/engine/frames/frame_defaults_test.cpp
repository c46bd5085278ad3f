/*
 * Checks which values a frame gets from preferences and an open image, and at which byte offsets
 * they stand. OpenImage and Preferences supply recognisable inputs, InitFrameSettings combines
 * them, and the large table reads the result as raw bytes. The other tests cover the neutral
 * defaults, which leave corrections out, and the choice between two kinds of dust removal.
 */
#include "engine/frames/frame_defaults.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

FrameSource OpenImage() {
    FrameSource source;
    // 600 x 400 pixels for 6 x 4 inches; the 6 and 4 come back as doubles at offsets 896 and 904.
    source.preview = MakePreviewGeometry({0, 0, 600, 400}, {}, 6, 4);
    source.orientation = {true, false, 3};
    source.xResolution = 300;
    source.filmFamilyCode = "CvFm";
    return source;
}

GeneralSettings Preferences() {
    GeneralSettings settings;
    // Divides the image resolution: 300 / 1.5 gives the 200 expected at offset 920, next to the
    // 300 at 922.
    settings.generalQFactor = 1.5;
    settings.internalSaturation[1] = 12;
    settings.internalCM6Matrix[2] = -7;
    settings.internalTarget[0] = 5;
    settings.internalTarget[1] = 250;
    settings.internalRange[1] = 240;
    return settings;
}

// Turns a field of whatever type into a double, so that one table can hold them all. The integers
// and floats listed there convert without loss, which allows an exact comparison. The result of
// ReadField is dereferenced unchecked, so an offset must leave room for T inside the record.
template <class T>
double At(const FrameSettings& frame, size_t offset) {
    return static_cast<double>(*ReadField<T>(RecordBytes(frame), offset));
}

TEST(FrameDefaults, StandWhereStoredFramesHaveThem) {
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kPreferences, Preferences(), OpenImage());
    using Read = double (*)(const FrameSettings&, size_t);
    // Giving the instances this one function pointer type lets a table row name the type to read
    // with.
    const Read u8 = At<uint8_t>, i8 = At<int8_t>, i16 = At<int16_t>, i32 = At<int32_t>,
               f32 = At<float>, f64 = At<double>;
    struct Case {
        size_t offset;
        Read read;
        double value;
    };
    // Some rows show how a value is stored. The film family code is kept back to front: 'm' at
    // 4604 and 'C' at 4607. The 100 at 1560 is scaled by 65536, giving 6553600. The orientation
    // {true, false, 3} takes two single bytes at 1480 and 1481 and then a 16-bit number at 1482. A
    // layout change in the record shows up here as a wrong value at the named offset.
    for (const Case& c : {
             Case{0, i32, 8},
             {4, i32, 88},
             {9, u8, 12},
             {24, i16, -7},
             {862, i16, 200},
             {866, u8, 100},
             {880, f64, 0},
             {896, f64, 6},
             {904, f64, 4},
             {912, f64, 1.5},
             {920, i16, 200},
             {922, i16, 300},
             {928, u8, 8},
             {932, i32, 2},
             {938, u8, 3},
             {940, u8, 0},
             {941, u8, 10},
             {942, i16, 15},
             {944, i16, 100},
             // Second tone block: red.
             {1072, i32, 1},
             {1078, i16, 32},
             {1102, i16, 255},
             {1106, i16, 255},
             {1108, i16, 5},
             {1110, i16, 250},
             {1112, f64, 1},
             {1134, i16, 240},
             {1432, u8, 36},
             {1433, u8, 254},
             {1448, f64, 3},
             {1456, f64, 2},
             {1464, f64, 0.01},
             {1480, u8, 1},
             {1481, u8, 0},
             {1482, i16, 3},
             {1488, i16, 50},
             {1492, i16, 100},
             {1505, u8, 1},
             {1560, i32, 6553600},
             {1568, i16, 50},
             {1570, i16, 15},
             {1576, f32, 0.5},
             {1580, f32, 100},
             {1612, i32, 1},
             {1824, i16, 0},
             {1938, u8, 7},
             {1939, u8, 100},
             {2076, i16, 1},
             {2078, i16, 1},
             {2080, u8, 1},
             {2084, i32, 1},
             {4516, u8, 25},
             {4517, u8, 30},
             {4526, i16, 20},
             {4601, u8, 50},
             {4602, u8, 25},
             {4603, u8, 25},
             {4604, i8, 'm'},
             {4607, i8, 'C'},
             {4608, i16, 1},
             {4610, i16, 1},
             {4612, u8, 1},
             {4613, u8, 1},
             {4680, i32, 100},
             {4692, i32, 25},
             {4708, i32, 30},
             {4724, u8, 0},
             {4728, i32, 12},
             {4732, i16, 5},
             {4768, u8, 0},
             {5241, u8, 1},
             {5272, f32, 50},
             {5284, f32, 1},
             {5296, i32, 1},
             {5472, f64, 6},
             {5504, f64, 6},
             {5520, f32, 0},
         })
        EXPECT_EQ(c.read(frame, c.offset), c.value) << "offset " << c.offset;
}

TEST(FrameDefaults, NeutralOnesHaveNoCorrections) {
    FrameSettings frame;
    // Set beforehand to show that initialising doesn't wipe the whole record: both values must
    // survive the call.
    frame.deviceResolutionX = 77;
    frame.outputWidth = 1234;  // has no default
    InitFrameSettings(frame, FrameDefaults::kNeutral, Preferences(), FrameSource{});
    EXPECT_EQ(frame.saturation[1], 0);
    // The matrix still comes from the preferences, while the saturation of 12 set there is
    // dropped.
    EXPECT_EQ(frame.sixColorTable[2], -7);
    EXPECT_EQ(frame.toneBlocks[0], ToneChannelBlock{});
    EXPECT_EQ(frame.deviceResolutionX, 77);
    EXPECT_EQ(frame.outputWidth, 1234);
    // Without an image the resolutions follow the Q factor.
    EXPECT_EQ(frame.outputResolution, 152);
    // 152 * 1.5 = 228, the same ratio as with an image.
    EXPECT_EQ(frame.inputResolution, 228);
    EXPECT_EQ(frame.scaleX, 100);
}

TEST(FrameDefaults, InfraredAndGeneralDustRemovalExcludeEachOther) {
    DustSettings settings;
    SetDefaultDustSettings(settings, 1, true);
    EXPECT_FALSE(settings.generalRemoval);
    EXPECT_TRUE(settings.infraredRemoval);
    // The same object is used again, so this call has to clear the infrared flag set by the first
    // one as well as set its own.
    SetDefaultDustSettings(settings, 2, true);
    EXPECT_TRUE(settings.generalRemoval);
    EXPECT_FALSE(settings.infraredRemoval);
}

}  // namespace
}  // namespace qm
