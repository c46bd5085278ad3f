#include "engine/source/source_session.h"

#include <optional>

#include "engine/base/alerts.h"
#include "engine/base/files/atomic_file.h"
#include "engine/frames/picture_record.h"
#include "engine/frames/stored_work.h"
#include "engine/image/image_error.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_identity.h"
#include "engine/source/picture_stores.h"
#include "engine/source/preview_files.h"
#include "engine/source/profile_choice.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

// Its store tells, which the session opens later.
void UseOriginalOfCurrentSource() {
    ResourceFile store = ReadSessionFile(GetCurrentDeviceName());
    WritableOriginalKind() = ReadKindOfPicture(store);
    UseFilmOfPicture(store);
}

// Other programs crop, turn and replace pictures.
void WarnWhenFramesMayLieElsewhere() {
    constexpr int kPictureChanged = 60366;  // text
    const ResourceFile store = ReadSessionFile(GetCurrentDeviceName());
    if (HaveFramesLostTheirPlace(store, DescribeFramedPicture())) ShowWarning(kPictureChanged);
}

}  // namespace

OriginalKind ReadKindOfPicture(ResourceFile& store) {
    if (!IsStoreOfNewPicture(store)) return ReadOriginalKind(store, {});
    SaveTransparencyFlag(store, gOriginalKind.transparent);
    return {.transparent = gOriginalKind.transparent};
}

void UseFilmOfPicture(const ResourceFile& store) {
    const std::optional<FilmType> film = ReadFilmType(store);
    if (!film) return;
    WritableGeneralSettings().internalNegative = film == FilmType::kNegative;
    WritableGeneralSettings().internalKodachrome =
        film == FilmType::kKodachrome && gGeneralSettings.cmsProfileKodachrome[0] != 0;
}

bool KeepFilmOfPicture(ResourceFile& store) {
    return SaveFilmType(store, gGeneralSettings.internalNegative     ? FilmType::kNegative
                               : gGeneralSettings.internalKodachrome ? FilmType::kKodachrome
                                                                     : FilmType::kPositive);
}

bool OpenPictureStore() {
    const bool isOwn = OpenSessionFile(GetCurrentDeviceName());
    const std::string& path = gCurrentImage.path;
    // Another run may have given the name to its picture meanwhile.
    if (!path.empty() && !ClaimPictureStore(gSessionFile, path)) LeaveSessionFile();
    KeepWaitingAnswers();
    return isOwn;
}

SamePhotograph CompareOpenPicture() {
    if (!IsCurrentImageChanged()) return SamePhotograph::kYes;
    const PictureIdentity own = LoadPictureIdentity(gSessionFile);
    const PictureIdentity now = IdentifyPicture(gCurrentImage.path);
    return own.path.empty() || now.sample == 0 ? SamePhotograph::kYes
                                               : ComparePhotographs(own, now);
}

std::string GetSampleImagePath() {
    const std::string path = SamplePicturePath();
    // The program couldn't start with a damaged one.
    CurrentImage image;
    if (DescribeImageFile(path, image) == kNoImageError) return path;
    const auto picture = ReadWholeFile(ResourceFolder() + "/images/sample.jpg");
    return picture && SaveFileAtomically(path, *picture) ? path : std::string();
}

SourceStart SourceStartSession(const SourceListEntry& entry, const SourceStartOptions& options) {
    CurrentImage image;
    int16_t index = options.path.empty() ? entry.index : int16_t{0};
    // What was used last may be gone or damaged by now.
    if (index > 0 && DescribeImageFile(GetRecentImagePath(index), image) != kNoImageError)
        index = kOpenSampleImage;

    const std::string path = !options.path.empty() ? options.path
                             : index > 0           ? GetRecentImagePath(index)
                                                   : GetSampleImagePath();
    const ImageError result = path.empty() ? kReadFailed : DescribeImageFile(path, image);
    if (result != kNoImageError) {
        if (!path.empty()) ShowImageError(path, result);
        WritableSourceList().currentIndex = kNoSource;
        return SourceStart::kFailed;
    }

    const ListedImage listed = AddRecentImage(image.path, options.mayAsk);
    if (listed.index == 0) {
        WritableSourceList().currentIndex = kNoSource;
        return SourceStart::kFailed;
    }
    WritableSourceList().currentBus = 0;
    WritableSourceList().currentIndex = listed.index;
    // The input profile and the stored preview go by it.
    UseOriginalOfCurrentSource();
    image.needsPreview = !listed.wasListed || (index <= 0 && !CurrentPreviewFileExists());
    SetCurrentImage(std::move(image));
    if (options.mayAsk) {
        AssignImageProfile();
    } else if (!ReadCurrentImageXml()) {  // a batch goes on with what its window had
        AssignProfileUnasked();
    }
    if (options.mayAsk && !listed.wasAsked) WarnWhenFramesMayLieElsewhere();
    return SourceStart::kStarted;
}

}  // namespace qm
