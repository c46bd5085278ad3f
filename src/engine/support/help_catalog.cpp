#include "engine/support/help_catalog.h"

#include <filesystem>
#include <optional>

#include "engine/base/files/file_names.h"
#include "engine/settings/pref_document.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr std::string_view kEdition = "DC_KWT";
std::optional<HelpCatalog> gCatalog;

// What everybody has, and what this edition has in its place.
void ReadHelpSection(const PrefNode& root, std::string_view name,
                     std::map<std::string, HelpLink, std::less<>>& links) {
    for (const PrefNode& section : root.Children()) {
        if (!EqualsIgnoringCase(section.Name(), name)) continue;
        for (const PrefNode& link : section.Children()) {
            if (link.Name().empty() || link.Text().empty()) continue;
            const bool hasAddress =
                !link.Children().empty() && link.Children().front().Name() == "Link";
            links[link.Name()] = {link.Text(),
                                  hasAddress ? link.Children().front().Text() : std::string()};
        }
    }
}

}  // namespace

HelpCatalog::HelpCatalog(std::string folder) : m_folder(std::move(folder)) {
    Read(m_folder + "/docs/", "Docs");
    Read(m_folder + "/movies/", "Movies");
}

void HelpCatalog::Read(const std::string& folder, const std::string& name) {
    PrefDocument document;
    if (document.LoadFile(folder + name + std::string(kEdition) + ".xml") != PrefResult::Done &&
        document.LoadFile(folder + name + ".xml") != PrefResult::Done) {
        return;
    }
    if (document.root.Name() != "PdfQtPathList") return;
    ReadHelpSection(document.root, "DEFAULT", m_links);
    ReadHelpSection(document.root, kEdition, m_links);
}

const HelpLink* HelpCatalog::FindHelpLink(std::string_view key) const {
    const auto found = m_links.find(key);
    return found == m_links.end() ? nullptr : &found->second;
}

std::string HelpCatalog::GetPath(HelpKind kind, std::string_view key) const {
    const HelpLink* const link = FindHelpLink(key);
    if (!link || kind == HelpKind::kNothing) return {};
    const std::filesystem::path path = std::filesystem::path(link->path).lexically_normal();
    if (path.is_absolute() || path == "." || path.empty() || *path.begin() == "..") return {};
    const std::string folder = m_folder + (kind == HelpKind::kDocument ? "/docs/" : "/movies/");
    const std::string translated = folder + CurrentLanguage() + "/" + path.string();
    return GetFileStatus(translated) ? translated : folder + path.string();
}

const HelpCatalog& GetHelpLinkCatalog() {
    if (!gCatalog) gCatalog.emplace(ResourceFolder() + "/help");
    return *gCatalog;
}

void SetHelpFolder(const std::string& folder) { gCatalog.emplace(folder); }

}  // namespace qm
