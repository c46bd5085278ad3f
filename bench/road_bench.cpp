// The whole road of an image but for the writer: a 24-megapixel JPEG, scaled to half its size,
// sharpened, converted to another profile. QM_BENCH_PICTURE names the JPEG.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "color/color_transform_set.h"
#include "color/standard_profiles.h"
#include "formats/image_reader.h"
#include "pipeline/final_image.h"

namespace qm {
namespace {

void MakeHalfSizeImage(benchmark::State& state) {
    const char* const path = std::getenv("QM_BENCH_PICTURE");
    ImageJob job;
    if (!path) return state.SkipWithError("QM_BENCH_PICTURE is not set");
    const auto reader = OpenImageFile(path);
    if (!reader || reader->ReadImageInfo(&job.source.info) != 0) {
        return state.SkipWithError("no such picture");
    }
    const ImageInfo& info = job.source.info.info;
    job.source.path = path;
    job.source.area = {0, 0, info.width, info.height};
    job.outputWidth = info.width / 2;
    job.outputHeight = info.height / 2;
    job.frame.imageKind = kColorImageKind;
    job.frame.bitsPerChannel = 8;
    job.frame.sharpenMode = 1;
    job.frame.usmIntensity = 100;
    job.settings.cmsInternalToOutput = 2;
    auto transforms = std::make_shared<ColorTransformSet>();
    transforms->workingToOutput = CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                                                     GetStandardProfile(StandardSpace::kSrgb), 0);
    job.transforms = transforms;
    for (auto _ : state) {
        FinalImage image(job);
        if (const std::string error = image.Start(); !error.empty()) {
            return state.SkipWithError(error.c_str());
        }
        RowBlock rows;
        do {
            if (const std::string error = image.Read(100, rows); !error.empty()) {
                return state.SkipWithError(error.c_str());
            }
        } while (rows.Count() > 0);
    }
}
BENCHMARK(MakeHalfSizeImage)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace qm
