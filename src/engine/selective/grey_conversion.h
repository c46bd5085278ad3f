// The selective conversion from RGB to grey: its stored settings and the prepared form that
// readers, previews and the final image run their pixels through. The grey conversion dialog edits
// the settings, the preferences keep them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "engine/image/rows.h"
#include "engine/selective/correction_tables.h"

namespace qm {

enum GreyConversionMode : int32_t {
    kWeightedGrey = 1,     // by channel weights
    kSixColorGrey = 2,     // through a 6 x 6 table, then the mean
    kTwelveColorGrey = 3,  // through a 12 x 6 table, then the mean
};

// The bytes are the stored record. Any mode other than the three above is the plain mean.
struct GreyConversionSettings {
    int32_t mode = kSixColorGrey;
    uint8_t reserved4[4] = {};
    std::array<double, 3> weights{0.3, 0.59, 0.11};  // red, green, blue
    std::array<int16_t, 36> sixColorTable{};         // percent
    uint8_t reserved104[272] = {};
    std::array<int16_t, 72> twelveColorTable{};  // percent
    uint8_t reserved520[3536] = {};
    bool operator==(const GreyConversionSettings&) const = default;
};
static_assert(sizeof(GreyConversionSettings) == 4056);
static_assert(offsetof(GreyConversionSettings, weights) == 8);
static_assert(offsetof(GreyConversionSettings, sixColorTable) == 32);
static_assert(offsetof(GreyConversionSettings, twelveColorTable) == 376);

// Makes a record that was read from a file safe to use: weights that don't add up to 1 become the
// defaults, run-time bytes of older versions become zero.
void RepairGreyConversionSettings(GreyConversionSettings& settings);

// The settings in prepared form, constant from then on and usable from many threads.
class GreyConversion {
 public:
    explicit GreyConversion(const GreyConversionSettings& settings);

    // False while the settings change nothing: then grey is the mean of the channels.
    bool IsActive() const { return m_mode != 0; }

    template <class Sample>
    Sample ComputeGreyValue(Sample red, Sample green, Sample blue) const;

    // Turns rows of three planes into rows of one. `out` may be the first plane of `in`.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, const Rows<Sample>& out) const;

 private:
    int32_t m_mode = 0;  // a GreyConversionMode, 0 for the plain mean
    std::array<double, 3> m_weights{};
    SixColorTableRecord m_sixColorTables;
    RangeCorrectionRecord m_rangeTables;
};

// The settings of this session. Call `PrepareGreyConversion` after every change.
extern const GreyConversionSettings& gGreyConversionSettings;
GreyConversionSettings& WritableGreyConversionSettings();

void PrepareGreyConversion();
// What the last `PrepareGreyConversion` made; images keep their own reference while they run.
std::shared_ptr<const GreyConversion> CurrentGreyConversion();
bool IsGreyConversionActive();

}  // namespace qm
