/*
 * Checks the removal of dust from scans by making whole images and measuring how near they come to
 * a picture without dust. Make writes a scan with dark specks, keeps the clean samples and fills a
 * job for it; a test then changes the job, and Produce runs it through FinalImage. Make starts the
 * job afresh, so changes have to come after it. Gain compares the result with the clean samples on
 * the specks alone, while other tests compare two runs with each other. Problems are left in
 * m_problem for the messages.
 */
#include "engine/pipeline/dust_pass.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <random>

#include "engine/base/threads/parallel.h"
#include "engine/frames/image_job.h"
#include "engine/image/spooled_rows.h"
#include "engine/pipeline/final_image.h"
#include "platform/base/region.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::TestPicture;

constexpr int32_t kWidth = 640;
constexpr int32_t kHeight = 480;
constexpr int kInfraredLevel = 220;  // with the gamma of 2.2 that it gets

// A picture with soft shapes, dark specks and an infrared channel that lies 3 rows lower.
class ScanTest : public testing::Test {
 protected:
    void Make(int channels, int bits, bool hasInfrared = true, bool isBigEndian = false,
              int speckCount = 90) {
        TestPicture picture(kWidth, kHeight, channels, bits);
        picture.isBigEndian = isBigEndian;
        const int scale = bits == 16 ? 257 : 1;
        // The seed is fixed, so calls with the same number of specks put them in the same places.
        std::mt19937 random(11);
        m_specks.assign(kWidth * kHeight, false);
        for (int i = 0; i < speckCount; ++i) {
            // Specks are 3 by 3 pixels and keep off the borders: the last row they reach is 473,
            // and 476 in the infrared channel, which is still inside.
            const auto x = static_cast<int32_t>(8 + random() % (kWidth - 16));
            const auto y = static_cast<int32_t>(8 + random() % (kHeight - 16));
            for (int32_t row = y; row < y + 3; ++row) {
                for (int32_t column = x; column < x + 3; ++column) {
                    m_specks[Index(column, row)] = true;
                }
            }
        }
        m_clean.clear();
        for (int32_t y = 0; y < kHeight; ++y) {
            for (int32_t x = 0; x < kWidth; ++x) {
                for (int c = 0; c < channels; ++c) {
                    // Lies between 50 and 190, so even at 16 bits the sample fits.
                    const double level = 120 + 70 * std::sin(x * 0.02 + c) * std::cos(y * 0.015);
                    const auto sample = static_cast<uint16_t>(level * scale);
                    m_clean.push_back(sample);
                    picture.At(x, y, c) =
                        IsSpeck(x, y) ? static_cast<uint16_t>(sample * 0.15) : sample;
                }
                // Row y of the channel shows the speck of picture row y - 3. The first three rows
                // look at row 0, where there are no specks.
                const int level =
                    IsSpeck(x, std::max(y - 3, 0)) ? kInfraredLevel * 15 / 100 : kInfraredLevel;
                // The cast comes before the subtraction, because an unsigned 0 - 2 would wrap
                // around. The noise is -2 to 2.
                const double noisy = level + static_cast<int>(random() % 5) - 2;
                if (hasInfrared) {
                    // The channel is stored as linear 16-bit values. Raised to 2.2 here, the
                    // levels come back as about 220 and 33 when the gamma is applied.
                    picture.infrared.push_back(
                        static_cast<uint16_t>(std::pow(noisy / 255, 2.2) * 65535));
                }
            }
        }
        const std::string path = m_folder.File("scan.tif");
        test::WriteTiff(path, picture);

        m_job = {};
        for (ToneChannelBlock& block : m_job.frame.toneBlocks) block = ToneChannelBlock();
        ResetFrameDustSets(m_job.frame, hasInfrared);
        m_job.frame.imageKind = channels == 3 ? kColorImageKind : 0;
        m_job.frame.bitsPerChannel = static_cast<uint8_t>(bits);
        m_job.frame.scaleX = m_job.frame.scaleY = 100;
        m_job.frame.inputResolution = 2400;
        m_job.source.path = path;
        m_job.source.info.info = {kWidth,
                                  kHeight,
                                  2400,
                                  2400,
                                  static_cast<int16_t>(channels),
                                  static_cast<int16_t>(bits)};
        m_job.source.isDeep = bits == 16;
        m_job.source.scan.hasInfrared = hasInfrared;
        // Area, output, whole size and frame area agree, so a sample of the image has the same
        // index as its clean one in m_clean.
        m_job.source.area = {0, 0, kWidth, kHeight};
        m_job.outputWidth = kWidth;
        m_job.outputHeight = kHeight;
        m_job.wholeSize = {kWidth, kHeight};
        m_job.frameArea = {0, 0, kWidth, kHeight};
        m_job.temporaryFolder = m_folder.Path().string();
    }

    static size_t Index(int32_t x, int32_t y) { return static_cast<size_t>(y * kWidth + x); }
    bool IsSpeck(int32_t x, int32_t y) const { return m_specks[Index(x, y)]; }

    // Pixel by pixel; empty when the image can't be made.
    std::vector<uint16_t> Produce() {
        FinalImage image(m_job);
        m_problem = image.Start();
        std::vector<uint16_t> samples;
        // Isn't entered when Start reports a problem. Otherwise it ends with a block of no rows or
        // with the first error.
        for (RowBlock rows; m_problem.empty();) {
            m_problem = image.Read(64, rows);
            if (rows.Count() == 0) break;
            for (int32_t y = 0; y < rows.Count(); ++y) {
                for (int32_t x = 0; x < rows.Width(); ++x) {
                    for (int32_t c = 0; c < rows.Planes(); ++c) {
                        samples.push_back(rows.SampleBytes() == 2 ? rows.As<uint16_t>().At(x, y, c)
                                                                  : rows.As<uint8_t>().At(x, y, c));
                    }
                }
            }
        }
        return samples;
    }

    // How far the squared error on the specks is below that of the file, in dB.
    double Gain(const std::vector<uint16_t>& samples) const {
        // An image that is missing or of another size fails the tests that ask for 12 or 16 dB.
        if (samples.size() != m_clean.size()) return -1;
        const size_t channels = samples.size() / m_specks.size();
        double before = 0;
        double after = 0;
        for (size_t i = 0; i < samples.size(); ++i) {
            if (!m_specks[i / channels]) continue;
            // A speck keeps 15 percent of the light, so its error in the file is the other 85: a
            // clean 100 is stored as 15.
            before += std::pow(m_clean[i] * 0.85, 2);
            after += std::pow(double(m_clean[i]) - samples[i], 2);
        }
        // 16 dB means that the squared error fell to about a fortieth, 12 dB to about a sixteenth.
        return 10 * std::log10(before / after);
    }

    test::TempFolder m_folder;
    ImageJob m_job;
    std::vector<bool> m_specks;
    std::vector<uint16_t> m_clean;
    std::string m_problem;
};

TEST_F(ScanTest, IsCleanedByItsInfraredChannel) {
    struct Case {
        int channels, bits;
        uint8_t mode;
        bool isBigEndian;
    };
    // Both modes meet both depths, in colour and in grey, with files of both byte orders among
    // them.
    for (const Case& scan : {Case{3, 8, 4, false}, Case{3, 8, 5, true}, Case{3, 16, 4, true},
                             Case{3, 16, 5, false}, Case{1, 8, 5, false}, Case{1, 16, 4, false}}) {
        Make(scan.channels, scan.bits, true, scan.isBigEndian);
        m_job.frame.dustMode = scan.mode;
        EXPECT_GE(Gain(Produce()), 16)
            << scan.channels << " " << scan.bits << " " << int(scan.mode) << m_problem;
    }
}

TEST_F(ScanTest, OfANegativeIsCleanedToo) {
    for (const int bits : {8, 16}) {
        for (const uint8_t mode : {4, 5}) {
            // The conversion of a negative changes the levels, so m_clean is no measure here. A
            // run without specks through the same conversion takes its place.
            const auto produce = [&](uint8_t usedMode, int speckCount) {
                Make(3, bits, true, false, speckCount);
                m_job.settings.internalNegative = 1;
                // The pairs are 20 and 230, and the levels of the picture, 50 to 190, lie between
                // them.
                for (int i = 0; i < 8; ++i) m_job.settings.filmBasePairs[i] = i % 2 ? 230 : 20;
                m_job.frame.dustMode = usedMode;
                return Produce();
            };
            const std::vector<uint16_t> clean = produce(0, 0);
            const std::vector<uint16_t> dusty = produce(0, 90);
            const std::vector<uint16_t> cleaned = produce(mode, 90);
            ASSERT_EQ(cleaned.size(), clean.size()) << m_problem;
            double before = 0;
            double after = 0;
            for (size_t i = 0; i < clean.size(); ++i) {
                before += std::pow(dusty[i] - clean[i], 2);
                after += std::pow(cleaned[i] - clean[i], 2);
            }
            EXPECT_GT(before, 40 * after) << bits << " " << int(mode);  // 16 dB
        }
    }
}

TEST_F(ScanTest, WithoutAChannelIsCleanedByItsPicture) {
    for (const uint8_t mode : {1, 5}) {
        for (const bool isSetForInfrared : {false, true}) {
            Make(3, 8, false);
            // Sets that were made for an infrared channel have to work as well when the scan has
            // none.
            ResetFrameDustSets(m_job.frame, isSetForInfrared);
            m_job.frame.dustMode = mode;
            // The specks are 3 pixels wide, more than the default settings take.
            m_job.frame.dustSets[0].defectSize = 6;
            m_job.frame.dustSets[0].detection = 50;
            EXPECT_GE(Gain(Produce()), 12) << int(mode) << isSetForInfrared << m_problem;
        }
    }
    // The defaults take only single pixels, and what a scanner would do itself isn't done here.
    Make(3, 8, false);
    m_job.frame.dustMode = 4;
    EXPECT_EQ(MakeDustPlan(m_job).sets.size(), 1u);
    for (const uint8_t mode : {0, 2, 3, 6}) {
        m_job.frame.dustMode = mode;
        EXPECT_FALSE(NeedsDustPass(m_job));
    }
}

TEST_F(ScanTest, IsCleanedWhenItIsCutAndScaled) {
    Make(3, 8);
    m_job.frame.dustMode = 5;
    // 500 by 400 pixels of the scan become 250 by 200. The whole size and the frame area are
    // halves too: 100 to 600 of the scan is 50 to 300 of the scaled picture.
    m_job.source.area = {100, 60, 600, 460};
    m_job.outputWidth = 250;
    m_job.outputHeight = 200;
    m_job.wholeSize = {320, 240};
    m_job.frameArea = {50, 30, 300, 230};
    m_job.frame.scaleX = 50;
    const std::vector<uint16_t> cleaned = Produce();
    m_job.frame.dustMode = 0;
    const std::vector<uint16_t> dusty = Produce();
    ASSERT_EQ(cleaned.size(), size_t{250 * 200 * 3});
    ASSERT_EQ(dusty.size(), cleaned.size());
    double before = 0;
    double after = 0;
    for (int32_t y = 0; y < 200; ++y) {
        for (int32_t x = 0; x < 250; ++x) {
            for (int c = 0; c < 3; ++c) {
                // An output pixel covers 2 by 2 pixels of the scan, and the first of them stands
                // for it. The last one, (249, 199), begins at (598, 458).
                const int clean = m_clean[Index(100 + 2 * x, 60 + 2 * y) * 3 + size_t(c)];
                const size_t i = static_cast<size_t>((y * 250 + x) * 3 + c);
                before += std::pow(clean - dusty[i], 2);
                after += std::pow(clean - cleaned[i], 2);
            }
        }
    }
    EXPECT_GT(before, 3 * after);  // the rims of small specks stay a little darker
}

TEST_F(ScanTest, KeepsWhatLiesOutsideItsMasks) {
    Make(3, 8);
    m_job.frame.dustMode = 0;
    const std::vector<uint16_t> dusty = Produce();
    m_job.frame.dustMode = 5;
    const std::string name = "Sky";
    // The set refers to its mask by name, and the job has no mask of that name yet.
    std::ranges::copy(name, m_job.frame.dustSets[0].maskName.begin());
    // The mask is gone: the whole picture isn't what was chosen.
    EXPECT_EQ(Produce(), dusty);
    // Right and bottom are excluded, so the mask covers columns 100 to 399 and rows 0 to 299, as
    // isInside has it below.
    m_job.masks[name] = std::make_shared<const Region>(RECT{100, 0, 400, 300});
    const std::vector<uint16_t> cleaned = Produce();
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
            const bool isInside = x >= 100 && x < 400 && y < 300;
            const size_t i = Index(x, y) * 3;
            if (!isInside) {
                // ASSERT stops at the first wrong pixel instead of reporting thousands of them.
                ASSERT_EQ(cleaned[i], dusty[i]) << x << " " << y;
            }
        }
    }
    // Shows that something was cleaned inside the mask; otherwise doing nothing would pass.
    EXPECT_NE(cleaned, dusty);
}

TEST_F(ScanTest, GivesTheSameBytesFromMemoryAndFilesWithAnyNumberOfThreads) {
    Make(3, 8);
    m_job.frame.dustMode = 5;
    m_job.frame.dustSetCount = 2;
    SetDefaultDustSettings(m_job.frame.dustSets[1], 2, true);
    m_job.frame.dustSets[1].detection = 60;
    const std::vector<uint16_t> cleaned = Produce();
    // Holds to the end of the test, so the runs below use one thread too.
    const ThreadLimit oneThread(1);
    EXPECT_EQ(Produce(), cleaned);
    // Something else takes all memory that images may have.
    const auto other = SpooledRows::Create(1 << 15, 1 << 15, 1, 1, m_job.temporaryFolder);
    // This image of 1 GiB has to be in memory itself. If it had gone to a file, the next run would
    // find memory free and wouldn't use files.
    ASSERT_TRUE(other && !other->IsInFile());
    EXPECT_EQ(Produce(), cleaned);
    // This folder was never made. With the memory taken, the image has no place to go, and that
    // has to be reported.
    m_job.temporaryFolder = m_folder.File("gone");
    Produce();
    EXPECT_FALSE(m_problem.empty());
}

TEST_F(ScanTest, TakesSetsOfAnyBytesAndPicturesOfAnySize) {
    std::mt19937 random(7);
    for (const SIZE size : {SIZE{1, 1}, {3, 480}, {640, 2}, {200, 150}}) {
        for (const int bits : {8, 16}) {
            Make(3, bits);
            m_job.settings.internalDSCExpertModeOn = 1;
            // The file keeps its full size and the job takes a corner of it, down to a single
            // pixel.
            m_job.source.area = {0, 0, size.cx, size.cy};
            m_job.outputWidth = size.cx;
            m_job.outputHeight = size.cy;
            m_job.frameArea = m_job.source.area;
            for (int round = 0; round < 8; ++round) {
                for (DustSettings& set : m_job.frame.dustSets) {
                    std::array<uint8_t, sizeof(DustSettings)> bytes;
                    // Fields can get values that no program would write, and the pass has to cope
                    // with them.
                    for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(random());
                    std::memcpy(&set, bytes.data(), bytes.size());
                    // Without a mask, so that something is done, and in one way only.
                    set.maskName = {};
                    (round % 2 == 0 ? set.infraredRemoval : set.generalRemoval) = 0;
                }
                // Can be negative or far more than the sets there are.
                m_job.frame.dustSetCount = static_cast<int16_t>(random());
                // Together with the line that switches off one way of removal, eight rounds try
                // each pairing of mode and way twice.
                m_job.frame.dustMode = round % 4 < 2 ? 5 : 1;
                EXPECT_EQ(Produce().size(), size_t{3} * size.cx * size.cy) << m_problem;
            }
        }
    }
}

TEST_F(ScanTest, WithADamagedChannelCountsAsOneWithout) {
    Make(3, 8);
    m_job.frame.dustMode = 5;
    const std::string path = m_job.source.path;
    // One byte less is enough to spoil the channel. The job still says that there is one, so the
    // loss has to be reported and not passed over.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
    Produce();
    EXPECT_FALSE(m_problem.empty());  // promised, but not there any more
}

TEST_F(ScanTest, KeepsItsDustWhenItIsDeliveredAsItIs) {
    Make(3, 16);
    m_job.frame.dustMode = 4;
    m_job.frame.hdrOutput = 1;
    // The output as it is gets cleaned as long as the channel isn't delivered with it.
    EXPECT_GE(Gain(Produce()), 16);
    // Whoever opens the file finds the channel there.
    m_job.frame.hdrInfrared = 1;
    EXPECT_LT(Gain(Produce()), 1);
    // Now the channel is to be delivered but the scan has none, which is a problem and not an
    // image without it.
    m_job.source.scan.hasInfrared = false;
    Produce();
    EXPECT_FALSE(m_problem.empty());
}

}  // namespace
}  // namespace qm
