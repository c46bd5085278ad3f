/*
 * Starts the real program as a separate process and judges it by its exit status, its standard
 * error and the files it leaves. Settings reach it through files and environment variables, so a
 * test writes these before the start. Most tests deliver one picture to out/new.tif and read it
 * back with the image reader. The last group, built only with windows, checks how the program
 * starts, receives and ends when it has a display or lacks one.
 */
#include <sys/resource.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>

#include "engine/base/text/text_cut.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/image_reader.h"
#include "engine/host/open_request.h"
#include "engine/settings/preferences_document.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "process.h"
#include "support/delivered_picture.h"
#include "support/environment.h"
#include "support/plain_picture.h"
#include "support/raw_fixture.h"
#include "support/second_page.h"

namespace qm {
namespace {

using test::TestPicture;

// Deliver adds the output file to the arguments and leaves the rest to Start, which runs the
// program to its end. The folder for the output is made anew for each test, so whatever lies in it
// comes from the runs of that test.
class CommandLineTest : public test::DeliveryTest {
 protected:
    struct Run {
        int status = -1;
        std::string errors;
    };
    Run Deliver(std::vector<std::string> arguments) {
        // The option goes in front, so a test that passes --deliver again has its own one take
        // effect.
        arguments.insert(arguments.begin(), {"--deliver", File("out/new.tif")});
        return Start(arguments);
    }
    // Once `isDone` the program is asked to end, as when the person logs out.
    Run Start(std::vector<std::string> arguments, const std::function<bool()>& isDone = {}) {
        arguments.insert(arguments.begin(), QM_PROGRAM);
        test::Process program(arguments, File("errors"));
        // A program with windows doesn't end by itself, so without this signal Wait wouldn't
        // return. If the condition isn't met in time, the test fails but the process is still
        // ended.
        if (isDone) {
            EXPECT_TRUE(test::WaitFor(isDone));
            program.Signal(SIGTERM);
        }
        const int status = program.Wait();
        // Read after the process has ended, when the file is complete.
        const auto errors = ReadWholeFile(File("errors"));
        return {status, {errors->begin(), errors->end()}};
    }
    void SetUp() override { std::filesystem::create_directory(File("out")); }
    bool IsOutputFolderEmpty() const { return ListFolder(File("out")).empty(); }
};

TEST_F(CommandLineTest, WritesThePictureAndTouchesNothingOfThePerson) {
    TestPicture picture(320, 200, 3, 16);
    // 977 is odd, so the samples run through all 65536 values before they repeat. Swapped bytes,
    // lost low bits or shifted rows would all show.
    for (size_t i = 0; i < picture.samples.size(); ++i) picture.samples[i] = i * 977 % 65536;
    picture.make = "Maker";
    const Run run = Deliver({MakeOrder(picture).picture});
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.errors, "");
    TiffDirectory tags;
    EXPECT_EQ(LoadFileTags(tags, File("out/new.tif")), kTagsDone);
    EXPECT_TRUE(tags.HasTag(kTagMake)) << "what the source's file says goes along";

    const auto reader = OpenImageFile(File("out/new.tif"));
    ImageFileInfo info;
    ASSERT_TRUE(reader && reader->IsOpen());
    reader->AllowDeepSamples();
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.info.width, 320);
    EXPECT_EQ(info.info.bitsPerSample, 16);
    EXPECT_EQ(info.info.xResolution, 300);
    EXPECT_TRUE(reader->CopyEmbeddedProfile().empty()) << "nobody knows what its colours are";
    EXPECT_EQ(info.gamma, 0) << "nor its tones";
    // The pixels are checked above, on their way to the host; they are the end of this file's
    // first image, uncompressed.
    const auto bytes = ReadWholeFile(File("out/new.tif"));
    const auto* const first = reinterpret_cast<const uint8_t*>(picture.samples.data());
    // 320 * 200 pixels of three samples with two bytes make 384000 bytes. They are compared as
    // they lie in memory, so the file must have the byte order of the machine.
    EXPECT_NE(std::search(bytes->begin(), bytes->end(), first, first + 320 * 200 * 6),
              bytes->end());
    // Home holds what this test has put there, and nothing else.
    EXPECT_EQ(ListFolder(m_home.Folder().Path()).size(), 3);
}

// Raw pictures are developed, so it is known.
TEST_F(CommandLineTest, SaysWhatTheColorsOfACameraRawPictureAre) {
    test::DngFile dng;
    dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
    dng.sensor = test::SensorSamples(62, 42);
    // An even grey will do, because only the description of the colours is checked and not the
    // pixels.
    dng.sensor.samples.assign(dng.sensor.samples.size(), 1000);
    ASSERT_TRUE(SaveFileAtomically(File("a.dng"), test::MakeDng(dng)));
    EXPECT_EQ(Deliver({File("a.dng")}).errors, "");
    const auto reader = OpenImageFile(File("out/new.tif"));
    ASSERT_TRUE(reader && reader->IsOpen());
    reader->AllowDeepSamples();
    ImageFileInfo info;
    ASSERT_EQ(reader->ReadImageInfo(&info), kNoImageError);
    EXPECT_EQ(info.info.bitsPerSample, 16);
    // The opposite of the test above, where neither profile nor gamma may be stated.
    EXPECT_FALSE(reader->CopyEmbeddedProfile().empty());
    EXPECT_NEAR(info.gamma, 2.2, 0.1);
}

// Small pictures and prints are made as light as the gamma of the source asks for.
TEST_F(CommandLineTest, NotesWhatIsUnprocessed) {
    const TestPicture picture(40, 30, 3, 16);
    // Both rounds write the same file, so the second also shows that an existing one is replaced:
    // the old note would still say 0.
    for (const uint8_t isUnprocessed : {0, 1}) {
        FrameSettings frame = WholeFrame(picture);
        frame.bitsPerChannel = 16;
        frame.hdrOutput = isUnprocessed;
        const DeliveryOrder order = MakeOrder(picture, frame);
        EXPECT_EQ(Deliver({"--settings", order.settingsFile, order.picture}).errors, "");
        TiffDirectory tags;
        EXPECT_EQ(LoadFileTags(tags, File("out/new.tif")), kTagsDone);
        EXPECT_EQ(tags.GetMakerNoteValue(kNoteHdrOutput), isUnprocessed);
        EXPECT_EQ(tags.GetMakerNoteValue(kNoteSourceResolution), 300);
    }
}

TEST_F(CommandLineTest, KeepsTheTonesOfItsOwnFiles) {
    // The gamma of the working space isn't the one in force.
    const std::vector<uint8_t> profile = BuildRgbProfile("RGB", {.gamma = 1.8f}).Serialize();
    ASSERT_TRUE(SaveFileAtomically(File("working.icc"), profile));
    GeneralSettings settings;
    settings.generalGammaR = settings.generalGammaT = 2.2;
    StoreText(settings.cmsProfileInternal, File("working.icc"));
    PrefDocument document;
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    ASSERT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);

    TestPicture picture(64, 8, 3, 16);
    // A ramp from left to right, the same in all rows and channels: column 4 holds 4000 and column
    // 63 holds 63000.
    for (size_t i = 0; i < picture.samples.size(); ++i) picture.samples[i] = i / 3 % 64 * 1000;
    picture.profile = profile;
    // Uses Start and not Deliver, as the first output has to stay to be the source of the second
    // run.
    const auto deliver = [&](const std::string& from, const std::string& to) {
        const Run run = Start({"--deliver", to, "--preferences", File("preferences.xml"), from});
        EXPECT_EQ(run.errors, "");
        return test::ReadPlainPicture(to);
    };
    const test::PlainPicture first = deliver(MakeOrder(picture).picture, File("out/first.tif"));
    const test::PlainPicture again = deliver(File("out/first.tif"), File("out/again.tif"));
    // One step of difference is allowed for rounding.
    for (int32_t x = 4; x < 64; x += 10) EXPECT_NEAR(again.At(4, x, 1), first.At(4, x, 1), 1) << x;
}

TEST_F(CommandLineTest, GivesNegativesTheGammaOfFilm) {
    TestPicture picture(64, 8, 3, 8);
    for (size_t i = 0; i < picture.samples.size(); ++i)
        picture.samples[i] = static_cast<uint16_t>(60 + i / 3 % 64 * 2);
    const auto deliver = [&](double gammaOfFilm, double gammaOfPrints) {
        GeneralSettings settings;
        settings.internalNegative = 1;
        settings.generalGammaT = gammaOfFilm;
        settings.generalGammaR = gammaOfPrints;
        PrefDocument document;
        EXPECT_EQ(writePreferences(document, settings), PrefResult::Done);
        EXPECT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);
        const Run run =
            Deliver({"--preferences", File("preferences.xml"), MakeOrder(picture).picture});
        EXPECT_EQ(run.errors, "");
        return test::ReadPlainPicture(File("out/new.tif")).planes;
    };
    // From this result one gamma is changed at a time: the one of prints must make no difference,
    // the one of film must.
    const auto expected = deliver(1.2, 1.2);
    EXPECT_EQ(deliver(1.2, 2.2), expected);
    EXPECT_NE(deliver(2.2, 1.2), expected);
}

TEST_F(CommandLineTest, SaysNothingOfColorsForPeopleWithoutAWorkingProfile) {
    GeneralSettings settings;
    StoreText(settings.cmsProfileInternal, "");
    PrefDocument document;
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    ASSERT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);
    const Run run =
        Deliver({"--preferences", File("preferences.xml"), MakeOrder({64, 8, 3, 8}).picture});
    EXPECT_EQ(run.errors, "");
    const auto reader = OpenImageFile(File("out/new.tif"));
    ASSERT_TRUE(reader && reader->IsOpen());
    // The picture is delivered without a complaint, but no profile is put into it.
    EXPECT_TRUE(reader->CopyEmbeddedProfile().empty());
}

TEST_F(CommandLineTest, TakesPicturesWithoutAProfileForSrgbWhenTheirColorsAreConverted) {
    GeneralSettings settings;
    StoreText(settings.cmsProfileInternal, File("working.icc"));
    ASSERT_TRUE(SaveFileAtomically(File("working.icc"),
                                   GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes()));
    PrefDocument document;
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    ASSERT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);
    TestPicture picture(8, 8, 3, 8);
    // Sets the first of three channels and leaves the others at 0, which gives a pure red of 200.
    for (size_t i = 0; i < picture.samples.size(); i += 3) picture.samples[i] = 200;
    // Holds the picture by reference, so the second call delivers it with the profile that is
    // added in between.
    const auto deliverRed = [&] {
        const std::string to = File("out/red.tif");
        const Run run = Start({"--deliver", to, "--preferences", File("preferences.xml"),
                               MakeOrder(picture).picture});
        EXPECT_EQ(run.errors, "");
        return test::ReadPlainPicture(to).At(4, 4, 0);
    };
    const int red = deliverRed();
    picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
    EXPECT_EQ(red, deliverRed());
    // In a wider space the same red needs a smaller number. Without a conversion it would still be
    // 200, and the comparison above would hold for two pictures that were both left alone.
    EXPECT_LT(red, 190) << "the working space is wider";
}

TEST_F(CommandLineTest, DevelopsACameraRawFile) {
    test::DngFile dng;
    dng.sensor = test::SensorSamples(64, 48);
    for (int32_t y = 0; y < 48; ++y) {
        // Brightness rises by 60 with each column, whatever colour a sensor cell has, so the
        // developed picture must be a grey ramp.
        for (int32_t x = 0; x < 64; ++x) dng.sensor.At(y, x) = static_cast<uint16_t>(60 * x);
    }
    ASSERT_TRUE(SaveFileAtomically(File("grey.dng"), test::MakeDng(dng)));
    const Run run = Deliver({File("grey.dng")});
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.errors, "");
    const test::PlainPicture picture = test::ReadPlainPicture(File("out/new.tif"));
    ASSERT_EQ(picture.width, 62);  // the edge has no neighbours to take colours from
    ASSERT_EQ(picture.height, 46);
    for (int32_t x = 10; x < 60; x += 10) {
        EXPECT_GT(picture.At(20, x, 1), picture.At(20, x - 10, 1)) << x;
        // Equal sensor values have to give equal channels; a difference of 3 is left for rounding
        // and for the slope between neighbouring cells.
        EXPECT_NEAR(picture.At(20, x, 0), picture.At(20, x, 1), 3) << x;
        EXPECT_NEAR(picture.At(20, x, 2), picture.At(20, x, 1), 3) << x;
    }
}

TEST_F(CommandLineTest, LeavesNoFileWhenItFails) {
    const DeliveryOrder order = MakeOrder(TestPicture(1000, 1000, 3, 8));
    std::filesystem::copy_file(order.picture, File("cut.tif"));
    // The picture has 3,000,000 bytes of samples, so about half of them are missing while the
    // start of the file is whole.
    std::filesystem::resize_file(File("cut.tif"), 1'500'000);
    std::ofstream(File("text.txt")) << "no picture";
    // The second page goes into a copy, since other cases use the original as a picture that is in
    // order.
    std::filesystem::copy_file(order.picture, File("letter.tif"));
    test::AddSecondPage(File("letter.tif"));
    FrameSettings large = WholeFrame(TestPicture(1000, 1000, 3, 8));
    large.lockPixelDimension = 0;
    large.scaleX = large.scaleY = 10000;  // more pixels than an image may have
    ASSERT_TRUE(SaveFileAtomically(File("large"), RecordBytes(large)));

    // Others would act in their place, and nobody would see it.
    const auto savePreferences = [&](const char* name, auto profile) {
        GeneralSettings settings;
        StoreText(settings.*profile, File("gone.icc"));
        PrefDocument document;
        writePreferences(document, settings);
        EXPECT_EQ(document.SaveAs(File(name)), PrefResult::Done);
        return File(name);
    };
    const std::string working =
        savePreferences("working.xml", &GeneralSettings::cmsProfileInternal);
    const std::string grey = savePreferences("grey.xml", &GeneralSettings::cmsProfileGrey);

    // Status 2 means that the command line itself is wrong, status 1 that the work failed. The
    // message names what the person has to look at: for a missing profile the preferences that ask
    // for it, and for settings that can be read but not carried out the picture.
    const struct {
        const char* name;
        std::vector<std::string> arguments;
        int status;
        std::string named;  // in the line on standard error
    } cases[] = {
        {"no picture", {}, 2, "--deliver needs a picture"},
        {"an empty name", {"--settings", "", order.picture}, 2, "--settings needs a name"},
        {"an option of another program", {"-x", order.picture}, 2, "-x: no such option"},
        {"another kind of file", {"--deliver", "o.jpg", order.picture}, 2, "o.jpg: only TIFF"},
        {"missing", {File("none.tif")}, 1, "none.tif"},
        {"a text", {File("text.txt")}, 1, "text.txt"},
        {"cut off", {File("cut.tif")}, 1, "cut.tif: General data error. The file is cut off"},
        {"a letter", {File("letter.tif")}, 1, "letter.tif: The file has several pictures"},
        {"a folder", {m_home.Folder().Path().string()}, 1, "This is a folder."},
        {"no settings", {"--settings", File("text.txt"), order.picture}, 1, "text.txt"},
        {"no preferences", {"--preferences", File("text.txt"), order.picture}, 1, "text.txt"},
        {"no working profile", {"--preferences", working, order.picture}, 1, "working.xml"},
        {"no grey profile", {"--preferences", grey, order.picture}, 1, "grey.xml"},
        {"refused settings", {"--settings", File("large"), order.picture}, 1, "picture.tif"},
    };
    for (const auto& [name, arguments, status, named] : cases) {
        SCOPED_TRACE(name);
        const Run run = Deliver(arguments);
        EXPECT_EQ(run.status, status);
        EXPECT_NE(run.errors.find(named), std::string::npos) << run.errors;
        // One line for one failure, so that a script can show or log it as it is.
        EXPECT_EQ(std::count(run.errors.begin(), run.errors.end(), '\n'), 1) << run.errors;
        // Temporary files count as well. As the folder is empty after each case, the next one
        // starts from the same state.
        EXPECT_TRUE(IsOutputFolderEmpty());
    }
}

// A limit on the size of files fails in the same way as a full disk.
TEST_F(CommandLineTest, LeavesNoFileOnAFullDisk) {
    const DeliveryOrder order = MakeOrder(TestPicture(1000, 1000, 3, 8));
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // The samples need 3,000,000 bytes, so writing fails part of the way. The source is made
    // before the limit is set, because it is just as large. The hard limit stays as it was,
    // otherwise the old soft limit couldn't be restored.
    const rlimit small{2'000'000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Run run = Deliver({order.picture});
    // The limit is passed on to the child but also holds for this process, so it is lifted before
    // anything else is done.
    setrlimit(RLIMIT_FSIZE, &old);
    // Beyond the limit the system sends SIGXFSZ, which by default kills a process. An exit status
    // of 1 and a message show that the program treats it as a failed write.
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(run.errors.starts_with("quillomere: " + File("out/new.tif") + ": ")) << run.errors;
    EXPECT_TRUE(IsOutputFolderEmpty());
}

TEST_F(CommandLineTest, ExplainsItself) {
    // These need neither a picture nor a display. What they print goes to standard output, so
    // standard error stays empty.
    for (const char* option : {"--help", "-h", "--version"}) {
        const Run run = Start({option});
        EXPECT_EQ(run.status, 0) << option;
        EXPECT_EQ(run.errors, "") << option;
    }
}

#ifdef QM_HAS_WINDOWS
TEST_F(CommandLineTest, FailsWithoutADisplay) {
    // The platform is unset too, because one such as "offscreen" would let the program start
    // without a display.
    const test::Variable wayland("WAYLAND_DISPLAY", std::nullopt);
    const test::Variable platform("QT_QPA_PLATFORM", std::nullopt);
    const test::Variable display("DISPLAY", std::nullopt);
    const Run without = Start({});
    const test::Variable gone("DISPLAY", ":987");  // of a server that is gone
    const Run dead = Start({});
    const test::Variable chosen("QT_QPA_PLATFORM", "wayland");
    // Wayland's socket is looked for in this folder, and there is none. The variables stay set to
    // the end of the test, so the dead DISPLAY is still there in this run, but the chosen platform
    // doesn't use it.
    const test::Variable sockets("XDG_RUNTIME_DIR", m_home.Folder().Path());
    const Run noWayland = Start({});
    for (const Run& run : {without, dead, noWayland}) {
        EXPECT_EQ(run.status, 1);
        EXPECT_EQ(run.errors, "quillomere: there is no display to open windows on\n");
    }
}

// Stores hold a batch that was to go on when the last run was killed. The main window opens
// instead, and closes when the person logs out.
TEST_F(CommandLineTest, DoesntGoOnWithAnInterruptedBatch) {
    ASSERT_EQ(PrepareDelivery(MakeOrder(TestPicture(100, 50, 3, 8))), "");
    ASSERT_TRUE(OpenPreferenceFile());
    SetBatchMarker(gPreferenceFile);
    // The marker has to be on disk and the file closed before the other process reads it.
    gPreferenceFile.Close();
    const test::Variable platform("QT_QPA_PLATFORM", "offscreen");
    // True as soon as a running program answers. Without this wait the output folder might be
    // empty just because the program hadn't got far enough to go on with the batch.
    const auto isOpen = [] { return ShowInRunningProgram({}); };
    EXPECT_EQ(Start({"--receive", File("out")}, isOpen).status, 0);
    EXPECT_TRUE(IsOutputFolderEmpty());
}

TEST_F(CommandLineTest, ReceivesOnlyIntoFolders) {
    // An existing file and a missing name fail for different reasons, and the message has to give
    // the words of the system for each.
    const std::string picture = MakeOrder(TestPicture(4, 4, 3, 8)).picture;
    for (const auto& [place, error] :
         {std::pair(File("none"), ENOENT), std::pair(picture, ENOTDIR)}) {
        const Run run = Start({"--receive", place});
        EXPECT_EQ(run.status, 1);
        EXPECT_EQ(run.errors, "quillomere: " + place + ": " + std::strerror(error) + "\n");
    }
}

TEST_F(CommandLineTest, EndsWhenTheProgramIsAlreadyOpen) {
    const test::Variable platform("QT_QPA_PLATFORM", "offscreen");
    const Run first = Start({}, [&] {
        // Asked again and again until the first program answers. Only then is the second started,
        // and as the function returns true right after it, this happens once.
        if (!ShowInRunningProgram({})) return false;
        // Started directly and with an error file of its own, because Start would use the one that
        // the first program still has open. The second gets no signal: it must end by itself, with
        // status 0.
        test::Process second({QM_PROGRAM}, File("second"));
        EXPECT_EQ(second.Wait(), 0);
        return true;
    });
    EXPECT_EQ(first.status, 0);
    EXPECT_TRUE(ReadWholeFile(File("second"))->empty()) << "complaints";
}
#endif

}  // namespace
}  // namespace qm
