// Copies pictures into albums in the background. Each album has a worker of its own, which goes on
// while another album is shown.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/lighttable/begun_copies.h"
#include "engine/lighttable/picture_copier.h"
#include "engine/lighttable/picture_item.h"
#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

class AlbumCopies {
 public:
    struct Events {
        // False when the album isn't shown; its file is then changed here.
        std::function<bool(const CopiedPicture&)> copied;
        // With the sources that couldn't be copied.
        std::function<void(const std::string& album, const std::vector<std::string>& failed)> ended;
    };
    AlbumCopies(std::shared_ptr<WindowTasks> tasks, Events events)
        : m_tasks(std::move(tasks)), m_events(std::move(events)) {}

    // Those of the pictures that wait to be copied, behind what the album waits for already.
    void Start(const std::string& album, const std::vector<PictureItem>& pictures);
    // The same with pictures that the album's file lists: only those that this person has begun.
    void GoOn(const std::string& album, std::vector<PictureItem> pictures);
    void FollowRenamedAlbum(const std::string& from, const std::string& to);
    // Returns when what was copied before has been reported. False when nothing was being copied.
    bool Stop(const std::string& album);
    void StopAll();
    // Its entry in the album was deleted while it wasn't being copied.
    void Remove(const std::string& album, const std::string& source);

    bool IsRunning() const { return !m_workers.empty(); }
    bool IsCopyingTo(const std::string& album) const { return m_workers.contains(album); }
    // Whether something is still to be copied that is one of these files or lies in these folders.
    bool NeedAnyOf(const std::vector<std::string>& paths) const;
    CopyProgressReport Progress(const std::string& album) const;

    // Tells the albums that aren't shown which pictures they have got. Each is written once for
    // many pictures; one that can't be written is tried again the next time.
    void UpdateHiddenAlbums();

 private:
    struct Worker {
        std::unique_ptr<PictureCopier> copier;
        CopyProgressReport progress;
        std::set<std::string> sources;  // of copies that this window hasn't heard of yet
    };
    void Add(const std::string& album, const std::vector<PictureItem>& pictures);
    void ForgetDone();
    void TakeCopied(const CopiedPicture& copied);
    void TakeProgress(const CopyProgressReport& progress);
    void TakeEnd(const std::string& album, const std::vector<std::string>& failed);

    std::shared_ptr<WindowTasks> m_tasks;
    Events m_events;
    std::map<std::string, Worker> m_workers;       // by album
    std::vector<CopiedPicture> m_forHiddenAlbums;  // which don't know of them yet
    BegunCopies m_done;                            // still noted as begun
};

}  // namespace qm
