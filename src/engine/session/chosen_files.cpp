#include "engine/session/chosen_files.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "engine/base/text/text_cut.h"
#include "engine/color/color_profile.h"

namespace qm {
namespace {

using G = GeneralSettings;
using TakeChoice = void (*)(G& to, const G& from);

template <auto... Members>
void Take(G& to, const G& from) {
    (std::memcpy(&(to.*Members), &(from.*Members), sizeof(to.*Members)), ...);
}

constexpr TakeChoice kOutput =
    Take<&G::cmsProfilePrinter, &G::cmsInternalToOutput, &G::generalColourModelRGBModel>;
constexpr TakeChoice kOutputColors = Take<&G::cmsInternalToOutput, &G::generalColourModelRGBModel>;
constexpr TakeChoice kWorking = Take<&G::cmsProfileInternal>;
constexpr TakeChoice kGrey = Take<&G::cmsProfileGrey>;

// Each counts for itself. The output's profile also stays when the person chooses other colours.
constexpr TakeChoice kChoices[] = {
    kOutput,
    Take<&G::cmsProfilePrinter>,
    kWorking,
    kGrey,
    Take<&G::cmsInputToInternal>,
    Take<&G::cmsInternalToMonitor>,
    Take<&G::cmsIndividualProfile>,
    Take<&G::cmsHueshade, &G::cmsCMYKTab>,
    Take<&G::cmsPlugPlayCMYK>,
    Take<&G::generalScratchDisk>,
    Take<&G::internalIsInQMSVCMode>,
};

G gChosen, gActing;

bool IsSame(TakeChoice take, const G& a, const G& b) {
    G other = a;
    take(other, b);
    return std::memcmp(&other, &a, sizeof(G)) == 0;
}

// Whether another profile acts for one that will not come back.
bool IsGone(std::span<const char> chosen, std::span<const char> acting) {
    return !std::ranges::equal(chosen, acting) && !ColorProfile(LoadText(chosen)).IsAway();
}

}  // namespace

std::string ListMissingProfiles(const GeneralSettings& chosen, const GeneralSettings& acting) {
    std::string missing;
    const auto add = [&](std::span<const char> profile) {
        missing += (missing.empty() ? "" : "\n") + LoadText(profile);
    };
    if (!IsSame(kWorking, chosen, acting)) add(chosen.cmsProfileInternal);
    if (!IsSame(kGrey, chosen, acting)) add(chosen.cmsProfileGrey);
    if (chosen.cmsInternalToOutput == kProfileOutput && !IsSame(kOutput, chosen, acting))
        add(chosen.cmsProfilePrinter);
    return missing;
}

void KeepChosenFiles(const GeneralSettings& chosen, const GeneralSettings& acting) {
    gChosen = chosen;
    gActing = acting;
    if (IsGone(chosen.cmsProfileInternal, acting.cmsProfileInternal)) kWorking(gChosen, acting);
    if (IsGone(chosen.cmsProfileGrey, acting.cmsProfileGrey)) kGrey(gChosen, acting);
    if (IsGone(chosen.cmsProfilePrinter, acting.cmsProfilePrinter)) kOutput(gChosen, acting);
}

GeneralSettings WithChosenFiles(const GeneralSettings& settings) {
    GeneralSettings stored = settings;
    for (const TakeChoice take : kChoices) {
        if (IsSame(take, settings, gActing)) take(stored, gChosen);
    }
    return stored;
}

void ForgetChosenFiles(ChosenFiles which) {
    switch (which) {
        case ChosenFiles::kAll:
            gChosen = gActing;
            break;
        case ChosenFiles::kWorkingProfile:
            kWorking(gChosen, gActing);
            break;
        case ChosenFiles::kGreyProfile:
            kGrey(gChosen, gActing);
            break;
        case ChosenFiles::kOutputColors:
            kOutputColors(gChosen, gActing);
            break;
    }
}

}  // namespace qm
