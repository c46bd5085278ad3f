#include "engine/lighttable/picture_item.h"

#include <algorithm>
#include <utility>

#include "engine/base/rects.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/image_reader.h"

namespace qm {

LoadedThumbnail LoadThumbnail(const ThumbnailRequest& request, const ThumbnailLoader& loader) {
    if (!request.firstPath.empty()) {
        LoadedThumbnail first = loader(request.firstPath, request.side, request.pass);
        if (first.picture) return first;
    }
    return loader(request.path, request.side, request.pass);
}

LoadedThumbnail LoadThumbnailOfFile(const std::string& path, int side, ThumbnailPass) {
    FileThumbnail file = GetThumbnailForFile(path, {side, side});
    LoadedThumbnail loaded;
    loaded.upright = file.upright;
    loaded.hasImage = file.isReadable;
    loaded.hasFailed = !file.picture;
    if (file.picture) loaded.picture = std::make_shared<PackedDib>(std::move(file.picture));
    return loaded;
}

ColorProfile LoadPictureProfile(const std::string& path, const std::string& assigned) {
    const std::unique_ptr<ImageReader> reader = OpenImageFile(path, 0, false);
    ImageFileInfo info;
    if (reader && reader->IsOpen() && reader->ReadImageInfo(&info, true) == kReadDone) {
        std::vector<uint8_t> profile = reader->CopyEmbeddedProfile();
        if (!profile.empty()) {
            return ColorProfile(std::make_shared<const std::vector<uint8_t>>(std::move(profile)));
        }
    }
    return assigned.empty() ? ColorProfile() : ColorProfile(assigned);
}

void PictureItem::SetPending(bool isPending) {
    m_isPending = isPending;
    if (isPending) m_hasLoadError = false;
}

void PictureItem::SetSelectable(bool isSelectable) {
    m_isSelectable = isSelectable;
    SetSelected(m_isSelected);
    SetMarked(m_isMarked);
}

void PictureItem::SetOrientation(Orientation orientation) {
    // The choice turns first and mirrors then, so after a turn the mirrors change places.
    const bool swap = orientation.swapAxes;
    m_orientation = {swap ? orientation.mirrorY : orientation.mirrorX,
                     swap ? orientation.mirrorX : orientation.mirrorY, swap ? 1 : 0};
}

void PictureItem::ChangeOrientation(int quarterTurns, bool flipH, bool flipV) {
    // A picture that is mirrored once has to be turned the other way before its mirror.
    const bool isMirrored = m_orientation.mirrorH != m_orientation.mirrorV;
    m_orientation.rotation =
        (m_orientation.rotation + (isMirrored ? -quarterTurns : quarterTurns)) & 3;
    m_orientation.mirrorH ^= flipH;
    m_orientation.mirrorV ^= flipV;
}

void PictureItem::BakeOrientation() {
    if (!m_thumbnail) return;
    PackedDib turned = OrientDib(*m_thumbnail, GetDibRect(*m_thumbnail), GetOrientation());
    if (!turned) return;
    m_thumbnail = std::make_shared<PackedDib>(std::move(turned));
    m_orientation = {};
}

bool PictureItem::TakeThumbnail(const LoadedThumbnail& loaded, ThumbnailPass pass,
                                const TakeOptions& options) {
    if (!m_isPending) return false;
    if (options.takesFileOrientation && GetOrientation().IsIdentity()) {
        SetOrientation(loaded.upright);
    }
    SetThumbnail(loaded.picture, loaded.hasImage);
    if (m_thumbnail && options.fitsPictureRect) {
        RECT rect = GetDibRect(*m_thumbnail);
        if (GetOrientation().swapAxes) SwapRectSize(rect);
        CenterRectOn(rect, pictureRect);
        pictureRect = rect;
    }
    SetSelectable(options.makesSelectable || loaded.hasImage);
    m_hasLoadError = loaded.hasFailed;
    const bool isLater = loaded.hasImage && (m_thumbnail || pass == ThumbnailPass::kQuick);
    if (loaded.hasFailed || !isLater) m_isPending = false;
    return m_thumbnail != nullptr;
}

void PictureItem::SetThumbnail(std::shared_ptr<const PackedDib> thumbnail, bool hasImage) {
    m_thumbnail = std::move(thumbnail);
    m_hasImage = hasImage;
}

PackedDib PictureItem::CopyThumbnail(bool applyScale) const {
    if (!m_thumbnail) return {};
    const RECT source = GetDibRect(*m_thumbnail);
    RECT target = source;
    if (applyScale && scale > 0) {
        target.right = std::max(static_cast<int>(float(source.right) / scale), 1);
        target.bottom = std::max(static_cast<int>(float(source.bottom) / scale), 1);
    }
    PackedDib copy = CreateDib(target.bottom, target.right, 24, true);
    if (copy) StretchBitmap(*m_thumbnail, source, copy, target, false);
    return copy;
}

void PictureItem::Offset(int dx, int dy) {
    for (RECT* rect : {&pictureRect, &cellRect}) {
        *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
    }
}

PictureItem PictureItem::Duplicate(const CellLayout& layout) const {
    PictureItem copy;
    copy.path = path;
    copy.pictureRect = pictureRect;
    copy.cellRect = SquareCellAround(pictureRect, layout);
    copy.scale = scale;
    copy.m_thumbnail = m_thumbnail;
    copy.m_hasImage = m_hasImage;
    copy.m_isSelectable = m_isSelectable;
    copy.m_isSelected = m_isSelected;
    copy.m_isPending = m_isPending;
    copy.m_orientation = m_orientation;
    return copy;
}

}  // namespace qm
