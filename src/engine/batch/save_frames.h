// Writes frames of the current image to files: one frame, or all of the frame list. The main
// window, jobs, hot folders and printing to files come here.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/formats/format_options.h"
#include "engine/formats/image_writer.h"
#include "engine/formats/output_types.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/image_job.h"

namespace qm {

// Puts in what the source's file says of its picture: who took it and when, captions, paths. False
// when it couldn't be read.
bool TakeSourceTexts(const ImageJob& job, WriteRequest& request);
// How its image was made. `gamma` is that of the finished pixels; 0: nobody knows.
TiffNote MakeNote(const ImageJob& job, double gamma);

// Writes one frame; `index` of `count` is shown in the progress. Nobody was told about a problem
// yet. Without `options` it takes those of the preferences. With `isNew` it replaces no file.
WriteResult WriteFrame(const FrameSettings& frame, OutputType type, const std::string& path,
                       int index = 1, int count = 1,
                       const std::optional<FormatOptions>& options = {}, bool isNew = false);

// One text for several problems, each a reason with the path of its file in the last line: each
// reason once, above its files. It fits on a screen.
std::string JoinProblems(const std::vector<std::string>& problems);

struct SaveSummary {
    std::vector<std::string> paths;  // of the files that were written
    int failures = 0;                // the person was told about them
    bool isStopped = false;          // by the person
    bool IsComplete() const { return failures == 0 && !isStopped; }
};
// Writes the current frame, or in batch mode all frames of the list, to the place and in the type
// that were chosen last. In a batch one failure doesn't stop the others.
SaveSummary SaveImage();

}  // namespace qm
