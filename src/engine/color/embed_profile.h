// Decides which colour profile describes the pixels of a finished image, and loads it for writers
// and for the host.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/color/color_profile.h"

namespace qm {

struct FrameSettings;
struct GeneralSettings;

enum class EmbedProfileKind {
    kNone = 0,
    kInput = 1,    // of the kind of original
    kWorking = 2,  // or the grey profile, for a grey frame
    kOutput = 3,
    kProof = 4,     // of the CMYK soft proof
    kEmbedded = 5,  // the one in the source file
    kAssigned = 6,  // the one that the person assigned to the image
};

// What the choice depends on beside the preferences.
struct EmbedProfileContext {
    const FrameSettings* frame = nullptr;  // none: a colour frame of 8 bits
    bool transparentOriginal = false;
    ColorProfile embedded;  // in the source file
    // The two ends of the image's own profile assignment.
    bool hasAssignment = false;
    ColorProfile assignedSource;
    ColorProfile assignedDestination;
};

EmbedProfileKind GetEmbedProfileKind(const GeneralSettings& settings,
                                     const EmbedProfileContext& context);

// The path of the profile by the preferences alone; empty for none, and for one that isn't a file.
std::string GetEmbedProfilePath(const GeneralSettings& settings,
                                const EmbedProfileContext& context);

// The profile to embed; not valid when there is none.
ColorProfile AssignEmbedProfile(const GeneralSettings& settings,
                                const EmbedProfileContext& context);

// Its bytes, ready for a file or the host; empty when there is none or it can't be read.
std::vector<uint8_t> LoadProfileForEmbedding(const GeneralSettings& settings,
                                             const EmbedProfileContext& context);

// Whether finished images are RGB, by the output profile when the output goes through one.
bool IsOutputProfileRgb(const GeneralSettings& settings);
// Chooses the colours of finished images, and with them the types of files that can hold these.
void SetOutputColors(GeneralSettings& settings, uint16_t colors);

}  // namespace qm
