/*
 * Edits film curves in parts of their range: PlaceOf divides a point's levels by those of the
 * curve's last point, and SetPlace rounds a new place back to 16 bits. The last point is thus the
 * scale of the others, and dragging, smoothing and balancing move only points between the ends.
 * Inserting and deleting run through ChangeCurves, which changes every curve or none.
 * BalanceFilmColor works in place, on a colour such as ConvertMeasuredColor gives.
 */
#include "engine/film/curve_editing.h"

#include <algorithm>
#include <cmath>

#include "engine/film/film_curves.h"

namespace qm {
namespace {

constexpr size_t kMostEditedPoints = 22;
constexpr size_t kFewestPoints = 3;

double ToShown(double y) { return std::pow(y, 1 / kShownFilmGamma); }
double FromShown(double y) { return std::pow(std::max(y, 0.0), kShownFilmGamma); }

// Divides by the last point's levels, so the caller must know that these aren't 0.
FilmPlace PlaceOf(const FilmCurve& curve, size_t point, size_t c) {
    return {double(curve[point].input[c]) / curve.back().input[c],
            double(curve[point].output[c]) / curve.back().output[c]};
}

void SetPlace(FilmCurve& curve, size_t point, size_t c, FilmPlace place) {
    const auto level = [](double part, uint16_t top) {
        return static_cast<uint16_t>(std::clamp(part, 0.0, 1.0) * top + 0.5);
    };
    curve[point].input[c] = level(place.x, curve.back().input[c]);
    curve[point].output[c] = level(place.y, curve.back().output[c]);
}

// How strongly a curve that keeps 0 and 1 bends when one value moves. A point at an end can't pull
// the others.
double FindBend(double from, double to) {
    // Bend undoes this: from 0.5 to 0.6 gives 0.4, with which 0.5 becomes 0.6 and 0.25 becomes
    // 0.325.
    const double room = (1 - from) * from;
    return room > 0 ? (to - from) / room : 0;
}
double Bend(double value, double bend) {
    return std::clamp(((1 - value) * bend + 1) * value, 0.0, 1.0);
}

template <class Change>
FilmProfile ChangeCurves(const FilmProfile& profile, const Change& change) {
    FilmProfile result;
    for (const FilmCurve& curve : profile.curves) {
        FilmCurve changed = change(curve);
        // An empty curve means refusal, and one refusal drops the edit for all curves, so that
        // none gets a point more or less than the others.
        if (changed.empty()) return profile;
        result.curves.push_back(std::move(changed));
    }
    return result;
}

}  // namespace

FilmPlace ShownFilmPlace(const FilmCurve& curve, size_t point, int channel) {
    FilmPlace place;
    if (channel != 0) {
        place = PlaceOf(curve, point, static_cast<size_t>(channel - 1));
    } else {
        for (size_t c = 0; c < 3; ++c) {
            const FilmPlace color = PlaceOf(curve, point, c);
            place.x += color.x / 3;
            place.y += color.y / 3;
        }
    }
    // The mean is taken before the gamma: outputs of 0, 0 and 0.75 show as 0.5, the root of 0.25.
    return {place.x, ToShown(place.y)};
}

FilmCurve DragCurvePoint(const FilmCurve& start, const FilmPointDrag& drag) {
    if (start.size() < kFewestPoints || !HasFilmRange(start)) return start;
    const auto point = static_cast<size_t>(std::clamp(drag.point, 1, int(start.size()) - 2));
    const size_t first = drag.channel ? static_cast<size_t>(drag.channel - 1) : 0;
    const size_t last = drag.channel ? first : 2;

    // Where the point may go: between its neighbours, or with all others following nearly anywhere.
    const FilmPlace shown = ShownFilmPlace(start, point, drag.channel);
    double low = 0.1 * shown.x, high = 1 - 0.1 * (1 - shown.x);
    if (!drag.bends) {
        low = 0;
        high = 1;
        // One shift serves all colours, so the tightest gap among them counts. With the point at
        // 0.5 and gaps of 0.1 and 0.2 it may go from 0.4 to 0.7, less the margin that keeps points
        // from meeting.
        for (size_t c = first; c <= last; ++c) {
            const double x = PlaceOf(start, point, c).x;
            low = std::max(low, shown.x - (x - PlaceOf(start, point - 1, c).x));
            high = std::min(high, shown.x + PlaceOf(start, point + 1, c).x - x);
        }
        const double margin = 0.02 * (high - low);
        low += margin;
        high -= margin;
        // Without room the point keeps its x; std::clamp also needs low <= high.
        if (!(high > low)) low = high = shown.x;
    }
    const double shiftX = std::clamp(shown.x + drag.moved.x, low, high) - shown.x;
    // Turned into a step in stored outputs: from 0.5 up by 0.1 as shown is 0.36 - 0.25 = 0.11,
    // added alike to each colour.
    const double shiftY =
        FromShown(std::clamp(shown.y + drag.moved.y, 0.0, 1.0)) - FromShown(shown.y);

    FilmCurve curve = start;
    for (size_t c = first; c <= last; ++c) {
        const FilmPlace from = PlaceOf(start, point, c);
        FilmPlace to{from.x + shiftX, std::clamp(from.y + shiftY, 0.0, 1.0)};
        // The limits above hold for the shown place; with all colours together, a single one can
        // lie nearer to an end and needs its own.
        if (drag.bends) to.x = std::clamp(to.x, 0.1 * from.x, 1 - 0.1 * (1 - from.x));
        SetPlace(curve, point, c, to);
        if (!drag.bends) continue;
        const double bendX = FindBend(from.x, to.x), bendY = FindBend(from.y, to.y);
        for (size_t k = 1; k + 1 < start.size(); ++k) {
            if (k == point) continue;
            const FilmPlace other = PlaceOf(start, k, c);
            SetPlace(curve, k, c, {Bend(other.x, bendX), Bend(other.y, bendY)});
        }
    }
    return curve;
}

FilmProfile InsertCurvePoint(const FilmProfile& profile, int point, FilmPlace part) {
    return ChangeCurves(profile, [&](const FilmCurve& curve) {
        if (point < 0 || size_t(point) + 1 >= curve.size() || curve.size() >= kMostEditedPoints ||
            !HasFilmRange(curve)) {
            return FilmCurve();
        }
        std::array<double, 3> inputs{}, outputs{};
        for (size_t c = 0; c < 3; ++c) {
            const FilmPlace left = PlaceOf(curve, static_cast<size_t>(point), c);
            const FilmPlace right = PlaceOf(curve, static_cast<size_t>(point) + 1, c);
            inputs[c] = std::lerp(left.x, right.x, part.x);
            // The way is divided as shown: halfway between 0.04 and 0.36 is 0.16, as the roots are
            // 0.2 and 0.6.
            outputs[c] = FromShown(std::lerp(ToShown(left.y), ToShown(right.y), part.y));
        }
        return InsertFilmCurvePoint(curve, inputs, outputs);
    });
}

FilmProfile DeleteCurvePoint(const FilmProfile& profile, int point) {
    return ChangeCurves(profile, [&](const FilmCurve& curve) {
        return curve.size() > kFewestPoints ? RemoveFilmCurvePoint(curve, point) : FilmCurve();
    });
}

FilmCurve SmoothFilmCurve(const FilmCurve& curve) {
    constexpr size_t kMostSmoothedPoints = 50;
    if (curve.size() < kFewestPoints || curve.size() > kMostSmoothedPoints || !HasFilmRange(curve))
        return curve;
    FilmCurve smooth = curve;
    for (size_t c = 0; c < 3; ++c) {
        std::vector<FilmPlace> places(curve.size());
        for (size_t k = 0; k < curve.size(); ++k) places[k] = PlaceOf(curve, k, c);
        // For the calculation only; the first point itself isn't written back.
        places.front() = {0, 0};
        // How far each point lies from the line between its neighbours.
        std::vector<FilmPlace> offsets(curve.size());
        for (size_t k = 1; k + 1 < curve.size(); ++k) {
            const double dx = places[k + 1].x - places[k - 1].x;
            const double dy = places[k + 1].y - places[k - 1].y;
            const double ex = places[k].x - places[k - 1].x;
            const double ey = places[k].y - places[k - 1].y;
            const double length = dx * dx + dy * dy;
            if (!(length > 0)) continue;
            // Finds the foot of the perpendicular on the line between the neighbours; half the way
            // to it is kept. For (0.5, 0.7) between (0, 0) and (1, 1) `part` is 0.6 and the offset
            // (0.05, -0.05).
            const double part = (dx * ex + dy * ey) / length;
            offsets[k] = {(part * dx - ex) / 2, (part * dy - ey) / 2};
        }
        // Needs all offsets, so it is a second pass. Taking off the neighbours' offsets leaves an
        // evenly bent run as it is and moves single kinks: the point (0.5, 0.7), with no other
        // inner points, goes to about (0.533, 0.667).
        for (size_t k = 1; k + 1 < curve.size(); ++k) {
            const auto move = [&](double FilmPlace::*axis) {
                return (2 * offsets[k].*axis - offsets[k - 1].*axis - offsets[k + 1].*axis) / 3;
            };
            SetPlace(smooth, k, c,
                     {places[k].x + move(&FilmPlace::x), places[k].y + move(&FilmPlace::y)});
        }
    }
    return smooth;
}

// The profile needs at least one curve. With three, 0.3 gives 1.1 and so curve 1; halfway goes to
// the higher one.
size_t NearestFilmCurve(const FilmProfile& profile, float position) {
    const auto last = static_cast<float>(profile.curves.size() - 1);
    return static_cast<size_t>(std::clamp(position, 0.0F, 1.0F) * last + 0.5F);
}

FilmColor ConvertMeasuredColor(const FilmProfile& profile, float position,
                               const FilmColor& inputs) {
    constexpr size_t kLast = 4095;
    constexpr double kTop = 65535;
    FilmColor outputs = inputs;
    for (size_t c = 0; c < 3; ++c) {
        std::vector<uint16_t> table(kLast + 1);
        if (!ComputeFilmCurve(table, {0, kLast, 0, kTop}, static_cast<int>(c) + 1, profile,
                              position, 0)) {
            continue;
        }
        // 0.5 falls at 2047.5, midway between two entries; at 1 the next index would lie past the
        // table, hence the min.
        const double place = std::clamp(inputs[c], 0.0, 1.0) * kLast;
        const auto index = static_cast<size_t>(place);
        outputs[c] = std::lerp(double(table[index]), double(table[std::min(index + 1, kLast)]),
                               place - static_cast<double>(index)) /
                     kTop;
    }
    return outputs;
}

void BalanceFilmColor(FilmProfile& profile, float position, const FilmColor& converted,
                      const FilmColor& wanted) {
    // Black and white stay, and the colour between them moves.
    const auto correct = [&](double value, size_t c) {
        const double from = converted[c], to = std::clamp(wanted[c], 0.0, 1.0);
        // Two straight pieces through 0, the converted value and 1. Moving 0.4 to 0.5 takes 0.2 to
        // 0.25 and 0.7 to 0.75. The tests keep a converted 0 or 1 from dividing by zero.
        if (value <= from) return from > 0 ? value * to / from : to;
        return from < 1 ? to + (value - from) * (1 - to) / (1 - from) : to;
    };
    const double place = std::clamp(position, 0.0F, 1.0F) * double(profile.curves.size() - 1);
    for (size_t k = 0; k < profile.curves.size(); ++k) {
        FilmCurve& curve = profile.curves[k];
        // Only the curves next to the position change: at place 1.25 curve 1 gets 0.75 of the
        // correction and curve 2 gets 0.25.
        const double weight = 1 - std::abs(double(k) - place);
        if (!(weight > 0) || curve.size() < kFewestPoints || !HasFilmRange(curve)) continue;
        for (size_t point = 1; point + 1 < curve.size(); ++point) {
            for (size_t c = 0; c < 3; ++c) {
                FilmPlace at = PlaceOf(curve, point, c);
                at.y = std::lerp(at.y, correct(at.y, c), weight);
                curve[point].output[c] = static_cast<uint16_t>(
                    std::clamp(at.y, 0.0, 1.0) * curve.back().output[c] + 0.5);
            }
        }
    }
}

}  // namespace qm
