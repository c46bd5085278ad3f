// Which picture is this, and where is the work on it? Each picture has a store for the frames that
// people make of it, which outlives its place in the list of pictures used last. A store notes its
// picture: where it is, its content and when it was taken. Its name is only a name.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/frames/picture_record.h"

namespace qm {

// For a picture that is opened: its store goes on with the file as it is now, and a new one is made
// where it has none. Where nobody can know whether a changed file is the edited picture,
// `SessionView::KeepsFrames` is asked if `mayAsk`; else it counts as another one.
struct OpenedStore {
    std::string name;  // also when the disk is full and there is none
    bool wasAsked = false;
};
// `taken` names aren't free, although they may have no file.
OpenedStore TakePictureStore(const std::string& path, std::span<const std::string> taken,
                             bool mayAsk);
// For the store of a session: false when it belongs to another picture. Otherwise it takes the
// content that the file has by now.
bool ClaimPictureStore(ResourceFile& store, const std::string& path);

// These ask nobody, and change nothing. While only the person could say whose work it is, it counts
// as that of the picture.

// Stores, previews and entries in lists share one name: that of the file, or for namesakes one with
// a number. Empty when there is nothing that the picture would open with.
std::string FindStoreName(const std::string& path);
std::string GetStorePath(const std::string& name);
// The file of that store; empty when there is none.
std::string FindPictureStore(const std::string& path);
// Whether a person has made frames or a development of this picture. Also true when its store can't
// be read. Frames in memory count once the session is stored.
bool HoldsPictureWork(const std::string& path);
// The same for any of many pictures, soon answered for thousands. Pictures that other programs have
// renamed since they were open last are passed over.
bool HoldsAnyPictureWork(std::span<const std::string> paths);
// The files of all stores, whether their pictures are listed, open, away or gone. To be looked at
// with `OpenReadOnly`; the newest state of the open picture's is in `gSessionFile`.
std::vector<std::string> ListPictureStores();

// Names a store after its picture, which may have got another name, and answers that. The old name
// stays when another run has the store. An open session goes on with it.
std::string RenamePictureStore(const std::string& name, const std::string& path);
// After files or folders were renamed or moved.
void FollowPicturesOfStores(std::span<const RenamedFile> renamed);
// After the program has copied a picture: what a person has made of it and said of its original
// goes along, and each of them has its own from then on. On any thread. On a full disk the copy
// gets it when it is opened.
void CopyPictureWork(const std::string& from, const std::string& to);
// When the session is stored: the open picture may have been copied from where another program has
// moved it.
void FollowOpenPicture();
// For a person who says where a picture is now that isn't found. Work on the new file stays.
void MovePictureStore(const std::string& from, const std::string& to);

// Leaves stores that hold work or retouching, or tell what a person has said of the original, such
// as that it is a negative, and those that are open.
void DeleteUntouchedStore(const std::string& name);

}  // namespace qm
