/*
 * Orientations exist in two forms: the choice, with mirrors that follow a number of quarter turns,
 * and the reduced form, with mirrors that come before at most one clockwise quarter turn.
 * `ReduceOrientation` leads from the first to the second, which the functions for rectangles and
 * points carry out or undo within given bounds. The preview's choice is one global value that the
 * setters change and that is loaded from and saved to the session file.
 */
#include "pipeline/orientation.h"

#include <utility>

#include "base/four_char_code.h"
#include "frames/frame_settings.h"
#include "settings/session_stores.h"

namespace qm {
namespace {

OrientationChoice gPreviewOrientation;

constexpr FourCharCode kOrientationType = MakeFourCharCode("PvOt");
constexpr int32_t kOrientationId = 128;

// The record is stored byte for byte, so the order and sizes of its fields are a file format: 4 +
// 1 + 1 + 2 bytes.
struct StoredOrientation {
    int32_t isValid = 1;
    uint8_t mirrorH = 0;
    uint8_t mirrorV = 0;
    int16_t rotation = 0;
};
static_assert(sizeof(StoredOrientation) == 8);

// In bounds from 0 to 100, a rectangle from 10 to 30 goes to 70 to 90. Doing it twice restores it.
void MirrorX(RECT& rect, const RECT& bounds) {
    const int32_t width = rect.right - rect.left;
    rect.left = bounds.left + bounds.right - rect.right;
    rect.right = rect.left + width;
}

void MirrorY(RECT& rect, const RECT& bounds) {
    const int32_t height = rect.bottom - rect.top;
    rect.top = bounds.top + bounds.bottom - rect.bottom;
    rect.bottom = rect.top + height;
}

}  // namespace

// A half turn equals both mirrors, so it flips each of them, and a mirror that is already set
// cancels out. `mirrorH` with three turns becomes `mirrorX` and one turn: the axes swap, then the
// half turn clears `mirrorY` and sets `mirrorX`.
Orientation ReduceOrientation(const OrientationChoice& choice) {
    // Mirrors that follow an odd number of quarter turns act on the other axis of the source.
    const bool swap = choice.rotation & 1;
    const bool halfTurn = choice.rotation & 2;
    return {(swap ? choice.mirrorV : choice.mirrorH) != halfTurn,
            (swap ? choice.mirrorH : choice.mirrorV) != halfTurn, swap};
}

Orientation GetFrameOrientation(const FrameSettings& frame) {
    return ReduceOrientation(GetFrameOrientationChoice(frame));
}

OrientationChoice GetFrameOrientationChoice(const FrameSettings& frame) {
    return {frame.mirrorH != 0, frame.mirrorV != 0, frame.rotation};
}

void SetFrameOrientation(FrameSettings& frame, const OrientationChoice& choice) {
    frame.mirrorH = choice.mirrorH;
    frame.mirrorV = choice.mirrorV;
    frame.rotation = static_cast<int16_t>(choice.rotation);
}

// Mirrors alone undo themselves. A plain quarter turn gives both mirrors and a turn, which makes
// three quarter turns.
Orientation InverseOrientation(Orientation orientation) {
    if (!orientation.swapAxes) return orientation;
    // A turn back is a turn on and a half turn, and mirrors before a turn act on the other axis.
    return {!orientation.mirrorY, !orientation.mirrorX, true};
}

void SetPreviewOrientation(const OrientationChoice& choice) { gPreviewOrientation = choice; }

const OrientationChoice& GetPreviewOrientation() { return gPreviewOrientation; }

bool TogglePreviewMirrorH() { return gPreviewOrientation.mirrorH = !gPreviewOrientation.mirrorH; }

bool TogglePreviewMirrorV() { return gPreviewOrientation.mirrorV = !gPreviewOrientation.mirrorV; }

int AdvancePreviewRotation() {
    // The mask brings 3 back to 0.
    return gPreviewOrientation.rotation = (gPreviewOrientation.rotation + 1) & 3;
}

// The choice is reset first, so a missing or invalid record leaves the preview unturned and
// unmirrored.
bool LoadPreviewOrientation() {
    gPreviewOrientation = {};
    StoredOrientation stored;
    const std::optional<int32_t> id = GetResourceIdByIndex(gSessionFile, kOrientationType, 1);
    if (!id || !ReadResourceRecord(gSessionFile, kOrientationType, *id, stored)) return false;
    if (stored.isValid != 1 || stored.rotation < 0 || stored.rotation > 3) return false;
    gPreviewOrientation = {stored.mirrorH != 0, stored.mirrorV != 0, stored.rotation};
    return true;
}

bool SavePreviewOrientation() {
    const StoredOrientation stored{1, gPreviewOrientation.mirrorH, gPreviewOrientation.mirrorV,
                                   int16_t(gPreviewOrientation.rotation)};
    StoreBatch batch(gSessionFile);
    RemoveResourceRange(gSessionFile, kOrientationType, 0, 0);
    // The batch is committed only after the new record has been added.
    return AddResource(gSessionFile, kOrientationType, kOrientationId, RecordBytes(stored),
                       "pPreviewOrientation") &&
           batch.Commit();
}

Orientation CurrentOrientation() { return ReduceOrientation(gPreviewOrientation); }

// The top left corner stays. The width is kept aside because `right` is overwritten before
// `bottom` is computed.
void SwapRectSize(RECT& rect) {
    const int32_t width = rect.right - rect.left;
    rect.right = rect.left + rect.bottom - rect.top;
    rect.bottom = rect.top + width;
}

void TransposeRect(RECT& rect) {
    std::swap(rect.left, rect.top);
    std::swap(rect.right, rect.bottom);
}

// Moves the top left corner to the old top right, bottom right or bottom left for 1, 2 or 3 turns,
// and swaps the sides for odd ones. With one turn, {0, 0, 100, 50} becomes {100, 0, 150, 100}. The
// sides are measured before the swap, as the shifts need the old ones.
void PlaceRectForQuarterTurns(RECT& rect, int turns) {
    const int32_t width = rect.right - rect.left;
    const int32_t height = rect.bottom - rect.top;
    if (turns & 1) SwapRectSize(rect);
    const int32_t right = turns == 1 || turns == 2 ? width : 0;
    const int32_t down = turns == 2 || turns == 3 ? height : 0;
    rect = {rect.left + right, rect.top + down, rect.right + right, rect.bottom + down};
}

// `bounds` are those before the turn; the result lies in bounds with the same top left corner and
// swapped sides. In {0, 0, 100, 50} a turn takes {10, 5, 30, 15} to {35, 10, 45, 30}.
void MirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation) {
    if (orientation.mirrorX) MirrorX(rect, bounds);
    if (orientation.mirrorY) MirrorY(rect, bounds);
    if (orientation.swapAxes) {
        const RECT old = rect;
        rect.left = bounds.left + bounds.bottom - old.bottom;
        rect.top = bounds.top + old.left - bounds.left;
        rect.right = rect.left + old.bottom - old.top;
        rect.bottom = rect.top + old.right - old.left;
    }
}

// Takes the same unturned `bounds` as `MirrorRectInBounds` and undoes its steps in reverse order.
// The turned bounds are as wide as `bounds` are high, so {35, 10, 45, 30} finds its way back with
// a right edge of 50.
void UnmirrorRectInBounds(RECT& rect, const RECT& bounds, Orientation orientation) {
    if (orientation.swapAxes) {
        const RECT old = rect;
        const int32_t turnedRight = bounds.left + bounds.bottom - bounds.top;
        rect.left = bounds.left + old.top - bounds.top;
        rect.top = bounds.top + turnedRight - old.right;
        rect.right = rect.left + old.bottom - old.top;
        rect.bottom = rect.top + old.right - old.left;
    }
    if (orientation.mirrorY) MirrorY(rect, bounds);
    if (orientation.mirrorX) MirrorX(rect, bounds);
}

void MirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation) {
    // A point stands for a whole pixel. Mirrored in a width of 100, pixel 0 becomes 99; a bare
    // coordinate would land on 100, outside the bounds.
    RECT pixel{point.x, point.y, point.x + 1, point.y + 1};
    MirrorRectInBounds(pixel, bounds, orientation);
    point = {pixel.left, pixel.top};
}

void UnmirrorPointInBounds(POINT& point, const RECT& bounds, Orientation orientation) {
    RECT pixel{point.x, point.y, point.x + 1, point.y + 1};
    UnmirrorRectInBounds(pixel, bounds, orientation);
    point = {pixel.left, pixel.top};
}

}  // namespace qm
