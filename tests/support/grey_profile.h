// A profile for grey pictures, which the program itself never has to write.
#pragma once

#include "engine/color/icc_elements.h"
#include "engine/color/icc_profile.h"

namespace qm::test {

inline std::vector<uint8_t> MakeGreyProfile(double gamma) {
    IccProfile profile;
    profile.header.deviceClass = kDisplayClass;
    profile.header.colorSpace = kGreySpace;
    profile.header.connectionSpace = kXyzSpace;
    profile.SetElement(IccSignature("wtpt"), BuildXyzElement(kD50White));
    profile.SetElement(IccSignature("kTRC"), BuildGammaElement(gamma));
    return profile.Serialize();
}

}  // namespace qm::test
