#include "engine/color/embed_profile.h"

#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

bool IsGrey(const EmbedProfileContext& context) {
    return context.frame != nullptr && context.frame->imageKind != kColorImageKind;
}

// Unprocessed data keep the colours of their source.
bool KeepsSourceColors(const EmbedProfileContext& context) {
    return context.frame != nullptr && IsUnprocessed(*context.frame);
}

std::string GetInputPath(const GeneralSettings& settings, const EmbedProfileContext& context) {
    return GetColorProfileChoice(settings).Input(context.transparentOriginal);
}

std::string GetPath(const GeneralSettings& settings, const EmbedProfileContext& context,
                    EmbedProfileKind kind) {
    switch (kind) {
        case EmbedProfileKind::kInput:
            return GetInputPath(settings, context);
        case EmbedProfileKind::kWorking:
            return LoadText(IsGrey(context) ? settings.cmsProfileGrey
                                            : settings.cmsProfileInternal);
        case EmbedProfileKind::kOutput:
            return LoadText(settings.cmsProfilePrinter);
        case EmbedProfileKind::kProof:
            return GetColorProfileChoice(settings).proof;
        default:
            return {};
    }
}

}  // namespace

EmbedProfileKind GetEmbedProfileKind(const GeneralSettings& settings,
                                     const EmbedProfileContext& context) {
    using enum EmbedProfileKind;
    const auto ifAny = [](bool hasProfile, EmbedProfileKind kind) {
        return hasProfile ? kind : kNone;
    };
    const bool hasInput = !GetInputPath(settings, context).empty();

    if (KeepsSourceColors(context) && context.hasAssignment && context.assignedSource.IsValid())
        return kAssigned;
    if (IsGrey(context)) return ifAny(settings.cmsProfileGrey[0] != 0, kWorking);
    if (KeepsSourceColors(context)) {
        if (context.hasAssignment) return kNone;
        switch (settings.cmsInputToInternal) {
            case kPlainInput:
                return kInput;
            case kProfileInput:
            case kCalibratedInput:
                return hasInput ? kInput : kWorking;
            case kEmbeddedInput:
                return context.embedded.IsValid() ? kEmbedded : kWorking;
            default:
                return kNone;
        }
    }
    if (settings.cmsInternalToOutput == kProfileOutput) return kOutput;
    if (settings.cmsInternalToOutput == kProofOutput) return kProof;
    if (settings.cmsInternalToOutput != kRgbOutput) return kNone;
    if (settings.internalNegative) return ifAny(settings.cmsProfileInternal[0] != 0, kWorking);
    if (context.hasAssignment) return ifAny(context.assignedDestination.IsValid(), kAssigned);
    switch (settings.cmsInputToInternal) {
        case kPlainInput:
            return hasInput ? kInput : kWorking;
        case kProfileInput:
        case kCalibratedInput:
        case kEmbeddedInput:
            return kWorking;
        default:
            return kNone;
    }
}

std::string GetEmbedProfilePath(const GeneralSettings& settings,
                                const EmbedProfileContext& context) {
    return GetPath(settings, context, GetEmbedProfileKind(settings, context));
}

ColorProfile AssignEmbedProfile(const GeneralSettings& settings,
                                const EmbedProfileContext& context) {
    const EmbedProfileKind kind = GetEmbedProfileKind(settings, context);
    if (kind == EmbedProfileKind::kEmbedded) return context.embedded;
    if (kind == EmbedProfileKind::kAssigned) {
        return KeepsSourceColors(context) ? context.assignedSource : context.assignedDestination;
    }
    return ColorProfile(GetPath(settings, context, kind));
}

std::vector<uint8_t> LoadProfileForEmbedding(const GeneralSettings& settings,
                                             const EmbedProfileContext& context) {
    const ColorProfile profile = AssignEmbedProfile(settings, context);
    std::vector<uint8_t> bytes = profile.GetProfileBytes();
    if (!IccProfile::Parse(bytes)) return {};
    ReplaceCameraClass(bytes);
    return bytes;
}

bool IsOutputProfileRgb(const GeneralSettings& settings) {
    if (settings.cmsInternalToOutput == kProofOutput) return false;
    if (settings.cmsInternalToOutput != kProfileOutput) return true;
    const auto profile = ColorProfile(LoadText(settings.cmsProfilePrinter)).Open();
    return profile && profile->header.colorSpace == kRgbSpace;
}

void SetOutputColors(GeneralSettings& settings, uint16_t colors) {
    settings.cmsInternalToOutput = colors;
    settings.generalColourModelRGBModel = IsOutputProfileRgb(settings);
}

}  // namespace qm
