#include "engine/preview/film_base.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/base/session_value.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/image_error.h"
#include "engine/preview/developed_picture.h"
#include "engine/preview/frame_pixels.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_frame.h"
#include "engine/preview/preview_levels.h"
#include "engine/preview/stored_preview.h"
#include "engine/raw/develop_engine.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

constexpr size_t kMostRemembered = 200;
constexpr int32_t kMeasuredSide = 1000;  // of pictures that are read for measuring alone
// Left out, since the holder of the film may show there. Not the inset of the options: jobs that
// wait would become other pictures when it is changed.
constexpr int kHolderPercent = 10;

float gTolerance = kLargestFilmTolerance;
std::optional<FilmLevels> gChosen;

struct Measurement {
    DoubleRect place;
    float rotation = 0;
    float tolerance = 0;
    int inset = 0;
    std::array<float, 8> filmMask{};

    bool IsFor(const FrameSettings& frame) const {
        return place == frame.frameRect && rotation == frame.fineRotation &&
               tolerance == gFilmTolerance && inset == gGeneralSettings.autoAutoFrameInset;
    }
};

// Of a picture of 8 bits.
struct PairsMeasurement {
    DoubleRect place;
    float rotation = 0;
    FilmLevels levels{};

    bool IsFor(const FrameSettings& frame) const {
        return place == frame.frameRect && rotation == frame.fineRotation;
    }
};

// The factors depend on everything that turns the negative.
struct CastMeasurement {
    DoubleRect place;
    float rotation = 0;
    std::array<float, 8> filmMask{};
    float position = 0;
    std::shared_ptr<const FilmProfile> film;
    std::array<float, 3> factors{};

    bool IsLike(const CastMeasurement& other) const {
        const bool hasSameFilm = film && other.film ? *film == *other.film : film == other.film;
        return place == other.place && rotation == other.rotation && filmMask == other.filmMask &&
               position == other.position && hasSameFilm;
    }
};

// The whole of it, small.
struct WholePicture {
    PreviewPicture picture;
    PreviewGeometry geometry;
};

// Of the picture with this path and file, developed like this.
struct MeasuredPicture {
    std::string path;
    FileMark file;
    RawDevelopSettings development;
    std::vector<Measurement> frames;
    std::vector<CastMeasurement> casts;
    std::vector<PairsMeasurement> pairs;
    // For frames that a zoomed preview shows in part; null until one has to be measured.
    std::shared_ptr<const WholePicture> whole;

    bool IsOpen() const { return path == gCurrentImage.path && file == gCurrentImage.file; }
};
MeasuredPicture gMeasured;
const SessionValue kMeasuredValue(gMeasured);

void ForgetOtherPictures() {
    const RawDevelopSettings& development = gRawDevelopEngine.settings;
    if (gMeasured.IsOpen() && gMeasured.development == development) return;
    gMeasured = {gCurrentImage.path, gCurrentImage.file, development, {}, {}, {}, {}};
}

template <class Value>
void Remember(std::vector<Value>& values, const Value& value) {
    if (values.size() == kMostRemembered) values.erase(values.begin());
    values.push_back(value);
}

std::optional<FilmLevels> FindMeasuredPairs(const FrameSettings& frame) {
    const auto known = std::ranges::find_if(
        gMeasured.pairs, [&](const PairsMeasurement& measured) { return measured.IsFor(frame); });
    return known == gMeasured.pairs.end() ? std::nullopt : std::optional(known->levels);
}

void RememberPairs(const FrameSettings& frame, const FilmLevels& levels) {
    Remember(gMeasured.pairs, PairsMeasurement{frame.frameRect, frame.fineRotation, levels});
}

void RememberMask(const FrameSettings& frame) {
    Remember(gMeasured.frames, Measurement{frame.frameRect, frame.fineRotation, gFilmTolerance,
                                           gGeneralSettings.autoAutoFrameInset, frame.filmMask});
}

// Every so many pixels, which is enough for means and quick while a slider moves.
PreviewPicture ThinOut(const PreviewPicture& picture) {
    constexpr int32_t kLongestSide = 250;
    const int32_t step = 1 + std::max(picture.Width(), picture.Height()) / kLongestSide;
    const Rows<const uint16_t> from = std::as_const(picture.rows).As<uint16_t>();
    PreviewPicture thin;
    thin.area = picture.area;
    thin.rows.Reset((from.width + step - 1) / step, (from.count + step - 1) / step, from.planes,
                    sizeof(uint16_t));
    const Rows<uint16_t> to = thin.rows.As<uint16_t>();
    for (int32_t y = 0; y < to.count; ++y) {
        for (int32_t plane = 0; plane < to.planes; ++plane) {
            for (int32_t x = 0; x < to.width; ++x)
                to.Row(y, plane)[x] = from.At(x * step, y * step, plane);
        }
    }
    return thin;
}

// How far each colour of the converted frame lies below the mean of all.
std::array<float, 3> MeasureCast(const PreviewPicture& shown, PreviewGeometry geometry,
                                 FrameSettings frame) {
    const PreviewPicture picture = ThinOut(shown);
    geometry.area = {0, 0, picture.Width(), picture.Height()};
    constexpr float kSmallest = 0.75F;
    constexpr float kLargest = 1.33F;
    frame.filmChannelFactors = {1, 1, 1};
    const PackedDib pixels = CreateDib({picture.Width(), picture.Height()});
    if (!pixels || !RenderPreviewBase(picture, &frame, GetDibRows(pixels))) return {1, 1, 1};
    const FramePixels place(frame, geometry, gGeneralSettings.autoAutoFrameInset);
    const Rows<uint8_t> rows = GetDibRows(pixels);
    std::array<int64_t, 3> sums{};
    for (int32_t y = place.Bounds().top; y < place.Bounds().bottom; ++y) {
        const FramePixels::Span span = place.Row(y);
        for (int32_t x = span.first; x < span.last; ++x) {
            for (int c = 0; c < 3; ++c) sums[c] += rows.At(x, y, c);
        }
    }
    const double mean = static_cast<double>(sums[0] + sums[1] + sums[2]) / 3;
    std::array<float, 3> factors{1, 1, 1};
    for (size_t c = 0; c < 3; ++c) {
        if (sums[c] > 0)
            factors[c] = std::clamp(static_cast<float>(mean / static_cast<double>(sums[c])),
                                    kSmallest, kLargest);
    }
    return factors;
}

// A small picture of an area of the file.
bool ReadMeasuredPicture(const DoubleRect& area, PreviewGeometry& geometry,
                         PreviewPicture& picture) {
    const ImageInfo& info = gCurrentImage.info.info;
    const double width = info.width * area.width / gCurrentImage.width;
    const double height = info.height * area.height / gCurrentImage.height;
    const double scale = std::min(1.0, kMeasuredSide / std::max({width, height, 1.0}));
    const auto length = [&](double side) {
        return std::max(1, static_cast<int32_t>(std::lround(side * scale)));
    };
    const SIZE size{length(width), length(height)};
    geometry.imageWidth = gCurrentImage.width;
    geometry.imageHeight = gCurrentImage.height;
    geometry.visible = area;
    geometry.area = {0, 0, size.cx, size.cy};
    return ReadDevelopedPicture(area, size, picture) == kNoImageError;
}

const WholePicture* FindWholePicture() {
    if (!gMeasured.whole) {
        const auto whole = std::make_shared<WholePicture>();
        const DoubleRect all{0, 0, gCurrentImage.width, gCurrentImage.height};
        // It was seen before somebody zoomed, and is there at once.
        if (const auto stored = LoadPreviewFromTempFile(PreviewFile::kWhole)) {
            DevelopedPicture developed;
            developed.Develop(*stored);
            whole->picture = developed.Find(*stored);
            whole->geometry = MakePreviewGeometry({0, 0, stored->Width(), stored->Height()}, {},
                                                  all.width, all.height);
        } else if (!ReadMeasuredPicture(all, whole->geometry, whole->picture)) {
            return nullptr;
        }
        gMeasured.whole = whole;
    }
    return gMeasured.whole.get();
}

// A detail has a cast of its own.
std::array<float, 3> MeasureCastOfFrame(const PreviewPicture& shown,
                                        const PreviewGeometry& geometry,
                                        const FrameSettings& frame) {
    const WholePicture* const whole =
        IsWholeFrameShown(frame, geometry) ? nullptr : FindWholePicture();
    return whole ? MeasureCast(whole->picture, whole->geometry, frame)
                 : MeasureCast(shown, geometry, frame);
}

CastMeasurement DescribeCast(const FrameSettings& frame) {
    return {frame.frameRect,
            frame.fineRotation,
            frame.filmMask,
            frame.filmProfilePosition,
            LoadFilmProfile(frame.filmProfileId, FilmFamilyText(frame.filmFamilyCode)),
            frame.filmChannelFactors};
}

void UpdateCastFactors(const PreviewPicture& picture, const PreviewGeometry& geometry,
                       FrameSettings& frame) {
    if (!frame.filmColorCastRemoval) return;
    CastMeasurement wanted = DescribeCast(frame);
    const auto known = std::ranges::find_if(gMeasured.casts,
                                            [&](const auto& cast) { return cast.IsLike(wanted); });
    if (known != gMeasured.casts.end()) {
        frame.filmChannelFactors = known->factors;
        return;
    }
    frame.filmChannelFactors = wanted.factors = MeasureCastOfFrame(picture, geometry, frame);
    Remember(gMeasured.casts, wanted);
}

// A zoomed preview may not show all of a frame that was never measured. What is delivered would be
// measured on the file then, and so is this.
std::optional<std::array<float, 8>> MeasureShownFilm(const PreviewPicture& shown,
                                                     const FrameSettings& frame) {
    const auto film = MeasureFrameWhiteBlack(shown, GetPreviewGeometry(), frame, gFilmTolerance);
    if (film || frame.filmMask != kUnmeasuredFilmMask) return film;
    const WholePicture* const whole = FindWholePicture();
    return whole ? MeasureFrameWhiteBlack(whole->picture, whole->geometry, frame, gFilmTolerance)
                 : std::nullopt;
}

LevelHistograms CountLevels(const PreviewPicture& picture, const FramePixels& place) {
    LevelHistograms levels;
    const Rows<const uint8_t> rows = std::as_const(picture.rows).As<uint8_t>();
    for (int32_t y = place.Bounds().top; y < place.Bounds().bottom; ++y) {
        const FramePixels::Span span = place.Row(y);
        for (int32_t x = span.first; x < span.last; ++x) {
            int sum = 0;
            for (int c = 0; c < 3; ++c) {
                const uint8_t level = rows.At(x, y, c);
                ++levels.counts[LevelHistograms::kRed + c][level];
                sum += level;
            }
            const auto mean = static_cast<size_t>(sum / 3);
            ++levels.counts[LevelHistograms::kGrey][mean];
            ++levels.counts[LevelHistograms::kMean][mean];
        }
    }
    return levels;
}

}  // namespace

const float& gFilmTolerance = gTolerance;
const SessionValue kFilmToleranceValue(gTolerance, WhileLent::kSame,
                                       [] { return kLargestFilmTolerance; });
void SetFilmTolerance(float part) { gTolerance = part; }

const std::optional<FilmLevels>& gChosenFilmBase = gChosen;
const SessionValue kChosenFilmBaseValue(gChosen, WhileLent::kNew);
void ChooseFilmBase(const std::optional<FilmLevels>& levels) {
    gChosen = levels;
    std::ranges::copy(levels.value_or(kDefaultFilmBase), WritableGeneralSettings().filmBasePairs);
}

bool IsFilmMeasured() {
    return gGeneralSettings.internalNegative && !gGeneralSettings.internalNegativeNikon &&
           gCurrentImage.isDeep;
}

std::optional<std::array<double, 3>> MeasureFilmPlace(const FrameSettings& frame, POINT shown) {
    constexpr int kRadius = 2;
    constexpr double kByteGamma = 2.2;
    std::array<double, 3> places{};
    const bool isDeep = gCurrentImage.isDeep;
    const std::optional<POINT> pixel = FindPreviewPixel(shown);
    if (!pixel) return std::nullopt;
    const auto deep = AveragePreviewPatch(shown, kRadius);
    if (isDeep && !deep) return std::nullopt;
    const double gamma =
        isDeep ? SourceGetImageGamma().value_or(gGeneralSettings.generalGamma48Bit) : kByteGamma;
    for (size_t c = 0; c < 3; ++c) {
        const auto light = [&](double value) { return std::pow(value, gamma); };
        const auto base = [&](size_t end) {
            const size_t i = 2 * c + 2 + end;
            return light(isDeep ? double(frame.filmMask[i])
                                : gGeneralSettings.filmBasePairs[i] / 255.0);
        };
        const double sample = isDeep ? (*deep)[c] / 65535.0
                                     : std::as_const(CurrentPreviewPicture().rows)
                                               .As<uint8_t>()
                                               .At(pixel->x, pixel->y, static_cast<int32_t>(c)) /
                                           255.0;
        const double low = base(0), high = base(1);
        if (high > low) places[c] = std::clamp((high - light(sample)) / (high - low), 0.0, 1.0);
    }
    return places;
}

void UpdateFilmBase(FrameSettings& frame) {
    const PreviewPicture& picture = CurrentPreviewPicture();
    if (!IsFilmMeasured() || !picture || !picture.IsDeep()) return;
    ForgetOtherPictures();
    if (!frame.filmMaskByHand) {
        const auto known = std::ranges::find_if(
            gMeasured.frames, [&](const Measurement& measured) { return measured.IsFor(frame); });
        if (known != gMeasured.frames.end()) {
            frame.filmMask = known->filmMask;
        } else if (const auto mask = MeasureShownFilm(picture, frame)) {
            frame.filmMask = *mask;
            RememberMask(frame);
        }
    }
    UpdateCastFactors(picture, GetPreviewGeometry(), frame);
}

bool UpdateFilmBases() {
    if (gFrameList.empty() || !HasPreview()) return false;
    if (!IsFilmMeasured()) return MeasureNewFilmBasePairs(gFrameList.front()).value_or(false);
    for (FrameSettings& frame : gFrameList) UpdateFilmBase(frame);
    return false;
}

void KeepStoredFilmBases() {
    ForgetOtherPictures();
    gMeasured.frames.clear();
    gMeasured.casts.clear();
    for (const FrameSettings& frame : gFrameList) {
        if (!frame.filmMaskByHand && frame.filmMask != kUnmeasuredFilmMask) RememberMask(frame);
        if (frame.filmColorCastRemoval && frame.filmChannelFactors != kUnmeasuredFilmFactors)
            Remember(gMeasured.casts, DescribeCast(frame));
    }
}

bool MeasureNewFilmBase(FrameSettings& frame) {
    if (!MeasureNewFilmBasePairs(frame)) return false;
    if (!IsFilmMeasured()) return true;
    const bool needsMask = !frame.filmMaskByHand && frame.filmMask == kUnmeasuredFilmMask;
    const bool needsFactors = frame.filmColorCastRemoval &&
                              (needsMask || frame.filmChannelFactors == kUnmeasuredFilmFactors);
    if (!needsMask && !needsFactors) return true;
    PreviewGeometry geometry;
    PreviewPicture picture;
    if (!ReadMeasuredPicture({0, 0, gCurrentImage.width, gCurrentImage.height}, geometry, picture))
        return false;
    if (needsMask) {
        const auto mask = MeasureFrameWhiteBlack(picture, geometry, frame, gFilmTolerance);
        if (!mask) return true;
        frame.filmMask = *mask;
    }
    if (needsFactors) frame.filmChannelFactors = MeasureCast(picture, geometry, frame);
    return true;
}

std::optional<LevelHistograms> ComputeFrameZoomHistograms(const FrameSettings& frame,
                                                          int insetPercent) {
    if (gCurrentImage.isDeep) return std::nullopt;
    // A margin of an eighth on each side, where the frame leaves room for it, in whole pixels: the
    // film base follows from single ones, which scaling would change.
    const auto widen = [](double start, double length, double whole, int32_t pixels, double& from,
                          double& size) {
        const double pixel = whole / std::max(pixels, 1);
        from = std::max(std::floor((start - length / 8) / pixel) * pixel, 0.0);
        size = std::min(std::ceil((start + length * 9 / 8) / pixel) * pixel, whole) - from;
    };
    const ImageInfo& info = gCurrentImage.info.info;
    const DoubleRect& rect = frame.frameRect;
    DoubleRect area;
    widen(rect.x, rect.width, gCurrentImage.width, info.width, area.x, area.width);
    widen(rect.y, rect.height, gCurrentImage.height, info.height, area.y, area.height);
    PreviewGeometry geometry;
    PreviewPicture picture;
    if (!ReadMeasuredPicture(area, geometry, picture)) return std::nullopt;
    return CountLevels(picture, FramePixels(frame, geometry, insetPercent));
}

std::optional<LevelHistograms> CountFilmLevels(const FrameSettings& frame) {
    const PreviewPicture& picture = CurrentPreviewPicture();
    if (!picture || picture.IsDeep()) return std::nullopt;
    return CountLevels(picture, FramePixels(frame, GetPreviewGeometry()));
}

FilmLevels FindFilmBasePairs(const LevelHistograms& histograms, double darkFraction) {
    FilmLevels pairs = kDefaultFilmBase;
    const auto isUsed = [](int32_t count) { return count > 0; };
    for (size_t c = 0; c < 4; ++c) {
        const auto& counts = histograms.counts[c];
        const int64_t all = std::accumulate(counts.begin(), counts.end(), int64_t{0});
        int64_t darker = 0;
        const auto first = std::ranges::find_if(counts, [&](int32_t count) {
            darker += count;
            return static_cast<double>(darker) > darkFraction * static_cast<double>(all);
        });
        if (first == counts.end()) continue;
        const auto last = std::find_if(counts.rbegin(), counts.rend(), isUsed);
        pairs[2 * c] = static_cast<uint8_t>(first - counts.begin());
        pairs[2 * c + 1] = static_cast<uint8_t>(counts.rend() - last - 1);
    }
    ClampShadowHighlightPairs(pairs);
    return pairs;
}

std::optional<bool> MeasureNewFilmBasePairs(const FrameSettings& frame) {
    const bool isNegative =
        gGeneralSettings.internalNegative && !gGeneralSettings.internalNegativeNikon;
    if (!isNegative || gCurrentImage.isDeep) return false;
    const auto before = std::to_array(gGeneralSettings.filmBasePairs);
    ForgetOtherPictures();
    auto found = gChosen ? gChosen : FindMeasuredPairs(frame);
    if (!found) {
        // Not on the preview, whose pixels are others in a window of another size.
        const auto histograms = ComputeFrameZoomHistograms(frame, kHolderPercent);
        if (!histograms) return std::nullopt;
        found = FindFilmBasePairs(*histograms, kLargestFilmTolerance);
        RememberPairs(frame, *found);
    }
    std::ranges::copy(*found, WritableGeneralSettings().filmBasePairs);
    return *found != before;
}

FilmBasePairs GetFilmBasePairs(const FrameSettings& frame) {
    if (gChosen) return {*gChosen, true};
    const auto measured = gMeasured.IsOpen() ? FindMeasuredPairs(frame) : std::nullopt;
    return {measured.value_or(FilmLevels{}), false};
}

void UseFilmBase(const FilmBasePairs& pairs, const FrameSettings& frame) {
    const bool isKnown = pairs.levels != FilmLevels{};
    ChooseFilmBase(isKnown && pairs.isChosen ? std::optional(pairs.levels) : std::nullopt);
    ForgetOtherPictures();
    // Another frame at this place may have got the film base of another picture.
    const auto isHere = [&](const auto& measured) { return measured.IsFor(frame); };
    std::erase_if(gMeasured.pairs, isHere);
    std::erase_if(gMeasured.frames, isHere);
    if (IsFilmMeasured() && frame.filmMask != kUnmeasuredFilmMask) RememberMask(frame);
    if (isKnown && !pairs.isChosen) RememberPairs(frame, pairs.levels);
}

}  // namespace qm
