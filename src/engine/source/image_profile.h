// Which profile describes the colours of the current image on their way into the working space: the
// one in its file, the input profile of the preferences, another file, or none. What a person
// answers is kept in the picture's store. Final images, writers and colour dialogs read the result.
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
// After the preferences have named another working space, grey profile or rendering intent. Cheap
// when they haven't.
void FollowColorPreferences();
// Makes it the kind of original that the session works with. Each has its own input profile.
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

// Whether the file leaves open which profile the image gets. Whether to ask is another question,
// which the preferences answer.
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
// Gives the current image the profile that is its own as far as anybody knows: what the person has
// answered, the input profile for pictures of its scanner, else what the file brings. Those without
// a profile may be scans, and get the input profile, or are taken for sRGB, as other programs do.
// False when that is only likely, and the person may know better.
bool AssignProfileUnasked();
// The same for the picture that the person works with, who is asked if they want that.
void AssignImageProfile();
// Asks by `SessionView::ChooseImageProfile`, if there is a choice. The answer changes the general
// preferences, which the caller saves.
void RunAssignProfileDialog();
// Notes the input profile of the preferences as the person's answer, since it was made or chosen
// for this picture.
void AnswerWithInputProfile();

// By what the preferences choose the profiles of pictures.
struct ProfileRules {
    uint16_t inputMode = 0;    // an `InputColorMode`
    std::string inputProfile;  // path
    bool asksWhenMissing = true;
    bool asksAboutMismatch = true;
    bool operator==(const ProfileRules&) const = default;
};
ProfileRules GetProfileRules();
// After the person may have changed them.
void FollowProfileRules(const ProfileRules& before);

// What decides about the profile in a finished image of the current picture. `frame` must outlive
// the answer.
EmbedProfileContext MakeEmbedProfileContext(const FrameSettings& frame);

}  // namespace qm
