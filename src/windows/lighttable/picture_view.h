// `PictureView` shows pictures in cells: it scrolls, selects, follows the mouse and lets pictures
// be dragged. The overview of a folder, the grid of an album and the large preview derive from it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/lighttable/cell_places.h"
#include "engine/lighttable/picture_item.h"
#include "engine/lighttable/picture_list.h"
#include "windows/kit/panes/pane_control.h"

namespace qm {

// What happens in a view. The window fills in what it needs.
struct PictureViewCallbacks {
    // Pictures or their selection.
    std::function<void()> changed = {};
    // Before a click selects here, so that other views give up their selection.
    std::function<void()> selecting = {};
    // The mouse is over a picture, `point` from the top left corner of its place, or over none.
    std::function<void(const PictureItem* picture, POINT point)> hovered = {};
    std::function<void(const PictureItem& picture)> clicked = {};
    std::function<void(const PictureItem& picture)> opened = {};
    std::function<void(POINT screenPoint)> menuWanted = {};
    // Its file is another one than when it was listed.
    std::function<void(const std::string& path)> fileChanged = {};
    // Other thumbnails are needed than before.
    std::function<void()> thumbnailsWanted = {};
    std::function<void(const std::vector<ListedPicture>& pictures, HBITMAP image, POINT hotSpot)>
        dragged = {};
};

class PictureView : public PaneControl {
 public:
    PictureView(HWND parent, int item, PaneKind kind, const CellLook& look);
    void SetCallbacks(PictureViewCallbacks callbacks) { m_callbacks = std::move(callbacks); }

    // --- Pictures ---
    const std::vector<PictureItem>& Pictures() const { return m_pictures; }
    // Their numbers as people read them, row by row. In albums later pictures lie above others.
    std::vector<size_t> ReadingOrder() const;
    const PictureItem& operator[](int n) const { return m_pictures[n]; }
    int Count() const { return static_cast<int>(m_pictures.size()); }
    int FindPath(const std::string& path) const;  // -1: none
    int PictureAt(POINT inParent) const;          // the one on top that is seen; -1: none
    // Changes one, and shows it so.
    void Change(int n, const std::function<void(PictureItem&)>& change);
    void RemovePictures(const std::function<bool(const PictureItem&)>& isRemoved);
    void RedrawPicture(int n);
    RECT ViewInContent() const;  // what is seen of the content, as the cells have it

    const CellLook& Look() const { return m_look; }
    // Gives the pictures their new places too.
    virtual void SetSizeClass(int sizeClass);
    // Puts the pictures where they belong for the present size of the view.
    virtual void Arrange() {}

    // --- Selection ---
    // As a person does it: other views give up their selection.
    void SelectHere(const std::function<bool(const PictureItem&)>& isSelected);
    void SelectAll();
    void DeselectAll();
    void SelectOnly(int n);
    void SelectWhere(const std::function<bool(const PictureItem&)>& isSelected);
    int FirstSelected() const;  // -1: none
    int CountWhere(const std::function<bool(const PictureItem&)>& counts) const;
    int CountSelected() const;
    std::vector<std::string> SelectedPaths() const;
    bool AreSelectedJpeg() const;  // all, and at least one
    // From the selected picture to the next one. False when there is none to begin with.
    bool MoveSelection(Direction direction);
    // Scrolls if necessary.
    void ShowPicture(int n);
    // Where the view stands in a gap between them, people think that all are gone.
    void ShowAnyPicture();

    // --- Thumbnails ---
    // What is missing, that of visible pictures first.
    std::vector<ThumbnailRequest> MissingThumbnails() const;
    // Without those that were dropped from memory.
    int CountMissing() const { return m_missing; }
    void TakeThumbnail(const ThumbnailRequest& request, const LoadedThumbnail& thumbnail);
    // All are made anew.
    void ForgetThumbnails();

 protected:
    void SetPictures(std::vector<PictureItem> pictures);
    std::vector<PictureItem>& MutablePictures();
    // After pictures were added, moved or taken away.
    void PicturesChanged();
    std::vector<RECT> Cells() const;
    std::vector<RECT> SelectableCells() const;  // the others are empty
    SIZE ViewSize() const;
    CellGrid Grid() const { return MakeCellGrid(m_look, ViewSize().cx); }
    // A picture of the view's size at this corner.
    void PlacePicture(PictureItem& picture, POINT corner) const;

    POINT ToContent(POINT inParent) const;
    RECT FromContent(const RECT& inContent) const;  // to the item's coordinates

    bool OnLButtonDown(POINT point, bool isDoubleClick) override;
    // Pictures stand in rows, one after the other: there is a next one, and Shift selects all
    // between two.
    virtual bool IsOrdered() const { return true; }
    // Answers its place afterwards.
    virtual int BringToFront(int n) { return n; }
    void SelectByMouse(int n, bool shift, bool ctrl);
    bool StartDrag(int held);
    void TrackRubberBand(POINT start, bool additive);

    void DrawContent(HDC dc) override;
    SIZE GetContentSize() const override;
    void ComputeScrollSteps() override;
    void OnScroll() override;
    bool OnMouseMove(POINT point) override;
    void OnMouseLeave() override { EndHover(); }
    bool OnRButtonDown(POINT point) override;
    void OnSized() override { Arrange(); }
    bool WantsArrows() const override { return true; }

    const PictureViewCallbacks& Callbacks() const { return m_callbacks; }
    void NotifyChanged() const;

 private:
    void Hover(POINT inParent);
    void EndHover();
    void DropFarThumbnails();
    void CountIn(const PictureItem& picture, int times);
    void FollowPath(int n, const std::string& before);
    // Whether another picture's name differs in capitals only, such as IMG.JPG and IMG.jpg.
    bool HasTwin(size_t n);

    CellLook m_look;
    PictureViewCallbacks m_callbacks;
    std::vector<PictureItem> m_pictures;  // later ones lie above earlier ones
    mutable std::unordered_multimap<std::string, int> m_places;  // of paths; empty: to be made
    std::vector<bool> m_hasTwin;                                 // empty: to be found out
    int m_thumbnails = 0;                                        // in memory
    int m_missing = 0;                                           // still to be read
    POINT m_hoverPoint{-1, -1};
    bool m_isHovering = false;
};

}  // namespace qm
