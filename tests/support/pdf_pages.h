// What a printed page shows, as the programs of poppler-utils see it. Without them the pages are
// empty; then a test skips.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "support/temp_folder.h"

namespace qm::test {

// What a command writes; empty when there is no such program.
inline std::string RunProgram(const std::string& command) {
    std::string answer;
    FILE* const pipe = popen((command + " 2>/dev/null").c_str(), "r");
    std::array<char, 4096> buffer;
    while (const size_t count = fread(buffer.data(), 1, buffer.size(), pipe))
        answer.append(buffer.data(), count);
    pclose(pipe);
    return answer;
}
inline bool HasPdfPrograms() { return !RunProgram("which pdftoppm pdfimages").empty(); }

// The words of all pages. Where a font has one letter for "fi" or "fl", it may stand there: they
// come as two here.
inline std::string ReadPdfText(const std::string& path) {
    std::string text = RunProgram("pdftotext -layout " + path + " -");
    for (const auto& [joined, letters] : {std::pair{"\uFB01", "fi"}, {"\uFB02", "fl"}}) {
        for (size_t at; (at = text.find(joined)) != text.npos;)
            text.replace(at, std::strlen(joined), letters);
    }
    return text;
}

struct PageImage {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> samples;  // red, green, blue; or grey

    // 0xRRGGBB
    uint32_t At(int x, int y) const {
        const size_t channels = samples.size() / (static_cast<size_t>(width) * height);
        const uint8_t* const pixel = &samples[(static_cast<size_t>(y) * width + x) * channels];
        return channels == 1 ? pixel[0] * 0x010101U
                             : static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
};

// The pictures that `command` writes into an empty folder, by name.
inline std::vector<PageImage> ReadImagesOf(const std::string& command) {
    const TempFolder folder;
    RunProgram("cd " + folder.Path().string() + " && " + command);
    std::vector<std::filesystem::path> files;
    for (const auto& file : std::filesystem::directory_iterator(folder.Path()))
        files.push_back(file.path());
    std::sort(files.begin(), files.end());
    std::vector<PageImage> images;
    for (const std::filesystem::path& file : files) {
        std::ifstream stream(file, std::ios::binary);
        PageImage image;
        std::string type;
        int most = 0;
        stream >> type >> image.width >> image.height >> most;
        stream.get();
        image.samples.resize(static_cast<size_t>(image.width) * image.height *
                             (type == "P5" ? 1 : 3));
        stream.read(reinterpret_cast<char*>(image.samples.data()),
                    static_cast<std::streamsize>(image.samples.size()));
        images.push_back(std::move(image));
    }
    return images;
}
// With ten pixels for a millimetre.
inline std::vector<PageImage> RenderPdf(const std::string& path) {
    return ReadImagesOf("pdftoppm -r 254 " + path + " page");
}
// As they are stored.
inline std::vector<PageImage> ReadPdfPictures(const std::string& path) {
    return ReadImagesOf("pdfimages " + path + " image");
}

// Left, top, right and bottom edge of all pixels for which `matches` is true.
template <class Matches>  // bool(uint32_t color)
std::array<int, 4> FindPixels(const PageImage& page, Matches matches) {
    std::array<int, 4> box = {page.width, page.height, 0, 0};
    for (int y = 0; y < page.height; ++y) {
        for (int x = 0; x < page.width; ++x) {
            if (!matches(page.At(x, y))) continue;
            box = {std::min(box[0], x), std::min(box[1], y), std::max(box[2], x + 1),
                   std::max(box[3], y + 1)};
        }
    }
    return box;
}

}  // namespace qm::test
