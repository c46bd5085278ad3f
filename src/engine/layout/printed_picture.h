// The picture of a frame as the printer needs it: the part that shows, at the size of the paper and
// in the colours of the printer. It comes the same way out of its file as every finished image, but
// without the corrections of the session.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"
#include "engine/image/rows.h"
#include "engine/layout/layout_frame.h"

namespace qm {

class LentSession;

struct PrintQuality {
    // Pixels per inch on the paper. Pictures are never enlarged; those that have more keep it up to
    // the most. Line art gets twice as many.
    double least = 360;
    double most = 500;
    ColorProfile printer;  // not valid: sRGB
    ColorProfile assumed;  // of pictures that have no profile; not valid: sRGB
    int32_t intent = kPerceptual;
    // Through the printing process of the soft proof, as long as that can be done.
    bool isProofed = false;
    std::string inkFolder;  // gets a copy of each proofed picture in its four inks; empty: none
};

// Opens the file in the session, which is lent for that, and reads the picture as it lies in the
// file. `makeRows` answers the memory for so many pixels; empty rows when there is none. Answers
// why it failed, as a text for the person; empty when it is done, or the person has stopped it.
std::string ReadPrintedPicture(LentSession& session, const LayoutFrame& frame,
                               const PrintQuality& quality,
                               const std::function<Rows<uint8_t>(SIZE pixels)>& makeRows,
                               std::vector<std::string>* written = nullptr);

}  // namespace qm
