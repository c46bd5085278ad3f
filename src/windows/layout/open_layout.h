// The layout that stands open in the page-layout window: the pages themselves, the settings and the
// printer they are made for, and what people do with them in more than one place of the window.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/color/profile_folders.h"
#include "engine/layout/layout_history.h"
#include "engine/layout/layout_records.h"
#include "engine/layout/picture_placing.h"
#include "engine/layout/template_store.h"
#include "engine/source/rename_follower.h"
#include "platform/printing.h"
#include "windows/layout/page_pictures.h"

namespace qm {

// Pictures that another window offers for layouts, such as an album on the light table.
struct PictureSource {
    std::string name;
    std::vector<std::string> pictures;  // paths
};

struct LayoutOffer {
    std::vector<PictureSource> sources = {};
    std::string folder = {};  // whose pictures are listed until a person chooses another one
    // How that window shows a picture; unturned ones lie as their file says.
    std::function<std::optional<Orientation>(const std::string& path)> findTurn = {};
};

class OpenLayout {
 public:
    explicit OpenLayout(LayoutOffer offer);

    PageLayout layout;
    LayoutPrefs prefs;
    Printer printer;
    LayoutPaper paper;
    TemplateStore templates;
    std::unique_ptr<PagePictures> pictures;  // as long as the page window is open
    const std::vector<PictureSource> sources;
    HWND window;  // owns the questions that are asked here

    // The layout as it was left the last time.
    void LoadLast();

    // --- Changes ----------------------------------------------------------------------------

    // All windows show the layout as it is now.
    std::function<void()> changed = [] {};
    void TakeUndoPoint();
    struct Document {
        std::string path;
        FileMark file;
    };
    // For a drag that the person gives up: the layout and its undo as they were.
    struct Past {
        PageLayout layout;
        LayoutHistory history;
        Document otherDocument;
        bool isSaved;
    };
    Past Remember() const { return {layout, m_history, m_otherDocument, prefs.isSaved}; }
    void GoBackTo(const Past& past);
    void Undo();
    bool CanUndo() const { return m_history.CanUndo(); }
    // Does all three. When everything was deleted, what follows is another layout, which "Save"
    // mustn't put in the place of this one.
    template <class Change>
    void Edit(const Change& change) {
        const bool hadContent = HasContent();
        TakeUndoPoint();
        change();
        if (hadContent && !HasContent()) prefs.documentPath.clear();
        StoreSoon();
        changed();
    }
    // The document of the layout is undone with it, so that "Save" never meets another one.
    void SetSavedDocument(const std::string& path) {
        const Document document{path, GetFileMark(path)};
        if (m_otherDocument.path == prefs.documentPath) m_otherDocument = document;
        SetDocument(document);
    }
    // `document` is as it was before it was read.
    void ShowDocument(const Document& document, PageLayout pages) {
        Edit([&] { layout = std::move(pages); });
        SetDocument(document);
    }
    // Whether there are pictures or texts that a person has changed since they were saved.
    bool IsUnsaved() const { return HasContent() && !prefs.isSaved; }
    // Whether somebody else has written the document meanwhile, such as on another computer.
    bool HasNewerDocument() const;
    // Keeps the layout and its settings for the next time, also should the program crash.
    void StoreSoon();
    void StoreIfDue();
    bool StoreNow();
    std::function<uint64_t()> readClock;  // ms; tells when it is due

    // --- Frames -----------------------------------------------------------------------------

    std::vector<uint32_t> Selected(FrameKind kind = FrameKind::kAll) const {
        return SelectedOnPage(layout, layout.currentPage, kind);
    }
    // Null unless exactly one frame of the current page is selected.
    LayoutFrame* OnlySelected();

    // --- Pages ------------------------------------------------------------------------------

    void GoToPage(int page);
    void InsertPageBehind();  // the current one, with the template for new pages
    void AddPage();           // the same, and goes there
    // Asks when there are pictures. False when the person wants to keep them.
    bool MayDeletePage(int page);
    // After another printer or paper was chosen.
    void TakePrinter();
    // For a layout that was made for larger paper, which the person may still choose.
    void OfferToBringFramesBack();
    // After the colours of the printer, of the soft proof or of pictures without a profile were
    // chosen.
    void ShowColors();
    // Whether the pages are printed as another process would print them.
    bool IsProofed() const;

    // --- Pictures ---------------------------------------------------------------------------

    // How a picture stands on the light table, else as its file says.
    Orientation UprightOf(const std::string& path, const Orientation& inFile) const;
    // For the pages. Names those to the person that can't be read.
    std::vector<PlacedPicture> ReadPictures(const std::vector<std::string>& paths);
    PlacingRules MakePlacingRules();
    // Shows changed files as they are now. Pictures keep their proportions when these have got
    // others.
    void FollowFiles();
    // Before the pictures are printed or copied. False when others have got their names, as on
    // another memory card, and the person doesn't want those.
    bool ConfirmPictures();
    // False when there was nothing that can be placed.
    bool AddPicturesToPage(const std::vector<std::string>& paths, bool mayTurn = false);
    // The page that is shown stays the same.
    void PutPicturesOnPage(const std::vector<std::string>& paths, int page);

    // --- Templates --------------------------------------------------------------------------

    TemplateOptions MakeTemplateOptions() const;
    void ApplyTemplate(int page, const std::string& fileName);

 private:
    void SetDocument(const Document& document);
    bool HasContent() const;
    // Moves frames that the new paper doesn't show onto it, with a word to the person. It can be
    // undone, also after several kinds of paper.
    void FitToNewPaper();
    void BringFramesBack();
    void FollowRenamed(const RenamedPaths& renamed);
    void PlacePictures(const std::vector<PlacedPicture>& pictures, bool mayTurn);

    LayoutHistory m_history;
    PageLayout m_fitted;       // to the paper that was chosen last
    Document m_otherDocument;  // of the layout to which undo leads
    uint64_t m_storeAt = 0;    // ms; 0: nothing to store
    std::function<std::optional<Orientation>(const std::string& path)> m_findTurn;
    // The light table may still be moving pictures.
    const RenameFollower m_follower{
        [this](const RenamedPaths& renamed) { FollowRenamed(renamed); }};
};

// Nothing for a file that is no picture.
std::optional<PlacedPicture> ReadPlacedPicture(const std::string& path);

}  // namespace qm
