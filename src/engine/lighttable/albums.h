// Which albums there are, and making, renaming and finding them. An album has the name of its
// folder. What it holds is in `album_file.h`.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

// A plain folder name of at most 63 bytes that doesn't begin with ".".
bool IsAlbumName(std::string_view name);
std::vector<std::string> GetAlbumNames();  // by name
// With its closing "/". Nothing for a name that no album can have; the folder may be missing.
std::optional<std::string> GetFolderOfAlbum(const std::string& name);

// "Untitled-" and the first number that is free: what a new album is called until the person says
// otherwise.
std::string ProposeAlbumName();
enum class AlbumNameResult { kDone, kBadName, kNameTaken, kFailed };
AlbumNameResult CreateAlbum(const std::string& name);

// The album that the light table shows, also while it is closed. Empty only when there is no album
// and none can be made; else one is there after `EnsureCurrentAlbum`.
const std::string& GetCurrentAlbumName();
void SetCurrentAlbumName(const std::string& name);
const std::string& EnsureCurrentAlbum();

// Whether their folder can't be had, or there were albums when the light table was open last and
// now there are none.
bool AreAlbumsGone();

// Whether the picture lies directly in an album's folder.
bool IsPathInAlbums(const std::string& path);

}  // namespace qm
