// The preview of this session: the picture at the size of the preview control, with every frame as
// its finished image will look. The main window, the overlay of frames and all tools that change a
// setting work with it. It computes pixels only; windows draw `PreviewDisplay()` when
// `SessionView::PreviewChanged` tells them which part is new. Everything here belongs to the thread
// of the windows.
//
// Which part of the picture is shown, how large and how turned says `gFrameSource.preview`. Both
// bitmaps lie as the picture in its file does; draw them with `DrawDib`.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>

#include "engine/base/geometry/double_rect.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/preview_geometry.h"
#include "engine/image/packed_bitmap.h"
#include "engine/preview/output_simulation.h"
#include "engine/preview/zoomed_part.h"
#include "platform/base/types.h"

namespace qm {

class RowBlock;
struct PreviewPicture;

bool HasPreview();
// What is shown: frames with their corrections, shaded surroundings. Empty without a preview.
const PackedDib& PreviewDisplay();
// The picture as the gradation of a frame gets it. Pipettes, histograms and automatic levels
// measure here.
const PackedDib& PreviewBase();
// The pixels as the file has them, from which both are made; of camera raw pictures as the
// development makes them.
const PreviewPicture& CurrentPreviewPicture();
// Before that, for measuring the white balance.
const PreviewPicture& UndevelopedPreviewPicture();

// Takes over the size of the preview control (its client area, on which the picture lies turned).
// The pixels follow with `ShowPreview`.
void SetPreviewSize(SIZE client);
// Where frames lie on the two bitmaps, whatever size the control has by now.
PreviewGeometry GetPreviewGeometry();
// Whether the preview shows a part of the picture only.
bool IsPreviewZoomed();

// What a window does while a picture is read.
struct PreviewWatch {
    // Asked again and again; true stops the reading.
    std::function<bool()> isInterrupted;
};

enum class PreviewResult {
    kDone,
    kInterrupted,  // or damaged: the rows that are missing are white
    kFailed,       // there is no preview now; the person was told why
};
// Fills the preview for the current image and `gFrameSource.preview`: from its stored copy where
// that still belongs to the image, else from the file. Then corrects all frames.
PreviewResult ShowPreview(const PreviewWatch& watch = {});
// The same, always from the file.
PreviewResult RebuildPreview(const PreviewWatch& watch = {});
void FreePreviewBuffers();

// The part of the picture that is seen when the preview is zoomed to an area, in inches as frames
// have them.
DoubleRect FindZoomedPart(const DoubleRect& area, ZoomMargin margin);
// Shows it.
PreviewResult ZoomPreviewTo(const DoubleRect& area, ZoomMargin margin,
                            const PreviewWatch& watch = {});
PreviewResult ZoomPreviewOut(const PreviewWatch& watch = {});
// Preview pixels for each pixel of the picture.
double GetPreviewScaleFactor();

enum class FrameLook {
    kCorrected,
    kPlain,   // without corrections
    kShaded,  // like the surroundings of frames: for a place that a frame has left
};
enum class OtherFrames { kNone, kOverlapping, kAll };

// Computes the area of a frame again, after one of its settings changed, and with it other frames
// of the list if asked; `frame` lies on top. True when another frame of the list overlaps it.
bool UpdatePreview(const FrameSettings& frame, FrameLook look = FrameLook::kCorrected,
                   OtherFrames others = OtherFrames::kNone);
// Shades the whole picture and then computes all frames.
void RefreshPreviewFromStore();

// For a tool that paints on the preview: the corrected pixels of the part of a frame that is shown,
// and where that lies on the bitmaps. False when there is nothing to paint on.
bool RenderFramePixels(const FrameSettings& frame, RECT& area, RowBlock& pixels);
// Shows painted pixels of that area again, as far as they lie in `changed`.
void ShowFramePixels(const FrameSettings& frame, const RECT& area, const RowBlock& pixels,
                     const RECT& changed);
// Rises each time the whole preview is computed anew: what was painted on it is gone then.
int GetPreviewVersion();

// Noise of camera raw pictures is taken out in the background, after they are shown. Call this now
// and then, as from a timer; true when the preview has been computed again with the result.
bool FinishPreviewWork();

// What of the colours is looked at, in frames that are in colour. Belongs to the session.
struct PreviewColors {
    // As the output profile will change them.
    bool simulatesOutput = false;
    // Of the output profile when that is simulated, else of the picture.
    OutputPlates plates;
    bool operator==(const PreviewColors&) const = default;
};
const PreviewColors& GetPreviewColors();
void SetPreviewColors(const PreviewColors& colors);

// The pixel of both bitmaps that is shown at a point of the preview control, also while the picture
// is stretched because the window is being sized. Nothing outside the picture or without a preview.
std::optional<POINT> FindPreviewPixel(POINT shown);
// Mean colour of the pixels up to `radius` around a point of the preview control, before and after
// the corrections of its frames. Nothing outside the picture or without a preview.
std::optional<COLORREF> MeasurePreviewBase(POINT shown, int radius);
std::optional<COLORREF> MeasurePreviewDisplay(POINT shown, int radius);
// Before the corrections, but in the colours that are shown.
std::optional<COLORREF> MeasurePlainPreview(POINT shown, int radius);
// As `CurrentPreviewPicture` has it, with 16 bits a sample.
std::optional<std::array<uint16_t, 3>> AveragePreviewPatch(POINT shown, int radius);

// What the corrections of the current frame make of a colour of `PreviewBase()`. `shown` is the
// point of the preview control that it was taken from, for corrections that act on a part of the
// picture only; without it these count everywhere.
COLORREF EvaluateFramePipeline(COLORREF color, std::optional<POINT> shown = {});
// The same with other settings in its place.
COLORREF EvaluateFrame(const FrameSettings& frame, COLORREF color, POINT shown);

}  // namespace qm
