// Sorts film profiles by the words that their names begin with: maker, line, and the film itself.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

struct FilmName {
    int32_t id = 0;
    std::string maker;  // empty: none of the known ones
    std::string line;
    std::string title;  // what is left, for the person
    bool IsLike(const FilmName& other) const { return maker == other.maker && line == other.line; }
};

// All profiles of a store: the built-in ones first, then the person's, each by title.
std::vector<FilmName> ListFilms(const ResourceFile& store);
// The known makers, and the lines of one that have films, in the order of their names.
std::vector<std::string> ListFilmMakers(const std::vector<FilmName>& films);
std::vector<std::string> ListFilmLines(const std::vector<FilmName>& films, std::string_view maker);

}  // namespace qm
