/*
 * Builds the menu of what can be looked for from the size of an original in inches. Film entries
 * whose pictures fit come first, then the holders that a text resource lists for the scanner, then
 * the entry that copies settings. Entries without a text separate these groups, so the order in
 * which they are pushed is the order of the menu. The overload without parameters takes the size
 * from the visible part of the preview, converted to inches of the original.
 */
#include "engine/session/frame_presets.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <string>

#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/source/current_image.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kAllFrames = 43310, kSlides35mm = 43311, kFilmStrip35mm = 43312, kSlide6x45 = 43313,
              kSlide6x6 = 43314, kSlide6x7 = 43315,
              kCopySettings = 43321;  // texts

std::vector<int> ReadNumbers(const std::string& text) {
    std::vector<int> numbers;
    std::istringstream stream(text);
    // One character is skipped after a number, whatever it is, so "35x23" and "35,23" both give 35
    // and 23. Reading ends at the first thing that isn't a number, and a text that begins with one
    // gives an empty list.
    for (int number; stream >> number; stream.ignore()) numbers.push_back(number);
    return numbers;
}

bool Contains(const std::string& list, int32_t number) {
    return std::ranges::count(ReadNumbers(list), number) > 0;
}

// "WIDTHxHEIGHT"; 0 x 0 for anything else.
FilmFormat ReadSize(const std::string& text) {
    const std::vector<int> sides = ReadNumbers(text);
    return sides.size() == 2 ? FilmFormat{sides[0], sides[1]} : FilmFormat{};
}

std::vector<FramePreset> ListHolders(int32_t family, int32_t model) {
    std::vector<FramePreset> holders;
    // Without a model the file isn't even opened. A file that can't be opened leaves the list
    // empty as well.
    if (model == 0) return holders;
    std::ifstream file(ResourceFolder() + "/devices/film_holders.txt");
    for (std::string line; std::getline(file, line);) {
        if (line.empty() || line[0] == '#') continue;
        std::istringstream columns(line);
        std::string families, models, frame, kind, window, lefts, tops;
        int text = 0;
        columns >> families >> models >> text >> frame >> kind >> window >> lefts >> tops;
        // A line with missing columns gives empty lists here and matches no scanner.
        if (!Contains(families, family) || !Contains(models, model)) continue;
        FramePreset holder{text, ReadSize(frame), kind == "s", kind == "f"};
        const FilmFormat size = ReadSize(window);
        // Crosses the two lists row by row: lefts "10,50" and tops "5,40" give windows at (10,5),
        // (50,5), (10,40) and (50,40), all of one size.
        for (const int y : ReadNumbers(tops))
            for (const int x : ReadNumbers(lefts))
                holder.windows.push_back(
                    {double(x), double(y), double(size.width), double(size.height)});
        holders.push_back(holder);
    }
    return holders;
}

}  // namespace

FramePreset AnyPictures() { return {kAllFrames}; }

std::vector<FramePreset> ListFramePresets(double width, double height, int32_t deviceFamily,
                                          int32_t deviceModel) {
    // Sorted, so that an original lying on its side gets the same entries.
    const double longer = std::max(width, height);
    const double shorter = std::min(width, height);
    std::vector<FramePreset> presets;
    if (shorter > 2) {
        presets.push_back(AnyPictures());
        presets.push_back({kSlides35mm, {50, 50}, true});
    } else if (longer > 1.4 && shorter > 0.9) {
        // Here a 50 mm mount doesn't fit, but the picture in it does: 36 x 24 mm are about 1.42 x
        // 0.94 inches, just above both limits.
        presets.push_back({kSlides35mm, kSlideWindow});
    }
    // Two pictures of a strip.
    if (longer > 2.9) presets.push_back({kFilmStrip35mm, {35, 24}, false, true});
    if (longer > 2.2) presets.push_back({kSlide6x45, {56, 42}});
    if (shorter > 2.3) presets.push_back({kSlide6x6, {56, 56}});
    if (longer > 2.8) presets.push_back({kSlide6x7, {56, 69}});

    const std::vector<FramePreset> holders = ListHolders(deviceFamily, deviceModel);
    // Only with holders, or two separators would follow each other.
    if (!holders.empty()) presets.emplace_back();
    presets.insert(presets.end(), holders.begin(), holders.end());
    presets.emplace_back();
    presets.push_back({kCopySettings, {}, true, true});
    return presets;
}

double GetOriginalScale() {
    const double source = gCurrentImage.info.sourceResolution;
    // A scan made at 2400 and now set to 300 gives 0.125: 12 inches of the image were 1.5 on the
    // film. When either resolution is unknown, sizes stay as they are.
    const int32_t resolution = GetSourceXResolution();
    return source > 0 && resolution > 0 ? resolution / source : 1;
}

std::vector<FramePreset> ListFramePresets() {
    const DoubleRect area = gFrameSource.preview.VisiblePart();
    const double scale = GetOriginalScale();
    // A zoomed preview may show any part of a holder.
    const StoredScanRecord scan = IsPreviewZoomed() ? StoredScanRecord() : gCurrentImage.storedScan;
    return ListFramePresets(area.width * scale, area.height * scale, scan.deviceFamily,
                            scan.deviceModel);
}

}  // namespace qm
