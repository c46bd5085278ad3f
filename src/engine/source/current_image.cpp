#include "engine/source/current_image.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>
#include <system_error>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/session_value.h"
#include "engine/color/profile_inspection.h"
#include "engine/film/film_families.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/orientation_tag.h"
#include "engine/formats/tiff_types.h"
#include "engine/formats/unopened_file.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/pipeline/image_rows.h"
#include "engine/settings/device_file_names.h"
#include "engine/settings/general_settings.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/raw_development.h"
#include "engine/source/rename_follower.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_view.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

void (*gImageLeavingAction)() = nullptr;

constexpr uint32_t kMissingResolution = 72;
constexpr uint32_t kHighestResolution = std::numeric_limits<int16_t>::max();  // of frames

void RepairResolutions(ImageInfo& info) {
    if (info.xResolution == 0) info.xResolution = info.yResolution;
    if (info.xResolution == 0) info.xResolution = kMissingResolution;
    if (info.yResolution == 0) info.yResolution = info.xResolution;
    info.xResolution = std::min(info.xResolution, kHighestResolution);
    info.yResolution = std::min(info.yResolution, kHighestResolution);
}

std::unique_ptr<ImageReader> OpenReader(const std::string& path, bool reduced) {
    auto reader = OpenImageFile(path, 0, reduced);
    if (!reader || !reader->IsOpen()) return nullptr;
    reader->AllowDeepSamples();
    // The infrared channel of a scan lies in a file without a resolution of its own.
    if (gCurrentImage.hasInfrared && HasFileExtension(path, "iri"))
        reader->SetCompanionResolution(static_cast<int32_t>(gCurrentImage.info.sourceResolution));
    return reader;
}

// The small picture in the file, unless it has other proportions than the full one: some cameras
// fill it up with black bars.
std::optional<ImageInfo> ReadReducedInfo(const std::string& path, const ImageInfo& full,
                                         bool isDeep) {
    const auto reader = OpenReader(path, true);
    ImageFileInfo info;
    if (!reader || reader->ReadImageInfo(&info) != kNoImageError || !reader->IsReducedImage())
        return std::nullopt;
    // Tones of a deep picture can't be made from 8 bits, nor must a grey one look coloured.
    if (reader->HasDeepSamples() != isDeep || info.info.channels != full.channels)
        return std::nullopt;
    // Each side may have been rounded to a whole pixel.
    const double scale = static_cast<double>(full.width) / full.height;
    const bool isAlike = std::abs(info.info.width - info.info.height * scale) <= 1 ||
                         std::abs(info.info.height - info.info.width / scale) <= 1;
    return isAlike ? std::optional(info.info) : std::nullopt;
}

// Not valid when the picture has none. One that is damaged or belongs to other colours counts as
// missing: then the file may still name its colours.
ColorProfile ReadProfile(ImageReader& reader, int channels) {
    std::vector<uint8_t> bytes = reader.CopyEmbeddedProfile();
    const auto isUsable = [&] {
        const auto profile = IccProfile::Parse(bytes);
        return profile && DescribesPicture(*profile, channels);
    };
    if (!bytes.empty() && !isUsable()) {
        GetErrorLog().WriteErrorLog("CurrentImage ReadProfile failed: " + reader.Path());
        reader.LoadDefaultProfile();
        bytes = reader.CopyEmbeddedProfile();
    }
    if (!isUsable()) return {};
    return ColorProfile(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
}

// Scanners note a make, a model and a date as well, but no exposure time. The resolution of camera
// raw pictures is one that the program gives them.
bool IsPhotograph(ImageReader& reader) {
    return reader.IsCameraRaw() || reader.GetTag(kTagExifIfd, kTagExposureTime);
}

CurrentImage gImage;

}  // namespace

const CurrentImage& gCurrentImage = gImage;
const SessionValue kCurrentImageValue(gImage);
CurrentImage& WritableCurrentImage() { return gImage; }

FramedPicture DescribeFramedPicture(const CurrentImage& image) {
    const ImageInfo& info = image.info.info;
    return {{info.width, info.height, static_cast<int32_t>(info.xResolution),
             static_cast<int32_t>(info.yResolution)},
            image.isPhotograph};
}

ImageError DescribeImageFile(const std::string& path, CurrentImage& image, ReadDepth depth) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status) return ExplainUnopenedFile(path);
    CurrentImage found;
    found.file = MarkOf(*status);
    std::error_code error;
    found.path = std::filesystem::absolute(path, error).lexically_normal().string();
    if (error) found.path = path;

    const std::unique_ptr<ImageReader> reader = OpenReader(found.path, false);
    if (!reader) return ExplainUnopenedFile(found.path);
    if (const ImageError result = reader->ReadImageInfo(&found.info, depth);
        result != kNoImageError)
        return reader->HasReadError() ? kReadInterrupted : result;
    ImageInfo& info = found.info.info;
    RepairResolutions(info);
    found.isDeep = reader->HasDeepSamples();
    found.isCameraRaw = reader->IsCameraRaw();
    found.isPhotograph = IsPhotograph(*reader);
    if (const RawFileIdentity* const raw = reader->GetCameraRawInfo()) found.raw = *raw;
    found.storedScan = reader->GetStoredScan();
    found.hasInfrared = found.storedScan.hasInfrared;
    found.infraredChannelCode = found.hasInfrared;
    found.profile.embedded = ReadProfile(*reader, info.channels);
    found.upright = ReadOrientationTag(*reader).value_or(OrientationChoice());
    if (HasFileExtension(found.path, "dt") || HasFileExtension(found.path, "_dt")) {
        if (const std::vector<uint16_t>& values = reader->GetTransferFunction(); !values.empty())
            found.transferFunction = std::make_shared<const std::vector<uint16_t>>(values);
    }
    // What wasn't read would be taken for what the file doesn't have.
    if (reader->HasReadError()) return kReadInterrupted;
    if (depth == ReadDepth::kWhole)
        found.reducedInfo = ReadReducedInfo(found.path, info, found.isDeep);
    found.resolutionSteps = BuildResolutionSteps(info);
    found.width = static_cast<double>(info.width) / info.xResolution;
    found.height = static_cast<double>(info.height) / info.yResolution;
    image = std::move(found);
    return kNoImageError;
}

void SetImageLeavingAction(void (*action)()) { gImageLeavingAction = action; }

void SetCurrentImage(CurrentImage image) {
    if (gImageLeavingAction) gImageLeavingAction();
    WritableCurrentImage() = std::move(image);
    WritableFrameSource().preview.visible.reset();
    StartRawDevelopment();
    SetCurrentImageProfiles(gGeneralSettings);
    UpdateFrameSource();
    TheSessionView().ImageChanged();
}

bool SourceOpenImage(const std::string& path) {
    CurrentImage image;
    if (const ImageError result = DescribeImageFile(path, image); result != kNoImageError) {
        ShowImageError(path, result);
        return false;
    }
    // Without a place there it would change the store of the picture before.
    const ListedImage listed = AddRecentImage(image.path);
    if (listed.index == 0) return false;
    WritableSourceList().currentIndex = listed.index;
    SetCurrentImage(std::move(image));
    return true;
}

bool BorrowImage(const std::string& path) {
    CurrentImage image;
    if (DescribeImageFile(path, image) != kNoImageError) return false;
    SetCurrentImage(std::move(image));
    return true;
}

void CloseCurrentImage() { SetCurrentImage({}); }

void FollowRenamedFiles(const std::vector<RenamedFile>& renamed) {
    RenameRecentImages(renamed);
    TellRenameFollowers(RenamedPaths(renamed));
    const std::string path = PathAfterRenaming(gCurrentImage.path, renamed);
    if (path == gCurrentImage.path) return;
    const std::string before = std::exchange(WritableCurrentImage().path, path);
    for (FrameSettings& frame : gFrameList)
        FollowPictureName(frame, SplitPath(before).name, SplitPath(path).name);
    UseAssignedProfile();
    WriteCurrentImageXml();
    UpdateFrameSource();
    TheSessionView().SettingsChanged();  // titles name the picture
}

bool IsCurrentImageChanged() { return HasFileChanged(gCurrentImage.path, gCurrentImage.file); }

void ShowImageError(const std::string& path, ImageError error) {
    if (error == kReadFailed) return;  // the person has stopped it
    ShowError(GetImageErrorText(path, error));
}

bool CheckImageFile(const std::string& path) {
    CurrentImage image;
    const ImageError result = DescribeImageFile(path, image);
    if (result != kNoImageError) ShowImageError(path, result);
    return result == kNoImageError;
}

FrameSource DescribeFrameSource(const CurrentImage& image) {
    FrameSource source;
    source.picture = DescribeFramedPicture(image);
    source.preview.imageWidth = image.width;
    source.preview.imageHeight = image.height;
    source.orientation = image.upright;
    source.xResolution = source.picture.xResolution;
    source.displayName = ExtractPathFileName(image.path);
    source.isDeveloped = image.isRawCameraKnown;
    source.isDeep = image.isDeep;
    source.hasInfrared = image.hasInfrared;
    source.infraredChannelCode = image.infraredChannelCode;
    source.filmFamilyCode = FindScannerFamily(image.storedScan);
    return source;
}

void UpdateFrameSource() {
    FrameSource source = DescribeFrameSource(gCurrentImage);
    source.orientation = GetPreviewOrientation();
    source.preview.orientation = CurrentOrientation();
    source.preview.area = gFrameSource.preview.area;
    source.preview.visible = gFrameSource.preview.visible;
    // The preview window puts its own area here. Without one, the picture's pixels do.
    if (IsRectEmpty(source.preview.area))
        source.preview.area = {0, 0, source.picture.width, source.picture.height};
    WritableFrameSource() = source;
}

int32_t GetSourceXResolution() { return static_cast<int32_t>(gCurrentImage.info.info.xResolution); }

std::optional<double> SourceGetImageGamma() {
    if (gCurrentImage.info.gamma > 0) return gCurrentImage.info.gamma;
    if (gCurrentImage.isCameraRaw) return 1.0;
    return std::nullopt;
}

}  // namespace qm
