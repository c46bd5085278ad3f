#include "engine/retouch/dust/infrared_offset.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

constexpr int32_t kLargestWindow = 150;
constexpr int32_t kCell = 10;
constexpr size_t kWindowsCompared = 4;
constexpr int32_t kLowResolution = 600;

struct Place {
    int32_t x = 0;
    int32_t y = 0;
    double score = 0;
};

// A part of both channels, the visible one as grey.
struct Window {
    Window(int32_t windowWidth, int32_t height)
        : width(windowWidth),
          visible(static_cast<size_t>(width) * static_cast<size_t>(height)),
          infrared(visible.size()) {}

    size_t Index(int32_t x, int32_t y) const {
        return static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
    }

    int32_t width;
    std::vector<int32_t> visible;
    std::vector<int32_t> infrared;
};

template <class Sample>
class OffsetFinder {
 public:
    OffsetFinder(const Rows<const Sample>& visible, const Rows<const Sample>& infrared,
                 const InfraredOffsetRequest& request, const PassProgress& progress)
        : m_visible(visible),
          m_infrared(infrared),
          m_request(request),
          m_progress(progress),
          m_width(std::min(visible.width, kLargestWindow)),
          m_height(std::min(visible.count, kLargestWindow)),
          m_reachX(std::max(-request.range.left, request.range.right)),
          m_reachY(std::max(-request.range.top, request.range.bottom)) {}

    std::optional<InfraredOffset> Find() const {
        const std::vector<Place> places = ChoosePlaces();
        if (places.empty()) return std::nullopt;
        return Correlate(places);
    }

 private:
    static constexpr int32_t kLevels = std::numeric_limits<Sample>::max() + 1;

    // The windows with the most structure, the best one first.
    std::vector<Place> ChoosePlaces() const {
        std::vector<Place> places;
        const auto marginX = static_cast<int32_t>(m_visible.width * 0.1);
        const auto marginY = static_cast<int32_t>(m_visible.count * 0.1);
        const int32_t stepX = std::max(m_width - 2 * m_reachX, 1);
        const bool isLow = m_request.resolution <= kLowResolution;
        const int32_t stepY = std::max(
            static_cast<int32_t>(isLow ? m_height * 0.8 - 2 * m_reachY : m_height - 2 * m_reachY),
            1);
        for (int32_t y = marginY; y <= m_visible.count - marginY - m_height; y += stepY) {
            for (int32_t x = marginX + m_reachX; x <= m_visible.width - marginX - m_width;
                 x += stepX) {
                places.push_back({x, y});
            }
        }
        const bool isDone = m_progress.ForRows(
            static_cast<int64_t>(places.size()), int64_t{m_width} * m_height,
            [&](int64_t first, int64_t last) {
                Window window(m_width, m_height);
                for (auto i = static_cast<size_t>(first); i < static_cast<size_t>(last); ++i) {
                    Cut(places[i], window);
                    places[i].score = Rate(window);
                }
            },
            16);
        if (!isDone) return {};
        // Of equal ones the last stands for all.
        std::ranges::reverse(places);
        std::ranges::stable_sort(places, std::greater<>(), &Place::score);
        const auto isEqual = [](const Place& a, const Place& b) { return a.score == b.score; };
        places.erase(std::unique(places.begin(), places.end(), isEqual), places.end());
        places.resize(std::min(places.size(), kWindowsCompared));
        return places;
    }

    void Cut(const Place& place, Window& window) const {
        const ptrdiff_t step = m_visible.planes == 3 ? m_visible.planeStep : 0;
        for (int32_t y = 0; y < m_height; ++y) {
            const Sample* red = m_visible.Row(place.y + y) + place.x;
            const Sample* green = red + step;
            const Sample* blue = green + step;
            const Sample* infrared = m_infrared.Row(place.y + y) + place.x;
            int32_t* greys = &window.visible[window.Index(0, y)];
            int32_t* partners = &window.infrared[window.Index(0, y)];
            for (int32_t x = 0; x < m_width; ++x) {
                const int32_t grey = (red[x] + green[x] + blue[x]) / 3;
                greys[x] = m_request.isNegative ? kLevels - 1 - grey : grey;
                partners[x] = infrared[x];
            }
        }
    }

    // How much the infrared channel varies where the picture is bright, times its brightness.
    double Rate(const Window& window) const {
        const int32_t right = m_width - m_reachX - 1;
        const int32_t bottom = m_height - m_reachY - 1;
        constexpr double levels = kLevels;
        constexpr auto darkest = static_cast<int32_t>((levels - 1) * 0.1);
        double texture = 0;
        double brightness = 0;
        for (int32_t top = m_reachY; top < bottom; top += kCell) {
            for (int32_t left = m_reachX; left < right; left += kCell) {
                int pixels = 0;
                int bright = 0;
                int64_t visible = 0;
                int64_t sum = 0;
                int64_t squares = 0;
                for (int32_t y = top; y < std::min(top + kCell, bottom); ++y) {
                    for (int32_t x = left; x < std::min(left + kCell, right); ++x) {
                        const size_t i = window.Index(x, y);
                        const bool isBright = window.visible[i] >= darkest;
                        const int64_t infrared = isBright ? window.infrared[i] : 0;
                        ++pixels;
                        visible += window.visible[i];
                        bright += isBright;
                        sum += infrared;
                        squares += infrared * infrared;
                    }
                }
                if (bright > 0) {
                    const double mean = double(sum) / bright;
                    texture += double(visible) / (pixels * levels) *
                               ((double(squares) / bright - mean * mean) / levels);
                }
                brightness += double(visible);
            }
        }
        const double pixels = double(right - m_reachX) * (bottom - m_reachY);
        return pixels > 0 ? texture * brightness / (pixels * levels) : 0;
    }

    std::optional<InfraredOffset> Correlate(const std::vector<Place>& places) const {
        const OffsetRange& range = m_request.range;
        // The part of a window whose partners lie in the window for every shift.
        const int32_t left = std::max(0, -range.left);
        const int32_t right = std::min(m_width, m_width - range.right);
        const int32_t top = std::max(0, -range.top);
        const int32_t bottom = std::min(m_height, m_height - range.bottom);
        if (left >= right || top >= bottom) return std::nullopt;

        const int32_t columns = range.right - range.left + 1;
        const int32_t rows = range.bottom - range.top + 1;
        struct Sums {
            double both = 0;
            double visible = 0;
            double infrared = 0;
        };
        std::vector<Sums> sums(static_cast<size_t>(columns) * static_cast<size_t>(rows));
        Window window(m_width, m_height);
        for (const Place& place : places) {
            Cut(place, window);
            ParallelRows(static_cast<int64_t>(sums.size()), [&](int64_t first, int64_t last) {
                for (auto i = static_cast<int32_t>(first); i < last; ++i) {
                    const int32_t dx = range.left + i / rows;
                    const int32_t dy = range.top + i % rows;
                    Sums sum = sums[i];
                    for (int32_t y = top; y < bottom; ++y) {
                        for (int32_t x = left; x < right; ++x) {
                            const double v = window.visible[window.Index(x, y)];
                            const double u = window.infrared[window.Index(x + dx, y + dy)];
                            sum.both += u * v;
                            sum.visible += v * v;
                            sum.infrared += u * u;
                        }
                    }
                    sums[i] = sum;
                }
            });
        }
        double best = -1;
        int32_t bestX = range.left;
        int32_t bestY = range.top;
        for (int32_t i = 0; i < columns * rows; ++i) {
            const Sums& sum = sums[i];
            if (sum.visible == 0 || sum.infrared == 0) continue;
            const double correlation = sum.both * sum.both / (sum.visible * sum.infrared);
            if (correlation <= best) continue;
            best = correlation;
            bestX = range.left + i / rows;
            bestY = range.top + i % rows;
        }
        // At an end of the range the true shift may lie beyond it.
        const auto isInside = [](int32_t value, int32_t first, int32_t last) {
            return first == last || (value != first && value != last);
        };
        if (best < 0 || !isInside(bestX, range.left, range.right) ||
            !isInside(bestY, range.top, range.bottom)) {
            return std::nullopt;
        }
        return InfraredOffset{-bestX, -bestY};
    }

    const Rows<const Sample> m_visible;
    const Rows<const Sample> m_infrared;
    const InfraredOffsetRequest m_request;
    const PassProgress& m_progress;
    const int32_t m_width;
    const int32_t m_height;
    const int32_t m_reachX;
    const int32_t m_reachY;
};

}  // namespace

template <class Sample>
std::optional<InfraredOffset> EstimateInfraredOffset(const Rows<const Sample>& visible,
                                                     const Rows<const Sample>& infrared,
                                                     const InfraredOffsetRequest& request,
                                                     const PassProgress& progress) {
    if (visible.width != infrared.width || visible.count != infrared.count) return std::nullopt;
    return OffsetFinder<Sample>(visible, infrared, request, progress).Find();
}

template std::optional<InfraredOffset> EstimateInfraredOffset(const Rows<const uint8_t>&,
                                                              const Rows<const uint8_t>&,
                                                              const InfraredOffsetRequest&,
                                                              const PassProgress&);
template std::optional<InfraredOffset> EstimateInfraredOffset(const Rows<const uint16_t>&,
                                                              const Rows<const uint16_t>&,
                                                              const InfraredOffsetRequest&,
                                                              const PassProgress&);

}  // namespace qm
