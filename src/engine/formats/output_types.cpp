#include "engine/formats/output_types.h"

#include <algorithm>
#include <array>

#include "engine/base/file_names.h"
#include "engine/settings/general_settings.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

struct TypeTexts {
    OutputType type;
    int descriptionId;
    int patternId;
};
// In the order of the dialog's list.
constexpr std::array kTypeTexts = {
    TypeTexts{OutputType::Tiff, 485, 472}, TypeTexts{OutputType::Jpeg, 486, 487},
    TypeTexts{OutputType::Pdf, 515, 516},  TypeTexts{OutputType::Dcs, 489, 490},
    TypeTexts{OutputType::Epsf, 491, 492},
};

}  // namespace

WriterKind GetWriterKind(OutputType type) {
    switch (type) {
        case OutputType::Dcs:
        case OutputType::Epsf:
            return WriterKind::Eps;
        case OutputType::Jpeg:
            return WriterKind::Jpeg;
        case OutputType::Jpeg2000:
            return WriterKind::Raw;
        case OutputType::Pdf:
            return WriterKind::Pdf;
        case OutputType::Tiff:
            break;
    }
    return WriterKind::Tiff;
}

int CheckOutputTypeForFrame(OutputType type, const FrameSettings& frame,
                            const GeneralSettings& settings) {
    const bool isRgb = settings.generalColourModelRGBModel != 0;
    const bool isLab = settings.cmsInternalToOutput == kLabOutput;
    const int bits = frame.bitsPerChannel;
    switch (type) {
        case OutputType::Dcs:
            return frame.imageKind == kColorImageKind && bits == 8 && !isRgb && !isLab ? 0 : 1632;
        case OutputType::Epsf:
            return bits == 8 ? 0 : 1633;
        case OutputType::Jpeg:
            return bits != 1 && !isLab ? 0 : 1631;
        case OutputType::Pdf:
            return bits == 8 && isRgb && !isLab ? 0 : 1646;
        case OutputType::Tiff:
        case OutputType::Jpeg2000:
            break;
    }
    return 0;
}

bool IsOutputTypeAvailable(OutputType type, const FrameSettings& current, FrameReferences frames,
                           const GeneralSettings& settings) {
    if (current.hdrInfrared) return false;
    return std::all_of(frames.begin(), frames.end(), [&](const FrameSettings* frame) {
        return CheckOutputTypeForFrame(type, *frame, settings) == 0;
    });
}

std::vector<OutputTypeEntry> BuildOutputTypeFilter(bool offerAll, std::optional<OutputType> only,
                                                   const FrameSettings& current,
                                                   FrameReferences frames,
                                                   const GeneralSettings& settings) {
    std::vector<OutputTypeEntry> entries;
    for (const auto& [type, descriptionId, patternId] : kTypeTexts) {
        const bool isWanted = !only || *only == type;
        const bool isOffered =
            type == OutputType::Tiff
                ? isWanted
                : offerAll || (isWanted && IsOutputTypeAvailable(type, current, frames, settings));
        if (isOffered) entries.push_back({type, LoadString(descriptionId), LoadString(patternId)});
    }
    return entries;
}

std::optional<OutputType> ExtensionToOutputType(std::string_view extension) {
    constexpr std::pair<std::string_view, OutputType> kExtensions[] = {
        {".JPG", OutputType::Jpeg}, {".JPEG", OutputType::Jpeg}, {".JPE", OutputType::Jpeg},
        {".PDF", OutputType::Pdf},  {".TIF", OutputType::Tiff},  {".TIFF", OutputType::Tiff},
        {"._DT", OutputType::Tiff}, {".DT", OutputType::Tiff},   {".EPS", OutputType::Tiff},
    };
    for (const auto& [known, type] : kExtensions) {
        if (EqualsIgnoringCase(extension, known)) return type;
    }
    return std::nullopt;
}

}  // namespace qm
