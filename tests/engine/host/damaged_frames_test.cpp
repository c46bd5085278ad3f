// Frames come from stores that may be damaged or foreign. Whatever a record holds, the frame that
// is left after its repair gives an image or a reason why not. Runs under the sanitizers, too.
// QM_DAMAGED_SEED tries other records.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/session/frame_output.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "support/delivered_picture.h"

namespace qm {
namespace {

using test::TestPicture;

class DamagedFramesTest : public test::DeliveryTest {
 protected:
    DamagedFramesTest() {
        const TestPicture picture(90, 60, 3, 8);
        test::WriteTiff(File("picture.tif"), picture);
        BorrowImage(File("picture.tif"));
        OpenSessionFile("picture.tif");
        // An intact frame that covers the picture; MakeFrame varies copies of it, and
        // LoadFrameList gets it too.
        m_sound = WholeFrame(picture);
    }
    ~DamagedFramesTest() override {
        CloseCurrentImage();
        gSessionFile.Close();
    }

    // Corrections are on, so that their values count.
    FrameSettings MakeFrame() {
        FrameSettings frame = m_sound;
        frame.sharpenMode = static_cast<uint8_t>(m_random() % 13);
        // Half of the frames get 8 bits, a quarter each 1 and 16.
        frame.bitsPerChannel = std::array<uint8_t, 4>{1, 8, 8, 16}[m_random() % 4];
        frame.imageKind = m_random() % 4 ? kColorImageKind : 0;
        frame.contrastOptimisationOn = m_random() % 4 == 0;
        frame.globalColorValues[m_random() % 6] = 30;
        frame.sixColorTable[m_random() % 36] = 50;
        frame.measuringPoints[0] = {0.5, 0.5};
        frame.toneBlocks[m_random() % 4].greyBalance[0] = {100, 120};
        if (m_random() % 3 == 0) frame.fineRotation = 0.2f;
        return frame;
    }
    // Changes one to six places, each either a random byte or a pattern of eight. The record must
    // be longer than 16 bytes, or the remainder below has no valid divisor.
    void Damage(std::vector<uint8_t>& record) {
        const std::vector<uint8_t> patterns[] = {
            {0, 0, 0, 0, 0, 0, 0xF8, 0x7F},  // not a number, infinite, largest and smallest values
            {0, 0, 0, 0, 0, 0, 0xF0, 0x7F},       {0xFF, 0x7F, 0xFF, 0x7F, 0xFF, 0x7F, 0xFF, 0x7F},
            {0, 0x80, 0, 0x80, 0, 0x80, 0, 0x80}, std::vector<uint8_t>(8, 0),
            std::vector<uint8_t>(8, 0xFF)};
        for (uint32_t left = 1 + m_random() % 6; left > 0; --left) {
            // Places run from 8 to size - 9, so the first eight bytes stay whole and a pattern
            // cannot run past the end.
            const size_t place = 8 + m_random() % (record.size() - 16);
            if (m_random() % 2) {
                record[place] = static_cast<uint8_t>(m_random());
            } else {
                // Rounding down to a multiple of eight replaces a whole aligned double: place 13
                // writes bytes 8 to 15.
                std::ranges::copy(patterns[m_random() % 6], record.begin() + place / 8 * 8);
            }
        }
    }

    const char* const m_seed = std::getenv("QM_DAMAGED_SEED");
    // Uses m_seed, which therefore has to be declared first. The fixed seed 5 repeats the same
    // records in each run; a text that is no number counts as 0.
    std::mt19937 m_random{m_seed ? static_cast<unsigned>(std::atoi(m_seed)) : 5};
    FrameSettings m_sound;
};

TEST_F(DamagedFramesTest, GiveImagesOrReasons) {
    constexpr int kRounds = 300;
    constexpr int64_t kMostPixels = 1'000'000;  // a damaged scale may ask for many more
    int complete = 0;
    for (int round = 0; round < kRounds; ++round) {
        const FrameSettings frame = MakeFrame();
        std::vector<uint8_t> record(RecordBytes(frame).begin(), RecordBytes(frame).end());
        Damage(record);
        const FourCharCode type = GetFrameListType(gOriginalKind);
        ASSERT_TRUE(AddResource(gSessionFile, type, 16000, record, "Frame"));
        FrameList frames;
        // Loading must succeed however the record was damaged, because repair is expected rather
        // than refusal.
        ASSERT_TRUE(LoadFrameList(frames, gSessionFile, type, m_sound, gFrameSource));

        FrameOutput output(frames.front());
        const ImageJob& job = output.Job();
        // Widened before multiplying, since two large 32-bit sides could overflow.
        if (int64_t{job.outputWidth} * job.outputHeight > kMostPixels) continue;
        // A text is the reason why there is no image, which is an allowed end for a round.
        if (!output.Start().empty()) continue;
        TurnedRows image(output.Image(), output.Turn());
        RowBlock rows;
        int32_t height = 0;
        do {
            ASSERT_EQ(image.Read(64, rows), "") << round;
            // Blocks may hold fewer rows than the 64 asked for, and an empty one ends the image.
            // The sum must equal the height announced beforehand.
            height += rows.Count();
        } while (rows.Count() > 0);
        EXPECT_EQ(height, image.Format().height) << round;
        ++complete;
    }
    // More than 225 of the 300 rounds must give a whole image, so that a test that refuses or
    // skips nearly everything does not pass.
    EXPECT_GT(complete, kRounds * 3 / 4);
}

}  // namespace
}  // namespace qm
