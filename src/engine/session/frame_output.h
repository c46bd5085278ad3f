// `FrameOutput` is one frame on its way out of the program: its job, its finished rows, how they
// are turned, and the colour profile that belongs to them. The delivery to the host and the writing
// of files both begin with it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/frames/image_job.h"
#include "engine/image/turned_rows.h"
#include "engine/pipeline/final_image.h"
#include "engine/pipeline/infrared_channel.h"

namespace qm {

class FrameOutput {
 public:
    // The frame of the current image, number `index` of `count` in the progress. Adjusts it
    // automatically where the preferences ask for that.
    explicit FrameOutput(const FrameSettings& frame, int index = 1, int count = 1);

    // Answers why the image can't be made, as a text for the person; empty: rows can be read.
    std::string Start();

    const ImageJob& Job() const { return m_job; }
    FinalImage& Image() { return m_image; }
    const RowsTurn& Turn() const { return m_turn; }
    // What goes into the file beside the image, for unprocessed scans; null: nothing.
    FinishedRows* Infrared() { return m_infrared ? &*m_infrared : nullptr; }
    // To embed, after `Start`; empty when there is none or the preferences don't want it.
    const std::vector<uint8_t>& Profile() const { return m_profile; }
    // Of its tones. Whoever opens a deep file again needs it.
    double Gamma() const;

 private:
    FrameSettings Prepare(FrameSettings frame);
    std::string LoadProfile();

    bool m_isAdjusted = true;  // set by `Prepare`, so it must stand before the job
    const ImageJob m_job;
    FinalImage m_image;
    std::optional<InfraredChannel> m_infrared;
    std::vector<uint8_t> m_profile;
    RowsTurn m_turn;
};

// The text that names the colours of the output: 16100 "Line Art" to 16104 "Lab".
int GetColorModeStringId(const FinalImageFormat& format);

}  // namespace qm
