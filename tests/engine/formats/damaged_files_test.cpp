// Damaged files must never crash a reader, hang it or fill the memory. QM_DAMAGED_FILES gives
// another number of variants than a thousand, QM_DAMAGED_SEED the first of them.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cstdlib>
#include <functional>
#include <random>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_reader.h"
#include "engine/formats/jpeg_transform.h"
#include "engine/formats/photo_cd_reader.h"
#include "engine/formats/psd_reader.h"
#include "engine/formats/tiff_reader.h"
#include "exercise_reader.h"
#include "made_files.h"
#include "support/processor_time.h"

namespace qm::test {
namespace {

using OpenReader = std::function<std::unique_ptr<ImageReader>(std::shared_ptr<const ByteSource>)>;

// An undamaged file in memory, with the function that makes the matching reader for its bytes.
struct Fixture {
    std::vector<uint8_t> bytes;
    OpenReader open;
};

std::vector<Fixture> MakeFixtures() {
    const OpenReader tiff = [](auto source) { return std::make_unique<TiffReader>(source); };
    const OpenReader jpeg = [](auto source) {
        return std::make_unique<JpegReader>(source, "", 0, 0);
    };
    const OpenReader psd = [](auto source) { return std::make_unique<PsdReader>(source); };
    const OpenReader photoCd = [](auto source) { return std::make_unique<PhotoCdReader>(source); };
    std::vector<Fixture> fixtures = {
        {MakeTiff({}), tiff},
        {MakeTiff({.samples = 1, .bits = 16, .isBigEndian = true}), tiff},
        {MakeTiff({.isLzw = true}), tiff},
        {MakeTiff({.isTiled = true, .isBigEndian = true}), tiff},
        {MakeJpeg(false), jpeg},
        {MakeJpeg(true), jpeg},
        {MakePsd(false, 16), psd},
        {MakePsd(true), psd},
        {MakePhotoCd(1), photoCd},
    };
    // This makes 10 fixtures instead of 9, and the test picks them by remainder. Variant 19 is
    // therefore fixture 1 without 12-bit JPEG but fixture 9 with it, so a number repeats a failure
    // only where HasJpeg12 answers the same.
    if (HasJpeg12()) fixtures.push_back({MakeJpeg(true, 12), jpeg});
    return fixtures;
}

// Hits the bytes 1 to 4 times, since i starts at 0 to 3 and runs up to 4. All choices come from
// random, so the same seed gives the same damage.
void Damage(std::vector<uint8_t>& bytes, std::mt19937& random) {
    // Gives 0 to limit - 1. A limit of 0 counts as 1, as a remainder by zero is undefined.
    const auto below = [&](size_t limit) { return random() % std::max<size_t>(limit, 1); };
    for (size_t i = below(4); i < 4; ++i) {
        // Headers and tags are more worth hitting than pixels; TIFF has them at the end here.
        const size_t area = std::min<size_t>(bytes.size(), 1000);
        // Half of the hits fall into the first 1000 bytes, the others into the last 1000. The size
        // is taken anew in each round because a cut may have shortened the file, and it stays at
        // least 1, so the subtraction can't go below zero.
        const size_t place = below(2) ? below(area) : bytes.size() - 1 - below(area);
        switch (below(6)) {
            case 0:
                bytes.resize(std::max<size_t>(below(bytes.size()), 1));
                break;
            case 1:
                bytes[place] ^= static_cast<uint8_t>(1 << below(8));
                break;
            case 2: {
                // Values at the edges of 16 and 32 bits, where sums and products of sizes overflow
                // or turn negative.
                constexpr uint32_t kValues[] = {0, 1, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
                WriteField(std::span(bytes), place, kValues[below(std::size(kValues))]);
                break;
            }
            case 3:
                WriteField(std::span(bytes), place, static_cast<uint16_t>(random()));
                break;
            case 4:
                // An offset or length that still lies within the file leads a reader on to wrong
                // data, where a wild one might be refused at once.
                WriteField(std::span(bytes), place, static_cast<uint32_t>(below(bytes.size())));
                break;
            default:
                bytes[place] = static_cast<uint8_t>(random());
        }
    }
}

TEST(DamagedFiles, NeitherCrashNorHangNorFillTheMemory) {
    const char* const wanted = std::getenv("QM_DAMAGED_FILES");
    const char* const seed = std::getenv("QM_DAMAGED_SEED");
    const int count = wanted ? std::atoi(wanted) : 1000;
    const int first = seed ? std::atoi(seed) : 0;
    const std::vector<Fixture> fixtures = MakeFixtures();
    for (const Fixture& fixture : fixtures) ASSERT_FALSE(fixture.bytes.empty());
    int opened = 0;
    for (int i = first; i < first + count; ++i) {
        SCOPED_TRACE(i);
        // Each variant has its own generator, seeded with its number. With QM_DAMAGED_SEED at the
        // number in the trace, that variant comes first.
        std::mt19937 random(static_cast<unsigned>(i));
        const Fixture& fixture = fixtures[i % fixtures.size()];
        std::vector<uint8_t> bytes = fixture.bytes;
        Damage(bytes, random);
        const double start = test::ProcessorSeconds();
        opened += ExerciseReader(*fixture.open(MakeMemorySource(bytes)));
        // Runs on the damaged bytes of all formats, so it also meets data that never was a JPEG.
        // The time limit covers the reader and this together.
        RotateJpegDataLossless(bytes, JpegTransform::kRotate90);
        EXPECT_LT(test::ProcessorSeconds() - start, 10);
    }
    // Most damage must get past the first check of a header, or it tests nothing.
    EXPECT_GT(opened, count / 3);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // The peak of the whole process so far, so tests that ran before in it count too. 1 << 20 KiB
    // are 1 GiB.
    EXPECT_LT(usage.ru_maxrss, 1 << 20);  // KiB
}

}  // namespace
}  // namespace qm::test
