/*
 * Builds small versions of an image while its rows arrive in blocks, by taking one sample out of
 * every `step` in both directions. One version serves the progress display, and large images get a
 * second with a budget of its own, which is preferred for the thumbnail. `AddRows` feeds both and
 * shows the first at limited intervals. Both are stored in the order of arrival and are turned
 * only when a picture is asked for.
 */
#include "engine/image/progress_image.h"

#include <algorithm>
#include <chrono>

#include "engine/image/oriented_rows.h"
#include "engine/image/progress.h"

namespace qm {
namespace {

constexpr int64_t kShownPixels = 25'000;
// Twice the place that the progress window has for it.
constexpr int32_t kShownWidth = 400;
constexpr int32_t kShownHeight = 400;
constexpr int32_t kLargestRowBytes = 16383;

// A side never counts as less than 1, so very narrow images keep at least one column or row.
int64_t PixelsAt(SIZE size, int32_t step) {
    return int64_t{std::max(1, size.cx / step)} * std::max(1, size.cy / step);
}

}  // namespace

ProgressImage::ProgressImage(SIZE size, int32_t planes, Orientation orientation,
                             const ProgressImageLimits& limits)
    : m_size(size), m_planes(planes), m_orientation(orientation) {
    m_shown = Plan(kShownPixels, kShownWidth, kShownHeight);
    if (int64_t{size.cx} * size.cy > limits.copyThreshold) {
        m_copy = Plan(limits.copyBudget, size.cx, size.cy);
        // With step 1 the copy would be the whole image, so it is dropped. Step 0 then marks that
        // there is none, which `Take` and `Thumbnail` check.
        if (m_copy.step == 1) m_copy = {};
    }
}

// Finds the smallest step that meets the pixel budget and the side limits. `pixels` must be at
// least 1, because `PixelsAt` never goes lower and the search would not end.
ProgressImage::Reduced ProgressImage::Plan(int64_t pixels, int32_t largestWidth,
                                           int32_t largestHeight) const {
    const auto fits = [&](int32_t step) {
        return m_size.cx / step * m_planes <= kLargestRowBytes &&
               m_size.cx / step <= largestWidth && m_size.cy / step <= largestHeight;
    };
    Reduced plan;
    plan.step = 1;
    while (PixelsAt(m_size, plan.step) > pixels || !fits(plan.step)) ++plan.step;
    // Goes back one step if that lands nearer to the budget, so the plan may exceed it. For 1000 x
    // 1000 and 25000 pixels, step 7 gives 20164 and step 6 gives 27556; 2556 too many beats 4836
    // too few.
    if (plan.step > 1 && fits(plan.step - 1) &&
        PixelsAt(m_size, plan.step - 1) - pixels < pixels - PixelsAt(m_size, plan.step)) {
        --plan.step;
    }
    plan.size = {std::max(1, m_size.cx / plan.step), std::max(1, m_size.cy / plan.step)};
    plan.samples.resize(size_t{1} * plan.size.cx * plan.size.cy * m_planes);
    return plan;
}

template <class Sample>
void ProgressImage::Take(Reduced& picture, int32_t firstRow, const Rows<const Sample>& rows) const {
    if (picture.step == 0) return;
    const int32_t step = picture.step;
    // The table changes only the displayed version; the larger copy keeps the plain levels.
    const bool usesTable = &picture == &m_shown && !m_displayTable.empty();
    // Rounds up to the first reduced row whose source row lies in this block. With step 6, a block
    // of rows 20 to 35 supplies rows 24 and 30, so a reduced row is taken from the one block that
    // holds its source row.
    for (int32_t y = (firstRow + step - 1) / step; y * step < firstRow + rows.count; ++y) {
        // The size was rounded down: 1000 rows at step 6 give 166 reduced rows, and source row 996
        // has no place any more.
        if (y >= picture.size.cy) break;
        uint8_t* to = picture.samples.data() + size_t{1} * y * picture.size.cx * m_planes;
        for (int32_t x = 0; x < picture.size.cx; ++x) {
            for (int32_t plane = 0; plane < m_planes; ++plane) {
                const Sample sample = rows.At(x * step, y * step - firstRow, plane);
                // Samples of 16 bits keep their high byte, so 65535 becomes 255.
                const uint8_t level = sizeof(Sample) == 2 ? sample >> 8 : sample;
                *to++ = usesTable ? m_displayTable[level] : level;
            }
        }
    }
}

void ProgressImage::AddRows(int32_t firstRow, const RowBlock& rows) {
    for (Reduced* picture : {&m_shown, &m_copy}) {
        if (rows.SampleBytes() == 2) {
            Take(*picture, firstRow, rows.As<uint16_t>());
        } else {
            Take(*picture, firstRow, rows.As<uint8_t>());
        }
    }
    // Nobody sees more of them, and each takes as long as some rows.
    constexpr std::chrono::milliseconds kBetweenShown{40};
    const auto now = std::chrono::steady_clock::now();
    const bool isWhole = firstRow + rows.Count() >= m_size.cy;
    // The samples are already stored, so skipping only delays the display. The block that reaches
    // the last row is shown regardless of the time, so the finished picture isn't missed.
    if (!isWhole && now < m_nextShown) return;
    m_nextShown = now + kBetweenShown;
    Show();
}

ProgressImage::Picture ProgressImage::Orient(const Reduced& picture) const {
    Picture result;
    if (picture.samples.empty()) return result;
    result.size = picture.size;
    result.planes = m_planes;
    result.samples.resize(picture.samples.size());
    // Must come before the transformation, which lays out the result rows by the turned size. The
    // number of samples stays the same.
    if (m_orientation.swapAxes) std::swap(result.size.cx, result.size.cy);
    if (m_planes == 0) return result;  // of an image that isn't shown
    TransformImageRows(
        InterleavedRows(picture.samples.data(), picture.size.cx, picture.size.cy, m_planes),
        InterleavedRows(result.samples.data(), result.size.cx, result.size.cy, m_planes),
        m_orientation);
    return result;
}

ProgressImage::Picture ProgressImage::Thumbnail() const {
    return Orient(m_copy.step != 0 ? m_copy : m_shown);
}

ProgressImage::Picture ProgressImage::Shown() const { return Orient(m_shown); }

void ProgressImage::Show() const {
    // Leaves early to save the turning and the conversion when nobody would see them.
    if (!HasProgressSink()) return;
    const Picture picture = Shown();
    std::vector<uint32_t> pixels(size_t{1} * picture.size.cx * picture.size.cy);
    const uint8_t* sample = picture.samples.data();
    for (uint32_t& pixel : pixels) {
        // Without three planes, the first one serves as red, green and blue and gives grey.
        const uint32_t red = sample[0];
        const uint32_t green = sample[picture.planes == 3 ? 1 : 0];
        const uint32_t blue = sample[picture.planes == 3 ? 2 : 0];
        pixel = red << 16 | green << 8 | blue;
        sample += picture.planes;
    }
    // `pixels` ends with this function, so a sink that needs the picture later must copy it.
    ShowProgressImage(pixels.data(), picture.size.cx, picture.size.cy);
}

}  // namespace qm
