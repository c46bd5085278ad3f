// `InputTones` brings samples as a picture file has them to the tones of a frame and the colours of
// the working space, and makes grey of colour. The final image and the preview use it; what comes
// out is RGB or grey, 1-bit images are still grey.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/frames/image_job.h"
#include "engine/image/rows.h"
#include "engine/pipeline/grey_rows.h"
#include "engine/tone/tone_chain.h"

namespace qm {

class InputTones {
 public:
    explicit InputTones(const ImageJob& job);

    // The channels of the file that are the planes of the rows taken here.
    const std::vector<int>& Channels() const { return m_channels; }
    int32_t Planes() const { return m_isGrey ? 1 : 3; }
    // The frame as its tone tables are made. Where grey comes from all colours, each of them has
    // the master's curve and its own light.
    const FrameSettings& ToneFrame() const { return m_frame; }
    // Grey that is one of the colours: behind a colour filter, and line art.
    bool TakesOneColor() const { return m_greySource != GreySource::AllColors; }
    // For measuring what the gradation gets: leaves out the profiles that grey passes behind it.
    void SkipGreyMatching() { m_colorTransform = m_greyTransform = nullptr; }
    // Deep pictures: whether `Convert` wants the samples of the file as they are.
    bool ConvertsDeepSamples() const { return m_deepTones.has_value(); }
    // False when `Convert` would only copy.
    bool Converts() const { return m_deepTones || m_greyFromColor; }

    // Without `ConvertsDeepSamples`, the tones are tables, one for each plane: of 256 entries, or
    // of 65536 for deep pictures. They come before `Convert`.
    const std::vector<std::vector<uint8_t>>& Tables() const { return m_tables; }
    void ApplyTables(const Rows<uint8_t>& rows) const;

    // Rows are independent of each other. False when the conversion fails. Makes grey also of 8-bit
    // colours of a deep picture that have the tones of the frame.
    template <class In, class Out>
    bool Convert(const Rows<const In>& in, const Rows<Out>& out) const;

    // Tables and conversion in one, for rows with all three channels of the file.
    // 16-bit results need `ConvertsDeepSamples`.
    template <class In, class Out>
    bool ApplyAll(const Rows<const In>& in, const Rows<Out>& out) const;

 private:
    void BuildSourceToneTables(const ImageJob& job);
    template <class Sample>
    void MakeGrey(const Rows<const Sample>& color, const Rows<Sample>& grey) const;

    const bool m_isGrey;
    FrameSettings m_frame;
    bool m_greyFromColor = false;
    GreySource m_greySource = GreySource::AllColors;
    std::shared_ptr<const GreyConversion> m_greyConversion;
    // For 8-bit pictures before grey is made of them; deep ones are matched with their tones.
    std::shared_ptr<const IcmTransform> m_colorTransform;
    std::shared_ptr<const IcmTransform> m_greyTransform;  // for grey that was made
    std::vector<int> m_channels;
    std::optional<ToneChain> m_deepTones;
    std::vector<std::vector<uint8_t>> m_tables;
    std::vector<uint8_t> m_isNeutral;  // for each table
};

}  // namespace qm
