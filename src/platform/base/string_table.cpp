#include "platform/base/string_table.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <mutex>
#include <unordered_map>

namespace qm {
namespace {

using Texts = std::unordered_map<std::string, std::string>;

struct Table {
    std::mutex lock;
    std::string language = "en";
    std::unordered_map<std::string, Texts> byLanguage;
};

Table& TheTable() {
    static Table table;
    return table;
}

std::string Unescape(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == 'n' || text[i + 1] == '\\')) {
            result += text[++i] == 'n' ? '\n' : '\\';
        } else {
            result += text[i];
        }
    }
    return result;
}

// Hands over each line `key<tab>text` of resources/strings/LANGUAGE.txt and of the rooms' own
// files.
void ReadLines(std::string_view language,
               const std::function<void(std::string, std::string_view)>& take) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::path(ResourceFolder()) / "strings";
    const std::string name = std::string(language) + ".txt";
    std::vector<fs::path> files{folder / name};
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(folder, error)) {
        if (entry.is_directory(error)) files.push_back(entry.path() / name);
    }
    std::sort(files.begin() + 1, files.end());
    for (const fs::path& file : files) {
        std::ifstream stream(file);
        for (std::string line; std::getline(stream, line);) {
            const size_t tab = line.find('\t');
            if (tab == std::string::npos || tab == 0 || line[0] == '#') continue;
            take(line.substr(0, tab), std::string_view(line).substr(tab + 1));
        }
    }
}

const Texts& TextsOf(Table& table, const std::string& language) {
    const auto [place, isNew] = table.byLanguage.try_emplace(language);
    Texts& texts = place->second;
    if (isNew) {
        ReadLines(language, [&](std::string key, std::string_view text) {
            texts.try_emplace(std::move(key), Unescape(text));
        });
    }
    return texts;
}

std::string Find(const std::string& key, std::string_view fallback) {
    Table& table = TheTable();
    const std::lock_guard guard(table.lock);
    for (const std::string& language : {table.language, std::string("en")}) {
        const Texts& texts = TextsOf(table, language);
        if (const auto found = texts.find(key); found != texts.end()) return found->second;
    }
    return std::string(fallback);
}

}  // namespace

void SetLanguage(std::string_view language) {
    Table& table = TheTable();
    const std::lock_guard guard(table.lock);
    table.language = language;
}

const std::string& CurrentLanguage() { return TheTable().language; }

std::string LoadString(int id) { return Find(std::to_string(id), {}); }

std::string LoadItemText(int dialog, int control, std::string_view fallback) {
    const std::string own = Find(std::to_string(dialog) + "." + std::to_string(control), {});
    return own.empty() ? Find("=" + std::string(fallback), fallback) : own;
}

std::vector<std::string> StringKeys(std::string_view language) {
    std::vector<std::string> keys;
    ReadLines(language, [&](std::string key, std::string_view) { keys.push_back(std::move(key)); });
    return keys;
}

const std::string& ResourceFolder() {
    // share/quillomere/ stands beside the folder of the libraries, which may lie one deeper:
    // <prefix>/lib/ when built, <prefix>/lib/quillomere/ when installed.
    static const std::string folder = [] {
        Dl_info info{};
        dladdr(reinterpret_cast<void*>(&CurrentLanguage), &info);
        std::error_code error;
        namespace fs = std::filesystem;
        fs::path above = fs::canonical(info.dli_fname ? info.dli_fname : "", error).parent_path();
        while (above.has_relative_path() && !fs::exists(above / "share" / "quillomere", error)) {
            above = above.parent_path();
        }
        return (above / "share" / "quillomere").string();
    }();
    return folder;
}

}  // namespace qm
