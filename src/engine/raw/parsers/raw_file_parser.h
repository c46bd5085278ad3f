// Reads what camera raw files say about themselves, in all the containers that cameras use, into a
// `RawDescription`. Identification decides which container a file is and calls one of these.
//
// Every file that somebody opens or lists passes through here, also damaged and hostile ones: reads
// behind the end give 0, directories are followed only so deep and only so many of them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/bytes/byte_stream.h"
#include "engine/raw/raw_description.h"

namespace qm {

// What one directory of a TIFF file says about the picture that it describes.
struct TiffIfdRecord {
    int32_t width = 0;
    int32_t height = 0;
    int32_t bits = 0;
    int32_t compression = 0;
    int32_t photometric = 0;
    int64_t dataOffset = 0;
    int32_t samplesPerPixel = 0;
    int64_t byteCount = 0;
    bool isPreview = false;  // of a DNG: anything but its main picture
    int32_t tileWidth = 0;
    int32_t tileLength = 0;
    int32_t rowsPerStrip = 0;
    std::vector<RawSegment> segments;
};

class RawFileParser {
 public:
    RawFileParser(ByteStream& stream, RawDescription& raw) : m_stream(&stream), m_raw(raw) {}

    // All offsets are from the start of the file. False when the container is not what it should
    // be.
    bool ParseTiff(int64_t base);
    bool ParseMinolta(int64_t base);
    void ParseCiff(int64_t offset, int64_t length);
    void ParsePhaseOne(int64_t base);
    bool ParseFujiHeader(int64_t offset);
    void ParseRollei();
    bool ParseFoveon();
    void ParseMos(int64_t offset);

 private:
    struct Entry {
        uint16_t tag = 0;
        uint16_t type = 0;
        uint32_t count = 0;
        int64_t valueField = 0;  // where its last four bytes stand
    };
    struct IfdState;
    using Records = std::vector<TiffIfdRecord>;

    // Counts directories that lead to others. False when it is time to stop: too deep, too many, or
    // in a circle.
    class Descent {
     public:
        Descent(RawFileParser& parser, int64_t position);
        ~Descent() { --m_parser.m_depth; }
        explicit operator bool() const { return m_allowed; }

     private:
        RawFileParser& m_parser;
        bool m_allowed;
    };

    // tiff_parser.cpp
    bool ParseTiffIfd(int64_t base, int depth, Records& records);
    void ReadTag(const Entry& entry, int64_t base, int depth, IfdState& ifd, Records& records);
    void ReadRasterTag(const Entry& entry, IfdState& ifd);
    void ReadDngColorTag(const Entry& entry, IfdState& ifd);
    void ReadStripOffset(int64_t base, int depth, TiffIfdRecord& record);
    enum class Segments { kOffsets, kSizes };
    void ReadSegments(const Entry& entry, int64_t base, Segments what, TiffIfdRecord& record);
    void ParseSubIfds(const Entry& entry, int64_t base, int depth, Records& records);
    void ParseSonyBlock(const IfdState& ifd, int depth, Records& records);
    void FinishColors(const IfdState& ifd);
    void ChooseRawDirectory(const Records& records);
    std::optional<std::vector<Entry>> ReadEntries(size_t most);

    // maker_notes.cpp
    bool ParseExifIfd(int64_t base, Records& records);
    bool ParseMakerNote(uint32_t prefix, int64_t base, Records* records);
    void ReadNote(uint32_t tag, const Entry& entry, int64_t base, int& whiteBalance,
                  Records* records);
    void ParseThumbnailNote(int64_t base, uint16_t thumbnailTag);
    void ParseKodakIfd(int64_t base);

    // containers.cpp
    void ReadCiffRecord(uint16_t type, uint32_t length, int64_t offset, int& whiteBalance);
    void ReadCiffColors(int64_t offset, int whiteBalance);
    void ReadCanonWhiteTable();
    void ReadMosPacket(const std::string& name, int64_t from, uint32_t length);

    void ReadSensorRecord(std::endian order);
    // Numbers into the camera's multipliers of these colours, in the order in which they stand.
    void ReadMultipliers(std::initializer_list<int> colors, std::optional<std::endian> order = {});
    std::string ReadText(int64_t length);
    void SeekTo(int64_t position) { m_stream->Seek(position, SeekFrom::Start); }
    void Skip(int64_t bytes) { m_stream->Seek(bytes, SeekFrom::Current); }
    uint32_t ReadNumber(uint16_t type);  // a word or a long one
    double ReadRational(bool isSigned = false);
    double ReadSignedRational() { return ReadRational(true); }

    ByteStream* m_stream;
    RawDescription& m_raw;
    int64_t m_streamStart = 0;      // where its first byte stands in the file
    bool m_hasMainPicture = false;  // of a DNG
    int m_depth = 0;
    std::vector<int64_t> m_visited;
};

// Bytes that a value of this type takes; 1 for types that only cameras know.
int RawTagTypeSize(uint16_t type);

// 0 when there is nothing to divide by.
inline double SafeRatio(double numerator, double denominator) {
    return denominator != 0 ? numerator / denominator : 0;
}

}  // namespace qm
