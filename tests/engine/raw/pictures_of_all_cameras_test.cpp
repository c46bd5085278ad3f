// Files that name a camera but aren't what that camera writes: its own rules must leave them alone.
#include <gtest/gtest.h>

#include <fstream>

#include "engine/base/text/text_table.h"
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
    // The rows are used in their order: a maker has to stand above its models, or they would get
    // an empty make.
    std::map<std::string, std::string> makers;
    std::vector<CameraName> cameras;
    for (const std::vector<std::string>& row : ReadTextTable("raw/cameras.txt")) {
        if (row[0] == "maker") makers[row[1]] = row[2];
        if (row[0] != "model") continue;
        std::string model = row[3];
        // A star at the end isn't part of a name, so a character that a camera could write takes
        // its place.
        if (model.ends_with('*')) model.back() = '1';
        cameras.push_back({makers[row[1]], model});
    }
    // A table that was read badly would give a short list, and the loops over it would pass with
    // hardly anything tested.
    EXPECT_GT(cameras.size(), 200u);
    return cameras;
}

void WriteFile(const std::string& path, const std::vector<uint8_t>& bytes) {
    // The stream is a temporary, so the file is closed at the end of the statement and can be read
    // at once.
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
            // Where row and column add up to an odd number the slope is half as steep: row 10 has
            // 100 + 3 * 10 * 20 = 700 at column 10, but 415 at column 11. Larger levels are held
            // at 4095, the end of 12 bits.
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
        // Just the names change from round to round; the samples stay, so a difference in the
        // result can come from nothing but a rule for that name.
        dng.make = wide.make = camera.make;
        dng.model = wide.model = camera.model;
        WriteFile(folder.File("a.dng"), test::MakeDng(dng));
        ASSERT_TRUE(ConvertRawFileToPsd(folder.File("a.dng"), folder.File("a.psd")));
        const std::vector<uint8_t> copy = *ReadWholeFile(folder.File("a.psd"));
        // The first camera's copy is the measure for the rest.
        if (first.empty()) first = copy;
        EXPECT_TRUE(copy == first);

        MemoryStream stream(test::MakeDng(wide));
        const std::optional<RawDescription> raw = DescribeRawFile(stream);
        ASSERT_TRUE(raw);
        // A rule that goes by width could cut this picture or take it for another kind, so its
        // width has to come back whole.
        EXPECT_EQ(raw->width, 6000);
        EXPECT_EQ(raw->model, camera.model);
    }
}

TEST(PicturesOfAllCameras, AreOrdinaryTiffFilesWhenTheyAreFinished) {
    const test::TempFolder folder;
    for (const auto& [channels, bits] : {std::pair{1, 8}, {1, 16}, {3, 8}, {3, 16}}) {
        test::TestPicture picture(90, 60, channels, bits);
        for (const CameraName& camera : AllCameras()) {
            picture.make = camera.make;
            picture.model = camera.model;
            test::WriteTiff(folder.File("a.tif"), picture);
            EXPECT_NE(IdentifyRawFile(folder.File("a.tif")), RawFileKind::kCameraRaw)
                << camera.make << " " << camera.model << " " << channels << " x " << bits;
        }
    }
}

// An entry of a TIFF directory, written as 12 bytes. The last number is the value itself if it
// fits into four bytes, and otherwise the place where it stands.
struct TiffTag {
    uint16_t tag, type;
    uint32_t count, value;
};
constexpr uint16_t kByte = 1, kShort = 3, kLong = 4;

// A grey picture that names a Kodak back, with further tags and a small picture beside it.
std::vector<uint8_t> MakeGreyTiff(int photometric, const std::vector<TiffTag>& more,
                                  const std::vector<TiffTag>& smallPicture) {
    // The names take the 12 bytes before the samples: "Kodak" with its closing zero, then "DCS460"
    // in six bytes without one. The directories have to end before byte 500, or the resize further
    // down would cut them.
    constexpr uint32_t kNames = 500, kData = 512;
    std::vector<uint8_t> file{'I', 'I', 42, 0, 8, 0, 0, 0};
    const auto append = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) file.push_back(static_cast<uint8_t>(value >> 8 * i));
    };
    const auto appendDirectory = [&](const std::vector<TiffTag>& tags, bool isLast) {
        append(static_cast<uint32_t>(tags.size()), 2);
        for (const TiffTag& tag : tags) {
            append(tag.tag, 2);
            append(tag.type, 2);
            append(tag.count, 4);
            append(tag.value, 4);
        }
        // The next directory begins right behind this number, so its place is the present size
        // plus the four bytes about to be written. Zero ends the chain.
        append(isLast ? 0 : static_cast<uint32_t>(file.size()) + 4, 4);
    };
    std::vector<TiffTag> tags{{256, kShort, 1, 90},
                              {257, kShort, 1, 60},
                              {258, kShort, 1, 8},
                              {259, kShort, 1, 1},
                              {262, kShort, 1, static_cast<uint32_t>(photometric)},
                              {271, 2, 6, kNames},
                              {272, 2, 6, kNames + 6},
                              {273, kLong, 1, kData},
                              {277, kShort, 1, 1},
                              {278, kShort, 1, 60},
                              {279, kLong, 1, 90 * 60}};
    // The further tags in use here have higher numbers than 279, so the directory stays in rising
    // order as TIFF asks.
    tags.insert(tags.end(), more.begin(), more.end());
    appendDirectory(tags, smallPicture.empty());
    if (!smallPicture.empty()) appendDirectory(smallPicture, true);
    file.resize(kNames);
    // The length is given because the text has a zero inside, at which a plain string would end.
    for (const char letter : std::string_view("Kodak\0DCS460", 12))
        file.push_back(static_cast<uint8_t>(letter));
    file.resize(kData + 90 * 60);
    return file;
}

// The first backs of Kodak wrote ".tif" files with one sample of 8 bits for each pixel.
TEST(PicturesOfAllCameras, AreCameraRawWithGreySamplesOnlyWhereTheFileTellsOfASensor) {
    constexpr int kBlackIsZero = 1, kMosaic = 32803;
    const auto smallPicture = [](uint32_t samples) {
        // The small picture points at the same bytes as the large one: its samples don't matter,
        // just what its tags say.
        return std::vector<TiffTag>{{256, kShort, 1, 30},
                                    {257, kShort, 1, 20},
                                    {258, kShort, 1, 8},
                                    {259, kShort, 1, 1},
                                    {273, kLong, 1, 512},
                                    {277, kShort, 1, samples},
                                    {279, kLong, 1, 30 * 20 * samples}};
    };
    const std::vector<TiffTag> jpeg{
        {259, kShort, 1, 6}, {277, kShort, 1, 3}, {513, kLong, 1, 512}, {514, kLong, 1, 600}};
    // Signs of a sensor are a small picture in colour beside a grey one, a photometric value or a
    // pattern of a mosaic, a curve, or a directory of the maker. The pattern's number is stored
    // low byte first, as 1, 0, 2, 1: green, red, blue, green. The curve's is two shorts, 0 and
    // 4095.
    const struct {
        const char* name;
        std::vector<uint8_t> file;
        bool isRaw;
    } cases[] = {
        {"nothing else", MakeGreyTiff(kBlackIsZero, {}, {}), false},
        {"small grey picture", MakeGreyTiff(kBlackIsZero, {}, smallPicture(1)), false},
        {"small JPEG", MakeGreyTiff(kBlackIsZero, {}, jpeg), false},
        {"small picture in colour", MakeGreyTiff(kBlackIsZero, {}, smallPicture(3)), true},
        {"mosaic", MakeGreyTiff(kMosaic, {}, {}), true},
        {"pattern", MakeGreyTiff(kBlackIsZero, {{33422, kByte, 4, 0x01020001}}, {}), true},
        {"curve", MakeGreyTiff(kBlackIsZero, {{291, kShort, 2, 4095u << 16}}, {}), true},
        {"maker's directory", MakeGreyTiff(kBlackIsZero, {{33424, kLong, 1, 600}}, {}), true},
    };
    const test::TempFolder folder;
    for (const auto& [name, file, isRaw] : cases) {
        WriteFile(folder.File("a.tif"), file);
        // The name ends in ".tif" in each case, so the content alone decides.
        EXPECT_EQ(IdentifyRawFile(folder.File("a.tif")),
                  isRaw ? RawFileKind::kCameraRaw : RawFileKind::kTiff)
            << name;
    }
}

// A DNG has a text of the maker where the files of some cameras have the place of a directory.
TEST(PicturesOfAllCameras, KeepTheirTagsWhateverTheirMakerAdds) {
    test::DngFile dng = MakeMosaic(90, 60);
    // At the place that this text is as a number, a directory with another make.
    dng.privateData = "\x08";
    // As a directory this is one entry: tag 271, the make, as a text of four bytes, "XYZ" with its
    // zero, which fits into the entry itself. Two zero words follow, for no further directory.
    const uint16_t directory[] = {1, 271, 2, 4, 0, 'X' | 'Y' << 8, 'Z', 0, 0};
    // The samples begin at byte 8, the number that the text above gives when it is read as one. If
    // the parser followed it, the make would become "XYZ".
    std::ranges::copy(directory, dng.sensor.samples.begin());
    MemoryStream stream(test::MakeDng(dng));
    const std::optional<RawDescription> raw = DescribeRawFile(stream);
    ASSERT_TRUE(raw);
    EXPECT_EQ(raw->make, "Test");
}

}  // namespace
}  // namespace qm
