// The colour profile of a picture, and matching its rows to the working colours.
#include "engine/color/color_profile.h"
#include "engine/color/profile_inspection.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/tone_context.h"

namespace qm {

// Without SetColors, the first call takes the general settings and keeps the result, so later
// changes to them don't reach this reader. The reference lasts until SetColors puts other settings
// in place.
const ReaderColors& ImageReader::Colors() {
    if (!m_colors)
        m_colors =
            std::make_shared<ReaderColors>(MakeReaderColors(gGeneralSettings, TonePicture{}));
    return *m_colors;
}

// Pictures in memory and those with a profile of their own are matched by their users.
bool ImageReader::MatchesRows() {
    return !m_path.empty() && !Colors().matchLater && m_path != Colors().assignedPicture;
}

template <class Sample>
void ImageReader::ApplyInputColorMatching(const Rows<Sample>& rows) {
    // Works in place: the same rows are source and target. A missing transform is normal, as when
    // the picture has no profile, and leaves the rows alone.
    if (rows.planes == 3 && m_profileTransform)
        m_profileTransform->TranslateIcmBits(Rows<const Sample>(rows), rows);
}
// MakeFinish calls this from another source file, so both sample sizes must be instantiated here
// or linking fails.
template void ImageReader::ApplyInputColorMatching(const Rows<uint8_t>&);
template void ImageReader::ApplyInputColorMatching(const Rows<uint16_t>&);

std::shared_ptr<const IcmTransform> ImageReader::BuildProfileTransform() {
    const ReaderColors& colors = Colors();
    if (colors.inputMode != kEmbeddedInput) return nullptr;
    std::vector<uint8_t> profile = CopyEmbeddedProfile();
    if (profile.empty() || colors.workingProfile.empty()) return nullptr;
    const auto parsed = IccProfile::Parse(profile);
    // The rows are matched only with three planes, so the profile must describe three channels.
    if (!parsed || !DescribesPicture(*parsed, 3)) return nullptr;
    const ColorProfile working(colors.workingProfile);
    // Compared before the bytes are moved into the new profile below.
    if (working.GetProfileBytes() == profile) return nullptr;  // nothing to do
    return CreateIcmTransform(
        ColorProfile(std::make_shared<const std::vector<uint8_t>>(std::move(profile))), working,
        colors.renderingIntent);
}

std::vector<uint8_t> ImageReader::CopyEmbeddedProfile() {
    // A profile from the file itself goes first; the default only fills the gap.
    if (m_embeddedProfile.empty() && WantsDefaultProfile()) LoadDefaultProfile();
    return m_embeddedProfile;
}

std::string ImageReader::GetEmbeddedProfileName() {
    const std::shared_ptr<const IccProfile> profile = IccProfile::Parse(CopyEmbeddedProfile());
    return profile ? profile->GetDescription() : std::string{};
}

void ImageReader::LoadDefaultProfile() {
    m_embeddedProfile.clear();
    const TiffDirectory& tags = LoadTags();
    // Without the tag the profile stays empty. The same holds for values other than 1 and 2, such
    // as 65535, which Exif uses for uncalibrated colours.
    if (!tags.HasTag(kTagColorSpace)) return;
    const auto space = static_cast<int>(tags.GetTagNumber(kTagColorSpace));
    if (space == 1) m_embeddedProfile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    if (space == 2)
        m_embeddedProfile = GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes();
}

}  // namespace qm
