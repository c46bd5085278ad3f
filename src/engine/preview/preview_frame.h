// `PreviewFrame` shows on a preview what the finished image of a frame looks like. It runs the
// pixels through the same corrections as the final image, and converts them neither to the output
// profile nor to the output's size. The session's preview and the small previews of tools use it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/frames/image_job.h"
#include "engine/pipeline/input_tones.h"
#include "engine/pipeline/pixel_corrections.h"
#include "engine/preview/preview_picture.h"
#include "engine/sharpen/descreening.h"
#include "engine/sharpen/sharpen_stage.h"

namespace qm {

class PreviewFrame {
 public:
    // `picture` must live as long as this.
    PreviewFrame(const PreviewPicture& picture, const FrameSettings& frame);

    // False for frames that are delivered as the source gives them: they have no corrections.
    bool HasCorrections() const { return m_corrections.has_value(); }

    // For a picture that is the fine scan of a printed page: `Render` then makes an image of this
    // size from the whole of it, without the halftone screen.
    void Descreen(const DescreenSettings& settings, SIZE size);

    // Makes the finished pixels of `area`, which lies inside the picture: 8 bits, one plane for
    // grey frames. False, and nothing made, when there are no corrections or a conversion failed.
    bool Render(const RECT& area, RowBlock& pixels) const;

    // What becomes of a colour of the preview's base. `place` is its pixel in the picture; without
    // one, corrections that act on a part of the picture count everywhere.
    COLORREF Evaluate(COLORREF color, std::optional<POINT> place);

 private:
    // `Work` is what the frame is delivered with, so that the preview rounds no more than that.
    template <class Work, class Sample>
    bool RenderRows(const Rows<const Sample>& picture, const RECT& area, RowBlock& pixels) const;
    // Up to the corrections that see the whole image. With `withColors` the selective ones come
    // before sharpening, not after it.
    template <class Work, class Sample>
    bool RenderTones(const Rows<const Sample>& picture, const RECT& area, bool withColors,
                     RowBlock& work) const;
    // The area together with the rest of the frame, where cloned pixels may come from.
    RECT AddCloneSources(const RECT& area) const;
    template <class Work>
    void ApplyStoredCloning(const RECT& area, RowBlock& work) const;
    bool RemoveScreenFrom(RowBlock& rows) const;
    bool FinishGrey(const Rows<uint8_t>& rows) const;
    void BuildGradation();

    const PreviewPicture& m_picture;
    const FrameSettings m_frame;
    ImageJob m_job;  // for the whole picture
    std::optional<InputTones> m_tones;
    std::optional<PixelCorrections> m_corrections;
    SharpenStage m_sharpen;
    std::optional<DescreenSettings> m_descreening;
    SIZE m_descreenedSize;
    // For colours that already have the tones of a neutral frame, as those of the base.
    std::vector<std::vector<uint8_t>> m_gradation;
};

// The pixels as the gradation of frames gets them, from `firstRow` on as many rows as `pixels` has.
// `film` brings what a negative's conversion needs and may be null.
bool RenderPreviewBase(const PreviewPicture& picture, const FrameSettings* film,
                       const Rows<uint8_t>& pixels, int32_t firstRow = 0);

// What the gradation of a grey frame gets when that is one of the picture's colours, in all three
// planes. The base would show it through profiles and film curves that it doesn't pass. Empty for
// other frames.
PackedDib RenderOneColorBase(const PreviewPicture& picture, const FrameSettings& frame);

// The base in the colours of the working space, as frames without corrections are shown.
bool RenderPlainPreview(const PreviewPicture& picture, const FrameSettings* film,
                        const Rows<uint8_t>& pixels, int32_t firstRow = 0);

// The whole picture as the finished image of the frame; its base when the frame has no corrections.
// Empty when there is no memory.
PackedDib RenderPreviewPicture(const PreviewPicture& picture, const FrameSettings& frame);

}  // namespace qm
