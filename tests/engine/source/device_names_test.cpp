/*
 * Covers how devices and originals are named and told apart in lists and records. Device names are
 * put together from the parts that are asked for, after a table may have replaced the raw names.
 * The kind of original selects the record types under which frames are stored and the size of the
 * area that can be scanned. These are plain functions of their arguments, except that the name
 * table changes the entry it is given.
 */
#include "engine/source/device_names.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/four_char_code.h"
#include "engine/settings/original_kind.h"

namespace qm {
namespace {

TEST(DeviceNames, ShowsTheAskedParts) {
    SourceListEntry device;
    device.index = 3;
    device.vendor = "EPSON   ";
    device.product = "SCANNER GT-5000 ";
    // Vendor and product come padded with blanks, and the padding must not reach the shown name.
    EXPECT_EQ(FormatDeviceName(device, {true, true, true}), "0:3: EPSON SCANNER GT-5000");
    EXPECT_EQ(FormatDeviceName(device, {}), "SCANNER GT-5000");
    // The table rewrites the entry in place, both vendor and product. A product it doesn't know,
    // such as a picture's file name, stays as it is.
    ReadDeviceNameTable(device);
    EXPECT_EQ(FormatDeviceName(device, {.vendor = true}), "Epson GT-5000");
    device.product = "photo.jpg";
    ReadDeviceNameTable(device);
    EXPECT_EQ(FormatDeviceName(device, {.number = true}), "3: photo.jpg");
}

TEST(DeviceNames, TurnsTypeCodesRound) {
    // The code as text has its four bytes in reverse order, and both directions must undo each
    // other.
    EXPECT_EQ(TypeCodeToText(MakeFourCharCode("zFvC")), "CvFz");
    EXPECT_EQ(TextToTypeCode("CvFz"), MakeFourCharCode("zFvC"));
}

TEST(OriginalKind, HasRecordTypesOfItsOwn) {
    // One kind is changed step by step, so later checks see the earlier flags too. In the end it
    // is transparent, of a further kind and numbered 1, and the number shows in both types.
    OriginalKind kind;
    EXPECT_EQ(GetFrameSetType(kind), MakeFourCharCode("FRsA"));
    kind.transparent = true;
    EXPECT_EQ(GetFrameListType(kind), MakeFourCharCode("EFrD"));
    kind.furtherKindInUse = true;
    EXPECT_EQ(GetFrameListType(kind), MakeFourCharCode("EFrO"));
    kind.furtherKindNumber = 1;
    EXPECT_EQ(GetFrameSetType(kind), MakeFourCharCode("GRs0"));
    EXPECT_EQ(GetFrameListType(kind), MakeFourCharCode("Ffr0"));
}

TEST(OriginalKind, HasAnExtentOfItsOwn) {
    const OriginalExtents extents{{210, 297}, {60, 120}, {{24, 36}, {100, 125}}};
    const struct {
        OriginalKind kind;
        SIZE extent;
    } cases[] = {{{false, false, 0}, {210, 297}},
                 {{true, false, 1}, {60, 120}},
                 {{true, true, -1}, {24, 36}},
                 {{false, true, 1}, {100, 125}},
                 {{false, true, 2}, {0, 0}}};
    for (const auto& [kind, extent] : cases) {
        // The number matters just when a further kind is in use: {true, false, 1} still gets the
        // film size 60 x 120. With a further kind, -1 takes the first entry, 1 the second, and 2,
        // which lies behind the end, gives an empty extent.
        const SIZE found = GetOriginalExtent(kind, extents);
        EXPECT_EQ(found.cx, extent.cx);
        EXPECT_EQ(found.cy, extent.cy);
    }
}

}  // namespace
}  // namespace qm
