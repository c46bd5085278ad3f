#include "engine/session/film_tones.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/tone_points.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

struct FrameTones {
    DoubleRect place;
    std::array<ToneChannelBlock, 4> tones;
};
// Of the picture as it was before the last switch.
struct FilmTones {
    std::string picture;
    FileMark file;
    bool isNegative = false;
    std::vector<FrameTones> frames;
};
FilmTones gFormerTones;
const SessionValue kFormerTonesValue(gFormerTones, WhileLent::kNew);

}  // namespace

bool SwitchTonesOfFilm() {
    const bool isNegative = gGeneralSettings.internalNegative != 0;
    FilmTones left{gCurrentImage.path, gCurrentImage.file, !isNegative, {}};
    for (const FrameSettings& frame : gFrameList)
        left.frames.push_back({frame.frameRect, frame.toneBlocks});
    const FilmTones former = std::exchange(gFormerTones, std::move(left));
    if (former.picture != gCurrentImage.path || former.file != gCurrentImage.file ||
        former.isNegative != isNegative) {
        return false;
    }
    bool isCurrentKnown = false;
    for (FrameSettings& frame : gFrameList) {
        const auto known = std::ranges::find(former.frames, frame.frameRect, &FrameTones::place);
        if (known == former.frames.end()) continue;
        frame.toneBlocks = known->tones;
        isCurrentKnown |= &frame == &gFrameList.front();
    }
    AverageChannelTones(CurrentFrame());
    return isCurrentKnown;
}

}  // namespace qm
