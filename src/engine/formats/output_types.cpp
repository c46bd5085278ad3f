/*
 * Holds one table of output types and answers all questions about them from it. Each row names the
 * writer, the texts, the extensions and a function that tests a frame against the settings.
 * CheckOutputTypeForFrame puts the infrared rule in front of that test, and the filter for the
 * save dialog asks it for each frame. Numbers that come from files go through FindOutputType
 * before GetOutputTypeInfo may be asked.
 */
#include "engine/formats/output_types.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/general_settings.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

using Settings = GeneralSettings;

bool HasBytes(const FrameSettings& frame) { return frame.bitsPerChannel == 8; }
bool IsRgb(const Settings& settings) { return settings.generalColourModelRGBModel != 0; }
bool IsLab(const Settings& settings) { return settings.cmsInternalToOutput == kLabOutput; }

bool FitsAll(const FrameSettings&, const Settings&) { return true; }
bool FitsJpeg(const FrameSettings& frame, const Settings& settings) {
    return frame.bitsPerChannel != 1 && !IsLab(settings);
}
bool FitsPdf(const FrameSettings& frame, const Settings& settings) {
    return HasBytes(frame) && IsRgb(settings) && !IsLab(settings);
}
bool FitsDcs(const FrameSettings& frame, const Settings& settings) {
    // The output counts as CMYK when it is neither RGB nor Lab.
    const bool isCmyk = !IsRgb(settings) && !IsLab(settings);
    return frame.imageKind == kColorImageKind && HasBytes(frame) && isCmyk;
}
bool FitsEps(const FrameSettings& frame, const Settings&) { return HasBytes(frame); }

// In the order of the dialog's list.
const std::vector<OutputTypeInfo>& GetTypes() {
    using enum OutputType;
    using Writer = WriterKind;
    // EPS files count as TIFF when they are read.
    static const std::vector<std::string_view> kTiff{".tif", ".tiff", "._dt", ".dt", ".eps"};
    // Every value of OutputType needs a row here, since GetOutputTypeInfo relies on finding one. A
    // type whose test can fail also needs an obstacle other than 0, or the failure would read as
    // success.
    static const std::vector<OutputTypeInfo> kTypes = {
        {Tiff, "TIFF", Writer::Tiff, 485, 472, 16029, FitsAll, 0, kTiff},
        {Jpeg, "JPEG", Writer::Jpeg, 486, 487, 16032, FitsJpeg, 1631, {".jpg", ".jpeg", ".jpe"}},
        {Pdf, "PDF", Writer::Pdf, 515, 516, 16032, FitsPdf, 1646, {".pdf"}},
        {Dcs, "DCS", Writer::Eps, 489, 490, 16030, FitsDcs, 1632, {}},
        {Epsf, "EPSF", Writer::Eps, 491, 492, 16031, FitsEps, 1633, {}},
        {Jpeg2000, "JPEG2000", Writer::Raw, 0, 0, 16029, FitsAll, 0, {}},
    };
    return kTypes;
}

// True when all these frames can. Frames with an infrared channel (`current`) fit none of the
// types.
bool IsOutputTypeAvailable(OutputType type, const FrameSettings& current, FrameReferences frames,
                           const GeneralSettings& settings) {
    // `current` is tested apart from `frames`, which may be empty; with no frames all_of is true
    // and only this line can refuse.
    if (TakesInfraredAlong(current)) return false;
    return std::all_of(frames.begin(), frames.end(), [&](const FrameSettings* frame) {
        return CheckOutputTypeForFrame(type, *frame, settings) == 0;
    });
}

}  // namespace

// The result of the search is used without a test, so `type` must be in the table. The reference
// stays valid, as the table is static.
const OutputTypeInfo& GetOutputTypeInfo(OutputType type) {
    return *std::ranges::find(GetTypes(), type, &OutputTypeInfo::type);
}

std::optional<OutputType> FindOutputType(int32_t number) {
    // Any number may be cast, as the enum is stored as an int; only the search decides. 4 is known
    // although it isn't written, 6 gives nothing.
    const auto type = static_cast<OutputType>(number);
    const bool isKnown = std::ranges::count(GetTypes(), type, &OutputTypeInfo::type) != 0;
    return isKnown ? std::optional(type) : std::nullopt;
}

int CheckOutputTypeForFrame(OutputType type, const FrameSettings& frame,
                            const GeneralSettings& settings) {
    constexpr int kOnlyTiffHoldsInfrared = 62498;
    // Comes before the type's own test, so that a frame with infrared gets this text even if it
    // has another obstacle too.
    if (TakesInfraredAlong(frame) && type != OutputType::Tiff) return kOnlyTiffHoldsInfrared;
    const OutputTypeInfo& info = GetOutputTypeInfo(type);
    return info.fits(frame, settings) ? 0 : info.obstacle;
}

std::vector<OutputTypeEntry> BuildOutputTypeFilter(bool offerAll, std::optional<OutputType> only,
                                                   const FrameSettings& current,
                                                   FrameReferences frames,
                                                   const GeneralSettings& settings) {
    std::vector<OutputTypeEntry> entries;
    for (const OutputTypeInfo& info : GetTypes()) {
        if (!info.IsWritten()) continue;
        const bool isWanted = !only || *only == info.type;
        // TIFF depends on `only` alone, never on the frames. For the others `offerAll` outweighs
        // both `only` and the frames: with `only` as Pdf and `offerAll` set, the list has JPEG,
        // PDF, DCS and EPSF, but no TIFF.
        const bool isOffered =
            info.type == OutputType::Tiff
                ? isWanted
                : offerAll ||
                      (isWanted && IsOutputTypeAvailable(info.type, current, frames, settings));
        if (isOffered) {
            entries.push_back({info.type, LoadString(info.description), LoadString(info.pattern)});
        }
    }
    return entries;
}

std::optional<OutputType> ExtensionToOutputType(std::string_view extension) {
    for (const OutputTypeInfo& info : GetTypes()) {
        for (const std::string_view known : info.extensions) {
            if (EqualsIgnoringCase(extension, known)) return info.type;
        }
    }
    return std::nullopt;
}

}  // namespace qm
