/*
 * Passes writing on to an AtomicFile until something fails; from then on m_problem stops every
 * later write, sync and commit.
 */
#include "engine/formats/output_file.h"

#include <cerrno>

namespace qm {

// errno is cleared before m_file opens the path, so that Check can't take an older error for the
// reason.
OutputFile::OutputFile(const std::string& path) : m_file((errno = 0, path)) {
    Check(m_file.IsOpen());
}

bool OutputFile::Check(bool isDone) {
    // errno has to be read before another system call changes it. A later failure doesn't replace
    // the first reason.
    if (!isDone && m_problem == kNoWriteProblem) m_problem = ProblemOfSystemError(errno);
    return m_problem == kNoWriteProblem;
}

bool OutputFile::Write(std::span<const uint8_t> bytes) {
    if (m_problem != kNoWriteProblem) return false;
    // Counts appended bytes only; WriteAt leaves the size as it is.
    m_size += static_cast<int64_t>(bytes.size());
    return Check(m_file.Write(bytes));
}

bool OutputFile::WriteAt(int64_t position, std::span<const uint8_t> bytes) {
    return m_problem == kNoWriteProblem &&
           Check(m_file.WriteAt(static_cast<uint64_t>(position), bytes));
}

bool OutputFile::Sync() { return m_problem == kNoWriteProblem && Check(SyncFile(m_file.File())); }

bool OutputFile::Join(const OutputFile& part) {
    if (m_problem == kNoWriteProblem) m_problem = part.m_problem;
    return m_problem == kNoWriteProblem;
}

// Nobody was asked about a picture that has come meanwhile.
bool OutputFile::Commit() { return m_problem == kNoWriteProblem && Check(m_file.Commit(true)); }

}  // namespace qm
