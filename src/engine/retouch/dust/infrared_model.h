// Film dyes let infrared light pass, but not all of it: the infrared channel of a scan shows the
// picture faintly. The model says how much of it the visible channels explain, so that it can be
// taken away before dust is searched.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"
#include "engine/retouch/dust/infrared_offset.h"
#include "engine/retouch/dust/infrared_thresholds.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

struct InfraredModel {
    // Influence of each visible channel, between cube roots of samples. Empty or all 0: none.
    std::vector<double> slopes;

    bool IsNeutral() const;
    double Gain() const;
};

// Fitted to flat bright areas. A picture without enough of them, or in one colour alone, answers
// a neutral model.
template <class Sample>
InfraredModel FitInfraredModel(const Rows<const Sample>& visible,
                               const Rows<const Sample>& infrared, InfraredOffset offset);

// The infrared channel shows so much of the picture that it can't be taken away.
bool IsInfraredGrainy(const InfraredModel& model, const ScannerModel& scanner);

// Takes the picture out of the infrared channel. False: stopped.
template <class Sample>
bool RemoveInfraredCrosstalk(const Rows<const Sample>& visible, const Rows<Sample>& infrared,
                             InfraredOffset offset, const InfraredModel& model,
                             const PassProgress& progress);

}  // namespace qm
