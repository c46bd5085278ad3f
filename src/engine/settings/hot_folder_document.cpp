#include "engine/settings/hot_folder_document.h"

#include "engine/settings/pref_record.h"

namespace qm {
namespace {

constexpr std::string_view kRootName = "TintcourierPreferences";
constexpr std::string_view kCountName = "HotFolder_count";
constexpr std::string_view kEntryName = "HotFolder_Entry";

using Entry = HotFolderSettings;
constexpr PrefKey<Entry> kKeys[] = {
    Key<&Entry::name, Text>("name"),
    Key<&Entry::isActive, Flag>("isActive"),
    Key<&Entry::inputFolder, Text>("input"),
    Key<&Entry::outputFolder, Text>("output"),
    Key<&Entry::archiveFolder, Text>("archive"),
    Key<&Entry::errorFolder, Text>("error"),
    Key<&Entry::settingId, int32_t>("SettingID"),
    Key<&Entry::optionId, int32_t>("OptionID"),
    Key<&Entry::applyImageAuto, Flag>("applyImageAuto"),
    Key<&Entry::cropToScanFrame, Flag>("cropToScanFrame"),
    Key<&Entry::imageSizeMode, int32_t>("imageSizeMode"),
    Key<&Entry::outputFormat, int32_t>("outputFormat"),
    Key<&Entry::jpegVersion, int16_t>("jpegOptions_versionNo"),
    Key<&Entry::jpegQuality, int16_t>("jpegOptions_quality"),
    Key<&Entry::jpegBaseline, Flag>("jpegOptions_baseLine"),
    Key<&Entry::jpegOptimizeCoding, Flag>("jpegOptions_optimizeCoding"),
    Key<&Entry::jpegProgressive, Flag>("jpegOptions_progressive"),
    Key<&Entry::jpeg2000Version, int16_t>("jpeg2000Options_versionNo"),
    Key<&Entry::jpeg2000Lossless, Flag>("jpeg2000Options_lossless"),
    Key<&Entry::jpeg2000LcBase, int32_t>("jpeg2000Options_lcBase"),
    Key<&Entry::jpeg2000Quality, int16_t>("jpeg2000Options_quality"),
    Key<&Entry::jpeg2000Ratio, int32_t>("jpeg2000Options_ratio"),
    Key<&Entry::jpeg2000FileSize, int32_t>("jpeg2000Options_fileSize"),
    Key<&Entry::preferOriginalAsOutputFormat, Flag>("preferOriginalAsOutputFormat"),
};

}  // namespace

void writeHotFolderDocument(PrefDocument& document, std::span<const HotFolderSettings> folders) {
    document.root = PrefNode(kRootName);
    if (folders.empty()) return;
    addPrefChildNumber(document.root, kCountName, folders.size());
    for (const HotFolderSettings& folder : folders) {
        if (addPrefChild(document.root, kEntryName, Repeats::kAllowed) != PrefResult::Done) return;
        WritePrefRecord(kKeys, folder, document.root.Last());
    }
}

std::vector<HotFolderSettings> readHotFolderDocument(const PrefDocument& document) {
    std::vector<HotFolderSettings> folders;
    if (document.root.Name() != kRootName) return folders;
    int32_t count = 0;  // promised by the file; the entries that follow are what counts
    for (const PrefNode& node : document.root.Children()) {
        if (node.Name() == kCountName) {
            count = node.Number<int32_t>().value_or(0);
        } else if (node.Name() == kEntryName && static_cast<int64_t>(folders.size()) < count) {
            ReadPrefRecord(kKeys, node, folders.emplace_back());
        }
    }
    return folders;
}

}  // namespace qm
