// Paths and file names: taking them apart, putting them together, finding free names. A folder path
// ends with "/" wherever one is handed over. Names that come from people or files pass
// `IsPlainFileName` before they become part of a path.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

// True for a name that stays in the folder it is put into: not empty, "." or "..", no separator,
// no control character and at most 255 bytes.
bool IsPlainFileName(std::string_view name);

struct PathPieces {
    std::string folder;     // with its closing "/"; empty when the path has none
    std::string name;       // without the extension
    std::string extension;  // with its "."; a name that only begins with "." has none
};
PathPieces SplitPath(std::string_view path);

// The last part of the path, with its extension.
std::string ExtractPathFileName(std::string_view path);
// Keeps the folder and puts another name and extension behind it. The extension may lack its "."
// and may be empty.
std::string ReplacePathFileName(std::string_view path, std::string_view name,
                                std::string_view extension = {});
// The folder of the path, without any closing "/".
std::string RemovePathFileName(std::string_view path);
// `folder` has no closing "/"; it lies in itself.
bool IsPathInside(std::string_view path, std::string_view folder);
// `extension` has no "."; upper and lower case are the same.
bool HasFileExtension(std::string_view path, std::string_view extension);

// ASCII letters only, so that the result doesn't depend on the locale.
std::string ToUpperAscii(std::string_view text);
std::string ToLowerAscii(std::string_view text);
bool EqualsIgnoringCase(std::string_view a, std::string_view b);

// Another name in the same folder that isn't taken: "photo" becomes "photo_1", "photo_7" becomes
// "photo_8", and so on.
std::string MakeUniqueFileName(const std::string& path,
                               const std::function<bool(const std::string&)>& isTaken);
// The path itself while no file has it.
std::string EnsureUniqueFileName(const std::string& path);
// For pictures whose names tell them apart: "photo_7" becomes "photo_7_1", since "photo_8" may be
// another picture's name. 0 leaves the path as it is.
std::string NumberNamesake(const std::string& path, int number);
// With the first number that isn't taken.
std::string MakeNamesakeFileName(const std::string& path,
                                 const std::function<bool(const std::string&)>& isTaken);

// The name under which a converted copy of the file is kept: size and time of change in
// hexadecimal, then the file's own name. Where the time says nothing, the content counts, too.
// Nothing when there is no such file.
std::optional<std::string> MakeCacheFileName(const std::string& path);

// "Scan", 7, 3 gives "Scan007". The text is cut so that the result has at most `maxLength` bytes; a
// number with more digits than `width` becomes as many "x".
std::string AppendPaddedNumber(std::string_view text, int number, int width, int maxLength = 255);

}  // namespace qm
