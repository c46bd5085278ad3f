/*
 * Makes a pattern with known samples, writes it as plain picture files to a folder, runs shell
 * commands there, and reads pictures back through an `ImageReader`. The constructor of
 * `PictureFolder` writes and closes all files, so `Run` can use them at once. What
 * `ReadAllSamples` returns is ordered by channel, then row by row, and can be compared with the
 * pattern functions.
 */
#include "picture_files.h"

#include <cstdlib>
#include <cstring>
#include <fstream>

#include "engine/formats/reader_colors.h"

namespace qm::test {

// Nothing wraps within 61 x 47: channel 1 goes down to 230 - 46 * 4 = 46, channel 3 to 250 - 60 *
// 3 = 70. `channel` must be 0 to 3.
uint8_t PatternSample(int32_t x, int32_t y, int channel) {
    const int32_t values[] = {x * 4, 230 - y * 4, x * 2 + y * 2, 250 - x * 3};
    return static_cast<uint8_t>(values[channel]);
}

uint16_t DeepPatternSample(int32_t x, int32_t y, int channel) {
    return static_cast<uint16_t>(PatternSample(x, y, channel) << 8 | (x * 7 + y + channel) % 256);
}

PictureFolder::PictureFolder() {
    const auto write = [this](const std::string& name, const std::string& head, int channels,
                              bool isDeep) {
        std::ofstream file(File(name), std::ios::binary);
        file << head;
        for (int32_t y = 0; y < kPatternHeight; ++y) {
            for (int32_t x = 0; x < kPatternWidth; ++x) {
                for (int channel = 0; channel < channels; ++channel) {
                    if (isDeep) {
                        const uint16_t sample = DeepPatternSample(x, y, channel);
                        // PNM stores 16 bits with the high byte first, whatever the machine.
                        file.put(static_cast<char>(sample >> 8)).put(static_cast<char>(sample));
                    } else {
                        file.put(static_cast<char>(PatternSample(x, y, channel)));
                    }
                }
            }
        }
    };
    const std::string size =
        std::to_string(kPatternWidth) + " " + std::to_string(kPatternHeight) + " ";
    write("rgb.ppm", "P6 " + size + "255\n", 3, false);
    write("grey.pgm", "P5 " + size + "255\n", 1, false);
    write("rgb16.ppm", "P6 " + size + "65535\n", 3, true);
    write("grey16.pgm", "P5 " + size + "65535\n", 1, true);
    write("cmyk.raw", "", 4, false);
}

bool PictureFolder::Run(const std::string& command) const {
    // The braces send the output of the whole `command` to the log, which each run overwrites.
    const std::string line =
        "cd '" + Path().string() + "' && { " + command + "; } >command.log 2>&1";
    return std::system(line.c_str()) == 0;
}

bool IsInstalled(const std::string& program) {
    return std::system(("command -v " + program + " >/dev/null 2>&1").c_str()) == 0;
}

std::shared_ptr<const ReaderColors> PlainColors() { return std::make_shared<ReaderColors>(); }

std::vector<std::vector<uint16_t>> ReadAllSamples(ImageReader& reader, const ImageInfo& info,
                                                  ImageError& result) {
    std::vector<std::vector<uint16_t>> samples(info.channels);
    result = reader.StartRows(100000);
    const auto width = static_cast<size_t>(info.width);
    std::vector<uint8_t> row(width * static_cast<size_t>(reader.SampleBytes()));
    for (int32_t y = 1; y <= info.height && result == kNoImageError; ++y) {
        for (size_t channel = 0; channel < samples.size() && result == kNoImageError; ++channel) {
            int32_t delivered = 0;
            result = reader.ReadRowChannel(y, 0, static_cast<int>(channel), row, delivered);
            // The row that failed is added too, so the samples count only if `result` is
            // kNoImageError.
            for (size_t x = 0; x < width; ++x) {
                uint16_t sample = row[x * row.size() / width];
                // Samples of two bytes are taken in the machine's own byte order.
                if (reader.SampleBytes() == 2) std::memcpy(&sample, &row[2 * x], 2);
                samples[channel].push_back(sample);
            }
        }
    }
    // Reached after a failure too, even one of `StartRows`.
    reader.EndRows();
    return samples;
}

}  // namespace qm::test
