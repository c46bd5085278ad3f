#include "pipeline/preview.h"

#include "frames/frame_source.h"

namespace qm {
namespace {

PackedDib gBase;
PackedDib gDisplay;

}  // namespace

bool HasPreview() { return static_cast<bool>(gDisplay); }
const PackedDib& PreviewDisplay() { return gDisplay; }
const PackedDib& PreviewBase() { return gBase; }

void SetPreviewSize(SIZE client) {
    PreviewGeometry& preview = gFrameSource.preview;
    preview = MakePreviewGeometry({0, 0, client.cx, client.cy}, preview.orientation,
                                  preview.imageWidth, preview.imageHeight, preview.visible);
}
bool IsPreviewZoomed() { return gFrameSource.preview.visible.has_value(); }

PreviewResult ShowPreview(const PreviewWatch&) { return PreviewResult::kFailed; }
PreviewResult RebuildPreview(const PreviewWatch&) { return PreviewResult::kFailed; }
void FreePreviewBuffers() {
    gBase = {};
    gDisplay = {};
}

PreviewResult ZoomPreviewTo(const DoubleRect&, ZoomMargin, const PreviewWatch&) {
    return PreviewResult::kFailed;
}
PreviewResult ZoomPreviewOut(const PreviewWatch&) { return PreviewResult::kFailed; }
double GetPreviewScaleFactor() { return 1; }

bool UpdatePreview(const FrameSettings&, FrameLook, OtherFrames) { return false; }
void RefreshPreviewFromStore() {}

std::optional<COLORREF> MeasurePreviewBase(POINT, int) { return {}; }
std::optional<COLORREF> MeasurePreviewDisplay(POINT, int) { return {}; }
std::optional<std::array<uint16_t, 3>> AveragePreviewPatch(POINT, int) { return {}; }
COLORREF EvaluateFramePipeline(COLORREF color, std::optional<POINT>) { return color; }

}  // namespace qm
