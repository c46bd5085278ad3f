// The texts of frames: their fields, such as <%model>, which are replaced by what is known about
// the frame's picture, and the room that a stored text has.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/rich_text.h"

namespace qm {

// --- Room -----------------------------------------------------------------------------------

// Bytes of a text in its stored form.
constexpr size_t kMaxFrameText = 8191;
// Cuts the end of a text whose stored form is longer. True when it did: tell the person.
bool CutRichText(RichText& text);

// --- Fields ---------------------------------------------------------------------------------

enum class FieldKind { kFile = 1, kCamera, kImage, kGps };
struct TextField {
    FieldKind kind;
    int labelId;             // text number
    std::string_view token;  // "<%model>"
};
// In the order in which menus show them. Those of the file stand first, the others belong into a
// menu of their own for each kind.
std::span<const TextField> TextFields();

// Values of a picture's tags as texts, by the number of their label. Empty for a file without tags.
using ImageTagMap = std::map<int, std::string>;

// Replaces all fields by their values for a picture; the path is empty where there is none. A field
// that has no value disappears, and what only looks like a field stays. `knownAs` is the path whose
// name people know, where the file is only a copy of that picture.
RichText ExpandPlaceholders(const RichText& text, const std::string& picturePath,
                            const std::string& knownAs = {});
// The other way: puts the fields of `typed` back in place of their values. A text that wasn't made
// of `typed` stays as it is.
RichText RestorePlaceholders(const RichText& text, std::string_view typed,
                             const std::string& picturePath, const std::string& knownAs = {});
// Shows the new name where the old one was a field's value. Other fields keep theirs.
RichText FollowRenamedPicture(const RichText& text, std::string_view typed,
                              const std::string& oldPath, const std::string& newPath);

}  // namespace qm
