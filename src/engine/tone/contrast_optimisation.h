// Adaptive contrast: stretches every place of an image a little between its darkest and brightest
// neighbours, opens up the shadows and leaves the rest alone. It needs the whole image; the final
// image and the preview of its dialog use the same steps.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/image/rows.h"
#include "engine/image/spooled_rows.h"

namespace qm {

struct FrameSettings;

struct ContrastSettings {  // all in percent
    int strength = 50;
    int shadowWidth = 25;  // how far up the tones count as shadows
    int saturation = 25;   // 100 keeps the colours of the lifted shadows
};
ContrastSettings GetContrastSettings(const FrameSettings& frame);

// The darkest and the brightest sample around each place, from a grid of at most 256 x 256 cells.
class LocalRange {
 public:
    // `cellGrowth` 1 is for final images, 2 for previews, whose cells are coarser.
    template <class Sample>
    explicit LocalRange(const Rows<const Sample>& image, int cellGrowth = 1);

    // The smoothed extremes of each pixel in a row of the image.
    template <class Sample>
    void InterpolateRow(int32_t row, std::span<Sample> minima, std::span<Sample> maxima) const;

 private:
    // Where a pixel lies along one side: the cell, and the weights of the cells from the one before
    // it to the second after it.
    struct Place {
        int32_t cell;
        float weights[4];
    };
    static Place FindPlace(int32_t pixel, int32_t pixels, int32_t cells);

    int32_t m_height;
    int32_t m_columns;
    int32_t m_rows;
    std::vector<uint16_t> m_minima;
    std::vector<uint16_t> m_maxima;
    std::vector<Place> m_pixels;  // of a row
};

// Stretches one row towards the full range, by 10 percent of the way. `out` may be `in`.
template <class Sample>
void StretchTileContrast(const Rows<const Sample>& in, const Rows<Sample>& out,
                         std::span<const Sample> minima, std::span<const Sample> maxima);

// Lifts the shadows of rows with 1 or 3 planes. `out` may be `in`.
template <class Sample>
class ShadowTone {
 public:
    explicit ShadowTone(const ContrastSettings& settings);
    void Apply(const Rows<const Sample>& in, const Rows<Sample>& out) const;

    // Mixes processed rows into the unprocessed ones of `image`, in the shadows only. `reach`
    // widens them.
    void MixIntoShadows(const Rows<const Sample>& processed, const Rows<Sample>& image,
                        float reach = 1) const;

 private:
    float m_strength;   // 0 .. 2
    float m_width;      // of the shadows, as a part of the range
    float m_greyShare;  // how far lifted colours are drawn towards grey
};

// The whole correction, in place. False, and nothing changed, for images with neither 1 nor 3
// planes.
bool ApplyContrastOptimisation(const SpooledRows& image, const ContrastSettings& settings);
// The same for a preview, which is quick work.
template <class Sample>
bool ApplyPreviewContrast(const Rows<Sample>& image, const ContrastSettings& settings);

}  // namespace qm
