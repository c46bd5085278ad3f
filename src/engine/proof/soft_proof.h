// The soft proof shows on the screen, or on a photo printer, how a picture will look when it is
// printed by a known process with four inks. `SoftProofSettings` holds the person's choices, the
// media wedge (a strip of colours that is printed beside the picture to check the proof), and the
// conversions between picture, process and proof printer. Profiles and wedges are files in a folder
// of the person's.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"
#include "engine/image/rows.h"
#include "engine/settings/resource_file.h"
#include "platform/base/types.h"

namespace qm {

struct GeneralSettings;

// Stored as it stands.
struct SoftProofRecord {
    char mediaWedge[256] = "MKV20-";               // file names
    char referenceProfile[256] = "ISOcoated.icc";  // of the process
    int32_t referenceIntent = kPerceptual;
    int32_t printerIntent = kPerceptual;
    int32_t paperIntent = kAbsoluteColorimetric;  // with the colour of the paper; else relative
    uint8_t isActive = 0;
    uint8_t savesCmykImages = 0;
    char cmykFolder[260] = {};
    uint8_t reserved[2] = {};
};
static_assert(sizeof(SoftProofRecord) == 788);

// Of four inks a pixel, side by side; 0 is none.
struct MediaWedge {
    SIZE size;
    int32_t xResolution = 0;  // pixels per inch
    int32_t yResolution = 0;
    std::vector<uint8_t> samples;

    Rows<const uint8_t> All() const { return InterleavedRows(samples.data(), size.cx, size.cy, 4); }
};

class SoftProofSettings {
 public:
    SoftProofSettings();

    const SoftProofRecord& Choices() const { return m_choices; }
    // Reads what the choices name. `UpdateProofTransforms` makes the conversions.
    void SetChoices(const SoftProofRecord& choices);
    // Choices that name missing files get others; a proof that can't be shown is switched off.
    void LoadSoftProofRecord(const ResourceFile& preferences);
    bool SaveSoftProofRecord(ResourceFile& preferences) const;

    bool IsSoftProofActive() const { return m_choices.isActive != 0; }
    bool HasProofTransforms() const { return m_sourceToReference && m_referenceToSource; }
    bool IsSoftProofReady() const { return m_wedge && HasProofTransforms(); }
    // Switches the proof off when it can't be shown any more; answers whether it did.
    bool DeactivateIfNotReady();

    // The profile of the picture, or of the working space; and that of the proof printer.
    void SetSourceProfile(const ColorProfile& profile) { m_source = profile; }
    void SetPrinterProfilePath(const std::string& path) { m_printer = path; }
    const std::string& PrinterProfilePath() const { return m_printer; }
    bool PrinterProfileExists() const;
    // Makes the conversions when something that they depend on has changed.
    void UpdateProofTransforms();
    // The same for pictures in the working space; a new proof printer doesn't count.
    void FollowWorkingSpace(const GeneralSettings& settings);
    // Another number after every change of the conversions or the wedge.
    int Version() const { return m_version; }
    const IcmTransform* GetProofTransform() const { return m_sourceToReference.get(); }
    const IcmTransform* GetProofBackTransform() const { return m_referenceToSource.get(); }

    bool CanConvertForPrint() const;
    // From the picture to the proof printer: through the process while the proof is on. With `inks`
    // (four planes) the separated picture is kept. All have the same size; picture and print may be
    // the same rows.
    bool ConvertLinesForPrint(const Rows<const uint8_t>& picture, const Rows<uint8_t>& print,
                              const Rows<uint8_t>* inks = nullptr) const;

    // Null when there is none.
    const MediaWedge* Wedge() const { return m_wedge.get(); }
    // RGB rows of the size of the wedge, for the screen or the proof printer.
    bool ConvertMediaWedge(const Rows<uint8_t>& rgb, bool isForDisplay) const;
    // A copy in the folder of the program's data; hidden from a casual look with `isScrambled`.
    bool SaveMediaWedgeTiff(bool isScrambled) const;

    // The folder for the separated pictures; empty when none is chosen.
    std::string CmykSaveFolder() const;
    // The same, made when it is missing; empty when that fails.
    std::string MakeCmykSaveFolder() const;

 private:
    // What the conversions were made of.
    struct Origin {
        ColorProfile source;
        std::string reference;
        FileMark referenceFile;  // another file of the same name is another profile
        std::string printer;
        int32_t intents[3] = {};
        bool operator==(const Origin&) const = default;
    };
    Origin CurrentOrigin() const;
    void BuildProofTransforms(Origin origin);
    void LoadMediaWedge();

    SoftProofRecord m_choices;
    ColorProfile m_source;
    std::string m_printer;
    Origin m_origin;
    int m_version = 0;
    std::shared_ptr<const IcmTransform> m_sourceToReference;
    std::shared_ptr<const IcmTransform> m_referenceToSource;
    std::shared_ptr<const IcmTransform> m_sourceToPrinter;
    std::shared_ptr<const IcmTransform> m_referenceToPrinter;
    std::unique_ptr<MediaWedge> m_wedge;
};

// What people have in the folder for the proof, sorted.
std::vector<std::string> ListMediaWedges();
std::vector<std::string> ListReferenceProfiles();

// Made at the first call; used by the windows' thread alone.
SoftProofSettings& TheSoftProof();

}  // namespace qm
