/*
 * Keeps points that each move a source level to a destination level in every channel, and bends
 * tone tables through them. Points are loaded from a frame, checked for a common order and stored
 * back without gaps. ApplyToTable turns them into anchors, sorted by rank between the two ends of
 * the range, and maps the old entries between neighbouring anchors along a straight line. A point
 * without any level above 0 is a free place, a rule on which nearly all the methods rely.
 */
#include "engine/tone/tone_curve.h"

#include <algorithm>
#include <cmath>

#include "engine/film/film_curves.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

// A table index and the tone it is to get, not yet rounded.
struct Anchor {
    int32_t index;
    double value;
};

// Replaces levels of the points by what the film curve makes of them, for tables that the classic
// negative conversion will change afterwards.
class FilmLevels {
 public:
    // The film curve is computed in finer steps than the table has: for entries 0 to 255 m_fine is
    // 64 and the film table ends at 16320. If the computation fails, m_film stays empty and levels
    // pass unchanged.
    FilmLevels(int32_t first, int32_t last, double top, const FrameSettings& frame, int channel,
               const ToneContext& context)
        : m_first(first), m_fine(std::max(16384 / (last - first + 1), 1)), m_top(top) {
        m_fineLast = (last - first) * m_fine;
        std::vector<uint16_t> film(m_fineLast + 1);
        const double fineTop = m_fineLast;
        if (ComputeFilmCurve(film, {0, fineTop, 0, fineTop}, channel, *context.film,
                             frame.filmProfilePosition, context.gamma)) {
            m_film = std::move(film);
        }
    }
    double operator()(double level) const {
        if (m_film.empty()) return level;
        // From a level of 0 to 1 to a table index, then to fine steps from `first` on. With
        // `first` 0 and a top of 255, level 0.5 reads film entry 8160. Levels outside the range
        // take the film value at its nearer end.
        const auto position = static_cast<int32_t>(m_fine * (m_top * level - m_first) + 0.5);
        const double film = m_film[std::clamp(position, 0, m_fineLast)];
        return (m_first + film / m_fine) / m_top;
    }

 private:
    int32_t m_first;
    int32_t m_fine;  // steps of the film table for each table entry
    int32_t m_fineLast = 0;
    double m_top;
    std::vector<uint16_t> m_film;
};

double UnitLevel(int16_t level) { return std::clamp<int>(level, 0, 255) / 255.0; }
// Undoes UnitLevel with rounding, so stored levels from 0 to 255 survive loading and storing
// unchanged. The cast rounds correctly only for levels that aren't negative.
int16_t StoredLevel(double level) { return static_cast<int16_t>(level * 255 + 0.5); }

}  // namespace

bool ToneCurvePoint::IsUsed() const {
    const auto isSet = [](double level) { return level > 0; };
    return std::any_of(source.begin(), source.end(), isSet) ||
           std::any_of(destination.begin(), destination.end(), isSet);
}

ToneCurve::ToneCurve(int count) : m_points(std::max(count, 0)) {}

// Gives each place the rank of its point by source level, -1 for free places. There is no order,
// and no result, when one point lies below another in one channel but above it in a different one,
// such as 0.2 and 0.6 against 0.3 and 0.5. Equal sources are allowed and keep the order of their
// places.
std::optional<std::vector<int>> ToneCurve::CheckOrder() const {
    if (m_points.empty()) return std::nullopt;
    std::vector<int> order;
    for (int i = 0; i < Count(); ++i) {
        if (!m_points[i].IsUsed()) continue;
        for (const int j : order) {
            bool isLower = false;
            bool isHigher = false;
            for (size_t c = 0; c < m_points[i].source.size(); ++c) {
                isLower |= m_points[i].source[c] < m_points[j].source[c];
                isHigher |= m_points[i].source[c] > m_points[j].source[c];
            }
            if (isLower && isHigher) return std::nullopt;
        }
        order.push_back(i);
    }
    // All channels agree, so comparing them one after the other gives their common order.
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return m_points[a].source < m_points[b].source; });
    std::vector<int> ranks(m_points.size(), -1);
    for (size_t rank = 0; rank < order.size(); ++rank) ranks[order[rank]] = static_cast<int>(rank);
    return ranks;
}

// Doesn't check the order of the points; AddPoint does that after setting one. The index -1 that
// FindFreePoint gives for a full curve is refused here.
bool ToneCurve::SetPoint(const ToneCurvePoint& point, int index) {
    if (index < 0 || index >= Count() || !point.IsUsed()) return false;
    m_points[index] = point;
    return true;
}

bool ToneCurve::AddPoint(const ToneCurvePoint& point) {
    const int index = FindFreePoint();
    if (!SetPoint(point, index)) return false;
    if (CheckOrder()) return true;
    // The place was free before, so clearing it restores the curve.
    ClearPointAt(index);
    return false;
}

void ToneCurve::ClearPointAt(int index) {
    if (index >= 0 && index < Count()) m_points[index] = {};
}

void ToneCurve::Compact() {
    const auto used = std::stable_partition(m_points.begin(), m_points.end(),
                                            [](const auto& point) { return point.IsUsed(); });
    // Free places may still hold a position x, y, which is wiped here.
    std::fill(used, m_points.end(), ToneCurvePoint{});
}

int ToneCurve::FindFreePoint() const {
    const auto isFree = [](const auto& point) { return !point.IsUsed(); };
    const auto found = std::find_if(m_points.begin(), m_points.end(), isFree);
    return found == m_points.end() ? -1 : static_cast<int>(found - m_points.begin());
}

int ToneCurve::FindNearestPoint(double x, double y, double maxDistanceX,
                                double maxDistanceY) const {
    int nearest = -1;
    double nearestDistance = 0;
    for (int i = 0; i < Count(); ++i) {
        const double dx = std::abs(m_points[i].x - x);
        const double dy = std::abs(m_points[i].y - y);
        // A distance equal to the limit is already too far. Of points equally near, the one in the
        // lower place wins.
        if (!m_points[i].IsUsed() || !(dx < maxDistanceX) || !(dy < maxDistanceY)) continue;
        const double distance = std::hypot(dx, dy);
        if (nearest < 0 || distance < nearestDistance) {
            nearest = i;
            nearestDistance = distance;
        }
    }
    return nearest;
}

template <class Sample>
bool ToneCurve::ApplyToTable(std::span<Sample> table, int32_t levels, int32_t first, int32_t last,
                             int32_t low, int32_t high, const FrameSettings& frame, int channel,
                             const ToneContext& context) const {
    const auto ranks = CheckOrder();
    const auto lastIndex = static_cast<int32_t>(table.size()) - 1;
    if (!ranks || first < 0 || last < first || last > lastIndex) return false;

    const double top = levels - 1;
    // Brings a tone of the table from 0 .. top to low .. high.
    const auto scaled = [&](int32_t index) { return low + (high - low) * (table[index] / top); };
    std::vector<Anchor> anchors{{first, scaled(first)}};
    // CheckOrder gives no result for a curve without places, so there is at least one rank here.
    // Without used points this is 0, and the whole range becomes a single stretch between its
    // ends.
    const int used = 1 + *std::max_element(ranks->begin(), ranks->end());
    if (used > 0) {
        std::optional<FilmLevels> film;
        if (context.FilmCurveActive() && frame.imageKind == kColorImageKind) {
            film.emplace(first, last, lastIndex, frame, channel, context);
        }
        const auto position = [&](double level) {
            const double value = lastIndex * (film ? (*film)(level) : level) + 0.5;
            return std::clamp(static_cast<int32_t>(value), 0, lastIndex);
        };
        anchors.resize(used + 1);
        for (size_t i = 0; i < m_points.size(); ++i) {
            if ((*ranks)[i] < 0) continue;
            // The source entry gets the tone that the table now has at the destination. In a
            // straight table of 256 levels with `low` 0 and `high` 255, a point from 100 to 120
            // gives entry 100 the tone 120, and entry 50 the tone 60.
            anchors[1 + (*ranks)[i]] = {position(m_points[i].source[channel]),
                                        scaled(position(m_points[i].destination[channel]))};
        }
    }
    anchors.push_back({last, scaled(last)});

    const std::vector<Sample> old(table.begin(), table.end());
    const auto store = [&](int32_t index, double value) {
        table[index] = static_cast<Sample>(std::clamp(value + 0.5, 0.0, top));
    };
    for (size_t k = 0; k + 1 < anchors.size(); ++k) {
        const auto [p, valueP] = anchors[k];
        const auto [q, valueQ] = anchors[k + 1];
        const int32_t rise = old[q] - old[p];
        // Between anchors with equal old tones no slope can be derived. Slope 0 then holds the
        // first anchor's value up to the next anchor; slope 1 keeps the old shape where both
        // values agree as well.
        const double slope = rise != 0 ? (valueQ - valueP) / rise : valueP == valueQ ? 1 : 0;
        const double offset = valueP - old[p] * slope;
        // Each stretch leaves out its end, which the next one begins with; the very last entry is
        // stored after the loop. Where anchors share an index, the later one therefore decides.
        for (int32_t i = p; i < q; ++i) store(i, old[i] * slope + offset);
    }
    store(last, anchors.back().value);
    return true;
}

template bool ToneCurve::ApplyToTable(std::span<uint8_t>, int32_t, int32_t, int32_t, int32_t,
                                      int32_t, const FrameSettings&, int, const ToneContext&) const;
template bool ToneCurve::ApplyToTable(std::span<uint16_t>, int32_t, int32_t, int32_t, int32_t,
                                      int32_t, const FrameSettings&, int, const ToneContext&) const;

ToneCurve LoadToneCurvePoints(const FrameSettings& frame) {
    ToneCurve curve;
    for (int k = 0; k < ToneCurve::kFramePoints; ++k) {
        ToneCurvePoint point{.x = frame.measuringPoints[k].x, .y = frame.measuringPoints[k].y};
        for (size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
            const GreyBalancePair& pair = frame.toneBlocks[channel].greyBalance[k];
            point.source[channel] = UnitLevel(pair.source);
            point.destination[channel] = UnitLevel(pair.destination);
        }
        // Free points and those that contradict the order of earlier ones are dropped, and later
        // points move into lower places. A point's place in the curve can thus differ from its
        // place in the frame.
        curve.AddPoint(point);
    }
    return curve;
}

// Works on its own copy of the curve, because Compact moves points. The frame's places are emptied
// first, so that no old point remains behind a shorter list.
void StoreToneCurvePoints(ToneCurve curve, FrameSettings& frame) {
    frame.measuringPoints = {};
    for (ToneChannelBlock& block : frame.toneBlocks) block.greyBalance = {};
    curve.Compact();
    for (int k = 0; k < std::min(curve.Count(), ToneCurve::kFramePoints); ++k) {
        const ToneCurvePoint& point = curve.Point(k);
        if (!point.IsUsed()) break;
        // (0, 0) stands for none, but the first pixel of the picture can be measured, too.
        constexpr double kFirstPixel = 1e-9;
        const bool isCorner = point.x == 0 && point.y == 0;
        frame.measuringPoints[k] = {isCorner ? kFirstPixel : point.x, point.y};
        for (size_t channel = 0; channel < frame.toneBlocks.size(); ++channel) {
            frame.toneBlocks[channel].greyBalance[k] = {StoredLevel(point.source[channel]),
                                                        StoredLevel(point.destination[channel])};
        }
    }
}

// Counts by position alone, without looking at levels, which is why StoreToneCurvePoints moves a
// point at (0, 0) slightly aside.
int CountToneCurvePoints(const FrameSettings& frame) {
    return static_cast<int>(
        std::count_if(frame.measuringPoints.begin(), frame.measuringPoints.end(),
                      [](const DoublePoint& point) { return point.x != 0 || point.y != 0; }));
}

}  // namespace qm
