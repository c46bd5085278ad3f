// `WorkingSpace` describes the RGB space that pictures are corrected in, by its gamma and the
// chromaticities of its primaries and its white. It is a part of the general settings and follows
// the working profile.
#pragma once

#include <array>
#include <optional>

#include "engine/base/math/matrix.h"

namespace qm {

struct GeneralSettings;

struct Chromaticity {
    float x = 0;
    float y = 0;
    bool operator==(const Chromaticity&) const = default;
};

struct WorkingSpace {
    float gamma = 1.8f;
    std::array<Chromaticity, 3> primaries{{{0.625f, 0.34f}, {0.28f, 0.595f}, {0.155f, 0.07f}}};
    Chromaticity white{0.3127f, 0.3290f};  // D65
    bool operator==(const WorkingSpace&) const = default;
};

// A column for each primary: its x, y and z.
Matrix3x3 GetPrimariesMatrix(const WorkingSpace& space);

// Built-in sets, by number: 2 and 3 for primaries; 2 D50, 3 D55, 4 D65, 5 D75 and 6 9300 K for the
// white. Other numbers change nothing.
void SetWorkingPrimaries(WorkingSpace& space, int set);
void SetWorkingWhitePoint(WorkingSpace& space, int set);

WorkingSpace GetWorkingSpace(const GeneralSettings& settings);

// Sets the working space of the settings to that of their working profile, else to that of the
// host's monitor when the host describes one, else to the defaults. True when it is the profile's.
bool LoadWorkingSpaceFromProfile(GeneralSettings& settings,
                                 const std::optional<WorkingSpace>& hostMonitor = {});

}  // namespace qm
