#include <cstdlib>
#include <filesystem>
#include <functional>
#include <set>
#include <string>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/profile_writer.h"
#include "engine/frames/frame_list.h"
#include "engine/host/entry_point.h"
#include "engine/host/frame_batch.h"
#include "engine/host/host_session.h"
#include "engine/image/progress.h"
#include "engine/preview/film_base.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/session_view.h"
#include "platform/base/string_table.h"
#include "support/alert_list.h"
#include "support/canceller.h"
#include "support/delivered_picture.h"
#include "support/scan_scene.h"
#include "support/small_files.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::TestPicture;

// Windows of a person who sets some frames up and has them delivered.
class Person : public SessionView {
 public:
    // Installing hands back the view that was there before, which the destructor puts in again. So
    // the engine never keeps a pointer to a Person that is gone.
    Person() : m_before(InstallSessionView(this)) {}
    ~Person() override { InstallSessionView(m_before); }

    bool RunMainWindow() override {
        ++windows;
        // Counted before `work` runs, so that it can tell by `windows` which session it is in.
        // Without any `work` the answer is false, as when the person cancels.
        return work && work();
    }
    void FrameBatchEnded() override { ++batchesEnded; }
    void CloseSplash() override { ++splashesClosed; }

    // What the person does while the window is open. True has the frames delivered, false cancels.
    std::function<bool()> work;
    int windows = 0;
    int batchesEnded = 0;
    int splashesClosed = 0;

 private:
    SessionView* m_before;
};

class HostStepsTest : public test::DeliveryTest {
 protected:
    ~HostStepsTest() override {
        // The entry point puts the block here on the first call, and this end releases it. If no
        // step was called it is still null, which free accepts.
        std::free(m_data);
        // The settings outlive the fixture, and would otherwise reach the next test.
        WritableGeneralSettings() = {};
    }

    int16_t Call(int16_t step) {
        // Set beforehand, so that a step that wrote no answer would give a fixed value and not a
        // random one.
        int16_t result = 77;
        ENTRYPOINT(step, &m_record, &m_data, &result);
        return result;
    }
    // Lets Start begin with windows, not with the batch of an order.
    void PrepareWindows() {
        // The order leaves a batch of one in the session store of the picture. It is given up
        // while that store is open, so that the next start finds no frame waiting and asks the
        // person.
        ASSERT_EQ(PrepareDelivery(MakeOrder(TestPicture(30, 20, 3, 8))), "");
        ASSERT_TRUE(OpenSessionFile("picture.tif"));
        ForgetFrameBatch();
        gSessionFile.Close();
    }
    // A person who has three frames delivered, and wants the window to open again after them.
    void PrepareBatch(const TestPicture& picture) {
        ASSERT_EQ(PrepareDelivery(MakeOrder(picture)), "");
        m_person.work = [] {
            WritableGeneralSettings().saveFileBatch = WritableGeneralSettings().generalReopenQM = 1;
            gFrameList = {CurrentFrame(), CurrentFrame(), CurrentFrame()};
            // Chosen in the window only, so that a test can see whether later frames of the batch
            // still have it.
            ChooseFilmBase(FilmLevels{1, 200, 1, 200, 1, 200, 1, 200});
            return true;
        };
        // Gives up the batch that the order has just made; without this step the start would
        // deliver it and never run `work`.
        Call(kPrepareStep);
        ASSERT_EQ(Call(kStartStep), kHostDone);
        // Two frames are still to come after this start. The first is ready but not yet received,
        // so callers go on with Receive or a stop.
        ASSERT_EQ(m_record.acquireAgain, 1);
        ASSERT_EQ(m_person.windows, 1);
    }
    // Delivers everything and answers the number of bands.
    int Receive() {
        // Ends in two ways: with kHostDone and no data when the picture is complete, or with
        // another answer when it was stopped. Only the count tells the caller which of them it
        // was.
        int bands = 0;
        while (Call(kContinueStep) == kHostDone && m_record.data) ++bands;
        return bands;
    }

    AcquireRecord m_record;
    HostDataBlock* m_data = nullptr;
    test::AlertList m_alerts;
    Person m_person;
};

// Several bands of a megabyte.
TestPicture LargePicture() { return TestPicture(1000, 1100, 3, 8); }

TEST_F(HostStepsTest, RefusesUnknownStepsAndKeepsItsMark) {
    for (const int16_t step : {6, -1}) {
        EXPECT_EQ(Call(step), kHostUnknownStep);
        // Even a refused step leaves a block behind, which the lines below rely on.
        ASSERT_NE(m_data, nullptr);
    }
    // A copy, since the next call may change the block or put another in its place.
    const HostDataBlock first = *m_data;
    EXPECT_NE(first.cookie, 0);
    EXPECT_EQ(Call(6), kHostUnknownStep);
    EXPECT_EQ(m_data->cookie, first.cookie);
}

TEST_F(HostStepsTest, DeliversABandForEachContinue) {
    ASSERT_EQ(PrepareDelivery(MakeOrder(LargePicture())), "");
    ASSERT_EQ(Call(kStartStep), kHostDone);
    EXPECT_EQ(m_record.rows, 1100);
    EXPECT_EQ(m_record.columns, 1000);
    EXPECT_EQ(m_record.imageMode, kHostRgb);
    // Fixed point with 16 bits after the point: 300 dpi is 300 * 65536 = 19,660,800.
    EXPECT_EQ(m_record.horizontalResolution, 300 << 16);
    EXPECT_EQ(m_record.acquireAgain, 0);
    // A row has 1000 * 3 = 3,000 bytes, so a band of a megabyte holds about 340 rows. 1,100 rows
    // take three full bands and a short fourth.
    EXPECT_EQ(Receive(), 4);
    EXPECT_EQ(Call(kFinishStep), kHostDone);
    // Nothing is left to deliver.
    EXPECT_EQ(Call(kContinueStep), kHostStopped);
    EXPECT_EQ(m_record.data, nullptr);
    // The order came with its frame, so nobody had to be asked.
    EXPECT_EQ(m_person.windows, 0);
}

// What the host's callback sees and answers.
struct Callback {
    int bands = 0;
    // The number of the band at which to stop. 0 never stops, as `bands` is at least 1 when they
    // are compared.
    int stopAt = 0;
    int16_t resultInside = 0;
};

// Called by the engine after each band; anything but 0 stops the delivery. A plain function
// pointer can't capture, so the counters come in through hostData.
int16_t TakeBand(AcquireRecord* record) {
    auto& callback = *static_cast<Callback*>(record->hostData);
    ++callback.bands;
    // Calls from inside a step do nothing.
    HostDataBlock* data = nullptr;
    // Uses a block of its own, to show that the inner call creates none. Its answer is
    // kHostStopped, yet the delivery around it goes on to the next band.
    ENTRYPOINT(kFinishStep, record, &data, &callback.resultInside);
    EXPECT_EQ(data, nullptr);
    return callback.bands == callback.stopAt;
}

TEST_F(HostStepsTest, StopsAtAnyBandAndDeliversTheNextPicture) {
    for (const int stopAt : {1, 3, 4, 0}) {
        SCOPED_TRACE(stopAt);
        // New for each round, so that the bands are counted from zero.
        Callback callback{.stopAt = stopAt};
        m_record.hostData = &callback;
        m_record.advanceState = TakeBand;
        ASSERT_EQ(PrepareDelivery(MakeOrder(LargePicture())), "");
        ASSERT_EQ(Call(kStartStep), kHostDone);
        // With a callback a single continue delivers all the bands. A stop at the fourth still
        // answers kHostStopped, though that band was the last.
        EXPECT_EQ(Call(kContinueStep), stopAt == 0 ? kHostDone : kHostStopped);
        EXPECT_EQ(callback.bands, stopAt == 0 ? 4 : stopAt);
        EXPECT_EQ(callback.resultInside, kHostStopped);
        EXPECT_EQ(m_record.data, nullptr);
        // The finish is also due after a stop, and the next round shows that another picture can
        // follow it.
        EXPECT_EQ(Call(kFinishStep), kHostDone);
    }
    EXPECT_TRUE(m_alerts.texts.empty());
}

TEST_F(HostStepsTest, StopsWhenThePersonCancels) {
    for (const int polls : {1, 3}) {
        SCOPED_TRACE(polls);
        ASSERT_EQ(PrepareDelivery(MakeOrder(LargePicture())), "");
        ASSERT_EQ(Call(kStartStep), kHostDone);
        test::Canceller canceller(polls);
        // Receive ends by the answer of the step here. Four bands would mean that the cancelling
        // went unnoticed.
        EXPECT_LT(Receive(), 4);
        EXPECT_FALSE(canceller.isOpen);
        EXPECT_EQ(Call(kContinueStep), kHostStopped);
        Call(kFinishStep);
    }
    EXPECT_TRUE(m_alerts.texts.empty());
}

// Some corrections look at the whole image before the first band.
TEST_F(HostStepsTest, CanBeStoppedFromTheStartAndOnlyByWhatIsSaidThen) {
    const TestPicture picture = LargePicture();
    FrameSettings frame = WholeFrame(picture);
    frame.contrastOptimisationOn = 1;
    ASSERT_EQ(PrepareDelivery(MakeOrder(picture, frame)), "");
    // Set before the start, which has to drop it: an old wish to stop must not end a delivery that
    // begins later.
    SetProgressAborted(true);  // the person has stopped something in the main window
    ASSERT_EQ(Call(kStartStep), kHostDone);
    EXPECT_EQ(Receive(), 4);
    Call(kFinishStep);

    ASSERT_EQ(PrepareDelivery(MakeOrder(picture, frame)), "");
    // Already there when the step begins, so the look at the whole image is what gets stopped, and
    // the start itself answers kHostStopped.
    const test::Canceller canceller(1);
    EXPECT_EQ(Call(kStartStep), kHostStopped);
    EXPECT_FALSE(canceller.isOpen);
    EXPECT_TRUE(m_alerts.texts.empty());
}

TEST_F(HostStepsTest, ShowsTheWindowAgainWhenItsImageIsStoppedAtOnce) {
    ASSERT_EQ(PrepareDelivery(MakeOrder(LargePicture())), "");
    // Lives outside `work`, because it has to cancel after the window has closed, while the start
    // prepares the image.
    std::optional<test::Canceller> canceller;
    m_person.work = [&] {
        canceller.reset();
        WritableGeneralSettings().generalReopenQM = 1;
        uint8_t& optimises = CurrentFrame().contrastOptimisationOn;
        // In the first window `windows` is 1 and the option is 0. That window turns it on and
        // cancels the preparation it causes. In the second `windows` is 2, so the option must
        // still be 1; it is turned off and the delivery succeeds.
        EXPECT_EQ(optimises, m_person.windows - 1) << "the work is kept";
        optimises = m_person.windows == 1;
        if (optimises) canceller.emplace(1);
        return true;
    };
    Call(kPrepareStep);
    EXPECT_EQ(Call(kStartStep), kHostDone);
    EXPECT_EQ(m_person.windows, 2);
    EXPECT_EQ(Receive(), 4);
    Call(kFinishStep);
    EXPECT_TRUE(m_alerts.texts.empty());
}

TEST_F(HostStepsTest, TellsThatAPictureIsCutOff) {
    // Larger than what is read ahead.
    const DeliveryOrder order = MakeOrder(TestPicture(4000, 4000, 3, 8));
    ASSERT_EQ(PrepareDelivery(order), "");
    ASSERT_EQ(Call(kStartStep), kHostDone);
    // Cut only after the start, so that the file could still be opened. Of 4000 * 4000 * 3 =
    // 48,000,000 bytes of samples fewer than 2,000,000 are left.
    std::filesystem::resize_file(order.picture, 2'000'000);
    while (Call(kContinueStep) == kHostDone) ASSERT_NE(m_record.data, nullptr);
    EXPECT_EQ(m_record.data, nullptr);
    // One alert for the whole delivery, not one for each band that is missing.
    ASSERT_EQ(m_alerts.texts.size(), 1);
    EXPECT_EQ(Call(kFinishStep), kHostDone);
}

// A host that kept the block of another run has nothing that could go on.
TEST_F(HostStepsTest, StartsAfreshWithAForeignBlock) {
    ASSERT_EQ(PrepareDelivery(MakeOrder(LargePicture())), "");
    ASSERT_EQ(Call(kStartStep), kHostDone);
    // Flipping one bit is enough for the engine to take the block for another's.
    m_data->cookie ^= 1;
    EXPECT_EQ(Call(kContinueStep), kHostStopped);
}

TEST_F(HostStepsTest, DeliversABatchOfFramesOneByOne) {
    // Begins as a person does: with a picture that was used last.
    ASSERT_EQ(PrepareDelivery(MakeOrder(TestPicture(300, 200, 3, 8))), "");
    m_person.work = [] {
        WritableGeneralSettings().saveFileBatch = 1;
        // With no window wanted after the batch, acquireAgain has to be 0 after the last finish as
        // well.
        WritableGeneralSettings().generalReopenQM = 0;
        gFrameList = {CurrentFrame(), CurrentFrame(), CurrentFrame()};
        int width = 0;
        // The widths are 1/3, 2/3 and 3/3 of 300 columns, so 100, 200 and 300 columns tell which
        // frame was delivered.
        for (FrameSettings& frame : gFrameList) frame.frameRect = {0, 0, ++width / 3.0, 0.5};
        return true;
    };
    Call(kPrepareStep);  // gives up the batch of one
    for (int frame = 1; frame <= 3; ++frame) {
        SCOPED_TRACE(frame);
        ASSERT_EQ(Call(kStartStep), kHostDone);
        EXPECT_EQ(m_record.columns, frame * 100);
        EXPECT_EQ(m_record.acquireAgain, frame < 3);
        EXPECT_EQ(Receive(), 1);
        // Holds for the third frame too: the batch ends with the finish, not with the last band.
        EXPECT_EQ(m_person.batchesEnded, 0);
        EXPECT_EQ(Call(kFinishStep), kHostDone);
        EXPECT_EQ(m_record.acquireAgain, frame < 3);
    }
    EXPECT_EQ(m_person.windows, 1);
    EXPECT_EQ(m_person.splashesClosed, 3) << "also by starts without windows";
    EXPECT_EQ(m_person.batchesEnded, 1);
}

TEST_F(HostStepsTest, GoesOnWithABatchWhenThePersonOpensAnotherPictureMeanwhile) {
    PrepareBatch(TestPicture(30, 20, 3, 8));
    // 50 columns wide against 30 for the picture of the batch, so the width in the record shows
    // which of them was delivered.
    test::WriteTiff(File("other.tif"), TestPicture(50, 40, 3, 8));
    // PrepareBatch has already started frame 1. Each round receives the frame before, then starts
    // its own.
    for (int frame = 2; frame <= 3; ++frame) {
        Receive();
        Call(kFinishStep);
        // The program begins with the picture used last, and gives up what it finds.
        ASSERT_TRUE(OpenPreferenceFile() && OpenSessionFile("picture.tif"));
        ForgetFrameBatch();
        // Makes the other picture the one used last, which the next start must not take for that
        // of the batch.
        ASSERT_TRUE(SourceOpenImage(File("other.tif")) && SaveImageSourceChoice());
        CloseCurrentImage();
        // Empties the choice in memory, so that the check below can only pass if the start brings
        // it back with the batch.
        ChooseFilmBase({});
        gSessionFile.Close();
        gPreferenceFile.Close();

        ASSERT_EQ(Call(kStartStep), kHostDone);
        EXPECT_TRUE(gChosenFilmBase) << "its tones were set with it";
        EXPECT_EQ(m_record.columns, 30);
        EXPECT_EQ(m_record.acquireAgain, frame < 3);
    }
    EXPECT_EQ(m_person.windows, 1);
}

TEST_F(HostStepsTest, AllFramesOfABatchHaveWhatWasChosenInTheirWindow) {
    // Writes a profile that differs from the others in its gamma, so that a frame converted with
    // the wrong one gets other samples. Answers the whole path, which is what the settings are
    // given.
    const auto install = [this](const std::string& name, double gamma) {
        WorkingSpace space;
        space.gamma = gamma;
        SaveFileAtomically(File(name), BuildRgbProfile(name, space).Serialize());
        return File(name);
    };
    const std::string scanner = install("scanner.icc", 1.4), film = install("film.icc", 1.8),
                      kodachrome = install("kodachrome.icc", 2.6),
                      working = install("working.icc", 2.2);
    GeneralSettings& settings = WritableGeneralSettings();
    const auto useFilm = [&] {
        // The image profile is assigned last, since the choice between the two scan profiles
        // depends on the kind of original.
        SaveTransparencyFlag(gSessionFile, true);
        SetOriginalKind({.transparent = true});
        AssignImageProfile();
    };
    const struct {
        const char* name;
        std::function<void()> choose;
    } kChoices[] = {
        {"nothing", [] {}},
        {"film", useFilm},
        {"Kodachrome",
         [&] {
             useFilm();
             SetKodachromeMode(true);
         }},
        {"another working space", [&] { StoreText(settings.cmsProfileInternal, scanner); }},
        {"its own profile",
         [&] {
             // Taken before the setting changes, because FollowProfileRules needs the old rules to
             // see what is different.
             const ProfileRules before = GetProfileRules();
             settings.cmsInputToInternal = kEmbeddedInput;
             FollowProfileRules(before);
         }},
        {"negative", [&] { settings.internalNegative = 1; }},
        {"ends of the film",
         [&] {
             settings.internalNegative = 1;
             // The upper ends differ between the channels, which sets the result apart from that
             // of the plain negative above.
             ChooseFilmBase(FilmLevels{1, 200, 1, 210, 1, 220, 1, 230});
         }},
        {"mixture of grey",
         [] {
             CurrentFrame().imageKind = 0;
             WritableGreyConversionSettings().mode = kWeightedGrey;
             WritableGreyConversionSettings().weights = {1, 0, 0};
             PrepareGreyConversion();
         }},
        {"colour filter",
         [&] {
             CurrentFrame().imageKind = 0;
             settings.specialColourFilter = 2;
         }},
        {"gamma", [&] { settings.generalGammaR = settings.generalGammaT = 1.3F; }},
    };
    TestPicture picture(60, 40, 3, 8);
    // The product is taken modulo 180 first, so the samples run from 30 to 209: i = 26 gives 182 %
    // 180 = 2 and thus 32. As 7 and 180 have no common factor, all 180 values occur.
    for (size_t i = 0; i < picture.samples.size(); ++i)
        picture.samples[i] = static_cast<uint16_t>(30 + i * 7 % 180);
    const auto receive = [&] {
        std::string samples;
        while (Call(kContinueStep) == kHostDone && m_record.data) {
            // Refers to the record itself, so it is valid only until the next continue. Bottom and
            // right lie just outside the band.
            const HostRect& band = m_record.band;
            // Collects one byte per sample, plane after plane. The distances come from the record,
            // so it makes no difference whether the planes are interleaved or lie one behind the
            // other.
            for (int plane = 0; plane < m_record.planes; ++plane)
                for (int y = 0; y < band.bottom - band.top; ++y)
                    for (int x = 0; x < band.right - band.left; ++x)
                        samples += static_cast<const char*>(
                            m_record.data)[plane * m_record.planeBytes + y * m_record.rowBytes +
                                           x * m_record.columnBytes];
        }
        return samples;
    };
    std::set<std::string> different;
    for (const auto& choice : kChoices) {
        SCOPED_TRACE(choice.name);
        // Undoes the choice of the round before; `settings` refers to the global ones that the
        // engine reads.
        settings = {};
        ASSERT_EQ(PrepareDelivery(MakeOrder(picture)), "");
        // The choice comes after the common profiles, as it may replace them, and before the
        // transforms, which are built from it. The frames are copied last, since some choices
        // change the current frame.
        m_person.work = [&] {
            settings.saveFileBatch = 1;
            settings.cmsInputToInternal = kProfileInput;
            StoreText(settings.cmsProfileInternal, working);
            StoreText(settings.cmsProfileScanR, scanner);
            StoreText(settings.cmsProfileScanT, film);
            StoreText(settings.cmsProfileKodachrome, kodachrome);
            AssignImageProfile();
            choice.choose();
            SetupColorTransforms();
            gFrameList = {CurrentFrame(), CurrentFrame(), CurrentFrame()};
            return true;
        };
        Call(kPrepareStep);
        ASSERT_EQ(Call(kStartStep), kHostDone);
        const std::string first = receive();
        // A choice that delivers the same samples as an earlier one had no effect, and comparing
        // the later frames would then prove nothing.
        EXPECT_TRUE(different.insert(first).second);
        Call(kFinishStep);
        for (int frame = 2; frame <= 3; ++frame) {
            ASSERT_EQ(Call(kStartStep), kHostDone);
            // The first frame is delivered by the session with the window, these by starts that
            // have to find the choices again by themselves.
            EXPECT_TRUE(receive() == first) << frame;
            Call(kFinishStep);
        }
        // Not part of the general settings reset above, so film would stay chosen in the next
        // round.
        WritableOriginalKind() = {};
    }
}

TEST_F(HostStepsTest, LeavesTheFramesOfABatchWhereTheyWerePut) {
    test::ScanScene scene(45, 40, 300, {12, 12, 12});
    // A picture within the scene gives automatic framing something to find other than the frames
    // set below.
    scene.DrawPicture({22, 20, 35, 23}, {60, 60, 60}, {230, 230, 230}, 3);
    ASSERT_EQ(PrepareDelivery(MakeOrder(test::MakePicture(scene.Scan()))), "");
    m_person.work = [] {
        WritableGeneralSettings().saveFileBatch = WritableGeneralSettings().autoFrameWithADF = 1;
        gFrameList = {CurrentFrame(), CurrentFrame()};
        for (FrameSettings& frame : gFrameList) frame.frameRect = {0.1, 0.1, 0.5, 0.5};
        return true;
    };
    Call(kPrepareStep);
    for (int frame = 1; frame <= 2; ++frame) {
        ASSERT_EQ(Call(kStartStep), kHostDone);
        EXPECT_EQ(m_record.columns, 150) << frame;
        Call(kFinishStep);
    }
    // The option is passed over for the batch but stays on for the person.
    EXPECT_EQ(gGeneralSettings.autoFrameWithADF, 1);
}

TEST_F(HostStepsTest, GivesABatchUpWhenTheHostIsDone) {
    ASSERT_EQ(PrepareDelivery(MakeOrder(TestPicture(30, 20, 3, 8))), "");
    m_person.work = [] {
        WritableGeneralSettings().saveFileBatch = 1;
        gFrameList = {CurrentFrame(), CurrentFrame()};
        return true;
    };
    Call(kPrepareStep);
    ASSERT_EQ(Call(kStartStep), kHostDone);
    EXPECT_EQ(m_record.acquireAgain, 1);
    Call(kFinishStep);
    // The host is done with two frames announced and one delivered, and the second is dropped. The
    // next start therefore opens a window, which counts as the second.
    Call(kFinalizeStep);
    m_person.work = nullptr;  // cancels
    EXPECT_EQ(Call(kStartStep), kHostStopped);
    EXPECT_EQ(m_person.windows, 2);
    EXPECT_EQ(m_record.acquireAgain, 0);
}

TEST_F(HostStepsTest, EndsABatchThatIsStopped) {
    const struct {
        const char* name;
        std::function<void()> stop;
    } kWays[] = {
        {"by the host",
         [&] {
             // Answers 1 at the first band. It is taken out again afterwards, or it would also
             // stop the batches of the other ways.
             m_record.advanceState = [](AcquireRecord*) { return int16_t{1}; };
             EXPECT_EQ(Call(kContinueStep), kHostStopped);
             m_record.advanceState = nullptr;
         }},
        {"by the person",
         [&] {
             const test::Canceller canceller(1);
             Receive();
         }},
        {"by a failure",
         [&] {
             // Thrown through the engine from the host's callback; the step has to turn it into an
             // answer and not let it out.
             m_record.advanceState = [](AcquireRecord*) -> int16_t { throw std::bad_alloc(); };
             EXPECT_EQ(Call(kContinueStep), kHostStopped);
             m_record.advanceState = nullptr;
         }},
    };
    for (const auto& way : kWays) {
        SCOPED_TRACE(way.name);
        // PrepareBatch expects exactly one window, and the rounds share one Person.
        m_person.windows = 0;
        PrepareBatch(LargePicture());
        way.stop();
        Call(kFinishStep);
        EXPECT_EQ(m_record.acquireAgain, 1) << "for the window";
        m_person.work = nullptr;  // cancels
        EXPECT_EQ(Call(kStartStep), kHostStopped);
        // The start after the stop opens the window instead of delivering frame 2.
        EXPECT_EQ(m_person.windows, 2);
        EXPECT_EQ(m_person.batchesEnded, 0);
    }
}

TEST_F(HostStepsTest, EndsABatchThatCantBeCountedOn) {
    PrepareBatch(TestPicture(30, 20, 3, 8));
    Receive();
    Call(kFinishStep);
    // From here on the start can't store how far the batch has come. It lasts until the end of the
    // test, so the window below opens under the same shortage.
    const test::SmallFiles disk(1000);
    EXPECT_EQ(Call(kStartStep), kHostStopped) << "the host would get the same frame for ever";
    EXPECT_EQ(m_record.acquireAgain, 0);
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>{LoadString(60303)});
    EXPECT_EQ(GetDeliveryProblem(), LoadString(60303));
    m_person.work = nullptr;
    Call(kPrepareStep);
    // Cancelled by the person, which is no problem to report, so the text of the failed start has
    // to be gone.
    Call(kStartStep);
    EXPECT_EQ(GetDeliveryProblem(), "");
    EXPECT_EQ(m_person.windows, 2) << "the person can make room";
}

TEST_F(HostStepsTest, TellsWhenTheSessionCantBeSaved) {
    m_person.work = [] {
        gFrameList.resize(1001, CurrentFrame());  // more than a store takes
        // The person cancels, and still the session is saved and the failure told.
        return false;
    };
    PrepareWindows();
    EXPECT_EQ(Call(kStartStep), kHostStopped);
    EXPECT_EQ(m_person.windows, 1);
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>{LoadString(60303)});

    // The store has other frames than those that the person wants.
    m_person.work = [] {
        gFrameList.resize(1001, CurrentFrame());
        // The assignment is also the answer: 1 becomes true, so the frames are to be delivered.
        return WritableGeneralSettings().saveFileBatch = 1;
    };
    EXPECT_EQ(Call(kStartStep), kHostStopped);
    EXPECT_EQ(m_record.acquireAgain, 0);
}

TEST_F(HostStepsTest, TellsWhyASessionEndsByItself) {
    PrepareWindows();
    // The return type has to be written out, as a body that only throws would make it void, which
    // doesn't fit `work`.
    m_person.work = []() -> bool { throw std::bad_alloc(); };
    EXPECT_EQ(Call(kStartStep), kHostStopped);
    EXPECT_EQ(m_alerts.texts, std::vector<std::string>{LoadString(210)});
    EXPECT_EQ(GetDeliveryProblem(), LoadString(210));
}

// A host may be open all day, and another program only at its beginning.
TEST_F(HostStepsTest, HasTheStoresForItselfWhenTheOtherProgramIsClosed) {
    PrepareWindows();
    ASSERT_TRUE(OpenPreferenceFile());
    const std::string path = gPreferenceFile.Path();
    // Opened only to learn the path. It has to be closed again before `other` can take the file.
    gPreferenceFile.Close();
    ResourceFile other;
    ASSERT_TRUE(other.Open(path));
    const auto isStored = [&] {
        bool answer = false;
        m_person.work = [&] {
            // Asked while the window is open, because that is when the session has its stores.
            answer = gPreferenceFile.IsStored();
            return false;
        };
        EXPECT_EQ(Call(kStartStep), kHostStopped);
        return answer;
    };
    EXPECT_FALSE(isStored());
    EXPECT_FALSE(isStored());
    // Two sessions have run by now, so the same text is there twice.
    EXPECT_EQ(m_alerts.texts, std::vector(2, LoadString(219))) << "in each session";
    other.Close();
    // The same process gets the store back without a restart, since each session tries anew.
    EXPECT_TRUE(isStored());
}

TEST_F(HostStepsTest, TellsOnlyTheMainWindowThatItsPictureIsOpenElsewhere) {
    PrepareWindows();
    ASSERT_TRUE(OpenSessionFile("picture.tif"));
    const std::string path = gSessionFile.Path();
    gSessionFile.Close();
    ResourceFile other;
    ASSERT_TRUE(other.Open(path));
    // "QMAp" has to come first: it brings the only alert. The list is never emptied, so finding a
    // single text after the other two hosts shows that they added none.
    for (const char* const host : {"QMAp", "VIVo", "RKAp"}) {
        m_record.hostSignature = MakeFourCharCode(host);
        EXPECT_EQ(Call(kStartStep), kHostStopped);
        EXPECT_EQ(m_alerts.texts, std::vector{LoadString(60308)}) << host;
    }
}

}  // namespace
}  // namespace qm
