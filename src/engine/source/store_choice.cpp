#include "engine/source/store_choice.h"

#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/source/picture_identity.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Nobody knows what a file is that can't be read now.
bool HasLeftItsPlace(const PictureIdentity& noted) {
    if (!GetFileStatus(noted.path)) return true;
    const PictureIdentity there = IdentifyPicture(noted.path);
    return there.sample != 0 && !HaveSameContent(noted, there);
}

}  // namespace

bool IsNotedPlace(const std::string& noted, const std::string& path) {
    if (noted == path) return true;
    const std::string file = ExtractPathFileName(path);
    return noted == file ||
           (EqualsIgnoringCase(ExtractPathFileName(noted), file) && AreSameFile(noted, path));
}

FoundStore FindStore(const std::vector<KnownStore>& stores, const PictureIdentity& file) {
    const auto find = [&](const auto&... conditions) -> const KnownStore* {
        const auto found = std::ranges::find_if(
            stores, [&](const KnownStore& store) { return (conditions(store) && ...); });
        return found == stores.end() ? nullptr : &*found;
    };
    const auto hasContent = [&](const KnownStore& store) {
        return HaveSameContent(store.picture, file);
    };
    const auto isHere = [&](const KnownStore& store) {
        return IsNotedPlace(store.picture.path, file.path);
    };
    const auto hasName = [&](const KnownStore& store) {
        return ExtractPathFileName(store.picture.path) == ExtractPathFileName(file.path);
    };
    const auto hasLeft = [](const KnownStore& store) { return HasLeftItsPlace(store.picture); };
    const auto holdsWork = [](const KnownStore& store) { return store.holdsWork; };
    const auto mayBeIt = [&](SamePhotograph answer) {
        return [&file, answer](const KnownStore& store) {
            return ComparePhotographs(store.picture, file) == answer;
        };
    };
    // It may be away now, or can't be read.
    const auto isUnchanged = [&](const KnownStore& store) {
        return file.sample == 0 || hasContent(store);
    };
    // Those that noted this place when the file had another content.
    const KnownStore* const edited = find(holdsWork, mayBeIt(SamePhotograph::kYes), isHere);
    const KnownStore* const unknown = find(holdsWork, mayBeIt(SamePhotograph::kUnknown), isHere);

    // 1. Its content and its place are noted.
    const KnownStore* const own = find(isUnchanged, isHere);
    if (own && (own->holdsWork || (!edited && !unknown))) return {Finding::kOwn, own};
    // 2. The file was renamed or moved, by whomever.
    const KnownStore* moved = find(hasContent, hasName, hasLeft);
    if (!moved) moved = find(hasContent, hasLeft);
    // What was kept for a former content counts after the photograph that has this one again.
    if (moved && moved->picture.path.empty() && edited) return {Finding::kEdited, edited};
    if (moved) return {Finding::kMoved, moved};
    // 3. It is a copy, and the other file is still at its place.
    if (const KnownStore* const other = find(holdsWork, hasContent))
        return {Finding::kCopied, other};
    // 4. The picture at this place was edited, or another one has got its name.
    if (edited) return {Finding::kEdited, edited};
    if (unknown) return {Finding::kUnknown, unknown, own};
    return {};
}

}  // namespace qm
