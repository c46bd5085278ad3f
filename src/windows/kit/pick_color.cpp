#include "windows/kit/pick_color.h"

#include "engine/session/acquire_record.h"
#include "engine/session/host_identity.h"
#include "platform/services.h"

namespace qm {

std::optional<COLORREF> PickColor(HWND owner, COLORREF initial) {
    AcquireRecord* const record = CurrentHostRecord();
    if (!record || !record->colorServices) return ChooseColor(owner, initial);
    HostColorRequest request;  // asks for a choice, from RGB to RGB
    request.components[0] = GetRValue(initial);
    request.components[1] = GetGValue(initial);
    request.components[2] = GetBValue(initial);
    if (record->colorServices(record, &request) != 0) return std::nullopt;
    const auto level = [&](int i) { return static_cast<uint8_t>(request.components[i]); };
    return RGB(level(0), level(1), level(2));
}

}  // namespace qm
