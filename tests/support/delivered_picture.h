// Delivers a picture file through the module's entry point, as a host does, and keeps its samples.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/temp_files.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_defaults.h"
#include "programs/quillomere/delivery_order.h"
#include "programs/quillomere/received_image.h"
#include "support/data_home.h"
#include "support/tiff_fixture.h"

namespace qm::test {

struct DeliveredPicture {
    FinalImageFormat format;
    std::vector<uint16_t> samples;  // pixel by pixel; line art has 1 for black
    std::vector<uint8_t> profile;

    // Samples of one pixel lie side by side, so in a picture of width 10 with three planes At(2,
    // 1, 1) reads sample (10 + 2) * 3 + 1 = 37. Nothing checks the range. The leading `size_t{1}`
    // keeps the product from overflowing an int.
    int At(int32_t x, int32_t y, int32_t plane = 0) const {
        return samples[(size_t{1} * y * format.width + x) * format.Planes() + plane];
    }
};

class DeliveryTest : public testing::Test {
 protected:
    // The body runs before `m_home` is destroyed, so the stores are given back while their
    // temporary folder is still there.
    ~DeliveryTest() override { BorrowFilmStores({}); }  // deliveries only look at them

    // The whole picture without corrections.
    static FrameSettings WholeFrame(const TestPicture& picture, int resolution = 300) {
        FrameSource source;
        source.xResolution = resolution;
        // The size is in inches: 600 pixels at a resolution of 300 give 2.
        source.preview.imageWidth = double(picture.width) / resolution;
        source.preview.imageHeight = double(picture.height) / resolution;
        FrameSettings frame;
        InitFrameSettings(frame, FrameDefaults::kNeutral, GeneralSettings(), source);
        frame.imageKind = picture.channels == 3 ? kColorImageKind : 0;
        frame.bitsPerChannel = static_cast<uint8_t>(picture.bits);
        return frame;
    }

    std::string File(const std::string& name) const { return m_home.Folder().File(name); }

    // The file name is fixed, so a second order in the same test replaces the picture of the
    // first.
    DeliveryOrder MakeOrder(const TestPicture& picture) {
        WriteTiff(File("picture.tif"), picture);
        return {File("picture.tif"), {}, {}};
    }
    DeliveryOrder MakeOrder(const TestPicture& picture, const FrameSettings& frame) {
        EXPECT_TRUE(SaveFileAtomically(File("frame"), RecordBytes(frame)));
        DeliveryOrder order = MakeOrder(picture);
        order.settingsFile = File("frame");
        return order;
    }

    // A failed preparation is reported but doesn't end the test; if the image can't start, the
    // result is an empty picture.
    static DeliveredPicture Deliver(const DeliveryOrder& order) {
        EXPECT_EQ(PrepareDelivery(order), "");
        ReceivedImage image(*EnsureTempFolder());
        if (!image.Start()) {
            ADD_FAILURE() << "not started";
            return {};
        }
        return Receive(image);
    }

    // Asks for 77 rows at a time until a block comes back without rows or a reading fails. Blocks
    // are addressed by plane, and the loops put the samples in the order that `At` expects.
    static DeliveredPicture Receive(ReceivedImage& image) {
        DeliveredPicture picture{image.Format(), {}, image.Profile()};
        RowBlock rows;
        do {
            const std::string problem = image.Read(77, rows);
            EXPECT_EQ(problem, "");
            if (!problem.empty()) break;
            for (int32_t y = 0; y < rows.Count(); ++y) {
                for (int32_t x = 0; x < picture.format.width; ++x) {
                    for (int32_t plane = 0; plane < rows.Planes(); ++plane) {
                        // Eight pixels share a byte, with the leftmost in the highest bit: x = 10
                        // is in byte 1, shifted right by 7 - 2 = 5.
                        if (picture.format.bits == 1) {
                            picture.samples.push_back(
                                rows.As<uint8_t>().At(x / 8, y) >> (7 - x % 8) & 1);
                        } else if (rows.SampleBytes() == 2) {
                            picture.samples.push_back(rows.As<uint16_t>().At(x, y, plane));
                        } else {
                            picture.samples.push_back(rows.As<uint8_t>().At(x, y, plane));
                        }
                    }
                }
            }
        } while (rows.Count() > 0);
        // Catches a delivery that ends early without telling of a problem.
        EXPECT_EQ(picture.samples.size(), size_t{1} * picture.format.width * picture.format.height *
                                              picture.format.Planes());
        return picture;
    }

    DataHome m_home;
};

}  // namespace qm::test
