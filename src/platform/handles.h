// The handles of the window layer: windows, device contexts, drawing objects, menus. A handle is a
// slot number with a generation, never a pointer, so that a call on something that is gone does
// nothing and answers 0. All headers of the window part include this file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace qm {

template <class Kind>
class Handle {
 public:
    constexpr Handle() = default;
    constexpr Handle(std::nullptr_t) {}

    // Handles travel in message parameters as plain numbers.
    static constexpr Handle FromParam(intptr_t param) {
        Handle handle;
        handle.m_value = param;
        return handle;
    }
    constexpr intptr_t Param() const { return m_value; }

    constexpr explicit operator bool() const { return m_value != 0; }
    constexpr bool operator==(const Handle&) const = default;
    constexpr auto operator<=>(const Handle&) const = default;

 private:
    intptr_t m_value = 0;
};

using HWND = Handle<struct WindowKind>;
using HDC = Handle<struct DeviceContextKind>;
using HPEN = Handle<struct PenKind>;
using HBRUSH = Handle<struct BrushKind>;
using HFONT = Handle<struct FontKind>;
using HBITMAP = Handle<struct BitmapKind>;
using HCURSOR = Handle<struct CursorKind>;
using HMENU = Handle<struct MenuKind>;
using HACCEL = Handle<struct AcceleratorKind>;
using HHOOK = Handle<struct HookKind>;
using HMONITOR = Handle<struct MonitorKind>;

}  // namespace qm

template <class Kind>
struct std::hash<qm::Handle<Kind>> {
    size_t operator()(qm::Handle<Kind> handle) const {
        return std::hash<intptr_t>()(handle.Param());
    }
};
