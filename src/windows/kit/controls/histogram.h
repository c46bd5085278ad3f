// Draws how often each level occurs in a picture, for one channel or several: behind each other, or
// in bands with marks that a person can drag. Histogram dialog, raw panel and negative dialog use
// it, each with counts of its own.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/tone/auto_levels.h"
#include "engine/tone/tone_range.h"
#include "platform/window.h"

namespace qm {

enum class HistogramDisplayMode { kNormal, kBands, kOverlay };

// How a person looks at all histograms of the session; the mode is also a preference.
struct HistogramView {
    HistogramDisplayMode mode = HistogramDisplayMode::kNormal;
    double zoom = 100;  // percent, 5 to 100; larger values make the bars lower
    bool isLogarithmic = false;
    bool operator==(const HistogramView&) const = default;
};
HistogramView GetHistogramView();
void SetHistogramView(const HistogramView& view);
// Draws them in the next of the three ways. Only all channels together can be told apart, so they
// are selected.
void SwitchHistogramMode();

struct HistogramDrawOptions {
    HistogramView view = GetHistogramView();
    const LevelHistograms* counts = nullptr;  // without them there are no bars
    // As in `gChannelSelection`: master or grey, red, green, blue from the lowest bit on.
    uint8_t channels = 1;
    bool isColor = true;       // else all is black
    bool showsLevels = true;   // black on the left; else inks, with white there
    bool bandsForOne = false;  // a single channel has marks too

    // What is marked in the bands.
    struct Marks {
        int shadow = 0;
        int highlight = 255;
        int middle = 0;  // -20 ... 20
    };
    std::array<Marks, 4> marks{};
    bool marksLevels = false;
    bool marksMiddle = false;
    bool shadesOutside = false;  // what the levels cut off
    bool shadowOnRight = false;

    // Dotted lines at the levels of a colour.
    std::optional<std::array<uint8_t, 3>> measured = {};
};

// Where a mark of a band can be taken hold of.
struct HistogramMark {
    int channel = 0;
    ChannelMark mark = ChannelMark::kShadow;
    RECT place;  // on the item
};
// Answers the marks it has drawn. `item` is a picture, which keeps what was drawn.
std::vector<HistogramMark> DrawHistogram(HWND window, int item,
                                         const HistogramDrawOptions& options);

}  // namespace qm
