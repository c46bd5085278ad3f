// Puts values into texts that have "%s" for them.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace qm {

// The first value takes the place of the first "%s", and so on. What a value holds is left alone.
inline std::string FillText(std::string text, std::initializer_list<std::string_view> values) {
    constexpr std::string_view kPlace = "%s";
    size_t place = 0;
    for (const std::string_view value : values) {
        place = text.find(kPlace, place);
        if (place == std::string::npos) break;
        text.replace(place, kPlace.size(), value);
        place += value.size();
    }
    return text;
}

}  // namespace qm
