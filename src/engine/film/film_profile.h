// A film profile says how the light that passes a negative becomes the picture: curves for red,
// green and blue, one for each exposure of the film. Stores keep it as a record; the tone tables
// and the curve editor work with it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace qm {

constexpr uint16_t kFilmCurveTop = 32767;
constexpr int kMostFilmCurves = 9;

struct FilmPoint {
    std::array<uint16_t, 3> input{};  // red, green, blue
    std::array<uint16_t, 3> output{};
    bool operator==(const FilmPoint&) const = default;
};
// Inputs rise. The last point holds the highest values of each colour.
using FilmCurve = std::vector<FilmPoint>;

struct FilmProfile {
    std::vector<FilmCurve> curves;  // along the exposure: the first for position 0, the last for 1
    bool operator==(const FilmProfile&) const = default;
};

// Nothing for a record that is cut short, of another format, or without 1 to 9 curves.
std::optional<FilmProfile> ReadFilmProfile(std::span<const uint8_t> record);
std::vector<uint8_t> FilmProfileRecord(const FilmProfile& profile);

// Whether the curve can be scaled: all six values of its last point are above 0.
bool HasFilmRange(const FilmCurve& curve);

// A curve with one point more, for each colour at this part of its range (0..1). Empty when the
// curve has less than two points or no range.
FilmCurve InsertFilmCurvePoint(const FilmCurve& curve, const std::array<double, 3>& inputs,
                               const std::array<double, 3>& outputs);
// The first and the last point stay: others are removed in their place. Empty when there are no
// others.
FilmCurve RemoveFilmCurvePoint(const FilmCurve& curve, int index);

}  // namespace qm
