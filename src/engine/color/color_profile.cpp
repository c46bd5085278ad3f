/*
 * Keeps the source of a colour profile, a path or a block in memory, and fetches and parses its
 * bytes anew whenever it is opened or described.
 */
#include "engine/color/color_profile.h"

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Real profiles have a few megabytes at most.
constexpr int64_t kLargestProfile = 256 << 20;

}  // namespace

void ColorProfile::SetFile(std::string path) {
    Clear();
    m_path = std::move(path);
}

void ColorProfile::SetMemory(ProfileBlock block) {
    Clear();
    m_block = std::move(block);
}

bool ColorProfile::Equals(const ColorProfile& other) const {
    return m_block == other.m_block && EqualsIgnoringCase(m_path, other.m_path);
}

std::vector<uint8_t> ColorProfile::GetProfileBytes() const {
    if (IsMemory()) return *m_block;
    // A file that can't be read gives no bytes, the same as having no profile; `IsAway` relies on
    // this.
    if (IsFile()) return ReadWholeFile(m_path, kLargestProfile).value_or(std::vector<uint8_t>{});
    return {};
}

std::shared_ptr<const IccProfile> ColorProfile::Open() const {
    return IccProfile::Parse(GetProfileBytes());
}

std::string ColorProfile::GetDescription() const {
    const auto profile = Open();
    return profile ? profile->GetDescription() : std::string();
}

// A missing file counts as away only if its folder lists nothing; an existing one if no bytes come
// from it.
bool ColorProfile::IsAway() const {
    if (!IsFile()) return false;
    // A disk may leave the empty folder behind in which it appears.
    return IsMissing(m_path) ? ListFolder(SplitPath(m_path).folder).empty()
                             : GetProfileBytes().empty();
}

}  // namespace qm
