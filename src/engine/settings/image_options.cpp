#include "engine/settings/image_options.h"

#include <cmath>
#include <type_traits>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

using G = GeneralSettings;

// Jobs are stored with this order.
template <class Options, class Visit>
void VisitFields(Options& options, const Visit& visit) {
    visit(options.input, &G::generalGammaT, &G::generalGammaR, &G::generalGammaDC,
          &G::generalGamma48Bit, &G::generalGammaForHDR, &G::specialLimitGammaslope,
          &G::internalNegativeNikon);
    visit(options.masks, &G::generalSizeSoftMask);
    visit(options.dust, &G::internalDSCExpertModeOn);
    visit(options.output, &G::generalInterpolation, &G::cmsEmbedProfile);
}

template <class Field>
void ReadSetting(FieldReader& reader, Field& setting) {
    const auto value = reader.Read<Field>();
    if constexpr (std::is_floating_point_v<Field>) {
        if (!std::isfinite(value)) return;
    }
    setting = value;
}

}  // namespace

ImageOptions GetImageOptions(const GeneralSettings& settings) {
    ImageOptions options;
    VisitFields(options, [&](auto& bytes, auto... members) {
        static_assert(sizeof(bytes) == (sizeof(settings.*members) + ...));
        size_t at = 0;
        ((WriteField(bytes, at, settings.*members), at += sizeof(settings.*members)), ...);
    });
    return options;
}

void SetImageOptions(const ImageOptions& options, GeneralSettings& settings) {
    VisitFields(options, [&](const auto& bytes, auto... members) {
        FieldReader reader(bytes);
        (ReadSetting(reader, settings.*members), ...);
    });
}

}  // namespace qm
