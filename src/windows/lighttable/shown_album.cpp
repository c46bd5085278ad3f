#include "windows/lighttable/shown_album.h"

#include <chrono>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/threads/guarded_work.h"
#include "platform/window.h"

namespace qm {

bool ShownAlbum::Open(const std::string& name) {
    FinishSaving();
    std::optional<Album> album = Album::Open(name);
    if (!album) return false;
    if (!Is(name)) {
        m_look.Outdate();
        const PictureListing now = ListPictures(RemovePathFileName(album->Folder()));
        m_folderMark = now.folder;
        m_files.clear();
        for (const ListedFile& file : now.files) m_files[file.name] = file.mark;
    }
    if (album->SyncWithFolder()) album->Save();
    m_album = std::move(album);
    m_isEdited = false;
    m_grid.ShowEntries(name, m_album->entries);
    return true;
}

void ShownAlbum::Close() {
    m_album = std::nullopt;
    m_isEdited = false;
}

void ShownAlbum::Rename(const std::string& name) {
    FinishSaving();
    m_album->entries = m_grid.GetEntries();
    m_album->ChangeName(name);
    m_grid.ShowEntries(name, m_album->entries);
    Edited();
}

// --- What happens in its folder -------------------------------------------------------------

bool ShownAlbum::FollowFolder() {
    if (!m_album || m_look.IsBusy()) return false;
    const std::optional<PictureListing> now = m_look.Take();
    // A disk that was taken away has its pictures still.
    const bool isChanged = now && IsFolder(Folder()) && TakeListing(*now);
    // An album may have thousands out of view.
    constexpr int kLooksForAll = 30;
    const bool looksAtAll = ++m_looks % kLooksForAll == 0;
    PictureListing seen{m_folderMark, {}};
    const RECT view = m_grid.ViewInContent();
    for (const PictureItem& picture : m_grid.Pictures()) {
        if (!looksAtAll && !DoRectsMeet(picture.cellRect, view)) continue;
        const auto file = m_files.find(ExtractPathFileName(picture.path));
        if (file == m_files.end()) continue;
        seen.files.push_back({file->first, file->second});
    }
    m_look.Begin(RemovePathFileName(Folder()), std::move(seen));
    return isChanged;
}

bool ShownAlbum::FollowAllFiles() {
    if (!m_album || !IsFolder(Folder())) return false;
    m_look.Outdate();
    return TakeListing(ListPictures(RemovePathFileName(Folder())));
}

bool ShownAlbum::TakeListing(const PictureListing& now) {
    m_folderMark = now.folder;
    bool isChanged = false, areOthers = false;
    for (const ListedFile& file : now.files) {
        const std::string path = Folder() + file.name;
        FileMark& before = m_files.try_emplace(file.name, file.mark).first->second;
        if (before != file.mark) {
            before = file.mark;
            m_grid.FileChanged(path);
            isChanged = true;
        }
        areOthers |= m_grid.FindPath(path) < 0;
    }
    if (!areOthers && !isChanged) return false;  // nobody waits for the disk for nothing
    m_album->entries = m_grid.GetEntries();
    if (!m_album->AddNewPictures()) return isChanged;
    m_grid.ShowEntries(Name(), m_album->entries);
    Edited();
    return true;
}

std::vector<AlbumEntry> ShownAlbum::TakeUncertain() {
    if (!m_album || !m_album->HasUncertain()) return {};
    Save();  // the program may end before a person has answered
    return m_album->TakeUncertain();
}

void ShownAlbum::FileSeen(const std::string& path) {
    if (!m_album || SplitPath(path).folder != Folder()) return;
    m_look.Outdate();
    const FileMark mark = GetFileMark(path);
    m_files[ExtractPathFileName(path)] = mark;
    m_album->FileSeen(path, mark);
}

// --- Saving ---------------------------------------------------------------------------------

void ShownAlbum::Save() {
    FinishSaving();
    if (!m_album) return;
    const std::vector<AlbumEntry> ours = m_grid.GetEntries();
    m_album->entries = ours;
    constexpr int kTicksBetweenTries = 25;
    m_isEdited = !m_album->Save();
    m_ticksToSave = m_isEdited ? kTicksBetweenTries : 0;
    // Another run of the program works with the album too, and has a selection of its own.
    if (!m_isEdited && m_album->entries != ours) {
        for (AlbumEntry& entry : m_album->entries) {
            const int n = m_grid.FindPath(entry.path);
            entry.isSelected = n >= 0 && m_grid[n].IsSelected();
        }
        m_grid.ShowEntries(m_album->Name(), m_album->entries);
    }
}

void ShownAlbum::SaveSoon() {
    Edited();
    SaveIfDue();
}

void ShownAlbum::SaveIfDue() {
    if (m_ticksToSave > 0) --m_ticksToSave;
    constexpr std::chrono::seconds kNow{0};
    if (m_saving.valid()) {
        const bool isDone = m_saving.wait_for(kNow) == std::future_status::ready;
        if (isDone && !FinishSaving()) Save();
    } else if (m_isEdited && m_ticksToSave == 0 && !IsKeyDown(VK_LBUTTON)) {
        StartSaving();
    }
}

void ShownAlbum::StartSaving() {
    if (!m_album) return;
    m_isEdited = false;
    m_saving = std::async(std::launch::async, [album = *m_album, ours = m_grid.GetEntries()] {
        std::optional<Album> saved = album;
        saved->entries = ours;
        bool isSaved = false;
        RunGuarded("Album Save", [&] { isSaved = saved->Save() && saved->entries == ours; });
        if (!isSaved) saved.reset();  // or joined with what another run has changed
        return saved;
    });
}

bool ShownAlbum::FinishSaving() {
    if (!m_saving.valid()) return true;
    std::optional<Album> saved = m_saving.get();
    if (saved && m_album) m_album->TakeStored(std::move(*saved));
    return saved.has_value();
}

}  // namespace qm
