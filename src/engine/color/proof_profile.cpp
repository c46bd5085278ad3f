#include "engine/color/proof_profile.h"

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/text/filled_text.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_folders.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

std::string FindProofProfile(const std::string& folder, const std::string& name) {
    if (const auto status = GetFileStatus(folder + name); status && status->isRegularFile)
        return folder + name;
    if (HasFileExtension(name, "ast")) return {};
    for (const InstalledProfile& profile : ScanProfileDirectory(folder, {{}, kCmykSpace})) {
        if (EqualsIgnoringCase(ExtractPathFileName(profile.path), name)) return profile.path;
    }
    return FindProfilePath(name, {kOutputClass, kCmykSpace});
}

}  // namespace

std::string GetProofProfileFolder() {
    const auto data = GetProductDataFolder();
    return data ? *data + "PTCMYK Profile/" : std::string();
}

std::string GetProofProfilePath(const GeneralSettings& settings) {
    static std::string lastName;
    static std::string lastPath;
    static FileMark lastFolder;
    const std::string name = LoadText(settings.cmsPlugPlayCMYK);
    const std::string folder = GetProofProfileFolder();
    if (!IsPlainFileName(name) || folder.empty()) return {};
    const FileMark mark = GetFileMark(folder);
    const bool isKnown =
        name == lastName && mark == lastFolder && (lastPath.empty() || GetFileStatus(lastPath));
    if (!isKnown) {
        lastPath = FindProofProfile(folder, name);
        lastName = name;
        lastFolder = mark;
    }
    return lastPath;
}

std::optional<ProfileDisplayName> GetProfileDisplayName(const std::string& path) {
    if (path.empty()) return std::nullopt;
    const PathPieces pieces = SplitPath(path);
    if (pieces.extension == ".ast") return ProfileDisplayName{path, {}};
    ColorProfile profile(path);
    if (pieces.folder.empty()) {
        profile.SetFile(GetProofProfileFolder() + path);
        if (!profile.Open()) profile.SetFile(FindProfilePath(path, {kOutputClass, kCmykSpace}));
    }
    const auto opened = profile.Open();
    if (!opened) return std::nullopt;
    const std::string name = opened->GetDescription();
    const std::string file = pieces.name + pieces.extension;
    return name.empty() ? ProfileDisplayName{pieces.name, file} : ProfileDisplayName{name, file};
}

std::string FormatOutputProfileText(const GeneralSettings& settings) {
    constexpr int kProfile = 26091;  // texts
    constexpr int kFile = 26092;
    const bool isProof = settings.cmsInternalToOutput == kProofOutput;
    std::optional<ProfileDisplayName> profile;
    if (isProof) profile = GetProfileDisplayName(LoadText(settings.cmsPlugPlayCMYK));
    if (settings.cmsInternalToOutput == kProfileOutput)
        profile = GetProfileDisplayName(LoadText(settings.cmsProfilePrinter));
    std::string text =
        FillText(LoadString(kProfile), {settings.generalColourModelRGBModel ? "RGB" : "CMYK",
                                        profile ? std::string_view(profile->name) : "???"});
    if (profile && !profile->file.empty())
        text += "   " + FillText(LoadString(kFile), {profile->file});
    return text;
}

}  // namespace qm
