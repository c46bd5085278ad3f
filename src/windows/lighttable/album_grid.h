// The grid shows an album: pictures lie where a person has put them, with a comment below each.
// Above them stands the album's name. Names and comments are changed by a click on them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/formats/picture_folder.h"
#include "engine/lighttable/album_file.h"
#include "windows/lighttable/picture_view.h"

namespace qm {

class AlbumGrid : public PictureView {
 public:
    struct Edits {
        // Places, comments or marks have changed.
        std::function<void()> edited = {};
        // The file's name, without its extension.
        std::function<void(const std::string& path, const std::string& name)> renamed = {};
        std::function<void()> statusClicked = {};
    };
    AlbumGrid(HWND parent, int item, Edits edits);

    // Thumbnails of pictures that are there already stay.
    void ShowEntries(const std::string& album, const std::vector<AlbumEntry>& entries);
    std::vector<AlbumEntry> GetEntries() const;
    // It shows the old thumbnail until the new one is read.
    void FileChanged(const std::string& path);

    // The first one comes to `corner` in the content, if that is given, the others to free places.
    // Those that are there already stay where they are.
    void AddPictures(const std::vector<PictureItem>& pictures, std::optional<POINT> corner);
    struct Place {
        std::string path;
        POINT corner;
    };
    // By hand. Where others lie, they come to free places beside them.
    void MovePictures(const std::vector<Place>& moved);
    void SortAndArrange(FileOrder order);
    void SnapAllToGrid();
    // Puts the pictures where they lay before one of these three, and the next time back again.
    // False when there is nothing to undo.
    bool UndoArranging();
    void SetSizeClass(int sizeClass) override;
    // From a point of the window.
    POINT ContentPoint(POINT inParent) const { return ToContent(inParent); }

    // While it is on, clicks mark pictures.
    bool IsMarking() const { return m_isMarking; }
    void SetMarking(bool isOn) { m_isMarking = isOn; }

    // The line beside the name; with a picture it begins with a button.
    struct Status {
        std::string text;
        int buttonPicture = 0;
        bool operator==(const Status&) const = default;
    };
    void SetStatus(const Status& status);

    RECT GetInnerRect() const override;

 protected:
    void DrawBorder(HDC dc) override;
    void DrawContent(HDC dc) override;
    bool OnSetCursor(POINT point) override;
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;
    bool IsOrdered() const override { return false; }
    int BringToFront(int n) override;

 private:
    int GetHeaderHeight() const;
    RECT StatusButton() const;  // in the item
    std::optional<RECT> LabelAt(int n, POINT inParent, bool ofName) const;
    bool EditLabel(int n, POINT inParent);
    POINT FreeCorner(const PictureItem& picture, std::optional<POINT> corner,
                     const std::vector<RECT>& others) const;

    std::vector<Place> GetPlaces() const;

    Edits m_edits;
    std::string m_album;
    std::vector<Place> m_placesBefore;  // in the order of the pictures then
    Status m_status;
    bool m_isMarking = false;
};

}  // namespace qm
