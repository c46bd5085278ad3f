#include "engine/settings/pref_document.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>
#include <map>
#include <utility>
#include <vector>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/product_version.h"
#include "engine/base/text/number_text.h"
#include "engine/settings/resource_file.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// What belongs to a store that is only a copy ends with it, as its records do. By path.
std::map<std::string, std::string>& DocumentsOfCopies() {
    static std::map<std::string, std::string> documents;
    return documents;
}

constexpr std::string_view kLineEnd = "\r\n";
constexpr int64_t kLargestDocument = int64_t{64} << 20;
constexpr size_t kDeepestNesting = 100;

constexpr std::pair<char, std::string_view> kEscapes[] = {
    {'\n', "%0A"}, {'%', "%25"}, {'&', "%26"}, {',', "%2C"},  {'/', "%2F"}, {':', "%3A"},
    {';', "%3B"},  {'<', "%3C"}, {'>', "%3E"}, {'\\', "%5C"}, {'{', "%7B"}, {'}', "%7D"},
};

// A sign, digits and one point, up to the first other character.
double NumberInText(std::string_view text) {
    std::string digits;
    bool negative = false;
    bool hasSign = false;
    for (const char c : text) {
        if (c == '+' || c == '-') {
            if (std::exchange(hasSign, true)) break;
            negative = c == '-';
        } else if ((c >= '0' && c <= '9') || (c == '.' && digits.find('.') == std::string::npos)) {
            digits += c;
        } else {
            break;
        }
    }
    const double number = ParseNumber(digits).value_or(0);
    return negative ? -number : number;
}

template <class T>
std::string FormatNumber(T value) {
    std::string text = FormatStoredDecimal(value, 2);
    if (value == 0 || text.find_first_not_of("-0.") != std::string::npos) return text;
    char exact[1100];  // the smallest double has 1074 decimals
    const auto end = std::to_chars(exact, std::end(exact), value, std::chars_format::fixed);
    return std::string(exact, end.ptr);
}

bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }

void AppendElement(const PrefNode& node, size_t depth, std::string& text) {
    const std::string indent(depth, '\t');
    text.append(indent).append("<").append(node.Name()).append(">").append(kLineEnd);
    if (node.HasValue()) {
        text.append(indent).append("\t").append(escapePrefValue(node.Text())).append(kLineEnd);
    }
    for (const PrefNode& child : node.Children()) AppendElement(child, depth + 1, text);
    text.append(indent).append("</").append(node.Name()).append(">").append(kLineEnd);
}

std::string CreationTime() {
    const time_t now = time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    char text[80];
    std::snprintf(text, sizeof text, "%02d.%02d.%04d %02d:%02d:%02d", local.tm_mday,
                  local.tm_mon + 1, local.tm_year + 1900, local.tm_hour, local.tm_min,
                  local.tm_sec);
    return text;
}

}  // namespace

const PrefNode* PrefNode::Find(std::string_view name) const {
    const auto found = std::ranges::find(m_children, name, &PrefNode::m_name);
    return found == m_children.end() ? nullptr : &*found;
}

void PrefNode::SetText(std::string_view text) {
    m_text = text;
    m_number = ToUpperAscii(text.substr(0, 4)) == "TRUE" ? 1 : NumberInText(text);
    m_hasValue = true;
}

void PrefNode::SetBool(uint8_t value) {
    if (value > 1) return SetNumber(static_cast<double>(value));
    SetText(value ? "TRUE" : "FALSE");
}

void PrefNode::SetNumber(double value) {
    m_text = FormatNumber(value);
    m_number = value;
    m_hasValue = true;
}

void PrefNode::SetNumber(float value) {
    m_text = FormatNumber(value);
    m_number = value;
    m_hasValue = true;
}

int64_t PrefNode::WholeNumber() const {
    constexpr double kLimit = 9223372036854775808.0;  // 2 to the power of 63
    return std::fabs(m_number) < kLimit ? static_cast<int64_t>(m_number) : 0;
}

PrefResult addPrefChild(PrefNode& parent, std::string_view name, Repeats repeats) {
    if (name.empty()) return PrefResult::NoName;
    if (repeats == Repeats::kRefused && parent.Find(name)) return PrefResult::NameTaken;
    if (parent.m_children.size() >= PrefNode::kMaximumChildren) return PrefResult::Full;
    parent.m_children.emplace_back(name);
    return PrefResult::Done;
}

PrefResult addPrefChildString(PrefNode& parent, std::string_view name, std::string_view text) {
    const PrefResult result = addPrefChild(parent, name);
    if (result == PrefResult::Done) parent.Last().SetText(text);
    return result;
}

PrefResult addPrefChildBool(PrefNode& parent, std::string_view name, uint8_t value) {
    const PrefResult result = addPrefChild(parent, name);
    if (result == PrefResult::Done) parent.Last().SetBool(value);
    return result;
}

std::string PrefDocument::Format() const {
    std::string text;
    const std::string lines[] = {
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>",
        "",
        "<!DOCTYPE " + root.Name() + ">",
        "",
        "<!-- XML Preference file, written by Quillomere " + GetFileVersionText() + ".-->",
        "<!-- Changes made by hand may be lost when the program saves its settings.-->",
        "<!-- File created on " + CreationTime() + "-->",
        "",
    };
    for (const std::string& line : lines) text.append(line).append(kLineEnd);
    AppendElement(root, 0, text);
    return text;
}

PrefResult PrefDocument::SaveAs(const std::string& path) const {
    return SaveFileAtomically(path, Format()) ? PrefResult::Done : PrefResult::NotWritten;
}

PrefResult PrefDocument::Save(const std::string& path) const {
    const bool hasExtension = path.size() > 4 && path[path.size() - 4] == '.';
    return SaveAs(path.substr(0, path.size() - (hasExtension ? 4 : 0)) + ".xml");
}

PrefResult PrefDocument::LoadFile(const std::string& path) {
    root = PrefNode();
    const auto bytes = ReadWholeFile(path, kLargestDocument);
    if (!bytes) return PrefResult::NotReadable;
    if (bytes->empty()) return PrefResult::Empty;
    Parse({reinterpret_cast<const char*>(bytes->data()), bytes->size()});
    return PrefResult::Done;
}

void PrefDocument::Parse(std::string_view text) {
    root = PrefNode();
    m_isWhole = false;
    std::vector<PrefNode*> open;  // from the root to the element that is being read
    while (!text.empty()) {
        if (IsBlank(text.front())) {
            text.remove_prefix(1);
            continue;
        }
        if (text.front() != '<') {
            std::string_view value = text.substr(0, text.find('<'));
            text.remove_prefix(value.size());
            if (open.empty() || open.back()->HasValue()) continue;
            while (!value.empty() && IsBlank(value.back())) value.remove_suffix(1);
            open.back()->SetText(unescapePrefValue(value));
            continue;
        }
        const size_t end = text.find('>');
        if (end == std::string_view::npos) return;
        const std::string_view tag = text.substr(1, end - 1);
        if (tag.starts_with("!--")) {
            // "<!-->" is already a whole comment.
            const size_t close = text.find("-->", 2);
            if (close == std::string_view::npos) return;
            text.remove_prefix(close + 3);
            continue;
        }
        text.remove_prefix(end + 1);
        if (tag.starts_with('?') || tag.starts_with('!')) continue;
        if (tag.starts_with('/')) {
            if (open.empty() || open.back()->Name() != tag.substr(1)) return;
            open.pop_back();
            m_isWhole = open.empty();
            if (m_isWhole) return;
        } else if (tag.ends_with('/')) {
            continue;
        } else if (tag.empty()) {
            return;
        } else if (open.empty()) {
            root = PrefNode(tag);
            open.push_back(&root);
        } else {
            if (open.size() >= kDeepestNesting) return;
            if (addPrefChild(*open.back(), tag, Repeats::kAllowed) != PrefResult::Done) return;
            open.push_back(&open.back()->Last());
        }
    }
}

std::string makePreferenceFileName(const ResourceFile& store, std::string_view name) {
    if (!store.IsOpen() || !IsPlainFileName(name)) return {};
    const PathPieces pieces = SplitPath(store.Path());
    return pieces.folder + pieces.name + "_" + std::string(name) + ".xpf";
}

PrefResult loadNamedPrefDocument(const ResourceFile& store, std::string_view name,
                                 PrefDocument& document) {
    const std::string path = makePreferenceFileName(store, name);
    const auto own = DocumentsOfCopies().find(path);
    if (store.IsStored() || own == DocumentsOfCopies().end()) return document.LoadFile(path);
    document.Parse(own->second);
    return PrefResult::Done;
}

PrefResult saveNamedPrefDocument(const ResourceFile& store, std::string_view name,
                                 const PrefDocument& document) {
    const std::string path = makePreferenceFileName(store, name);
    if (store.IsStored() || !store.IsOpen()) return document.SaveAs(path);
    DocumentsOfCopies()[path] = document.Format();
    return PrefResult::Done;
}

void ForgetDocumentsOfCopies() { DocumentsOfCopies().clear(); }

std::string escapePrefValue(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        const auto* found =
            std::ranges::find(kEscapes, c, &std::pair<char, std::string_view>::first);
        if (found == std::end(kEscapes))
            escaped += c;
        else
            escaped += found->second;
    }
    return escaped;
}

std::string unescapePrefValue(std::string_view text) {
    std::string plain;
    while (!text.empty()) {
        const auto* found = std::ranges::find_if(
            kEscapes, [&](const auto& escape) { return text.starts_with(escape.second); });
        if (found != std::end(kEscapes)) {
            plain += found->first;
            text.remove_prefix(3);
            continue;
        }
        // An unknown code stays as one piece, so that "%%25" isn't taken for a "%" and a code.
        const size_t size = text.front() == '%' ? std::min<size_t>(text.size(), 3) : 1;
        plain += text.substr(0, size);
        text.remove_prefix(size);
    }
    return plain;
}

}  // namespace qm
