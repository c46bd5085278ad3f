// Reading whole pictures of 24 megapixels, row by row and plane by plane as the final image does.
// Yardsticks: `djpeg`, which a JPEG picture may take 1.15 times as long as, and copying the file
// twice, which a plain TIFF picture must not exceed.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/reader_colors.h"

namespace qm {
namespace {

// Writes one picture as a JPEG and as an uncompressed TIFF file and times reading them beside
// shell commands that decode or copy the same files. TheFiles writes both on its first call,
// before a timed loop starts, and the benchmarks share them until the folder is removed at exit.
// Read opens the file anew in each pass, so opening and the header count as well.
constexpr int32_t kWidth = 6000;
constexpr int32_t kHeight = 4000;

// Smooth tones with a little grain, as in a photograph.
std::vector<uint8_t> MakeRow(int32_t y) {
    std::vector<uint8_t> row(size_t{3} * kWidth);
    // Each row has its own seed, so it depends on y alone. The added 1 matters: this generator
    // turns seed 0 into 1, which would give rows 0 and 1 the same grain.
    std::minstd_rand random(static_cast<unsigned>(y + 1));
    // For y = 60 and i = 301, the second channel of pixel 100, the tone is 2 + 2 + 20 = 24, plus
    // grain of 0 to 39. The largest sum is 199 + 39 = 238, which fits a byte.
    for (size_t i = 0; i < row.size(); ++i)
        row[i] = static_cast<uint8_t>(
            (i / 3 / 40 + static_cast<size_t>(y) / 30 + i % 3 * 20) % 200 + random() % 40);
    return row;
}

struct Files {
    // The two paths below are built from this one, so it has to be declared first.
    std::string folder = std::filesystem::temp_directory_path() / "qm_formats_bench";
    std::string jpeg = folder + "/a.jpg";
    std::string tiff = folder + "/a.tif";

    Files() {
        std::filesystem::create_directories(folder);
        // Declared before the encoder, whose callback writes to it by reference, and so destroyed
        // after it.
        AtomicFile jpegFile(jpeg);
        const auto encoder = StartJpegEncoder<uint8_t>(
            {.width = kWidth, .height = kHeight, .quality = 92},
            [&](std::span<const uint8_t> bytes) { return jpegFile.Write(bytes); });
        TiffDirectory tags;
        tags.SelectAllTags();
        // The whole picture is one strip, so its rows are the full height and its bytes 3 x 6000 x
        // 4000 = 72,000,000, which fits an int. The rows written after the header must add up to
        // exactly that.
        for (const auto& [tag, value] : std::initializer_list<std::pair<uint16_t, int>>{
                 {kTagImageWidth, kWidth},
                 {kTagImageLength, kHeight},
                 {kTagCompression, kTiffUncompressed},
                 {kTagPhotometric, kTiffRgb},
                 {kTagStripOffsets, 0},
                 {kTagSamplesPerPixel, 3},
                 {kTagRowsPerStrip, kHeight},
                 {kTagStripByteCounts, 3 * kWidth * kHeight}})
            tags.SetTagFromInt(tag, value);
        tags.SetTagShorts(kTagBitsPerSample, std::vector<uint16_t>{8, 8, 8});
        std::vector<uint8_t> header;
        tags.WriteTiff(header);
        AtomicFile tiffFile(tiff);
        tiffFile.Write(header);
        for (int32_t y = 0; y < kHeight; ++y) {
            const std::vector<uint8_t> row = MakeRow(y);
            // The same row goes to both files, so both readers get the same picture apart from the
            // loss by JPEG.
            encoder->WriteRow(row);
            tiffFile.Write(row);
        }
        // Finish comes first, as the encoder may still have bytes to write, and a committed file
        // takes no more. The first failure ends the program, since there would be nothing to
        // measure.
        if (!encoder->Finish() || !jpegFile.Commit() || !tiffFile.Commit()) std::abort();
    }
    // Also removes the two copies that CopyTiffTwice leaves in the folder.
    ~Files() { std::filesystem::remove_all(folder); }
};

const Files& TheFiles() {
    static const Files files;
    return files;
}

void Read(benchmark::State& state, const std::string& path) {
    // Room for one channel of one row, used again for each call.
    std::vector<uint8_t> samples(kWidth);
    for (auto _ : state) {
        const auto reader = OpenImageFile(path);
        reader->SetColors(std::make_shared<ReaderColors>());
        // The information is read before the rows are started, and a failure of the first call
        // skips the second.
        if (reader->ReadImageInfo(nullptr) != kNoImageError ||
            reader->StartRows(100000) != kNoImageError)
            std::abort();
        // Rows are counted from 1, so the last one is kHeight itself.
        for (int32_t row = 1; row <= kHeight; ++row) {
            for (int channel = 0; channel < 3; ++channel) {
                int32_t delivered = 0;
                if (reader->ReadRowChannel(row, 0, channel, samples, delivered) != kNoImageError)
                    std::abort();
                benchmark::DoNotOptimize(samples.data());
            }
        }
    }
}

void Run(benchmark::State& state, const std::string& command) {
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0) state.SkipWithError("command failed");
    }
}

void ReadJpeg(benchmark::State& state) { Read(state, TheFiles().jpeg); }
void Djpeg(benchmark::State& state) { Run(state, "djpeg -outfile /dev/null " + TheFiles().jpeg); }
void ReadTiff(benchmark::State& state) { Read(state, TheFiles().tiff); }
void CopyTiffTwice(benchmark::State& state) {
    // Becomes two cp commands joined by &&, to the names copy1 and copy2, so a failed first copy
    // fails the whole command.
    const std::string copy = "cp " + TheFiles().tiff + " " + TheFiles().folder + "/copy";
    Run(state, copy + "1 && " + copy + "2");
}
BENCHMARK(ReadJpeg)->UseRealTime()->Unit(benchmark::kMillisecond);
// The command runs in a process of its own, whose work only real time shows.
BENCHMARK(Djpeg)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ReadTiff)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(CopyTiffTwice)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm
