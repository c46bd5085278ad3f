#include "engine/preview/quiet_picture.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "engine/sharpen/noise_reduction_stage.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"

namespace qm {
namespace {

NoiseReductionSettings FindSettings(const PreviewPicture& picture, const FrameSettings& settings) {
    FrameSettings frame = settings;
    frame.frameRect = picture.area;
    const ImageJob job =
        MakeImageJob(frame, ImagePurpose::Output, SIZE{picture.Width(), picture.Height()});
    NoiseReductionSettings noise = NoiseReductionSettings::FromJob(job);
    const double fullWidth = picture.area.width * GetSourceXResolution();
    if (fullWidth > 0) noise.scale = std::min(picture.Width() / fullWidth, 1.0);
    return noise;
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

QuietPicture::Amounts QuietPicture::AmountsOf(const FrameSettings& frame) {
    return {frame.colorNoiseReduction, frame.luminanceSmoothing};
}

void QuietPicture::Prepare(const PreviewPicture& picture, const FrameSettings& frame) {
    const Amounts amounts = AmountsOf(frame);
    if (!gCurrentImage.isCameraRaw || !picture.IsDeep() || amounts == m_wanted) return;
    Stop();
    m_wanted = amounts;
    if (amounts == Amounts()) return;

    m_result.area = picture.area;
    m_result.rows.Reset(picture.Width(), picture.Height(), 3, 2);
    auto noisy = std::make_shared<RowBlock>(picture.rows);
    m_thread =
        std::thread([this, noisy, stage = NoiseReductionStage(FindSettings(picture, frame))] {
            LowerPriorityOfThread();
            m_isDone = stage.Apply(std::as_const(*noisy).As<uint16_t>(), 0,
                                   m_result.rows.As<uint16_t>(), &m_isCancelled);
        });
}

bool QuietPicture::TakeResult() {
    if (!m_isDone.exchange(false)) return false;
    m_thread.join();
    return m_isReady = true;
}

const PreviewPicture& QuietPicture::Find(const PreviewPicture& picture,
                                         const FrameSettings& frame) const {
    return m_isReady && AmountsOf(frame) == m_wanted ? m_result : picture;
}

void QuietPicture::Stop() {
    m_isCancelled = true;
    if (m_thread.joinable()) m_thread.join();
    m_isCancelled = false;
    m_isDone = false;
    m_isReady = false;
    m_wanted = {};
    m_result = {};
}

}  // namespace qm
