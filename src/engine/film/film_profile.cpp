#include "engine/film/film_profile.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

std::optional<FilmProfile> ReadFilmProfile(std::span<const uint8_t> record) {
    FieldReader reader(record);
    const auto format = reader.Read<uint32_t>();
    const auto curves = reader.Read<int16_t>();
    if (format != 0 || curves < 1 || curves > kMostFilmCurves) return std::nullopt;
    FilmProfile profile;
    for (int16_t k = 0; k < curves; ++k) {
        const auto points = reader.Read<int16_t>();
        constexpr size_t kPointSize = 12;
        if (points < 0 || reader.Left() < size_t(points) * kPointSize) return std::nullopt;
        FilmCurve curve(static_cast<size_t>(points));
        for (FilmPoint& point : curve) {
            for (size_t c = 0; c < 3; ++c) {
                point.input[c] = reader.Read<uint16_t>();
                point.output[c] = reader.Read<uint16_t>();
            }
        }
        profile.curves.push_back(std::move(curve));
    }
    if (reader.Failed()) return std::nullopt;
    return profile;
}

std::vector<uint8_t> FilmProfileRecord(const FilmProfile& profile) {
    std::vector<uint8_t> record;
    AppendField(record, uint32_t{0});  // format
    AppendField(record, static_cast<int16_t>(profile.curves.size()));
    for (const FilmCurve& curve : profile.curves) {
        AppendField(record, static_cast<int16_t>(curve.size()));
        for (const FilmPoint& point : curve) {
            for (size_t c = 0; c < 3; ++c) {
                AppendField(record, point.input[c]);
                AppendField(record, point.output[c]);
            }
        }
    }
    return record;
}

bool HasFilmRange(const FilmCurve& curve) {
    const auto isPositive = [](uint16_t value) { return value > 0; };
    return !curve.empty() && std::ranges::all_of(curve.back().input, isPositive) &&
           std::ranges::all_of(curve.back().output, isPositive);
}

FilmCurve InsertFilmCurvePoint(const FilmCurve& curve, const std::array<double, 3>& inputs,
                               const std::array<double, 3>& outputs) {
    if (curve.size() < 2 || !HasFilmRange(curve)) return {};
    FilmCurve result(curve.size() + 1);
    const FilmPoint& last = curve.back();
    for (size_t c = 0; c < 3; ++c) {
        const auto scale = [](double part, uint16_t top) {
            return static_cast<uint16_t>(std::clamp(part, 0.0, 1.0) * top + 0.5);
        };
        const uint16_t input = scale(inputs[c], last.input[c]);
        // Each colour finds its own place, before the last point at the latest.
        size_t place = 0;
        while (place + 1 < curve.size() && curve[place].input[c] <= input) ++place;
        for (size_t i = 0; i < result.size(); ++i) {
            const FilmPoint& source = curve[i < place ? i : i - (i > place)];
            result[i].input[c] = i == place ? input : source.input[c];
            result[i].output[c] = i == place ? scale(outputs[c], last.output[c]) : source.output[c];
        }
    }
    return result;
}

FilmCurve RemoveFilmCurvePoint(const FilmCurve& curve, int index) {
    if (curve.size() <= 2) return {};
    FilmCurve result = curve;
    result.erase(result.begin() + std::clamp(index, 1, static_cast<int>(curve.size()) - 2));
    return result;
}

}  // namespace qm
