// Templates from which output files and renamed files get their names: short texts made of tokens
// that begin with "%", for example "%nWHoliday%Ix03-1-01" for Holiday001, Holiday002 and so on.
// The save dialog and "Move and Rename" write them, the store and job files keep them.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/general_settings.h"

namespace qm {

struct TemplateToken {
    enum Kind {
        Ignored = 0,       // begins like a known one, but means nothing
        OldLetters = 123,  // "%oN" + number of letters: the first ones of the old name
        Text = 124,        // "%nW" + text
        Index = 125,       // "%Ix" + digits "-" start "-" step
        OldIndex = 126,    // "%It": the first number in the old name
        FolderName = 130,  // "%oF": the folder of the source
    };
    Kind kind = Ignored;
    std::string text;
    int digits = 0;  // of an index; of old letters their count
    int start = 0;
    int step = 0;
    bool operator==(const TemplateToken&) const = default;
};

// The tokens up to the first unknown one. Text before the first "%" and after "%%" belongs to none.
std::vector<TemplateToken> ParseFileNameTemplate(std::string_view text);
// The way back: the text of one token.
std::string FormatTemplateToken(const TemplateToken& token);

// How a batch names and numbers its files. Jobs store it as it is.
struct BatchNaming {
    uint8_t resetPerBatch = 0;
    uint8_t reserved1 = 0;
    int16_t counterOffset = 0;  // added to a frame's position
    uint8_t zeroPadding = 0;
    uint8_t useImageNumber = 0;  // that of the device, in place of the frame's position
    uint8_t ignoreFrameNames = 0;
    uint8_t reserved7 = 0;
    bool operator==(const BatchNaming&) const = default;
};
// With what else the save dialog asks for.
struct BatchNamingOptions : BatchNaming {
    std::string name;         // a template, or a plain name that the index follows
    int32_t filterIndex = 1;  // chosen type in the save dialog's list, from 1
};
BatchNamingOptions GetBatchNamingOptions(const GeneralSettings& settings);
void SetBatchNamingOptions(const BatchNaming& naming, GeneralSettings& settings);

// The name for one index, without folder and extension.
std::string BuildNameFromTemplate(int counter, const BatchNamingOptions& options);

// Builds the new names of one "Move and Rename". Each call uses up the next value of the indices.
class RenameNameBuilder {
 public:
    explicit RenameNameBuilder(std::string_view nameTemplate);

    // Name and extension with a "." between them, also when there is no extension: take the last
    // "." away before a file gets the name. An empty template gives the old name.
    std::string Build(std::string_view oldName, std::string_view sourceFolder);
    // The next value of the first index.
    int64_t FirstIndex() const { return m_counters[0]; }

 private:
    std::vector<TemplateToken> m_tokens;
    bool m_hasTemplate;
    std::array<int64_t, 10> m_counters{};  // of the first ten indices; later ones share the last
};

// File names may go to other systems, which refuse these characters; "%" would break a template.
bool IsRefusedInNameParts(char c);
std::string RemoveRefusedCharacters(std::string_view text);

}  // namespace qm
