#include "engine/session/clone_session.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/outside_pictures.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

constexpr double kUsualBrush = 0.2;  // inches

// The smaller side of what the preview shows.
double ShownExtent() {
    const DoubleRect shown = gFrameSource.preview.VisiblePart();
    return std::min(shown.width, shown.height);
}

FrameSettings PlainFrame() {
    FrameSettings frame = CurrentFrame();
    ForgetCloning(frame);
    return frame;
}

}  // namespace

CloneSession::CloneSession() {
    size = {kUsualBrush, kUsualBrush};
    if (std::optional<Cloning> cloning = LoadCloning(CurrentFrame())) {
        m_cloning = std::move(*cloning);
        brush = m_cloning.lastBrush;
        size = {m_cloning.lastWidth, m_cloning.lastHeight};
    }
    for (double* side : {&size.width, &size.height}) {
        if (!std::isfinite(*side)) *side = kUsualBrush;
        *side = std::clamp(*side, SmallestBrush(), LargestBrush());
    }
    ReadPreview();
}

double CloneSession::SmallestBrush() { return ShownExtent() / 100; }

double CloneSession::LargestBrush() {
    return std::min(ShownExtent() / 3, double(kLargestCloneBrush) / kCloneUnitsPerInch);
}

SIZE CloneSession::ShownBrush() const {
    const PreviewGeometry& preview = gFrameSource.preview;
    const DoubleRect shown = preview.VisiblePart();
    double perInchX = preview.area.right / shown.width;
    double perInchY = preview.area.bottom / shown.height;
    if (preview.orientation.swapAxes) std::swap(perInchX, perInchY);
    return {std::max(1, static_cast<int32_t>(std::lround(size.width * perInchX))),
            std::max(1, static_cast<int32_t>(std::lround(size.height * perInchY)))};
}

// --- The picture ------------------------------------------------------------------------------

void CloneSession::ReadPreview() {
    const PreviewPicture& picture = CurrentPreviewPicture();
    m_previewVersion = GetPreviewVersion();
    m_geometry = gFrameSource.preview;
    m_previewSize = {picture.Width(), picture.Height()};
    m_previewArea = picture.area;
    m_pieces.clear();
    m_place = PlaceCloning(CurrentFrame().frameRect, picture.area, m_previewSize);
    Piece piece;
    if (!HasPreview() || !RenderFramePixels(PlainFrame(), piece.area, piece.plain)) return;
    // Where the frame ends inside the preview, it ends with the pixels that there are.
    RECT& frame = m_place.frame;
    if (piece.area.left > 0) frame.left = piece.area.left;
    if (piece.area.top > 0) frame.top = piece.area.top;
    if (piece.area.right < m_previewSize.cx) frame.right = piece.area.right;
    if (piece.area.bottom < m_previewSize.cy) frame.bottom = piece.area.bottom;
    m_pieces.push_back(std::move(piece));
    for (const RECT& area : FindOutsideSources(m_place, m_cloning.strokes, m_pieces.front().area)) {
        AddOutside(area);
    }
    ReapplyStrokes();
}

void CloneSession::FollowPreview() {
    if (m_previewVersion == GetPreviewVersion()) return;
    EndStroke();
    // The source stays on the picture, also when that part isn't seen any more.
    const PreviewGeometry& preview = gFrameSource.preview;
    if (preview != m_geometry) {
        const auto follow = [&](POINT point) {
            return ImagePointToPreview(preview, PreviewPointToImage(m_geometry, point));
        };
        if (m_source) m_source = follow(*m_source);
        if (m_way) {
            const POINT start = follow({0, 0});
            const POINT end = follow(*m_way);
            m_way = POINT{end.x - start.x, end.y - start.y};
        }
    }
    ReadPreview();
}

void CloneSession::AddOutside(const RECT& area) {
    const double inchesX = m_previewArea.width / m_previewSize.cx;
    const double inchesY = m_previewArea.height / m_previewSize.cy;
    const auto picture = FindOutsidePicture(
        {m_previewArea.x + area.left * inchesX, m_previewArea.y + area.top * inchesY,
         GetRectWidth(area) * inchesX, GetRectHeight(area) * inchesY},
        {GetRectWidth(area), GetRectHeight(area)});
    if (!picture) return;
    Piece piece{area, {}, {}};
    const PreviewFrame frame(*picture, PlainFrame());
    if (frame.Render({0, 0, picture->Width(), picture->Height()}, piece.plain)) {
        m_pieces.push_back(std::move(piece));
    }
}

std::vector<ClonePiece<uint8_t>> CloneSession::Pieces() {
    std::vector<ClonePiece<uint8_t>> pieces;
    for (Piece& piece : m_pieces) {
        pieces.push_back({piece.painted.As<uint8_t>(), {piece.area.left, piece.area.top}});
    }
    return pieces;
}

void CloneSession::ReapplyStrokes() {
    for (Piece& piece : m_pieces) piece.painted = piece.plain;
    if (m_pieces.empty()) return;
    PaintStrokes<uint8_t>(Pieces(), m_place, m_cloning.strokes);
    PaintStrokes<uint8_t>(Pieces(), m_place, {&m_stroke, 1});
    Show(m_pieces.front().area);
}

void CloneSession::Show(const RECT& changed) const {
    const Piece& shown = m_pieces.front();
    ShowFramePixels(CurrentFrame(), shown.area, shown.painted, changed);
}

// --- The brush --------------------------------------------------------------------------------

RECT CloneSession::ToPicture(POINT middle) const {
    const SIZE shown = ShownBrush();
    RECT rect{middle.x - shown.cx / 2, middle.y - shown.cy / 2, 0, 0};
    rect.right = rect.left + shown.cx;
    rect.bottom = rect.top + shown.cy;
    const PreviewGeometry& preview = gFrameSource.preview;
    UnmirrorRectInBounds(rect, preview.area, preview.orientation);
    return rect;
}

void CloneSession::SetSource(POINT middle) { m_source = middle; }

std::optional<POINT> CloneSession::SourceOf(POINT middle) const {
    if (m_source) return m_source;
    if (!m_way) return std::nullopt;
    return POINT{middle.x + m_way->x, middle.y + m_way->y};
}

bool CloneSession::BeginStroke(POINT middle) {
    FollowPreview();
    if (m_pieces.empty() || (!HasSource() && !brush.matchesTexture)) return false;
    if (m_source) m_way = POINT{m_source->x - middle.x, m_source->y - middle.y};
    m_source.reset();

    const RECT place = ToPicture(middle);
    m_stroke = {};
    m_stroke.brush = brush;
    m_stroke.brush.shape =
        OrientBrushShape(brush.shape, InverseOrientation(gFrameSource.preview.orientation));
    m_stroke.brush.width = GetRectWidth(place);
    m_stroke.brush.height = GetRectHeight(place);
    m_stroke.brush = m_place.ToUnits(m_stroke.brush);
    m_mask = BrushMask(m_place.ToPixels(m_stroke.brush));
    m_isPainting = true;
    m_last = middle;
    m_changed = {};
    Stamp(middle);
    Show(m_changed);
    return true;
}

void CloneSession::ContinueStroke(POINT middle) {
    if (!m_isPainting) return;
    const SIZE shown = ShownBrush();
    const int32_t dx = middle.x - m_last.x;
    const int32_t dy = middle.y - m_last.y;
    if (std::abs(dx) <= shown.cx / 5 && std::abs(dy) <= shown.cy / 5) return;
    // Close enough to each other that the line looks even.
    const bool isFlat = std::abs(dx) > std::abs(dy);
    const int32_t length = isFlat ? std::abs(dx) : std::abs(dy);
    const int32_t step = isFlat ? std::max(shown.cx / 5, 1) : 2;
    m_changed = {};
    for (int32_t way = 0; way < length; way += step) {
        Stamp({m_last.x + static_cast<int32_t>(int64_t{way} * dx / length),
               m_last.y + static_cast<int32_t>(int64_t{way} * dy / length)});
    }
    m_last = middle;
    Show(m_changed);
}

void CloneSession::EndStroke() {
    if (!m_isPainting) return;
    m_isPainting = false;
    if (!m_stroke.stamps.empty()) {
        m_cloning.strokes.push_back(std::move(m_stroke));
        StrokesChanged();
    }
    m_stroke = {};
}

void CloneSession::Stamp(POINT middle) {
    const POINT way = m_way.value_or(POINT{});
    const RECT target = ToPicture(middle);
    const RECT source = ToPicture({middle.x + way.x, middle.y + way.y});
    const SIZE patch{m_mask.Width(), m_mask.Height()};
    CloneStamp stamp{{target.left, target.top}, {source.left, source.top}};
    const auto picture = [&] { return Pieces().front(); };
    if (brush.matchesTexture) {
        stamp.source = FindBestSourcePatch(picture(), m_place.frame, stamp, patch);
    }
    if (brush.matchesColor) {
        stamp.offsets = ComputeAutoColorOffsets(picture(), m_place.frame, stamp, patch);
    }
    if (stamp.source == stamp.target && stamp.offsets == CloneStamp().offsets) return;

    // As it will be painted again: units are coarser than the pixels of an enlarged preview.
    const CloneStamp stored{m_place.ToUnits(stamp.target), m_place.ToUnits(stamp.source),
                            stamp.offsets};
    stamp.target = m_place.ToPixel(stored.target);
    stamp.source = m_place.ToPixel(stored.source);

    const std::vector<CloneStroke> strokes{{m_stroke.brush, {stored}}};
    for (const RECT& area : FindOutsideSources(m_place, strokes, m_pieces.front().area)) {
        const auto isPart = [&](const Piece& piece) { return IsRectInside(area, piece.area); };
        if (std::ranges::any_of(m_pieces, isPart)) continue;
        // With what the brush may reach next.
        RECT more = area;
        ShrinkRect(more, -m_previewSize.cx / 4, -m_previewSize.cy / 4);
        ClipRect(more, m_place.frame);
        AddOutside(more);
        ReapplyStrokes();
    }
    if (!BlendClonePatch<uint8_t>(Pieces(), m_place.frame, stamp, m_mask)) return;
    m_stroke.stamps.push_back(stored);
    m_changed = JoinRects(m_changed, {stamp.target.x, stamp.target.y, stamp.target.x + patch.cx,
                                      stamp.target.y + patch.cy});
}

bool CloneSession::UndoStroke() {
    // Beside the picture there is nothing to paint with. Then the stroke before must stay.
    const bool givesUpNothing = m_isPainting && m_stroke.stamps.empty();
    EndStroke();
    if (givesUpNothing) return true;
    if (m_cloning.strokes.empty()) return false;
    m_cloning.strokes.pop_back();
    StrokesChanged();
    ReapplyStrokes();
    return true;
}

bool CloneSession::Store() {
    EndStroke();
    return StoreFor(CurrentFrame());
}

void CloneSession::KeepInStore() {
    if (m_isPainting || std::exchange(m_isKept, true)) return;
    FrameList frames = gFrameList;
    ResourceBatch batch(gSessionFile);
    if (!StoreFor(frames.front()) ||
        !SaveFrameList(frames, gSessionFile, GetFrameListType(gOriginalKind))) {
        return;
    }
    if (m_keptId != 0) RemoveResource(gSessionFile, kCloningType, m_keptId);
    if (batch.Commit()) m_keptId = frames.front().cloningRecordId;
}

bool CloneSession::StoreFor(FrameSettings& frame) {
    if (m_cloning.strokes.empty()) {
        ForgetCloning(frame);
        return true;
    }
    m_cloning.frameRect = frame.frameRect;
    m_cloning.imageRect = {0, 0, gFrameSource.preview.imageWidth, gFrameSource.preview.imageHeight};
    m_cloning.lastBrush = brush;
    m_cloning.lastBrush.width = ShownBrush().cx;
    m_cloning.lastBrush.height = ShownBrush().cy;
    m_cloning.lastWidth = static_cast<float>(size.width);
    m_cloning.lastHeight = static_cast<float>(size.height);
    return StoreCloning(frame, m_cloning);
}

}  // namespace qm
