// "CurrentImage.xml" remembers the image that was open last and the colour profiles chosen for it.
// The image source builds the record and decides where the file lies.
#pragma once

#include <cstdint>
#include <string>

#include "engine/settings/pref_document.h"

namespace qm {

struct CurrentImageRecord {
    std::string imagePath;
    int32_t inputProfileKind = 0;
    std::string inputProfilePath;
    std::string internalProfilePath;
    std::string imageTaken;  // when; another picture may have the path by now
    bool operator==(const CurrentImageRecord&) const = default;
};

void writeCurrentImageDocument(PrefDocument& document, const CurrentImageRecord& record);
// False, and the record unchanged, for another kind or version of document.
bool readCurrentImageDocument(const PrefDocument& document, CurrentImageRecord& record);

}  // namespace qm
