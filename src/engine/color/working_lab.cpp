/*
 * Converts rows of RGB to Lab in one of two ways, chosen once in the constructor: through an ICC
 * transform when the working profile's curves don't follow a gamma, else by `LabConverter` with
 * the working space of the settings. Whether `m_profile` is set decides the way in each method.
 * The two ways code 16-bit Lab differently, so 16-bit rows are recoded in place wherever the way
 * taken doesn't give the coding that the method promises.
 */
#include "engine/color/working_lab.h"

#include <algorithm>

#include "engine/base/text/text_cut.h"
#include "engine/color/profile_inspection.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

// From the coding of `IcmTransform` to that of finished rows, which is the one of
// `LabConverter::ConvertRgb16ToLab16`.
void RecodeProfileLab(const Rows<uint16_t>& rows) {
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            uint16_t& lightness = rows.At(x, y, 0);
            // Full lightness is 65280 in the profile's coding and 65535 in finished rows: 65280 *
            // 257 / 256 = 65535. Larger samples would wrap around in 16 bits, hence the limit.
            lightness = static_cast<uint16_t>(std::min(lightness * 257 / 256, 65535));
            for (int32_t plane = 1; plane < 3; ++plane) {
                uint16_t& sample = rows.At(x, y, plane);
                // Zero is 32768 here, 128 * 256. Finished rows begin at -127, so -128 is raised to
                // that instead of becoming negative.
                const double value = std::clamp(sample / 256.0 - 128, -127.0, 127.0);
                sample = static_cast<uint16_t>((value + 127) * kDeepLabStep);
            }
        }
    }
}

// And back.
void RecodeFinishedLab(const Rows<uint16_t>& rows) {
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            uint16_t& lightness = rows.At(x, y, 0);
            lightness = static_cast<uint16_t>(lightness * 256 / 257);
            for (int32_t plane = 1; plane < 3; ++plane) {
                uint16_t& sample = rows.At(x, y, plane);
                // The sample counts steps from -127, and adding 1 makes it count from -128. Zero,
                // at 127 steps, becomes 128 * 256 = 32768.
                sample = static_cast<uint16_t>((sample / kDeepLabStep + 1) * 256 + 0.5);
            }
        }
    }
}

}  // namespace

WorkingLab::WorkingLab(const GeneralSettings& settings) {
    const std::string path = LoadText(settings.cmsProfileInternal);
    if (const auto working = ColorProfile(path).Open(); working && !FollowsItsGamma(*working))
        m_profile = CreateTransformToLab(path, kRelativeColorimetric);
    // A profile that can't be opened, one that follows its gamma and a transform that couldn't be
    // made all go on to the converter, so one of the two members is set afterwards.
    if (m_profile) return;
    const WorkingSpace space = GetWorkingSpace(settings);
    m_converter.emplace(space, space.gamma);
}

bool WorkingLab::Convert(const Rows<const uint8_t>& in, const Rows<uint8_t>& out) const {
    if (m_profile) return m_profile->TranslateIcmBits(in, out);
    m_converter->ConvertRgb8ToLab8(in, out);
    return true;
}

bool WorkingLab::Convert(const Rows<const uint16_t>& in, const Rows<uint16_t>& out) const {
    if (m_profile) {
        // Rows that failed to convert are left without recoding, as they hold no Lab.
        if (!m_profile->TranslateIcmBits(in, out)) return false;
        RecodeProfileLab(out);
        return true;
    }
    m_converter->ConvertRgb16ToLab16(in, out);
    return true;
}

bool WorkingLab::ConvertForTables(const Rows<const uint8_t>& in, const Rows<uint16_t>& out) const {
    if (m_profile) return m_profile->TranslateIcmBits(in, out);
    m_converter->ConvertRgb8ToLab16(in, out);
    return true;
}

bool WorkingLab::ConvertForTables(const Rows<const uint16_t>& in, const Rows<uint16_t>& out) const {
    if (m_profile) return m_profile->TranslateIcmBits(in, out);
    m_converter->ConvertRgb16ToLab16(in, out);
    RecodeFinishedLab(out);
    return true;
}

}  // namespace qm
