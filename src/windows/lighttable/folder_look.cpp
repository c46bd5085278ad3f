#include "windows/lighttable/folder_look.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <utility>

namespace qm {
namespace {

std::string WithSlash(const std::string& folder) { return folder == "/" ? folder : folder + "/"; }

// The folder's time stays when a program writes into a file that is there.
std::optional<PictureListing> ListIfChanged(const std::string& folder,
                                            const PictureListing& before) {
    const auto isChanged = [&](const ListedFile& file) {
        return HasFileChanged(WithSlash(folder) + file.name, file.mark);
    };
    if (GetFileMark(folder) == before.folder && std::ranges::none_of(before.files, isChanged))
        return std::nullopt;
    return ListPictures(folder);
}

}  // namespace

PictureListing ListPictures(const std::string& folder) {
    if (folder.empty()) return {};
    const FileMark mark = GetMarkBeforeListing(folder);
    return {mark, ListSupportedFiles(WithSlash(folder), std::numeric_limits<size_t>::max())};
}

void FolderLook::Begin(const std::string& folder, PictureListing seen) {
    m_isOutdated = false;
    m_look = std::async(std::launch::async, &ListIfChanged, folder, std::move(seen));
}

bool FolderLook::IsBusy() const {
    return m_look.valid() && m_look.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

std::optional<PictureListing> FolderLook::Take() {
    if (!m_look.valid()) return std::nullopt;
    std::optional<PictureListing> found = m_look.get();
    return m_isOutdated ? std::nullopt : std::move(found);
}

}  // namespace qm
