// The person's choices for single types of files, kept in the preferences and in jobs as they
// stand here. `LoadOutputOptions` gives the defaults when nothing sound is stored.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "engine/settings/resource_file.h"

namespace qm {

// Whether the plates of DCS files stand in files of their own.
struct DcsOptions {
    static constexpr int32_t kRecordId = 1;
    static constexpr char kRecordName[] = "DCSOptions";

    int16_t version = 1;
    uint8_t isMultiFile = 0;
    uint8_t reserved3 = 0;

    bool operator==(const DcsOptions&) const = default;
};
static_assert(sizeof(DcsOptions) == 4);

// No writer uses them; they are kept for the programs that did.
struct Jpeg2000Options {
    static constexpr int32_t kRecordId = 4;
    static constexpr char kRecordName[] = "JPEG2000Options";

    int16_t version = 1;
    int16_t reserved2 = 0;
    std::array<int32_t, 4> values{1, 80, 10, 1000};

    bool operator==(const Jpeg2000Options&) const = default;
};
static_assert(sizeof(Jpeg2000Options) == 20);

constexpr FourCharCode kOutputOptionsType = MakeFourCharCode("QMOp");

// In the store, or in memory while it can't be written.
std::optional<std::span<const uint8_t>> ViewOutputOptions(const ResourceFile& preferences,
                                                          int32_t id);
void KeepOutputOptions(ResourceFile& preferences, int32_t id, std::span<const uint8_t> data,
                       std::string_view name);

template <class Options>
Options LoadOutputOptions(const ResourceFile& preferences) {
    Options options;
    const auto data = ViewOutputOptions(preferences, Options::kRecordId);
    const bool isSound =
        data && RecordFromBytes(*data, options) && options.version == Options{}.version;
    return isSound ? options : Options{};
}

template <class Options>
void SaveOutputOptions(ResourceFile& preferences, const Options& options) {
    KeepOutputOptions(preferences, Options::kRecordId, RecordBytes(options), Options::kRecordName);
}

}  // namespace qm
