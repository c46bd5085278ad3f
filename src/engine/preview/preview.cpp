#include "engine/preview/preview.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <memory>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/base/session_value.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/pixel_layout.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/view_records.h"
#include "engine/image/image_error.h"
#include "engine/preview/changed_file.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/film_base.h"
#include "engine/preview/frame_pixels.h"
#include "engine/preview/outside_pictures.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/preview_picture.h"
#include "engine/preview/quiet_picture.h"
#include "engine/preview/stored_preview.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/session_view.h"
#include "engine/source/source_session.h"

namespace qm {
namespace {

struct PreviewState {
    PreviewPicture picture;
    DevelopedPicture developed;
    std::unique_ptr<QuietPicture> quiet = std::make_unique<QuietPicture>();
    PackedDib base;
    PackedDib plain;  // the base in the colours that are shown
    PackedDib display;
    PreviewColors colors;
    bool isDamageTold = false;  // of the current image
};
PreviewState gPreview;
const SessionValue kPreviewValue(gPreview);
// Tells a reading that the preview it works for was given up meanwhile.
int gPreviewNumber = 0;
int gPreviewVersion = 0;

// The current frame with its film measured, and with the film profile that is being edited.
FrameSettings AsShown(FrameSettings current) {
    if (LoadFilmProfile(kEditedFilm, "")) current.filmProfileId = kEditedFilm;
    UpdateFilmBase(current);
    return current;
}

// Tools ask for the colours of many points while nothing changes. Masks can change without the
// frame; whoever edits one computes the preview again, which ends this.
struct Evaluator {
    explicit Evaluator(const FrameSettings& current)
        : frame(current),
          settings(gGeneralSettings),
          corrected(CurrentPreviewPicture(), AsShown(current)) {}
    bool IsFor(const FrameSettings& current) const {
        return frame == current &&
               std::memcmp(&settings, &gGeneralSettings, sizeof(GeneralSettings)) == 0;
    }

    FrameSettings frame;
    GeneralSettings settings;
    PreviewFrame corrected;
};
std::optional<Evaluator> gEvaluator;

void (*gFileChangeAction)(const FramedPicture& before) = nullptr;

constexpr auto kTimeBetweenLooks = std::chrono::milliseconds(100);

PreviewLight CurrentLight() {
    return static_cast<PreviewLight>(gGeneralSettings.generalPreviewLight);
}

SIZE WantedSize() {
    const RECT& area = gFrameSource.preview.area;
    return {area.right - area.left, area.bottom - area.top};
}

PreviewFile CurrentFile() { return IsPreviewZoomed() ? PreviewFile::kZoom : PreviewFile::kWhole; }

// The file may hold another picture than when it was opened. False when that one is another
// photograph, as on a second memory card: it has frames of its own and must be opened first.
bool NoticeChangedFile() {
    if (CompareOpenPicture() == SamePhotograph::kNo) return false;
    const FramedPicture before = DescribeFramedPicture();
    const std::optional<DoubleRect> visible = gFrameSource.preview.visible;
    const RawDevelopSettings development = gRawDevelopEngine.settings;
    if (IsCurrentImageChanged() && BorrowImage(gCurrentImage.path)) {
        gRawDevelopEngine.settings = development;
        ClaimPictureStore(gSessionFile, gCurrentImage.path);
        // Else the store goes on knowing the picture of before, until the person is told.
        if (!HaveFramesLostTheirPlace(gSessionFile, DescribeFramedPicture()))
            FitStoredFrames(gSessionFile, DescribeFramedPicture());
        FitFrames(gFrameList, before, DescribeFramedPicture());
        AssignProfileUnasked();
        ValidateFrameList(gFrameList, gFrameSource, gGeneralSettings.saveFileToFile);
        if (gFileChangeAction) gFileChangeAction(before);
        // In another picture that part may not exist.
        if (DescribeFramedPicture() == before) WritableFrameSource().preview.visible = visible;
        TheSessionView().FrameListChanged();
    }
    return true;
}

// What can't be read any more stays as it is.
PreviewResult KeepPreview() {
    RefreshPreviewFromStore();
    return HasPreview() ? PreviewResult::kInterrupted : PreviewResult::kFailed;
}

// The stored copy of what is to be shown. One that is too small would look blurred.
std::optional<PreviewPicture> LoadStoredPicture() {
    std::optional<PreviewPicture> stored = LoadPreviewFromTempFile(CurrentFile());
    const SIZE size = WantedSize();
    const DoubleRect wanted = gFrameSource.preview.VisiblePart();
    if (!stored || stored->Width() < size.cx || stored->Height() < size.cy) return std::nullopt;
    const double pixel = wanted.width / std::max(size.cx, 1);
    const DoubleRect& area = stored->area;
    for (const double difference : {area.x - wanted.x, area.y - wanted.y, area.width - wanted.width,
                                    area.height - wanted.height}) {
        if (std::abs(difference) > pixel / 2) return std::nullopt;
    }
    return ScalePreviewPicture(std::move(*stored), size);
}

bool AllocatePreviewBuffers(SIZE size) {
    gPreview.base = CreateDib(size);
    gPreview.plain = CreateDib(size);
    gPreview.display = CreateDib(size);
    if (!gPreview.base || !gPreview.plain || !gPreview.display) {
        FreePreviewBuffers();
        return false;
    }
    FillDib(gPreview.base, RGB(255, 255, 255));
    FillDib(gPreview.display, RGB(255, 255, 255));
    return true;
}

PreviewResult TakePicture(PreviewPicture picture) {
    if (!gPreview.display && !AllocatePreviewBuffers({picture.Width(), picture.Height()})) {
        ShowImageError(gCurrentImage.path, kNoMemoryForPreview);
        return PreviewResult::kFailed;
    }
    if (gGeneralSettings.specialPrescanMonochrome) {
        FilterPreviewPicture(picture, gGeneralSettings.specialColourFilter);
    }
    gPreview.developed.Clear();
    gPreview.picture = std::move(picture);
    RefreshPreviewFromStore();
    return PreviewResult::kDone;
}

// Shows rows that have just been read, without corrections.
class GrowingPreview {
 public:
    explicit GrowingPreview(const PreviewPicture& picture) : m_picture(picture) {}

    void Show(int32_t last) {
        const auto now = std::chrono::steady_clock::now();
        if (now - m_shown < kTimeBetweenLooks) return;
        m_shown = now;
        const Rows<uint8_t> pixels = GetDibRows(gPreview.display).Part(m_first, last - m_first);
        m_developed.DevelopRows(m_picture, m_first, last);
        RenderPlainPreview(m_developed.Find(m_picture), nullptr, pixels, m_first);
        const RECT area{0, m_first, m_picture.Width(), last};
        ShadeDibRect(gPreview.display, area, CurrentLight());
        m_first = last;
        TheSessionView().PreviewChanged(area);
    }

 private:
    const PreviewPicture& m_picture;
    DevelopedPicture m_developed;
    int32_t m_first = 0;
    std::chrono::steady_clock::time_point m_shown = std::chrono::steady_clock::now();
};

void ApplyPreviewColors(const Rows<uint8_t>& rows) {
    constexpr uint8_t kAllChannels = 7;
    if (rows.planes != 3) return;
    const auto grid = GetOutputSimulation(gPreview.colors.simulatesOutput, gPreview.colors.plates);
    if (!grid && gPreview.colors.plates.rgb == kAllChannels) return;
    ParallelRows(rows.count, [&](int64_t first, int64_t last) {
        const Rows<uint8_t> part =
            rows.Part(static_cast<int32_t>(first), static_cast<int32_t>(last - first));
        if (grid) {
            ApplyColorGrid<uint8_t>(*grid, part, part);
        } else {
            ShowRgbChannels(part, gPreview.colors.plates.rgb);
        }
    });
}

// What a frame looks like that is delivered as the source gives it.
void TakeBasePixels(const FrameSettings& frame, const RECT& area, RowBlock& pixels) {
    const Rows<uint8_t> base = CutRows(GetDibRows(gPreview.base), area);
    pixels.Reset(base.width, base.count, 3, 1);
    CopyChannels<uint8_t>(base, pixels.As<uint8_t>());
    if (frame.imageKind == kColorImageKind) return;
    const int filter = gGeneralSettings.specialColourFilter;
    ShowRgbChannels(pixels.As<uint8_t>(),
                    filter == 0 ? 0 : static_cast<uint8_t>(1 << (filter - 1)));
}

// `area` is what the pixels are for.
void PutIntoDisplay(const FramePixels& place, const RECT& area, const Rows<const uint8_t>& pixels) {
    const Rows<uint8_t> display = GetDibRows(gPreview.display);
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const FramePixels::Span span = place.Row(y);
        const int32_t first = std::max(span.first, area.left);
        const int32_t count = std::min(span.last, area.right) - first;
        if (count <= 0) continue;
        PackPreviewRows(CutRow(pixels, y - area.top, first - area.left, count),
                        CutRow(display, y, first, count));
    }
}

void RenderArea(const FrameSettings& frame, const RECT& area, RowBlock& pixels) {
    const PreviewFrame corrected(gPreview.quiet->Find(CurrentPreviewPicture(), frame), frame);
    if (!corrected.Render(area, pixels)) TakeBasePixels(frame, area, pixels);
}

// Answers the part of the display that changed.
RECT RenderFrameIntoPreview(const FrameSettings& frame, FrameLook look) {
    const FramePixels place(frame, GetPreviewGeometry());
    const RECT& area = place.Bounds();
    if (place.IsEmpty()) return {};
    if (look == FrameLook::kCorrected) {
        // Kept from call to call, as memory for a whole preview is slow to get.
        static RowBlock pixels;
        RenderArea(frame, area, pixels);
        ApplyPreviewColors(pixels.As<uint8_t>());
        PutIntoDisplay(place, area, pixels.As<uint8_t>());
        return area;
    }
    CopyDibRect(gPreview.plain, gPreview.display, area);
    if (look == FrameLook::kShaded) ShadeDibRect(gPreview.display, area, CurrentLight());
    return area;
}

std::optional<COLORREF> MeasureAt(const PackedDib& dib, POINT shown, int radius) {
    const std::optional<POINT> pixel = FindPreviewPixel(shown);
    if (!dib || !pixel) return std::nullopt;
    return AverageDibColor(dib, pixel->x, pixel->y, radius);
}

void LeaveImage() {
    FreePreviewBuffers();
    gPreview.isDamageTold = false;
}
const bool gLeavesWithImage = (SetImageLeavingAction(LeaveImage), true);

}  // namespace

bool HasPreview() { return static_cast<bool>(gPreview.picture); }
const PackedDib& PreviewDisplay() { return gPreview.display; }
const PackedDib& PreviewBase() { return gPreview.base; }
const PreviewPicture& CurrentPreviewPicture() { return gPreview.developed.Find(gPreview.picture); }
const PreviewPicture& UndevelopedPreviewPicture() { return gPreview.picture; }

PreviewGeometry GetPreviewGeometry() {
    PreviewGeometry geometry = gFrameSource.preview;
    geometry.area = {0, 0, gPreview.picture.Width(), gPreview.picture.Height()};
    geometry.visible = gPreview.picture.area;
    return geometry;
}

void SetPreviewSize(SIZE client) {
    PreviewGeometry& preview = WritableFrameSource().preview;
    preview = MakePreviewGeometry({0, 0, client.cx, client.cy}, preview.orientation,
                                  preview.imageWidth, preview.imageHeight, preview.visible);
}

bool IsPreviewZoomed() { return gFrameSource.preview.visible.has_value(); }

void FreePreviewBuffers() {
    ++gPreviewNumber;
    gEvaluator.reset();
    gPreview.quiet->Stop();
    ForgetOutsidePictures();
    gPreview.developed.Clear();
    gPreview.picture = {};
    gPreview.base = {};
    gPreview.plain = {};
    gPreview.display = {};
}

void SetFileChangeAction(void (*action)(const FramedPicture& before)) {
    gFileChangeAction = action;
}

PreviewResult ShowPreview(const PreviewWatch& watch) {
    if (!NoticeChangedFile()) return KeepPreview();
    std::optional<PreviewPicture> stored = LoadStoredPicture();
    if (!stored) return RebuildPreview(watch);
    FreePreviewBuffers();
    return TakePicture(std::move(*stored));
}

PreviewResult RebuildPreview(const PreviewWatch& watch) {
    if (!NoticeChangedFile()) return KeepPreview();
    FreePreviewBuffers();
    const int number = gPreviewNumber;
    if (!AllocatePreviewBuffers(WantedSize())) {
        ShowImageError(gCurrentImage.path, kNoMemoryForPreview);
        return PreviewResult::kFailed;
    }
    PreviewPicture picture;
    GrowingPreview growing(picture);
    const ImageError error = ReadPreviewPicture(
        gFrameSource.preview.VisiblePart(), WantedSize(), picture, [&](int32_t, int32_t last) {
            const bool isInterrupted = watch.isInterrupted && watch.isInterrupted();
            // The question lets windows work: they may have opened another picture or closed.
            if (isInterrupted || number != gPreviewNumber) return false;
            growing.Show(last);
            return number == gPreviewNumber;
        });
    if (number != gPreviewNumber) return PreviewResult::kInterrupted;
    const bool isDamaged = error == kReadDamagedPart;
    if (error != kNoImageError && error != kImageCancelled && !isDamaged) {
        FreePreviewBuffers();
        ShowImageError(gCurrentImage.path, error);
        return PreviewResult::kFailed;
    }
    // The next time the picture is shown whole.
    if (error == kNoImageError) SavePreviewToTempFile(CurrentFile(), picture);
    const PreviewResult result = TakePicture(std::move(picture));
    if (isDamaged && !std::exchange(gPreview.isDamageTold, true))
        ShowImageError(gCurrentImage.path, error);
    return error == kNoImageError ? result : PreviewResult::kInterrupted;
}

DoubleRect FindZoomedPart(const DoubleRect& area, ZoomMargin margin) {
    constexpr double kLargestEnlargement = 10;
    const ImageInfo& info = gCurrentImage.info.info;
    const double largestScale =
        kLargestEnlargement * std::max({double(info.xResolution), double(info.yResolution), 1.0});
    return StepPreviewZoom(gFrameSource.preview, area, margin, largestScale);
}

PreviewResult ZoomPreviewTo(const DoubleRect& area, ZoomMargin margin, const PreviewWatch& watch) {
    const DoubleRect visible = FindZoomedPart(area, margin);
    WritableFrameSource().preview.visible = visible;
    SavePreviewBox(gSessionFile, gOriginalKind, gGeneralSettings.internalNegative != 0, visible);
    return ShowPreview(watch);
}

PreviewResult ZoomPreviewOut(const PreviewWatch& watch) {
    WritableFrameSource().preview.visible.reset();
    return ShowPreview(watch);
}

double GetPreviewScaleFactor() {
    const double width = gFrameSource.preview.VisiblePart().width * GetSourceXResolution();
    return width > 0 ? WantedSize().cx / width : 1;
}

bool UpdatePreview(const FrameSettings& current, FrameLook look, OtherFrames others) {
    gEvaluator.reset();
    if (UpdateFilmBases()) RefreshPreviewFromStore();
    const FrameSettings frame = AsShown(current);
    const PreviewGeometry geometry = GetPreviewGeometry();
    const RECT place = ImageRectToPreviewRect(geometry.Unturned(), frame.frameRect);
    const auto overlaps = [&](const FrameSettings& other) {
        return DoRectsMeet(ImageRectToPreviewRect(geometry.Unturned(), other.frameRect), place);
    };
    if (!HasPreview()) return false;
    gPreview.quiet->Prepare(CurrentPreviewPicture(), frame);

    // The last frame lies at the bottom, the changed one on top.
    RECT changed;
    const auto second = gFrameList.empty() ? gFrameList.end() : std::next(gFrameList.begin());
    for (auto other = gFrameList.end(); others != OtherFrames::kNone && other != second;) {
        --other;
        if (others == OtherFrames::kAll || overlaps(*other)) {
            changed = JoinRects(changed, RenderFrameIntoPreview(*other, look));
        }
    }
    changed = JoinRects(changed, RenderFrameIntoPreview(frame, look));
    if (changed.right > changed.left) TheSessionView().PreviewChanged(changed);
    return std::any_of(second, gFrameList.end(), overlaps);
}

int GetPreviewVersion() { return gPreviewVersion; }

void RefreshPreviewFromStore() {
    gEvaluator.reset();
    ++gPreviewVersion;
    if (!HasPreview()) return;
    if (gPreview.developed.IsOutdated()) {
        gPreview.quiet->Stop();
        ForgetOutsidePictures();
        gPreview.developed.Develop(gPreview.picture);
    }
    UpdateFilmBases();
    std::optional<FrameSettings> current;
    if (!gFrameList.empty()) current = AsShown(gFrameList.front());
    const PreviewPicture& developed = CurrentPreviewPicture();
    if (current) gPreview.quiet->Prepare(developed, *current);
    const PreviewPicture& picture = current ? gPreview.quiet->Find(developed, *current) : developed;
    const FrameSettings* const film = current ? &*current : nullptr;
    RenderPreviewBase(picture, film, GetDibRows(gPreview.base));
    if (picture.IsDeep()) {
        CopyDibPixels(gPreview.base, gPreview.plain);
    } else {
        RenderPlainPreview(picture, film, GetDibRows(gPreview.plain));
    }
    CopyDibPixels(gPreview.plain, gPreview.display);
    ShadeDib(gPreview.display, CurrentLight());
    for (auto frame = gFrameList.rbegin(); frame != gFrameList.rend(); ++frame) {
        const bool isCurrent = &*frame == &gFrameList.front();
        RenderFrameIntoPreview(isCurrent ? *current : *frame, FrameLook::kCorrected);
    }
    TheSessionView().PreviewChanged(GetDibRect(gPreview.display));
}

bool RenderFramePixels(const FrameSettings& frame, RECT& area, RowBlock& pixels) {
    const FramePixels place(frame, GetPreviewGeometry());
    if (!HasPreview() || place.IsEmpty()) return false;
    area = place.Bounds();
    RenderArea(frame, area, pixels);
    return true;
}

void ShowFramePixels(const FrameSettings& frame, const RECT& area, const RowBlock& pixels,
                     const RECT& changed) {
    const FramePixels place(frame, GetPreviewGeometry());
    RECT part = area;
    ClipRect(part, changed);
    ClipRect(part, GetDibRect(gPreview.display));
    if (IsRectEmpty(part)) return;
    const Rows<const uint8_t> painted =
        CutRows(pixels.As<uint8_t>(), {part.left - area.left, part.top - area.top,
                                       part.right - area.left, part.bottom - area.top});
    RowBlock shown;
    shown.Reset(painted.width, painted.count, painted.planes, 1);
    CopyChannels<uint8_t>(painted, shown.As<uint8_t>());
    ApplyPreviewColors(shown.As<uint8_t>());
    PutIntoDisplay(place, part, shown.As<uint8_t>());
    TheSessionView().PreviewChanged(part);
}

bool FinishPreviewWork() {
    if (!gPreview.quiet->TakeResult()) return false;
    RefreshPreviewFromStore();
    return true;
}

const PreviewColors& GetPreviewColors() { return gPreview.colors; }

void SetPreviewColors(const PreviewColors& colors) {
    if (colors == gPreview.colors) return;
    gPreview.colors = colors;
    RefreshPreviewFromStore();
    TheSessionView().SettingsChanged();  // titles name them
}

std::optional<POINT> FindPreviewPixel(POINT shown) {
    const RECT& area = gFrameSource.preview.area;
    UnmirrorPointInBounds(shown, area, gFrameSource.preview.orientation);
    const bool isInside =
        shown.x >= 0 && shown.y >= 0 && shown.x < area.right && shown.y < area.bottom;
    if (!isInside || !HasPreview()) return std::nullopt;
    // The pixel under the middle of the shown one.
    const auto scale = [](int32_t place, int32_t shownSize, int32_t size) {
        return static_cast<int32_t>((2 * int64_t{place} + 1) * size / (2 * int64_t{shownSize}));
    };
    return POINT{scale(shown.x, area.right, gPreview.picture.Width()),
                 scale(shown.y, area.bottom, gPreview.picture.Height())};
}

std::optional<COLORREF> MeasurePreviewBase(POINT shown, int radius) {
    return MeasureAt(gPreview.base, shown, radius);
}

std::optional<COLORREF> MeasurePreviewDisplay(POINT shown, int radius) {
    return MeasureAt(gPreview.display, shown, radius);
}

std::optional<COLORREF> MeasurePlainPreview(POINT shown, int radius) {
    return MeasureAt(gPreview.plain, shown, radius);
}

std::optional<std::array<uint16_t, 3>> AveragePreviewPatch(POINT shown, int radius) {
    const std::optional<POINT> pixel = FindPreviewPixel(shown);
    if (!gPreview.picture.IsDeep() || !pixel) return std::nullopt;
    const Rows<const uint16_t> rows = CurrentPreviewPicture().rows.As<uint16_t>();
    const int32_t left = std::max(pixel->x - radius, 0);
    const int32_t right = std::min(pixel->x + radius + 1, rows.width);
    const int32_t top = std::max(pixel->y - radius, 0);
    const int32_t bottom = std::min(pixel->y + radius + 1, rows.count);
    std::array<uint16_t, 3> means{};
    for (int plane = 0; plane < 3; ++plane) {
        uint64_t sum = 0;
        for (int32_t y = top; y < bottom; ++y) {
            for (int32_t x = left; x < right; ++x) sum += rows.At(x, y, plane);
        }
        const uint64_t count = uint64_t(right - left) * uint64_t(bottom - top);
        means[plane] = static_cast<uint16_t>((sum + count / 2) / count);
    }
    return means;
}

COLORREF EvaluateFramePipeline(COLORREF color, std::optional<POINT> shown) {
    if (!HasPreview() || gFrameList.empty()) return color;
    const FrameSettings& frame = gFrameList.front();
    if (!gEvaluator || !gEvaluator->IsFor(frame)) gEvaluator.emplace(frame);
    return gEvaluator->corrected.Evaluate(color, shown ? FindPreviewPixel(*shown) : std::nullopt);
}

COLORREF EvaluateFrame(const FrameSettings& frame, COLORREF color, POINT shown) {
    if (!HasPreview()) return color;
    return PreviewFrame(CurrentPreviewPicture(), frame).Evaluate(color, FindPreviewPixel(shown));
}

}  // namespace qm
