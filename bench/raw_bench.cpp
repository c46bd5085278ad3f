// Converting camera raw files of 24 and 45 megapixels, the most expensive kind of DNG: lossless
// JPEG in tiles. Yardstick: it may take ten times as long as `djpeg` on a JPEG picture of that
// size, and 24 bytes of memory a pixel beside the file. Telling that another file isn't raw must
// take less than 200 microseconds, since every file that is listed or opened is asked.
//
// Making the files has freed large blocks, after which the C library keeps memory for longer. What
// asking for fresh memory costs only a new process shows, such as `quillomere --deliver`.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "engine/base/threads/parallel.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "platform/base/files.h"
#include "support/raw_fixture.h"

namespace qm {
namespace {

struct Files {
    int32_t width, height;
    std::string folder =
        std::filesystem::temp_directory_path() / ("qm_raw_bench" + std::to_string(width));
    std::string dng = folder + "/a.dng", copy = folder + "/a.psd", jpeg = folder + "/a.jpg";

    // Smooth tones with the noise of a sensor.
    Files(int32_t pixels, int32_t rows) : width(pixels), height(rows) {
        std::filesystem::create_directories(folder);
        test::DngFile file;
        file.coding = test::DngCoding::kJpegTiles;
        file.sensor = test::SensorSamples(width, height);
        file.neutral = {0.5, 1, 0.6};
        file.matrix = {0.6, -0.06, -0.1, -0.86, 1.59, 0.3, -0.15, 0.17, 0.76};
        std::minstd_rand random(1);
        for (int32_t r = 0; r < height; ++r) {
            for (int32_t c = 0; c < width; ++c) {
                const double tone = 1200 + 1000 * std::sin(c / 90.0) * std::cos(r / 70.0);
                file.sensor.At(r, c) = static_cast<uint16_t>(tone + (random() >> 8) % 40);
            }
        }
        const std::vector<uint8_t> bytes = test::MakeDng(file);
        std::ofstream(dng, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()),
                   static_cast<std::streamsize>(bytes.size()));

        std::ofstream out(jpeg, std::ios::binary);
        const auto encoder = StartJpegEncoder<uint8_t>(
            {.width = width, .height = height, .quality = 90}, [&](std::span<const uint8_t> part) {
                out.write(reinterpret_cast<const char*>(part.data()),
                          static_cast<std::streamsize>(part.size()));
                return true;
            });
        std::vector<uint8_t> row(size_t{3} * width);
        for (int32_t r = 0; r < height; ++r) {
            for (size_t i = 0; i < row.size(); ++i) {
                row[i] = static_cast<uint8_t>(file.sensor.At(r, static_cast<int32_t>(i / 3)) >> 4);
            }
            encoder->WriteRow(row);
        }
        encoder->Finish();
    }
    ~Files() { std::filesystem::remove_all(folder); }
};
const Files& TheFiles() {
    static const Files files(6000, 4000);
    return files;
}
const Files& WideFiles() {
    static const Files files(8256, 5504);
    return files;
}

double PeakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

void ConvertDng(benchmark::State& state, const Files& (*getFiles)()) {
    const Files& files = getFiles();
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        if (!ConvertRawFileToPsd(files.dng, files.copy)) state.SkipWithError("not converted");
    }
    state.counters["MP/s"] = benchmark::Counter(
        files.width * files.height / 1e6 * static_cast<double>(state.iterations()),
        benchmark::Counter::kIsRate);
    uint32_t check = 0;  // changes when a pixel does
    const std::vector<uint8_t> copy = *ReadWholeFile(files.copy);
    for (const uint8_t byte : copy) check = check * 31 + byte;
    state.counters["check"] = check;
    // Of the whole process, which has also made the file.
    state.counters["peak MB"] = PeakMegabytes();
}
BENCHMARK_CAPTURE(ConvertDng, 24MP, TheFiles)
    ->Arg(8)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(ConvertDng, 45MP, WideFiles)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void DecodeJpeg(benchmark::State& state) {
    const std::string command = "djpeg '" + TheFiles().jpeg + "' >/dev/null";
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0) state.SkipWithError("no djpeg");
    }
}
BENCHMARK(DecodeJpeg)->Unit(benchmark::kMillisecond)->UseRealTime();

void TellJpegFromRaw(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(IsCameraRawFile(TheFiles().jpeg));
}
BENCHMARK(TellJpegFromRaw)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace qm
