// Puts a caption into the blocks of text data that picture files carry: the datasets of IPTC, and
// the Photoshop image resources that hold them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace qm {

struct IptcDataset {
    uint8_t record = 0;
    uint8_t number = 0;
    std::vector<uint8_t> data;
};
IptcDataset MakeCaptionDataset(std::string_view text);

// A new block with the dataset in its place, instead of one of the same number. What can't be read
// at the end of a damaged block is left out.
std::vector<uint8_t> InsertIptcDataset(std::span<const uint8_t> block, const IptcDataset& dataset);
// The same for the dataset inside image resources.
std::vector<uint8_t> ReplaceIptcResource(std::span<const uint8_t> resources,
                                         const IptcDataset& dataset);

}  // namespace qm
