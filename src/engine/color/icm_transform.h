// `IcmTransform` converts rows of pixels from one colour profile to another. Every colour
// conversion through ICC profiles goes through it; it is the only user of the colour-management
// library.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "engine/color/color_profile.h"
#include "engine/image/rows.h"

namespace qm {

// Results of functions of colour management that can fail in several ways.
enum ColorResult : int16_t {
    kColorOk = 0,
    kColorArgumentMissing = -1,
    kProfileNotReadable = -170,
    kTransformNotBuilt = -171,
    kProfileNotOpened = -176,
};

enum RenderingIntent : int32_t {
    kPerceptual = 0,
    kRelativeColorimetric = 1,
    kSaturation = 2,
    kAbsoluteColorimetric = 3,
};

// Constant once it is made; one object serves many threads at once. The number of planes of rows is
// that of the profile's colour space: 1 grey, 3 RGB or Lab, 4 CMYK (0 is no ink). Lab has L 100 at
// 65280 and a, b 0 at 32768 in 16 bits, at 255 and 128 in 8 bits.
class IcmTransform {
 public:
    ~IcmTransform();
    IcmTransform(const IcmTransform&) = delete;
    IcmTransform& operator=(const IcmTransform&) = delete;

    int SourcePlanes() const;
    int DestinationPlanes() const;

    // Converts as many rows and pixels as both have; both may be the same rows. `In` and `Out` are
    // uint8_t or uint16_t. False, and nothing is written, when the number of planes is wrong.
    template <class In, class Out>
    bool TranslateIcmBits(const Rows<const In>& in, const Rows<Out>& out) const;

 private:
    friend std::shared_ptr<const IcmTransform> CreateIcmTransform(const ColorProfile&,
                                                                  const ColorProfile&, int32_t);
    struct State;
    explicit IcmTransform(std::unique_ptr<State> state);
    std::unique_ptr<State> m_state;
};

// Converts rows of three planes in place. Grey is read from the first plane, and fills all three.
// False as above.
template <class Sample>
bool ConvertColors(const IcmTransform& transform, const Rows<Sample>& rows);

// Null when a profile can't be read or there is no way between the two. `intent` is a
// RenderingIntent.
std::shared_ptr<const IcmTransform> CreateIcmTransform(const ColorProfile& source,
                                                       const ColorProfile& destination,
                                                       int32_t intent);

// Tells for each pixel of a row whether the destination lacks its colour: 255, else 0. Meant for
// making tables, not for whole pictures. False when the profiles don't serve.
bool CheckIcmBitmapBits(const ColorProfile& source, const ColorProfile& destination, int32_t intent,
                        const Rows<const uint16_t>& in, std::span<uint8_t> outOfGamut);

}  // namespace qm
