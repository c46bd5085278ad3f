// Saves a file so that a crash, a full disk or an error leaves the old one whole: the new one is
// written beside it, synced, and takes its place in one step. Every file that people or the program
// can't do without is written this way.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace qm {

class AtomicFile {
 public:
    // Begins a new file that will stand at `path`. Where `path` is a link, the file it leads to is
    // the one that gets replaced; permissions of an old file are kept.
    explicit AtomicFile(std::string path);
    // Without `Commit` nothing remains of the new file.
    ~AtomicFile();
    AtomicFile(const AtomicFile&) = delete;
    AtomicFile& operator=(const AtomicFile&) = delete;

    bool IsOpen() const { return m_descriptor >= 0; }
    // All writes answer false once one of them has failed; `Commit` then fails too.
    bool Write(std::span<const uint8_t> bytes);
    bool Write(std::string_view text);
    // For headers that are known last. The position of `Write` stays.
    bool WriteAt(uint64_t offset, std::span<const uint8_t> bytes);
    uint64_t Size() const { return m_size; }

    // For libraries that write by themselves: into the descriptor (which stays owned here). Tell a
    // failure of theirs with `Fail`.
    int Descriptor() const { return m_descriptor; }
    void Fail() { m_failed = true; }

    // Puts the new file into its place. False leaves the old one as it was.
    bool Commit();
    // After `Commit`: the open file, now the caller's to close.
    int TakeDescriptor();

 private:
    std::string m_path;
    std::string m_temporaryPath;  // empty while the new file has no name
    int m_descriptor = -1;
    uint64_t m_size = 0;
    bool m_failed = false;
};

// The whole content at once.
bool SaveFileAtomically(const std::string& path, std::span<const uint8_t> bytes);
bool SaveFileAtomically(const std::string& path, std::string_view text);

}  // namespace qm
