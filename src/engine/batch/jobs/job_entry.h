// A job is a list of frames that are written to files later, together. `JobEntry` is one of them: a
// frame with everything else that its finished image depends on, and the picture it belongs to.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <type_traits>

#include "engine/frames/frame_settings.h"
#include "engine/image/orientation.h"
#include "engine/image/packed_bitmap.h"
#include "engine/settings/image_options.h"

namespace qm {

// Where the picture of an entry comes from.
enum class JobEntryKind : int32_t {
    kOpenPicture = 1,     // whatever is open when the job runs
    kFile = 2,            // a frame that was made in the main window
    kDroppedFile = 3,     // the whole of a picture that nobody has looked at yet
    kNumbered = 4,        // an image that a device numbers; our sources have none
    kNumberedSource = 5,  // likewise
};

enum class JobStatus : int32_t { kWaiting = 0, kRunning = 1, kDone = 2, kFailed = 3 };

// What an image depends on beside its frame. These four records are stored as they are.
struct JobFrameExtras {
    uint8_t isTransparent = 0;
    uint8_t furtherKindInUse = 0;
    int16_t furtherKindNumber = 0;
    uint8_t isNegative = 0;
    uint8_t isRgbOutput = 0;
    int16_t outputColors = 0;  // an OutputColorMode
    uint8_t adjusts = 0;       // automatically, when the job runs
    std::array<char, 260> workingProfile{};
    std::array<char, 260> outputProfile{};
    std::array<char, 260> proofProfile{};
    uint8_t reserved789 = 0;
    uint16_t namesake = 0;  // as `fileNumber`: 1 more than the number behind the name
    bool operator==(const JobFrameExtras&) const = default;
};
static_assert(sizeof(JobFrameExtras) == 792);

struct JobColorSettings {
    int16_t inputColors = 0;  // an InputColorMode
    std::array<char, 260> inputProfile{};
    std::array<char, 62> calibration{};
    int16_t reserved324 = 0;
    bool operator==(const JobColorSettings&) const = default;
};
static_assert(sizeof(JobColorSettings) == 326);

// Preferences that an image depends on beside these. Older programs leave zeros here and read none
// of it; then those of the session hold.
struct JobPreferences {
    uint8_t isStored = 0;
    uint8_t isFilmBaseChosen = 0;
    std::array<uint8_t, 8> filmBase{};  // of 8 bits; zeros: measured when the job runs
    uint8_t colorFilter = 0;            // for grey from colours
    uint8_t renderingIntent = 0;
    std::array<char, 260> greyProfile{};
    std::array<uint8_t, 244> greyMixture{};  // the used parts of a `GreyConversionSettings`
    // Which picture the frame was made for: a `PictureExtent`. Zeros: nobody has noted it.
    std::array<uint8_t, 16> picture{};
    // The photograph, of which a memory card may have another one at the same place: a sample of
    // its pixels, and when it was taken.
    std::array<uint8_t, 8> pixelSample{};
    std::array<char, 32> timeTaken{};
    uint8_t hasOptions = 0;  // versions before them leave zeros
    ImageOptions options;
    uint8_t isProfileChosen = 0;  // for a dropped file, which else goes by its own
    uint8_t isPhotograph = 0;     // as `FramedPicture` has it, for `picture`
    uint8_t turnOfFile = 0;       // as the file itself said: 1 and the bits of an `Orientation`
    std::array<uint8_t, 68> reserved622{};
    bool operator==(const JobPreferences&) const = default;
};
static_assert(sizeof(JobPreferences) == 690);

struct JobEntrySettings {
    FrameSettings frame;
    JobFrameExtras extras;
    // Older programs keep copies of previews beside the job. We read pictures anew, write these
    // names back as they are, and leave the files alone.
    std::array<char, 33> previewCopy{};
    std::array<char, 35> zoomCopy{};
    JobStatus status = JobStatus::kWaiting;
    uint8_t mirrorH = 0;  // how the preview stood
    uint8_t mirrorV = 0;
    int16_t rotation = 0;
    JobColorSettings colors;
    // Of versions that didn't note the name of an entry's file: 1 more than the number in it.
    uint16_t fileNumber = 0;
    std::array<uint8_t, 8> filmStripOffset{};  // a double, which doesn't lie on its boundary
    uint8_t frameDetection = 1;                // the setting behind a tool icon, 0 to 3
    uint8_t findsFrame = 0;                    // when the job runs
    JobPreferences preferences;
    bool operator==(const JobEntrySettings&) const = default;
};
static_assert(std::is_trivially_copyable_v<JobEntrySettings>);
static_assert(sizeof(JobEntrySettings) == 7432);
static_assert(offsetof(JobEntrySettings, extras) == 5536);
static_assert(offsetof(JobEntrySettings, previewCopy) == 6328);
static_assert(offsetof(JobEntrySettings, status) == 6396);
static_assert(offsetof(JobEntrySettings, colors) == 6404);
static_assert(offsetof(JobEntrySettings, fileNumber) == 6730);
static_assert(offsetof(JobEntrySettings, filmStripOffset) == 6732);
static_assert(offsetof(JobEntrySettings, preferences) == 6742);

constexpr int kJobThumbnailSide = 50;
// Topmost row first, 32 bits a pixel, upright. Null: there is none yet.
using JobThumbnail = std::shared_ptr<const PackedDib>;

struct JobEntry {
    JobEntryKind kind = JobEntryKind::kFile;
    JobEntrySettings settings;
    std::string path;                   // of the picture; only files have one
    std::array<int32_t, 20> develop{};  // a `RawDevelopSettings`; zeros: as the camera saw it
    uint8_t usesCameraDefaults = 1;
    uint16_t imageNumber = 0;  // of numbered images
    // The file that was written for it, without folder and extension. The entry keeps it, and no
    // other one of its job gets it. Empty: there is none.
    std::string file;
    bool hasFormerName = false;  // by now, files of the job are called otherwise

    JobThumbnail thumbnail;  // without corrections; this one is stored
    JobThumbnail corrected;  // null until somebody has made it

    FrameSettings& Frame() { return settings.frame; }
    const FrameSettings& Frame() const { return settings.frame; }
    bool HasFile() const {
        return kind == JobEntryKind::kFile || kind == JobEntryKind::kDroppedFile;
    }
    JobStatus Status() const { return settings.status; }
    // Empty without one.
    std::string OwnName() const;
    // The next run gives it a new one.
    void ForgetFile();
};

// Of the frame and of the preview that it is edited on.
void SetEntryOrientation(JobEntry& entry, const OrientationChoice& choice);
// The file that was written before doesn't show what the entry says now.
void WriteAgain(JobEntry& entry);

}  // namespace qm
