/*
 * Builds the PostScript text that stands before the samples in EPS files, DCS masters and plates.
 * Each public Build function collects named values, most of them from CommonValues, adds those of
 * its own kind of file, and lets FillTemplate put them into a template. Names that come from
 * outside pass through CommentText, and binary blocks become lines of hex digits behind a percent
 * sign, so that neither is run as a program. A missing template gives an empty text, which the
 * caller has to take for a failure.
 */
#include "engine/formats/eps_headers.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <utility>

#include "engine/base/product_version.h"
#include "engine/base/text/number_text.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

// In the order of the planes: the index of a plate is used both for its name here and for its
// samples in the writer.
constexpr std::array<const char*, kProcessInks> kInkNames = {"Cyan", "Magenta", "Yellow", "Black"};

// Cuts off what exceeds 159 characters, so it suits numbers and short fixed words only; file names
// are joined as strings. A percent sign in the result needs two in the format.
template <class... Values>
std::string Format(const char* format, Values... values) {
    char text[160];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

// A name with a line break would end the comment, and what follows it would be run.
std::string CommentText(std::string text) {
    for (char& character : text) {
        // Without the cast, bytes from 0x80 on would be negative where char is signed, and names
        // in UTF-8 would turn into underscores. A name "a", line break, "b" becomes "a_b".
        if (static_cast<unsigned char>(character) < 0x20 || character == 0x7F) character = '_';
    }
    return text;
}

std::string LoadTextTemplate(const char* name) {
    const auto bytes = ReadWholeFile(ResourceFolder() + "/postscript/" + name);
    return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

using Values = std::vector<std::pair<std::string_view, std::string>>;

// Puts values in the place of "***Name***", and nothing where there is no value. What a value holds
// is never looked at again.
std::string FillTemplate(const char* name, const Values& values) {
    constexpr std::string_view kMark = "***";
    const std::string text = LoadTextTemplate(name);
    std::string filled;
    size_t done = 0;
    while (true) {
        const size_t start = text.find(kMark, done);
        // In "x ***Cols*** y" the marks are found at 2 and 9, the name between them is the four
        // characters from 5 on, and the search goes on at 12. A mark without a partner ends the
        // loop and is copied as it stands.
        const size_t end =
            start == std::string::npos ? start : text.find(kMark, start + kMark.size());
        if (end == std::string::npos) break;
        filled.append(text, done, start - done);
        const auto placeholder =
            std::string_view(text).substr(start + kMark.size(), end - start - kMark.size());
        for (const auto& [key, value] : values) {
            // No break here: a key that is listed twice would put in both values, so keys have to
            // be unique.
            if (key == placeholder) filled += value;
        }
        done = end + kMark.size();
    }
    return filled.append(text, done);
}

// In points, 72 to the inch, so neither resolution may be zero. 1003 pixels at 300 per inch are
// 240.72 points; the plain box says 241 and the precise one keeps the fraction.
std::string FormatBoundingBox(const EpsDescription& image, bool isPrecise) {
    const double width = 72.0 * image.width / image.xResolution;
    const double height = 72.0 * image.height / image.yResolution;
    if (isPrecise)
        return "0.0000 0.0000 " + FormatStoredDecimal(width, 4) + " " +
               FormatStoredDecimal(height, 4);
    return Format("0 0 %ld %ld", static_cast<long>(width + 0.5), static_cast<long>(height + 0.5));
}

std::string CreationDate() {
    const std::time_t now = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
    // tm_mon counts from 0 and tm_year from 1900, hence the additions below. localtime_r fills a
    // structure of the caller's, so other threads can't change it meanwhile.
    std::tm local{};
    localtime_r(&now, &local);
    return Format("%02d.%02d.%04d  %02d:%02d", local.tm_mday, local.tm_mon + 1,
                  local.tm_year + 1900, local.tm_hour, local.tm_min);
}

// What all headers say.
Values CommonValues(const EpsDescription& image, const std::string& title, int64_t dataBytes) {
    // Ten letters and a line end make 11: a grey picture of 100 x 50 announces 5011 bytes.
    // `dataBytes` must be just what the writer puts between header and trailer.
    constexpr int64_t kStartLine = 11;  // "beginimage" and its end belong to the binary part
    return {
        {"AppName", GetVersionString()},
        {"DocTitle", CommentText(title)},
        {"CreationDate", CreationDate()},
        {"BoundingBox", FormatBoundingBox(image, false)},
        {"HiresBoundingBox", FormatBoundingBox(image, true)},
        {"DocumentProcessColors",
         image.kind == PixelKind::Cmyk ? " Cyan Magenta Yellow Black" : std::string()},
        {"Cols", std::to_string(image.width)},
        {"Rows", std::to_string(image.height)},
        {"Resolution", std::to_string(image.xResolution)},
        {"ImageSizeP11", std::to_string(dataBytes + kStartLine)},
    };
}

// Each line starts with "% ", which makes it a comment. 33 bytes give one full line and a second
// one with a single byte; no bytes give no line at all.
void AppendHexLines(std::string& text, std::span<const uint8_t> bytes) {
    constexpr size_t kBytesInLine = 32;
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (i % kBytesInLine == 0) text += i == 0 ? "% " : "\r\n% ";
        text += FormatHexByte(bytes[i]);
    }
    if (!bytes.empty()) text += "\r\n";
}

std::string BuildIccProfileBlock(std::span<const uint8_t> profile) {
    if (profile.empty()) return {};
    // A plain string, so both percent signs reach the file, unlike those passed to Format.
    std::string text = "%%BeginICCProfile: (Photoshop Profile) -1 Hex\r\n";
    AppendHexLines(text, profile);
    return text + "%%EndICCProfile\r\n";
}

// As comments; empty when there is nothing to say.
std::string BuildImageResourceBlock(std::span<const uint8_t> records) {
    if (records.empty()) return {};
    // Format turns the two percent signs into one, which matches the "%EndPhotoshop" below. The
    // number counts the bytes of the records, not the hex digits.
    std::string text = Format("%%BeginPhotoshop: %8ld\r\n", static_cast<long>(records.size()));
    AppendHexLines(text, records);
    return text + "%EndPhotoshop\r\n";
}

std::string BuildMaster(const char* name, const EpsDescription& image, std::string plates) {
    // Zero, because a master has no samples of its own behind its header; they belong to the
    // plates.
    Values values = CommonValues(image, image.fileName, 0);
    values.emplace_back("PlateFiles", std::move(plates));
    values.emplace_back("ImageResources", BuildImageResourceBlock(image.resources));
    values.emplace_back("ICCProfile", BuildIccProfileBlock(image.profile));
    return FillTemplate(name, values);
}

struct ColorSpace {
    const char* mode;  // as Photoshop numbers them
    const char* space;
    const char* decode;
};
ColorSpace GetColorSpace(PixelKind kind) {
    switch (kind) {
        case PixelKind::Grey:
            return {"1", "/DeviceGray", "[0 1]"};
        case PixelKind::Lab:
            // For white, L is 100: (100 + 16) / 116 is 1, and a and b are 0. The matrix then gives
            // 1 for all three, and the cubes times the factors are just the white point. The
            // decode array maps samples 0 to 255, so 128 means an a or b of 0.
            return {"2",
                    "[/CIEBasedABC <<\n"
                    "            /RangeABC [0 100 -128 127 -128 127]\n"
                    "            /DecodeABC [{16 add 116 div} {500 div} {200 div}]\n"
                    "            /MatrixABC [1 1 1 1 0 0 0 0 -1]\n"
                    "            /DecodeLMN [{cube 0.9642 mul} {cube} {cube 0.8249 mul}]\n"
                    "            /WhitePoint [0.9642 1 0.8249] >>]",
                    "[0 100 -128 127 -128 127]"};
        // RGB. BuildEpsfHeader has dealt with CMYK before it asks for a colour space.
        default:
            return {"3", "/DeviceRGB", "[0 1 0 1 0 1]"};
    }
}

}  // namespace

std::string BuildEpsfHeader(const EpsDescription& image) {
    Values values = CommonValues(image, image.fileName, image.DataBytes());
    values.emplace_back("ImageResources", BuildImageResourceBlock(image.resources));
    values.emplace_back("ICCProfile", BuildIccProfileBlock(image.profile));
    if (image.kind == PixelKind::Cmyk) {
        values.emplace_back("Channels", std::to_string(kProcessInks));
        return FillTemplate("epsf_inks.txt", values);
    }
    const ColorSpace space = GetColorSpace(image.kind);
    // This is the number of the mode and not of the planes: Lab says 2 here, while "Planes" below
    // has the real count.
    values.emplace_back("Channels", space.mode);
    values.emplace_back("Planes", std::to_string(image.Planes()));
    values.emplace_back("ColorSpace", space.space);
    values.emplace_back("Decode", space.decode);
    return FillTemplate("epsf_planes.txt", values);
}

std::string BuildDcs2MasterHeader(const EpsDescription& image,
                                  std::span<const PlatePlace, kProcessInks> plates) {
    std::string lines;
    for (size_t ink = 0; ink < plates.size(); ++ink) {
        // Zeros fill both numbers up to a fixed width, so a text built with empty places is as
        // long as the final one. WriteSingleDcs relies on that to find out where the first plate
        // starts.
        lines += Format("%%%%PlateFile: (%s) EPS #%011lld %012lld\r", kInkNames[ink],
                        static_cast<long long>(plates[ink].position),
                        static_cast<long long>(plates[ink].size));
    }
    return BuildMaster("dcs2_master.txt", image, std::move(lines));
}

std::string BuildDcs1MasterHeader(const EpsDescription& image,
                                  std::span<const std::string, kProcessInks> plateFiles) {
    std::string lines;
    for (size_t ink = 0; ink < plateFiles.size(); ++ink) {
        lines += std::string("%%PlateFile: (") + kInkNames[ink] + ") EPS Local " +
                 CommentText(plateFiles[ink]) + '\r';
    }
    // A second loop, so that all four "PlateFile" lines stand before the first line like
    // "%%CyanPlate:".
    for (size_t ink = 0; ink < plateFiles.size(); ++ink)
        lines +=
            std::string("%%") + kInkNames[ink] + "Plate: " + CommentText(plateFiles[ink]) + '\r';
    return BuildMaster("dcs1_master.txt", image, std::move(lines));
}

std::string BuildPlateHeader(const EpsDescription& image, const std::string& title) {
    return FillTemplate("plate.txt", CommonValues(image, title, image.PlaneBytes()));
}

// `ink` must be from 0 to 3. Line breaks in the name are left in; CommonValues replaces them when
// the title goes into a header.
std::string GetPlateTitle(const std::string& masterFile, int ink) {
    return masterFile + " (" + kInkNames[ink] + ")";
}

}  // namespace qm
