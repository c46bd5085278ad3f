// What people are asked and told before files are written, in one list. All ways to files go by it:
// "Process", jobs, several jobs in a row, and hot folders.
#pragma once

#include <string>
#include <vector>

#include "engine/formats/output_types.h"
#include "engine/image/image_error.h"

namespace qm {

struct CurrentImage;

// What a run will give that people may not expect. Windows tell it with `ShowOutputNotes`.
struct OutputNotes {
    bool hasDeepJpegs = false;  // more than 8 bits a sample, which few programs read
    // By the infrared channel, which takes the silver of black-and-white film for dust.
    bool cleansNegatives = false;

    void Add(const OutputNotes& other);
    bool operator==(const OutputNotes&) const = default;
};
// Without a `picture`, for any that may come.
OutputNotes FindOutputNotes(const FrameSettings& frame, OutputType type, bool isNegative,
                            const CurrentImage* picture = nullptr);
// Of what "Process" writes or delivers.
OutputNotes FindSessionNotes();

// Whether a picture that nobody has looked at can be made into one file: of several, such as the
// pages of a letter, only the first can be read, and would stand for all.
ImageError CheckUnseenPicture(const std::string& path);

// Whether the file was made of another photograph than the one at `source`, from which a new file
// will take its place: cameras begin their numbers anew.
bool IsOfOtherPhotograph(const std::string& file, const std::string& source);
// Asks before new files take the place of other photographs, which can't be brought back. True
// without any.
bool MayReplacePhotographs(const std::vector<std::string>& paths);

// Whether every frame of the session can be delivered. False after a message; the frame that can't
// is then the current one.
bool CheckOutputBeforeBatch();
// Whether the session's files may be written under the names that the person has chosen. False
// after a message, or when the person doesn't want to replace files.
bool MayWriteChosenFiles();

}  // namespace qm
