// The quick forms of `ApplyChannelTables` for samples that lie side by side. Tables that fit into
// the 512-bit registers of newer processors serve 32 or 64 samples at once.
#pragma once

#include <cstdint>

#include "engine/tone/channel_tables.h"

namespace qm {

// All are false where the processor has no such registers: then nothing is done.

// `table` has an entry for each level; `from` and `to` may be the same.
bool LookUpInRegisters(const uint8_t* table, const uint8_t* from, uint8_t* to, int32_t count);
bool LookUpInRegisters(const uint16_t* table, const uint16_t* from, uint16_t* to, int32_t count);
// Also false for rows that are too short to gain from it.
bool LookUpInRegisters(const NarrowingTable::Runs& runs, const uint16_t* from, uint8_t* to,
                       int32_t count);

}  // namespace qm
