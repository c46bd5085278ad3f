// The printing process that images are separated for, by its file: a CMYK profile or a file of
// tables. People put both into a folder of their own; installed printer profiles serve too.
#pragma once

#include <optional>
#include <string>

namespace qm {

struct GeneralSettings;

// Where people put their own, with its closing "/"; it may not be there. Empty without a home.
std::string GetProofProfileFolder();

// The file that the preferences name; empty when they name none or it isn't there. Quick, also when
// called often.
std::string GetProofProfilePath(const GeneralSettings& settings);

// What a profile calls itself, and its file where that says something else. Files of tables have
// only their name. `path` may be a bare name of a file in the folder above or of an installed
// profile.
struct ProfileDisplayName {
    std::string name;
    std::string file;
};
std::optional<ProfileDisplayName> GetProfileDisplayName(const std::string& path);
// The profile that images are delivered with, as a text for the person.
std::string FormatOutputProfileText(const GeneralSettings& settings);

}  // namespace qm
