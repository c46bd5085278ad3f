// A person's albums for a test: below a temporary folder, with pictures made in code.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "engine/base/text/text_cut.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"

namespace qm::test {

// Gives each test its own album root: the setting specialAlbumFolder points at "base" below the
// temporary folder, and Albums() is the path the tests expect albums under. The settings aren't
// part of the fixture, so both ends of its life have to set them.
class AlbumFolders : public testing::Test {
 protected:
    AlbumFolders() {
        std::filesystem::create_directory(Temp().File("base"));
        StoreText(WritableGeneralSettings().specialAlbumFolder, Temp().File("base"));
        SetCurrentAlbumName("");
    }
    // The members are destroyed after this body, so the settings stop naming the temporary folder
    // before m_home goes.
    ~AlbumFolders() override {
        StoreText(WritableGeneralSettings().specialAlbumFolder, "");
        SetCurrentAlbumName("");
    }

    const TempFolder& Temp() const { return m_home.Folder(); }
    std::string Albums() const { return Temp().File("base/Quillomere/Albums/"); }

    // A file with any content; the folders on the way are made.
    std::string Write(const std::string& name, const std::string& text) const {
        // A name with a leading slash is taken as it is; others land below the temporary folder.
        const std::string path = name.starts_with('/') ? name : Temp().File(name);
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        // The unnamed stream is closed at the end of this statement, so the content is written out
        // before a test uses the path. An existing file is replaced.
        std::ofstream(path, std::ios::binary) << text;
        return path;
    }
    // A file that can't be opened gives an empty text, the same as an empty file.
    static std::string Read(const std::string& path) {
        std::ostringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        return text.str();
    }
    // Bright at the left, dark at the right, red at the top.
    static std::string MakeJpeg(int width, int height) {
        std::string file;
        JpegEncodeOptions options;
        options.width = width;
        options.height = height;
        options.quality = 95;
        // The encoder hands its output to the lambda piece by piece, and the lambda keeps a
        // reference to file, which therefore is declared before the encoder.
        const auto encoder =
            StartJpegEncoder<uint8_t>(options, [&file](std::span<const uint8_t> bytes) {
                file.append(bytes.begin(), bytes.end());
                return true;
            });
        std::vector<uint8_t> row(static_cast<size_t>(width) * 3);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                // With a width of 4 the columns get 255, 192, 128 and 64; x stays below width, so
                // 0 isn't reached.
                const auto light = static_cast<uint8_t>(255 - 255 * x / width);
                uint8_t* pixel = &row[static_cast<size_t>(x) * 3];
                // Whole-number division: a height of 40 gives ten red rows, a height below 4 none.
                pixel[0] = y < height / 4 ? 255 : light;
                pixel[1] = pixel[2] = light;
            }
            encoder->WriteRow(row);
        }
        EXPECT_TRUE(encoder->Finish());
        return file;
    }

 private:
    DataHome m_home;
};

}  // namespace qm::test
