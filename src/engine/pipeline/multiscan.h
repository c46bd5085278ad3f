// `Multiscan` makes one image of several passes over the same original. Passes with one exposure
// are averaged, which takes noise away. With rising exposures each sample comes from the brightest
// pass that isn't near its limit, so that dark places have little noise and bright ones their
// shape. Only sources that scan an original themselves can give more than one pass; picture files
// never do.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/image/image_error.h"
#include "engine/image/rows.h"
#include "engine/image/spooled_rows.h"
#include "engine/tone/tone_chain.h"

namespace qm {

struct FrameSettings;
struct FrameSource;

// Whether the frame asks for several passes and the source can give them.
bool IsMultiscanScan(const FrameSettings& frame, const FrameSource& source);

class PassSource {
 public:
    virtual ~PassSource() = default;
    // Fills the rows from `firstRow` on with those of a pass, counted from 0; each pass is read
    // from top to bottom. False when they can't all be read.
    virtual bool ReadRows(int pass, int32_t firstRow, const Rows<uint8_t>& rows) = 0;
    virtual bool ReadRows(int pass, int32_t firstRow, const Rows<uint16_t>& rows) = 0;
};

struct MultiscanSettings {
    int32_t width = 0;
    int32_t height = 0;
    int32_t planes = 3;
    int passes = 2;
    // The passes have 1, 2, 3 and 4 times the exposure of the first; there are two or four, with 16
    // bits.
    bool hasExposures = false;
    int bits = 16;  // of the passes that are averaged
    // What comes after joining, see `SetupLineTransform`.
    std::optional<ToneChain> tones = {};
    std::string temporaryFolder = {};
};

// Joins the values that the passes have for one sample, the first exposure first.
uint16_t JoinExposures(std::span<const uint16_t> passes);

class Multiscan {
 public:
    explicit Multiscan(MultiscanSettings settings) : m_settings(std::move(settings)) {}

    // Reads all passes. After an error nothing is left behind.
    ImageError ScanStart(PassSource& source);
    // Finished rows from `firstRow` on; 8 or 16 bits, as the tones or the passes give them. False
    // when that isn't possible.
    bool ScanLines(int32_t firstRow, const Rows<uint8_t>& rows) const;
    bool ScanLines(int32_t firstRow, const Rows<uint16_t>& rows) const;

 private:
    template <class Sample>
    ImageError ReadPasses(PassSource& source);
    template <class Sample>
    void Join(int32_t firstRow, const Rows<Sample>& rows) const;
    template <class Out>
    bool Finish(int32_t firstRow, const Rows<Out>& rows) const;

    MultiscanSettings m_settings;
    std::vector<SpooledRows> m_passes;
};

}  // namespace qm
