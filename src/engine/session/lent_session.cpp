#include "engine/session/lent_session.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>
#include <vector>

#include "engine/base/guarded_work.h"
#include "engine/color/color_transform_set.h"
#include "engine/film/film_stores.h"
#include "engine/formats/read_result.h"
#include "engine/formats/reader_colors.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/session_frames.h"
#include "engine/preview/film_base.h"
#include "engine/preview/preview.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/session/measured_colors.h"
#include "engine/session/session_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/raw_development.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "engine/source/source_session.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// One for each loan: shows the frames that come back at its end.
std::vector<std::function<void(const UseVisit&)>> gLoans;

const UseSource kFramesAside([](unsigned places, const UseVisit& visit) {
    if (!(places & kOtherPictures)) return std::string();
    for (const auto& show : gLoans) show(visit);
    return std::string();
});

// Hears of nothing, since windows show the person's picture, and asks nothing.
class LentView : public SessionView {
 public:
    explicit LentView(SessionView& windows) : m_windows(windows) {}
    bool HasDisplay() override { return m_windows.HasDisplay(); }
    bool CloseMainWindow() override { return m_windows.CloseMainWindow(); }
    bool EndProgram() override { return m_windows.EndProgram(); }

 private:
    SessionView& m_windows;
};

void PutFrameOnPicture() {
    gDefaultFrameSettings = {};
    LoadDefaultFrameSettings(gDefaultFrameSettings, true, gGeneralSettings, gFrameSource);
    gFrameList = {gDefaultFrameSettings};
    ValidateFrameList(gFrameList, gFrameSource, gGeneralSettings.saveFileToFile);
}

}  // namespace

struct LentSession::Kept {
    CurrentImage image = gCurrentImage;
    SourceList sources = gSourceList;
    ResourceFile store = gSessionFile;  // stays open, and locked
    OriginalKind kind = gOriginalKind;
    RawDevelopEngine development = gRawDevelopEngine;
    bool hasDevelopDefaults = gDevelopDefaultsInUse;
    bool waitsForWhiteBalance = gAutoWhiteBalancePending;
    GeneralSettings settings = gGeneralSettings;
    GreyConversionSettings grey = gGreyConversionSettings;
    FrameSource source = gFrameSource;
    OrientationChoice orientation = GetPreviewOrientation();
    // Moved, since tools hold on to frames.
    FrameList frames = std::move(gFrameList);
    FrameSettings defaultFrame = gDefaultFrameSettings;
    FrameSettings wholeFrame = gWholeImageFrame;
    ToneChannelBlock masterTone = gMasterToneRecord;
    ToneChannelBlock previousMasterTone = gPreviousMasterTone;
    uint8_t toneChannels = gChannelSelection;
    std::array<uint8_t, 7> tonePoints = gTonePointLocks;
    std::string filmFamily = gScannerFamily;
    float filmTolerance = gFilmTolerance;

    // These come back by themselves, last.
    SnapshotsAside snapshots;
    PipettesAside pipettes;
    PreviewAside preview;
    FilmBaseAside filmBase;
    LentView view{TheSessionView()};
    SessionView* const windows = &TheSessionView();

    void ShowFrames(const UseVisit& visit) const {
        for (const FrameSettings& frame : frames) visit({.frame = &frame});
        visit({.frame = &defaultFrame});
        snapshots.ShowFrames(visit);
    }
};

LentSession::LentSession(Visibility visibility) : m_kept(std::make_unique<Kept>()) {
    if (visibility == kHidden) InstallSessionView(&m_kept->view);
    gFrameList = m_kept->frames;
    gSessionFile.OpenCopy(m_kept->store);
    gLoans.push_back([this](const UseVisit& visit) { m_kept->ShowFrames(visit); });
}

LentSession::~LentSession() {
    gLoans.pop_back();
    gCurrentImage = std::move(m_kept->image);
    gSourceList = std::move(m_kept->sources);
    gSessionFile = std::move(m_kept->store);
    gOriginalKind = m_kept->kind;
    gRawDevelopEngine = std::move(m_kept->development);
    gDevelopDefaultsInUse = m_kept->hasDevelopDefaults;
    gAutoWhiteBalancePending = m_kept->waitsForWhiteBalance;
    gGeneralSettings = m_kept->settings;
    gGreyConversionSettings = m_kept->grey;
    gFrameSource = std::move(m_kept->source);
    SetPreviewOrientation(m_kept->orientation);
    gFrameList = std::move(m_kept->frames);
    gDefaultFrameSettings = m_kept->defaultFrame;
    gWholeImageFrame = m_kept->wholeFrame;
    gMasterToneRecord = m_kept->masterTone;
    gPreviousMasterTone = m_kept->previousMasterTone;
    gChannelSelection = m_kept->toneChannels;
    gTonePointLocks = m_kept->tonePoints;
    gScannerFamily = std::move(m_kept->filmFamily);
    gFilmTolerance = m_kept->filmTolerance;
    RunGuarded("LentSession", [] {
        PrepareGreyConversion();
        SetupColorTransforms();
        UseAssignedProfile();
    });
    InstallSessionView(m_kept->windows);
}

int LentSession::Open(const std::string& path) {
    CurrentImage image;
    if (const int result = DescribeImageFile(path, image); result != kReadDone) return result;
    // What the person chose for the picture that is open holds here too.
    const CurrentImage& own = m_kept->image;
    const bool isOwn = image.path == own.path || AreSameFile(image.path, own.path);
    const ResourceFile& ownStore = m_kept->store;
    const std::string store = isOwn ? ownStore.Path() : FindPictureStore(image.path);

    ClearFixedPipettes();
    gSourceList = ListPictureAlone(image.path);
    if (store == ownStore.Path()) {
        gSessionFile.OpenCopy(ownStore);
    } else {
        gSessionFile.OpenCopy(store);
    }
    TakeOwnPreferences();
    gOriginalKind = m_kept->kind;
    if (!isOwn) gOriginalKind = ReadKindOfPicture(gSessionFile);
    gFrameSource.preview = {};
    SetCurrentImage(std::move(image));
    if (isOwn) {
        gCurrentImage.profile = own.profile;
        UseAssignedProfile();
        gRawDevelopEngine = m_kept->development;
        SetPreviewOrientation(m_kept->orientation);
    } else {
        LoadCameraDevelopPreset(true, nullptr);
        LoadImageOrientation();
    }
    UpdateFrameSource();
    FitStoredFrames(gSessionFile, DescribeFramedPicture());  // cloned areas lie in inches, too
    PutFrameOnPicture();
    return kReadDone;
}

// The picture before may have come with others, which say nothing about this one.
void LentSession::TakeOwnPreferences() const {
    const GeneralSettings& own = m_kept->settings;
    GeneralSettings& settings = gGeneralSettings;
    settings.specialColourFilter = own.specialColourFilter;
    settings.cmsRenderingIntent = own.cmsRenderingIntent;
    std::ranges::copy(own.cmsProfileGrey, settings.cmsProfileGrey);
    std::ranges::copy(own.filmBasePairs, settings.filmBasePairs);
    if (gGreyConversionSettings == m_kept->grey) return;
    gGreyConversionSettings = m_kept->grey;
    PrepareGreyConversion();
}

bool LentSession::KeepRecord(FourCharCode type, std::string_view name) {
    const auto id = FindResourceByName(gSessionFile, type, name);
    const auto data = id ? ViewResource(gSessionFile, type, *id) : std::nullopt;
    if (!data) return false;
    const std::string path = gSessionFile.Path();
    if (path == m_kept->store.Path()) return AddResource(m_kept->store, type, *id, *data, name);
    ResourceFile store;
    return !path.empty() && store.Open(path) && AddResource(store, type, *id, *data, name);
}

const std::string& LentSession::OwnPicture() const { return m_kept->image.path; }

bool IsSessionLent() { return !gLoans.empty(); }

}  // namespace qm
