/*
 * Drives a reader through its calls in the order of a real caller: permissions, info, rows,
 * preview, then tags, profile and pages. Results are mostly dropped, as the point is that each
 * call returns, whatever the data holds. Preview and tags are asked for even if the rows failed.
 */
#include "exercise_reader.h"

#include <algorithm>

#include "engine/formats/file_tags.h"
#include "engine/image/packed_bitmap.h"
#include "picture_files.h"

namespace qm::test {

bool ExerciseReader(ImageReader& reader) {
    reader.SetColors(PlainColors());
    reader.AllowCmyk();
    reader.AllowDeepSamples();
    ImageFileInfo info;
    const bool isOpen =
        reader.ReadImageInfo(&info) == kNoImageError && reader.StartRows(100000) == kNoImageError;
    if (isOpen) {
        std::vector<uint8_t> row(info.info.width);
        int32_t delivered = 0;
        ImageError result = kNoImageError;
        // Stops at the first error or after 300 rows, which bounds the time when a damaged header
        // claims a huge height.
        for (int32_t y = 1; y <= std::min(info.info.height, 300) && result == kNoImageError; ++y)
            result = reader.ReadRowChannel(y, 0, info.info.channels - 1, row, delivered);
        // Asks for row 1 after later ones, so the reader has to go back.
        reader.ReadRowChannel(1, info.info.width / 2, 0, row, delivered);  // back again
        reader.EndRows();
    }
    PackedDib target = CreateDib({20, 20});
    reader.DrawPreview(target, PreviewMode::kBest);

    ImageTagRequest requests[6];
    requests[0].group = kTagImageDescription;
    requests[1] = {kTagExifIfd, kTagMakerNote, {}};
    requests[2] = {kTagExifIfd, 33434, {}};
    requests[3] = {kTagGpsIfd, 2, {}};
    requests[4].group = kTagPrintIm;
    requests[5] = {kTagPrintIm, 3, {}};
    reader.GetTags(requests);
    reader.GetIfdBlock(kTagExifIfd);
    reader.GetDescriptionBlocks();
    reader.GetImageResource(kResourceIptc);
    reader.CopyEmbeddedProfile();
    reader.LoadTags();
    reader.CountPages();
    return isOpen;
}

}  // namespace qm::test
