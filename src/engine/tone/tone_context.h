// `ToneContext` says what tone tables depend on beside a frame's own settings: the gamma in force,
// a few preferences and the kind of the open picture. Whoever builds tables fills one from the
// general settings and the picture, once for each image, so that no table depends on globals.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace qm {

struct FilmProfile;
struct GeneralSettings;

// The part of the open picture's description that chooses gammas and curves.
struct TonePicture {
    bool transparent = false;    // film originals
    bool fromCamera = false;     // a digital camera took it
    bool cameraRaw = false;      // camera raw that the raw development renders
    bool fullToneRange = false;  // more than 8 bits a sample: tables span the whole range
    // Ends the highlight ramp 10 levels above the highlight set point. No source asks for it so
    // far.
    bool limitHighlightRamp = false;
    // Fills a table of its size with the picture's own transfer function, `range` levels, channel
    // 0-2. Empty, or false as the answer: the picture brings none.
    std::function<bool(std::span<uint16_t>, int32_t range, int channel)> readTransferFunction;
    // Lets the raw development change the gamma curve of a camera raw picture.
    std::function<void(std::span<uint16_t>, int32_t range)> adjustRawGamma;
};

struct ToneContext {
    double gamma = 2.2;                 // gamma in force
    bool limitGammaSlope = false;       // gamma tables begin with a toe of finite slope
    bool negative = false;              // the original is a negative
    bool negativeFromNikon = false;     // the source has already turned the negative
    int inputToInternal = 1;            // an InputColorMode
    bool inputProfileInEffect = false;  // a profile, not the transfer function, describes the input
    // Film base (low, high) of master, red, green, blue, 0-255, where a frame has none of its own.
    std::array<uint8_t, 8> filmBase{0, 255, 0, 255, 0, 255, 0, 255};
    // Of the frame, for negatives. Null: they are turned along a straight line.
    std::shared_ptr<const FilmProfile> film;
    TonePicture picture;

    // Whether the classic negative conversion acts on finished tone tables.
    bool FilmCurveActive() const {
        return !picture.fullToneRange && negative && !negativeFromNikon && film;
    }
};

ToneContext MakeToneContext(const GeneralSettings& settings, const TonePicture& picture);

// The preference that holds the gamma in force for such a picture.
double GetCurrentGamma(const GeneralSettings& settings, const TonePicture& picture);
void SetCurrentGamma(GeneralSettings& settings, const TonePicture& picture, double gamma);

}  // namespace qm
