// Which steps the work-flow assistant leads through, and what it shows. Kept in the application's
// store.
#pragma once

#include <array>
#include <cstdint>

namespace qm {

enum FlowGuideStep : int32_t {
    kOpenImageStep = 1,
    kDrawFrameStep,
    kZoomStep,
    kAutoAdjustStep,
    kHistogramStep,
    kGradationStep,
    kGlobalColorsStep,
    kSelectiveColorsStep,
    kOutputSizeStep,
    kSharpenStep,
    kProcessStep,
};
constexpr int kFlowGuideSteps = kProcessStep;
constexpr int kFewestFlowGuideSteps = 2;

struct FlowGuidePrefs {
    int32_t version = 1;
    int32_t currentStep = kOpenImageStep;
    uint8_t openAtStartup = 0;
    uint8_t reserved = 0;
    std::array<uint8_t, kFlowGuideSteps> stepEnabled{1, 1, 0, 1, 0, 1, 0, 0, 1, 0, 1};
    uint8_t showHelp = 1;
    std::array<uint8_t, 2> unused{};

    bool operator==(const FlowGuidePrefs&) const = default;
    bool IsOn(int step) const { return stepEnabled[step - 1] != 0; }
    int CountEnabledSteps() const;
    // The next one that is on, from this step on; 0 when there is none.
    int FindEnabledStep(int from) const;
};
static_assert(sizeof(FlowGuidePrefs) == 24);

// The defaults where nothing usable is stored.
FlowGuidePrefs LoadFlowGuidePrefs();
bool SaveFlowGuidePrefs(const FlowGuidePrefs& prefs);

}  // namespace qm
