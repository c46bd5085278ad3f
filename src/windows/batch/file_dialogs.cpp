#include "windows/batch/file_dialogs.h"

#include "engine/base/text/number_text.h"
#include "engine/formats/file_thumbnail.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

constexpr int kFileSize = 60331, kPictures = 60332, kAllFiles = 60333,
              kOpenPicture = 1007;  // texts

// Units of templates.
constexpr int kPictureSide = 196;
constexpr int kTextHeight = 20;

std::string ChooseFile(FileDialog& dialog) {
    const std::vector<std::string> paths = ChooseFiles(dialog);
    return paths.empty() ? std::string() : paths.front();
}

// The picture, and below it the size of the file.
HBITMAP DrawFilePreview(const std::string& path, HWND owner) {
    static HBITMAP bitmap;
    if (bitmap) DeleteObject(bitmap);
    const int side = UnitsToPixels(owner, kPictureSide);
    const RECT room{0, 0, side, side - UnitsToPixels(owner, kTextHeight)};
    bitmap = CreateBitmap(side, side);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, bitmap);
    FillBitmapRect(bitmap, {0, 0, side, side});
    const FileThumbnail thumbnail = GetThumbnailForFile(path, {room.right, room.bottom});
    if (thumbnail.picture) DrawThumbnail(dc, thumbnail.picture, room, thumbnail.upright);
    if (const auto status = GetFileStatus(path)) {
        RECT line{0, room.bottom, side, side};
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, GetSysColor(COLOR_MENUTEXT));
        DrawText(dc, LoadString(kFileSize) + " " + FormatFileSize(status->size), &line,
                 DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    DeleteDC(dc);
    return bitmap;
}

// With a small picture of the selected file and its size.
std::string ChooseFileToOpenWithPreview(FileDialog dialog) {
    dialog.save = false;
    dialog.preview = [owner = dialog.owner](const std::string& path) {
        return DrawFilePreview(path, owner);
    };
    return ChooseFile(dialog);
}

}  // namespace

std::string ChooseFileToOpen(FileDialog dialog) {
    dialog.save = false;
    return ChooseFile(dialog);
}

std::string ChooseFileToSave(FileDialog& dialog) {
    dialog.save = true;
    return ChooseFile(dialog);
}

std::string BrowseForFolder(HWND owner, std::string_view title, const std::string& folder) {
    std::string chosen = ChooseFolder(owner, title, folder);
    if (!chosen.empty() && !chosen.ends_with('/')) chosen += '/';
    return chosen;
}

std::string ChooseImageFile(HWND owner, const std::string& folder) {
    return ChooseFileToOpenWithPreview(
        {.owner = owner,
         .title = LoadString(kOpenPicture),
         .folder = folder,
         .filters = {{LoadString(kPictures),
                      "*.jpg *.jpeg *.jpe *.tif *.tiff *.psd *.pcd *.dng *.arw *.cr2 *.crw *.cs1 "
                      "*.cs4 *.cs16 *.dc2 *.dcr *.erf *.hdr *.k25 *.kdc *.mef *.mos *.mrw *.nef "
                      "*.nrw *.orf *.pef *.raf *.raw *.rw2 *.rwl *.rwz *.sr2 *.srf *.x3f"},
                     {LoadString(kAllFiles), "*"}}});
}

std::string FormatFileSize(int64_t bytes) {
    constexpr int64_t kKilobyte = 1024, kMegabyte = 1024 * 1024;
    if (bytes < kMegabyte) return std::to_string((bytes + kKilobyte / 2) / kKilobyte) + "K";
    const int64_t tenths = (bytes * 10 + kMegabyte / 2) / kMegabyte;
    return std::to_string(tenths / 10) + "." + std::to_string(tenths % 10) + "M";
}

}  // namespace qm
