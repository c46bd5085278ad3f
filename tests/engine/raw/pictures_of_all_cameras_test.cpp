// Files that name a camera but aren't what that camera writes: its own rules must leave them alone.
#include <gtest/gtest.h>

#include <fstream>

#include "engine/base/text_table.h"
#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "platform/base/files.h"
#include "support/raw_fixture.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

struct CameraName {
    std::string make, model;
};

// All that the program knows.
std::vector<CameraName> AllCameras() {
    std::map<std::string, std::string> makers;
    std::vector<CameraName> cameras;
    for (const std::vector<std::string>& row : ReadTextTable("raw/cameras.txt")) {
        if (row[0] == "maker") makers[row[1]] = row[2];
        if (row[0] != "model") continue;
        std::string model = row[3];
        if (model.ends_with('*')) model.back() = '1';
        cameras.push_back({makers[row[1]], model});
    }
    EXPECT_GT(cameras.size(), 200u);
    return cameras;
}

void WriteFile(const std::string& path, const std::vector<uint8_t>& bytes) {
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
}

test::DngFile MakeMosaic(int32_t width, int32_t height) {
    test::DngFile dng;
    dng.sensor = test::SensorSamples(width, height);
    dng.black = 100;
    for (int32_t r = 0; r < height; ++r) {
        for (int32_t c = 0; c < width; ++c) {
            // Slopes that reach white at one corner, and another one for green.
            const int32_t level = 100 + 3 * r * (r + c) / (1 + (r + c) % 2);
            dng.sensor.At(r, c) = static_cast<uint16_t>(std::min(level, 4095));
        }
    }
    return dng;
}

TEST(PicturesOfAllCameras, GiveTheSamePixelsAsDng) {
    const test::TempFolder folder;
    test::DngFile dng = MakeMosaic(90, 60);
    // As wide as a merged picture.
    test::DngFile wide = MakeMosaic(6000, 8);
    std::vector<uint8_t> first;
    for (const CameraName& camera : AllCameras()) {
        SCOPED_TRACE(camera.make + " " + camera.model);
        dng.make = wide.make = camera.make;
        dng.model = wide.model = camera.model;
        WriteFile(folder.File("a.dng"), test::MakeDng(dng));
        ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd")));
        const std::vector<uint8_t> copy = *ReadWholeFile(folder.File("a.psd"));
        if (first.empty()) first = copy;
        EXPECT_TRUE(copy == first);

        MemoryStream stream(test::MakeDng(wide));
        const std::optional<RawDescription> raw = DescribeRawFile(stream);
        ASSERT_TRUE(raw);
        EXPECT_EQ(raw->width, 6000);
        EXPECT_EQ(raw->model, camera.model);
    }
}

TEST(PicturesOfAllCameras, AreOrdinaryTiffFilesWhenTheyAreFinished) {
    const test::TempFolder folder;
    for (const int bits : {8, 16}) {
        test::TestPicture picture(90, 60, 3, bits);
        for (const CameraName& camera : AllCameras()) {
            picture.make = camera.make;
            picture.model = camera.model;
            test::WriteTiff(folder.File("a.tif"), picture);
            EXPECT_NE(IdentifyRawFile(folder.File("a.tif")), RawFileKind::kCameraRaw)
                << camera.make << " " << camera.model << " " << bits;
        }
    }
}

// A DNG has a text of the maker where the files of some cameras have the place of a directory.
TEST(PicturesOfAllCameras, KeepTheirTagsWhateverTheirMakerAdds) {
    test::DngFile dng = MakeMosaic(90, 60);
    // At the place that this text is as a number, a directory with another make.
    dng.privateData = "\x08";
    const uint16_t directory[] = {1, 271, 2, 4, 0, 'X' | 'Y' << 8, 'Z', 0, 0};
    std::ranges::copy(directory, dng.sensor.samples.begin());
    MemoryStream stream(test::MakeDng(dng));
    const std::optional<RawDescription> raw = DescribeRawFile(stream);
    ASSERT_TRUE(raw);
    EXPECT_EQ(raw->make, "Test");
}

}  // namespace
}  // namespace qm
