/*
 * Keeps pairs of an album name and a source path in one record of a file in the light table's
 * folder. Reading gives a snapshot, which is empty when the file can't be opened. A change reads
 * the pairs afresh and writes the whole record back while it holds the file, so that it builds on
 * what other runs have stored.
 */
#include "engine/lighttable/begun_copies.h"

#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/text/text_table.h"
#include "engine/lighttable/album_file.h"
#include "engine/settings/resource_file.h"

namespace qm {
namespace {

constexpr FourCharCode kCopiesType = MakeFourCharCode("LTCp");
constexpr int32_t kCopiesId = 129;

std::string FilePath() {
    const std::optional<std::string> folder = CreateLightTableFolder();
    return folder ? *folder + "copies.prf" : "";
}

// Names of albums have no "/", and the paths of the sources behind them begin with one.
std::vector<uint8_t> Encode(const BegunCopies& copies) {
    std::vector<uint8_t> bytes;
    for (const auto& [album, source] : copies) {
        // Album "Trip" and source "/a/b.jpg" become "Trip/a/b.jpg", ended by a zero byte.
        const std::string text = album + source;
        bytes.insert(bytes.end(), text.begin(), text.end());
        bytes.push_back(0);
    }
    return bytes;
}

BegunCopies Read(const ResourceFile& file) {
    BegunCopies copies;
    const auto bytes = ViewResource(file, kCopiesType, kCopiesId);
    if (!bytes) return copies;
    const std::string_view texts(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    for (const std::string& text : SplitText(texts, '\0')) {
        const size_t source = text.find('/');
        // The first "/" stays with the source: "Trip/a/b.jpg" is split at 4 into "Trip" and
        // "/a/b.jpg". A text without "/" is passed over.
        if (source != text.npos) copies.emplace(text.substr(0, source), text.substr(source));
    }
    return copies;
}

}  // namespace

BegunCopies ReadBegunCopies() {
    ResourceFile file;
    return file.OpenReadOnly(FilePath()) ? Read(file) : BegunCopies();
}

void ChangeBegunCopies(const std::function<void(BegunCopies&)>& change) {
    const std::string path = FilePath();
    ResourceFile file;
    if (OpenSharedStore(file, path)) {
        BegunCopies copies = Read(file);
        // Other runs wait meanwhile, so `change` should be quick. It isn't called when the store
        // can't be opened, and a failed write after it shows only in the log.
        change(copies);
        if (AddResource(file, kCopiesType, kCopiesId, Encode(copies), "")) return;
    }
    GetErrorLog().WriteErrorLog("ChangeBegunCopies failed: " + path);
}

}  // namespace qm
