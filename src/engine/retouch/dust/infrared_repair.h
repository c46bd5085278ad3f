// The steps of the infrared correction on the pixels, in this order: find the dark border of the
// film, find what is darker than the film around it, repair that, and fill what can't be repaired.
// Each step goes by the states that the earlier ones wrote.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"
#include "engine/retouch/dust/film_states.h"
#include "engine/retouch/dust/infrared_removal.h"

namespace qm {

template <class Sample>
class InfraredRepair {
 public:
    // `states` and `deficits` are maps of the image's size; states outside the area are set.
    InfraredRepair(const InfraredRemoval& removal, const Rows<const Sample>& infrared,
                   const Rows<uint8_t>& states, const Rows<uint8_t>& deficits);

    void ExcludeDarkBorders() const;
    bool FindShades(const Rows<const Sample>& image, const PassProgress& progress) const;
    // `original` is the image as it was; only repaired pixels of `image` are written. Without
    // `image` only the states change.
    bool Repair(const Rows<const Sample>& original, const Rows<Sample>* image,
                const PassProgress& progress) const;
    // Neighbours of hidden pixels that are at least as dark belong to the same defect.
    void ExtendHidden() const;

 private:
    struct Surroundings;
    struct Means;

    bool HasPartner(int32_t x, int32_t y) const;
    int32_t Partner(int32_t x, int32_t y) const;
    bool HasPartnerAbove(int32_t level, int32_t firstColumn, int32_t lastColumn, int32_t firstRow,
                         int32_t lastRow) const;
    Surroundings Measure(const Rows<const Sample>& image, int32_t x, int32_t y) const;
    void FindShadesInStrip(const Rows<const Sample>& image, int32_t left, int32_t right,
                           int32_t top, int32_t bottom) const;
    void JudgePixel(const Rows<const Sample>& image, int32_t x, int32_t y, bool isShaded) const;
    Means Average(const Rows<const Sample>& original, int32_t x, int32_t y) const;
    uint8_t RepairPixel(const Rows<const Sample>& original, const Rows<Sample>* image, int32_t x,
                        int32_t y) const;
    int32_t ToLevel(int32_t sample) const;

    const Rows<const Sample> m_infrared;
    const Rows<uint8_t> m_states;
    const Rows<uint8_t> m_deficits;  // in levels of 8 bits, up to m_deepest
    const InfraredPicture& m_picture;
    const InfraredOffset m_offset;
    int32_t m_radius = 0;       // of the surroundings, in pixels
    int32_t m_deepest = 0;      // stands for all larger deficits
    int32_t m_tolerance = 0;    // smaller differences are noise, in levels of the samples
    double m_spreadLimit = 0;   // variance of even surroundings
    double m_leastTexture = 0;  // deviation below which a defect is filled rather than brightened
    double m_largestGain = 0;
    std::vector<double> m_deficitWeights;
    std::vector<double> m_distanceWeights;
    std::vector<uint16_t> m_gamma;  // empty: samples are averaged as they are
    std::vector<uint16_t> m_inverseGamma;
};

// Fills what needs it from the outside in. False: stopped.
template <class Sample>
bool FillHiddenPixels(const Rows<Sample>& image, const Rows<uint8_t>& states,
                      const PassProgress& progress);

}  // namespace qm
