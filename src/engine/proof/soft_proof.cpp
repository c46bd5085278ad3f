#include "engine/proof/soft_proof.h"

#include <algorithm>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/math/numeric_helpers.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/simple_tiff.h"
#include "engine/formats/tiff_reader.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr FourCharCode kRecordType = MakeFourCharCode("PPPr");
constexpr int32_t kRecordId = 128;
constexpr int32_t kInks = 4;

// Copies of wedges that are hidden from a casual look have this in their name.
constexpr std::string_view kScrambledMark = "_QM";

void ScrambleRow(std::span<uint8_t> row, int32_t number) { ScrambleBytes(row, number + 1); }

std::string GetProofFolder() { return CreateProoftorchFolder().value_or(""); }

std::vector<std::string> ListProofFiles(std::string_view start,
                                        std::initializer_list<std::string_view> extensions) {
    std::vector<std::string> names;
    for (const FolderEntry& entry : ListFolder(GetProofFolder())) {
        const bool isWanted =
            !entry.status.isFolder &&
            EqualsIgnoringCase(std::string_view(entry.name).substr(0, start.size()), start) &&
            std::ranges::any_of(extensions, [&](std::string_view extension) {
                return HasFileExtension(entry.name, extension);
            });
        if (isWanted) names.push_back(entry.name);
    }
    return names;
}

// A name that isn't in the list gives way to its first one.
void KeepListedName(std::span<char> field, const std::vector<std::string>& names) {
    if (names.empty()) {
        StoreText(field, "");
    } else if (std::ranges::find(names, LoadText(field)) == names.end()) {
        StoreText(field, names.front());
    }
}

SoftProofRecord MakeDefaults() {
    SoftProofRecord record;
    if (const auto desktop = GetDesktopFolder()) {
        StoreText(record.cmykFolder, *desktop);
        record.savesCmykImages = 1;
    } else {
        StoreText(record.cmykFolder, GetPicturesFolder().value_or(""));
    }
    return record;
}

// Records of other systems have their own separators.
void RepairRecord(SoftProofRecord& record) {
    const SoftProofRecord defaults = MakeDefaults();
    if (record.mediaWedge[0] == 0) StoreText(record.mediaWedge, defaults.mediaWedge);
    if (record.referenceProfile[0] == 0)
        StoreText(record.referenceProfile, defaults.referenceProfile);
    std::string folder = LoadText(record.cmykFolder);
    std::ranges::replace(folder, '\\', '/');
    StoreText(record.cmykFolder, folder.starts_with('/') ? folder : LoadText(defaults.cmykFolder));
    for (int32_t* intent : {&record.referenceIntent, &record.printerIntent})
        *intent = std::clamp<int32_t>(*intent, kPerceptual, kAbsoluteColorimetric);
    if (record.paperIntent != kAbsoluteColorimetric) record.paperIntent = kRelativeColorimetric;
}

std::unique_ptr<MediaWedge> ReadWedge(const std::string& path, bool isScrambled) {
    TiffReader reader(path, false);
    reader.AllowCmyk();
    ImageFileInfo file;
    if (!reader.IsOpen() || reader.ReadImageInfo(&file) != kNoImageError) return nullptr;
    const ImageInfo& info = file.info;
    if (info.channels != kInks || info.bitsPerSample != 8 || info.xResolution == 0 ||
        info.yResolution == 0 || reader.StartRows(0) != kNoImageError)
        return nullptr;
    auto wedge = std::make_unique<MediaWedge>();
    wedge->size = {info.width, info.height};
    wedge->xResolution = static_cast<int32_t>(info.xResolution);
    wedge->yResolution = static_cast<int32_t>(info.yResolution);
    const auto width = static_cast<size_t>(info.width);
    std::vector<uint8_t> samples(width);
    for (int32_t y = 0; y < info.height; ++y) {
        // Grows with what the file really has.
        wedge->samples.resize(wedge->samples.size() + width * kInks);
        const std::span<uint8_t> row(wedge->samples.end() - width * kInks, wedge->samples.end());
        for (size_t ink = 0; ink < kInks; ++ink) {
            int32_t delivered = 0;
            if (reader.ReadRowChannel(y + 1, 0, static_cast<int>(ink), samples, delivered) !=
                kNoImageError)
                return nullptr;
            for (size_t x = 0; x < width; ++x) row[x * kInks + ink] = samples[x];
        }
        if (isScrambled) ScrambleRow(row, y);
    }
    return wedge;
}

bool IsCmykProfile(const std::string& path) {
    const auto profile = ColorProfile(path).Open();
    return profile && profile->header.colorSpace == kCmykSpace;
}

}  // namespace

std::vector<std::string> ListMediaWedges() { return ListProofFiles("MK", {"tif", "icm"}); }
std::vector<std::string> ListReferenceProfiles() { return ListProofFiles("ISO", {"icc", "icm"}); }

SoftProofSettings& TheSoftProof() {
    static SoftProofSettings settings;
    return settings;
}

SoftProofSettings::SoftProofSettings() : m_choices(MakeDefaults()) {
    KeepListedName(m_choices.referenceProfile, ListReferenceProfiles());
    KeepListedName(m_choices.mediaWedge, ListMediaWedges());
    LoadMediaWedge();
}

void SoftProofSettings::SetChoices(const SoftProofRecord& choices) {
    const bool isOtherWedge = LoadText(choices.mediaWedge) != LoadText(m_choices.mediaWedge);
    m_choices = choices;
    if (isOtherWedge) LoadMediaWedge();
}

void SoftProofSettings::LoadSoftProofRecord(const ResourceFile& preferences) {
    SoftProofRecord record = MakeDefaults();
    if (ReadResourceRecord(preferences, kRecordType, kRecordId, record)) {
        RepairRecord(record);
        KeepListedName(record.mediaWedge, ListMediaWedges());
        KeepListedName(record.referenceProfile, ListReferenceProfiles());
    }
    SetChoices(record);
    DeactivateIfNotReady();
}

bool SoftProofSettings::SaveSoftProofRecord(ResourceFile& preferences) const {
    return AddResource(preferences, kRecordType, kRecordId, RecordBytes(m_choices), "");
}

bool SoftProofSettings::DeactivateIfNotReady() {
    if (!IsSoftProofActive() || IsSoftProofReady()) return false;
    m_choices.isActive = 0;
    return true;
}

bool SoftProofSettings::PrinterProfileExists() const {
    const auto status = GetFileStatus(m_printer);
    return status && status->isRegularFile;
}

SoftProofSettings::Origin SoftProofSettings::CurrentOrigin() const {
    const std::string name = LoadText(m_choices.referenceProfile);
    const std::string path = IsPlainFileName(name) ? GetProofFolder() + name : std::string();
    return {m_source,
            path,
            GetFileMark(path),
            m_printer,
            {m_choices.referenceIntent, m_choices.printerIntent, m_choices.paperIntent}};
}

void SoftProofSettings::UpdateProofTransforms() { BuildProofTransforms(CurrentOrigin()); }

void SoftProofSettings::FollowWorkingSpace(const GeneralSettings& settings) {
    SetSourceProfile(ColorProfile(LoadText(settings.cmsProfileInternal)));
    Origin origin = CurrentOrigin();
    origin.printer = m_origin.printer;
    BuildProofTransforms(std::move(origin));
}

void SoftProofSettings::BuildProofTransforms(Origin origin) {
    if (origin == m_origin) return;
    m_origin = std::move(origin);
    ++m_version;
    m_sourceToReference = m_referenceToSource = nullptr;
    m_sourceToPrinter = m_referenceToPrinter = nullptr;
    const ColorProfile printer(m_origin.printer);
    const bool hasReference = IsCmykProfile(m_origin.reference);
    const ColorProfile reference(m_origin.reference);
    if (m_source.IsValid() && hasReference) {
        m_sourceToReference = CreateIcmTransform(m_source, reference, m_origin.intents[0]);
        m_referenceToSource = CreateIcmTransform(reference, m_source, kRelativeColorimetric);
    }
    // Perhaps a sound file of that name comes later.
    if (!HasProofTransforms()) m_origin.reference.clear();
    if (!printer.IsValid()) return;
    if (m_source.IsValid())
        m_sourceToPrinter = CreateIcmTransform(m_source, printer, m_origin.intents[1]);
    if (hasReference)
        m_referenceToPrinter = CreateIcmTransform(reference, printer, m_origin.intents[2]);
}

bool SoftProofSettings::CanConvertForPrint() const {
    return IsSoftProofActive() ? m_sourceToReference && m_referenceToPrinter
                               : m_sourceToPrinter != nullptr;
}

bool SoftProofSettings::ConvertLinesForPrint(const Rows<const uint8_t>& picture,
                                             const Rows<uint8_t>& print,
                                             const Rows<uint8_t>* inks) const {
    if (!CanConvertForPrint()) return false;
    if (!IsSoftProofActive())
        return m_sourceToPrinter->TranslateIcmBits<uint8_t, uint8_t>(picture, print);
    std::vector<uint8_t> samples(size_t{kInks} * static_cast<size_t>(picture.width));
    const Rows<uint8_t> ownRow = InterleavedRows(samples.data(), picture.width, 1, kInks);
    for (int32_t y = 0; y < std::min(picture.count, print.count); ++y) {
        const Rows<uint8_t> row = inks ? inks->Part(y, 1) : ownRow;
        if (!m_sourceToReference->TranslateIcmBits<uint8_t, uint8_t>(picture.Part(y, 1), row) ||
            !m_referenceToPrinter->TranslateIcmBits<uint8_t, uint8_t>(row, print.Part(y, 1)))
            return false;
    }
    return true;
}

void SoftProofSettings::LoadMediaWedge() {
    ++m_version;
    const std::string name = LoadText(m_choices.mediaWedge);
    m_wedge = IsPlainFileName(name)
                  ? ReadWedge(GetProofFolder() + name, name.find(kScrambledMark) != name.npos)
                  : nullptr;
}

bool SoftProofSettings::ConvertMediaWedge(const Rows<uint8_t>& rgb, bool isForDisplay) const {
    const auto& transform = isForDisplay ? m_referenceToSource : m_referenceToPrinter;
    return transform && m_wedge &&
           transform->TranslateIcmBits<uint8_t, uint8_t>(m_wedge->All(), rgb);
}

bool SoftProofSettings::SaveMediaWedgeTiff(bool isScrambled) const {
    const auto folder = GetProductDataFolder();
    if (!folder || !m_wedge) return false;
    const PathPieces name = SplitPath(LoadText(m_choices.mediaWedge));
    std::vector<uint8_t> samples = m_wedge->samples;
    const size_t rowBytes = size_t{kInks} * static_cast<size_t>(m_wedge->size.cx);
    for (int32_t y = 0; isScrambled && y < m_wedge->size.cy; ++y)
        ScrambleRow(std::span(samples).subspan(rowBytes * static_cast<size_t>(y), rowBytes), y);
    const std::string mark = isScrambled ? std::string(kScrambledMark) : "_copy";
    return WriteSimpleTiffFile(
        *folder + name.name + mark + name.extension,
        InterleavedRows<const uint8_t>(samples.data(), m_wedge->size.cx, m_wedge->size.cy, kInks),
        m_wedge->xResolution, m_wedge->yResolution, {});
}

std::string SoftProofSettings::CmykSaveFolder() const {
    std::string folder = LoadText(m_choices.cmykFolder);
    if (folder.empty()) return {};
    if (!folder.ends_with('/')) folder += '/';
    return folder + "Prooftorch CMYK/";
}

std::string SoftProofSettings::MakeCmykSaveFolder() const {
    const std::string folder = CmykSaveFolder();
    return !folder.empty() && CreateFolderPath(folder) ? folder : std::string();
}

}  // namespace qm
