// The two pictures of the dust dialog. In place of the preview stands a part of the image in full
// size, one pixel of the screen for one of the image; in the dialog stands all of it, small, and
// the person chooses there which part that is.
#pragma once

#include <span>
#include <string>

#include "engine/session/dust_preview.h"
#include "platform/gdi.h"
#include "windows/frames/mask_tools.h"
#include "windows/retouch/part_frame.h"

namespace qm {

class DustPictures {
 public:
    ~DustPictures();

    // `navigator` is the picture item of the dialog.
    void Attach(HWND navigator) { m_navigator = navigator; }

    // Makes the picture of a frame and shows its middle. Answers what went wrong, for the person.
    std::string Read(const FrameSettings& frame);
    bool HasPicture() const { return m_preview.HasPicture(); }
    DustPreview& Source() { return m_preview; }

    // Shows the part with these sets, see `DustPreview::Draw`, and the outline of a mask.
    void Show(std::span<const DustSettings> sets, DustView view, const std::string& mask);
    // Corrects or marks only what lies in a small frame, which the person moves: that is quick
    // enough to follow every change.
    void UseSmallPart(bool uses);
    bool UsesSmallPart() const { return m_usesSmallPart; }
    // That frame, in the pixels of the preview.
    PartFrame& SmallPart() { return m_smallPart; }
    SIZE PartSize() const;
    // The main window has got another size since the last `Show`.
    bool IsOutdated() const { return m_isShown && m_shownSize != PartSize(); }

    // How the outline of the mask is drawn on the large picture.
    enum class MaskLook { kOutline, kHidden, kRestHatched };
    void SetMaskLook(MaskLook look);

    // Until the next `Show`.
    void ShowUncorrected();
    void ShowInfrared();
    // What stands for the whole picture where values are proposed, so that they don't depend on the
    // part that is looked at. In the pixels of the picture as it lies in its file.
    RECT MiddlePart() const;

    // The mouse was pressed on the small picture: moves the part until it is let go. False when it
    // stays where it was.
    bool DragPart();
    // Frames the part that a click would show.
    void TrackNavigatorHover();

    // Where masks are drawn.
    MaskPlace PreviewPlace() const;
    MaskPlace NavigatorPlace() const;

 private:
    SIZE ShownSize() const;
    RECT ToSource(RECT shown) const;
    RECT PartAt(POINT corner) const;
    RECT SourcePart() const;
    POINT MiddleCorner() const;
    RECT NavigatorImageRect() const;
    POINT PlaceInPicture(POINT onNavigator) const;
    POINT LimitPart(POINT corner) const;
    RECT ShownPart() const;  // in the picture as it is shown
    void FitPartToWindow();
    POINT CellAt(POINT place) const;
    RECT OnNavigator(const RECT& shown) const;
    RECT WholeImage(const RECT& picture) const;
    void Present(PackedDib picture);
    void GiveBackPreview();
    void Paint() const;
    void DrawNavigator();
    void ShowMaskOutlines();

    HWND m_navigator;
    DustPreview m_preview;
    PackedDib m_part;   // what stands in place of the preview
    PackedDib m_small;  // what stands in the dialog
    POINT m_corner;     // of the part, in the picture as it is shown
    SIZE m_shownSize;   // of the part
    RECT m_hover;       // in the picture as it is shown; empty: none
    std::string m_mask;
    MaskLook m_maskLook = MaskLook::kOutline;
    PartFrame m_smallPart;
    bool m_usesSmallPart = false;
    bool m_isShown = false;
};

}  // namespace qm
