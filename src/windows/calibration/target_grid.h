// The grid of a colour target on the preview: it shows where the patches are expected, and follows
// the mouse at its corners or as a whole.
#pragma once

#include "engine/calibration/it8_target.h"
#include "platform/window.h"
#include "windows/kit/dialogs/tool_dialog.h"

namespace qm {

class TargetGrid {
 public:
    // In inches on the unturned image.
    explicit TargetGrid(const DoubleQuad& quad) : m_quad(quad) {}

    const DoubleQuad& Quad() const { return m_quad; }
    void SetQuad(const DoubleQuad& quad) { m_quad = quad; }
    TargetLayout layout;

    void Draw(HDC dc) const;
    // True when the grid took the message; it may have moved.
    bool OnMouse(const MouseInput& mouse);
    int Cursor(POINT point) const;

 private:
    void BeginDrag(POINT point);
    void DragTo(POINT point);

    DoubleQuad m_quad;
    enum class Drag { kNone, kCorner, kAll } m_drag = Drag::kNone;
    size_t m_corner = 0;
    POINT m_last{};
};

}  // namespace qm
