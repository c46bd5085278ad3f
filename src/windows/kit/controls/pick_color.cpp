/*
 * Lets a person choose a colour and shows it on a button. `PickColor` prefers the colour service
 * of the current host record and falls back to the system's dialog when there is no record or no
 * service. `ShowButtonColor` keeps one small bitmap for each colour and reuses it.
 */
#include "windows/kit/controls/pick_color.h"

#include <map>

#include "engine/session/acquire_record.h"
#include "engine/session/host_identity.h"
#include "platform/gdi.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {

std::optional<COLORREF> PickColor(HWND owner, COLORREF initial) {
    AcquireRecord* const record = CurrentHostRecord();
    if (!record || !record->colorServices) return ChooseColor(owner, initial);
    // The request works both ways: it carries the first colour in and the chosen one out. Any
    // answer but 0 counts as no choice.
    HostColorRequest request;  // asks for a choice, from RGB to RGB
    request.components[0] = GetRValue(initial);
    request.components[1] = GetGValue(initial);
    request.components[2] = GetBValue(initial);
    if (record->colorServices(record, &request) != 0) return std::nullopt;
    const auto level = [&](int i) { return static_cast<uint8_t>(request.components[i]); };
    return RGB(level(0), level(1), level(2));
}

void ShowButtonColor(HWND window, int item, COLORREF color) {
    constexpr int kWidth = 24, kHeight = 12;
    static std::map<COLORREF, HBITMAP> swatches;  // buttons don't own their pictures
    // A reference into the map, so the bitmap made below is stored at once and found at the next
    // call with this colour.
    HBITMAP& swatch = swatches[color];
    if (!swatch) {
        const RECT all{0, 0, UnitsToPixels(window, kWidth), UnitsToPixels(window, kHeight)};
        swatch = CreateBitmap(all.right, all.bottom);
        FillBitmapRect(swatch, all, SolidBrush(color));
    }
    SetButtonImageIfChanged(window, item, swatch);
}

}  // namespace qm
