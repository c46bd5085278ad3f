// What an album keeps of pictures whose files are away for a while, taken out to be retouched or in
// the trash. A file that comes to the album gets the text, the mark and the turn that a person has
// given only if it is the same photograph, but the place of its name in any case.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/lighttable/album_file.h"
#include "engine/source/picture_identity.h"

namespace qm {

// A text, a mark or a turn.
bool HasMoreThanAPlace(const AlbumEntry& entry);

class AbsentPictures {
 public:
    // From the album's file; `folder` is its own, with its closing "/".
    void Read(const ResourceFile& file, const std::string& folder);
    // The records for that file, by their types.
    std::map<FourCharCode, std::vector<uint8_t>> Encode(const std::string& folder) const;

    // Before the album stores these entries in place of the ones `before`: keeps those whose files
    // are gone, and notes what is in the files of the others. `seen`: files by path, at the last
    // look. Slow disks are asked anew only for others, and where a file with more than a place is
    // new.
    void Follow(const std::vector<AlbumEntry>& before, const std::vector<AlbumEntry>& now,
                const std::map<std::string, FileMark>& seen);

    // What was noted of a file name when there was such a file last. Empty: there was none.
    struct NotedName {
        FileMark file;
        RECT cellRect = {};
    };
    NotedName FindName(const std::string& path) const;
    // Whether the file is that of which more than a place was noted, be it retouched.
    SamePhotograph CompareWithNoted(const std::string& path) const;

    struct Match {
        const AlbumEntry* entry = nullptr;  // null: nobody has written about this name
        SamePhotograph isSame = SamePhotograph::kNo;
    };
    // For a file that has come. It may have got another name while it was away.
    Match Find(const std::string& path, const FileMark& file) const;

 private:
    struct Content {
        FileMark file;  // of which the others were read
        std::string taken;
        uint64_t sample = 0;
        PictureIdentity Identify(const std::string& path) const {
            return {.path = path, .taken = taken, .sample = sample};
        }
    };
    struct Absent {
        AlbumEntry entry;
        Content content;
    };

    std::map<std::string, NotedName> m_names;
    std::map<std::string, Content> m_present;  // by file name; only where more than a place is kept
    std::vector<Absent> m_absent;              // the latest last
};

}  // namespace qm
