#include "engine/preview/quiet_picture.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>

#include "engine/base/threads/guarded_work.h"
#include "engine/sharpen/noise_reduction_stage.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "engine/source/session_job.h"

namespace qm {
namespace {

NoiseReductionSettings FindSettings(const PreviewPicture& picture, const FrameSettings& settings) {
    FrameSettings frame = settings;
    frame.frameRect = picture.area;
    const ImageJob job =
        MakeImageJob(frame, ImagePurpose::Output, SIZE{picture.Width(), picture.Height()});
    return NoiseReductionSettings::FromJob(job);
}

// Pixels of the picture for each one of the file, whose noise is taken out at its own size.
double FindScale(const PreviewPicture& picture, const FrameSettings& frame) {
    constexpr double kLargest = 16;  // more would only take time
    const double width = picture.area.width * GetOutputScale(frame).x;
    return width > 0 ? std::min(picture.Width() / width, kLargest) : 1;
}

// So that the windows come first.
void LowerPriorityOfThread() { setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 5); }

}  // namespace

void TakeNoiseOut(PreviewPicture& picture, const FrameSettings& frame) {
    if (!gCurrentImage.isCameraRaw || !picture.IsDeep()) return;
    const NoiseReductionStage stage(FindSettings(picture, frame));
    if (stage.IsNeutral()) return;
    stage.Apply(std::as_const(picture.rows).As<uint16_t>(), 0, picture.rows.As<uint16_t>());
}

QuietPicture::Work QuietPicture::FindWork(const PreviewPicture& picture,
                                          const FrameSettings& frame) {
    if (frame.colorNoiseReduction <= 0 && frame.luminanceSmoothing <= 0) return {};
    return {frame.colorNoiseReduction, frame.luminanceSmoothing, FindScale(picture, frame)};
}

void QuietPicture::Prepare(const PreviewPicture& picture, const FrameSettings& frame) {
    const Work work = FindWork(picture, frame);
    if (!gCurrentImage.isCameraRaw || !picture.IsDeep() || work == m_wanted) return;
    StopThread();
    m_wanted = work;
    if (work == Work() || work == m_done) return;

    m_next.area = picture.area;
    m_next.rows.Reset(picture.Width(), picture.Height(), 3, 2);
    auto noisy = std::make_shared<RowBlock>(picture.rows);
    NoiseReductionSettings settings = FindSettings(picture, frame);
    settings.scale = work.scale;
    m_thread = std::thread([this, noisy, stage = NoiseReductionStage(settings)] {
        LowerPriorityOfThread();
        RunGuarded("QuietPicture", [&] {
            m_isDone = stage.Apply(std::as_const(*noisy).As<uint16_t>(), 0,
                                   m_next.rows.As<uint16_t>(), &m_isCancelled);
        });
    });
}

bool QuietPicture::TakeResult() {
    if (!m_isDone.exchange(false)) return false;
    m_thread.join();
    std::swap(m_result, m_next);
    m_done = m_wanted;
    return true;
}

const PreviewPicture& QuietPicture::Find(const PreviewPicture& picture,
                                         const FrameSettings& frame) const {
    // Frames of other sizes would be filtered a little differently, but not at all is worse.
    const bool isQuiet = m_result && frame.colorNoiseReduction == m_done.color &&
                         frame.luminanceSmoothing == m_done.luminance;
    return isQuiet ? m_result : picture;
}

void QuietPicture::StopThread() {
    m_isCancelled = true;
    if (m_thread.joinable()) m_thread.join();
    m_isCancelled = false;
    m_isDone = false;
}

void QuietPicture::Stop() {
    StopThread();
    m_wanted = m_done = {};
    m_next = m_result = {};
}

}  // namespace qm
