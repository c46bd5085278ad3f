// Files as cameras wrote them. They belong to other people and aren't part of the project: where
// their folder isn't there, these tests are skipped.
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>

#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "engine/raw/loaders/raw_loader.h"
#include "engine/raw/processing/raw_picture.h"
#include "raw_copy.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/shared_pictures.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

using test::RawCopy;

const std::filesystem::path kFolder = test::SharedPictures("raw");

// Skipping in SetUp keeps the body of a test from running, so the tests needn't ask whether the
// folder exists. Each test gets a new object, and with it a new folder for copies.
class RealRawFiles : public testing::Test {
 protected:
    void SetUp() override {
        if (!std::filesystem::exists(kFolder)) GTEST_SKIP() << "no pictures in " << kFolder;
    }
    static std::string File(const std::string& name) { return (kFolder / name).string(); }
    RawCopy Convert(const std::string& name) const {
        EXPECT_TRUE(ConvertRawFileToPsd(File(name), m_folder.File("copy.psd"))) << name;
        return test::ReadRawCopy(m_folder.File("copy.psd"));
    }
    test::TempFolder m_folder;
};

struct CrwFile {
    const char* name;
    uint64_t sum;  // of all samples, from another program
};
constexpr CrwFile kCrwFiles[] = {{"G2_0304.CRW", 822795544},
                                 {"S40_0101.CRW", 800127745},
                                 {"S40_0117.CRW", 501396539},
                                 {"S40_0119.CRW", 1335820966}};

// 80 x 60 means of a plane, with the tones that files for people have.
using SmallPlane = std::vector<double>;
// Each cell ends where the next begins, so no pixel is counted twice or left out: of 1702 rows,
// the first cells take 0 to 27 and 28 to 55. A plane with fewer than 80 x 60 pixels would leave
// cells empty and divide by zero.
SmallPlane Reduce(int32_t width, int32_t height,
                  const std::function<double(int32_t, int32_t)>& at) {
    SmallPlane small;
    for (int32_t y = 0; y < 60; ++y) {
        for (int32_t x = 0; x < 80; ++x) {
            double sum = 0;
            int count = 0;
            for (int32_t r = y * height / 60; r < (y + 1) * height / 60; ++r) {
                for (int32_t c = x * width / 80; c < (x + 1) * width / 80; ++c, ++count)
                    sum += at(r, c);
            }
            // The mean is taken of linear light and only then gets its tone curve, so callers have
            // to pass linear values.
            small.push_back(std::pow(sum / count, 1 / 2.2));
        }
    }
    return small;
}

// Pearson's coefficient: 1 for planes that differ only in brightness and contrast, near 0 for
// unrelated ones. So exposure doesn't matter, while the place of light and dark does. Both planes
// need the same size.
double Correlation(const SmallPlane& a, const SmallPlane& b) {
    double sumA = 0, sumB = 0, squareA = 0, squareB = 0, both = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        sumA += a[i];
        sumB += b[i];
        squareA += a[i] * a[i];
        squareB += b[i] * b[i];
        both += a[i] * b[i];
    }
    const double n = static_cast<double>(a.size());
    return (n * both - sumA * sumB) /
           std::sqrt((n * squareA - sumA * sumA) * (n * squareB - sumB * sumB));
}

TEST_F(RealRawFiles, LoadTheSamplesThatAnotherProgramFinds) {
    for (const CrwFile& file : kCrwFiles) {
        SCOPED_TRACE(file.name);
        std::optional<RawDescription> raw = DescribeRawFile(File(file.name));
        ASSERT_TRUE(raw);
        RawImageBuffer image;
        RawProgress progress;
        ASSERT_TRUE(LoadRaw(*raw, *ReadWholeFile(File(file.name)), image, progress));
        uint64_t sum = 0;
        for (int32_t r = 0; r < image.Height(); ++r) {
            for (int32_t c = 0; c < image.Width(); ++c)
                sum += image.Pixel(r, c)[image.ColorAt(r, c)];
        }
        EXPECT_EQ(sum, file.sum);
        EXPECT_NEAR(raw->black, 32, 1);
    }
}

// Its room was reserved before.
TEST_F(RealRawFiles, AreNoPicturesWhenTheirCopyWasBrokenOff) {
    for (const char* const name : {"blackmagic_pocket.dng", "DC120_plain.KDC", "G2_0304.CRW"}) {
        SCOPED_TRACE(name);
        std::vector<uint8_t> file = *ReadWholeFile(File(name));
        // The whole file has to come first, since the end of this pass wipes the last four tenths
        // for the next. The description is read from the intact file on disk and the length stays
        // the same, so neither tells LoadRaw of the damage.
        for (const bool isWhole : {true, false}) {
            std::optional<RawDescription> raw = DescribeRawFile(File(name));
            ASSERT_TRUE(raw);
            RawImageBuffer image;
            RawProgress progress;
            EXPECT_EQ(LoadRaw(*raw, file, image, progress), isWhole);
            std::fill(file.begin() + ptrdiff_t(file.size() * 6 / 10), file.end(), uint8_t{0});
        }
    }
}

TEST_F(RealRawFiles, LookLikeTheCamerasOwnPictures) {
    for (const CrwFile& file : kCrwFiles) {
        SCOPED_TRACE(file.name);
        const RawCopy copy = Convert(file.name);
        EXPECT_EQ(copy.width, 2270);
        EXPECT_EQ(copy.height, 1702);

        const std::optional<RawDescription> raw = DescribeRawFile(File(file.name));
        const std::vector<uint8_t> bytes = *ReadWholeFile(File(file.name));
        std::ofstream(m_folder.File("own.jpg"), std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()) + raw->thumbnailOffset,
                   raw->thumbnailLength);
        const test::PlainPicture own = test::ReadPlainPicture(m_folder.File("own.jpg"));
        for (int k = 0; k < 3; ++k) {
            const SmallPlane ours = Reduce(copy.width, copy.height, [&](int32_t r, int32_t c) {
                return copy.At(r, c, k) / 65535.0;
            });
            // The camera's picture has its tone curve already. It is taken off here, so that
            // Reduce averages light in both pictures and puts the same curve on both.
            const SmallPlane theirs = Reduce(own.width, own.height, [&](int32_t r, int32_t c) {
                return std::pow(own.At(r, c, k) / 255.0, 2.2);
            });
            EXPECT_GT(Correlation(ours, theirs), 0.85) << k;
        }
    }
}

TEST_F(RealRawFiles, ShowTheDc120InItsShape) {
    const RawCopy copy = Convert("DC120_plain.KDC");
    RawFileIdentity identity;
    IdentifyRawFile(File("DC120_plain.KDC"), &identity);
    // The pixels of the copy needn't be square. Divided by the resolution, its sides become
    // lengths, and these have to be as 4 to 3 even where the pixel counts aren't.
    const double width = static_cast<double>(copy.width) / identity.image.xResolution;
    const double height = static_cast<double>(copy.height) / identity.image.yResolution;
    EXPECT_NEAR(width / height, 4.0 / 3, 0.01);
    constexpr size_t kThumbnail = 1280;  // 80 x 60 pixels as they are
    const std::vector<uint8_t> file = *ReadWholeFile(File("DC120_plain.KDC"));
    for (int k = 0; k < 3; ++k) {
        const SmallPlane ours = Reduce(copy.width, copy.height, [&](int32_t r, int32_t c) {
            return copy.At(r, c, k) / 65535.0;
        });
        SmallPlane theirs;
        for (size_t i = 0; i < 4800; ++i)
            theirs.push_back(file[kThumbnail + i * 3 + static_cast<size_t>(k)]);
        EXPECT_GT(Correlation(ours, theirs), 0.85) << k;
    }
    // The extension can't decide: DC120_jpeg.KDC is refused, though DC120_plain.KDC is converted
    // above.
    for (const char* name :
         {"DC120_jpeg.KDC", "DC50.KDC", "G2_0304.THM", "photo-cd/base_only.pcd"}) {
        EXPECT_FALSE(IsCameraRawFile(File(name))) << name;
    }
}

std::array<double, 3> LabOf(const std::array<double, 3>& xyz) {
    const auto f = [](double t) { return t > 0.008856 ? std::cbrt(t) : 7.787 * t + 16.0 / 116; };
    const double x = f(xyz[0]), y = f(xyz[1]), z = f(xyz[2]);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

// The 24 patches of the chart, against what its maker publishes.
TEST_F(RealRawFiles, HaveTheColorsOfTheChart) {
    struct Chart {
        const char* name;
        double left, top, right, bottom;
    };
    constexpr std::array<double, 3> kD50{96.42, 100, 82.49};
    constexpr double kToXyz[3][3] = {
        {0.4125, 0.3576, 0.1804}, {0.2127, 0.7152, 0.0722}, {0.0193, 0.1192, 0.9502}};
    std::vector<std::array<double, 3>> published;
    std::ifstream file(File("ColorCheckerXYZ.txt"));
    for (std::string line; std::getline(file, line);) {
        std::array<double, 3> xyz;
        if (std::sscanf(line.c_str(), "%lf %lf %lf", &xyz[0], &xyz[1], &xyz[2]) == 3)
            published.push_back(xyz);
    }
    ASSERT_EQ(published.size(), 24u);
    for (const Chart& chart : {Chart{"G2_0304.CRW", 0.061, 0.079, 0.936, 0.854},
                               Chart{"S40_0101.CRW", 0.081, 0.094, 0.900, 0.819}}) {
        const RawCopy copy = Convert(chart.name);
        std::vector<std::array<double, 3>> patches(24);
        std::array<double, 3> grey{};
        for (int i = 0; i < 24; ++i) {
            // Patches run along the rows, six in each, and the half leads to the middle of one.
            // Patch 7 is in column 1 and row 1, so it lies 1.5 sixths from the left and 1.5
            // quarters from the top.
            const double x = chart.left + (i % 6 + 0.5) / 6 * (chart.right - chart.left);
            const double y = chart.top + (i / 6 + 0.5) / 4 * (chart.bottom - chart.top);
            for (int k = 0; k < 3; ++k) {
                double sum = 0;
                // A square of 80 x 80 pixels evens out noise. In a copy 2270 pixels wide, a patch
                // of the first chart is about 331 wide, so the square stays clear of its edges.
                // Sums will do, as only ratios count later.
                for (int32_t r = -40; r < 40; ++r) {
                    for (int32_t c = -40; c < 40; ++c) {
                        sum += copy.At(static_cast<int32_t>(y * copy.height) + r,
                                       static_cast<int32_t>(x * copy.width) + c, k);
                    }
                }
                patches[i][k] = sum;
                // The last six patches are the greys. Dividing by their sum in each channel takes
                // out the colour of the light, so the sums have to be complete before the first
                // patch is converted below.
                if (i >= 18) grey[k] += sum;
            }
        }
        double ownY = 0, publishedY = 0;
        for (size_t i = 0; i < 24; ++i) {
            std::array<double, 3> xyz{};
            for (size_t j = 0; j < 3; ++j) {
                for (size_t k = 0; k < 3; ++k) xyz[j] += kToXyz[j][k] * patches[i][k] / grey[k];
                // Divided by the sum of its row, 0.9505 for X, equal red, green and blue give 1,
                // 1, 1, the white that LabOf expects.
                xyz[j] /= kToXyz[j][0] + kToXyz[j][1] + kToXyz[j][2];
                // The published values change in place and serve both charts, so they are divided
                // by their white in the first pass alone; a second division would spoil them.
                published[i][j] /= chart.name[0] == 'G' ? kD50[j] : 1;
            }
            patches[i] = xyz;
            ownY += xyz[1];
            publishedY += published[i][1];
        }
        double difference = 0;
        for (size_t i = 0; i < 24; ++i) {
            // One factor for all patches gives both sets the same total brightness, so exposure
            // doesn't count as a difference. It needs the sums over all 24 patches, hence the
            // separate loop.
            for (double& value : patches[i]) value *= publishedY / ownY;
            const std::array<double, 3> a = LabOf(patches[i]), b = LabOf(published[i]);
            difference += std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]) / 24;
        }
        RecordProperty(chart.name, std::to_string(difference));
        EXPECT_LE(difference, 10) << chart.name;
    }
}

// A photograph made into a mosaic and back, against the quick method.
TEST_F(RealRawFiles, AreDemosaicedBetterThanByAverages) {
    const test::PlainPicture photograph =
        test::ReadPlainPicture(test::SharedPictures("film") / "four_prints.jpg");
    const int32_t width = photograph.width, height = photograph.height;
    const auto truth = [&](int32_t r, int32_t c, int k) { return photograph.At(r, c, k) * 64; };
    // Returns the sum of squared errors of one method. Each call makes its own mosaic, because the
    // method fills in the picture that it gets. A cell receives just the sample of its own colour,
    // and the other two have to be found again.
    const auto error = [&](bool (*interpolate)(RawPicture&)) {
        RawPicture picture;
        picture.raw.width = width;
        picture.raw.height = height;
        picture.raw.filters = kRggb;
        EXPECT_TRUE(picture.image.Allocate(width, height, kRggb));
        for (int32_t r = 0; r < height; ++r) {
            for (int32_t c = 0; c < width; ++c) {
                picture.image.Put(r, c, truth(r, c, picture.image.ColorAt(r, c)));
            }
        }
        EXPECT_TRUE(interpolate(picture));
        double sum = 0;
        for (int32_t r = 4; r < height - 4; ++r) {
            for (int32_t c = 4; c < width - 4; ++c) {
                for (int k = 0; k < 3; ++k) {
                    const double difference = picture.image.Pixel(r, c)[k] - truth(r, c, k);
                    sum += difference * difference;
                }
            }
        }
        return sum;
    };
    // Both sums cover the same pixels, so their ratio is that of the mean squared errors. 4
    // decibels mean that averages leave about 2.5 times the squared error of Interpolate.
    const double decibels = 10 * std::log10(error(InterpolateBilinear) / error(Interpolate));
    RecordProperty("decibels", std::to_string(decibels));
    EXPECT_GT(decibels, 4);
}

// The beginnings of files of many makers. What they should say comes from another program.
TEST_F(RealRawFiles, TellTheirCamerasAndWhiteBalance) {
    struct Header {
        const char* name;
        const char* make;
        const char* model;
        RawLoader loader;
        int64_t dataOffset;
        double red, blue;  // 0: not stated
    };
    constexpr Header kHeaders[] = {
        {"300D.crw", "Canon", "Canon EOS DIGITAL REBEL", RawLoader::kCanonCrw, 26, 2.0913, 1.1203},
        {"350D.dng", "Canon", "Canon EOS 350D DIGITAL", RawLoader::kLosslessDng, 12494, 1.6880,
         1.9933},
        {"D70.nef", "NIKON CORPORATION", "NIKON D70", RawLoader::kNikonCompressed, 1376, 1.8038,
         1.8604},
        {"A2.mrw", "Konica Minolta Camera, Inc.", "DiMAGE A2", RawLoader::kPacked12, 2580, 1.7109,
         1.9883},
        {"S5Pro.raf", "FUJIFILM", "FinePix S5Pro", RawLoader::kFuji, 38408, 1.5651, 1.3411},
        {"LX3.rw2", "Panasonic", "DMC-LX3", RawLoader::kPanasonic, 12322, 2.1673, 1.6654},
        {"SD10.x3f", "SIGMA", "SIGMA SD10", RawLoader::kFoveon, 256, 0, 0},
    };
    std::minstd_rand random(9);
    for (const Header& header : kHeaders) {
        SCOPED_TRACE(header.name);
        const std::string path = File(std::string("headers-only/") + header.name);
        RawFileIdentity identity;
        ASSERT_EQ(IdentifyRawFile(path, &identity), RawFileKind::kCameraRaw);
        EXPECT_STREQ(identity.raw.make, header.make);
        EXPECT_STREQ(identity.raw.model, header.model);
        EXPECT_NEAR(identity.raw.redRatio, header.red, 1e-3);
        EXPECT_NEAR(identity.raw.blueRatio, header.blue, 1e-3);
        const std::optional<RawDescription> raw = DescribeRawFile(path);
        EXPECT_EQ(raw->loader, header.loader);
        EXPECT_EQ(raw->dataOffset, header.dataOffset);
        // Their pixels were cut out.
        EXPECT_FALSE(ConvertRawFileToPsd(path, m_folder.File("copy.psd")));
        EXPECT_FALSE(std::filesystem::exists(m_folder.File("copy.psd")));

        const std::vector<uint8_t> whole = *ReadWholeFile(path);
        // The seed is fixed, so a failure comes again in the next run. Every fourth copy is also
        // cut to a random length, possibly to nothing. What DescribeRawFile answers doesn't
        // matter, as long as it returns.
        for (int i = 0; i < 2000; ++i) {
            std::vector<uint8_t> bytes = whole;
            for (int k = 0; k < 5; ++k)
                bytes[(random() >> 4) % bytes.size()] = static_cast<uint8_t>(random() >> 8);
            if (i % 4 == 0) bytes.resize((random() >> 4) % bytes.size());
            MemoryStream damaged(std::move(bytes));
            DescribeRawFile(damaged);
        }
    }
}

// The whole head of a CR2 file, with samples of our own behind it.
TEST_F(RealRawFiles, TellHowTheSamplesOfACr2AreToBeRead) {
    constexpr int32_t kWidth = 3516, kHeight = 2328, kSlice = kWidth / 2;
    constexpr double kBalance[] = {2002, 1185, 2364};  // the file's own, for red, green and blue
    constexpr int kBlack = 256, kGrey = 1500;
    std::vector<uint16_t> stream;
    // The file holds the left half of all rows before the right half, so the samples are made in
    // this order and not row by row.
    for (int32_t left = 0; left < kWidth; left += kSlice) {
        for (int32_t r = 0; r < kHeight; ++r) {
            for (int32_t c = left; c < left + kSlice; ++c) {
                // Even rows and columns meet in red, odd ones in blue, and index 1 is green. Grey
                // divided by the balance gives 888, 1500 and 752 above black, which white balance
                // must make equal again.
                const double grey = kGrey * kBalance[1] / kBalance[r % 2 + c % 2];
                const int lit = kBlack + static_cast<int>(std::lround(grey));
                // Columns before 40 get bare black, like a covered edge of the sensor; the copy
                // has to state this level in its reserved bytes.
                stream.push_back(static_cast<uint16_t>(c < 40 ? kBlack : lit));
            }
        }
    }
    std::vector<uint8_t> file = *ReadWholeFile(File("headers-only/350D.cr2"));
    // Taken before anything is appended: the samples will begin where the head ends.
    const uint32_t samples = static_cast<uint32_t>(file.size());
    // They belong to the fourth directory.
    size_t directory = 4;
    // The header keeps the place of the first directory at byte 4. A directory is a count of two
    // bytes, entries of 12 bytes and the place of the next directory, so with 10 entries this link
    // lies 122 bytes on. The last round stops at the beginning of the fourth.
    for (int i = 0; i < 4; ++i) {
        directory = *ReadField<uint32_t>(file, directory);
        if (i < 3) directory += 2 + size_t{12} * *ReadField<uint16_t>(file, directory);
    }
    size_t entry = directory + 2;
    while (*ReadField<uint16_t>(file, entry) != 273) entry += 12;
    // Tag 273 holds the place of the samples; in an entry, the value follows 8 bytes of tag, type
    // and count.
    WriteField(std::span(file), entry + 8, samples);
    AppendBytes(file, test::EncodeLosslessJpeg(stream, kSlice, kHeight, 2, 12));
    const std::string path = m_folder.File("a.cr2");
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()),
               static_cast<std::streamsize>(file.size()));

    RawFileIdentity identity;
    ASSERT_EQ(IdentifyRawFile(path, &identity), RawFileKind::kCameraRaw);
    EXPECT_STREQ(identity.raw.model, "Canon EOS 350D DIGITAL");
    EXPECT_NEAR(identity.raw.redRatio, kBalance[0] / kBalance[1], 1e-3);
    EXPECT_NEAR(identity.raw.blueRatio, kBalance[2] / kBalance[1], 1e-3);
    ASSERT_TRUE(ConvertRawFileToPsd(path, m_folder.File("copy.psd")));
    const RawCopy copy = test::ReadRawCopy(m_folder.File("copy.psd"));
    EXPECT_EQ(copy.width, 3454);  // columns 52 to 3507, less one on each side
    EXPECT_EQ(copy.height, 2301);
    EXPECT_EQ(copy.reserved[4] << 8 | copy.reserved[5], kBlack);
    // Copy column 0 is sensor column 53, so 1705 and 1706 are 1758 and 1759, the first of the
    // right half, where a bad join would show. The outermost columns have to be as bright as the
    // middle.
    for (const int32_t column : {0, 1000, 1705, 1706, 3453}) {
        for (int k = 0; k < 3; ++k) {
            // Grey fills 1500 of the 3839 levels above black; times 1.25 this makes about 32008 of
            // 65536.
            EXPECT_NEAR(copy.At(1200, column, k), kGrey / (4095.0 - kBlack) * 1.25 * 65536, 150)
                << column << ", " << k;
        }
    }
}

}  // namespace
}  // namespace qm
