#include "engine/session/image_types.h"

#include <algorithm>
#include <cmath>

#include "engine/base/text/filled_text.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/source/current_image.h"
#include "engine/tone/image_kind.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

struct TypeTexts {
    int nameId;        // with a place for the number of bits
    const char* bits;  // of a pixel
    const char* bitsFromDeep;
};

TypeTexts GetTexts(ImageType type) {
    constexpr int kColor = 7, kGrey = 8, kLineArt = 9, kColorHdr = 62021, kGreyHdr = 62022,
                  kColorInfrared = 62023, kGreyInfrared = 62024;
    switch (type) {
        case ImageType::kColor8:
            return {kColor, "24", "48->24"};
        case ImageType::kGrey8:
            return {kGrey, "8", "16->8"};
        case ImageType::kLineArt:
            return {kLineArt, "1", "1"};
        case ImageType::kColor16:
            return {kColor, "48", "48"};
        case ImageType::kGrey16:
            return {kGrey, "16", "16"};
        case ImageType::kColorHdr:
            return {kColorHdr, "48", "48"};
        case ImageType::kGreyHdr:
            return {kGreyHdr, "16", "16"};
        case ImageType::kColorHdrInfrared:
            return {kColorInfrared, "64", "64"};
        case ImageType::kGreyHdrInfrared:
            return {kGreyInfrared, "32", "32"};
    }
    return {kColor, "24", "24"};
}

bool IsColorType(ImageType type) {
    return type == ImageType::kColor8 || type == ImageType::kColor16 ||
           type == ImageType::kColorHdr || type == ImageType::kColorHdrInfrared;
}

void SetQFactor(FrameSettings& frame, double qFactor) {
    frame.qFactor = qFactor > 0 ? qFactor : 1;
    frame.inputResolution = static_cast<int16_t>(
        std::clamp(std::trunc(frame.outputResolution * frame.qFactor), 1.0, 32767.0));
}

// The resolution gives way to the scales, since people see those as the size that they want.
void LimitResolution(FrameSettings& frame, const FrameNumberContext& context) {
    const auto [smaller, larger] = std::minmax(frame.scaleX, frame.scaleY);
    if (!(smaller > 0)) return;
    const float highest =
        static_cast<float>(context.highestStep) * static_cast<float>(context.largestScale) / larger;
    const float lowest = static_cast<float>(context.lowestStep) *
                         static_cast<float>(context.smallestScale) / smaller;
    const int resolution = frame.inputResolution;
    const int limited = static_cast<int>(
        std::clamp(std::max(std::min<float>(static_cast<float>(resolution), std::trunc(highest)),
                            std::ceil(lowest)),
                   1.0F, 32767.0F));
    if (limited == resolution) return;
    frame.inputResolution = static_cast<int16_t>(limited);
    frame.outputResolution =
        static_cast<int16_t>(std::clamp(limited / frame.qFactor, 1.0, 32767.0));
}

}  // namespace

ImageType GetImageType(const FrameSettings& frame) {
    const bool isColor = frame.imageKind == kColorImageKind;
    if (frame.bitsPerChannel == 1 && !isColor) return ImageType::kLineArt;
    if (frame.bitsPerChannel != 16) return isColor ? ImageType::kColor8 : ImageType::kGrey8;
    if (!frame.hdrOutput) return isColor ? ImageType::kColor16 : ImageType::kGrey16;
    if (!frame.hdrInfrared) return isColor ? ImageType::kColorHdr : ImageType::kGreyHdr;
    return isColor ? ImageType::kColorHdrInfrared : ImageType::kGreyHdrInfrared;
}

std::vector<ImageType> GetOfferedImageTypes(const CurrentImage& image, ImageType present) {
    std::vector<ImageType> types{ImageType::kColor8, ImageType::kGrey8};
    if (image.info.info.bitsPerSample == 1) types.push_back(ImageType::kLineArt);
    if (image.isDeep) {
        types.insert(types.end(), {ImageType::kColor16, ImageType::kGrey16, ImageType::kColorHdr,
                                   ImageType::kGreyHdr});
        if (image.hasInfrared) {
            types.insert(types.end(), {ImageType::kColorHdrInfrared, ImageType::kGreyHdrInfrared});
        }
    }
    const auto place = std::ranges::lower_bound(types, present);
    if (place == types.end() || *place != present) types.insert(place, present);
    return types;
}

std::string GetImageTypeName(ImageType type, bool isDeepPicture) {
    const TypeTexts texts = GetTexts(type);
    return FillText(LoadString(texts.nameId), {isDeepPicture ? texts.bitsFromDeep : texts.bits});
}

void SetImageType(FrameSettings& frame, ImageType type, double qFactor,
                  const FrameNumberContext& context) {
    const bool hasInfrared =
        type == ImageType::kColorHdrInfrared || type == ImageType::kGreyHdrInfrared;
    SetTakesInfraredAlong(frame, hasInfrared);

    const bool isLineArt = type == ImageType::kLineArt;
    const bool wasLineArt = frame.bitsPerChannel == 1;
    if (isLineArt != wasLineArt) SetQFactor(frame, isLineArt ? 1 : qFactor);

    const bool isDeep = type >= ImageType::kColor16;
    frame.bitsPerChannel = isLineArt ? 1 : isDeep ? 16 : 8;
    ChangeImageKind(frame, IsColorType(type) ? kColorImageKind : 0);
    frame.hdrOutput = IsForFilesOnly(type);
    if (isLineArt || frame.hdrOutput) ChooseSharpenMode(frame, SharpenMode::NoFilter);
    StraightenWhereNeeded(frame);
    LimitResolution(frame, context);
}

std::vector<SharpenMode> BuildFilterModeTable(SharpenMode present) {
    using enum SharpenMode;
    std::vector<SharpenMode> modes{NoFilter,
                                   AutoSharpenMore2,
                                   AutoSharpenMore1,
                                   AutoSharpenMore,
                                   AutoSharpen,
                                   AutoSharpenLess,
                                   AutoSharpenLess1,
                                   AutoSharpenLess2,
                                   Usm,
                                   Descreen,
                                   UsmDescreen,
                                   AutoDescreenIntense,
                                   AutoDescreen,
                                   AutoDescreenRetainText,
                                   Grain};
    if (present != GrainUsm && std::ranges::find(modes, present) == modes.end()) {
        modes.insert(modes.end() - 1, present);
    }
    return modes;
}

std::string GetSharpenModeName(SharpenMode mode) {
    // By the codes of the modes.
    constexpr int kNames[] = {10, 28, 12, 30, 37, 38,    39,    49,
                              49, 43, 44, 45, 46, 43201, 43203, 43213};
    const auto code = static_cast<size_t>(mode);
    return code < std::size(kNames) ? LoadString(kNames[code]) : "";
}

}  // namespace qm
