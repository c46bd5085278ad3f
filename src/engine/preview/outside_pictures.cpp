#include "engine/preview/outside_pictures.h"

#include <deque>
#include <string>

#include "engine/image/image_error.h"
#include "engine/preview/developed_picture.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

constexpr size_t kMostPictures = 8;
struct KnownPicture {
    std::string path;
    std::shared_ptr<const PreviewPicture> picture;
};
std::deque<KnownPicture> gPictures;

}  // namespace

std::shared_ptr<const PreviewPicture> FindOutsidePicture(const DoubleRect& area, SIZE size) {
    for (const KnownPicture& known : gPictures) {
        const PreviewPicture& picture = *known.picture;
        if (known.path == gCurrentImage.path && picture.area == area &&
            picture.Width() == size.cx && picture.Height() == size.cy) {
            return known.picture;
        }
    }
    const auto picture = std::make_shared<PreviewPicture>();
    if (ReadDevelopedPicture(area, size, *picture) != kNoImageError) return nullptr;
    if (gGeneralSettings.specialPrescanMonochrome) {
        FilterPreviewPicture(*picture, gGeneralSettings.specialColourFilter);
    }
    if (gPictures.size() == kMostPictures) gPictures.pop_front();
    gPictures.push_back({gCurrentImage.path, picture});
    return picture;
}

void ForgetOutsidePictures() { gPictures.clear(); }

}  // namespace qm
