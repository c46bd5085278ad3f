/*
 * Places small pictures on the preview and draws them upright. Places are kept as fractions of the
 * shown area and turned into pixels only when a rectangle is asked for, so they fit a preview of
 * another size. Places from a tone curve also depend on the visible part of the image and must be
 * set again when that changes.
 */
#include "windows/frames/preview_markers.h"

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_source.h"
#include "engine/tone/fixed_pipettes.h"
#include "engine/tone/tone_curve.h"
#include "platform/resources.h"

namespace qm {
namespace {

const PreviewGeometry& Preview() { return gFrameSource.preview; }

}  // namespace

PreviewMarkerSet::PreviewMarkerSet(std::span<const int> bitmapIds) {
    for (int id : bitmapIds) m_markers.push_back({.bitmapId = id});
}

void PreviewMarkerSet::SetFromToneCurve(const ToneCurve& curve) {
    // `Compact` changes the curve, so it works on a copy. Marker number i then stands for point
    // number i, and markers without a usable point are hidden.
    ToneCurve compact = curve;
    compact.Compact();
    const DoubleRect visible = Preview().VisiblePart();
    for (int i = 0; i < static_cast<int>(m_markers.size()); ++i) {
        Marker& marker = m_markers[i];
        marker.isVisible = i < compact.Count() && compact.Point(i).IsUsed();
        // Written as "not greater" so that an undefined size is caught too. The marker then keeps
        // its last place instead of being divided by zero.
        if (!marker.isVisible || !(visible.width > 0) || !(visible.height > 0)) continue;
        const ToneCurvePoint& point = compact.Point(i);
        // From a fraction of the whole image to one of the visible part: 0.5 of 1000 pixels, seen
        // through a part from 250 that is 500 wide, is again 0.5.
        marker.x = (Preview().imageWidth * point.x - visible.x) / visible.width;
        marker.y = (Preview().imageHeight * point.y - visible.y) / visible.height;
    }
}

bool PreviewMarkerSet::SetFromPixels(std::span<const Place> places) {
    const double width = GetRectWidth(Preview().area);
    const double height = GetRectHeight(Preview().area);
    // Tested before anything is written, so a refusal leaves the markers as they were.
    if (places.size() > m_markers.size() || width <= 0 || height <= 0) return false;
    for (size_t i = 0; i < places.size(); ++i) {
        const Place& place = places[i];
        // The whole marker is replaced, so its picture has to be carried over. Markers beyond the
        // given places keep their state.
        m_markers[i] = {m_markers[i].bitmapId, place.isVisible, place.point.x / width,
                        place.point.y / height};
    }
    return true;
}

RECT PreviewMarkerSet::GetMarkerRect(int index) const {
    const Marker& marker = m_markers.at(index);
    const SIZE size = GetBitmapSize(LoadBitmap(marker.bitmapId));
    if (size.cx <= 0 || size.cy <= 0) return {};
    const RECT& area = Preview().area;
    const auto left = static_cast<int32_t>(GetRectWidth(area) * marker.x - size.cx / 2);
    const auto top = static_cast<int32_t>(GetRectHeight(area) * marker.y - size.cy / 2);
    RECT rect{left, top, left + size.cx, top + size.cy};
    // The place is mirrored or turned, but the picture isn't. Only the centre of the result
    // counts: `upright` has the original width and height and is laid around it.
    MirrorRectInBounds(rect, area, Preview().orientation);
    RECT upright{0, 0, size.cx, size.cy};
    CenterRectOn(upright, rect);
    return upright;
}

int PreviewMarkerSet::GetMarkerHalfWidth() const {
    const SIZE size = m_markers.empty() ? SIZE{} : GetBitmapSize(LoadBitmap(m_markers[0].bitmapId));
    return size.cx > 0 ? size.cx / 2 : 1;
}

void PreviewMarkerSet::Draw(HDC dc) const {
    for (int i = 0; i < static_cast<int>(m_markers.size()); ++i) {
        const Marker& marker = m_markers[i];
        if (marker.isVisible) AlphaBlend(dc, GetMarkerRect(i), LoadBitmap(marker.bitmapId));
    }
}

PreviewMarkerSet MakeGreyBalanceMarkers() {
    constexpr int kBitmaps[]{461, 462, 463, 464};
    return PreviewMarkerSet(kBitmaps);
}

PreviewMarkerSet MakePipetteMarkers() {
    constexpr int kBitmaps[]{424, 425, 426, 427};
    PreviewMarkerSet markers(kBitmaps);
    std::vector<PreviewMarkerSet::Place> places;
    for (const FixedPipettePoint& pipette : gFixedPipettes) {
        places.push_back({pipette.isActive, FindOnPreview(pipette, Preview())});
    }
    // Takes the pipettes as they are now; after one has moved, the set must be made again. With
    // more pipettes than pictures nothing would be set and the markers would stay hidden.
    markers.SetFromPixels(places);
    return markers;
}

}  // namespace qm
