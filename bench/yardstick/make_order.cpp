// Writes what `quillomere --deliver` needs for the yardstick job: a frame that covers a picture of
// 6000 x 4000 pixels at half its size, sharpened, and preferences with an output profile.
// usage: make_order SETTINGS PREFERENCES PROFILE
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/settings/preferences_document.h"

int main(int argumentCount, char** arguments) {
    using namespace qm;
    if (argumentCount != 4) return 2;
    constexpr int kResolution = 300;
    FrameSource source;
    source.xResolution = kResolution;
    source.preview.imageWidth = 6000.0 / kResolution;
    source.preview.imageHeight = 4000.0 / kResolution;
    FrameSettings frame;
    InitFrameSettings(frame, FrameDefaults::kNeutral, GeneralSettings(), source);
    frame.lockPixelDimension = 0;
    frame.scaleX = frame.scaleY = 50;
    frame.sharpenMode = 1;
    frame.usmIntensity = 100;

    GeneralSettings settings;
    settings.cmsInternalToOutput = 2;
    StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
    StoreText(settings.cmsProfilePrinter, arguments[3]);
    PrefDocument document;
    const bool isWritten = SaveFileAtomically(arguments[1], RecordBytes(frame)) &&
                           writePreferences(document, settings) == PrefResult::Done &&
                           document.SaveAs(arguments[2]) == PrefResult::Done;
    return isWritten ? 0 : 1;
}
