// The sharpening, grain smoothing and descreening choices of a frame: what the codes mean, which
// values belong to which code, and how they are reset. The control palette, the sharpening dialog
// and the stages of this room use it.
#pragma once

#include <cstdint>
#include <string_view>

namespace qm {

struct FrameSettings;
struct ImageJob;

// Codes of `FrameSettings::sharpenMode`.
enum class SharpenMode : uint8_t {
    NoFilter = 0,
    Usm = 1,
    Descreen = 2,     // after the scan
    UsmDescreen = 3,  // the same, then unsharp masking
    // Unsharp masking with intensity and matrix from the device's table. From weak to strong:
    // Less2, Less1, Less, AutoSharpen, More, More1, More2.
    AutoSharpenLess = 4,
    AutoSharpen = 5,
    AutoSharpenMore = 6,
    Grain = 7,
    GrainUsm = 8,  // from a preset; works as `Grain`
    AutoSharpenLess1 = 9,
    AutoSharpenLess2 = 10,
    AutoSharpenMore1 = 11,
    AutoSharpenMore2 = 12,
    // Descreening after the scan, with the ruling measured on it.
    AutoDescreenIntense = 13,
    AutoDescreen = 14,
    AutoDescreenRetainText = 15,
};

SharpenMode GetSharpenMode(const FrameSettings& frame);

// Lines per inch: what a print has when nothing is known about it.
constexpr int16_t kMagazineRuling = 133;

bool IsAutoSharpenMode(SharpenMode mode);
bool IsDescreenMode(SharpenMode mode);
// Descreening with the ruling that a person chose. The others measure it.
bool HasScreenFrequency(SharpenMode mode);
bool IsGrainMode(SharpenMode mode);

// Sets the mode that a person picked, with the descreening switches that follow it.
void ChooseSharpenMode(FrameSettings& frame, SharpenMode mode);

// Whether a value that the frame's mode uses differs from the default settings.
bool HasChangedSharpenSettings(const FrameSettings& frame, const FrameSettings& defaults);
void ResetSharpenSettings(FrameSettings& frame, const FrameSettings& defaults);
// The filter with all that it works by; what other filters were set to stays.
void CopySharpenSettings(const FrameSettings& from, FrameSettings& to);

// The screen ruling in lines per inch that a preset names in parentheses at its end, as in
// "Newspaper (85 lpi)" or "Print (60 lpcm)"; 0 without one.
int ParseScreenFrequency(std::string_view presetName);

// What the filters of finished rows need.
struct SharpenSettings {
    SharpenMode mode = SharpenMode::NoFilter;
    int threshold = 10;     // tenths of an 8-bit level
    int intensity = 15;     // 0 to 500
    int sharpenUpTo = 100;  // percent: darker tones are protected, on negatives lighter ones
    int oversharpen = 20;   // percent
    int lightContour = 50;  // percent
    int darkContour = 50;   // percent
    int radius = 1;         // 1 to 3: kernel of 3, 5 or 7 rows
    bool shadowsSoft = false;
    bool isNegative = false;
    int grainThreshold = 15;  // standard deviation in 8-bit levels
    int grainIntensity = 50;  // percent

    // Values outside their ranges are brought into them.
    static SharpenSettings FromFrame(const FrameSettings& frame, bool isNegative);
    // No filter for images that are delivered unprocessed.
    static SharpenSettings FromJob(const ImageJob& job);
};

}  // namespace qm
