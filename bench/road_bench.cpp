// The whole road of an image, without and with the writer: a 24-megapixel JPEG, scaled to half its
// size, sharpened, converted to another profile, written as TIFF. QM_BENCH_PICTURE names the JPEG.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/base/files/temp_files.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/image_writer.h"
#include "engine/pipeline/final_image.h"

namespace qm {
namespace {

// Answers why the image can't be made.
std::string ReadAll(FinalImage& image) {
    // Declared outside the loop, so that the condition at its end can still see the rows of the
    // last read.
    RowBlock rows;
    // An empty block without an error is the end of the image, so a read has to come before the
    // test. The rows are dropped, which leaves only the cost of making them.
    do {
        if (std::string error = image.Read(100, rows); !error.empty()) return error;
    } while (rows.Count() > 0);
    return {};
}

std::string WriteTiff(FinalImage& image) {
    // Worked out at the first call only, so all iterations write to one path.
    static const std::string path = EnsureTempFolder().value_or("") + "road.tif";
    WriteRequest request;
    request.path = path;
    return CreateImageWriter(WriterKind::Tiff)->Write(image, request).problem;
}

void MakeHalfSizeImage(benchmark::State& state, std::string (*use)(FinalImage&)) {
    const char* const path = std::getenv("QM_BENCH_PICTURE");
    ImageJob job;
    // The return matters as much as the message: SkipWithError doesn't leave the function, and the
    // null path would go on to OpenImageFile.
    if (!path) return state.SkipWithError("QM_BENCH_PICTURE is not set");
    const auto reader = OpenImageFile(path);
    // The test for a missing reader has to come first. ReadImageInfo also fills the job, and the
    // area and the output size below are taken from what it found.
    if (!reader || reader->ReadImageInfo(&job.source.info) != kNoImageError) {
        return state.SkipWithError("no such picture");
    }
    const ImageInfo& info = job.source.info.info;
    job.source.path = path;
    job.source.area = {0, 0, info.width, info.height};
    // Whole-number division: a width of 6001 gives 3000.
    job.outputWidth = info.width / 2;
    job.outputHeight = info.height / 2;
    job.frame.imageKind = kColorImageKind;
    job.frame.bitsPerChannel = 8;
    job.frame.sharpenMode = 1;
    job.frame.usmIntensity = 100;
    job.settings.cmsInternalToOutput = 2;
    // Made before the loop, so the cost of building the colour transform stays out of the time.
    auto transforms = std::make_shared<ColorTransformSet>();
    transforms->workingToOutput = CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                                                     GetStandardProfile(StandardSpace::kSrgb), 0);
    job.transforms = transforms;
    for (auto _ : state) {
        // A new image for each iteration, since `use` reads it to its end. Start comes first and
        // is timed along with the reading.
        FinalImage image(job);
        if (const std::string error = image.Start(); !error.empty()) {
            return state.SkipWithError(error.c_str());
        }
        if (const std::string error = use(image); !error.empty()) {
            return state.SkipWithError(error.c_str());
        }
    }
}
BENCHMARK_CAPTURE(MakeHalfSizeImage, only, ReadAll)->Unit(benchmark::kMillisecond)->UseRealTime();
// Differs from the run above only in `use`, so the difference between the two times is what the
// writer adds.
BENCHMARK_CAPTURE(MakeHalfSizeImage, written, WriteTiff)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace qm
