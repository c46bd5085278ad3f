/*
 * Plays a person who takes pictures, works on them, and moves, copies or deletes them, inside the
 * program or behind its back. Each step changes the real files and, beside them, a record of what
 * must still be found: `m_work` holds the frames by picture, `m_jobs` and `m_placed` the saved
 * jobs and the pictures on pages, with paths relative to her home. The checks at the end open, run
 * or deliver things again and compare them with that record. Frames, masks, jobs and pages need a
 * picture that `Open` has opened, since they work on the global session and its current frame.
 */
#include "support/photographer.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/companion_files.h"
#include "engine/batch/hot_folder_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/move_and_rename.h"
#include "engine/batch/save_frames.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/tiff_directory.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/given_numbers.h"
#include "engine/frames/stored_work.h"
#include "engine/host/host_session.h"
#include "engine/layout/frame_pictures.h"
#include "engine/layout/layout_records.h"
#include "engine/lighttable/renamed_pictures.h"
#include "engine/lighttable/turn_picture.h"
#include "engine/session/frame_edits.h"
#include "engine/session/host_identity.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/picture_stores.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "support/session_end.h"
#include "support/tagged_picture.h"

namespace qm::test {
namespace {

constexpr int32_t kWidth = 64, kHeight = 40;  // JPEG files of whole blocks can be turned
constexpr int kDensity = 100;
const std::string kFilmFamily = "CvFa";

// Names of output files follow the picture's name.
FrameSettings WithoutName(FrameSettings frame) {
    // Recorded frames and those searched for both go through here, so a frame still counts as the
    // same after its picture got another name.
    frame.outputName = {};
    frame.hasOwnName = 0;
    return frame;
}

void WriteJpeg(const std::string& path, TiffDirectory tags, const std::vector<uint8_t>& samples) {
    std::vector<uint8_t> file, exif;
    const JpegEncodeOptions options{.width = kWidth,
                                    .height = kHeight,
                                    .components = 1,
                                    .xDensity = kDensity,
                                    .yDensity = kDensity};
    // The encoder hands over its bytes piece by piece. They are gathered in `file`, which reaches
    // the disk only when `Finish` has succeeded.
    const auto encoder = StartJpegEncoder<uint8_t>(options, [&](std::span<const uint8_t> bytes) {
        file.insert(file.end(), bytes.begin(), bytes.end());
        return true;
    });
    for (const TiffEntry& entry : tags.Entries()) tags.SelectTag(entry.tag);
    tags.WriteTiff(exif);
    // In a JPEG file, Exif data is a TIFF structure behind these six bytes, in a marker segment
    // that comes before the image data. So the marker is written before the first row.
    constexpr uint8_t kStart[] = {'E', 'x', 'i', 'f', 0, 0};
    exif.insert(exif.begin(), std::begin(kStart), std::end(kStart));
    constexpr uint8_t kExifMarker = 0xE1;
    encoder->WriteMarker(kExifMarker, exif);
    for (size_t y = 0; y < kHeight; ++y)
        encoder->WriteRow(std::span(samples).subspan(y * kWidth, kWidth));
    EXPECT_TRUE(encoder->Finish() && SaveFileAtomically(path, file));
}

std::string JobName(size_t number) { return "Job " + std::to_string(number); }

void Show(const std::string& step) {
    if (std::getenv("QM_WORK_SHOW")) std::cerr << step << std::endl;
}

}  // namespace

Photographer::Photographer() : m_viewBefore(InstallSessionView(this)) { Start(); }

Photographer::~Photographer() {
    // The session ends while this object is still the installed view, so questions that come up on
    // the way still reach `KeepsFrames`. Only then does the earlier view return.
    test::EndSession();
    CloseFilmStores();
    InstallSessionView(m_viewBefore);
}

bool Photographer::KeepsFrames(const std::string& path) {
    ++m_questions;
    // `path` must begin with her home, whose length is cut off. `FindPicture` makes a link count
    // as the picture to which it leads.
    const bool isHers = m_work.contains(FindPicture(path.substr(File("").size())));
    Show("asked about " + path + (isHers ? ": yes" : ": no"));
    // With `m_isWrong` set, the answer is turned round: no for a picture with work, yes for one
    // without.
    return isHers != m_isWrong;
}

void Photographer::Start() {
    OpenPreferenceFile();
    BuildSourceList();
}

void Photographer::TakePicture(const std::string& path, const std::string& taken) {
    // The count goes into the pattern of samples, so the next picture looks different.
    // `EditElsewhere` leaves the count as it is and halves the values instead.
    ++m_pictures;
    WritePicture(path, taken, 1);
}

void Photographer::EditElsewhere(const std::string& path, const std::string& taken) {
    WritePicture(path, taken, 2);
}

void Photographer::WritePicture(const std::string& path, const std::string& taken, int divisor) {
    std::filesystem::create_directories(std::filesystem::path(File(path)).parent_path());
    TiffDirectory tags;
    tags.SetTagFromInt(kTagXResolution, kDensity);
    if (!taken.empty()) tags.SetTagText(36867, taken);
    std::vector<uint8_t> samples;
    // Values wrap at 256 before the division. In the second picture, sample 200 is 200 * 2 + 3 =
    // 403, which becomes 147, or 73 with divisor 2.
    for (int i = 0; i < kWidth * kHeight; ++i)
        samples.push_back(
            static_cast<uint8_t>(static_cast<uint8_t>(i * m_pictures + i / kWidth) / divisor));
    if (path.ends_with(".jpg")) {
        WriteJpeg(File(path), tags, samples);
    } else {
        WriteTaggedPicture(File(path), tags, kWidth, kHeight, samples);
    }
}

bool Photographer::Open(const std::string& path) {
    // The former session is saved and closed before the new one starts, so its frames are on disk
    // even if the new picture can't be opened.
    if (gSessionFile.IsOpen()) SaveSession();
    gSessionFile.Close();
    if (SourceStartSession({}, {.path = File(path), .mayAsk = true}) != SourceStart::kStarted)
        return false;
    OpenPictureStore();
    SetOriginalKind(ReadKindOfPicture(gSessionFile));
    LoadImageOrientation();
    UpdateFrameSource();
    InitSessionSettings(HostPreferenceContext());
    // Only a session file without a stored frame list gets the untouched frame noted.
    if (CountResources(gSessionFile, GetFrameListType(gOriginalKind)) == 0)
        RememberUntouchedFrame(gSessionFile, CurrentFrame());
    DropOldestImages();
    // Work done through a link is recorded under the name that the picture already has in
    // `m_work`.
    m_open = FindPicture(path);
    Show("open " + path + " with " + std::to_string(gFrameList.size()) + " frames of " +
         ExtractPathFileName(gSessionFile.Path()));
    return true;
}

void Photographer::MakeFrame(const std::string& mask, int32_t film) {
    const int number = ++m_frames;
    Show("frame " + std::to_string(number) + " on " + m_open);
    // Place and tone depend on the number: frame 7 lies at 0.10 and 0.05 and has a maximum output
    // of 248. Places come again after 15 frames, but the output differs within any 200 in a row,
    // so `FindsWork` can tell frames apart by their settings.
    const double left = number % 5 * 0.05, top = number % 3 * 0.05;
    FrameSettings& frame = AddFrame(gFrameList, CurrentFrame(), {left, top, 0.3, 0.2});
    frame.toneBlocks[kMasterTone].maximumOutput = static_cast<uint8_t>(255 - number % 200);
    // An empty `mask` adds no color layer, and film 0 leaves the film that `AddFrame` gave.
    EXPECT_TRUE(StoreCloning(frame, {.frameRect = frame.frameRect}));
    if (!mask.empty()) {
        frame.colorLayerCount = 1;
        StoreText(frame.colorLayers[0].maskName, mask);
    }
    if (film != 0) {
        frame.filmProfileId = static_cast<uint16_t>(film);
        frame.filmFamilyCode = StoredFilmFamilyCode(kFilmFamily);
    }
    EXPECT_TRUE(SaveSession());
    // The description is made last, when mask and film are set and the session is saved, since it
    // includes the delivered image.
    m_work[m_open].push_back(Describe(frame));
}

void Photographer::InvertMask() {
    FrameSettings& frame = CurrentFrame();
    std::vector<Made>& work = m_work[m_open];
    // The record has to be found before the frame changes, because it is searched for by the old
    // settings. Without a record or a mask of that name nothing happens.
    const auto made = std::ranges::find(work, WithoutName(frame), &Made::frame);
    const std::string mask = LoadText(frame.colorLayers[0].maskName);
    if (made == work.end() || !FindMaskIdByName(kMaskType, mask)) return;
    const std::optional<std::string> own = MaskForChange(mask);
    ASSERT_TRUE(own && InvertNamedMask(kMaskType, *own));
    // `MaskForChange` may answer with another name than the one asked for, so the frame must refer
    // to the mask that was really inverted before the session is saved.
    StoreText(frame.colorLayers[0].maskName, *own);
    EXPECT_TRUE(SaveSession());
    *made = Describe(frame);
}

void Photographer::DeleteWhatIsUnused() {
    const auto clean = [](ResourceFile& store, FourCharCode type, int32_t first,
                          const RecordsInUse& inUse) {
        // Runs from the last index down, so that removing a record can't shift one that is still
        // to be visited.
        for (int index = CountResources(store, type); index > 0; --index) {
            const int32_t id = GetResourceIdByIndex(store, type, index).value_or(0);
            if (id < first || inUse.Contains(id)) continue;
            // The number is noted while the record is still there, and if that fails the record
            // stays.
            EXPECT_TRUE(RememberNumber(store, type, id) && RemoveResource(store, type, id));
        }
    };
    clean(gPreferenceFile, kMaskType, 0, FindMasksInUse());
    clean(GetFilmProfileStoreForFamily(kFilmFamily), kFilmProfileType, kFirstOwnFilm,
          FindFilmsInUse(kFilmFamily));
}

// Used both to record a frame and to check it later, so both sides are delivered and loaded in the
// same way.
Photographer::Made Photographer::Describe(const FrameSettings& frame) {
    return {WithoutName(frame), Deliver(frame),
            ReadMaskRegion(kMaskType, LoadText(frame.colorLayers[0].maskName)),
            LoadFilmProfile(frame.filmProfileId, FilmFamilyText(frame.filmFamilyCode))};
}

// Ends and reopens what the program holds, but keeps `m_work`, `m_jobs` and `m_placed`: they are
// what she remembers, against which the reopened program is measured.
void Photographer::Restart() {
    Show("restart");
    if (gSessionFile.IsOpen()) SaveSession();
    test::EndSession();
    CloseFilmStores();
    ForgetStoreCopies();
    Start();
}

// The pointers lead into `m_jobs` and `m_placed`, so use them before another job or page picture
// is added.
std::vector<Photographer::UsedPicture*> Photographer::UsedPictures() {
    std::vector<UsedPicture*> used;
    for (MadeJob& job : m_jobs) used.push_back(&job.picture);
    for (Placed& placed : m_placed) used.push_back(&placed.picture);
    return used;
}

// All at once: one may have got the name that another one had. Without her home.
void Photographer::Follow(const std::vector<RenamedFile>& moved, bool isOnLightTable) {
    for (const auto& [from, to] : moved)
        Show((isOnLightTable ? "light table: " : "elsewhere: ") + from + " to " + to);
    const auto follow = [&](const std::string& path) {
        // Moving a folder takes along what is inside: with "a" moved to "b", "a/x.tif" becomes "b"
        // and the rest "/x.tif". Other paths stay as they are.
        const auto found = std::ranges::find_if(
            moved, [&](const RenamedFile& file) { return IsPathInside(path, file.from); });
        return found == moved.end() ? path : found->to + path.substr(found->from.size());
    };
    // A new map is filled, so two pictures that exchange names don't overwrite each other's work.
    std::map<std::string, std::vector<Made>> work;
    for (auto& [path, made] : m_work) work[follow(path)] = std::move(made);
    m_work = std::move(work);
    for (UsedPicture* const used : UsedPictures()) {
        // `path` is where the picture really is, `known` where the program believes it to be. A
        // move elsewhere changes only `path`. This must be asked before either changes.
        const bool wasKnown = used->IsKnown();
        const std::string known = follow(used->known);
        used->path = follow(used->path);
        // Another picture may have left the place at which this one was.
        if (isOnLightTable && known != used->known) used->known = wasKnown ? known : "";
    }
    m_open = follow(m_open);
}

void Photographer::MoveElsewhere(const std::string& from, const std::string& to) {
    std::filesystem::create_directories(std::filesystem::path(File(to)).parent_path());
    std::filesystem::rename(File(from), File(to));
    // The program isn't told, so jobs and pages may lose the picture from here on.
    Follow({{from, to}}, false);
}

void Photographer::MoveOnLightTable(const std::string& from, const std::string& to) {
    std::filesystem::create_directories(std::filesystem::path(File(to)).parent_path());
    std::filesystem::rename(File(from), File(to));
    // The record follows first, so that a question to `KeepsFrames` during the next call is
    // answered by the new paths.
    Follow({{from, to}}, true);
    FollowRenamedPictures({{File(from), File(to)}});
}

void Photographer::RenameOnLightTable(const std::vector<std::string>& paths,
                                      const std::string& nameTemplate, const std::string& folder) {
    std::vector<std::string> files;
    for (const std::string& path : paths) files.push_back(File(path));
    const MoveAndRenameSettings settings{nameTemplate,
                                         folder.empty() ? FileAction::kLeave : FileAction::kMove};
    const MoveAndRenameResult result =
        MoveAndRename(files, settings, File(folder), [](const auto&) { return true; });
    // The message is built only when the expectation fails, so `front` isn't called on an empty
    // list.
    EXPECT_TRUE(result.failed.empty()) << result.failed.front();
    std::vector<RenamedFile> moved;
    const size_t home = File("").size();
    for (const auto& [from, to] : result.done)
        moved.push_back({from.substr(home), to.substr(home)});
    Follow(moved, true);
    FollowRenamedPictures(result.done);
}

void Photographer::CopyOnLightTable(const std::string& from, const std::string& to) {
    // Work that is still only in memory has to be in the files before they are copied, since the
    // copy is expected to have the same frames.
    if (gSessionFile.IsOpen()) SaveSession();
    std::filesystem::create_directories(std::filesystem::path(File(to)).parent_path());
    ASSERT_EQ(TransferPicture(File(from), File(to), false), MoveResult::Done);
    m_work[to] = m_work[from];
    Show("copy " + from + " to " + to);
}

void Photographer::CopyElsewhere(const std::string& from, const std::string& to) {
    std::filesystem::create_directories(std::filesystem::path(File(to)).parent_path());
    // Throws when there is already a file at the target.
    std::filesystem::copy_file(File(from), File(to));
    m_work[to] = m_work[from];
    Show("elsewhere: copy " + from + " to " + to);
}

void Photographer::Delete(const std::string& path) {
    Show("delete " + path);
    std::filesystem::remove_all(File(path));
    std::erase_if(m_work, [&](const auto& work) { return IsPathInside(work.first, path); });
    for (UsedPicture* const used : UsedPictures()) {
        // The job or page stays in the record, but an empty path says that its picture no longer
        // exists.
        if (IsPathInside(used->path, path)) used->path.clear();
    }
}

void Photographer::TurnOnLightTable(const std::string& path) {
    const bool isWorkedOn = m_work.contains(path);
    // The turn is tried in any case and must be refused for a picture with work. For one without
    // work both answers will do.
    EXPECT_FALSE(TurnUnusedPicture(File(path), {.mirrorX = true, .mirrorY = true}) && isWorkedOn);
}

void Photographer::SaveJob() {
    Job job = MakeNewJob();
    job.output = {File("jobs"), OutputType::Tiff, {}};
    AddEntry(job, MakeEntry(CurrentFrame(), JobEntryKind::kFile));
    // The name uses the count before the job is added, so job n is `m_jobs[n]`, on which `RunsJob`
    // relies. `qm::` reaches the free function instead of this method.
    ASSERT_TRUE(qm::SaveJob(job, JobName(m_jobs.size())));
    m_jobs.push_back({{m_open, m_open}, Deliver(CurrentFrame())});
}

void Photographer::PutOnPage() {
    PageLayout layout = LoadStoredLayout(gPreferenceFile).value_or(PageLayout{});
    LayoutFrame frame = MakePictureFrame({File(m_open), {kWidth, kHeight}, kDensity, {}}, {});
    NotePicture(frame);
    AppendFrame(layout, std::move(frame));
    ASSERT_TRUE(StoreLayout(gPreferenceFile, layout));
    // Pictures are appended to the layout and to `m_placed` in step, because `HasItsPages`
    // compares them by index.
    m_placed.push_back({{m_open, m_open}, ReadWholeFile(File(m_open))});
}

testing::AssertionResult Photographer::HasItsPages() const {
    if (m_placed.empty()) return testing::AssertionSuccess();
    const std::optional<PageLayout> layout = LoadStoredLayout(gPreferenceFile);
    if (!layout || layout->frames.size() != m_placed.size())
        return testing::AssertionFailure() << "pictures are missing on the pages";
    for (size_t i = 0; i < m_placed.size(); ++i) {
        const LayoutFrame& frame = layout->frames[i];
        const std::string& path = frame.picturePath;
        const auto& [picture, file] = m_placed[i];
        // `isTold` means that the page notices a file that isn't its picture; `isIt` that its path
        // leads to where the picture is now. A deleted picture has an empty path, which would
        // otherwise stand for the home folder itself.
        const bool isTold = !IsPictureOf(frame, path);
        const bool isIt = !picture.path.empty() && AreSameFile(path, File(picture.path));
        if (isIt && isTold)
            return testing::AssertionFailure() << picture.path << " isn't known on its page";
        if (!isIt && picture.IsKnown())
            return testing::AssertionFailure() << "a page has lost " << picture.path;
        // A page that notices nothing must show the very bytes that were placed on it.
        if (!isTold && ReadWholeFile(path) != file)
            return testing::AssertionFailure() << path << " is on the page of another picture";
    }
    return testing::AssertionSuccess();
}

testing::AssertionResult Photographer::RunsJob(size_t number) {
    const MadeJob& made = m_jobs[number];
    std::optional<Job> job = OpenJob(JobName(number));
    const std::string& picture = made.picture.path;
    if (!job || !AreSameFile(job->entries.front().path, File(picture))) {
        // It is somewhere else, and there may be another one in its place.
        if (!made.picture.IsKnown()) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "a job has lost " << picture;
    }
    const std::vector<PlannedFile> plan = PlanJob(*job, ChooseAllEntries(*job), Written::kAgain);
    RunJobEntries(*job, plan);
    if (job->entries.front().Status() == JobStatus::kFailed)
        return testing::AssertionFailure() << "a job of " << picture << " fails";
    const bool isSame = ReadPlainPicture(plan.front().path).planes == made.image.planes;
    // The output is removed before the result is judged, so a failed comparison leaves no file
    // behind either.
    std::filesystem::remove(plan.front().path);
    if (isSame) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "a job of " << picture << " gives another image";
}

testing::AssertionResult Photographer::HotFolderWorks(bool adjusts) {
    HotFolderSettings folder{.name = "Scans", .isActive = 1, .applyImageAuto = adjusts};
    folder.inputFolder = File("hot/in");
    folder.outputFolder = File("hot/out");
    for (const std::string& path : {folder.inputFolder, folder.outputFolder})
        std::filesystem::create_directories(path);
    const std::string original = "hot/a.tif";
    // The original is taken only once, so that later runs start from the same samples and can be
    // compared.
    if (!GetFileStatus(File(original))) TakePicture(original);
    std::filesystem::copy_file(File(original), folder.inputFolder + "/a.tif");
    // A hot folder works beside the open session, whose frames must come out unchanged.
    const FrameList before = gFrameList;
    HotFolderReport report;
    ProcessHotFolderPicture(folder, "a.tif", report);
    if (!report.isWritten)
        return testing::AssertionFailure() << "a hot folder fails: " << report.problem;
    if (gFrameList != before) return testing::AssertionFailure() << "a hot folder changes frames";
    const PlainPicture image = ReadPlainPicture(folder.outputFolder + "/a.tif");
    std::filesystem::remove(folder.outputFolder + "/a.tif");
    // The first run with each value of `adjusts` only sets the image to compare with; later runs
    // must give the same planes.
    const auto [first, isNew] = m_fromHotFolder.try_emplace(adjusts, image);
    if (first->second.planes == image.planes) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "a hot folder gives another image";
}

// Links lead to a picture in several ways.
std::string Photographer::FindPicture(const std::string& path) const {
    for (const auto& [picture, made] : m_work) {
        if (AreSameFile(File(picture), File(path))) return picture;
    }
    return path;
}

std::vector<std::string> Photographer::Pictures() const {
    // Returns copies in the order of the map, so a caller can move or delete pictures while going
    // through them.
    std::vector<std::string> paths;
    for (const auto& [path, made] : m_work) paths.push_back(path);
    return paths;
}

testing::AssertionResult Photographer::FindsWork(const std::string& path) {
    if (!Open(path)) return testing::AssertionFailure() << path << " can't be opened";
    for (const Made& made : m_work[m_open]) {
        // Looks for each recorded frame by its settings, wherever it stands in the list; further
        // frames there are no failure. What is found is then delivered again, so changed masks and
        // films show up too.
        const auto found = std::ranges::find(gFrameList, made.frame, WithoutName);
        if (found == gFrameList.end())
            return testing::AssertionFailure() << path << " has lost a frame";
        const Made now = Describe(*found);
        if (now.image.planes != made.image.planes)
            return testing::AssertionFailure() << "a frame of " << path << " has changed";
        if (now.mask != made.mask)
            return testing::AssertionFailure() << "a mask of " << path << " has changed";
        if (!now.film || *now.film != *made.film)
            return testing::AssertionFailure() << "a film of " << path << " has changed";
    }
    return testing::AssertionSuccess();
}

PlainPicture Photographer::Deliver(const FrameSettings& frame) {
    const std::string path = File("delivered.tif");
    // All deliveries share one file name, so the last result is removed first and can't be taken
    // for the new one. If writing fails, the result is an empty picture.
    std::filesystem::remove(path);
    if (WriteFrame(frame, OutputType::Tiff, path).outcome != WriteResult::kWritten) return {};
    return ReadPlainPicture(path);
}

}  // namespace qm::test
