/*
 * Gathers the session's global state into an ImageJob. MakeJob copies the frame and the
 * preferences, settles the output size, places the image in the whole picture and loads the masks
 * at that whole size. Then it finds the source pixels to read, fits them to the output and assigns
 * the colour conversions. The order matters, as each of these steps uses what the earlier ones
 * wrote into the job. MakeImageJob adds a second job at the picture's own size when dust has to be
 * removed there.
 */
#include "engine/source/session_job.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/files/temp_files.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/itp_file.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/retouching.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/image_info.h"
#include "engine/pipeline/dust_pass.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/source/current_image.h"
#include "engine/source/raw_development.h"
#include "engine/source/resolution_steps.h"
#include "engine/tone/final_tone.h"

namespace qm {
namespace {

// Pixels of one side of the picture that lie in a part of its extent; at least one of them.
void PlaceSide(double start, double length, double extent, int32_t pixels, int32_t& first,
               int32_t& end) {
    // With 3000 pixels over 10 inches, a part from 2 with length 5 becomes pixels 600 to 2100. An
    // extent of zero gives scale 0, and so one pixel at the start.
    const double scale = extent > 0 ? pixels / extent : 0;
    const auto round = [&](double value) {
        return static_cast<int32_t>(std::clamp(value * scale + 0.5, 0.0, double(pixels)));
    };
    // A part that starts at the far edge is moved back to the last pixel: of 3000, it gets 2999 to
    // 3000.
    first = std::clamp(round(start), 0, std::max(pixels - 1, 0));
    end = first + std::clamp(round(length), 1, std::max(pixels - first, 1));
}

RECT FindSourceArea(const DoubleRect& area) {
    const ImageInfo& info = gCurrentImage.info.info;
    RECT pixels;
    PlaceSide(area.x, area.width, gCurrentImage.width, info.width, pixels.left, pixels.right);
    PlaceSide(area.y, area.height, gCurrentImage.height, info.height, pixels.top, pixels.bottom);
    return pixels;
}

// Line art ends with a whole byte: the source loses what the output lost, so that nothing is
// scaled.
void CropLineArt(RECT& area, SIZE output, SIZE uncut) {
    // Shortens the source in proportion, rounded: for 1003 source pixels whose output went from
    // 1003 to 1000, 1000 remain. Does nothing when the output wasn't cut. The product is 64 bits
    // wide because two long sides could overflow 32.
    const auto crop = [](int32_t first, int32_t& end, int32_t side, int32_t uncutSide) {
        if (side <= 0 || side >= uncutSide) return;
        const int64_t length = end - first;
        end =
            first + std::max(1, static_cast<int32_t>((length * side + uncutSide / 2) / uncutSide));
    };
    crop(area.left, area.right, output.cx, uncut.cx);
    crop(area.top, area.bottom, output.cy, uncut.cy);
}

// Where pixels are kept as they are, the area is as long as the image: halves of a pixel may have
// been rounded in different ways, and scaling by one pixel would blur all others.
void KeepPixels(RECT& area, SIZE output, SIZE wholeOutput) {
    const auto keep = [](int32_t& first, int32_t& end, int32_t side, int32_t wholeSide,
                         int32_t pixels) {
        // Acts only where the whole output has exactly the picture's pixels on this side and the
        // area is off by one; real scaling is left alone.
        if (wholeSide != pixels || side < 1 || std::abs(end - first - side) != 1) return;
        // The start moves back when the area would pass the edge. In 1000 pixels, 801 to 1000
        // becomes 800 to 1000 for an output of 200, while 300 to 501 simply ends at 500.
        first = std::min(first, std::max(pixels - side, 0));
        end = std::min(first + side, pixels);
    };
    const ImageInfo& info = gCurrentImage.info.info;
    keep(area.left, area.right, output.cx, wholeOutput.cx, info.width);
    keep(area.top, area.bottom, output.cy, wholeOutput.cy, info.height);
}

// The same area of the reduced picture, when that has pixels enough for a preview of this size.
std::optional<RECT> FindReducedArea(const RECT& area, SIZE output) {
    if (!gCurrentImage.reducedInfo) return std::nullopt;
    const ImageInfo& full = gCurrentImage.info.info;
    const ImageInfo& reduced = *gCurrentImage.reducedInfo;
    // Scales start and length separately and keeps at least one pixel inside the picture. From
    // 6000 to 1500 pixels, the area 1200 to 3600 becomes 300 to 900.
    const auto place = [](int32_t start, int32_t end, int32_t fullSide, int32_t side,
                          int32_t& first, int32_t& last) {
        const auto scale = [&](int32_t value) {
            return static_cast<int32_t>(int64_t{value} * side / fullSide);
        };
        first = std::min(scale(start), side - 1);
        last = first + std::clamp(scale(end - start), 1, side - first);
    };
    RECT result;
    place(area.left, area.right, full.width, reduced.width, result.left, result.right);
    place(area.top, area.bottom, full.height, reduced.height, result.top, result.bottom);
    // An enlargement of twice or more on either side is refused: for 600 reduced pixels, an output
    // of 1199 is accepted and 1200 goes back to the full picture.
    if (output.cx >= 2 * (result.right - result.left) ||
        output.cy >= 2 * (result.bottom - result.top)) {
        return std::nullopt;
    }
    return result;
}

// Places the image in the whole picture at output resolution.
void PlaceOutput(ImageJob& job, const OutputScale& scale) {
    const DoubleRect& rect = job.frame.frameRect;
    const auto place = [](double start, double pixelsPerInch, int32_t size, int32_t whole) {
        // Rounded like the place in the picture, or masks would lie beside it.
        const double first = std::clamp(start * pixelsPerInch + 0.5, 0.0, double(whole));
        // Moves the start back where the image would pass the far edge: 400 pixels at 700 in a
        // whole of 1000 begin at 600. An image larger than the whole begins at 0.
        return std::min(static_cast<int32_t>(first), std::max(whole - size, 0));
    };
    job.wholeSize = scale.WholeImage();
    job.wholeInches = gCurrentImage.width;
    job.frameArea.left = place(rect.x, scale.x, job.outputWidth, job.wholeSize.cx);
    job.frameArea.top = place(rect.y, scale.y, job.outputHeight, job.wholeSize.cy);
    job.frameArea.right = job.frameArea.left + job.outputWidth;
    job.frameArea.bottom = job.frameArea.top + job.outputHeight;
}

void AssignColors(ImageJob& job) {
    // Both calls come before the transforms are fetched, so that the job gets the state they leave
    // behind.
    SetupColorTransforms();
    FollowColorPreferences();
    job.transforms = CurrentColorTransforms();
    if (job.settings.cmsInputToInternal == kCalibratedInput)
        job.calibration = GetDeviceCalibration(job.settings);
    if (job.settings.cmsInternalToOutput == kProofOutput)
        job.proofTables = GetProofTables(job.settings);
    if (job.settings.cmsInternalToOutput == kSeparationOutput)
        job.separationTable = GetSeparationTable(job.settings);
    job.greyConversion = CurrentGreyConversion();
    // A grey image that is mixed from several channels, by a colour filter or an active grey
    // conversion, still needs its colours on the way in. So it takes the profile transform like a
    // colour image, and a separate transform from the working space to grey. Other grey images
    // take the grey transform directly, but those from a known raw camera get the second one too.
    const bool mixesGrey = !job.IsColor() && job.source.info.info.channels > 1 &&
                           (job.settings.specialColourFilter != 0 ||
                            (job.greyConversion != nullptr && job.greyConversion->IsActive()));
    const bool isForGrey = !job.IsColor() && !mixesGrey;
    job.assignedTransform = isForGrey ? GetAssignedGreyTransform() : GetAssignedProfileTransform();
    if (mixesGrey || (!job.IsColor() && gCurrentImage.isRawCameraKnown))
        job.greyTransform = GetWorkingToGreyTransform();

    // The image keeps its colours when the person wants that, and when its profile changes nothing.
    // Without this the input profile of the preferences would step in.
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    // A reference into the job's copy of the settings; the person's preferences stay unchanged.
    uint16_t& mode = job.settings.cmsInputToInternal;
    // Settled means that a transform exists and that either no profile is wanted or its source can
    // be opened.
    const bool isSettled = profile.transform && (profile.kind == ImageProfileKind::kNone ||
                                                 profile.transform->GetSource().Open());
    // Reached only when a profile was asked for and no transform came of it. The useless profile
    // is noted in either case, but the mode becomes plain only for a settled image.
    if ((mode == kProfileInput || mode == kEmbeddedInput) && !job.assignedTransform) {
        job.missingInputProfile = FindUselessProfile(isForGrey);
        if (isSettled) mode = kPlainInput;
    }
}

ImageJob MakeJob(const FrameSettings& frame, ImagePurpose purpose, std::optional<SIZE> outputSize) {
    ImageJob job;
    job.frame = frame;
    job.settings = gGeneralSettings;
    job.purpose = purpose;
    job.temporaryFolder = EnsureTempFolder().value_or("");

    job.source.path = gCurrentImage.path;
    job.source.info = gCurrentImage.info;
    job.source.isTransparent = gOriginalKind.transparent;
    job.source.isDeep = gCurrentImage.isDeep;
    job.source.isCameraRaw = gCurrentImage.isCameraRaw;
    AddRawDevelopment(job.source);
    job.source.gamma = gCurrentImage.info.gamma;
    job.source.scan = gCurrentImage.storedScan;
    job.source.transferFunction = gCurrentImage.transferFunction;

    // Has to come before the resolution steps, which cut turned line art according to these bits.
    job.frame.bitsPerChannel = GetFinalBits(frame);
    AdaptAutoSharpening(job.frame);

    OutputScale scale = GetOutputScale(frame);
    // Also writes the output size into the job's copy of the frame, which the next lines read.
    const bool isPossible = ChooseResolutionSteps(job.frame);
    // An image that is too large isn't cut to what the frame's fields can hold, but refused.
    SIZE size = isPossible ? SIZE{job.frame.outputWidth, job.frame.outputHeight}
                           : scale.SizeOf(frame.frameRect);
    // A given size replaces the computed one, and the scale is derived from it, so that the whole
    // picture and the masks are measured in the same pixels: 800 pixels for a frame of 8 inches
    // make 100 per inch.
    if (outputSize) {
        size = *outputSize;
        const DoubleRect& rect = frame.frameRect;
        if (rect.width > 0 && rect.height > 0)
            scale = {size.cx / rect.width, size.cy / rect.height};
        // The frame's fields hold 16 bits and are clamped; outputWidth and outputHeight of the job
        // below keep the full size, so that one too large can still be recognised.
        job.frame.outputWidth = static_cast<uint16_t>(std::clamp(size.cx, 0, kLargestOutputSide));
        job.frame.outputHeight = static_cast<uint16_t>(std::clamp(size.cy, 0, kLargestOutputSide));
    }
    job.outputWidth = size.cx;
    job.outputHeight = size.cy;
    PlaceOutput(job, scale);
    // Masks and red eyes are made for the size of the whole picture, which PlaceOutput has just
    // set.
    job.masks = LoadFrameMasks(frame, job.wholeSize);
    job.redEyes = LoadRedEyes(frame, job.wholeSize);
    if (std::optional<Cloning> cloning = LoadCloning(frame)) {
        job.cloning = std::make_shared<const Cloning>(std::move(*cloning));
    }

    // In pixels of the full picture. The corrections for line art and kept pixels compare it with
    // the full size, so they must come before a preview exchanges it for an area of the reduced
    // picture.
    job.source.area = FindSourceArea(frame.frameRect);
    if (job.frame.bitsPerChannel == 1 && !outputSize)
        CropLineArt(job.source.area, size, scale.SizeOf(frame.frameRect));
    KeepPixels(job.source.area, size, job.wholeSize);
    if (purpose == ImagePurpose::Preview) {
        // The area and the flag change together, as the area's pixels now count in the reduced
        // picture.
        if (const std::optional<RECT> reduced = FindReducedArea(job.source.area, size)) {
            job.source.area = *reduced;
            job.source.useReducedImage = true;
        }
    }
    // Previews don't show descreening.
    if (purpose == ImagePurpose::Output && !outputSize)
        job.descreenResolution = PrepareDescreenScan(job.frame, GetScanLimits(gCurrentImage));
    AssignColors(job);
    if (job.settings.internalNegative)
        job.film = LoadFilmProfile(frame.filmProfileId, FilmFamilyText(frame.filmFamilyCode));
    return job;
}

}  // namespace

ImageJob MakeImageJob(const FrameSettings& frame, ImagePurpose purpose,
                      std::optional<SIZE> outputSize) {
    ImageJob job = MakeJob(frame, purpose, outputSize);
    // Previews and images of a given size never get this second job.
    if (purpose == ImagePurpose::Output && !outputSize && NeedsDustPass(job)) {
        const FrameSettings cleaned = GetFrameForDust(frame);
        // An unchanged scale means that the job itself already has the right size for dust. The
        // second job comes from MakeJob, not from this function, so it gets no further one of its
        // own.
        if (cleaned.scaleX != frame.scaleX)
            job.cleanedJob = std::make_shared<const ImageJob>(MakeJob(cleaned, purpose, {}));
    }
    return job;
}

FrameSettings GetFrameForDust(const FrameSettings& frame) {
    const ImageInfo& info = gCurrentImage.info.info;
    const SIZE whole = GetOutputScale(frame).WholeImage();
    // Both sides must be smaller; a picture that keeps its size on one side is left as it is.
    const bool isSmaller = whole.cx < info.width && whole.cy < info.height;
    // The resolution is a divisor below, and a picture with a longer side couldn't be made at its
    // own size.
    const bool isPossible =
        frame.inputResolution > 0 && std::max(info.width, info.height) <= kLargestOutputSide;
    FrameSettings result = frame;
    if (!isSmaller || !isPossible || gCurrentImage.hasInfrared || DescreensScan(frame))
        return result;
    // The percentage at which one output pixel stands for one source pixel: 6000 pixels over 20
    // inches at an input resolution of 300 give 100 percent, whatever smaller scale the frame had.
    const auto scale = [&](int32_t pixels, double inches) {
        return static_cast<float>(pixels / inches * 100 / frame.inputResolution);
    };
    result.scaleX = scale(info.width, gCurrentImage.width);
    result.scaleY = scale(info.height, gCurrentImage.height);
    return result;
}

uint8_t GetFinalBits(const FrameSettings& frame) {
    // Only 16 bits are reduced, and only for a picture that isn't deep; line art with 1 bit and
    // images with 8 pass unchanged.
    return frame.bitsPerChannel == 16 && !gCurrentImage.isDeep ? 8 : frame.bitsPerChannel;
}

ToneContext MakeSessionToneContext(const FrameSettings& frame) {
    // As a preview the job leaves out descreening and the second job for dust, but it still loads
    // masks and colour conversions.
    return MakeToneContext(MakeImageJob(frame, ImagePurpose::Preview));
}

}  // namespace qm
