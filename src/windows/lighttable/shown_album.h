// The album that the light table shows. Its pictures lie in the grid, where the person changes
// them; the album's file follows a moment later, so that nobody waits for the disk.
#pragma once

#include <cstdint>
#include <future>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/lighttable/album_file.h"
#include "windows/lighttable/album_grid.h"
#include "windows/lighttable/folder_look.h"

namespace qm {

class ShownAlbum {
 public:
    explicit ShownAlbum(AlbumGrid& grid) : m_grid(grid) {}

    // In place of the one before, whose changes are given up: save them first. False, and nothing
    // changes, when there is no such album.
    bool Open(const std::string& name);
    // Gives up its changes. The grid goes on showing it until another one is opened.
    void Close();
    bool IsOpen() const { return m_album.has_value(); }
    // False also when none is open.
    bool Is(const std::string& name) const { return m_album && m_album->Name() == name; }
    // Only of an open one.
    const std::string& Name() const { return m_album->Name(); }
    const std::string& Folder() const { return m_album->Folder(); }  // with its closing "/"
    // Its folder has this name now.
    void Rename(const std::string& name);

    // To be called again and again, but not while the program itself moves pictures: shows what
    // other programs bring and change. What they take away goes when the album is opened. Answers
    // whether there was something.
    bool FollowFolder();
    // The same at once and for all files, for those who need them now. Waits for the disk.
    bool FollowAllFiles();
    // See `Album`; of what these have found.
    std::vector<AlbumEntry> TakeUncertain();
    void ForgetUncertain() const {
        if (m_album) m_album->ForgetUncertain();
    }
    // The program has changed this file, and the grid shows it so.
    void FileSeen(const std::string& path);

    // The pictures in the grid have changed.
    void Edited() { m_isEdited = true; }
    // Edited since it was saved, or it couldn't be saved.
    bool HasUnsavedChanges() const { return m_album && m_isEdited; }
    // At once. What can't be written is tried again by `SaveIfDue`.
    void Save();
    // In the background, also the selection, which is no change.
    void SaveSoon();
    // Some times each second: saves in the background what has changed.
    void SaveIfDue();

 private:
    bool TakeListing(const PictureListing& now);
    void StartSaving();
    // False when the album has to be saved once more, by `Save`.
    bool FinishSaving();

    AlbumGrid& m_grid;
    std::optional<Album> m_album;
    bool m_isEdited = false;
    std::future<std::optional<Album>> m_saving;
    int m_ticksToSave = 0;

    FolderLook m_look;
    int m_looks = 0;
    FileMark m_folderMark;                              // when it was listed
    std::unordered_map<std::string, FileMark> m_files;  // by name, as the grid shows them
};

}  // namespace qm
