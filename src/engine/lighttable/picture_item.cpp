#include "engine/lighttable/picture_item.h"

#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/formats/orientation_tag.h"
#include "engine/image/orientation_choice.h"

namespace qm {

LoadedThumbnail LoadThumbnail(const ThumbnailRequest& request, const ThumbnailLoader& loader) {
    if (!request.firstPath.empty()) {
        LoadedThumbnail first = loader(request.firstPath, request.side, request.pass);
        if (first.picture) return first;
    }
    return loader(request.path, request.side, request.pass);
}

LoadedThumbnail LoadThumbnailOfFile(const std::string& path, int side, ThumbnailPass) {
    return MakeLoaded(GetThumbnailForFile(path, {side, side}));
}

LoadedThumbnail MakeLoaded(FileThumbnail file) {
    LoadedThumbnail loaded;
    loaded.upright = file.upright;
    loaded.hasImage = file.isReadable;
    loaded.hasFailed = !file.picture;
    if (file.picture) loaded.picture = std::make_shared<PackedDib>(std::move(file.picture));
    return loaded;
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

void PictureItem::SetUpright(Orientation upright) {
    m_upright = upright;
    if (!m_turn || m_turn->state != WaitingTurn::kNoted) return;
    m_turn->state = WaitingTurn::kWaits;
    if (m_turn->orientation == upright) m_turn.reset();
}

void PictureItem::ReadUpright() {
    if (m_upright) return;
    SetUpright(ReduceOrientation(ReadOrientationTag(path).value_or(OrientationChoice{})));
}

std::optional<Orientation> PictureItem::GetTurn() const {
    return m_turn && m_turn->orientation != m_upright ? std::optional(m_turn->orientation)
                                                      : std::nullopt;
}

std::optional<Orientation> PictureItem::TakeTurn() {
    if (!m_turn) return {};
    ReadUpright();
    if (!m_turn || m_turn->state == WaitingTurn::kHasArrived) return {};
    m_turn->state = WaitingTurn::kHasArrived;
    return m_turn->orientation;
}

void PictureItem::ChangeOrientation(int quarterTurns, bool flipH, bool flipV) {
    OrientationChoice choice = ChooseOrientation(GetOrientation());
    // A picture that is mirrored once has to be turned the other way before its mirror.
    const bool isMirrored = choice.mirrorH != choice.mirrorV;
    choice.rotation = (choice.rotation + (isMirrored ? -quarterTurns : quarterTurns)) & 3;
    choice.mirrorH ^= flipH;
    choice.mirrorV ^= flipV;
    m_turn = WaitingTurn{ReduceOrientation(choice)};
}

void PictureItem::BakeOrientation() {
    if (m_thumbnail) {
        PackedDib turned = OrientDib(*m_thumbnail, GetDibRect(*m_thumbnail), GetOrientation());
        m_thumbnail = turned ? std::make_shared<PackedDib>(std::move(turned)) : nullptr;
    }
    m_upright = Orientation();
    m_turn.reset();
}

bool PictureItem::TakeThumbnail(const LoadedThumbnail& loaded, ThumbnailPass pass,
                                const TakeOptions& options) {
    if (!m_isPending) return false;
    if (loaded.hasImage) SetUpright(loaded.upright);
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

}  // namespace qm
