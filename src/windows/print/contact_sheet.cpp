/*
 * Prints pictures as a grid of cells of fixed size, each with a thumbnail, a file name and an
 * outline. PrintContactSheet asks for the printer, reduces the pictures to the selection if that
 * is wanted, and puts the page loop between StartDoc and either EndDoc or AbortDoc. The loop works
 * out from the printable area how many cells a page holds and spreads the rest of the length
 * between them. The chosen pictures are pointers into the caller's list, which must stay unchanged
 * until the end.
 */
#include "windows/print/contact_sheet.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/text/filled_text.h"
#include "platform/base/string_table.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/print/page_drawing.h"
#include "windows/print/print_texts.h"
#include "windows/print/printer_settings.h"

namespace qm {
namespace {

constexpr std::string_view kDocumentName = "Quillomere ContactSheet";

// Millimetres.
constexpr double kCellWidth = 40, kCellHeight = 44, kHeaderHeight = 10, kPageNumberWidth = 25;
constexpr double kPictureSide = 30, kPicturePlace = 5, kBorderPlace = 2;
constexpr double kLineWidth = 0.1;
const PageFont kHeaderFont = {.points = 10}, kCaptionFont = {.points = 8};
// DT_NOPREFIX keeps an ampersand in a file or folder name from being taken as the mark of an
// underlined letter.
constexpr unsigned kOneLine = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;

// How many cells of one size fit into a length, at least one, and what is left between them.
struct Cells {
    int count = 1;
    double gap = 0;
};
// The tiny addition keeps a quotient that rounding has put just below a whole number from losing a
// cell. A length of 205 with cells of 40 gives 5 cells and gaps of (205 - 200) / 4 = 1.25. A
// length shorter than one cell still gives one, which then reaches beyond it, and a single cell
// has no gap, which also avoids a division by zero.
Cells DivideLength(double length, double cell) {
    const int count = std::max(1, static_cast<int>(length / cell + 1e-6));
    return {count, count > 1 ? (length - count * cell) / (count - 1) : 0};
}

std::string PageNumberText(int page, int pages) {
    return FillText(LoadString(kPageText), {std::to_string(page), std::to_string(pages)});
}

void DrawHeader(PageCanvas& canvas, const DoubleRect& area, const std::string& text,
                const std::string& pageNumber) {
    const double width = area.width - kPageNumberWidth;
    canvas.DrawText({area.x + kBorderPlace, area.y, width - kBorderPlace, kHeaderHeight}, text,
                    kHeaderFont, 0, kOneLine | DT_PATH_ELLIPSIS);
    canvas.DrawText({area.x + width, area.y, kPageNumberWidth - kBorderPlace, kHeaderHeight},
                    pageNumber, kHeaderFont, 0, kOneLine | DT_RIGHT);
}

// The caller owns the bitmap and has to delete it. Null makes DrawCell write a text in its place;
// that covers a picture without a thumbnail as well as a bitmap that couldn't be created, because
// BitmapRows is then empty and CopyRows does nothing.
HBITMAP MakeUprightBitmap(const ContactPicture& picture) {
    if (!picture.thumbnail) return {};
    const PackedDib upright =
        OrientDib(*picture.thumbnail, GetDibRect(*picture.thumbnail), picture.orientation);
    if (!upright) return {};
    const HBITMAP bitmap = CreateBitmap(GetDibWidth(upright), GetDibHeight(upright));
    CopyRows(GetDibRows(upright), BitmapRows(bitmap));
    return bitmap;
}

void DrawCell(PageCanvas& canvas, double x, double y, const ContactPicture& picture) {
    const DoubleRect box{x + kPicturePlace, y + kPicturePlace, kPictureSide, kPictureSide};
    if (const HBITMAP bitmap = MakeUprightBitmap(picture)) {
        const SIZE size = GetBitmapSize(bitmap);
        const DoubleRect place = FitInto({0, 0, double(size.cx), double(size.cy)}, box);
        canvas.DrawBitmap(bitmap, place, place);
        DeleteObject(bitmap);
    } else {
        canvas.DrawText({x + kPicturePlace, y + 14, kPictureSide, 21}, LoadString(kNoThumbnailText),
                        kCaptionFont, RGB(255, 0, 0), DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
    }
    canvas.DrawText({x + 2.5, y + 35, 35, 6.5}, ExtractPathFileName(picture.path), kCaptionFont, 0,
                    kOneLine | DT_CENTER | DT_END_ELLIPSIS);
    canvas.DrawOutline({x + kBorderPlace, y + kBorderPlace, kCellWidth - 2 * kBorderPlace,
                        kCellHeight - 2 * kBorderPlace},
                       kLineWidth, 0);
}

// False when a page can't be begun, or the person has stopped it.
bool DrawContactSheetPages(Printer& printer, const std::vector<const ContactPicture*>& pictures,
                           const std::string& header) {
    constexpr double kLeastEdge = 5;  // at the left, on paper that is printed to its edge
    DoubleRect area = PaperOf(printer).printable;
    // This has to come before the width is worked out, which gives up the same amount: an x of 0
    // and a width of 210 become 5 and 205.
    if (area.x <= 0) area.x = kLeastEdge;
    // As much as the printer leaves white on the left and above stays free on the other sides, too.
    area.width = std::trunc(area.width - area.x);
    area.height = std::trunc(area.height - area.y);
    const Cells columns = DivideLength(area.width, kCellWidth);
    const Cells rows = DivideLength(area.height - kHeaderHeight, kCellHeight);
    const auto perPage = static_cast<size_t>(columns.count * rows.count);
    // Rounds up, so that a last page that is only partly filled counts too: 31 pictures at 30 a
    // page give (31 + 29) / 30 = 2.
    const int pages = static_cast<int>((pictures.size() + perPage - 1) / perPage);
    for (int page = 1; page <= pages; ++page) {
        if (!printer.StartPage()) return false;
        PageCanvas canvas(printer);
        DrawHeader(canvas, area, header, PageNumberText(page, pages));
        const size_t first = static_cast<size_t>(page - 1) * perPage;
        for (size_t i = first; i < std::min(first + perPage, pictures.size()); ++i) {
            // Cells fill a row from the left before the next one begins: with 5 columns, cell 7
            // stands in column 2 of row 1, both counted from 0.
            const auto cell = static_cast<int>(i - first);
            const int column = cell % columns.count, row = cell / columns.count;
            DrawCell(canvas, area.x + column * (kCellWidth + columns.gap),
                     area.y + kHeaderHeight + row * (kCellHeight + rows.gap), *pictures[i]);
        }
        // A stop during the last page counts as well, and the caller then aborts the whole
        // document.
        if (StepProgress(page, pages)) return false;
    }
    return true;
}

}  // namespace

bool PrintContactSheet(HWND owner, const std::vector<ContactPicture>& pictures, SheetKind kind) {
    if (pictures.empty()) return false;
    const auto selected = std::ranges::count(pictures, true, &ContactPicture::isSelected);
    Printer printer;
    // One selected picture only makes the choice available, while two or more also preset it. What
    // the dialog leaves in onlySelection decides below.
    PrintRange range{.hasSelection = selected > 0, .onlySelection = selected > 1};
    if (!ChoosePrinter(owner, printer, &range)) return false;

    std::vector<const ContactPicture*> chosen;
    for (const ContactPicture& picture : pictures) {
        if (!range.onlySelection || picture.isSelected) chosen.push_back(&picture);
    }
    const std::string header =
        kind == SheetKind::kOverview ? SplitPath(pictures.front().path).folder : std::string();
    if (!printer.StartDoc(kDocumentName, EnsureTempFolder().value_or(""))) {
        ShowPrintError(owner, printer);
        return false;
    }
    // Optional, so that the progress window can be closed before an error is shown. Whether the
    // person has stopped is asked before that.
    std::optional<ProgressAbove> progress(std::in_place, owner, kPrintingText);
    const bool isWhole = DrawContactSheetPages(printer, chosen, header);
    const bool isStopped = IsProgressAborted();
    progress.reset();
    if (!isWhole) printer.AbortDoc();
    // Whoever stopped the printing needs no message; only failures of the printer go on to
    // ShowPrintError.
    if (isStopped) return false;
    if (isWhole && printer.EndDoc()) return true;
    ShowPrintError(owner, printer);
    return false;
}

}  // namespace qm
