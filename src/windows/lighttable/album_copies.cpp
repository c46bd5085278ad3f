#include "windows/lighttable/album_copies.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>

#include "engine/lighttable/album_file.h"
#include "engine/lighttable/folder_rows.h"
#include "windows/lighttable/posted_reports.h"

namespace qm {
namespace {

AlbumEntry* FindWaiting(std::vector<AlbumEntry>& entries, const std::string& source) {
    const auto found = std::ranges::find_if(entries, [&](const AlbumEntry& entry) {
        return entry.waitsForCopy && entry.path == source;
    });
    return found == entries.end() ? nullptr : &*found;
}

void MarkCopied(AlbumEntry& entry, const CopiedPicture& copied) {
    entry.path = copied.target;
    entry.waitsForCopy = false;
    entry.cardFile.reset();
    if (copied.isTurned) entry.turn = {};
}

}  // namespace

void AlbumCopies::Start(const std::string& album, const std::vector<PictureItem>& pictures) {
    ForgetDone();  // some of them may begin anew
    ChangeBegunCopies([&](BegunCopies& begun) {
        for (const PictureItem& picture : pictures) begun.emplace(album, picture.path);
    });
    Add(album, pictures);
}

void AlbumCopies::GoOn(const std::string& album, std::vector<PictureItem> pictures) {
    const BegunCopies begun = ReadBegunCopies();
    std::erase_if(pictures, [&](const PictureItem& picture) {
        return !begun.contains({album, picture.path});
    });
    Add(album, pictures);
}

void AlbumCopies::FollowRenamedAlbum(const std::string& from, const std::string& to) {
    ForgetDone();
    ChangeBegunCopies([&](BegunCopies& begun) {
        BegunCopies renamed;
        for (const auto& [album, source] : begun)
            renamed.emplace(album == from ? to : album, source);
        begun = std::move(renamed);
    });
}

void AlbumCopies::Add(const std::string& album, const std::vector<PictureItem>& pictures) {
    std::vector<PictureToCopy> waiting;
    const auto present = m_workers.find(album);
    const auto isOnItsWay = [&](const std::string& source) {
        return present != m_workers.end() && present->second.sources.contains(source);
    };
    for (const PictureItem& picture : pictures) {
        if (!picture.waitsForCopy || isOnItsWay(picture.path)) continue;
        waiting.push_back({picture.path, picture.GetTurn(), picture.cardFile});
    }
    if (waiting.empty()) return;
    Worker& worker = m_workers[album];
    for (const PictureToCopy& picture : waiting) worker.sources.insert(picture.source);
    if (!worker.copier) {
        worker.copier = std::make_unique<PictureCopier>(
            album,
            PictureCopier::Reports{.copied = Posting(m_tasks, this, &AlbumCopies::TakeCopied),
                                   .progress = Posting(m_tasks, this, &AlbumCopies::TakeProgress),
                                   .finished = Posting(m_tasks, this, &AlbumCopies::TakeEnd)});
    }
    worker.copier->Add(std::move(waiting));
}

bool AlbumCopies::Stop(const std::string& album) {
    if (m_workers.erase(album) == 0) return false;
    m_tasks->Run();
    return true;
}

void AlbumCopies::StopAll() {
    m_workers.clear();
    m_tasks->Run();
    ForgetDone();
}

void AlbumCopies::ForgetDone() {
    if (m_done.empty()) return;
    ChangeBegunCopies([&](BegunCopies& begun) {
        for (const auto& copy : m_done) begun.erase(copy);
    });
    m_done.clear();
}

void AlbumCopies::Remove(const std::string& album, const std::string& source) {
    m_done.emplace(album, source);
}

bool AlbumCopies::NeedAnyOf(const std::vector<std::string>& paths) const {
    const std::unordered_set<std::string> given(paths.begin(), paths.end());
    const auto isGiven = [&](std::string path) {
        while (!given.contains(path) && path != "/") path = GetParentFolder(path);
        return given.contains(path);
    };
    return std::ranges::any_of(m_workers, [&](const auto& worker) {
        return std::ranges::any_of(worker.second.copier->Sources(), isGiven);
    });
}

CopyProgressReport AlbumCopies::Progress(const std::string& album) const {
    const auto worker = m_workers.find(album);
    return worker != m_workers.end() ? worker->second.progress : CopyProgressReport();
}

// --- What the workers report ----------------------------------------------------------------

void AlbumCopies::TakeCopied(const CopiedPicture& copied) {
    const auto worker = m_workers.find(copied.album);
    if (worker != m_workers.end()) worker->second.sources.erase(copied.source);
    if (copied.target.empty()) return;
    m_done.emplace(copied.album, copied.source);
    if (!m_events.copied(copied)) m_forHiddenAlbums.push_back(copied);
}

void AlbumCopies::TakeProgress(const CopyProgressReport& progress) {
    const auto worker = m_workers.find(progress.album);
    if (worker != m_workers.end()) worker->second.progress = progress;
}

void AlbumCopies::TakeEnd(const std::string& album, const std::vector<std::string>& failed) {
    // More may have been dropped since it reported its end.
    const auto worker = m_workers.find(album);
    if (worker != m_workers.end() && !worker->second.copier->IsRunning()) m_workers.erase(worker);
    ForgetDone();
    m_events.ended(album, failed);
}

void AlbumCopies::UpdateHiddenAlbums() {
    while (!m_forHiddenAlbums.empty()) {
        const std::string name = m_forHiddenAlbums.front().album;
        std::optional<Album> album = Album::Open(name);
        for (const CopiedPicture& copied : m_forHiddenAlbums) {
            if (!album || copied.album != name) continue;
            AlbumEntry* const entry = FindWaiting(album->entries, copied.source);
            if (entry) MarkCopied(*entry, copied);
        }
        if (album) album->SyncWithFolder();
        if (album && !album->Save()) return;
        std::erase_if(m_forHiddenAlbums,
                      [&](const CopiedPicture& copied) { return copied.album == name; });
    }
}

}  // namespace qm
