// Converts the camera raw files of the shown album in the background. The line beside the album's
// name says how far it is, and its button starts and stops it.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/lighttable/folder_converter.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/lighttable/album_grid.h"
#include "windows/lighttable/shown_album.h"

namespace qm {

class AlbumConverter {
 public:
    // `converted` gets each file that has a converted copy now.
    AlbumConverter(const ShownAlbum& album, AlbumGrid& grid,
                   const std::shared_ptr<WindowTasks>& tasks,
                   std::function<void(const std::string& path)> converted);

    // Counts what isn't converted yet. A conversion that runs is stopped.
    void CountAnew() { Start(true); }
    // The same after files have come or gone; a conversion that runs goes on and counts by itself.
    void FilesChanged();
    // What the button does.
    void StartOrStop();

 private:
    void Start(bool onlyCounts);
    void TakeStatus(const ConverterStatus& status);
    void TakeProgress(const std::string& path, int done, int total);
    void TakeConverted(const std::string& path) { m_converted(path); }

    const ShownAlbum& m_album;
    AlbumGrid& m_grid;
    std::function<void(const std::string& path)> m_converted;
    bool m_isConverting = false;  // else it only counts
    FolderConverter m_converter;
};

}  // namespace qm
