/*
 * Cuts the wanted area out of the picture, brings it to grey where it has colours and hands it to
 * one of four searches. The direct ones work on the tones; the other two share an edge map and the
 * line pieces traced in it, and assemble frames as a strip or by format. Each search sees the
 * cut-out alone, so the corners are moved back to the picture's coordinates at the end.
 */
#include "engine/detect/film_detector.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "engine/base/geometry/rects.h"
#include "engine/base/threads/parallel.h"
#include "engine/detect/direct_search.h"
#include "engine/detect/edge_map.h"
#include "engine/detect/strip_matcher.h"
#include "engine/image/row_block.h"
#include "engine/image/row_views.h"

namespace qm {
namespace {

// Dark tones are spread, since film has most of its pictures there.
RowBlock MakeGray8Copy(const Rows<const uint8_t>& picture) {
    constexpr int kBrightest = 3 * 255;
    std::array<uint8_t, kBrightest + 1> tones;
    // The root lifts dark tones: a sum of 191, a quarter of full brightness, becomes 122. Sums of
    // 0 and 1 would fall below zero and are held at 0; 765 gives 255.
    for (int sum = 0; sum <= kBrightest; ++sum)
        tones[sum] =
            static_cast<uint8_t>(std::max(0.0, 265 * std::sqrt(double(sum) / kBrightest) - 10));
    RowBlock grey;
    grey.Reset(picture.width, picture.count, 1, 1);
    const Rows<uint8_t> out = grey.As<uint8_t>();
    ParallelRows(
        picture.count,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y)
                for (int32_t x = 0; x < picture.width; ++x)
                    out.At(x, y) =
                        tones[picture.At(x, y, 0) + picture.At(x, y, 1) + picture.At(x, y, 2)];
        },
        64);
    return grey;
}

std::vector<FilmFrameQuad> SearchGrey(const Rows<const uint8_t>& grey, const FilmSearch& search,
                                      const FrameProgressCallback& progress) {
    if (search.isDirect) {
        const FilmFormat format = search.formats.empty() ? FilmFormat{} : search.formats[0];
        // The width must be the longer side: 36 x 24 passes, while 24 x 36 goes to the general
        // direct search.
        const bool is35mm =
            format.width >= 34 && format.width <= 36 && format.height >= 22 && format.height <= 24;
        return search.isStrip35mm && is35mm ? SearchFrames35mm(grey, search.dpi, format)
                                            : SearchFramesDirect(grey, search.dpi, format);
    }
    EdgeMap edges = ComputeEdgeMap(grey);
    std::vector<LineSegment> segments =
        FindFrameCandidates(edges, search.dpi, search.axisAlignedOnly, progress);
    // 10 pixels at 254 dpi. The search by format also takes this as its tolerance.
    const int32_t millimetre = RoundToPixel(search.dpi / kMillimetresPerInch);
    if (search.isStrip35mm) return MatchFrames35mmStrip(grey, segments, search.dpi, millimetre);
    return MatchFramesByFormat(
        grey, std::move(segments),
        {search.dpi, double(millimetre), search.formats, search.verifyFrames, search.averagePairs},
        progress);
}

}  // namespace

std::vector<FilmFrameQuad> DetectFilmFrames(const Rows<const uint8_t>& picture,
                                            const FilmSearch& search,
                                            const FrameProgressCallback& progress) {
    RECT area = search.area;
    ClipRect(area, {0, 0, picture.width, picture.count});
    // A resolution that is NaN or infinite ends here, before sizes in pixels are made from it.
    if (!std::isfinite(search.dpi) || search.dpi <= 0 || area.left >= area.right ||
        area.top >= area.bottom)
        return {};
    // The direct searches aren't given the callback, so with them this is the one report.
    if (progress) progress(0);
    const Rows<const uint8_t> part = CutRows(picture, area);
    std::vector<FilmFrameQuad> quads;
    // A picture with fewer than three planes is searched in place, without the curve for dark
    // tones.
    if (part.planes < 3) {
        quads = SearchGrey(part, search, progress);
    } else {
        const RowBlock grey = MakeGray8Copy(part);
        quads = SearchGrey(grey.As<uint8_t>(), search, progress);
    }
    // With an area that begins at column 100, a corner at 40 becomes 140.
    for (FilmFrameQuad& quad : quads)
        for (POINT& corner : quad.corners) OffsetPoint(corner, area.left, area.top);
    return quads;
}

}  // namespace qm
