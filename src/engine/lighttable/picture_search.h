// Finds pictures below a folder by their names and by the comments that albums keep for them.
#pragma once

#include <functional>
#include <string>

#include "engine/base/text/name_order.h"

namespace qm {

enum class TextTest { kContains, kBeginsWith, kEndsWith, kIs, kIsNot, kContainsNot };

// An empty text isn't looked for.
struct PictureQuery {
    TextTest nameTest = TextTest::kContains;
    std::string name;
    TextTest commentTest = TextTest::kContains;
    std::string comment;  // pictures without a comment never pass
    // Texts are the same when this makes them so.
    std::wstring (*fold)(std::string_view text) = FoldName;
};

struct SearchResult {
    std::string path;
    std::string comment;
};

struct SearchReports {
    std::function<void(SearchResult)> found;
    // Asked before each file and folder; `folder` is the one that is looked through.
    std::function<bool(const std::string& folder)> goesOn;
};
// The pictures of a folder come before those of its sub-folders. Links to folders aren't followed.
void SearchFolder(const std::string& folder, const PictureQuery& query,
                  const SearchReports& reports);

}  // namespace qm
