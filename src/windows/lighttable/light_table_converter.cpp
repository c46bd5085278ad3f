// Converting the camera raw files of the shown album in the background: the line beside the album's
// name says how far it is, and its button starts and stops it.
#include <algorithm>
#include <utility>

#include "engine/base/files/folders.h"
#include "engine/base/text/filled_text.h"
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

// In percent of what the options allow.
int64_t UsedCache() {
    constexpr int kCacheDepth = 2;  // the cache and its albums
    constexpr int64_t kMegabyte = 1'048'576;
    const std::optional<std::string> cache = CreateCacheFolder();
    const int64_t limit = gGeneralSettings.specialMaxCacheSize * kMegabyte;
    return cache && limit > 0 ? GetFolderSize(*cache, kCacheDepth) * 100 / limit : 0;
}

}  // namespace

void LightTableWindow::StartFolderConverter(bool onlyCounts) {
    if (!m_album) return;
    if (!m_converter) {
        m_converter = std::make_unique<FolderConverter>(
            FolderConverter::Reports{.status = Posting(&LightTableWindow::TakeConverterStatus),
                                     .progress = Posting(&LightTableWindow::TakeConversion),
                                     .converted = Posting(&LightTableWindow::TakeConverted)});
    }
    m_conversion = onlyCounts ? Conversion::kCounting : Conversion::kRunning;
    m_converter->Start(m_album->Name(), onlyCounts);
}

// Files may have come or gone. A conversion that runs says so by itself.
void LightTableWindow::ShowCacheUse() {
    if (m_conversion != Conversion::kRunning) StartFolderConverter(true);
}

void LightTableWindow::TakeConverterStatus(const ConverterStatus& status) {
    if (!m_album || m_album->Name() != status.album) return;
    const bool isWaiting = m_conversion != Conversion::kRunning;
    if (status.count == 0) m_conversion = Conversion::kCounting;
    const std::string text = isWaiting || status.count == 0
                                 ? FillText(LoadString(kCacheUsed), {std::to_string(UsedCache())})
                                 : FillText(LoadString(kConverted), {std::to_string(status.done),
                                                                     std::to_string(status.count)});
    m_grid->SetStatus({text, status.count == 0 ? 0 : isWaiting ? kStartPicture : kStopPicture});
}

void LightTableWindow::ToggleConverter() {
    const bool isRunning = m_conversion == Conversion::kRunning;
    if (isRunning) m_grid->SetStatus({"", kStoppingPicture});
    StartFolderConverter(isRunning);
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
    for (PictureView* const view : Views()) {
        const int n = view->FindPath(path);
        if (n < 0 || (*view)[n].statusB == 1) continue;
        view->Change(n, [](PictureItem& picture) { picture.statusB = 1; });
        if (view == m_grid.get()) ShowCacheUse();
    }
}

}  // namespace qm
