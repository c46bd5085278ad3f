/*
 * Saves frames of an open picture to files and checks the results on disk, the summary and the
 * alerts raised. The fixture opens a TIFF, defines three frames and chooses an output location;
 * the tests then change the global settings or frames, usually call CheckOutputBeforeBatch, and
 * save with SaveImage. The check may ask or refuse before any work begins, while SaveImage counts
 * the frames that fail and lists the paths of those written.
 */
#include "host/save_frames.h"

#include <filesystem>

#include "batch/output_check.h"
#include "batch/output_names.h"
#include "delivered_picture.h"
#include "formats/image_reader.h"
#include "frames/frame_list.h"
#include "pipeline/current_image.h"
#include "settings/session_stores.h"
#include "support/alert_list.h"

namespace qm {
namespace {

using test::TestPicture;

class SaveFramesTest : public test::DeliveryTest {
 protected:
    SaveFramesTest() {
        OpenPreferenceFile();
        gGeneralSettings.saveFileToFile = 1;
        gGeneralSettings.saveFileBatch = 1;
        const TestPicture picture(600, 300, 3, 8);
        test::WriteTiff(File("picture.tif"), picture);
        SourceOpenImage(File("picture.tif"), false);
        gFrameList.assign(3, WholeFrame(picture));
        int width = 0;
        // The frames grow as 1 : 2 : 3 and are saved 100, 200 and 300 pixels wide, so the width of
        // a file tells which frame it came from.
        for (FrameSettings& frame : gFrameList) frame.frameRect = {0, 0, ++width / 3.0, 0.5};
        std::filesystem::create_directory(File("out"));
        WriteOutputLocation(File("out/Holiday.tif"));
    }
    // Picture, preferences, frames and settings are global, so whatever stayed here would leak
    // into the next test.
    ~SaveFramesTest() override {
        CloseCurrentImage();
        gPreferenceFile.Close();
        gFrameList.clear();
        gGeneralSettings = {};
    }

    // A file that can't be opened gives a default ImageInfo, so a missing result shows as a failed
    // comparison and not as a crash.
    static ImageInfo Read(const std::string& path) {
        const auto reader = OpenImageFile(path);
        ImageFileInfo info;
        if (reader) reader->ReadImageInfo(&info);
        return info.info;
    }
    static int WidthOf(const std::string& path) { return Read(path).width; }

    test::AlertList m_alerts;
};

TEST_F(SaveFramesTest, WritesAllFramesOfABatch) {
    // The screen ruling of a printed result isn't the resolution of its file.
    for (FrameSettings& frame : gFrameList) frame.outputResolution = 150;
    ASSERT_TRUE(CheckOutputBeforeBatch());
    const SaveSummary summary = SaveImage();
    EXPECT_TRUE(summary.IsComplete());
    ASSERT_EQ(summary.paths.size(), 3);
    for (int i = 0; i < 3; ++i) {
        const ImageInfo info = Read(summary.paths[i]);
        EXPECT_EQ(info.width, (i + 1) * 100);
        EXPECT_EQ(info.xResolution, 300);
    }
    EXPECT_TRUE(m_alerts.texts.empty());
}

TEST_F(SaveFramesTest, GoesOnAfterAFrameThatFails) {
    // The middle frame fails, so the second path must belong to the third frame, 300 pixels wide.
    // Two files in the folder mean that the failed frame left nothing behind.
    std::next(gFrameList.begin())->dustMode = 1;  // not available yet
    const SaveSummary summary = SaveImage();
    EXPECT_EQ(summary.failures, 1);
    ASSERT_EQ(summary.paths.size(), 2);
    EXPECT_EQ(WidthOf(summary.paths[1]), 300);
    EXPECT_EQ(m_alerts.texts.size(), 1);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(File("out")), {}), 2);
}

TEST_F(SaveFramesTest, AsksBeforeItReplacesFiles) {
    gGeneralSettings.saveFileBatch = 0;
    // Nothing exists at the chosen path yet, so this check raises no alert; the two counted at the
    // end come from the later checks.
    EXPECT_TRUE(CheckOutputBeforeBatch());
    ASSERT_EQ(SaveImage().paths, std::vector{File("out/Holiday.tif")});
    m_alerts.answer = 1;  // Cancel
    EXPECT_FALSE(CheckOutputBeforeBatch());
    m_alerts.answer = 2;  // Replace
    EXPECT_TRUE(CheckOutputBeforeBatch());
    ASSERT_EQ(m_alerts.texts.size(), 2);
    EXPECT_NE(m_alerts.texts[0].find("\"Holiday.tif\""), std::string::npos);
}

TEST_F(SaveFramesTest, NeverReplacesTheOpenPicture) {
    gGeneralSettings.saveFileBatch = 0;
    // The same file by another way.
    std::filesystem::create_directory_symlink(m_home.Folder().Path(), File("link"));
    WriteOutputLocation(File("link/picture.tif"));
    // Even consent to replacing must not help here. Both the check and SaveImage have to notice
    // that the link leads to the open picture, which is still 600 pixels wide afterwards.
    m_alerts.answer = 2;
    EXPECT_FALSE(CheckOutputBeforeBatch());
    const SaveSummary summary = SaveImage();
    EXPECT_EQ(summary.failures, 1);
    EXPECT_EQ(WidthOf(File("picture.tif")), 600);
}

TEST_F(SaveFramesTest, PointsOutAFrameThatIsTooLarge) {
    FrameSettings& last = gFrameList.back();
    last.lockPixelDimension = 0;
    last.scaleX = last.scaleY = 20000;
    EXPECT_FALSE(CheckOutputBeforeBatch());
    // The refusal also makes the faulty frame the current one, recognised by its scale.
    EXPECT_EQ(CurrentFrame().scaleX, 20000);
    EXPECT_EQ(m_alerts.texts.size(), 1);
}

}  // namespace
}  // namespace qm
