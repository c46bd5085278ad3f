// Where is the work on a picture? Each picture has a store for the frames that people make of it,
// which outlives its place in the list of pictures used last. A store records whose it is
// (`picture_identity.h` compares); its name is only a name.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/frames/picture_record.h"

namespace qm {

// The file of a picture's store; empty when it has none. One that can't be read now may be it.
std::string FindPictureStore(const std::string& path);
// Whether the file may be the picture whose time and sample a job or a page has noted. Scans have
// no time, but their stores know how they looked.
bool MayBeNotedPicture(PictureIdentity noted, const std::string& path);
// Whether another program has mirrored or turned such a scan since, so that its parts lie
// elsewhere.
bool IsNotedPictureTurned(const PictureIdentity& noted, const std::string& path);
// Whether a person has made frames or a development of this picture. Also true when its store can't
// be read. Frames in memory count once the session is stored.
bool HoldsPictureWork(const std::string& path);
// The same for any of many pictures, soon answered for thousands. Pictures that other programs have
// renamed since they were open last are passed over.
bool HoldsAnyPictureWork(std::span<const std::string> paths);
// The files of all stores, whether their pictures are listed, open, away or gone. To be looked at
// with `OpenReadOnly`; the newest state of the open picture's is in `gSessionFile`.
std::vector<std::string> ListPictureStores();

// Stores, previews and entries in lists share one name: that of the file, or for namesakes one with
// a number. Empty when the picture has no store.
std::string FindStoreName(const PictureIdentity& picture);
std::string GetStorePath(const std::string& name);
// Makes a store for a picture that has none, and answers its name. It begins with the work on the
// same picture in another folder, from where another program may have copied it. `taken` names
// aren't free, although they may have no file.
std::string CreatePictureStore(const std::string& path, std::span<const std::string> taken);
// Names a store after its picture, which may have got another name, and answers that. The old name
// stays when another run has the store. An open session goes on with it.
std::string RenamePictureStore(const std::string& name, const std::string& path);

// For the store of a session: false when it belongs to another picture. Otherwise it remembers
// where the picture is now.
bool ClaimPictureStore(ResourceFile& store, const std::string& path);
// After files or folders were renamed or moved.
void FollowPicturesOfStores(std::span<const RenamedFile> renamed);

// After the program has copied a picture: what a person has made of it goes along, and each of them
// has its own from then on. On any thread. Copies of a picture that nobody has worked on get none.
void CopyPictureWork(const std::string& from, const std::string& to);
// When the session is stored: the open picture may have been copied from where another program has
// moved it.
void FollowOpenPicture();
// Copies since the last call that had to do without, as on a full disk: the person is to be told.
std::vector<std::string> TakeCopiesWithoutWork();

// For a person who says where a picture is now that isn't found. Work on the new file stays.
void MovePictureStore(const std::string& from, const std::string& to);
// Stores of earlier versions don't say where their pictures are now; the list of pictures used last
// does. By the names of the stores.
void TellOldStoresTheirPictures(const std::map<std::string, std::string>& paths);

// Leaves stores that hold work, and those that are open.
void DeleteUntouchedStore(const std::string& name);
// For people who delete pictures, and the work with them: the stores of these pictures, or of all
// in these folders, while they are there; then those whose pictures are gone.
std::vector<std::string> FindStoresOf(const std::vector<std::string>& paths);
void DeleteStoresWithoutPictures(const std::vector<std::string>& stores);

}  // namespace qm
