// What a person waits for at the preview: a picture is opened, opened again, and a setting changes.
// QM_BENCH_PICTURE names the picture.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/auto_adjust.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_files.h"
#include "engine/source/raw_development.h"
#include "engine/tone/fixed_pipettes.h"

namespace qm {
namespace {

// Times opening, zooming and correcting a picture through the engine's global state, such as the
// current image, the frame list and the general settings. OpenPicture prepares that state and
// marks the benchmark as skipped if there is no picture. The benchmarks of a changed view or
// setting then show the preview once, outside the timed loop, and measure only the updates that
// follow. Their corrections go into the current frame, which the next OpenPicture replaces.
constexpr SIZE kPreview{1600, 1000};

// In a home of its own, so that no preferences of the person play a part.
bool OpenPicture(benchmark::State& state) {
    const char* const path = std::getenv("QM_BENCH_PICTURE");
    // The lambda runs once a process. It has to set both variables before the preference file is
    // opened below, or the person's own home could be used.
    static const std::string home = [] {
        std::string folder = std::filesystem::temp_directory_path() / "quillomere-bench";
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
        setenv("HOME", folder.c_str(), 1);
        return folder;
    }();
    // Does nothing if the folder is already there.
    std::filesystem::create_directories(home);
    if (!gPreferenceFile.IsOpen()) OpenPreferenceFile();
    // The null test comes first, so an unset variable never reaches SourceOpenImage.
    if (!path || !SourceOpenImage(path)) {
        state.SkipWithError("QM_BENCH_PICTURE is not set or no picture");
        return false;
    }
    SetPreviewSize(kPreview);
    // Drops the frames of the benchmark before, so that its corrections don't slow down this one.
    gFrameList.clear();
    InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    return true;
}

void OpenFirstTime(benchmark::State& state) {
    for (auto _ : state) {
        // Opening is inside the loop here, because it is part of the wait being measured.
        if (!OpenPicture(state)) return;
        // Without this, only the first pass could be a first opening: later ones might find the
        // files that the pass before had stored.
        DeletePreviewFiles();
        if (ShowPreview() != PreviewResult::kDone) return state.SkipWithError("no preview");
    }
}
// Real time is what a person waits, while the process CPU time beside it adds up the work of all
// threads.
BENCHMARK(OpenFirstTime)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// Differs from OpenFirstTime only in keeping the preview files, so the two times together show
// what the stored files save.
void OpenAgain(benchmark::State& state) {
    for (auto _ : state) {
        if (!OpenPicture(state)) return;
        if (ShowPreview() != PreviewResult::kDone) return state.SkipWithError("no preview");
    }
}
BENCHMARK(OpenAgain)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// Every pixel of a part near the lower right corner.
void ZoomIn(benchmark::State& state) {
    if (!OpenPicture(state) || ShowPreview() != PreviewResult::kDone) return;
    // Size in inches at which one source pixel falls on one preview pixel: at 300 ppi, 1600 pixels
    // are about 5.33 inches.
    const double width = kPreview.cx / double(GetSourceXResolution());
    const double height = kPreview.cy / double(GetSourceXResolution());
    int step = 0;
    for (auto _ : state) {
        // Runs through 0.01 to 0.09 and then 0, so no area equals the one before it. The offset is
        // subtracted below, which moves the area away from the corner and not past it.
        const double offset = ++step % 10 * 0.01;
        const DoubleRect area{gCurrentImage.width - width - offset,
                              gCurrentImage.height - height - offset, width, height};
        if (ZoomPreviewTo(area, ZoomMargin::kNone) != PreviewResult::kDone) {
            return state.SkipWithError("no preview");
        }
    }
}
BENCHMARK(ZoomIn)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// Of a camera raw picture: every pixel is developed again.
void ChangeExposure(benchmark::State& state) {
    if (!OpenPicture(state) || ShowPreview() != PreviewResult::kDone) return;
    // Other pictures have no development to repeat, so a time for them would mean nothing here.
    if (!gCurrentImage.isRawCameraKnown) return state.SkipWithError("not developed here");
    for (auto _ : state) {
        gRawDevelopEngine.settings.exposure = state.iterations() % 2 ? 1.5 : 1.4;
        gRawDevelopEngine.settings.brightness = -gRawDevelopEngine.settings.brightness;
        RefreshPreviewFromStore();
    }
}
BENCHMARK(ChangeExposure)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// The values are the benchmark's arguments, so kTones must stay first and kAll last for DenseRange
// to cover them. No block below asks for kTones: it is the bare slider that the others are
// compared with.
enum Corrections { kTones, kSaturation, kLayers, kContrast, kProfile, kAll };

void MoveSlider(benchmark::State& state) {
    if (!OpenPicture(state) || ShowPreview() != PreviewResult::kDone) return;
    FrameSettings& frame = CurrentFrame();
    const auto corrections = state.range(0);
    // True for the chosen correction alone or for kAll, which turns on each of them together.
    const auto uses = [&](Corrections one) { return corrections == one || corrections == kAll; };
    if (uses(kSaturation)) frame.pictureSaturation = 20;
    if (uses(kSaturation)) frame.globalColorValues = {10, -20, 30, 0, 5, 50};
    if (uses(kProfile)) {
        // Working and input profile are different on purpose, sRGB and wide RGB, so that there are
        // colours to convert. The file is saved before its path goes into the settings.
        const std::string working = std::filesystem::temp_directory_path() / "quillomere-bench.icc";
        SaveFileAtomically(working, GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
        StoreText(WritableGeneralSettings().cmsProfileInternal, working);
        SetAssignedInputProfile(GetStandardProfile(StandardSpace::kWideRgb),
                                ImageProfileKind::kFile);
    }
    if (uses(kContrast)) {
        frame.contrastOptimisationOn = 1;
        frame.contrastStrength = 50;
        frame.contrastShadowWidth = frame.contrastSaturation = 25;
    }
    if (uses(kLayers)) {
        frame.colorLayerCount = 2;
        for (int i = 0; i < 2; ++i) {
            // The first layer uses six colours and the second twelve. Both tables are filled in
            // each layer, and the form tells them apart.
            frame.colorLayers[i].enabled = 1;
            frame.colorLayers[i].form = i == 0 ? kSixColors : kTwelveColors;
            frame.colorLayers[i].sixColorTable[7] = 30;
            frame.colorLayers[i].twelveColorTable[7] = 30;
        }
    }
    int16_t level = 0;
    for (auto _ : state) {
        // The counter runs on over blocks and passes: the first three blocks get 1, 2 and 3, and
        // the next pass continues from where this one ended. So the shadow points change with each
        // step, as in a real drag.
        for (ToneChannelBlock& block : frame.toneBlocks) block.shadowPoint = ++level % 50;
        UpdatePreview(frame);
    }
}
BENCHMARK(MoveSlider)
    ->DenseRange(kTones, kAll)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// A step of a drag in the histogram dialog with four fixed pipettes, beside `MoveSlider/0`.
void DragWithPipettes(benchmark::State& state) {
    if (!OpenPicture(state) || ShowPreview() != PreviewResult::kDone) return;
    // The loop below reads pipettes 0 to 3, so none may be left over in front of the four added
    // here.
    ClearFixedPipettes();
    // The points run from (200, 150) to (800, 600), all inside the 1600 x 1000 preview. It must
    // have been shown by now, as its picture is handed over.
    for (int i = 1; i < 5; ++i) AddFixedPipette(gFrameSource.preview, {i * 200, i * 150});
    FrameSettings& frame = CurrentFrame();
    int16_t level = 0;
    for (auto _ : state) {
        for (ToneChannelBlock& block : frame.toneBlocks) block.shadowPoint = ++level % 50;
        // Comes before the histograms and the pipettes, so that they are read after the new shadow
        // points have been applied.
        UpdatePreview(frame);
        benchmark::DoNotOptimize(ComputePreviewHistograms(frame, MeasuredPicture::kCorrected));
        for (int i = 0; i < 4; ++i) benchmark::DoNotOptimize(SamplePipettePoint(i));
    }
    // The pipettes are global and would otherwise stay for whatever runs next.
    ClearFixedPipettes();
}
BENCHMARK(DragWithPipettes)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

}  // namespace
}  // namespace qm
