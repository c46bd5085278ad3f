// An `ImageJob` is one image on its road from file to writer, host, printer or preview. It is
// filled once, when the image starts, with copies of all that the road depends on; from then on
// stages only read it. So a dialog can't disturb a running image, and a change for one run never
// touches a stored preference.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/image/image_info.h"
#include "engine/settings/general_settings.h"
#include "platform/base/types.h"

namespace qm {

class GreyConversion;
class IcmTransform;
class ProofTables;
class Region;
struct Cloning;
class SeparationTable;
struct CameraColor;
struct ColorTransformSet;
struct FilmProfile;
struct DeviceCalibration;

enum class ImagePurpose {
    Output,   // host, files
    Preview,  // quick views: may read the file's reduced image, leaves out noise reduction
};

// The picture file that a job reads.
struct JobSource {
    std::string path;
    ImageFileInfo info;
    // The part of the picture that becomes the image, in its pixels; of the reduced picture that
    // some files hold, when that one is read.
    RECT area;
    bool useReducedImage = false;
    bool isTransparent = false;  // a film original
    bool isDeep = false;         // more than 8 bits a sample
    bool isCameraRaw = false;
    // Camera raw whose colours the raw development makes, from those of the camera.
    bool isRawCameraKnown = false;
    std::shared_ptr<const CameraColor> cameraColor;
    double rawExposure = 1;
    // Its brightness and contrast, on a curve of so many levels that has the gamma of the display.
    std::function<void(std::span<uint16_t>, int32_t range)> adjustRawGamma;
    double gamma = 0;       // stored with the image; 0: none
    StoredScanRecord scan;  // what its scanner was, for files that say so
    // How the samples stand to light, see transfer_function.h. Null: by a plain gamma.
    std::shared_ptr<const std::vector<uint16_t>> transferFunction;

    bool HasInfrared() const { return scan.hasInfrared; }
};

struct ImageJob {
    FrameSettings frame;
    GeneralSettings settings;
    JobSource source;
    ImagePurpose purpose = ImagePurpose::Output;

    // Size of the image before it is mirrored and turned.
    int32_t outputWidth = 0;
    int32_t outputHeight = 0;
    // Where this image lies inside the whole picture at output resolution, and that picture's size:
    // selection masks are placed by them.
    RECT frameArea;
    SIZE wholeSize;
    double wholeInches = 0;  // the width of the whole picture as frames count it
    // Pixels per inch at which a printed original is read, so that its halftone screen can be
    // filtered out. 0: the image isn't descreened in this way.
    int32_t descreenResolution = 0;

    // The same image with all pixels of its picture: dust is removed there, and the result reduced.
    // Null: this image has the right size for that, or no dust is removed.
    std::shared_ptr<const ImageJob> cleanedJob;

    // Regions by the name of their mask, for the whole picture at output resolution.
    std::map<std::string, std::shared_ptr<const Region>> masks;
    // The marks around red eyes, placed like masks, and the cloned pixels. Null: the frame has
    // none, or names what is missing.
    std::shared_ptr<const Region> redEyes;
    std::shared_ptr<const Cloning> cloning;
    // Null while colour management is off.
    std::shared_ptr<const ColorTransformSet> transforms;
    // For images that are separated by tables; else null.
    std::shared_ptr<const ProofTables> proofTables;
    std::shared_ptr<const SeparationTable> separationTable;
    // Of the device that the picture comes from, where the preferences ask for it; else null.
    std::shared_ptr<const DeviceCalibration> calibration;
    // From the colours of the file, by the profile that it holds or that the person assigned to it,
    // to the working space, or to that of grey images. Null: there is no such profile, or it isn't
    // to be used.
    std::shared_ptr<const IcmTransform> assignedTransform;
    // Path of a profile that can't be used, and without which the picture would have other colours.
    std::string missingInputProfile;
    // From the working space to that of grey images, when `assignedTransform` doesn't lead there:
    // the person's mixture of grey is made of working colours, and so are camera raw pictures.
    std::shared_ptr<const IcmTransform> greyTransform;
    std::shared_ptr<const GreyConversion> greyConversion;  // null: the mean of the channels
    // Of the film that the frame names; null for positives, and when there is no such profile.
    std::shared_ptr<const FilmProfile> film;
    // For large work files; private to this session.
    std::string temporaryFolder;

    bool IsColor() const { return frame.imageKind == kColorImageKind; }
};

}  // namespace qm
