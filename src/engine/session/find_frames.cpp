#include "engine/session/find_frames.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/color/working_space.h"
#include "engine/detect/chart_corners.h"
#include "engine/detect/film_detector.h"
#include "engine/detect/frame_detector.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_quads.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/session_frames.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/preview_picture.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_edits.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/preferences_document.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

constexpr int kFindingFrames = 16060;  // text

// The part of the image that is searched, without corrections and as it lies in its file.
struct SearchedPicture {
    PackedDib bitmap;
    DoubleRect area;  // of the image, in inches

    Rows<const uint8_t> Pixels() const { return GetDibRows(bitmap); }
    // Of the original.
    double WidthInches() const { return area.width * GetOriginalScale(); }
    double HeightInches() const { return area.height * GetOriginalScale(); }
    double Dpi() const { return Pixels().width / WidthInches(); }
    PreviewGeometry Geometry() const {
        PreviewGeometry geometry = gFrameSource.preview.Unturned();
        geometry.area = {0, 0, Pixels().width, Pixels().count};
        geometry.visible = area;
        return geometry;
    }
};

// So many pixels for each inch of the original, or all that the file has.
SIZE FindSizeAt(double dpi, const DoubleRect& area) {
    constexpr double kMostPixels = 16e6;
    const ImageInfo& info = gCurrentImage.info.info;
    const double scale = GetOriginalScale();
    const double width = std::min(dpi * scale, double(info.xResolution)) * area.width;
    const double height = std::min(dpi * scale, double(info.yResolution)) * area.height;
    const double share = std::min(1.0, std::sqrt(kMostPixels / (width * height)));
    return {std::max(static_cast<int32_t>(width * share), 1),
            std::max(static_cast<int32_t>(height * share), 1)};
}
// The detectors need them to see the edges of film.
SIZE FindFilmSize(const DoubleRect& area) { return FindSizeAt(150, area); }

// Single pixels of a large scan would have all of its grain: more of them are read, and averaged.
bool ReadFilm(const DoubleRect& area, PreviewPicture& picture) {
    constexpr double kAllPixels = 1e6;  // an inch
    if (ReadDevelopedPicture(area, FindSizeAt(kAllPixels, area), picture) != kNoImageError)
        return false;
    picture = ScalePreviewPicture(std::move(picture), FindFilmSize(area));
    return true;
}

SearchedPicture RenderSearchedPicture(const PreviewPicture& picture) {
    SearchedPicture searched{CreateDib({picture.Width(), picture.Height()}), picture.area};
    // Negatives too are searched as the scan has them.
    const uint8_t isNegative =
        std::exchange(WritableGeneralSettings().internalNegative, uint8_t{0});
    if (searched.bitmap && !RenderPlainPreview(picture, nullptr, GetDibRows(searched.bitmap)))
        searched.bitmap = {};
    WritableGeneralSettings().internalNegative = isNegative;
    return searched;
}

// What the preview shows, film in the detail that suits it. Without pixels when that fails.
SearchedPicture ReadSearchedPicture(bool isFilm) {
    const PreviewPicture& preview = CurrentPreviewPicture();
    if (!preview) return {};
    PreviewPicture film;
    return RenderSearchedPicture(isFilm && ReadFilm(preview.area, film) ? film : preview);
}

FrameSearch ChooseSearch(bool isFilm) {
    if (!isFilm) return FrameSearch::kReflective;
    return gGeneralSettings.internalNegative ? FrameSearch::kInverted : FrameSearch::kTransparent;
}

QuadList FindPictures(const SearchedPicture& picture, FrameSearch search) {
    constexpr double kCmPerInch = 2.54;
    const Rows<const uint8_t> rows = picture.Pixels();
    QuadList quads = DetectFramesAndTargets(rows, picture.WidthInches() * kCmPerInch,
                                            picture.HeightInches() * kCmPerInch, search, {},
                                            GetWorkingSpace(gGeneralSettings));
    // The answer when there was nothing.
    if (quads == QuadList{MakeQuadFromRect({0, 0, rows.width - 1, rows.count - 1})}) quads.clear();
    return quads;
}

QuadList FindFilmFrames(const SearchedPicture& picture, const FramePreset& preset,
                        const FrameProgressCallback& progress = {}) {
    const Rows<const uint8_t> rows = picture.Pixels();
    FilmSearch search{std::trunc(picture.Dpi()), {0, 0, rows.width, rows.count}, {preset.frame}};
    search.isStrip35mm = preset.isStrip;
    QuadList quads;
    const auto find = [&] {
        for (const FilmFrameQuad& quad : DetectFilmFrames(rows, search, progress))
            quads.push_back(quad.Outline());
    };
    if (preset.windows.empty()) {
        find();
        return quads;
    }
    search.isDirect =
        preset.frame.width > 0 && preset.frame.height > 0 && preset.isSlide != preset.isStrip;
    const double across = picture.Dpi() / kMillimetresPerInch;
    const double down = rows.count / picture.HeightInches() / kMillimetresPerInch;
    for (const DoubleRect& window : preset.windows) {
        search.area = {static_cast<int32_t>(window.x * across),
                       static_cast<int32_t>(window.y * down),
                       static_cast<int32_t>((window.x + window.width) * across),
                       static_cast<int32_t>((window.y + window.height) * down)};
        find();
    }
    return quads;
}

// Takes off a turned frame what reaches out of the image.
DoubleRect ClampTurnedRect(DoubleRect rect, double angle) {
    const DoubleRect box = RotateFrameRect(rect, angle);
    const double left = std::max(-box.x, 0.0);
    const double top = std::max(-box.y, 0.0);
    const double right = std::max(box.x + box.width - gCurrentImage.width, 0.0);
    const double bottom = std::max(box.y + box.height - gCurrentImage.height, 0.0);
    const double cosine = std::cos(angle);
    const double width = std::max(rect.width - (left + right) / cosine, 0.0);
    const double height = std::max(rect.height - (top + bottom) / cosine, 0.0);
    return {rect.x + (rect.width - width) / 2 + (left - right) / 2,
            rect.y + (rect.height - height) / 2 + (top - bottom) / 2, width, height};
}

// How frames lie on the quads that were found.
struct Placing {
    bool isTurned = true;
    int inset = 0;         // percent of the frame, on each side
    bool isStrip = false;  // the frames of each strip lie alike
};

// False when too little remains.
bool PlaceFrameOnQuad(FrameSettings& frame, const PointList& quad, const SearchedPicture& picture,
                      const Placing& placing) {
    constexpr int32_t kFewestPixels = 10;
    const PreviewGeometry geometry = picture.Geometry();
    if (!SetFrameFromQuad(frame, quad, geometry)) return false;
    const double angle = placing.isTurned ? double(frame.fineRotation) : 0;
    DoubleRect rect = placing.isTurned ? frame.unrotatedRect : frame.frameRect;
    const double inset = placing.inset / 50.0;  // both sides together
    ShrinkDoubleRect(rect, inset, inset);
    rect = ClampTurnedRect(rect, angle);
    const RECT pixels = ImageRectToPreviewRect(geometry, rect);
    if (GetRectWidth(pixels) <= kFewestPixels || GetRectHeight(pixels) <= kFewestPixels)
        return false;
    PlaceFrame(frame, rect, angle);
    return true;
}

bool ShowSamePicture(const FrameSettings& a, const FrameSettings& b) {
    constexpr double kLeastInCommon = 0.7;
    const auto area = [](const DoubleRect& rect) { return rect.width * rect.height; };
    const double common = area(IntersectDoubleRects(a.unrotatedRect, b.unrotatedRect));
    return common > kLeastInCommon * std::max(area(a.unrotatedRect), area(b.unrotatedRect));
}

// Corners are known to two pixels, which turns a short frame by half a degree. The middles of the
// outermost frames tell how a strip lies. Those of one strip follow each other.
void StraightenStrips(std::vector<FrameSettings>& frames) {
    const auto middle = [](const FrameSettings& frame) {
        const DoubleRect& rect = frame.unrotatedRect;
        return std::pair(rect.x + rect.width / 2, rect.y + rect.height / 2);
    };
    const auto isNext = [&](const FrameSettings& frame, const FrameSettings& next) {
        double along = std::abs(middle(next).first - middle(frame).first);
        double across = std::abs(middle(next).second - middle(frame).second);
        const auto [breadth, length] =
            std::minmax({frame.unrotatedRect.width, frame.unrotatedRect.height});
        if (frame.unrotatedRect.height > frame.unrotatedRect.width) std::swap(along, across);
        return across < breadth / 2 && along < 2 * length;
    };
    for (auto first = frames.begin(); first != frames.end();) {
        auto last = first;
        while (std::next(last) != frames.end() && isNext(*last, *std::next(last))) ++last;
        const double dx = middle(*last).first - middle(*first).first;
        const double dy = middle(*last).second - middle(*first).second;
        const double angle = std::abs(dx) > std::abs(dy) ? -std::atan(dy / dx) : std::atan(dx / dy);
        for (const auto end = std::next(last); first != end; ++first) {
            if (dx != 0 || dy != 0)
                PlaceFrame(*first, ClampTurnedRect(first->unrotatedRect, angle), angle);
        }
    }
}

void RemoveOldFrames(size_t newFrames) {
    // Only the current frame can be removed; it comes back to its place at the end.
    while (gFrameList.size() > newFrames) {
        gFrameList.splice(gFrameList.begin(), gFrameList, std::prev(gFrameList.end()));
        if (!RemoveHeadFrame(gFrameList)) return;
    }
}

// Frames on the quads that could be pictures; on a zoomed preview on the largest one.
std::vector<FrameSettings> MakePlaces(const QuadList& quads, const SearchedPicture& picture,
                                      const Placing& placing) {
    std::vector<FrameSettings> places;
    for (const PointList& quad : quads) {
        FrameSettings place;
        if (PlaceFrameOnQuad(place, quad, picture, placing)) places.push_back(place);
    }
    if (placing.isTurned && placing.isStrip) StraightenStrips(places);
    if (IsPreviewZoomed() && !places.empty()) {
        // Smaller ones may be neighbours that the edge of the preview cuts off.
        const auto area = [](const FrameSettings& place) {
            return place.unrotatedRect.width * place.unrotatedRect.height;
        };
        places = {*std::ranges::max_element(places, {}, area)};
    }
    return places;
}

// Replaces the frames; on a zoomed preview one is added. False without places. `keepsWork`: on
// frames that are there already.
bool MakeFrames(const std::vector<FrameSettings>& places, bool keepsWork) {
    if (places.empty()) return false;
    SaveFrameSnapshot();
    // The first one that was found becomes the current frame and the first file.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
        // Whoever looks for a missing picture must not lose what was done to the others.
        const auto known = std::ranges::find_if(gFrameList, [&](const FrameSettings& frame) {
            return keepsWork && CanBeTurned(frame) && ShowSamePicture(frame, *place);
        });
        if (known != gFrameList.end()) {
            gFrameList.splice(gFrameList.begin(), gFrameList, known);
        } else {
            AddFrame(gFrameList, gDefaultFrameSettings, place->unrotatedRect);
        }
        PlaceFrame(gFrameList.front(), place->unrotatedRect, double{place->fineRotation});
    }
    if (!IsPreviewZoomed()) RemoveOldFrames(places.size());
    SelectTonesOfCurrentFrame();
    return true;
}

std::vector<FrameSettings> FindPlaces(const FramePreset& preset, bool areTurned) {
    std::optional<StatusScope> status(kFindingFrames);
    const bool usesFormat =
        preset.windows.empty() ? preset.frame == kSlideWindow : preset.frame != FilmFormat{};
    // All sizes are those of film: whoever asks for one has film, also where the palette says
    // prints.
    const bool isFilm = gOriginalKind.transparent || preset != AnyPictures();
    const SearchedPicture picture = ReadSearchedPicture(isFilm);
    QuadList quads;
    if (picture.bitmap)
        quads = usesFormat ? FindFilmFrames(picture, preset)
                           : FindPictures(picture, ChooseSearch(isFilm));
    status.reset();
    return MakePlaces(
        quads, picture,
        {preset.windows.empty() && areTurned,
         UsableNumber(gGeneralSettings, &GeneralSettings::internalFindFrameInset), preset.isStrip});
}

}  // namespace

bool FindImageFrames(const FramePreset& preset) {
    return MakeFrames(FindPlaces(preset, CanBeTurned(gDefaultFrameSettings)), true);
}

size_t PlaceOnlyFrame(const FramePreset& preset) {
    const std::vector<FrameSettings> places = FindPlaces(preset, CanBeTurned(CurrentFrame()));
    if (places.size() != 1) return places.size();
    SaveFrameSnapshot();
    PlaceFrame(CurrentFrame(), places[0].unrotatedRect, double{places[0].fineRotation});
    return 1;
}

bool FindPrintedChart() {
    const SearchedPicture picture = ReadSearchedPicture(false);
    if (!picture.bitmap) return false;
    QuadList quads = FindPictures(picture, FrameSearch::kLargeReflective);
    const PreviewPicture& preview = CurrentPreviewPicture();
    if (quads.size() == 1 && preview.IsDeep())
        quads[0] = RefineChartCorners(preview.rows.As<uint16_t>(), quads[0]);
    return MakeFrames(MakePlaces(quads, picture, {CanBeTurned(gDefaultFrameSettings)}), false);
}

std::optional<FrameSettings> PlaceFrameOnSlide(const FrameSettings& frame) {
    constexpr int kLargestInset = 25;  // percent
    const DoubleRect image{0, 0, gCurrentImage.width, gCurrentImage.height};
    PreviewPicture whole;
    if (!ReadFilm(image, whole)) return {};
    const SearchedPicture picture = RenderSearchedPicture(whole);
    if (!picture.bitmap) return {};
    const QuadList quads = FindFilmFrames(picture, {0, kSlideWindow}, StepProgressTo);
    // Of several the others would be missing, and of a print only a piece would remain.
    if (quads.size() != 1) return {};
    // A slide at the edge may need a larger inset to lie inside the image.
    for (int inset = UsableNumber(gGeneralSettings, &GeneralSettings::internalFindFrameInset);;
         ++inset) {
        PointList quad = quads[0];
        if (inset != 0) ScalePolygonAboutCentroid(quad, inset / 100.0);
        FrameSettings placed = frame;
        if (!SetFrameFromQuad(placed, quad, picture.Geometry())) return {};
        if (!CanBeTurned(frame)) ResetFrameRotation(placed);
        if (IsDoubleRectInside(placed.frameRect, image)) return placed;
        if (inset >= kLargestInset) return {};
    }
}

void CopySettingsToAllFrames() {
    SaveFrameSnapshot();
    const FrameSettings& from = CurrentFrame();
    for (FrameSettings& frame : gFrameList) {
        if (&frame == &from) continue;
        const FrameSettings old = frame;
        frame = from;
        KeepPlace(old, frame);
        KeepNameAndRetouching(old, frame);
    }
}

}  // namespace qm
