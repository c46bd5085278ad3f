#include "windows/batch/hot_folder_handover.h"

#include <algorithm>

#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

// The first one stands for "none".
void FillSets(const std::vector<StoredSetInfo>& sets,
              std::array<HotFolderSet, kHotFolderPlaces>& places) {
    const size_t count = std::min(sets.size(), places.size() - 1);
    for (size_t i = 0; i < count; ++i) {
        HotFolderSet& place = places[i + 1];
        place.id = sets[i].id;
        StoreText(place.name, sets[i].name);
        // The word by which these libraries know negatives.
        StoreText(place.description, sets[i].isNegative ? "Colvane" : sets[i].description);
    }
}

}  // namespace

HotFolderEntry MakeHotFolderEntry(const HotFolderSettings& folder) {
    HotFolderEntry entry;
    StoreText(entry.name, folder.name);
    entry.isActive = folder.isActive;
    StoreText(entry.inputFolder, folder.inputFolder);
    StoreText(entry.outputFolder, folder.outputFolder);
    StoreText(entry.archiveFolder, folder.archiveFolder);
    StoreText(entry.errorFolder, folder.errorFolder);
    entry.settingId = folder.settingId;
    entry.adjusts = folder.applyImageAuto;
    entry.crops = folder.cropToScanFrame;
    entry.sizeMode = static_cast<int16_t>(folder.imageSizeMode);
    entry.outputFormat = static_cast<int16_t>(folder.outputFormat);
    entry.jpeg = {folder.jpegVersion, folder.jpegQuality, folder.jpegBaseline,
                  folder.jpegOptimizeCoding, folder.jpegProgressive};
    entry.jpeg2000 = {folder.jpeg2000Version, folder.jpeg2000Lossless, folder.jpeg2000LcBase,
                      folder.jpeg2000Quality, folder.jpeg2000Ratio,    folder.jpeg2000FileSize};
    entry.keepsFormat = folder.preferOriginalAsOutputFormat;
    entry.optionId = folder.optionId;
    return entry;
}

HotFolderSettings ReadHotFolderEntry(const HotFolderEntry& entry) {
    return {.name = LoadText(entry.name),
            .isActive = entry.isActive,
            .inputFolder = LoadText(entry.inputFolder),
            .outputFolder = LoadText(entry.outputFolder),
            .archiveFolder = LoadText(entry.archiveFolder),
            .errorFolder = LoadText(entry.errorFolder),
            .settingId = entry.settingId,
            .optionId = entry.optionId,
            .applyImageAuto = entry.adjusts,
            .cropToScanFrame = entry.crops,
            .imageSizeMode = entry.sizeMode,
            .outputFormat = entry.outputFormat,
            .jpegVersion = entry.jpeg.version,
            .jpegQuality = entry.jpeg.quality,
            .jpegBaseline = entry.jpeg.isBaseline,
            .jpegOptimizeCoding = entry.jpeg.isOptimized,
            .jpegProgressive = entry.jpeg.isProgressive,
            .jpeg2000Version = entry.jpeg2000.version,
            .jpeg2000Lossless = entry.jpeg2000.isLossless,
            .jpeg2000LcBase = entry.jpeg2000.base,
            .jpeg2000Quality = entry.jpeg2000.quality,
            .jpeg2000Ratio = entry.jpeg2000.ratio,
            .jpeg2000FileSize = entry.jpeg2000.fileSize,
            .preferOriginalAsOutputFormat = entry.keepsFormat};
}

void FillHotFolderHandover(const std::vector<HotFolderSettings>& folders,
                           HotFolderHandover& handover) {
    FillSets(ListFrameSetInfos(), handover.settings);
    FillSets(ListOptionSetInfos(), handover.options);
    const size_t count = std::min(folders.size(), handover.entries.size());
    handover.count = static_cast<int32_t>(count);
    for (size_t i = 0; i < count; ++i) handover.entries[i] = MakeHotFolderEntry(folders[i]);
}

}  // namespace qm
