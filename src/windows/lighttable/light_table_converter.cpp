// Converting the camera raw files of the shown album in the background: the line beside the album's
// name says how far it is, and its button starts and stops it.
#include <algorithm>
#include <utility>

#include "engine/base/folders.h"
#include "engine/formats/file_cache.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "platform/resources.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {

constexpr int kStartPicture = 7185, kStopPicture = 516, kStoppingPicture = 515;
constexpr int kCacheUsed = 62606, kConverted = 62607;  // texts

void Replace(std::string& text, const char* place, int64_t number) {
    if (const size_t at = text.find(place); at != std::string::npos) {
        text.replace(at, 2, std::to_string(number));
    }
}

// In percent of what the options allow.
int64_t UsedCache() {
    constexpr int kCacheDepth = 2;  // the cache and its albums
    constexpr int64_t kMegabyte = 1'048'576;
    const std::optional<std::string> cache = CreateCacheFolder();
    const int64_t limit = gGeneralSettings.specialMaxCacheSize * kMegabyte;
    return cache && limit > 0 ? GetFolderSize(*cache, kCacheDepth) * 100 / limit : 0;
}

}  // namespace

void LightTableWindow::StartConverter(bool onlyCounts) {
    if (!m_album) return;
    if (!m_converter) {
        const auto post = [this, tasks = m_tasks](auto member) {
            return [this, tasks, member](auto... values) {
                tasks->Post([this, member, values...] { (this->*member)(values...); });
            };
        };
        m_converter = std::make_unique<FolderConverter>(
            FolderConverter::Reports{.status = post(&LightTableWindow::TakeConverterStatus),
                                     .progress = post(&LightTableWindow::TakeConversion),
                                     .converted = post(&LightTableWindow::TakeConverted)});
    }
    m_conversion = onlyCounts ? Conversion::kCounting : Conversion::kRunning;
    m_converter->Start(m_album->Name(), onlyCounts);
}

void LightTableWindow::TakeConverterStatus(const ConverterStatus& status) {
    if (!m_album || m_album->Name() != status.album) return;
    const bool isWaiting = m_conversion != Conversion::kRunning;
    if (status.count == 0) m_conversion = Conversion::kCounting;
    std::string text = LoadString(isWaiting || status.count == 0 ? kCacheUsed : kConverted);
    if (isWaiting || status.count == 0) {
        Replace(text, "%d", UsedCache());
    } else {
        Replace(text, "%d", status.done);
        Replace(text, "%d", status.count);
    }
    m_grid->SetStatus({text, status.count == 0 ? 0 : isWaiting ? kStartPicture : kStopPicture});
}

void LightTableWindow::ToggleConverter() {
    const bool isRunning = m_conversion == Conversion::kRunning;
    if (isRunning) m_grid->SetStatus({"", kStoppingPicture});
    StartConverter(isRunning);
}

void LightTableWindow::TakeConversion(const std::string& path, int done, int total) {
    const int n = m_grid->FindPath(path);
    if (n < 0) return;
    m_grid->Change(n, [&](PictureItem& picture) {
        picture.progressDone = done;
        picture.progressTotal = total;
    });
}

// Whoever opens a camera raw file for work converts it, too.
void LightTableWindow::ImageChanged() {
    if (gCurrentImage.isCameraRaw) TakeConverted(gCurrentImage.path);
}

void LightTableWindow::TakeConverted(const std::string& path) {
    for (PictureView* const view :
         {static_cast<PictureView*>(m_overview.get()), static_cast<PictureView*>(m_grid.get())}) {
        const int n = view->FindPath(path);
        if (n < 0 || (*view)[n].statusB == 1) continue;
        view->Change(n, [](PictureItem& picture) { picture.statusB = 1; });
    }
}

}  // namespace qm
