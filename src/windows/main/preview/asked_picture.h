// Before a picture is opened, a person may be asked about it.
#pragma once

#include <string>

#include "engine/formats/file_thumbnail.h"

namespace qm {

// While it lives, the main window shows this picture in place of the one before, which loses its
// preview, and the palette tells nothing. Without a main window it does nothing.
class AskedPicture {
 public:
    explicit AskedPicture(const std::string& path);
    ~AskedPicture();
    AskedPicture(const AskedPicture&) = delete;
    AskedPicture& operator=(const AskedPicture&) = delete;

 private:
    void Paint() const;

    FileThumbnail m_thumbnail;
};

}  // namespace qm
