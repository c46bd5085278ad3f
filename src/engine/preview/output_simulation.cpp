#include "engine/preview/output_simulation.h"

#include <bit>
#include <functional>
#include <utility>
#include <vector>

#include "engine/color/color_transform_set.h"
#include "engine/color/lab_converter.h"
#include "engine/color/pixel_layout.h"
#include "engine/color/proof_tables.h"
#include "engine/color/working_lab.h"
#include "engine/image/row_block.h"
#include "engine/proof/soft_proof.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

constexpr int kCmykPlanes = 4;

// `from` has the plate; inks are dark where there is much of them.
void ShowSinglePlate(const Rows<const uint8_t>& from, uint8_t shown, bool isInk,
                     const Rows<uint8_t>& rows) {
    const int plane = std::countr_zero(shown);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            const uint8_t value = from.At(x, y, plane);
            for (int c = 0; c < 3; ++c) {
                rows.At(x, y, c) = isInk ? static_cast<uint8_t>(255 - value) : value;
            }
        }
    }
}

using Convert = std::function<bool(const Rows<const uint8_t>&, const Rows<uint8_t>&)>;

Convert Through(const IcmTransform* transform) {
    return [transform](const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
        return transform->TranslateIcmBits<uint8_t, uint8_t>(in, out);
    };
}

// All colours through `toPlates` and, unless a single plate is looked at, back.
std::optional<ColorGrid8> BuildGrid(int planes, OutputPlates plates, const Convert& toPlates,
                                    const Convert& toScreen) {
    const bool isCmyk = planes == kCmykPlanes;
    auto grid = MakeIdentityGrid<uint8_t>();
    std::vector<uint8_t> samples(size_t{kGridColors} * static_cast<size_t>(planes));
    const Rows<uint8_t> output = InterleavedRows(samples.data(), kGridColors, 1, planes);
    if (!toPlates(grid.AsRow(), output)) return std::nullopt;
    const uint8_t all = isCmyk ? 15 : 7;
    const uint8_t shown = (isCmyk ? plates.cmyk : plates.rgb) & all;
    if (std::has_single_bit(shown)) {
        ShowSinglePlate(output, shown, isCmyk, grid.AsRow());
        return grid;
    }
    if (shown != 0) MaskChannels(output, shown);
    return toScreen(output, grid.AsRow()) ? std::optional(std::move(grid)) : std::nullopt;
}

std::optional<ColorGrid8> BuildTableGrid(const GeneralSettings& settings, OutputPlates plates) {
    const auto tables = GetProofTables(settings);
    if (!tables || !tables->CanSeparate() || !tables->CanShowInks()) return std::nullopt;
    const WorkingLab toLab(settings);
    const WorkingSpace space = GetWorkingSpace(settings);
    const LabConverter display(space, space.gamma);
    return BuildGrid(
        kCmykPlanes, plates,
        [&](const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
            RowBlock lab;
            lab.Reset(in.width, in.count, 3, 2);
            if (!toLab.ConvertForTables(in, lab.As<uint16_t>())) return false;
            tables->Separate<uint8_t>(lab.As<uint16_t>(), out);
            return true;
        },
        [&](const Rows<const uint8_t>& in, const Rows<uint8_t>& out) {
            tables->ShowInks(in, display, out);
            return true;
        });
}

}  // namespace

std::optional<ColorGrid8> BuildOutputSimulationGrid(const GeneralSettings& settings,
                                                    const ColorTransformSet& transforms,
                                                    OutputPlates plates,
                                                    const SoftProofSettings* proof) {
    if (proof && proof->IsSoftProofActive() && proof->HasProofTransforms()) {
        return BuildGrid(kCmykPlanes, plates, Through(proof->GetProofTransform()),
                         Through(proof->GetProofBackTransform()));
    }
    if (settings.cmsInternalToOutput == kProofOutput) return BuildTableGrid(settings, plates);
    if (settings.cmsInternalToOutput != kProfileOutput || !transforms.workingToOutput ||
        !transforms.outputToWorking)
        return std::nullopt;
    const int planes = transforms.workingToOutput->DestinationPlanes();
    if (planes != 3 && planes != kCmykPlanes) return std::nullopt;
    return BuildGrid(planes, plates, Through(transforms.workingToOutput.get()),
                     Through(transforms.outputToWorking.get()));
}

std::shared_ptr<const ColorGrid8> GetOutputSimulation(bool simulatesOutput, OutputPlates plates) {
    struct Origin {
        std::shared_ptr<const ColorTransformSet> transforms;
        std::shared_ptr<const ProofTables> tables;
        int proof = 0;  // its version while it is on
        int outputMode = 0;
        OutputPlates plates;
        bool operator==(const Origin&) const = default;
    };
    static Origin last;
    static std::shared_ptr<const ColorGrid8> current;
    const GeneralSettings& settings = gGeneralSettings;
    SoftProofSettings& proof = TheSoftProof();
    if (proof.IsSoftProofActive()) proof.FollowWorkingSpace(settings);
    const bool isProved = proof.IsSoftProofActive() && proof.HasProofTransforms();
    Origin origin{.transforms = CurrentColorTransforms(),
                  .proof = isProved ? proof.Version() : 0,
                  .outputMode = settings.cmsInternalToOutput,
                  .plates = plates};
    if ((!simulatesOutput && !isProved) || !origin.transforms) return nullptr;
    if (settings.cmsInternalToOutput == kProofOutput) origin.tables = GetProofTables(settings);
    if (origin != last) {
        auto grid = BuildOutputSimulationGrid(settings, *origin.transforms, plates,
                                              isProved ? &proof : nullptr);
        current = grid ? std::make_shared<ColorGrid8>(std::move(*grid)) : nullptr;
        last = std::move(origin);
    }
    return current;
}

void ShowRgbChannels(const Rows<uint8_t>& rows, uint8_t channels) {
    constexpr uint8_t kAll = 7;
    channels &= kAll;
    if (std::has_single_bit(channels)) return ShowSinglePlate(rows, channels, false, rows);
    if (channels != 0 && channels != kAll) {
        MaskChannels(rows, channels);
        return;
    }
    static const GreyConversion kMeanOfChannels(GreyConversionSettings{.mode = 0});
    const auto current = CurrentGreyConversion();
    Rows<uint8_t> grey = rows;
    grey.planes = 1;
    (current ? *current : kMeanOfChannels).Apply<uint8_t>(rows, grey);
    ShowSinglePlate(rows, 1, false, rows);
}

}  // namespace qm
