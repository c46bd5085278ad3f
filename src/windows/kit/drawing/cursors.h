// The program's own cursors, by the numbers of their pictures in resources/cursors. The desktop's
// are called IDC_... `SetCursorShape` (window_places.h) takes both.
#pragma once

namespace qm {

inline constexpr int kHandCursor = 117;  // moves the picture below it
inline constexpr int kMoveCursor = 227;  // four arrows
inline constexpr int kResizeCursor = 124, kResizeHeightCursor = 125, kResizeWidthCursor = 126;
inline constexpr int kOutwardsCursor = 261, kInwardsCursor = 262;  // four arrows, around a point
inline constexpr int kTargetCursor = 226;
inline constexpr int kNewFrameCursor = 127;
inline constexpr int kPipetteCursor = 435;
inline constexpr int kZoomInCursor = 450, kZoomOutCursor = 451, kNoZoomCursor = 452;

// Of selection masks.
inline constexpr int kClosePolygonCursor = 439, kMoveMaskCursor = 440;

}  // namespace qm
