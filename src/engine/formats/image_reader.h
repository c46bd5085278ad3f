// `ImageReader` is the one way to a picture file: its description, its rows, its previews, its tags
// and its colour profile. `OpenImageFile` chooses the reader. The image source, the light table and
// the page layout work only with this class; a reader is used by one thread at a time.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/formats/byte_source.h"
#include "engine/formats/image_resources.h"
#include "engine/formats/row_bands.h"
#include "engine/formats/tiff_directory.h"
#include "engine/image/image_error.h"
#include "engine/image/image_info.h"
#include "engine/image/rows.h"

namespace qm {

class IcmTransform;
class PackedDib;
struct RawFileIdentity;
struct ReaderColors;

struct TagValue {
    uint16_t type = 0;          // a TiffType
    std::vector<uint8_t> data;  // little-endian
};

// One question to `ImageReader::GetTags`; `value.data` stays empty when there is no answer.
struct ImageTagRequest {
    // kTagExifIfd, kTagGpsIfd or kTagPrintIm; any other value is itself a tag of the main
    // directory.
    uint16_t group = 0;
    uint16_t tag = 0;  // inside the group; 0 for a tag of the main directory
    TagValue value;
};
constexpr uint16_t kPrintImVersion = 65535;  // as tag of the group kTagPrintIm

struct DescriptionBlocks {
    std::vector<uint8_t> description;
    std::vector<uint8_t> iptc;
    std::vector<uint8_t> resources;  // all image resources as they stand in the file
    bool Any() const { return !description.empty() || !iptc.empty() || !resources.empty(); }
};

// 16-bit tone curve of one channel for pictures with more than 8 bits.
struct ChannelCurve {
    int bits = 0;  // 0: no curve
    std::vector<uint16_t> values;
};

// Which pictures `DrawPreview` may use.
enum class PreviewMode { kBest = 0, kEmbeddedOnly = 1, kForCache = 2 };

class ImageReader {
 public:
    virtual ~ImageReader();
    ImageReader(const ImageReader&) = delete;
    ImageReader& operator=(const ImageReader&) = delete;

    bool IsOpen() const { return m_source != nullptr; }
    const std::string& Path() const { return m_path; }
    // What it has said about the picture isn't sure then, although it may look complete.
    virtual bool HasReadError() const { return m_source && m_source->HasFailed(); }

    // Choices, made before ReadImageInfo.
    void AllowCmyk() { m_allowCmyk = true; }
    // Also takes 16-bit TIFF and PSD pictures, which are refused otherwise (kReadBadDepth).
    void AllowDeepSamples() { m_allowDeepSamples = true; }
    // Three-channel pictures deliver the grey value of the pixel for any channel.
    void SetGreyFromRgb() { m_greyFromRgb = true; }
    // 8 or 16: size of the delivered samples of deep pictures.
    void SetOutputBits(int bits) { m_outputBits = bits; }
    void SetDisplayGamma(double gamma) { m_displayGamma = gamma; }
    void SetImageGamma(double gamma) { m_imageGamma = gamma; }
    // Colour settings to read with; those of the session when none are given.
    void SetColors(std::shared_ptr<const ReaderColors> colors) { m_colors = std::move(colors); }
    // Resolution of the scan that an infrared companion file belongs to; 0 when unknown.
    void SetCompanionResolution(int32_t resolution) { m_companionResolution = resolution; }

    // Fills in what the reader found out about the picture; null when nobody wants to know.
    virtual ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole);
    virtual bool IsCameraRaw() const { return false; }
    // Null for all other files.
    virtual const RawFileIdentity* GetCameraRawInfo() const { return nullptr; }
    virtual bool HasDeepSamples() const { return false; }
    // Pictures of equal rank, such as the pages of a scanned document. Only the first can be read.
    // 0 when the file can't.
    virtual int CountPages() const { return 1; }
    virtual const StoredScanRecord& GetStoredScan() const;

    // A reader opened for the reduced version of a picture uses it where the file has one.
    virtual bool IsReducedImage() const { return m_reducedInUse; }
    void UseFullImage() { m_reducedInUse = false; }

    // Rows. StartRows needs a successful ReadImageInfo. `bufferBytes` is a hint: how much to read
    // at once, 0 for one row. Ascending rows are fastest; any order works.
    ImageError StartRows(int64_t bufferBytes);
    // Samples of one channel of a row, which counts from 1. `samples` has room for the wanted
    // number; `delivered` is smaller at the right edge. Each sample takes SampleBytes(). Grey
    // pictures answer for any channel. Rows that the file lacks are black and answer kReadBadData.
    ImageError ReadRowChannel(int32_t row, int32_t firstColumn, int channel,
                              std::span<uint8_t> samples, int32_t& delivered);
    void EndRows();
    int SampleBytes() const { return HasDeepSamples() && m_outputBits == 16 ? 2 : 1; }

    // Tables through which the delivered samples go: 256 bytes, for deep pictures 65,536. An empty
    // table removes the old one.
    void SetChannelTable(std::vector<uint8_t> table, int channel);
    void SetChannelCurve(ChannelCurve curve, int channel);
    const ChannelCurve& GetChannelCurve(int channel) const;

    // Previews, scaled to fill the whole target. False when there is none. Embedded thumbnails that
    // are smaller than the target don't count.
    virtual bool DrawPreview(PackedDib& target, PreviewMode mode);
    virtual bool DrawEmbeddedThumbnail(PackedDib&) { return false; }
    virtual bool DrawResourceThumbnail(PackedDib& target);

    // Tags and blocks.
    // A tag of the main directory, or with `ifd` kTagExifIfd or kTagGpsIfd one of those.
    virtual std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0);
    virtual void GetTags(std::span<ImageTagRequest> requests);
    // All tags of the directory that `pointerTag` of the main directory points to.
    virtual std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag);
    // Image resource `id`; 0 for the whole block.
    virtual std::optional<ImageResource> GetImageResource(int id);
    virtual DescriptionBlocks GetDescriptionBlocks();
    // Rewrites the orientation in the file as "upright". False when the file has no such tag or
    // can't be written.
    virtual bool ResetOrientationTag();
    // The tags of the file as a directory, for writers. Filled by the first call.
    const TiffDirectory& LoadTags();
    // 16-bit values, one curve for each channel or one for all; empty when there is none.
    const std::vector<uint16_t>& GetTransferFunction() const { return m_transferFunction; }

    // Colour profile. Pictures without one may get one from their Exif colour space.
    std::vector<uint8_t> CopyEmbeddedProfile();
    std::string GetEmbeddedProfileName();
    void LoadDefaultProfile();
    // From the profile of the picture to the working profile; null unless the colour settings ask
    // for that.
    std::shared_ptr<const IcmTransform> BuildProfileTransform();

 protected:
    ImageReader(std::shared_ptr<const ByteSource> source, std::string path, bool wantReduced);

    virtual bool WantsDefaultProfile() const { return false; }

    // From the rows, which have been started.
    virtual bool DrawImagePreview(PackedDib& target);
    // The rows of the picture that ReadImageInfo has found. Null with a `result` when there are
    // none.
    virtual std::unique_ptr<RowDecoder> OpenRows(ImageError& result);

    std::shared_ptr<const ByteSource> m_source;
    std::string m_path;  // empty for pictures in memory
    bool m_wantReduced = false;
    bool m_reducedInUse = false;
    bool m_allowCmyk = false;
    bool m_allowDeepSamples = false;
    double m_imageGamma = 0;
    bool m_isFinished = false;  // by this program, which has noted it
    int32_t m_companionResolution = 0;
    std::vector<uint16_t> m_transferFunction;
    std::vector<uint8_t> m_embeddedProfile;

 private:
    const ReaderColors& Colors();
    bool MatchesRows();
    void BuildBitDepthCurves(int channels);
    template <class Sample>
    std::function<void(const Rows<Sample>&)> MakeFinish(const RowFormat& format);
    template <class Sample>
    void ApplyInputColorMatching(const Rows<Sample>& rows);
    template <class Sample>
    ImageError DeliverRow(RowBands<Sample>& bands, int32_t row, int32_t firstColumn, int channel,
                          std::span<uint8_t> samples, int32_t& delivered) const;

    bool m_greyFromRgb = false;
    int m_outputBits = 8;
    double m_displayGamma = 0;
    std::array<std::vector<uint8_t>, 4> m_channelTables;
    std::array<ChannelCurve, 4> m_channelCurves;
    std::shared_ptr<const ReaderColors> m_colors;
    std::shared_ptr<const IcmTransform> m_profileTransform;
    bool m_isGreyMade = false;  // of the rows that are being read
    // One of them between StartRows and EndRows.
    std::unique_ptr<RowBands<uint8_t>> m_rows8;
    std::unique_ptr<RowBands<uint16_t>> m_rows16;
    std::optional<TiffDirectory> m_tags;
};

// The reader for a file: camera raw by its contents, everything else by its extension. Null when
// the file doesn't exist or is of no known kind; test IsOpen next. `jpegTargetSize` lets JPEG
// pictures be decoded at the smallest scale that still covers so many pixels; 0 is full size.
std::unique_ptr<ImageReader> OpenImageFile(const std::string& path, int jpegTargetSize = 0,
                                           bool reduced = false);
// To ask a file for its tags and texts; null when it can't be read.
std::unique_ptr<ImageReader> OpenImageForTags(const std::string& path);

}  // namespace qm
