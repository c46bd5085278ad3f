#include "engine/source/image_profile.h"

#include <optional>

#include "engine/base/files/app_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/reader_colors.h"
#include "engine/settings/current_image_document.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_identity.h"
#include "engine/source/picture_stores.h"
#include "engine/source/profile_choice.h"
#include "engine/source/profile_origins.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// The greys of scanners aren't neutral: their profiles would tint pictures without colours. These
// go by their own.
bool TintsPicture(const ColorProfile& profile) {
    if (gCurrentImage.info.info.channels >= 3) return false;
    const auto opened = profile.Open();
    return opened && opened->header.colorSpace == kRgbSpace &&
           (opened->header.deviceClass == kInputClass ||
            opened->header.deviceClass == kCameraClass);
}

void AssignProfile(ColorProfile profile, ImageProfileKind kind, const GeneralSettings& settings) {
    if (TintsPicture(profile)) {
        const ColorProfile& own = gCurrentImage.profile.embedded;
        const bool hasOwn = own.IsValid() && !TintsPicture(own);
        profile = hasOwn ? own : ColorProfile();
        kind = hasOwn ? ImageProfileKind::kEmbedded : ImageProfileKind::kNone;
    }
    // The raw development makes colours of the working space.
    if (gCurrentImage.isRawCameraKnown) {
        profile = {};
        kind = ImageProfileKind::kNone;
    }
    const auto makeTransform = [&](const ColorProfile& source, const ColorProfile& destination) {
        auto transform = std::make_shared<ProfileTransform>();
        transform->SetSource(source);
        transform->SetDestination(destination);
        transform->SetIntent(settings.cmsRenderingIntent);
        return transform;
    };
    const ColorProfile working(LoadText(settings.cmsProfileInternal));
    const ColorProfile grey(LoadText(settings.cmsProfileGrey));
    ImageProfileAssignment& assignment = WritableCurrentImage().profile;
    assignment.kind = kind;
    UseAssignedProfile();
    assignment.transform = makeTransform(profile, working);
    assignment.greyTransform = makeTransform(profile, grey);
    assignment.workingToGrey = makeTransform(working, grey);
}

// Film and paper have profiles of their own.
ColorProfile GetInputProfile(const GeneralSettings& settings = gGeneralSettings) {
    return ColorProfile(GetColorProfileChoice(settings).Input(gOriginalKind.transparent));
}

// That of the kind of original. Where there is none, what the preferences say for that.
void AssignInputProfile() {
    const ColorProfile profile = GetInputProfile();
    if (!profile.IsValid()) return SetCurrentImageProfiles(gGeneralSettings);
    SetAssignedInputProfile(profile, ImageProfileKind::kFile);
}

// `change` may decide which input profile of the preferences counts.
template <class Change>
void ChangeInputProfile(const Change& change) {
    const ProfileRules before = GetProfileRules();
    change();
    if (GetProfileRules() != before) AssignProfileUnasked();
}

// For the current picture. False when the profile is gone, and another one must be chosen; while it
// is only away, no image is made with other colours.
bool AssignChosenProfile(int32_t kind, const std::string& path) {
    switch (static_cast<ImageProfileKind>(kind)) {
        case ImageProfileKind::kEmbedded:
            SetAssignedInputProfile(gCurrentImage.profile.embedded, ImageProfileKind::kEmbedded);
            break;
        case ImageProfileKind::kFile: {
            const ColorProfile profile(path);
            if (!profile.Open() && !profile.IsAway()) return false;
            SetAssignedInputProfile(profile, ImageProfileKind::kFile);
            break;
        }
        default:
            SetAssignedInputProfile({}, ImageProfileKind::kNone);
    }
    return true;
}

bool IsForInputProfile(const ProfileAnswer& answer) {
    return answer.kind == static_cast<int32_t>(ImageProfileKind::kFile) &&
           !answer.profile.empty() && answer.profile == answer.inputProfile;
}

bool IsAnswerTo(const ProfileRules& rules, const ProfileAnswer& answer) {
    const bool isAboutInput = rules.inputMode == kProfileInput || IsForInputProfile(answer);
    return answer.inputMode == rules.inputMode &&
           (!isAboutInput || answer.inputProfile == rules.inputProfile);
}

// Without a name it counts as missing, and another one may have been chosen. Some names end with
// zeros.
std::string NameOfOwnProfile() { return gCurrentImage.profile.embedded.GetDescription().c_str(); }

// Other programs embed profiles and remove them; what was chosen before doesn't hold then.
// `ownProfile`: that which the file had then. Where nobody has noted it, only those who use
// embedded profiles can't have chosen another one for it.
bool IsChoiceForThisFile(int32_t kind, const std::optional<std::string>& ownProfile) {
    if (static_cast<ImageProfileKind>(kind) == ImageProfileKind::kEmbedded)
        return gCurrentImage.profile.embedded.Open() != nullptr;
    const std::string now = NameOfOwnProfile();
    if (ownProfile) return *ownProfile == now;
    return now.empty() || GetProfileRules().inputMode == kProfileInput;
}

void KeepAnswer(ImageProfileKind kind, const std::string& profile) {
    const ProfileRules rules = GetProfileRules();
    std::vector<ProfileAnswer> answers = LoadProfileAnswers();
    std::erase_if(answers, [&](const ProfileAnswer& answer) { return IsAnswerTo(rules, answer); });
    answers.insert(answers.begin(), {.inputMode = rules.inputMode,
                                     .kind = static_cast<int32_t>(kind),
                                     .inputProfile = rules.inputProfile,
                                     .profile = profile,
                                     .ownProfile = NameOfOwnProfile()});
    KeepProfileAnswers(answers);
}

// Then the person knows what colours the picture has.
bool NamesOtherProfile(const ProfileAnswer& answer) {
    return answer.kind != static_cast<int32_t>(ImageProfileKind::kNone) &&
           !IsForInputProfile(answer);
}

// False when it can't hold for the file as it is now, or if the chosen profile is gone.
bool UseAnswer(const ProfileAnswer& answer) {
    const ColorProfile input = GetInputProfile();
    const bool isForInput = IsForInputProfile(answer) && input.IsValid();  // whichever it is by now
    return IsChoiceForThisFile(answer.kind, answer.ownProfile) &&
           AssignChosenProfile(answer.kind, isForInput ? input.GetPath() : answer.profile);
}

// Somebody has deleted the profile that was chosen for this picture alone.
bool IsChosenProfileGone() {
    const std::vector<ProfileAnswer> answers = LoadProfileAnswers();
    if (answers.empty() || IsForInputProfile(answers.front())) return false;
    const ColorProfile chosen(answers.front().profile);
    return chosen.IsFile() && !chosen.Open() && !chosen.IsAway();
}

// To the question as it would be asked now.
bool UseAnswerTo(const ProfileRules& rules, const std::vector<ProfileAnswer>& answers) {
    const auto isAnswer = [&](const ProfileAnswer& given) { return IsAnswerTo(rules, given); };
    // Film and paper may have answers of their own.
    auto answer = std::ranges::find_if(answers, [&](const ProfileAnswer& given) {
        return isAnswer(given) && given.inputProfile == rules.inputProfile;
    });
    if (answer == answers.end()) answer = std::ranges::find_if(answers, isAnswer);
    return answer != answers.end() && UseAnswer(*answer);
}

ProfileFit FindFitOfInputProfile() {
    const ProfileRules rules = GetProfileRules();
    if (rules.inputMode != kProfileInput) return ProfileFit::kUnknown;
    const ProfileFit fit = FindProfileFit(rules.inputProfile, gCurrentImage.path);
    // It is for photographs only when it is known to be their camera's.
    return fit == ProfileFit::kUnknown && gCurrentImage.isPhotograph ? ProfileFit::kForeign : fit;
}

int32_t& PreferredProfileKind(const ProfileChoiceNeed& need) {
    GeneralSettings& settings = WritableGeneralSettings();
    return need.missing ? settings.specialPreferredProfileKindMissing
                        : settings.specialPreferredProfileKindMismatch;
}

ProfileQuestion MakeProfileQuestion(const ProfileChoiceNeed& need) {
    ProfileQuestion question;
    question.imagePath = gCurrentImage.path;
    question.embedded = gCurrentImage.profile.embedded;
    question.input = GetInputProfile();
    question.other = ColorProfile(LoadText(gGeneralSettings.specialPreferredProfilePath));
    question.kind = static_cast<ImageProfileKind>(PreferredProfileKind(need));
    const bool isForInput = GetProfileRules().inputMode == kProfileInput;
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    const std::vector<ProfileAnswer> answers = LoadProfileAnswers();
    if (!answers.empty() && IsChoiceForThisFile(answers.front().kind, answers.front().ownProfile)) {
        // What the person has said about this picture.
        question.kind = profile.kind;
        if (profile.kind == ImageProfileKind::kFile)
            question.other = profile.transform->GetSource();
    } else if (need.missing && isForInput && !gCurrentImage.isPhotograph &&
               !HasKnownOrigins(question.input.GetPath())) {
        // The first scan is most likely of the device that the profile was chosen for.
        question.kind = ImageProfileKind::kFile;
        question.other = question.input;
    }
    return question;
}

void ProposeNextTime(const ProfileQuestion& question, const ProfileChoiceNeed& need) {
    PreferredProfileKind(need) = static_cast<int32_t>(question.kind);
    if (question.chosen.IsFile())
        StoreText(WritableGeneralSettings().specialPreferredProfilePath, question.chosen.GetPath());
}

std::optional<std::string> MakeCurrentImageXmlPath() {
    std::optional<std::string> folder = CreatePrefsFolder();
    if (folder) *folder += "CurrentImage.xml";
    return folder;
}

}  // namespace

void UseAssignedProfile() {
    const bool isAssigned = gCurrentImage.profile.kind != ImageProfileKind::kNone;
    SetAssignedPicture(isAssigned ? gCurrentImage.path : "");
}

void SetCurrentImageProfiles(const GeneralSettings& settings) {
    if (gCurrentImage.path.empty()) return SetAssignedPicture({});
    switch (GetInputMode(settings, gOriginalKind.transparent)) {
        case kProfileInput:
            return AssignProfile(GetInputProfile(settings), ImageProfileKind::kFile, settings);
        case kEmbeddedInput:
            return AssignProfile(gCurrentImage.profile.embedded, ImageProfileKind::kEmbedded,
                                 settings);
        default:
            return AssignProfile({}, ImageProfileKind::kNone, settings);
    }
}

void FollowColorPreferences() {
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    const GeneralSettings& settings = gGeneralSettings;
    const ColorProfile working(LoadText(settings.cmsProfileInternal));
    const ColorProfile grey(LoadText(settings.cmsProfileGrey));
    if (!profile.transform || (profile.transform->LeadsTo(working, settings.cmsRenderingIntent) &&
                               profile.greyTransform->LeadsTo(grey, settings.cmsRenderingIntent))) {
        return;
    }
    AssignProfile(profile.transform->GetSource(), profile.kind, settings);
}

void SetOriginalKind(const OriginalKind& kind) {
    ChangeInputProfile([&] { WritableOriginalKind() = kind; });
}

void SetKodachromeMode(bool isKodachrome) {
    ChangeInputProfile([&] { WritableGeneralSettings().internalKodachrome = isKodachrome; });
}

void SetAssignedInputProfile(const ColorProfile& profile, ImageProfileKind kind) {
    if (!gCurrentImage.path.empty()) AssignProfile(profile, kind, gGeneralSettings);
}

std::shared_ptr<const IcmTransform> GetAssignedProfileTransform() {
    const auto& transform = gCurrentImage.profile.transform;
    if (!transform || !transform->IsValid()) return nullptr;
    // Between equal profiles samples stay exactly as they are.
    if (transform->GetSource().GetProfileBytes() == transform->GetDestination().GetProfileBytes())
        return nullptr;
    return transform->GetForwardTransform();
}

std::string FindUselessProfile(bool isForGrey) {
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    const bool hasGrey = profile.greyTransform && profile.greyTransform->IsValid();
    const auto& transform = isForGrey && hasGrey ? profile.greyTransform : profile.transform;
    if (!transform || !transform->IsValid()) return {};
    const std::vector<uint8_t> source = transform->GetSource().GetProfileBytes();
    if (!source.empty() && source == transform->GetDestination().GetProfileBytes()) return {};
    // Then it is the other one that couldn't be opened, if only for a moment.
    if (CreateIcmTransform(transform->GetSource(), GetLabProfile(), kPerceptual))
        return transform->GetDestination().GetPath();
    // An embedded one may lack the tables that a conversion needs, and such pictures keep their
    // colours. Grey scans go without the input profile of colours, also when it is gone.
    return isForGrey ? std::string() : transform->GetSource().GetPath();
}

std::shared_ptr<const IcmTransform> GetAssignedGreyTransform() {
    const auto& transform = gCurrentImage.profile.greyTransform;
    if (!transform || !transform->IsValid()) return GetAssignedProfileTransform();
    return transform->GetForwardTransform();
}

std::shared_ptr<const IcmTransform> GetWorkingToGreyTransform() {
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    // Without a profile nobody knows the picture's colours, unless the program has developed them.
    const bool isKnown = profile.greyTransform && profile.greyTransform->IsValid();
    if (!profile.workingToGrey || (!isKnown && !gCurrentImage.isRawCameraKnown)) return nullptr;
    const auto transform = profile.workingToGrey->GetForwardTransform();
    const bool isGrey = transform && transform->DestinationPlanes() == 1;
    return isGrey ? transform : nullptr;
}

bool WriteCurrentImageXml() {
    if (IsBorrowedSession()) return false;
    const std::optional<std::string> path = MakeCurrentImageXmlPath();
    if (!path) return false;
    CurrentImageRecord record;
    record.imagePath = gCurrentImage.path;
    record.imageTaken = IdentifyPicture(gCurrentImage.path).taken;
    record.inputProfileKind = static_cast<int32_t>(gCurrentImage.profile.kind);
    if (const auto& transform = gCurrentImage.profile.transform) {
        record.inputProfilePath = transform->GetSource().GetPath();
        record.internalProfilePath = transform->GetDestination().GetPath();
    }
    PrefDocument document;
    writeCurrentImageDocument(document, record);
    return document.SaveAs(*path) == PrefResult::Done;
}

bool ReadCurrentImageXml() {
    const std::optional<std::string> path = MakeCurrentImageXmlPath();
    PrefDocument document;
    CurrentImageRecord record;
    if (!path || document.LoadFile(*path) != PrefResult::Done ||
        !readCurrentImageDocument(document, record) || record.imagePath.empty() ||
        record.imagePath != gCurrentImage.path ||
        (!record.imageTaken.empty() &&
         record.imageTaken != IdentifyPicture(gCurrentImage.path).taken)) {
        return false;
    }
    // The preferences may have changed since, and other rooms go by them: whether profiles are
    // matched at all, and into which working space, is theirs to say.
    const int mode = gGeneralSettings.cmsInputToInternal;
    if (mode != kProfileInput && mode != kEmbeddedInput) return true;
    return IsChoiceForThisFile(record.inputProfileKind, std::nullopt) &&
           AssignChosenProfile(record.inputProfileKind, record.inputProfilePath);
}

ProfileRules GetProfileRules() {
    const GeneralSettings& settings = gGeneralSettings;
    return {.inputMode = GetInputMode(settings, gOriginalKind.transparent),
            .inputProfile = GetInputProfile().GetPath(),
            .asksWhenMissing = settings.specialCmPoliciesAskMissing != 0,
            .asksAboutMismatch = settings.specialCmPoliciesAskMismatch != 0};
}

ProfileChoiceNeed CheckImageProfileChoice() {
    if (gCurrentImage.path.empty() || gCurrentImage.isRawCameraKnown) return {};
    const int mode = GetProfileRules().inputMode;
    const std::string embedded = gCurrentImage.profile.embedded.GetDescription();
    // One that can't be read any more has no description, and matches nothing.
    if (!embedded.empty())
        return {.mismatch =
                    mode == kProfileInput && GetInputProfile().GetDescription() != embedded};
    return {.missing = mode == kEmbeddedInput ||
                       (mode == kProfileInput && !TintsPicture(GetInputProfile()))};
}

bool AssignProfileUnasked() {
    SetCurrentImageProfiles(gGeneralSettings);
    const ProfileChoiceNeed need = CheckImageProfileChoice();
    const ProfileRules rules = GetProfileRules();
    // Nobody is asked about greys that the input profile would tint, but may have been before.
    const bool isTinted = rules.inputMode == kProfileInput && TintsPicture(GetInputProfile());
    if (!need.Any() && !isTinted) return true;
    const std::vector<ProfileAnswer> answers = LoadProfileAnswers();
    if (UseAnswerTo(rules, answers)) return true;
    const ProfileFit fit = need.missing ? FindFitOfInputProfile() : ProfileFit::kUnknown;
    // Photographs may lie among the scans. What somebody has said of one counts more.
    if (fit == ProfileFit::kOwn && (answers.empty() || !NamesOtherProfile(answers.front()))) {
        AssignInputProfile();
        return true;
    }
    // Better than nothing: it was asked in another way.
    if (!answers.empty() && UseAnswer(answers.front())) return false;
    // Then the person wants the input profile for all.
    if (need.mismatch && !rules.asksAboutMismatch) return false;
    // Finished images of the scanner bring one, too. Some have no name, and count as missing.
    if (const ColorProfile embedded = gCurrentImage.profile.embedded; embedded.Open()) {
        SetAssignedInputProfile(embedded, ImageProfileKind::kEmbedded);
    } else if (rules.inputMode == kProfileInput && fit != ProfileFit::kForeign) {
        // It may be a scan.
    } else if (gCurrentImage.info.info.channels < 3) {
        // Without colours there is nothing to match, and greys stay as they are.
        SetAssignedInputProfile({}, ImageProfileKind::kNone);
    } else {
        // The result would else call them colours of the working space.
        InstallStandardProfile(StandardSpace::kSrgb);  // entries of jobs note its path
        SetAssignedInputProfile(GetStandardProfile(StandardSpace::kSrgb), ImageProfileKind::kFile);
    }
    return false;
}

void AssignImageProfile() {
    const bool isKnown = AssignProfileUnasked();
    WriteCurrentImageXml();
    const ProfileRules rules = GetProfileRules();
    const bool asks =
        CheckImageProfileChoice().missing ? rules.asksWhenMissing : rules.asksAboutMismatch;
    if (!isKnown && (asks || IsChosenProfileGone())) RunAssignProfileDialog();
}

void RunAssignProfileDialog() {
    const ProfileChoiceNeed need = CheckImageProfileChoice();
    if (!need.Any()) return;
    ProfileQuestion question = MakeProfileQuestion(need);
    // Without an answer, as at the end of the session, it is asked again.
    if (!TheSessionView().ChooseImageProfile(question)) return;
    SetAssignedInputProfile(question.chosen, question.kind);
    KeepAnswer(question.kind, question.chosen.GetPath());
    const std::string input = question.input.GetPath();
    if (need.missing && !input.empty() && question.chosen.GetPath() == input) {
        UseProfileForOrigin(input, gCurrentImage.path);
    } else {
        ProposeNextTime(question, need);
    }
    WriteCurrentImageXml();
}

void AnswerWithInputProfile() { KeepAnswer(ImageProfileKind::kFile, GetInputProfile().GetPath()); }

void FollowProfileRules(const ProfileRules& before) {
    const ProfileRules now = GetProfileRules();
    if (now == before) return;
    const bool isNewInput =
        now.inputMode == kProfileInput &&
        (before.inputMode != now.inputMode || before.inputProfile != now.inputProfile);
    const std::vector<ProfileAnswer> answers = LoadProfileAnswers();
    // A scan that was waiting for it. About other pictures the person has said something else.
    if (isNewInput && CheckImageProfileChoice().missing &&
        (answers.empty() || IsForInputProfile(answers.front())) &&
        FindFitOfInputProfile() != ProfileFit::kForeign) {
        AnswerWithInputProfile();
    }
    AssignImageProfile();
}

EmbedProfileContext MakeEmbedProfileContext(const FrameSettings& frame) {
    EmbedProfileContext context;
    context.frame = &frame;
    context.transparentOriginal = gOriginalKind.transparent;
    context.embedded = gCurrentImage.profile.embedded;
    if (const auto& transform = gCurrentImage.profile.transform) {
        context.hasAssignment = true;
        context.assignedSource = transform->GetSource();
        context.assignedDestination = transform->GetDestination();
    }
    return context;
}

}  // namespace qm
