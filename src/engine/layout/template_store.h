// The templates of the page layout on disk: one document for each, in folders below the templates
// folder. Names handed over here are paths relative to that folder ("Userdefined/Wall.xml").
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/layout/page_templates.h"

namespace qm {

struct TemplateEntry {
    std::string fileName;
    PageTemplate page;
};

class TemplateStore {
 public:
    // `folder` with its closing "/", such as `CreateTemplatesFolder` answers it.
    explicit TemplateStore(std::string folder) : m_folder(std::move(folder)) {}

    // Makes the folders and the templates that come with the program. A folder that holds templates
    // stays as it is.
    void InstallTemplates();
    // Lists what is there now, folder by folder.
    void ScanFolder();
    const std::vector<TemplateEntry>& Entries() const { return m_entries; }
    // Null when there is none.
    const TemplateEntry* FindByFile(const std::string& fileName) const;

    // Writes a template and lists it, in place of one of the same file name.
    bool WriteTemplate(const PageTemplate& page, const std::string& fileName);
    bool DeleteTemplate(const std::string& fileName);
    bool HasFile(const std::string& fileName) const;
    std::string MakeTemplatePath(const std::string& fileName) const { return m_folder + fileName; }
    // Nothing for a file elsewhere.
    std::optional<std::string> RelativeTemplatePath(const std::string& path) const;

 private:
    std::string m_folder;
    std::vector<TemplateEntry> m_entries;
};

// The file name of a person's own template; empty for a name that no file can have. Only these
// templates can be deleted.
std::string UserTemplateFile(const std::string& name);
bool IsUserTemplate(const std::string& fileName);
// What "Generate" writes: one for each choice, so that none takes the place of another.
std::string GeneratedTemplateFile(int columns, int rows);

}  // namespace qm
