// Does at random what people do with pictures on the light table, and looks after each step whether
// every picture is still somewhere: in a folder, in an album or in the trash.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <random>
#include <set>
#include <sstream>

#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/move_and_rename.h"
#include "engine/lighttable/album_export.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/card_import.h"
#include "engine/lighttable/dropped_files.h"
#include "engine/lighttable/picture_copier.h"
#include "engine/lighttable/renamed_pictures.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/canceller.h"
#include "support/data_home.h"
#include "windows/lighttable/delete_pictures.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// As the tree of albums and the window do it.
bool RenameAlbum(const std::string& from, const std::string& to) {
    // Gives up before the album is opened when either name has no folder or the rename doesn't end
    // in Done, so a failed attempt leaves the album's list untouched.
    const auto oldFolder = GetFolderOfAlbum(from), newFolder = GetFolderOfAlbum(to);
    if (!oldFolder || !newFolder ||
        RenameWithoutReplacing(RemovePathFileName(*oldFolder), RemovePathFileName(*newFolder)) !=
            RenameResult::Done) {
        return false;
    }
    // The folder has already moved here, so the answer is true even if the album can't be opened.
    // Act relies on that to rename it back.
    std::optional<Album> album = Album::Open(to);
    if (album && album->SyncWithFolder()) album->Save();
    return true;
}

// Each picture's content is the path it was first made at, so it can be recognised under whatever
// name and in whatever folder it ends up. Act does one random step. FindContents then reads what
// is on the disk, and m_contents says what must be among it.
class NoPictureIsLost : public testing::Test {
 protected:
    // The same GoogleTest seed gives the same row of random numbers. The files picked may still
    // differ, because the order of a directory_iterator is unspecified.
    NoPictureIsLost()
        : m_random(static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed())) {
        fs::create_directory(m_home.Folder().File("base"));
        // Must be set before CreateAlbum, as Albums() expects the albums below this folder. The
        // settings outlive the fixture, so the destructor empties it again.
        StoreText(WritableGeneralSettings().specialAlbumFolder, m_home.Folder().File("base"));
        SetCurrentAlbumName("");
        test::UseRemovableVolumes({});
        // Usually another file system than that for temporary files.
        const fs::path memory = "/dev/shm";
        // The process id keeps test programs that run at the same time out of each other's folder.
        m_other = (fs::exists(memory) ? memory : fs::temp_directory_path()) /
                  ("qm_pictures_" + std::to_string(getpid()));
        fs::create_directories(m_other);
        // Lies below the home folder, so FindContents counts a picture in the trash as kept.
        m_trash = m_home.Folder().File("trash");
        fs::create_directory(m_trash);
        test::UseTrash(m_trash);
        for (const char* album : {"One", "Two"}) CreateAlbum(album);
        MakePictures();
    }
    ~NoPictureIsLost() override {
        StoreText(WritableGeneralSettings().specialAlbumFolder, "");
        SetCurrentAlbumName("");
        // This folder is outside m_home and has to be removed separately.
        fs::remove_all(m_other);
    }

    void MakePictures() {
        // Each pass adds 101 characters until there are at least 1000: a start of 40 ends at 1050
        // after ten passes. No single name is longer than 100.
        std::string deep = m_home.Folder().File("deep");
        while (deep.size() < 1000) deep += "/" + std::string(100, 'd');
        m_folders = {m_home.Folder().File("first"), m_home.Folder().File("second"),
                     m_other + "/card/DCIM", m_other + "/far", deep};
        for (const std::string& folder : m_folders) {
            fs::create_directories(folder);
            // Two names differ only in case and two only in their extension, so files can collide
            // or belong together when they are moved or renamed.
            for (const char* name : {"a.JPG", "A.jpg", "b.CRW", "b.THM", "c_1.tif", "plain.dng"}) {
                const std::string content = folder + "/" + name;
                std::ofstream(content) << content;
                m_contents.insert(content);
            }
        }
        // One link is absolute and one relative, which leads elsewhere once it is moved. The third
        // points from a folder to its own parent. Links aren't entered in m_contents, since losing
        // one loses no picture.
        fs::create_symlink(m_folders[0] + "/a.JPG", m_folders[1] + "/link.JPG");
        fs::create_symlink("../first/A.jpg", m_folders[1] + "/near.JPG");
        fs::create_directory_symlink("..", m_folders[0] + "/loop");
        // Added after the loop, so the albums start empty but can be source or target of later
        // steps like the other folders.
        m_folders.push_back(Albums() + "One");
        m_folders.push_back(Albums() + "Two");
    }
    std::string Albums() const { return m_home.Folder().File("base/Quillomere/Albums/"); }

    // Gives 0 to count - 1. A count of 0 would divide by zero.
    size_t Random(size_t count) { return m_random() % count; }
    const std::string& SomeFolder() { return m_folders[Random(m_folders.size())]; }
    // Some of the files in one folder, links too.
    std::vector<std::string> SomePictures() {
        std::vector<std::string> files;
        const std::string folder = SomeFolder();
        // An album's folder can be missing after a step, and directory_iterator would throw.
        if (!fs::exists(folder)) return files;
        for (const auto& entry : fs::directory_iterator(folder)) {
            const std::string name = entry.path().filename();
            // is_directory follows links, so the loop is skipped as well. The album's own list,
            // info.alb, is no picture and must not be moved away from it.
            if (entry.is_directory() || name.starts_with(".") || name == "info.alb") continue;
            if (Random(3) == 0) files.push_back(entry.path());
        }
        return files;
    }
    std::string SomeAlbum() { return Random(2) == 0 ? "One" : "Two"; }

    std::string Act();
    void DropIntoAlbum(const std::vector<std::string>& pictures, const std::string& album);
    void Rename(const std::vector<std::string>& pictures);
    void ChangeComments(const std::string& name);

    std::multiset<std::string> FindContents() const {
        std::multiset<std::string> found;
        // Two roots are enough: the albums and the trash lie below the first.
        for (const std::string& root : {m_home.Folder().Path().string(), m_other}) {
            for (const auto& entry : fs::recursive_directory_iterator(root)) {
                // is_regular_file follows links, so they need a check of their own. Otherwise a
                // link would count as a second copy of its target.
                if (entry.is_symlink() || !entry.is_regular_file()) continue;
                std::ostringstream text;
                text << std::ifstream(entry.path(), std::ios::binary).rdbuf();
                found.insert(text.str());
            }
        }
        return found;
    }

    test::DataHome m_home;
    std::mt19937 m_random;
    std::string m_other, m_trash;
    std::vector<std::string> m_folders;
    std::set<std::string> m_contents;
};

// Copies as the window would and waits for the end, except that about one drop in three is stopped
// early.
void NoPictureIsLost::DropIntoAlbum(const std::vector<std::string>& pictures,
                                    const std::string& album) {
    std::mutex lock;
    std::condition_variable changed;
    // With nothing to copy the wait ends at once and needs no callback.
    bool isFinished = pictures.empty();
    PictureCopier copier(album, {[](CopiedPicture) {}, [](CopyProgressReport) {},
                                 [&](const std::string&, const std::vector<std::string>&) {
                                     // The flag changes under the mutex that the wait uses, so the
                                     // notification can't slip between its check and its sleep.
                                     const std::scoped_lock held(lock);
                                     isFinished = true;
                                     changed.notify_all();
                                 }});
    std::vector<PictureToCopy> wanted;
    for (const std::string& picture : pictures) wanted.push_back({picture});
    copier.Add(wanted);
    if (Random(3) == 0) return copier.Stop();
    // Declared after the copier, so the mutex is free again before the copier is destroyed. The
    // copier in turn goes before the variables its callback refers to.
    std::unique_lock held(lock);
    changed.wait(held, [&] { return isFinished; });
}

void NoPictureIsLost::Rename(const std::vector<std::string>& pictures) {
    const char* templates[] = {"", "%nWx", "%Ix02-1-01", "%oN01", "%nW../up", "%oF%It", "%oN00"};
    // The cast covers the actions with the values 0 to 2. One with a higher value would need a
    // larger number here.
    const MoveAndRenameSettings settings{templates[Random(std::size(templates))],
                                         static_cast<FileAction>(Random(3))};
    // One of 0, 100 and so on up to 500. With 200, the callback answers true up to a step.done of
    // 200 and false from 201.
    const int64_t last = static_cast<int64_t>(Random(6)) * 100;
    FollowRenamedPictures(
        MoveAndRename(pictures, settings, SomeFolder(), [last](const MoveAndRenameStep& step) {
            return step.done <= last;
        }).done);
}

void NoPictureIsLost::ChangeComments(const std::string& name) {
    std::optional<Album> album = Album::Open(name);
    if (!album) return;
    album->SyncWithFolder();
    // Every call makes each comment longer, so an album with entries has something new to save.
    for (AlbumEntry& entry : album->entries) entry.comment += "!";
    EXPECT_TRUE(album->Save());
}

// Answers what it did.
std::string NoPictureIsLost::Act() {
    const std::vector<std::string> pictures = SomePictures();
    // Numbers run from 0 to 8, and 8 goes to the default case. Moving and renaming has two of the
    // nine.
    switch (Random(9)) {
        case 0:
            DropIntoAlbum(pictures, SomeAlbum());
            return "dropped into an album";
        case 1: {
            const test::Canceller canceller(static_cast<int>(Random(8)) + 1);
            CopyDroppedFiles(pictures, SomeFolder(), Random(2) == 0);
            return "dropped on a folder";
        }
        case 2:
        case 3:
            Rename(pictures);
            return "moved and renamed";
        case 4:
            if (pictures.empty()) return "nothing";
            // The answer must be ready before DeletePictures asks. About one in four is No.
            test::AnswerAlert(Random(4) == 0 ? IDNO : IDYES);
            DeletePictures(nullptr, pictures);
            return "deleted";
        case 5: {
            const auto request = MakeImportRequest(m_other + "/card/DCIM", SomeAlbum(), {});
            MoveAndRename(CollectImageFiles(request->source), request->naming, request->destination,
                          [](const MoveAndRenameStep&) { return true; });
            return "imported";
        }
        case 6: {
            const std::string folder = SomeFolder();
            // Nobody has agreed to replace anything.
            if (!FindChangedCopies(pictures, folder).empty()) return "nothing";
            ExportPictures(pictures, folder, [](int64_t, int64_t) { return true; });
            return "exported";
        }
        case 7: {
            const std::string name = SomeAlbum();
            // If the way back fails, the album stays as "Other". ChangeComments then finds nothing
            // under the old name and returns, while FindContents still sees the pictures.
            if (RenameAlbum(name, "Other")) RenameAlbum("Other", name);
            ChangeComments(name);
            return "renamed an album";
        }
        default: {
            const std::string name = SomeAlbum();
            test::AnswerAlert(IDYES);
            // Three times in four nothing is deleted, and CreateAlbum meets an album that may hold
            // pictures, which must survive that too.
            if (Random(4) == 0) DeleteAlbum(nullptr, name);
            CreateAlbum(name);
            return "deleted an album";
        }
    }
}

TEST_F(NoPictureIsLost, WhateverPeopleDo) {
    constexpr int kSteps = 120;
    for (int step = 0; step < kSteps; ++step) {
        const std::string what = Act();
        test::ForgetInput();
        test::UseTrash(m_trash);
        const std::multiset<std::string> found = FindContents();
        // Looks in one direction only: further copies and changed album lists are fine, a missing
        // content is not.
        for (const std::string& content : m_contents) {
            ASSERT_TRUE(found.contains(content)) << "step " << step << ", " << what;
        }
        for (const std::string& folder : m_folders) {
            if (!fs::exists(folder)) continue;
            for (const auto& entry : fs::directory_iterator(folder)) {
                // SomePictures skips names with a leading dot, so a temporary file left behind
                // would go unnoticed without this check.
                const std::string name = entry.path().filename();
                ASSERT_FALSE(name.starts_with(".qm_")) << name << " was left, " << what;
            }
        }
    }
}

}  // namespace
}  // namespace qm
