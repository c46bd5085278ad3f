// Works with pictures as a person does, for days and over many starts of the program, and knows
// which frames she has made and what each of them gave. So tests can do anything to the pictures
// and ask whether her work is still there. QM_WORK_SHOW names what she does.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/film/film_profile.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "engine/source/session_view.h"
#include "support/data_home.h"
#include "support/plain_picture.h"

namespace qm::test {

class Photographer : private SessionView {
 public:
    Photographer();
    ~Photographer() override;

    // All paths lie in her home, and are told without it.
    std::string File(const std::string& path) const { return m_home.Folder().File(path); }
    // Writes a picture that looks like no other, as a TIFF or JPEG file. `taken` as in Exif; empty:
    // the file doesn't say.
    void TakePicture(const std::string& path, const std::string& taken = {});
    // Another program writes the picture that was taken last once more, with less contrast.
    void EditElsewhere(const std::string& path, const std::string& taken = {});

    // Opens a picture as the main window does. False when that isn't possible. When she is asked
    // whether a changed file keeps its frames, she knows.
    bool Open(const std::string& path);
    int Questions() const { return m_questions; }
    void AnswerWrongly(bool isWrong) { m_isWrong = isWrong; }
    // Draws a further frame on the open picture, with a gradation and cloned pixels of its own. A
    // colour layer may be limited to a mask, and the frame may have a film of hers.
    void MakeFrame(const std::string& mask = {}, int32_t film = 0);
    // With the current frame, for later.
    void SaveJob();
    // The open picture, as the last one of the page layout.
    void PutOnPage();
    // Of the current frame, as the list of masks does it. The other frames are to keep theirs.
    void InvertMask();
    // All masks and films that she may delete.
    void DeleteWhatIsUnused();
    // Ends the program and starts it again, with the picture that was used last.
    void Restart();

    // Renames or moves a picture, or a folder with all that lies in it: by the light table, or by a
    // program that tells nobody.
    void MoveOnLightTable(const std::string& from, const std::string& to);
    void MoveElsewhere(const std::string& from, const std::string& to);
    // "Move and rename" gives several pictures new names at once, which others of them may have
    // had, and brings them into a folder if there is one.
    void RenameOnLightTable(const std::vector<std::string>& paths, const std::string& nameTemplate,
                            const std::string& folder = {});
    // Her work goes along, and each of them has its own from then on.
    void CopyOnLightTable(const std::string& from, const std::string& to);
    void CopyElsewhere(const std::string& from, const std::string& to);
    void Delete(const std::string& path);
    // By half, so that nobody sees it by the size.
    void TurnOnLightTable(const std::string& path);

    // Whether all frames of a picture can be opened by this path, and give what they gave when they
    // were made.
    testing::AssertionResult FindsWork(const std::string& path);
    // Whether a saved job gives what its frame gave then. It may refuse only when its picture isn't
    // where the program knows it to be.
    testing::AssertionResult RunsJob(size_t number);
    size_t Jobs() const { return m_jobs.size(); }
    // Whether the pages show the pictures that were put there, or say that others have their
    // places.
    testing::AssertionResult HasItsPages() const;
    size_t PicturesOnPages() const { return m_placed.size(); }
    // Whether a hot folder makes the same image of the same picture each time, whatever she works
    // on, and leaves her frames alone.
    testing::AssertionResult HotFolderWorks(bool adjusts);
    // Those that she has made frames of, wherever they are now.
    std::vector<std::string> Pictures() const;
    const std::string& OpenPicture() const { return m_open; }

 private:
    struct Made {
        FrameSettings frame;
        PlainPicture image;
        std::optional<SelectionMask> mask;
        std::shared_ptr<const FilmProfile> film;
    };

    // Jobs and pages know a picture by its path.
    struct UsedPicture {
        std::string path;   // empty: deleted
        std::string known;  // where the program has seen it last; empty: nobody can tell

        bool IsKnown() const { return !path.empty() && path == known; }
    };
    struct MadeJob {
        UsedPicture picture;
        PlainPicture image;
    };
    struct Placed {
        UsedPicture picture;
        std::optional<std::vector<uint8_t>> file;
    };

    bool KeepsFrames(const std::string& path) override;
    void Start();
    void WritePicture(const std::string& path, const std::string& taken, int divisor);
    void Follow(const std::vector<RenamedFile>& moved, bool isOnLightTable);
    std::vector<UsedPicture*> UsedPictures();
    Made Describe(const FrameSettings& frame);
    PlainPicture Deliver(const FrameSettings& frame);
    std::string FindPicture(const std::string& path) const;

    DataHome m_home;
    std::map<std::string, std::vector<Made>> m_work;  // by path
    std::vector<MadeJob> m_jobs;
    std::vector<Placed> m_placed;
    std::map<bool, PlainPicture> m_fromHotFolder;  // by whether it adjusts
    SessionView* m_viewBefore;
    std::string m_open;
    int m_questions = 0;
    bool m_isWrong = false;
    int m_pictures = 0;
    int m_frames = 0;
};

}  // namespace qm::test
