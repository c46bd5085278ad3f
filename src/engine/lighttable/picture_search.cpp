#include "engine/lighttable/picture_search.h"

#include <vector>

#include "engine/formats/picture_folder.h"
#include "engine/lighttable/album_file.h"
#include "platform/base/files.h"

namespace qm {
namespace {

bool PassesTest(std::string_view text, TextTest test, std::string_view wanted,
                decltype(PictureQuery::fold) fold) {
    const std::wstring name = fold(text), part = fold(wanted);
    switch (test) {
        case TextTest::kContains:
            return name.find(part) != std::wstring::npos;
        case TextTest::kBeginsWith:
            return name.starts_with(part);
        case TextTest::kEndsWith:
            return name.ends_with(part);
        case TextTest::kIs:
            return name == part;
        case TextTest::kIsNot:
            return name != part;
        case TextTest::kContainsNot:
            return name.find(part) == std::wstring::npos;
    }
    return false;
}

}  // namespace

void SearchFolder(const std::string& folder, const PictureQuery& query,
                  const SearchReports& reports) {
    // The next folder is the last one.
    std::vector<std::string> folders{folder.ends_with('/') ? folder : folder + "/"};
    while (!folders.empty()) {
        const std::string current = std::move(folders.back());
        folders.pop_back();
        const std::vector<FolderEntry> entries = ListFolder(current);
        for (const FolderEntry& entry : entries) {
            if (!reports.goesOn(current)) return;
            if (entry.status.isFolder || !IsPicture(current, entry)) continue;
            if (!query.name.empty() &&
                !PassesTest(entry.name, query.nameTest, query.name, query.fold))
                continue;
            SearchResult picture{current + entry.name, GetImageCaption(current + entry.name)};
            const bool isRight =
                query.comment.empty() ||
                (!picture.comment.empty() &&
                 PassesTest(picture.comment, query.commentTest, query.comment, query.fold));
            if (isRight) reports.found(std::move(picture));
        }
        for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
            const bool isHidden = entry->name.starts_with('.');
            if (!entry->status.isFolder || entry->status.isLink || isHidden) continue;
            folders.push_back(current + entry->name + "/");
        }
    }
}

}  // namespace qm
