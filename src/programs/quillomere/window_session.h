// The program with its windows: plays the host for a person who opens a picture. Frames are written
// to files by the module itself, or handed over as to any other host and kept in a folder.
#pragma once

#include <string>

#include "programs/quillomere/received_image.h"

namespace qm {

struct WindowOrder {
    std::string picture;          // empty: the one used last
    std::string receiveFolder;    // empty: the module writes files
    bool watchesFolders = false;  // opens the window of the hot folders in place of the others
    bool onlyLightTable = false;
    bool offersSupport = false;  // the dialog for people in trouble comes first
};
// Returns when the person has closed the windows. Answers why it failed; empty: all went well.
std::string RunWindowSession(const WindowOrder& order);

// Writes what a host receives as a TIFF file.
std::string WriteReceivedImage(ReceivedImage& image, const std::string& path,
                               const std::string& picture);

}  // namespace qm
