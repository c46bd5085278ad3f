// Low-pass kernels against halftone screens. The descreen filters take them; the preview of the
// sharpening dialog and the automatic descreening build them from the screen ruling.
#pragma once

#include <span>
#include <vector>

namespace qm {

enum class KernelWindow {
    Hann,      // a cut-off low-pass, for `OldDescreenFilter`
    Gaussian,  // for descreening that keeps edges
};

// Weights of a line filter; their sum is 1. `cutOff` is relative to half the sampling rate. An even
// `length` becomes the next odd one.
std::vector<double> MakeWindowedKernel(double cutOff, int length, KernelWindow window);

// The filter that acts in all directions as `kernel` (of odd length N) does along a line: N rows of
// N weights with the sum 1.
std::vector<double> BuildKernel2D(std::span<const double> kernel);

}  // namespace qm
