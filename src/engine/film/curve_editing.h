// What a person does with the curves of a film profile: dragging, adding and removing points,
// smoothing, and giving a colour of the picture another one. Places on a curve are parts of its
// range, 0 to 1; outputs are shown and dragged with a gamma, so that the dark ones have room.
#pragma once

#include <array>

#include "engine/film/film_profile.h"

namespace qm {

constexpr double kShownFilmGamma = 2;

struct FilmPlace {
    double x = 0;
    double y = 0;
};
// Of a point as it is shown; channel 1-3, or 0 for the mean of the colours.
FilmPlace ShownFilmPlace(const FilmCurve& curve, size_t point, int channel);

struct FilmPointDrag {
    int point = 1;         // not the first and not the last
    int channel = 0;       // 0: all colours together
    bool bends = true;     // all other points follow; else the point stays between its neighbours
    FilmPlace moved = {};  // by so much since the drag began, as shown
};
FilmCurve DragCurvePoint(const FilmCurve& start, const FilmPointDrag& drag);

// A new point behind `point` in every curve, at these parts of the way to the next one, as shown.
// Unchanged when the curves have 22 points.
FilmProfile InsertCurvePoint(const FilmProfile& profile, int point, FilmPlace part);
// In every curve. Unchanged when only one point between the ends is left.
FilmProfile DeleteCurvePoint(const FilmProfile& profile, int point);

FilmCurve SmoothFilmCurve(const FilmCurve& curve);

// The number of the curve that a drag or a smoothing changes at an exposure position.
size_t NearestFilmCurve(const FilmProfile& profile, float position);

using FilmColor = std::array<double, 3>;  // red, green, blue; in light
// What the film makes of a place on the range of each colour.
FilmColor ConvertMeasuredColor(const FilmProfile& profile, float position, const FilmColor& inputs);
// Bends the outputs around the exposure position so that a converted colour becomes another one.
void BalanceFilmColor(FilmProfile& profile, float position, const FilmColor& converted,
                      const FilmColor& wanted);

}  // namespace qm
