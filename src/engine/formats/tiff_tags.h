// Answers questions about the tags of one TIFF structure: a TIFF file, or the Exif block of a JPEG
// picture. Both readers pass their questions on to this.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_directory.h"
#include "engine/formats/tiff_file.h"

namespace qm {

class TiffTags {
 public:
    TiffTags(TiffFile file, Ifd mainIfd) : m_file(std::move(file)), m_main(std::move(mainIfd)) {}
    // With the first directory as the main one. Nothing when there is no sound structure.
    static std::optional<TiffTags> Open(std::shared_ptr<const ByteSource> source, int64_t base);

    // These mean what they mean for `ImageReader`.
    std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0) const;
    void GetTags(std::span<ImageTagRequest> requests) const;
    std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag) const;
    std::optional<ImageResource> GetImageResource(int id) const;
    DescriptionBlocks GetDescriptionBlocks() const;
    // `path` leads to the file that the structure is in.
    bool ResetOrientationTag(const std::string& path) const;

    const TiffFile& File() const { return m_file; }
    const Ifd& MainIfd() const { return m_main; }
    std::optional<TagValue> Read(const Ifd& ifd, uint16_t tag) const;

 private:
    std::optional<Ifd> SubIfd(uint16_t pointerTag) const;
    void ParsePrintImTags(std::span<ImageTagRequest> requests) const;

    TiffFile m_file;
    Ifd m_main;
};

// The entry of a directory that says "upright".
std::vector<uint8_t> MakeUprightEntry(std::endian order);

// The note that our own files have in place of a camera's, as the only tag; empty without one.
TiffDirectory ReadOwnNote(const TiffTags& tags);
// The gamma of the samples by this note; 0 when it doesn't tell.
double GetNotedGamma(const TiffDirectory& note);

// Pixels per inch, by the tag kTagXResolution or kTagYResolution. Nothing when it isn't usable.
std::optional<uint32_t> ReadTiffResolution(const TiffTags& tags, uint16_t tag);

}  // namespace qm
