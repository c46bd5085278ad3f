// The folders in which the program keeps what outlives a run: settings, previews, albums, profiles,
// the cache of converted files. Each function answers the path with its closing "/" and makes the
// folder when it is missing; nothing when that fails.
#pragma once

#include <optional>
#include <string>

namespace qm {

// Everything of this user lies below here.
std::optional<std::string> GetMakerDataFolder();
std::optional<std::string> GetProductDataFolder();

std::optional<std::string> CreatePrefsFolder();
std::optional<std::string> CreatePreviewsFolder();
std::optional<std::string> CreateCameraRawFolder();
std::optional<std::string> CreateLightTableFolder();
std::optional<std::string> CreateTemplatesFolder();
std::optional<std::string> CreateJobsFolder();
std::optional<std::string> CreateColvaneFolder();  // film profiles
std::optional<std::string> CreateProfilesFolder();
std::optional<std::string> CreateProoftorchFolder();

// Where film profiles are, without making a folder.
std::string PathOfColvaneFolder();

}  // namespace qm
