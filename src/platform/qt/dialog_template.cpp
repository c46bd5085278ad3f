#include "platform/qt/dialog_template.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "platform/base/string_table.h"

namespace qm {
namespace {

const std::set<std::string_view> kContainers = {"dialog", "row", "col", "grid", "group"};
// Kinds with an id and, except for the last ones, a text.
const std::set<std::string_view> kControls = {
    "text", "button", "check",  "radio",    "picture", "ownerdraw", "edit",    "combo",
    "list", "slider", "scroll", "progress", "updown",  "tabs",      "richedit"};
const std::set<std::string_view> kOptions = {
    "w",       "h",        "span",      "rowspan",  "hidden", "disabled", "right",     "center",
    "grow",    "wrap",     "shorten",   "sunken",   "notify", "bold",     "default",   "flat",
    "image",   "push",     "multiline", "readonly", "number", "limit",    "editable",  "ownerdraw",
    "several", "vertical", "min",       "max",      "first",  "for",      "resizable", "top",
    "notab",   "rows",     "closeup",   "palette",  "splash", "noclose"};

struct Token {
    std::string text;
    bool quoted = false;
};

// Splits a line at blanks; a quoted text is one token.
std::vector<Token> Split(std::string_view line, std::string* fault) {
    std::vector<Token> tokens;
    size_t i = 0;
    while (true) {
        i = line.find_first_not_of(" \t\r", i);
        if (i == std::string_view::npos || line[i] == '#') return tokens;
        if (line[i] != '"') {
            const size_t end = std::min(line.find_first_of(" \t\r", i), line.size());
            tokens.push_back({std::string(line.substr(i, end - i)), false});
            i = end;
            continue;
        }
        Token token{{}, true};
        for (++i; i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size()) {
                ++i;
                token.text += line[i] == 'n' ? '\n' : line[i];
            } else {
                token.text += line[i];
            }
        }
        if (i >= line.size()) {
            *fault = "the text has no closing quote";
            return tokens;
        }
        ++i;
        tokens.push_back(std::move(token));
    }
}

bool ToNumber(std::string_view text, int* number) {
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, *number);
    return error == std::errc() && stop == end;
}

std::map<int, std::shared_ptr<const DialogTemplate>>& KnownTemplates() {
    static auto& known = *new std::map<int, std::shared_ptr<const DialogTemplate>>;
    return known;
}

class Parser {
 public:
    explicit Parser(DialogTemplate& result) : m_result(result) {}

    void Run(std::string_view text) {
        std::istringstream stream{std::string(text)};
        for (std::string line; std::getline(stream, line);) {
            ++m_line;
            std::string fault;
            const std::vector<Token> tokens = Split(line, &fault);
            if (!fault.empty()) Report(fault);
            if (!tokens.empty()) Add(line.find_first_not_of(" \t"), tokens);
        }
        if (m_open.empty()) Report("there is no line 'dialog NUMBER \"Title\"'");
    }

 private:
    struct Level {
        size_t indent;
        TemplateItem* item;
    };

    void Report(const std::string& fault) {
        m_result.faults.push_back("line " + std::to_string(m_line) + ": " + fault);
    }

    void Add(size_t indent, const std::vector<Token>& tokens) {
        TemplateItem item = Read(tokens);
        if (m_open.empty()) {
            if (item.kind != "dialog") return Report("the first line must begin with 'dialog'");
            m_result.id = item.id;
            m_result.root = std::move(item);
            m_open.push_back({indent, &m_result.root});
            return;
        }
        while (m_open.size() > 1 && m_open.back().indent >= indent) m_open.pop_back();
        if (indent <= m_open.front().indent) return Report("the line must be indented");
        TemplateItem& parent = *m_open.back().item;
        if (!kContainers.contains(parent.kind))
            return Report("'" + parent.kind + "' holds nothing");
        if (item.kind.empty()) return;
        if (item.id > 0 && !m_ids.insert(item.id).second) {
            Report("the id " + std::to_string(item.id) + " is used twice");
        }
        // Levels point into the children of their parents, which only grow at the innermost one.
        parent.children.push_back(std::move(item));
        m_open.push_back({indent, &parent.children.back()});
    }

    TemplateItem Read(const std::vector<Token>& tokens) {
        TemplateItem item;
        item.line = m_line;
        const std::string& kind = tokens[0].text;
        const bool isControl = kControls.contains(kind);
        if (!isControl && !kContainers.contains(kind) && kind != "space" && kind != "line") {
            Report("unknown kind '" + kind + "'");
            return item;
        }
        item.kind = kind;
        const bool hasId = isControl || kind == "dialog" || kind == "group";
        size_t i = 1;
        int number = 0;
        if (i < tokens.size() && !tokens[i].quoted && ToNumber(tokens[i].text, &number)) {
            (hasId ? item.id : item.count) = number;
            ++i;
        } else if (hasId) {
            Report("'" + kind + "' needs a number");
        }
        // A name for sources (cmake/DialogNames.cmake).
        if (hasId && i < tokens.size() && !tokens[i].quoted && std::isupper(tokens[i].text[0])) {
            if (!m_names.insert(tokens[i].text).second)
                Report("the name '" + tokens[i].text + "' is used twice");
            ++i;
        }
        for (; i < tokens.size(); ++i) ReadOption(tokens[i], item);
        return item;
    }

    void ReadOption(const Token& token, TemplateItem& item) {
        if (token.quoted) {
            item.text = token.text;
            return;
        }
        const std::string_view text = token.text;
        if (const size_t cross = text.find('x'); cross != std::string_view::npos) {
            int width = 0;
            int height = 0;
            if (ToNumber(text.substr(0, cross), &width) &&
                ToNumber(text.substr(cross + 1), &height)) {
                item.width = width;
                item.height = height;
                return;
            }
        }
        const size_t equals = text.find('=');
        const std::string_view name = text.substr(0, equals);
        int value = 1;
        if (!kOptions.contains(name) ||
            (equals != std::string_view::npos && !ToNumber(text.substr(equals + 1), &value))) {
            return Report("unknown word '" + token.text + "'");
        }
        if (name == "w") {
            item.width = value;
        } else if (name == "h") {
            item.height = value;
        } else {
            item.options.emplace(name, value);
        }
    }

    DialogTemplate& m_result;
    std::vector<Level> m_open;
    std::set<int> m_ids;
    std::set<std::string> m_names;
    int m_line = 0;
};

}  // namespace

DialogTemplate ParseDialogTemplate(std::string_view text) {
    DialogTemplate result;
    Parser(result).Run(text);
    return result;
}

const std::map<int, std::string>& DialogTemplateFiles() {
    static const std::map<int, std::string> files = [] {
        std::map<int, std::string> found;
        std::error_code error;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(
                 std::filesystem::path(ResourceFolder()) / "dialogs", error)) {
            const std::string name = entry.path().filename();
            int id = 0;
            if (entry.path().extension() == ".dlg" &&
                ToNumber(std::string_view(name).substr(0, name.find('_')), &id)) {
                found.emplace(id, entry.path());
            }
        }
        return found;
    }();
    return files;
}

void AddDialogTemplate(DialogTemplate added) {
    const int id = added.id;
    KnownTemplates()[id] = std::make_shared<DialogTemplate>(std::move(added));
}

std::shared_ptr<const DialogTemplate> LoadDialogTemplate(int id) {
    auto& known = KnownTemplates();
    if (const auto found = known.find(id); found != known.end()) return found->second;
    const auto file = DialogTemplateFiles().find(id);
    if (file == DialogTemplateFiles().end()) return nullptr;
    std::ifstream stream(file->second);
    std::stringstream text;
    text << stream.rdbuf();
    auto parsed = std::make_shared<DialogTemplate>(ParseDialogTemplate(text.str()));
    if (parsed->id != id) parsed->faults.push_back("the file's name and its first line differ");
    for (const std::string& fault : parsed->faults) {
        std::fprintf(stderr, "%s, %s\n", file->second.c_str(), fault.c_str());
    }
    return known[id] = parsed;
}

}  // namespace qm
