// Saves a file so that a crash, a full disk or an error leaves the old one whole: the new one is
// written beside it, synced, and takes its place in one step. Every file that people or the program
// can't do without is written this way.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/files.h"

namespace qm {

class AtomicFile {
 public:
    // Begins a new file that will stand at `path`. Where `path` is a link, the file it leads to is
    // the one that gets replaced; permissions of an old file are kept. Fails with ENODEV when its
    // disk is away, and with EACCES when the link is another person's.
    explicit AtomicFile(std::string path);
    // Without `Commit` nothing remains of the new file.
    ~AtomicFile();
    AtomicFile(const AtomicFile&) = delete;
    AtomicFile& operator=(const AtomicFile&) = delete;

    bool IsOpen() const { return static_cast<bool>(m_file); }
    // All writes answer false once one of them has failed; `Commit` then fails too.
    bool Write(std::span<const uint8_t> bytes);
    bool Write(std::string_view text);
    // For headers that are known last. The position of `Write` stays.
    bool WriteAt(uint64_t offset, std::span<const uint8_t> bytes);

    // For libraries that write by themselves: into the descriptor, which stays owned here.
    int Descriptor() const { return m_file.Descriptor(); }
    const FileHandle& File() const { return m_file; }

    // Puts the new file into its place. False leaves the old one as it was. With `sparesNewer` it
    // fails, with EEXIST, when another file has come there since this one was begun.
    bool Commit(bool sparesNewer = false);
    // After `Commit`: the new file, still open for reading and writing.
    FileHandle TakeFile() { return std::move(m_file); }

 private:
    std::string m_path;
    std::string m_temporaryPath;  // empty while the new file has no name
    FileHandle m_file;
    bool m_replaces = false;
    bool m_failed = false;
};

// The whole content at once.
bool SaveFileAtomically(const std::string& path, std::span<const uint8_t> bytes);
bool SaveFileAtomically(const std::string& path, std::string_view text);

}  // namespace qm
