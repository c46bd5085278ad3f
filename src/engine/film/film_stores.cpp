#include "engine/film/film_stores.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/session_value.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_table.h"
#include "engine/film/film_families.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/given_numbers.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int32_t kBuiltInVersion = 1;        // of resources/film/profiles.txt
constexpr int32_t kSeparatedVersion = 66205;  // from here on the preferences hold no profiles

constexpr FourCharCode kChoiceType = MakeFourCharCode("0FvC");
constexpr int32_t kFamilyId = 128;
constexpr int32_t kLastFilmId = 1000;  // plus the key of the family

struct BuiltInFilm {
    int32_t id = 0;
    int title = 0;  // text
    std::string name;
    std::shared_ptr<const FilmProfile> profile;
};

FilmPoint MakePoint(double input, double output) {
    const auto level = [](double part) {
        return static_cast<uint16_t>(std::clamp(part, 0.0, 1.0) * kFilmCurveTop + 0.5);
    };
    FilmPoint point;
    point.input.fill(level(input));
    point.output.fill(level(output));
    return point;
}

// See resources/film/profiles.txt.
FilmCurve MakeFilmCurve(double steepness, int points, double range) {
    FilmCurve curve;
    for (int k = 0; k < points; ++k) {
        const double density = range * k / (points - 1);
        curve.push_back(MakePoint(
            (1 - std::pow(10, -density)) / (1 - std::pow(10, -range)),
            (std::pow(10, density / steepness) - 1) / (std::pow(10, range / steepness) - 1)));
    }
    return curve;
}

// Whatever decimal point a host has chosen for the process.
double ReadNumber(const std::string& word) { return ParseNumber(word).value(); }

FilmProfile MakeProfile(const std::vector<std::string>& words) {
    FilmProfile profile;
    if (words[0] == "film") {
        for (size_t i = 3; i < words.size(); ++i) {
            profile.curves.push_back(
                MakeFilmCurve(ReadNumber(words[1]), std::stoi(words[2]), ReadNumber(words[i])));
        }
        return profile;
    }
    FilmCurve curve;
    for (size_t i = 1; i < words.size(); ++i) {
        const std::vector<std::string> point = SplitText(words[i], ':');
        curve.push_back(MakePoint(ReadNumber(point.at(0)) / kFilmCurveTop,
                                  ReadNumber(point.at(1)) / kFilmCurveTop));
    }
    profile.curves.push_back(curve);
    return profile;
}

const std::vector<BuiltInFilm>& BuiltInFilms() {
    static const std::vector<BuiltInFilm> kFilms = [] {
        std::vector<BuiltInFilm> films;
        for (const auto& row : ReadTextTable("film/profiles.txt", 4)) {
            films.push_back({std::stoi(row[0]), std::stoi(row[1]), row[2],
                             std::make_shared<FilmProfile>(MakeProfile(SplitText(row[3], ' ')))});
        }
        return films;
    }();
    return kFilms;
}

const BuiltInFilm* FindBuiltIn(int32_t id) {
    const auto found = std::ranges::find(BuiltInFilms(), id, &BuiltInFilm::id);
    return found == BuiltInFilms().end() ? nullptr : &*found;
}

bool HasProfile(const ResourceFile& store, int32_t id) {
    return GetResourceSize(store, kFilmProfileType, id).has_value();
}

// Older versions kept the person's profiles in the preferences.
bool CopyOwnProfiles(const ResourceFile& source, ResourceFile& store) {
    for (int i = 1; i <= CountResources(source, kFilmProfileType); ++i) {
        const int32_t id = GetResourceIdByIndex(source, kFilmProfileType, i).value_or(0);
        const auto record = ViewResource(source, kFilmProfileType, id);
        if (id < kFirstOwnFilm || !record || HasProfile(store, id)) continue;
        if (!AddResource(store, kFilmProfileType, id, *record,
                         GetResourceName(source, kFilmProfileType, id).value_or(""))) {
            return false;
        }
    }
    return true;
}

// The person's own profiles stay as they are.
bool InstallProfiles(ResourceFile& store, const FilmFamily& family) {
    const bool isNewVersion = ReadVersionNumber(store) != kBuiltInVersion;
    const bool isComplete = std::ranges::all_of(
        BuiltInFilms(), [&](const BuiltInFilm& film) { return HasProfile(store, film.id); });
    if (!isNewVersion && isComplete) return true;

    ResourceBatch batch(store);
    if (isNewVersion && CountResources(store, kFilmProfileType) > 0 &&
        !RemoveResourceRange(store, kFilmProfileType, 0, kFirstOwnFilm - 1)) {
        return false;
    }
    for (const BuiltInFilm& film : BuiltInFilms()) {
        if (!HasProfile(store, film.id) &&
            !AddResource(store, kFilmProfileType, film.id, FilmProfileRecord(*film.profile),
                         film.name)) {
            return false;
        }
    }
    if (isNewVersion && IsOtherSource(family) && !CopyOwnProfiles(gPreferenceFile, store))
        return false;
    return WriteVersionNumber(store, kBuiltInVersion) && batch.Commit();
}

std::shared_ptr<const FilmProfile> gEditedFilm;
std::string gBorrowedFolder;
struct OpenStore {
    ResourceFile file;
    bool isOwn = false;
    bool isRead = false;  // else it has only built-in profiles, and is tried again
};
std::map<int, OpenStore> gStores;  // by the key of the family

// One of the person's own that has the same name and curves.
std::optional<int32_t> FindSameProfile(const ResourceFile& store, const std::string& name,
                                       std::span<const uint8_t> record) {
    for (int i = 1; i <= CountResources(store, kFilmProfileType); ++i) {
        const int32_t id = GetResourceIdByIndex(store, kFilmProfileType, i).value_or(0);
        if (id < kFirstOwnFilm || GetResourceName(store, kFilmProfileType, id) != name) continue;
        const auto other = ViewResource(store, kFilmProfileType, id);
        if (other && std::ranges::equal(*other, record)) return id;
    }
    return std::nullopt;
}

// Also in other families, since a frame may change its own.
int32_t NextOwnFilm(const ResourceFile& store) {
    return ProposeNumber(store, kFilmProfileType, kFirstOwnFilm + 1, [](const Use& use) {
        return use.frame ? int32_t{use.frame->filmProfileId} : 0;
    });
}

bool ImportProfilesOfType(const ResourceFile& source, FourCharCode type, int32_t firstId,
                          ResourceFile& store) {
    // One that couldn't be opened for writing is forgotten with the program.
    if (gPreferenceFile.IsStored() && !store.IsStored()) return false;
    ResourceBatch batch(store);
    for (int i = 1; i <= CountResources(source, type); ++i) {
        int32_t id = GetResourceIdByIndex(source, type, i).value_or(0);
        const auto record = ViewResource(source, type, id);
        const std::optional<std::string> name = GetResourceNameByIndex(source, type, i);
        if (id < firstId || !record || !name || !ReadFilmProfile(*record)) continue;
        if (id >= kFirstOwnFilm) {
            if (FindSameProfile(store, *name, *record)) continue;
            if (HasProfile(store, id)) id = NextOwnFilm(store);
        }
        if (!RememberNumber(store, kFilmProfileType, id) ||
            !AddResource(store, kFilmProfileType, id, *record, *name)) {
            return false;
        }
    }
    return batch.Commit();
}

bool InstallMakers() {
    ResourceBatch batch(gPreferenceFile);
    std::vector<std::string> makers;
    for (const std::vector<std::string>& row : ReadTextTable("film/makers.txt")) {
        makers.push_back(row[0]);
        const int32_t id = kFilmMakersId + static_cast<int32_t>(makers.size());
        if (!WriteStringList(gPreferenceFile, id, std::span(row).subspan(1), "")) return false;
    }
    return WriteStringList(gPreferenceFile, kFilmMakersId, makers, "") && batch.Commit();
}

std::string gFamily;

}  // namespace

const std::string& gScannerFamily = gFamily;
const SessionValue kScannerFamilyValue(gFamily);
void SetScannerFamily(std::string family) { gFamily = std::move(family); }

ResourceFile& GetFilmProfileStoreForFamily(std::string_view code) {
    const FilmFamily& family = FindFilmFamily(code);
    const bool isOwn = gBorrowedFolder.empty() && gPreferenceFile.IsStored();
    OpenStore& store = gStores[family.key];
    if (store.file.IsOpen() && store.isOwn == isOwn && store.isRead) return store.file;
    store = {};
    const std::string folder =
        gBorrowedFolder.empty() ? CreateColvaneFolder().value_or("") : gBorrowedFolder;
    const std::string path = folder + family.storeName;
    store.isRead = isOwn && !folder.empty() && store.file.Open(path);
    if (!store.isRead) {
        store.isRead = !folder.empty() && (ResourceFile().OpenReadOnly(path) || IsMissing(path));
        store.file.OpenCopy(path);
    }
    store.isOwn = isOwn;
    if (!InstallProfiles(store.file, family))
        GetErrorLog().WriteErrorLog("InstallProfiles failed: " + path);
    return store.file;
}

void CloseFilmStores() { gStores.clear(); }

void BorrowFilmStores(const std::string& folder) {
    CloseFilmStores();
    gBorrowedFolder = folder;
}

bool InstallBuiltInFilmProfiles() {
    const bool isOld = ReadVersionNumber(gPreferenceFile) < kSeparatedVersion;
    if (isOld && CountResources(gPreferenceFile, kFilmProfileType) > 0 &&
        !RemoveResourceRange(gPreferenceFile, kFilmProfileType, 0, kFirstOwnFilm - 1)) {
        return false;
    }
    const bool hasMakers = !ReadStringList(gPreferenceFile, kFilmMakersId).empty();
    return (!isOld && hasMakers) || InstallMakers();
}

std::shared_ptr<const FilmProfile> LoadFilmProfile(int32_t id, std::string_view family) {
    if (id == kEditedFilm) return gEditedFilm;
    if (id == 0) id = kStandardFilm;
    if (const auto record =
            ViewResource(GetFilmProfileStoreForFamily(family), kFilmProfileType, id)) {
        if (auto profile = ReadFilmProfile(*record))
            return std::make_shared<FilmProfile>(std::move(*profile));
    }
    const BuiltInFilm* const builtIn = FindBuiltIn(id);
    return builtIn ? builtIn->profile : nullptr;
}

void SetEditedFilm(std::shared_ptr<const FilmProfile> profile) { gEditedFilm = std::move(profile); }

std::string FilmProfileTitle(const ResourceFile& store, int32_t id) {
    const std::string name = GetResourceName(store, kFilmProfileType, id).value_or("");
    const BuiltInFilm* const builtIn = FindBuiltIn(id);
    return builtIn && builtIn->name == name ? LoadString(builtIn->title) : name;
}

std::optional<int32_t> StoreFilmProfile(ResourceFile& store, const FilmProfile& profile,
                                        const std::string& name, std::optional<int32_t> replaced) {
    // A store that can't be had is a copy, and what is kept there would be lost with this run.
    const bool isLost = gPreferenceFile.IsStored() && !store.IsStored();
    const int32_t id = replaced ? *replaced : NextOwnFilm(store);
    if (isLost || id < kFirstOwnFilm || id >= kEditedFilm) return std::nullopt;
    const bool isStored =
        RememberNumber(store, kFilmProfileType, id) &&
        AddResource(store, kFilmProfileType, id, FilmProfileRecord(profile), name);
    return isStored ? std::optional(id) : std::nullopt;
}

RecordsInUse FindFilmsInUse(std::string_view family, unsigned places) {
    const int key = FindFilmFamily(family).key;
    RecordsInUse films;
    films.unreadable = VisitUses(places, [&](const Use& use) {
        if (use.frame && FindFilmFamily(FilmFamilyText(use.frame->filmFamilyCode)).key == key)
            films.ids.push_back(use.frame->filmProfileId);
    });
    return films;
}

bool ImportFilmProfiles(const ResourceFile& source, std::string_view current) {
    bool isDone = true;
    for (const FilmFamily& family : FilmFamilies()) {
        // Some codes stand twice, and the first row has the store.
        if (&FindFilmFamily(family.code) != &family) continue;
        const FourCharCode type = TextToTypeCode(family.importCode);
        if (CountResources(source, type) == 0) continue;
        isDone = ImportProfilesOfType(source, type, 0, GetFilmProfileStoreForFamily(family.code)) &&
                 isDone;
    }
    // Stores of film profiles keep them without a family.
    if (CountResources(source, kFilmProfileType) > 0) {
        isDone = ImportProfilesOfType(source, kFilmProfileType, kFirstOwnFilm,
                                      GetFilmProfileStoreForFamily(current)) &&
                 isDone;
    }
    ResourceBatch batch(gPreferenceFile);
    for (int32_t id = kFilmMakersId + 1; id <= kFilmMakersId + 9; ++id) {
        if (!ReadStringList(source, id).empty())
            isDone = MergeStringLists(source, id, gPreferenceFile, id) && isDone;
    }
    return batch.Commit() && isDone;
}

std::optional<int32_t> ImportFilmOfFrame(const ResourceFile& preferences, int32_t id,
                                         std::string_view code) {
    const FilmFamily& family = FindFilmFamily(code);
    const std::string folderName = ExtractPathFileName(RemovePathFileName(PathOfColvaneFolder()));
    ResourceFile beside;
    beside.OpenReadOnly(SplitPath(RemovePathFileName(preferences.Path())).folder + folderName +
                        "/" + family.storeName);
    const std::pair<const ResourceFile&, FourCharCode> places[] = {
        {beside, kFilmProfileType},
        {preferences, TextToTypeCode(family.importCode)},
        {preferences, kFilmProfileType},  // of older versions
    };
    for (const auto& [source, type] : places) {
        const auto record = ViewResource(source, type, id);
        const auto profile = record ? ReadFilmProfile(*record) : std::nullopt;
        if (!profile) continue;
        ResourceFile& store = GetFilmProfileStoreForFamily(code);
        const std::string name = GetResourceName(source, type, id).value_or("");
        if (const auto own = FindSameProfile(store, name, *record)) return own;
        return StoreFilmProfile(store, *profile, name, {});
    }
    // It is missing there, too: the frame names none here, and none that comes later.
    ResourceFile& store = GetFilmProfileStoreForFamily(code);
    const int32_t missing = NextOwnFilm(store);
    return RememberNumber(store, kFilmProfileType, missing) ? std::optional(missing) : std::nullopt;
}

void LoadScannerFamily(const std::string& scannerFamily) {
    gFamily = scannerFamily;
    FourCharCode code = 0;
    if (ReadResourceRecord(gPreferenceFile, kChoiceType, kFamilyId, code))
        gFamily = TypeCodeToText(code);
}

bool SaveScannerFamily() {
    return AddResource(gPreferenceFile, kChoiceType, kFamilyId,
                       RecordBytes(TextToTypeCode(gScannerFamily)), "Scanner type");
}

std::optional<int32_t> LoadFilmIdForFamily(std::string_view family) {
    uint16_t id = 0;
    if (!ReadResourceRecord(gPreferenceFile, kChoiceType, kLastFilmId + FindFilmFamily(family).key,
                            id)) {
        return std::nullopt;
    }
    return id;
}

bool SaveFilmIdForFamily(int32_t id, std::string_view family) {
    return AddResource(gPreferenceFile, kChoiceType, kLastFilmId + FindFilmFamily(family).key,
                       RecordBytes(static_cast<uint16_t>(id)), "Curve id");
}

}  // namespace qm
