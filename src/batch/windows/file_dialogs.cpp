/*
 * Fills in the desktop's file dialogs, runs them while the program's own windows are disabled, and
 * turns the answer into one path, empty when nothing was chosen. Opening and saving share one
 * helper and differ in the flag they set. The picture dialog adds a callback that draws a
 * thumbnail, turned upright by its orientation tag, above the file's size.
 */
#include "batch/windows/file_dialogs.h"

#include <cmath>

#include "base/number_text.h"
#include "formats/image_reader.h"
#include "host/windows/own_windows.h"
#include "pipeline/orientation_tag.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"
#include "ui/windows/draw_dib.h"
#include "ui/windows/drawing.h"

namespace qm {
namespace {

constexpr int kFileSize = 60331, kPictures = 60332, kAllFiles = 60333,
              kOpenPicture = 1007;  // texts

// Units of templates.
constexpr int kPictureSide = 196;
constexpr int kTextHeight = 20;

// Lives as long as the dialog is up. The destructor enables the windows again on every way out, an
// exception included.
class HeldBackWindows {
 public:
    HeldBackWindows() { EnableOwnWindows(false); }
    ~HeldBackWindows() { EnableOwnWindows(true); }
    HeldBackWindows(const HeldBackWindows&) = delete;
    HeldBackWindows& operator=(const HeldBackWindows&) = delete;
};

// The dialog can answer several paths; only the first counts.
std::string ChooseFile(FileDialog& dialog) {
    const HeldBackWindows heldBack;
    const std::vector<std::string> paths = ChooseFiles(dialog);
    return paths.empty() ? std::string() : paths.front();
}

// The picture, and below it the size of the file.
HBITMAP DrawFilePreview(const std::string& path, int scale) {
    // Stays owned here and is valid until the next preview deletes it, so whoever gets it must not
    // delete it or keep it. One static bitmap also means one thread.
    static HBITMAP bitmap;
    if (bitmap) DeleteObject(bitmap);
    // The picture gets the upper 176 units and the text the lower 20. At scale 2 that is 352 and
    // 40 pixels, in a square of 392.
    const RECT room{0, 0, kPictureSide * scale, (kPictureSide - kTextHeight) * scale};
    bitmap = CreateBitmap(room.right, room.bottom + kTextHeight * scale);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, bitmap);
    FillBitmapRect(bitmap, {0, 0, room.right, room.bottom + kTextHeight * scale});
    if (const PackedDib picture = ReadUprightThumbnail(path, room)) {
        // Only the corner of this place is used: the thumbnail already has its final size and is
        // copied pixel for pixel.
        const RECT place = FitPictureInRect({GetDibWidth(picture), GetDibHeight(picture)}, room);
        SetDIBitsToDevice(dc, place.left, place.top, GetDibWidth(picture), GetDibHeight(picture), 0,
                          0, &picture.Header(), GetDibBits(picture));
    }
    // Doesn't depend on the picture, so a file that can't be read as an image still shows its
    // size.
    if (const auto status = GetFileStatus(path)) {
        RECT line{0, room.bottom, room.right, room.bottom + kTextHeight * scale};
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, GetSysColor(COLOR_MENUTEXT));
        DrawText(dc, LoadString(kFileSize) + " " + FormatFileSize(status->size), &line,
                 DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    DeleteDC(dc);
    return bitmap;
}

}  // namespace

// Decodes straight into a small bitmap and turns that, which is far less work than turning the
// full image. The answer is empty when the file can't be opened, read or drawn.
PackedDib ReadUprightThumbnail(const std::string& path, const RECT& room) {
    const auto reader = OpenImageFile(path, 0, true);
    ImageFileInfo info;
    if (!reader || !reader->IsOpen()) return {};
    reader->AllowDeepSamples();
    if (reader->ReadImageInfo(&info, true) != kReadDone) return {};
    const Orientation orientation =
        ReduceOrientation(ReadOrientationTag(path).value_or(OrientationChoice()));
    SIZE shown{info.info.width, info.info.height};
    // The fit is worked out for the upright picture, then swapped back for decoding. An image of
    // 6000 x 4000 that lies on its side counts as 4000 x 6000 and fits a room of 196 x 176 as
    // about 117 x 176. It is decoded as 176 x 117 and turned afterwards.
    if (orientation.swapAxes) std::swap(shown.cx, shown.cy);
    RECT place = FitPictureInRect(shown, room);
    if (orientation.swapAxes) SwapRectSize(place);
    // The height comes before the width here.
    PackedDib picture = CreateDib(place.bottom - place.top, place.right - place.left, 24, true);
    if (!reader->DrawPreview(picture, PreviewMode::kBest)) return {};
    return orientation.IsIdentity() ? std::move(picture)
                                    : OrientDib(picture, GetDibRect(picture), orientation);
}

std::string ChooseFileToOpen(FileDialog dialog) {
    dialog.save = false;
    return ChooseFile(dialog);
}

std::string ChooseFileToOpenWithPreview(FileDialog dialog) {
    dialog.save = false;
    // Runs for files selected while the dialog is open. The scale is copied into the callback, so
    // it stays that of the owner at the start.
    dialog.preview = [scale = GetWindowScale(dialog.owner)](const std::string& path) {
        return DrawFilePreview(path, scale);
    };
    return ChooseFile(dialog);
}

std::string ChooseFileToSave(FileDialog& dialog) {
    dialog.save = true;
    return ChooseFile(dialog);
}

std::string BrowseForFolder(HWND owner, std::string_view title, const std::string& folder) {
    const HeldBackWindows heldBack;
    std::string chosen = ChooseFolder(owner, title, folder);
    // An empty answer stays empty: with a slash added, a cancelled dialog would look like the root
    // folder.
    if (!chosen.empty() && !chosen.ends_with('/')) chosen += '/';
    return chosen;
}

std::string ChooseImageFile(HWND owner, const std::string& folder) {
    return ChooseFileToOpenWithPreview(
        {.owner = owner,
         .title = LoadString(kOpenPicture),
         .folder = folder,
         .filters = {{LoadString(kPictures),
                      "*.jpg *.jpeg *.jpe *.tif *.tiff *.psd *.pcd *.dng *.arw *.cr2 *.crw *.cs16 "
                      "*.dc2 *.dcr *.erf *.k25 *.kdc *.mef *.mos *.mrw *.nef *.nrw *.orf *.pef "
                      "*.raf *.raw *.rw2 *.rwl *.rwz *.sr2 *.srf *.x3f"},
                     {LoadString(kAllFiles), "*"}}});
}

std::string FormatFileSize(int64_t bytes) {
    constexpr int64_t kKilobyte = 1024, kMegabyte = 1024 * 1024;
    // Rounds to the nearest: 1536 bytes give "2K", fewer than 512 give "0K". One byte below a
    // megabyte still reads "1024K".
    if (bytes < kMegabyte) return std::to_string((bytes + kKilobyte / 2) / kKilobyte) + "K";
    // Counts in tenths, so that integers are enough: 2621440 bytes make 25 tenths, shown as
    // "2.5M".
    const int64_t tenths = (bytes * 10 + kMegabyte / 2) / kMegabyte;
    return std::to_string(tenths / 10) + "." + std::to_string(tenths % 10) + "M";
}

}  // namespace qm
