// Loaders read the stored samples of a camera raw file into the image buffer, one way of storing
// them each. `LoadRaw` picks the one that identification has chosen.
//
// A loader finds the data at their first byte and an empty buffer of the size of the image. It
// answers false when the data are not what it can read or somebody wants to stop; that data end too
// early is noticed by `LoadRaw`. Loaders may correct sizes and levels by what the data say.
#pragma once

#include <span>

#include "engine/raw/loaders/raw_data.h"
#include "engine/raw/raw_description.h"
#include "engine/raw/raw_image_buffer.h"
#include "engine/raw/raw_progress.h"

namespace qm {

struct RawLoad {
    RawDescription& raw;
    RawImageBuffer& image;
    RawData& data;
    RawProgress& progress;
};

// From all bytes of the file. Refuses sizes that these can't hold before it takes memory.
bool LoadRaw(RawDescription& raw, std::span<const uint8_t> file, RawImageBuffer& image,
             RawProgress& progress);

// unpacked_loaders.cpp
bool LoadUnpackedRaw(RawLoad& load);
bool LoadEightBitRaw(RawLoad& load);
bool LoadCanon600Raw(RawLoad& load);
bool LoadPacked12InterlacedRaw(RawLoad& load);
bool LoadOlympusPacked12Raw(RawLoad& load);
bool LoadDc20Raw(RawLoad& load);
bool LoadDc120Raw(RawLoad& load);
bool LoadEyelikeRaw(RawLoad& load);
bool LoadPhaseOneRaw(RawLoad& load);

// packed_loaders.cpp
bool LoadPacked12Raw(RawLoad& load);
bool LoadPacked12WordRaw(RawLoad& load);
bool LoadPackedRaw(RawLoad& load);
bool LoadNikonPackedRaw(RawLoad& load);
bool LoadPacked10Raw(RawLoad& load);
bool LoadTwoField12Raw(RawLoad& load);

// jpeg_loaders.cpp
bool LoadLosslessJpegRaw(RawLoad& load);
bool LoadCanonSrawRaw(RawLoad& load);
bool LoadDngRaw(RawLoad& load);
bool LoadLosslessDngRaw(RawLoad& load);

// huffman_loaders.cpp
bool LoadCanonCrwRaw(RawLoad& load);
bool LoadNikonCompressedRaw(RawLoad& load);
bool LoadPentaxRaw(RawLoad& load);
bool LoadPentaxTopMarginRaw(RawLoad& load);

// maker_loaders.cpp
bool LoadSonySrfRaw(RawLoad& load);
bool LoadSonyArwRaw(RawLoad& load);
bool LoadSonyArw2Raw(RawLoad& load);
bool LoadPanasonicRaw(RawLoad& load);
bool LoadOlympusRaw(RawLoad& load);

// kodak_loaders.cpp
bool LoadKodak65000Raw(RawLoad& load);
bool LoadKodakYcbcrRaw(RawLoad& load);
bool LoadKodakRadcRaw(RawLoad& load);
bool LoadFoveonRaw(RawLoad& load);

// fuji_loaders.cpp
bool LoadFujiRaw(RawLoad& load);
bool LoadFujiColumnRaw(RawLoad& load);
bool LoadFujiSplitRaw(RawLoad& load);

}  // namespace qm
