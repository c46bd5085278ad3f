// Writes small files of each kind, with which fuzzers begin. usage: make_seeds FOLDER
#include <filesystem>
#include <fstream>

#include "made_files.h"

using namespace qm::test;

int main(int count, char** arguments) {
    // Exactly one argument is expected, the target folder; otherwise nothing is written and the
    // exit code is 2.
    if (count != 2) return 2;
    // Puts a seed at FOLDER/kind/name. Folders that exist already are accepted, so several seeds
    // can share a kind and a second run simply overwrites the files.
    const auto write = [&](const char* kind, const char* name, const std::vector<uint8_t>& bytes) {
        const auto folder = std::filesystem::path(arguments[1]) / kind;
        std::filesystem::create_directories(folder);
        std::ofstream(folder / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()),
                   static_cast<std::streamsize>(bytes.size()));
    };
    write("tiff", "plain", MakeTiff({}));
    // The variants take readers down different paths, here 16-bit samples in big-endian order.
    write("tiff", "deep", MakeTiff({.samples = 1, .bits = 16, .isBigEndian = true}));
    write("tiff", "lzw", MakeTiff({.isLzw = true}));
    write("tiff", "tiles", MakeTiff({.isTiled = true, .isBigEndian = true}));
    write("jpeg", "plain", MakeJpeg(false));
    write("jpeg", "progressive", MakeJpeg(true));
    write("psd", "deep", MakePsd(false, 16));
    write("psd", "packed", MakePsd(true));
    write("photo_cd", "base", MakePhotoCd(1));
    return 0;
}
