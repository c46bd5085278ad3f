#include "engine/source/pixel_sample.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <span>
#include <vector>

#include "engine/formats/byte_source.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/tiff_file.h"

namespace qm {
namespace {

constexpr int64_t kLongestPiece = 4096;

// FNV-1a
class Sample {
 public:
    void Add(std::span<const uint8_t> bytes) {
        for (const uint8_t byte : bytes) m_value = (m_value ^ byte) * 0x100000001b3;
    }
    void AddSize(int64_t size) { m_value ^= static_cast<uint64_t>(size); }
    uint64_t Value() const { return m_value; }

 private:
    uint64_t m_value = 0xcbf29ce484222325;
};

// A strip or tile, or all of them.
struct Part {
    int64_t position = 0;
    int64_t size = 0;
};

int64_t SumSizes(const std::vector<Part>& parts) {
    int64_t sum = 0;
    for (const Part& part : parts) sum += part.size;
    return sum;
}

std::vector<Part> ListParts(const TiffFile& file, const Ifd& ifd) {
    const bool isTiled = ifd.Find(kTagTileOffsets) != nullptr;
    const IfdEntry* const places = ifd.Find(isTiled ? kTagTileOffsets : kTagStripOffsets);
    const IfdEntry* const sizes = ifd.Find(isTiled ? kTagTileByteCounts : kTagStripByteCounts);
    if (!places) return {};
    std::vector<Part> parts;
    for (const uint32_t place : file.ReadNumbers(*places)) parts.push_back({place, UINT32_MAX});
    const std::vector<uint32_t> lengths =
        sizes ? file.ReadNumbers(*sizes) : std::vector<uint32_t>();
    const int64_t end = file.Source().Size();
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i < lengths.size()) parts[i].size = lengths[i];
        parts[i].size = std::clamp(end - parts[i].position, int64_t{0}, parts[i].size);
    }
    return parts;
}

// Of the largest picture in the file: DNG and other raw files begin with a small one, which
// programs make anew.
std::vector<Part> FindTiffPixels(const TiffFile& file) {
    constexpr uint16_t kSubIfds = 330;
    std::vector<int64_t> directories{file.FirstIfd()};
    std::vector<Part> largest;
    for (size_t i = 0; i < directories.size() && i < TiffFile::kMaxChain; ++i) {
        const std::optional<Ifd> ifd = file.ReadIfd(directories[i]);
        if (!ifd) continue;
        std::vector<Part> parts = ListParts(file, *ifd);
        if (SumSizes(parts) > SumSizes(largest)) largest = std::move(parts);
        if (const IfdEntry* const inner = ifd->Find(kSubIfds)) {
            for (const uint32_t position : file.ReadNumbers(*inner, TiffFile::kMaxChain))
                directories.push_back(position);
        }
        if (ifd->next != 0) directories.push_back(ifd->next);
    }
    return largest;
}

std::vector<Part> FindPixels(const std::shared_ptr<const ByteSource>& source) {
    const std::vector<JpegSegment> segments = ListJpegSegments(*source);
    if (!segments.empty() && segments.back().marker == kJpegSos)
        return {{segments.back().position, source->Size() - segments.back().position}};
    const std::optional<TiffFile> tiff = TiffFile::Open(source);
    std::vector<Part> parts = tiff ? FindTiffPixels(*tiff) : std::vector<Part>();
    return SumSizes(parts) > 0 ? parts : std::vector<Part>{{0, source->Size()}};
}

// `from` counts as if the parts lay one behind the other.
bool ReadParts(const ByteSource& source, const std::vector<Part>& parts, int64_t from,
               std::span<uint8_t> bytes) {
    for (const Part& part : parts) {
        if (from < part.size) {
            const size_t count = std::min(bytes.size(), static_cast<size_t>(part.size - from));
            if (!source.ReadExactly(part.position + from, bytes.first(count))) return false;
            bytes = bytes.subspan(count);
        }
        from = std::max(from - part.size, int64_t{0});
        if (bytes.empty()) return true;
    }
    return false;
}

uint64_t TakeSample(const std::shared_ptr<const ByteSource>& source) {
    constexpr int64_t kPieces = 64;
    const std::vector<Part> parts = FindPixels(source);
    const int64_t size = SumSizes(parts);
    const int64_t distance = size / kPieces + 1;  // of small pictures all is read
    std::vector<uint8_t> piece(std::min(distance, kLongestPiece));
    Sample sample;
    sample.AddSize(size);
    for (int64_t i = 0; i * distance < size; ++i) {
        // Else they might stand below one another, in the white margin of a page.
        constexpr int64_t kSteps = 64, kStep = 39;  // golden section
        const int64_t shift = (distance - std::ssize(piece)) * (i * kStep % kSteps) / kSteps;
        const int64_t from = i * distance + shift;
        const std::span part = std::span(piece).first(std::min(size - from, std::ssize(piece)));
        if (!ReadParts(*source, parts, from, part)) return 0;
        sample.Add(part);
    }
    return sample.Value();
}

// Of eight pieces, wherever they lie in the file.
uint64_t TakeFormerSample(const ByteSource& source) {
    constexpr int64_t kPieces = 8, kJpegDistance = 4 * kLongestPiece;
    const int64_t size = source.Size();
    std::array<uint8_t, 2> mark{};
    const bool isJpeg = source.ReadExactly(0, mark) && mark[0] == 0xff && mark[1] == kJpegSoi;
    int64_t distance = size / (2 * kPieces), offset = size / 4;
    Sample sample;
    if (isJpeg) {
        distance =
            std::min<int64_t>(std::bit_floor(static_cast<uint64_t>(distance)), kJpegDistance);
        offset = size - kPieces * distance;
    } else {
        sample.AddSize(size);
    }
    std::vector<uint8_t> piece(std::min(distance, kLongestPiece));
    for (int i = 0; i < kPieces; ++i, offset += distance) {
        if (!source.ReadExactly(offset, piece)) return 0;
        sample.Add(piece);
    }
    return sample.Value();
}

}  // namespace

PixelSamples SamplePixels(const std::string& path) {
    const std::shared_ptr<const ByteSource> source = OpenFileSource(path);
    if (!source || source->Size() == 0) return {};
    const PixelSamples samples{TakeSample(source), TakeFormerSample(*source)};
    return source->HasFailed() ? PixelSamples() : samples;
}

}  // namespace qm
