#include "windows/kit/controls/histogram.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/settings/general_settings.h"
#include "platform/gdi.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kLevels = 256;
constexpr int kChannels = 4;
constexpr int kGround = 249, kCutOff = 224;  // greys of the plot
constexpr COLORREF kMarkEdge = RGB(192, 192, 192), kMarkLine = RGB(96, 96, 96),
                   kMarkText = RGB(36, 36, 36), kBandLine = RGB(128, 128, 128),
                   kTwoChannels = RGB(64, 64, 64);

using Values = std::array<double, kLevels>;

double gZoom = 100;
bool gIsLogarithmic = false;

uint32_t ToPixel(COLORREF color) {
    return static_cast<uint32_t>(GetRValue(color) << 16 | GetGValue(color) << 8 | GetBValue(color));
}

enum class Joined { kMean, kSmallest, kLargest };

Values JoinChannels(const HistogramDrawOptions& options, uint8_t channels, Joined how) {
    Values values{};
    const int count = std::popcount(channels);
    for (size_t level = 0; level < kLevels; ++level) {
        double joined = how == Joined::kSmallest ? INFINITY : 0;
        for (size_t channel = 0; channel < kChannels; ++channel) {
            if ((channels >> channel & 1) == 0) continue;
            const double value = options.counts->counts[channel][level];
            joined = how == Joined::kMean       ? joined + value / count
                     : how == Joined::kSmallest ? std::min(joined, value)
                                                : std::max(joined, value);
        }
        values[level] = options.view.isLogarithmic ? 10 * std::log(1 + joined / 100) : joined;
    }
    return values;
}

// What the top stands for. A few levels that occur very often don't flatten all others.
double FindFullScale(Values values, double zoom) {
    std::ranges::sort(values);
    constexpr size_t kUsualTop = 250;
    return zoom / 90 * (0.05 * values.back() + 0.95 * values[kUsualTop]);
}

// One part of the drawing: its channels, and its rows counted from the top.
struct Layer {
    uint8_t channels;
    int top;
    int bottom;
    COLORREF color;
    Joined joined = Joined::kMean;
};

std::vector<Layer> FindLayers(const HistogramDrawOptions& options, int height) {
    const auto colorOf = [&](uint8_t channels) {
        return options.isColor ? GetChannelSelectionColor(channels, options.showsLevels)
                               : COLORREF{0};
    };
    std::vector<Layer> layers;
    const uint8_t all = options.channels;
    if (options.view.mode == HistogramDisplayMode::kNormal) {
        layers.push_back({all, 0, height, colorOf(all)});
    } else if (options.view.mode == HistogramDisplayMode::kBands) {
        const int count = std::popcount(all);
        for (int channel = 0, band = 1; channel < kChannels; ++channel) {
            if ((all >> channel & 1) == 0) continue;
            const auto bit = static_cast<uint8_t>(1 << channel);
            layers.push_back({bit, height * (count - band) / count,
                              height * (count - band + 1) / count, colorOf(bit)});
            ++band;
        }
    } else {
        // Where channels overlap, the darker colour shows what they have in common.
        constexpr uint8_t kParts[] = {1, 2, 4, 8, 6, 10, 12, 14};
        for (const uint8_t part : kParts) {
            if ((part & all) != part) continue;
            const int count = std::popcount(part);
            layers.push_back({part, 0, height,
                              count == 1   ? colorOf(part)
                              : count == 2 ? kTwoChannels
                                           : COLORREF{0},
                              Joined::kSmallest});
        }
    }
    return layers;
}

// Draws into one column for each level; the result is stretched over the item.
class HistogramPlot {
 public:
    HistogramPlot(const HistogramDrawOptions& options, int height)
        : m_options(options), m_bitmap(CreateBitmap(kLevels, height)), m_height(height) {
        const BitmapPixels pixels = GetBitmapPixels(m_bitmap);
        m_pixels = pixels;
        Fill(0, kLevels, 0, height, GetPlotGrey(kGround));
    }
    ~HistogramPlot() { DeleteObject(m_bitmap); }
    HistogramPlot(const HistogramPlot&) = delete;
    HistogramPlot& operator=(const HistogramPlot&) = delete;

    int ColumnOf(int level) const {
        const int shown = std::clamp(level, 0, kLevels - 1);
        return m_options.showsLevels ? shown : kLevels - 1 - shown;
    }

    void ShadeOutside(const Layer& band, const HistogramDrawOptions::Marks& marks) {
        int first = ColumnOf(marks.shadow), last = ColumnOf(marks.highlight);
        if (!m_options.showsLevels) std::swap(first, last);
        if (m_options.shadowOnRight) std::swap(first, last);
        Fill(0, first, band.top + 1, band.bottom, GetPlotGrey(kCutOff));
        Fill(last, kLevels, band.top + 1, band.bottom, GetPlotGrey(kCutOff));
    }

    void DrawBars(const Layer& layer, double fullScale) {
        if (!(fullScale > 0)) return;
        const Values values = JoinChannels(m_options, layer.channels, layer.joined);
        const int height = layer.bottom - layer.top;
        for (int level = 0; level < kLevels; ++level) {
            const double value = values[level];
            if (value <= 0) continue;
            const double rows = std::min<double>((height - 1) * value / fullScale, height);
            const int length = std::max(static_cast<int>(std::ceil(rows)), 1);
            const int column = ColumnOf(level);
            Fill(column, column + 1, layer.bottom - length, layer.bottom, layer.color);
        }
    }

    void CopyTo(HDC dc, const RECT& place) const {
        SetStretchBltMode(dc, HALFTONE);
        StretchBitmapToDC(m_bitmap, {0, 0, kLevels, m_height}, dc, place);
    }

 private:
    void Fill(int left, int right, int top, int bottom, COLORREF color) {
        const uint32_t pixel = ToPixel(color);
        for (int row = std::max(top, 0); row < std::min(bottom, m_height); ++row) {
            uint32_t* const pixels = m_pixels.rows + ptrdiff_t{row} * m_pixels.rowStep;
            std::fill(pixels + left, pixels + std::max(left, right), pixel);
        }
    }

    const HistogramDrawOptions& m_options;
    HBITMAP m_bitmap;
    BitmapPixels m_pixels;
    int m_height;
};

// Draws what lies above the bars, in pixels of the item.
class HistogramMarks {
 public:
    HistogramMarks(HDC dc, HWND item, const RECT& plot, const HistogramDrawOptions& options)
        : m_dc(dc), m_item(item), m_plot(plot), m_options(options), m_unit(GetWindowScale(item)) {}

    // `first` of two marks that belong together has its number on the left, where there is room.
    void DrawMark(const Layer& band, int column, int value, bool isFirst, bool isMiddle) {
        const int x = PixelOf(column);
        const int top = m_plot.top + band.top, bottom = m_plot.top + band.bottom;
        const int gap = 4 * m_unit;
        FillColumns(x, x + 2 * m_unit, top + gap, bottom - gap, kMarkEdge);
        FillColumns(x, x + m_unit, top + gap + m_unit, bottom - gap, kMarkLine);

        constexpr int kRoom = 32;  // levels that a number needs beside its mark
        const bool isLeft = isFirst ? column > kRoom : column >= kLevels - kRoom;
        const int reach = 40 * m_unit, space = 3 * m_unit;
        RECT text{x + space, top + gap, x + reach, bottom};
        unsigned format = DT_LEFT;
        if (isMiddle) {
            text.left = x - reach;
            format = DT_CENTER;
        } else if (isLeft) {
            text = {x - reach, top + gap, x - space, bottom};
            format = DT_RIGHT;
        }
        DrawTextTransparent(m_item, std::to_string(value), text, format | DT_TOP, m_dc);
    }

    RECT PlaceOfMark(const Layer& band, int column) const {
        const int x = PixelOf(column), reach = 3 * m_unit;
        return {x - reach, m_plot.top + band.top, x + reach + m_unit, m_plot.top + band.bottom};
    }

    void DrawBandLine(const Layer& band) { FillRow(m_plot.top + band.top, kBandLine); }

    // Equal levels share the height, so that all three colours are seen.
    void DrawMeasured(const std::array<uint8_t, 3>& color, const HistogramPlot& plot) {
        const auto [red, green, blue] = color;
        const int height = GetRectHeight(m_plot);
        const bool areEqual = red == green && green == blue;
        const int tops[] = {0,
                            areEqual       ? height / 3
                            : green == red ? height / 2
                                           : 0,
                            areEqual                       ? 2 * height / 3
                            : blue == red || blue == green ? height / 2
                                                           : 0};
        for (size_t i = 0; i < color.size(); ++i) {
            const COLORREF line =
                m_options.isColor
                    ? GetChannelSelectionColor(static_cast<uint8_t>(2 << i), m_options.showsLevels)
                    : COLORREF{0};
            const int x = PixelOf(plot.ColumnOf(color[i]));
            const int dot = 2 * m_unit;
            for (int y = tops[i]; y < height; y += 2 * dot) {
                FillColumns(x, x + m_unit, m_plot.top + y, m_plot.top + std::min(y + dot, height),
                            line);
            }
        }
    }

 private:
    int PixelOf(int column) const {
        return m_plot.left + (2 * column + 1) * GetRectWidth(m_plot) / (2 * kLevels);
    }
    void FillColumns(int left, int right, int top, int bottom, COLORREF color) {
        FillRect(m_dc, {left, top, right, bottom}, SolidBrush(color));
    }
    void FillRow(int top, COLORREF color) {
        FillColumns(m_plot.left, m_plot.right, top, top + m_unit, color);
    }

    HDC m_dc;
    HWND m_item;
    RECT m_plot;
    const HistogramDrawOptions& m_options;
    int m_unit;
};

}  // namespace

HistogramView GetHistogramView() {
    const int mode = std::clamp<int>(gGeneralSettings.internalMultiLevelHisto, 0, 2);
    return {static_cast<HistogramDisplayMode>(mode), gZoom, gIsLogarithmic};
}

void SetHistogramView(const HistogramView& view) {
    WritableGeneralSettings().internalMultiLevelHisto = static_cast<uint16_t>(view.mode);
    gZoom = std::clamp(view.zoom, 5.0, 100.0);
    gIsLogarithmic = view.isLogarithmic;
}

void SwitchHistogramMode() {
    if ((gChannelSelection & kAllColorTones) != kAllColorTones) {
        HandleChannelButtonClick(0);
        AverageChannelTones(CurrentFrame());
    }
    HistogramView view = GetHistogramView();
    view.mode = static_cast<HistogramDisplayMode>((static_cast<int>(view.mode) + 1) % 3);
    SetHistogramView(view);
}

std::vector<HistogramMark> DrawHistogram(HWND window, int item,
                                         const HistogramDrawOptions& options) {
    std::vector<HistogramMark> places;
    const HWND picture = ItemOrWindow(window, item);
    RECT client;
    if (!GetClientRect(picture, &client)) return places;
    const RECT inside{1, 1, client.right - 1, client.bottom - 1};
    if (IsRectEmpty(inside)) return places;

    const std::vector<Layer> layers = FindLayers(options, GetRectHeight(inside));
    const bool hasBands = options.view.mode == HistogramDisplayMode::kBands &&
                          (layers.size() > 1 || options.bandsForOne);
    HistogramPlot plot(options, GetRectHeight(inside));
    double fullScale = 0;
    if (options.counts) {
        const bool isSingle = options.view.mode == HistogramDisplayMode::kNormal;
        fullScale = FindFullScale(
            JoinChannels(options, options.channels, isSingle ? Joined::kMean : Joined::kLargest),
            options.view.zoom);
    }
    const auto marksOf = [&](const Layer& band) {
        return options.marks[std::countr_zero(band.channels)];
    };
    for (const Layer& layer : layers) {
        if (hasBands && options.shadesOutside) plot.ShadeOutside(layer, marksOf(layer));
        if (options.counts) plot.DrawBars(layer, fullScale);
    }

    // All at once on the screen, so that nothing flickers while a value is dragged.
    const HBITMAP drawn = CreateBitmap(client.right, client.bottom);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, drawn);
    plot.CopyTo(dc, inside);
    SetTextColor(dc, kMarkText);
    HistogramMarks marks(dc, picture, inside, options);
    for (size_t i = 0; hasBands && i < layers.size(); ++i) {
        const Layer& band = layers[i];
        const HistogramDrawOptions::Marks& values = marksOf(band);
        const int channel = std::countr_zero(band.channels);
        const auto draw = [&](ChannelMark mark, int level, bool isFirst) {
            const int column = plot.ColumnOf(level);
            const int value = mark == ChannelMark::kMiddle ? values.middle
                              : options.showsLevels        ? column
                                                           : LevelToInk(level);
            marks.DrawMark(band, column, value, isFirst, mark == ChannelMark::kMiddle);
            places.push_back({channel, mark, marks.PlaceOfMark(band, column)});
        };
        if (options.marksLevels) {
            const bool shadowFirst = options.showsLevels != options.shadowOnRight;
            draw(ChannelMark::kShadow, values.shadow, shadowFirst);
            draw(ChannelMark::kHighlight, values.highlight, !shadowFirst);
        }
        if (options.marksMiddle) {
            const int middle = std::clamp(values.middle, -kMostMiddle, kMostMiddle);
            draw(ChannelMark::kMiddle, MidValueToLevel(middle, values.shadow, values.highlight),
                 false);
        }
        if (i + 1 < layers.size()) marks.DrawBandLine(band);
    }
    if (options.measured) marks.DrawMeasured(*options.measured, plot);
    const HBRUSH edge = GetStockBrush(BLACK_BRUSH);
    FrameRect(dc, client, edge);
    BlitBitmapToItem(window, item, drawn);
    DeleteDC(dc);
    DeleteObject(drawn);
    return places;
}

}  // namespace qm
