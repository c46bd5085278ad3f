#include "engine/host/host_session.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/write_problem.h"
#include "engine/batch/output_names.h"
#include "engine/color/color_transform_set.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/view_records.h"
#include "engine/host/frame_batch.h"
#include "engine/host/host_delivery.h"
#include "engine/image/progress.h"
#include "engine/raw/camera_profiles.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_edits.h"
#include "engine/session/general_preferences.h"
#include "engine/session/host_identity.h"
#include "engine/session/picture_choices.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/settings/store_migration.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr FourCharCode kSourceType = MakeFourCharCode("SCAN");
constexpr int32_t kSourceId = 128;

constexpr int kStartFailed = 176;
constexpr int kSessionNotSaved = 60303, kQuitAnyway = 63200;

// Somebody may start the program while a frame is delivered, and open another picture there. Then
// the stores no longer say how the batch goes on.
struct BatchPlace {
    std::string picture;
    int next = 0;  // frame, from 1
};

struct HostSession {
    bool isPrepared = false;
    std::unique_ptr<HostDelivery> delivery;
    std::optional<BatchPlace> batch;
    std::vector<uint8_t> profile;  // the host reads it
    bool isGivenUp = false;        // the person knows that it can't be saved
    bool isStopped = false;        // its delivery, by the host, the person or a failure
    std::string problem;
};
HostSession gSession;

void GiveUpBatch() {
    gSession.batch.reset();
    ForgetFrameBatch();
}

// Steps need the stores only for a while, so that another run can have them in between. What was
// open before stays open.
class StoreAccess {
 public:
    StoreAccess() {
        if (m_opensPreferences) OpenPreferenceFile();
    }
    ~StoreAccess() {
        if (m_opensSession) gSessionFile.Close();
        if (!m_opensPreferences) return;
        CloseFilmStores();
        gPreferenceFile.Close();
    }
    StoreAccess(const StoreAccess&) = delete;
    StoreAccess& operator=(const StoreAccess&) = delete;

    // The store of the image source; it must be known.
    void OpenSession() const {
        if (m_opensSession) OpenPictureStore();
    }

 private:
    const bool m_opensPreferences = !gPreferenceFile.IsOpen();
    const bool m_opensSession = !gSessionFile.IsOpen();
};

// The source that was used last, by its entry in the list; another one asks for the sample picture
// of the very first start.
SourceListEntry ReadStoredSource() {
    SourceListEntry stored;
    ReadResourceRecord(gPreferenceFile, kSourceType, kSourceId, stored);
    const auto& entries = gSourceList.entries;
    const auto found = std::ranges::find_if(entries, [&](const SourceListEntry& entry) {
        // Its place in the list may be another one by now.
        return entry.index > 0 && entry.bus == stored.bus && entry.vendor == stored.vendor &&
               entry.product == stored.product;
    });
    if (found != entries.end()) return *found;
    stored.index = kOpenSampleImage;
    return stored;
}

bool SelectImageSource() {
    const bool isBatch = gSession.batch || HasBatchMarker(gPreferenceFile);
    LoadGeneralPreferences(HostPreferenceContext());
    BuildSourceList();
    WritableOriginalKind() = ReadOriginalKind(gPreferenceFile, {});  // of the last session
    // A batch goes on without asking anything. Hot folders and the light table work without this
    // picture.
    SourceStartOptions options{.mayAsk = !isBatch && !gHostFlags.isLauncher};
    if (gSession.batch) options.path = gSession.batch->picture;
    const SourceStart started = SourceStartSession(ReadStoredSource(), options);
    // What was answered is there when the session reads its preferences.
    if (options.mayAsk) SaveGeneralPreferences(HostPreferenceContext());
    if (started != SourceStart::kFailed) return true;
    // The stores may name a picture that somebody opened meanwhile.
    if (!std::exchange(gSession.batch, {})) RemoveResource(gPreferenceFile, kSourceType, kSourceId);
    return false;
}

std::string DescribeUnsavedSession() {
    return TextWithWriteObstacle(kSessionNotSaved, gSessionFile.Path());
}

void ReportFailure(const std::string& problem) {
    GetErrorLog().WriteErrorLog("Host session failed: " + problem);
    ShowError(problem);
}

bool StoreSession() {
    // One step for each store, however much goes into it.
    ResourceBatch preferences(gPreferenceFile);
    ResourceBatch session(gSessionFile);
    SaveImageSourceChoice();
    WriteCurrentImageXml();  // for the other frames of a batch
    FollowOpenPicture();
    const bool areFramesSaved =
        SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind));
    if (areFramesSaved) RemoveUnusedFrameRecords();
    const bool isSaved[] = {
        areFramesSaved,
        SavePreviewOrientation(),
        KeepChoicesOfPicture(gSessionFile),
        SaveDialogPositions(gPreferenceFile),
        SaveTransparencyFlag(gPreferenceFile, gOriginalKind.transparent),  // for new pictures
        SaveGeneralPreferences(HostPreferenceContext()),
        preferences.Commit(),
        session.Commit(),
    };
    return std::ranges::all_of(isSaved, std::identity());
}

// Starts the image and describes it to the host.
bool StartDelivery(const FrameSettings& frame, int number, int total, AcquireRecord& record) {
    auto delivery = std::make_unique<HostDelivery>(frame, number, total);
    if (const std::string problem = delivery->Start(record); !problem.empty()) {
        delivery.reset();  // its progress is over
        if (!IsProgressAborted()) ReportDeliveryProblem(LoadString(kStartFailed) + "\n" + problem);
        return false;
    }
    if (record.canFinalize) record.wantsFinalize = 1;
    // Already now, since many kinds of files begin with it.
    if (record.canUseProfiles) gSession.profile = delivery->Profile();
    record.profile = gSession.profile.data();
    record.profileSize = static_cast<int64_t>(gSession.profile.size());
    gSession.delivery = std::move(delivery);
    return true;
}

bool RunFrameBatchStep(AcquireRecord& record) {
    const std::optional<FrameBatchStep> step = TakeNextBatchFrame();
    if (!step) {
        GiveUpBatch();
        // With a full disk it can't even be forgotten.
        ReportDeliveryProblem(IsFrameBatchPending() ? DescribeUnsavedSession()
                                                    : LoadString(kStartFailed));
        return false;
    }
    // Where there are several, the person has placed them: no slide is looked for. The list of
    // frames can't tell, since it is empty by now.
    const uint8_t findsSlide = gGeneralSettings.autoFrameWithADF;
    if (step->total > 1) WritableGeneralSettings().autoFrameWithADF = 0;
    const bool isStarted = StartDelivery(step->frame, step->number, step->total, record);
    WritableGeneralSettings().autoFrameWithADF = findsSlide;
    if (!isStarted) {
        GiveUpBatch();
        return false;
    }
    record.acquireAgain = step->number < step->total;
    gSession.batch.reset();
    if (record.acquireAgain) gSession.batch = {gCurrentImage.path, step->number + 1};
    return true;
}

// After the person has chosen to deliver: the current frame, or the first one of a batch.
bool PrepareAcquisition(AcquireRecord& record, bool isStored) {
    const size_t frames = gFrameList.size();
    const bool isBatch = gGeneralSettings.saveFileBatch && frames > 1;
    const int total = isBatch ? static_cast<int>(frames) : 1;
    if (!StartDelivery(CurrentFrame(), 1, total, record)) return false;
    if (!isBatch) return true;
    // The others come from the store. Without them, or the counter, some would be missing or wrong,
    // and nobody would notice.
    if (!isStored || !SetBatchMarker(gPreferenceFile) || !StoreNextBatchFrame(2)) {
        GiveUpBatch();
        gSession.delivery.reset();  // its progress is over
        ReportDeliveryProblem(DescribeUnsavedSession());
        return false;
    }
    gSession.batch = {gCurrentImage.path, 2};
    record.acquireAgain = 1;
    return true;
}

bool IsSupportWanted(const AcquireRecord& record) {
    return record.serviceRequest == MakeFourCharCode("JHEO") ||
           record.serviceRequest == MakeFourCharCode("QMSD") || TheSessionView().IsSupportWanted();
}

bool RunSession(AcquireRecord& record) {
    LoadImageOrientation();
    UpdateFrameSource();
    InitSessionSettings(HostPreferenceContext());
    // Hot folders run all day and change nothing in the stores. They leave them to the program that
    // the person works with meanwhile.
    const bool isHotFolder = gHostFlags.isHotFolderLauncher;
    if (isHotFolder) {
        gPreferenceFile.OpenCopy(gPreferenceFile);
        gSessionFile.OpenCopy(gSessionFile);
    }
    gSession.isGivenUp = false;
    const bool delivers = TheSessionView().RunMainWindow();
    const bool isStored =
        !isHotFolder && !gSession.isGivenUp && SaveSession();  // also after Cancel
    const bool isStarted = delivers && PrepareAcquisition(record, isStored);
    gFrameList.clear();
    if (isStarted || !delivers || !IsProgressAborted() || !gGeneralSettings.generalReopenQM)
        return isStarted;
    // The person has stopped the image before the host got any of it, and goes on with this
    // picture.
    return RunSession(record);
}

// Answers whether the host has got a band, or everything.
bool DeliverBands(AcquireRecord& record) {
    while (true) {
        const std::string problem = gSession.delivery->Continue(record);
        if (!problem.empty()) {
            gSession.delivery.reset();  // its progress is over
            ReportDeliveryProblem(problem);
            return false;
        }
        if (IsProgressAborted()) return false;
        if (!record.data || !record.advanceState) return true;
        if (record.advanceState(&record) != 0) return false;
    }
}

// Whoever stops one frame of a batch doesn't want the others.
void StopDelivery() {
    gSession.delivery.reset();
    gSession.isStopped = true;
    const StoreAccess stores;
    stores.OpenSession();
    GiveUpBatch();
}

void SetHostFlags() {
    HostFlags& flags = WritableHostFlags();
    flags.isLightTableLauncher = IsHostLightTableLauncher();
    flags.isHotFolderLauncher = IsHostHotFolderLauncher();
    flags.isLauncher = flags.isLightTableLauncher || flags.isHotFolderLauncher;
}

// Ends a batch of frames: forgets its counter and tells the person.
void SignalBatchEnd() {
    const StoreAccess stores;
    stores.OpenSession();
    if (AcquireRecord* const record = CurrentHostRecord()) record->acquireAgain = 0;
    GiveUpBatch();
    TheSessionView().FrameBatchEnded();
}

}  // namespace

void HandlePrepare(AcquireRecord& record) {
    TheSessionView().ShowAbout(true);
    gSession.isPrepared = true;
    // The other half is for what the host makes of the bands.
    record.maximumData /= 2;
}

void HandleAbout() {
    const StoreAccess stores;
    TheSessionView().ShowAbout(false);
}

HostResult HandleStart(AcquireRecord& record) {
    // Now, since the person lets go of the keys when something happens.
    const bool wantsSupport = IsSupportWanted(record);
    // The main window has closed it; a session without one ends here.
    const struct SplashEnd {
        ~SplashEnd() { TheSessionView().CloseSplash(); }
    } splashEnd;
    EndSession();
    TakeAcquireAgainRequest();  // of an earlier session
    gSession.profile.clear();
    gSession.problem.clear();
    gSession.isStopped = false;
    record.acquireAgain = 0;
    record.data = nullptr;
    SetHostFlags();

    MovePreferenceFileToPrefs();
    // A copy is all that hot folders need, so nobody has to know that the stores are in use.
    std::optional<NoAlerts> quiet;
    if (gHostFlags.isHotFolderLauncher) quiet.emplace();
    const StoreAccess stores;
    quiet.reset();
    LoadCameraProfiles();
    const bool beginsAnew = gSession.isPrepared && !TheSessionView().KeepsFrameBatch();
    if (beginsAnew) gSession.batch.reset();
    const auto offerSupport = [&] {
        if (wantsSupport || IsSupportWanted(record)) TheSessionView().OfferSupport();
    };
    if (!SelectImageSource()) {
        offerSupport();
        return kHostStopped;
    }
    if (const SourceListEntry* const source = gSourceList.Current()) {
        MigrateScannerModelFiles(source->vendor.Text(), source->product.Text());
    }
    // Hot folders and the light table alone work without this picture.
    if (gHostFlags.isLauncher) quiet.emplace();
    stores.OpenSession();
    quiet.reset();
    offerSupport();
    WritableHostFlags().opensLightTable =
        gHostFlags.isLightTableLauncher ||
        (!TakePictureAtStart() && gGeneralSettings.generalOpenKWTStart);
    if (beginsAnew) {
        GiveUpBatch();
        ResetBatchCounter();
    }
    SetOriginalKind(ReadKindOfPicture(gSessionFile));
    const bool goesOn =
        !beginsAnew &&
        (IsFrameBatchPending() || (gSession.batch && StoreNextBatchFrame(gSession.batch->next)));

    // Without the main window nobody else brings back what was chosen for the picture.
    if (goesOn) {
        UseChoicesOfPicture(gSessionFile);
        LoadCameraDevelopPreset();
    }
    const bool isStarted = goesOn ? RunFrameBatchStep(record) : RunSession(record);
    if (!isStarted) EndSession();
    return isStarted ? kHostDone : kHostStopped;
}

HostResult HandleContinue(AcquireRecord& record) {
    record.data = nullptr;
    if (!gSession.delivery) return kHostStopped;
    try {
        if (DeliverBands(record)) return kHostDone;
    } catch (const std::exception&) {
        StopDelivery();
        throw;
    }
    record.data = nullptr;
    StopDelivery();
    return kHostStopped;
}

void HandleFinish(AcquireRecord& record) {
    record.data = nullptr;
    gSession.delivery.reset();  // its progress is over
    const bool isDone = !gSession.isStopped && gSession.problem.empty();
    if (!record.acquireAgain && gGeneralSettings.saveFileBatch && isDone) {
        const StoreAccess stores;
        stores.OpenSession();
        if (!IsFrameBatchPending()) SignalBatchEnd();
    }
    EndSession();
    if (!record.acquireAgain) record.acquireAgain = gGeneralSettings.generalReopenQM != 0;
    gSession.isPrepared = false;
}

void HandleFinalize(AcquireRecord& record) {
    if (!record.acquireAgain) return;
    const StoreAccess stores;
    stores.OpenSession();
    GiveUpBatch();
}

const std::string& GetDeliveryProblem() { return gSession.problem; }

void ReportDeliveryProblem(const std::string& problem) {
    gSession.problem = problem;
    ReportFailure(problem);
}

double GetDeliveredGamma() { return gSession.delivery ? gSession.delivery->Gamma() : 0; }
const ImageJob* GetDeliveredJob() {
    return gSession.delivery ? &gSession.delivery->Job() : nullptr;
}

void EndSession() {
    gSession.delivery.reset();
    CloseCurrentImage();
    ReleaseColorTransformSet();
}

bool SaveImageSourceChoice() {
    const SourceListEntry* const entry = gSourceList.Current();
    return entry && AddResource(gPreferenceFile, kSourceType, kSourceId, RecordBytes(*entry), "");
}

bool SaveSession() {
    if (StoreSession()) return true;
    ReportFailure(DescribeUnsavedSession());
    return false;
}

bool SaveSessionBeforeExit() {
    if (StoreSession()) return true;
    const std::string question = DescribeUnsavedSession() + "\n\n" + LoadString(kQuitAnyway);
    gSession.isGivenUp = Confirm(question);
    return gSession.isGivenUp;
}

}  // namespace qm
