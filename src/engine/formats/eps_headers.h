// The PostScript texts of EPS and DCS files, made from the templates in `resources/postscript/`:
// what the file is called and how large it is, the image resources and the colour profile as
// comments, and the program that draws the samples that follow.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/image/finished_rows.h"

namespace qm {

struct EpsDescription {
    std::string fileName;  // of the whole file or of the master, with its extension
    int32_t width = 0;
    int32_t height = 0;
    PixelKind kind = PixelKind::Cmyk;
    int xResolution = 72;
    int yResolution = 72;
    std::span<const uint8_t> resources;  // image resource records
    std::span<const uint8_t> profile;

    int64_t PlaneBytes() const { return int64_t{width} * height; }
    int Planes() const { return FinalImageFormat{.kind = kind}.Planes(); }
    // With a grey version of CMYK pictures, for printers of one colour.
    int64_t DataBytes() const { return PlaneBytes() * (kind == PixelKind::Cmyk ? 5 : Planes()); }
};

constexpr int kProcessInks = 4;

// Where a plate lies in a single DCS file: header, samples and trailer.
struct PlatePlace {
    int64_t position = 0;
    int64_t size = 0;
};

// All are empty when a template is missing.
std::string BuildEpsfHeader(const EpsDescription& image);
// The text has the same length whatever the places are.
std::string BuildDcs2MasterHeader(const EpsDescription& image,
                                  std::span<const PlatePlace, kProcessInks> plates);
std::string BuildDcs1MasterHeader(const EpsDescription& image,
                                  std::span<const std::string, kProcessInks> plateFiles);
// `title` is the name of the plate's own file, or that of the master with the ink.
std::string BuildPlateHeader(const EpsDescription& image, const std::string& title);
std::string GetPlateTitle(const std::string& masterFile, int ink);
// Behind the samples of all kinds.
constexpr std::string_view kEpsTrailer = "\n%%EndBinary\ngrestore end\ngrestore\n";

}  // namespace qm
