// Small things that the program remembers between runs: switches of the main window, markers, and
// which kind of original a device was used with last.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "engine/settings/original_kind.h"
#include "engine/settings/resource_file.h"

namespace qm {

// Stores a record in place of all others of its type.
bool ReplaceAllResources(ResourceFile& file, FourCharCode type, int32_t id,
                         std::span<const uint8_t> data, std::string_view name);

// Two settings behind tool icons of the main window: 0 to 3 (1 when never set), and 0 or 1.
uint8_t ReadTdemSetting(const ResourceFile& preferences);
bool SaveTdemSetting(ResourceFile& preferences, int value);
uint8_t ReadTmFFSetting(const ResourceFile& preferences);
bool SaveTmFFSetting(ResourceFile& preferences, int value);

// Set from the moment a batch is prepared until it ends or is given up.
bool SetBatchMarker(ResourceFile& preferences);
void ClearBatchMarker(ResourceFile& preferences);
bool HasBatchMarker(const ResourceFile& preferences);

// Of the content that the program has installed in a store; 0 when there is none.
int32_t ReadVersionNumber(const ResourceFile& store);
bool WriteVersionNumber(ResourceFile& store, int32_t version);

// In the store of a device: the further kind of original in use, and whether it was film.
bool SaveUseOption(ResourceFile& session, const OriginalKind& kind);
bool SaveTransparencyFlag(ResourceFile& session, bool transparent);

// How the colours of an original are meant.
enum class FilmType : uint8_t { kPositive, kNegative, kKodachrome };
// Of the store's picture; nothing for a new one, and in stores of earlier versions.
std::optional<FilmType> ReadFilmType(const ResourceFile& session);
bool SaveFilmType(ResourceFile& session, FilmType film);
// Whether a person has said so: the picture came as another film.
bool IsFilmChosen(const ResourceFile& session);

// What a source can take, for `ReadOriginalKind`.
struct OfferedKinds {
    bool reflective = true;
    bool transparent = true;
    int highestFurtherKind = -1;  // -1: none
};
// The kind that the device was used with last, as far as the source offers it. Stored values that
// it doesn't offer are removed.
OriginalKind ReadOriginalKind(ResourceFile& session, const OfferedKinds& offered);

}  // namespace qm
