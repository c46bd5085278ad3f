// The folders that the program watches, and what it does with images that arrive there, as a
// document. The hot folders themselves belong to batch output.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/settings/pref_document.h"

namespace qm {

struct HotFolderSettings {
    std::string name;
    uint8_t isActive = 0;
    std::string inputFolder;
    std::string outputFolder;
    std::string archiveFolder;
    std::string errorFolder;
    int32_t settingId = 0;
    int32_t optionId = 0;
    uint8_t applyImageAuto = 0;
    uint8_t cropToScanFrame = 0;
    int32_t imageSizeMode = 0;
    int32_t outputFormat = 0;
    uint16_t jpegVersion = 0;
    uint16_t jpegQuality = 0;
    uint8_t jpegBaseline = 0;
    uint8_t jpegOptimizeCoding = 0;
    uint8_t jpegProgressive = 0;
    uint16_t jpeg2000Version = 0;
    uint8_t jpeg2000Lossless = 0;
    int32_t jpeg2000LcBase = 0;
    uint16_t jpeg2000Quality = 0;
    int32_t jpeg2000Ratio = 0;
    int32_t jpeg2000FileSize = 0;
    uint8_t preferOriginalAsOutputFormat = 0;
    bool operator==(const HotFolderSettings&) const = default;
};

void writeHotFolderDocument(PrefDocument& document, std::span<const HotFolderSettings> folders);
// Empty for another kind of document.
std::vector<HotFolderSettings> readHotFolderDocument(const PrefDocument& document);

}  // namespace qm
