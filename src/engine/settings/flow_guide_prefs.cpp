#include "engine/settings/flow_guide_prefs.h"

#include <algorithm>

#include "engine/settings/resource_file.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr FourCharCode kType = MakeFourCharCode("fGde");
constexpr int32_t kId = 128;

}  // namespace

int FlowGuidePrefs::CountEnabledSteps() const {
    return static_cast<int>(
        std::ranges::count_if(stepEnabled, [](uint8_t isOn) { return isOn != 0; }));
}

int FlowGuidePrefs::FindEnabledStep(int from) const {
    for (int step = from; step <= kFlowGuideSteps; ++step) {
        if (IsOn(step)) return step;
    }
    return 0;
}

FlowGuidePrefs LoadFlowGuidePrefs() {
    FlowGuidePrefs prefs;
    if (!ReadResourceRecord(gPreferenceFile, kType, kId, prefs)) return {};
    const bool isStep = prefs.currentStep >= kOpenImageStep && prefs.currentStep <= kProcessStep;
    return isStep && prefs.CountEnabledSteps() >= kFewestFlowGuideSteps ? prefs : FlowGuidePrefs();
}

bool SaveFlowGuidePrefs(const FlowGuidePrefs& prefs) {
    return AddResource(gPreferenceFile, kType, kId, RecordBytes(prefs), "FlowGuide_Preferences");
}

}  // namespace qm
