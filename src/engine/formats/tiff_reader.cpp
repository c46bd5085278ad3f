#include "engine/formats/tiff_reader.h"

#include <algorithm>
#include <set>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"

namespace qm {
namespace {

constexpr int64_t kMaxProfileSize = 10485759;
constexpr uint32_t kDefaultResolution = 72;
constexpr uint32_t kChunky = 1;
constexpr uint32_t kSeparatePlanes = 2;
constexpr uint32_t kHorizontalPredictor = 2;
constexpr uint32_t kUnsignedSamples = 1;
constexpr uint32_t kUnknownSamples = 4;
constexpr uint32_t kHighestBitFirst = 1;
constexpr uint32_t kReducedBit = 1, kMaskBit = 4;  // of NewSubfileType
constexpr uint32_t kFullSubfile = 1, kReducedSubfile = 2;

int32_t Ceiling(int64_t value, int64_t unit) {
    return static_cast<int32_t>((value + unit - 1) / unit);
}

}  // namespace

TiffReader::TiffReader(const std::string& path, bool wantReduced)
    : TiffReader(OpenFileSource(path), path, wantReduced) {}

TiffReader::TiffReader(std::shared_ptr<const ByteSource> source, std::string path, bool wantReduced)
    : ImageReader(std::move(source), std::move(path), wantReduced) {}

// The directory of the full or of the reduced picture, among the first three. Where none says what
// it is, the first one.
std::optional<Ifd> TiffReader::SelectIfd(const TiffFile& file, bool reduced) {
    constexpr int kMaxVisited = 3;
    constexpr size_t kMaxEntries = 200;
    int64_t position = file.FirstIfd();
    for (int i = 0; i < kMaxVisited && position != 0; ++i) {
        std::optional<Ifd> ifd = file.ReadIfd(position);
        if (!ifd) break;
        position = ifd->next;
        if (ifd->entries.empty() || ifd->entries.size() >= kMaxEntries) continue;
        const auto newType = file.ReadNumber(*ifd, kTagNewSubfileType);
        const auto oldType = file.ReadNumber(*ifd, kTagSubfileType);
        const bool isReduced = (newType && (*newType & kReducedBit)) || oldType == kReducedSubfile;
        const bool isFull = newType == 0 || oldType == kFullSubfile || (!newType && !oldType);
        if (reduced ? isReduced : isFull) {
            m_reducedInUse = reduced;
            return ifd;
        }
    }
    return file.ReadIfd(file.FirstIfd());
}

int TiffReader::CountPages() const {
    constexpr uint32_t kThumbnailSide = 160;  // cameras don't always say what it is
    const std::optional<TiffFile> file = TiffFile::Open(m_source);
    if (!file) return 0;
    int pages = 0;
    uint32_t firstSide = 0;
    std::set<int64_t> visited;
    int64_t position = file->FirstIfd();
    while (position != 0 && visited.size() < TiffFile::kMaxChain) {
        if (!visited.insert(position).second) break;  // it points back
        const std::optional<Ifd> ifd = file->ReadIfd(position);
        // Behind the end of the file were the pages of a letter whose copy broke off.
        if (!ifd) return pages > 0 && position >= m_source->Size() ? pages + 1 : pages;
        position = ifd->next;
        // These belong to the page before them.
        const uint32_t type = file->ReadNumber(*ifd, kTagNewSubfileType).value_or(0);
        const uint32_t side = std::max(file->ReadNumber(*ifd, kTagImageWidth).value_or(0),
                                       file->ReadNumber(*ifd, kTagImageLength).value_or(0));
        const bool isPart = (type & (kReducedBit | kMaskBit)) != 0 ||
                            file->ReadNumber(*ifd, kTagSubfileType) == kReducedSubfile ||
                            (side <= kThumbnailSide && side < firstSide);
        if (isPart) continue;
        if (++pages == 1) firstSide = side;
    }
    return std::max(pages, 1);
}

ImageError TiffReader::ReadImageInfo(ImageFileInfo* info, ReadDepth) {
    if (info) *info = {};
    m_layout = {};
    m_infrared.reset();
    m_tiff.reset();
    m_embeddedProfile.clear();
    m_transferFunction.clear();
    m_reducedInUse = false;
    const std::optional<TiffFile> file = TiffFile::Open(m_source);
    if (!file) return kReadBadData;
    if (file->IsBig()) return kReadBigTiff;
    std::optional<Ifd> main = SelectIfd(*file, false);
    if (!main) return kReadBadData;
    m_tiff.emplace(*file, std::move(*main));

    const IfdEntry* profile = m_tiff->MainIfd().Find(kTagIccProfile);
    if (profile && profile->ByteSize() <= kMaxProfileSize) {
        m_embeddedProfile = file->ReadEntryValue(*profile);
        // Cut off behind its pixels, the picture would have other colours.
        if (m_embeddedProfile.empty() && profile->ByteSize() > 0) return kReadBadData;
    }
    // Files of one scanner carry a profile that doesn't describe their pixels.
    if ((HasFileExtension(m_path, "dt") || HasFileExtension(m_path, "_dt")) &&
        GetEmbeddedProfileName().starts_with("ZIvudi"))
        m_embeddedProfile.clear();

    ReadMakerNote();
    const std::optional<Ifd> ifd = SelectIfd(*file, m_wantReduced);
    if (!ifd) return kReadBadData;
    const ImageError result = ReadLayout(*file, *ifd);
    if (result != kNoImageError) {
        m_layout = {};
        return result;
    }
    m_infrared = FindInfrared(*file, *ifd);
    m_storedScan.hasInfrared = m_infrared.has_value();
    if (const IfdEntry* curve = ifd->Find(kTagTransferFunction)) {
        const std::vector<uint32_t> values = file->ReadNumbers(*curve);
        m_transferFunction.assign(values.begin(), values.end());
    }
    if (!info) return kNoImageError;

    const TiffTags tags(*file, *ifd);
    const uint32_t xResolution =
        ReadTiffResolution(tags, kTagXResolution).value_or(kDefaultResolution);
    info->info = {m_layout.width,
                  m_layout.height,
                  xResolution,
                  ReadTiffResolution(tags, kTagYResolution).value_or(xResolution),
                  static_cast<int16_t>(m_layout.channels),
                  static_cast<int16_t>(m_layout.bits)};
    const auto text = [&](uint16_t tag) {
        const auto value = tags.GetTag(tag).value_or(TagValue{});
        return std::string(value.data.begin(), std::find(value.data.begin(), value.data.end(), 0));
    };
    StoreText(info->documentName, text(kTagDocumentName));
    StoreText(info->artist, text(kTagArtist));
    info->gamma = m_imageGamma;
    info->sourceResolution = m_sourceResolution;
    return kNoImageError;
}

// Our own files say here how they were scanned.
void TiffReader::ReadMakerNote() {
    m_imageGamma = m_sourceResolution = 0;
    m_storedScan = {};
    const TiffDirectory note = ReadOwnNote(*m_tiff);
    if (!note.HasTag(kTagMakerNote)) return;
    const auto value = [&](uint16_t id) { return note.GetMakerNoteValue(id); };
    const auto number = [&](uint16_t id) { return static_cast<int32_t>(value(id)); };

    m_imageGamma = GetNotedGamma(note);
    m_isFinished = value(kNoteHdrOutput) == 0;
    const double resolution = value(kNoteSourceResolution);
    if (resolution > 0 && resolution < 50000) m_sourceResolution = resolution;

    m_storedScan.sourceResolution = static_cast<int32_t>(m_sourceResolution);
    m_storedScan.deviceFamily = number(kNoteDeviceFamily);
    m_storedScan.deviceModel = number(kNoteDeviceModel);
    const int32_t flags = number(kNoteDeviceFlags);
    m_storedScan.flags = {(flags & 1) != 0, (flags & 2) != 0, (flags & 4) != 0};
    m_storedScan.geometry = {value(kNoteGeometry1), value(kNoteGeometry2), value(kNoteGeometry3),
                             value(kNoteGeometry4), value(kNoteGeometry5), value(kNoteGeometry6)};
    m_storedScan.stored = value(kNoteStored) != 0;
}

// Our own files have it behind the picture, those of scanning programs as a fourth sample of each
// pixel whose meaning isn't specified. One that isn't whole is of no use.
std::optional<TiffLayout> TiffReader::FindInfrared(const TiffFile& file, const Ifd& ifd) const {
    if (m_reducedInUse) return std::nullopt;
    if (const std::optional<TagValue> place = m_tiff->GetTag(kTagInfraredData)) {
        const int64_t position = ReadField<int64_t>(place->data, 0, file.Order()).value_or(0);
        const int64_t size = int64_t{2} * m_layout.width * m_layout.height;
        if (position <= 0 || position > m_source->Size() - size) {
            GetErrorLog().WriteErrorLog("TiffReader FindInfrared failed: " + m_path);
            return std::nullopt;
        }
        TiffLayout behind{.width = m_layout.width, .height = m_layout.height};
        behind.samples = behind.channels = 1;
        behind.bits = 16;
        behind.order = file.Order();
        behind.pieceWidth = behind.width;
        behind.pieceHeight = behind.height;
        behind.pieces = {{.position = position}};
        return behind;
    }
    constexpr uint32_t kUnspecified = 0;  // others are alpha channels
    const bool isFourth = m_layout.photometric == kTiffRgb && m_layout.samples == 4 &&
                          m_layout.bits >= 8 &&
                          file.ReadNumber(ifd, kTagExtraSamples) == kUnspecified;
    if (!isFourth) return std::nullopt;
    TiffLayout fourth = m_layout;
    fourth.firstChannel = 3;
    fourth.channels = 1;
    return fourth;
}

ImageError TiffReader::ReadLayout(const TiffFile& file, const Ifd& ifd) {
    const auto width = file.ReadNumber(ifd, kTagImageWidth);
    const auto height = file.ReadNumber(ifd, kTagImageLength);
    if (!width) return kReadTagMissing;
    if (*width == 0) return kReadNoColumns;
    if (!height) return kReadTagMissing;
    if (*height == 0) return kReadNoRows;
    if (*width > kLargestOutputSide || *height > kLargestOutputSide) return kReadTooLarge;
    m_layout.order = file.Order();
    m_layout.width = static_cast<int32_t>(*width);
    m_layout.height = static_cast<int32_t>(*height);
    const ImageError result = ReadColors(file, ifd);
    return result == kNoImageError ? ReadPieces(file, ifd) : result;
}

ImageError TiffReader::ReadColors(const TiffFile& file, const Ifd& ifd) {
    const uint32_t samples = file.ReadNumber(ifd, kTagSamplesPerPixel).value_or(1);
    if (samples == 0) return kReadNoSamples;
    if (samples > 4) return kReadTooManySamples;
    m_layout.samples = static_cast<int>(samples);

    std::vector<uint32_t> bits{1};
    if (const IfdEntry* entry = ifd.Find(kTagBitsPerSample)) {
        if (entry->count != samples) return kReadBadDepth;
        bits = file.ReadNumbers(*entry);
        if (bits.empty()) return kReadBadDepth;
    }
    if (std::adjacent_find(bits.begin(), bits.end(), std::not_equal_to<>()) != bits.end())
        return kReadMixedDepths;
    const bool isAllowed =
        bits[0] == 2 || bits[0] == 4 || bits[0] == 8 || (bits[0] == 16 && m_allowDeepSamples);
    if (!isAllowed) return kReadBadDepth;
    m_layout.bits = static_cast<int>(bits[0]);
    // Signed and floating-point samples would be taken for other colours.
    const uint32_t format = file.ReadNumber(ifd, kTagSampleFormat).value_or(kUnsignedSamples);
    if (format != kUnsignedSamples && format != kUnknownSamples) return kReadBadDepth;

    m_layout.photometric =
        file.ReadNumber(ifd, kTagPhotometric).value_or(samples == 1 ? kTiffBlackIsZero : kTiffRgb);
    m_layout.compression = file.ReadNumber(ifd, kTagCompression).value_or(kTiffUncompressed);
    if (m_layout.compression == 0) m_layout.compression = kTiffUncompressed;
    switch (m_layout.photometric) {
        case kTiffBlackIsZero:
            m_layout.channels = 1;
            break;
        case kTiffRgb:
            m_layout.channels = 3;
            break;
        case kTiffSeparated:
            if (!m_allowCmyk) return kReadBadColorModel;
            m_layout.channels = 4;
            break;
        case kTiffYCbCr:  // of Kodak cameras, for previews
            if (m_layout.compression != kTiffKodak) return kReadBadColorModel;
            m_layout.channels = 3;
            break;
        default:
            return kReadBadColorModel;
    }
    return m_layout.samples >= m_layout.channels ? kNoImageError : kReadBadColorModel;
}

ImageError TiffReader::ReadPieces(const TiffFile& file, const Ifd& ifd) {
    uint32_t planes = file.ReadNumber(ifd, kTagPlanarConfiguration).value_or(kChunky);
    if (planes == 0) planes = kChunky;
    if (planes != kChunky && planes != kSeparatePlanes) return kReadBadPlanes;
    const uint32_t predictor = file.ReadNumber(ifd, kTagPredictor).value_or(1);
    if (predictor != 1 && predictor != kHorizontalPredictor) return kReadBadCompression;
    const uint32_t compression = m_layout.compression;
    if (compression == kTiffLzw && planes != kChunky) return kReadBadPlanes;
    if (compression != kTiffUncompressed && compression != kTiffLzw && compression != kTiffKodak)
        return kReadBadCompression;
    if (file.ReadNumber(ifd, kTagFillOrder).value_or(kHighestBitFirst) != kHighestBitFirst)
        return kReadBadCompression;
    m_layout.hasPredictor = compression == kTiffLzw && predictor == kHorizontalPredictor;
    if (m_layout.hasPredictor && m_layout.bits < 8) return kReadBadCompression;

    // A size of 0 or beyond the picture means the whole of it.
    const auto pieceSize = [&](uint16_t tag, int32_t whole, int32_t limit) {
        const uint32_t size = file.ReadNumber(ifd, tag).value_or(0);
        return size == 0 || size > static_cast<uint32_t>(limit) ? whole
                                                                : static_cast<int32_t>(size);
    };
    m_layout.pieceWidth = m_layout.width;
    m_layout.pieceHeight = pieceSize(kTagRowsPerStrip, m_layout.height, m_layout.height);
    const int strips = Ceiling(m_layout.height, m_layout.pieceHeight);
    if (ReadPieceTable(file, ifd, kTagStripOffsets, kTagStripByteCounts, strips) == kNoImageError)
        return planes == kChunky ? kNoImageError : kReadBadPlanes;

    const bool hasTiles = ifd.Find(kTagTileWidth) && ifd.Find(kTagTileLength) &&
                          ifd.Find(kTagTileOffsets) && ifd.Find(kTagTileByteCounts);
    if (!hasTiles) {
        const bool hasStripsOfPlanes = planes == kSeparatePlanes && ifd.Find(kTagStripOffsets);
        return hasStripsOfPlanes ? kReadBadPlanes : kReadTagMissing;
    }
    if (planes != kSeparatePlanes) return kReadBadPlanes;
    if (m_layout.bits < 8) return kReadBadDepth;
    m_layout.isTiled = true;
    m_layout.pieceWidth = pieceSize(kTagTileWidth, m_layout.width, kLargestOutputSide);
    m_layout.pieceHeight = pieceSize(kTagTileLength, m_layout.height, kLargestOutputSide);
    const int64_t tiles = int64_t{Ceiling(m_layout.width, m_layout.pieceWidth)} *
                          Ceiling(m_layout.height, m_layout.pieceHeight) * m_layout.samples;
    return ReadPieceTable(file, ifd, kTagTileOffsets, kTagTileByteCounts, tiles);
}

ImageError TiffReader::ReadPieceTable(const TiffFile& file, const Ifd& ifd, uint16_t positionsTag,
                                      uint16_t sizesTag, int64_t count) {
    const IfdEntry* positions = ifd.Find(positionsTag);
    const IfdEntry* sizes = ifd.Find(sizesTag);
    if (!positions) return kReadTagMissing;
    if (positions->count != count) return kReadBadOffsets;
    if (sizes && sizes->count != count) return kReadBadByteCounts;
    // Without sizes only a single strip is sure to be found; it reaches to the end of the file.
    if (!sizes && count != 1) return kReadTagMissing;
    const std::vector<uint32_t> places = file.ReadNumbers(*positions);
    const std::vector<uint32_t> lengths =
        sizes ? file.ReadNumbers(*sizes) : std::vector<uint32_t>{UINT32_MAX};
    if (places.empty()) return kReadBadOffsets;
    if (lengths.empty()) return kReadBadByteCounts;
    m_layout.pieces.resize(places.size());
    for (size_t i = 0; i < places.size(); ++i) m_layout.pieces[i] = {places[i], lengths[i]};
    return kNoImageError;
}

std::unique_ptr<RowDecoder> TiffReader::OpenRows(ImageError& result) {
    result = m_layout.pieces.empty()              ? kReadBadData
             : m_layout.compression == kTiffKodak ? kReadBadColorModel
                                                  : kNoImageError;
    if (result != kNoImageError) return nullptr;
    return std::make_unique<TiffRows>(m_source, m_layout);
}

std::optional<TagValue> TiffReader::GetTag(uint16_t ifd, uint16_t tag) {
    return m_tiff ? m_tiff->GetTag(ifd, tag) : std::nullopt;
}

void TiffReader::GetTags(std::span<ImageTagRequest> requests) {
    if (m_tiff) m_tiff->GetTags(requests);
}

std::vector<TiffEntry> TiffReader::GetIfdBlock(uint16_t pointerTag) {
    return m_tiff ? m_tiff->GetIfdBlock(pointerTag) : std::vector<TiffEntry>{};
}

std::optional<ImageResource> TiffReader::GetImageResource(int id) {
    return m_tiff ? m_tiff->GetImageResource(id) : std::nullopt;
}

DescriptionBlocks TiffReader::GetDescriptionBlocks() {
    return m_tiff ? m_tiff->GetDescriptionBlocks() : DescriptionBlocks{};
}

bool TiffReader::ResetOrientationTag() { return m_tiff && m_tiff->ResetOrientationTag(m_path); }

}  // namespace qm
