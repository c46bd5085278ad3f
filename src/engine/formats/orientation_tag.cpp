/*
 * Translates the orientation tag of a picture file into the choice that sets the picture upright,
 * where a file that can't be opened is answered like one that has no such tag.
 */
#include "engine/formats/orientation_tag.h"

#include <memory>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"

namespace qm {
namespace {

// A type not listed here, or data too short for its type, gives 0, for which OrientationFromTag
// has the default choice. So such a tag counts as present but changes nothing.
int ReadTagNumber(const TagValue& value) {
    switch (value.type) {
        case kTiffByte:
            return ReadField<uint8_t>(value.data, 0).value_or(0);
        case kTiffShort:
            return ReadField<uint16_t>(value.data, 0).value_or(0);
        case kTiffLong:
        case kTiffSLong:
            return ReadField<int32_t>(value.data, 0).value_or(0);
        default:
            return 0;
    }
}

}  // namespace

OrientationChoice OrientationFromTag(int value) {
    switch (value) {
        case 2:
            return {true, false, 0};
        case 3:
            return {true, true, 0};
        case 4:
            return {false, true, 0};
        case 5:
            return {true, false, 1};
        case 6:
            return {false, false, 1};
        case 7:
            return {false, true, 1};
        case 8:
            // The two flags of 3 make a half turn; with the quarter turn of 6 that is three
            // quarters.
            return {true, true, 1};
        default:
            return {};
    }
}

std::optional<OrientationChoice> ReadOrientationTag(ImageReader& reader) {
    const std::optional<TagValue> value = reader.GetTag(kTagOrientation);
    if (!value) return std::nullopt;
    return OrientationFromTag(ReadTagNumber(*value));
}

std::optional<OrientationChoice> ReadOrientationTag(const std::string& path) {
    const std::unique_ptr<ImageReader> reader = OpenImageForTags(path);
    return reader ? ReadOrientationTag(*reader) : std::nullopt;
}

bool ResetFileOrientationTag(const std::string& path) {
    const std::unique_ptr<ImageReader> reader = OpenImageForTags(path);
    return reader && reader->ResetOrientationTag();
}

}  // namespace qm
