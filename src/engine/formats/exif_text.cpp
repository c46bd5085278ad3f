#include "engine/formats/exif_text.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kUnknownId = 8083;
constexpr size_t kMaxTextLength = 255;

struct TagGroup {
    std::string_view name;
    uint16_t group;
    uint32_t color;
};
constexpr TagGroup kGroups[] = {
    {"main", 0, 0xE0FFFF},
    {"exif", kTagExifIfd, 0xE0FFE0},
    {"gps", kTagGpsIfd, 0xFFE0E0},
    {"pim", kTagPrintIm, 0xFFFFE0},
};

std::vector<std::string> SplitAt(const std::string& line, char separator) {
    std::vector<std::string> pieces;
    for (size_t start = 0; start <= line.size();) {
        const size_t end = std::min(line.find(separator, start), line.size());
        pieces.push_back(line.substr(start, end - start));
        start = end + 1;
    }
    return pieces;
}

int ToInt(const std::string& text) { return static_cast<int>(ParseInteger(text).value_or(0)); }

std::string WithoutQuotes(const std::string& text) {
    return text.size() >= 2 ? text.substr(1, text.size() - 2) : std::string{};
}

std::vector<ExifTagRow> LoadRows() {
    std::vector<ExifTagRow> rows;
    std::ifstream file(ResourceFolder() + "/exif/tags.txt");
    for (std::string line; std::getline(file, line);) {
        std::vector<std::string> columns = SplitAt(line, '\t');
        if (line.empty() || line[0] == '#' || columns.size() < 5) continue;
        columns.resize(8);
        const auto* group = std::find_if(std::begin(kGroups), std::end(kGroups),
                                         [&](const TagGroup& g) { return g.name == columns[0]; });
        if (group == std::end(kGroups)) continue;
        ExifTagRow row;
        const auto number = static_cast<uint16_t>(ToInt(columns[1]));
        const bool isMain = group->group == 0;
        row.group = isMain ? number : group->group;
        row.tag = isMain ? 0 : number;
        row.labelId = static_cast<uint16_t>(ToInt(columns[2]));
        row.valueType = static_cast<uint16_t>(ToInt(columns[3]));
        row.color = group->color;
        row.format = columns[4];
        row.before = WithoutQuotes(columns[5]);
        row.after = WithoutQuotes(columns[6]);
        for (const std::string& name : SplitAt(columns[7], ' ')) {
            const size_t colon = name.find(':');
            if (colon != std::string::npos)
                row.names.emplace_back(name.substr(0, colon), ToInt(name.substr(colon + 1)));
        }
        rows.push_back(std::move(row));
    }
    return rows;
}

// Puts pieces together, with a separator between them, as long as there is room.
class TextPieces {
 public:
    explicit TextPieces(std::string_view separator) : m_separator(separator) {}
    bool Add(const std::string& piece) {
        const std::string addition =
            m_text.empty() ? piece : std::string(m_separator).append(piece);
        if (m_text.size() + addition.size() > kMaxTextLength) return false;
        m_text += addition;
        return true;
    }
    std::string Take() { return std::move(m_text); }

 private:
    std::string_view m_separator;
    std::string m_text;
};

template <class Number>
std::string NumbersText(std::span<const uint8_t> data) {
    TextPieces text(",");
    for (size_t at = 0; at + sizeof(Number) <= data.size(); at += sizeof(Number)) {
        if (!text.Add(std::to_string(*ReadField<Number>(data, at)))) break;
    }
    return text.Take();
}

template <class Number>
std::string FractionsText(std::span<const uint8_t> data, TagTextStyle style, int decimals) {
    TextPieces text(",");
    for (size_t at = 0; at + 2 * sizeof(Number) <= data.size(); at += 2 * sizeof(Number)) {
        int64_t numerator = *ReadField<Number>(data, at);
        int64_t denominator = *ReadField<Number>(data, at + sizeof(Number));
        std::string piece;
        if (style == TagTextStyle::kDecimal && denominator != 0) {
            piece = FormatDecimal(static_cast<double>(numerator) / static_cast<double>(denominator),
                                  decimals);
        } else {
            while (style == TagTextStyle::kReduced && numerator != 0 && denominator != 0 &&
                   numerator % 10 == 0 && denominator % 10 == 0) {
                numerator /= 10;
                denominator /= 10;
            }
            piece = std::to_string(numerator) + "/" + std::to_string(denominator);
        }
        if (!text.Add(piece)) break;
    }
    return text.Take();
}

std::string CharactersText(std::span<const uint8_t> data) {
    TextPieces text("");
    for (const uint8_t byte : data) {
        const bool isPlain = byte >= 32 && byte <= 127;
        if (!text.Add(isPlain ? std::string(1, static_cast<char>(byte))
                              : "\\" + std::to_string(byte)))
            break;
    }
    return text.Take();
}

// Apertures are stored as the logarithm of the f-number.
std::string FormatFNumber(const TagValue& value) {
    if (value.data.size() != 8 || (value.type != kTiffRational && value.type != kTiffSRational))
        return {};
    const double numerator = value.type == kTiffRational ? *ReadField<uint32_t>(value.data, 0)
                                                         : *ReadField<int32_t>(value.data, 0);
    const double denominator = value.type == kTiffRational ? *ReadField<uint32_t>(value.data, 4)
                                                           : *ReadField<int32_t>(value.data, 4);
    const double logarithm = denominator == 0 ? 0 : numerator / denominator;
    return " (F " + FormatDecimal(std::exp2(logarithm / 2), 1) + ")";
}

std::string FormatComponents(const std::string& digits) {
    constexpr std::string_view kNames[] = {"Y", "Cb", "Cr", "R", "G", "B"};
    std::string text;
    for (const char digit : digits) {
        if (digit >= '1' && digit <= '6') text += kNames[digit - '1'];
    }
    return text;
}

std::string NameOf(const ExifTagRow& row, const std::string& value) {
    const auto find = [&](const std::string& key) {
        return std::find_if(row.names.begin(), row.names.end(),
                            [&](const auto& name) { return name.first == key; });
    };
    auto found = find(value);
    if (found == row.names.end()) found = find("else");
    return found != row.names.end() ? LoadString(found->second)
                                    : value + " (" + LoadString(kUnknownId) + ")";
}

// Which settings a camera used for its automatic corrections.
std::string ModeText(int mode) {
    constexpr int kOff = 8170;
    constexpr int kPreset = 8171;
    constexpr int kCustom = 8172;
    constexpr int kReserved = 8173;
    const int name = mode == 0 ? kOff : mode <= 11 ? kPreset : mode == 255 ? kCustom : kReserved;
    return std::to_string(mode) + " (" + LoadString(name) + ")";
}

std::string FormatByRow(const ExifTagRow& row, const TagValue& value) {
    const auto byte = [&](size_t at) {
        return int{ReadField<uint8_t>(value.data, at).value_or(0)};
    };
    const std::string& format = row.format;
    if (format == "characters") return FormatTagValue(value, TagTextStyle::kCharacters);
    if (format == "reduced") return FormatTagValue(value, TagTextStyle::kReduced);
    if (format.starts_with("decimal"))
        return FormatTagValue(value, TagTextStyle::kDecimal, format.back() - '0');
    if (format == "aperture")
        return FormatTagValue(value, TagTextStyle::kDecimal, 1) + FormatFNumber(value);
    if (format == "components")
        return FormatComponents(FormatTagValue(value, TagTextStyle::kPlain));
    if (format.starts_with("bytes")) {
        std::string text = std::to_string(byte(0));
        for (size_t i = 1; i < static_cast<size_t>(format.back() - '0'); ++i)
            text += ", " + std::to_string(byte(i));
        return text;
    }
    if (format == "gamma") {  // two numbers in tenths
        const auto tenths = [&](size_t at) {
            return FormatDecimal(ReadField<uint16_t>(value.data, at).value_or(0) / 10.0, 1);
        };
        return tenths(0) + " / " + tenths(2);
    }
    if (format == "mode") return ModeText(byte(0));
    if (format == "switches") {
        const auto name = [&](size_t at) { return NameOf(row, std::to_string(byte(at))); };
        return "R: " + name(0) + " / G: " + name(1) + " / B: " + name(2);
    }
    return FormatTagValue(value, TagTextStyle::kPlain);
}

}  // namespace

const std::vector<ExifTagRow>& ExifTagRows() {
    static const std::vector<ExifTagRow> kRows = LoadRows();
    return kRows;
}

std::vector<ImageTagRequest> ExifTagRequests() {
    std::vector<ImageTagRequest> requests;
    for (const ExifTagRow& row : ExifTagRows())
        requests.push_back({row.group, row.tag, {row.valueType, {}}});
    return requests;
}

std::string FormatTagValue(const TagValue& value, TagTextStyle style, int decimals) {
    const std::vector<uint8_t>& data = value.data;
    switch (value.type) {
        case kTiffByte:
        case kTiffUndefined:
            return style == TagTextStyle::kCharacters ? CharactersText(data)
                                                      : NumbersText<uint8_t>(data);
        case kTiffAscii:
            return CutText(std::string(data.begin(), std::ranges::find(data, 0)), kMaxTextLength);
        case kTiffShort:
            return NumbersText<uint16_t>(data);
        case kTiffLong:
            return NumbersText<uint32_t>(data);
        case kTiffSLong:
            return NumbersText<int32_t>(data);
        case kTiffRational:
            return FractionsText<uint32_t>(data, style, decimals);
        case kTiffSRational:
            return FractionsText<int32_t>(data, style, decimals);
        default:
            return {};
    }
}

ExifTagText FormatExifTagText(const ImageTagRequest& tag) {
    const std::vector<ExifTagRow>& rows = ExifTagRows();
    const auto row = std::find_if(rows.begin(), rows.end(), [&](const ExifTagRow& candidate) {
        return candidate.group == tag.group && candidate.tag == tag.tag;
    });
    if (row == rows.end()) return {};
    std::string value = FormatByRow(*row, tag.value);
    if (!row->names.empty() && row->format != "switches") value = NameOf(*row, value);
    return {row->labelId == 0 ? std::string{} : LoadString(row->labelId),
            row->before + value + row->after};
}

}  // namespace qm
