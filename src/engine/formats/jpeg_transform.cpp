#include "engine/formats/jpeg_transform.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/formats/image_resources.h"
#include "engine/formats/jpeg_library.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/tiff_tags.h"
#include "platform/base/file_attributes.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Every transform is an exchange of the axes or none, followed by mirrors of the result.
struct Steps {
    bool swapAxes;
    bool mirrorX;
    bool mirrorY;
};

Steps StepsOf(JpegTransform transform) {
    switch (transform) {
        case JpegTransform::kMirrorHorizontally:
            return {false, true, false};
        case JpegTransform::kMirrorVertically:
            return {false, false, true};
        case JpegTransform::kTranspose:
            return {true, false, false};
        case JpegTransform::kTransverse:
            return {true, true, true};
        case JpegTransform::kRotate90:
            return {true, true, false};
        case JpegTransform::kRotate180:
            return {false, true, true};
        case JpegTransform::kRotate270:
            return {true, false, true};
        default:
            return {false, false, false};
    }
}

// The picture as blocks of 8 x 8 frequencies. Turning means to exchange rows and columns inside
// each block; mirroring changes the sign of every other frequency.
void TransformBlock(const JCOEF* in, JCOEF* out, Steps steps) {
    for (int v = 0; v < DCTSIZE; ++v) {
        for (int u = 0; u < DCTSIZE; ++u) {
            const int value = steps.swapAxes ? in[u * DCTSIZE + v] : in[v * DCTSIZE + u];
            const bool isNegated = (steps.mirrorX && u % 2 != 0) != (steps.mirrorY && v % 2 != 0);
            out[v * DCTSIZE + u] = static_cast<JCOEF>(isNegated ? -value : value);
        }
    }
}

// Only whole groups of blocks can be mirrored; what is left over at the far edge is trimmed.
JDIMENSION TrimmedSize(JDIMENSION size, int group, bool isMirrored) {
    return isMirrored ? size / static_cast<JDIMENSION>(group) * static_cast<JDIMENSION>(group)
                      : size;
}

class Transformer {
 public:
    Transformer(std::shared_ptr<const ByteSource> source, JpegOutput output, Steps steps,
                bool mayTrim)
        : m_mayTrim(mayTrim),
          m_memoryLimit(JpegMemoryLimit(source->Size())),
          m_source(std::move(source), 0),
          m_destination(std::move(output)),
          m_steps(steps) {
        m_in.err = &m_errors;
        m_out.err = &m_errors;
    }
    ~Transformer() {
        jpeg_destroy_compress(&m_out);
        jpeg_destroy_decompress(&m_in);
    }

    // False also when anything is wrong with the data: other programs may still get more out of it
    // than this library, and only as it lies there. `writeMarkers` runs behind the first header of
    // the new stream.
    template <class WriteMarkers>
    bool Run(const WriteMarkers& writeMarkers) {
        return m_errors.Run([&] { Read(); }) && m_errors.num_warnings == 0 && m_width > 0 &&
               m_height > 0 && m_errors.Run([&] { Start(); }) && writeMarkers() &&
               m_errors.Run([&] { Finish(); });
    }

    bool WriteMarker(uint8_t marker, std::span<const uint8_t> data) {
        return m_errors.Run([&] {
            jpeg_write_marker(&m_out, marker, data.data(), static_cast<unsigned>(data.size()));
        });
    }
    bool WritesAdobeMarker() const { return m_out.write_Adobe_marker; }
    // Where the old stream ends in its source.
    int64_t EndOfInput() const { return m_source.Position(); }

 private:
    void Read() {
        jpeg_create_decompress(&m_in);
        m_in.mem->max_memory_to_use = m_memoryLimit;
        m_in.src = &m_source;
        m_in.progress = &m_scanLimit;
        jpeg_read_header(&m_in, TRUE);
        for (int i = 0; i < m_in.num_components; ++i) {
            const auto [h, v] = Sampling(i);
            m_maxH = std::max(m_maxH, h);
            m_maxV = std::max(m_maxV, v);
        }
        m_width = m_in.image_width;
        m_height = m_in.image_height;
        if (m_steps.swapAxes) std::swap(m_width, m_height);
        const JDIMENSION width = m_width, height = m_height;
        m_width = TrimmedSize(width, m_maxH * DCTSIZE, m_steps.mirrorX);
        m_height = TrimmedSize(height, m_maxV * DCTSIZE, m_steps.mirrorY);
        if (!m_mayTrim && (m_width != width || m_height != height)) m_width = 0;
        if (m_width == 0 || m_height == 0) return;
        for (int i = 0; i < m_in.num_components; ++i) {
            const auto [h, v] = Sampling(i);
            m_blocks[i] = m_in.mem->request_virt_barray(reinterpret_cast<j_common_ptr>(&m_in),
                                                        JPOOL_IMAGE, FALSE, BlocksAcross(h),
                                                        BlocksDown(v), static_cast<JDIMENSION>(v));
        }
        m_inBlocks = jpeg_read_coefficients(&m_in);
    }

    // Horizontal and vertical sampling factor of a component of the new picture.
    std::pair<int, int> Sampling(int component) const {
        // A single component isn't grouped, whatever its sampling factors say.
        if (m_in.num_components == 1) return {1, 1};
        const jpeg_component_info& info = m_in.comp_info[component];
        return m_steps.swapAxes ? std::pair(info.v_samp_factor, info.h_samp_factor)
                                : std::pair(info.h_samp_factor, info.v_samp_factor);
    }
    JDIMENSION BlocksAcross(int h) const {
        const auto group = static_cast<JDIMENSION>(m_maxH * DCTSIZE);
        return (m_width + group - 1) / group * static_cast<JDIMENSION>(h);
    }
    JDIMENSION BlocksDown(int v) const {
        const auto group = static_cast<JDIMENSION>(m_maxV * DCTSIZE);
        return (m_height + group - 1) / group * static_cast<JDIMENSION>(v);
    }

    void Start() {
        jpeg_create_compress(&m_out);
        m_out.dest = &m_destination;
        jpeg_copy_critical_parameters(&m_in, &m_out);
        // A new one would hide the resolution in the tags of cameras.
        if (!m_in.saw_JFIF_marker) m_out.write_JFIF_header = FALSE;
        m_out.image_width = m_width;
        m_out.image_height = m_height;
#if JPEG_LIB_VERSION >= 80  // as on Ubuntu: this size is the one that the file gets
        m_out.jpeg_width = m_width;
        m_out.jpeg_height = m_height;
#endif
        m_out.optimize_coding = TRUE;
        if (m_in.progressive_mode) jpeg_simple_progression(&m_out);
        for (int i = 0; i < m_out.num_components; ++i) {
            const auto [h, v] = Sampling(i);
            m_out.comp_info[i].h_samp_factor = h;
            m_out.comp_info[i].v_samp_factor = v;
        }
        for (JQUANT_TBL* table : m_out.quant_tbl_ptrs) {
            if (!table || !m_steps.swapAxes) continue;
            for (int v = 0; v < DCTSIZE; ++v) {
                for (int u = 0; u < v; ++u)
                    std::swap(table->quantval[v * DCTSIZE + u], table->quantval[u * DCTSIZE + v]);
            }
        }
        jpeg_write_coefficients(&m_out, m_blocks);
    }

    void Finish() {
        for (int i = 0; i < m_in.num_components; ++i) TransformComponent(i);
        jpeg_finish_compress(&m_out);
        jpeg_finish_decompress(&m_in);
    }

    void TransformComponent(int component) {
        const auto common = reinterpret_cast<j_common_ptr>(&m_in);
        const auto [h, v] = Sampling(component);
        const JDIMENSION across = BlocksAcross(h);
        const JDIMENSION down = BlocksDown(v);
        for (JDIMENSION y = 0; y < down; ++y) {
            JBLOCKROW out =
                m_in.mem->access_virt_barray(common, m_blocks[component], y, 1, TRUE)[0];
            const JDIMENSION fromY = m_steps.mirrorY ? down - 1 - y : y;
            for (JDIMENSION x = 0; x < across; ++x) {
                const JDIMENSION fromX = m_steps.mirrorX ? across - 1 - x : x;
                const JDIMENSION row = m_steps.swapAxes ? fromX : fromY;
                const JDIMENSION column = m_steps.swapAxes ? fromY : fromX;
                const JBLOCKROW in =
                    m_in.mem->access_virt_barray(common, m_inBlocks[component], row, 1, FALSE)[0];
                TransformBlock(in[column], out[x], m_steps);
            }
        }
    }

    bool m_mayTrim;
    long m_memoryLimit;
    JpegErrors m_errors;
    JpegScanLimit m_scanLimit;
    JpegSource m_source;
    JpegDestination m_destination;
    Steps m_steps;
    jpeg_decompress_struct m_in{};
    jpeg_compress_struct m_out{};
    jvirt_barray_ptr* m_inBlocks = nullptr;
    jvirt_barray_ptr m_blocks[MAX_COMPONENTS] = {};
    JDIMENSION m_width = 0;  // of the new picture
    JDIMENSION m_height = 0;
    int m_maxH = 1;
    int m_maxV = 1;
};

// Whatever type the number had.
void NoteUpright(std::span<uint8_t> block, const TiffFile& tiff, const Ifd& ifd) {
    const IfdEntry* entry = ifd.Find(kTagOrientation);
    if (entry)
        std::ranges::copy(MakeUprightEntry(tiff.Order()),
                          block.begin() + tiff.Base() + entry->position);
}

// The thumbnail takes the place of the old one, or goes when it doesn't fit there.
void ReorientThumbnail(std::span<uint8_t> block, const TiffFile& tiff, const Ifd& main,
                       JpegTransform transform) {
    const std::optional<Ifd> ifd = main.next != 0 ? tiff.ReadIfd(main.next) : std::nullopt;
    if (!ifd) return;
    NoteUpright(block, tiff, *ifd);
    const auto offset = tiff.ReadNumber(*ifd, kTagJpegOffset);
    const auto length = tiff.ReadNumber(*ifd, kTagJpegLength);
    const IfdEntry* lengthEntry = ifd->Find(kTagJpegLength);
    if (offset && length && lengthEntry->type == kTiffLong) {
        const size_t start = static_cast<size_t>(tiff.Base()) + *offset;
        if (start <= block.size() && *length <= block.size() - start) {
            const auto turned = RotateJpegDataLossless(block.subspan(start, *length), transform);
            if (turned && turned->size() <= *length) {
                std::ranges::copy(*turned, block.begin() + start);
                WriteField(block, static_cast<size_t>(tiff.Base() + lengthEntry->ValuePosition()),
                           static_cast<uint32_t>(turned->size()), tiff.Order());
                return;
            }
        }
    }
    const auto next =
        static_cast<size_t>(tiff.Base() + main.position) + 2 + 12 * main.entries.size();
    WriteField(block, next, uint32_t{0}, tiff.Order());
}

// Width and height trade their values, which may have different types.
void SwapSides(std::span<uint8_t> block, const TiffFile& tiff, const Ifd& main) {
    constexpr size_t kTagSize = 2, kRest = 10;  // bytes of an entry
    const auto rest = [&](const IfdEntry& entry) {
        return block.subspan(static_cast<size_t>(tiff.Base() + entry.position) + kTagSize, kRest);
    };
    const auto swap = [&](const Ifd& ifd, uint16_t widthTag, uint16_t heightTag) {
        const IfdEntry* const width = ifd.Find(widthTag);
        const IfdEntry* const height = ifd.Find(heightTag);
        if (width && height) std::ranges::swap_ranges(rest(*width), rest(*height));
    };
    swap(main, kTagImageWidth, kTagImageLength);
    const auto place = tiff.ReadNumber(main, kTagExifIfd);
    const std::optional<Ifd> exif = place ? tiff.ReadIfd(*place) : std::nullopt;
    if (exif) swap(*exif, kTagPixelXDimension, kTagPixelYDimension);
}

// Makes an Exif block fit the turned picture: it stands upright now. Other blocks stay.
void TurnExif(std::vector<uint8_t>& block, JpegTransform transform) {
    constexpr int64_t kHead = 6;  // "Exif" and two zero bytes
    const std::optional<TiffFile> tiff = TiffFile::Open(MakeMemorySource(block), kHead);
    const std::optional<Ifd> main = tiff ? tiff->ReadIfd(tiff->FirstIfd()) : std::nullopt;
    if (!main) return;
    NoteUpright(block, *tiff, *main);
    if (StepsOf(transform).swapAxes) SwapSides(block, *tiff, *main);
    ReorientThumbnail(block, *tiff, *main, transform);
}

// Editors note there, too, how the picture stands, as tiff:Orientation="6" or in an element.
void TurnXmp(std::vector<uint8_t>& packet) {
    constexpr std::string_view kName = "tiff:Orientation";
    constexpr ptrdiff_t kBetween = 2;
    const auto name = std::search(packet.begin(), packet.end(), kName.begin(), kName.end());
    if (name == packet.end()) return;
    const auto behind = name + std::ssize(kName);
    const auto value = std::find_if(behind, packet.end(),
                                    [](uint8_t letter) { return letter >= '1' && letter <= '8'; });
    if (value != packet.end() && value - behind <= kBetween) *value = '1';
}

bool BeginsWith(std::span<const uint8_t> data, std::string_view name) {
    return data.size() > name.size() && std::equal(name.begin(), name.end(), data.begin());
}

// A small picture among the image resources would lie as before, and nobody needs it.
void RemoveThumbnails(std::vector<uint8_t>& segment) {
    for (const int id : {kResourceOldThumbnail, kResourceThumbnail}) {
        const auto found = FindImageResource(std::span(segment).subspan(kResourcesHead.size()), id);
        if (!found) continue;
        std::vector<uint8_t> record;
        AppendImageResource(record, id, *found);
        const auto place =
            std::search(segment.begin(), segment.end(), record.begin(), record.end());
        if (place != segment.end()) segment.erase(place, place + std::ssize(record));
    }
}

// Paths are drawn around something in the picture.
bool HasPaths(const ByteSource& source) {
    const std::vector<uint8_t> resources = ReadJpegHeader(source).resources;
    if (!BeginsWith(resources, kResourcesHead)) return false;
    const auto records = std::span(resources).subspan(kResourcesHead.size());
    for (int id = kResourceFirstPath; id <= kResourceLastPath; ++id) {
        if (FindImageResource(records, id)) return true;
    }
    return false;
}

// Some cameras put further pictures behind the first one and say in an index where they are.
constexpr std::string_view kPictureIndex = "MPF";

std::optional<JpegSegment> FindPictureIndex(const ByteSource& source) {
    for (const JpegSegment& segment : ListJpegSegments(source)) {
        if (segment.marker != kJpegApp2) continue;
        if (BeginsWith(source.ReadBlock(segment.position, segment.size), kPictureIndex)) {
            return segment;
        }
    }
    return std::nullopt;
}

// The old and the new first picture end at these places of their files.
void MovePictureIndex(const ByteSource& source, int64_t oldEnd, std::vector<uint8_t>& file,
                      size_t newEnd) {
    constexpr uint16_t kEntries = 0xB002;
    constexpr size_t kEntrySize = 16;
    constexpr int64_t kHead = 4;  // "MPF" and a zero byte; places count from behind it
    const std::optional<JpegSegment> old = FindPictureIndex(source);
    if (!old) return;
    const std::shared_ptr<const ByteSource> turned = MakeMemorySource(file);
    const std::optional<JpegSegment> moved = FindPictureIndex(*turned);
    const auto tiff = moved ? TiffFile::Open(turned, moved->position + kHead) : std::nullopt;
    const auto ifd = tiff ? tiff->ReadIfd(tiff->FirstIfd()) : std::nullopt;
    const IfdEntry* list = ifd ? ifd->Find(kEntries) : nullptr;
    if (!list) return;
    const int64_t distance =
        (static_cast<int64_t>(newEnd) - moved->position) - (oldEnd - old->position);
    const auto start = static_cast<size_t>(tiff->Base() + list->ValuePosition());
    for (size_t at = start; at + kEntrySize <= start + list->count; at += kEntrySize) {
        const auto offset = ReadField<uint32_t>(file, at + 8, tiff->Order());
        if (!offset) return;
        if (*offset == 0) {
            WriteField(std::span(file), at + 4, static_cast<uint32_t>(newEnd), tiff->Order());
        } else {
            WriteField(std::span(file), at + 8, static_cast<uint32_t>(*offset + distance),
                       tiff->Order());
        }
    }
}

bool IsReadOnly(const std::string& path) {
    struct stat facts;
    return stat(path.c_str(), &facts) != 0 || (facts.st_mode & 0222) == 0 ||
           access(path.c_str(), W_OK) != 0;
}

}  // namespace

JpegTransform JpegTransformOf(Orientation orientation) {
    const auto [mirrorX, mirrorY, swapAxes] = orientation;
    if (swapAxes) {
        if (mirrorX) return mirrorY ? JpegTransform::kRotate270 : JpegTransform::kTransverse;
        return mirrorY ? JpegTransform::kTranspose : JpegTransform::kRotate90;
    }
    if (mirrorX) return mirrorY ? JpegTransform::kRotate180 : JpegTransform::kMirrorHorizontally;
    return mirrorY ? JpegTransform::kMirrorVertically : JpegTransform::kNone;
}

std::optional<std::vector<uint8_t>> RotateJpegDataLossless(std::span<const uint8_t> source,
                                                           JpegTransform transform) {
    std::vector<uint8_t> result;
    Transformer transformer(
        MakeMemorySource({source.begin(), source.end()}),
        [&](std::span<const uint8_t> bytes) {
            AppendBytes(result, bytes);
            return true;
        },
        StepsOf(transform), true);
    if (!transformer.Run([] { return true; })) return std::nullopt;
    return result;
}

bool RotateJpegLossless(const std::string& path, JpegTransform transform) {
    const std::shared_ptr<const ByteSource> source = OpenFileSource(path);
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!source || !status || IsReadOnly(path) || HasPaths(*source)) return false;
    std::vector<uint8_t> file;
    Transformer transformer(
        source,
        [&](std::span<const uint8_t> bytes) {
            AppendBytes(file, bytes);
            return true;
        },
        StepsOf(transform), false);

    const auto copyMarkers = [&] {
        const std::vector<JpegSegment> segments = ListJpegSegments(*source);
        // Up to the pixels, or something would be lost.
        if (segments.empty() || segments.back().marker != kJpegSos) return false;
        for (const JpegSegment& segment : segments) {
            const bool isKept = segment.marker == kJpegComment || segment.marker >= kJpegApp1;
            if (!isKept || (segment.marker == kJpegApp14 && transformer.WritesAdobeMarker()))
                continue;
            std::vector<uint8_t> data = source->ReadBlock(segment.position, segment.size);
            if (segment.marker == kJpegApp1) {
                TurnExif(data, transform);
                TurnXmp(data);
            }
            if (segment.marker == kJpegApp13 && BeginsWith(data, kResourcesHead))
                RemoveThumbnails(data);
            if (!transformer.WriteMarker(segment.marker, data)) return false;
        }
        return true;
    };
    if (!transformer.Run(copyMarkers)) return false;

    const size_t end = file.size();
    const int64_t oldEnd = std::min(transformer.EndOfInput(), source->Size());
    AppendBytes(file, source->ReadBlock(oldEnd, source->Size() - oldEnd));
    MovePictureIndex(*source, oldEnd, file, end);
    if (source->HasFailed()) return false;  // the original may have more than was read
    AtomicFile turned(path);
    CopyFileAttributes(OpenFile(path, FileAccess::Read), turned.File());
    if (!turned.Write(file) || !turned.Commit()) return false;
    SetFileModifiedTime(path, status->modified);
    return true;
}

}  // namespace qm
