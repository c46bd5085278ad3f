#include "engine/session/lent_session.h"

#include <algorithm>
#include <utility>

#include "engine/base/session_value.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/color/color_transform_set.h"
#include "engine/formats/reader_colors.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/preview/preview.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/develop_presets.h"
#include "engine/session/picture_choices.h"
#include "engine/session/session_settings.h"
#include "engine/settings/image_options.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_identity.h"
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

bool IsSurelyPictureOf(const std::string& store, const std::string& path) {
    ResourceFile file;
    return file.OpenReadOnly(store) &&
           ComparePhotographs(LoadPictureIdentity(file), IdentifyPicture(path)) ==
               SamePhotograph::kYes;
}

void PutFrameOnPicture() {
    WritableDefaultFrameSettings() = {};
    LoadDefaultFrameSettings(WritableDefaultFrameSettings());
    gFrameList = {gDefaultFrameSettings};
    ValidateFrameList(gFrameList, gFrameSource, gGeneralSettings.saveFileToFile);
}

}  // namespace

LentSession::LentSession(Visibility visibility)
    : m_person(std::in_place),
      m_windows(TheSessionView()),
      m_view(std::make_unique<LentView>(m_windows)) {
    FreePreviewBuffers();
    gSessionFile.OpenCopy(m_person->Own(gSessionFile));
    if (visibility == kHidden) InstallSessionView(m_view.get());
}

LentSession::~LentSession() {
    FreePreviewBuffers();
    m_person.reset();
    RunGuarded("LentSession", [] {
        PrepareGreyConversion();
        SetupColorTransforms();
        UseAssignedProfile();
    });
    InstallSessionView(&m_windows);
}

ImageError LentSession::Open(const std::string& path, bool isUnattended) {
    CurrentImage image;
    if (const ImageError result = DescribeImageFile(path, image); result != kNoImageError)
        return result;
    // What the person chose for the picture that is open holds here too.
    const CurrentImage& own = m_person->Own(gCurrentImage);
    const bool isOwn = image.path == own.path || AreSameFile(image.path, own.path);
    const ResourceFile& ownStore = m_person->Own(gSessionFile);
    std::string store = isOwn ? ownStore.Path() : FindPictureStore(image.path);
    if (isUnattended && !isOwn && !IsSurelyPictureOf(store, image.path)) store.clear();

    ClearFixedPipettes();
    WritableSourceList() = ListPictureAlone(image.path);
    if (store == ownStore.Path()) {
        gSessionFile.OpenCopy(ownStore);
    } else {
        gSessionFile.OpenCopy(store);
    }
    TakeOwnPreferences(isOwn);
    WritableOriginalKind() = m_person->Own(gOriginalKind);
    if (!isOwn) WritableOriginalKind() = ReadKindOfPicture(gSessionFile);
    WritableFrameSource().preview = {};
    SetCurrentImage(std::move(image));
    if (isOwn) {
        WritableCurrentImage().profile = own.profile;
        UseAssignedProfile();
        gRawDevelopEngine = m_person->Own(gRawDevelopEngine);
        SetPreviewOrientation(m_person->Own(GetPreviewOrientation()));
    } else {
        LoadCameraDevelopPreset();
        LoadImageOrientation();
    }
    UpdateFrameSource();
    FitStoredFrames(gSessionFile, DescribeFramedPicture());  // cloned areas lie in inches, too
    PutFrameOnPicture();
    return kNoImageError;
}

// The picture before may have come with others, which say nothing about this one.
void LentSession::TakeOwnPreferences(bool isOwnPicture) const {
    const GeneralSettings& own = m_person->Own(gGeneralSettings);
    GeneralSettings& settings = WritableGeneralSettings();
    settings.specialColourFilter = own.specialColourFilter;
    settings.cmsRenderingIntent = own.cmsRenderingIntent;
    std::ranges::copy(own.cmsProfileGrey, settings.cmsProfileGrey);
    SetImageOptions(GetImageOptions(own), settings);
    if (isOwnPicture) {
        ChooseFilmBase(m_person->Own(gChosenFilmBase));
        SharedChoices{m_person->Own(gGreyConversionSettings), own.internalDSCExpertModeOn}.Use();
    } else {
        ChooseFilmBase({});
        m_forOthers.Use();
    }
}

bool LentSession::KeepRecord(FourCharCode type, std::string_view name) {
    const auto id = FindResourceByName(gSessionFile, type, name);
    const auto data = id ? ViewResource(gSessionFile, type, *id) : std::nullopt;
    if (!data) return false;
    const std::string path = gSessionFile.Path();
    if (path == m_person->Own(gSessionFile).Path())
        return AddResource(m_person->Own(gSessionFile), type, *id, *data, name);
    ResourceFile store;
    return !path.empty() && store.Open(path) && AddResource(store, type, *id, *data, name);
}

const std::string& LentSession::OwnPicture() const { return m_person->Own(gCurrentImage).path; }

}  // namespace qm
