#include "engine/film/film_names.h"

#include <algorithm>

#include "engine/base/text/name_order.h"
#include "engine/film/film_stores.h"
#include "engine/settings/session_stores.h"

namespace qm {
namespace {

// Takes the longest word of a list from the beginning of a name, and the blank behind it. Answers
// its place in the list, or -1.
int MatchFilmNameList(std::string& name, const std::vector<std::string>& list, std::string& word) {
    int found = -1;
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i].size() > word.size() && name.starts_with(list[i] + " ")) {
            word = list[i];
            found = static_cast<int>(i);
        }
    }
    if (found >= 0) name.erase(0, word.size() + 1);
    return found;
}

std::vector<std::string> Sorted(std::vector<std::string> names) {
    std::ranges::sort(names, [](const auto& a, const auto& b) { return CompareNames(a, b) < 0; });
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

}  // namespace

std::vector<FilmName> ListFilms(const ResourceFile& store) {
    const std::vector<std::string> makers = ReadStringList(gPreferenceFile, kFilmMakersId);
    std::vector<FilmName> films;
    for (int i = 1; i <= CountResources(store, kFilmProfileType); ++i) {
        FilmName film;
        film.id = GetResourceIdByIndex(store, kFilmProfileType, i).value_or(0);
        film.title = FilmProfileTitle(store, film.id);
        if (const int maker = MatchFilmNameList(film.title, makers, film.maker); maker >= 0)
            MatchFilmNameList(
                film.title, ReadStringList(gPreferenceFile, kFilmMakersId + 1 + maker), film.line);
        films.push_back(std::move(film));
    }
    std::ranges::sort(films, [](const FilmName& a, const FilmName& b) {
        const bool isOwnA = a.id >= kFirstOwnFilm, isOwnB = b.id >= kFirstOwnFilm;
        if (isOwnA != isOwnB) return isOwnB;
        const int order = CompareNames(a.title, b.title);
        return order != 0 ? order < 0 : a.id < b.id;
    });
    return films;
}

std::vector<std::string> ListFilmMakers(const std::vector<FilmName>& films) {
    std::vector<std::string> makers;
    for (const FilmName& film : films)
        if (!film.maker.empty()) makers.push_back(film.maker);
    return Sorted(std::move(makers));
}

std::vector<std::string> ListFilmLines(const std::vector<FilmName>& films, std::string_view maker) {
    std::vector<std::string> lines;
    for (const FilmName& film : films)
        if (film.maker == maker && !film.line.empty()) lines.push_back(film.line);
    return Sorted(std::move(lines));
}

}  // namespace qm
