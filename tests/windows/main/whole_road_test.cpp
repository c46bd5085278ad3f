// The whole road of a person with a picture: opens it, draws frames, changes one, and gets what
// they have seen; as files, and in a host that receives one frame after the other.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "dialogs/batch_end.h"
#include "dialogs/frame_page.h"
#include "dialogs/general_page.h"
#include "dialogs/notice.h"
#include "dialogs/output_settings.h"
#include "engine/base/bytes/four_char_code.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/output_types.h"
#include "engine/frames/frame_list.h"
#include "engine/host/entry_point.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/main/main_dialog.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"

namespace qm {
using dialogs::general_page::kProcessList;
using namespace dialogs::frame_page;
namespace {

// Plays the host. Start runs one acquisition up to its description, with the person's actions
// inside the main window; Step then fetches bands or finishes. m_data carries the program's state
// from one call to the next, so a test has to use the same record and block until its last
// kFinishStep.
class WholeRoadTest : public testing::Test {
 protected:
    // File needs m_home, which is declared before m_picture and therefore exists by now.
    WholeRoadTest() : m_picture(File("lake.jpg")) {
        std::filesystem::copy_file(ResourceFolder() + "/images/sample.jpg", m_picture);
        std::filesystem::create_directory(File("out"));
    }
    ~WholeRoadTest() override {
        // The block outlives the single steps and belongs to the host in the end. In a test that
        // never got one this frees a null pointer, which does nothing.
        std::free(m_data);
        test::EndSession();
    }
    std::string File(const std::string& name) const { return m_home.Folder().File(name); }

    // One acquisition up to its description. `act` is what the person does in the main window.
    int16_t Start(AcquireRecord& record, const std::function<void()>& act) {
        // Without `act` no handler is set, as for a host that asks again while nobody sits at the
        // window. The handler refers to `act` itself, which lives until the start step below has
        // returned.
        if (act) {
            test::WhenModal([&](HWND) {
                test::Pump();
                act();
            });
        }
        ShowPictureAtStart();
        int16_t result = kHostDone;
        ENTRYPOINT(kStartStep, &record, &m_data, &result);
        return result;
    }
    void Step(AcquireRecord& record, HostStep step) {
        int16_t result = kHostDone;
        ENTRYPOINT(step, &record, &m_data, &result);
        EXPECT_EQ(result, kHostDone);
    }

    // Finds just what is visible, so the tab with the item has to be selected before. A missing
    // item is noted as a failure, but the caller goes on with a null window.
    static HWND Item(int id) {
        for (HWND child : ChildWindows(GetControlPalette())) {
            if (GetDlgCtrlID(child) == id && IsWindowVisible(child)) return child;
        }
        ADD_FAILURE() << "no item " << id;
        return nullptr;
    }
    // Entries count from 1 here and from 0 in the list: Choose(kProcessList, 2) selects index 1.
    // The parent is told by hand, since CB_SETCURSEL doesn't do it.
    static void Choose(int list, int entry) {
        const HWND item = Item(list);
        SendMessage(item, CB_SETCURSEL, static_cast<uintptr_t>(entry - 1));
        SendMessage(GetParent(item), WM_COMMAND,
                    static_cast<uintptr_t>(MAKELONG(list, CBN_SELCHANGE)), item.Param());
    }

    static void Retype(HWND field, const char* text) {
        // The old text has to go first, or "50" would be added to the number that is there.
        test::Key(field, 'A', MK_CONTROL);
        test::Key(field, VK_DELETE);
        test::Type(field, text);
    }

    // In parts of the preview.
    static void Drag(double left, double top, double right, double bottom) {
        RECT preview;
        GetClientRect(PreviewItem(), &preview);
        const auto place = [&](double x, double y) {
            return POINT{static_cast<int32_t>(x * preview.right),
                         static_cast<int32_t>(y * preview.bottom)};
        };
        // No key of an earlier step, such as the Ctrl of Retype, may change what the drag means.
        test::KeysDown({});
        test::Move(PreviewItem(), place(left, top));
        std::vector<test::Input> script;
        // From 0.1 to 0.4 this passes 0.1, 0.16, 0.25 and 0.4, so a tool sees a movement and not
        // just two ends.
        for (double way : {0.0, 0.2, 0.5, 1.0}) {
            POINT point = place(left + way * (right - left), top + way * (bottom - top));
            ClientToScreen(PreviewItem(), &point);
            // Tools also ask for keys at each place.
            for (int i = 0; i < 8; ++i) script.push_back({point, {VK_LBUTTON}});
        }
        // The same place with the button up, which ends a loop that waits for the release.
        script.push_back({script.back().cursor});
        test::Script(script);
        test::Press(PreviewItem(), place(left, top));
        test::Release(PreviewItem(), place(right, bottom));
        test::Script({{script.back().cursor}});
    }

    // A colour frame at the left and a grey one of half the size at the right.
    void DrawFrames() {
        ASSERT_EQ(OpenPicture(m_picture), SwitchResult::kSwitched);
        test::Pump();
        // Shrinks the frame that is there into the corner, so that both drags begin outside it and
        // draw new frames.
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {0, 0, 0.1, 0.1};
        // The screen of a test is small.
        SetWindowPos(GetControlPalette(), nullptr, 0, 5000, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        SetWindowPos(GetMainWindow(), nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        // These drags cover 0.3 x 0.6 and 0.4 x 0.6 of the preview; the tests expect the same
        // parts in ExpectSize.
        Drag(0.1, 0.2, 0.4, 0.8);
        Drag(0.5, 0.2, 0.9, 0.8);
        ASSERT_EQ(gFrameList.size(), 3U);
        // New frames come before the old ones. What remains is the frame drawn last, then the one
        // drawn first, and the tests find the grey one at index 0 for this reason.
        gFrameList.pop_back();  // the one that was there
        SelectPaletteTab(PalettePage::kFrame);
        Choose(kTypeList, 2);
        // A click switches the lock over, so it is clicked just when it is on.
        if (CurrentFrame().lockPixelDimension) test::Click(Item(kPixelLock));
        Retype(Item(kWidthScale), "50");
        // The tests go on with kProcessList, which Item finds just while its page is shown.
        SelectPaletteTab(PalettePage::kGeneral);
    }
    // Output pixels of a part of the picture, which is 1200 x 800.
    static void ExpectSize(int width, int height, double partX, double partY, double scale) {
        // A drag ends on whole pixels of the preview, and both edges of a frame can be off by one.
        // For the grey frame, 1200 * 0.4 * 0.5 = 240 is expected, and 228 to 252 passes.
        constexpr int kPreviewPixels = 12;  // two of them
        EXPECT_NEAR(width, 1200 * partX * scale, kPreviewPixels);
        EXPECT_NEAR(height, 800 * partY * scale, kPreviewPixels);
    }

    test::DataHome m_home;
    std::string m_picture;
    HostDataBlock* m_data = nullptr;
};

TEST_F(WholeRoadTest, EndsInTwoFiles) {
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMAp");
    // This host gets no picture, since the program writes the files itself; the acquisition
    // therefore ends as stopped, and the finish step still follows.
    EXPECT_EQ(
        Start(record,
              [&] {
                  DrawFrames();
                  Choose(kProcessList, 2);  // all frames
                  // Set before the click on kProcessCommand, because that click opens the dialog
                  // and returns when it is closed. For the same reason the folder is answered
                  // before kChooseFolder is clicked.
                  test::WhenModal([&](HWND dialog) {
                      test::AnswerFile({File("out")});
                      test::Click(GetDlgItem(dialog, dialogs::output_settings::kChooseFolder));
                      Retype(GetDlgItem(dialog, dialogs::output_settings::kNamePart1), "Lake ");
                      test::Click(GetDlgItem(dialog, IDOK));
                  });
                  test::Click(Item(kProcessCommand));
                  test::Pump();
                  EXPECT_EQ(LatestNews(), "Files written: 2 (" + File("out") + ")");
                  CloseMainDialog();
              }),
        kHostStopped);
    Step(record, kFinishStep);

    std::vector<ImageInfo> files;
    std::vector<std::filesystem::path> paths;
    for (const auto& entry : std::filesystem::directory_iterator(File("out"))) {
        paths.push_back(entry.path());
    }
    // A directory gives its entries in no certain order. Sorted by name, the file of the first
    // frame in the list comes first.
    std::ranges::sort(paths);
    for (const auto& path : paths) {
        EXPECT_TRUE(path.filename().string().starts_with("Lake")) << path;
        const auto reader = OpenImageFile(path.string());
        ASSERT_TRUE(reader) << path;
        ImageFileInfo info;
        reader->ReadImageInfo(&info);
        files.push_back(info.info);
    }
    ASSERT_EQ(files.size(), 2U);
    EXPECT_EQ(files[0].channels, 1);
    ExpectSize(files[0].width, files[0].height, 0.4, 0.6, 0.5);
    EXPECT_EQ(files[1].channels, 3);
    ExpectSize(files[1].width, files[1].height, 0.3, 0.6, 1);
}

TEST_F(WholeRoadTest, ShowsTheSavedFile) {
    m_picture = File("deep.tif");  // the notice is about JPEG files of 12 bits
    test::WriteTiff(m_picture, test::TestPicture(300, 200, 3, 16));
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMAp");
    test::OpenedDocuments();
    Start(record, [&] {
        // Comes before DrawFrames, which opens the picture and would already follow this setting.
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        DrawFrames();
        Choose(kProcessList, 1);  // the current frame
        CurrentFrame().bitsPerChannel = 16;
        WritableGeneralSettings().saveFileFileFormat = static_cast<int32_t>(OutputType::Jpeg);
        WritableGeneralSettings().generalLaunchViewer = 1;
        test::AnswerFile({File("out/lake.jpg")});
        // The inner handler is set while the options are open and before their OK, since the
        // notice appears during that click.
        test::WhenModal([&](HWND options) {
            test::WhenModal([&](HWND notice) {
                EXPECT_EQ(GetWindowText(GetDlgItem(notice, dialogs::notice::kMessage)),
                          LoadString(514));
                test::Click(GetDlgItem(notice, IDOK));
            });
            test::Click(GetDlgItem(options, IDOK));
        });
        test::Click(Item(kProcessCommand));
        test::Pump();
        EXPECT_EQ(LatestNews(), "File written: lake.jpg (" + File("out") + ")");
        CloseMainDialog();
    });
    Step(record, kFinishStep);
    EXPECT_EQ(test::OpenedDocuments(), std::vector{File("out/lake.jpg")});
}

TEST_F(WholeRoadTest, EndsInAHostThatReceivesBothFrames) {
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMDv");
    ASSERT_EQ(Start(record,
                    [&] {
                        DrawFrames();
                        Choose(kProcessList, 2);
                        test::Click(Item(kProcessCommand));
                    }),
              kHostDone);
    struct Image {
        int planes, width, height;
        int64_t rows = 0;
    };
    std::vector<Image> images;
    // One round for each acquisition. The first was started above with the person's work, the
    // second starts here without a window.
    while (images.size() < 2) {
        // The host asks again, and nobody is disturbed.
        if (!images.empty()) {
            ASSERT_EQ(Start(record, nullptr), kHostDone);
        }
        images.push_back({record.planes, record.columns, record.rows});
        // Asks for bands until none comes. Bands of 0 to 64 and 64 to 100 would add up to 100
        // rows.
        for (Step(record, kContinueStep); record.data; Step(record, kContinueStep)) {
            images.back().rows += record.band.bottom - record.band.top;
        }
        // The end of the batch is told.
        EXPECT_EQ(record.acquireAgain != 0, images.size() < 2);
        // The dialog at the end of the batch appears during the finish step, so its answer has to
        // be ready before.
        if (!record.acquireAgain) {
            test::WhenModal(
                [](HWND dialog) { test::Click(GetDlgItem(dialog, dialogs::batch_end::kOk)); });
        }
        Step(record, kFinishStep);
    }
    EXPECT_EQ(images[0].planes, 1);
    ExpectSize(images[0].width, images[0].height, 0.4, 0.6, 0.5);
    EXPECT_EQ(images[1].planes, 3);
    ExpectSize(images[1].width, images[1].height, 0.3, 0.6, 1);
    // Fewer rows would mean a lost band, more rows one that came twice.
    for (const Image& image : images) EXPECT_EQ(image.rows, image.height);
}

}  // namespace
}  // namespace qm
