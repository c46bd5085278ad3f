/*
 * Carries the description of an RGB space from an ICC profile into the bytes of the general
 * settings and back out of them. `LoadWorkingSpaceFromProfile` stores a fallback first and
 * replaces it when the profile gives a usable space; `GetWorkingSpace` reads the bytes again. What
 * comes from a profile and what is read from the settings both have to pass `IsPossible`, while
 * the host's monitor is stored unchecked and is judged when it is read.
 */
#include "engine/color/working_space.h"

#include <algorithm>
#include <cstring>

#include "engine/base/math/fixed_point.h"
#include "engine/base/math/matrix.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_profile.h"
#include "engine/color/profile_inspection.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

// The stored form of the working space.
static_assert(sizeof(WorkingSpace) == sizeof(GeneralSettings::workingSpace));

// The bytes are copied as they lie in memory, so order and types of the fields in `WorkingSpace`
// are part of the stored form. The assertion above notices a changed size, but not two swapped
// fields.
void StoreWorkingSpace(const WorkingSpace& space, GeneralSettings& settings) {
    std::memcpy(settings.workingSpace, &space, sizeof(space));
}

// For example X 0.9505, Y 1 and Z 1.089 add up to 3.0395 and give 0.3127, 0.3290. Three zeros give
// NaN, with which no comparison in `IsPossible` holds.
Chromaticity ToChromaticity(const std::array<float, 3>& xyz) {
    const float sum = xyz[0] + xyz[1] + xyz[2];
    return {xyz[0] / sum, xyz[1] / sum};
}

// Damaged profiles describe spaces whose primaries can't be mixed to their white.
bool IsPossible(const WorkingSpace& space) {
    constexpr double kLargestAmount = 100;
    const auto inverse = InvertMatrix3x3(GetPrimariesMatrix(space));
    // Written as a negation so that a NaN gamma is refused too.
    if (!inverse || !(space.gamma > 0)) return false;
    // The amounts of the three primaries that mix to the white. All are positive only when the
    // white lies inside their triangle; huge ones mean that the primaries lie almost on a line.
    const Vector3 amounts = MultiplyMatrix3x3Vector(
        *inverse, {space.white.x, space.white.y, 1.0 - space.white.x - space.white.y});
    return std::ranges::all_of(amounts,
                               [](double amount) { return amount > 0 && amount < kLargestAmount; });
}

std::optional<WorkingSpace> ReadWorkingSpace(const IccProfile& profile) {
    const std::optional<float> gamma = GetProfileGamma(profile);
    const auto white = ReadXyzElement(profile, IccSignature("wtpt"));
    const auto colorants = ReadProfileColorants(profile);
    // The illuminant is divided by below, so none of its parts may be 0.
    if (!gamma || !white || !colorants || profile.header.illuminant[0] <= 0 ||
        profile.header.illuminant[1] <= 0 || profile.header.illuminant[2] <= 0) {
        return std::nullopt;
    }
    WorkingSpace space;
    space.gamma = *gamma;
    space.white = ToChromaticity(*white);
    for (int i = 0; i < 3; ++i) {
        // Profiles hold colours as seen under their illuminant.
        std::array<float, 3> xyz = (*colorants)[i];
        for (int k = 0; k < 3; ++k) {
            // Scales X, Y and Z from the illuminant to the profile's own white: a colour equal to
            // the illuminant becomes the white.
            xyz[k] *= (*white)[k] / static_cast<float>(FixedToDouble(profile.header.illuminant[k]));
        }
        space.primaries[i] = ToChromaticity(xyz);
    }
    if (!IsPossible(space)) return std::nullopt;
    return space;
}

}  // namespace

Matrix3x3 GetPrimariesMatrix(const WorkingSpace& space) {
    Matrix3x3 primaries;
    for (int i = 0; i < 3; ++i) {
        const auto [x, y] = space.primaries[i];
        primaries[i] = x;
        primaries[3 + i] = y;
        // The three coordinates of a chromaticity add up to 1.
        primaries[6 + i] = 1.0 - x - y;
    }
    return primaries;
}

void SetWorkingPrimaries(WorkingSpace& space, int set) {
    if (set == 2) space.primaries = {{{0.64f, 0.33f}, {0.29f, 0.71f}, {0.14f, 0.08f}}};
    if (set == 3) space.primaries = {{{0.625f, 0.34f}, {0.28f, 0.595f}, {0.155f, 0.07f}}};
}

void SetWorkingWhitePoint(WorkingSpace& space, int set) {
    constexpr Chromaticity kWhites[] = {{0.3457f, 0.3585f},
                                        {0.3324f, 0.3474f},
                                        {0.3127f, 0.3290f},
                                        {0.2990f, 0.3149f},
                                        {0.2848f, 0.2932f}};
    // The table begins with set 2, so 6 is its last entry, index 4.
    if (set >= 2 && set <= 6) space.white = kWhites[set - 2];
}

WorkingSpace GetWorkingSpace(const GeneralSettings& settings) {
    WorkingSpace space;
    std::memcpy(&space, settings.workingSpace, sizeof(space));
    // Settings that are all zero, for instance, have a gamma of 0 and give the defaults.
    return IsPossible(space) ? space : WorkingSpace{};
}

bool LoadWorkingSpaceFromProfile(GeneralSettings& settings,
                                 const std::optional<WorkingSpace>& hostMonitor) {
    // Stored before the profile is opened, so that each way out leaves a whole space in the
    // settings.
    StoreWorkingSpace(hostMonitor.value_or(WorkingSpace{}), settings);
    const auto profile = ColorProfile(LoadText(settings.cmsProfileInternal)).Open();
    if (!profile) return false;
    const std::optional<WorkingSpace> space = ReadWorkingSpace(*profile);
    if (space) StoreWorkingSpace(*space, settings);
    return space.has_value();
}

}  // namespace qm
