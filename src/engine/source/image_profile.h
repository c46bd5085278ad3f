// Which profile describes the colours of the current image on their way into the working space: the
// one in its file, the input profile of the preferences, another file, or none. The choice is kept
// for the image that was open last. Final images, writers and colour dialogs read it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/color/color_profile.h"
#include "engine/color/embed_profile.h"
#include "engine/color/profile_transform.h"

namespace qm {

struct GeneralSettings;
struct OriginalKind;

enum class ImageProfileKind : int32_t { kNone = 0, kEmbedded = 1, kFile = 2 };

struct ImageProfileAssignment {
    ColorProfile embedded;  // in the picture's file; not valid when there is none
    ImageProfileKind kind = ImageProfileKind::kNone;
    // From the assigned profile to the working space; null before an image is open.
    std::shared_ptr<const ProfileTransform> transform;
    // To the profile of grey images, from the assigned profile and from the working space.
    std::shared_ptr<const ProfileTransform> greyTransform;
    std::shared_ptr<const ProfileTransform> workingToGrey;
};

// Assigns what the preferences ask for to the current image.
void SetCurrentImageProfiles(const GeneralSettings& settings);
// Makes it the kind of original that the session works with. A picture that has the input profile
// of the preferences gets that of the new kind.
void SetOriginalKind(const OriginalKind& kind);
// Whether film is Kodachrome, which has an input profile of its own. The same holds for pictures.
void SetKodachromeMode(bool isKodachrome);
// Assigns a profile that the person chose.
void SetAssignedInputProfile(const ColorProfile& profile, ImageProfileKind kind);
// After `gCurrentImage` was put back together with its assignment.
void UseAssignedProfile();
// Null when the image has no profile or the conversion can't be made.
std::shared_ptr<const IcmTransform> GetAssignedProfileTransform();
// The same for pictures that become grey: to the grey profile of the preferences, if there is one.
std::shared_ptr<const IcmTransform> GetAssignedGreyTransform();
// When there is none: the path of a profile that can't be read or used, if colours, or greys, are
// wrong without it.
std::string FindUselessProfile(bool isForGrey);
// From working colours to that profile; null for pictures without a profile of their own, whose
// grey is taken as it is, unless they were developed from camera raw files.
std::shared_ptr<const IcmTransform> GetWorkingToGreyTransform();

// "CurrentImage.xml" in the preferences folder. Reading answers whether it told about the current
// image, and its profile is still there.
bool WriteCurrentImageXml();
bool ReadCurrentImageXml();
// After colour preferences have changed.
void SaveCurrentImageColorMatch();

// Whether the person should say which profile the image gets.
struct ProfileChoiceNeed {
    bool missing = false;   // the file brings none
    bool mismatch = false;  // it brings another one than the input profile
    bool Any() const { return missing || mismatch; }
};
ProfileChoiceNeed CheckImageProfileChoice();

// What the person is asked, and what they answered.
struct ProfileQuestion {
    std::string imagePath;
    ColorProfile embedded;
    ColorProfile input;  // of the preferences
    ColorProfile other;  // chosen last time
    ImageProfileKind kind = ImageProfileKind::kNone;
    ColorProfile chosen;
};
// Asks by `SessionView::ChooseImageProfile` when it is due. The answer changes the general
// preferences, which the caller saves.
void RunAssignProfileDialog();
// In place of the question, when the person has answered it for this picture before, or for the
// scanner that it comes from. False when it isn't due or would be another one now.
bool UseProfileAnswer();
// After the person has chosen another kind of original, whose input profile may not be the
// picture's.
void AskAboutNewInputProfile();
// For jobs and hot folders, where nobody can be asked: what the person has answered for this
// picture, else its own profile. Those without one get the input profile of the preferences, or are
// taken for sRGB where there is none, or none for their device.
void AssignProfileUnasked();

// What decides about the profile in a finished image of the current picture. `frame` must outlive
// the answer.
EmbedProfileContext MakeEmbedProfileContext(const FrameSettings& frame);

}  // namespace qm
