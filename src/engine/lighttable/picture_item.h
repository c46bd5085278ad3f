// One picture in a view: its file, its place, its thumbnail, how it is turned, and its marks. The
// light table keeps one for each picture of a folder or album, the page layout one for each frame.
// It knows no window, so albums that aren't shown are lists of them too.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/files/seen_files.h"
#include "engine/formats/file_thumbnail.h"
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
    bool hasFailed = false;                    // there is no picture to be had
    bool isFinal = false;                      // a further pass would give the same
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
LoadedThumbnail MakeLoaded(FileThumbnail file);

// --- The picture ----------------------------------------------------------------------------

// How a person has turned a picture on the light table, where its file wasn't turned. The cell
// stands so, and the picture does too when it is opened next.
struct WaitingTurn {
    Orientation orientation;  // of the pixels as they lie in the file
    enum State : uint8_t {
        kNoted,  // by an earlier version, which also noted how the file stands
        kWaits,
        kHasArrived,  // in the main window, which may have turned the picture further since
    } state = kWaits;

    bool operator==(const WaitingTurn&) const = default;
};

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

    int32_t mark = 0;               // as in `AlbumEntry`; 0: none
    bool isProcessed = false;       // made by this program
    bool hasConvertedCopy = false;  // in the file cache
    bool hasDuplicateName = false;
    int64_t progressDone = 0;
    int64_t progressTotal = 0;  // above 0: a bar is drawn over the picture

    // A picture that waits for its thumbnail. Asking anew forgets an earlier failure.
    void SetPending(bool isPending);
    bool IsPending() const { return m_isPending; }
    bool HasLoadError() const { return m_hasLoadError; }
    bool waitsForCopy = false;         // into the album; `path` still names another folder's file
    std::optional<FileMark> cardFile;  // as in `AlbumEntry`
    bool NeedsLoad() const { return m_isPending && !waitsForCopy; }

    // Only pictures that can be read are selected or marked (inside a rubber band).
    void SetSelectable(bool isSelectable);
    // Who selects all of a large folder means those that are still to be read, too. What can't be
    // read drops out then.
    void ExpectImage() {
        if (NeedsLoad()) SetSelectable(true);
    }
    void SetSelected(bool isSelected) { m_isSelected = isSelected && m_isSelectable; }
    void SetMarked(bool isMarked) { m_isMarked = isMarked && m_isSelectable; }
    bool IsSelectable() const { return m_isSelectable; }
    bool IsSelected() const { return m_isSelected; }
    bool IsMarked() const { return m_isMarked; }
    // Nor does it wait to be read.
    bool IsUnreadable() const { return !m_isSelectable && !m_isPending; }

    ThumbnailRequest MakeRequest(int side, ThumbnailPass pass) const {
        return {path, usesDisplayPath ? displayPath : "", side, pass};
    }

    // How the thumbnail is drawn: as the person has turned it, else as the file says.
    Orientation GetOrientation() const {
        return m_turn ? m_turn->orientation : m_upright.value_or(Orientation());
    }
    // What the file says of its pixels. That comes with the thumbnail; `ReadUpright` looks into the
    // file when nobody knows it yet.
    const std::optional<Orientation>& GetUpright() const { return m_upright; }
    void SetUpright(Orientation upright);
    void ReadUpright();
    // What the file doesn't have yet; nothing when the picture stands as its file says.
    std::optional<Orientation> GetTurn() const;
    const std::optional<WaitingTurn>& GetWaitingTurn() const { return m_turn; }
    void SetWaitingTurn(const std::optional<WaitingTurn>& turn) { m_turn = turn; }
    // For the main window: how to stand, unless it has been told so before. A picture that was
    // turned back to how its file stands is told, too.
    std::optional<Orientation> TakeTurn();
    // Turns the shown picture by quarters clockwise, then mirrors it.
    void ChangeOrientation(int quarterTurns, bool flipH, bool flipV);
    // After its file was turned: the thumbnail's pixels lie as they were drawn.
    void BakeOrientation();

    struct TakeOptions {
        bool makesSelectable = false;  // also when only a placeholder came
        bool fitsPictureRect = false;  // the rectangle becomes as large as the thumbnail
    };
    // Answers whether there is a thumbnail now. A picture that has its image stays pending until
    // the caller has made the last pass.
    bool TakeThumbnail(const LoadedThumbnail& loaded, ThumbnailPass pass,
                       const TakeOptions& options);
    void SetThumbnail(std::shared_ptr<const PackedDib> thumbnail, bool hasImage);
    void DeleteThumbnail() { m_thumbnail = nullptr; }
    const std::shared_ptr<const PackedDib>& GetThumbnail() const { return m_thumbnail; }
    bool HasImage() const { return m_hasImage; }

 private:
    std::shared_ptr<const PackedDib> m_thumbnail;
    std::optional<Orientation> m_upright;
    std::optional<WaitingTurn> m_turn;
    bool m_hasImage = false;
    bool m_isPending = true;
    bool m_hasLoadError = false;
    bool m_isSelectable = false;
    bool m_isSelected = false;
    bool m_isMarked = false;
};

}  // namespace qm
