// The colour conversions that the preferences ask for: from the input profiles into the working
// space, from there to the output and to Lab, and back. Images take their own copy of the set, so
// changed preferences don't disturb those that are running.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/color/icm_transform.h"
#include "engine/image/rows.h"

namespace qm {

struct GeneralSettings;

// A conversion whose profiles aren't set or can't be used is null.
struct ColorTransformSet {
    std::shared_ptr<const IcmTransform> reflectiveToWorking;
    std::shared_ptr<const IcmTransform> transparentToWorking;
    std::shared_ptr<const IcmTransform> greyToWorking;
    std::shared_ptr<const IcmTransform> workingToOutput;
    std::shared_ptr<const IcmTransform> outputToWorking;
    std::shared_ptr<const IcmTransform> workingToLab;
    std::shared_ptr<const IcmTransform> labToWorking;
    // For rules about colours that must not depend on the working space.
    std::shared_ptr<const IcmTransform> workingToSrgb;

    // Of the kind of original: film or paper.
    const std::shared_ptr<const IcmTransform>& InputTransform(bool transparent) const {
        return transparent ? transparentToWorking : reflectiveToWorking;
    }
};

// Paths of the profiles, empty where there is none, and the rendering intent for all conversions.
struct ColorProfileChoice {
    std::string reflective;
    std::string transparent;
    std::string working;
    std::string grey;
    std::string output;
    std::string proof;  // is only looked at
    int32_t intent = kPerceptual;

    // Of the kind of original: film or paper.
    const std::string& Input(bool isTransparent) const {
        return isTransparent ? transparent : reflective;
    }
    bool operator==(const ColorProfileChoice&) const = default;
};

ColorProfileChoice GetColorProfileChoice(const GeneralSettings& settings);
// How pictures of film or paper are matched, an `InputColorMode`: a kind of original without an
// input profile goes by the profiles that its pictures bring.
uint16_t GetInputMode(const GeneralSettings& settings, bool isTransparent);

// Answers a ColorResult, which tells of any profile that fails. The others still serve.
int16_t BuildColorTransforms(const ColorProfileChoice& choice, ColorTransformSet& transforms);

// The set of this session, for the general settings as they are now. Cheap when neither they nor
// the profile files have changed since the last call.
int16_t SetupColorTransforms();
void ReleaseColorTransformSet();
// Null before the first `SetupColorTransforms` and after the release.
std::shared_ptr<const ColorTransformSet> CurrentColorTransforms();
bool IsInputTransformActive(bool transparent);

// Turns 8-bit grey into 8-bit RGB through 16 bits. A small pattern below the 8 bits keeps smooth
// areas free of steps; `firstColumn` is where the first pixel lies in its row.
bool TranslateGrey8ToRgb8(const IcmTransform& transform, const Rows<const uint8_t>& in,
                          const Rows<uint8_t>& out, int32_t firstColumn = 0);

}  // namespace qm
