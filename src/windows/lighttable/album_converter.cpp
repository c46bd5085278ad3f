#include "windows/lighttable/album_converter.h"

#include <utility>

#include "engine/base/files/folders.h"
#include "engine/base/text/filled_text.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "platform/resources.h"
#include "windows/lighttable/posted_reports.h"

namespace qm {
namespace {

constexpr int kStartPicture = 7185, kStopPicture = 516, kStoppingPicture = 515;
constexpr int kCacheUsedText = 62606, kConvertedText = 62607;

// In percent of what the options allow.
int64_t UsedCache() {
    constexpr int kCacheDepth = 2;  // the cache and its albums
    constexpr int64_t kMegabyte = 1'048'576;
    const std::optional<std::string> cache = CreateCacheFolder();
    const int64_t limit = gGeneralSettings.specialMaxCacheSize * kMegabyte;
    return cache && limit > 0 ? GetFolderSize(*cache, kCacheDepth) * 100 / limit : 0;
}

}  // namespace

AlbumConverter::AlbumConverter(const ShownAlbum& album, AlbumGrid& grid,
                               const std::shared_ptr<WindowTasks>& tasks,
                               std::function<void(const std::string& path)> converted)
    : m_album(album),
      m_grid(grid),
      m_converted(std::move(converted)),
      m_converter({.status = Posting(tasks, this, &AlbumConverter::TakeStatus),
                   .progress = Posting(tasks, this, &AlbumConverter::TakeProgress),
                   .converted = Posting(tasks, this, &AlbumConverter::TakeConverted)}) {}

void AlbumConverter::FilesChanged() {
    if (!m_isConverting) CountAnew();
}

void AlbumConverter::StartOrStop() {
    if (m_isConverting) m_grid.SetStatus({"", kStoppingPicture});
    Start(m_isConverting);
}

void AlbumConverter::Start(bool onlyCounts) {
    if (!m_album.IsOpen()) return;
    m_isConverting = !onlyCounts;
    m_converter.Start(m_album.Name(), onlyCounts);
}

void AlbumConverter::TakeStatus(const ConverterStatus& status) {
    if (!m_album.Is(status.album)) return;
    const bool isWaiting = !m_isConverting;
    if (status.count == 0) m_isConverting = false;
    const std::string text =
        isWaiting || status.count == 0
            ? FillText(LoadString(kCacheUsedText), {std::to_string(UsedCache())})
            : FillText(LoadString(kConvertedText),
                       {std::to_string(status.done), std::to_string(status.count)});
    m_grid.SetStatus({text, status.count == 0 ? 0 : isWaiting ? kStartPicture : kStopPicture});
}

void AlbumConverter::TakeProgress(const std::string& path, int done, int total) {
    const int n = m_grid.FindPath(path);
    if (n < 0) return;
    m_grid.Change(n, [&](PictureItem& picture) {
        picture.progressDone = done;
        picture.progressTotal = total;
    });
}

}  // namespace qm
