// The paths of the files that the program writes: the place that the user chose last, the names of
// a batch, temporary names. Every writer asks here before it opens a file.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/formats/output_types.h"
#include "engine/frames/frame_list.h"

namespace qm {

struct OutputNameRequest {
    WriterKind writer = WriterKind::Tiff;
    int part = 0;   // DCS: the plate, 1 to 4 for C, M, Y, K; PDF: the page
    int index = 0;  // position in the batch from 1; 0 asks for a temporary file
    // For sources that number their images: whether this one does, and the image's number.
    bool sourceNumbersImages = false;
    std::optional<int> imageNumber;
};
// `path` gives the folder and the name or template. Settings decide how a batch is numbered.
std::string MakeOutputFileName(const std::string& path, const OutputNameRequest& request,
                               const FrameSettings& frame, const GeneralSettings& settings);
// What a new result can't be called: as an original of its run or a result before it, or as a file
// in its folder in other capitals. A camera's "IMG_1.JPG" and the "IMG_1.jpg" made of it are one
// file on many disks, where the one that is copied last replaces the other.
class TakenNames {
 public:
    // `folder` ends in "/".
    TakenNames(const std::string& folder, const std::vector<std::string>& originals);
    // With its plates, a result has several files.
    bool HasAny(const std::vector<std::string>& paths) const;
    void Add(const std::vector<std::string>& paths);

 private:
    // In small letters.
    std::unordered_multimap<std::wstring, std::string> m_there;
    std::unordered_set<std::wstring> m_given;
};

// The paths of one run, in the order of the frames. No two are the same, whatever the frames are
// called, so that none replaces the result of an earlier one; with `hasPlates` none of the plates
// either.
std::vector<std::string> MakeBatchFileNames(const std::string& path, WriterKind writer,
                                            const FrameList& frames,
                                            const GeneralSettings& settings,
                                            bool hasPlates = false);

// DCS files may leave their plates in files of their own, beside the master: those of cyan,
// magenta, yellow and black. Empty for files that don't, by their type and the options in the
// preferences.
std::vector<std::string> GetPlatePaths(const std::string& path);
bool HasPlateFiles(OutputType type);

// Folder, name or template, and extension of the last chosen output file. Nothing when none was
// chosen or it lies on another system.
std::optional<std::string> ReadOutputLocation();
bool WriteOutputLocation(const std::string& path);

// The folder of results that go to no album, as it was chosen last. Empty when that has never been.
std::string ReadPlainOutputFolder();
void WritePlainOutputFolder(const std::string& folder);

// The name or template of the last batch.
std::string ReadBatchBaseName();
bool WriteBatchBaseName(const std::string& name);
// What the save dialog proposes.
std::string GetDefaultOutputName(const FrameSettings& current, const GeneralSettings& settings);

// Counts the single files that were saved without a name of their own: "Untitled-1" and so on. A
// save that failed is taken back.
void CountUnnamedSave();
void TakeBackUnnamedSave();

// Sets the batch counter that other programs of the family keep in the store to 0.
void ResetBatchCounter();

}  // namespace qm
