// `ProofTables` stands for a printing process: from Lab to its four inks, back to what is seen of
// them, and whether a colour can be printed. Images are separated by these tables when the
// preferences ask for it, and the preview and the densitometer show the result. The tables come
// from a CMYK profile or from a file of tables (".ast").
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/color/color_grid.h"

namespace qm {

class LabConverter;
struct GeneralSettings;

// Constant once it is made, for many threads at once.
class ProofTables {
 public:
    // Nothing when the file can't be used. `intent` is a RenderingIntent.
    static std::shared_ptr<const ProofTables> FromProfile(const std::string& path, int32_t intent);
    static std::shared_ptr<const ProofTables> FromFile(const std::string& path);

    // Files may hold one direction only.
    bool CanSeparate() const { return m_inks.has_value(); }
    bool CanShowInks() const { return m_seen.has_value(); }

    // Lab in the coding of `IcmTransform`, 16 bits; inks of 8 or 16 bits, 0 for none.
    template <class Sample>
    void Separate(const Rows<const uint16_t>& lab, const Rows<Sample>& inks) const;
    // What the inks look like. `display` says what kind of RGB that is.
    void ShowInks(const Rows<const uint8_t>& inks, const LabConverter& display,
                  const Rows<uint8_t>& rgb) const;
    // True without a table.
    bool IsInProofGamut(const std::array<uint16_t, 3>& lab) const;

 private:
    // As files have them, see the sizes in the source.
    void SetForward(std::span<const uint8_t> table);
    void SetBack(std::span<const uint8_t> table);

    std::optional<ColorGrid16> m_inks;  // cyan, magenta and yellow
    std::optional<ColorGrid16> m_black;
    std::optional<ColorGrid16> m_seen;  // Lab of three inks without black
    std::vector<uint8_t> m_seenBlack;   // Lab of black alone, 3 bytes for each level
    std::vector<uint8_t> m_gamut;       // one bit for each node
};

// The tables of the process that the preferences name, read anew only when its file has changed.
// Null when it isn't there.
std::shared_ptr<const ProofTables> GetProofTables(const GeneralSettings& settings);

}  // namespace qm
