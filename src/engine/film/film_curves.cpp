#include "engine/film/film_curves.h"

namespace qm {

bool FilmCurvesAvailable() { return false; }

bool ComputeFilmCurve(std::span<uint16_t>, double, double, double, double, int,
                      const FrameSettings*, double) {
    return false;
}

void ApplyFilmCurveToTable16(std::span<uint16_t>, const FrameSettings&, int) {}

}  // namespace qm
