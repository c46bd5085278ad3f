// The picture that the session works with, and what was found out about its file when it was
// opened. Windows and tools read `gCurrentImage`; another picture takes its place only through the
// functions of this file and of `source_session.h`. The file isn't kept open.
//
// For every picture the program offers negatives, automatic sharpening and the light table; what
// only scanners have (focus, lamps, exposure, adapters) is offered for none.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/base/files/seen_files.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/stored_work.h"
#include "engine/image/image_error.h"
#include "engine/image/image_info.h"
#include "engine/image/orientation.h"
#include "engine/raw/identify.h"
#include "engine/source/image_profile.h"

namespace qm {

struct CurrentImage {
    std::string path;  // absolute; empty before the first image
    FileMark file;     // as it was when it was opened
    // Resolutions are between 1 and 32767 also when the file has none.
    ImageFileInfo info;
    // The small picture that the file holds beside the full one and that may stand in for it.
    std::optional<ImageInfo> reducedInfo;
    bool isDeep = false;  // more than 8 bits a sample
    bool isCameraRaw = false;
    RawFileIdentity raw;  // of camera raw files
    // As the file says; many photographs have lost their tags.
    bool isPhotograph = false;
    // The program makes its colours itself (`source/raw_development.h`).
    bool isRawCameraKnown = false;
    bool hasInfrared = false;
    int32_t infraredChannelCode = 0;
    StoredScanRecord storedScan;  // what its scanner was, for files that say so
    OrientationChoice upright;    // as the camera or another program noted it
    // Only scans in files of their scanner's own kind need theirs; null for all others.
    std::shared_ptr<const std::vector<uint16_t>> transferFunction;

    // Pixels per inch that the person can choose from, ascending.
    std::vector<int32_t> resolutionSteps;
    // Full extent in inches.
    double width = 0;
    double height = 0;

    ImageProfileAssignment profile;
    // Newly chosen: the main window makes its preview, and then clears this.
    bool needsPreview = false;
};
extern const CurrentImage& gCurrentImage;
CurrentImage& WritableCurrentImage();
// Called before another image takes its place: the preview gives up what it made of the old one.
void SetImageLeavingAction(void (*action)());

// For `FitStoredFrames`.
FramedPicture DescribeFramedPicture(const CurrentImage& image = gCurrentImage);

// Reads all that a `CurrentImage` holds but for the profile's assignment. After an error `image`
// is as it was.
ImageError DescribeImageFile(const std::string& path, CurrentImage& image,
                             ReadDepth depth = ReadDepth::kWhole);

// Makes a file the current image and the current entry of the source list. False, and nothing
// changed, when it can't be opened, which is shown, or the person didn't want it.
bool SourceOpenImage(const std::string& path);
// Makes a file the current image alone. False, and nothing changed, when it can't be opened.
bool BorrowImage(const std::string& path);
void CloseCurrentImage();
// After files or folders were renamed or moved: the current image and those used last stay what
// they are, with everything that is stored for them.
void FollowRenamedFiles(const std::vector<RenamedFile>& renamed);
// Another program has written to the file since it was opened.
bool IsCurrentImageChanged();
// Puts a described image in the place of the current one. For the image source alone.
void SetCurrentImage(CurrentImage image);
// Tells the person why a picture file can't be used; says nothing when the person has stopped it.
void ShowImageError(const std::string& path, ImageError error);
// Whether it can be opened; the person is told why not.
bool CheckImageFile(const std::string& path);

// What frames find on a picture that stands as its file says.
FrameSource DescribeFrameSource(const CurrentImage& image);
// Brings `gFrameSource` up to date with the current image, the entry of the source list and the
// preview's orientation. Call it after the orientation was set in another way than by opening.
void UpdateFrameSource();

// Horizontal, in pixels per inch; 0 without an image.
int32_t GetSourceXResolution();
// Nothing when the file stores none; camera raw pictures are linear.
std::optional<double> SourceGetImageGamma();

}  // namespace qm
