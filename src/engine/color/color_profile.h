// `ColorProfile` says where an ICC profile is: in a file or in memory. Images, settings and
// transforms pass it around by value; the profile itself is read only when something asks for it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/color/icc_profile.h"

namespace qm {

using ProfileBlock = std::shared_ptr<const std::vector<uint8_t>>;

class ColorProfile {
 public:
    ColorProfile() = default;  // not valid
    explicit ColorProfile(std::string path) { SetFile(std::move(path)); }
    explicit ColorProfile(ProfileBlock block) { SetMemory(std::move(block)); }

    void SetFile(std::string path);
    void SetMemory(ProfileBlock block);
    void Clear() { *this = {}; }

    // Says that there is a path or a block, not that it holds a profile.
    bool IsValid() const { return IsFile() || IsMemory(); }
    bool IsFile() const { return !m_path.empty(); }
    bool IsMemory() const { return m_block != nullptr; }
    const std::string& GetPath() const { return m_path; }
    const ProfileBlock& GetMemory() const { return m_block; }

    // For people: paths are compared without regard to case, blocks by identity.
    bool Equals(const ColorProfile& other) const;
    // Whether both are the same file or block.
    bool operator==(const ColorProfile& other) const = default;

    // All bytes of the profile; empty when they can't be read.
    std::vector<uint8_t> GetProfileBytes() const;
    // Null when there is no readable profile.
    std::shared_ptr<const IccProfile> Open() const;
    std::string GetDescription() const;
    // Its file can't be had, but may be there again later: the disk is away, or doesn't answer. One
    // that was deleted from its folder, or holds no profile, isn't away.
    bool IsAway() const;

 private:
    std::string m_path;
    ProfileBlock m_block;
};

}  // namespace qm
