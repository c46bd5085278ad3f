// The guides and tutorial movies that are installed, by the keys that help buttons have. Below
// resources/help/ lie the files, in docs/ and movies/, and in each folder a catalogue that names
// them: Docs.xml and Movies.xml. Translations lie in folders that are called like their language.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace qm {

enum class HelpKind { kDocument = 1, kMovie = 2, kNothing = 3 };

struct HelpLink {
    std::string path;     // below the folder of its kind
    std::string address;  // on the web; may be empty
};

class HelpCatalog {
 public:
    // `folder` has docs/ and movies/.
    explicit HelpCatalog(std::string folder);

    // Null for a key that stands in no catalogue.
    const HelpLink* FindHelpLink(std::string_view key) const;
    // Where the file should be, in the session's language if it exists. Empty for unknown keys, and
    // for paths that lead out of the folder.
    std::string GetPath(HelpKind kind, std::string_view key) const;

 private:
    void Read(const std::string& folder, const std::string& name);

    std::string m_folder;
    std::map<std::string, HelpLink, std::less<>> m_links;
};

// Read once. Another folder takes its place, for tests.
const HelpCatalog& GetHelpLinkCatalog();
void SetHelpFolder(const std::string& folder);

}  // namespace qm
