// What the files of some cameras leave out or say otherwise than they mean, maker by maker and
// camera by camera: sizes, margins, levels and how the samples are stored.
#pragma once

#include "engine/base/bytes/byte_stream.h"
#include "engine/raw/raw_description.h"

namespace qm {

// Two cameras write files that look like those of another maker.
void ApplyRenames(ByteStream& stream, RawDescription& raw);

// All false when the camera or its kind of file isn't supported.
bool ApplyMakerRules(ByteStream& stream, RawDescription& raw);
bool ApplyModelRules(ByteStream& stream, RawDescription& raw);

// Whether the pixels stand in a lattice turned by 45 degrees, as on most sensors of Fujifilm.
bool HasFujiLattice(const RawDescription& raw);

// What resources/raw/parameters.txt states.
void ApplyCameraParameters(RawDescription& raw);

}  // namespace qm
