#include "engine/formats/jpeg_markers.h"

#include <algorithm>
#include <array>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr size_t kMaxSegments = 10000;

// Reads single bytes in order, from a buffer, since between segments there may be fill bytes.
class ByteWalk {
 public:
    ByteWalk(const ByteSource& source, int64_t position) : m_source(source), m_next(position) {}

    int Next() {
        if (m_next < m_start || m_next >= m_start + static_cast<int64_t>(m_size)) {
            m_start = m_next;
            m_size = m_source.ReadAt(m_start, m_buffer);
            if (m_size == 0) return -1;
        }
        return m_buffer[m_next++ - m_start];
    }
    int64_t Position() const { return m_next; }
    void Seek(int64_t position) { m_next = position; }

 private:
    const ByteSource& m_source;
    int64_t m_next;
    int64_t m_start = 0;
    size_t m_size = 0;
    std::array<uint8_t, 4096> m_buffer;
};

bool HasLength(int marker) {
    return marker != 0x01 && !(marker >= kJpegRst0 && marker <= kJpegEoi);
}

bool IsFrameHeader(int marker) {
    return marker >= kJpegSof0 && marker <= 0xCF && marker != kJpegDht && marker != kJpegJpg &&
           marker != kJpegDac;
}

// Answers whether the segment begins with `head`; its terminating NUL counts.
bool BeginsWith(std::span<const uint8_t> data, std::string_view head) {
    return data.size() > head.size() && std::equal(head.begin(), head.end(), data.begin()) &&
           data[head.size()] == 0;
}

// Puts the profile together from numbered chunks; one out of order or missing spoils all. Cameras
// use the same marker for other things.
class ProfileChunks {
 public:
    void Add(std::span<const uint8_t> segment) {
        constexpr size_t kHead = 14;
        if (segment.size() <= kHead || !BeginsWith(segment, "ICC_PROFILE")) return;
        const int number = segment[12];
        const int count = segment[13];
        if (m_count == 0) m_count = count;
        m_isWhole &= number == m_last + 1 && count == m_count;
        m_last = number;
        AppendBytes(m_profile, segment.subspan(kHead));
    }
    std::vector<uint8_t> Take() {
        if (!m_isWhole || m_last != m_count) m_profile.clear();
        return std::move(m_profile);
    }

 private:
    std::vector<uint8_t> m_profile;
    int m_count = 0;
    int m_last = 0;
    bool m_isWhole = true;
};

}  // namespace

std::vector<JpegSegment> ListJpegSegments(const ByteSource& source, int64_t start) {
    std::vector<JpegSegment> segments;
    ByteWalk walk(source, start);
    if (walk.Next() != 0xFF || walk.Next() != kJpegSoi) return segments;
    while (segments.size() < kMaxSegments) {
        int byte = walk.Next();
        while (byte >= 0 && byte != 0xFF) byte = walk.Next();
        while (byte == 0xFF) byte = walk.Next();
        if (byte < 0 || byte == kJpegEoi) break;
        if (byte == 0 || !HasLength(byte)) continue;
        const int high = walk.Next();
        const int low = walk.Next();
        const int64_t length = (high << 8 | low) - 2;
        if (low < 0 || length < 0) break;
        segments.push_back({static_cast<uint8_t>(byte), walk.Position(), length});
        if (byte == kJpegSos) break;
        walk.Seek(walk.Position() + length);
    }
    return segments;
}

JpegHeader ReadJpegHeader(const ByteSource& source, int64_t start) {
    JpegHeader header;
    ProfileChunks profile;
    for (const JpegSegment& segment : ListJpegSegments(source, start)) {
        const bool isFrame = IsFrameHeader(segment.marker);
        if (!isFrame && (segment.marker < kJpegApp0 || segment.marker > kJpegApp13)) continue;
        const std::vector<uint8_t> data = source.ReadBlock(segment.position, segment.size);
        if (isFrame) {
            FieldReader reader(data, std::endian::big);
            header.bits = reader.Read<uint8_t>();
            header.height = reader.Read<uint16_t>();
            header.width = reader.Read<uint16_t>();
            header.components = reader.Read<uint8_t>();
        } else if (segment.marker == kJpegApp0 && BeginsWith(data, "JFIF")) {
            header.densityUnit = ReadField<uint8_t>(data, 7).value_or(0);
            header.xDensity = ReadField<uint16_t>(data, 8, std::endian::big).value_or(0);
        } else if (segment.marker == kJpegApp1 &&
                   (BeginsWith(data, "Exif") || BeginsWith(data, "exif"))) {
            header.exif = segment.position + 6;
        } else if (segment.marker == kJpegApp2) {
            profile.Add(data);
        } else if (segment.marker == kJpegApp6) {
            header.printIm.reset();
            if (BeginsWith(data, "EPPIM")) header.printIm = segment.position + 6;
        } else if (segment.marker == kJpegApp13) {
            // What is too long for one segment goes on in the next, behind the same head.
            if (header.resources.empty()) {
                header.resources = data;
            } else if (BeginsWith(data, "Photoshop 3.0")) {
                AppendBytes(header.resources, std::span(data).subspan(kResourcesHead.size()));
            }
        }
    }
    header.profile = profile.Take();
    return header;
}

}  // namespace qm
