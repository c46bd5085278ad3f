// The tone stages in megapixels a second, on one thread and on all.
#include "row_bench.h"
#include "tone/color_matrix.h"

namespace qm::bench {
namespace {

template <class Sample>
void SaturationMatrix(benchmark::State& state) {
    const Matrix3x3 matrix = BuildSaturationMatrix(1.3);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyColorMatrix(matrix, in, out);
    });
}

void RgbToLab(benchmark::State& state) {
    const ColorMatrix matrix(
        {{{0.6097f, 0.3111f, 0.0195f}, {0.2053f, 0.6257f, 0.0609f}, {0.1492f, 0.0632f, 0.7446f}}},
        65535, 100);
    std::vector<float> work;
    Run<float>(state, [&](const Rows<const float>& in, const Rows<float>& out) {
        matrix.ConvertRgbToLab(in, out);
    });
}

QM_BENCH(CopyRows<uint8_t>);
QM_BENCH(CopyRows<uint16_t>);
QM_BENCH(SaturationMatrix<uint8_t>);
QM_BENCH(SaturationMatrix<uint16_t>);
QM_BENCH(RgbToLab);

}  // namespace
}  // namespace qm::bench
