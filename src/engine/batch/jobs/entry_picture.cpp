#include "engine/batch/jobs/entry_picture.h"

#include <array>
#include <bit>

#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/picture_record.h"
#include "engine/image/image_error.h"
#include "engine/session/frame_numbers.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

void NotePhotograph(const PictureIdentity& photograph, JobPreferences& preferences) {
    if (photograph.path.empty()) return;
    preferences.pixelSample = std::bit_cast<std::array<uint8_t, 8>>(photograph.sample);
    StoreText(preferences.timeTaken, photograph.taken);
}

uint8_t StoreTurn(Orientation turn) {
    return static_cast<uint8_t>(1 + turn.mirrorX + 2 * turn.mirrorY + 4 * turn.swapAxes);
}

void NoteTurnOfFile(const OrientationChoice& upright, JobPreferences& preferences) {
    preferences.turnOfFile = StoreTurn(ReduceOrientation(upright));
}

void NoteExtent(const CurrentImage& image, JobPreferences& preferences) {
    const FramedPicture picture = DescribeFramedPicture(image);
    preferences.picture = std::bit_cast<decltype(JobPreferences::picture)>(PictureExtent{picture});
    preferences.isPhotograph = picture.isPhotograph;
}

// Another program may crop or turn it, and then it is still wanted as a whole.
bool IsWholePhotograph(const JobEntry& entry) {
    return entry.kind == JobEntryKind::kDroppedFile &&
           IsAroundWhole(entry.Frame(), ReadFramedPicture(entry));
}

}  // namespace

void NoteFramedPicture(JobEntry& entry) {
    JobPreferences& preferences = entry.settings.preferences;
    NoteExtent(gCurrentImage, preferences);
    NoteTurnOfFile(gCurrentImage.upright, preferences);
    // By now another memory card may be there, whose picture nobody has framed.
    NotePhotograph(IsCurrentImageChanged() ? LoadPictureIdentity(gSessionFile)
                                           : IdentifyPicture(gCurrentImage.path),
                   preferences);
}

void NoteUnopenedPicture(JobEntry& entry) {
    JobPreferences& preferences = entry.settings.preferences;
    NotePhotograph(IdentifyPicture(entry.path), preferences);
    CurrentImage image;
    if (DescribeImageFile(entry.path, image, ReadDepth::kQuick) != kNoImageError) return;
    NoteTurnOfFile(image.upright, preferences);
    // Only decoding tells for sure how large camera raw pictures are.
    if (!image.isCameraRaw) NoteExtent(image, preferences);
}

FramedPicture ReadFramedPicture(const JobEntry& entry) {
    const JobPreferences& preferences = entry.settings.preferences;
    return {std::bit_cast<PictureExtent>(preferences.picture), preferences.isPhotograph != 0};
}

bool StandsAsItsFile(const JobEntry& entry) {
    return entry.settings.preferences.turnOfFile == StoreTurn(GetFrameOrientation(entry.Frame()));
}

SamePhotograph ComparePhotographs(const JobEntry& entry, const PictureIdentity& now) {
    const JobPreferences& preferences = entry.settings.preferences;
    const PictureIdentity noted{.taken = LoadText(preferences.timeTaken),
                                .sample = std::bit_cast<uint64_t>(preferences.pixelSample)};
    return noted == PictureIdentity() ? SamePhotograph::kYes : ComparePhotographs(noted, now);
}

void TakePhotographAsItIs(JobEntry& entry) {
    NotePhotograph(IdentifyPicture(entry.path), entry.settings.preferences);
    // Small pictures of whole files are made anew.
    if (entry.kind == JobEntryKind::kDroppedFile) entry.thumbnail = entry.corrected = nullptr;
}

void FollowTurnOfFile(JobEntry& entry, const OrientationChoice& now) {
    const bool follows = StandsAsItsFile(entry);
    NoteTurnOfFile(now, entry.settings.preferences);
    if (follows && !StandsAsItsFile(entry)) TurnEntry(entry, now);
}

ImageError FitToCurrentImage(JobEntry& entry) {
    if (!entry.HasFile()) return kNoImageError;  // made for whatever is open
    const PictureIdentity now = IdentifyPicture(gCurrentImage.path);
    if (ComparePhotographs(entry, now) != SamePhotograph::kYes)
        return now.sample == 0 ? kReadInterrupted : kFrameOfOtherPicture;
    const FramedPicture before = ReadFramedPicture(entry);
    const FramedPicture picture = DescribeFramedPicture();
    if (before != FramedPicture{}) {
        if (before.width != picture.width || before.height != picture.height) {
            if (!IsWholePhotograph(entry)) return kFrameOfOtherPicture;
            entry.thumbnail = entry.corrected = nullptr;  // they are made anew
            WriteAgain(entry);
        }
        FrameList frames{entry.Frame()};
        const Orientation turn = GetFrameOrientation(entry.Frame());
        FitPlaces(frames, {before, turn}, {picture, turn});  // another size: another picture
        entry.Frame() = frames.front();
    }
    ClampFrameScale(entry.Frame(), CurrentFrameNumbers());
    FollowTurnOfFile(entry, gCurrentImage.upright);
    NoteFramedPicture(entry);
    return kNoImageError;
}

}  // namespace qm
