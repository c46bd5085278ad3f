#include "engine/settings/current_image_document.h"

#include "engine/settings/pref_record.h"

namespace qm {
namespace {

constexpr int32_t kVersion = 1;
constexpr std::string_view kRootName = "CurrentImage";
constexpr std::string_view kDataName = "CurrentImage_Data";
constexpr std::string_view kVersionName = "CurrentImage_VersionId";
constexpr std::string_view kPathName = "CurrentImage_imagePath";
constexpr std::string_view kTakenName = "CurrentImage_imageTaken";
constexpr std::string_view kColorName = "CurrentImage_inputColormatch";

constexpr PrefKey<CurrentImageRecord> kColorKeys[] = {
    Key<&CurrentImageRecord::inputProfileKind, int32_t>("CurrentImage_inputProfile_kind"),
    Key<&CurrentImageRecord::inputProfilePath, Text>("CurrentImage_inputProfile_path"),
    Key<&CurrentImageRecord::internalProfilePath, Text>("CurrentImage_internalProfile_path"),
};

}  // namespace

void writeCurrentImageDocument(PrefDocument& document, const CurrentImageRecord& record) {
    document.root = PrefNode(kRootName);
    addPrefChild(document.root, kDataName);
    PrefNode& data = document.root.Last();
    addPrefChildNumber(data, kVersionName, kVersion);
    if (!record.imagePath.empty()) addPrefChildString(data, kPathName, record.imagePath);
    if (!record.imageTaken.empty()) addPrefChildString(data, kTakenName, record.imageTaken);
    addPrefChild(data, kColorName);
    PrefNode& color = data.Last();
    const std::span<const PrefKey<CurrentImageRecord>> keys = kColorKeys;
    if (record.inputProfileKind != 0) WritePrefRecord(keys.subspan(0, 1), record, color);
    if (!record.inputProfilePath.empty()) WritePrefRecord(keys.subspan(1, 1), record, color);
    if (!record.internalProfilePath.empty()) WritePrefRecord(keys.subspan(2, 1), record, color);
}

bool readCurrentImageDocument(const PrefDocument& document, CurrentImageRecord& record) {
    const auto& children = document.root.Children();
    if (document.root.Name() != kRootName || children.empty()) return false;
    const PrefNode& data = children.front();
    if (data.Name() != kDataName) return false;
    CurrentImageRecord found;
    int32_t version = 0;
    for (const PrefNode& node : data.Children()) {
        if (node.Name() == kVersionName) version = node.Number<int32_t>().value_or(0);
        if (node.Name() == kPathName) found.imagePath = node.Text();
        if (node.Name() == kTakenName) found.imageTaken = node.Text();
        if (node.Name() == kColorName) ReadPrefRecord(kColorKeys, node, found);
    }
    if (version != kVersion) return false;
    record = found;
    return true;
}

}  // namespace qm
