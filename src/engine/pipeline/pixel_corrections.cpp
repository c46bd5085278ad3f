/*
 * Gathers the colour corrections that a job needs and applies them to rows in place, in one step
 * before sharpening and one after it. The constructor leaves out what isn't needed, and the two
 * steps skip whatever is empty. An unprocessed frame gets at most a gamma table, and other grey
 * images get nothing at all.
 */
#include "engine/pipeline/pixel_corrections.h"

#include "engine/color/color_transform_set.h"
#include "engine/color/itp_file.h"
#include "engine/frames/image_job.h"
#include "engine/selective/apply_corrections.h"
#include "engine/selective/hue_saturation.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

std::shared_ptr<const IcmTransform> FindInputTransform(const ImageJob& job) {
    // Deep pictures had their colours matched with their tones.
    if (job.frame.bitsPerChannel != 8 || job.source.isDeep || job.settings.internalNegative) {
        return nullptr;
    }
    // A transform assigned to the job goes before the one from the set, whatever the input mode
    // is.
    if (job.assignedTransform) return job.assignedTransform;
    if (job.settings.cmsInputToInternal != kProfileInput || !job.transforms) return nullptr;
    return job.transforms->InputTransform(job.source.isTransparent);
}

}  // namespace

PixelCorrections::PixelCorrections(const ImageJob& job) {
    if (IsUnprocessed(job.frame)) {
        if (job.settings.generalGammaForHDR) {
            m_gammaTable.resize(65536);
            const double gamma = GetCurrentGamma(job.settings, DescribeTonePicture(job.source));
            // The samples already carry the gamma of the source, so the table adds only the ratio:
            // from 1.0 to 2.2 takes 2.2, and equal gammas take 1.
            BuildGammaTable(m_gammaTable, 65536, gamma / GetSourceGamma(job),
                            job.settings.specialLimitGammaslope != 0);
        }
        return;
    }
    if (!job.IsColor()) return;
    m_inputTransform = FindInputTransform(job);
    // A negative's colours are turned by its film curves, which know no input device.
    if (!job.settings.internalNegative) m_calibration = job.calibration;
    m_saturation = InitSaturationMatrixFromSlider(job.frame.pictureSaturation);
    m_globalColors = PrepareGlobalColorCorrection(job.frame.globalColorValues);
    m_layers.emplace(job);
    // Dropping neutral layers here saves going through them for each strip of rows.
    if (m_layers->IsNeutral()) m_layers.reset();
}

template <class Sample>
bool PixelCorrections::ApplyBeforeSharpening(const Rows<Sample>& rows) const {
    // The table is indexed with 16-bit samples, so the version for 8 bits leaves it out.
    if constexpr (sizeof(Sample) == 2) {
        if (!m_gammaTable.empty()) ApplyGammaTable16(m_gammaTable, rows, rows);
    }
    // The profile comes first, so that the grid and the matrix work on its results. If it fails,
    // neither of them runs.
    if (m_inputTransform && !ConvertColors(*m_inputTransform, rows)) return false;
    if (m_calibration) {
        if constexpr (sizeof(Sample) == 2) {
            ApplyColorGrid<uint16_t>(*m_calibration->grid16, rows, rows);
        } else {
            ApplyColorGrid<uint8_t>(*m_calibration->grid8, rows, rows);
        }
    }
    if (m_saturation) ApplyColorMatrix<Sample>(*m_saturation, rows, rows);
    return true;
}

template <class Sample>
void PixelCorrections::ApplyAfterSharpening(const Rows<Sample>& rows,
                                            std::optional<PixelPlace> place) const {
    // The global correction comes before the layers, which therefore work on colours that it has
    // already changed.
    if (!m_globalColors.IsNeutral()) ApplySixColorTable<Sample>(m_globalColors, rows, rows, place);
    if (m_layers) m_layers->Apply<Sample>(rows, rows, place);
}

// Both steps are defined in this file, so these lines provide them for 8 and 16 bits to the rest
// of the program.
template bool PixelCorrections::ApplyBeforeSharpening(const Rows<uint8_t>&) const;
template bool PixelCorrections::ApplyBeforeSharpening(const Rows<uint16_t>&) const;
template void PixelCorrections::ApplyAfterSharpening(const Rows<uint8_t>&,
                                                     std::optional<PixelPlace>) const;
template void PixelCorrections::ApplyAfterSharpening(const Rows<uint16_t>&,
                                                     std::optional<PixelPlace>) const;

}  // namespace qm
