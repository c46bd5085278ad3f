/*
 * Opens pictures as the program does and checks what is remembered about them from one run to the
 * next. Opening describes the file, enters it in the list of recent pictures kept in the
 * preference file, and connects it with a store of its own for frames, choices and other work. The
 * tests share the program's global state: the current image, the source list, the settings, the
 * preference file and the session file. Stores are opened after their picture and closed before
 * another is opened. A new run is imitated by clearing the globals and reading the list again from
 * disk.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "engine/base/alerts.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/product_version.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/film/film_stores.h"
#include "engine/formats/orientation_tag.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/stored_work.h"
#include "engine/image/image_error.h"
#include "engine/image/transfer_function.h"
#include "engine/pipeline/final_image.h"
#include "engine/pipeline/path_resources.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "engine/source/source_session.h"
#include "platform/base/files.h"
#include "support/data_home.h"
#include "support/failing_reads.h"
#include "support/grey_profile.h"
#include "support/no_open_files.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Counts the messages instead of showing them.
class SilentAlerts : public AlertSink {
 public:
    // Sinks can be nested: the previous one is kept and put back by the destructor. A test may
    // therefore install a second counter over that of the fixture, provided they are destroyed in
    // reverse order.
    SilentAlerts() : m_before(InstallAlertSink(this)) {}
    ~SilentAlerts() override { InstallAlertSink(m_before); }
    int Show(const AlertRequest& request) override {
        ++count;
        // Both parts of the message are joined, so tests can look at the beginning, where a
        // picture's name stands, and at the end, where the advice stands.
        last = request.text + request.secondText;
        return answer;
    }
    int count = 0;
    int answer = 1;
    std::string last;

 private:
    AlertSink* m_before;
};

// Gives each test a data folder of its own and the state of a freshly started program. The data
// home is the first member: it exists before the constructor's body opens the preference file, and
// it goes last, after the destructor's body has closed that file.
class ImageSourceTest : public testing::Test {
 protected:
    // The start is in a separate function because ASSERT_TRUE returns from the function it stands
    // in, which a constructor doesn't allow.
    ImageSourceTest() { StartAgain(); }
    std::string SaveProfile(const char* name, StandardSpace space) const {
        const std::string path = m_home.Folder().File(name);
        SaveFileAtomically(path, GetStandardProfile(space).GetProfileBytes());
        return path;
    }
    ~ImageSourceTest() override {
        // The globals outlive the fixture. What still refers to files in the data home is let go
        // first, and then the lists and settings are emptied, so that the next test doesn't
        // inherit a picture or a profile path.
        CloseCurrentImage();
        gPreferenceFile.Close();
        ForgetStoreCopies();
        WritableSourceList() = {};
        WritableGeneralSettings() = {};
        WritableOriginalKind() = {};
    }

    // As the next run of the program finds things.
    void StartAgain() {
        // The global state is emptied before the list is built, so what appears in it afterwards
        // comes from the preference file. The session file isn't touched: a test that has it open
        // closes it before calling this.
        WritableCurrentImage() = {};
        WritableSourceList() = {};
        gPreferenceFile.Close();
        ASSERT_TRUE(OpenPreferenceFile());
        BuildSourceList();
    }
    std::string MakePicture(const std::string& name, int resolution = 300, int width = 30,
                            int height = 20) {
        const std::string path = m_home.Folder().File(name);
        // Names may contain folders, such as "other/8.tif", which are created on the way.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        TiffDirectory tags;
        tags.SetTagFromInt(kTagXResolution, resolution);
        test::WriteTaggedPicture(path, tags, width, height);
        return path;
    }
    // Rebuilds the list first, which is when deleted pictures drop out. The names come in the
    // order of the list, the oldest first.
    std::vector<std::string> ListedNames() {
        BuildSourceList();
        std::vector<std::string> names;
        for (const SourceListEntry& entry : gSourceList.entries) {
            // Pictures have indexes from 1. The other entries, such as the command for opening an
            // image, are left out.
            if (entry.index > 0) names.push_back(entry.product.Text());
        }
        return names;
    }
    static SourceListEntry Request(int16_t index) {
        SourceListEntry entry;
        entry.index = index;
        return entry;
    }

    test::DataHome m_home;
    SilentAlerts m_alerts;
};

TEST(ResolutionSteps, DoubleUpToFiveTimesThePicture) {
    using Steps = std::vector<int32_t>;
    // Steps double from 50, or from a lower horizontal resolution, and the picture's own
    // resolution is put in as well. At 400 it therefore appears twice, so the list isn't strictly
    // ascending. The end is five times the larger resolution, as 300 gives 1500, but 4000 and
    // above end with themselves. Pictures of at most 50 in both directions have a single step.
    const struct {
        uint32_t x;
        uint32_t y;
        Steps expected;
    } cases[] = {
        {300, 300, {50, 100, 200, 300, 400, 800, 1500}},
        {400, 400, {50, 100, 200, 400, 400, 800, 1600, 2000}},
        {4000, 4000, {50, 100, 200, 400, 800, 1600, 3200, 4000}},
        {40, 40, {40}},
        {50, 50, {50}},
        {60, 30, {50, 60, 100, 200, 300}},
        {30, 60, {30, 60, 60, 120, 240, 300}},
        {32767, 32767, {50, 100, 200, 400, 800, 1600, 3200, 6400, 12800, 25600, 32767}},
    };
    for (const auto& [x, y, expected] : cases) {
        ImageInfo info;
        info.xResolution = x;
        info.yResolution = y;
        EXPECT_EQ(BuildResolutionSteps(info), expected) << x << " x " << y;
    }
}

TEST_F(ImageSourceTest, DescribesThePictureForFrames) {
    ASSERT_TRUE(SourceOpenImage(MakePicture("one.tif", 300, 600, 900)));
    EXPECT_EQ(gFrameSource.xResolution, 300);
    // 600 x 900 pixels at 300 per inch make 2 x 3 inches.
    EXPECT_DOUBLE_EQ(gFrameSource.preview.imageWidth, 2);
    EXPECT_DOUBLE_EQ(gFrameSource.preview.imageHeight, 3);
    EXPECT_EQ(gFrameSource.displayName, "one.tif");
    EXPECT_EQ(MaximumScalePercent(gCurrentImage), 200);
    EXPECT_EQ(SourceGetDeviceModel(), 4);

    // Without a resolution pictures have a usable size all the same.
    TiffDirectory tags;
    // The tag is present but holds 0/1, which would otherwise lead to a division by zero. 72
    // pixels per inch take its place, so a height of 36 pixels becomes half an inch.
    tags.SetTagFromRatio(kTagXResolution, 0, 1);
    const std::string path = m_home.Folder().File("none.tif");
    test::WriteTaggedPicture(path, tags, 72, 36);
    ASSERT_TRUE(SourceOpenImage(path));
    EXPECT_EQ(gFrameSource.xResolution, 72);
    EXPECT_DOUBLE_EQ(gFrameSource.preview.imageHeight, 0.5);
    EXPECT_EQ(gCurrentImage.storedScan.deviceModel, 0);

    // Scans say which scanner made them.
    tags.SetMakerNoteValue(kNoteDeviceFamily, 0, 2);
    tags.SetMakerNoteValue(kNoteDeviceModel, 0, 8700);
    // The same path is written again and opened again, so the description has to come from the
    // file as it is now and not from what was read before.
    test::WriteTaggedPicture(path, tags, 72, 36);
    ASSERT_TRUE(SourceOpenImage(path));
    EXPECT_EQ(gCurrentImage.storedScan.deviceFamily, 2);
    EXPECT_EQ(gCurrentImage.storedScan.deviceModel, 8700);
}

TEST_F(ImageSourceTest, GivesInfraredFilesTheResolutionOfTheirScan) {
    // A PSD header by hand: the signature, version 1 and six reserved bytes. The fields of the
    // loop follow as big-endian 16-bit numbers, where "0, 2" is the upper and lower half of a
    // 32-bit height or width.
    std::vector<uint8_t> psd{'8', 'B', 'P', 'S', 0, 1, 0, 0, 0, 0, 0, 0};
    for (const int value : {1, 0, 2, 0, 2, 8, 1}) {  // 1 channel, 2 x 2 pixels, 8 bits, grey
        AppendField(psd, static_cast<uint16_t>(value), std::endian::big);
    }
    // The 12 zero bytes are the lengths of three empty sections, the next 2 say that samples
    // aren't compressed, and the last 4 are the samples of 2 x 2 pixels.
    psd.resize(psd.size() + 12 + 2 + 4);  // empty sections and plain samples
    const std::string path = m_home.Folder().File("scan.iri");
    ASSERT_TRUE(SaveFileAtomically(path, psd));
    CurrentImage image;
    ASSERT_EQ(DescribeImageFile(path, image), kNoImageError);
    // The file holds no resolution, so by itself it gets 72. Once the current image is a scan with
    // infrared data, its 4000 are taken over. The description of a file thus depends on the
    // picture that is open at the time.
    EXPECT_EQ(image.info.info.xResolution, 72u);
    WritableCurrentImage().hasInfrared = true;
    WritableCurrentImage().info.sourceResolution = 4000;
    ASSERT_EQ(DescribeImageFile(path, image), kNoImageError);
    EXPECT_EQ(image.info.info.xResolution, 4000u);
}

TEST_F(ImageSourceTest, KeepsTheImageWhenAnotherCannotBeOpened) {
    const std::string path = MakePicture("one.tif");
    ASSERT_TRUE(SourceOpenImage(path));
    const std::string damaged = m_home.Folder().File("damaged.tif");
    // The first three bytes of a TIFF header and nothing more, so the format is recognised and the
    // reading fails.
    std::ofstream(damaged) << "II*";
    // Borrowing fails without a message, while opening shows one for each failure. The two failed
    // openings below account for both alerts.
    EXPECT_FALSE(BorrowImage(damaged));
    EXPECT_EQ(m_alerts.count, 0);
    EXPECT_FALSE(SourceOpenImage(damaged));
    EXPECT_FALSE(SourceOpenImage(m_home.Folder().File("missing.tif")));
    EXPECT_EQ(m_alerts.count, 2);
    EXPECT_TRUE(m_alerts.last.starts_with("missing.tif"));
    // A failed opening changes neither the current image nor the list. The new picture must be
    // described successfully before the old one is replaced.
    EXPECT_EQ(gCurrentImage.path, path);
    EXPECT_EQ(ListedNames(), std::vector<std::string>{"one.tif"});
}

TEST_F(ImageSourceTest, SaysWhyAPictureIsNotOpened) {
    const std::string path = MakePicture("one.tif");
    gPreferenceFile.Close();  // as on a full disk
    // Takes over from the fixture's sink until the end of the test, so the counts here start at 0.
    const SilentAlerts alerts;
    EXPECT_FALSE(SourceOpenImage(path));
    EXPECT_EQ(SourceStartSession({}, {.path = path}), SourceStart::kFailed);
    EXPECT_EQ(alerts.count, 2);
    EXPECT_TRUE(alerts.last.starts_with("one.tif")) << alerts.last;

    // Earlier versions stored masks until nothing else had a place.
    ASSERT_TRUE(OpenPreferenceFile());
    // The masks are added in one batch, which is committed once after the loop. The loop ends when
    // the file refuses another resource, so the number needed isn't fixed here.
    ResourceBatch batch(gPreferenceFile);
    for (int32_t id = 1; AddResource(gPreferenceFile, kMaskType, id, {}, "");) ++id;
    ASSERT_TRUE(batch.Commit());
    // A list that can't take another entry is a failure of its own. The message must tell the
    // person what can be deleted, since trying again wouldn't help.
    EXPECT_FALSE(SourceOpenImage(path));
    EXPECT_TRUE(alerts.last.ends_with("Delete those that you no longer need.")) << alerts.last;
}

// People who are told that a sound picture is damaged may delete it.
TEST_F(ImageSourceTest, CallsNoPictureDamagedThatItMayNotOpen) {
    if (!test::NoOpenFiles::kIsPossible) GTEST_SKIP() << "the sanitizer needs files";
    CurrentImage image;
    for (const char* const name : {"a.jpg", "a.nef"}) {
        const std::string path = m_home.Folder().File(name);
        ASSERT_TRUE(SaveFileAtomically(path, "no picture"));
        // The file is readable at this point and its content is wrong. The same file is described
        // again below while files can't be opened, so the two answers differ by the cause alone.
        const ImageError damaged = DescribeImageFile(path, image);
        EXPECT_TRUE(damaged == kReadBadData || damaged == kReadUnknownRaw) << name;
        // From here to the end of the pass through the loop no file can be opened. It must not be
        // declared earlier, or writing the file and the first description would fail too.
        const test::NoOpenFiles noPermission;
        EXPECT_EQ(DescribeImageFile(path, image), kCannotOpenImageFile) << name;
    }
    EXPECT_EQ(DescribeImageFile(m_home.Folder().File("b.jpg"), image), kImageFileDeleted);
}

TEST_F(ImageSourceTest, ListsTheLastSixPictures) {
    for (const char* name : {"1.tif", "2.tif", "3.tif", "4.tif", "5.tif", "6.tif"})
        ASSERT_TRUE(SourceOpenImage(MakePicture(name)));
    // A picture that is listed already moves to the end instead of being entered twice. Thus 3.tif
    // survives the next pictures, although it was opened early.
    EXPECT_EQ(AddRecentImage(m_home.Folder().File("3.tif")).wasListed, true);
    ASSERT_TRUE(SourceOpenImage(MakePicture("7.tif")));
    EXPECT_TRUE(GetFileStatus(GetStorePath("1.tif"))) << "nobody knows yet whether 7 can be shown";
    // Opening lets the list grow to seven; the oldest entry and its store go in this separate
    // step. The caller takes it once the new picture has proved usable.
    DropOldestImages();
    EXPECT_EQ(ListedNames(),
              (std::vector<std::string>{"2.tif", "4.tif", "5.tif", "6.tif", "3.tif", "7.tif"}));
    EXPECT_FALSE(GetFileStatus(GetStorePath("1.tif"))) << "nobody has worked on it";
    EXPECT_TRUE(GetFileStatus(GetStorePath("2.tif")));

    // Deleted pictures go; those on a disk that isn't there stay.
    const std::string other = MakePicture("other/8.tif");
    ASSERT_TRUE(SourceOpenImage(other));
    DropOldestImages();
    // 5.tif is missing from a folder that exists, so it was deleted and leaves the list. For 8.tif
    // the whole folder is missing, which looks like a disk that isn't connected, and the entry
    // stays. 2.tif had gone before, as the oldest of seven.
    std::filesystem::remove(m_home.Folder().File("5.tif"));
    std::filesystem::rename(m_home.Folder().File("other"), m_home.Folder().File("away"));
    StartAgain();
    EXPECT_EQ(ListedNames(),
              (std::vector<std::string>{"4.tif", "6.tif", "3.tif", "7.tif", "8.tif"}));
    EXPECT_EQ(GetRecentImagePath(5), other);
    std::filesystem::create_directory(m_home.Folder().File("other"));
    EXPECT_EQ(ListedNames().size(), 5u)
        << "where a disk appears, there is an empty folder without it";
}

// It opens by itself when the disk of the last picture is away.
TEST_F(ImageSourceTest, GivesTheSamplePictureNobodysPlace) {
    std::vector<std::string> names;
    for (const char* name : {"1.tif", "2.tif", "3.tif", "4.tif", "5.tif", "6.tif"}) {
        ASSERT_TRUE(SourceOpenImage(MakePicture(name)));
        names.emplace_back(name);
    }
    // The sample becomes the seventh entry, and none of the six pictures is dropped for it. When a
    // picture is opened again, the sample leaves the list and the six remain in their order.
    ASSERT_EQ(SourceStartSession(Request(kOpenSampleImage), {}), SourceStart::kStarted);
    DropOldestImages();
    std::vector<std::string> withSample = names;
    withSample.push_back("QM_CalImage.jpg");
    EXPECT_EQ(ListedNames(), withSample);
    ASSERT_TRUE(SourceOpenImage(m_home.Folder().File("6.tif")));
    DropOldestImages();
    EXPECT_EQ(ListedNames(), names);
}

TEST_F(ImageSourceTest, KeepsWhatJobsNeedOfPicturesThatLeaveTheList) {
    const std::string queued = MakePicture("queued.tif");
    ASSERT_TRUE(SourceOpenImage(queued));
    // A cloning resource is put straight into the store, in place of work done in the program. Its
    // value doesn't matter to the test, just that the store holds one.
    const uint8_t cloned = 1;
    ResourceFile store;
    ASSERT_TRUE(store.Open(FindPictureStore(queued)));
    ASSERT_TRUE(AddResource(store, kCloningType, 1, {&cloned, 1}, ""));
    store.Close();
    // With queued.tif these are eight pictures, so the two oldest leave the list. queued.tif has
    // cloning data and keeps its store; other.tif has nothing worth keeping and loses it.
    for (const char* name : {"other.tif", "1.tif", "2.tif", "3.tif", "4.tif", "5.tif", "6.tif"})
        ASSERT_TRUE(SourceOpenImage(MakePicture(name)));
    DropOldestImages();
    EXPECT_EQ(ListedNames().size(), 6u);
    EXPECT_TRUE(GetFileStatus(FindPictureStore(queued)));
    EXPECT_EQ(FindPictureStore(m_home.Folder().File("other.tif")), "");
}

TEST_F(ImageSourceTest, KnowsAPictureThatIsReachedThroughALink) {
    const std::string path = MakePicture("pictures/one.tif");
    ASSERT_TRUE(SourceOpenImage(path));
    const std::string link = m_home.Folder().File("link");
    // The link is to the folder, so both paths end in the same file name. The entry is found by
    // the file it leads to, and its path is replaced by the one used last.
    std::filesystem::create_directory_symlink(std::filesystem::path(path).parent_path(), link);
    ASSERT_TRUE(SourceOpenImage(link + "/one.tif"));
    EXPECT_EQ(GetRecentImagePath(1), link + "/one.tif");
    // A second name in the same folder is a picture of its own.
    std::filesystem::create_hard_link(path, m_home.Folder().File("pictures/two.tif"));
    ASSERT_TRUE(SourceOpenImage(m_home.Folder().File("pictures/two.tif")));
    EXPECT_EQ(ListedNames(), (std::vector<std::string>{"one.tif", "two.tif"}));
    // The path through the real folder still finds the first entry, although the list now holds
    // the one through the link.
    EXPECT_EQ(FindSourceListEntry(path), 1);
}

TEST_F(ImageSourceTest, TellsWhichPicturesHoldWork) {
    // Two pictures with the same name but different widths. The second isn't opened here and must
    // not be credited with the work on the first, as the check after the store is closed shows.
    const std::string path = MakePicture("one.tif"), other = MakePicture("other/one.tif", 300, 40);
    EXPECT_FALSE(HoldsPictureWork(path));
    ASSERT_TRUE(SourceOpenImage(path));
    ASSERT_TRUE(OpenPictureStore());
    const std::string file = gSessionFile.Path();
    EXPECT_EQ(ListPictureStores(), std::vector<std::string>{file});
    FrameSettings frame;
    frame.version = kFrameSettingsVersion;
    // A frame that equals the remembered one is as the program made it and isn't work. Frames are
    // compared with this record, so it has to be written before the question can be answered with
    // no.
    RememberUntouchedFrame(gSessionFile, frame);
    SaveFrameList({frame}, gSessionFile, GetFrameListType({}));
    EXPECT_FALSE(HoldsPictureWork(path));
    // A camera raw picture may have been developed without a change of its frame.
    constexpr FourCharCode kDevelopment = MakeFourCharCode("maCD");
    constexpr uint8_t kBySelf[] = {1}, kByHand[] = {2};
    // The same resource, id 128, stands for a development in both cases and its content decides.
    // With the first content remembered as untouched there is no work; the second content is a
    // change by hand.
    AddResource(gSessionFile, kDevelopment, 128, kBySelf, "");
    RememberUntouchedFrame(gSessionFile, frame);
    EXPECT_FALSE(HoldsPictureWork(path));
    AddResource(gSessionFile, kDevelopment, 128, kByHand, "");
    EXPECT_TRUE(HoldsPictureWork(path));
    AddResource(gSessionFile, kDevelopment, 128, kBySelf, "");
    // The development is back to its untouched state, so the answer now rests on the second frame
    // alone.
    SaveFrameList({frame, frame}, gSessionFile, GetFrameListType({}));
    EXPECT_TRUE(HoldsPictureWork(path));
    frame.frameRect.width = 1;
    // The changed frame is stored under the type for transparent originals and the list for prints
    // is removed. Work has to be found in whichever list it lies, and also from disk, since the
    // store is closed before the question.
    SaveFrameList({frame}, gSessionFile, GetFrameListType({.transparent = true}));
    RemoveResourceRange(gSessionFile, GetFrameListType({}), 0, 0);
    gSessionFile.Close();
    EXPECT_TRUE(HoldsPictureWork(path));
    EXPECT_FALSE(HoldsPictureWork(other));

    // What can't be read now may hold anything.
    const auto bytes = ReadWholeFile(file);
    std::ofstream(file) << "nobody can read this";
    EXPECT_TRUE(HoldsPictureWork(path));
    EXPECT_TRUE(SaveFileAtomically(file, *bytes));
}

TEST_F(ImageSourceTest, GivesNamesakesStoresOfTheirOwn) {
    // 62 bytes have room in the list, and control characters none in a file's name.
    const std::string names[] = {"one.tif", std::string(70, 'x') + ".tif", "o\nne.tif", "(2).tif"};
    for (const std::string& name : names) {
        std::set<std::string> stores, listed;
        // Three pictures are opened, two of them a second time. Five openings must lead to three
        // stores and three listed names: namesakes are kept apart, and a return finds the store of
        // the first visit.
        for (const char* const folder : {"a/", "b/", "c/", "a/", "b/"}) {
            const std::string path = m_home.Folder().File(folder + name);
            // On the second visit the picture isn't written again. It has to be recognised as the
            // one it was, with its file untouched.
            if (!GetFileStatus(path)) MakePicture(folder + name);
            ASSERT_TRUE(SourceOpenImage(path)) << name;
            ASSERT_TRUE(OpenPictureStore());
            EXPECT_EQ(gSessionFile.Path(), FindPictureStore(path));
            // The listed name may be shortened or made unique, but the display name stays that of
            // the file.
            EXPECT_EQ(gFrameSource.displayName, name) << "files are named after it";
            EXPECT_EQ(GetRecentImagePath(gSourceList.currentIndex), path);
            stores.insert(gSessionFile.Path());
            listed.insert(GetCurrentDeviceName());
            gSessionFile.Close();
        }
        EXPECT_EQ(stores.size(), 3u) << name;
        EXPECT_EQ(listed.size(), 3u) << name;
    }
    EXPECT_EQ(m_alerts.count, 0);
}

TEST_F(ImageSourceTest, KnowsAMovedPictureThatCouldNotBeReadOnce) {
    const std::string path = MakePicture("one.tif"), moved = m_home.Folder().File("two.tif");
    // Reserves a store for the picture without opening it; the claim below writes into it what
    // identifies the picture.
    const std::string name = TakePictureStore(path, {}, false).name;
    const auto claim = [&](int failingRead) {
        ResourceFile store;
        // Makes the read with the given number fail, and has to exist before the claim reads the
        // picture. Whether it happened tells if the claim reads that often.
        const test::FailingRead failure(path, failingRead);
        EXPECT_TRUE(store.Open(GetStorePath(name)) && ClaimPictureStore(store, path));
        return failure.HasHappened();
    };
    // Each read of the claim fails once in turn. The loop ends by itself at the first number that
    // isn't reached any more, so it needs no change when the number of reads does. After each
    // failure the renamed picture must still be found.
    for (int number = 0; claim(number); ++number) {
        std::filesystem::rename(path, moved);
        EXPECT_EQ(FindPictureStore(moved), GetStorePath(name)) << number;
        std::filesystem::rename(moved, path);
    }
}

// They are named after their pictures, and say no more than where these were, or nothing.
TEST_F(ImageSourceTest, AsksWhoseStoresOfEarlierVersionsAre) {
    struct Person : SessionView {
        Person() : before(InstallSessionView(this)) {}
        ~Person() override { InstallSessionView(before); }
        // Stands for the person's answer to the question: frames belong to the picture in the
        // folder "mine".
        bool KeepsFrames(const std::string& path) override {
            return path.find("/mine/") != std::string::npos;
        }
        SessionView* const before;
    } const person;
    int width = 30;
    for (const std::string name : {"known.tif", "silent.tif"}) {
        // The width grows with each picture, so no two of the four have the same content and can
        // be mistaken for copies of one another.
        const std::string mine = MakePicture("mine/" + name, 300, ++width);
        const std::string other = MakePicture("other/" + name, 300, ++width);
        ResourceFile store;
        ASSERT_TRUE(store.Open(GetStorePath(name)));
        // The store lies under the bare file name and holds one frame. For known.tif it also gets
        // the path of the picture it was made for, while silent.tif has nothing to show whose it
        // is.
        AddResource(store, GetFrameListType({}), 128, RecordBytes(FrameSettings()), "");
        if (name == "known.tif")
            AddResource(store, MakeFourCharCode("FPic"), 129,
                        {reinterpret_cast<const uint8_t*>(mine.data()), mine.size()}, "");
        store.Close();
        // The wrong picture comes first. If it took the store, the right one would find nothing
        // afterwards, so both the refusal and the later finding are checked.
        for (const std::string& path : {other, mine}) {
            ASSERT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}),
                      SourceStart::kStarted);
            ASSERT_TRUE(OpenPictureStore());
            EXPECT_EQ(HoldsWork(gSessionFile), path == mine) << path;
            gSessionFile.Close();
        }
    }
}

TEST_F(ImageSourceTest, KeepsTheFramesOfRenamedPictures) {
    constexpr FourCharCode kMark = MakeFourCharCode("Mark");
    // Files are renamed in two passes through names ending in ".new". Otherwise a chain such as a
    // to b and b to e, or an exchange, would overwrite a file that still has to move. The program
    // is told afterwards of the whole set at once.
    const auto rename = [this](std::vector<RenamedFile> renamed) {
        for (auto& [from, to] : renamed) {
            from = m_home.Folder().File(from);
            to = m_home.Folder().File(to);
            std::filesystem::rename(from, to + ".new");
        }
        for (const auto& [from, to] : renamed) std::filesystem::rename(to + ".new", to);
        FollowRenamedFiles(renamed);
    };
    // Each store carries a resource named after the picture it was first made for. The mark under
    // a new name therefore tells whose store came along.
    const auto markOf = [this](const std::string& name) {
        ResourceFile store;
        store.OpenReadOnly(FindPictureStore(m_home.Folder().File(name)));
        return GetResourceNameByIndex(store, kMark, 1).value_or("none");
    };
    for (const char* name : {"a.tif", "b.tif", "c.tif"}) {
        ASSERT_TRUE(SourceOpenImage(MakePicture(name)));
        ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
        AddResource(gSessionFile, kMark, 128, {}, name);
    }

    // The open one, whose store is open too.
    gFrameList = {{}};
    NameAfterPicture(gFrameList.front(), gFrameSource);
    // Snapshots are cleared first, so that a snapshot found after the renaming could come only
    // from the renaming.
    ForgetFrameSnapshots();
    rename({{"c.tif", "d.tif"}});
    // The output name was derived from "c.tif" and follows the picture to its new name, without
    // the extension.
    EXPECT_EQ(LoadText(gFrameList.front().outputName), "d");
    EXPECT_FALSE(SwapFrameSnapshot()) << "undo is for the person's work";
    gFrameList.clear();
    EXPECT_EQ(gCurrentImage.path, m_home.Folder().File("d.tif"));
    EXPECT_EQ(GetCurrentDeviceName(), "d.tif");
    EXPECT_EQ(GetResourceNameByIndex(gSessionFile, kMark, 1), "c.tif");
    EXPECT_TRUE(gSessionFile.IsStored());
    // Each gets the name of the next, and two exchange theirs.
    rename({{"a.tif", "b.tif"}, {"b.tif", "e.tif"}});
    // After the first call b.tif is the former a.tif and e.tif the former b.tif; the exchange
    // turns this round. So e.tif ends with the mark of a.tif, and b.tif has its own again.
    rename({{"b.tif", "e.tif"}, {"e.tif", "b.tif"}});
    std::filesystem::create_directory(m_home.Folder().File("old"));
    rename({{"d.tif", "old/d.tif"}});
    // A folder is renamed and no picture is named in the call. The paths of pictures inside it
    // have to follow.
    rename({{"old", "new"}});

    gSessionFile.Close();
    StartAgain();
    EXPECT_EQ(ListedNames().size(), 3u);
    EXPECT_EQ(markOf("e.tif"), "a.tif");
    EXPECT_EQ(markOf("b.tif"), "b.tif");
    EXPECT_EQ(markOf("new/d.tif"), "c.tif");
    // The name of a picture that was deleted doesn't bring its frames.
    std::filesystem::remove(m_home.Folder().File("b.tif"));
    // b.tif was deleted and e.tif takes over its name. The store found under that name must be the
    // one of the moved picture, marked "a.tif", and not the one left by the deleted picture.
    rename({{"e.tif", "b.tif"}});
    EXPECT_EQ(markOf("b.tif"), "a.tif");
    EXPECT_EQ(ListedNames().size(), 2u);
    rename({{"b.tif", "e.tif"}});
    // The new name may be that of a store that another run has left.
    const std::string leftStore = *CreatePrefsFolder() + GetDevicePrefFileName("f.tif");
    ResourceFile left;
    ASSERT_TRUE(left.Open(leftStore));
    AddResource(left, kMark, 128, {}, "another picture's");
    left.Close();
    rename({{"new/d.tif", "f.tif"}});
    EXPECT_EQ(markOf("f.tif"), "c.tif");
    ASSERT_TRUE(left.OpenReadOnly(leftStore));
    EXPECT_EQ(GetResourceNameByIndex(left, kMark, 1), "another picture's");
    ASSERT_TRUE(SourceOpenImage(m_home.Folder().File("e.tif")));
    ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
    EXPECT_EQ(GetResourceNameByIndex(gSessionFile, kMark, 1), "a.tif");
    EXPECT_EQ(m_alerts.count, 0);
    gSessionFile.Close();
}

TEST_F(ImageSourceTest, KeepsLongAndForeignNamesWhole) {
    // The letter é takes two bytes in UTF-8, bytes 62 and 63 of the name. A listed name has room
    // for 62, and a cut there would leave half a letter, so it is cut after 61.
    const std::string name = std::string(61, 'x') + "é.tif";
    const std::string path = MakePicture(std::string(200, 'd') + "/" + name);
    // The path exceeds what a length byte can count, yet it must come back whole after a restart.
    ASSERT_GT(path.size(), 255u);
    ASSERT_TRUE(SourceOpenImage(path));
    StartAgain();
    EXPECT_EQ(ListedNames(), std::vector<std::string>{std::string(61, 'x')});
    EXPECT_EQ(GetRecentImagePath(1), path);
}

TEST_F(ImageSourceTest, WorksBesideARunThatHasTheStore) {
    const std::string path = MakePicture("one.tif");
    ASSERT_TRUE(SourceOpenImage(path));
    const std::string store = GetStorePath("one.tif");
    const std::string listed = gPreferenceFile.Path();
    gPreferenceFile.Close();
    ResourceFile other;
    // Holding the preference file open stands for the other run. This run can't open it any more
    // and goes on without saving its list there.
    ASSERT_TRUE(other.Open(listed));
    ASSERT_FALSE(OpenPreferenceFile());
    for (const char* name : {"a.tif", "b.tif", "c.tif", "d.tif", "e.tif", "f.tif", "x/one.tif"}) {
        MakePicture(name);
        // one.tif is opened again before each new picture. The last of them, x/one.tif, has the
        // same name in another folder and is entered beside it.
        SourceOpenImage(path);
        ASSERT_EQ(SourceStartSession({}, {.path = m_home.Folder().File(name)}),
                  SourceStart::kStarted);
    }
    DropOldestImages();
    // The list of this run has grown beyond six, but the store belongs to a picture in the other
    // run's list and must not be deleted from here.
    EXPECT_TRUE(GetFileStatus(store));
    EXPECT_EQ(GetRecentImagePath(kMostRecentImages), m_home.Folder().File("x/one.tif"));
    ASSERT_TRUE(other.OpenReadOnly(listed));
    // The file on disk still has the single record from before, so nothing from this run has been
    // written into it.
    EXPECT_EQ(CountResources(other, MakeFourCharCode("RTI4")), 1);
}

// A run beside another one leaves stores of pictures that the list doesn't have.
TEST_F(ImageSourceTest, GivesNoPictureTheFramesOfAnother) {
    const std::string path = MakePicture("one.tif"), other = MakePicture("other/one.tif");
    constexpr FourCharCode kMark = MakeFourCharCode("Mark");
    // Opens the picture and its store, tells whether the store had been marked before, and marks
    // it. For the first visit the answer must be no, later yes; a yes on a first visit would mean
    // the store of another picture.
    const auto open = [](const std::string& picture) {
        EXPECT_TRUE(SourceOpenImage(picture));
        OpenPictureStore();
        const bool isMarked = CountResources(gSessionFile, kMark) > 0;
        AddResource(gSessionFile, kMark, 128, {}, "");
        gSessionFile.Close();
        return isMarked;
    };
    const std::string list = gPreferenceFile.Path();
    const auto beginBesideAnother = [&](ResourceFile& first) {
        // This run lets go of the preference file before the other takes it; the other way round
        // the second opening would fail.
        gPreferenceFile.Close();
        ASSERT_TRUE(first.Open(list));
        ASSERT_FALSE(OpenPreferenceFile());
    };
    const auto beginAlone = [&](ResourceFile& first) {
        // The other run has to release the file first, and copies of stores are forgotten, so that
        // the next answers come from the files on disk.
        first.Close();
        ForgetStoreCopies();
        StartAgain();
    };
    ResourceFile first;
    beginBesideAnother(first);
    EXPECT_FALSE(open(path));
    beginAlone(first);
    // The first run marked a store for one.tif, which the list on disk doesn't mention. Its
    // namesake must get an unmarked one all the same.
    EXPECT_FALSE(open(other));
    EXPECT_TRUE(open(other));

    beginBesideAnother(first);
    EXPECT_TRUE(open(path));
    beginAlone(first);
    EXPECT_TRUE(open(other));
    EXPECT_TRUE(open(path));
    // Two alerts in the whole test, as often as it began beside another run. Opening the pictures
    // adds none.
    EXPECT_EQ(m_alerts.count, 2) << m_alerts.last;
}

TEST_F(ImageSourceTest, StartsWithTheSampleAndThenWithTheLastPicture) {
    EXPECT_EQ(SourceStartSession(Request(kOpenSampleImage), {}), SourceStart::kStarted);
    EXPECT_EQ(gCurrentImage.path, GetSampleImagePath());
    EXPECT_TRUE(gCurrentImage.needsPreview);
    EXPECT_TRUE(gCurrentImage.profile.embedded.Open());

    const std::string path = MakePicture("mine.tif");
    EXPECT_EQ(SourceStartSession({}, {.path = path}), SourceStart::kStarted);
    // The sample took the first place, so this picture is number 2, which the requests after the
    // restart ask for.
    EXPECT_EQ(gSourceList.currentIndex, 2);

    StartAgain();
    EXPECT_EQ(SourceStartSession(Request(2), {}), SourceStart::kStarted);
    EXPECT_EQ(gCurrentImage.path, path);
    EXPECT_FALSE(gCurrentImage.needsPreview);

    // A picture that is gone gives way to the sample, which is made anew where it is damaged.
    std::filesystem::remove(path);
    // Cut to 100 bytes the sample can't be read, so falling back to it works only if it is written
    // again. The whole way to the sample goes without a message.
    std::filesystem::resize_file(GetSampleImagePath(), 100);
    EXPECT_EQ(SourceStartSession(Request(2), {}), SourceStart::kStarted);
    EXPECT_EQ(gCurrentImage.path, GetSampleImagePath());
    EXPECT_EQ(m_alerts.count, 0);

    const std::string missing = m_home.Folder().File("no.tif");
    // A picture asked for by its path is different from one out of the list: if it is missing, the
    // start fails with a message, no sample takes its place, and no entry is current.
    EXPECT_EQ(SourceStartSession({}, {.path = missing}), SourceStart::kFailed);
    EXPECT_EQ(gSourceList.Current(), nullptr);
    EXPECT_EQ(m_alerts.count, 1);
}

// Answers the question about the profile.
class ProfileChooser : public SessionView {
 public:
    ProfileChooser() : m_before(InstallSessionView(this)) {}
    ~ProfileChooser() override { InstallSessionView(m_before); }
    bool ChooseImageProfile(ProfileQuestion& question) override {
        // The question is copied before the answer is written into it. The list therefore shows
        // what was proposed, and tests can check the suggested kind.
        asked.push_back(question);
        question.kind = kind;
        question.chosen = kind == ImageProfileKind::kEmbedded ? question.embedded : chosen;
        // The fields are filled in even where the result is false, so that a caller who uses them
        // without an answer is noticed.
        return answers;
    }
    bool answers = true;
    std::vector<ProfileQuestion> asked;
    ImageProfileKind kind = ImageProfileKind::kFile;
    ColorProfile chosen;

 private:
    SessionView* m_before;
};

TEST_F(ImageSourceTest, RemembersTheChosenProfile) {
    const std::string working = SaveProfile("working.icc", StandardSpace::kWideRgb);
    const std::string input = SaveProfile("input.icc", StandardSpace::kSrgb);
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    WritableGeneralSettings().cmsInputToInternal = 4;
    const std::string path = MakePicture("untagged.tif");
    const std::string other = MakePicture("other.tif");

    ProfileChooser chooser;
    chooser.chosen = ColorProfile(input);
    // Opened first, other.tif is number 1 in the list and untagged.tif number 2. The requests
    // below go by these numbers.
    ASSERT_TRUE(SourceOpenImage(other));
    ASSERT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
    ASSERT_EQ(chooser.asked.size(), 1u);
    EXPECT_EQ(chooser.asked[0].imagePath, path);
    EXPECT_TRUE(GetAssignedProfileTransform());
    // The answer is also kept in the general settings as the proposal for later, apart from the
    // record that belongs to the picture.
    EXPECT_EQ(gGeneralSettings.specialPreferredProfileKindMissing, 2);
    EXPECT_EQ(LoadText(gGeneralSettings.specialPreferredProfilePath), input);

    StartAgain();
    // This start may not ask and has no view of the earlier answer in memory, so the profile must
    // come from what was stored for the picture.
    ASSERT_EQ(SourceStartSession(Request(2), {}), SourceStart::kStarted);
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), input);
    // The choice belongs to that picture alone.
    ASSERT_EQ(SourceStartSession(Request(1), {}), SourceStart::kStarted);
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
    EXPECT_FALSE(GetAssignedProfileTransform());

    // A profile in the file that isn't the input profile of the preferences.
    TiffDirectory tags;
    const std::vector<uint8_t> embedded = ReadWholeFile(working).value();
    tags.SetTag(kTagIccProfile, kTiffUndefined, static_cast<uint32_t>(embedded.size()), embedded);
    // The picture gets the working profile embedded. It needs no conversion and raises no question
    // until the settings demand an input profile, which then is compared with the embedded one.
    test::WriteTaggedPicture(other, tags, 10, 10);
    ASSERT_TRUE(SourceOpenImage(other));
    EXPECT_FALSE(CheckImageProfileChoice().Any());
    EXPECT_FALSE(GetAssignedProfileTransform()) << "it is in the working space already";
    WritableGeneralSettings().cmsInputToInternal = 2;
    StoreText(WritableGeneralSettings().cmsProfileScanR, input);
    // The input profile differs from the embedded one. When both are the same file the conflict is
    // gone, and when the input profile is missing it is back.
    EXPECT_TRUE(CheckImageProfileChoice().mismatch);
    StoreText(WritableGeneralSettings().cmsProfileScanR, working);
    EXPECT_FALSE(CheckImageProfileChoice().Any());
    StoreText(WritableGeneralSettings().cmsProfileScanR, working + ".gone");
    EXPECT_TRUE(CheckImageProfileChoice().mismatch) << "the picture's own profile would help";
}

TEST_F(ImageSourceTest, AsksOnceForTheProfileOfEachPicture) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    const std::string chosen = SaveProfile("chosen.icc", StandardSpace::kSrgb);
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    const std::string one = MakePicture("one.tif"), two = MakePicture("two.tif");
    ProfileChooser chooser;
    const auto open = [](const std::string& path) {
        EXPECT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        // Opening the store after the start is part of the sequence under test: the choice has to
        // survive it, on later visits as well as after a restart.
        EXPECT_TRUE(OpenPictureStore());
        gSessionFile.Close();
        return gCurrentImage.profile.kind;
    };
    chooser.chosen = ColorProfile(chosen);
    open(one);
    chooser.kind = ImageProfileKind::kNone;
    chooser.chosen = {};
    open(two);
    ASSERT_EQ(chooser.asked.size(), 2u);
    // Two rounds, the second after StartAgain. The first shows that going to and fro between
    // pictures doesn't mix their choices, the second that they were stored.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(open(one), ImageProfileKind::kFile);
        EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), chosen);
        EXPECT_EQ(open(two), ImageProfileKind::kNone);
        StartAgain();
    }
    EXPECT_EQ(chooser.asked.size(), 2u);
    // With an input profile it is another question, until that isn't used any more.
    StoreText(WritableGeneralSettings().cmsProfileScanR, chosen);
    // With an input profile the picture is asked about once more, the third question. Going back
    // to embedded profiles brings no fourth one, as the first answer is still on record.
    for (const uint16_t mode : {kProfileInput, kEmbeddedInput}) {
        WritableGeneralSettings().cmsInputToInternal = mode;
        open(one);
        EXPECT_EQ(chooser.asked.size(), 3u);
    }
    // Some profiles have no name.
    TiffDirectory tags;
    // Without a name the profile can't be recognised by one. The second round must identify it all
    // the same, so both rounds together ask once.
    const std::vector<uint8_t> nameless = BuildRgbProfile("", {}).Serialize();
    tags.SetTag(kTagIccProfile, kTiffUndefined, static_cast<uint32_t>(nameless.size()), nameless);
    const std::string tagged = m_home.Folder().File("nameless.tif");
    test::WriteTaggedPicture(tagged, tags, 10, 10);
    chooser.kind = ImageProfileKind::kEmbedded;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(open(tagged), ImageProfileKind::kEmbedded);
        StartAgain();
    }
    EXPECT_EQ(chooser.asked.size(), 4u);
    // The session may end before it is answered.
    chooser.answers = false;
    const std::string three = MakePicture("three.tif");
    // The view returns false, so there is no answer to store. The picture is asked about again
    // after the restart, which makes two more questions.
    open(three);
    StartAgain();
    open(three);
    EXPECT_EQ(chooser.asked.size(), 6u);
}

// The profile of a scanner shifts the colours of photographs.
TEST_F(ImageSourceTest, GivesTheInputProfileUnaskedOnlyToPicturesOfItsScanner) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    const std::string scanner = SaveProfile("scanner.icc", StandardSpace::kSrgb);
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;
    StoreText(WritableGeneralSettings().cmsProfileScanR, scanner);
    // A scan is a picture with the make, model and software of a scanner. Two scans with the same
    // three texts count as from the same source, whatever their folder.
    const auto makeScan = [&](const char* name, const std::string& software = "Scanner's program") {
        const std::string path = m_home.Folder().File(name);
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        TiffDirectory tags;
        tags.SetTagText(kTagSoftware, software);
        for (const uint16_t tag : {kTagMake, kTagModel})
            tags.SetTag(tag, kTiffAscii, 8,
                        std::vector<uint8_t>{'F', 'l', 'a', 't', 'b', 'e', 'd', 0});
        test::WriteTaggedPicture(path, tags, 10, 10);
        return path;
    };
    ProfileChooser chooser;
    const auto open = [](const std::string& path) {
        EXPECT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        return gCurrentImage.profile.kind;
    };

    // Chosen by hand, nobody has told yet what it is for.
    chooser.chosen = ColorProfile(scanner);
    // For the first scan the person is asked, with the input profile as the proposal. The answer
    // tells that the profile fits this scanner, and the next two scans get it without a question.
    open(makeScan("target.tif"));
    ASSERT_EQ(chooser.asked.size(), 1u);
    EXPECT_EQ(chooser.asked[0].kind, ImageProfileKind::kFile);
    EXPECT_EQ(chooser.asked[0].other.GetPath(), scanner);
    StartAgain();
    for (const char* const name : {"print.tif", "roll2/print.tif"}) {
        EXPECT_EQ(open(makeScan(name)), ImageProfileKind::kFile);
        EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), scanner);
    }
    EXPECT_EQ(chooser.asked.size(), 1u);

    // From elsewhere.
    chooser.kind = ImageProfileKind::kNone;
    chooser.chosen = {};
    const std::string photograph = MakePicture("photos/sky.tif");
    // Nothing in this picture names a scanner, so the proposal is to use none. The refusal belongs
    // to this picture and doesn't change what is known about the scanner.
    EXPECT_EQ(open(photograph), ImageProfileKind::kNone);
    ASSERT_EQ(chooser.asked.size(), 2u);
    EXPECT_EQ(chooser.asked[1].kind, ImageProfileKind::kNone);
    open(makeScan("another.tif"));
    EXPECT_EQ(open(photograph), ImageProfileKind::kNone);
    EXPECT_EQ(chooser.asked.size(), 2u);

    // Scanners that don't name themselves are known by their folder.
    chooser.kind = ImageProfileKind::kFile;
    chooser.chosen = ColorProfile(scanner);
    open(MakePicture("scans/one.tif"));
    EXPECT_EQ(chooser.asked.size(), 3u);
    // The folder now stands for the scanner, since one.tif from there was given the profile. A
    // refusal has no such effect: sea.tif lies beside sky.tif and is asked about.
    EXPECT_EQ(open(MakePicture("scans/two.tif")), ImageProfileKind::kFile);
    EXPECT_EQ(chooser.asked.size(), 3u);
    open(MakePicture("photos/sea.tif"));
    EXPECT_EQ(chooser.asked.size(), 4u);

    // Finished images still name the scanner, but have its profile behind them.
    open(makeScan("finished.tif", GetVersionString()));
    EXPECT_EQ(chooser.asked.size(), 5u);
}

TEST_F(ImageSourceTest, GivesGreyPicturesNoCastByTheProfileOfAScanner) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    const std::string scanner = SaveProfile("scanner.icc", StandardSpace::kSrgb);
    std::vector<uint8_t> bytes = *ReadWholeFile(scanner);
    constexpr size_t kClassOffset = 12;
    // Changes the class in the header, a 4-byte field at offset 12 of an ICC profile, so that the
    // sRGB data passes for the profile of a scanner.
    WriteField(std::span(bytes), kClassOffset, kInputClass, std::endian::big);
    SaveFileAtomically(scanner, bytes);
    StoreText(WritableGeneralSettings().cmsProfileScanR, scanner);
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;

    // MakePicture writes a single channel. A colour profile would tint its greys, so it is left
    // out although the settings ask for it.
    ASSERT_TRUE(SourceOpenImage(MakePicture("grey.tif")));
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
    EXPECT_FALSE(GetAssignedProfileTransform());
    EXPECT_FALSE(CheckImageProfileChoice().Any()) << "there is nothing to choose";
    test::TestPicture finished(20, 10, 1, 8);
    finished.profile = test::MakeGreyProfile(1.8);
    test::WriteTiff(m_home.Folder().File("finished.tif"), finished);
    ASSERT_TRUE(SourceOpenImage(m_home.Folder().File("finished.tif")));
    // A grey profile in the file describes how bright its greys are, so it is used. A
    // three-channel picture gets the scanner's profile and counts as missing one of its own.
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kEmbedded) << "its own greys count";
    EXPECT_TRUE(GetAssignedProfileTransform());
    const std::string colour = m_home.Folder().File("colour.tif");
    test::WriteTiff(colour, test::TestPicture(20, 10, 3, 8));
    ASSERT_TRUE(SourceOpenImage(colour));
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kFile);
    EXPECT_TRUE(CheckImageProfileChoice().missing);
}

TEST_F(ImageSourceTest, ShowsPicturesUnderTheirOwnNames) {
    for (const char* const name : {"card/one.tif", "album/one.tif", "album/two.tif"})
        ASSERT_TRUE(SourceOpenImage(MakePicture(name)));
    std::vector<std::string> names = ListSourceNames();
    names.erase(names.begin());  // "Open image..."
    EXPECT_EQ(names, (std::vector<std::string>{"one.tif (card)", "one.tif (album)", "two.tif"}));
}

// Its image would get other colours, and nobody would see that.
TEST_F(ImageSourceTest, MakesNoImageWhileTheChosenProfileIsAway) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    const std::filesystem::path disk = m_home.Folder().File("disk");
    const std::filesystem::path aside = m_home.Folder().File("aside");
    std::filesystem::create_directory(disk);
    const std::string profile = disk / "chosen.icc";
    // The profile is moved into the folder, not copied, so no second file could be found in its
    // place.
    std::filesystem::rename(SaveProfile("chosen.icc", StandardSpace::kSrgb), profile);
    const std::string path = MakePicture("one.tif"), other = MakePicture("two.tif");
    ProfileChooser chooser;
    chooser.chosen = ColorProfile(profile);
    // Goes the whole way of an output: start, store, frame, job. An empty obstacle means the image
    // may be made. The start itself succeeds even while the profile is away, so the picture can
    // still be looked at.
    const auto canBeMade = [&] {
        EXPECT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        EXPECT_TRUE(OpenPictureStore());
        gSessionFile.Close();
        FrameSettings frame;
        InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        return FindOutputObstacle(MakeImageJob(frame, ImagePurpose::Output)).empty();
    };
    EXPECT_TRUE(canBeMade());
    for (const bool opensOther : {false, true}) {
        // In the second round another picture was open in between. The choice can't come from the
        // image still in memory then and has to be read from the picture's store.
        if (opensOther) SourceStartSession({}, {.path = other});
        std::filesystem::rename(disk, aside);
        EXPECT_FALSE(canBeMade());
        // Asked twice, because the first attempt might record the missing profile as the new
        // choice. The second would then find nothing in the way.
        EXPECT_FALSE(canBeMade());
        std::filesystem::rename(aside, disk);
        EXPECT_TRUE(canBeMade());
        EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), profile);
    }
    EXPECT_EQ(chooser.asked.size(), 1u);
    // Deleted from among others, it doesn't come back.
    std::ofstream(disk / "other.icc");
    // The folder still exists and isn't empty, so the profile itself is gone and the disk isn't.
    // The person is asked once more, and the new answer holds from then on.
    std::filesystem::remove(profile);
    chooser.chosen = ColorProfile(SaveProfile("new.icc", StandardSpace::kSrgb));
    EXPECT_TRUE(canBeMade());
    EXPECT_EQ(chooser.asked.size(), 2u);
    EXPECT_TRUE(canBeMade());
    EXPECT_EQ(chooser.asked.size(), 2u);
}

TEST_F(ImageSourceTest, AProfileThatAnotherProgramEmbedsTakesThePlaceOfTheChosenOne) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    WritableGeneralSettings().cmsInputToInternal = kEmbeddedInput;
    ProfileChooser chooser;
    chooser.chosen = ColorProfile(SaveProfile("chosen.icc", StandardSpace::kSrgb));
    const std::string path = m_home.Folder().File("one.tif");
    // Writes the picture anew at the same path with the given profile, or with none if the bytes
    // are empty, and opens it like a picture that another program has saved.
    const auto openWith = [&](std::vector<uint8_t> profile) {
        test::TestPicture picture(20, 10, 3, 8);
        picture.profile = std::move(profile);
        test::WriteTiff(path, picture);
        EXPECT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        return gCurrentImage.profile.kind;
    };
    const auto own = GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes();
    EXPECT_EQ(openWith(own), ImageProfileKind::kEmbedded);
    EXPECT_EQ(openWith({}), ImageProfileKind::kFile) << "removed: the person is asked";
    // The profile chosen in the step before must yield without a question. One question in all
    // belongs to the step without a profile.
    EXPECT_EQ(openWith(own), ImageProfileKind::kEmbedded);
    EXPECT_EQ(chooser.asked.size(), 1u);
}

TEST_F(ImageSourceTest, KeepsTheChosenProfileOfItsPicture) {
    // Both pictures have the same pixels and size and differ in the time they were taken, which is
    // what tells them apart here.
    const auto write = [this](const char* name, const char* taken) {
        TiffDirectory tags;
        tags.SetTagText(36867, taken);
        test::WriteTaggedPicture(m_home.Folder().File(name), tags, 9, 9);
        return m_home.Folder().File(name);
    };
    const std::string path = write("a.tif", "2026:12:27 08:00:00");
    const std::string other = write("b.tif", "2026:12:27 09:00:00");
    ASSERT_TRUE(SourceOpenImage(path));
    // "No profile" is a choice too and is stored like one. It is written for a.tif, which is
    // current at this point.
    SetAssignedInputProfile({}, ImageProfileKind::kNone);
    EXPECT_TRUE(WriteCurrentImageXml());
    // Another run, and a job whose entry is edited, work with copies of the stores.
    const std::string preferences = gPreferenceFile.Path();
    // From here the global preference file is a copy. While a borrowed picture is current as well,
    // writing must be refused, or its choice would be lost or end up with another picture.
    gPreferenceFile.OpenCopy(gPreferenceFile);
    ASSERT_TRUE(BorrowImage(other));
    EXPECT_FALSE(WriteCurrentImageXml());
    ASSERT_TRUE(gPreferenceFile.Open(preferences));
    ASSERT_TRUE(SourceOpenImage(path));
    EXPECT_TRUE(ReadCurrentImageXml());
    // Another memory card has another picture there.
    write("a.tif", "2026:12:27 10:00:00");
    // Same path, same size, another time of taking: the stored choice isn't used for this picture.
    ASSERT_TRUE(SourceOpenImage(path));
    EXPECT_FALSE(ReadCurrentImageXml());
}

// On the preview it is easily overlooked.
TEST_F(ImageSourceTest, SaysSoWhenFramesMayLieElsewhere) {
    const auto startWith = [&](const std::string& path, const std::string& taken, int32_t width,
                               int32_t height, uint8_t level) {
        TiffDirectory tags;
        tags.SetTagFromInt(kTagXResolution, 300);
        if (!taken.empty()) tags.SetTagText(36867, taken);
        // None looks like the photographs.
        if (taken.empty()) ++level;
        std::vector<uint8_t> samples(static_cast<size_t>(width) * height, level);
        test::WriteTaggedPicture(path, tags, width, height, std::move(samples));
        // The count starts anew with each opening, so the result is the number of messages from
        // that one start.
        m_alerts.count = 0;
        EXPECT_EQ(SourceStartSession({}, {.path = path, .mayAsk = true}), SourceStart::kStarted);
        return m_alerts.count;
    };
    for (const std::string taken : {"2020:01:02 03:04:05", ""}) {
        const std::string path = m_home.Folder().File(taken.empty() ? "Scan1.tif" : "photo.tif");
        EXPECT_EQ(startWith(path, taken, 300, 200, 10), 0);
        ASSERT_TRUE(OpenPictureStore());
        // Notes which picture the frames are for, before they are saved. Later openings compare
        // the file with this description.
        FitStoredFrames(gSessionFile, DescribeFramedPicture());
        FrameSettings frame;
        frame.version = kFrameSettingsVersion;
        ASSERT_TRUE(SaveFrameList({frame, frame}, gSessionFile, GetFrameListType({})));
        gSessionFile.Close();
        EXPECT_EQ(startWith(path, taken, 300, 200, 10), 0);
        // 151 x 100 has nearly the proportions of 300 x 200; the odd pixel is rounding and is
        // tolerated. Frames can be scaled along, even though the samples differ.
        EXPECT_EQ(startWith(path, taken, 151, 100, 90), 0) << "resized";
        // About scans the person is asked before.
        EXPECT_EQ(startWith(path, taken, 300, 190, 90), !taken.empty()) << "cropped";
    }
}

TEST_F(ImageSourceTest, FilmHasAnInputProfileOfItsOwn) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    const std::string print = SaveProfile("print.icc", StandardSpace::kSrgb);
    const std::string film = SaveProfile("film.icc", StandardSpace::kWideRgb);
    StoreText(WritableGeneralSettings().cmsProfileScanR, print);
    StoreText(WritableGeneralSettings().cmsProfileScanT, film);
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;
    const auto assigned = [] { return gCurrentImage.profile.transform->GetSource().GetPath(); };

    const std::string slide = MakePicture("slide.tif"), paper = MakePicture("paper.tif");
    ASSERT_EQ(SourceStartSession({}, {.path = slide}), SourceStart::kStarted);
    EXPECT_EQ(assigned(), print);
    // Changing the kind of original assigns the profile anew to the picture that is open, without
    // opening it again.
    SetOriginalKind({.transparent = true});
    EXPECT_EQ(assigned(), film);
    ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
    // The kind is stored with slide.tif, so it is film again when it is reopened at the end, after
    // a print has been current.
    SaveTransparencyFlag(gSessionFile, true);
    gSessionFile.Close();

    ASSERT_EQ(SourceStartSession({}, {.path = paper}), SourceStart::kStarted);
    EXPECT_EQ(assigned(), film) << "a new picture is like the one before";
    ASSERT_TRUE(OpenSessionFile(GetCurrentDeviceName()));
    FitStoredFrames(gSessionFile, DescribeFramedPicture());  // now it is known, and no film
    gSessionFile.Close();
    ASSERT_EQ(SourceStartSession({}, {.path = paper}), SourceStart::kStarted);
    EXPECT_EQ(assigned(), print);
    ASSERT_EQ(SourceStartSession({}, {.path = slide}), SourceStart::kStarted);
    EXPECT_EQ(assigned(), film);
    // What the person has chosen for a picture stays.
    ProfileChooser chooser;
    chooser.kind = ImageProfileKind::kNone;
    // A choice made in the dialog has priority over the kind of original. Going back to prints
    // would otherwise assign the print profile.
    RunAssignProfileDialog();
    SetOriginalKind({});
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kNone);
}

TEST_F(ImageSourceTest, BelievesTheFileWhenItsProfileIsDamaged) {
    const std::vector<uint8_t> whole = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    // An ICC profile has a header of 128 bytes, then the number of elements in 4 big-endian bytes
    // and 12 bytes for each. Their data begins at 128 + 4 + 12 * n. Reading the last of the 4
    // bytes is enough while there are fewer than 256.
    constexpr size_t kElements = 128;  // their list, which begins with their number
    const size_t content = kElements + 4 + size_t{12} * whole[kElements + 3];
    // Keeps the bytes before the given position and zeroes the rest, so the size stays right.
    const auto cleared = [&](size_t first) {
        std::vector<uint8_t> bytes = whole;
        bytes.resize(first);
        bytes.resize(whole.size());  // with zeros
        return bytes;
    };
    // Three kinds of damage: no profile at all, a header with an empty list, and a full list whose
    // elements are blank. The last looks sound until its data is read.
    for (const auto& damaged :
         {std::vector<uint8_t>(300, 7), cleared(kElements), cleared(content)}) {
        const std::string path = m_home.Folder().File("photograph.tif");
        TiffDirectory tags;
        tags.SetTagFromInt(kTagColorSpace, 1);  // sRGB
        tags.SetTag(kTagIccProfile, kTiffUndefined, static_cast<uint32_t>(damaged.size()), damaged);
        test::WriteTaggedPicture(path, tags, 30, 20);
        ASSERT_TRUE(SourceOpenImage(path));
        // The colour space tag says sRGB, so the standard profile stands in for the damaged one,
        // byte for byte.
        EXPECT_EQ(gCurrentImage.profile.embedded.GetProfileBytes(), whole);
    }
}

TEST_F(ImageSourceTest, FindsTheFilmAgainThatCouldNotBeReadOnce) {
    if (!test::NoOpenFiles::kIsPossible) GTEST_SKIP() << "the sanitizer needs files";
    constexpr char kFamily[] = "CvFa";
    const auto id = StoreFilmProfile(GetFilmProfileStoreForFamily(kFamily),
                                     *LoadFilmProfile(kStandardFilm, ""), "Mine", {});
    ASSERT_TRUE(id);
    // Closed so that the next loading has to open the files again; an open store would hide the
    // failure.
    CloseFilmStores();
    {
        const test::NoOpenFiles silence;
        // The failed loading must not be remembered as "there is no such film". The same request
        // succeeds as soon as files can be opened.
        EXPECT_FALSE(LoadFilmProfile(*id, kFamily));
    }
    EXPECT_TRUE(LoadFilmProfile(*id, kFamily));
    CloseFilmStores();
}

TEST_F(ImageSourceTest, PicturesOfEarlierVersionsTakeTheFilmInForce) {
    const std::string path = MakePicture("strip.tif");
    // Sets the film preference first and returns what is in force after the start, so the result
    // shows whether the picture kept the preference or replaced it.
    const auto open = [&](bool isNegative) {
        WritableGeneralSettings().internalNegative = isNegative;
        EXPECT_EQ(SourceStartSession({}, {.path = path}), SourceStart::kStarted);
        EXPECT_TRUE(OpenPictureStore());
        return gGeneralSettings.internalNegative != 0;
    };
    open(false);
    FitStoredFrames(gSessionFile, DescribeFramedPicture());  // now it is known
    gSessionFile.Close();
    // The picture is known by now but says nothing of its film, so the preference stays. After
    // KeepFilmOfPicture the picture decides: it turns the preference from false back to true.
    EXPECT_TRUE(open(true));
    EXPECT_TRUE(KeepFilmOfPicture(gSessionFile));
    gSessionFile.Close();
    EXPECT_TRUE(open(false));
    gSessionFile.Close();
}

// After a calibration for film.
TEST_F(ImageSourceTest, PrintsWithoutAnInputProfileKeepTheirOwn) {
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              SaveProfile("working.icc", StandardSpace::kWideRgb));
    const std::string film = SaveProfile("film.icc", StandardSpace::kWideRgb);
    // Just the film side has an input profile here. The one for prints stays empty, and that must
    // not be taken for a missing or differing profile.
    StoreText(WritableGeneralSettings().cmsProfileScanT, film);
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;
    const std::string tagged = m_home.Folder().File("tagged.tif");
    test::TestPicture picture(20, 10, 3, 8);
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    test::WriteTiff(tagged, picture);

    ASSERT_TRUE(SourceOpenImage(tagged));
    EXPECT_FALSE(CheckImageProfileChoice().Any());
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kEmbedded);
    EXPECT_TRUE(GetAssignedProfileTransform());
    ProfileChooser chooser;
    chooser.answers = false;
    AssignImageProfile();
    EXPECT_TRUE(chooser.asked.empty());
    // As film the embedded profile and the input profile disagree, which raises the question. It
    // isn't answered, and the embedded one stays in use.
    SetOriginalKind({.transparent = true});
    AssignImageProfile();
    EXPECT_EQ(chooser.asked.size(), 1u);
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kEmbedded) << "until it is answered";
    // With the question switched off, the settings decide at once and the film profile is
    // assigned. Returning to prints gives the picture its embedded profile back.
    WritableGeneralSettings().specialCmPoliciesAskMismatch = 0;
    AssignImageProfile();
    EXPECT_EQ(chooser.asked.size(), 1u);
    EXPECT_EQ(gCurrentImage.profile.transform->GetSource().GetPath(), film) << "as for all";
    SetOriginalKind({});
    EXPECT_EQ(gCurrentImage.profile.kind, ImageProfileKind::kEmbedded);

    ASSERT_TRUE(SourceOpenImage(MakePicture("untagged.tif")));
    EXPECT_TRUE(CheckImageProfileChoice().missing);
}

TEST_F(ImageSourceTest, ReadsTheOrientationTag) {
    const struct {
        int value;
        OrientationChoice expected;
    } cases[] = {{1, {}},
                 {2, {true, false, 0}},
                 {3, {true, true, 0}},
                 {6, {false, false, 1}},
                 {8, {true, true, 1}},
                 {9, {}}};
    const std::string path = m_home.Folder().File("turned.tif");
    for (const auto& [value, expected] : cases) {
        TiffDirectory tags;
        tags.SetTagFromInt(kTagOrientation, value);
        test::WriteTaggedPicture(path, tags, 5, 4);
        // The first two fields are mirrorings and the last a quarter turn: 3, upside down, is both
        // mirrorings, and 8 is 6 with both added. The value 9 lies outside the range of 1 to 8 and
        // counts as upright.
        EXPECT_EQ(ReadOrientationTag(path), expected) << value;
    }
    // A file without the tag gives no value at all, which differs from a tag that says upright.
    EXPECT_EQ(ReadOrientationTag(MakePicture("plain.tif")), std::nullopt);
}

// Cameras write 160 x 120 pixels beside pictures of 3:2, with black bars.
TEST_F(ImageSourceTest, TakesTheSmallPictureOnlyInTheProportionsOfTheFullOne) {
    const std::string path = MakePicture("a.tif", 300, 300, 200);
    const std::vector<uint8_t> full = *ReadWholeFile(path);
    for (const auto& [height, isTaken] :
         {std::pair{107, true}, {106, true}, {120, false}, {240, false}}) {
        std::vector<uint8_t> file = full;
        // Finds the link to the next directory. The first directory starts at byte 8 with a 2-byte
        // count, followed by entries of 12 bytes, and the link comes after them. This holds for
        // files from MakePicture, not for TIFF files in general.
        const size_t next = 8 + 2 + 12 * size_t{*ReadField<uint16_t>(file, 8)};
        // The link is set to the present end of the file before anything is appended, so the new
        // directory starts exactly there.
        WriteField(std::span(file), next, static_cast<uint32_t>(file.size()));
        const std::pair<uint16_t, uint32_t> tags[] = {{kTagNewSubfileType, 1},
                                                      {kTagImageWidth, 160},
                                                      {kTagImageLength, height},
                                                      {kTagBitsPerSample, 8},
                                                      {kTagPhotometric, 1},
                                                      {kTagStripOffsets, 8},
                                                      {kTagStripByteCounts, 160 * height}};
        AppendField(file, static_cast<uint16_t>(std::size(tags)));
        for (const auto& [tag, value] : tags) {
            AppendField(file, tag);
            AppendField(file, uint16_t{kTiffLong});
            AppendField(file, uint32_t{1});
            AppendField(file, value);
        }
        // A link of zero ends the chain of directories.
        AppendField(file, uint32_t{0});
        SaveFileAtomically(path, file);
        CurrentImage image;
        ASSERT_EQ(DescribeImageFile(path, image), kNoImageError);
        // 160 pixels across a picture of 300 x 200 ask for a height of 106.67, so both 106 and 107
        // are taken. 120 is 4:3, and 240 has the proportions of the picture turned on its side.
        EXPECT_EQ(image.reducedInfo.has_value(), isTaken) << height;
    }
}

TEST(TransferFunction, TakesACurveForEachChannelOrOneForAll) {
    ImageInfo info;
    info.channels = 3;
    info.bitsPerSample = 8;
    // Three curves of 256 values, one after another: the first rises, the second falls, and the
    // third stays at zero. A mix-up of the channels would show in the table.
    std::vector<uint16_t> values(3 * 256);
    for (int i = 0; i < 256; ++i) {
        values[i] = static_cast<uint16_t>(i * 257);
        values[256 + i] = static_cast<uint16_t>(65535 - i * 257);
    }
    // 511 entries over 256 values put one entry on each value and one halfway between neighbours.
    // Entry 1 lies between 65535 and 65278, thus 65406.5, which is rounded up to 65407.
    std::vector<uint16_t> table(511);
    ASSERT_TRUE(SourceReadTransferFunction(values, info, table, 65536, 1));
    EXPECT_EQ(table[0], 65535);
    EXPECT_EQ(table[1], 65535 - 128) << "between two values";
    EXPECT_EQ(table[510], 0);
    values.resize(256);
    // With one curve for all, channel 2 reads the same 256 values. Scaled to 256 levels, entry 200
    // lies on value 100, and 100 * 257 becomes 100 again.
    ASSERT_TRUE(SourceReadTransferFunction(values, info, table, 256, 2));
    EXPECT_EQ(table[200], 100);
    values.resize(300);
    // 300 values are neither one curve of 256 nor three of them, and are refused.
    EXPECT_FALSE(SourceReadTransferFunction(values, info, table, 256, 0));
}

TEST(PathResources, MovePointsIntoTheArea) {
    // A knot whose points lie at (x, y) of a picture of 400 x 200 pixels.
    const auto makeKnot = [](std::array<std::pair<double, double>, 3> points) {
        std::vector<uint8_t> record;
        AppendField(record, uint16_t{2}, std::endian::big);
        for (const auto& [x, y] : points) {
            // Coordinates are fractions of the picture's size in fixed point with 24 bits behind
            // the point, the vertical one first. A record is the 2-byte type and six such numbers.
            AppendField(record, static_cast<int32_t>(y / 200 * (1 << 24)), std::endian::big);
            AppendField(record, static_cast<int32_t>(x / 400 * (1 << 24)), std::endian::big);
        }
        return record;
    };
    const auto coordinate = [](const std::vector<uint8_t>& record, size_t index) {
        return *ReadField<int32_t>(record, 2 + 4 * index, std::endian::big) / double(1 << 24);
    };
    const RECT area{100, 50, 300, 150};
    std::vector<uint8_t> knot = makeKnot({{{200, 75}, {50, 75}, {300, 199}}});
    ASSERT_TRUE(RemapPathPointsToArea(knot, area, {400, 200}));
    // The area is 200 x 100 pixels from (100, 50). The point (200, 75) becomes 25 / 100 = 0.25
    // down and 100 / 200 = 0.5 across. The point at x = 50 lies left of the area and moves to 0,
    // and y = 199 lies below it and moves to 1.
    const double expected[] = {0.25, 0.5, 0.25, 0, 1, 1};
    for (size_t i = 0; i < 6; ++i) EXPECT_DOUBLE_EQ(coordinate(knot, i), expected[i]) << i;

    std::vector<uint8_t> outside = makeKnot({{{10, 10}, {20, 10}, {399, 10}}});
    // The three points lie above the upper edge at 50, so nothing of the knot is within the area.
    // The result says so instead of pressing it flat against the edge.
    EXPECT_FALSE(RemapPathPointsToArea(outside, area, {400, 200}));
}

}  // namespace
}  // namespace qm
