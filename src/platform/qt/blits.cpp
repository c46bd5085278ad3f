// Copies between bitmaps, windows and packed pixels.
#include <algorithm>

#include "platform/qt/device_context.h"

namespace qm {
namespace {

// The top byte of a pixel word is its alpha. Raster operations and packed bitmaps leave any value
// there, so each path that writes words itself sets it to full.
constexpr uint32_t kOpaque = 0xFF000000;

// Works on whole words, alpha included: ~0xFFFFFFFF gives 0, and only the kOpaque that Put adds
// turns this into opaque black. An operation without a case copies the source.
uint32_t Combine(uint32_t operation, uint32_t source, uint32_t target) {
    switch (operation) {
        case SRCPAINT:
            return source | target;
        case SRCAND:
            return source & target;
        case NOTSRCCOPY:
            return ~source;
        default:
            return source;
    }
}

// `image` holds the source pixels of exactly the target's size.
void Put(Canvas& canvas, const QRect& target, const QImage& image, uint32_t operation) {
    // Only a plain copy may blend. The other operations need the raw words of both sides, which
    // the painter wouldn't give them.
    if (operation == SRCCOPY && image.hasAlphaChannel()) {
        canvas.Touch(target);
        canvas.Painter().drawImage(target.topLeft(), image);
        return;
    }
    const auto* words = reinterpret_cast<const uint32_t*>(image.constBits());
    // Counted in pixels, since `words` is indexed by pixel. It comes from the stride, as a row may
    // be longer than its visible width.
    const qsizetype step = image.bytesPerLine() / 4;
    const QPoint corner = target.topLeft();
    if (operation == SRCCOPY) {
        // ForPixels hands over target coordinates, so the corner is taken off to find the place in
        // `image`, which starts at 0, 0.
        canvas.ForPixels(target, [&](uint32_t* pixel, int x, int y) {
            *pixel = words[(y - corner.y()) * step + x - corner.x()] | kOpaque;
        });
        return;
    }
    canvas.ForPixels(target, [&](uint32_t* pixel, int x, int y) {
        const uint32_t source = words[(y - corner.y()) * step + x - corner.x()];
        *pixel = Combine(operation, source, *pixel) | kOpaque;
    });
}

// A null image stands for a header that can't be read. Rows stay in their stored order, so whoever
// reads them must heed isBottomUp.
struct PackedImage {
    QImage image;  // shares the caller's memory
    bool isBottomUp = false;
};

PackedImage ReadPacked(const BITMAPINFOHEADER* header, const void* rows) {
    // INT32_MIN is refused because std::abs can't represent its positive value. The height's sign
    // only tells the order of the rows.
    if (!header || !rows || header->biWidth <= 0 || header->biHeight == 0 ||
        header->biHeight == INT32_MIN || header->biCompression != 0) {
        return {};
    }
    const int width = header->biWidth;
    const int height = std::abs(header->biHeight);
    // Rows are padded to whole 32-bit words: 5 pixels of 24 bits are 120 bits, so (120 + 31) / 32
    // = 4 words or 16 bytes. The width is widened first, lest the product overflow an int.
    const qsizetype rowBytes = (qsizetype(width) * header->biBitCount + 31) / 32 * 4;
    const auto make = [&](QImage::Format format) {
        return QImage(static_cast<const uchar*>(rows), width, height, rowBytes, format);
    };
    PackedImage result{{}, header->biHeight > 0};
    switch (header->biBitCount) {
        case 24:
            result.image = make(QImage::Format_BGR888);
            return result;
        case 32:
            result.image = make(QImage::Format_RGB32);
            return result;
        case 1:
        case 8:
            break;
        default:
            return {};
    }
    result.image = make(header->biBitCount == 1 ? QImage::Format_Mono : QImage::Format_Indexed8);
    // The table gets an entry for every index a pixel can hold, however few the header brings. The
    // cap on `count` also keeps a large biClrUsed from reading further than that.
    const uint32_t full = header->biBitCount == 1 ? 2 : 256;
    const uint32_t count = std::min(header->biClrUsed, full);
    QList<QRgb> colors;
    // The colours follow the header directly, so its own biSize says where they start.
    const auto* table = reinterpret_cast<const uint32_t*>(reinterpret_cast<const uint8_t*>(header) +
                                                          header->biSize);
    for (uint32_t i = 0; i < full; ++i) {
        // Without colours in the header the indexes become a grey ramp: 0 and 255 for 1 bit, the
        // index itself for 8 bits. Multiplying by 0x010101 repeats the grey in red, green and
        // blue. With a shorter table, indexes past its end become black.
        const uint32_t grey = i * 255 / (full - 1);
        colors.append((count ? (i < count ? table[i] : 0) : grey * 0x010101) | kOpaque);
    }
    result.image.setColorTable(colors);
    return result;
}

// The asked part, the top row first, as 32-bit pixels.
QImage PartOf(const PackedImage& packed, QRect part) {
    // `part` counts from the visible top, the stored rows from the bottom. In an image of 100
    // rows, a part at 10 with 20 rows is stored at 100 - 10 - 20 = 70. The mirroring below then
    // brings stored row 89, the visible row 10, to the top.
    if (packed.isBottomUp) part.moveTop(packed.image.height() - part.top() - part.height());
    QImage image = packed.image.copy(part);
    if (packed.isBottomUp) image.mirror(false, true);
    return image.convertToFormat(QImage::Format_RGB32);
}

// Equal sizes skip the scaling, so such pixels arrive unchanged in either mode. Only HALFTONE
// smooths; any other mode takes the nearest pixels.
QImage Resized(const QImage& image, QSize size, int mode) {
    if (image.size() == size) return image;
    return image.scaled(size, Qt::IgnoreAspectRatio,
                        mode == HALFTONE ? Qt::SmoothTransformation : Qt::FastTransformation);
}

}  // namespace

bool BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            uint32_t operation) {
    if (width <= 0 || height <= 0) return false;
    QImage part;
    {
        // This canvas ends with the block, before the target's is opened. As `part` is a copy,
        // both contexts may be the same and the areas may overlap.
        Canvas from(source);
        if (!from) return false;
        const QRect rect = QRect(sourceX, sourceY, width, height);
        const QRect inside = rect & from.Image().rect();
        // What the source doesn't have isn't copied.
        x += inside.left() - rect.left();
        // The target moves by as much as was cut off: with sourceX -5 and width 20, columns 0 to
        // 14 are copied and x grows by 5.
        y += inside.top() - rect.top();
        // Must come before the copy, since QImage::copy takes the whole image for a null
        // rectangle. Having nothing to copy counts as success.
        if (inside.isEmpty()) return true;
        part = from.Image().copy(inside);
    }
    Canvas canvas(target);
    if (!canvas) return false;
    Put(canvas, {QPoint(x, y), part.size()}, part, operation);
    return true;
}

bool StretchBlt(HDC target, const RECT& to, HDC source, const RECT& from, uint32_t operation) {
    QImage part;
    {
        Canvas canvas(source);
        if (!canvas) return false;
        // Not clipped as in BitBlt: QImage::copy fills what lies outside the source with zero
        // pixels, so the proportions between both rectangles stay.
        part = canvas.Image().copy(ToQRect(from));
    }
    Canvas canvas(target);
    const QRect place = ToQRect(to);
    if (!canvas || part.isNull() || place.isEmpty()) return false;
    // The stretch mode is that of the target's context, not the source's.
    Put(canvas, place, Resized(part, place.size(), canvas.State().stretch), operation);
    return true;
}

bool AlphaBlend(HDC target, const RECT& to, HBITMAP source, int alpha) {
    Canvas canvas(target);
    const QImage* image = ImageOf(source);
    if (!canvas || !image) return false;
    // A view of the same memory that makes the painter read the alpha byte, with colours already
    // multiplied by it. It copies nothing, so the bitmap has to outlive the drawing.
    const QImage words(image->constBits(), image->width(), image->height(), image->bytesPerLine(),
                       QImage::Format_ARGB32_Premultiplied);
    canvas.Touch(ToQRect(to));
    QPainter& painter = canvas.Painter();
    // This factor applies on top of each pixel's own alpha: 255 leaves it as it is, 0 draws
    // nothing.
    painter.setOpacity(alpha / 255.0);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(ToQRect(to), words);
    return true;
}

namespace {

// Copies pixels of 3 or 4 bytes without an image in between: every update of the preview does this.
void PutPacked(Canvas& canvas, QPoint corner, const QImage& image, QRect part, bool isBottomUp) {
    const int height = image.height();
    const int pixelBytes = image.depth() / 8;
    const uint8_t* const bits = image.constBits();
    const qsizetype step = image.bytesPerLine();
    canvas.ForPixels({corner, part.size()}, [&](uint32_t* pixel, int x, int y) {
        // The row counted from the visible top. In a bottom-up image of 100 rows, row 10 is read
        // from stored row 99 - 10 = 89.
        const int row = part.top() + y - corner.y();
        const uint8_t* from = bits + step * (isBottomUp ? height - 1 - row : row) +
                              pixelBytes * (part.left() + x - corner.x());
        *pixel = kOpaque | static_cast<uint32_t>(from[2]) << 16 |
                 static_cast<uint32_t>(from[1]) << 8 | from[0];
    });
}

}  // namespace

// Returns the number of rows drawn after clipping, 0 if there were none or the header can't be
// read.
int SetDIBitsToDevice(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY,
                      const BITMAPINFOHEADER* header, const void* rows) {
    const PackedImage packed = ReadPacked(header, rows);
    Canvas canvas(dc);
    if (packed.image.isNull() || !canvas) return 0;
    const QRect part = QRect(sourceX, sourceY, width, height) & packed.image.rect();
    if (part.isEmpty()) return 0;
    // Moves the target along with a part that was clipped at its left or top.
    const QPoint corner(x + part.left() - sourceX, y + part.top() - sourceY);
    if (packed.image.depth() >= 24) {
        PutPacked(canvas, corner, packed.image, part, packed.isBottomUp);
    } else {
        // Pixels of 1 or 8 bits are indexes and need the colour table, which PartOf resolves by
        // converting to 32 bits.
        Put(canvas, {corner, part.size()}, PartOf(packed, part), SRCCOPY);
    }
    return part.height();
}

int StretchDIBits(HDC dc, const RECT& target, const RECT& source, const BITMAPINFOHEADER* header,
                  const void* rows) {
    const PackedImage packed = ReadPacked(header, rows);
    Canvas canvas(dc);
    const QRect part = ToQRect(source) & packed.image.rect();
    const QRect place = ToQRect(target);
    if (packed.image.isNull() || !canvas || part.isEmpty() || place.isEmpty()) return 0;
    Put(canvas, place, Resized(PartOf(packed, part), place.size(), canvas.State().stretch),
        SRCCOPY);
    return part.height();
}

// Neither scales nor converts to other depths: the header must match the bitmap's size and ask for
// 24 or 32 bits. `rows` is checked before the first write, so a failure leaves it untouched.
bool GetDIBits(HBITMAP bitmap, const BITMAPINFOHEADER& header, std::span<uint8_t> rows) {
    const QImage* image = ImageOf(bitmap);
    const int height = std::abs(header.biHeight);
    if (!image || header.biWidth != image->width() || height != image->height() ||
        (header.biBitCount != 24 && header.biBitCount != 32)) {
        return false;
    }
    const size_t rowBytes = (static_cast<size_t>(header.biWidth) * header.biBitCount + 31) / 32 * 4;
    if (rows.size() < rowBytes * static_cast<size_t>(height)) return false;
    for (int y = 0; y < height; ++y) {
        const int line = header.biHeight > 0 ? height - 1 - y : y;
        // Starting each line from rowBytes skips the padding, whose bytes keep what they held.
        uint8_t* out = rows.data() + rowBytes * static_cast<size_t>(line);
        const auto* words = reinterpret_cast<const uint32_t*>(image->constScanLine(y));
        for (int x = 0; x < header.biWidth; ++x) {
            *out++ = static_cast<uint8_t>(words[x]);
            *out++ = static_cast<uint8_t>(words[x] >> 8);
            *out++ = static_cast<uint8_t>(words[x] >> 16);
            if (header.biBitCount == 32) *out++ = 0;
        }
    }
    return true;
}

}  // namespace qm
