#include "engine/color/color_transform_set.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <iterator>
#include <vector>

#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/profile_writer.h"
#include "engine/color/proof_profile.h"
#include "engine/color/standard_profiles.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// What the set of the session was made from. A profile file that is written anew counts as another.
struct SetOrigin {
    ColorProfileChoice choice;
    std::vector<FileMark> files;
    bool operator==(const SetOrigin&) const = default;
};

std::shared_ptr<const ColorTransformSet> gTransforms;
SetOrigin gOrigin;
int16_t gResult = kColorOk;

SetOrigin DescribeOrigin(const ColorProfileChoice& choice) {
    SetOrigin origin{choice, {}};
    for (const std::string* path : {&choice.reflective, &choice.transparent, &choice.working,
                                    &choice.grey, &choice.output, &choice.proof})
        origin.files.push_back(GetFileMark(*path));
    return origin;
}

bool CanOpenProfiles(const ColorProfileChoice& choice) {
    return std::ranges::all_of(
        std::array{&choice.reflective, &choice.transparent, &choice.working, &choice.grey,
                   &choice.output, &choice.proof},
        [](const std::string* path) { return path->empty() || ColorProfile(*path).Open(); });
}

}  // namespace

ColorProfileChoice GetColorProfileChoice(const GeneralSettings& settings) {
    ColorProfileChoice choice;
    choice.reflective = LoadText(settings.cmsProfileScanR);
    // Without a profile of its own, Kodachrome is like any other film.
    const bool isKodachrome = settings.internalKodachrome && settings.cmsProfileKodachrome[0] != 0;
    choice.transparent =
        LoadText(isKodachrome ? settings.cmsProfileKodachrome : settings.cmsProfileScanT);
    choice.working = LoadText(settings.cmsProfileInternal);
    choice.grey = LoadText(settings.cmsProfileGrey);
    choice.output = LoadText(settings.cmsProfilePrinter);
    const std::string proof = GetProofProfilePath(settings);
    // The soft proof may also be a separation table, which is no profile.
    if (HasFileExtension(proof, "icm") || HasFileExtension(proof, "icc")) choice.proof = proof;
    choice.intent = settings.cmsRenderingIntent;
    return choice;
}

uint16_t GetInputMode(const GeneralSettings& settings, bool isTransparent) {
    const bool isMissing = settings.cmsInputToInternal == kProfileInput &&
                           GetColorProfileChoice(settings).Input(isTransparent).empty();
    return isMissing ? uint16_t{kEmbeddedInput} : settings.cmsInputToInternal;
}

int16_t BuildColorTransforms(const ColorProfileChoice& choice, ColorTransformSet& transforms) {
    transforms = {};
    int16_t result = kColorOk;
    // Each is read once, so that a disk which didn't answer isn't taken for an unsuitable profile.
    const auto read = [&result](const std::string& path) {
        if (path.empty()) return ColorProfile();
        auto bytes =
            std::make_shared<const std::vector<uint8_t>>(ColorProfile(path).GetProfileBytes());
        if (IccProfile::Parse(*bytes)) return ColorProfile(std::move(bytes));
        result = kProfileNotOpened;
        return ColorProfile();
    };
    const ColorProfile working = read(choice.working), output = read(choice.output);
    const ColorProfile reflective = read(choice.reflective);
    const ColorProfile transparent = read(choice.transparent);
    const ColorProfile grey = read(choice.grey);
    read(choice.proof);
    if (!working.IsValid()) return result;

    const struct {
        std::shared_ptr<const IcmTransform>& transform;
        ColorProfile source;
        ColorProfile destination;
    } conversions[] = {
        {transforms.reflectiveToWorking, reflective, working},
        {transforms.transparentToWorking, transparent, working},
        {transforms.greyToWorking, grey, working},
        {transforms.workingToOutput, working, output},
        {transforms.outputToWorking, output, working},
        {transforms.workingToLab, working, GetLabProfile()},
        {transforms.labToWorking, GetLabProfile(), working},
        {transforms.workingToSrgb, working, GetStandardProfile(StandardSpace::kSrgb)},
    };
    std::atomic<bool> isComplete = true;
    ParallelRows(std::size(conversions), [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const auto& [transform, source, destination] = conversions[i];
            if (!source.IsValid() || !destination.IsValid()) continue;
            transform = CreateIcmTransform(source, destination, choice.intent);
            if (!transform) isComplete = false;
        }
    });
    if (result == kColorOk && !isComplete) result = kTransformNotBuilt;
    return result;
}

int16_t SetupColorTransforms() {
    SetOrigin origin = DescribeOrigin(GetColorProfileChoice(gGeneralSettings));
    // A disk that didn't answer may do so now, without a change of the file.
    const bool canBeMended = gResult == kProfileNotOpened && CanOpenProfiles(origin.choice);
    if (gTransforms && origin == gOrigin && !canBeMended) return gResult;
    const auto transforms = std::make_shared<ColorTransformSet>();
    gResult = BuildColorTransforms(origin.choice, *transforms);
    gTransforms = transforms;
    gOrigin = std::move(origin);
    return gResult;
}

void ReleaseColorTransformSet() { gTransforms = nullptr; }

std::shared_ptr<const ColorTransformSet> CurrentColorTransforms() { return gTransforms; }

bool IsInputTransformActive(bool transparent) {
    return gTransforms && gTransforms->InputTransform(transparent);
}

bool TranslateGrey8ToRgb8(const IcmTransform& transform, const Rows<const uint8_t>& in,
                          const Rows<uint8_t>& out, int32_t firstColumn) {
    const int32_t width = std::min(in.width, out.width);
    std::vector<uint16_t> grey(width);
    std::vector<uint8_t> color(size_t{3} * width);
    const Rows<const uint16_t> greyRow = PlanarRows<const uint16_t>(grey.data(), width, 1, 1);
    const Rows<uint8_t> colorRow = PlanarRows(color.data(), width, 1, 3);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t x = 0; x < width; ++x) {
            const int32_t level = in.At(x, row);
            const auto column = static_cast<float>(int64_t{firstColumn} + x + 1);
            const float root = std::sqrt(column * static_cast<float>(level + 1) + 1.2345679f);
            grey[x] =
                static_cast<uint16_t>(level * 256 + (static_cast<int64_t>(root * 1000.0) & 255));
        }
        if (!transform.TranslateIcmBits(greyRow, colorRow)) return false;
        // One plane for all three, so that grey stays grey to the last bit.
        for (int plane = 0; plane < 3; ++plane) {
            for (int32_t x = 0; x < width; ++x) out.At(x, row, plane) = colorRow.At(x, 0, 2);
        }
    }
    return true;
}

}  // namespace qm
