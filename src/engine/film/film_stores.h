// The person's film profiles and those that come with the program. Each family of scanners has a
// store of its own; it is opened, and gets the built-in profiles, when the family is first asked
// for. A run that doesn't own the preferences reads the stores and changes none.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/film/film_profile.h"
#include "engine/frames/frame_uses.h"
#include "engine/settings/resource_file.h"

namespace qm {

constexpr FourCharCode kFilmProfileType = MakeFourCharCode("CvFm");
constexpr int32_t kStandardFilm = 1;     // also meant by 0
constexpr int32_t kFirstOwnFilm = 2501;  // below are the built-in profiles
// In the preferences: a list of film makers. The lists with the lines of each maker follow.
constexpr int32_t kFilmMakersId = 2270;
// Stands for the profile that is being edited, in copies of a frame that are made to be shown.
constexpr uint16_t kEditedFilm = UINT16_MAX;

// The store of a family, that of other sources for an unknown code.
ResourceFile& GetFilmProfileStoreForFamily(std::string_view family);
// Together with the preferences.
void CloseFilmStores();
// Takes the profiles from the stores in this folder and never changes them.
void BorrowFilmStores(const std::string& folder);

// Brings what older versions left in the preferences to where it belongs now, and adds the lists of
// film makers. False when something couldn't be stored.
bool InstallBuiltInFilmProfiles();

// Nothing when there is no such profile, or it is damaged.
std::shared_ptr<const FilmProfile> LoadFilmProfile(int32_t id, std::string_view family);
void SetEditedFilm(std::shared_ptr<const FilmProfile> profile);
// For the person: built-in profiles have names in every language.
std::string FilmProfileTitle(const ResourceFile& store, int32_t id);

// Films of a family that frames name: these must neither be deleted nor changed.
RecordsInUse FindFilmsInUse(std::string_view family, unsigned places = kAllUses);

// Stores a profile of the person's in place of the one with this id, or under a new id. Answers the
// id; nothing, and the store unchanged, when it can't be stored.
std::optional<int32_t> StoreFilmProfile(ResourceFile& store, const FilmProfile& profile,
                                        const std::string& name, std::optional<int32_t> replaced);

// Takes over the profiles that another installation kept: those of each family into its store,
// those without one into that of `family`. Profiles that are there already stay as they are. False
// when some couldn't be stored.
bool ImportFilmProfiles(const ResourceFile& source, std::string_view family);
// For a frame that comes from other preferences: the number that their film has here, after it was
// taken over if need be. When they have none of this number, it names none here either. Nothing
// when it couldn't be stored.
std::optional<int32_t> ImportFilmOfFrame(const ResourceFile& preferences, int32_t id,
                                         std::string_view family);

// The family that the person works with, and the film used last with each. Kept in the preferences.
extern const std::string& gScannerFamily;
void SetScannerFamily(std::string family);
void LoadScannerFamily(const std::string& scannerFamily);
bool SaveScannerFamily();
std::optional<int32_t> LoadFilmIdForFamily(std::string_view family);
bool SaveFilmIdForFamily(int32_t id, std::string_view family);

}  // namespace qm
