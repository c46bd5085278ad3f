// Deleting pictures and albums of the person: after a question, to the trash of the desktop, with
// all that belongs to them.
#pragma once

#include <string>
#include <vector>

#include "platform/window.h"

namespace qm {

// With companion files, converted copies and cached thumbnails. Answers the pictures that are gone;
// entries of albums are the caller's. The person has been told what couldn't be deleted. The
// question names those that are `unreadable` here: they may be sound pictures of other programs.
std::vector<std::string> DeletePictures(HWND owner, const std::vector<std::string>& pictures,
                                        const std::vector<std::string>& unreadable = {});

// Names the folder and how many files go with it, also those that aren't pictures.
bool AskToDeleteFolder(HWND owner, const std::string& folder);

// With everything in its folder. Another album becomes the current one when it was that. Stop what
// works in its folder before.
bool DeleteAlbum(HWND owner, const std::string& name);

}  // namespace qm
