// The picture of the dust dialog: a frame as it is before its dust is removed, at the size at which
// that will be done. Any part of it can be shown as it is, with its defects marked, or corrected by
// the code that makes the final image.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "engine/frames/image_job.h"
#include "engine/image/image_error.h"
#include "engine/image/packed_bitmap.h"
#include "engine/image/spooled_rows.h"
#include "engine/pipeline/dust_pass.h"

namespace qm {

// As the preferences store it.
enum class DustView : int32_t { kUncorrected = 0, kMarked = 1, kCorrected = 2 };

class DustPreview {
 public:
    // Reads the frame. Answers why that failed, as a text for the person. When the person stopped
    // it, there is no text and no picture.
    std::string Read(const FrameSettings& frame);

    bool HasPicture() const { return m_image.has_value(); }
    bool HasInfrared() const { return m_infrared.has_value(); }
    // Of the picture as it lies in its file, like all rectangles here.
    SIZE Size() const;
    // Where all of the source lies at this size: masks are placed by it.
    RECT WholeSource() const;
    int32_t Resolution() const { return GetImageResolution(m_job); }

    // The strength that the noise of the infrared channel asks for.
    InfraredStrength SuggestStrength();
    void SuggestValues(const RECT& part, DustSettings& settings) const;

    // The sets as they run, up to the one that is worked on: those before it are always carried
    // out. Masks are read as they are now. The bitmap has 24 bits and the top row first; empty
    // without memory.
    PackedDib Draw(const RECT& part, std::span<const DustSettings> sets, DustView view);
    // As it lies below the visible picture.
    PackedDib DrawInfrared(const RECT& part) const;
    // The whole picture, uncorrected, at another size.
    PackedDib DrawSmall(SIZE size) const;

 private:
    struct Work;
    const InfraredModel& Model();
    ImageError RunSet(const DustSettings& set, bool isMarked, const Work& work);

    ImageJob m_job;
    std::optional<SpooledRows> m_image;
    std::optional<SpooledRows> m_infrared;
    InfraredPicture m_picture;
    InfraredOffset m_offset;  // of the infrared channel, measured when the picture was read
    std::optional<InfraredModel> m_model;
    std::optional<double> m_noise;
};

}  // namespace qm
