/*
 * Draws calibration targets as a made-up device would record them, lets the dialog make a profile
 * from them and measures how far the colours then are from the reference. Photograph turns
 * reference colours into levels, Draw lays them on a sheet, and the two Judge functions give a
 * mean colour distance, one from the profile and one from the delivered picture. The dialog call
 * blocks until the dialog closes, so handlers have to be set before it. Settings, frame and image
 * are global and are set after the preview window is made. Other tests check what is refused and
 * that nothing is left changed.
 */
#include "windows/calibration/calibration_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

#include "dialogs/it8_calibration.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/calibration/it8_reference.h"
#include "engine/calibration/it8_target.h"
#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/session/frame_output.h"
#include "support/shared_pictures.h"
#include "support/web_services.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
using namespace dialogs::it8_calibration;
namespace {

constexpr double kDegree = M_PI / 180;

// A device that mixes the colours and has unequal channels. `xyz` has 100 for white.
Vector3 Photograph(const Vector3& xyz, double gamma, double exposure = 1) {
    // Divides by the D50 white, so white is 1 in each part. The factors of each channel add up to
    // 1 before its gain, so a grey keeps the ratio 0.95 : 0.85 : 0.9, and white at exposure 1
    // gives just these.
    const double x = xyz[0] / 96.42, y = xyz[1] / 100, z = xyz[2] / 82.49;
    const Vector3 light{0.95 * (0.9 * x + 0.25 * y - 0.15 * z),
                        0.85 * (-0.35 * x + 1.25 * y + 0.1 * z), 0.9 * (0.05 * y + 0.95 * z)};
    Vector3 levels;
    // Strong colours can mix to less than 0 and a high exposure to more than 1; without the clamp,
    // pow would get a negative base and return no number.
    for (size_t i = 0; i < 3; ++i)
        levels[i] = std::pow(std::clamp(exposure * light[i], 0.0, 1.0), 1 / gamma);
    return levels;
}

// Lies askew on white; `colorAt` gets places in parts of the target.
struct Sheet {
    // Size in pixels, and the turn about the middle of the picture.
    double width, height, degrees;
    bool isMirrored = false;
};
template <class ColorAt>
test::TestPicture Draw(int32_t width, int32_t height, int bits, const Sheet& sheet,
                       const ColorAt& colorAt) {
    // The fixed seed gives the same noise on each run. Its deviation of 0.002 is about half a
    // level at 8 bits and 131 levels at 16.
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 0.002);
    test::TestPicture picture(width, height, 3, bits);
    const double angle = sheet.degrees * kDegree;
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            // Goes from the pixel back to the sheet: its centre, relative to the middle of the
            // picture, is turned back and divided by the sheet's size. Places on the sheet get 0
            // to 1, those around it less or more, and colorAt must deal with both. Without a turn,
            // x = 0 of 1240 pixels on a sheet of 960 gives -619.5 / 960 + 0.5 = -0.145.
            const double dx = x + 0.5 - width / 2.0, dy = y + 0.5 - height / 2.0;
            const double u = (std::cos(angle) * dx + std::sin(angle) * dy) / sheet.width + 0.5;
            const double v = (std::cos(angle) * dy - std::sin(angle) * dx) / sheet.height + 0.5;
            const Vector3 color = colorAt(sheet.isMirrored ? 1 - u : u, v);
            // Clamped before scaling, as noise on black or white would otherwise leave the range
            // of the sample; 0.5 rounds, so 1.0 becomes 255 or 65535.
            for (int i = 0; i < 3; ++i)
                picture.At(x, y, i) = static_cast<uint16_t>(
                    std::clamp(color[size_t(i)] + noise(random), 0.0, 1.0) * ((1 << bits) - 1) +
                    0.5);
        }
    }
    return picture;
}

// "R90104" below the target.
bool IsBar(double u) {
    constexpr double kLeft = 0.58, kRight = 0.92;
    // Built once, as many pixels ask. The five bits of a value, highest first, are five bars, 3
    // columns wide for a set bit and 1 for a clear one, each followed by an empty column: 6 is
    // 00110, so its third and fourth bars are wide. Two bits are set in each value, which makes 14
    // columns for a value and 84 for the strip.
    static const std::vector<bool> strip = [] {
        std::vector<bool> columns;
        for (const int value : {6, 10, 6, 17, 6, 5}) {
            for (int bar = 4; bar >= 0; --bar) {
                columns.insert(columns.end(), value >> bar & 1 ? 3 : 1, true);
                columns.push_back(false);
            }
        }
        return columns;
    }();
    // The limits keep the index within the 84 columns. On a sheet of 960 pixels a column is 0.34 *
    // 960 / 84, nearly 3.9 pixels wide.
    const double place = (u - kLeft) / (kRight - kLeft);
    return place >= 0 && place < 1 && strip[static_cast<size_t>(place * double(strip.size()))];
}

// The lid is tested first, then the strip, then the cells. The sheet has 24 by 16 cells: colours
// in columns 1 to 22 of rows 1 to 12, greys all along rows 14 and 15, and a neutral grey for the
// rest. The strip lies below the cells, where v is above 1.
test::TestPicture DrawScannerTarget(const It8ReferenceData& reference, int bits, bool isMirrored) {
    constexpr double kGamma = 2.2;
    return Draw(1240, 960, bits, {960, 640, 3, isMirrored}, [&](double u, double v) -> Vector3 {
        if (u < -0.04 || u > 1.04 || v < -0.06 || v > 1.12) return {1, 1, 1};  // the lid
        if (u > 0.54 && u < 0.96 && v > 1.015 && v < 1.075)
            return IsBar(u) ? Vector3{0.1, 0.1, 0.1} : Vector3{0.9, 0.9, 0.9};
        // Needs floor, as a plain cast would turn -0.48 into column 0 and draw the greys beyond
        // the left edge of the grid.
        const int column = static_cast<int>(std::floor(u * 24));
        const int row = static_cast<int>(std::floor(v * 16));
        const It8PatchRecord* patch = nullptr;
        if (column >= 1 && column <= 22 && row >= 1 && row <= 12)
            patch = &reference.patches[size_t(row) - 1][size_t(column) - 1];
        if (column >= 0 && column <= 23 && (row == 14 || row == 15))
            patch = &reference.grey[size_t(column)];
        return Photograph(patch ? patch->xyz : Vector3{29, 30, 24.7}, kGamma);
    });
}

// Mean distance of the colours that the profile gives to what the device made of `patches`.
double JudgeProfile(const std::string& path, const std::vector<It8PatchRecord>& patches,
                    double gamma, double exposure = 1) {
    const auto toLab =
        CreateIcmTransform(ColorProfile(path), GetLabProfile(), kRelativeColorimetric);
    // Far above the limits in the tests, so a profile that can't be used fails there.
    if (!toLab) return 1000;
    double sum = 0;
    for (const It8PatchRecord& patch : patches) {
        const Vector3 levels = Photograph(patch.xyz, gamma, exposure);
        uint16_t rgb[3];
        uint16_t lab[3];
        for (size_t i = 0; i < 3; ++i) rgb[i] = static_cast<uint16_t>(levels[i] * 65535 + 0.5);
        toLab->TranslateIcmBits<uint16_t, uint16_t>(InterleavedRows<const uint16_t>(rgb, 1, 1, 3),
                                                    InterleavedRows(lab, 1, 1, 3));
        const Vector3 wanted = LabConverter::XyzToLab(
            {patch.xyz[0] / 96.42, patch.xyz[1] / 100, patch.xyz[2] / 82.49});
        // 16-bit Lab holds L = 100 as 65280, hence 652.8 per unit, and a and b with 256 per unit
        // from an offset of 128, so 32768 stands for 0. The result is the plain distance in Lab.
        sum += std::hypot(wanted[0] - lab[0] / 652.8, wanted[1] - lab[1] / 256.0 + 128,
                          wanted[2] - lab[2] / 256.0 + 128);
    }
    return sum / double(patches.size());
}

TEST(CalibrationDialog, NeedsNoClickButTheNameOfTheProfile) {
    const auto file = test::SharedPictures("targets") / "R090104.it8";
    if (!std::filesystem::exists(file)) GTEST_SKIP() << "the reference file isn't there";
    const auto reference = ReadIt8ReferenceFile(file, false);
    ASSERT_TRUE(reference);
    std::vector<It8PatchRecord> patches(reference->grey.begin(), reference->grey.end());
    for (const auto& row : reference->patches)
        patches.insert(patches.end(), row.begin(), row.end());
    struct Case {
        int bits;
        bool isMirrored;
    };
    for (const Case& c : {Case{8, false}, Case{8, true}, Case{16, false}}) {
        SCOPED_TRACE(std::to_string(c.bits) + (c.isMirrored ? " bits, mirrored" : " bits"));
        const test::PreviewWindow preview(DrawScannerTarget(*reference, c.bits, c.isMirrored), 150);
        const test::TempFolder folder;
        // The person has put it there, or it comes from the web.
        test::WebServices web;
        if (c.isMirrored) {
            std::filesystem::copy_file(file, GetReferenceFolder() + "R090104.txt");
        } else {
            web.SetReferenceFile(file);
        }
        WritableGeneralSettings().autoIT8Calib = 1;
        WritableGeneralSettings().generalGamma48Bit = 2.2;
        StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
        // The second is measured while the first one is in use.
        for (const char* name : {"first.icc", "second.icc"}) {
            SCOPED_TRACE(name);
            const std::string profile = folder.File(name);
            test::AnswerFile({profile});
            test::WhenModal([&](HWND dialog) {
                // Queued before the timer fires, since that one call goes through the whole
                // measurement to the closing message. If no profile has come out, the dialog has
                // to be cancelled, or RunIt8CalibrationDialog would not return.
                test::AnswerAlert(IDOK);
                test::FireTimer(dialog, kStepTimer);
                if (std::filesystem::exists(profile)) return;
                ADD_FAILURE() << GetItemText(dialog, kStatus);
                test::ClickItem(dialog, IDCANCEL);
            });
            EXPECT_TRUE(RunIt8CalibrationDialog(preview.Window()));
            // Only the first profile of a case without the file in the folder may ask the web, and
            // only once; the second has to find the reference already there.
            EXPECT_LE(web.Requests().size(), name[0] == 'f' && !c.isMirrored ? 1u : 0u);
            EXPECT_FALSE(IsPreviewZoomed());
            EXPECT_EQ(LoadText(gGeneralSettings.cmsProfileScanR), profile);
            const double judged = JudgeProfile(profile, patches, 2.2);
            EXPECT_LT(judged, 1);
            // The message ends with the dialog's own mean distance in three characters, such as
            // 0.4. The length is checked first, as size() - 3 would wrap around on a shorter text.
            const std::string message = test::LastAlert();
            ASSERT_GE(message.size(), 3u);
            EXPECT_NEAR(std::atof(message.substr(message.size() - 3).c_str()), judged, 0.3)
                << message;
        }
    }
}

// Colours that every working space has. The last row of camera targets holds greys, their edges one
// grey, and the middle a white patch; those for scanners have two rows of greys below the colours.
std::string MakeReference(bool isCameraTarget) {
    // Which changes nothing for originals that are no film.
    std::string text = "MATERIAL \"KODACHROME\"\n";
    text += "BEGIN_DATA_FORMAT\nSAMPLE_ID XYZ_X XYZ_Y XYZ_Z\nEND_DATA_FORMAT\nBEGIN_DATA\n";
    // Writes one line of the table: the name, then XYZ with 100 for white. L = 50 without colour
    // gives Y = 18.4.
    const auto add = [&](const std::string& name, const Vector3& lab) {
        const Vector3 xyz = LabConverter::LabToXyz(lab);
        text += name;
        for (const double value : {xyz[0] * 96.42, xyz[1] * 100, xyz[2] * 82.49})
            text += " " + std::to_string(value);
        text += "\n";
    };
    const TargetLayout layout{isCameraTarget};
    for (int row = 0; row < layout.Rows(); ++row) {
        for (int column = 0; column < layout.Columns(); ++column) {
            const bool isGrey = isCameraTarget && row == 9;
            const bool isEdge = isCameraTarget && (row == 0 || column == 0 || column == 13);
            const bool isWhite = isCameraTarget && row == 5 && column == 5;
            const double angle = 2 * M_PI * column / layout.Columns();
            const double chroma = isGrey || isEdge || isWhite ? 0 : 5 + row % 4 * 8;
            // Greys are chosen first, as the ends of row 9 count as edges too. They go from 99
            // down to 19 in steps of 8, and the clamp gives the first three columns 99 and the
            // last two 19. Coloured patches run through 30 to 80 in steps of 5.
            const double light = isGrey    ? 19 + std::clamp(12 - column, 0, 10) * 8
                                 : isEdge  ? 75
                                 : isWhite ? 95
                                           : 30 + (row * layout.Columns() + column) % 11 * 5;
            add(static_cast<char>('A' + row) + std::to_string(column + 1),
                {light, chroma * std::cos(angle), chroma * std::sin(angle)});
        }
    }
    // From 95 down to 95 - 23 * 3.7 = 9.9. For camera targets the condition ends the loop at once.
    for (int grey = 0; grey < 24 && !isCameraTarget; ++grey)
        add("GS" + std::to_string(grey), {95 - grey * 3.7, 0, 0});
    return text + "END_DATA\n";
}

// Without the margin 840 by 600 pixels are left, so the 14 by 10 patches of a camera target are
// squares of 60 pixels.
constexpr int kTargetWidth = 855, kTargetHeight = 615;
constexpr int kTargetMargin = 15;  // of both sides; the grid lies there at first

// The reference fills the grid.
test::TestPicture DrawTarget(const It8ReferenceData& reference, const TargetLayout& layout,
                             int bits, double gamma, bool isMirrored, double exposure = 1,
                             double falloff = 0) {
    // Scanner targets have a column more on both sides of the colours and a row above them, so
    // their patches start at cell 1 and not at 0.
    const double edge = layout.isCameraTarget ? 0 : 1;
    const double columns = layout.Columns() + 2 * edge;
    const double rows = layout.isCameraTarget ? layout.Rows() : 16;
    return Draw(kTargetWidth, kTargetHeight, bits,
                {kTargetWidth - kTargetMargin, kTargetHeight - kTargetMargin, 0, isMirrored},
                [=, &reference](double u, double v) {
                    // 0.999 keeps the right and lower margins in the last cell: 0.999 * 24 is
                    // 23.98, cell 23. The other margins fall into cell 0, so they too show the
                    // colour next to them.
                    const int column = int(std::clamp(u, 0.0, 0.999) * columns);
                    const int row = int(std::clamp(v, 0.0, 0.999) * rows);
                    if (!layout.isCameraTarget && row >= 14)
                        return Photograph(reference.grey[size_t(column)].xyz, gamma);
                    const size_t y = size_t(std::clamp<int>(row - int(edge), 0, layout.Rows() - 1));
                    const size_t x =
                        size_t(std::clamp<int>(column - int(edge), 0, layout.Columns() - 1));
                    // Gives 1 in the middle, 1 - falloff / 2 halfway along each side and 1 -
                    // falloff in the corners, so 0.12 leaves 0.88 there.
                    const double light =
                        1 - falloff * (std::pow(2 * u - 1, 2) + std::pow(2 * v - 1, 2)) / 2;
                    return Photograph(reference.patches[y][x].xyz, gamma, exposure * light);
                });
}

// Mean distance of the delivered colours from those of the reference.
double JudgeDeliveredPatches(const It8ReferenceData& reference, const TargetLayout& layout,
                             bool isMirrored) {
    FrameOutput output(CurrentFrame());
    if (const std::string problem = output.Start(); !problem.empty()) {
        ADD_FAILURE() << problem;
        return 1000;
    }
    const auto toLab = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb), GetLabProfile(),
                                          kRelativeColorimetric);
    EXPECT_EQ(output.Image().Format().width, kTargetWidth);
    std::vector<Vector3> picture;
    // Reads one row at a time, until none is left or Read reports a problem. Both end the loop in
    // the same way, so a picture cut short shows only in the count of pixels below.
    for (RowBlock rows; output.Image().Read(1, rows).empty() && rows.Count() > 0;) {
        std::vector<uint16_t> line(size_t{3} * kTargetWidth);
        const Rows<uint16_t> samples = PlanarRows(line.data(), kTargetWidth, 1, 3);
        for (int plane = 0; plane < 3; ++plane) {
            for (int32_t x = 0; x < kTargetWidth; ++x) {
                // 257 spreads 8 bits over the whole 16-bit range: 255 * 257 = 65535.
                samples.At(x, 0, plane) =
                    rows.SampleBytes() == 2
                        ? rows.As<uint16_t>().At(x, 0, plane)
                        : static_cast<uint16_t>(rows.As<uint8_t>().At(x, 0, plane) * 257);
            }
        }
        toLab->TranslateIcmBits<uint16_t, uint16_t>(samples, samples);
        for (int32_t x = 0; x < kTargetWidth; ++x) {
            picture.push_back({samples.At(x, 0, 0) / 652.8, samples.At(x, 0, 1) / 256.0 - 128,
                               samples.At(x, 0, 2) / 256.0 - 128});
        }
    }
    if (picture.size() != size_t{kTargetWidth} * kTargetHeight) return 1000;
    double sum = 0;
    for (int row = 0; row < layout.Rows(); ++row) {
        for (int column = 0; column < layout.Columns(); ++column) {
            // Counts cells from 1 and comes in parts of the grid. The drawn grid starts half a
            // margin in, so 0.5 of the width is 840 * 0.5 + 7.5, pixel 427.
            const DoubleRect place = layout.GetColourPatchCell(row + 1, column + 1);
            const auto pixel = [](double part, int size) {
                return int((size - kTargetMargin) * part + kTargetMargin / 2.0);
            };
            Vector3 mean{};
            int count = 0;
            for (int y = pixel(place.y, kTargetHeight);
                 y < pixel(place.y + place.height, kTargetHeight); ++y) {
                for (int x = pixel(place.x, kTargetWidth);
                     x < pixel(place.x + place.width, kTargetWidth); ++x, ++count) {
                    // The delivered rows stay mirrored like the file, so the pixel is taken from
                    // the other side. This column hides the patch's only inside the loop.
                    const int column = isMirrored ? kTargetWidth - 1 - x : x;
                    for (size_t i = 0; i < 3; ++i)
                        mean[i] += picture[size_t(y) * kTargetWidth + size_t(column)][i];
                }
            }
            const auto& xyz = reference.patches[size_t(row)][size_t(column)].xyz;
            const Vector3 wanted =
                LabConverter::XyzToLab({xyz[0] / 96.42, xyz[1] / 100, xyz[2] / 82.49});
            sum += std::hypot(wanted[0] - mean[0] / count, wanted[1] - mean[1] / count,
                              wanted[2] - mean[2] / count);
        }
    }
    return sum / (layout.Rows() * layout.Columns());
}

TEST(CalibrationDialog, MakesDeliveredPicturesRight) {
    struct Case {
        bool isCameraTarget;
        int bits;
        double gamma;             // of the levels in the file
        bool isMirrored = false;  // in the file; the person has the preview mirrored too
    };
    for (const auto& [isCameraTarget, bits, gamma, isMirrored] :
         {Case{false, 8, 1}, Case{false, 8, 1.8}, Case{false, 8, 2.2}, Case{false, 16, 1},
          Case{false, 16, 1.8}, Case{false, 16, 2.2}, Case{true, 16, 1, true}, Case{true, 16, 1.8},
          Case{true, 16, 2.2}}) {
        SCOPED_TRACE((isCameraTarget ? "camera, " : "scanner, ") + std::to_string(bits) +
                     " bits, gamma " + std::to_string(gamma));
        const test::TempFolder folder;
        const std::string text = MakeReference(isCameraTarget);
        std::ofstream(folder.File("reference.txt")) << text;
        // Read back from the text, so the picture is drawn from the same rounded numbers that the
        // dialog gets from the file.
        const auto reference = ReadCgatsReference(text, isCameraTarget);
        ASSERT_TRUE(reference);
        const TargetLayout layout{isCameraTarget};
        const test::PreviewWindow preview(DrawTarget(*reference, layout, bits, gamma, isMirrored),
                                          150);
        // Turns the target the right way round in the preview, while the file stays mirrored.
        WritableFrameSource().preview.orientation.mirrorX = isMirrored;
        const std::string profile = folder.File("new.icc");
        WritableGeneralSettings().autoIT8Calib = 0;
        WritableGeneralSettings().generalGamma48Bit = gamma;
        SaveFileAtomically(folder.File("working.icc"),
                           GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
        StoreText(WritableGeneralSettings().cmsProfileInternal, folder.File("working.icc"));
        CurrentFrame().bitsPerChannel = static_cast<uint8_t>(bits);
        test::WhenModal([&](HWND dialog) {
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
            if (isCameraTarget) test::ClickItem(dialog, kIsCamera);
            // The person stops at first, and then goes on.
            test::AnswerFile({});
            test::ClickItem(dialog, kStart);
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, kStart)));
            // Queued in the order of the questions: first the reference, then the place for the
            // profile.
            test::AnswerFile({folder.File("reference.txt")});
            test::AnswerFile({profile});
            test::AnswerAlert(IDOK);
            test::ClickItem(dialog, kStart);
            if (std::filesystem::exists(profile)) return;
            ADD_FAILURE() << GetItemText(dialog, kStatus) << test::LastAlert();
            test::ClickItem(dialog, IDCANCEL);
        });
        EXPECT_TRUE(RunIt8CalibrationDialog(preview.Window()));
        EXPECT_LT(JudgeDeliveredPatches(*reference, layout, isMirrored), 1.5);
    }
}

// Later pictures are exposed as they should be, whatever the target's was.
TEST(CalibrationDialog, LightOfARawTargetDoesntCount) {
    constexpr double kRightExposure = 1 / 0.85;  // greens are then as light as the reference
    const std::string text = MakeReference(true);
    const auto reference = ReadCgatsReference(text, true);
    ASSERT_TRUE(reference);
    std::vector<It8PatchRecord> patches;
    // Leaves out the greys of row 9. The lightest, L = 99, would clip at the right exposure: 0.974
    // * 0.95 / 0.85 is 1.09 in red.
    for (size_t row = 0; row < 9; ++row) {
        for (size_t column = 0; column < 14; ++column)
            patches.push_back(reference->patches[row][column]);
    }
    // Both runs have to give a profile for the same exposure. The target is drawn with linear
    // levels and light that falls off to 0.88 in the corners, while JudgeProfile uses gamma 2.2
    // and even light.
    for (const double exposure : {1.0, 0.5}) {
        SCOPED_TRACE(exposure);
        const test::TempFolder folder;
        std::ofstream(folder.File("reference.txt")) << text;
        const test::PreviewWindow preview(
            DrawTarget(*reference, {true}, 16, 1, false, exposure, 0.12), 150);
        WritableCurrentImage().isCameraRaw = true;
        WritableGeneralSettings().autoIT8Calib = 0;
        StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
        const std::string profile = folder.File("new.icc");
        test::WhenModal([&](HWND dialog) {
            test::ClickItem(dialog, kIsCamera);
            test::AnswerFile({folder.File("reference.txt")});
            test::AnswerFile({profile});
            test::AnswerAlert(IDOK);
            test::ClickItem(dialog, kStart);
            if (std::filesystem::exists(profile)) return;
            ADD_FAILURE() << GetItemText(dialog, kStatus) << test::LastAlert();
            test::ClickItem(dialog, IDCANCEL);
        });
        EXPECT_TRUE(RunIt8CalibrationDialog(preview.Window()));
        EXPECT_LT(JudgeProfile(profile, patches, 2.2, kRightExposure), 1.5);
    }
}

TEST(CalibrationDialog, RefusesAGridThatLiesOnePatchBesideACameraTarget) {
    const test::TempFolder folder;
    const std::string text = MakeReference(true);
    std::ofstream(folder.File("reference.txt")) << text;
    auto drawn = ReadCgatsReference(text, true);
    ASSERT_TRUE(drawn);
    // Moves each colour one column to the left and the first one to the end, while the file keeps
    // the true order, so the grid finds a neighbour's colour in each cell. The rows have room for
    // the wider scanner targets, hence the end at 14.
    for (auto& row : drawn->patches) std::rotate(row.begin(), row.begin() + 1, row.begin() + 14);
    const test::PreviewWindow preview(DrawTarget(*drawn, {true}, 16, 2.2, false), 150);
    WritableGeneralSettings().autoIT8Calib = 0;
    WritableGeneralSettings().generalGamma48Bit = 2.2;
    StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
    test::WhenModal([&](HWND dialog) {
        test::ClickItem(dialog, kIsCamera);
        test::AnswerFile({folder.File("reference.txt")});
        test::ClickItem(dialog, kStart);
        EXPECT_EQ(GetItemText(dialog, kStatus), LoadString(1707));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunIt8CalibrationDialog(preview.Window()));
}

// The settings would keep its beginning only, and nothing would find the profile again.
TEST(CalibrationDialog, RefusesAPathThatIsTooLong) {
    const test::TempFolder folder;
    const std::string text = MakeReference(true);
    std::ofstream(folder.File("reference.txt")) << text;
    const auto reference = ReadCgatsReference(text, true);
    ASSERT_TRUE(reference);
    const test::PreviewWindow preview(DrawTarget(*reference, {true}, 16, 2.2, false), 150);
    WritableGeneralSettings().autoIT8Calib = 0;
    WritableGeneralSettings().generalGamma48Bit = 2.2;
    StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
    // The name alone has 244 characters, which NTFS still takes as a file name, and the path of
    // the folder comes on top.
    const std::string profile = folder.File(std::string(240, 'p') + ".icc");
    test::WhenModal([&](HWND dialog) {
        test::ClickItem(dialog, kIsCamera);
        test::AnswerFile({folder.File("reference.txt")});
        test::AnswerFile({profile});
        test::ClickItem(dialog, kStart);
        EXPECT_EQ(GetItemText(dialog, kStatus), LoadString(60330));
        if (IsWindow(dialog)) test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunIt8CalibrationDialog(preview.Window()));
    EXPECT_FALSE(std::filesystem::exists(profile));
}

TEST(CalibrationDialog, RefusesPicturesThatNeedNoInputProfile) {
    const test::PreviewWindow preview(test::TestPicture(60, 40, 3, 8), 100);
    StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
    WritableCurrentImage().isRawCameraKnown = true;
    // Only a message is answered and no handler is set, as the dialog itself must not open.
    test::AnswerAlert(IDOK);
    EXPECT_FALSE(RunIt8CalibrationDialog(preview.Window()));
    EXPECT_NE(test::LastAlert().find(LoadString(61413)), std::string::npos);
}

TEST(CalibrationDialog, LeavesEverythingAsItWasWhenThereIsNoTarget) {
    // A turned sheet of smooth colours, with edges to be found but no patches that fit the
    // reference.
    const test::PreviewWindow preview(
        Draw(600, 400, 8, {300, 200, 3},
             [](double u, double v) -> Vector3 {
                 if (u < 0 || u > 1 || v < 0 || v > 1) return {1, 1, 1};
                 return {0.3 + 0.3 * std::sin(20 * u), 0.4 + 0.3 * std::cos(15 * v), 0.5 * u};
             }),
        100);
    const auto file = test::SharedPictures("targets") / "R090104.it8";
    if (!std::filesystem::exists(file)) GTEST_SKIP() << "the reference file isn't there";
    // Zoomed in before the state is stored, so that a view, frame or setting that isn't put back
    // shows up below.
    ZoomPreviewTo({1, 1, 2, 1}, ZoomMargin::kNone);
    WritableGeneralSettings().autoIT8Calib = 1;
    StoreText(WritableGeneralSettings().cmsProfileInternal, "sRGB");
    const PreviewGeometry view = GetPreviewGeometry();
    const GeneralSettings settings = gGeneralSettings;
    const FrameSettings frame = CurrentFrame();
    test::WhenModal([&](HWND dialog) {
        // One answer for the try that the timer starts, and another for the click on kStart.
        test::AnswerFile({file});
        test::FireTimer(dialog, kStepTimer);
        test::AnswerFile({file});
        test::ClickItem(dialog, kStart);
        EXPECT_EQ(GetItemText(dialog, kStatus), LoadString(1707));
        test::ClickItem(dialog, kPicture);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunIt8CalibrationDialog(preview.Window()));
    EXPECT_EQ(GetPreviewGeometry(), view);
    EXPECT_EQ(CurrentFrame(), frame);
    EXPECT_EQ(std::memcmp(&gGeneralSettings, &settings, sizeof settings), 0);
}

}  // namespace
}  // namespace qm
