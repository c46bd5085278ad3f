// The new file of an image writer. It takes its final name only when it is complete, and remembers
// why writing failed, so that the person can be told.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/base/files/atomic_file.h"
#include "engine/base/files/write_problem.h"

namespace qm {

class OutputFile {
 public:
    explicit OutputFile(const std::string& path);

    // All answer false once one of them has failed.
    bool Write(std::span<const uint8_t> bytes);
    bool WriteAt(int64_t position, std::span<const uint8_t> bytes);
    // Waits until the disk holds all that was written, so that hardly anything can fail in
    // `Commit`.
    bool Sync();
    bool Commit();
    // Takes over what went wrong with another file that belongs to this one; answers false if
    // anything did.
    bool Join(const OutputFile& part);

    int64_t Size() const { return m_size; }
    // A WriteProblem: why the first operation failed that did.
    int Problem() const { return m_problem; }

 private:
    bool Check(bool isDone);

    AtomicFile m_file;
    int64_t m_size = 0;
    int m_problem = kNoWriteProblem;
};

}  // namespace qm
