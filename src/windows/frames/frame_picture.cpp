#include "windows/frames/frame_picture.h"

#include <algorithm>

#include "engine/image/progress.h"
#include "engine/image/turned_rows.h"
#include "engine/session/frame_output.h"

namespace qm {
namespace {

constexpr int kProcessing = 16028;  // text
constexpr int32_t kRowsAtOnce = 64;

// Grey and line art in all three colours.
uint32_t ReadPixel(const RowBlock& rows, PixelKind kind, int32_t x, int32_t y) {
    const Rows<const uint8_t> samples = rows.As<uint8_t>();
    if (kind == PixelKind::LineArt)
        return samples.At(x / 8, y) >> (7 - x % 8) & 1 ? 0xFF000000 : 0xFFFFFFFF;
    const auto plane = [&](int index) -> uint32_t {
        return samples.At(x, y, kind == PixelKind::Rgb ? index : 0);
    };
    return 0xFF000000 | plane(0) << 16 | plane(1) << 8 | plane(2);
}

}  // namespace

HBITMAP RenderFramePicture(const FrameSettings& frame) {
    const ProgressScope progress(kProcessing);
    FrameOutput output(frame);
    const FinalImageFormat& form = output.Image().Format();
    if (form.bits == 16 || form.kind == PixelKind::Lab || form.kind == PixelKind::Cmyk ||
        !output.Start().empty()) {
        return {};
    }
    TurnedRows image(output.Image(), output.Turn());
    const int32_t width = image.Format().width, height = image.Format().height;
    const HBITMAP picture = CreateBitmap(width, height);
    if (!picture) return {};
    const BitmapPixels pixels = GetBitmapPixels(picture);
    RowBlock rows;
    for (int32_t y = 0; y < height; y += rows.Count()) {
        const std::string problem = image.Read(std::min(kRowsAtOnce, height - y), rows);
        if (!problem.empty() || rows.Count() == 0) {
            DeleteObject(picture);
            return {};
        }
        for (int32_t row = 0; row < rows.Count(); ++row) {
            for (int32_t x = 0; x < width; ++x) {
                pixels.rows[ptrdiff_t{y + row} * pixels.rowStep + x] =
                    ReadPixel(rows, form.kind, x, row);
            }
        }
    }
    return picture;
}

}  // namespace qm
