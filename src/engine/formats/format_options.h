// What a person chooses for the types of files that are written, all types together: windows, jobs
// and hot folders hand it to `WriteFrame`. A type that gets options of its own puts its record
// here.
#pragma once

#include <cstdint>
#include <span>

#include "engine/formats/jpeg_options.h"
#include "engine/formats/output_options.h"
#include "engine/formats/output_types.h"

namespace qm {

struct FormatOptions {
    JpegOptions jpeg;
    DcsOptions dcs;

    // Between the options of one type and the beginning of a field of jobs. A type without options
    // leaves both alone.
    void Encode(OutputType type, std::span<uint8_t> field) const;
    void Decode(OutputType type, std::span<const uint8_t> field);
    bool operator==(const FormatOptions&) const = default;
};

FormatOptions LoadFormatOptions(const ResourceFile& preferences);

}  // namespace qm
