// Writes frames of the current image to files: one frame, or all of the frame list. The main
// window, jobs, hot folders and printing to files come here.
#pragma once

#include <string>

#include "batch/output_types.h"
#include "formats/image_writer.h"
#include "frames/frame_settings.h"

namespace qm {

// Writes one frame. `index` and `count` are shown in the progress. The answer's problem was not yet
// shown to anyone.
WriteResult WriteFrame(const FrameSettings& frame, WriterKind writer, const std::string& path,
                       int index = 1, int count = 1);

struct SaveSummary {
    int written = 0;
    std::string lastPath;
    std::string problem;     // of the frame that failed; it was shown to the person
    bool isStopped = false;  // by the person
    bool IsComplete() const { return problem.empty() && !isStopped; }
};
// Writes the current frame, or in batch mode every frame, to the place and in the type that were
// chosen last. Frames that were written leave the frame list.
SaveSummary SaveImage();

}  // namespace qm
