/*
 * Checks the way from an IT8 reference text to a scanner profile. Synthetic references, built in
 * memory, show which gaps and damaged values the reader accepts or refuses. Reference files and a
 * scan from the shared pictures then go through reading, measuring, fitting and profile writing,
 * where each step needs the result of the one before. Tests that need shared pictures are skipped
 * when those are absent.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "engine/calibration/calibration_model.h"
#include "engine/calibration/it8_reference.h"
#include "engine/calibration/it8_target.h"
#include "engine/color/lab_converter.h"
#include "engine/color/profile_writer.h"
#include "engine/formats/image_reader.h"
#include "platform/base/files.h"
#include "support/shared_pictures.h"
#include "support/temp_folder.h"

namespace qm::test {
namespace {

// Reads like the files of target makers.
std::string MakeReference(bool hasXyz = true) {
    std::string text = "IT8.7/2\r\nMATERIAL \"paper\"\r\nBEGIN_DATA_FORMAT\r\nSAMPLE_ID ";
    text += hasXyz ? "XYZ_X XYZ_Y XYZ_Z\r\n" : "";
    text += "LAB_L LAB_A LAB_B\r\nEND_DATA_FORMAT\r\nBEGIN_DATA\r\n";
    const auto add = [&](const std::string& id, double l, double a, double b) {
        const Vector3 xyz = LabConverter::LabToXyz({l, a, b});
        text += id;
        if (hasXyz) {
            // The factors are the D50 white point on a scale where Y of white is 100.
            for (const double value : {xyz[0] * 96.42, xyz[1] * 100, xyz[2] * 82.49})
                text += " " + std::to_string(value);
        }
        for (const double value : {l, a, b}) text += "\t" + std::to_string(value);
        text += "\r\n";
    };
    for (int row = 0; row < 12; ++row) {
        for (int column = 1; column <= 22; ++column) {
            // The row sets the hue in steps of 30 degrees, the column sets lightness and chroma.
            // B7, for example, has row 1 and column 7: L is 20 + 6 * 6.5 = 59, chroma is 10 + 1 *
            // 10 = 20, so a is about 17.32 and b is 10.
            const double angle = 2 * M_PI * row / 12;
            const double chroma = 10 + (column - 1) % 5 * 10;
            add(std::string(1, static_cast<char>('A' + row)) + std::to_string(column),
                20 + (column - 1) % 11 * 6.5, chroma * std::cos(angle), chroma * std::sin(angle));
        }
    }
    for (int grey = 0; grey < 24; ++grey) add("GS" + std::to_string(grey), 95 - grey * 3.7, 0, 0);
    return text + "END_DATA\r\n";
}

TEST(It8Reference, IsReadWholeOrRefused) {
    const std::string text = MakeReference();
    const auto data = ReadCgatsReference(text, false);
    ASSERT_TRUE(data);
    EXPECT_TRUE(data->hasXyz && data->hasLab && !data->isKodachrome);
    EXPECT_NEAR(data->patches[0][0].lab[0], 20, 1e-6);
    // GS23 is the darkest grey, 95 - 85.1 = 9.9. std::to_string writes six decimals, which the
    // tolerance allows for.
    EXPECT_NEAR(data->grey[23].lab[0], 95 - 23 * 3.7, 1e-6);

    // Removes the whole line of one patch. The line break before the id and the space after it
    // keep A1 from matching A19. The id must occur in the text: a failed find plus 1 wraps to 0,
    // and the first line would go instead.
    const auto without = [&](const std::string& id) {
        std::string cut = text;
        const size_t start = cut.find("\n" + id + " ") + 1;
        return cut.erase(start, cut.find('\n', start) + 1 - start);
    };
    // With false as second argument H20 may be missing, but I20, A19 and GS22 may not; with true
    // the lack of A19 is accepted too.
    EXPECT_TRUE(ReadCgatsReference(without("H20"), false));
    EXPECT_FALSE(ReadCgatsReference(without("I20"), false));
    EXPECT_FALSE(ReadCgatsReference(without("A19"), false));
    EXPECT_FALSE(ReadCgatsReference(without("GS22"), false));
    EXPECT_TRUE(ReadCgatsReference(without("A19"), true));
    // A line that was cut, and what is no number, are no patch.
    for (const char* bad : {"nan", "inf", "x", ""}) {
        std::string damaged = text;
        const size_t start = damaged.find("\nA1 ") + 4;
        damaged.replace(start, damaged.find(' ', start) - start, bad);
        EXPECT_FALSE(ReadCgatsReference(damaged, false)) << bad;
    }
    EXPECT_FALSE(ReadCgatsReference("", true));
    // Five digits are filled up to six with a leading zero, and a name with slashes yields no file
    // name at all.
    EXPECT_EQ(GetReferenceFileName("R90104"), "R090104.txt");
    EXPECT_EQ(GetReferenceFileName("R/5/04"), "");
}

TEST(It8Reference, RealFilesAreRead) {
    const auto folder = SharedPictures("targets");
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << "the reference files aren't there";
    for (const char* name : {"e3199608.txt", "R090104.it8", "E130401.it8", "E020429.it8"})
        EXPECT_TRUE(ReadIt8ReferenceFile(folder / name, false)) << name;
}

// A profile of the real scan is judged by another program.
TEST(It8Calibration, ExplainsARealScan) {
    const auto folder = SharedPictures("targets");
    if (!std::filesystem::exists(folder / "q60_scan.tif")) GTEST_SKIP() << "the scan isn't there";
    const auto reader = OpenImageFile(folder / "q60_scan.tif");
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    reader->StartRows(0);
    const RECT bounds{0, 0, info.info.width, info.info.height};
    RegionBuffer16 picture(bounds, 3);
    // The physical rectangle equals the pixel bounds, so the corners of the quad below can be
    // given in pixels of the scan.
    picture.SetPhysicalRect({0, 0, double(bounds.right), double(bounds.bottom)});
    std::vector<uint8_t> row(bounds.right);
    for (int32_t y = 0; y < bounds.bottom; ++y) {
        for (int plane = 0; plane < 3; ++plane) {
            int32_t delivered = 0;
            // The reader counts rows from 1, the picture from 0.
            reader->ReadRowChannel(y + 1, 0, plane, row, delivered);
            // Multiplying by 257 spreads 8 bits over the full 16: 0 stays 0 and 255 becomes 65535.
            for (int32_t x = 0; x < bounds.right; ++x)
                picture.Samples().At(x, y, plane) = static_cast<uint16_t>(row[size_t(x)] * 257);
        }
    }
    const auto reference = ReadIt8ReferenceFile(folder / "e3199608.txt", false);
    ASSERT_TRUE(reference);
    TargetMeasurement measurement;
    // The corners run from top left clockwise, and the target lies slightly askew in the scan.
    DoubleQuad quad{{{52.5, 26}, {553, 21.5}, {555.5, 355}, {55, 361}}};
    ASSERT_TRUE(MeasureIt8Target(picture, quad, {}, *reference, measurement));
    EXPECT_TRUE(IsPlausibleTarget(measurement, false));
    const auto model = FitScannerModel(measurement, 2.2, false);
    ASSERT_TRUE(model);
    EXPECT_LT(model->deltaE, 1.8);

    const TempFolder out;
    // The profile gets the same gamma of 2.2 that the model was fitted with, as grid and curves
    // come from that fit.
    ASSERT_TRUE(WriteCalibrationProfile({.grid = model->grid,
                                         .gridNodes = DeviceModel::kGridNodes,
                                         .gamma = 2.2,
                                         .curves = model->curves,
                                         .transparentOriginal = true},
                                        out.File("scan.icc")));
    // Without profcheck on the path only this comparison is left out; the rest of the test still
    // runs.
    if (std::system("command -v profcheck >/dev/null") == 0) {
        const std::string command = "profcheck '" + (folder / "q60_scan.ti3").string() + "' '" +
                                    out.File("scan.icc") + "' >'" + out.File("judged") + "' 2>&1";
        ASSERT_EQ(std::system(command.c_str()), 0);
        const auto text = ReadWholeFile(out.File("judged")).value();
        const std::string judged(text.begin(), text.end());
        const size_t largest = judged.find("max. = ");
        // Both labels are 7 characters long, hence the + 7 below, and atof stops at the first
        // character after the number.
        const size_t mean = judged.find("avg. = ");
        ASSERT_NE(mean, std::string::npos) << judged;
        EXPECT_LT(std::atof(judged.c_str() + largest + 7), 9) << judged;
        EXPECT_LT(std::atof(judged.c_str() + mean + 7), 1.5) << judged;
        EXPECT_NEAR(std::atof(judged.c_str() + mean + 7), model->deltaE, 0.3);
    }

    // A grid that is one patch off is none.
    for (DoublePoint& corner : quad) corner.x += 21;
    TargetMeasurement shifted;
    const bool isThere = MeasureIt8Target(picture, quad, {}, *reference, shifted);
    // Any of the three stages may turn the shifted grid down. Their order matters, as the later
    // ones only get a measurement that was made.
    EXPECT_FALSE(isThere && IsPlausibleTarget(shifted, false) &&
                 FitScannerModel(shifted, 2.2, false));
}

}  // namespace
}  // namespace qm::test
