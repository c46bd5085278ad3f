#include "engine/base/text/name_order.h"

#include <langinfo.h>

#include <algorithm>
#include <clocale>
#include <cwchar>
#include <cwctype>
#include <string>

namespace qm {
namespace {

// The process stays in the "C" locale, so that numbers keep their form; only names are compared in
// the person's own.
locale_t PersonsLocale() {
    static const locale_t locale = [] {
        const locale_t own = newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, "", nullptr);
        if (own && nl_langinfo_l(CODESET, own) == std::string_view("UTF-8")) return own;
        if (own) freelocale(own);
        return newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, "C.UTF-8", nullptr);
    }();
    return locale;
}

}  // namespace

std::wstring FoldName(std::string_view text) {
    std::wstring folded;
    folded.reserve(text.size());
    for (size_t i = 0; i < text.size();) {
        const auto byte = static_cast<unsigned char>(text[i]);
        size_t length = byte < 0xC0 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
        const auto continues = [](char next) { return (next & 0xC0) == 0x80; };
        if (i + length > text.size() ||
            !std::ranges::all_of(text.substr(i + 1, length - 1), continues))
            length = 1;
        wchar_t character = length == 1 ? byte : byte & (0xFF >> (length + 1));
        for (const char next : text.substr(i + 1, length - 1))
            character = character << 6 | (next & 0x3F);
        if (character == 'I') character = 'i';  // in Turkish it has another small letter
        folded += static_cast<wchar_t>(towlower_l(static_cast<wint_t>(character), PersonsLocale()));
        i += length;
    }
    return folded;
}

int CompareNames(std::string_view a, std::string_view b) {
    const std::wstring first = FoldName(a), second = FoldName(b);
    if (first == second) return 0;
    const int order = wcscoll_l(first.c_str(), second.c_str(), PersonsLocale());
    return order != 0 ? order : first.compare(second);
}

std::wstring MakeNameKey(std::string_view name) {
    const std::wstring folded = FoldName(name);
    std::wstring key(wcsxfrm_l(nullptr, folded.c_str(), 0, PersonsLocale()), L'\0');
    wcsxfrm_l(key.data(), folded.c_str(), key.size() + 1, PersonsLocale());
    return key + L'\0' + folded;
}

}  // namespace qm
