// One picture in a view: its file, its place, its thumbnail, how it is turned, and its marks. The
// light table keeps one for each picture of a folder or album, the page layout one for each frame.
// It knows no window, so albums that aren't shown are lists of them too.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "engine/color/color_profile.h"
#include "engine/image/orientation.h"
#include "engine/image/packed_bitmap.h"
#include "engine/lighttable/picture_cell.h"

namespace qm {

// --- Making thumbnails ----------------------------------------------------------------------
// In two steps: any thread makes one from a copy of what it needs, the window's thread hands it to
// the picture.

struct LoadedThumbnail {
    std::shared_ptr<const PackedDib> picture;  // as it lies in the file; null when there is none
    Orientation upright;                       // how it stands as its camera noted it
    bool hasImage = false;                     // made from the file, not a placeholder
    bool hasFailed = false;  // there is no picture to be had
    bool isFinal = false;  // a further pass would give the same
};
// The first pass gives every picture something to show; the second may take longer.
enum class ThumbnailPass { kQuick = 1, kFull = 2 };
using ThumbnailLoader =
    std::function<LoadedThumbnail(const std::string& path, int side, ThumbnailPass pass)>;

struct ThumbnailRequest {
    std::string path;
    std::string firstPath;  // tried before it, such as the preview of a raw file; may be empty
    int side = 128;         // pixels
    ThumbnailPass pass = ThumbnailPass::kFull;
};
LoadedThumbnail LoadThumbnail(const ThumbnailRequest& request, const ThumbnailLoader& loader);
// The loader that reads the file itself each time.
LoadedThumbnail LoadThumbnailOfFile(const std::string& path, int side, ThumbnailPass pass);

// The profile that describes the picture's colours: the one in its file, else `assigned`.
ColorProfile LoadPictureProfile(const std::string& path, const std::string& assigned = {});

// --- The picture ----------------------------------------------------------------------------

class PictureItem {
 public:
    std::string path;
    std::string displayPath;  // a file that is shown in its place, and its name
    bool usesDisplayPath = false;
    std::string comment;
    ColorProfile profile;

    // Device pixels, from the start of the view's content.
    RECT pictureRect;
    RECT cellRect;
    float scale = 1;
    double rotationAngle = 0;  // degrees; only on pages

    int32_t statusMark = 0;  // 0: none, 3: marked by the person
    int32_t statusA = 0;     // 1: made by this program
    int32_t statusB = 0;     // 1: has a copy in the file cache
    bool hasDuplicateName = false;
    int64_t progressDone = 0;
    int64_t progressTotal = 0;  // above 0: a bar is drawn over the picture

    // A picture that waits for its thumbnail. Asking anew forgets an earlier failure.
    void SetPending(bool isPending);
    bool IsPending() const { return m_isPending; }
    bool HasLoadError() const { return m_hasLoadError; }
    bool isLoadBlocked = false;  // its file isn't there yet
    bool NeedsLoad() const { return m_isPending && !isLoadBlocked; }
    int loadPass = 0;  // when its turn comes: 1 first, 0 done

    // Only pictures that can be read are selected or marked (inside a rubber band).
    void SetSelectable(bool isSelectable);
    void SetSelected(bool isSelected) { m_isSelected = isSelected && m_isSelectable; }
    void SetMarked(bool isMarked) { m_isMarked = isMarked && m_isSelectable; }
    bool IsSelectable() const { return m_isSelectable; }
    bool IsSelected() const { return m_isSelected; }
    bool IsMarked() const { return m_isMarked; }
    // Neither readable nor waiting to be read.
    bool IsIdle() const { return !m_isSelectable && !m_isPending; }

    ThumbnailRequest MakeRequest(int side, ThumbnailPass pass) const {
        return {path, usesDisplayPath ? displayPath : "", side, pass};
    }

    // How the thumbnail is drawn. Changes that the file doesn't have yet stand here.
    void SetOrientation(Orientation orientation);
    void SetOrientation(const OrientationChoice& choice) { m_orientation = choice; }
    Orientation GetOrientation() const { return ReduceOrientation(m_orientation); }
    const OrientationChoice& GetOrientationChoice() const { return m_orientation; }
    // Turns the shown picture by quarters clockwise, then mirrors it.
    void ChangeOrientation(int quarterTurns, bool flipH, bool flipV);
    // Turns the thumbnail's own pixels, so that it is drawn as it lies.
    void BakeOrientation();

    struct TakeOptions {
        bool makesSelectable = false;      // also when only a placeholder came
        bool takesFileOrientation = true;  // unless the picture has one already
        bool fitsPictureRect = false;      // the rectangle becomes as large as the thumbnail
    };
    // Answers whether there is a thumbnail now. A picture that has its image stays pending until
    // the caller has made the last pass.
    bool TakeThumbnail(const LoadedThumbnail& loaded, ThumbnailPass pass,
                       const TakeOptions& options);
    void SetThumbnail(std::shared_ptr<const PackedDib> thumbnail, bool hasImage);
    void DeleteThumbnail() { m_thumbnail = nullptr; }
    const std::shared_ptr<const PackedDib>& GetThumbnail() const { return m_thumbnail; }
    bool HasImage() const { return m_hasImage; }
    // A copy with 24 bits, with `applyScale` divided by the picture's scale. Empty without one.
    PackedDib CopyThumbnail(bool applyScale) const;

    void Offset(int dx, int dy);
    // The same picture for another view, in a square cell of that view.
    PictureItem Duplicate(const CellLayout& layout) const;

 private:
    std::shared_ptr<const PackedDib> m_thumbnail;
    OrientationChoice m_orientation;
    bool m_hasImage = false;
    bool m_isPending = true;
    bool m_hasLoadError = false;
    bool m_isSelectable = false;
    bool m_isSelected = false;
    bool m_isMarked = false;
};

}  // namespace qm
