#include "engine/lighttable/picture_search.h"

#include <vector>

#include "engine/formats/picture_folder.h"
#include "engine/lighttable/album_file.h"
#include "platform/base/files.h"

namespace qm {
namespace {

bool PassesTest(const std::wstring& name, TextTest test, const std::wstring& part) {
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
    const std::wstring name = query.fold(query.name), comment = query.fold(query.comment);
    // The next folder is the last one.
    std::vector<std::string> folders{folder.ends_with('/') ? folder : folder + "/"};
    while (!folders.empty()) {
        const std::string current = std::move(folders.back());
        folders.pop_back();
        const std::vector<FolderEntry> entries = ListFolder(current);
        for (const FolderEntry& entry : entries) {
            if (!reports.goesOn(current)) return;
            if (entry.status.isFolder || !IsPicture(current, entry)) continue;
            if (!name.empty() && !PassesTest(query.fold(entry.name), query.nameTest, name))
                continue;
            SearchResult picture{current + entry.name, GetImageCaption(current + entry.name)};
            const bool isRight = comment.empty() || (!picture.comment.empty() &&
                                                     PassesTest(query.fold(picture.comment),
                                                                query.commentTest, comment));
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
