// An album is a folder below the albums folder. Its file "info.alb" remembers where each of its
// pictures lies on the light table, with its comment, marks and turns. Here the file is read,
// brought up to date with the folder, and written, without a window.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/image/orientation.h"
#include "engine/lighttable/picture_item.h"

namespace qm {

class AbsentPictures;
class ResourceFile;
struct FolderEntry;

inline constexpr std::string_view kAlbumFileName = "info.alb";
inline constexpr int32_t kAlbumRecordId = 129;  // of all its records
inline constexpr int32_t kMarkedByPerson = 3;

struct AlbumEntry {
    // In units of templates, from the start of the album's content. An empty cell: the picture has
    // no place yet.
    RECT pictureRect = {};
    RECT cellRect = {};
    bool hasImage = false;
    // Of a picture that waits to be copied into the album: where it is now.
    std::string path;
    bool waitsForCopy = false;
    // On a memory card, whose place another one can take before the copy is made.
    std::optional<FileMark> cardFile = {};
    std::string displayName;  // shown in place of the file's name; usually empty
    std::string comment;
    int32_t mark = 0;  // kMarkedByPerson, or one of two older marks
    bool isSelected = false;
    bool isProcessed = false;  // made by this program
    std::optional<WaitingTurn> turn = {};

    bool operator==(const AlbumEntry&) const = default;
};

// `scale`: device pixels of one unit.
AlbumEntry MakeAlbumEntry(const PictureItem& item, double scale);
// In a square cell of this look, in the middle of which the picture has its place.
PictureItem MakePictureItem(const AlbumEntry& entry, const CellLook& look);

// Which pictures of an album an operation takes.
enum class PictureChoice { kAll = 1, kMarked = 2, kProcessed = 3, kSelected = 4 };
bool IsChosen(const AlbumEntry& entry, PictureChoice choice);

// An album as this run of the program has it open. Another run may work with the same album:
// `Save` joins the changes of both.
class Album {
 public:
    // Reads the file. Nothing when there is no such album.
    static std::optional<Album> Open(const std::string& name);

    const std::string& Name() const { return m_name; }
    const std::string& Folder() const { return m_folder; }  // with its closing "/"

    std::vector<AlbumEntry> entries;

    // Adds the pictures that lie in the folder and aren't listed, follows those that another
    // program has renamed, and drops those whose files are gone. These are as they were when they
    // come back. Waiting pictures stay as they are, unless their copy is there. Answers whether
    // anything changed.
    bool SyncWithFolder();
    // The same, but drops none: programs that save a picture anew may take its file away for a
    // while.
    bool AddNewPictures();
    // What was written about pictures whose names other files have got since the last call. Nobody
    // can know whether these are the same ones, retouched, or the next scans. The album's file
    // keeps it until a person has answered, since most who open an album ask nobody.
    std::vector<AlbumEntry> TakeUncertain();
    bool HasUncertain() const { return !m_uncertain.empty(); }
    void ForgetUncertain() const;
    // Afterwards `entries` are those of the file, with what another run has added or changed since.
    // False, and the file as it was, when it can't be read or written now; try again later. Notes
    // which files had the names at the last look, so that renamed ones are followed at the next. To
    // whoever hasn't looked, texts belong to the files that have the names now.
    bool Save();
    // The program has changed the file itself, or given it this name.
    void FileSeen(const std::string& path, const FileMark& mark) { m_seen[path] = mark; }
    // A copy of this album was saved on another thread, without changes by another run.
    void TakeStored(Album&& saved) { m_stored = std::move(saved.m_stored); }
    // The album's folder has another name now.
    void ChangeName(const std::string& name);

    // The pictures in its folder, row by row as they are arranged. Those without a place come last.
    std::vector<std::string> ListArranged() const;
    // The entry of a picture in the album's folder or of a waiting one; null when there is none.
    AlbumEntry* Find(const std::string& path);

 private:
    // The program may have been stopped before it could note the copy, which keeps size and time.
    bool HasArrived(const AlbumEntry& entry);
    // A file with the size and time that another one had is that one, where only one fits. Pictures
    // may have got each other's names. Answers whether any was renamed or written anew.
    bool FollowRenamed(const AbsentPictures& names, const std::vector<FolderEntry>& files);

    std::string m_name;
    std::string m_folder;
    std::vector<AlbumEntry> m_stored;  // as the file had them when it was last read or written
    std::vector<AlbumEntry> m_uncertain;
    std::map<std::string, FileMark> m_seen;  // files of the folder, by path, at the last look
};

// Pictures that the program has written: in albums they count as processed, and they alone are
// selected there.
void AddSavedPicturesToAlbums(const std::vector<std::string>& paths);

// For a store that each run of the program opens only as long as it takes to change it: waits for
// the others.
bool OpenSharedStore(ResourceFile& file, const std::string& path);

// The entries of any file in the format of albums, to look at; empty when it is none.
std::vector<AlbumEntry> ReadAlbumEntries(const std::string& path);

// What the album of the picture's own folder says about it. Empty without one.
std::string GetImageCaption(const std::string& path);

// The records as the file has them, 820 bytes for each entry. Paths that lie in `folder` need not
// fit: their file name is enough.
std::vector<uint8_t> EncodeAlbumEntries(std::span<const AlbumEntry> entries,
                                        const std::string& folder);
std::vector<AlbumEntry> DecodeAlbumEntries(std::span<const uint8_t> bytes,
                                           const std::string& folder);
// Four sides of 32 bits. Files may come from anywhere: no view could show what lies beyond the
// limits that this keeps.
RECT ReadAlbumRect(std::span<const uint8_t> bytes, size_t at = 0);

}  // namespace qm
