// Works with pictures as a person does, for days and over many starts of the program, and knows
// which frames she has made and what each of them gave. So tests can do anything to the pictures
// and ask whether her work is still there.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/film/film_profile.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "support/data_home.h"
#include "support/plain_picture.h"

namespace qm::test {

class Photographer {
 public:
    Photographer();
    ~Photographer();

    // All paths lie in her home, and are told without it.
    std::string File(const std::string& path) const { return m_home.Folder().File(path); }
    // Writes a picture that looks like no other, as a TIFF or JPEG file. `taken` as in Exif; empty:
    // the file doesn't say.
    void TakePicture(const std::string& path, const std::string& taken = {});

    // Opens a picture as the main window does. False when that isn't possible.
    bool Open(const std::string& path);
    // Draws a further frame on the open picture, with a gradation and cloned pixels of its own. A
    // colour layer may be limited to a mask, and the frame may have a film of hers.
    void MakeFrame(const std::string& mask = {}, int32_t film = 0);
    // With the current frame, for later.
    void SaveJob();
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
    // Her work goes along, and each of them has its own from then on.
    void CopyOnLightTable(const std::string& from, const std::string& to);
    void Delete(const std::string& path);
    // By half, so that nobody sees it by the size.
    void TurnOnLightTable(const std::string& path);

    // Whether all frames of a picture can be opened by this path, and give what they gave when they
    // were made.
    testing::AssertionResult FindsWork(const std::string& path);
    // Whether a saved job gives what its frame gave then. One whose picture isn't there any more
    // may refuse it.
    testing::AssertionResult RunsJob(size_t number);
    size_t Jobs() const { return m_jobs.size(); }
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

    struct MadeJob {
        std::string picture;
        PlainPicture image;
    };

    void Start();
    Made Describe(const FrameSettings& frame);
    PlainPicture Deliver(const FrameSettings& frame);
    std::string FindPicture(const std::string& path) const;

    DataHome m_home;
    std::map<std::string, std::vector<Made>> m_work;  // by path
    std::vector<MadeJob> m_jobs;
    std::string m_open;
    int m_pictures = 0;
    int m_frames = 0;
};

}  // namespace qm::test
