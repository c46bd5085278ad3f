// The steps of a calibration with the open picture: finding the target, reading what it is called,
// measuring it, and using the profile that comes out. The dialog shows them; nothing else is
// changed before the last step. Also measures the charts with which printers are profiled.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "engine/calibration/calibration_model.h"
#include "engine/calibration/camera_target.h"

namespace qm {

struct FrameSettings;

// Corners of targets are in inches on the unturned image, as frames have them.

// The target of the frame; the frame's own place while it has none.
DoubleQuad GetTargetQuad(const FrameSettings& frame);
// The frame follows the target.
void SetTargetQuad(FrameSettings& frame, const DoubleQuad& quad);
// Looks for a target on the whole preview. Nothing when there is none.
std::optional<DoubleQuad> FindIt8Target();

// Shows the target as large as possible as long as it lives, and then what was shown before.
class TargetView {
 public:
    explicit TargetView(const DoubleQuad& quad);
    ~TargetView();
    TargetView(const TargetView&) = delete;
    TargetView& operator=(const TargetView&) = delete;

 private:
    std::optional<DoubleRect> m_before;
    bool m_wasWhole;
};

// From the preview as it is shown; empty when there is none.
std::string ReadBarcodeOfTarget(const DoubleQuad& quad, bool isCameraTarget);

struct CalibrationProblem {
    int textId = 0;  // 0: the patches can't be this target's, or the person stopped
};
// Measures the target on the preview and explains its colours. `ask` is for camera targets.
std::optional<DeviceModel> CalibrateDevice(const DoubleQuad& quad,
                                           const It8ReferenceData& reference, bool isCameraTarget,
                                           const AskToContinue& ask, CalibrationProblem& problem);

// The file name of a new profile before the person changes it. An older one of the same device is
// replaced; those of others stay.
std::string ProposeCalibrationFile(bool isKodachrome);
bool SaveCalibrationProfile(const DeviceModel& model, const std::string& path);
// Pictures of this kind of original have their colours from this profile from now on.
void UseCalibrationProfile(const std::string& path, bool isKodachrome);

// L, a and b of the patches of the printed chart in the current frame (`printed_chart.h`). Empty
// when there is none, and for pictures of 8 bits, which are too coarse.
std::vector<std::array<float, 3>> MeasureChartInFrame(int columns, int rows, int patches);

}  // namespace qm
