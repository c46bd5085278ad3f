#include "engine/lighttable/exif_rows.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "engine/formats/exif_text.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_types.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

struct WantedTag {
    uint16_t group;
    uint16_t tag;
};
// Size, description, camera, model, program, times, document and artist; then how the picture was
// taken.
constexpr WantedTag kBriefTags[] = {{256, 0},
                                    {257, 0},
                                    {270, 0},
                                    {271, 0},
                                    {272, 0},
                                    {305, 0},
                                    {306, 0},
                                    {269, 0},
                                    {315, 0},
                                    {kTagExifIfd, 33434},
                                    {kTagExifIfd, 33437},
                                    {kTagExifIfd, 34850},
                                    {kTagExifIfd, 34855},
                                    {kTagExifIfd, 36864},
                                    {kTagExifIfd, 37377},
                                    {kTagExifIfd, 37378},
                                    {kTagExifIfd, 37379},
                                    {kTagExifIfd, 37384},
                                    {kTagExifIfd, 37385},
                                    {kTagExifIfd, 37386},
                                    {kTagExifIfd, 41495},
                                    {kTagExifIfd, 41728},
                                    {kTagExifIfd, 41729}};

bool IsBrief(const ImageTagRequest& request) {
    return std::ranges::any_of(kBriefTags, [&](const WantedTag& wanted) {
        return wanted.group == request.group && wanted.tag == request.tag;
    });
}

std::string ShortLabel(int labelId, std::string label) {
    constexpr std::pair<int, int> kShort[] = {
        {8006, 8138}, {8015, 8141}, {8017, 8142}, {8020, 8143}, {8021, 8144},
        {8024, 8145}, {8025, 8146}, {8026, 8147}, {8088, 8139}, {8100, 8140}};
    const auto found = std::ranges::find(kShort, labelId, &std::pair<int, int>::first);
    return found == std::end(kShort) ? label : LoadString(found->second);
}

}  // namespace

std::vector<ExifRow> ReadExifRows(const std::string& path, bool brief) {
    const std::unique_ptr<ImageReader> reader = OpenImageForTags(path);
    if (!reader) return {};
    std::vector<ImageTagRequest> requests = ExifTagRequests();
    reader->GetTags(requests);
    const std::vector<ExifTagRow>& known = ExifTagRows();
    std::vector<ExifRow> rows;
    for (size_t i = 0; i < requests.size(); ++i) {
        if (requests[i].value.data.empty() || known[i].labelId == 0) continue;
        if (brief && !IsBrief(requests[i])) continue;
        ExifTagText text = FormatExifTagText(requests[i]);
        if (brief) text.label = ShortLabel(known[i].labelId, std::move(text.label));
        rows.push_back({std::move(text.label), std::move(text.value), known[i].color});
    }
    return rows;
}

}  // namespace qm
