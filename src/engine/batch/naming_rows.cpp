#include "engine/batch/naming_rows.h"

#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kFirstIndexLabel = 2620;
constexpr int kUsualName = 488;
constexpr int kUsualDigits = 4;

// 0 for a fixed text.
int DigitsOfRow(const std::string& row) {
    for (int digits = 1; digits <= kMostIndexDigits; ++digits) {
        if (row == GetIndexLabel(digits)) return digits;
    }
    return 0;
}

std::string IndexToken(int digits, int counterOffset) {
    return FormatTemplateToken(
        {.kind = TemplateToken::Index, .digits = digits, .start = counterOffset, .step = 1});
}

std::string TextToken(const std::string& text) {
    return FormatTemplateToken({.kind = TemplateToken::Text, .text = text});
}

}  // namespace

std::string GetIndexLabel(int digits) { return LoadString(kFirstIndexLabel + digits - 1); }

std::vector<std::string> SplitNameIntoRows(const std::string& name) {
    std::vector<std::string> rows;
    bool hasIndex = false;
    for (const TemplateToken& token : ParseFileNameTemplate(name)) {
        if (rows.size() == kMostNamingRows) break;
        if (token.kind == TemplateToken::Text) rows.push_back(token.text);
        if (token.kind != TemplateToken::Index || token.digits < 1 ||
            token.digits > kMostIndexDigits) {
            continue;
        }
        rows.push_back(GetIndexLabel(token.digits));
        hasIndex = true;
    }
    if (rows.empty()) rows.push_back(name);
    if (!hasIndex) {
        if (rows.size() == kMostNamingRows) rows.pop_back();
        rows.push_back(GetIndexLabel(kUsualDigits));
    }
    return rows;
}

std::string JoinNamingRows(const std::vector<std::string>& rows, int counterOffset) {
    std::string name;
    for (const std::string& row : rows) {
        if (const int digits = DigitsOfRow(row)) {
            name += IndexToken(digits, counterOffset);
        } else if (!row.empty()) {
            name += TextToken(row);
        }
    }
    return name;
}

std::string RepairNamingRows(const std::vector<std::string>& rows, int counterOffset) {
    std::string name;
    bool hasText = false;
    for (const std::string& row : rows) {
        if (const int digits = DigitsOfRow(row)) {
            name += IndexToken(digits, counterOffset);
        } else if (!hasText) {
            name += TextToken(LoadString(kUsualName));
            hasText = true;
        }
    }
    return name;
}

}  // namespace qm
