// How JPEG files are compressed: the person's choice, kept in the preferences and in jobs. The
// writer, the save dialog and the batch settings use it.
#pragma once

#include <cstdint>

#include "engine/formats/output_options.h"

namespace qm {

// Stored as it stands. Exactly one of the three forms is set.
struct JpegOptions {
    static constexpr int32_t kRecordId = 3;
    static constexpr char kRecordName[] = "JPEGOptions";

    int16_t version = 1;
    int16_t quality = 90;  // 1 ... 100
    uint8_t isBaseline = 1;
    uint8_t isOptimized = 0;  // baseline with tables made for the picture
    uint8_t isProgressive = 0;
    uint8_t reserved7 = 0;

    bool operator==(const JpegOptions&) const = default;
};
static_assert(sizeof(JpegOptions) == 8);

// The defaults when nothing sound is stored.
JpegOptions LoadJpegOptions(const ResourceFile& preferences);
void SaveJpegOptions(ResourceFile& preferences, const JpegOptions& options);

// Positions 1 to 10 of the quality slider.
int JpegQualityFromSlider(int position);
int JpegSliderFromQuality(int quality);

}  // namespace qm
