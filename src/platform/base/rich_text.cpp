#include "platform/base/rich_text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

namespace qm {
namespace {

constexpr size_t kMaxDepth = 200;  // of nested groups; deeper ones are read as their parent

// Windows-1252 from 0x80 to 0x9F; 0 where it has no character.
constexpr std::array<char16_t, 32> kHighAnsi = {
    0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

void AppendUtf8(std::string& text, uint32_t character) {
    const auto add = [&](uint32_t byte) { text += static_cast<char>(byte); };
    if (character < 0x80) {
        add(character);
    } else if (character < 0x800) {
        add(0xC0 | character >> 6);
        add(0x80 | (character & 0x3F));
    } else if (character < 0x10000) {
        add(0xE0 | character >> 12);
        add(0x80 | (character >> 6 & 0x3F));
        add(0x80 | (character & 0x3F));
    } else {
        add(0xF0 | character >> 18);
        add(0x80 | (character >> 12 & 0x3F));
        add(0x80 | (character >> 6 & 0x3F));
        add(0x80 | (character & 0x3F));
    }
}

// Length and value of the UTF-8 character at the start; length 0 when there is none.
std::pair<size_t, uint32_t> ReadUtf8(std::string_view text) {
    const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
    if (text.empty()) return {0, 0};
    const uint8_t first = byte(0);
    if (first < 0x80) return {1, first};
    const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC2 ? 2 : 0;
    if (length == 0 || first > 0xF4 || text.size() < length) return {0, 0};
    uint32_t value = first & (0x7FU >> length);
    for (size_t i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return {0, 0};
        value = value << 6 | (byte(i) & 0x3F);
    }
    const uint32_t least = length == 4 ? 0x10000 : length == 3 ? 0x800 : 0x80;
    if (value < least || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000)) return {0, 0};
    return {length, value};
}

class RtfReader {
 public:
    explicit RtfReader(std::string_view rtf) : m_rtf(rtf) {}

    RichText Read() {
        m_groups.push_back({});
        m_text.paragraphs.emplace_back();
        while (m_at < m_rtf.size()) {
            const char c = m_rtf[m_at];
            if (c == '{') {
                ++m_at;
                if (m_groups.size() < kMaxDepth) {
                    m_groups.push_back(m_groups.back());
                } else {
                    ++m_skippedGroups;
                }
            } else if (c == '}') {
                ++m_at;
                if (m_skippedGroups > 0) {
                    --m_skippedGroups;
                } else if (m_groups.size() > 2) {
                    EndGroup();
                } else {
                    break;  // the end of the text
                }
            } else if (c == '\\') {
                ReadControl();
            } else if (c == '\r' || c == '\n' || c == '\0') {
                ++m_at;
            } else {
                ReadCharacter();
            }
        }
        Finish();
        return std::move(m_text);
    }

 private:
    enum class Part { kText, kFonts, kColors, kNothing };
    struct Group {
        Part part = Part::kText;
        RichFormat format{.face = {}, .points = 12};
        int font = -1;  // -1: the default font
        RichAlign align = RichAlign::kLeft;
        int fallbackLength = 1;  // characters that stand for a \u where it isn't known
    };

    void EndGroup() {
        if (m_groups.back().part == Part::kFonts) EndFont();
        m_groups.pop_back();
    }

    void ReadCharacter() {
        const auto [length, character] = ReadUtf8(m_rtf.substr(m_at));
        if (length > 0) {
            Put(character);
            m_at += length;
        } else {
            PutAnsi(static_cast<uint8_t>(m_rtf[m_at++]));
        }
    }

    void PutAnsi(uint8_t byte) {
        const uint32_t character = byte >= 0x80 && byte < 0xA0 ? kHighAnsi[byte - 0x80] : byte;
        if (character) Put(character);
    }

    void Put(uint32_t character) {
        if (m_fallback > 0) {
            --m_fallback;
            return;
        }
        const Group& group = m_groups.back();
        switch (group.part) {
            case Part::kFonts:
                if (character == ';') {
                    EndFont();
                } else {
                    AppendUtf8(m_fontName, character);
                }
                return;
            case Part::kColors:
                if (character == ';') m_colors.push_back(std::exchange(m_color, 0));
                return;
            case Part::kNothing:
                return;
            case Part::kText:
                break;
        }
        // Half of a pair: waits for the other one.
        if (character >= 0xD800 && character < 0xDC00) {
            m_highSurrogate = character;
            return;
        }
        if (character >= 0xDC00 && character < 0xE000) {
            const uint32_t high = std::exchange(m_highSurrogate, 0);
            if (!high) return;
            character = 0x10000 + ((high - 0xD800) << 10) + (character - 0xDC00);
        }
        std::vector<RichRun>& runs = m_text.paragraphs.back().runs;
        const RichFormat format = CurrentFormat();
        if (runs.empty() || runs.back().format != format) runs.push_back({{}, format});
        AppendUtf8(runs.back().text, character);
        m_text.paragraphs.back().align = group.align;
    }

    RichFormat CurrentFormat() const {
        const Group& group = m_groups.back();
        RichFormat format = group.format;
        const auto font = m_fonts.find(group.font < 0 ? m_defaultFont : group.font);
        format.face = font == m_fonts.end() || font->second.empty() ? "Arial" : font->second;
        return format;
    }

    void EndParagraph() {
        RichParagraph& paragraph = m_text.paragraphs.back();
        paragraph.align = m_groups.back().align;
        if (paragraph.runs.empty()) paragraph.runs.push_back({{}, CurrentFormat()});
        m_text.paragraphs.emplace_back();
    }

    // The last \par ends the text and begins no paragraph of its own.
    void Finish() {
        if (m_text.paragraphs.size() > 1 && m_text.paragraphs.back().runs.empty()) {
            m_text.paragraphs.pop_back();
        } else if (m_text.paragraphs.back().runs.empty()) {
            m_text.paragraphs.back().runs.push_back({{}, CurrentFormat()});
        }
    }

    void EndFont() {
        if (m_fontNumber >= 0 && !m_fontName.empty()) m_fonts[m_fontNumber] = m_fontName;
        m_fontName.clear();
        m_fontNumber = -1;
    }

    void ReadControl() {
        ++m_at;  // the backslash
        if (m_at >= m_rtf.size()) return;
        const char first = m_rtf[m_at];
        if (!IsLetter(first)) {
            ++m_at;
            ReadSymbol(first);
            return;
        }
        const size_t start = m_at;
        while (m_at < m_rtf.size() && IsLetter(m_rtf[m_at])) ++m_at;
        const std::string_view word = m_rtf.substr(start, m_at - start);
        const bool isNegative = m_at < m_rtf.size() && m_rtf[m_at] == '-';
        if (isNegative) ++m_at;
        int value = 0;
        bool hasValue = false;
        for (; m_at < m_rtf.size() && m_rtf[m_at] >= '0' && m_rtf[m_at] <= '9'; ++m_at) {
            value = std::min(value * 10 + (m_rtf[m_at] - '0'), 100'000'000);
            hasValue = true;
        }
        if (m_at < m_rtf.size() && m_rtf[m_at] == ' ') ++m_at;
        Apply(word, isNegative ? -value : value, hasValue);
    }

    static bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

    void ReadSymbol(char symbol) {
        switch (symbol) {
            case '\'': {
                int value = 0;
                for (int i = 0; i < 2 && m_at < m_rtf.size(); ++i, ++m_at) {
                    const char c = m_rtf[m_at] | 0x20;
                    const int digit = c >= '0' && c <= '9'   ? c - '0'
                                      : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                                             : 0;
                    value = value * 16 + digit;
                }
                return PutAnsi(static_cast<uint8_t>(value));
            }
            case '*':
                m_groups.back().part = Part::kNothing;
                return;
            case '~':
                return Put(0xA0);
            case '_':
                return Put(0x2011);
            case '-':
                return;
            case '\r':
            case '\n':
                return EndParagraph();
            default:
                return Put(static_cast<uint8_t>(symbol));
        }
    }

    void Apply(std::string_view word, int value, bool hasValue) {
        Group& group = m_groups.back();
        const bool on = !hasValue || value != 0;
        static const std::map<std::string_view, uint32_t> kCharacters = {
            {"tab", '\t'},      {"line", '\n'},        {"lquote", 0x2018},
            {"rquote", 0x2019}, {"ldblquote", 0x201C}, {"rdblquote", 0x201D},
            {"bullet", 0x2022}, {"endash", 0x2013},    {"emdash", 0x2014}};
        static const std::map<std::string_view, RichAlign> kAlignments = {
            {"ql", RichAlign::kLeft},
            {"qc", RichAlign::kCenter},
            {"qr", RichAlign::kRight},
            {"qj", RichAlign::kJustify}};
        if (word == "par") {
            if (group.part == Part::kText) EndParagraph();
        } else if (word == "pard") {
            group.align = RichAlign::kLeft;
        } else if (word == "plain") {
            group.format = Group().format;
            group.font = -1;
        } else if (word == "f") {
            (group.part == Part::kFonts ? m_fontNumber : group.font) = value;
        } else if (word == "fs") {
            group.format.points = std::clamp(value / 2.0, 1.0, 1000.0);
        } else if (word == "b") {
            group.format.bold = on;
        } else if (word == "i") {
            group.format.italic = on;
        } else if (word == "ul") {
            group.format.underline = on;
        } else if (word == "ulnone") {
            group.format.underline = false;
        } else if (word == "cf") {
            const bool known = value > 0 && static_cast<size_t>(value) < m_colors.size();
            group.format.color = known ? m_colors[value] : 0;
        } else if (word == "red") {
            m_color |= RGB(std::clamp(value, 0, 255), 0, 0);
        } else if (word == "green") {
            m_color |= RGB(0, std::clamp(value, 0, 255), 0);
        } else if (word == "blue") {
            m_color |= RGB(0, 0, std::clamp(value, 0, 255));
        } else if (word == "deff") {
            m_defaultFont = value;
        } else if (word == "uc") {
            group.fallbackLength = std::clamp(value, 0, 100);
        } else if (word == "u") {
            m_fallback = 0;
            Put(static_cast<uint16_t>(value));
            m_fallback = group.fallbackLength;
        } else if (word == "fonttbl") {
            group.part = Part::kFonts;
        } else if (word == "colortbl") {
            group.part = Part::kColors;
        } else if (word == "stylesheet" || word == "info" || word == "pict" || word == "object" ||
                   word == "header" || word == "footer" || word == "footnote") {
            group.part = Part::kNothing;
        } else if (const auto align = kAlignments.find(word); align != kAlignments.end()) {
            group.align = align->second;
        } else if (const auto character = kCharacters.find(word); character != kCharacters.end()) {
            Put(character->second);
        }
    }

    std::string_view m_rtf;
    size_t m_at = 0;
    RichText m_text;
    std::vector<Group> m_groups;
    size_t m_skippedGroups = 0;
    std::map<int, std::string> m_fonts;
    std::vector<COLORREF> m_colors;  // the first one stands for "automatic"
    COLORREF m_color = 0;
    int m_defaultFont = 0;
    int m_fontNumber = -1;
    std::string m_fontName;
    int m_fallback = 0;
    uint32_t m_highSurrogate = 0;
};

void WriteText(std::string& rtf, std::string_view text) {
    while (!text.empty()) {
        const auto [length, character] = ReadUtf8(text);
        text.remove_prefix(std::max<size_t>(length, 1));
        if (length == 0) continue;  // no character
        if (character == '\\' || character == '{' || character == '}') {
            rtf += '\\';
            rtf += static_cast<char>(character);
        } else if (character == '\n') {
            rtf += "\\line ";
        } else if (character == '\t') {
            rtf += "\\tab ";
        } else if (character < 0x80) {
            rtf += static_cast<char>(character);
        } else {
            const auto unit = [&](uint32_t value) {
                rtf += "\\u" + std::to_string(static_cast<int16_t>(value)) + "?";
            };
            if (character < 0x10000) {
                unit(character);
            } else {
                unit(0xD800 + ((character - 0x10000) >> 10));
                unit(0xDC00 + (character & 0x3FF));
            }
        }
    }
}

// The value's place in the list, where it is put when it is new.
template <class Value>
size_t IndexOf(std::vector<Value>& list, const Value& value) {
    const auto found = std::find(list.begin(), list.end(), value);
    if (found != list.end()) return static_cast<size_t>(found - list.begin());
    list.push_back(value);
    return list.size() - 1;
}

void WriteFormat(std::string& rtf, const RichFormat& format, size_t font, size_t color) {
    rtf += "\\f" + std::to_string(font) + "\\fs" +
           std::to_string(static_cast<int>(std::lround(format.points * 2)));
    rtf += format.bold ? "\\b" : "\\b0";
    rtf += format.italic ? "\\i" : "\\i0";
    rtf += format.underline ? "\\ul" : "\\ulnone";
    rtf += "\\cf" + std::to_string(color) + " ";
}

}  // namespace

std::optional<RichText> ParseRtf(std::string_view rtf) {
    if (!rtf.starts_with("{\\rtf")) return std::nullopt;
    return RtfReader(rtf).Read();
}

std::string WriteRtf(const RichText& text) {
    std::vector<std::string> fonts;
    std::vector<COLORREF> colors = {0};  // 0 is "automatic", which is black
    std::string body;
    for (const RichParagraph& paragraph : text.paragraphs) {
        constexpr const char* kAlignments[] = {"\\ql", "\\qc", "\\qr", "\\qj"};
        body += std::string("\\pard") + kAlignments[static_cast<int>(paragraph.align)];
        for (const RichRun& run : paragraph.runs) {
            WriteFormat(body, run.format, IndexOf(fonts, run.format.face),
                        IndexOf(colors, run.format.color));
            WriteText(body, run.text);
        }
        body += "\\par\n";
    }
    std::string rtf = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl";
    for (size_t i = 0; i < fonts.size(); ++i) {
        rtf += "{\\f" + std::to_string(i) + "\\fnil ";
        WriteText(rtf, fonts[i]);
        rtf += ";}";
    }
    rtf += "}{\\colortbl ;";
    for (size_t i = 1; i < colors.size(); ++i) {
        rtf += "\\red" + std::to_string(GetRValue(colors[i])) + "\\green" +
               std::to_string(GetGValue(colors[i])) + "\\blue" +
               std::to_string(GetBValue(colors[i])) + ";";
    }
    return rtf + "}\n" + body + "}";
}

std::string PlainText(const RichText& text) {
    std::string plain;
    for (size_t i = 0; i < text.paragraphs.size(); ++i) {
        if (i > 0) plain += '\n';
        for (const RichRun& run : text.paragraphs[i].runs) plain += run.text;
    }
    return plain;
}

}  // namespace qm
