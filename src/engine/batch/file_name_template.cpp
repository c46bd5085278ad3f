#include "engine/batch/file_name_template.h"

#include <algorithm>
#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/base/text/number_text.h"

namespace qm {
namespace {

int NumberIn(std::string_view text) {
    const std::optional<int64_t> value = ParseInteger(text);
    return value ? static_cast<int>(std::clamp<int64_t>(*value, INT32_MIN, INT32_MAX)) : 0;
}

// Like substr, but empty when the text is too short.
std::string_view Piece(std::string_view text, size_t from, size_t count = std::string_view::npos) {
    return from < text.size() ? text.substr(from, count) : std::string_view();
}

// Nothing for an unknown token.
std::optional<TemplateToken> ParseTemplateToken(std::string_view token) {
    const char family = token.size() > 1 ? token[1] : '\0';
    const char member = token.size() > 2 ? token[2] : '\0';
    TemplateToken result;
    if (family == 'n') {
        result.kind = TemplateToken::Text;
        result.text = Piece(token, 3);
    } else if (family == 'I' && member == 'x') {
        result.kind = TemplateToken::Index;
        result.digits = std::max(NumberIn(Piece(token, 3, 2)), 0);
        // The start may have any length; the step is the last two characters, after a "-".
        if (token.size() > 9) result.start = NumberIn(token.substr(6, token.size() - 9));
        if (token.size() > 1) result.step = NumberIn(token.substr(token.size() - 2));
    } else if (family == 'I' && member == 't') {
        result.kind = TemplateToken::OldIndex;
    } else if (family == 'o' && member == 'N') {
        result.kind = TemplateToken::OldLetters;
        result.digits = std::max(NumberIn(Piece(token, 3, 2)), 0);
    } else if (family == 'o' && member == 'F') {
        result.kind = TemplateToken::FolderName;
    } else if (family != 'I' && family != 'o') {
        return std::nullopt;
    }
    return result;
}

// Zeros stand between the sign and the digits and count for the width, as the sign does.
std::string PadNumber(int64_t number, int width) {
    std::string digits = std::to_string(number < 0 ? -number : number);
    const size_t places = static_cast<size_t>(std::max(width - (number < 0 ? 1 : 0), 0));
    if (digits.size() < places) digits.insert(0, places - digits.size(), '0');
    return number < 0 ? "-" + digits : digits;
}

std::string_view FirstLetters(std::string_view text, int count) {
    size_t end = 0;
    for (; end < text.size(); ++end) {
        const bool startsLetter = (text[end] & 0xC0) != 0x80;
        if (startsLetter && count-- == 0) break;
    }
    return text.substr(0, end);
}

// An extension has one to four characters.
void SplitOldName(std::string_view name, std::string_view& base, std::string_view& extension) {
    base = name;
    extension = {};
    for (size_t length = 4; length > 0; --length) {
        if (name.size() <= length || name[name.size() - length - 1] != '.') continue;
        base = name.substr(0, name.size() - length - 1);
        extension = name.substr(name.size() - length);
        return;
    }
}

std::string_view FirstNumber(std::string_view text) {
    constexpr std::string_view kDigits = "0123456789";
    const size_t start = text.find_first_of(kDigits);
    if (start == std::string_view::npos) return "0";
    return text.substr(start, text.find_first_not_of(kDigits, start) - start);
}

std::string_view LastFolder(std::string_view path) {
    if (path.ends_with('/')) path.remove_suffix(1);
    return path.substr(path.rfind('/') + 1);
}

}  // namespace

std::vector<TemplateToken> ParseFileNameTemplate(std::string_view text) {
    std::vector<TemplateToken> tokens;
    size_t start = text.find('%');
    while (start < text.size()) {
        if (Piece(text, start + 1).starts_with('%')) {
            start = text.find('%', start + 2);
            continue;
        }
        const size_t end = text.find('%', start + 1);
        std::optional<TemplateToken> token = ParseTemplateToken(text.substr(start, end - start));
        if (!token) break;
        tokens.push_back(std::move(*token));
        start = end;
    }
    return tokens;
}

std::string FormatTemplateToken(const TemplateToken& token) {
    const std::string digits = PadNumber(token.digits, 2);
    switch (token.kind) {
        case TemplateToken::OldLetters:
            return "%oN" + digits;
        case TemplateToken::Text:
            return "%nW" + token.text;
        case TemplateToken::Index:
            return "%Ix" + digits + "-" + std::to_string(token.start) + "-" +
                   PadNumber(token.step, 2);
        case TemplateToken::OldIndex:
            return "%It";
        case TemplateToken::FolderName:
            return "%oF";
        case TemplateToken::Ignored:
            break;
    }
    return {};
}

BatchNamingOptions GetBatchNamingOptions(const GeneralSettings& settings) {
    BatchNamingOptions options;
    options.resetPerBatch = settings.saveFileResetFileExtID != 0;
    options.counterOffset = static_cast<int16_t>(settings.saveFileSaveFileExtID);
    options.zeroPadding = settings.saveFileDoPadding != 0;
    options.useImageNumber = settings.generalAppendImageNoBatch != 0;
    options.ignoreFrameNames = settings.saveFileIgnoreFrameNames != 0;
    return options;
}

void SetBatchNamingOptions(const BatchNaming& naming, GeneralSettings& settings) {
    settings.saveFileResetFileExtID = naming.resetPerBatch;
    settings.saveFileSaveFileExtID = static_cast<uint16_t>(naming.counterOffset);
    settings.saveFileDoPadding = naming.zeroPadding;
    settings.generalAppendImageNoBatch = naming.useImageNumber;
    settings.saveFileIgnoreFrameNames = naming.ignoreFrameNames;
}

std::string BuildNameFromTemplate(int counter, const BatchNamingOptions& options) {
    const int signWidth = counter < 0 ? 1 : 0;
    const auto format = [&](int digits) {
        return PadNumber(counter, options.zeroPadding ? digits + signWidth : 0);
    };
    std::string name;
    bool hasIndex = false;
    for (const TemplateToken& token : ParseFileNameTemplate(options.name)) {
        if (token.kind == TemplateToken::Text) name += token.text;
        if (token.kind == TemplateToken::Index) {
            name += format(token.digits);
            hasIndex = true;
        }
    }
    if (name.empty()) name = SplitPath(options.name).name;
    if (!hasIndex) name += format(4);
    return name;
}

RenameNameBuilder::RenameNameBuilder(std::string_view nameTemplate)
    : m_tokens(ParseFileNameTemplate(nameTemplate)), m_hasTemplate(!nameTemplate.empty()) {
    size_t position = 0;
    for (const TemplateToken& token : m_tokens) {
        if (token.kind != TemplateToken::Index || position == m_counters.size()) continue;
        m_counters[position++] = token.start;
    }
}

std::string RenameNameBuilder::Build(std::string_view oldName, std::string_view sourceFolder) {
    if (oldName.empty() || !m_hasTemplate) return std::string(oldName);
    std::string_view base;
    std::string_view extension;
    SplitOldName(oldName, base, extension);
    std::string name;
    size_t position = 0;
    for (const TemplateToken& token : m_tokens) {
        switch (token.kind) {
            case TemplateToken::OldLetters:
                name += FirstLetters(base, token.digits);
                break;
            case TemplateToken::Text:
                name += token.text;
                break;
            case TemplateToken::Index: {
                int64_t& counter = m_counters[std::min(position++, m_counters.size() - 1)];
                name += PadNumber(counter, token.digits);
                counter += token.step;
                break;
            }
            case TemplateToken::OldIndex:
                name += FirstNumber(base);
                break;
            case TemplateToken::FolderName:
                name += LastFolder(sourceFolder);
                break;
            case TemplateToken::Ignored:
                break;
        }
    }
    return name + "." + std::string(extension);
}

bool IsRefusedInNameParts(char c) {
    return std::string_view("\"*/:<>?\\|%").find(c) != std::string_view::npos;
}

std::string RemoveRefusedCharacters(std::string_view text) {
    std::string result(text);
    std::erase_if(result, IsRefusedInNameParts);
    return result;
}

}  // namespace qm
